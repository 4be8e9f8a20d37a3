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

// Pages of one file that no longer follow each other as they did there, though they were counted there.
Aufgabe<bool> seitenzahlenVeraltet(std::shared_ptr<const PdfBearbeitung> b) {
  constexpr size_t PROBEN = 8;
  const SeitenStand stand = b->stand();
  std::map<const PdfDocument*, std::vector<int>> dateien;
  for (size_t i = 0; i < stand->size(); ++i)
    if ((*stand)[i]->seite->rotation() == PdfPageRotation::none)
      dateien[(*stand)[i]->seite->document().get()].push_back(int(i));
  const auto nummer = [&](int i) { return (*stand)[size_t(i)]->seite->pageNumber(); };
  for (const auto& [datei, seiten] : dateien) {
    const auto weg = [&](int i) { return i - nummer(i); };
    if (std::ranges::all_of(seiten, [&](int i) { return weg(i) == weg(seiten.front()); })) continue;
    std::set<long long> versatz;  // what all of them say beyond their number there
    const size_t proben = std::min(PROBEN, seiten.size());
    for (size_t k = 0; k < proben; ++k) {
      const int i = seiten[k * (seiten.size() - 1) / std::max<size_t>(1, proben - 1)];
      std::set<long long> hier;
      for (const long long zahl : co_await kopfzahlen(b, (*stand)[size_t(i)], i + 1))
        if (k == 0 || versatz.contains(zahl - nummer(i))) hier.insert(zahl - nummer(i));
      versatz = std::move(hier);
      if (versatz.empty()) break;
    }
    if (!versatz.empty()) co_return true;
  }
  co_return false;
}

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
  co_return VeralteteZahlen{.seitenzahlen = co_await seitenzahlenVeraltet(b),
                            .verzeichnis = co_await verzeichnisVeraltet(b)};
}

}  // namespace ostrel
