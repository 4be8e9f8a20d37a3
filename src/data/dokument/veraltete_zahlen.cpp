#include "data/dokument/veraltete_zahlen.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <vector>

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

Aufgabe<Zahlen> kopfzahlen(std::shared_ptr<const PdfBearbeitung> b, SeitenEintragPtr e, int seite) {
  constexpr double RAND = 0.08;  // of the page
  Zahlen aus;
  bool gezaehlt = false;
  for (const SeitenZusatz& z : e->zusaetze) {
    if (z.text.find("{seite}") == z.text.npos && z.text.find("{nr}") == z.text.npos) continue;
    gezaehlt = true;  // it takes the place of what is written there
    std::ranges::copy(zahlenIn(b->zusatzText(*e, z, seite, b->seitenzahl())), std::back_inserter(aus));
  }
  if (gezaehlt) co_return aus;
  const auto text = co_await e->seite->loadText();
  if (!text) co_return aus;
  const double breite = e->seite->width(), hoehe = e->seite->height();
  co_return zahlenBei(*text, [=](const PdfRechteck& r) {
    return r.mitte().y < RAND * hoehe || r.mitte().y > (1 - RAND) * hoehe || r.mitte().x < RAND * breite ||
           r.mitte().x > (1 - RAND) * breite;
  });
}

// Pages that were counted in their file, and no longer follow each other as they did there, or have others between them
// that say nothing.
class Zaehlung {
 public:
  explicit Zaehlung(std::shared_ptr<const PdfBearbeitung> b) : _b(std::move(b)), _stand(_b->stand()) {}

  Aufgabe<bool> veraltet() {
    std::map<const PdfDocument*, std::vector<int>> dateien;
    for (int i = 0; i < int(_stand->size()); ++i)
      if (eintrag(i)->seite->rotation() == PdfPageRotation::none)
        dateien[eintrag(i)->seite->document().get()].push_back(i);
    for (const auto& [datei, seiten] : dateien) {
      const bool verschoben = std::ranges::any_of(seiten, [&](int i) { return weg(i) != weg(seiten.front()); });
      const std::vector<int> andere = dazwischen(datei, seiten);
      if (!verschoben && andere.empty()) continue;
      const std::set<long long> versatz = co_await gezaehltAb(seiten);
      if (versatz.empty()) continue;
      if (verschoben) co_return true;
      for (const int i : andere) {
        const Zahlen zahlen = co_await kopfzahlen(_b, eintrag(i), i + 1);
        const auto richtig = [&](long long zahl) { return versatz.contains(zahl - i + weg(seiten.front())); };
        if (std::ranges::none_of(zahlen, richtig)) co_return true;
      }
    }
    co_return false;
  }

 private:
  static constexpr size_t PROBEN = 8;

  const SeitenEintragPtr& eintrag(int i) const { return (*_stand)[size_t(i)]; }
  int nummer(int i) const { return eintrag(i)->seite->pageNumber(); }
  int weg(int i) const { return i - nummer(i); }

  std::vector<int> dazwischen(const PdfDocument* datei, const std::vector<int>& seiten) const {
    std::vector<int> aus;
    for (int i = seiten.front(); i < seiten.back() && aus.size() < PROBEN; ++i)
      if (eintrag(i)->seite->document().get() != datei) aus.push_back(i);
    return aus;
  }

  // What all of them say beyond their number in the file: nothing when they are not counted.
  Aufgabe<std::set<long long>> gezaehltAb(std::vector<int> seiten) const {
    std::set<long long> versatz;
    const size_t proben = std::min(PROBEN, seiten.size());
    for (size_t k = 0; k < proben && proben > 1; ++k) {
      const int i = seiten[k * (seiten.size() - 1) / (proben - 1)];
      std::set<long long> hier;
      for (const long long zahl : co_await kopfzahlen(_b, eintrag(i), i + 1))
        if (k == 0 || versatz.contains(zahl - nummer(i))) hier.insert(zahl - nummer(i));
      versatz = std::move(hier);
      if (versatz.empty()) break;
    }
    co_return versatz;
  }

  const std::shared_ptr<const PdfBearbeitung> _b;
  const SeitenStand _stand;
};

Aufgabe<bool> verzeichnisVeraltet(std::shared_ptr<const PdfBearbeitung> b) {
  const SeitenStand stand = b->stand();
  for (const int i : verzeichnisSeiten(*stand)) {
    const SeitenEintragPtr e = (*stand)[size_t(i)];
    const auto text = co_await e->seite->loadText();
    for (const AnmerkungPtr& a : e->anmerkungen) {
      if (a->art != AnmerkungsArt::link || !a->text.starts_with("seite:")) continue;
      const PdfRechteck zeile = PdfRechteck::ausPunkten(a->punkte);
      Zahlen zahlen;
      for (const SeitenText& t : e->seitenTexte)
        if (t.position.y < zeile.oben && t.position.y > zeile.unten) zahlen = zahlenIn(t.text);
      if (zahlen.empty() && text)
        zahlen = zahlenBei(*text, [&](const PdfRechteck& r) { return zeile.enthaelt(r.mitte()); });
      const auto ziel = ganzLesen(std::string_view(a->text).substr(6));
      if (ziel && !zahlen.empty() && zahlen.back() != *ziel) co_return true;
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
  Zaehlung zaehlung(b);
  const bool seitenzahlen = co_await zaehlung.veraltet();
  co_return VeralteteZahlen{.seitenzahlen = seitenzahlen, .verzeichnis = co_await verzeichnisVeraltet(b)};
}

}  // namespace ostrel
