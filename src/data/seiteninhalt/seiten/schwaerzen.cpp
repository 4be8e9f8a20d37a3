// Redaction: takes out of pages whatever lies under rectangles, and covers them. What cannot be cut safely turns the
// whole page into a picture.
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/pdf_roh/dokument/pdf_spuren.h"
#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "data/pdf_roh/inhalt/pfad_schnitt.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rechteck.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/schrift.h"
#include "data/seiteninhalt/farben/bild_ausschnitt.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/seiten/seitenbild.h"
#include "engine/arbeiter.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

using Flaechen = std::vector<PdfRechteck>;  // on the page: in a turned form they would not be upright

struct NichtSchneidbar {};

bool getroffen(const Flaechen& flaechen, const PdfRechteck& r) {
  return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return f.schneidet(r); });
}
// By all of them together.
bool verdeckt(const Flaechen& flaechen, const PdfRechteck& r) {
  Flaechen offen{r};
  for (const PdfRechteck& f : flaechen) {
    Flaechen rest;
    for (const PdfRechteck& o : offen) {
      if (!o.schneidet(f)) {
        rest.push_back(o);
        continue;
      }
      const double unten = std::max(o.unten, f.unten), oben = std::min(o.oben, f.oben);
      if (o.unten < f.unten) rest.push_back({o.links, o.unten, o.rechts, f.unten});
      if (o.oben > f.oben) rest.push_back({o.links, f.oben, o.rechts, o.oben});
      if (o.links < f.links) rest.push_back({o.links, unten, f.links, oben});
      if (o.rechts > f.rechts) rest.push_back({f.rechts, unten, o.rechts, oben});
    }
    offen = std::move(rest);
  }
  return offen.empty();
}

bool zeichenBetroffen(const Flaechen& flaechen, const PdfRechteck& r, bool teilung) {
  if (!teilung) return getroffen(flaechen, r);
  Flaechen bisZumSchnitt;
  for (const PdfRechteck& f : flaechen) bisZumSchnitt.push_back(f.erweitert(SCHNITTRAND));
  return verdeckt(bisZumSchnitt, r);
}

// ---------------------------------------------------------------- characters as PDFium sees them

struct Zeichen {
  PdfPunkt ort{};  // on the page
  bool getroffen = false;
};
using Zeichensicht = std::unordered_map<FPDF_PAGEOBJECT, std::vector<Zeichen>>;

// An area around a word grazes its neighbours: the comma behind it, the tail of a letter in the line above. One that
// lies within the box of a letter is meant for it, however thin it is: some fonts have boxes of many lines.
bool gestreift(double a, double b, double von, double bis) {
  constexpr double rand = 0.2;  // of the letter
  return std::min(b, bis) - std::max(a, von) < rand * std::min(b - a, bis - von);
}
bool nurGestreift(const PdfRechteck& flaeche, const PdfRechteck& tinte) {
  return gestreift(flaeche.links, flaeche.rechts, tinte.links, tinte.rechts) ||
         gestreift(flaeche.unten, flaeche.oben, tinte.unten, tinte.oben);
}

// The last letter in a narrow cell goes on below the next one, unseen: there nobody means it.
PdfRechteck gesehen(const PdfRechteck& tinte, FPDF_PAGEOBJECT objekt) {
  const PdfRechteck teil = gemeinsam(tinte, rahmenVon(objekt));
  return teil.leer() ? tinte : teil;
}

// Tails hang into the next line: where an area leaves the "e", the "g" stays, too.
PdfRechteck ohneUnterlaenge(FPDF_TEXTPAGE text, int i, PdfRechteck tinte) {
  double x = 0, y = 0;
  if (FPDFText_GetCharOrigin(text, i, &x, &y) && y < tinte.mitte().y) tinte.unten = std::max(tinte.unten, y);
  return tinte;
}

// Unseen text lies roughly where a scan shows it: along the line any touch counts. Above and below, where the next
// lines lie askew, an area means the letters between whose baseline and height it reaches: their boxes are as high as
// the line.
bool gelesenesGetroffen(FPDF_TEXTPAGE text, int i, const PdfRechteck& raum, const Flaechen& flaechen) {
  constexpr double VERSALIEN = 0.75;  // of the room above the baseline
  FS_MATRIX m{};
  PdfPunkt ort;
  if (!FPDFText_GetMatrix(text, i, &m) || !FPDFText_GetCharOrigin(text, i, &ort.x, &ort.y)) return true;
  const bool quer = std::fabs(m.b) > std::fabs(m.a);
  const PdfPunkt hoch = quer ? PdfPunkt{m.b > 0 ? -1.0 : 1.0, 0} : PdfPunkt{0, m.a < 0 ? -1.0 : 1.0};
  const auto hoehen = [&](const PdfRechteck& r) {
    return std::minmax({skalar({r.links, r.unten}, hoch), skalar({r.rechts, r.oben}, hoch)});
  };
  const double linie = skalar(ort, hoch), oben = linie + VERSALIEN * (hoehen(raum).second - linie);
  return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) {
    const auto [a, b] = hoehen(f);
    return f.schneidet(raum) && (oben <= linie || !gestreift(a, b, linie, oben));
  });
}

// What counts is the ink: the room above and below it reaches into the next lines. Blanks have no ink: there the room
// counts. A character without any box is hit.
bool tinteGetroffen(FPDF_TEXTPAGE text, int i, const Flaechen& flaechen, bool teilung) {
  double links = 0, rechts = 0, unten = 0, oben = 0;
  const bool mitTinte =
      FPDFText_GetCharBox(text, i, &links, &rechts, &unten, &oben) && links != rechts && unten != oben;
  FS_RECTF raum;
  const bool mitRaum = FPDFText_GetLooseCharBox(text, i, &raum);
  if (mitTinte && mitRaum && !teilung &&
      FPDFTextObj_GetTextRenderMode(FPDFText_GetTextObject(text, i)) == FPDF_TEXTRENDERMODE_INVISIBLE)
    return gelesenesGetroffen(text, i, pdfRechteck(raum), flaechen);
  auto tinte = PdfRechteck::ausPunkten(PdfPunkt{links, unten}, PdfPunkt{rechts, oben});
  if (mitTinte && getroffen(flaechen, tinte)) tinte = gesehen(tinte, FPDFText_GetTextObject(text, i));
  const auto trifft = [&, zeile = ohneUnterlaenge(text, i, tinte)](const PdfRechteck& f) {
    return !nurGestreift(f, zeile);
  };
  if (mitTinte && (teilung ? zeichenBetroffen(flaechen, tinte, true) : std::ranges::any_of(flaechen, trifft)))
    return true;
  if (mitTinte) return false;
  if (!mitRaum) return !teilung;
  return zeichenBetroffen(flaechen, pdfRechteck(raum), teilung);
}

// An area around the next line may reach a mark alone: "612,80" must not become "612 80".
bool zeichenGetroffen(FPDF_TEXTPAGE text, int i, const Flaechen& flaechen, bool teilung) {
  const auto bleibt = [&](int nachbar) {
    return u_isalnum(UChar32(FPDFText_GetUnicode(text, nachbar))) && !tinteGetroffen(text, nachbar, flaechen, false);
  };
  if (!tinteGetroffen(text, i, flaechen, teilung)) return false;
  return teilung || !u_ispunct(UChar32(FPDFText_GetUnicode(text, i))) || i == 0 || !bleibt(i - 1) || !bleibt(i + 1);
}

Zeichensicht zeichensicht(FPDF_PAGE seite, const Flaechen& flaechen, bool teilung) {
  Zeichensicht aus;
  const TextseitenGriff text(FPDFText_LoadPage(seite));
  if (!text) throw NichtSchneidbar();
  for (int i = 0, n = FPDFText_CountChars(text.get()); i < n; ++i) {
    const FPDF_PAGEOBJECT objekt = FPDFText_GetTextObject(text.get(), i);
    if (!objekt || FPDFText_IsGenerated(text.get(), i) == 1) continue;
    Zeichen z;
    FPDFText_GetCharOrigin(text.get(), i, &z.ort.x, &z.ort.y);
    z.getroffen = zeichenGetroffen(text.get(), i, flaechen, teilung);
    aus[objekt].push_back(z);
  }
  return aus;
}

// ---------------------------------------------------------------- content

// One content: a page's, or that of a form on it.
struct Blick {
  const Inhaltsstrom& strom;
  std::function<FPDF_PAGEOBJECT(int)> objekt;
  PdfMatrix zurSeite;
  PdfWert& ressourcen;  // for new names; the content's own
  Ausschnitte ausschnitte;
};

class Entferner {
 public:
  Entferner(PdfRoh& roh, const PdfRechteck& blatt, const Flaechen& flaechen, const Zeichensicht& sicht, bool teilung,
            Bildgeduld& geduld)
      : _roh(roh), _blatt(blatt), _flaechen(flaechen), _sicht(sicht), _teilung(teilung), _geduld(geduld) {}

  std::vector<InhaltErsatz> entfernen(Blick& b) {
    std::vector<InhaltErsatz> ersatz;
    std::set<int> marken, masken;       // masks of what went: indices into the chain of states
    std::set<int> verwaist, gebraucht;  // colours of what went, and of what stays
    std::vector<int> geblieben;
    Textschnitt schnitt;
    for (int i = 0; i < int(b.strom.objekte.size()); ++i) {
      const Malobjekt& o = b.strom.objekte[size_t(i)];
      const size_t vorher = ersatz.size();
      _geleert = _ganz = false;
      _maske = -1;
      if (schnitt.verbirgt(o))
        ostrel::entfernen(o, ersatz);
      else
        objekt(b, o, b.objekt(i), ersatz);
      schnitt.nach(o, _geleert);
      if (_maske >= 0)
        masken.insert(_maske);
      else
        geblieben.push_back(o.glied);
      for (const int farbe : farben(o)) (_ganz ? verwaist : gebraucht).insert(farbe);
      if (ersatz.size() > vorher) marken.insert(o.textmarken.begin(), o.textmarken.end());
    }
    for (const Malobjekt& o : b.strom.schnitte)  // shapes that clip can spell a text
      if (getroffen(_flaechen, b.zurSeite.rahmen(o.grenzen)) && !istRechteck(o)) pfad(b, o, ersatz);
    for (const int m : marken) ersatz.push_back(ohneEigenenText(_roh, b.strom, b.strom.textmarken[size_t(m)]));
    unbenutzteMasken(b.strom, std::move(masken), geblieben, ersatz);
    std::erase_if(verwaist, [&](int farbe) { return gebraucht.contains(farbe) || !istMuster(b.strom, farbe); });
    unbenutzteMuster(b.strom, verwaist, ersatz);
    return ersatz;
  }

  const std::set<std::string>& gemalteBuchstaben() const { return _gemalte; }

 private:
  // A mask stays in the file as long as the content names it.
  static void unbenutzteMasken(const Inhaltsstrom& strom, std::set<int> masken, const std::vector<int>& geblieben,
                               std::vector<InhaltErsatz>& ersatz) {
    for (size_t k = 0; k < geblieben.size() && !masken.empty(); ++k)
      for (int i = geblieben[k]; i >= 0; i = strom.kette[size_t(i)].davor) masken.erase(i);
    for (const int m : masken)
      for (const InhaltOrt& ort : strom.kette[size_t(m)].orte) ersatz.push_back({ort, ""});
  }

  // So does a pattern, which may be a whole picture or text.
  static void unbenutzteMuster(const Inhaltsstrom& strom, const std::set<int>& farben,
                               std::vector<InhaltErsatz>& ersatz) {
    if (farben.empty()) return;
    for (const int farbe : farben) {
      const PdfBefehl& b = strom.farben[size_t(farbe)].befehl;
      ersatz.push_back({{b.von, b.bis}, ""});
    }
    for (const InhaltOrt& ort : strom.wiederholt) ersatz.push_back({ort, ""});
  }

  // Those it paints with; a form hands them on to its content.
  static std::vector<int> farben(const Malobjekt& o) {
    std::vector<int> aus;
    if (o.art != Malart::pfad || o.fuellung) aus.push_back(o.farbeFuellung);
    if (o.art != Malart::pfad || o.strich) aus.push_back(o.farbeStrich);
    return aus;
  }

  // Letters that clip what follows. Without any of them nothing would be clipped, and it would cover the page.
  struct Textschnitt {
    bool offen = false, leer = false;
    int tiefe = 0;

    bool verbirgt(const Malobjekt& o) const { return leer && o.textclip && !o.beschneidet && o.tiefe >= tiefe; }
    void nach(const Malobjekt& o, bool geleert) {
      const bool schneidet = o.art == Malart::text && o.beschneidet;
      if (schneidet) {
        leer = geleert && (leer || !offen);
        tiefe = o.tiefe;
      } else {
        leer = verbirgt(o);
      }
      offen = schneidet;
    }
  };

  void objekt(Blick& b, const Malobjekt& o, FPDF_PAGEOBJECT p, std::vector<InhaltErsatz>& ersatz) {
    const PdfRechteck ort = b.zurSeite.rahmen(umriss(o, p));
    if (!getroffen(_flaechen, ort)) {
      if (o.art == Malart::formular) formular(b, o, p, ersatz);  // what it cuts off can still be read in the file
      if (const auto glyphen = sichtbare(b, o))
        ersatz.push_back({{o.befehl.von, o.befehl.bis}, nurGlyphen(o, *glyphen)});
      return;
    }
    if (const int maske = weicheMaske(b.strom, o); maske >= 0 || (hatMuster(b.strom, o) && !istTapete(b, o))) {
      // Masks and patterns stay in the file as long as the content names them: they may spell what was redacted.
      if (!_teilung || !verdeckt(_flaechen, ort)) throw NichtSchneidbar();
      _geleert = o.art == Malart::text;
      _ganz = true;
      _maske = maske;
      return ostrel::entfernen(o, ersatz);
    }
    switch (o.art) {
      case Malart::text:
        return text(b, o, p, ersatz);
      case Malart::pfad:
        return pfad(b, o, ersatz);
      case Malart::verlauf:
        if (verdeckt(_flaechen, ort)) ersatz.push_back({{o.befehl.von, o.befehl.bis}, ""});
        return;
      case Malart::bild:
        return bild(b, o, ersatz);
      case Malart::formular:
        return formular(b, o, p, ersatz);
    }
  }

  // A cell that is cut off is blackened as one sees it, and means the rest, too.
  std::optional<std::vector<bool>> sichtbare(const Blick& b, const Malobjekt& o) const {
    return _teilung ? std::nullopt : b.ausschnitte.sichtbareGlyphen(o);
  }

  // Everything that the object may paint, in the coordinates of its content.
  static PdfRechteck umriss(const Malobjekt& o, FPDF_PAGEOBJECT p) {
    const PdfRechteck r = o.grenzen.erweitert(halbeStrichbreite(o));
    float links = 0, unten = 0, rechts = 0, oben = 0;
    if (o.art != Malart::text || !FPDFPageObj_GetBounds(p, &links, &unten, &rechts, &oben)) return r;
    const auto tinte = PdfRechteck::ausPunkten(PdfPunkt{links, unten}, PdfPunkt{rechts, oben});
    const bool sicher =
        tinte.flaeche() > 0 && !o.schrift->typ3 && FPDFTextObj_GetTextRenderMode(p) != FPDF_TEXTRENDERMODE_INVISIBLE;
    return sicher ? tinte : r.vereint(tinte);
  }

  // A soft mask is drawn by a group that no list of objects shows. Answers the state that set it; -1: none.
  int weicheMaske(const Inhaltsstrom& strom, const Malobjekt& o) const {
    for (int i = o.glied; i >= 0; i = strom.kette[size_t(i)].davor) {
      const std::string& klasse = strom.kette[size_t(i)].klasse;
      if (!klasse.starts_with("gs ")) continue;
      const PdfWert maske = _roh.wert(_roh.dict(ressource(_roh, strom, "/ExtGState", klasse.substr(3))), "/SMask");
      if (!maske.istNull()) return maske.istDict() ? i : -1;
    }
    return -1;
  }

  // Neither does any list show what a pattern is made of, or how far a glyph of a Type 3 font reaches over a cut.
  bool hatMuster(const Inhaltsstrom& strom, const Malobjekt& o) const {
    if (_teilung && o.art == Malart::text && o.schrift->typ3) return true;
    return (o.art == Malart::pfad || o.art == Malart::text) &&
           std::ranges::any_of(farben(o), [&](int farbe) { return istMuster(strom, farbe); });
  }
  bool istMuster(const Inhaltsstrom& strom, int farbe) const { return muster(strom, farbe).istStrom(); }
  PdfWert muster(const Inhaltsstrom& strom, int farbe) const {
    if (farbe < 0) return {};
    const PdfBefehl& b = strom.farben[size_t(farbe)].befehl;
    if (b.werte.empty() || !b.werte.back().istName() || (b.name != "scn" && b.name != "SCN")) return {};
    return _roh.aufloesen(ressource(_roh, strom, "/Pattern", b.werte.back().name()));
  }

  // As behind the bubbles of a chat: what lies below the areas can be seen again beside them, and hides nothing.
  bool istTapete(const Blick& b, const Malobjekt& o) const {
    constexpr int WEIT = 20;  // tiles
    if (_teilung || o.art != Malart::pfad || o.strich || !istRechteck(o)) return false;
    const PdfWert kachel = muster(b.strom, o.farbeFuellung), m = _roh.array(kachel["/Matrix"]);
    const auto zahl = [&](const PdfWert& w, double sonst) { return _roh.zahl(w).value_or(sonst); };
    const PdfMatrix lage =
        PdfMatrix{zahl(m[0], 1), zahl(m[1], 0), zahl(m[2], 0), zahl(m[3], 1), zahl(m[4], 0), zahl(m[5], 0)}.dann(
            b.zurSeite);
    const PdfRechteck gemalt = o.rahmen ? gemeinsam(o.grenzen, *o.rahmen) : o.grenzen,
                      ganz = gemeinsam(b.zurSeite.rahmen(gemalt), _blatt).erweitert(0.01);
    const PdfPunkt hier = lage.punkt({0, 0}), rechts = lage.punkt({zahl(kachel["/XStep"], 0), 0}),
                   oben = lage.punkt({0, zahl(kachel["/YStep"], 0)});
    return std::ranges::all_of(_flaechen, [&](const PdfRechteck& f) {
      const PdfRechteck teil = gemeinsam(f, ganz);
      if (teil.leer()) return true;
      for (const PdfPunkt& naechste : {rechts, oben})
        for (int n = -WEIT; n <= WEIT; ++n) {
          const PdfRechteck dort = teil.verschoben(n * (naechste.x - hier.x), n * (naechste.y - hier.y));
          if (!getroffen(_flaechen, dort) && verdeckt({ganz}, dort)) return true;
        }
      return false;
    });
  }

  void pfad(const Blick& b, Malobjekt o, std::vector<InhaltErsatz>& ersatz) const {
    o.matrix = o.matrix.dann(b.zurSeite);
    for (const InhaltOrt& ort : o.bau) ersatz.push_back({ort, ""});
    ersatz.push_back({{o.befehl.von, o.befehl.bis}, pfadOhne(b.strom, o, _flaechen)});
  }

  // What PDFium sees of the glyphs, by their place along the line (`ort.x`): it lists them in reading order, and the
  // letters of a ligature one by one. Where marked content has a text of its own, it lists that instead.
  std::vector<Zeichen> entlang(const Blick& b, const Malobjekt& o, FPDF_PAGEOBJECT p) const {
    const auto gesehen = o.textmarken.empty() ? _sicht.find(p) : _sicht.end();
    const auto zurueck = o.zeile.dann(b.zurSeite).umkehrung();
    std::vector<Zeichen> aus;
    if (gesehen == _sicht.end() || !zurueck) return aus;
    for (const Zeichen& z : gesehen->second) {
      const PdfPunkt hier = zurueck->punkt(z.ort);
      aus.push_back({{o.schrift->senkrecht ? -hier.y : hier.x, 0}, z.getroffen});
    }
    std::ranges::sort(aus, {}, [](const Zeichen& z) { return z.ort.x; });
    if (aus.size() <= o.glyphen.size()) return aus;
    std::vector<Zeichen> jeGlyphe;
    for (const Zeichen& z : aus) {
      if (jeGlyphe.empty() || z.ort.x - jeGlyphe.back().ort.x > 1e-3)
        jeGlyphe.push_back(z);
      else
        jeGlyphe.back().getroffen = jeGlyphe.back().getroffen || z.getroffen;
    }
    return jeGlyphe;
  }

  void text(const Blick& b, const Malobjekt& o, FPDF_PAGEOBJECT p, std::vector<InhaltErsatz>& ersatz) {
    const std::vector<Zeichen> sicht = entlang(b, o, p);
    const auto getroffenBei = [&](const Glyphe& g) {
      const double x = o.schrift->senkrecht ? -g.x : g.x, nah = 0.05 * std::fabs(o.grad);
      auto z = std::ranges::lower_bound(sicht, x - nah, {}, [](const Zeichen& s) { return s.ort.x; });
      if (z == sicht.end() || z->ort.x > x + nah) {  // PDFium does not know it
        const PdfRechteck kasten = o.zeile.dann(b.zurSeite).rahmen(glyphenkasten(*o.schrift, o.grad, g));
        if (_teilung) return zeichenBetroffen(_flaechen, kasten, true);
        // The room of its font reaches into the lines around it, and areas end where the next letter begins.
        return std::ranges::any_of(_flaechen, [&](const PdfRechteck& f) { return !nurGestreift(f, kasten); });
      }
      for (; z != sicht.end() && z->ort.x <= x + nah; ++z)
        if (z->getroffen) return true;
      return false;
    };
    // Without sure widths, only PDFium's view can tell where the glyphs are.
    const bool ganz = !o.schrift->codesSicher || (!o.schrift->breitenSicher && sicht.size() != o.glyphen.size());
    std::vector<bool> behalten(o.glyphen.size(), !ganz);
    for (size_t i = 0; i < o.glyphen.size() && !ganz; ++i)
      behalten[i] = !(o.schrift->breitenSicher ? getroffenBei(o.glyphen[i]) : sicht[i].getroffen);
    if (const auto glyphen = sichtbare(b, o))
      for (size_t i = 0; i < behalten.size(); ++i) behalten[i] = behalten[i] && (*glyphen)[i];
    if (std::ranges::find(behalten, false) == behalten.end()) return;
    if (!_teilung) mitVerdecktenNachbarn(b, o, behalten);
    if (o.schrift->typ3) buchstabenMerken(o, behalten);
    const Malobjekt gemessen = o.schrift->breitenSicher || ganz ? o : mitOrten(o, sicht);
    const bool nichts = std::ranges::find(behalten, true) == behalten.end();
    _geleert = nichts;
    ersatz.push_back({{o.befehl.von, o.befehl.bis}, nichts ? ohneMalen(gemessen) : nurGlyphen(gemessen, behalten)});
  }

  // No area reaches the last letter of a name that its cell cuts off: it goes with the one beside it.
  static void mitVerdecktenNachbarn(const Blick& b, const Malobjekt& o, std::vector<bool>& behalten) {
    const auto sichtbar = b.ausschnitte.sichtbareGlyphen(o, true);
    if (!sichtbar) return;
    for (size_t i = 1; i < behalten.size(); ++i)
      if (!(*sichtbar)[i] && !behalten[i - 1]) behalten[i] = false;
    for (size_t i = behalten.size() - 1; i > 0; --i)
      if (!(*sichtbar)[i - 1] && !behalten[i]) behalten[i - 1] = false;
  }

  // The glyphs of a Type 3 font are pictures, as browsers and insurers write letters: they go where nothing else shows
  // them, if their font can be changed.
  void buchstabenMerken(const Malobjekt& o, const std::vector<bool>& behalten) {
    const auto aenderbar = [&](int n) { return _roh.objekt(n) == o.schrift->dict; };
    if (_geprueft.insert(o.schrift).second && std::ranges::none_of(_roh.mitSchluessel("/CharProcs"), aenderbar))
      throw NichtSchneidbar();
    for (size_t i = 0; i < o.glyphen.size(); ++i)
      if (!behalten[i]) _gemalte.insert(o.glyphen[i].code);
  }

  // For fonts without widths in the file: the distances that PDFium keeps between the glyphs.
  static Malobjekt mitOrten(Malobjekt o, const std::vector<Zeichen>& sicht) {
    if (o.grad == 0) return o;
    for (size_t i = 0; i + 1 < o.glyphen.size(); ++i)
      o.glyphen[i].weiter = -(sicht[i + 1].ort.x - sicht[i].ort.x) * 1000 / o.grad - o.glyphen[i + 1].luecke;
    return o;
  }

  void bild(Blick& b, const Malobjekt& o, std::vector<InhaltErsatz>& ersatz) {
    const PdfWert alt = o.objekt.istNull() ? ausInlinebild(_roh, b.strom, o.befehl) : o.objekt;
    const PdfMatrix matrix = o.matrix.dann(b.zurSeite);
    if (verdeckt(_flaechen, b.zurSeite.rahmen(o.grenzen))) return ersatz.push_back({{o.befehl.von, o.befehl.bis}, ""});
    const auto schon =
        std::ranges::find_if(_bilder, [&](const Schnittbild& s) { return s.alt == alt && s.matrix == matrix; });
    PdfWert neu = schon != _bilder.end() ? schon->neu : bildOhne(_roh, alt, matrix, _flaechen, _geduld);
    if (schon == _bilder.end() && alt.istVerweis()) _bilder.push_back({alt, matrix, neu});
    if (neu == alt) return;
    ersatz.push_back({{o.befehl.von, o.befehl.bis},
                      neu.istNull() ? "" : ressourceDazu(_roh, b.ressourcen, "/XObject", std::move(neu)) + " Do"});
  }

  // A form may be painted in many places: this one gets a copy of its own.
  void formular(Blick& b, const Malobjekt& o, FPDF_PAGEOBJECT p, std::vector<InhaltErsatz>& ersatz) {
    const InhaltOrt ort{o.befehl.von, o.befehl.bis};
    if (!o.matrix.umkehrung()) return;  // squeezed to a line: it shows nothing
    PdfWert ressourcen = o.kinder->ressourcen;
    if (ressourcen.istNull()) ressourcen = PdfWert::dict();
    Blick kind{*o.kinder, [p](int i) { return FPDFFormObj_GetObject(p, static_cast<unsigned long>(i)); },
               o.matrix.dann(b.zurSeite), ressourcen, b.ausschnitte.in(o)};
    std::vector<InhaltErsatz> innen = entfernen(kind);
    if (innen.empty()) return;
    PdfWert dict = _roh.aufloesen(o.objekt).stromDict();
    for (const char* k : {"/Filter", "/DecodeParms", "/Length", "/PieceInfo", "/Metadata", "/StructParents"})
      dict.entfernen(k);
    dict.setzen("/Resources", std::move(ressourcen));
    const int neu = _roh.neu(PdfWert::strom(std::move(dict), Bytes(ersetzt(o.kinder->inhalt, std::move(innen)))));
    ersatz.push_back({ort, ressourceDazu(_roh, b.ressourcen, "/XObject", PdfWert::verweis(neu)) + " Do"});
  }

  struct Schnittbild {  // some pages show a picture many times in one place
    PdfWert alt{};
    PdfMatrix matrix{};
    PdfWert neu{};
  };

  PdfRoh& _roh;
  const PdfRechteck _blatt;  // what is to be seen of the page
  const Flaechen& _flaechen;
  const Zeichensicht& _sicht;
  const bool _teilung;
  Bildgeduld& _geduld;
  std::set<std::string> _gemalte{};  // codes of letters that were pictures
  bool _geleert = false;             // the last object was a text of which nothing is left
  bool _ganz = false;                // the last object went as a whole, with its pattern
  int _maske = -1;                   // the mask of the last object, when that went as a whole
  std::vector<Schnittbild> _bilder{};
  std::set<std::shared_ptr<const InhaltSchrift>> _geprueft{};  // fonts of such letters that can be changed
};

// ---------------------------------------------------------------- pages

// Annotations over the rectangles go, with their windows and answers. `bleiben`: where fields lie that do not.
void annotationenEntfernen(PdfRoh& roh, PdfWert& seite, const Flaechen& flaechen, const Flaechen& bleiben,
                           bool teilung) {
  std::vector<PdfWert> liste = roh.array(seite["/Annots"]).liste();
  const size_t anzahl = liste.size();
  std::set<int> weg;
  const auto gehoertZuEntfernter = [&](const PdfWert& a) {
    return weg.contains(a["/IRT"].verweis()) || weg.contains(a["/Parent"].verweis());
  };
  for (size_t vorher = anzahl + 1; liste.size() < vorher;) {
    vorher = liste.size();
    std::erase_if(liste, [&](const PdfWert& verweis) {
      const PdfWert a = roh.dict(verweis), r = roh.array(a["/Rect"]);
      const auto z = [&](int i) { return roh.zahl(r[i]).value_or(0); };
      const auto rechteck = PdfRechteck::ausPunkten(PdfPunkt{z(0), z(1)}, PdfPunkt{z(2), z(3)});
      const bool bleibt = a["/Subtype"].istName("/Widget") && std::ranges::any_of(bleiben, [&](const PdfRechteck& f) {
                            return f.ungefaehr(rechteck, 0.1);
                          });
      const bool hier =
          teilung ? verdeckt(flaechen, rechteck) : r.size() != 4 || (!bleibt && getroffen(flaechen, rechteck));
      if (!hier && !gehoertZuEntfernter(a)) return false;
      if (verweis.istVerweis()) weg.insert(verweis.verweis());
      return true;
    });
  }
  if (liste.size() < anzahl) seite.setzen("/Annots", PdfWert::liste(std::move(liste)));
}

// `erlaubt`: characters that may stand there, as blanks always may.
bool zeichenUebrig(FPDF_PAGE seite, const Flaechen& flaechen, bool teilung, std::u32string erlaubt = {}) {
  erlaubt += U" \u00A0";
  Flaechen enger;  // what merely touches the edge after rounding does not count
  for (const PdfRechteck& f : flaechen) enger.push_back(f.erweitert(-0.3));
  const TextseitenGriff text(FPDFText_LoadPage(seite));
  if (!text) return true;
  for (int i = 0, n = FPDFText_CountChars(text.get()); i < n; ++i)
    if (FPDFText_IsGenerated(text.get(), i) != 1 && zeichenGetroffen(text.get(), i, enger, teilung) &&
        erlaubt.find(char32_t(FPDFText_GetUnicode(text.get(), i))) == std::u32string::npos)
      return true;
  return false;
}

class Schwaerzung {
 public:
  Schwaerzung(InhaltLauf& lauf, const SchwaerzStil& stil, const Seitenbilder& bilder)
      : _lauf(lauf), _stil(stil), _bilder(bilder) {}

  std::set<int> ausfuehren(const std::map<int, std::vector<PdfRechteck>>& auftrag) {
    InhaltNutzung vorher(_lauf.roh());
    for (const auto& [index, rechtecke] : auftrag) {
      const Inhaltsseite s = _lauf.seite(index);
      if (!s.griff || s.nummer == 0)
        throw ZustandFehler(tr("Seite {0} ließ sich nicht lesen und darum nicht schwärzen", {_lauf.seitenname(index)}));
      Flaechen& flaechen = _flaechen[index];
      for (const PdfRechteck& r : rechtecke)
        flaechen.push_back(PdfRechteck::ausPunkten(PdfPunkt{r.links, r.unten}, PdfPunkt{r.rechts, r.oben})
                               .verschoben(s.ursprung.x, s.ursprung.y));
      vorher.seite(s.dict);
      if (_bilder.contains(index))  // the picture takes the place of all its letters
        jederGemalte(*s.strom, [&](const InhaltSchrift&, const std::string& code) { _gemalte.insert(code); });
      if (_bilder.contains(index) || !entfernen(s, flaechen)) alsBild(index);
      Flaechen felder;
      if (const auto hier = _stil.felder.find(index); hier != _stil.felder.end())
        for (const PdfRechteck& r : hier->second) felder.push_back(r.verschoben(s.ursprung.x, s.ursprung.y));
      seiteAufraeumen(s.nummer, flaechen, felder);
    }
    _lauf.abschliessen();
    pruefen();
    if (!_ohneBild.empty()) return _ohneBild;
    reste(vorher.objekte());
    for (const auto& [index, flaechen] : _flaechen) abdecken(index, flaechen);
    return {};
  }

 private:
  bool entfernen(const Inhaltsseite& s, const Flaechen& flaechen) {
    if (!s.unpassend.empty() || _lauf.zuVielText(*s.strom)) return false;
    PdfRoh& roh = _lauf.roh();
    const size_t marke = roh.marke();
    PdfWert ressourcen = s.strom->ressourcen;
    if (ressourcen.istNull()) ressourcen = PdfWert::dict();
    try {
      const Zeichensicht sicht = zeichensicht(s.griff.get(), flaechen, _stil.teilung);
      Blick blick{*s.strom, [&s](int i) { return s.objekt(i); }, {}, ressourcen, {roh, *s.strom}};
      Entferner entferner(roh, sichtbareBox(roh, s.dict), flaechen, sicht, _stil.teilung, _geduld);
      std::vector<InhaltErsatz> ersatz = entferner.entfernen(blick);
      _gemalte.insert(entferner.gemalteBuchstaben().begin(), entferner.gemalteBuchstaben().end());
      std::ranges::move(ohneAufbaumarken(s.strom->inhalt),
                        std::back_inserter(ersatz));  // they tell how long a text was
      if (!ersatz.empty()) seiteninhaltSetzen(roh, s.nummer, ersetzt(s.strom->inhalt, std::move(ersatz)), ressourcen);
    } catch (const NichtSchneidbar&) {
      roh.zurueck(marke);
      return false;
    }
    return true;
  }

  void alsBild(int index) {
    const auto bild = _bilder.find(index);
    if (bild == _bilder.end()) {
      _ohneBild.insert(index);
      return;
    }
    alsBildSetzen(_lauf, index, bild->second);
  }

  void seiteAufraeumen(int nummer, const Flaechen& flaechen, const Flaechen& felder) {
    PdfRoh& roh = _lauf.roh();
    begleitdatenTilgen(roh, nummer);
    PdfWert seite = roh.objekt(nummer);
    annotationenEntfernen(roh, seite, flaechen, felder, _stil.teilung);
    roh.setzen(nummer, std::move(seite));
  }

  // Reads what was written: a character that is still there means that something was not understood.
  void pruefen() {
    for (const auto& [index, flaechen] : _flaechen) {
      if (_ohneBild.contains(index)) continue;
      const Inhaltsseite s = _lauf.seite(index);
      if (s.griff && !zeichenUebrig(s.griff.get(), flaechen, _stil.teilung)) continue;
      if (_bilder.contains(index))
        throw ZustandFehler(tr("Das Schwärzen der Seite {0} ist misslungen", {_lauf.seitenname(index)}));
      _ohneBild.insert(index);
    }
  }

  // What nothing paints any more must not stay because some resource dictionary lists it.
  void reste(const std::set<int>& vorher) {
    PdfRoh& roh = _lauf.roh();
    InhaltNutzung jetzt(roh);
    for (const PdfSeite& s : roh.seiten()) jetzt.seite(s.dict);
    for (const int n : vorher)
      if (!jetzt.objekte().contains(n) && !roh.objekt(n).istNull()) roh.loeschen(n);
    if (!_gemalte.empty()) gemalteBuchstabenTilgen();
  }

  // Calls f(font, code) for each letter that is a picture.
  template <class F>
  static void jederGemalte(const Inhaltsstrom& strom, const F& f) {
    for (const Malobjekt& o : strom.objekte) {
      if (o.art == Malart::text && o.schrift->typ3)
        for (const Glyphe& g : o.glyphen) f(*o.schrift, g.code);
      if (o.kinder) jederGemalte(*o.kinder, f);
    }
  }

  // A font of pictures keeps those that no text shows any more: they may be parts of a signature.
  void gemalteBuchstabenTilgen() {
    PdfRoh& roh = _lauf.roh();
    InhaltSchriften schriften;
    std::map<const InhaltSchrift*, std::set<std::string>> gezeigt;
    for (const PdfSeite& s : roh.seiten())
      jederGemalte(*seiteninhaltLesen(roh, s.dict, schriften),
                   [&](const InhaltSchrift& schrift, const std::string& code) { gezeigt[&schrift].insert(code); });
    for (const auto& [nummer, schrift] : schriften.gelesen) {
      if (!schrift->typ3) continue;
      std::set<std::string> weg, bleiben;
      int64_t code = 0;
      for (const PdfWert& w : roh.array(roh.dict(schrift->dict["/Encoding"])["/Differences"]).liste()) {
        if (w.istZahl()) {
          code = w.ganz(0);
          continue;
        }
        const std::string hier(1, char(code++));
        (_gemalte.contains(hier) && !gezeigt[schrift.get()].contains(hier) ? weg : bleiben).insert(w.name());
      }
      PdfWert bilder = roh.dict(schrift->dict["/CharProcs"]);
      for (const std::string& name : weg)
        if (!bleiben.contains(name)) bilder.entfernen(name);
      roh.setzen(nummer, "/CharProcs", std::move(bilder));
    }
  }

  void abdecken(int index, const Flaechen& flaechen) {
    const Kanaele k = kanaele(_stil.farbe);
    const std::string text = getrimmt(_stil.text);
    std::string decke = "q ";
    const bool schonBedeckt = _stil.einzug > 0 && _bilder.contains(index);  // by more than a colour
    for (const unsigned kanal : {k.rot, k.gruen, k.blau}) decke += inhaltZahl(kanal / 255.0) + " ";
    decke += "rg ";
    for (const PdfRechteck& ganz : schonBedeckt ? Flaechen() : flaechen) {
      const PdfRechteck f = ganz.erweitert(-std::min(_stil.einzug, std::min(ganz.breite(), ganz.hoehe()) / 4));
      for (const double wert : {f.links, f.unten, f.breite(), f.hoehe()}) decke += inhaltZahl(wert) + " ";
      decke += "re f ";
    }
    _lauf.umbau(index).stuecke[InhaltLauf::ZUOBERST].push_back(decke + "Q\n");
    if (text.empty()) return;
    const bool hell = 0.299 * k.rot + 0.587 * k.gruen + 0.114 * k.blau >= 140;
    _lauf.auflegen(index, InhaltLauf::ZUOBERST, [&](FPDF_PAGE blatt) {
      Schrift schrift(_lauf.blaetter(), {}, zuUtf32(text));
      const auto gedreht = _stil.drehung.find(index);
      const int drehung = gedreht == _stil.drehung.end() ? 0 : gedreht->second;
      const auto inGroesserer = [&](const PdfRechteck& f) {  // both names of "Ott-Meier", and all of it
        return std::ranges::any_of(flaechen, [&](const PdfRechteck& g) {
          return g.enthaelt(f.mitte()) && g.breite() * g.hoehe() > f.breite() * f.hoehe();
        });
      };
      for (const PdfRechteck& f : flaechen)
        if (!inGroesserer(f)) beschriften(schrift, blatt, text, f, drehung, hell ? 0xFF000000 : 0xFFFFFFFF);
    });
  }

  static void beschriften(Schrift& schrift, FPDF_PAGE blatt, const std::string& text, const PdfRechteck& f, int drehung,
                          uint32_t farbe) {
    const TextFormat fett{.fett = true};
    const double breite = schrift.zeile(text, fett, 10).breite / 10;  // at size 1
    if (breite <= 0) return;
    const bool quer = drehung & 1;
    const double b = quer ? f.hoehe() : f.breite(), h = quer ? f.breite() : f.hoehe();
    const double groesse = std::min(0.7 * h, (b - 4) / breite);
    if (groesse < 3) return;
    Schrift::Zeile zeile = schrift.zeile(text, fett, groesse);
    fuellen(zeile.objekte, farbe);
    const PdfPunkt anfang = sichtPunkt(f.mitte(), drehung, -breite * groesse / 2, 0.36 * groesse);
    const auto [x, y] = sichtAchsen(drehung);
    transformieren(zeile.objekte, {float(x.x), float(x.y), float(-y.x), float(-y.y), float(anfang.x), float(anfang.y)});
    for (ObjektGriff& o : zeile.objekte) FPDFPage_InsertObject(blatt, o.release());
  }

  InhaltLauf& _lauf;
  const SchwaerzStil& _stil;
  const Seitenbilder& _bilder;
  Bildgeduld _geduld{};
  std::map<int, Flaechen> _flaechen{};
  std::set<int> _ohneBild{};
  std::set<std::string> _gemalte{};
};

}  // namespace

std::set<int> schwaerzen(InhaltLauf& lauf, const std::map<int, std::vector<PdfRechteck>>& flaechen,
                         const SchwaerzStil& stil, const Seitenbilder& bilder) {
  return Schwaerzung(lauf, stil, bilder).ausfuehren(flaechen);
}

Aufgabe<> schwaerzungPruefen(Bytes pdf, std::map<int, std::vector<PdfRechteck>> flaechen, SchwaerzStil stil,
                             std::vector<int> nummern) {
  co_await BackgroundWorker::compute([=] {
    const DokumentGriff dokument = dokumentOeffnen(pdf);
    for (const auto& [index, hier] : flaechen) {
      const SeitenGriff seite(FPDF_LoadPage(dokument.get(), index));
      Flaechen dort;
      const PdfPunkt ursprung = seite ? seitenUrsprung(seite.get()) : PdfPunkt();
      for (const PdfRechteck& r : hier) dort.push_back(r.verschoben(ursprung.x, ursprung.y));
      if (!seite || zeichenUebrig(seite.get(), dort, stil.teilung, zuUtf32(stil.text)))
        throw ZustandFehler(tr("Das Schwärzen der Seite {0} ist misslungen", {seitennummer(nummern, index)}));
    }
  });
}

}  // namespace ostrel
