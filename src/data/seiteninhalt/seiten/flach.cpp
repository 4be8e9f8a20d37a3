#include "data/seiteninhalt/seiten/flach.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdf_roh/seiten/gemalte_tags.h"
#include "data/pdf_roh/uebernahme/tags_stutzen.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/fremdbild.h"
#include "data/pdfium/gezeigtes.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/schriften/schriften_einbetten.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "engine/arbeiter.h"
#include "engine/dokument.h"
#include "engine/linienbilder.h"
#include "grund/fehler.h"
#include "grund/muster.h"
#include "grund/nebeneinander.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Hands over those of the pages (all, if none are named) that would harm PDFium when it loads them.
Aufgabe<> seitenPruefen(Bytes pdf, std::optional<std::set<int>> nur, std::function<void(int)> schaedlich) {
  constexpr int gleichzeitig = 8;  // several processes look at them
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(std::move(pdf));
  const std::vector<PdfPagePtr> seiten = dokument->pages();
  co_await nebeneinander(int(seiten.size()), gleichzeitig, [&](int i) -> Aufgabe<> {
    if (nur && !nur->contains(i)) co_return;
    if (!co_await seiten[size_t(i)]->harmlos()) schaedlich(i);
  });
  co_await dokument->dispose();
}

// Where a compressed content is empty, PDFium would take its compressed bytes for operators.
void leereInhalteEntfernen(PdfRoh& roh) {
  for (const PdfSeite& s : roh.seiten()) {
    const PdfWert inhalt = s.dict["/Contents"];
    if (s.nummer == 0 || !roh.aufloesen(inhalt).istStrom()) continue;
    const auto daten = roh.stromDaten(roh.aufloesen(inhalt), 1);
    if (daten && daten->empty()) roh.setzen(s.nummer, "/Contents", {});
  }
}

// The page lies beside the picture: its content, which can take minutes, is not drawn.
void bilderMalen(FPDF_PAGE seite) {
  constexpr int daneben = 100;
  const BildGriff bild(FPDFBitmap_Create(1, 1, 0));
  if (bild) FPDF_RenderPageBitmap(bild.get(), seite, daneben, daneben, 1, 1, 0, FPDF_ANNOT);
}

// Pictures of fields may rely on the fonts of the form, which does not outlast them.
void formularschriftenNennen(PdfRoh& roh) {
  const PdfWert formular = roh.dict(roh.katalog()["/AcroForm"]);
  if (formular.istNull()) return;
  PdfWert schriften = roh.dict(roh.dict(formular["/DR"])["/Font"]);
  if (!schriften.hat("/ZaDb"))
    schriften.setzen("/ZaDb", PdfWert::aus("<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"));
  const auto nennen = [&](const PdfWert& bild) {
    const std::optional<Bytes> inhalt = bild.istVerweis() ? roh.stromDaten(bild) : std::nullopt;
    if (!inhalt) return;
    PdfWert ressourcen = roh.dict(roh.dict(bild)["/Resources"]), da = roh.dict(ressourcen["/Font"]);
    const size_t vorher = da.size();
    for (const auto& [name, schrift] : schriften.eintraege())
      if (!da.hat(name) && inhalt->text().find(pdfNameText(name) + " ") != std::string_view::npos)
        da.setzen(name, schrift);
    if (da.size() == vorher) return;
    ressourcen.setzen("/Font", std::move(da));
    roh.setzen(bild.verweis(), "/Resources", std::move(ressourcen));
  };
  for (const int seite : roh.seitenNummern())
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste()) {
      if (!roh.wert(a, "/Subtype").istName("/Widget")) continue;
      const PdfWert bild = roh.dict(roh.dict(a)["/AP"])["/N"];
      const PdfWert zustaende = roh.aufloesen(bild);
      if (zustaende.istStrom()) nennen(bild);
      if (!zustaende.istDict()) continue;
      for (const auto& [zustand, einzelnes] : zustaende.eintraege()) nennen(einzelnes);
    }
}

// Where a page keeps the annotations that PDFium is not to paint: they, and all that leads to them, stay as they are.
constexpr const char* BEISEITE = "/OstrelBeiseite";

constexpr int VERBORGEN = 2, DRUCKBAR = 4, NICHT_ZU_SEHEN = 32, GESPERRT = 128;  // among an annotation's flags

FlachUmgang umgangMit(const PdfObjekte& roh, const PdfWert& a, const FlachOptionen& o) {
  const PdfWert art = roh.wert(a, "/Subtype");
  if (art.istName("/Link")) return FlachUmgang::belassen;  // it has nothing to draw
  if (art.istName("/Widget")) return o.formularfelder;
  if (art.istName("/Redact")) return FlachUmgang::entfernen;  // a bar over text that is still there would deceive
  return roh.wert(a, "/F").ganz(0) & DRUCKBAR ? FlachUmgang::abflachen : o.nichtDruckbare;
}

// The places of those that stay. What belongs to another one, as its window does, goes with it.
std::set<int> bleibende(const PdfObjekte& roh, const std::vector<PdfWert>& liste, const FlachOptionen& o) {
  std::set<int> aus, nummern;
  for (int i = 0; i < int(liste.size()); ++i) {
    const PdfWert& a = liste[size_t(i)];
    if (roh.wert(a, "/Subtype").istName("/Popup") || umgangMit(roh, a, o) != FlachUmgang::belassen) continue;
    aus.insert(i);
    nummern.insert(a.verweis());
  }
  for (int i = 0; i < int(liste.size()); ++i) {
    const PdfWert a = roh.dict(liste[size_t(i)]);
    const char* zu = roh.wert(a, "/Subtype").istName("/Popup") ? "/Parent" : "/IRT";
    if (nummern.contains(a[zu].verweis())) aus.insert(i);
  }
  return aus;
}

bool deckt(const PdfObjekte& roh, const PdfWert& feld) {
  const PdfWert dict = roh.dict(feld), wert = roh.geerbt(dict, "/V");
  return !(roh.wert(dict, "/F").ganz(0) & VERBORGEN) &&
         (roh.array(roh.dict(dict["/MK"])["/BG"]).size() > 0 || (!wert.istNull() && pdfWertText(wert) != "()"));
}

// Comments that lie on fields that stay: as a part of the page they would be hidden below them.
std::set<int> aufFeldern(const PdfObjekte& roh, const std::vector<PdfWert>& liste, const FlachOptionen& o) {
  std::set<int> aus;
  std::vector<PdfRechteck> felder;
  for (int i = 0; i < int(liste.size()) && o.formularfelder == FlachUmgang::belassen; ++i) {
    const PdfWert a = roh.dict(liste[size_t(i)]);
    const PdfRechteck hier = rechteckLesen(roh, a, {});
    if (roh.wert(a, "/Subtype").istName("/Widget")) {
      if (deckt(roh, a)) felder.push_back(hier.erweitert(-1));  // beside it is not on it
    } else if (umgangMit(roh, a, o) == FlachUmgang::abflachen &&
               std::ranges::any_of(felder, [&](const PdfRechteck& f) { return f.schneidet(hier); })) {
      aus.insert(i);
    }
  }
  return aus;
}

// Notes stand upright on turned pages, from their upper left corner on. Painted into the page, they would turn along.
void aufrichten(PdfRoh& roh, int annotation, int viertel) {
  constexpr int NICHT_DREHEN = 16;
  PdfWert a = roh.objekt(annotation), bild = roh.aufloesen(roh.dict(a["/AP"])["/N"]);
  if (viertel == 0 || !(roh.wert(a, "/F").ganz(0) & NICHT_DREHEN) || !bild.istStrom() || bild.hat("/Matrix")) return;
  constexpr int COSINUS[] = {1, 0, -1, 0};
  const int c = COSINUS[viertel], s = COSINUS[(viertel + 3) % 4];
  bild.setzen("/Matrix", PdfWert::liste({c, s, -s, c, 0, 0}));
  const PdfRechteck r = rechteckLesen(roh, a, {});
  const PdfRechteck neu = sichtRechteck({r.links, r.oben}, viertel, r.breite(), r.hoehe());
  a.setzen("/Rect", PdfWert::liste({neu.links, neu.unten, neu.rechts, neu.oben}));
  a.setzen("/AP", PdfWert::dict({{"/N", PdfWert::verweis(roh.neu(std::move(bild)))}}));
  roh.setzen(annotation, std::move(a));
}

// PDFium paints only what would be printed, and only what has a picture.
void zumMalenBereiten(PdfRoh& roh, const PdfWert& a, const FlachOptionen& o, int viertel) {
  fremdbildSchreiben(roh, a.verweis());
  aufrichten(roh, a.verweis(), viertel);
  const PdfWert dict = roh.dict(a);
  const int64_t flags = roh.wert(dict, "/F").ganz(0);
  const bool knopf =
      roh.geerbt(dict, "/FT").istName("/Btn") && (roh.geerbt(dict, "/Ff").ganz(0) & feldbits::druckknopf);
  const FlachUmgang umgang = umgangMit(roh, a, o);
  if (umgang == FlachUmgang::entfernen && (flags & DRUCKBAR)) roh.setzen(a.verweis(), "/F", flags & ~DRUCKBAR);
  if (!knopf && !(flags & NICHT_ZU_SEHEN) && umgang == FlachUmgang::abflachen)
    roh.setzen(a.verweis(), "/F", flags | DRUCKBAR);
}

// On paper it would be missing; the window shows it.
bool nurAmBildschirm(const PdfObjekte& roh, const PdfWert& a) {
  const PdfWert art = roh.wert(a, "/Subtype");
  return !(roh.wert(a, "/F").ganz(0) & (DRUCKBAR | VERBORGEN | NICHT_ZU_SEHEN)) && !art.istName("/Widget") &&
         !art.istName("/Popup") && !art.istName("/Link") && !art.istName("/Redact");
}

struct Flachvorlage {
  Bytes pdf{};
  std::set<int> ohneUngedrucktes{};                 // pages that lose comments because these are not printed
  bool loses = false;                               // comments that lie on fields stay in front of them
  std::map<int, std::unordered_set<int>> gemalt{};  // what PDFium paints, by page
};

Flachvorlage vorbereitet(const Bytes& pdf, const FlachOptionen& o, const std::set<int>& belassen) {
  PdfRoh roh(pdf);
  Flachvorlage aus;
  signaturenAbloesen(roh);
  annotationenIndirekt(roh);
  const std::vector<int> seiten = roh.seitenNummern();
  std::set<int> andere = belassen;
  for (int i = 0; i < int(seiten.size()); ++i) {
    if (o.seiten && !o.seiten->contains(i)) andere.insert(i);
    if (andere.contains(i)) continue;
    const std::vector<PdfWert> liste = roh.array(roh.objekt(seiten[size_t(i)])["/Annots"]).liste();
    std::set<int> bleiben = bleibende(roh, liste, o);
    for (const int k : aufFeldern(roh, liste, o)) {
      bleiben.insert(k);
      aus.loses = true;
      roh.setzen(liste[size_t(k)].verweis(), "/F", roh.wert(liste[size_t(k)], "/F").ganz(0) | GESPERRT);
    }
    std::vector<PdfWert> beiseite, flach;
    for (int k = 0; k < int(liste.size()); ++k) (bleiben.contains(k) ? beiseite : flach).push_back(liste[size_t(k)]);
    const int drehung = int(roh.geerbt(roh.objekt(seiten[size_t(i)]), "/Rotate").ganz(0) / 90 % 4);
    for (const PdfWert& a : flach) {
      aus.gemalt[i].insert(a.verweis());
      if (o.nichtDruckbare == FlachUmgang::entfernen && nurAmBildschirm(roh, a)) aus.ohneUngedrucktes.insert(i);
      zumMalenBereiten(roh, a, o, (drehung + 4) % 4);
    }
    if (beiseite.empty()) continue;
    roh.setzen(seiten[size_t(i)], BEISEITE, PdfWert::liste(std::move(beiseite)));
    roh.setzen(seiten[size_t(i)], "/Annots", PdfWert::liste(std::move(flach)));
  }
  formularschriftenNennen(roh);
  geerbtesNennen(roh);
  leereInhalteEntfernen(roh);
  aus.pdf = roh.geaendert() ? roh.nachtragen() : pdf;
  return aus;
}

// Whoever gets the copy could switch them on again.
Bytes nurSichtbareEbenen(const Bytes& pdf) try {
  return ohneVersteckteEbenen(pdf);
} catch (const FormatFehler&) {  // a page that only PDFium can read: they stay, switched off
  return pdf;
}

// Before anything is painted: what is hidden goes, and fields show what they hold.
Aufgabe<Bytes> zuAbflachendes(Bytes pdf, const FlachOptionen& o) {
  if (!o.seiten) pdf = co_await imHintergrund([&] { return nurSichtbareEbenen(pdf); });
  const auto roh = co_await imHintergrund([&] { return std::make_shared<PdfRoh>(pdf); });
  const bool verborgenes = co_await imHintergrund([&] { return verborgeneEntfernen(*roh); });
  if (o.formularfelder == FlachUmgang::abflachen) co_await feldbilderErgaenzen(roh, {.auchSignierte = true});
  co_return co_await imHintergrund([&] { return verborgenes ? roh->schreiben() : roh->nachtragen(); });
}

// PDFium makes the appearances that are missing when it draws, and takes only what has one into the page.
bool abflachen(FPDF_DOCUMENT dokument, int index) {
  const SeitenGriff seite = seiteLaden(dokument, index);
  linienbilderErgaenzen(seite.get());
  bilderMalen(seite.get());
  return FPDFPage_Flatten(seite.get(), FLAT_PRINT) != FLATTEN_FAIL;
}

void schriftPruefen(FPDF_PAGEOBJECT objekt, std::set<std::string>& nichtEingebettet, int tiefe = 0) {
  constexpr int TIEFE = 40;
  const int typ = FPDFPageObj_GetType(objekt);
  if (typ == FPDF_PAGEOBJ_FORM && tiefe < TIEFE)
    for (int i = 0, n = FPDFFormObj_CountObjects(objekt); i < n; ++i)
      schriftPruefen(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), nichtEingebettet, tiefe + 1);
  if (typ != FPDF_PAGEOBJ_TEXT || FPDFTextObj_GetTextRenderMode(objekt) == FPDF_TEXTRENDERMODE_INVISIBLE) return;
  const FPDF_FONT schrift = FPDFTextObj_GetFont(objekt);
  if (!schrift || FPDFFont_GetIsEmbedded(schrift) != 0) return;
  const std::string name = schmalLesen([&](char* puffer, unsigned long bytes) {
    return static_cast<unsigned long>(FPDFFont_GetBaseFontName(schrift, puffer, bytes));
  });
  nichtEingebettet.insert(name.empty() ? "(ohne Namen)" : name);
}

std::set<std::string> nichtEingebettete(FPDF_DOCUMENT dokument, const std::set<int>& ausser = {}) {
  std::set<std::string> aus;
  for (int i = 0, anzahl = FPDF_GetPageCount(dokument); i < anzahl; ++i) {
    if (ausser.contains(i)) continue;
    const SeitenGriff seite(FPDF_LoadPage(dokument, i));
    for (int j = 0, n = seite ? FPDFPage_CountObjects(seite.get()) : 0; j < n; ++j)
      schriftPruefen(FPDFPage_GetObject(seite.get(), j), aus);
  }
  return aus;
}

// PDFium cuts the sheet down to its visible part, on which printers rely for bleed and marks.
void seitenmasseZurueck(PdfRoh& roh, const PdfDatei& alt) {
  const std::vector<PdfSeite> vorher = alt.seiten();
  const std::vector<int> seiten = roh.seitenNummern();
  for (size_t i = 0; i < seiten.size() && i < vorher.size(); ++i)
    for (const char* box : {"/MediaBox", "/CropBox", "/BleedBox", "/TrimBox", "/ArtBox"})
      roh.setzen(seiten[i], box, alt.array(vorher[i].dict[box]));
}

// PDFium paints all comments of a page by one form. Each gets its own, to go along with its row when a text of the page
// grows: all values stood beside the wrong names.
void gemaltesTeilen(PdfRoh& roh, int seite) {
  static const Muster einzeln("^\\s*q [-\\d. ]+ cm (/\\S+) Do Q$");
  PdfWert ressourcen = roh.dict(roh.geerbt(roh.objekt(seite), "/Resources")), formen = roh.dict(ressourcen["/XObject"]);
  const PdfWert inhalt = roh.objekt(seite)["/Contents"], liste = roh.array(inhalt);
  const std::vector<PdfWert> inhalte = liste.istListe() ? liste.liste() : std::vector{inhalt};
  std::set<std::string> hiesige;  // pages can share their resources, which then list the forms of all of them
  for (const PdfWert& teil : inhalte) {
    const auto daten = roh.stromDaten(teil);
    const std::string_view text = daten ? daten->text() : std::string_view();
    for (size_t i = text.find(GEMALTES); i != text.npos; i = text.find(GEMALTES, i + 1))
      hiesige.emplace(text.substr(i, text.find(' ', i) - i));
  }
  std::map<std::string, std::string> malen;  // what stands in place of each
  for (const auto& [name, form] : PdfWert(formen).eintraege()) {
    if (!hiesige.contains(name) || !form.istVerweis()) continue;
    const PdfWert strom = roh.objekt(form.verweis());
    const auto daten = roh.stromDaten(strom);
    if (!daten) continue;
    const PdfWert bilder = roh.dict(roh.dict(strom["/Resources"])["/XObject"]);
    std::vector<std::pair<std::string, std::string>> teile;  // the picture's name, and how it is painted
    bool alle = true;
    for (const std::string& zeile : geteilt(getrimmt(std::string(daten->text())), "\n")) {
      const std::vector<std::string> t = einzeln.teile(zeile);
      alle = alle && !t.empty();
      if (alle) teile.emplace_back(t[1], zeile);
    }
    if (!alle || teile.size() < 2) continue;
    std::string& befehle = malen[name];
    for (size_t i = 0; i < teile.size(); ++i) {
      const auto& [bild, befehl] = teile[i];
      PdfWert dict = strom.stromDict();
      for (const char* k : {"/Filter", "/DecodeParms"}) dict.entfernen(k);
      dict.setzen("/Resources", PdfWert::dict({{"/XObject", PdfWert::dict({{bild, bilder[bild]}})}}));
      PdfWert teil = PdfWert::strom(std::move(dict), Bytes(befehl));
      const std::string hier = i == 0 ? name : name + "-" + std::to_string(i);
      formen.setzen(hier, PdfWert::verweis(roh.neu(std::move(teil))));  // copies of the page may paint the whole one
      befehle += (i == 0 ? "" : " ") + hier + " Do";
    }
  }
  if (malen.empty()) return;
  ressourcen.setzen("/XObject", std::move(formen));
  roh.setzen(seite, "/Resources", std::move(ressourcen));
  for (const PdfWert& teil : inhalte) {
    const auto daten = roh.stromDaten(teil);
    if (!daten || !teil.istVerweis()) continue;
    std::string neu(daten->text());
    for (const auto& [name, befehle] : malen) neu = ersetzt(neu, name + " Do", befehle);
    if (neu == daten->text()) continue;
    PdfWert dict = roh.aufloesen(teil).stromDict();
    dict.entfernen("/DecodeParms");
    dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
    roh.setzen(teil.verweis(), PdfWert::strom(std::move(dict), Bytes(flateSchreiben(neu))));
  }
}

// What was painted into the pages goes from the file, and the rest comes back. Fields would go on as a form that nobody
// sees, and tags would keep the texts of comments.
Bytes aufgeraeumt(Bytes flach, const Flachvorlage& vorlage, const Bytes& vorher, bool zumLesen) {
  PdfRoh roh(std::move(flach));
  const PdfDatei alt(vorher);
  // Title and author: PDFium forgets them where it had to look for the file's objects by itself.
  if (const int angaben = roh.trailer()["/Info"].verweis(); angaben != 0 && roh.objekt(angaben).istNull())
    roh.setzen(angaben, alt.objekt(angaben));
  const std::vector<int> seiten = roh.seitenNummern();
  std::unordered_set<int> weg;
  const PdfDatei ungemalt(roh.katalog().hat("/StructTreeRoot") ? vorlage.pdf : Bytes());
  for (const auto& [index, gemalt] : vorlage.gemalt) {
    weg.insert(gemalt.begin(), gemalt.end());
    if (!zumLesen) gemaltesTeilen(roh, seiten.at(size_t(index)));
    gemaltesTaggen(roh, ungemalt, seiten.at(size_t(index)), {gemalt.begin(), gemalt.end()});
    roh.setzen(seiten.at(size_t(index)), "/Annots", {});
  }
  for (const int n : seiten) {
    const PdfWert beiseite = roh.objekt(n)[BEISEITE];
    if (!beiseite.istNull()) roh.setzen(n, "/Annots", beiseite);
    roh.setzen(n, BEISEITE, {});
    for (const PdfWert& a : roh.array(roh.objekt(n)["/Annots"]).liste()) {
      weg.erase(a.verweis());                        // copies of a page may list the same ones
      if (roh.wert(a, "/Subtype").istName("/Link"))  // part of the page, as all else
        roh.setzen(a.verweis(), "/F", roh.wert(a, "/F").ganz(0) | DRUCKBAR);
    }
  }
  std::erase_if(weg, [&](int n) { return roh.objekt(n).istNull(); });
  felderOhneWidgets(roh, weg);
  tagsStutzen(roh, {}, weg);
  for (const int n : weg) roh.loeschen(n);
  if (roh.array(roh.dict(roh.katalog()["/AcroForm"])["/Fields"]).size() == 0) roh.katalogSetzen("/AcroForm", {});
  seitenmasseZurueck(roh, alt);
  const bool marken = !zumLesen && hatAufbaumarken(roh);
  if (marken) aufbaumarkenTilgen(roh);
  // PDFium has drawn the windows of notes, too: their pictures belong to no page, but hold the notes' words.
  const bool reste = !zumLesen && std::ranges::any_of(vorlage.gemalt, [](const auto& g) { return !g.second.empty(); });
  return weg.empty() && !marken && !reste ? roh.nachtragen() : roh.schreiben();
}

}  // namespace

Bytes ohneGemaltes(const Bytes& pdf) {
  PdfRoh roh(pdf);
  int leeres = 0;
  for (const int seite : roh.seitenNummern()) {
    PdfWert ressourcen = roh.dict(roh.geerbt(roh.objekt(seite), "/Resources")),
            formen = roh.dict(ressourcen["/XObject"]);
    bool gemalt = false;
    for (const auto& [name, _] : PdfWert(formen).eintraege()) {
      if (!name.starts_with(GEMALTES)) continue;
      if (leeres == 0)
        leeres =
            roh.neu(PdfWert::strom(PdfWert::aus("<< /Type /XObject /Subtype /Form /BBox [0 0 1 1] /Resources << >> >>"),
                                   Bytes(std::string(" "))));
      formen.setzen(name, PdfWert::verweis(leeres));
      gemalt = true;
    }
    if (!gemalt) continue;
    ressourcen.setzen("/XObject", std::move(formen));
    roh.setzen(seite, "/Resources", std::move(ressourcen));
  }
  return leeres == 0 ? Bytes() : roh.nachtragen();
}

Aufgabe<Bytes> feldbilderFestlegen(Bytes pdf) {
  const auto roh = co_await imHintergrund([&] { return std::make_shared<PdfRoh>(pdf); });
  if (!roh->wert(roh->dict(roh->katalog()["/AcroForm"]), "/NeedAppearances").wahr() || !signaturNamen(*roh).empty())
    co_return pdf;
  co_await feldbilderErgaenzen(roh);
  co_return co_await imHintergrund([&] { return roh->nachtragen(); });
}

Aufgabe<FlachErgebnis> schriftenMitgeben(Bytes pdf) {
  co_return co_await BackgroundWorker::compute([pdf] {
    PdfRoh roh(pdf);
    schriftenEinbetten(roh);
    FlachErgebnis aus{.daten = roh.nachtragen()};
    aus.nichtEingebettet = nichtEingebettete(dokumentOeffnen(aus.daten).get());
    return aus;
  });
}

static void berichten(const Flachvorlage& vorlage, const std::function<void(std::string)>& hinweis) {
  std::vector<std::string> seiten;
  for (const int i : vorlage.ohneUngedrucktes) seiten.push_back(std::to_string(i + 1));
  if (!seiten.empty())
    hinweis(
        tr("Kommentare, die nicht gedruckt werden, fehlen in der Kopie: Seite {0}. \"Kommentare abflachen\" "
           "übernimmt sie, wenn dort \"Nicht druckbare Anmerkungen\" auf \"Abflachen\" steht.",
           {verbunden(seiten, ", ")}));
  if (vorlage.loses) hinweis(tr("Was auf Feldern liegt, bleibt davor und ist gesperrt."));
}

Aufgabe<FlachErgebnis> flachUndPruefen(Bytes pdf, FlachOptionen o) {
  const auto beschaedigt = [](int i) {
    return FormatFehler(tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)}));
  };
  pdf = co_await zuAbflachendes(std::move(pdf), o);
  std::set<int> schaedlich, misslungen;
  co_await seitenPruefen(pdf, std::nullopt, [&](int i) {
    if (!o.nichtFlach) throw beschaedigt(i);
    schaedlich.insert(i);
  });
  for (;;) {
    std::set<int> belassen = schaedlich;
    belassen.insert(misslungen.begin(), misslungen.end());
    Flachvorlage vorlage;
    FlachErgebnis aus = co_await BackgroundWorker::compute([&] {
      vorlage = vorbereitet(pdf, o, belassen);  // PDFium reads from it as long as the document is open
      const DokumentGriff dokument = dokumentOeffnen(vorlage.pdf);
      FlachErgebnis e;
      for (const auto& [index, gemalt] : vorlage.gemalt)
        if (!abflachen(dokument.get(), index)) misslungen.insert(index);
      if (misslungen.size() + schaedlich.size() > belassen.size()) return e;
      e.nichtEingebettet = nichtEingebettete(dokument.get(), schaedlich);
      const bool unveraendert = vorlage.gemalt.empty();  // nothing for PDFium to write anew
      e.daten = aufgeraeumt(unveraendert ? vorlage.pdf : dokumentBytes(dokument.get()), vorlage, pdf, o.zumLesen);
      return e;
    });
    if (!aus.daten.empty()) {
      if (o.nichtFlach)
        for (const int i : belassen) o.nichtFlach(i);
      if (o.hinweis) berichten(vorlage, o.hinweis);
      co_return aus;
    }
    if (!o.nichtFlach)
      throw ZustandFehler(tr("Seite {0} ließ sich nicht abflachen", {std::to_string(*misslungen.begin() + 1)}));
  }
}

}  // namespace ostrel
