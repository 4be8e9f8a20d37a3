/*
 * Commands here get their material from a dialog or a file choice and then, in most cases, arm a
 * tool through st(), so that the next tap on a page places it. Pictures, picture stamps and codes
 * all pass through bildBereit, which decodes the file before any tool is armed. Sounds and tables
 * go another way: a sound is put on the current page at once, and a table is written into the page
 * as fixed content once its place is drawn. Commands are coroutines and the editor may no longer
 * be shown after a wait, so gezeigt() is tested before work goes on.
 */
#include "widgets/einfuegen/einfuege_befehle.h"

#include <algorithm>

#include "app/datei_dialoge.h"
#include "data/bilder/bild_laden.h"
#include "data/bilder/unterschrift_bild.h"
#include "data/plattform/stempel_listen.h"
#include "l10n/sprache.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/einfuegen/einfuege_dialoge.h"
#include "widgets/einfuegen/stempel_dialog.h"
#include "widgets/einfuegen/ton_dialoge.h"
#include "widgets/einfuegen/unterschrift_dialoge.h"
#include "widgets/kern/handschrift.h"

namespace ostrel {
namespace {

// 50 << 20 is 52,428,800 bytes. The message in anhang() names the limit in words, so change both
// together.
constexpr size_t GROESSTER_ANHANG = 50 << 20;

std::string stempelHinweis() { return tr("Auf die Stelle tippen, an der der Stempel stehen soll"); }

// A stamp key without an entry in the settings gets Helvetica, so a stamp whose font was never set
// can still be armed.
TextSchrift stempelSchrift(const std::string& schluessel) {
  const auto& schriften = Einstellungen::instanz().stempelSchriften;
  const auto ort = schriften.find(schluessel);
  return ort == schriften.end() ? TextSchrift::helvetica : textSchriftAusName(ort->second);
}

}  // namespace

// The tools belong to AnmerkungsTeil, and the result is dereferenced without a test, so the editor
// must hold that part too.
AnmerkungsSteuerung& EinfuegeBefehle::st() const { return *e->gewiss<AnmerkungsTeil>()->steuerung; }

// Puts the signature dialog behind handschriftWaehlen, so that callers of that hook need not
// include the dialogs of this directory.
void EinfuegeBefehle::start() { handschriftWaehlen = unterschriftWaehlen; }

std::vector<Befehl> EinfuegeBefehle::befehle() {
  // Handed over as a function, so the right to comment is read when the command is asked, not when
  // the list is built.
  const auto darf = [this] { return e->bearbeitung->rechte().kommentieren; };
  const auto werkzeug = [&](const char* id, const char* symbol, std::string_view titel,
                            Aufgabe<> (EinfuegeBefehle::*f)()) {
    // The lambda keeps this and the method pointer, so the list must not be used after this object
    // is gone.
    return Befehl{.id = id,
                  .symbol = symbol,
                  .titel = titel,
                  .aktion = [this, f] { return (this->*f)(); },
                  .aktiv = darf,
                  .nurLesen = true};
  };
  const auto hier = [&](const char* id, const char* symbol, std::string_view titel,
                        Aufgabe<> (EinfuegeBefehle::*f)(int, PdfPunkt)) {
    // These commands have an empty aktion and work only through hier, which needs a page and a
    // point on it.
    return Befehl{
        .id = id, .symbol = symbol, .titel = titel, .aktion = {}, .hier = [this, f](int seite, double x, double y) {
          return (this->*f)(seite, {x, y});
        }};
  };
  using B = EinfuegeBefehle;
  // The code and the table must stay the first two entries: the lines after the list change them
  // by index.
  std::vector<Befehl> alle{
      werkzeug("code", "qr_code", trSpaeter("QR-Code oder Barcode einfügen …"), &B::code),
      werkzeug("tabelle", "tabelle", trSpaeter("Tabelle einfügen …"), &B::tabelle),
      werkzeug("unterschrift_einfuegen", "unterschrift", trSpaeter("Unterschrift einfügen"), &B::unterschrift),
      werkzeug("stempel_werkzeug", "stempel", trSpaeter("Stempel"), &B::stempelWerkzeug),
      werkzeug("stempel_palette", "stempelpalette", trSpaeter("Stempelpalette …"), &B::stempelPalette),
      werkzeug("bild_einfuegen", "bild", trSpaeter("Bild einfügen"), &B::bild),
      werkzeug("anhang_einfuegen", "anhang", trSpaeter("Dateianhang"), &B::anhang),
      werkzeug("ton_aufnehmen", "ton", trSpaeter("Ton aufnehmen"), &B::ton),
      hier("bild_hier", "bild", trSpaeter("Bild hinzufügen …"), &B::bildHier),
      hier("code_hier", "qr_code", trSpaeter("Barcode hinzufügen …"), &B::codeHier)};
  for (Befehl* b : {&alle[0], &alle[1]}) b->nurLesen = false;  // they lead to the pages by themselves
  alle[1].hinweis = [] { return tr("Fest in die Seite, auch aus Excel einfügen"); };
  return alle;
}

// ---------------------------------------------------------------- stamps

Aufgabe<> EinfuegeBefehle::stempelPalette() {
  const std::string autor = Einstellungen::instanz().autor;
  const auto bilder = co_await BildStempelSpeicher::laden();
  if (!e->gezeigt()) co_return;
  const auto wahl = co_await stempelDialog(autor, bilder);
  if (!e->gezeigt()) co_return;
  // Comes before the test of wahl, so the stamp sizes are loaded even when the palette was closed
  // without a choice.
  st().stempelGroessenLaden();
  if (!wahl) co_return;
  if (wahl->bild) {
    // On false the user has already been told, so the hint to tap must not follow.
    if (!co_await bildBereit(wahl->bild->png, bildStempelSchluessel(wahl->bild->name))) co_return;
  } else {
    // The dialog returns the finished text, not the key, so the key is taken from the head of the
    // recent list. If that head is a picture stamp, the key stays unset and the text is armed
    // without one.
    const StempelListe& zuletzt = Einstellungen::instanz().stempelZuletzt;
    std::optional<std::string> schluessel;
    if (!zuletzt.empty() && textStempelAus(zuletzt[0])) schluessel = zuletzt[0];
    st().stempelBereit(wahl->text.text, wahl->text.farbe, schluessel, stempelSchrift(schluessel.value_or("")));
  }
  e->meldung(stempelHinweis());
}

Aufgabe<> EinfuegeBefehle::stempelWerkzeug() {
  // A copy, because the loop suspends and the settings may change meanwhile, which would break
  // iteration over the list itself.
  const StempelListe zuletzt = Einstellungen::instanz().stempelZuletzt;
  // Tries the keys from the front until one can be armed. With a deleted picture stamp first and a
  // text stamp second, the first gives false and the second is armed; if none is left, the palette
  // opens.
  for (const std::string& schluessel : zuletzt) {
    const bool bereit = co_await stempelBereitlegen(schluessel);
    // False can also mean that the editor is no longer shown, so this is settled before the next
    // key is tried.
    if (!e->gezeigt()) co_return;
    if (bereit)
      co_return e->meldung(
          tr("Stempel bereit: Klicken setzt ihn, ein zweiter Klick auf das Werkzeug öffnet die Palette"));
  }
  co_await stempelPalette();
}

// Text stamps are armed without a wait, and their text is built anew from the current author and
// date setting. A picture stamp is looked up by the key made from its name; false means that it is
// gone, could not be read, or the editor is no longer shown.
Aufgabe<bool> EinfuegeBefehle::stempelBereitlegen(std::string schluessel) {
  st().stempelGroessenLaden();
  if (const auto s = textStempelAus(schluessel)) {
    const Einstellungen& ein = Einstellungen::instanz();
    st().stempelBereit(textStempelText(stempelWorte(schluessel), ein.autor, ein.stempelMitDatum), s->farbe, schluessel,
                       stempelSchrift(schluessel));
    co_return true;
  }
  const auto bilder = co_await BildStempelSpeicher::laden();
  const auto bild =
      std::ranges::find_if(bilder, [&](const BildStempel& b) { return bildStempelSchluessel(b.name) == schluessel; });
  if (bild == bilder.end() || !e->gezeigt()) co_return false;
  co_return co_await bildBereit(bild->png, schluessel);
}

// ---------------------------------------------------------------- pictures and codes

// False when it cannot be read, which the user has been told then: no tool waits for a tap.
Aufgabe<bool> EinfuegeBefehle::bildBereit(Bytes datei, std::optional<std::string> stempel) {
  std::shared_ptr<const BildDaten> bild;
  // The lambda refers to locals of this coroutine, which is sound only because the call is awaited
  // here, so the frame outlives it.
  const bool gut = co_await e->ausfuehren([&]() -> Aufgabe<> { bild = co_await bildLaden(datei); }, true);
  if (!gut || !e->gezeigt()) co_return false;
  // stempel holds the key of a picture stamp and is unset for plain pictures and codes.
  st().bildBereit(bild, stempel);
  co_return true;
}

Aufgabe<> EinfuegeBefehle::bild() {
  const auto datei = co_await gewaehlt(bildDateiWaehlen());
  // The order matters: a cancelled choice or a hidden editor ends the chain before anything is
  // decoded.
  if (datei && e->gezeigt() && co_await bildBereit(*datei))
    e->meldung(tr("Auf die Stelle tippen, an der das Bild stehen soll"));
}

Aufgabe<> EinfuegeBefehle::bildHier(int seite, PdfPunkt ort) {
  const auto datei = co_await gewaehlt(bildDateiWaehlen());
  // The place is known already, so the tool is armed as usual and the tap is then requested by
  // code. Placing thus takes the same path as a tap by the user.
  if (datei && e->gezeigt() && co_await bildBereit(*datei)) st().tippAnfordern(seite, ort);
}

// Nothing comes back when the dialog is cancelled, the editor is no longer shown or the data
// cannot be encoded, so callers need one test. Only the last case gives a message.
Aufgabe<std::optional<Bytes>> EinfuegeBefehle::codeErfragen() {
  const auto wahl = co_await codeDialog(e->bearbeitung->pfad.value_or(e->bearbeitung->name));
  if (!wahl || !e->gezeigt()) co_return std::nullopt;
  auto png = codeAlsPng(wahl->daten, wahl->art);
  if (!png) e->meldung(tr("Diese Daten lassen sich so nicht codieren (Code 128: nur Zeichen ohne Umlaute)"));
  co_return png;
}

Aufgabe<> EinfuegeBefehle::code() {
  const auto png = co_await codeErfragen();
  // The command can be started away from the pages, so leseansicht() must succeed before a tool
  // waits for a tap.
  if (png && co_await e->leseansicht() && co_await bildBereit(*png))
    e->meldung(tr("Auf die Stelle tippen, an der der Code stehen soll"));
}

Aufgabe<> EinfuegeBefehle::codeHier(int seite, PdfPunkt ort) {
  const auto png = co_await codeErfragen();
  if (png && co_await bildBereit(*png)) st().tippAnfordern(seite, ort);
}

// ---------------------------------------------------------------- signatures, sounds, files

Aufgabe<> EinfuegeBefehle::unterschrift() {
  const auto u = co_await unterschriftWaehlen();
  if (!u || !e->gezeigt()) co_return;
  // The picture is drawn in the background from a copy of u, so the work does not depend on this
  // frame.
  const auto bild = co_await imHintergrund([u] { return unterschriftBild(*u); });
  if (!e->gezeigt()) co_return;
  st().unterschriftBereit({.striche = u->striche, .verhaeltnis = u->verhaeltnis, .bild = bild});
  e->meldung(tr("Auf die Stelle tippen, an der die Unterschrift stehen soll"));
}

Aufgabe<> EinfuegeBefehle::ton() {
  const auto notiz = co_await tonAufnehmen();
  if (!notiz || !e->gezeigt()) co_return;
  const int seite = e->seitenIndex();
  const auto teil = e->teil<AnmerkungsTeil>();
  const Seitenmasse m = ungedrehteGroesse(*e->eintrag(seite)->seite);
  const int drehung = teil->ebene->textDrehung(seite);
  const PdfPunkt ecke = rahmenPunkt(PdfRechteck{0, 0, m.breite, m.hoehe}, drehung, 1, 0);  // top right, as it is shown
  const AnmerkungPtr neu =
      teil->ebene->hinzufuegen(seite, neueAnmerkung({.art = AnmerkungsArt::ton,
                                                     .punkte = {sichtPunkt(ecke, drehung, -40, 60)},
                                                     .farbe = 0xFF1565C0,
                                                     .breite = 2,
                                                     .text = notiz->text,
                                                     .datei = notiz->wav}));
  if (!neu) co_return;
  // The new note is selected in selection mode, so that it can be dragged at once, as the message
  // says.
  teil->steuerung->modusSetzen(Modus::auswahl);
  teil->steuerung->imWerkzeugAuswaehlen(AnmerkungAufSeite{neu, seite});
  e->meldung(tr("Ton-Kommentar eingefügt (oben rechts), zum Verschieben ziehen"));
}

Aufgabe<> EinfuegeBefehle::anhang() {
  std::optional<DateiInhalt> datei;
  if (!co_await e->ausfuehren([&]() -> Aufgabe<> { datei = co_await beliebigeDateiWaehlen(); }, true)) co_return;
  if (!datei || !e->gezeigt()) co_return;
  // A file of exactly the limit still passes.
  if (datei->daten.size() > GROESSTER_ANHANG) co_return e->meldung(tr("Die Datei ist zu groß (höchstens 50 MB)"));
  st().anhangBereit(datei->name, datei->daten);
  e->meldung(tr("Auf die Stelle tippen, an der der Anhang {0} stehen soll", {datei->name}));
}

// ---------------------------------------------------------------- tables

Aufgabe<> EinfuegeBefehle::tabelle() {
  constexpr double SPALTE = 70, ZEILE = 16;          // points, when the place was only tapped
  constexpr double MIN_BREITE = 20, MIN_HOEHE = 10;  // a smaller drag was a tap
  // A table becomes page content, not an annotation, so the right to change the document is asked
  // before the dialog costs any work.
  if (!e->darfAendern()) co_return;
  const auto vorlage = co_await tabellenDialog();
  if (!vorlage || !e->gezeigt()) co_return;
  const auto platz = co_await platzAufziehen(e, tr("Platz für die Tabelle aufziehen (Esc bricht ab)"));
  if (!platz || !e->gezeigt()) co_return;
  // The place names its page by an identifier, because an index could have shifted during the
  // wait. No index means that the page is gone.
  const auto hier = e->seiteMit(platz->kennung);
  if (!hier || !e->gewiss<AnmerkungsTeil>()->ebene->aenderbar()) co_return;
  const int seite = *hier;

  const int drehung = e->gewiss<AnmerkungsTeil>()->ebene->textDrehung(seite);
  const Seitenmasse m = ungedrehteGroesse(*e->eintrag(seite)->seite);
  PdfRechteck r = platz->rahmen;
  const bool quer = drehung % 2 != 0;  // as the page is shown
  // On a quarter turn width and height change places: a frame 12 wide and 60 high is shown 60 wide
  // and 12 high and counts as a drag, while unturned its width of 12 is below 20 and it counts as
  // a tap. The table then starts at the tap, or at the shown top left of the small drag; 4 rows by
  // 3 columns get 210 × 64 points.
  if (platz->tipp || (quer ? r.hoehe() : r.breite()) < MIN_BREITE || (quer ? r.breite() : r.hoehe()) < MIN_HOEHE)
    r = sichtRechteck(platz->tipp ? *platz->tipp : rahmenPunkt(r, drehung, 0, 0), drehung,
                      SPALTE * double(vorlage->spalten()), ZEILE * double(vorlage->zeilen.size()));
  const auto texte = tabelleAlsSeitenTexte(r, *vorlage, drehung, PdfRechteck{0, 0, m.breite, m.hoehe});
  // An empty result means that the table has no room on the page, and nothing has been changed
  // yet.
  if (texte.empty()) co_return e->meldung(tr("Die Tabelle passt nicht auf die Seite"), {.fehler = true});
  e->aendern([&] { e->bearbeitung->seitenTexteHinzufuegen(seite, texte); });
  e->meldung(tr("Tabelle mit {0} × {1} Zellen eingefügt",
                {std::to_string(vorlage->zeilen.size()), std::to_string(vorlage->spalten())}));
}

}  // namespace ostrel
