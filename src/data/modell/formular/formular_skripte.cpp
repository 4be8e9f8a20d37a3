/*
 * Translates between the properties of a form field and the small scripts that PDF forms carry for
 * display, typing, range and calculation. One half writes such scripts, the other recognises them
 * by pattern and turns them back into field data; none is run here. The two halves depend on each
 * other: wording changed on the writing side must still fit the patterns that read it. Scripts
 * that do other things are searched for the fields they fill in or show, and the bodies of
 * functions they call can be appended so that this search reaches them too.
 */
#include "data/modell/formular/formular_skripte.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <set>
#include <utility>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

// Upper limit for the decimals a script may ask for: with 21, formatLesen gives the field no
// number format at all.
constexpr int MEISTE_STELLEN = 20;

// Programs count "12,5" only when it is kept as "12.5". Fields that are counted and have no format show their comma by
// the first one.
constexpr std::string_view MIT_KOMMA =
    R"re(if (/^-?\d+\.\d+$/.test(event.value)) event.value = String(event.value).replace(".", ",");)re";
// The dots go first, then the comma becomes a dot: "1.234,5" turns into "1234.5". A value without
// a comma, such as "12.5", does not match and stays.
constexpr std::string_view MIT_PUNKT = R"re(if (event.willCommit && /^\s*[-+]?[\d.]*,\d*\s*$/.test(event.value)) )re"
                                       R"re(event.value = event.value.replace(/\./g, "").replace(",", ".");)re";

// Who types "7" into a share means 7 %, and other programs take 700 %.
constexpr std::string_view ALS_ANTEIL =
    " if (event.willCommit && event.value > 1) event.value = +(event.value / 100).toFixed(8);";

// Some programs refuse "1.129,90" and "1,129.90" whole, and take "1.129" for a little more than one.
std::string ohneTausenderzeichen(bool komma, int stellen) {
  // The script tests event.change, the text just being put in: a single typed digit does not
  // match, while a pasted "1.129,90" does and becomes "1129,90".
  const std::string zeichen = komma ? R"re(\.)re" : "[,']", rest = komma ? R"re(,\d*)re" : R"re(\.\d*)re";
  // With a decimal comma and three decimals, "1.129" may itself be a number with a decimal dot.
  // The comma part is then required: "1.129,500" loses its dot, "1.129" keeps it.
  return R"re(if (/^\s*[-+]?\d{1,3}()re" + zeichen + R"re(\d{3})+)re" +
         (komma && stellen == 3 ? rest : "(" + rest + ")?") + R"re(\s*$/.test(event.change)) )re" +
         "event.change = event.change.replace(/" + zeichen + R"re(/g, ""); )re";
}

// A text in quotes of either kind, and a group of them up to the closing bracket: brackets inside the names do not
// count.
const std::string IN_ANFUEHRUNG = R"re((?:"(?:[^"\\]|\\.)*+"|'(?:[^'\\]|\\.)*+'))re";
// `klammer` comes escaped for a pattern, as it stands both in the character class and at the end.
// The possessive *+ gives nothing back, so a quoted name is taken whole or not at all.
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

// Backslashes are doubled before the quotes are escaped; the other way round, the backslash put
// before a quote would be doubled too and the text would end early.
std::string inAnfuehrung(std::string_view name) {
  return "\"" + ersetzt(ersetzt(name, "\\", "\\\\"), "\"", "\\\"") + "\"";
}

std::string ohneAnfuehrung(std::string_view text) {
  std::string name;
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    // A backslash goes only before another backslash or a quote. Other escapes such as "\n" keep
    // theirs, as two characters.
    const bool maskiert = text[i] == '\\' && std::string_view("\\\"'").find(text[i + 1]) != std::string_view::npos;
    name += text[maskiert ? ++i : i];
  }
  return name;
}

std::vector<std::string> namenAus(std::string_view liste) {
  static const Muster muster(IN_ANFUEHRUNG);
  // Matches are given as positions in UTF-16, so names are cut from this copy; the same positions
  // in UTF-8 would be wrong after the first umlaut.
  const std::u16string text = zuUtf16(liste);
  std::vector<std::string> namen;
  for (const MusterTreffer& t : muster.alle(text))
    namen.push_back(ohneAnfuehrung(zuUtf8(std::u16string_view(text).substr(t.von, t.bis - t.von))));
  return namen;
}

// Two decimals, separator style 2 and no currency of its own in a euro field give:
// AFNumber_Format(2, 2, 0, 0, " €", false);
std::string zahlenFormat(const char* funktion, int stellen, const FormFeld& f) {
  const std::string waehrung = f.waehrung.empty() && f.formatArt == "euro" ? " €" : f.waehrung;
  return std::string(funktion) + "(" + std::to_string(stellen) + ", " + std::to_string(f.trenner) + ", 0, 0, " +
         inAnfuehrung(waehrung) + ", " + (f.waehrungDavor ? "true" : "false") + ");";
}

// "\\u20AC", "\\u24", "\\xA3" and "\\200" as scripts write them; the last is the euro as Windows counts it.
std::string mitZeichen(std::string text) {
  static const Muster muster(R"re(\\(?:u([0-9a-fA-F]{2,4})|x([0-9a-fA-F]{2})|([0-3][0-7]{2})))re");
  constexpr unsigned long EURO = 0x80;
  for (auto t = muster.teile(text); !t.empty(); t = muster.teile(text)) {
    // Groups 1 and 2 are hexadecimal and at most one of them is filled, so joining them yields the
    // digits; group 3 is octal. "\200" is 128, which is 0x80 and becomes the euro.
    const unsigned long code = t[3].empty() ? std::stoul(t[1] + t[2], nullptr, 16) : std::stoul(t[3], nullptr, 8);
    text = ersetzt(text, t[0], zeichenUtf8(code == EURO ? U'€' : char32_t(code)));
  }
  return text;
}

// Something that scripts do to a field, at once or by way of a variable.
struct Feldzugriff {
  // `feld` finds getField with the variable it is assigned to and an action that follows directly;
  // `variable` finds the same action on a name. Both are needed for: f = getField("a"); f.value =
  // 1.
  explicit Feldzugriff(const std::string& art)
      : feld("(?:(\\w+)\\s*=\\s*)?[\\w.]*getField\\s*\\(\\s*(" + IN_ANFUEHRUNG + ")\\s*\\)(\\s*\\.\\s*(?:" + art +
             "))?"),
        variable("(\\w+)\\s*\\.\\s*(?:" + art + ")") {}
  Muster feld, variable;
};

std::vector<std::string> felderMit(const Feldzugriff& zugriff, std::string_view skript) {
  if (skript.find("getField") == std::string_view::npos) return {};
  const std::u16string text = zuUtf16(skript);
  // Groups count from 0 here: gruppen[0] is the first bracket of the pattern, whereas teile() puts
  // the whole match at 0 and the first bracket at 1.
  const auto gruppe = [&](const MusterTreffer& t, size_t n) {
    return t.gruppen[n] ? zuUtf8(std::u16string_view(text).substr(t.gruppen[n]->first,
                                                                  t.gruppen[n]->second - t.gruppen[n]->first))
                        : std::string();
  };
  std::vector<std::string> aus;
  try {
    std::set<std::string> variablen;
    for (const MusterTreffer& t : zugriff.variable.alle(text)) variablen.insert(gruppe(t, 0));
    for (const MusterTreffer& t : zugriff.feld.alle(text)) {
      std::string name = ohneAnfuehrung(gruppe(t, 1));
      // A getField without a variable yields an empty name, which `variablen` cannot contain, as
      // its names have at least one character. Variables are compared by name across the whole
      // script, without regard to functions.
      if ((t.gruppen[2] || variablen.contains(gruppe(t, 0))) && std::ranges::count(aus, name) == 0)
        aus.push_back(std::move(name));
    }
  } catch (const MusterFehler&) {
  }
  return aus;
}

}  // namespace

// Yields pairs of key and script: "/F" shows the value, "/K" handles typing, "/V" checks the
// range. The branches exclude each other, and percent comes before plain numbers because it may
// have `nachkomma` as well.
FeldSkripte formatSkripte(const FormFeld& feld) {
  FeldSkripte skripte;
  const auto beide = [&](const std::string& art, const std::string& muster) {
    const std::string wert = "(" + inAnfuehrung(muster) + ");";
    skripte = {{"/F", art + "_FormatEx" + wert}, {"/K", art + "_KeystrokeEx" + wert}};
  };
  const auto getippt = [&](const std::string& skript) {  // many keep the comma of a number as it was typed
    const bool komma = feld.trenner == 2 || feld.trenner == 3;
    // Thousands separators must be gone before the keystroke function sees the input; the comma is
    // turned into a dot after it has run.
    return ohneTausenderzeichen(komma, feld.nachkomma.value_or(2)) + skript +
           (komma ? " " + std::string(MIT_PUNKT) : "");
  };
  if (feld.typ == FeldTyp::datum) {
    if (!feld.formatArt.empty()) beide("AFDate", feld.formatArt);
  } else if (feld.formatArt == "uhrzeit") {
    beide("AFTime", feld.zeitmuster.empty() ? "HH:MM" : feld.zeitmuster);
  } else if (feld.formatArt == "prozent") {
    const std::string wert =
        "(" + std::to_string(feld.nachkomma.value_or(0)) + ", " + std::to_string(feld.trenner) + ");";
    // ALS_ANTEIL comes last, as it compares the value as a number and needs the dot: "7,5" becomes
    // "7.5" and then 0.075. Values up to 1 stay, so "0.5" means 50 %.
    skripte = {{"/F", "AFPercent_Format" + wert},
               {"/K", getippt("AFPercent_Keystroke" + wert) + std::string(ALS_ANTEIL)}};
  } else if (feld.formatArt == "euro" || feld.nachkomma) {
    const int stellen = feld.nachkomma.value_or(2);
    skripte = {{"/F", zahlenFormat("AFNumber_Format", stellen, feld)},
               {"/K", getippt(zahlenFormat("AFNumber_Keystroke", stellen, feld))}};
  } else if (feld.kommazahl) {
    skripte = {{"/F", std::string(MIT_KOMMA)}, {"/K", std::string(MIT_PUNKT)}};
  }
  // Independent of the format above, so a field without one can have a range too. A minimum of 1
  // alone gives AFRange_Validate(true, 1, false, 0);
  if (feld.minimum || feld.maximum) {
    const auto grenze = [](const std::optional<double>& g) {
      return g ? "true, " + jsZahl(*g) : std::string("false, 0");
    };
    skripte.emplace_back("/V", "AFRange_Validate(" + grenze(feld.minimum) + ", " + grenze(feld.maximum) + ");");
  }
  return skripte;
}

std::string berechnungJs(const Berechnung& berechnung, bool auswahl) {
  std::vector<std::string> namen, werte;
  for (const std::string& name : berechnung.felder) {
    namen.push_back(inAnfuehrung(name));
    werte.push_back("getField(" + namen.back() + ").value");
  }
  const std::string js = "AFSimple_Calculate(\"" + berechnung.art + "\", new Array(" + verbunden(namen, ", ") + "));";
  if (!auswahl) return js;
  // Some programs count "Off", and keep the "Express 12,50 €" that a menu shows in place of what it stands for.
  const char* ergebnis = berechnung.art == "SUM"   ? "s"
                         : berechnung.art == "AVG" ? "s / n"
                         : berechnung.art == "PRD" ? "n == w.length ? p : \"\""
                                                   : "\"\"";
  // Runs only when the result is no number. Values without a digit, such as "Off", are skipped,
  // and "Express 12,50 €" counts as 12.50. A product needs a number from every field; MIN and MAX
  // end up empty. berechnungLesen recognises this addition by its beginning, up to "var w = [", so
  // change both together.
  return js + " if (isNaN(event.value)) { var w = [" + verbunden(werte, ", ") +
         R"re(], s = 0, p = 1, n = 0; for (var i = 0; i < w.length; ++i) if (/\d/.test(w[i])) )re"
         R"re({ var z = String(w[i]), m = z.match(/[-+]?\d[\d.,]*/g); if (m.length == 1 && !/%/.test(z)) z = m[0]; )re"
         R"re(if (/^[-+]?[\d.]*,\d*$/.test(z)) z = z.replace(/\./g, "").replace(",", "."); )re"
         "s += Number(z); p *= Number(z); ++n; } event.value = n ? (" +
         ergebnis + ") : \"\"; }";
}

// Compares the whole text: after a change to MIT_KOMMA, fields in files written before would no
// longer be read as `kommazahl`.
bool zeigtKomma(std::string_view skript) { return getrimmt(skript) == MIT_KOMMA; }

void formatLesen(std::string_view skript, FeldDaten& feld) {
  static const Muster uhrzeit("AFTime_Format(?:Ex)?\\(\\s*(?:(\\d)|(" + IN_ANFUEHRUNG + "))");
  // The groups are the kind, the decimals, the separator style, the quoted currency and whether it
  // stands in front. All after the decimals may be absent; the two arguments in between are passed
  // over.
  static const Muster zahl(R"re(AF(Number|Percent)_Format\(\s*(\d+)(?:\s*,\s*([0-4]))?)re"
                           "(?:\\s*,[^,]*,[^,]*,\\s*(" +
                           IN_ANFUEHRUNG + ")\\s*,\\s*(\\w+))?");
  constexpr const char* ZEITEN[] = {"HH:MM", "h:MM tt", "HH:MM:ss", "h:MM:ss tt"};
  feld.kommazahl = zeigtKomma(skript);
  if (const auto t = gefunden(uhrzeit, skript); !t.empty()) {
    feld.formatArt = "uhrzeit";
    // A number picks one of the four patterns, and digits above 3 take the last: AFTime_Format(1)
    // means "h:MM tt".
    feld.zeitmuster = t[1].empty() ? ohneAnfuehrung(t[2]) : ZEITEN[std::min(t[1][0] - '0', 3)];
    return;
  }
  const auto t = gefunden(zahl, skript);
  const std::optional<long long> stellen = t.empty() ? std::nullopt : ganzLesen(t[2]);
  if (!stellen || *stellen > MEISTE_STELLEN) return;
  feld.nachkomma = int(*stellen);
  feld.trenner = t[3].empty() ? 0 : t[3][0] - '0';
  if (t[1] == "Percent") {
    feld.formatArt = "prozent";
    return;
  }
  feld.waehrung = t[4].empty() ? "" : ohneAnfuehrung(mitZeichen(t[4]));
  feld.waehrungDavor = t[5] == "true" || t[5] == "1";
  // Another currency stays in `waehrung` alone and leaves `formatArt` as it was.
  if (feld.waehrung.find("€") != std::string::npos) feld.formatArt = "euro";
}

std::string datumMusterLesen(std::string_view skript) {
  static const Muster eigenes("AFDate_FormatEx\\(\\s*(" + IN_ANFUEHRUNG + ")");
  static const Muster nummer(R"re(AFDate_Format\(\s*(\d+)\s*\))re");
  constexpr const char* NUMMERN[] = {"m/d",         "m/d/yy",       "mm/dd/yy",       "mm/yy",       "d-mmm",
                                     "d-mmm-yy",    "dd-mmm-yy",    "yy-mm-dd",       "mmm-yy",      "mmmm-yy",
                                     "mmm d, yyyy", "mmmm d, yyyy", "m/d/yy h:MM tt", "m/d/yy HH:MM"};
  if (const auto t = gefunden(eigenes, skript); !t.empty()) {
    std::string muster = ohneAnfuehrung(t[1]);
    // Without a small d, m or y it is no date: "HH:MM" has only the capital M of minutes and
    // yields an empty text.
    return muster.find_first_of("dmy") == std::string::npos ? "" : muster;
  }
  const auto t = gefunden(nummer, skript);
  const auto n = t.empty() ? std::nullopt : ganzLesen(t[1]);
  // The number is an index into the table, so 2 means "mm/dd/yy". A number past its end yields an
  // empty text, as does a script without a date.
  return n && size_t(*n) < std::size(NUMMERN) ? NUMMERN[*n] : "";
}

WertBereich bereichLesen(std::string_view skript) {
  static const Muster muster(
      R"re(AFRange_Validate\(\s*(true|false)\s*,\s*(-?[\d.]+)\s*,\s*(true|false)\s*,\s*(-?[\d.]+))re");
  const std::vector<std::string> teile = gefunden(muster, skript);
  if (teile.empty()) return {};
  const std::optional<double> minimum = zahlLesen(teile[2]), maximum = zahlLesen(teile[4]);
  if (!minimum || !maximum) return {};  // "1.2.3" in a foreign script
  // A bound counts only when the flag before it is true; the 0 written for an absent one is
  // dropped here.
  return {teile[1] == "true" ? minimum : std::nullopt, teile[3] == "true" ? maximum : std::nullopt};
}

std::optional<Berechnung> berechnungLesen(std::string_view skript) {
  // Accepts three ways to name the fields: new Array("a", "b"), ["a", "b"] and a single text "a,
  // b". They fill groups 2, 3 and 4, of which at most one is set.
  static const Muster muster(R"re(AFSimple_Calculate\s*\(\s*["'](\w+)["']\s*,\s*(?:new\s+Array\s*\()re" +
                             listeBis("\\)") + "|\\[" + listeBis("\\]") + "|(" + IN_ANFUEHRUNG + "))");
  const std::vector<std::string> teile = gefunden(muster, skript);
  if (teile.empty()) return {};
  // What else the script does with the result is not known here. Many only hide a zero, or what is no number.
  static const Muster sonstNichts(
      R"re(^\s*\)\s*;?\s*(?:if\s*\(\s*event\.value\s*===?\s*0\s*\)\s*\{?\s*event\.value\s*=\s*(?:""|'')\s*;?\s*\}?|if \(isNaN\(event\.value\)\) (?:\{ var w = \[.*|event\.value\s*=\s*(?:""|''|0)\s*;?))?\s*$)re");
  // Only blanks may stand before the call, and what follows must fit `sonstNichts` to its end.
  // Otherwise a script that goes on to add a fee, say, would pass for a plain sum.
  const size_t anfang = skript.find(teile[0]);
  if (!getrimmt(skript.substr(0, anfang)).empty() ||
      gefunden(sonstNichts, skript.substr(anfang + teile[0].size())).empty())
    return {};
  Berechnung berechnung{gross(teile[1]), namenAus(teile[2] + teile[3])};
  if (!teile[4].empty())
    for (const std::string& name : geteilt(ohneAnfuehrung(teile[4]), ",")) berechnung.felder.push_back(getrimmt(name));
  std::erase(berechnung.felder, "");
  // The search alone would also accept parts such as "UM"; together with the length of three, just
  // the five whole names remain.
  const bool bekannt = std::string_view("SUM PRD AVG MIN MAX").find(berechnung.art) != std::string_view::npos;
  if (!bekannt || berechnung.art.size() != 3 || berechnung.felder.empty()) return {};
  return berechnung;
}

std::vector<std::string> geschriebeneFelder(std::string_view skript) {
  // Takes "=", "+=" and the like, but not comparisons: "value == 1" fails at the second equals
  // sign, "value >= 1" at the ">".
  static const Feldzugriff schreibt(R"re(value\s*[-+*/]?=(?!=)|checkThisBox)re");
  return felderMit(schreibt, skript);
}

std::vector<std::string> eingeblendeteFelder(std::string_view skript) {
  // Finds fields that may become visible, also by a condition that has "visible" in one branch.
  // The search stops at a semicolon or the next assignment to display, so that a neighbour's
  // "visible" is not credited to this field. For hidden, anything but true or 1 counts.
  static const Feldzugriff zeigt(
      R"re(display\s*=(?!=)(?:(?!display\s*=(?!=))[^;])*visible|hidden\s*=(?!=)(?!\s*(?:true|1)\b))re");
  return felderMit(zeigt, skript);
}

Skriptfunktionen skriptfunktionen(const std::map<std::string, std::string>& js) {
  static const Muster kopf(R"re(function\s+(\w+)\s*\()re");
  Skriptfunktionen aus;
  for (const auto& [_, skript] : js) try {
      const std::u16string text = zuUtf16(skript);
      const auto stueck = [&](size_t von, size_t bis) {
        return zuUtf8(std::u16string_view(text).substr(von, bis - von));
      };
      const std::vector<MusterTreffer> koepfe = kopf.alle(text);
      for (size_t i = 0; i < koepfe.size(); ++i) {
        const auto [von, bis] = *koepfe[i].gruppen[0];
        // A piece runs from behind the name to the next "function" with a name, or to the end of
        // the script. Braces are not counted, so a named inner function gets its own entry and
        // cuts the outer one short. Of equal names the last one stays.
        aus[stueck(von, bis)] = stueck(bis, i + 1 < koepfe.size() ? koepfe[i + 1].von : text.size());
      }
    } catch (const MusterFehler&) {  // no form needs one that long
    }
  return aus;
}

std::string mitFunktionen(std::string skript, const Skriptfunktionen& funktionen) {
  const auto imWort = [](char c) {
    return c == '_' || (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
  };
  const auto gerufen = [&](const std::string& name) {  // "AFSimple_Calculate(" calls no "Calculate"
    const std::string ruf = name + "(";
    size_t ort = skript.find(ruf);
    while (ort != std::string::npos && ort > 0 && imWort(skript[ort - 1])) ort = skript.find(ruf, ort + 1);
    return ort != std::string::npos;
  };
  std::set<std::string> dabei;
  // Repeats until a round adds nothing, because an appended body may call a function that was
  // already passed over. `dabei` lets each in once, so functions that call each other do not go on
  // forever.
  for (bool mehr = true; std::exchange(mehr, false);)
    for (const auto& [name, inhalt] : funktionen)
      if (!dabei.contains(name) && gerufen(name)) {
        dabei.insert(name);
        skript += "\n" + inhalt;
        mehr = true;
      }
  return skript;
}

// Infinity, NaN and both zeros become "0". Whole numbers below 1e15 are written as integers, so 5
// gives "5" and not "5.0".
std::string jsZahl(double x) {
  if (!std::isfinite(x) || x == 0) return "0";
  const double groesse = std::fabs(x);
  const bool ganz = x == std::trunc(x);
  if (ganz && groesse < 1e15) return std::to_string(static_cast<long long>(x));
  if (groesse >= 1e-6 && groesse < 1e21) return zahlText(x) + (ganz ? ".0" : "");
  char puffer[40];
  // Without a precision this writes the shortest digits that read back as the same double, at most
  // 24 characters, so the buffer suffices.
  const auto r = std::to_chars(puffer, puffer + sizeof puffer, x, std::chars_format::scientific);
  // "1e-07" is "1e-7" in scripts.
  std::string text(puffer, r.ptr);
  // Skips the "e" and its sign, which is always written here. The exponent has at least two
  // digits, so one zero at most has to go: "1e+21" stays as it is.
  const size_t exponent = text.find('e') + 2;
  if (text[exponent] == '0') text.erase(exponent, 1);
  return text;
}

}  // namespace ostrel
