#include "data/seiteninhalt/text/seitentexte_lesen.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <list>
#include <map>

#include "data/modell/text/absatz.h"
#include "data/modell/text/silbentrennung.h"
#include "data/modell/text/trennstriche.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/schriften/codetafel.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "data/seiteninhalt/text/zeilensystem.h"
#include "engine/dokument.h"
#include "engine/textlesung.h"
#include "engine/verweise.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// ---------------------------------------------------------------- what is told of it

std::vector<TextZeichen> breiten(const Textstuecke& zeile, const Objekttexte& texte) {
  std::vector<TextZeichen> aus;
  for (const Objekttexte::Zeichen& z : texte.zeichen(zeile)) {
    FS_RECTF box;
    if (!FPDFText_GetLooseCharBox(texte.seite(), z.ort, &box)) continue;
    const double groesse = zeile[size_t(z.stueck)].groesse;  // as it appears: PDFium tells it without the matrix
    aus.push_back({z.zeichen, groesse, std::min(box.left, box.right), std::max(box.left, box.right)});
  }
  return aus;
}

Grundlinie grundlinie(const Textstuecke& zeile, const Objekttexte& texte, PdfPunkt ursprung) {
  auto zeichen = texte.zeichen(zeile);
  std::erase_if(zeichen, [](const Objekttexte::Zeichen& z) { return z.zeichen <= ' ' || z.zeichen == 0xA0; });
  if (zeichen.empty()) return {};
  return {zeichen.front().ursprung - ursprung, zeichen.back().ursprung - ursprung};
}

// ---------------------------------------------------------------- the page

// Kept while the page is shown: it holds nothing of the engine's.
struct Seitentexte {
  struct Ort {  // of an object, with the page turned by `hin`
    PdfRechteck kasten{};
    PdfMatrix hin{};
    int zeile = 0;
    int text = 0;
  };
  std::vector<Ort> orte{};
  std::vector<TextZeile> zeilen{};
  std::vector<TextObjektInfo> texte{};  // paragraphs, and lines of their own
  std::vector<std::string> adressen{};  // where its links lead, if its texts ask for that
  bool reihen = false;                  // some of its objects hold several cells of a table
  bool versteckte = false;              // others are on layers that are switched off
};

class Textleser {
 public:
  using Linkadressen = std::function<std::vector<std::string>()>;

  Textleser(FPDF_PAGE seite, const Verbundene& verbundene, const std::unordered_set<FPDF_PAGEOBJECT>& versteckt,
            const Seitenstruktur& struktur)
      : _ursprung(seitenUrsprung(seite)), _texte(seite, Objekttexte::Lesart::lesbar, verbundene) {
    for (const Seitenaufbau& a : seitenaufbau(seite, _texte, versteckt, struktur)) lesen(a);
    _aus.reihen = _texte.haeltZellen();
    _aus.versteckte = !versteckt.empty();
  }

  Seitentexte fertig(const Linkadressen& linkadressen) {
    absaetzeVerbinden(linkadressen);
    return std::move(_aus);
  }

 private:
  // All of the page tells what its hyphens at line ends mean.
  void absaetzeVerbinden(const Linkadressen& linkadressen) {
    std::vector<std::string*> texte;
    std::string alles;
    std::vector<std::string> einzelne;
    einzelne.reserve(_aus.texte.size());
    for (TextObjektInfo& t : _aus.texte) {
      if (!t.absatz) t.text = mitTrennstrichen(t.text);
      for (const TextZeile& z : t.absatz.value_or(std::vector<TextZeile>()))
        zeileAnhaengen(t.absatzText, getrimmt(mitTrennstrichen(z.text)));
      texte.push_back(t.absatz ? &t.absatzText : &einzelne.emplace_back(t.text));
      alles += *texte.back() + " ";
    }
    const bool geteilteAdresse = std::ranges::any_of(texte, [](const std::string* t) {
      return t->find(char(TRENNMARKE)) != t->npos && (t->find('@') != t->npos || t->find("www.") != t->npos);
    });
    if (geteilteAdresse) _aus.adressen = linkadressen();
    stricheAufloesen(texte, deutscherText("", alles), _aus.adressen);
    for (TextObjektInfo& t : _aus.texte)
      if (!t.zeichen.empty()) zeichenOrdnen(t);
  }

  // So far each stands before a letter of its lines, blanks not counted. The joined text lacks some of their hyphens.
  static void zeichenOrdnen(TextObjektInfo& t) {
    std::u32string zeilen;
    for (const TextZeile& z : t.absatz.value_or(std::vector<TextZeile>{{t.rahmen, t.text}})) zeilen += zuUtf32(z.text);
    std::erase_if(zeilen, istLeerraum);
    const std::u32string text = zuUtf32(t.bearbeitungsText());
    std::vector<size_t> orte{0};  // behind each letter of the lines
    for (size_t i = 0, k = 0; i < zeilen.size(); ++i) {
      size_t hier = k;
      while (hier < text.size() && istLeerraum(text[hier])) ++hier;
      if (hier < text.size() && text[hier] == zeilen[i]) k = hier + 1;
      orte.push_back(k);
    }
    for (Textzeichen& z : t.zeichen) z.ort = zuUtf8(text.substr(0, orte[std::min(z.ort, orte.size() - 1)])).size();
    std::ranges::stable_sort(t.zeichen, {}, &Textzeichen::ort);
  }

  TextZeile zeile(const Seitenaufbau::Zeile& z) const {
    return {rahmen(z.stuecke).verschoben(-_ursprung.x, -_ursprung.y), z.text};
  }

  void lesen(const Seitenaufbau& aufbau) {
    std::map<int, int> absaetze;
    for (const Seitenaufbau::Zeile& z : aufbau.zeilen()) {
      const int nummer = int(_aus.zeilen.size());
      _aus.zeilen.push_back(zeile(z));
      const auto [ort, neu] = absaetze.try_emplace(z.traeger < 0 ? z.absatz : -1 - nummer, int(_aus.texte.size()));
      if (neu) _aus.texte.push_back(text(aufbau, z));
      const PdfMatrix hin = PdfMatrix::verschiebung(_ursprung.x, _ursprung.y).dann(Zeilensystem::von(z.stuecke[0]).hin);
      for (const Textstueck& s : z.stuecke) _aus.orte.push_back({s.kasten, hin, nummer, ort->second});
    }
  }

  // The signs of a line, `davor` letters after the beginning of its paragraph. Accents are in the text already.
  std::vector<Textzeichen> zeichen(const Seitenaufbau& aufbau, const Seitenaufbau::Zeile& z, size_t& davor) const {
    std::vector<Textzeichen> aus;
    const PdfMatrix hin = Zeilensystem::von(z.stuecke[0]).hin;
    std::vector<double> orte;
    for (const Objekttexte::Zeichen& c : _texte.zeichen(z.stuecke))
      if (!istLeerraum(c.zeichen)) orte.push_back(hin.punkt(c.ursprung).x);
    for (const Seitenaufbau::Zeile& k : aufbau.zeilen()) {
      if (k.traeger != &z - aufbau.zeilen().data() || linkslaeufig(zuUtf32(z.text))) continue;
      const double x = k.stuecke[0].kasten.links;
      aus.push_back({davor + size_t(std::ranges::count_if(orte, [&](double ort) { return ort < x; })), k.text});
    }
    davor += orte.size();
    return aus;
  }

  TextObjektInfo text(const Seitenaufbau& aufbau, const Seitenaufbau::Zeile& hier) const {
    const Textstueck& erstes = hier.stuecke.front();
    const TextZeile z = zeile(hier);
    TextObjektInfo info{.text = z.text, .rahmen = z.rechteck, .groesse = erstes.groesse};
    const FPDF_FONT schrift = FPDFTextObj_GetFont(erstes.objekt);
    const SchriftStil stil = schriftStil(schrift);
    info.schrift = stil.name;
    info.art = stil.art;
    info.eingebettet = FPDFFont_GetIsEmbedded(schrift) == 1;
    unsigned r = 0, g = 0, b = 0, a = 0;
    if (FPDFPageObj_GetFillColor(erstes.objekt, &r, &g, &b, &a)) info.farbe = 0xFF000000 | r << 16 | g << 8 | b;
    if (hier.traeger < 0 && hier.absatz >= 0) {
      const Seitenaufbau::Absatz& absatz = aufbau.absaetze()[size_t(hier.absatz)];
      info.ausrichtung = absatz.ausrichtung;
      if (absatz.zeilen.size() > 1) info.absatz.emplace();
      size_t davor = 0;
      for (const int i : absatz.zeilen) {
        const Seitenaufbau::Zeile& k = aufbau.zeilen()[size_t(i)];
        std::ranges::move(zeichen(aufbau, k, davor), std::back_inserter(info.zeichen));
        if (info.absatz) info.absatz->push_back(zeile(k));
        info.grundlinien.push_back(grundlinie(k.stuecke, _texte, _ursprung));
      }
    }
    if (info.grundlinien.empty()) info.grundlinien = {grundlinie(hier.stuecke, _texte, _ursprung)};
    if (!info.absatz && erstes.richtung == 0)
      info.text =
          leerzeichenAusAbstaenden(info.text, breiten(hier.stuecke, _texte), stil.art == SchriftStil::Art::mono);
    return info;
  }

  const PdfPunkt _ursprung;
  const Objekttexte _texte;
  Seitentexte _aus{};
};

using Seitentext = std::shared_ptr<const Seitentexte>;

// On the worker: the pages that were asked for last.
struct Gemerkt {
  std::weak_ptr<NativeDocument> dokument;
  int index;
  Seitentext texte;
};
std::list<Gemerkt>& gemerkte() {
  static std::list<Gemerkt> letzte;
  return letzte;
}

void merken(const PdfDocumentUse& nutzung, int index, const Seitentext& texte) {
  constexpr size_t MEISTE = 8;
  if (nutzung.native->umgebaut) return;
  std::list<Gemerkt>& letzte = gemerkte();
  std::erase_if(letzte, [&](const Gemerkt& g) { return g.index == index && g.dokument.lock() == nutzung.native; });
  letzte.push_front({nutzung.native, index, texte});
  if (letzte.size() > MEISTE) letzte.pop_back();
}

std::vector<std::string> linkadressen(FPDF_DOCUMENT dokument, int index) {
  std::vector<std::string> aus;
  for (PdfLink& l : linksLesen(dokument, index, {}, false))
    if (l.url) aus.push_back(std::move(*l.url));
  return aus;
}

Seitentext gelesen(const PdfDocumentUse& nutzung, int index) {
  std::list<Gemerkt>& letzte = gemerkte();
  const auto da = std::ranges::find_if(letzte, [&](const Gemerkt& g) {
    return !nutzung.native->umgebaut && g.index == index && g.dokument.lock() == nutzung.native;
  });
  if (da != letzte.end()) {
    letzte.splice(letzte.begin(), letzte, da);
    return da->texte;
  }
  const SeitenGriff seite(
      Buchstabenleser::zuVielText(*nutzung.native, index) ? nullptr : FPDF_LoadPage(nutzung.native->zumLesen(), index));
  auto texte = std::make_shared<const Seitentexte>(
      seite ? Textleser(seite.get(), Buchstabenleser::verbundene(*nutzung.native, seite.get(), index),
                        versteckteObjekte(seite.get(), nutzung, index), Seitenstruktur(seite.get()))
                  .fertig([&] { return linkadressen(nutzung.native->zumLesen(), index); })
            : Seitentexte());
  merken(nutzung, index, texte);
  return texte;
}

// Some programs write whole rows of a table as one text. A change takes them apart before it looks for its cell: so
// does whoever reads what can be changed.
Seitentext zellenGelesen(Bytes pdf, const Ebenen& ebenen, const Seitenstruktur& struktur,
                         std::vector<std::string> adressen) {
  std::vector<std::string> hinweise;
  InhaltLauf lauf(std::move(pdf), hinweise);
  reihenZerlegen(lauf, 0);
  lauf.abschliessen();
  const Inhaltsseite seite = lauf.seite(0);
  if (!seite.griff || !seite.unpassend.empty()) return nullptr;
  const auto versteckt =
      versteckteObjekte(seite.griff.get(), lauf.roh(), Ebenensicht(lauf.roh(), ebenen), *seite.strom);
  Seitentexte aus = Textleser(seite.griff.get(), verbundeneBuchstaben(lauf.roh(), *seite.strom, seite.griff.get()),
                              versteckt, struktur)
                        .fertig([&] { return std::move(adressen); });
  for (TextObjektInfo& t : aus.texte) t.ausReihe = true;
  aus.reihen = false;  // what is still together cannot be taken apart
  return std::make_shared<const Seitentexte>(std::move(aus));
}

Aufgabe<Seitentext> seitentexte(PdfPagePtr seite) {
  const std::shared_ptr<PdfDocument> dokument = seite->document();
  if (!dokument) throw ZustandFehler("Document is already disposed.");
  if (!co_await seite->harmlos()) co_return std::make_shared<const Seitentexte>();
  const int index = seite->pageNumber() - 1;
  Seitentext aus =
      co_await BackgroundWorker::compute([nutzung = dokument->use(), index] { return gelesen(*nutzung, index); });
  if (!aus->reihen) co_return aus;
  try {
    Bytes allein = co_await seiteAllein(seite);
    aus =
        co_await BackgroundWorker::compute([nutzung = dokument->use(), index, aus, pdf = std::move(allein)]() mutable {
          const auto datei = aus->versteckte ? dateiVon(*nutzung, nullptr) : nullptr;
          const SeitenGriff griff(FPDF_LoadPage(nutzung->native->zumLesen(), index));
          Seitentext neu = zellenGelesen(std::move(pdf), datei ? ebenenAus(*datei) : Ebenen(),
                                         Seitenstruktur(griff.get()), aus->adressen);
          if (!neu) {  // the next call need not try again
            const auto ganze = std::make_shared<Seitentexte>(*aus);
            ganze->reihen = false;
            neu = ganze;
          }
          merken(*nutzung, index, neu);
          return neu;
        });
  } catch (const std::exception&) {  // then rows are told as the file has them
  }
  co_return aus;
}

std::string schriftPruefen(FPDF_PAGE seite, TextAenderung a) {
  std::ranges::replace(a.neu, '\n', ' ');  // no font has a letter for the end of a line
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const Objekttexte texte(seite, Objekttexte::Lesart::lesbar);
  const Textstuecke& alle = texte.stuecke();
  const auto zeile = zeileFinden(alle, texte, a.rechteck.verschoben(ursprung.x, ursprung.y), a.alt);
  if (!zeile) return "";
  const FPDF_FONT schrift = FPDFTextObj_GetFont(zeile->front().objekt);
  const SchriftStil stil = schriftStil(schrift);
  std::u32string neue = zuUtf32(a.neuText());  // characters that the page does not show in this font
  for (const Textstueck& s : alle)
    if (FPDFTextObj_GetFont(s.objekt) == schrift)
      for (const char32_t c : zuUtf32(texte.von(s.objekt))) std::erase(neue, c);
  if (!a.schriftGeaendert() && hatZeichen(schrift, zuUtf8(neue))) return stil.name;
  // The same choice as when the change is written, in a document of its own.
  const DokumentGriff probe(FPDF_CreateNewDocument());
  const auto genommen = Schriftwahl(probe.get(), zuUtf32(a.neuText())).fuerAenderung(schrift, a);
  if (!genommen) return tr("{0} fehlen Zeichen, auch im System hat sie keine Schrift", {stil.name});
  const bool system = genommen->name.ends_with(AUS_DEM_SYSTEM);
  const std::string name = genommen->name.substr(0, genommen->name.size() - (system ? AUS_DEM_SYSTEM.size() : 0));
  if (a.schriftGeaendert() || stil.name.empty()) return name;       // drawn letters: their font has none
  if (SchriftStil(name).familie == stil.familie) return stil.name;  // the whole font in place of a part is no other one
  return system ? tr("{0} fehlen Zeichen, Ersatz: {1} aus dem System", {stil.name, name})
                : tr("{0} fehlen Zeichen, Ersatz: {1}", {stil.name, name});
}

// The line that ends or begins near this point.
const Seitentexte::Ort* daneben(const Seitentexte& texte, PdfPunkt punkt) {
  const Seitentexte::Ort* aus = nullptr;
  double naechste = 1e9;
  for (const Seitentexte::Ort& o : texte.orte) {
    const PdfPunkt p = o.hin.punkt(punkt);
    if (p.y < o.kasten.unten - 2 || p.y > o.kasten.oben + 2) continue;
    double rand = o.kasten.rechts;  // of its paragraph
    for (const Seitentexte::Ort& n : texte.orte)
      if (n.text == o.text) rand = std::max(rand, n.kasten.rechts);
    const double weg = std::max(o.kasten.links - p.x, p.x - o.kasten.rechts);
    const double reichweite = 2 * o.kasten.hoehe() + (p.x > o.kasten.rechts ? rand - o.kasten.rechts : 0);
    if (weg > reichweite || weg >= naechste) continue;
    naechste = weg;
    aus = &o;
  }
  return aus;
}

}  // namespace

TextObjektInfo TextObjektInfo::abgebildet(const PdfMatrix& m) const {
  TextObjektInfo aus = *this;
  aus.rahmen = m.rahmen(rahmen);
  if (aus.absatz)
    for (TextZeile& z : *aus.absatz) z.rechteck = m.rahmen(z.rechteck);
  for (Grundlinie& g : aus.grundlinien) g = {m.punkt(g.anfang.x, g.anfang.y), m.punkt(g.ende.x, g.ende.y)};
  aus.groesse *= std::hypot(m.c, m.d);
  return aus;
}

// Where several texts lie on each other, the smallest is meant.
Aufgabe<std::optional<TextObjektInfo>> textObjektBei(PdfPagePtr seite, PdfPunkt punkt, bool auchDaneben) {
  const Seitentext texte = co_await seitentexte(std::move(seite));
  const Seitentexte::Ort* ort = nullptr;
  for (const Seitentexte::Ort& o : texte->orte)
    if (o.kasten.erweitert(2).enthaelt(o.hin.punkt(punkt)) && (!ort || o.kasten.flaeche() < ort->kasten.flaeche()))
      ort = &o;
  // Between its words, too, as where dots lead to a number.
  if (!ort) {
    const auto o = std::ranges::find_if(texte->orte, [&](const Seitentexte::Ort& hier) {
      return texte->zeilen[size_t(hier.zeile)].rechteck.enthaelt(punkt);
    });
    if (o != texte->orte.end()) ort = &*o;
  }
  if (!ort && auchDaneben) ort = daneben(*texte, punkt);
  if (!ort) co_return std::nullopt;
  TextObjektInfo info = texte->texte[size_t(ort->text)];
  if (info.absatz) {
    info.text = texte->zeilen[size_t(ort->zeile)].text;
    info.rahmen = texte->zeilen[size_t(ort->zeile)].rechteck;
  }
  co_return info;
}

Aufgabe<std::vector<TextObjektInfo>> textObjekteLesen(PdfPagePtr seite) {
  co_return (co_await seitentexte(std::move(seite)))->texte;
}

Aufgabe<std::vector<TextZeile>> textZeilenLesen(PdfPagePtr seite) {
  co_return (co_await seitentexte(std::move(seite)))->zeilen;
}

Aufgabe<std::string> schriftFuerAenderung(PdfPagePtr seite, TextAenderung aenderung) {
  return aufSeite(std::move(seite),
                  [aenderung = std::move(aenderung)](FPDF_PAGE s) { return schriftPruefen(s, aenderung); });
}

}  // namespace ostrel
