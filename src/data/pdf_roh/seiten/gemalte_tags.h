// What became part of a page's content. Fields and typed texts that have been painted into their page: the tags that
// named the fields hold what was painted, and texts get tags of their own.
#pragma once
#include <string_view>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// The names that PDFium gives the form by which it paints them into a page, among the page's resources.
constexpr std::string_view GEMALTES = "/FFT";

// `gemalt`: the annotations by their objects in `vorher`, the same file before. PDFium has painted them by one form on
// the page, and keeps fields alone.
void gemaltesTaggen(PdfRoh& roh, const PdfObjekte& vorher, int seite, const std::unordered_set<int>& gemalt);

// Begins a text that was added to a page's content: what has tags gets one for it, behind the page's others. So do
// pages that hold nothing but such texts, as contents pages do, for their links, too.
constexpr std::string_view NEUER_TEXT = "/P <</OstrelNeu true>> BDC";
void neueTexteTaggen(PdfRoh& roh, int seite);
void neueFelderTaggen(PdfRoh& roh);  // the same for fields

}  // namespace ostrel
