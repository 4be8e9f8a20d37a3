/*
 * Translates comments between XFDF, which is XML, and FDF, which is PDF syntax. Towards FDF, each
 * known element becomes the text of one dictionary, and the finished texts are then numbered as
 * objects below a root. Towards XFDF, the file is read as PDF objects, and `Umsetzer` appends one
 * element for each annotation to an XML tree that is saved at the end. Both ways look up kinds in
 * the same table and leave out those it lacks.
 */
#include "data/export/kommentare_fdf.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <sstream>

#include "data/export/kommentare_xfdf.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/xml.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Left the XFDF element, right the PDF subtype without its slash; one way searches the left side,
// the other the right. The count has to match the rows: a larger one would leave pairs of empty
// strings, which a nameless XML node would match.
constexpr std::array<std::pair<std::string_view, std::string_view>, 14> ARTEN{{{"square", "Square"},
                                                                               {"circle", "Circle"},
                                                                               {"line", "Line"},
                                                                               {"ink", "Ink"},
                                                                               {"highlight", "Highlight"},
                                                                               {"underline", "Underline"},
                                                                               {"strikeout", "StrikeOut"},
                                                                               {"squiggly", "Squiggly"},
                                                                               {"text", "Text"},
                                                                               {"freetext", "FreeText"},
                                                                               {"polygon", "Polygon"},
                                                                               {"polyline", "PolyLine"},
                                                                               {"stamp", "Stamp"},
                                                                               {"caret", "Caret"}}};

std::string z(double wert) { return zahlText(wert, 3); }

std::string liste(const std::vector<double>& zahlen, const char* trenner = " ") {
  std::string aus;
  for (const double zahl : zahlen) aus += (aus.empty() ? "" : trenner) + z(zahl);
  return aus;
}

// ---------------------------------------------------------------- XFDF to FDF

std::optional<std::string> farbe(std::string_view text) {
  // In lower case one set of digits is enough. "#FF8000" gives 255, 128 and 0, divided by 255 to
  // the range of PDF: 1, about 0.502 and 0. Any other form gives nothing, and the caller writes no
  // colour.
  const std::string klein = kleinAscii(text);
  if (klein.size() != 7 || klein[0] != '#') return {};
  std::vector<double> anteile;
  for (size_t i = 1; i < 7; i += 2) {
    constexpr std::string_view ziffern = "0123456789abcdef";
    const size_t hoch = ziffern.find(klein[i]), tief = ziffern.find(klein[i + 1]);
    if (hoch == std::string::npos || tief == std::string::npos) return {};
    anteile.push_back(double(hoch * 16 + tief) / 255);
  }
  return "[" + liste(anteile) + "]";
}

// As a PDF name: other characters would need escapes, and no icon or line end has them.
std::string wort(std::string_view text, const char* sonst = "") {
  std::string aus;
  // `sonst` stands in only for an empty text. "Open Arrow" becomes "OpenArrow", since a blank
  // would end the name.
  for (const char c : text.empty() ? sonst : text) {
    if ((c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || std::strchr("_.-", c)) aus += c;
  }
  return aus;
}

// Entries begin with a blank, and an unknown child gives an empty text, so the caller can append
// each result unchecked.
std::string kindEintrag(const pugi::xml_node& kind) {
  const std::string_view name = xmlName(kind);
  if (name == "contents") return " /Contents " + pdfText(xmlInhalt(kind));
  if (name == "contents-richtext") {
    std::ostringstream text;
    for (const pugi::xml_node teil : kind.children()) teil.print(text, "", pugi::format_raw, pugi::encoding_utf8);
    return " /RC " + pdfText(std::move(text).str());
  }
  if (name == "defaultappearance") return " /DA " + pdfText(xmlInhalt(kind));
  if (name == "measure") {  // tells one point in metres, and what is measured: a length or an area
    const std::string mass = kind.attribute("rateValue").value();
    // For "1:100" the two leading characters are skipped, and 100 * 0.3528 mm / 1000 is 0.03528 m
    // for one point. The `min` keeps `substr` from throwing on shorter texts; without a readable
    // number the factor is 1.
    const double meter = zahlLesen(mass.substr(std::min<size_t>(mass.size(), 2))).value_or(1) * MM_JE_PUNKT / 1000;
    // Length and area differ by which of the two lists is filled; `Umsetzer::kinder` tells them
    // apart by an empty /A. The brackets opened here are closed in the next statement, so both
    // must change together.
    const std::string was = xmlKind(kind, "area") ? "/D [] /A [<< /U " + pdfText("m²") : "/A [] /D [<< /U (m)";
    return " /Measure << /Type /Measure /Subtype /RL /R " + pdfText(mass) + " /X [<< /U (m) /C " + zahlText(meter, 9) +
           " /D 100 >>] " + was + " /C 1 /D 100 >>] >>";
  }
  if (name == "vertices") return " /Vertices [" + liste(xfdfZahlen(xmlInhalt(kind))) + "]";
  if (name != "inklist") return "";
  std::string aus = " /InkList [";
  for (const pugi::xml_node strich : kind.children()) aus += "[" + liste(xfdfZahlen(xmlInhalt(strich))) + "]";
  return aus + "]";
}

std::string annotation(const pugi::xml_node& e, std::string_view subtyp) {
  // A missing attribute reads as an empty text, so where absence matters, as in `text`, the
  // attribute itself is tested. The views point into the XML document, which must outlive them.
  const auto wert = [&](const char* name) { return std::string_view(e.attribute(name).value()); };
  const long long seite = ganzLesen(getrimmt(wert("page"))).value_or(0);
  std::string aus = "<< /Type /Annot /Subtype /" + std::string(subtyp) + " /Page " + std::to_string(seite);
  const auto text = [&](const char* schluessel, const char* name) {
    if (e.attribute(name)) aus += " /" + std::string(schluessel) + " " + pdfText(wert(name));
  };
  // With `genau` the count must fit, so a /Rect of three numbers is left out; 0 accepts any length
  // except an empty list.
  const auto zahlen = [&](const char* schluessel, const std::vector<double>& werte, size_t genau = 0) {
    if (genau ? werte.size() == genau : !werte.empty())
      aus += " /" + std::string(schluessel) + " [" + liste(werte) + "]";
  };
  zahlen("Rect", xfdfZahlen(wert("rect")), 4);
  zahlen("RD", xfdfZahlen(wert("fringe")), 4);
  if (const auto c = farbe(wert("color"))) aus += " /C " + *c;
  if (const auto c = farbe(wert("interior-color"))) aus += " /IC " + *c;
  if (const auto n = zahlLesen(wert("opacity"))) aus += " /CA " + z(*n);
  if (const auto n = zahlLesen(wert("rotation"))) aus += " /Rotate " + z(*n);
  const std::vector<double> striche = xfdfZahlen(wert("dashes"));
  if (const auto n = zahlLesen(wert("width")))
    aus += " /BS << /W " + z(*n) + (striche.empty() ? "" : " /S /D /D [" + liste(striche) + "]") + " >>";
  if (wert("style") == "cloudy") {
    aus += " /BE << /S /C /I " + z(zahlLesen(wert("intensity")).value_or(1)) + " >>";
  }
  text("T", "title");
  text("NM", "name");
  text("Subj", "subject");
  text("CreationDate", "creationdate");
  text("M", "date");
  text("IRT", "inreplyto");  // in such a file, the name in place of the annotation
  if (wert("replyType") == "group") aus += " /RT /Group";
  text("State", "state");
  text("StateModel", "statemodel");
  // These two cases exclude each other, so /F is written at most once: `print` must be the whole
  // text, `hidden` may stand among others. 4 is the print bit, and 26 is 2 + 8 + 16: hidden, no
  // zoom, no rotation.
  if (wert("flags") == "print") aus += " /F 4";
  if (wert("flags").find("hidden") != std::string_view::npos) aus += " /F 26";  // neither zoomed nor turned
  if (e.attribute("icon")) aus += " /Name /" + wort(wert("icon"));
  zahlen("QuadPoints", xfdfZahlen(wert("coords")));
  if (subtyp == "Line") {
    // "10,20" and "30,40" become one list of four numbers; if either end is missing, the count
    // does not fit and /L is left out.
    zahlen("L", xfdfZahlen(std::string(wert("start")) + " " + std::string(wert("end"))), 4);
    aus += " /LE [/" + wort(wert("head"), "None") + " /" + wort(wert("tail"), "None") + "]";
  }
  zahlen("CL", xfdfZahlen(wert("callout")));
  if (e.attribute("intent")) aus += " /IT /" + wort(wert("intent"));
  if (const auto n = zahlLesen(wert("leaderLength"))) aus += " /LL " + z(*n);
  for (const pugi::xml_node kind : e.children()) aus += kindEintrag(kind);
  return aus + " >>";
}

// ---------------------------------------------------------------- FDF to XFDF

class Umsetzer {
 public:
  // `fdf` is kept by reference and the node is a handle into the caller's document, so both must
  // outlive this object.
  Umsetzer(const PdfObjekte& fdf, pugi::xml_node annots) : _fdf(fdf), _annots(annots) {}

  // Sets `_a` and then `_e`, on which the helpers below rely, anew for each annotation. An unknown
  // kind returns before an element is appended, so no empty one is left behind.
  void annotation(const PdfWert& verweis) {
    _a = _fdf.dict(verweis);
    const std::string subtyp = _fdf.wert(_a, "/Subtype").name();
    const auto art = std::ranges::find_if(ARTEN, [&](const auto& p) { return subtyp == "/" + std::string(p.second); });
    if (art == ARTEN.end()) return;
    _e = _annots.append_child(std::string(art->first).c_str());
    // Clamped before rounding, since a huge number might not fit into the integer; a missing page
    // counts as 0.
    attribut("page", std::to_string(std::lround(std::clamp(zahl("/Page").value_or(0), -1.0, 1e6))));
    attribut("rect", zahlen("/Rect").value_or(""));
    attribut("fringe", zahlen("/RD"));
    attribut("color", farbe("/C"));
    attribut("interior-color", farbe("/IC"));
    attribut("opacity", zahlText("/CA"));
    attribut("rotation", zahlText("/Rotate"));
    if (const auto w = _fdf.zahl(_fdf.wert(_fdf.wert(_a, "/BS"), "/W"))) attribut("width", z(*w));
    if (const PdfWert rand = _fdf.wert(_a, "/BS"); _fdf.wert(rand, "/S").istName("/D")) {
      attribut("style", "dash");
      attribut("dashes", liste(zahlenListe(_fdf.wert(rand, "/D"))));
    }
    if (const PdfWert rand = _fdf.wert(_a, "/BE"); _fdf.wert(rand, "/S").istName("/C")) {
      // Dashes may have set a style already. A second attribute of that name would make the XML
      // invalid, so the cloud replaces it.
      _e.remove_attribute("style");
      attribut("style", "cloudy");
      if (const auto staerke = _fdf.zahl(_fdf.wert(rand, "/I"))) attribut("intensity", z(*staerke));
    }
    attribut("title", text("/T"));
    attribut("name", text("/NM"));
    attribut("subject", text("/Subj"));
    attribut("creationdate", text("/CreationDate"));
    attribut("date", text("/M"));
    const PdfWert ziel = _fdf.wert(_a, "/IRT");
    // A string is the name itself, as `xfdfZuFdf` writes it; otherwise /IRT leads to the other
    // annotation, whose /NM is looked up.
    attribut("inreplyto", ziel.istZeichenkette() ? std::optional(ziel.text()) : textVon(ziel, "/NM"));
    if (_fdf.wert(_a, "/RT").istName("/Group")) attribut("replyType", "group");
    attribut("state", text("/State"));
    attribut("statemodel", text("/StateModel"));
    attribut("icon", name(_fdf.wert(_a, "/Name")));
    attribut("coords", zahlen("/QuadPoints"));
    if (const std::vector<double> l = zahlenListe(_fdf.wert(_a, "/L")); l.size() == 4) {
      attribut("start", z(l[0]) + "," + z(l[1]));
      attribut("end", z(l[2]) + "," + z(l[3]));
    }
    const PdfWert enden = _fdf.array(_a["/LE"]);
    attribut("head", name(_fdf.aufloesen(enden[0])));
    attribut("tail", name(_fdf.aufloesen(enden[1])));
    attribut("callout", zahlen("/CL"));
    attribut("intent", name(_fdf.wert(_a, "/IT")));
    attribut("leaderLength", zahlText("/LL"));
    kinder();
  }

 private:
  // Without a value there is no attribute, while an empty text writes an empty one: `rect` uses
  // this to be there in any case.
  void attribut(const char* name, const std::optional<std::string>& wert) {
    if (wert) _e.append_attribute(name) = xmlSauber(*wert).c_str();
  }
  void kind(pugi::xml_node eltern, const char* name, const std::string& inhalt) {
    eltern.append_child(name).append_child(pugi::node_pcdata).set_value(xmlSauber(inhalt).c_str());
  }

  void kinder() {
    const std::string formatiert = formatierterText();
    std::string inhalt = text("/Contents").value_or("");
    if (inhalt.empty()) inhalt = xmlReinerText(formatiert);
    if (!inhalt.empty()) kind(_e, "contents", inhalt);
    pugi::xml_document xhtml;
    // Text of blanks alone is kept, or two formatted words with a blank between them would run
    // together. Formatted text that does not parse is left out, and the plain text above remains.
    // It has to be copied, since `xhtml` ends with this function.
    if (!formatiert.empty() && xhtml.load_string(formatiert.c_str(), pugi::parse_default | pugi::parse_ws_pcdata))
      _e.append_child("contents-richtext").append_copy(xhtml.document_element());
    if (const auto da = text("/DA")) kind(_e, "defaultappearance", *da);
    if (const auto ecken = zahlen("/Vertices")) kind(_e, "vertices", *ecken);
    if (const PdfWert mass = _fdf.wert(_a, "/Measure"); mass.istDict()) {
      pugi::xml_node m = _e.append_child("measure");
      m.append_attribute("rateValue") = xmlSauber(textVon(mass, "/R").value_or("")).c_str();
      m.append_child(_fdf.array(mass["/A"]).liste().empty() ? "distance" : "area");
    }
    const PdfWert striche = _fdf.array(_a["/InkList"]);
    // Leaves the function, so whatever concerns other kinds has to be written above this line.
    if (!striche.istListe()) return;
    pugi::xml_node tinte = _e.append_child("inklist");
    for (const PdfWert& strich : striche.liste())
      kind(tinte, "gesture", liste(zahlenListe(_fdf.aufloesen(strich)), ","));
  }

  std::string formatierterText() const {
    // /RC may be a string or a stream; a stream whose data cannot be had counts as empty.
    const PdfWert rc = _fdf.wert(_a, "/RC");
    return rc.istStrom() ? pdfBytesText(_fdf.stromDaten(rc).value_or(Bytes()).text()) : rc.text();
  }

  std::optional<double> zahl(const char* schluessel) const { return _fdf.zahl(_a[schluessel]); }
  std::optional<std::string> zahlText(const char* schluessel) const {
    const auto n = zahl(schluessel);
    return n ? std::optional(z(*n)) : std::nullopt;
  }
  std::optional<std::string> text(const char* schluessel) const { return textVon(_a, schluessel); }
  std::optional<std::string> textVon(const PdfWert& dict, const char* schluessel) const {
    const PdfWert wert = _fdf.wert(dict, schluessel);
    return wert.istZeichenkette() ? std::optional(wert.text()) : std::nullopt;
  }
  static std::optional<std::string> name(const PdfWert& wert) {
    return wert.istName() ? std::optional(wert.name().substr(1)) : std::nullopt;
  }
  std::vector<double> zahlenListe(const PdfWert& wert) const {
    std::vector<double> aus;
    for (const PdfWert& w : wert.liste()) {
      // Entries that are no numbers drop out, so the checks for three or four values see a shorter
      // list.
      if (const auto n = _fdf.zahl(w)) aus.push_back(*n);
    }
    return aus;
  }
  std::optional<std::string> zahlen(const char* schluessel) const {
    if (!_a.hat(schluessel)) return {};
    return liste(zahlenListe(_fdf.wert(_a, schluessel)), ",");
  }
  std::optional<std::string> farbe(const char* schluessel) const {
    const std::vector<double> anteile = zahlenListe(_fdf.wert(_a, schluessel));
    // Arrays of one or four parts, which are grey and CMYK in PDF, give no colour here.
    if (anteile.size() != 3) return {};
    std::string aus;
    // 0.502 * 255 is 128.01, rounded to 128, which is "80" in hex. Three decimals are off by
    // 0.0005 at most, about 0.13 of a step, so a colour survives the way to FDF and back.
    for (const double n : anteile) aus += char(std::lround(std::clamp(n, 0.0, 1.0) * 255));
    return "#" + gross(hexText(aus));
  }

  const PdfObjekte& _fdf;
  pugi::xml_node _annots, _e;
  PdfWert _a;
};

}  // namespace

Bytes xfdfZuFdf(const std::string& xfdf, const std::string& name) {
  pugi::xml_document dokument;
  xmlLesen(xfdf, dokument);
  std::vector<std::string> annotationen;
  for (const pugi::xml_node e : dokument.child("xfdf").child("annots").children()) {
    const auto art = std::ranges::find(ARTEN, xmlName(e), &std::pair<std::string_view, std::string_view>::first);
    if (art != ARTEN.end()) annotationen.push_back(annotation(e, art->second));
  }
  std::string verweise, objekte;
  for (size_t i = 0; i < annotationen.size(); ++i) {
    // Object 1 is the root, so annotations begin at 2: the first is "2 0 obj" and is referred to
    // as "2 0 R". Reference and object are made in one pass, so that their numbers agree.
    const std::string nummer = std::to_string(i + 2);
    verweise += (i ? " " : "") + nummer + " 0 R";
    objekte += nummer + " 0 obj\n" + annotationen[i] + "\nendobj\n";
  }
  // FDF needs no cross-reference table, so there are no byte offsets to keep in step with the
  // text.
  return "%FDF-1.2\n%\xE2\xE3\xCF\xD3\n1 0 obj\n<< /FDF << /F " + pdfText(name) + " /Annots [" + verweise +
         "] >> >>\nendobj\n" + objekte + "trailer\n<< /Root 1 0 R >>\n%%EOF\n";
}

std::string fdfZuXfdf(const Bytes& fdf) {
  // The signature must stand at the very start. The second check below catches files that have it
  // but no /FDF dictionary in their root.
  if (!fdf.text().starts_with("%FDF")) throw FormatFehler(tr("Keine gültige FDF-Datei"));
  const PdfDatei datei(fdf);
  const PdfWert inhalt = datei.wert(datei.katalog(), "/FDF");
  if (!inhalt.istDict()) throw FormatFehler(tr("Keine gültige FDF-Datei"));
  pugi::xml_document dokument;
  pugi::xml_node xfdf = xfdfBeginnen(dokument);
  // Refers to `datei` and to a node of `dokument`, so it has to be declared after both.
  Umsetzer umsetzer(datei, xfdf.append_child("annots"));
  for (const PdfWert& a : datei.array(inhalt["/Annots"]).liste()) umsetzer.annotation(a);
  std::ostringstream text;
  // Written raw, because indentation would add blanks to formatted texts.
  dokument.save(text, "", pugi::format_raw, pugi::encoding_utf8);
  return std::move(text).str();
}

}  // namespace ostrel
