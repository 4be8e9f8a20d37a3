/*
 * Takes the pieces of text on hidden layers out of a list. The page's content is parsed anew, and
 * each piece leads by its index to the marks that are open around its object. One hidden layer
 * among them is enough to drop the piece.
 */
#include "data/seiteninhalt/versteckte_texte.h"

#include <algorithm>
#include <map>

#include "data/pdf_roh/inhalt_schrift.h"
#include "data/pdf_roh/inhalt_strom.h"
#include "data/pdf_roh/pdf_datei.h"
#include "data/pdf_roh/pdf_ebenen.h"
#include "data/pdf_roh/pdf_parser.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/inhalt_abgleich.h"
#include "engine/dokument.h"

namespace ostrel {

namespace {

struct Ebenendatei {
  // Has to come first, since the other two are made from it.
  std::shared_ptr<const PdfDatei> datei;
  Ebenensicht sicht{*datei};
  std::vector<PdfSeite> seiten = datei->seiten();
};

// The document's own file when it hides layers. For the worker, which asks for many pages of one document.
std::shared_ptr<const Ebenendatei> dateiMitVerstecktem(const PdfDocumentUse& nutzung) {
  static std::weak_ptr<NativeDocument> zuletzt;
  static std::shared_ptr<const Ebenendatei> aus;
  if (zuletzt.lock() == nutzung.native) return aus;
  zuletzt = nutzung.native;
  // Cleared before the test, so that a document without hidden layers is remembered as null.
  aus = nullptr;
  const auto datei = nutzung.native->umgebaut ? nullptr : dateiVon(nutzung, nullptr);
  if (datei && !Ebenensicht(*datei).alles()) aus = std::make_shared<const Ebenendatei>(Ebenendatei{datei});
  return aus;
}

}  // namespace

void ohneVersteckte(Textstuecke& alle, FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  const auto ebenen = alle.empty() ? nullptr : dateiMitVerstecktem(nutzung);
  if (!ebenen || size_t(index) >= ebenen->seiten.size()) return;
  const auto& [datei, sicht, seiten] = *ebenen;
  InhaltSchriften schriften(standardbreite);
  const auto strom = seiteninhaltLesen(*datei, seiten[size_t(index)].dict, schriften);
  // The pieces' indexes fit the parsed objects only if both counts agree; otherwise the list stays
  // as it is.
  if (int(strom->objekte.size()) != FPDFPage_CountObjects(seite)) return;
  // Many objects share one mark, so each operator is parsed once.
  std::map<std::string, bool, std::less<>> bekannt;  // by operator
  const auto versteckt = [&](const Malobjekt::Marke& m) {
    if (!m.ebene) return false;
    const std::string_view befehl = strom->text(m.ort);
    if (const auto ort = bekannt.find(befehl); ort != bekannt.end()) return ort->second;
    PdfBefehl b;
    // A mark that cannot be read, or whose last operand is no name, hides nothing.
    const bool gelesen = PdfParser(befehl).befehl(b) && !b.werte.empty() && b.werte.back().istName();
    return bekannt[std::string(befehl)] =
               gelesen && !sicht.sichtbar(ressource(*datei, *strom, "/Properties", b.werte.back().name()));
  };
  std::erase_if(
      alle, [&](const Textstueck& s) { return std::ranges::any_of(strom->objekte[size_t(s.index)].offen, versteckt); });
}

}  // namespace ostrel
