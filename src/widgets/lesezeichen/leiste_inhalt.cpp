// The tab with the contents: the document's bookmarks as a tree, or the headings that were recognised in its text.
#include <algorithm>
#include <cstdio>

#include "data/plattform/protokoll.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "widgets/lesezeichen/leiste_inhalt.h"
#include "widgets/lesezeichen/lesezeichen_befehle.h"

namespace ostrel {
namespace {

// The texts stay untranslated in the table and go through tr() when the menu is built, so they
// follow the language in use then.
struct Menuepunkt {
  const char* id;  // null: a line
  std::string_view text{};
  const char* symbol = "";
};
// The menu of a single bookmark. Its ids go straight to LesezeichenBefehle::ausfuehren, not to the
// editor's commands. An id that is not handled there ends in ordnen(), which returns false, so the
// row would do nothing and show no error.
constexpr Menuepunkt MENUE[] = {{"springen", trSpaeter("Zu Lesezeichen springen"), "lesezeichen"},
                                {"neu", trSpaeter("Neues Lesezeichen"), "lesezeichen_plus"},
                                {nullptr},
                                {"ausschneiden", trSpaeter("Ausschneiden"), "ausschneiden"},
                                {"kopieren", trSpaeter("Kopieren"), "kopieren"},
                                {"einfuegen", trSpaeter("Einfügen"), "einfuegen"},
                                {nullptr},
                                {"umbenennen", trSpaeter("Umbenennen"), "umbenennen"},
                                {"stil", trSpaeter("Farbe und Stil …"), "stil"},
                                {"hierher", trSpaeter("Auf aktuelle Seite setzen")},
                                {"aus_auswahl", trSpaeter("Sprungmarke aus Auswahl")},
                                {nullptr},
                                {"einruecken", trSpaeter("Tiefer einordnen →")},
                                {"ausruecken", trSpaeter("← Höher einordnen")},
                                {"hoch", trSpaeter("Nach oben")},
                                {"runter", trSpaeter("Nach unten")},
                                {nullptr},
                                {"loeschen", trSpaeter("Löschen"), "loeschen"},
                                {"ohne_unterpunkte", trSpaeter("Ohne Unterpunkte löschen")},
                                {"nur_unterpunkte", trSpaeter("Nur Unterpunkte löschen")},
                                {nullptr},
                                {"alle_aus", trSpaeter("Alle ausklappen")},
                                {"alle_ein", trSpaeter("Alle einklappen")},
                                {"ungueltig", trSpaeter("Zum nächsten ungültigen Lesezeichen")}};

// Commands on all bookmarks. They need at least so many of them, or of the headings that stand in for them.
struct Sammelbefehl {
  const char* id;  // null: a line
  // The first number counts real bookmarks and is compared with 0 while headings are shown. The
  // second counts whatever entries the tab lists. So {0, 1} also allows a command on recognised
  // headings, while {1} needs a bookmark.
  size_t lesezeichen = 0, eintraege = 0;
};
// These ids name commands registered with the editor, which supplies title, symbol and permission.
// mehrZeilen() drops an id that is not registered.
constexpr Sammelbefehl MEHR[] = {{"lesezeichen_jede_nte"},
                                 {"lesezeichen_aus_markierungen"},
                                 {"lesezeichen_sortieren", 2},
                                 {"lesezeichen_alphabetisch", 2},
                                 {"lesezeichen_als_text", 1},
                                 {"lesezeichen_als_html", 1},
                                 {nullptr},
                                 {"lesezeichen_aus_text"},
                                 {"lesezeichen_titel", 1},
                                 {"lesezeichen_duplikate", 2},
                                 {"lesezeichen_pruefen", 1},
                                 {nullptr},
                                 {"lesezeichen_verzeichnis", 0, 1},
                                 {"lesezeichen_seiten_sortieren", 2}};

struct Eingaben {
  EditorPtr editor;
  RollSteuerung rollen;
};
// Loads the contents in the background and draws them as a list. The folds are not kept here but
// in LesezeichenBefehle, so that its commands and this tab work on the same set.
class InhaltsZustand : public ZustandMit<Eingaben> {
  // Null until a load has succeeded, and null again after a failed one. With _fehler empty as
  // well, it means the first load is still running.
  std::shared_ptr<const Inhalt> _inhalt;
  std::string _fehler;
  SeitenStand _seiten;
  int _lesezeichen = -1;
  Abo _seite;
  // Holds indices into _inhalt->eintraege, filled anew by falten() on each build. The list
  // translates its row numbers through it.
  std::vector<int> _sichtbar;  // entries that no fold hides

  EditorKontext& e() const { return *ein().editor; }
  std::shared_ptr<LesezeichenBefehle> befehle() const { return e().teil<LesezeichenBefehle>(); }

  void start() override {
    // A page change only redraws, to move the accent to the entries of the current page. Nothing
    // is loaded for it.
    _seite = e().seitenMelder.hoeren([this] { neuBauen(); });
    nachfuehren();
  }
  void eingabenGeaendert(const Eingaben&) override { nachfuehren(); }

  // What was shown stays until the new contents are there.
  void nachfuehren() {
    // Pages and bookmarks have separate states, and a change in either makes the contents stale.
    // Both are noted before the load starts, so a further call during the load does not start a
    // second one for the same state.
    const int lesezeichen = e().bearbeitung->staende().lesezeichen;
    if (_seiten == e().bearbeitung->stand() && _lesezeichen == lesezeichen) return;
    _seiten = e().bearbeitung->stand();
    _lesezeichen = lesezeichen;
    starten(laden(_seiten, lesezeichen));
  }
  Aufgabe<> laden(SeitenStand seiten, int lesezeichen) {
    std::shared_ptr<const Inhalt> inhalt;
    std::string fehler;
    try {
      inhalt = std::make_shared<const Inhalt>(co_await e().inhalt());
    } catch (const std::exception&) {
      // Called inside the handler, while the exception is still the current one, since it gets no
      // argument to read it from.
      fehler = fehlerText();
    }
    // A newer load may have started during the wait. If this one was for bookmark state 4 and
    // _lesezeichen is 5 by now, its result is dropped and the later load delivers.
    if (!gezeigt() || seiten != _seiten || lesezeichen != _lesezeichen) co_return;
    // Both are set together, so a success clears an old error and a failure clears the old
    // contents.
    neuBauen([&] {
      _inhalt = std::move(inhalt);
      _fehler = std::move(fehler);
    });
  }

  // ---------------------------------------------------------------- menus

  Aufgabe<> menue(Punkt unter, InhaltsEintrag x) {
    std::vector<MenueZeile> zeilen;
    for (const Menuepunkt& m : MENUE) {
      if (m.id) {
        zeilen.push_back({.id = m.id, .text = tr(m.text), .symbol = m.symbol});
      } else {
        zeilen.push_back({.trenner = true});
      }
    }
    const auto wahl = co_await kontextmenueWaehlen(unter, std::move(zeilen));
    // The entry is passed along by value because _inhalt can be replaced while the menu is open.
    // ausfuehren() checks its index against the current tree.
    if (wahl && gezeigt()) co_await befehle()->ausfuehren(*wahl, std::move(x));
  }

  std::vector<MenueZeile> mehrZeilen() const {
    std::vector<MenueZeile> zeilen;
    // Headings do not count as bookmarks, so commands that need some are greyed out while headings
    // are shown.
    const size_t anzahl = _inhalt->ausLesezeichen ? _inhalt->eintraege.size() : 0;
    // A line is added only after a real row and never after another line. If no command between
    // two lines is registered, the second line is skipped; one left at the end is taken off after
    // the loop.
    for (const Sammelbefehl& m : MEHR) {
      const Befehl* b = m.id ? e().befehl(m.id) : nullptr;
      if (b)
        zeilen.push_back(
            {.id = b->id,
             .text = tr(b->titel),
             .symbol = b->symbol,
             .aktiv = e().erlaubt(*b) && anzahl >= m.lesezeichen && _inhalt->eintraege.size() >= m.eintraege});
      else if (!m.id && !zeilen.empty() && !zeilen.back().trenner)
        zeilen.push_back({.trenner = true});
    }
    if (!zeilen.empty() && zeilen.back().trenner) zeilen.pop_back();
    return zeilen;
  }
  Aufgabe<> mehr(Anker anker) {
    const auto wahl = co_await menueZeigen(anker, mehrZeilen());
    // Goes through the editor by id, unlike menue(), because these commands need no single
    // bookmark.
    if (wahl && gezeigt()) e().befehlen(*wahl);
  }

  // ---------------------------------------------------------------- rows

  void falten() {
    _sichtbar.clear();
    const auto& zu = befehle()->eingeklappt();
    // The depth of the folded entry whose descendants are being skipped. For depths 0, 1, 2, 1, 0
    // with the first folded, it is 0, the next three are skipped, and the last, not deeper than 0,
    // is shown and sets it anew.
    std::optional<int> ab;  // everything deeper is hidden
    for (size_t i = 0; i < _inhalt->eintraege.size(); ++i) {
      const InhaltsEintrag& x = _inhalt->eintraege[i];
      if (ab && x.tiefe > *ab) continue;
      _sichtbar.push_back(int(i));
      // Reached only for visible entries, so a fold inside a hidden branch has no effect until
      // that branch opens. Folds are kept by bookmark index; headings have none and cannot be
      // folded.
      ab = x.lesezeichenIndex && zu.count(*x.lesezeichenIndex) ? std::optional(x.tiefe) : std::nullopt;
    }
  }

  Knoten titel(const InhaltsEintrag& x) const {
    const bool hier = x.seite == e().seitenIndex();
    // On the current page the entry's own colour gives way, so that the accent class decides.
    const auto farbe = x.farbe && !hier ? std::optional(lesbar(*x.farbe)) : std::nullopt;
    return lesezeichenTitel(x.titel,
                            x.fett         ? 800
                            : x.tiefe == 0 ? 600
                                           : 0,
                            x.kursiv, farbe, 3)
        .klasseWenn(x.tiefe > 0, "klein")
        .klasseWenn(hier, "akzent");
  }

  // k is the index in eintraege, not the row in the list. The ids built from it therefore stay the
  // same when something above is folded.
  Knoten zeile(int k) {
    const InhaltsEintrag& x = _inhalt->eintraege[size_t(k)];
    const std::string nr = std::to_string(k);
    const bool lesezeichen = x.lesezeichenIndex.has_value();
    // The entries stand in reading order with their depth, so an entry has children exactly when
    // the next one is deeper. The last has none.
    const bool unter =
        lesezeichen && size_t(k) + 1 < _inhalt->eintraege.size() && _inhalt->eintraege[size_t(k) + 1].tiefe > x.tiefe;
    // Without children a gap takes the arrow's place, which keeps the titles lined up.
    Knoten pfeil = unter ? SymbolKnopf({.symbol = befehle()->eingeklappt().count(*x.lesezeichenIndex) ? "klappe_rechts"
                                                                                                      : "klappe_runter",
                                        .hinweis = tr("Unterpunkte"),
                                        .bei = [this, x] { return befehle()->ausfuehren("umschalten", x); },
                                        .groesse = 16})
                               .als("lz_klappen_" + nr)
                         : Abstand(26);
    // The button and its handler share this anchor. When tapped, the handler asks for the button's
    // rectangle and opens the menu at its lower left corner, or at the origin if there is no
    // rectangle.
    const Anker anker;
    Knoten knopf = lesezeichen ? SymbolKnopf({.symbol = "mehr_senkrecht",
                                              .hinweis = tr("Lesezeichen bearbeiten"),
                                              .bei =
                                                  [this, anker, x] {
                                                    const Rechteck r = anker.imFenster().value_or(Rechteck{});
                                                    return menue({r.x, r.y + r.h}, x);
                                                  },
                                              .groesse = 16})
                                     .anker(anker)
                                     .als("lesezeichen_menue_" + nr)
                               : Knoten();
    // Each level indents by 14, up to level 12. Depth 3 gives 2 + 14 * 3 = 44, and from depth 12
    // on it stays at 170, so that deep trees leave room for the title.
    constexpr int jeTiefe = 14, tiefste = 12;
    // On the right stands the page's label, or its number counted from 1 if it has no label; an
    // entry without a page that still leads somewhere shows a link symbol. A tap follows the entry
    // if it leads somewhere and otherwise toggles its fold.
    DruckArt druck{
        .inhalt =
            Zeile({std::move(pfeil), titel(x).dehnen(),
                   x.seite >= 0 ? Text(e().bearbeitung->beschriftungVon(x.seite).value_or(std::to_string(x.seite + 1)),
                                       {.kuerzen = false})
                                      .klasse("klein blass")
                   : x.fuehrtWeiter() ? Symbol("link", 14).klasse("blass")
                                      : Knoten(),
                   std::move(knopf)},
                  4)
                .rand(2 + jeTiefe * std::min(x.tiefe, tiefste), 2, lesezeichen ? 2 : 8, 2),
        .bei = [this, x] { x.fuehrtWeiter() ? e().zuInhalt(x) : starten(befehle()->ausfuehren("umschalten", x)); },
        .text = x.titel};
    // Headings get no menu, because ausfuehren() works on a bookmark index and they have none. For
    // bookmarks, it opens where the pointer is.
    if (lesezeichen)
      druck.zweitTipp = druck.langDruck = Rueckruf<Zeiger>([this, x](Zeiger z) { return menue(z.fenster, x); });
    return Druck(std::move(druck)).klasse("ausklapper leicht").als("inhalt_" + nr);
  }

  Knoten kopf() {
    const Anker mehrAnker;
    // Taking over is offered only while headings are listed. An empty list has nothing to take
    // over.
    const bool ueberschriften = !_inhalt->ausLesezeichen && !_inhalt->eintraege.empty();
    Knoten uebernehmen = ueberschriften ? Knopf({.text = tr("Als Lesezeichen übernehmen"),
                                                 .symbol = "liste_haken",
                                                 .bei = [this] { return befehle()->ueberschriftenUebernehmen(); }})
                                              .klasse("klein")
                                              .als("ueberschriften_uebernehmen")
                                        : Knoten();
    return Zeile({Umbruch({Knopf({.text = tr("Lesezeichen"),
                                  .symbol = "lesezeichen_plus",
                                  .bei = [this] { return befehle()->neu(); }})
                               .klasse("klein")
                               .als("lesezeichen_neu"),
                           std::move(uebernehmen)},
                          4, 2)
                      .dehnen(),
                  SymbolKnopf({.symbol = "mehr_senkrecht",
                               .hinweis = tr("Weitere Lesezeichenbefehle"),
                               .bei = [this, mehrAnker] { return mehr(mehrAnker); },
                               .groesse = 18})
                      .anker(mehrAnker)
                      .als("lesezeichen_mehr")
                      .oben()})
        .rand(6, 6, 6, 2);
  }

  static Knoten hinweis(const std::string& text) {
    return Text(text, {.umbruch = true, .ausrichtung = 0.5}).klasse("blass").rand(20).mitte();
  }

  Knoten bauen() override {
    // The error has to be checked first: after a failed load _inhalt is null too, and the spinner
    // would turn for ever.
    if (!_fehler.empty()) return hinweis(tr("Inhalt nicht lesbar: {0}", {_fehler})).als("inhalt_fehler");
    if (!_inhalt) return Kreisel(24).mitte();
    // Needs _inhalt and must run before the list is made, since the row count, the builder and the
    // keys all read _sichtbar.
    falten();
    if (_inhalt->eintraege.empty())
      return Spalte({kopf(), hinweis(tr("Keine Lesezeichen und keine Überschriften gefunden.") + "\n" +
                                     tr("Bei Scans erst die Texterkennung laufen lassen."))
                                 .als("inhalt_leer")
                                 .hoch()});
    return Spalte({kopf(),
                   _inhalt->ausLesezeichen
                       ? Knoten()
                       : Text(tr("Keine Lesezeichen im PDF, Überschriften aus Schriftgröße und Fettdruck erkannt."),
                              {.umbruch = true})
                             .klasse("klein blass")
                             .rand(12, 2, 12, 4)
                             .als("inhalt_erkannt"),
                   Liste({.anzahl = int(_sichtbar.size()),
                          .bauer = [this](int i) { return zeile(_sichtbar[size_t(i)]); },
                          .schluessel = [this](int i) { return "inhalt_" + std::to_string(_sichtbar[size_t(i)]); },
                          .schaetzung = 32,
                          .steuerung = ein().rollen,
                          .oben = 2,
                          .unten = 10})
                       .rand(4, 0, 0, 0)
                       .als("inhaltsliste")
                       .hoch()});
  }
};

}  // namespace

Knoten InhaltsReiter(EditorPtr editor, RollSteuerung rollen) {
  return teil<InhaltsZustand>({std::move(editor), std::move(rollen)});
}

// Wraps the title in a span with markup attributes for weight, slant and colour. Only what is set
// is written, so the rest is inherited from the surrounding text.
Knoten lesezeichenTitel(const std::string& titel, int gewicht, bool kursiv, std::optional<uint32_t> farbe, int zeilen) {
  std::string art;
  if (gewicht) art += " weight=\"" + std::to_string(gewicht) + "\"";
  if (kursiv) art += " style=\"italic\"";
  if (farbe) {
    // Six hex digits and the closing zero. The mask cuts off the top byte, so 0xFFD32F2F becomes
    // "d32f2f"; without it eight digits would not fit.
    char hex[7];
    std::snprintf(hex, sizeof hex, "%06x", *farbe & 0xFFFFFF);
    art += " foreground=\"#" + std::string(hex) + "\"";
  }
  // The title is plain text and must not be read as markup. The ampersand goes first: "A<B"
  // becomes "A&lt;B", while the other order would turn it into "A&amp;lt;B" and show the escape
  // itself.
  const std::string text = ersetzt(ersetzt(titel, "&", "&amp;"), "<", "&lt;");
  return Text("<span" + art + ">" + text + "</span>", {.umbruch = true, .maxZeilen = zeilen, .markup = true});
}

}  // namespace ostrel
