#include "data/pdf_roh/dokument/geschwaerztes_tilgen.h"

#include <glib.h>

#include <algorithm>
#include <array>
#include <string_view>
#include <unordered_set>

#include "data/pdf_roh/dokument/geschwaerztes_im_inhalt.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_zielnamen.h"
#include "data/pdf_roh/dokument/ressourcennamen.h"
#include "data/pdf_roh/formular/pdf_felder.h"

namespace ostrel {
namespace {

// By these the parts of a file find each other, or programs read them: nothing that people wrote.
constexpr std::string_view TECHNISCH[] = {"/DA",   "/DS", "/Registry", "/Ordering", "/CharSet",
                                          "/Dest", "/D",  "/Lang",     "/CheckSum", "/LastModified"};

// What a comment says is cleaned by itself; its author and its subject are names.
bool istAussage(const PdfWert& w, const std::string& schluessel, const GeschwaerzterText& text) {
  if (!w.hat("/Rect") || w["/Subtype"].istName("/Link") || w["/Subtype"].istName("/Popup")) return false;
  return schluessel == "/Contents" ||  // these say the same, if they are sound
         ((schluessel == "/RC" || schluessel == "/OstrelDaten" || schluessel == "/OstrelStand") &&
          text.stehtIn(w["/Contents"].text()));
}

bool istFeld(const PdfWert& w) {
  return w.hat("/FT") || (w.hat("/T") && !w.hat("/S") && (w.hat("/Kids") || w.hat("/Parent"))) ||
         w["/Subtype"].istName("/Widget");
}

// Fields, bookmarks, properties, attachments and scripts are cleaned each by itself, when people want it.
bool istEigeneSache(const PdfWert& w) {
  return istFeld(w) || w.hat("/EF") || w.hat("/ByteRange") || (w.hat("/Title") && w.hat("/Parent"));
}

std::string adresse(const PdfWert& uri) {
  char* klar = g_uri_unescape_string(uri.text().c_str(), nullptr);
  const std::string aus = klar && g_utf8_validate(klar, -1, nullptr) ? klar : uri.text();
  g_free(klar);
  return aus;
}

std::optional<PdfWert> textOhne(const PdfWert& w, const GeschwaerzterText& text) {
  return text.stehtIn(w.text()) ? std::optional(PdfWert::text(text.getilgt(w.text()))) : std::nullopt;
}

// Names that the format itself gives.
constexpr std::string_view TAGS =
    " /Document /DocumentFragment /Part /Art /Sect /Div /Aside /BlockQuote /Caption /TOC /TOCI /Index "
    "/NonStruct /Private /Title /Sub /P /H /H1 /H2 /H3 /H4 /H5 /H6 /L /LI /Lbl /LBody /Table /TR /TH /TD "
    "/THead /TBody /TFoot /Span /Em /Strong /Quote /Note /FENote /Reference /BibEntry /Code /Link /Annot "
    "/Ruby /RB /RT /RP /Warichu /WT /WP /Figure /Formula /Form /Artifact /OC /Tx /Clip /ReversedChars ";
constexpr std::string_view ZUSTAENDE = " /Off ";  // without it every box would be ticked
constexpr std::string_view DRUCKFARBEN = " /All /None /Cyan /Magenta /Yellow /Black ";

// Names that people or their programs chose: the same one becomes the same everywhere.
std::optional<PdfWert> nameOhne(const PdfWert& w, const GeschwaerzterText& text, std::string_view bleiben = {}) {
  std::optional<PdfWert> aus;
  for (size_t i = 0; i < w.liste().size(); ++i)
    if (std::optional<PdfWert> neu = nameOhne(w[i], text, bleiben))
      (aus ? *aus : aus.emplace(w)).listeAendern()[i] = std::move(*neu);
  if (!w.istName() || bleiben.find(" " + w.name() + " ") != bleiben.npos) return aus;
  const std::string name = pdfNamenText(w.name());
  return text.stehtIn(name) ? std::optional(PdfWert::name("/" + text.getilgterName(name))) : std::nullopt;
}

// The keys of such a dictionary are names.
PdfWert schluesselOhne(const PdfWert& w, const GeschwaerzterText& text, std::string_view bleiben) {
  PdfWert aus = PdfWert::dict();
  for (const auto& [schluessel, wert] : w.eintraege()) {
    const std::optional<PdfWert> neu = nameOhne(PdfWert::name(schluessel), text, bleiben);
    aus.setzen(neu ? neu->name() : schluessel, wert);
  }
  return aus;
}

// Of tags, their classes, printing inks, pictures, and the states of check boxes. Also what fields say where no page
// shows it: in their names for other programs, in formatted copies of their values, and on buttons below the pointer.
std::optional<PdfWert> namenOhne(const PdfWert& w, const GeschwaerzterText& text) {
  std::optional<PdfWert> aus;
  const auto setzen = [&](const char* schluessel, std::optional<PdfWert> neu) {
    if (neu && *neu != w[schluessel]) (aus ? *aus : aus.emplace(w)).setzen(schluessel, std::move(*neu));
  };
  const auto mitNamen = [&](const char* schluessel, std::string_view bleiben = {}) {
    if (w[schluessel].istDict()) setzen(schluessel, schluesselOhne(w[schluessel], text, bleiben));
  };
  if (w.istListe() && (w[0].istName("/Separation") || w[0].istName("/DeviceN")))
    if (std::optional<PdfWert> neu = nameOhne(w[1], text, DRUCKFARBEN)) aus.emplace(w).listeAendern()[1] = *neu;
  if (w.hat("/S") && w.hat("/P")) {
    setzen("/S", tagOhne(w["/S"], text));
    setzen("/C", nameOhne(w["/C"], text));
  }
  setzen("/DeviceColorant", nameOhne(w["/DeviceColorant"], text, DRUCKFARBEN));
  mitNamen("/RoleMap", TAGS);
  mitNamen("/ClassMap");
  mitNamen("/Colorants", DRUCKFARBEN);
  if (w.istStrom()) setzen("/Name", nameOhne(w["/Name"], text));
  if (!w.hat("/FT") && !w["/Subtype"].istName("/Widget")) return aus;
  for (const char* wert : {"/AS", "/V", "/DV"}) setzen(wert, nameOhne(w[wert], text, ZUSTAENDE));
  if (text.stehtIn(w["/TM"].text())) setzen("/TM", PdfWert::text(text.getilgterName(w["/TM"].text())));
  if (text.stehtIn(w["/RV"].text()) && !text.stehtIn(w["/V"].text())) setzen("/RV", PdfWert());
  if (PdfWert bilder = w["/AP"]; bilder.istDict()) {
    for (const char* art : {"/N", "/R", "/D"})
      if (bilder[art].istDict()) bilder.setzen(art, schluesselOhne(bilder[art], text, ZUSTAENDE));
    setzen("/AP", std::move(bilder));
  }
  if (PdfWert merkmale = w["/MK"]; merkmale.istDict()) {
    for (const char* art : {"/RC", "/AC"})
      if (text.stehtIn(merkmale[art].text())) merkmale.setzen(art, PdfWert::text(text.getilgt(merkmale[art].text())));
    setzen("/MK", std::move(merkmale));
  }
  return aus;
}

std::optional<PdfWert> eintragOhne(const std::string& schluessel, const PdfWert& wert, const GeschwaerzterText& text) {
  if (!wert.istZeichenkette()) return wertOhne(wert, text);
  if (std::ranges::find(TECHNISCH, schluessel) != std::end(TECHNISCH)) return {};
  if (schluessel == "/NM" && text.stehtIn(wert.text()))  // answers in other files find their comment by it
    return PdfWert::text(text.getilgterName(wert.text()));
  if (schluessel != "/URI") return textOhne(wert, text);
  return text.stehtIn(adresse(wert)) ? std::optional(PdfWert::bytes("about:blank")) : std::nullopt;
}

// Others are looked for by their names. What comes with systems and office programs tells nothing, and without it the
// text would look different.
constexpr std::string_view BEKANNTE_SCHRIFTEN[] = {
    "Arial",   "Helvetica", "Times",    "Courier",  "Symbol",  "ZapfDingbats", "Calibri", "Cambria",  "Candara",
    "Century", "Consolas",  "Corbel",   "Georgia",  "Verdana", "Tahoma",       "Segoe",   "Palatino", "Bookman",
    "Lucida",  "Garamond",  "GillSans", "Franklin", "Futura",  "Frutiger",     "Univers", "Rockwell", "Baskerville"};
bool istBekannt(std::string_view name) {
  return std::ranges::any_of(BEKANNTE_SCHRIFTEN, [&](std::string_view s) { return name.find(s) != name.npos; });
}
bool istEingebettet(const PdfObjekte& roh, const PdfWert& schrift) {
  const PdfWert nachfahre = roh.dict(roh.array(schrift["/DescendantFonts"])[0]);
  const PdfWert angaben = roh.dict((nachfahre.istNull() ? schrift : nachfahre)["/FontDescriptor"]);
  return std::ranges::any_of(std::array{"/FontFile", "/FontFile2", "/FontFile3"},
                             [&](const char* datei) { return angaben.hat(datei) || schrift.hat(datei); });
}

// Also where its parts stand in the font itself. Answers whether a name told it.
bool schriftUmbenennen(const PdfObjekte& roh, PdfWert& schrift, const GeschwaerzterText& text) {
  bool da = false;
  for (const char* schluessel : {"/BaseFont", "/FontName"})
    if (const auto name = nameOhne(schrift[schluessel], text);
        name && (istEingebettet(roh, schrift) || !istBekannt(schrift[schluessel].name()))) {
      schrift.setzen(schluessel, *name);
      da = true;
    }
  if (PdfWert angaben = schrift["/FontDescriptor"]; angaben.istDict() && schriftUmbenennen(roh, angaben, text)) {
    schrift.setzen("/FontDescriptor", std::move(angaben));
    da = true;
  }
  if (PdfWert nachfahre = schrift["/DescendantFonts"][0];
      nachfahre.istDict() && schriftUmbenennen(roh, nachfahre, text)) {
    schrift.setzen("/DescendantFonts", PdfWert::liste({std::move(nachfahre)}));
    da = true;
  }
  return da;
}

std::optional<PdfWert> objektOhne(const PdfObjekte& roh, const PdfWert& w, const GeschwaerzterText& text) {
  std::optional<PdfWert> aus = wertOhne(w, text);
  if (PdfWert schrift = aus ? *aus : w; schriftUmbenennen(roh, schrift, text)) aus = std::move(schrift);
  return aus;
}

// Of a field that stands on no page: nobody sees it or is asked about it, and it keeps its value.
std::optional<PdfWert> losesFeldOhne(const PdfWert& feld, const GeschwaerzterText& text) {
  std::optional<PdfWert> aus;
  for (const auto& [schluessel, wert] : feld.eintraege())
    if (std::optional<PdfWert> neu = eintragOhne(schluessel, wert, text))
      (aus ? *aus : aus.emplace(feld)).setzen(schluessel, std::move(*neu));
  return aus;
}

// With what their objects become.
std::vector<std::pair<int, PdfWert>> betroffene(const PdfObjekte& roh, const GeschwaerzterText& text) {
  std::vector<std::pair<int, PdfWert>> aus;
  if (text.leer()) return aus;
  GeschwaerztesImInhalt inhalte(roh, text);
  const Ressourcennamen ressourcen(roh, text);
  const int angaben = roh.trailer()["/Info"].verweis();
  const std::unordered_set<int> gezeigte = felderAufSeiten(roh);
  for (const int n : roh.nummern()) {
    const PdfWert alt = roh.objekt(n);
    if (n == angaben) {
      if (const std::optional<PdfWert> weitere = wertOhne(weitereAngaben(roh), text)) {
        PdfWert neu = alt;
        for (const auto& [schluessel, wert] : weitere->eintraege()) neu.setzen(schluessel, wert);
        aus.emplace_back(n, std::move(neu));
      }
      continue;
    }
    std::optional<PdfWert> neu = objektOhne(roh, alt, text);
    if (istFeld(alt) && !gezeigte.contains(n))
      if (std::optional<PdfWert> feld = losesFeldOhne(neu ? *neu : alt, text)) neu = std::move(feld);
    if (std::optional<PdfWert> inhalt = inhalte.ohne(n, neu ? *neu : alt)) neu = std::move(inhalt);
    if (std::optional<PdfWert> namen = ressourcen.ohne(n, neu ? *neu : alt)) neu = std::move(namen);
    if (neu) aus.emplace_back(n, std::move(*neu));
  }
  return aus;
}

}  // namespace

std::optional<PdfWert> tagOhne(const PdfWert& name, const GeschwaerzterText& text) {
  return nameOhne(name, text, TAGS);
}

std::optional<PdfWert> wertOhne(const PdfWert& w, const GeschwaerzterText& text) {
  if (w.istZeichenkette()) return textOhne(w, text);
  std::optional<PdfWert> aus = namenOhne(w, text);
  const PdfWert alt = aus ? *aus : w;
  const auto kopie = [&]() -> PdfWert& { return aus ? *aus : aus.emplace(w); };
  for (size_t i = 0; w.istListe() && i < w.size(); ++i)
    if (std::optional<PdfWert> neu = wertOhne(alt[i], text)) kopie().listeAendern()[i] = std::move(*neu);
  const bool eigeneSache = istEigeneSache(w);
  for (const auto& [schluessel, wert] : alt.eintraege()) {
    if (eigeneSache ? schluessel != "/A" && schluessel != "/AA" : istAussage(w, schluessel, text)) continue;
    if (std::optional<PdfWert> neu = eintragOhne(schluessel, wert, text)) kopie().setzen(schluessel, std::move(*neu));
  }
  return aus;
}

int geschwaerztesFinden(const PdfObjekte& roh, const GeschwaerzterText& text) {
  return int(betroffene(roh, text).size());
}

void geschwaerztesTilgen(PdfRoh& roh, const GeschwaerzterText& text) {
  zielnamenErsetzen(roh);  // links find their places by them
  for (auto& [n, w] : betroffene(roh, text)) roh.setzen(n, std::move(w));
}

}  // namespace ostrel
