/*
 * Paints form fields over a page that is already on the surface, wherever that page no longer
 * shows what the field now holds. feldMalen returns early when nothing differs; otherwise it turns
 * into the field's upright space, covers the old look and paints the new one on top. Covering
 * reads its colour back from the pixels, so the page must be painted first, and the old look must
 * still be there when the colour is read. Field sizes go to the typesetting and barcode code in
 * points and come back scaled by the view's factor. Highlights, tints, handles and tab numbers are
 * separate layers that need only the field's place on the screen.
 */
#include "widgets/malen/feld_maler.h"

#include <pango/pangocairo.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>

#include "data/bilder/barcode_bild.h"
#include "data/modell/formular/feld_satz.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "grund/ligaturen.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/gedreht.h"
#include "oberflaeche/thema.h"
#include "widgets/malen/anmerkungs_maler.h"
#include "widgets/malen/inhalt_maler.h"

namespace ostrel {
namespace {

constexpr uint32_t WEISS = 0xFFFFFFFF, SCHWARZ = 0xFF000000, RAHMEN = 0xFF737373, GRAU = 0xFF9E9E9E, LEER = 0xFFF2F2F2,
                   AUFFORDERUNG = 0xFF595959, KNOPF = 0xFFD9D9D9, FEHLT = 0xFFD32F2F, NUMMER = 0xFFF57C00;
constexpr double RAND = 2;  // pixels between a field's edge and its text

// Drops any path left over, which would be filled as well. The colour stays set as the source
// afterwards, so callers that go on painting must set their own.
void fuellen(cairo_t* c, const Rechteck& r, uint32_t farbe) {
  cairo_new_path(c);
  cairo_rectangle(c, r.x, r.y, r.b, r.h);
  nehmen(c, farbe);
  cairo_fill(c);
}

// `groesse` is in pixels, `zeilen` is the most lines shown, and `waagrecht` runs from 0 (left)
// over 0.5 (centre) to 1 (right).
struct FeldtextLage {
  double groesse = 12;
  uint32_t farbe = SCHWARZ;
  int zeilen = 1;
  double waagrecht = 0;
};

using Layout = std::unique_ptr<PangoLayout, decltype(&g_object_unref)>;

// Shared by measuring and painting in textMalen, so that both see the same line breaks. `breite`
// is the whole field in pixels; the margins come off here.
Layout gesetzt(cairo_t* c, double breite, const std::string& text, const FeldtextLage& lage) {
  Layout layout(pango_cairo_create_layout(c), g_object_unref);
  PangoLayout* l = layout.get();
  PangoFontDescription* schrift =
      pango_font_description_from_string(genaueSchrift({}, std::max(1.0, lage.groesse)).c_str());
  pango_layout_set_font_description(l, schrift);
  // The layout keeps a copy of the description, so this one can go.
  pango_font_description_free(schrift);
  pango_layout_set_text(l, text.data(), int(text.size()));
  ohneLigaturen(l);
  // Pango units: a field 100 pixels wide leaves 96 for text, which is 96 * 1024. Very narrow
  // fields keep one pixel, since a negative width would mean no limit at all.
  pango_layout_set_width(l, int(std::max(1.0, breite - 2 * RAND) * PANGO_SCALE));
  pango_layout_set_wrap(l, PANGO_WRAP_WORD_CHAR);
  // Line breaks in the text then start no new line.
  if (lage.zeilen == 1) pango_layout_set_single_paragraph_mode(l, TRUE);
  pango_layout_set_ellipsize(l, PANGO_ELLIPSIZE_END);
  // A negative height counts lines instead of units: -3 allows three lines per paragraph, and the
  // rest ends in an ellipsis. This works only with ellipsizing switched on.
  pango_layout_set_height(l, -lage.zeilen);
  pango_layout_set_alignment(l, lage.waagrecht < 0.25   ? PANGO_ALIGN_LEFT
                                : lage.waagrecht > 0.75 ? PANGO_ALIGN_RIGHT
                                                        : PANGO_ALIGN_CENTER);
  return layout;
}

// A single line is placed by its baseline, several are centred by their measured height but start
// at least one pixel below the edge: 40 pixels of text in a height of 60 start at 10. What does
// not fit is clipped at the field's edge.
void textMalen(cairo_t* c, const Rechteck& r, const std::string& text, const FeldtextLage& lage) {
  const Layout l = gesetzt(c, r.b, text, lage);
  int hoehe = 0;
  pango_layout_get_pixel_size(l.get(), nullptr, &hoehe);
  // Cairo places a layout by its top, so the layout's own baseline is taken off the wanted one.
  const double oben = lage.zeilen == 1 ? grundlinieEinzeilig(r.h, lage.groesse) -
                                             pango_units_to_double(pango_layout_get_baseline(l.get()))
                                       : std::max(1.0, (r.h - hoehe) / 2);
  cairo_save(c);
  cairo_rectangle(c, r.x, r.y, r.b, r.h);
  cairo_clip(c);
  nehmen(c, lage.farbe);
  cairo_move_to(c, r.x + RAND, r.y + oben);
  pango_cairo_show_layout(c, l.get());
  cairo_restore(c);
}

// Codes are worked out once, not with every frame. Sizes are points.
const std::vector<Balken>& balken(const std::string& inhalt, const std::string& art, double breite, double hoehe) {
  constexpr size_t merken = 50;
  static std::unordered_map<std::string, std::vector<Balken>> da;
  // The content comes last, so that line breaks in it cannot be mistaken for the ends of the other
  // parts. The size belongs to the key because the bars are laid out for it.
  const std::string schluessel = verbunden({art, zahlText(breite, 2), zahlText(hoehe, 2), inhalt}, "\n");
  if (const auto it = da.find(schluessel); it != da.end()) return it->second;
  // Clearing ends the life of every reference handed out before: callers must be done with theirs
  // before they ask again.
  if (da.size() >= merken) da.clear();
  return da.emplace(schluessel, codeBalken(inhalt, art, breite, hoehe)).first->second;
}

// People scan codes from the screen, too.
bool codeVeraltet(const SeitenEintrag& blatt, const FormFeld& feld, const std::vector<FormFeldPtr>& alle) {
  if (feld.typ != FeldTyp::barcode) return false;
  // A code holds the values of other fields, so a change to one of them, or a removed field, can
  // outdate it even if the barcode itself was left alone. The test for `quelle` must come first,
  // as it is dereferenced afterwards.
  return !feld.quelle || !blatt.entfernteFelder.empty() || barcodeMarke(feld) != barcodeMarke(*feld.quelle) ||
         std::ranges::any_of(alle, [](const FormFeldPtr& f) { return f->geaendert(); });
}

// Returns false without painting anything if there is no content or no code for it; feldMalen then
// shows the prompt instead. `r` is in pixels, `faktor` is pixels per point.
bool codeMalen(cairo_t* c, const Rechteck& r, double faktor, const FormFeld& feld,
               const std::vector<FormFeldPtr>& alle) {
  constexpr double ueberlappung = 0.3;  // hides the gaps between bars
  const std::string inhalt = barcodeInhalt(alle, feld);
  // Content that consists of nothing but tabs counts as empty.
  if (getrimmt(ersetzt(inhalt, "\t", "")).empty()) return false;
  // Bars are laid out in points and scaled when painted: 144 pixels at factor 2 ask for a code 72
  // points wide.
  const auto& code = balken(inhalt, feld.beschriftung, r.b / faktor, r.h / faktor);
  if (code.empty()) return false;
  fuellen(c, r, WEISS);
  // Must follow fuellen, which leaves white as the source.
  nehmen(c, SCHWARZ);
  cairo_new_path(c);
  for (const Balken& b : code)
    cairo_rectangle(c, r.x + b.x * faktor, r.y + b.y * faktor, b.b * faktor + ueberlappung,
                    b.h * faktor + ueberlappung);
  cairo_fill(c);
  return true;
}

std::string aufforderung(const FormFeld& feld) {
  if (feld.typ == FeldTyp::bild) return feld.wert.empty() ? tr("Bild antippen") : tr("Bild gewählt");
  const CodeArt art = codeArtVon(feld.beschriftung);
  return tr("Barcode ({0}): antippen und Inhalt eingeben", {art == CodeArt::dataMatrix ? "DataMatrix"
                                                            : art == CodeArt::code128  ? "Code 128"
                                                                                       : "QR"});
}

// The state that the page below shows, as read from the file; feld.an() is the present one.
// Comparing the two tells whether a switch has to be repainted.
bool warAn(const FormFeld& feld) { return feld.gelesenerWert == feld.schaltwert(); }

// Whether the page has nothing in place of the field's value: what it lies on stays in view.
bool zeigtNichts(const FormFeld& feld) {
  // A field with a fill colour gets that colour painted anyway, so its ground need not stay in
  // view.
  if (feld.fuellfarbe) return false;
  if (feld.neu || feld.andersGross()) return !feld.istAuswahl() || feld.bildAn;  // the page goes without it then
  if (!feld.istAuswahl())
    return (feld.typ == FeldTyp::text || feld.typ == FeldTyp::datum) && feld.gelesenerWert.empty();
  // For switches, the picture of the state that was read decides. One that exists but has no
  // content leaves nothing on the page; a missing one proves nothing, and the field is covered.
  const auto& bild = warAn(feld) ? feld.bildAn : feld.bildAus;
  return bild && bild->inhalt.empty();
}

// The pixels of a surface in a part of it.
class Ausschnitt {
 public:
  // Takes device coordinates and turns them into pixels of the surface. The start is rounded up
  // and the end down, so that only whole pixels inside count: from 10.3 to 15.3 at scale 2 gives
  // pixels 21 up to 30, nine of them. Parts without a whole pixel map nothing, and da() is then
  // false.
  Ausschnitt(cairo_surface_t* flaeche, const Rechteck& teil) : _flaeche(flaeche) {
    double vonX = 0, vonY = 0, skalaX = 1, skalaY = 1;
    cairo_surface_get_device_offset(flaeche, &vonX, &vonY);
    cairo_surface_get_device_scale(flaeche, &skalaX, &skalaY);
    const int x = int(std::ceil(teil.x * skalaX + vonX)), y = int(std::ceil(teil.y * skalaY + vonY));
    const cairo_rectangle_int_t ort{x, y, int((teil.x + teil.b) * skalaX + vonX) - x,
                                    int((teil.y + teil.h) * skalaY + vonY) - y};
    if (ort.width < 1 || ort.height < 1) return;
    _bild = cairo_surface_map_to_image(flaeche, &ort);
    if (cairo_surface_status(_bild) == CAIRO_STATUS_SUCCESS) return;
    // A failed mapping is an error surface to be destroyed, not unmapped; null keeps the
    // destructor away from it.
    cairo_surface_destroy(std::exchange(_bild, nullptr));
  }
  // Ends the mapping, which must happen before anyone paints on the surface again.
  ~Ausschnitt() {
    if (_bild) cairo_surface_unmap_image(_flaeche, _bild);
  }
  // A copy would unmap the same image twice.
  Ausschnitt(const Ausschnitt&) = delete;

  bool da() const {  // screens of few colours have other pixels
    const cairo_format_t art = _bild ? cairo_image_surface_get_format(_bild) : CAIRO_FORMAT_INVALID;
    return art == CAIRO_FORMAT_ARGB32 || art == CAIRO_FORMAT_RGB24;
  }
  // Needs da(), and fractions from 0 to below 1: a full 1 would read beyond the last column or
  // row. Both accepted formats have four bytes per pixel, but in RGB24 the top byte means nothing.
  uint32_t bei(double rechts, double unten) const {  // fractions of its width and height
    const auto x = ptrdiff_t(rechts * cairo_image_surface_get_width(_bild)),
               y = ptrdiff_t(unten * cairo_image_surface_get_height(_bild));
    uint32_t farbe = 0;
    std::memcpy(&farbe, cairo_image_surface_get_data(_bild) + y * cairo_image_surface_get_stride(_bild) + x * 4, 4);
    return farbe;
  }

 private:
  // Not owned: the surface has to outlive this object.
  cairo_surface_t* const _flaeche;
  cairo_surface_t* _bild = nullptr;
};

// What the old value stands on: the commonest colour of what is painted there, beside the `marke`. In small pictures
// letters and frames fill the field: colours nearer to those of the `schrift` than the average do not count.
uint32_t grundfarbe(cairo_t* c, const Rechteck& r, cairo_surface_t* marke, uint32_t schrift) {
  // 576 samples whatever the field's size, so large fields cost no more than small ones.
  constexpr int SPALTEN = 48, ZEILEN = 12;
  double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
  cairo_save(c);
  cairo_new_path(c);
  cairo_rectangle(c, r.x, r.y, r.b, r.h);
  cairo_clip(c);
  // With the matrix reset, the clip extents come out in device space: the upright box around the
  // field, even if it is turned, cut to what can be painted.
  cairo_identity_matrix(c);
  cairo_clip_extents(c, &x1, &y1, &x2, &y2);
  cairo_restore(c);
  const Rechteck teil{x1, y1, x2 - x1, y2 - y1};
  // Inside a pushed group the pixels lie in the group's surface, not in the context's original
  // target. `marke` is read over the same part, so equal fractions mean the same spot in both.
  const Ausschnitt bild(cairo_get_group_target(c), teil);
  const std::optional<Ausschnitt> davor = marke ? std::optional<Ausschnitt>(std::in_place, marke, teil) : std::nullopt;
  if (!bild.da() || (davor && !davor->da())) return WEISS;
  struct Farbton {
    uint32_t anzahl = 0, rot = 0, gruen = 0, blau = 0;
  };
  const auto helligkeit = [](uint32_t f) { return int(f >> 16 & 255) + int(f >> 8 & 255) + int(f & 255); };
  const auto abstand = [&](uint32_t f) { return std::abs(helligkeit(f) - helligkeit(schrift)); };
  std::unordered_map<uint32_t, Farbton> toene;  // paper is never quite even on scans
  int anzahl = 0, summe = 0;
  for (int i = 0; i < SPALTEN * ZEILEN; ++i) {
    // Sample 100 lies in column 4 and row 2, thus at 4/48 and 2/12. Both fractions stay below 1,
    // as bei needs.
    const double x = double(i % SPALTEN) / SPALTEN, y = double(i / SPALTEN) / ZEILEN;
    if (davor && davor->bei(x, y) >> 24) continue;
    const uint32_t f = bild.bei(x, y);
    // Grouped by the upper four bits of each channel: 0xFAFAF8 and 0xF5F6F4 share a tone. The sums
    // keep the full values, so the result is the tone's average and not a rounded colour.
    Farbton& ton = toene[f & 0xF0F0F0];
    ++ton.anzahl;
    ton.rot += f >> 16 & 255;
    ton.gruen += f >> 8 & 255;
    ton.blau += f & 255;
    ++anzahl;
    summe += abstand(f);
  }
  // Stays white if the mark covers every sample; the loop, and with it the division by `anzahl`,
  // is then skipped.
  uint32_t grund = WEISS, meiste = 0;
  for (const auto& [_, t] : toene) {
    const uint32_t f = 0xFF000000 | t.rot / t.anzahl << 16 | t.gruen / t.anzahl << 8 | t.blau / t.anzahl;
    // Averaging cuts less than 1 off each of the three channels; without this allowance an even
    // ground could fall just short of the average. With black text, 400 black samples and 176
    // white ones average a distance of 233: black, at 0, is left out, and white wins although it
    // is rarer.
    constexpr int GERUNDET = 3;
    if (t.anzahl <= meiste || abstand(f) + GERUNDET < summe / anzahl) continue;
    grund = f;
    meiste = t.anzahl;
  }
  return grund;
}

// The same lines as in the saved file.
void wertMalen(cairo_t* c, const Rechteck& r, double faktor, const FormFeld& feld) {
  constexpr uint32_t GEWAEHLT = 0xFF99BFD9;
  const Feldbild bild = feldbild(feld, r.b / faktor, r.h / faktor);
  cairo_save(c);
  cairo_rectangle(c, r.x, r.y, r.b, r.h);
  cairo_clip(c);
  // Moves the origin to the lower left corner and turns the y axis upwards, as in PDF; feldbild's
  // coordinates then fit as they are.
  cairo_translate(c, r.x, r.y + r.h);
  cairo_scale(c, faktor, -faktor);
  // Below the text, which would otherwise be hidden by the marks of the chosen entries.
  for (const PdfRechteck& g : bild.gewaehlt) fuellen(c, {g.links, g.unten, g.breite(), g.hoehe()}, GEWAEHLT);
  satzMalen(c, bild.zeilen);
  cairo_restore(c);
}

// The one that the saved file has. Where the field gets another shape, it keeps its proportions.
Schalterbild schalterbild(const FormFeld& feld, double breite, double hoehe) {
  const auto& bild = feld.an() ? feld.bildAn : feld.bildAus;
  if (!bild) {
    // Without a picture from the file, one is drawn to the field's own size in points, so it needs
    // no fitting.
    const FeldBilder unseres{feld, breite, hoehe};
    return {feld.typ == FeldTyp::optionsfeld ? unseres.knopf(feld.an()) : unseres.kaestchen(feld.an()),
            {0, 0, breite, hoehe}};
  }
  // A copy, since only its box is changed and the field's own picture must stay as it is.
  Schalterbild aus = *bild;
  if (feld.andersGross() && !gleicheForm(bild->kasten, breite, hoehe))
    aus.kasten = imVerhaeltnis(bild->urkasten, breite / hoehe);
  return aus;
}

// Takes away what the page shows of a button, and leaves what it stands on: some forms have the ring there, or the
// frame at its edge, which must not be taken for the ground of a small box.
void alteMarkeDecken(cairo_t* c, const Rechteck& r, const Schalterbild& alt, uint32_t schrift) {
  // Paints the old picture into a group, where it does not reach the page, and uses its opacity as
  // a stencil for the ground colour. So only the mark's own shape is covered.
  cairo_push_group(c);
  inhaltMalen(c, r, alt);
  const std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)> marke(cairo_pop_group(c),
                                                                                 cairo_pattern_destroy);
  // Borrowed from the pattern, so `marke` must live as long as this is used.
  cairo_surface_t* flaeche = nullptr;
  cairo_pattern_get_surface(marke.get(), &flaeche);
  // A box of 16 by 16 pixels is sampled only in its inner 12 by 12.
  const double rand = std::min(r.b, r.h) / 8;
  const uint32_t grund = grundfarbe(c, {r.x + rand, r.y + rand, r.b - 2 * rand, r.h - 2 * rand}, flaeche, schrift);
  cairo_save(c);
  cairo_rectangle(c, r.x, r.y, r.b, r.h);
  cairo_clip(c);
  nehmen(c, grund);
  constexpr PdfPunkt RUNDUM[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};  // its edge is soft, and may be coloured
  for (const PdfPunkt& weg : RUNDUM) {
    // Four coats, each a pixel off, widen the stencil; where all four are half opaque, they cover
    // about 94 percent.
    cairo_translate(c, weg.x, weg.y);
    cairo_mask(c, marke.get());
    cairo_translate(c, -weg.x, -weg.y);
  }
  cairo_restore(c);
}

// Pages look inverted and grey at night. What is painted over them in the colours of the day goes the same way.
class Nachtbild {
 public:
  // Inverting a second time brings the day's brightness back, as 200 becomes 55 and then 200
  // again. Everything painted until the destructor runs, and every colour that grundfarbe reads,
  // is therefore in day colours. Without `dunkel` the context is null and both ends do nothing.
  Nachtbild(cairo_t* c, const Rechteck& ort, bool dunkel) : _c(dunkel ? c : nullptr), _ort(ort) {
    decken(CAIRO_OPERATOR_DIFFERENCE, WEISS);
  }
  // Grey first, then inverted. As a destructor it also runs on the early returns in feldMalen.
  ~Nachtbild() {
    decken(CAIRO_OPERATOR_HSL_SATURATION, GRAU);
    decken(CAIRO_OPERATOR_DIFFERENCE, WEISS);
  }
  Nachtbild(const Nachtbild&) = delete;

 private:
  void decken(cairo_operator_t wie, uint32_t farbe) const {
    if (!_c) return;
    cairo_save(_c);
    cairo_set_antialias(_c, CAIRO_ANTIALIAS_NONE);  // half a pixel would not come back
    cairo_set_operator(_c, wie);
    fuellen(_c, _ort, farbe);
    cairo_restore(_c);
  }

  cairo_t* const _c;
  const Rechteck _ort;
};

constexpr double FELD_GRIFF = 7, FELD_GRIFF_GROSS = 12;  // pixels

}  // namespace

// Quarter turns from 0 to 3; the mask also brings negative ones into range, as -1 becomes 3. A new
// field takes off the page's own rotation too.
int felddrehung(const SeitenAnsicht& s, const SeitenEintrag& blatt, const FormFeld& feld) {
  const int aufrecht = feld.neu ? int(blatt.seite->rotation()) : 0;
  return (drehung(s) - aufrecht - feld.drehung) & 3;
}

// The order matters: undo the night colours, turn, cover the old look, then paint frame and value.
// Fields that the page already shows correctly are left alone.
void feldMalen(cairo_t* c, const SeitenAnsicht& s, const SeitenEintrag& blatt, const FormFeld& feld,
               const std::vector<FormFeldPtr>& alle, bool dunkel) {
  if (!feld.zuSehen()) return;
  const bool liste = feld.typ == FeldTyp::liste;
  const bool eintraege = liste && feld.quelle && feld.optionen != feld.quelle->optionen;
  const bool beschriftet =
      feld.typ == FeldTyp::schaltflaeche && feld.quelle && feld.beschriftung != feld.quelle->beschriftung;
  const bool text = feld.typ == FeldTyp::text || feld.typ == FeldTyp::datum || feld.typ == FeldTyp::menue || liste;
  // Switches compare their state with the one read, other fields rely on geaendert().
  const bool geaendert = feld.neu || codeVeraltet(blatt, feld, alle) ||
                         (feld.istAuswahl() ? feld.an() != warAn(feld) : feld.geaendert()) ||
                         (text && feld.neuZuSetzen());  // the file will show it in its new format
  if (!geaendert && !feld.andersGross() && !eintraege && !beschriftet) return;
  const int gedreht = felddrehung(s, blatt, feld);
  const Rechteck ort = zuBildschirm(feld.rechteck, s);
  // The field as if upright, with its corner at the origin. Odd quarter turns swap the sides: 20
  // by 100 on the screen becomes 100 by 20 here.
  const Rechteck r{0, 0, gedreht & 1 ? ort.h : ort.b, gedreht & 1 ? ort.b : ort.h};
  // Declared before `danach` and so destroyed after it: its last coats need the untransformed
  // context, because `ort` is in the coordinates of the view.
  const Nachtbild nacht(c, ort, dunkel);
  cairo_save(c);
  // Owns nothing; it calls cairo_restore on every way out, including the returns in the switch.
  const std::unique_ptr<cairo_t, decltype(&cairo_restore)> danach(c, cairo_restore);
  cairo_translate(c, ort.x, ort.y);
  const cairo_matrix_t m = gedrehteFlaeche(gedreht, ort.b, ort.h);
  cairo_transform(c, &m);
  // Grows with the zoom but stays visible when small: 1.5 pixels at factor 2, 0.75 at factor 0.5.
  const double strich = std::max(0.75, 0.75 * s.faktor);
  const auto rahmen = [&] {
    // Moved in by half a line, because a stroke lies on both sides of its path and would stick out
    // of the field.
    rahmenMalen(c, {r.x + strich / 2, r.y + strich / 2, std::max(0.0, r.b - strich), std::max(0.0, r.h - strich)},
                RAHMEN, strich);
  };
  // A font size of 0 means automatic: a share of the height up to a limit in points. With 0.55 and
  // 12 at factor 1, a height of 20 gives 11, and a height of 40 gives 12.
  const auto schrift = [&](double anteil, double hoechstens) {
    return feld.schriftgroesse > 0 ? feld.schriftgroesse * s.faktor : std::min(anteil * r.h, hoechstens * s.faktor);
  };
  // The page below shows the field's frame where it stands: only its old value is covered.
  const bool ganz = feld.neu || feld.andersGross() || feld.istAuswahl() || eintraege;
  const double rahmenbreite = feld.rahmenart == "ohne" ? 1 : std::max(1.0, feld.rahmenbreite);
  // At most a quarter of the height on each side, so that a thick border leaves at least half of
  // it to cover: a border of 5 in a height of 12 counts as 3.
  const double rand = ganz ? 0 : std::min(rahmenbreite * s.faktor, r.h / 4);
  const Rechteck innen{r.x + rand, r.y + rand, std::max(0.0, r.b - 2 * rand), std::max(0.0, r.h - 2 * rand)};
  const auto& alteMarke = warAn(feld) ? feld.bildAn : feld.bildAus;
  // Covering just the mark needs the old picture and an unchanged shape. With a fill colour, a
  // check box is painted over whole instead.
  const bool nurMarke = feld.istAuswahl() && alteMarke && !feld.neu && !feld.andersGross() &&
                        (!feld.fuellfarbe || feld.typ == FeldTyp::optionsfeld);  // round ones fill no corners
  if (nurMarke) alteMarkeDecken(c, r, *alteMarke, feld.schriftfarbe.value_or(SCHWARZ));
  if (!nurMarke && !zeigtNichts(feld)) {
    const bool eigener = feld.neu || feld.andersGross();
    // Colour from the field first, then white for new or reshaped ones; only a field still
    // standing on the page takes its ground from there.
    const uint32_t grund = feld.fuellfarbe ? *feld.fuellfarbe
                           : eigener       ? WEISS
                                           : grundfarbe(c, innen, nullptr, feld.schriftfarbe.value_or(SCHWARZ));
    // The dark edge of the button that PDFium draws into some menus would shine through a single coat.
    for (int i = feld.typ == FeldTyp::menue ? 3 : 1; i > 0; --i) fuellen(c, innen, grund);
  }
  switch (feld.typ) {
    case FeldTyp::kontrollkaestchen:
    case FeldTyp::optionsfeld:
      return inhaltMalen(c, r, schalterbild(feld, r.b / s.faktor, r.h / s.faktor));
    case FeldTyp::barcode:
      // A code without usable content falls through to the placeholder that pictures have.
      if (codeMalen(c, r, s.faktor, feld, alle)) return;
      [[fallthrough]];
    case FeldTyp::bild:
      fuellen(c, r, LEER);
      rahmen();
      return textMalen(
          c, r, aufforderung(feld),
          {.groesse = std::min(0.25 * r.h, 11 * s.faktor), .farbe = AUFFORDERUNG, .zeilen = 3, .waagrecht = 0.5});
    case FeldTyp::schaltflaeche:
      fuellen(c, r, KNOPF);
      rahmen();
      return textMalen(c, r, feld.beschriftung.empty() ? "OK" : feld.beschriftung,
                       {.groesse = schrift(0.55, 12), .waagrecht = 0.5});
    default:
      break;
  }
  // `n` cells need n - 1 dividers. Cells of two pixels or less get none, since the lines would
  // fill the field: at a width of 100, 49 cells are divided and 50 are not.
  for (int i = 1, n = feld.zellen(); i < n && n < r.b / 2; ++i) {
    if (ganz || !feld.wert.empty())
      fuellen(c, {r.x + r.b * i / n - strich / 2, r.y + rand, strich, r.h - 2 * rand}, RAHMEN);
  }
  // Needed where the whole inside was repainted or the page has no such frame; otherwise the
  // page's own frame is still in view. It comes before the value, so the text lies on top.
  if (feld.neu || eintraege || feld.andersGross()) {
    const double b = r.b / s.faktor, h = r.h / s.faktor;
    inhaltMalen(c, r, {FeldBilder{feld, b, h}.rahmen(), {0, 0, b, h}});
  }
  // A signature field gets no value painted; only a new one is labelled.
  if (feld.typ != FeldTyp::unterschrift) return wertMalen(c, r, s.faktor, feld);
  if (feld.neu) textMalen(c, r, tr("Unterschrift"), {.groesse = schrift(0.65, 12), .farbe = GRAU});
}

// A required field left empty outranks a new one in colour. The fill is translucent, so that the
// value below stays readable.
void feldHervorheben(cairo_t* c, const SeitenAnsicht& s, const FormFeld& feld) {
  const bool fehlt = feld.pflichtLeer();
  rahmenMalen(c, zuBildschirm(feld.rechteck, s),
              fehlt      ? FEHLT
              : feld.neu ? AUSWAHL_FARBE
                         : 0x991AA3D6,
              fehlt || feld.neu ? 1.5 : 1, 0x2E1AA3D6);
}

void feldToenen(cairo_t* c, const SeitenAnsicht& s, const FormFeld& feld) {
  fuellen(c, zuBildschirm(feld.rechteck, s), 0x1F1AA3D6);
}

// Handles are centred on the corners and keep their size in pixels at any zoom: one of 7 pixels at
// x = 100 starts at 96.5.
void feldGriffeMalen(cairo_t* c, const SeitenAnsicht& s, const PdfRechteck& feld, bool gross) {
  const Rechteck r = zuBildschirm(feld, s);
  const double g = gross ? FELD_GRIFF_GROSS : FELD_GRIFF;
  for (const double x : {r.x, r.x + r.b})
    for (const double y : {r.y, r.y + r.h}) fuellen(c, {x - g / 2, y - g / 2, g, g}, AUSWAHL_FARBE);
}

// Sits in the upper left corner of the field as seen on the screen, upright and of the same size
// at any rotation or zoom.
void tabNummerMalen(cairo_t* c, const SeitenAnsicht& s, const PdfRechteck& feld, int nummer) {
  constexpr double schrift = 11, hoehe = 15;
  const std::string text = std::to_string(nummer);
  TextFormat format;
  format.fett = true;
  // textBreite is scaled by the font size; the 8 pixels leave 4 on either side of the number.
  const double breite = format.textBreite(text) * schrift + 8;
  const Rechteck r = zuBildschirm(feld, s);
  cairo_new_path(c);
  abgerundet(c, r.x, r.y, breite, hoehe, 3);
  nehmen(c, NUMMER);
  cairo_fill(c);
  ostrel::textMalen(c, {r.x + 4, r.y + 1.5}, text, format, schrift, WEISS);
}

}  // namespace ostrel
