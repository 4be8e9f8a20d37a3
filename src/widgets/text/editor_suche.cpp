/*
 * Runs the search bar of the reading view, with its optional row for replacing. EditorSuche holds
 * the term, the replacement and the options, and passes searches to the editor's TextSuche, which
 * reports hits back to its listeners. Suchleiste draws from both and sends keys and buttons back
 * to EditorSuche. Two page lists keep results honest: _gesuchteSeiten belongs to the hits,
 * _angeseheneSeiten to the look for pages without readable text. They are compared with the pages
 * now displayed, and a difference leads to a new search or a new look.
 */
#include "widgets/text/editor_suche.h"

#include <algorithm>
#include <set>

#include "data/dokument/schwaerz_muster.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/plattform/einstellungen.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

// What one reads on a page besides its own text: typed words, filled-in fields, text boxes of other programs.
using Aufschriften = std::vector<std::pair<std::string, PdfRechteck>>;
// Pairs each text with the rectangle in which it stands. The result is used twice: as extra
// material for the search, and in geaendert() to tell whether an edit changed anything that can be
// found.
Aufschriften aufschriften(const EditorKontext& e, const SeitenEintrag& s) {
  Aufschriften aus;
  const auto dazu = [&](const std::vector<std::string>& texte, const PdfRechteck& ort) {
    for (const std::string& t : texte)
      if (!t.empty()) aus.emplace_back(t, ort);
  };
  // Password fields stay out, so the search cannot reveal what they hold. Fields are gathered
  // before the check for hidden comments, so they are found even when comments are not shown.
  for (const FormFeldPtr& f : s.felder)
    if (f->zuSehen() && !f->kennwort && !f->istAuswahl()) dazu({gezeigterWert(*f)}, f->rechteck);
  const Sichtwahl sicht = sichtwahl(e);
  if (sicht.ohneKommentare) return aus;
  for (const AnmerkungPtr& a : s.anmerkungen)
    if (sicht.zeigt(*a) && e.bearbeitung->ebeneSichtbar(a->ebene)) dazu(gesagtesVon(*a).gezeigt, a->umriss());
  for (const FremdeAnmerkungPtr& f : s.fremde)
    if (!f->entfernt && !f->versteckt) dazu(gesagtesVon(*f).gezeigt, f->rechteck);
  return aus;
}

// The bar. It rebuilds itself with every hit that is found, and leaves the rest of the editor alone.
struct LeistenEingaben {
  std::shared_ptr<EditorSuche> suche;
};
// Keeps no search state of its own, only the subscription and the anchors for its menus. Term,
// options and hits are read afresh from EditorSuche at each build.
class Suchleiste : public ZustandMit<LeistenEingaben> {
  Abo _abo;
  Anker _suchVerlauf, _ersatzVerlauf, _optionenKnopf;

  void start() override {
    _abo = s().treffer()->hoeren([this] { neuBauen(); });
  }
  EditorSuche& s() const { return *ein().suche; }
  std::string begriff() const { return getrimmt(s().text.text()); }

  // Only the text of the pages is replaced one by one.
  std::string daneben() const {
    // Chooses the text shown beside the field when there is no hit. The first reason that applies
    // wins: form fields that contain the term, then pages that spell it with other accents, then
    // the plain message. The fields are looked through only while the replace row is open.
    const Suchbegriff gesucht(zuUtf16(begriff()));
    std::set<int> seiten;
    if (s().ersetzenOffen())
      for (const auto& [seite, feld] : s().editor().bearbeitung->alleFelder())
        if (feld->zuSehen() && !feld->kennwort && !feld->istAuswahl() && gesucht.stehtIn(zuUtf16(gezeigterWert(*feld))))
          seiten.insert(seite);
    if (!seiten.empty()) return tr("in Formularfeldern: Seite {0}", {seitenNummern(seiten)});
    const std::set<int>& akzente = s().treffer()->andereAkzente();
    if (!akzente.empty()) return tr("ähnlich geschrieben: Seite {0}", {seitenNummern(akzente)});
    return s().ersetzenOffen() ? tr("im Seitentext nichts zu ersetzen") : tr("kein Treffer");
  }

  Knoten zaehler() {
    const TextSuche& t = *s().treffer();
    if (t.laeuft()) return Kreisel(16).als("sucht");
    // A term that is too short was never searched, so "no hit" would be wrong here.
    if (utf16Laenge(begriff()) < s().mindestens()) return nullptr;
    // The current hit counts from zero, so index 2 of 12 reads "3 / 12". With none chosen yet it
    // reads "1 / 12".
    const size_t anzahl = t.treffer().size();
    std::string text =
        anzahl ? std::to_string(t.aktuell().value_or(0) + 1) + " / " + std::to_string(anzahl) : daneben();
    if (anzahl && !t.andereAkzente().empty())
      text += " · " + tr("ähnlich geschrieben: Seite {0}", {seitenNummern(t.andereAkzente())});
    if (const std::set<int> ohne = s().ungelesene(); !ohne.empty())
      text += " · " + tr("Nicht durchsucht: Seite {0}", {seitenNummern(ohne)});
    // Each result is a part of its own: screen readers tell what appears.
    return Schichten({Text(text, {.kuerzen = false}).klasse("klein").klasse("blass").als("suchtreffer")})
        .rolle(Rolle::meldung)
        .vorlesen(text)
        .als("gefunden_" + text);
  }

  static Knoten knopf(const char* schluessel, const char* symbol, std::string hinweis, Rueckruf<> bei,
                      bool aktiv = true) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei), .groesse = 18})
        .als(schluessel)
        .aktiv(aktiv);
  }

  // The menu ids are positions in `eintraege`. The list is passed by value, so a choice still fits
  // its entry if the stored history changes while the menu is open. Only the history of the search
  // field starts a search.
  Aufgabe<> verlauf(Anker ort, std::vector<std::string> eintraege, TextSteuerung feld, bool sucht) {
    std::vector<MenueZeile> zeilen;
    for (size_t i = 0; i < eintraege.size(); ++i) zeilen.push_back({.id = std::to_string(i), .text = eintraege[i]});
    const auto wahl = co_await menueZeigen(ort, std::move(zeilen));
    if (!wahl || !gezeigt()) co_return;
    feld.setzen(eintraege[std::stoul(*wahl)]);
    if (sucht) s().suchen();
  }
  Knoten verlaufKnopf(const char* schluessel, const Anker& anker, const std::vector<std::string>& eintraege,
                      const TextSteuerung& feld, bool sucht) {
    return knopf(
               schluessel, "verlauf", tr("Zuletzt verwendet"),
               [=, this] { return verlauf(anker, eintraege, feld, sucht); }, !eintraege.empty())
        .anker(anker);
  }

  Knoten suchZeile() {
    EditorKontext& e = s().editor();
    const bool treffer = !s().treffer()->treffer().empty();
    const auto suche = ein().suche;
    // The handlers hold the shared pointer, not the bar. Returning true marks the key as used;
    // other keys fall through to false.
    const auto taste = [suche](const Taste& t) {
      if (t.unten && t.wert == taste::enter) {
        suche->springen(t.umschalt());
        return true;
      }
      if (t.unten && t.wert == taste::escape) {
        suche->schliessen();
        return true;
      }
      // Without the replace command the key is not used here.
      if (t.unten && t.ist("Strg+H") && suche->editor().befehl("ersetzen_einzeln")) {
        suche->mitErsetzenZeigen();
        return true;
      }
      if (t.unten && t.ist("Tab") && suche->ersetzenOffen()) {  // Enter goes through the hits
        suche->ersatzFokus.nehmen();
        suche->ersatz.allesAuswaehlen();
        return true;
      }
      return false;
    };
    return Zeile(
        {Eingabe({.steuerung = s().text,
                  .fokus = s().fokus,
                  .platzhalter = tr("Im Dokument suchen"),
                  .anfangsFokus = true,
                  .symbol = "suchen",
                  .beiAenderung = [suche](std::string) { suche->suchen(); },
                  .tasten = taste,
                  .klein = true})
             .als("suchfeld")
             .dehnen(),
         s().ersetzenOffen()
             ? verlaufKnopf("such_verlauf", _suchVerlauf, Einstellungen::instanz().suchVerlauf, s().text, true)
             : Knoten(),
         zaehler(),
         knopf(
             "treffer_zurueck", "klappe_hoch", tr("Vorheriger Treffer"), [suche] { suche->springen(true); }, treffer),
         knopf(
             "treffer_vor", "klappe_runter", tr("Nächster Treffer"), [suche] { suche->springen(false); }, treffer),
         e.befehl("treffer_schwaerzen")
             ? knopf(
                   "treffer_schwaerzen", "schwaerzen", tr("Alle Treffer zum Schwärzen vormerken"),
                   [&e] { e.befehlen("treffer_schwaerzen"); }, treffer)
             : Knoten(),
         !s().ersetzenOffen() && e.befehl("ersetzen_einzeln")
             ? knopf("ersetzen_oeffnen", "suchen_ersetzen", mitKuerzel(tr("Ersetzen …"), "H"),
                     [suche] { suche->mitErsetzenZeigen(); })
             : Knoten(),
         Fueller(), knopf("suche_schliessen", "schliessen", tr("Suche schließen"), [suche] { suche->schliessen(); })},
        4);
  }

  Knoten ersetzenZeile() {
    EditorKontext& e = s().editor();
    const auto suche = ein().suche;
    const bool frei = !e.beschaeftigt();
    const auto ersetzen = [&e](const char* befehl) { return [&e, befehl] { e.befehlen(befehl); }; };
    return Zeile(
        {Eingabe({.steuerung = s().ersatz,
                  .fokus = s().ersatzFokus,
                  .platzhalter = tr("Ersetzen durch …"),
                  .symbol = "suchen_ersetzen",
                  .beiEnter = [&e](std::string) { e.befehlen("ersetzen_einzeln"); },
                  .tasten =
                      [suche](const Taste& t) {
                        // These keys lead back to the search field. zeigen() finds the bar open
                        // already, so it only moves the focus and selects the text, without a new
                        // search.
                        const bool neue = t.unten && (t.ist("Strg+F") || t.ist("Strg+H") || t.ist("Umschalt+Tab"));
                        if (neue) suche->zeigen();
                        if (t.unten && t.wert == taste::escape) suche->schliessen();
                        return neue || (t.unten && t.wert == taste::escape);
                      },
                  .klein = true})
             .als("ersatzfeld")
             .dehnen(),
         verlaufKnopf("ersatz_verlauf", _ersatzVerlauf, Einstellungen::instanz().ersatzVerlauf, s().ersatz, false),
         Knopf({.text = tr("Ersetzen"), .bei = ersetzen("ersetzen_einzeln"), .stil = KnopfStil::umrandet})
             .klasse("klein")
             .als("ersetzen_einzeln")
             .aktiv(frei && !s().treffer()->treffer().empty()),
         Knopf({.text = tr("Alle ersetzen"), .bei = ersetzen("ersetzen_alle"), .stil = KnopfStil::umrandet})
             .klasse("klein")
             .als("ersetzen_alle")
             .aktiv(frei && !begriff().empty()),
         knopf("ersetzen_optionen", "menue", tr("Optionen"), [this] { return optionenMenue(); }).anker(_optionenKnopf),
         Fueller(),
         knopf("ersetzen_schliessen", "schliessen", tr("Ersetzen ausblenden"),
               [suche] { suche->ersetzenSchliessen(); })},
        4);
  }

  Aufgabe<> optionenMenue() {
    // Each row ties a menu id to a member of ErsetzenOptionen, so a new option needs only a new
    // row. The order matters because of the separator below.
    struct Option {
      const char* wort;
      std::string_view text;
      bool ErsetzenOptionen::*wert;
    };
    static constexpr Option optionen[]{
        {"gross", trSpaeter("Groß-/Kleinschreibung beachten"), &ErsetzenOptionen::grossKlein},
        {"wort", trSpaeter("Nur ganze Wörter"), &ErsetzenOptionen::ganzesWort},
        {"diakritik", trSpaeter("Diakritische Zeichen ignorieren"), &ErsetzenOptionen::diakritikIgnorieren},
        {"seitentext", trSpaeter("Seitentext einbeziehen"), &ErsetzenOptionen::seitentext},
        {"lesezeichen", trSpaeter("Lesezeichen einbeziehen"), &ErsetzenOptionen::lesezeichen},
        {"kommentare", trSpaeter("Kommentare einbeziehen"), &ErsetzenOptionen::kommentare},
        {"felder", trSpaeter("Formularfelder einbeziehen"), &ErsetzenOptionen::felder}};
    std::vector<MenueZeile> zeilen;
    for (const Option& o : optionen) {
      // Parts the three options on how to match from the four on where to look. The separator
      // counts as a row too, so the size is 3 only once.
      if (zeilen.size() == 3) zeilen.push_back({.trenner = true});
      zeilen.push_back(
          {.id = std::string("ersetzen_option_") + o.wort, .text = tr(o.text), .haken = s().optionen().*o.wert});
    }
    const auto wahl = co_await menueZeigen(_optionenKnopf, std::move(zeilen));
    if (!wahl || !gezeigt()) co_return;
    // Read after the menu has closed, so only the chosen option flips and other changes made
    // meanwhile survive.
    ErsetzenOptionen neu = s().optionen();
    for (const Option& o : optionen)
      if (*wahl == std::string("ersetzen_option_") + o.wort) neu.*o.wert = !(neu.*o.wert);
    s().optionenSetzen(neu);
  }

  Knoten bauen() override {
    return Spalte({Spalte({suchZeile().als("suchzeile"),
                           s().ersetzenOffen() ? ersetzenZeile().als("ersetzenzeile") : Knoten()},
                          6)
                       .rand(14, 6, 8, 6)})
        .klasse("tief")
        .klasse("linie_unten")
        .als("suchleiste");
  }
};

}  // namespace

EditorSuche::EditorSuche(EditorPtr editor) : EditorTeil(std::move(editor)) {
  e->suche = std::make_shared<TextSuche>(e->betrachter);
  // The search belongs to the editor; a strong pointer in its callback would form a cycle and keep
  // both alive. The page index is checked because the document may have become shorter than the
  // pages being searched.
  e->suche->darauf = [editor = std::weak_ptr(e)](int seite) {
    std::vector<std::shared_ptr<const PdfPageText>> aus;
    const EditorPtr hier = editor.lock();
    if (hier && seite < hier->bearbeitung->seitenzahl())
      for (const auto& [text, ort] : aufschriften(*hier, *hier->eintrag(seite)))
        aus.push_back(TextSuche::liegend(seite, text, ort));
    return aus;
  };
}

void EditorSuche::start() {
  // A search belongs to the pages that it has read: others are searched again, without moving the view.
  _seitenAbo = e->betrachter.hoeren([this] {
    // The list is stored before the search starts, so further messages from the viewer about the
    // same pages end here.
    if (!_offen || !e->betrachter.bereit() || _gesuchteSeiten == e->anzeige->seiten()) return;
    _gesuchteSeiten = e->anzeige->seiten();
    suchen(false);
  });
  _abo = e->suche->hoeren([this] {
    // Once a search has finished, the pages are looked over for missing text, once per page list.
    // bilderFinden() notes the list before its first wait, so later messages do not start a second
    // run.
    const TextSuche& t = *e->suche;
    if (!t.laeuft() && !t.begriff().empty() && _angeseheneSeiten != e->anzeige->seiten())
      starten(bilderFinden(), shared_from_this());
    if (!wartenderTreffer || t.laeuft() || t.treffer().empty()) return;
    // Behind the last one nothing is chosen: the first hits may be words that were replaced.
    const int ziel = *std::exchange(wartenderTreffer, std::nullopt);
    if (ziel < int(t.treffer().size())) e->suche->gehZu(ziel);
  });
}

std::set<int> EditorSuche::ungelesene() const {
  std::set<int> aus = e->suche->ungelesene();
  // The page numbers in _bilder mean something only for the list they were found in; after a
  // change they are left out until the next look.
  if (_angeseheneSeiten == e->anzeige->seiten()) aus.insert(_bilder.begin(), _bilder.end());
  return aus;
}

Aufgabe<> EditorSuche::bilderFinden() {
  _angeseheneSeiten = e->anzeige->seiten();
  _bilder.clear();
  // A copy to compare with after each wait: if _angeseheneSeiten differs by then, a newer run has
  // taken over or the list was cleared, and this one stops.
  const std::vector<PdfPagePtr> alle = _angeseheneSeiten;
  std::set<int> bilder;
  try {
    const std::set<int> textarme = e->suche->textarme();
    for (size_t i = 0; i < alle.size(); ++i) {
      if (!_offen || !e->gezeigt() || _angeseheneSeiten != alle) break;
      // Pages with little text are asked whether they went unsearched, the others whether their
      // text is unreadable. Either way the page ends up among those reported as not searched.
      const bool ohneText =
          textarme.contains(int(i)) ? !(co_await nichtDurchsucht({alle[i]})).empty() : co_await unlesbar(alle[i]);
      if (ohneText) bilder.insert(int(i));
    }
  } catch (const ZustandFehler&) {  // closed meanwhile
    co_return;
  }
  if (!_offen) _angeseheneSeiten.clear();  // the next search looks again
  if (_angeseheneSeiten == alle && !bilder.empty()) e->neu([&] { _bilder = bilder; });
}

void EditorSuche::ende() {
  // Both listeners hold a bare `this`, so they must be gone before this object is.
  _abo.reset();
  _seitenAbo.reset();
}

// What is typed on a page while the bar is open is found at once.
void EditorSuche::geaendert(const SeitenStand& vorher) {
  const SeitenStand jetzt = e->bearbeitung->stand();
  if (!_offen || _ersetzenOffen || vorher->size() != jetzt->size()) return;  // other pages are searched when shown
  // Comparing the entries first is cheap: texts are gathered only for pages whose entry was
  // replaced. The first real difference is enough, since the new search covers the whole document.
  for (size_t i = 0; i < jetzt->size(); ++i)
    if ((*vorher)[i] != (*jetzt)[i] && aufschriften(*e, *(*vorher)[i]) != aufschriften(*e, *(*jetzt)[i])) {
      if (const auto hier = e->suche->aktuell()) {  // "next" goes on from there
        const PdfPageTextRange& t = e->suche->treffer()[size_t(*hier)];
        // Page numbers start at 1, indices at 0. Only a hit in view is chosen again, so the search
        // does not pull the view back to a place that was left.
        if (e->imBlick(t.pageText->pageNumber - 1, t.bounds())) wartenderTreffer = *hier;
      }
      return suchen(false);
    }
}

void EditorSuche::zeigen() {
  if (e->ansicht.modus != EditorModus::lesen) return;
  if (!_offen) {
    // Set before the bar opens, so the viewer's listener does not search the same pages a second
    // time.
    _gesuchteSeiten = e->anzeige->seiten();
    e->neu([this] { _offen = true; });
    suchen(false);
  }
  fokus.nehmen();
  // Waits for the next frame, because a bar that was just opened has no field to select in yet. By
  // then it may be closed again, hence the check.
  nachBild([ich = std::static_pointer_cast<EditorSuche>(shared_from_this())] {
    if (ich->_offen) ich->text.allesAuswaehlen();
  });
}

void EditorSuche::suchenNach(std::string begriff) {
  text.setzen(std::move(begriff));
  // Opening comes first: it may start a search that leaves the view alone, and the one after it
  // then goes to the first hit.
  zeigen();
  suchen();
}

void EditorSuche::mitErsetzenZeigen() {
  if (!e->darfAendern()) return;
  if (e->ansicht.modus != EditorModus::lesen || !e->betrachter.bereit())
    return e->meldung(tr("Suchen und Ersetzen geht in der Leseansicht"));
  // Both flags are set before the search, which takes its kind from _ersetzenOffen. As _offen is
  // set too, zeigen() skips its own opening and only handles the focus.
  e->neu([this] { _offen = _ersetzenOffen = true; });
  _gesuchteSeiten = e->anzeige->seiten();
  suchen(false);
  zeigen();
}

void EditorSuche::schliessen() {
  if (!_offen) return;
  // Forgetting _gemerkt lets the next search remember a new place to return to.
  e->neu([this] { _offen = _ersetzenOffen = _gemerkt = false; });
  e->suche->zuruecksetzen();
  e->betrachter.fokusNehmen();
}

void EditorSuche::ersetzenSchliessen() {
  e->neu([this] { _ersetzenOffen = false; });
  // The options for replacing no longer apply, so the hits are found again in the ordinary way,
  // without moving the view.
  suchen(false);
}

void EditorSuche::optionenSetzen(ErsetzenOptionen neu) {
  e->neu([&] { _optionen = neu; });
  suchen();
}

// The way back leads to where one read before the search, past all its hits.
void EditorSuche::ortMerken() {
  const auto jetzt = e->suche->aktuell();
  const auto seiten = e->betrachter.sichtbareSeiten();
  // Uses `jetzt` unchecked and may run only after the test for null below. The hits on a page are
  // the half-open range from `von` to `bis`: with 5 and 8, hits 5 to 7 lie there.
  const auto beimTreffer = [&](const SeitenAnsicht& s) {
    const auto [von, bis] = e->suche->auf(s.index);
    return *jetzt >= von && *jetzt < bis;
  };
  // The old place stays while no hit is chosen or the current one is on a visible page. Whoever
  // scrolled away from it has a new place worth remembering.
  if (_gemerkt && (!jetzt || std::ranges::any_of(seiten, beimTreffer))) return;
  _gemerkt = true;
  e->ansichtMerken();
}

void EditorSuche::suchen(bool zumErsten) {
  const std::string begriff = getrimmt(text.text());
  if (utf16Laenge(begriff) < mindestens()) return e->suche->zuruecksetzen();
  // A jump to the first hit overrides a waiting one. The place is remembered before the search
  // starts, while the old hit and view can still be read.
  if (zumErsten) {
    wartenderTreffer.reset();
    ortMerken();
  }
  // gesucht() cannot be empty here, as it tests the same text against the same minimum.
  e->suche->starten(begriff, _ersetzenOffen ? gesucht()->art() : Suchart(), zumErsten);
}

std::optional<Suchbegriff> EditorSuche::gesucht() const {
  const std::string begriff = getrimmt(text.text());
  if (utf16Laenge(begriff) < mindestens()) return std::nullopt;
  // Starts from the chosen options and marks the term as one for replacing. The bar's search uses
  // the same kind, so what it shows follows the same options.
  Suchart art = _optionen;
  art.zumErsetzen = true;
  return Suchbegriff(zuUtf16(begriff), art);
}

// Blanks around the term are not looked for: they stay where they are, and no second one comes beside them.
std::string EditorSuche::ersatztext() const {
  const std::string begriff = text.text(), neu = ersatz.text();
  // With " alt" and " neu" `von` is 1 and "neu" is left. A side of the term without a blank keeps
  // the blanks of the replacement. If that consists of blanks only, trimming either side leaves
  // nothing and the result is empty.
  const size_t von = begriff.starts_with(' ') ? std::min(neu.find_first_not_of(' '), neu.size()) : 0;
  const size_t bis = begriff.ends_with(' ') ? neu.find_last_not_of(' ') + 1 : neu.size();
  return von < bis ? neu.substr(von, bis - von) : "";
}

bool EditorSuche::aktuell() const {
  // Hits may be relied on only when the search is done and they belong to the pages now displayed.
  return e->betrachter.bereit() && !e->suche->laeuft() && _gesuchteSeiten == e->anzeige->seiten();
}

void EditorSuche::springen(bool zurueck) {
  const int anzahl = int(e->suche->treffer().size());
  if (anzahl == 0) {
    // Without hits the key starts the search again, unless one is still running.
    if (!e->suche->laeuft()) suchen();
    return;
  }
  const auto jetzt = e->suche->aktuell();
  // Goes round at both ends. With 5 hits, back from 0 gives (0 + 4) % 5 = 4, and forward from 4
  // gives 0. Adding anzahl - 1 instead of subtracting 1 keeps the value from going negative.
  const int ziel = !jetzt ? (zurueck ? anzahl - 1 : 0) : (*jetzt + (zurueck ? anzahl - 1 : 1)) % anzahl;
  // Before the jump, which changes the current hit that ortMerken() looks at.
  ortMerken();
  e->suche->gehZu(ziel);
}

Knoten EditorSuche::bauen(EditorPlatz platz) {
  if (platz != EditorPlatz::suchleiste || !_offen) return nullptr;
  // The bar shares ownership, so its handlers can still use the search after a rebuild.
  return teil<Suchleiste>({std::static_pointer_cast<EditorSuche>(shared_from_this())}).als("suchleiste_teil");
}

// Both commands only open the bar. Replacing is offered only where another part of the editor
// provides "ersetzen_einzeln", the command that the bar's own button calls.
std::vector<Befehl> EditorSuche::befehle() {
  return {{.id = "suchen",
           .symbol = "suchen",
           .titel = trSpaeter("Im Dokument suchen"),
           .aktion = [this] { zeigen(); },
           .kuerzel = "Strg+F",
           .nurLesen = true,
           .auchBeschaeftigt = true},
          {.id = "text_ersetzen",
           .symbol = "suchen_ersetzen",
           .titel = trSpaeter("Suchen und Ersetzen …"),
           .aktion = [this] { mitErsetzenZeigen(); },
           .kuerzel = "Strg+H",
           .hinweis = [] { return tr("Im Seitentext, in der Originalschrift"); },
           .aktiv = [this] { return e->befehl("ersetzen_einzeln") != nullptr; },
           .nurLesen = true}};
}

bool EditorSuche::geste(Geste geste) {
  if (geste == Geste::abbrechen) schliessen();  // and whatever else Escape ends
  return false;
}

}  // namespace ostrel
