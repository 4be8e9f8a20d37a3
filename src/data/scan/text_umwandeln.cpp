#include "data/scan/text_umwandeln.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <map>
#include <vector>

#include "data/netz/http.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/zeichensatz.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr int64_t SEITE_HOECHSTENS = 5 << 20;
constexpr int ZEIT_MS = 20000;

// At most one empty line in a row, none at the ends.
std::string aufgeraeumt(std::vector<std::string> zeilen) {
  std::string aus;
  int leere = 0;
  for (const std::string& z : zeilen) {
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

const std::map<std::string_view, std::string_view> ENTITAETEN = {
    {"amp", "&"},    {"lt", "<"},    {"gt", ">"},    {"quot", "\""},  {"apos", "'"},   {"nbsp", " "}, {"euro", "€"},
    {"ndash", "–"},  {"mdash", "—"}, {"bdquo", "„"}, {"ldquo", "“"},  {"auml", "ä"},   {"ouml", "ö"}, {"uuml", "ü"},
    {"Auml", "Ä"},   {"Ouml", "Ö"},  {"Uuml", "Ü"},  {"szlig", "ß"},  {"middot", "·"}, {"bull", "•"}, {"eacute", "é"},
    {"agrave", "à"}, {"rdquo", "”"}, {"lsquo", "‘"}, {"rsquo", "’"},  {"hellip", "…"}, {"copy", "©"}, {"reg", "®"},
    {"deg", "°"},    {"sect", "§"},  {"times", "×"}, {"egrave", "è"}, {"ccedil", "ç"}};

std::string entitaet(std::string_view name) {  // between & and ;
  if (name.starts_with('#')) {
    const bool hex = name.starts_with("#x");
    const std::string_view ziffern = name.substr(hex ? 2 : 1);
    uint32_t code = 0;
    const char* ende = ziffern.data() + ziffern.size();
    const auto r = std::from_chars(ziffern.data(), ende, code, hex ? 16 : 10);
    if (r.ec == std::errc() && r.ptr == ende && code && code < 0x110000 && (code < 0xd800 || code > 0xdfff))
      return zeichenUtf8(static_cast<char32_t>(code));
  } else if (const auto it = ENTITAETEN.find(name); it != ENTITAETEN.end()) {
    return std::string(it->second);
  }
  return "&" + std::string(name) + ";";
}

std::string entitaetenLoesen(std::string_view text) {
  constexpr size_t LAENGSTE = 12;
  std::string aus;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t ende = text[i] == '&' ? text.substr(0, i + LAENGSTE).find(';', i) : std::string_view::npos;
    if (ende == std::string_view::npos) {
      aus += text[i];
    } else {
      aus += entitaet(text.substr(i + 1, ende - i - 1));
      i = ende;
    }
  }
  return aus;
}

struct Stueck {  // a tag, or the text between two
  std::string_view text;
  std::string name{};  // lower case; empty: text
  bool schluss = false;
};

// Comments are left out, and what stands in elements that show no text.
std::vector<Stueck> zerlegt(std::string_view html) {
  static constexpr std::string_view STUMM[] = {"script", "style",    "head", "nav",    "footer",
                                               "svg",    "noscript", "form", "iframe", "template"};
  const std::string klein = kleinAscii(html);
  std::map<std::string, size_t> schluesse;  // where the next end of such an element is, looked up once
  const auto schluss = [&](const std::string& name, size_t ab) {
    size_t& ort = schluesse.try_emplace(name, 0).first->second;
    if (ort != std::string::npos && ort < ab) ort = klein.find("</" + name + ">", ab);
    return ort;
  };
  std::vector<Stueck> aus;
  for (size_t i = 0; i < html.size();) {
    const size_t auf = html.find('<', i);
    if (auf > i) aus.push_back({html.substr(i, auf == html.npos ? html.npos : auf - i)});
    if (auf == html.npos) break;
    if (html.substr(auf).starts_with("<!--")) {
      const size_t ende = html.find("-->", auf);
      i = ende == html.npos ? html.size() : ende + 3;
      continue;
    }
    const size_t zu = html.find('>', auf);
    if (zu == html.npos) break;
    const bool ende = html[auf + 1] == '/';
    const size_t anfang = auf + 1 + ende;
    size_t n = anfang;
    while (n < zu && std::isalnum(static_cast<unsigned char>(klein[n]))) ++n;
    const std::string name = klein.substr(anfang, n - anfang);
    i = zu + 1;
    if (!ende && std::count(std::begin(STUMM), std::end(STUMM), name)) {
      if (const size_t weg = schluss(name, i); weg != std::string::npos) i = weg + name.size() + 3;
      continue;
    }
    if (!name.empty()) aus.push_back({html.substr(auf, i - auf), name, ende});
  }
  return aus;
}

// The part of the page that it marks as its content.
void aufInhalt(std::vector<Stueck>& stuecke) {
  for (const char* name : {"main", "article", "body"}) {
    const auto ist = [&](bool schluss) {
      return [=](const Stueck& s) { return s.name == name && s.schluss == schluss; };
    };
    const auto von = std::find_if(stuecke.begin(), stuecke.end(), ist(false));
    const auto bis = std::find_if(von, stuecke.end(), ist(true));
    if (bis == stuecke.end()) continue;
    stuecke = std::vector(von + 1, bis);
    return;
  }
}

std::string einzeilig(std::string_view text) { return verbunden(woerter(text), " "); }

// ---------------------------------------------------------------- RTF

const char* codeseiteFuer(int zeichensatz) {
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

class RtfLeser {
 public:
  explicit RtfLeser(std::string_view rtf) : _rtf(rtf) {}

  std::string lesen() {
    while (_i < _rtf.size()) {
      const char c = _rtf[_i++];
      if (c == '{') {
        _gruppen.push_back(_gruppen.back());
      } else if (c == '}') {
        bytesSetzen();
        if (_gruppen.size() > 1) _gruppen.pop_back();
      } else if (c == '\\') {
        steuern();
      } else if (c != '\r' && c != '\n') {
        zeichen(std::string_view(&_rtf[_i - 1], 1));
      }
    }
    bytesSetzen();
    std::vector<std::string> zeilen;
    for (const std::string& z : geteilt(_aus, "\n")) zeilen.push_back(ohneLeerraumAmEnde(z));
    return aufgeraeumt(std::move(zeilen));
  }

 private:
  struct Gruppe {
    bool stumm = false, schriften = false;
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
  void anhaengen(std::string_view utf8) {
    bytesSetzen();
    if (!_gruppen.back().stumm) _aus += utf8;
  }
  // Bytes of a code page come together: some characters take two.
  void bytesSetzen() {
    if (_bytes.empty()) return;
    const auto it = _seiten.find(_gruppen.back().schrift);
    const std::string text = textAusBytes(std::exchange(_bytes, {}), it == _seiten.end() ? _seite : it->second);
    if (!_gruppen.back().stumm) _aus += text;
  }

  void steuern() {
    if (_i >= _rtf.size()) return;
    const char c = _rtf[_i];
    if (std::isalpha(static_cast<unsigned char>(c))) return wort();
    ++_i;
    if (c == '\\' || c == '{' || c == '}') return zeichen(std::string_view(&_rtf[_i - 1], 1));
    if (c == '~') return zeichen(" ");
    if (c == '_') return zeichen("-");
    if (c == '*') _gruppen.back().stumm = true;
    if (c != '\'') return;
    const std::string_view ziffern = _rtf.substr(_i, 2);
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
    const auto r = std::from_chars(_rtf.data() + _i, _rtf.data() + std::min(_rtf.size(), _i + 11), zahl);
    const bool mitZahl = r.ec != std::errc::invalid_argument;
    _i = mitZahl ? size_t(r.ptr - _rtf.data()) : _i;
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
                                                 "pgdsctbl"};
    Gruppe& g = _gruppen.back();
    if (std::count(std::begin(STUMM), std::end(STUMM), name)) {
      bytesSetzen();
      g.stumm = true;
      g.schriften = name == "fonttbl";
    } else if (name == "par" || name == "line" || name == "sect" || name == "row") {
      anhaengen("\n");
    } else if (name == "tab" || name == "cell") {
      anhaengen("\t");
    } else if (name == "bullet") {
      zeichen("•");
    } else if (name == "emdash") {
      zeichen("—");
    } else if (name == "endash") {
      zeichen("–");
    } else if (zahl) {
      mitZahl(name, *zahl, g);
    }
  }

  void mitZahl(std::string_view name, int zahl, Gruppe& g) {
    if (name == "uc") g.ersatz = std::clamp(zahl, 0, 16);
    if (name == "ansicpg" && zahl > 0) _seite = "windows-" + std::to_string(zahl);
    if (name == "f") {
      bytesSetzen();
      g.schrift = zahl;
    }
    if (name == "fcharset" && g.schriften)
      if (const char* seite = codeseiteFuer(zahl)) _seiten[g.schrift] = seite;
    if (name != "u") return;
    bytesSetzen();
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
  char16_t _halb = 0xfffd;
  std::string _seite = "windows-1252", _bytes, _aus;
  std::map<int, std::string> _seiten;  // by font
};

}  // namespace

// ---------------------------------------------------------------- web pages

std::optional<WebAdresse> webAdresse(std::string_view eingabe) {
  std::string text = getrimmt(eingabe);
  if (text.empty() || text.find(' ') != std::string::npos) return {};
  const std::string klein = kleinAscii(text);
  if (!klein.starts_with("http://") && !klein.starts_with("https://")) text = "https://" + text;
  const size_t anfang = text.find("//") + 2;
  std::string host = text.substr(anfang, std::min(text.find_first_of("/?#", anfang), text.size()) - anfang);
  host = host.substr(host.find('@') + 1);
  host = host.substr(0, host.find(':'));
  if (host.find('.') == std::string::npos || host.starts_with('.') || host.ends_with('.')) return {};
  return WebAdresse{text, host};
}

Aufgabe<std::string> webseiteLaden(std::string adresse) {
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
  const std::string anfang = kleinAscii(seite.substr(0, 4096));
  for (const std::string& ort : {kleinAscii(antwort.feld("content-type")), anfang}) {
    const size_t i = ort.find("charset=");
    if (!satz.empty() || i == std::string::npos) continue;
    const size_t von = ort.find_first_not_of("\"' ", i + 8);
    if (von != std::string::npos) satz = ort.substr(von, ort.find_first_of("\"' ;>/", von) - von);
  }
  co_return textAusBytes(seite, satz);
}

MarkdownText htmlZuMarkdown(std::string_view html) {
  MarkdownText m;
  const std::string klein = kleinAscii(html);
  if (const size_t auf = klein.find("<title"); auf != std::string::npos) {
    const size_t von = klein.find('>', auf), bis = klein.find("</title>", auf);
    if (von < bis && bis != std::string::npos)
      m.titel = entitaetenLoesen(einzeilig(html.substr(von + 1, bis - von - 1)));
  }
  std::vector<Stueck> stuecke = zerlegt(html);
  aufInhalt(stuecke);

  static constexpr std::string_view BLOECKE[] = {"p",  "div",        "section", "ul",     "ol", "tr", "table",
                                                 "dl", "blockquote", "pre",     "header", "dt", "dd"};
  std::map<std::string, size_t> letzterSchluss;  // an element counts only when it ends
  for (size_t i = 0; i < stuecke.size(); ++i)
    if (stuecke[i].schluss) letzterSchluss[stuecke[i].name] = i;

  std::string aus, sammeln, offen;  // `offen`: the heading or bold element whose text is collected
  for (size_t i = 0; i < stuecke.size(); ++i) {
    const Stueck& s = stuecke[i];
    const bool titel = s.name.size() == 2 && s.name[0] == 'h' && s.name[1] >= '1' && s.name[1] <= '6';
    const bool fett = s.name == "b" || s.name == "strong";
    if (s.name.empty()) {
      std::string text(s.text);
      std::replace_if(
          text.begin(), text.end(), [](char c) { return c == '\n' || c == '\r' || c == '\t'; }, ' ');
      (offen.empty() ? aus : sammeln) += text;
    } else if (!offen.empty()) {
      if (s.name == "br") sammeln += " ";
      if (!s.schluss || s.name != offen) continue;
      const std::string text = einzeilig(sammeln);
      if (offen[0] == 'h') {
        aus += "\n\n" + std::string(size_t(offen[1] - '0'), '#') + " " + text + "\n\n";
      } else if (!text.empty()) {
        aus += "**" + text + "**";
      }
      offen.clear();
    } else if ((titel || fett) && !s.schluss) {
      const auto ende = letzterSchluss.find(s.name);
      if (ende == letzterSchluss.end() || ende->second < i) continue;
      offen = s.name;
      sammeln.clear();
    } else if (s.name == "li" && !s.schluss) {
      aus += "\n- ";
    } else if (s.name == "br") {
      aus += "\n";
    } else if ((s.name == "td" || s.name == "th") && s.schluss) {
      aus += "\t";
    } else if (std::count(std::begin(BLOECKE), std::end(BLOECKE), s.name)) {
      aus += "\n\n";
    }
  }

  std::vector<std::string> zeilen;
  for (const std::string& roh : geteilt(entitaetenLoesen(aus), "\n")) {
    std::string zeile;
    for (const char c : ersetzt(roh, "\u00a0", " "))
      if (c != ' ' || !zeile.ends_with(' ')) zeile += c;
    zeile = getrimmt(zeile);
    zeilen.push_back(zeile == "-" ? "" : zeile);
  }
  m.text = aufgeraeumt(std::move(zeilen));
  return m;
}

std::string rtfZuText(std::string_view rtf) {
  const size_t anfang = rtf.find_first_not_of(" \t\r\n");
  if (anfang == rtf.npos || !rtf.substr(anfang).starts_with("{\\rtf")) throw FormatFehler("Kein RTF");
  return RtfLeser(rtf.substr(anfang)).lesen();
}

}  // namespace ostrel
