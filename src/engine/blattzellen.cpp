#include "engine/blattzellen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <utility>

#include "data/modell/text/text_aenderung.h"

namespace ostrel {
namespace {

constexpr double BUENDIG = 1.5;      // points
constexpr double GLEICH_HOCH = 0.4;  // font sizes; rows stand further apart
constexpr double GENAU = 0.15;       // … off the place that all cells of a row have
constexpr double LETTER = 1.5;       // … for a wide one and what programs measure otherwise

struct Zeile {
  size_t von = 0, bis = 0;  // texts
  PdfRechteck kasten{};
  double grundlinie = 0, groesse = 0;
  bool endetLeer = false;
  std::optional<PdfRechteck> rahmen{};  // of its cell
};

bool buendig(const PdfRechteck& a, const PdfRechteck& b) {
  return std::fabs(a.links - b.links) < BUENDIG || std::fabs(a.rechts - b.rechts) < BUENDIG ||
         std::fabs(a.mitte().x - b.mitte().x) < BUENDIG;
}

bool untereinander(const PdfRechteck& a, const PdfRechteck& b) {
  constexpr double BERUEHRT = 1;  // points
  return std::min(a.rechts, b.rechts) - std::max(a.links, b.links) > BERUEHRT;
}

struct Zelle {
  size_t von = 0, bis = 0;     // lines, in the order of the file
  double oben = 0, unten = 0;  // its first and its last baseline
  PdfRechteck kasten{};
  size_t spalte = 0;

  size_t hoehe() const { return bis - von; }
};

using Reihe = std::vector<Zelle>;  // from left to right

enum class Lage { oben, mitte, unten };  // of the cells in their rows
double ort(const Zelle& z, Lage lage) {
  return lage == Lage::oben ? z.oben : lage == Lage::unten ? z.unten : (z.oben + z.unten) / 2;
}

// How often two cells of a row stand below one another: then they are of two rows.
size_t doppelte(const Reihe& r) {
  size_t aus = 0;
  for (size_t i = 0; i < r.size(); ++i)
    for (size_t k = i + 1; k < r.size() && r[k].kasten.links < r[i].kasten.rechts; ++k)
      aus += untereinander(r[i].kasten, r[k].kasten);
  return aus;
}

// Rows share no height.
std::vector<Reihe> reihen(std::vector<Zelle> zellen, const std::vector<Zeile>& zeilen) {
  std::ranges::stable_sort(zellen, std::greater(), &Zelle::oben);
  std::vector<Reihe> aus;
  double unten = 0;
  for (const Zelle& z : zellen) {
    if (aus.empty() || z.oben < unten - GLEICH_HOCH * zeilen[z.von].groesse) {
      aus.emplace_back();
      unten = z.unten;
    }
    unten = std::min(unten, z.unten);
    aus.back().push_back(z);
  }
  for (Reihe& r : aus) std::ranges::stable_sort(r, {}, [](const Zelle& z) { return z.kasten.links; });
  return aus;
}

class Blatt {
 public:
  explicit Blatt(const std::vector<Blatttext>& texte) : _texte(texte), _aus(texte.size()) {
    for (size_t i = 0; i < texte.size(); ++i) {
      const Blatttext& t = texte[i];
      // What has grown may reach to the next cell.
      if (i == 0 || !t.schliesstAn || t.gemerkt != texte[i - 1].gemerkt)
        _zeilen.push_back({i, i, t.kasten, t.grundlinie, t.groesse, false, t.rahmen});
      Zeile& z = _zeilen.back();
      z.bis = i + 1;
      z.kasten = z.kasten.vereint(t.kasten);
      z.endetLeer = t.endetLeer;
    }
    // Whole pages have frames, too.
    constexpr double BREITESTE = 0.6;  // of the page's text
    PdfRechteck alles = _zeilen.front().kasten;
    for (const Zeile& z : _zeilen) alles = alles.vereint(z.kasten);
    for (Zeile& z : _zeilen)
      if (z.rahmen && z.rahmen->breite() > BREITESTE * alles.breite()) z.rahmen.reset();
  }

  std::vector<Blattzelle> lesen() {
    if (std::ranges::any_of(_texte, [](const Blatttext& t) { return t.gemerkt && t.gemerkt->reihe > 0; }) ||
        !neueReihen().empty())
      return gemerkte();
    getippteLeere();
    schrittMessen();
    if (_schritt == 0) return std::move(_aus);
    fugenLesen();
    std::vector<Reihe> alle = reihen(zellen(), _zeilen);
    lageFinden(alle);
    std::vector<Reihe> tabelle;
    size_t offene = 0;  // rows of which nobody knows where they end
    const auto fertig = [&] { eintragen(std::exchange(tabelle, {}), std::exchange(offene, 0)); };
    for (size_t i = 0; i < alle.size(); ++i) {
      if (istAbsatz(alle, i)) {
        fertig();
        continue;
      }
      if (beginntTabelle(tabelle, alle[i])) fertig();
      std::vector<Reihe> hier{alle[i]};
      if (doppelte(alle[i]) > 0 || stehtSchief(alle[i])) hier = getrennt(alle[i]);
      if (hier.empty()) ++offene, hier = zeilenweise(alle[i]);
      std::ranges::move(hier, std::back_inserter(tabelle));
    }
    fertig();
    return std::move(_aus);
  }

 private:
  // What has grown hides no column beside its own.
  static PdfRechteck imRaum(PdfRechteck r, const Lesemarke& m) {
    const double zuviel = r.breite() - m.breite;
    if (m.breite == 0 || zuviel < 0) return r;
    const auto ausrichtung = TextAusrichtung(m.ausrichtung);
    const double links = ausrichtung == TextAusrichtung::rechts      ? zuviel
                         : ausrichtung == TextAusrichtung::zentriert ? zuviel / 2
                                                                     : 0;
    r.links += links;
    r.rechts -= zuviel - links;
    return r;
  }

  // Who adds an entry to a list types a line below each of its last words: side by side these are a new row, however
  // the file has them. Answers rows that nobody has counted, by paragraph.
  std::map<int, int> neueReihen() const {
    std::map<int, const Zeile*> absaetze;  // their first lines
    int letzte = 0;
    for (const Zeile& z : _zeilen)
      if (const auto& m = _texte[z.von].gemerkt; m && m->absatz > 0) {
        absaetze.try_emplace(m->absatz, &z);
        letzte = std::max(letzte, m->reihe);
      }
    struct Eintrag {
      int reihe = 0;  // of the table; 0: it stands in none
      int tiefe = 0;  // lines below those that were there
      const Zeile* oben = nullptr;
      std::vector<int> absaetze{}, darueber{};
    };
    std::vector<Eintrag> eintraege;
    for (const auto& [absatz, zeile] : absaetze) {
      Eintrag neu{.reihe = _texte[zeile->von].gemerkt->reihe, .oben = zeile, .absaetze = {absatz}};
      int erster = absatz;
      for (auto a = absaetze.find(_texte[zeile->von].gemerkt->unter); a != absaetze.end() && a->first < erster;
           a = absaetze.find(_texte[a->second->von].gemerkt->unter)) {
        ++neu.tiefe;
        neu.oben = a->second;
        erster = a->first;
      }
      if (neu.tiefe == 0) continue;
      neu.darueber = {erster};
      const auto da = std::ranges::find_if(eintraege, [&](const Eintrag& e) {
        return e.reihe == neu.reihe && e.tiefe == neu.tiefe &&
               (neu.reihe > 0 || std::fabs(e.oben->grundlinie - neu.oben->grundlinie) < GLEICH_HOCH * zeile->groesse);
      });
      if (da == eintraege.end()) {
        eintraege.push_back(std::move(neu));
      } else {
        da->absaetze.push_back(absatz);
        da->darueber.push_back(erster);
      }
    }
    std::map<int, int> aus;
    for (const Eintrag& e : eintraege) {
      if (e.absaetze.size() < 2) continue;  // one cell has got a second line
      ++letzte;
      for (const int a : e.absaetze) aus[a] = letzte;
      if (e.reihe > 0) continue;
      ++letzte;
      for (const int a : e.darueber) aus.try_emplace(a, letzte);
    }
    return aus;
  }

  // A changed text is written otherwise and may reach over its column, but all of them tell which cell they were.
  std::vector<Blattzelle> gemerkte() {
    using Nummer = std::pair<int, int>;  // row and paragraph
    const std::map<int, int> neue = neueReihen();
    const auto nummer = [&](const Zeile& z) {
      const Lesemarke& m = *_texte[z.von].gemerkt;
      const auto reihe = neue.find(m.absatz);
      return Nummer(reihe == neue.end() ? m.reihe : reihe->second, m.absatz);
    };
    const auto andere = std::ranges::stable_partition(
        _zeilen, [&](const Zeile& z) { return _texte[z.von].gemerkt && nummer(z).first != 0; });
    std::vector<PdfRechteck> daneben;  // headings between two tables, too
    for (const Zeile& z : andere) daneben.push_back(z.kasten);
    _zeilen.erase(andere.begin(), andere.end());
    for (Zeile& z : _zeilen) z.kasten = imRaum(z.kasten, *_texte[z.von].gemerkt);
    std::map<Nummer, PdfRechteck> absaetze;
    for (const Zeile& z : _zeilen)
      if (const auto [a, neu] = absaetze.try_emplace(nummer(z), z.kasten); !neu)
        a->second = a->second.vereint(z.kasten);
    std::map<Nummer, Nummer> erster;  // of the same cell
    for (const auto& [hier, kasten] : absaetze) {
      const auto darueber =
          std::find_if(absaetze.lower_bound({hier.first, 0}), absaetze.find(hier), [&](const auto& a) {
            return a.second.unten > kasten.mitte().y && untereinander(a.second, kasten) && buendig(a.second, kasten);
          });
      erster[hier] = darueber->first == hier ? hier : erster[darueber->first];
    }
    const auto zellnummer = [&](const Zeile& z) { return erster[nummer(z)]; };
    std::ranges::stable_sort(_zeilen, {}, [&](const Zeile& z) { return std::pair(zellnummer(z), -z.grundlinie); });
    std::vector<Reihe> alle;
    for (size_t von = 0, bis = 0; von < _zeilen.size(); von = bis) {
      const Nummer hier = zellnummer(_zeilen[von]);
      for (bis = von + 1; bis < _zeilen.size() && zellnummer(_zeilen[bis]) == hier;) ++bis;
      if (von == 0 || zellnummer(_zeilen[von - 1]).first != hier.first) alle.emplace_back();
      alle.back().push_back(zelle(von, bis));
    }
    _voll.resize(_zeilen.size());
    for (size_t i = 1; i < _zeilen.size(); ++i) _voll[i] = _zeilen[i - 1].endetLeer || gehtWeiter(i);
    for (Reihe& r : alle) std::ranges::stable_sort(r, {}, [](const Zelle& z) { return z.kasten.links; });
    std::ranges::stable_sort(alle, std::greater(),
                             [](const Reihe& r) { return std::ranges::max(r, {}, &Zelle::oben).oben; });
    std::vector<Reihe> tabelle;
    for (Reihe& r : alle) {
      if (beginntTabelle(tabelle, r) || unterbrochen(tabelle, r, daneben)) schreiben(std::exchange(tabelle, {}));
      tabelle.push_back(std::move(r));
    }
    schreiben(std::move(tabelle));
    return std::move(_aus);
  }

  // How much lower the second one stands, in font sizes, if it can be the next line of its cell; else 0.
  double tiefer(size_t zeile) const {
    constexpr double GLEICH = 0.02, ENGSTE = 0.85, WEITESTE = 1.8;  // font sizes
    const Zeile &a = _zeilen[zeile - 1], &b = _zeilen[zeile];
    const double weg = (a.grundlinie - b.grundlinie) / a.groesse;
    return std::fabs(a.groesse - b.groesse) < GLEICH * a.groesse && weg > ENGSTE && weg < WEITESTE &&
                   buendig(a.kasten, b.kasten)
               ? weg
               : 0;
  }

  // People type blanks, too, behind labels: in such a column most lines have one with nothing that goes on below.
  void getippteLeere() {
    std::map<long, int> weiter;  // by where lines begin: how many more of them go on than do not
    const auto hier = [&](const Zeile& z) -> int& { return weiter[std::lround(z.kasten.links)]; };
    for (size_t i = 1; i < _zeilen.size(); ++i)
      if (_zeilen[i - 1].endetLeer) hier(_zeilen[i - 1]) += tiefer(i) > 0 ? 1 : -1;
    for (Zeile& z : _zeilen) z.endetLeer = z.endetLeer && hier(z) >= 0;
  }

  // From line to line of a cell: where the text goes on below, many such files have a blank at the end of the line.
  // Others have all cells of several lines behind all others, or lead up again to the next one.
  void schrittMessen() {
    std::vector<double> schritte, leere;
    const size_t ersteSpaete = spaeteZellen();
    const bool spaete = ersteSpaete < _zeilen.size();
    for (size_t i = 1; i < _zeilen.size(); ++i) {
      const double weg = tiefer(i);
      if (weg > 0 && _zeilen[i - 1].endetLeer) leere.push_back(weg);
      if (weg > 0 && (i > ersteSpaete || !spaete)) schritte.push_back(weg);
    }
    _mitLeeren = !leere.empty();
    if (_mitLeeren)
      schritte = std::move(leere);
    else if (wortweise() || !(spaete || (fuehrtHinauf(schritte.size()) && !gedehnt())))
      return;
    _nurHinauf = !_mitLeeren && !spaete;
    if (schritte.empty()) return;
    const auto mitte = schritte.begin() + long(schritte.size() / 2);
    std::ranges::nth_element(schritte, mitte);
    _schritt = *mitte;
  }

  // Programs that part columns by wide blanks write no cells.
  bool gedehnt() const {
    constexpr double WEIT = 0.85;  // font sizes, for each letter
    constexpr size_t KURZ = 6;     // letters
    return std::ranges::any_of(_texte, [](const Blatttext& t) {
      return t.text.size() >= KURZ && t.kasten.breite() > WEIT * t.groesse * double(t.text.size());
    });
  }

  // Some programs write line by line. There the next line can be that of another row: the way to the next cell never
  // leads up.
  bool fuehrtHinauf(size_t zeilen) const {
    constexpr size_t SELTEN = 4;  // one in so many
    size_t hinauf = 0;
    for (size_t i = 1; i < _zeilen.size(); ++i)
      hinauf += _zeilen[i].grundlinie > _zeilen[i - 1].grundlinie + GLEICH_HOCH * _zeilen[i].groesse;
    return SELTEN * hinauf >= zeilen;
  }

  // Other programs write each word by itself.
  bool wortweise() const {
    constexpr double ENGSTE = 0.15, WEITESTE = 0.45;  // font sizes, of a blank
    if (std::ranges::any_of(_texte, [](const Blatttext& t) { return t.text.find(u' ') != t.text.npos; })) return false;
    for (size_t i = 1; i < _zeilen.size(); ++i) {
      const Zeile &a = _zeilen[i - 1], &b = _zeilen[i];
      const double luecke = (b.kasten.links - a.kasten.rechts) / b.groesse;
      if (a.grundlinie == b.grundlinie && luecke > ENGSTE && luecke < WEITESTE) return true;
    }
    return false;
  }

  // Where those of several lines begin: all others were written before, row by row, and what is at the page's head and
  // foot before these.
  size_t spaeteZellen() const {
    constexpr int MEISTE = 3;  // places that look like it
    const auto hoch = [&](size_t i) { return GLEICH_HOCH * _zeilen[i].groesse; };
    const auto folgt = [&](size_t i) {
      const double hinab = _zeilen[i - 1].grundlinie - _zeilen[i].grundlinie;
      return hinab > hoch(i) || (hinab > -hoch(i) && _zeilen[i].kasten.links > _zeilen[i - 1].kasten.links);
    };
    size_t erste = 0;
    for (int n = 0; n < MEISTE && erste < _zeilen.size(); ++n) {
      for (++erste; erste < _zeilen.size() && folgt(erste);) ++erste;
      if (erste < _zeilen.size() && mehrzeiligeAb(erste)) return erste;
    }
    return _zeilen.size();
  }

  bool mehrzeiligeAb(size_t erste) const {
    constexpr size_t SELTEN = 5;  // one in so many
    size_t davor = 0;             // lines that could go on there: where most do, the page was written line by line
    for (size_t i = 1; i < erste; ++i) davor += tiefer(i) > 0;
    size_t zellen = 0, einzelne = 0, tiefere = 0;
    for (size_t von = erste, bis = 0; von < _zeilen.size(); von = bis) {
      for (bis = von + 1; bis < _zeilen.size() && tiefer(bis) > 0;) ++bis;
      ++zellen;
      einzelne += bis == von + 1;
      tiefere += _zeilen[von].grundlinie < _zeilen[erste - 1].grundlinie - GLEICH_HOCH * _zeilen[von].groesse;
    }
    return SELTEN * einzelne <= zellen && 2 * tiefere <= zellen && davor <= _zeilen.size() - erste - zellen;
  }

  // Whether a line belongs to the cell of the one before it.
  enum class Fuge { keine, vermutet, sicher };

  void fugenLesen() {
    constexpr double ENG = 0.02, ABSATZ = 0.1;  // font sizes
    constexpr size_t SELTEN = 10;               // one in so many
    _fugen.resize(_zeilen.size());
    _voll.resize(_zeilen.size());
    size_t absaetze = 0, alle = 0;
    for (size_t i = 1; i < _zeilen.size(); ++i) {
      const Zeile &a = _zeilen[i - 1], &b = _zeilen[i];
      const double weg = tiefer(i);
      const std::optional<Lesemarke>& m = _texte[b.von].gemerkt;
      if (weg == 0 || weg > _schritt + ABSATZ || (m && m->unter > 0)) continue;  // or it was typed as an entry
      if (a.endetLeer || (a.rahmen && a.rahmen == b.rahmen) || (weg < _schritt + ENG && imSatz(i)))
        _fugen[i] = Fuge::sicher;
      else if (weg < _schritt + ENG)
        _fugen[i] = Fuge::vermutet;
      if (_fugen[i] == Fuge::keine) continue;
      _voll[i] = a.endetLeer || gehtWeiter(i);
      ++alle;
      absaetze += beginntAbsatz(i);
    }
    if (spaeteZellen() == _zeilen.size() && !fuehrtHinauf(size_t(std::ranges::count(_fugen, Fuge::vermutet))))
      for (Fuge& f : _fugen)
        if (f == Fuge::vermutet) f = Fuge::keine;
    // Where hardly any line is broken on purpose, another cell begins there.
    _brichtSelbst = SELTEN * absaetze < alle;
    if (_brichtSelbst)
      for (size_t i = 1; i < _zeilen.size(); ++i)
        if (_fugen[i] == Fuge::vermutet && beginntAbsatz(i)) _fugen[i] = Fuge::keine;
  }

  bool beginntAbsatz(size_t zeile) const { return !_voll[zeile]; }

  // Cells that are too narrow break words where they are full, and such as "Breitenbacher-Schulz" behind the hyphen.
  bool gehtWeiter(size_t zeile) const {
    const Zeile& davor = _zeilen[zeile - 1];
    const char16_t letztes = _texte[davor.bis - 1].text.back(), erstes = _texte[_zeilen[zeile].von].text.front();
    if (letztes == '-' || letztes == '/') return true;
    if (_mitLeeren && u_islower(letztes) && u_isupper(erstes)) return false;
    if (imSatz(zeile)) return true;
    return !hatPlatz(zeile, _mitLeeren ? LETTER : erstesWort(_zeilen[zeile]) / davor.groesse);
  }

  // A sentence goes on below a long line for want of room, which the blank at its end can lack, too.
  bool imSatz(size_t zeile) const {
    constexpr size_t LANG = 60;  // characters: remarks are shorter
    const Zeile& davor = _zeilen[zeile - 1];
    size_t laenge = 0;
    for (size_t t = davor.von; t < davor.bis; ++t) laenge += _texte[t].text.size();
    return _mitLeeren && laenge >= LANG && u_islower(_texte[davor.bis - 1].text.back()) &&
           u_islower(_texte[_zeilen[zeile].von].text.front());
  }

  // Whether others in its column are wider than the line before, by that many font sizes.
  bool hatPlatz(size_t zeile, double weit) const {
    const Zeile& davor = _zeilen[zeile - 1];
    const double voll = davor.kasten.breite() + weit * davor.groesse;
    for (size_t i = 1; i < _zeilen.size(); ++i)
      for (const Zeile* z : {&_zeilen[i - 1], &_zeilen[i]})
        if (z->kasten.breite() > voll && buendig(z->kasten, davor.kasten) && tiefer(i) > 0) return true;
    return false;
  }

  double erstesWort(const Zeile& z) const {  // how wide it is, with the blank before it
    const std::u16string& text = _texte[z.von].text;
    return _texte[z.von].kasten.breite() * double(std::min(text.find(u' '), text.size()) + 1) / double(text.size());
  }

  // Where no line ends with a blank, only addresses and numbers are sure to have none there.
  bool imWort(size_t zeile) const {
    const Zeile& davor = _zeilen[zeile - 1];
    if (davor.endetLeer || !_voll[zeile]) return false;
    const std::u16string &ende = _texte[davor.bis - 1].text, &anfang = _texte[_zeilen[zeile].von].text;
    if (ende.size() > 1 && ende.back() == u'-' && u_isalnum(ende[ende.size() - 2]) && u_isupper(anfang[0])) return true;
    const std::u16string beide = ende + anfang;
    return _mitLeeren || (beide.find(u' ') == beide.npos && !hatPlatz(zeile, LETTER) &&
                          !std::ranges::all_of(beide, [](char16_t c) { return bool(u_isalpha(c)); }));
  }

  Zelle zelle(size_t von, size_t bis) const {
    constexpr double MITTE = 0.5;  // font sizes: what is cut off there is no line of its row
    Zelle aus{von, bis, _zeilen[von].grundlinie, _zeilen[bis - 1].grundlinie, _zeilen[von].kasten};
    for (size_t i = von; i < bis; ++i) {
      aus.kasten = aus.kasten.vereint(_zeilen[i].kasten);
      if (!_zeilen[i].rahmen) continue;
      aus.oben = std::min(aus.oben, _zeilen[i].rahmen->oben - MITTE * _zeilen[i].groesse);
      aus.unten = std::min(std::max(aus.unten, _zeilen[i].rahmen->unten), aus.oben);
    }
    return aus;
  }

  std::vector<Zelle> zellen() const {
    std::vector<Zelle> aus;
    for (size_t von = 0, bis = 0; von < _zeilen.size(); von = bis) {
      for (bis = von + 1; bis < _zeilen.size() && _fugen[bis] != Fuge::keine;) ++bis;
      aus.push_back(zelle(von, bis));
    }
    return aus;
  }

  // How far the cells of a row are from standing all alike, in font sizes.
  double schief(const Reihe& r, Lage lage) const {
    const auto [tief, hoch] = std::ranges::minmax(r, {}, [&](const Zelle& z) { return ort(z, lage); });
    return (ort(hoch, lage) - ort(tief, lage)) / _zeilen[r[0].von].groesse;
  }

  void lageFinden(const std::vector<Reihe>& alle) {
    constexpr size_t SELTEN = 10;  // one in so many
    size_t gerade = 0, mehrere = 0;
    for (const Reihe& r : alle) mehrere += r.size() > 1;
    for (const Lage lage : {Lage::oben, Lage::mitte, Lage::unten}) {
      const auto hier =
          size_t(std::ranges::count_if(alle, [&](const Reihe& r) { return r.size() > 1 && schief(r, lage) < GENAU; }));
      if (hier > gerade) gerade = hier, _lage = lage;
    }
    _alleGleich = SELTEN * (mehrere - gerade) <= mehrere;
  }

  bool stehtSchief(const Reihe& r) const {
    const auto geraten = [&](const Zelle& z) {
      return std::any_of(_fugen.begin() + long(z.von) + 1, _fugen.begin() + long(z.bis),
                         [](Fuge f) { return f == Fuge::vermutet; });
    };
    return _alleGleich && r.size() > 1 && schief(r, _lage) > GENAU && std::ranges::any_of(r, geraten);
  }

  // Two cells that follow one another in the file can stand as close as the lines of one. Then those beside them tell
  // where the next row begins; nothing when they do not.
  std::vector<Reihe> getrennt(const Reihe& reihe) const {
    std::vector<Zelle> ganze, offene;
    for (const Zelle& z : reihe) {
      bool offen = false;
      for (size_t i = z.von + 1; i < z.bis; ++i) offen = offen || _fugen[i] == Fuge::vermutet;
      (offen ? offene : ganze).push_back(z);
    }
    const std::vector<Reihe> feste = reihen(ganze, _zeilen);
    for (const Lage lage : {_lage, Lage::oben, Lage::mitte, Lage::unten}) {  // the first one is that of most rows
      std::vector<Zelle> zellen = ganze;
      if (!std::ranges::all_of(offene, [&](const Zelle& z) { return teilen(z.von, z.bis, feste, lage, zellen); }))
        continue;
      std::vector<Reihe> aus = reihen(std::move(zellen), _zeilen);
      if (std::ranges::all_of(aus, [](const Reihe& r) { return doppelte(r) == 0; })) return aus;
    }
    return {};
  }

  // Finds the cells that these lines are, each beside those of one row at most, and as long as it can be.
  bool teilen(size_t von, size_t bis, const std::vector<Reihe>& feste, Lage lage, std::vector<Zelle>& aus) const {
    constexpr size_t MEISTE = 60;  // lines
    if (von == bis) return true;
    if (bis - von > MEISTE) return false;
    for (size_t ende = bis; ende > von; --ende) {
      if (ende < bis && _fugen[ende] == Fuge::sicher) continue;
      const Zelle hier = zelle(von, ende);
      if (!passtDaneben(hier, feste, lage)) continue;
      aus.push_back(hier);
      return teilen(ende, bis, feste, lage, aus);
    }
    return false;
  }

  bool passtDaneben(const Zelle& z, const std::vector<Reihe>& feste, Lage lage) const {
    const double spiel = GLEICH_HOCH * _zeilen[z.von].groesse;
    const Reihe* daneben = nullptr;
    for (const Reihe& r : feste)
      if (std::ranges::any_of(r,
                              [&](const Zelle& a) { return a.unten < z.oben + spiel && a.oben > z.unten - spiel; })) {
        if (daneben) return false;
        daneben = &r;
      }
    return !daneben || std::ranges::any_of(*daneben, [&](const Zelle& a) {
      return std::fabs(ort(a, lage) - ort(z, lage)) < GENAU * _zeilen[z.von].groesse;
    });
  }

  // In doubt: as it stands on the page.
  std::vector<Reihe> zeilenweise(const Reihe& reihe) const {
    std::vector<Zelle> einzelne;
    for (const Zelle& z : reihe)
      for (size_t i = z.von; i < z.bis; ++i) {
        einzelne.push_back(zelle(i, i + 1));
        einzelne.back().oben = einzelne.back().unten = _zeilen[i].grundlinie;
      }
    return reihen(std::move(einzelne), _zeilen);
  }

  // Running text across the columns above or below it.
  bool istAbsatz(const std::vector<Reihe>& alle, size_t i) const {
    if (alle[i].size() != 1 || alle[i][0].hoehe() == 1) return false;
    const auto quer = [&](const Reihe& r) {
      return std::ranges::count_if(r, [&](const Zelle& z) { return untereinander(z.kasten, alle[i][0].kasten); }) > 1;
    };
    return (i > 0 && quer(alle[i - 1])) || (i + 1 < alle.size() && quer(alle[i + 1]));
  }

  // In other columns. Titles and a row of headings are no table yet: those may be centred above their columns.
  static bool beginntTabelle(const std::vector<Reihe>& davor, const Reihe& reihe) {
    constexpr size_t GENUG = 3;  // rows, cells
    const auto mehrere = std::ranges::count_if(davor, [](const Reihe& r) { return r.size() > 1; });
    if (davor.size() < GENUG || mehrere < 2 || reihe.size() < GENUG) return false;
    const auto gleiche = std::ranges::count_if(reihe, [&](const Zelle& z) {
      return std::ranges::any_of(davor, [&](const Reihe& r) {
        return std::ranges::any_of(r, [&](const Zelle& a) { return buendig(a.kasten, z.kasten); });
      });
    });
    return 2 * size_t(gleiche) < reihe.size();
  }

  // By a text of its own that stands between them.
  static bool unterbrochen(const std::vector<Reihe>& davor, const Reihe& reihe,
                           const std::vector<PdfRechteck>& andere) {
    if (davor.empty()) return false;
    const double von = std::ranges::min(davor.back(), {}, &Zelle::unten).unten,
                 bis = std::ranges::max(reihe, {}, &Zelle::oben).oben;
    PdfRechteck beide = reihe[0].kasten;
    for (const Reihe* r : {&davor.back(), &reihe})
      for (const Zelle& z : *r) beide = beide.vereint(z.kasten);
    return std::ranges::any_of(
        andere, [&](const PdfRechteck& r) { return r.oben < von && r.unten > bis && untereinander(r, beide); });
  }

  // From the narrowest cells on: what reaches over several columns makes none, and stands where it begins.
  static size_t spaltenFinden(std::vector<Reihe>& tabelle) {  // how many there are
    std::vector<Zelle*> alle;
    for (Reihe& r : tabelle)
      for (Zelle& z : r) alle.push_back(&z);
    std::ranges::stable_sort(alle, {}, [](const Zelle* z) { return z->kasten.breite(); });
    std::vector<PdfRechteck> raeume;
    for (const Zelle* z : alle) {
      const auto darin = [&](const PdfRechteck& r) { return untereinander(r, z->kasten); };
      const auto erster = std::ranges::find_if(raeume, darin);
      if (erster == raeume.end())
        raeume.push_back(z->kasten);
      else if (std::ranges::count_if(raeume, darin) == 1)
        *erster = erster->vereint(z->kasten);
    }
    std::ranges::sort(raeume, {}, &PdfRechteck::links);
    for (Reihe& r : tabelle)
      for (size_t i = 0; i < r.size(); ++i) {
        const auto hier =
            std::ranges::find_if(raeume, [&](const PdfRechteck& s) { return s.rechts > r[i].kasten.links + BUENDIG; });
        r[i].spalte = std::max(size_t(hier - raeume.begin()), i > 0 ? r[i - 1].spalte + 1 : 0);
      }
    unterKoepfeRuecken(tabelle, raeume);
    koepfeRuecken(tabelle);
    return raeume.size();
  }

  // Long amounts reach below a heading at the other side of their column, short ones do not: they are one column.
  static void unterKoepfeRuecken(std::vector<Reihe>& tabelle, const std::vector<PdfRechteck>& raeume) {
    const auto in = [](const Reihe& r, size_t spalte) { return std::ranges::count(r, spalte, &Zelle::spalte) > 0; };
    for (size_t hier = raeume.size(); hier-- > 1;) {
      const auto beide = [&](const Reihe& r) { return in(r, hier - 1) && in(r, hier); };
      const auto reicht = [&](const Reihe& r) {
        return std::ranges::any_of(
            r, [&](const Zelle& z) { return z.spalte == hier - 1 && untereinander(z.kasten, raeume[hier]); });
      };
      if (!in(tabelle.front(), hier - 1) || std::ranges::any_of(tabelle, beide) ||
          std::ranges::none_of(tabelle, reicht))
        continue;
      for (Reihe& r : tabelle)
        for (Zelle& z : r) z.spalte -= z.spalte >= hier;
    }
  }

  // A heading at the other side of its column than what it names has none of its own.
  static void koepfeRuecken(std::vector<Reihe>& tabelle) {
    Reihe& kopf = tabelle.front();
    const auto belegt = [&](size_t spalte) {
      size_t aus = 0;
      for (const Reihe& r : tabelle) aus += size_t(std::ranges::count(r, spalte, &Zelle::spalte));
      return aus;
    };
    for (size_t i = kopf.size(); i-- > 0;) {
      const size_t hier = kopf[i].spalte;
      if (belegt(hier) > 1) continue;
      const bool rechts = belegt(hier + 1) > 1 && (i + 1 == kopf.size() || kopf[i + 1].spalte > hier + 1),
                 links = hier > 0 && belegt(hier - 1) > 1 && (i == 0 || kopf[i - 1].spalte + 1 < hier);
      if (rechts == links) continue;  // nobody knows
      if (links) kopf[i].spalte = hier - 1;
      for (Reihe& r : tabelle)
        for (Zelle& z : r) z.spalte -= z.spalte > hier;
    }
  }

  static bool hatSpalten(const std::vector<Reihe>& tabelle, size_t anzahl) {
    std::vector<std::vector<const Zelle*>> spalten(anzahl);
    for (const Reihe& r : tabelle)
      for (const Zelle& z : r) {
        if (z.spalte >= anzahl) return false;
        spalten[z.spalte].push_back(&z);
      }
    size_t alle = 0, schiefe = 0;
    for (const auto& spalte : spalten)
      for (const Zelle* z : spalte) {
        ++alle;
        schiefe +=
            std::ranges::none_of(spalte, [&](const Zelle* a) { return a != z && buendig(a->kasten, z->kasten); });
      }
    constexpr size_t SELTEN = 5;  // one in so many
    return SELTEN * schiefe < alle || tabelle.size() == 1;
  }

  // Columns of a newsletter or an index are written one after another: what stands side by side there is no row, though
  // one of them may hold a list.
  static bool reihenweise(const std::vector<Reihe>& tabelle) {
    std::vector<std::pair<size_t, size_t>> folge;  // in the file: the cells and their rows
    size_t mehrere = 0;
    for (size_t i = 0; i < tabelle.size(); ++i) {
      mehrere += tabelle[i].size() > 1;
      for (const Zelle& z : tabelle[i]) folge.emplace_back(z.von, i);
    }
    std::ranges::sort(folge);
    std::set<size_t> zusammen;  // rows of which two cells follow one another
    for (size_t i = 1; i < folge.size(); ++i)
      if (folge[i].second == folge[i - 1].second) zusammen.insert(folge[i].second);
    return 2 * zusammen.size() >= mehrere;
  }

  // The panels of a leaflet have baselines of their own.
  bool meistGerade(const std::vector<Reihe>& tabelle) const {
    constexpr double GLEICH = 0.05;  // font sizes
    size_t gerade = 0, mehrere = 0;
    for (const Reihe& r : tabelle) {
      mehrere += r.size() > 1;
      gerade += r.size() > 1 && std::ranges::any_of(std::array{Lage::oben, Lage::mitte, Lage::unten},
                                                    [&](Lage l) { return schief(r, l) < GLEICH; });
    }
    return 2 * gerade >= mehrere;
  }

  // Justified lines can be so wide that their words look like cells. But the white between cells goes on in the lines
  // above and below, and that between words ends there.
  bool istFliesstext(const std::vector<Reihe>& tabelle) const {
    constexpr double WEITESTE = 1.8;  // font sizes from line to line
    constexpr size_t SELTEN = 4;      // one in so many
    const auto bedeckt = [&](double x, const Zeile& hier) {
      return std::ranges::any_of(_zeilen, [&](const Zeile& z) {
        const double weg = std::fabs(z.grundlinie - hier.grundlinie) / hier.groesse;
        return weg > GLEICH_HOCH && weg < WEITESTE && z.kasten.links < x && x < z.kasten.rechts;
      });
    };
    size_t worte = 0, alle = 0;
    for (const Reihe& r : tabelle)
      for (size_t i = 1; i < r.size(); ++i) {
        const Zeile &a = _zeilen[r[i - 1].bis - 1], &b = _zeilen[r[i].von];
        ++alle;
        worte += r[i - 1].bis == r[i].von && std::fabs(a.grundlinie - b.grundlinie) < GENAU * b.groesse &&
                 bedeckt((a.kasten.rechts + b.kasten.links) / 2, b);
      }
    return SELTEN * worte > alle;
  }

  void eintragen(std::vector<Reihe> tabelle, size_t offene) {
    constexpr size_t SELTEN = 8;  // one in so many
    const auto allein = [](const Reihe& r) { return r.size() == 1; };
    while (!tabelle.empty() && allein(tabelle.back())) tabelle.pop_back();
    tabelle.erase(tabelle.begin(), std::ranges::find_if_not(tabelle, allein));
    const auto mehrzeilig = [](const Reihe& r) {
      return r.size() > 1 && std::ranges::any_of(r, [](const Zelle& z) { return z.hoehe() > 1; });
    };
    // "2." or "•" and its entry: between the header and the footer of a page, lists would have as many rows.
    const auto eintrag = [&](const Reihe& r) {
      const std::u16string& zeichen = _texte[_zeilen[r[0].von].von].text;
      if (r.size() != 2 || zeichen.empty()) return false;
      if (zeichen.size() == 1) return !u_isalnum(zeichen[0]);
      return (zeichen.back() == u'.' || zeichen.back() == u')') &&  // "10%" is a value
             std::all_of(zeichen.begin(), zeichen.end() - 1, [](char16_t c) { return u_isdigit(c); });
    };
    const auto hat = [&](size_t reihen, size_t spalten) {
      const auto volle =
          size_t(std::ranges::count_if(tabelle, [&](const Reihe& r) { return r.size() >= spalten && !eintrag(r); }));
      return volle >= reihen && 2 * volle >= tabelle.size();
    };
    // Two columns or a single row could also be running text, labels or the foot of a letter; cells that only lead up
    // to the next one, whole columns.
    const bool gleichmaessig = _alleGleich && _brichtSelbst;
    const auto ungleiche = size_t(std::ranges::count_if(tabelle, [](const Reihe& r) {
      return std::ranges::any_of(r, [&](const Zelle& z) { return z.hoehe() != r[0].hoehe(); });
    }));
    const bool glaubhaft = _nurHinauf ? gleichmaessig && hat(4, 2) && 2 * ungleiche >= tabelle.size()
                                      : hat(2, 3) || (gleichmaessig && ((_mitLeeren && hat(1, 3)) || hat(4, 2)));
    if (!glaubhaft || std::ranges::none_of(tabelle, mehrzeilig) || SELTEN * offene > tabelle.size() ||
        !reihenweise(tabelle) || !meistGerade(tabelle) || istFliesstext(tabelle))
      return;
    schreiben(std::move(tabelle));
  }

  void schreiben(std::vector<Reihe> tabelle) {
    if (tabelle.empty() || !hatSpalten(tabelle, spaltenFinden(tabelle))) return;
    ++_tabelle;
    for (const Reihe& r : tabelle) {
      ++_reihe;
      for (const Zelle& z : r) {
        ++_absatz;
        for (size_t i = z.von; i < z.bis; ++i) {
          if (i > z.von && _mitLeeren && beginntAbsatz(i)) ++_absatz;
          for (size_t t = _zeilen[i].von; t < _zeilen[i].bis; ++t)
            _aus[t] = {_tabelle, _reihe, int(z.spalte) + 1, _absatz,
                       i > z.von && t == _zeilen[i].von && imWort(i) && teiltWort(i)};
        }
      }
    }
  }

  // A line can be so full that its blank has no room. Programs break words that are wider than their cell, and begin a
  // line with these; others end at a hyphen.
  bool teiltWort(size_t zeile) const {
    const Zeile& davor = _zeilen[zeile - 1];
    const char16_t letztes = _texte[davor.bis - 1].text.back();
    return letztes == '-' || letztes == '/' ||
           std::all_of(_texte.begin() + long(davor.von), _texte.begin() + long(davor.bis),
                       [](const Blatttext& t) { return t.text.find(u' ') == t.text.npos && !t.endetLeer; });
  }

  const std::vector<Blatttext>& _texte;
  std::vector<Blattzelle> _aus;
  std::vector<Zeile> _zeilen{};
  double _schritt = 0;         // from line to line of a cell, in font sizes; 0: there are none
  bool _mitLeeren = false;     // the file has blanks at the ends of lines
  bool _nurHinauf = false;     // nothing tells its cells but the way up to the next one
  std::vector<Fuge> _fugen{};  // before each line
  std::vector<bool> _voll{};   // … and whether that had no room for more
  bool _brichtSelbst = false;  // hardly any line is broken on purpose
  Lage _lage = Lage::oben;
  bool _alleGleich = false;  // nearly all cells stand like that
  int _tabelle = 0, _reihe = 0, _absatz = 0;
};

}  // namespace

bool fuelltLuecken(const Blatttext& davor, const Blatttext& t) {
  constexpr double GLEICH = 0.02;       // font sizes
  const double x = t.kasten.mitte().x;  // an "ị" is narrow
  return std::fabs(davor.grundlinie - t.grundlinie) < GLEICH * t.groesse && x > davor.kasten.links &&
         x < davor.kasten.rechts;
}

std::vector<Blattzelle> blattzellen(const std::vector<Blatttext>& texte) {
  constexpr size_t WENIGSTE = 9, MEISTE = 5000;  // a plan has more
  if (texte.size() < WENIGSTE || texte.size() > MEISTE) return std::vector<Blattzelle>(texte.size());
  std::vector<Blatttext> ganze = texte;
  for (size_t i = 1; i < ganze.size(); ++i)
    if (fuelltLuecken(ganze[i - 1], ganze[i])) {
      ganze[i].schliesstAn = true;
      ganze[i].endetLeer |= ganze[i - 1].endetLeer;
    }
  std::vector<Blattzelle> aus = Blatt(ganze).lesen();
  // Behind a comma or a bracket a new word begins, however full its line was.
  constexpr std::u16string_view ZEICHEN = u",;:!?)]";
  for (size_t i = 1; i < aus.size(); ++i)
    if (ZEICHEN.find(ganze[i - 1].text.back()) != ZEICHEN.npos && u_isalpha(ganze[i].text.front()))
      aus[i].imWort = false;
  return aus;
}

}  // namespace ostrel
