// Real files, when OSTREL_PDFS names a folder of them: our own reading of pages and forms against PDFium's.
#include <gtest/gtest.h>

#include <filesystem>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/seite_lesen.h"
#include "engine/arbeiter.h"
#include "grund/abbild.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

// Members are initialised in the order they are declared, so `roh` has to stand before `felder`,
// which is built from it.
struct Vergleich {
  FPDF_FORMHANDLE formular;
  const PdfDatei& roh;
  Feldleser felder{roh};
  int anmerkungen = 0;

  using Leser = unsigned long (*)(FPDF_FORMHANDLE, FPDF_ANNOTATION, char16_t*, unsigned long);
  std::string text(FPDF_ANNOTATION a, Leser lesen) const {
    return breitLesen([&](char16_t* puffer, unsigned long bytes) { return lesen(formular, a, puffer, bytes); });
  }

  void feld(FPDF_ANNOTATION a, const PdfWert& verweis) {
    // The empty origin is enough, as nothing checked below depends on where the field lies.
    const FormFeldPtr f = felder.lesen(roh.dict(verweis), verweis.verweis(), {});
    const int typ = FPDFAnnot_GetFormFieldType(formular, a);
    const std::string name = text(a, FPDFAnnot_GetFormFieldName);
    // Both readers must agree on whether this is a field at all. PDFium counts as saying yes only
    // with a type above 0 and a name.
    ASSERT_EQ(f != nullptr, typ > 0 && !name.empty());
    if (!f) return;
    EXPECT_EQ(f->name, name);
    // A value with /Contents is a signature: such a field is expected to be read-only even where
    // its flags do not say so.
    const bool unterschrieben = roh.dict(roh.geerbt(roh.dict(verweis), "/V")).hat("/Contents");
    EXPECT_EQ(f->nurLesen, unterschrieben || (FPDFAnnot_GetFormFieldFlags(formular, a) & 1));
    if (f->istAuswahl()) EXPECT_EQ(f->exportwert, text(a, FPDFAnnot_GetFormFieldExportValue));
    if (f->typ == FeldTyp::text) EXPECT_EQ(f->wert, mitZeilenenden(text(a, FPDFAnnot_GetFormFieldValue)));
    // Kinds other than menus and lists must come without options, whatever PDFium would count for
    // them.
    EXPECT_EQ(f->optionen.size(),
              f->typ == FeldTyp::menue || f->typ == FeldTyp::liste ? size_t(FPDFAnnot_GetOptionCount(formular, a)) : 0);
  }

  void seite(FPDF_PAGE s, const PdfWert& dict) {
    const PdfPunkt ursprung = seitenUrsprung(s);
    EXPECT_LT(abstand(seitenUrsprung(roh, dict), ursprung), 0.01);
    const PdfWert liste = roh.array(dict["/Annots"]);
    // The loop pairs both lists by index, so with unequal counts it would compare strangers.
    // ASSERT leaves only this method, and the caller still closes the page.
    ASSERT_EQ(size_t(FPDFPage_GetAnnotCount(s)), liste.size());
    for (size_t i = 0; i < liste.size(); ++i) {
      const AnmerkungsGriff a(FPDFPage_GetAnnot(s, int(i)));
      if (!a) continue;
      ++anmerkungen;
      const PdfWert d = roh.dict(liste[i]);
      // PDFium takes the keys without the slash that our own reading needs.
      for (const char* schluessel : {"Contents", "T", "NM", "M", "Subj"})
        EXPECT_EQ(textLesen(roh, d, std::string("/") + schluessel), textLesen(a.get(), schluessel));
      if (FPDFAnnot_GetSubtype(a.get()) == FPDF_ANNOT_WIDGET) feld(a.get(), liste[i]);
    }
  }
};

int vergleichen(const Bytes& daten) {
  DokumentGriff d;
  try {
    d = dokumentOeffnen(daten);
  } catch (const PdfException&) {
    return 0;  // damaged, or with a password
  }
  // Declared after `d`, so it is destroyed first: the form environment must go before its
  // document.
  const FormularGriff formular(d.get());
  const PdfDatei roh(daten);
  Vergleich v{formular.get(), roh};
  const std::vector<PdfSeite> seiten = roh.seiten();
  EXPECT_EQ(size_t(FPDF_GetPageCount(d.get())), seiten.size());
  for (size_t i = 0; i < seiten.size(); ++i) {
    SCOPED_TRACE("page " + std::to_string(i + 1));
    const SeitenGriff s(FPDF_LoadPage(d.get(), int(i)));
    if (!s) continue;
    // The form environment has to know the page before fields are asked, and to be told again
    // before `s` closes it at the end of the round.
    FORM_OnAfterLoadPage(s.get(), formular.get());
    v.seite(s.get(), seiten[i].dict);
    FORM_OnBeforeClosePage(s.get(), formular.get());
  }
  return v.anmerkungen;
}

TEST(Sammlung, SeitenUndFelderWieBeiPdfium) {
  const char* ordner = getenv("OSTREL_PDFS");
  if (!ordner) GTEST_SKIP() << "OSTREL_PDFS is not set";
  int anmerkungen = 0;
  for (const auto& e : std::filesystem::directory_iterator(ordner)) {
    // Exactly this spelling: a file ending in .PDF is passed over, and so are subfolders.
    if (e.path().extension() != ".pdf") continue;
    SCOPED_TRACE(e.path().filename());
    const Bytes daten = abwarten(DateiAbbild::lesen(e.path()));
    // `daten` can be borrowed by the lambda, as its result is awaited within the same round.
    anmerkungen += abwarten(BackgroundWorker::compute([&] { return vergleichen(daten); }));
  }
  // A folder without a readable annotation fails, or the test would pass having compared nothing.
  EXPECT_GT(anmerkungen, 0);
}

}  // namespace
}  // namespace ostrel
