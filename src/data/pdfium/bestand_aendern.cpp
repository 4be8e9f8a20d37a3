/*
 * Applies a page's collected changes to the annotations and fields that already stand in the file.
 * Places in a Bestand count in /Annots as it was read, so the steps change objects by number,
 * gather what goes in `weg` and what comes in `neue`, and leave the list itself alone. Only at the
 * end does bestandAendern remove the one and append the other. Moved texts come first, so later
 * steps see annotations at their new places.
 */
#include "data/pdfium/bestand_aendern.h"

#include <algorithm>
#include <chrono>
#include <unordered_set>

#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/annotationen_umziehen.h"
#include "data/pdfium/fremdbild.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/schreiber.h"

namespace ostrel {
namespace {

// Programs prefer the formatted text, and text boxes show what their appearance says.
void textErneuern(PdfWert& a, const std::string& text) {
  a.setzen("/Contents", PdfWert::text(text));
  a.setzen("/M", PdfWert::text(pdfDatum(std::chrono::system_clock::to_time_t(jetzt()))));
  // Replaced only where there was one, so the two texts cannot contradict each other.
  if (a.hat("/RC")) a.setzen("/RC", PdfWert::text(alsRichText(text)));
  if (a["/Subtype"].istName("/FreeText") && a.hat("/DA")) a.entfernen("/AP");  // it is drawn anew
}

// Filled in the order of its members: `annotationen` is read through `roh` and `nummer`, which
// therefore stand before it. It is a snapshot, in which places stay valid during all steps.
struct Seite {
  PdfRoh& roh;
  int nummer;
  const Bestand& bestand;
  std::vector<PdfWert> annotationen = roh.array(roh.objekt(nummer)["/Annots"]).liste();
  std::set<int> weg = bestand.weg;
  std::vector<PdfWert> neue{};

  // 0 stands for no object: for place -1, for one past the end, and for an entry that is no
  // reference.
  int objekt(int stelle) const {
    return stelle < 0 || size_t(stelle) >= annotationen.size() ? 0 : annotationen[size_t(stelle)].verweis();
  }

  void fremdeAendern() {
    std::set<int> entfernt;
    for (const FremdeAnmerkungPtr& f : bestand.fremde) {
      const int n = objekt(f->stelle);
      if (n == 0) continue;
      if (f->entfernt) {
        entfernt.insert(f->stelle);
        continue;
      }
      if (!f->textGeaendert) continue;
      PdfWert a = roh.objekt(n);
      textErneuern(a, f->text);
      const bool textfeld = a["/Subtype"].istName("/FreeText");
      roh.setzen(n, std::move(a));
      // Has to follow the writing above, since it is given only the object's number and finds the
      // new text there.
      if (textfeld) fremdbildSchreiben(roh, n);  // else each program would break the lines in its own way
    }
    // Removed comments are gathered first, so that their answers are looked up once for all of
    // them.
    weg.merge(mitAntworten(roh, nummer, std::move(entfernt)));
  }

  // What others said to an answer that goes is said to the comment itself then.
  void notizenAendern(const Notizwechsel& w) {
    const int kommentar = objekt(w.kommentar);
    if (kommentar == 0) return;
    std::unordered_set<int> alte;
    for (const int stelle : w.weg) {
      weg.insert(stelle);
      alte.insert(objekt(stelle));
    }
    for (size_t i = 0; i < annotationen.size() && !alte.empty(); ++i) {
      const int n = annotationen[i].verweis();
      // If 7 answers the deleted 5, it now answers the comment; 9, which answers 7, stays as it
      // is. Answers that are deleted themselves are left out.
      if (n != 0 && !alte.contains(n) && alte.contains(roh.objekt(n)["/IRT"].verweis()))
        roh.setzen(n, "/IRT", PdfWert::verweis(kommentar));
    }
    // Read with a zero origin, thus in the file's own coordinates.
    const PdfRechteck rahmen = rechteckLesen(roh, roh.objekt(kommentar), {});
    for (const Notiz& n : w.neu) notizDazu(n, rahmen, kommentar);
  }

  void notizDazu(Notiz n, const PdfRechteck& rahmen, int ziel) {
    // Before the annotation is built, because the time goes into it.
    if (n.modell == "Marked") n.zeit = nachLetzterMarke(n.zeit, ziel);
    PdfWert a = notizAnnotation(n, rahmen);
    a.setzen("/IRT", PdfWert::verweis(ziel));
    // Only notes with a state can replace an earlier one; plain answers are added each time.
    int hier = n.zustand.empty() ? 0 : eigenerZustand(ziel, n);
    if (hier != 0) {
      // The object keeps its number and its place in /Annots, so it must not be appended again.
      roh.setzen(hier, std::move(a));
    } else {
      hier = roh.neu(std::move(a));
      neue.push_back(PdfWert::verweis(hier));
    }
    // Further notes hang on the object just written, whether it is new or reused.
    for (const Notiz& m : n.dazu) notizDazu(m, rahmen, hier);
  }

  // The last mark counts, and the clock of whoever set the one before may be ahead.
  Zeitpunkt nachLetzterMarke(Zeitpunkt zeit, int ziel) const {
    using namespace std::chrono_literals;
    for (const PdfWert& verweis : annotationen) {
      const PdfWert a = roh.dict(verweis);
      if (a["/IRT"].verweis() != ziel || textLesen(roh, a, "/StateModel") != "Marked") continue;
      const auto sekunden = pdfDatumLesen(textLesen(roh, a, "/M"));
      // A last mark of 12:00:10 turns a new one of 12:00:05 into 12:00:11. A mark without a
      // readable date is passed over.
      if (const auto da = sekunden ? zeitpunktAus(*sekunden) : std::nullopt) zeit = std::max(zeit, *da + 1s);
    }
    return zeit;
  }

  // The note by which the same person said so here before; those of others stay. A mark is not a person's, but ours.
  int eigenerZustand(int ziel, const Notiz& n) const {
    for (const PdfWert& verweis : annotationen) {
      // Only notes carrying /OstrelAntwort qualify, so a state that another program wrote is not
      // overwritten.
      const PdfWert a = roh.dict(verweis);
      if (a["/IRT"].verweis() == ziel && a.hat("/OstrelAntwort") && a.hat("/State") &&
          textLesen(roh, a, "/StateModel") == n.modell && (n.modell == "Marked" || textLesen(roh, a, "/T") == n.autor))
        return verweis.verweis();
    }
    return 0;
  }

  // Answers the objects in their order: see bestandAendern.
  std::vector<int> eigeneAendern() {
    std::vector<int> aus;
    for (const EigenerPlatz& e : bestand.eigene) {
      // Entered before anything is skipped, so the result has one number for each entry of
      // `eigene`, at the same index.
      const int n = aus.emplace_back(objekt(e.stelle));
      if (n == 0 || e.daten.empty()) continue;
      PdfWert a = roh.objekt(n);
      a.setzen("/OstrelDaten", PdfWert::text(e.daten));
      if (!e.name.empty()) a.setzen("/NM", PdfWert::text(e.name));
      for (const char* marke : {"/OstrelLinkSeite", "/OstrelEbene"}) a.entfernen(marke);  // these had their effect
      roh.setzen(n, std::move(a));
    }
    return aus;
  }

  void felderAendern() {
    const PdfPunkt ursprung = seitenUrsprung(roh, seiteMitErbe());
    std::unordered_set<int> widgets;
    for (const FormFeldPtr& f : bestand.entfernt) {
      const int stelle = widget(*f, ursprung);
      if (stelle < 0) continue;
      // Also keeps `widget` from finding the same one again when another field has the same name
      // and place.
      weg.insert(stelle);
      widgets.insert(objekt(stelle));
    }
    for (const FormFeldPtr& f : bestand.verschoben) {
      const int stelle = widget(*f, ursprung);
      if (stelle < 0) continue;
      // The model counts from the corner of the visible box, the file from its own origin.
      const PdfRechteck r = f->rechteck.verschoben(ursprung.x, ursprung.y);
      roh.setzen(objekt(stelle), "/Rect", PdfWert::liste({r.links, r.unten, r.rechts, r.oben}));
    }
    felderOhneWidgets(roh, widgets);
  }

  PdfWert seiteMitErbe() const {
    PdfWert dict = roh.objekt(nummer);
    for (const char* k : {"/MediaBox", "/CropBox"}) dict.setzen(k, roh.geerbt(dict, k));
    return dict;
  }

  // By the name and place that the field had when the file was read.
  int widget(const FormFeld& f, PdfPunkt ursprung) const {
    const std::string& name = f.quellName.empty() ? f.name : f.quellName;
    // The name alone is not enough, because several widgets can belong to one field. Half a unit
    // of difference in place is allowed.
    for (size_t i = 0; i < annotationen.size(); ++i) {
      const PdfWert a = roh.dict(annotationen[i]);
      if (!weg.contains(int(i)) && roh.wert(a, "/Subtype").istName("/Widget") && roh.feldname(a) == name &&
          rechteckLesen(roh, a, ursprung).ungefaehr(f.quellRechteck.value_or(f.rechteck), 0.5))
        return int(i);
    }
    return -1;
  }
};

}  // namespace

std::vector<int> bestandAendern(PdfRoh& roh, int seite, const Bestand& bestand) {
  annotationenIndirekt(roh, seite);
  // The snapshot is taken only now, when the entries have been given to annotationenIndirekt;
  // places without a number would be skipped.
  Seite s{roh, seite, bestand};
  // Widgets are not moved here, so felderAendern can still find them by their old rectangles.
  if (!bestand.umzuege.empty()) s.weg.merge(umgezogeneAnnotationen(roh, seite, bestand.umzuege, bestand.eigeneStellen));
  if (!bestand.fremde.empty()) s.fremdeAendern();
  for (const Notizwechsel& w : bestand.notizen) s.notizenAendern(w);
  if (!bestand.entfernt.empty() || !bestand.verschoben.empty()) s.felderAendern();
  std::vector<int> eigene = s.eigeneAendern();
  annotationenEntfernen(roh, seite, std::move(s.weg));
  annotationenAnfuegen(roh, seite, std::move(s.neue));
  return eigene;
}

}  // namespace ostrel
