#include "data/dokument/veraltete_zahlen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <vector>

#include "data/dokument/seiten_links.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/modell/lesezeichen/inhaltsseiten.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

using Zahlen = std::vector<long long>;

Zahlen zahlenIn(std::string_view text) {
  Zahlen aus;
  std::string ziffern;
  const auto fertig = [&] {
    if (const auto zahl = ganzLesen(ziffern)) aus.push_back(*zahl);
    ziffern.clear();
  };
  for (const char c : text) c >= '0' && c <= '9' ? ziffern.push_back(c) : fertig();
  fertig();
  return aus;
}

// The numbers among the letters for which `hier` holds.
Zahlen zahlenBei(const PdfPageRawText& seite, const std::function<bool(const PdfRechteck&)>& hier) {
  std::string text;
  for (size_t i = 0; i < std::min(seite.fullText.size(), seite.charRects.size()); ++i) {
    const char16_t c = seite.fullText[i];
    text += c < 128 && hier(seite.charRects[i]) ? char(c) : ' ';
  }
  return zahlenIn(text);
}

Aufgabe<Zahlen> randzahlen(PdfPagePtr seite) {
  constexpr double ANTEIL = 0.08, MINDESTENS = 33;  // of the page; points, as headers do not shrink with it
  const auto text = co_await seite->loadText();
  if (!text) co_return Zahlen();
  const auto amRand = [=](double ort, double seite) {
    return std::min(ort, seite - ort) < std::max(ANTEIL * seite, MINDESTENS);
  };
  const double breite = seite->width(), hoehe = seite->height();
  co_return zahlenBei(*text,
                      [=](const PdfRechteck& r) { return amRand(r.mitte().y, hoehe) || amRand(r.mitte().x, breite); });
}

Aufgabe<Zahlen> kopfzahlen(std::shared_ptr<const PdfBearbeitung> b, SeitenEintragPtr e, int seite) {
  Zahlen aus;
  bool gezaehlt = false;
  for (const SeitenZusatz& z : e->zusaetze) {
    const bool zaehlt = z.text.find("{seite}") != z.text.npos || z.text.find("{nr}") != z.text.npos;
    if (!zaehlt && !b->loestZahlenAb(*e, z)) continue;
    gezaehlt = true;  // it takes the place of what is written there
    std::ranges::copy(zahlenIn(b->zusatzText(*e, z, seite, b->seitenzahl())), std::back_inserter(aus));
  }
  if (gezaehlt) co_return aus;
  co_return co_await randzahlen(e->seite);
}

// How the pages are counted: most of them say their place and as much more. Covers say nothing.
class Zaehlweise {
 public:
  void dazu(const Zahlen& zahlen, int ort) {
    for (const long long zahl : std::set(zahlen.begin(), zahlen.end())) ++_seiten[zahl - ort];
  }
  size_t seiten() const { return _seiten.empty() ? 0 : haeufigste()->second; }
  long long nummer(int ort) const { return ort + haeufigste()->first; }

 private:
  std::map<long long, size_t>::const_iterator haeufigste() const {
    return std::ranges::max_element(_seiten, {}, [](const auto& s) { return s.second; });
  }
  std::map<long long, size_t> _seiten;
};

// Looks for pages that still say where they were in their file, and for others between them that say nothing.
class Zahlenprobe {
 public:
  explicit Zahlenprobe(std::shared_ptr<const PdfBearbeitung> b) : _b(std::move(b)), _stand(_b->stand()) {}

  Aufgabe<bool> veraltet() {
    if (stempelVeraltet() || zusatzVeraltet()) co_return true;
    std::map<const PdfDocument*, std::vector<int>> dateien;
    for (int i = 0; i < int(_stand->size()); ++i)
      if (eintrag(i)->seite->rotation() == PdfPageRotation::none)
        dateien[eintrag(i)->seite->document().get()].push_back(i);
    for (const auto& [datei, seiten] : dateien)
      if (co_await veraltet(datei, seiten)) co_return true;
    co_return false;
  }

 private:
  static constexpr int PROBEN = 8;

  bool stempelVeraltet() const {
    for (int i = 0; i < int(_stand->size()); ++i)
      for (const AnmerkungPtr& a : eintrag(i)->anmerkungen)
        if (const AnmerkungPtr heute = mitSeite(*a, i + 1); heute && heute->text != a->text) return true;
    return false;
  }

  // What an earlier save has written names later pages, or more of them, than there are now. Covers do not count.
  bool zusatzVeraltet() const {
    const int n = _b->seitenzahl();
    for (int i = 0; i < n; ++i)
      for (const SeitenZusatz& z : eintrag(i)->zusaetze) {
        const Zahlen steht = zahlenIn(_b->zusatzText(*eintrag(i), z, i + 1, n));
        const Zahlen heute = zahlenIn(z.fuerSeite(_b->name, i + 1, n));
        const Zahlen woanders = zahlenIn(z.fuerSeite(_b->name, i + 2, n + 1));  // dates and names stay the same
        for (size_t k = 0; steht.size() == heute.size() && k < heute.size(); ++k)
          if (heute[k] != woanders[k] && steht[k] > heute[k]) return true;
      }
    return false;
  }

  // The opened file has lost counted pages at its beginning, or those that are left tell how many there were.
  Aufgabe<bool> gekuerzt(std::vector<PdfPagePtr> frueher, int erste, Zaehlweise damals,
                         std::vector<Zahlen> gezaehlt) const {
    const auto nenntAlle = [&](const Zahlen& zahlen) {
      const auto vonAllen = [&](long long seite, long long von) { return seite <= von && von == std::ssize(frueher); };
      return std::ranges::adjacent_find(zahlen, vonAllen) != zahlen.end();
    };
    if (2 * size_t(std::ranges::count_if(gezaehlt, nenntAlle)) > gezaehlt.size()) co_return true;
    const int davor = eintrag(erste)->seite->pageNumber() - 1 - erste;
    if (davor <= 0) co_return false;
    const Zahlen zahlen = co_await randzahlen(frueher[size_t(davor) - 1]);
    co_return std::ranges::find(zahlen, damals.nummer(davor)) != zahlen.end();
  }

  Aufgabe<bool> veraltet(const PdfDocument* datei, std::vector<int> seiten) const {
    const auto weg = [&](int i) { return i - eintrag(i)->seite->pageNumber(); };
    std::set<int> proben, andere;
    for (int k = 0; k < PROBEN; ++k) proben.insert(seiten[size_t(k) * (seiten.size() - 1) / (PROBEN - 1)]);
    bool verschoben = false;
    for (size_t k = 1; k < seiten.size(); ++k) {
      if (weg(seiten[k]) == weg(seiten[k - 1])) continue;
      verschoben = true;
      if (proben.size() < 2 * PROBEN) proben.insert({seiten[k - 1], seiten[k]});
    }
    for (int i = seiten.front(); i < seiten.back() && andere.size() < PROBEN; ++i)
      if (eintrag(i)->seite->document().get() != datei) andere.insert(i);
    const bool weniger = datei == _b->quellen().front().get() && _stand->size() < datei->pages().size();
    if (!verschoben && andere.empty() && !weniger) co_return false;

    Zaehlweise damals, jetzt;
    std::vector<Zahlen> gezaehlt;
    for (const int i : proben) {
      const Zahlen zahlen = co_await kopfzahlen(_b, eintrag(i), i + 1);
      damals.dazu(zahlen, eintrag(i)->seite->pageNumber());
      jetzt.dazu(zahlen, i + 1);
      gezaehlt.push_back(zahlen);
    }
    if (weniger && seiten.size() == 1) {  // "1 von 2" says it alone
      const std::array<long long, 2> beide{eintrag(seiten[0])->seite->pageNumber(), std::ssize(datei->pages())};
      co_return !std::ranges::search(gezaehlt[0], beide).empty();
    }
    if (damals.seiten() < 2 || 2 * damals.seiten() <= proben.size()) co_return false;
    if (damals.seiten() > jetzt.seiten()) co_return true;
    if (weniger && co_await gekuerzt(datei->pages(), seiten.front(), damals, gezaehlt)) co_return true;
    for (const int i : andere) {
      const Zahlen zahlen = co_await kopfzahlen(_b, eintrag(i), i + 1);
      if (std::ranges::find(zahlen, jetzt.nummer(i + 1)) == zahlen.end()) co_return true;
    }
    co_return false;
  }

  const SeitenEintragPtr& eintrag(int i) const { return (*_stand)[size_t(i)]; }

  const std::shared_ptr<const PdfBearbeitung> _b;
  const SeitenStand _stand;
};

Aufgabe<bool> verzeichnisVeraltet(std::shared_ptr<const PdfBearbeitung> b) {
  const SeitenStand stand = b->stand();
  for (const int i : verzeichnisSeiten(*stand)) {
    const SeitenEintragPtr e = (*stand)[size_t(i)];
    const auto text = co_await e->seite->loadText();
    for (const AnmerkungPtr& a : e->anmerkungen) {
      const auto ziel = seitenNummer(*a);
      if (a->art != AnmerkungsArt::link || !(ziel || a->text.empty())) continue;  // empty: its page is gone
      const PdfRechteck zeile = PdfRechteck::ausPunkten(a->punkte);
      Zahlen zahlen;
      for (const SeitenText& t : e->seitenTexte)
        if (t.position.y < zeile.oben && t.position.y > zeile.unten) zahlen = zahlenIn(t.text);
      if (zahlen.empty() && text)
        zahlen = zahlenBei(*text, [&](const PdfRechteck& r) { return zeile.enthaelt(r.mitte()); });
      if (!zahlen.empty() && zahlen.back() != ziel.value_or(0)) co_return true;
    }
  }
  co_return false;
}

}  // namespace

std::set<int> verzeichnisSeiten(const SeitenListe& seiten) {
  std::set<int> aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const double rechts = seiten[i]->seite->width() - VERZEICHNIS_RAND;
    const auto zeile = [&](const AnmerkungPtr& a) {
      const PdfRechteck r = PdfRechteck::ausPunkten(a->punkte);
      return a->art == AnmerkungsArt::link && std::fabs(r.links - VERZEICHNIS_RAND) < 1 &&
             std::fabs(r.rechts - rechts) < 1;
    };
    if (std::ranges::any_of(seiten[i]->anmerkungen, zeile)) aus.insert(int(i));
  }
  return aus;
}

Aufgabe<VeralteteZahlen> veralteteZahlen(std::shared_ptr<const PdfBearbeitung> b) {
  Zahlenprobe probe(b);
  const bool seitenzahlen = co_await probe.veraltet();
  co_return VeralteteZahlen{.seitenzahlen = seitenzahlen, .verzeichnis = co_await verzeichnisVeraltet(b)};
}

}  // namespace ostrel
