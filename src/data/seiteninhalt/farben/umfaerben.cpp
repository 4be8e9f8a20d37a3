// Gives everything on the pages new colours: all in grey, or between two colours. PDFium tells how a colour looks, and
// the operator that set it is written anew.
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/seiteninhalt/farben/bild_proben.h"
#include "data/seiteninhalt/farben/bild_umwandeln.h"
#include "data/seiteninhalt/farben/verlauf_farben.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"

namespace ostrel {

namespace {

// Operands that are not numbers are passed over: of `0.5 /P1 scn` only 0.5 remains, of `/P1 scn`
// nothing.
std::vector<double> zahlen(const PdfBefehl& b) {
  std::vector<double> aus;
  for (const PdfWert& w : b.werte)
    if (const auto zahl = w.zahl()) aus.push_back(*zahl);
  return aus;
}

PdfWert geraeteraum(size_t anteile) {
  return PdfWert::name(anteile == 4 ? "/DeviceCMYK" : anteile == 3 ? "/DeviceRGB" : "/DeviceGray");
}

// Works in two phases. Pages, annotations, forms, patterns and glyphs are first read from the
// unchanged file, and their new versions are kept in `_stroeme` and `_seiten`; `alle` writes them
// only at the end. `_fertig` remembers the numbered objects that were met, so one used in many
// places is converted once, and a form that draws itself does not go on for ever.
class Umfaerber {
 public:
  // Members are set up in the order of their declaration: `_bilder` takes the member `_farbe`, as
  // the parameter has been moved from by then.
  Umfaerber(InhaltLauf& lauf, Farbabbildung farbe, bool bilder, bool grau)
      : _lauf(lauf),
        _roh(lauf.roh()),
        _farbe(std::move(farbe)),
        _mitBildern(bilder),
        _grau(grau),
        _bilder(_roh.datei(), _farbe, grau),
        _rechner(_roh.datei()) {}

  BilderErgebnis alle() {
    for (int i = 0; i < _lauf.seitenzahl(); ++i) seite(i);
    // The pictures' work reads the file: it changes when all is done.
    const BilderErgebnis ergebnis = _bilder.fertig(_roh);
    // Numbered objects are replaced under their old numbers, so whatever refers to them needs no
    // change.
    for (auto& [nummer, strom] : _stroeme) _roh.setzen(nummer, std::move(strom));
    for (Seite& s : _seiten) {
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

  void seite(int index) {
    const Inhaltsseite s = _lauf.inhalt(index);
    if (s.nummer == 0) return;
    std::vector<Eintrag> neue;
    std::string inhalt = anfangsfarben() + umgefaerbt(*s.strom, neue);
    _seiten.push_back({index, s.nummer, std::move(inhalt), std::move(neue)});
    for (const PdfWert& a : _roh.array(_roh.objekt(s.nummer)["/Annots"]).liste()) annotation(a);
  }

  // ---------------------------------------------------------------- other programs' annotations, and fields

  // What is written on the page lies on paper of a new colour; comments have their own, unless all is to be grey.
  void annotation(const PdfWert& verweis) {
    PdfWert a = _roh.dict(verweis);
    // `erstmals` comes last because it also marks the object; an annotation that is left alone is
    // not to count as done.
    if (!(_grau || a["/Subtype"].istName("/Widget")) || !erstmals(verweis)) return;
    // An entry is either one stream or a dictionary of states such as /On and /Off, each with its
    // own stream. `erscheinung` ignores what is no stream.
    for (const auto& [zustand, bild] : _roh.dict(a["/AP"]).eintraege()) {
      erscheinung(bild);
      const PdfWert einzelne = _roh.aufloesen(bild);
      if (einzelne.istDict())
        for (const auto& [name, einzelnes] : einzelne.eintraege()) erscheinung(einzelnes);
    }
    for (const char* k : {"/C", "/IC"}) farbeSetzen(a, k);
    if (PdfWert mk = _roh.dict(a["/MK"]); !mk.istNull()) {
      for (const char* k : {"/BC", "/BG"}) farbeSetzen(mk, k);
      a.setzen("/MK", std::move(mk));
    }
    if (const PdfWert da = _roh.wert(a, "/DA"); !da.istNull()) a.setzen("/DA", PdfWert::bytes(textfarben(da.bytes())));
    _stroeme[verweis.verweis()] = std::move(a);
  }

  // An appearance starts with black as its colour, not with that of the page, so the start colours
  // go in front.
  void erscheinung(const PdfWert& bild) {
    if (_roh.aufloesen(bild).istStrom() && erstmals(bild))
      strom(bild.verweis(), *strominhaltLesen(_roh, bild, {}, _schriften), anfangsfarben());
  }

  void farbeSetzen(PdfWert& dict, const char* schluessel) {
    std::vector<double> anteile;
    for (const PdfWert& w : _roh.array(dict[schluessel]).liste()) anteile.push_back(_roh.zahl(w).value_or(0));
    if (anteile.empty()) return;  // none means transparent
    const uint32_t neu = abgebildet(_farbe, geraetefarbe(anteile));
    // The result has three parts whatever the old count was: [0.5] turned to grey becomes 128 /
    // 255 three times.
    dict.setzen(schluessel, PdfWert::liste({(neu >> 16 & 255) / 255.0, (neu >> 8 & 255) / 255.0, (neu & 255) / 255.0}));
  }

  uint32_t geraetefarbe(const std::vector<double>& anteile) {
    return _rechner.rgb({{geraeteraum(anteile.size()), anteile}})[0];
  }

  // Of `0 g /Helv 12 Tf` only the `0 g` is replaced; font and size stay as they are.
  std::string textfarben(const std::string& da) {
    std::vector<InhaltErsatz> ersatz;
    PdfParser parser(da);
    for (PdfBefehl b; parser.befehl(b);)
      if (b.name == "g" || b.name == "rg" || b.name == "k")
        ersatz.push_back({{b.von, b.bis}, farbwert(geraetefarbe(zahlen(b)), false)});
    return ersetzt(da, std::move(ersatz));
  }

  // Black is the colour of everything that says none.
  std::string anfangsfarben() const {
    // Nothing is needed when black stays black, as it does in grey.
    return _farbe(0, 0, 0) == 0 ? "" : farbwert(0, false) + " " + farbwert(0, true) + "\n";
  }

  std::string farbwert(uint32_t rgb, bool strich) const {
    const uint32_t neu = abgebildet(_farbe, rgb);
    const auto kanal = [&](int stelle) { return inhaltZahl((neu >> stelle & 255) / 255.0) + " "; };
    // Equal channels need only one number: pure red in grey is 76 three times and is written as 76
    // / 255 with `g`.
    if ((neu >> 16 & 255) == (neu & 255) && (neu >> 8 & 255) == (neu & 255)) return kanal(0) + (strich ? "G" : "g");
    return kanal(16) + kanal(8) + kanal(0) + (strich ? "RG" : "rg");
  }

  // ---------------------------------------------------------------- contents

  std::string umgefaerbt(const Inhaltsstrom& e, std::vector<Eintrag>& neue) {
    // Each replacement names a range of the original `e.inhalt`, so the text is left alone until
    // all of them are collected.
    std::vector<InhaltErsatz> ersatz;
    for (const Malobjekt& o : e.objekte) {
      if (o.art == Malart::text && o.schrift->typ3) glyphen(*o.schrift);
      if (o.art == Malart::bild) bild(e, o, neue, ersatz);
      if (o.art == Malart::verlauf) verlaufErsetzen(o, neue, ersatz);
      // A form inherits the colours in force where it is drawn, so unlike an appearance it gets no
      // start colours.
      if (o.art == Malart::formular && erstmals(o.objekt)) strom(o.objekt.verweis(), *o.kinder);
    }
    farbenErsetzen(e, neue, ersatz);
    for (const InhaltOrt& ort : e.wiederholt) ersatz.push_back({ort, ""});
    return ersetzt(e.inhalt, std::move(ersatz));
  }

  void farbenErsetzen(const Inhaltsstrom& e, std::vector<Eintrag>& neue, std::vector<InhaltErsatz>& ersatz) {
    // For `/Pattern cs /P1 scn` both operators go in here, so that the loop below does not turn
    // them into plain colours. A negative `raumBefehl` does no harm, as no index equals it.
    std::set<int> muster;  // operators that choose a pattern, and the colour space for it
    for (size_t i = 0; i < e.farben.size(); ++i) {
      const PdfBefehl& b = e.farben[i].befehl;
      if (b.werte.empty() || !b.werte.back().istName() || (b.name != "scn" && b.name != "SCN")) continue;
      muster.insert({int(i), e.farben[i].raumBefehl});
      musterFaerben(e, e.farben[i], neue, ersatz);
    }
    std::vector<const PdfBefehl*> befehle;
    std::vector<Farbrechner::Frage> fragen;
    // An operator that carries no number, such as `cs`, asks for the starting colour of its space
    // and is replaced by that.
    for (size_t i = 0; i < e.farben.size(); ++i) {
      const PdfWert raum = farbraum(e, e.farben[i]);
      // A /None separation paints nothing; given a plain colour it would become visible.
      if (muster.contains(int(i)) || _roh.aufloesen(raum[1]).istName("/None")) continue;
      befehle.push_back(&e.farben[i].befehl);
      fragen.push_back({raum, zahlen(e.farben[i].befehl)});
    }
    // One call for all, so that PDFium has to open no more than one probe page.
    const std::vector<uint32_t> rgb = _rechner.rgb(fragen);
    for (size_t i = 0; i < rgb.size(); ++i)
      ersatz.push_back({{befehle[i]->von, befehle[i]->bis}, farbwert(rgb[i], befehle[i]->name[0] < 'a')});
  }

  PdfWert farbraum(const Inhaltsstrom& e, const Farbbefehl& f) const {
    // Of the device; a form can have it from outside.
    if (f.raumBefehl < 0) return geraeteraum(zahlen(f.befehl).size());
    // A name that the resources lack is that of a space such as /DeviceRGB and stands for itself.
    const PdfWert raum = _roh.aufloesen(ressource(_roh, e, "/ColorSpace", f.raum));
    return raum.istNull() ? PdfWert::name(f.raum) : raum;
  }

  // False for what was converted before, and for what is no object of its own.
  bool erstmals(const PdfWert& verweis) { return verweis.verweis() != 0 && _fertig.insert(verweis.verweis()).second; }

  void strom(int nummer, const Inhaltsstrom& e, const std::string& davor = "") {
    std::vector<Eintrag> neue;
    const std::string inhalt = davor + umgefaerbt(e, neue);
    PdfWert dict = _roh.objekt(nummer).stromDict();
    // The data is packed anew below, so details of the old packing must not remain.
    for (const char* k : {"/DecodeParms", "/Length"}) dict.entfernen(k);
    dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
    if (!neue.empty()) {
      PdfWert ressourcen = e.ressourcen.istNull() ? PdfWert::dict() : e.ressourcen;
      for (Eintrag& n : neue) {
        // A category of its own hides the one of the page. When the stream had none, the page's is
        // copied first, so names it used from there are still found.
        PdfWert liste = _roh.dict((ressourcen.hat(n.art) ? ressourcen : e.seitenressourcen)[n.art]);
        liste.setzen(n.name, n.wert.istStrom() ? PdfWert::verweis(_roh.neu(std::move(n.wert))) : std::move(n.wert));
        ressourcen.setzen(n.art, std::move(liste));
      }
      dict.setzen("/Resources", std::move(ressourcen));
    }
    _stroeme[nummer] = PdfWert::strom(std::move(dict), Bytes(flateSchreiben(inhalt, 4)));
  }

  void glyphen(const InhaltSchrift& schrift) {
    for (const auto& [name, verweis] : _roh.dict(schrift.dict["/CharProcs"]).eintraege())
      if (erstmals(verweis))
        strom(verweis.verweis(), *strominhaltLesen(_roh, verweis, schrift.dict["/Resources"], _schriften));
  }

  // ---------------------------------------------------------------- pictures, patterns, shadings

  void bild(const Inhaltsstrom& e, const Malobjekt& o, std::vector<Eintrag>& neue, std::vector<InhaltErsatz>& ersatz) {
    if (!_mitBildern) return;
    if (o.objekt.verweis() != 0) return _bilder.dazu(o.objekt.verweis());
    if (!o.objekt.istNull()) return;
    // An inline picture becomes an object of its own, and the whole command gives way to something
    // like `/Umgefaerbt1 Do`.
    const PdfWert alt = ausInlinebild(_roh, e, o.befehl);
    PdfWert umgewandelt = _bilder.umgewandelt(alt);
    if (umgewandelt == alt) return;
    ersatz.push_back({{o.befehl.von, o.befehl.bis}, dazu(neue, "/XObject", std::move(umgewandelt)) + " Do"});
  }

  std::string dazu(std::vector<Eintrag>& neue, const char* art, PdfWert wert) {
    // The counter runs on through all pages and streams, so no two new entries share a name.
    std::string name = "/Umgefaerbt" + std::to_string(++_namen);
    neue.push_back({art, name, std::move(wert)});
    return name;
  }

  void verlaufErsetzen(const Malobjekt& o, std::vector<Eintrag>& neue, std::vector<InhaltErsatz>& ersatz) {
    if (auto neu = verlauf(o.objekt))
      ersatz.push_back({{o.befehl.von, o.befehl.bis}, dazu(neue, "/Shading", std::move(*neu)) + " sh"});
  }

  // The new shading when it has no number of its own; those that have one change in their place.
  std::optional<PdfWert> verlauf(const PdfWert& verweis) {
    // Empty has three meanings for the caller: seen before, nothing to change, or changed under
    // its number. In each case the operator can stay.
    const int nummer = verweis.verweis();
    if (nummer != 0 && !erstmals(verweis)) return {};
    std::optional<PdfWert> neu = verlaufMitFarben(_roh, verweis, _farbe, _rechner);
    if (!neu || nummer == 0) return neu;
    _stroeme[nummer] = std::move(*neu);
    return {};
  }

  void musterFaerben(const Inhaltsstrom& e, const Farbbefehl& f, std::vector<Eintrag>& neue,
                     std::vector<InhaltErsatz>& ersatz) {
    const PdfBefehl& b = f.befehl;
    const PdfWert verweis = ressource(_roh, e, "/Pattern", b.werte.back().name());
    const PdfWert muster = _roh.aufloesen(verweis);
    // An uncoloured pattern gets its colour here.
    if (const std::vector<double> z = zahlen(b); !z.empty()) {
      // The space of such a pattern is a list like [/Pattern /DeviceCMYK]; its second part says
      // what the numbers mean.
      const uint32_t rgb = abgebildet(_farbe, _rechner.rgb({{farbraum(e, f)[1], z}})[0]);
      std::string text =
          dazu(neue, "/ColorSpace", PdfWert::aus("[/Pattern /DeviceRGB]")) + (b.name == "scn" ? " cs " : " CS ");
      for (const int stelle : {16, 8, 0}) text += inhaltZahl((rgb >> stelle & 255) / 255.0) + " ";
      ersatz.push_back({{b.von, b.bis}, text + pdfWertText(b.werte.back()) + " " + b.name});
    }
    if (muster.istStrom()) {
      // Only a coloured pattern gets start colours. One with /PaintType 2 takes its colour from
      // outside and must not set any.
      if (erstmals(verweis))
        strom(verweis.verweis(), *strominhaltLesen(_roh, verweis, e.ressourcen, _schriften),
              _roh.wert(muster, "/PaintType").ganz(1) == 1 ? anfangsfarben() : "");
      return;
    }
    if (muster.istNull() || (verweis.verweis() != 0 && !erstmals(verweis))) return;
    // A shading with a number is changed there and the pattern is left as it is; only one written
    // directly into the pattern requires a new copy of the pattern.
    auto neu = verlauf(muster["/Shading"]);
    if (!neu) return;
    PdfWert kopie = muster;
    kopie.setzen("/Shading", std::move(*neu));
    if (verweis.verweis() != 0)
      _stroeme[verweis.verweis()] = std::move(kopie);
    else
      ersatz.push_back({{b.von, b.bis}, dazu(neue, "/Pattern", std::move(kopie)) + " " + b.name});
  }

  InhaltLauf& _lauf;
  PdfRoh& _roh;
  const Farbabbildung _farbe;
  const bool _mitBildern, _grau;
  Bildumwandler _bilder;
  Farbrechner _rechner;
  InhaltSchriften _schriften{};
  std::set<int> _fertig{};            // objects that were seen
  std::map<int, PdfWert> _stroeme{};  // their new values
  std::vector<Seite> _seiten{};
  int _namen = 0;
};

}  // namespace

BilderErgebnis graustufen(InhaltLauf& lauf) {
  // Annotations need numbers of their own, as `erstmals` turns down those without.
  annotationenIndirekt(lauf.roh());
  // 0x010101 puts the grey into all three channels: 76, or 0x4C, becomes 0x4C4C4C.
  return Umfaerber(
             lauf, [](int r, int g, int b) { return uint32_t(grauwert(r, g, b)) * 0x010101U; }, true, true)
      .alle();
}

BilderErgebnis einfaerben(InhaltLauf& lauf, const Einfaerbung& farben) {
  annotationenIndirekt(lauf.roh());
  // With `false` for grey, only form fields change among the annotations.
  return Umfaerber(
             lauf, [farben](int r, int g, int b) { return farben.farbeFuer(r, g, b); }, farben.bilder, false)
      .alle();
}

}  // namespace ostrel
