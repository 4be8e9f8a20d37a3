#include "data/pdf_roh/dokument/geschwaerztes_tilgen.h"

#include <glib.h>

#include <set>

namespace ostrel {
namespace {

std::set<int> betroffene(const PdfObjekte& roh) {
  std::set<int> aus;
  for (const char* schluessel : {"/Alt", "/URI", "/OCProperties", "/PageLabels"})
    for (const int n : roh.mitSchluessel(schluessel)) aus.insert(n);
  for (const int n : roh.mitSchluessel("/Contents"))
    if (roh.objekt(n)["/Subtype"].istName("/Link")) aus.insert(n);
  for (const PdfWert& ebene : roh.array(roh.wert(roh.katalog()["/OCProperties"], "/OCGs")).liste())
    if (ebene.verweis()) aus.insert(ebene.verweis());
  return aus;
}

std::string adresse(const PdfWert& uri) {
  char* klar = g_uri_unescape_string(uri.text().c_str(), nullptr);
  const std::string aus = klar && g_utf8_validate(klar, -1, nullptr) ? klar : uri.text();
  g_free(klar);
  return aus;
}

// Whether something had to go.
bool tilgen(PdfWert& w, const GeschwaerzterText& text) {
  bool anders = false;
  if (w.istListe()) {
    PdfWert neu = w;
    for (PdfWert& kind : neu.listeAendern()) anders |= tilgen(kind, text);
    if (anders) w = std::move(neu);
    return anders;
  }
  if (!w.istDict()) return false;
  const bool link = w["/Subtype"].istName("/Link"), ebene = w["/Type"].istName("/OCG");
  std::vector<PdfWert::Eintrag> neue;
  for (const auto& [schluessel, wert] : w.eintraege()) {
    PdfWert neu = wert;
    const bool beschriftet = schluessel == "/Alt" || (link && schluessel == "/Contents") ||
                             (ebene && schluessel == "/Name") || schluessel == "/P";
    if (schluessel == "/URI" && wert.istZeichenkette()) {
      if (text.stehtIn(adresse(wert))) neue.emplace_back(schluessel, PdfWert::bytes("about:blank"));
    } else if (wert.istZeichenkette()) {
      if (beschriftet && text.stehtIn(wert.text()))
        neue.emplace_back(schluessel, PdfWert::text(text.getilgt(wert.text())));
    } else if (tilgen(neu, text)) {
      neue.emplace_back(schluessel, std::move(neu));
    }
  }
  for (auto& [schluessel, wert] : neue) w.setzen(schluessel, std::move(wert));
  return !neue.empty();
}

}  // namespace

int geschwaerztesFinden(const PdfObjekte& roh, const GeschwaerzterText& text) {
  int aus = 0;
  if (text.leer()) return aus;
  for (const int n : betroffene(roh)) {
    PdfWert w = roh.objekt(n);
    aus += tilgen(w, text);
  }
  return aus;
}

void geschwaerztesTilgen(PdfRoh& roh, const GeschwaerzterText& text) {
  for (const int n : betroffene(roh)) {
    PdfWert w = roh.objekt(n);
    if (tilgen(w, text)) roh.setzen(n, std::move(w));
  }
}

}  // namespace ostrel
