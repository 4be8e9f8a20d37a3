// New annotations in the style of the tool, and what a tap places.
#include "data/dokument/seiten_werkzeuge.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/modell/text/text_einrasten.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "engine/seiteneinheit.h"
#include "grund/text.h"
#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/anmerkungsebene/schreiben.h"

namespace ostrel {
namespace {

constexpr double STEMPEL_SCHRIFT = 18;
constexpr double UNTERSCHRIFT_BREITE = 150, UNTERSCHRIFT_STRICH = 1.5;  // points

struct Groesse {
  double breite = 0, hoehe = 0;
};

// As large as its text needs.
Groesse stempelGroesse(const std::string& text) {
  // Without a line break `bruch` is npos, and the whole text is the title.
  const size_t bruch = text.find('\n');
  const auto zeichen = [](std::string_view t) { return double(utf16Laenge(t)); };
  const double titel = zeichen(text.substr(0, bruch)),
               rest = bruch == std::string::npos ? 0 : zeichen(text.substr(bruch + 1));
  // The rest is set at 0.45 of the title's size and counted as one line. "GENEHMIGT" alone gives 9
  // * 18 * 0.68 = 110.16, with the margin 131.76 wide and 30.6 high. The margin also keeps the
  // size of an empty text above zero, which `mitHoehe` needs for its divisions.
  const double breite = std::max(titel * STEMPEL_SCHRIFT * 0.68, rest * STEMPEL_SCHRIFT * 0.45 * 0.55);
  return {breite + 1.2 * STEMPEL_SCHRIFT, (rest > 0 ? 2.4 : 1.7) * STEMPEL_SCHRIFT};
}

constexpr double BILD_BREITE = 240;  // as on a letter: symbols for large plans are small
constexpr double BLATT = 0.95;       // the part of a page that a stamp may cover

// As high as asked for, in the proportions that it has, and no wider than the page.
Groesse mitHoehe(Groesse g, double hoehe, double blatt) {
  // A size of 200 x 50 asked to be 100 high on a page 300 wide: the height allows a factor of 2,
  // the width only 285 / 200 = 1.425, so it becomes 285 x 71.25.
  const double f = std::min(hoehe / g.hoehe, BLATT * blatt / g.breite);
  return {g.breite * f, g.hoehe * f};
}

// `verhaeltnis` is width by height. A width of 240 at 0.5 would be 480 high; with at most 400
// allowed it becomes 200 x 400.
Groesse eingepasst(double breite, double verhaeltnis, double hoechstens) {
  const double hoehe = breite / verhaeltnis;
  return hoehe > hoechstens ? Groesse{verhaeltnis * hoechstens, hoechstens} : Groesse{breite, hoehe};
}

}  // namespace

int AnmerkungsEbene::textDrehung(int seite) const {
  const auto s = ansicht(seite);
  return s ? drehung(*s) : 0;
}

// Who turns a plan to measure its side turns it back: there no value may stand on its head. Along a line that is
// upright in the view it can be read either way, so it follows the texts of the page.
int AnmerkungsEbene::wertDrehung(int seite, PdfPunkt weg) {
  const int hier = textDrehung(seite);
  const SichtAchsen sicht = sichtAchsen(hier);
  const bool fehlt = seite >= editor->bearbeitung->seitenzahl();  // taken away while somebody draws on it
  // A line that runs rather across the view than up it keeps the rotation of the view. The test
  // for the missing page must come before its entry is read below.
  if (fehlt || std::fabs(skalar(weg, sicht.x)) >= std::fabs(skalar(weg, sicht.y))) return hier;
  const SeitenZeichen* z = zeichenDa(seite);
  const int blatt =
      z && !z->text.empty() ? leseDrehung(*z, 0, z->text.size()) : int(editor->eintrag(seite)->seite->rotation());
  // Only an odd number of quarter turns between view and text makes the value follow the text: 1
  // against 0 gives 0, while 2 against 0 stays 2, as the value would stand on its head otherwise.
  return (hier - blatt) & 1 ? blatt : hier;
}

AnmerkungPtr AnmerkungsEbene::neue(int seite, std::vector<PdfPunkt> punkte, std::optional<AnmerkungsArt> gewuenscht) {
  const AnmerkungsSteuerung& st = *steuerung;
  const AnmerkungsArt art = gewuenscht ? *gewuenscht : st.werkzeug.value();
  // A callout keeps just the two ends of the drag, the last point first.
  if (art == AnmerkungsArt::legende && punkte.size() > 1) punkte = {punkte.back(), punkte.front()};
  double massstab = st.massstab;
  if (istMessung(art) && !punkte.empty() && seite < editor->bearbeitung->seitenzahl()) {
    const SeitenEintrag& hier = *editor->eintrag(seite);
    // A scale that the page has at the first point goes before that of the tool, which is
    // converted to the unit of the page.
    massstab = hier.massstabBei(punkte.front()).value_or(massstab * punkteJeEinheit(hier.seite));
  }
  AnmerkungsDaten d{
      .art = art, .punkte = std::move(punkte), .farbe = st.farbeFuer(art), .breite = st.breite, .massstab = massstab};
  d.gefuellt = fuellbar(art) && st.gefuellt;
  if (hatDeckkraft(art)) d.deckkraft = st.deckkraft;
  if (schriftAufrecht(art)) d.drehung = textDrehung(seite);
  // This has to come after the general rotation, which it replaces for a measurement with two
  // points.
  if (art == AnmerkungsArt::messung && d.punkte.size() > 1) d.drehung = wertDrehung(seite, d.punkte[1] - d.punkte[0]);
  if (hatMischmodus(art)) d.mischmodus = st.mischmodus;
  d.gewellt = art == AnmerkungsArt::unterstreichen && st.gewellt;
  d.bereich = art == AnmerkungsArt::hervorheben &&
              (st.markierModus == MarkierModus::bereich || st.markierModus == MarkierModus::inhalt);
  return st.mitFormat(neueAnmerkung(std::move(d)));
}

// Free text goes on below before it leaves the page, and a stamp becomes as wide as its words need.
AnmerkungPtr AnmerkungsEbene::mitNeuemText(int seite, const Anmerkung& a, std::string text) const {
  const SeitenSicht sicht = sichtVon(*editor->eintrag(seite)->seite);
  if (a.art == AnmerkungsArt::text && !a.punkte.empty()) {
    const PdfPunkt p = a.punkte[0], weg = a.leserichtung();
    // The room from the anchor to the page's edge in reading direction: on a page 595 wide, text
    // that starts at x = 400 and reads to the right has 195 left.
    const double platz = weg.x > 0 ? sicht.breite - p.x : weg.x < 0 ? p.x : weg.y > 0 ? sicht.hoehe - p.y : p.y;
    text = verbunden(amRandUmbrochen(text, a.format, a.schriftgroesse, platz), "\n");
  }
  return a.kopie([&](AnmerkungsDaten& k) {
    if (a.art == AnmerkungsArt::stempel && a.punkte.size() > 1) {
      const bool quer = a.drehung & 1;
      const PdfRechteck r = a.rahmen();
      // The height grows with the lines, so the letters keep their size: a one-line stamp drawn
      // 61.2 high that gets a second line becomes 61.2 * 43.2 / 30.6 = 86.4 high. Turned by a
      // quarter, its height is the width of the frame.
      const double hoehe = (quer ? r.breite() : r.hoehe()) * stempelGroesse(text).hoehe / stempelGroesse(a.text).hoehe;
      const Groesse g = mitHoehe(stempelGroesse(text), hoehe, quer ? sicht.hoehe : sicht.breite);
      PdfRechteck neu = PdfRechteck::ausPunkten(rahmenUm(r.mitte(), g.breite, g.hoehe, a.drehung));
      // How far the new frame must move to be back on the page: a left edge at -10 gives +10, a
      // right edge 10 beyond the page gives -10.
      const PdfPunkt rein{std::max(0.0, -neu.links) - std::max(0.0, neu.rechts - sicht.breite),
                          std::max(0.0, -neu.unten) - std::max(0.0, neu.oben - sicht.hoehe)};
      k.punkte = rahmenUm(r.mitte() + rein, g.breite, g.hoehe, a.drehung);
    }
    // Moved last, because the sizes above are still measured from this text.
    k.text = std::move(text);
  });
}

// Each kind needs its content chosen in the controls; without it, or without a view of the page,
// the result is null.
AnmerkungPtr AnmerkungsEbene::platziert(AnmerkungsArt art, int seite, PdfPunkt mitte) const {
  const AnmerkungsSteuerung& st = *steuerung;
  const auto ansicht = this->ansicht(seite);
  if (!ansicht) return nullptr;
  const double breite = ansicht->seite->width(), hoehe = ansicht->seite->height();
  const auto gemerkt = [&](Groesse g) {  // what it says or shows may be another thing than then
    const auto it = st.stempel ? st.stempelGroessen.find(*st.stempel) : st.stempelGroessen.end();
    // Only the height is remembered; the width follows from the present content.
    return mitHoehe(g, it != st.stempelGroessen.end() && it->second[1] > 0 ? it->second[1] : g.hoehe, breite);
  };
  AnmerkungsDaten d{
      .art = art, .farbe = 0xFFD32F2F, .breite = 2, .deckkraft = st.deckkraft, .drehung = drehung(*ansicht)};
  // Moves `d` away, so it must be the last step of a branch, with all other fields set before.
  const auto fertig = [&](Groesse g) {
    const PdfRechteck r = PdfRechteck::ausPunkten(rahmenUm(mitte, g.breite, g.hoehe, d.drehung));
    const PdfPunkt weg = sichtVon(*ansicht->seite).wegAufSeite(r);
    d.punkte = rahmenUm(mitte + weg, g.breite, g.hoehe, d.drehung);
    return neueAnmerkung(std::move(d));
  };

  if (art == AnmerkungsArt::stempel && st.stempelVorlage) {
    const std::string datei = DateiAktionen::dateiname(editor->bearbeitung->pfad.value_or(editor->bearbeitung->name));
    d.farbe = st.stempelVorlage->farbe;
    // The time is taken once: two readings could differ and make the comparison below see a page
    // number where there is none.
    const auto gefuellt = [&, zeit = jetzt()](std::optional<int> nummer) {
      return stempelMakrosErsetzen(st.stempelVorlage->text, Einstellungen::instanz().autor, datei, nummer, zeit);
    };
    d.text = gefuellt(seite + 1);
    // Filled without a page number, the text differs only if the template uses one. Then this form
    // is kept too, with the number still open.
    if (std::string offen = gefuellt({}); offen != d.text) d.stempelText = std::move(offen);
    d.format.schrift = st.stempelSchrift;
    return fertig(gemerkt(stempelGroesse(d.text)));
  }
  if (art == AnmerkungsArt::bild && st.bild && st.bild->breite > 0 && st.bild->hoehe > 0) {
    d.bild = st.bild;
    // On a page 595 points wide this gives 238, on wider ones 240 at most; an image twice as wide
    // as high then stands 119 high.
    const double b = std::min(0.4 * breite, BILD_BREITE / punkteJeEinheit(ansicht->seite));
    return fertig(gemerkt(eingepasst(b, double(st.bild->breite) / st.bild->hoehe, 0.5 * hoehe)));
  }
  if (art == AnmerkungsArt::unterschrift && st.unterschrift && st.unterschrift->verhaeltnis > 0) {
    const double b = std::min(0.4 * breite, UNTERSCHRIFT_BREITE);
    if (st.unterschrift->bild) {
      // A signature that is a picture is placed as an ordinary image annotation.
      d.art = AnmerkungsArt::bild;
      d.bild = st.unterschrift->bild;
    } else {
      d.farbe = st.farbe;
      // The stroke shrinks with the signature: 100 wide instead of 150, it is 1 point thick
      // instead of 1.5.
      d.breite = b * UNTERSCHRIFT_STRICH / UNTERSCHRIFT_BREITE;
      d.striche = st.unterschrift->striche;
    }
    return fertig({b, b / st.unterschrift->verhaeltnis});
  }
  return nullptr;
}

}  // namespace ostrel
