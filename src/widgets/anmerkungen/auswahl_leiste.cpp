/*
 * Builds the bar over the selected annotations and turns its buttons and menus into commands.
 * start() gives the annotation layer a hook that answers with a Leiste. The Leiste keeps no
 * selection of its own: bauen() reads it from the AnmerkungsSteuerung, lets the main annotation
 * decide which buttons appear, and counts the others for aligning. A menu choice comes back as a
 * string id, which its callback turns into a value for AnmerkungsBefehle or MassstabBefehle. These
 * callbacks hold the editor and not the bar, because the bar may be gone by the time the choice
 * arrives.
 */
#include "widgets/anmerkungen/auswahl_leiste.h"

#include <algorithm>

#include "data/modell/text/text_einrasten.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/massstab_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

using Liste = AnmerkungsBefehle::Liste;

// One line of the arranging menu. An entry without an id stands for a separator, so id must be
// checked before the other fields are used.
struct Anordnung {
  const char *id, *symbol;
  std::string_view titel;
  void (*tun)(AnmerkungsBefehle& b, int seite, const Liste& alle);
  bool (*fuer)(const Anmerkung& a) = nullptr;  // one of them must be such; none: for all
};
// The direction is a template argument, so that each instance is a plain function that fits the
// pointer tun and the table can stay constexpr. The two templates below work the same way.
template <Stapel wohin>
void stapeln(AnmerkungsBefehle& b, int seite, const Liste& alle) {
  b.umstapeln(seite, alle, wohin);
}
template <int grad>
void drehen(AnmerkungsBefehle& b, int seite, const Liste& alle) {
  b.drehen(seite, alle, grad);
}
template <bool waagrecht>
void spiegeln(AnmerkungsBefehle& b, int seite, const Liste& alle) {
  b.spiegeln(seite, alle, waagrecht);
}
// The order here is the order in the menu. Titles are only marked for translation; tr() looks them
// up when the menu is built. The ids must differ, since the choice is found again by its id.
constexpr Anordnung ANORDNEN[] = {
    {"nach_vorn", "nach_vorn", trSpaeter("Nach vorn"), stapeln<Stapel::nachVorn>},
    {"vordergrund", "in_vordergrund", trSpaeter("In den Vordergrund"), stapeln<Stapel::vordergrund>},
    {"nach_hinten", "nach_hinten", trSpaeter("Nach hinten"), stapeln<Stapel::nachHinten>},
    {"hintergrund", "in_hintergrund", trSpaeter("In den Hintergrund"), stapeln<Stapel::hintergrund>},
    {},
    {"drehen_links", "drehen_links", trSpaeter("90° gegen den Uhrzeigersinn drehen"), drehen<-90>, drehbar},
    {"drehen_rechts", "drehen_rechts", trSpaeter("90° im Uhrzeigersinn drehen"), drehen<90>, drehbar},
    {"drehen_180", "drehen_180", trSpaeter("Um 180° drehen"), drehen<180>, drehbar},
    {},
    {"spiegeln_waagrecht", "spiegeln_waagrecht", trSpaeter("Waagrecht spiegeln"), spiegeln<true>, lageAenderbar},
    {"spiegeln_senkrecht", "spiegeln_senkrecht", trSpaeter("Senkrecht spiegeln"), spiegeln<false>, lageAenderbar},
    {},
    {"duplizieren", "duplizieren", trSpaeter("Duplizieren"),
     [](AnmerkungsBefehle& b, int seite, const Liste& alle) { b.duplizieren(seite, alle); }}};
// The first value is more than a key: it is handed to schreibweiseAendern as the way of writing,
// so it must be one that function knows.
constexpr std::pair<const char*, std::string_view> SCHREIBWEISEN[] = {{"gross", trSpaeter("GROSSBUCHSTABEN")},
                                                                      {"klein", trSpaeter("kleinbuchstaben")},
                                                                      {"satz", trSpaeter("Satzanfang groß")},
                                                                      {"woerter", trSpaeter("Wörter Groß")}};
// Symbols indexed by the value of Ausrichtung. A new value in that enum needs its symbol at the
// same position here, or the lookup in ausrichten() goes wrong.
constexpr const char* AUSRICHTEN[] = {
    "ausrichten_links", "ausrichten_mitte",    "ausrichten_rechts",   "ausrichten_oben", "ausrichten_mitte_senkrecht",
    "ausrichten_unten", "verteilen_waagrecht", "verteilen_senkrecht", "gleiche_breite",  "gleiche_hoehe",
    "gleiche_groesse",  "abstand_waagrecht",   "abstand_senkrecht"};

struct Eingaben {
  EditorPtr editor;
};
class Leiste : public ZustandMit<Eingaben> {
  // One anchor for each menu, attached to its button, so that the menu opens there.
  const Anker _schreibweise, _messung, _ausrichten, _anordnen;

  EditorKontext& e() const { return *ein().editor; }
  AnmerkungsSteuerung& st() const { return *e().teil<AnmerkungsTeil>()->steuerung; }
  AnmerkungsBefehle& b() const { return *e().teil<AnmerkungsBefehle>(); }

  static Knoten knopf(const char* schluessel, const char* symbol, std::string hinweis, Rueckruf<> bei,
                      bool gewaehlt = false) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei), .gewaehlt = gewaehlt})
        .als(schluessel);
  }
  // A button that opens a menu and passes the chosen id to bei. That call comes after a wait, so
  // bei must not use the bar itself; the callers capture the editor for this reason.
  Knoten menue(const char* schluessel, const char* symbol, std::string hinweis, const Anker& ort,
               std::vector<MenueZeile> zeilen, std::function<void(const std::string&)> bei) {
    return knopf(schluessel, symbol, std::move(hinweis),
                 [this, ort, zeilen = std::move(zeilen), bei = std::move(bei)]() -> Aufgabe<> {
                   const auto halter = ein().editor;  // the bar may go while its menu is open
                   const auto wahl = co_await menueZeigen(ort, zeilen);
                   // Nothing happens if the menu closes without a choice, or if the editor is no
                   // longer shown by then.
                   if (wahl && halter->gezeigt()) bei(*wahl);
                 })
        .anker(ort);
  }

  // The length is a template parameter because the colour lists for markers and for other
  // annotations are arrays passed by reference.
  template <size_t N>
  Kinder farben(const Anmerkung& a, const werkzeuge::Farbwahl (&liste)[N]) {
    // A dot is marked only if its colour equals that of the annotation exactly, so a colour from
    // elsewhere marks none. On a locked annotation the dots have an empty callback and only show
    // the colour.
    return jedes(liste, [&](const werkzeuge::Farbwahl& f) {
      return FarbPunkt(
                 {.farbe = f.farbe,
                  .ausgewaehlt = f.farbe == a.farbe,
                  .beiTippen = a.gesperrt ? Rueckruf<>() : [this, farbe = f.farbe] { b().stil({.farbe = farbe}); },
                  .groesse = 22})
          .hinweis(tr(f.name))
          .als("leiste_farbe_" + std::string(f.name));
    });
  }

  Knoten schreibweise() {
    std::vector<MenueZeile> zeilen;
    for (const auto& [id, text] : SCHREIBWEISEN)
      zeilen.push_back({.id = std::string("schreibweise_") + id, .text = tr(text)});
    return menue("leiste_schreibweise", "schreibweise", tr("Groß-/Kleinschreibung"), _schreibweise, std::move(zeilen),
                 [e = ein().editor](const std::string& id) {
                   // Cuts off the prefix up to the first underscore: "schreibweise_gross" has it
                   // at index 12, which leaves "gross".
                   const std::string art = id.substr(id.find('_') + 1);
                   // Annotations are not changed in place. The callback answers with a copy whose
                   // text is rewritten, and auswahlAendern puts it in place of the main selected
                   // one.
                   e->gewiss<AnmerkungsBefehle>()->auswahlAendern([&](const Anmerkung& a) {
                     return a.kopie([&](AnmerkungsDaten& k) { k.text = schreibweiseAendern(a.text, art); });
                   });
                 });
  }

  Knoten messung(const std::vector<MessZiel>& ziele) {
    std::vector<MenueZeile> zeilen;
    for (const MessZiel z : ziele)
      zeilen.push_back({.id = "messung_" + std::string(nameVon(z)), .text = tr(bezeichnungVon(z))});
    return menue("leiste_messung", "massstab", tr("Messung"), _messung, std::move(zeilen),
                 [e = ein().editor](const std::string& id) {
                   // The id was made with nameVon, and ausName reads it back. A name that it does
                   // not know gives no value, and nothing is converted.
                   if (const auto ziel = ausName<MessZiel>(id.substr(id.find('_') + 1)))
                     e->gewiss<MassstabBefehle>()->umwandeln(*ziel);
                 });
  }

  // anzahl counts the main annotation, too. Ways of aligning that need more than are selected are
  // left out of the menu instead of being greyed.
  Knoten ausrichten(size_t anzahl) {
    std::vector<MenueZeile> zeilen;
    for (const Ausrichtung a : alle<Ausrichtung>())
      if (anzahl >= mindestens(a))
        zeilen.push_back({.id = "ausrichten_" + std::string(nameVon(a)),
                          .text = tr(bezeichnungVon(a)),
                          .symbol = AUSRICHTEN[size_t(a)]});
    return menue("leiste_ausrichten", "ausrichten_links", tr("Ausrichten ({0} gewählt)", {std::to_string(anzahl)}),
                 _ausrichten, std::move(zeilen), [e = ein().editor](const std::string& id) {
                   if (const auto wie = ausName<Ausrichtung>(id.substr(id.find('_') + 1)))
                     ostrel::starten(e->gewiss<AnmerkungsBefehle>()->ausrichten(*wie));
                 });
  }

  Knoten anordnen() {
    const Liste gewaehlt = st().ausgewaehlte();
    // An entry with a condition is active as soon as one unlocked annotation meets it. With a
    // locked and a free one selected, turning is offered if the free one can turn. Entries without
    // a condition are active even if all are locked.
    const auto geht = [&](const Anordnung& was) {
      return !was.fuer ||
             std::ranges::any_of(gewaehlt, [&](const AnmerkungPtr& a) { return !a->gesperrt && was.fuer(*a); });
    };
    std::vector<MenueZeile> zeilen;
    for (const Anordnung& a : ANORDNEN) {
      if (a.id) {
        zeilen.push_back(
            {.id = std::string("anordnen_") + a.id, .text = tr(a.titel), .symbol = a.symbol, .aktiv = geht(a)});
      } else {
        zeilen.push_back({.trenner = true});
      }
    }
    return menue("leiste_anordnen", "nach_vorn", tr("Anordnen"), _anordnen, std::move(zeilen),
                 [e = ein().editor](const std::string& id) {
                   // The selection is read again here, because it may have changed while the menu
                   // was open; if none is left, nothing is done. The whole id is compared, since
                   // ids such as "nach_vorn" contain underscores themselves.
                   const AnmerkungsSteuerung& st = *e->gewiss<AnmerkungsTeil>()->steuerung;
                   for (const Anordnung& a : ANORDNEN)
                     if (a.id && st.auswahl && id == std::string("anordnen_") + a.id)
                       a.tun(*e->gewiss<AnmerkungsBefehle>(), st.auswahl->seite, st.ausgewaehlte());
                 });
  }

  // Without a selection the bar is an empty column. Otherwise the main annotation decides for all:
  // its kind picks the colours (an image has none), and its lock disables the buttons for text,
  // case and measuring. Parts that do not apply are empty nodes. Changing case is offered only if
  // the text is more than blanks, and aligning only if others are selected as well.
  Knoten bauen() override {
    if (!st().auswahl) return Spalte({});
    const Anmerkung& a = *st().auswahl->anmerkung;
    const auto ziele = messUmwandlungen(a);
    const bool text = hatText(a.art);
    return Spalte(
               {Zeile(
                    {a.art == AnmerkungsArt::bild ? Kinder()
                     : istMarkerArt(a.art)        ? farben(a, werkzeuge::markerFarben)
                                                  : farben(a, werkzeuge::farben),
                     text ? knopf("leiste_text", "notiz_stift", tr("Text ändern"), [this] { return b().auswahlText(); })
                                .aktiv(!a.gesperrt)
                          : Knoten(),
                     text && !getrimmt(a.text).empty() ? schreibweise().aktiv(!a.gesperrt) : Knoten(),
                     ziele.empty() ? Knoten() : messung(ziele).aktiv(!a.gesperrt),
                     knopf(
                         "leiste_mehrfach", "alles_auswaehlen", tr("Mehrere auswählen (oder Umschalt+Klick)"),
                         [this] { st().mehrfachUmschalten(); }, st().mehrfach),
                     st().weitere.empty() ? Knoten() : ausrichten(1 + st().weitere.size()), anordnen(),
                     knopf("leiste_eigenschaften", "regler", tr("Eigenschaften …"),
                           [this] { e().neu([&] { e().ansicht.eigenschaftenOffen = true; }); }),
                     knopf("leiste_loeschen", "loeschen", tr("Auswahl löschen"), [this] { b().auswahlLoeschen(); })},
                    4)
                    .rand(8, 4)})
        .klasse("erhoben rahmen schatten");
  }
};

}  // namespace

// The hook lies in a layer that belongs to a part of this same editor. A strong pointer in it
// would let the editor keep itself alive, so it holds a weak one and answers with an empty node
// once the editor is gone.
void AuswahlLeiste::start() {
  e->gewiss<AnmerkungsTeil>()->ebene->haken.auswahlLeiste = [e = std::weak_ptr(e)] {
    const EditorPtr editor = e.lock();
    return editor ? teil<Leiste>({editor}).als("auswahl_leiste") : Knoten();
  };
}

}  // namespace ostrel
