/*
 * Gathers the links of one page as plain values, in two passes that append to the same vector. The
 * first goes through the page's annotations and takes a destination, else a web address, and the
 * annotation's own texts; the second, run on request, finds addresses in the page's text. Both
 * move their rectangles by the given origin, and addresses from either pass go through the same
 * check. PDFium handles stay inside; the results are copies.
 */
#include "engine/verweise.h"

#include <glib.h>

#include <algorithm>
#include <unordered_set>

#include "engine/pdfium_griffe.h"

namespace ostrel {
namespace {

// The range check has to come before the cast, since the view code becomes the enum value
// directly. PDFium counts pages from 0 and answers -1 for none, so adding 1 gives 0 there.
std::optional<PdfDest> zielLesen(FPDF_DOCUMENT dokument, FPDF_DEST ziel) {
  if (!ziel) return std::nullopt;
  unsigned long anzahl = 0;
  float werte[4] = {};
  const unsigned long ansicht = FPDFDest_GetView(ziel, &anzahl, werte);
  if (ansicht == 0 || ansicht > static_cast<unsigned long>(PdfDestCommand::fitBV)) return std::nullopt;
  return PdfDest{FPDFDest_GetDestPageIndex(dokument, ziel) + 1,
                 static_cast<PdfDestCommand>(ansicht),
                 {werte, werte + std::min(anzahl, 4ul)}};
}

// Addresses come from the file: only what can be taken apart as one counts.
std::optional<std::string> adresse(std::string text) {
  if (text.empty() || !istUtf8(text)) return std::nullopt;
  // Every output is null because only the verdict matters; the text is returned as it was, not
  // normalised.
  if (!g_uri_split(text.c_str(), G_URI_FLAGS_PARSE_RELAXED, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                   nullptr, nullptr))
    return std::nullopt;
  return text;
}

FPDF_DEST zielDerAnmerkung(FPDF_DOCUMENT dokument, FPDF_LINK verweis) {
  const FPDF_ACTION aktion = FPDFLink_GetAction(verweis);
  const unsigned long art = aktion ? FPDFAction_GetType(aktion) : PDFACTION_GOTO;
  // This must precede FPDFLink_GetDest, or a page number of the other file could pass for one of
  // this document.
  if (art == PDFACTION_REMOTEGOTO || art == PDFACTION_EMBEDDEDGOTO) return nullptr;  // a page of another file
  if (const FPDF_DEST ziel = FPDFLink_GetDest(dokument, verweis)) return ziel;
  return aktion && art == PDFACTION_GOTO ? FPDFAction_GetDest(dokument, aktion) : nullptr;
}

std::optional<std::string> adresseDerAnmerkung(FPDF_DOCUMENT dokument, FPDF_LINK verweis) {
  // The caller also comes here with a null link, for annotations that are no links.
  const FPDF_ACTION aktion = verweis ? FPDFLink_GetAction(verweis) : nullptr;
  if (!aktion || FPDFAction_GetType(aktion) != PDFACTION_URI) return std::nullopt;
  return adresse(schmalLesen(
      [&](char* puffer, unsigned long bytes) { return FPDFAction_GetURIPath(dokument, aktion, puffer, bytes); }));
}

std::optional<PdfAnnotation> anmerkungstexte(FPDF_ANNOTATION anmerkung) {
  const auto text = [&](const char* schluessel) {
    return breitLesen([&](char16_t* puffer, unsigned long bytes) {
      return FPDFAnnot_GetStringValue(anmerkung, schluessel, puffer, bytes);
    });
  };
  PdfAnnotation texte{text("T"), text("Contents"), text("Subj"), text("M"), text("CreationDate")};
  if (texte == PdfAnnotation{}) return std::nullopt;
  return texte;
}

void anmerkungslinks(FPDF_DOCUMENT dokument, FPDF_PAGE seite, PdfPunkt ursprung, const std::vector<int>& ohne,
                     std::vector<PdfLink>& aus) {
  const int anzahl = FPDFPage_GetAnnotCount(seite);
  for (int i = 0; i < anzahl; ++i) {
    // The index counts all annotations of the page, skipped ones included, so `ohne` keeps its
    // meaning throughout the loop.
    if (std::ranges::find(ohne, i) != ohne.end()) continue;
    const AnmerkungsGriff anmerkung(FPDFPage_GetAnnot(seite, i));
    if (!anmerkung) continue;
    FS_RECTF r{};
    FPDFAnnot_GetRect(anmerkung.get(), &r);
    PdfLink link;
    // With an origin at x = 10, a left edge of 110 becomes 100.
    link.rects = {PdfRechteck{r.left, std::min(r.top, r.bottom), r.right, std::max(r.top, r.bottom)}.verschoben(
        -ursprung.x, -ursprung.y)};
    link.annotation = anmerkungstexte(anmerkung.get());
    const FPDF_LINK verweis = FPDFAnnot_GetLink(anmerkung.get());
    const FPDF_DEST ziel = verweis ? zielDerAnmerkung(dokument, verweis) : nullptr;
    if (ziel)
      link.dest = zielLesen(dokument, ziel);
    else
      link.url = adresseDerAnmerkung(dokument, verweis);
    // Texts alone are enough to be listed; an annotation with neither target nor texts is dropped.
    if (ziel || link.url || link.annotation) aus.push_back(std::move(link));
  }
}

void weblinks(FPDF_PAGE seite, PdfPunkt ursprung, std::vector<PdfLink>& aus) {
  const TextseitenGriff text = textLaden(seite);
  // Declared after the text page it is built on, so it is released first.
  const WeblinkGriff links(text ? FPDFLink_LoadWebLinks(text.get()) : nullptr);
  const int anzahl = links ? FPDFLink_CountWebLinks(links.get()) : 0;
  for (int i = 0; i < anzahl; ++i) {
    PdfLink link;
    for (int k = 0, n = FPDFLink_CountRects(links.get(), i); k < n; ++k) {
      PdfRechteck r;
      FPDFLink_GetRect(links.get(), i, k, &r.links, &r.oben, &r.rechts, &r.unten);
      link.rects.push_back(r.verschoben(-ursprung.x, -ursprung.y));
    }
    // The first call only asks for the length, the second fills the buffer; max keeps a negative
    // answer from becoming a huge size.
    std::u16string url(std::max(0, FPDFLink_GetURL(links.get(), i, nullptr, 0)), u'\0');  // with its terminator
    FPDFLink_GetURL(links.get(), i, url.data(), int(url.size()));
    link.url = adresse(zuUtf8(url.substr(0, url.find(u'\0'))));
    aus.push_back(std::move(link));
  }
}

}  // namespace

// Annotations come first, then web addresses, with no comparison between them. A page that does
// not load gives an empty list.
std::vector<PdfLink> linksLesen(FPDF_DOCUMENT dokument, int index, PdfPunkt ursprung, bool webadressen,
                                const std::vector<int>& ohne) {
  std::vector<PdfLink> links;
  const SeitenGriff seite(FPDF_LoadPage(dokument, index));
  if (!seite) return links;
  anmerkungslinks(dokument, seite.get(), ursprung, ohne, links);
  if (webadressen) weblinks(seite.get(), ursprung, links);
  return links;
}

}  // namespace ostrel
