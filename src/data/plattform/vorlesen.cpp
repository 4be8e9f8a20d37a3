/*
 * Splits page text into sentences with ICU and has them spoken one after another by a coroutine.
 * beginnen fills the queue and starts lesen, which speaks the piece at _stelle, moves on and asks
 * _mehr for more when the queue runs out. Changing the settings, jumping and resuming keep the
 * queue and start a new lesen, so the current sentence is heard again from its beginning.
 * Coroutines that wait compare the _generation they took with the current one before they go on,
 * since another operation may have run meanwhile.
 */
#include "data/plattform/vorlesen.h"

#include <unicode/brkiter.h>

#include <algorithm>

#include "grund/text.h"

namespace ostrel {

std::vector<LeseStueck> leseStuecke(int seite, const std::string& text, const std::string& sprache) {
  UErrorCode fehler = U_ZERO_ERROR;
  const std::unique_ptr<icu::BreakIterator> saetze(
      icu::BreakIterator::createSentenceInstance(icu::Locale(sprache.c_str()), fehler));
  std::vector<LeseStueck> aus;
  const auto dazu = [&](const std::string& satz) {
    // Text without words adds nothing, so each piece has something to speak.
    if (std::string s = verbunden(woerter(satz), " "); !s.empty()) aus.push_back({seite, std::move(s)});
  };
  if (U_FAILURE(fehler)) {
    dazu(text);
    return aus;
  }
  // Lines of a paragraph end in the middle of sentences, empty ones do not.
  const std::string eben = ersetzt(ersetzt(ersetzt(text, "\r", ""), "\n\n", "\u2029"), "\n", " ");
  // The replacements above depend on their order: without '\r' first, "\r\n\r\n" would not be seen
  // as an empty line, and single line ends may become spaces only after the double ones are gone.
  // ICU counts in UTF-16 units, so von and bis are positions in u, not in eben.
  const icu::UnicodeString u = icu::UnicodeString::fromUTF8(eben);
  saetze->setText(u);
  for (int32_t von = saetze->first(), bis = saetze->next(); bis != icu::BreakIterator::DONE;
       von = bis, bis = saetze->next()) {
    std::string satz;
    dazu(u.tempSubStringBetween(von, bis).toUTF8String(satz));
  }
  return aus;
}

std::optional<int> Vorlesen::seite() const {
  return _laeuft && _stelle < _stuecke.size() ? std::optional(_stuecke[_stelle].seite) : std::nullopt;
}

Aufgabe<> Vorlesen::beginnen(std::vector<LeseStueck> stuecke, std::string sprache,
                             std::function<Aufgabe<std::vector<LeseStueck>>()> mehr) {
  co_await stoppen();
  const int g = ++_generation;
  co_await _sprecher->einstellen(sprache, _lautstaerke, _tempo);  // tells whether there is a service at all
  if (g != _generation) co_return;                                // stopped, or begun anew, meanwhile
  // Stored only after the service has answered: if einstellen throws, stoppen has already ended
  // the old reading and nothing new is marked as running.
  _stuecke = std::move(stuecke);
  _sprache = std::move(sprache);
  _mehr = std::move(mehr);
  _stelle = 0;
  _laeuft = true;
  starten(lesen());
}

Aufgabe<> Vorlesen::lesen() {
  // Raised here as well, so that an older loop still waiting for the service gives up and only one
  // goes on.
  const int g = ++_generation;
  try {
    co_await _sprecher->einstellen(_sprache, _lautstaerke, _tempo);
    while (g == _generation) {
      if (_stelle >= _stuecke.size()) {
        std::vector<LeseStueck> neue;
        const auto mehr = _mehr;  // stopping lets go of it while it still reads
        if (mehr) neue = co_await mehr();
        if (g != _generation) co_return;
        // An empty answer ends the reading, so `mehr` has to pass over pages without text by
        // itself.
        if (neue.empty()) break;
        _stuecke.insert(_stuecke.end(), neue.begin(), neue.end());
      }
      if (beiSeite) beiSeite(_stuecke[_stelle].seite);
      melden();
      co_await _sprecher->sprechen(_stuecke[_stelle].text);
      // sprechen also returns when it was stopped. Without this check a pause would skip the
      // interrupted sentence.
      if (g != _generation) co_return;
      ++_stelle;
    }
  } catch (const std::exception&) {
    // The service has gone: reading is over.
  }
  // Reached at the end of the text and after an exception. A loop that has been replaced must not
  // clear the queue of its successor.
  if (g == _generation) ende();
}

void Vorlesen::ende() {
  _laeuft = _pausiert = false;
  _stuecke.clear();
  _mehr = nullptr;
  melden();
}

Aufgabe<> Vorlesen::einstellen(std::optional<double> tempo, std::optional<double> lautstaerke) {
  _tempo = std::clamp(tempo.value_or(_tempo), 0.5, 2.0);
  _lautstaerke = std::clamp(lautstaerke.value_or(_lautstaerke), 0.0, 1.0);
  melden();
  // While paused the values are only stored; lesen hands them to the service on resuming.
  if (!_laeuft || _pausiert) co_return;
  const int g = ++_generation;
  co_await _sprecher->stoppen();
  if (g == _generation) starten(lesen());
}

Aufgabe<> Vorlesen::springen(int schritte) {
  if (!_laeuft || _stuecke.empty()) co_return;
  const auto letztes = int(_stuecke.size()) - 1;
  // Jumps stay within the pieces loaded so far: with three of them, 5 steps from index 1 lead to
  // index 2.
  _stelle = size_t(std::clamp(int(_stelle) + schritte, 0, letztes));
  const int g = ++_generation;
  co_await _sprecher->stoppen();
  if (g != _generation) co_return;
  // A new loop reports the page itself; while paused there is none, so that is done below.
  if (!_pausiert) co_return starten(lesen());
  if (beiSeite) beiSeite(_stuecke[_stelle].seite);
  melden();
}

Aufgabe<> Vorlesen::pauseUmschalten() {
  if (!_laeuft) co_return;
  _pausiert = !_pausiert;
  if (_pausiert) ++_generation;
  melden();
  if (_pausiert) {
    co_await _sprecher->stoppen();
  } else {
    starten(lesen());
  }
}

Aufgabe<> Vorlesen::stoppen() {
  // Raised even when nothing runs, because a beginnen may still be waiting for the service and has
  // to give up then.
  ++_generation;
  if (!_laeuft) co_return;
  ende();
  try {
    co_await _sprecher->stoppen();
  } catch (const std::exception&) {  // then it is quiet anyway
  }
}

}  // namespace ostrel
