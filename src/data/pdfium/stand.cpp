/*
 * Carries changes made to an annotation in the file back into the application's own model of it.
 * standVon reads what the file says now; standText and standLesen turn the written rectangle and
 * text into a string and back. mitAenderungen compares the two states and applies the difference:
 * colours, then widths and other details, then the place, then the text. For the place, lines and
 * marked rows count before the frame. A null result means that what the file holds no longer fits
 * the annotation's kind.
 */
#include "data/pdfium/stand.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdfium/rohe_seite.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/fremde_worte.h"

namespace ostrel {
namespace {

constexpr double toleranz = 0.5;  // other programs round

// For the kinds excluded here, mitAenderungen does not overwrite the annotation's text but adds a
// changed one as an answer.
bool textIstKommentar(AnmerkungsArt art) {
  return !istMessung(art) && art != AnmerkungsArt::anhang && art != AnmerkungsArt::bild;
}

// Older files do not say what was written; these kinds have it from their text as it is.
bool textStehtImKommentar(AnmerkungsArt art) {
  return textIstKommentar(art) && art != AnmerkungsArt::ton && art != AnmerkungsArt::stempel;
}

// Moves each edge of the point frame by as much as the file's rectangle moved there, then scales
// the points into it. With points from 10 to 110 in a rectangle from 8 to 112 that now ends at
// 212, the frame becomes 10 to 210, and a point at 60 goes to 110.
AnmerkungPtr gestreckt(const Anmerkung& a, const PdfRechteck& alt, const PdfRechteck& neu) {
  const PdfRechteck von = a.rahmen();
  // Line widths and the like around the points stay as they are.
  const PdfRechteck nach{neu.links + von.links - alt.links, neu.unten + von.unten - alt.unten,
                         neu.rechts + von.rechts - alt.rechts, neu.oben + von.oben - alt.oben};
  // One point cannot be stretched, and a rectangle that shrank by more than the frame's own size
  // would turn it inside out; both are only moved, by the top left corner.
  if (a.punkte.size() < 2 || nach.breite() < 0 || nach.hoehe() < 0)
    return a.verschoben(neu.links - alt.links, neu.oben - alt.oben);
  // A vertical or horizontal line has no extent in one direction; factor 1 avoids dividing by
  // zero.
  const double x = von.breite() > 0 ? nach.breite() / von.breite() : 1;
  const double y = von.hoehe() > 0 ? nach.hoehe() / von.hoehe() : 1;
  std::vector<PdfPunkt> punkte = a.punkte;
  for (PdfPunkt& p : punkte) p = {nach.links + (p.x - von.links) * x, nach.unten + (p.y - von.unten) * y};
  return a.mitPunkten(std::move(punkte));
}

bool mitStrichbreite(AnmerkungsArt art) {
  using enum AnmerkungsArt;
  return art == freihand || art == marker || art == linie || art == pfeil || art == streckenzug || art == rechteck ||
         art == ellipse || art == wolke || art == vieleck || art == unterschrift;
}

// What its /L, /Vertices or /InkList got.
std::vector<Linienzug> gezeichnet(const Anmerkung& a) {
  using enum AnmerkungsArt;
  if (a.art == unterschrift) {
    std::vector<Linienzug> aus = a.pdfStriche();
    // Empty strokes would upset the comparison, which goes by the number of lines.
    std::erase_if(aus, [](const Linienzug& l) { return l.empty(); });
    return aus;
  }
  if (a.art == vieleck) {
    std::vector<PdfPunkt> zug = a.punkte;
    // Closes the outline, so A B C becomes A B C A; aufLinien takes the last point off again.
    if (!zug.empty()) zug.push_back(zug.front());
    return {std::move(zug)};
  }
  const bool einLinienzug =
      a.art == freihand || a.art == marker || a.art == linie || a.art == pfeil || a.art == streckenzug;
  return einLinienzug ? std::vector<Linienzug>{a.punkte} : std::vector<Linienzug>();
}

bool anDerselbenStelle(const std::vector<Linienzug>& a, const std::vector<Linienzug>& b) {
  const auto punkte = [](PdfPunkt p, PdfPunkt q) { return abstand(p, q) <= toleranz; };
  return std::ranges::equal(a, b,
                            [&](const Linienzug& l, const Linienzug& m) { return std::ranges::equal(l, m, punkte); });
}

// The annotation on other lines; null when its kind has no such ones.
AnmerkungPtr aufLinien(const Anmerkung& a, const std::vector<Linienzug>& linien) {
  if (a.art != AnmerkungsArt::unterschrift) {
    const bool strecke = a.art == AnmerkungsArt::linie || a.art == AnmerkungsArt::pfeil;
    // Several lines fit only a signature, and a line or arrow must keep its number of points.
    if (linien.size() != 1 || (strecke && linien[0].size() != a.punkte.size())) return nullptr;
    std::vector<PdfPunkt> punkte = linien[0];
    if (a.art == AnmerkungsArt::vieleck) punkte.pop_back();  // back at its beginning
    return a.mitPunkten(std::move(punkte));
  }
  PdfRechteck r = PdfRechteck::ausPunkten(linien.front());
  for (const Linienzug& l : linien) r = r.vereint(PdfRechteck::ausPunkten(l));
  return a.kopie([&](AnmerkungsDaten& neu) {
    // The box around all strokes becomes the frame, and the strokes become fractions of it,
    // counted from the top left downwards. In a box from 100 to 300 across and 400 to 500 up, the
    // point (150, 475) becomes (0.25, 0.25). The rotation is reset because these lines already lie
    // as they are seen.
    neu.punkte = {{r.links, r.oben}, {r.rechts, r.unten}};
    neu.drehung = 0;
    neu.striche = linien;
    for (Linienzug& l : neu.striche)
      for (PdfPunkt& p : l)
        p = {(p.x - r.links) / std::max(r.breite(), 0.01), (r.oben - p.y) / std::max(r.hoehe(), 0.01)};
  });
}

// Where the file says more exactly than by a frame where the annotation is, that counts. `rahmt`: its frame still lies
// around that, however much room it leaves.
struct Ort {
  AnmerkungPtr neu;
  // True ends the search for the place; false lets nachRahmen look at the rectangle as well.
  bool rahmt = false;
};
Ort nachPunkten(const AnmerkungPtr& a, const Stand& jetzt) {
  const auto rahmt = [&](const PdfRechteck& r) {
    const PdfRechteck um = jetzt.rechteck.erweitert(toleranz);
    return um.links <= r.links && um.unten <= r.unten && um.rechts >= r.rechts && um.oben >= r.oben;
  };
  if (istMarkierung(a->art) && !jetzt.zeilen.empty()) {
    const auto gleich = [](const PdfRechteck& r, const PdfRechteck& s) { return r.ungefaehr(s, toleranz); };
    // Rows that are unchanged while the rectangle no longer encloses them mean that only the
    // rectangle was moved, so the frame decides then.
    if (std::ranges::equal(a->markierungsRechtecke(), jetzt.zeilen, gleich)) {
      const std::vector<PdfRechteck> zeilen = a->markierungsRechtecke();
      return {a, std::ranges::all_of(zeilen, rahmt)};
    }
    std::vector<PdfPunkt> punkte;
    for (const PdfRechteck& r : jetzt.zeilen) punkte.insert(punkte.end(), {{r.links, r.oben}, {r.rechts, r.unten}});
    return {a->mitPunkten(std::move(punkte)), true};
  }
  const std::vector<Linienzug> alte = gezeichnet(*a);
  // Without lines on both sides there is nothing to compare, and the frame decides.
  if (alte.empty() || jetzt.linien.empty()) return {a};
  std::vector<Linienzug> neue = jetzt.linien;
  if (neue.size() == alte.size() + a->linienendenFormen().size()) neue.resize(alte.size());  // strokes have them behind
  if (!anDerselbenStelle(alte, neue)) return {aufLinien(*a, neue), true};
  return {a, std::ranges::all_of(alte, [&](const Linienzug& l) { return rahmt(PdfRechteck::ausPunkten(l)); })};
}

AnmerkungPtr nachRahmen(const AnmerkungPtr& a, const std::optional<Stand>& geschrieben, const PdfRechteck& neu,
                        double dicker) {
  // A thicker line widens the rectangle without any move: 2 more in width adds 1 on each side,
  // which is added here so that it does not count as stretching.
  const PdfRechteck alt = (geschrieben ? geschrieben->rechteck : a->umriss()).erweitert(geschrieben ? dicker / 2 : 0);
  const double breiter = std::fabs(neu.breite() - alt.breite()), hoeher = std::fabs(neu.hoehe() - alt.hoehe());
  if (geschrieben && (breiter > toleranz || hoeher > toleranz)) return gestreckt(*a, alt, neu);
  // How large text is depends on the fonts that the program had which wrote it.
  if (!geschrieben && (a->art == AnmerkungsArt::text || breiter > 3 || hoeher > 3)) return a;
  const PdfPunkt weg = neu.mitte() - alt.mitte();
  // If one edge stays and the width differs by 2, the centre shifts by 1 although nothing was
  // moved; hence half the difference is added to the tolerance, and only more than 1.5 counts.
  const bool bewegt = std::fabs(weg.x) > toleranz + breiter / 2 || std::fabs(weg.y) > toleranz + hoeher / 2;
  return bewegt ? a->verschoben(weg.x, weg.y) : a;
}

AnmerkungPtr amNeuenOrt(const AnmerkungPtr& a, const std::optional<Stand>& geschrieben, const Stand& jetzt,
                        double dicker) {
  const Ort ort = nachPunkten(a, jetzt);
  if (ort.rahmt || !ort.neu) return ort.neu;
  const PdfRechteck& neu = jetzt.rechteck;
  // A rectangle without extent says nothing about the place, so the annotation stays where it was.
  return neu.breite() > 0 && neu.hoehe() > 0 ? nachRahmen(a, geschrieben, neu, dicker) : a;
}

AnmerkungPtr inNeuenFarben(const AnmerkungPtr& a, const Stand& jetzt) {
  return a->kopie([&](AnmerkungsDaten& neu) {
    if (jetzt.farbe && !fastGleich(*jetzt.farbe, a->farbe)) neu.farbe = *jetzt.farbe;
    // Without a fill colour of its own the line colour stands in, here already the new one: if
    // both turn from red to blue in the file, no separate fill colour is set.
    if (fuellbar(a->art) && jetzt.fuellung && !fastGleich(*jetzt.fuellung, neu.fuellfarbe.value_or(neu.farbe)))
      neu.fuellfarbe = jetzt.fuellung;
    if (hatDeckkraft(a->art) && jetzt.deckkraft && std::fabs(*jetzt.deckkraft - a->deckkraft) > 0.01)
      neu.deckkraft = std::clamp(*jetzt.deckkraft, 0.0, 1.0);
  });
}

// Widths, line ends and what else is no colour, and the words beside the text.
AnmerkungPtr mitAngaben(const AnmerkungPtr& a, const std::optional<Stand>& geschrieben, const Stand& jetzt) {
  constexpr int gedruckt = 4, nurLesen = 64, gesperrt = 128;
  const bool korrektur = a->art == AnmerkungsArt::einfuegen || a->art == AnmerkungsArt::ersetzen;
  return a->kopie([&](AnmerkungsDaten& neu) {
    if (mitStrichbreite(a->art) && jetzt.breite && std::fabs(*jetzt.breite - a->breite) > 0.05)
      neu.breite = std::clamp(*jetzt.breite, 0.0, 1000.0);
    if (jetzt.enden && a->endenWaehlbar() && *jetzt.enden != std::pair(a->linienAnfang(), a->linienEnde()))
      std::tie(neu.anfang, neu.ende) = *jetzt.enden;
    if (jetzt.merkmale) {
      // Either bit locks the annotation: 68 is 64 + 4 and gives locked and printable, 0 gives
      // neither.
      neu.gesperrt = *jetzt.merkmale & (nurLesen | gesperrt);
      neu.druckbar = *jetzt.merkmale & gedruckt;
    }
    // What is missing was taken out, unless an older version wrote the file.
    if (jetzt.autor || geschrieben) neu.autor = jetzt.autor.value_or("");
    if (jetzt.ebene || geschrieben) neu.ebene = jetzt.ebene.value_or("");
    const std::string betreff = jetzt.betreff.value_or(a->betreff);
    // Unlike author and layer, a missing subject leaves the old one. While the annotation has
    // none, one that merely names its kind is not taken over.
    if (!korrektur && betreff != a->betreff && !(a->betreff.empty() && sagtIrgendwo(bezeichnungVon(a->art), betreff)))
      neu.betreff = betreff;
  });
}

Linienende linienende(const PdfObjekte& roh, const PdfWert& name) {
  const std::string wort = roh.aufloesen(name).name();
  // Drops the slash in front of the name; substr(1) on an empty string would throw.
  return linienendeAusPdf(std::string_view(wort).substr(wort.empty() ? 0 : 1));
}

std::optional<double> strichbreite(const PdfObjekte& roh, const PdfWert& a) {
  // /BS goes before /Border, and without /W it means a width of 1, the default in PDF.
  if (const PdfWert stil = roh.dict(a["/BS"]); !stil.istNull()) return roh.zahl(stil["/W"]).value_or(1);
  const PdfWert rand = roh.array(a["/Border"]);
  return rand.size() > 2 ? roh.zahl(rand[2]) : std::nullopt;
}

// Some give groups of layers; the first one is the annotation's own.
std::optional<std::string> ebene(const PdfObjekte& roh, const PdfWert& a) {
  PdfWert gruppe = roh.dict(a["/OC"]);
  if (gruppe.hat("/OCGs")) {
    const PdfWert alle = roh.array(gruppe["/OCGs"]);
    // /OCGs may also be a single group instead of an array.
    gruppe = roh.dict(alle.size() > 0 ? alle[0] : gruppe["/OCGs"]);
  }
  return gruppe.hat("/Name") ? std::optional(getrimmt(textLesen(roh, gruppe, "/Name"))) : std::nullopt;
}

}  // namespace

// Entries that the file lacks stay empty, which the comparisons take as no statement. The target
// of a link is not read here, yet mitAenderungen returns null for a link without one.
Stand standVon(const PdfObjekte& roh, const PdfWert& a, PdfPunkt ursprung) {
  const auto text = [&](const char* schluessel) {
    return a.hat(schluessel) ? std::optional(textLesen(roh, a, schluessel)) : std::nullopt;
  };
  Stand s{.rechteck = rechteckLesen(roh, a, ursprung),
          .text = mitZeilenenden(textLesen(roh, a, "/Contents")),
          .breite = strichbreite(roh, a),
          .linien = gezeichneteLinien(roh, a, ursprung),
          .zeilen = markierteZeilen(roh, a, ursprung),
          .autor = text("/T"),
          .betreff = text("/Subj"),
          .ebene = ebene(roh, a)};
  if (!roh.wert(a, "/Subtype").istName("/Stamp")) {  // these have their colours in their picture
    s.farbe = farbeLesen(roh, roh.array(a["/C"]).liste());
    s.fuellung = farbeLesen(roh, roh.array(a["/IC"]).liste());
    s.deckkraft = roh.zahl(a["/CA"]);
  }
  if (const PdfWert enden = roh.array(a["/LE"]); enden.size() == 2)
    s.enden.emplace(linienende(roh, enden[0]), linienende(roh, enden[1]));
  if (const auto merkmale = roh.wert(a, "/F").ganz()) s.merkmale = int(*merkmale);
  return s;
}

bool fastGleich(Farbe a, Farbe b) {
  // Compares the three lowest bytes one by one: 0x10 and 0x12 pass as equal, 0x10 and 0x13 do not.
  // Higher bits are ignored.
  for (const int schub : {0, 8, 16})
    if (std::abs(int(a >> schub & 255) - int(b >> schub & 255)) > 2) return false;
  return true;
}

// Only rectangle and text are kept, so nothing else may be expected of a written state that was
// read back. The text may have line breaks, as standLesen splits at the first one.
std::string standText(const Stand& stand) {
  const PdfRechteck& r = stand.rechteck;
  return zahlText(r.links, 2) + ' ' + zahlText(r.unten, 2) + ' ' + zahlText(r.rechts, 2) + ' ' + zahlText(r.oben, 2) +
         '\n' + stand.text;
}

std::optional<Stand> standLesen(std::string_view text) {
  const size_t ende = text.find('\n');
  if (ende == std::string_view::npos) return {};
  const std::vector<std::string> zahlen = geteilt(text.substr(0, ende), " ");
  if (zahlen.size() != 4) return {};
  double werte[4];
  for (size_t i = 0; i < 4; ++i) {
    const std::optional<double> zahl = zahlLesen(zahlen[i]);
    if (!zahl) return {};
    werte[i] = *zahl;
  }
  // Relies on rectangle and text being the first members of Stand, and on the order left, bottom,
  // right, top that standText writes.
  return Stand{{werte[0], werte[1], werte[2], werte[3]}, std::string(text.substr(ende + 1))};
}

AnmerkungPtr mitAenderungen(AnmerkungPtr a, const std::optional<Stand>& geschrieben, const Stand& jetzt,
                            const Antwort& alsAntwort) {
  // Taken before mitAngaben replaces it, because the place needs the difference in width.
  const double breite = a->breite;
  a = mitAngaben(inNeuenFarben(a, jetzt), geschrieben, jetzt);
  a = amNeuenOrt(a, geschrieben, jetzt, a->breite - breite);
  if (!a) return nullptr;
  if (a->art == AnmerkungsArt::link) {  // its text is the address
    if (!jetzt.ziel) return nullptr;
    return a->kopie([&](AnmerkungsDaten& neu) {
      if (getrimmt(neu.text) != *jetzt.ziel) neu.text = *jetzt.ziel;
    });
  }
  const bool kommentar = textIstKommentar(a->art);
  // Without a written state only a text that is there can count; with one, an emptied comment
  // empties the annotation's text too.
  if (!geschrieben && (!textStehtImKommentar(a->art) || jetzt.text.empty())) return a;
  // Compares with what was written, since /Contents need not equal the annotation's own text for
  // every kind.
  if (jetzt.text == (geschrieben ? geschrieben->text : a->text)) return a;
  return a->kopie([&](AnmerkungsDaten& neu) {
    if (kommentar) {
      neu.text = jetzt.text;
    } else if (!jetzt.text.empty()) {
      neu.antworten.push_back(alsAntwort);
    }
  });
}

}  // namespace ostrel
