// Flattening and deleting comments, and the document's attached files.
#include "widgets/kommentare/kommentar_dialoge.h"

#include "data/plattform/datei_aktionen.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "widgets/kommentare/seitenbereich.h"

namespace ostrel {
namespace {

// ---------------------------------------------------------------- flattening

struct FlachEingaben {
  // Both go straight to Seitenbereich, and seitenzahl also tells fertig() whether the chosen pages
  // are the whole document.
  int aktuelle, seitenzahl;
  FlachOptionen optionen;
  // Ends the dialog's question: called with options it confirms, abbrechen() answers nothing.
  Ausgang<FlachOptionen> aus;
};

// Edits a copy of the options in _o and the page range in _seiten. Callbacks change them inside
// neuBauen so that bauen() shows the new state, and the caller learns of it through fertig() when
// the copy is to be saved.
class AbflachenDialog : public ZustandMit<FlachEingaben> {
  FlachOptionen _o;
  // Optional because it needs the inputs: start() fills it, and fertig() and bauen() dereference
  // it without a check, so start() has to run first.
  std::optional<Seitenbereich> _seiten;

  void start() override {
    _o = ein().optionen;
    _seiten.emplace(ein().aktuelle, ein().seitenzahl);
  }

  // Confirms if the page range can be read. If pruefen() gives nothing, the dialog stays open with
  // _o unchanged and the user can correct the range.
  void fertig() {
    std::optional<SeitenWahl> seiten;
    // Checking inside neuBauen makes a rebuild follow, so that what pruefen() leaves behind in the
    // range can show. The next line reads seiten, so this relies on the function having run when
    // neuBauen returns.
    neuBauen([&] { seiten = _seiten->pruefen(); });
    if (!seiten) return;
    // Pages left unset stand for the whole document. The options handed in may still carry an
    // earlier choice, which must not survive when the full range is chosen now. With 10 pages, a
    // choice of 10 leaves this empty, a choice of 3 is stored.
    _o.seiten.reset();
    if (int(seiten->size()) < ein().seitenzahl) _o.seiten = std::move(seiten);
    ein().aus(_o);
  }

  // One selection box for any FlachUmgang member, named by a member pointer so that both rows
  // share this code. The values are the enumerators as single digits: choosing "Belassen" passes
  // "1", and '1' - '0' gives FlachUmgang(1). The order of the three texts must therefore follow
  // the enumerators, and a value of two digits would be misread.
  Knoten umgang(const std::string& schluessel, const std::string& titel, FlachUmgang FlachOptionen::*feld) {
    return Auswahl(
               {.werte = {{.wert = "0", .text = tr("Abflachen")},
                          {.wert = "1", .text = tr("Belassen")},
                          {.wert = "2", .text = tr("Entfernen")}},
                .wert = std::to_string(int(_o.*feld)),
                .beschriftung = titel,
                .bei = [this, feld](std::string wert) { neuBauen([&] { _o.*feld = FlachUmgang(wert[0] - '0'); }); }})
        .als(schluessel);
  }

  // The page range is no dialog of its own: it gets a function that wraps its changes in this
  // dialog's neuBauen, so that they redraw here. The options of the two boxes are written directly
  // into _o.
  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Kommentare abflachen"),
         .inhalt = Spalte(
             {Text(tr("Speichert eine Kopie, in der alle Kommentare, Markierungen, Stempel und Formularfelder fest in "
                      "die Seiten übernommen sind. Sie lassen sich dort nicht mehr verschieben oder ändern. Das "
                      "geöffnete Dokument bleibt unverändert."),
                   {.umbruch = true}),
              _seiten->bauen("fl", [this](std::function<void()> f) { neuBauen(f); }),
              umgang("fl_nicht_druckbar", tr("Nicht druckbare Anmerkungen"), &FlachOptionen::nichtDruckbare),
              umgang("fl_felder", tr("Formularfelder"), &FlachOptionen::formularfelder)},
             12),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Kopie speichern"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt})
                         .als("abflachen_ok")},
         .breite = 448,
         .symbol = "ebenen_aus"});
  }
};

// ---------------------------------------------------------------- deleting

struct LoeschEingaben {
  // For the labels and the hint only: the answer holds the choice, not the numbers.
  LoeschbareKommentare anzahl;
  int aktuelle;
  Ausgang<LoeschenWahl> aus;
};

// Asks what to delete and returns the choice as it stands in _wahl; the deleting itself is left to
// the caller.
class LoeschenDialog : public ZustandMit<LoeschEingaben> {
  // Starts with the defaults of LoeschenWahl: the whole document, with comments of other programs.
  LoeschenWahl _wahl;

  // The line on locked comments appears when there are some, because they are deleted along with
  // the rest. With 2 locked ones the text ends in a second line that names the 2.
  std::string hinweis() const {
    const LoeschbareKommentare& n = ein().anzahl;
    std::string text =
        tr("Löscht Markierungen, Notizen, Formen, Stempel und Unterschriften. Vorgemerkte Schwärzungen "
           "bleiben. Rückgängig ist möglich.");
    if (n.gesperrte > 0) {
      text += "\n" + tr("Auch {0} gesperrte Kommentar(e) werden gelöscht.", {std::to_string(n.gesperrte)});
    }
    return text;
  }

  // Pages count from 0 inside and from 1 on screen, so aktuelle 4 reads "Seite 5". The radio
  // buttons pass their value back as text, and anything but "seite" means the whole document.
  Knoten bauen() override {
    const LoeschbareKommentare& n = ein().anzahl;
    const auto zahl = [](int wert) { return std::to_string(wert); };
    return DialogRahmen(
        {.titel = tr("Kommentare löschen"),
         .inhalt = Spalte(
             {Optionen({.werte = {{.wert = "alle",
                                   .text = tr("Im ganzen Dokument ({0})", {zahl(n.dokument)}),
                                   .schluessel = "loeschen_alle"},
                                  {.wert = "seite",
                                   .text = tr("Nur auf Seite {0} ({1})", {zahl(ein().aktuelle + 1), zahl(n.seite)}),
                                   .schluessel = "loeschen_seite"}},
                        .wert = _wahl.nurSeite ? "seite" : "alle",
                        .bei = [this](std::string wert) { neuBauen([&] { _wahl.nurSeite = wert == "seite"; }); }}),
              Haken({.text = tr("Auch Kommentare aus anderen Programmen"),
                     .an = _wahl.fremde,
                     .bei = [this](bool an) { neuBauen([&] { _wahl.fremde = an; }); }})
                  .als("loeschen_fremde"),
              n.versteckte ? Haken({.text = tr("Auch {0} auf ausgeblendeten Ebenen", {zahl(n.versteckte)}),
                                    .an = _wahl.versteckte,
                                    .bei = [this](bool an) { neuBauen([&] { _wahl.versteckte = an; }); }})
                                 .als("loeschen_versteckte")
                           : Knoten(),
              Text(hinweis(), {.umbruch = true}).klasse("blass").als("loeschen_hinweis")},
             8),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Löschen"), .bei = [this] { ein().aus(_wahl); }, .stil = KnopfStil::gefuellt})
                         .als("loeschen_ok")},
         .breite = 448,
         .symbol = "loeschen"});
  }
};

// ---------------------------------------------------------------- attached files

class AnhaengeDialog : public ZustandMit<std::pair<AnhaengeArt, Ausgang<bool>>> {
  const AnhaengeArt& art() const { return ein().first; }

  // Builds the row of one file: size first, then the page if it hangs on a comment, then the
  // description. nummer is the position in the list and serves just to keep the keys of the rows
  // apart.
  Knoten zeile(const AnhangPtr& a, const std::string& nummer) {
    std::string unter = groesseText(int64_t(a->daten.size()), "B");
    // A set page means that the file belongs to a comment there; page 0 is shown as 1.
    if (a->seite) unter += " · " + tr("Kommentar auf Seite {0}", {std::to_string(*a->seite + 1)});
    if (!a->beschreibung.empty()) unter += " · " + a->beschreibung;
    // The callbacks hold their own copy of the pointer, since the list it came from is a temporary
    // of bauen().
    Kinder knoepfe{SymbolKnopf({.symbol = "herunterladen",
                                .hinweis = tr("Speichern unter …"),
                                .bei = [this, a] { return art().speichern(a); }})
                       .als("anhang_speichern_" + nummer)};
    // Files of a comment get no delete button here; they can be saved only. Removing runs inside
    // neuBauen, and the rebuild then asks for the list again.
    if (!a->seite) {
      knoepfe.dazu(SymbolKnopf({.symbol = "loeschen",
                                .hinweis = tr("Entfernen"),
                                .bei = [this, a] { neuBauen([&] { art().entfernen(a); }); }})
                       .als("anhang_loeschen_" + nummer));
    }
    return Kachel({.titel = sichererDateiname(a->name),
                   .unter = unter,
                   .symbol = "anhang",
                   .dahinter = std::move(knoepfe)})
        .als("anhang_" + nummer);
  }

  // The user may close the dialog while the file is being chosen. gezeigt() is asked after the
  // wait, because a rebuild makes sense only for a dialog that is still on screen.
  Aufgabe<> hinzufuegen() {
    co_await art().hinzufuegen();
    if (gezeigt()) neuBauen();
  }

  // Fetches the list anew at each build instead of keeping it, so added and removed files show
  // after a plain neuBauen().
  Knoten bauen() override {
    Kinder zeilen;
    int nummer = 0;
    for (const AnhangPtr& a : art().liste()) zeilen.dazu(zeile(a, std::to_string(nummer++)));
    // nummer has counted the rows, so 0 means an empty list.
    if (nummer == 0) zeilen.dazu(Text(tr("Das Dokument hat keine Dateianhänge.")));
    return DialogRahmen(
        {.titel = tr("Dateianhänge"),
         .inhalt = Spalte(std::move(zeilen)),
         .knoepfe = {
             Knopf({.text = tr("Datei anhängen …"), .symbol = "anhang", .bei = [this] { return hinzufuegen(); }})
                 .als("anhang_hinzufuegen"),
             Knopf({.text = tr("Schließen"), .bei = [this] { ein().second.abbrechen(); }, .stil = KnopfStil::gefuellt})
                 .als("schliessen")}});
  }
};

}  // namespace

// Not a coroutine itself: its parameters are gone once it has returned the task. The builder
// therefore captures copies, not references.
Aufgabe<std::optional<FlachOptionen>> abflachenDialog(int aktuelle, int seitenzahl, FlachOptionen optionen) {
  return dialogZeigen<FlachOptionen>([=](Ausgang<FlachOptionen> aus) {
    return teil<AbflachenDialog>({aktuelle, seitenzahl, optionen, aus});
  });
}

Aufgabe<std::optional<LoeschenWahl>> kommentareLoeschenDialog(LoeschbareKommentare anzahl, int aktuelle) {
  return dialogZeigen<LoeschenWahl>([=](Ausgang<LoeschenWahl> aus) {
    return teil<LoeschenDialog>({anzahl, aktuelle, aus});
  });
}

// The dialog never answers with a value, it is just closed through abbrechen(). The bool fills the
// template's need for a type, and the result is dropped; the task ends when the dialog does.
Aufgabe<> anhaengeDialog(AnhaengeArt art) {
  co_await dialogZeigen<bool>([art](Ausgang<bool> aus) { return teil<AnhaengeDialog>({art, aus}); });
}

}  // namespace ostrel
