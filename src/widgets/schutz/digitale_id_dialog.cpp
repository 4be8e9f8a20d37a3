/*
 * Asks for a name, organisation, e-mail and password, makes a self-signed ID from them, stores it
 * and hands it back together with its password. digitaleIdErstellenDialog opens the form and waits
 * for its answer; IdZustand checks the input first and then creates, stores and reloads the ID
 * while fields and buttons are disabled. The answer leaves through the Ausgang that the form was
 * given. When something throws on the way, the dialog stays open with the message and the typed
 * text, so that the user can try again.
 */
#include "widgets/schutz/digitale_id_dialog.h"

#include <algorithm>

#include "data/plattform/protokoll.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

struct Eingaben {
  std::string name;
  Ausgang<NeueId> aus;
};

class IdZustand : public ZustandMit<Eingaben> {
  TextSteuerung _name, _organisation, _email, _kennwort, _nochmal;
  bool _arbeitet = false;
  std::string _fehler;

  void start() override { _name.setzen(ein().name); }

  // Returns the first thing wrong with the input, or an empty string when the ID can be made.
  // Organisation and e-mail are optional and so are not looked at.
  std::string mangel() const {
    if (getrimmt(_name.text()).empty()) return tr("Bitte einen Namen eintragen");
    if (utf16Laenge(_kennwort.text()) < 4) return tr("Kennwort mit mindestens 4 Zeichen wählen");
    if (_kennwort.text() != _nochmal.text()) return tr("Die Kennwörter stimmen nicht überein");
    return {};
  }

  // Writes the ID and then reads the whole store again, so that the caller gets the entry as the
  // store knows it. The path returned by ablegen is the key: a name could occur twice. If no entry
  // has that path, this counts as a failure.
  static Aufgabe<DigitaleId> angelegt(std::string name, std::string organisation, std::string email,
                                      Kennwort kennwort) {
    const Bytes datei = co_await digitaleIdErstellen(name, organisation, email, kennwort);
    const std::string pfad = co_await DigitaleIdSpeicher::ablegen(name, datei);
    const std::vector<DigitaleId> alle = co_await DigitaleIdSpeicher::laden();
    const auto id = std::ranges::find(alle, pfad, &DigitaleId::datei);
    if (id == alle.end()) throw ZustandFehler(tr("ID ließ sich nicht ablegen"));
    co_return *id;
  }

  Aufgabe<> erstellen() {
    // The button and Enter in the last field both lead here. The flag keeps a second call from
    // making another ID while the first still waits.
    if (_arbeitet) co_return;
    neuBauen([&] { _fehler = mangel(); });
    if (!_fehler.empty()) co_return;
    neuBauen([&] { _arbeitet = true; });
    // Taken once before the waiting starts, so the ID and the answer carry the same password.
    const Kennwort kennwort(_kennwort.text());
    std::string fehler;
    try {
      const DigitaleId id = co_await angelegt(getrimmt(_name.text()), _organisation.text(), _email.text(), kennwort);
      // The dialog may be gone by the time the key is ready. The ID is stored then all the same,
      // but nobody is left to answer.
      if (gezeigt()) ein().aus({id, kennwort});
      co_return;
    } catch (const std::exception&) {
      // fehlerText gets no argument, so it is asked inside of the handler, while the exception is
      // still the current one.
      fehler = fehlerText();
    }
    neuBauen([&] {
      _arbeitet = false;
      _fehler = fehler;
    });
  }

  Knoten bauen() override {
    const auto feld = [&](const TextSteuerung& text, std::string beschriftung, const char* schluessel) {
      return Eingabe({.steuerung = text, .beschriftung = std::move(beschriftung), .anfangsFokus = text == _name})
          .als(schluessel)
          .aktiv(!_arbeitet);
    };
    Kinder k(Text(tr("Selbst ausgestellt, wie in Acrobat. Die Signatur ist prüfbar; als vertrauenswürdig gilt sie bei "
                     "anderen erst, wenn sie das Zertifikat als vertraut markieren."),
                  {.umbruch = true})
                 .klasse("blass"),
             feld(_name, tr("Name"), "id_name"), feld(_organisation, tr("Organisation (optional)"), "id_organisation"),
             feld(_email, tr("E-Mail (optional)"), "id_email"),
             KennwortFeld({.eingabe = _kennwort, .beschriftung = tr("Kennwort")}).als("id_kennwort").aktiv(!_arbeitet),
             KennwortFeld({.eingabe = _nochmal,
                           .beschriftung = tr("Kennwort wiederholen"),
                           .beiAbschicken = [this](std::string) { return erstellen(); }})
                 .als("id_kennwort2")
                 .aktiv(!_arbeitet));
    if (!_fehler.empty()) k.dazu(Text(_fehler, {.umbruch = true}).klasse("fehler").als("id_fehler"));
    if (_arbeitet) k.dazu(Zeile({Kreisel(), Text(tr("Schlüssel wird erzeugt …"))}, 8).als("id_arbeitet"));
    return DialogRahmen(
        {.titel = tr("Digitale ID erstellen"),
         .inhalt = Spalte(std::move(k), 10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }})
                         .als("abbrechen")
                         .aktiv(!_arbeitet),
                     Knopf(
                         {.text = tr("Erstellen"), .bei = [this] { return erstellen(); }, .stil = KnopfStil::gefuellt})
                         .als("id_erstellen")
                         .aktiv(!_arbeitet)},
         .breite = 400,
         .symbol = "zertifikat"});
  }
};

}  // namespace

Aufgabe<std::optional<NeueId>> digitaleIdErstellenDialog(std::string name) {
  return dialogZeigen<NeueId>(
      [=](Ausgang<NeueId> aus) {
        return teil<IdZustand>({name, aus});
      },
      {.wegklickbar = false});
}

}  // namespace ostrel
