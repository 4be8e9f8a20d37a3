/*
 * Lets the user search, choose and organise stamps, and hands the chosen one out through
 * `ein().aus`. Text and picture stamps alike travel as string keys: sections, favourites and
 * closures hold keys, which `textStempelAus` or `bild` turns back into a stamp. Lasting changes go
 * through `merken`, which rebuilds the dialog and saves the settings; choosing a stamp saves
 * through `benutzt` instead. Steps that await a question or the store check `gezeigt()` before
 * they touch the dialog again, since it may have closed meanwhile.
 */
#include "widgets/einfuegen/stempel_dialog.h"

#include <cairo.h>

#include <algorithm>

#include "data/modell/text/text_format.h"
#include "data/plattform/protokoll.h"
#include "grund/lesetext.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "ui/fragebogen.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

// The ampersand has to go first: "A<B" becomes "A&lt;B", while the other order would escape its
// own result to "A&amp;lt;B". The result is meant for text between tags, not for attributes, as
// quotes stay as they are.
std::string maskiert(const std::string& text) {  // for Pango markup
  return ersetzt(ersetzt(text, "&", "&amp;"), "<", "&lt;");
}

// A name that is typed or one of those that there are.
class SammlungDialog : public Fragebogen<std::string, std::string> {  // the stamp's key
  // Only the text typed for a new collection; the chips answer with their own name and leave this
  // field alone.
  const TextSteuerung _name;

  Knoten bauen() override {
    std::vector<ChipArt> chips;
    // A chip is marked when its collection already holds the key in question. Tapping one only
    // answers with the name; `sammlungWaehlen` changes the lists.
    for (const auto& [name, liste] : Einstellungen::instanz().stempelSammlungen)
      chips.push_back({.text = name,
                       .gewaehlt = std::ranges::find(liste, frage()) != liste.end(),
                       .bei = [this, name] { antworten(name); },
                       .schluessel = "sammlung_" + name});
    // Chip, Enter and button all end in `antworten` with the raw name. Trimming and the test for
    // an empty name are left to `sammlungWaehlen`.
    return DialogRahmen(
        {.titel = tr("Stempelsammlung"),
         .inhalt = Spalte({chips.empty() ? Knoten() : Chips(std::move(chips)),
                           Eingabe({.steuerung = _name,
                                    .beschriftung = tr("Neue Sammlung"),
                                    .beiEnter = [this](std::string text) { antworten(text); }})
                               .als("sammlung_neu")},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("sammlung_ok", tr("Hinzufügen"), [this] { antworten(_name.text()); })},
         .breite = 400});
  }
};

// Asks with the old name and answers with the text as typed. Text and picture stamps share it, so
// each caller applies its own rules for what a name may be.
class NameDialog : public Fragebogen<std::string, std::string> {
  TextSteuerung _name;

  void start() override { _name.setzen(frage()); }

  Knoten bauen() override {
    return DialogRahmen({.titel = tr("Stempel umbenennen"),
                         .inhalt = Eingabe({.steuerung = _name,
                                            .beschriftung = tr("Name"),
                                            .anfangsFokus = true,
                                            .allesBeiFokus = true,
                                            .beiEnter = [this](std::string text) { antworten(text); }})
                                       .als("stempel_neuer_name"),
                         .knoepfe = {abbrechen(), bestaetigen("stempel_umbenennen_ok", tr("Umbenennen"),
                                                              [this] { antworten(_name.text()); })},
                         .breite = 380});
  }
};

struct Eingaben {
  std::string autor;
  std::vector<BildStempel> bilder;
  Ausgang<StempelWahl> aus;
};
// Holds its own copy of the pictures but works directly on the shared settings. Cancelling
// therefore takes back nothing that was already starred, renamed, removed or collected.
class StempelDialog : public ZustandMit<Eingaben> {
  Einstellungen& _e = Einstellungen::instanz();
  // Kept in step by hand after each rename, removal and addition, so the list need not be read
  // from the store again.
  std::vector<BildStempel> _bilder;
  const TextSteuerung _suche, _eigen;
  const Anker _neu;
  uint32_t _farbe = STEMPEL_FARBEN[0];
  TextSchrift _schrift = TextSchrift::helvetica;
  // While it is not empty, `eigenerSchluessel` gives no key; a change of the own text clears it.
  std::string _fehler;  // about the own text

  void start() override {
    _bilder = ein().bilder;
    // The filter is applied while the sections are built, so a new search text needs nothing but a
    // rebuild.
    _suche.hoeren([this] { neuBauen(); });
    // Without this a single refused text would block the own stamp for good, because
    // `eigenerSchluessel` tests the sentence as well as the text.
    _eigen.hoeren([this] { neuBauen([&] { _fehler.clear(); }); });
  }

  template <class F>
  void merken(F aenderung) {  // in the settings
    // The change runs as part of the rebuild and before the save, so that both the screen and the
    // stored settings have it.
    neuBauen(std::move(aenderung));
    _e.speichern();
  }

  // Builds the key of each picture's name and compares, rather than taking the key apart. Gives
  // null for a text stamp and for a picture that is gone. The pointer leads into `_bilder` and is
  // good only until that vector changes.
  const BildStempel* bild(const std::string& schluessel) const {
    const auto ort = std::ranges::find_if(
        _bilder, [&](const BildStempel& b) { return bildStempelSchluessel(b.name) == schluessel; });
    return ort == _bilder.end() ? nullptr : &*ort;
  }

  // ---------------------------------------------------------------- choosing

  void benutzt(const std::string& schluessel) {
    // What goes into the history is the plain key, without the date and author that may be added
    // to the text on the page.
    stempelOrdnen(_e, [&] { _e.stempelZuletzt = verlaufMit(_e.stempelZuletzt, schluessel); });
    // Saves without a rebuild, since both callers answer the dialog straight afterwards.
    _e.speichern();
  }

  // Tries the key as a picture, then as a text; a key that is neither does nothing. A picture
  // leaves `text` at its default, a text leaves `bild` empty.
  void nehmen(const std::string& schluessel) {
    if (const BildStempel* b = bild(schluessel)) {
      const BildStempel stempel = *b;
      benutzt(schluessel);
      return ein().aus({.bild = stempel});
    }
    const auto s = textStempelAus(schluessel);
    if (!s) return;
    benutzt(schluessel);
    // The words are completed only here, on the way out, with the author and, depending on the
    // setting, the date. The colour is the one in the key, not the `lesbar` one that the list
    // shows.
    ein().aus({{textStempelText(stempelWorte(schluessel), ein().autor, _e.stempelMitDatum), s->farbe}});
  }

  // What is typed, as a key; nothing, and a sentence below the field, when it cannot be a stamp.
  std::optional<std::string> eigenerSchluessel() {
    // Trimmed and put in capitals by the rules of the active language, just as `textUmbenennen`
    // does, so typed and renamed stamps get keys of the same form.
    const std::string text = gross(getrimmt(_eigen.text()), Sprache::aktiv().c_str());
    // Text and colour share one string in the key, and the bar is kept out of the text here and in
    // `textUmbenennen`.
    if (text.find('|') != std::string::npos)
      neuBauen([&] { _fehler = tr("Der Text eines Stempels darf kein „|“ enthalten"); });
    // An empty field ends here without a sentence; a text such as "A|B" ends here with the one
    // that was just set.
    if (text.empty() || !_fehler.empty()) return std::nullopt;
    return textStempelSchluessel(text, _farbe);
  }

  // The font is not part of the key or of the answer; it is kept in the settings under the key. It
  // has to be there before `benutzt`, whose save then writes font and history together.
  void eigenenNehmen() {
    const auto schluessel = eigenerSchluessel();
    if (!schluessel) return;
    // No entry means Helvetica. Erasing first lets a stamp once stored with Times return to
    // Helvetica; otherwise the old entry would stay.
    _e.stempelSchriften.erase(*schluessel);
    if (_schrift != TextSchrift::helvetica) _e.stempelSchriften[*schluessel] = familie(_schrift);
    benutzt(*schluessel);
    ein().aus({{textStempelText(textStempelAus(*schluessel)->text, ein().autor, _e.stempelMitDatum), _farbe}});
  }

  // ---------------------------------------------------------------- organising

  Aufgabe<> sammlungWaehlen(std::string schluessel) {
    // The key comes by value because the coroutine goes on after the closure or string it was
    // called with may be gone.
    const auto antwort = co_await ausfuellen<SammlungDialog>(schluessel);
    // A dismissed question and a blank name both become the empty string and so change nothing.
    const std::string name = getrimmt(antwort.value_or(""));
    if (name.empty() || !gezeigt()) co_return;
    merken([&] {
      stempelOrdnen(_e, [&] { _e.stempelSammlungen = sammlungUmschalten(_e.stempelSammlungen, name, schluessel); });
    });
  }

  Aufgabe<> textUmbenennen(std::string schluessel) {
    // Relies on a key that reads as text: `griffe` calls this only for stamps without a picture,
    // and `passt` has dropped keys that are neither.
    const TextStempel alt = *textStempelAus(schluessel);
    const auto antwort = co_await ausfuellen<NameDialog>(alt.text);
    const std::string text = gross(getrimmt(antwort.value_or("")), Sprache::aktiv().c_str());
    // Compared after capitals were made, so typing "neu" over "NEU" counts as no change.
    if (text.empty() || text == alt.text || !gezeigt()) co_return;
    if (text.find('|') != std::string::npos)
      co_return meldungZeigen(tr("Der Text eines Stempels darf kein „|“ enthalten"));
    // Only the words change; the colour is carried over from the old key. If the result is the key
    // of a standard stamp, the settings stay as they are.
    const std::string neu = textStempelSchluessel(text, alt.farbe);
    if (!istStandardStempel(neu)) merken([&] { stempelSchluesselErsetzen(_e, schluessel, neu); });
  }

  // Keeps what the store refuses, and says why.
  Aufgabe<bool> imSpeicher(Aufgabe<> arbeit) {
    std::string fehler;
    try {
      // Awaited inside the `try`, so that what the task throws arrives here and not in the caller.
      co_await std::move(arbeit);
    } catch (...) {
      fehler = fehlerText();
    }
    if (!fehler.empty()) meldungZeigen(tr("Fehler: {0}", {fehler}), {.fehler = true});
    // True means two things: the work succeeded and the dialog is still there, so a caller may go
    // on with its members. False can also follow work that succeeded, when the dialog was closed
    // meanwhile.
    co_return fehler.empty() && gezeigt();
  }

  Aufgabe<> bildUmbenennen(std::string alt) {
    // Unlike a text stamp, a picture name is not refused for a separator; it goes through
    // `ohneTrenner`, and what is left is compared and used.
    const std::string neu = ohneTrenner((co_await ausfuellen<NameDialog>(alt)).value_or(""));
    if (neu.empty() || neu == alt || !gezeigt()) co_return;
    // Asked twice: first the dialog's own list, then the store, which writes its verdict into the
    // same variable.
    bool frei = !bild(bildStempelSchluessel(neu));
    // Captures nothing and takes the names by value, so the running coroutine does not depend on
    // the lambda object. The pointer holds because `bildUmbenennen` waits until the work is done.
    const auto umbenennen = [](std::string a, std::string n, bool* gut) -> Aufgabe<> {
      *gut = co_await BildStempelSpeicher::umbenennen(a, n);
    };
    // A name already in the list skips the store and goes straight to the message below. A false
    // from `imSpeicher` ends silently, as the error was shown or the dialog is gone.
    if (frei && !co_await imSpeicher(umbenennen(alt, neu, &frei))) co_return;
    if (!frei) co_return meldungZeigen(tr("Diesen Namen gibt es schon"));
    // Name and key must change together: a key in the settings is shown only if `bild` finds a
    // picture whose name gives that key.
    merken([&] {
      for (BildStempel& b : _bilder)
        if (b.name == alt) b.name = neu;
      stempelSchluesselErsetzen(_e, bildStempelSchluessel(alt), bildStempelSchluessel(neu));
    });
  }

  // ✕ looks like "take out of this list": what it deletes can come back.
  struct Listen {
    // Whole lists instead of the one entry, so that undoing also restores the old positions,
    // collections, size and font.
    StempelListe favoriten, zuletzt;
    StempelSammlungen sammlungen;
    std::map<std::string, std::array<double, 2>> groessen;
    std::map<std::string, std::string> schriften;
  };
  // `zurueck` brings back what lies outside the settings, the picture; for a text stamp it is
  // empty and skipped.
  void entfernt(const std::string& name, const Listen& vorher, std::function<Aufgabe<>()> zurueck) {
    // The message can outlast the dialog. The closure therefore has its own reference to the
    // settings and a weak pointer to the dialog, and restores the lists even when there is nothing
    // left to rebuild.
    meldungZeigen(tr("Stempel gelöscht: {0}", {name}),
                  {.aktion = tr("Rückgängig"),
                   .bei = [vorher, zurueck, &e = _e, ich = weak_from_this(), this]() -> Aufgabe<> {
                     // Comes before the lists, so that their keys find a picture again. If it
                     // throws, the settings remain untouched.
                     if (zurueck) co_await zurueck();
                     e.stempelFavoriten = vorher.favoriten;
                     e.stempelZuletzt = vorher.zuletzt;
                     e.stempelSammlungen = vorher.sammlungen;
                     e.stempelGroessen = vorher.groessen;
                     e.stempelSchriften = vorher.schriften;
                     e.speichern();
                     // The weak pointer is tested first, because `gezeigt()` may be called only on
                     // a dialog that still exists.
                     if (ich.lock() && gezeigt()) neuBauen();
                   },
                   .ms = 8000,  // it lies over the buttons
                   .schliessbar = true});
  }
  Listen listen() const {
    // The order must follow the fields of `Listen`: favourites and recent stamps have the same
    // type, so swapping them would still compile.
    return {_e.stempelFavoriten, _e.stempelZuletzt, _e.stempelSammlungen, _e.stempelGroessen, _e.stempelSchriften};
  }

  void textEntfernen(std::string schluessel) {
    // Has to be taken before `merken`, or the undo would restore the lists without the stamp.
    const Listen vorher = listen();
    merken([&] { stempelSchluesselErsetzen(_e, schluessel, std::nullopt); });
    // The text is read from the key itself and so is still at hand after the removal. No `zurueck`
    // is needed, since a text stamp lives in the settings alone.
    entfernt(textStempelAus(schluessel)->text, vorher, {});
  }

  Aufgabe<> bildEntfernen(std::string name) {
    // A full copy including the image data: the undo stores it again after both the store and
    // `_bilder` have let go of it.
    const BildStempel stempel = *bild(bildStempelSchluessel(name));
    const Listen vorher = listen();
    if (!co_await imSpeicher(BildStempelSpeicher::entfernen(name))) co_return;
    merken([&] {
      std::erase_if(_bilder, [&](const BildStempel& b) { return b.name == name; });
      std::erase(_e.stempelFavoriten, bildStempelSchluessel(name));
      std::erase(_e.stempelZuletzt, bildStempelSchluessel(name));
    });
    // Runs at the start of the undo in `entfernt`. The store gets the picture back in any case,
    // the visible list only if the dialog is still open; there it returns at the end.
    entfernt(name, vorher, [stempel, ich = weak_from_this(), this]() -> Aufgabe<> {
      co_await BildStempelSpeicher::hinzufuegen(stempel);
      if (ich.lock() && gezeigt()) neuBauen([&] { _bilder.push_back(stempel); });
    });
  }

  Aufgabe<> neuerStempel() {
    const auto wahl = co_await menueZeigen(
        _neu,
        {{.id = "stempel_neu_datei", .text = tr("Neuer Stempel aus Datei …"), .symbol = "bild"},
         {.id = "stempel_neu_ablage", .text = tr("Neuer Stempel aus der Zwischenablage"), .symbol = "einfuegen"}});
    if (!wahl || !gezeigt()) co_return;
    std::optional<BildStempel> neu;
    // Built like the helper in `bildUmbenennen`: arguments by value, the result through a pointer
    // to a local that outlives the awaited work.
    const auto machen = [](bool ausAblage, std::optional<BildStempel>* aus) -> Aufgabe<> {
      *aus = co_await neuerBildStempel(ausAblage);
    };
    // An empty `neu` without an error means that the user cancelled or that `neuerBildStempel` has
    // already said why.
    if (!co_await imSpeicher(machen(*wahl == "stempel_neu_ablage", &neu)) || !neu) co_return;
    neuBauen([&] {
      // Removes an entry of the same name first, so that the list does not hold two pictures with
      // one key.
      std::erase_if(_bilder, [&](const BildStempel& b) { return b.name == neu->name; });
      _bilder.push_back(*neu);
    });
  }

  // ---------------------------------------------------------------- the stamps

  bool passt(const std::string& schluessel) const {
    // Both sides are folded before they are compared. An empty search is found in every text, so
    // it keeps each key that still stands for a stamp.
    const std::u16string f = gefaltet(zuUtf16(getrimmt(_suche.text())));
    const auto enthaelt = [&](const std::string& text) {
      return gefaltet(zuUtf16(text)).find(f) != std::u16string::npos;
    };
    if (const auto s = textStempelAus(schluessel)) return enthaelt(s->text) || enthaelt(stempelWorte(schluessel));
    const BildStempel* b = bild(schluessel);
    // A picture key without a picture does not fit, whatever the search. `knopf` depends on this
    // when it dereferences its result.
    return b && enthaelt(b->name);
  }

  Kinder griffe(const std::string& schluessel) {
    const bool favorit = std::ranges::find(_e.stempelFavoriten, schluessel) != _e.stempelFavoriten.end();
    Kinder k{
        SymbolKnopf({.symbol = favorit ? "stern_voll" : "stern",
                     .hinweis = favorit ? tr("Aus den Favoriten nehmen") : tr("Zu den Favoriten"),
                     .bei =
                         [this, schluessel] {
                           merken([&] {
                             stempelOrdnen(_e, [&] {
                               _e.stempelFavoriten = favoritUmgeschaltet(_e.stempelFavoriten, schluessel);
                             });
                           });
                         },
                     .groesse = 16})
            .als("stempel_stern")};
    // Standard stamps come from `standardStempel()`, not from the settings, so they get the star
    // but neither renaming nor removal.
    if (istStandardStempel(schluessel)) return k;
    const BildStempel* b = bild(schluessel);
    // The closures below keep copies of name and key and a flag instead of `b`, because `_bilder`
    // may have changed by the time of the tap.
    const std::string name = b ? b->name : "";
    k.dazu(SymbolKnopf(
               {.symbol = "stift",
                .hinweis = tr("Umbenennen"),
                .bei = [=, this,
                        istBild = b != nullptr] { return istBild ? bildUmbenennen(name) : textUmbenennen(schluessel); },
                .groesse = 16})
               .als("stempel_umbenennen"));
    k.dazu(SymbolKnopf({.symbol = "schliessen",
                        .hinweis = tr("Stempel entfernen"),
                        .bei = [=, this, istBild = b != nullptr]() -> Aufgabe<> {
                          if (istBild) co_return co_await bildEntfernen(name);
                          textEntfernen(schluessel);
                        },
                        .groesse = 16})
               .als("stempel_entfernen"));
    return k;
  }

  Knoten textInhalt(const std::string& schluessel, const TextStempel& s) {
    const auto schrift = _e.stempelSchriften.find(schluessel);
    const TextSchrift art =
        schrift == _e.stempelSchriften.end() ? TextSchrift::helvetica : textSchriftAusName(schrift->second);
    // Used for the words and the frame on screen only; the stamp itself keeps the colour of its
    // key.
    const uint32_t farbe = lesbar(s.farbe);
    // Room for "#", six digits and the closing zero. The mask drops the top byte: 0xFF112233
    // becomes "#112233"; unmasked it would need eight digits and be cut off.
    char hex[8];
    std::snprintf(hex, sizeof(hex), "#%06X", farbe & 0xFFFFFF);
    // Pango counts letter spacing in 1024ths of a point, so 384 is 0.375 pt. The words may be the
    // user's own and are escaped, or a "<" in them would break the markup.
    const std::string text = "<span face=\"" + std::string(ersatzSchriften(art)) +
                             "\" weight=\"bold\" letter_spacing=\"384\" foreground=\"" + hex + "\">" +
                             maskiert(stempelWorte(schluessel)) + "</span>";
    const auto rahmen = [farbe](cairo_t* c, double b, double h) {
      // The line is 2 wide and centred on its path. At a width of 100 the path runs from 1 to 99
      // and the stroke from 0 to 100, so nothing is cut off at the edge.
      abgerundet(c, 1, 1, b - 2, h - 2, 5);
      // Needs the namespace, as inside the class the plain name would find the member `nehmen`.
      ostrel::nehmen(c, farbe);
      cairo_set_line_width(c, 2);
      cairo_stroke(c);
    };
    // The frame lies as a second layer over words and buttons, hence `durchlaessig`.
    return Schichten({Zeile({Text(text, {.kuerzen = false, .markup = true}), griffe(schluessel)}, 4).rand(10, 4, 6, 4),
                      Malen(rahmen).platz({.links = 0, .oben = 0, .rechts = 0, .unten = 0}).durchlaessig()});
  }

  Knoten bildInhalt(const std::string& schluessel, const BildStempel& b) {
    return Spalte({Zeile(griffe(schluessel), 2).rechts(), Bild({.daten = b.png, .breite = 112, .hoehe = 60}).mitte(),
                   Text(b.name, {.ausrichtung = 0.5}).klasse("klein").groesse(112, -1)},
                  2)
        .rand(4)
        .klasse("karte");
  }

  // Expects a key that has passed `passt`: without a text stamp, `b` is dereferenced unchecked.
  Knoten knopf(const std::string& vorsatz, const std::string& schluessel) {
    const auto s = textStempelAus(schluessel);
    const BildStempel* b = bild(schluessel);
    const auto sammeln = [this, schluessel](Zeiger) { return sammlungWaehlen(schluessel); };
    // Two stamps may differ only in their colour: the outer key tells them apart.
    return Zeile({Druck({.inhalt = s ? textInhalt(schluessel, *s) : bildInhalt(schluessel, *b),
                         .bei = [this, schluessel] { nehmen(schluessel); },
                         .zweitTipp = sammeln,
                         .langDruck = sammeln,
                         .text = s ? stempelWorte(schluessel) : b->name})
                      .als(s ? "stempel_" + vorsatz + s->text : "bildstempel_" + vorsatz + b->name)})
        .als(schluessel);
  }

  Knoten abschnitt(const std::string& id, const std::string& titel, StempelListe schluessel,
                   const std::string& vorsatz) {
    // Filters its own copy of the list, so searching never alters the favourites or collections in
    // the settings.
    std::erase_if(schluessel, [this](const std::string& k) { return !passt(k); });
    if (schluessel.empty()) return nullptr;
    // Counts the hits, not the whole list: with 8 favourites of which 3 fit the search, the title
    // ends in "(3)".
    return Spalte({Text(titel + " (" + std::to_string(schluessel.size()) + ")").klasse("untertitel"),
                   Umbruch(jedes(schluessel, [&](const std::string& k) { return knopf(vorsatz, k); }))},
                  6)
        .als("stempel_abschnitt_" + id);
  }

  Kinder abschnitte() {
    // Standard stamps and pictures are turned into keys first, so that they can pass through the
    // same `abschnitt` as the stored lists.
    StempelListe standard, bilder;
    for (const TextStempel& s : standardStempel()) standard.push_back(textStempelSchluessel(s.text, s.farbe));
    for (const BildStempel& b : _bilder) bilder.push_back(bildStempelSchluessel(b.name));
    // One stamp can stand in several sections. The prefix keeps the names apart: a text X is
    // "stempel_fav_X" among the favourites and "stempel_X" among the standard stamps.
    Kinder k{abschnitt("favoriten", tr("Favoriten"), _e.stempelFavoriten, "fav_"),
             abschnitt("zuletzt", tr("Zuletzt verwendet"), _e.stempelZuletzt, "zul_")};
    for (const auto& [name, liste] : _e.stempelSammlungen)
      k.dazu(abschnitt("sammlung_" + name, name, liste, "sam_" + name + "_"));
    k.dazu(abschnitt("standard", tr("Standard"), std::move(standard), ""));
    k.dazu(abschnitt("bilder", tr("Eigene Bildstempel"), std::move(bilder), ""));
    return k;
  }

  // ---------------------------------------------------------------- the dialog

  Knoten eigener() {
    std::vector<Wahl> schriften;
    for (const TextSchrift s : {TextSchrift::helvetica, TextSchrift::times, TextSchrift::courier})
      schriften.push_back(wahl(std::string(familie(s)), std::string(familie(s))));
    // Colour and font change only the dialog's state and are not saved on choosing. The
    // placeholder names are passed as an argument to `tr`, so a translation cannot alter them.
    return Spalte(
        {Eingabe({.steuerung = _eigen, .beschriftung = tr("Eigener Stempel"), .fehler = _fehler}).als("stempel_eigen"),
         Zeile({Farbfelder({.farben = {std::begin(STEMPEL_FARBEN), std::end(STEMPEL_FARBEN)},
                            .farbe = _farbe,
                            .bei = [this](uint32_t farbe) { neuBauen([&] { _farbe = farbe; }); }})
                    .als("stempel_farben"),
                Fueller(), Text(tr("Schrift")),
                Auswahl({.werte = std::move(schriften),
                         .wert = std::string(familie(_schrift)),
                         .bei = [this](std::string name) { neuBauen([&] { _schrift = textSchriftAusName(name); }); },
                         .klein = true})
                    .als("stempel_schrift")},
               8),
         Text(tr("Platzhalter, beim Setzen ersetzt: {0}", {"{datum}, {uhrzeit}, {autor}, {datei}, {seite}"}),
              {.umbruch = true})
             .klasse("klein blass")
             .als("stempel_makros")},
        8);
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Stempel"),
         .inhalt = Spalte(
             {Zeile({Eingabe({.steuerung = _suche, .platzhalter = tr("Suchen …"), .symbol = "suchen"})
                         .als("stempel_suche")
                         .dehnen(),
                     Knopf({.text = tr("Neuer Stempel"), .bei = [this] { return neuerStempel(); }, .pfeil = true})
                         .anker(_neu)
                         .als("stempel_neu"),
                     SymbolKnopf({.symbol = "standard_wieder",
                                  .hinweis = tr("Gemerkte Größen löschen"),
                                  .bei = [this] { merken([&] { _e.stempelGroessen.clear(); }); }})
                         .aktiv(!_e.stempelGroessen.empty())
                         .als("stempel_groessen_loeschen")},
                    8),
              Rollen(Spalte(abschnitte(), 14), {.maxHoehe = 320}).als("stempel_liste"),
              Haken({.text = tr("Datum und Name darunter ({0})", {stempelZusatz(jetzt(), ein().autor)}),
                     .an = _e.stempelMitDatum,
                     .bei = [this](bool an) { merken([&] { _e.stempelMitDatum = an; }); }})
                  .als("stempel_datum"),
              eigener()},
             12),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("In Sammlung …"),
                            .bei = [this]() -> Aufgabe<> {
                              // When there is no key, nothing more is to be done here:
                              // `eigenerSchluessel` has already put the sentence below the field
                              // if one is due.
                              if (const auto k = eigenerSchluessel()) co_await sammlungWaehlen(*k);
                            }})
                         .als("stempel_eigen_sammlung"),
                     Knopf({.text = tr("Eigenen Stempel nehmen"),
                            .bei = [this] { eigenenNehmen(); },
                            .stil = KnopfStil::gefuellt})
                         .als("stempel_eigen_ok")},
         .breite = 640,
         .symbol = "stempel"});
  }
};

}  // namespace

Aufgabe<std::optional<StempelWahl>> stempelDialog(std::string autor, std::vector<BildStempel> bilder) {
  // Captures copies, because the dialog may be built after this function has returned and its
  // parameters are gone.
  return dialogZeigen<StempelWahl>([=](Ausgang<StempelWahl> aus) { return teil<StempelDialog>({autor, bilder, aus}); });
}

}  // namespace ostrel
