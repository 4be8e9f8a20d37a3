#include "data/seiteninhalt/seiten/verborgenes.h"

#include <algorithm>

#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/farben/bild_ausschnitt.h"
#include "data/seiteninhalt/lauf/ebenenmarken.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

class Entferner {
 public:
  Entferner(PdfRoh& roh, bool abgeschnittenes)
      : _roh(roh), _sicht(roh), _marken(roh, _sicht), _abgeschnittenes(abgeschnittenes) {}
  bool mitEbenen() const { return !_sicht.alles(); }

  // Forms get new names among `ressourcen`, which belong to the stream alone.
  std::vector<InhaltErsatz> ersatz(const Inhaltsstrom& strom, PdfWert& ressourcen) {
    std::vector<InhaltErsatz> aus;
    const Bildausschnitte ausschnitte(_roh, strom);
    for (const Malobjekt& o : strom.objekte) {
      if (_marken.versteckt(strom, o))
        entfernen(o, aus);
      else if (o.kinder)
        formular(o, ressourcen, aus);
      else if (std::optional<PdfRechteck> teil = _abgeschnittenes ? ausschnitte.sichtbar(o) : std::nullopt)
        bild(o, *teil, ressourcen, aus);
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

  void bild(const Malobjekt& o, PdfRechteck teil, PdfWert& ressourcen, std::vector<InhaltErsatz>& aus) {
    PdfWert neu = bildAusschnitt(_roh, o.objekt, teil, _geduld);
    if (neu.istNull()) return;
    aus.push_back({{o.befehl.von, o.befehl.bis},
                   "q " + inhaltMatrix({teil.breite(), 0, 0, teil.hoehe(), teil.links, teil.unten}) + " " +
                       ressourceDazu(_roh, ressourcen, "/XObject", std::move(neu)) + " Do Q"});
  }

  PdfRoh& _roh;
  const Ebenensicht _sicht;
  Ebenenmarken _marken;
  const bool _abgeschnittenes;
  Bildgeduld _geduld{};
};

}  // namespace

Bytes ohneVersteckteEbenen(Bytes pdf, bool abgeschnittenes) {
  PdfRoh roh(pdf);
  Entferner entferner(roh, abgeschnittenes);
  if (!entferner.mitEbenen() && !abgeschnittenes) return pdf;
  InhaltSchriften schriften(standardbreiten);
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto strom = seiteninhaltLesen(roh, seiten[i].dict, schriften);
    const bool lesbar = strom->befund.ganz && seiten[i].nummer != 0;
    if (!lesbar && !entferner.mitEbenen()) continue;
    if (!lesbar)
      throw FormatFehler(tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)}));
    PdfWert ressourcen = strom->ressourcen;
    if (ressourcen.istNull()) ressourcen = PdfWert::dict();
    std::vector<InhaltErsatz> ersatz = entferner.ersatz(*strom, ressourcen);
    if (!ersatz.empty())
      seiteninhaltSetzen(roh, seiten[i].nummer, ersetzt(strom->inhalt, std::move(ersatz)), ressourcen);
  }
  ressourcenKuerzen(roh);  // they still list what nobody paints any more
  if (!entferner.mitEbenen()) return roh.schreiben();
  Ebenen ebenen = ebenenAus(roh);
  geleerteUmbenennen(ebenen);
  ebenenUmbenennen(roh, ebenen);
  ungenutzteEbenenEntfernen(roh);
  return roh.schreiben();
}

namespace {

bool hatBeschnittene(const PdfObjekte& roh, const Inhaltsstrom& strom) {
  const Bildausschnitte ausschnitte(roh, strom);
  return std::ranges::any_of(strom.objekte, [&](const Malobjekt& o) {
    return o.kinder ? hatBeschnittene(roh, *o.kinder) : ausschnitte.sichtbar(o).has_value();
  });
}

}  // namespace

std::set<int> mitBeschnittenenBildern(const PdfObjekte& roh) {
  InhaltSchriften schriften(standardbreiten);
  const std::vector<PdfSeite> seiten = roh.seiten();
  std::set<int> aus;
  for (size_t i = 0; i < seiten.size(); ++i)
    if (hatBeschnittene(roh, *seiteninhaltLesen(roh, seiten[i].dict, schriften))) aus.insert(int(i));
  return aus;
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
