/*
 * Supplies five commands on the whole document and the dialogs that four of them open. befehle()
 * lists the commands, and each action starts one coroutine that collects its data, usually inside
 * e->ausfuehren(), and then waits for an answer. The dialogs work on their own copies and only
 * answer with a value; the coroutine decides what to do with it and writes changes through
 * e->aendern(). Since the user can go on working during a wait, the coroutines test e->gezeigt()
 * before they open a dialog after long work or act on its answer.
 */
#include "widgets/seiten/dokument_befehle.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "app/arbeitsbereich.h"
#include "app/datei_dialoge.h"
#include "data/bilder/png.h"
#include "data/dokument/barrierefreiheit.h"
#include "data/dokument/platzbedarf.h"
#include "data/export/seiten_texte.h"
#include "data/modell/text/text_zaehlen.h"
#include "engine/seiteneinheit.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/lesbar.h"
#include "ui/fragebogen.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/seiten/seiten_bild.h"

namespace ostrel {
namespace {

// Pairs the value kept in Seitenuebergang::stil with its label, in the order of the chips. "R"
// counts as no transition in both the dialog and the menu hint. The labels stay untranslated here
// and go through tr() when they are shown.
constexpr std::array<std::pair<std::string_view, std::string_view>, 7> SEITENUEBERGAENGE{
    {{"R", trSpaeter("Kein Übergang")},
     {"Fade", trSpaeter("Überblenden")},
     {"Dissolve", trSpaeter("Auflösen")},
     {"Push", trSpaeter("Schieben")},
     {"Wipe", trSpaeter("Wischen")},
     {"Split", trSpaeter("Teilen")},
     {"Box", trSpaeter("Rechteck")}}};

using Zeilen = std::vector<std::pair<std::string, std::string>>;

// "D:20240315103000+01'00'" is 15.03.2024 10:30.
std::string pdfDatum(const std::string& text) {
  // Only the year is required. What follows the minutes is not captured, so the time appears as
  // written in the file and is not converted to the local time zone.
  static const Muster DATUM("D:(\\d{4})(\\d{2})?(\\d{2})?(\\d{2})?(\\d{2})?");
  const auto t = DATUM.teile(text);
  // Text in another form is shown unchanged rather than dropped.
  if (t.empty()) return text;
  // Fills in for a group that is absent or empty: "D:2024" becomes 01.01.2024 without a time, and
  // "D:2024031510" becomes 15.03.2024 10:00.
  const auto oder = [&](size_t i, const char* sonst) { return i < t.size() && !t[i].empty() ? t[i] : sonst; };
  const std::string tag = oder(3, "01") + "." + oder(2, "01") + "." + t[1], stunde = oder(4, "");
  return stunde.empty() ? tag : tag + " " + stunde + ":" + oder(5, "00");
}

// ---------------------------------------------------------------- properties

struct Eigenschaften {
  // The values the dialog can change. The comparison lets eigenschaften() drop an answer that
  // equals the starting values.
  Metadaten metadaten;
  std::string sprache;
  bool operator==(const Eigenschaften&) const = default;
};
struct EigenschaftenFrage {
  Eigenschaften jetzt;  // what can be changed …
  Metadaten angaben;    // … and what the file says
  Zeilen zeilen;
};
// Edits four metadata fields and the language, and lists further facts below them as selectable
// text. Its answer is a complete new Eigenschaften, not a list of differences.
class EigenschaftenDialog : public Fragebogen<EigenschaftenFrage, Eigenschaften> {
  // The first part is the key in both metadaten and angaben, and also ends the key of the input
  // field. _texte is matched by index, so its size has to follow this table.
  static constexpr std::array<std::pair<const char*, std::string_view>, 4> FELDER{
      {{"Title", trSpaeter("Titel")},
       {"Author", trSpaeter("Autor")},
       {"Subject", trSpaeter("Betreff")},
       {"Keywords", trSpaeter("Stichwörter")}}};
  std::array<TextSteuerung, 4> _texte;
  TextSteuerung _sprache;

  // Gives an empty string for a key the file does not have, so start() can fill the fields without
  // checking.
  std::string wert(const char* name) const {
    const auto ort = frage().angaben.find(name);
    return ort == frage().angaben.end() ? "" : ort->second;
  }

  void start() override {
    for (size_t i = 0; i < FELDER.size(); ++i) _texte[i].setzen(wert(FELDER[i].first));
    _sprache.setzen(frage().jetzt.sprache);
  }

  // What the file says stays as it is, as long as nobody changes it; nothing for what is no language.
  std::optional<std::string> sprache() const {
    const std::string text = getrimmt(_sprache.text());
    // Text that was there from the start skips sprachkennung(), so an odd language in the file
    // does not stop the user from confirming other fields. Empty text is a valid answer too: no
    // language.
    return text.empty() || text == frage().jetzt.sprache ? text : sprachkennung(text);
  }

  // Starts from a copy of the present metadata, so entries without a field in this dialog survive.
  void fertig() {
    Eigenschaften neu{frage().jetzt.metadaten, sprache().value_or("")};
    for (size_t i = 0; i < FELDER.size(); ++i) neu.metadaten[FELDER[i].first] = getrimmt(_texte[i].text());
    // A cleared field removes its entry altogether. A field that was missing and stays blank
    // therefore leaves no empty entry behind that would make the answer differ from the start.
    std::erase_if(neu.metadaten, [](const auto& e) { return e.second.empty(); });
    antworten(std::move(neu));
  }

  Knoten bauen() override {
    Kinder inhalt;
    for (size_t i = 0; i < FELDER.size(); ++i)
      inhalt.dazu(feld(std::string("eigenschaft_") + FELDER[i].first, tr(FELDER[i].second), _texte[i]));
    // One result drives both the message at the language field and the confirm button, so the two
    // agree.
    const bool bekannt = sprache().has_value();
    inhalt.dazu(feld("eigenschaft_Lang", tr("Dokumentsprache"), _sprache, {}, {},
                     bekannt ? "" : tr("Unbekannte Sprache. Gemeint ist ein Kürzel wie de-DE")));
    inhalt.dazu(Trenner());
    // Works on a copy, so building the dialog again does not append the rows below a second time.
    Zeilen zeilen = frage().zeilen;
    // Adds a row only for keys the file has. Keys ending in "Date" pass through pdfDatum(), the
    // others are shown as they are.
    for (const auto& [name, text] :
         std::array<std::pair<const char*, std::string_view>, 4>{{{"Creator", trSpaeter("Erstellt mit")},
                                                                  {"Producer", trSpaeter("PDF-Erzeuger")},
                                                                  {"CreationDate", trSpaeter("Erstellt am")},
                                                                  {"ModDate", trSpaeter("Geändert am")}}})
      if (frage().angaben.contains(name))
        zeilen.emplace_back(tr(text), std::string_view(name).ends_with("Date") ? pdfDatum(wert(name)) : wert(name));
    inhalt.dazu(Spalte(jedes(zeilen,
                             [](const auto& z) {
                               return Zeile(
                                   {Text(z.first, {.umbruch = true}).klasse("klein blass").groesse(120, -1).oben(),
                                    Text(z.second, {.umbruch = true, .auswaehlbar = true}).dehnen()},
                                   8);
                             }),
                       4)
                    .als("eigenschaften_zeilen"));
    return DialogRahmen(
        {.titel = tr("Dokumenteigenschaften"),
         .inhalt = Spalte(std::move(inhalt), 10),
         .knoepfe = {abbrechen(), bestaetigen("eigenschaften_ok", tr("Übernehmen"), [this] { fertig(); }, bekannt)},
         .breite = 520});
  }
};

// ---------------------------------------------------------------- transitions

class UebergangDialog : public Fragebogen<Seitenuebergang, Seitenuebergang> {
  // Working copy that the chips and the slider change through neuBauen(), so the selection and the
  // duration rows are rebuilt with it. It leaves the dialog only on OK.
  Seitenuebergang _u;
  void start() override { _u = frage(); }

  Knoten bauen() override {
    std::vector<ChipArt> chips;
    // An empty stil matches no entry, so no chip is selected until the user picks one.
    for (const auto& [stil, name] : SEITENUEBERGAENGE)
      chips.push_back({.text = tr(name),
                       .gewaehlt = _u.stil == stil,
                       .bei = [this, s = std::string(stil)] { neuBauen([&] { _u.stil = s; }); },
                       .schluessel = "uebergang_" + std::string(stil)});
    const bool ohne = _u.stil.empty() || _u.stil == "R";  // empty: pages differ, and nothing was chosen for all of them
    // One decimal is enough for steps of 0.2. The point is turned into a comma, so 1.2 is shown as
    // 1,2.
    std::string dauer = festText(_u.dauer, 1);
    std::ranges::replace(dauer, '.', ',');
    return DialogRahmen(
        {.titel = tr("Seitenübergänge"),
         .inhalt =
             Spalte({erklaerung(tr("Gilt für alle Seiten in der Präsentation (Vollbild).")), Chips(std::move(chips)),
                     ohne ? Knoten() : Text(tr("Dauer: {0} s", {dauer})).als("uebergang_dauer_text"),
                     ohne ? Knoten()
                          : Schieber({.wert = _u.dauer,
                                      .min = 0.2,
                                      .max = 3,
                                      .schritt = 0.2,
                                      .bei = [this](double neu) { neuBauen([&] { _u.dauer = neu; }); }})
                                .als("uebergang_dauer")},
                    12),
         .knoepfe = {abbrechen(), bestaetigen("uebergang_ok", tr("OK"), [this] { antworten(_u); })},
         .breite = 440,
         .symbol = "uebergaenge"});
  }
};

// ---------------------------------------------------------------- size by content

class PlatzbedarfDialog : public Fragebogen<Platzbedarf, bool> {  // true: make it smaller
  // Needs two passes, because each row shows its share of a sum that is known only after the
  // first.
  Knoten bauen() override {
    int64_t ganz = 0;
    for (const auto& [name, bytes] : frage()) ganz += bytes;
    Kinder zeilen;
    for (const auto& [name, bytes] : frage()) {
      // Kinds of content that take no space get no row.
      if (bytes == 0) continue;
      // Converts before dividing, since whole numbers would give 0 for nearly every share: 300 of
      // 1200 bytes is 0.25. The lower bound of 1 keeps the divisor from being zero.
      const double anteil = double(bytes) / double(std::max<int64_t>(ganz, 1));
      zeilen.dazu(Spalte(
          {Zeile({Text(tr(name)).dehnen(), Text(groesseText(bytes) + "  ·  " + prozentText(anteil)).klasse("blass")}),
           Fortschritt(anteil)},
          4));
    }
    zeilen.dazu(klein(tr("Große Bilder lassen sich mit „Dateigröße verkleinern“ herunterrechnen.")));
    return DialogRahmen(
        {.titel = tr("Platzbedarf: {0}", {groesseText(ganz)}),
         .inhalt = Spalte(std::move(zeilen), 10),
         .knoepfe = {Knopf({.text = tr("Schließen"), .bei = [this] { antworten(false); }}).als("schliessen"),
                     bestaetigen("platz_verkleinern", tr("Dateigröße verkleinern …"), [this] { antworten(true); })},
         .breite = 460,
         .symbol = "platzbedarf"});
  }
};

// ---------------------------------------------------------------- words

struct WoerterFrage {
  // The order of the members matters: bauen() unpacks them by position and woerterZaehlen() fills
  // them by position. nummer counts from 1.
  TextZaehlung dokument, seite;
  int nummer = 1, seiten = 1;
};
class WoerterDialog : public Fragebogen<WoerterFrage, bool> {
  // Builds the heading as well as the number rows. Each row is laid out on its own, so the fixed
  // width of 130 is what keeps the two right-hand columns in line.
  static Knoten zeile(std::string name, std::string seite, std::string dokument) {
    const auto zahl = [](std::string text) {
      return Text(std::move(text), {.umbruch = true, .ausrichtung = 1}).groesse(130, -1);
    };
    return Zeile({Text(std::move(name), {.umbruch = true}).dehnen(), zahl(std::move(seite)), zahl(std::move(dokument))},
                 12);
  }

  Knoten bauen() override {
    const auto& [dokument, seite, nummer, seiten] = frage();
    Kinder zeilen{
        zeile("", tr("Seite {0}", {std::to_string(nummer)}), tr("Dokument ({0} Seiten)", {std::to_string(seiten)}))
            .klasse("klein blass")};
    // Each label comes with a pointer to the member it counts, so one row reads the same count
    // from the page and from the document.
    for (const auto& [name, wert] : std::array<std::pair<std::string_view, int TextZaehlung::*>, 4>{
             {{trSpaeter("Wörter"), &TextZaehlung::woerter},
              {trSpaeter("Zeichen mit Leerzeichen"), &TextZaehlung::zeichen},
              {trSpaeter("Zeichen ohne Leerzeichen"), &TextZaehlung::ohneLeerraum},
              {trSpaeter("Zeilen##Text"), &TextZaehlung::zeilen}}})
      zeilen.dazu(zeile(tr(name), std::to_string(seite.*wert), std::to_string(dokument.*wert)));
    return DialogRahmen(
        {.titel = tr("Wörter zählen"),
         .inhalt = Spalte(
             {Spalte(std::move(zeilen), 8).als("woerter_tabelle"),
              dokument.woerter > 0 ? Knoten()
                                   : klein(tr("Kein Text gefunden. Bei Scans erst die Texterkennung laufen lassen."))},
             12),
         .knoepfe = {bestaetigen("schliessen", tr("Schließen"), [this] { antworten(true); })},
         .breite = 520,
         .symbol = "woerter"});
  }
};

}  // namespace

// Shows the properties and applies what was changed. The size comes from the bytes made for the
// document's present state, not from the file on disk, hence the work before the dialog opens.
Aufgabe<> DokumentBefehle::eigenschaften() {
  PdfBearbeitung& b = *e->bearbeitung;
  size_t bytes = 0;
  const bool gut =
      co_await e->ausfuehren([&]() -> Aufgabe<> { bytes = (co_await b.fuerAnzeige(b.stand())).size(); }, true);
  if (!gut || !e->gezeigt()) co_return;
  // The page size is taken from the first page alone, which the row says too. The document must
  // have at least one page here.
  const PdfPagePtr erste = e->eintrag(0)->seite;
  const double einheit = punkteJeEinheit(erste);
  const std::string schutz =
      b.schutz() ? tr("Kennwort, AES-256{0}", {b.schutz()->eigner ? tr(", mit Berechtigungen") : ""}) : tr("keiner");
  // Serves twice: as the starting values of the dialog and as the yardstick for whether anything
  // changed.
  const Eigenschaften vorher{b.metadaten, b.lesehilfe().sprache};
  const auto neu = co_await ausfuellen<EigenschaftenDialog>(
      {vorher,
       b.angaben(),
       {{tr("Datei"), b.pfad.value_or(b.name)},
        {tr("Seiten"), std::to_string(b.seitenzahl())},
        {tr("Seitengröße"),
         tr("{0} × {1} mm (Seite 1)", {mmText(erste->width() * einheit), mmText(erste->height() * einheit)})},
        {tr("Größe ca."), groesseText(int64_t(bytes))},
        {tr("Schutz"), schutz}}});
  if (!neu || !e->gezeigt() || *neu == vorher) co_return;
  // Asked only now, so the properties can still be read in a document that may not be changed.
  if (!e->darfAendern()) co_return;
  // Metadata and language are set inside one call, so they count as one change.
  e->aendern([&] {
    b.metadaten = neu->metadaten;
    b.lesehilfeSetzen(neu->sprache, {});
  });
}

Aufgabe<> DokumentBefehle::uebergaenge() {
  // Asked before the dialog, unlike in eigenschaften(), because this dialog is of use only for
  // changing.
  if (!e->darfAendern()) co_return;
  // Without a stored transition the dialog starts at "R" with a duration of 1. Confirming that
  // untouched equals vorher, so nothing is written.
  const Seitenuebergang vorher = e->bearbeitung->seitenuebergang().value_or(Seitenuebergang{"R", 1});
  const auto neu = co_await ausfuellen<UebergangDialog>(vorher);
  if (!neu || !e->gezeigt() || *neu == vorher) co_return;
  e->aendern([&] { e->bearbeitung->seitenuebergangSetzen(*neu); });
  Arbeitsbereich::instanz().geaendert();
}

// Measures the bytes that speichern() returns for the open document. They are moved into the
// background work, as nothing here needs them afterwards.
Aufgabe<> DokumentBefehle::platzbedarf() {
  Platzbedarf bedarf;
  const bool gut = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        Bytes pdf = co_await e->bearbeitung->speichern();
        bedarf = co_await platzbedarfImHintergrund(std::move(pdf));
      },
      true);
  if (!gut || !e->gezeigt()) co_return;
  // The answer is optional: cancelling gives no value and closing gives false, so only an explicit
  // true starts the command "optimieren".
  if (co_await ausfuellen<PlatzbedarfDialog>(bedarf) == true && e->gezeigt()) e->befehlen("optimieren");
}

// Lets the user drag out an area, draws it and saves it as PNG. Cancelling the drag or being
// refused the export ends it without a message from here.
Aufgabe<> DokumentBefehle::schnappschuss() {
  const auto platz =
      co_await platzAufziehen(e, tr("Bereich für den Schnappschuss aufziehen oder die Seite antippen (Esc bricht ab)"));
  if (!platz || !co_await darfExportieren(e, true, false)) co_return;
  // The area carries the page's kennung, not its index, because pages can move or vanish during
  // the waits above. The page is looked up again and the command stops if it is gone.
  const auto hier = e->seiteMit(platz->kennung);
  if (!hier) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
  // Two flags tell the outcomes apart: not drawn gives an error message, saved gives a
  // confirmation, and drawn but not saved gives no message here.
  bool gespeichert = false, gezeichnet = false;
  co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        const PdfRechteck& r = platz->rahmen;
        // A tap or a very thin rectangle means the whole page. A drag of 200 by 3 is below 4 in
        // one direction and so counts as a tap.
        const bool ganz = platz->tipp || r.breite() < 4 || r.hoehe() < 4;
        auto bild = co_await seitenBild(e, *hier, {.bereich = ganz ? std::nullopt : std::optional(r)});
        if (!bild) co_return;
        gezeichnet = true;
        // Encoding runs in the background and owns the picture by then, so bild must not be used
        // after this.
        Bytes png = co_await imHintergrund([bild = std::move(*bild)] { return pngSchreiben(bild); });
        const std::string name = ohnePdf(dateinameMitZusatz(e->bearbeitung->name, tr("Ausschnitt")));
        gespeichert = co_await bytesSpeichern(std::move(png), name + ".png", e->bearbeitung);
      },
      true);
  if (gespeichert)
    e->meldung(tr("Schnappschuss gespeichert"));
  else if (!gezeichnet)
    e->meldung(tr("Bereich ließ sich nicht darstellen"));
}

Aufgabe<> DokumentBefehle::woerterZaehlen() {
  TextZaehlung dokument, seite;
  // Noted before counting starts, so the page number in the dialog and the counts beside it belong
  // to the same page even if the user scrolls meanwhile.
  const int hier = e->seitenIndex();
  int seiten = 0;
  const bool gut = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        for (const TextZaehlung& z : co_await seitenZaehlen(co_await fuerTextExport(e->bearbeitung))) {
          dokument.woerter += z.woerter, dokument.zeichen += z.zeichen;
          dokument.ohneLeerraum += z.ohneLeerraum, dokument.zeilen += z.zeilen;
          // Compares the index before raising it, so with hier = 2 the third result is kept. After
          // the loop seiten is the number of pages.
          if (seiten++ == hier) seite = z;
        }
      },
      true);
  if (gut && e->gezeigt()) co_await ausfuellen<WoerterDialog>({dokument, seite, hier + 1, seiten});
}

// The entries capture this, so they must not be used after this object is gone. Titles are
// translated later by whoever shows them, while hints are worked out when asked for.
std::vector<Befehl> DokumentBefehle::befehle() {
  return {{.id = "woerter",
           .symbol = "woerter",
           .titel = trSpaeter("Wörter zählen …"),
           .aktion = [this] { return woerterZaehlen(); },
           .hinweis = [] { return tr("Wörter, Zeichen, Zeilen"); }},
          {.id = "eigenschaften",
           .symbol = "dokument_info",
           .titel = trSpaeter("Dokumenteigenschaften …"),
           .aktion = [this] { return eigenschaften(); }},
          {.id = "platzbedarf",
           .symbol = "platzbedarf",
           .titel = trSpaeter("Platzbedarf …"),
           .aktion = [this] { return platzbedarf(); },
           .hinweis = [] { return tr("Was die Datei groß macht"); }},
          {.id = "schnappschuss",
           .symbol = "schnappschuss",
           .titel = trSpaeter("Schnappschuss …"),
           .aktion = [this] { return schnappschuss(); },
           .hinweis = [] { return tr("Bereich als Bild speichern"); }},
          {.id = "uebergaenge",
           .symbol = "uebergaenge",
           .titel = trSpaeter("Seitenübergänge …"),
           .aktion = [this] { return uebergaenge(); },
           .hinweis = [this]() -> std::string {
             const auto& u = e->bearbeitung->seitenuebergang();
             if (!u || u->stil == "R") return "";
             // Shows the label of the present transition. A stil missing from the table, such as
             // the empty one for pages that differ, gives an empty hint.
             const auto ort = std::ranges::find(SEITENUEBERGAENGE, u->stil, [](const auto& x) { return x.first; });
             return ort == SEITENUEBERGAENGE.end() ? "" : tr(ort->second);
           }}};
}

}  // namespace ostrel
