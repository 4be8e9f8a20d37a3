#include "data/pdf_roh/dokument/geschwaerztes_tilgen.h"

#include <glib.h>

#include <algorithm>
#include <optional>
#include <string_view>

namespace ostrel {
namespace {

// By these the parts of a file find each other, or programs read them: nothing that people wrote.
constexpr std::string_view TECHNISCH[] = {"/ID",   "/DA", "/DS", "/Registry", "/Ordering", "/CharSet",     "/NM",
                                          "/Dest", "/D",  "/JS", "/Lang",     "/CheckSum", "/LastModified"};

// What a comment says is cleaned by itself; its author and its subject are names.
bool istAussage(const PdfWert& w, const std::string& schluessel, const GeschwaerzterText& text) {
  if (!w.hat("/Rect") || w["/Subtype"].istName("/Link")) return false;
  return schluessel == "/Contents" || schluessel == "/RC" ||
         (schluessel == "/OstrelDaten" && text.stehtIn(w["/Contents"].text()));  // all of our own comment
}

// Fields, bookmarks, properties, attachments and scripts are cleaned each by itself, when people want it.
bool istEigeneSache(const PdfWert& w) {
  const bool feld = w.hat("/FT") || (w.hat("/T") && !w.hat("/S") && (w.hat("/Kids") || w.hat("/Parent")));
  return feld || w.hat("/EF") || w.hat("/ByteRange") || (w.hat("/Title") && w.hat("/Parent")) ||
         w["/Subtype"].istName("/Widget");
}

std::string adresse(const PdfWert& uri) {
  char* klar = g_uri_unescape_string(uri.text().c_str(), nullptr);
  const std::string aus = klar && g_utf8_validate(klar, -1, nullptr) ? klar : uri.text();
  g_free(klar);
  return aus;
}

std::optional<PdfWert> ohne(const PdfWert& w, const GeschwaerzterText& text);  // nothing: it stays as it is

// The order of the layers has the names of their groups among them.
std::optional<PdfWert> gruppenOhne(const PdfWert& w, const GeschwaerzterText& text) {
  if (w.istZeichenkette())
    return text.stehtIn(w.text()) ? std::optional(PdfWert::text(text.getilgt(w.text()))) : std::nullopt;
  std::optional<PdfWert> aus;
  for (size_t i = 0; w.istListe() && i < w.size(); ++i)
    if (std::optional<PdfWert> neu = gruppenOhne(w[i], text))
      (aus ? *aus : aus.emplace(w)).listeAendern()[i] = std::move(*neu);
  return aus;
}

std::optional<PdfWert> eintragOhne(const std::string& schluessel, const PdfWert& wert, const GeschwaerzterText& text) {
  if (schluessel == "/Order") return gruppenOhne(wert, text);
  if (!wert.istZeichenkette()) return ohne(wert, text);
  if (schluessel == "/URI")
    return text.stehtIn(adresse(wert)) ? std::optional(PdfWert::bytes("about:blank")) : std::nullopt;
  if (std::ranges::find(TECHNISCH, schluessel) != std::end(TECHNISCH) || !text.stehtIn(wert.text())) return {};
  return PdfWert::text(text.getilgt(wert.text()));
}

std::optional<PdfWert> ohne(const PdfWert& w, const GeschwaerzterText& text) {
  std::optional<PdfWert> aus;
  const auto kopie = [&]() -> PdfWert& { return aus ? *aus : aus.emplace(w); };
  if (w.istListe()) {
    for (size_t i = 0; i < w.size(); ++i)
      if (std::optional<PdfWert> neu = ohne(w[i], text)) kopie().listeAendern()[i] = std::move(*neu);
  } else if (w.istDict() && !istEigeneSache(w)) {
    for (const auto& [schluessel, wert] : w.eintraege()) {
      if (istAussage(w, schluessel, text)) continue;
      if (std::optional<PdfWert> neu = eintragOhne(schluessel, wert, text)) kopie().setzen(schluessel, std::move(*neu));
    }
  }
  return aus;
}

// With what their objects become.
std::vector<std::pair<int, PdfWert>> betroffene(const PdfObjekte& roh, const GeschwaerzterText& text) {
  std::vector<std::pair<int, PdfWert>> aus;
  if (text.leer()) return aus;
  const int angaben = roh.trailer()["/Info"].verweis();
  for (const int n : roh.nummern())
    if (n != angaben)
      if (std::optional<PdfWert> neu = ohne(roh.objekt(n), text)) aus.emplace_back(n, std::move(*neu));
  return aus;
}

}  // namespace

int geschwaerztesFinden(const PdfObjekte& roh, const GeschwaerzterText& text) {
  return int(betroffene(roh, text).size());
}

void geschwaerztesTilgen(PdfRoh& roh, const GeschwaerzterText& text) {
  for (auto& [n, w] : betroffene(roh, text)) roh.setzen(n, std::move(w));
}

}  // namespace ostrel
