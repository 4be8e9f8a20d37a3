/*
 * Builds the comment list as rows: a head with exports, search and filters, then group titles and
 * cards. bauen() fetches the entries, ordnen() filters and groups them into rows, and the list
 * asks for each row by its index. What the user has set lives in the shared KommentarListenStand;
 * groups and rows are worked out from it anew. Chips and menus change that state inside
 * neuBauen(), so that bauen() runs with the new values. Typed texts stay in the cards that
 * KommentarBefehle holds, not here.
 */
#include "widgets/kommentare/kommentar_liste.h"

#include <algorithm>
#include <map>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/kommentare/kommentar_befehle.h"
#include "widgets/kommentare/kommentar_karte.h"

namespace ostrel {

// zugeklappt holds group keys as kommentarGruppe() gives them for the current gruppe, so a change
// of grouping has to empty it.
struct KommentarListenStand {
  KommentarFilter filter;
  KommentarGruppe gruppe = KommentarGruppe::seite;
  TextSteuerung suche;
  std::set<std::string> zugeklappt;
  KartenAnsicht ansicht;
  RollSteuerung rollen;
};
std::shared_ptr<KommentarListenStand> neuerListenStand() { return std::make_shared<KommentarListenStand>(); }

namespace {

struct Export {
  const char* id;  // of the command, which is also the button's key
  const char* symbol;
  std::string_view text;
};
// An id without a command in the editor gets no button. Texts in trSpaeter() are translated by
// tr() only when the button is built.
constexpr Export EXPORTE[] = {{"kommentare_csv", "tabelle", "CSV"},
                              {"kommentare_pdf", "pdf", "PDF"},
                              {"kommentare_zusammenfassung", "zusammenfassung", trSpaeter("Übersicht")},
                              {"kommentare_xfdf", "code", "XFDF"},
                              {"messwerte_csv", "masse", trSpaeter("Messwerte")}};

// wert names the flag in KartenAnsicht that the menu line switches. umgekehrt is for a line whose
// words say the opposite of its flag: with platzhalter true, true != true gives no tick beside
// "verbergen".
struct Anzeigewahl {
  const char* id;
  std::string_view text;
  bool KartenAnsicht::*wert;
  bool umgekehrt = false;
};
constexpr Anzeigewahl ANZEIGE[] = {
    {"kommentare_kompakt", trSpaeter("Kompakte Ansicht"), &KartenAnsicht::kompakt},
    {"zeige_autor", trSpaeter("Autor anzeigen"), &KartenAnsicht::autor},
    {"zeige_datum", trSpaeter("Datum anzeigen"), &KartenAnsicht::datum},
    {"zeige_farbe", trSpaeter("Farbe anzeigen"), &KartenAnsicht::farbe},
    {"zeige_betreff", trSpaeter("Betreff anzeigen"), &KartenAnsicht::betreff},
    {"zeige_status", trSpaeter("Status anzeigen"), &KartenAnsicht::status},
    {"zeige_platzhalter", trSpaeter("„Text eingeben“-Platzhalter verbergen"), &KartenAnsicht::platzhalter, true}};

struct Eingaben {
  EditorPtr editor;
  std::shared_ptr<KommentarListenStand> stand;
};

// The rows point into _gruppen, and both rows and groups point into the list behind _alle. So
// ordnen() has to refill them from the list that bauen() has just fetched, before a row is built.
class KommentarListeZustand : public ZustandMit<Eingaben> {
  struct Gruppe {
    std::string schluessel, titel;
    std::vector<const KommentarEintrag*> eintraege;
  };
  struct Listenzeile {  // a card, a group's title, or neither: the head, and the sentence that nothing was found
    const Gruppe* gruppe = nullptr;
    const KommentarEintrag* eintrag = nullptr;
  };

  Abo _steuerung;
  int _suche = 0;
  KommentarBefehle::Eintraege _alle;
  std::vector<Gruppe> _gruppen;
  std::vector<Listenzeile> _zeilen;
  int _gezeigte = 0, _gewaehlte = 0;  // how many are listed; the selected one's number

  EditorKontext& e() const { return *ein().editor; }
  KommentarListenStand& s() const { return *ein().stand; }
  std::shared_ptr<KommentarBefehle> befehle() const { return e().teil<KommentarBefehle>(); }
  AnmerkungsSteuerung& steuerung() const { return *e().teil<AnmerkungsTeil>()->steuerung; }

  void start() override {
    _steuerung = steuerung().hoeren([this] { neuBauen(); });
    _suche = s().suche.hoeren([this] { neuBauen(); });
  }
  void ende() override {
    // The search field belongs to the stand, which can outlive this object, while its listener
    // captures `this`; so it has to be signed off here. The deferred call below holds b instead
    // and touches nothing of this state.
    s().suche.abmelden(_suche);
    // Whatever is still being typed reaches the document once this frame is done.
    if (const auto b = befehle()) Schleife::instanz().spaeter([b] { b->karten->uebernehmen(); });
  }

  // ---------------------------------------------------------------- what is listed

  std::set<std::string> ausgeblendeteEbenen() const {
    // Layers are known by their title here, as entries name theirs in x.ebene. If two layers share
    // a title, one hidden layer is enough to put it into the set.
    std::set<std::string> aus;
    for (const Ebene& x : e().bearbeitung->ebenen())
      if (!x.sichtbar) aus.insert(x.titel());
    return aus;
  }

  void ordnen(const std::set<std::string>& ebenen, const std::string& suche) {
    // The map sorts the groups by UTF-16 units, not by UTF-8 bytes. A key starting with U+1F600
    // (D83D in UTF-16) thus comes before one starting with U+FF21, which bytes would put the other
    // way round. Inside a group the entries keep the order of _alle.
    std::map<std::u16string, Gruppe> gruppen;
    _gezeigte = 0;
    for (const KommentarEintrag& x : *_alle) {
      if (!s().filter.passtEintrag(x, ebenen) || !x.passtZurSuche(suche)) continue;
      auto [schluessel, titel] = kommentarGruppe(x, s().gruppe);
      Gruppe& g = gruppen[zuUtf16(schluessel)];
      // Only a group just made by the map has no entries yet, so key and title are moved in once,
      // after the map key has been taken from schluessel.
      if (g.eintraege.empty()) g.schluessel = std::move(schluessel), g.titel = std::move(titel);
      g.eintraege.push_back(&x);
      ++_gezeigte;
    }
    // _gruppen must be complete before the rows take addresses in it, since a push_back may move
    // its elements.
    _gruppen.clear();
    for (auto& [schluessel, g] : gruppen) _gruppen.push_back(std::move(g));
    _zeilen = {{}};
    for (const Gruppe& g : _gruppen) {
      _zeilen.push_back({&g, nullptr});
      // A folded group keeps its title row and still counts in _gezeigte. With groups of 3 and 2
      // entries and the second one folded, there are 1 + 1 + 3 + 1 = 6 rows, but 5 entries are
      // counted.
      if (s().zugeklappt.count(g.schluessel)) continue;
      for (const KommentarEintrag* x : g.eintraege) _zeilen.push_back({&g, x});
    }
  }

  // ---------------------------------------------------------------- head

  Knoten exporte() const {
    Kinder k;
    for (const Export& x : EXPORTE) {
      if (!e().befehl(x.id)) continue;
      // Measured values are offered only if at least one entry has an annotation of its own that
      // is a measurement; entries without one are passed over.
      if (std::string_view(x.id) == "messwerte_csv" && std::none_of(_alle->begin(), _alle->end(), [](const auto& a) {
            return a.eigene && istMessung(a.eigene->art);
          }))
        continue;
      k.dazu(Knopf({.text = tr(x.text), .symbol = x.symbol, .bei = [this, id = x.id] { e().befehlen(id); }})
                 .klasse("klein")
                 .als(x.id));
    }
    return k.empty() ? Knoten() : Umbruch(std::move(k), 2, 2).als("exporte");
  }

  Knoten suchzeile() {
    // The button and its handler share this anchor, so the menu finds its place at the button.
    const Anker menue;
    Knoten leeren = s().suche.text().empty() ? Knoten()
                                             : SymbolKnopf({.symbol = "schliessen",
                                                            .hinweis = tr("Suche leeren"),
                                                            .bei = [this] { s().suche.setzen(""); },
                                                            .groesse = 14})
                                                   .als("suche_leeren");
    return Zeile({Eingabe({.steuerung = s().suche,
                           .platzhalter = tr("Suchen …"),
                           .symbol = "suchen",
                           .dahinter = {std::move(leeren)},
                           .klein = true})
                      .als("kommentar_suche")
                      .dehnen(),
                  SymbolKnopf({.symbol = "regler",
                               .hinweis = tr("Gruppieren und Ansicht"),
                               .bei = [this, menue] { return ansichtMenue(menue); },
                               .groesse = 18})
                      .anker(menue)
                      .als("kommentar_ansicht")},
                 4);
  }

  struct Filterwahl {
    std::string text;
    std::function<void(KommentarFilter&)> setzen;
  };
  // A chip that opens the list of its values. `gewaehlt` is the label of the chosen one.
  Knoten filterChip(const std::string& name, const char* symbol, std::string alle, std::optional<std::string> gewaehlt,
                    std::function<void(KommentarFilter&)> keine, std::vector<Filterwahl> werte) {
    // Sorted before the ids are made: these contain the position in werte, which must be the same
    // when the choice comes back.
    std::sort(werte.begin(), werte.end(), [](const auto& a, const auto& b) { return kleinerUtf16(a.text, b.text); });
    const Anker anker;
    auto oeffnen = [this, anker, name, alle, gewaehlt, keine = std::move(keine),
                    werte = std::move(werte)]() -> Aufgabe<> {
      std::vector<MenueZeile> zeilen{{.id = "alle", .text = alle, .haken = !gewaehlt}};
      for (size_t i = 0; i < werte.size(); ++i)
        zeilen.push_back({.id = "filter_" + name + "_" + std::to_string(i),
                          .text = werte[i].text,
                          .haken = gewaehlt == werte[i].text});
      const auto wahl = co_await menueZeigen(anker, zeilen);
      // The menu may be closed without a choice, and the list may be gone by the time it answers.
      if (!wahl || !gezeigt()) co_return;
      neuBauen([&] {
        if (*wahl == "alle") return keine(s().filter);
        for (size_t i = 0; i < werte.size(); ++i)
          if (zeilen[i + 1].id == *wahl) werte[i].setzen(s().filter);
      });
    };
    return Chip({.text = gewaehlt.value_or(alle),
                 .symbol = symbol,
                 .gewaehlt = gewaehlt.has_value(),
                 .bei = std::move(oeffnen),
                 .hinweis = alle})
        .anker(anker)
        .als("filter_" + name);
  }

  Knoten filterLeiste(const std::set<std::string>& ebenen) {
    // The values come from all entries, not just from the listed ones. Otherwise setting one
    // filter would take away the other values to change to. A chip needs two different values to
    // be of use; an empty author counts as one.
    std::set<std::string> arten, autoren;
    std::set<KommentarStatus> status;
    std::set<bool> markiert;
    bool verborgene = false;
    for (const KommentarEintrag& x : *_alle) {
      arten.insert(x.art);
      autoren.insert(x.autor);
      status.insert(x.status);
      markiert.insert(x.markiert);
      verborgene = verborgene || ebenen.count(x.ebene);
    }
    const KommentarFilter& f = s().filter;
    const auto autorText = [](const std::string& a) { return a.empty() ? tr("ohne Autor") : a; };
    const auto hakenText = [](bool an) { return an ? tr("Mit Häkchen") : tr("Ohne Häkchen"); };
    Kinder chips;
    // A filter that is set always shows its chip, or nobody could take it back.
    if (arten.size() > 1 || f.art) {
      std::vector<Filterwahl> werte;
      for (const auto& a : arten) werte.push_back({a, [a](KommentarFilter& x) { x.art = a; }});
      chips.dazu(filterChip(
          "art", "kategorie", tr("Alle Arten"), f.art, [](KommentarFilter& x) { x.art.reset(); }, std::move(werte)));
    }
    if (autoren.size() > 1 || f.autor) {
      std::vector<Filterwahl> werte;
      // The label may be "ohne Autor", but the filter gets the raw name. An empty name in f.autor
      // is therefore a set filter, different from no filter at all.
      for (const auto& a : autoren) werte.push_back({autorText(a), [a](KommentarFilter& x) { x.autor = a; }});
      chips.dazu(filterChip(
          "autor", "person", tr("Alle Autoren"), f.autor ? std::optional(autorText(*f.autor)) : std::nullopt,
          [](KommentarFilter& x) { x.autor.reset(); }, std::move(werte)));
    }
    if (status.size() > 1 || f.status) {
      std::vector<Filterwahl> werte;
      for (const auto a : status) werte.push_back({tr(bezeichnungVon(a)), [a](KommentarFilter& x) { x.status = a; }});
      chips.dazu(filterChip(
          "status", "flagge", tr("Jeder Status"),
          f.status ? std::optional(tr(bezeichnungVon(*f.status))) : std::nullopt,
          [](KommentarFilter& x) { x.status.reset(); }, std::move(werte)));
    }
    if (markiert.size() > 1 || f.markiert) {
      std::vector<Filterwahl> werte;
      // Both values are offered even if only one occurs, unlike the chips above, which list just
      // what was found.
      for (const bool an : {true, false})
        werte.push_back({hakenText(an), [an](KommentarFilter& x) { x.markiert = an; }});
      chips.dazu(filterChip(
          "markiert", "kontrollkaestchen", tr("Mit und ohne Häkchen"),
          f.markiert ? std::optional(hakenText(*f.markiert)) : std::nullopt,
          [](KommentarFilter& x) { x.markiert.reset(); }, std::move(werte)));
    }
    // This chip is a switch without a menu. It also stays while the switch is off and no entry
    // lies on a hidden layer, so that it can be turned on again.
    if (verborgene || !f.ausgeblendeteZeigen)
      chips.dazu(
          Chip({.text = tr("Aus ausgeblendeten Ebenen"),
                .symbol = "ebenen",
                .gewaehlt = f.ausgeblendeteZeigen,
                .bei = [this] { neuBauen([&] { s().filter.ausgeblendeteZeigen = !s().filter.ausgeblendeteZeigen; }); }})
              .als("filter_ebenen"));
    return chips.empty() ? Knoten() : Umbruch(std::move(chips), 6, 6).als("filterleiste");
  }

  Knoten kopf(const std::set<std::string>& ebenen) {
    return Spalte({exporte(), suchzeile(), filterLeiste(ebenen),
                   Text(_gezeigte == 1 ? tr("1 Eintrag") : tr("{0} Einträge", {std::to_string(_gezeigte)}))
                       .klasse("klein blass")
                       .als("kommentar_anzahl")},
                  8)
        .rand(10, 10, 10, 2);
  }

  // ---------------------------------------------------------------- view menu

  Aufgabe<> ansichtMenue(Anker anker) {
    // The anchor is a parameter by value because this coroutine goes on after the click that
    // started it has returned.
    std::vector<MenueZeile> zeilen{{.text = tr("Gruppieren"), .ueberschrift = true}};
    for (const KommentarGruppe g : alle<KommentarGruppe>())
      zeilen.push_back(
          {.id = "gruppe_" + std::string(nameVon(g)), .text = tr(bezeichnungVon(g)), .haken = g == s().gruppe});
    zeilen.push_back({.trenner = true});
    zeilen.push_back({.id = "kommentare_auf", .text = tr("Alle ausklappen")});
    zeilen.push_back({.id = "kommentare_zu", .text = tr("Alle einklappen")});
    for (const Anzeigewahl& a : ANZEIGE)
      zeilen.push_back({.id = a.id, .text = tr(a.text), .haken = s().ansicht.*a.wert != a.umgekehrt});
    zeilen.push_back({.trenner = true});
    // The prefix keeps these ids apart from the list's own choices; ansichtWaehlen() cuts its 6
    // characters off again and runs the rest as a command.
    for (const char* id : {"popups_oeffnen", "popups_nicht_leer", "popups_schliessen"})
      zeilen.push_back({.id = std::string("liste_") + id, .text = tr(e().befehl(id)->titel)});
    zeilen.push_back({.id = "liste_seitenvorschau",
                      .text = tr("Zugehörige Seitenvorschau auswählen"),
                      .aktiv = steuerung().auswahl.has_value()});
    const auto wahl = co_await menueZeigen(anker, std::move(zeilen));
    if (wahl && gezeigt()) neuBauen([&] { ansichtWaehlen(*wahl); });
  }

  void ansichtWaehlen(const std::string& id) {
    constexpr size_t vorsatz = 7;  // "gruppe_"
    // Has to come before the general "liste_" case, which would try to run "seitenvorschau" as a
    // command.
    if (id == "liste_seitenvorschau") return befehle()->seitenvorschauWaehlen();
    if (id.starts_with("liste_")) return void(e().befehlen(id.substr(6)));
    if (id == "kommentare_auf") return s().zugeklappt.clear();
    if (id == "kommentare_zu") {
      // Goes over all entries, not only the listed ones, so groups that a filter or search holds
      // back now are folded when they appear later.
      for (const KommentarEintrag& x : *_alle) s().zugeklappt.insert(kommentarGruppe(x, s().gruppe).first);
      return;
    }
    if (id.starts_with("gruppe_")) {
      // The id was made from nameVon() in ansichtMenue(), so the name behind the prefix is one
      // that ausName() has to know. The folds go because their keys belong to the former grouping.
      s().gruppe = *ausName<KommentarGruppe>(id.substr(vorsatz));
      return s().zugeklappt.clear();
    }
    // Flipping the flag also flips the tick, so umgekehrt does not matter here.
    for (const Anzeigewahl& a : ANZEIGE)
      if (id == a.id) s().ansicht.*a.wert = !(s().ansicht.*a.wert);
  }

  // ---------------------------------------------------------------- rows

  Knoten gruppenKopf(const Gruppe& g) {
    const bool zu = s().zugeklappt.count(g.schluessel);
    // When grouped by colour, keys are hex numbers except "~", which std::stoul could not read and
    // would throw on. The OR makes the colour opaque: a key "ff8800" gives 0xFFFF8800.
    const bool punkt = s().gruppe == KommentarGruppe::farbe && g.schluessel != "~";
    return Druck(
               {.inhalt =
                    Zeile({Symbol(zu ? "klappe_rechts" : "klappe_runter", 16).klasse("blass"),
                           punkt ? Farbklecks(0xFF000000 | uint32_t(std::stoul(g.schluessel, nullptr, 16)), 12)
                                 : Knoten(),
                           Text(g.titel + "  ·  " + std::to_string(g.eintraege.size())).klasse("fett klein").dehnen()},
                          6)
                        .rand(4, 0),
                .bei =
                    [this, schluessel = g.schluessel] {
                      neuBauen([&] {
                        // erase() answers 0 if the group was open, and only then is it folded. The
                        // handler has its own copy of the key, as g is replaced with _gruppen at
                        // the next ordering.
                        if (!s().zugeklappt.erase(schluessel)) s().zugeklappt.insert(schluessel);
                      });
                    },
                .text = g.titel})
        .klasse("ausklapper")
        .rand(6, 6, 6, 0)
        .als("gruppe_kopf_" + g.schluessel);
  }

  Knoten karte(const KommentarEintrag& x, const std::string& suche) {
    const auto b = befehle();
    // The handlers below may run after the entry list has been replaced, so they hold this copy,
    // or just the number, and never x.
    const Kommentar k = x;
    KommentarKartenArt art{.eintrag = x,
                           .karte = b->karten->karte(x),
                           .hervorgehoben = b->gezeigt(x),
                           .aenderbar = e().bearbeitung->rechte().kommentieren,
                           .ansicht = s().ansicht,
                           .suche = suche};
    art.antippen = [b, k] { b->zeigen(k); };
    art.beiMarkiert = [b, k] { b->markierenUmschalten(k); };
    art.beiGesperrt = [b, k] { b->sperrenUmschalten(k); };
    art.beiAntwort = [b, nr = x.nr] { b->karten->antwortOeffnen(nr); };
    art.verlassen = [seiten = e().betrachter] { seiten.fokusNehmen(); };
    art.menue = [b, k](Rechteck neben) { return b->menue(k, neben); };
    return KommentarKarte(art).rand(10, 6, 10, 0);
  }

  // What is selected on the page, or was shown there, comes into view here, too.
  void auswahlFolgen(const KommentarBefehle& b) {
    // Only rows are searched: an entry that is filtered out or lies in a folded group is not found
    // and counts as 0.
    const auto zeile =
        std::ranges::find_if(_zeilen, [&](const Listenzeile& z) { return z.eintrag && b.gezeigt(*z.eintrag); });
    const int nr = zeile == _zeilen.end() ? 0 : zeile->eintrag->nr;
    // Scrolls once per change, or each rebuild would pull the user back to the selected card. When
    // 7 is selected, _gewaehlte goes from 0 to 7 and the list scrolls; the next build finds 7
    // again and returns. If 7 is folded away it becomes 0, so unfolding scrolls once more.
    if (std::exchange(_gewaehlte, nr) == nr || nr == 0) return;
    // The list with these rows is only returned at the end of bauen(), so the scrolling waits. The
    // index counts the head as row 0, just as the list does.
    nachBild([rollen = s().rollen, i = int(zeile - _zeilen.begin())] {
      if (rollen.da()) rollen.zeileZeigen(i, true);
    });
  }

  Knoten leer(std::string text) const {
    return Text(std::move(text), {.umbruch = true, .ausrichtung = 0.5}).klasse("blass").rand(24).als("kommentare_leer");
  }

  Knoten bauen() override {
    const auto b = befehle();
    _alle = b->eintraege();
    // Without any entry there is no head either, as there is nothing to search, filter or export.
    if (_alle->empty())
      return leer(tr("Noch keine Kommentare.\nAnmerkungen erscheinen hier nach Seiten sortiert.")).mitte();
    const std::string suche = getrimmt(s().suche.text());
    const auto ebenen = ausgeblendeteEbenen();
    ordnen(ebenen, suche);
    // Nothing matched: a second blank row carries the sentence that says so. The head stays above
    // it, so search and filters can be taken back.
    if (_gezeigte == 0) _zeilen.emplace_back();
    auswahlFolgen(*b);
    // Rows are built on demand after bauen() has returned, which is why the functions hold suche,
    // ebenen and b by value.
    return Liste({.anzahl = int(_zeilen.size()),
                  .bauer =
                      [this, suche, ebenen](int i) {
                        if (i == 0) return kopf(ebenen);
                        const Listenzeile& z = _zeilen[size_t(i)];
                        if (z.eintrag) return karte(*z.eintrag, suche);
                        if (z.gruppe) return gruppenKopf(*z.gruppe);
                        // The search is blamed only if no filter is active; with both set, the
                        // sentence names the filter.
                        return leer(!suche.empty() && !s().filter.aktiv() ? tr("Kein Kommentar enthält „{0}“.", {suche})
                                                                          : tr("Kein Kommentar passt zum Filter."));
                      },
                  .schluessel =
                      [this](int i) {
                        // Keys follow the comment's number, not its position, so a card keeps its
                        // key when sorting or grouping moves it. Of the two blank rows, only the
                        // head has index 0.
                        const Listenzeile& z = _zeilen[size_t(i)];
                        return z.eintrag  ? "karte#" + std::to_string(z.eintrag->nr)
                               : z.gruppe ? "gruppe_kopf_" + z.gruppe->schluessel
                               : i == 0   ? "kopf"
                                          : "leer";
                      },
                  .schaetzung = s().ansicht.kompakt ? 70.0 : 130.0,
                  .behalten =
                      [this, b](int i) {
                        // Names the cards to hold on to: those with an open answer, typed text or
                        // the focus in their text field. Head and titles have no entry and answer
                        // false.
                        const KommentarEintrag* x = _zeilen[size_t(i)].eintrag;
                        return x && b->karten->inArbeit(x->nr);
                      },
                  .steuerung = s().rollen,
                  .unten = 12})
        .als("kommentarliste");
  }
};

}  // namespace

// Handing in the same stand again brings back search, filter, grouping and folds, since the widget
// keeps none of them itself.
Knoten KommentarListe(EditorPtr editor, std::shared_ptr<KommentarListenStand> stand) {
  return teil<KommentarListeZustand>({std::move(editor), std::move(stand)});
}

}  // namespace ostrel
