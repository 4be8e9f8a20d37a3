/*
 * Builds the main menu and the list for the command search from one table of command ids. Each id
 * is looked up in the editor when the menu or the search opens. The menu shows commands that are
 * not allowed as inactive rows, while the search leaves them out. Both wait for a choice, check
 * that the editor is still shown and then pass the id to it. The filter for comments is the
 * exception: its rows come from AnmerkungsMenue and run their own actions when chosen in the menu.
 */
#include "widgets/leisten/hauptmenue.h"

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "widgets/kommentare/anmerkungs_menue.h"
#include "widgets/leisten/befehl_suche.h"

namespace ostrel {
namespace {

constexpr std::string_view EINSTELLUNGEN = "einstellungen";

std::string kuerzel(const EditorKontext& e, const Befehl& b) {
  return b.id == "kommentare_aus" && e.ansicht.kommentareAus ? "Strg+8" : b.kuerzel;  // the key that undoes it
}

// Accepts null, so the result of a lookup can go straight in, and after true the pointer may be
// used. A command without a condition of its own counts as visible. Whether it is allowed is a
// separate question for erlaubt().
bool gezeigt(const EditorKontext& e, const Befehl* b) {
  return b && (!b->nurLesen || e.ansicht.modus == EditorModus::lesen) && (!b->sichtbar || b->sichtbar());
}

// The prefix "menue_" is cut off again in zeigen(), so the two have to match. No tick at all
// differs from an empty one: only commands that have a state get a value here.
MenueZeile zeile(const EditorKontext& e, const Befehl& b) {
  return {.id = "menue_" + b.id,
          .text = tr(b.titel),
          .symbol = b.symbol,
          .kuerzel = kuerzel(e, b),
          .aktiv = e.erlaubt(b),
          .haken = b.haken ? std::optional(b.haken()) : std::nullopt,
          .hinweis = b.hinweis ? b.hinweis() : std::string()};
}

// Converts entries with their submenus; an entry without an id becomes a line. The actions are not
// taken along, so zeigen() has to find the entry again by its id.
std::vector<MenueZeile> alsMenue(const std::vector<KontextEintrag>& eintraege) {
  std::vector<MenueZeile> aus;
  for (const KontextEintrag& k : eintraege)
    aus.push_back({.id = k.id,
                   .text = k.text,
                   .symbol = k.symbol,
                   .kuerzel = k.kuerzel,
                   .aktiv = k.aktiv,
                   .haken = k.haken,
                   .trenner = k.id.empty(),
                   .unter = alsMenue(k.unter)});
  return aus;
}

// What comments are shown: by kind, author, mark and state.
MenueZeile anzeigen(const EditorKontext& e) {
  return {.id = "menue_gruppe_anzeigen",
          .text = tr("Anzeigen"),
          .symbol = "filter",
          .unter = alsMenue(e.teil<AnmerkungsMenue>()->anzeige())};
}

// Searches in depth, each entry before its submenu. The result points into the given list, which
// must live as long as it is used.
const KontextEintrag* gefunden(const std::vector<KontextEintrag>& eintraege, const std::string& id) {
  for (const KontextEintrag& k : eintraege) {
    if (k.id == id) return &k;
    if (const KontextEintrag* unter = gefunden(k.unter, id)) return unter;
  }
  return nullptr;
}

// Missing commands must not leave stray lines: a line is added only after a real row, and one left
// at the end is removed. For a, line, b, line, c with b missing, the result is a, line, c.
std::vector<MenueZeile> zeilen(const EditorKontext& e, const MenueGruppe& g) {
  std::vector<MenueZeile> aus;
  for (const std::string_view id : g.befehle) {
    if (id.empty()) {
      if (!aus.empty() && !aus.back().trenner) aus.push_back({.trenner = true});
    } else if (id == "anzeigen") {
      // Stands for a whole submenu and not for a command, hence the check before the lookup.
      if (e.ansicht.modus == EditorModus::lesen) aus.push_back(anzeigen(e));
    } else if (const Befehl* b = e.befehl(id); gezeigt(e, b)) {
      aus.push_back(zeile(e, *b));
    }
  }
  if (!aus.empty() && aus.back().trenner) aus.pop_back();
  return aus;
}

}  // namespace

// Built once and kept. The titles stay untranslated here and go through tr() when shown, so they
// follow a change of language.
const std::vector<MenueGruppe>& hauptmenueGruppen() {
  static const std::vector<MenueGruppe> gruppen = {
      {"datei",
       "dokument",
       trSpaeter("Datei"),
       {"speichern_unter", "netzdrucken", "mail", "mail_alle", "", "pdfa", "platzbedarf", "optimieren", "", "anhaenge",
        "eigenschaften"}},
      {"seiten",
       "seiten",
       trSpaeter("Seiten"),
       {"seiten_ausschneiden",
        "seiten_kopieren",
        "seiten_einfuegen_ablage",
        "einfuegen",
        "leer",
        "ersetzen",
        "teilen",
        "bereich_loeschen",
        "bereich_drehen",
        "auswaehlen",
        "leere_loeschen",
        "doppelte_seiten",
        "pro_blatt",
        "",
        "zuschneiden",
        "groesse",
        "normalisieren",
        "aufteilen",
        "gerade",
        "scans_aufbereiten",
        "als_bild",
        "",
        "beschriftung"}},
      {"gestalten",
       "pinsel",
       trSpaeter("Gestalten"),
       {"kopf", "wasserzeichen", "hintergrund", "ueberlagern", "code", "graustufen", "einfaerben", "schriften", "",
        "text_ersetzen", "tabelle", "objekte", "ebene_neu", "webadressen"}},
      {"kommentare",
       "kommentare",
       trSpaeter("Kommentare"),
       {"kommentar_vor", "kommentar_zurueck", "kommentare_aus", "anzeigen", "kommentarliste", "", "xfdf_import",
        "xfdf_export", "fdf_export", "", "begriffe", "abflachen", "kommentare_loeschen"}},
      {"formular",
       "formular",
       trSpaeter("Formular"),
       {"formular_erkennen", "formular_tabs", "formular_rechenfolge", "formular_zuruecksetzen", "",
        "formular_exportieren", "formular_mail", "formular_importieren", "formular_csv"}},
      {"schuetzen",
       "schild",
       trSpaeter("Schützen"),
       {"schwaerzen", "muster_schwaerzen", "bereinigen", "", "kennwort", "signieren", "signaturen",
        "signaturen_loeschen"}},
      {"exportieren", "export", trSpaeter("Exportieren"), {"word", "excel", "powerpoint", "text_export", "bilder"}},
      {"werkzeuge", "regler", trSpaeter("Werkzeuge"), {"schnappschuss", "ocr", "vergleichen", "barriere", "woerter"}},
      {"ansicht",
       "auge",
       trSpaeter("Ansicht"),
       {"ansicht_zurueck",
        "ansicht_vor",
        "erste_seite",
        "letzte_seite",
        "",
        "zoom_echt",
        "zoom_breite",
        "zoom_seite",
        "zoom_inhalt",
        "zoom_werkzeug",
        "raster",
        "hilfslinien_zeigen",
        "lesemodus",
        "ansicht_rechts",
        "ansicht_links",
        "duenne_linien",
        "transparenzgitter",
        "",
        "geteilt",
        "uebergaenge",
        "hilfslinien",
        "praesentation"}},
  };
  return gruppen;
}

std::vector<Befehl> HauptmenueTeil::befehle() {
  return {{.id = "befehl_suchen",
           .symbol = "suchen",
           .titel = trSpaeter("Befehl suchen …"),
           .aktion = [this] { return suchen(); },
           .kuerzel = "Strg+K"},
          {.id = "hauptmenue",
           .symbol = "menue",
           .titel = trSpaeter("Menü"),
           .aktion = [this] { return zeigen(); },
           .kuerzel = "F10"}};
}

// Answers only for its own slot. The button is the anchor at which zeigen() opens the menu, also
// when that is called by F10.
Knoten HauptmenueTeil::bauen(EditorPlatz platz) {
  if (platz != EditorPlatz::hauptmenue) return nullptr;
  return SymbolKnopf({.symbol = "menue", .hinweis = tr("Menü"), .bei = [this] { return zeigen(); }})
      .anker(_knopf)
      .aktiv(!e->beschaeftigt())
      .als("menue");
}

Aufgabe<> HauptmenueTeil::zeigen() {
  // May be dereferenced without a check, because befehle() of this class registers that command
  // itself.
  std::vector<MenueZeile> alle{zeile(*e, *e->befehl("befehl_suchen")), {.trenner = true}};
  for (const MenueGruppe& g : hauptmenueGruppen()) {
    // The whole form group is left out unless the editor is in reading mode; a group that ends up
    // empty gets no entry either.
    if (g.id == "formular" && e->ansicht.modus != EditorModus::lesen) continue;
    if (auto unter = zeilen(*e, g); !unter.empty())
      alle.push_back({.id = "menue_gruppe_" + std::string(g.id),
                      .text = tr(g.titel),
                      .symbol = std::string(g.symbol),
                      .unter = std::move(unter)});
  }
  if (const Befehl* b = e->befehl(EINSTELLUNGEN)) {
    alle.push_back({.trenner = true});
    alle.push_back(zeile(*e, *b));
  }
  const auto wahl = co_await menueZeigen(_knopf, std::move(alle));
  // While the menu was open the editor may have gone from the screen; nothing must run on it then.
  if (!wahl || !e->gezeigt()) co_return;
  // Fetched again for the actions the rows do not carry. It has to stay in a variable, since k
  // points into it.
  const std::vector<KontextEintrag> anzeige = e->gewiss<AnmerkungsMenue>()->anzeige();
  if (const KontextEintrag* k = gefunden(anzeige, *wahl)) {
    Rueckruf<>(k->aktion)();
  } else {
    // Ids from the filter have no prefix and were tried first. The rest lose its six letters:
    // "menue_leer" runs "leer".
    e->befehlen(wahl->substr(sizeof("menue_") - 1));
  }
}

Aufgabe<> HauptmenueTeil::suchen() {
  std::vector<BefehlZeile> alle;
  // Adds a command only if it can be run now. Empty ids, which are lines in the menu, become null
  // and are refused by gezeigt(), which has to be asked before b is used.
  const auto dazu = [&](std::string_view id, const std::string& gruppe) {
    const Befehl* b = id.empty() ? nullptr : e->befehl(id);
    if (gezeigt(*e, b) && e->erlaubt(*b))
      alle.push_back({b->id, b->symbol, tr(b->titel), b->hinweis ? b->hinweis() : "", kuerzel(*e, *b), gruppe});
  };
  for (const MenueGruppe& g : hauptmenueGruppen()) {
    if (g.id == "formular" && e->ansicht.modus != EditorModus::lesen) continue;
    for (const std::string_view id : g.befehle) {
      dazu(id, tr(g.titel));
      // The submenu itself cannot be searched for, so its entries are offered one by one, as far
      // as they are registered as commands too.
      if (id != "anzeigen" || e->ansicht.modus != EditorModus::lesen) continue;
      for (const KontextEintrag& k : e->gewiss<AnmerkungsMenue>()->anzeige()) dazu(k.id, tr(g.titel));
    }
  }
  dazu(EINSTELLUNGEN, "");
  const auto wahl = co_await befehlSuchen(std::move(alle));
  // The search returns bare command ids, so no prefix has to come off here.
  if (wahl && e->gezeigt()) e->befehlen(*wahl);
}

}  // namespace ostrel
