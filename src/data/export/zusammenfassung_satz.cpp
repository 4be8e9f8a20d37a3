// The pages of a summary.
#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/export/zusammenfassung.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "engine/dokument.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using namespace satz;

// Sizes in points, shared by the layouts. KOPF is the height kept free for the heading that kopf()
// sets, so a larger heading font or gap there needs a larger KOPF here.
constexpr double MARKE = 14, ABSTAND = 6, KOPF = 30;

std::string zeilenText(const ZusammenfassungsZeile& z, const ZusammenfassungsOptionen& o) {
  std::vector<std::string> angaben;
  // An empty value is dropped while leereIgnorieren is set; otherwise it is shown as a dash, with
  // its prefix if it has one.
  const auto angabe = [&](bool zeigen, const std::string& vorsatz, const std::string& wert) {
    if (!zeigen || (wert.empty() && o.leereIgnorieren)) return;
    angaben.push_back((vorsatz.empty() ? "" : tr(vorsatz) + ": ") + (wert.empty() ? "–" : wert));
  };
  angabe(o.typ, "", z.art);
  angabe(o.seite, "Seite", std::to_string(z.seite + 1));
  angabe(o.autor, "", z.autor);
  // A subject that merely repeats the type counts as empty.
  angabe(o.betreff, "Betreff", z.betreff == z.art ? "" : z.betreff);
  angabe(o.datum, "", z.datum ? anmerkungsZeit(*z.datum) : "");
  angabe(o.status, "", z.status.empty() ? "" : tr(z.status));
  angabe(o.ebene, "Ebene", z.ebene);

  // Cut by code points, since cutting the UTF-8 bytes could split a character. 400 characters stay
  // whole; 401 become 399 and an ellipsis.
  const std::u32string inhalt = zuUtf32(z.inhalt);
  std::vector<std::string> zeilen{verbunden(angaben, " · "),
                                  inhalt.size() > 400 ? zuUtf8(inhalt.substr(0, 399)) + "…" : z.inhalt};
  for (const Antwort& a : z.antworten) {
    if (o.antworten) zeilen.push_back("» " + (a.autor.empty() ? "" : a.autor + ": ") + a.text);
  }
  // Without this a comment that has no text, or no details to show, would leave a blank line.
  std::erase(zeilen, "");
  return verbunden(zeilen, "\n");
}

void markeMalen(Stift& s, int nummer, double x, double y) {  // its centre
  // cairo_arc joins the arc to a current point by a line, so a path left over from earlier drawing
  // has to go first.
  cairo_new_path(s.cr);
  cairo_arc(s.cr, x, y, MARKE / 2, 0, 2 * M_PI);
  cairo_set_source_rgb(s.cr, 211 / 255.0, 47 / 255.0, 47 / 255.0);
  cairo_fill(s.cr);
  const Absatz zahl{.teile = {{.text = std::to_string(nummer), .farbe = 0xFFFFFFFF}},
                    .groesse = nummer >= 100 ? 5.5 : 7,
                    .fett = true,
                    .buendig = Buendig::mitte};
  // The text box is two markers wide and starts one marker left of x, so the centred number sits
  // on x and has room beyond the circle.
  s.text(zahl, x - MARKE, y - s.texthoehe(zahl, 2 * MARKE) / 2, 2 * MARKE);
}

// A marker with its number, and the text beside it.
Tabelle nummeriert(int nummer, const std::string& text, double groesse, double nach = 5) {
  // The drawing runs when the PDF is written, long after this returns, so it holds the number by
  // value.
  return {.spalten = {{MARKE + ABSTAND}, {}},
          .zeilen = {{{Zeichnung{MARKE, MARKE, [nummer](Stift& s) { markeMalen(s, nummer, MARKE / 2, MARKE / 2); }}},
                      {Absatz{.teile = {{.text = text}}, .groesse = groesse, .nach = nach}}}}};
}

// One page with its comments. The order of zeilen is the numbering: row i carries marker i + 1 in
// the picture, and the texts beside it must count the same way.
struct Seitenbild {
  std::vector<ZusammenfassungsZeile> zeilen;
  double breite = 0, hoehe = 0;          // of the page
  double bildBreite = 0, bildHoehe = 0;  // as printed
  Bytes jpeg{};                          // empty: the page could not be drawn

  PdfPunkt marke(const ZusammenfassungsZeile& z) const {
    // Keeps the whole circle inside the picture: at a printed width of 300, a place at 1 moves to
    // 7 and one at 299 to 293. The lower bound is applied last, so a picture narrower than a
    // marker still gives 7, where std::clamp would have crossed bounds.
    const auto innen = [](double wert, double ganz) { return std::max(std::min(wert, ganz - MARKE / 2), MARKE / 2); };
    return {innen(z.stelle.x / breite * bildBreite, bildBreite), innen(z.stelle.y / hoehe * bildHoehe, bildHoehe)};
  }

  void malen(Stift& s) const {
    // Frame and markers are drawn even without a picture, so the places can still be found. The
    // markers come last to lie on top.
    if (!jpeg.empty()) s.bild(jpeg, 0, 0, bildBreite, bildHoehe);
    cairo_set_source_rgb(s.cr, 158 / 255.0, 158 / 255.0, 158 / 255.0);
    cairo_set_line_width(s.cr, 0.5);
    cairo_rectangle(s.cr, 0, 0, bildBreite, bildHoehe);
    cairo_stroke(s.cr);
    for (size_t i = 0; i < zeilen.size(); ++i) {
      const PdfPunkt ort = marke(zeilen[i]);
      markeMalen(s, int(i) + 1, ort.x, ort.y);
    }
  }
};
using SeitenbildPtr = std::shared_ptr<const Seitenbild>;

// Collects the blocks of one document in _d. Either liste() or leer() is called once, or
// nebenBild() or mitLinien() once for each page with comments; fertig() comes last because it
// moves the document out.
class Zusammenfassung {
 public:
  Zusammenfassung(const ZusammenfassungsOptionen& o, const std::string& titel)
      : _o(o), _titel(titel), _innen{o.seitenFormat().breite - 56, o.seitenFormat().hoehe - 56} {
    _d = {.titel = tr("Kommentare {0}", {titel}), .blatt = o.seitenFormat()};
  }

  void liste(std::vector<ZusammenfassungsZeile> zeilen) {
    // The title is copied into the closure, which is called after fertig() has moved _d away.
    _d.kopf = [titel = _d.titel](int, int) -> std::vector<Block> {
      return {Absatz{.teile = {{.text = titel}}, .groesse = 12, .fett = true, .nach = 8}};
    };
    int nummer = 0;
    for (const auto& [titel, gruppe] : zusammenfassungsGruppen(std::move(zeilen), _o)) {
      // No break before the first group, which would otherwise be pushed off the page it starts
      // on. The numbers run on across the groups.
      if (nummer > 0 && _o.neueSeiteJeGruppe) _d.inhalt.push_back(Umbruch{});
      if (!titel.empty()) {
        _d.inhalt.push_back(Absatz{.teile = {{.text = titel + " (" + std::to_string(gruppe.size()) + ")"}},
                                   .groesse = 11,
                                   .fett = true,
                                   .vor = 8,
                                   .nach = 4,
                                   .tiefe = 1});
      }
      for (const ZusammenfassungsZeile& z : gruppe) _d.inhalt.push_back(nummeriert(++nummer, zeilenText(z, _o), 9));
    }
  }

  // The page's picture and its comments beside it, on as many pages as the texts need.
  void nebenBild(const SeitenbildPtr& b) {
    // The row limit grows with the sheet: an inner height of 539.28, A4 lying on its side less 56,
    // gives 22 rows. Very low sheets still allow 4.
    const size_t hoechstens = size_t(std::max(std::floor(_innen.hoehe * 22 / 539.28), 4.0));
    const double breite = _innen.breite - b->bildBreite - MARKE, platz = _innen.hoehe - KOPF + 5, eng = 2;
    for (size_t erste = 0; erste < b->zeilen.size();) {
      size_t ende = erste;
      double hoch = 0;
      for (; ende < b->zeilen.size() && ende - erste < hoechstens; ++ende) {
        // Measured without a gap below, as the gap is known only once the rows of this sheet are
        // chosen. The number 1 stands in for the real one, since the marker's size does not depend
        // on it.
        const double zeile = hoehe({nummeriert(1, zeilenText(b->zeilen[ende], _o), 8.5, 0)}, breite);
        // The first row is taken even if it is too high, or the outer loop would never advance.
        // With 514.28 points of room and rows of 60, eight need 496 with their narrow gaps and a
        // ninth would need 558, so eight are taken.
        if (ende > erste && hoch + zeile + eng * double(ende - erste + 1) > platz) break;
        hoch += zeile;
      }
      // Spreads what is left over the rows: (514.28 - 480) / 8 gives about 4.3 each. A single row
      // that is too high leaves a negative rest and gets the narrow gap.
      const double abstand = std::clamp((platz - hoch) / double(ende - erste), eng, 5.0);
      Zelle texte;
      // Moves erste up to ende, which also advances the outer loop. Numbers go on over the
      // following sheets, matching the markers in the repeated picture.
      for (; erste < ende; ++erste) {
        texte.push_back(nummeriert(int(erste) + 1, zeilenText(b->zeilen[erste], _o), 8.5, abstand));
      }
      kopf(*b);
      _d.inhalt.push_back(Tabelle{
          .spalten = {{b->bildBreite}, {MARKE}, {}},
          .zeilen = {
              {{Zeichnung{b->bildBreite, b->bildHoehe, [b](Stift& s) { b->malen(s); }}}, {}, std::move(texte)}}});
    }
  }

  // Each comment is joined to its place by a line.
  void mitLinien(const SeitenbildPtr& b) {
    const double feld = _innen.hoehe - KOPF, links = b->bildBreite + 36;
    // At least 18 points for each comment, more than the 14 of a marker, so neighbouring markers
    // do not touch. A field of 509.28 takes 28 comments.
    const size_t jeSeite = size_t(std::max(std::floor(feld / 18), 1.0));
    for (size_t erste = 0; erste < b->zeilen.size(); erste += jeSeite) {
      const size_t anzahl = std::min(jeSeite, b->zeilen.size() - erste);
      // The comments share the height evenly up to 48 points: 28 of them get about 18.2 each, five
      // get 48.
      const double hoehe = std::min(feld / double(anzahl), 48.0), breite = _innen.breite - links;
      std::vector<Absatz> texte;
      // 48 points hold four lines, 18.2 only one. With a single line the breaks are replaced by
      // dots, so that the content can follow the details instead of being cut off after them.
      const int zeilen = std::max(int(hoehe / 10.5), 1);
      for (size_t j = 0; j < anzahl; ++j) {
        const std::string text = zeilenText(b->zeilen[erste + j], _o);
        texte.push_back(
            {.teile = {{.text = zeilen > 1 ? text : ersetzt(text, "\n", " · ")}}, .groesse = 8, .hoechstens = zeilen});
      }
      kopf(*b);
      // Captures copies and the shared picture but no member of this object, because it runs after
      // fertig(). The picture shows the markers of all the page's comments, while lines are drawn
      // just for those listed on this sheet.
      _d.inhalt.push_back(Zeichnung{_innen.breite, feld, [=](Stift& s) {
                                      b->malen(s);
                                      for (size_t j = 0; j < texte.size(); ++j) {
                                        // The middle of the comment's band: 24, 72, 120 at a
                                        // height of 48. Line end, marker and text are all aligned
                                        // to it.
                                        const double mitte = (double(j) + 0.5) * hoehe;
                                        const PdfPunkt ort = b->marke(b->zeilen[erste + j]);
                                        cairo_set_source_rgb(s.cr, 211 / 255.0, 47 / 255.0, 47 / 255.0);
                                        cairo_set_line_width(s.cr, 0.6);
                                        cairo_move_to(s.cr, ort.x, ort.y);
                                        cairo_line_to(s.cr, links - 3, mitte);
                                        cairo_stroke(s.cr);
                                        markeMalen(s, int(erste + j) + 1, links + MARKE / 2, mitte);
                                        const double platz = breite - MARKE - ABSTAND;
                                        s.text(texte[j], links + MARKE + ABSTAND,
                                               mitte - s.texthoehe(texte[j], platz) / 2, platz);
                                      }
                                    }});
    }
  }

  void leer() { _d.inhalt = {Absatz{.teile = {{.text = tr("Keine Kommentare.")}}}}; }

  Dokument fertig() { return std::move(_d); }

 private:
  // Starts a new sheet, so it must be called before that sheet's content is added. It reads
  // zeilen[0] and therefore needs a page with at least one comment; the count is that of the whole
  // page, even on a follow-on sheet.
  void kopf(const Seitenbild& b) {
    const std::string text = tr("{0}, Seite {1}: {2}", {_titel, std::to_string(b.zeilen[0].seite + 1),
                                                        tr("{0} Kommentar(e)", {std::to_string(b.zeilen.size())})});
    _d.inhalt.push_back(Umbruch{});
    _d.inhalt.push_back(Absatz{.teile = {{.text = text}}, .groesse = 12, .fett = true, .nach = 10, .hoechstens = 1});
  }

  // A reference: the options must outlive this object.
  const ZusammenfassungsOptionen& _o;
  const std::string _titel;
  const Seitenmasse _innen;
  Dokument _d;
};

Aufgabe<SeitenbildPtr> seitenbild(PdfPagePtr seite, Blatt blatt, std::vector<ZusammenfassungsZeile> zeilen) {
  const Seitenmasse m{seite->width(), seite->height()};
  // The picture takes at most 52 % of the inner width and must fit below the heading. An upright
  // A4 page on A4 lying on its side is limited by the height: 509.28 / 841.89, about 0.6, makes it
  // 360 points wide.
  const double s = std::min((blatt.breite - 56) * 0.52 / m.breite, (blatt.hoehe - 56 - KOPF) / m.hoehe);
  Seitenbild b{std::move(zeilen), m.breite, m.hoehe, m.breite * s, m.hoehe * s};
  // 2.5 pixels for each printed point, so 360 points become 900 pixels; the cap bounds memory on
  // large sheets. The height follows from the rounded width to keep the proportions.
  const double breite = std::clamp(std::round(b.bildBreite * 2.5), 1.0, 2400.0);
  const std::optional<PdfImage> bild =
      co_await seite->render({.fullWidth = breite,
                              .fullHeight = std::max(1.0, std::round(m.hoehe * breite / m.breite)),
                              .priority = PdfPageRenderPriority::normal});
  // Without a rendered image jpeg stays empty and malen() leaves the picture out. The encoding
  // runs in the background on its own copy of the image handle.
  if (bild) {
    b.jpeg = co_await imHintergrund([bild] {
      return jpegAusBgra(
          bild->width, bild->height, [&](int y) { return bild->pixels.get() + size_t(y) * bild->stride(); }, 80);
    });
  }
  co_return std::make_shared<const Seitenbild>(std::move(b));
}

}  // namespace

Aufgabe<Bytes> kommentarZusammenfassung(Bytes pdf, SeitenListe eintraege, std::string name,
                                        std::function<void(int, int)> fortschritt, ZusammenfassungsOptionen optionen,
                                        std::optional<SeitenWahl> seiten, Sichtbar sichtbar) {
  // An empty filter lets hidden comments through.
  if (optionen.unsichtbare) sichtbar = {};
  std::vector<std::vector<ZusammenfassungsZeile>> seitenweise;
  for (int i = 0; i < int(eintraege.size()); ++i) {
    if (seiten && !seiten->contains(i)) continue;
    std::vector<ZusammenfassungsZeile> zeilen = seitenKommentare(*eintraege[size_t(i)], i, sichtbar);
    // Pages without comments are dropped here; kopf() and the loop below rely on a first row being
    // there.
    if (!zeilen.empty()) seitenweise.push_back(std::move(zeilen));
  }
  Zusammenfassung aus(optionen, optionen.titelFuer(name));
  if (seitenweise.empty()) {
    aus.leer();
  } else if (optionen.layout == ZfLayout::nurAnmerkungen) {
    std::vector<ZusammenfassungsZeile> alle;
    for (auto& zeilen : seitenweise) std::ranges::move(zeilen, std::back_inserter(alle));
    aus.liste(std::move(alle));
  } else {
    const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(pdf);
    // Pages are set one by one, so grouping is switched off. This yields exactly one group, which
    // is why [0] is enough below, and the chosen sorting still applies.
    ZusammenfassungsOptionen ohneGruppe = optionen;
    ohneGruppe.gruppe.reset();
    for (size_t i = 0; i < seitenweise.size(); ++i) {
      // Read before the rows are moved out below. The entry's index is used as the page index in
      // the saved PDF, so both must have the same page order.
      const size_t index = size_t(seitenweise[i][0].seite);
      if (index >= dokument->pages().size()) continue;
      // Counts pages with comments, not pages of the document: with comments on pages 3 and 7 it
      // reports 1 of 2 and 2 of 2.
      if (fortschritt) fortschritt(int(i) + 1, int(seitenweise.size()));
      auto zeilen = zusammenfassungsGruppen(std::move(seitenweise[i]), ohneGruppe)[0].second;
      const SeitenbildPtr bild =
          co_await seitenbild(dokument->pages()[index], optionen.seitenFormat(), std::move(zeilen));
      optionen.layout == ZfLayout::durchnummeriert ? aus.nebenBild(bild) : aus.mitLinien(bild);
    }
    // The pictures are JPEG data of their own by now, so the source can be closed before the
    // summary is written.
    co_await dokument->dispose();
  }
  // fertig() runs while the closure is being built, so the background task owns the document and
  // shares nothing with aus.
  co_return co_await imHintergrund([d = aus.fertig()] { return satz::pdf(d); });
}

}  // namespace ostrel
