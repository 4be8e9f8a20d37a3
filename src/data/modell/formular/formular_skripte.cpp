#include "data/modell/formular/formular_skripte.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr int MEISTE_STELLEN = 20;

// A text in quotes of either kind, and a group of them up to the closing bracket: brackets inside the names do not
// count.
const std::string IN_ANFUEHRUNG = R"re((?:"(?:[^"\\]|\\.)*+"|'(?:[^'\\]|\\.)*+'))re";
std::string listeBis(const std::string& klammer) {
  return "((?:[^\"'" + klammer + "]|" + IN_ANFUEHRUNG + ")*+)" + klammer;
}

// The match and its groups; none when the pattern does not match.
std::vector<std::string> gefunden(const Muster& muster, std::string_view skript) {
  try {
    return muster.teile(skript);
  } catch (const MusterFehler&) {
    return {};  // no script of a field is as long as that
  }
}

std::string inAnfuehrung(std::string_view name) {
  return "\"" + ersetzt(ersetzt(name, "\\", "\\\\"), "\"", "\\\"") + "\"";
}

std::string ohneAnfuehrung(std::string_view text) {
  std::string name;
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    const bool maskiert = text[i] == '\\' && std::string_view("\\\"'").find(text[i + 1]) != std::string_view::npos;
    name += text[maskiert ? ++i : i];
  }
  return name;
}

std::vector<std::string> namenAus(std::string_view liste) {
  static const Muster muster(IN_ANFUEHRUNG);
  const std::u16string text = zuUtf16(liste);
  std::vector<std::string> namen;
  for (const MusterTreffer& t : muster.alle(text))
    namen.push_back(ohneAnfuehrung(zuUtf8(std::u16string_view(text).substr(t.von, t.bis - t.von))));
  return namen;
}

std::string zahlenFormat(const char* funktion, int stellen, bool punkt, std::string_view waehrung) {
  return std::string(funktion) + "(" + std::to_string(stellen) + (punkt ? ", 1" : ", 3") + ", 0, 0, \"" +
         std::string(waehrung) + "\", false);";
}

}  // namespace

FeldSkripte formatSkripte(const FormFeld& feld) {
  FeldSkripte skripte;
  if (feld.formatArt == "uhrzeit") {
    skripte = {{"/F", "AFTime_FormatEx(\"HH:MM\");"}, {"/K", "AFTime_KeystrokeEx(\"HH:MM\");"}};
  } else if (feld.formatArt == "euro" || feld.nachkomma) {
    const int stellen = feld.nachkomma.value_or(2);
    const char* waehrung = feld.formatArt == "euro" ? " €" : "";
    const bool punkt = feld.formatArt == "punkt";
    skripte = {{"/F", zahlenFormat("AFNumber_Format", stellen, punkt, waehrung)},
               {"/K", zahlenFormat("AFNumber_Keystroke", stellen, punkt, waehrung)}};
  }
  if (feld.minimum || feld.maximum) {
    const auto grenze = [](const std::optional<double>& g) {
      return g ? "true, " + jsZahl(*g) : std::string("false, 0");
    };
    skripte.emplace_back("/V", "AFRange_Validate(" + grenze(feld.minimum) + ", " + grenze(feld.maximum) + ");");
  }
  return skripte;
}

std::string berechnungJs(const Berechnung& berechnung) {
  std::vector<std::string> namen;
  for (const std::string& name : berechnung.felder) namen.push_back(inAnfuehrung(name));
  return "AFSimple_Calculate(\"" + berechnung.art + "\", new Array(" + verbunden(namen, ", ") + "));";
}

std::string formatArtLesen(std::string_view skript) {
  if (skript.find("AFTime") != std::string_view::npos) return "uhrzeit";
  const bool euro = skript.find("AFNumber") != std::string_view::npos && skript.find("€") != std::string_view::npos;
  return euro ? "euro" : "";
}

bool dezimalpunktLesen(std::string_view skript) {
  static const Muster muster(R"re(AFNumber_Format\(\s*\d+\s*,\s*[01]\s*,)re");
  return !gefunden(muster, skript).empty();
}

std::string datumMusterLesen(std::string_view skript) {
  static const Muster eigenes(R"re(AFDate_FormatEx\(\s*["']((?:(?:dd?|mm?|yy|yyyy)(?:[./ -]+|(?=["']))){3})["'])re");
  static const Muster nummer(R"re(AFDate_Format\(\s*(\d+)\s*\))re");
  if (const auto teile = gefunden(eigenes, skript); !teile.empty()) {
    const bool alle =
        std::ranges::all_of(std::string_view("dmy"), [&](char c) { return teile[1].find(c) != std::string::npos; });
    return alle ? teile[1] : std::string();
  }
  const auto teile = gefunden(nummer, skript);
  if (teile.empty()) return {};
  return teile[1] == "1" ? "m/d/yy" : teile[1] == "2" ? "mm/dd/yy" : teile[1] == "7" ? "yy-mm-dd" : "";
}

std::optional<int> nachkommaLesen(std::string_view skript) {
  static const Muster muster(R"re(AFNumber_Format\(\s*(\d+))re");
  const std::vector<std::string> teile = gefunden(muster, skript);
  const std::optional<long long> zahl = teile.empty() ? std::nullopt : ganzLesen(teile[1]);
  if (!zahl || *zahl > MEISTE_STELLEN) return {};
  return int(*zahl);
}

WertBereich bereichLesen(std::string_view skript) {
  static const Muster muster(
      R"re(AFRange_Validate\(\s*(true|false)\s*,\s*(-?[\d.]+)\s*,\s*(true|false)\s*,\s*(-?[\d.]+))re");
  const std::vector<std::string> teile = gefunden(muster, skript);
  if (teile.empty()) return {};
  const std::optional<double> minimum = zahlLesen(teile[2]), maximum = zahlLesen(teile[4]);
  if (!minimum || !maximum) return {};  // "1.2.3" in a foreign script
  return {teile[1] == "true" ? minimum : std::nullopt, teile[3] == "true" ? maximum : std::nullopt};
}

std::optional<Berechnung> berechnungLesen(std::string_view skript) {
  static const Muster muster(R"re(AFSimple_Calculate\s*\(\s*["'](\w+)["']\s*,\s*(?:new\s+Array\s*\()re" +
                             listeBis("\\)") + "|\\[" + listeBis("\\]") + "|(" + IN_ANFUEHRUNG + "))");
  const std::vector<std::string> teile = gefunden(muster, skript);
  if (teile.empty()) return {};
  Berechnung berechnung{gross(teile[1]), namenAus(teile[2] + teile[3])};
  if (!teile[4].empty())
    for (const std::string& name : geteilt(ohneAnfuehrung(teile[4]), ",")) berechnung.felder.push_back(getrimmt(name));
  std::erase(berechnung.felder, "");
  const bool bekannt = std::string_view("SUM PRD AVG MIN MAX").find(berechnung.art) != std::string_view::npos;
  if (!bekannt || berechnung.art.size() != 3 || berechnung.felder.empty()) return {};
  return berechnung;
}

std::string jsZahl(double x) {
  if (!std::isfinite(x) || x == 0) return "0";
  const double groesse = std::fabs(x);
  const bool ganz = x == std::trunc(x);
  if (ganz && groesse < 1e15) return std::to_string(static_cast<long long>(x));
  if (groesse >= 1e-6 && groesse < 1e21) return zahlText(x) + (ganz ? ".0" : "");
  char puffer[40];
  const auto r = std::to_chars(puffer, puffer + sizeof puffer, x, std::chars_format::scientific);
  // "1e-07" is "1e-7" in scripts.
  std::string text(puffer, r.ptr);
  const size_t exponent = text.find('e') + 2;
  if (text[exponent] == '0') text.erase(exponent, 1);
  return text;
}

}  // namespace ostrel
