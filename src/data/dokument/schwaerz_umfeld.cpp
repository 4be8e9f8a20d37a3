/*
 * Works out which form fields and annotations the marked redaction areas hit, and collects the
 * words that these, stamps, signatures and picture descriptions hold. schwaerzFlaechen turns the
 * marks of a page into rectangles; mitgehendes holds fields, own annotations and those of other
 * programs against them and reports the hits with name, texts and two flags. Fields go through
 * feldGetroffen, which looks at the boxes of the drawn lines and not just at the frame, and photos
 * that angeschnitteneFotos returns are left out of the report. bildtexte and bildbeschreibungen
 * read the raw PDF objects instead. No state is kept between calls.
 */
#include "data/dokument/schwaerz_umfeld.h"

#include <algorithm>
#include <ranges>

#include "data/modell/formular/feld_satz.h"
#include "data/modell/text/text_marken.h"
#include "data/pdf_roh/inhalt/gemalter_text.h"
#include "data/pdfium/rohe_seite.h"
#include "engine/pdfium.h"
#include "grund/drehung.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Flaechen = std::vector<PdfRechteck>;

bool getroffen(const Flaechen& flaechen, const PdfRechteck& r) {
  return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return f.schneidet(r); });
}
// A single area must hold the whole rectangle, shared edges included. Two areas that cover it only
// together do not count.
bool verdeckt(const Flaechen& flaechen, const PdfRechteck& r) {
  return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) {
    return f.links <= r.links && r.rechts <= f.rechts && f.unten <= r.unten && r.oben <= f.oben;
  });
}

void dazu(std::vector<std::string>& texte, const std::vector<Antwort>& antworten) {
  for (const Antwort& a : antworten) texte.push_back(a.text);
}

bool genauVorgemerkt(const Flaechen& flaechen, const PdfRechteck& r) {
  constexpr double gleich = 0.5;  // points
  return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return f.ungefaehr(r, gleich); });
}

// The types whose value is judged by its lines of text; the others are judged by their frame.
bool zeigtZeilen(FeldTyp typ) {
  using enum FeldTyp;
  return typ == text || typ == datum || typ == menue || typ == liste;
}

// What its lines cover on the page; other programs set them a little higher, lower or wider.
Flaechen zeilenkaesten(const FormFeld& f, int seitendrehung) {
  // Quarter turns, kept within 0 to 3: 3 + 2 gives 1. The turn of the page counts only for a field
  // with `neu` set.
  const int viertel = (f.drehung + (f.neu ? seitendrehung : 0)) & 3;
  const double b = f.rechteck.breite(), h = f.rechteck.hoehe();
  Flaechen aus;
  // At an odd turn the field is laid out with its sides swapped: a frame 20 wide and 200 high is
  // set as 200 by 20, and the corners are turned back afterwards.
  for (const SatzZeile& z : feldbild(f, viertel & 1 ? h : b, viertel & 1 ? b : h).zeilen) {
    const double breite = z.format.textBreite(z.text) * z.groesse, g = z.groesse;
    const double x = z.lage(breite).anfang.x, y = z.anfang.y;
    const auto ecke = [&](double dx, double dy) { return zurueckgedreht({x + dx, y + dy}, b, h, viertel); };
    // At size 10 the box begins 3 points before the text and ends 3 behind it, from 2.5 below the
    // start of the line to 8 above. The corners are relative to the field until they are moved by
    // its lower left corner.
    aus.push_back(PdfRechteck::ausPunkten(ecke(-0.3 * g, -0.25 * g), ecke(breite + 0.3 * g, 0.8 * g))
                      .verschoben(f.rechteck.links, f.rechteck.unten));
  }
  return aus;
}

// The name, and how the text begins.
std::string benannt(const std::string& art, const std::string& text) {
  constexpr size_t meiste = 30;
  // Counted in UTF-16, so that a cut does not fall between the bytes of an umlaut. 31 units become
  // 29 and the ellipsis, 30 in all; 30 units stay whole.
  std::u16string kurz = zuUtf16(verbunden(woerter(text), " "));
  if (kurz.empty()) return art;
  if (kurz.size() > meiste) kurz = kurz.substr(0, meiste - 1) + u"…";
  return tr("{0} „{1}“", {art, zuUtf8(kurz)});
}

}  // namespace

std::vector<std::string> Gesagtes::alles() const {
  std::vector<std::string> aus = gezeigt;
  aus.insert(aus.end(), verborgen.begin(), verborgen.end());
  return aus;
}

Gesagtes gesagtesVon(const FormFeld& f) {
  // These four go in even when they are empty, so the lists can hold empty strings.
  Gesagtes aus{.verborgen = {f.standardwert, f.hinweis, f.beschriftung, f.aktion}};
  if (f.typ == FeldTyp::menue || f.typ == FeldTyp::liste)
    for (const auto* texte : {&f.optionen, &f.codes})
      aus.verborgen.insert(aus.verborgen.end(), texte->begin(), texte->end());
  // Pictures and fields with istAuswahl add no value. Otherwise zuSehen decides which of the two
  // lists gets it.
  if (f.typ != FeldTyp::bild && !f.istAuswahl())
    (f.zuSehen() ? aus.gezeigt : aus.verborgen).push_back(f.auswahlText(f.wert));
  return aus;
}

std::vector<std::string> worteAufSeite(const FormFeld& f) {
  std::vector<std::string> aus = gesagtesVon(f).gezeigt;
  // The choices of a list and the captions below are added without asking zuSehen, which has
  // decided about the value alone.
  if (f.typ == FeldTyp::liste) aus.insert(aus.end(), f.optionen.begin(), f.optionen.end());
  if (f.typ == FeldTyp::schaltflaeche || f.typ == FeldTyp::barcode)
    for (const std::string& text : {f.beschriftung, f.aktion}) aus.push_back(text);
  return aus;
}

Gesagtes gesagtesVon(const Anmerkung& a) {
  using enum AnmerkungsArt;
  // Text of these four kinds counts as shown, that of all other kinds as hidden. Answers are
  // hidden in either case.
  const bool aufSeite = a.art == text || a.art == textkasten || a.art == legende || a.art == stempel;
  Gesagtes aus;
  (aufSeite ? aus.gezeigt : aus.verborgen).push_back(ohneMarken(a.text));
  dazu(aus.verborgen, a.antworten);
  return aus;
}

Gesagtes gesagtesVon(const FremdeAnmerkung& f) {
  Gesagtes aus;
  (f.aussehen.empty() ? aus.verborgen : aus.gezeigt).push_back(f.text);
  dazu(aus.verborgen, f.alleAntworten());
  return aus;
}

std::vector<Bildtext> bildtexte(const PdfObjekte& roh) {
  std::vector<Bildtext> aus;
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i)
    for (const PdfWert& a : roh.array(seiten[i].dict["/Annots"]).liste()) {
      const PdfWert widget = roh.dict(a), bild = roh.dict(widget["/AP"])["/N"];
      const bool stempel = widget["/Subtype"].istName("/Stamp") && !widget.hat("/OstrelDaten");
      // Goes on only with a stream: /N may also be a dictionary of states. The field type is
      // looked up through the parents, as a widget may inherit /FT.
      if (!roh.aufloesen(bild).istStrom() || !(stempel || roh.geerbt(widget, "/FT").istName("/Sig"))) continue;
      InhaltSchriften schriften;
      const auto strom = strominhaltLesen(roh, bild, {}, schriften);
      // The text is taken twice from the same content, without and with a space as separator,
      // because the painted pieces may be whole words or parts of one.
      aus.push_back({int(i), rechteckLesen(roh, widget, seitenUrsprung(roh, seiten[i].dict)), gemalterText(roh, *strom),
                     gemalterText(roh, *strom, " ")});
    }
  return aus;
}

std::vector<std::string> bildbeschreibungen(const PdfObjekte& roh) {
  std::vector<std::string> aus;
  // Goes through the objects by number instead of down the structure tree; a dictionary with /S,
  // /P and /Alt is taken for one of its elements.
  for (const int n : roh.nummern())
    if (const PdfWert w = roh.objekt(n); w.hat("/S") && w.hat("/P") && w.hat("/Alt"))
      aus.push_back(roh.aufloesen(w["/Alt"]).text());
  return aus;
}

std::vector<PdfRechteck> schwaerzFlaechen(const SeitenEintrag& seite) {
  Flaechen aus;
  for (const AnmerkungPtr& a : seite.anmerkungen)
    if (a->art == AnmerkungsArt::schwaerzung) aus.push_back(PdfRechteck::ausPunkten(a->punkte));
  return aus;
}

std::map<int, Flaechen> fremdeVormerkungen(const SeitenListe& seiten) {
  constexpr double gleich = 0.5;  // points
  // Keyed by page index from 0. A page without such areas gets no entry.
  std::map<int, Flaechen> aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const Flaechen eigene = schwaerzFlaechen(*seiten[i]);
    for (const FremdeAnmerkungPtr& f : seiten[i]->fremde) {
      if (f->typ != FPDF_ANNOT_REDACT || f->entfernt) continue;
      // Without areas of its own the frame stands for the annotation. The conditional yields a
      // copy, which lives as long as the loop.
      for (const PdfRechteck& r : f->bereiche.empty() ? std::vector{f->rechteck} : f->bereiche)
        if (std::ranges::none_of(eigene, [&](const PdfRechteck& da) { return da.ungefaehr(r, gleich); }))
          aus[int(i)].push_back(r);
    }
  }
  return aus;
}

bool feldGetroffen(const FormFeld& f, int seitendrehung, const std::vector<PdfRechteck>& flaechen) {
  if (!getroffen(flaechen, f.rechteck)) return false;
  // Must come before the look at the lines: an empty field that lies wholly within one area goes
  // too.
  if (verdeckt(flaechen, f.rechteck)) return true;
  const auto hier = [&](const PdfRechteck& r) { return getroffen(flaechen, r); };
  if (zeigtZeilen(f.typ)) return std::ranges::any_of(zeilenkaesten(f, seitendrehung), hier);
  // A margin of 15 percent of the shorter side is left out, so a box of 12 by 12 may be grazed by
  // up to 1.8 points at an edge.
  return hier(f.rechteck.erweitert(-0.15 * std::min(f.rechteck.breite(), f.rechteck.hoehe())));
}

std::vector<AnmerkungPtr> angeschnitteneFotos(const SeitenEintrag& seite) {
  const Flaechen flaechen = schwaerzFlaechen(seite);
  std::vector<AnmerkungPtr> aus;
  if (flaechen.empty()) return aus;
  Flaechen felder, fotos;
  for (const FormFeldPtr& f : seite.felder) felder.push_back(f->rechteck);
  // From the top down, so that `fotos` already holds the upper photos when a lower one is checked.
  // Annotations are drawn above the page content: a lower photo left as one would cover an upper
  // one that became part of the page.
  for (const AnmerkungPtr& a : std::views::reverse(seite.anmerkungen)) {
    const PdfRechteck hier = a->umriss();
    // The first touch is enough to pass it on: if the top photo is cut, one that touches it is
    // taken, and then one that touches only that one. A photo wholly within one area is taken only
    // through such a touch.
    if (a->art != AnmerkungsArt::bild || !a->text.empty() || !a->antworten.empty() || !a->ebene.empty() ||
        getroffen(felder, hier) ||
        !(getroffen(fotos, hier) || (getroffen(flaechen, hier) && !verdeckt(flaechen, hier))))
      continue;
    fotos.push_back(hier);
    aus.push_back(a);
  }
  std::ranges::reverse(aus);
  return aus;
}

std::vector<Mitgehendes> mitgehendes(const SeitenEintrag& seite) {
  constexpr double knapp = 2;  // points that an area may lack
  const Flaechen flaechen = schwaerzFlaechen(seite);
  std::vector<Mitgehendes> aus;
  if (flaechen.empty()) return aus;
  Flaechen weiter;
  // Widened for the flag `ganz` alone. What is hit is decided with the areas as they were marked.
  for (const PdfRechteck& r : flaechen) weiter.push_back(r.erweitert(knapp));
  const int drehung = seite.seite ? int(seite.seite->rotation()) : 0;
  for (const FormFeldPtr& f : seite.felder) {
    if (!feldGetroffen(*f, drehung, flaechen)) continue;
    const Flaechen zeilen = zeigtZeilen(f->typ) ? zeilenkaesten(*f, drehung) : Flaechen{f->rechteck};
    // True for a field without lines as well; feldGetroffen lets such a field through only if its
    // frame lies within one area.
    const bool ganz = std::ranges::all_of(zeilen, [&](const PdfRechteck& z) { return verdeckt(weiter, z); });
    std::vector<std::string> texte;
    if (zeigtZeilen(f->typ)) texte = {f->auswahlText(f->wert)};
    aus.push_back(
        {benannt(tr("Formularfeld"), f->name), std::move(texte), ganz, genauVorgemerkt(flaechen, f->rechteck)});
  }
  const std::vector<AnmerkungPtr> fotos = angeschnitteneFotos(seite);
  for (const AnmerkungPtr& a : seite.anmerkungen) {
    // Marks and links are not reported, nor are the photos that lose just a part. Photos are
    // compared as pointers, so it must be the same object.
    if (a->art == AnmerkungsArt::schwaerzung || a->art == AnmerkungsArt::link || std::ranges::count(fotos, a)) continue;
    if (getroffen(flaechen, a->umriss()))
      aus.push_back({benannt(betreffVorgabe(a->art), ohneMarken(a->text)), gesagtesVon(*a).alles(),
                     verdeckt(weiter, a->umriss()), genauVorgemerkt(flaechen, a->umriss())});
  }
  for (const FremdeAnmerkungPtr& f : seite.fremde)
    if (!f->entfernt && getroffen(flaechen, f->rechteck))
      aus.push_back({benannt(tr(f->typName()), f->text), gesagtesVon(*f).alles(), verdeckt(weiter, f->rechteck),
                     genauVorgemerkt(flaechen, f->rechteck)});
  return aus;
}

}  // namespace ostrel
