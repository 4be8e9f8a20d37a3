/*
 * Keeps the tree of form fields, the signatures and the document's permissions in step with a file
 * whose widgets or contents change. Fields are pruned from the leaves up by Stutzer, which
 * felderOhneWidgets runs over the form. Signed fields are gathered by unterschriebeneFelder, on
 * which the functions for names, pictures, certification and detaching build. Pictures have to be
 * turned into stamps while the widgets still have their appearance and the signed fields their /V,
 * so before signaturenAbloesen.
 */
#include "data/pdf_roh/formular/pdf_felder.h"

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/signierter_stand.h"
#include "grund/text.h"

namespace ostrel {

namespace {

// Takes what is gone out of lists of fields. `weg` grows by the fields that have nothing left.
struct Stutzer {
  PdfRoh& roh;
  std::unordered_set<int> weg;
  // Guards against loops in /Kids: a field met again counts as filled, unless it is in `weg` by
  // then.
  std::unordered_set<int> gesehen{};
  bool gekuerzt = false;

  // Children are pruned before their parent is judged. A field without /Kids is empty only if it
  // is in `weg`, so one that never had widgets stays.
  bool leer(const PdfWert& feld, int tiefe) {
    constexpr int tiefste = 256;
    const int n = feld.verweis();
    // Those that the caller put into `weg` are taken out of the lists, but their objects are not
    // deleted here. signaturbilderBewahren relies on this, as its widgets live on as stamps.
    if (weg.contains(n)) return true;
    if (n == 0 || tiefe > tiefste || !gesehen.insert(n).second) return false;
    const PdfWert kinder = roh.array(roh.objekt(n)["/Kids"]);
    if (kinder.size() == 0) return false;
    std::vector<PdfWert> bleibt = gestutzt(kinder.liste(), tiefe + 1);
    if (bleibt.empty()) {
      weg.insert(n);
      roh.loeschen(n);
      return true;
    }
    if (bleibt.size() < kinder.size()) optionenKuerzen(n, kinder.liste(), bleibt);
    return false;
  }

  std::vector<PdfWert> gestutzt(std::vector<PdfWert> felder, int tiefe) {
    // Set at any depth, so the caller learns of a loss further down even when the topmost list
    // keeps its length.
    if (std::erase_if(felder, [&](const PdfWert& f) { return leer(f, tiefe); }) > 0) gekuerzt = true;
    return felder;
  }

  // The export values of buttons stand in the order of the buttons.
  void optionenKuerzen(int feld, const std::vector<PdfWert>& vorher, const std::vector<PdfWert>& nachher) {
    PdfWert dict = roh.objekt(feld);
    const std::vector<PdfWert> optionen = roh.array(dict["/Opt"]).liste();
    // Only in buttons does /Opt run parallel to /Kids; in lists and menus it holds the choices.
    // With differing counts the places could not be matched, so /Opt then stays as it is.
    if (optionen.size() == vorher.size() && roh.geerbt(dict, "/FT").istName("/Btn")) {
      std::vector<PdfWert> neue;
      std::vector<size_t> orte;
      for (size_t i = 0; i < vorher.size(); ++i) {
        if (std::ranges::find(nachher, vorher[i]) == nachher.end()) continue;
        neue.push_back(optionen[i]);
        orte.push_back(i);
      }
      // With /Opt [A B C] and states /0, /1, /2, losing the first button leaves `orte` as 1, 2.
      // Then /1 becomes /0 and /2 becomes /1, and a /V of /2 becomes /1 as well.
      neuZaehlen(dict, optionen, nachher, orte);
      dict.setzen("/Opt", PdfWert::liste(std::move(neue)));
    }
    dict.setzen("/Kids", PdfWert::liste(nachher));
    roh.setzen(feld, std::move(dict));
  }

  // Many programs name the states of buttons by the places of their export values, and find these by them.
  // `orte`: where those of the buttons stood.
  void neuZaehlen(PdfWert& feld, const std::vector<PdfWert>& optionen, const std::vector<PdfWert>& knoepfe,
                  const std::vector<size_t>& orte) {
    const auto zahl = [](size_t i) { return PdfWert::name('/' + std::to_string(i)); };
    std::vector<std::pair<PdfWert, PdfWert>> namen;  // old and new; buttons that go on together share theirs
    const auto neuer = [&](const PdfWert& alt) {
      return std::ranges::find(namen, alt, &std::pair<PdfWert, PdfWert>::first);
    };
    for (size_t i = 0; i < knoepfe.size(); ++i) {
      const PdfWert an = zustandAn(roh, roh.dict(knoepfe[i]));
      if (an.istNull() || neuer(an) != namen.end()) continue;
      size_t ort = 0;
      while (ort < optionen.size() && an != zahl(ort)) ++ort;
      // The number in the state's name must lead to the export value of this very button. With
      // /Opt [A A B] the second button may be called /0 too, as both values are A. One mismatch
      // ends it before anything was renamed.
      if (ort == optionen.size() || optionen[ort] != optionen[orte[i]]) return;  // names of another kind
      namen.emplace_back(an, zahl(i));
    }
    if (namen.empty()) return;
    // Renaming waits until all pairs are known, because new names can equal old ones of other
    // buttons.
    for (const PdfWert& k : knoepfe)
      if (const auto n = neuer(zustandAn(roh, roh.dict(k))); n != namen.end())
        zustandUmbenennen(roh, k.verweis(), n->first, n->second);
    for (const char* wert : {"/V", "/DV"}) {
      const PdfWert alt = roh.aufloesen(feld[wert]);
      if (!alt.istName() || alt.istName("/Off")) continue;
      const auto n = neuer(alt);
      // A value without a pair belonged to a button that is gone, so nothing is chosen any more.
      feld.setzen(wert, n != namen.end() ? n->second : PdfWert::name("/Off"));
    }
  }
};

}  // namespace

void felderOhneWidgets(PdfRoh& roh, const std::unordered_set<int>& widgets) {
  PdfWert form = roh.katalog()["/AcroForm"];
  if (widgets.empty() || roh.dict(form).istNull()) return;
  Stutzer s{roh, widgets};
  dortAendern(roh, form, [&](PdfWert& f) {
    const std::vector<PdfWert> felder = roh.array(f["/Fields"]).liste();
    std::vector<PdfWert> bleibt = s.gestutzt(felder, 0);
    if (s.gekuerzt) f.entfernen("/XFA");  // there the fields and their values stand once more
    if (bleibt.size() == felder.size()) return;
    f.setzen("/Fields", PdfWert::liste(std::move(bleibt)));
    // /CO is the order in which fields are calculated; it must not point to fields that were
    // deleted.
    std::vector<PdfWert> folge = roh.array(f["/CO"]).liste();
    std::erase_if(folge, [&](const PdfWert& feld) { return s.weg.contains(feld.verweis()); });
    f.setzen("/CO", folge.empty() ? PdfWert() : PdfWert::liste(std::move(folge)));
  });
  roh.katalogSetzen("/AcroForm", std::move(form));
}

std::unordered_set<int> felderAufSeiten(const PdfObjekte& roh) {
  std::unordered_set<int> aus;
  for (const int seite : roh.seitenNummern()) {
    // From each widget the way leads up through /Parent until a number is known already, which
    // also ends loops. An annotation without an object of its own adds only its parents.
    const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
    for (const PdfWert& a : liste.liste())
      for (int n = a.istVerweis() ? a.verweis() : a["/Parent"].verweis(); n != 0 && aus.insert(n).second;)
        n = roh.objekt(n)["/Parent"].verweis();
  }
  return aus;
}

namespace {

// Of a button that of its state.
PdfWert bildVon(const PdfObjekte& roh, const PdfWert& widget) {
  // /N is either the picture itself or a dictionary of pictures by state, from which /AS picks
  // one. The result can still be a reference: zeigtEtwas resolves it, zumStempelMachen writes it
  // as it is.
  const PdfWert bild = roh.dict(widget["/AP"])["/N"], zustaende = roh.aufloesen(bild), jetzt = roh.wert(widget, "/AS");
  return zustaende.istDict() && jetzt.istName() ? zustaende[jetzt.name()] : bild;
}

bool zeigtEtwas(const PdfObjekte& roh, const PdfWert& widget) {
  constexpr size_t hoechstens = 1 << 20;
  const PdfWert rect = roh.array(widget["/Rect"]), bild = roh.aufloesen(bildVon(roh, widget));
  if (!widget["/Subtype"].istName("/Widget") || !bild.istStrom() || rect.size() != 4) return false;
  // Absolute, because /Rect may name any two opposite corners.
  const auto seite = [&](size_t i) { return std::abs(rect[i + 2].zahl(0) - rect[i].zahl(0)); };
  return seite(0) >= 1 && seite(1) >= 1 && !getrimmt(roh.dekodiert(bild, hoechstens).bytes.text()).empty();
}

void zumStempelMachen(PdfRoh& roh, int n) {
  const PdfWert widget = roh.objekt(n);
  // The stamp takes over the object number of the widget, so the page's /Annots need no change.
  // Field keys such as /FT, /V and /Parent are not carried over.
  PdfWert stempel = PdfWert::dict({{"/Type", PdfWert::name("/Annot")}, {"/Subtype", PdfWert::name("/Stamp")}});
  for (const char* k : {"/Rect", "/F", "/P", "/OC", "/NM", "/M", "/StructParent"})
    if (widget.hat(k)) stempel.setzen(k, widget[k]);
  stempel.setzen("/AP", PdfWert::dict({{"/N", bildVon(roh, widget)}}));
  roh.setzen(n, std::move(stempel));
}

}  // namespace

// Some programs list them on their pages alone; and who wants to hide a signature takes the form away.
std::vector<UnterschriebenesFeld> unterschriebeneFelder(const PdfObjekte& roh) {
  std::vector<UnterschriebenesFeld> aus;
  std::unordered_set<int> gesehen;
  std::vector<PdfWert> offen;
  for (const int seite : roh.seitenNummern()) offen.push_back(roh.objekt(seite)["/Annots"]);
  // The list is worked off from its end: with the pages reversed and the form on top, the form's
  // fields come first, then the pages in their order.
  std::ranges::reverse(offen);
  offen.push_back(roh.dict(roh.katalog()["/AcroForm"])["/Fields"]);
  while (!offen.empty()) {
    const PdfWert felder = roh.array(offen.back());
    offen.pop_back();
    for (const PdfWert& verweis : felder.liste()) {
      if (verweis.istVerweis() && !gesehen.insert(verweis.verweis()).second) continue;
      const PdfWert feld = roh.dict(verweis);
      if (feld.hat("/Kids")) offen.push_back(feld["/Kids"]);
      // A widget found on a page may be only the place of a field, with type and value above it,
      // so its parent is looked at too.
      if (feld.hat("/Parent") && feld["/Subtype"].istName("/Widget"))
        offen.push_back(PdfWert::liste({feld["/Parent"]}));
      if (feld.hat("/V") && roh.geerbt(feld, "/FT").istName("/Sig") && roh.dict(feld["/V"]).hat("/Contents"))
        aus.push_back({verweis.verweis(), feld});
    }
  }
  return aus;
}

void signaturbilderBewahren(PdfRoh& roh) {
  std::unordered_set<int> bilder;
  for (const auto& [n, feld] : unterschriebeneFelder(roh)) {
    // The field and its widget may be one object, so the field itself is tried along with its
    // /Kids.
    std::vector<PdfWert> widgets = roh.array(feld["/Kids"]).liste();
    widgets.push_back(PdfWert::verweis(n));
    for (const PdfWert& w : widgets)
      if (w.istVerweis() && zeigtEtwas(roh, roh.dict(w))) bilder.insert(w.verweis());
  }
  // The pictures are copied first, since felderOhneWidgets may delete the fields above them.
  for (const int n : bilder) zumStempelMachen(roh, n);
  felderOhneWidgets(roh, bilder);
}

void feldloseBewahren(PdfRoh& roh) {
  for (const int seite : roh.seitenNummern())
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste()) {
      // Cut off is a widget whose /Parent points to an object that is not there, and which has no
      // /FT of its own to make it a field.
      const int oben = a.istVerweis() ? roh.dict(a)["/Parent"].verweis() : 0;
      if (oben != 0 && roh.objekt(oben).istNull() && roh.geerbt(roh.dict(a), "/FT").istNull() &&
          zeigtEtwas(roh, roh.dict(a)))
        zumStempelMachen(roh, a.verweis());
    }
}

namespace {

// Whether what has come to the pages is what a certified document allows.
bool nurErlaubtes(const PdfDatei& damals, const PdfDatei& jetzt) {
  // Without certification 3 applies, and nothing is compared. At 2 new or changed widgets pass but
  // other annotations must be equal; at 1 widgets must be equal too.
  const int erlaubt = zertifizierung(damals).value_or(3);
  const auto geschuetzte = [&](const PdfDatei& datei, int seite) {
    std::vector<PdfWert> aus;
    for (const PdfWert& a : datei.array(datei.objekt(seite)["/Annots"]).liste())
      if (erlaubt == 1 || !datei.wert(a, "/Subtype").istName("/Widget")) aus.push_back(datei.dict(a));
    return aus;
  };
  return erlaubt >= 3 || std::ranges::all_of(damals.seitenNummern(), [&](int seite) {
           return geschuetzte(damals, seite) == geschuetzte(jetzt, seite);
         });
}

}  // namespace

bool signaturGebrochen(const PdfDatei& datei, const PdfWert& signatur) {
  const PdfWert bereich = datei.array(datei.dict(signatur)["/ByteRange"]);
  if (bereich.size() != 4) return false;
  const Bytes bytes = datei.bytes().teil(datei.anfang());
  const std::string_view text = bytes.text();
  const auto stelle = [&](size_t i) {
    // Negative or missing numbers become 0 and large ones the length of the file, so the sums
    // below cannot overflow.
    return std::min(text.size(), size_t(std::max<int64_t>(datei.aufloesen(bereich[i]).ganz(0), 0)));
  };
  // /ByteRange [0 840 1200 300] gives von 840, bis 1200 and ende 1500. The gap from 840 to 1200
  // has to be the signature's hex string, from "<" to ">".
  const size_t von = stelle(0) + stelle(1), bis = stelle(2), ende = bis + stelle(3);
  if (von >= bis || bis > text.size() || text[von] != '<' || text[bis - 1] != '>') return true;
  // Without bytes after the signed part nothing was added later. Encrypted files are not compared.
  if (ende >= text.size() || datei.schutz()) return false;
  // Later changes are appended to a PDF, so its first `ende` bytes are the file as it was signed.
  const PdfDatei damals(bytes.teil(0, ende)), jetzt(bytes);
  // If the signed state cannot be read intact, there is nothing to compare with, and the signature
  // does not count as broken.
  return !damals.beschaedigt() && !(zeichnetDasselbe(damals, jetzt) && nurErlaubtes(damals, jetzt));
}

std::vector<std::string> signaturNamen(const PdfObjekte& roh) {
  std::vector<std::string> aus;
  std::unordered_set<int> werte;  // a field and its place can hold the same one
  for (const UnterschriebenesFeld& f : unterschriebeneFelder(roh)) {
    // Only values that are references can be recognised as the same one.
    if (f.feld["/V"].istVerweis() && !werte.insert(f.feld["/V"].verweis()).second) continue;
    const std::string name = roh.wert(f.feld["/V"], "/Name").text();
    aus.push_back(name.empty() ? roh.feldname(f.feld) : name);
  }
  return aus;
}

std::optional<int> zertifizierung(const PdfObjekte& roh) {
  const PdfWert signatur = roh.dict(roh.wert(roh.katalog()["/Perms"], "/DocMDP"));
  if (signatur.istNull()) return std::nullopt;
  for (const PdfWert& r : roh.array(signatur["/Reference"]).liste()) {
    if (roh.wert(r, "/TransformMethod").istName("/DocMDP"))
      return int(roh.wert(roh.wert(r, "/TransformParams"), "/P").ganz(2));
  }
  // 2 is also the default of the PDF standard when /P is missing.
  return 2;
}

void nutzungsrechteTilgen(PdfRoh& roh) {
  PdfWert rechte = roh.katalog()["/Perms"];
  const PdfWert da = roh.dict(rechte);
  // Leaves early so that a file without such rights is not written to.
  if (!da.hat("/UR3") && !da.hat("/UR")) return;
  dortAendern(roh, rechte, [](PdfWert& r) {
    for (const char* k : {"/UR3", "/UR"}) r.entfernen(k);
  });
  roh.katalogSetzen("/Perms", roh.dict(rechte).size() ? rechte : PdfWert());
}

void zertifizierungPruefen(PdfRoh& roh) {
  PdfWert rechte = roh.katalog()["/Perms"];
  const PdfWert signatur = roh.dict(rechte)["/DocMDP"];
  if (signatur.istNull()) return;
  // Compares the entries unresolved: the field's /V has to be the same reference as /DocMDP.
  const auto zertifiziert = [&](const UnterschriebenesFeld& f) { return f.feld["/V"] == signatur; };
  if (std::ranges::any_of(unterschriebeneFelder(roh), zertifiziert)) return;
  dortAendern(roh, rechte, [](PdfWert& r) { r.entfernen("/DocMDP"); });
  roh.katalogSetzen("/Perms", roh.dict(rechte).size() == 0 ? PdfWert() : std::move(rechte));
}

void signaturenAbloesen(PdfRoh& roh) {
  // The list is complete before the first /V goes. Fields without an object number cannot be
  // written to this way and are passed over.
  for (const UnterschriebenesFeld& f : unterschriebeneFelder(roh))
    if (f.nummer != 0) roh.setzen(f.nummer, "/V", {});
  roh.katalogSetzen("/Perms", {});  // leads to a signature also when its field went with a page
}

}  // namespace ostrel
