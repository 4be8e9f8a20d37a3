#include "data/modell/formular/formular_rechnen.h"

#include <algorithm>
#include <cmath>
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

std::optional<int> stellen(const FormFeld& feld) {
  return feld.formatArt == "euro" ? feld.nachkomma.value_or(2) : feld.nachkomma;
}

// Who reads English writes "1,234.50" where the form asks for that. All others have their commas.
bool mitPunkt(const FormFeld& feld) { return feld.formatArt == "punkt" && Sprache::dezimalzeichen() == "."; }

std::optional<double> zahlIn(std::string text, bool punkt) {
  for (char& c : text)
    if (punkt && (c == ',' || c == '.')) c = c == ',' ? '.' : ',';
  return eingabeZahl(text);
}

std::string zahlFuer(const FormFeld& feld, int stellen, double zahl) {
  return mitPunkt(feld) ? festText(zahl, stellen) : zahlMitKomma(stellen, zahl);
}

struct Feldstand {
  std::string text;
  bool punkt = false;  // how it is to be read
};
using Stand = std::unordered_map<std::string, Feldstand>;  // field values while calculating

std::string berechnet(const FormFeld& feld, const Stand& stand) {
  std::vector<double> zahlen;
  bool komma = false, punkt = false;
  for (const std::string& quelle : feld.berechnung->felder) {
    const auto wert = stand.find(quelle);
    if (quelle == feld.name || wert == stand.end()) continue;
    const auto& [text, englisch] = wert->second;
    komma |= text.find(',') != std::string::npos;
    punkt |= text.find('.') != std::string::npos;
    if (const std::optional<double> zahl = zahlIn(text, englisch)) zahlen.push_back(*zahl);
  }
  if (zahlen.empty()) return "";
  const bool mitKomma = komma || !punkt;
  const double zahl = ergebnis(feld.berechnung->art, zahlen);
  if (!stellen(feld) || !std::isfinite(zahl)) return zahlSchreiben(mitKomma, zahl);
  return mitKomma ? zahlFuer(feld, *stellen(feld), zahl) : festText(zahl, *stellen(feld));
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
  return zahlFuer(feld, feld.nachkomma.value_or(grenze == std::floor(grenze) ? 0 : 2), grenze);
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
  for (const auto& [name, wert] : werte) stand[name].text = wert;
  for (const FormFeldPtr& f : felder) {
    const auto ort = stand.try_emplace(f->name, Feldstand{f->wert}).first;
    ort->second.punkt = ort->second.punkt || mitPunkt(*f);
  }
  for (const FormFeld* feld : reihe) {
    std::string neu = berechnet(*feld, stand);
    std::string& alt = stand[feld->name].text;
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
  const std::optional<double> zahl = zahlIn(eingabe, mitPunkt(feld));
  if (!zahl) return {trSpaeter("Bitte eine Zahl eingeben"), {}, eingabe};
  if (feld.minimum && *zahl < *feld.minimum)
    return {trSpaeter("Der Wert muss mindestens {0} sein"), {grenzeText(feld, *feld.minimum)}, eingabe};
  if (feld.maximum && *zahl > *feld.maximum)
    return {trSpaeter("Der Wert darf höchstens {0} sein"), {grenzeText(feld, *feld.maximum)}, eingabe};
  if (const auto n = stellen(feld)) return {"", {}, zahlFuer(feld, *n, *zahl)};
  return {"", {}, getippt};
}

}  // namespace ostrel
