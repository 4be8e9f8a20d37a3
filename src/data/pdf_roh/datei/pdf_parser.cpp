/*
 * Reads PDF syntax from one text in three ways that share the position pos. wert() is tolerant and
 * builds values, recovering from many kinds of damage. stuecke() is strict and cuts a dictionary
 * into slices of its text, giving up at the first irregularity so that the caller can fall back on
 * parsing. befehl() reads content streams operator by operator; it gets its operands from wert()
 * through naechster(), which switches references off. Both wert() and ueberspringen() count their
 * nesting in tiefe, since they call themselves.
 */
#include "data/pdf_roh/datei/pdf_parser.h"

#include <array>
#include <climits>
#include <cstring>

#include "grund/zahl.h"

namespace ostrel {

namespace {

// Bounds the recursion, so that thousands of opening brackets cannot exhaust the stack.
constexpr int groessteTiefe = 64;

// Characters that may stand in a word: neither white space nor delimiters. Computed at compile
// time, as the loops ask for each character.
constexpr std::array<bool, 256> wortZeichen = [] {
  std::array<bool, 256> t{};
  for (int i = 0; i < 256; ++i) {
    t[i] = !pdfIstLeer(static_cast<unsigned char>(i)) && !pdfIstGrenze(static_cast<unsigned char>(i));
  }
  return t;
}();

int hexWert(char z) {
  if (z >= '0' && z <= '9') return z - '0';
  if (z >= 'A' && z <= 'F') return z - 'A' + 10;
  if (z >= 'a' && z <= 'f') return z - 'a' + 10;
  return -1;
}

// "/A#20B" is the name "/A B".
std::string nameKlar(std::string_view name) {
  if (name.find('#') == std::string_view::npos) return std::string(name);
  std::string aus;
  for (size_t i = 0; i < name.size(); ++i) {
    // A '#' without two hex digits behind it stays in the name as it is.
    if (name[i] == '#' && i + 2 < name.size() && hexWert(name[i + 1]) >= 0 && hexWert(name[i + 2]) >= 0) {
      aus += char(hexWert(name[i + 1]) << 4 | hexWert(name[i + 2]));
      i += 2;
    } else {
      aus += name[i];
    }
  }
  return aus;
}

// True for an empty text too; zahlUeberspringen relies on that for "4." and ".5".
bool nurZiffern(std::string_view text) {
  return std::ranges::all_of(text, [](char z) { return z >= '0' && z <= '9'; });
}

// Looks only at the characters, so "-" and "1-2" pass as well; zahlAus makes 0 and 1 of them.
bool istZahlwort(std::string_view wort) {
  for (const char z : wort) {
    if ((z < '0' || z > '9') && z != '.' && z != '-' && z != '+') return false;
  }
  return !wort.empty();
}

// Files hold numbers such as "-.5", "4." and "--3": what can be made out of them counts.
PdfWert zahlAus(std::string_view wort) {
  // The word must not be empty. Only its first character decides the sign, so "--3" is -3.
  const bool negativ = wort.front() == '-';
  while (!wort.empty() && (wort.front() == '-' || wort.front() == '+')) wort.remove_prefix(1);
  int64_t ziffern = 0;
  int anzahl = 0, stellen = 0;
  bool punkt = false;
  size_t i = 0;
  for (; i < wort.size(); ++i) {
    const char z = wort[i];
    if (z == '.' && !punkt) {
      punkt = true;
      continue;
    }
    // A second point or a sign inside ends the number: "1.2.3" is 1.2.
    if (z < '0' || z > '9') break;
    // Eighteen digits always fit an int64_t; later ones are counted but not added.
    if (anzahl < 18) ziffern = ziffern * 10 + (z - '0');
    // Leading zeros do not count as digits, though those behind the point count as places: "0.05"
    // has one digit and two places, 5 / 100.
    anzahl += ziffern != 0;
    stellen += punkt;
  }
  // Whole numbers of up to 17 digits stay integers; longer ones, and all with a point, become
  // doubles.
  if (anzahl < 18 && !punkt) return negativ ? -ziffern : ziffern;
  static constexpr double zehner[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                      1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
  double wert;
  if (anzahl <= 15 && stellen <= 15) {  // exact: both numbers fit a double
    wert = double(ziffern) / zehner[stellen];
  } else {
    // Gives zahlLesen a digit on both sides of any point: ".5" becomes "0.5" and "5." becomes "5".
    std::string text(wort.substr(0, i));
    if (text.ends_with('.')) text.pop_back();
    wert = zahlLesen(text.starts_with('.') ? "0" + text : text).value_or(0);
  }
  return negativ ? -wert : wert;
}

int kurzeFarbanteile(std::string_view raum) {
  if (raum == "/G" || raum == "/DeviceGray" || raum == "/CalGray" || raum == "/I" || raum == "/Indexed") return 1;
  if (raum == "/RGB" || raum == "/DeviceRGB" || raum == "/CalRGB") return 3;
  if (raum == "/CMYK" || raum == "/DeviceCMYK") return 4;
  return 0;
}

// The short key wins when both are there. The result refers into dict, which must outlive it.
const PdfWert& kurz(const PdfWert& dict, std::string_view kurzform, std::string_view langform) {
  const PdfWert& w = dict[kurzform];
  return w.istNull() ? dict[langform] : w;
}

// The length of an unfiltered inline image's data; nothing when it cannot be told.
std::optional<size_t> bildLaenge(const PdfWert& dict, const std::function<int(std::string_view)>& anteile) {
  const PdfWert& filter = kurz(dict, "/F", "/Filter");
  if (filter.istName() || filter.size() > 0) return {};
  const bool maske = kurz(dict, "/IM", "/ImageMask").wahr();
  const PdfWert& raum = kurz(dict, "/CS", "/ColorSpace");
  const std::string& name = raum.istListe() ? raum[0].name() : raum.name();
  int farben = maske ? 1 : kurzeFarbanteile(name);
  // Names that are not built in can be colour spaces from the page's resources, which only the
  // caller can look up.
  if (farben == 0 && anteile) farben = anteile(name);
  const int64_t bits = maske ? 1 : kurz(dict, "/BPC", "/BitsPerComponent").ganz(8);
  const int64_t breite = kurz(dict, "/W", "/Width").ganz(0), hoehe = kurz(dict, "/H", "/Height").ganz(0);
  // With these bounds a row has at most 2^33 bits, or 2^30 bytes, and the whole picture 2^54
  // bytes, so the product below cannot overflow.
  if (farben <= 0 || farben > 32 || bits <= 0 || bits > 16) return {};
  if (breite <= 0 || hoehe <= 0 || breite > 1 << 24 || hoehe > 1 << 24) return {};
  // Rows are padded to whole bytes: 10 pixels of one bit take (10 + 7) / 8 = 2 bytes, and three
  // such rows 6.
  return size_t((breite * farben * bits + 7) / 8 * hoehe);
}

// "EI" as a word of its own that readable text follows, not two bytes of the picture.
bool bildEndeBei(std::string_view text, size_t ort) {
  if (text.substr(ort, 2) != "EI") return false;
  const std::string_view danach = text.substr(ort + 2, 16);
  if (!danach.empty() && wortZeichen[static_cast<unsigned char>(danach[0])]) return false;
  for (const unsigned char z : danach) {
    // Bytes above 126 and control characters other than white space point to picture data.
    if (z > 126 || (z < 32 && !pdfIstLeer(z))) return false;
  }
  return true;
}

// These characters cannot begin a value: closing brackets without a partner, and braces.
bool beginntNichts(char z) { return std::string_view("{})]>").find(z) != std::string_view::npos; }

// Counts one level of nesting for as long as it lives, also when an exception leaves the scope. It
// throws before counting, because the destructor does not run after a failed constructor.
struct Stufe {
  explicit Stufe(int& tiefe) : tiefe(tiefe) {
    if (tiefe >= groessteTiefe) throw PdfFormatFehler("Zu tief verschachtelt");
    ++tiefe;
  }
  ~Stufe() { --tiefe; }
  int& tiefe;
};

}  // namespace

void PdfParser::leer() {
  while (pos < text.size()) {
    const unsigned char z = static_cast<unsigned char>(text[pos]);
    if (z == '%') {
      while (pos < text.size() && text[pos] != '\r' && text[pos] != '\n') ++pos;
    } else if (pdfIstLeer(z)) {
      ++pos;
    } else {
      return;
    }
  }
}

std::string_view PdfParser::wortLesen() {
  const size_t von = pos;
  while (pos < text.size() && wortZeichen[static_cast<unsigned char>(text[pos])]) ++pos;
  return text.substr(von, pos - von);
}

// Matches whole words only: "obj" is not found in "object". White space and comments before the
// word are consumed even when it does not match.
bool PdfParser::wort(std::string_view erwartet) {
  leer();
  const size_t danach = pos + erwartet.size();
  if (text.substr(pos, erwartet.size()) != erwartet) return false;
  if (danach < text.size() && wortZeichen[static_cast<unsigned char>(text[danach])]) return false;
  pos = danach;
  return true;
}

PdfWert PdfParser::wert() {
  const Stufe stufe(tiefe);
  leer();
  return einWert();
}

PdfWert PdfParser::einWert() {
  if (pos >= text.size()) throw PdfFormatFehler("Ende");
  const char z = text[pos];
  if (z == '/') {
    const size_t von = pos++;
    // Only moves pos to the end of the name; the slice from von keeps the slash, by which names
    // differ from keywords.
    wortLesen();
    return PdfNameWert{nameKlar(text.substr(von, pos - von))};
  }
  if (z == '(') return PdfZeichenkette{ketteLesen()};
  if (z == '[') return listeLesen();
  if (z == '<') return text.substr(pos, 2) == "<<" ? dictLesen() : PdfWert(PdfZeichenkette{hexLesen()});
  const std::string_view wort = wortLesen();
  if (wort.empty()) {
    // Stepping over the character before throwing is what lets naechster() go on after the
    // failure.
    ++pos;
    throw PdfFormatFehler(std::string("Unerwartetes Zeichen ") + z);
  }
  if (istZahlwort(wort)) return zahlOderVerweis(wort);
  if (wort == "true") return true;
  if (wort == "false") return false;
  if (wort == "null") return {};
  // An unknown word becomes a name without a slash; befehl() recognises operators by that.
  return PdfNameWert{std::string(wort)};
}

// Looks ahead for "12 0 R". In "12 0 5" the third part is no R, so pos returns to behind the 12
// and the 0 is read again as a number of its own.
PdfWert PdfParser::zahlOderVerweis(std::string_view wort) {
  PdfWert zahl = zahlAus(wort);
  if (!mitVerweisen || !zahl.istGanz() || *zahl.ganz() < 0) return zahl;
  const size_t nachZahl = pos;
  leer();
  if (pos < text.size() && text[pos] >= '0' && text[pos] <= '9') {
    const std::string_view generation = wortLesen();
    if (nurZiffern(generation)) {
      leer();
      if (pos < text.size() && text[pos] == 'R') {
        ++pos;
        // The generation is dropped, and a number too large for an int becomes 0.
        return PdfVerweis{*zahl.ganz() <= INT_MAX ? int(*zahl.ganz()) : 0};
      }
    }
  }
  pos = nachZahl;
  return zahl;
}

// Tolerant as PDFium is, which reads words: strays between the entries, a key without a value and a dictionary that ends
// with its object must not cost the whole object.
PdfWert PdfParser::dictLesen() {
  constexpr int verirrteHoechstens = 8;  // binary data are full of them
  pos += 2;
  PdfWert dict = PdfWert::dict();
  int verirrte = 0;
  const auto verirrtes = [&] {
    if (++verirrte > verirrteHoechstens) throw PdfFormatFehler(std::string("Unerwartetes Zeichen ") + text[pos]);
    ++pos;
  };
  while (true) {
    leer();
    if (text.substr(pos, 2) == ">>") {
      pos += 2;
      return dict;
    }
    if (pos >= text.size()) throw PdfFormatFehler("Schlüssel erwartet");
    if (text[pos] != '/') {
      const size_t von = pos;
      const std::string_view fremd = wortLesen();
      // The word is left unread, so that whoever reads the object still finds its end or its
      // stream.
      if (fremd == "endobj" || fremd == "stream") {
        pos = von;
        return dict;
      }
      // A stray word is skipped as a whole and not counted; only single characters that form no
      // word use up the allowance.
      if (fremd.empty()) verirrtes();
      continue;
    }
    const size_t von = pos++;
    wortLesen();
    const std::string schluessel = nameKlar(text.substr(von, pos - von));
    leer();
    // The key had no value and is dropped; the next round closes the dictionary.
    if (text.substr(pos, 2) == ">>") continue;
    if (pos < text.size() && beginntNichts(text[pos]))
      verirrtes();
    else
      dict.setzen(schluessel, wert());
  }
}

PdfWert PdfParser::listeLesen() {
  ++pos;
  std::vector<PdfWert> werte;
  while (true) {
    leer();
    if (pos >= text.size()) throw PdfFormatFehler("Array offen");
    // pos stays before the word or the ">>", so the dictionary around the list can still close
    // properly.
    if (text.substr(pos, 6) == "endobj" || text.substr(pos, 2) == ">>") return werte;  // not closed
    if (beginntNichts(text[pos])) {  // "]", or another one where that is damaged
      ++pos;
      return werte;
    }
    werte.push_back(wert());
  }
}

std::string PdfParser::ketteLesen() {
  std::string aus;
  // Inner brackets belong to the text as long as they are balanced: "(a(b)c)" gives "a(b)c".
  int offen = 1;
  ++pos;
  while (pos < text.size()) {
    const char z = text[pos++];
    if (z == '(') {
      ++offen;
    } else if (z == ')') {
      if (--offen == 0) return aus;
    } else if (z == '\\') {
      if (pos >= text.size()) break;
      const char f = text[pos++];
      if (f >= '0' && f <= '7') {
        int wert = f - '0';
        // An octal escape has one to three digits: "\0053" is byte 5 followed by the character 3.
        // The mask below cuts "\777", 511, to 255.
        for (int i = 0; i < 2 && pos < text.size() && text[pos] >= '0' && text[pos] <= '7'; ++i) {
          wert = wert * 8 + (text[pos++] - '0');
        }
        aus += char(wert & 255);
      } else if (f == '\r') {
        // A backslash at the end of a line joins it with the next; CR and LF together are one line
        // end.
        if (pos < text.size() && text[pos] == '\n') ++pos;
      } else if (f != '\n') {
        static constexpr std::string_view zeichen = "nrtbf", werte = "\n\r\t\b\f";
        const size_t ort = zeichen.find(f);
        // Behind any other character the backslash just disappears, which also covers escaped
        // brackets and backslashes.
        aus += ort == std::string_view::npos ? f : werte[ort];
      }
      continue;
    }
    aus += z;
  }
  return aus;  // not closed: what there is
}

std::string PdfParser::hexLesen() {
  const size_t ende = text.find('>', pos);
  if (ende == std::string_view::npos) {
    pos = text.size();
    throw PdfFormatFehler("Hex-String offen");
  }
  const size_t von = pos + 1;
  pos = ende + 1;
  return pdfHexBytes(text.substr(von, ende - von));
}

// Skips everything that is no hex digit. A last digit without partner is the high half of its
// byte: "48657" gives 48 65 70.
std::string pdfHexBytes(std::string_view ziffern) {
  std::string aus;
  aus.reserve(ziffern.size() / 2 + 1);
  int hoch = -1;
  for (const char z : ziffern) {
    const int ziffer = hexWert(z);
    if (ziffer < 0) continue;
    if (hoch < 0) {
      hoch = ziffer;
    } else {
      aus += char(hoch << 4 | ziffer);
      hoch = -1;
    }
  }
  if (hoch >= 0) aus += char(hoch << 4);
  return aus;
}

// ---------------------------------------------------------------- text that is copied, not parsed

bool PdfParser::stuecke(std::vector<PdfStueck>& aus) {
  aus.clear();
  // Unlike leer() this does not skip comments, so a comment between the entries makes the reading
  // fail.
  const auto weiter = [&] {
    while (pos < text.size() && pdfIstLeer(static_cast<unsigned char>(text[pos]))) ++pos;
  };
  weiter();
  if (text.substr(pos, 2) != "<<") return false;
  pos += 2;
  while (true) {
    weiter();
    if (text.substr(pos, 2) == ">>") {
      pos += 2;
      return true;
    }
    const size_t von = pos;
    if (pos >= text.size() || text[pos] != '/' || !nameUeberspringen()) return false;
    PdfStueck s{text.substr(von, pos - von), {}};
    // With a key written twice it would be unclear which value counts.
    if (std::ranges::find(aus, s.schluessel, &PdfStueck::schluessel) != aus.end()) return false;
    weiter();
    const size_t wertVon = pos;
    if (!ueberspringen(s.verweise)) return false;
    s.wert = text.substr(wertVon, pos - wertVon);
    aus.push_back(s);
  }
}

// The value at the parser's place; false when it is not written exactly as it should be.
bool PdfParser::ueberspringen(bool& verweise) {
  // Checked before Stufe is made, so that too deep a nesting gives false here and no exception.
  if (pos >= text.size() || tiefe >= groessteTiefe) return false;
  const Stufe stufe(tiefe);
  const auto weiter = [&] {
    while (pos < text.size() && pdfIstLeer(static_cast<unsigned char>(text[pos]))) ++pos;
    return pos < text.size();
  };
  switch (text[pos]) {
    case '/':
      return nameUeberspringen();
    case '(':
      return ketteUeberspringen();
    case '[':
      for (++pos; weiter() && text[pos] != ']';) {
        if (!ueberspringen(verweise)) return false;
      }
      // False when the text ended before the "]"; otherwise this also steps over it.
      return pos++ < text.size();
    case '<':
      if (text.substr(pos, 2) == "<<") {
        for (pos += 2; weiter() && text[pos] == '/';) {
          if (!nameUeberspringen() || !weiter() || !ueberspringen(verweise)) return false;
        }
        if (text.substr(pos, 2) != ">>") return false;
        pos += 2;
        return true;
      }
      for (++pos; pos < text.size() && (hexWert(text[pos]) >= 0 || pdfIstLeer(static_cast<unsigned char>(text[pos])));)
        ++pos;
      return pos < text.size() && text[pos++] == '>';
    default:
      return zahlUeberspringen(verweise);
  }
}

// Only what has to be escaped may be: the same name must not be written in two ways.
bool PdfParser::nameUeberspringen() {
  const size_t von = pos++;
  bool klar = true;
  for (; pos < text.size() && wortZeichen[static_cast<unsigned char>(text[pos])]; ++pos)
    klar = klar && text[pos] != '#';
  const std::string_view name = text.substr(von, pos - von);
  // A name with '#' is decoded and written again, and must come out the same. Names without one
  // need no such test.
  return klar || pdfNameText(nameKlar(name)) == name;
}

bool PdfParser::ketteUeberspringen() {
  int offen = 0;
  for (; pos < text.size(); ++pos) {
    if (text[pos] == '\\') {
      // Together with the loop's own step this passes over the escaped character, so an escaped
      // bracket does not count.
      ++pos;
    } else if (text[pos] == '(') {
      ++offen;
    } else if (text[pos] == ')' && --offen == 0) {
      ++pos;
      return true;
    }
  }
  return false;
}

// A number, a reference or a keyword.
bool PdfParser::zahlUeberspringen(bool& verweise) {
  const auto ziffern = [&](size_t& ort) {
    const size_t von = ort;
    while (ort < text.size() && text[ort] >= '0' && text[ort] <= '9') ++ort;
    return ort > von;
  };
  const auto wortende = [&](size_t ort) {
    return ort >= text.size() || !wortZeichen[static_cast<unsigned char>(text[ort])];
  };
  const auto leerzeichen = [&](size_t& ort) {
    const size_t von = ort;
    while (ort < text.size() && pdfIstLeer(static_cast<unsigned char>(text[ort]))) ++ort;
    return ort > von;
  };
  size_t ort = pos;
  if (ziffern(ort) && wortende(ort)) {
    // The number alone already counts as a value; pos moves on behind the R only if the whole
    // reference is there. In "12 0 5" just the 12 is skipped.
    pos = ort;
    if (leerzeichen(ort) && ziffern(ort) && leerzeichen(ort) && text.substr(ort, 1) == "R" && wortende(ort + 1)) {
      pos = ort + 1;
      verweise = true;
    }
    return true;
  }
  const std::string_view wort = wortLesen();
  if (wort == "true" || wort == "false" || wort == "null") return true;
  // At most one sign is taken off, so "--3", which zahlAus accepts, is refused here.
  const std::string_view betrag = wort.substr(!wort.empty() && (wort[0] == '-' || wort[0] == '+'));
  const size_t punkt = std::min(betrag.find('.'), betrag.size());
  return !betrag.empty() && betrag != "." && nurZiffern(betrag.substr(0, punkt)) &&
         (punkt == betrag.size() || nurZiffern(betrag.substr(punkt + 1)));
}

// ---------------------------------------------------------------- content streams and character maps

bool PdfParser::naechster(PdfWert& aus) {
  // Otherwise "1 0 0 RG" would give the number 1, a reference made of "0 0 R" and an operator G.
  mitVerweisen = false;
  while (true) {
    leer();
    if (pos >= text.size()) return false;
    if (beginntNichts(text[pos])) {
      ++pos;
      continue;
    }
    try {
      aus = wert();
      return true;
    } catch (const PdfFormatFehler&) {
      // Each failure has moved on by at least one character.
    }
  }
}

// Collects values until a name without a slash comes, the operator: "1 0 0 RG" gives three values
// and the name RG. Values at the end that no operator follows are dropped with the result false.
bool PdfParser::befehl(PdfBefehl& aus, const std::function<int(std::string_view)>& anteile) {
  constexpr size_t vieleWerte = 1024;  // no operator takes more; junk must not pile up
  aus.werte.clear();
  aus.datenVon = aus.datenBis = 0;
  leer();
  aus.von = pos;
  PdfWert w;
  while (naechster(w)) {
    if (!w.istName() || w.name().starts_with('/')) {
      if (aus.werte.size() >= vieleWerte) aus.werte.clear();
      aus.werte.push_back(std::move(w));
      continue;
    }
    aus.name = std::move(w).name();
    if (aus.name == "BI") bildLesen(aus, anteile);
    aus.bis = pos;
    return true;
  }
  return false;
}

void PdfParser::bildLesen(PdfBefehl& aus, const std::function<int(std::string_view)>& anteile) {
  PdfWert dict = PdfWert::dict(), schluessel, w;
  while (naechster(schluessel) && !schluessel.istName("ID")) {
    if (!schluessel.name().starts_with('/')) continue;
    // The last key had no value and ID was taken in its place, so the data begin here already.
    if (!naechster(w) || w.istName("ID")) break;
    dict.setzen(schluessel.name(), w);
  }
  // Just one white space character separates ID from the data; a second one may be the first byte
  // of the picture.
  if (pos < text.size() && pdfIstLeer(static_cast<unsigned char>(text[pos]))) ++pos;
  aus.datenVon = pos;

  const std::optional<size_t> laenge = bildLaenge(dict, anteile);
  aus.werte.assign(1, std::move(dict));
  // The computed length counts only if EI really follows it; otherwise the dictionary is wrong and
  // the data are searched.
  if (laenge && *laenge <= text.size() - pos) {
    size_t ende = pos + *laenge;
    while (ende < text.size() && pdfIstLeer(static_cast<unsigned char>(text[ende]))) ++ende;
    if (text.substr(ende, 2) == "EI") {
      aus.datenBis = pos + *laenge;
      pos = ende + 2;
      return;
    }
  }
  for (size_t ort = pos; (ort = text.find("EI", ort)) != std::string_view::npos; ++ort) {
    // EI must follow white space, except at the very start of the data; that one character is then
    // left out of datenBis.
    if (ort > pos && !pdfIstLeer(static_cast<unsigned char>(text[ort - 1]))) continue;
    if (!bildEndeBei(text, ort)) continue;
    aus.datenBis = ort > pos ? ort - 1 : ort;
    pos = ort + 2;
    return;
  }
  // No end was found: everything left is data, and the next call finds nothing more.
  aus.datenBis = pos = text.size();
}

}  // namespace ostrel
