// What comes back when a text that had grown gets shorter again.
#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>
#include <utility>

#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/nebenspalten.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "grund/text.h"

namespace ostrel {

namespace {

using namespace mass;

constexpr double UNMERKLICH = 0.5;  // points

bool untereinander(const PdfRechteck& a, const PdfRechteck& b) {
  return a.rechts > b.links + UNMERKLICH && a.links < b.rechts - UNMERKLICH;
}

}  // namespace

// Only lines tell where there is room: by their baselines, for letters reach down to different depths.
class Seitenaufbau::Rueckkehr {
 public:
  // `eigene`: the lines of the text that changes.
  Rueckkehr(const Seitenaufbau& a, const Absatz& absatz) : _a(a), _eigene(absatz.zeilen.begin(), absatz.zeilen.end()) {
    for (const Zeile& z : a._zeilen)
      _orte.push_back({z.box.links, z.grundlinie - UNTERLAENGE * z.groesse, z.box.rechts,
                       z.grundlinie + (1 - UNTERLAENGE) * z.groesse});
  }

  // How close what moves stands below what stays.
  std::optional<double> naht(const Verlegung& v) const {
    double aus = 1e9;
    paare(v, [&](double luecke, double) { aus = std::min(aus, luecke); });
    return aus < 1e9 ? std::optional(aus) : std::nullopt;
  }

  Umzug umzug(std::vector<Verlegung>& verlegungen, const PdfRechteck& neu, double kuerzer,
              const std::vector<PdfRechteck>& felder) {
    kuerzen(neu, kuerzer);
    // What comes back can make room for others.
    for (bool nochmals = true; std::exchange(nochmals, false);)
      for (auto v = verlegungen.rbegin(); v != verlegungen.rend(); ++v)
        nochmals = (!zerrissen(*v) && zurueck(*v, kuerzer)) || nochmals;
    return fertig(felder);
  }

 private:
  static constexpr double UNTERLAENGE = 0.25;
  static constexpr size_t MEISTE = 2000;  // lines: a plan

  double weg(const Verlegung& v, int zeile) const {
    const auto ort = v.wege.find(_a._zeilen[size_t(zeile)].stuecke[0].index);
    return ort == v.wege.end() ? 0 : ort->second;
  }

  // Nothing comes back beside the short last line of a text that it stands below.
  PdfRechteck soBreitWieSeinText(size_t zeile) const {
    PdfRechteck aus = _orte[zeile];
    const int absatz = _a._zeilen[zeile].absatz;
    for (const int i : absatz < 0 ? std::vector<int>() : _a._absaetze[size_t(absatz)].zeilen)
      if (const PdfRechteck& r = _orte[size_t(i)]; !r.leer()) {
        aus.links = std::min(aus.links, r.links);
        aus.rechts = std::max(aus.rechts, r.rechts);
      }
    return aus;
  }

  // Calls f(white, way) for each thing that moved and each line above it that did not.
  template <class F>
  void paare(const Verlegung& v, F f) const {
    if (_orte.size() > MEISTE) return;
    std::vector<PdfRechteck> stehende;
    std::vector<std::pair<PdfRechteck, double>> bewegte;
    for (size_t i = 0; i < _orte.size(); ++i) {
      if (_a._zeilen[i].traeger >= 0) continue;
      if (const double w = weg(v, int(i)); w > 0)
        bewegte.emplace_back(_orte[i], w);
      else if (!_orte[i].leer())
        stehende.push_back(soBreitWieSeinText(i));
    }
    for (const Grafik& g : _a._grafiken) {
      const auto hoch = _hoch.find(g.index);
      const PdfRechteck box = g.box.verschoben(0, hoch == _hoch.end() ? 0 : hoch->second);
      if (const auto ort = v.wege.find(g.index); ort != v.wege.end()) bewegte.emplace_back(box, ort->second);
      if (const auto ort = v.enden.find(g.index); ort != v.enden.end())
        bewegte.emplace_back(PdfRechteck{box.links, box.unten, box.rechts, box.unten}, ort->second);
    }
    for (const auto& [r, w] : bewegte)
      for (const PdfRechteck& s : stehende)
        if (untereinander(s, r) && s.mitte().y > r.oben) f(s.unten - r.oben, w);
  }

  // The same for each line that is alone in its row, and the rows above it: a label without a value would come to stand
  // beside the last words of the row before. What stands below the text that gets shorter may have gone for it alone.
  template <class F>
  void daneben(const Verlegung& v, bool geloescht, F f) const {
    const std::vector<Zeile>& zeilen = _a._zeilen;
    if (zeilen.size() > MEISTE) return;
    for (size_t i = 0; i < zeilen.size(); ++i) {
      const double w = zeilen[i].traeger < 0 ? weg(v, int(i)) : 0;
      const auto neben = [&](const Zeile& z) {
        return &z != &zeilen[i] && std::fabs(z.grundlinie - zeilen[i].grundlinie) < NAECHSTE * zeilen[i].groesse;
      };
      const auto darueber = [&](int k) { return untereinander(zeilen[size_t(k)].box, zeilen[i].box); };
      if (w <= 0 || std::ranges::any_of(zeilen, neben) || (!geloescht && std::ranges::any_of(_eigene, darueber)))
        continue;
      for (size_t k = 0; k < zeilen.size(); ++k) {
        const double luecke = _orte[k].unten - _orte[i].oben;
        if (luecke > -UNMERKLICH && !_orte[k].leer() && zeilen[k].traeger < 0 && weg(v, int(k)) <= 0 &&
            !untereinander(_orte[i], _orte[k]) && !_a.unabhaengig(zeilen[i].spalte, zeilen[k].spalte) &&
            !_a.ohneReihe(zeilen[i], zeilen[k]))
          f(luecke, w);
      }
    }
  }

  // The text as it stands now: one box as high as its lines.
  void kuerzen(const PdfRechteck& neu, double kuerzer) {
    for (size_t i = 0; i < _orte.size() && !std::isfinite(kuerzer); ++i)  // its sign is deleted, too
      if (_eigene.contains(_a._zeilen[i].eintrag)) _orte[i] = {};
    PdfRechteck text;
    for (const int i : _eigene) {
      PdfRechteck& r = _orte[size_t(i)];
      text = text.leer() ? r : text.vereint(r);
      r = {};
    }
    if (!_eigene.empty() && text.hoehe() > kuerzer)
      _orte[size_t(*_eigene.begin())] = {neu.links, text.unten + kuerzer, neu.rechts, text.oben};
  }

  // Whether the text itself went then, or a cell may have gone with others of its row that tells nothing of it: another
  // program has written it anew.
  bool zerrissen(const Verlegung& v) const {
    const std::vector<Zeile>& zeilen = _a._zeilen;
    const auto ging = [&](size_t i) { return weg(v, int(i)) > 0; };
    if (std::ranges::any_of(_eigene, [&](int i) { return ging(size_t(i)); })) return true;
    const auto darunterGing = [&](size_t i) {
      for (size_t k = i + 1; k < zeilen.size(); ++k)
        if (untereinander(_orte[i], _orte[k]) && ging(k)) return true;
      return false;
    };
    for (size_t i = 0; i < zeilen.size(); ++i)
      for (size_t k = i + 1; k < zeilen.size(); ++k) {
        if (zeilen[i].grundlinie - zeilen[k].grundlinie > REIHE * zeilen[i].groesse) break;
        const size_t blieb = ging(i) ? k : i;
        if (ging(i) != ging(k) && zeilen[blieb].verbund >= 0 && _a.reihenweise(zeilen[i].spalte, zeilen[k].spalte) &&
            darunterGing(blieb))
          return true;
      }
    return false;
  }

  // Nothing comes higher than the text got shorter.
  bool zurueck(Verlegung& v, double hoechstens) {
    double hier = 0;
    for (const std::map<int, double>* wege : {&v.wege, &v.enden})
      for (const auto& [_, w] : *wege) hier = std::max(hier, w);
    for (const auto& [hoch, wege] : {std::pair(&_hoch, &v.wege), std::pair(&_enden, &v.enden)})
      for (const auto& [objekt, w] : *wege)
        if (const auto schon = hoch->find(objekt); w > 0 && schon != hoch->end())
          hier = std::min(hier, hoechstens - schon->second);
    hier = std::min(hier, hoechstens);
    paare(v, [&](double luecke, double w) {
      if (luecke - v.naht < w - UNMERKLICH) hier = std::min(hier, luecke - v.naht);
    });
    daneben(v, !std::isfinite(hoechstens), [&](double luecke, double w) {
      if (luecke - v.naht < w - UNMERKLICH) hier = std::min(hier, luecke - v.naht);
    });
    if (hier <= UNMERKLICH) return false;
    for (size_t i = 0; i < _orte.size(); ++i)
      if (const double w = std::min(hier, weg(v, int(i))); w > 0) _orte[i] = _orte[i].verschoben(0, w);
    for (auto& [objekt, w] : v.wege) {
      _hoch[objekt] += std::min(hier, w);
      w -= std::min(hier, w);
    }
    for (auto& [objekt, w] : v.enden) {
      _enden[objekt] += std::min(hier, w);
      w -= std::min(hier, w);
    }
    return true;
  }

  Umzug fertig(const std::vector<PdfRechteck>& felder) const {
    Umzug aus;
    const std::vector<Zeile>& zeilen = _a._zeilen;
    const Nebenspalten spalten(zeilen);
    std::vector<std::pair<PdfRechteck, double>> dinge;  // that a field can belong to, with their ways
    for (const Zeile& z : zeilen) {
      Umzug::Gruppe g{.bereich = z.box, .daneben = spalten.daneben(z.box, _a._seite)};
      for (const Textstueck& s : z.stuecke)
        if (const auto ort = _hoch.find(s.index); ort != _hoch.end()) {
          g.objekte.push_back(s.index);
          g.weg = -ort->second;
        }
      dinge.emplace_back(z.box, g.weg);
      if (!g.objekte.empty()) aus.gruppen.push_back(std::move(g));
    }
    for (Umzug::Gruppe& g : aus.gruppen)
      for (const auto& [r, weg] : dinge) {
        if (weg != 0 || r.unten > g.bereich.oben || r.oben < g.bereich.unten) continue;
        if (r.links > g.bereich.rechts - UNMERKLICH) g.daneben.rechts = std::min(g.daneben.rechts, r.links);
        if (r.rechts < g.bereich.links + UNMERKLICH) g.daneben.links = std::max(g.daneben.links, r.rechts);
      }
    for (const Grafik& g : _a._grafiken) {
      if (const auto ort = _hoch.find(g.index); ort != _hoch.end())
        aus.gruppen.push_back({.objekte = {g.index}, .bereich = g.box, .weg = -ort->second});
      if (const auto ort = _enden.find(g.index); ort != _enden.end()) aus.dehnung[g.index] = {endeAb(g), -ort->second};
    }
    constexpr double NEBEN = 4;  // times further: a field belongs to what stands beside it, not below it
    for (const PdfRechteck& f : felder) {
      const auto entfernung = [&](const std::pair<PdfRechteck, double>& ding) {
        const PdfRechteck& r = ding.first;
        // Captions would come up behind a photo that stays with the text above it.
        const bool bleibtDarueber =
            ding.second == 0 && f.hoehe() > FELDHOEHE * r.hoehe() && r.mitte().y > f.mitte().y && untereinander(r, f);
        if (bleibtDarueber || spalten.verschieden(r, f)) return HUGE_VAL;
        return NEBEN * std::max({0.0, r.unten - f.oben, f.unten - r.oben}) +
               std::max({0.0, r.links - f.rechts, f.links - r.rechts});
      };
      const auto naechstes = std::ranges::min_element(dinge, {}, entfernung);
      if (naechstes != dinge.end() && naechstes->second != 0 && std::isfinite(entfernung(*naechstes)))
        aus.gruppen.push_back({.bereich = f, .weg = naechstes->second});
    }
    return aus;
  }

  // Below the last line in the frame or grid that stays.
  double endeAb(const Grafik& g) const {
    constexpr double NAHE = 2, DANEBEN = 20;  // points
    const PdfRechteck bereich = {g.box.links - DANEBEN, g.box.unten, g.box.rechts + DANEBEN, g.box.oben};
    double aus = 1e9;
    for (const Zeile& z : _a._zeilen)
      if (bereich.schneidet(z.box) && bereich.enthaelt({bereich.mitte().x, z.box.mitte().y}) &&
          !_hoch.contains(z.stuecke[0].index))
        aus = std::min(aus, z.grundlinie);
    return aus < 1e9 ? aus : g.box.unten + NAHE;
  }

  const Seitenaufbau& _a;
  const std::set<int> _eigene;
  std::vector<PdfRechteck> _orte{};         // of the lines
  std::map<int, double> _hoch{}, _enden{};  // by object: what came back so far
};

std::optional<double> Seitenaufbau::naht(const Verlegung& verlegung) const {
  return Rueckkehr(*this, {}).naht(verlegung);
}

namespace {

struct Stationen {
  std::vector<int> zeilen{};  // of all entries that come up
  double weg = 0;
};

// In a CV each entry has its years on the left and what one did then on the right. These come up when the last text of
// an entry between them is deleted, to stand as far below the one above as the others do.
Stationen naechsteStationen(const std::vector<Seitenaufbau::Zeile>& zeilen, const std::vector<int>& eigene) {
  constexpr size_t ZEITRAUM = 30;  // no longer text is one
  using Zeile = Seitenaufbau::Zeile;
  const auto zeit = [](const Zeile& z) {
    const std::string text = getrimmt(z.text);
    for (size_t i = 0; text.size() <= ZEITRAUM && i + 4 <= text.size(); ++i)
      if ((text.compare(i, 2, "19") == 0 || text.compare(i, 2, "20") == 0) &&
          text.find_first_not_of("0123456789", i) >= i + 4)
        return true;
    return false;
  };
  std::vector<int> alle;  // that stay, from top to bottom
  for (size_t i = 0; i < zeilen.size(); ++i)
    if (zeilen[i].traeger < 0 && !std::ranges::count(eigene, int(i))) alle.push_back(int(i));
  std::ranges::stable_sort(alle, std::greater(), [&](int i) { return zeilen[size_t(i)].grundlinie; });
  struct Reihe {
    std::vector<int> zeilen{};
    double grundlinie = 0;
  };
  std::vector<Reihe> reihen;
  for (const int i : alle) {
    const Zeile& z = zeilen[size_t(i)];
    if (reihen.empty() || reihen.back().grundlinie - z.grundlinie > REIHE * z.groesse)
      reihen.push_back({{}, z.grundlinie});
    reihen.back().zeilen.push_back(i);
  }
  const Zeile& weg = zeilen[size_t(eigene.front())];
  const auto danach = std::ranges::find_if(reihen, [&](const Reihe& r) { return r.grundlinie < weg.grundlinie; });
  if (danach == reihen.begin() || danach == reihen.end() || danach->zeilen.size() != 2) return {};
  if (std::prev(danach)->grundlinie - weg.grundlinie < REIHE * weg.groesse) return {};  // a part of it is left
  const auto links = [&](int i) { return zeilen[size_t(i)].box.links; };
  const double erste = std::ranges::min(danach->zeilen | std::views::transform(links)),
               zweite = std::ranges::max(danach->zeilen | std::views::transform(links));
  const auto bei = [&](int i, double ort) { return std::fabs(links(i) - ort) < BUENDIG; };
  const auto beginnt = [&](const Reihe& r) {
    return r.zeilen.size() == 2 &&
           std::ranges::any_of(r.zeilen, [&](int i) { return bei(i, erste) && zeit(zeilen[size_t(i)]); }) &&
           std::ranges::any_of(r.zeilen, [&](int i) { return bei(i, zweite); });
  };
  const auto gehtWeiter = [&](const Reihe& r) { return r.zeilen.size() == 1 && bei(r.zeilen[0], zweite); };
  const auto drin = [&](const Reihe& r) { return beginnt(r) || gehtWeiter(r); };
  if (!beginnt(*danach) || !drin(*std::prev(danach)) || (!bei(eigene.front(), erste) && !bei(eigene.front(), zweite)))
    return {};
  double engste = 1e9, weiteste = 0;  // from one entry to the next
  for (auto r = std::next(reihen.begin()); r != reihen.end(); ++r)
    if (r != danach && beginnt(*r) && drin(*std::prev(r))) {
      engste = std::min(engste, std::prev(r)->grundlinie - r->grundlinie);
      weiteste = std::max(weiteste, std::prev(r)->grundlinie - r->grundlinie);
    }
  Stationen aus{.weg = std::prev(danach)->grundlinie - danach->grundlinie - weiteste};
  if (weiteste == 0 || weiteste - engste > GLEICH * weg.groesse || aus.weg < NAECHSTE * weg.groesse) return {};
  for (auto r = danach; r != reihen.end() && drin(*r); ++r)
    aus.zeilen.insert(aus.zeilen.end(), r->zeilen.begin(), r->zeilen.end());
  return aus;
}

}  // namespace

Seitenaufbau::Umzug Seitenaufbau::listeSchliessen(const Absatz& eintrag, const std::vector<PdfRechteck>& felder) const {
  constexpr double ZEILE = 1.5;  // font sizes to the next line of an entry, such as a remark below it
  if (eintrag.zeilen.empty()) return {};
  const auto nummer = [&](const Zeile& z) { return int(&z - _zeilen.data()); };
  const auto anfang = [&](const Zeile& z) -> std::optional<double> {  // where the sign of an entry stands
    if (const Zeile* zeichen = listenzeichen(z)) return zeichen->box.links;
    if (const int punkt = listenpunkt(z); punkt >= 0)
      return std::ranges::find(_grafiken, punkt, &Grafik::index)->box.links;
    const std::u32string text = zuUtf32(getrimmt(z.text));
    return istListenzeichen(text.substr(0, text.find(U' '))) ? std::optional(z.box.links) : std::nullopt;
  };
  const Zeile& erste = _zeilen[size_t(eintrag.zeilen.front())];
  const std::optional<double> links = anfang(erste);
  if (erste.traeger >= 0) return {};
  std::set<int> alle(eintrag.zeilen.begin(), eintrag.zeilen.end()), untere;
  PdfRechteck liste = erste.box;
  const Stationen stationen = links ? Stationen() : naechsteStationen(_zeilen, eintrag.zeilen);
  for (const int i : stationen.zeilen) {
    untere.insert(i);
    liste = liste.vereint(_zeilen[size_t(i)].box);
  }
  const Zeile* davor = &_zeilen[size_t(eintrag.zeilen.back())];
  for (size_t i = size_t(eintrag.zeilen.back()) + 1; links && i < _zeilen.size(); ++i) {
    const Zeile& z = _zeilen[i];
    if (z.traeger >= 0 || z.eintrag >= 0 || !untereinander(z.box, liste)) continue;
    const std::optional<double> hier = anfang(z);
    const bool neuer = hier && std::fabs(*hier - *links) < erste.groesse;
    const double weit = davor->grundlinie - z.grundlinie, einzug = z.box.links - davor->box.links;
    const bool dazu = weit < ZEILE * erste.groesse && einzug > -BUENDIG && einzug < EINZUG * erste.groesse;
    if (weit > FERNSTE * erste.groesse || !(neuer || (!untere.empty() && (z.absatz == davor->absatz || dazu)))) break;
    untere.insert(int(i));
    liste = liste.vereint(z.box);
    davor = &z;
  }
  if (untere.empty()) return {};
  const double weg = links ? erste.grundlinie - _zeilen[size_t(*untere.begin())].grundlinie : stationen.weg;
  alle.insert(untere.begin(), untere.end());
  for (const Zeile& z : _zeilen) {  // a row of a table is more than its first cells
    const int zu = z.traeger >= 0 ? z.traeger : z.eintrag;
    if (alle.contains(nummer(z)) || alle.contains(zu)) continue;
    if (std::ranges::any_of(alle, [&](int i) {
          const Zeile& k = _zeilen[size_t(i)];
          return std::fabs(k.grundlinie - z.grundlinie) < REIHE * k.groesse && !ohneReihe(k, z);
        }))
      return {};
  }
  // Fields and lines to write on belong to what stands before them.
  const PdfRechteck reihen{_seite.links, liste.unten, _seite.rechts, liste.oben};
  const auto imWeg = [&](const PdfRechteck& r) { return r.schneidet(reihen); };
  const auto zeileUm = [&](const Grafik& g) {  // that it underlines or marks
    const auto um = std::ranges::find_if(alle, [&](int i) {
      const PdfRechteck r = _zeilen[size_t(i)].box.erweitert(UEBERLAPPT * erste.groesse);
      return r.vereint(g.box) == r;
    });
    return alle.contains(g.eintrag) ? g.eintrag : um == alle.end() ? -1 : *um;
  };
  const auto stoert = [&](const Grafik& g) {
    const bool schreiblinie = g.box.hoehe() < DUENN && g.box.breite() > FERN * erste.groesse;
    return zeileUm(g) < 0 && g.box.schneidet(schreiblinie ? reihen : liste) &&
           g.box.erweitert(1).vereint(liste) != g.box.erweitert(1);
  };
  if (std::ranges::any_of(felder, imWeg) || std::ranges::any_of(_grafiken, stoert)) return {};
  Umzug aus;
  const Nebenspalten spalten(_zeilen);
  for (const Zeile& z : _zeilen) {
    const int zu = z.traeger >= 0 ? z.traeger : z.eintrag >= 0 ? z.eintrag : nummer(z);
    if (!untere.contains(zu)) continue;
    PdfRechteck daneben = spalten.daneben(z.box, _seite);  // notes there go along
    for (const Zeile& k : _zeilen) {
      if (k.box.unten > z.box.oben || k.box.oben < z.box.unten) continue;
      if (k.box.links > z.box.rechts - UNMERKLICH) daneben.rechts = std::min(daneben.rechts, k.box.links);
      if (k.box.rechts < z.box.links + UNMERKLICH) daneben.links = std::max(daneben.links, k.box.rechts);
    }
    Umzug::Gruppe& g = aus.gruppen.emplace_back(Umzug::Gruppe{.bereich = z.box, .daneben = daneben, .weg = -weg});
    for (const Textstueck& s : z.stuecke) g.objekte.push_back(s.index);
  }
  for (const Grafik& g : _grafiken)
    if (untere.contains(zeileUm(g))) aus.gruppen.push_back({.objekte = {g.index}, .bereich = g.box, .weg = -weg});
  return aus;
}

Seitenaufbau::Umzug Seitenaufbau::platzZurueckgeben(const Absatz& absatz, const PdfRechteck& neu, double kuerzer,
                                                    std::vector<Verlegung>& verlegungen,
                                                    const std::vector<PdfRechteck>& felder) const {
  Umzug aus = verlegungen.empty() ? Umzug() : Rueckkehr(*this, absatz).umzug(verlegungen, neu, kuerzer, felder);
  if (std::isfinite(kuerzer) && !endetMitReihe(absatz)) preisDazu(aus, absatz, -kuerzer);
  return aus;
}

}  // namespace ostrel
