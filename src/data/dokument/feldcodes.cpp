#include "data/dokument/feldcodes.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "data/dokument/bearbeitung_innen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

bool istCode(const FormFeldPtr& f) { return f->typ == FeldTyp::barcode; }

void codesAendern(SeitenListe& seiten, const std::function<void(FormFeldPtr&)>& aendern) {
  for (SeitenEintragPtr& e : seiten) {
    std::vector<FormFeldPtr> felder = e->felder;
    for (FormFeldPtr& f : felder)
      if (istCode(f)) aendern(f);
    if (felder != e->felder) e = e->mit([&](SeitenDaten& d) { d.felder = std::move(felder); });
  }
}

}  // namespace

void codesBinden(SeitenListe& seiten) {
  std::vector<std::string> namen;
  std::set<std::string> gesehen;
  for (const FormFeldPtr& f : felderVon(seiten))
    if (!istCode(f) && gesehen.insert(f->name).second) namen.push_back(f->name);
  codesAendern(seiten, [&](FormFeldPtr& f) {
    if (!namen.empty() && f->optionen.empty() && getrimmt(f->aktion).empty())
      f = f->kopie([&](FeldDaten& d) { d.optionen = namen; });
  });
}

void codesFestschreiben(SeitenListe& seiten, const SeitenListe& ganz) {
  const std::vector<FormFeldPtr> alle = felderVon(ganz), hier = felderVon(seiten);
  codesAendern(seiten, [&](FormFeldPtr& f) {
    const std::string inhalt = barcodeInhalt(alle, *f);
    if (inhalt != barcodeInhalt(hier, *f)) f = f->kopie([&](FeldDaten& d) { d.aktion = inhalt; });
  });
}

}  // namespace ostrel
