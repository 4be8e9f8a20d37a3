#include "data/pdfium/bestand_aendern.h"

#include <algorithm>
#include <unordered_set>

#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/annotationen_umziehen.h"
#include "data/pdfium/fremdbild.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/schreiber.h"
#include "engine/dokument.h"

namespace ostrel {
namespace {

std::string kennung(int blatt, int stelle) { return "f" + std::to_string(blatt) + "x" + std::to_string(stelle); }

// Programs prefer the formatted text, and text boxes show what their appearance says.
void textErneuern(PdfWert& a, const std::string& text) {
  a.setzen("/Contents", PdfWert::text(text));
  if (a.hat("/RC")) a.setzen("/RC", PdfWert::text(alsRichText(text)));
  if (a["/Subtype"].istName("/FreeText") && a.hat("/DA")) a.entfernen("/AP");  // it is drawn anew
}

struct Seite {
  PdfRoh& roh;
  int nummer;
  const Bestand& bestand;
  std::vector<PdfWert> annotationen = roh.array(roh.objekt(nummer)["/Annots"]).liste();
  std::set<int> weg = bestand.weg;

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
      PdfWert a = roh.objekt(n);
      if (f->textGeaendert) textErneuern(a, f->text);
      if (!f->eigeneAntworten.empty() || f->statusGeaendert)
        a.setzen("/OstrelID", PdfWert::text(kennung(bestand.blatt, f->stelle)));
      const bool textfeld = f->textGeaendert && a["/Subtype"].istName("/FreeText");
      roh.setzen(n, std::move(a));
      if (textfeld) fremdbildSchreiben(roh, n);  // else each program would break the lines in its own way
      alteAntwortenErsetzen(n);
    }
    weg.merge(mitAntworten(roh, nummer, std::move(entfernt)));
  }

  // Own replies are written anew; what others answered to them answers the comment itself then.
  void alteAntwortenErsetzen(int kommentar) {
    std::unordered_set<int> alte;
    for (const int stelle : bestand.notizen) {
      int ziel = objekt(stelle);
      for (int schritte = 0; ziel != 0 && ziel != kommentar && schritte < 100; ++schritte)
        ziel = roh.objekt(ziel)["/IRT"].verweis();
      if (ziel != kommentar) continue;
      weg.insert(stelle);
      alte.insert(objekt(stelle));
    }
    for (size_t i = 0; i < annotationen.size() && !alte.empty(); ++i) {
      const int n = annotationen[i].verweis();
      if (n != 0 && !alte.contains(n) && alte.contains(roh.objekt(n)["/IRT"].verweis()))
        roh.setzen(n, "/IRT", PdfWert::verweis(kommentar));
    }
  }

  void felderAendern() {
    const PdfPunkt ursprung = seitenUrsprung(roh, seiteMitErbe());
    std::unordered_set<int> widgets;
    for (const FormFeldPtr& f : bestand.entfernt) {
      const int stelle = widget(*f, ursprung);
      if (stelle < 0) continue;
      weg.insert(stelle);
      widgets.insert(objekt(stelle));
    }
    for (const FormFeldPtr& f : bestand.verschoben) {
      const int stelle = widget(*f, ursprung);
      if (stelle < 0) continue;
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

Aufgabe<> antwortenInDokument(std::shared_ptr<PdfDocument> blaetter,
                              std::map<int, std::vector<FremdeAnmerkungPtr>> fremde) {
  if (fremde.empty()) co_return;
  co_await blaetter->useNativeDocumentHandle([fremde = std::move(fremde)](FPDF_DOCUMENT d) {
    for (const auto& [blatt, liste] : fremde) {
      const SeitenGriff seite = seiteLaden(d, blatt);
      const PdfPunkt ursprung = seitenUrsprung(seite.get());
      for (const FremdeAnmerkungPtr& f : liste) {
        if (f->entfernt || (f->eigeneAntworten.empty() && !f->statusGeaendert)) continue;
        antwortenSchreiben(seite.get(), f->rechteck.verschoben(ursprung.x, ursprung.y),
                           verlaufVon(*f, kennung(blatt, f->stelle)));
      }
    }
  });
}

void bestandAendern(PdfRoh& roh, int seite, const Bestand& bestand) {
  annotationenIndirekt(roh, seite);
  Seite s{roh, seite, bestand};
  if (!bestand.umzuege.empty()) s.weg.merge(umgezogeneAnnotationen(roh, seite, bestand.umzuege, bestand.eigene));
  if (!bestand.fremde.empty()) s.fremdeAendern();
  if (!bestand.entfernt.empty() || !bestand.verschoben.empty()) s.felderAendern();
  annotationenEntfernen(roh, seite, std::move(s.weg));
}

}  // namespace ostrel
