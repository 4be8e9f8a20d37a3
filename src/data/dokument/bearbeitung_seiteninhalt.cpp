// Edits of what is drawn on pages: each writes the pages anew at once, as one undo step. Redaction is one of them.
#include <algorithm>
#include <cmath>
#include <map>

#include "data/bilder/jpeg.h"
#include "data/bilder/seite_gerade.h"
#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/nur_sichtbares.h"
#include "data/dokument/schnappschuss.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/schriften/schriftliste.h"
#include "data/seiteninhalt/seiten/fruehere_zusaetze.h"
#include "data/seiteninhalt/seiten/seiten_objekte.h"
#include "data/seiteninhalt/seiten/seitenbild.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "engine/pdfium_griffe.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Without a choice, all pages. The result is in ascending order, and chosen numbers that have no
// page fall out.
std::vector<int> gewaehlte(const std::optional<SeitenWahl>& wahl, int seitenzahl) {
  std::vector<int> aus;
  for (int i = 0; i < seitenzahl; ++i)
    if (!wahl || wahl->contains(i)) aus.push_back(i);
  return aus;
}

// The page without what lies in these areas: marks for their redaction, annotations, and fields with their values.
SeitenEintragPtr ohneGeschwaerztes(const SeitenEintragPtr& e, const std::vector<PdfRechteck>& flaechen) {
  // An annotation goes as soon as its outline touches an area. A mark for redaction goes just when
  // its rectangle is exactly one of the areas: one that merely overlaps has not been carried out
  // and must stay.
  const auto beruehrt = [&](const PdfRechteck& r) {
    return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return f.schneidet(r); });
  };
  return e->mit([&](SeitenDaten& d) {
    std::erase_if(d.anmerkungen, [&](const AnmerkungPtr& a) {
      if (a->art != AnmerkungsArt::schwaerzung) return beruehrt(a->umriss());
      return std::ranges::find(flaechen, PdfRechteck::ausPunkten(a->punkte)) != flaechen.end();
    });
    std::erase_if(d.felder, [&](const FormFeldPtr& f) {
      const bool weg = feldGetroffen(*f, int(d.seite->rotation()), flaechen);
      // Fields that come from the file are noted as removed, because their widgets are still on
      // the loaded page. New ones exist in this list alone.
      if (weg && !f->neu) d.entfernteFelder.push_back(f);
      return weg;
    });
  });
}

// Closes the document when the work on it has ended, well or not.
template <class F>
auto mitDokument(Bytes pdf, F f) -> std::invoke_result_t<F, std::shared_ptr<PdfDocument>> {
  // `f` must return a task with a value, since the result is kept in an optional until the
  // document is closed. Nothing in that result may point into the document.
  const auto dokument = co_await PdfDocument::openOwn(std::move(pdf));
  std::exception_ptr fehler;
  std::optional<decltype(f(dokument).await_resume())> ergebnis;
  try {
    ergebnis.emplace(co_await f(dokument));
  } catch (...) {
    // Kept and thrown again later, because co_await is not allowed inside a catch block and the
    // closing has to be waited for.
    fehler = std::current_exception();
  }
  co_await dokument->dispose();
  if (fehler) std::rethrow_exception(fehler);
  co_return std::move(*ergebnis);
}

// For the editor's own annotations on pages that change their colours; photos placed there are pictures like others.
using Seitenteile = std::function<SeitenListe(const SeitenEintragPtr&, int)>;
Aufgabe<Seitenteile> kommentareFaerben(bool ja, std::function<uint32_t(int r, int g, int b)> farbe,
                                       SeitenListe seiten) {
  // An empty function means that the annotations keep their colours. Otherwise the pictures are
  // coloured in the background first, and the returned function just exchanges them, page by page.
  if (!ja) co_return Seitenteile();
  using Bilder = std::map<std::shared_ptr<const BildDaten>, std::shared_ptr<const BildDaten>>;
  auto bilder = co_await imHintergrund([farbe, seiten = std::move(seiten)] {
    Bilder aus;
    for (const SeitenEintragPtr& e : seiten)
      for (const AnmerkungPtr& a : e->anmerkungen) {
        // Several annotations may show the same picture. It is coloured once, and they go on
        // sharing the new one.
        if (!a->bild || aus.contains(a->bild)) continue;
        BildDaten neu = *a->bild;
        std::string pixel(neu.pixel.text());
        // Four bytes a pixel; the fourth, the opacity, is left as it is.
        for (size_t i = 0; i + 3 < pixel.size(); i += 4) {
          // By way of unsigned char, as char may have a sign and 200 would arrive as -56.
          const auto kanal = [&](size_t k) { return int(static_cast<unsigned char>(pixel[i + k])); };
          const uint32_t f = farbe(kanal(0), kanal(1), kanal(2));
          // `farbe` gives red, green and blue from the top down: 0x336699 is written as 0x33,
          // 0x66, 0x99.
          for (size_t k = 0; k < 3; ++k) pixel[i + k] = char(f >> (16 - 8 * k) & 255);
        }
        // A picture that has a JPEG beside its pixels needs a new one, or the stored form would
        // still show the old colours. This has to happen before `pixel` is moved away.
        if (!neu.jpeg.empty())
          neu.jpeg = jpegSchreiben(reinterpret_cast<const uint8_t*>(pixel.data()), neu.breite, neu.hoehe, 4);
        neu.pixel = Bytes(std::move(pixel));
        aus[a->bild] = std::make_shared<const BildDaten>(std::move(neu));
      }
    return aus;
  });
  const auto gefaerbt = [farbe = std::move(farbe), bilder = std::move(bilder)](SeitenDaten& d) {
    for (AnmerkungPtr& a : d.anmerkungen)
      a = a->kopie([&](AnmerkungsDaten& k) {
        // The uppermost byte is kept, and just the three of the colour are asked for anew.
        k.farbe = (k.farbe & 0xFF000000) | farbe(k.farbe >> 16 & 255, k.farbe >> 8 & 255, k.farbe & 255);
        // Annotations without a picture are not in the map, nor are pictures that were added after
        // the colouring; they stay unchanged.
        if (const auto bild = bilder.find(k.bild); bild != bilder.end()) k.bild = bild->second;
      });
  };
  co_return Seitenteile([gefaerbt](const SeitenEintragPtr& e, int) {
    return SeitenListe{e->anmerkungen.empty() ? e : e->mit(gefaerbt)};
  });
}

// By the pictures that annotations show: what they show when they are stored as small as the pages' own.
using Bildersatz = std::map<std::shared_ptr<const BildDaten>, std::shared_ptr<const BildDaten>>;

// Looks at the opacity of each pixel; from 250 on it counts as full. A JPEG has no transparency,
// so verkleinert must not touch other pictures.
bool deckend(const BildDaten& b) {
  for (size_t i = 3; i < b.pixel.size(); i += 4)
    if (b.pixel.data()[i] < 250) return false;
  return true;
}

// `laenge`: of its longer side, in points. Nothing when it stays.
std::shared_ptr<const BildDaten> verkleinert(const BildDaten& b, double laenge, const BildOptimierung& o,
                                             int64_t& gespart) {
  constexpr size_t kleinstes = 16384;  // bytes; below, there is nothing to gain
  // Pixels per inch as shown: 3000 pixels on 360 points are 3000 * 72 / 360 = 600. The 1.0
  // prevents a division by zero.
  const double dpi = std::max(b.breite, b.hoehe) * 72 / std::max(laenge, 1.0);
  // A little above the goal is left alone, as the loss would be greater than the gain: with a goal
  // of 150, pictures above 180 are made smaller.
  const bool kleiner = dpi > 1.2 * o.dpi;
  // A picture that keeps its size is worth a try just when `farbe` is set and it has no JPEG yet.
  // The opacity comes last because all pixels have to be read for it.
  if ((!kleiner && (!o.farbe || !b.jpeg.empty())) || !deckend(b)) return nullptr;
  // A picture without a JPEG is measured by its packed size, not by its raw pixels; otherwise
  // almost any JPEG would look like a gain.
  const size_t bisher = b.jpeg.empty() ? flateSchreiben(b.pixel.text(), 1).size() : b.jpeg.size();
  if (bisher < kleinstes) return nullptr;
  Bildpunkte neu{b.breite, b.hoehe, 4, {b.pixel.data(), b.pixel.data() + b.pixel.size()}};
  // Both sides shrink by the same factor: from 600 to 150 dpi, 3000 x 2000 pixels become 750 x
  // 500. No side falls below one pixel.
  const auto seite = [&](int pixel) { return std::max(1, int(std::lround(o.dpi / dpi * pixel))); };
  if (kleiner) neu = gemittelt(neu, seite(b.breite), seite(b.hoehe));
  Bytes jpeg = jpegSchreiben(neu.pixel.data(), neu.breite, neu.hoehe, neu.kanaele, o.qualitaet);
  // The new form has to pay for its loss in quality. With 100000 bytes before, a smaller picture
  // may have 90000 at most, one with as many pixels as before just 50000.
  if (double(jpeg.size()) > double(bisher) * (kleiner ? 0.9 : 0.5)) return nullptr;
  // After the last way out, so that the sum counts just what is really replaced.
  gespart += int64_t(bisher) - int64_t(jpeg.size());
  return std::make_shared<const BildDaten>(BildDaten{
      .pixel = Bytes(std::move(neu.pixel)), .breite = neu.breite, .hoehe = neu.hoehe, .jpeg = std::move(jpeg)});
}

// For background tasks.
Bildersatz kommentarbilderVerkleinert(const SeitenListe& seiten, const BildOptimierung& o, OptimierErgebnis& ergebnis) {
  // A picture shown 100 points long in one place and 400 in another is measured at 400, so that it
  // stays sharp enough there. A new entry starts at 0.
  std::map<std::shared_ptr<const BildDaten>, double> laengen;  // where it is shown largest
  for (const SeitenEintragPtr& e : seiten)
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (a->art == AnmerkungsArt::bild && a->bild) {
        double& laenge = laengen[a->bild];
        laenge = std::max({laenge, a->rahmen().breite(), a->rahmen().hoehe()});
      }
  Bildersatz aus;
  // Pictures for which verkleinert returns nothing are left out of the map, and mitBildern then
  // leaves them alone.
  for (const auto& [bild, laenge] : laengen)
    if (auto neu = verkleinert(*bild, laenge, o, ergebnis.gespart)) aus[bild] = std::move(neu);
  ergebnis.bilder = int(aus.size());
  return aus;
}

// If no picture is concerned, the same entry comes back, not an equal copy. Annotations without a
// picture pass the test, as the keys of the map are pictures that exist.
SeitenEintragPtr mitBildern(const SeitenEintragPtr& e, const Bildersatz& ersatz) {
  const auto ersetzt = [&](const AnmerkungPtr& a) { return ersatz.contains(a->bild); };
  if (std::ranges::none_of(e->anmerkungen, ersetzt)) return e;
  return e->mit([&](SeitenDaten& d) {
    for (AnmerkungPtr& a : d.anmerkungen)
      if (ersetzt(a)) a = a->kopie([&](AnmerkungsDaten& k) { k.bild = ersatz.at(k.bild); });
  });
}

double bildflaeche(FPDF_PAGEOBJECT o, const PdfMatrix& aussen, int tiefe) {
  constexpr int tiefste = 20;
  const int art = FPDFPageObj_GetType(o);
  // The object's own matrix first, then those of the forms around it, so that the area is measured
  // on the page and not within the form.
  const PdfMatrix m = matrixVon(o).dann(aussen);
  if (art == FPDF_PAGEOBJ_IMAGE) return std::fabs(m.determinante());  // it fills the unit square
  double summe = 0;
  // Just forms have something inside them; for texts and paths n is 0 and they add nothing. The
  // depth is limited so that deeply nested forms cannot exhaust the stack; what lies deeper counts
  // as 0.
  for (int i = 0, n = art == FPDF_PAGEOBJ_FORM && tiefe < tiefste ? FPDFFormObj_CountObjects(o) : 0; i < n; ++i)
    summe += bildflaeche(FPDFFormObj_GetObject(o, static_cast<unsigned long>(i)), m, tiefe + 1);
  return summe;
}

// A picture, or the strips of one, fills the page.
Aufgabe<bool> istScan(PdfPagePtr seite) {
  // The areas are added up because a scan may be cut into strips. A4 has 595 * 842 = 500990 square
  // points, of which 60 percent are 300594: three strips of 595 x 200 have 357000 and count as a
  // scan.
  co_return co_await aufSeite(std::move(seite), [](FPDF_PAGE s) {
    constexpr double anteil = 0.6;
    double summe = 0;
    for (int i = 0, n = FPDFPage_CountObjects(s); i < n; ++i) summe += bildflaeche(FPDFPage_GetObject(s, i), {}, 0);
    return summe >= anteil * FPDF_GetPageWidthF(s) * FPDF_GetPageHeightF(s);
  });
}

// What a picture of the page alone shows.
bool gleichGemalt(const SeitenEintrag& a, const SeitenEintrag& b) {
  // Tells whether a picture made from one entry still fits the other. Annotations and fields are
  // left out of the comparison, so changes to them do not stop the work in geradeRichten.
  return a.seite == b.seite && a.texte == b.texte && a.seitenTexte == b.seitenTexte && a.zusaetze == b.zusaetze;
}

// The angle stays with the picture because mitgedreht has to turn by the same amount what lies on
// the page.
struct GeradesBlatt {
  Seitenbild bild{};
  double winkel = 0;
};

// The only page of the PDF, straightened or prepared; nothing when it stays as it is.
Aufgabe<std::optional<GeradesBlatt>> geradesBlatt(Bytes pdf, std::optional<std::string> modus) {
  co_return co_await mitDokument(
      std::move(pdf), [&](std::shared_ptr<PdfDocument> d) -> Aufgabe<std::optional<GeradesBlatt>> {
        const Seitenmasse m = ungedrehteGroesse(*d->pages().at(0));
        // Without a `modus` just scans are straightened, and other pages stay as they are. With
        // one, the page is prepared whatever is on it.
        if (!modus && !co_await istScan(d->pages().at(0))) co_return std::nullopt;
        const auto bild =
            co_await ungedrehtesBild(d->pages().at(0), bildSkala(m.breite, m.hoehe, 200, 30'000'000), false);
        if (!bild) co_return std::nullopt;
        // The task takes its own copy of the picture object, which keeps the pixels alive that the
        // span merely points to.
        const GeradesBild neu = co_await imHintergrund([bild = *bild, modus] {
          const std::span pixel(bild.pixels.get(), bild.size());
          return modus ? seiteAufbereiten(pixel, bild.width, bild.height, *modus)
                       : seiteGeradeRechnen(pixel, bild.width, bild.height);
        });
        // No JPEG means that the calculation found nothing to change. geradeRichten then leaves
        // the page out altogether.
        if (!neu.jpeg) co_return std::nullopt;
        co_return GeradesBlatt{{bild->width, bild->height, *neu.jpeg, {}, neu.zweifarbig}, neu.winkel};
      });
}

// What lies on a page that was turned by so many degrees, clockwise about its centre, goes along.
SeitenEintragPtr mitgedreht(const SeitenEintragPtr& e, double winkel) {
  // Without a turn the entry itself goes back.
  if (winkel == 0) return e;
  const Seitenmasse m = ungedrehteGroesse(*e->seite);
  // The minus is needed because positive angles turn counter-clockwise in PDF coordinates, where y
  // points up. With `winkel` 90 the matrix takes the point (1, 0) to (0, -1), which is clockwise.
  const double w = -winkel * M_PI / 180, x = m.breite / 2, y = m.hoehe / 2;
  // Moves the centre to the origin, turns there and moves back. Without the two moves, all would
  // turn about the corner of the page.
  const PdfMatrix drehung =
      PdfMatrix{1, 0, 0, 1, -x, -y}.dann({std::cos(w), std::sin(w), -std::sin(w), std::cos(w), x, y});
  // One group for the whole page, with half of its longer side added all around, so that what
  // sticks out over the edge is turned as well.
  const Textumzug mit{.gruppen = {{PdfRechteck{0, 0, m.breite, m.hoehe}.erweitert(std::max(x, y)), drehung}}};
  return e->mit([&](SeitenDaten& d) { umziehen(d, mit); });
}

// Headers that wait for the save go with the colours of their page.
std::function<void(int, SeitenDaten&)> zusaetzeFaerben(std::function<uint32_t(int r, int g, int b)> farbe) {
  // The function owns `farbe`, because it is called later, while the pages are built. The page
  // number does not matter to it.
  return [farbe = std::move(farbe)](int, SeitenDaten& d) {
    for (SeitenZusatz& z : d.zusaetze) {
      const auto kanal = [&](int bit) { return int(z.farbe >> bit & 255); };
      // Keeps the uppermost byte of the header's colour and lets nothing but the lower three of
      // the new one in.
      z.farbe = (z.farbe & 0xFF000000) | (farbe(kanal(16), kanal(8), kanal(0)) & 0xFFFFFF);
    }
  };
}

}  // namespace

// ---------------------------------------------------------------- colours, pictures, fonts

Aufgabe<BilderErgebnis> PdfBearbeitung::inGraustufen(std::optional<SeitenWahl> seiten, bool kommentare) {
  BilderErgebnis ergebnis;
  // The multiplication puts the grey value into all three channels: 128 becomes 0x808080.
  const auto grau = [](int r, int g, int b) { return uint32_t(grauwert(r, g, b)) * 0x010101; };
  // Colours are changed in three places: in the page's content by the options, in the annotations
  // by `teile` if `kommentare` asks for it, and in waiting headers by `nachher`. `ergebnis` is
  // filled by the callback, so it may be read just after the waiting.
  co_await _i->neuSchreiben(
      gewaehlte(seiten, seitenzahl()), {.graustufen = true, .grau = [&](BilderErgebnis e) { ergebnis = e; }},
      {.teile = co_await kommentareFaerben(kommentare, grau, eintraege()), .nachher = zusaetzeFaerben(grau)});
  co_return ergebnis;
}

Aufgabe<BilderErgebnis> PdfBearbeitung::einfaerben(Einfaerbung farben, std::optional<SeitenWahl> seiten,
                                                   bool kommentare) {
  BilderErgebnis ergebnis;
  // One function for annotations and waiting headers, while the content gets `farben` itself. It
  // holds its own copy, as it goes into functions that run later.
  const auto farbe = [farben](int r, int g, int b) { return farben.farbeFuer(r, g, b); };
  co_await _i->neuSchreiben(
      gewaehlte(seiten, seitenzahl()), {.einfaerben = farben, .grau = [&](BilderErgebnis e) { ergebnis = e; }},
      {.teile = co_await kommentareFaerben(kommentare, farbe, eintraege()), .nachher = zusaetzeFaerben(farbe)});
  co_return ergebnis;
}

Aufgabe<OptimierErgebnis> PdfBearbeitung::bilderOptimieren(BildOptimierung optionen) {
  // Two results, because the callback assigns the one of the pages as a whole and would wipe out
  // what the annotations have gained. They are added up at the end.
  OptimierErgebnis ergebnis, kommentare;
  // Works in the background on a held state. `kommentare` is written there by reference, which is
  // allowed because this function waits for the end.
  const Bildersatz ersatz = co_await imHintergrund([stand = _i->festhalten(), optionen, &kommentare] {
    return kommentarbilderVerkleinert(*stand, optionen, kommentare);
  });
  // `lohnt` reads `ergebnis` and is right just after `optimiert` has been called. It says no if
  // neither a page's picture nor an annotation's became smaller. A picture that came in after the
  // held state is not in `ersatz` and stays as it is.
  co_await _i->neuSchreiben(
      gewaehlte({}, seitenzahl()), {.optimieren = optionen, .optimiert = [&](OptimierErgebnis e) { ergebnis = e; }},
      {.teile = [&](const SeitenEintragPtr& e, int) { return SeitenListe{mitBildern(e, ersatz)}; },
       .lohnt = [&] { return ergebnis.bilder + kommentare.bilder > 0; }});
  co_return OptimierErgebnis{ergebnis.bilder + kommentare.bilder, ergebnis.gespart + kommentare.gespart};
}

Aufgabe<int> PdfBearbeitung::seitenAlsBild(SeitenWahl seiten, int dpi, std::function<void(int, int)> fortschritt) {
  // Stays 0 unless the callback reports a number.
  int anzahl = 0;
  co_await _i->neuSchreiben(gewaehlte(seiten, seitenzahl()), {.alsBildDpi = dpi,
                                                              .alsBild = [&](int seitenzahl) { anzahl = seitenzahl; },
                                                              .fortschritt = std::move(fortschritt)});
  co_return anzahl;
}

// Works in two stages: first each page is written alone and straightened, then all are exchanged
// in one go. `o.bilder`, `gespeicherte`, `ergebnis` and `alte` run in step, one place for each
// page that changes. If pages 2, 5 and 7 are chosen and 5 stays, index 1 means page 7.
Aufgabe<std::vector<GeradeSeite>> PdfBearbeitung::geradeRichten(SeitenWahl seiten,
                                                                std::function<void(int, int)> fortschritt,
                                                                std::optional<std::string> aufbereiten) {
  const SeitenStand jetzt = _i->festhalten();
  const std::vector<int> gewaehlt = gewaehlte(seiten, seitenzahl());
  std::vector<GeradeSeite> ergebnis;
  std::vector<std::vector<SeitenZusatz>> gespeicherte;  // headers of earlier days
  SeitenListe alte;
  SchreibOptionen o;
  int nummer = 0;
  for (const int i : gewaehlt) {
    // Counts pages that turn out to stay as well, so that the progress reaches its end.
    if (fortschritt) fortschritt(++nummer, int(gewaehlt.size()));
    const SeitenEintragPtr& e = (*jetzt)[size_t(i)];
    // A changed entry for the drawing alone; `e` keeps its colours and is what goes into `alte`.
    const SeitenEintragPtr ohneNummer = e->mit([](SeitenDaten& d) {
      for (SeitenZusatz& z : d.zusaetze)
        if (z.lage < ZusatzLage::mitte) z.farbe = 0;  // it waits, but what it replaces must go
    });
    // Stored headers are lifted off before the page becomes a picture. Otherwise they would be
    // burnt into it and turned along; they are given back as headers in `nachher`.
    AbgehobeneZusaetze allein = co_await zusaetzeAbheben(co_await _i->ohneKommentare(ohneNummer));
    auto blatt = co_await geradesBlatt(std::move(allein.pdf), aufbereiten);
    if (!blatt) continue;
    // The key is the size before `alte` grows below, which is the index that this page gets there.
    o.bilder[int(alte.size())] = std::move(blatt->bild);
    gespeicherte.push_back(std::move(allein.zusaetze));
    ergebnis.push_back({i, blatt->winkel});
    alte.push_back(e);
  }

  Innen::Umbau u;
  u.teile = [&ergebnis, alte](const SeitenEintragPtr& e, int i) {
    // The picture shows the page as it was when the work began; a text added since would be lost
    // under it. Annotations may have changed, because the present entry is turned, not the old
    // one.
    if (!gleichGemalt(*e, *alte[size_t(i)])) throw ZustandFehler(tr("Die Seiten wurden währenddessen geändert"));
    return SeitenListe{mitgedreht(e, ergebnis[size_t(i)].winkel)};
  };
  u.nachher = [&](int i, SeitenDaten& d) {
    // The lifted headers come first, each with a new kennung, then those that were still waiting.
    std::vector<SeitenZusatz> alle = gespeicherte[size_t(i)];
    for (SeitenZusatz& z : alle) z.kennung = neueKennung();
    alle.insert(alle.end(), d.zusaetze.begin(), d.zusaetze.end());
    // The picture is inverted, so the headers have to be as well: 0x000000 becomes 0xFFFFFF. The
    // uppermost byte is not touched.
    if (aufbereiten == "umkehren")
      for (SeitenZusatz& z : alle) z.farbe ^= 0xFFFFFF;  // black would not be seen any more
    d.zusaetze = std::move(alle);
  };
  co_await _i->neuBauen(alte, std::move(o), std::move(u));
  co_return ergebnis;
}

Aufgabe<int> PdfBearbeitung::ueberlagern(Bytes pdf, bool einpassen, std::optional<SeitenWahl> seiten, bool vorne,
                                         std::string zuordnung) {
  // Lays pages of another PDF over or under the chosen ones. With three pages in it and five
  // chosen, "gleiche" serves the first three alone, "wiederholen" takes 0, 1, 2, 0, 1, and any
  // other value takes the first page for all. Returns how many pages got one.
  SeitenListe gewaehlt;
  for (const int i : gewaehlte(seiten, seitenzahl())) gewaehlt.push_back(eintraege()[size_t(i)]);
  // Its pages alone are laid on: what is drawn on them has to be part of them, and nothing would hide its layers.
  const std::shared_ptr<PdfBearbeitung> vorlage = co_await oeffnen(std::move(pdf), "");
  const int vorhanden = vorlage->seitenzahl();
  pdf = co_await vorlage->speichernAbgeflacht({.mitSchutz = false, .nichtFlach = [](int) {}});
  co_await vorlage->dispose();
  pdf = co_await nurSichtbares(co_await imHintergrund([&] { return ohneVersteckteEbenen(pdf); }));
  Ueberlagerung u{.pdf = std::move(pdf), .einpassen = einpassen, .vorne = vorne};
  // Pages without a counterpart fall out of the list before the rebuilding and are left as they
  // are.
  if (zuordnung == "gleiche" && int(gewaehlt.size()) > vorhanden) gewaehlt.resize(size_t(vorhanden));
  const int anzahl = int(gewaehlt.size());
  for (int i = 0; i < anzahl; ++i)
    u.seiten[i] = zuordnung == "gleiche" || zuordnung == "wiederholen" ? i % vorhanden : 0;
  co_await _i->neuBauen(std::move(gewaehlt), {.ueberlagerung = std::move(u)});
  co_return anzahl;
}

Aufgabe<SchriftErgebnis> PdfBearbeitung::schriftenErsetzen(std::map<std::string, std::string> schriften) {
  SchriftErgebnis ergebnis;
  // Nothing to replace: the pages are not written and no undo step is made.
  if (schriften.empty()) co_return ergebnis;
  co_await _i->neuSchreiben(gewaehlte({}, seitenzahl()), {.schriften = std::move(schriften),
                                                          .schriftErgebnis = [&](SchriftErgebnis e) { ergebnis = e; }});
  co_return ergebnis;
}

Aufgabe<std::vector<SchriftEintrag>> PdfBearbeitung::schriftenLesen() {
  // The fonts are read from a PDF written for the present state, not from the file that was once
  // opened. mitDokument closes it again.
  Bytes pdf = co_await fuerAnzeige(stand());
  co_return co_await mitDokument(std::move(pdf), schriftenAuflisten);
}

// ---------------------------------------------------------------- objects

// Texts that wait to be saved become objects.
Aufgabe<SeitenEintragPtr> PdfBearbeitung::Innen::mitGeschriebenenTexten(SeitenEintragPtr e) {
  // Rebuilds the page just if texts are waiting; otherwise the same entry goes back. Callers need
  // this because the indexes of objects hold for the written page.
  if (e->texte.empty() && e->seitenTexte.empty()) co_return e;
  co_await neuBauen({e}, {});
  // The rebuilding has replaced the entry, so it is looked up again by its kennung. If the page
  // was deleted meanwhile, the result is null, and the callers stop.
  const auto hier = seiteMit(*eintraege, e->kennung);
  co_return hier ? (*eintraege)[size_t(*hier)] : nullptr;
}

// What is seen, not what stood there before a text was changed.
Aufgabe<std::vector<SeitenObjekt>> PdfBearbeitung::objekteLesen(int seite) {
  // Reading changes nothing in the document: waiting texts are written into a PDF for this purpose
  // alone, which holds the one page and is closed afterwards. Without waiting texts the loaded
  // page is read directly.
  const SeitenEintragPtr e = eintraege().at(size_t(seite));
  if (e->texte.empty() && e->seitenTexte.empty()) co_return co_await seitenObjekteLesen(e->seite);
  const auto allein = e->mit([](SeitenDaten& d) { d.zusaetze.clear(); });  // they are written later
  const auto gezeigt =
      co_await PdfDocument::openOwn(co_await fuerAnzeige(std::make_shared<const SeitenListe>(1, allein)));
  auto aus = co_await seitenObjekteLesen(gezeigt->pages().at(0));
  co_await gezeigt->dispose();
  co_return aus;
}

Aufgabe<> PdfBearbeitung::objekteAendern(int seite, std::vector<ObjektAenderung> aenderungen) {
  if (aenderungen.empty()) co_return;
  // The page is remembered by its kennung because its number may change during the waiting below.
  const int64_t kennung = eintraege().at(size_t(seite))->kennung;
  co_await schritt([&]() -> Aufgabe<> {
    // The indexes in `aenderungen` were read with the waiting texts as objects. They have to be
    // written first, or the indexes would miss their targets. `schritt` joins both rewritings for
    // undo.
    if (!co_await _i->mitGeschriebenenTexten(eintraege().at(size_t(seite)))) co_return;
    if (const auto hier = seiteMit(eintraege(), kennung))
      co_await _i->neuSchreiben({*hier}, {.objekte = {{*hier, std::move(aenderungen)}}});
  });
}

Aufgabe<int> PdfBearbeitung::objekteTransformieren(int seite, std::function<bool(const SeitenObjekt&)> welche,
                                                   std::array<double, 6> matrix) {
  // Applies one matrix to all objects of the page that `welche` accepts and returns their number.
  // If there are none, it stops before the second rebuilding with 0.
  int anzahl = 0;
  co_await schritt([&]() -> Aufgabe<> {
    // The objects are read from exactly the entry that is rebuilt below, so that their indexes
    // fit.
    const SeitenEintragPtr e = co_await _i->mitGeschriebenenTexten(eintraege().at(size_t(seite)));
    if (!e) co_return;
    std::vector<ObjektAenderung> aenderungen;
    PdfRechteck bereich = PdfRechteck::ausPunkten({});
    for (const SeitenObjekt& o : co_await seitenObjekteLesen(e->seite))
      if (welche(o)) {
        aenderungen.push_back({.index = o.index, .matrix = matrix});
        bereich = bereich.vereint(o.rahmen);
      }
    anzahl = int(aenderungen.size());
    if (!anzahl) co_return;
    co_await _i->neuBauen({e}, {.objekte = {{0, std::move(aenderungen)}}});
    const auto hier = seiteMit(eintraege(), e->kennung);
    const auto& m = matrix;
    // `bereich` spans the frames as they were before the move; what lay on the objects there is
    // moved by the same matrix. The page is looked up again, since neuBauen has exchanged its
    // entry.
    const Textumzug mit{.gruppen = {{bereich, {m[0], m[1], m[2], m[3], m[4], m[5]}}}};  // links, marks
    if (hier) _i->seiteAendern(int(*hier), [&](SeitenDaten& d) { umziehen(d, mit); });
  });
  co_return anzahl;
}

// ---------------------------------------------------------------- redaction

// The groups of buttons whose chosen one goes, with what they are then. Those that have buttons on other pages, too,
// are changed at once.
FeldWerte PdfBearbeitung::Innen::abgewaehlte(SeitenListe& seiten,
                                             const std::vector<std::vector<PdfRechteck>>& flaechen) {
  // `seiten` is read and written: if the whole list has to change, it holds the new entries
  // afterwards. `flaechen` belongs to it index by index. The caller still has to apply the
  // returned values to these pages when it rebuilds them.
  std::vector<FormFeldPtr> gegangene;
  for (size_t i = 0; i < seiten.size(); ++i)
    for (const FormFeldPtr& f : seiten[i]->felder)
      if (feldGetroffen(*f, int(seiten[i]->seite->rotation()), flaechen[i])) gegangene.push_back(f);
  FeldWerte aus;
  for (const std::string& gruppe : ohneWahl(gegangene)) aus.setzen(gruppe, "Off");
  // A page that is not redacted itself but has a button of such a group. It is not rebuilt, so its
  // value has to be set here.
  const auto woanders = [&](const SeitenEintragPtr& e) {
    return std::ranges::find(seiten, e) == seiten.end() &&
           std::ranges::any_of(e->felder, [&](const FormFeldPtr& f) { return aus.finden(f->name) != nullptr; });
  };
  std::set<std::string> gruppen;
  for (const auto& [gruppe, wert] : aus) gruppen.insert(gruppe);
  SeitenListe liste = *eintraege;
  summenFestschreiben(liste, gruppen);
  // The lists are equal as long as summenFestschreiben has replaced no entry. If no other page is
  // concerned either, nothing is set, and the rebuilding does the rest.
  if (liste == *eintraege && std::ranges::none_of(*eintraege, woanders)) return aus;
  // The places are noted before setzen, because the entries are replaced by it while their order
  // stays. The lookup cannot fail as long as the caller has taken `seiten` from the present list
  // without waiting in between.
  std::vector<int> orte;
  for (const SeitenEintragPtr& e : seiten) orte.push_back(*seiteMit(*eintraege, e->kennung));
  for (SeitenEintragPtr& e : liste) e = mitWerten(e, aus, true);
  setzen(std::move(liste));
  for (size_t i = 0; i < seiten.size(); ++i) seiten[i] = (*eintraege)[size_t(orte[i])];
  return aus;
}

// Carries out the marks on all pages and returns the pages concerned. The order is fixed: flatten
// photos, collect areas, reset buttons, make covering pictures, rebuild. Each step works with the
// entries that the one before has left behind.
Aufgabe<std::vector<int>> PdfBearbeitung::schwaerzenAnwenden(bool alsBild, std::string darstellung, uint32_t farbe,
                                                             std::string text) {
  std::vector<int> seiten;
  co_await schritt([&]() -> Aufgabe<> {  // buttons on other pages change, too
    // Photos that an area cuts through are first made part of the page, so that the redaction can
    // remove just the covered part. This exchanges entries and therefore comes before the areas
    // are collected.
    std::map<int, std::vector<AnmerkungPtr>> fotos;
    for (int i = 0; i < seitenzahl(); ++i)
      if (auto hier = angeschnitteneFotos(*eintraege()[size_t(i)]); !hier.empty()) fotos[i] = std::move(hier);
    if (!fotos.empty()) co_await anmerkungenAbflachen(std::move(fotos));
    SeitenListe alte;
    std::vector<std::vector<PdfRechteck>> flaechen;
    for (int i = 0; i < seitenzahl(); ++i) {
      // `seiten`, `alte` and `flaechen` grow together. The `i` in the functions below is a place
      // in them, not a page number: with marks on pages 2 and 6, index 1 is page 6.
      auto hier = schwaerzFlaechen(*eintraege()[size_t(i)]);
      if (hier.empty()) continue;
      seiten.push_back(i);
      alte.push_back(eintraege()[size_t(i)]);
      flaechen.push_back(std::move(hier));
    }
    // Has to come before the covering pictures, as it may put new entries into `alte`.
    const FeldWerte abgewaehlt = _i->abgewaehlte(alte, flaechen);
    std::vector<std::vector<AnmerkungPtr>> darueber(alte.size());  // made while the content is still there
    if (darstellung != "schwarz")
      for (size_t i = 0; i < alte.size(); ++i)
        darueber[i] = co_await _i->ueberdeckungen(alte[i], flaechen[i], darstellung == "verpixeln");

    Innen::Umbau u;
    // Starts from the present entry, so that annotations added during the work are kept unless
    // they touch an area. When the page becomes a picture, its content must be unchanged too,
    // because the picture was made from the old entry.
    u.teile = [&](const SeitenEintragPtr& e, int i) {
      // An edit that came meanwhile may have moved a mark along with its text.
      if (schwaerzFlaechen(*e) != flaechen[size_t(i)] || (alsBild && !gleichGemalt(*e, *alte[size_t(i)])))
        throw ZustandFehler(tr("Die Seiten wurden währenddessen geändert"));
      return SeitenListe{mitWerten(ohneGeschwaerztes(e, flaechen[size_t(i)]), abgewaehlt, true)};
    };
    // The covering pictures are annotations lying on the areas themselves. Added before
    // ohneGeschwaerztes, they would be removed by it at once.
    u.nachher = [&](int i, SeitenDaten& d) {
      const auto& neue = darueber[size_t(i)];
      d.anmerkungen.insert(d.anmerkungen.end(), neue.begin(), neue.end());
    };
    SchreibOptionen o{.schwaerzStil = SchwaerzStil{.farbe = farbe, .text = text}};
    if (darstellung != "schwarz") o.schwaerzStil->einzug = 0.5;
    for (size_t i = 0; i < flaechen.size(); ++i) {
      o.schwaerzung[int(i)] = flaechen[i];
      o.schwaerzStil->drehung[int(i)] = int(alte[i]->seite->rotation());
      // Just the fields that survive the redaction are handed on, and of these the ones from the
      // file, because new ones have no widget on the loaded page.
      const SeitenEintragPtr rest = ohneGeschwaerztes(alte[i], flaechen[i]);
      for (const FormFeldPtr& f : rest->felder)
        if (!f->neu) o.schwaerzStil->felder[int(i)].push_back(f->gezeigtBei());
      if (!alsBild) continue;
      // First the plain areas, then the covering pictures in their slightly larger frames. With
      // "schwarz" there are no pictures, and the areas stand alone.
      std::vector<Deckung> deckungen;
      for (const PdfRechteck& r : flaechen[i]) deckungen.push_back({r, farbe});
      for (const AnmerkungPtr& a : darueber[i])
        deckungen.push_back({PdfRechteck::ausPunkten(a->punkte), farbe, a->bild});
      o.bilder[int(i)] = co_await _i->gemalt(alte[i], std::move(deckungen), 300);
    }
    co_await _i->neuBauen(alte, std::move(o), std::move(u));
    // Reached just when the rebuilding has succeeded; an exception leaves the mark unset.
    _i->geschwaerzt = true;
  });
  co_return seiten;
}

Aufgabe<std::vector<AnmerkungPtr>> PdfBearbeitung::Innen::ueberdeckungen(SeitenEintragPtr seite,
                                                                         std::vector<PdfRechteck> flaechen,
                                                                         bool verpixeln) {
  // Written with all waiting edits, so that the pictures show what the user sees, but without
  // annotations, which would otherwise show in them.
  Bytes pdf = co_await ohneKommentare(std::move(seite));
  co_return co_await mitDokument(
      std::move(pdf), [&](std::shared_ptr<PdfDocument> d) -> Aufgabe<std::vector<AnmerkungPtr>> {
        std::vector<AnmerkungPtr> liste;
        for (const PdfRechteck& r : flaechen) {
          // 144 dpi are two pixels a point: an area of 100 x 20 points gives about 200 x 40
          // pixels, which ueberdecken then turns into the covering picture.
          const auto bild = co_await bereichRendern(d->pages().at(0), r, {.dpi = 144, .aufrecht = false});
          // Without a picture this area gets no cover; the caller still redacts it, since its
          // areas do not depend on this list.
          if (!bild) continue;
          Bildpunkte grob = ueberdecken(*bild, verpixeln, r.breite(), r.hoehe());
          // Nothing but the result of ueberdecken is stored. The readable drawing must not get
          // into the annotation and lives no longer than this turn of the loop.
          const auto daten = std::make_shared<const BildDaten>(
              BildDaten{.pixel = Bytes(std::move(grob.pixel)), .breite = grob.breite, .hoehe = grob.hoehe, .jpeg = {}});
          const auto ecken = r.erweitert(0.25).ecken();  // programs round its edges: what is below must not show
          liste.push_back(neueAnmerkung({.art = AnmerkungsArt::bild,
                                         .punkte = {ecken.begin(), ecken.end()},
                                         .farbe = 0xFFD32F2F,
                                         .breite = 2,
                                         .bild = daten}));
        }
        co_return liste;
      });
}

// The page with all that waits to be written, but without the application's own annotations.
Aufgabe<Bytes> PdfBearbeitung::Innen::ohneKommentare(SeitenEintragPtr seite) {
  // Clears the annotations on a changed entry and leaves the document as it is. The whole list
  // goes along as `dokument`, because the single page alone does not tell its place among the
  // others.
  SeitenListe eine{seite->mit([](SeitenDaten& d) { d.anmerkungen.clear(); })};
  return schreiben(std::make_shared<const SeitenListe>(std::move(eine)), {.dokument = eintraege});
}

Aufgabe<Seitenbild> PdfBearbeitung::Innen::gemalt(SeitenEintragPtr seite, std::vector<Deckung> deckungen, double dpi) {
  constexpr int VERLUSTFREI = 0;  // nothing runs over the edges of the areas
  Seitenbilder bilder =
      co_await seitenbilder(co_await ohneKommentare(seite), {{0, std::move(deckungen)}}, dpi, {}, false, VERLUSTFREI);
  // Has to stop the redaction: going on without a picture would leave the page unredacted although
  // the user asked for it. The message counts from 1.
  if (bilder.empty())
    throw ZustandFehler(tr("Seite {0} ließ sich nicht lesen und darum nicht schwärzen",
                           {std::to_string(seiteMit(*eintraege, seite->kennung).value_or(0) + 1)}));
  // Scans have noise: without loss they would be many times as large as before.
  co_return co_await imHintergrund([&] {
    constexpr size_t RAUSCHEN = 10;
    Seitenbild& b = bilder[0];
    // Despite its name, `jpeg` holds raw pixels here, three bytes each. An A4 page at 300 dpi has
    // 2480 * 3508 * 3, about 26 million bytes. If it packs to less than a tenth of that, it is
    // clean text or drawing and stays without loss; above that it is noisy and becomes a JPEG.
    if (flateSchreiben(b.jpeg.text(), 1).size() > b.jpeg.size() / RAUSCHEN)
      b.jpeg = jpegSchreiben(b.jpeg.data(), b.breite, b.hoehe, 3);
    return std::move(b);
  });
}

}  // namespace ostrel
