/*
 * Turns web pages into Markdown and RTF into plain text, and loads pages from the web. A page
 * comes in through `webseiteLaden`, which brings it to UTF-8, and `htmlZuMarkdown` then relies on
 * that encoding. Both readers run once over their input, keep a stack of what is open, and write
 * into strings that they may still cut or reorder. Line breaks are written generously on the way,
 * as `aufgeraeumt` reduces them at the end.
 */
#include "data/scan/text_umwandeln.h"

#include <libxml/HTMLparser.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "data/netz/http.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/zeichensatz.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// 5 * 2^20 bytes.
constexpr int64_t SEITE_HOECHSTENS = 5 << 20;
constexpr int ZEIT_MS = 20000;

// At most one empty line in a row, none at the ends.
std::string aufgeraeumt(std::vector<std::string> zeilen) {
  std::string aus;
  int leere = 0;
  for (const std::string& z : zeilen) {
    // Empty lines are only counted, and written when a line with text follows. So those at the end
    // vanish, and those at the start do because `aus` is still empty: "", "a", "", "", "b", ""
    // becomes "a", one empty line, "b".
    if (z.empty()) {
      ++leere;
      continue;
    }
    if (!aus.empty()) aus += leere ? "\n\n" : "\n";
    aus += z;
    leere = 0;
  }
  return aus;
}

// ---------------------------------------------------------------- HTML

std::string einzeilig(std::string_view text) { return verbunden(woerter(text), " "); }

bool eines(std::span<const std::string_view> namen, std::string_view name) {
  return std::ranges::find(namen, name) != namen.end();
}

// Writes the text down while libxml2 reads. What an element means is known at its end; one that ends only with the page
// means nothing.
class HtmlLeser {
 public:
  MarkdownText lesen(std::string_view html) {
    // The reader keeps the names of open elements and searches them: a page of nothing but beginnings would take hours.
    constexpr size_t tiefste = 512, portion = 4096;
    while (!html.empty()) {
      // A new parser goes on where the last one stopped. The text, title and content found so far
      // stay in the members.
      const Leser leser = neuerLeser();
      // `_offen` grows and shrinks inside htmlParseChunk, through the callbacks.
      while (!html.empty() && _offen.size() < tiefste) {
        // Cut before a "<" at or after byte 4096, so that no tag or character is split between
        // portions. Without another "<" the whole rest is taken.
        const std::string_view teil = html.substr(0, html.find('<', portion));
        htmlParseChunk(leser.get(), teil.data(), int(teil.size()), 0);
        html.remove_prefix(teil.size());
      }
      // Finishing makes libxml2 close what is still open. Those ends say nothing about the page,
      // and `ende` must not interpret them: a script left open would otherwise take all the text
      // behind it along.
      _amEnde = true;
      htmlParseChunk(leser.get(), nullptr, 0, 1);
      _amEnde = false;
      // The next parser knows nothing of these elements and will not report their ends.
      _offen.clear();
    }
    return {aufgeraeumt(zeilen()), _titel};
  }

 private:
  // Inner elements begin at or behind the start of the outer ones and change only text from there
  // on, so the places of the outer ones stay valid.
  struct Offen {
    std::string name;
    size_t ort;  // where its text begins
  };
  struct LeserFrei {
    void operator()(htmlParserCtxt* leser) const { htmlFreeParserCtxt(leser); }
  };
  using Leser = std::unique_ptr<htmlParserCtxt, LeserFrei>;

  Leser neuerLeser() {
    // One table for all readers; the reader itself arrives as `ich`. Events without an entry, such
    // as comments, are dropped.
    static htmlSAXHandler ereignisse{
        .startElement =
            [](void* ich, const xmlChar* name, const xmlChar**) {
              static_cast<HtmlLeser*>(ich)->anfang(reinterpret_cast<const char*>(name));
            },
        .endElement =
            [](void* ich, const xmlChar* name) {
              static_cast<HtmlLeser*>(ich)->ende(reinterpret_cast<const char*>(name));
            },
        .characters =
            [](void* ich, const xmlChar* text, int laenge) {
              static_cast<HtmlLeser*>(ich)->text({reinterpret_cast<const char*>(text), size_t(laenge)});
            },
        .cdataBlock = [](void*, const xmlChar*, int) {},  // scripts and styles
    };
    Leser leser(htmlCreatePushParserCtxt(&ereignisse, this, nullptr, 0, nullptr, XML_CHAR_ENCODING_UTF8));
    if (!leser) throw std::bad_alloc();
    // IGNORE_ENC, because the text is UTF-8 by now whatever the page says about itself. NONET
    // keeps the parser from fetching anything.
    htmlCtxtUseOptions(leser.get(),
                       HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET | HTML_PARSE_IGNORE_ENC);
    return leser;
  }

  static bool istTitel(std::string_view name) {
    return name.size() == 2 && name[0] == 'h' && name[1] >= '1' && name[1] <= '6';
  }
  static bool istFett(std::string_view name) { return name == "b" || name == "strong"; }

  void anfang(std::string_view name) {
    if (name == "li") _text += "\n- ";
    if (name == "br") _text += "\n";
    if (eines(BLOECKE, name)) _text += "\n\n";
    // Noted after the breaks, so these stay when the text of the element is cut or replaced.
    _offen.push_back({std::string(name), _text.size()});
  }

  void text(std::string_view text) {
    // Line breaks in the source mean no more than a blank. The real ones come from `anfang` and
    // `ende`, and tabs are left for table cells.
    for (const char c : text) _text += c == '\n' || c == '\r' || c == '\t' ? ' ' : c;
  }

  void ende(std::string_view name) {
    if (_offen.empty()) return;
    const size_t ort = _offen.back().ort;
    // Taken off before `deuten`, so that `fett` sees only the elements around this one.
    _offen.pop_back();
    if (!_amEnde) deuten(name, ort);
    if (name == "td" || name == "th") _text += "\t";
    if (eines(BLOECKE, name)) _text += "\n\n";
  }

  void deuten(std::string_view name, size_t ort) {
    // Has to come before the cut below, since "title" is among the silent elements. "head" is too,
    // but ends later, when the title has been read.
    if (name == "title" && _titel.empty()) _titel = einzeilig(_text.substr(ort));
    if (eines(STUMM, name)) return _text.resize(ort);
    if (istFett(name)) return fett(ort);
    // An h2 becomes "## " and its text in one line, whatever breaks stood inside.
    if (istTitel(name)) {
      const std::string titel = einzeilig(_text.substr(ort));
      _text.resize(ort);
      _text += "\n\n" + std::string(size_t(name[1] - '0'), '#') + " " + titel + "\n\n";
    }
    // The position in INHALT is the rank, lower is better. The start value 3 is also what unknown
    // names get, so these go no further. An article inside main ends first and is kept for the
    // time being, then main replaces it. Of two articles the first stays.
    const auto rang = std::ranges::find(INHALT, name) - INHALT.begin();
    if (rang >= _rang) return;
    _rang = rang;
    _inhalt = _text.substr(ort);
  }

  // Not around whole paragraphs, and not in what is bold already.
  void fett(size_t ort) {
    // Blanks at the edges stay outside the asterisks, as Markdown does not read "** x **" as bold:
    // " x " becomes " **x** ".
    const std::string inhalt = _text.substr(ort), innen = getrimmt(inhalt);
    if (innen.empty() || inhalt.find('\n') != inhalt.npos ||
        std::ranges::any_of(_offen, [](const Offen& o) { return istTitel(o.name) || istFett(o.name); }))
      return;
    _text.replace(ort + inhalt.find(innen), innen.size(), "**" + innen + "**");
  }

  std::vector<std::string> zeilen() const {
    std::vector<std::string> aus;
    // Without a marked content element the whole text counts.
    for (const std::string& roh : geteilt(_inhalt.value_or(_text), "\n")) {
      std::string zeile;
      // Runs of blanks shrink to one, with those that forbid a line break counted as blanks.
      for (const char c : ersetzt(roh, "\u00a0", " "))
        if (c != ' ' || !zeile.ends_with(' ')) zeile += c;
      zeile = getrimmt(zeile);
      // A list item without text, or one whose text begins with a paragraph of its own, leaves a
      // lone dash.
      aus.push_back(zeile == "-" ? "" : zeile);
    }
    return aus;
  }

  static constexpr std::array<std::string_view, 11> STUMM{"script", "style",    "head", "nav",    "footer",  "title",
                                                          "svg",    "noscript", "form", "iframe", "template"};
  static constexpr std::array<std::string_view, 15> BLOECKE{"p",  "div",        "section", "ul",     "ol",
                                                            "tr", "table",      "dl",      "header", "dt",
                                                            "dd", "blockquote", "pre",     "main",   "article"};
  static constexpr std::array<std::string_view, 3> INHALT{"main", "article", "body"};  // the first counts most

  std::vector<Offen> _offen;
  std::string _text, _titel;
  std::optional<std::string> _inhalt;  // of the element that the page marks as its content
  std::ptrdiff_t _rang = INHALT.size();
  bool _amEnde = false;
};

// ---------------------------------------------------------------- RTF

const char* codeseiteFuer(int zeichensatz) {
  // The numbers come from \fcharset in the font table. With nullptr no entry is made for the font,
  // and `bytesSetzen` takes the code page of the document.
  switch (zeichensatz) {
    case 77:
      return "macintosh";
    case 128:
      return "windows-932";
    case 129:
      return "windows-949";
    case 134:
      return "windows-936";
    case 136:
      return "windows-950";
    case 161:
      return "windows-1253";
    case 162:
      return "windows-1254";
    case 177:
      return "windows-1255";
    case 178:
      return "windows-1256";
    case 186:
      return "windows-1257";
    case 204:
      return "windows-1251";
    case 222:
      return "windows-874";
    case 238:
      return "windows-1250";
    default:
      return nullptr;  // that of the document
  }
}

// Each brace opens a copy of the current settings and its partner brings the old ones back. Text
// goes to one of three strings by place, which `lesen` joins at the end. Bytes of a code page wait
// in `_bytes` until something else comes, so whatever changes font, place or visibility has to
// call `bytesSetzen` first.
class RtfLeser {
 public:
  explicit RtfLeser(std::string_view rtf) : _rtf(rtf) {}

  std::string lesen() {
    while (_i < _rtf.size()) {
      const char c = _rtf[_i++];
      if (c == '{') {
        _gruppen.push_back(_gruppen.back());
      } else if (c == '}') {
        // Before the group goes, as its font decides how the bytes are read.
        bytesSetzen();
        // The outermost settings stay even with too many closing braces, so `back()` is valid
        // throughout.
        if (_gruppen.size() > 1) _gruppen.pop_back();
      } else if (c == '\\') {
        steuern();
      } else if (c != '\r' && c != '\n') {
        zeichen(std::string_view(&_rtf[_i - 1], 1));
      }
    }
    // For a file that ends in the middle of a group.
    bytesSetzen();
    std::string alles = std::move(_aus[FLIESSTEXT]);
    // Frames left here had no paragraph end in the running text after them.
    for (const Ort ort : {RAHMEN, FUSSNOTEN})
      if (!_aus[ort].empty()) alles += "\n\n" + _aus[ort];
    std::vector<std::string> zeilen;
    // A page break is white space too and would be trimmed to an empty line, so it is passed on as
    // it is.
    for (const std::string& z : geteilt(alles, "\n")) zeilen.push_back(z == "\f" ? z : ohneLeerraumAmEnde(z));
    return aufgeraeumt(std::move(zeilen));
  }

 private:
  // Frames stand below the paragraph that holds them, notes at the end.
  enum Ort { FLIESSTEXT, RAHMEN, FUSSNOTEN };
  // Copied at each "{", so inner groups inherit all of it.
  struct Gruppe {
    bool stumm = false, schriften = false;
    bool vorStern = false;  // whether it was silent before "\\*", which hides what readers may not know
    bool gestrichen = false;
    bool versteckt = false, weg = false;  // hidden, and deleted with changes recorded
    Ort ort = FLIESSTEXT;
    int ersatz = 1;  // characters after \u for readers without Unicode
    int schrift = -1;
  };

  void zeichen(std::string_view utf8) {
    if (_ersatzOffen > 0) {
      --_ersatzOffen;
      return;
    }
    anhaengen(utf8);
  }
  // Waiting bytes come before this text in the file, so they go out first.
  void anhaengen(std::string_view utf8) {
    bytesSetzen();
    schreiben(utf8);
  }
  void schreiben(std::string_view utf8) {
    const Gruppe& g = _gruppen.back();
    // Judged when writing, so hidden text is still read and its control words still take effect.
    if (g.stumm || g.versteckt || g.weg) return;
    const bool gestrichen = g.gestrichen && utf8 != "\n" && utf8 != "\t" && utf8 != "\n\f\n";
    std::string& hier = _aus[g.ort];
    // Text arrives in small pieces, often one character. Taking back the last end mark joins them:
    // "a" and "b" get one pair of marks around "ab", not two.
    if (gestrichen && hier.ends_with(STREICHUNG_ENDE))
      hier.resize(hier.size() - STREICHUNG_ENDE.size());
    else if (gestrichen)
      hier += STREICHUNG;
    hier += utf8;
    if (gestrichen) hier += STREICHUNG_ENDE;
  }
  void absatzende() {
    anhaengen("\n");
    // Emptied while moving, so a frame appears once, below the paragraph that just ended.
    if (_gruppen.back().ort == FLIESSTEXT && !_aus[RAHMEN].empty())
      _aus[FLIESSTEXT] += std::exchange(_aus[RAHMEN], {}) + "\n";
  }
  void umbruch() {
    // Breaks inside frames and notes are dropped. The form feed gets a line of its own, which
    // `lesen` looks for.
    if (_gruppen.back().ort == FLIESSTEXT) anhaengen("\n\f\n");
  }
  // The same number stands in the text and before its note.
  void notenzeichen() {
    const Gruppe& g = _gruppen.back();
    // Only the mark in the visible text counts up; the one inside the note repeats the number.
    // Twelve is written as "¹²".
    if (g.ort != FUSSNOTEN && !g.stumm && !g.versteckt && !g.weg) ++_noten;
    static constexpr std::string_view hoch[] = {"⁰", "¹", "²", "³", "⁴", "⁵", "⁶", "⁷", "⁸", "⁹"};
    for (const char c : std::to_string(_noten)) zeichen(hoch[c - '0']);
  }
  // Bytes of a code page come together: some characters take two.
  void bytesSetzen() {
    if (_bytes.empty()) return;
    const auto it = _seiten.find(_gruppen.back().schrift);
    // Through `schreiben`, since `anhaengen` calls this method itself.
    schreiben(textAusBytes(std::exchange(_bytes, {}), it == _seiten.end() ? _seite : it->second));
  }

  void steuern() {
    // A backslash as the last byte means nothing.
    if (_i >= _rtf.size()) return;
    const char c = _rtf[_i];
    if (std::isalpha(static_cast<unsigned char>(c))) return wort();
    ++_i;
    if (c == '\\' || c == '{' || c == '}') return zeichen(std::string_view(&_rtf[_i - 1], 1));
    if (c == '~') return zeichen(" ");
    if (c == '_') return zeichen("-");
    // Silent for now; the control word that follows may bring the state back from `vorStern`.
    if (c == '*') _gruppen.back().vorStern = std::exchange(_gruppen.back().stumm, true);
    if (c != '\'') return;
    const std::string_view ziffern = _rtf.substr(_i, 2);
    // Skipped even when they are no valid digits, so that they do not appear as text.
    _i += ziffern.size();
    unsigned byte = 0;
    const char* ende = ziffern.data() + ziffern.size();
    if (ziffern.size() != 2 || std::from_chars(ziffern.data(), ende, byte, 16).ptr != ende) return;
    if (_ersatzOffen > 0) {
      --_ersatzOffen;
    } else {
      _bytes += char(byte);
    }
  }

  void wort() {
    const size_t anfang = _i;
    while (_i < _rtf.size() && _i - anfang < 32 && std::isalpha(static_cast<unsigned char>(_rtf[_i]))) ++_i;
    const std::string_view name = _rtf.substr(anfang, _i - anfang);
    int zahl = 0;
    // Eleven characters are enough for a sign and ten digits. A number too large for an int still
    // counts as one, is skipped, and leaves 0.
    const auto r = std::from_chars(_rtf.data() + _i, _rtf.data() + std::min(_rtf.size(), _i + 11), zahl);
    const bool mitZahl = r.ec != std::errc::invalid_argument;
    _i = mitZahl ? size_t(r.ptr - _rtf.data()) : _i;
    // One blank ends a control word and belongs to it; a second one is text.
    if (_i < _rtf.size() && _rtf[_i] == ' ') ++_i;
    ausfuehren(name, mitZahl ? std::optional(zahl) : std::nullopt);
  }

  void ausfuehren(std::string_view name, std::optional<int> zahl) {
    static constexpr std::string_view STUMM[] = {"fonttbl",
                                                 "colortbl",
                                                 "stylesheet",
                                                 "info",
                                                 "pict",
                                                 "header",
                                                 "footer",
                                                 "headerl",
                                                 "headerr",
                                                 "footerl",
                                                 "footerr",
                                                 "object",
                                                 "themedata",
                                                 "colorschememapping",
                                                 "latentstyles",
                                                 "datastore",
                                                 "xmlnstbl",
                                                 "listtable",
                                                 "listoverridetable",
                                                 "rsidtbl",
                                                 "generator",
                                                 "fldinst",
                                                 "pgdsctbl",
                                                 "sp",
                                                 "shprslt",
                                                 "nonesttables"};
    static constexpr std::string_view GEZEIGT[] = {"shpinst", "do", "footnote"};  // in spite of "\\*"
    static const std::map<std::string_view, std::string_view> ZEICHEN{
        {"bullet", "•"},    {"emdash", "—"},    {"endash", "–"},  {"lquote", "‘"},  {"rquote", "’"},
        {"ldblquote", "“"}, {"rdblquote", "”"}, {"emspace", " "}, {"enspace", " "}, {"qmspace", " "}};
    Gruppe& g = _gruppen.back();
    // The whole group falls silent, and inner groups inherit it. `schriften` marks the font table,
    // as only there \fcharset describes a font.
    if (std::count(std::begin(STUMM), std::end(STUMM), name)) {
      bytesSetzen();
      g.stumm = true;
      g.schriften = name == "fonttbl";
    } else if (std::count(std::begin(GEZEIGT), std::end(GEZEIGT), name)) {
      // Takes back the silence of "\\*". A group that was silent before the star stays so.
      g.stumm = g.vorStern;
      if (name == "footnote") ort(g, FUSSNOTEN);
    } else if (name == "shptxt" || name == "dptxbxtext") {
      ort(g, RAHMEN);
    } else if (name == "deleted" || name == "v") {
      // Without a number `zahl` is empty and so differs from 0: \v switches on, \v0 off. The same
      // holds for the strike below.
      bytesSetzen();
      (name == "v" ? g.versteckt : g.weg) = zahl != 0;
    } else if (name == "strike" || name == "striked") {
      bytesSetzen();
      g.gestrichen = zahl != 0;
    } else if (name == "plain") {
      bytesSetzen();
      g.versteckt = g.weg = g.gestrichen = false;
    } else if (name == "par" || name == "sect" || name == "row" || name == "nestrow") {
      absatzende();
    } else if (name == "line") {
      anhaengen("\n");
    } else if (name == "page" || name == "pagebb") {
      umbruch();
    } else if (name == "tab" || name == "cell" || name == "nestcell") {
      anhaengen("\t");
    } else if (name == "chftn") {
      notenzeichen();
    } else if (const auto z = ZEICHEN.find(name); z != ZEICHEN.end()) {
      zeichen(z->second);
    } else if (name == "bin" && zahl) {
      // A negative length skips nothing, and one that is too large ends at the end of the file.
      _i += std::min(size_t(std::max(*zahl, 0)), _rtf.size() - _i);  // raw bytes, also braces
    } else if (zahl) {
      mitZahl(name, *zahl, g);
    }
  }

  void ort(Gruppe& g, Ort ort) {
    bytesSetzen();
    g.ort = ort;
    std::string& hier = _aus[ort];
    // A second frame or note starts on a new line.
    if (!g.stumm && !hier.empty() && !hier.ends_with('\n')) hier += '\n';
  }

  void mitZahl(std::string_view name, int zahl, Gruppe& g) {
    if (name == "uc") g.ersatz = std::clamp(zahl, 0, 16);
    if (name == "ansicpg" && zahl > 0) _seite = "windows-" + std::to_string(zahl);
    if (name == "f") {
      // The waiting bytes still belong to the old font.
      bytesSetzen();
      g.schrift = zahl;
    }
    if (name == "fcharset" && g.schriften)
      if (const char* seite = codeseiteFuer(zahl)) _seiten[g.schrift] = seite;
    if (name != "u") return;
    bytesSetzen();
    // RTF writes these as signed 16-bit numbers. -10179 is 0xD83D, the first half of a pair, and
    // waits in `_halb`; -8704 is 0xDE00 and completes it to U+1F600.
    const auto einheit = char16_t(zahl < 0 ? zahl + 65536 : zahl);
    if (einheit >= 0xd800 && einheit < 0xdc00) {
      _halb = einheit;  // the other half follows
    } else if (einheit >= 0xdc00 && einheit < 0xe000) {
      const char16_t paar[] = {_halb, einheit};
      anhaengen(zuUtf8(std::u16string_view(paar, 2)));
    } else {
      anhaengen(zuUtf8(std::u16string_view(&einheit, 1)));
    }
    _ersatzOffen = g.ersatz;
  }

  std::string_view _rtf;
  size_t _i = 0;
  std::vector<Gruppe> _gruppen{1};
  int _ersatzOffen = 0;
  // The replacement character, in case a second half comes without a first.
  char16_t _halb = 0xfffd;
  int _noten = 0;
  std::string _seite = "windows-1252", _bytes;
  std::array<std::string, 3> _aus;     // by place
  std::map<int, std::string> _seiten;  // by font
};

}  // namespace

// ---------------------------------------------------------------- web pages

std::optional<WebAdresse> webAdresse(std::string_view eingabe) {
  std::string text = getrimmt(eingabe);
  // Words with blanks between them are a search or a sentence, not an address.
  if (text.empty() || text.find(' ') != std::string::npos) return {};
  const std::string klein = kleinAscii(text);
  if (!klein.starts_with("http://") && !klein.starts_with("https://")) text = "https://" + text;
  const size_t anfang = text.find("//") + 2;
  // The host ends at the first of / ? # or with the text.
  std::string host = text.substr(anfang, std::min(text.find_first_of("/?#", anfang), text.size()) - anfang);
  // Drops a user name. Without an "@" npos + 1 is 0, and everything stays.
  host = host.substr(host.find('@') + 1);
  host = host.substr(0, host.find(':'));
  // A host needs a dot inside, so plain names of machines are refused.
  if (host.find('.') == std::string::npos || host.starts_with('.') || host.ends_with('.')) return {};
  return WebAdresse{text, host};
}

Aufgabe<std::string> webseiteLaden(std::string adresse) {
  // Checked here as well, as the address need not have come from `webAdresse`.
  const std::string klein = kleinAscii(adresse);
  if (!klein.starts_with("http://") && !klein.starts_with("https://"))
    throw ZustandFehler(tr("Nur http- und https-Adressen"));
  HttpAntwort antwort;
  try {
    antwort = co_await begrenztHolen(HttpKlient({.weiterWohin = true, .name = "OstrelPDF"}), adresse, SEITE_HOECHSTENS,
                                     ZEIT_MS);
  } catch (const NetzAntwortZuGross&) {
    throw ZustandFehler(tr("Seite größer als 5 MB"));
  }
  if (antwort.status != 200) throw ZustandFehler("HTTP " + std::to_string(antwort.status));
  std::string satz;
  const std::string_view seite = antwort.koerper.text();
  // A page names its encoding near the top, so the start is enough.
  const std::string anfang = kleinAscii(seite.substr(0, 4096));
  // The header of the answer counts before the page itself: once `satz` is filled, the second
  // round changes nothing.
  for (const std::string& ort : {kleinAscii(antwort.feld("content-type")), anfang}) {
    const size_t i = ort.find("charset=");
    if (!satz.empty() || i == std::string::npos) continue;
    // Behind the eight characters of "charset=", past quotes and blanks.
    const size_t von = ort.find_first_not_of("\"' ", i + 8);
    if (von != std::string::npos) satz = ort.substr(von, ort.find_first_of("\"' ;>/", von) - von);
  }
  co_return textAusBytes(seite, satz);
}

MarkdownText htmlZuMarkdown(std::string_view html) { return HtmlLeser().lesen(html); }

// White space before the first brace is tolerated. The reader only refers to the bytes, so they
// must live until `lesen` is done, as they do within this call.
std::string rtfZuText(std::string_view rtf) {
  const size_t anfang = rtf.find_first_not_of(" \t\r\n");
  if (anfang == rtf.npos || !rtf.substr(anfang).starts_with("{\\rtf")) throw FormatFehler("Kein RTF");
  return RtfLeser(rtf.substr(anfang)).lesen();
}

}  // namespace ostrel
