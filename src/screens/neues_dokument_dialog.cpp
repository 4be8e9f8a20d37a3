/*
 * Asks for the paper, orientation and number of pages of a blank document and returns them with
 * the size in points. The choice lives in a few fields and three number controls; every change
 * rebuilds the dialog, so the preview and the OK button follow. laden reads a choice from JSON and
 * wahl writes it, in one form for both the last choice and the named templates. groesse and seiten
 * judge the input, and while either gives nothing the dialog cannot be confirmed.
 */
#include "screens/neues_dokument_dialog.h"

#include <algorithm>
#include <cmath>

#include "data/plattform/einstellungen.h"
#include "grund/json.h"
#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// The factor turns a number in this unit into points, the measure in which sizes are checked and
// returned.
struct Einheit {
  std::string_view name;
  double punkte;
};
constexpr Einheit EINHEITEN[] = {{"mm", PUNKTE_JE_MM}, {"cm", 10 * PUNKTE_JE_MM}, {"in", 72}, {"pt", 1}};
// The limits for each side in points: 72 is one inch and 14400 are 200 inches, as the error text
// in the preview says.
constexpr double MIN = 72, MAX = 14400;
constexpr int MEISTE = 999;

// Gives null for an unknown name. laden uses this to fall back to millimetres; groesse and mass
// follow the pointer unchecked and rely on _einheit being a known name.
const Einheit* einheitMit(std::string_view name) {
  const auto it = std::ranges::find(EINHEITEN, name, &Einheit::name);
  return it == std::end(EINHEITEN) ? nullptr : it;
}

std::string zahl(double wert) { return kurzeZahl(wert, 2); }

struct Eingaben {
  Ausgang<NeuesDokument> aus;
};
// The names of format and unit must be known ones at all times. laden sees to that at the start
// and with each template, and later changes come from lists built from the same tables.
class Dialog : public ZustandMit<Eingaben> {
  bool _eigene = false, _quer = false;
  std::string _format, _einheit, _vorlage;  // empty `_vorlage`: the last choice
  const ZahlSteuerung _anzahl, _breite, _hoehe;

  void start() override { laden(Einstellungen::instanz().neuesDokument); }

  // ---------------------------------------------------------------- the choice

  void laden(const JsonText& text) {
    // Stored text may be empty, damaged or from other settings. Whatever cannot be read becomes an
    // empty object, and a missing or wrongly typed value gets its default: one upright A4 page,
    // with 210 by 297 in the fields for a custom size.
    const Json j = jsonLesen(text).value_or(Json::object());
    const auto wert = [&](const char* name) { return j.is_object() && j.contains(name) ? j[name] : Json(); };
    const auto alsText = [&](const char* name) { return wert(name).is_string() ? wert(name).get<std::string>() : ""; };
    const auto mass = [&](const char* name, double sonst) {
      return wert(name).is_number() ? wert(name).get<double>() : sonst;
    };
    neuBauen([&] {
      _eigene = wert("eigene") == true;
      _quer = wert("quer") == true;
      _format = papierformat(alsText("format")) ? alsText("format") : "A4";
      _einheit = einheitMit(alsText("einheit")) ? alsText("einheit") : "mm";
    });
    // The number is limited while it still has 64 bits, so a huge value cannot overflow on its way
    // to int: 5000 becomes 999 and 0 becomes 1. Width and height are taken as stored; groesse
    // judges them later.
    const int64_t anzahl = wert("anzahl").is_number_integer() ? wert("anzahl").get<int64_t>() : 1;
    _anzahl.setzen(double(std::clamp<int64_t>(anzahl, 1, MEISTE)));
    _breite.setzen(mass("breite", 210));
    _hoehe.setzen(mass("hoehe", 297));
  }

  // An empty number field leaves its key out, and laden then puts the default in its place. The
  // sizes are stored as typed, in the unit stored beside them.
  JsonText wahl() const {
    Json j{{"eigene", _eigene}, {"format", _format}, {"quer", _quer}, {"einheit", _einheit}};
    if (const auto n = seiten()) j["anzahl"] = *n;
    if (const auto b = _breite.wert()) j["breite"] = *b;
    if (const auto h = _hoehe.wert()) j["hoehe"] = *h;
    return jsonText(j);
  }

  std::optional<int> seiten() const {
    const auto n = _anzahl.wert();
    return n ? std::optional(int(*n)) : std::nullopt;
  }
  // The size in points, already turned to the chosen orientation, or nothing if a custom side is
  // out of range.
  std::optional<std::pair<double, double>> groesse() const {
    double b = 0, h = 0;
    if (_eigene) {
      const double faktor = einheitMit(_einheit)->punkte;
      b = _breite.wert().value_or(0) * faktor;
      h = _hoehe.wert().value_or(0) * faktor;
      // An empty field counts as 0 and so fails the lower limit. The small tolerance is for
      // rounding: 25.4 mm is exactly one inch, but the product may come out a trace below 72.
      if (!(std::min(b, h) >= MIN - 1e-9 && std::max(b, h) <= MAX + 1e-9)) return {};
    } else {
      const Papierformat& f = *papierformat(_format);
      b = f.breite * PUNKTE_JE_MM;
      h = f.hoehe * PUNKTE_JE_MM;
    }
    // Swaps the sides only if they contradict the orientation. A4 is about 595 by 842: upright it
    // stays, as landscape it becomes 842 by 595. A custom size of 300 by 200 set to upright
    // likewise comes out as 200 by 300.
    return _quer == (b > h) ? std::pair(b, h) : std::pair(h, b);
  }

  // ---------------------------------------------------------------- what buttons do

  void fertig() {
    const auto g = groesse();
    const auto n = seiten();
    // The same condition that enables the button, checked again before the values are used. The
    // choice is stored before the answer is given, because the answer ends the dialog.
    if (!g || !n) return;
    Einstellungen& e = Einstellungen::instanz();
    e.neuesDokument = wahl();
    e.speichern();
    ein().aus({*n, g->first, g->second});
  }

  // The iterator points into the list of the settings and equals its end if the name is unknown.
  // It must be used before a template is added or removed.
  static auto vorlageMit(const std::string& name) {
    auto& alle = Einstellungen::instanz().dokumentVorlagen;
    return std::find_if(alle.begin(), alle.end(), [&](const auto& v) { return v.first == name; });
  }

  static Aufgabe<std::optional<std::string>> vorlageBenennen(std::string vorgabe) {
    // The field starts with the name of the current template, all of it selected: confirming at
    // once overwrites that template, typing gives a new name.
    const TextSteuerung name(vorgabe);
    co_return co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
      return DialogRahmen(
          {.titel = tr("Als Vorlage speichern"),
           .inhalt = Eingabe({.steuerung = name,
                              .beschriftung = tr("Name der Vorlage"),
                              .anfangsFokus = true,
                              .allesBeiFokus = true,
                              .beiEnter = [aus](std::string t) { aus(std::move(t)); }})
                         .als("neu_vorlage_name"),
           .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                       Knopf({.text = tr("Speichern"), .bei = [=] { aus(name.text()); }, .stil = KnopfStil::gefuellt})
                           .als("neu_vorlage_ok")},
           .breite = 420});
    });
  }

  Aufgabe<> vorlageSpeichern() {
    const auto antwort = co_await vorlageBenennen(_vorlage);
    const std::string name = getrimmt(antwort.value_or(""));
    // Cancelling, an empty name and one made of spaces all end here. The dialog itself may have
    // been closed while the name was asked for, and then nothing is stored.
    if (name.empty() || !gezeigt()) co_return;
    Einstellungen& e = Einstellungen::instanz();
    // A known name gets the new choice in its old place in the list, so names stay unique, as the
    // search by name requires.
    if (const auto it = vorlageMit(name); it != e.dokumentVorlagen.end()) {
      it->second = wahl();
    } else {
      e.dokumentVorlagen.emplace_back(name, wahl());
    }
    e.speichern();
    neuBauen([&] { _vorlage = name; });
  }

  void vorlageLoeschen() {
    Einstellungen& e = Einstellungen::instanz();
    // The lookup needs the name, so it is cleared only after the removal. The fields are not
    // loaded again: what was set stays in the dialog, and the list goes back to the last choice.
    if (const auto it = vorlageMit(_vorlage); it != e.dokumentVorlagen.end()) e.dokumentVorlagen.erase(it);
    e.speichern();
    neuBauen([&] { _vorlage.clear(); });
  }

  void vorlageWaehlen(std::string name) {
    const Einstellungen& e = Einstellungen::instanz();
    // The lookup comes before the move, which leaves name without a dependable content. If the
    // template is gone, laden gets an empty text and sets the defaults.
    const auto it = vorlageMit(name);
    _vorlage = std::move(name);
    laden(_vorlage.empty() ? e.neuesDokument : it == e.dokumentVorlagen.end() ? "" : it->second);
  }

  // ---------------------------------------------------------------- how it looks

  static Knoten zeile(std::string titel, Kinder rechts) {
    return Zeile({Text(std::move(titel)).groesse(120, -1), Zeile(std::move(rechts), 6).dehnen()}, 8);
  }

  Knoten vorlagen() {
    // The first entry has an empty value, the same mark that an empty _vorlage uses for the last
    // choice. It is no stored template, so the button for deleting is off while it is chosen.
    std::vector<Wahl> werte{{.wert = "", .text = tr("Zuletzt verwendet"), .schluessel = "zuletzt"}};
    for (const auto& [name, wahl] : Einstellungen::instanz().dokumentVorlagen)
      werte.push_back({.wert = name, .text = name});
    return zeile(
        tr("Vorlage"),
        {Auswahl({.werte = std::move(werte),
                  .wert = _vorlage,
                  .bei = [this](std::string v) { vorlageWaehlen(std::move(v)); }})
             .als("neu_vorlage")
             .dehnen(),
         SymbolKnopf({.symbol = "speichern",
                      .hinweis = tr("Als Vorlage speichern …"),
                      .bei = [this] { return vorlageSpeichern(); }})
             .als("neu_vorlage_speichern"),
         SymbolKnopf({.symbol = "loeschen", .hinweis = tr("Vorlage löschen"), .bei = [this] { vorlageLoeschen(); }})
             .als("neu_vorlage_loeschen")
             .aktiv(!_vorlage.empty())});
  }

  Kinder masse() {
    if (!_eigene) {
      std::vector<Wahl> werte;
      std::string_view gruppe;
      for (const Papierformat& f : PAPIERFORMATE) {
        // Puts a heading in front of each group: exchange stores the new group and returns the one
        // before, so the two differ only at a change. This needs the formats of a group to stand
        // together in the table. A heading cannot be chosen, and its # keeps its value apart from
        // the names of formats.
        if (std::exchange(gruppe, f.gruppe) != f.gruppe)
          werte.push_back({.wert = "#" + std::string(f.gruppe),
                           .text = f.gruppe == "ISO" ? tr("ISO") : tr("ANSI (US)"),
                           .aktiv = false});
        werte.push_back({.wert = std::string(f.name),
                         .text = std::string(f.name) + "  (" + zahl(f.breite) + " × " + zahl(f.hoehe) + " mm)"});
      }
      return {zeile(tr("Größe"), {Auswahl({.werte = std::move(werte),
                                           .wert = _format,
                                           .bei = [this](std::string f) { neuBauen([&] { _format = std::move(f); }); }})
                                      .als("neu_format")
                                      .dehnen()})};
    }
    std::vector<Wahl> werte;
    for (const Einheit& e : EINHEITEN) werte.push_back({.wert = std::string(e.name), .text = std::string(e.name)});
    return {
        zeile(tr("Breite"), {mass(_breite, "neu_breite")}), zeile(tr("Höhe"), {mass(_hoehe, "neu_hoehe")}),
        zeile(tr("Einheit"), {Auswahl({.werte = std::move(werte),
                                       .wert = _einheit,
                                       .bei = [this](std::string e) { neuBauen([&] { _einheit = std::move(e); }); }})
                                  .als("neu_einheit")
                                  .dehnen()})};
  }

  Knoten mass(const ZahlSteuerung& wert, const char* schluessel) {
    // The limits are converted to the unit shown: in inches the field allows 1 to 200, in
    // millimetres 25.4 to 5080. A change of unit keeps the typed number and does not convert it.
    const double faktor = einheitMit(_einheit)->punkte;
    return Zahlfeld({.steuerung = wert,
                     .beiAenderung = [this](std::optional<double>) { neuBauen(); },
                     .min = MIN / faktor,
                     .max = MAX / faktor,
                     .nachkomma = 2,
                     .einheit = _einheit})
        .als(schluessel)
        .dehnen();
  }

  Knoten anzahl() {
    const auto n = seiten();
    // The buttons work with the number from the last build. They may use it without a check
    // because they are off while the field is empty, and also where the step would leave 1 to 999.
    // Each click rebuilds the dialog and so gives them the new number.
    const auto schritt = [this, n](const char* schluessel, const char* symbol, std::string hinweis, int um) {
      return SymbolKnopf({.symbol = symbol,
                          .hinweis = std::move(hinweis),
                          .bei = [this, n, um] { neuBauen([&] { _anzahl.setzen(*n + um); }); }})
          .als(schluessel)
          .aktiv(n && *n + um >= 1 && *n + um <= MEISTE);
    };
    return zeile(tr("Seiten"),
                 {Zahlfeld({.steuerung = _anzahl,
                            .beiAenderung = [this](std::optional<double>) { neuBauen(); },
                            .min = 1,
                            .max = MEISTE,
                            .knoepfe = false})
                      .als("neu_anzahl")
                      .dehnen(),
                  schritt("neu_weniger", "minus", tr("Weniger"), -1), schritt("neu_mehr", "plus", tr("Mehr"), 1)});
  }

  Knoten bauen() override {
    // Worked out once, so the preview and the OK button judge the same size. The preview shows
    // millimetres whatever the unit, with the sides already in their final order.
    const auto g = groesse();
    Kinder k(vorlagen(),
             zeile(tr("Typ"), {Segmente({.werte = {{.wert = "standard", .text = tr("Standard")},
                                                   {.wert = "eigene", .text = tr("Eigene")}},
                                         .wert = _eigene ? "eigene" : "standard",
                                         .bei = [this](std::string w) { neuBauen([&] { _eigene = w == "eigene"; }); }})
                                   .als("neu_typ")}),
             masse(),
             zeile(tr("Ausrichtung"),
                   {Segmente({.werte = {{.wert = "hoch", .text = tr("Hochformat"), .symbol = "hochformat"},
                                        {.wert = "quer", .text = tr("Querformat"), .symbol = "querformat"}},
                              .wert = _quer ? "quer" : "hoch",
                              .bei = [this](std::string w) { neuBauen([&] { _quer = w == "quer"; }); }})
                        .als("neu_ausrichtung")}),
             anzahl(),
             (g ? Text(tr("{0} × {1} mm", {zahl(g->first / PUNKTE_JE_MM), zahl(g->second / PUNKTE_JE_MM)}))
                : Text(tr("Ungültige Größe (1 bis 200 Zoll je Seite)")).klasse("fehler"))
                 .als("neu_vorschau"));
    return DialogRahmen(
        {.titel = tr("Neues leeres Dokument"),
         .inhalt = Spalte(std::move(k), 10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus = ein().aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("OK"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt})
                         .als("neu_ok")
                         .aktiv(g && seiten())}});
  }
};

}  // namespace

// The result is empty if the dialog was cancelled. Otherwise it holds the number of pages and the
// width and height in points.
Aufgabe<std::optional<NeuesDokument>> neuesDokumentDialog() {
  return dialogZeigen<NeuesDokument>([](Ausgang<NeuesDokument> aus) { return teil<Dialog>({aus}); });
}

}  // namespace ostrel
