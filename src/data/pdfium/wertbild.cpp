#include "data/pdfium/wertbild.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <set>

#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/formular/formular_skripte.h"
#include "data/modell/text/text_aenderung.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/pdf_skripte.h"
#include "data/pdf_roh/inhalt/gemalter_text.h"
#include "grund/text.h"
#include "l10n/datum.h"

namespace ostrel {
namespace {

// Formats that only a script of the form knows cannot be compared with the value.
bool bekanntesFormat(const PdfObjekte& roh, const PdfWert& widget) {
  const std::string format = skriptText(roh, roh.wert(roh.dict(roh.geerbt(widget, "/AA")), "/F")).value_or("AF");
  return getrimmt(format).starts_with("AF") || zeigtKomma(format);
}

bool maltEtwas(std::string_view inhalt) {
  return std::ranges::any_of(std::array{"Tj", "TJ", "'", "\"", "Do"},
                             [&](std::string_view malt) { return inhalt.find(malt) != std::string_view::npos; });
}

// Fonts of other programs may have no letters but those of Western Europe: "Łukasz" became "ukasz" there.
bool hatBuchstaben(const PdfObjekte& roh, const PdfWert& bild) {
  const PdfWert mittel = roh.dict(bild.stromDict()["/Resources"]), schriftarten = roh.dict(mittel["/Font"]);
  const auto schriften = schriftarten.eintraege();
  return mittel.hat("/XObject") || schriften.empty() ||
         std::ranges::any_of(schriften, [&](const auto& s) { return hatEigeneZeichen(roh, roh.dict(s.second)); });
}

// Some programs name a font that neither the picture nor the form has: others show nothing then.
bool schriftFehlt(const PdfObjekte& roh, const PdfWert& bild, std::string_view inhalt) {
  const PdfWert schriften = roh.dict(roh.dict(bild.stromDict()["/Resources"])["/Font"]);
  PdfParser parser(inhalt);
  for (PdfBefehl b; parser.befehl(b);)
    if (b.name == "Tf" && !b.werte.empty() && roh.dict(schriften[b.werte[0].name()]).istNull()) return true;
  return false;
}

// What tells two values apart. Formats add signs between the letters and digits; how fonts call other signs is not
// sure.
std::u32string kern(const std::string& text, bool mitFormat, bool nurAscii) {
  constexpr char32_t ASCII = 0x80;
  std::u32string aus;
  for (const char32_t c : zuUtf32(text)) {
    const bool zaehlt = c >= ASCII ? !nurAscii && u_isalnum(UChar32(c)) : mitFormat ? u_isalnum(UChar32(c)) : c > ' ';
    if (zaehlt) aus += c;
  }
  if (std::ranges::any_of(aus, [](char32_t c) { return u_charDirection(UChar32(c)) == U_RIGHT_TO_LEFT; }))
    std::ranges::sort(aus);  // pictures have them as they are seen
  return aus;
}

// Whether a picture whose font does not tell all letters may be one of this text.
bool kannSein(const Schriftkunde& kunde, const std::string& text) {
  constexpr std::array LIGATUREN{"ff", "fi", "fl"};
  if (std::ranges::any_of(LIGATUREN, [&](const char* l) { return text.find(l) != text.npos; })) return true;
  size_t ab = 0;
  for (const char c : kunde.sicher)
    if (ab = text.find(c, ab) + 1; ab == 0) return false;
  return kunde.anzahl == zuUtf32(text).size();
}

bool negativ(const std::string& text) {
  return std::ranges::any_of(std::array{"-", "−", "–", "("}, [&](const char* z) { return text.find(z) != text.npos; });
}

bool gleicherTag(const FormFeld& feld, const std::string& gezeigt) {
  const std::string_view muster = feld.formatArt.empty() ? DATUM_MUSTER : std::string_view(feld.formatArt);
  const auto tag = datumLesen(feld.wert, muster);
  return !tag || tag == datumLesen(gezeigt, muster);
}

// A list shows all its entries; programs that mark the chosen ones anew go by /I.
bool andereMarkiert(const PdfObjekte& roh, const PdfWert& widget, const FormFeld& feld) {
  const PdfWert stellen = roh.array(roh.geerbt(widget, "/I"));
  if (stellen.size() == 0) return false;
  std::set<std::string> markierte;
  for (const PdfWert& i : stellen.liste())
    if (const auto n = size_t(roh.aufloesen(i).ganz(-1)); n < feld.optionen.size()) markierte.insert(feld.code(n));
  const std::vector<std::string> werte = geteilt(feld.wert, "\n");
  return markierte != std::set<std::string>(werte.begin(), werte.end());
}

}  // namespace

bool Wertbild::stimmt(const PdfWert& widget, const std::function<FormFeldPtr()>& feld) {
  const PdfWert wert = _roh.geerbt(widget, "/V"), bild = _roh.wert(_roh.dict(widget["/AP"]), "/N");
  if (!wert.istZeichenkette() && !wert.istListe()) return true;
  const std::string text = wert.text();
  if (!winAnsiReicht(text) && (!bild.istStrom() || !hatBuchstaben(_roh, bild))) return false;
  if (!bild.istStrom()) {  // others draw the plain value
    const FormFeldPtr f = getrimmt(text).empty() ? nullptr : feld();
    return !f || f->typ == FeldTyp::liste || gezeigterWert(*f) == f->wert;
  }
  return !bekanntesFormat(_roh, widget) || !zeigtAnderes(widget, bild, feld);
}

bool Wertbild::zeigtAnderes(const PdfWert& widget, const PdfWert& bild, const std::function<FormFeldPtr()>& feld) {
  const int64_t bits = _roh.geerbt(widget, "/Ff").ganz(0);
  const bool auswahl = _roh.geerbt(widget, "/FT").istName("/Ch");
  const std::string text = _roh.geerbt(widget, "/V").text();
  const std::optional<Bytes> inhalt = _roh.stromDaten(bild);
  if (!inhalt) return false;
  if (!maltEtwas(inhalt->text())) return !getrimmt(text).empty();
  if (auswahl && !(bits & feldbits::aufklappend)) {
    const FormFeldPtr liste = feld();
    return liste && andereMarkiert(_roh, widget, *liste);
  }
  if ((!auswahl && (bits & feldbits::kennwort)) || !_roh.geerbt(widget, "/RV").istNull()) return false;
  if (!getrimmt(text).empty() && schriftFehlt(_roh, bild, inhalt->text())) return true;

  Schriftkunde kunde;
  const std::string gezeigt = gemalterText(_roh, *strominhaltLesen(_roh, bild, {}, _schriften), {}, &kunde);
  if (!kunde.ascii)
    return !auswahl && !(bits & feldbits::mehrzeilig) && _roh.geerbt(widget, "/AA").istNull() && !kannSein(kunde, text);
  if (kunde.anzahl == 0 && inhalt->text().find("Do") != std::string_view::npos) return false;  // a photo of it
  const auto gleich = [&](const std::string& soll, bool mitFormat) {
    return kern(gezeigt, mitFormat, !kunde.alles) == kern(soll, mitFormat, !kunde.alles);
  };
  if (gezeigt.find_first_of("\r\n") != gezeigt.npos) return true;  // on one line, with a box for each break
  if (!auswahl && gleich(text, false)) return false;
  const FormFeldPtr f = feld();
  if (!f) return false;
  if (f->typ == FeldTyp::datum && !getrimmt(f->wert).empty()) return !gleicherTag(*f, gezeigt);
  const std::string soll = gezeigterWert(*f);
  const bool mitFormat = f->hatFormat() || !_roh.geerbt(widget, "/AA").istNull();
  if (f->nachkomma && negativ(soll) != negativ(gezeigt)) return true;
  return !gleich(soll, mitFormat) && !(mitFormat && gleich(text, true));
}

}  // namespace ostrel
