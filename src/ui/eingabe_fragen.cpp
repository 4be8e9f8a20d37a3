/*
 * Each function opens a dialog with one field and waits until it is confirmed or cancelled. The
 * field and the buttons share the exit `aus`: calling it with a value answers, abbrechen ends
 * without one. What is typed lives in a control object that the function creates and the dialog's
 * parts read, so OK can fetch it at the moment of the click.
 */
#include "ui/eingabe_fragen.h"

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
Aufgabe<std::optional<std::string>> textErfragen(std::string titel, std::string vorgabe, bool mehrzeilig) {
  // Copied into the builder and from there into the field and the OK button. OK reads the text
  // through its own copy, so copies of the control have to share one state.
  const TextSteuerung text(vorgabe);
  co_return co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    return DialogRahmen(
        {.titel = titel,
         .inhalt = Eingabe({.steuerung = text,
                            .platzhalter = tr("Text"),
                            .mehrzeilig = mehrzeilig,
                            .zeilenMin = 1,
                            .zeilenMax = 6,
                            .anfangsFokus = true,
                            .allesBeiFokus = true,
                            .beiEnter = [aus](std::string t) { aus(std::move(t)); }})
                       .als("text_eingabe"),
         .knoepfe = {
             Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
             Knopf({.text = tr("OK"), .bei = [=] { aus(text.text()); }, .stil = KnopfStil::gefuellt}).als("text_ok")}});
  });
}

Aufgabe<std::optional<double>> zahlErfragen(ZahlFrage f) {
  const ZahlSteuerung zahl(f.vorgabe);
  co_return co_await dialogZeigen<double>([=](Ausgang<double> aus) {
    // While the number is not valid nothing is answered and the dialog stays open. The check must
    // come first, since wert() is dereferenced after it.
    const auto ok = [=] {
      if (zahlenGueltig({zahl})) aus(*zahl.wert());
    };
    return DialogRahmen(
        {.titel = f.titel,
         .inhalt = Zahlfeld({.steuerung = zahl,
                             .min = f.min,
                             .max = f.max,
                             .nachkomma = f.nachkomma,
                             .davor = f.davor,
                             .einheit = f.dahinter,
                             .hilfe = f.hilfe,
                             .anfangsFokus = true,
                             .tausender = f.tausender})
                       .als("zahl_eingabe"),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("OK"), .bei = ok, .stil = KnopfStil::gefuellt}).als("zahl_ok")},
         .breite = 360});
  });
}

// `schluessel` becomes the key under which the field is found. Without `enter` the field gets an
// empty callback, and the button is the way to confirm.
Aufgabe<std::optional<std::string>> geraeteAdresseErfragen(std::string titel, std::string schluessel, bool enter) {
  const TextSteuerung text;
  const auto adresse = co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    return DialogRahmen(
        {.titel = titel,
         .inhalt = Eingabe({.steuerung = text,
                            .platzhalter = tr("z. B. 192.168.1.20"),
                            .hilfe = tr("Steht im Netzwerkbericht oder Menü des Druckers"),
                            .anfangsFokus = true,
                            .beiEnter = enter ? Rueckruf<std::string>([aus](std::string t) { aus(std::move(t)); })
                                              : Rueckruf<std::string>()})
                       .als(schluessel),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Verbinden"), .bei = [=] { aus(text.text()); }, .stil = KnopfStil::gefuellt})
                         .als("verbinden")},
         .breite = 400});
  });
  // Cancelling and typing nothing but blanks end alike: both leave an empty text here and give no
  // address.
  const std::string getippt = getrimmt(adresse.value_or(""));
  co_return getippt.empty() ? std::nullopt : std::optional(getippt);
}

}  // namespace ostrel
