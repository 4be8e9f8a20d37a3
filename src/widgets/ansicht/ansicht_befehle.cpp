/*
 * Switches what the editor's view shows and offers those switches as commands for the surface to
 * list. The methods of the context change the view's state inside neu() and settle what depends on
 * it, such as the panels that exclude each other in a narrow window. befehle() builds the commands
 * with two helpers, one for plain on-off values and one for any other action, then goes over the
 * list once to add conditions and ticks by id. Zooming by steps, undo, redo and the settings are
 * appended after that pass, so what it sets does not reach them. The actions work on the live
 * context through references, so ticks and conditions show the state at the time they are asked
 * for.
 */
#include "widgets/ansicht/ansicht_befehle.h"

#include <utility>

#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/ansicht/einstellungen_dialog.h"
#include "widgets/kern/ausgabe.h"

namespace ostrel {

// ---------------------------------------------------------------- the context's switches

// In a narrow window the panels lie over the page, one at a time.
void EditorKontext::seitenleisteUmschalten() {
  neu([this] {
    // In the reading mode the first press leaves that mode and opens the panel, whatever was
    // chosen before. Otherwise the panel is turned to the opposite of what is shown now.
    ansicht.seitenleisteGewaehlt = std::exchange(ansicht.lesemodus, false) || !ansicht.seitenleiste();
    if (!ansicht.breit && ansicht.seitenleiste()) ansicht.eigenschaftenOffen = false;
  });
}

void EditorKontext::kommentarlisteUmschalten() {
  neu([this] {
    // Closes the panel only if the comments are what it shows; with another tab open the panel
    // stays and changes to the comments.
    const bool schon = ansicht.seitenleiste() && ansicht.leistenReiter == LeistenReiter::kommentare;
    ansicht.seitenleisteGewaehlt = !schon;
    if (!ansicht.breit && !schon) ansicht.eigenschaftenOffen = false;
    ansicht.leistenReiter = LeistenReiter::kommentare;
  });
}

void EditorKontext::ansichtDrehen(int viertel) {
  // The mask keeps the quarter turns between 0 and 3: 3 + 1 = 4 becomes 0. A turn to the left is
  // passed as 3, so from 1 it also comes to 0, without negative numbers.
  neu([&] { ansicht.drehung = (ansicht.drehung + viertel) & 3; });
  meldung(ansicht.drehung == 0
              ? tr("Ansicht wieder ungedreht")
              : tr("Ansicht um {0}° gedreht, das Dokument bleibt unverändert", {std::to_string(ansicht.drehung * 90)}));
}

void EditorKontext::kommentareSetzen(bool aus) {
  // The state is set before the parts are told, so a part that looks at it finds the new value.
  // They are told whether comments are shown, which is the reverse of what is stored.
  neu([&] { ansicht.kommentareAus = aus; });
  for (const auto& t : std::vector(_teile)) t->kommentareGezeigt(!aus);
}

// ---------------------------------------------------------------- as commands

namespace {

// Buttons and menus leave the focus in a text field. What is typed there was the last step: it goes first, and can come
// back.
Aufgabe<> zurueck(EditorPtr e) {
  if (meldungAusloesen(tr("Rückgängig"))) co_return;  // it tells of what was done last
  // Has to be finished before the undo below, or the typed text would not be the step that is
  // taken back.
  if (Tastatur::instanz().textfeldAktiv()) co_await eingabenUebernehmen(e);
  // The editor may have been closed during the wait; the pointer held by this task keeps the
  // object, but there is no longer anything to undo on screen.
  if (e->gezeigt()) e->rueckgaengig();
}

}  // namespace

std::vector<Befehl> AnsichtBefehle::befehle() {
  // The context owns this part: its commands never outlive it.
  EditorKontext& k = *e;
  EditorAnsicht& a = k.ansicht;
  const auto schalter = [&k](std::string id, std::string symbol, std::string_view titel, bool& wert,
                             std::string kuerzel = {}, std::string_view hinweis = {}) {
    Befehl b{.id = std::move(id), .symbol = std::move(symbol), .titel = titel, .kuerzel = std::move(kuerzel)};
    // The value is held by reference, so it must be a member that lives as long as the context and
    // not a local variable.
    b.aktion = [&k, &wert] { k.neu([&] { wert = !wert; }); };
    b.haken = [&wert] { return wert; };
    // Translated when the hint is asked for and not when the list is built. Only a view of the
    // text is kept, so it has to come from a literal or something else that lasts.
    if (!hinweis.empty()) b.hinweis = [hinweis] { return tr(hinweis); };
    b.auchBeschaeftigt = true;
    return b;
  };
  // Like the helper above, but with an action of its own and no tick; a command that needs one
  // gets it by its id further down.
  const auto gang = [](std::string id, std::string symbol, std::string_view titel, std::function<void()> f,
                       std::string kuerzel = {}, std::string_view hinweis = {}) {
    Befehl b{.id = std::move(id), .symbol = std::move(symbol), .titel = titel, .kuerzel = std::move(kuerzel)};
    b.aktion = std::move(f);
    if (!hinweis.empty()) b.hinweis = [hinweis] { return tr(hinweis); };
    b.auchBeschaeftigt = true;
    return b;
  };

  std::vector<Befehl> liste{
      gang(
          "ansicht_zurueck", "ansicht_zurueck", trSpaeter("Letzte Ansicht"), [&k] { k.ansichtVerlaufGehen(-1); },
          "Alt+Links"),
      gang(
          "ansicht_vor", "ansicht_vor", trSpaeter("Nächste Ansicht"), [&k] { k.ansichtVerlaufGehen(1); }, "Alt+Rechts"),
      gang("erste_seite", "erste_seite", trSpaeter("Erste Seite"), [&k] { k.zuSeite(0); }),
      gang("letzte_seite", "letzte_seite", trSpaeter("Letzte Seite"),
           [&k] { k.zuSeite(k.bearbeitung->seitenzahl() - 1); }),
      gang(
          "zoom_echt", "zoom_echt", trSpaeter("Tatsächliche Größe (100 %)"), [&k] { k.zoomAuf("echt"); }, "Strg+1"),
      gang(
          "zoom_breite", "zoom_breite", trSpaeter("Seitenbreite einpassen"), [&k] { k.zoomAuf("breite"); }, "Strg+2"),
      gang(
          "zoom_seite", "zoom_seite", trSpaeter("Ganze Seite"), [&k] { k.zoom(0); }, "Strg+0"),
      gang(
          "zoom_inhalt", "zoom_inhalt", trSpaeter("Sichtbaren Inhalt einpassen"), [&k] { k.zoomAuf("inhalt"); }, {},
          trSpaeter("Ohne weißen Rand")),
      {.id = "zoom_werkzeug",
       .symbol = "zoom_werkzeug",
       .titel = trSpaeter("Zoom-Werkzeug"),
       .aktion =
           [&k] {
             // The tool is switched through the annotation part's control and not by writing the
             // flag here. Without that part the command does nothing.
             if (const auto t = k.teil<AnmerkungsTeil>()) t->steuerung->zoomSetzen(!k.ansicht.zoomWerkzeug);
           },
       .hinweis = [] { return tr("Klick vergrößert, Alt- oder Rechtsklick verkleinert, Rahmen aufziehen"); },
       .haken = [&a] { return a.zoomWerkzeug; },
       .auchBeschaeftigt = true},
      schalter("raster", "raster", trSpaeter("Raster und Lineale"), a.raster, "Strg+R"),
      schalter("hilfslinien_zeigen", "hilfslinien", trSpaeter("Hilfslinien zeigen"), a.hilfslinienAus, "Strg+;"),
      schalter("lesemodus", "lesemodus", trSpaeter("Lesemodus"), a.lesemodus, {},
               trSpaeter("Ohne Werkzeugleiste, Seitenleiste und Statusleiste")),
      gang(
          "ansicht_rechts", "ansicht_drehen_rechts", trSpaeter("Ansicht nach rechts drehen"),
          [&k] { k.ansichtDrehen(1); }, {}, trSpaeter("Nur die Anzeige, das Dokument bleibt unverändert")),
      gang("ansicht_links", "ansicht_drehen_links", trSpaeter("Ansicht nach links drehen"),
           [&k] { k.ansichtDrehen(3); }),
      schalter("duenne_linien", "duenne_linien", trSpaeter("Dünne Linien"), a.duenneLinien, {},
               trSpaeter("Alle Linien haarfein, z. B. für dichte Pläne")),
      schalter("transparenzgitter", "transparenzgitter", trSpaeter("Transparenzgitter"), a.transparenzgitter, {},
               trSpaeter("Zeigt, wo die Seite kein Papier hat")),
      schalter("geteilt", "geteilt", trSpaeter("Geteilte Ansicht"), a.geteilt),
      gang(
          "kommentare_aus", "kommentar_aus", trSpaeter("Kommentare ausblenden"),
          [&k] { k.kommentareSetzen(!k.ansicht.kommentareAus); }, "Strg+Umschalt+8",
          trSpaeter("Nur in der Ansicht, sie bleiben im PDF")),
      gang(
          "kommentarliste", "kommentare", trSpaeter("Kommentarliste"), [&k] { k.kommentarlisteUmschalten(); },
          "Strg+M"),
      gang(
          "kommentare_zeigen", "kommentar", trSpaeter("Kommentare einblenden"), [&k] { k.kommentareSetzen(false); },
          "Strg+8"),
      gang(
          "kommentare_verbergen", "kommentar_aus", trSpaeter("Kommentare ausblenden"),
          [&k] { k.kommentareSetzen(true); }, "Strg+Umschalt+8"),
      schalter("eigenschaften_leiste", "seitenleiste_rechts", trSpaeter("Eigenschaften"), a.eigenschaftenOffen,
               "Strg+Ä")};
  for (Befehl& b : liste) {
    // Split view is the one command of the list so far that is not marked for reading only.
    b.nurLesen = b.id != "geteilt";
    if (b.id == "ansicht_zurueck") b.aktiv = [&k] { return k.ansichtDavor(); };
    if (b.id == "ansicht_vor") b.aktiv = [&k] { return k.ansichtDanach(); };
    // The stored flag means that the guides are off, so the tick set by the helper would be the
    // wrong way round.
    if (b.id == "hilfslinien_zeigen") b.haken = [&a] { return !a.hilfslinienAus; };
    if (b.id == "kommentare_aus") b.haken = [&a] { return a.kommentareAus; };
    if (b.id == "kommentarliste" || b.id == "eigenschaften_leiste") b.aktiv = [&a] { return !a.lesemodus; };
    // The same condition by which kommentarlisteUmschalten() decides to close the panel, so a
    // ticked command is one that closes it.
    if (b.id == "kommentarliste")
      b.haken = [&a] { return a.seitenleiste() && a.leistenReiter == LeistenReiter::kommentare; };
  }
  // Smaller and larger differ only in the sign, which is passed on to zoom() as the step; a 0
  // there is what the command for the whole page uses.
  for (const int richtung : {-1, 1})
    liste.push_back(gang(
        richtung < 0 ? "zoom_kleiner" : "zoom_groesser", richtung < 0 ? "zoom_minus" : "zoom_plus",
        richtung < 0 ? trSpaeter("Verkleinern") : trSpaeter("Vergrößern"), [&k, richtung] { k.zoom(richtung); },
        richtung < 0 ? "Strg+-" : "Strg++"));
  // The task may wait for a text field to be taken over, so it is given a shared pointer that
  // keeps the context alive until it ends.
  liste.push_back(gang(
      "rueckgaengig", "rueckgaengig", trSpaeter("Rückgängig"), [&k] { starten(zurueck(k.shared_from_this())); },
      "Strg+Z"));
  liste.push_back(gang(
      "wiederholen", "wiederholen", trSpaeter("Wiederholen"), [&k] { k.wiederholen(); }, "Strg+Y"));
  liste.push_back(
      gang("einstellungen", "einstellungen", trSpaeter("Einstellungen …"), [] { starten(einstellungenZeigen()); }));
  return liste;
}

}  // namespace ostrel
