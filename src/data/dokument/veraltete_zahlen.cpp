#include "data/dokument/veraltete_zahlen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "data/dokument/seiten_links.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/modell/lesezeichen/inhaltsseiten.h"
#include "data/modell/seiten/seiten_sicht.h"
#include "grund/muster.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

struct Zahl {
  long long wert = 0;
  size_t stelle = 0;  // in the text
};

std::vector<Zahl> zahlenIn(std::string_view text) {
  std::vector<Zahl> aus;
  for (size_t i = 0, ende = 0; i < text.size(); i = ende + 1) {
    for (ende = i; ende < text.size() && text[ende] >= '0' && text[ende] <= '9';) ++ende;
    if (const auto wert = ganzLesen(text.substr(i, ende - i))) aus.push_back({*wert, i});
  }
  return aus;
}

// The letters for which `hier` holds, and blanks for the others.
std::string textBei(const PdfPageRawText& seite, const std::function<bool(const PdfRechteck&)>& hier) {
  std::string text;
  for (size_t i = 0; i < std::min(seite.fullText.size(), seite.charRects.size()); ++i) {
    const char16_t c = seite.fullText[i];
    text += c < 128 && hier(seite.charRects[i]) ? char(c) : ' ';
  }
  return text;
}

// What a page says of its number: at its edges, or in headers that wait for the save.
struct Randtext {
  std::string text{};
  struct Ort {
    // To the edges of the page, as one sees it and as it lies in the file: on turned tables, numbers stand at the lower
    // one of the one or of the other.
    struct Abstand {
      double links = 0, oben = 0, rechts = 0, unten = 0;
    };
    std::array<Abstand, 2> abstaende{};

    bool nah(const Ort& b, double hoechstens) const {
      return irgendwie(b, [=](const Abstand& x, const Abstand& y) { return aufHoehe(x, y, hoechstens); });
    }
    bool gleich(const Ort& b) const { return nah(b, GENAU); }

    // Left and right pages have it at their outer edges.
    bool anDerStelle(const Ort& b) const {
      constexpr double ZIFFERN = 12;  // a longer number begins elsewhere
      const auto nah = [](double x, double y) { return std::fabs(x - y) < ZIFFERN; };
      return irgendwie(b, [&](const Abstand& x, const Abstand& y) {
        return aufHoehe(x, y, GENAU) &&
               (nah(x.links, y.links) || nah(x.rechts, y.rechts) || nah(x.links, y.rechts) || nah(x.rechts, y.links) ||
                nah((x.links - x.rechts) / 2, (y.links - y.rechts) / 2));
      });
    }

   private:
    static constexpr double GENAU = 3;
    static bool aufHoehe(const Abstand& x, const Abstand& y, double hoechstens) {
      return std::fabs(x.oben - y.oben) < hoechstens || std::fabs(x.unten - y.unten) < hoechstens;
    }
    template <class F>
    bool irgendwie(const Ort& b, F&& f) const {
      return f(abstaende[0], b.abstaende[0]) || f(abstaende[1], b.abstaende[1]);
    }
  };
  std::vector<Ort> orte{};  // of its letters; none: it waits

  // Beside an author's own number, or on a smaller page, it may stand a few lines further in.
  bool amSelbenRand(size_t stelle, const Randtext& b, size_t dort) const {
    constexpr double NAH = 60;  // points
    return orte.empty() || b.orte.empty() || orte[stelle].nah(b.orte[dort], NAH);
  }

  // Those of the titles that stand there.
  std::string darin(const std::vector<std::string>& titel) const {
    const auto zeichen = [](std::string t) {
      std::erase_if(t, [](char c) { return c <= ' '; });  // nor any beyond ASCII
      return t;
    };
    std::string aus;
    for (const std::string& t : titel)
      if (zeichen(text).find(zeichen(t)) != text.npos) aus += t + "\n";
    return aus;
  }

  // Whether the other page has the next number at the very same place.
  bool zaehlt(long long wert, const Randtext& b) const {
    const std::vector<Zahl> hier = zahlenIn(text), dort = zahlenIn(b.text);
    return std::ranges::any_of(hier, [&](const Zahl& x) {
      return x.wert == wert && std::ranges::any_of(dort, [&](const Zahl& y) {
               return y.wert == wert + 1 && (orte.empty() || b.orte.empty() || orte[x.stelle].gleich(b.orte[y.stelle]));
             });
    });
  }

  // The numbers with which the other page goes on at the very same place. Authors' own ones, which cover and contents
  // make one less, stand elsewhere.
  std::vector<long long> ebensoWeiterAuf(const Randtext& b) const {
    const std::vector<Zahl> hier = zahlenIn(text), dort = zahlenIn(b.text);
    std::vector<long long> aus;
    for (const Zahl& x : hier)
      for (const Zahl& y : dort)
        if (y.wert == x.wert + 1 && (orte.empty() || b.orte.empty() || orte[x.stelle].anDerStelle(b.orte[y.stelle])))
          aus.push_back(x.wert);
    return aus;
  }

  // … or anywhere at this edge. What all pages say is none, nor are the rows of a table.
  std::optional<long long> weiterAuf(const Randtext& b) const {
    if (const auto ebenso = ebensoWeiterAuf(b); !ebenso.empty()) return ebenso.front();
    const std::vector<Zahl> hier = zahlenIn(text), dort = zahlenIn(b.text);
    const auto mehr = [](const auto& in, const auto& als, long long wert) {
      return std::ranges::count(in, wert, &Zahl::wert) > std::ranges::count(als, wert, &Zahl::wert);
    };
    for (const Zahl& x : hier)
      for (const Zahl& y : dort)
        if (y.wert == x.wert + 1 && amSelbenRand(x.stelle, b, y.stelle) && mehr(hier, dort, x.wert) &&
            mehr(dort, hier, y.wert))
          return x.wert;
    return {};
  }
};

Aufgabe<Randtext> randtext(PdfPagePtr seite) {
  constexpr double RAND = 0.08, UNTEN = 0.13;  // of the page; papers have their numbers high above the lower edge
  constexpr double MINDESTENS = 33;            // points, as headers do not shrink with it
  const auto text = co_await seite->loadText();
  if (!text) co_return Randtext();
  const Seitenmasse m = ungedrehteGroesse(*seite);
  const int drehung = int(seite->document()->pages().at(size_t(seite->pageNumber() - 1))->rotation());  // in its file
  const std::array<SeitenSicht, 2> sichten{{{drehung, m.breite, m.hoehe}, {0, m.breite, m.hoehe}}};
  const auto amRand = [=](double ort, double laenge, double anfang, double ende) {
    return ort < std::max(anfang * laenge, MINDESTENS) || laenge - ort < std::max(ende * laenge, MINDESTENS);
  };
  Randtext aus{textBei(*text, [&](const PdfRechteck& r) {
    return std::ranges::any_of(sichten, [&](const SeitenSicht& s) {
      const SichtRahmen hier = s.rahmen(r), ganz = s.ganz();
      return amRand(hier.y + hier.hoehe / 2, ganz.hoehe, RAND, UNTEN) ||
             amRand(hier.x + hier.breite / 2, ganz.breite, RAND, RAND);
    });
  })};
  for (size_t i = 0; i < aus.text.size(); ++i) {
    Randtext::Ort& ort = aus.orte.emplace_back();
    for (size_t k = 0; k < sichten.size(); ++k) {
      const SichtRahmen hier = sichten[k].rahmen(text->charRects[i]), ganz = sichten[k].ganz();
      const double x = hier.x + hier.breite / 2, y = hier.y + hier.hoehe / 2;
      ort.abstaende[k] = {x, y, ganz.breite - x, ganz.hoehe - y};
    }
  }
  co_return aus;
}

// A line in a table of contents.
struct Verzeichniszeile {
  long long zahl = 0;          // that it tells
  std::optional<int> seite{};  // to which it leads, from 1; none: it is gone

  long long versatz() const { return zahl - seite.value_or(0); }
};

Aufgabe<std::vector<Verzeichniszeile>> verzeichnisZeilen(std::shared_ptr<const PdfBearbeitung> b) {
  std::vector<Verzeichniszeile> aus;
  const SeitenStand stand = b->stand();
  for (const int i : verzeichnisSeiten(*stand)) {
    const SeitenEintragPtr e = (*stand)[size_t(i)];
    const auto text = co_await e->seite->loadText();
    for (const AnmerkungPtr& a : e->anmerkungen) {
      const auto ziel = seitenNummer(*a);
      if (a->art != AnmerkungsArt::link || !(ziel || a->text.empty())) continue;  // empty: its page is gone
      const PdfRechteck zeile = PdfRechteck::ausPunkten(a->punkte);
      std::vector<Zahl> zahlen;
      for (const SeitenText& t : e->seitenTexte)
        if (t.position.y < zeile.oben && t.position.y > zeile.unten) zahlen = zahlenIn(t.text);
      if (zahlen.empty() && text)
        zahlen = zahlenIn(textBei(*text, [&](const PdfRechteck& r) { return zeile.enthaelt(r.mitte()); }));
      const bool da = ziel && *ziel >= 1 && *ziel <= int(stand->size());
      if (!zahlen.empty()) aus.push_back({zahlen.back().wert, da ? ziel : std::nullopt});
    }
  }
  co_return aus;
}

// Some of them, from the first to the last.
template <class T>
std::vector<T> proben(const std::vector<T>& alle) {
  constexpr size_t MEISTE = 8;
  if (alle.size() <= MEISTE) return alle;
  std::vector<T> aus;
  for (size_t k = 0; k < MEISTE; ++k) aus.push_back(alle[k * (alle.size() - 1) / (MEISTE - 1)]);
  return aus;
}

// Looks for places where pages counted on in their files, and do so no more.
class Zahlenprobe {
 public:
  // `davor`: sheets that will come before the pages.
  explicit Zahlenprobe(std::shared_ptr<const PdfBearbeitung> b, int davor = 0)
      : _b(std::move(b)), _stand(_b->stand()), _davor(davor) {
    for (const auto& datei : _b->quellen())  // the oldest version of a page comes first
      for (const PdfPagePtr& s : datei->pages()) _frueher.try_emplace(_b->seitenKennung(*s), s);
    for (int i = 0; i < int(_stand->size()); ++i)
      if (eintrag(i)->blatt == eintrag(i)->kennung && _frueher.contains(eintrag(i)->kennung))
        _heute.emplace(eintrag(i)->kennung, i);
  }

  Aufgabe<bool> veraltet() {
    if (stempelVeraltet() || zusatzVeraltet()) co_return true;
    std::map<const PdfDocument*, std::vector<int>> dateien;
    for (int i = 0; i < int(_stand->size()); ++i)
      if (_heute.contains(eintrag(i)->kennung)) dateien[quellseite(i)->document().get()].push_back(i);
    for (const auto& [datei, seiten] : dateien)
      if (co_await springt(seiten)) co_return true;
    const auto geoeffnete = dateien.find(_b->quellen().front().get());
    if (geoeffnete == dateien.end()) co_return false;
    const int erste = geoeffnete->second.front(), letzte = geoeffnete->second.back();
    co_return co_await gekuerzt(erste, letzte) || co_await verlaengert(letzte);
  }

  // It calls pages by their places, or by the numbers that are printed on them.
  Aufgabe<bool> verzeichnisVeraltet(const std::vector<Verzeichniszeile>& verzeichnis) const {
    std::vector<Verzeichniszeile> zeilen;  // where it goes on counting in another way
    for (size_t i = 0; i < verzeichnis.size(); ++i) {
      if (!verzeichnis[i].seite) co_return true;
      if (verzeichnis[i].versatz() &&
          (i == 0 || i + 1 == verzeichnis.size() || verzeichnis[i].versatz() != verzeichnis[i - 1].versatz()))
        zeilen.push_back(verzeichnis[i]);
    }
    if (zeilen.empty()) co_return false;
    std::map<int, std::vector<std::string>> seiten;
    for (const Verzeichniszeile& z : verzeichnis) seiten[*z.seite - 1];
    if (std::ranges::all_of(verzeichnis, [&](const auto& z) { return z.versatz() == zeilen[0].versatz(); }) &&
        co_await versatz({seiten.begin(), seiten.end()}) == zeilen[0].versatz())
      co_return false;
    for (const Verzeichniszeile& z : proben(zeilen))
      if (!co_await gedruckt(z)) co_return true;
    co_return false;
  }

  // A table of contents that counts the sheets before a page, covers and itself, where the pages do not.
  Aufgabe<bool> andersAls(const std::vector<Verzeichniszeile>& verzeichnis) const {
    for (const Verzeichniszeile& z : proben(verzeichnis)) {
      if (!z.seite || *z.seite == int(_stand->size())) continue;
      const Randtext hier = co_await jetzt(*z.seite - 1);
      if (hier.weiterAuf(co_await jetzt(*z.seite)) && !std::ranges::count(zahlenIn(hier.text), z.zahl, &Zahl::wert))
        co_return true;
    }
    co_return false;
  }

  // By how much more than their places the pages' own numbers are. 0: none goes through the whole document.
  Aufgabe<int> versatz(const std::vector<std::pair<int, std::vector<std::string>>>& seiten) const {
    constexpr size_t MINDESTENS = 3;
    size_t gezaehlte = 0;
    std::map<long long, std::vector<Orte>> auf;  // where such numbers stand, page by page
    for (const auto& [i, titel] : proben(seiten)) {
      const Randtext rand = co_await jetzt(i);
      const std::vector<Zahl> alle = zahlenIn(rand.text), kapitel = zahlenIn(rand.darin(titel));
      std::map<long long, Orte> hier;
      for (const Zahl& z : alle)
        if (std::ranges::count(alle, z.wert, &Zahl::wert) > std::ranges::count(kapitel, z.wert, &Zahl::wert))
          hier[z.wert - (i + 1 + _davor)].push_back(rand.orte.empty() ? Randtext::Ort{} : rand.orte[z.stelle]);
      for (auto& [v, orte] : hier) auf[v].push_back(std::move(orte));
      gezaehlte += !hier.empty();
    }
    std::erase_if(auf, [&](const auto& v) { return v.second.size() < gezaehlte; });
    if (auf.size() > 1)  // footnotes may go on by chance, but not at one place
      std::erase_if(auf, [](const auto& v) { return !anEinerStelle(v.second); });
    const bool eindeutig = gezaehlte >= MINDESTENS && auf.size() == 1;
    co_return eindeutig&& seiten.front().first + 1 + _davor + auf.begin()->first > 0 ? int(auf.begin()->first) : 0;
  }

 private:
  using Orte = std::vector<Randtext::Ort>;
  static bool anEinerStelle(const std::vector<Orte>& seiten) {
    return std::ranges::any_of(seiten.front(), [&](const Randtext::Ort& hier) {
      return std::ranges::all_of(seiten, [&](const Orte& o) {
        return std::ranges::any_of(o, [&](const Randtext::Ort& dort) { return hier.gleich(dort); });
      });
    });
  }

  Aufgabe<bool> gedruckt(Verzeichniszeile z) const {
    const int i = *z.seite - 1;
    const Randtext hier = co_await jetzt(i);
    if (i + 1 < int(_stand->size()) && hier.zaehlt(z.zahl, co_await jetzt(i + 1))) co_return true;
    co_return i > 0 && (co_await jetzt(i - 1)).zaehlt(z.zahl - 1, hier);
  }

  bool stempelVeraltet() const {
    for (int i = 0; i < int(_stand->size()); ++i)
      for (const AnmerkungPtr& a : eintrag(i)->anmerkungen)
        if (const AnmerkungPtr heute = mitSeite(*a, i + 1); heute && heute->text != a->text) return true;
    return false;
  }

  static bool zaehlt(const SeitenZusatz& z) {
    return z.text.find("{seite}") != z.text.npos || z.text.find("{nr}") != z.text.npos;
  }

  // What an earlier save has written names later pages, or more of them, than there are now. Covers do not count, but
  // pages that came behind one with a number have none.
  bool zusatzVeraltet() const {
    const int n = _b->seitenzahl();
    int64_t seit = 0;
    std::map<std::pair<int64_t, size_t>, long long> versatz;  // the same on all pages, or one is missing between them
    for (int i = 0; i < n; ++i) {
      bool gezaehlt = false;
      std::vector<FesterZusatz> zusaetze = _b->festeZusaetze(*eintrag(i));
      for (const SeitenZusatz& z : eintrag(i)->zusaetze)
        if (!z.unsichtbar()) zusaetze.push_back({z, _b->zusatzText(*eintrag(i), z, i + 1, n)});
      for (const auto& [z, text] : zusaetze) {
        if (zaehlt(z)) gezaehlt = true, seit = z.kennung;
        const auto steht = zahlenIn(text);
        const auto heute = zahlenIn(z.fuerSeite(_b->name, i + 1, n));
        const auto woanders = zahlenIn(z.fuerSeite(_b->name, i + 2, n + 1));  // dates and names stay the same
        for (size_t k = 0; steht.size() == heute.size() && k < heute.size(); ++k) {
          if (heute[k].wert == woanders[k].wert) continue;
          const long long mehr = steht[k].wert - heute[k].wert;
          if (mehr > 0 || versatz.try_emplace({z.kennung, k}, mehr).first->second != mehr) return true;
        }
      }
      if (seit && !gezaehlt && eintrag(i)->kennung > seit) return true;
    }
    return false;
  }

  // One page went on counting from the other, and those that stand there now do not.
  static bool abgebrochen(const Randtext& a, const Randtext& b, const Randtext& heuteA, const Randtext& heuteB) {
    const std::vector<long long> zahlen = a.ebensoWeiterAuf(b), heute = heuteA.ebensoWeiterAuf(heuteB);
    if (zahlen.empty()) return a.weiterAuf(b) && !heuteA.weiterAuf(heuteB);
    if (heuteA.orte.empty() || heuteB.orte.empty()) return heute.empty();  // counted anew
    return std::ranges::none_of(zahlen, [&](long long z) { return std::ranges::count(heute, z) > 0; });
  }

  // `seiten`: the pages of one file.
  Aufgabe<bool> springt(std::vector<int> seiten) const {
    constexpr size_t PROBEN = 8;
    std::vector<std::pair<int, int>> spruenge;
    for (size_t k = 1; k < seiten.size(); ++k) {
      const int a = seiten[k - 1], b = seiten[k];
      if (b != a + 1 || quellseite(b)->pageNumber() != quellseite(a)->pageNumber() + 1) spruenge.emplace_back(a, b);
    }
    const size_t proben = std::min(spruenge.size(), PROBEN);
    for (size_t k = 0; k < proben; ++k) {
      const auto [a, b] = spruenge[k * spruenge.size() / proben];
      const Randtext vorn = co_await jetzt(a), hinten = co_await jetzt(b);
      const Randtext nachVorn = co_await nachbar(a, 1), vorHinten = co_await nachbar(b, -1);
      if (abgebrochen(vorn, nachVorn, vorn, co_await jetzt(a + 1))) co_return true;
      if (abgebrochen(vorHinten, hinten, co_await jetzt(b - 1), hinten)) co_return true;
    }
    co_return false;
  }

  // The opened file has lost counted pages at its beginning, or at its end, and those that are left tell how many there
  // were. Covers that came instead do not count.
  Aufgabe<bool> gekuerzt(int erste, int letzte) const {
    if (quellseite(erste)->pageNumber() - 1 > erste && (co_await nachbar(erste, -1)).weiterAuf(co_await jetzt(erste)))
      co_return true;
    if (_stand->size() >= _b->quellen().front()->pages().size()) co_return false;
    const Randtext ende = co_await jetzt(letzte);
    const auto zahl = ende.weiterAuf(co_await nachbar(letzte, 1));
    co_return zahl&& vonAllen(ende, *zahl, "\\d");
  }

  // Pages have come behind the one that says that it is the last: "22 of 22".
  Aufgabe<bool> verlaengert(int letzte) const {
    if (letzte + 1 == int(_stand->size())) co_return false;
    const Randtext davor = co_await nachbar(letzte, -1), ende = co_await jetzt(letzte);
    co_return std::ranges::any_of(davor.ebensoWeiterAuf(ende), [&](long long zahl) {
      return vonAllen(ende, zahl + 1, "0*" + std::to_string(zahl + 1) + "\\b");
    });
  }

  static bool vonAllen(const Randtext& seite, long long zahl, const std::string& alle) {
    return !Muster("\\b0*" + std::to_string(zahl) + "\\s*(/|von|of|sur|de|di)\\s*" + alle).teile(seite.text).empty();
  }

  Aufgabe<Randtext> jetzt(int i) const {
    Randtext aus;
    bool gezaehlt = false;
    for (const SeitenZusatz& z : eintrag(i)->zusaetze) {
      if (!zaehlt(z)) continue;
      gezaehlt = true;  // it takes the place of what is written there
      if (!z.unsichtbar()) aus.text += _b->zusatzText(*eintrag(i), z, i + 1 + _davor, _b->seitenzahl() + _davor) + "\n";
    }
    if (gezaehlt) co_return aus;
    co_return co_await randtext(eintrag(i)->seite);
  }

  // The page before or after this one in its file, as it is now.
  Aufgabe<Randtext> nachbar(int i, int weiter) const {
    const PdfPagePtr hier = quellseite(i);
    const auto seiten = hier->document()->pages();
    const size_t ort = size_t(hier->pageNumber() - 1 + weiter);
    if (ort >= seiten.size()) co_return Randtext();
    const auto heute = _heute.find(_b->seitenKennung(*seiten[ort]));
    if (heute != _heute.end()) co_return co_await jetzt(heute->second);
    co_return co_await randtext(seiten[ort]);
  }

  const SeitenEintragPtr& eintrag(int i) const { return (*_stand)[size_t(i)]; }
  const PdfPagePtr& quellseite(int i) const { return _frueher.at(eintrag(i)->kennung); }

  const std::shared_ptr<const PdfBearbeitung> _b;
  const SeitenStand _stand;
  const int _davor;
  std::map<int64_t, PdfPagePtr> _frueher;  // the pages of all files, by `kennung`
  std::map<int64_t, int> _heute;           // where they are; not those that another page has replaced
};

// A table of contents knows nothing of pages that came after it. Blank ones need no entry.
Aufgabe<bool> eintraegeFehlen(std::shared_ptr<const PdfBearbeitung> b) {
  constexpr int PROBEN = 4;
  const SeitenStand stand = b->stand();
  const std::set<int> verzeichnis = verzeichnisSeiten(*stand);
  if (verzeichnis.empty()) co_return false;
  int64_t damals = b->seitenKennung(*b->quellen().front()->pages().back());  // when it came with its file
  for (const int i : verzeichnis) {
    const SeitenEintrag& blatt = *(*stand)[size_t(i)];
    damals = std::max({damals, blatt.kennung, b->seitenKennung(*blatt.seite->document()->pages().back())});
  }
  int gelesen = 0;
  for (const SeitenEintragPtr& e : *stand) {
    if (e->kennung <= damals || gelesen++ >= PROBEN) continue;
    if (!co_await seiteLeer(e->seite)) co_return true;
  }
  co_return false;
}

}  // namespace

std::set<int> verzeichnisSeiten(const SeitenListe& seiten) {
  std::set<int> aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const double breite = seiten[i]->seite->width();
    std::vector<PdfRechteck> zeilen;
    for (const AnmerkungPtr& a : seiten[i]->anmerkungen)
      if (const PdfRechteck r = PdfRechteck::ausPunkten(a->punkte);
          a->art == AnmerkungsArt::link && std::fabs(r.links - (breite - r.rechts)) < 1)
        zeilen.push_back(r);
    // On pages that got another size since, the lines have other margins, but they still touch each other.
    const auto folgt = [](const PdfRechteck& a, const PdfRechteck& b) {
      return std::fabs(a.links - b.links) < 1 && std::fabs(a.unten - b.oben) < 1;
    };
    if (std::ranges::any_of(zeilen, [](const auto& r) { return std::fabs(r.links - VERZEICHNIS_RAND) < 1; }) ||
        std::ranges::adjacent_find(zeilen, folgt) != zeilen.end())
      aus.insert(int(i));
  }
  return aus;
}

Aufgabe<VeralteteZahlen> veralteteZahlen(std::shared_ptr<const PdfBearbeitung> b) {
  const std::vector<Verzeichniszeile> zeilen = co_await verzeichnisZeilen(b);
  Zahlenprobe probe(b);
  const bool verzeichnis = co_await probe.verzeichnisVeraltet(zeilen);
  const bool seitenzahlen = co_await probe.veraltet() || (!verzeichnis && co_await probe.andersAls(zeilen));
  co_return VeralteteZahlen{
      .seitenzahlen = seitenzahlen, .verzeichnis = verzeichnis, .eintraege = co_await eintraegeFehlen(b)};
}

Aufgabe<int> gedruckterVersatz(std::shared_ptr<const PdfBearbeitung> b, std::map<int, std::vector<std::string>> seiten,
                               int davor) {
  const Zahlenprobe probe(b, davor);
  co_return co_await probe.versatz({seiten.begin(), seiten.end()});
}

}  // namespace ostrel
