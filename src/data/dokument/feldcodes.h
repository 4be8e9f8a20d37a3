// Barcodes hold the values of fields. This is what they say when pages come and go.
#pragma once
#include "data/dokument/seiten_eintrag.h"

namespace ostrel {

class PdfDatei;

// Those that hold all fields name the ones of these pages, before others join them: a code must not tell what another
// person wrote into a copy of the form.
void codesBinden(SeitenListe& seiten);

// Other programs fill in the form and leave its codes: these count as changed, or they would go on telling what stood
// there before.
void codesPruefen(SeitenListe& seiten, const PdfDatei& datei);

// These pages go their own way without the others of `ganz`, and codes that hold fields of those keep what they say.
void codesFestschreiben(SeitenListe& seiten, const SeitenListe& ganz);

}  // namespace ostrel
