// Saves other than the normal one: flattened, single pages, PDF/A, annotations alone.
#include <algorithm>

#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/feldcodes.h"
#include "data/dokument/laden.h"
#include "data/dokument/nur_sichtbares.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/stumme_kommentare.h"
#include "data/dokument/verborgene_feldtexte.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/formular/feld_anordnung.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdfa.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/gezeigtes.h"
#include "data/seiteninhalt/farben/druckfarben.h"
#include "data/seiteninhalt/seiten/flach.h"
#include "engine/pdfium.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

// Extracts the chosen pages as a PDF. What they lose by leaving the rest behind is settled first,
// on a list made for the extract, and told through hinweis if that is set; the inner auszug then
// saves the list. An empty choice is an error.
Aufgabe<Bytes> PdfBearbeitung::extrahieren(SeitenWahl seiten, bool mitSchutz,
                                           std::function<void(std::string)> hinweis) {
  if (seiten.empty()) throw ZustandFehler(tr("Keine Seiten zum Extrahieren gewählt"));
  SeitenListe liste;
  for (const int i : seiten) liste.push_back(eintraege().at(size_t(i)));
  const std::vector<FormFeldPtr> felder = felderVon(liste);
  std::set<std::string> fehlen = _i->feldnamen();
  for (const FormFeldPtr& f : felder)  // of deleted pages, too
    if (f->berechnung) fehlen.insert(f->berechnung->felder.begin(), f->berechnung->felder.end());
  // A parent's name counts as present when a child is: with a field netto.1 on these pages, netto
  // is struck from the missing ones. The dot keeps nettopreis from passing for a child of netto.
  for (const FormFeldPtr& f : felder)
    std::erase_if(fehlen, [&](const std::string& n) { return n == f->name || f->name.starts_with(n + "."); });
  const std::set<std::string> summen = summenFestschreiben(liste, fehlen);
  codesFestschreiben(liste, eintraege());
  if (hinweis && !summen.empty())
    hinweis(tr("Dort fehlen Felder, deshalb rechnet nicht mehr: {0}",
               {verbunden(std::vector(summen.begin(), summen.end()), ", ")}));
  if (const std::string vorgaben = vorgabenHinweis(liste); hinweis && !vorgaben.empty()) hinweis(vorgaben);
  if (hinweis && !anhaenge().empty() && _i->bringtERechnung(quellen().front()))
    hinweis(tr("Die E-Rechnung ist nicht dabei. Buchhaltungsprogramme brauchen die ursprüngliche Datei."));
  co_return co_await _i->auszug(std::move(liste), mitSchutz, std::move(hinweis));
}

// Takes the pages in the order given, and twice what is listed twice. Unlike extrahieren it
// freezes no sums and gives no hints. An index outside the document throws from at.
Aufgabe<Bytes> PdfBearbeitung::auszug(std::vector<int> folge, bool mitSchutz) {
  SeitenListe liste;
  for (const int i : folge) liste.push_back(eintraege().at(size_t(i)));
  co_return co_await _i->auszug(std::move(liste), mitSchutz);
}

namespace {

// A choice may go over several pages. Those without its chosen button must not go on telling the answer.
void fremdeAntwortenStreichen(SeitenListe& seiten) {
  // Two passes, because the chosen button may come later than the others. If a group on pages 1
  // and 2 is answered on page 2, an extract of page 1 finds no button that is on and sets the
  // group to Off; with both pages it stays as it is.
  std::set<std::string> beantwortet;
  FeldWerte offene;
  const std::vector<FormFeldPtr> felder = felderVon(seiten);
  for (const FormFeldPtr& f : felder)
    if (f->an()) beantwortet.insert(f->name);
  for (const FormFeldPtr& f : felder)
    if (f->typ == FeldTyp::optionsfeld && f->wert != "Off" && !beantwortet.contains(f->name))
      offene.setzen(f->name, "Off");
  for (SeitenEintragPtr& e : seiten) e = mitWerten(e, offene, true);
}

}  // namespace

Aufgabe<Bytes> PdfBearbeitung::Innen::auszug(SeitenListe liste, bool mitSchutz,
                                             std::function<void(std::string)> hinweis) {
  fremdeAntwortenStreichen(liste);
  // A copy for the call below to work on, so that the document's own record stays as it is.
  FehlendeSeiten fehlende = fehlendeSeiten;
  linksNachziehen(liste, *eintraege, fehlende);
  co_return co_await sichern(std::make_shared<const SeitenListe>(std::move(liste)),
                             {.mitSchutz = mitSchutz,
                              .auszug = true,
                              .gezaehlt = eintraege,
                              .hinweis = std::move(hinweis)});
}

namespace {

// With chosen pages the result is numbered anew from 0, in the order of the choice. Entries that
// lose nothing stay the same pointers; the others are replaced in this list, and the document
// keeps its own.
SeitenListe sichtbare(const SeitenListe& seiten, const Sichtwahl& wahl) {
  SeitenListe aus;
  if (wahl.seiten) {
    for (const int i : *wahl.seiten) aus.push_back(seiten.at(size_t(i)));
    codesFestschreiben(aus, seiten);
  } else {
    aus = seiten;
  }
  if (!wahl.zeigt && !wahl.ohneKommentare) return aus;
  for (SeitenEintragPtr& e : aus) {
    // After the early return above, zeigt is set whenever ohneKommentare is not, so this call does
    // not meet an empty filter.
    const auto weg = [&](const AnmerkungPtr& a) { return wahl.ohneKommentare || !wahl.zeigt(*a); };
    // The filter zeigt does not reach foreign annotations; they go only with ohneKommentare. Even
    // then they stay in the list, marked as removed.
    const bool fremde = wahl.ohneKommentare && !e->fremde.empty();
    if (!fremde && std::ranges::none_of(e->anmerkungen, weg)) continue;
    e = e->mit([&](SeitenDaten& d) {
      std::erase_if(d.anmerkungen, weg);
      for (FremdeAnmerkungPtr& f : d.fremde)
        if (fremde) f = f->kopie({.entfernt = true});
    });
  }
  return aus;
}

// Tells whether an annotation has words that cannot be read on the page. Answers count for every
// kind, its own text only for kinds not listed below: a note with text says more, a stamp does so
// only with an answer.
bool sagtMehr(const Anmerkung& a) {
  using enum AnmerkungsArt;
  constexpr AnmerkungsArt aufDerSeite[] = {text,   textkasten, legende,   stempel,     messung, flaeche,      umfang,
                                           winkel, zaehlen,    polylinie, schwaerzung, link,    unterschrift, bild};
  return !a.antworten.empty() || (!a.text.empty() && std::ranges::find(aufDerSeite, a.art) == std::end(aufDerSeite));
}
// What is marked as removed says nothing more, so foreign comments that sichtbare left out are not
// counted.
bool sagtMehr(const FremdeAnmerkung& f) {
  const bool aufDerSeite = f.typ == FPDF_ANNOT_FREETEXT || f.typ == FPDF_ANNOT_STAMP || f.typ == FPDF_ANNOT_LINK ||
                           f.typ == FPDF_ANNOT_WATERMARK;
  return !f.entfernt && (!f.alleAntworten().empty() || (!f.text.empty() && !aufDerSeite));
}

}  // namespace

int stummeZahl(const PdfBearbeitung& b, const Sichtwahl& wahl, const std::optional<std::set<int>>& seiten) {
  const SeitenListe liste = sichtbare(b.eintraege(), wahl);
  int anzahl = 0;
  for (size_t i = 0; i < liste.size(); ++i) {
    // These are positions in the filtered list: if entries 4 and 7 were chosen, position 1 is
    // entry 7.
    if (seiten && !seiten->contains(int(i))) continue;
    for (const AnmerkungPtr& a : liste[i]->anmerkungen) anzahl += b.ebeneSichtbar(a->ebene) && sagtMehr(*a);
    for (const FremdeAnmerkungPtr& f : liste[i]->fremde) anzahl += sagtMehr(*f);
  }
  return anzahl;
}

std::string stummeKommentare(const PdfBearbeitung& b, const Sichtwahl& wahl,
                             const std::optional<std::set<int>>& seiten) {
  const int anzahl = stummeZahl(b, wahl, seiten);
  if (anzahl == 0) return {};
  return tr(
      "Von {0} Kommentar(en) ist dort nur das Zeichen zu sehen, nicht der Text. \"Übersicht\" in der "
      "Kommentarliste schreibt die Texte auf.",
      {std::to_string(anzahl)});
}

// Opens the file as a document of its own and clears hidden content alone; attachments, metadata
// and scripts are left. If nothing was found and nothing is unsaved, the bytes come back as they
// were given.
Aufgabe<Bytes> nurSichtbares(Bytes pdf) {
  const std::shared_ptr<PdfBearbeitung> b = co_await PdfBearbeitung::oeffnen(pdf, "");
  const BereinigungErgebnis weg =
      co_await b->bereinigen({.anhaenge = false, .metadaten = false, .skripte = false, .verborgenes = true});
  if (weg.verborgenes || b->ungespeichert()) pdf = co_await b->speichern();  // pages may still hide something else
  co_await b->dispose();
  co_return pdf;
}

Aufgabe<Bytes> PdfBearbeitung::gezeigt(Sichtwahl wahl) {
  const auto liste = std::make_shared<const SeitenListe>(sichtbare(eintraege(), wahl));
  co_return co_await nurGezeigtes(
      co_await _i->sichern(liste, {.mitSchutz = false, .auszug = wahl.seiten.has_value(), .gezaehlt = stand()}));
}

// Saves without protection, flattens, and adds the protection at the end, because the steps
// between read and rewrite the file. Fields are dropped from a list made for this save, so the
// open document keeps them.
Aufgabe<Bytes> PdfBearbeitung::speichernAbgeflacht(FlachOptionen o, Sichtwahl wahl) {
  SeitenListe liste = sichtbare(eintraege(), wahl);
  for (int i = 0; i < seitenzahl() && o.formularfelder == FlachUmgang::entfernen; ++i) {
    if (o.seiten && !o.seiten->contains(i)) continue;
    liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) {
      // Fields from the file are noted for removal before the list is cleared; new ones are not in
      // the file and just drop out.
      std::ranges::copy_if(d.felder, std::back_inserter(d.entfernteFelder), [](const auto& f) { return !f->neu; });
      d.felder.clear();
    });
  }
  Bytes pdf = co_await _i->sichern(std::make_shared<const SeitenListe>(std::move(liste)), {.mitSchutz = false});
  const auto dateien = [](const Bytes& in) { return enthalteneDateinamen(PdfDatei(in)); };
  std::set<std::string> fehlende;  // those behind paper clips, of which only the clips are left
  // File names before and after flattening are compared: with a.csv and b.xml before and b.xml
  // after, a.csv is reported. Without hinweis the set stays empty, which also keeps the call below
  // from an unset function.
  if (o.hinweis) fehlende = co_await imHintergrund([=] { return dateien(pdf); });
  pdf = (co_await flachUndPruefen(std::move(pdf), o)).daten;
  if (!fehlende.empty())
    for (const std::string& da : co_await imHintergrund([=] { return dateien(pdf); })) fehlende.erase(da);
  if (!fehlende.empty())
    o.hinweis(tr("Beim Speichern nicht übernommen: {0}", {verbunden({fehlende.begin(), fehlende.end()}, ", ")}));
  if (const auto schutz = o.mitSchutz && _i->schutz ? _i->neuerSchutz() : nullptr)
    pdf = co_await imHintergrund([pdf = std::exchange(pdf, {}), schutz] { return PdfRoh(pdf).schreiben({schutz}); });
  co_return pdf;
}

Aufgabe<PdfAErgebnis> PdfBearbeitung::speichernAlsPdfA(Sichtwahl wahl) {
  PdfAErgebnis aus;
  const std::optional<Bytes> schrift = einbettbareSchrift();
  if (!schrift)
    aus.hinweise.push_back(
        tr("Keine Systemschrift zum Einbetten gefunden, eigene Texte nutzen Helvetica (nicht eingebettet)."));
  if (std::string stumme = stummeKommentare(*this, wahl, {}); !stumme.empty())
    aus.hinweise.push_back(std::move(stumme));
  if (const auto& datei = _i->quellen.empty() ? nullptr : _i->quellDaten.at(_i->quellen.front()).datei;
      datei && !_i->signaturenEntfernen)
    if (const std::vector<std::string> namen = signaturNamen(*datei); !namen.empty())
      aus.hinweise.push_back(
          tr("Diese Kopie ist nicht mehr digital signiert von: {0}. Für ein signiertes PDF/A erst "
             "umwandeln, dann signieren.",
             {verbunden(namen, ", ")}));
  const Metadaten angaben = metadaten;
  const auto liste = std::make_shared<const SeitenListe>(sichtbare(eintraege(), wahl));
  std::set<std::string> dateien;  // those of pages and comments, too
  for (const AnhangPtr& a : _i->anhaenge)
    if (!a->seite) dateien.insert(a->name);
  FlachErgebnis flach;
  std::vector<std::string> fehlendes;
  // Own texts stay in their fonts where the system can lend them, and are all set in one that it has where it cannot.
  for (const std::optional<Bytes>& eine : {std::optional<Bytes>(), schrift}) {
    // The first round passes no font, the second the system font found above, if there is one.
    // Each saves and flattens from the start; file names found twice fall together in the set.
    Bytes pdf = co_await _i->sichern(liste, {.mitSchutz = false, .auszug = true, .schrift = eine});
    dateien.merge(co_await imHintergrund([pdf] { return enthalteneDateinamen(PdfDatei(pdf)); }));
    // Hints of a round that was given up must not be reported along with those of the next.
    fehlendes.clear();
    flach = co_await flachUndPruefen(std::move(pdf),
                                     {.hinweis = [&](std::string h) { fehlendes.push_back(std::move(h)); }});
    // Fonts that are still missing get one more try here; only if some remain does the next round
    // start.
    if (!flach.nichtEingebettet.empty()) flach = co_await schriftenMitgeben(std::move(flach.daten));
    if (flach.nichtEingebettet.empty()) break;
  }
  if (!flach.nichtEingebettet.empty())  // it must not say that it is what it is not
    throw ZustandFehler(
        tr("Nicht eingebettete Schriften im Original: {0}. Für volle PDF/A-Konformität das Original mit "
           "eingebetteten Schriften erzeugen.",
           {verbunden({flach.nichtEingebettet.begin(), flach.nichtEingebettet.end()}, ", ")}));
  std::ranges::move(fehlendes, std::back_inserter(aus.hinweise));
  if (!dateien.empty())
    aus.hinweise.push_back(tr("PDF/A-2b erlaubt keine beliebigen Anhänge. In dieser Datei fehlen: {0}",
                              {verbunden({dateien.begin(), dateien.end()}, ", ")}));
  flach.daten = co_await druckfarbenFestlegen(std::move(flach.daten));
  aus.pdf = co_await imHintergrund([daten = flach.daten, angaben] {
    PdfRoh roh(daten);
    return alsPdfA(roh, angaben);
  });
  co_return aus;
}

// Puts the annotations on an empty sheet of the given size and flattens it, which gives the
// overlay for one page. Copies of them are set to printable first, so that those not meant for
// print are on the sheet, too.
Aufgabe<Bytes> PdfBearbeitung::Innen::blattMitAnmerkungen(Seitenmasse blatt, std::vector<AnmerkungPtr> anmerkungen) {
  const auto neu = co_await oeffnen(co_await leeresPdf(blatt.breite, blatt.hoehe), tr("Anmerkungen"));
  for (AnmerkungPtr& a : anmerkungen) a = a->kopie([](auto& k) { k.druckbar = true; });
  neu->anmerkungenAendern(0, std::move(anmerkungen));
  Bytes pdf = co_await neu->_i->sichern(neu->stand(), {.mitSchutz = false});
  co_await neu->dispose();
  co_return (co_await flachUndPruefen(std::move(pdf))).daten;
}

// Burns the chosen annotations into their pages and returns how many. Pages out of range, marks
// for redaction and annotations that are not on the page are passed over; those in the way of form
// fields are locked instead and not counted.
Aufgabe<int> PdfBearbeitung::anmerkungenAbflachen(std::map<int, std::vector<AnmerkungPtr>> auswahl) {
  const SeitenStand vorher = _i->festhalten();
  int anzahl = 0;
  co_await schritt([&]() -> Aufgabe<> {
    for (auto& [seite, gewaehlt] : auswahl) {
      if (seite < 0 || seite >= int(vorher->size())) continue;
      const SeitenEintragPtr& e = (*vorher)[size_t(seite)];
      std::erase_if(gewaehlt, [&](const AnmerkungPtr& a) {
        return a->art == AnmerkungsArt::schwaerzung || std::ranges::find(e->anmerkungen, a) == e->anmerkungen.end();
      });
      std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>> gesperrte;
      std::erase_if(gewaehlt, [&](const AnmerkungPtr& a) {
        // Page content lies below form fields, so what is on a field would vanish behind it once
        // burned in. It stays an annotation and is locked; this test collects it and takes it out
        // of the choice in one go.
        if (!verdeckt(e->felder, lageVon(*a))) return false;
        gesperrte.emplace_back(a, a->kopie([](auto& k) { k.gesperrt = true; }));
        return true;
      });
      if (!gesperrte.empty()) anmerkungenErsetzen(seite, gesperrte);
      if (gewaehlt.empty()) continue;
      anzahl += int(gewaehlt.size());
      Bytes pdf = co_await _i->blattMitAnmerkungen(ungedrehteGroesse(*e->seite), gewaehlt);
      // Works on the entry as it is by then, since the snapshot e still has the unlocked
      // originals. The pointers in gewaehlt tell which annotations go, so the sheet above is drawn
      // from a copy of that list.
      const auto ohne = [&gewaehlt](const SeitenEintragPtr& jetzt, int) {
        return SeitenListe{jetzt->mit([&](SeitenDaten& d) {
          std::erase_if(d.anmerkungen, [&](const auto& a) { return std::ranges::find(gewaehlt, a) != gewaehlt.end(); });
        })};
      };
      co_await _i->neuBauen(
          {e}, {.ueberlagerung = Ueberlagerung{.pdf = std::move(pdf), .seiten = {{0, 0}}, .aufrecht = false}},
          {.teile = ohne});
    }
  });
  co_return anzahl;
}

}  // namespace ostrel
