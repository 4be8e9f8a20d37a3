/*
 * Puts a handler into fehlendeSchrift that turns the charset of a font query into the name of a
 * script and shows one message for it. Charsets outside the table stay silent. The names already
 * said live in the handler itself, so another call of fehlendeSchriftenZeigen starts with none.
 */
#include "betrachter/fehlende_schriften.h"

#include <map>
#include <set>

#include "engine/schriften.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

std::string zeichenArt(int charset) {  // empty for those that PDFium's own fonts have
  const std::map<int, std::string> arten{
      {128, tr("japanische Zeichen")},          {129, tr("koreanische Zeichen")},
      {134, tr("chinesische Zeichen")},         {136, tr("chinesische Zeichen")},
      {161, tr("griechische Buchstaben")},      {162, tr("türkische Buchstaben")},
      {163, tr("vietnamesische Buchstaben")},   {177, tr("hebräische Buchstaben")},
      {178, tr("arabische Buchstaben")},        {186, tr("baltische Buchstaben")},
      {204, tr("kyrillische Buchstaben")},      {222, tr("thailändische Buchstaben")},
      {238, tr("mitteleuropäische Buchstaben")}};
  const auto art = arten.find(charset);
  return art == arten.end() ? "" : art->second;
}

}  // namespace

void fehlendeSchriftenZeigen() {
  fehlendeSchrift = [gesagt = std::set<std::string>()](const PdfFontQuery& anfrage) mutable {
    const std::string art = zeichenArt(anfrage.charset);
    // The set holds names, not charsets: 134 and 136 give the same text, so whichever comes second
    // is not announced again.
    if (art.empty() || !gesagt.insert(art).second) return;
    meldungZeigen(tr("Auf diesem Computer fehlt eine Schriftart für {0}: Dieser Text bleibt unsichtbar.", {art}),
                  {.ms = 8000});
  };
}

}  // namespace ostrel
