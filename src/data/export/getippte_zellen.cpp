// What was typed into a table, in its cells.
#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "data/export/getipptes.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// The cells of a table, and what was typed among them.
class Zellenplan {
 public:
  Zellenplan(ZellenTabelle tabelle, std::vector<std::vector<PdfRechteck>> orte) {
    for (size_t r = 0; r < tabelle.size(); ++r) {
      Reihe& reihe = _reihen.emplace_back();
      reihe.zellen = std::move(tabelle[r]);
      orte[r].resize(reihe.zellen.size());
      reihe.orte = std::move(orte[r]);
      for (const PdfRechteck& o : reihe.orte)
        if (!o.leer()) reihe.ort = reihe.ort.leer() ? o : reihe.ort.vereint(o);
      _breite = std::max(_breite, reihe.zellen.size());
    }
    spaltenMessen(2);
    if (_spalten.empty()) spaltenMessen(1);
  }

  ZellenTabelle mit(GetippteTexte getippt) {
    std::ranges::stable_sort(getippt, {}, [](const Getippt& g) { return g.ort().links; });
    for (const Getippt& g : getippt) reiheVon(g).neue.push_back({&g});
    for (Reihe& r : _reihen) {
      for (Neue& n : r.neue) spalteSuchen(r, n);
      inFolge(r.neue);
      for (Neue& n : r.neue) nebenZelle(r, n);
    }
    for (Reihe& r : _reihen)
      for (Neue& n : r.neue)
        if (!n.darin && !n.daneben && _daneben.contains(n.spalte)) n.daneben = true;
    for (Reihe& r : _reihen) zellenVergeben(r);
    plaetzeVergeben();
    return geschrieben();
  }

 private:
  struct Neue {
    const Getippt* text;
    size_t spalte = 0;
    bool darin = false;    // below or above what stands in this column
    bool daneben = false;  // the page says something in this cell
    bool davor = false;    // that stands behind it
    size_t platz = 0;      // among the others beside this column
  };
  struct Reihe {
    std::vector<std::string> zellen{};
    std::vector<PdfRechteck> orte{};
    PdfRechteck ort{};
    std::vector<Neue> neue{};
  };

  // Texts that reach across the table stand alone.
  void spaltenMessen(long wenigste) {
    for (const Reihe& r : _reihen) {
      if (std::ranges::count_if(r.orte, [](const PdfRechteck& o) { return !o.leer(); }) < wenigste) continue;
      for (size_t c = 0; c < r.orte.size(); ++c) {
        if (r.orte[c].leer()) continue;
        const std::pair hier{r.orte[c].links, rechts(r, c)};
        const auto [s, neu] = _spalten.try_emplace(c, hier);
        if (!neu) s->second = {std::min(s->second.first, hier.first), std::max(s->second.second, hier.second)};
      }
    }
  }

  // A title reaches over other columns, and is none of them.
  double rechts(const Reihe& reihe, size_t spalte) const {
    const PdfRechteck& hier = reihe.orte[spalte];
    double aus = hier.rechts;
    for (const Reihe& r : _reihen)
      for (size_t c = spalte + 1; c < r.orte.size(); ++c)
        if (!r.orte[c].leer() && r.orte[c].links > hier.links) aus = std::min(aus, r.orte[c].links);
    return aus;
  }

  // However many lines the labels beside it have.
  static bool unterBeschriftung(const Reihe& r, const Getippt& g) {
    return std::ranges::any_of(r.orte, [&](const PdfRechteck& o) { return !o.leer() && g.kasten.enthaelt(o.mitte()); });
  }

  static bool inZelle(const PdfRechteck& ort, const Getippt& g) { return !ort.leer() && g.feld.enthaelt(ort.mitte()); }

  // That of the drawn cell. Others may have a joined cell that reaches down beside it.
  Reihe* gezeichnete(const Getippt& g) {
    Reihe* aus = nullptr;
    long meiste = 0;
    for (Reihe& r : _reihen) {
      const auto darin =
          std::ranges::count_if(r.orte, [&](const PdfRechteck& o) { return !o.leer() && g.reihe.enthaelt(o.mitte()); });
      if (darin > meiste) meiste = darin, aus = &r;
    }
    return aus;
  }

  Reihe& reiheVon(const Getippt& g) {
    Reihe* gezeichnet = g.reihe.leer() ? nullptr : gezeichnete(g);
    if (gezeichnet && std::ranges::none_of(gezeichnet->orte, [&](const auto& o) { return inZelle(o, g); }) &&
        std::ranges::none_of(gezeichnet->neue, [&](const Neue& n) { return n.text->feld == g.feld; }))
      return *gezeichnet;
    Reihe* aus = nullptr;
    double meiste = 0;
    for (Reihe& r : _reihen) {
      if (unterBeschriftung(r, g)) continue;
      if (gezeichnet && &r != gezeichnet && !r.orte.empty()) continue;  // only typed texts may be beside it
      const double hier = gemeinsam(r.ort.unten, r.ort.oben, g.ort().unten, g.ort().oben);
      if (hier > meiste && inEinerReihe(r.ort, g.ort())) meiste = hier, aus = &r;
    }
    if (aus) return *aus;
    const auto danach = std::ranges::find_if(_reihen, [&](const Reihe& r) {
      return !r.ort.leer() && r.ort.mitte().y < g.ort().mitte().y && !unterBeschriftung(r, g);
    });
    Reihe neu;
    neu.ort = g.ort();
    return *_reihen.insert(danach, std::move(neu));
  }

  // Behind the value of one column, at the left edge of the next one: its heading stands farther right.
  size_t freieDanach(const Reihe& r, const Neue& n) const {
    const auto hat = [&](size_t c) { return c < r.zellen.size() && !r.zellen[c].empty(); };
    const auto davor = [&](const Neue& m) { return &m < &n && m.spalte == n.spalte; };
    const auto danach = _spalten.upper_bound(n.spalte);
    const bool besetzt = hat(n.spalte) || std::ranges::any_of(r.neue, davor);
    if (!besetzt || danach == _spalten.end() || hat(danach->first)) return n.spalte;
    const auto [links, rechts] = danach->second;
    const bool frei = n.text->ort().links < links && std::ranges::none_of(r.neue, [&](const Neue& m) {
                        return gemeinsam(links, rechts, m.text->ort().links, m.text->ort().rechts) > 0;
                      });
    return frei ? danach->first : n.spalte;
  }

  // The heading of a field is the next one above it, at whichever edge it stands, however far a narrow number in the
  // field is. Rows that were filled in have labels, no headings.
  std::optional<size_t> kopfUeber(const Reihe& r, const PdfRechteck& feld) const {
    constexpr double BUENDIG = 4;  // points
    if (feld.leer()) return {};
    const auto darueber = [&](const PdfRechteck& o) {
      return !o.leer() && gemeinsam(o.links, o.rechts, feld.links, feld.rechts) > BUENDIG;
    };
    const auto istKopf = [&](const PdfRechteck& o) {
      const double links = o.links - feld.links, rechts = feld.rechts - o.rechts;
      return std::min(links, rechts) > -BUENDIG || std::fabs(links) < BUENDIG || std::fabs(rechts) < BUENDIG ||
             std::fabs(links - rechts) < BUENDIG;
    };
    for (auto i = size_t(&r - _reihen.data()); i-- > 0;) {
      const std::vector<PdfRechteck>& orte = _reihen[i].orte;
      const auto o = std::ranges::find_if(orte, darueber);
      if (o == orte.end() || !_reihen[i].neue.empty()) continue;
      if (std::find_if(o + 1, orte.end(), darueber) != orte.end() || !istKopf(*o)) return {};
      return size_t(o - orte.begin());
    }
    return {};
  }

  void spalteSuchen(const Reihe& r, Neue& n) {
    const PdfRechteck& hier = n.text->ort();
    constexpr double GLEICH = 1;  // points
    double meiste = 0, beginn = 1e9;
    const std::optional<size_t> kopf = kopfUeber(r, n.text->feld);
    if (kopf) n.spalte = *kopf, n.darin = true;
    for (const auto& [c, s] : _spalten) {  // a long question reaches over the next columns: who begins there is in them
      const double breit = gemeinsam(s.first, s.second, hier.links, hier.rechts), weg = std::fabs(s.first - hier.links);
      if (kopf || breit <= 0 || breit < meiste - GLEICH || (breit < meiste + GLEICH && weg >= beginn)) continue;
      meiste = breit, beginn = weg, n.spalte = c, n.darin = true;
    }
    double naechste = 1e9;  // headings may stand in the middle of their columns, and values at an edge
    if (!n.darin) {
      const double links = anfang(hier);
      for (const auto& [c, s] : _spalten)
        if (const double weit = std::max(s.first - hier.rechts, links - s.second); weit < naechste)
          naechste = weit, n.spalte = c;
    }
    if (!n.darin) n.spalte = freieDanach(r, n);
    for (size_t c = 0; c < r.orte.size(); ++c) {  // it stays between the words of its row
      if (r.orte[c].leer()) continue;
      const bool links = r.orte[c].mitte().x < hier.mitte().x;
      if (links ? c > n.spalte : c < n.spalte) n.spalte = c;
      if (!links) break;
    }
  }

  // Digits in boxes of their own stand under any headings, but one behind the other.
  static void inFolge(std::vector<Neue>& neue) {
    for (size_t i = 1; i < neue.size(); ++i) {
      if (neue[i].spalte >= neue[i - 1].spalte) continue;
      if (!neue[i].darin || neue[i - 1].darin) neue[i].spalte = neue[i - 1].spalte;
      for (size_t k = i; k-- > 0;) neue[k].spalte = std::min(neue[k].spalte, neue[i].spalte);
    }
  }

  void nebenZelle(const Reihe& r, Neue& n) {
    if (n.spalte >= r.zellen.size() || r.zellen[n.spalte].empty()) return;
    n.daneben = true;
    n.davor = n.text->ort().mitte().x < r.orte[n.spalte].mitte().x;
    if (!n.davor) _daneben.emplace(n.spalte, true);
  }

  static bool buendig(const PdfRechteck& a, const PdfRechteck& b) {
    constexpr double GLEICH = 2;  // points
    return std::fabs(a.links - b.links) < GLEICH || std::fabs(a.rechts - b.rechts) < GLEICH;
  }

  static bool untereinander(const PdfRechteck& a, const PdfRechteck& b) {
    return buendig(a, b) || 2 * gemeinsam(a.links, a.rechts, b.links, b.rechts) > std::max(a.breite(), b.breite());
  }

  // A narrow number may stand far from the heading of its column: the widest one there tells.
  double anfang(const PdfRechteck& hier) const {
    double aus = hier.links;
    for (const Reihe& r : _reihen)
      for (const Neue& n : r.neue)
        if (const PdfRechteck& o = n.text->ort(); untereinander(o, hier)) aus = std::min(aus, o.links);
    return aus;
  }

  // How many texts above and below end or begin where this one does: those of a form's column.
  long buendige(const Reihe& r, const Neue& n) const {
    const auto wieDieser = [&](const PdfRechteck& o) { return buendig(o, n.text->ort()); };
    long aus = 0;
    for (const Reihe& andere : _reihen) {
      if (&andere == &r) continue;
      aus += n.spalte < andere.orte.size() && wieDieser(andere.orte[n.spalte]);
      aus += std::ranges::count_if(andere.neue, [&](const Neue& a) { return wieDieser(a.text->ort()); });
    }
    return aus;
  }

  // Of several in one cell, the others stand beside it.
  void zellenVergeben(Reihe& r) {
    std::map<size_t, Neue*> erste;
    for (Neue& n : r.neue) {
      if (n.daneben) continue;
      Neue*& erster = erste[n.spalte];
      if (!erster || buendige(r, n) > buendige(r, *erster)) erster = &n;
    }
    for (Neue& n : r.neue) {
      if (n.daneben || erste[n.spalte] == &n) continue;
      n.daneben = true;
      n.davor = n.text->ort().links < erste[n.spalte]->text->ort().links;
    }
  }

  // Several beside one label are columns, too: who leaves the first of two fields empty has filled in the second one.
  void plaetzeVergeben() {
    std::map<std::pair<size_t, bool>, std::vector<std::vector<Neue*>>> alle;
    for (Reihe& r : _reihen) {
      std::map<std::pair<size_t, bool>, std::vector<Neue*>> hier;
      for (Neue& n : r.neue)
        if (n.daneben) hier[{n.spalte, n.davor}].push_back(&n);
      for (auto& [ort, texte] : hier) alle[ort].push_back(std::move(texte));
    }
    for (auto& [ort, reihen] : alle) {
      const std::vector<Neue*> meiste = *std::ranges::max_element(reihen, {}, &std::vector<Neue*>::size);
      for (const std::vector<Neue*>& reihe : reihen)
        for (size_t i = 0, frei = 0; i < reihe.size(); ++i, ++frei) {
          const PdfRechteck& text = reihe[i]->text->ort();
          for (size_t p = frei; p + reihe.size() - i <= meiste.size(); ++p)
            if (const PdfRechteck& da = meiste[p]->text->ort();
                gemeinsam(da.links, da.rechts, text.links, text.rechts) > 0) {
              frei = p;
              break;
            }
          reihe[i]->platz = frei;
        }
    }
  }

  ZellenTabelle geschrieben() {
    // How many columns of their own there are before and behind each of the page's.
    std::vector<std::array<size_t, 2>> mehr(std::max<size_t>(_breite, 1));
    for (const Reihe& r : _reihen)
      for (const Neue& n : r.neue)
        if (size_t& m = mehr[n.spalte][n.davor ? 0 : 1]; n.daneben) m = std::max(m, n.platz + 1);
    std::vector<size_t> orte;  // of the page's columns
    size_t breite = 0;
    for (const auto& [davor, danach] : mehr) {
      orte.push_back(breite + davor);
      breite += davor + 1 + danach;
    }
    ZellenTabelle aus;
    for (Reihe& r : _reihen) {
      std::vector<std::string>& zellen = aus.emplace_back(breite);
      for (size_t c = 0; c < r.zellen.size(); ++c) zellen[orte[c]] = std::move(r.zellen[c]);
      for (const Neue& n : r.neue) {
        const size_t hier = orte[n.spalte], ort = !n.daneben ? hier
                                                  : n.davor  ? hier - mehr[n.spalte][0] + n.platz
                                                             : hier + 1 + n.platz;
        zellen[ort] = std::string(GETIPPT) + n.text->text;
      }
      while (!zellen.empty() && zellen.back().empty()) zellen.pop_back();
    }
    return aus;
  }

  std::vector<Reihe> _reihen{};
  std::map<size_t, std::pair<double, double>> _spalten{};  // from where to where they reach
  std::map<size_t, bool> _daneben{};                       // columns behind which typed texts have one of their own
  size_t _breite = 0;
};

// "Front door:  keys  Flat:  keys": what was typed on each gap of a line belongs there. Takes it out of the others.
void inLuecken(std::string& zelle, const PdfRechteck& ort, GetippteTexte& getippt) {
  constexpr std::string_view LUECKE = "  ";
  size_t luecken = 0;
  for (size_t i = zelle.find(LUECKE); i != zelle.npos; i = zelle.find(LUECKE, i + LUECKE.size())) ++luecken;
  if (luecken == 0) return;
  const auto danach = std::stable_partition(getippt.begin(), getippt.end(), [&](const Getippt& g) {
    const double x = g.ort().mitte().x;
    return x < ort.links || x > ort.rechts || !inEinerReihe(g.ort(), ort);
  });
  GetippteTexte darin(danach, getippt.end());
  if (darin.size() != luecken) return;
  getippt.erase(danach, getippt.end());
  std::ranges::stable_sort(darin, {}, [](const Getippt& g) { return g.ort().links; });
  size_t ab = 0;
  for (const Getippt& g : darin) {
    const size_t hier = zelle.find(LUECKE, ab) + 1;
    const std::string text = g.einzeilig();
    zelle.insert(hier, text);
    ab = hier + text.size() + 1;  // behind both blanks, as they were counted
  }
}

// "Front door:  keys" may have lost its blanks: a box to tick that stands in a line comes before its word.
void kaestchenEinfuegen(std::string& zelle, const PdfRechteck& ort, GetippteTexte& getippt) {
  std::multimap<double, std::string, std::greater<>> darin;  // from the right; two lines of a cell may have one each
  std::erase_if(getippt, [&](const Getippt& g) {
    const double x = g.ort().mitte().x;
    const bool hier = (g.text == "☐" || g.text == "☒") && x > ort.links && x < ort.rechts && inEinerReihe(g.ort(), ort);
    if (hier) darin.emplace(x, g.text);
    return hier;
  });
  const std::string davor = zelle;
  for (const auto& [x, zeichen] : darin) {
    const double stelle = double(davor.size()) * (x - ort.links) / ort.breite();  // roughly
    size_t wort = 0;
    for (size_t i = davor.find(' '); i != davor.npos; i = davor.find(' ', i + 1))
      if (std::fabs(double(i) - stelle) < std::fabs(double(wort) - stelle)) wort = i;
    zelle.insert(wort, wort > 0 ? " " + zeichen : zeichen + " ");
  }
}

}  // namespace

ZellenTabelle mitGetipptem(ZellenTabelle tabelle, std::vector<std::vector<PdfRechteck>> orte,
                           const GetippteTexte& getippt) {
  if (getippt.empty()) return tabelle;
  GetippteTexte andere = getippt;
  for (size_t r = 0; r < tabelle.size(); ++r)
    for (size_t c = 0; c < tabelle[r].size() && c < orte[r].size(); ++c)
      if (!orte[r][c].leer()) {
        inLuecken(tabelle[r][c], orte[r][c], andere);
        kaestchenEinfuegen(tabelle[r][c], orte[r][c], andere);
      }
  return Zellenplan(std::move(tabelle), std::move(orte)).mit(andere);
}

void marken(ZellenTabelle& tabelle, bool mitText) {
  for (std::vector<std::string>& reihe : tabelle)
    for (std::string& zelle : reihe)
      if (zelle.starts_with(GETIPPT)) zelle = mitText ? "" : zelle.substr(GETIPPT.size());
}

}  // namespace ostrel
