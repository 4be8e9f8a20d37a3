/*
 * Edits the program's settings in a dialog, on a working copy. start fills _w and _autor from the
 * Einstellungen singleton, and bauen lays out controls that write only to these two, through the
 * callbacks made by setzen. speichern is the one place that carries the values back, stores them
 * and ends the dialog with true. Cancelling ends it without touching the singleton, so half-made
 * changes vanish with the dialog's state.
 */
#include "widgets/ansicht/einstellungen_dialog.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "data/plattform/einstellungen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/update_hinweis.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

// One named choice for the mouse wheel. The id lives only in the dialog, in _w.tempo; the settings
// keep the number in wert.
struct Tempo {
  const char* id;
  double wert;
  std::string_view name;
};
constexpr Tempo TEMPI[] = {
    {"langsam", 0.5, trSpaeter("Langsam")}, {"normal", 1, trSpaeter("Normal")}, {"schnell", 1.8, trSpaeter("Schnell")}};

const Tempo& naechstes(double tempo) {
  return *std::min_element(std::begin(TEMPI), std::end(TEMPI), [&](const Tempo& a, const Tempo& b) {
    return std::abs(a.wert - tempo) < std::abs(b.wert - tempo);
  });
}

struct Eingaben {
  Ausgang<bool> aus;
};
class EinstellungenDialog : public ZustandMit<Eingaben> {
  // The working copy. start fills it by position, so a new or moved field must change in both
  // places; two neighbours of the same type would otherwise swap without a compile error.
  struct Werte {
    std::string sprache, darstellung, tempo;
    bool nachtmodus, formularErkennen;
    uint32_t farbe, markerFarbe;
    double breite, schriftgroesse;
  } _w;
  // Holds its own text while the user types, so the author has no field in _w and is read from
  // here on saving.
  TextSteuerung _autor;

  void start() override {
    const Einstellungen& e = Einstellungen::instanz();
    _w = {e.sprache,
          e.darstellung,
          naechstes(e.mausradTempo).id,
          e.nachtmodus,
          e.formularErkennenBeimOeffnen,
          e.farbe,
          e.markerFarbe,
          e.breite,
          e.schriftgroesse};
    _autor.setzen(e.autor);
  }

  // Copies every value back before anything is written, so that one call stores them together. The
  // author loses surrounding spaces here, not while typing.
  Aufgabe<> speichern() {
    Einstellungen& e = Einstellungen::instanz();
    e.autor = getrimmt(_autor.text());
    e.sprache = _w.sprache;
    e.darstellung = _w.darstellung;
    // Turns the chosen id back into its number. Saving thus replaces a speed from outside the
    // table by its nearest entry: 1.3 is stored as 1.
    for (const Tempo& t : TEMPI)
      if (_w.tempo == t.id) e.mausradTempo = t.wert;
    e.nachtmodus = _w.nachtmodus;
    e.formularErkennenBeimOeffnen = _w.formularErkennen;
    e.farbe = _w.farbe;
    e.markerFarbe = _w.markerFarbe;
    e.breite = _w.breite;
    e.schriftgroesse = _w.schriftgroesse;
    e.speichern();
    // The dialog gives its result only after the settings have been written, so whoever waits for
    // it goes on with stored values.
    co_await e.geschrieben();
    ein().aus(true);
  }

  // Makes the change callback for one field. It keeps a reference to the field and the bare this,
  // so ziel has to be a member of this state and not a local variable. The assignment runs inside
  // neuBauen, so titles that show the value, such as the stroke width, follow it.
  template <class T>
  auto setzen(T& ziel) {
    return [this, &ziel](T wert) { neuBauen([&] { ziel = std::move(wert); }); };
  }

  Knoten auswahl(const char* schluessel, std::string titel, std::vector<Wahl> werte, std::string& ziel) {
    return Auswahl({.werte = std::move(werte), .wert = ziel, .beschriftung = std::move(titel), .bei = setzen(ziel)})
        .als(schluessel);
  }

  // Farbfelder wants bare colour values, so the colour of each list entry is picked out, in the
  // order of the list.
  Knoten farben(const char* schluessel, std::string titel, std::span<const werkzeuge::Farbwahl> liste, uint32_t& ziel) {
    std::vector<uint32_t> werte;
    for (const auto& f : liste) werte.push_back(f.farbe);
    return Spalte(
        {Text(std::move(titel)),
         Farbfelder({.farben = std::move(werte), .farbe = ziel, .bei = setzen(ziel), .groesse = 28}).als(schluessel)},
        4);
  }

  // The clamp is for the control only, ziel itself is not changed. A stored width of 12 puts the
  // slider at 8, and _w.breite stays 12 until the callback sets a new value.
  Knoten schieber(const char* schluessel, std::string titel, double& ziel, double min, double max, double schritt) {
    return Spalte(
        {Text(std::move(titel)),
         Schieber({.wert = std::clamp(ziel, min, max), .min = min, .max = max, .schritt = schritt, .bei = setzen(ziel)})
             .als(schluessel)},
        2);
  }

  Knoten inhalt() {
    std::vector<Wahl> sprachen{{.wert = "", .text = tr("Wie das Gerät"), .schluessel = "geraet"}}, tempi;
    for (const auto& [kuerzel, name] : Sprache::namen()) sprachen.push_back({.wert = kuerzel, .text = name});
    for (const Tempo& t : TEMPI) tempi.push_back({.wert = t.id, .text = tr(t.name)});
    return Spalte(
        {auswahl("einstellung_sprache", tr("Sprache"), std::move(sprachen), _w.sprache),
         auswahl("einstellung_darstellung", tr("Darstellung"),
                 {{.wert = "system", .text = tr("Wie das Gerät")},
                  {.wert = "hell", .text = tr("Hell")},
                  {.wert = "dunkel", .text = tr("Dunkel")}},
                 _w.darstellung),
         auswahl("einstellung_mausrad", tr("Scrollgeschwindigkeit (Mausrad)"), std::move(tempi), _w.tempo),
         Schalter({.text = tr("Nachtmodus für Seiten"),
                   .an = _w.nachtmodus,
                   .bei = setzen(_w.nachtmodus),
                   .erklaerung = tr("Helle Seiten dunkel darstellen, schont die Augen")})
             .als("einstellung_nacht"),
         Schalter({.text = tr("Formulare automatisch erkennen"),
                   .an = _w.formularErkennen,
                   .bei = setzen(_w.formularErkennen),
                   .erklaerung = tr("Kästchen, Linien und leere Felder beim Öffnen ausfüllbar machen")})
             .als("einstellung_formular"),
         Eingabe({.steuerung = _autor, .beschriftung = tr("Autor für Kommentare und Antworten")})
             .als("einstellung_autor"),
         farben("einstellung_farbe", tr("Stiftfarbe"), werkzeuge::farben, _w.farbe),
         farben("einstellung_marker", tr("Markerfarbe"), werkzeuge::markerFarben, _w.markerFarbe),
         schieber("einstellung_breite", tr("Strichstärke {0} pt", {zahlText(1, _w.breite)}), _w.breite, 0.5, 8, 0.5),
         schieber("einstellung_schrift", tr("Schriftgröße {0} pt", {zahlText(0, _w.schriftgroesse)}), _w.schriftgroesse,
                  6, 36, 1),
         Text(tr("Gilt für neu geöffnete Dokumente.")).klasse("klein blass"), Trenner(), UpdateBereich()},
        14);
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Einstellungen"),
         .inhalt = inhalt(),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus = ein().aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf(
                         {.text = tr("Speichern"), .bei = [this] { return speichern(); }, .stil = KnopfStil::gefuellt})
                         .als("einstellungen_ok")},
         .breite = 520});
  }
};

}  // namespace

// The result is waited for but dropped: callers learn when the dialog has ended, not whether it
// was saved.
Aufgabe<> einstellungenZeigen() {
  co_await dialogZeigen<bool>([](Ausgang<bool> aus) { return teil<EinstellungenDialog>({aus}); });
}

}  // namespace ostrel
