/*
 * Builds the toolbar, either for commenting or for forms, by the chosen area and the rights in the
 * document. Each build reads mode, tool and selection from the annotation controller; the buttons
 * act on that controller, on the annotation commands or on the editor's named commands. What the
 * bar keeps for itself concerns layout: the anchors of its menus, and whether the groups have room
 * for their titles. The layout reports widths back, and what follows from them is applied by a
 * rebuild after the frame.
 */
#include "widgets/leisten/werkzeugleiste.h"

#include <algorithm>
#include <cmath>

#include "data/dokument/ablage.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "engine/seiteneinheit.h"
#include "l10n/lesbar.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "ui/umbruch_leiste.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/massstab_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/eigenschaften/stil_palette.h"
#include "widgets/formular/feld_dialog.h"
#include "widgets/werkzeuge/fang_menue.h"
#include "widgets/werkzeuge/werkzeug_gruppen.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

constexpr int BREIT = 1100;  // from here on groups show their titles

// Tells for which kinds snapping to straight lines, squares and circles has a use. Shapes drawn
// point by point count as well, except counting marks; without a kind the answer is no.
bool einrastenSinnvoll(std::optional<AnmerkungsArt> art) {
  using enum AnmerkungsArt;
  if (!art) return false;
  switch (*art) {
    case linie:
    case pfeil:
    case messung:
    case rechteck:
    case ellipse:
    case wolke:
      return true;
    default:
      return perPunkte(*art) && *art != zaehlen;
  }
}

// Rounds instead of cutting off: 0.29 * 100 is 28.999... as a double and would become 28.
int prozent(double anteil) { return int(std::lround(anteil * 100)); }
// For the tick in a menu, where a stored value may differ from the listed one in its last digits.
bool gleich(double a, double b) { return std::fabs(a - b) < 0.01; }

struct Eingaben {
  EditorPtr editor;
};
class Leiste : public ZustandMit<Eingaben> {
  // An anchor comes into being when its key is first asked for. Button and menu must use the same
  // key to meet at the same place.
  std::map<std::string, Anker> _orte;  // of the buttons that open a menu
  bool _breit = false;
  // Without the titles of its groups the bar keeps to one row while something is selected: the page stays in its place.
  bool _titelAus = false;
  int _mitTiteln = 0;                 // as wide as the bar was when they went
  std::optional<int> _titelBreite{};  // that they took
  Abo _seite;

  EditorKontext& e() const { return *ein().editor; }
  std::shared_ptr<AnmerkungsSteuerung> steuerung() const { return e().teil<AnmerkungsTeil>()->steuerung; }
  AnmerkungsSteuerung& st() const { return *steuerung(); }
  AnmerkungsBefehle& befehle() const { return *e().teil<AnmerkungsBefehle>(); }

  // Made anew at every call, so the active marks are those of the moment. Handlers therefore keep
  // ids and look the tool up again, not pointers into an earlier result.
  std::vector<WerkzeugGruppe> alleGruppen() const {
    return werkzeugGruppen(steuerung(), [editor = ein().editor](std::string_view id) { editor->befehlen(id); });
  }

  // Null when nothing is selected.
  AnmerkungPtr gewaehlte() const { return st().auswahl ? st().auswahl->anmerkung : nullptr; }
  // The kind the style buttons are about. A selected annotation goes before the tool, and a tool
  // counts only while drawing, so in other modes without a selection there is none.
  std::optional<AnmerkungsArt> art() const {
    if (const AnmerkungPtr a = gewaehlte()) return a->art;
    return st().modus == Modus::zeichnen ? st().werkzeug : std::nullopt;
  }

  // ---------------------------------------------------------------- pieces

  static Knoten knopf(const char* schluessel, const char* symbol, std::string hinweis, Rueckruf<> bei,
                      bool gewaehlt = false) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei), .gewaehlt = gewaehlt})
        .als(schluessel);
  }

  // A button whose menu is made when it opens; `bei` gets the chosen row. It opens below `_orte[schluessel]`.
  Knoten menueKnopf(const std::string& schluessel, std::string hinweis, Knoten inhalt,
                    std::function<std::vector<MenueZeile>()> zeilen, std::function<void(const std::string&)> bei) {
    return Druck({.inhalt = std::move(inhalt).mitte(),
                  .bei = [this, ort = _orte[schluessel], zeilen = std::move(zeilen),
                          bei = std::move(bei)]() -> Aufgabe<> {
                    // The rows are made on the press, not at the build. While the menu is open the
                    // bar may go away; gezeigt() is asked before bei, whose handlers reach back
                    // into this state.
                    const auto wahl = co_await menueZeigen(ort, zeilen());
                    if (wahl && gezeigt()) bei(*wahl);
                  }})
        .klasse("symbolknopf")
        .hinweis(hinweis)
        .vorlesen(hinweis)
        .als(schluessel);
  }

  // menueKnopf only reads the anchor. Here it is set on the button itself, while a tool group sets
  // it on its whole frame, so that the menu opens below both halves.
  Knoten knopfMitMenue(const std::string& schluessel, std::string hinweis, Knoten inhalt,
                       std::function<std::vector<MenueZeile>()> zeilen, std::function<void(const std::string&)> bei) {
    return menueKnopf(schluessel, std::move(hinweis), std::move(inhalt), std::move(zeilen), std::move(bei))
        .anker(_orte[schluessel]);
  }

  Knoten gruppe(const WerkzeugGruppe& g) {
    const Werkzeug& vorn = vorderes(g, st());
    // Looks the id up only in the group this button belongs to. Copies of the ids are captured
    // because g and vorn last no longer than the build.
    const auto waehlen = [this, gruppe = g.id](const std::string& id) {
      for (const WerkzeugGruppe& g : alleGruppen())
        if (const Werkzeug* w = g.id == gruppe ? g.mit(id) : nullptr) werkzeugWaehlen(g, *w, st());
    };
    // Who takes the tool out of the menu again wants to go on with it; the stamp has its palette then.
    const auto nehmen = [this, waehlen](const std::string& id) {
      // Going to the hand first means that waehlen, which fetches the groups again, finds the tool
      // no longer active.
      for (const WerkzeugGruppe& g : alleGruppen())
        if (const Werkzeug* w = g.mit(id); w && w->aktiv && id != "werkzeug_stempel") st().modusSetzen(Modus::hand);
      waehlen(id);
    };
    const auto zeilen = [this, gruppe = g.id] {
      std::vector<MenueZeile> aus;
      for (const WerkzeugGruppe& g : alleGruppen()) {
        if (g.id != gruppe) continue;
        for (const Werkzeug& w : g.werkzeuge)
          aus.push_back({.id = w.id, .text = w.text, .symbol = w.symbol, .haken = w.aktiv});
      }
      return aus;
    };
    const std::string schluessel = "gruppe_" + g.id;
    // Without the title the arrow remains, so the menu can still be reached in a narrow bar.
    Knoten titel =
        Zeile({_breit && !_titelAus ? Text(g.titel).klasse("klein") : Knoten(), Symbol("klappe_runter", 12)}, 3);
    // Two buttons in one frame: the left one takes the front tool at once, the right one opens the
    // menu with the whole group.
    return Zeile({SymbolKnopf(
                      {.symbol = vorn.symbol, .hinweis = vorn.text, .bei = [waehlen, id = vorn.id] { waehlen(id); }})
                      .als(schluessel + "_start"),
                  menueKnopf(schluessel, g.titel, std::move(titel), zeilen, nehmen).klasse("gruppentitel")})
        .anker(_orte[schluessel])
        .klasse("werkzeuggruppe")
        .klasseWenn(vorn.aktiv, "aktiv");
  }

  // ---------------------------------------------------------------- blocks

  bool darfKommentieren() const { return e().bearbeitung->rechte().kommentieren; }

  Kinder bereiche() const {
    const auto bereich = [this](const char* schluessel, const char* symbol, std::string hinweis, Bereich b) {
      return knopf(
          schluessel, symbol, std::move(hinweis), [this, b] { st().bereichSetzen(b); }, st().bereich == b);
    };
    return {bereich("bereich_kommentieren", "kommentar_stift", tr("Kommentieren"), Bereich::kommentieren),
            bereich("bereich_formular", "formular", tr("Formular"), Bereich::formular)};
  }

  // The mode alone is not enough for the highlight, as the zoom tool can be on while the mode is
  // hand.
  Knoten hand() const {
    return knopf(
        "werkzeug_hand", "hand", tr("Verschieben und zoomen"), [this] { st().modusSetzen(Modus::hand); },
        st().modus == Modus::hand && !st().zoomWerkzeug);
  }

  // Empty without a selection; a button that does not fit the annotation is replaced by an empty
  // node.
  Kinder auswahlKnoepfe() const {
    const AnmerkungPtr a = gewaehlte();
    if (!a) return {};
    AnmerkungsBefehle& b = befehle();
    // May be null when the editor has no such command, so it is tested before erlaubt gets it.
    const Befehl* ebene = e().befehl("auswahl_ebene");
    using enum AnmerkungsArt;
    // Only these kinds are scaled as a whole. The two factors cancel out: 0.8 * 1.25 = 1, so
    // smaller and then larger leads back to the old size.
    const bool groesse = a->art == unterschrift || a->art == bild || a->art == stempel;
    return {
        hatText(a->art) ? knopf("auswahl_text", "notiz_stift", tr("Text ändern"), [&b] { return b.auswahlText(); })
                        : Knoten(),
        groesse ? knopf("auswahl_kleiner", "kleiner", tr("Kleiner"), [&b] { b.skalieren(0.8); }) : Knoten(),
        groesse ? knopf("auswahl_groesser", "groesser", tr("Größer"), [&b] { b.skalieren(1.25); }) : Knoten(),
        ebene && e().erlaubt(*ebene)
            ? knopf("auswahl_ebene", "ebenen", tr("Ebene zuweisen"), [this] { e().befehlen("auswahl_ebene"); })
            : Knoten(),
        e().bearbeitung->seitenzahl() > 1
            ? knopf("auswahl_wiederholen", "wiederholen_seiten", tr("Auf weiteren Seiten wiederholen"),
                    [&b] { return b.auswahlWiederholen(); })
            : Knoten(),
        knopf("auswahl_sammel", "stift_linie", tr("Auf weitere PDFs übertragen (Sammel-Unterschrift)"),
              [this] { e().befehlen("auswahl_sammel"); }),
        knopf("auswahl_ausschneiden", "ausschneiden", mitKuerzel(tr("Ausschneiden"), "X"), [&b] { b.kopieren(true); }),
        knopf("auswahl_kopieren", "kopieren", mitKuerzel(tr("Kopieren"), "C"), [&b] { b.kopieren(); }),
        knopf("auswahl_loeschen", "loeschen", tr("Auswahl löschen"), [&b] { b.auswahlLoeschen(); })};
  }

  Kinder zeiger() const {
    Kinder k{hand(), knopf(
                         "werkzeug_auswahl", "auswahl", tr("Anmerkung auswählen, verschieben, ändern"),
                         [this] { st().modusUmschalten(Modus::auswahl); }, st().modus == Modus::auswahl)};
    k.dazu(auswahlKnoepfe());
    // Asked at the build only; the button shows up or goes with the next one after the store has
    // changed.
    if (!AnmerkungsAblage::leer())
      k.dazu(
          knopf("ablage_einfuegen", "einfuegen", mitKuerzel(tr("Einfügen"), "V"), [this] { befehle().einfuegen(); }));
    return k;
  }

  Kinder gruppen() {
    Kinder k;
    for (const WerkzeugGruppe& g : alleGruppen()) {
      k.dazu(gruppe(g).als("rahmen_" + g.id));
      // The scale stands right behind the measuring tools and is null when no measurement is in
      // play.
      if (g.id == "messen") k.dazu(massstab());
    }
    return k;
  }

  // Shown while calibrating or when the kind at hand is a measurement. A selected one shows its
  // own scale, divided by the points per unit of the page it lies on: a stored 10 reads as 5 where
  // a unit has 2 points. If it is locked, the button is there but can't be pressed. Otherwise the
  // scale for new measurements is shown, or the prompt to measure a length.
  Knoten massstab() const {
    const auto a = art();
    if (!st().kalibrieren && !(a && istMessung(*a))) return nullptr;
    // Beside a chosen measurement stands its own scale, which may be that of a detail.
    if (const AnmerkungPtr g = gewaehlte(); g && st().modus != Modus::zeichnen && hatMassstab(g->art))
      return Knopf({.text = massstabText(g->massstab / punkteJeEinheit(e().eintrag(st().auswahl->seite)->seite)),
                    .bei = [editor = ein().editor] { editor->befehlen("a_massstab"); }})
          .als("massstab")
          .aktiv(!g->gesperrt);
    const auto teil = e().teil<MassstabBefehle>();
    return Knopf({.text = st().kalibrieren ? tr("Strecke messen…") : massstabText(teil->jetzt()),
                  .bei = [teil] { return teil->waehlen(); }})
        .als("massstab");
  }

  // ---------------------------------------------------------------- style

  Knoten farbwahl() {
    // The selected annotation's colour goes before the tool's. The current colour is copied into
    // the menu at the build, so the tick is that of the last build.
    const AnmerkungPtr a = gewaehlte();
    const Farbe jetzt = a ? a->farbe : st().aktiveFarbe();
    const std::span<const werkzeuge::Farbwahl> farben =
        st().markerPalette() ? std::span<const werkzeuge::Farbwahl>(werkzeuge::markerFarben) : werkzeuge::farben;
    // The row id is made from the translated name and compared again on the choice, so names
    // within a palette must differ.
    const auto id = [](const werkzeuge::Farbwahl& f) { return "farbe_" + tr(f.name); };
    return knopfMitMenue(
        "farbwahl", tr("Farbe"), Farbklecks(jetzt, 20),
        [=] {
          std::vector<MenueZeile> z;
          for (const auto& f : farben)
            z.push_back({.id = id(f), .text = tr(f.name), .haken = f.farbe == jetzt, .farbe = f.farbe});
          return z;
        },
        [=, this](const std::string& wahl) {
          for (const auto& f : farben)
            if (id(f) == wahl) befehle().stil({.farbe = f.farbe});
        });
  }

  Knoten fuellung() const {
    const auto a = art();
    if (!a || !fuellbar(*a)) return nullptr;
    // The handler sets the opposite of what was seen at the build, which is also what icon and
    // hint show.
    const bool an = gewaehlte() ? gewaehlte()->gefuellt : st().gefuellt;
    return knopf(
        "fuellung", an ? "fuellung" : "fuellung_aus", an ? tr("Füllung entfernen") : tr("Fläche füllen"),
        [this, an] { befehle().stil({.gefuellt = !an}); }, an);
  }

  Knoten deckkraft() {
    const auto a = art();
    if (!a || !hatDeckkraft(*a)) return nullptr;
    const double jetzt = gewaehlte() ? gewaehlte()->deckkraft : st().deckkraft;
    // Rows are told apart by whole percent: 0.75 becomes deckkraft_75. Two steps that round to the
    // same percent would share an id.
    const auto id = [](double d) { return "deckkraft_" + std::to_string(prozent(d)); };
    // The number stands beside the symbol only below full opacity.
    Knoten zahl = jetzt < 1 ? Text(std::to_string(prozent(jetzt))).klasse("winzig") : Knoten();
    return knopfMitMenue(
        "deckkraft", tr("Deckkraft"), Zeile({Symbol("deckkraft"), std::move(zahl)}, 2),
        [=] {
          std::vector<MenueZeile> z;
          for (const double d : werkzeuge::deckkraft)
            z.push_back({.id = id(d), .text = d == 1 ? tr("Deckend") : prozentText(d), .haken = gleich(d, jetzt)});
          return z;
        },
        [=, this](const std::string& wahl) {
          for (const double d : werkzeuge::deckkraft)
            if (id(d) == wahl) befehle().stil({.deckkraft = d});
        });
  }

  Knoten strichstaerke() {
    // Widths are told apart by their rounded value. With 1.5 and 2 in the list both would be
    // breite_2, and the choice would apply one after the other.
    const auto id = [](double b) { return "breite_" + std::to_string(std::lround(b)); };
    return knopfMitMenue(
        "strichstaerke", tr("Strichstärke"), Symbol("strichstaerke"),
        [=, this] {
          std::vector<MenueZeile> z;
          // Unlike colour and opacity, the tick follows the controller's width at the moment of
          // opening, even when an annotation is selected.
          for (const auto& b : werkzeuge::breiten)
            z.push_back({.id = id(b.breite), .text = tr(b.name), .haken = gleich(b.breite, st().breite)});
          return z;
        },
        [=, this](const std::string& wahl) {
          for (const auto& b : werkzeuge::breiten)
            if (id(b.breite) == wahl) befehle().stil({.breite = b.breite});
        });
  }

  // Snapping is offered only for kinds that can use it, the snap menu also in selection mode, the
  // pen mode in every case.
  Kinder eingabe() const {
    const bool rasten = einrastenSinnvoll(art());
    const std::string einrasten =
        st().einrasten ? tr("Einrasten an: gerade Linien (15°), Quadrat und Kreis")
                       : tr("Einrasten aus (am PC: Umschalt für gerade Linien, Alt für Quadrat und Kreis, Strg vom "
                            "Mittelpunkt)");
    return {rasten ? knopf(
                         "einrasten", "einrasten", einrasten, [this] { st().einrastenUmschalten(); }, st().einrasten)
                   : Knoten(),
            rasten || st().modus == Modus::auswahl ? FangMenue(steuerung()).als("fangen") : Knoten(),
            knopf(
                "stiftmodus", "stiftmodus",
                st().nurStift() ? tr("Stiftmodus an: nur der Stift zeichnet")
                                : tr("Stiftmodus aus: Finger und Stift zeichnen"),
                [this] { st().nurStiftSetzen(!st().nurStift()); }, st().nurStift())};
  }

  // ---------------------------------------------------------------- bars

  std::vector<Kinder> kommentarLeiste() {
    if (!Fenster::erschienen()) return {bereiche()};  // as high as all of it: the first page is there sooner
    return {bereiche(),
            zeiger(),
            gruppen(),
            {farbwahl(), fuellung(), deckkraft(), strichstaerke(), StilPalette(ein().editor).als("stile")},
            eingabe()};
  }

  // The order of the list is the order of the buttons. The highlight needs mode and type together,
  // since the type alone does not say that a field is being placed.
  Kinder feldwerkzeuge() const {
    using enum FeldTyp;
    Kinder k;
    for (const FeldTyp typ :
         {text, kontrollkaestchen, optionsfeld, liste, menue, datum, unterschrift, schaltflaeche, bild, barcode})
      k.dazu(SymbolKnopf({.symbol = feldSymbol(typ),
                          .hinweis = tr("{0} anlegen", {tr(bezeichnungVon(typ))}),
                          .bei = [this, typ] { st().feldWerkzeugUmschalten(typ); },
                          .gewaehlt = st().modus == Modus::feldAnlegen && st().feldTyp == typ})
                 .als("feld_" + std::string(nameVon(typ))));
    return k;
  }

  Kinder formularBefehle() const {
    Kinder k{knopf(
        "felder_hervorheben", "bereich_hervorheben", tr("Felder hervorheben"), [this] { st().hervorhebenUmschalten(); },
        st().felderHervorheben)};
    // An id the editor does not know is left out; a command that is known but not allowed stays
    // visible and inactive.
    for (const char* id : {"formular_erkennen", "formular_zuruecksetzen", "formular_exportieren", "formular_mail",
                           "formular_importieren", "formular_csv", "formular_tabs"})
      if (const Befehl* b = e().befehl(id))
        k.dazu(knopf(id, b->symbol.c_str(), tr(b->titel), [this, id] { e().befehlen(id); }).aktiv(e().erlaubt(*b)));
    return k;
  }

  // Without the right to comment the switch between the areas is left out, because bauen then
  // shows this bar whatever area is set.
  std::vector<Kinder> formularLeiste() const {
    return {darfKommentieren() ? bereiche() : Kinder(),
            {hand(), knopf(
                         "formular_ausfuellen", "tippen", tr("Formular ausfüllen"),
                         [this] { st().modusSetzen(Modus::formular); }, st().modus == Modus::formular)},
            feldwerkzeuge(),
            formularBefehle()};
  }

  // What the layout has told; the tab may be closed before the next frame.
  void nachherBauen(std::function<void()> aenderung) {
    // The reports come in the middle of a layout, so the rebuild waits until after the frame. The
    // lock has to come first: gezeigt() may be called only if this state still exists.
    nachBild([ich = weak_from_this(), this, aenderung = std::move(aenderung)] {
      if (ich.lock() && gezeigt()) neuBauen(aenderung);
    });
  }

  // Takes no room, but knows how wide the bar is.
  Knoten breitenmesser() {
    return MitPlatz([this](int breite, int) {
      // A rebuild is asked for only when the answer changes; otherwise every layout would bring on
      // the next one. In the narrow view the titles stay off at any width.
      const bool breit = breite >= BREIT && !e().ansicht.schmal;
      if (breit != _breit) nachherBauen([this, breit] { _breit = breit; });
      return Knoten();
    });
  }

  // Decides whether the titles fit in one row. Say there is room for 1200 and the row needs 1300:
  // the titles go. Without them it needs 1000, so they took 300, and 1000 + 300 is still too much.
  // Once deselecting brings the row down to 800, 800 + 300 = 1100 fits and they return. Testing
  // 800 alone would bring them back too early and make the bar flip to and fro.
  void leisteGemessen(int einzeilig, int platz) {
    if (!_breit) return;
    if (!_titelAus) {
      if (einzeilig <= platz) return;
      _mitTiteln = einzeilig;
      _titelBreite.reset();
    } else {
      // Worked out once, at the first measurement after the titles went; later rows may hold other
      // buttons, and the difference would then no longer be that of the titles. It is reset each
      // time the titles go.
      if (!_titelBreite) _titelBreite = _mitTiteln - einzeilig;
      if (einzeilig + *_titelBreite > platz) return;
    }
    // The new value is fixed here, not toggled later, so two reports before the rebuild do not
    // cancel each other out.
    nachherBauen([this, aus = !_titelAus] { _titelAus = aus; });
  }

  void start() override {
    Fenster::nachErstemBild(*this);
    _seite = e().seitenMelder.hoeren([this] {  // each page has its scale
      // Only a measurement shows the scale, so turning pages rebuilds the bar for no other kind.
      if (art() && istMessung(*art())) neuBauen();
    });
  }

  Knoten bauen() override {
    // Without the right to comment the form bar is shown, whatever area the controller has.
    const bool formular = st().bereich == Bereich::formular || !darfKommentieren();
    Knoten leiste = UmbruchLeiste(formular ? formularLeiste() : kommentarLeiste(),
                                  [this](int einzeilig, int platz) { leisteGemessen(einzeilig, platz); });
    // The whole bar is inactive if the document may not even be filled in. The width gauge stands
    // beside it in the column, not among the wrapping buttons.
    return Spalte({std::move(leiste).rand(8, 5).als("werkzeuge").aktiv(e().bearbeitung->rechte().darfAusfuellen()),
                   breitenmesser()})
        .klasse("werkzeugleiste tief linie_unten");
  }
};

}  // namespace

// Asked for each place in the editor; for all but its own it gives an empty node.
Knoten WerkzeugleistenTeil::bauen(EditorPlatz platz) {
  return platz == EditorPlatz::werkzeugleiste ? teil<Leiste>({e}).als("werkzeugleiste") : Knoten();
}

}  // namespace ostrel
