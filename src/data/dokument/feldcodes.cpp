/*
 * Brings barcode fields into line with the fields they hold: a code whose stored picture no longer
 * matches is marked, one that names no fields gets the names of those present, and one that would
 * lose fields keeps its text. All three go through codesAendern, which swaps in changed copies.
 */
#include "data/dokument/feldcodes.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "data/bilder/barcode_bild.h"
#include "data/dokument/bearbeitung_innen.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "grund/text.h"

namespace ostrel {
namespace {

bool istCode(const FormFeldPtr& f) { return f->typ == FeldTyp::barcode; }

void codesAendern(SeitenListe& seiten, const std::function<void(FormFeldPtr&)>& aendern) {
  for (SeitenEintragPtr& e : seiten) {
    std::vector<FormFeldPtr> felder = e->felder;
    for (FormFeldPtr& f : felder)
      if (istCode(f)) aendern(f);
    // An entry is built anew only if one of its fields was replaced, so untouched pages keep
    // theirs.
    if (felder != e->felder) e = e->mit([&](SeitenDaten& d) { d.felder = std::move(felder); });
  }
}

// The picture of the code as the file has it: a JPEG.
Bytes gezeigterCode(const PdfDatei& datei, int feld) {
  PdfWert a = datei.objekt(feld);
  // Without an appearance of its own, the field leaves it to its kids, and the first one is read.
  if (!a.hat("/AP")) a = datei.dict(datei.array(a["/Kids"])[0]);
  const PdfWert bild = datei.wert(datei.dict(a["/AP"]), "/N");
  const PdfWert objekte = datei.dict(datei.dict(bild.stromDict()["/Resources"])["/XObject"]);
  if (objekte.eintraege().empty()) return {};
  constexpr size_t groesstes = 1 << 20;
  return datei.dekodiert(objekte.eintraege().begin()->second, groesstes).bytes;
}

}  // namespace

void codesPruefen(SeitenListe& seiten, const PdfDatei& datei) {
  const std::vector<FormFeldPtr> alle = felderVon(seiten);
  if (std::ranges::none_of(alle, istCode) || !signaturNamen(datei).empty()) return;
  std::map<std::string, Bytes> bilder;
  for (const int n : datei.mitSchluessel("/OstrelBarcode"))
    bilder.try_emplace(datei.feldname(datei.objekt(n)), gezeigterCode(datei, n));
  codesAendern(seiten, [&](FormFeldPtr& f) {
    const auto gezeigt = bilder.find(f->name);
    const auto neu = bildfeldLesen(barcodeFeldBild(alle, *f));
    // A code that has no entry in `bilder` stays unmarked. One that cannot be drawn now counts as
    // empty, so a picture still in the file marks it.
    if (gezeigt == bilder.end() || gezeigt->second.text() == (neu ? neu->jpeg.text() : std::string_view())) return;
    f = f->kopie([](FeldDaten& d) { d.gelesenerWert = "veraltet"; });
  });
}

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
    // If a code holds a field that only `ganz` has, the two texts differ and the full one becomes
    // its fixed text.
    if (inhalt != barcodeInhalt(hier, *f)) f = f->kopie([&](FeldDaten& d) { d.aktion = inhalt; });
  });
}

}  // namespace ostrel
