#include "data/dokument/laden.h"

#include <algorithm>
#include <unordered_set>

#include "data/dokument/feldcodes.h"
#include "data/dokument/formular_ergaenzen.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/seiten/seitenbeschriftung.h"
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_ton.h"
#include "data/pdf_roh/datei/pdf_rettung.h"
#include "data/pdf_roh/datei/seitenbaum.h"
#include "data/pdf_roh/datei/verschluesselung.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/formular/pdf_feldnamen.h"
#include "data/pdfium/dokument_lesen.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/rohe_seite.h"
#include "data/plattform/protokoll.h"
#include "engine/pdfium_griffe.h"
#include "engine/seiteneinheit.h"
#include "grund/abbild.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Sound notes come from the annotations without their recordings: these stand in the file in the same order.
void toeneEinsetzen(std::map<int, std::vector<AnmerkungPtr>>& seiten, const SeitenToene& toene) {
  for (auto& [seite, anmerkungen] : seiten) {
    const auto hier = toene.find(seite);
    if (hier == toene.end()) continue;
    size_t k = 0;
    for (AnmerkungPtr& a : anmerkungen) {
      if (a->art != AnmerkungsArt::ton || k >= hier->second.size()) continue;
      if (const auto& ton = hier->second[k++]) a = a->kopie([&](AnmerkungsDaten& d) { d.datei = *ton; });
    }
  }
}

bool hatToene(const std::map<int, std::vector<AnmerkungPtr>>& seiten) {
  for (const auto& [seite, anmerkungen] : seiten)
    for (const AnmerkungPtr& a : anmerkungen)
      if (a->art == AnmerkungsArt::ton) return true;
  return false;
}

// PDFium follows the parents of a page until they end, also when they never do.
void elternPruefen(const PdfObjekte& roh) {
  std::unordered_set<int> enden;
  for (const PdfSeite& seite : roh.seiten()) {
    std::vector<int> weg;
    for (int n = seite.dict["/Parent"].verweis(); n != 0 && !enden.contains(n);
         n = roh.objekt(n)["/Parent"].verweis()) {
      if (std::ranges::find(weg, n) != weg.end())
        throw PdfException("The page tree goes round in circles.", FPDF_ERR_FORMAT);
      weg.push_back(n);
    }
    enden.insert(weg.begin(), weg.end());
  }
}

std::vector<PdfSeitenkasten> seitenkaesten(const PdfObjekte& roh) {
  std::vector<PdfSeitenkasten> aus;
  for (const PdfSeite& seite : roh.seiten()) {
    const PdfRechteck box = sichtbareBox(roh, seite.dict);
    const int drehung = int(roh.zahl(seite.dict["/Rotate"]).value_or(0)) / 90 % 4;
    aus.push_back({box, PdfPageRotation((drehung + 4) % 4)});
  }
  return aus;
}

template <class T>
std::vector<T> herausgenommen(std::map<int, std::vector<T>>& seiten, int i) {
  const auto hier = seiten.find(i);
  return hier == seiten.end() ? std::vector<T>() : std::move(hier->second);
}

bool hatSeitenbaum(const Rohdaten& roh) {
  if (roh.seiten > 0 || !roh.datei) return roh.seiten > 0;
  return roh.datei->wurzel().verweis() != 0 && roh.datei->katalog()["/Pages"].verweis() != 0 &&
         !roh.datei->seitenNummern().empty();
}

Aufgabe<bool> stehtRichtig(std::shared_ptr<const PdfDatei> datei) {
  return imHintergrund([datei = std::move(datei)] { return seitenAmOrt(*datei) && seitenHeil(*datei); });
}

// The engine gets the file as it should be. False when it does not see the same pages there: then nothing changes.
Aufgabe<bool> neuOeffnen(LadeSatz& satz, Bytes daten) {
  const std::string kennwort = satz.kennwort.value_or("");
  const auto frage = [kennwort]() -> Aufgabe<std::optional<std::string>> { co_return kennwort; };
  const auto dokument = co_await PdfDocument::openData(daten, frage, true);
  Rohdaten rohdaten = co_await rohdatenLesenAsync(daten, kennwort);
  const bool gut = rohdaten.seiten > 0 && rohdaten.seiten == int(dokument->pages().size());
  if (gut) satz.rohdaten = std::move(rohdaten);
  co_await (gut ? std::exchange(satz.dokument, dokument) : dokument)->dispose();
  co_return gut;
}

// Where the engine believes a wrong count, or does not find pages or parts of them.
Aufgabe<> seitenBerichtigen(LadeSatz& satz, bool falschGezaehlt) {
  Bytes daten = co_await imHintergrund([datei = satz.rohdaten.datei, falschGezaehlt] {
    PdfRoh roh(datei);
    verlegtesErneuern(roh);
    seitenHeilen(roh);
    if (falschGezaehlt) seitenbaumErneuern(roh);
    return roh.nachtragen();
  });
  co_await neuOeffnen(satz, std::move(daten));
}

// A form that asks each program to draw its fields is shown as it will be saved, printed and compared; so are names
// that others have drawn without some of their letters. Forms that others have put into one file do not change each
// other, nor do the comments on pages that others have copied.
Aufgabe<> formularVorgeben(LadeSatz& satz) {
  if (!satz.rohdaten.datei) co_return;
  const auto roh = std::make_shared<PdfRoh>(satz.rohdaten.datei);
  const bool ohneBilder = co_await imHintergrund([roh] {
    const size_t marke = roh->marke();
    annotationenTrennen(*roh);
    if (roh->dict(roh->katalog()["/AcroForm"]).istNull()) return false;
    const auto gilt = [&](const UnterschriebenesFeld& f) { return !signaturGebrochen(roh->datei(), f.feld["/V"]); };
    feldloseBewahren(*roh);
    formulareTrennen(*roh);
    if (roh->geaendert() && std::ranges::any_of(unterschriebeneFelder(*roh), gilt)) roh->zurueck(marke);
    return feldbilderFehlen(*roh);
  });
  if (ohneBilder) co_await feldbilderErgaenzen(roh);
  if (roh->geaendert()) co_await neuOeffnen(satz, co_await imHintergrund([roh] { return roh->nachtragen(); }));
}

Aufgabe<> unabhaengigMachen(LadeSatz& satz, Vergeben vergeben) {
  const auto roh = std::make_shared<PdfRoh>(satz.rohdaten.datei);
  co_await feldbilderErgaenzen(roh, {.auchSignierte = true});
  Bytes daten = co_await imHintergrund([roh, vergeben = std::move(vergeben)] {
    beitreten(*roh, vergeben);
    return roh->geaendert() ? roh->nachtragen() : Bytes();
  });
  if (!daten.empty()) co_await neuOeffnen(satz, std::move(daten));
}

}  // namespace

KopierenVerboten::KopierenVerboten() : ZustandFehler(tr("Die Berechtigungen dieses PDFs erlauben kein Kopieren")) {}

Aufgabe<LadeSatz> laden(Bytes daten, std::string name, PdfDocument::PasswordProvider passwort,
                        std::optional<Vergeben> beitritt) {
  const auto merken = [name](const char* schritt) {
    if (ausfuehrlichesProtokoll()) speicherProtokoll("Öffnen " + name + ": " + schritt);
  };
  daten = co_await DateiAbbild::auslagern(std::move(daten));

  // Our own reader reads beside PDFium; most files need no password.
  const Signal<std::exception_ptr> rohGelesen;
  const auto rohdaten = std::make_shared<Rohdaten>();
  starten([](Bytes daten, std::shared_ptr<Rohdaten> rohdaten, Signal<std::exception_ptr> fertig) -> Aufgabe<> {
    std::exception_ptr fehler;
    try {
      *rohdaten = co_await rohdatenLesenAsync(daten, {});
    } catch (...) {
      fehler = std::current_exception();
    }
    fertig.setzen(fehler);
  }(daten, rohdaten, rohGelesen));

  LadeSatz satz;
  const auto kennwort = std::make_shared<std::optional<std::string>>();
  PdfDocument::PasswordProvider frage;
  if (passwort)
    frage = [passwort, kennwort]() -> Aufgabe<std::optional<std::string>> {
      co_return * kennwort = co_await passwort();
    };
  std::exception_ptr abgelehnt;
  try {
    satz.dokument = co_await PdfDocument::openData(daten, frage, true);
  } catch (const PdfException& e) {
    if (e.errorCode != FPDF_ERR_FORMAT) throw;
    abgelehnt = std::current_exception();
  }
  if (abgelehnt) {
    if (co_await rohGelesen || !rohdaten->datei) std::rethrow_exception(abgelehnt);
    auto ganz = co_await imHintergrund([datei = rohdaten->datei] { return mitEndeVersehen(datei); });
    if (!ganz) std::rethrow_exception(abgelehnt);
    co_return co_await laden(std::move(*ganz), std::move(name), std::move(passwort), std::move(beitritt));
  }
  satz.kennwort = *kennwort;
  if (const auto& bits = satz.dokument->permissions();
      beitritt && bits && !rechteAus(uint32_t(bits->permissions)).kopieren)
    throw KopierenVerboten();
  if (satz.dokument->pages().empty()) throw FormatFehler(tr("Das PDF enthält keine Seiten."));
  merken("PDFium geöffnet");

  if (const std::exception_ptr fehler = co_await rohGelesen) std::rethrow_exception(fehler);
  satz.rohdaten = satz.kennwort ? co_await rohdatenLesenAsync(daten, *satz.kennwort) : std::move(*rohdaten);
  const bool falschGezaehlt = satz.rohdaten.seiten != int(satz.dokument->pages().size());
  if (hatSeitenbaum(satz.rohdaten) && (falschGezaehlt || !co_await stehtRichtig(satz.rohdaten.datei)))
    co_await seitenBerichtigen(satz, falschGezaehlt);
  co_await formularVorgeben(satz);
  if (beitritt && satz.rohdaten.seiten > 0) co_await unabhaengigMachen(satz, std::move(*beitritt));
  merken("Rohleser fertig");
  if (satz.rohdaten.datei) elternPruefen(*satz.rohdaten.datei);
  if (satz.rohdaten.datei) co_await satz.dokument->kaestenVorgeben(seitenkaesten(*satz.rohdaten.datei));
  co_await satz.dokument->loadPagesProgressively();  // what is left
  if (satz.rohdaten.datei) einheitenLesen(*satz.rohdaten.datei, satz.dokument->pages());
  merken("Seiten geladen");
  GeleseneAnmerkungen gelesen = co_await anmerkungenEinlesen(satz.dokument, satz.rohdaten.datei);
  if (satz.rohdaten.datei && hatToene(gelesen.anmerkungen))
    toeneEinsetzen(gelesen.anmerkungen,
                   co_await imHintergrund([datei = satz.rohdaten.datei] { return ostrelToeneLesen(*datei); }));
  satz.eigeneStellen = std::move(gelesen.stellen);
  merken("Anmerkungen gelesen");
  const Beschriftungen beschriftungen = ohneSeitenzahlen(co_await seitenBeschriftungenLesen(satz.dokument));
  satz.anhaenge = co_await anhaengeLesen(satz.dokument, gelesen.anhangSeiten, satz.rohdaten.datei);
  satz.metadaten = co_await metadatenLesen(satz.dokument);
  if (satz.rohdaten.datei)
    satz.metadaten.merge(co_await imHintergrund([datei = satz.rohdaten.datei] { return xmpAngaben(*datei); }));

  const std::vector<PdfPagePtr>& seiten = satz.dokument->pages();
  satz.eintraege.reserve(seiten.size());
  for (int i = 0; i < int(seiten.size()); ++i) {
    SeitenDaten d;
    d.seite = seiten[size_t(i)];
    d.anmerkungen = herausgenommen(gelesen.anmerkungen, i);
    d.fremde = herausgenommen(gelesen.fremde, i);
    d.felder = herausgenommen(gelesen.felder, i);
    d.messbereiche = herausgenommen(satz.rohdaten.massstaebe, i);
    massstabErgaenzen(d.messbereiche, d.anmerkungen);
    if (size_t(i) < beschriftungen.size()) d.beschriftung = beschriftungen[size_t(i)];
    satz.eintraege.push_back(std::make_shared<const SeitenEintrag>(std::move(d)));
  }
  if (satz.rohdaten.datei)
    co_await imHintergrund([&] {
      formularErgaenzen(satz.eintraege, *satz.rohdaten.datei, satz.rohdaten.skripte.rechenfolge);
      codesPruefen(satz.eintraege, *satz.rohdaten.datei);
      return true;
    });
  if (beitritt) codesBinden(satz.eintraege);
  co_return satz;
}

Aufgabe<Bytes> leeresPdf(double breite, double hoehe, int anzahl) {
  Bytes pdf = co_await BackgroundWorker::compute([=] {
    const DokumentGriff dokument(FPDF_CreateNewDocument());
    for (int i = 0; i < anzahl; ++i) {
      const SeitenGriff seite(FPDFPage_New(dokument.get(), i, breite, hoehe));
      if (!seite) throw PdfException("PDF ließ sich nicht speichern");
    }
    return dokumentBytes(dokument.get());
  });
  PdfRoh roh(pdf);
  metadatenSchreiben(roh, {{"Creator", "Ostrel PDF"}, {"Producer", "Ostrel PDF"}});
  co_return roh.nachtragen();
}

}  // namespace ostrel
