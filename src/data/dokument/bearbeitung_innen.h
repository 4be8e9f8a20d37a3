// The inner side of PdfBearbeitung, for its own sources: its sources, undo, what is written and how.
#pragma once
#include <deque>
#include <set>

#include "data/dokument/angaben.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schreib_optionen.h"
#include "data/dokument/seiten_links.h"
#include "data/modell/formular/formular_skripte.h"
#include "data/modell/text/listenverweise.h"
#include "data/modell/text/text_einrasten.h"
#include "data/pdf_roh/datei/verschluesselung.h"
#include "data/pdf_roh/seiten/beitritt.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"
#include "data/pdf_roh/uebernahme/tags_stutzen.h"
#include "data/pdfium/anmerkungen_lesen.h"
#include "data/seiteninhalt/text/ueberschriften.h"

namespace ostrel {

struct Bestand;
struct Deckung;
struct LadeSatz;
struct Fortschreibung;
struct InhaltAuftrag;
struct Seitenauftrag;
struct Zeichnung;
class PdfDatei;
class PdfRoh;

// What pages were divided into, one time after the other, by `seitenKennung`. One part keeps the page's number.
using Teilungen = std::map<int64_t, std::vector<std::vector<Seitenteil>>>;

struct Sicherung {
  bool mitSchutz = true;
  bool auszug = false;             // a file of its own: without the document's attachments and signatures
  bool fuerAndere = false;         // nothing of what the document said before may be in it, signed or not
  SeitenStand gezaehlt{};          // see SchreibOptionen
  std::optional<Bytes> schrift{};  // the same
  std::function<void(std::string)> hinweis{};
};

std::vector<FormFeldPtr> felderVon(const SeitenListe& seiten);
std::set<std::string> vergebeneFeldnamen(const SeitenListe& seiten);  // renamed ones still have theirs in the file, too
// These fields go because their place was redacted, cut off or made a picture. Totals that counted them keep what they
// say, and calculate no more.
std::set<std::string> summenFestschreiben(SeitenListe& seiten, const std::set<std::string>& weg);
SeitenEintragPtr mitWerten(const SeitenEintragPtr& eintrag, const FeldWerte& werte, bool auchNurLesen);

// Whether nothing but what was said below the comment is new.
bool siehtGleichAus(const Anmerkung& vorher, const Anmerkung& a);

struct PdfBearbeitung::Innen : DokumentAngaben {
  explicit Innen(PdfBearbeitung& b) : b(b) {}
  PdfBearbeitung& b;

  struct Quelle {
    std::shared_ptr<const PdfDatei> datei;         // as the raw readers have it; null when they cannot read it
    std::vector<int64_t> kennungen;                // of its pages
    bool ohneTags = false;                         // its pages are pictures or parts of others: no tag fits them
    std::set<int> geschwaerzt{};                   // pages of which content was removed: their tags must not repeat it
    std::set<int> eingetauscht{};                  // pages that others lead to as they did to the one before them
    bool fortschreibbar = false;                   // the engine and the raw readers see the same pages
    SeitenListe geladen{};                         // its pages as they were read
    std::map<int, EigeneStellen> eigeneStellen{};  // of the annotations there
    std::map<int, Textwechsel> texte{};            // what was changed on its pages before they were written anew
    std::map<int, Verlegung> verlegt{};            // pages that have another size than in their oldest version
    std::map<int, std::vector<SeitenZusatz>> geschriebeneZusaetze{};  // that could not wait for the save
    std::map<int, std::vector<FesterZusatz>> festeZusaetze{};         // the same ones, as they counted
    // What came along with its pages. It is part of the document as long as one of them is: see
    // mitgebrachtesNachziehen.
    Ebenen ebenen{};
    std::map<std::string, std::string> skripte{};
    std::vector<AnhangPtr> anhaenge{};
    bool dabei = true;
  };
  // An attachment of the opened file that belongs to some of its pages, and goes with the last of them.
  struct Beilage {
    AnhangPtr anhang;
    std::set<int64_t> blaetter{};
    bool neu = false;  // the file does not say so yet
    bool entfernt = false;
  };
  struct SeitenTausch {
    PdfPagePtr alt, neu;
    double faktor = 1, dx = 0, dy = 0;  // from places on the old page to those on the new one
    std::vector<Textumzug> umzuege{};   // that waited on the old one
  };
  struct Stempel {
    std::optional<Zeitpunkt> erstellt, geaendert;
  };
  struct Erbe {  // of an annotation that came out of an edit
    std::optional<Zeitpunkt> erstellt;
    std::weak_ptr<const Anmerkung> vorfahr;  // as it was first
  };

  Aufgabe<> quelleDazu(const LadeSatz& satz);                // throws when the document was closed meanwhile
  void mitbringen(const LadeSatz& satz, bool mitAnhaengen);  // before its pages come
  void beilagenMerken();                                     // of the opened file
  void erstesBinden();             // in a bundle the attachments of the first file belong to its pages alone, too
  void mitgebrachtesNachziehen();  // after each change of the pages
  bool quelleDa(const std::shared_ptr<PdfDocument>& quelle) const;  // none: the document itself
  std::vector<FormFeldPtr> felder() const;
  // Groups of buttons of which the chosen one is among these and no other is on: they must not go on telling it.
  std::set<std::string> ohneWahl(const std::vector<FormFeldPtr>& gegangene) const;
  FeldWerte abgewaehlte(SeitenListe& seiten, const std::vector<std::vector<PdfRechteck>>& flaechen);
  std::set<std::string> feldnamen() const;
  Vergeben vergeben(bool eigeneSeiten = false) const;  // for pages that join
  void seiteAendern(int seite, const std::function<void(SeitenDaten&)>& aendern);
  Textwechsel textwechsel(const SeitenEintrag& e) const;  // since its oldest version
  struct Textauftrag {                                    // for one page
    int64_t kennung = 0;
    std::vector<TextAenderung> texte{};
    std::function<void(SeitenDaten&)> dazu{};  // what else changes there, before anything moves
    bool nurMitText = false;                   // … but not when the page refuses the text
    SeitenEintragPtr gefragt{};                // for which `umzuege` hold
    std::vector<Textumzug> umzuege{};
    std::vector<std::string> hinweise{};
    bool neuNummeriert = false;
  };
  Aufgabe<BereinigungErgebnis> bereinigen(Bereinigung was);
  bool gespraechDazu(SeitenListe& liste, const Anmerkung& gespraech);
  std::map<int, int> jetzigeSeiten(const std::map<int, std::vector<AnmerkungPtr>>& gelesene);
  Aufgabe<int> geschwaerztesTilgen(Bereinigung was, int inNamen);
  // Pages that hold texts or pictures which nobody sees; `bilder`: those of them where frames hide parts of pictures,
  // and nothing else is hidden.
  Aufgabe<SeitenWahl> mitVerborgenem(SeitenWahl* bilder = nullptr);
  // Without comments and fields on hidden layers, of all programs; `auf` gets the pages that had some.
  SeitenListe ohneVerstecktes(SeitenWahl& auf) const;
  Aufgabe<SeitenEintragPtr> mitGeschriebenenTexten(SeitenEintragPtr seite);  // null: it is gone
  Aufgabe<SeitenZeichen> gezeigteZeichen(SeitenEintragPtr seite);
  void zusaetzeAendern(Textauftrag& auftrag, std::map<int64_t, int64_t>& kennungen) const;
  Aufgabe<> umzuegeLesen(Textauftrag& auftrag);
  Aufgabe<Listentext> listentext(SeitenEintragPtr seite);
  // Which other page needs the numbers of a list as they are, in a sentence for the user; empty: none does.
  Aufgabe<std::string> nummernGebunden(int64_t kennung, Textumzug::Nummern nummern);
  bool bringtERechnung(const std::shared_ptr<PdfDocument>& quelle) const;
  Aufgabe<Textfolgen> texteAufnehmen(std::vector<Textauftrag> auftraege, FeldWerte felder = {});
  bool zusaetzeAbloesen(SeitenListe& liste, const std::optional<SeitenWahl>& seiten,
                        const std::function<bool(const SeitenZusatz&)>& welche) const;
  bool zusaetzeEntfernen(const std::function<bool(const SeitenZusatz&)>& welche,
                         const std::optional<SeitenWahl>& seiten = {});  // false: there were none
  Aufgabe<std::vector<Lesezeichen>> zeichenAusQuellen(std::vector<std::shared_ptr<PdfDocument>> dokumente);
  void zeichenErsetzen(const std::vector<SeitenTausch>& getauscht);  // bookmarks follow to the new pages

  struct SchrittWache {  // as long as a group of edits runs
    SchrittWache(Innen& i, bool sofort);
    ~SchrittWache();
    Innen& i;
    const SeitenStand vorher;
    const std::deque<SeitenStand> rueckgaengig;
    const std::vector<SeitenStand> wiederholen;
    const bool sofort;  // nobody else can edit meanwhile
    bool gelungen = false;
  };

  void summenNachziehen(SeitenListe& liste, const SeitenListe& vorher) const;
  // One undo step, or part of the running one. `ausDatei`: new pages whose links count the pages of their own file.
  void setzen(SeitenListe liste, const SeitenListe& ausDatei = {}, bool mitSummen = true);
  SeitenStand festhalten();  // the present pages; their sources stay open as long as somebody holds them
  void quellenAufraeumen();  // closes sources that two edits in a row found unused
  // How pages are written anew beyond the options. `i` counts what is written.
  struct Umbau {
    std::function<SeitenListe(const SeitenEintragPtr&, int i)> teile;  // in place of the page; the first inherits it
    std::function<bool()> lohnt;                                       // false, when written: nothing happens
    std::function<void(int i, SeitenDaten&)> nachher;                  // last changes to the new pages
  };
  // New content for these pages, one undo step. They may move meanwhile; when one is edited, it is written once more.
  // Maps in the options are keyed by what is written, and by page index in the document for `neuSchreiben`.
  Aufgabe<> neuBauen(SeitenListe seiten, SchreibOptionen optionen, Umbau umbau = {});
  Aufgabe<> neuSchreiben(std::vector<int> seiten, SchreibOptionen optionen, Umbau umbau = {});
  void einsetzen(const SeitenListe& alte, const SeitenListe& geschrieben, const std::vector<size_t>& woher,
                 const LadeSatz& satz, const std::vector<int64_t>& linkSeiten, const SchreibOptionen& optionen,
                 const Umbau& umbau);
  void teilungenMerken(const SeitenListe& alte, const SeitenListe& geschrieben, const std::vector<size_t>& woher,
                       const SchreibOptionen& optionen);
  void zusaetzeMerken(Quelle& neu, int stelle, const SeitenEintrag& alt,
                      const std::vector<SeitenZusatz>& wartende) const;
  void verlegungMerken(Quelle& neu, int stelle, const Quelle& alt, const PdfPage& seite,
                       const SchreibOptionen& optionen) const;
  Aufgabe<Bytes> blattMitAnmerkungen(Seitenmasse blatt, std::vector<AnmerkungPtr> anmerkungen);
  Aufgabe<Bytes> ohneKommentare(SeitenEintragPtr seite);
  // Without comments and fields; `dpi` as far as such a picture can be stored.
  Aufgabe<Seitenbild> gemalt(SeitenEintragPtr seite, std::vector<Deckung> deckungen, double dpi);
  Aufgabe<std::vector<AnmerkungPtr>> ueberdeckungen(SeitenEintragPtr seite, std::vector<PdfRechteck> flaechen,
                                                    bool verpixeln);

  struct Gelesenes {  // what the opened file says of itself: only changes are written
    Metadaten metadaten{};
    Ebenen ebenen{};
    std::optional<std::vector<Lesezeichen>> lesezeichen{};
    std::vector<AnhangPtr> anhaenge{};
    FormularSkripte skripte{};
    Beschriftungen beschriftungen{};
    std::optional<Seitenuebergang> seitenuebergang{};
  };

  // Pages alone (speichern.cpp).
  Aufgabe<Bytes> schreiben(SeitenStand stand, SchreibOptionen optionen);
  Seitenauftrag seitenauftrag(const SeitenListe& seiten, const SchreibOptionen& optionen);
  void herkunftPlanen(Seitenauftrag& a, const SeitenListe& seiten) const;
  // The whole document: the opened file with the changes in it (fortschreiben.cpp).
  using Hinweise = std::shared_ptr<std::vector<std::string>>;
  Aufgabe<Bytes> sichern(SeitenStand stand, Sicherung s = {});
  Aufgabe<Bytes> auszug(SeitenListe seiten, bool mitSchutz, std::function<void(std::string)> hinweis = {});
  std::shared_ptr<const PdfSchutz> neuerSchutz(const Sicherung& s = {}) const;  // for the files that are written
  bool anhaengeVerschlossen() const;  // the opened file has some that only their own password opens
  bool fortschreibbar() const { return !quellen.empty() && quellDaten.at(quellen.front()).fortschreibbar; }
  Aufgabe<std::shared_ptr<PdfRoh>> fortschreiben(std::shared_ptr<Fortschreibung> f, SeitenStand stand, Sicherung s,
                                                 Hinweise hinweise);
  Aufgabe<std::shared_ptr<PdfRoh>> vonVorn(std::shared_ptr<Fortschreibung> f, SeitenStand stand, Sicherung s);
  SeitenListe planen(Fortschreibung& f, const SeitenListe& seiten, const Sicherung& s, SeitenListe& neuerInhalt);
  bool behieltAltes();  // saved now, the file would go on holding states of it that were changed since
  bool ausMessungen(const SeitenEintrag& e) const;  // its scales are those of the file and of its measurements
  std::vector<AnmerkungPtr> eigenePlanen(Bestand& bestand, Zeichnung& zeichnung, int k, const SeitenEintrag& e,
                                         Zeitpunkt zeit);
  void seitePlanen(Fortschreibung& f, int i, int k, const SeitenEintrag& e, Zeitpunkt zeit);
  SeitenListe seitenPlanen(Fortschreibung& f, const SeitenListe& seiten, SeitenListe& neuerInhalt);
  void felderPlanen(Fortschreibung& f, const SeitenListe& seiten, bool ohneSignaturen) const;
  // `datei`: what the file says that is continued.
  void angabenPlanen(Fortschreibung& f, const SeitenListe& seiten, const Gelesenes& datei, bool auszug) const;
  void lesezeichenPlanen(Fortschreibung& f, const SeitenListe& seiten, const Gelesenes& datei) const;
  Aufgabe<Bytes> neueSeitenSchreiben(SeitenListe neue, SeitenStand stand, std::shared_ptr<Fortschreibung> f,
                                     Sicherung s);
  void vererben(const SeitenEintrag& vorher, const SeitenEintrag& nachher);  // on one page
  void ebenenErgaenzen(const SeitenListe& seiten);                           // by those that annotations are on
  AnmerkungPtr gestempelt(const AnmerkungPtr& anmerkung, Zeitpunkt zeit);
  void vererben(const SeitenListe& neu);  // an edit makes a new annotation of one that is older
  AnmerkungPtr vorfahr(const AnmerkungPtr& anmerkung) const;
  std::vector<int> fruehereStellen(const SeitenEintrag& e) const;
  // For each comment of other programs on the page, how many own ones lie below it.
  std::vector<int> eigeneDarunter(const SeitenEintrag& e) const;
  std::string nameVon(const AnmerkungPtr& anmerkung);

  SeitenStand eintraege = std::make_shared<const SeitenListe>();
  std::map<std::weak_ptr<const SeitenEintrag>, Listentext, std::owner_less<>> listentexte{};  // read so far
  std::deque<SeitenStand> rueckgaengig;
  std::vector<SeitenStand> wiederholen;
  bool imSchritt = false;
  bool amStueck = false;          // the running group ends before anybody else can edit: then its totals are worked out
  bool schrittGesichert = false;  // the running group has its undo step
  std::map<SeitenEintragPtr, SeitenEintragPtr> imSchrittErsetzt;  // pages that it wrote anew, and what they were
  std::vector<std::shared_ptr<PdfDocument>> quellen;
  std::map<std::shared_ptr<PdfDocument>, Quelle> quellDaten;
  std::set<std::shared_ptr<PdfDocument>> freigabeKandidaten;
  std::vector<std::weak_ptr<const SeitenListe>> festgehalten;
  bool geschlossen = false;
  bool geschwaerzt = false;                // at least once since it was opened
  std::vector<std::string> nurInDerDatei;  // when it cannot be continued: what its pages do not bring along
  Gelesenes gelesen;
  bool archivVerloren = false;                 // by the last written file
  Metadaten geschrieben, gespeicherteAngaben;  // "Producer" and "ModDate", of the last written and saved file
  // The state that was last found to break signatures, and whether such a one is in the saved file: it cannot break
  // them again.
  std::optional<Speicherstand> bruch;
  bool gebrochenGespeichert = false;
  std::optional<Signal<int>> lesezeichenKommen;
  std::map<std::shared_ptr<PdfDocument>, std::vector<Ueberschrift>> ueberschriften;  // by source
  // An annotation is stamped by the first save that writes it, and keeps these times.
  std::map<std::weak_ptr<const Anmerkung>, Stempel, std::owner_less<>> stempel;
  std::map<std::weak_ptr<const Anmerkung>, Erbe, std::owner_less<>> erben;
  std::map<std::weak_ptr<const Anmerkung>, std::string, std::owner_less<>> namen;  // of those that have none themselves
  struct FesterText {
    std::string text, datei;  // as it was saved, and the numbers that it had then
    int seite = 0, seiten = 0;
  };
  std::map<std::pair<int64_t, int64_t>, FesterText> festeTexte;  // of saved additions, by page and addition
  FehlendeSeiten fehlendeSeiten;
  Teilungen teilungen;
  std::vector<Beilage> beilagen;
  bool verschluesselt = false;
  bool buendel = false;  // put together from several files: nobody has signed it
  PdfRechte rechte;

  Speicherstand gespeichert;
  std::optional<Dateistand> datei;  // as it was read or written
};

// What lies on texts that moved goes with them.
void umziehen(SeitenDaten& seite, const Textumzug& umzug);

}  // namespace ostrel
