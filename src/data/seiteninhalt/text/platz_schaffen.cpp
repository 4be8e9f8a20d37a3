// What moves when a text of the page grows.
#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <optional>

#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/nebenspalten.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "grund/text.h"

namespace ostrel {

namespace {

using namespace mass;

// Font sizes
constexpr double WEIT = 1.2;         // a gap below the text that is wider takes up what the text grows
constexpr double DICHT = 1.02;       // from line to line on a full page
constexpr double KNAPP = 0.15;       // between a text and a thing there
constexpr double RAHMENHOEHE = 1.5;  // a frame around a text is higher
constexpr double HOCH = 1.6;         // covers, colours and tick boxes are lower: they belong to one line
constexpr double UMKREIS = 4;        // from the top of a thing to that of what it belongs to
constexpr double LABEL = 2;          // from a field to its label …
constexpr double FELDREIHE = 12;     // … and to what it follows in its row, if it has a label
constexpr double DANEBEN = 0.6;      // between the middles of a field and its label
constexpr double KAESTCHEN = 1.5;    // times wider than high, or higher: what is drawn longer is not to be ticked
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
  Verschieber(const Seitenaufbau& a, const Absatz& absatz, const PdfRechteck& neu, double wachstum,
              const std::vector<PdfRechteck>& felder, Fuss fuss, double eigener,
              const std::vector<std::vector<int>>& verbuende, bool eintrag, bool nurTabellen)
      : _a(a),
        _letzte(a._zeilen[size_t(absatz.zeilen.back())]),
        _unten(_letzte.box.unten - eigener),
        _wachstum(wachstum - eigener),
        _ende(a.fuss(nullptr, fuss)),
        _fusszeilen(a.fusszeilen(fuss).oben),
        _verbuende(verbuende),
        _nurTabellen(nurTabellen) {
    gitterLesen();
    reiheFinden(absatz);
    if (eintrag) eintraegeDaneben();
    if (a.endetMitReihe(absatz))
      for (const int i : a.zellenDaneben(absatz)) _mitgehende.push_back(a._zeilen[size_t(i)].box);
    reiheAusnutzen(neu);
    if (_wachstum > UNMERKLICH) sammeln(absatz, felder);
  }

  Umzug umzug(const PdfRechteck& neu) {
    Umzug aus;
    if (_wachstum <= UNMERKLICH) return aus;
    const PdfRechteck text{neu.links, _kante, neu.rechts, _letzte.box.oben};
    // A full page draws its paragraphs closer, then the lines in them.
    for (const bool zeilenweise : {false, true}) {
      gruppieren(zeilenweise);
      do anstossen(text);
      while (imWegDazu(text));
      if (wegeFinden(text, zeilenweise ? DICHT : WEIT)) break;
      aus.voll = zeilenweise;
    }
    // A heading on its side would push the columns of its table away from their names.
    if (_a._nebenbei && schiebtFremdes()) return {.voll = true};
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
    const double ende = endenweg(_dehnung);
    for (const auto& [index, ab] : _dehnung) aus.dehnung[index] = {ab, std::min(ende, bisZumFuss(index))};
    return aus;
  }

 private:
  struct Teil {  // a line, a rule, a picture, a field
    PdfRechteck box{};
    double groesse = 0, grundlinie = 0;  // of a line
    int zeile = -1;
    bool feld = false;
    bool kasten = false;  // a frame or picture that lines belong to, as those of a product do
    int eintrag = -1;     // the line whose sign it is
    PdfRechteck ganz{};   // of a text in another direction: all of it
    std::vector<int> objekte{};
  };
  static bool quer(const Teil& t) { return !t.ganz.leer(); }
  using Folgeort = std::vector<int>::const_iterator;
  using Gitterort = std::array<long, 3>;  // of a row: the rules below and above it, the column of the page

  bool schiebtFremdes() {
    if (!_dehnung.empty()) return true;
    for (size_t i = 0; i < _teile.size(); ++i)
      if (_teile[i].zeile < 0 && _bewegt[size_t(gruppe(int(i)))]) return true;
    return false;
  }

  // ---- rows

  // Cells of one row stand side by side, though not always on one baseline: some programs set them in its middle.
  bool inReihe(const Zeile& a, const Zeile& b) const {
    if (a.traeger >= 0 || b.traeger >= 0) return false;
    if (a.reihe || b.reihe) return a.reihe == b.reihe;
    if (_a._gleiche.contains(std::minmax(int(&a - _a._zeilen.data()), int(&b - _a._zeilen.data())))) return true;
    if (a.spalte == b.spalte || _a.ohneReihe(a, b)) return false;
    const double em = std::min(a.groesse, b.groesse), weg = std::fabs(a.grundlinie - b.grundlinie);
    return _a.reihenweise(a.spalte, b.spalte)
               ? em - weg > REIHE * em
               : !_nurTabellen && weg < REIHE * em && !_a.unabhaengig(a.spalte, b.spalte);
  }

  // The lines beside this one that go with it.
  std::vector<int> nebenan(int nummer) const {
    const std::vector<Zeile>& zeilen = _a._zeilen;
    const Zeile& z = zeilen[size_t(nummer)];
    std::vector<int> aus;
    if (z.reihe) {
      std::ranges::copy_if(_a._reihen.at(z.reihe), std::back_inserter(aus), [&](int k) { return k != nummer; });
      return aus;
    }
    for (const int schritt : {-1, 1})
      for (int k = nummer + schritt; k >= 0 && k < std::ssize(zeilen); k += schritt) {
        if (std::fabs(zeilen[size_t(k)].grundlinie - z.grundlinie) > z.groesse) break;
        if (inReihe(z, zeilen[size_t(k)])) aus.push_back(k);
      }
    if (const auto gitter = _gitterreihe.find(nummer); gitter != _gitterreihe.end())
      std::ranges::copy_if(_gitterreihen.at(gitter->second), std::back_inserter(aus),
                           [&](int k) { return k != nummer; });
    return aus;
  }

  // Where rules are drawn around cells, these tell the rows. Frames around more than that do not: what stands side by
  // side in one of them has rows of its own.
  void gitterLesen() {
    constexpr size_t ZEILEN = 1000, KANTEN = 5000;  // a plan has more
    constexpr size_t MEISTE = 8;                    // lines of a cell
    if (_a._zeilen.size() > ZEILEN || _a._waagrechte.size() + _a._senkrechte.size() > KANTEN) return;
    std::map<Gitterort, std::map<long, std::vector<int>>> reihen;  // the last by the rule on the left
    for (size_t i = 0; i < _a._zeilen.size(); ++i) {
      if (_a._zeilen[i].traeger >= 0) continue;
      const PdfRechteck fach = zwischenLinien(_a._zeilen[i].box);
      if (fach.leer()) continue;
      const Gitterort ort{std::lround(fach.unten / NAHE), std::lround(fach.oben / NAHE), _a._zeilen[i].seitenspalte};
      reihen[ort][std::lround(fach.links / NAHE)].push_back(int(i));
    }
    const auto istFach = [&](const auto& fach) {
      const std::vector<int>& zeilen = fach.second;
      return zeilen.size() <= MEISTE && std::ranges::adjacent_find(zeilen, [&](int i, int k) {
                                          const Zeile &oben = _a._zeilen[size_t(i)], &unten = _a._zeilen[size_t(k)];
                                          return oben.grundlinie - unten.grundlinie < NAECHSTE * oben.groesse;
                                        }) == zeilen.end();
    };
    for (const auto& [ort, faecher] : reihen) {
      if (faecher.size() < 2 || !std::ranges::all_of(faecher, istFach) || mehrereReihen(faecher)) continue;
      for (const auto& [links, zeilen] : faecher)
        for (const int i : zeilen) {
          _gitterreihen[ort].push_back(i);
          _gitterreihe[i] = ort;
        }
    }
  }
  // Where only columns have rules, many rows stand between the same two: on a lower line, too, there are numbers side
  // by side, or what is further apart than the lines of a text.
  bool mehrereReihen(const std::map<long, std::vector<int>>& faecher) const {
    constexpr double ZEILE = 1.35;  // font sizes from line to line
    const auto zahl = [](const Zeile& z) { return z.text.find_first_not_of("0123456789.,-% ") == std::string::npos; };
    std::vector<const Zeile*> untere;
    for (const auto& [links, zeilen] : faecher)
      for (size_t i = 1; i < zeilen.size(); ++i) {
        const Zeile &oben = _a._zeilen[size_t(zeilen[i - 1])], &z = _a._zeilen[size_t(zeilen[i])];
        if (zahl(z) || oben.grundlinie - z.grundlinie > ZEILE * z.groesse) untere.push_back(&z);
      }
    return std::ranges::any_of(untere, [&](const Zeile* a) {
      return std::ranges::any_of(untere, [&](const Zeile* b) {
        return a->spalte != b->spalte && std::fabs(a->grundlinie - b->grundlinie) < REIHE * a->groesse;
      });
    });
  }
  bool imGitter(int a, int b) const {
    const auto hier = _gitterreihe.find(a), dort = _gitterreihe.find(b);
    return hier != _gitterreihe.end() && dort != _gitterreihe.end() && hier->second == dort->second;
  }

  // A few lines in a row, of which not each has one beside it.
  bool istZelle(const Absatz& absatz) const {
    constexpr size_t MEISTE = 4;
    return absatz.zeilen.size() > 1 && absatz.zeilen.size() <= MEISTE &&
           std::ranges::any_of(absatz.zeilen, [&](int i) { return !nebenan(i).empty(); });
  }

  // The line above it in its column, when it stands right below that.
  int direktDarueber(int nummer) const {
    constexpr double ENG = 1.6;  // font sizes
    const Zeile& z = _a._zeilen[size_t(nummer)];
    if (z.spalte < 0) return -1;  // a raised sign
    const std::vector<int>& spalte = _a._spalten[size_t(z.spalte)].zeilen;
    const auto hier = std::ranges::find(spalte, nummer);
    if (hier == spalte.begin() || hier == spalte.end()) return -1;
    const Zeile& oben = _a._zeilen[size_t(*std::prev(hier))];
    return oben.grundlinie - z.grundlinie < ENG * std::max(z.groesse, oben.groesse) ? *std::prev(hier) : -1;
  }

  static bool fett(const Zeile& z) { return schriftStil(FPDFTextObj_GetFont(z.stuecke[0].objekt)).fett; }

  // Whether the paragraph of a line began in the text's row.
  bool imAbsatz(int nummer) const {
    const int absatz = _a._zeilen[size_t(nummer)].absatz;
    return absatz >= 0 && std::ranges::any_of(_a._absaetze[size_t(absatz)].zeilen,
                                              [&](int i) { return i < nummer && _reihe.contains(i); });
  }

  // Cells in the middle of their rows tell nothing of what stands beside them.
  bool aufEinerLinie(const std::vector<int>& nummern) const {
    const auto gleich = [&](int a, int b) {
      const Zeile &z = _a._zeilen[size_t(a)], &o = _a._zeilen[size_t(b)];
      return std::fabs(z.grundlinie - o.grundlinie) < REIHE * z.groesse;
    };
    return std::ranges::all_of(nummern, [&](int i) { return gleich(i, nummern[0]); }) &&
           std::ranges::all_of(_reihe, [&](int i) {
             const int oben = direktDarueber(i);
             return (oben >= 0 && _reihe.contains(oben)) || gleich(i, *_reihe.begin());
           });
  }

  // Whether its words surely go on with those above it in the row: "Gulasch mit Rotkohl und". All that stands beside it
  // is of this row, too.
  bool setztFort(int nummer) const {
    static const std::set<std::string, std::less<>> BINDENDE{
        "am",  "an",  "auf", "aus",  "bei",  "das",  "dem",  "den",  "der",   "des", "die",   "ein", "eine",
        "für", "im",  "in",  "mit",  "nach", "oder", "ohne", "samt", "sowie", "und", "unter", "vom", "von",
        "zu",  "zum", "zur", "über", "and",  "for",  "of",   "or",   "the",   "to",  "with"};
    const int oben = direktDarueber(nummer);
    if (oben < 0 || !_reihe.contains(oben)) return false;
    const Zeile &z = _a._zeilen[size_t(nummer)], &o = _a._zeilen[size_t(oben)];
    const std::vector<std::string> davor = woerter(o.text);
    if (davor.size() < 2 || fett(o) != fett(z) || _unterTitel.contains(o.absatz)) return false;
    return davor.back().ends_with(',') || BINDENDE.contains(davor.back());
  }

  // No paragraph is torn: what has begun in the row ends there, unless others stand beside its next line that do not.
  void absaetzeBeenden() {
    std::set<int> absaetze;
    for (const int i : _reihe) absaetze.insert(_a._zeilen[size_t(i)].absatz);
    for (const int a : absaetze)
      for (const int i : a < 0 ? std::vector<int>() : _a._absaetze[size_t(a)].zeilen) {
        if (i < *_reihe.begin() || _reihe.contains(i)) continue;
        const Zeile& z = _a._zeilen[size_t(i)];
        if (std::ranges::any_of(nebenan(i), [&](int k) {
              return !_reihe.contains(k) && !imAbsatz(k) &&
                     std::fabs(_a._zeilen[size_t(k)].grundlinie - z.grundlinie) < REIHE * z.groesse;
            }))
          break;
        _reihe.insert(i);
      }
  }

  // Whether a line with nothing beside it stands below the heading of its cell there, or goes on below such a line.
  bool unterTitel(int nummer) const {
    const int oben = direktDarueber(nummer);
    if (oben < 0 || !_reihe.contains(oben) || !nebenan(nummer).empty()) return false;
    const Zeile &z = _a._zeilen[size_t(nummer)], &o = _a._zeilen[size_t(oben)];
    if (o.absatz >= 0 && _unterTitel.contains(o.absatz)) return !fett(z);
    return o.groesse > (1 + GLEICH) * z.groesse || (fett(o) && !fett(z));
  }

  // All products side by side, down to the next names.
  void warenDaneben() {
    _reihenbox = _letzte.box;
    for (size_t i = 0; i < _a._zeilen.size(); ++i) {
      const Zeile& z = _a._zeilen[i];
      if (z.warenreihe != _letzte.warenreihe) continue;
      _reihe.insert(int(i));
      _reihenbox = _reihenbox.vereint(z.box);
    }
  }

  // The row of the text: the cells beside it with all that goes on in them. In doubt a line is none of it: then it
  // moves, which leaves a gap, but nothing comes to stand beside a line of another row.
  void reiheFinden(const Absatz& absatz) {
    const std::vector<Zeile>& zeilen = _a._zeilen;
    const std::set<int> eigene(absatz.zeilen.begin(), absatz.zeilen.end());
    const auto mitNachbarn = [&] {
      std::vector<int> neue;
      for (const int i : _reihe)
        for (const int k : nebenan(i)) {  // running text keeps its own room, but in a table
          const Zeile &hier = zeilen[size_t(i)], &dort = zeilen[size_t(k)];
          if (_a.reihenweise(hier.spalte, dort.spalte) || !(hier.rand || dort.rand) || imGitter(i, k))
            neue.push_back(k);
        }
      _reihe.insert(neue.begin(), neue.end());
      return !neue.empty();
    };
    _reihe = eigene;
    if (_letzte.warenreihe >= 0) return warenDaneben();
    if (_letzte.reihe) {
      const std::vector<int>& bekannte = _a._reihen.at(_letzte.reihe);
      _reihe.insert(bekannte.begin(), bekannte.end());
    }
    bool da = _letzte.reihe || mitNachbarn();
    for (int i = direktDarueber(*eigene.begin()); i >= 0 && !da; i = direktDarueber(i)) {  // it goes on in a row above
      _reihe.insert(i);
      da = mitNachbarn();
    }
    if (!da) _reihe = eigene;
    const auto imSelben = [&](int i) {  // column as one of these
      return std::ranges::any_of(_reihe, [&](int k) { return zeilen[size_t(k)].spalte == zeilen[size_t(i)].spalte; });
    };
    if (da && !_letzte.reihe && !kacheln())
      for (int k = *_reihe.begin() + 1; k < std::ssize(zeilen); ++k) {
        if (_reihe.contains(k) || zeilen[size_t(k)].traeger >= 0) continue;
        if (zeilen[size_t(*_reihe.rbegin())].grundlinie - zeilen[size_t(k)].grundlinie > FERNSTE * _letzte.groesse)
          break;
        std::vector<int> stufe = nebenan(k);
        stufe.push_back(k);
        const bool titel = unterTitel(k);
        if (!titel && !std::ranges::all_of(stufe, [&](int i) { return _reihe.contains(i) || imAbsatz(i); }) &&
            !(aufEinerLinie(stufe) && std::ranges::any_of(stufe, [&](int i) { return setztFort(i); }))) {
          if (stufe.size() > 1 && std::ranges::any_of(stufe, imSelben)) break;  // the next row
          continue;
        }
        if (titel) _unterTitel.insert(zeilen[size_t(k)].absatz);
        _reihe.insert(stufe.begin(), stufe.end());
      }
    if (da && !_letzte.reihe) absaetzeBeenden();
    _reihenbox = _letzte.box;
    for (const int i : _reihe) _reihenbox = _reihenbox.vereint(zeilen[size_t(i)].box);
    if (!da || _letzte.spalte < 0) return;
    // As wide as its table: a total has nothing on its left, but what follows there stays below it. A heading above the
    // table stands beside others.
    for (const int i : _a._spalten[size_t(_letzte.spalte)].zeilen) {
      if (_letzte.reihe && !zeilen[size_t(i)].reihe) continue;
      for (const int k : nebenan(i)) {
        _reihenbox.links = std::min(_reihenbox.links, zeilen[size_t(k)].box.links);
        _reihenbox.rechts = std::max(_reihenbox.rechts, zeilen[size_t(k)].box.rechts);
      }
    }
  }

  // Who adds an entry to a table types a line below each cell of a row: all of them are the new row, side by side.
  void eintraegeDaneben() {
    const std::vector<Zeile>& zeilen = _a._zeilen;
    double naechste = -1e9;  // text of its own column
    for (const Zeile& z : zeilen)
      if (z.traeger < 0 && z.grundlinie < _letzte.grundlinie - NAECHSTE * z.groesse &&
          untereinander(z.box, _letzte.box))
        naechste = std::max(naechste, z.grundlinie);
    std::set<int> texte;
    for (const int i : _reihe) texte.insert(zeilen[size_t(i)].verbund);
    for (size_t i = 0; i < zeilen.size(); ++i) {
      const Zeile& z = zeilen[i];
      if (z.unter == 0 || !texte.contains(z.unter) || naechste > z.grundlinie - NAECHSTE * z.groesse) continue;
      texte.insert(z.verbund);
      _reihe.insert(int(i));
      _reihenbox = _reihenbox.vereint(z.box);
    }
  }

  // Whether these lines of a column are names for what stands beside them, such as "Beginn" and "Ort": those of a
  // table, whatever else stands above. Products side by side say the same kind of thing in each line.
  bool benennt(int spalte, const std::set<int>& zeilen) const {
    std::set<Sorte> sorten;
    size_t anzahl = 0, namen = 0;
    bool anderes = _a._spalten[size_t(spalte)].laufend, name = false;
    for (const int i : zeilen) {
      const Zeile& z = _a._zeilen[size_t(i)];
      if (z.spalte != spalte) continue;
      ++anzahl;
      sorten.insert(sorte(z));
      anderes =
          anderes || std::ranges::any_of(nebenan(i), [&](int k) { return sorte(_a._zeilen[size_t(k)]) != sorte(z); });
      name = getrimmt(z.text).ends_with(':');  // also the second line of one, in whatever font it was changed
      namen += name;
    }
    return (sorten.size() == 1 && (anzahl > 2 || (anzahl == 2 && anderes))) ||
           (name && namen > 1 && 2 * namen >= anzahl);
  }

  // Whether these lines of a column say what those beside them cost. Below a product stands its price alone.
  bool nurBetraege(int spalte, const std::set<int>& zeilen) const {
    size_t anzahl = 0;
    return std::ranges::all_of(zeilen,
                               [&](int i) {
                                 const Zeile& z = _a._zeilen[size_t(i)];
                                 const bool hier = z.spalte == spalte;
                                 anzahl += hier;
                                 return !hier || std::get<Wortart>(sorte(z)) == Wortart::betrag;
                               }) &&
           anzahl > 1;
  }

  // Labels and products stand in rows, too, but each line of them has its place in its own: all down to the white below
  // them, or to the next heading, is one row.
  bool kacheln() {
    constexpr double WEISS = 0.6;  // font sizes
    constexpr size_t MEISTE = 10;  // lines of each
    std::set<int> spalten;
    for (const int i : _reihe) spalten.insert(_a._zeilen[size_t(i)].spalte);
    if (spalten.size() < 2 || *spalten.begin() < 0 ||
        !std::ranges::all_of(spalten, [&](int s) { return _a._spalten[size_t(s)].wechselnd; }))
      return false;
    std::set<int> alle = _reihe;
    PdfRechteck reihe = _letzte.box;
    for (const int i : _reihe) reihe = reihe.vereint(_a._zeilen[size_t(i)].box);
    for (int k = *_reihe.begin() + 1; k < std::ssize(_a._zeilen); ++k) {
      const Zeile& z = _a._zeilen[size_t(k)];
      if (!untereinander(z.box, reihe)) continue;
      if (reihe.unten - z.box.oben > WEISS * z.groesse) break;
      if (const int oben = direktDarueber(k); oben >= 0 && fett(z) && !fett(_a._zeilen[size_t(oben)])) {
        // With the heading begins what stands beside it, such as the years of a job.
        for (const int i : nebenan(k))
          if (!_reihe.contains(i)) alle.erase(i);
        break;
      }
      reihe = reihe.vereint(z.box);
      alle.insert(k);
    }
    if (alle.size() > MEISTE * spalten.size()) return false;
    if (std::ranges::any_of(spalten, [&](int s) { return benennt(s, alle) || nurBetraege(s, alle); })) return false;
    _reihe = std::move(alle);
    return true;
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
  // The rule below the row of the text, also where none stands upright; lower than all of it: there is none. One that
  // is as long as the words underlines them.
  double reihenlinie() const {
    const PdfRechteck &text = _letzte.box, fach = zwischenLinien(text);
    if (!fach.leer()) return fach.unten;
    double aus = -1e9;
    for (const Kante& k : _a._waagrechte)
      if (k.von < text.mitte().x && k.bis > text.mitte().x && k.ort < _letzte.grundlinie &&
          (k.von < text.links - _letzte.groesse || k.bis > text.rechts + _letzte.groesse))
        aus = std::max(aus, k.ort);
    return aus;
  }
  static bool gleichesFach(const PdfRechteck& a, const PdfRechteck& b) {
    return !a.leer() && !b.leer() && std::fabs(a.unten - b.unten) < NAHE && std::fabs(a.oben - b.oben) < NAHE &&
           (a.rechts < b.links + NAHE || b.rechts < a.links + NAHE);
  }

  // Beside a taller cell there is room in the row already.
  void reiheAusnutzen(const PdfRechteck& neu) {
    const PdfRechteck text{std::min(neu.links, _letzte.box.links), _letzte.box.unten,
                           std::max(neu.rechts, _letzte.box.rechts), _letzte.box.oben};
    double reihe = std::min(_reihenbox.unten, _unten), unterste = _letzte.grundlinie;
    for (const int i : _reihe) unterste = std::min(unterste, _a._zeilen[size_t(i)].grundlinie);
    const PdfRechteck fach = zwischenLinien(_letzte.box);
    for (const Zeile& z : _a._zeilen)  // amounts below each other are no paragraph, yet stand in one cell
      if (fach.oben > z.box.mitte().y && z.box.mitte().y > fach.unten && z.box.unten < reihe &&
          gleichesFach(fach, zwischenLinien(z.box))) {
        reihe = z.box.unten;
        unterste = std::min(unterste, z.grundlinie);
      }
    // Boxes end at the ink: that a "p" beside the text reaches down is no room for a line.
    if (_letzte.grundlinie - unterste < MITTE * _letzte.groesse) reihe = _unten;
    // A cross that somebody has added reaches over the rule below its cell.
    const double linie = reihenlinie();
    if (reihe < linie) reihe = std::min(_unten, linie + VOR_LINIE * _letzte.groesse);
    const bool frei = std::ranges::none_of(_a._zeilen, [&](const Zeile& z) {
      return z.traeger < 0 && darunter(z.box, _unten, _letzte.groesse) && z.box.oben > reihe &&
             untereinander(z.box, text);
    });
    if (!frei) return;
    // What stands at the foot of its cell in the next row can begin right below this one.
    const double grundlinie = reihe + _letzte.grundlinie - _letzte.box.unten;
    double zuNah = 0;
    for (const Zeile& z : _a._zeilen)
      if (z.traeger < 0 && z.grundlinie < grundlinie - NAECHSTE * z.groesse && untereinander(z.box, text))
        zuNah = std::max(zuNah, DICHT * z.groesse - (grundlinie - z.grundlinie));
    _wachstum -= _unten - reihe - zuNah;
    _unten = _reihenbox.unten = reihe;
  }

  void sammeln(const Absatz& absatz, const std::vector<PdfRechteck>& felder) {
    const double em = _letzte.groesse;
    const auto eigenes = [&](const Zeile& z) {  // a lowered sign of the text itself
      return z.traeger >= 0 && std::ranges::find(absatz.zeilen, z.traeger) != absatz.zeilen.end();
    };
    // In narrow cells letters reach down to the rule below them.
    _kante = std::max(_unten, std::min(reihenlinie() + NAHE, _unten + UEBERLAPPT * em));
    const auto [gefaerbte, farben] = farbigeZeilen();
    const std::vector<const Grafik*> bleibende = bleibendeBilder();
    for (size_t i = 0; i < _a._zeilen.size(); ++i) {
      const Zeile& z = _a._zeilen[i];
      if (!(darunter(z.box, _unten, em) || gefaerbte.contains(int(i))) || eigenes(z) || z.box.oben <= _fusszeilen ||
          aufBleibendem(z, bleibende))
        continue;
      _teilVon[int(i)] = int(_teile.size());
      Teil& t = _teile.emplace_back(Teil{z.box, z.groesse, z.grundlinie, int(i)});
      for (const Textstueck& s : z.stuecke) t.objekte.push_back(s.index);
    }
    const std::optional<PdfRechteck> farbe = farbeDahinter();
    const PdfRechteck fach = zwischenLinien(_letzte.box);
    const auto inIhrerReihe = [&](const PdfRechteck& r) {  // those of a row stay alike, as do the colours of its cells
      return (farbe && gleichHoch(*farbe, r, 1)) || (!fach.leer() && gleichHoch(fach, r, NAHE));
    };
    const auto danebenGezogen = [&](const PdfRechteck& r) {  // rules may part the cells of each row anew
      return r.breite() < DUENN && r.hoehe() > em && r.unten < _letzte.box.mitte().y && r.oben > _letzte.box.mitte().y;
    };
    std::set<int> kaesten;
    for (const Zeile& z : _a._zeilen) kaesten.insert(z.kasten);
    for (size_t i = 0; i < _a._grafiken.size(); ++i) {
      const Grafik& g = _a._grafiken[i];
      if (g.box.oben <= _fusszeilen + DUENN) continue;
      // A photo right below the text touches its long letters; rules there underline it.
      const double hinein = g.box.hoehe() > FELDHOEHE * em ? em : 0;
      if (darunter(g.schrift > 0 ? g.ganz : g.box, _kante, hinein) || farben.contains(int(i)))
        _teile.push_back({.box = g.box,
                          .feld = g.box.hoehe() < FELDHOEHE * em && (g.formular || stehtNebenEinerReihe(g)),
                          .kasten = kaesten.contains(int(i)),
                          .eintrag = g.eintrag,
                          .ganz = g.ganz,
                          .objekte = {g.index}});
      else if (g.gerade && (g.box.hoehe() > RAHMENHOEHE * em || inIhrerReihe(g.box) || danebenGezogen(g.box)) &&
               g.box.unten < _kante + UNMERKLICH && g.box.unten - _wachstum > _a._seite.unten)
        _umher.push_back(&g);
    }
    const double anfang = _a._zeilen[size_t(absatz.zeilen.front())].box.oben;
    for (const PdfRechteck& f : felder) {
      // Behind a photo that lies on the end of the text, what is written next would be lost.
      const bool aufDemEnde =
          f.hoehe() > FELDHOEHE * em && f.mitte().y < _unten && f.oben < anfang + em && untereinander(f, _letzte.box);
      if (!aufDemEnde && !darunter(f, _unten, 0)) continue;
      if (aufDemEnde) _imWeg[int(_teile.size())] = f;
      _teile.push_back({.box = f, .feld = true});
    }
    _folge.resize(_teile.size());
    std::iota(_folge.begin(), _folge.end(), 0);
    std::ranges::sort(_folge, {}, [&](int i) { return -_teile[size_t(i)].box.oben; });
    for (size_t i = 0; i < _folge.size(); ++i) {
      const auto [von, bis] = streifen(_teile[size_t(_folge[i])].box);
      for (size_t s = von; s <= bis; ++s) _streifen[s].push_back(int(i));
    }
  }

  // A signature in a list without rules: a picture, or a drawn line where the page was printed once more. Or the
  // picture before a name. Nothing else is drawn right beside it, and all texts stand on one side.
  bool stehtNebenEinerReihe(const Grafik& g) const {
    constexpr size_t MEISTE = 1000;  // a drawing has more
    if (g.gerade || g.schrift > 0 || g.eintrag >= 0 || g.box.breite() < _letzte.groesse || _a._grafiken.size() > MEISTE)
      return false;
    const auto daran = [&](const Grafik& a) { return &a != &g && !a.gerade && a.box.erweitert(1).schneidet(g.box); };
    if (std::ranges::any_of(_a._grafiken, daran)) return false;
    bool davor = false, danach = false;
    for (const Zeile& z : _a._zeilen) {
      if (std::fabs(z.box.mitte().y - g.box.mitte().y) > DANEBEN * z.groesse) continue;
      const bool links = z.box.rechts<g.box.links + NAHE, rechts = z.box.links> g.box.rechts - NAHE;
      if (z.seitenspalte >= 0 || links == rechts) return false;
      (links ? davor : danach) = true;
    }
    return davor != danach;
  }

  // Words on a picture or a round badge that begins higher, and so stays: without it white ones would be lost.
  static bool aufBleibendem(const Zeile& z, const std::vector<const Grafik*>& bleibende) {
    return std::ranges::any_of(bleibende, [&](const Grafik* g) {
      return g->box.hoehe() > HOCH * z.groesse && g->box.enthaelt(z.box.mitte());
    });
  }

  // A plan has a hundred thousand strokes: they are asked once, not for each line.
  std::vector<const Grafik*> bleibendeBilder() const {
    constexpr double BREIT = 0.8;  // of the page: what is wider lies behind all of it
    std::vector<const Grafik*> aus;
    for (const Grafik& g : _a._grafiken)
      if (!g.gerade && g.schrift <= 0 && g.box.unten < _letzte.box.oben &&
          g.box.breite() < BREIT * _a._seite.breite() && !darunter(g.box, _kante, 0) &&
          !g.box.enthaelt(_letzte.box.mitte()))
        aus.push_back(&g);
    return aus;
  }

  // White words on a dark bar are lost without it, and letters reach out of such a bar: where one of both stands below
  // the text, both do. Answers the lines and their colours.
  std::pair<std::set<int>, std::set<int>> farbigeZeilen() const {
    std::pair<std::set<int>, std::set<int>> aus;
    const double em = _letzte.groesse;
    for (size_t i = 0; i < _a._grafiken.size(); ++i) {
      const PdfRechteck& r = _a._grafiken[i].box;
      if (std::min(r.breite(), r.hoehe()) < DUENN || r.oben < _unten - em || r.unten > _unten) continue;
      std::vector<int> darauf;
      bool tiefer = darunter(r, _kante, 0), eigene = false;
      for (size_t k = 0; k < _a._zeilen.size(); ++k) {
        const Zeile& z = _a._zeilen[k];
        if (!r.enthaelt(z.box.mitte()) || r.hoehe() > HOCH * z.groesse) continue;
        darauf.push_back(int(k));
        tiefer = tiefer || darunter(z.box, _unten, em);
        eigene = eigene || _reihe.contains(int(k)) || z.grundlinie > _letzte.grundlinie - NAECHSTE * em;
      }
      if (!tiefer || eigene || darauf.empty()) continue;
      aus.first.insert(darauf.begin(), darauf.end());
      aus.second.insert(int(i));
    }
    return aus;
  }

  static bool gleichHoch(const PdfRechteck& a, const PdfRechteck& b, double fast) {
    return std::fabs(a.unten - b.unten) < fast && std::fabs(a.oben - b.oben) < fast;
  }

  // The colours of a table's headings are hardly higher than their words, but wider, or go on in the next cell.
  std::optional<PdfRechteck> farbeDahinter() const {
    const PdfRechteck& text = _letzte.box;
    const auto gehtWeiter = [&](const PdfRechteck& r) {
      return std::ranges::any_of(_a._grafiken, [&](const Grafik& g) {
        return gleichHoch(g.box, r, 1) && (g.box.mitte().x < text.links || g.box.mitte().x > text.rechts) &&
               (std::fabs(g.box.rechts - r.links) < 1 || std::fabs(g.box.links - r.rechts) < 1);
      });
    };
    for (const Grafik& g : _a._grafiken)
      if (g.gerade && g.box.hoehe() > _letzte.groesse && g.box.enthaelt(text.mitte()) &&
          g.box.hoehe() <= RAHMENHOEHE * _letzte.groesse &&
          (g.box.breite() > text.breite() + _letzte.groesse || gehtWeiter(g.box)))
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

  // The rule between two columns already reaches down to where texts end.
  double bisZumFuss(int index) const {
    const auto g = std::ranges::find(_umher, index, &Grafik::index);
    return g == _umher.end() || (*g)->box.breite() > DUENN ? HUGE_VAL : std::max(0.0, (*g)->box.unten - _ende);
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
    PdfRechteck aus = _seitenspalten.daneben(r, _a._seite);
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
      if (z.eintrag >= 0 && !_a.ohneReihe(z, zeilen[size_t(z.eintrag)])) dazu(z.eintrag);
      for (int k = i + 1; z.ware >= 0 && k < std::ssize(zeilen); ++k) {  // a price stands below none of its words
        if (zeilenweise && z.grundlinie - zeilen[size_t(k)].grundlinie > REIHE * z.groesse) break;
        if (zeilen[size_t(k)].ware == z.ware) dazu(k);
      }
      // Of a table around the text's own one, what stands beside that stays.
      if (!_reihe.contains(i) && !(z.reihe && !_teilVon.contains(_a._reihen.at(z.reihe).front())))
        for (const int k : nebenan(i))
          if (!_reihe.contains(k)) dazu(k);
      if (z.absatz >= 0 && (!zeilenweise || istZelle(_a._absaetze[size_t(z.absatz)])))
        dazu(_a._absaetze[size_t(z.absatz)].zeilen.back());
    }
    for (size_t i = 0; i < _teile.size(); ++i)
      if (const auto eintrag = _teilVon.find(_teile[i].eintrag); eintrag != _teilVon.end())
        verbinden(int(i), eintrag->second);
      else if (_teile[i].zeile < 0 && !quer(_teile[i]))
        anhaengen(int(i));
    queresVerbinden();
    kaestenReihen();
    if (!zeilenweise) unterschriftAnhaengen();
    if (!zeilenweise) schreiblinienAnhaengen();
    randworteAnhaengen();
    gitterFuellen();
    if (!zeilenweise) zusammenhalten();
    if (!zeilenweise) ueberschriftenAnhaengen();
    _mitglieder.clear();
    for (size_t i = 0; i < _teile.size(); ++i) _mitglieder[gruppe(int(i))].push_back(int(i));
  }

  // The words and lines of a text in another direction.
  void queresVerbinden() {
    std::map<std::pair<double, double>, int> erste;
    for (size_t i = 0; i < _teile.size(); ++i)
      if (const PdfRechteck& r = _teile[i].ganz; quer(_teile[i]))
        verbinden(int(i), erste.try_emplace({r.links, r.oben}, int(i)).first->second);
  }

  void zusammenhalten() {
    std::map<int, int> teile;  // by object
    for (size_t i = 0; i < _teile.size(); ++i)
      for (const int objekt : _teile[i].objekte) teile[objekt] = int(i);
    for (const std::vector<int>& verbund : _verbuende) {
      int davor = -1;
      for (const int objekt : verbund) {
        const auto teil = teile.find(objekt);
        if (teil == teile.end() || _reihe.contains(_teile[size_t(teil->second)].zeile)) continue;
        if (davor >= 0) verbinden(davor, teil->second);
        davor = teil->second;
      }
    }
  }

  // The heading of a table stays above it, also where the text that grows ends beside the heading.
  void ueberschriftenAnhaengen() {
    constexpr double NAECHSTES = 2.5;  // font sizes
    for (const auto& [i, t] : _teilVon) {
      const Zeile& z = _a._zeilen[size_t(i)];
      if (z.traeger >= 0 || !fett(z) || !nebenan(i).empty()) continue;
      const auto unten = std::find_if(abHoehe(z.box.unten + UEBERLAPPT * z.groesse), _folge.cend(),
                                      [&](int k) { return k != t && untereinander(_teile[size_t(k)].box, z.box); });
      if (unten == _folge.cend() || _teile[size_t(*unten)].zeile >= 0 || _teile[size_t(*unten)].feld) continue;
      const double oben = _teile[size_t(*unten)].box.oben;
      const auto ecke = std::find_if(unten, _folge.cend(), [&](int k) {
        const PdfRechteck& r = _teile[size_t(k)].box;
        return r.oben < oben - DUENN || std::fabs(r.links - z.box.links) < z.groesse;
      });
      if (z.box.unten - oben < NAECHSTES * z.groesse && ecke != _folge.cend() &&
          _teile[size_t(*ecke)].box.oben > oben - DUENN)
        verbinden(t, *ecke);
    }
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

  // A letter ends with a greeting, white, and a name. There people sign: that white takes up nothing.
  void unterschriftAnhaengen() {
    constexpr double ENGSTER = 2, WEITESTER = 7;  // font sizes from the greeting to the name
    constexpr int MEISTE = 4;                     // lines below the white, and words of a greeting
    int unten = -1, anzahl = 0;
    for (int i = int(_a._zeilen.size()); i-- > 0;) {
      const Zeile& z = _a._zeilen[size_t(i)];
      if (z.traeger >= 0 || z.box.oben <= _fusszeilen) continue;
      if (unten >= 0) {
        const Zeile& name = _a._zeilen[size_t(unten)];
        const double weiss = (z.grundlinie - name.grundlinie) / z.groesse;
        if (weiss > ENGSTER) {
          const auto oben = _teilVon.find(i), darunter = _teilVon.find(unten);
          if (weiss < WEITESTER && std::fabs(z.box.links - name.box.links) < BUENDIG &&
              !getrimmt(z.text).ends_with('.') && std::ssize(woerter(z.text)) <= MEISTE && oben != _teilVon.end() &&
              darunter != _teilVon.end())
            verbinden(oben->second, darunter->second);
          return;
        }
      }
      if (++anzahl > MEISTE) return;
      unten = i;
    }
  }

  // … and so does that above the blank lines at the end of a contract.
  void schreiblinienAnhaengen() {
    constexpr double WEITESTER = 7;  // font sizes
    constexpr size_t KUERZESTE = 8;  // signs
    for (const auto& [i, t] : _teilVon) {
      const Zeile& linie = _a._zeilen[size_t(i)];
      const std::string text = getrimmt(linie.text);
      if (text.size() < KUERZESTE || text.find_first_not_of("_ ") != text.npos) continue;  // two may stand side by side
      double weiss = WEITESTER * linie.groesse;
      int oben = -1;
      for (const auto& [k, u] : _teilVon)
        if (const Zeile& z = _a._zeilen[size_t(k)]; z.traeger < 0 && untereinander(z.box, linie.box))
          if (const double weg = z.grundlinie - linie.grundlinie; weg > DUENN && weg < weiss) weiss = weg, oben = u;
      if (oben >= 0) verbinden(t, oben);
    }
  }

  // A time in the margin goes with the coloured boxes that begin beside it: their texts stand lower, on no baseline of
  // its own.
  void randworteAnhaengen() {
    constexpr double FERNSTER = 8;  // font sizes
    constexpr size_t MEISTE = 500;  // boxes: a drawing
    std::vector<int> flaechen;
    for (size_t i = 0; i < _teile.size(); ++i)
      if (const Teil& t = _teile[i]; t.zeile < 0 && !t.feld && t.eintrag < 0 &&
                                     std::min(t.box.breite(), t.box.hoehe()) > RAHMENHOEHE * _letzte.groesse)
        flaechen.push_back(int(i));
    if (flaechen.size() > MEISTE) return;
    const auto inAnderer = [&](const Zeile& z, const PdfRechteck& r) {  // column of the page
      return z.seitenspalte >= 0 && std::ranges::any_of(_a._zeilen, [&](const Zeile& k) {
               return k.seitenspalte >= 0 && k.seitenspalte != z.seitenspalte && untereinander(k.box, r);
             });
    };
    for (const auto& [i, t] : _teilVon) {
      const Zeile& z = _a._zeilen[size_t(i)];
      if (z.rand || z.traeger >= 0 || z.absatz < 0 || _a._absaetze[size_t(z.absatz)].zeilen.size() > 1) continue;
      int naechste = -1;
      double weg = FERNSTER * z.groesse;
      for (const int f : flaechen) {
        const PdfRechteck& r = _teile[size_t(f)].box;
        const double luecke = std::max(r.links - z.box.rechts, z.box.links - r.rechts);
        if (r.enthaelt(z.box.mitte())) weg = 0;  // it stands on one itself
        if (luecke < 0 || luecke >= weg || std::fabs(r.oben - z.box.oben) > z.groesse || inAnderer(z, r)) continue;
        naechste = f;
        weg = luecke;
      }
      if (naechste >= 0 && weg > 0) verbinden(t, naechste);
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
      if (_teile[i].zeile >= 0 || _teile[i].feld || quer(_teile[i]) || std::min(r.breite(), r.hoehe()) >= DUENN)
        continue;
      const auto [ort, neu] = gitter.try_emplace(gruppe(int(i)), Gitter{r});
      ort->second.box = ort->second.box.vereint(r);
      ++(r.breite() < r.hoehe() ? ort->second.senkrechte : ort->second.waagrechte);
    }
    for (const auto& [g, t] : gitter) {
      if (t.senkrechte < 2 || t.waagrechte < 2) continue;
      for (size_t i = 0; i < _teile.size(); ++i)
        if (const PdfRechteck& r = _teile[i].box;
            _teile[i].zeile >= 0 || _teile[i].feld || quer(_teile[i])
                ? t.box.enthaelt(r.mitte())
                : t.box.enthaelt({r.links, r.unten}) && t.box.enthaelt({r.rechts, r.oben}))
          verbinden(int(i), g);
    }
  }

  // Frames go with what is in them, rules with what they underline, fields with their labels.
  void anhaengen(int i) {
    constexpr double ZEILE = 1.2;  // font sizes
    const Teil& g = _teile[size_t(i)];
    const PdfRechteck& r = g.box;
    const bool duenn = std::min(r.breite(), r.hoehe()) < DUENN;
    int davor = -1;  // what a field follows in its row: in forms they stand below each other, far from short labels
    bool beschriftet = false;  // right beside it or above it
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
      // Else the photo would go on over a caption that it covers in part.
      const bool angeschnitten = g.feld && t.zeile >= 0 && r.hoehe() > FELDHOEHE * t.groesse &&
                                 z.oben > r.unten + UNMERKLICH && z.unten < r.oben && z.mitte().x > r.links &&
                                 z.mitte().x < r.rechts;
      if (rahmen || strich || fortsetzung || gitter || beschriftung || angeschnitten) verbinden(i, k);
      const bool darueber = z.unten > r.mitte().y && z.unten - r.oben < t.groesse && untereinander(z, r);
      beschriftet = beschriftet || (t.zeile >= 0 && (beschriftung || darueber));
      const double em = t.groesse > 0 ? t.groesse : _letzte.groesse;
      const bool ersteZeile = r.hoehe() > FELDHOEHE * em && z.mitte().y < r.oben && z.mitte().y > r.oben - ZEILE * em;
      if (g.feld && (ersteZeile || std::fabs(r.mitte().y - z.mitte().y) < DANEBEN * em) && z.rechts < r.links + NAHE &&
          (davor < 0 || z.rechts > _teile[size_t(davor)].box.rechts) && !_seitenspalten.verschieden(z, r))
        davor = k;
    }
    if (davor >= 0 && (!beschriftet || r.links - _teile[size_t(davor)].box.rechts < FELDREIHE * _letzte.groesse))
      verbinden(i, davor);
    if (!duenn && !g.feld && r.breite() < KAESTCHEN * r.hoehe() && r.hoehe() < KAESTCHEN * r.breite())
      antwortAnhaengen(i, von, bis);
  }

  // A box to tick stands before its answer, or behind it, and touches neither.
  void antwortAnhaengen(int i, Folgeort von, Folgeort bis) {
    const PdfRechteck& r = _teile[size_t(i)].box;
    int antwort = -1;
    double weg = FERN * _letzte.groesse;
    for (const int k : nahe({r.links - weg, r.unten, r.rechts + weg, r.oben}, von, bis)) {
      const Teil& t = _teile[size_t(k)];
      const double luecke = std::max(t.box.links - r.rechts, r.links - t.box.rechts);
      if (t.zeile < 0 || r.hoehe() > HOCH * t.groesse || r.mitte().y < t.box.unten || r.mitte().y > t.box.oben ||
          luecke < 0 || luecke >= weg)
        continue;
      antwort = k;
      weg = luecke;
    }
    if (antwort >= 0) verbinden(i, antwort);
  }

  // The rule below a row of a table; what stands beside the table may belong to that row.
  double zeilenlinie(const PdfRechteck& text, const PdfRechteck& gitter) const {
    const double x = (std::max(text.links, gitter.links) + std::min(text.rechts, gitter.rechts)) / 2;
    double y = gitter.unten;
    for (const Kante& k : _a._waagrechte)
      if (k.ort > y && k.ort < text.mitte().y && k.von < x && k.bis > x) y = k.ort;
    return y;
  }

  // Each that moves pushes what is close below it. A text that needs more room than its row has pushes as wide as that,
  // and what moves is one body: so rows stay rows, whatever of them stands below what.
  void anstossen(const PdfRechteck& text) {
    _bewegt.assign(_teile.size(), false);
    _dehnung.clear();
    std::vector<const Grafik*> umher = _umher;
    std::vector<std::pair<PdfRechteck, double>> offen{{text, _letzte.groesse}};
    double tiefste = _unten;  // of what moves in the row
    bool reihe = false;
    const auto reiheSchieben = [&] {
      if (reihe || tiefste - _wachstum > _reihenbox.unten - KANTE * _letzte.groesse) return;
      reihe = true;
      const double unten = _reihenbox.unten + _kante - _unten;
      offen.emplace_back(PdfRechteck{_reihenbox.links, unten, _reihenbox.rechts, unten + 1}, _letzte.groesse);
    };
    std::map<int, PdfRechteck> koerper;  // by group: as wide as what pushed it
    const auto bewegen = [&](int i, const PdfRechteck& von) {
      const int g = gruppe(i);
      const double rand = _letzte.groesse;  // letters may reach over the edge of their column
      PdfRechteck& k = koerper.try_emplace(g, PdfRechteck{von.links, 1e9, von.rechts, 0}).first->second;
      if (_bewegt[size_t(g)]) {
        if (k.unten > 1e8 || (von.links > k.links - rand && von.rechts < k.rechts + rand)) return;
        k.links = std::min(k.links, von.links);
        k.rechts = std::max(k.rechts, von.rechts);
      } else {
        _bewegt[size_t(g)] = true;
        for (const int m : _mitglieder[g]) {
          const Teil& t = _teile[size_t(m)];
          offen.emplace_back(t.box, t.groesse);
          if (t.zeile < 0) continue;
          k = {std::min(k.links, t.box.links), std::min(k.unten, t.box.unten), std::max(k.rechts, t.box.rechts), 0};
          if (_reihe.contains(t.zeile)) tiefste = std::min(tiefste, t.box.unten);
        }
      }
      if (k.unten < 1e8 && k.breite() > 2 * rand)
        offen.emplace_back(PdfRechteck{k.links + rand, k.unten, k.rechts - rand, k.unten + 1}, 0);
    };
    std::vector<PdfRechteck> gedehnte;
    const auto wieGedehnte = [&](const Grafik& g) {  // frames side by side stay as high as each other
      return !g.gitter && std::ranges::any_of(gedehnte, [&](const PdfRechteck& f) {
        return std::fabs(f.unten - g.box.unten) < 1 && std::fabs(f.oben - g.box.oben) < 1 && !untereinander(f, g.box);
      });
    };
    for (const auto& [i, von] : _imWeg) bewegen(i, von);
    reiheSchieben();  // before the text itself, which is narrower
    while (!offen.empty()) {
      const auto [r, groesse] = offen.back();
      offen.pop_back();
      std::erase_if(umher, [&](const Grafik* g) {
        const PdfRechteck& f = g->box;
        const bool beruehrt = f.erweitert(1).schneidet(r) && r.unten > f.unten - NAHE;
        const double boden = g->gitter ? zeilenlinie(r, f) : f.unten;
        const bool voll = beruehrt && r.unten - _wachstum <= boden + TINTE * _letzte.groesse;
        if (!voll && !wieGedehnte(*g)) return false;
        const double ende = f.unten + std::max(NAHE + g->strich, g->rundung);
        _dehnung[g->index] = voll ? std::max(r.unten, ende) : ende;
        if (!g->gitter) gedehnte.push_back(f);
        for (size_t i = 0; g->gitter && i < _teile.size(); ++i)
          if (f.enthaelt(_teile[i].box.mitte()) && _teile[i].box.oben < r.unten + 1) bewegen(int(i), r);
        offen.emplace_back(PdfRechteck{f.links, f.unten, f.rechts, f.unten + 1}, 0);
        return true;
      });
      const Folgeort bis = std::ranges::partition_point(
          _folge, [&](int i) { return r.unten - _teile[size_t(i)].box.oben < WEIT * _letzte.groesse + _wachstum; });
      for (const int i : nahe(r, abHoehe(r.unten + UEBERLAPPT * groesse + UNMERKLICH), bis)) {
        const PdfRechteck& box = _teile[size_t(i)].box;
        if (darunter(box, r.unten, groesse) && untereinander(box, r)) bewegen(i, r);
      }
      if (offen.empty()) reiheSchieben();
    }
  }

  // Whether this is a heading on the left of the text, with nothing beside it, though the text's column goes on below
  // it: what stands above it belongs to another recipe.
  bool ueberBeiden(const Zeile& z, const PdfRechteck& text) const {
    if (z.seitenspalte >= 0 || z.traeger >= 0 || z.box.links > text.links - BUENDIG) return false;
    if (z.groesse < (1 + GLEICH) * _letzte.groesse && !std::ranges::all_of(z.stuecke, [](const Textstueck& s) {
          return schriftStil(FPDFTextObj_GetFont(s.objekt)).fett;
        }))
      return false;
    const auto daneben = [&](const PdfRechteck& r) {
      const double y = r.mitte().y;
      return (y < z.box.oben && y > z.box.unten) || (z.box.mitte().y < r.oben && z.box.mitte().y > r.unten);
    };
    bool weiter = false;
    for (const Zeile& k : _a._zeilen) {
      if (&k == &z || k.traeger >= 0) continue;
      if (daneben(k.box)) return false;
      weiter = weiter || (k.box.mitte().y < z.box.unten && k.box.oben > _fusszeilen && untereinander(k.box, text));
    }
    return weiter;
  }

  // What has to be true in the end, however the page was read: no line that stays lies below the text or below another
  // that moved, and none of these has passed the next heading. Else it moves, too. Answers whether there was one.
  bool imWegDazu(const PdfRechteck& text) {
    constexpr size_t MEISTE = 2000;  // lines: a plan
    if (_teilVon.size() > MEISTE) return false;
    const auto kern = [](PdfRechteck r) {  // where its letters are, whatever reaches above and below them
      const double rand = KANTE * r.hoehe();
      return PdfRechteck{r.links + rand, r.unten + rand, r.rechts - rand, r.oben - rand};
    };
    std::vector<PdfRechteck> neue{kern({text.links, _unten - _wachstum, text.rechts, _letzte.box.unten})};
    for (const auto& [_, t] : _teilVon)
      if (_bewegt[size_t(gruppe(t))]) neue.push_back(kern(_teile[size_t(t)].box.verschoben(0, -_wachstum)));
    const size_t vorher = _imWeg.size();
    for (const auto& [zeile, t] : _teilVon) {
      const PdfRechteck &box = _teile[size_t(t)].box, hier = kern(box);
      if (_bewegt[size_t(gruppe(t))]) continue;
      if (std::ranges::any_of(neue, [&](const PdfRechteck& r) {
            return r.schneidet(hier) && !r.verschoben(0, _wachstum).schneidet(hier);
          }))
        _imWeg.try_emplace(t, box);
      else if (std::ranges::any_of(
                   neue,
                   [&](const PdfRechteck& r) { return r.unten < hier.oben && r.unten + _wachstum > hier.oben; }) &&
               ueberBeiden(_a._zeilen[size_t(zeile)], text))
        _imWeg.try_emplace(t, box.vereint(text));
    }
    return _imWeg.size() > vorher;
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

  // A centred heading stands below the short line above it, too, when nothing parts them: either could be longer.
  bool unterhalb(const Teil& unten, const Teil& oben) const {
    if (unten.box.mitte().y >= oben.box.mitte().y) return false;
    if (untereinander(oben.box, unten.box)) return true;
    if (oben.zeile < 0 || unten.zeile < 0) return false;
    const Zeile &o = _a._zeilen[size_t(oben.zeile)], &u = _a._zeilen[size_t(unten.zeile)];
    const auto reicht = [](const Zeile& a, const Zeile& b) {
      return a.links < b.box.links + BUENDIG && a.rechts > b.box.rechts - BUENDIG;
    };
    return o.seitenspalte == u.seitenspalte && o.grundlinie - u.grundlinie > NAECHSTE * o.groesse && reicht(o, u) &&
           reicht(u, o);
  }

  // How far down the group can go, when those below go as far as they do.
  double spielraum(int gruppe, double engste, bool eng) const {
    double w = _wachstum;
    for (const int a : _mitglieder.at(gruppe)) {
      const Teil& r = _teile[size_t(a)];
      w = std::min(w, std::max(0.0, r.box.unten - _ende));
      if (!eng) continue;
      for (const auto& [andere, unteres] : _weg)
        for (const int b : _mitglieder.at(andere)) {
          const Teil& s = _teile[size_t(b)];
          if (unterhalb(s, r)) w = std::min(w, unteres + spiel(r.box, r.grundlinie, r.groesse, s, engste));
        }
    }
    return w;
  }

  // From the bottom up: what has no room above the end of the page stays, and what is above it comes closer. Answers
  // whether the grown text has its room then.
  bool wegeFinden(const PdfRechteck& text, double engste) {
    _weg.clear();
    bool eng = false;
    for (const Band& band : baender()) {
      double w = _wachstum;
      for (const int g : band.gruppen) w = std::min(w, spielraum(g, engste, eng));
      eng = eng || w < _wachstum;
      for (const int g : band.gruppen) _weg[g] = w;
    }
    if (!eng) return true;
    const auto darueber = [&](const Teil& t) {
      return untereinander(t.box, text) ||
             std::ranges::any_of(_mitgehende, [&](const PdfRechteck& r) { return untereinander(t.box, r); });
    };
    return std::ranges::all_of(_weg, [&](const auto& w) {
      return std::ranges::all_of(_mitglieder[w.first], [&](int k) {
        const Teil& t = _teile[size_t(k)];
        return !darueber(t) ||
               w.second + spiel(text, _letzte.grundlinie, _letzte.groesse, t, engste) > _wachstum - UNMERKLICH;
      });
    });
  }

  const Seitenaufbau& _a;
  const Zeile& _letzte;
  double _unten;      // of the text, or of its row in a table
  double _kante = 0;  // below which rules and frames are below them
  double _wachstum;
  std::map<Gitterort, std::vector<int>> _gitterreihen{};
  std::map<int, Gitterort> _gitterreihe{};  // by line
  std::set<int> _reihe{};                   // the lines of its row, as far as they surely are
  std::set<int> _unterTitel{};              // paragraphs there below the heading of a cell, with nothing beside them
  PdfRechteck _reihenbox{};
  std::vector<PdfRechteck> _mitgehende{};           // cells beside it that go where its last line goes
  const double _ende, _fusszeilen;                  // where texts end, and what stands below that
  const std::vector<std::vector<int>>& _verbuende;  // objects that stay together
  const bool _nurTabellen;                          // elsewhere no line takes along what stands beside it
  std::vector<Teil> _teile{};                       // all that stands below
  std::map<int, int> _teilVon{};                    // by line
  std::vector<const Grafik*> _umher{};              // what begins beside or above the text and ends below it
  const Nebenspalten _seitenspalten{_a._zeilen};
  std::vector<int> _folge{};                     // the parts from top to bottom
  std::array<std::vector<int>, 64> _streifen{};  // the places in `_folge` of those in each strip of the page

  std::vector<int> _oben{};  // leads to the first of each group
  std::map<int, std::vector<int>> _mitglieder{};
  std::vector<bool> _bewegt{};          // by group
  std::map<int, PdfRechteck> _imWeg{};  // what would be in the way, with what pushes it
  std::map<int, double> _dehnung{};
  std::map<int, double> _weg{};  // by group
};

// What an entry costs stands behind its last line, below the ends of the others, and goes where that goes.
void Seitenaufbau::preisDazu(Umzug& umzug, const Absatz& absatz, double weg) const {
  const Zeile& letzte = _zeilen[size_t(absatz.zeilen.back())];
  const auto reichtDarueber = [&](const Zeile& z) {
    return std::ranges::any_of(absatz.zeilen,
                               [&](int i) { return _zeilen[size_t(i)].box.rechts > z.box.rechts - BUENDIG; });
  };
  for (const Zeile& z : _zeilen) {
    if (std::fabs(z.grundlinie - letzte.grundlinie) > REIHE * letzte.groesse || z.box.links < letzte.box.rechts ||
        z.traeger >= 0 || std::get<Wortart>(sorte(z)) != Wortart::betrag || !reichtDarueber(z))
      continue;
    Umzug::Gruppe& preis = umzug.gruppen.emplace_back(Umzug::Gruppe{.bereich = z.box, .weg = weg, .amText = true});
    for (const Textstueck& s : z.stuecke) preis.objekte.push_back(s.index);
  }
}

// Whether it is a cell that ends at one height with those beside it, as spreadsheets have them: those of several lines
// tell.
bool Seitenaufbau::endetMitReihe(const Absatz& absatz) const {
  if (absatz.zeilen.empty() || _zeilen[size_t(absatz.zeilen.back())].reihe == 0) return false;
  int oben = 0, unten = 0;
  const auto einzeilig = [&](const Zeile& z) {
    return z.absatz >= 0 && z.traeger < 0 && _absaetze[size_t(z.absatz)].zeilen.size() == 1;
  };
  for (const auto& [_, reihe] : _reihen)
    for (const int i : reihe) {
      const Zeile& erste = _zeilen[size_t(i)];
      if (erste.absatz < 0 || einzeilig(erste) || _absaetze[size_t(erste.absatz)].zeilen.front() != i) continue;
      const Zeile& letzte = _zeilen[size_t(_absaetze[size_t(erste.absatz)].zeilen.back())];
      for (const int k : reihe) {
        const Zeile& z = _zeilen[size_t(k)];
        if (!einzeilig(z)) continue;
        oben += std::fabs(z.grundlinie - erste.grundlinie) < REIHE * z.groesse;
        unten += std::fabs(z.grundlinie - letzte.grundlinie) < REIHE * z.groesse;
      }
    }
  return unten > 2 * oben;
}

// The lines of the others that end there.
std::vector<int> Seitenaufbau::zellenDaneben(const Absatz& absatz) const {
  const Zeile& letzte = _zeilen[size_t(absatz.zeilen.back())];
  std::vector<int> aus;
  std::ranges::copy_if(_reihen.at(letzte.reihe), std::back_inserter(aus), [&](int i) {
    const Zeile& z = _zeilen[size_t(i)];
    if (z.absatz < 0 || z.absatz == letzte.absatz) return false;
    const Zeile& ende = _zeilen[size_t(_absaetze[size_t(z.absatz)].zeilen.back())];
    return std::fabs(ende.grundlinie - letzte.grundlinie) <= REIHE * letzte.groesse;
  });
  return aus;
}

// They go where its last line goes. Below them, it would seem to belong to the next row.
void Seitenaufbau::reiheDazu(Umzug& umzug, const Absatz& absatz, double weg) const {
  for (const int i : zellenDaneben(absatz)) {
    const Zeile& z = _zeilen[size_t(i)];
    Umzug::Gruppe& zelle = umzug.gruppen.emplace_back(Umzug::Gruppe{.bereich = z.box, .weg = weg});
    for (const Textstueck& s : z.stuecke) zelle.objekte.push_back(s.index);
    for (const Zeile& k : _zeilen) {  // its raised and lowered signs
      const auto schon = [&](const Umzug::Gruppe& g) {
        return std::ranges::find(g.objekte, k.stuecke[0].index) != g.objekte.end();
      };
      if (k.traeger != i || std::ranges::any_of(umzug.gruppen, schon)) continue;
      for (const Textstueck& s : k.stuecke) zelle.objekte.push_back(s.index);
    }
  }
}

Seitenaufbau::Umzug Seitenaufbau::platzSchaffen(const Absatz& absatz, const PdfRechteck& neu, double wachstum,
                                                const std::vector<PdfRechteck>& felder, Fuss fuss, double eigener,
                                                const std::vector<std::vector<int>>& verbuende, bool eintrag) const {
  const PdfRechteck ende = _zeilen[size_t(absatz.zeilen.back())].box;
  const bool frei = std::ranges::none_of(_zeilen, [&](const Zeile& z) {
    return untereinander(z.box, ende) && z.box.mitte().y < ende.unten && z.box.mitte().y > ende.unten - eigener;
  });
  if (!frei) eigener = 0;
  const auto plan = [&](Fuss was, bool nurTabellen) {
    return Verschieber(*this, absatz, neu, wachstum, felder, was, eigener, verbuende, eintrag, nurTabellen).umzug(neu);
  };
  Umzug aus = plan(fuss, false);
  for (const bool nurTabellen : {false, true}) {
    if (!aus.voll) break;
    if (fuss == Fuss::nurSeitenzahl && !nurTabellen) continue;  // that was the first one
    if (Umzug andere = plan(Fuss::nurSeitenzahl, nurTabellen); !andere.voll) aus = std::move(andere);
  }
  endetMitReihe(absatz) ? reiheDazu(aus, absatz, wachstum) : preisDazu(aus, absatz, wachstum);
  return aus;
}

}  // namespace ostrel
