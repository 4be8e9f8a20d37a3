/*
 * Derives from redacted texts what has to vanish elsewhere, too, such as in titles and file names,
 * and blacks it out there. The constructor collects whole texts, names turned around, single name
 * parts, long numbers and spellings without accents as terms, the longest first, and keeps the
 * folded lines for comparing headings. Begriff::in searches one term and drops hits that belong to
 * somebody else or to another word; stehtIn and getilgt build on it. What counts as a name is
 * decided by capitals, word lists and neighbouring words. nochAngeredet uses the same lists to see
 * whether a text still addresses a redacted person.
 */
#include "data/modell/text/geschwaerzter_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
#include <map>

#include "grund/akzente.h"
#include "grund/lesetext.h"
#include "grund/muster.h"
#include "grund/nummern.h"
#include "grund/schreibweisen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Shorter words need a capital to count as names, and shorter terms are searched as whole words
// only.
constexpr size_t KURZ = 4;  // letters
const std::u16string BALKEN = u"▮▮▮";

// "und" tells nothing, "Ott" does.
bool istName(const std::u16string& wort) {
  // "Ott" passes with its capital, a single letter does not. A word of four characters that begins
  // with a digit passes as well, so callers have to sort out years themselves.
  return !wort.empty() && !u_islower(wort[0]) && (wort.size() >= KURZ || (wort.size() > 1 && u_isupper(wort[0])));
}

// Signs inside stay, as in "Huber-Maier"; a word of nothing but punctuation becomes empty.
std::u16string ohneSatzzeichen(std::string_view wort) {
  std::u16string aus = zuUtf16(wort);
  const auto zeichen = [](char16_t c) { return u_ispunct(c) != 0; };
  aus.erase(aus.begin(), std::ranges::find_if_not(aus, zeichen));
  while (!aus.empty() && zeichen(aus.back())) aus.pop_back();
  return aus;
}

// A name follows these …
constexpr std::u16string_view ANREDEN = u" Frau Fr Herr Herrn Hr Familie Firma Doktor Dr Prof Mr Mrs Ms Mme Sra ";
// … and these, which tell nobody by themselves. "Richter" is a usual name.
constexpr std::u16string_view ROLLEN =
    u" Kläger Klägerin Beklagter Beklagte Beklagten Zeuge Zeugen Zeugin Angeklagter Angeklagte Angeklagten "
    u"Antragsteller "
    u"Antragstellerin Antragsgegner Antragsgegnerin Mandant Mandantin Patient Patienten Patientin Eheleute "
    u"Richterin Rechtsanwalt Rechtsanwältin Notar Notarin Mieter Mieterin Vermieter Vermieterin ";
// … and mere nouns follow these, at the beginning of a sentence.
constexpr std::u16string_view BEGLEITER =
    u" Der Die Das Dem Den Des Ein Eine Diese Dieser Dieses Unser Unsere Sein Seine Ihr Ihre Kein Keine Jede Jeder "
    u"Alle "
    u"Im Am Vom Zum Zur In An Auf Aus Bei Mit Von Für Nach Laut The This That These Those Each Every Such Your Their "
    u"Le La Les Un Une Des El Los Las Una Il Lo Gli ";
// Forms print these beside what people write.
constexpr std::u16string_view BEZEICHNUNGEN =
    u" Name Namen Vorname Vornamen Rufname Nachname Zuname Familienname Geburtsname Geburtsdatum Geburtsort Adresse "
    u"Anschrift Straße Wohnort Telefon Telefax Mobil Unterschrift Datum Diagnose Befund Verdacht Firstname Surname "
    u"Address Phone Signature "
    u"Date ";
// Between a title and a name, or the parts of one: "Familie von Thalhausen", "van der Berg".
constexpr std::u16string_view VERBINDUNGEN = u" von vom van de del della di da dos du zu bin ben al el af av ten ter ";
// These connect only right behind one of the words above: "der" in "von der Heyde", but not "der"
// alone.
constexpr std::u16string_view NACH_VERBINDUNG = u" der den dem la ";
// The parties of a lawsuit stand on both sides: "Wolkenstein ./. Lanz Bau GmbH".
constexpr std::u16string_view GEGEN = u" ./. v. vs. c/ ";
// The lists begin and end with a blank so that their first and last words are found, too. Capitals
// matter: "Der" is in a list where "der" is not.
bool stehtUnter(std::u16string_view worte, const std::u16string& wort) {
  return worte.find(u" " + wort + u" ") != worte.npos;
}
// A single capital counts as well: the initial in "A. Huber" announces a name just as a title
// does.
bool istAnrede(const std::u16string& wort) {
  return (wort.size() == 1 && u_isupper(wort[0])) || stehtUnter(ANREDEN, wort) || stehtUnter(ROLLEN, wort);
}
// Asks for the word as it stands, with its punctuation; i has to be a valid index.
bool verbindet(const std::vector<std::string>& worte, size_t i) {
  const std::u16string wort = zuUtf16(worte[i]);
  return stehtUnter(VERBINDUNGEN, wort) ||
         (i > 0 && stehtUnter(NACH_VERBINDUNG, wort) && stehtUnter(VERBINDUNGEN, zuUtf16(worte[i - 1])));
}
size_t ziffern(const std::u16string& wort) {
  return size_t(std::ranges::count_if(wort, [](char16_t c) { return u_isdigit(c) != 0; }));
}

// "12. Februar 1952" tells a day, but its month and its year tell nothing.
bool teilEinesDatums(const std::vector<std::string>& worte, size_t i) {
  static const Muster MONAT("^(?:" + verbunden({MONATSNAMEN.begin(), MONATSNAMEN.end()}, "|") + ")\\.?,?$",
                            {.ohneGrossKlein = true}),
      ZAHL("^\\d{1,2}(?:st|nd|rd|th|er)?\\.?,?$"), JAHR("^(?:1[89]|20)\\d\\d[.,;:)]?$");
  // For the first word i - 1 wraps round to the largest size_t, which fails the comparison with
  // the size, so no other guard is needed.
  const auto ist = [&](const Muster& m, size_t k) { return k < worte.size() && !m.teile(worte[k]).empty(); };
  // A year from 1800 to 2099 counts by itself, a month only next to a day or before a year.
  // Without such a neighbour it may be a name.
  return ist(JAHR, i) || (ist(MONAT, i) && (ist(ZAHL, i - 1) || ist(ZAHL, i + 1) || ist(JAHR, i + 1)));
}

// The order of the words is kept, since callers take the first or the last entry for the surname.
std::vector<std::u16string> einzelne(const std::vector<std::string>& worte) {
  std::vector<std::u16string> aus;
  for (size_t i = 0; i < worte.size(); ++i)
    if (std::u16string wort = ohneSatzzeichen(worte[i]); istName(wort) && !istAnrede(wort) &&
                                                         !stehtUnter(BEGLEITER, wort) &&
                                                         !stehtUnter(BEZEICHNUNGEN, wort) && !teilEinesDatums(worte, i))
      aus.push_back(std::move(wort));
  return aus;
}

// "Familie von Thalhausen" above an address, "Yılmaz, Ayşe" in a column: nothing but a name.
bool istNamenszeile(const std::vector<std::string>& worte) {
  constexpr int MEISTE = 4;  // parts of a name
  int teile = 0;
  for (size_t i = 0; i < worte.size(); ++i) {
    const std::u16string wort = ohneSatzzeichen(worte[i]);
    // Titles and connecting words neither count nor disqualify. They are passed over before the
    // test for a final dot, or "Dr." would end the line as a sentence.
    if (istAnrede(wort) || verbindet(worte, i)) continue;
    const bool endetSatz = std::string_view(".:;!?").find(worte[i].back()) != std::string_view::npos;
    if (wort.empty() || u_islower(wort[0]) || ziffern(wort) > 0 || endetSatz || stehtUnter(BEGLEITER, wort))
      return false;
    ++teile;
  }
  // In "Familie von Thalhausen" one part counts, which is enough. "Frau" alone has none and is no
  // name.
  return teile > 0 && teile <= MEISTE;
}

// "Wolkenstein, Annegret" for "Annegret Wolkenstein", and back.
std::vector<std::string> andersherum(std::vector<std::string> name) {
  const auto komma = std::ranges::find_if(name, [](const std::string& wort) { return wort.ends_with(','); });
  // Without a comma the last word goes to the front and gets one. With a comma, the words behind
  // it go to the front and the comma vanishes. The name must not be empty.
  if (komma == name.end()) {
    std::ranges::rotate(name, name.end() - 1);
    name[0] += ',';
  } else {
    komma->pop_back();
    std::ranges::rotate(name, komma + 1);
  }
  return name;
}

// "Patientin: Annegret Wolkenstein, geb. 14.03.1957" tells a name and a day: where all nouns have capitals, two such
// words in a row are seldom anything else.
std::vector<std::u16string> namenAus(const std::vector<std::string>& worte) {
  constexpr size_t lang = 6;  // digits
  const auto gegen = [&](size_t i) { return i < worte.size() && stehtUnter(GEGEN, zuUtf16(worte[i])); };
  std::vector<std::u16string> aus;
  std::u16string nummer, davor;  // the number so far; the word before that may belong to the same name
  for (size_t i = 0; i < worte.size(); ++i) {
    const std::u16string wort = ohneSatzzeichen(worte[i]);
    const bool gross = !wort.empty() && u_isupper(wort[0]), endet = !worte[i].ends_with(zuUtf8(wort));
    const bool umgekehrt = i == 0 && gross && worte[i].ends_with(',');                // "Wolkenstein, Annegret"
    const bool imNamen = !davor.empty() && (wort.size() > KURZ || istAnrede(davor));  // "Ende" stands in many words
    if (ziffern(wort) > 0) {
      // Neighbouring groups make one number: "0341 555 0123" is a single term with 11 digits.
      nummer += (nummer.empty() ? u"" : u" ") + wort;
    } else if (gross && istName(wort) && !istAnrede(wort) && !stehtUnter(BEZEICHNUNGEN, wort) &&
               (umgekehrt || imNamen || gegen(i + 1) || (i > 0 && gegen(i - 1)))) {
      aus.push_back(wort);
    }
    // A number ends at a word without digits, at punctuation behind it or at the end of the text.
    // With fewer than six digits it is dropped, for it would fit too many places.
    if (ziffern(wort) == 0 || endet || i + 1 == worte.size()) {
      if (ziffern(nummer) >= lang) aus.push_back(nummer);
      nummer.clear();
    }
    // The title stays in davor across the connecting words, so the name behind them still profits
    // from it.
    if (istAnrede(davor) && verbindet(worte, i)) continue;  // "Frau von der Heyde"
    const bool weiter = istAnrede(wort) || (gross && !endet && ziffern(wort) == 0 && !stehtUnter(BEGLEITER, wort));
    davor = weiter ? wort : std::u16string();
  }
  return aus;
}

// Mail addresses and file names have "mueller" for "Müller", and "ozdogan" for "Özdoğan".
std::set<std::u16string> wieInAdressen(const std::set<std::u16string>& texte) {
  constexpr auto WENIGE = 3;  // blanks: longer ones are sentences
  std::set<std::u16string> aus;
  for (const std::u16string& t : texte) {
    const std::u16string schlicht = ohneAkzente(ohneUmlaute(t));
    if (schlicht == t || std::ranges::count(t, u' ') >= WENIGE) continue;
    aus.insert(schlicht);
    const auto andererAkzent = [](char16_t c) {  // "Schön" is not "schon"
      return std::u16string_view(u"äöüÄÖÜ").find(c) == std::u16string_view::npos && ohneAkzente({&c, 1})[0] != c;
    };
    // "Özdoğan" gives "Oezdogan" and, because of its "ğ", also "Ozdogan". "Schön" gives "Schoen"
    // alone.
    if (std::ranges::any_of(t, andererAkzent)) aus.insert(ohneAkzente(t));
  }
  return aus;
}

// As they stand in addresses that run names together.
std::u16string nurBuchstaben(std::u16string_view text) {
  std::u16string aus = gefaltet(text);
  std::erase_if(aus, [](char16_t c) { return !u_isalpha(c); });
  return aus;
}

// Folds the case and joins the words with one blank, so a heading is recognised across different
// spacing. Stored lines and titles asked for both have to pass through here.
std::u16string alsTitel(std::string_view text) { return gefaltet(zuUtf16(verbunden(woerter(text), " "))); }

}  // namespace

std::vector<std::string> namenIn(std::string_view text) {
  std::vector<std::string> aus;
  for (const std::u16string& wort : einzelne(woerter(text))) aus.push_back(zuUtf8(wort));
  return aus;
}

bool nochAngeredet(const std::vector<std::string>& geschwaerzt, std::string_view text) {
  std::set<std::u16string> nachnamen;
  for (const std::string& g : geschwaerzt)
    for (const std::string& zeile : geteilt(g, "\n")) {
      const std::vector<std::string> worte = woerter(zeile);
      // A single word does not say whether it is a surname. "Frau Huber" has two words and does.
      if (worte.size() < 2 || !istNamenszeile(worte)) continue;
      const std::vector<std::u16string> teile = einzelne(worte);
      // The surname is the first part where a comma follows the first word, otherwise the last
      // one.
      if (!teile.empty()) nachnamen.insert(worte.front().ends_with(',') ? teile.front() : teile.back());
    }
  const std::u16string ganz = zuUtf16(text);
  const Suchtext hier(ganz);
  const auto angeredet = [&](const auto& stelle) {
    constexpr size_t WEIT = 40, ENDUNG = 1;  // letters; "Hubers"
    const auto ort = size_t(stelle.first);
    size_t ende = size_t(stelle.second);
    while (ende < ganz.size() && u_isalpha(ganz[ende])) ++ende;
    // One more letter is allowed for the genitive; "Hubertus" is out. The name needs a blank
    // before it, so one at the very start of the text has no title and does not count.
    if (ende > size_t(stelle.second) + ENDUNG || ort == 0 || !u_isUWhiteSpace(ganz[ort - 1])) return false;
    const size_t von = ort - std::min(ort, WEIT);
    std::vector<std::string> davor = woerter(zuUtf8(ganz.substr(von, ort - von)));
    while (!davor.empty() && verbindet(davor, davor.size() - 1)) davor.pop_back();
    const auto anrede = [&](size_t i) {  // "Herr Huber", "Herr Pfarrer Huber"
      // With too few words before the name the word is empty and fails the length test, which also
      // keeps out mere initials.
      const std::u16string wort = i <= davor.size() ? ohneSatzzeichen(davor[davor.size() - i]) : u"";
      return wort.size() > 1 && istAnrede(wort);
    };
    // Directly before the name, or with one word between that has a capital, as in "Herr Pfarrer
    // Huber". If anrede(2) holds, davor has two words, so back() is valid.
    return anrede(1) || (anrede(2) && u_isupper(zuUtf16(davor.back())[0]));
  };
  return std::ranges::any_of(nachnamen, [&](const std::u16string& name) {
    return std::ranges::any_of(Suchbegriff(name).in(hier), angeredet);
  });
}

// With auchWorte, single name parts and numbers become terms as well, not just whole texts. The
// set behind aehnliche is not owned: stehtIn writes into it, so it has to live as long as this
// object, or be null.
GeschwaerzterText::GeschwaerzterText(const std::vector<std::string>& texte, bool auchWorte,
                                     std::set<std::string>* aehnliche)
    : _aehnliche(aehnliche) {
  std::set<std::u16string> alle;
  std::map<std::u16string, std::set<std::u16string>> namensteile;  // the others of the same name
  std::set<std::u16string> nachnamen;
  // Notes for each part, in all its spellings, which other parts belong to the same name.
  // "Annegret Wolkenstein" links both words with each other and makes "Wolkenstein" the surname.
  // Begriff tells by these links whether a hit means this person.
  const auto einName = [&](const std::vector<std::string>& zeile) {
    const std::vector<std::u16string> teile = einzelne(zeile);
    const bool umgekehrt = std::ranges::any_of(zeile, [](const std::string& wort) { return wort.ends_with(','); });
    for (const std::u16string& einer : teile) {
      std::set<std::u16string> formen = wieInAdressen({einer});
      formen.insert(einer);
      if (einer == (umgekehrt ? teile.front() : teile.back())) nachnamen.insert(formen.begin(), formen.end());
      for (const std::u16string& anderer : teile)
        for (const std::u16string& form : formen) {
          if (anderer == einer) continue;
          namensteile[form].insert(anderer);
          namensteile[form].merge(wieInAdressen({anderer}));
        }
    }
  };
  // Takes in one text or one line. nurName says that it holds nothing but a name or a few words:
  // then single words count without the neighbours that namenAus demands.
  const auto dazu = [&](const std::vector<std::string>& teile, bool nurName) {
    const std::u16string ganz = ohneSatzzeichen(verbunden(teile, " "));
    static const Muster TAG("^\\d\\d?\\. ?\\d\\d?\\.$");  // "3.12." is a day, "3.12 Befunde" a chapter
    // A bare day would black out dates everywhere.
    if (!TAG.teile(verbunden(teile, " ")).empty()) return;
    if (ganz.size() >= KURZ || istName(ganz)) alle.insert(ganz);
    if (nurName && teile.size() > 1) alle.insert(ohneSatzzeichen(verbunden(andersherum(teile), " ")));
    if (auchWorte) std::ranges::move(nurName ? einzelne(teile) : namenAus(teile), std::inserter(alle, alle.end()));
    if (auchWorte && nurName) std::ranges::move(einzelneNachnamen(ganz), std::inserter(alle, alle.end()));
    if (auchWorte && istNamenszeile(teile)) einName(teile);
  };
  for (const std::string& text : texte) {
    const std::vector<std::string> teile = woerter(text), zeilen = geteilt(text, "\n");
    dazu(teile, teile.size() <= 3 || istNamenszeile(teile));
    // A block may hold a name above an address. Its lines are taken one by one, but a single line
    // was already dealt with as the whole text.
    for (size_t i = 0; zeilen.size() > 1 && i < zeilen.size(); ++i)
      if (const std::vector<std::string> zeile = woerter(zeilen[i]); istNamenszeile(zeile)) dazu(zeile, true);
    // A heading may run over up to three lines, so each run of one to three neighbouring lines is
    // kept. Three lines give six entries.
    for (size_t i = 0; i < zeilen.size(); ++i)
      for (size_t n = 1; n <= 3 && i + n <= zeilen.size(); ++n)
        _zeilen.insert(alsTitel(verbunden({zeilen.begin() + long(i), zeilen.begin() + long(i + n)}, " ")));
  }
  // Otherwise an empty title would count as redacted.
  _zeilen.erase(u"");
  alle.merge(wieInAdressen(alle));
  // Longer ones go first: they hold the others. A scan has "Celik" where the title says "Çelik".
  std::vector<std::u16string> lange(alle.begin(), alle.end());
  // Were "Huber" replaced first, "Anna Huber" would no longer be found and "Anna" could remain.
  // Equal lengths keep the order of the set, so the numbers in getilgterName do not depend on the
  // order of the texts.
  std::ranges::stable_sort(lange, std::greater(), &std::u16string::size);
  // Terms that are no part of a name get an empty set in namensteile, which switches off the
  // questions about other people's names. The last value marks whatever is no surname.
  for (const std::u16string& t : lange)
    _begriffe.push_back(
        {t, Suchbegriff(t, {.ganzesWort = t.size() < KURZ, .erkannt = true}), namensteile[t], !nachnamen.contains(t)});
}

// "Huber" ends "Oberhuber", who is somebody else, but also "annahuber" and "ahuber". Whose first name nobody has said
// may be anybody.
bool GeschwaerzterText::Begriff::endetFremdenNamen(std::u16string_view worin, size_t ort) const {
  if (namensteile.empty()) return false;
  size_t von = ort;
  while (von > 0 && u_isalpha(worin[von - 1])) --von;
  // The hit begins a word, or a capital behind a small letter begins one there.
  if (von == ort || (u_isupper(worin[ort]) && u_islower(worin[ort - 1]))) return false;  // "VollmachtHuber.pdf"
  const std::u16string davor = nurBuchstaben(worin.substr(von, ort - von));
  const auto endetMit = [&](std::u16string_view wort) { return davor.ends_with(nurBuchstaben(wort)); };
  // Run together with the name, these speak for the person: "praxishuber" is kept.
  static const std::vector<std::string> VOR_NAMEN{"frau", "herr", "familie", "firma", "praxis", "kanzlei", "dr"};
  if (std::ranges::any_of(namensteile, endetMit) ||
      std::ranges::any_of(VOR_NAMEN, [&](const std::string& wort) { return endetMit(zuUtf16(wort)); }))
    return false;
  std::u16string anfaenge;
  for (const std::u16string& teil : namensteile)
    for (const std::string& wort : geteilt(zuUtf8(teil), "-")) anfaenge += gefaltet(zuUtf16(wort)).substr(0, 1);
  // What remains may only be initials. For Anna Huber the "a" of "ahuber" is one; the "o" of
  // "Oberhuber" is not, so the name is somebody else's. More letters than the other parts plus one
  // are no initials either.
  return davor.find_first_not_of(anfaenge) != davor.npos || davor.size() > namensteile.size() + 1;
}

// "Frank" begins "Frankfurt", which nobody has redacted, but also "frankhuber" and "Franks".
bool GeschwaerzterText::Begriff::beginntAnderesWort(std::u16string_view worin, size_t ende) const {
  constexpr size_t ENDUNG = 2;  // letters
  if (!vorname || namensteile.empty()) return false;
  size_t bis = ende;
  while (bis < worin.size() && u_isalpha(worin[bis])) ++bis;
  const std::u16string rest = nurBuchstaben(worin.substr(ende, bis - ende));
  const bool neuesWort = bis > ende && u_isupper(worin[ende]) && u_islower(worin[ende - 1]);  // "FrankAkte.pdf"
  // "Frankfurt" leaves "furt", four letters that begin no other part of the name, and the hit is
  // dropped. "frankhuber" leaves "huber" and is kept, as is "Franks" with its single letter.
  return rest.size() > ENDUNG && !neuesWort && std::ranges::none_of(namensteile, [&](const std::u16string& teil) {
           return rest.starts_with(nurBuchstaben(teil));
         });
}

// "karl.steinhuber@…" is not Karl Oberhuber's.
bool GeschwaerzterText::Begriff::inFremderAdresse(std::u16string_view worin, size_t ort) const {
  constexpr size_t WORT = 3;  // letters: fewer are initials
  const auto gehoertDazu = [](char16_t c) { return u_isalnum(c) || c == u'.' || c == u'_' || c == u'-'; };
  if (!vorname || namensteile.empty()) return false;
  size_t von = ort, bis = ort;
  while (von > 0 && gehoertDazu(worin[von - 1])) --von;
  while (bis < worin.size() && gehoertDazu(worin[bis])) ++bis;
  // Only what stands directly before an @ is an address.
  if (bis == worin.size() || worin[bis] != u'@') return false;
  bool andere = false;
  for (size_t i = von; i < bis; ++i) {
    const size_t anfang = i;
    while (i < bis && u_isalpha(worin[i])) ++i;
    const std::u16string wort = nurBuchstaben(worin.substr(anfang, i - anfang));
    // A run of letters outside the hit has to begin with another part of the name, while the run
    // with the hit may hold it anywhere. So "karlhuber" is Karl Huber's, and "steinhuber" beside
    // "karl" is not.
    const bool anderswo = ort < anfang || ort >= i;
    const auto seiner = [&](std::u16string_view teil) {
      const size_t da = wort.find(nurBuchstaben(teil));
      return anderswo ? da == 0 : da != wort.npos;
    };
    if (std::ranges::any_of(namensteile, seiner)) return false;
    andere = andere || (anderswo && wort.size() >= WORT);
  }
  // Without another word of at least three letters the address may still be his: "karl.h" has only
  // an initial.
  return andere;
}

// "Hubertus" is no "Huber", but "huberanna" is Anna Huber.
bool GeschwaerzterText::Begriff::nurTeil(std::u16string_view worin, size_t von, size_t bis) const {
  std::u16string name = text;
  // The check gets the name with a capital, as it stands in a text, although the term may be
  // written small.
  if (name.size() > KURZ) name[0] = char16_t(u_toupper(name[0]));  // out of an address
  if (namensteile.empty()) return ostrel::nurTeil(worin, von, bis, name);
  const std::u16string rest = nurBuchstaben(worin.substr(bis, worin.find_first_of(u" \n\t", bis) - bis));
  // The text is cut at the hit so that only its end is judged. in() has to ask endetFremdenNamen
  // before this.
  return ostrel::nurTeil(worin.substr(von), 0, bis - von, name) &&  // what stands before was asked above
         std::ranges::none_of(namensteile,
                              [&](const std::u16string& teil) { return rest.starts_with(nurBuchstaben(teil)); });
}

// hier has to be made from worin, since the places found in the one are used in the other.
Stellenliste GeschwaerzterText::Begriff::in(const Suchtext& hier, std::u16string_view worin,
                                            std::set<std::string>* aehnliche) const {
  Stellenliste aus = gesucht.in(hier);
  std::erase_if(aus, [&](const auto& s) {
    size_t von = size_t(s.first), bis = size_t(s.second);
    if (endetFremdenNamen(worin, von) || beginntAnderesWort(worin, bis) || inFremderAdresse(worin, von)) return true;
    if (!nurTeil(worin, von, bis)) return false;
    while (von > 0 && u_isalpha(worin[von - 1])) --von;
    while (bis < worin.size() && u_isalpha(worin[bis])) ++bis;
    // Only hits that nurTeil refuses are reported, with the whole word around them, so the caller
    // can learn of similar words that stay.
    if (aehnliche && text.size() > KURZ) aehnliche->insert(zuUtf8(worin.substr(von, bis - von)));
    return true;
  });
  return aus;
}

bool GeschwaerzterText::stehtIn(std::string_view text) const {
  if (leer() || text.empty()) return false;
  const std::u16string wort = zuUtf16(text);
  const Suchtext t(wort);
  // Stops at the first term that is found, so the set of similar words holds only what was met
  // until then.
  return std::ranges::any_of(_begriffe, [&](const Begriff& b) { return !b.in(t, wort, _aehnliche).empty(); });
}

std::string GeschwaerzterText::getilgt(std::string_view text) const { return getilgt(text, false); }
std::string GeschwaerzterText::getilgterName(std::string_view name) const { return getilgt(name, true); }

// Compares the whole title; a redacted line inside a longer one does not count here.
bool GeschwaerzterText::hatUeberschrift(std::string_view titel) const { return _zeilen.contains(alsTitel(titel)); }
std::string GeschwaerzterText::getilgterTitel(std::string_view titel) const {
  return hatUeberschrift(titel) ? zuUtf8(BALKEN) : getilgt(titel);
}

// With nummern the bar carries the place of its term in the list, from 1, so the same term has the
// same number in all names and different ones stay distinguishable.
std::string GeschwaerzterText::getilgt(std::string_view text, bool nummern) const {
  std::u16string t = zuUtf16(text);
  for (size_t n = 0; n < _begriffe.size(); ++n) {
    const std::u16string balken = BALKEN + (nummern ? zuUtf16(std::to_string(n + 1)) : u"");
    // The search text is made anew for each term, because the replacements before have moved the
    // places.
    const Stellenliste stellen = _begriffe[n].in(Suchtext(t), t, nullptr);
    // Backwards, so that the places of the hits still to come stay valid when a bar has another
    // length than the term.
    for (size_t i = stellen.size(); i-- > 0;)
      t.replace(size_t(stellen[i].first), size_t(stellen[i].second - stellen[i].first), balken);
  }
  return zuUtf8(t);
}

}  // namespace ostrel
