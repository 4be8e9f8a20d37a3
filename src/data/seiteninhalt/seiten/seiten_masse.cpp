// Crops pages and gives them new sizes. Annotations go along, also with what the application keeps of them privately.
#include <algorithm>
#include <cmath>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/dokument/pdf_messbereiche.h"
#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/seite_lesen.h"
#include "data/pdfium/stand.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "grund/json.h"

namespace ostrel {

namespace {

PdfWert rechteckWert(const PdfRechteck& r) { return PdfWert::liste({r.links, r.unten, r.rechts, r.oben}); }

// ---------------------------------------------------------------- annotations

// Its own view of where it stands, from the lower left corner of the visible box.
void privatVerlegen(PdfWert& a, const Verlegung& v) {
  // The text of /OstrelDaten is parsed, transformed and written back as JSON. An annotation
  // without usable data keeps the entry as it is.
  if (const AnmerkungPtr eigene = eigeneDatenLesen(a["/OstrelDaten"].text()))
    a.setzen("/OstrelDaten", PdfWert::text(jsonText(eigene->transformiert(v.faktor, v.dx, v.dy)->toJson())));
  if (std::optional<Stand> stand = standLesen(a["/OstrelStand"].text())) {
    stand->rechteck = v.von(stand->rechteck);
    a.setzen("/OstrelStand", PdfWert::text(standText(*stand)));
  }
}

// Moves what an annotation or a measuring area states in page coordinates. Points get factor and
// offset, lengths the factor alone. Both references are kept, not copied, so an object of this
// class must not outlive them.
class Geometrie {
 public:
  Geometrie(PdfRoh& roh, const Verlegung& v) : _roh(roh), _v(v) {}

  void verlegen(PdfWert& a) {
    // These entries hold x and y in turn, /InkList and /Path as nested lists. A missing entry is
    // not created.
    for (const char* schluessel : {"/Rect", "/QuadPoints", "/L", "/Vertices", "/CL", "/InkList", "/Path"})
      if (a.hat(schluessel)) a.setzen(schluessel, punkte(a[schluessel]));
    // Insets and border widths are distances. Adding the offset would make them wrong, so only the
    // factor counts.
    for (const char* schluessel : {"/RD", "/Border"})
      if (a.hat(schluessel)) a.setzen(schluessel, laengen(a[schluessel]));
    // The style is read through its reference and stored back as a direct copy. Annotations that
    // share one style object are thus scaled once each, not again and again through the shared
    // one.
    if (PdfWert stil = _roh.dict(a["/BS"]); !stil.istNull() && _v.faktor != 1) {
      // A style without /W counts as 1 wide, so the width has to be written out when scaling: at
      // factor 0.5 it becomes 0.5.
      stil.setzen("/W", _roh.wert(stil, "/W").zahl(1) * _v.faktor);
      if (stil.hat("/D")) stil.setzen("/D", laengen(stil["/D"]));
      a.setzen("/BS", std::move(stil));
    }
    if (const std::string schrift = _roh.wert(a, "/DA").bytes(); !schrift.empty() && _v.faktor != 1)
      a.setzen("/DA", PdfWert::bytes(mitSchriftgroesse(schrift)));
    massAnpassen(a);
  }

  // Areas with a scale, or with the coordinates of a map.
  void bereicheVerlegen(PdfWert& seite) {
    std::vector<PdfWert> bereiche = _roh.array(seite["/VP"]).liste();
    if (bereiche.empty()) return;
    for (PdfWert& b : bereiche) {
      // The resolved dictionary takes the place of a possible reference, so the change stays with
      // this page.
      b = _roh.dict(b);
      b.setzen("/BBox", punkte(b["/BBox"]));
      massAnpassen(b);
    }
    seite.setzen("/VP", PdfWert::liste(std::move(bereiche)));
  }

 private:
  // Other programs measure by it whenever they show the length of a line.
  void massAnpassen(PdfWert& a) {
    if (const PdfWert mass = _roh.dict(a["/Measure"]); !mass.istNull() && _v.faktor != 1)
      a.setzen("/Measure", massFuerGroesse(_roh, mass, _v.faktor));
  }
  // Coordinates in pairs, or lists of such lists.
  PdfWert punkte(const PdfWert& wert) const {
    // Position in the list decides the axis: even entries are x, odd ones y. Nested lists start
    // counting afresh. Entries that are neither list nor number stay untouched, but they still
    // count for the position.
    std::vector<PdfWert> aus = _roh.array(wert).liste();
    for (size_t i = 0; i < aus.size(); ++i) {
      const PdfWert w = _roh.aufloesen(aus[i]);
      if (w.istListe())
        aus[i] = punkte(w);
      else if (const auto zahl = w.zahl())
        aus[i] = i % 2 == 0 ? _v.x(*zahl) : _v.y(*zahl);
    }
    return PdfWert::liste(std::move(aus));
  }
  PdfWert laengen(const PdfWert& wert) const {
    std::vector<PdfWert> aus = _roh.array(wert).liste();
    // Nested lists, such as the dash pattern inside /Border, are scaled the same way. Whatever is
    // not a number becomes 0 here, unlike in punkte.
    for (PdfWert& w : aus) w = _roh.array(w).istListe() ? laengen(w) : PdfWert(_roh.zahl(w).value_or(0) * _v.faktor);
    return PdfWert::liste(std::move(aus));
  }
  // Replaces just the font operators and leaves the rest of the string, such as the colour, byte
  // for byte. At factor 0.5, "/Helv 12 Tf 0 g" turns into "/Helv 6 Tf 0 g". Size 0, which lets the
  // viewer choose, stays 0.
  std::string mitSchriftgroesse(const std::string& da) const {
    std::vector<InhaltErsatz> ersatz;
    PdfParser parser(da);
    for (PdfBefehl b; parser.befehl(b);)
      if (b.name == "Tf" && b.werte.size() == 2)
        ersatz.push_back(
            {{b.von, b.bis}, pdfWertText(b.werte[0]) + " " + inhaltZahl(b.werte[1].zahl(0) * _v.faktor) + " Tf"});
    return ersetzt(da, std::move(ersatz));
  }

  PdfRoh& _roh;
  const Verlegung& _v;
};

// Calls aendern for the entries of /Annots that are dictionaries and passes over others. The
// caller still has to write the page back itself.
template <class F>
void anAnnotationen(PdfRoh& roh, PdfWert& seite, F&& aendern) {
  if (seite["/Annots"].istNull()) return;
  eintragAendern(roh, seite, "/Annots", [&](PdfWert& liste) {
    if (!liste.istListe()) return;
    for (PdfWert& a : liste.listeAendern())
      dortAendern(roh, a, [&](PdfWert& dict) {
        if (dict.istDict()) aendern(dict);
      });
  });
}

// ---------------------------------------------------------------- content

// Patterns hang on the page, not on the matrix that its content is drawn with.
void musterVerlegen(PdfRoh& roh, PdfWert& ressourcen, const PdfMatrix& matrix) {
  PdfWert muster = roh.dict(ressourcen["/Pattern"]);
  if (muster.istNull()) return;
  // The loop runs over a copy of the entries, because muster is changed inside it.
  for (const auto& [name, verweis] : std::vector(muster.eintraege())) {
    PdfWert kopie = roh.aufloesen(verweis);
    const PdfWert alt = roh.array(kopie["/Matrix"]);
    PdfMatrix m;
    if (alt.size() == 6) {
      const auto z = [&](int i) { return roh.zahl(alt[i]).value_or(0); };
      m = {z(0), z(1), z(2), z(3), z(4), z(5)};
    }
    // The pattern's own matrix applies first, then the page's. The other order would scale and
    // shift the pattern's offset wrongly.
    m = m.dann(matrix);
    kopie.setzen("/Matrix", PdfWert::liste({m.a, m.b, m.c, m.d, m.e, m.f}));
    // The moved pattern becomes a new object. Other pages may use the old one and must find it
    // unchanged.
    muster.setzen(name, PdfWert::verweis(roh.neu(std::move(kopie))));
  }
  ressourcen.setzen("/Pattern", std::move(muster));
}

// Old forms have no resources but the page's. What they paint moves with them: they keep the patterns as they were.
void formenBehalten(PdfRoh& roh, PdfWert& ressourcen, const PdfWert& alte) {
  PdfWert formen = roh.dict(ressourcen["/XObject"]);
  // Without patterns in the old resources there is nothing a form could lose, so the forms stay
  // shared.
  if (formen.istNull() || roh.dict(alte["/Pattern"]).istNull()) return;
  for (const auto& [name, verweis] : std::vector(formen.eintraege())) {
    PdfWert form = roh.aufloesen(verweis);
    if (!form.istStrom() || !form["/Subtype"].istName("/Form") || !roh.aufloesen(form["/Resources"]).istNull())
      continue;
    // These have to be the resources from before musterVerlegen. With the moved patterns, a form
    // would get the matrix twice, once from the pattern and once from the content around it.
    form.setzen("/Resources", alte);
    formen.setzen(name, PdfWert::verweis(roh.neu(std::move(form))));
  }
  ressourcen.setzen("/XObject", std::move(formen));
}

// Wraps the old content in q and Q, with a clip and the matrix in front. The clip is given in new
// coordinates and therefore comes before the matrix. It keeps hidden parts beyond the old visible
// box from showing up on a larger sheet.
void inhaltVerlegen(PdfRoh& roh, int nummer, const PdfWert& seite, const Verlegung& v, const PdfRechteck& sichtbar) {
  const PdfMatrix matrix{v.faktor, 0, 0, v.faktor, v.dx, v.dy};
  InhaltSchriften schriften;
  const auto strom = seiteninhaltLesen(roh, seite, schriften);
  std::string rahmen = "q ";
  for (const double wert : {sichtbar.links, sichtbar.unten, sichtbar.breite(), sichtbar.hoehe()})
    rahmen += inhaltZahl(wert) + " ";
  rahmen += "re W n " + inhaltMatrix(matrix) + "\n";
  PdfWert ressourcen = strom->ressourcen;
  musterVerlegen(roh, ressourcen, matrix);
  formenBehalten(roh, ressourcen, strom->ressourcen);
  // The empty piece makes it end in the state in which it began.
  InhaltUmbau umbau{.stuecke = {{0, {""}}}};
  if (v.faktor != 1) umbau.ersatz = ohneAufbaumarken(strom->inhalt);  // they measure in points
  seiteninhaltSetzen(roh, nummer, rahmen + umgebaut(*strom, umbau) + "Q\n", std::move(ressourcen));
}

// ---------------------------------------------------------------- destinations of links and bookmarks

class Ziele {
 public:
  explicit Ziele(std::map<int, std::vector<Zielteil>> seiten) : _seiten(std::move(seiten)) {}

  // Goes through the objects of the whole document, since links and bookmarks anywhere may point
  // to a moved page. Only objects in which something changed are written back.
  void verlegen(PdfRoh& roh) const {
    for (const int n : roh.nummern())
      if (auto neu = verlegt(roh.objekt(n))) roh.setzen(n, std::move(*neu));
  }

 private:
  // The value with its destinations in their new places; nothing when there are none on these pages.
  std::optional<PdfWert> verlegt(const PdfWert& wert) const {
    // Stays empty until the first change below this value, and only then becomes a copy.
    // References are not followed: their targets come up under their own number in verlegen, so no
    // destination moves twice and cycles do no harm.
    std::optional<PdfWert> aus;
    if (wert.istListe()) {
      // A destination is a list of page reference and name, such as /XYZ. The name matters: a list
      // of page references, as in the page tree, also starts with a page but must stay as it is.
      if (const auto seite = _seiten.find(wert[0].verweis()); seite != _seiten.end() && wert[1].istName())
        return amNeuenOrt(wert, seite->second);
      for (size_t i = 0; i < wert.size(); ++i) {
        auto neu = verlegt(wert[i]);
        if (!neu) continue;
        if (!aus) aus = wert;
        aus->listeAendern()[i] = std::move(*neu);
      }
    } else if (wert.istDict()) {
      for (const auto& [schluessel, w] : wert.eintraege()) {
        auto neu = verlegt(w);
        if (!neu) continue;
        if (!aus) aus = wert;
        aus->setzen(schluessel, std::move(*neu));
      }
    }
    return aus;
  }

  // One old page may have become several parts. The part whose area fits the place of the
  // destination supplies the movement and the new page reference. The index goes straight into
  // teile, so the list must not be empty.
  static PdfWert amNeuenOrt(const PdfWert& ziel, const std::vector<Zielteil>& teile) {
    std::vector<PdfWert> angaben(ziel.liste().begin() + 1, ziel.liste().end());
    std::vector<PdfRechteck> flaechen;
    for (const Zielteil& t : teile) flaechen.push_back(t.flaeche);
    const Zielteil& teil = teile[flaecheBei(flaechen, zielort(angaben))];
    zielVerlegen(angaben, teil.verlegung);
    angaben.insert(angaben.begin(), PdfWert::verweis(teil.seite));
    return PdfWert::liste(std::move(angaben));
  }

  const std::map<int, std::vector<Zielteil>> _seiten;
};

// ---------------------------------------------------------------- pages

void zuschneiden(PdfRoh& roh, const PdfSeite& s, const PdfRechteck& box) {
  // The crop comes measured from the page's origin, while /CropBox needs page coordinates. With
  // the origin at 10 and a left edge of 20, the new box starts at 30.
  const PdfPunkt ursprung = seitenUrsprung(roh, s.dict);
  PdfWert seite = roh.objekt(s.nummer);
  const PdfRechteck alt = sichtbareBox(roh, s.dict), neu = box.verschoben(ursprung.x, ursprung.y);
  seite.setzen("/CropBox", rechteckWert(neu));
  // At the edges that stay, the bleed stays as well.
  const auto ende = [](double wert, double vorher, double jetzt, bool groesser) {
    // An edge that moved by less than 0.1 counts as unmoved and keeps its bleed. Otherwise the box
    // is pulled in to the new edge: a left edge of -9 becomes 20 when the crop moves from 0 to 20,
    // but one at 30 stays.
    if (std::fabs(vorher - jetzt) < 0.1) return wert;
    return groesser ? std::max(wert, jetzt) : std::min(wert, jetzt);
  };
  druckboxenAendern(roh, seite, [&](const PdfRechteck& r) {
    return PdfRechteck{ende(r.links, alt.links, neu.links, true), ende(r.unten, alt.unten, neu.unten, true),
                       ende(r.rechts, alt.rechts, neu.rechts, false), ende(r.oben, alt.oben, neu.oben, false)};
  });
  // Cropping leaves the page coordinates alone, so /Rect and the like stay. Only the private data
  // counts from the visible corner, and that corner has moved.
  anAnnotationen(roh, seite, [&](PdfWert& a) { privatVerlegen(a, {1, -box.links, -box.unten}); });
  roh.setzen(s.nummer, std::move(seite));
}

void groesseSetzen(PdfRoh& roh, const PdfSeite& s, const SeitenGroesse& g) {
  const PdfRechteck box = sichtbareBox(roh, s.dict);
  // Two movements for two origins: vonEcke for private data, which counts from the visible corner,
  // and v for page coordinates, which include the position of the box.
  const Verlegung vonEcke{g.faktor, g.dx, g.dy}, v = verlegungFuer(box, g);
  inhaltVerlegen(roh, s.nummer, s.dict, v, v.von(box));
  // Read only after inhaltVerlegen, which sets the content under the same page number. An earlier
  // copy would undo that when it is written back below.
  PdfWert seite = roh.objekt(s.nummer);
  anAnnotationen(roh, seite, [&](PdfWert& a) {
    privatVerlegen(a, vonEcke);
    Geometrie(roh, v).verlegen(a);
  });
  Geometrie(roh, v).bereicheVerlegen(seite);
  const PdfRechteck blatt{0, 0, g.breite, g.hoehe};
  // Determined before the boxes change. A page that had none of the three gets them all at sheet
  // size; a page with at least one gets no others added here.
  const bool mitDruckboxen = seite.hat("/TrimBox") || seite.hat("/BleedBox") || seite.hat("/ArtBox");
  druckboxenAendern(roh, seite, [&](const PdfRechteck& r) {
    return gemeinsam(v.von(gemeinsam(r, box)), blatt);  // nothing is left of what lay beyond the visible page
  });
  for (const char* schluessel : {"/MediaBox", "/CropBox"}) seite.setzen(schluessel, rechteckWert(blatt));
  for (const char* schluessel : {"/TrimBox", "/BleedBox", "/ArtBox"})
    if (!mitDruckboxen) seite.setzen(schluessel, rechteckWert(blatt));
  seite.entfernen("/UserUnit");  // the new size is in points
  roh.setzen(s.nummer, std::move(seite));
}

// Reads the page list anew on each call, so a later pass sees what an earlier one wrote. Indices
// count from 0; those outside the document, and pages with object number 0, are skipped silently.
template <class T, class F>
void jeSeite(PdfRoh& roh, const std::map<int, T>& angaben, F&& setzen) {
  if (angaben.empty()) return;
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (const auto& [index, angabe] : angaben)
    if (index >= 0 && size_t(index) < seiten.size() && seiten[size_t(index)].nummer != 0)
      setzen(roh, seiten[size_t(index)], angabe);
}

}  // namespace

// Puts the lower left corner of box at g.dx, g.dy. With factor 2, a left edge at 50 and dx 10, the
// offset is 10 - 100 = -90, and 50 lands at 2 * 50 - 90 = 10.
Verlegung verlegungFuer(const PdfRechteck& box, const SeitenGroesse& g) {
  return {g.faktor, g.dx - g.faktor * box.links, g.dy - g.faktor * box.unten};
}

// The keys are object numbers of pages, not page indices. An empty map saves the walk through the
// whole document.
void zieleVerlegen(PdfRoh& roh, std::map<int, std::vector<Zielteil>> seiten) {
  if (!seiten.empty()) Ziele(std::move(seiten)).verlegen(roh);
}

// Crops first, because the resizing starts from the visible box that the crop leaves. A page may
// be in both maps.
void seitenMasseSchreiben(PdfRoh& roh, const std::map<int, PdfRechteck>& zuschnitt,
                          const std::map<int, SeitenGroesse>& groesse) {
  jeSeite(roh, zuschnitt, zuschneiden);
  std::map<int, std::vector<Zielteil>> verlegt;
  jeSeite(roh, groesse, [&](PdfRoh&, const PdfSeite& s, const SeitenGroesse& g) {
    verlegt[s.nummer] = {{.seite = s.nummer, .verlegung = verlegungFuer(sichtbareBox(roh, s.dict), g)}};
  });
  // Destinations have to be moved before groesseSetzen runs. Their movement comes from the old
  // visible box, which the resizing replaces by the new sheet.
  zieleVerlegen(roh, std::move(verlegt));
  jeSeite(roh, groesse, groesseSetzen);
}

}  // namespace ostrel
