/*
 * Reads a form's named scripts and its order of calculation from the catalog of a PDF, and writes
 * them back. Reading walks the name tree below /Names /JavaScript and turns the references in /CO
 * into full field names. Writing first reads the present state and changes just the half that
 * differs. Field names then become object numbers by a walk through the field tree, and the
 * scripts go into one new, flat name tree that takes the place of the old one.
 */
#include "data/pdf_roh/formular/pdf_skripte.h"

#include <set>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr int TIEFE = 16;
constexpr size_t HOECHSTENS = 100'000;

// Object numbers of the form's fields by their full names. Other annotations have a /T too: it names their author.
std::unordered_map<std::string, int> feldNummern(const PdfObjekte& roh) {
  std::unordered_map<std::string, int> aus;
  std::set<int> besucht;
  std::vector<PdfWert> offen{roh.dict(roh.katalog()["/AcroForm"])["/Fields"]};
  // Lists wait on a stack instead of in nested calls, and `besucht` admits each object once, so
  // /Kids that lead back to a parent cannot keep the walk going.
  while (!offen.empty()) {
    const PdfWert liste = roh.array(offen.back());
    offen.pop_back();
    for (const PdfWert& feld : liste.liste()) {
      if (!feld.istVerweis() || !besucht.insert(feld.verweis()).second) continue;
      const PdfWert dict = roh.dict(feld);
      // If two objects have the same full name, the first one found keeps it.
      if (dict.hat("/T")) aus.try_emplace(roh.feldname(dict), feld.verweis());
      if (dict.hat("/Kids")) offen.push_back(dict["/Kids"]);
    }
  }
  return aus;
}

void rechenfolgeSchreiben(PdfRoh& roh, const std::vector<std::string>& namen) {
  const std::unordered_map<std::string, int> nummern = feldNummern(roh);
  PdfWert folge = PdfWert::liste({});
  for (const std::string& name : namen)
    if (const auto feld = nummern.find(name); feld != nummern.end()) folge.anfuegen(PdfWert::verweis(feld->second));
  PdfWert formular = roh.katalog()["/AcroForm"];
  // With nothing to write and no /CO to clear, the file stays unchanged, even when names were
  // given that no field has.
  if (folge.size() == 0 && !roh.dict(formular).hat("/CO")) return;
  dortAendern(roh, formular, [&](PdfWert& f) { f.setzen("/CO", folge.size() == 0 ? PdfWert() : folge); });
  // `formular` is a local value: a form that stands directly in the catalog gets its change
  // through this call.
  roh.katalogSetzen("/AcroForm", formular);
}

void skripteSchreiben(PdfRoh& roh, const std::map<std::string, std::string>& js) {
  // Viewers search the names by their bytes in the file.
  std::map<std::string, const std::string*> sortiert;
  // The map orders by the encoded bytes, which can differ from the order of the UTF-8 names in
  // `js`. The pointers stay valid because `js` outlives them.
  for (const auto& [name, skript] : js) sortiert[pdfTextBytes(name)] = &skript;
  PdfWert namen = PdfWert::liste({});
  for (const auto& [name, skript] : sortiert) {
    namen.anfuegen(PdfWert::bytes(name));
    namen.anfuegen(PdfWert::verweis(
        roh.neu(PdfWert::dict({{"/S", PdfWert::name("/JavaScript")}, {"/JS", PdfWert::text(*skript)}}))));
  }
  const PdfWert baum = PdfWert::verweis(roh.neu(PdfWert::dict({{"/Names", namen}})));
  PdfWert verzeichnis = roh.katalog()["/Names"];
  dortAendern(roh, verzeichnis, [&](PdfWert& v) { v.setzen("/JavaScript", baum); });
  roh.katalogSetzen("/Names", verzeichnis);
}

}  // namespace

std::optional<std::string> skriptText(const PdfObjekte& roh, const PdfWert& aktion) {
  const PdfWert js = roh.wert(aktion, "/JS");
  const std::optional<Bytes> daten = js.istZeichenkette() ? std::optional(Bytes(js.bytes()))
                                     : js.istStrom()      ? roh.stromDaten(js)
                                                          : std::nullopt;
  if (!daten) return {};
  // Plain ASCII passes here too. The bytes FE FF 01 7F are no UTF-8, so pdfBytesText decodes them,
  // to "ſ".
  const bool unbenannt = istUtf8(daten->text()) && !daten->text().starts_with("\xEF\xBB\xBF");
  return unbenannt ? std::string(daten->text()) : pdfBytesText(daten->text());
}

FormularSkripte formularSkripteAus(const PdfObjekte& roh) {
  FormularSkripte aus;
  const PdfWert katalog = roh.katalog();
  for (const PdfWert& feld : roh.array(roh.dict(katalog["/AcroForm"])["/CO"]).liste())
    if (std::string name = roh.feldname(feld); !name.empty()) aus.rechenfolge.push_back(std::move(name));

  std::set<int> besucht;
  std::vector<std::pair<PdfWert, int>> offen{{roh.dict(katalog["/Names"])["/JavaScript"], 0}};
  while (!offen.empty() && aus.js.size() < HOECHSTENS) {
    const auto [knoten, tiefe] = std::move(offen.back());
    offen.pop_back();
    // The root has depth 0, so nodes down to depth 16 are read. Objects already visited are
    // skipped, which ends cycles.
    if (tiefe > TIEFE || (knoten.istVerweis() && !besucht.insert(knoten.verweis()).second)) continue;
    const PdfWert namen = roh.array(roh.wert(knoten, "/Names"));
    // Names and values alternate; a last name without a value is left out.
    for (size_t i = 0; i + 1 < namen.size(); i += 2) {
      const PdfWert name = roh.aufloesen(namen[i]);
      if (!name.istZeichenkette()) continue;
      if (std::optional<std::string> skript = skriptText(roh, namen[i + 1])) aus.js[name.text()] = std::move(*skript);
    }
    const PdfWert kinder = roh.array(roh.wert(knoten, "/Kids"));
    // Pushed in reverse, the children come off the stack in file order. If a name occurs twice,
    // the later script therefore wins.
    for (size_t i = kinder.size(); i-- > 0;) offen.emplace_back(kinder[i], tiefe + 1);
  }
  return aus;
}

void formularSkripteSchreiben(PdfRoh& roh, const FormularSkripte& skripte) {
  const FormularSkripte alt = formularSkripteAus(roh);
  if (skripte.rechenfolge != alt.rechenfolge) rechenfolgeSchreiben(roh, skripte.rechenfolge);
  if (skripte.js == alt.js) return;
  if (!skripte.js.empty()) return skripteSchreiben(roh, skripte.js);
  // Here the file has scripts and none are wanted, so the whole tree is unhooked.
  PdfWert verzeichnis = roh.katalog()["/Names"];
  dortAendern(roh, verzeichnis, [](PdfWert& v) { v.entfernen("/JavaScript"); });
  roh.katalogSetzen("/Names", verzeichnis);
}

}  // namespace ostrel
