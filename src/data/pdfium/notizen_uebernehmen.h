// What other people said to one's comments stays as their programs wrote it, also on pages that are written anew.
#pragma once
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

namespace ostrel {

// The pages have notes of their own for all that their comments know of: these give way to the ones that the sources
// have, with names, formatted text and threads. Earlier judgements, which no comment knows, come back beside the last.
void notizenUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen);

}  // namespace ostrel
