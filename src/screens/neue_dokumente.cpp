/*
 * Makes new documents out of blank pages, pictures or text and shows them as tabs that are not
 * saved yet. Each way first asks the user and then checks that the caller is still shown, since
 * the window may have changed during the wait. Only then does the work start inside
 * ladenUndZeigen, and its result passes through neu, which opens the finished bytes for editing.
 * The sources of text differ only up to a TextQuelle; from there on they share one path.
 */
#include "screens/neue_dokumente.h"

#include "data/bilder/bild_sicher.h"
#include "data/dokument/laden.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/protokoll.h"
#include "data/satz/satz.h"
#include "data/scan/neue_pdf.h"
#include "data/scan/text_umwandeln.h"
#include "grund/fehler.h"
#include "grund/jpeg_kopf.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "screens/neues_dokument_dialog.h"

namespace ostrel {
namespace {

Aufgabe<GeladenesDokument> neu(Bytes pdf, std::string name) {
  GeladenesDokument d{pdf, co_await PdfBearbeitung::oeffnen(pdf, std::move(name))};
  d.bearbeitung->alsGespeichertMerken(PdfBearbeitung::Speicherstand{});  // it is on no disk yet
  co_return d;
}

// Decides what bilderOeffnen does with a picture: ganz goes in silently, halb goes in and is named
// in a message, unlesbar is left out and named.
enum class Bildzustand { ganz, halb, unlesbar };

// Whole JPEG files go into the PDF as they are: decoding thirty photos only to look would take seconds.
Bildzustand zustandVon(const Bytes& bild) {
  const auto jpeg = jpegKopf(bild.text());
  // For a JPEG the header reader tells whether the file is whole. Other formats are decoded, but
  // only to a small size and with a limit on their points, so a huge picture cannot fill the
  // memory. A whole JPEG must also give its dimensions; whatever fails gets a second chance with
  // bildLesbar.
  const bool ganz = jpeg ? jpeg->ganz : bildSicherDekodieren(bild, {.laengste = 64, .punkte = 200'000'000}).has_value();
  if (jpeg && ganz ? satz::bildmasse(bild).has_value() : ganz) return Bildzustand::ganz;
  return satz::bildLesbar(bild) ? Bildzustand::halb : Bildzustand::unlesbar;
}

// The defaults suit a text file and the clipboard, which fill in only the text. RTF and web pages
// bring their own name and settle the question of Markdown.
struct TextQuelle {
  std::optional<std::string> text;
  std::string titel = tr("Text"), name = tr("Text.pdf");
  std::optional<bool> markdown;  // none: judged by the text
};

// The answer is one of the four keys below, and textAlsPdfOeffnen compares against the same words.
// A new row needs a branch there, or it ends with the message that no text was found.
Aufgabe<std::optional<std::string>> quelleWaehlen() {
  return dialogZeigen<std::string>([](Ausgang<std::string> aus) {
    const auto zeile = [&](const char* wert, const char* symbol, std::string text) {
      return Kachel({.titel = std::move(text), .symbol = symbol, .bei = [aus, wert] { aus(wert); }})
          .als("text_" + std::string(wert));
    };
    return DialogRahmen({.titel = tr("PDF aus Text"),
                         .inhalt = Spalte({zeile("datei", "dokument_text", tr("Textdatei oder Markdown wählen …")),
                                           zeile("zwischenablage", "einfuegen", tr("Text aus der Zwischenablage")),
                                           zeile("rtf", "textformat", tr("RTF-Datei wählen …")),
                                           zeile("webseite", "webseite", tr("Webseite (Adresse) …"))})});
  });
}

Aufgabe<std::optional<std::string>> adresseErfragen() {
  // The control is created outside the builder, so the field, the Enter key and the button share
  // one text even if the dialog is built again. The input is not checked here; ausWebseite does
  // that.
  const TextSteuerung text;
  return dialogZeigen<std::string>([text](Ausgang<std::string> aus) {
    return DialogRahmen(
        {.titel = tr("PDF aus Webseite"),
         .inhalt = Eingabe({.steuerung = text,
                            .platzhalter = "beispiel.de",
                            .hilfe = tr("Übernommen werden Text, Überschriften und Listen"),
                            .anfangsFokus = true,
                            .beiEnter = [aus](std::string t) { aus(std::move(t)); }})
                       .als("web_adresse"),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Laden"), .bei = [=] { aus(text.text()); }, .stil = KnopfStil::gefuellt})
                         .als("web_ok")}});
  });
}

// Nothing when it was cancelled, or the user has been told what is wrong.
Aufgabe<std::optional<TextQuelle>> ausRtf() {
  const auto rtf = co_await textWaehlen({"rtf"});
  if (!rtf) co_return std::nullopt;
  try {
    // Plain text is fixed here, so a line that begins with a # in the RTF does not turn into a
    // heading. Only a wrong format is caught; a file that cannot be read is reported by
    // textAlsPdfOeffnen.
    co_return TextQuelle{.text = co_await imHintergrund([rtf = *rtf] { return rtfZuText(rtf); }),
                         .name = tr("RTF.pdf"),
                         .markdown = false};
  } catch (const FormatFehler&) {
    meldungZeigen(tr("Die Datei ist kein RTF"));
  }
  co_return std::nullopt;
}

Aufgabe<std::optional<TextQuelle>> ausWebseite(Aufrufer wer) {
  const auto eingabe = co_await adresseErfragen();
  if (!eingabe || !wer->gezeigt()) co_return std::nullopt;
  const auto adresse = webAdresse(*eingabe);
  if (!adresse) {
    meldungZeigen(tr("Keine gültige Webadresse"));
    co_return std::nullopt;
  }
  // Loading and converting share one handler, so a failure of either is told here and the caller
  // gets nothing. A page without a title falls back to the general one, and the file is named
  // after the host.
  try {
    const std::string html = co_await webseiteLaden(adresse->adresse);
    const MarkdownText m = co_await imHintergrund([html] { return htmlZuMarkdown(html); });
    co_return TextQuelle{.text = m.text,
                         .titel = m.titel.empty() ? tr("Text") : m.titel,
                         .name = sichererDateiname(adresse->host + ".pdf"),
                         .markdown = true};
  } catch (const std::exception&) {
    meldungZeigen(tr("Webseite nicht geladen: {0}", {fehlerText()}));
  }
  co_return std::nullopt;
}

}  // namespace

Aufgabe<> leeresOeffnen(Aufrufer wer) {
  const auto wahl = co_await neuesDokumentDialog();
  if (!wahl || !wer->gezeigt()) co_return;
  co_await ladenUndZeigen(wer, [w = *wahl](Ladeanzeige) -> Aufgabe<GeladenesDokument> {
    co_return co_await neu(co_await leeresPdf(w.breite, w.hoehe, w.anzahl), tr("Neu.pdf"));
  });
}

Aufgabe<> bilderOeffnen(Aufrufer wer) {
  std::vector<DateiInhalt> bilder;
  try {
    bilder = co_await bildDateienWaehlen();
  } catch (const DateiFehler&) {
    meldungZeigen(fehlerText());
  }
  // A failed choice has left the list empty, so it ends here just like a cancelled one.
  if (bilder.empty() || !wer->gezeigt()) co_return;
  co_await ladenUndZeigen(wer, [bilder](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
    anzeige.zeigen(tr("Erstelle PDF aus {0} Bild(ern) …", {std::to_string(bilder.size())}));
    // One that cannot be read would keep all of them from becoming a document.
    std::vector<ScanBild> seiten;
    std::vector<std::string> ohne, halbe;
    for (const DateiInhalt& b : bilder) {
      // The pictures are judged one after the other in the background, which keeps the window
      // alive. A half readable one lands in two lists: from a whole, a half and an unreadable
      // picture come two pages and two sentences in the message.
      const Bildzustand zustand = co_await imHintergrund([daten = b.daten] { return zustandVon(daten); });
      if (zustand != Bildzustand::unlesbar) seiten.push_back({.daten = b.daten});
      if (zustand != Bildzustand::ganz) (zustand == Bildzustand::halb ? halbe : ohne).push_back(b.name);
    }
    // Without a single usable picture there is nothing to build, so the work ends with an error
    // instead of an empty document.
    if (seiten.empty()) throw FormatFehler(tr("Das Bild lässt sich nicht lesen"));
    GeladenesDokument aus = co_await neu(co_await bilderZuPdf(std::move(seiten)), tr("Bilder.pdf"));
    std::vector<std::string> saetze;
    if (!ohne.empty()) saetze.push_back(tr("Nicht lesbar und deshalb nicht im PDF: {0}", {verbunden(ohne, ", ")}));
    if (!halbe.empty()) saetze.push_back(tr("Nur zum Teil lesbar: {0}", {verbunden(halbe, ", ")}));
    if (!saetze.empty()) meldungZeigen(verbunden(saetze, "\n"), {.ms = 0, .fehler = true, .schliessbar = true});
    co_return aus;
  });
}

Aufgabe<> textAlsPdfOeffnen(Aufrufer wer) {
  const auto woher = co_await quelleWaehlen();
  if (!woher || !wer->gezeigt()) co_return;
  // Starts with the defaults, which the first two branches fill and the last two replace. An empty
  // q afterwards means cancelled or already told, so the function ends without a second message.
  std::optional<TextQuelle> q = TextQuelle{};
  try {
    if (woher == "datei") q->text = co_await textWaehlen({"txt", "md", "markdown", "csv", "log"});
    if (woher == "zwischenablage") q->text = co_await Ablagebrett::text();
    if (woher == "rtf") q = co_await ausRtf();
    if (woher == "webseite") q = co_await ausWebseite(wer);
  } catch (const DateiFehler&) {
    meldungZeigen(fehlerText());
    co_return;
  }
  if (!q || !wer->gezeigt()) co_return;
  if (!q->text || getrimmt(*q->text).empty()) co_return meldungZeigen(tr("Kein Text gefunden"));
  co_await ladenUndZeigen(wer, [q = *q](Ladeanzeige) -> Aufgabe<GeladenesDokument> {
    // A source that has settled the question of Markdown is followed; otherwise the look of the
    // text decides.
    co_return co_await neu(co_await textZuPdf(*q.text, q.markdown.value_or(siehtNachMarkdownAus(*q.text)), q.titel),
                           q.name);
  });
}

}  // namespace ostrel
