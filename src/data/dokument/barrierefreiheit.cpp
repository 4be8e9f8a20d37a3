/*
 * Checks the raw objects of a PDF for what screen readers need and answers with a list of
 * findings, each with a state, a hint and whether the program can mend it. The caller brings what
 * the objects are not asked for here: the title and the pages without text. Fonts are found by
 * walking through the objects that carry font keys, less those that a form merely offers. Apart
 * from that, what a user types as a language is turned into a language tag, and a tag is suggested
 * for the active language of the program.
 */
#include "data/dokument/barrierefreiheit.h"

#include <unicode/uloc.h>

#include <algorithm>
#include <array>
#include <set>

#include "data/pdf_roh/uebernahme/tag_ordnung.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr size_t MEISTE_SCHRIFTEN = 5, MEISTE_SEITEN = 10;
constexpr int TIEFSTE = 20;

// `alle` and `fremd` count font dictionaries, while `namen` holds a name once: two objects for the
// same missing font add two to `fremd` and one name.
struct Schriften {
  int alle = 0, fremd = 0;
  std::vector<std::string> namen{};  // of those that the file does not bring along
};

// Stops at references: `schriftenVon` hands in the objects one by one, so following them would
// count fonts twice or run in circles. The depth limit ends very deep direct nesting.
void schriftenIn(const PdfObjekte& datei, const PdfWert& wert, Schriften& s, int tiefe = 0) {
  if (tiefe > TIEFSTE || wert.istVerweis()) return;
  for (const PdfWert& teil : wert.liste()) schriftenIn(datei, teil, s, tiefe + 1);
  for (const auto& [schluessel, teil] : wert.eintraege()) schriftenIn(datei, teil, s, tiefe + 1);
  if (!wert.istDict() || !datei.wert(wert, "/Type").istName("/Font")) return;
  const PdfWert art = datei.wert(wert, "/Subtype");
  // The descendant of a /Type0 font is a font dictionary with a descriptor and is counted itself;
  // a /Type3 font draws its glyphs in the PDF.
  if (art.istName("/Type0") || art.istName("/Type3")) return;  // they have no file of their own
  ++s.alle;
  const PdfWert beschreibung = datei.dict(wert["/FontDescriptor"]);
  const auto da = [&](const char* k) { return datei.aufloesen(beschreibung[k]).istStrom(); };
  if (da("/FontFile") || da("/FontFile2") || da("/FontFile3")) return;
  ++s.fremd;
  const std::string name = datei.wert(wert, "/BaseFont").name();
  // The name comes with its slash, which is cut off here.
  if (name.size() > 1 && std::ranges::find(s.namen, name.substr(1)) == s.namen.end()) s.namen.push_back(name.substr(1));
}

// Collects the object numbers of the fonts that resource dictionaries name under /Font. It passes
// over /DR, so that what a form offers is not taken for use when the form itself is walked
// through.
void schriftverweise(const PdfObjekte& datei, const PdfWert& wert, std::set<int>& aus, int tiefe = 0) {
  if (tiefe > TIEFSTE || wert.istVerweis()) return;
  for (const PdfWert& teil : wert.liste()) schriftverweise(datei, teil, aus, tiefe + 1);
  for (const auto& [schluessel, teil] : wert.eintraege()) {
    if (schluessel == "/Font")
      for (const auto& [name, schrift] : datei.dict(teil).eintraege()) aus.insert(schrift.verweis());
    if (schluessel != "/DR") schriftverweise(datei, teil, aus, tiefe + 1);
  }
}

// Forms offer fonts for what will be typed: those that nothing shows yet do no harm.
std::set<int> nurAngeboteneSchriften(const PdfObjekte& datei) {
  // `dr` stays unresolved, because its object number is needed below to leave out the offer when
  // it is an object of its own.
  const PdfWert formular = datei.dict(datei.katalog()["/AcroForm"]), dr = formular["/DR"];
  std::set<int> angebot, benutzt;
  schriftverweise(datei, datei.dict(dr), angebot);
  // With /NeedAppearances the viewer draws the fields anew with the offered fonts, so none of them
  // is exempt.
  if (angebot.empty() || datei.wert(formular, "/NeedAppearances").wahr()) return {};
  for (const int n : datei.mitSchluessel("/Font"))
    if (n != dr.verweis()) schriftverweise(datei, datei.objekt(n), benutzt);
  // What is left is offered and named by no other resources. If a page also uses one of these
  // fonts, it is taken out here and so gets checked.
  for (const int n : benutzt) angebot.erase(n);
  return angebot;
}

// Looks for both keys, since a font may have one without the other; the set keeps a font that has
// both from being counted twice.
Schriften schriftenVon(const PdfObjekte& datei) {
  std::set<int> orte;
  for (const char* k : {"/BaseFont", "/FontDescriptor"})
    for (const int n : datei.mitSchluessel(k)) orte.insert(n);
  for (const int n : nurAngeboteneSchriften(datei)) orte.erase(n);
  Schriften aus;
  for (const int n : orte) schriftenIn(datei, datei.objekt(n), aus);
  return aus;
}

PruefBefund befund(const char* id, std::string titel, PruefStand stand, std::string hinweis, bool behebbar = false) {
  return {.id = id, .titel = std::move(titel), .hinweis = std::move(hinweis), .stand = stand, .behebbar = behebbar};
}

// The names are cut to five for the hint, but the numbers count all fonts. A missing font is a
// warning and not an error, and a document without fonts passes.
PruefBefund schriftBefund(const PdfObjekte& datei) {
  Schriften s = schriftenVon(datei);
  if (s.namen.size() > MEISTE_SCHRIFTEN) s.namen.resize(MEISTE_SCHRIFTEN);
  const std::string alle = std::to_string(s.alle);
  return befund(
      "schriften", tr("Schriften eingebettet"), s.fremd ? PruefStand::warnung : PruefStand::ok,
      !s.alle   ? tr("Keine Schriften im Dokument")
      : s.fremd ? tr("{0} von {1} nicht eingebettet: {2}", {std::to_string(s.fremd), alle, verbunden(s.namen, ", ")})
                : tr("Alle {0} eingebettet", {alle}));
}

// Turns indices into page numbers that count from one and stops after ten: {0, 4} gives "1" and
// "5".
std::vector<std::string> seitennummern(const std::vector<int>& seiten) {
  std::vector<std::string> nummern;
  for (const int i : seiten)
    if (nummern.size() < MEISTE_SEITEN) nummern.push_back(std::to_string(i + 1));
  return nummern;
}

// Needs both the /Marked flag and a structure tree, and after that tags on the pages. Without the
// first two there is no point in naming pages, so it answers early.
PruefBefund tagBefund(const PdfObjekte& datei, const PruefSeiten& seiten) {
  const PdfWert katalog = datei.katalog();
  const std::string titel = tr("Getaggtes PDF (Strukturbaum)");
  if (!datei.wert(datei.wert(katalog, "/MarkInfo"), "/Marked").wahr() ||
      !datei.dict(katalog["/StructTreeRoot"]).istDict())
    return befund("tags", titel, PruefStand::fehler,
                  tr("Fehlt. Tags lassen sich nicht nachträglich erzeugen: im Quellprogramm mit "
                     "Dokumentstruktur-Tags neu als PDF ausgeben (Word: Optionen beim Speichern als PDF)"));
  std::vector<int> ohne = seitenOhneTags(datei);
  // A page without text has nothing to tag here; `textBefund` reports it with another remedy.
  std::erase_if(ohne, [&](int i) { return std::ranges::find(seiten.ohneText, i) != seiten.ohneText.end(); });
  if (!ohne.empty())
    return befund("tags", titel, PruefStand::fehler,
                  tr("Ohne Tags: Seite {0}", {verbunden(seitennummern(ohne), ", ")}));
  return befund("tags", titel, PruefStand::ok,
                tr("Vorhanden. Ostrel übernimmt die Tags beim Speichern; neu hinzugefügte Kommentare, Texte und "
                   "Stempel sind nicht getaggt"));
}

// Some pages without text give a warning, all of them an error: 1 of 3 warns, 3 of 3 fails. The
// comparison takes the full list, as `nummern` ends at ten.
PruefBefund textBefund(const PruefSeiten& seiten) {
  const std::vector<std::string> nummern = seitennummern(seiten.ohneText);
  const PruefStand stand = nummern.empty()                                ? PruefStand::ok
                           : int(seiten.ohneText.size()) == seiten.anzahl ? PruefStand::fehler
                                                                          : PruefStand::warnung;
  return befund("text", tr("Text lesbar (kein reines Bild)"), stand,
                nummern.empty() ? tr("Auf allen Seiten")
                                : tr("Ohne Text: Seite {0}. Abhilfe: Texterkennung (OCR)", {verbunden(nummern, ", ")}));
}

}  // namespace

// The order of the findings is fixed, and the one about form fields comes last and only if there
// are fields. Language and title count as missing when they consist of blanks alone.
std::vector<PruefBefund> barrierefreiheitPruefen(const PdfObjekte& datei, const PruefSeiten& seiten,
                                                 const std::string& titel) {
  using enum PruefStand;
  const PdfWert katalog = datei.katalog();
  const std::string sprache = getrimmt(datei.wert(katalog, "/Lang").text()), name = getrimmt(titel);
  const bool anzeigen = datei.wert(datei.wert(katalog, "/ViewerPreferences"), "/DisplayDocTitle").wahr();
  std::vector<PruefBefund> aus{
      tagBefund(datei, seiten),
      befund("sprache", tr("Dokumentsprache"), sprache.empty() ? fehler : ok,
             sprache.empty() ? tr("Fehlt. Vorleseprogramme brauchen sie für die Aussprache") : sprache,
             sprache.empty()),
      befund("titel", tr("Dokumenttitel"), name.empty() ? fehler : ok, name.empty() ? tr("Fehlt") : name, name.empty()),
      befund("titelanzeige", tr("Titel statt Dateiname anzeigen"), anzeigen ? ok : warnung,
             anzeigen ? tr("Eingestellt") : tr("Nicht eingestellt, Programme zeigen den Dateinamen"), !anzeigen),
      schriftBefund(datei),
      textBefund(seiten)};
  // The same fields that `lesehilfeSchreiben` can name.
  int felder = 0, ohne = 0;
  for (const int n : datei.mitSchluessel("/T")) {
    const PdfWert feld = datei.objekt(n);
    // Comments keep their author under /T, so the key alone does not make a field; a field type,
    // its own or inherited, does.
    if (!feld.hat("/T") || !datei.geerbt(feld, "/FT").istName()) continue;
    ++felder;
    ohne += !feld.hat("/TU");
  }
  if (felder)
    aus.push_back(befund("felder", tr("Beschreibung der Formularfelder"), ohne ? warnung : ok,
                         ohne ? tr("{0} von {1} ohne Kurzbeschreibung",
                                   {std::to_string(ohne), tr("{0} Feldern", {std::to_string(felder)})})
                              : tr("Alle {0} Felder beschrieben", {std::to_string(felder)}),
                         ohne > 0));
  return aus;
}

// Tries the input as the name of a language first, then as a tag. "Englisch" in a German program
// matches the German name of "en"; "de_at" matches no name, fits the pattern and becomes "de-AT".
// Empty input fits neither and gives nothing.
std::optional<std::string> sprachkennung(const std::string& eingabe) {
  static const Muster kennung("^[A-Za-z]{2,3}([-_][A-Za-z0-9]{2,8})*$");
  const std::string text = getrimmt(eingabe);
  // A failure gives an empty name, which can't equal the input, as that has more than two
  // characters when it is compared.
  const auto name = [](const char* sprache, const char* in) {
    std::array<char16_t, 100> puffer{};
    UErrorCode fehler = U_ZERO_ERROR;
    const int32_t n = uloc_getDisplayLanguage(sprache, in, puffer.data(), int32_t(puffer.size()), &fehler);
    return U_SUCCESS(fehler) ? klein(zuUtf8(std::u16string_view(puffer.data(), size_t(n)))) : std::string();
  };
  const std::string gesucht = klein(text), aktiv = Sprache::aktiv();
  for (const char* const* s = uloc_getISOLanguages(); text.size() > 2 && *s; ++s)  // "ga" is Irish, not the language Ga
    for (const char* in : {aktiv.c_str(), *s, "en"})
      if (name(*s, in) == gesucht) return *s;
  if (kennung.teile(text).empty()) return {};
  std::array<char, ULOC_FULLNAME_CAPACITY> puffer{};
  UErrorCode fehler = U_ZERO_ERROR;
  // Strict: ICU reports an error for parts that make no valid tag instead of dropping them, and
  // the answer is then nothing.
  uloc_toLanguageTag(text.c_str(), puffer.data(), int32_t(puffer.size()), true, &fehler);
  return U_SUCCESS(fehler) ? std::optional<std::string>(puffer.data()) : std::nullopt;
}

// Doubling the code works where language and region share their letters: "fr" gives "fr-FR".
// English does not, so it has its own line, and languages not listed get "de-DE".
std::string spracheVorschlag() {
  const std::string s = Sprache::aktiv();
  if (s == "en") return "en-GB";
  for (const char* andere : {"es", "fr", "it", "pt", "tr"})
    if (s == andere) return s + "-" + gross(s);
  return "de-DE";
}

}  // namespace ostrel
