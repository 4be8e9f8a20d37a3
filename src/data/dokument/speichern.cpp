// A new PDF out of pages, for the viewer and for pages that are written anew (the document itself is saved by
// fortschreiben.cpp). PDFium puts the pages together, content passes change what is drawn on them, PDFium
// writes the annotations and fields, and raw passes complete what it cannot write.
#include <algorithm>

#include "data/dokument/innen.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/speichern_teile.h"
#include "data/modell/formular/formular_skripte.h"
#include "data/modell/seiten/seitenbeschriftung.h"
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/anmerkungen/pdf_ton.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/dokument/pdf_lesehilfe.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen.h"
#include "data/pdf_roh/dokument/pdf_messbereiche.h"
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/dokument/pdf_seitenbeschriftung.h"
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"
#include "data/pdf_roh/formular/pdf_skripte.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"
#include "data/pdfium/anmerkungen_schreiben.h"
#include "data/pdfium/formular_schreiben.h"
#include "data/pdfium/fremdes_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

// What the raw passes write, taken together before they start: they run in the background while the user goes on.
struct RohAuftrag {
  std::map<int, uint32_t> papier;
  std::map<std::string, Bytes> toene;
  std::optional<AcroFormAuftrag> formular;
  FormularSkripte skripte;
  bool mitDokument = false;
  bool fuerDatei = false;  // see SchreibOptionen
  SeitenHerkuenfte herkunft;
  PdfQuellen quellen;
  SeitenKennungen kennungen;
  bool mitLinkSeiten = false;
  std::set<int> ohneTags;
  std::vector<LesezeichenEintrag> lesezeichen;
  std::map<int, PdfRechteck> zuschnitt;
  std::map<int, SeitenGroesse> groesse;
  Messbereiche messbereiche;
  std::string tabReihenfolge;
  std::optional<Seitenuebergang> uebergang;
  std::vector<LabelBereich> beschriftungen;
  Metadaten metadaten;
  Lesehilfe lesehilfe;
  bool felderBeschriften = false;
  bool ohneAngaben = false, ohneAktionsSkripte = false;
  Ebenen ebenen;
  bool kuerzen = false;             // pages are gone: what they showed must not stay because others list it
  bool ohneSignaturbilder = false;  // the viewer shows none that are to go
};

namespace {

// Up to the form fields, which PDFium fills in afterwards.
void ersteDurchgaenge(PdfRoh& roh, const RohAuftrag& a, std::vector<std::string>& hinweise) {
  Durchgaenge d{roh, hinweise};
  toUnicodeReparieren(roh);
  if (!a.papier.empty()) d.lauf(trSpaeter("Papierfarbe"), [&] { papierUnterlegen(roh, a.papier); });
  d.lauf(trSpaeter("Kommentare"), [&] { annotationenIndirekt(roh); });
  d.lauf(trSpaeter("Symbole der Kommentare"), [&] { namenSchreiben(roh); });
  d.lauf(trSpaeter("Korrekturzeichen"), [&] { korrekturenSchreiben(roh); });
  if (!a.toene.empty()) d.lauf(trSpaeter("Tonaufnahmen"), [&] { tonAnnotationenSchreiben(roh, a.toene); });
  if (a.ohneSignaturbilder)
    for (const int seite : roh.seitenNummern()) annotationenEntfernen(roh, seite, signaturbilder(roh, seite));
  if (!a.formular) return;
  acroFormSchreiben(roh, *a.formular);
  if (a.formular->ohneSignaturen) signaturResteTilgen(roh);
}

// Without its XFA part, nothing but a notice is left of such a form.
bool nurAlsXfa(const PdfDatei& datei) {
  const PdfWert katalog = datei.katalog();
  return datei.wert(katalog, "/NeedsRendering").wahr() && datei.dict(katalog["/AcroForm"]).hat("/XFA");
}

void letzteDurchgaenge(PdfRoh& roh, const RohAuftrag& a, std::vector<std::string>& hinweise,
                       std::vector<int64_t>& linkSeiten) {
  Durchgaenge d{roh, hinweise};
  if (a.mitDokument) {
    if (!a.skripte.empty()) d.lauf(trSpaeter("Formularskripte"), [&] { formularSkripteSchreiben(roh, a.skripte); });
    d.lauf(trSpaeter("Beschreibungen der Anhänge"), [&] { anhangTexteSchreiben(roh); });
    d.lauf(trSpaeter("Lesezeichen"), [&] { lesezeichenSchreiben(roh, a.lesezeichen); });
    if (!a.fuerDatei) d.lauf(trSpaeter("Ziele von Links"), [&] { linkZieleSchreiben(roh); });
    d.lauf(trSpaeter("Antworten auf Kommentare"), [&] { antwortenVerknuepfen(roh); });
    d.lauf(trSpaeter("Linien"), [&] { linienSchreiben(roh); });
    d.lauf(trSpaeter("Linienstile"), [&] { stilSchreiben(roh); });
    d.lauf(trSpaeter("Mischmodi"), [&] { mischmodusSchreiben(roh); });
    for (std::string& text : ausQuellenUebernehmen(roh, a.herkunft, a.quellen, a.ohneTags, a.kennungen,
                                                   a.mitLinkSeiten ? &linkSeiten : nullptr))
      hinweise.push_back(std::move(text));
    if (std::ranges::any_of(a.quellen, [](const auto& quelle) { return quelle.second && nurAlsXfa(*quelle.second); }))
      hinweise.push_back(tr("Beim Speichern nicht übernommen: {0}", {tr("XFA-Formular")}));
  }
  seitenMasseSchreiben(roh, a.zuschnitt, a.groesse);
  if (a.mitDokument) {
    d.lauf(trSpaeter("Messbereiche"), [&] { messbereicheSchreiben(roh, a.messbereiche); });
    if (!a.tabReihenfolge.empty())
      d.lauf(trSpaeter("Tab-Reihenfolge"), [&] { tabReihenfolgeSchreiben(roh, a.tabReihenfolge); });
    if (a.uebergang) d.lauf(trSpaeter("Seitenübergang"), [&] { seitenuebergangSchreiben(roh, *a.uebergang); });
    if (!a.beschriftungen.empty())
      d.lauf(trSpaeter("Seitenbeschriftungen"),
             [&] { seitenbeschriftungenSchreiben(roh, pageLabelsDict(a.beschriftungen)); });
    d.lauf(trSpaeter("Dokumenteigenschaften"), [&] { metadatenSchreiben(roh, a.metadaten); });
    d.lauf(trSpaeter("Lesehilfe"), [&] { lesehilfeSchreiben(roh, a.lesehilfe, a.felderBeschriften); });
  }
  if (!a.ebenen.empty()) {
    std::vector<std::string> namen;
    for (const Ebene& e : a.ebenen) namen.push_back(e.name);
    d.lauf(trSpaeter("Ebenen der Kommentare"), [&] { ebenenZuordnen(roh, namen); });
    d.lauf(trSpaeter("Ebenen"), [&] { ebenenSchreiben(roh, a.ebenen, a.herkunft, a.quellen); });
  }
  if (a.mitDokument) spurenTilgen(d, a.ohneAngaben, a.metadaten.empty(), a.ohneAktionsSkripte);
}

void ergebnisMelden(const InhaltErgebnis& e, const SchreibOptionen& o) {
  if (o.grau) o.grau(e.farben);
  if (o.schriftErgebnis) o.schriftErgebnis(e.schriften);
  if (o.optimiert) o.optimiert(e.optimiert);
  if (o.alsBild) o.alsBild(e.alsBild);
  for (const std::string& hinweis : e.hinweise)
    if (o.hinweis) o.hinweis(hinweis);
}

Messbereiche messbereicheNach(const SeitenListe& seiten, const SchreibOptionen& o) {
  Messbereiche aus = jeSeite(seiten, &SeitenDaten::messbereiche);
  for (auto& [i, bereiche] : aus) {
    for (Messbereich& b : bereiche) {
      if (const auto z = o.zuschnitt.find(i); z != o.zuschnitt.end())
        b = b.verschoben(-z->second.links, -z->second.unten);
      else if (const auto g = o.groesse.find(i); g != o.groesse.end())
        b = b.transformiert(g->second.faktor, g->second.dx, g->second.dy);
    }
  }
  return aus;
}

std::vector<LesezeichenEintrag> lesezeichenFuer(const std::vector<Lesezeichen>& liste, const SeitenListe& seiten) {
  const SeitenOrte orte(seiten);
  std::vector<LesezeichenEintrag> aus;
  Aufruecken tiefen;
  for (const Lesezeichen& l : liste) {
    const std::optional<int> ort = orte.ort(l);
    const int tiefe = tiefen.bleibt(l.tiefe);
    if (l.hatSeite() && !ort) {
      tiefen.geht(l.tiefe);
      continue;
    }
    aus.push_back({l.titel, tiefe, ort.value_or(-1), orte.oben(l), l.farbe, l.fett, l.kursiv, l.offen, l.aktion});
  }
  return aus;
}

}  // namespace

Aufgabe<Bytes> PdfBearbeitung::fuerAnzeige(SeitenStand seiten) {
  return _i->schreiben(std::move(seiten), {.mitAnmerkungen = false});
}

Aufgabe<Bytes> PdfBearbeitung::speichern(bool mitAnmerkungen, bool mitSchutz,
                                         std::function<void(std::string)> hinweis) {
  if (mitAnmerkungen) return _i->sichern(_i->eintraege, {.mitSchutz = mitSchutz, .hinweis = std::move(hinweis)});
  return _i->schreiben(_i->eintraege, {.mitAnmerkungen = false, .hinweis = std::move(hinweis)});
}

Aufgabe<Bytes> PdfBearbeitung::Innen::sichern(SeitenStand stand, Sicherung s) {
  if (fortschreibbar()) return fortschreiben(std::move(stand), std::move(s));
  // Only the engine can read the file, as when it is encrypted in a way of its own: the pages go into a new one.
  return schreiben(std::move(stand),
                   {.mitAnhaengen = !s.auszug, .schrift = std::move(s.schrift), .hinweis = std::move(s.hinweis)},
                   s.mitSchutz);
}

void PdfBearbeitung::Innen::ebenenErgaenzen(const SeitenListe& seiten) {
  for (const SeitenEintragPtr& e : seiten)
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (!a->ebene.empty() && std::ranges::find(ebenen, a->ebene, &Ebene::name) == ebenen.end())
        ebenen.push_back({a->ebene});
}

AnmerkungPtr PdfBearbeitung::Innen::gestempelt(const AnmerkungPtr& a, Zeitpunkt zeit) {
  const Stempel& s = stempel.try_emplace(a, Stempel{a->erstellt ? a->erstellt : zeit, zeit}).first->second;
  return a->kopie([&](AnmerkungsDaten& d) {
    d.erstellt = s.erstellt;
    d.geaendert = s.geaendert;
  });
}

std::shared_ptr<const PdfSchutz> PdfBearbeitung::Innen::neuerSchutz() const {
  if (!schutz || dateiSchutz) return schutz ? dateiSchutz : nullptr;
  return PdfSchutz::neu(schutz->eigner, schutz->oeffnen, schutz->rechte);
}

RohAuftrag PdfBearbeitung::Innen::rohAuftrag(const SeitenListe& seiten, const SchreibOptionen& o, bool formular) const {
  RohAuftrag roh;
  std::map<std::shared_ptr<PdfDocument>, int> nummern;
  std::map<std::shared_ptr<PdfDocument>, std::set<int>> benutzte;
  Beschriftungen beschriftungen;
  for (int i = 0; i < int(seiten.size()); ++i) {
    const PdfPage& seite = *seiten[size_t(i)]->seite;
    beschriftungen.push_back(seiten[size_t(i)]->beschriftung);
    benutzte[seite.document()].insert(seite.pageNumber());
    const auto daten = quellDaten.find(seite.document());
    if (daten == quellDaten.end() || !daten->second.datei) {
      roh.herkunft.push_back(std::nullopt);
      continue;
    }
    const auto [nummer, neu] = nummern.try_emplace(daten->first, int(nummern.size()));
    if (neu) {
      roh.quellen[nummer->second] = daten->second.datei;
      roh.kennungen[nummer->second] = daten->second.kennungen;
    }
    roh.herkunft.push_back(SeitenHerkunft{nummer->second, seite.pageNumber()});
    if (daten->second.geschwaerzt || o.schwaerzung.contains(i)) roh.ohneTags.insert(i);
  }
  if (formular) {
    roh.formular = formularAuftrag(seiten, signaturenEntfernen);
    roh.formular->seiten = roh.herkunft;
    roh.formular->quellen = roh.quellen;
  }
  roh.skripte = {skripte, b.rechenfolge()};
  roh.mitDokument = o.mitAnmerkungen;
  roh.ohneSignaturbilder = !o.mitAnmerkungen && signaturenEntfernen;
  roh.fuerDatei = o.fuerDatei;
  roh.ohneTags.insert(o.ohneTags.begin(), o.ohneTags.end());
  roh.kuerzen = o.mitAnmerkungen && (!o.schwaerzung.empty() || std::ranges::any_of(benutzte, [](const auto& b) {
                  return b.first && b.second.size() < b.first->pages().size();
                }));
  roh.mitLinkSeiten = o.linkSeiten != nullptr;
  roh.zuschnitt = o.zuschnitt;
  roh.groesse = o.groesse;
  roh.messbereiche = messbereicheNach(seiten, o);
  roh.tabReihenfolge = tabReihenfolge.value_or("");
  roh.uebergang = seitenuebergang;
  roh.beschriftungen = bereicheAus(beschriftungen);
  roh.metadaten = b.metadaten;
  roh.lesehilfe = lesehilfe;
  roh.felderBeschriften = felderBeschriften;
  roh.ohneAngaben = ohneAngaben;
  roh.ohneAktionsSkripte = ohneAktionsSkripte;
  roh.ebenen = ebenen;
  if (o.einfaerben && (o.einfaerben->hintergrund & 0xFFFFFF) != 0xFFFFFF)
    for (int i = 0; i < int(seiten.size()); ++i) roh.papier[i] = o.einfaerben->hintergrund & 0xFFFFFF;
  return roh;
}

// PDFium loads the pages that it writes on: none that harms it.
static Aufgabe<> seitenPruefen(const SeitenListe& seiten, std::function<bool(int)> geladen) {
  std::map<int, Signal<bool>> antworten;  // several processes look at them
  for (int i = 0; i < int(seiten.size()); ++i)
    if (geladen(i))
      starten([](PdfPagePtr seite, Signal<bool> gut) -> Aufgabe<> { gut.setzen(co_await seite->harmlos()); }(
                                                         seiten[size_t(i)]->seite, antworten[i]));
  for (const auto& [i, gut] : antworten)
    if (!co_await gut)
      throw FormatFehler(tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)}));
}

Aufgabe<Bytes> PdfBearbeitung::Innen::schreiben(SeitenStand stand, SchreibOptionen o, bool mitSchutz) {
  const SeitenListe& seiten = *stand;
  festgehalten.push_back(stand);
  std::erase_if(stempel, [](const auto& s) { return s.first.expired(); });
  ebenenErgaenzen(seiten);

  // Everything that the document may change while this runs is taken now.
  const Zeitpunkt zeit = jetzt();
  std::map<std::string, Bytes> toene;
  std::map<int, std::vector<AnmerkungPtr>> anmerkungen;
  std::map<int, std::vector<FremdeAnmerkungPtr>> fremde;
  SeitenFelder entfernt, verschoben;
  std::map<int, std::vector<std::pair<std::string, FormFeldPtr>>> neue;
  bool formular = o.mitAnmerkungen && signaturenEntfernen;
  for (int i = 0; i < int(seiten.size()); ++i) {
    const SeitenEintrag& e = *seiten[size_t(i)];
    if (std::ranges::any_of(e.fremde, [](const auto& f) { return f->zuSchreiben(); })) fremde[i] = e.fremde;
    if (!o.mitAnmerkungen) continue;
    for (const AnmerkungPtr& a : e.anmerkungen) {
      if (a->art == AnmerkungsArt::schwaerzung) continue;
      std::vector<AnmerkungPtr>& liste = anmerkungen[i];
      if (a->art == AnmerkungsArt::ton && a->datei)
        toene["t" + std::to_string(i) + "x" + std::to_string(liste.size())] = *a->datei;
      liste.push_back(gestempelt(a, zeit));
    }
    formular = formular || !e.felder.empty() || !e.entfernteFelder.empty();
    if (!e.entfernteFelder.empty()) entfernt[i] = e.entfernteFelder;
    for (size_t j = 0; j < e.felder.size(); ++j) {
      if (e.felder[j]->neu)
        neue[i].emplace_back(feldMarke(i, j), e.felder[j]);
      else if (e.felder[j]->bewegt())
        verschoben[i].push_back(e.felder[j]);
    }
  }
  std::vector<AnhangPtr> dateien;
  if (o.mitAnhaengen)
    std::ranges::copy_if(anhaenge, std::back_inserter(dateien), [](const auto& a) { return !a->seite; });
  const std::shared_ptr<const PdfSchutz> verschluesselung = mitSchutz ? neuerSchutz() : nullptr;
  const InhaltAuftrag inhalt = inhaltAuftrag(seiten, o.dokument ? *o.dokument : seiten, o, b.name);
  RohAuftrag roh = rohAuftrag(seiten, o, formular);
  roh.toene = std::move(toene);
  if (o.mitAnmerkungen && !o.fuerDatei) roh.lesezeichen = lesezeichenFuer(co_await b.lesezeichen(), seiten);

  if (!inhalt.leer() || formular || !anmerkungen.empty() || !fremde.empty())
    co_await seitenPruefen(
        *stand, [&](int i) { return !inhalt.leer() || formular || anmerkungen.contains(i) || fremde.contains(i); });

  // PDFium puts the pages together.
  std::shared_ptr<PdfDocument> neu = co_await PdfDocument::createNew();
  std::vector<PdfPagePtr> blaetter;
  for (const SeitenEintragPtr& e : seiten) blaetter.push_back(e->seite);
  neu->setPages(std::move(blaetter));
  if (!inhalt.leer()) {
    Bytes pdf = co_await neu->encodePdf();
    co_await neu->dispose();
    if (formular)
      pdf = co_await imHintergrund([pdf = std::exchange(pdf, {})] {
        PdfRoh d(pdf);
        elternMerken(d);
        return d.nachtragen();
      });
    InhaltErgebnis ergebnis = co_await seitenInhaltSchreiben(std::move(pdf), inhalt);
    ergebnisMelden(ergebnis, o);
    neu = co_await PdfDocument::openOwn(std::move(ergebnis.pdf));
  } else if (!dateien.empty() || !fremde.empty() || !anmerkungen.empty() || formular) {
    co_await neu->assemble();
  }
  if (!dateien.empty()) co_await anhaengeInDokument(neu, std::move(dateien));
  if (!fremde.empty()) co_await fremdeInDokument(neu, std::move(fremde), o.mitAnmerkungen);
  if (!anmerkungen.empty()) co_await anmerkungenInDokument(neu, std::move(anmerkungen), o.schrift);
  if (formular) co_await formularVorbereiten(neu, std::move(neue), std::move(entfernt), std::move(verschoben));
  Bytes pdf = co_await neu->encodePdf();
  Aufgabe<> geschlossen = neu->dispose();  // meanwhile the passes begin
  neu.reset();

  // The raw passes complete it.
  auto auftrag = std::make_shared<const RohAuftrag>(std::move(roh));
  auto hinweise = std::make_shared<std::vector<std::string>>();
  auto linkSeiten = std::make_shared<std::vector<int64_t>>();
  auto datei = co_await imHintergrund([pdf = std::exchange(pdf, {}), auftrag, hinweise] {
    auto d = std::make_shared<PdfRoh>(pdf);
    ersteDurchgaenge(*d, *auftrag, *hinweise);
    return d;
  });
  if (const FeldWerte werte = formular ? fuellWerte(seiten) : FeldWerte(); !werte.empty()) {
    Bytes zwischen = co_await imHintergrund([d = std::exchange(datei, {})] { return d->nachtragen(); });
    zwischen = co_await formularAusfuellen(std::move(zwischen), werte);
    datei =
        co_await imHintergrund([zwischen = std::exchange(zwischen, {})] { return std::make_shared<PdfRoh>(zwischen); });
  }
  // An update would keep in the file what was redacted or signed.
  const bool ganz = verschluesselung || !o.schwaerzung.empty() || (formular && signaturenEntfernen) ||
                    (auftrag->mitDokument && (auftrag->ohneAngaben || auftrag->ohneAktionsSkripte));
  Bytes fertig = co_await imHintergrund([=, d = std::exchange(datei, {})] {
    letzteDurchgaenge(*d, *auftrag, *hinweise, *linkSeiten);
    const bool gekuerzt = auftrag->kuerzen && ressourcenKuerzen(*d);
    return ganz || gekuerzt ? d->schreiben({.schutz = verschluesselung}) : d->nachtragen();
  });
  if (!o.schwaerzung.empty()) {
    std::map<int, std::vector<PdfRechteck>> flaechen = o.schwaerzung;
    for (const auto& [i, box] : o.zuschnitt)
      if (const auto hier = flaechen.find(i); hier != flaechen.end())
        for (PdfRechteck& r : hier->second) r = r.verschoben(-box.links, -box.unten);
    co_await schwaerzungPruefen(fertig, std::move(flaechen), o.schwaerzStil.value_or(SchwaerzStil()), inhalt.nummern);
  }
  co_await geschlossen;
  if (o.linkSeiten) o.linkSeiten(std::move(*linkSeiten));
  for (const std::string& h : *hinweise)
    if (o.hinweis) o.hinweis(h);
  co_return fertig;
}

}  // namespace ostrel
