/*
 * Shows and edits the properties of the selected annotations or, with none selected, the options
 * of the active tool. Text fields keep the source they were filled from, so typed text still goes
 * to those annotations after the selection has moved on. A commit runs from uebernehmen through
 * EigenschaftenTeil::aendern into a queue, which a coroutine works off one entry at a time,
 * waiting for nachUmbau before each. geaendert and folgen carry queued and edited sources over to
 * the successors of their annotations when the document changes. abgleichen compares the shown
 * source with the current selection and refills the fields when they differ.
 */
#include "widgets/eigenschaften/panel.h"

#include <algorithm>
#include <set>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "engine/seiteneinheit.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/kontextmenue.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/sicht.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

constexpr int TITELSPALTE = 92;
// Both limits are allowed values for the default font size; vorgabeUebernehmen drops anything
// outside them.
constexpr double SCHRIFT_MIN = 4, SCHRIFT_MAX = 144;

// Keeps digits, point, comma and minus wherever they stand, so "12,5 mm" becomes "12,5". It does
// not check the form: "1-2" passes unchanged, and whether it is a number is decided when the text
// is read.
std::string nurZahl(const std::string& text) {
  std::string aus;
  std::ranges::copy_if(text, std::back_inserter(aus),
                       [](char c) { return (c >= '0' && c <= '9') || c == '.' || c == ',' || c == '-'; });
  return aus;
}

// The same annotations after a change of the document.
Quelle folgend(const Quelle& q, const SeitenListe& vorher, const SeitenListe& nachher) {
  // The page is looked up by its identifier in both lists, because its index may differ after
  // pages were inserted, moved or removed.
  const auto da = seiteMit(vorher, q.seite), dort = seiteMit(nachher, q.seite);
  if (!da && !dort) return q;
  // A page present on one side only leaves a source without annotations, and jetztAendern and
  // uebernehmen skip such a source. If neither list has the page, the source stays as it was.
  if (!da || !dort) return {q.seite};
  const SeitenEintragPtr &alt = vorher[size_t(*da)], &neu = nachher[size_t(*dort)];
  // An identical entry pointer means the page was not touched, so the search for successors is
  // spared. Otherwise the annotations are replaced while view and unit are taken over from the old
  // source.
  return alt == neu ? q : Quelle{q.seite, nachfolger(q.alle, alt->anmerkungen, neu->anmerkungen), q.sicht, q.einheit};
}

}  // namespace

// ---------------------------------------------------------------- the part of the editor

Knoten EigenschaftenTeil::bauen(EditorPlatz platz) {
  // The editor asks for a given place; for any place but the properties this part has nothing to
  // show.
  if (platz != EditorPlatz::eigenschaften) return nullptr;
  return teil<EigenschaftenPanel>({e, std::static_pointer_cast<EigenschaftenTeil>(shared_from_this())})
      .als("eigenschaften");
}

// Waiting changes hold pointers to annotations of an earlier state. They are moved on to the
// present entries here, or a change queued behind another would be aimed at annotations that have
// since been replaced.
void EigenschaftenTeil::geaendert(const SeitenStand& vorher) {
  for (Wartend& w : _wartend) w.quelle = folgend(w.quelle, *vorher, e->bearbeitung->eintraege());
}

void EigenschaftenTeil::aendern(const Quelle& quelle, const FeldAenderung& aenderung) {
  _wartend.push_back({quelle, aenderung});
  // An entry stays in the queue while nachholen waits, so a size above one means that a job is
  // already there to take the new entry too. Only the first entry starts one.
  if (_wartend.size() == 1) starten(nachholen());  // at once, unless a job runs
}

// Applies one change directly to the document. The page is looked up again at this moment, since
// it may have gone while the change waited; then, or with no annotations left, nothing happens.
void EigenschaftenTeil::jetztAendern(const Quelle& quelle, const FeldAenderung& f) {
  const auto seite = e->seiteMit(quelle.seite);
  if (!seite || quelle.alle.empty()) return;
  const auto befehle = e->gewiss<AnmerkungsBefehle>();
  // A rotation of 0 means a plain change, for which the function in the request is used. Otherwise
  // gedreht makes the function from the whole selection, even if nurErste then limits the change
  // to its first annotation.
  befehle->aendern(*seite, f.nurErste ? std::vector{quelle.alle[0]} : quelle.alle,
                   f.drehung == 0 ? f.aendern : befehle->gedreht(*seite, quelle.alle, f.drehung), f.auchGesperrte);
}

// Works off the queue until it is empty or the editor is no longer shown. Both are tested after
// the wait, because another run of this coroutine may have emptied the queue in the meantime.
Aufgabe<> EigenschaftenTeil::nachholen() {
  for (;;) {
    co_await e->nachUmbau();
    if (_wartend.empty() || !e->gezeigt()) co_return;
    // The entry is moved out and erased before it is applied: applying it can lead to geaendert,
    // which walks over _wartend, or to a new entry, which may move the elements of the vector.
    const Wartend w = std::move(_wartend.front());  // the others follow what it changes
    _wartend.erase(_wartend.begin());
    jetztAendern(w.quelle, w.aenderung);
  }
}

// Commits what is typed in an open panel, then hands the caller a task that ends when the queue
// has been worked off. Without a panel the hook is empty and only the waiting changes are applied.
Aufgabe<> EigenschaftenTeil::eingabeUebernehmen() {
  if (uebernehmen) uebernehmen();
  return nachholen();
}

// ---------------------------------------------------------------- text fields

void EigenschaftenPanel::start() {
  // Indexing creates the entry of each field up front. The loops over _felder rely on that, and
  // map nodes do not move, so references to a Feldstand stay valid.
  for (const char* name : EIGENSCHAFTEN_FELDER) _felder[name];
  _stand = e().bearbeitung->stand();
  _quelle = std::make_shared<const Quelle>(jetzt());
  for (auto& [name, feld] : _felder) fuellen(name, feld);
  _vorgabeGroesse.setzen(kurzeZahl(st().groesse));
  // The panel is rebuilt even if abgleichen finds the same source, since mode and tool options are
  // shown here too and can change without the selection.
  _steuerung = st().hoeren([this] {
    abgleichen();
    neuBauen();
  });
  // The hook holds a bare this, so it must be cleared in ende() before the panel goes.
  ein().teil->uebernehmen = [this] { alleUebernehmen(); };
}

void EigenschaftenPanel::ende() {
  _steuerung.reset();
  ein().teil->uebernehmen = nullptr;
  // What was typed last reaches the document once this frame is done.
  Schleife::instanz().spaeter([ich = std::static_pointer_cast<EigenschaftenPanel>(shared_from_this())] {
    if (ich->e().gezeigt()) ich->alleUebernehmen();
  });
}

void EigenschaftenPanel::eingabenGeaendert(const PanelEingaben&) {  // undo, or another view of the page
  // The panel may be gone when the callback runs. The weak pointer is locked first, and only then
  // is the captured this used.
  nachBild([ich = std::weak_ptr(shared_from_this()), this] {
    if (const auto halter = ich.lock(); halter && gezeigt()) abgleichen();
  });
}

// Builds the source for the current selection: page identifier, annotations, view and unit.
// Without a selection the source is empty, and likewise if the selected page index lies past the
// end, as after the last pages were removed.
Quelle EigenschaftenPanel::jetzt() const {
  const auto& auswahl = st().auswahl;
  if (!auswahl || auswahl->seite >= e().bearbeitung->seitenzahl()) return {};
  const SeitenEintrag& hier = *e().eintrag(auswahl->seite);
  return {hier.kennung, st().ausgewaehlte(), sichtAuf(e(), auswahl->seite), punkteJeEinheit(hier.seite)};
}

// Brings the fields in line with selection and document. folgen must come first, so that typed
// text is committed to the present annotations and not to those of the state before.
void EigenschaftenPanel::abgleichen() {
  folgen();
  const Quelle neu = jetzt();
  if (neu == *_quelle) return;
  // The kind of the first annotation decides which fields are shown; an empty selection counts as
  // a kind of its own. Going from a text box to nothing therefore commits the typed text, going
  // from one text box to another does not.
  const auto art = [](const Quelle& q) { return q.alle.empty() ? std::nullopt : std::optional(q.alle[0]->art); };
  const bool andere = art(neu) != art(*_quelle);
  if (andere) alleUebernehmen();  // the fields go, what was typed stays
  // The source is read again instead of using neu, because the commit above may already have
  // changed the document.
  _quelle = std::make_shared<const Quelle>(jetzt());
  for (auto& [name, feld] : _felder) {
    feld.fehler.clear();
    // With the same kind, a focused field with typed text keeps both its text and its old source.
    // What is being typed thus still reaches the annotation it was meant for and is not
    // overwritten.
    if (andere || !feld.fokus.hat() || !feld.getippt()) fuellen(name, feld);
  }
  neuBauen();
}

void EigenschaftenPanel::folgen() {
  const SeitenStand jetzt = e().bearbeitung->stand();
  if (jetzt == _stand) return;
  // vorher keeps the old state alive for the loop, while _stand already holds the new one and a
  // further call returns at once.
  const SeitenStand vorher = std::exchange(_stand, jetzt);
  for (auto& [name, feld] : _felder) {
    // Fields that are neither focused nor edited are skipped; they get their source from fuellen.
    if (!feld.fokus.hat() && !feld.getippt()) continue;
    feld.quelle = std::make_shared<const Quelle>(folgend(*feld.quelle, *vorher, *jetzt));
  }
}

// Ties the field to the current source and shows its value, taken from the first annotation.
// Without annotations the present text is declared the filled one, so getippt() is false and
// nothing is left to commit.
void EigenschaftenPanel::fuellen(const std::string& name, Feldstand& feld) {
  feld.quelle = _quelle;
  feld.gefuellt =
      _quelle->alle.empty() ? feld.text.text() : feldText(name, *_quelle->alle[0], _quelle->sicht, _quelle->einheit);
  if (feld.text.text() != feld.gefuellt) feld.text.setzen(feld.gefuellt);
}

// Commits one field to the source it was filled from, which need not be the current selection. The
// result is true only if feldAenderung made a change of the text.
bool EigenschaftenPanel::uebernehmen(const std::string& name) {
  Feldstand& feld = _felder[name];
  if (!feld.getippt()) return false;
  const std::string text = feld.text.text();
  // A rotation is a step and not a lasting value, so its field is emptied. Other fields take the
  // typed text as filled, so that losing the focus after Enter does not commit the same text
  // twice.
  if (name == "drehen") {
    feld.text.setzen("");
  } else {
    feld.gefuellt = text;
  }
  // Its own pointer keeps the source alive even if the field is given another one while the change
  // is passed on.
  const QuellePtr quelle = feld.quelle;
  if (quelle->alle.empty()) return false;
  const auto f = feldAenderung(name, text, *quelle->alle[0], quelle->sicht, quelle->einheit);
  if (f) ein().teil->aendern(*quelle, *f);
  return f.has_value();
}

void EigenschaftenPanel::alleUebernehmen() {
  for (const char* name : EIGENSCHAFTEN_FELDER) uebernehmen(name);
}

// Takes a default size from 4 to 144 if it differs from the present one. The field is then
// rewritten from the setting in any case, so an entry of 200 goes back to the size in force.
void EigenschaftenPanel::vorgabeUebernehmen() {
  const auto groesse = getippteZahl(_vorgabeGroesse.text());
  if (groesse && *groesse >= SCHRIFT_MIN && *groesse <= SCHRIFT_MAX && *groesse != st().groesse)
    st().schriftSetzen({}, *groesse);
  _vorgabeGroesse.setzen(kurzeZahl(st().groesse));
}

// ---------------------------------------------------------------- rows

Kinder Ruhende::mit(const Kinder& gezeigte) {
  Kinder aus;
  std::set<std::string> da;
  for (const Knoten& k : gezeigte) {
    const std::string& name = k.schluessel();
    // The latest node for a key replaces the stored one; of several with one key in the same call,
    // the first is stored. Nodes without a key are passed through and not kept, as nothing could
    // find them again.
    if (!name.empty() && da.insert(name).second) _da[name] = k;
    aus.dazu(name.empty() ? k : Spalte({k}).als("ort_" + name));
  }
  for (const auto& [name, k] : _da)
    if (!da.contains(name)) aus.dazu(Spalte({k}).als("ort_" + name).sichtbar(false));
  return aus;
}

Knoten EigenschaftenPanel::abschnitt(std::string titel) {
  return Text(std::move(titel)).klasse("klein fett akzent").rand(0, 10, 0, 2);
}

Knoten EigenschaftenPanel::zeile(std::string schluessel, std::string titel, Knoten inhalt) {
  return Zeile({Text(std::move(titel), {.umbruch = true}).klasse("klein blass").groesse(TITELSPALTE, -1),
                std::move(inhalt).dehnen()},
               8)
      .als("zeile_" + std::move(schluessel));
}

// Builds the input for one named field over its lasting Feldstand, so text, focus and error
// outlive a rebuild. With zahl set, input is filtered and the content selected on focus; more than
// one line lets the input grow up to 8.
Knoten EigenschaftenPanel::feld(const std::string& name, std::string einheit, std::string hinweis, bool zahl,
                                int zeilen) {
  Feldstand& f = _felder[name];
  EingabeArt art{.steuerung = f.text,
                 .fokus = f.fokus,
                 .platzhalter = std::move(hinweis),
                 .fehler = f.fehler,
                 .mehrzeilig = zeilen > 1,
                 .zeilenMin = zeilen,
                 .zeilenMax = zeilen > 1 ? 8 : 0,
                 .allesBeiFokus = zahl,
                 .dahinter = einheit.empty() ? Kinder() : Kinder{Text(einheit).klasse("blass klein")},
                 .beiFokus =
                     [this, name](bool da) {
                       // What cannot be taken goes, but not without a word.
                       neuBauen([&] { _felder[name].fehler = da ? "" : feldFehler(name, _felder[name].text.text()); });
                       if (da) return;
                       // While a rebuild is under way the change still waits in the queue.
                       // Refilling now would bring back the old value for a moment, so the typed
                       // text stays.
                       if (uebernehmen(name) && e().imUmbau()) return;  // it shows already what it is going to be
                       fuellen(name, _felder[name]);  // as it is now, also when the text made no sense
                     },
                 .klein = true};
  // Only single-line fields commit on Enter; in the others it is left to the text, and they commit
  // when the focus goes.
  if (zeilen == 1) art.beiEnter = [this, name](std::string) { uebernehmen(name); };
  if (zahl)
    art.beiAenderung = [text = f.text](const std::string& neu) {
      // Writing back only when something was removed also ends the matter if setzen reports a
      // change again: filtered text passes the filter unaltered.
      if (const std::string rein = nurZahl(neu); rein != neu) text.setzen(rein);
    };
  return Eingabe(std::move(art)).als("eig_" + name);
}

Knoten EigenschaftenPanel::feldzeile(const std::string& name, std::string titel, std::string einheit,
                                     std::string hinweis, bool zahl) {
  return zeile(name, std::move(titel), feld(name, std::move(einheit), std::move(hinweis), zahl));
}

Knoten EigenschaftenPanel::wahlzeile(const std::string& schluessel, std::string titel, std::vector<Wahl> werte,
                                     std::string wert, Rueckruf<std::string> bei, std::string platzhalter) {
  return zeile(schluessel, std::move(titel),
               Auswahl({.werte = std::move(werte),
                        .wert = std::move(wert),
                        .bei = std::move(bei),
                        .platzhalter = std::move(platzhalter),
                        .klein = true})
                   .als(schluessel));
}

Knoten EigenschaftenPanel::hakenzeile(const std::string& schluessel, std::string titel, bool an, Rueckruf<bool> bei) {
  // zeile stretches its content; the inner Zeile takes that stretch in place of the check box.
  return zeile(schluessel, std::move(titel), Zeile({Haken({.an = an, .bei = std::move(bei)}).als(schluessel)}));
}

// ---------------------------------------------------------------- options of tools

Kinder EigenschaftenPanel::radierer() {
  std::vector<double> groessen{2, 5, 10, 15, 20, 30, 50};
  const double jetzt = st().durchmesser;
  // A diameter outside the list, such as 12, is added and sorted in between 10 and 15, so that the
  // choice can show the present value. Values and selection both go through zahlText and therefore
  // match as strings.
  if (std::ranges::find(groessen, jetzt) == groessen.end()) groessen.push_back(jetzt);
  std::ranges::sort(groessen);
  std::vector<Wahl> werte;
  for (const double g : groessen)
    werte.push_back(
        {.wert = zahlText(g), .text = kurzeZahl(g) + " pt", .schluessel = "radierer_durchmesser_" + kurzeZahl(g)});
  return {abschnitt(tr("Allgemein")),
          Schalter({.text = tr("Werkzeug weiterhin ausgewählt"),
                    .an = st().radiererBleibt(),
                    .bei = [this](bool an) { st().werkzeugOptionSetzen({.bleibt = an}); },
                    .erklaerung = tr("Nach dem Zeichnen aktiv lassen; aus: danach zur Auswahl")})
              .als("radierer_bleibt"),
          wahlzeile("radierer_durchmesser", tr("Durchmesser"), std::move(werte), zahlText(jetzt),
                    [this](const std::string& wert) { st().werkzeugOptionSetzen({.durchmesser = zahlLesen(wert)}); }),
          Text(tr("Radiert nur Stift- und Markerstriche unter dem Kreis; ein Klick auf andere Anmerkungen entfernt sie "
                  "ganz."),
               {.umbruch = true})
              .klasse("klein blass")};
}

// Starts with the options common to the drawing tools and adds those that the kind of annotation
// supports. Each control passes on an option set in which only its own member is filled.
Kinder EigenschaftenPanel::werkzeug(Art art) {
  using enum AnmerkungsArt;
  const auto schalter = [](const char* schluessel, std::string text, std::string erklaerung, bool an,
                           Rueckruf<bool> bei) {
    return Schalter({.text = std::move(text), .an = an, .bei = std::move(bei), .erklaerung = std::move(erklaerung)})
        .als(schluessel);
  };
  Kinder k{abschnitt(tr("Allgemein")),
           schalter("werkzeug_bleibt", tr("Werkzeug weiterhin ausgewählt"),
                    tr("Nach dem Zeichnen aktiv lassen; aus: danach zur Auswahl"), st().werkzeugBleibt(),
                    [this](bool an) { st().werkzeugOptionSetzen({.bleibt = an}); }),
           schalter("werkzeug_exklusiv", mitKuerzel(tr("Exklusiver Modus"), "E"),
                    tr("Klicks auf vorhandene Anmerkungen wählen nichts aus"), st().werkzeugExklusiv(),
                    [this](bool an) { st().werkzeugOptionSetzen({.exklusiv = an}); })};
  if (istMarkierung(art))
    k.dazu(schalter("werkzeug_text_uebernehmen", tr("Markierten Text übernehmen"),
                    tr("Der markierte Text wird Inhalt des Kommentars"), st().textUebernehmen,
                    [this](bool an) { st().werkzeugOptionSetzen({.textUebernehmen = an}); }));
  if (art == freihand || art == marker)
    k.dazu(mitgliedzeile<Glaettung>("werkzeug_glaettung", tr("Kurvenglättung"), alle<Glaettung>(), st().glaettung,
                                    [this](Glaettung g) { st().werkzeugOptionSetzen({.glaettung = g}); }));
  if (hatMischmodus(art))
    k.dazu(mischmodus("werkzeug_mischmodus", {Mischmodus::multiplizieren, Mischmodus::normal}, st().mischmodus,
                      [this](Mischmodus m) { st().werkzeugOptionSetzen({.mischmodus = m}); }));
  if (art == unterstreichen)
    k.dazu(unterstreichstil("werkzeug_unterstreichstil", st().gewellt,
                            [this](bool gewellt) { st().werkzeugOptionSetzen({.gewellt = gewellt}); }));
  if (art == text || istKasten(art)) k.dazu(textvorgaben(art));
  return k;
}

// ---------------------------------------------------------------- sections for annotations

Kinder EigenschaftenPanel::allgemein(const Anmerkung& a) {
  const auto zeit = [](const std::optional<Zeitpunkt>& z) {
    return Text(z ? anmerkungsZeit(*z) : tr("beim Speichern"));
  };
  const auto [erstellt, geaendert] = e().bearbeitung->zeitenVon(a);
  // Makes a check box for any bool member. The last argument lets the change reach locked
  // annotations too; without it, the check mark for the lock could not be taken away again.
  const auto merkmal = [&](const char* name, std::string titel, bool AnmerkungsDaten::*wert) {
    return hakenzeile(std::string("eig_") + name, std::move(titel), a.*wert,
                      [this, wert](bool an) { setzen(wert, an, nullptr, true); });
  };
  std::vector<Wahl> ebenen{{.wert = "", .text = tr("Keine Ebene"), .schluessel = "ebene_keine"}};
  // The empty name is entered beforehand, since it already stands for "no layer". Two layers
  // titled "Plan" give one choice, and an annotation whose layer is not listed shows the empty
  // choice.
  std::set<std::string> namen{""};  // files may have several layers of one name
  for (const Ebene& e : e().bearbeitung->ebenen())
    if (namen.insert(e.titel()).second) ebenen.push_back({.wert = e.titel(), .text = e.titel()});
  return {
      abschnitt(tr("Allgemein")),
      zeile("art", tr("Art"), Text(beschreibung(a.art).name)),
      feldzeile("autor", tr("Autor"), {}, {}, false),
      feldzeile("betreff", tr("Betreff"), {}, betreffVorgabe(a.art), false),
      zeile("erstellt", tr("Erstellt"), zeit(erstellt).als("eig_erstellt")),
      zeile("geaendert", tr("Geändert"), zeit(geaendert).als("eig_geaendert")),
      mitgliedzeile<KommentarStatus>("eig_status", tr("Status"), alle<KommentarStatus>(), a.status,
                                     [this](KommentarStatus s) {
                                       aendern(
                                           [s](const Anmerkung& a) {
                                             return a.kopie(
                                                 [s](AnmerkungsDaten& k) { AnmerkungsBefehle::beurteilen(k, s); });
                                           },
                                           true);
                                     }),
      wahlzeile("eig_ebene", tr("Ebene"), std::move(ebenen), namen.contains(a.ebene) ? a.ebene : "",
                [this](const std::string& name) { setzen(&AnmerkungsDaten::ebene, name, nullptr, true); }),
      merkmal("gesperrt", tr("Gesperrt"), &AnmerkungsDaten::gesperrt),
      merkmal("druckbar", tr("Druckbar"), &AnmerkungsDaten::druckbar),
      merkmal("markiert", tr("Markiert"), &AnmerkungsDaten::markiert),
      a.antworten.empty() ? Knoten() : zeile("antworten", tr("Antworten"), Text(std::to_string(a.antworten.size())))};
}

// Gives one block of rows per group of measurements, or nothing if the selection has none. The
// group index is part of the keys, as in "summe_0" and "summe_1", so that rows of different groups
// stay distinct.
Kinder EigenschaftenPanel::auswertung() const {
  const std::vector<MessSumme> gruppen = messAuswertung(_quelle->alle);
  if (gruppen.empty()) return {};
  Kinder k{abschnitt(tr("Auswertung der Messungen"))};
  for (size_t i = 0; i < gruppen.size(); ++i) {
    const MessSumme& g = gruppen[i];
    const std::string nr = std::to_string(i);
    const auto wert = [&](const char* name, std::string titel, double zahl) {
      // A degree sign follows the number directly, as in 45°, while other units get a space.
      // Groups without a unit are shown without decimals.
      const std::string einheit = g.einheit.empty() || g.einheit == "°" ? g.einheit : " " + g.einheit;
      const std::string schluessel = std::string(name) + "_" + nr;
      return zeile(schluessel, std::move(titel),
                   Text(zahlText(g.einheit.empty() ? 0 : g.stellen, zahl) + einheit).als("eig_" + schluessel));
    };
    k.dazu(zeile("gruppe_" + nr, tr(g.groesse), Text(tr("{0} Messungen", {std::to_string(g.anzahl)})).klasse("klein")));
    k.dazu(wert("summe", tr("Summe"), g.summe));
    k.dazu(wert("mittel", tr("Durchschnitt"), g.mittel));
    k.dazu(wert("min", tr("Min"), g.min));
    k.dazu(wert("max", tr("Max"), g.max));
  }
  return k;
}

Kinder EigenschaftenPanel::lage(const Anmerkung& a) {
  Kinder k{abschnitt(tr("Lage und Größe")), feldzeile("x", "X", "mm"), feldzeile("y", "Y", "mm")};
  // The length is only displayed and has no field: it is computed from the points and scaled with
  // the unit of the source.
  if (zweiKlicks(a.art) || a.art == Art::streckenzug)
    k.dazu(zeile("laenge", tr("Länge"), Text(kurzeZahl(zugLaengeMm(a) * _quelle->einheit) + " mm").als("eig_laenge")));
  // A single point has a position but no extent, so width and height need at least two.
  if (a.punkte.size() < 2) return k;
  k.dazu(feldzeile("b", tr("Breite"), "mm"));
  k.dazu(feldzeile("h", tr("Höhe"), "mm"));
  return k;
}

// Needs a selection that is not empty, which bauen checks. The values shown are those of the first
// annotation, while changes made through aendern go to all of the selection.
Kinder EigenschaftenPanel::eigenschaften() {
  const Anmerkung& a = *_quelle->alle[0];
  Kinder k = allgemein(a);
  // For a measurement the text field holds a value of one's own and the measured one is its
  // placeholder. Text and position appear for a single annotation only.
  if (einzeln() && istMessung(a.art) && a.art != Art::zaehlen) {
    k.dazu(abschnitt(tr("Messwert")));
    k.dazu(feld("text", {}, a.messTextGemessen(), false));
    k.dazu(Text(a.messwertFrei() ? tr("Frei eingetragen, gemessen: {0}", {a.messTextGemessen()})
                                 : tr("Gemessen. Eigenen Wert eintragen, leer = gemessen"),
                {.umbruch = true})
               .klasse("klein blass")
               .als("eig_messwert_hinweis"));
  } else if (einzeln()) {
    k.dazu(abschnitt(tr("Inhalt")));
    k.dazu(feld("text", {}, {}, false, 3));
  }
  k.dazu(abschnitt(tr("Format")));
  if (a.gesperrt)
    k.dazu(Text(tr("Gesperrt: Format und Lage lassen sich nicht ändern."), {.umbruch = true}).klasse("klein blass"));

  Kinder gestalt = format(a);
  if (!einzeln()) gestalt.dazu(auswertung());
  if (std::ranges::any_of(_quelle->alle, [](const AnmerkungPtr& x) { return lageAenderbar(*x); }))
    gestalt.dazu(feldzeile("drehen", tr("Drehen um"), "°"));
  if (einzeln()) gestalt.dazu(lage(a));
  // The lock of the first annotation disables the whole column. The general section stays outside
  // it, so the lock can still be released there.
  k.dazu(Spalte(_zeilen.mit(gestalt), 6).aktiv(!a.gesperrt).als("eig_gestalt"));
  return k;
}

// ---------------------------------------------------------------- the panel

std::string EigenschaftenPanel::titel() const {
  const Liste& alle = _quelle->alle;
  if (alle.size() > 1) return tr("Eigenschaften von {0} Anmerkungen", {std::to_string(alle.size())});
  if (!alle.empty()) return tr("Eigenschaften von {0}", {beschreibung(alle[0]->art).name});
  if (st().modus == Modus::radierer) return tr("Eigenschaften von {0}", {tr("Radiergummi")});
  if (st().modus == Modus::zeichnen && st().werkzeug)
    return tr("Eigenschaften von {0}", {beschreibung(*st().werkzeug).name});
  return tr("Eigenschaften");
}

Knoten EigenschaftenPanel::ohneAuswahl() {
  if (st().modus == Modus::radierer) return Spalte(radierer(), 6).als("radierer");
  if (st().modus == Modus::zeichnen && st().werkzeug) return Spalte(werkzeug(*st().werkzeug), 6).als("werkzeug");
  return Text(tr("Eine Anmerkung auswählen, um ihre Eigenschaften zu sehen."), {.umbruch = true})
      .klasse("blass")
      .als("hinweis");
}

Knoten EigenschaftenPanel::bauen() {
  const bool gewaehlt = !_quelle->alle.empty();
  // Each alternative has a key of its own. _teile can therefore keep the one left behind hidden
  // when the selection or the tool changes.
  const Kinder teile{gewaehlt ? Spalte(eigenschaften(), 6).als("anmerkung") : ohneAuswahl()};
  const auto schliessen = [this] {
    // Typed text is committed before the panel is closed, while its fields and the hook are still
    // in place.
    alleUebernehmen();
    e().neu([this] { e().ansicht.eigenschaftenOffen = false; });
  };
  return Spalte(
      {Zeile(
           {Symbol("regler"), Text(titel(), {.umbruch = true, .maxZeilen = 2}).klasse("fett").als("eig_titel").dehnen(),
            SymbolKnopf({.symbol = "schliessen", .hinweis = tr("Schließen"), .bei = schliessen}).als("eig_schliessen")},
           8)
           .rand(12, 6, 6, 6),
       Trenner(), Rollen(Spalte(_teile.mit(teile)).rand(12, 6, 12, 16)).hoch().als("eig_rollen")});
}

}  // namespace ostrel
