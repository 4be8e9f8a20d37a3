#include "data/seiteninhalt/seiten/verborgenes.h"

#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/ebenenmarken.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

class Entferner {
 public:
  explicit Entferner(PdfRoh& roh) : _roh(roh), _sicht(roh), _marken(roh, _sicht) {}
  bool noetig() const { return !_sicht.alles(); }

  // Forms get new names among `ressourcen`, which belong to the stream alone.
  std::vector<InhaltErsatz> ersatz(const Inhaltsstrom& strom, PdfWert& ressourcen) {
    std::vector<InhaltErsatz> aus;
    for (const Malobjekt& o : strom.objekte) {
      if (_marken.versteckt(strom, o))
        entfernen(o, aus);
      else if (o.kinder)
        formular(o, ressourcen, aus);
    }
    return aus;
  }

 private:
  void formular(const Malobjekt& o, PdfWert& ressourcen, std::vector<InhaltErsatz>& aus) {
    PdfWert eigene = o.kinder->ressourcen;
    if (eigene.istNull()) eigene = PdfWert::dict();
    std::vector<InhaltErsatz> innen = ersatz(*o.kinder, eigene);
    if (innen.empty()) return;
    PdfWert dict = _roh.aufloesen(o.objekt).stromDict();
    for (const char* k : {"/Filter", "/DecodeParms", "/Length", "/PieceInfo", "/Metadata", "/StructParents"})
      dict.entfernen(k);
    dict.setzen("/Resources", std::move(eigene));
    const int neu = _roh.neu(PdfWert::strom(std::move(dict), Bytes(ersetzt(o.kinder->inhalt, std::move(innen)))));
    aus.push_back(
        {{o.befehl.von, o.befehl.bis}, ressourceDazu(_roh, ressourcen, "/XObject", PdfWert::verweis(neu)) + " Do"});
  }

  PdfRoh& _roh;
  const Ebenensicht _sicht;
  Ebenenmarken _marken;
};

}  // namespace

Bytes ohneVersteckteEbenen(Bytes pdf) {
  PdfRoh roh(pdf);
  Entferner entferner(roh);
  if (!entferner.noetig()) return pdf;
  InhaltSchriften schriften(standardbreiten);
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto strom = seiteninhaltLesen(roh, seiten[i].dict, schriften);
    if (!strom->befund.ganz || seiten[i].nummer == 0)
      throw FormatFehler(tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)}));
    PdfWert ressourcen = strom->ressourcen;
    if (ressourcen.istNull()) ressourcen = PdfWert::dict();
    std::vector<InhaltErsatz> ersatz = entferner.ersatz(*strom, ressourcen);
    if (!ersatz.empty())
      seiteninhaltSetzen(roh, seiten[i].nummer, ersetzt(strom->inhalt, std::move(ersatz)), ressourcen);
  }
  ressourcenKuerzen(roh);  // they still list what nobody paints any more
  Ebenen ebenen = ebenenAus(roh);
  geleerteUmbenennen(ebenen);
  ebenenUmbenennen(roh, ebenen);
  ungenutzteEbenenEntfernen(roh);
  return roh.schreiben();
}

Bytes blaetterKuerzen(Bytes pdf, const std::vector<int>& seiten) {
  PdfRoh roh(pdf);
  const std::vector<PdfSeite> alle = roh.seiten();
  for (const int i : seiten) {
    const PdfSeite& s = alle.at(size_t(i));
    if (s.nummer == 0) continue;
    const PdfRechteck box = sichtbareBox(roh, s.dict);
    PdfWert seite = roh.objekt(s.nummer);
    for (const char* k : {"/MediaBox", "/CropBox"})
      seite.setzen(k, PdfWert::liste({box.links, box.unten, box.rechts, box.oben}));
    druckboxenAendern(roh, seite, [&](const PdfRechteck& r) { return gemeinsam(r, box); });
    roh.setzen(s.nummer, std::move(seite));
  }
  return roh.schreiben();
}

}  // namespace ostrel
