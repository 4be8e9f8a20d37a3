// Gives everything on the pages new colours: all in grey, or between two colours. PDFium tells how a colour looks, and
// the operator that set it is written anew.
#include <algorithm>
#include <cmath>

#include "data/pdf_roh/pdf_filter.h"
#include "data/pdf_roh/pdf_uebertrag.h"
#include "data/pdfium/bild_proben.h"
#include "data/pdfium/bild_umwandeln.h"
#include "data/pdfium/inhalt_durchgaenge.h"

namespace ostrel {

namespace {

using Objektzugriff = std::function<FPDF_PAGEOBJECT(int)>;  // empty: PDFium does not know this content

uint32_t rgbAus(double r, double g, double b) {
  const auto kanal = [](double wert) { return uint32_t(std::lround(std::clamp(wert, 0.0, 1.0) * 255)); };
  return kanal(r) << 16 | kanal(g) << 8 | kanal(b);
}

// Operands that are no numbers are skipped, so "0.2 /P1 scn" yields just 0.2.
std::vector<double> zahlen(const PdfBefehl& b) {
  std::vector<double> aus;
  for (const PdfWert& w : b.werte)
    if (const auto zahl = w.zahl()) aus.push_back(*zahl);
  return aus;
}

// By the number of parts: exact for grey and RGB, near enough for colours that nothing is painted with.
std::optional<uint32_t> geschaetzt(const std::vector<double>& z) {
  if (z.size() == 1) return rgbAus(z[0], z[0], z[0]);
  if (z.size() == 3) return rgbAus(z[0], z[1], z[2]);
  // Four parts are taken as CMYK without a profile: 0 1 1 0.5 gives 0.5 0 0, which is 0x800000.
  if (z.size() == 4) return rgbAus((1 - z[0]) * (1 - z[3]), (1 - z[1]) * (1 - z[3]), (1 - z[2]) * (1 - z[3]));
  return {};
}

// Works in two steps. seite() and what it calls only collect new contents, resource entries and
// object values, while the existing objects can still be read with their old colours; alle() then
// stores them. It moves the collected values out, so one instance serves for one run.
class Umfaerber {
 public:
  Umfaerber(InhaltLauf& lauf, Farbabbildung farbe, bool bilder, bool grau)
      : _lauf(lauf),
        _roh(lauf.roh()),
        _farbe(std::move(farbe)),
        _mitBildern(bilder),
        _grau(grau),
        _bilder(_roh.datei(), _farbe, grau) {}

  BilderErgebnis alle() {
    for (int i = 0; i < _lauf.seitenzahl(); ++i) seite(i);
    // The pictures' work reads the file: it changes when all is done.
    const BilderErgebnis ergebnis = _bilder.fertig(_roh);
    for (auto& [nummer, strom] : _stroeme) _roh.setzen(nummer, std::move(strom));
    for (Seite& s : _seiten) {
      // A stream can only be an object of its own in a PDF, so it gets a number and the list a
      // reference to it. The list is fetched again for each entry, so that several entries of one
      // category add up instead of replacing each other.
      for (auto& [art, name, wert] : s.ressourcen) {
        PdfWert liste = _roh.dict(_lauf.ressourcen(s.index)[art]);
        liste.setzen(name, wert.istStrom() ? PdfWert::verweis(_roh.neu(std::move(wert))) : std::move(wert));
        _lauf.ressourcen(s.index).setzen(art, std::move(liste));
      }
      seiteninhaltSetzen(_roh, s.nummer, std::move(s.inhalt), {});
    }
    return ergebnis;
  }

 private:
  struct Eintrag {  // a new entry of a resource category
    std::string art, name;
    PdfWert wert;
  };
  struct Seite {
    int index, nummer;
    std::string inhalt;
    std::vector<Eintrag> ressourcen;
  };

  // When the page's objects do not match those of PDFium, the accessor stays empty and colours are
  // estimated from the operands of their operators. The default colour is put in front before
  // entsaettigt() wraps the content, so it lies inside that wrapping.
  void seite(int index) {
    const Inhaltsseite s = _lauf.seite(index);
    if (s.nummer == 0) return;
    _unklar = false;
    std::vector<Eintrag> neue;
    std::string inhalt =
        umgefaerbt(*s.strom, s.unpassend.empty() ? Objektzugriff([&s](int i) { return s.objekt(i); }) : nullptr, neue);
    // Black is the colour of everything that says none.
    if (_farbe(0, 0, 0) != 0) inhalt = farbwert(0, false) + " " + farbwert(0, true) + "\n" + inhalt;
    // Only for grey is there a way out for such colours. When colouring between two colours they
    // stay as they are.
    if (_unklar && _grau) inhalt = entsaettigt(std::move(inhalt), s, neue);
    _seiten.push_back({index, s.nummer, std::move(inhalt), std::move(neue)});
  }

  // For what has colours that cannot be written anew: a layer above takes the colour out of all below it.
  static std::string entsaettigt(std::string inhalt, const Inhaltsseite& s, std::vector<Eintrag>& neue) {
    // Blend mode Color takes hue and saturation from the grey layer and the lightness from what
    // lies below. The white area painted first gives it a backdrop where the page is empty;
    // without it the layer's own grey would show there.
    neue.push_back({"/ExtGState", "/OhneFarbe", PdfWert::aus("<< /BM /Color /ca 1 >>")});
    const std::string flaeche = "-100000 -100000 200000 200000 re f Q\n";
    std::string ende = s.strom->befund.offenerText ? "\nET " : "\n";
    // One Q more than the content left open, for the q set in front of it: with offeneQ at 2 three
    // are written. Only then do the old transformation and clipping no longer affect the layer.
    for (int i = 0; i <= s.strom->befund.offeneQ; ++i) ende += "Q ";
    return "q 1 g " + flaeche + "q " + std::move(inhalt) + ende + "q /OhneFarbe gs 0.5 g " + flaeche;
  }

  // Three equal channels are written as grey, others as RGB: 0x333333 gives 0.2 with g, 0x336600
  // gives 0.2 0.4 0 with rg. These operators choose their colour space themselves, so they can
  // also stand in place of cs or sc.
  std::string farbwert(uint32_t rgb, bool strich) const {
    const uint32_t neu = _farbe(int(rgb >> 16), int(rgb >> 8 & 255), int(rgb & 255));
    const auto kanal = [&](int stelle) { return inhaltZahl((neu >> stelle & 255) / 255.0) + " "; };
    if ((neu >> 16 & 255) == (neu & 255) && (neu >> 8 & 255) == (neu & 255)) return kanal(0) + (strich ? "G" : "g");
    return kanal(16) + kanal(8) + kanal(0) + (strich ? "RG" : "rg");
  }

  // ---------------------------------------------------------------- contents

  std::string umgefaerbt(const Inhaltsstrom& e, const Objektzugriff& objekt, std::vector<Eintrag>& neue) {
    // One slot for each colour operator of the stream. Objects refer to them by index, and
    // objekt(i) must be the same object as e.objekte[i], or colours would go to the wrong
    // operators.
    std::vector<std::optional<uint32_t>> gesehen(e.farben.size());
    // The ranges count in the unchanged content, so they are collected and applied together at the
    // end.
    std::vector<InhaltErsatz> ersatz;
    for (int i = 0; i < int(e.objekte.size()); ++i) {
      const Malobjekt& o = e.objekte[size_t(i)];
      const FPDF_PAGEOBJECT p = objekt ? objekt(i) : nullptr;
      if (p && o.art != Malart::formular && o.art != Malart::verlauf) farbenFragen(o, p, gesehen);
      if (o.art == Malart::text && o.schrift->typ3) glyphen(*o.schrift);
      if (o.art == Malart::bild) bild(e, o, neue, ersatz);
      if (o.art == Malart::verlauf) verlaufErsetzen(e, o, neue, ersatz);
      if (o.art == Malart::formular) formular(o, p);
    }
    farbenErsetzen(e, gesehen, neue, ersatz);
    return ersetzt(e.inhalt, std::move(ersatz));
  }

  // The first object painted with an operator's colour fills its slot, later ones leave it alone.
  // A negative index means that there is no operator to fill a slot for.
  static void farbenFragen(const Malobjekt& o, FPDF_PAGEOBJECT p, std::vector<std::optional<uint32_t>>& gesehen) {
    unsigned r = 0, g = 0, b = 0, a = 0;
    const auto merken = [&](int farbe, auto lesen) {
      if (farbe >= 0 && !gesehen[size_t(farbe)] && lesen(p, &r, &g, &b, &a))
        gesehen[size_t(farbe)] = r << 16 | g << 8 | b;
    };
    merken(o.farbeFuellung, FPDFPageObj_GetFillColor);
    merken(o.farbeStrich, FPDFPageObj_GetStrokeColor);
  }

  void farbenErsetzen(const Inhaltsstrom& e, const std::vector<std::optional<uint32_t>>& gesehen,
                      std::vector<Eintrag>& neue, std::vector<InhaltErsatz>& ersatz) {
    std::set<int> muster;  // operators that choose a pattern, and the colour space for it
    // Patterns come first. Their scn and the operator that chose the colour space are kept out of
    // the second loop: an rg in place of that cs would take away the space in which the pattern's
    // name is valid.
    for (size_t i = 0; i < e.farben.size(); ++i) {
      const PdfBefehl& b = e.farben[i].befehl;
      if (b.werte.empty() || !b.werte.back().istName() || (b.name != "scn" && b.name != "SCN")) continue;
      muster.insert({int(i), e.farben[i].raumBefehl});
      musterFaerben(e, b, neue, ersatz);
    }
    for (size_t i = 0; i < e.farben.size(); ++i) {
      if (muster.contains(int(i))) continue;
      const PdfBefehl& b = e.farben[i].befehl;
      // These operators say their colour exactly, so PDFium is not needed. Others, such as k or
      // scn, take what PDFium saw and fall back on the estimate if no object used them; a cs that
      // nobody saw becomes black.
      const bool genau = b.name == "g" || b.name == "G" || b.name == "rg" || b.name == "RG";
      std::optional<uint32_t> rgb = genau ? geschaetzt(zahlen(b)) : gesehen[i];
      if (!rgb && b.name != "cs" && b.name != "CS") rgb = geschaetzt(zahlen(b));
      // Operators for strokes begin with a capital letter (G, RG, K, CS, SC, SCN), which sorts
      // before 'a'.
      ersatz.push_back({{b.von, b.bis}, farbwert(rgb.value_or(0), b.name[0] < 'a')});
    }
  }

  // A form used several times is rewritten once, with the colours PDFium shows at its first use.
  // Without p its content is handled by the estimates alone.
  void formular(const Malobjekt& o, FPDF_PAGEOBJECT p) {
    const int nummer = o.objekt.verweis();
    if (nummer == 0 || !_fertig.insert(nummer).second) return;
    strom(nummer, *o.kinder,
          p ? Objektzugriff([p](int i) { return FPDFFormObj_GetObject(p, static_cast<unsigned long>(i)); }) : nullptr);
  }

  void strom(int nummer, const Inhaltsstrom& e, const Objektzugriff& objekt) {
    std::vector<Eintrag> neue;
    const std::string inhalt = umgefaerbt(e, objekt, neue);
    PdfWert dict = _roh.objekt(nummer).stromDict();
    // These entries describe the old bytes; the new ones are compressed afresh with Flate.
    for (const char* k : {"/DecodeParms", "/Length"}) dict.entfernen(k);
    dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
    // New names must be found in the stream's own resources, so the whole dictionary with the
    // additions is set there.
    if (!neue.empty()) {
      PdfWert ressourcen = e.ressourcen.istNull() ? PdfWert::dict() : e.ressourcen;
      for (Eintrag& n : neue) {
        PdfWert liste = _roh.dict(ressourcen[n.art]);
        liste.setzen(n.name, n.wert.istStrom() ? PdfWert::verweis(_roh.neu(std::move(n.wert))) : std::move(n.wert));
        ressourcen.setzen(n.art, std::move(liste));
      }
      dict.setzen("/Resources", std::move(ressourcen));
    }
    _stroeme[nummer] = PdfWert::strom(std::move(dict), Bytes(flateSchreiben(inhalt, 4)));
  }

  // The glyphs of a Type 3 font are content streams of their own. PDFium gives no objects for them
  // here, so their colours come from the operands. _fertig keeps a font used by many texts from
  // being done again.
  void glyphen(const InhaltSchrift& schrift) {
    for (const auto& [name, verweis] : _roh.dict(schrift.dict["/CharProcs"]).eintraege()) {
      const int nummer = verweis.verweis();
      if (nummer == 0 || !_fertig.insert(nummer).second) continue;
      strom(nummer, *strominhaltLesen(_roh, verweis, schrift.dict["/Resources"], _schriften), nullptr);
    }
  }

  // ---------------------------------------------------------------- pictures, patterns, shadings

  void bild(const Inhaltsstrom& e, const Malobjekt& o, std::vector<Eintrag>& neue, std::vector<InhaltErsatz>& ersatz) {
    // A picture with a number is handed to _bilder and finished in alle(). An inline picture is
    // converted at once; if that changes it, it moves to the resources and a Do takes its place in
    // the content.
    if (!_mitBildern) return;
    if (o.objekt.verweis() != 0) return _bilder.dazu(o.objekt.verweis());
    if (!o.objekt.istNull()) return;
    const PdfWert alt = ausInlinebild(_roh, e, o.befehl);
    PdfWert umgewandelt = _bilder.umgewandelt(alt);
    if (umgewandelt == alt) return;
    ersatz.push_back({{o.befehl.von, o.befehl.bis}, dazu(neue, "/XObject", std::move(umgewandelt)) + " Do"});
  }

  // The counter runs on through all pages and forms, so no two new entries of a run get the same
  // name.
  std::string dazu(std::vector<Eintrag>& neue, const char* art, PdfWert wert) {
    std::string name = "/Umgefaerbt" + std::to_string(++_namen);
    neue.push_back({art, name, std::move(wert)});
    return name;
  }

  void verlaufErsetzen(const Inhaltsstrom& e, const Malobjekt& o, std::vector<Eintrag>& neue,
                       std::vector<InhaltErsatz>& ersatz) {
    (void)e;
    if (auto neu = verlauf(o.objekt))
      ersatz.push_back({{o.befehl.von, o.befehl.bis}, dazu(neue, "/Shading", std::move(*neu)) + " sh"});
  }

  // The new shading when it has no number of its own; those that have one change in their place.
  std::optional<PdfWert> verlauf(const PdfWert& verweis) {
    // An empty result has three reasons: the shading was seen before, its colours cannot be
    // written anew, or it has a number and its new value waits in _stroeme.
    const int nummer = verweis.verweis();
    if (nummer != 0 && !_fertig.insert(nummer).second) return {};
    PdfWert neu = _roh.dict(verweis);
    const std::optional<std::string> tafel = neu.hat("/Function") ? farbverlauf(neu) : std::nullopt;
    if (!tafel) {  // colours in a mesh, or a function of the place
      _unklar = true;
      return {};
    }
    // The table has 256 samples of three bytes, 768 in all, spread over the range that the shading
    // hands to its function. Whatever function and colour space it had, it now yields RGB
    // directly.
    PdfWert funktion = PdfWert::aus("<< /FunctionType 0 /Range [0 1 0 1 0 1] /Size [256] /BitsPerSample 8 >>");
    const auto [von, bis] = bereich(neu);
    funktion.setzen("/Domain", PdfWert::liste({von, bis}));
    neu.setzen("/Function", PdfWert::verweis(_roh.neu(PdfWert::strom(std::move(funktion), Bytes(*tafel)))));
    neu.setzen("/ColorSpace", PdfWert::name("/DeviceRGB"));
    // The background is given in parts of the old colour space, which the shading no longer names.
    neu.entfernen("/Background");
    if (nummer == 0) return neu;
    _stroeme[nummer] = std::move(neu);
    return {};
  }

  // Meshes (types 4 and up) keep the range of the function's input behind those of x and y:
  // /Decode [0 300 0 300 0 2] gives 0 to 2. The others use /Domain, with 0 to 1 if it is absent.
  std::pair<double, double> bereich(const PdfWert& verlauf) const {
    const PdfWert domain = _roh.array(verlauf["/Domain"]), decode = _roh.array(verlauf["/Decode"]);
    const auto z = [&](const PdfWert& liste, int i, double sonst) { return _roh.zahl(liste[i]).value_or(sonst); };
    if (_roh.wert(verlauf, "/ShadingType").ganz(0) >= 4 && decode.size() >= 6)
      return {z(decode, 4, 0), z(decode, 5, 1)};
    return {z(domain, 0, 0), z(domain, 1, 1)};
  }

  // PDFium as calculator: it draws the colour function as a strip of 256 pixels.
  std::optional<std::string> farbverlauf(const PdfWert& v) const {
    // A function of type 1 depends on x and y, which a strip in one direction cannot hold.
    if (_roh.wert(v, "/ShadingType").ganz(0) == 1) return {};
    // A document with one page of 256 by 4 points, so that each point becomes one pixel of the
    // bitmap below.
    PdfRoh neu(Bytes(std::string(
        "%PDF-1.7\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n2 0 obj\n<< /Type /Pages /Kids [3 0 R] /Count 1 "
        ">>\nendobj\n3 0 obj\n<< /Type /Page /Parent 2 0 R /MediaBox [0 0 256 4] >>\nendobj\ntrailer\n<< /Size 4 /Root "
        "1 0 R >>\n%%EOF\n")));
    // Object numbers hold only within their own file, so colour space and function are copied
    // over.
    PdfUebertrag uebertrag(neu, _roh);
    // The axis runs from the left to the right edge, so pixel i shows the function at (i + 0.5) /
    // 256 of the range; pixel 64 lies at about a quarter.
    PdfWert probe = PdfWert::aus("<< /ShadingType 2 /Coords [0 0 256 0] /Extend [true true] >>");
    const auto [von, bis] = bereich(v);
    probe.setzen("/Domain", PdfWert::liste({von, bis}));
    probe.setzen("/ColorSpace", uebertrag.kopie(v["/ColorSpace"]));
    probe.setzen("/Function", uebertrag.kopie(v["/Function"]));
    PdfWert ressourcen =
        PdfWert::dict({{"/Shading", PdfWert::dict({{"/S", PdfWert::verweis(neu.neu(std::move(probe)))}})}});
    neu.setzen(3, "/Resources", std::move(ressourcen));
    neu.setzen(3, "/Contents", PdfWert::verweis(neu.neu(PdfWert::strom(PdfWert::dict(), Bytes(std::string("/S sh"))))));
    const Bytes datei = neu.schreiben();
    const DokumentGriff dokument = dokumentOeffnen(datei);
    const SeitenGriff seite(FPDF_LoadPage(dokument.get(), 0));
    const BildGriff bild(FPDFBitmap_Create(256, 4, 0));
    if (!seite || !bild) return {};
    FPDFBitmap_FillRect(bild.get(), 0, 0, 256, 4, 0xFFFFFFFF);
    FPDF_RenderPageBitmap(bild.get(), seite.get(), 0, 0, 256, 4, 0, 0);
    // Reads the third of the four rows, away from the upper and lower edge.
    const auto* p =
        static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(bild.get())) + 2 * FPDFBitmap_GetStride(bild.get());
    std::string tafel;
    for (int i = 0; i < 256; ++i, p += 4) {
      // PDFium stores pixels as blue, green, red and an unused byte. The new colour is worked out
      // here, so the table needs no further change.
      const uint32_t farbe = _farbe(p[2], p[1], p[0]);
      for (const int stelle : {16, 8, 0}) tafel += char(farbe >> stelle);
    }
    return tafel;
  }

  // Handles three kinds: numbers before the name colour an uncoloured pattern, a stream is a
  // tiling pattern with content of its own, and a dictionary is a shading pattern.
  void musterFaerben(const Inhaltsstrom& e, const PdfBefehl& b, std::vector<Eintrag>& neue,
                     std::vector<InhaltErsatz>& ersatz) {
    const PdfWert verweis = ressource(_roh, e, "/Pattern", b.werte.back().name());
    const PdfWert muster = _roh.aufloesen(verweis);
    const int nummer = verweis.verweis();
    // An uncoloured pattern gets its colour here, in the parts that its space asks for.
    if (const std::vector<double> z = zahlen(b); !z.empty()) {
      const std::optional<uint32_t> rgb = geschaetzt(z);
      // Two parts, or more than four, do not tell how the colour looks, so the operator stays as
      // it is.
      if (!rgb) _unklar = true;
      if (rgb) ersatz.push_back({{b.von, b.bis}, anteile(*rgb, z.size()) + pdfWertText(b.werte.back()) + " " + b.name});
    }
    if (muster.istStrom()) {
      if (nummer != 0 && _fertig.insert(nummer).second)
        strom(nummer, *strominhaltLesen(_roh, verweis, e.ressourcen, _schriften), nullptr);
      return;
    }
    if (muster.istNull() || (nummer != 0 && !_fertig.insert(nummer).second)) return;
    // Gives a value only for a shading written directly into the pattern. One with a number
    // changes in its own object, and the pattern can go on referring to it.
    auto neu = verlauf(muster["/Shading"]);
    if (!neu) return;
    PdfWert kopie = muster;
    kopie.setzen("/Shading", std::move(*neu));
    // A pattern with a number is replaced under that number, so the content stays the same; one
    // without gets a new name, and the operator has to use it.
    if (nummer != 0)
      _stroeme[nummer] = std::move(kopie);
    else
      ersatz.push_back({{b.von, b.bis}, dazu(neue, "/Pattern", std::move(kopie)) + " " + b.name});
  }

  // The pattern's colour space stays, so the number of parts must too. With four, CMY are the
  // complements and K is 0: 0x3366FF gives 0.8 0.6 0 0. The space at the end separates the numbers
  // from the name that follows.
  std::string anteile(uint32_t rgb, size_t anzahl) const {
    const uint32_t neu = _farbe(int(rgb >> 16), int(rgb >> 8 & 255), int(rgb & 255));
    const auto kanal = [&](int stelle) { return (neu >> stelle & 255) / 255.0; };
    if (anzahl == 1) return inhaltZahl(grauwert(int(neu >> 16), int(neu >> 8 & 255), int(neu & 255)) / 255.0) + " ";
    std::string aus;
    for (const int stelle : {16, 8, 0}) aus += inhaltZahl(anzahl == 4 ? 1 - kanal(stelle) : kanal(stelle)) + " ";
    return anzahl == 4 ? aus + "0 " : aus;
  }

  // The order matters: members are initialised as declared, and _bilder is built from _roh and
  // _farbe.
  InhaltLauf& _lauf;
  PdfRoh& _roh;
  const Farbabbildung _farbe;
  const bool _mitBildern, _grau;
  Bildumwandler _bilder;
  InhaltSchriften _schriften{};
  // Shared by forms, glyphs, patterns and shadings. Entering a number before its content is read
  // also ends the descent when objects refer to each other in a circle.
  std::set<int> _fertig{};            // objects that were seen
  std::map<int, PdfWert> _stroeme{};  // their new values
  std::vector<Seite> _seiten{};
  int _namen = 0;
  bool _unklar = false;  // something on this page keeps its colours
};

}  // namespace

// The factor copies the grey value into all three channels: 0x4C becomes 0x4C4C4C. Pictures are
// always converted too.
BilderErgebnis graustufen(InhaltLauf& lauf) {
  return Umfaerber(
             lauf, [](int r, int g, int b) { return uint32_t(grauwert(r, g, b)) * 0x010101U; }, true, true)
      .alle();
}

// The function holds its own copy of farben. Whether pictures change is decided by farben.bilder.
BilderErgebnis einfaerben(InhaltLauf& lauf, const Einfaerbung& farben) {
  return Umfaerber(
             lauf, [farben](int r, int g, int b) { return farben.farbeFuer(r, g, b); }, farben.bilder, false)
      .alle();
}

}  // namespace ostrel
