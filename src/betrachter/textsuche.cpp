#include "betrachter/textsuche.h"

#include <algorithm>

#include "betrachter/bildlager.h"
#include "betrachter/kern.h"
#include "grund/lesetext.h"
#include "grund/text.h"

namespace ostrel {
namespace {

template <class F>
Stellenliste inAllenLesarten(const std::u16string& seite, F finden) {
  Stellenliste aus;
  for (const Lesetext& l : lesarten(seite)) {
    Stellenliste hier;
    for (const auto& [von, bis] : finden(l.text)) hier.emplace_back(l.stelle[von], l.ende[bis - 1]);
    stellenDazu(aus, std::move(hier));
  }
  return aus;
}

Stellenliste genauSo(const std::u16string& seite, const std::u16string& wort) {
  return inAllenLesarten(seite, [&](const std::u16string& text) {
    std::vector<std::pair<size_t, size_t>> aus;
    for (size_t i = text.find(wort); i != std::u16string::npos; i = text.find(wort, i + wort.size()))
      aus.emplace_back(i, i + wort.size());
    return aus;
  });
}

Stellenliste mitMuster(const std::u16string& seite, const Muster& muster) {
  return inAllenLesarten(seite, [&](const std::u16string& text) {
    std::vector<std::pair<size_t, size_t>> aus;
    for (const auto& t : muster.alle(text))
      if (t.bis > t.von) aus.emplace_back(t.von, t.bis);
    return aus;
  });
}

}  // namespace

void TextSuche::starten(std::string text, bool grossKleinEgal, bool zumErsten) {
  const std::u16string wort = lesetext(zuUtf16(text)).text;
  if (wort.empty()) return zuruecksetzen();
  beginnen([wort, begriff = Suchbegriff(wort), grossKleinEgal](
               const std::u16string& seite) { return grossKleinEgal ? begriff.in(seite) : genauSo(seite, wort); },
           zumErsten);
}

void TextSuche::starten(std::shared_ptr<const Muster> muster, bool zumErsten) {
  beginnen([muster](const std::u16string& seite) { return mitMuster(seite, *muster); }, zumErsten);
}

void TextSuche::zuruecksetzen() {
  const bool viele = _treffer.size() > 1000;  // they hold the texts of their pages
  leeren();
  if (viele) speicherZurueckgeben();
}

void TextSuche::leeren() {
  ++_lauf;
  _treffer.clear();
  _aktuell.reset();
  _laeuft = false;
  geaendert();
}

void TextSuche::geaendert() {
  _steuerung.neuMalen();
  _melder.melden();
}

void TextSuche::beginnen(Finder finder, bool zumErsten) {
  leeren();
  _laeuft = _steuerung.bereit();
  if (_laeuft) ostrel::starten(suchen(std::move(finder), zumErsten, _lauf));
}

// From the current page to the end, then what lies before it, so that the first hit is a near one.
Aufgabe<> TextSuche::suchen(Finder finder, bool zumErsten, int lauf) {
  const auto kern = _steuerung.kern();
  const int anzahl = int(kern->seiten.size()), anfang = kern->aktuelleSeite().value_or(0);
  double gemeldet = Schleife::instanz().jetzt();
  for (int n = 0; n < anzahl; ++n) {
    const int index = (anfang + n) % anzahl;
    for (int k = n; k < std::min(n + 3, anzahl); ++k) kern->textVorlesen((anfang + k) % anzahl);
    const auto seite = co_await kern->text(index, BackgroundWorkerPriority::low);
    if (lauf != _lauf) co_return;
    if (!seite || seite->text->fullText.empty()) continue;
    Stellenliste stellen;
    try {
      stellen = co_await imHintergrund([finder, text = seite->text] { return finder(text->fullText); });
    } catch (const MusterFehler&) {  // too costly here: the other pages may still have hits
    }
    if (lauf != _lauf) co_return;
    if (stellen.empty()) continue;
    std::vector<PdfPageTextRange> neue;
    for (const auto& [von, bis] : stellen) neue.push_back({seite->text, von, bis});
    const auto davor = std::find_if(_treffer.begin(), _treffer.end(),
                                    [&](const auto& t) { return t.pageText->pageNumber > index + 1; });
    if (_aktuell && davor - _treffer.begin() <= *_aktuell) *_aktuell += int(neue.size());
    const int erster = int(davor - _treffer.begin());
    _treffer.insert(davor, neue.begin(), neue.end());
    if (std::exchange(zumErsten, false)) {
      gehZu(erster);
    } else if (Schleife::instanz().jetzt() - gemeldet > 100) {
      gemeldet = Schleife::instanz().jetzt();
      geaendert();
    }
  }
  _laeuft = false;
  geaendert();
  if (anzahl > 500) speicherZurueckgeben();
}

void TextSuche::gehZu(int treffer) {
  if (treffer < 0 || treffer >= int(_treffer.size())) return;
  _aktuell = treffer;
  const PdfPageTextRange& t = _treffer[treffer];
  _steuerung.gehZuRechteck(t.pageText->pageNumber - 1, t.bounds(), SeitenLage::standard);
  geaendert();
}

std::pair<int, int> TextSuche::auf(int seite) const {
  const auto ab = [&](int nummer) {
    return int(std::lower_bound(_treffer.begin(), _treffer.end(), nummer,
                                [](const auto& t, int n) { return t.pageText->pageNumber < n; }) -
               _treffer.begin());
  };
  return {ab(seite + 1), ab(seite + 2)};
}

}  // namespace ostrel
