// Edits of what is drawn on pages: each writes the pages anew at once, as one undo step. Redaction is one of them.
#include <algorithm>
#include <cmath>

#include "data/dokument/laden.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schnappschuss.h"
#include "data/pdf_roh/bild_seiten.h"
#include "data/pdfium/schriftliste.h"
#include "data/pdfium/seiten_objekte.h"
#include "engine/griffe.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

std::vector<int> gewaehlte(const std::optional<SeitenWahl>& wahl, int seitenzahl) {
  std::vector<int> aus;
  for (int i = 0; i < seitenzahl; ++i)
    if (!wahl || wahl->contains(i)) aus.push_back(i);
  return aus;
}

std::vector<PdfRechteck> schwaerzFlaechen(const SeitenEintrag& e) {
  std::vector<PdfRechteck> aus;
  for (const AnmerkungPtr& a : e.anmerkungen)
    if (a->art == AnmerkungsArt::schwaerzung) aus.push_back(PdfRechteck::ausPunkten(a->punkte));
  return aus;
}

// The annotations that stay when these areas are blackened.
std::vector<AnmerkungPtr> verschonte(const SeitenEintrag& e, const std::vector<PdfRechteck>& flaechen) {
  std::vector<AnmerkungPtr> aus;
  std::ranges::copy_if(e.anmerkungen, std::back_inserter(aus), [&](const AnmerkungPtr& a) {
    return a->art != AnmerkungsArt::schwaerzung &&
           std::ranges::none_of(flaechen, [umriss = a->umriss()](const PdfRechteck& f) { return f.schneidet(umriss); });
  });
  return aus;
}

Bytes ohneDeckkraft(const Bytes& rgba) {
  std::string rgb;
  rgb.reserve(rgba.size() / 4 * 3);
  for (size_t i = 0; i + 3 < rgba.size(); i += 4) rgb.append(rgba.text().substr(i, 3));
  return Bytes(std::move(rgb));
}

// Closes the document when the work on it has ended, well or not.
template <class F>
auto mitDokument(Bytes pdf, F f) -> std::invoke_result_t<F, std::shared_ptr<PdfDocument>> {
  const auto dokument = co_await PdfDocument::openData(std::move(pdf));
  std::exception_ptr fehler;
  std::optional<decltype(f(dokument).await_resume())> ergebnis;
  try {
    ergebnis.emplace(co_await f(dokument));
  } catch (...) {
    fehler = std::current_exception();
  }
  co_await dokument->dispose();
  if (fehler) std::rethrow_exception(fehler);
  co_return std::move(*ergebnis);
}

}  // namespace

// ---------------------------------------------------------------- colours, pictures, fonts

void PdfBearbeitung::kommentareFaerben(const std::vector<int>& seiten,
                                       const std::function<uint32_t(int rot, int gruen, int blau)>& farbe) {
  SeitenListe liste = eintraege();
  for (const int i : seiten)
    liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) {
      for (AnmerkungPtr& a : d.anmerkungen)
        a = a->kopie([&](AnmerkungsDaten& k) {
          k.farbe = (k.farbe & 0xFF000000) | farbe(k.farbe >> 16 & 255, k.farbe >> 8 & 255, k.farbe & 255);
        });
    });
  _eintraege = std::make_shared<const SeitenListe>(std::move(liste));  // part of the rewrite's undo step
}

Aufgabe<BilderErgebnis> PdfBearbeitung::inGraustufen(std::optional<SeitenWahl> seiten, bool kommentare) {
  const std::vector<int> welche = gewaehlte(seiten, seitenzahl());
  BilderErgebnis ergebnis;
  if (welche.empty()) co_return ergebnis;
  co_await neuSchreiben(welche, {.graustufen = true, .grau = [&](BilderErgebnis e) { ergebnis = e; }});
  if (kommentare) kommentareFaerben(welche, [](int r, int g, int b) { return uint32_t(grauwert(r, g, b)) * 0x010101; });
  co_return ergebnis;
}

Aufgabe<BilderErgebnis> PdfBearbeitung::einfaerben(Einfaerbung farben, std::optional<SeitenWahl> seiten,
                                                   bool kommentare) {
  const std::vector<int> welche = gewaehlte(seiten, seitenzahl());
  BilderErgebnis ergebnis;
  if (welche.empty()) co_return ergebnis;
  co_await neuSchreiben(welche, {.einfaerben = farben, .grau = [&](BilderErgebnis e) { ergebnis = e; }});
  if (kommentare) kommentareFaerben(welche, [&](int r, int g, int b) { return farben.farbeFuer(r, g, b); });
  co_return ergebnis;
}

Aufgabe<OptimierErgebnis> PdfBearbeitung::bilderOptimieren(BildOptimierung optionen) {
  OptimierErgebnis ergebnis;
  const std::vector<SeitenStand> wiederholen = _wiederholen;
  co_await neuSchreiben(gewaehlte({}, seitenzahl()),
                        {.optimieren = optionen, .optimiert = [&](OptimierErgebnis e) { ergebnis = e; }});
  if (ergebnis.bilder == 0 && !_imSchritt) {  // nothing was gained: as if it had not been tried
    rueckgaengig();
    _wiederholen = wiederholen;
  }
  co_return ergebnis;
}

Aufgabe<int> PdfBearbeitung::seitenAlsBild(SeitenWahl seiten, int dpi) {
  int anzahl = 0;
  co_await neuSchreiben(gewaehlte(seiten, seitenzahl()),
                        {.alsBildDpi = dpi, .alsBild = [&](int seitenzahl) { anzahl = seitenzahl; }});
  co_return anzahl;
}

Aufgabe<int> PdfBearbeitung::ueberlagern(Bytes pdf, bool einpassen, std::optional<SeitenWahl> seiten, bool vorne,
                                         std::string zuordnung) {
  const int vorhanden = co_await BackgroundWorker::compute([pdf] {
    const DokumentGriff dokument = dokumentOeffnen(pdf);
    return FPDF_GetPageCount(dokument.get());
  });
  if (vorhanden == 0) co_return 0;
  Ueberlagerung u{.pdf = std::move(pdf), .einpassen = einpassen, .vorne = vorne};
  std::vector<int> welche;
  int stelle = 0;
  for (const int i : gewaehlte(seiten, seitenzahl())) {
    const int woher = zuordnung == "gleiche" ? stelle : zuordnung == "wiederholen" ? stelle % vorhanden : 0;
    ++stelle;
    if (woher >= vorhanden) break;
    u.seiten[i] = woher;
    welche.push_back(i);
  }
  const int anzahl = int(welche.size());
  co_await neuSchreiben(std::move(welche), {.ueberlagerung = std::move(u)});
  co_return anzahl;
}

Aufgabe<SchriftErgebnis> PdfBearbeitung::schriftenErsetzen(std::map<std::string, std::string> schriften) {
  SchriftErgebnis ergebnis;
  if (schriften.empty()) co_return ergebnis;
  co_await neuSchreiben(gewaehlte({}, seitenzahl()), {.schriften = std::move(schriften),
                                                      .schriftErgebnis = [&](SchriftErgebnis e) { ergebnis = e; }});
  co_return ergebnis;
}

Aufgabe<std::vector<SchriftEintrag>> PdfBearbeitung::schriftenLesen() {
  Bytes pdf = co_await speichern(false, false);
  co_return co_await mitDokument(std::move(pdf), schriftenAuflisten);
}

// ---------------------------------------------------------------- objects

Aufgabe<std::vector<SeitenObjekt>> PdfBearbeitung::objekteLesen(int seite) {
  co_return co_await seitenObjekteLesen(eintraege().at(size_t(seite))->seite);
}

Aufgabe<> PdfBearbeitung::objekteAendern(int seite, std::vector<ObjektAenderung> aenderungen) {
  if (aenderungen.empty()) co_return;
  co_await neuSchreiben({seite}, {.objekte = {{seite, std::move(aenderungen)}}});
}

Aufgabe<int> PdfBearbeitung::objekteTransformieren(int seite, std::function<bool(const SeitenObjekt&)> welche,
                                                   std::array<double, 6> matrix) {
  int anzahl = 0;
  co_await schritt([&]() -> Aufgabe<> {
    const SeitenEintragPtr e = eintraege().at(size_t(seite));
    if (!e->texte.empty() || !e->seitenTexte.empty()) co_await neuSchreiben({seite}, {});  // they become objects
    std::vector<ObjektAenderung> aenderungen;
    for (const SeitenObjekt& o : co_await objekteLesen(seite))
      if (welche(o)) aenderungen.push_back({.index = o.index, .matrix = matrix});
    anzahl = int(aenderungen.size());
    co_await objekteAendern(seite, std::move(aenderungen));
  });
  co_return anzahl;
}

// ---------------------------------------------------------------- redaction

Aufgabe<std::vector<int>> PdfBearbeitung::schwaerzenAnwenden(bool alsBild, std::string darstellung, uint32_t farbe,
                                                             std::string text) {
  std::map<int, std::vector<PdfRechteck>> flaechen;
  for (int i = 0; i < seitenzahl(); ++i)
    if (auto hier = schwaerzFlaechen(*eintraege()[size_t(i)]); !hier.empty()) flaechen[i] = std::move(hier);
  std::vector<int> seiten;
  for (const auto& [seite, hier] : flaechen) seiten.push_back(seite);
  if (seiten.empty()) co_return seiten;
  co_await schritt([&]() -> Aufgabe<> {
    std::map<int, std::vector<AnmerkungPtr>> darueber;  // made while the content is still there
    if (darstellung != "schwarz") darueber = co_await ueberdeckungen(flaechen, darstellung == "verpixeln");
    if (alsBild)
      co_await alsBildSchwaerzen(flaechen);
    else
      co_await neuSchreiben(seiten, {.schwaerzung = flaechen, .schwaerzStil = SchwaerzStil{farbe, text}});
    anmerkungenHinzufuegen(darueber);
  });
  co_return seiten;
}

// The page with all that waits to be written, but without the application's own annotations.
Aufgabe<Bytes> PdfBearbeitung::seiteOhneKommentare(int seite) {
  SeitenListe eine{eintraege().at(size_t(seite))->mit([](SeitenDaten& d) { d.anmerkungen.clear(); })};
  co_return co_await schreiben(std::make_shared<const SeitenListe>(std::move(eine)), {});
}

Aufgabe<std::map<int, std::vector<AnmerkungPtr>>> PdfBearbeitung::ueberdeckungen(
    std::map<int, std::vector<PdfRechteck>> flaechen, bool verpixeln) {
  std::map<int, std::vector<AnmerkungPtr>> aus;
  for (const auto& [seite, hier] : flaechen) {
    Bytes pdf = co_await seiteOhneKommentare(seite);
    std::vector<AnmerkungPtr> bilder = co_await mitDokument(
        std::move(pdf), [&hier, verpixeln](std::shared_ptr<PdfDocument> d) -> Aufgabe<std::vector<AnmerkungPtr>> {
          std::vector<AnmerkungPtr> liste;
          for (const PdfRechteck& r : hier) {
            const auto bild = co_await bereichRendern(d->pages().at(0), r, {.dpi = 144, .aufrecht = false});
            if (!bild) continue;
            Bildpunkte grob = ueberdecken(*bild, verpixeln, r.breite(), r.hoehe());
            const auto daten = std::make_shared<const BildDaten>(BildDaten{
                .pixel = Bytes(std::move(grob.pixel)), .breite = grob.breite, .hoehe = grob.hoehe, .jpeg = {}});
            const auto ecken = r.ecken();
            liste.push_back(neueAnmerkung({.art = AnmerkungsArt::bild,
                                           .punkte = {ecken.begin(), ecken.end()},
                                           .farbe = 0xFFD32F2F,
                                           .breite = 2,
                                           .bild = daten}));
          }
          co_return liste;
        });
    if (!bilder.empty()) aus[seite] = std::move(bilder);
  }
  co_return aus;
}

Aufgabe<> PdfBearbeitung::alsBildSchwaerzen(std::map<int, std::vector<PdfRechteck>> flaechen) {
  constexpr double meiste = 40'000'000;
  const SeitenStand vorher = _eintraege;
  co_await lesezeichen();  // so that they can follow
  std::vector<BildSeite> bilder;
  for (const auto& [seite, hier] : flaechen) {
    Bytes pdf = co_await seiteOhneKommentare(seite);
    bilder.push_back(
        co_await mitDokument(std::move(pdf), [&hier, seite](std::shared_ptr<PdfDocument> d) -> Aufgabe<BildSeite> {
          const PdfPagePtr blatt = d->pages().at(0);
          const Seitenmasse m = ungedrehteGroesse(*blatt);
          double k = 300.0 / 72;
          if (m.breite * k * m.hoehe * k > meiste) k = std::sqrt(meiste / (m.breite * m.hoehe));
          const auto bild = co_await blatt->render({.fullWidth = std::max(1.0, std::round(m.breite * k)),
                                                    .fullHeight = std::max(1.0, std::round(m.hoehe * k)),
                                                    .rotationOverride = PdfPageRotation::none});
          if (!bild) throw ZustandFehler("Seite " + std::to_string(seite + 1) + " nicht gerendert");
          BildSeite aus{.breite = m.breite, .hoehe = m.hoehe, .spalten = bild->width, .zeilen = bild->height};
          aus.daten = co_await imHintergrund([&] { return ohneDeckkraft(schwaerzenInPixel(*bild, hier, k, m.hoehe)); });
          co_return aus;
        }));
  }
  Bytes pdf = co_await imHintergrund([&] { return bildSeitenPdf(bilder); });
  LadeSatz satz = co_await laden(std::move(pdf), tr("Geschwärzt"));
  co_await quelleDazu(satz);

  SeitenListe alte, neue;
  for (const auto& [seite, hier] : flaechen) {
    const SeitenEintragPtr& alt = vorher->at(size_t(seite));
    const PdfPagePtr& blatt = satz.eintraege.at(alte.size())->seite;
    neue.push_back(std::make_shared<const SeitenEintrag>(SeitenDaten{
        .seite = blatt->rotation() == alt->seite->rotation() ? blatt : blatt->rotatedTo(alt->seite->rotation()),
        .anmerkungen = verschonte(*alt, hier),
        .beschriftung = alt->beschriftung,
        .messbereiche = alt->messbereiche}));
    alte.push_back(alt);
  }
  seitenEinsetzen(alte, neue);
}

}  // namespace ostrel
