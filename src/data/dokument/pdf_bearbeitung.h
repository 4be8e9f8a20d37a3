// The open, editable document of one tab. Edits never touch the file: they make new lists of page entries, which undo
// and redo swap as a whole; the PDF is written from them on saving. Everything here runs on the user-interface thread.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "data/dokument/seiten_auswahl.h"
#include "data/dokument/seiten_eintrag.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/sichtwahl.h"
#include "data/modell/formular/feld_werte.h"
#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/modell/seiten/ebenen.h"
#include "data/modell/seiten/lesehilfe.h"
#include "data/modell/seiten/seitenbeschriftung.h"
#include "data/pdf_roh/datei/verschluesselung.h"
#include "data/pdf_roh/dokument/pdf_seitenuebergang.h"
#include "data/pdfium/anhang.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "engine/dokument.h"
#include "grund/aufgabe.h"
#include "grund/datei.h"

namespace ostrel {

using Metadaten = std::map<std::string, std::string>;

struct Seitenteile;
struct Verlegung;
struct Angabenstand;  // data/dokument/angaben.h
using AngabenstandPtr = std::shared_ptr<const Angabenstand>;

struct SchutzAngaben {
  std::optional<std::string> eigner{};
  std::string oeffnen{};
  PdfRechte rechte{};
};
struct DateiQuelle {
  Bytes daten{};
  std::string name{};
  std::optional<std::string> pfad{};
};
struct InhaltsEintrag {
  std::string titel{};
  int tiefe = 0;
  int seite = 0;  // index in the current pages
  std::optional<double> oben{};
  std::optional<int> lesezeichenIndex{};  // none: a heading that was recognised
  std::optional<uint32_t> farbe{};
  bool fett = false, kursiv = false;
  std::string adresse{};          // of a web page or another file, in place of a page: `seite` is -1 then
  int schritt = 0;                // as well: to the next page (1) or the one before (-1)
  std::optional<double> links{};  // the same place from the left
  bool fuehrtWeiter() const { return seite >= 0 || schritt != 0 || !adresse.empty(); }  // else it is a heading
};
struct Inhalt {
  std::vector<InhaltsEintrag> eintraege{};
  bool ausLesezeichen = false;
};
struct SeitenAusschnitt {
  SeitenStand seiten;
  SeitenStand gezaehlt;  // the document then: what the page numbers in their links mean
};
enum class Dateilage { unveraendert, veraendert, weg };  // since it was read or written here
enum class DrehRichtung { rechts, links, halb };
struct Aufteilung {
  int spalten = 2, zeilen = 1;
  std::vector<double> xAnteile{}, yAnteile{};  // cuts in place of even parts
  bool inhaltEntfernen = true;
};
struct Bereinigung {
  bool kommentare = false, lesezeichen = false, anhaenge = true, metadaten = true, skripte = true;
  bool verborgenes = false;                // on hidden layers, and beside the visible part of the pages
  std::vector<std::string> geschwaerzt{};  // texts that must not go on standing beside the pages' content
  // Where they go: out of links, descriptions and names; with comments; out of bookmarks' titles and form fields.
  bool ausNamen = true, ausKommentaren = false, ausLesezeichen = false, ausFeldern = false;
  bool ausSichtbarem = false;  // also typed texts and values of fields that the pages show
};
struct BereinigungErgebnis {
  int anhaenge = 0, kommentare = 0, lesezeichen = 0, metadaten = 0, skripte = 0;
  int verborgenes = 0;    // pages
  int geschwaerztes = 0;  // places with redacted text: links, descriptions and names; as a result all that were chosen
  std::set<std::string> aehnliche{};  // words there that only begin or end like it: they stay
};
struct GeradeSeite {
  int seite = 0;      // index when the work began
  double winkel = 0;  // degrees that it was turned clockwise
};
struct PdfAErgebnis {
  std::vector<std::string> hinweise{};
  Bytes pdf{};
};

class PdfBearbeitung : public std::enable_shared_from_this<PdfBearbeitung> {
 public:
  static constexpr size_t maxSchritte = 50;

  // Throws PdfPasswordException when `passwort` gives up, FormatFehler for a document without pages, PdfException.
  static Aufgabe<std::shared_ptr<PdfBearbeitung>> oeffnen(Bytes daten, std::string name,
                                                          std::optional<std::string> pfad = {},
                                                          PdfDocument::PasswordProvider passwort = {});
  // `passwort` answers who asks for that of the file with this name. Failures name the file.
  static Aufgabe<std::shared_ptr<PdfBearbeitung>> zusammenfuehren(
      std::vector<DateiQuelle> dateien, std::string name,
      std::function<PdfDocument::PasswordProvider(const std::string& datei)> passwort = {},
      std::vector<std::string>* unlesbare = nullptr);  // their names; without it, the first one ends the merge
  PdfBearbeitung();                                    // without pages
  ~PdfBearbeitung();
  Aufgabe<> dispose();

  std::string name;                 // as tabs and messages show it
  std::optional<std::string> pfad;  // none for a document that was never saved
  Metadaten metadaten;              // "Title", "Author" …
  Metadaten angaben() const;        // the same, and what the last save said of itself
  // Sentences for the user about an edit that wrote pages anew, but not quite as wanted.
  std::function<void(std::vector<std::string>)> beiHinweisen;

  // The present state.
  const SeitenStand& stand() const;  // the same pointer as long as no page has changed
  const SeitenListe& eintraege() const;
  int seitenzahl() const;
  std::vector<PdfPagePtr> seiten() const;
  const std::vector<std::shared_ptr<PdfDocument>>& quellen() const;  // the opened file first
  const Ebenen& ebenen() const;
  const std::vector<AnhangPtr>& anhaenge() const;
  // An electronic invoice has come in that is no more than an attachment here: programs book only its own file.
  bool rechnungNurAlsAnhang() const;
  const std::map<std::string, std::string>& skripte() const;
  const Lesehilfe& lesehilfe() const;
  const std::optional<SchutzAngaben>& schutz() const;
  // Who knows the permissions password may do everything. Answers whether it is that one.
  bool freischalten(const std::string& kennwort);
  const std::optional<std::string>& tabReihenfolge() const;
  const std::optional<Seitenuebergang>& seitenuebergang() const;
  bool verschluesselt() const;      // its file asks for a password
  const PdfRechte& rechte() const;  // as the file had them
  bool signaturenEntfernen() const;
  std::set<int64_t> signaturSeiten() const;  // whose files show signatures on them, by `seitenKennung`
  std::vector<std::pair<int, FormFeldPtr>> alleFelder() const;
  std::vector<std::string> rechenfolge() const;
  bool hatFormular() const;
  int entfernbareKommentare() const;
  // When an own annotation was made and last changed, as saved files say it; none before it is saved.
  std::pair<std::optional<Zeitpunkt>, std::optional<Zeitpunkt>> zeitenVon(const Anmerkung& a) const;
  // These have come with dates of their own: saves keep them as long as the annotations stay as they are.
  void zeitenBehalten(const std::map<int, std::vector<AnmerkungPtr>>& eingelesene);
  std::string nameVon(const AnmerkungPtr& anmerkung);  // /NM: the same in all files through which it goes
  // What `bereinigen` finds, with all that only the file itself shows.
  Aufgabe<BereinigungErgebnis> entfernbares(std::vector<std::string> geschwaerzt = {});
  // Pages of the sources that are versions of one page have the same number: links to one lead to the other.
  int64_t seitenKennung(const PdfPage& seite) const { return seitenKennung(seite.document(), seite.pageNumber()); }
  int64_t seitenKennung(const std::shared_ptr<PdfDocument>& quelle, int seite) const;
  // What another size has done to places on that page since the oldest version; and where these pages show them now.
  Verlegung verlegungVon(const std::shared_ptr<PdfDocument>& quelle, int seite) const;
  Seitenteile seitenteile(const SeitenListe& seiten) const;

  // Raised by every change of that setting, to a number that it never had: earlier states come back with theirs.
  struct Standnummer {
    int wert = 0;
    Standnummer& operator++();
    operator int() const { return wert; }
    bool operator==(const Standnummer&) const = default;
  };
  struct Staende {
    Standnummer ebenen, anhaenge, schutz, lesezeichen, lesehilfe, tabReihenfolge, seitenuebergang, skripte, bereinigt;
    bool operator==(const Staende&) const = default;
  };
  const Staende& staende() const;
  // All of that as it is now, and back to it.
  AngabenstandPtr angabenstand() const;
  void angabenZurueck(const AngabenstandPtr& stand);

  // What an added text says on this page, the `seite`-th of `seiten`. Until the next save its numbers go on counting;
  // what a file has said stays.
  std::string zusatzText(const SeitenEintrag& e, const SeitenZusatz& z, int seite, int seiten) const;
  // Those that became part of their page, as beside a redaction, and count no more.
  std::vector<FesterZusatz> festeZusaetze(const SeitenEintrag& e) const;

  // Undo. `schritt` makes one step of all edits in the action; when it fails, the pages are as they were before.
  void rueckgaengig();
  void wiederholen();
  bool kannRueckgaengig() const;
  bool kannWiederholen() const;
  Aufgabe<> schritt(std::function<Aufgabe<>()> aktion);
  void schrittSofort(const std::function<void()>& aktion);
  // A moment of the document, to be taken when a save begins: what is edited while it runs stays unsaved.
  struct Speicherstand {
    SeitenStand eintraege;
    Metadaten metadaten;
    Staende staende;
    bool signaturenEntfernen = false;
    bool operator==(const Speicherstand&) const = default;
  };
  Speicherstand speicherstand() const;
  bool ungespeichert() const;
  const SeitenStand& gespeicherteSeiten() const;  // null when it was never saved
  bool nurSchwaerzungenOffen() const;             // what is unsaved are marked areas alone: no save can hold them
  // Another program may write the file at `pfad`, too, or take it away. `dateiMerken` after each save; `dateiDamals` is
  // what was noted then.
  Aufgabe<Dateilage> dateilage() const;
  Aufgabe<> dateiMerken();
  void dateiMerken(std::optional<Dateistand> stand);
  const std::optional<Dateistand>& dateiDamals() const;
  void alsGespeichertMerken() { alsGespeichertMerken(speicherstand()); }
  void alsGespeichertMerken(Speicherstand stand);

  // Saving: the whole document as a PDF file; sentences for the user go to `hinweis`.
  // The file begins with the opened one's own bytes, so that signatures in it stay valid, and whoever signs the
  // document appends to what comes from here. Only when something has to vanish from it, or its encryption changes, it
  // is a new one. What was signed is another file then: open it anew, for this document knows nothing of the signature.
  Aufgabe<Bytes> speichern(std::function<void(std::string)> hinweis = {});
  std::string unmalbaresHinweis() const;  // what was typed and no font can show; other formats have it; empty: nothing
  bool keinArchivMehr() const;            // the last save took back that the file declared itself as PDF/A
  // The signatures in the opened file that the present changes would make invalid, by whom they are: something has to
  // vanish from the file.
  std::vector<std::string> gebrocheneSignaturen();
  bool behaeltFruehereStaende();  // other programs replaced something in the file, and its old text would be saved, too
  // What the next save cannot carry over, by the names that users know ("Anhänge" …); mostly nothing.
  std::vector<std::string> unspeicherbares() const;

  // Other files that are made out of the document.
  // What the window shows, and nothing that it hides: for paper, pictures, other formats and all else on the way to
  // which the document ends. What stays a document keeps everything.
  Aufgabe<Bytes> gezeigt(Sichtwahl wahl = {});
  Aufgabe<Bytes> speichernAbgeflacht(FlachOptionen optionen = {}, Sichtwahl wahl = {});
  Aufgabe<PdfAErgebnis> speichernAlsPdfA(Sichtwahl wahl = {});
  // As it would be saved, without its passwords: for checks.
  Aufgabe<Bytes> unverschluesselt(std::function<void(std::string)> hinweis = {});
  // `mitSchutz`: with the document's passwords. `auszug` takes pages in any order, and one as often as it is named.
  // Totals that count fields of other pages keep what they say: `hinweis` hears which.
  Aufgabe<Bytes> extrahieren(SeitenWahl seiten, bool mitSchutz = false, std::function<void(std::string)> hinweis = {});
  Aufgabe<Bytes> auszug(std::vector<int> folge, bool mitSchutz = false);
  // These pages alone, as they look below the application's own annotations: for the viewer.
  Aufgabe<Bytes> fuerAnzeige(SeitenStand seiten);

  // Pages.
  Aufgabe<> einfuegen(Bytes pdf, std::string name, std::optional<int> position = {},
                      PdfDocument::PasswordProvider passwort = {});
  Aufgabe<> leereSeitenEinfuegen(std::optional<int> nach = {});
  void loeschen(const SeitenWahl& seiten);
  void drehen(const SeitenWahl& seiten, DrehRichtung richtung = DrehRichtung::rechts);
  void umkehren(const std::optional<SeitenWahl>& seiten = {});
  void tauschen(int a, int b);
  void verschieben(int von, int nach);
  void umordnen(const std::vector<int>& folge);
  SeitenWahl duplizieren(const SeitenWahl& seiten);  // the copies
  // For the clipboard: pages as they are now, with their files held open. Those that are still in the document when
  // they are put in come as copies; the others come back, and their bookmarks lead to them again.
  SeitenAusschnitt ausschnitt(const SeitenWahl& seiten);
  // `daten`: the same pages as a file, from which copies have their form fields, by other names.
  Aufgabe<> ausschnittEinfuegen(SeitenAusschnitt ausschnitt, Bytes daten, int position);
  Aufgabe<int> seitenErsetzen(int erste, int anzahl, Bytes pdf, std::string name, int quellErste, int quellAnzahl,
                              PdfDocument::PasswordProvider passwort = {});
  std::optional<std::string> beschriftungVon(int seite) const;
  void beschriftungenSetzen(int erste, int letzte, NummernStil stil, const std::string& praefix, int nummer = 1);
  Aufgabe<std::vector<std::vector<int>>> doppelteSeitenFinden();
  Aufgabe<> blaetterVoranstellen(std::vector<std::vector<SeitenText>> texte,
                                 std::vector<std::vector<AnmerkungPtr>> anmerkungen, std::string name, double breite,
                                 double hoehe);
  Aufgabe<> seitenAufteilen(SeitenWahl seiten, Aufteilung aufteilung = {});
  // Answers how many pages it cropped: a page of which nothing would be left stays as it is. `restEntfernen`: what lies
  // outside goes from the file.
  Aufgabe<int> zuschneiden(SeitenWahl seiten, std::map<int, PdfRechteck> boxen = {}, std::optional<Raender> rand = {},
                           bool restEntfernen = false);
  // Alignments from 0 (left, bottom) to 1; sizes in points as displayed. Answers how many pages changed.
  Aufgabe<int> groesseAendern(SeitenWahl seiten, double ausrichtungX, double ausrichtungY, bool skalieren,
                              double breite, double hoehe);
  Aufgabe<int> seitenNormalisieren(double breite, double hoehe, bool lageBeibehalten = true);

  // Annotations. What is replaced or removed is found by identity, as are form fields.
  void anmerkungHinzufuegen(int seite, AnmerkungPtr anmerkung);
  void anmerkungenHinzufuegen(const std::map<int, std::vector<AnmerkungPtr>>& neue);
  // Comments that went out and come back: those that are here by their names get what was said to them meanwhile.
  void kommentareEinlesen(std::map<int, std::vector<AnmerkungPtr>> gelesene,
                          const std::map<int, std::vector<AnmerkungPtr>>& gespraeche = {});
  void anmerkungErsetzen(int seite, const AnmerkungPtr& alt, AnmerkungPtr neu);
  void anmerkungenErsetzen(int seite, const std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>& paare);
  void anmerkungenAendern(int seite, std::vector<AnmerkungPtr> anmerkungen);
  void anmerkungEntfernen(int seite, const AnmerkungPtr& anmerkung);
  void anmerkungenEntfernen(int seite, const std::vector<AnmerkungPtr>& anmerkungen);
  int anmerkungWiederholen(int quelle, const std::vector<AnmerkungPtr>& was, const std::vector<int>& ziele);
  int kommentareLoeschen(bool fremde, const std::optional<SeitenWahl>& seiten = {});
  // Comments of other programs that lie in front of own ones there, by their places in the file; and these alone on a
  // page of their own.
  std::vector<int> fremdesDavor(int seite) const;
  Aufgabe<std::shared_ptr<PdfDocument>> nurFremdes(int seite, std::vector<int> stellen) const;
  void fremdeErsetzen(int seite, const FremdeAnmerkungPtr& alt, FremdeAnmerkungPtr neu);
  Aufgabe<int> anmerkungenAbflachen(std::map<int, std::vector<AnmerkungPtr>> auswahl);

  // Form fields.
  void feldHinzufuegen(int seite, FormFeldPtr feld);
  void felderHinzufuegen(const std::map<int, std::vector<FormFeldPtr>>& neue);
  void felderAendern(int seite, std::vector<FormFeldPtr> felder);
  void feldErsetzen(int seite, const FormFeldPtr& alt, FormFeldPtr neu);
  void felderEntfernen(const std::vector<FormFeldPtr>& felder);  // totals and choices do without them
  void feldWerteSetzen(const FeldWerte& werte);                  // calculated fields follow
  void formularZuruecksetzen();
  Aufgabe<std::vector<DateiQuelle>> formulareAusCsv(std::vector<FeldWerte> zeilen, std::string name,
                                                    std::function<void(int zeile, int zeilen)> fortschritt = {});

  // Text of the pages.
  // What lies on a text goes along with it, in the same undo step: the page is asked first where that will be.
  // They answer sentences for the user about what does not come as wanted.
  struct Textfolgen {
    std::vector<std::string> hinweise{};   // sentences for the user
    bool ohnePlatz = false;                // a page is full: some texts cannot be read any more
    bool neuNummeriert = false;            // lists count otherwise below a new or deleted entry
    std::vector<std::string> abgelehnt{};  // texts that stayed as they were: their pages did not take the change
  };
  Aufgabe<Textfolgen> textAendern(int seite, TextAenderung aenderung);
  Aufgabe<Textfolgen> textAenderungenSetzen(std::map<int, std::vector<TextAenderung>> aenderungen);
  Aufgabe<Textfolgen> korrekturUebernehmen(int seite, AnmerkungPtr korrektur, TextAenderung aenderung);
  Aufgabe<Textfolgen> ersetzenAnwenden(std::map<int, std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>> anmerkungen,
                                       FeldWerte felder, std::map<int, std::vector<TextAenderung>> texte);
  // Takes back what one change of text made of a page. What has come since stays.
  void textZuruecknehmen(int seite, const SeitenEintrag& davor, const SeitenEintrag& danach);
  void seitenTextHinzufuegen(int seite, SeitenText text);
  void seitenTexteHinzufuegen(int seite, const std::vector<SeitenText>& texte);
  void seitenTextErsetzen(int seite, const SeitenText& alt, const std::optional<SeitenText>& neu);  // none: it goes

  // Page content. Additions are recorded; the others write the pages anew at once, as one undo step.
  void zusatzSetzen(SeitenZusatz zusatz, const std::optional<SeitenWahl>& seiten = {});
  void hintergrundSetzen(uint32_t farbe, const std::optional<SeitenWahl>& seiten = {});
  void hintergrundBildSetzen(Bytes jpeg, int breite, int hoehe, const std::optional<SeitenWahl>& seiten = {});
  bool hintergrundEntfernen(const std::optional<SeitenWahl>& seiten = {});  // false: there was none
  void zusaetzeEntfernen(bool wasserzeichen);
  void massstabSetzen(int seite, double massstab, bool alle = false, std::optional<PdfPunkt> bei = {});
  void messbereichHinzufuegen(int seite, Messbereich bereich);
  Aufgabe<BilderErgebnis> inGraustufen(std::optional<SeitenWahl> seiten = {}, bool kommentare = true);
  Aufgabe<BilderErgebnis> einfaerben(Einfaerbung farben, std::optional<SeitenWahl> seiten, bool kommentare);
  Aufgabe<OptimierErgebnis> bilderOptimieren(BildOptimierung optionen);
  Aufgabe<int> seitenAlsBild(SeitenWahl seiten, int dpi, std::function<void(int seite, int seiten)> fortschritt = {});
  // `zuordnung`: how the other PDF's pages are dealt out.
  Aufgabe<int> ueberlagern(Bytes pdf, bool einpassen, std::optional<SeitenWahl> seiten, bool vorne,
                           std::string zuordnung);
  Aufgabe<SchriftErgebnis> schriftenErsetzen(std::map<std::string, std::string> schriften);
  Aufgabe<std::vector<SchriftEintrag>> schriftenLesen();
  Aufgabe<std::vector<SeitenObjekt>> objekteLesen(int seite);
  Aufgabe<> objekteAendern(int seite, std::vector<ObjektAenderung> aenderungen);
  Aufgabe<int> objekteTransformieren(int seite, std::function<bool(const SeitenObjekt&)> welche,
                                     std::array<double, 6> matrix);
  // Turns skewed pages straight; they become pictures. With `aufbereiten`, all of them are made easier to read instead:
  // "kontrast", "sw", "grau", "umkehren". Answers the pages that changed.
  Aufgabe<std::vector<GeradeSeite>> geradeRichten(SeitenWahl seiten,
                                                  std::function<void(int seite, int seiten)> fortschritt = {},
                                                  std::optional<std::string> aufbereiten = {});
  // Answers the redacted pages. `darstellung`: "schwarz", "verpixeln", "weich".
  Aufgabe<std::vector<int>> schwaerzenAnwenden(bool alsBild, std::string darstellung, uint32_t farbe, std::string text);

  // Bookmarks and contents; not undone.
  Aufgabe<std::vector<Lesezeichen>> lesezeichen();
  void lesezeichenSetzen(std::vector<Lesezeichen> liste);
  void lesezeichenOffenSetzen(const std::map<int, bool>& offen);
  Aufgabe<int> lesezeichenAusMarkierungen();
  Aufgabe<> lesezeichenSortieren(bool nachTitel);
  Aufgabe<int> lesezeichenJedeNteSeite(int abstand, bool ersetzen, std::string vorlage);
  Aufgabe<Inhalt> inhalt();

  // Settings of the document; not undone.
  void tabReihenfolgeSetzen(std::optional<std::string> wert);  // "R", "C", "S"
  void seitenuebergangSetzen(Seitenuebergang uebergang);
  bool ebeneAnlegen(const std::string& name);
  bool ebeneSichtbar(const std::string& name) const;
  void ebeneSetzen(const std::string& name, bool sichtbar);
  void alleEbenenSetzen(bool sichtbar);
  void lesehilfeSetzen(std::optional<std::string> sprache, std::optional<bool> titelAnzeigen);
  void schutzSetzen(std::optional<SchutzAngaben> schutz);
  void rechenfolgeSetzen(std::vector<std::string> felder);
  void anhangHinzufuegen(AnhangPtr anhang);
  void anhangEntfernen(const AnhangPtr& anhang);
  void signaturenLoeschen();   // by the next save
  void felderBeschriftenAn();  // the next saves name unnamed fields for screen readers
  bool felderBeschriften() const;
  Aufgabe<BereinigungErgebnis> bereinigen(Bereinigung was);

 private:
  Aufgabe<std::optional<Dateistand>> dateiHeute() const;

  struct Innen;  // bearbeitung_innen.h
  std::unique_ptr<Innen> _i;
};

}  // namespace ostrel
