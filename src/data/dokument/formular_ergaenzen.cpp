/*
 * Swaps share menus for copies with codes and then fills in empty totals, page by page; a file
 * with signatures, or with neither kind of field, is left as it is.
 */
#include "data/dokument/formular_ergaenzen.h"

#include <algorithm>

#include "data/dokument/bearbeitung_innen.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/formular/pdf_felder.h"

namespace ostrel {
namespace {

FormFeldPtr mitCodes(const FormFeld& menue) {
  return menue.kopie([&](FeldDaten& f) {
    for (const std::string& option : f.optionen) f.codes.push_back(optionscode(option));
    // passend has to ask a field that already has the codes, so both values are matched after the
    // loop has filled them.
    const FormFeld neu(f);
    f.wert = neu.passend(f.wert);
    f.standardwert = neu.passend(f.standardwert);
    f.umgebaut = true;
  });
}

}  // namespace

void formularErgaenzen(SeitenListe& seiten, const PdfDatei& datei, const std::vector<std::string>& rechenfolge) {
  const std::vector<FormFeldPtr> alle = felderVon(seiten), menues = anteilsmenues(alle);
  const FeldWerte summen = leereSummen(alle, rechenfolge);
  if ((menues.empty() && summen.empty()) || !signaturNamen(datei).empty()) return;
  for (SeitenEintragPtr& e : seiten) {
    std::vector<FormFeldPtr> felder = e->felder;
    for (FormFeldPtr& f : felder)
      if (std::ranges::count(menues, f)) f = mitCodes(*f);
    // Without a swapped menu the page entry is not copied here.
    if (felder != e->felder) e = e->mit([&](SeitenDaten& d) { d.felder = std::move(felder); });
    e = mitWerten(e, summen, true);
  }
}

}  // namespace ostrel
