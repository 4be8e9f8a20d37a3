/*
 * Searches the page texts of a document in one coroutine and gathers the hits page by page.
 * Matching runs in the background; the lists are changed only after the coroutine has resumed,
 * mostly through `dazu`, which keeps them in page order. Each start or reset raises `_lauf`, and a
 * run that finds another number after a wait ends without touching anything. A hit in several
 * pieces puts its first piece into `_treffer` and each further one into `_geteilte`.
 */
#include "betrachter/textsuche.h"

#include <algorithm>

#include "betrachter/bildlager.h"
#include "betrachter/kern.h"
#include "engine/zellentext.h"
#include "grund/seitenwechsel.h"
#include "grund/text.h"

namespace ostrel {

void TextSuche::starten(std::string text, Suchart art, bool zumErsten) {
  Suchbegriff begriff(zuUtf16(text), art);
  if (begriff.leer()) return zuruecksetzen();
  // This raises `_lauf`, so it has to come before the number is handed to the new run below.
  leeren();
  _begriff = text;
  _laeuft = _steuerung.bereit();
  // The qualified name is needed, since the method of the same name hides the free function.
  // `shared_from_this` throws unless a shared_ptr already holds this object.
  if (_laeuft)
    ostrel::starten(suchen(std::move(begriff), AndereSchreibweisen(zuUtf16(text)), zumErsten, _lauf),
                    shared_from_this());
}

void TextSuche::zuruecksetzen() {
  // Counted now, because `leeren` empties the list.
  const bool viele = _treffer.size() > 1000;  // they hold the texts of their pages
  leeren();
  if (viele) speicherZurueckgeben();
}

void TextSuche::leeren() {
  // A search that is still waiting sees the new number when it resumes and gives up.
  ++_lauf;
  _treffer.clear();
  _geteilte.clear();
  _liegende.clear();
  _ungelesene.clear();
  _textarme.clear();
  _andereAkzente.clear();
  _aktuell.reset();
  _laeuft = false;
  geaendert();
}

void TextSuche::geaendert() {
  _steuerung.neuMalen();
  _melder.melden();
}

// The block goes in as a whole behind hits of equal or smaller page and start, so it must be
// sorted and begin on a single page. The current hit keeps its meaning: if it is number 4 and two
// new ones go in at 2, it becomes number 6.
void TextSuche::dazu(std::vector<PdfPageTextRange> neue, bool& zumErsten) {
  if (neue.empty()) return;
  const auto ort = [](const PdfPageTextRange& t) { return std::pair(t.pageText->pageNumber, t.start); };
  const auto davor = std::ranges::upper_bound(_treffer, ort(neue.front()), {}, ort);
  const int erster = int(davor - _treffer.begin());
  if (_aktuell && erster <= *_aktuell) *_aktuell += int(neue.size());
  _treffer.insert(davor, neue.begin(), neue.end());
  // The caller's flag is cleared here, so a search jumps once, to its first find.
  if (std::exchange(zumErsten, false)) {
    gehZu(erster);
  } else if (Schleife::instanz().jetzt() - _gemeldet > 100) {
    // Listeners are told at intervals rather than for each page; what is held back here is covered
    // by the notice at the end of `suchen`.
    _gemeldet = Schleife::instanz().jetzt();
    geaendert();
  }
}

std::shared_ptr<const PdfPageText> TextSuche::liegend(int seite, const std::string& text, const PdfRechteck& ort) {
  const auto aus = std::make_shared<PdfPageText>();
  aus->pageNumber = seite + 1;
  aus->fullText = zuUtf16(text);
  // There is no place for single characters, so each gets the whole rectangle and any hit is shown
  // as all of it.
  aus->charRects.assign(aus->fullText.size(), ort);
  aus->tinte = aus->charRects;
  aus->fragments = {{0, int(aus->fullText.size()), ort, PdfTextDirection::ltr}};
  return aus;
}

std::vector<PdfPageTextRange> TextSuche::aufliegende(int seite, const Suchbegriff& begriff) {
  std::vector<PdfPageTextRange> aus;
  if (!darauf || begriff.art().zumErsetzen) return aus;
  for (const Seitentext& text : darauf(seite))
    for (const auto& [von, bis] : begriff.in(text->fullText)) {
      aus.push_back({text, von, bis});
      // `liegtDarauf` recognises such hits by this very pointer, so the text object must be the
      // one in the hit.
      _liegende.insert(text);
    }
  return aus;
}

// From the current page to the end, then what lies before it, so that the first hit is a near one.
Aufgabe<> TextSuche::suchen(Suchbegriff begriff, AndereSchreibweisen andere, bool zumErsten, int lauf) {
  struct Funde {
    Stellenliste stellen{};
    std::vector<Zellentreffer> zellen{};
    std::optional<Seitenwechsel> davor{}, danach{};
    std::vector<Zellenwechsel> zellenDavor{}, zellenDanach{};
    std::u16string spalten{};
    bool andereAkzente = false;
  };
  const auto kern = _steuerung.kern();
  const int anzahl = int(kern->seiten.size()), anfang = kern->aktuelleSeite().value_or(0);
  _gemeldet = Schleife::instanz().jetzt();
  Seitentext erste, vorige;
  std::u16string ersteSpalten, vorigeSpalten;
  const Suchbegriff gelesen = begriff.wennErkannt();
  for (int n = 0; n < anzahl; ++n) {
    // With 5 pages and page 3 current, the order is 3, 4, 0, 1, 2.
    const int index = (anfang + n) % anzahl;
    for (int k = n; k < std::min(n + 3, anzahl); ++k) kern->textVorlesen((anfang + k) % anzahl);
    const auto seite = co_await kern->text(index, BackgroundWorkerPriority::low);
    if (lauf != _lauf) co_return;
    if (seite && seite->ungelesen) _ungelesene.insert(index);
    const Seitentext hier = seite && !seite->text->fullText.empty() ? seite->text : nullptr;
    constexpr size_t WENIG = 250;  // photos have captions
    if (!hier || hier->fullText.size() < WENIG) _textarme.insert(index);
    // `davor` is the page before in the document, so page 0 has none even after the wrap. The seam
    // in front of the starting page has to wait: starting at 3 of 5, pages 2 and 3 are joined when
    // 2 is searched last, with `erste` kept for that.
    const Seitentext davor = index > 0 ? vorige : nullptr, danach = index + 1 == anfang ? erste : nullptr;
    vorige = hier;
    if (n == 0) erste = hier;
    dazu(aufliegende(index, begriff), zumErsten);
    if (!hier) continue;
    Funde funde;
    try {
      // The references lead into this coroutine's frame, which waits here until the task is done.
      funde = co_await imHintergrund([&, hier, davor, danach] {
        const auto finden = [&](std::u16string_view text) { return (hier->erkannt ? gelesen : begriff).in(text); };
        Funde aus{finden(hier->fullText)};
        const std::u16string& spalten = aus.spalten = mitSpalten(*hier);
        if (aus.stellen.empty()) aus.andereAkzente = andersGeschrieben(*hier, spalten, andere);
        if (davor) aus.davor = ueberSeiten(davor->fullText, hier->fullText, finden, endeUeberFussnoten(*davor));
        if (danach) aus.danach = ueberSeiten(hier->fullText, danach->fullText, finden, endeUeberFussnoten(*hier));
        if (begriff.art().zumErsetzen) {  // texts are replaced one by one: "12" beside "185,00" is no part of it
          stellenDazu(aus.stellen, finden(spalten));
          return aus;
        }
        aus.zellen = inZellen(*hier, spalten, finden);
        // A plain hit inside the first part of a cell hit would list the same place twice: 40 to
        // 43 goes when that part also covers 40 to 43.
        std::erase_if(aus.stellen, [&](const auto& s) {  // the first part of a number that goes on in its cell
          return std::ranges::any_of(aus.zellen, [&](const Zellentreffer& z) {
            return int(z.teile[0].von) <= s.first && s.second <= int(z.teile[0].bis);
          });
        });
        // Cells are tried across the seam only where the running text had no hit over it.
        if (davor && !aus.davor) aus.zellenDavor = zellenUeberSeiten(*davor, vorigeSpalten, *hier, spalten, finden);
        if (danach && !aus.danach) aus.zellenDanach = zellenUeberSeiten(*hier, spalten, *danach, ersteSpalten, finden);
        return aus;
      });
    } catch (const MusterFehler&) {  // too costly here: the other pages may still have hits
    }
    if (lauf != _lauf) co_return;
    // To be copied before the next line moves it away; the seam handled last needs it again.
    if (n == 0) ersteSpalten = funde.spalten;
    vorigeSpalten = std::move(funde.spalten);
    if (funde.andereAkzente) _andereAkzente.insert(index);
    const auto geteilt = [&](const Seitentext& a, const Seitentext& b, const std::optional<Seitenwechsel>& w) {
      if (!w) return;
      const PdfPageTextRange teil{a, int(w->erste.von), int(w->erste.bis)};
      _geteilte.insert({b->pageNumber - 1, {teil, {b, int(w->zweite.von), int(w->zweite.bis)}, w->text}});
      dazu({teil}, zumErsten);
    };
    // One hit for each find, however many parts it has: two parts on `a` and one on `b` give one
    // entry in `_treffer` and two in `_geteilte`.
    const auto zellen = [&](const Seitentext& a, const Seitentext& b, const std::vector<Zellenwechsel>& wechsel) {
      for (const Zellenwechsel& w : wechsel) {
        const PdfPageTextRange teil{a, int(w.erste[0].von), int(w.erste[0].bis)};
        const auto rest = [&](const Seitentext& seite, const TextStelle& s) {
          _geteilte.insert({seite->pageNumber - 1, {teil, {seite, int(s.von), int(s.bis)}, w.text}});
        };
        for (size_t i = 1; i < w.erste.size(); ++i) rest(a, w.erste[i]);
        for (const TextStelle& s : w.zweite) rest(b, s);
        dazu({teil}, zumErsten);
      }
    };
    // Hits that begin on the page before come first, so that the jump to the first find takes the
    // earlier place.
    geteilt(davor, hier, funde.davor);
    zellen(davor, hier, funde.zellenDavor);
    std::vector<PdfPageTextRange> neue;
    for (const auto& [von, bis] : funde.stellen) neue.push_back({hier, von, bis});
    for (const Zellentreffer& z : funde.zellen) {
      const auto teil = [&](const TextStelle& s) { return PdfPageTextRange{hier, int(s.von), int(s.bis)}; };
      neue.push_back(teil(z.teile[0]));
      for (size_t i = 1; i < z.teile.size(); ++i)
        _geteilte.insert({index, {teil(z.teile[0]), teil(z.teile[i]), z.text}});
    }
    // Cell hits were appended behind the plain ones, but `dazu` needs them in order.
    std::ranges::sort(neue, {}, &PdfPageTextRange::start);
    dazu(std::move(neue), zumErsten);
    geteilt(hier, danach, funde.danach);
    zellen(hier, danach, funde.zellenDanach);
  }
  // Must be false before the notice: `abwarten` wakes up by it and looks at this again.
  _laeuft = false;
  geaendert();
  if (anzahl > 500) speicherZurueckgeben();
}

Aufgabe<> TextSuche::abwarten() {
  while (_laeuft) {
    const Signal<int> weiter;
    const Abo abo = hoeren([weiter] { weiter.setzen(0); });
    co_await weiter;
  }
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
  // Page numbers in the hits count from 1: for page 2 these are the first hits numbered 3 or more
  // and 4 or more. Both are equal when the page has none.
  return {ab(seite + 1), ab(seite + 2)};
}

}  // namespace ostrel
