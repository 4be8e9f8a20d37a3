// The editor of one document, as everything in its screen shares it: the document, the viewer, what the user has set in
// the view, and the ways to change, to work and to tell. It outlives the screen as long as a coroutine holds it: ask
// `gezeigt()` after every co_await.
//
// Tools, panels, menus and page layers are parts that plug in: derive from EditorTeil and add the part to the list in
// screens/editor_teile.cpp.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "app/editor_schnittstelle.h"
#include "betrachter/betrachter.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"
#include "widgets/kern/befehl.h"

namespace ostrel {

class AnzeigeDokument;
struct Entscheidung;
class EditorTeil;
class EditorKontext;
using EditorPtr = std::shared_ptr<EditorKontext>;

enum class EditorModus { lesen, seiten };

struct Hilfslinie {  // from the upper left corner of the page as shown
  double mm = 0;
  bool waagrecht = false;
  bool operator==(const Hilfslinie&) const = default;
};

enum class LeistenReiter { seiten, inhalt, kommentare, ebenen };  // tabs of the side bar

// What the user has set in the view; never part of the document.
struct EditorAnsicht {
  EditorModus modus = EditorModus::lesen;
  SeitenLayout layout = SeitenLayout::einzeln;
  int drehung = 0;  // quarter turns
  bool duenneLinien = false, transparenzgitter = false, lupe = false, geteilt = false;
  bool lesemodus = false;  // without tool bar, side bar and status bar
  bool kommentareAus = false;
  bool raster = false;  // grid and rulers
  bool hilfslinienAus = false;
  std::map<int64_t, std::vector<Hilfslinie>> hilfslinien{};  // by the `kennung` of the page
  bool zoomWerkzeug = false;
  bool eigenschaftenOffen = false;
  bool leisteOffen = false;                    // narrow windows: the tool bar shows all its rows
  bool breit = false;                          // room for panels beside the pages
  bool schmal = false;                         // too little room for the whole tool bar
  std::optional<bool> seitenleisteGewaehlt{};  // none: shown when there is room
  std::optional<int> seitenleisteBreite{};     // as dragged
  LeistenReiter leistenReiter = LeistenReiter::seiten;
  std::set<int64_t> gewaehlteSeiten{};  // marked in the page sorter; by `kennung`, too
  bool seitenleiste() const { return seitenleisteGewaehlt.value_or(breit); }
};

// Where parts can show something. Asked whenever the screen is built; the first part that answers a node has the place.
enum class EditorPlatz {
  hauptmenue,      // the button at the end of the title bar
  vorleseleiste,   // above the tool bar
  werkzeugleiste,  // not in the reading mode without bars
  suchleiste,      // below the tool bar
  seitenleiste,    // the whole panel; its frame, width and grip are there
  eigenschaften,   // the panel at the right, while `ansicht.eigenschaftenOffen`
  seitenraster,    // the page sorter
  seitenrasterLeiste,
};

struct EditorMeldung {
  bool fehler = false;
  std::function<void()> rueckgaengig{};  // its button; the message then stays until it is closed, or the pages change
  std::function<void()> abbrechen{};     // the same
};

class EditorKontext : public std::enable_shared_from_this<EditorKontext> {
 public:
  EditorKontext(std::shared_ptr<PdfBearbeitung> bearbeitung, std::function<void()> beiTitel);
  ~EditorKontext();

  const std::shared_ptr<PdfBearbeitung> bearbeitung;
  const BetrachterSteuerung betrachter, zweiter;  // `zweiter` belongs to the split view
  // What a secondary click and a tap on a link do; set by the parts that know better than the viewer.
  std::function<Aufgabe<>(BetrachterKontext)> kontextmenue;
  std::function<Aufgabe<>(PdfLink)> verweis;
  std::function<Aufgabe<>(std::string)> adresse;  // opens a web page or another PDF file, after a question
  // Asks for the title of a new bookmark to this place, with a proposal; null until bookmarks can be made.
  std::function<Aufgabe<>(int seite, std::optional<double> oben, std::string titel)> lesezeichenVorschlagen;
  std::function<Aufgabe<>(int seite, PdfRechteck teil)> neuesDokumentAus;  // a part of a page in a new tab
  std::function<Aufgabe<>(int seite, PdfRechteck teil)> stempelAus;        // as a stamp of the user's
  std::shared_ptr<TextSuche> suche;                                        // its hits are shown
  std::vector<std::string> geschwaerzt;  // texts that just went: the next clean-up looks for them elsewhere
  EditorAnsicht ansicht;                 // change it inside `neu`
  Melder seitenMelder;                   // another page became the current one

  // --- the screen
  bool gezeigt() const { return bool(bauen); }
  void neu();  // asks for a rebuild, and tells the workspace when name, path, pages or unsaved state differ
  template <class F>
  void neu(F aenderung) {
    aenderung();
    neu();
  }

  // --- changing the document. Every change goes through one of these; afterwards selections are put right, the parts
  // hear of it, and what the viewer shows follows.
  void aendern(const std::function<void()>& aenderung);
  // The same for operations that wait, as a busy job; false when it failed, which the user has been told then.
  Aufgabe<bool> aendernMit(std::function<Aufgabe<>()> aenderung);
  // The same for what takes a moment only, while people go on: undo waits for it.
  Aufgabe<> aendernGleich(std::function<Aufgabe<>()> aenderung);
  Aufgabe<> angekommen();  // waits until the document has all of these
  // What was done last, also beside the pages. Nothing while busy.
  void rueckgaengig();
  void wiederholen();
  bool kannRueckgaengig() const;
  bool kannWiederholen() const;
  // For the button of a message: takes back what was just done, as long as nothing else has happened.
  std::function<void()> rueckgaengigFuerLetzten();

  // --- questions name the document and bring its tab to the front, for people must see what they decide about
  void nachVorn();
  Aufgabe<std::string> entscheiden(Entscheidung frage);  // these two as in ui/rueckfragen.h
  Aufgabe<bool> bestaetigen(std::string text, std::string titel, std::string ok = "OK");
  // Notes of work that has ended wait until somebody comes to the tab.
  Aufgabe<> hinweiseZeigen(std::vector<std::string> hinweise, std::string titel);
  Aufgabe<> vorn();

  // --- work and messages
  // Shows progress meanwhile, holds off commands, and tells the user of a failure; false then. Never throws.
  // `liest`: it works with the document as it is now, so people may go on drawing.
  Aufgabe<bool> ausfuehren(std::function<Aufgabe<>()> arbeit, bool liest = false);
  bool beschaeftigt() const { return _auftraege > 0; }
  Aufgabe<> frei();                                       // waits for the end of all work; then ask `gezeigt()`
  bool imUmbau() const { return _auftraege > _lesende; }  // edits have to wait
  Aufgabe<> nachUmbau();                                  // waits until they need not
  bool fortschritt() const;                               // busy, or new pages are being drawn up
  // For long work to call at each page, from 1: tells how far it is, and ends it (Abgebrochen) when the user wants
  // that.
  std::function<void(int nummer, int anzahl)> schritte(std::string_view text = trSpaeter("Seite {0} von {1} …"));
  void meldung(std::string text, EditorMeldung art = {});
  void meldungSchliessen();  // this document's last one; errors stay
  // Whether the document's permissions allow it; the user is told when not.
  bool darfAendern();          // pages
  bool darfBeigabenAendern();  // form fields, signatures, attached files
  bool darfKommentieren();
  Aufgabe<std::optional<std::string>> textErfragen(std::string titel, std::string vorgabe = {});
  // To be asked before an output that leaves a protected document without its password.
  Aufgabe<bool> ohneSchutzErlaubt();
  Aufgabe<std::optional<double>> streckeErfragen();  // metres, to calibrate a scale

  // --- pages
  std::string basisName() const;  // the document's, without ".pdf"
  int seitenIndex() const;        // the current one, from 0; also while no viewer is shown
  const SeitenEintragPtr& eintrag(int seite) const { return bearbeitung->eintraege()[size_t(seite)]; }
  // The page that was clicked last, while it is seen and no other has become the current one; else that. For what is
  // pasted or set on "this" page: of two pages side by side the current one is always the left one.
  int arbeitsSeite() const;
  void geklickt(int seite) { _geklickt = {seite, seitenIndex()}; }
  std::optional<int> seiteMit(int64_t kennung) const;  // where this page is now; none: it was deleted
  SeitenWahl gewaehlteSeiten() const;                  // where the marked pages are now
  void seitenWaehlen(const SeitenWahl& seiten);        // inside `neu` or `aendern`
  Aufgabe<Inhalt> inhalt();  // the table of contents, read once for each state; throws when it cannot be read

  // --- moving the view. These remember where it stood, for "back".
  void zuSeite(int index);
  void zuInhalt(InhaltsEintrag eintrag);
  Aufgabe<> seiteWaehlen();
  bool imBlick(int seite, const PdfRechteck& teil) const;  // keys change only what is seen
  void ansichtMerken();
  void ansichtVerlaufGehen(int richtung);
  bool ansichtDavor() const { return _verlaufOrt > 0; }
  bool ansichtDanach() const { return _verlaufOrt + 1 < _verlauf.size(); }
  void zoom(int richtung);         // −1, +1; 0: the whole page
  void zoomAuf(std::string_view);  // "echt", "breite", "inhalt"

  // The reading view with its pages as they are now: leaves the page sorter if need be, and waits for pages that are
  // being drawn up, within limits. False: there is none, or the editor has closed.
  Aufgabe<bool> leseansicht();

  // --- view switches with more to them than a flag
  void kommentarlisteUmschalten();
  void ansichtDrehen(int viertel);
  void kommentareSetzen(bool aus);
  void seitenleisteUmschalten();

  // --- commands
  const Befehl* befehl(std::string_view id) const;
  const std::vector<Befehl>& befehle() const { return _befehle; }
  bool erlaubt(const Befehl& b) const;  // it can be used now
  bool befehlen(std::string_view id);   // runs it; false when it cannot be used
  bool geste(Geste geste);              // asks the parts in order until one has done it

  // --- parts
  const std::vector<std::shared_ptr<EditorTeil>>& teile() const { return _teile; }
  Knoten platz(EditorPlatz platz) const;  // what the parts show there; empty when none does
  template <class T>
  std::shared_ptr<T> teil() const {
    for (const auto& t : _teile)
      if (auto p = std::dynamic_pointer_cast<T>(t)) return p;
    return nullptr;
  }
  // The same for parts that every editor has. A closed tab has none: whoever still works for it ends here, unharmed.
  template <class T>
  std::shared_ptr<T> gewiss() const {
    if (auto t = teil<T>()) return t;
    throw Abgebrochen();
  }

  // --- the screen's part
  void beginnen(std::vector<std::shared_ptr<EditorTeil>> teile, std::function<void()> bauen);
  void enden();  // the screen is gone: the document closes when the last work has ended
  const std::shared_ptr<AnzeigeDokument> anzeige;
  std::function<void()> bauen;

 private:
  struct Kopf {
    bool ungespeichert = false;
    std::string name;
    std::optional<std::string> pfad;
    int seiten = 0;
    bool operator==(const Kopf&) const = default;
  };
  Aufgabe<> zoomAufInhalt();
  void gehe(int index);
  void schmalSchliessen();
  struct Davor {  // before a change
    PdfBearbeitung::Speicherstand stand;
    AngabenstandPtr angaben;
  };
  Davor davor() const { return {bearbeitung->speicherstand(), bearbeitung->angabenstand()}; }
  void nachAenderung(const Davor& davor);
  // The undo list holds the pages alone. What a change did beside them stands here, between the steps of that list: it
  // is taken back when the document is again as that change left it.
  struct Beiseite {
    Davor davor, danach;
    bool zurueckgenommen = false;
    std::string meldung{};  // with which it was told
  };
  std::optional<size_t> zuletztBeiseite(bool zurueck) const;
  void beiseiteWechseln(size_t welche);
  void ohneMerken(const std::function<void()>& schritt);  // of undo and redo
  void leseortNachziehen(const SeitenListe& vorher);

  std::function<void()> _beiTitel;
  std::optional<Kopf> _kopf;
  std::vector<std::shared_ptr<EditorTeil>> _teile;
  std::vector<Befehl> _befehle;
  int _auftraege = 0, _lesende = 0;
  std::weak_ptr<bool> _abbruch;           // of long work: true ends it
  mutable int _seite = 0;                 // the last that a viewer told
  std::pair<int, int> _geklickt{-1, -1};  // a page, and the current one then
  Signal<int> _frei;                      // set when the last job has ended
  Signal<int> _umgebaut;                  // set when the last job that changes the document has ended
  int _kommende = 0;                      // changes that are on their way into the document
  Signal<int> _angekommen;
  int _meldung = 0;             // the last one
  bool _meldungBleibt = false;  // it is an error
  bool _nimmtZurueck = false;
  std::vector<Beiseite> _beiseite;
  double _ohneMeldungBis = 0;  // the last change was beside the pages, and a message that comes by then speaks of it
  // The message that offers to undo what led to this state.
  std::optional<std::pair<int, PdfBearbeitung::Speicherstand>> _angebot;
  struct Station {        // of the way back
    int64_t kennung = 0;  // of its page, wherever that is now
    Leseort ort;
  };
  std::optional<Station> hier() const;
  void zuStation(const Station& s);
  std::vector<Station> _verlauf;
  size_t _verlaufOrt = 0;
  struct Inhaltsstand {
    SeitenStand seiten;
    int lesezeichen = 0;
    Signal<std::function<Inhalt()>> inhalt;  // answers it, or throws what went wrong
  };
  std::optional<Inhaltsstand> _inhalt;
};

class EditorTeil : public std::enable_shared_from_this<EditorTeil> {
 public:
  explicit EditorTeil(EditorPtr editor) : e(std::move(editor)) {}
  virtual ~EditorTeil() = default;

  virtual void start() {}   // all parts are there
  virtual void bereit() {}  // the viewer shows the document, for the first time
  virtual void ende() {}
  virtual std::vector<Befehl> befehle() { return {}; }
  virtual Knoten bauen(EditorPlatz platz) { return (void)platz, Knoten(); }
  virtual std::vector<std::shared_ptr<SeitenEbene>> ebenen() { return {}; }  // over the pages, from the bottom up

  // The document changed; `vorher` are its pages before.
  virtual void geaendert(const SeitenStand& vorher) { (void)vorher; }

  virtual bool geste(Geste geste) { return (void)geste, false; }                     // true: done, nobody else is asked
  virtual void kommentareGezeigt(bool ja) { (void)ja; }                              // the view was switched
  virtual bool schieben(double dx, double dy) { return (void)dx, (void)dy, false; }  // the selection, points

  virtual Aufgabe<> eingabeUebernehmen() { co_return; }  // what is being typed becomes part of the document
  virtual Aufgabe<> eingabeFesthalten() { return eingabeUebernehmen(); }  // the same, and who types goes on
  virtual Aufgabe<bool> vorDemSpeichern() { co_return true; }             // false: the user does not want to save now

 protected:
  const EditorPtr e;
};

}  // namespace ostrel
