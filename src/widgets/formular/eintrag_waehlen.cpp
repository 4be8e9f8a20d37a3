/*
 * Offers the entries of a menu or list field and answers with the value the field has after the
 * choice, as nachWahl computes it. passende narrows the entries to those that begin as typed, and
 * _wahl is a position in that narrowed list, not in the field's own. Keys arrive in two places:
 * the dialog's handler passes typed letters on to the search field, and the search field's handler
 * takes the arrows and Tab. Clicking a row answers at once; Enter and Tab go through fertig.
 */
#include "widgets/formular/eintrag_waehlen.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"

namespace ostrel {
namespace {

constexpr int BREITE = 360, ZEILE = 36, HOECHSTENS = 420, GANZE = 100;

struct Eingaben {
  FormFeldPtr feld;
  Ausgang<Eintragswahl> aus;
};

class EintragWahl : public ZustandMit<Eingaben> {
  TextSteuerung _text;
  FokusGriff _fokus;
  RollSteuerung _rollen;
  bool _getippt = false;
  int _wahl = 0;  // among the entries that begin as typed: what Enter takes

  const FormFeld& feld() const { return *ein().feld; }

  // Leaves three rows in sight above the chosen one: entry 10 scrolls to (10 - 3) * 36 = 252. It
  // matters for the long list alone, the one that uses _rollen.
  void start() override { _rollen.springen((jetzt() - 3) * ZEILE); }

  int jetzt() const {  // the first chosen one
    for (size_t i = 0; i < feld().optionen.size(); ++i)
      if (feld().gewaehlt(i)) return int(i);
    // With nothing chosen the first entry counts as current and gets the focus.
    return 0;
  }

  // Returns indices into optionen, so entries with the same text stay apart. Until something was
  // typed the prefix is empty, and every entry begins with it.
  std::vector<int> passende() const {
    const std::string anfang = _getippt ? klein(_text.text()) : std::string();
    std::vector<int> aus;
    for (size_t i = 0; i < feld().optionen.size(); ++i)
      if (klein(feld().optionen[i]).starts_with(anfang)) aus.push_back(int(i));
    return aus;
  }

  // Letters go to the field, from wherever the arrow keys have led.
  bool taste(const Taste& t) {
    if (!t.unten || t.zeichen.empty() || t.zeichen[0] <= ' ' || t.strg() || t.alt() ||
        Tastatur::instanz().textfeldAktiv())
      return false;
    // The letter that brought the focus here is inserted by hand, or it would be missing from the
    // search.
    _text.einfuegen(t.zeichen);
    _fokus.nehmen();
    neuBauen([&] { _getippt = true; });
    return true;
  }
  // Tab takes what was typed and goes on, as in the fields of the page.
  bool feldTaste(const Taste& t) {
    // Without text or a match, Tab is not handled here, so it does not take an entry by accident.
    if (t.unten && !t.mods && t.wert == taste::tab && !_text.text().empty() && !passende().empty())
      return fertig(true), true;
    if (!t.unten || (t.wert != taste::unten && t.wert != taste::oben)) return false;
    const int letzte = int(passende().size()) - 1;
    // With no match letzte is -1; raising it to 0 keeps the upper bound from falling below the
    // lower one, which std::clamp does not allow. With three matches, down from 2 gives clamp(3,
    // 0, 2) and stays at 2.
    neuBauen([&] { _wahl = std::clamp(_wahl + (t.wert == taste::unten ? 1 : -1), 0, std::max(letzte, 0)); });
    return true;
  }
  void fertig(bool weiter = false) {
    const auto da = passende();
    // Enter on an empty search does nothing, and the size check covers a text that nothing
    // matches.
    if (!_text.text().empty() && size_t(_wahl) < da.size())
      ein().aus({feld().nachWahl(size_t(da[size_t(_wahl)])), weiter});
  }

  Knoten zeile(const std::vector<int>& da, int nr) {
    // nr is the place among the matches and i the index in the field. The key is made from i, so
    // an entry keeps it while typing changes its place.
    const int i = da[size_t(nr)];
    const bool gewaehlt = feld().gewaehlt(size_t(i));
    // Fields with multiple choice show check boxes, the others radio buttons. The handler holds
    // the finished value and its own copy of aus, so it does not need this state when it runs.
    return Kachel({.titel = feld().optionen[size_t(i)],
                   .symbol = feld().mehrfach ? gewaehlt ? "kontrollkaestchen" : "kontrollkaestchen_leer"
                             : gewaehlt      ? "optionsfeld"
                                             : "optionsfeld_leer",
                   .bei = [aus = ein().aus, wert = feld().nachWahl(size_t(i))] { aus({wert}); },
                   .gewaehlt = _getippt && nr == _wahl,
                   .dicht = true,
                   .anfangsFokus = !_getippt && i == jetzt()})
        .als("option_" + std::to_string(i));
  }

  Knoten bauen() override {
    const std::vector<int> da = passende();
    Kinder alle;
    if (da.size() > GANZE) {  // countries, postal codes: only the rows in sight
      alle.dazu(Liste({.anzahl = int(da.size()),
                       .bauer = [this, da](int i) { return zeile(da, i); },
                       .schaetzung = ZEILE,
                       .steuerung = _rollen})
                    .groesse(-1, HOECHSTENS));
    } else {
      for (size_t i = 0; i < da.size(); ++i) alle.dazu(zeile(da, int(i)));
    }
    // Answers with an empty value, which clears the field; cancelling gives no answer at all.
    alle.dazu(
        Kachel({.titel = tr("Leeren"), .bei = [aus = ein().aus] { aus({}); }, .dicht = true}).als("option_leeren"));
    // A change puts _wahl back to 0, because the old position may point to another entry or past
    // the end of the new matches.
    alle.dazu(Eingabe({.steuerung = _text,
                       .fokus = _fokus,
                       .platzhalter = tr("Suchen"),
                       .beiAenderung = [this](std::string) { neuBauen([&] { _getippt = true, _wahl = 0; }); },
                       .beiEnter = [this](std::string) { fertig(); },
                       .tasten = [this](const Taste& t) { return feldTaste(t); },
                       .klein = true})
                  .als("eintrag_text"));
    return DialogRahmen({.titel = feld().name,
                         .inhalt = Spalte(std::move(alle)),
                         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus = ein().aus] { aus.abbrechen(); }})
                                         .als("abbrechen")},
                         .breite = BREITE})
        .tasten([this](const Taste& t) { return taste(t); });
  }
};

}  // namespace

Aufgabe<std::optional<Eintragswahl>> eintragWaehlen(FormFeldPtr feld) {
  return dialogZeigen<Eintragswahl>([=](Ausgang<Eintragswahl> aus) { return teil<EintragWahl>(Eingaben{feld, aus}); });
}

}  // namespace ostrel
