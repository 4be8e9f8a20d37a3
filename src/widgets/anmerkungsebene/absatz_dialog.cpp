/*
 * Asks for the margins, indent and spacing of a paragraph as additions to what it already has.
 * Lengths run through a table of member pointers and are converted between points and millimetres
 * when the form is filled and when it is read; the line spacing is a plain factor and goes beside
 * the table. Confirming builds a new set of values from all fields, so nothing of the earlier set
 * remains unless a field still shows it.
 */
#include "widgets/anmerkungsebene/absatz_dialog.h"

#include <array>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

struct Mass {
  const char* id;
  std::string_view titel;
  double AbsatzWerte::*wert;
};
// The order here is the order of _felder, and both must have the same length.
constexpr std::array<Mass, 4> MASSE{
    {{"links", trSpaeter("Linker Rand"), &AbsatzWerte::links},
     {"rechts", trSpaeter("Rechter Rand"), &AbsatzWerte::rechts},
     {"erste", trSpaeter("Einzug erste Zeile (negativ = hängend)"), &AbsatzWerte::erste},
     {"davor", trSpaeter("Abstand davor"), &AbsatzWerte::davor}}};

struct Eingaben {
  AbsatzWerte jetzt;
  Ausgang<AbsatzWerte> aus;
};
class AbsatzDialog : public ZustandMit<Eingaben> {
  std::array<ZahlSteuerung, 4> _felder;
  ZahlSteuerung _zeilen;

  // An unset line spacing is handed on as it is and leaves the field empty, so that it can come
  // back unset.
  void start() override {
    for (size_t i = 0; i < MASSE.size(); ++i) _felder[i].setzen(ein().jetzt.*MASSE[i].wert / PUNKTE_JE_MM);
    _zeilen.setzen(ein().jetzt.zeilenabstand);
  }

  // Empty fields pass the check but mean different things: an empty length becomes 0, which adds
  // nothing, while an empty line spacing stays unset. A length of 10 mm is handed back as about
  // 28.35 points.
  void ok() {
    if (!zahlenGueltig({_felder[0], _felder[1], _felder[2], _felder[3], _zeilen})) return;
    AbsatzWerte aus;
    for (size_t i = 0; i < MASSE.size(); ++i) aus.*MASSE[i].wert = _felder[i].wert().value_or(0) * PUNKTE_JE_MM;
    aus.zeilenabstand = _zeilen.wert();
    ein().aus(aus);
  }

  Knoten bauen() override {
    Kinder felder;
    // Negative lengths are allowed because the values are added: -5 mm takes 5 mm away from the
    // margin.
    for (size_t i = 0; i < MASSE.size(); ++i)
      felder.dazu(Zahlfeld({.steuerung = _felder[i],
                            .min = -200,
                            .max = 200,
                            .nachkomma = 1,
                            .beschriftung = tr(MASSE[i].titel),
                            .einheit = "mm",
                            .leerErlaubt = true,
                            .klein = true,
                            .anfangsFokus = i == 0})
                      .als(std::string("absatz_") + MASSE[i].id));
    felder.dazu(Zahlfeld({.steuerung = _zeilen,
                          .min = 0.5,
                          .max = 5,
                          .schritt = 0.1,
                          .nachkomma = 2,
                          .beschriftung = tr("Zeilenabstand (leer = wie im Original)"),
                          .einheit = "×",
                          .leerErlaubt = true,
                          .klein = true})
                    .als("absatz_zeilen"));
    felder.dazu(Text(tr("Werte zusätzlich zum Original")).klasse("klein blass").als("absatz_hinweis"));
    // A copy for the two buttons that close the dialog without reading the fields; resetting
    // therefore works even when a field holds an invalid number.
    const auto aus = ein().aus;
    return DialogRahmen(
        {.titel = tr("Absatz"),
         .inhalt = Spalte(std::move(felder), 10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("OK"), .bei = [this] { ok(); }, .stil = KnopfStil::gefuellt}).als("absatz_ok")},
         .breite = 368,
         .knoepfeLinks = {
             Knopf({.text = tr("Zurücksetzen"), .bei = [aus] { aus(AbsatzWerte()); }}).als("absatz_zuruecksetzen")}});
  }
};

}  // namespace

// Cancelling gives nothing, whereas resetting gives a set of zeros without line spacing; the
// caller has to tell the two apart.
Aufgabe<std::optional<AbsatzWerte>> absatzDialog(AbsatzWerte jetzt) {
  co_return co_await dialogZeigen<AbsatzWerte>([jetzt](Ausgang<AbsatzWerte> aus) {
    return teil<AbsatzDialog>({jetzt, aus});
  });
}

}  // namespace ostrel
