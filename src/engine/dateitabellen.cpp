#include "engine/dateitabellen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "data/modell/text/trennstriche.h"
#include "engine/blattzellen.h"
#include "engine/linientabellen.h"
#include "engine/seitenstruktur.h"
#include "engine/tabellenreihen.h"
#include "engine/textlesung.h"
#include "engine/zeilenmasse.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

constexpr double BUENDIG = 1.5;  // points

struct Textobjekt {
  FPDF_PAGEOBJECT objekt = nullptr;
  PdfRechteck kasten = PdfRechteck::ausPunkten(std::vector<PdfPunkt>());  // as one reads it
  double groesse = 0;
  bool zahl = true;

  bool quer() const { return kasten.hoehe() > 2 * groesse; }  // along the edge of a form
};

struct Feld {  // a cell in which something stands
  int spalte = 0, spalten = 1, reihen = 1;
  bool zahl = true;
  PdfRechteck kasten = PdfRechteck::ausPunkten(std::vector<PdfPunkt>());
  std::vector<std::pair<FPDF_PAGEOBJECT, int>> objekte{};  // with their paragraphs

  void dazu(const Textobjekt& o, int absatz) {
    kasten = kasten.vereint(o.kasten);
    zahl = zahl && o.zahl;
    objekte.emplace_back(o.objekt, absatz);
  }
};

struct Reihe {
  int breite = 0;         // columns, as the file counts them
  bool gefunden = false;  // it lacked some: places have told the columns of the others
  std::vector<Feld> felder{};

  double oben() const {
    double aus = -1e9, mitAnderen = -1e9;  // cells that cover several rows may stand beside any of them
    for (const Feld& f : felder)
      (f.reihen == 1 ? aus : mitAnderen) = std::max(f.reihen == 1 ? aus : mitAnderen, f.kasten.oben);
    return aus > -1e9 ? aus : mitAnderen;
  }
};

bool buendig(const PdfRechteck& a, const PdfRechteck& b) {
  return std::fabs(a.links - b.links) < BUENDIG || std::fabs(a.rechts - b.rechts) < BUENDIG ||
         std::fabs(a.mitte().x - b.mitte().x) < BUENDIG;
}

double luecke(const PdfRechteck& a, const PdfRechteck& b) { return std::max(a.links - b.rechts, b.links - a.rechts); }

class Tabelle {
 public:
  void dazu(const Seitenstruktur::Ort& ort, int breite, const Textobjekt& o) {
    Reihe& reihe = _nachNummer[ort.reihe];
    reihe.breite = breite;
    auto feld = std::ranges::find(reihe.felder, ort.spalte, &Feld::spalte);
    if (feld == reihe.felder.end())
      feld = reihe.felder.insert(feld, {.spalte = ort.spalte, .spalten = ort.spalten, .reihen = ort.reihen});
    feld->dazu(o, ort.absatz);
    _groesse = std::max(_groesse, o.groesse);
  }

  // Whether its cells stand beside and below one another as the file says.
  bool ordnen() {
    constexpr size_t MEISTE = 20'000;
    size_t felder = 0;
    for (auto& [_, reihe] : _nachNummer) {
      std::ranges::sort(reihe.felder, {}, &Feld::spalte);
      _spalten = std::max(_spalten, reihe.breite);
      felder += reihe.felder.size();
      _reihen.push_back(std::move(reihe));
    }
    std::ranges::stable_sort(_reihen, std::greater(), &Reihe::oben);  // totals may come first in the file
    if (_spalten < 2 || felder > MEISTE || istBriefkopf() || !nebeneinander()) return false;
    fehlendeFinden();
    return untereinander() && !zweiSpaltenInEiner() && !vertauscht();
  }

  PdfRechteck flaeche() const {
    PdfRechteck aus = PdfRechteck::ausPunkten(std::vector<PdfPunkt>());
    for (const Reihe& r : _reihen)
      for (const Feld& f : r.felder) aus = aus.vereint(f.kasten);
    return aus;
  }

  // As far as one likes beside an outermost column that is empty: that of a form to fill in.
  PdfRechteck mitLeererSpalte() const {
    constexpr double WEIT = 1e5;
    PdfRechteck aus = flaeche();
    const auto leer = [&](int spalte) {
      return std::ranges::none_of(
          _reihen, [&](const Reihe& r) { return std::ranges::count(r.felder, spalte, &Feld::spalte) > 0; });
    };
    if (leer(0) && !leer(1)) aus.links -= WEIT;
    if (leer(_spalten - 1) && !leer(_spalten - 2)) aus.rechts += WEIT;
    return aus;
  }

  // A text without a tag; nothing happens where it belongs to no cell.
  void ergaenzen(const Textobjekt& o) {
    constexpr double GROSS = 1.6;  // such letters lie across tables
    if (o.groesse > GROSS * _groesse) return;
    const auto hoch = [&](const Reihe& r) {  // how much of it stands beside this row
      double aus = 0;
      for (const Feld& f : r.felder)
        if (f.reihen == 1)
          aus = std::max(aus, std::min(f.kasten.oben, o.kasten.oben) - std::max(f.kasten.unten, o.kasten.unten));
      return aus;
    };
    auto reihe = std::ranges::max_element(_reihen, {}, hoch);
    if (hoch(*reihe) < o.kasten.hoehe() / 2) {
      reihe = std::ranges::find_if(_reihen, [&](const Reihe& r) { return r.oben() < o.kasten.oben; });
      reihe = _reihen.insert(reihe, Reihe{.breite = _spalten});
    }
    std::vector<Feld>& felder = reihe->felder;
    const auto danach =
        std::ranges::find_if(felder, [&](const Feld& f) { return f.kasten.mitte().x > o.kasten.mitte().x; });
    for (auto f = danach == felder.begin() ? danach : danach - 1; f != felder.end() && f <= danach; ++f)
      if (luecke(f->kasten, o.kasten) < _groesse / 2) return f->dazu(o, -1);
    const int von = danach == felder.begin() ? 0 : (danach - 1)->spalte + (danach - 1)->spalten,
              bis = danach == felder.end() ? _spalten : danach->spalte;
    Feld neu;
    neu.dazu(o, -1);
    double beste = 1e9;
    for (int s = von; s < bis; ++s)
      if (const double k = kosten(neu, s); k < beste) beste = k, neu.spalte = s;
    if (beste < 1e9) felder.insert(danach, std::move(neu));
  }

  const std::vector<Reihe>& reihen() const { return _reihen; }

 private:
  // Its cells hold whole paragraphs below one another, in one row.
  bool istBriefkopf() const {
    return _reihen.size() == 1 && std::ranges::any_of(_reihen[0].felder, [](const Feld& f) {
             return std::ranges::any_of(f.objekte, [&](const auto& o) { return o.second != f.objekte[0].second; });
           });
  }

  bool nebeneinander() const {
    return std::ranges::all_of(_reihen, [](const Reihe& r) {
      return std::ranges::is_sorted(r.felder, {}, [](const Feld& f) { return f.kasten.links; });
    });
  }

  // No cell may begin within the one above it.
  bool untereinander() const {
    constexpr double BERUEHRT = 0.4;  // of the lower one
    std::vector<const PdfRechteck*> letzte(size_t(_spalten), nullptr);
    for (const Reihe& r : _reihen)
      for (const Feld& f : r.felder)
        for (int s = f.spalte; s < std::min(_spalten, f.spalte + f.spalten); ++s) {
          const PdfRechteck* oben = std::exchange(letzte[size_t(s)], &f.kasten);
          if (oben && f.kasten.oben - oben->unten > BERUEHRT * std::min(f.kasten.hoehe(), oben->hoehe())) return false;
        }
    return true;
  }

  // Browsers leave out cells that are empty. Without any row that has all, nothing but places tells debit from credit.
  bool zweiSpaltenInEiner() const {
    const auto belegt = [](const Reihe& r) {
      int aus = 0;
      for (const Feld& f : r.felder) aus += f.spalten;
      return aus;
    };
    if (std::ranges::any_of(_reihen, [&](const Reihe& r) { return r.breite == _spalten && belegt(r) < r.breite; }))
      return false;
    std::vector<const PdfRechteck*> erste(size_t(_spalten), nullptr);
    for (const Reihe& r : _reihen)
      for (const Feld& f : r.felder) {
        if (!f.zahl || f.spalten > 1 || f.spalte >= _spalten) continue;
        const PdfRechteck*& zahl = erste[size_t(f.spalte)];
        if (!zahl)
          zahl = &f.kasten;
        else if (!buendig(*zahl, f.kasten) && luecke(*zahl, f.kasten) > 0)
          return true;
      }
    return false;
  }

  // Whether a cell whose column had to be found stands further right than one of the next column, or that one further
  // left. So it is where no row has all cells, or the headings have no tags, as those that browsers turn: a cross would
  // come below another heading.
  bool vertauscht() const {
    struct Ort {
      long links = 0, rechts = 0;
      bool gefunden = false;
      auto operator<=>(const Ort&) const = default;
    };
    std::vector<std::set<Ort>> orte(size_t(_spalten) + 1);
    for (const Reihe& r : _reihen)
      for (const Feld& f : r.felder)
        if (f.spalten == 1 && f.spalte < _spalten)
          orte[size_t(f.spalte)].insert({std::lround(f.kasten.links), std::lround(f.kasten.rechts), r.gefunden});
    for (size_t s = 0; s + 1 < orte.size(); ++s)
      for (const Ort& a : orte[s])
        if (std::ranges::any_of(orte[s + 1], [&](const Ort& b) {
              return (a.gefunden || b.gefunden) && b.links <= a.links && b.rechts <= a.rechts;
            }))
          return true;
    return false;
  }

  // How badly this would stand in that column.
  double kosten(const Feld& feld, int spalte) const {
    constexpr double LEER = 0.8, DARUNTER = 0.3, WEIT = 20;
    double aus = 1e9;
    for (const Reihe& r : _reihen)
      for (const Feld& f : r.felder) {
        if (&f == &feld || r.breite < _spalten || f.spalte != spalte || f.spalten > 1) continue;
        const double weit = luecke(f.kasten, feld.kasten);
        aus = std::min(aus, buendig(f.kasten, feld.kasten) ? 0 : weit < 0 ? DARUNTER : 1 + weit / WEIT);
      }
    return aus == 1e9 ? LEER : aus;
  }

  // The columns of rows in which the file lacks some cells.
  void fehlendeFinden() {
    std::vector<Reihe*> unvollstaendige;
    for (Reihe& r : _reihen)
      if (r.breite < _spalten) unvollstaendige.push_back(&r);
    std::ranges::stable_sort(unvollstaendige, std::greater(), [](const Reihe* r) { return r->felder.size(); });
    for (Reihe* reihe : unvollstaendige) {
      Reihe& r = *reihe;
      const size_t n = r.felder.size(), m = size_t(_spalten);
      // The cheapest way to place the first `i` in the first `k` columns.
      std::vector<std::vector<double>> summe(n + 1, std::vector<double>(m + 1, 1e12));
      std::ranges::fill(summe[0], 0);
      const auto breit = [&](size_t i) { return size_t(r.felder[i - 1].spalten); };
      for (size_t i = 1; i <= n; ++i)
        for (size_t k = breit(i); k <= m; ++k)
          summe[i][k] =
              std::min(summe[i][k - 1], summe[i - 1][k - breit(i)] + kosten(r.felder[i - 1], int(k - breit(i))));
      if (summe[n][m] >= 1e12) continue;
      for (size_t i = n, k = m; i > 0; --i) {
        while (k > breit(i) && summe[i][k] == summe[i][k - 1]) --k;
        k -= breit(i);
        r.felder[i - 1].spalte = int(k);
      }
      r.breite = _spalten;  // it tells where the columns are, too
      r.gefunden = true;
    }
  }

  std::map<int, Reihe> _nachNummer{};
  std::vector<Reihe> _reihen{};
  int _spalten = 0;
  double _groesse = 0;
};

class Zuordnung {
 public:
  Zuordnung(FPDF_PAGE seite, std::vector<Buchstabe>& buchstaben) : _struktur(seite), _b(buchstaben) {
    if (_struktur.leer()) return;
    for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
      const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);  // those in forms have numbers of their own
      if (const Seitenstruktur::Ort* ort = _struktur.von(o)) _orte.emplace(o, ort);
    }
  }

  // Spreadsheets tag at most the paragraphs of some cells.
  bool nenntTabellen() const {
    return std::ranges::any_of(_orte, [](const auto& o) { return o.second->tabelle >= 0; });
  }

  std::vector<Dateizelle> zellen() {
    if (!messen()) return {};
    std::map<int, Tabelle> tabellen;
    for (const auto& [objekt, o] : _objekte)
      if (const auto ort = _orte.find(objekt); ort != _orte.end() && ort->second->tabelle >= 0)
        tabellen[ort->second->tabelle].dazu(*ort->second, _struktur.breite(ort->second->reihe), o);
    for (auto t = tabellen.begin(); t != tabellen.end();) t = t->second.ordnen() ? std::next(t) : tabellen.erase(t);
    ohneRahmen(tabellen);
    for (auto& [nummer, tabelle] : tabellen) {
      for (const Textobjekt* o : ohneOrtIn(tabelle)) tabelle.ergaenzen(*o);
      nummerieren(nummer, tabelle);
    }
    for (Buchstabe& b : _b)
      if (const auto z = _nummern.find(b.objekt); z != _nummern.end()) b.zelle = z->second;
    return std::move(_zellen);
  }

 private:
  // Whether there are tables that lie one way.
  bool messen() {
    std::array<size_t, 4> gezaehlt{};
    for (const Buchstabe& b : _b)
      if (const auto ort = _orte.find(b.objekt); ort != _orte.end() && ort->second->tabelle >= 0)
        if (const auto r = b.lauf()) ++gezaehlt.at(size_t(*r));
    const auto meiste = std::ranges::max_element(gezaehlt);
    if (*meiste == 0) return false;
    const auto dorthin = PdfTextDirection(meiste - gezaehlt.begin());
    for (const Buchstabe& b : _b) {
      if (b.leer()) continue;
      const auto [o, neu] = _nach.try_emplace(b.objekt, _objekte.size());
      if (neu) _objekte.emplace_back(b.objekt, Textobjekt{.objekt = b.objekt});
      Textobjekt& objekt = _objekte[o->second].second;
      objekt.kasten = objekt.kasten.vereint(gelesen(b.platz(), dorthin));
      objekt.groesse = std::max(objekt.groesse, b.groesse);
      objekt.zahl = objekt.zahl && (istZahl(b.text) || std::u16string_view(u".,-−–+'’() ").find(b.text) != b.text.npos);
    }
    return true;
  }

  // A table around others only arranges the page.
  static void ohneRahmen(std::map<int, Tabelle>& tabellen) {
    std::vector<std::pair<PdfRechteck, int>> flaechen;
    for (const auto& [nummer, t] : tabellen) flaechen.emplace_back(t.flaeche(), nummer);
    std::ranges::sort(flaechen, {}, [](const auto& f) { return f.first.flaeche(); });
    for (size_t i = 0; i < flaechen.size(); ++i)
      if (std::any_of(flaechen.begin(), flaechen.begin() + long(i),
                      [&](const auto& f) { return f.first.erweitert(-1).schneidet(flaechen[i].first); }))
        tabellen.erase(flaechen[i].second);
  }

  bool inTabelle(FPDF_PAGEOBJECT objekt) const {
    const auto ort = _orte.find(objekt);
    return ort != _orte.end() && ort->second->tabelle >= 0;
  }

  // What is written into a table later has no tag, or that of a paragraph behind all others. Long answers reach beyond
  // the heading of their column, and those of a form stand beside all of its labels.
  std::vector<const Textobjekt*> ohneOrtIn(const Tabelle& tabelle) const {
    const auto letztes =
        std::find_if(_objekte.rbegin(), _objekte.rend(), [&](const auto& o) { return inTabelle(o.first); }).base();
    const PdfRechteck flaeche = tabelle.flaeche(), mitLeerer = tabelle.mitLeererSpalte(),
                      weit = hatAnderes(mitLeerer, flaeche, size_t(letztes - _objekte.begin())) ? flaeche : mitLeerer;
    std::vector<const Textobjekt*> aus;
    for (auto o = _objekte.begin(); o != _objekte.end(); ++o) {
      const PdfRechteck& hier = o->second.kasten;
      const PdfPunkt mitte = hier.mitte();
      const bool spaeter = o >= letztes && !o->second.quer() && weit.unten < mitte.y && mitte.y < weit.oben &&
                           hier.links < weit.rechts && hier.rechts > weit.links;
      if (!inTabelle(o->first) && (spaeter || flaeche.enthaelt(mitte))) aus.push_back(&o->second);
    }
    return aus;
  }

  // Whether the page says something there, beside the table: running text may come behind it in the file, too.
  bool hatAnderes(const PdfRechteck& dort, const PdfRechteck& tabelle, size_t spaetereAb) const {
    constexpr double ANTWORT = 4;  // font sizes: running text is higher
    const auto absatz = [&](size_t i) {
      const auto ort = _orte.find(_objekte[i].first);
      return ort == _orte.end() ? 0 : ort->second->absatz;
    };
    std::map<int, PdfRechteck> spaetere;  // paragraphs
    for (size_t i = spaetereAb; i < _objekte.size(); ++i) {
      const PdfRechteck& hier = _objekte[i].second.kasten;
      PdfRechteck& ganz = spaetere.try_emplace(absatz(i), hier).first->second;
      ganz = ganz.vereint(hier);
    }
    for (size_t i = 0; i < _objekte.size(); ++i) {
      const Textobjekt& o = _objekte[i].second;
      if (o.quer() || !dort.enthaelt(o.kasten.mitte()) || tabelle.enthaelt(o.kasten.mitte())) continue;
      if (i < spaetereAb || (absatz(i) > 0 && spaetere.at(absatz(i)).hoehe() > ANTWORT * o.groesse)) return true;
    }
    return false;
  }

  void nummerieren(int nummer, const Tabelle& tabelle) {
    for (size_t r = 0; r < tabelle.reihen().size(); ++r)
      for (const Feld& f : tabelle.reihen()[r].felder)
        for (const auto& [objekt, absatz] : f.objekte) {
          const Dateizelle zelle{nummer, int(r), f.spalte, absatz};
          if (_zellen.empty() || _zellen.back() != zelle) _zellen.push_back(zelle);
          _nummern[objekt] = int(_zellen.size());
        }
  }

  const Seitenstruktur _struktur;
  std::vector<Buchstabe>& _b;
  std::unordered_map<FPDF_PAGEOBJECT, const Seitenstruktur::Ort*> _orte{};
  std::vector<std::pair<FPDF_PAGEOBJECT, Textobjekt>> _objekte{};  // in the order of the file
  std::unordered_map<FPDF_PAGEOBJECT, size_t> _nach{};
  std::unordered_map<FPDF_PAGEOBJECT, int> _nummern{};
  std::vector<Dateizelle> _zellen{};
};

// Filled areas as high as a line: a redaction leaves them where words stood.
std::vector<PdfRechteck> balken(FPDF_PAGE seite) {
  constexpr float HOECHSTER = 40;  // points
  std::vector<PdfRechteck> aus;
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    float links = 0, unten = 0, rechts = 0, oben = 0;
    int fuellung = 0;
    int strich = 0;
    if (FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_PATH && FPDFPath_GetDrawMode(o, &fuellung, &strich) && fuellung != 0 &&
        FPDFPageObj_GetBounds(o, &links, &unten, &rechts, &oben) && oben - unten < HOECHSTER)
      aus.push_back({links, unten, rechts, oben});
  }
  return aus;
}

// The texts of the page as a spreadsheet writes them, each with its letters.
class Blattleser {
 public:
  Blattleser(std::vector<Buchstabe>& b, const std::vector<PdfRechteck>& balken) : _b(b) {
    std::array<size_t, 4> gezaehlt{};
    for (const Buchstabe& x : b) {
      if (buchstabeVonRechts(x.text[0])) return;
      if (const auto r = x.lauf()) ++gezaehlt.at(size_t(*r));
    }
    const auto dorthin = PdfTextDirection(std::ranges::max_element(gezaehlt) - gezaehlt.begin());
    _weisse = weisseSpalten(dorthin);
    for (const PdfRechteck& r : balken) _balken.push_back(gelesen(r, dorthin));
    for (size_t i = 0; i < b.size(); ++i)
      if (b[i].zelle == 0 && b[i].lauf() == dorthin) dazu(i, dorthin);
    for (Blatttext& t : _texte) t.endetLeer = t.endetLeer && !vorBalken(t);
  }

  void zuordnen(std::vector<Dateizelle>& zellen) {
    const int davor = zellen.empty() ? 0 : std::ranges::max(zellen, {}, &Dateizelle::tabelle).tabelle + 1;
    const std::vector<Blattzelle> orte = blattzellen(_texte);
    for (size_t t = 0; t < orte.size(); ++t) {
      const Blattzelle& o = orte[t];
      if (o.tabelle == 0) continue;
      const Dateizelle zelle{davor + o.tabelle, o.reihe, o.spalte - 1, o.absatz, o.imWort};
      if (t == 0 || o.absatz != orte[t - 1].absatz ||  // what has grown may reach to the next cell
          !(_texte[t].schliesstAn || fuelltLuecken(_texte[t - 1], _texte[t])))
        zellen.push_back(zelle);  // each line has its own
      for (size_t i = _orte[t].first; i < _orte[t].second; ++i) {
        _b[i].zelle = int(zellen.size());
        _b[i].imBlatt = true;
      }
    }
  }

 private:
  // From how much white on, in font sizes, another cell begins within a text. No word does so sooner where the page has
  // blanks between them.
  double weisseSpalten(PdfTextDirection dorthin) {
    constexpr double ZELLE = 0.45, SICHER = 1;
    constexpr size_t SELTEN = 10;  // one in so many
    size_t leere = 0, luecken = 0;
    for (size_t i = 1; i < _b.size(); ++i) {
      const Buchstabe &a = _b[i - 1], &b = _b[i];
      leere += b.leer();
      if (a.leer() || b.leer()) continue;
      const double weiss = (gelesen(b.platz(), dorthin).links - gelesen(a.platz(), dorthin).rechts) / b.groesse;
      if (a.objekt != b.objekt || weiss > ZELLE) ++_anfaenge[kante(b, dorthin)];
      if (a.objekt != b.objekt || weiss < WORT || weiss > ZELLE) continue;
      ++luecken;
      if (zwischenZahlen(i)) ++_kanten[kante(b, dorthin)];
    }
    // Groups of digits in account numbers begin at many places.
    const auto spalten = std::ranges::count_if(_kanten, [](const auto& k) { return k.second >= REIHEN; });
    if (leere <= luecken && (spalten > 1 || leere < REIHEN)) _kanten.clear();
    if (leere <= luecken) _anfaenge.clear();
    return SELTEN * luecken < leere ? ZELLE : SICHER;
  }

  static long kante(const Buchstabe& b, PdfTextDirection dorthin) {
    return std::lround(gelesen(b.platz(), dorthin).links);
  }

  bool zwischenZahlen(size_t i) const {
    const char16_t davor = _b[i - 1].text.back(), hier = _b[i].text[0];
    return u_isdigit(davor) && (u_isdigit(hier) || hier == u'-' || hier == u'−' || hier == u'+');
  }

  // Narrow columns meet more closely: there numbers begin at one place, row by row, without the blank that others have.
  // The longest name of a column may come as close to the next one, where the texts of other rows begin.
  bool beginntSpalte(size_t i, PdfTextDirection dorthin) const {
    if (i == 0 || _b[i - 1].objekt != _b[i].objekt || _b[i - 1].leer() || _b[i].leer() ||
        gelesen(_b[i].platz(), dorthin).links < _ende + WORT * _b[i].groesse)
      return false;
    const auto oft = [&](const std::map<long, size_t>& kanten) {
      const auto da = kanten.find(kante(_b[i], dorthin));
      return da != kanten.end() && da->second >= REIHEN;
    };
    return (zwischenZahlen(i) && oft(_kanten)) || oft(_anfaenge);
  }

  // Whether a bar fills the white before this letter: the cell goes on behind it.
  bool geschwaerzt(const PdfRechteck& r, double groesse) const {
    constexpr double FREI = 0.6;  // font sizes: blanks beside it
    return std::ranges::any_of(_balken, [&](const PdfRechteck& b) {
      return b.unten < r.mitte().y && r.mitte().y < b.oben && std::fabs(b.links - _ende) < FREI * groesse &&
             std::fabs(r.links - b.rechts) < FREI * groesse;
    });
  }

  // The blank before a redacted word is no end of a line that goes on below.
  bool vorBalken(const Blatttext& t) const {
    return std::ranges::any_of(_balken, [&](const PdfRechteck& b) {
      return b.unten < t.kasten.mitte().y && t.kasten.mitte().y < b.oben && b.rechts > t.kasten.rechts &&
             std::fabs(b.links - t.kasten.rechts) < t.groesse;
    });
  }

  void dazu(size_t i, PdfTextDirection dorthin) {
    constexpr double NAH = 0.1, HOCH = 0.05;  // font sizes
    const Buchstabe& x = _b[i];
    const PdfRechteck r = gelesen(x.platz(), dorthin);
    // Some programs write the cells of a row as one text, with white alone between them.
    const bool eins = !_texte.empty() && _b[_orte.back().first].objekt == x.objekt && !beginntSpalte(i, dorthin) &&
                      (_texte.back().endetLeer || r.links < _ende + _weisse * x.groesse || geschwaerzt(r, x.groesse));
    // Right behind the last text, or within it: letters that its font lacks.
    const bool dort = !_texte.empty() && std::fabs(_texte.back().grundlinie - r.unten) < HOCH * x.groesse &&
                      r.links < _ende + NAH * x.groesse && r.links > _texte.back().kasten.links &&
                      _b[_orte.back().first].rahmen == x.rahmen;
    _ende = eins || dort ? std::max(_ende, r.rechts) : r.rechts;
    if (x.leer()) {
      if (eins || dort) _texte.back().endetLeer = true;
      return;
    }
    if (!eins) {
      _texte.push_back({.kasten = r,
                        .grundlinie = r.unten,
                        .groesse = x.groesse,
                        .schliesstAn = dort,
                        .rahmen = x.rahmen ? std::optional(gelesen(*x.rahmen, dorthin)) : std::nullopt});
      _texte.back().gemerkt = lesemarke(x.objekt);
      _orte.emplace_back(i, i);
    }
    Blatttext& t = _texte.back();
    t.kasten = t.kasten.vereint(r);
    if (t.endetLeer && eins) t.text += u' ';
    t.text += x.text;
    t.endetLeer = false;
    _orte.back().second = i + 1;
  }

  std::vector<Buchstabe>& _b;
  std::vector<Blatttext> _texte{};
  std::vector<PdfRechteck> _balken{};
  std::vector<std::pair<size_t, size_t>> _orte{};  // from where to where they stand among the letters
  double _ende = 0, _weisse = 0;
  static constexpr size_t REIHEN = 4;   // that tell a column
  static constexpr double WORT = 0.15;  // font sizes; closer letters are of one word
  std::map<long, size_t> _kanten{};     // how many numbers begin there, in points, close behind others
  std::map<long, size_t> _anfaenge{};   // … and how many texts with white before them
};

// Programs write some cells behind all others, or column by column. Rows that were told by rules keep the order of the
// file where it has their lines, not their cells, one after another.
void reihenweise(std::vector<Buchstabe>& b, const std::vector<Dateizelle>& zellen, size_t ausMarken, size_t ausLinien) {
  const auto zelle = [&](size_t i) -> const Dateizelle& { return zellen[size_t(b[i].zelle) - 1]; };
  std::map<int, std::vector<size_t>> tabellen;
  std::map<std::pair<int, int>, std::vector<int>> folgen;  // the columns of each row, as the file has them
  std::set<std::pair<int, int>> zeilenweise;
  for (size_t i = 0; i < b.size(); ++i) {
    if (b[i].zelle == 0) continue;
    tabellen[zelle(i).tabelle].push_back(i);
    const std::pair reihe(zelle(i).tabelle, zelle(i).reihe);
    std::vector<int>& folge = folgen[reihe];
    if (!folge.empty() && folge.back() == zelle(i).spalte) continue;
    if (std::ranges::count(folge, zelle(i).spalte) > 0) zeilenweise.insert(reihe);
    folge.push_back(zelle(i).spalte);
  }
  const auto ort = [&](size_t i) {
    const size_t z = size_t(b[i].zelle);
    const bool bleibt = z > ausMarken && z <= ausLinien && zeilenweise.contains({zelle(i).tabelle, zelle(i).reihe});
    return std::pair(zelle(i).reihe, bleibt ? 0 : zelle(i).spalte);
  };
  if (std::ranges::all_of(tabellen, [&](const auto& t) { return std::ranges::is_sorted(t.second, {}, ort); })) return;
  for (auto& [_, orte] : tabellen) std::ranges::stable_sort(orte, {}, ort);
  std::vector<Buchstabe> aus;
  for (size_t i = 0; i < b.size(); ++i) {
    if (b[i].zelle == 0) {
      aus.push_back(std::move(b[i]));
    } else if (const auto t = tabellen.find(zelle(i).tabelle); t != tabellen.end()) {
      const std::vector<size_t> orte = std::move(t->second);
      tabellen.erase(t);
      for (const size_t k : orte) aus.push_back(b[k]);
    }
  }
  b = std::move(aus);
}

struct Zellteil {  // lines that follow one another in the file
  int zelle = 0;   // of the text's `zellen`
  std::u16string text{};
  PdfRechteck ort{};  // as one reads it
};

// Some files have the last line of a cell with its row, and the others behind the table.
void nachHoehe(std::vector<Zellteil>& teile) {
  const auto darueber = [](const Zellteil& a, const Zellteil& b) {
    return !a.ort.leer() && !b.ort.leer() && a.ort.unten > b.ort.mitte().y;
  };
  for (size_t i = 1; i < teile.size(); ++i)
    for (size_t k = i; k > 0 && darueber(teile[k], teile[k - 1]); --k) std::swap(teile[k], teile[k - 1]);
}

}  // namespace

std::optional<Lesemarke> lesemarke(FPDF_PAGEOBJECT objekt) {
  for (int i = FPDFPageObj_CountMarks(objekt); i-- > 0;) {  // the innermost first
    const FPDF_PAGEOBJECTMARK marke = FPDFPageObj_GetMark(objekt, static_cast<unsigned long>(i));
    std::array<char16_t, 50> name{};
    unsigned long bytes = 0;
    if (!FPDFPageObjMark_GetName(marke, name.data(), sizeof name, &bytes)) continue;
    if (const auto aus = Lesemarke::aus(zuUtf8(name.data()))) return aus;
  }
  return {};
}

std::vector<Dateizelle> zellenZuordnen(FPDF_PAGE seite, const Inhaltsstrom& inhalt,
                                       std::vector<Buchstabe>& buchstaben) {
  Zuordnung zuordnung(seite, buchstaben);
  std::vector<Dateizelle> aus = zuordnung.zellen();
  const size_t ausMarken = aus.size();
  linienzellenZuordnen(inhalt, buchstaben, aus);
  const size_t ausLinien = aus.size();
  if (!zuordnung.nenntTabellen()) Blattleser(buchstaben, balken(seite)).zuordnen(aus);
  reihenweise(buchstaben, aus, ausMarken, ausLinien);
  return aus;
}

// A hyphen before a capital or a digit belongs to it: "Breitenbacher-|Schulz".
static void wortFortsetzen(std::u16string& zelle, std::u16string_view zeile) {
  if (zelle.ends_with(TRENNMARKE) && !zeile.empty() && !u_islower(UChar32(zeile[0]))) zelle.back() = u'-';
  zelle += zeile;
}

std::vector<Dateitabelle> dateitabellen(const PdfPageText& text, const std::function<bool(size_t)>& dabei) {
  struct Inhalt {  // of a cell
    std::vector<Zellteil> teile{};
    size_t bis = 0;
    PdfRechteck ort{};
  };
  std::map<int, std::map<std::pair<int, int>, Inhalt>> tabellen;
  std::map<int, PdfRechteck> orte;
  for (size_t i = 0; i < text.angaben.size(); ++i) {
    if (text.angaben[i].zelle == 0 || !dabei(i)) continue;
    const Dateizelle& z = text.zellen[size_t(text.angaben[i].zelle) - 1];
    Inhalt& zelle = tabellen[z.tabelle][{z.reihe, z.spalte}];
    if (zelle.teile.empty() || zelle.bis != i || zelle.teile.back().zelle != text.angaben[i].zelle)
      zelle.teile.push_back({.zelle = text.angaben[i].zelle});
    Zellteil& teil = zelle.teile.back();
    teil.text += text.fullText[i];
    zelle.bis = i + 1;
    if (text.tinte[i].leer()) continue;
    const PdfPageTextFragment* f = text.getFragmentForTextIndex(int(i));
    const PdfRechteck r = gelesen(text.tinte[i], f ? f->direction : PdfTextDirection::ltr);
    teil.ort = teil.ort.leer() ? r : teil.ort.vereint(r);
    zelle.ort = zelle.ort.leer() ? text.tinte[i] : zelle.ort.vereint(text.tinte[i]);
    const auto [ort, neu] = orte.try_emplace(z.tabelle, text.tinte[i]);
    if (!neu) ort->second = ort->second.vereint(text.tinte[i]);
  }
  const auto angabe = [&](const Zellteil& z) -> const Dateizelle& { return text.zellen[size_t(z.zelle) - 1]; };
  std::vector<Dateitabelle> aus;
  for (auto& [nummer, zellen] : tabellen) {
    Dateitabelle& t = aus.emplace_back(Dateitabelle{.nummer = nummer, .ort = orte[nummer]});
    int reihe = -1;
    for (auto& [ort, inhalt] : zellen) {
      if (std::exchange(reihe, ort.first) != ort.first) t.reihen.emplace_back(), t.orte.emplace_back();
      std::ranges::stable_sort(inhalt.teile, {}, &Zellteil::zelle);  // those beside them may come between
      nachHoehe(inhalt.teile);
      std::u16string ganz;
      int absatz = angabe(inhalt.teile.front()).absatz;
      for (const Zellteil& teil : inhalt.teile) {
        const int hier = angabe(teil).absatz;
        if (std::exchange(absatz, hier) != hier)
          (ganz += u'\n') += teil.text;
        else if (angabe(teil).imWort)
          wortFortsetzen(ganz, teil.text);
        else
          zelleFortsetzen(ganz, teil.text);
      }
      if (ganz.ends_with(TRENNMARKE)) ganz.back() = u'-';
      if (ganz.find(TRENNMARKE) != ganz.npos) ganz = zuUtf16(stricheAufgeloest(ganz, text.fullText));
      t.reihen.back().resize(size_t(ort.second) + 1);
      t.reihen.back().back() = std::move(ganz);
      t.orte.back().resize(t.reihen.back().size());
      t.orte.back().back() = inhalt.ort;
    }
  }
  return aus;
}

PdfPageRawText reihenInEinerZeile(const PdfPageRawText& text) {
  if (text.zellen.empty() || text.angaben.empty()) return text;
  const auto zelle = [&](size_t i) -> const Dateizelle* {
    return i < text.angaben.size() && text.angaben[i].zelle > 0 ? &text.zellen[size_t(text.angaben[i].zelle) - 1]
                                                                : nullptr;
  };
  // Rows in which a column comes again have the lines of their cells side by side.
  std::set<std::pair<int, int>> verzahnte;
  const Dateizelle* davor = nullptr;
  for (size_t i = 0; i < text.angaben.size(); ++i)
    if (const Dateizelle* hier = zelle(i)) {
      if (davor && davor->tabelle == hier->tabelle && davor->reihe == hier->reihe && hier->spalte < davor->spalte)
        verzahnte.emplace(hier->tabelle, hier->reihe);
      davor = hier;
    }
  PdfPageRawText aus = text;
  for (size_t i = text.fullText.size() - 1; i-- > 1;) {
    const size_t von = text.fullText[i - 1] == u'\r' ? i - 1 : i;
    const Dateizelle *oben = von > 0 ? zelle(von - 1) : nullptr, *unten = zelle(i + 1);
    if (text.fullText[i] != u'\n' || !oben || !unten || oben->tabelle != unten->tabelle ||
        oben->reihe != unten->reihe || verzahnte.contains({oben->tabelle, oben->reihe}))
      continue;
    const bool leer = !(oben->spalte == unten->spalte && unten->imWort);
    if (leer) aus.fullText[i] = u' ';
    const size_t weg = leer ? i - von : i + 1 - von;
    const auto ohne = [&](auto& v) {
      if (!v.empty()) v.erase(v.begin() + long(von), v.begin() + long(von + weg));
    };
    ohne(aus.fullText), ohne(aus.charRects), ohne(aus.angaben), ohne(aus.drehung);
  }
  return aus;
}

PdfPageRawText ohneDateitabellen(const PdfPageRawText& text) {
  if (text.zellen.empty() || text.angaben.empty()) return text;
  PdfPageRawText aus{.erkannt = text.erkannt};
  for (size_t i = 0; i < text.fullText.size(); ++i) {
    if (text.angaben[i].zelle > 0) continue;
    aus.fullText += text.fullText[i];
    aus.charRects.push_back(text.charRects[i]);
    aus.angaben.push_back(text.angaben[i]);
    if (!text.drehung.empty()) aus.drehung.push_back(text.drehung[i]);
  }
  return aus;
}

}  // namespace ostrel
