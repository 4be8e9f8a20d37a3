// Saves other than the normal one (flattened, extracted, PDF/A), and the step that writes pages anew with changed
// content and puts them in place of the old ones.
#include <algorithm>

#include "data/dokument/laden.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/pdf_roh/pdfa.h"
#include "data/pdfium/flach.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Keyed by page in the document; the pages are written in the order of `seiten`.
template <class T>
std::map<int, T> umgezaehlt(const std::map<int, T>& nachSeite, const std::vector<int>& seiten) {
  std::map<int, T> aus;
  for (size_t i = 0; i < seiten.size(); ++i)
    if (const auto ort = nachSeite.find(seiten[i]); ort != nachSeite.end()) aus.emplace(int(i), ort->second);
  return aus;
}

bool beruehrt(const AnmerkungPtr& a, const std::vector<PdfRechteck>& flaechen) {
  const PdfRechteck umriss = a->umriss();
  return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return f.schneidet(umriss); });
}

AnmerkungPtr mitgegangen(const AnmerkungPtr& a, const SchreibOptionen& o, int seite) {
  if (const auto g = o.groesse.find(seite); g != o.groesse.end())
    return a->transformiert(g->second.faktor, g->second.dx, g->second.dy);
  if (const auto z = o.zuschnitt.find(seite); z != o.zuschnitt.end())
    return a->verschoben(-z->second.links, -z->second.unten);
  return a;
}

bool gleicheSeite(const PdfPage& a, const PdfPage& b) {
  return a.document() == b.document() && a.pageNumber() == b.pageNumber();
}

// A list that was edited while its page was written anew: what is there now wins, new entries included.
template <class T>
void nachziehen(std::vector<T>& geladen, const std::vector<T>& alt, const std::vector<T>& heute) {
  if (heute.size() > alt.size() && std::equal(alt.begin(), alt.end(), heute.begin()))
    geladen.insert(geladen.end(), heute.begin() + long(alt.size()), heute.end());
  else if (!(alt == heute))
    geladen = heute;
}

}  // namespace

void PdfBearbeitung::seitenEinsetzen(const SeitenListe& alte, const SeitenListe& neue) {
  SeitenListe liste = eintraege();
  std::vector<SeitenTausch> getauscht;
  for (size_t i = 0; i < alte.size(); ++i) {
    const SeitenEintragPtr& alt = alte[i];
    auto ort = std::ranges::find(liste, alt);
    if (ort == liste.end())
      ort = std::ranges::find_if(liste, [&](const auto& e) { return gleicheSeite(*e->seite, *alt->seite); });
    if (ort == liste.end()) continue;  // deleted meanwhile
    const SeitenEintragPtr heute = *ort;
    *ort = heute == alt ? neue[i] : neue[i]->mit([&](SeitenDaten& d) {
      nachziehen(d.anmerkungen, alt->anmerkungen, heute->anmerkungen);
      nachziehen(d.fremde, alt->fremde, heute->fremde);
      nachziehen(d.felder, alt->felder, heute->felder);
      nachziehen(d.entfernteFelder, alt->entfernteFelder, heute->entfernteFelder);
      nachziehen(d.texte, alt->texte, heute->texte);
      nachziehen(d.zusaetze, alt->zusaetze, heute->zusaetze);
      nachziehen(d.seitenTexte, alt->seitenTexte, heute->seitenTexte);
      d.beschriftung = heute->beschriftung;
      const int gedreht = (int(heute->seite->rotation()) - int(alt->seite->rotation()) + 4) % 4;
      if (gedreht) d.seite = d.seite->rotatedBy(PdfPageRotation(gedreht));
    });
    getauscht.push_back({alt->seite, (*ort)->seite});
  }
  if (getauscht.empty()) return;
  zeichenErsetzen(getauscht);
  setzen(std::move(liste));
}

Aufgabe<> PdfBearbeitung::neuSchreiben(std::vector<int> seiten, SchreibOptionen o, bool anmerkungenBehalten) {
  if (seiten.empty()) co_return;
  const SeitenStand vorher = _eintraege;
  co_await lesezeichen();  // so that they can follow
  SeitenListe alte, zuSchreiben;
  bool geschwaerzt = !o.schwaerzung.empty();
  for (const int i : seiten) {
    const SeitenEintragPtr& e = vorher->at(size_t(i));
    alte.push_back(e);
    const auto flaechen = o.schwaerzung.find(i);
    if (anmerkungenBehalten || flaechen == o.schwaerzung.end())
      zuSchreiben.push_back(e);
    else
      zuSchreiben.push_back(e->mit([&](SeitenDaten& d) {
        std::erase_if(d.anmerkungen, [&](const AnmerkungPtr& a) {
          return a->art == AnmerkungsArt::schwaerzung || beruehrt(a, flaechen->second);
        });
        std::erase_if(d.felder, [&](const FormFeldPtr& f) {  // with their values
          const bool weg =
              std::ranges::any_of(flaechen->second, [&](const PdfRechteck& r) { return r.schneidet(f->rechteck); });
          if (weg && !f->neu) d.entfernteFelder.push_back(f);
          return weg;
        });
      }));
    const auto quelle = _quellDaten.find(e->seite->document());
    geschwaerzt = geschwaerzt || (quelle != _quellDaten.end() && quelle->second.geschwaerzt);
  }
  SchreibOptionen gezaehlt = o;
  gezaehlt.zuschnitt = umgezaehlt(o.zuschnitt, seiten);
  gezaehlt.groesse = umgezaehlt(o.groesse, seiten);
  gezaehlt.schwaerzung = umgezaehlt(o.schwaerzung, seiten);
  gezaehlt.objekte = umgezaehlt(o.objekte, seiten);
  if (o.ueberlagerung) gezaehlt.ueberlagerung->seiten = umgezaehlt(o.ueberlagerung->seiten, seiten);
  Bytes pdf = co_await schreiben(std::make_shared<const SeitenListe>(std::move(zuSchreiben)), std::move(gezaehlt));

  LadeSatz satz = co_await laden(std::move(pdf), tr("Neu geschrieben"));
  co_await quelleDazu(satz);
  _quellDaten[satz.dokument].geschwaerzt = geschwaerzt;
  for (size_t c = 0; c < seiten.size(); ++c) {
    // Pending redaction marks are never written: they stay, unless this was their redaction.
    if (!anmerkungenBehalten && o.schwaerzung.contains(seiten[c])) continue;
    satz.eintraege[c] = satz.eintraege[c]->mit([&](SeitenDaten& d) {
      for (const AnmerkungPtr& a : alte[c]->anmerkungen)
        if (a->art == AnmerkungsArt::schwaerzung) d.anmerkungen.push_back(mitgegangen(a, o, seiten[c]));
    });
  }
  seitenEinsetzen(alte, satz.eintraege);
}

Aufgabe<Bytes> PdfBearbeitung::extrahieren(SeitenWahl seiten) {
  if (seiten.empty()) throw ZustandFehler(tr("Keine Seiten zum Extrahieren gewählt"));
  SeitenListe liste;
  for (const int i : seiten) liste.push_back(eintraege().at(size_t(i)));
  co_return co_await schreiben(std::make_shared<const SeitenListe>(std::move(liste)), {});
}

Aufgabe<Bytes> PdfBearbeitung::speichernAbgeflacht(FlachOptionen o) {
  SeitenListe liste = eintraege();
  SeitenWahl flach;
  std::map<int, std::vector<AnmerkungPtr>> anmerkungen;  // set aside, and put back behind the flattening
  std::map<int, std::vector<FormFeldPtr>> felder;
  for (int i = 0; i < seitenzahl(); ++i) {
    if (o.seiten && !o.seiten->contains(i)) continue;
    flach.insert(i);
    liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) {
      std::vector<AnmerkungPtr> bleiben;
      for (const AnmerkungPtr& a : d.anmerkungen) {
        if (a->druckbar || a->art == AnmerkungsArt::schwaerzung)
          bleiben.push_back(a);
        else if (o.nichtDruckbare == FlachUmgang::abflachen)
          bleiben.push_back(a->kopie([](auto& k) { k.druckbar = true; }));
        else if (o.nichtDruckbare == FlachUmgang::belassen)
          anmerkungen[i].push_back(a);
      }
      d.anmerkungen = std::move(bleiben);
      if (o.formularfelder == FlachUmgang::abflachen || d.felder.empty()) return;
      for (const FormFeldPtr& f : d.felder) {
        if (o.formularfelder == FlachUmgang::belassen)
          felder[i].push_back(f->kopie([](FeldDaten& k) { k.neu = true; }));
        if (!f->neu) d.entfernteFelder.push_back(f);
      }
      d.felder.clear();
    });
  }
  const std::optional<Bytes> schrift = einbettbareSchrift();
  Bytes pdf = co_await schreiben(std::make_shared<const SeitenListe>(std::move(liste)),
                                 {.mitAnhaengen = true, .schrift = schrift});
  pdf = (co_await flachUndPruefen(std::move(pdf), std::move(flach))).daten;
  if (!anmerkungen.empty() || !felder.empty()) {
    const auto b = co_await oeffnen(std::move(pdf), name);
    b->anmerkungenHinzufuegen(anmerkungen);
    b->felderHinzufuegen(felder);
    pdf = co_await b->schreiben(b->_eintraege, {.mitAnhaengen = true, .schrift = schrift});
    co_await b->dispose();
  }
  if (_schutz)
    pdf = co_await verschluesselnImHintergrund(std::move(pdf), _schutz->eigner, _schutz->oeffnen, _schutz->rechte);
  co_return pdf;
}

Aufgabe<PdfAErgebnis> PdfBearbeitung::speichernAlsPdfA() {
  PdfAErgebnis aus;
  const std::optional<Bytes> schrift = einbettbareSchrift();
  if (!schrift)
    aus.hinweise.push_back(
        tr("Keine Systemschrift zum Einbetten gefunden, eigene Texte nutzen Helvetica (nicht eingebettet)."));
  const Metadaten angaben = metadaten;
  Bytes pdf = co_await schreiben(_eintraege, {.schrift = schrift});
  const FlachErgebnis flach = co_await flachUndPruefen(std::move(pdf), std::nullopt);
  if (!flach.nichtEingebettet.empty())
    aus.hinweise.push_back(
        tr("Nicht eingebettete Schriften im Original: {0}. Für volle PDF/A-Konformität das Original mit "
           "eingebetteten Schriften erzeugen.",
           {verbunden({flach.nichtEingebettet.begin(), flach.nichtEingebettet.end()}, ", ")}));
  aus.pdf = co_await imHintergrund([daten = flach.daten, angaben] {
    PdfRoh roh(daten);
    pdfAKennzeichnen(roh, angaben);
    return roh.schreiben();
  });
  co_return aus;
}

Aufgabe<Bytes> PdfBearbeitung::anmerkungenAlsPdf(int seite, std::vector<AnmerkungPtr> anmerkungen) {
  const Seitenmasse m = ungedrehteGroesse(*eintraege().at(size_t(seite))->seite);
  const auto b = co_await oeffnen(co_await leeresPdf(m.breite, m.hoehe), tr("Anmerkungen"));
  for (AnmerkungPtr& a : anmerkungen) a = a->kopie([](auto& k) { k.druckbar = true; });
  b->anmerkungenAendern(0, std::move(anmerkungen));
  Bytes pdf = co_await b->schreiben(b->_eintraege, {.schrift = einbettbareSchrift()});
  co_await b->dispose();
  co_return (co_await flachUndPruefen(std::move(pdf), std::nullopt)).daten;
}

Aufgabe<int> PdfBearbeitung::anmerkungenAbflachen(std::map<int, std::vector<AnmerkungPtr>> auswahl) {
  int anzahl = 0;
  co_await schritt([&]() -> Aufgabe<> {
    for (auto& [seite, gewaehlt] : auswahl) {
      if (seite < 0 || seite >= seitenzahl()) continue;
      const std::vector<AnmerkungPtr> hier = eintraege()[size_t(seite)]->anmerkungen;
      std::erase_if(gewaehlt, [&](const AnmerkungPtr& a) {
        return a->art == AnmerkungsArt::schwaerzung || std::ranges::find(hier, a) == hier.end();
      });
      if (gewaehlt.empty()) continue;
      anzahl += int(gewaehlt.size());
      Bytes pdf = co_await anmerkungenAlsPdf(seite, gewaehlt);
      anmerkungenEntfernen(seite, gewaehlt);
      co_await neuSchreiben({seite}, {.ueberlagerung = Ueberlagerung{.pdf = std::move(pdf), .seiten = {{seite, 0}}}});
    }
  });
  co_return anzahl;
}

}  // namespace ostrel
