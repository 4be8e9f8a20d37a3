/*
 * Works out the totals of a form and translates numbers between four shapes: what is typed, what
 * the field keeps, what is shown, and what stands in a file. Rechenblatt indexes the fields by
 * name and puts the calculations in an order where sources come first. A Stand holds the current
 * value of each name; rechnen walks the order, writes every new result into the Stand so that
 * later totals see it, and collects the changes as FeldWerte. The fields themselves are not
 * altered: callers get values to set, or copies. Rechenblatt keeps plain pointers, so the list of
 * fields has to outlive it.
 */
#include "data/modell/formular/formular_rechnen.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>
#include <iterator>
#include <numeric>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "grund/betrag.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Empty means the field has no number format. A "euro" field without a count of its own gets 2.
std::optional<int> stellen(const FormFeld& feld) {
  return feld.formatArt == "euro" ? feld.nachkomma.value_or(2) : feld.nachkomma;
}

bool istZahlenfeld(const FormFeld& feld) { return feld.typ == FeldTyp::text && stellen(feld).has_value(); }
// Limits alone say nothing of how a number is written.
bool schreibtFrei(const FormFeld& feld) {
  // Not the opposite of istZahlenfeld: a text field with a format but no decimals, such as a time,
  // is neither.
  return feld.typ == FeldTyp::text && !feld.nachkomma && feld.formatArt.empty();
}
// Styles 2 and 3 write a comma, the others a point; gezeigterWert picks the thousands mark from
// the same number. A field that is no number field follows the language of the program.
char dezimalzeichen(const FormFeld& feld) {
  if (!istZahlenfeld(feld)) return Sprache::dezimalzeichen()[0];
  return feld.trenner == 2 || feld.trenner == 3 ? ',' : '.';
}

// By the words of its maker.
bool fragtGeburtstag(const FormFeld& feld) {
  // The long stems may stand inside a word, so "Geburtsdatum" is found. The short ones need a
  // non-letter on both sides, or "geb" would be found in "Gebühr".
  static const Muster woerter(
      "geburt|geboren|birth|naiss|nacimi|nasci|doğum|urodz|(?<!\\p{L})(?:geb(?:dat|tag)?|dob|née?|nat[oa])(?!\\p{L})",
      {.ohneGrossKlein = true});
  return woerter.suchen(zuUtf16(feld.name + " " + feld.hinweis)).has_value();
}

// Expects a number written with a point. Without one it comes back unchanged.
std::string mitZeichen(std::string zahl, char dezimal) {
  if (const size_t punkt = zahl.find('.'); punkt != std::string::npos) zahl[punkt] = dezimal;
  return zahl;
}

// As the field keeps it. A share of hundred is kept as a fraction.
std::string zahlFuer(const FormFeld& feld, int stellen, double zahl) {
  // Two more places because of the division by 100: 12.5 % with one decimal is 0.125, which needs
  // three. The fraction keeps its point whatever mark the field shows.
  if (feld.formatArt == "prozent") return zahlText(zahl, stellen + 2);
  return mitZeichen(festText(zahl, stellen), dezimalzeichen(feld));
}

// "12,5 m²", "0,8 W/(m²K)", "ca. 3 Std.": a number with its unit. "2 x 40" and "12 S" say something else.
std::optional<Betrag> mengeLesen(const std::string& wert) {
  // The first group is the number. A unit of one letter has to be in the short list, a longer one
  // starts with a letter or a currency sign and holds no digit, except 2 or 3 as in "m2". "12 S"
  // fails on the list, "2 x 40" on the blank and digits after the letter.
  static const Muster menge(
      "^(?:(?i:ca|circa|etwa|rund|about|approx|environ)\\.?\\s+|[~≈]\\s*)?([^\\p{L}°]*\\d)\\s*"
      "(?:[mgltWKh]|[\\p{L}°€$£][^\\d\\s]+|\\p{L}[^\\d\\s]*[23][^\\d\\s]*)?$");
  // The strict reading comes first; the pattern sees just what that refuses, and its number goes
  // through betragLesen again.
  if (auto betrag = betragLesen(wert)) return betrag;
  const std::vector<std::string> teile = menge.teile(getrimmt(wert));
  return teile.empty() ? std::nullopt : betragLesen(teile[1]);
}

// What files keep goes by one rule: the last mark is the decimal one. Only in fields without a format people wrote the
// number as they liked. Who multiplies by "19 %" means the share, who adds up "60 %" and "40 %" does not.
std::optional<Betrag> betragIn(const FormFeld& feld, const std::string& wert, bool faktor = false) {
  // Free text may carry units and keeps both readings of its marks. Menus, buttons and number
  // fields are read strictly.
  const bool frei = feld.typ == FeldTyp::text && !istZahlenfeld(feld);
  auto betrag = frei ? mengeLesen(wert) : betragLesen(wert);
  if (!betrag) return betrag;
  // Both readings are divided, so a later choice between them still gives a share: "19 %" becomes
  // 0.19. In a percent field a plain "0.19" has no sign and stays as it is.
  if (betrag->einheit == "%" && (faktor || feld.formatArt == "prozent")) {
    betrag->wert /= 100;
    if (betrag->gruppiert) *betrag->gruppiert /= 100;
  }
  // The second reading is kept here, because one value alone cannot settle it; the caller compares
  // it with the other sources.
  if (frei) return betrag;
  // From here on there is one reading. A number field names its own mark, other kinds of field
  // name none.
  betrag->gruppiert.reset();
  betrag->dezimal = istZahlenfeld(feld) ? dezimalzeichen(feld) : '\0';
  return betrag;
}

// As one works it out on paper. Binary numbers miss half a cent by a hair: 11 × 0,015 is 0,165, and a bill says 0,17.
double genau(double zahl) {
  // A double holds any decimal number of 15 digits faithfully, so rounding there removes the noise
  // of the arithmetic and no real digits: 0.16499999999999998 becomes 0.165. Where the text cannot
  // be read back, the number stays as it was.
  constexpr int ZIFFERN = 15;
  char puffer[32];
  const auto r = std::to_chars(puffer, std::end(puffer), zahl, std::chars_format::general, ZIFFERN);
  return zahlLesen({puffer, r.ptr}).value_or(zahl);
}

// The list must not be empty: MIN and MAX dereference the found element and AVG divides by the
// count. berechnet returns before that. An unknown kind is added up like a sum.
double ergebnis(const std::string& art, const std::vector<double>& zahlen) {
  if (art == "PRD") return std::accumulate(zahlen.begin(), zahlen.end(), 1.0, std::multiplies());
  if (art == "MIN") return *std::min_element(zahlen.begin(), zahlen.end());
  if (art == "MAX") return *std::max_element(zahlen.begin(), zahlen.end());
  const double summe = std::accumulate(zahlen.begin(), zahlen.end(), 0.0);
  return art == "AVG" ? summe / double(zahlen.size()) : summe;
}

// The fields of a form by their names, and what their calculations need.
class Rechenblatt {
 public:
  explicit Rechenblatt(const std::vector<FormFeldPtr>& felder) {
    for (const FormFeldPtr& f : felder) {
      // A name can have several places in a form. The first stands for it, while the calculation
      // is taken from the first place that has one, which may be another.
      if (_felder.try_emplace(f->name, f.get()).second) _reihe.push_back(f.get());
      if (f->berechnung) _gerechnet.try_emplace(f->name, f.get());
    }
    // Needs its own pass: quellenVon looks up names and prefixes among the fields, so these have
    // to be complete.
    for (const auto& [name, feld] : _gerechnet) _quellen[name] = quellenVon(*feld);
  }

  // This and the next two throw std::out_of_range for a name they do not know; rechenfeld and
  // quellen know only names with a calculation.
  const FormFeld& feld(const std::string& name) const { return *_felder.at(name); }
  const FormFeld& rechenfeld(const std::string& name) const { return *_gerechnet.at(name); }
  const std::vector<std::string>& quellen(const std::string& name) const { return _quellen.at(name); }
  bool rechnet(const std::string& name) const { return _gerechnet.contains(name); }
  bool unvollstaendig(const FormFeld& ziel) const {  // it counts a field that is not there
    return std::ranges::any_of(ziel.berechnung->felder, [&](const std::string& name) {
      return !_felder.contains(name) &&
             std::ranges::none_of(_reihe, [&](const FormFeld* f) { return f->name.starts_with(name + "."); });
    });
  }

  // Whatever rests on a script that is not run; the buttons of a calculator do not. Who has just typed what the script
  // would work out gets the totals that count it: forms close them, and nobody else could fill them in.
  bool ungewiss(const std::string& name, const std::set<std::string>& getippte = {}) const {
    // Walks from the field back through its sources, and their sources. The set of seen names ends
    // the walk where calculations need each other.
    std::vector<std::string> offen{name};
    std::unordered_set<std::string> gesehen;
    bool skript = false;
    while (!offen.empty()) {
      const std::string n = std::move(offen.back());
      offen.pop_back();
      if (!gesehen.insert(n).second) continue;
      if (getippte.contains(n)) return false;
      // Finding a script does not end the walk, since a typed field further back still turns the
      // answer to false.
      skript = skript || feld(n).fremdeRechnung;
      if (const auto q = _quellen.find(n); q != _quellen.end())
        offen.insert(offen.end(), q->second.begin(), q->second.end());
    }
    return skript;
  }

  // Sorts the calculations so that sources come before what counts them, and otherwise keeps the
  // wished order. Wished: total, net, tax; total needs both others, tax needs net. Only net is
  // ready at first, then tax, then total.
  std::vector<std::string> reihe(const std::vector<std::string>& folge) const {
    std::vector<std::string> wunsch;
    std::unordered_map<std::string, size_t> platz;
    // Drops names without a calculation and repeated ones; platz remembers the position, which
    // serves as the number of the calculation below.
    const auto dazu = [&](const std::string& name) {
      if (_gerechnet.contains(name) && platz.try_emplace(name, wunsch.size()).second) wunsch.push_back(name);
    };
    for (const std::string& name : folge) dazu(name);
    // Calculations missing from the wished order follow in the order of the fields, so none is
    // left out.
    for (const FormFeld* f : _reihe) dazu(f->name);
    std::vector<size_t> fehlen(wunsch.size());
    std::vector<std::vector<size_t>> danach(wunsch.size());
    for (size_t i = 0; i < wunsch.size(); ++i)
      for (const std::string& quelle : quellen(wunsch[i]))
        if (const auto q = platz.find(quelle); q != platz.end()) {
          // A source listed twice is counted twice here and entered twice in danach, so the
          // countdown below still ends at exactly 0.
          ++fehlen[i];
          danach[q->second].push_back(i);
        }
    // Sorted sets, so the first element is the one that was wished earliest.
    std::set<size_t> bereit, offen;
    for (size_t i = 0; i < wunsch.size(); ++i) (fehlen[i] ? offen : bereit).insert(i);
    std::vector<std::string> aus;
    while (!bereit.empty() || !offen.empty()) {
      // With nothing ready but some still open, the rest goes round in a circle or hangs on one.
      // Taking the first open one breaks the circle and guarantees an end.
      std::set<size_t>& woher = bereit.empty() ? offen : bereit;  // what needs each other keeps its order
      const size_t i = *woher.begin();
      woher.erase(woher.begin());
      aus.push_back(wunsch[i]);
      // One taken out of a circle early is no longer in offen when its count reaches 0; the result
      // of erase keeps it from being put out twice.
      for (const size_t j : danach[i])
        if (--fehlen[j] == 0 && offen.erase(j)) bereit.insert(j);
    }
    return aus;
  }

 private:
  // A name without a field of its own stands for all fields below it.
  std::vector<std::string> quellenVon(const FormFeld& ziel) const {
    // The target itself is left out, or a total would count its own old value. Names listed twice
    // stay twice and count twice.
    std::vector<std::string> aus;
    for (const std::string& name : ziel.berechnung->felder) {
      if (_felder.contains(name)) {
        if (name != ziel.name) aus.push_back(name);
        continue;
      }
      // With the point in the prefix "pos" takes in "pos.1" and "pos.2", but not "position". A
      // name that matches nothing adds no source.
      for (const FormFeld* f : _reihe)
        if (f->name.starts_with(name + ".") && f->name != ziel.name) aus.push_back(f->name);
    }
    return aus;
  }

  std::unordered_map<std::string, const FormFeld*> _felder, _gerechnet;
  std::vector<const FormFeld*> _reihe;
  std::unordered_map<std::string, std::vector<std::string>> _quellen;
};

using Stand = std::unordered_map<std::string, std::string>;  // values by names

bool rechnet(const FormFeldPtr& feld) { return feld->berechnung.has_value(); }

// Nothing when none of its sources is there, or not all factors: then it is not ours to say.
std::optional<std::string> berechnet(const Rechenblatt& blatt, const FormFeld& ziel, const Stand& stand) {
  // Two kinds of nothing: no value leaves the field as it is, an empty text clears it.
  const std::vector<std::string>& quellen = blatt.quellen(ziel.name);
  const bool produkt = ziel.berechnung->art == "PRD";
  // A sum may do without a field that is missing from the form, a product would be wrong.
  if (quellen.empty() || (produkt && blatt.unvollstaendig(ziel))) return {};
  // Some forms turn "19 %" into a share themselves, by a factor of 0.01.
  const bool anteile = produkt && std::ranges::none_of(quellen, [&](const std::string& quelle) {
                         const FormFeld& f = blatt.feld(quelle);
                         const auto betrag = betragIn(f, stand.at(quelle));
                         return betrag && betrag->wert == 0.01 && f.formatArt != "prozent";
                       });
  std::vector<Betrag> betraege;
  for (const std::string& quelle : quellen)
    if (auto betrag = betragIn(blatt.feld(quelle), stand.at(quelle), anteile)) betraege.push_back(*betrag);
  // Sources without a readable amount are skipped in sums, averages, MIN and MAX; a product needs
  // every one.
  if (betraege.empty() || (produkt && betraege.size() < quellen.size())) return "";  // a price is missing yet
  // One mark for all sources together, so that an amount with two readings is read like its
  // neighbours: with a comma, "1.250" counts as 1250.
  const char dezimal = dezimalzeichenAus(betraege, Sprache::dezimalzeichen()[0]);
  std::vector<double> zahlen;
  for (const Betrag& b : betraege) zahlen.push_back(b.mit(dezimal).wert);
  const double zahl = genau(ergebnis(ziel.berechnung->art, zahlen));
  // A product too large for a double clears the field instead of writing "inf".
  if (!std::isfinite(zahl)) return "";
  // A target without a number format gets the mark its sources use.
  return stellen(ziel) ? zahlFuer(ziel, *stellen(ziel), zahl) : mitZeichen(zahlText(zahl, 2), dezimal);
}

// The values as calculations see them, those in werte before the ones the fields hold. Every name
// of the form gets an entry, which the calls of at() elsewhere rely on.
Stand standVon(const std::vector<FormFeldPtr>& felder, const FeldWerte& werte) {
  Stand stand;
  for (const FormFeldPtr& f : felder) {
    const std::string* neu = werte.finden(f->name);
    const std::string wert = f->fuerAndere(neu ? f->passend(*neu) : f->wert);
    // For text the first place of a name decides. For buttons each place has its own state, so one
    // that is not "Off" replaces what an earlier place said.
    if (const auto [ort, erstes] = stand.try_emplace(f->name, wert); !erstes && f->istAuswahl() && wert != "Off")
      ort->second = wert;  // the button that is on
  }
  return stand;
}

// What the places of each field say together.
struct Aussage {
  // The common value, or that of the first button that is on.
  std::string wert;
  // einig: every place holds the same value. an: some button is on. knoepfe: the first place is an
  // option button.
  bool einig = true, an = false, knoepfe = false;
};
std::unordered_map<std::string, Aussage> aussagen(const std::vector<FormFeldPtr>& felder) {
  std::unordered_map<std::string, Aussage> aus;
  for (const FormFeldPtr& f : felder) {
    const auto [ort, erstes] =
        aus.try_emplace(f->name, Aussage{.wert = f->wert, .knoepfe = f->typ == FeldTyp::optionsfeld});
    Aussage& a = ort->second;
    a.einig = a.einig && a.wert == f->wert;
    // exchange lets only the first button that is on set the value; later ones do not replace it.
    if (f->an() && !std::exchange(a.an, true)) a.wert = f->wert;
  }
  return aus;
}

// Pages that come back may have an older value than the field has by now, and those that go may take the chosen button
// along.
FeldWerte vereinigt(const std::vector<FormFeldPtr>& vorher, const std::vector<FormFeldPtr>& felder) {
  // Compares what the places of each name said before with what they say now, and returns only the
  // names that need a value set.
  const auto damals = aussagen(vorher);
  FeldWerte aus;
  for (const auto& [name, jetzt] : aussagen(felder)) {
    const auto alt = damals.find(name);
    // A new group whose places name a choice while no button is on: the button that belongs to it
    // is not there.
    if (alt == damals.end() && jetzt.knoepfe && jetzt.einig && !jetzt.an && !jetzt.wert.empty() && jetzt.wert != "Off")
      aus.setzen(name, "Off");  // a page came without that of the chosen one
    // A name without one clear value before gives nothing to restore.
    if (alt == damals.end() || !alt->second.einig) continue;
    // Places that disagree now get the earlier value, except where a button is on now and none was
    // before. Where they agree on the old choice but its button is gone, the group is switched
    // off.
    if (!jetzt.einig)
      aus.setzen(name, jetzt.an && !alt->second.an ? jetzt.wert : alt->second.wert);
    else if (alt->second.an && !jetzt.an && jetzt.wert == alt->second.wert)
      aus.setzen(name, "Off");
  }
  return aus;
}

// "1.045,20" as "1045,20"
std::string ohneGruppen(const std::string& zahl, char dezimal) {
  // Each alternative repeats one and the same mark, so "1.234,567" is a group and decimals, not
  // two groups. The first digit is 1 to 9, which keeps "0.125" a fraction.
  static const Muster gruppen(
      "^\\s*([-+]?[1-9]\\d{0,2})((?:\\.\\d{3})+|(?:,\\d{3})+|(?:[' \u00A0\u202F]\\d{3})+)"
      "((?:[.,]\\d+)?)\\s*$");
  const std::vector<std::string> teile = gruppen.teile(zahl);
  // One group of three behind the decimal mark is a fraction: "1.250" stays with a point as the
  // mark and becomes "1250" with a comma. Two groups, as in "1.234.567", can only be thousands.
  if (teile.empty() || (teile[2].size() == 4 && teile[2][0] == dezimal)) return zahl;
  std::string ziffern = teile[2];
  // Goes byte by byte, which also removes the blanks that take several bytes in UTF-8.
  std::erase_if(ziffern, [](char c) { return c < '0' || c > '9'; });
  return teile[1] + ziffern + teile[3];
}

// Where a field has no format, other programs read "1.045,20" as no number, and "1.250" as a little more than one: what
// is typed there and counted by a total goes without such marks.
void gruppenEntfernen(const Rechenblatt& blatt, const std::vector<FormFeldPtr>& felder, const Stand& damals,
                      Stand& stand, FeldWerte& werte) {
  // First collects the free, uncalculated sources of all totals, each name once, then settles one
  // decimal mark for them, and only then rewrites.
  std::set<std::string> quellen;
  std::vector<Betrag> betraege;
  for (const FormFeldPtr& ziel : felder) {
    if (!ziel->berechnung) continue;
    for (const std::string& name : blatt.quellen(ziel->name)) {
      const FormFeld& f = blatt.feld(name);
      if (!schreibtFrei(f) || f.berechnung || !quellen.insert(name).second) continue;
      if (const auto betrag = betragIn(f, stand.at(name))) betraege.push_back(*betrag);
    }
  }
  const char dezimal = dezimalzeichenAus(betraege, Sprache::dezimalzeichen()[0]);
  for (const std::string& name : quellen) {
    const auto alt = damals.find(name);
    std::string& wert = stand.at(name);
    // Values that did not change, or whose name is new, stay as they were written.
    if (alt == damals.end() || alt->second == wert) continue;
    // Set in both, so that the totals and the file go by the same text.
    if (std::string neu = ohneGruppen(wert, dezimal); neu != wert) werte.setzen(name, wert = std::move(neu));
  }
}

// `ergebnis` says what a field is to be; nothing: it stays.
void rechnen(const Rechenblatt& blatt, Stand& stand, const std::vector<std::string>& folge, FeldWerte& werte,
             const std::function<std::optional<std::string>(const FormFeld&)>& ergebnis,
             const std::set<std::string>& getippte = {}) {
  // `ergebnis` must read the same `stand` that is changed here: a total of totals depends on the
  // results just stored.
  for (const std::string& name : blatt.reihe(folge)) {
    if (blatt.ungewiss(name, getippte)) continue;
    std::optional<std::string> neu = ergebnis(blatt.rechenfeld(name));
    // Unchanged results stay out of werte, so for the callers that start with none it holds only
    // differences.
    if (!neu || *neu == stand[name]) continue;
    stand[name] = *neu;
    werte.setzen(name, std::move(*neu));
  }
}

// "9", "14.30", "930", "17 Uhr", "17 Uhr 15": a time of day without its pattern.
std::optional<Datum> uhrzeit(std::string_view text) {
  // Hours are tried with two digits first, then with one: "1430" is 14:30, "930" is 9:30, and
  // "123" becomes 1:23, because "12" would leave a single digit for the minutes. "24" does not
  // match.
  static const Muster muster("^\\s*([01]?\\d|2[0-3])\\s*(?:[:.h]|[Uu]hr)?\\s*([0-5]\\d)?\\s*(?:[Uu]hr|h)?\\s*$");
  const std::vector<std::string> teile = muster.teile(text);
  if (teile.empty()) return {};
  using namespace std::chrono;
  // The day is a filler; only the time of day is read from the text.
  return Datum{2000y / 1 / 1, hours(*ganzLesen(teile[1])) + minutes(teile[2].empty() ? 0 : *ganzLesen(teile[2]))};
}

// Percent fields keep a fraction with a point, so they have no comma even where they show one.
bool hatKomma(const FormFeld& feld) {
  return istZahlenfeld(feld) ? feld.formatArt != "prozent" && dezimalzeichen(feld) == ',' : feld.kommazahl;
}

// Of a number in a field that has a comma, digit by digit.
std::string mitMarke(const FormFeld& feld, std::string wert, char alt, char neu) {
  constexpr const char* ZIFFERN = "0123456789";
  // Accepts an optional minus, digits, one mark `alt` and digits again: "-12,5" becomes "-12.5". A
  // second mark, a blank or a unit leaves the text untouched.
  const size_t ort = wert.find_first_not_of(ZIFFERN, wert.starts_with('-') ? 1 : 0);
  const bool zahl = ort != wert.npos && wert[ort] == alt && wert.find_first_not_of(ZIFFERN, ort + 1) == wert.npos;
  if (zahl && hatKomma(feld)) wert[ort] = neu;
  return wert;
}

std::string grenzeText(const FormFeld& feld, double grenze) {
  // Limits of percent fields are fractions like their values, so 0.19 is named as 19%.
  if (feld.formatArt == "prozent") return mitZeichen(zahlText(grenze * 100, 6), dezimalzeichen(feld)) + "%";
  // Without a count of its own, a whole limit is written without decimals and another with two.
  const int n = feld.nachkomma.value_or(grenze == std::floor(grenze) ? 0 : 2);
  return mitZeichen(festText(grenze, n), dezimalzeichen(feld));
}

}  // namespace

std::vector<std::string> rechenreihe(const std::vector<FormFeldPtr>& felder, const std::vector<std::string>& folge) {
  return Rechenblatt(felder).reihe(folge);
}

std::vector<std::string> ungerechneteFelder(const std::vector<FormFeldPtr>& felder,
                                            const std::set<std::string>& ausgefuellte) {
  const Rechenblatt blatt(felder);
  std::set<std::string> ziele;
  // Targets of a script count when the field itself is worked out by a script, or when the user
  // has filled in the field the script hangs on.
  for (const FormFeldPtr& f : felder)
    if (f->fremdeRechnung || ausgefuellte.contains(f->name)) ziele.insert(f->skriptZiele.begin(), f->skriptZiele.end());
  std::vector<std::string> aus;
  for (const FormFeldPtr& f : felder) {
    // Outdated are such targets, and calculations that rest on a script somewhere back in their
    // sources. Names in `ausgefuellte` are left out, and each name is put out once.
    const bool alt = ziele.contains(f->name) || ((f->fremdeRechnung || f->berechnung) && blatt.ungewiss(f->name));
    if (alt && !ausgefuellte.contains(f->name) && std::ranges::count(aus, f->name) == 0) aus.push_back(f->name);
  }
  return aus;
}

std::vector<FormFeldPtr> ungezaehlteFelder(const std::vector<FormFeldPtr>& felder) {
  if (std::ranges::none_of(felder, &rechnet)) return {};
  const Rechenblatt blatt(felder);
  std::set<std::string> quellen;  // a name may stand for all fields below it
  for (const FormFeldPtr& f : felder)
    if (f->berechnung) quellen.insert(blatt.quellen(f->name).begin(), blatt.quellen(f->name).end());
  std::vector<FormFeldPtr> aus;
  for (const FormFeldPtr& f : felder) {
    // A button that is off chose nothing, so its words are not looked at.
    const bool gewaehlt = f->typ == FeldTyp::menue || f->typ == FeldTyp::liste || f->an();  // "Menu 2 for 45.50"
    const std::string wert = f->typ == FeldTyp::text || gewaehlt ? f->fuerAndere(f->wert) : "";
    const bool ziffern = wert.find_first_of("0123456789") != std::string::npos;
    // The order matters: digits are checked before the name is used up, so a button that is off
    // does not hide a later one of the same name that is on. "12 S" in a counted text field is
    // reported, "12 m²" is not.
    if (ziffern && quellen.erase(f->name) > 0 && !betragIn(*f, wert)) aus.push_back(f);
  }
  return aus;
}

// The given values come back with the changed totals added. A form without calculations returns
// them untouched.
FeldWerte neuBerechnen(const std::vector<FormFeldPtr>& felder, FeldWerte werte, const std::vector<std::string>& folge) {
  if (std::ranges::none_of(felder, &rechnet)) return werte;
  const Rechenblatt blatt(felder);
  Stand stand = standVon(felder, werte);
  rechnen(blatt, stand, folge, werte, [&](const FormFeld& ziel) { return berechnet(blatt, ziel, stand); });
  return werte;
}

FeldWerte leereSummen(const std::vector<FormFeldPtr>& felder, const std::vector<std::string>& folge) {
  // An empty form may be printed and filled in with a pen.
  const auto ausgefuellt = [](const FormFeldPtr& f) {
    // Some visible, writable field must differ from its empty state; calculated ones do not count
    // as filled in.
    return !f->berechnung && !f->nurLesen && f->zuSehen() && !f->wert.empty() && f->wert != f->leer();
  };
  if (std::ranges::none_of(felder, &rechnet) || std::ranges::none_of(felder, ausgefuellt)) return {};
  FeldWerte aus;
  // Started without values, neuBerechnen returns only names of fields in this form, so the search
  // below finds one each time.
  for (const auto& [name, wert] : neuBerechnen(felder, {}, folge)) {
    const auto betrag = betragLesen(wert);  // many forms hide a zero
    const std::string alt = getrimmt((*std::ranges::find(felder, name, &FormFeld::name))->wert);
    const bool leer = alt.empty() || alt == "NaN";  // some programs add up nothing where a comma was typed
    if (betrag && betrag->wert != 0 && leer) aus.setzen(name, wert);
  }
  return aus;
}

std::vector<FormFeldPtr> anteilsmenues(const std::vector<FormFeldPtr>& felder) {
  std::vector<FormFeldPtr> aus;
  if (std::ranges::none_of(felder, &rechnet)) return aus;
  const Rechenblatt blatt(felder);
  // Factors of products alone: in a sum "19 %" is no share.
  std::set<std::string> faktoren;
  for (const FormFeldPtr& f : felder)
    if (f->berechnung && f->berechnung->art == "PRD")
      faktoren.insert(blatt.quellen(f->name).begin(), blatt.quellen(f->name).end());
  std::ranges::copy_if(felder, std::back_inserter(aus), [&](const FormFeldPtr& f) {
    // Menus that have codes already are passed over. One option with a percent sign and a
    // different code is enough.
    return f->typ == FeldTyp::menue && f->codes.empty() && faktoren.contains(f->name) &&
           std::ranges::any_of(f->optionen,
                               [](const std::string& o) { return o.ends_with('%') && optionscode(o) != o; });
  });
  return aus;
}

FeldWerte falscheSummen(const std::vector<FormFeldPtr>& felder, const std::vector<std::string>& folge) {
  FeldWerte aus;
  for (const auto& [name, wert] : neuBerechnen(felder, {}, folge)) {
    const FormFeldPtr& f = *std::ranges::find(felder, name, &FormFeld::name);
    const auto alt = betragIn(*f, f->wert);
    // An empty total belongs to leereSummen. A zero where the calculation gives nothing counts as
    // empty too.
    const bool leer = getrimmt(f->wert).empty() || (wert.empty() && alt && alt->wert == 0);
    const FormFeldPtr neu = f->kopie([&](FeldDaten& d) { d.wert = wert; });
    // Compares what a reader sees, not the kept text: "12,5" and "12,50" show the same in a field
    // with two decimals.
    if (!leer && gezeigterWert(*neu) != gezeigterWert(*f)) aus.setzen(name, wert);
  }
  return aus;
}

FeldWerte nachgerechnet(const std::vector<FormFeldPtr>& vorher, const std::vector<FormFeldPtr>& felder,
                        const std::vector<std::string>& folge) {
  // Compares pointers. Fields are replaced by copies when they change, so equal lists mean that
  // nothing happened.
  if (felder == vorher) return {};
  // Comes first, because the Stand below has to start from values the places of a name agree on.
  FeldWerte aus = vereinigt(vorher, felder);
  if (std::ranges::none_of(felder, &rechnet)) return aus;
  const Rechenblatt alt(vorher), blatt(felder);
  const Stand damals = standVon(vorher, {});
  Stand stand = standVon(felder, aus);
  gruppenEntfernen(blatt, felder, damals, stand, aus);
  // One changed value of a field that was there before has every total checked again. Otherwise
  // only those touched by added, removed or changed fields are.
  const bool ausgefuellt = std::ranges::any_of(stand, [&](const auto& f) {
    const auto da = damals.find(f.first);
    return da != damals.end() && da->second != f.second;
  });
  std::set<std::string> getippte;  // in place of a script, or cut with its value and put back
  for (const auto& [name, wert] : stand) {
    const auto da = damals.find(name);
    if (blatt.feld(name).fremdeRechnung && !wert.empty() && (da == damals.end() || da->second != wert))
      getippte.insert(name);
  }
  const auto warDa = [&](const std::string& name) { return damals.contains(name); };
  const auto ergebnis = [&](const FormFeld& ziel) -> std::optional<std::string> {
    const std::vector<std::string>& quellen = blatt.quellen(ziel.name);
    const bool hier = alt.rechnet(ziel.name), fehlt = hier && alt.quellen(ziel.name) != quellen;
    // For a total that was calculated before: other sources, another calculation or another value.
    // The test of `fehlt` has to stand before damals.at, which throws for a source that was not
    // there. A calculation that is new here counts if the field is new or if it or a source was
    // known before; a total that came along with its own sources keeps its value.
    const bool anders =
        hier ? fehlt || alt.rechenfeld(ziel.name).berechnung != ziel.berechnung ||
                   std::ranges::any_of(quellen, [&](const auto& q) { return damals.at(q) != stand.at(q); })
             : ziel.neu || warDa(ziel.name) || std::ranges::any_of(quellen, warDa);
    if (!ausgefuellt && !anders) return {};
    // Without a result the total stays, unless its sources changed; then the old number would
    // stand for fields that are gone, and it is cleared.
    std::optional<std::string> neu = berechnet(blatt, ziel, stand);
    return neu || !fehlt ? neu : "";  // it rests on what is gone
  };
  rechnen(blatt, stand, folge, aus, ergebnis, getippte);
  return aus;
}

// One row of a table. Its totals are worked out where the row gives enough for that, and otherwise
// taken as written. The names in the row must belong to the form, or the lookup throws.
FeldWerte zeileBerechnen(std::vector<FormFeldPtr> felder, FeldWerte zeile, const std::vector<std::string>& folge) {
  const Rechenblatt blatt(felder);
  // gesagt: names whose value comes from the row or follows from it. eigene: totals the row states
  // and nothing replaces.
  std::unordered_set<std::string> gesagt, eigene;
  for (const auto& [name, wert] : zeile)
    if (!wert.empty() && !blatt.feld(name).berechnung) gesagt.insert(name);
  const auto steht = [&](const std::string& name) { return gesagt.contains(name); };
  const auto fehlt = [&](const std::string& name) {
    const std::string* wert = zeile.finden(name);
    return !steht(name) && (wert ? *wert : blatt.feld(name).wert).empty();
  };
  // In the order of calculation, so that a total that follows counts as said for the next one.
  for (const std::string& name : blatt.reihe(folge)) {
    const std::vector<std::string>& quellen = blatt.quellen(name);
    const bool produkt = blatt.rechenfeld(name).berechnung->art == "PRD";
    // One stated source is enough for a sum, a product needs every factor. With 3 pieces, no price
    // and a total of 45 the 45 stays; with a price of 15 it is worked out.
    const bool folgt = std::ranges::any_of(quellen, steht) && !(produkt && std::ranges::any_of(quellen, fehlt));
    const std::string* wert = zeile.finden(name);
    if (wert && !folgt) eigene.insert(name);
    if (folgt || (wert && !wert->empty())) gesagt.insert(name);
  }
  Stand stand = standVon(felder, zeile);
  // Measured against the form before the row, so only what the row changes loses its thousands
  // marks.
  gruppenEntfernen(blatt, felder, standVon(felder, {}), stand, zeile);
  // Without its calculation the field is an ordinary value, which other totals can still count.
  // `blatt` points at the replaced fields and must not be used after this; neuBerechnen builds its
  // own.
  for (FormFeldPtr& f : felder)
    if (eigene.contains(f->name)) f = f->kopie([](FeldDaten& d) { d.berechnung.reset(); });
  return neuBerechnen(felder, std::move(zeile), folge);
}

std::string gezeigterWert(const FormFeld& feld) {
  if (feld.typ == FeldTyp::schaltflaeche) return feld.beschriftung.empty() ? "OK" : feld.beschriftung;
  if (feld.kennwort) {
    std::string punkte;
    // One dot for each code point, not for each byte.
    for (size_t i = zuUtf32(feld.wert).size(); i > 0; --i) punkte += "•";
    return punkte;
  }
  const auto betrag = istZahlenfeld(feld) ? betragIn(feld, feld.wert) : std::nullopt;
  if (!betrag) return feld.auswahlText(feld.wert);
  const bool prozent = feld.formatArt == "prozent";
  // Works without the sign, which goes before the currency later. genau comes before the rounding,
  // or a hair below half a cent would round down.
  std::string zahl =
      mitZeichen(festText(genau(std::fabs(betrag->wert) * (prozent ? 100 : 1)), *stellen(feld)), dezimalzeichen(feld));
  const char* gruppe = feld.trenner == 0 ? "," : feld.trenner == 2 ? "." : feld.trenner == 4 ? "'" : "";
  // Goes left from the decimal mark, or from the end without one: in "1234567,50" it inserts at 4,
  // then at 1, for "1.234.567,50". Three digits or fewer get no mark.
  for (size_t i = std::min(zahl.find(dezimalzeichen(feld)), zahl.size()); i > 3;) zahl.insert(i -= 3, gruppe);
  // A value that rounds to zero loses its minus: -0.004 shows as 0.00.
  const bool minus = betrag->wert < 0 && zahl.find_first_of("123456789") != std::string::npos;
  return (minus ? "-" : "") + (feld.waehrungDavor ? feld.waehrung : "") + zahl +
         (feld.waehrungDavor ? "" : feld.waehrung) + (prozent ? "%" : "");
}

std::string dateiWert(const FormFeld& feld, std::string wert) {
  if (feld.kommazahl && !istZahlenfeld(feld)) wert = ohneGruppen(wert, ',');
  // Files get a point. Only a plain number in a field with a comma changes, so a difference to
  // `wert` below means that this happened.
  std::string aus = mitMarke(feld, wert, ',', '.');
  // With three or more decimals in the format, three digits after the point are expected and need
  // no extra zero.
  const auto betrag = aus != wert && stellen(feld).value_or(0) < 3 ? betragLesen(aus) : std::nullopt;
  return betrag && betrag->gruppiert ? aus + "0" : aus;  // "1.125" is a thousand to people, "1.1250" has one reading
}
// The way back from dateiWert. `gezeigt` is the text shown for the field and helps where the value
// has two readings.
std::string wertAusDatei(const FormFeld& feld, std::string wert, std::string_view gezeigt) {
  const bool betragsfeld = istZahlenfeld(feld) && *stellen(feld) < 3 && feld.formatArt != "prozent";
  const auto betrag = betragsfeld || feld.kommazahl ? betragLesen(wert) : std::nullopt;
  // No amount to weigh, or only one reading: the point simply becomes the comma of the field.
  if (!betrag || !betrag->gruppiert) return mitMarke(feld, std::move(wert), '.', ',');
  if (!betragsfeld) {  // "1,250" there, or "1.250" in a program without scripts
    std::string mitKomma = mitMarke(feld, wert, '.', ',');
    // The point was a decimal one only if the shown text has a comma in its place; otherwise the
    // text stays as it is.
    return getrimmt(gezeigt) == mitKomma ? mitKomma : wert;
  }
  const auto seite = betragLesen(gezeigt);
  // Where nothing shown can be read, only a field for whole numbers that people fill in takes
  // "1.250" as 1250.
  const bool getippt = *stellen(feld) == 0 && !feld.berechnung && !feld.fremdeRechnung;
  // Shown as "1.250,00" in a field with a comma, "1.250" from the file matches its grouped reading
  // and becomes "1250".
  if (seite ? seite->mit(dezimalzeichen(feld)).wert == *betrag->gruppiert : getippt)
    return zahlText(*betrag->gruppiert, 0);
  return mitMarke(feld, std::move(wert), '.', ',');
}

// What stands in the field while it is edited: no thousands marks or currency, and the decimals
// the value has, not those of the format. A kept 0.125 in a percent field becomes "12,5%" or
// "12.5%".
std::string feldEingabe(const FormFeld& feld) {
  const auto betrag = istZahlenfeld(feld) ? betragIn(feld, feld.wert) : std::nullopt;
  if (!betrag) return feld.auswahlText(feld.wert);
  if (feld.formatArt == "prozent") return mitZeichen(zahlText(betrag->wert * 100, 6), dezimalzeichen(feld)) + "%";
  return mitZeichen(festText(betrag->wert, betrag->stellen), dezimalzeichen(feld));
}

bool zeigtGerundet(const FormFeld& feld) {
  const auto betrag = istZahlenfeld(feld) ? betragIn(feld, feld.wert) : std::nullopt;
  if (!betrag) return false;
  // Writes the value as the format would and reads it again. The tolerance keeps binary noise from
  // counting as rounding.
  const auto gezeigt = betragIn(feld, zahlFuer(feld, *stellen(feld), betrag->wert));
  return gezeigt && std::fabs(gezeigt->wert - betrag->wert) > 1e-9;
}

// The decimal mark of what is typed is that of the field. But "1.250" in an English form is a thousand to a German:
// where two decimals show, nobody types three. In a field for whole numbers "1.200" is no 1.2 to anybody.
static char getippteMarke(const FormFeld& feld, const Betrag& betrag, const std::string& text) {
  // Only here can a group of three be a thousand; with three decimals, or a share, it may well be
  // a fraction.
  const bool wenigeStellen = istZahlenfeld(feld) && *stellen(feld) < 3 && feld.formatArt != "prozent";
  if (!wenigeStellen || !betrag.gruppiert || text == feldEingabe(feld))  // a look into the field changes nothing
    return dezimalzeichen(feld);
  const char eigene = Sprache::dezimalzeichen()[0];
  // "1.200" would be 1.2, so the other mark is taken and 1200 remains. "1.000" is whole in both
  // readings and goes on to the next line.
  if (*stellen(feld) == 0 && betrag.wert != std::trunc(betrag.wert)) return betrag.dezimal == '.' ? ',' : '.';
  // A mark foreign to the user's language groups thousands: for a German "1.250" gives 1250. If it
  // is their own, the field decides.
  return betrag.dezimal != eigene ? eigene : dezimalzeichen(feld);
}

// An empty message means accepted, with the text to keep in `wert`. With a message the input comes
// back as typed. An empty input passes for every field.
FeldPruefung feldWertPruefen(const FormFeld& feld, std::string_view text) {
  const std::string eingabe(text), getippt = getrimmt(text);
  if (feld.typ == FeldTyp::datum && !getippt.empty()) {
    const std::string_view muster = feld.formatArt.empty() ? DATUM_MUSTER : feld.formatArt;
    // Rewritten into the pattern of the field first, then read with it; a field that asks for a
    // birthday gets another latest day.
    const std::string datum = datumWie(muster, getippt, spaetesterTag(datumVon(jetzt()), fragtGeburtstag(feld)));
    if (datumLesen(datum, muster)) return {"", {}, datum};
    const Datum beispiel{std::chrono::year(2027) / 12 / 31};
    return {trSpaeter("Bitte ein Datum eingeben (z. B. {0})"), {datumSchreiben(beispiel, muster)}, eingabe};
  }
  if (feld.kommazahl && !feld.hatFormat() && !betragLesen(getippt))  // hours that a total counts
    if (const auto zahl = gemischteZahlLesen(getippt))
      return {"", {}, mitZeichen(zahlText(zahl->wert, zahl->stellen), ',')};
  if (feld.typ != FeldTyp::text || !feld.hatFormat() || getippt.empty()) return {"", {}, eingabe};
  if (feld.formatArt == "uhrzeit") {
    const std::string muster = feld.zeitmuster.empty() ? "HH:MM" : feld.zeitmuster;
    // From strict to loose: the pattern of the field, then the clock with am and pm, then bare
    // forms such as "930".
    auto zeit = datumLesen(getippt, muster);
    if (!zeit) zeit = datumLesen(getippt, "h:MM tt");
    if (!zeit) zeit = uhrzeit(text);
    if (!zeit) return {trSpaeter("Bitte eine Uhrzeit eingeben (z. B. 14:30)"), {}, eingabe};
    return {"", {}, datumSchreiben(*zeit, muster)};
  }
  const bool prozent = feld.formatArt == "prozent";
  std::optional<Betrag> betrag = betragLesen(getippt);
  if (!betrag) betrag = gemischteZahlLesen(getippt);  // "7½" hours
  if (!betrag) return {trSpaeter("Bitte eine Zahl eingeben"), {}, eingabe};
  // Fixes one of the two readings before the limits are compared, or "1.250" could be tested as
  // 1.25 and kept as 1250.
  const Betrag gemeint = betrag->mit(getippteMarke(feld, *betrag, getippt));
  // One division of a whole number instead of two roundings: 12.5 gives 12500000 / 1e8 = 0.125.
  // Limits are compared with this fraction.
  const double zahl = prozent ? std::round(gemeint.wert * 1e6) / 1e8 : gemeint.wert;  // 1.1 / 100 is more than 0.011
  if (feld.minimum && zahl < *feld.minimum)
    return {trSpaeter("Der Wert muss mindestens {0} sein"), {grenzeText(feld, *feld.minimum)}, eingabe};
  if (feld.maximum && zahl > *feld.maximum)
    return {trSpaeter("Der Wert darf höchstens {0} sein"), {grenzeText(feld, *feld.maximum)}, eingabe};
  // The format rounds what is shown, never what was typed: 12000 pieces at 0,035 are 420.
  const std::string ziffern = zahlText(gemeint.wert, gemeint.stellen);
  const size_t punkt = ziffern.find('.');
  // For "0,035" this is 3, so a field with two decimals keeps 0,035 and shows it rounded.
  const int getippte = punkt == std::string::npos ? 0 : int(ziffern.size() - punkt - 1);
  if (const auto n = stellen(feld)) return {"", {}, zahlFuer(feld, std::max(*n, getippte), zahl)};
  return {"", {}, betragLesen(getippt) ? getippt : mitZeichen(ziffern, dezimalzeichen(feld))};  // totals read no "7½"
}

namespace {

// Two entries of one price stay words: nobody could tell which of them was chosen.
FormFeldPtr mitPreisen(const FormFeldPtr& menue) {
  const std::vector<std::string>& alte = menue->codes.empty() ? menue->optionen : menue->codes;
  std::vector<std::string> codes;
  // Stops at the shorter list. An entry whose code differs from its words keeps that code; the
  // others get the price in their words.
  for (size_t i = 0; i < menue->optionen.size() && i < alte.size(); ++i)
    codes.push_back(alte[i] == menue->optionen[i] ? optionspreis(alte[i]) : alte[i]);
  // Returns the same pointer, by which a caller can tell that nothing changed.
  if (codes == alte || std::set(codes.begin(), codes.end()).size() < codes.size()) return menue;
  return menue->kopie([&](FeldDaten& d) {
    d.codes = std::move(codes);
    // passend has to know the new codes already, so the old choice and the default are translated
    // by a field built from them.
    const FormFeld neu(d);
    d.wert = neu.passend(d.wert);
    d.standardwert = neu.passend(d.standardwert);
    d.umgebaut = !d.neu;
  });
}

}  // namespace

// Prepares a field for being counted by `summe`. Where nothing applies, or its content would not
// fit, the same pointer comes back.
FormFeldPtr alsSummand(const FormFeldPtr& feld, const FormFeld& summe) {
  const FormFeld& f = *feld;
  const bool gezaehlt = summe.berechnung && std::ranges::count(summe.berechnung->felder, f.name) > 0;
  if (gezaehlt && f.typ == FeldTyp::menue && !f.eigeneWorte) return mitPreisen(feld);
  if (gezaehlt && f.istAuswahl())  // "3,50" for delivery
    return f.kopie([&](FeldDaten& d) {
      // Percentages keep their sign, since betragIn needs it to see a share. The three texts
      // change by the same rule, so the chosen button still matches its export value.
      for (std::string* wert : {&d.exportwert, &d.wert, &d.standardwert})
        if (!wert->ends_with('%')) *wert = optionscode(*wert);
      d.umgebaut = d.umgebaut || (!d.neu && d.exportwert != f.exportwert);
    });
  if (!gezaehlt || !schreibtFrei(f) || f.berechnung || f.fremdeRechnung || f.mehrzeilig || f.kennwort || f.kamm)
    return feld;
  // The field stays free text and only learns that its numbers have a comma. A flag already set is
  // never taken back.
  const auto wieGetippt = [&] {
    return f.kopie([&](FeldDaten& d) {
      d.kommazahl = d.kommazahl || dezimalzeichen(summe) == ',';
      d.umgebaut = d.umgebaut || (!d.neu && d.kommazahl != f.kommazahl);
    });
  };
  // Pieces are no euros, and a mark is no mean.
  if (!istZahlenfeld(summe) || summe.berechnung->art == "PRD" || summe.berechnung->art == "AVG") return wieGetippt();
  // The number format of the total is taken over, but not its limits or its calculation.
  FeldDaten d = f;
  d.formatArt = summe.formatArt;
  d.nachkomma = summe.nachkomma;
  d.trenner = summe.trenner;
  d.waehrung = summe.waehrung;
  d.waehrungDavor = summe.waehrungDavor;
  d.umgebaut = !d.neu;
  const FormFeld neu(d);
  // Current value and default both have to pass the new format. If one is refused, the field stays
  // as it was and the copy is dropped.
  for (std::string* text : {&d.wert, &d.standardwert}) {
    FeldPruefung p = feldWertPruefen(neu, *text);
    if (!p.meldung.empty()) return feld;
    *text = std::move(p.wert);
    const FormFeldPtr danach = neu.kopie([&](FeldDaten& x) { x.wert = *text; });
    if (zeigtGerundet(*danach)) return wieGetippt();  // 99,95 in a total of whole euros is no 100
  }
  return neuesFeld(std::move(d));
}

}  // namespace ostrel
