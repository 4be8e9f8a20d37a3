// Paints form fields over the page picture, which shows them as the file has them: new values and places, and in the
// form modes what can be filled in. `c` is in layer space (see seitenebene.h).
#pragma once
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/modell/formular/formular.h"
#include "widgets/malen/seiten_lage.h"

namespace ostrel {

// How what the field shows lies on the screen: quarter turns, clockwise. New ones are upright until their
// page is turned.
int felddrehung(const SeitenAnsicht& s, const SeitenEintrag& blatt, const FormFeld& feld);
// What the page below does not show yet. `alle`: the fields whose values barcodes may show.
// `dunkel`: the page is shown in night mode.
void feldMalen(cairo_t* c, const SeitenAnsicht& s, const SeitenEintrag& blatt, const FormFeld& feld,
               const std::vector<FormFeldPtr>& alle, bool dunkel);
void feldHervorheben(cairo_t* c, const SeitenAnsicht& s, const FormFeld& feld);
void feldToenen(cairo_t* c, const SeitenAnsicht& s, const FormFeld& feld);  // while reading: here one can type
void feldGriffeMalen(cairo_t* c, const SeitenAnsicht& s, const PdfRechteck& feld, bool gross);
void tabNummerMalen(cairo_t* c, const SeitenAnsicht& s, const PdfRechteck& feld, int nummer);

}  // namespace ostrel
