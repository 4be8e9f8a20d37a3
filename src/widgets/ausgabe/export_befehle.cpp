/*
 * Writes the open document out in other forms: office files, text, images, separate parts, a
 * flattened copy or mail attachments. The commands follow one path: permission and questions
 * first, then the work inside the editor's ausfuehren, then a message that joins the success with
 * what the reader should know about the result. start has to run before them, as it fetches the
 * part that is asked about leftover redacted words and enters this object in a list shared by all
 * documents, through which the mail with all PDFs finds the others.
 */
#include "widgets/ausgabe/export_befehle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "app/arbeitsbereich.h"
#include "app/datei_dialoge.h"
#include "data/dokument/verdecktes.h"
#include "data/dokument/verlorene_signaturen.h"
#include "data/export/dokument_teile.h"
#include "data/export/excel_export.h"
#include "data/export/mail_senden.h"
#include "data/export/powerpoint_export.h"
#include "data/export/seiten_texte.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "engine/dokument.h"
#include "engine/seiteneinheit.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/kern/geschwaerztes.h"
#include "widgets/kommentare/kommentar_dialoge.h"
#include "widgets/seiten/seiten_dialoge.h"

namespace ostrel {
namespace {

// Who has closed the clean-up after a redaction takes the copy for one without these words.
Aufgabe<std::string> geschwaerztesNochDa(std::shared_ptr<SpeicherBefehle> speicher) {
  // An empty string means there is nothing to tell, and callers drop it. Part and callback may
  // both be missing, so both are tested before the call.
  if (!speicher || !speicher->geschwaerztesHinweis) co_return "";
  co_return co_await speicher->geschwaerztesHinweis();
}

// No page shows them, and a file passes for its pages. What is attached to an invoice for machines says the same as it.
std::string anhaengeHinweis(const PdfBearbeitung& b) {
  std::vector<std::string> namen;
  // Attachments tied to a page are skipped, and so are names ending in .xml in either case: of
  // "daten.csv" and "Rechnung.XML" the first alone is named. The empty string means none are left.
  for (const AnhangPtr& a : b.anhaenge())
    if (!a->seite && !kleinAscii(a->name).ends_with(".xml")) namen.push_back(a->name);
  return namen.empty() ? "" : tr("Dateianhänge sind dabei: {0}", {aufgezaehlt(std::move(namen))});
}

// Of all open documents: what goes out together is looked at one by one.
std::vector<std::weak_ptr<ExportBefehle>>& aller() {
  // One list for the whole process. Weak pointers keep it from holding the parts of closed
  // documents alive; start clears out the expired ones.
  static std::vector<std::weak_ptr<ExportBefehle>> liste;
  return liste;
}
std::shared_ptr<ExportBefehle> zustaendig(const Tab& tab) {
  for (const auto& t : aller())
    if (const auto teil = t.lock(); teil && teil->fuer(*tab->bearbeitung)) return teil;
  return nullptr;
}

// What comes of a division by bookmarks. Parts go to different people, so what has none of its own is named.
std::string beschrieben(const std::vector<DokumentTeil>& teile, const PdfBearbeitung& b) {
  constexpr size_t GENANNT = 24;
  if (teile.empty()) return "";
  const std::vector<const PdfDocument*> dateien = herkunft(b);
  // Null is in the set from the start, so pages without a source file never count as the first of
  // a new one.
  std::set<const PdfDocument*> fruehere{nullptr};
  std::vector<std::string> spannen, mittendrin;
  for (const DokumentTeil& t : teile) {
    // Page indexes count from 0: front 4 and back 7 read "5-8", a single page reads "5". A part
    // must hold at least one page, since front and back of an empty list are undefined.
    const std::string erste = std::to_string(t.seiten.front() + 1), letzte = std::to_string(t.seiten.back() + 1);
    spannen.push_back(erste == letzte ? erste : erste + "-" + letzte);
    // The insertion has to come before the comparison with the part's first page, so that a file
    // beginning there is known as well. With one part over four pages from files A, A, B, B, page
    // 3 is named: B is new and does not begin the part. Had a part begun at page 3, nothing would
    // be named.
    for (const int i : t.seiten)
      if (fruehere.insert(dateien[size_t(i)]).second && i != t.seiten.front())
        mittendrin.push_back(std::to_string(i + 1));
  }
  // Long lists are cut to 24 entries plus an ellipsis, so 30 parts give 25 entries.
  for (auto* liste : {&spannen, &mittendrin})
    if (liste->size() > GENANNT) liste->resize(GENANNT), liste->push_back("…");
  std::string text = tr("Die Teile haben die Seiten {0}", {verbunden(spannen, ", ")});
  if (!mittendrin.empty())
    text +=
        ". " + tr("Was ohne Lesezeichen beginnt, kommt in den Teil davor: ab Seite {0}", {verbunden(mittendrin, ", ")});
  return text;
}

}  // namespace

void ExportBefehle::start() {
  _speicher = e->teil<SpeicherBefehle>();
  std::erase_if(aller(), [](const auto& t) { return t.expired(); });
  aller().push_back(std::static_pointer_cast<ExportBefehle>(shared_from_this()));
  // The initialiser of a static runs once per process: the clean-up of old mail copies starts with
  // the first document and not again with later ones.
  static const bool einmal = (starten(alteMailKopienEntfernen()), true);
  (void)einmal;
}

std::vector<Befehl> ExportBefehle::befehle() {
  // Makes the action for one format. art is copied, because the action runs after this function
  // has returned.
  const auto office = [this](Art art) { return [this, art] { return alsOffice(art); }; };
  return {
      {.id = "word",
       .symbol = "word",
       .titel = trSpaeter("Als Word exportieren (.docx) …"),
       .aktion = office(Art::word)},
      {.id = "excel",
       .symbol = "excel",
       .titel = trSpaeter("Als Excel exportieren (.xlsx) …"),
       .aktion = office(Art::excel),
       .hinweis = [] { return tr("Tabellen, Leistungsverzeichnisse"); }},
      {.id = "powerpoint",
       .symbol = "powerpoint",
       .titel = trSpaeter("Als PowerPoint exportieren (.pptx) …"),
       .aktion = office(Art::powerpoint),
       .hinweis = [] { return tr("Je Seite eine Folie"); }},
      {.id = "text_export",
       .symbol = "text_export",
       .titel = trSpaeter("Als Text exportieren …"),
       .aktion = [this] { return alsText(); }},
      {.id = "bilder",
       .symbol = "bild_export",
       .titel = trSpaeter("Als Bilder exportieren …"),
       .aktion = [this] { return alsBilder(); }},
      {.id = "teilen",
       .symbol = "dokument_teilen",
       .titel = trSpaeter("Dokument teilen …"),
       .aktion = [this] { return teilen(); }},
      {.id = "abflachen",
       .symbol = "ebenen_aus",
       .titel = trSpaeter("Kommentare abflachen …"),
       .aktion = [this] { return abflachen(); },
       .hinweis = [] { return tr("Kopie mit fest eingebrannten Kommentaren"); }},
      {.id = "mail", .symbol = "mail", .titel = trSpaeter("Per Mail senden …"), .aktion = [this] { return perMail(); }},
      {.id = "mail_alle",
       .symbol = "mail_alle",
       .titel = trSpaeter("Alle geöffneten PDFs per Mail senden …"),
       .aktion = [this] { return allePerMail(); },
       .hinweis =
           [] {
             return tr("{0} PDFs als Anhänge einer Mail", {std::to_string(Arbeitsbereich::instanz().dokumente.size())});
           },
       .sichtbar = [] { return Arbeitsbereich::instanz().dokumente.size() > 1; }}};
}

// ---------------------------------------------------------------- what they share

void ExportBefehle::gespeichert(const std::string& text, const std::vector<int>& ohneBild, const std::string& hinweis) {
  // Page numbers in ohneBild count from 1 already. A caveat makes a second sentence and with it an
  // error: {3, 7} without a hint gives the text, then "Nicht gezeichnet: Seite 3, 7", two
  // sentences, so fehler is true.
  std::vector<std::string> saetze{text}, nummern;
  if (!hinweis.empty()) saetze.push_back(hinweis);
  for (const int n : ohneBild) nummern.push_back(std::to_string(n));
  if (!nummern.empty()) saetze.push_back(tr("Nicht gezeichnet: Seite {0}", {verbunden(nummern, ", ")}));
  e->meldung(verbunden(saetze, ". "), {.fehler = saetze.size() > 1});
}

// ---------------------------------------------------------------- files

Aufgabe<> ExportBefehle::alsOffice(Art art) {
  if (!co_await darfExportieren(e, art == Art::powerpoint)) co_return;
  const std::optional<Sichtwahl> sicht = co_await sichtErfragen(e);
  if (!sicht) co_return;
  co_await e->ausfuehren(
      [=, this]() -> Aufgabe<> {
        const std::string name = e->basisName();
        std::string hinweis;
        // Slides are made from the pages as gezeigt returns them; Word and Excel take the bytes
        // from fuerTextExport, which may leave a remark in hinweis.
        const Bytes pdf = co_await (art == Art::powerpoint ? e->bearbeitung->gezeigt(*sicht)
                                                           : fuerTextExport(e->bearbeitung, &hinweis, *sicht));
        // Excel fills just the bytes. Its doubts are therefore joined to hinweis by hand, while
        // the other two bring theirs along in datei.zweifel, which is added at the end.
        OfficeDatei datei;
        if (art == Art::word) datei = co_await pdfAlsWord(pdf, name, e->schritte());
        if (art == Art::excel) {
          std::string zweifel;
          datei.daten = co_await pdfAlsExcel(pdf, e->schritte(), &zweifel);
          hinweis = verbundeneSaetze(verbundeneSaetze(hinweis, co_await gescanntesHinweis(pdf)), zweifel);
        }
        if (art == Art::powerpoint) datei = co_await pdfAlsPowerPoint(pdf, name, e->schritte());
        const char* endung = art == Art::word ? ".docx" : art == Art::excel ? ".xlsx" : ".pptx";
        if (!co_await bytesSpeichern(datei.daten, sichererDateiname(name) + endung, e->bearbeitung)) co_return;
        const std::string fertig = art == Art::excel        ? tr("Als Excel-Datei gespeichert")
                                   : art == Art::powerpoint ? tr("Als PowerPoint-Datei gespeichert")
                                   : datei.ohneFotos ? tr("Als Word-Datei gespeichert, ohne die Bilder neben dem Text")
                                                     : tr("Als Word-Datei gespeichert");
        gespeichert(fertig, datei.ohneBild, verbundeneSaetze(hinweis, datei.zweifel));
      },
      true);
}

Aufgabe<> ExportBefehle::alsText() {
  if (!co_await darfExportieren(e, false)) co_return;
  const std::optional<Sichtwahl> sicht = co_await sichtErfragen(e);
  if (!sicht) co_return;
  co_await e->ausfuehren(
      [this, sicht]() -> Aufgabe<> {
        std::string hinweis;
        const Bytes pdf = co_await fuerTextExport(e->bearbeitung, &hinweis, *sicht);
        std::string zweifel;
        std::vector<std::string> texte = co_await seitenTexte(pdf, &zweifel);
        hinweis = verbundeneSaetze(verbundeneSaetze(hinweis, co_await gescanntesHinweis(pdf)), zweifel);
        // Has to read texte before the count below moves it away.
        const std::string text =
            textZusammensetzen(texte, [](int seite) { return tr("--- Seite {0} ---", {std::to_string(seite)}); });
        // Counted page by page from the raw texts, in the background, so the "--- Seite 1 ---"
        // lines in the saved file do not add to the number of words.
        const int woerter = co_await imHintergrund([texte = std::move(texte)] {
          int n = 0;
          for (const std::string& seite : texte) n += textZaehlen(seite).woerter;
          return n;
        });
        if (co_await textSpeichern(text, sichererDateiname(e->basisName()) + ".txt", e->bearbeitung)) {
          gespeichert(tr("Text gespeichert ({0} Wörter)", {std::to_string(woerter)}), {}, hinweis);
        }
      },
      true);
}

// The place first: each page is written as soon as it is drawn.
Aufgabe<> ExportBefehle::alsBilder() {
  if (!co_await darfExportieren(e, true, false)) co_return;
  const std::optional<Sichtwahl> sicht = co_await sichtErfragen(e);
  if (!sicht) co_return;
  // A selection counts in the page mode alone; elsewhere it is taken as empty and the dialog
  // learns that nothing is marked.
  const SeitenWahl markiert = e->ansicht.modus == EditorModus::seiten ? e->gewaehlteSeiten() : SeitenWahl();
  const auto wahl = co_await bildExportDialog(!markiert.empty());
  if (!wahl || !e->gezeigt()) co_return;
  const BildFormat format = wahl->jpeg ? BildFormat::jpeg : BildFormat::png;
  BildAuftrag auftrag{.dpi = double(wahl->dpi), .format = format};
  if (wahl->seiten == "aktuell") {
    auftrag.seiten = {e->seitenIndex()};
  } else if (wahl->seiten == "markiert") {
    auftrag.seiten.assign(markiert.begin(), markiert.end());
  } else {
    for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) auftrag.seiten.push_back(i);
  }
  const std::string basis = sichererDateiname(e->basisName());
  const int seitenzahl = e->bearbeitung->seitenzahl();
  // One page is written to a file the user names, several go into a chosen folder under generated
  // names. ziel is thus a file path or a folder, and the writing below depends on eine to tell
  // which.
  const bool eine = auftrag.seiten.size() == 1;
  const auto& pfad = e->bearbeitung->pfad;
  const std::string hier = pfad ? DateiAktionen::ordnerVon(*pfad) : "";
  const auto ziel = eine ? co_await zielWaehlen({.titel = tr("Speichern"),
                                                 .ordner = hier,
                                                 .name = bildName(basis, auftrag.seiten[0], seitenzahl, format),
                                                 .endung = "." + endungVon(format)})
                         : co_await ordnerWaehlen({.titel = tr("Ordner für die Bilder wählen"), .ordner = hier});
  if (!ziel || !e->gezeigt()) co_return;
  co_await e->ausfuehren(
      [=, this]() -> Aufgabe<> {
        const std::shared_ptr<PdfDocument> dokument =
            co_await PdfDocument::openData(co_await e->bearbeitung->gezeigt(*sicht));
        // The freshly opened copy is given the unit scale of the document's own page before it is
        // drawn. Positions in both must match; at throws if the copy has fewer pages.
        for (const int i : auftrag.seiten)
          punkteJeEinheitMerken(dokument->pages().at(size_t(i)), punkteJeEinheit(e->eintrag(i)->seite));
        std::vector<int> ohneBild;
        std::vector<std::string> fertige;
        std::string hinweis;
        const auto ablegen = [&](SeitenBild bild) -> Aufgabe<> {
          // The first page drawn below the wished resolution is the one mentioned: with 300 dpi
          // asked and 200 reached for index 4, the message names page 5 with 200 dpi, and later
          // ones are passed over.
          if (hinweis.empty() && bild.dpi < std::lround(auftrag.dpi))
            hinweis = tr("Seite {0} ist sehr groß: Ihr Bild hat nur {1} dpi",
                         {std::to_string(bild.seite + 1), std::to_string(bild.dpi)});
          // No bytes mean the page was not drawn. It is listed, no file is written and the run
          // goes on.
          if (bild.daten.empty()) {
            ohneBild.push_back(bild.seite + 1);
          } else if (eine) {
            co_await dateiUeberschreiben(*ziel, bild.daten);
          } else {
            // The job copies what it needs, as it runs in the background. The returned path is
            // kept so that a cancelled run can remove its files.
            fertige.push_back(co_await imHintergrund(
                [=] { return neueDatei(*ziel, bildName(basis, bild.seite, seitenzahl, format), bild.daten, 0666); }));
          }
        };
        // Cancelling removes the files this run has put into the folder. Other exceptions keep
        // them, and the message is built from the finished and the wished number, such as 3 and
        // 10; with a single page there is no part to speak of and the original error goes on.
        try {
          co_await seitenZeichnen(dokument, auftrag, e->schritte(), ablegen);
        } catch (const Abgebrochen&) {
          for (const std::string& pfad : fertige) std::remove(pfad.c_str());
          throw;
        } catch (const std::exception&) {
          if (eine) throw;
          throw ZustandFehler(nurEinTeil(fertige.size(), auftrag.seiten.size()));
        }
        co_await dokument->dispose();
        gespeichert(tr("Gespeichert: {0}", {*ziel}), ohneBild, hinweis);
      },
      true);
}

Aufgabe<> ExportBefehle::teilen() {
  if (!e->bearbeitung->rechte().aendern) {
    co_return e->meldung(tr("Die Berechtigungen dieses PDFs erlauben kein Teilen"));
  }
  if (!co_await darfAusgeben(e, Ausgabeart::exportieren)) co_return;
  const std::vector<Lesezeichen> lesezeichen = co_await e->bearbeitung->lesezeichen();
  if (!e->gezeigt()) co_return;
  const auto wahl = co_await teilenDialog(
      beschrieben(teileNachLesezeichen(lesezeichen, e->bearbeitung->eintraege()), *e->bearbeitung),
      e->bearbeitung->seitenzahl());
  if (!wahl || !e->gezeigt()) co_return;
  std::vector<DokumentTeil> teile;
  try {
    if (wahl->art == "lesezeichen") {
      teile = teileNachLesezeichen(lesezeichen, e->bearbeitung->eintraege());
    } else if (wahl->art == "bereiche") {
      teile = teileNachBereichen(wahl->bereiche, e->bearbeitung->seitenzahl());
    } else {
      teile = teileNachSeiten(e->bearbeitung->seitenzahl(), wahl->jeTeil);
    }
  } catch (const FormatFehler& f) {
    co_return e->meldung(f.what(), {.fehler = true});
  }
  if (teile.empty()) co_return;
  co_await e->ausfuehren(
      [=, this]() -> Aufgabe<> {
        std::vector<DateiInhalt> dateien;
        std::vector<std::string> hinweise;
        const std::string basis = e->basisName();
        auto schritt = e->schritte(trSpaeter("Teil {0} von {1} …"));
        for (const DokumentTeil& teil : teile) {
          // Finished files plus one gives the running number. It goes into names made from
          // bookmarks: part 2 titled "Anlagen" of "Bericht" becomes "Bericht_2 Anlagen.pdf", so
          // equal titles still differ. The other divisions use the part's title alone,
          // "Bericht_4-6.pdf" for one titled "4-6".
          const std::string nummer = std::to_string(dateien.size() + 1);
          schritt(int(dateien.size()) + 1, int(teile.size()));
          const std::string name = wahl->art == "lesezeichen" ? tr("{0}_{1} {2}.pdf", {basis, nummer, teil.titel})
                                                              : basis + "_" + teil.titel + ".pdf";
          const Bytes pdf = co_await e->bearbeitung->extrahieren(SeitenWahl(teil.seiten.begin(), teil.seiten.end()),
                                                                 true, [&](std::string h) {
                                                                   // Several parts can raise the same remark; it is
                                                                   // told once.
                                                                   if (!std::ranges::count(hinweise, h))
                                                                     hinweise.push_back(std::move(h));
                                                                 });
          dateien.push_back({.daten = pdf, .name = sichererDateiname(name)});
        }
        schritt = nullptr;
        if (const auto ziel = co_await dateienSpeichern(std::move(dateien), e->bearbeitung)) {
          // As a set, so pages in overlapping parts count once: 1-3 and 2-4 make four pages for
          // the number of comments, not six.
          std::set<int> seiten;
          for (const DokumentTeil& teil : teile) seiten.insert(teil.seiten.begin(), teil.seiten.end());
          hinweise.insert(hinweise.begin(),
                          tr("Gespeichert: {0}", {*ziel}) + mitKommentaren(stummeZahl(*e->bearbeitung, {}, seiten)));
          for (std::string& satz :
               std::vector{co_await verloreneSignaturen(*e->bearbeitung), co_await ungesehenesHinweis(e->bearbeitung),
                           co_await geschwaerztesNochDa(_speicher)})
            if (!satz.empty()) hinweise.push_back(std::move(satz));
          e->meldung(verbunden(hinweise, "\n"), {.fehler = hinweise.size() > 1});
        }
      },
      true);
}

// A copy whose comments are part of its pages.
Aufgabe<> ExportBefehle::abflachen() {
  Einstellungen& einstellungen = Einstellungen::instanz();
  const std::optional<Json> gemerkt = jsonLesen(einstellungen.abflachen);
  constexpr std::array<std::string_view, 3> umgang{"abflachen", "belassen", "entfernen"};  // as in FlachUmgang
  // A remembered word becomes the enum value by its position, "belassen" giving 1, and is written
  // back by the same position below, so the order of umgang must not change by itself. Missing or
  // broken settings, a value that is no string or an unknown word leave the default in ziel.
  const auto lesen = [&](const char* name, FlachUmgang& ziel) {
    const Json* wert = gemerkt && gemerkt->is_object() ? jsonFeld(*gemerkt, name) : nullptr;
    const auto da = wert && wert->is_string() ? std::ranges::find(umgang, wert->get<std::string>()) : umgang.end();
    if (da != umgang.end()) ziel = FlachUmgang(da - umgang.begin());
  };
  FlachOptionen optionen;
  lesen("nichtDruckbare", optionen.nichtDruckbare);
  lesen("formularfelder", optionen.formularfelder);
  const auto wahl = co_await abflachenDialog(e->seitenIndex(), e->bearbeitung->seitenzahl(), optionen);
  if (!wahl || !e->gezeigt()) co_return;
  // Stored before the permission is asked, so the choice is remembered even if no copy comes of
  // it.
  einstellungen.abflachen = jsonText({{"nichtDruckbare", umgang.at(size_t(wahl->nichtDruckbare))},
                                      {"formularfelder", umgang.at(size_t(wahl->formularfelder))}});
  einstellungen.speichern();
  if (!co_await darfAusgeben(e, Ausgabeart::exportieren)) co_return;
  const std::optional<Sichtwahl> sicht = co_await sichtErfragen(e);
  if (!sicht) co_return;
  co_await e->ausfuehren(
      [this, wahl = *wahl, sicht]() -> Aufgabe<> {
        std::vector<std::string> hinweise;
        // The captured choice is const in this lambda, so the callback goes into a copy. It refers
        // to the local hinweise, which lives until the task ends.
        FlachOptionen optionen = wahl;
        optionen.hinweis = [&](std::string h) { hinweise.push_back(std::move(h)); };
        const Bytes pdf = co_await e->bearbeitung->speichernAbgeflacht(optionen, *sicht);
        for (std::string& satz :
             std::vector{co_await abgeschnittenesHinweis(e->bearbeitung), co_await geschwaerztesNochDa(_speicher)})
          if (!satz.empty()) hinweise.push_back(std::move(satz));
        if (std::string satz = anhaengeHinweis(*e->bearbeitung); !satz.empty()) hinweise.push_back(std::move(satz));
        const auto ziel =
            co_await pdfSpeichern(pdf, dateinameMitZusatz(e->bearbeitung->name, tr("abgeflacht")), e->bearbeitung);
        if (ziel) co_await flacheKopieMelden(e, *ziel, *sicht, wahl.seiten, std::move(hinweise));
      },
      true);
}

// ---------------------------------------------------------------- mail

Aufgabe<bool> ExportBefehle::darfSenden() {
  // The permission comes first, so a refusal spares the question about hidden comments. That one
  // is put when there is something to say; an empty sentence means yes at once.
  if (!co_await darfAusgeben(e, Ausgabeart::senden)) co_return false;
  const std::string satz = ausgeblendetesGehtMit(*e);
  co_return satz.empty() || co_await e->bestaetigen(satz, tr("Kommentare sind ausgeblendet"), tr("Trotzdem senden"));
}

Aufgabe<std::vector<std::string>> ExportBefehle::sendehinweise() {
  std::vector<std::string> saetze = co_await nochZuLesen(e->bearbeitung);
  saetze.push_back(anhaengeHinweis(*e->bearbeitung));
  saetze.push_back(co_await ueberschriebenesHinweis(e, e->bearbeitung->eintraege()));
  saetze.push_back(co_await geschwaerztesNochDa(_speicher));
  // Callers count the sentences to tell a plain success from one with remarks, so empty ones must
  // go.
  std::erase(saetze, "");
  co_return saetze;
}

Aufgabe<> ExportBefehle::perMail() {
  if (!co_await darfSenden() || e->beschaeftigt()) co_return;
  co_await e->ausfuehren(
      [this]() -> Aufgabe<> {
        const std::string name = e->basisName(), datei = sichererDateiname(name);
        const Bytes pdf = co_await e->bearbeitung->speichern();
        const MailErgebnis ergebnis = co_await pdfsPerMailSenden({{pdf, datei}}, name);
        if (ergebnis == MailErgebnis::abgebrochen) co_return e->meldung(tr("Mail abgebrochen"));
        std::vector<std::string> saetze = co_await sendehinweise();
        saetze.insert(saetze.begin(),
                      tr("Neue Mail mit {0} geöffnet, gesendet wird im Mailprogramm", {datei + ".pdf"}) +
                          mitKommentaren(stummeZahl(*e->bearbeitung)));
        e->meldung(verbunden(saetze, "\n"), {.fehler = saetze.size() > 1});
      },
      true);
}

Aufgabe<> ExportBefehle::allePerMail() {
  // A copy, since tabs may be opened or closed during the waits below; checks, attachments and
  // remarks then speak of the same documents.
  const std::vector<Tab> tabs = Arbeitsbereich::instanz().dokumente;
  if (tabs.empty()) co_return co_await perMail();
  co_await Arbeitsbereich::instanz().eingabenUebernehmen(tabs);
  std::vector<std::shared_ptr<ExportBefehle>> teile;
  for (const Tab& t : tabs) {
    const auto teil = zustaendig(t);
    // One refusal, or a document without a part of its own, calls off the whole mail; no
    // attachment has been made by then.
    if (!teil || !co_await teil->darfSenden()) co_return;
    teile.push_back(teil);
  }
  // The checks may have led to other documents, so this one is asked whether it is still shown,
  // then brought to the front and tested for other work.
  if (!e->gezeigt()) co_return;
  e->nachVorn();
  if (e->beschaeftigt()) co_return;
  co_await e->ausfuehren(
      [=, this]() -> Aufgabe<> {
        std::vector<MailAnhang> pdfs;
        int kommentare = 0;
        for (const Tab& t : tabs) {
          pdfs.push_back({co_await t->bearbeitung->speichern(), ohnePdf(t->bearbeitung->name)});
          kommentare += stummeZahl(*t->bearbeitung);
        }
        // Taken now, because the list is moved away in the next call.
        const std::string anzahl = std::to_string(pdfs.size());
        const MailErgebnis ergebnis = co_await pdfsPerMailSenden(std::move(pdfs), e->basisName());
        if (ergebnis == MailErgebnis::abgebrochen) co_return e->meldung(tr("Mail abgebrochen"));
        std::vector<std::string> saetze{
            tr("Neue Mail mit {0} PDF(s) geöffnet, gesendet wird im Mailprogramm", {anzahl}) +
            mitKommentaren(kommentare)};
        // With several documents a remark alone would not tell which one it is about, so each
        // carries the file name, as in "Plan.pdf: …".
        for (const auto& teil : teile)
          for (const std::string& satz : co_await teil->sendehinweise())
            saetze.push_back(teil->e->bearbeitung->name + ": " + satz);
        e->meldung(verbunden(saetze, "\n"), {.fehler = saetze.size() > 1});
      },
      true);
}

}  // namespace ostrel
