/*
 * Finds amounts of money and other numbers in text or on a page, and adds them up for display.
 * Page letters are first joined to pieces by their distance; `fundeIn` then looks for amounts in
 * each piece, as it does in each line of plain text. `betraegeImBereich` picks those that a marked
 * area means. `zahlenAus` settles the decimal sign for all of them together before it takes their
 * values, and `rechnerErgebnis` writes the sum.
 */
#include "data/modell/text/summen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Limits the decimal places shown; the values themselves are summed unrounded.
constexpr int MEISTE_STELLEN = 4;

// Words that stand beside each other, one blank between two, and the place of each letter.
struct Stueck {
  // Both members have the same length, so a place in the text is also one in the boxes; a blank
  // takes the box of the letter after it.
  std::u16string text;
  std::vector<PdfRechteck> boxen;
};

struct Fund : TextStelle {
  Betrag betrag;
};

std::vector<TextStelle> worteIn(const std::u16string& text) {
  std::vector<TextStelle> aus;
  for (size_t i = 0; i < text.size(); ++i) {
    if (u_isUWhiteSpace(text[i])) continue;
    if (i == 0 || u_isUWhiteSpace(text[i - 1])) aus.push_back({i, i});
    aus.back().bis = i + 1;
  }
  return aus;
}

std::optional<Fund> gelesen(const std::u16string& text, TextStelle ort) {
  const std::string zahl = zuUtf8(text.substr(ort.von, ort.bis - ort.von));
  auto betrag = betragLesen(zahl);
  if (!betrag) betrag = gemischteZahlLesen(zahl);
  return betrag ? std::optional(Fund{ort, *betrag}) : std::nullopt;
}

// The same without what a sentence or a leader puts around an amount: "(netto 12,50)," or "....12,50".
std::optional<Fund> ohneSatzzeichen(const std::u16string& text, TextStelle ort) {
  if (auto fund = gelesen(text, ort)) return fund;
  constexpr std::u16string_view zeichen = u".,;:!?=*\"„“”«»[]";
  // A bracket goes only while its partner is not in the range: "12,50)," becomes "12,50", but
  // "(12,50)," keeps both brackets and loses the comma.
  const auto weg = [&](char16_t c, char16_t klammer, char16_t andere) {
    return zeichen.find(c) != zeichen.npos ||
           (c == klammer && text.substr(ort.von, ort.bis - ort.von).find(andere) == std::u16string::npos);
  };
  while (ort.von < ort.bis && weg(text[ort.von], u'(', u')')) ++ort.von;
  while (ort.von < ort.bis && weg(text[ort.bis - 1], u')', u'(')) --ort.bis;
  return gelesen(text, ort);
}

// "12,5kg", "1½l" and "netto:12,50", but no "A4", "0221-123" or "12/2026".
std::optional<Fund> imWort(const std::u16string& text, TextStelle wort) {
  static const Muster zahl("[-−–]?(?:\\d(?:[\\d.,'’]*\\d)?[¼-¾⅐-⅞]?|[¼-¾⅐-⅞])");
  const std::u16string w = text.substr(wort.von, wort.bis - wort.von);
  const auto treffer = zahl.alle(w, 2);
  // Two numbers in one word make it something else: "0221-123" gives "0221" and "-123". A letter
  // right before the number rules out "A4".
  if (treffer.size() != 1 || (treffer[0].von > 0 && u_isalnum(w[treffer[0].von - 1]))) return {};
  return gelesen(text, {wort.von + treffer[0].von, wort.von + treffer[0].bis});
}

// A dash alone is the sign of its neighbour only where nothing else stands, and there blanks part groups of whole
// numbers, too.
std::vector<Fund> fundeIn(const std::u16string& text) {
  constexpr size_t meisteWorte = 6;
  if (auto alles = gelesen(text, {0, text.size()})) return {*alles};
  const std::vector<TextStelle> worte = worteIn(text);
  const auto strich = [&](const TextStelle& w) {
    return text.substr(w.von, w.bis - w.von).find_first_not_of(u"-−–—+") == std::u16string::npos;
  };
  std::vector<Fund> aus;
  for (size_t i = 0; i < worte.size();) {
    std::optional<Fund> bester;
    size_t weiter = i + 1;
    // The longest run of words that can be read wins, so a failure does not end the search.
    for (size_t j = i; j < std::min(worte.size(), i + meisteWorte) && !strich(worte[j]); ++j) {
      const auto fund = ohneSatzzeichen(text, {worte[i].von, worte[j].bis});
      const auto mitZiffern = std::count_if(worte.begin() + long(i), worte.begin() + long(j) + 1,
                                            [&](const TextStelle& w) { return u_isdigit(text[w.von]) != 0; });
      // Several words that begin with digits count as one amount only with decimal places: "1
      // 234,50" is one, while "12 34" within a longer line stays two numbers.
      if (!fund || (mitZiffern > 1 && fund->betrag.stellen == 0)) continue;
      bester = fund;
      weiter = j + 1;
    }
    if (!bester) bester = imWort(text, worte[i]);
    if (bester) aus.push_back(*bester);
    i = weiter;
  }
  return aus;
}

// Wider gaps than between words part columns, whose numbers have nothing to do with each other.
std::vector<Stueck> stuecke(const SeitenZeichen& z) {
  constexpr double wortluecke = 0.6, spaltenluecke = 1.2;  // heights
  std::vector<Stueck> aus(1);
  const PdfRechteck* davor = nullptr;
  bool leer = false;
  for (size_t i = 0; i < std::min(z.text.size(), z.rechtecke.size()); ++i) {
    if (u_isUWhiteSpace(z.text[i])) {
      leer = true;
      if (z.text[i] == u'\n' || z.text[i] == u'\r') davor = nullptr;
      continue;
    }
    const PdfRechteck& r = z.rechtecke[i];
    const double hoehe = davor ? std::max(r.hoehe(), davor->hoehe()) : 0, luecke = davor ? r.links - davor->rechts : 0;
    // A new piece begins after a line break, a wide gap, a jump back or a change of height on the
    // page. With letters 10 high, a gap of 5 joins them, 7 makes a blank and 13 parts the pieces.
    if (!davor || luecke > spaltenluecke * hoehe || luecke < -hoehe || r.unten > davor->oben || r.oben < davor->unten) {
      aus.emplace_back();
    } else if (leer || luecke > wortluecke * hoehe) {
      aus.back().text += u' ';
      aus.back().boxen.push_back(r);
    }
    aus.back().text += z.text[i];
    aus.back().boxen.push_back(r);
    davor = &r;
    leer = false;
  }
  return aus;
}

}  // namespace

double Zahlen::summe() const { return std::accumulate(werte.begin(), werte.end(), 0.0); }

std::vector<Betrag> betraegeIm(std::string_view text) {
  std::vector<Betrag> aus;
  for (const std::string& zeile : geteilt(text, "\n"))
    for (Fund& f : fundeIn(zuUtf16(zeile))) aus.push_back(std::move(f.betrag));
  return aus;
}

std::vector<BetragAmOrt> betraegeAuf(SeitenZeichen z, const PdfRechteck& bereich) {
  const Lesart lesart(leseDrehung(z, {bereich}));
  // `stuecke` compares letters from left to right, so the boxes are turned to the reading
  // direction first; each frame is turned back to the page at the end.
  z.rechtecke = lesart.hin(std::move(z.rechtecke));
  std::vector<BetragAmOrt> aus;
  for (const Stueck& s : stuecke(z))
    for (Fund& f : fundeIn(s.text)) {
      PdfRechteck rahmen = s.boxen[f.von];
      for (size_t i = f.von; i < f.bis; ++i) rahmen = rahmen.vereint(s.boxen[i]);
      // True where the amount fills its whole piece, as in a table cell; `betraegeImBereich`
      // widens its area only to such amounts.
      const bool allein = f.bis - f.von == s.text.size();
      aus.push_back({std::move(f.betrag), lesart.zurueck({rahmen})[0], allein});
    }
  return aus;
}

std::vector<Betrag> betraegeImBereich(const std::vector<BetragAmOrt>& betraege, PdfRechteck bereich) {
  const auto trifft = [](double von, double bis, double a, double b) {  // one has the middle of the other
    const double mitte = (von + bis) / 2, andere = (a + b) / 2;
    return (von <= andere && andere <= bis) || (a <= mitte && mitte <= b);
  };
  const auto imX = [&](const PdfRechteck& r) { return trifft(bereich.links, bereich.rechts, r.links, r.rechts); };
  const auto imY = [&](const PdfRechteck& r) { return trifft(bereich.unten, bereich.oben, r.unten, r.oben); };
  // An area drawn from one number to another often covers just parts of them. Say it spans x 25 to
  // 30 and y 7 to 93, and the top amount x 0 to 40 and y 90 to 100: the amount's middle, 95, lies
  // outside. Widened to x 0 to 40 and y up to 100, the area takes it in.
  PdfRechteck ganz = bereich;
  for (const BetragAmOrt& b : betraege) {
    const auto darauf = [&](PdfPunkt ecke) { return b.ort.enthaelt(ecke); };
    if (!b.allein || std::ranges::none_of(bereich.eckpunkte(), darauf)) continue;
    // An amount that is merely touched at a corner, and hit in neither direction, does not widen
    // the area.
    if (!imX(b.ort) && !imY(b.ort)) continue;
    const bool schmal = bereich.breite() < b.ort.breite(), flach = bereich.hoehe() < b.ort.hoehe();
    if (schmal || (flach && imY(b.ort)))
      ganz.links = std::min(ganz.links, b.ort.links), ganz.rechts = std::max(ganz.rechts, b.ort.rechts);
    if (flach || imX(b.ort))
      ganz.unten = std::min(ganz.unten, b.ort.unten), ganz.oben = std::max(ganz.oben, b.ort.oben);
  }
  // `imX` and `imY` refer to `bereich`, so from here on they test the widened area. Setting it
  // earlier would let one amount pull in the next, depending on their order.
  bereich = ganz;
  std::vector<Betrag> aus;
  for (const BetragAmOrt& b : betraege)
    if (imX(b.ort) && imY(b.ort)) aus.push_back(b.betrag);
  return aus;
}

Zahlen zahlenAus(const std::vector<Betrag>& betraege) {
  const char dezimal = dezimalzeichenAus(betraege, Sprache::dezimalzeichen()[0]);
  // Card statements mark what was paid back with CR; where debits are marked, too, CR is what came in.
  const bool soll = std::ranges::any_of(betraege, [](const Betrag& b) { return b.seite == "DR"; });
  Zahlen aus;
  for (const Betrag& roh : betraege) {
    const Betrag b = roh.mit(dezimal);
    // `0 - b.wert` keeps a zero from becoming -0.
    aus.werte.push_back(soll && b.seite == "CR" ? 0 - b.wert : b.wert);
    // The most exact amount sets the places: 1,5 and 2,25 give two.
    aus.stellen = std::max(aus.stellen, std::min(b.stellen, MEISTE_STELLEN));
  }
  return aus;
}

std::string rechnerZahl(int stellen, double zahl) {
  std::string text = festText(std::fabs(zahl), stellen);
  const size_t punkt = std::min(text.find('.'), text.size());
  const std::string komma = Sprache::dezimalzeichen(), tausender = komma == "." ? "," : ".";
  std::string ganz = text.substr(0, punkt);
  // Goes from the end in steps of three and stops at three digits or fewer, so no sign lands in
  // front: "1234567" becomes "1.234.567", "123" stays.
  for (size_t i = ganz.size(); i > 3;) ganz.insert(i -= 3, tausender);
  // What rounds to nothing gets no minus: -0.004 with two places is "0,00".
  const bool null = text.find_first_not_of("0.") == std::string::npos;
  return (zahl < 0 && !null ? "-" : "") + ganz + (punkt < text.size() ? komma + text.substr(punkt + 1) : "");
}

std::string rechnerErgebnis(const Zahlen& z) {
  return tr("Summe: {0} ({1})", {rechnerZahl(z.stellen, z.summe()), tr("{0} Werte", {std::to_string(z.werte.size())})});
}

}  // namespace ostrel
