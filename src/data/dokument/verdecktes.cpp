#include "data/dokument/verdecktes.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "data/dokument/verborgene_feldtexte.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rechteck.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/pdfium.h"
#include "engine/pdfium_griffe.h"
#include "grund/geometrie.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Vielecke = std::vector<std::vector<PdfPunkt>>;
constexpr Farbe FAST_SCHWARZ = 0xC0C0C0;  // none of these bits

// Mixed with the page like a highlighter's colour, only black hides what is there.
bool deckt(const Anmerkung& a, Farbe farbe) {
  const Mischmodus m = hatMischmodus(a.art) ? a.mischmodus : a.objektMischmodus;
  return farbe >> 24 == 0xFF &&
         (m == Mischmodus::normal || (m == Mischmodus::multiplizieren && (farbe & FAST_SCHWARZ) == 0));
}

std::vector<PdfPunkt> vieleck(const PdfRechteck& r) {
  return {{r.links, r.unten}, {r.rechts, r.unten}, {r.rechts, r.oben}, {r.links, r.oben}};
}

void strich(const std::vector<PdfPunkt>& zug, double breite, Vielecke& aus) {
  const double halb = breite / 2;
  for (size_t i = 0; i + 1 < zug.size(); ++i) {
    const PdfPunkt a = zug[i], b = zug[i + 1];
    const double laenge = abstand(a, b);
    const PdfPunkt entlang = laenge > 0 ? (b - a) * (halb / laenge) : PdfPunkt{halb, 0}, quer{-entlang.y, entlang.x};
    aus.push_back({a - entlang - quer, b + entlang - quer, b + entlang + quer, a - entlang + quer});
  }
}

// What the shape paints so that nobody can look through it. Photos and callouts are there to be seen, whatever lies
// below them: that of a signature often the word "Unterschrift".
void deckendes(const Anmerkung& a, Vielecke& aus) {
  if (a.deckkraft < 1 || !a.druckbar) return;
  switch (a.art) {
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::ellipse:
    case AnmerkungsArt::vieleck:
      if (a.gefuellt && deckt(a, a.flaechenFarbe())) aus.push_back(a.flaechenKontur());
      return;
    case AnmerkungsArt::textkasten:
      if (deckt(a, a.farbe)) aus.push_back(a.flaechenKontur());
      return;
    case AnmerkungsArt::hervorheben:
      if (deckt(a, a.farbe))
        for (const PdfRechteck& r : a.markierungsRechtecke()) aus.push_back(vieleck(r));
      return;
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::streckenzug:
      if (deckt(a, a.farbe)) strich(a.punkte, a.breite, aus);
      return;
    default:
      return;
  }
}

// Of other programs' shapes nobody knows how transparent they are: only bars count.
void deckendes(const FremdeAnmerkung& f, Vielecke& aus) {
  const auto schwarz = [](std::optional<Farbe> farbe) { return farbe && (*farbe & FAST_SCHWARZ) == 0; };
  if (f.entfernt || f.versteckt) return;
  if ((f.typ == FPDF_ANNOT_SQUARE || f.typ == FPDF_ANNOT_FREETEXT) && schwarz(f.fuellung))
    aus.push_back(vieleck(f.kasten.leer() ? f.rechteck : f.kasten));
  if (f.typ == FPDF_ANNOT_HIGHLIGHT && schwarz(f.farbe))
    for (const PdfRechteck& r : f.bereiche) aus.push_back(vieleck(r));
}

// Which points of a page are covered, by all shapes together: names are also scribbled over.
class Decke {
 public:
  Decke(const Vielecke& formen, const PdfRechteck& blatt) : _ort(PdfRechteck::ausPunkten({})) {
    for (const auto& f : formen) _ort = _ort.vereint(f);
    _ort = {std::max(_ort.links, blatt.links), std::max(_ort.unten, blatt.unten), std::min(_ort.rechts, blatt.rechts),
            std::min(_ort.oben, blatt.oben)};
    if (_ort.leer()) return;
    _breite = int(std::ceil(_ort.breite()));
    _hoehe = int(std::ceil(_ort.hoehe()));
    _da.resize(size_t(_breite) * size_t(_hoehe));
    for (const auto& f : formen) malen(f);
  }

  const PdfRechteck& ort() const { return _ort; }
  // Under handwriting nothing disappears: its pages need not be loaded.
  bool verbirgtWorte() const {
    constexpr int kleinstes = 6;                                // points, in both directions
    std::vector<int> davor(size_t(_breite) + 1), hier = davor;  // the largest square that ends at each point
    for (int y = 0; y < _hoehe; ++y) {
      for (size_t x = 1; x < hier.size(); ++x) {
        const bool da = _da[size_t(y) * size_t(_breite) + x - 1];
        hier[x] = da ? 1 + std::min({hier[x - 1], davor[x], davor[x - 1]}) : 0;
        if (hier[x] >= kleinstes) return true;
      }
      std::swap(davor, hier);
    }
    return false;
  }
  bool ueber(PdfPunkt p) const {
    const double x = std::floor(p.x - _ort.links), y = std::floor(p.y - _ort.unten);
    return x >= 0 && y >= 0 && x < _breite && y < _hoehe && _da[size_t(y) * size_t(_breite) + size_t(x)];
  }
  // What shines out at the edges of a letter does not tell which one it is.
  bool verbirgt(const PdfRechteck& buchstabe) const {
    constexpr int raster = 6, genug = 30;
    int da = 0;
    for (int i = 0; i < raster * raster; ++i)
      da += ueber(rahmenPunkt(buchstabe, 0, (i % raster + 0.5) / raster, (i / raster + 0.5) / raster));
    return da >= genug;
  }

 private:
  void malen(const std::vector<PdfPunkt>& v) {
    if (v.empty()) return;
    const PdfRechteck r = PdfRechteck::ausPunkten(v);
    const int von = int(std::clamp(std::floor(r.unten - _ort.unten), 0.0, double(_hoehe))),
              bis = int(std::clamp(std::ceil(r.oben - _ort.unten), 0.0, double(_hoehe)));
    for (int y = von; y < bis; ++y) {
      const double mitte = _ort.unten + y + 0.5;
      std::vector<double> schnitte;
      PdfPunkt a = v.back();
      for (const PdfPunkt b : v) {
        if ((a.y > mitte) != (b.y > mitte)) schnitte.push_back(a.x + (mitte - a.y) / (b.y - a.y) * (b.x - a.x));
        a = b;
      }
      std::ranges::sort(schnitte);
      for (size_t i = 0; i + 1 < schnitte.size(); i += 2) {
        const auto spalte = [&](double x) {
          return long(std::clamp(std::round(x - _ort.links), 0.0, double(_breite)));
        };
        const auto zeile = _da.begin() + long(y) * _breite;
        std::fill(zeile + spalte(schnitte[i]), zeile + spalte(schnitte[i + 1]), true);
      }
    }
  }

  PdfRechteck _ort;
  int _breite = 0, _hoehe = 0;
  std::vector<bool> _da;
};

// Words and what stands between them. Lines to write on say nothing, nor does the end of a label that a box grazes.
std::vector<PdfRechteck> worteDarunter(FPDF_PAGE seite, const Decke& decke) {
  struct Wort {
    PdfRechteck ort;
    int buchstaben;
    bool angeschnitten;  // its word goes on in the open
  };
  struct Zeichen {
    PdfRechteck ort;
    bool buchstabe, verborgen;
  };
  std::vector<Wort> worte;
  std::optional<Zeichen> davor;
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const TextseitenGriff text(FPDFText_LoadPage(seite));
  for (int i = 0, n = text ? FPDFText_CountChars(text.get()) : 0; i < n; ++i) {
    double links = 0, rechts = 0, unten = 0, oben = 0;
    if (FPDFText_IsGenerated(text.get(), i) == 1 ||
        !FPDFText_GetCharBox(text.get(), i, &links, &rechts, &unten, &oben) || links >= rechts || unten >= oben)
      continue;
    const PdfRechteck r = PdfRechteck{links, unten, rechts, oben}.verschoben(-ursprung.x, -ursprung.y);
    const Zeichen z{r, bool(u_isalnum(UChar32(FPDFText_GetUnicode(text.get(), i)))), decke.verbirgt(r)};
    const bool naechstes = davor && std::fabs(r.links - davor->ort.rechts) < r.hoehe() / 2 &&
                           r.unten < davor->ort.oben && r.oben > davor->ort.unten;
    const bool imWort = naechstes && z.buchstabe && davor->buchstabe && r.links - davor->ort.rechts < r.hoehe() / 4;
    if (z.verborgen && naechstes && davor->verborgen)
      worte.back() = {worte.back().ort.vereint(r), worte.back().buchstaben + z.buchstabe, worte.back().angeschnitten};
    else if (z.verborgen)
      worte.push_back({r, z.buchstabe, imWort});
    else if (imWort && davor->verborgen)
      worte.back().angeschnitten = true;
    davor = z;
  }
  constexpr int wenige = 2;
  std::vector<PdfRechteck> aus;
  for (const Wort& w : worte)
    if (w.buchstaben > (w.angeschnitten ? wenige : 0)) aus.push_back(w.ort);
  return aus;
}

bool bildDa(FPDF_PAGEOBJECT o, int tiefe = 0) {
  constexpr int tiefste = 30;
  if (FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_IMAGE) return true;
  if (FPDFPageObj_GetType(o) != FPDF_PAGEOBJ_FORM || tiefe > tiefste) return false;
  for (int i = 0, n = FPDFFormObj_CountObjects(o); i < n; ++i)
    if (bildDa(FPDFFormObj_GetObject(o, static_cast<unsigned long>(i)), tiefe + 1)) return true;
  return false;
}

bool bildDarunter(FPDF_PAGE seite, const PdfRechteck& ort) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    FS_RECTF r;
    if (bildDa(o) && FPDFPageObj_GetBounds(o, &r.left, &r.bottom, &r.right, &r.top) &&
        ort.schneidet(pdfRechteck(r).verschoben(-ursprung.x, -ursprung.y)))
      return true;
  }
  return false;
}

// On a scan, words change between dark and light several times in each of some rows. Lines to write on do not, nor
// does the frame of a cell; grain is not that strong, and photos change slowly.
bool schriftDarunter(FPDF_PAGE seite, const Decke& decke) {
  constexpr double rand = 2;  // points: what shines out at the edges is seen anyway
  constexpr int kraeftig = 60, vielewechsel = 6, hoch = 4;
  if (!bildDarunter(seite, decke.ort())) return false;
  const int breite = int(std::ceil(FPDF_GetPageWidthF(seite))), hoehe = int(std::ceil(FPDF_GetPageHeightF(seite)));
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const PdfRechteck r = decke.ort().verschoben(ursprung.x, ursprung.y);
  int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
  FPDF_PageToDevice(seite, 0, 0, breite, hoehe, 0, r.links, r.unten, &x1, &y1);
  FPDF_PageToDevice(seite, 0, 0, breite, hoehe, 0, r.rechts, r.oben, &x2, &y2);
  const int links = std::clamp(std::min(x1, x2), 0, breite), oben = std::clamp(std::min(y1, y2), 0, hoehe);
  const int b = std::min(std::max(x1, x2), breite) - links, h = std::min(std::max(y1, y2), hoehe) - oben;
  const BildGriff bild(b > 0 && h > 0 ? FPDFBitmap_Create(b, h, 0) : nullptr);
  if (!bild) return false;
  FPDFBitmap_FillRect(bild.get(), 0, 0, b, h, 0xFFFFFFFF);
  FPDF_RenderPageBitmap(bild.get(), seite, -links, -oben, breite, hoehe, 0, 0);

  const auto* pixel = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(bild.get()));
  const auto zeilenlaenge = size_t(FPDFBitmap_GetStride(bild.get()));
  constexpr std::array<PdfPunkt, 4> ringsum{{{rand, 0}, {-rand, 0}, {0, rand}, {0, -rand}}};
  int reihen = 0;  // with words, one below the other
  for (int y = 0; y < h && reihen < hoch; ++y) {
    int wechsel = 0, hellste = 0, dunkelste = 255;  // since the last change
    bool dunkel = false;
    for (int x = 0; x < b; ++x) {
      PdfPunkt p;
      FPDF_DeviceToPage(seite, 0, 0, breite, hoehe, 0, links + x, oben + y, &p.x, &p.y);
      p = p - ursprung;
      if (!std::ranges::all_of(ringsum, [&](PdfPunkt d) { return decke.ueber(p + d); })) continue;
      const int gruen = pixel[size_t(y) * zeilenlaenge + 4 * size_t(x) + 1];
      if (dunkel ? gruen - dunkelste > kraeftig : hellste - gruen > kraeftig) {
        dunkel = !dunkel;
        hellste = dunkelste = gruen;
        ++wechsel;
      }
      hellste = std::max(hellste, gruen);
      dunkelste = std::min(dunkelste, gruen);
    }
    reihen = wechsel >= vielewechsel ? reihen + 1 : 0;
  }
  return reihen == hoch;
}

// Of a file's pages those that show a part of their sheet, with all of it. What print shops cut is no secret.
std::map<int, PdfRechteck> zugeschnittene(const PdfObjekte& roh) {
  std::map<int, PdfRechteck> aus;
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    PdfWert seite = seiten[i].dict;
    if (seite.hat("/TrimBox") || seite.hat("/BleedBox")) continue;
    const PdfRechteck sichtbar = sichtbareBox(roh, seite);
    seite.entfernen("/CropBox");
    const PdfRechteck blatt = sichtbareBox(roh, seite);
    if (!sichtbar.ungefaehr(blatt, 1)) aus[int(i)] = blatt;
  }
  return aus;
}

// Answers frage(page, what covers it) for each page on which such shapes lie.
template <class F>
auto jeSeite(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint, F frage)
    -> Aufgabe<std::map<int, std::invoke_result_t<F, FPDF_PAGE, const Decke&>>> {
  const SeitenStand seiten = b->stand();
  std::map<int, std::invoke_result_t<F, FPDF_PAGE, const Decke&>> aus;
  for (int i = 0; i < int(seiten->size()); ++i) {
    const SeitenEintragPtr& e = (*seiten)[size_t(i)];
    Vielecke formen;
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (b->ebeneSichtbar(a->ebene) && (!gemeint || gemeint(i, a))) deckendes(*a, formen);
    if (!gemeint || gemeint(i, nullptr))
      for (const FremdeAnmerkungPtr& f : e->fremde) deckendes(*f, formen);
    if (formen.empty()) continue;
    const double laenge = std::max(e->seite->width(), e->seite->height());
    const auto decke = co_await imHintergrund([formen = std::move(formen), laenge] {
      return std::make_shared<const Decke>(formen, PdfRechteck{0, 0, laenge, laenge});
    });
    if (decke->verbirgtWorte())
      aus[i] = co_await aufSeite(e->seite, [decke, frage](FPDF_PAGE s) { return frage(s, *decke); });
  }
  co_return aus;
}

}  // namespace

Aufgabe<std::set<int>> verdeckteSeiten(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  const std::map<int, bool> lesbar = co_await jeSeite(
      std::move(b), std::move(gemeint),
      [](FPDF_PAGE s, const Decke& d) { return !worteDarunter(s, d).empty() || schriftDarunter(s, d); });
  std::set<int> aus;
  for (const auto& [seite, ja] : lesbar)
    if (ja) aus.insert(seite);
  co_return aus;
}

Aufgabe<std::map<int, std::vector<PdfRechteck>>> verdeckteWorte(std::shared_ptr<const PdfBearbeitung> b) {
  auto aus = co_await jeSeite(std::move(b), {}, worteDarunter);
  std::erase_if(aus, [](const auto& s) { return s.second.empty(); });
  co_return aus;
}

std::string verdecktesHinweis(const std::set<int>& seiten) {
  if (seiten.empty()) return "";
  return tr("Seite {0}: Was dort überdeckt ist, lässt sich noch lesen. Das Werkzeug \"Schwärzen\" entfernt es",
            {seitenNummern(seiten)});
}

Aufgabe<std::string> verdecktesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  co_return verdecktesHinweis(co_await verdeckteSeiten(std::move(b), std::move(gemeint)));
}

Aufgabe<std::string> abgeschnittenesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  const std::vector<PdfPagePtr> alle = b->seiten();
  std::map<std::shared_ptr<PdfDocument>, std::map<int, PdfRechteck>> blaetter;
  std::set<int> seiten;
  for (int i = 0; i < int(alle.size()); ++i) {
    if (gemeint && !gemeint(i, nullptr)) continue;
    const PdfPagePtr& seite = alle[size_t(i)];
    const std::shared_ptr<PdfDocument> dokument = seite->document();
    if (!dokument) continue;
    if (!blaetter.contains(dokument))
      blaetter[dokument] = co_await imHintergrund([nutzung = dokument->use()] {
        const auto datei = nutzung->native->umgebaut ? nullptr : dateiVon(*nutzung, nullptr);
        return datei ? zugeschnittene(*datei) : std::map<int, PdfRechteck>();
      });
    const auto blatt = blaetter[dokument].find(seite->pageNumber() - 1);
    if (blatt == blaetter[dokument].end()) continue;
    if (co_await aufSeite(seite, [r = blatt->second](FPDF_PAGE s) { return abgeschnitten(s, r); })) seiten.insert(i);
  }
  if (seiten.empty()) co_return "";
  co_return tr("Seite {0}: Was dort abgeschnitten ist, steht noch in der Datei. \"Dokument bereinigen\" entfernt es",
               {seitenNummern(seiten)});
}

Aufgabe<std::string> ungesehenesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  const std::string verdecktes = co_await verdecktesHinweis(b, gemeint),
                    abgeschnittenes = co_await abgeschnittenesHinweis(b, std::move(gemeint));
  co_return verdecktes + (verdecktes.empty() || abgeschnittenes.empty() ? "" : ". ") + abgeschnittenes;
}

Aufgabe<std::vector<std::string>> nochZuLesen(std::shared_ptr<const PdfBearbeitung> b) {
  std::vector<std::string> aus{vorgabenHinweis(b->eintraege()), co_await ungesehenesHinweis(b)};
  std::erase(aus, "");
  co_return aus;
}

}  // namespace ostrel
