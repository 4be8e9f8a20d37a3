#include "data/modell/formular/formular_rechnen.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <map>
#include <numeric>
#include <unordered_map>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// "1.234" means a thousand here, "0.125" an eighth.
bool istTausender(std::string_view text) {
  if (text.starts_with('-')) text.remove_prefix(1);
  const size_t punkt = text.find('.');
  if (punkt < 1 || punkt > 3 || text[0] == '0' || (text.size() - punkt) % 4 != 0) return false;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool trenner = i >= punkt && (i - punkt) % 4 == 0;
    if (trenner ? text[i] != '.' : text[i] < '0' || text[i] > '9') return false;
  }
  return true;
}

double ergebnis(const std::string& art, const std::vector<double>& zahlen) {
  if (art == "PRD") return std::accumulate(zahlen.begin(), zahlen.end(), 1.0, std::multiplies());
  if (art == "MIN") return *std::min_element(zahlen.begin(), zahlen.end());
  if (art == "MAX") return *std::max_element(zahlen.begin(), zahlen.end());
  const double summe = std::accumulate(zahlen.begin(), zahlen.end(), 0.0);
  return art == "AVG" ? summe / double(zahlen.size()) : summe;
}

using Stand = std::unordered_map<std::string, std::string>;  // field values while calculating

std::string berechnet(const FormFeld& feld, const Stand& stand) {
  std::vector<double> zahlen;
  bool komma = false, punkt = false;
  for (const std::string& quelle : feld.berechnung->felder) {
    const auto wert = stand.find(quelle);
    if (quelle == feld.name || wert == stand.end()) continue;
    komma |= wert->second.find(',') != std::string::npos;
    punkt |= wert->second.find('.') != std::string::npos;
    if (const std::optional<double> zahl = eingabeZahl(wert->second)) zahlen.push_back(*zahl);
  }
  return zahlen.empty() ? "" : zahlSchreiben(komma || !punkt, ergebnis(feld.berechnung->art, zahlen));
}

// The order of the document first, then the calculated fields that it does not name.
std::vector<const FormFeld*> rechenreihe(const std::vector<FormFeldPtr>& felder,
                                         const std::vector<std::string>& folge) {
  std::vector<const FormFeld*> reihe;
  std::unordered_map<std::string_view, const FormFeld*> offen;
  for (const FormFeldPtr& f : felder)
    if (f->berechnung) offen[f->name] = f.get();
  const auto nehmen = [&](const std::string& name) {
    const auto ort = offen.find(name);
    if (ort == offen.end()) return;
    reihe.push_back(ort->second);
    offen.erase(ort);
  };
  for (const std::string& name : folge) nehmen(name);
  for (const FormFeldPtr& f : felder) nehmen(f->name);
  return reihe;
}

std::optional<std::string> uhrzeit(std::string_view text) {
  static const Muster muster("^\\s*([01]?\\d|2[0-3])\\s*[:.h]?\\s*([0-5]\\d)?\\s*$");
  const std::vector<std::string> teile = muster.teile(text);
  if (teile.empty()) return {};
  return (teile[1].size() < 2 ? "0" : "") + teile[1] + ":" + (teile[2].empty() ? "00" : teile[2]);
}

std::string grenzeText(const FormFeld& feld, double grenze) {
  return zahlMitKomma(feld.nachkomma.value_or(grenze == std::floor(grenze) ? 0 : 2), grenze);
}

double ueberschneidung(double a1, double a2, double b1, double b2) { return std::min(a2, b2) - std::max(a1, b1); }

bool gleicheZeile(const PdfRechteck& a, const PdfRechteck& b) {
  return ueberschneidung(a.unten, a.oben, b.unten, b.oben) > std::min(a.hoehe(), b.hoehe()) / 2;
}
bool gleicheSpalte(const PdfRechteck& a, const PdfRechteck& b) {
  return ueberschneidung(a.links, a.rechts, b.links, b.rechts) > std::min(a.breite(), b.breite()) / 2;
}

std::vector<PdfRechteck> verteilt(std::vector<PdfRechteck> rahmen, bool waagerecht) {
  if (rahmen.size() < 3) return rahmen;
  std::vector<size_t> reihe(rahmen.size());
  std::iota(reihe.begin(), reihe.end(), 0);
  std::sort(reihe.begin(), reihe.end(), [&](size_t a, size_t b) {
    return waagerecht ? std::pair(rahmen[a].links, a) < std::pair(rahmen[b].links, b)
                      : std::pair(-rahmen[a].oben, a) < std::pair(-rahmen[b].oben, b);
  });
  const PdfRechteck erster = rahmen[reihe.front()], letzter = rahmen[reihe.back()];
  const auto mass = [&](const PdfRechteck& r) { return waagerecht ? r.breite() : r.hoehe(); };
  double luecke = waagerecht ? letzter.rechts - erster.links : erster.oben - letzter.unten;
  for (const PdfRechteck& r : rahmen) luecke -= mass(r);
  luecke /= double(rahmen.size() - 1);
  double ort = waagerecht ? erster.links : erster.oben;
  for (const size_t i : reihe) {
    PdfRechteck& r = rahmen[i];
    const double schritt = mass(r) + luecke;
    r = waagerecht ? r.verschoben(ort - r.links, 0) : r.verschoben(0, ort - r.oben);
    ort += waagerecht ? schritt : -schritt;
  }
  return rahmen;
}

}  // namespace

std::optional<double> eingabeZahl(std::string_view text) {
  std::string t = verbunden(woerter(text), "");
  for (const char* zeichen : {"€", "$", "%"}) t = ersetzt(t, zeichen, "");
  for (size_t i; (i = kleinAscii(t).find("eur")) != std::string::npos;) t.erase(i, 3);
  const size_t punkt = t.rfind('.'), komma = t.rfind(',');
  if (punkt != std::string::npos && komma != std::string::npos) {
    t = punkt < komma ? ersetzt(ersetzt(t, ".", ""), ",", ".") : ersetzt(t, ",", "");
  } else if (komma != std::string::npos) {
    t = ersetzt(t, ",", ".");
  } else if (punkt != std::string::npos && istTausender(t)) {
    t = ersetzt(t, ".", "");
  }
  return zahlLesen(t);
}

std::string zahlSchreiben(bool komma, double zahl) {
  if (!std::isfinite(zahl)) return "";
  const std::string text = zahlText(zahl, 2);
  return komma ? ersetzt(text, ".", ",") : text;
}

std::string zahlMitKomma(int stellen, double zahl) { return ersetzt(festText(zahl, stellen), ".", ","); }

FeldWerte neuBerechnen(const std::vector<FormFeldPtr>& felder, FeldWerte werte, const std::vector<std::string>& folge) {
  const std::vector<const FormFeld*> reihe = rechenreihe(felder, folge);
  if (reihe.empty()) return werte;
  Stand stand;
  for (const auto& [name, wert] : werte) stand[name] = wert;
  for (const FormFeldPtr& f : felder) stand.try_emplace(f->name, f->wert);
  for (const FormFeld* feld : reihe) {
    std::string neu = berechnet(*feld, stand);
    std::string& alt = stand[feld->name];
    if (neu == alt) continue;
    alt = neu;
    werte.setzen(feld->name, std::move(neu));
  }
  return werte;
}

FeldPruefung feldWertPruefen(const FormFeld& feld, std::string_view text) {
  const std::string eingabe(text), getippt = getrimmt(text);
  if (feld.typ != FeldTyp::text || !feld.hatFormat() || getippt.empty()) return {"", {}, eingabe};
  if (feld.formatArt == "uhrzeit") {
    const std::optional<std::string> zeit = uhrzeit(text);
    if (!zeit) return {trSpaeter("Bitte eine Uhrzeit eingeben (z. B. 14:30)"), {}, eingabe};
    return {"", {}, *zeit};
  }
  const std::optional<double> zahl = eingabeZahl(text);
  if (!zahl) return {trSpaeter("Bitte eine Zahl eingeben"), {}, eingabe};
  if (feld.minimum && *zahl < *feld.minimum)
    return {trSpaeter("Der Wert muss mindestens {0} sein"), {grenzeText(feld, *feld.minimum)}, eingabe};
  if (feld.maximum && *zahl > *feld.maximum)
    return {trSpaeter("Der Wert darf höchstens {0} sein"), {grenzeText(feld, *feld.maximum)}, eingabe};
  if (feld.nachkomma || feld.formatArt == "euro") return {"", {}, zahlMitKomma(feld.nachkomma.value_or(2), *zahl)};
  return {"", {}, getippt};
}

std::vector<PdfRechteck> rahmenAusrichten(std::vector<PdfRechteck> rahmen, size_t bezug, std::string_view modus) {
  if (rahmen.size() < 2 || bezug >= rahmen.size()) return rahmen;
  if (modus == "verteilen_h" || modus == "verteilen_v") return verteilt(std::move(rahmen), modus == "verteilen_h");
  const PdfRechteck b = rahmen[bezug];
  const bool breite = modus == "breite" || modus == "groesse", hoehe = modus == "hoehe" || modus == "groesse";
  for (PdfRechteck& r : rahmen) {
    if (modus == "links") r = r.verschoben(b.links - r.links, 0);
    if (modus == "rechts") r = r.verschoben(b.rechts - r.rechts, 0);
    if (modus == "oben") r = r.verschoben(0, b.oben - r.oben);
    if (modus == "unten") r = r.verschoben(0, b.unten - r.unten);
    if (modus == "mitte_h") r = r.verschoben(b.mitte().x - r.mitte().x, 0);
    if (modus == "mitte_v") r = r.verschoben(0, b.mitte().y - r.mitte().y);
    if (breite) r.rechts = r.links + b.breite();
    if (hoehe) r.oben = r.unten + b.hoehe();
  }
  return rahmen;
}

std::vector<FormFeldPtr> tabFolge(const std::vector<FormFeldPtr>& felder, bool spalten) {
  // Overlapping fields can make this order contradict itself. Sorting a list then still ends with all fields in it.
  std::list<FormFeldPtr> reihe(felder.begin(), felder.end());
  reihe.sort([&](const FormFeldPtr& fa, const FormFeldPtr& fb) {
    const PdfRechteck &a = fa->rechteck, &b = fb->rechteck;
    const bool nachLinks = spalten ? !gleicheSpalte(a, b) : gleicheZeile(a, b);
    return nachLinks ? a.links < b.links : a.oben > b.oben;
  });
  return {reihe.begin(), reihe.end()};
}

std::string freierFeldname(std::string_view basis, const Feldnamen& vergeben) {
  for (int n = 1;; ++n) {
    std::string name = std::string(basis) + std::to_string(n);
    if (!vergeben.contains(name)) return name;
  }
}

FeldAblage& FeldAblage::instanz() {
  static FeldAblage ablage;
  return ablage;
}

void FeldAblage::setzen(std::vector<FormFeldPtr> felder) {
  _felder = std::move(felder);
  _eingefuegt = 0;
}

std::vector<FormFeldPtr> FeldAblage::holen(Feldnamen vergeben, std::optional<PdfPunkt> ziel) {
  if (leer()) return {};
  PdfPunkt versatz;
  if (ziel) {
    versatz = *ziel - _felder[0]->rechteck.ecken()[0];
  } else {
    ++_eingefuegt;
    versatz = PdfPunkt{12, -12} * _eingefuegt;
  }
  std::vector<FormFeldPtr> aus;
  std::map<std::string, std::string> gruppen;  // radio buttons stay one choice
  for (const FormFeldPtr& feld : _felder) {
    std::string name = freierFeldname(feld->name, vergeben);
    if (feld->typ == FeldTyp::optionsfeld) name = gruppen.try_emplace(feld->name, std::move(name)).first->second;
    aus.push_back(feld->kopie([&](FeldDaten& f) {
      f.name = std::move(name);
      f.wert = feld->leer();
      f.rechteck = f.rechteck.verschoben(versatz.x, versatz.y);
      f.neu = true;
      f.umgebaut = false;
      f.quellName.clear();
      f.quellRechteck.reset();
      f.mitText.reset();
      f.quelle = nullptr;
    }));
    vergeben.insert(aus.back()->name);
  }
  return aus;
}

}  // namespace ostrel
