// Saving the open document: the opened file with the changes in it. Its own bytes are the beginning, and only what the
// user has changed is added. PDFium draws what is new on empty sheets, from which it comes over.
#include <algorithm>
#include <unordered_set>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/speichern_teile.h"
#include "data/modell/formular_skripte.h"
#include "data/modell/seitenbeschriftung.h"
#include "data/pdf_roh/annotationen_liste.h"
#include "data/pdf_roh/inhalt_nutzung.h"
#include "data/pdf_roh/pdf_aendern.h"
#include "data/pdf_roh/pdf_angaben.h"
#include "data/pdf_roh/pdf_anhaenge.h"
#include "data/pdf_roh/pdf_ebenen.h"
#include "data/pdf_roh/pdf_felder.h"
#include "data/pdf_roh/pdf_lesehilfe.h"
#include "data/pdf_roh/pdf_lesezeichen.h"
#include "data/pdf_roh/pdf_messbereiche.h"
#include "data/pdf_roh/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/pdf_seitenbeschriftung.h"
#include "data/pdf_roh/pdf_skripte.h"
#include "data/pdf_roh/pdf_ton.h"
#include "data/pdf_roh/seitenbaum.h"
#include "data/pdf_roh/tags_stutzen.h"
#include "data/pdfium/anmerkungen_schreiben.h"
#include "data/pdfium/bestand_aendern.h"
#include "data/pdfium/formular_schreiben.h"
#include "data/pdfium/rohe_seite.h"
#include "engine/griffe.h"
#include "l10n/sprache.h"

namespace ostrel {

// All that a save writes, taken before it starts: it runs in the background while the user goes on. Pages of the opened
// file go by their index there.
struct Fortschreibung {
  std::shared_ptr<const PdfDatei> datei;
  std::vector<int> folge;      // of the pages
  std::map<int, int> drehung;  // in degrees
  std::map<int, Bestand> bestand;
  std::vector<int> blaetter;  // pages for which something is drawn on a sheet

  std::map<int, std::vector<AnmerkungPtr>> anmerkungen;  // by sheet, as all that is drawn
  std::map<int, std::vector<FremdeAnmerkungPtr>> antworten;
  std::map<int, std::vector<std::pair<std::string, FormFeldPtr>>> neueFelder;
  std::map<std::string, Bytes> toene;
  std::optional<AcroFormAuftrag> formular;
  FeldWerte werte;

  std::optional<FormularSkripte> skripte;
  std::optional<std::vector<LesezeichenEintrag>> lesezeichen;
  Messbereiche messbereiche;
  std::optional<std::string> tabReihenfolge;
  std::optional<Seitenuebergang> uebergang;
  std::optional<std::vector<LabelBereich>> beschriftungen;
  Metadaten alteMetadaten, metadaten;
  Lesehilfe lesehilfe;
  bool felderBeschriften = false;
  Ebenen alteEbenen, ebenen;
  std::set<int> entfernteAnhaenge;
  std::vector<NeueDatei> neueAnhaenge;
  bool anhaengeNeu = false;

  bool ganz = false;  // something has to vanish: only a new file is without it
  std::shared_ptr<const PdfSchutz> schutz;
};

namespace {

// ---------------------------------------------------------------- what one page has to be changed

struct Seitenplaner {
  Fortschreibung& f;
  const SeitenListe& geladen;
  const std::map<int, EigeneStellen>& stellen;

  // `i`: where it stands now, `k`: in the opened file.
  void planen(int i, int k, const SeitenEintrag& e, const std::function<AnmerkungPtr(const AnmerkungPtr&)>& stempeln) {
    const SeitenEintrag& vorher = *geladen.at(size_t(k));
    Bestand bestand;
    std::vector<AnmerkungPtr> neue;
    const auto hier = stellen.find(k);
    const EigeneStellen& s = hier == stellen.end() ? EigeneStellen() : hier->second;
    const std::set<size_t> bleiben = unveraenderte(e, vorher, neue);
    for (size_t j = 0; j < s.eigene.size(); ++j)
      if (!bleiben.contains(j)) bestand.weg.insert(s.eigene[j].begin(), s.eigene[j].end());
    for (AnmerkungPtr& a : neue) a = stempeln(a);

    std::vector<FremdeAnmerkungPtr> antworten;
    for (const FremdeAnmerkungPtr& fremde : e.fremde) {
      if (std::ranges::find(vorher.fremde, fremde) != vorher.fremde.end()) continue;
      bestand.fremde.push_back(fremde);
      if (!fremde->entfernt && (!fremde->eigeneAntworten.empty() || fremde->statusGeaendert))
        antworten.push_back(fremde);
    }
    bestand.notizen.insert(s.notizen.begin(), s.notizen.end());

    std::vector<std::pair<std::string, FormFeldPtr>> felder;
    bestand.entfernt = e.entfernteFelder;
    for (size_t j = 0; j < e.felder.size(); ++j) {
      if (e.felder[j]->neu)
        felder.emplace_back(feldMarke(i, j), e.felder[j]);
      else if (e.felder[j]->bewegt())
        bestand.verschoben.push_back(e.felder[j]);
    }

    if (!neue.empty() || !antworten.empty() || !felder.empty()) {
      const int blatt = bestand.blatt = int(f.blaetter.size());
      f.blaetter.push_back(k);
      for (size_t j = 0; j < neue.size(); ++j)
        if (neue[j]->art == AnmerkungsArt::ton && neue[j]->datei)
          f.toene["t" + std::to_string(blatt) + "x" + std::to_string(j)] = *neue[j]->datei;
      if (!neue.empty()) f.anmerkungen[blatt] = std::move(neue);
      if (!antworten.empty()) f.antworten[blatt] = std::move(antworten);
      if (!felder.empty()) f.neueFelder[blatt] = std::move(felder);
    }
    f.ganz = f.ganz || !bestand.weg.empty() || !bestand.entfernt.empty() ||
             std::ranges::any_of(bestand.fremde, &FremdeAnmerkung::entfernt);
    if (e.messbereiche != vorher.messbereiche) f.messbereiche[i] = e.messbereiche;
    if (!bestand.leer()) f.bestand[k] = std::move(bestand);
  }

  // Own annotations stay as they stand in the file, as long as all that is new lies above them.
  static std::set<size_t> unveraenderte(const SeitenEintrag& e, const SeitenEintrag& vorher,
                                        std::vector<AnmerkungPtr>& neue) {
    std::set<size_t> aus;
    size_t j = 0;
    for (const AnmerkungPtr& a : e.anmerkungen) {
      if (a->art == AnmerkungsArt::schwaerzung) continue;
      if (neue.empty())
        while (j < vorher.anmerkungen.size() && vorher.anmerkungen[j] != a) ++j;
      if (neue.empty() && j < vorher.anmerkungen.size())
        aus.insert(j++);
      else
        neue.push_back(a);
    }
    return aus;
  }
};

// ---------------------------------------------------------------- in the background

// Empty pages like those of the file.
struct Blatt {
  PdfRechteck box;
  int drehung = 0;
};

std::vector<Blatt> blaetterVon(const Fortschreibung& f) {
  std::vector<Blatt> aus;
  if (f.blaetter.empty()) return aus;
  const std::vector<PdfSeite> seiten = f.datei->seiten();
  for (const int k : f.blaetter) {
    const PdfWert& seite = seiten.at(size_t(k)).dict;
    const auto gedreht = f.drehung.find(k);
    const int grad = gedreht != f.drehung.end() ? gedreht->second : int(f.datei->zahl(seite["/Rotate"]).value_or(0));
    aus.push_back({sichtbareBox(*f.datei, seite), (grad / 90 % 4 + 4) % 4});
  }
  return aus;
}

void blaetterAnlegen(FPDF_DOCUMENT dokument, const std::vector<Blatt>& blaetter) {
  for (size_t i = 0; i < blaetter.size(); ++i) {
    const PdfRechteck& b = blaetter[i].box;
    const SeitenGriff seite(FPDFPage_New(dokument, int(i), b.breite(), b.hoehe()));
    if (!seite) throw PdfException("PDF ließ sich nicht speichern");
    FPDFPage_SetMediaBox(seite.get(), float(b.links), float(b.unten), float(b.rechts), float(b.oben));
    FPDFPage_SetRotation(seite.get(), blaetter[i].drehung);
  }
}

// Pages that are gone go with their fields and tags, which would keep their text in the file.
void seitenTilgen(PdfRoh& roh, const std::vector<int>& seiten) {
  if (seiten.empty()) return;
  std::unordered_set<int> widgets;
  for (const int n : seiten) {
    const PdfWert annotationen = roh.array(roh.objekt(n)["/Annots"]);
    for (const PdfWert& a : annotationen.liste())
      if (a.istVerweis()) widgets.insert(a.verweis());
  }
  felderOhneWidgets(roh, widgets);
  tagsStutzen(roh, {seiten.begin(), seiten.end()});
  for (const int n : widgets) roh.loeschen(n);
  for (const int n : seiten) roh.loeschen(n);
}

void seitenAendern(PdfRoh& roh, const Fortschreibung& f, const std::vector<int>& nummern) {
  for (const auto& [k, bestand] : f.bestand) bestandAendern(roh, nummern.at(size_t(k)), bestand);
  for (const auto& [k, grad] : f.drehung) roh.setzen(nummern.at(size_t(k)), "/Rotate", grad);
  std::vector<int> folge, weg;
  for (const int k : f.folge) folge.push_back(nummern.at(size_t(k)));
  seitenfolgeSetzen(roh, folge);
  const std::unordered_set<int> da(folge.begin(), folge.end());
  std::ranges::copy_if(nummern, std::back_inserter(weg), [&](int n) { return !da.contains(n); });
  seitenTilgen(roh, weg);
}

// Turns the private marks of the writers into standard entries.
void markenErsetzen(Durchgaenge& d, const Fortschreibung& f) {
  PdfRoh& roh = d.roh;
  d.lauf(trSpaeter("Symbole der Kommentare"), [&] { namenSchreiben(roh); });
  d.lauf(trSpaeter("Korrekturzeichen"), [&] { korrekturenSchreiben(roh); });
  if (!f.toene.empty()) d.lauf(trSpaeter("Tonaufnahmen"), [&] { tonAnnotationenSchreiben(roh, f.toene); });
  d.lauf(trSpaeter("Ziele von Links"), [&] { linkZieleSchreiben(roh); });
  d.lauf(trSpaeter("Antworten auf Kommentare"), [&] { antwortenVerknuepfen(roh); });
  d.lauf(trSpaeter("Linien"), [&] { linienSchreiben(roh); });
  d.lauf(trSpaeter("Linienstile"), [&] { stilSchreiben(roh); });
  d.lauf(trSpaeter("Mischmodi"), [&] { mischmodusSchreiben(roh); });
}

void seitenFortschreiben(PdfRoh& roh, const Fortschreibung& f, const Bytes& blaetter,
                         std::vector<std::string>& hinweise) {
  roh.nurNeues = true;
  const std::vector<int> nummern = f.datei->seitenNummern();
  seitenAendern(roh, f, nummern);
  if (!f.blaetter.empty()) {
    std::vector<int> seiten;
    for (const int k : f.blaetter) seiten.push_back(nummern.at(size_t(k)));
    annotationenUebernehmen(roh, PdfDatei(blaetter), seiten);
  }
  Durchgaenge d{roh, hinweise};
  markenErsetzen(d, f);
  if (!f.formular) return;
  acroFormSchreiben(roh, *f.formular);
  if (!f.formular->ohneSignaturen) return;
  roh.nurNeues = false;
  signaturResteTilgen(roh);
  roh.nurNeues = true;
}

// Programs that know XFA would show the old values that stand there.
void xfaEntfernen(PdfRoh& roh) {
  PdfWert form = roh.katalog()["/AcroForm"];
  if (!roh.dict(form).hat("/XFA")) return;
  dortAendern(roh, form, [](PdfWert& f) { f.entfernen("/XFA"); });
  roh.katalogSetzen("/AcroForm", std::move(form));
}

void dokumentFortschreiben(PdfRoh& roh, const Fortschreibung& f, std::vector<std::string>& hinweise) {
  Durchgaenge d{roh, hinweise};
  if (f.formular || !f.werte.empty()) xfaEntfernen(roh);
  if (f.skripte) d.lauf(trSpaeter("Formularskripte"), [&] { formularSkripteAendern(roh, *f.skripte); });
  if (f.anhaengeNeu)
    d.lauf(trSpaeter("Anhänge"), [&] { eingebetteteDateienAendern(roh, f.entfernteAnhaenge, f.neueAnhaenge); });
  if (f.lesezeichen) d.lauf(trSpaeter("Lesezeichen"), [&] { lesezeichenSchreiben(roh, *f.lesezeichen); });
  d.lauf(trSpaeter("Messbereiche"), [&] { messbereicheSchreiben(roh, f.messbereiche); });
  if (f.tabReihenfolge) d.lauf(trSpaeter("Tab-Reihenfolge"), [&] { tabReihenfolgeSchreiben(roh, *f.tabReihenfolge); });
  if (f.uebergang) d.lauf(trSpaeter("Seitenübergang"), [&] { seitenuebergangSchreiben(roh, *f.uebergang); });
  if (f.beschriftungen)
    d.lauf(trSpaeter("Seitenbeschriftungen"), [&] {
      f.beschriftungen->empty() ? roh.katalogSetzen("/PageLabels", {})
                                : seitenbeschriftungenSchreiben(roh, pageLabelsDict(*f.beschriftungen));
    });
  d.lauf(trSpaeter("Ebenen"), [&] { ebenenAendern(roh, f.alteEbenen, f.ebenen); });
  roh.nurNeues = false;
  d.lauf(trSpaeter("Lesehilfe"), [&] { lesehilfeSchreiben(roh, f.lesehilfe, f.felderBeschriften); });
  if (roh.geaendert() || f.metadaten != f.alteMetadaten)
    d.lauf(trSpaeter("Dokumenteigenschaften"), [&] { angabenAendern(roh, f.alteMetadaten, f.metadaten); });
}

Bytes dateiSchreiben(PdfRoh& roh, const Fortschreibung& f) {
  if (!f.ganz && f.schutz == f.datei->schutz()) return roh.nachtragen();
  if (f.ganz) ressourcenKuerzen(roh);
  return roh.schreiben({.schutz = f.schutz, .objektstroeme = f.datei->mitStromTabelle()});
}

}  // namespace

bool PdfBearbeitung::fortschreibbar(const SeitenListe& seiten) const {
  if (_quellen.empty()) return false;
  const Quelle& quelle = _quellDaten.at(_quellen.front());
  if (!quelle.fortschreibbar) return false;
  std::set<int> gesehen;
  return std::ranges::all_of(seiten, [&](const SeitenEintragPtr& e) {
    return e->seite->document() == _quellen.front() && gesehen.insert(e->seite->pageNumber()).second &&
           e->texte.empty() && e->seitenTexte.empty() && e->zusaetze.empty() && (!e->ocr || e->ocr->empty());
  });
}

std::optional<std::vector<LesezeichenEintrag>> PdfBearbeitung::geaenderteLesezeichen(const SeitenListe& seiten) const {
  if (!_lesezeichen) return {};
  const SeitenOrte orte(seiten);
  std::map<int, const Lesezeichen*> gelesene;
  if (_gelesen.lesezeichen)
    for (const Lesezeichen& l : *_gelesen.lesezeichen) gelesene[l.objekt] = &l;
  std::vector<LesezeichenEintrag> aus;
  bool anders = !_gelesen.lesezeichen || *_lesezeichen != *_gelesen.lesezeichen;
  for (const Lesezeichen& l : *_lesezeichen) {
    const std::optional<int> ort = orte.ort(l);
    if (l.hatSeite() && !ort) {
      anders = true;
      continue;
    }
    LesezeichenEintrag e{l.titel, l.ebene,  ort.value_or(-1), orte.oben(l), l.farbe,
                         l.fett,  l.kursiv, l.offen,          l.aktion};
    if (const auto alt = gelesene.find(l.objekt); l.objekt != 0 && alt != gelesene.end()) {
      const Lesezeichen& a = *alt->second;
      e.objekt = l.objekt;
      e.zielBleibt = a.ziel == l.ziel && a.oben == e.oben && a.aktion == l.aktion;
    }
    aus.push_back(std::move(e));
  }
  return anders ? std::optional(std::move(aus)) : std::nullopt;
}

Aufgabe<Bytes> PdfBearbeitung::fortschreiben(SeitenStand stand, bool mitSchutz,
                                             std::function<void(std::string)> hinweis) {
  const SeitenListe& seiten = *stand;
  _festgehalten.push_back(stand);
  ebenenErgaenzen(seiten);
  const Quelle& quelle = _quellDaten.at(_quellen.front());
  const auto auftrag = std::make_shared<Fortschreibung>();
  Fortschreibung& f = *auftrag;
  f.datei = quelle.datei;
  f.schutz = mitSchutz ? neuerSchutz() : nullptr;

  // Everything that the document may change while this runs is taken now.
  const Zeitpunkt zeit = jetzt();
  Seitenplaner planer{f, quelle.geladen, quelle.eigeneStellen};
  Beschriftungen beschriftungen, alteBeschriftungen;
  for (const SeitenEintragPtr& e : quelle.geladen) alteBeschriftungen.push_back(e->beschriftung);
  for (int i = 0; i < int(seiten.size()); ++i) {
    const SeitenEintrag& e = *seiten[size_t(i)];
    const int k = e.seite->pageNumber() - 1;
    f.folge.push_back(k);
    beschriftungen.push_back(e.beschriftung);
    if (const auto drehung = e.seite->rotation(); drehung != quelle.geladen.at(size_t(k))->seite->rotation())
      f.drehung[k] = int(drehung) * 90;
    planer.planen(i, k, e, [&](const AnmerkungPtr& a) { return gestempelt(a, zeit); });
  }
  f.ganz = f.ganz || seiten.size() < quelle.geladen.size() || _signaturenEntfernen;
  if (beschriftungen != alteBeschriftungen) f.beschriftungen = bereicheAus(beschriftungen);
  felderPlanen(seiten, f);

  if (_staende.skripte > 0) f.skripte = FormularSkripte{_skripte, rechenfolge()};
  f.ganz = f.ganz || (_staende.skripte > 0 && _skripte.empty());
  f.tabReihenfolge = _tabReihenfolge;
  f.uebergang = _seitenuebergang;
  f.alteMetadaten = _gelesen.metadaten;
  f.metadaten = metadaten;
  for (const auto& [schluessel, wert] : f.alteMetadaten)
    if (const auto neu = metadaten.find(schluessel); neu == metadaten.end() || neu->second != wert) f.ganz = true;
  f.lesehilfe = _lesehilfe;
  f.felderBeschriften = _felderBeschriften;
  f.alteEbenen = _gelesen.ebenen;
  f.ebenen = _ebenen;
  anhaengePlanen(f);
  if (seiten.size() < quelle.geladen.size()) co_await lesezeichen();  // those of the pages that are gone have to go
  f.lesezeichen = geaenderteLesezeichen(seiten);
  if (f.lesezeichen && _gelesen.lesezeichen)
    f.ganz = f.ganz || std::ranges::any_of(*_gelesen.lesezeichen, [&](const Lesezeichen& l) {
               return std::ranges::find(*f.lesezeichen, l.objekt, &LesezeichenEintrag::objekt) == f.lesezeichen->end();
             });

  Bytes blaetter;
  if (!f.blaetter.empty()) {
    const std::vector<Blatt> leere = co_await imHintergrund([auftrag] { return blaetterVon(*auftrag); });
    const std::shared_ptr<PdfDocument> neu = co_await PdfDocument::createNew();
    co_await neu->useNativeDocumentHandle([leere](FPDF_DOCUMENT d) { blaetterAnlegen(d, leere); });
    if (!f.anmerkungen.empty()) co_await anmerkungenInDokument(neu, f.anmerkungen, {});
    co_await antwortenInDokument(neu, f.antworten);
    co_await formularVorbereiten(neu, f.neueFelder, {}, {});
    blaetter = co_await neu->useNativeDocumentHandle([](FPDF_DOCUMENT d) { return dokumentBytes(d); });
    co_await neu->dispose();
  }
  const auto hinweise = std::make_shared<std::vector<std::string>>();
  const auto roh = std::make_shared<PdfRoh>(f.datei);
  co_await imHintergrund([auftrag, roh, hinweise, blaetter] {
    seitenFortschreiben(*roh, *auftrag, blaetter, *hinweise);
    return true;
  });
  co_await formularAusfuellen(roh, f.werte);
  Bytes fertig = co_await imHintergrund([auftrag, roh, hinweise] {
    dokumentFortschreiben(*roh, *auftrag, *hinweise);
    return dateiSchreiben(*roh, *auftrag);
  });
  for (const std::string& h : *hinweise)
    if (hinweis) hinweis(h);
  co_return fertig;
}

// The form has to be worked on when more than texts changed.
void PdfBearbeitung::felderPlanen(const SeitenListe& seiten, Fortschreibung& f) const {
  bool umbau = _signaturenEntfernen, geaendert = false, barcodes = false;
  for (const SeitenEintragPtr& e : seiten) {
    for (const FormFeldPtr& feld : e->felder) {
      umbau = umbau || feld->neu || feld->umgebaut ||
              (feld->geaendert() && (feld->istAuswahl() || feld->typ == FeldTyp::bild));
      geaendert = geaendert || feld->geaendert();
      barcodes = barcodes || feld->typ == FeldTyp::barcode;
    }
  }
  f.werte = fuellWerte(seiten);
  if (!umbau && !(barcodes && geaendert)) return;
  f.formular = formularAuftrag(seiten, _signaturenEntfernen);
  f.formular->bestand = true;
}

void PdfBearbeitung::anhaengePlanen(Fortschreibung& f) const {
  if (_staende.anhaenge == 0) return;
  const auto hat = [](const std::vector<AnhangPtr>& liste, const AnhangPtr& a) {
    return std::ranges::find(liste, a) != liste.end();
  };
  for (const AnhangPtr& a : _gelesen.anhaenge)
    if (!a->seite && !hat(_anhaenge, a)) f.entfernteAnhaenge.insert(a->stelle);
  for (const AnhangPtr& a : _anhaenge)
    if (!a->seite && !hat(_gelesen.anhaenge, a)) f.neueAnhaenge.push_back({a->name, a->beschreibung, a->daten});
  f.anhaengeNeu = !f.entfernteAnhaenge.empty() || !f.neueAnhaenge.empty();
  f.ganz = f.ganz || !f.entfernteAnhaenge.empty();
}

}  // namespace ostrel
