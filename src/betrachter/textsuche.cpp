#include "betrachter/textsuche.h"

#include <algorithm>

#include "betrachter/bildlager.h"
#include "betrachter/kern.h"
#include "grund/lesetext.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using Stellen = std::vector<std::pair<int, int>>;

template <class F>
Stellen inBeidenFassungen(const std::u16string& seite, F finden) {
  Stellen aus;
  for (const bool ohne : {false, true}) {
    const Lesetext l = lesetext(seite, ohne);
    if (ohne && l.text.size() == lesetext(seite, false).text.size()) break;  // nothing is hyphenated here
    for (const auto& [von, bis] : finden(l.text)) {
      const std::pair ort{l.stelle[von], l.stelle[bis - 1] + 1};
      const bool schon = std::any_of(aus.begin(), aus.end(),
                                     [&](const auto& a) { return a.first < ort.second && ort.first < a.second; });
      if (!schon) aus.push_back(ort);
    }
  }
  std::sort(aus.begin(), aus.end());
  return aus;
}

Stellen woertlich(const std::u16string& seite, std::u16string wort, bool grossKleinEgal) {
  if (grossKleinEgal) wort = kleinGleichLang(wort);
  return inBeidenFassungen(seite, [&](const std::u16string& text) {
    const std::u16string worin = grossKleinEgal ? kleinGleichLang(text) : text;
    std::vector<std::pair<size_t, size_t>> aus;
    for (size_t i = worin.find(wort); i != std::u16string::npos; i = worin.find(wort, i + wort.size()))
      aus.emplace_back(i, i + wort.size());
    return aus;
  });
}

Stellen mitMuster(const std::u16string& seite, const Muster& muster) {
  return inBeidenFassungen(seite, [&](const std::u16string& text) {
    std::vector<std::pair<size_t, size_t>> aus;
    for (const auto& t : muster.alle(text))
      if (t.bis > t.von) aus.emplace_back(t.von, t.bis);
    return aus;
  });
}

}  // namespace

void TextSuche::starten(std::string text, bool grossKleinEgal, bool zumErsten) {
  const std::u16string wort = lesetext(zuUtf16(text), false).text;
  if (wort.empty()) return zuruecksetzen();
  beginnen([wort, grossKleinEgal](const std::u16string& seite) { return woertlich(seite, wort, grossKleinEgal); },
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
    Stellen stellen;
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
