/*
 * Lets an address from a document through to the system in three steps: `mailOhneAnhang` strips
 * it, `adresseErlaubt` checks its scheme, and a dialog shows it before `adresseZeigen` opens it.
 * The stripping comes first, so the address in the question is exactly the one that is opened.
 */
#include "ui/link_oeffnen.h"

#include <glib.h>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "ui/rueckfragen.h"

namespace ostrel {

bool webAdresseErlaubt(std::string_view uri) {
  const std::string anfang = kleinAscii(uri.substr(0, 6));
  return anfang.starts_with("http:") || anfang == "https:";
}
bool adresseErlaubt(std::string_view uri) {
  return webAdresseErlaubt(uri) || kleinAscii(uri.substr(0, 7)) == "mailto:";
}

std::string mailOhneAnhang(const std::string& adresse) {
  const size_t frage = adresse.find('?');
  if (!kleinAscii(adresse.substr(0, 7)).starts_with("mailto:") || frage == std::string::npos) return adresse;
  // A separator written as "&amp;" splits fields as well.
  std::vector<std::string> felder = geteilt(ersetzt(adresse.substr(frage + 1), "&amp;", "&"), "&");
  std::erase_if(felder, [](const std::string& feld) {
    // The name is decoded before the comparison, so "%61ttach=x" counts as "attach". A name that
    // cannot be decoded is dropped too.
    char* klar = g_uri_unescape_string(feld.substr(0, feld.find('=')).c_str(), nullptr);
    const bool anhang = !klar || kleinAscii(klar).starts_with("attach");
    g_free(klar);
    return anhang;
  });
  // When no field is left, the question mark goes as well.
  return adresse.substr(0, frage) + (felder.empty() ? "" : "?" + verbunden(felder, "&"));
}

Aufgabe<> adresseZeigen(std::string uri) {
  if (!co_await adresseOeffnen(uri)) meldungZeigen(tr("Link ließ sich nicht öffnen"));
}

Aufgabe<> linkOeffnen(std::string uri, std::string titel) {
  uri = mailOhneAnhang(uri);
  if (!adresseErlaubt(uri)) co_return meldungZeigen(tr("Dieser Link wird aus Sicherheitsgründen nicht geöffnet"));
  const std::string wahl = co_await entscheiden({.titel = titel.empty() ? tr("Link öffnen?") : titel,
                                                 .text = uri,
                                                 .antworten = {{"link_oeffnen", tr("Öffnen"), KnopfStil::gefuellt}},
                                                 .auswaehlbar = true});
  if (!wahl.empty()) co_await adresseZeigen(uri);
}

}  // namespace ostrel
