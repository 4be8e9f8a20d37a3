#include "data/export/gegenprobe.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <unordered_map>

#include "data/export/getipptes.h"
#include "data/export/seiten_texte.h"
#include "grund/lesetext.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// Letters and digits only: blanks, hyphens, dots to write on, raised marks and strokes that lengthen words come and go.
bool zaehlt(char16_t c) {
  constexpr char16_t DEHNSTRICH = 0x640;
  return u_isalnum(c) && !istHochgestellt(c) && c != DEHNSTRICH;
}
std::u16string kern(std::u16string_view text) {
  std::u16string aus;
  std::ranges::copy_if(text, std::back_inserter(aus), zaehlt);
  return aus;
}

bool istZiffer(char16_t c) { return c >= u'0' && c <= u'9'; }
bool nurZiffern(const std::u16string& kern) { return !kern.empty() && std::ranges::all_of(kern, istZiffer); }

// "12,50", "1.234.50-", "(7.00)"
bool istBetrag(const std::string& text) {
  const size_t ende = text.find_last_of("0123456789");
  const auto ziffer = [&](size_t i) { return istZiffer(char16_t(text[i])); };
  return ende != text.npos && ende >= 3 && ziffer(ende - 1) && ziffer(ende - 3) &&
         (text[ende - 2] == ',' || text[ende - 2] == '.');
}

struct Wort {
  std::u16string kern{};
  std::string text{};  // as printed
  PdfRechteck ort{};   // upright, of its letters and digits; of its signs where it has no others
  bool quer = false;   // it runs otherwise than most
};

bool inEinerZeile(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.oben, b.oben) - std::max(a.unten, b.unten) > 0.5 * std::min(a.hoehe(), b.hoehe());
}

int haeufigsteRichtung(const PdfPageRawText& t) {
  std::array<size_t, 4> alle{};
  for (const uint8_t d : t.drehung) ++alle.at(d & 3);
  return int(std::ranges::max_element(alle) - alle.begin());
}

std::vector<Wort> worteDer(const PdfPageRawText& t) {
  constexpr double LUECKE = 0.7;  // line heights
  std::vector<Wort> aus;
  std::u16string text;
  PdfRechteck ort, zeichen, letztes;
  const int viertel = haeufigsteRichtung(t);
  bool quer = false;
  const auto ende = [&] {
    if (!text.empty() && !(ort.leer() && zeichen.leer()))
      aus.push_back({kern(text), ohneSymbolschrift(ohneTrennmarken(text)), ort.leer() ? zeichen : ort, quer});
    text.clear();
    ort = zeichen = letztes = {};
  };
  for (size_t i = 0; i < t.fullText.size(); ++i) {
    const char16_t c = t.fullText[i];
    if (u_isUWhiteSpace(c)) {
      ende();
      continue;
    }
    const int richtung = t.drehung.empty() ? 0 : t.drehung[i];
    const PdfRechteck r = aufrecht(viertel).rahmen(t.charRects[i]);
    if (!t.charRects[i].leer() && !letztes.leer() && richtung == viertel) {
      const double weit = std::max(r.links - letztes.rechts, letztes.links - r.rechts);
      if (weit > LUECKE * std::max(r.hoehe(), letztes.hoehe()) || r.unten > letztes.oben || r.oben < letztes.unten)
        ende();
    }
    text += c == TRENNMARKE ? u'-' : c;
    quer = richtung != viertel;
    if (t.charRects[i].leer()) continue;
    letztes = r;
    zeichen = zeichen.leer() ? r : zeichen.vereint(r);
    if (zaehlt(c)) ort = ort.leer() ? r : ort.vereint(r);
    if (c == TRENNMARKE) ende();
  }
  ende();
  return aus;
}

struct Lage {  // how a cell may stand on the page
  std::vector<int> worte{};
  PdfRechteck ort{};
};

struct Zelle {
  size_t reihe = 0, spalte = 0;
  std::string text{};
  std::u16string kern{};
  const std::vector<Lage>* lagen = nullptr;
  std::optional<Lage> lage{};
  size_t letzte = 0;  // row down to which it may reach: nothing else stands in its column
};

class Vergleich {
 public:
  Vergleich(const PdfPageRawText& seite, const ZellenTabelle& tabelle) : _worte(worteDer(seite)) {
    for (int i = 0; i < int(_worte.size()); ++i)
      if (!_worte[size_t(i)].kern.empty()) _nachAnfang[_worte[size_t(i)].kern[0]].push_back(i);
    _zelleVon.resize(_worte.size(), -1);
    for (size_t r = 0; r < tabelle.size(); ++r)
      for (size_t c = 0; c < tabelle[r].size(); ++c)
        if (std::u16string k = kern(zuUtf16(tabelle[r][c])); !k.empty())
          _zellen.push_back({r, c, tabelle[r][c], std::move(k)});
    for (Zelle& z : _zellen) {
      const auto [ort, neu] = _lagen.try_emplace(z.kern);
      if (neu) ort->second = lagenVon(z.kern);
      z.lagen = &ort->second;
    }
    verbundeneFinden();
    reihenLegen();
  }

  std::vector<Abweichung> pruefen() {
    if (zuVielGleiches()) return {};
    worteZaehlen();
    reihenPruefen();
    zahlenDaneben();
    spaltenPruefen();
    textePruefen();
    ueberschriftenPruefen();
    zellenPruefen();
    std::ranges::stable_sort(_aus, {}, &Abweichung::reihe);
    return std::move(_aus);
  }

 private:
  // Cells that are joined with those below them have their text anywhere beside these rows. Numbers hardly ever are.
  void verbundeneFinden() {
    std::map<size_t, size_t> naechste;  // row with a text, by column
    const size_t ende = _zellen.empty() ? 0 : _zellen.back().reihe + 1;
    for (auto z = _zellen.rbegin(); z != _zellen.rend(); ++z) {
      const auto [unten, neu] = naechste.try_emplace(z->spalte, ende);
      z->letzte = nurZiffern(z->kern) ? z->reihe : unten->second - 1;
      unten->second = z->reihe;
    }
  }
  static bool verbunden(const Zelle& z) { return z.letzte > z.reihe; }

  const Wort& wort(int i) const { return _worte[size_t(i)]; }
  void melden(Zweifel art, size_t reihe, std::string worte) { _aus.push_back({art, reihe, std::move(worte)}); }

  // How unlikely it is that one cell goes on from `a` to `b`; nothing when it cannot.
  static std::optional<double> schritt(const PdfRechteck& a, const PdfRechteck& b, const PdfRechteck& ganz) {
    constexpr double TIEFSTE = 4;  // line heights
    const double h = std::max({a.hoehe(), b.hoehe(), 1e-3});
    if (inEinerZeile(a, b)) {
      const double weit = (b.links - a.rechts) / h;
      return weit > -0.5 ? weit : 1 + std::fabs(a.links - b.rechts) / h;  // some scripts run to the left
    }
    const double tiefer = (a.unten - b.oben) / h;
    if (tiefer < -0.5 || tiefer > TIEFSTE) return {};
    const double daneben = std::max({0.0, ganz.links - b.rechts, b.links - ganz.rechts}) / h;
    return 2 + 2 * std::max(tiefer, 0.0) + daneben;
  }

  bool geht(const std::u16string& zelle, size_t ab, int i) const {
    const std::u16string& k = wort(i).kern;
    return !k.empty() && zelle.compare(ab, k.size(), k) == 0;
  }

  std::vector<Lage> lagenVon(const std::u16string& zelle) {
    constexpr size_t MEISTE = 400;
    std::vector<Lage> aus;
    const auto anfaenge = _nachAnfang.find(zelle[0]);
    if (anfaenge == _nachAnfang.end()) return aus;
    std::vector<int> benutzt(_worte.size(), -1);
    for (const int i : anfaenge->second) {
      if (!geht(zelle, 0, i) || aus.size() == MEISTE) continue;
      Lage lage{{i}, wort(i).ort};
      benutzt[size_t(i)] = i;
      size_t ab = wort(i).kern.size();
      while (ab < zelle.size()) {
        const int letztes = lage.worte.back();
        int naechstes = -1;
        double bestes = 1e9;
        const auto probieren = [&](int n, double vorteil) {
          if (benutzt[size_t(n)] == i || !geht(zelle, ab, n)) return;
          const auto weg = schritt(wort(letztes).ort, wort(n).ort, lage.ort);
          if (weg && *weg - vorteil < bestes) bestes = *weg - vorteil, naechstes = n;
        };
        if (letztes + 1 < int(_worte.size())) probieren(letztes + 1, 1);
        if (bestes > 1)
          if (const auto weitere = _nachAnfang.find(zelle[ab]); weitere != _nachAnfang.end())
            for (const int n : weitere->second) probieren(n, 0);
        if (naechstes < 0) break;
        benutzt[size_t(naechstes)] = i;
        lage.worte.push_back(naechstes);
        lage.ort = lage.ort.vereint(wort(naechstes).ort);
        ab += wort(naechstes).kern.size();
      }
      if (ab == zelle.size()) aus.push_back(std::move(lage));
    }
    return aus;
  }

  static double abstand(const PdfRechteck& a, const PdfRechteck& b) {  // from line to line
    return std::max(0.0, std::max(a.unten, b.unten) - std::min(a.oben, b.oben));
  }

  bool frei(const Lage& l) const {
    return std::ranges::all_of(l.worte, [&](int i) { return _zelleVon[size_t(i)] < 0; });
  }

  // Where each row stands: what occurs seldom is found first, and equal rows follow one another.
  void reihenLegen() {
    std::vector<std::vector<Zelle*>> reihen;
    for (Zelle& z : _zellen) {
      if (z.lagen->empty()) continue;
      if (reihen.empty() || reihen.back().front()->reihe != z.reihe) reihen.emplace_back();
      reihen.back().push_back(&z);
    }
    const auto anker = [](const std::vector<Zelle*>& reihe) {
      return *std::ranges::min_element(reihe, {},
                                       [](const Zelle* z) { return std::pair(verbunden(*z), z->lagen->size()); });
    };
    std::ranges::stable_sort(reihen, {},
                             [&](const auto& r) { return std::pair(anker(r)->lagen->size(), -long(r.size())); });
    std::map<size_t, double> hoehen;  // of the rows that are found
    for (const std::vector<Zelle*>& reihe : reihen) {
      if (zuVielGleiches()) return;
      const auto davor = hoehen.lower_bound(reihe[0]->reihe);
      const double oben = davor == hoehen.begin() ? 1e5 : std::prev(davor)->second;
      std::vector<Zelle*> seltenste = reihe;
      std::ranges::stable_sort(seltenste, {}, [](const Zelle* z) { return z->lagen->size(); });
      seltenste.resize(std::min<size_t>(seltenste.size(), 3));  // one of them may be joined with other rows
      Reihenlage beste;
      for (const Zelle* z : seltenste)
        for (const Lage& l : *z->lagen)
          if (frei(l)) beste = std::min(beste, reiheBei(reihe, *z, l, oben, beste.kosten));
      if (beste.lagen.empty()) continue;
      hoehen[reihe[0]->reihe] = beste.hoehe;
      for (size_t i = 0; i < reihe.size(); ++i)
        if (beste.lagen[i] && frei(*beste.lagen[i])) {
          reihe[i]->lage = *beste.lagen[i];
          for (const int w : reihe[i]->lage->worte) _zelleVon[size_t(w)] = int(reihe[i] - _zellen.data());
        }
    }
  }

  struct Reihenlage {
    double kosten = 1e18, hoehe = 0;
    std::vector<const Lage*> lagen{};
    bool operator<(const Reihenlage& a) const { return kosten < a.kosten; }
  };

  // All cells of a row where one of them stands at `l`, below the row before it. Each that stands elsewhere counts the
  // same, however far away it is.
  Reihenlage reiheBei(const std::vector<Zelle*>& reihe, const Zelle& erste, const Lage& l, double oben,
                      double hoechstens) {
    constexpr double FERN = 3;  // points
    const double y = l.ort.mitte().y;
    Reihenlage aus{std::fabs(oben - y) * 1e-3 + (y <= oben ? 0 : 100), y};
    for (const Zelle* z : reihe) {
      if (z == &erste) {
        aus.lagen.push_back(&l);
        continue;
      }
      _vergleiche += z->lagen->size();
      const auto [lage, weit] = naechste(*z, l, aus.lagen);
      aus.lagen.push_back(lage);
      aus.kosten += (verbunden(*z) ? 1 : 100) * std::min(weit, FERN);
      if (aus.kosten >= hoechstens) return {};
    }
    return aus;
  }

  // The free one that stands beside `l`, or else the nearest, with its distance.
  std::pair<const Lage*, double> naechste(const Zelle& z, const Lage& l,
                                          const std::vector<const Lage*>& vergeben) const {
    const Lage* aus = nullptr;
    double wenigste = 1e9;
    for (const Lage& a : *z.lagen) {
      const double weit = abstand(a.ort, l.ort) + 1e-3 * std::fabs(a.ort.mitte().y - l.ort.mitte().y);
      if (weit >= wenigste || !frei(a)) continue;
      const bool schon = std::ranges::any_of(vergeben, [&](const Lage* v) {
        return v && std::ranges::any_of(a.worte, [&](int w) { return std::ranges::count(v->worte, w) > 0; });
      });
      if (schon) continue;
      wenigste = weit;
      aus = &a;
    }
    return {aus, aus ? wenigste : 1000};
  }

  const Zelle* zelleVon(int i) const {
    const int z = _zelleVon[size_t(i)];
    return z < 0 ? nullptr : &_zellen[size_t(z)];
  }

  // Each word once. What was found in no other way may stand there in other pieces.
  void worteZaehlen() {
    std::vector<std::pair<std::u16string, const Zelle*>> offen;
    for (const Zelle& z : _zellen)
      if (!z.lage) offen.emplace_back(z.kern, &z);
    std::vector<int> fehlende;
    for (int i = 0; i < int(_worte.size()); ++i)
      if (_zelleVon[size_t(i)] < 0 && !wort(i).kern.empty()) fehlende.push_back(i);
    std::ranges::stable_sort(fehlende, std::greater(), [&](int i) { return wort(i).kern.size(); });
    std::u16string worte, zellen;  // letters that stand there in other pieces: "81|6 160,76" may touch
    for (const int i : fehlende) worte += wort(i).kern;
    for (const auto& [k, _] : offen) zellen += k;
    std::ranges::sort(worte);
    std::ranges::sort(zellen);
    if (worte == zellen) return;
    for (const int i : fehlende) {
      const std::u16string& k = wort(i).kern;
      const auto da = std::ranges::find_if(offen, [&](const auto& o) { return o.first.find(k) != o.first.npos; });
      if (da != offen.end()) {
        da->first.erase(da->first.find(k), k.size());
        continue;
      }
      if (k == u"x" || k == u"X") continue;  // it has ticked a box
      melden(Zweifel::fehlt, reiheBei(i), wort(i).text);
    }
    for (const auto& [rest, z] : offen)
      if (!rest.empty()) melden(Zweifel::zuViel, z->reihe, zuUtf8(rest) + " in " + z->text);
  }

  size_t reiheBei(int i) const {
    const Zelle* aus = nullptr;
    double naechste = 1e9;
    for (const Zelle& z : _zellen)
      if (const double weit = z.lage ? std::fabs(z.lage->ort.mitte().y - wort(i).ort.mitte().y) : 1e9; weit < naechste)
        naechste = weit, aus = &z;
    return aus ? aus->reihe : 0;
  }

  // What stands beside it belongs to another row, into which it fits.
  const Wort* zeuge(const Zelle& z) const {
    for (int i = 0; i < int(_worte.size()); ++i) {
      const Zelle* andere = zelleVon(i);
      if (!andere || andere->reihe == z.reihe || wort(i).quer) continue;
      const bool daneben =
          std::ranges::any_of(z.lage->worte, [&](int w) { return inEinerZeile(wort(w).ort, wort(i).ort); });
      if (daneben && passtZu(z, andere->reihe)) return &wort(i);
    }
    return nullptr;
  }

  static constexpr double LUFT = 0.15;  // line heights between cells that stand side by side

  bool nebeneinander(const Zelle& a, const Zelle& b) const {
    const double h = std::min(wort(a.lage->worte[0]).ort.hoehe(), wort(b.lage->worte[0]).ort.hoehe());
    return abstand(a.lage->ort, b.lage->ort) <= LUFT * h;
  }

  bool passtZu(const Zelle& z, size_t reihe) const {
    long passende = 0;
    for (const Zelle& a : std::ranges::equal_range(_zellen, reihe, {}, &Zelle::reihe))
      if (a.lage && !quer(a) && !verbunden(a)) passende += nebeneinander(a, z) ? 1 : -1;
    return passende >= 0;
  }

  bool quer(const Zelle& z) const {
    return std::ranges::any_of(z.lage->worte, [&](int i) { return wort(i).quer; });
  }

  // Whether a cell that may be joined stands beside one of the rows below its own.
  bool reichtBis(const Zelle& z) const {
    if (!verbunden(z)) return false;
    double unten = 1e9;
    for (const Zelle& a : _zellen)
      if (a.lage && a.reihe >= z.reihe && a.reihe <= z.letzte && &a != &z) unten = std::min(unten, a.lage->ort.unten);
    return z.lage->ort.oben > unten;
  }

  // All cells of a row stand side by side.
  void reihenPruefen() {
    for (size_t von = 0, bis = 0; von < _zellen.size(); von = bis) {
      while (bis < _zellen.size() && _zellen[bis].reihe == _zellen[von].reihe) ++bis;
      for (size_t a = von; a < bis; ++a)
        for (size_t b = a + 1; b < bis; ++b) {
          const Zelle &links = _zellen[a], &rechts = _zellen[b];
          if (!links.lage || !rechts.lage || quer(links) || quer(rechts) || nebeneinander(links, rechts)) continue;
          if (reichtBis(links.lage->ort.unten > rechts.lage->ort.unten ? rechts : links)) continue;
          const Wort* z = zeuge(rechts);
          if (!z) z = zeuge(links);
          if (!z) continue;
          melden(Zweifel::reihe, links.reihe, links.text + " | " + rechts.text + " beside " + z->text);
          a = b = bis;
        }
    }
  }

  // The row above names it, as in the boxes of a form.
  bool unterBeschriftung(const Zelle& z) const {
    constexpr double NAH = 2;  // line heights
    return z.reihe > 0 &&
           std::ranges::any_of(std::ranges::equal_range(_zellen, z.reihe - 1, {}, &Zelle::reihe), [&](const Zelle& a) {
             return a.lage && !nurZiffern(a.kern) && a.spalte == z.spalte &&
                    abstand(a.lage->ort, z.lage->ort) < NAH * z.lage->ort.hoehe();
           });
  }

  // A number alone in its row, though something stands beside it.
  void zahlenDaneben() {
    std::map<size_t, bool> nurZahlen;
    for (const Zelle& z : _zellen) nurZahlen.try_emplace(z.reihe, true).first->second &= nurZiffern(z.kern);
    for (const Zelle& z : _zellen) {
      if (!z.lage || !nurZahlen[z.reihe] || quer(z) || unterBeschriftung(z)) continue;
      if (const Wort* w = zeuge(z)) melden(Zweifel::reihe, z.reihe, z.text + " alone, beside " + w->text);
    }
  }

  bool hat(size_t reihe, size_t spalte) const {
    return std::ranges::any_of(std::ranges::equal_range(_zellen, reihe, {}, &Zelle::reihe),
                               [&](const Zelle& z) { return z.spalte == spalte; });
  }

  // Whether this number may belong into another column of its row: others stand there, and nothing reaches over it.
  bool fehltIn(const Zelle& z, size_t spalte) const {
    const auto zahlen = std::ranges::count_if(
        _zellen, [&](const Zelle& a) { return a.spalte == spalte && a.lage && nurZiffern(a.kern); });
    const auto darueber = [&](const Zelle& a) {
      return a.lage && &a != &z && a.lage->ort.links < z.lage->ort.rechts && z.lage->ort.links < a.lage->ort.rechts;
    };
    return zahlen > 1 && !hat(z.reihe, spalte) &&
           std::ranges::none_of(std::ranges::equal_range(_zellen, z.reihe, {}, &Zelle::reihe), darueber);
  }

  // Numbers with one right edge are in one column.
  void spaltenPruefen() {
    constexpr double BUENDIG = 0.7, TIEFSTE = 3.5;  // points, line heights
    std::vector<const Zelle*> zahlen;
    for (const Zelle& z : _zellen)
      if (z.lage && nurZiffern(z.kern) && !quer(z)) zahlen.push_back(&z);
    std::ranges::sort(zahlen, std::greater(), [](const Zelle* z) { return z->lage->ort.oben; });
    for (size_t i = 0; i < zahlen.size(); ++i) {
      const PdfRechteck& oben = zahlen[i]->lage->ort;
      const Zelle* darunter = nullptr;
      for (size_t k = i + 1; k < zahlen.size() && !darunter; ++k) {
        const PdfRechteck& unten = zahlen[k]->lage->ort;
        if (oben.mitte().y - unten.mitte().y > TIEFSTE * oben.hoehe()) break;
        if (unten.oben < oben.unten && std::fabs(unten.rechts - oben.rechts) < BUENDIG) darunter = zahlen[k];
      }
      if (!darunter || darunter->spalte == zahlen[i]->spalte || darunter->reihe == zahlen[i]->reihe) continue;
      if (fehltIn(*zahlen[i], darunter->spalte) || fehltIn(*darunter, zahlen[i]->spalte))
        melden(Zweifel::spalte, darunter->reihe, zahlen[i]->text + " above " + darunter->text);
    }
  }

  // A number that ends its column's cell above and the one below is no part of a text.
  void textePruefen() {
    constexpr double BUENDIG = 0.7, TIEFSTE = 3.5;  // points, line heights
    for (const Zelle& z : _zellen) {
      if (!z.lage || nurZiffern(z.kern) || !istZiffer(z.kern.back()) || quer(z)) continue;
      const PdfRechteck& hier = wort(z.lage->worte.back()).ort;
      const Zelle *oben = nullptr, *unten = nullptr;
      for (const Zelle& a : _zellen) {
        if (!a.lage || !nurZiffern(a.kern) || std::fabs(a.lage->ort.rechts - hier.rechts) > BUENDIG) continue;
        const double hoeher = a.lage->ort.mitte().y - hier.mitte().y;
        if (std::fabs(hoeher) < hier.hoehe() / 2 || std::fabs(hoeher) > TIEFSTE * hier.hoehe()) continue;
        (hoeher > 0 ? oben : unten) = &a;
      }
      if (oben && unten && oben->spalte == unten->spalte && oben->spalte != z.spalte)
        melden(Zweifel::spalte, z.reihe, z.text + " below " + oben->text);
    }
  }

  // Rows of one table, one after another.
  std::vector<std::vector<const Zelle*>> tabellenreihen(size_t& von) const {
    constexpr double WEITESTE = 4;  // line heights
    std::vector<std::vector<const Zelle*>> aus;
    while (von < _zellen.size()) {
      std::vector<const Zelle*> reihe;
      size_t bis = von;
      for (; bis < _zellen.size() && _zellen[bis].reihe == _zellen[von].reihe; ++bis)
        if (_zellen[bis].lage && !quer(_zellen[bis])) reihe.push_back(&_zellen[bis]);
      const bool weiter =
          reihe.size() > 1 && (aus.empty() || abstand(aus.back()[0]->lage->ort, reihe[0]->lage->ort) <
                                                  WEITESTE * wort(reihe[0]->lage->worte[0]).ort.hoehe());
      if (!weiter && !aus.empty()) break;
      von = bis;
      if (weiter) aus.push_back(std::move(reihe));
    }
    return aus;
  }

  // What stands right above the numbers of one column only is not in another one, nor is a number below them.
  void ueberschriftenPruefen() {
    for (size_t von = 0; von < _zellen.size();) {
      const auto reihen = tabellenreihen(von);
      for (size_t r = 0; r < reihen.size(); ++r)
        for (const Zelle* z : reihen[r])
          if (const auto spalte = fremdeSpalte(reihen, r, *z); spalte && !hat(z->reihe, *spalte))
            melden(Zweifel::ueberschrift, z->reihe, z->text);
    }
  }

  // The only column whose texts stand above or below this one, when it is in another.
  static std::optional<size_t> fremdeSpalte(const std::vector<std::vector<const Zelle*>>& reihen, size_t r,
                                            const Zelle& z) {
    constexpr size_t NAH = 12, GENUG = 2;  // rows
    const bool zahl = nurZiffern(z.kern);
    std::optional<size_t> aus;
    size_t zahlen = 0, darueber = 0;
    for (size_t a = r - std::min(r, NAH); a < std::min(reihen.size(), r + NAH); ++a)
      for (const Zelle* andere : reihen[a]) {
        const PdfRechteck &hier = z.lage->ort, &dort = andere->lage->ort;
        if (a == r || dort.links >= hier.rechts || hier.links >= dort.rechts) continue;
        if (andere->spalte == z.spalte || andere->spalte != aus.value_or(andere->spalte)) return {};
        aus = andere->spalte;
        zahlen += nurZiffern(andere->kern);
        darueber += a < r;
        if (!zahl && (a < r || zahlen == 0)) return {};  // headings stand right above their numbers
      }
    return zahlen >= GENUG && (!zahl || darueber > 0) ? aus : std::nullopt;
  }

  // Two amounts that stand apart are no value.
  void zellenPruefen() {
    constexpr double LUECKE = 1.2;  // line heights
    for (const Zelle& z : _zellen) {
      if (!z.lage || !nurZiffern(z.kern)) continue;
      for (size_t i = 1; i < z.lage->worte.size(); ++i) {
        const Wort &a = wort(z.lage->worte[i - 1]), &b = wort(z.lage->worte[i]);
        const bool weit = !inEinerZeile(a.ort, b.ort) || b.ort.links - a.ort.rechts > LUECKE * b.ort.hoehe();
        if (weit && istBetrag(a.text) && istBetrag(b.text)) melden(Zweifel::zelle, z.reihe, z.text);
      }
    }
  }

  // Nobody could tell where which of the same numbers belongs, not in a sensible time.
  bool zuVielGleiches() const {
    constexpr size_t MEISTE = 30'000'000;
    return _vergleiche > MEISTE;
  }

  size_t _vergleiche = 0;
  const std::vector<Wort> _worte;
  std::unordered_map<char16_t, std::vector<int>> _nachAnfang{};
  std::vector<Zelle> _zellen{};
  std::map<std::u16string, std::vector<Lage>> _lagen{};  // of all cells that say this
  std::vector<int> _zelleVon{};                          // by word; -1: not found
  std::vector<Abweichung> _aus{};
};

struct Stueck {  // words without white between them
  PdfRechteck ort{};
  std::string text{};
};

std::vector<std::vector<Stueck>> gedruckteZeilen(const PdfPageRawText& seite) {
  constexpr double LUECKE = 1;  // line heights
  std::vector<Wort> worte = worteDer(seite);
  std::ranges::stable_sort(worte, std::greater(), [](const Wort& w) { return w.ort.mitte().y; });
  std::vector<std::vector<Stueck>> aus;
  for (size_t von = 0, bis = 0; von < worte.size(); von = bis) {
    size_t hoechstes = von;  // signs are lower than words
    for (bis = von; bis < worte.size() && inEinerZeile(worte[hoechstes].ort, worte[bis].ort); ++bis)
      if (worte[bis].ort.hoehe() > worte[hoechstes].ort.hoehe()) hoechstes = bis;
    bis = std::max(bis, von + 1);
    const double hoehe = worte[hoechstes].ort.hoehe();
    std::stable_sort(worte.begin() + long(von), worte.begin() + long(bis),
                     [](const Wort& a, const Wort& b) { return a.ort.links < b.ort.links; });
    std::vector<Stueck>& zeile = aus.emplace_back();
    for (size_t i = von; i < bis; ++i) {
      const PdfRechteck& ort = worte[i].ort;
      if (zeile.empty() || ort.links - zeile.back().ort.rechts > LUECKE * hoehe) {
        zeile.push_back({ort, worte[i].text});
        continue;
      }
      zeile.back().ort = zeile.back().ort.vereint(ort);
      zeile.back().text += " " + worte[i].text;
    }
  }
  return aus;
}

struct Spalte {
  double links = 0, rechts = 0;
  std::set<size_t> zeilen{};
};

// Narrow texts first: wide ones, as titles are, reach over several columns. Two that never stand side by side are one.
std::vector<Spalte> spaltenVon(std::span<const std::vector<Stueck>> zeilen) {
  std::vector<Spalte> stuecke, aus;
  for (size_t r = 0; r < zeilen.size(); ++r)
    for (const Stueck& s : zeilen[r]) stuecke.push_back({s.ort.links, s.ort.rechts, {r}});
  std::ranges::stable_sort(stuecke, {}, [](const Spalte& s) { return s.rechts - s.links; });
  for (Spalte& neu : stuecke) {
    const auto beruehrt = [&](const Spalte& s) { return s.links < neu.rechts && neu.links < s.rechts; };
    Spalte ganz = neu;
    bool eine = true;
    for (const Spalte& s : aus) {
      if (!beruehrt(s)) continue;
      eine = eine && std::ranges::none_of(s.zeilen, [&](size_t r) { return ganz.zeilen.contains(r); });
      ganz.links = std::min(ganz.links, s.links);
      ganz.rechts = std::max(ganz.rechts, s.rechts);
      ganz.zeilen.insert(s.zeilen.begin(), s.zeilen.end());
    }
    if (!eine) continue;
    std::erase_if(aus, beruehrt);
    aus.push_back(std::move(ganz));
  }
  std::ranges::sort(aus, {}, &Spalte::links);
  return aus;
}

}  // namespace

std::vector<Abweichung> gegenprobe(const PdfPageRawText& seite, const ZellenTabelle& tabelle) {
  constexpr size_t MEISTE = 30'000;  // letters that people read on a page
  if (seite.fullText.size() > MEISTE) return {};
  return Vergleich(seite, tabelle).pruefen();
}

ZellenTabelle zeileFuerZeile(const PdfPageRawText& seite) {
  const std::vector<std::vector<Stueck>> zeilen = gedruckteZeilen(seite);
  ZellenTabelle aus;
  for (size_t von = 0, bis = 0; von < zeilen.size(); von = bis) {
    while (bis < zeilen.size() && zeilen[bis].size() > 1) ++bis;
    if (bis == von) {
      aus.push_back({zeilen[bis++].front().text});
      continue;
    }
    const std::span tabelle = std::span(zeilen).subspan(von, bis - von);
    const std::vector<Spalte> spalten = spaltenVon(tabelle);
    for (const std::vector<Stueck>& zeile : tabelle) {
      std::vector<std::string>& reihe = aus.emplace_back();
      for (const Stueck& s : zeile) {
        size_t spalte = 0;
        while (spalte + 1 < spalten.size() && spalten[spalte].rechts < s.ort.links) ++spalte;
        reihe.resize(std::max(reihe.size(), spalte));  // two of a row never share a cell
        reihe.push_back(s.text);
      }
    }
  }
  return aus;
}

bool hatGanzeZellen(const ZellenTabelle& tabelle, const ZellenTabelle& diese) {
  std::vector<std::u16string> alle;
  for (const std::vector<std::string>& reihe : tabelle)
    for (const std::string& zelle : reihe) alle.push_back(kern(zuUtf16(zelle)));
  return std::ranges::all_of(diese, [&](const std::vector<std::string>& reihe) {
    return std::ranges::all_of(reihe, [&](const std::string& zelle) {
      const std::u16string k = kern(zuUtf16(zelle));
      return k.empty() || std::ranges::any_of(alle, [&](const std::u16string& a) {
               return nurZiffern(k) ? a == k : a.find(k) != a.npos;
             });
    });
  });
}

bool gleicheZiffern(const std::string& gedruckt, const Zellwert& wert) {
  const auto ziffern = [](const std::string& text) {
    std::string aus;
    for (const char c : text)
      if (istZiffer(char16_t(c))) aus += c;
    aus.erase(0, aus.find_first_not_of('0'));
    return aus.substr(0, aus.find_last_not_of('0') + 1);
  };
  const bool tagOderBruch = wert.format.find('y') != std::string::npos || wert.format.find('?') != std::string::npos;
  return tagOderBruch || ziffern(gedruckt) == ziffern(wert.zahl);
}

}  // namespace ostrel
