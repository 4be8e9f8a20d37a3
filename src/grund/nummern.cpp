/*
 * Turns a search term with numbers into a pattern that also finds its other spellings. nummerLesen
 * tries address, date, court file, amount, numbers among words, and finally telephone or long
 * number; the order decides what an ambiguous term is. For most kinds a reader takes the term
 * apart into a small struct and a second function writes the pattern from it. With zumErsetzen the
 * patterns are narrower, since a wrong hit would change the text. aehnlicheNummern is the looser
 * search for related numbers. Terms are expected folded to lower case, as the patterns are.
 */
#include "grund/nummern.h"

#include <algorithm>

#include "grund/betrag.h"
#include "grund/lesetext.h"
#include "grund/text.h"

namespace ostrel {

// Entry 0 is January. The names go into patterns unquoted and are also split at "|", so none may
// contain a character with a meaning there. "Januar" may stand before "January" because
// datumsMuster allows no letter after a name.
const std::array<std::string_view, 12> MONATSNAMEN{
    "Januar|Jänner|January|janvier|janv|enero|ene|gennaio|gen|janeiro|stycznia|Ocak|Jan|"
    "січня|января|януари|ianuarie|januari|ledna|Ιανουαρίου|يناير|كانون الثاني|"
    "siječnja|januara|јануара|január|ינואר|בינואר",
    "Februar|February|février|févr|febrero|febbraio|fevereiro|fev|lutego|Şubat|Feb|"
    "лютого|февраля|февруари|februarie|februari|února|Φεβρουαρίου|فبراير|شباط|"
    "veljače|februara|фебруара|február|פברואר|בפברואר",
    "März|Maerz|March|mars|marzo|março|marca|Mart|Mrz|Mär|Mar|"
    "березня|марта|март|martie|maart|března|Μαρτίου|مارس|آذار|"
    "ožujka|március|מרץ|במרץ",
    "April|avril|avr|abril|abr|aprile|kwietnia|Nisan|Apr|"
    "квітня|апреля|април|aprilie|dubna|Απριλίου|أبريل|ابريل|نيسان|"
    "travnja|aprila|априла|április|אפריל|באפריל",
    "Mai|May|mayo|maggio|mag|maio|maja|Mayıs|"
    "травня|мая|май|mei|května|Μαΐου|مايو|أيار|"
    "svibnja|маја|május|מאי|במאי",
    "Juni|June|juin|junio|giugno|giu|junho|czerwca|Haziran|Jun|"
    "червня|июня|юни|iunie|června|Ιουνίου|يونيو|حزيران|"
    "lipnja|јуна|június|יוני|ביוני",
    "Juli|July|juillet|juil|julio|luglio|lug|julho|lipca|Temmuz|Jul|"
    "липня|июля|юли|iulie|července|Ιουλίου|يوليو|تموز|"
    "srpnja|јула|július|יולי|ביולי",
    "August|août|agosto|ago|sierpnia|Ağustos|Aug|"
    "серпня|августа|август|augustus|srpna|Αυγούστου|أغسطس|اغسطس|آب|"
    "kolovoza|avgusta|augusti|augusztus|אוגוסט|באוגוסט",
    "September|septembre|septiembre|settembre|setembro|set|września|Eylül|Sept|Sep|"
    "вересня|сентября|септември|septembrie|září|Σεπτεμβρίου|سبتمبر|أيلول|"
    "rujna|septembra|септембра|szeptember|ספטמבר|בספטמבר",
    "Oktober|October|octobre|octubre|ottobre|ott|outubro|out|października|Ekim|Okt|Oct|"
    "жовтня|октября|октомври|octombrie|října|Οκτωβρίου|أكتوبر|اكتوبر|تشرين الأول|"
    "oktobra|октобра|október|אוקטובר|באוקטובר",
    "November|novembre|noviembre|novembro|listopada|Kasım|Nov|"
    "листопада|ноября|ноември|noiembrie|listopadu|Νοεμβρίου|نوفمبر|تشرين الثاني|"
    "studenoga|studenog|novembra|новембра|נובמבר|בנובמבר",
    "Dezember|December|décembre|déc|diciembre|dicembre|dic|dezembro|grudnia|Aralık|Dez|Dec|"
    "грудня|декабря|декември|decembrie|prosince|Δεκεμβρίου|ديسمبر|كانون الأول|"
    "prosinca|decembra|децембра|דצמבר|בדצמבר"};

namespace {

// What parts the groups of a number: "DE89 3704 0044", "(0341) / 555-0123", "01.23.45".
constexpr std::string_view GRUPPENZEICHEN = " -/().'";
// LUECKE must allow the same characters as GRUPPENZEICHEN: what ohneGruppen strips from the term
// has to be permitted again in the text.
const std::string LUECKE = "[ \\-/().']{0,4}", DAVOR = "(?<![\\p{L}\\p{N}])";

// "Kd4711 0815 22": letters may stand beside it, no digits.
std::string ganze(std::string_view muster) { return "(?<!\\p{N})" + std::string(muster) + "(?!\\p{Nd})"; }

// The characters are not quoted, so only digits and plain letters may come in here.
std::string inGruppen(std::string_view nummer) {
  std::string aus;
  for (const char c : nummer) aus.append(aus.empty() ? "" : LUECKE) += c;
  return aus;
}

bool ziffer(char16_t c) { return c >= u'0' && c <= u'9'; }
bool ohneZiffern(std::u16string_view begriff) { return std::ranges::none_of(begriff, ziffer); }

bool nurZiffern(std::string_view t) { return !t.empty() && t.find_first_not_of("0123456789") == t.npos; }

std::string ohneGruppen(std::string nummer) {
  std::erase_if(nummer, [](char c) { return GRUPPENZEICHEN.find(c) != GRUPPENZEICHEN.npos; });
  return nummer;
}

// An empty alternative would match everywhere, so those are dropped; if none is left, the result
// is empty too. There are no brackets around it: whoever appends something must add them.
std::string einsVon(const std::vector<std::string>& muster) {
  std::vector<std::string> da = muster;
  std::erase(da, "");
  return verbunden(da, "|");
}

// ---------------------------------------------------------------- dates

struct Tag {
  int tag = 0, monat = 0;
  std::string jahr{};  // the century may be missing
  bool jahrVorn = false;
};

std::string monatsnamen(int monat) { return zuUtf8(gefaltet(zuUtf16(MONATSNAMEN[size_t(monat - 1)]))); }

// Compares whole names, folded like the term. The 0 for an unknown word makes tagLesen refuse the
// date.
int monatAus(const std::string& name) {
  for (int m = 1; m <= 12; ++m)
    if (std::ranges::count(geteilt(monatsnamen(m), "|"), name)) return m;
  return 0;
}

std::optional<Tag> tagLesen(std::string_view text) {
  // The \2 demands the same separator twice, so "2024-03/12" is no date. A day in front with
  // slashes is not read at all, as its order is open; a year of two digits is accepted only after
  // dots.
  static const Muster TMJ("^(\\d\\d?)\\. ?(\\d\\d?)\\. ?(\\d{4}|\\d\\d)$"), STRICHE("^(\\d\\d?)-(\\d\\d?)-(\\d{4})$"),
      JMT("^(\\d{4})([-/.])(\\d\\d)\\2(\\d\\d)$"),
      NAME("^(\\d\\d?)(?:\\.|er|o|st|nd|rd|th)? ?(?:de |of )?(\\p{L}+)\\.?,? ?(?:de )?(\\d{4})$"),
      AMERIKA("^(\\p{L}+)\\.? (\\d\\d?)(?:st|nd|rd|th)?, ?(\\d{4})$");
  const auto zahl = [](const std::string& t) { return std::stoi(t); };
  std::optional<Tag> aus;
  if (auto t = TMJ.teile(text); !t.empty())
    aus = {zahl(t[1]), zahl(t[2]), t[3]};
  else if (t = STRICHE.teile(text); !t.empty())
    aus = {zahl(t[1]), zahl(t[2]), t[3]};
  else if (t = JMT.teile(text); !t.empty())
    aus = {zahl(t[4]), zahl(t[3]), t[1], true};
  else if (t = NAME.teile(text); !t.empty())
    aus = {zahl(t[1]), monatAus(t[2]), t[3]};
  else if (t = AMERIKA.teile(text); !t.empty())
    aus = {zahl(t[2]), monatAus(t[1]), t[3]};
  // The month later serves as an index into MONATSNAMEN and ROEMISCH, so nothing outside of 1 to
  // 12 may pass. The day is not compared with the length of the month.
  const bool gut = aus && aus->tag >= 1 && aus->tag <= 31 && aus->monat >= 1 && aus->monat <= 12;
  return gut ? aus : std::nullopt;
}

struct Tagesmuster {
  std::string tag, monat, jahr, ganzesJahr;  // "0?3", "(?:20)?24"
  explicit Tagesmuster(const Tag& t)
      : tag((t.tag < 10 ? "0?" : "") + std::to_string(t.tag)),
        monat((t.monat < 10 ? "0?" : "") + std::to_string(t.monat)),
        ganzesJahr(t.jahr.size() == 4 ? t.jahr : "(?:19|20)" + t.jahr) {
    // "2024" becomes "(?:20)?24", and "24" becomes "(?:19|20)?24": a century that is known is
    // optional but may not be another one.
    jahr = "(?:" + (t.jahr.size() == 4 ? t.jahr.substr(0, 2) : "19|20") + ")?" + t.jahr.substr(t.jahr.size() - 2);
  }
  // Takes both orders, day/month and month/day. A digit or slash beside it would make it part of
  // something longer.
  std::string mitSchraegstrichen() const {
    return "(?<![\\d/])(?:" + tag + "/" + monat + "|" + monat + "/" + tag + ")/" + jahr + "(?![\\d/])";
  }
};

// "03/12/2024" is one of two days.
bool eindeutig(const Tag& t) { return t.tag > 12 || t.tag == t.monat; }

// Invoice 2026-12-03 is no day: only what is written like that takes its place.
std::string datumsMuster(const Tag& t, bool zumErsetzen) {
  const Tagesmuster m(t);
  const auto zwei = [](int n) { return (n < 10 ? "0" : "") + std::to_string(n); };
  // Three alternatives instead of a class, so that both separators are equal. The end also refuses
  // "2024-12-03t10", the beginning of a timestamp.
  const std::string jahrVorn = "(?<!\\d)" + m.ganzesJahr + "(?:-" + zwei(t.monat) + "-|/" + zwei(t.monat) + "/|\\." +
                               zwei(t.monat) + "\\.)" + zwei(t.tag) + "(?!\\d|t\\d)";
  if (zumErsetzen && t.jahrVorn) return jahrVorn;
  constexpr std::string_view ROEMISCH[] = {"i", "ii", "iii", "iv", "v", "vi", "vii", "viii", "ix", "x", "xi", "xii"};
  const std::string name = "(?:" + monatsnamen(t.monat) + ")(?!\\p{L})\\.?",
                    monat = "(?:" + m.monat + "|" + std::string(ROEMISCH[t.monat - 1]) + ")";
  // The second lookbehind keeps "3.12.2024" from being found in "1.3.12.2024". Spellings with
  // slashes are offered only if the day cannot be taken for the month: 25/12 yes, 03/12 no. For
  // replacing, a date with the day in front leaves those with the year in front alone.
  return einsVon(
      {"(?<!\\d)(?<!\\d[.\\-/])" + m.tag + "\\. ?" + monat + "\\. ?" + m.jahr + "(?!\\.?\\d)",
       zumErsetzen ? "" : jahrVorn, "(?<![\\d\\-])" + m.tag + "-" + m.monat + "-" + m.ganzesJahr + "(?![\\d\\-])",
       "(?<!\\d)" + m.tag + "(?:\\.|er|o|st|nd|rd|th|\")? ?(?:de |of )?" + name + "(?: de|,)? ?" + m.jahr + "(?!\\d)",
       "(?<!\\p{L})" + name + " " + m.tag + "(?:st|nd|rd|th)?, ?" + m.ganzesJahr + "(?!\\d)",
       eindeutig(t) ? m.mitSchraegstrichen() : ""});
}

// All that such a date can be in a text without anything but its digits.
std::vector<std::u16string> datumsziffern(const Tag& t) {
  const std::string tag = std::to_string(t.tag), monat = std::to_string(t.monat),
                    kurz = t.jahr.substr(t.jahr.size() - 2);
  const auto zwei = [](const std::string& n) { return (n.size() < 2 ? "0" : "") + n; };
  std::vector<std::u16string> aus;
  // For 3.12.2024 this yields "3122024", "31224", "1232024", "20241203" and more. They are looked
  // for inside a longer run of digits, so "3122024" also covers "03122024", and duplicates do no
  // harm. The empty month stands for one written as a word or in Roman numerals: "32024".
  for (const std::string& jahr : {kurz, t.jahr, "19" + kurz, "20" + kurz}) {
    for (const std::string& m : {std::string(), monat, zwei(monat)}) aus.push_back(zuUtf16(tag + m + jahr));
    for (const std::string& d : {tag, zwei(tag)}) aus.push_back(zuUtf16(monat + d + jahr));
    aus.push_back(zuUtf16(jahr + zwei(monat) + zwei(tag)));
  }
  return aus;
}

// ---------------------------------------------------------------- amounts

struct Summe {
  std::string ganze{}, bruch{}, einheit{};  // digits alone; all names of the currency
  bool unklar = false;                      // "1.108" may be hardly more than one
};

std::string einheitsMuster(const std::string& einheit) {
  static const std::vector<std::string> GLEICHE[] = {{"€", "eur", "euro"},   {"$", "usd", "us$"}, {"£", "gbp"},
                                                     {"chf", "sfr.", "fr."}, {"₺", "try", "tl"},  {"zł", "pln"},
                                                     {"kč", "czk"},          {"ft", "huf"}};
  const std::string hier = klein(einheit);
  // A currency in the table is found under each of its names, so "eur" also finds "€". Another
  // unit stands for itself alone.
  for (const auto& namen : GLEICHE) {
    if (std::ranges::find(namen, hier) == namen.end()) continue;
    std::vector<std::string> alle;
    for (const std::string& n : namen) alle.push_back(Muster::woertlich(n));
    return "(?:" + verbunden(alle, "|") + ")";
  }
  return Muster::woertlich(hier);
}

std::optional<Summe> summeLesen(const std::string& text) {
  const auto b = betragLesen(text);
  if (!b || b->wert < 0 || !b->seite.empty()) return {};
  // The digits are taken from the text and not from the value, so that they stay exactly as
  // written, with zeros at the end.
  std::string ziffern;
  std::ranges::copy_if(text, std::back_inserter(ziffern), [](char c) { return c >= '0' && c <= '9'; });
  // With `gruppiert` the separator counts as a thousands mark, and every digit belongs to the
  // whole part: "1.108" gives 1108.
  const size_t stellen = b->gruppiert ? 0 : size_t(b->stellen);
  // At least one whole digit is needed; this also keeps the subtraction below from going under
  // zero.
  if (ziffern.size() <= stellen) return {};
  Summe aus{ziffern.substr(0, ziffern.size() - stellen), ziffern.substr(ziffern.size() - stellen), b->einheit,
            b->gruppiert.has_value()};
  // "0341" is more likely a dialling code than an amount. "0,50" passes, for its whole part is a
  // single 0.
  if (aus.ganze.size() > 1 && aus.ganze[0] == '0') return {};
  return aus;
}

std::string betragsMuster(const Summe& s, bool zumErsetzen) {
  const std::string vorn = DAVOR + "(?<!\\d[.,'])", hinten = "(?![.,]?\\d)";
  // Without a unit, fewer than four whole digits would be found everywhere, so there is no pattern
  // for "12,50". The empty result means that to the callers.
  if (s.einheit.empty() && (s.ganze.size() < 4 || (zumErsetzen && s.unklar))) return {};
  // Next year's invoice has "2025" for "2024", and the same prices.
  const bool jahr = s.ganze.size() == 4 && (s.ganze.starts_with("19") || s.ganze.starts_with("20"));
  // Here only the bare digits count, without thousands marks or decimals: "2024" does not find
  // "2.024".
  if (s.einheit.empty() && s.bruch.empty() && (zumErsetzen || jahr)) return vorn + s.ganze + hinten;
  // Puts an optional mark before each group of three, counted from the end: "1108" becomes
  // "1[.']?108", and "1234567" gets marks after the 1 and the 4.
  const auto gruppiert = [&](std::string_view marken) {
    std::string aus;
    for (size_t i = 0; i < s.ganze.size(); ++i) {
      if (i > 0 && (s.ganze.size() - i) % 3 == 0) aus.append("[").append(marken).append("]?");
      aus += s.ganze[i];
    }
    return aus;
  };
  const std::string leer = zumErsetzen ? "" : " ";  // "1 108,50": a price and how many of them
  const std::string glatt = "[.,](?:00|-+)";
  // With a fraction the marks and the decimal sign must differ: "1.108,50" or "1,108.50". Without
  // one, a unit allows only ",00" or ",-" to follow, while a bare number takes two decimals of
  // whatever value.
  std::string zahl;
  if (!s.bruch.empty())
    zahl = "(?:" + gruppiert(".'" + leer) + "," + s.bruch + "|" + gruppiert(",'" + leer) + "\\." + s.bruch + ")";
  else
    zahl = gruppiert(".,'" + leer) + "(?:" + (s.einheit.empty() ? "[.,](?:\\d\\d|-+)" : glatt) + ")?";
  // Keeps "1108 €" from being found in "1108,50 €", where the optional decimals do not fit and
  // would simply be left out.
  zahl += hinten;
  if (s.einheit.empty()) return vorn + zahl;
  const std::string einheit = einheitsMuster(s.einheit);
  // The unit may also stand in front, but not if it belongs to the number before it: in "20 € 30"
  // the sign goes with the 20. Nor if the same unit follows the number, which the first
  // alternative handles. A percent sign is accepted only behind.
  return einsVon(
      {vorn + zahl + " ?" + einheit + "(?!\\p{L})",
       s.einheit == "%" ? "" : "(?<![\\p{L}\\p{N}])(?<!\\d )" + einheit + " ?" + zahl + "(?! ?" + einheit + ")"});
}

// ---------------------------------------------------------------- addresses

// "Grünberger Str. 14b · 10245 Berlin" for "Grünberger Straße 14 b, 10245 Berlin". Without a number nothing is
// replaced: "Str." may end a sentence.
std::string anschriftMuster(std::u16string_view text, bool zumErsetzen) {
  // Each entry both recognizes a part of the address and is what the result gets in its place.
  // None may have a capturing group of its own, because TEIL puts each into one group and the
  // group's index is the entry's index here. The last one is the gap between house number and
  // postal code.
  static const std::vector<std::string> WOERTER{"[ \\-]?str(?:asse|\\.|(?!\\p{L}))",
                                                "[ \\-]?(?:platz|pl\\.)",
                                                " st(?:reet|\\.|(?!\\p{L}))",
                                                " r(?:oad|d\\.?)(?!\\p{L})",
                                                " av(?:enue|enida|e?\\.|e(?!\\p{L}))",
                                                " cad(?:desi|d?\\.)",
                                                " sok(?:ak|\\.)",
                                                "(?<=\\d|\\d[a-z]|\\d [a-z])[ ,;·|/]{1,4}(?:d-)?(?=\\d{4,5} \\p{L})"};
  static const Muster TEIL("(?<=[\\p{L}\\p{N}])(?:(" + verbunden(WOERTER, ")|(") +
                           "))|(?<=[\\p{L}.] )(\\d{1,4}) ?([a-z])(?![\\p{L}\\p{N}])");
  if (zumErsetzen && ohneZiffern(text)) return {};
  std::string aus;
  size_t davor = 0;
  const auto dazwischen = [&](size_t bis) {  // "Karl Liebknecht Str.112" for "Karl-Liebknecht-Straße 112"
    std::string teil = zuUtf8(text.substr(davor, bis - davor));
    const bool leer = !zumErsetzen && !aus.empty() && teil.starts_with(' ');
    teil = Muster::woertlich(std::string_view(teil).substr(leer));
    aus += (leer ? " ?" : "") + (zumErsetzen ? teil : ersetzt(teil, "-", "[ \\-]"));
  };
  for (const MusterTreffer& t : TEIL.alle(text)) {
    dazwischen(t.von);
    // The first filled group tells what was found. An index past WOERTER means a house number with
    // its letter: "14 b" becomes "14 ?b", and no letter or digit may follow.
    const auto wort = std::ranges::find_if(t.gruppen, [](const auto& g) { return g.has_value(); }) - t.gruppen.begin();
    if (size_t(wort) < WOERTER.size())
      aus += WOERTER[size_t(wort)];
    else
      aus += zuUtf8(text.substr(t.von, t.gruppen[size_t(wort)]->second - t.von)) + " ?" +
             zuUtf8(text.substr(t.bis - 1, 1)) + "(?![\\p{L}\\p{N}])";
    davor = t.bis;
  }
  // TEIL needs a character before its match, so davor can be 0 only when nothing was found. The
  // empty result sends nummerLesen on to its other readings.
  if (davor == 0) return "";
  dazwischen(text.size());
  // "str. 11" must not be found in "str. 112".
  return aus + (ziffer(text.back()) ? "(?!\\d)" : "");
}

// ---------------------------------------------------------------- telephones and the rest

constexpr size_t WENIGSTE = 8;  // digits: others could look like a shorter one

// "49" of "4934155501"
size_t landesvorwahl(std::string_view ziffern) {
  // Codes beginning with 1 or 7 have one digit, those listed have two, the others three. The
  // blanks around each code let only whole ones match. There must be at least one digit.
  constexpr std::string_view ZWEI =
      " 20 27 30 31 32 33 34 36 39 40 41 43 44 45 46 47 48 49 51 52 53 54 55 56 57 58 60 61 62 63 64 65 66 81 82 84 86 "
      "90 91 92 93 94 95 98 ";
  if (ziffern[0] == '1' || ziffern[0] == '7') return 1;
  return ZWEI.find(" " + std::string(ziffern.substr(0, 2)) + " ") == ZWEI.npos ? 3 : 2;
}

struct Telefon {
  std::string land{}, nummer{};  // without the 0 that it begins with inside of its country
};

std::optional<Telefon> telefonLesen(std::string_view begriff) {
  std::string ziffern = ohneGruppen(std::string(begriff));
  const bool plus = ziffern.starts_with('+');
  if (plus) ziffern.erase(0, 1);
  if (!nurZiffern(ziffern) || ziffern.size() < WENIGSTE || ziffern.size() > 16) return {};
  // Without "+" or a leading 0 only the North American form is taken: ten digits that were written
  // in groups, like "212-555-0123". Ten bare digits could be anything.
  if (!plus && !ziffern.starts_with('0'))
    return ziffern.size() == 10 && begriff.find_first_of("-(.") != begriff.npos ? std::optional(Telefon{"1", ziffern})
                                                                                : std::nullopt;
  // A single 0 marks a number inside of some country that is not named. From here on "00" counts
  // like "+".
  if (!plus && !ziffern.starts_with("00")) return Telefon{"", ziffern.substr(1)};
  if (!plus) ziffern.erase(0, 2);
  // "4934155501" becomes land 49 and nummer 34155501. The country code is cut first, as the 0 in
  // brackets can only be seen after it.
  Telefon aus{ziffern.substr(0, landesvorwahl(ziffern)), ziffern.substr(landesvorwahl(ziffern))};
  if (aus.nummer.starts_with('0')) aus.nummer.erase(0, 1);  // "+49 (0) 341"
  return aus.nummer.size() < WENIGSTE - 2 ? std::nullopt : std::optional(aus);
}

std::string telefonMuster(const Telefon& t) {
  // If the term names no country, a code of one to three digits is accepted: "0341…" also finds
  // "+49 341…".
  const std::string land = t.land.empty() ? "[1-9]\\d{0,2}" : t.land;
  // Either the international beginning, with a 0 that may be left in it, or the national one. That
  // needs its 0, except for country 1, where the leading 1 may be absent.
  return ganze("(?:(?:\\+|00) ?" + land + LUECKE + "0?" + LUECKE + (t.land == "1" ? "|(?:1" : "|(?:0") + LUECKE + ")" +
               (t.land == "1" ? "?" : "") + ")" + inGruppen(t.nummer));
}

std::string langeNummer(std::string_view begriff) {
  const std::string nummer = ohneGruppen(std::string(begriff));
  const auto ziffern = size_t(std::ranges::count_if(nummer, [](char c) { return c >= '0' && c <= '9'; }));
  const bool rein = nummer.find_first_not_of("0123456789abcdefghijklmnopqrstuvwxyz") == nummer.npos;
  // Separators aside, only lower case letters and digits are allowed, with at least eight digits
  // that make up half of it or more. This admits an IBAN but not a sentence that contains a year.
  return rein && ziffern >= WENIGSTE && 2 * ziffern >= nummer.size() ? nummer : "";
}

// "3 F 117/24" as "3F117/24" and "3 F 117/2024": files of courts and prosecutors.
std::string aktenzeichen(std::string_view begriff) {
  // The century is matched but not captured, so "117/2024" and "117/24" give the same pattern.
  static const Muster FORM("^(\\d{1,5}) ?(\\p{L}{1,4}) ?(\\d{1,6}) ?/ ?(?:19|20)?(\\d\\d)$");
  const std::vector<std::string> t = FORM.teile(begriff);
  return t.empty() ? "" : ganze(t[1] + "[ \\-]?" + t[2] + "[ \\-]?" + t[3] + " ?/ ?(?:19|20)?" + t[4]);
}

// "DE89 3704 0044 0532 01" at the end of a narrow cell: hardly anybody else's account begins so.
std::string abgeschnitten(std::string_view nummer) {
  constexpr size_t KONTO = 18;  // characters
  if (nummer.size() < KONTO) return {};
  // Of 22 characters the first 17 must be there: 22 * 3 / 4 + 1. nummerLesen repeats this formula
  // for its digits, and the two have to agree.
  const size_t genug = nummer.size() * 3 / 4 + 1;
  std::string rest;
  // Builds from the last character inwards, each optional group holding the next. The number may
  // thus stop early but cannot skip a character: "(?:8(?:9)?)?" allows "8" and "89", not "9"
  // alone.
  for (size_t i = nummer.size() - 1; i >= genug; --i) rest = "(?:" + LUECKE + nummer[i] + rest + ")?";
  return ganze(inGruppen(nummer.substr(0, genug)) + rest);
}

std::optional<Muster> musterAus(const std::vector<std::string>& arten) {
  const std::string alle = einsVon(arten);
  return alle.empty() ? std::nullopt : std::optional(Muster(alle));
}

// "1200 kWh", "geb. 12.03.1974": the numbers among words. Nothing when none has another spelling.
std::string mitWorten(std::u16string_view text, bool zumErsetzen) {
  // The date comes first, or the second alternative would take "12.03.1974" as a grouped number.
  static const Muster ZAHL("\\d\\d?\\. ?(?:\\d\\d?\\.|\\p{L}+) ?\\d{2,4}(?!\\d)|\\d(?:[.,' ]?\\d)*");
  std::string aus;
  size_t davor = 0;
  bool andere = false;
  for (const MusterTreffer& t : ZAHL.alle(text)) {
    const std::string zahl = zuUtf8(text.substr(t.von, t.bis - t.von));
    const auto tag = tagLesen(zahl);
    const auto summe = tag ? std::nullopt : summeLesen(zahl);
    const std::string muster = tag ? datumsMuster(*tag, zumErsetzen) : summe ? betragsMuster(*summe, zumErsetzen) : "";
    // davor is not moved on, so a number without other spellings is copied literally together with
    // the words around it.
    if (muster.empty()) continue;
    aus += Muster::woertlich(zuUtf8(text.substr(davor, t.von - davor))) + "(?:" + muster + ")";
    davor = t.bis;
    andere = true;
  }
  return andere ? aus + Muster::woertlich(zuUtf8(text.substr(davor))) : "";
}

}  // namespace

// A cheap test before the pattern is run. False means that the number cannot be there, true only
// that it may be. Without `ziffern` nothing is known beforehand, so the answer has to be yes.
bool Nummer::moeglich(std::u16string_view alleZiffern) const {
  return ziffern.empty() ||
         std::ranges::any_of(ziffern, [&](const auto& z) { return alleZiffern.find(z) != alleZiffern.npos; });
}

std::optional<Nummer> nummerLesen(std::u16string_view begriff, bool zumErsetzen) {
  constexpr size_t LAENGSTE = 60;
  if (begriff.size() > LAENGSTE) return {};
  // Comes before the test for digits: a street without a number also has several spellings, at
  // least for searching.
  if (const std::string anschrift = anschriftMuster(begriff, zumErsetzen); !anschrift.empty())
    return Nummer{.muster = Muster(anschrift), .inSpalten = true};
  if (ohneZiffern(begriff)) return {};
  const std::string text = getrimmt(zuUtf8(begriff));
  if (const auto tag = tagLesen(text)) {
    const std::string muster = datumsMuster(*tag, zumErsetzen);
    // For replacing, a date that touches letters, digits, "_", "/" or "-" is left alone, such as
    // the one in "scan_2024-12-03".
    return Nummer{Muster(zumErsetzen ? "(?<![\\p{L}\\p{N}_/\\-])(?:" + muster + ")(?![\\p{L}\\p{N}_/\\-])" : muster),
                  datumsziffern(*tag)};
  }
  const auto mit = [](const std::vector<std::string>& arten, std::vector<std::u16string> ziffern) {
    const auto muster = musterAus(arten);
    return muster ? std::optional(Nummer{*muster, std::move(ziffern)}) : std::nullopt;
  };
  if (const std::string akte = aktenzeichen(text); !akte.empty()) return mit({akte}, {});
  const auto summe = summeLesen(text);
  // A bare whole number counts as an amount only below eight digits; longer ones go on to
  // telephone and long number. The return is final even if betragsMuster gives nothing, so a
  // number like "110" has no pattern.
  if (summe && (!summe->bruch.empty() || !summe->einheit.empty() || summe->ganze.size() < WENIGSTE))
    return mit({betragsMuster(*summe, zumErsetzen)}, {zuUtf16(summe->ganze)});
  // Numbers with words between them. If none of them has another spelling, the term goes on to the
  // readings below.
  if (text.find(' ') != text.npos && !nurZiffern(ohneGruppen(text)))
    if (const std::string worte = mitWorten(begriff, zumErsetzen); !worte.empty()) {
      const std::string nummer = langeNummer(text);
      return mit({worte, nummer.empty() ? "" : ganze(inGruppen(nummer))}, {});
    }
  // One term can be both telephone and long number. Both patterns are joined then, and the digits
  // of either are enough for moeglich.
  std::vector<std::u16string> ziffern;
  const auto telefon = telefonLesen(text);
  if (telefon) ziffern.push_back(zuUtf16(telefon->nummer));
  const std::string nummer = langeNummer(text);
  const std::string teil = zumErsetzen ? "" : abgeschnitten(nummer);
  // If a cut-off number may match, only the part that must be there can be demanded here; with all
  // digits moeglich would rule out those very texts. Letters go, as the digits are compared with
  // digits alone.
  std::u16string nur = zuUtf16(teil.empty() ? nummer : nummer.substr(0, nummer.size() * 3 / 4 + 1));
  std::erase_if(nur, [](char16_t c) { return c < u'0' || c > u'9'; });
  if (!nur.empty()) ziffern.push_back(std::move(nur));
  return mit({telefon ? telefonMuster(*telefon) : "", nummer.empty() ? "" : ganze(inGruppen(nummer)), teil},
             std::move(ziffern));
}

namespace {

// "L-AB 1234" as "L AB 1234" and "LAB1234": numbers of cars, files and parts. Nothing for other texts.
std::string inBeliebigenGruppen(std::string_view text) {
  constexpr auto WENIGSTE_ZEICHEN = 2, MEISTE = 20;
  const auto ziffer = [](char c) { return c >= '0' && c <= '9'; };
  const auto buchstabe = [](char c) { return c >= 'a' && c <= 'z'; };
  const auto trennt = [](char c) { return c == ' ' || c == '-' || c == '/' || c == '.'; };
  // At least two letters and two digits, and nothing else but separators. Umlauts are refused as
  // well, since the test goes by single bytes.
  if (text.size() > MEISTE || std::ranges::count_if(text, ziffer) < WENIGSTE_ZEICHEN ||
      std::ranges::count_if(text, buchstabe) < WENIGSTE_ZEICHEN ||
      !std::ranges::all_of(text, [&](char c) { return ziffer(c) || buchstabe(c) || trennt(c); }))
    return {};
  std::string aus;
  char davor = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (trennt(text[i])) continue;
    // A gap is allowed where the term has a separator or changes between letters and digits: "l-ab
    // 1234" gets one after "l" and one after "ab". davor is 0 until the first character is
    // written, so text[i - 1] is not read at the start.
    if (davor && (trennt(text[i - 1]) || ziffer(davor) != ziffer(text[i]))) aus += "[ \\-/.]{0,3}";
    aus += davor = text[i];
  }
  return aus;
}

}  // namespace

// Looks for numbers that are related to the term but not the same: a date as bare digits, an
// amount without its currency, an account inside of its IBAN and the reverse, a telephone number
// without its area code.
std::optional<Muster> aehnlicheNummern(std::u16string_view begriff) {
  constexpr size_t KUERZESTE = 5, ORTSNUMMER = 6, KONTO = 10;
  if (ohneZiffern(begriff)) return {};
  const std::string text = getrimmt(zuUtf8(begriff));
  if (const auto tag = tagLesen(text)) {
    const auto zwei = [](int n) { return (n < 10 ? "0" : "") + std::to_string(n); };
    const std::string t = zwei(tag->tag), m = zwei(tag->monat), jahr = Tagesmuster(*tag).jahr;
    // 12.03.1974 is sought as "120374", "12-03-1974" or "19740312". The slashes are added in just
    // the case in which datumsMuster leaves them out.
    return musterAus(
        {eindeutig(*tag) ? "" : Tagesmuster(*tag).mitSchraegstrichen(),
         ganze("(?:" + t + "[ \\-]?" + m + "[ \\-]?" + jahr + "|" + jahr + m + t + ")")});  // "65 120374 K 003"
  }
  if (auto summe = summeLesen(text); summe && !summe->einheit.empty()) {
    // With the unit gone, betragsMuster applies its stricter rules: fewer than four whole digits
    // give no pattern.
    summe->einheit.clear();
    return musterAus({betragsMuster(*summe, false)});
  }
  const std::string nummer = ohneGruppen(text);
  const auto allein = [](std::string_view n) { return ganze("0{0,5}" + inGruppen(n)); };
  std::vector<std::string> arten;
  if (nurZiffern(nummer) && nummer.size() >= KUERZESTE && nummer.size() <= KONTO) {
    const std::string ziffernDavor = "(?:" + LUECKE + "\\d){10}" + LUECKE;  // of the IBAN and of the bank
    // A German IBAN is "de", ten digits, then the account filled up with zeros to ten: "532013000"
    // is sought as "0532013000".
    arten.push_back("(?<!\\p{L})de" + ziffernDavor + inGruppen(std::string(KONTO - nummer.size(), '0') + nummer) +
                    "(?!\\p{Nd})");
    if (nummer.size() < WENIGSTE) arten.push_back(allein(nummer));
  }
  if (nummer.size() == 22 && nummer.starts_with("de") && nurZiffern(std::string_view(nummer).substr(2))) {
    const std::string konto = nummer.substr(nummer.size() - KONTO);
    // Strips the zeros that fill up the account, but leaves at least five digits. If there are
    // only zeros, the search returns npos and the minimum still gives 5.
    const size_t anfang = std::min(konto.find_first_not_of('0'), KONTO - KUERZESTE);
    return musterAus({allein(std::string_view(konto).substr(anfang))});
  }
  if (const auto telefon = telefonLesen(text)) {
    arten.push_back(allein(telefon->nummer));
    // The length of the area code is unknown, so two, three and four digits are tried while six
    // remain: "3415550123" also gives "15550123", "5550123" and "550123".
    for (size_t vorwahl = 2; vorwahl <= 4 && telefon->nummer.size() >= vorwahl + ORTSNUMMER; ++vorwahl)
      arten.push_back(allein(std::string_view(telefon->nummer).substr(vorwahl)));
  }
  if (!arten.empty()) return musterAus(arten);
  // The last resort, for mixtures of letters and digits that none of the readings above has taken.
  const std::string kennzeichen = inBeliebigenGruppen(text);
  return kennzeichen.empty() ? std::nullopt : musterAus({ganze(kennzeichen)});
}

}  // namespace ostrel
