/*
 * Gives the letters of embedded fonts new codes in the order of their texts, and rewrites the
 * content that shows them. A first pass over pages, forms and glyph drawings gathers the codes in
 * use; then each font gets its new codes, widths, data and text map; a second pass puts the new
 * codes into the content. Fonts whose codes must stay leave the shared map before that pass,
 * though their data may still be put in order. Where the font of a text cannot be told, Unklar
 * ends the run and the document goes back to its state before.
 */
#include "data/pdf_roh/inhalt/buchstabenfolge.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <set>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/inhalt/cff.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/pdf_roh/inhalt/truetype.h"
#include "data/pdf_roh/inhalt/type1.h"

namespace ostrel {
namespace {

// 268,435,456 bytes, the most that is decoded of one content stream or font file.
constexpr size_t GROESSTER_INHALT = size_t{1} << 28;

struct Unklar {};  // something may show letters in a way that is not followed here: all fonts stay as they are

// Three kinds come out of gelesen: with bytes 0 the codes stay; with bytes but no texts it is a
// Type 3 font of which only unused drawings are dropped; with both, the codes are given out anew.
struct Folgeschrift {
  size_t bytes = 0;  // of a code; 0: its codes stay as they are
  bool gezeigt = false;
  bool nurDaten = false;                       // only its data tell the order
  std::map<std::string, std::string> texte{};  // of all codes, as the file tells them
  std::set<std::string> benutzt{};
  std::map<std::string, std::string> neu{};  // codes by the old ones
};

struct Malinhalt {
  int seite = 0, strom = 0;  // one of them: a page, or what is painted on pages
  PdfWert ressourcen{};
};

class Buchstabenfolge {
 public:
  Buchstabenfolge(PdfRoh& roh, bool nurGezeigte) : _roh(roh), _nurGezeigte(nurGezeigte) {}

  // The order matters: a font can be renewed only when all contents were walked, because any of
  // them may show another of its codes or set a word spacing.
  void sortieren() {
    schriftenFinden();
    if (_schriften.empty()) return;
    inhalteFinden();
    // This pass hands each code back as it was, so no text changes and the result is not needed.
    // What counts is what it notes: used codes, shown fonts and word spacing.
    for (const Malinhalt& m : _inhalte)
      durchgehen(m, inhalt(m), [](Folgeschrift& s, const std::string& code) {
        s.benutzt.insert(code);
        return code;
      });
    // Unless only shown letters are wanted, those that the text map lists count as used too and so
    // keep a place in the font.
    for (auto& [_, s] : _schriften)
      for (const auto& [code, text] : s.texte)
        if (!_nurGezeigte) s.benutzt.insert(code);
    // A font that is erased here is not found in the next pass, which therefore leaves its codes
    // in the content alone.
    for (auto s = _schriften.begin(); s != _schriften.end();)
      s = erneuern(s->first, s->second) ? std::next(s) : _schriften.erase(s);
    if (_schriften.empty()) return;
    // The lookup of a new code cannot miss: the first pass put each code it met into benutzt, and
    // a font stays in the map only after all of those got a new one.
    for (const Malinhalt& m : _inhalte) {
      const std::string alt = inhalt(m);
      std::string neu =
          durchgehen(m, alt, [](const Folgeschrift& s, const std::string& code) { return s.neu.at(code); });
      if (neu != alt) setzen(m, std::move(neu));
    }
  }

 private:
  void schriftenFinden() {
    for (const char* schluessel : {"/FontDescriptor", "/DescendantFonts", "/CharProcs"})
      for (const int n : _roh.mitSchluessel(schluessel)) {
        const PdfWert s = _roh.objekt(n);
        // Descendant fonts are passed over, since the Type 0 font above them stands for them. A
        // font found by two of the keys is entered once.
        if (s.istDict() && s.hat("/Subtype") && !_roh.wert(s, "/Subtype").name().starts_with("/CIDFont"))
          _schriften.emplace(n, gelesen(s));
      }
    // Forms set new values with these. What a program embedded of a font for its own text has no letters for that.
    for (const auto& [name, schrift] :
         _roh.dict(_roh.dict(_roh.dict(_roh.katalog()["/AcroForm"])["/DR"])["/Font"]).eintraege())
      if (_roh.wert(_roh.dict(schrift), "/BaseFont").name().find('+') == std::string::npos)
        _schriften.erase(schrift.verweis());
  }

  // The codes of fonts that were made for this document mean nothing by themselves.
  Folgeschrift gelesen(const PdfWert& s) const {
    const PdfWert art = _roh.wert(s, "/Subtype"), kodierung = _roh.wert(s, "/Encoding");
    const bool typ3 = art.istName("/Type3") && kodierung.istDict() && !kodierung.hat("/BaseEncoding");
    const bool einfach = typ3 || ((art.istName("/TrueType") || art.istName("/Type1")) && kodierung.istNull());
    const bool cid = art.istName("/Type0") && kodierung.istName("/Identity-H");
    // For a simple font nachfahre gives back the font itself, so these two lines serve both kinds.
    const PdfWert karte = _roh.wert(nachfahre(s), "/CIDToGIDMap");
    const PdfWert angaben = _roh.dict(nachfahre(s)["/FontDescriptor"]);
    if (art.istName("/TrueType") && kodierung.istName()) return {.nurDaten = true};
    if (art.istName("/Type1") && (!kodierung.istNull() || angaben.hat("/FontFile3"))) return {.nurDaten = true};
    // A code must lead to its letter through the font itself. With another encoding, or a map from
    // CIDs to glyphs that is not the identity, the codes stay.
    if ((!einfach && !cid) || !(karte.istNull() || karte.istName("/Identity"))) return {};
    const char* datei = art.istName("/Type1") ? "/FontFile" : cid ? dateiIn(angaben) : "/FontFile2";
    if (!typ3 && !_roh.aufloesen(angaben[datei]).istStrom()) return {};
    // Without a text map there is nothing to sort by. One byte is still noted, so that the used
    // codes are gathered for zeichnungenKuerzen.
    if (typ3 && !s.hat("/ToUnicode")) return {.bytes = 1};
    const auto daten = _roh.stromDaten(s["/ToUnicode"]);
    if (!daten || cmapUeberlang(daten->text())) return {};
    Folgeschrift f{.bytes = cid ? size_t{2} : size_t{1}, .texte = cmapLesen(daten->text())};
    // An empty map, or one whose first code has another length than the codes of the font, gives
    // no order to go by; the codes stay then.
    return !f.texte.empty() && f.texte.begin()->first.size() == f.bytes ? f : Folgeschrift();
  }

  static const char* dateiIn(const PdfWert& angaben) { return angaben.hat("/FontFile3") ? "/FontFile3" : "/FontFile2"; }

  // Where widths and data stand.
  PdfWert nachfahre(const PdfWert& schrift) const {
    // A font without descendants comes back itself, so callers need not tell simple fonts from
    // Type 0 fonts.
    const PdfWert kinder = _roh.array(schrift["/DescendantFonts"]);
    return kinder.size() > 0 ? _roh.dict(kinder[0]) : schrift;
  }

  void inhalteFinden() {
    for (const PdfSeite& s : _roh.seiten()) {
      // A page without an object number could not be set later.
      if (s.nummer == 0) throw Unklar();
      _inhalte.push_back({.seite = s.nummer, .ressourcen = s.dict["/Resources"]});
    }
    // By object number, so that a stream used in many places is walked and rewritten once.
    std::map<int, PdfWert> stroeme;  // with their resources
    for (const int n : _roh.nummern()) {
      const PdfWert w = _roh.objekt(n);
      if (w.istStrom() && w.hat("/BBox")) stroeme[n] = w["/Resources"];  // forms, patterns, pictures of comments
      for (const auto& [name, glyphe] : _roh.dict(w["/CharProcs"]).eintraege()) {
        const auto [ort, neu] = stroeme.try_emplace(glyphe.verweis(), w["/Resources"]);
        // The same drawing under two different resources could mean two different fonts by one
        // name, and it can be rewritten only one way.
        if (!neu && ort->second != w["/Resources"]) throw Unklar();
      }
    }
    // Number 0 refers to no object that could be read or set.
    for (auto& [n, ressourcen] : stroeme)
      if (n != 0) _inhalte.push_back({.strom = n, .ressourcen = std::move(ressourcen)});
  }

  std::string inhalt(const Malinhalt& m) const {
    const PdfWert stroeme = _roh.aufloesen(m.seite ? _roh.objekt(m.seite)["/Contents"] : PdfWert::verweis(m.strom));
    std::string aus;
    for (const PdfWert& teil : stroeme.istStrom() ? std::vector{stroeme} : stroeme.liste()) {
      const PdfInhalt hier = _roh.dekodiert(teil, GROESSTER_INHALT);
      // Half a content would miss codes in the first pass and lose its rest when written back.
      if (!hier.ganz) throw Unklar();
      // The blank keeps the last token of one part from running into the first of the next, as 12
      // and 0 would become 120.
      aus.append(hier.bytes.text()) += ' ';
    }
    return aus;
  }

  void setzen(const Malinhalt& m, std::string inhalt) {
    if (m.seite) return seiteninhaltSetzen(_roh, m.seite, std::move(inhalt), {});
    PdfWert dict = _roh.objekt(m.strom).stromDict();
    // These parameters belong to the old filter. Left in place, they would be applied to the new
    // data, which is compressed without any.
    dict.entfernen("/DecodeParms");
    dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
    _roh.setzen(m.strom, PdfWert::strom(std::move(dict), Bytes(flateSchreiben(inhalt, 4))));
  }

  // The content with other codes for the letters of our fonts.
  template <class F>
  std::string durchgehen(const Malinhalt& m, const std::string& inhalt, F&& code) {
    const PdfWert schriften = _roh.dict(_roh.dict(m.ressourcen)["/Font"]),
                  zustaende = _roh.dict(_roh.dict(m.ressourcen)["/ExtGState"]);
    constexpr int UNBEKANNT = -1;
    // Nothing is set at the beginning. A form may inherit the font of its surroundings, which is
    // not known here, so text before the first Tf ends the run.
    int schrift = UNBEKANNT;
    std::vector<int> davor;
    std::vector<InhaltErsatz> ersatz;
    PdfParser parser(inhalt);
    for (PdfBefehl b; parser.befehl(b);) {
      const std::string& n = b.name;
      // q and Q carry no operands and must be handled before the check that skips such operators.
      // A Q too many changes nothing.
      if (n == "q") davor.push_back(schrift);
      if (n == "Q" && !davor.empty()) {
        schrift = davor.back();
        davor.pop_back();
      }
      if (b.werte.empty()) continue;
      // Once set, it holds for the whole document. The operator " brings its own word spacing and
      // counts whatever its value is.
      _wortabstand = _wortabstand || n == "\"" || (n == "Tw" && b.werte.back().zahl(0) != 0);
      // A graphics state can set a font without Tf, and the text after it would be taken for that
      // of the wrong font.
      if (n == "gs" && _roh.dict(zustaende[b.werte.back().name()]).hat("/Font")) throw Unklar();
      if (n == "Tf") {
        const PdfWert& eintrag = schriften[b.werte.front().name()];
        if (eintrag.istNull() && m.strom) throw Unklar();  // one of the page around it
        schrift = eintrag.verweis();
      }
      if (n != "Tj" && n != "TJ" && n != "'" && n != "\"") continue;
      if (schrift == UNBEKANNT) throw Unklar();
      const auto da = _schriften.find(schrift);
      if (da == _schriften.end()) continue;
      // In all four operators the text comes last; " has two spacings before it.
      PdfWert text = b.werte.back();
      if (text.istZeichenkette()) text = umgesetzt(text, da->second, code);
      if (text.istListe())
        for (PdfWert& teil : text.listeAendern())
          if (teil.istZeichenkette()) teil = umgesetzt(teil, da->second, code);
      // Text that did not change keeps its operator byte for byte.
      if (text == b.werte.back()) continue;
      std::string neu;
      // The operands before the text are written again, or " would lose its two spacings.
      for (size_t i = 0; i + 1 < b.werte.size(); ++i) neu += pdfWertText(b.werte[i]) + " ";
      ersatz.push_back({{b.von, b.bis}, neu + dicht(text) + n});
    }
    return ersatz.empty() ? inhalt : ersetzt(inhalt, std::move(ersatz));
  }

  // Without blanks that nobody needs: a page has thousands of them.
  static std::string dicht(const PdfWert& text) {
    if (!text.istListe()) return pdfWertText(text);
    std::string aus = "[";
    bool zahl = false;
    for (const PdfWert& teil : text.liste()) {
      // Strings carry their own brackets, so only two numbers in a row need a blank: 5 and 3 would
      // otherwise read as 53.
      if (zahl && teil.istZahl()) aus += ' ';
      zahl = teil.istZahl();
      pdfWertText(teil, aus);
    }
    return aus + ']';
  }

  template <class F>
  static PdfWert umgesetzt(const PdfWert& text, Folgeschrift& s, F&& code) {
    const std::string& alt = text.bytes();
    // Noted before the codes are looked at, since erneuern must also know of fonts whose codes
    // stay whether they are shown.
    s.gezeigt = s.gezeigt || !alt.empty();
    if (s.bytes == 0) return text;
    // Half a code at the end of a string leaves open how it is to be read.
    if (alt.size() % s.bytes != 0) throw Unklar();
    std::string neu;
    for (size_t i = 0; i < alt.size(); i += s.bytes) neu += code(s, alt.substr(i, s.bytes));
    return PdfWert::bytes(std::move(neu));
  }

  // The first byte is the highest: bytes 1 and 2 give 258. Without the cast, a byte above 127
  // could be negative and spoil the bits before it.
  static unsigned wert(const std::string& code) {
    unsigned aus = 0;
    for (const char c : code) aus = aus << 8 | static_cast<unsigned char>(c);
    return aus;
  }

  // False when the codes of the font stay.
  bool erneuern(int nummer, Folgeschrift& s) {
    // A font that no text uses becomes a bare Helvetica under the same number: references to it
    // still find a font, while its data are no longer named from here.
    if (!s.gezeigt)  // lists of pages may go on naming it
      _roh.setzen(nummer, PdfWert::aus("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"));
    if (s.gezeigt && s.bytes == 0) datenOrdnen(nummer, s.nurDaten);
    if (!s.gezeigt || s.bytes == 0) return false;
    if (s.texte.empty()) return zeichnungenKuerzen(nummer, s), false;
    std::vector<std::string> folge(s.benutzt.begin(), s.benutzt.end());
    const auto text = [&](const std::string& code) {
      const auto ort = s.texte.find(code);
      return ort == s.texte.end() ? std::string() : ort->second;
    };
    const bool alles = std::ranges::all_of(s.texte, [&](const auto& t) { return s.benutzt.contains(t.first); });
    // Left alone only if the order is right and the text map lists nothing unused, which would
    // otherwise have to go.
    if (alles && std::ranges::is_sorted(folge, {}, text)) return false;
    // If codes 1, 2 and 3 stand for H, a and B, the order becomes B, H, a, and the new codes are
    // 2, 3 and 1. Codes without a text come first; equal texts keep the order of their old codes.
    std::ranges::stable_sort(folge, {}, text);

    // A copy: the font object itself is set only at the very end, so each return before that
    // leaves it as it was.
    PdfWert dict = _roh.objekt(nummer);
    std::map<std::string, std::string> texte;
    std::vector<PdfWert> breiten;
    // Read while the font still has its old codes, by which the widths are asked below.
    const std::shared_ptr<const InhaltSchrift> masse = InhaltSchriften().lesen(_roh, PdfWert::verweis(nummer));
    const bool cid = s.bytes == 2;
    // Code 0 is not given out. In fonts with two bytes the code is also the number of the glyph,
    // and glyph 0 is the one for missing letters.
    unsigned naechster = 1;
    for (const std::string& alt : folge) {
      const unsigned c = wert(alt);
      // Word spacing is added to the one-byte code 32 alone. So where it is used, 32 stays with
      // the letter that has it, and the others step from 31 to 33.
      if (_wortabstand && !cid && naechster == ' ') ++naechster;
      const unsigned neu = _wortabstand && !cid && c == ' ' ? c : naechster++;
      // One byte has room for the codes 1 to 255, two bytes for 1 to 65535. A font with more
      // letters keeps its codes.
      if (neu >= (cid ? 65536U : 256U)) return false;
      s.neu[alt] = cid ? std::string{char(neu >> 8), char(neu)} : std::string(1, char(neu));
      if (const std::string t = text(alt); !t.empty()) texte[s.neu[alt]] = t;
      // The blank may jump ahead to 32 while the others are still at 1. The gap is filled with
      // zeros, which later letters overwrite; the width of code n stands at n - 1.
      breiten.resize(std::max(breiten.size(), size_t(neu)), PdfWert(0));
      breiten[neu - 1] = cid ? PdfWert(masse->breite({c, 2})) : einfacheBreite(dict, c);
    }
    // Fonts with two bytes also take the last way, even when their data are CFF; schriftdatei
    // tells these apart.
    const bool geordnet = dict.hat("/CharProcs")                          ? zeichnungenOrdnen(dict, folge, s)
                          : _roh.wert(dict, "/Subtype").istName("/Type1") ? type1Ordnen(dict, folge, s)
                                                                          : truetypeOrdnen(dict, folge, s);
    if (!geordnet) return false;
    dict.setzen("/ToUnicode", strom(cmapDatei(texte)));
    if (cid) {
      // truetypeOrdnen has put the changed descendant straight into the list. Here it gets its
      // widths, counted from CID 1, and an object of its own.
      PdfWert kind = nachfahre(dict);
      kind.setzen("/W", PdfWert::liste({1, PdfWert::liste(std::move(breiten))}));
      dict.setzen("/DescendantFonts", PdfWert::liste({PdfWert::verweis(_roh.neu(std::move(kind)))}));
    } else {
      // The widths begin with that of code 1, also when nothing uses this code.
      dict.setzen("/FirstChar", 1);
      dict.setzen("/LastChar", int64_t(breiten.size()));
      dict.setzen("/Widths", PdfWert::liste(std::move(breiten)));
    }
    _roh.setzen(nummer, std::move(dict));
    return true;
  }

  // With /FirstChar 32, code 65 is found at place 33. The difference is signed, so a code before
  // the first one falls out of range instead of wrapping; then /MissingWidth counts, or 0.
  PdfWert einfacheBreite(const PdfWert& schrift, unsigned code) const {
    const PdfWert breiten = _roh.array(schrift["/Widths"]);
    const int64_t ort = int64_t(code) - _roh.wert(schrift, "/FirstChar").ganz(0);
    if (ort >= 0 && ort < int64_t(breiten.size())) return _roh.aufloesen(breiten[size_t(ort)]);
    return _roh.zahl(_roh.dict(schrift["/FontDescriptor"])["/MissingWidth"]).value_or(0);
  }

  // Makes a new object each time and returns a reference to it. The old stream is not overwritten,
  // as another font may use it as well.
  PdfWert strom(const std::string& daten, PdfWert dict = PdfWert::dict()) {
    dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
    return PdfWert::verweis(_roh.neu(PdfWert::strom(std::move(dict), Bytes(flateSchreiben(daten)))));
  }

  std::optional<Type1Datei> type1Datei(const PdfWert& angaben) const {
    const PdfWert dict = _roh.aufloesen(angaben["/FontFile"]).stromDict();
    const auto daten = _roh.stromDaten(angaben["/FontFile"], GROESSTER_INHALT);
    if (!daten) return {};
    // The lengths tell where the clear and the encrypted part end. A negative one counts as 0,
    // since it would become huge as size_t.
    const auto laenge = [&](const char* teil) { return size_t(std::max<int64_t>(0, _roh.wert(dict, teil).ganz(0))); };
    return Type1Datei{std::string(daten->text()), laenge("/Length1"), laenge("/Length2")};
  }

  bool type1Setzen(PdfWert& angaben, const std::optional<Type1Datei>& neu) {
    if (!neu) return false;
    const size_t rest = neu->daten.size() - neu->klar - neu->geheim;
    angaben.setzen("/FontFile", strom(neu->daten, PdfWert::dict({{"/Length1", int64_t(neu->klar)},
                                                                 {"/Length2", int64_t(neu->geheim)},
                                                                 {"/Length3", int64_t(rest)}})));
    // The list of glyph names may be left out, and the old one would still tell which letters
    // there were and in what order.
    angaben.entfernen("/CharSet");
    return true;
  }

  bool type1Ordnen(PdfWert& dict, const std::vector<std::string>& folge, const Folgeschrift& s) {
    PdfWert angaben = _roh.dict(dict["/FontDescriptor"]);
    const std::optional<Type1Datei> datei = type1Datei(angaben);
    if (!datei) return false;
    Buchstabennamen namen = type1Namen(*datei), neue;
    // Each name moves from its old code to the new one: if code 5 is called A and becomes 1, the
    // new encoding has A at 1. A code without a name gives the font up, since its letter could not
    // be found again.
    for (const std::string& code : folge) {
      const std::string& name = namen[wert(code)];
      if (name.empty()) return false;
      neue[wert(s.neu.at(code))] = name;
    }
    if (!type1Setzen(angaben, ostrel::type1Ordnen(*datei, neue))) return false;
    dict.setzen("/FontDescriptor", PdfWert::verweis(_roh.neu(std::move(angaben))));
    return true;
  }

  bool truetypeOrdnen(PdfWert& dict, const std::vector<std::string>& folge, const Folgeschrift& s) {
    PdfWert kind = nachfahre(dict), angaben = _roh.dict(kind["/FontDescriptor"]);
    const auto datei = _roh.stromDaten(angaben[dateiIn(angaben)], GROESSTER_INHALT);
    if (!datei) return false;
    const bool einfach = s.bytes == 1;
    const std::vector<Zeichentafel> tafeln = einfach ? truetypeTafeln(datei->text()) : std::vector<Zeichentafel>();
    std::vector<int> glyphen;
    Zeichentafel neue;
    for (const std::string& alt : folge) {
      // With two bytes the code is the glyph number itself. No code is skipped there, so the nth
      // glyph in this list belongs to the new code n.
      glyphen.push_back(einfach ? symbolglyphe(tafeln, wert(alt)) : int(wert(alt)));
      // Glyph 0 means that the code leads to no letter; the font then keeps its codes.
      if (glyphen.back() == 0) return false;
      if (einfach) neue.glyphen[wert(s.neu.at(alt))] = glyphen.back();
    }
    if (!schriftdatei(angaben, datei->text(), glyphen, einfach ? std::vector{neue} : tafeln)) return false;
    kind.setzen("/FontDescriptor", PdfWert::verweis(_roh.neu(std::move(angaben))));
    // For a simple font kind is a copy of the font itself and takes its place; otherwise it is the
    // descendant and goes into the list.
    if (einfach)
      dict = std::move(kind);
    else
      dict.setzen("/DescendantFonts", PdfWert::liste({std::move(kind)}));
    return true;
  }

  // As fonts without an encoding are read.
  static int symbolglyphe(const std::vector<Zeichentafel>& tafeln, unsigned code) {
    // Windows symbol tables go before Macintosh ones, and within a table the range from 0xF000
    // goes first: for code 0x41 it looks for 0xF041, then for 0x41.
    for (const unsigned plattform : {3U, 1U})
      for (const Zeichentafel& t : tafeln)
        for (const unsigned c : {0xF000 | code, code})
          if (const auto ort = t.glyphen.find(c);
              t.plattform == plattform && t.kodierung == 0 && ort != t.glyphen.end())
            return ort->second;
    return 0;
  }

  // Takes the glyphs in the wanted order. Tables and names matter to TrueType data alone; CFF data
  // are ordered by the list only.
  bool schriftdatei(PdfWert& angaben, std::string_view alt, const std::vector<int>& glyphen,
                    const std::vector<Zeichentafel>& tafeln, const Glyphnamen& namen = {}) {
    const bool cff = angaben.hat("/FontFile3");
    const std::optional<std::string> neu =
        cff ? cffOrdnen(alt, glyphen) : ostrel::truetypeOrdnen(alt, glyphen, tafeln, namen);
    if (!neu) return false;
    angaben.setzen(dateiIn(angaben),
                   strom(*neu, PdfWert::dict({cff ? PdfWert::Eintrag{"/Subtype", PdfWert::name("/CIDFontType0C")}
                                                  : PdfWert::Eintrag{"/Length1", int64_t(neu->size())}})));
    // It has one bit for each CID, and these now stand for other letters. The entry may be left
    // out.
    angaben.entfernen("/CIDSet");
    return true;
  }

  // The codes stay: they are those of a known encoding, or lead to the letters by their names.
  void datenOrdnen(int nummer, bool auchSchrift) {
    PdfWert dict = _roh.objekt(nummer), angaben = _roh.dict(dict["/FontDescriptor"]);
    const bool schrift = auchSchrift && (angaben.hat("/FontFile2")   ? truetypeDatenOrdnen(angaben)
                                         : angaben.hat("/FontFile3") ? cffDatenOrdnen(angaben)
                                                                     : type1DatenOrdnen(angaben));
    if (schrift) dict.setzen("/FontDescriptor", PdfWert::verweis(_roh.neu(std::move(angaben))));
    // karteOrdnen must stand first: behind a true schrift it would not be called, and the text map
    // would keep its order.
    if (karteOrdnen(dict) || schrift) _roh.setzen(nummer, std::move(dict));
  }

  // Some programs list the codes as they were first used.
  bool karteOrdnen(PdfWert& schrift) {
    const auto alt = _roh.stromDaten(schrift["/ToUnicode"]);
    if (!alt || cmapUeberlang(alt->text())) return false;
    const std::map<std::string, std::string> texte = cmapLesen(alt->text());
    // Only maps with codes of one byte are written anew. The std::map already holds them by code,
    // which gives the new order.
    if (texte.empty() || std::ranges::any_of(texte, [](const auto& t) { return t.first.size() != 1; })) return false;
    schrift.setzen("/ToUnicode", strom(cmapDatei(texte)));
    return true;
  }

  bool truetypeDatenOrdnen(PdfWert& angaben) {
    const auto datei = _roh.stromDaten(angaben["/FontFile2"], GROESSTER_INHALT);
    if (!datei) return false;
    const std::vector<Zeichentafel> tafeln = truetypeTafeln(datei->text());
    std::vector<int> glyphen;
    std::set<int> da;
    // Glyphs are taken in the order in which the tables lead to them; one that several codes reach
    // keeps its first place.
    for (const Zeichentafel& t : tafeln)
      for (const auto& [_, glyphe] : t.glyphen)
        if (da.insert(glyphe).second) glyphen.push_back(glyphe);
    if (glyphen.empty()) return false;
    const Glyphnamen namen = truetypeNamen(datei->text());
    // Glyphs that have a name but no code follow by name, and by number where names are equal.
    std::set<std::pair<Glyphname, int>> weitere;  // that no table knows
    for (const auto& [glyphe, name] : namen)
      if (!da.contains(glyphe)) weitere.emplace(name, glyphe);
    for (const auto& [_, glyphe] : weitere) glyphen.push_back(glyphe);
    // If the numbers already rise, the data are in this order and stay.
    return !std::ranges::is_sorted(glyphen) && schriftdatei(angaben, datei->text(), glyphen, tafeln, namen);
  }

  bool cffDatenOrdnen(PdfWert& angaben) {
    const PdfWert art = _roh.wert(_roh.aufloesen(angaben["/FontFile3"]).stromDict(), "/Subtype");
    const auto datei = _roh.stromDaten(angaben["/FontFile3"], GROESSTER_INHALT);
    // Only simple CFF fonts are ordered by name; data of another subtype stay.
    const auto neu = datei && art.istName("/Type1C") ? cffNachNamen(datei->text()) : std::nullopt;
    if (!neu) return false;
    angaben.setzen("/FontFile3", strom(*neu, PdfWert::dict({{"/Subtype", art}})));
    angaben.entfernen("/CharSet");
    return true;
  }

  bool type1DatenOrdnen(PdfWert& angaben) {
    const std::optional<Type1Datei> datei = type1Datei(angaben);
    // The encoding goes in as it came out, so each code keeps its name and only the data are
    // ordered.
    return datei && type1Setzen(angaben, ostrel::type1Ordnen(*datei, type1Namen(*datei)));
  }

  Buchstabennamen namenIn(const PdfWert& schrift) const {  // with their slashes
    Buchstabennamen aus;
    unsigned hier = 0;
    // A number sets the code, and each name after it takes the next one: 65 /A /B 97 /a gives A at
    // 65, B at 66 and a at 97.
    for (const PdfWert& w : _roh.array(_roh.wert(schrift, "/Encoding")["/Differences"]).liste()) {
      if (const auto zahl = w.ganz())
        hier = unsigned(*zahl);
      else
        aus[hier++] = w.name();
    }
    return aus;
  }

  // The names alone say what these letters are. What one draws may be a whole word.
  void zeichnungenKuerzen(int nummer, const Folgeschrift& s) {
    PdfWert dict = _roh.objekt(nummer), neue = PdfWert::dict(), kodierung = _roh.wert(dict, "/Encoding");
    const PdfWert alte = _roh.dict(dict["/CharProcs"]);
    std::vector<PdfWert> unterschiede;
    for (const auto& [code, name] : namenIn(dict)) {
      if (!s.benutzt.contains(std::string(1, char(code)))) continue;
      if (const PdfWert& zeichnung = alte[name]; !zeichnung.istNull()) neue.setzen(name, zeichnung);
      // Each name gets its code in front of it, so that a dropped one does not shift those behind
      // it.
      unterschiede.insert(unterschiede.end(), {int64_t(code), PdfWert::name(name)});
    }
    // Only drawings of the old dictionary are taken over, so an equal count means that none was
    // dropped.
    if (neue.size() == alte.size()) return;
    kodierung.setzen("/Differences", PdfWert::liste(std::move(unterschiede)));
    dict.setzen("/Encoding", std::move(kodierung));
    dict.setzen("/CharProcs", std::move(neue));
    _roh.setzen(nummer, std::move(dict));
  }

  // Letters of Type 3 fonts have names, which some programs take from the text.
  bool zeichnungenOrdnen(PdfWert& dict, const std::vector<std::string>& folge, const Folgeschrift& s) {
    const PdfWert alte = _roh.dict(dict["/CharProcs"]);
    Buchstabennamen namen = namenIn(dict);
    PdfWert neue = PdfWert::dict();
    std::vector<PdfWert> unterschiede;
    for (const std::string& alt : folge) {
      const unsigned code = wert(s.neu.at(alt));
      // The new name comes from the new code alone, such as /g1, and nothing of the old name is
      // left.
      const PdfWert name = PdfWert::name("/g" + std::to_string(code));
      if (const PdfWert& zeichnung = alte[namen[wert(alt)]]; !zeichnung.istNull()) neue.setzen(name.name(), zeichnung);
      unterschiede.insert(unterschiede.end(), {int64_t(code), name});
    }
    dict.setzen("/CharProcs", std::move(neue));
    // The encoding is built from nothing, so differences for codes that are no longer used go as
    // well.
    dict.setzen("/Encoding", PdfWert::dict({{"/Type", PdfWert::name("/Encoding")},
                                            {"/Differences", PdfWert::liste(std::move(unterschiede))}}));
    return true;
  }

  PdfRoh& _roh;
  const bool _nurGezeigte;
  // A Tf leads here through the number its font entry refers to, so several names for one font
  // share one set of codes.
  std::map<int, Folgeschrift> _schriften{};  // by object number
  std::vector<Malinhalt> _inhalte{};
  bool _wortabstand = false;  // is added behind the code of a blank, whatever it shows
};

}  // namespace

void buchstabenSortieren(PdfRoh& roh, bool nurGezeigte) {
  // Taken before anything is set. Unklar can come from deep within the run, and going back to this
  // mark undoes what the run had set, so that fonts and contents still agree on their codes.
  const size_t marke = roh.marke();
  try {
    Buchstabenfolge(roh, nurGezeigte).sortieren();
  } catch (const Unklar&) {
    roh.zurueck(marke);
  }
}

}  // namespace ostrel
