/*
 * Holds two password forms: one sets, changes or removes a document's protection, the other asks
 * for the password that lifts its limits. Both are opened with ausfuellen, which passes the
 * question in and gives back the answer, or nothing after a cancel. KennwortDialog fills its
 * fields from the present protection, and fertig decides between no change, an error shown in the
 * form, and a new SchutzAngaben. BerechtigungsDialog checks nothing itself: its caller tries the
 * password and asks again with a higher attempt number.
 */
#include "widgets/schutz/kennwort_dialog.h"

#include <algorithm>

#include "engine/kennwort.h"
#include "ui/fragebogen.h"

namespace ostrel {
namespace {

class KennwortDialog : public Fragebogen<std::optional<SchutzAngaben>, KennwortWahl> {
  TextSteuerung _oeffnen, _wiederholt, _eigner;
  PdfRechte _rechte;
  std::string _fehler;

  // Without a present protection the fields stay empty and the rights at their default. Otherwise
  // the repetition is filled in as well, so that somebody who only changes a right need not type
  // the password again.
  void start() override {
    if (!frage()) return;
    _oeffnen.setzen(frage()->oeffnen);
    _wiederholt.setzen(frage()->oeffnen);
    _eigner.setzen(frage()->eigner.value_or(""));
    _rechte = frage()->rechte;
  }

  void fertig() {
    // The comparison below has to come before the checks. A file opened with its owner password
    // "chefin" has "" as its opening password; confirmed unchanged it must simply close, while the
    // checks would demand a password.
    const std::string oeffnen = _oeffnen.text(), eigner = _eigner.text();
    // Of a file that was opened with only one of its passwords, the other one is not known: it must not be lost.
    if (frage() && oeffnen == frage()->oeffnen && _wiederholt.text() == oeffnen &&
        eigner == frage()->eigner.value_or("") && _rechte == frage()->rechte)
      return ein().aus.abbrechen();
    // The first fault wins, so an empty password is reported before a repetition that differs.
    // Length is counted in bytes, because that is what the limit is about: "ä" takes two in UTF-8.
    // An empty owner password never equals the opening one here, since that was found not to be
    // empty.
    const std::string fehler = oeffnen.empty()                 ? tr("Bitte ein Kennwort eingeben")
                               : oeffnen != _wiederholt.text() ? tr("Die Kennwörter sind verschieden")
                               : std::max(oeffnen.size(), eigner.size()) > KENNWORT_BYTES
                                   ? tr("Das Kennwort ist zu lang: {0} Zeichen sind möglich, Umlaute zählen doppelt",
                                        {std::to_string(KENNWORT_BYTES)})
                               : oeffnen == eigner ? tr("Beide Kennwörter sind gleich, dann gelten die Rechte nicht")
                                                   : "";
    // Returns with the dialog still open; the message appears at the repeated password, whichever
    // field it is about.
    if (!fehler.empty()) return neuBauen([&] { _fehler = fehler; });
    // An empty owner field becomes nullopt, so "no owner password" has one form only. start turns
    // it back into an empty text.
    antworten({SchutzAngaben{
        .eigner = eigner.empty() ? std::nullopt : std::optional(eigner), .oeffnen = oeffnen, .rechte = _rechte}});
  }

  Knoten bauen() override {
    Kinder knoepfe(abbrechen());
    // Offered only where there is a protection. It answers with a KennwortWahl without schutz,
    // which the caller can tell from a cancel, where there is no KennwortWahl at all.
    if (frage())
      knoepfe.dazu(Knopf({.text = tr("Schutz entfernen"), .bei = [this] { antworten({}); }}).als("kennwort_entfernen"));
    knoepfe.dazu(bestaetigen("kennwort_ok", tr("Übernehmen"), [this] { fertig(); }));
    return DialogRahmen(
        {.titel = tr("Kennwortschutz"),
         .inhalt = Spalte(
             {KennwortFeld({.eingabe = _oeffnen, .beschriftung = tr("Kennwort zum Öffnen"), .autofokus = true})
                  .als("kennwort_1"),
              KennwortFeld({.eingabe = _wiederholt, .beschriftung = tr("Kennwort wiederholen"), .fehler = _fehler})
                  .als("kennwort_2"),
              KennwortFeld({.eingabe = _eigner,
                            .beschriftung = tr("Berechtigungs-Kennwort (optional)"),
                            .hinweis = tr("Wer nur das Öffnen-Kennwort kennt, hat die Rechte unten"),
                            .beiAbschicken = [this](std::string) { fertig(); }})
                  .als("kennwort_eigner"),
              haken("recht_drucken", tr("Drucken erlaubt"), _rechte.drucken),
              haken("recht_aendern", tr("Ändern erlaubt"), _rechte.aendern),
              haken("recht_kopieren", tr("Kopieren von Text erlaubt"), _rechte.kopieren),
              haken("recht_kommentieren", tr("Kommentieren und Formulare erlaubt"), _rechte.kommentieren),
              _rechte == PdfRechte() ? Knoten()
                                     : klein(tr("Ohne Berechtigungs-Kennwort kann niemand diese Einschränkungen "
                                                "wieder aufheben, auch Sie selbst nicht.")),
              klein(tr("Verschlüsselung AES-256 (wie Acrobat ab Version X). Wird beim nächsten Speichern "
                       "angewendet."))},
             8),
         .knoepfe = std::move(knoepfe),
         .symbol = "schloss"});
  }
};

struct BerechtigungsFrage {
  std::string name;
  int versuch;
};
class BerechtigungsDialog : public Fragebogen<BerechtigungsFrage, std::string> {
  TextSteuerung _kennwort;

  Knoten bauen() override {
    // Takes whatever arguments come, because the button calls it with none and Enter in the field
    // with the text. Both read the field itself.
    const auto fertig = [this](auto&&...) { antworten(_kennwort.text()); };
    return DialogRahmen(
        {.titel = tr("Berechtigungs-Kennwort"),
         .inhalt = Spalte({Text(tr("Die Berechtigungen von {0} lassen nicht alles zu. Mit dem Berechtigungs-Kennwort "
                                   "fallen diese Einschränkungen weg.",
                                   {frage().name}),
                                {.umbruch = true}),
                           KennwortFeld({.eingabe = _kennwort,
                                         .beschriftung = tr("Kennwort"),
                                         .fehler = frage().versuch > 1 ? tr("Kennwort falsch") : "",
                                         .autofokus = true,
                                         .beiAbschicken = fertig})
                               .als("berechtigung_eingabe")},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("berechtigung_ok", tr("Weiter"), fertig)},
         .symbol = "schloss"});
  }
};

}  // namespace

Aufgabe<std::optional<std::string>> berechtigungsKennwortErfragen(std::string name, int versuch) {
  return ausfuellen<BerechtigungsDialog>({std::move(name), versuch});
}

Aufgabe<std::optional<KennwortWahl>> kennwortDialog(std::optional<SchutzAngaben> jetzt) {
  return ausfuellen<KennwortDialog>(std::move(jetzt));
}

}  // namespace ostrel
