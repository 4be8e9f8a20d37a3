/*
 * Builds the shared question dialogs and turns their outcome into a plain value for the awaiting
 * command. Each function awaits `dialogZeigen`, whose builder gives the buttons a copy of the
 * exit: calling it answers, `abbrechen` on it leaves the result empty. `bestaetigen` is a thin
 * layer over `entscheiden`; the others build their own frame.
 */
#include "ui/rueckfragen.h"

#include <algorithm>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"

namespace ostrel {
namespace {

// A template because each dialog has its own answer type, while cancelling needs none.
template <class T>
Knoten abbrechenKnopf(const Ausgang<T>& aus) {
  return Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen");
}

// Puts the document's name above the content, or hands the content back untouched when there is no
// name or the caller says it is already mentioned.
Knoten mitNamen(const std::string& dokument, bool nennen, Knoten inhalt) {
  if (dokument.empty() || !nennen) return inhalt;
  return Spalte({Text(dokument, {.umbruch = true}).klasse("fett").als("dokument"), std::move(inhalt)}, 8);
}

}  // namespace

Aufgabe<std::string> entscheiden(Entscheidung f) {
  const auto gibt = [&](KnopfStil stil) { return std::ranges::count(f.antworten, stil, &Antwortknopf::stil) > 0; };
  // Cancel gets the first focus only if a dangerous answer is offered and no filled one. A single
  // `gefahr` button gives true, so Enter meets Cancel; `gefahr` beside `gefuellt` gives false.
  const bool vorsicht = gibt(KnopfStil::gefahr) && !gibt(KnopfStil::gefuellt);
  // The builder captures by value, so it has its own copy of the question and of `vorsicht`.
  const auto wahl = co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    // Cancel comes first in the row, and the answers follow in the order the caller listed them.
    Kinder knoepfe(Knopf({.text = f.abbrechen.empty() ? tr("Abbrechen") : f.abbrechen,
                          .bei = [aus] { aus.abbrechen(); },
                          .anfangsFokus = vorsicht})
                       .als("abbrechen"));
    // The id serves both as the answer and as the key of the button, so ids should be distinct
    // within one question and not "abbrechen". An empty id could not be told from cancelling.
    for (const Antwortknopf& a : f.antworten)
      knoepfe.dazu(Knopf({.text = a.text, .bei = [aus, id = a.id] { aus(id); }, .stil = a.stil}).als(a.id));
    // The name is left out when the text already contains it. More than one answer gets the wider
    // frame, 580 instead of 480.
    return DialogRahmen({.titel = f.titel,
                         .inhalt = mitNamen(f.dokument, f.text.find(f.dokument) == std::string::npos,
                                            Text(f.text, {.umbruch = true, .auswaehlbar = f.auswaehlbar})),
                         .knoepfe = std::move(knoepfe),
                         .breite = f.antworten.size() > 1 ? 580 : 480});
  });
  // A dialog closed without an answer has no value and becomes the empty string, which callers
  // test for.
  co_return wahl.value_or("");
}

Aufgabe<bool> bestaetigen(std::string text, std::string titel, std::string ok, std::string dokument, KnopfStil stil) {
  const std::string wahl = co_await entscheiden({.titel = std::move(titel),
                                                 .text = std::move(text),
                                                 .antworten = {{"bestaetigen_ok", std::move(ok), stil}},
                                                 .dokument = std::move(dokument)});
  // There is just one answer with a non-empty id, so a non-empty result can only mean that it was
  // pressed.
  co_return !wahl.empty();
}

Aufgabe<> hinweiseZeigen(std::vector<std::string> hinweise, std::string titel, std::string dokument) {
  // The result is dropped: closing the notes and pressing OK come to the same thing for the
  // caller.
  co_await dialogZeigen<bool>([=](Ausgang<bool> aus) {
    return DialogRahmen(
        {.titel = titel,
         .inhalt = mitNamen(
             dokument, true,
             Spalte(jedes(hinweise, [](const std::string& h) { return Text("• " + h, {.umbruch = true}); }), 8)),
         .knoepfe = {Knopf({.text = tr("OK"), .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt}).als("ok")},
         .breite = 520});
  });
}

Aufgabe<std::optional<std::string>> passwortErfragen(std::string name, int versuch) {
  // Created outside the builder, so what was typed survives a rebuild, and the field and the
  // button work on the same text.
  const TextSteuerung text{std::string()};
  // An empty optional means cancelled, while an empty password that was submitted arrives as an
  // empty string. A click outside does not close this dialog, Escape does.
  co_return co_await dialogZeigen<std::string>(
      [=](Ausgang<std::string> aus) {
        // `versuch` counts from 1: the first dialog shows no error, the second and later ones do.
        return DialogRahmen(
            {.titel = tr("Geschütztes PDF"),
             .inhalt = Spalte({Text(tr("{0} ist mit einem Kennwort geschützt.", {name}), {.umbruch = true}),
                               KennwortFeld({.eingabe = text,
                                             .beschriftung = tr("Kennwort"),
                                             .fehler = versuch > 1 ? tr("Kennwort falsch") : "",
                                             .autofokus = true,
                                             .beiAbschicken = [aus](std::string t) { aus(std::move(t)); }})
                                   .als("passwort_eingabe")},
                              12),
             .knoepfe = {abbrechenKnopf(aus),
                         Knopf({.text = tr("Öffnen"), .bei = [=] { aus(text.text()); }, .stil = KnopfStil::gefuellt})
                             .als("passwort_ok")},
             .symbol = "schloss"});
      },
      {.wegklickbar = false, .escape = true});
}

Aufgabe<UngespeichertWahl> ungespeichertFragen(UngespeichertArt art) {
  using enum UngespeichertWahl;
  const auto wahl = co_await dialogZeigen<UngespeichertWahl>([=](Ausgang<UngespeichertWahl> aus) {
    // The line below the text is cut at twelve rows, so a long list of documents cannot push the
    // buttons away.
    return DialogRahmen(
        {.titel = art.titel,
         .inhalt = Spalte({Text(art.text, {.umbruch = true}),
                           art.darunter.empty() ? Knoten() : Text(art.darunter, {.umbruch = true, .maxZeilen = 12})},
                          8),
         .knoepfe = {abbrechenKnopf(aus),  // first: where the Tab key goes from "Speichern", nothing may be lost
                     Knopf({.bei = [aus] { aus(verwerfen); },
                            .inhalt = {Text(art.verwerfenText.empty() ? tr("Nicht speichern") : art.verwerfenText)
                                           .klasse("fehler")}})
                         .als(art.verwerfenSchluessel),
                     Knopf({.text = tr("Speichern"), .bei = [aus] { aus(speichern); }, .stil = KnopfStil::gefuellt})
                         .als("ungespeichert_speichern")}});
  });
  // Closing the dialog counts as cancelling, so neither saving nor discarding follows from it.
  co_return wahl.value_or(abbrechen);
}

}  // namespace ostrel
