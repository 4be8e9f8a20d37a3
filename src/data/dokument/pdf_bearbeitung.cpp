// State of the open document: its pages, undo, what is unsaved, and the sources that pages come from.
#include "data/dokument/bearbeitung_innen.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "data/dokument/laden.h"
#include "data/dokument/seiten_links.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdfium/dokument_lesen.h"
#include "grund/fehler.h"
#include "grund/ungeduld.h"
#include "l10n/sprache.h"

namespace ostrel {

std::optional<int> seiteMit(const SeitenListe& seiten, int64_t kennung) {
  const auto ort = std::ranges::find(seiten, kennung, &SeitenEintrag::kennung);
  return ort == seiten.end() ? std::nullopt : std::optional(int(ort - seiten.begin()));
}

std::optional<double> SeitenEintrag::massstabBei(PdfPunkt p) const {
  const auto bereich = messbereichBei(messbereiche, p);
  return bereich ? std::optional(bereich->massstab) : std::nullopt;
}

int SeitenEintrag::kommentare() const {
  return int(anmerkungen.size()) + int(std::ranges::count_if(fremde, [](const auto& f) { return !f->entfernt; }));
}

std::map<int, std::vector<AnmerkungPtr>> vorgemerkteSchwaerzungen(const SeitenListe& seiten) {
  std::map<int, std::vector<AnmerkungPtr>> aus;
  for (size_t i = 0; i < seiten.size(); ++i)
    for (const AnmerkungPtr& a : seiten[i]->anmerkungen)
      if (a->art == AnmerkungsArt::schwaerzung) aus[int(i)].push_back(a);
  return aus;
}

PdfBearbeitung::PdfBearbeitung() : _i(std::make_unique<Innen>(*this)) { alsGespeichertMerken(); }

// --- the present state
const SeitenStand& PdfBearbeitung::stand() const { return _i->eintraege; }
const SeitenListe& PdfBearbeitung::eintraege() const { return *_i->eintraege; }
int PdfBearbeitung::seitenzahl() const { return int(_i->eintraege->size()); }
const std::vector<std::shared_ptr<PdfDocument>>& PdfBearbeitung::quellen() const { return _i->quellen; }
const Ebenen& PdfBearbeitung::ebenen() const { return _i->ebenen; }
const std::vector<AnhangPtr>& PdfBearbeitung::anhaenge() const { return _i->anhaenge; }
const std::map<std::string, std::string>& PdfBearbeitung::skripte() const { return _i->skripte; }
const Lesehilfe& PdfBearbeitung::lesehilfe() const { return _i->lesehilfe; }
const std::optional<SchutzAngaben>& PdfBearbeitung::schutz() const { return _i->schutz; }
bool PdfBearbeitung::freischalten(const std::string& kennwort) {
  const auto alt = _i->dateiSchutz;
  const auto neu = alt ? PdfSchutz::oeffnen(alt->encrypt, alt->kennung, kennwort) : nullptr;
  if (!neu || !neu->alsEigner) return false;
  _i->rechte = {};
  _i->schutz = SchutzAngaben{
      .eigner = kennwort, .oeffnen = _i->schutz ? _i->schutz->oeffnen : std::string(), .rechte = alt->rechte};
  return true;
}
const std::optional<std::string>& PdfBearbeitung::tabReihenfolge() const { return _i->tabReihenfolge; }
const std::optional<Seitenuebergang>& PdfBearbeitung::seitenuebergang() const {
  return _i->seitenuebergang ? _i->seitenuebergang : _i->gelesen.seitenuebergang;
}
bool PdfBearbeitung::verschluesselt() const { return _i->verschluesselt; }
const PdfRechte& PdfBearbeitung::rechte() const { return _i->rechte; }
bool PdfBearbeitung::signaturenEntfernen() const { return _i->signaturenEntfernen; }
bool PdfBearbeitung::felderBeschriften() const { return _i->felderBeschriften; }
PdfBearbeitung::Standnummer& PdfBearbeitung::Standnummer::operator++() {
  static int letzte = 0;
  wert = ++letzte;
  return *this;
}
const PdfBearbeitung::Staende& PdfBearbeitung::staende() const { return _i->staende; }
AngabenstandPtr PdfBearbeitung::angabenstand() const {
  return std::make_shared<const Angabenstand>(Angabenstand{*_i, metadaten});
}
void PdfBearbeitung::angabenZurueck(const AngabenstandPtr& stand) {
  static_cast<DokumentAngaben&>(*_i) = stand->angaben;
  metadaten = stand->metadaten;
}
bool PdfBearbeitung::kannRueckgaengig() const { return !_i->rueckgaengig.empty(); }
bool PdfBearbeitung::kannWiederholen() const { return !_i->wiederholen.empty(); }
PdfBearbeitung::Speicherstand PdfBearbeitung::speicherstand() const {
  return {_i->eintraege, metadaten, _i->staende, _i->signaturenEntfernen};
}
std::string PdfBearbeitung::zusatzText(const SeitenEintrag& e, const SeitenZusatz& z, int seite, int seiten) const {
  const auto fest = _i->festeTexte.find({e.kennung, z.kennung});
  return fest != _i->festeTexte.end() ? fest->second.text : z.fuerSeite(name, seite, seiten);
}
std::vector<FesterZusatz> PdfBearbeitung::festeZusaetze(const SeitenEintrag& e) const {
  const auto quelle = _i->quellDaten.find(e.seite->document());
  if (quelle == _i->quellDaten.end()) return {};
  const auto hier = quelle->second.festeZusaetze.find(e.seite->pageNumber() - 1);
  if (hier == quelle->second.festeZusaetze.end()) return {};
  std::vector<FesterZusatz> aus = hier->second;
  std::erase_if(aus, [&](const FesterZusatz& f) {  // replaced or removed since
    return std::ranges::count(e.zusaetze, f.zusatz.kennung, &SeitenZusatz::kennung) > 0;
  });
  return aus;
}
void PdfBearbeitung::alsGespeichertMerken(Speicherstand stand) {
  const int seiten = stand.eintraege ? int(stand.eintraege->size()) : 0;
  for (int i = 0; i < seiten; ++i) {
    const SeitenEintrag& e = *(*stand.eintraege)[size_t(i)];
    for (const SeitenZusatz& z : e.zusaetze)
      _i->festeTexte.try_emplace({e.kennung, z.kennung}, zusatzText(e, z, i + 1, seiten), name, i + 1, seiten);
  }
  // The file opens with the password that it was given now, if any.
  if (stand.eintraege && !_i->dateiSchutz && stand.staende.schutz == _i->staende.schutz)
    _i->verschluesselt = _i->schutz && !_i->schutz->oeffnen.empty();
  _i->gebrochenGespeichert = _i->bruch == stand;
  _i->gespeichert = std::move(stand);
  _i->gespeicherteAngaben = _i->geschrieben;
}
Metadaten PdfBearbeitung::angaben() const {
  Metadaten aus = _i->gespeicherteAngaben;
  aus.insert(metadaten.begin(), metadaten.end());
  return aus;
}

Aufgabe<std::shared_ptr<PdfBearbeitung>> PdfBearbeitung::oeffnen(Bytes daten, std::string name,
                                                                 std::optional<std::string> pfad,
                                                                 PdfDocument::PasswordProvider passwort) {
  std::optional<Dateistand> datei;
  if (pfad) datei = co_await amLaufwerk([pfad = *pfad] { return dateistand(pfad); });
  LadeSatz satz = co_await laden(std::move(daten), name, std::move(passwort));
  auto b = std::make_shared<PdfBearbeitung>();
  b->_i->datei = std::move(datei);
  b->name = std::move(name);
  b->pfad = std::move(pfad);
  b->metadaten = b->_i->gelesen.metadaten = std::move(satz.metadaten);
  co_await b->_i->quelleDazu(satz);
  b->_i->eintraege = std::make_shared<const SeitenListe>(std::move(satz.eintraege));
  b->_i->ebenen = b->_i->gelesen.ebenen = std::move(satz.rohdaten.ebenen);
  b->_i->gelesen.seitenuebergang = std::move(satz.rohdaten.uebergang);
  b->_i->lesehilfe = std::move(satz.rohdaten.lesehilfe);
  b->_i->skripte = std::move(satz.rohdaten.skripte.js);
  b->_i->rechenfolge = std::move(satz.rohdaten.skripte.rechenfolge);
  b->_i->gelesen.skripte = {b->_i->skripte, b->rechenfolge()};
  for (const SeitenEintragPtr& e : b->eintraege()) b->_i->gelesen.beschriftungen.push_back(e->beschriftung);
  b->_i->anhaenge = b->_i->gelesen.anhaenge = std::move(satz.anhaenge);
  b->_i->beilagenMerken();
  const auto& bits = satz.dokument->permissions();
  b->_i->rechte = rechteAus(bits ? std::optional(uint32_t(bits->permissions)) : std::nullopt);
  b->_i->verschluesselt = satz.kennwort.has_value();
  if (satz.rohdaten.datei) b->_i->dateiSchutz = satz.rohdaten.datei->schutz();
  if (b->_i->verschluesselt || (b->_i->dateiSchutz && !b->_i->dateiSchutz->nurAnhaenge())) {
    const std::string kennwort = satz.kennwort.value_or("");
    b->_i->schutz = {.oeffnen = kennwort, .rechte = b->_i->rechte};
    if (b->_i->dateiSchutz && b->_i->dateiSchutz->alsEigner)  // the password to open it is not known
      b->_i->schutz = {.eigner = kennwort, .rechte = b->_i->dateiSchutz->rechte};
  }
  if (!b->_i->fortschreibbar())
    b->_i->nurInDerDatei = co_await nurInDerDatei(satz.dokument, satz.rohdaten.datei != nullptr);
  b->alsGespeichertMerken();
  co_return b;
}

PdfBearbeitung::~PdfBearbeitung() {
  for (const auto& quelle : _i->quellen) starten(quelle->dispose());
}

Aufgabe<> PdfBearbeitung::dispose() {
  if (std::exchange(_i->geschlossen, true)) co_return;
  for (const auto& quelle : std::exchange(_i->quellen, {})) co_await quelle->dispose();
}

Aufgabe<> PdfBearbeitung::Innen::quelleDazu(const LadeSatz& satz) {
  const std::shared_ptr<PdfDocument> quelle = satz.dokument;
  if (geschlossen) {
    co_await quelle->dispose();
    throw ZustandFehler(tr("Das Dokument wurde inzwischen geschlossen"));
  }
  quellen.push_back(quelle);
  Quelle& daten = quellDaten[quelle];
  daten.datei = satz.rohdaten.datei;
  daten.geladen = satz.eintraege;
  daten.fortschreibbar = satz.rohdaten.seiten == int(satz.eintraege.size());
  daten.eigeneStellen = satz.eigeneStellen;
  for (const auto& e : satz.eintraege) daten.kennungen.push_back(e->kennung);
  for (const auto& e : satz.eintraege) b.zeitenBehalten({{0, e->anmerkungen}});
}

bool PdfBearbeitung::Innen::quelleDa(const std::shared_ptr<PdfDocument>& quelle) const {
  const auto daten = quellDaten.find(quelle);
  return !quelle || (daten != quellDaten.end() && daten->second.dabei);
}

void PdfBearbeitung::Innen::mitbringen(const LadeSatz& satz, bool mitAnhaengen) {
  Quelle& neu = quellDaten.at(satz.dokument);
  const auto mitgebracht = [&](auto liste, const auto& hat) {
    return std::ranges::any_of(quellDaten, [&](const auto& q) { return q.second.dabei && hat(q.second.*liste); });
  };
  for (const Ebene& e : satz.rohdaten.ebenen) {
    const auto hat = [&](const Ebenen& liste) { return std::ranges::find(liste, e.name, &Ebene::name) != liste.end(); };
    if (!hat(ebenen) || mitgebracht(&Quelle::ebenen, hat)) neu.ebenen.push_back(e);
  }
  for (const auto& [name, js] : satz.rohdaten.skripte.js) {
    const auto hat = [&](const auto& liste) { return liste.contains(name); };
    if (!hat(skripte) || mitgebracht(&Quelle::skripte, hat)) neu.skripte.emplace(name, js);
  }
  for (const std::string& feld : satz.rohdaten.skripte.rechenfolge)
    if (std::ranges::find(rechenfolge, feld) == rechenfolge.end()) rechenfolge.push_back(feld);
  if (mitAnhaengen)
    std::ranges::copy_if(satz.anhaenge, std::back_inserter(neu.anhaenge), [](const auto& a) { return !a->seite; });
  neu.dabei = false;
}

void PdfBearbeitung::Innen::beilagenMerken() {
  const auto& datei = quellDaten.at(quellen.front()).datei;
  if (!datei || anhaenge.empty()) return;
  for (const auto& [stelle, seiten] : seitenDerDateien(*datei)) {
    const auto a = std::ranges::find_if(anhaenge, [&](const auto& x) { return !x->seite && x->stelle == stelle; });
    if (a == anhaenge.end()) continue;
    Beilage& neu = beilagen.emplace_back(Beilage{*a});
    for (const int i : seiten)
      if (size_t(i) < eintraege->size()) neu.blaetter.insert((*eintraege)[size_t(i)]->blatt);
  }
}

void PdfBearbeitung::Innen::erstesBinden() {
  std::set<int64_t> blaetter;
  for (const SeitenEintragPtr& e : quellDaten.at(quellen.front()).geladen) blaetter.insert(e->blatt);
  for (const AnhangPtr& a : gelesen.anhaenge)
    if (!a->seite && std::ranges::find(beilagen, a, &Beilage::anhang) == beilagen.end())
      beilagen.push_back({.anhang = a, .blaetter = blaetter, .neu = true});
}

// So undo takes away what came with an insertion, and redo brings it back as it was then.
void PdfBearbeitung::Innen::mitgebrachtesNachziehen() {
  if (quellen.size() <= 1 && beilagen.empty()) return;
  std::unordered_set<int64_t> blaetter;
  for (const SeitenEintragPtr& e : *eintraege) blaetter.insert(e->blatt);
  for (Beilage& x : beilagen) {
    const bool da = std::ranges::any_of(x.blaetter, [&](int64_t n) { return blaetter.contains(n); });
    const bool fehlt = std::ranges::find(anhaenge, x.anhang) == anhaenge.end();
    if (da && std::exchange(x.entfernt, false) && fehlt) anhaenge.push_back(x.anhang);
    if (!da && !x.entfernt) x.entfernt = std::erase(anhaenge, x.anhang) > 0;
  }
  const auto anderswo = [&](const Quelle& q, const auto& hat) {
    return std::ranges::any_of(quellDaten,
                               [&](const auto& a) { return &a.second != &q && a.second.dabei && hat(a.second); });
  };
  for (size_t i = 1; i < quellen.size(); ++i) {
    Quelle& q = quellDaten.at(quellen[i]);
    const bool da = std::ranges::any_of(q.geladen, [&](const auto& e) { return blaetter.contains(e->blatt); });
    if (std::exchange(q.dabei, da) == da) continue;
    if (da) {
      for (const Ebene& e : q.ebenen)
        if (std::ranges::find(ebenen, e.name, &Ebene::name) == ebenen.end()) ebenen.push_back(e);
      skripte.insert(q.skripte.begin(), q.skripte.end());
      anhaenge.insert(anhaenge.end(), q.anhaenge.begin(), q.anhaenge.end());
      continue;
    }
    std::erase_if(q.anhaenge, [&](const auto& a) { return std::erase(anhaenge, a) == 0; });  // was removed meanwhile
    for (Ebene& e : q.ebenen) {
      const auto hier = std::ranges::find(ebenen, e.name, &Ebene::name);
      const auto hat = [&](const Quelle& a) {
        return std::ranges::find(a.ebenen, e.name, &Ebene::name) != a.ebenen.end();
      };
      if (hier == ebenen.end() || anderswo(q, hat)) continue;
      e = *hier;  // also what it is called since
      ebenen.erase(hier);
    }
    for (const auto& [name, js] : q.skripte)
      if (!anderswo(q, [&](const Quelle& a) { return a.skripte.contains(name); })) skripte.erase(name);
  }
}

std::vector<PdfPagePtr> PdfBearbeitung::seiten() const {
  std::vector<PdfPagePtr> seiten;
  for (const auto& e : *_i->eintraege) seiten.push_back(e->seite);
  return seiten;
}

std::vector<std::pair<int, FormFeldPtr>> PdfBearbeitung::alleFelder() const {
  std::vector<std::pair<int, FormFeldPtr>> felder;
  for (int i = 0; i < seitenzahl(); ++i)
    for (const auto& feld : eintraege()[size_t(i)]->felder) felder.emplace_back(i, feld);
  return felder;
}

std::vector<FormFeldPtr> felderVon(const SeitenListe& seiten) {
  std::vector<FormFeldPtr> felder;
  for (const auto& e : seiten) felder.insert(felder.end(), e->felder.begin(), e->felder.end());
  return felder;
}

std::set<std::string> vergebeneFeldnamen(const SeitenListe& seiten) {
  std::set<std::string> aus;
  for (const FormFeldPtr& f : felderVon(seiten)) {
    aus.insert(f->name);
    if (!f->quellName.empty()) aus.insert(f->quellName);
  }
  return aus;
}

std::vector<FormFeldPtr> PdfBearbeitung::Innen::felder() const { return felderVon(*eintraege); }

std::set<std::string> PdfBearbeitung::Innen::feldnamen() const {
  std::set<std::string> namen;
  for (const FormFeldPtr& feld : felder()) namen.insert(feld->name);
  return namen;
}

bool PdfBearbeitung::keinArchivMehr() const { return _i->archivVerloren; }

bool PdfBearbeitung::Innen::bringtERechnung(const std::shared_ptr<PdfDocument>& quelle) const {
  const Quelle& q = quellDaten.at(quelle);
  return q.dabei && q.datei && istERechnung(*q.datei);
}

bool PdfBearbeitung::rechnungNurAlsAnhang() const {
  const auto rechnung = [&](const auto& quelle) { return _i->bringtERechnung(quelle); };
  const auto& alle = _i->quellen;
  return alle.size() > 1 && !rechnung(alle.front()) && std::any_of(alle.begin() + 1, alle.end(), rechnung);
}

Vergeben PdfBearbeitung::Innen::vergeben(bool eigeneSeiten) const {
  Vergeben aus{.felder = vergebeneFeldnamen(*eintraege), .ebenen = ebenen, .eigeneSeiten = eigeneSeiten};
  for (const auto& quelle : quellen)
    if (const Quelle& q = quellDaten.at(quelle); q.dabei && !eigeneSeiten) aus.dateien.push_back(q.datei);
  return aus;
}

bool PdfBearbeitung::hatFormular() const {
  return std::ranges::any_of(*_i->eintraege, [](const auto& e) { return !e->felder.empty(); });
}

std::vector<std::string> PdfBearbeitung::rechenfolge() const {
  const std::set<std::string> namen = _i->feldnamen();
  std::set<std::string> genannt;
  std::vector<std::string> folge;
  const auto dazu = [&](const std::string& name) {
    if (genannt.insert(name).second) folge.push_back(name);
  };
  const std::vector<FormFeldPtr> alle = _i->felder();
  for (const auto& name : _i->rechenfolge) {
    if (namen.contains(name)) {
      dazu(name);
    } else if (const auto neu = std::ranges::find(alle, name, &FormFeld::quellName); neu != alle.end()) {
      dazu((*neu)->name);  // it was renamed
    }
  }
  for (const auto& [seite, feld] : alleFelder())
    if (feld->berechnung) dazu(feld->name);
  // Other programs go by this order alone: what a field needs stands before it. Scripts of the form keep their places.
  const std::vector<std::string> reihe = rechenreihe(alle, folge);
  const std::set<std::string> eigene(reihe.begin(), reihe.end());
  auto naechstes = reihe.begin();
  for (std::string& name : folge)
    if (eigene.contains(name)) name = *naechstes++;
  return folge;
}

int64_t PdfBearbeitung::seitenKennung(const std::shared_ptr<PdfDocument>& quelle, int seite) const {
  const auto daten = _i->quellDaten.find(quelle);
  if (daten == _i->quellDaten.end() || seite < 1 || size_t(seite) > daten->second.kennungen.size()) return 0;
  return daten->second.kennungen[size_t(seite - 1)];
}

namespace {

// What there is of a page; nothing when it is whole.
std::vector<Seitenteil> stuecke(const Teilungen& alle, int64_t kennung, const std::set<int64_t>& da) {
  std::vector<Seitenteil> aus;
  const auto hier = alle.find(kennung);
  if (hier == alle.end()) return aus;
  for (const std::vector<Seitenteil>& teilung : hier->second) {
    std::vector<Seitenteil> andere;
    for (const Seitenteil& t : teilung) {
      if (t.kennung == kennung) continue;
      std::vector<Seitenteil> kleinere = stuecke(alle, t.kennung, da);
      if (kleinere.empty() && da.contains(t.kennung)) kleinere.push_back(t);
      andere.insert(andere.end(), kleinere.begin(), kleinere.end());
    }
    if (andere.empty()) continue;  // it was undone
    std::erase_if(aus, [&](const Seitenteil& t) { return t.kennung == kennung; });
    if (da.contains(kennung)) aus.insert(aus.begin(), *std::ranges::find(teilung, kennung, &Seitenteil::kennung));
    aus.insert(aus.end(), andere.begin(), andere.end());
  }
  return aus;
}

}  // namespace

Verlegung PdfBearbeitung::verlegungVon(const std::shared_ptr<PdfDocument>& quelle, int seite) const {
  const auto daten = _i->quellDaten.find(quelle);
  if (daten == _i->quellDaten.end()) return {};
  const auto v = daten->second.verlegt.find(seite - 1);
  return v == daten->second.verlegt.end() ? Verlegung() : v->second;
}

Seitenteile PdfBearbeitung::seitenteile(const SeitenListe& seiten) const {
  Seitenteile aus;
  std::set<int64_t> da;
  std::map<int64_t, Verlegung> verlegt;
  for (const auto& [kennung, i] : linkOrte(*this, seiten)) {
    da.insert(kennung);
    const PdfPage& seite = *seiten[size_t(i)]->seite;
    const Verlegung v = verlegungVon(seite.document(), seite.pageNumber());
    if (!(v == Verlegung())) aus.nachSeite[kennung] = {{.kennung = kennung, .verlegung = verlegt[kennung] = v}};
  }
  for (const auto& [kennung, teilung] : _i->teilungen)
    if (auto hier = stuecke(_i->teilungen, kennung, da); !hier.empty()) {
      for (Seitenteil& t : hier)
        if (const auto v = verlegt.find(t.kennung); v != verlegt.end()) t.verlegung = v->second;
      aus.nachSeite[kennung] = std::move(hier);
    }
  return aus;
}

// Totals follow whatever changes what they count.
void PdfBearbeitung::Innen::summenNachziehen(SeitenListe& liste, const SeitenListe& vorher) const {
  const FeldWerte summen = nachgerechnet(felderVon(vorher), felderVon(liste), rechenfolge);
  if (!summen.empty())
    for (SeitenEintragPtr& e : liste) e = mitWerten(e, summen, true);
}

void PdfBearbeitung::Innen::setzen(SeitenListe liste, const SeitenListe& ausDatei, bool mitSummen) {
  if (mitSummen && !amStueck) summenNachziehen(liste, *eintraege);
  linksNachziehen(liste, *eintraege, fehlendeSeiten, ausDatei);
  vererben(liste);
  if (!imSchritt || !schrittGesichert) {
    rueckgaengig.push_back(eintraege);
    schrittGesichert = imSchritt;
  }
  while (rueckgaengig.size() > maxSchritte) rueckgaengig.pop_front();
  wiederholen.clear();
  eintraege = std::make_shared<const SeitenListe>(std::move(liste));
  mitgebrachtesNachziehen();
  quellenAufraeumen();
}

SeitenStand PdfBearbeitung::Innen::festhalten() {
  std::erase_if(festgehalten, [](const auto& s) { return s.expired(); });
  festgehalten.push_back(eintraege);
  return eintraege;
}

// A failed group must leave nothing half done: its pages are again as they were at its beginning. What the user has
// edited beside it stays, as one undo step.
void PdfBearbeitung::schrittSofort(const std::function<void()>& aktion) {
  if (_i->imSchritt) return aktion();
  Innen::SchrittWache wache(*_i, true);
  aktion();
  SeitenListe liste = eintraege();
  _i->summenNachziehen(liste, *wache.vorher);
  if (liste != eintraege()) _i->eintraege = std::make_shared<const SeitenListe>(std::move(liste));
  wache.gelungen = true;
}

Aufgabe<> PdfBearbeitung::schritt(std::function<Aufgabe<>()> aktion) {
  if (_i->imSchritt) {
    co_await aktion();
    co_return;
  }
  Innen::SchrittWache wache(*_i, false);
  co_await aktion();
  wache.gelungen = true;
}

PdfBearbeitung::Innen::SchrittWache::SchrittWache(Innen& i, bool sofort)
    : i(i), vorher(i.eintraege), rueckgaengig(i.rueckgaengig), wiederholen(i.wiederholen), sofort(sofort) {
  i.imSchritt = true;
  i.amStueck = sofort;
  i.schrittGesichert = false;
}

PdfBearbeitung::Innen::SchrittWache::~SchrittWache() {
  if (!gelungen && i.schrittGesichert) {
    SeitenListe liste = *i.eintraege;
    const auto& ersetzt = i.imSchrittErsetzt;
    for (SeitenEintragPtr& e : liste)
      for (auto alt = ersetzt.find(e); alt != ersetzt.end(); alt = ersetzt.find(e)) e = alt->second;
    if (sofort || liste == *vorher) {
      i.eintraege = vorher;
      i.rueckgaengig = rueckgaengig;
      i.wiederholen = wiederholen;
    } else {
      i.eintraege = std::make_shared<const SeitenListe>(std::move(liste));
    }
    i.mitgebrachtesNachziehen();
  }
  i.imSchrittErsetzt.clear();
  i.imSchritt = i.amStueck = false;
  i.schrittGesichert = false;
}

void PdfBearbeitung::rueckgaengig() {
  if (_i->rueckgaengig.empty() || _i->imSchritt) return;
  _i->wiederholen.push_back(std::exchange(_i->eintraege, _i->rueckgaengig.back()));
  _i->rueckgaengig.pop_back();
  _i->mitgebrachtesNachziehen();
}

void PdfBearbeitung::wiederholen() {
  if (_i->wiederholen.empty() || _i->imSchritt) return;
  _i->rueckgaengig.push_back(std::exchange(_i->eintraege, _i->wiederholen.back()));
  _i->wiederholen.pop_back();
  _i->mitgebrachtesNachziehen();
}

const SeitenStand& PdfBearbeitung::gespeicherteSeiten() const { return _i->gespeichert.eintraege; }

bool PdfBearbeitung::ungespeichert() const {
  return speicherstand() != _i->gespeichert || !vorgemerkteSchwaerzungen(eintraege()).empty();
}

bool PdfBearbeitung::nurSchwaerzungenOffen() const { return ungespeichert() && speicherstand() == _i->gespeichert; }

Aufgabe<std::optional<Dateistand>> PdfBearbeitung::dateiHeute() const {
  constexpr int geduldMs = 5000;  // a drive that does not answer is as good as away
  if (!pfad) co_return std::nullopt;
  const auto stand = co_await hoechstens(geduldMs, amLaufwerk([pfad = *pfad] { return dateistand(pfad); }));
  co_return stand.value_or(std::nullopt);
}

Aufgabe<> PdfBearbeitung::dateiMerken() { _i->datei = co_await dateiHeute(); }
void PdfBearbeitung::dateiMerken(std::optional<Dateistand> stand) { _i->datei = std::move(stand); }
const std::optional<Dateistand>& PdfBearbeitung::dateiDamals() const { return _i->datei; }

Aufgabe<Dateilage> PdfBearbeitung::dateilage() const {
  const auto heute = co_await dateiHeute();
  if (!heute) co_return Dateilage::weg;
  co_return _i->datei && heute->geaendertSeit(*_i->datei) ? Dateilage::veraendert : Dateilage::unveraendert;
}

void PdfBearbeitung::Innen::quellenAufraeumen() {
  if (quellen.size() <= 1) return;
  std::set<std::shared_ptr<PdfDocument>> gebraucht;
  const auto merken = [&](const SeitenStand& stand) {
    if (!stand || gebraucht.size() == quellen.size()) return;
    std::shared_ptr<PdfDocument> zuletzt;
    for (const auto& e : *stand)
      if (auto d = e->seite->document(); d != zuletzt) gebraucht.insert(zuletzt = std::move(d));
  };
  merken(eintraege);
  merken(gespeichert.eintraege);
  std::ranges::for_each(rueckgaengig, merken);
  std::ranges::for_each(wiederholen, merken);
  for (const auto& stand : festgehalten) merken(stand.lock());

  std::set<std::shared_ptr<PdfDocument>> ungebraucht(quellen.begin() + 1, quellen.end());
  std::erase_if(ungebraucht, [&](const auto& q) { return gebraucht.contains(q); });
  std::set<std::shared_ptr<PdfDocument>> kandidaten;
  for (const auto& quelle : ungebraucht) {
    if (!freigabeKandidaten.contains(quelle)) {
      kandidaten.insert(quelle);
      continue;
    }
    if (lesezeichen && quelleDa(quelle))  // its pages were all written anew: what came along stays for good
      for (Lesezeichen& l : *lesezeichen)
        if (l.ziel == SeitenZiel{quelle}) l.ziel = {};
    std::erase(quellen, quelle);
    quellDaten.erase(quelle);
    ueberschriften.erase(quelle);
    starten(quelle->dispose());
  }
  freigabeKandidaten = std::move(kandidaten);
}

}  // namespace ostrel
