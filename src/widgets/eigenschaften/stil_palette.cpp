/*
 * A button that opens a menu of saved looks for annotations: formats for the current kind, if it
 * has any, and general comment styles below. Choosing a row closes the menu and returns the action
 * as its result; oeffnen() runs it afterwards, so an action may open a dialog of its own. Formats
 * are kept by the annotation control st(), styles in the settings, which are saved after each
 * change. Actions that ask for a name check again after the dialog that the palette is still
 * shown.
 */
#include "widgets/eigenschaften/stil_palette.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/werkzeug_vorgaben.h"
#include "data/plattform/einstellungen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

constexpr int BREITE = 300, HOECHSTENS = 480;

// Opacity comes from deckung; the alpha byte of f is not used.
void nehmen(cairo_t* c, Farbe f, double deckung = 1) {
  cairo_set_source_rgba(c, (f >> 16 & 255) / 255.0, (f >> 8 & 255) / 255.0, (f & 255) / 255.0, deckung);
}

// Both previews fill this by position, so the order of the fields must not change.
struct Kaestchen {
  Farbe rand, flaeche;
  double breite, deckung = 1;
  bool gefuellt;
};
void kaestchenMalen(cairo_t* c, double b, double h, const Kaestchen& k, double radius) {
  // Insets the path by half the line width so the stroke stays inside: width 4 in a box of 22 puts
  // the path at 2 to 20 and the stroke at 0 to 22.
  const double halb = k.breite / 2;
  abgerundet(c, halb, halb, b - k.breite, h - k.breite, radius);
  if (k.gefuellt) {
    nehmen(c, k.flaeche, k.deckung);
    cairo_fill_preserve(c);
  }
  // With width 0 the outline is fully transparent. The stroke still runs, because it also clears
  // the path, which would otherwise be drawn along with whatever comes next.
  nehmen(c, k.rand, k.breite > 0 ? k.deckung : 0);
  cairo_set_line_width(c, k.breite);
  cairo_stroke(c);
}

Knoten stilVorschau(const KommentarStil& s) {
  // The width is limited for the picture only: 12 is drawn as 5, so the small box is not filled by
  // its own outline. The style keeps its 12.
  const Kaestchen k{s.farbe, s.farbe, std::clamp(s.breite, 1.0, 5.0), s.deckkraft, s.gefuellt};
  return Malen([k](cairo_t* c, double b, double h) { kaestchenMalen(c, b, h, k, 4); }).groesse(22, 22);
}

Knoten formatVorschau(const WerkzeugFormat& f) {
  // A cloudy format gets width 0 here, which hides the straight outline; the bulges below take its
  // place. Without a fill colour the line colour fills the box.
  const Kaestchen k{f.farbe, f.fuellfarbe.value_or(f.farbe), f.wolkig < 1 ? std::clamp(f.breite, 1.0, 4.0) : 0, 1,
                    f.gefuellt};
  const auto malen = [k, text = f.textfarbe, wolke = f.wolkig > 0, farbe = f.farbe](cairo_t* c, double b, double h) {
    kaestchenMalen(c, b, h, k, 3);
    if (wolke) {
      nehmen(c, farbe);
      cairo_set_line_width(c, 1.5);
      for (int i = 0; i < 8; ++i) {  // bulges around the edge
        // 0.785398 is a quarter of pi, so eight steps make a full turn. Each arc spans 3.2
        // radians, about half a circle, centred on the direction w and so bulging outwards.
        const double w = i * 0.785398;
        // Without a new sub-path cairo would join the end of one arc to the start of the next with
        // a straight line.
        cairo_new_sub_path(c);
        cairo_arc(c, b / 2 + b * 0.34 * std::cos(w), h / 2 + h * 0.34 * std::sin(w), 3.4, w - 1.6, w + 1.6);
      }
      cairo_stroke(c);
    }
    // The letter stands for text and is drawn only if the format sets a text colour.
    if (!text) return;
    nehmen(c, *text);
    cairo_select_font_face(c, "sans-serif", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
    cairo_set_font_size(c, 11);
    cairo_move_to(c, b / 2 - 3.5, h / 2 + 4);
    cairo_show_text(c, "T");
  };
  return Malen(malen).groesse(26, 22);
}

// The last two have initialisers so that callers may leave them out.
struct NamensFrage {
  std::string titel, schluessel, hilfe{}, vorgabe{};
};
Aufgabe<std::string> nameErfragen(NamensFrage f) {  // trimmed; empty: none
  // Enter and the save button end the dialog the same way, the button reading from the control the
  // field was given. Cancelling yields no value, which becomes an empty string below, so callers
  // treat it like a blank name.
  const TextSteuerung text(f.vorgabe);
  const auto name = co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    return DialogRahmen(
        {.titel = f.titel,
         .inhalt = Eingabe({.steuerung = text,
                            .beschriftung = tr("Name"),
                            .hilfe = f.hilfe,
                            .anfangsFokus = true,
                            .allesBeiFokus = true,
                            .beiEnter = [aus](std::string t) { aus(std::move(t)); }})
                       .als(f.schluessel + "_name"),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Speichern"), .bei = [=] { aus(text.text()); }, .stil = KnopfStil::gefuellt})
                         .als(f.schluessel + "_ok")},
         .breite = 360});
  });
  co_return getrimmt(name.value_or(""));
}

struct Eingaben {
  EditorPtr editor;
};
// Button and menu in one. It keeps no state of its own apart from the anchor that places the menu;
// everything shown is read afresh from the editor and the settings when the menu is built.
class Palette : public ZustandMit<Eingaben> {
  using Tat = std::function<void()>;  // what a row of the menu does, once that is gone
  using Aus = Ausgang<Tat>;
  const Anker _ort;

  EditorKontext& e() const { return *ein().editor; }
  AnmerkungsSteuerung& st() const { return *e().teil<AnmerkungsTeil>()->steuerung; }
  AnmerkungsBefehle& befehle() const { return *e().teil<AnmerkungsBefehle>(); }

  // The selected annotation comes before the tool, and the tool counts only while drawing. A kind
  // without formats gives nothing, and the menu then leaves out that section.
  std::optional<AnmerkungsArt> art() const {
    const auto a = st().auswahl                    ? std::optional(st().auswahl->anmerkung->art)
                   : st().modus == Modus::zeichnen ? st().werkzeug
                                                   : std::nullopt;
    return a && hatFormate(*a) ? a : std::nullopt;
  }

  // ---------------------------------------------------------------- what the rows do

  void formatWaehlen(AnmerkungsArt art, const WerkzeugFormat& f) {
    // Sets the format for what is drawn next and, if something is selected, applies it there as
    // well.
    st().formatWaehlen(art, f);
    if (st().auswahl) befehle().auswahlAendern([&](const Anmerkung& a) { return f.anwenden(a); });
  }

  // The old name is taken by value, since the coroutine still needs it after the dialog, when the
  // caller's string may be gone.
  Aufgabe<> formatUmbenennen(AnmerkungsArt art, std::string alt) {
    const std::string neu = co_await nameErfragen({tr("Format umbenennen"), "format", {}, alt});
    // The palette may have disappeared while the dialog was open, so this test has to come before
    // st() or e() is used again.
    if (neu.empty() || !gezeigt()) co_return;
    if (!st().eigenesFormatUmbenennen(art, alt, neu)) e().meldung(tr("Der Name „{0}“ ist schon vergeben", {neu}));
  }

  Aufgabe<> formatSpeichern(AnmerkungsArt art) {
    const std::string name = co_await nameErfragen({tr("Format speichern"), "format"});
    if (name.empty() || !gezeigt()) co_return;
    // The selection is looked up after the dialog, not before: with one, the format is read from
    // that annotation, otherwise from the tool's current settings. Choosing it next marks it in
    // the menu.
    const WerkzeugFormat f =
        st().auswahl ? WerkzeugFormat::aus(*st().auswahl->anmerkung, name) : st().aktuellesFormat(art, name);
    st().eigenesFormatSpeichern(art, f);
    st().formatWaehlen(art, f);
  }

  Aufgabe<> stilSpeichern() {
    const std::string name =
        co_await nameErfragen({tr("Stil speichern"), "stil", tr("z. B. Mangel rot, Freigabe grün")});
    if (name.empty() || !gezeigt()) co_return;
    auto& stile = Einstellungen::instanz().stile;
    // Saving under an existing name replaces that style and moves it to the end. Names stay unique
    // this way, which the menu relies on, as they are part of the row keys and deleting goes by
    // name.
    std::erase_if(stile, [&](const KommentarStil& s) { return s.name == name; });
    stile.push_back({name, st().farbe, st().breite, st().deckkraft, st().gefuellt});
    Einstellungen::instanz().speichern();
  }

  // Static, as it needs nothing but the settings; its menu action therefore holds only a name and
  // no pointer to the palette.
  static void stilLoeschen(const std::string& name) {
    std::erase_if(Einstellungen::instanz().stile, [&](const KommentarStil& s) { return s.name == name; });
    Einstellungen::instanz().speichern();
  }

  // ---------------------------------------------------------------- the menu

  static Knoten zeile(const Aus& aus, std::string schluessel, Knoten bild, const std::string& text, Tat tat,
                      bool gewaehlt = false) {
    // A click does not run tat but ends the menu with it as the result; oeffnen() does the rest.
    return Druck({.inhalt = Zeile({std::move(bild), Text(text).dehnen()}, 10).rand(10, 5),
                  .bei = [=] { aus(tat); },
                  .gewaehlt = gewaehlt,
                  .rolle = Rolle::menuezeile,
                  .text = text})
        .klasse("menuezeile")
        .klasseWenn(gewaehlt, "auswahl")
        .als(std::move(schluessel));
  }
  static Knoten knopf(const Aus& aus, std::string schluessel, const char* symbol, std::string hinweis, Tat tat) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = [=] { aus(tat); }, .groesse = 16})
        .als(std::move(schluessel));
  }

  // The section for one kind: own formats with buttons to rename and delete, then the presets
  // without them, then saving and resetting.
  Kinder formate(const Aus& aus, AnmerkungsArt art) {
    // Null if no format is chosen. Otherwise the whole format is compared, not just its name, so a
    // row is marked only when everything in it agrees.
    const WerkzeugFormat* gewaehlt = st().formatVon(art);
    const auto eintrag = [&](const char* woher, const WerkzeugFormat& f, const std::string& name) {
      return zeile(
          aus, std::string("format_") + woher + "_" + f.name, formatVorschau(f), name,
          [this, art, f] { formatWaehlen(art, f); }, gewaehlt && *gewaehlt == f);
    };
    Kinder k{Text(tr("Formate für {0}", {beschreibung(art).name})).klasse("klein blass").rand(10, 6)};
    for (const auto& f : st().eigeneFormate(art)) {
      // A copy, because the actions below run after the menu is gone and a rename or deletion
      // changes the very list f comes from.
      const std::string name = f->name;
      k.dazu(Zeile({eintrag("eigen", *f, name).dehnen(),
                    knopf(aus, "format_umbenennen_" + name, "umbenennen", tr("Umbenennen"),
                          [this, art, name] { starten(formatUmbenennen(art, name)); }),
                    knopf(aus, "format_loeschen_" + name, "loeschen", tr("Löschen"),
                          [this, art, name] { st().eigenesFormatLoeschen(art, name); })})
                 .als("eigen_" + name));
    }
    // The key uses the stored name and the label its translation, so keys do not depend on the
    // language. The prefix keeps a preset apart from an own format of the same name.
    for (const WerkzeugFormat& f : formatVorgaben(art, st().breite)) k.dazu(eintrag("vorgabe", f, tr(f.name)));
    k.dazu(zeile(aus, "format_speichern", Symbol("plus"), tr("Aktuelles Format speichern …"),
                 [this, art] { starten(formatSpeichern(art)); }));
    if (gewaehlt)
      k.dazu(zeile(aus, "format_zuruecksetzen", Symbol("zuruecksetzen"), tr("Format zurücksetzen"),
                   [this, art] { st().formatZuruecksetzen(art); }));
    k.dazu(Trenner());
    return k;
  }

  Knoten menue(const Aus& aus) {
    Kinder k;
    if (const auto a = art()) k.dazu(formate(aus, *a));
    const std::vector<KommentarStil>& stile = Einstellungen::instanz().stile;
    // The action takes the whole style by value, so it does not depend on the list still holding
    // it when it runs.
    for (const KommentarStil& s : stile)
      k.dazu(
          Zeile({zeile(aus, "stil_" + s.name, stilVorschau(s), s.name,
                       [this, s] {
                         befehle().stil(
                             {.breite = s.breite, .deckkraft = s.deckkraft, .farbe = s.farbe, .gefuellt = s.gefuellt});
                       })
                     .dehnen(),
                 knopf(aus, "stil_loeschen_" + s.name, "loeschen", tr("Stil löschen"),
                       [name = s.name] { stilLoeschen(name); })})
              .als("stilzeile_" + s.name));
    // Without styles there is nothing to divide, and the save row follows directly.
    if (!stile.empty()) k.dazu(Trenner());
    k.dazu(zeile(aus, "stil_speichern", Symbol("plus"), tr("Aktuellen Stil speichern …"),
                 [this] { starten(stilSpeichern()); }));
    return Rollen(Spalte(std::move(k)).rand(0, 0, 12, 0), {.maxHoehe = HOECHSTENS}).groesse(BREITE, -1);
  }

  Aufgabe<> oeffnen() {
    // Without a place in the window there is nothing to put the menu next to, so it stays closed.
    const auto ort = _ort.imFenster();
    if (!ort) co_return;
    const auto tat =
        co_await ebeneZeigen<Tat>({.art = EbenenArt::menue, .neben = *ort}, [this](Aus aus) { return menue(aus); });
    // Runs only now, with the menu gone. Dismissing it without a choice leaves tat empty, and the
    // second test covers a palette that vanished while the menu was open, since the actions use
    // its members.
    if (tat && gezeigt()) (*tat)();
  }

  Knoten bauen() override {
    return SymbolKnopf({.symbol = "stil", .hinweis = tr("Kommentarstile"), .bei = [this] { return oeffnen(); }})
        .anker(_ort)
        .als("stil_palette");
  }
};

}  // namespace

Knoten StilPalette(EditorPtr editor) { return teil<Palette>({std::move(editor)}); }

}  // namespace ostrel
