// State of the open document: its pages, undo, what is unsaved, and the sources that pages come from.
#include "data/dokument/pdf_bearbeitung.h"

#include <algorithm>
#include <chrono>

#include "data/dokument/laden.h"
#include "data/dokument/seiten_links.h"
#include "data/modell/mess_auswertung.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

std::optional<double> SeitenEintrag::massstabBei(PdfPunkt p) const {
  const auto bereich = messbereichBei(messbereiche, p);
  return bereich ? std::optional(bereich->massstab) : std::nullopt;
}

int SeitenEintrag::kommentare() const {
  return int(anmerkungen.size()) + int(std::ranges::count_if(fremde, [](const auto& f) { return !f->entfernt; }));
}

PdfBearbeitung::PdfBearbeitung() { alsGespeichertMerken(); }

Aufgabe<std::shared_ptr<PdfBearbeitung>> PdfBearbeitung::oeffnen(Bytes daten, std::string name,
                                                                 std::optional<std::string> pfad,
                                                                 PdfDocument::PasswordProvider passwort) {
  std::optional<Dateistand> datei = dateistand(pfad);
  LadeSatz satz = co_await laden(std::move(daten), name, std::move(passwort));
  auto b = std::make_shared<PdfBearbeitung>();
  b->_datei = std::move(datei);
  b->name = std::move(name);
  b->pfad = std::move(pfad);
  b->metadaten = b->_gelesen.metadaten = std::move(satz.metadaten);
  co_await b->quelleDazu(satz);
  b->_eintraege = std::make_shared<const SeitenListe>(std::move(satz.eintraege));
  b->_ebenen = b->_gelesen.ebenen = std::move(satz.rohdaten.ebenen);
  b->_lesehilfe = std::move(satz.rohdaten.lesehilfe);
  b->_skripte = b->_gelesen.skripte = std::move(satz.rohdaten.skripte.js);
  b->_rechenfolge = std::move(satz.rohdaten.skripte.rechenfolge);
  b->_anhaenge = b->_gelesen.anhaenge = std::move(satz.anhaenge);
  const auto& bits = satz.dokument->permissions();
  b->_rechte = rechteAus(bits ? std::optional(uint32_t(bits->permissions)) : std::nullopt);
  b->_verschluesselt = satz.kennwort.has_value();
  if (satz.rohdaten.datei) b->_dateiSchutz = satz.rohdaten.datei->schutz();
  if (b->_verschluesselt || b->_dateiSchutz) {
    const std::string kennwort = satz.kennwort.value_or("");
    b->_schutz = {.oeffnen = kennwort, .rechte = b->_rechte};
    if (b->_dateiSchutz && b->_dateiSchutz->alsEigner)  // the password to open it is not known
      b->_schutz = {.eigner = kennwort, .rechte = b->_dateiSchutz->rechte};
  }
  b->alsGespeichertMerken();
  co_return b;
}

PdfBearbeitung::~PdfBearbeitung() {
  for (const auto& quelle : _quellen) starten(quelle->dispose());
}

Aufgabe<> PdfBearbeitung::dispose() {
  if (std::exchange(_geschlossen, true)) co_return;
  for (const auto& quelle : std::exchange(_quellen, {})) co_await quelle->dispose();
}

Aufgabe<> PdfBearbeitung::quelleDazu(const LadeSatz& satz) {
  const std::shared_ptr<PdfDocument> quelle = satz.dokument;
  if (_geschlossen) {
    co_await quelle->dispose();
    throw ZustandFehler(tr("Das Dokument wurde inzwischen geschlossen"));
  }
  _quellen.push_back(quelle);
  Quelle& daten = _quellDaten[quelle];
  daten.datei = satz.rohdaten.datei;
  daten.geladen = satz.eintraege;
  daten.fortschreibbar = satz.rohdaten.seiten == int(satz.eintraege.size());
  daten.eigeneStellen = satz.eigeneStellen;
  for (const auto& e : satz.eintraege) daten.kennungen.push_back(e->kennung);
  for (const auto& e : satz.eintraege)
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (a->geaendert) _stempel[a] = {a->erstellt, a->geaendert};
}

std::vector<PdfPagePtr> PdfBearbeitung::seiten() const {
  std::vector<PdfPagePtr> seiten;
  for (const auto& e : *_eintraege) seiten.push_back(e->seite);
  return seiten;
}

std::vector<std::pair<int, FormFeldPtr>> PdfBearbeitung::alleFelder() const {
  std::vector<std::pair<int, FormFeldPtr>> felder;
  for (int i = 0; i < seitenzahl(); ++i)
    for (const auto& feld : eintraege()[size_t(i)]->felder) felder.emplace_back(i, feld);
  return felder;
}

std::vector<FormFeldPtr> PdfBearbeitung::felder() const {
  std::vector<FormFeldPtr> felder;
  for (const auto& e : *_eintraege) felder.insert(felder.end(), e->felder.begin(), e->felder.end());
  return felder;
}

std::set<std::string> PdfBearbeitung::feldnamen() const {
  std::set<std::string> namen;
  for (const FormFeldPtr& feld : felder()) namen.insert(feld->name);
  return namen;
}

bool PdfBearbeitung::hatFormular() const {
  return std::ranges::any_of(*_eintraege, [](const auto& e) { return !e->felder.empty(); });
}

std::vector<std::string> PdfBearbeitung::rechenfolge() const {
  const std::set<std::string> namen = feldnamen();
  std::set<std::string> genannt;
  std::vector<std::string> folge;
  const auto dazu = [&](const std::string& name) {
    if (genannt.insert(name).second) folge.push_back(name);
  };
  for (const auto& name : _rechenfolge)
    if (namen.contains(name)) dazu(name);
  for (const auto& [seite, feld] : alleFelder())
    if (feld->berechnung) dazu(feld->name);
  return folge;
}

int PdfBearbeitung::entfernbareKommentare() const {
  int anzahl = 0;
  for (const auto& e : *_eintraege) {
    anzahl += int(std::ranges::count_if(e->anmerkungen, [](const auto& a) { return istKommentar(a->art); }));
    anzahl += int(std::ranges::count_if(e->fremde, [](const auto& f) { return !f->entfernt; }));
  }
  return anzahl;
}

int64_t PdfBearbeitung::seitenKennung(const std::shared_ptr<PdfDocument>& quelle, int seite) const {
  const auto daten = _quellDaten.find(quelle);
  if (daten == _quellDaten.end() || seite < 1 || size_t(seite) > daten->second.kennungen.size()) return 0;
  return daten->second.kennungen[size_t(seite - 1)];
}

void PdfBearbeitung::setzen(SeitenListe liste, const SeitenListe& ausDatei) {
  linksNachziehen(liste, *_eintraege, ausDatei);
  if (!_imSchritt || !_schrittGesichert) {
    _rueckgaengig.push_back(_eintraege);
    _schrittGesichert = _imSchritt;
  }
  while (_rueckgaengig.size() > maxSchritte) _rueckgaengig.pop_front();
  _wiederholen.clear();
  _eintraege = std::make_shared<const SeitenListe>(std::move(liste));
  quellenAufraeumen();
}

SeitenStand PdfBearbeitung::festhalten() {
  std::erase_if(_festgehalten, [](const auto& s) { return s.expired(); });
  _festgehalten.push_back(_eintraege);
  return _eintraege;
}

// A failed group must leave nothing half done: its pages are again as they were at its beginning. What the user has
// edited beside it stays, as one undo step.
void PdfBearbeitung::schrittSofort(const std::function<void()>& aktion) {
  if (_imSchritt) return aktion();
  SchrittWache wache(*this, true);
  aktion();
  wache.gelungen = true;
}

Aufgabe<> PdfBearbeitung::schritt(std::function<Aufgabe<>()> aktion) {
  if (_imSchritt) {
    co_await aktion();
    co_return;
  }
  SchrittWache wache(*this, false);
  co_await aktion();
  wache.gelungen = true;
}

PdfBearbeitung::SchrittWache::SchrittWache(PdfBearbeitung& b, bool sofort)
    : b(b), vorher(b._eintraege), rueckgaengig(b._rueckgaengig), wiederholen(b._wiederholen), sofort(sofort) {
  b._imSchritt = true;
  b._schrittGesichert = false;
}

PdfBearbeitung::SchrittWache::~SchrittWache() {
  if (!gelungen && b._schrittGesichert) {
    SeitenListe liste = *b._eintraege;
    for (SeitenEintragPtr& e : liste)
      for (auto alt = b._imSchrittErsetzt.find(e); alt != b._imSchrittErsetzt.end(); alt = b._imSchrittErsetzt.find(e))
        e = alt->second;
    if (sofort || liste == *vorher) {
      b._eintraege = vorher;
      b._rueckgaengig = rueckgaengig;
      b._wiederholen = wiederholen;
    } else {
      b._eintraege = std::make_shared<const SeitenListe>(std::move(liste));
    }
  }
  b._imSchrittErsetzt.clear();
  b._imSchritt = false;
  b._schrittGesichert = false;
}

void PdfBearbeitung::rueckgaengig() {
  if (_rueckgaengig.empty() || _imSchritt) return;
  _wiederholen.push_back(std::exchange(_eintraege, _rueckgaengig.back()));
  _rueckgaengig.pop_back();
}

void PdfBearbeitung::wiederholen() {
  if (_wiederholen.empty() || _imSchritt) return;
  _rueckgaengig.push_back(std::exchange(_eintraege, _wiederholen.back()));
  _wiederholen.pop_back();
}

bool PdfBearbeitung::ungespeichert() const { return speicherstand() != _gespeichert; }

std::optional<PdfBearbeitung::Dateistand> PdfBearbeitung::dateistand(const std::optional<std::string>& pfad) {
  std::error_code fehler, zeitFehler;
  Dateistand stand{.pfad = pfad.value_or("")};
  stand.groesse = std::filesystem::file_size(stand.pfad, fehler);
  stand.zeit = std::filesystem::last_write_time(stand.pfad, zeitFehler);
  return fehler || zeitFehler ? std::nullopt : std::optional(std::move(stand));
}

void PdfBearbeitung::dateiMerken() { _datei = dateistand(pfad); }

bool PdfBearbeitung::dateiVeraendert() const {
  using namespace std::chrono_literals;
  const auto heute = dateistand(pfad);
  if (!heute || !_datei || heute->pfad != _datei->pfad) return false;  // gone, or known by another name
  const auto spaeter = heute->zeit - _datei->zeit;
  return heute->groesse != _datei->groesse || spaeter > 2s || spaeter < -2s;  // some file systems round the time
}

void PdfBearbeitung::quellenAufraeumen() {
  if (_quellen.size() <= 1) return;
  std::set<std::shared_ptr<PdfDocument>> gebraucht;
  const auto merken = [&](const SeitenStand& stand) {
    if (!stand || gebraucht.size() == _quellen.size()) return;
    std::shared_ptr<PdfDocument> zuletzt;
    for (const auto& e : *stand)
      if (auto d = e->seite->document(); d != zuletzt) gebraucht.insert(zuletzt = std::move(d));
  };
  merken(_eintraege);
  merken(_gespeichert.eintraege);
  std::ranges::for_each(_rueckgaengig, merken);
  std::ranges::for_each(_wiederholen, merken);
  for (const auto& stand : _festgehalten) merken(stand.lock());

  std::set<std::shared_ptr<PdfDocument>> ungebraucht(_quellen.begin() + 1, _quellen.end());
  std::erase_if(ungebraucht, [&](const auto& q) { return gebraucht.contains(q); });
  std::set<std::shared_ptr<PdfDocument>> kandidaten;
  for (const auto& quelle : ungebraucht) {
    if (!_freigabeKandidaten.contains(quelle)) {
      kandidaten.insert(quelle);
      continue;
    }
    std::erase(_quellen, quelle);
    _quellDaten.erase(quelle);
    _ueberschriften.erase(quelle);
    starten(quelle->dispose());
  }
  _freigabeKandidaten = std::move(kandidaten);
}

}  // namespace ostrel
