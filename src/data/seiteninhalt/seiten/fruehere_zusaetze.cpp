/*
 * Compares the header texts already painted on a page with those about to be written, takes off
 * the ones that are replaced and looks for a free line for the others. Both einreihen and
 * zusaetzeAbheben let abloesbare read the page's text objects into FruehererZusatz entries, which
 * keep the objects' indexes in the content stream. Removal merely notes these indexes in the run's
 * rebuild of the page. Positions are measured along and across the line of the new text, so turned
 * text needs no case of its own.
 */
#include "data/seiteninhalt/seiten/fruehere_zusaetze.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "data/seiteninhalt/text/zeilensystem.h"
#include "engine/arbeiter.h"

namespace ostrel {

namespace {

constexpr int ZEILEN = 4;   // that headers can have at one place
constexpr int AUSSEN = -1;  // one more, towards the edge: where text fills the page down to its own number

// One that an earlier save has written. Where letters come from several fonts, it consists of as many objects.
struct FruehererZusatz {
  std::string text{};
  Textstuecke stuecke{};  // without their objects: the page may be closed
  uint32_t farbe = 0;
  bool beiwerk = false;  // marked as we mark them
  bool eigener = false;  // … and in a font that we have brought

  // From the beginning of a new one at this place, along its line and above it; nothing: it runs another way.
  std::optional<PdfPunkt> abstand(const PdfMatrix& ort) const {
    // `ort` must be a pure rotation with a shift, as zusatzzeile builds it: its direction is not
    // divided by its length here. The directions may differ by about 2.5 degrees.
    const PdfMatrix& m = stuecke.front().matrix;
    const PdfPunkt weg{m.e - ort.e, m.f - ort.f};
    if ((m.a * ort.a + m.b * ort.b) / std::hypot(m.a, m.b) <= 0.999) return {};
    return PdfPunkt{weg.x * ort.a + weg.y * ort.b, weg.y * ort.a - weg.x * ort.b};
  }

  bool liegtAn(const Zusatzzeile& neu, const PdfMatrix& ort) const {
    constexpr double UNGENAU = 0.5, SCHRIFTHOEHE = 0.7;
    const bool links = neu.lage == ZusatzLage::obenLinks || neu.lage == ZusatzLage::untenLinks;
    const bool rechts = neu.lage == ZusatzLage::obenRechts || neu.lage == ZusatzLage::untenRechts;
    // How much earlier a longer text begins. At the right edge, an old width of 60 against a new
    // one of 40 gives 20, so the old text has to begin 20 before the new one; centred 10, at the
    // left 0.
    const double laenger = (kasten(stuecke).breite() - neu.breite) * (links ? 0 : rechts ? 1 : 0.5);
    const auto weg = abstand(ort);
    return weg && std::fabs(weg->y) < UNGENAU + SCHRIFTHOEHE * std::fabs(stuecke.front().groesse - neu.groesse) &&
           std::fabs(weg->x + laenger) < UNGENAU + neu.groesse / 4;
  }

  bool verdeckt(const Zusatzzeile& neu) const {  // or reads together with it
    const auto weg = abstand(neu.ort());
    // With a new text 100 wide at 12 points, an old one beginning 111 along the line is in the
    // way, one at 112 is not. Text that runs another way does not count.
    return weg && std::fabs(weg->y) < std::max(stuecke.front().groesse, neu.groesse) &&
           weg->x < neu.breite + neu.groesse && weg->x + kasten(stuecke).breite() > -neu.groesse;
  }

  // Its corner or edge of the page, which stays when the page is cropped or gets another size.
  ZusatzLage lage(const PdfRechteck& sichtbares) const {
    // The page is turned into the text's own line system, so that top and left are meant as the
    // text is read.
    const PdfRechteck seite = Zeilensystem::von(stuecke.front()).hin.rahmen(sichtbares), hier = kasten(stuecke);
    const PdfPunkt m = seite.mitte(), h = hier.mitte();
    // On a page of 612 by 792, this is a centre less than 153 points from the middle of the page.
    if (std::hypot(h.x - m.x, h.y - m.y) < std::min(sichtbares.breite(), sichtbares.hoehe()) / 4)
      return ZusatzLage::mitte;
    const double links = hier.links - seite.links, rechts = seite.rechts - hier.rechts;
    // 50 free at the left and 400 at the right give column 0; 200 and 250 give column 1, the
    // middle. The sum below needs ZusatzLage to list left, middle and right in a row, for top and
    // bottom alike.
    const int spalte = 2 * links < rechts ? 0 : 2 * rechts < links ? 2 : 1;
    return ZusatzLage(int(h.y > m.y ? ZusatzLage::obenLinks : ZusatzLage::untenLinks) + spalte);
  }

  // Two watermarks on each other could not be read.
  bool liegtUnter(const Zusatzzeile& neu, const PdfRechteck& sichtbares) const {
    return eigener && neu.lage == ZusatzLage::mitte && lage(sichtbares) == neu.lage;
  }

  bool sagtDasselbe(const Zusatzzeile& neu, const PdfRechteck& sichtbares) const {
    if (ohneZahlen(text) != ohneZahlen(neu.text)) return false;
    if (!beiwerk) return liegtAn(neu, neu.ort(0, 0));  // the page's own number may stand near, and stays
    if (eigener && lage(sichtbares) == neu.lage) return true;
    // A page turned or filled since then has the header at another place: four turns with five
    // lines each are tried.
    for (int drehung = 0; drehung < 4; ++drehung)
      for (int zeile = AUSSEN; zeile < ZEILEN; ++zeile)
        if (liegtAn(neu, neu.ort(drehung, zeile))) return true;
    return false;
  }
};

bool schliesstAn(const Textstueck& a, const Textstueck& b) {
  return a.richtung == b.richtung && std::fabs(a.lage.f - b.lage.f) < 0.5 &&
         std::fabs(b.kasten.links - a.kasten.rechts) < a.groesse;
}

std::vector<FruehererZusatz> fruehereZusaetze(const Inhaltsseite& seite, const std::vector<PdfWert>& unsere) {
  const Objekttexte texte(seite.griff.get(), Objekttexte::Lesart::lesbar);
  std::vector<FruehererZusatz> aus;
  for (const Textstueck& s : texte.stuecke()) {
    // The index of a text piece is also its place in the stream's objects; entfernen hands on the
    // same number.
    const Malobjekt& o = seite.strom->objekte[size_t(s.index)];
    const bool beiwerk =
        std::ranges::any_of(o.offen, [&](const auto& m) { return seite.strom->text(m.ort) == BEIWERK; });
    // Unmarked text is never joined, each object is an entry of its own. Marked pieces are joined
    // while they continue the same line, since a header in several fonts is several objects.
    if (!beiwerk || aus.empty() || !aus.back().beiwerk || !schliesstAn(aus.back().stuecke.back(), s)) {
      aus.emplace_back().beiwerk = beiwerk;
      // Decided by the first piece; those joined later do not change it.
      aus.back().eigener = beiwerk && o.schrift && std::ranges::find(unsere, o.schrift->dict) != unsere.end();
    }
    aus.back().text += texte.von(s.objekt);
    aus.back().stuecke.push_back(s);
    unsigned r = 0, g = 0, b = 0, a = 255;
    FPDFPageObj_GetFillColor(s.objekt, &r, &g, &b, &a);
    aus.back().farbe = a << 24 | r << 16 | g << 8 | b;
    aus.back().stuecke.back().objekt = nullptr;
  }
  return aus;
}

// None when nothing on the page may be changed, or nothing there is ours.
std::vector<FruehererZusatz> abloesbare(InhaltLauf& lauf, int index) {
  const std::vector<PdfWert> unsere = neueSchriften(lauf.roh(), lauf.angaben(index));
  // Without such a font the page is not even opened, and marked headers of other programs stay
  // too.
  if (unsere.empty()) return {};
  const Inhaltsseite seite = lauf.seite(index);
  if (!seite.unpassend.empty() || lauf.zuVielText(*seite.strom)) return {};
  return fruehereZusaetze(seite, unsere);
}

void entfernen(InhaltLauf& lauf, int index, const FruehererZusatz& z) {
  for (const Textstueck& s : z.stuecke) lauf.umbau(index).weg.insert(s.index);
}

// Where it stands among the places of headers; nothing: at none of them.
std::optional<SeitenZusatz> wiederWartend(const FruehererZusatz& alt, const SichtbareSeite& seite) {
  // A SeitenZusatz has one size and one colour, so a header of several pieces is left in the page.
  if (!alt.beiwerk || alt.stuecke.size() != 1) return {};
  SeitenZusatz z{.text = alt.text, .groesse = alt.stuecke[0].groesse, .farbe = alt.farbe};
  for (const ZusatzLage lage : alle<ZusatzLage>()) {
    z.lage = lage;
    const Zusatzzeile hier = zusatzzeile(z, alt.text, seite, kasten(alt.stuecke).breite());
    // The old text's own width and size went into `hier`, so just the position is compared. Which
    // line matched is not kept.
    for (int zeile = AUSSEN; lage < ZusatzLage::mitte && zeile < ZEILEN; ++zeile)
      if (alt.liegtAn(hier, hier.ort(0, zeile))) return z;
  }
  return {};
}

}  // namespace

// "Page 9 of 12" and "Page 10 of 12" both become "Page0of0". Spaces are dropped but still end a
// number: "1 2" gives "00", "12" gives "0".
std::string ohneZahlen(std::string_view text) {
  std::string aus;
  bool weiter = false;  // in a number
  for (const char c : text) {
    const bool ziffer = c >= '0' && c <= '9';
    if (c != ' ' && !(ziffer && weiter)) aus += ziffer ? '0' : c;
    weiter = ziffer;
  }
  return aus;
}

std::vector<PdfWert> neueSchriften(const PdfObjekte& datei, const PdfWert& seite) {
  std::vector<PdfWert> aus;
  for (const auto& [name, schrift] : datei.dict(datei.dict(seite["/Resources"])["/Font"]).eintraege())
    if (name.starts_with("/Neu")) aus.push_back(datei.dict(schrift));
  return aus;
}

SichtbareSeite sichtbar(InhaltLauf& lauf, int index) {
  const PdfWert& seite = lauf.angaben(index);
  const PdfRechteck box = sichtbareBox(lauf.roh(), seite);
  // The remainder keeps the sign: -90 gives -1, which the next line turns into 3.
  const int drehung = int(lauf.roh().zahl(seite["/Rotate"]).value_or(0)) / 90 % 4;
  return {box.leer() ? PdfRechteck{0, 0, 612, 792} : box, (drehung + 4) % 4};
}

Zusatzzeile zusatzzeile(const SeitenZusatz& z, std::string text, const SichtbareSeite& seite, double breite) {
  Zusatzzeile aus{std::move(text), z.lage, z.groesse, breite};
  aus.unsichtbar = z.unsichtbar();
  for (int i = 0; i < 4; ++i) {
    // Entry 0 is the place on the page as it is now; the others are for a page turned since the
    // header was written.
    const ZusatzPlatz platz = zusatzPlatz(z, seite.drehung + i, seite.box.breite(), seite.box.hoehe(), breite);
    const double w = platz.winkel * std::numbers::pi / 180, c = std::cos(w), s = std::sin(w);
    aus.orte[size_t(i)] = {c, s, -s, c, platz.x + seite.box.links, platz.y + seite.box.unten};
  }
  return aus;
}

PdfMatrix Zusatzzeile::ort(int drehung, int zeile) const {
  constexpr double ABSTAND = 1.4;  // font sizes
  PdfMatrix m = orte[size_t(drehung)];
  const double weg = zeile * ABSTAND * groesse * (lage <= ZusatzLage::obenRechts ? -1 : 1);
  m.e += weg * m.c;
  m.f += weg * m.d;
  return m;
}

PdfRechteck Zusatzzeile::kasten(double daneben) const {
  constexpr double OBEN = 0.75, UNTEN = 0.2;  // of the font size
  return ort().rahmen({-daneben, -UNTEN * groesse, breite + daneben, OBEN * groesse});
}

void einreihen(InhaltLauf& lauf, int index, std::vector<Zusatzzeile>& neue, BesetzteStellen& stellen) {
  if (neue.empty()) return;
  const PdfRechteck sichtbares = sichtbar(lauf, index).box;
  std::vector<FruehererZusatz> alte = abloesbare(lauf, index);
  // What goes also leaves `alte`, so its place counts as free when lines are chosen below.
  std::erase_if(alte, [&](const FruehererZusatz& alt) {
    const bool weg = std::ranges::any_of(
        neue, [&](const Zusatzzeile& z) { return alt.sagtDasselbe(z, sichtbares) || alt.liegtUnter(z, sichtbares); });
    if (weg) entfernen(lauf, index, alt);
    return weg;
  });
  const auto ohneZeile = [](const Zusatzzeile& z) { return z.unsichtbar || z.lage >= ZusatzLage::mitte; };
  if (std::ranges::all_of(neue, ohneZeile)) return;
  stellen.seiteLesen(index);
  for (auto z = neue.begin(); z != neue.end(); ++z) {
    if (ohneZeile(*z)) continue;
    const auto besetzt = [&] {
      // Asks just those before `z`, whose lines are settled, so the order of `neue` decides who
      // stays nearest to the edge. Invisible ones are not told apart here and have to come last.
      const auto daneben = [&](const Zusatzzeile& n) {  // also a long one that begins at another edge
        return n.lage < ZusatzLage::mitte && n.kasten().schneidet(z->umkreis());
      };
      return std::any_of(neue.begin(), z, daneben) ||
             std::ranges::any_of(alte, [&](const auto& alt) { return alt.beiwerk && alt.verdeckt(*z); });
    };
    const auto aufDerSeite = [&] {
      return std::ranges::all_of(z->kasten().ecken(), [&](PdfPunkt p) { return sichtbares.enthaelt(p); });
    };
    const auto gefunden = [&](int von, int bis, bool auchAufWorten) {
      // kasten() and umkreis() follow z->zeile, so each round tests another line; a hit leaves the
      // line set. The first line that leaves the page ends the search.
      for (z->zeile = von; z->zeile < bis && aufDerSeite(); ++z->zeile)
        if (!besetzt() && (auchAufWorten || !stellen.auf(z->kasten(), z->umkreis()))) return true;
      z->zeile = 0;
      return false;
    };
    if (gefunden(0, ZEILEN, false) || gefunden(AUSSEN, 0, false)) continue;
    gefunden(0, ZEILEN, true);  // the page is small, or full of them
  }
}

Aufgabe<AbgehobeneZusaetze> zusaetzeAbheben(Bytes pdf) {
  co_return co_await BackgroundWorker::compute([&] {
    AbgehobeneZusaetze aus;
    std::vector<std::string> hinweise;
    InhaltLauf lauf(std::move(pdf), hinweise);
    const SichtbareSeite seite = sichtbar(lauf, 0);
    for (const FruehererZusatz& alt : abloesbare(lauf, 0)) {
      // What fits no place of a header, a watermark for instance, stays in the page.
      auto z = wiederWartend(alt, seite);
      if (!z) continue;
      entfernen(lauf, 0, alt);
      aus.zusaetze.push_back(std::move(*z));
    }
    aus.pdf = lauf.fertig();
    return aus;
  });
}

}  // namespace ostrel
