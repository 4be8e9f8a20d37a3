/*
 * Takes out of the file what a page does not show: content on hidden layers and, if asked for,
 * what clips cut off from pictures and text. For each page, ohneVersteckteEbenen has the Entferner
 * collect replacements for the stream, going down through its forms, and writes the new stream
 * with its own resources. Unused resources and layers go afterwards, when all pages are done. The
 * Entferner lives as long as the whole run, so that pages share cropped pictures. mitBeschnittenem
 * searches for clipped content without changing anything, and blaetterKuerzen reduces the page
 * boxes to what is visible.
 */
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

// Pictures that a form does not paint any more must not stay because it lists them.
void bilderKuerzen(const PdfObjekte& roh, const std::string& inhalt, PdfWert& ressourcen) {
  std::set<std::string> gemalte;
  PdfParser parser(inhalt);
  for (PdfBefehl b; parser.befehl(b);)
    if (b.name == "Do" && !b.werte.empty()) gemalte.insert(b.werte.back().name());
  PdfWert liste = roh.dict(ressourcen["/XObject"]);
  // Runs over a copy, because entries are removed from the list on the way. Forms and other kinds
  // stay in it even if nothing paints them.
  for (const auto& [name, verweis] : std::vector(liste.eintraege())) {
    const PdfWert x = roh.dict(verweis);
    if (x["/Subtype"].istName("/Form") && !x.hat("/Resources")) return;  // it paints with what is listed here
    if (x["/Subtype"].istName("/Image") && !gemalte.contains(name)) liste.entfernen(name);
  }
  ressourcen.setzen("/XObject", std::move(liste));
}

bool malt(const PdfBefehl& b) {
  static const std::set<std::string, std::less<>> MALEND{"f", "F",  "f*", "B",  "B*", "b",  "b*", "S",
                                                         "s", "sh", "Do", "BI", "Tj", "TJ", "'",  "\""};
  if (!MALEND.contains(b.name)) return false;
  if (b.name != "TJ") return true;  // of a text that is gone, one number is left there
  // [(A) -250] TJ paints, [-250] TJ just moves on. Without any operand it counts as painting, so
  // the marks around it stay.
  return b.werte.empty() || std::ranges::any_of(b.werte.back().liste(), &PdfWert::istZeichenkette);
}

class Entferner {
 public:
  Entferner(PdfRoh& roh, bool abgeschnittenes)
      : _roh(roh), _sicht(roh), _marken(roh, _sicht), _abgeschnittenes(abgeschnittenes) {}
  bool mitEbenen() const { return !_sicht.alles(); }

  // Forms get new names among `ressourcen`, which belong to the stream alone.
  std::vector<InhaltErsatz> ersatz(const Inhaltsstrom& strom, const Ausschnitte& ausschnitte, PdfWert& ressourcen) {
    std::vector<InhaltErsatz> aus;
    // The order of the questions matters: a hidden form goes as a whole and is not opened, while a
    // visible one is searched even when clips do not matter. An object for which no case applies
    // stays untouched.
    for (const Malobjekt& o : strom.objekte) {
      if (_marken.versteckt(strom, o))
        entfernen(o, aus);
      else if (o.kinder)
        formular(o, ausschnitte.in(o), ressourcen, aus);
      else if (std::optional<PdfRechteck> teil = _abgeschnittenes ? ausschnitte.sichtbar(o) : std::nullopt)
        bild(o, *teil, ressourcen, aus);
      else if (const auto glyphen = _abgeschnittenes ? ausschnitte.sichtbareGlyphen(o) : std::nullopt) {
        aus.push_back({{o.befehl.von, o.befehl.bis}, nurGlyphen(o, *glyphen)});
        for (const int m : o.textmarken) aus.push_back(ohneEigenenText(_roh, strom, strom.textmarken[size_t(m)]));
      }
    }
    return aus;
  }

  // Marks around nothing would keep their layer in the file. What is painted all the same stays hidden by them.
  std::string ohneLeereMarken(std::string inhalt, const PdfWert& ressourcen) const {
    struct Marke {
      InhaltOrt ort;
      bool leer;  // and of a hidden layer
    };
    const PdfWert gruppen = _roh.dict(ressourcen["/Properties"]);
    // One entry for each open mark, of whatever kind, so that an EMC finds its own beginning.
    // Painting clears the flag on all of them, since it lies inside every one.
    std::vector<Marke> offen;
    std::vector<InhaltErsatz> weg;
    PdfParser parser(inhalt);
    for (PdfBefehl b; parser.befehl(b);) {
      if (b.name == "BDC" || b.name == "BMC") {
        const bool ebene = b.werte.size() == 2 && b.werte[0].istName("/OC") && b.werte[1].istName();
        // Only a mark of a hidden layer starts as empty. "/OC /A BDC q Q EMC" becomes "q Q" if A
        // is hidden, and stays as it is if A is visible.
        offen.push_back({{b.von, b.bis}, ebene && !_sicht.sichtbar(gruppen[b.werte[1].name()])});
      } else if (b.name == "EMC" && !offen.empty()) {
        if (offen.back().leer) {
          weg.push_back({offen.back().ort, ""});
          weg.push_back({{b.von, b.bis}, ""});
        }
        offen.pop_back();
      } else if (malt(b)) {
        for (Marke& m : offen) m.leer = false;
      }
    }
    return weg.empty() ? inhalt : ersetzt(inhalt, std::move(weg));
  }

 private:
  void formular(const Malobjekt& o, const Ausschnitte& ausschnitte, PdfWert& ressourcen,
                std::vector<InhaltErsatz>& aus) {
    PdfWert eigene = o.kinder->ressourcen;
    if (eigene.istNull()) eigene = PdfWert::dict();
    std::vector<InhaltErsatz> innen = ersatz(*o.kinder, ausschnitte, eigene);
    // Nothing to change inside, so the page goes on using the shared form.
    if (innen.empty()) return;
    PdfWert dict = _roh.aufloesen(o.objekt).stromDict();
    // The first three describe the old bytes, but the new stream begins from the decoded content.
    for (const char* k : {"/Filter", "/DecodeParms", "/Length", "/PieceInfo", "/Metadata", "/StructParents"})
      dict.entfernen(k);
    std::string inhalt = ohneLeereMarken(ersetzt(o.kinder->inhalt, std::move(innen)), eigene);
    // Has to follow the replacements: they bring new names into the list and take away the Do of
    // old ones.
    bilderKuerzen(_roh, inhalt, eigene);
    dict.setzen("/Resources", std::move(eigene));
    // A new object, as the old form may also be painted elsewhere, under another clip that shows
    // more of it.
    const int neu = _roh.neu(PdfWert::strom(std::move(dict), Bytes(std::move(inhalt))));
    aus.push_back(
        {{o.befehl.von, o.befehl.bis}, ressourceDazu(_roh, ressourcen, "/XObject", PdfWert::verweis(neu)) + " Do"});
  }

  void bild(const Malobjekt& o, PdfRechteck teil, PdfWert& ressourcen, std::vector<InhaltErsatz>& aus) {
    const int alt = o.objekt.verweis();
    // The area asked for is the key for finding the crop again. `teil` is kept beside it as it
    // stands after bildAusschnitt, because the picture is placed by that.
    const PdfRechteck gesucht = teil;
    const auto schon = std::ranges::find_if(
        _bilder, [&](const Schnittbild& s) { return s.alt == alt && s.gesucht.ungefaehr(gesucht, 1e-6); });
    PdfWert neu;
    if (schon != _bilder.end()) {
      teil = schon->teil;
      neu = schon->neu;
    } else {
      neu = bildAusschnitt(_roh, o.objekt, teil, _geduld);
      // Failures are remembered too and not tried again. A picture without an object number is
      // left out, as 0 would make different pictures look alike.
      if (alt != 0) _bilder.push_back({alt, gesucht, teil, neu});
    }
    if (neu.istNull()) return;
    // The crop would fill the unit square of the old picture, so it is shrunk to its part: from
    // 0.25 to 0.75 across and full height gives 0.5 0 0 1 0.25 0. q and Q keep that from what
    // follows.
    aus.push_back({{o.befehl.von, o.befehl.bis},
                   "q " + inhaltMatrix({teil.breite(), 0, 0, teil.hoehe(), teil.links, teil.unten}) + " " +
                       ressourceDazu(_roh, ressourcen, "/XObject", std::move(neu)) + " Do Q"});
  }

  PdfRoh& _roh;
  // Has to stand before `_marken`, which is built from it.
  const Ebenensicht _sicht;
  Ebenenmarken _marken;
  const bool _abgeschnittenes;
  Bildgeduld _geduld{};
  struct Schnittbild {  // a letterhead is cropped alike on every page
    int alt = 0;        // its object
    PdfRechteck gesucht{}, teil{};
    PdfWert neu{};
  };
  std::vector<Schnittbild> _bilder{};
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
    // If clips are the only concern, a page that cannot be read whole may stay as it is. With
    // hidden layers that would leave their content in the file, so the run ends with an error.
    if (!lesbar && !entferner.mitEbenen()) continue;
    if (!lesbar)
      throw FormatFehler(tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)}));
    PdfWert ressourcen = strom->ressourcen;
    if (ressourcen.istNull()) ressourcen = PdfWert::dict();
    std::vector<InhaltErsatz> ersatz = entferner.ersatz(*strom, {roh, *strom}, ressourcen);
    if (!ersatz.empty())
      seiteninhaltSetzen(roh, seiten[i].nummer,
                         entferner.ohneLeereMarken(ersetzt(strom->inhalt, std::move(ersatz)), ressourcen), ressourcen);
  }
  ressourcenKuerzen(roh, abgeschnittenes);  // they still list what nobody paints any more
  if (!entferner.mitEbenen()) return roh.schreiben();
  Ebenen ebenen = ebenenAus(roh);
  geleerteUmbenennen(ebenen);
  ebenenUmbenennen(roh, ebenen);
  ungenutzteEbenenEntfernen(roh);
  return roh.schreiben();
}

namespace {

bool hatBeschnittenes(const Inhaltsstrom& strom, const Ausschnitte& ausschnitte, bool nurTexte) {
  // Asks about clips as Entferner::ersatz does, but stops at the first hit. A form does not count
  // itself, only what is in it.
  return std::ranges::any_of(strom.objekte, [&](const Malobjekt& o) {
    return o.kinder ? hatBeschnittenes(*o.kinder, ausschnitte.in(o), nurTexte)
                    : (!nurTexte && ausschnitte.sichtbar(o)) || ausschnitte.sichtbareGlyphen(o);
  });
}

}  // namespace

std::set<int> mitBeschnittenem(const PdfObjekte& roh, bool nurTexte) {
  InhaltSchriften schriften(standardbreiten);
  const std::vector<PdfSeite> seiten = roh.seiten();
  std::set<int> aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto strom = seiteninhaltLesen(roh, seiten[i].dict, schriften);
    if (hatBeschnittenes(*strom, {roh, *strom}, nurTexte)) aus.insert(int(i));
  }
  return aus;
}

void blaetterKuerzen(PdfRoh& roh, const std::set<int>& seiten) {
  const std::vector<PdfSeite> alle = roh.seiten();
  for (const int i : seiten) {
    // A number outside the document throws, in contrast to a page without an object of its own,
    // which is skipped because it cannot be written back.
    const PdfSeite& s = alle.at(size_t(i));
    if (s.nummer == 0) continue;
    // Read before the boxes are overwritten. If 10 10 600 780 is visible, both boxes get these
    // numbers, and a print box from 0 0 to 612 792 is cut down to them.
    const PdfRechteck box = sichtbareBox(roh, s.dict);
    PdfWert seite = roh.objekt(s.nummer);
    for (const char* k : {"/MediaBox", "/CropBox"})
      seite.setzen(k, PdfWert::liste({box.links, box.unten, box.rechts, box.oben}));
    druckboxenAendern(roh, seite, [&](const PdfRechteck& r) { return gemeinsam(r, box); });
    roh.setzen(s.nummer, std::move(seite));
  }
}

}  // namespace ostrel
