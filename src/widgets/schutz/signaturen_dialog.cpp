/*
 * Shows what was found for the signatures of a document in a dialog, one entry for each finding in
 * the order given. An entry pairs a symbol, which grades the result, with lines of text that
 * explain it; both are drawn from the same finding, so a new kind of result has to be added in
 * both places. Nothing is checked or changed here: the result is handed in complete, and closing
 * the dialog returns nothing to the caller.
 */
#include "widgets/schutz/signaturen_dialog.h"

#include <ctime>

#include "data/pdf_roh/datei/pdf_datum.h"
#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

std::string ortsZeit(Zeitpunkt zeit) {  // "05.01.2030 14:03:09"
  const std::time_t sekunden = std::chrono::system_clock::to_time_t(zeit);
  std::tm t{};
  localtime_r(&sekunden, &t);
  char text[64];
  std::strftime(text, sizeof text, "%d.%m.%Y %H:%M:%S", &t);
  return text;
}

// A timestamp wins over the time written in the signature. Empty if there is neither a timestamp
// nor a readable date, and the comparison with the end of the certificate is then skipped.
std::optional<Zeitpunkt> signiertAm(const SignaturBefund& b) {
  if (b.pruefung.zeitstempel) return b.pruefung.zeitstempel;
  const auto sekunden = pdfDatumLesen(b.signatur.zeit);
  return sekunden ? zeitpunktAus(*sekunden) : std::nullopt;
}

// A date that cannot be read is shown as it stands in the file, not dropped.
std::string signierZeit(const std::string& geschrieben) {
  const auto sekunden = pdfDatumLesen(geschrieben);
  const auto zeit = sekunden ? zeitpunktAus(*sekunden) : std::nullopt;
  return zeit ? ortsZeit(*zeit) : geschrieben;
}

std::string angaben(const SignaturBefund& b) {
  const GefundeneSignatur& s = b.signatur;
  std::vector<std::string> zeilen;
  if (!b.pruefung.pruefbar) {
    zeilen.push_back(tr("Nicht prüfbar: {0}", {b.pruefung.fehler}));
  } else if (!b.pruefung.gueltig) {
    zeilen.push_back(tr("UNGÜLTIG: {0}", {b.pruefung.fehler}));
  } else {
    zeilen.push_back(tr("Signatur gültig{0}", {b.pruefung.pades ? " (PAdES)" : ""}));
    zeilen.push_back(tr("Zertifikat von {0}, Vertrauen auf diesem Gerät nicht geprüft", {b.pruefung.aussteller}));
  }
  // Compares with the time of signing, not with today: a certificate that has run out since then
  // is not mentioned.
  if (const auto bis = b.pruefung.zertifikatBis, am = signiertAm(b); bis && am && *bis < *am)
    zeilen.push_back(tr("Das Zertifikat war beim Signieren schon abgelaufen (am {0})", {datumText(*bis)}));
  if (b.pruefung.zeitstempel) zeilen.push_back(tr("Zeitstempel: {0}", {ortsZeit(*b.pruefung.zeitstempel)}));
  // At most one of these lines appears, and changed page content comes before the other two.
  if (s.inhaltAnders)
    zeilen.push_back(tr("Nach dem Signieren wurde der Inhalt der Seiten geändert"));
  else if (s.nurSigniert)
    zeilen.push_back(tr("Danach kamen nur weitere Signaturen hinzu"));
  else if (!s.bisZumEnde)
    zeilen.push_back(tr("Nach dem Signieren wurde das Dokument geändert"));
  // Goes onto the line added last, so it has to stay right behind the chain above. There is a line
  // in any case, as every branch at the top adds one.
  if (!s.neueWerte.empty()) zeilen.back() += ": " + verbunden(s.neueWerte, ", ");
  if (!s.grund.empty()) zeilen.push_back(tr("Grund: {0}", {s.grund}));
  if (!s.zeit.empty()) zeilen.push_back(tr("Zeit: {0}", {signierZeit(s.zeit)}));
  return verbunden(zeilen, "\n");
}

// Valid speaks of what was signed. What somebody added later is no forgery, but worth a look.
Knoten zeichen(const SignaturBefund& b) {
  const bool offen = !b.pruefung.pruefbar;
  // A signature that cannot be checked is no error by itself, but changed page content is one in
  // either case.
  if ((!b.pruefung.gueltig && !offen) || b.signatur.inhaltAnders) return Symbol("schild_x", 32).klasse("fehler");
  const bool ganz = b.signatur.bisZumEnde || b.signatur.nurSigniert;
  return Symbol(ganz && !offen ? "siegel_haken" : "warnung", 32).klasse("warnung");
}

Knoten eintrag(const SignaturBefund& b) {
  // The name in the signature itself is used if the check brought none.
  const std::string& name = b.pruefung.name.empty() ? b.signatur.name : b.pruefung.name;
  return Zeile({zeichen(b).oben(), Spalte({Text(name, {.umbruch = true}).klasse("fett"),
                                           Text(angaben(b), {.umbruch = true, .auswaehlbar = true})},
                                          2)
                                       .dehnen()},
               12);
}

}  // namespace

Aufgabe<> signaturenZeigen(std::vector<SignaturBefund> befunde) {
  co_await dialogZeigen<bool>([befunde](Ausgang<> aus) {
    Kinder k;
    if (befunde.empty()) k.dazu(Text(tr("Das Dokument enthält keine digitalen Signaturen."), {.umbruch = true}));
    for (size_t i = 0; i < befunde.size(); ++i) k.dazu(eintrag(befunde[i]).als("signatur_" + std::to_string(i)));
    return DialogRahmen(
        {.titel = tr("Signaturen"),
         .inhalt = Spalte(std::move(k), 16),
         .knoepfe = {Knopf({.text = tr("OK"), .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt}).als("ok")},
         .breite = 520});
  });
}

}  // namespace ostrel
