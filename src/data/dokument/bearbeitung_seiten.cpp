// Which pages there are, in which order, how they are turned and labelled. Pages of other files come in as new sources.
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/dokument/laden.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/modell/seitenbeschriftung.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

std::runtime_error seitenFehlen(int erste, int letzte) {
  return FormatFehler(tr("Seiten {0} bis {1} gibt es nicht", {std::to_string(erste + 1), std::to_string(letzte + 1)}));
}

// What a page looks like and carries, in one text: equal pages have equal ones.
Aufgabe<std::string> fingerabdruck(SeitenEintragPtr e) {
  std::string aus = std::to_string(std::lround(e->seite->width())) + "|" +
                    std::to_string(std::lround(e->seite->height())) + "|" + std::to_string(int(e->seite->rotation())) +
                    "|";
  const auto text = co_await e->seite->loadText(BackgroundWorkerPriority::low);
  if (text) aus += getrimmt(zuUtf8(text->fullText));
  aus += "|";
  const auto bild =
      co_await e->seite->render({.fullWidth = 24, .fullHeight = 24, .priority = PdfPageRenderPriority::low});
  for (size_t i = 0; bild && i < bild->size(); i += 4) {
    const uint8_t* p = bild->pixels.get() + i;
    aus += "0123456789abcdef"[(p[0] + p[1] + p[2]) / 3 / 16];
  }
  aus += "|";
  for (const AnmerkungPtr& a : e->anmerkungen) aus += a->toJson().dump();
  for (const FremdeAnmerkungPtr& f : e->fremde)
    if (!f->entfernt) aus += "|" + f->text;
  for (const FormFeldPtr& f : e->felder) aus += "|" + f->wert;  // too small for the picture to show
  co_return aus + "|" + std::to_string(e->zusaetze.size()) + "|" + std::to_string(e->texte.size());
}

}  // namespace

Aufgabe<std::shared_ptr<PdfBearbeitung>> PdfBearbeitung::zusammenfuehren(std::vector<DateiQuelle> dateien,
                                                                         std::string name) {
  if (dateien.empty()) throw ZustandFehler(tr("Keine Dateien zum Zusammenführen"));
  auto b = co_await oeffnen(dateien[0].daten, std::move(name));
  for (size_t i = 1; i < dateien.size(); ++i) co_await b->einfuegen(dateien[i].daten, dateien[i].name);
  b->_rueckgaengig.clear();
  b->alsGespeichertMerken();
  co_return b;
}

Aufgabe<> PdfBearbeitung::einfuegen(Bytes pdf, std::string quellname, std::optional<int> position) {
  if (position && (*position < 0 || *position > seitenzahl())) throw seitenFehlen(*position, *position);
  const SeitenEintragPtr davor = position && *position < seitenzahl() ? eintraege()[size_t(*position)] : nullptr;
  LadeSatz quelle = co_await laden(std::move(pdf), std::move(quellname), {}, feldnamen());
  co_await lesezeichen();  // before the new ones come
  co_await quelleDazu(quelle);
  std::vector<Lesezeichen> neue = co_await zeichenAusQuellen({quelle.dokument});

  for (const Ebene& ebene : quelle.rohdaten.ebenen)
    if (std::ranges::find(_ebenen, ebene.name, &Ebene::name) == _ebenen.end()) _ebenen.push_back(ebene);
  for (const std::string& feld : quelle.rohdaten.skripte.rechenfolge)
    if (std::ranges::find(_rechenfolge, feld) == _rechenfolge.end()) _rechenfolge.push_back(feld);
  _skripte.insert(quelle.rohdaten.skripte.js.begin(), quelle.rohdaten.skripte.js.end());
  const size_t vorher = _anhaenge.size();
  std::ranges::copy_if(quelle.anhaenge, std::back_inserter(_anhaenge), [](const auto& a) { return !a->seite; });
  if (_anhaenge.size() > vorher) ++_staende.anhaenge;
  _lesezeichen->insert(_lesezeichen->end(), neue.begin(), neue.end());

  SeitenListe liste = eintraege();
  auto ort = liste.end();  // pages may have moved while the file was read
  if (davor) ort = std::ranges::find(liste, davor->kennung, &SeitenEintrag::kennung);
  if (davor && ort == liste.end()) ort = liste.begin() + std::min(*position, seitenzahl());
  liste.insert(ort, quelle.eintraege.begin(), quelle.eintraege.end());
  setzen(std::move(liste), quelle.eintraege);
}

Aufgabe<> PdfBearbeitung::leereSeitenEinfuegen(std::optional<int> nach) {
  const int bezug = std::clamp(nach.value_or(seitenzahl() - 1), 0, seitenzahl() - 1);
  const Seitenmasse m = ungedrehteGroesse(*eintraege()[size_t(bezug)]->seite);
  Bytes leer = co_await leeresPdf(m.breite, m.hoehe);
  co_await einfuegen(std::move(leer), tr("Leere Seite"), nach ? std::optional(*nach + 1) : std::nullopt);
}

void PdfBearbeitung::loeschen(const SeitenWahl& seiten) {
  SeitenListe liste;
  for (int i = 0; i < seitenzahl(); ++i)
    if (!seiten.contains(i)) liste.push_back(eintraege()[size_t(i)]);
  if (liste.empty()) throw ZustandFehler(tr("Ein PDF braucht mindestens eine Seite"));
  if (liste.size() < eintraege().size()) setzen(std::move(liste));
}

void PdfBearbeitung::drehen(const SeitenWahl& seiten, bool imUhrzeigersinn, bool halb) {
  const PdfPageRotation um = PdfPageRotation(halb ? 2 : imUhrzeigersinn ? 1 : 3);
  SeitenListe liste = eintraege();
  bool anders = false;
  for (const int i : seiten) {
    if (i < 0 || i >= seitenzahl()) continue;
    SeitenEintragPtr& e = liste[size_t(i)];
    e = e->mit([&](SeitenDaten& d) { d.seite = d.seite->rotatedBy(um); });
    anders = true;
  }
  if (anders) setzen(std::move(liste));
}

void PdfBearbeitung::umkehren(const std::optional<SeitenWahl>& seiten) {
  SeitenWahl wahl = seiten.value_or(SeitenWahl());
  if (wahl.size() < 2)
    for (int i = 0; i < seitenzahl(); ++i) wahl.insert(i);
  const std::vector<int> orte(wahl.begin(), wahl.end());
  if (orte.size() < 2) return;
  SeitenListe liste = eintraege();
  for (size_t i = 0; i < orte.size(); ++i)
    liste.at(size_t(orte[i])) = eintraege().at(size_t(orte[orte.size() - 1 - i]));
  setzen(std::move(liste));
}

void PdfBearbeitung::tauschen(int a, int b) {
  if (a == b) return;
  SeitenListe liste = eintraege();
  std::swap(liste.at(size_t(a)), liste.at(size_t(b)));
  setzen(std::move(liste));
}

void PdfBearbeitung::verschieben(int von, int nach) {
  if (von == nach) return;
  SeitenListe liste = eintraege();
  SeitenEintragPtr eintrag = liste.at(size_t(von));
  liste.erase(liste.begin() + von);
  liste.insert(liste.begin() + std::clamp(nach, 0, int(liste.size())), std::move(eintrag));
  setzen(std::move(liste));
}

void PdfBearbeitung::umordnen(const std::vector<int>& folge) {
  const SeitenWahl alle(folge.begin(), folge.end());
  if (int(folge.size()) != seitenzahl() || alle.size() != folge.size() || *alle.begin() < 0 ||
      *alle.rbegin() >= seitenzahl())
    throw ZustandFehler(tr("Seitenfolge unvollständig"));
  if (std::ranges::is_sorted(folge)) return;
  SeitenListe liste;
  for (const int i : folge) liste.push_back(eintraege()[size_t(i)]);
  setzen(std::move(liste));
}

SeitenWahl PdfBearbeitung::duplizieren(const SeitenWahl& seiten) {
  SeitenListe liste;
  SeitenWahl kopien;
  for (int i = 0; i < seitenzahl(); ++i) {
    const SeitenEintragPtr& e = eintraege()[size_t(i)];
    liste.push_back(e);
    if (!seiten.contains(i)) continue;
    kopien.insert(int(liste.size()));
    liste.push_back(e->mit([](SeitenDaten& d) {
      d.kennung = neueKennung();
      // The copy's page still brings its widgets along: they go when it is written.
      std::ranges::copy_if(d.felder, std::back_inserter(d.entfernteFelder), [](const auto& f) { return !f->neu; });
      d.felder.clear();
    }));
  }
  if (!kopien.empty()) setzen(std::move(liste));
  return kopien;
}

Aufgabe<int> PdfBearbeitung::seitenErsetzen(int erste, int anzahl, Bytes pdf, std::string quellname, int quellErste,
                                            int quellAnzahl) {
  if (erste < 0 || anzahl < 1 || erste + anzahl > seitenzahl()) throw seitenFehlen(erste, erste + anzahl - 1);
  const SeitenListe alte(eintraege().begin() + erste, eintraege().begin() + erste + anzahl);
  co_await lesezeichen();
  LadeSatz quelle = co_await laden(std::move(pdf), quellname, {}, feldnamen());
  const int ende = std::min(int(quelle.eintraege.size()), quellErste + quellAnzahl);
  if (quellErste < 0 || quellErste >= ende) {
    co_await quelle.dokument->dispose();
    throw FormatFehler(tr("Die gewählten Seiten fehlen in {0}", {quellname}));
  }
  SeitenListe liste = eintraege();
  const auto ort = std::ranges::search(liste, alte).begin();
  if (ort == liste.end()) {
    co_await quelle.dokument->dispose();
    throw ZustandFehler(tr("Die Seiten wurden währenddessen geändert"));
  }
  co_await quelleDazu(quelle);

  const SeitenListe neue(quelle.eintraege.begin() + quellErste, quelle.eintraege.begin() + ende);
  std::vector<SeitenTausch> getauscht;
  for (size_t i = 0; i < alte.size(); ++i)
    getauscht.push_back({alte[i]->seite, neue[std::min(i, neue.size() - 1)]->seite});
  liste.insert(liste.erase(ort, ort + anzahl), neue.begin(), neue.end());
  zeichenErsetzen(getauscht);
  setzen(std::move(liste), quelle.eintraege);
  co_return int(neue.size());
}

std::optional<std::string> PdfBearbeitung::beschriftungVon(int seite) const {
  if (std::ranges::none_of(eintraege(), [](const auto& e) { return e->beschriftung.has_value(); })) return std::nullopt;
  return eintraege().at(size_t(seite))->beschriftung.value_or(std::to_string(seite + 1));
}

void PdfBearbeitung::beschriftungenSetzen(int erste, int letzte, NummernStil stil, const std::string& praefix,
                                          int nummer) {
  if (erste < 0 || letzte >= seitenzahl() || letzte < erste) throw seitenFehlen(erste, letzte);
  const Beschriftungen neue = beschriftungenFuer(erste, letzte, stil, praefix, nummer);
  SeitenListe liste = eintraege();
  for (int i = erste; i <= letzte; ++i)
    liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) { d.beschriftung = neue[size_t(i - erste)]; });
  setzen(std::move(liste));
}

Aufgabe<std::vector<std::vector<int>>> PdfBearbeitung::doppelteSeitenFinden() {
  const SeitenStand jetzt = festhalten();
  std::vector<std::vector<int>> gruppen;
  std::unordered_map<std::string, size_t> bekannt;
  for (size_t i = 0; i < jetzt->size(); ++i) {
    const auto [ort, neu] = bekannt.try_emplace(co_await fingerabdruck((*jetzt)[i]), gruppen.size());
    if (neu) gruppen.emplace_back();
    gruppen[ort->second].push_back(int(i));
  }
  std::erase_if(gruppen, [](const auto& g) { return g.size() < 2; });
  co_return gruppen;
}

Aufgabe<> PdfBearbeitung::blaetterVoranstellen(std::vector<std::vector<SeitenText>> texte,
                                               std::vector<std::vector<AnmerkungPtr>> anmerkungen,
                                               std::string quellname, double breite, double hoehe) {
  if (texte.empty()) co_return;
  Bytes leer = co_await leeresPdf(breite, hoehe, int(texte.size()));
  co_await einfuegen(std::move(leer), std::move(quellname), 0);
  SeitenListe liste = eintraege();
  for (SeitenEintragPtr& e : liste) {
    if (e->seite->document() != _quellen.back()) continue;
    const size_t i = size_t(e->seite->pageNumber() - 1);
    e = e->mit([&](SeitenDaten& d) {
      d.seitenTexte = std::move(texte[i]);
      if (i < anmerkungen.size()) d.anmerkungen = std::move(anmerkungen[i]);
    });
  }
  _eintraege = std::make_shared<const SeitenListe>(std::move(liste));  // part of the insertion's undo step
}

void PdfBearbeitung::tabReihenfolgeSetzen(std::optional<std::string> wert) {
  if (wert && *wert != "R" && *wert != "C" && *wert != "S") throw FormatFehler("Tab-Reihenfolge: " + *wert);
  if (wert == _tabReihenfolge) return;
  _tabReihenfolge = std::move(wert);
  ++_staende.tabReihenfolge;
}

void PdfBearbeitung::seitenuebergangSetzen(Seitenuebergang uebergang) {
  if (_seitenuebergang == uebergang) return;
  _seitenuebergang = std::move(uebergang);
  ++_staende.seitenuebergang;
}

}  // namespace ostrel
