// What moves when a text of the page grows.
#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <optional>

#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/seitenaufbau.h"

namespace ostrel {

namespace {

using namespace mass;

// Font sizes
constexpr double WEIT = 1.2;         // a gap below the text that is wider takes up what the text grows
constexpr double DICHT = 1.02;       // from line to line on a full page
constexpr double KNAPP = 0.15;       // between a text and a thing there
constexpr double RAHMENHOEHE = 1.5;  // a frame around a text is higher
constexpr double HOCH = 1.6;         // covers, colours and tick boxes are lower: they belong to one line
constexpr double FELDHOEHE = 3;      // what is higher has no label beside it, but below others
constexpr double UMKREIS = 4;        // from the top of a thing to that of what it belongs to
constexpr double LABEL = 2;          // from a field to its label …
constexpr double FELDREIHE = 12;     // … and to what it follows in its row
constexpr double DANEBEN = 0.6;      // between the middles of a field and its label
// Points
constexpr double UNMERKLICH = 0.5;
constexpr double NAHE = 2;  // what is so near an end belongs to it: the lower end of a frame goes along

bool untereinander(const PdfRechteck& a, const PdfRechteck& b) {
  return a.rechts > b.links + UNMERKLICH && a.links < b.rechts - UNMERKLICH;
}

// Boxes of close lines overlap a little.
bool darunter(const PdfRechteck& r, double y, double groesse) {
  return r.oben < y + UNMERKLICH || (r.mitte().y < y && r.oben < y + UEBERLAPPT * groesse);
}

}  // namespace

class Seitenaufbau::Verschieber {
 public:
  Verschieber(const Seitenaufbau& a, const Absatz& absatz, double wachstum, const std::vector<PdfRechteck>& felder)
      : _a(a), _letzte(a._zeilen[size_t(absatz.zeilen.back())]), _unten(_letzte.box.unten), _wachstum(wachstum) {
    reiheAusnutzen(absatz);
    if (_wachstum > UNMERKLICH) sammeln(absatz, felder);
  }

  Umzug umzug(const PdfRechteck& neu) {
    Umzug aus;
    if (_wachstum <= UNMERKLICH) return aus;
    const PdfRechteck text{neu.links, _unten, neu.rechts, _letzte.box.oben};
    // A full page draws its paragraphs closer, then the lines in them.
    for (const bool zeilenweise : {false, true}) {
      gruppieren(zeilenweise);
      anstossen(text);
      if (wegeFinden(text, zeilenweise ? DICHT : WEIT)) break;
      aus.voll = zeilenweise;
    }
    for (const auto& [gruppe, mitglieder] : _mitglieder) {
      if (!_bewegt[size_t(gruppe)]) continue;
      Umzug::Gruppe& g = aus.gruppen.emplace_back();
      g.bereich = _teile[size_t(mitglieder[0])].box;
      g.weg = _weg[gruppe];
      for (const int k : mitglieder) {
        const Teil& t = _teile[size_t(k)];
        g.bereich = g.bereich.vereint(t.box);
        g.objekte.insert(g.objekte.end(), t.objekte.begin(), t.objekte.end());
      }
      if (std::ranges::any_of(mitglieder, [&](int k) { return _teile[size_t(k)].zeile >= 0; }))
        g.daneben = mitFreiemRand(g.bereich);
    }
    for (size_t i = 0; i < _teile.size(); ++i)
      if (bleibt(int(i), aus.gruppen)) aus.bleibt.push_back(_teile[i].box);
    aus.dehnung = std::move(_dehnung);
    aus.dehnungsweg = endenweg(aus.dehnung);
    return aus;
  }

 private:
  struct Teil {  // a line, a rule, a picture, a field
    PdfRechteck box{};
    double groesse = 0, grundlinie = 0;  // of a line
    int zeile = -1;
    bool feld = false;
    bool kasten = false;  // a frame or picture that lines belong to, as those of a product do
    std::vector<int> objekte{};
  };
  using Folgeort = std::vector<int>::const_iterator;

  // Cells of one row stand side by side, though not always on one baseline.
  // Beside each other, what begins on one baseline belongs together, unless its columns have little else in common.
  bool inReihe(const Zeile& a, const Zeile& b) const {
    constexpr double GEMEINSAM = 0.3;  // of the lower one's height
    if (a.traeger >= 0 || b.traeger >= 0 || a.spalte == b.spalte || _a.inZweiKaesten(a, b)) return false;
    const double hoehe = std::min(a.box.oben, b.box.oben) - std::max(a.box.unten, b.box.unten);
    if (_a.reihenweise(a.spalte, b.spalte)) return hoehe > GEMEINSAM * std::min(a.box.hoehe(), b.box.hoehe());
    return std::fabs(a.grundlinie - b.grundlinie) < REIHE * std::min(a.groesse, b.groesse) &&
           !_a.unabhaengig(a.spalte, b.spalte);
  }

  // The cell of a table in which the text stands; empty: there are no rules around it.
  PdfRechteck zwischenLinien(const PdfRechteck& text) const {
    const PdfPunkt p = text.mitte();
    PdfRechteck aus{-1e9, -1e9, 1e9, 1e9};
    const auto naeher = [](const std::vector<Kante>& kanten, double x, double y, double& davor, double& danach) {
      for (const Kante& k : kanten)
        if (k.von < x && x < k.bis) (k.ort < y ? davor = std::max(davor, k.ort) : danach = std::min(danach, k.ort));
    };
    naeher(_a._waagrechte, p.x, p.y, aus.unten, aus.oben);
    naeher(_a._senkrechte, p.y, p.x, aus.links, aus.rechts);
    return _a._seite.enthaelt({aus.links, aus.unten}) && _a._seite.enthaelt({aus.rechts, aus.oben}) ? aus
                                                                                                    : PdfRechteck{};
  }
  static bool nebenan(const PdfRechteck& a, const PdfRechteck& b) {
    return !a.leer() && !b.leer() && std::fabs(a.unten - b.unten) < NAHE && std::fabs(a.oben - b.oben) < NAHE &&
           (a.rechts < b.links + NAHE || b.rechts < a.links + NAHE);
  }

  // Beside a taller cell there is room in the row already.
  void reiheAusnutzen(const Absatz& absatz) {
    double reihe = _unten;
    for (const int i : absatz.zeilen)
      for (const Zeile& daneben : _a._zeilen) {
        if (daneben.absatz < 0 || !inReihe(_a._zeilen[size_t(i)], daneben)) continue;
        const Absatz& zelle = _a._absaetze[size_t(daneben.absatz)];
        reihe = std::min(reihe, _a._zeilen[size_t(zelle.zeilen.back())].box.unten);
      }
    const PdfRechteck fach = zwischenLinien(_letzte.box);
    for (const Zeile& z : _a._zeilen)  // amounts below each other are no paragraph, yet stand in one cell
      if (fach.oben > z.box.mitte().y && z.box.mitte().y > fach.unten && z.box.unten < reihe &&
          nebenan(fach, zwischenLinien(z.box)))
        reihe = z.box.unten;
    const bool frei = std::ranges::none_of(_a._zeilen, [&](const Zeile& z) {
      return z.box.oben < _unten + UNMERKLICH && z.box.oben > reihe && untereinander(z.box, _letzte.box);
    });
    if (!frei) return;
    _wachstum -= _unten - reihe;
    _unten = reihe;
  }

  void sammeln(const Absatz& absatz, const std::vector<PdfRechteck>& felder) {
    const double em = _letzte.groesse;
    const auto eigenes = [&](const Zeile& z) {  // a lowered sign of the text itself
      return z.traeger >= 0 && std::ranges::find(absatz.zeilen, z.traeger) != absatz.zeilen.end();
    };
    for (size_t i = 0; i < _a._zeilen.size(); ++i) {
      const Zeile& z = _a._zeilen[i];
      if (!darunter(z.box, _unten, em) || eigenes(z) || z.box.oben <= _fusszeilen) continue;
      _teilVon[int(i)] = int(_teile.size());
      Teil& t = _teile.emplace_back(Teil{z.box, z.groesse, z.grundlinie, int(i)});
      for (const Textstueck& s : z.stuecke) t.objekte.push_back(s.index);
    }
    const std::optional<PdfRechteck> farbe = farbeDahinter();
    const auto inIhrerReihe = [&](const PdfRechteck& r) {  // those of a row stay alike
      return farbe && std::fabs(farbe->unten - r.unten) < 1 && std::fabs(farbe->oben - r.oben) < 1;
    };
    std::set<int> kaesten;
    for (const Zeile& z : _a._zeilen) kaesten.insert(z.kasten);
    for (size_t i = 0; i < _a._grafiken.size(); ++i) {
      const Grafik& g = _a._grafiken[i];
      if (g.box.oben <= _fusszeilen + DUENN) continue;
      if (darunter(g.box, _unten, 0))
        _teile.push_back({.box = g.box, .kasten = kaesten.contains(int(i)), .objekte = {g.index}});
      else if (g.gerade && (g.box.hoehe() > RAHMENHOEHE * em || inIhrerReihe(g.box)) && g.box.unten < _unten &&
               g.box.unten - _wachstum > _a._seite.unten)
        _umher.push_back(&g);
    }
    for (const PdfRechteck& f : felder)
      if (darunter(f, _unten, 0)) _teile.push_back({.box = f, .feld = true});
    _folge.resize(_teile.size());
    std::iota(_folge.begin(), _folge.end(), 0);
    std::ranges::sort(_folge, {}, [&](int i) { return -_teile[size_t(i)].box.oben; });
    for (size_t i = 0; i < _folge.size(); ++i) {
      const auto [von, bis] = streifen(_teile[size_t(_folge[i])].box);
      for (size_t s = von; s <= bis; ++s) _streifen[s].push_back(int(i));
    }
  }

  // The colours of a table's headings are hardly higher than their words, but wider.
  std::optional<PdfRechteck> farbeDahinter() const {
    const PdfRechteck& text = _letzte.box;
    for (const Grafik& g : _a._grafiken)
      if (g.gerade && g.box.hoehe() > _letzte.groesse && g.box.breite() > text.breite() + _letzte.groesse &&
          g.box.enthaelt(text.mitte()) && g.box.hoehe() <= RAHMENHOEHE * _letzte.groesse)
        return g.box;
    return {};
  }

  // The first and the last of the upright strips in which a box stands.
  std::pair<size_t, size_t> streifen(const PdfRechteck& r) const {
    const auto bei = [&](double x) {
      const double anteil = (x - _a._seite.links) / std::max(1.0, _a._seite.breite());
      return size_t(std::clamp(anteil, 0.0, 1.0) * double(_streifen.size() - 1));
    };
    return {bei(r.links), std::max(bei(r.links), bei(r.rechts))};
  }

  // A plan has a hundred thousand strokes: of this stretch of `_folge` those that may stand above or below the box.
  std::vector<int> nahe(const PdfRechteck& r, Folgeort von, Folgeort bis) const {
    if (von >= bis) return {};
    const auto [erster, letzter] = streifen(r);
    if (letzter - erster > _streifen.size() / 4) return {von, bis};
    std::vector<int> orte;
    for (size_t s = erster; s <= letzter; ++s)
      orte.insert(orte.end(), std::ranges::lower_bound(_streifen[s], int(von - _folge.begin())),
                  std::ranges::lower_bound(_streifen[s], int(bis - _folge.begin())));
    if (letzter > erster) {
      std::ranges::sort(orte);
      orte.erase(std::ranges::unique(orte).begin(), orte.end());
    }
    for (int& o : orte) o = _folge[size_t(o)];
    return orte;
  }

  // Among the parts from top to bottom the first one that does not reach above this height.
  Folgeort abHoehe(double y) const {
    return std::ranges::lower_bound(_folge, -y, {}, [&](int k) { return -_teile[size_t(k)].box.oben; });
  }

  // How far the lower ends of what is stretched go: on a full page no further than the rule at which they end.
  double endenweg(const std::map<int, double>& gedehnte) const {
    double w = _wachstum;
    for (const auto& [gruppe, weg] : _weg) {
      if (weg >= w) continue;
      const bool amEnde = std::ranges::any_of(_mitglieder.at(gruppe), [&](int k) {
        const PdfRechteck& r = _teile[size_t(k)].box;
        return std::ranges::any_of(_umher, [&](const Grafik* g) {
          return std::fabs(r.unten - g->box.unten) < NAHE && g->box.erweitert(1).schneidet(r) &&
                 gedehnte.contains(g->index);
        });
      });
      if (amEnde) w = weg;
    }
    return w;
  }

  // Such as the last line in a high cell of a table: its rules move alone.
  bool bleibt(int i, const std::vector<Umzug::Gruppe>& gruppen) {
    const PdfRechteck& r = _teile[size_t(i)].box;
    const int g = gruppe(i);
    if ((_bewegt[size_t(g)] && _weg[g] > 0) || std::min(r.breite(), r.hoehe()) < DUENN) return false;
    return std::ranges::any_of(gruppen, [&](const Umzug::Gruppe& n) { return n.weg > 0 && n.bereich.schneidet(r); });
  }

  // As wide as the page, up to what stays.
  PdfRechteck mitFreiemRand(const PdfRechteck& r) {
    PdfRechteck aus{_a._seite.links, r.unten, _a._seite.rechts, r.oben};
    for (size_t i = 0; i < _teile.size(); ++i) {
      const PdfRechteck& t = _teile[i].box;
      const int g = gruppe(int(i));
      const bool geht = _bewegt[size_t(g)] && _weg[g] > 0;
      if (geht || _teile[i].feld || t.unten > r.oben || t.oben < r.unten) continue;
      if (t.links > r.rechts - UNMERKLICH) aus.rechts = std::min(aus.rechts, t.links);
      if (t.rechts < r.links + UNMERKLICH) aus.links = std::max(aus.links, t.rechts);
    }
    return aus;
  }

  int gruppe(int i) {
    while (_oben[size_t(i)] != i) i = _oben[size_t(i)] = _oben[size_t(_oben[size_t(i)])];
    return i;
  }
  void verbinden(int a, int b) { _oben[size_t(gruppe(a))] = gruppe(b); }

  void gruppieren(bool zeilenweise) {
    _oben.resize(_teile.size());
    std::iota(_oben.begin(), _oben.end(), 0);
    const std::vector<Zeile>& zeilen = _a._zeilen;
    for (const auto& [i, t] : _teilVon) {
      const Zeile& z = zeilen[size_t(i)];
      const auto dazu = [&](int zeile) {
        if (const auto ort = _teilVon.find(zeile); ort != _teilVon.end()) verbinden(t, ort->second);
      };
      if (z.traeger >= 0) {
        dazu(z.traeger);
        continue;
      }
      if (z.eintrag >= 0) dazu(z.eintrag);
      // But not the row of the text itself, which begins above its end.
      if (z.reihe >= 0 && zeilen[size_t(z.reihe)].box.oben < _unten + UNMERKLICH) dazu(z.reihe);
      for (size_t k = size_t(i) + 1; k < zeilen.size() && z.grundlinie - zeilen[k].grundlinie < z.groesse; ++k)
        if (inReihe(z, zeilen[k])) dazu(int(k));
      if (!zeilenweise && z.absatz >= 0) dazu(_a._absaetze[size_t(z.absatz)].zeilen.back());
    }
    for (size_t i = 0; i < _teile.size(); ++i)
      if (_teile[i].zeile < 0) anhaengen(int(i));
    kaestenReihen();
    gitterFuellen();
    _mitglieder.clear();
    for (size_t i = 0; i < _teile.size(); ++i) _mitglieder[gruppe(int(i))].push_back(int(i));
  }

  // The next row of a catalogue stays one.
  void kaestenReihen() {
    int davor = -1;
    for (const int i : _folge) {
      if (!_teile[size_t(i)].kasten) continue;
      if (davor >= 0) {
        const PdfRechteck &a = _teile[size_t(davor)].box, &b = _teile[size_t(i)].box;
        if (std::fabs(a.oben - b.oben) < DUENN && std::fabs(a.unten - b.unten) < DUENN) verbinden(i, davor);
      }
      davor = i;
    }
  }

  // What stands between the rules of a table goes with them, however few of them touch it.
  void gitterFuellen() {
    struct Gitter {
      PdfRechteck box{};
      int senkrechte = 0, waagrechte = 0;
    };
    std::map<int, Gitter> gitter;
    for (size_t i = 0; i < _teile.size(); ++i) {
      const PdfRechteck& r = _teile[i].box;
      if (_teile[i].zeile >= 0 || _teile[i].feld || std::min(r.breite(), r.hoehe()) >= DUENN) continue;
      const auto [ort, neu] = gitter.try_emplace(gruppe(int(i)), Gitter{r});
      ort->second.box = ort->second.box.vereint(r);
      ++(r.breite() < r.hoehe() ? ort->second.senkrechte : ort->second.waagrechte);
    }
    for (const auto& [g, t] : gitter) {
      if (t.senkrechte < 2 || t.waagrechte < 2) continue;
      for (size_t i = 0; i < _teile.size(); ++i)
        if ((_teile[i].zeile >= 0 || _teile[i].feld) && t.box.enthaelt(_teile[i].box.mitte())) verbinden(int(i), g);
    }
  }

  // Frames go with what is in them, rules with what they underline, fields with their labels.
  void anhaengen(int i) {
    const Teil& g = _teile[size_t(i)];
    const PdfRechteck& r = g.box;
    const bool duenn = std::min(r.breite(), r.hoehe()) < DUENN;
    int davor = -1;  // what a field follows in its row: in forms they stand below each other, far from short labels
    const Folgeort von = abHoehe(r.oben + UMKREIS * _letzte.groesse),
                   bis = std::ranges::upper_bound(_folge, NAHE - r.unten, {},
                                                  [&](int k) { return -_teile[size_t(k)].box.oben; });
    // Only fields belong to what stands away from them.
    for (const int k : g.feld ? std::vector<int>(von, std::max(von, bis)) : nahe(r.erweitert(1), von, bis)) {
      if (k == i) continue;
      const Teil& t = _teile[size_t(k)];
      const PdfRechteck& z = t.box;
      const bool rahmen = r.erweitert(1).enthaelt(z.mitte()) && r.hoehe() > NAECHSTE * t.groesse;
      // Or a cover, a colour, a tick box.
      const bool strich = (r.hoehe() < DUENN || r.hoehe() < HOCH * t.groesse) && z.erweitert(1).enthaelt(r.mitte()) &&
                          r.breite() < z.breite() + DUENN;
      // Where the words under a cover are gone, it ends its line, or begins it.
      const bool fortsetzung = !duenn && !g.feld && r.hoehe() < HOCH * t.groesse && r.mitte().y > z.unten &&
                               r.mitte().y < z.oben && r.erweitert(1).schneidet(z);
      const bool gitter =
          duenn && t.zeile < 0 && std::min(z.breite(), z.hoehe()) < DUENN && r.erweitert(1).schneidet(z);
      const bool beschriftung = g.feld && r.hoehe() < FELDHOEHE * t.groesse &&
                                std::fabs(r.mitte().y - z.mitte().y) < DANEBEN * t.groesse &&
                                std::max(r.links - z.rechts, z.links - r.rechts) < LABEL * t.groesse;
      if (rahmen || strich || fortsetzung || gitter || beschriftung) verbinden(i, k);
      const double em = t.groesse > 0 ? t.groesse : _letzte.groesse;
      if (g.feld && std::fabs(r.mitte().y - z.mitte().y) < DANEBEN * em && z.rechts < r.links + NAHE &&
          (davor < 0 || z.rechts > _teile[size_t(davor)].box.rechts))
        davor = k;
    }
    if (davor >= 0 && r.links - _teile[size_t(davor)].box.rechts < FELDREIHE * _letzte.groesse) verbinden(i, davor);
  }

  // The text or thing directly above a line.
  int darueber(int i) const {
    const Teil& t = _teile[size_t(i)];
    int aus = -1;
    for (const int k : _folge) {
      const PdfRechteck& r = _teile[size_t(k)].box;
      if (r.oben < t.box.oben) break;
      if (k != i && untereinander(r, t.box) && darunter(t.box, r.unten, t.groesse) &&
          (aus < 0 || r.unten < _teile[size_t(aus)].box.unten))
        aus = k;
    }
    return aus;
  }

  // Columns that begin side by side below something that moved, such as a rule or a heading, stay side by side.
  std::vector<int> nachbarn() {
    std::vector<int> aus;
    for (const auto& [zeile, t] : _teilVon) {
      if (!_bewegt[size_t(gruppe(t))]) continue;
      for (const int schritt : {-1, 1})
        for (auto k = _teilVon.find(zeile); k != _teilVon.end(); schritt < 0 ? --k : ++k) {
          const Teil &hier = _teile[size_t(t)], &da = _teile[size_t(k->second)];
          if (std::fabs(da.grundlinie - hier.grundlinie) > REIHE * hier.groesse) break;
          if (!_bewegt[size_t(gruppe(k->second))])
            if (const int oben = darueber(k->second); oben >= 0 && _bewegt[size_t(gruppe(oben))])
              aus.push_back(k->second);
          if (k == _teilVon.begin() && schritt < 0) break;
        }
    }
    return aus;
  }

  // What begins below a row stays below it: else the heading of what follows on the left stands beside its end.
  std::vector<int> ueberholte() {
    std::vector<int> aus;
    for (const auto& [nummer, t] : _teilVon) {
      const Zeile& z = _a._zeilen[size_t(nummer)];
      if (z.traeger >= 0 || _bewegt[size_t(gruppe(t))]) continue;
      for (size_t k = size_t(nummer); k-- > 0;) {
        const Zeile& oben = _a._zeilen[k];
        if (oben.grundlinie - z.grundlinie > _wachstum + WEIT * oben.groesse) break;
        if (oben.traeger < 0 && ueberholt(int(k), z)) {
          aus.push_back(t);
          break;
        }
      }
    }
    return aus;
  }

  // Whether the one is of a cell that stands in the middle of the other's row.
  bool ausReiheVon(const Zeile& zelle, const Zeile& z) const {
    return zelle.reihe >= 0 && std::fabs(_a._zeilen[size_t(zelle.reihe)].grundlinie - z.grundlinie) < REIHE * z.groesse;
  }

  // Whether this line would go down as far as the one that stands below it, on the other side.
  bool ueberholt(int nummer, const Zeile& unten) {
    const Zeile& oben = _a._zeilen[size_t(nummer)];
    const auto teil = _teilVon.find(nummer);
    const bool gewachsen = &oben == &_letzte;
    if (!gewachsen && (teil == _teilVon.end() || !_bewegt[size_t(gruppe(teil->second))])) return false;
    if (oben.spalte == unten.spalte || untereinander(oben.box, unten.box) || _a.inZweiKaesten(oben, unten))
      return false;
    if (oben.grundlinie - unten.grundlinie < NAECHSTE * unten.groesse) return false;
    if (ausReiheVon(oben, unten) || ausReiheVon(unten, oben)) return false;
    const double ende = (gewachsen ? _unten : oben.box.unten) - _wachstum;
    if (ende > unten.box.oben + NAECHSTE * unten.groesse) return false;
    if (_a.unabhaengig(oben.spalte, unten.spalte)) return false;
    // In a column of running text it would leave its heading behind.
    if (_a._spalten[size_t(unten.spalte)].laufend && !_a.reihenweise(oben.spalte, unten.spalte) && folgt(unten))
      return false;
    // An address that grows does not move the date beside it, nor a list the boxes of its slide.
    return _a.gemeinsameZeilen(oben.spalte, unten.spalte) > 0 || (!gewachsen && !getrenntGerahmt(oben, unten));
  }

  // Whether it stands close below another line of its column.
  bool folgt(const Zeile& z) const {
    return std::ranges::any_of(_a._spalten[size_t(z.spalte)].zeilen, [&](int i) {
      const double weg = _a._zeilen[size_t(i)].grundlinie - z.grundlinie;
      return weg > 0 && weg < FERNSTE * z.groesse;
    });
  }

  bool getrenntGerahmt(const Zeile& a, const Zeile& b) const {
    return std::ranges::any_of(_a._grafiken, [&](const Grafik& g) {
      return g.box.enthaelt(a.box.mitte()) != g.box.enthaelt(b.box.mitte()) && g.box.hoehe() > b.box.hoehe();
    });
  }

  // The rule below a row of a table.
  double zeilenlinie(const PdfRechteck& text, const PdfRechteck& gitter) const {
    double y = gitter.unten;
    for (const Kante& k : _a._waagrechte)
      if (k.ort > y && k.ort < text.mitte().y && k.von < text.mitte().x && k.bis > text.mitte().x) y = k.ort;
    return y;
  }

  // Each that moves pushes what is close below it.
  void anstossen(const PdfRechteck& text) {
    _bewegt.assign(_teile.size(), false);
    _dehnung.clear();
    std::vector<const Grafik*> umher = _umher;
    std::vector<std::pair<PdfRechteck, double>> offen{{text, _letzte.groesse}};
    const auto bewegen = [&](int i) {
      const int g = gruppe(i);
      if (_bewegt[size_t(g)]) return;
      _bewegt[size_t(g)] = true;
      for (const int k : _mitglieder[g]) offen.emplace_back(_teile[size_t(k)].box, _teile[size_t(k)].groesse);
    };
    while (!offen.empty()) {
      const auto [r, groesse] = offen.back();
      offen.pop_back();
      std::erase_if(umher, [&](const Grafik* g) {
        const PdfRechteck& f = g->box;
        const bool beruehrt = f.erweitert(1).schneidet(r) && r.unten > f.unten - NAHE;
        const double boden = g->gitter ? zeilenlinie(r, f) : f.unten;
        if (!beruehrt || r.unten - _wachstum > boden + TINTE * _letzte.groesse) return false;  // has room inside
        _dehnung[g->index] = std::max(r.unten, f.unten + NAHE);
        for (size_t i = 0; g->gitter && i < _teile.size(); ++i)
          if (f.enthaelt(_teile[i].box.mitte()) && _teile[i].box.oben < r.unten + 1) bewegen(int(i));
        offen.emplace_back(PdfRechteck{f.links, f.unten, f.rechts, f.unten + 1}, 0);
        return true;
      });
      const Folgeort bis = std::ranges::partition_point(
          _folge, [&](int i) { return r.unten - _teile[size_t(i)].box.oben < WEIT * _letzte.groesse + _wachstum; });
      for (const int i : nahe(r, abHoehe(r.unten + UEBERLAPPT * groesse + UNMERKLICH), bis)) {
        const PdfRechteck& box = _teile[size_t(i)].box;
        if (darunter(box, r.unten, groesse) && untereinander(box, r)) bewegen(i);
      }
      if (!offen.empty()) continue;
      for (const int i : nachbarn()) bewegen(i);
      for (const int i : ueberholte()) bewegen(i);
    }
  }

  // How much closer a text or a thing can come to what is below it; `engste` is the least pitch of lines.
  double spiel(const PdfRechteck& oben, double grundlinie, double groesse, const Teil& unten, double engste) const {
    if (groesse > 0 && unten.groesse > 0)
      return std::max(0.0, grundlinie - unten.grundlinie - engste * std::max(groesse, unten.groesse));
    return std::max(0.0, oben.unten - unten.box.oben - KNAPP * _letzte.groesse);
  }

  struct Band {  // groups that begin side by side: they stay so
    double oben = 0;
    std::vector<int> gruppen{};
  };
  std::vector<Band> baender() const {
    constexpr double VERSALHOEHE = 0.7;         // font sizes
    std::vector<std::pair<double, int>> folge;  // of the groups from the lowest to the highest beginning
    for (const auto& [g, mitglieder] : _mitglieder) {
      double oben = -1e9;
      for (const int k : mitglieder) {
        const Teil& t = _teile[size_t(k)];
        oben = std::max(oben, t.groesse > 0 ? t.grundlinie + VERSALHOEHE * t.groesse : t.box.oben);
      }
      if (_bewegt[size_t(g)]) folge.emplace_back(oben, g);
    }
    std::ranges::sort(folge);
    std::vector<Band> aus;
    for (const auto& [oben, g] : folge) {
      if (aus.empty() || oben - aus.back().oben > 1) aus.push_back({oben});
      aus.back().gruppen.push_back(g);
    }
    return aus;
  }

  // How far down the group can go, when those below go as far as they do.
  double spielraum(int gruppe, double ende, double engste, bool eng) const {
    double w = _wachstum;
    for (const int a : _mitglieder.at(gruppe)) {
      const Teil& r = _teile[size_t(a)];
      w = std::min(w, std::max(0.0, r.box.unten - ende));
      if (!eng) continue;
      for (const auto& [andere, unteres] : _weg)
        for (const int b : _mitglieder.at(andere)) {
          const Teil& s = _teile[size_t(b)];
          if (untereinander(r.box, s.box) && s.box.mitte().y < r.box.mitte().y)
            w = std::min(w, unteres + spiel(r.box, r.grundlinie, r.groesse, s, engste));
        }
    }
    return w;
  }

  // From the bottom up: what has no room above the end of the page stays, and what is above it comes closer. Answers
  // whether the grown text has its room then.
  bool wegeFinden(const PdfRechteck& text, double engste) {
    const double ende = _a.fuss();
    _weg.clear();
    bool eng = false;
    for (const Band& band : baender()) {
      double w = _wachstum;
      for (const int g : band.gruppen) w = std::min(w, spielraum(g, ende, engste, eng));
      eng = eng || w < _wachstum;
      for (const int g : band.gruppen) _weg[g] = w;
    }
    if (!eng) return true;
    return std::ranges::all_of(_weg, [&](const auto& w) {
      return std::ranges::all_of(_mitglieder[w.first], [&](int k) {
        const Teil& t = _teile[size_t(k)];
        return !untereinander(t.box, text) ||
               w.second + spiel(text, _letzte.grundlinie, _letzte.groesse, t, engste) > _wachstum - UNMERKLICH;
      });
    });
  }

  const Seitenaufbau& _a;
  const Zeile& _letzte;
  double _unten;  // of the text, or of its row in a table
  double _wachstum;
  const double _fusszeilen = _a.fusszeilen().oben;
  std::vector<Teil> _teile{};                    // all that stands below
  std::map<int, int> _teilVon{};                 // by line
  std::vector<const Grafik*> _umher{};           // what begins beside or above the text and ends below it
  std::vector<int> _folge{};                     // the parts from top to bottom
  std::array<std::vector<int>, 64> _streifen{};  // the places in `_folge` of those in each strip of the page

  std::vector<int> _oben{};  // leads to the first of each group
  std::map<int, std::vector<int>> _mitglieder{};
  std::vector<bool> _bewegt{};  // by group
  std::map<int, double> _dehnung{};
  std::map<int, double> _weg{};  // by group
};

Seitenaufbau::Umzug Seitenaufbau::platzSchaffen(const Absatz& absatz, const PdfRechteck& neu, double wachstum,
                                                const std::vector<PdfRechteck>& felder) const {
  return Verschieber(*this, absatz, wachstum, felder).umzug(neu);
}

}  // namespace ostrel
