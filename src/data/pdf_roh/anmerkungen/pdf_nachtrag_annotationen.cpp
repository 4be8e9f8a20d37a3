/*
 * Turns the application's private /Ostrel entries, which hold their values as text, into the
 * standard entries that other PDF programs read. Each step finds the annotations with its key,
 * changes a copy and writes it back under the same number. Because they are found by object
 * number, annotations written directly into a page's list must first become objects through
 * annotationenIndirekt. Most steps take their private entry out as they read it; those for
 * corrections and link targets leave it in.
 */
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <string>

#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/datei/pdf_aendern.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

// The annotations with this key of their own.
std::vector<int> mitEigenem(const PdfRoh& roh, std::string_view schluessel) {
  if (roh.nurNeues) return roh.neueMit(schluessel);
  std::vector<int> nummern = roh.mitSchluessel(schluessel);
  // An object can be named because the key stands somewhere inside it; only those that have it at
  // their top level count.
  std::erase_if(nummern, [&](int n) { return !roh.objekt(n).hat(schluessel); });
  return nummern;
}

// Takes a private entry out of an annotation.
std::string herausnehmen(PdfWert& annotation, std::string_view schluessel) {
  // Only the caller's copy loses the entry, so the annotation has to be written back even when the
  // value turns out useless.
  std::string text = annotation[schluessel].text();
  annotation.entfernen(schluessel);
  return text;
}

// "W=2;D=3 1.5": values by their keys.
using Angaben = std::map<std::string, std::string>;
// Parts without "=" or with nothing before it are skipped, only the first "=" divides, and a
// repeated key keeps its last value. The example above gives W as "2" and D as "3 1.5".
Angaben angabenLesen(std::string_view text) {
  Angaben angaben;
  for (const std::string& teil : geteilt(text, ";")) {
    const size_t gleich = teil.find('=');
    if (gleich != std::string::npos && gleich > 0) angaben[teil.substr(0, gleich)] = teil.substr(gleich + 1);
  }
  return angaben;
}

// Numbers between blanks; empty when one of them is none.
std::vector<PdfWert> zahlenLesen(std::string_view text) {
  std::vector<PdfWert> zahlen;
  for (const std::string& teil : geteilt(text, " ")) {
    const std::optional<double> zahl = zahlLesen(teil);
    // One bad part voids the whole list; dropping just that part would shift x and y against each
    // other.
    if (!zahl) return {};
    zahlen.push_back(*zahl);
  }
  return zahlen;
}

// These texts become PDF names, where blanks and delimiters would need escaping. The limit of 128
// keeps the locale out of it.
bool istWort(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](unsigned char c) { return c < 128 && std::isalpha(c); });
}

// Digits may follow, but not lead: "Star5" passes, "5Star" and the empty text do not.
bool istSymbolname(std::string_view text) {
  return istWort(text.substr(0, 1)) &&
         std::ranges::all_of(text, [](unsigned char c) { return c < 128 && std::isalnum(c); });
}

}  // namespace

void annotationenIndirekt(PdfRoh& roh, int seite) {
  PdfWert dict = roh.objekt(seite);
  const auto direkt = [](const PdfWert& a) { return a.istDict(); };
  // A page whose list holds references alone is not written at all.
  if (std::ranges::none_of(roh.array(dict["/Annots"]).liste(), direkt)) return;
  eintragAendern(roh, dict, "/Annots", [&](PdfWert& liste) {
    for (PdfWert& a : liste.listeAendern()) {
      if (direkt(a)) a = PdfWert::verweis(roh.neu(a));
    }
  });
  roh.setzen(seite, std::move(dict));
}

void annotationenIndirekt(PdfRoh& roh) {
  for (const int seite : roh.seitenNummern()) annotationenIndirekt(roh, seite);
  for (const int n : mitEigenem(roh, "/Popup")) {
    const int fenster = roh.objekt(n)["/Popup"].verweis();
    // An annotation that was direct until now had no number its window could name, so the way back
    // from window to annotation is set only after all pages are done.
    if (roh.objekt(fenster)["/Subtype"].istName("/Popup")) roh.setzen(fenster, "/Parent", PdfWert::verweis(n));
  }
}

// /OstrelUeber says how many of the application's own annotations lie beneath this one; unreadable
// text counts as 0. With own annotations A and B and the list [A B F G], F at 1 and G at 0, the
// result is [G A F B].
void fremdesEinreihen(PdfRoh& roh) {
  std::map<int, int> ueber;
  for (const int n : mitEigenem(roh, "/OstrelUeber")) {
    PdfWert a = roh.objekt(n);
    ueber[n] = int(ganzLesen(herausnehmen(a, "/OstrelUeber")).value_or(0));
    roh.setzen(n, std::move(a));
  }
  if (ueber.empty()) return;
  for (const int seite : roh.seitenNummern()) {
    std::vector<int> unten, aus;
    // Equal counts keep the order they had in the list.
    std::multimap<int, int> oben;
    const PdfWert alle = roh.array(roh.objekt(seite)["/Annots"]);
    for (const PdfWert& a : alle.liste()) {
      const auto hier = ueber.find(a.verweis());
      hier == ueber.end() ? unten.push_back(a.verweis()) : void(oben.emplace(hier->second, hier->first));
    }
    if (oben.empty()) continue;
    int eigene = 0;
    auto naechstes = oben.begin();
    for (const int n : unten) {
      // Before the k-th own annotation come all those with a count below k. Counts beyond the last
      // own one are left for the end.
      if (roh.objekt(n).hat("/OstrelDaten"))
        for (++eigene; naechstes != oben.end() && naechstes->first < eigene; ++naechstes)
          aus.push_back(naechstes->second);
      aus.push_back(n);
    }
    for (; naechstes != oben.end(); ++naechstes) aus.push_back(naechstes->second);
    // `aus` names everything on the page, so the whole list is rearranged. That needs a number for
    // each annotation.
    annotationenOrdnen(roh, seite, aus);
  }
}

void namenSchreiben(PdfRoh& roh) {
  for (const int n : mitEigenem(roh, "/OstrelName")) {
    PdfWert a = roh.objekt(n);
    const std::string name = herausnehmen(a, "/OstrelName");
    // A name that does not pass is dropped and /Name stays as it was.
    if (istSymbolname(name)) a.setzen("/Name", PdfWert::name('/' + name));
    roh.setzen(n, std::move(a));
  }
}

// Runs twice over the annotations: the first pass makes notes into carets and remembers them by
// their group, the second ties each struck text to the caret of its group. So the order of the two
// in the file does not matter.
void korrekturenSchreiben(PdfRoh& roh) {
  std::map<std::string, int> gruppen;
  for (const int n : mitEigenem(roh, "/OstrelCaret")) {
    PdfWert a = roh.objekt(n);
    // The private key stays in the file, so a later run meets finished carets again; this check
    // passes over them.
    if (!a["/Subtype"].istName("/Text")) continue;
    const bool ersetzt = a["/OstrelCaret"].text() == "ersetzen";
    a.setzen("/Subtype", PdfWert::name("/Caret"));
    a.entfernen("/Name");
    a.setzen("/Sy", PdfWert::name("/None"));
    a.setzen("/RD", PdfWert::liste({0, 0, 0, 0}));
    if (ersetzt) a.setzen("/IT", PdfWert::name("/Replace"));
    a.setzen("/Subj", PdfWert::text(ersetzt ? "Replacement Text" : "Inserted Text"));
    if (a.hat("/OstrelTeil")) gruppen[a["/OstrelTeil"].text()] = n;
    roh.setzen(n, std::move(a));
  }
  for (const int n : mitEigenem(roh, "/OstrelErsetzen")) {
    PdfWert a = roh.objekt(n);
    const auto caret = gruppen.find(a["/OstrelErsetzen"].text());
    // Without its caret the struck text keeps its /Contents, which would otherwise be lost.
    if (caret == gruppen.end()) continue;
    a.entfernen("/Contents");  // the new text stands in the caret
    a.setzen("/IRT", PdfWert::verweis(caret->second));
    // As a group the two count as one correction; mitAntworten relies on this to tell them from
    // answers.
    a.setzen("/RT", PdfWert::name("/Group"));
    a.setzen("/IT", PdfWert::name("/StrikeOutTextEdit"));
    a.setzen("/Subj", PdfWert::text("Cross-Out"));
    roh.setzen(n, std::move(a));
  }
}

void linkZieleSchreiben(PdfRoh& roh) {
  const std::vector<int> links = mitEigenem(roh, "/OstrelLinkSeite");
  if (links.empty()) return;
  const std::vector<int> seiten = roh.seitenNummern();
  for (const int n : links) {
    const PdfWert a = roh.objekt(n);
    const auto seite = ganzLesen(a["/OstrelLinkSeite"].text());
    // Pages count from 1 in the text, so "3" means seiten[2]. A number outside the document writes
    // nothing, and a target that is already there wins.
    if (!seite || *seite < 1 || *seite > static_cast<long long>(seiten.size()) || a.hat("/Dest")) continue;
    const int ziel = seiten[size_t(*seite - 1)];
    roh.setzen(n, "/Dest", PdfWert::liste({PdfWert::verweis(ziel), PdfWert::name("/Fit")}));
  }
}

void antwortenVerknuepfen(PdfRoh& roh) {
  // The marks do not stay: the next save counts anew, and an old one would catch the answers to another annotation.
  std::map<std::string, int> ziele;
  // All marks are collected before any answer is resolved, as an answer may come before what it
  // answers.
  for (const int n : mitEigenem(roh, "/OstrelID")) {
    PdfWert a = roh.objekt(n);
    ziele[herausnehmen(a, "/OstrelID")] = n;
    roh.setzen(n, std::move(a));
  }
  for (const int n : mitEigenem(roh, "/OstrelIRT")) {
    PdfWert a = roh.objekt(n);
    const auto ziel = ziele.find(herausnehmen(a, "/OstrelIRT"));
    // An annotation never answers itself. When the target is not found, an /IRT already present
    // stays.
    if (ziel != ziele.end() && ziel->second != n) a.setzen("/IRT", PdfWert::verweis(ziel->second));
    roh.setzen(n, std::move(a));
  }
}

void linienSchreiben(PdfRoh& roh) {
  for (const int n : mitEigenem(roh, "/OstrelLinie")) {
    PdfWert a = roh.objekt(n);
    Angaben angaben = angabenLesen(herausnehmen(a, "/OstrelLinie"));
    // A polygon needs three corners, so six numbers, in pairs. It has no line ends, hence the
    // early way out.
    if (const std::vector<PdfWert> ecken = zahlenLesen(angaben["P"]); ecken.size() >= 6 && ecken.size() % 2 == 0) {
      a.setzen("/Subtype", PdfWert::name("/Polygon"));
      a.setzen("/Vertices", PdfWert::liste(ecken));
      roh.setzen(n, std::move(a));
      continue;
    }
    // `contains` has to be asked here, since angaben[...] would create the key it looks for.
    const bool zug = angaben.contains("V");
    const std::vector<PdfWert> punkte = zahlenLesen(angaben[zug ? "V" : "L"]);
    const std::string anfang = angaben.contains("A") ? angaben["A"] : "None";
    const std::string ende = angaben.contains("E") ? angaben["E"] : "None";
    const bool genug = zug ? punkte.size() >= 4 && punkte.size() % 2 == 0 : punkte.size() == 4;
    // Everything is checked before the first change, so a faulty entry leaves the drawn shape
    // whole. "L=10 20 90 20;E=OpenArrow" becomes a /Line with /LE [/None /OpenArrow].
    if (genug && istWort(anfang) && istWort(ende)) {
      a.setzen("/Subtype", PdfWert::name(zug ? "/PolyLine" : "/Line"));
      a.entfernen("/InkList");
      a.setzen(zug ? "/Vertices" : "/L", PdfWert::liste(punkte));
      a.setzen("/LE", PdfWert::liste({PdfWert::name('/' + anfang), PdfWert::name('/' + ende)}));
      const std::vector<PdfWert> farbe = zahlenLesen(angaben["IC"]);
      if (farbe.size() == 3) a.setzen("/IC", PdfWert::liste(farbe));
    }
    roh.setzen(n, std::move(a));
  }
}

void stilSchreiben(PdfRoh& roh) {
  for (const int n : mitEigenem(roh, "/OstrelStil")) {
    PdfWert a = roh.objekt(n);
    Angaben angaben = angabenLesen(herausnehmen(a, "/OstrelStil"));
    const double breite = zahlLesen(angaben["W"]).value_or(1);
    std::vector<PdfWert> striche;
    double laenge = 0;
    for (const std::string& teil : geteilt(angaben["D"], " ")) {
      const double strich = zahlLesen(teil).value_or(-1);
      if (strich < 0) continue;
      striche.push_back(strich);
      laenge += strich;
    }
    // A dash needs at least two usable lengths that are not all zero: "3 1.5" is dashed, while "3"
    // and "0 0" give a solid line. Negative or unreadable lengths were skipped above.
    const bool gestrichelt = striche.size() > 1 && laenge > 0;
    PdfWert rand = PdfWert::dict({{"/W", breite < 0 ? 1 : breite}, {"/S", PdfWert::name(gestrichelt ? "/D" : "/S")}});
    if (gestrichelt) rand.setzen("/D", PdfWert::liste(std::move(striche)));
    a.setzen("/BS", std::move(rand));
    if (angaben["C"] == "1" || angaben["C"] == "2") {
      a.setzen("/BE", PdfWert::dict({{"/S", PdfWert::name("/C")}, {"/I", angaben["C"] == "1" ? 1 : 2}}));
    }
    roh.setzen(n, std::move(a));
  }
}

namespace {

// The appearance draws with the graphics state /GS: it has to multiply too.
void erscheinungMultiplizieren(PdfRoh& roh, int strom) {
  const PdfWert multiply = PdfWert::name("/Multiply");
  PdfWert form = roh.objekt(strom);
  if (!form.istStrom()) return;
  // With no resources the name /GS would lead nowhere, so the state is built here.
  if (!form.hat("/Resources")) {
    const PdfWert gs = PdfWert::dict({{"/Type", PdfWert::name("/ExtGState")}, {"/BM", multiply}});
    form.setzen("/Resources", PdfWert::dict({{"/ExtGState", PdfWert::dict({{"/GS", gs}})}}));
    return roh.setzen(strom, std::move(form));
  }
  // Goes only into dictionaries that exist and creates none.
  const auto dictDarin = [&](PdfWert& dict, std::string_view schluessel, auto&& aendern) {
    if (!roh.dict(dict[schluessel]).istNull()) eintragAendern(roh, dict, schluessel, aendern);
  };
  dictDarin(form, "/Resources", [&](PdfWert& ressourcen) {
    dictDarin(ressourcen, "/ExtGState", [&](PdfWert& zustaende) {
      // A copy of the entries, because the loop writes to `zustaende` while it walks them.
      const std::vector<PdfWert::Eintrag> alle = zustaende.eintraege();
      for (const auto& [name, zustand] : alle) {
        // States that set no blend mode are left alone.
        if (!roh.dict(zustand).hat("/BM")) continue;
        eintragAendern(roh, zustaende, name, [&](PdfWert& z) { z.setzen("/BM", multiply); });
      }
    });
  });
  roh.setzen(strom, std::move(form));
}

}  // namespace

// Only the text "Normal" gives /Normal; anything else multiplies. The mode goes on the annotation
// and, for multiply, into its appearance too.
void mischmodusSchreiben(PdfRoh& roh) {
  for (const int n : mitEigenem(roh, "/OstrelMischen")) {
    PdfWert a = roh.objekt(n);
    const bool normal = herausnehmen(a, "/OstrelMischen") == "Normal";
    a.setzen("/BM", PdfWert::name(normal ? "/Normal" : "/Multiply"));
    // Read before `a` is moved away. It is 0 when /N is no reference, and then there is no stream
    // to change.
    const int bild = roh.dict(a["/AP"])["/N"].verweis();
    roh.setzen(n, std::move(a));
    if (!normal && bild != 0) erscheinungMultiplizieren(roh, bild);
  }
}

}  // namespace ostrel
