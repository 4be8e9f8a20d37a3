/*
 * Reads typed page selections into spans, and spans into page indices from 0, keeping the typed
 * order and repeats. Separators and dashes are unified first, then each piece is split, parsed and
 * checked. The first bad piece ends the reading with an exception, so no partial result comes
 * back.
 */
#include "data/modell/seiten/druck_seiten.h"

#include <algorithm>
#include <string>

#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Digits alone; too many of them are a page that no document has.
std::optional<long long> nummer(std::string_view text) {
  if (text.empty() || text.find_first_not_of("0123456789") != std::string_view::npos) return std::nullopt;
  // Larger than any int, so a number too long to read fails the range check and is not reported as
  // a malformed piece.
  return ganzLesen(text).value_or(1LL << 62);
}

}  // namespace

std::vector<SeitenSpanne> seitenSpannenLesen(std::string_view text, int seitenzahl, std::string_view ungueltig,
                                             std::string_view ausserhalb) {
  std::vector<SeitenSpanne> aus;
  std::string angaben = ersetzt(text, ";", ",");
  for (const char* strich : {"–", "—", "‐", "‑", "−"}) angaben = ersetzt(angaben, strich, "-");
  for (const std::string& stueck : geteilt(angaben, ",")) {
    const std::string angabe = getrimmt(stueck);
    if (angabe.empty()) continue;
    const size_t strich = angabe.find('-');
    const auto von = nummer(getrimmt(angabe.substr(0, strich)));
    // A single page is a span with equal ends. Only the first hyphen splits: "1-2-3" leaves "2-3",
    // which `nummer` refuses.
    const auto bis = strich == std::string::npos ? von : nummer(getrimmt(angabe.substr(strich + 1)));
    if (!von || !bis) throw FormatFehler(tr(ungueltig, {angabe}));
    // Compared as long long before the casts below; whatever passes lies between 1 and
    // `seitenzahl` and fits an int.
    if (*von < 1 || *bis > seitenzahl || *bis < *von)
      throw FormatFehler(tr(ausserhalb, {std::to_string(seitenzahl), angabe}));
    aus.push_back({int(*von), int(*bis)});
  }
  // Reached by empty text and by separators alone, as empty pieces are skipped.
  if (aus.empty()) throw FormatFehler(tr("Keine Seiten angegeben"));
  return aus;
}

std::vector<int> druckSeitenLesen(std::string_view text, int seitenzahl) {
  std::vector<int> aus;
  for (const SeitenSpanne& s : seitenSpannenLesen(text, seitenzahl, trSpaeter("Ungültige Angabe: {0}"),
                                                  trSpaeter("Seiten gibt es nur von 1 bis {0}")))
    for (int i = s.von; i <= s.bis; ++i) aus.push_back(i - 1);
  return aus;
}

}  // namespace ostrel
