/*
 * Resolves references and builds the reading of streams, pages and form fields on top of that,
 * using only objekt(), text() and the few other virtual methods a derived class supplies. Streams
 * run through their filters in order, each taking the output of the one before, until a picture
 * filter, damage or a limit stops the chain. Page tree and parent chains may be circular in a
 * damaged file, so each walk has a bound. Decoded data are charged to the budget that vorrat()
 * hands out.
 */
#include "data/pdf_roh/datei/pdf_objekte.h"

#include <algorithm>
#include <array>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_vorrat.h"
#include "data/pdf_roh/datei/verschluesselung.h"

namespace ostrel {

namespace {

constexpr int groessteBaumtiefe = 1024;  // as deep as PDFium follows page trees
// Knoten::erbe uses the same indices: its entry i holds the inherited value of vererbt[i].
constexpr std::array<std::string_view, 4> vererbt = {"/Resources", "/MediaBox", "/CropBox", "/Rotate"};

enum class Filter { flate, lzw, ascii85, hex, lauf, keiner, bild };

Filter filterNamens(std::string_view name) {
  if (name == "/FlateDecode" || name == "/Fl") return Filter::flate;
  if (name == "/LZWDecode" || name == "/LZW") return Filter::lzw;
  if (name == "/ASCII85Decode" || name == "/A85") return Filter::ascii85;
  if (name == "/ASCIIHexDecode" || name == "/AHx") return Filter::hex;
  if (name == "/RunLengthDecode" || name == "/RL") return Filter::lauf;
  if (name == "/Crypt") return Filter::keiner;  // undone when the file was decrypted
  // Unknown names land here too, so decoding stops at them and reports the name instead of running
  // the data through a wrong filter.
  return Filter::bild;
}

// The default branch is the run length filter; the caller must have dealt with keiner and bild
// before. Only LZW looks at frueh.
PdfGefiltert filtern(Filter filter, std::string_view daten, size_t grenze, bool frueh) {
  switch (filter) {
    case Filter::flate:
      return flateLesen(daten, grenze);
    case Filter::lzw:
      return lzwLesen(daten, grenze, frueh);
    case Filter::ascii85:
      return ascii85Lesen(daten, grenze);
    case Filter::hex:
      return asciiHexLesen(daten, grenze);
    default:
      return laufLaengenLesen(daten, grenze);
  }
}

}  // namespace

PdfWert PdfObjekte::aufloesen(const PdfWert& wert) const {
  PdfWert w = wert;
  // Chains of references are rare and short; a circle is not worth a set of numbers.
  for (int schritte = 0; w.istVerweis(); ++schritte) {
    if (schritte > 64) return {};
    w = objekt(w.verweis());
  }
  return w;
}

PdfWert PdfObjekte::wert(const PdfWert& dict, std::string_view schluessel) const {
  // A direct dictionary is indexed in place; only a reference needs the copy that aufloesen makes.
  if (!dict.istVerweis()) return aufloesen(dict[schluessel]);
  return aufloesen(aufloesen(dict)[schluessel]);
}

PdfWert PdfObjekte::dict(const PdfWert& wert) const {
  PdfWert w = aufloesen(wert);
  return w.istDict() || w.istStrom() ? w : PdfWert();
}

PdfWert PdfObjekte::array(const PdfWert& wert) const {
  PdfWert w = aufloesen(wert);
  return w.istListe() ? w : PdfWert();
}

void PdfObjekte::stuecke(const PdfWert& wert, PdfStuecke& aus) const {
  if (wert.istVerweis()) {
    // The entries are slices of aus.text, so the text is stored first and has to live as long as
    // the list.
    aus.text = text(wert.verweis());
    if (PdfParser(aus.text.text()).stuecke(aus.liste)) return;
  }
  // Reached for a direct value, or when the written text is not available or not strict enough:
  // the parsed object is written out anew and cut up instead.
  aus.text = pdfWertText(dict(wert));
  if (!PdfParser(aus.text.text()).stuecke(aus.liste)) aus.liste.clear();
}

PdfWert PdfObjekte::wert(const PdfStuecke& dict, std::string_view schluessel) const {
  const std::string_view text = dict[schluessel];
  return text.empty() ? PdfWert() : aufloesen(PdfWert::aus(text));
}

bool PdfObjekte::istName(const PdfStuecke& dict, std::string_view schluessel, std::string_view name) const {
  const std::string_view text = dict[schluessel];
  // Names can be compared as text because PdfParser::stuecke accepts only one spelling of each; a
  // reference to a name takes the slower way through wert().
  return text.starts_with('/') ? text == name : wert(dict, schluessel).istName(name);
}

std::optional<double> PdfObjekte::zahl(const PdfWert& wert) const { return aufloesen(wert).zahl(); }

// ---------------------------------------------------------------- streams

PdfInhalt PdfObjekte::dekodiert(const PdfWert& strom, size_t max) const {
  constexpr size_t vieleFilter = 16;
  const PdfWert w = aufloesen(strom);
  const PdfStrom* s = w.stromAnsicht();
  if (!s || (s->schutz && !s->schutz->lesbar(s->dict))) return {{}, false, {}, {}};
  PdfWert filter = wert(s->dict, "/Filter"), parameter = wert(s->dict, "/DecodeParms");
  // Single values become lists, so that entry i of the parameters belongs to filter i.
  if (filter.istName()) filter = PdfWert::liste({filter});
  if (!parameter.istListe()) parameter = PdfWert::liste({parameter});
  if (filter.size() > vieleFilter) return {{}, false, {}, {}};

  PdfInhalt aus{s->klar(), true, {}, {}};
  for (size_t i = 0; i < filter.size() && aus.ganz; ++i) {
    const std::string name = aufloesen(filter[i]).name();
    const PdfWert p = aufloesen(parameter[i]);
    const Filter art = filterNamens(name);
    if (art == Filter::keiner) continue;
    if (art == Filter::bild) {
      aus.bildfilter = name;
      aus.bildparameter = p;
      return aus;
    }
    // Clamped before the cast, so that a huge number in the file cannot overflow an int.
    const auto ganz = [&](std::string_view k, int sonst) {
      return int(std::clamp<int64_t>(wert(p, k).ganz(sonst), -1, 1 << 30));
    };
    const PdfVorhersage v{ganz("/Predictor", 1), ganz("/Colors", 1), ganz("/BitsPerComponent", 8), ganz("/Columns", 1)};
    const bool vorhersage = v.art > 1 && (art == Filter::flate || art == Filter::lzw);
    // A predictor adds up to one byte to each byte; it is taken away again.
    const size_t grenze = std::min(vorhersage && max < SIZE_MAX / 2 ? max * 2 : max, vorrat()->frei());
    PdfGefiltert g = filtern(art, aus.bytes.text(), grenze, ganz("/EarlyChange", 1) != 0);
    aus.ganz = g.ganz && !g.zuLang;
    if (vorhersage && !vorhersageLesen(g.daten, v)) aus.ganz = false;
    aus.bytes = ausVorrat(vorrat(), std::move(g.daten));
  }
  // Needed after the loop because of the doubled limit, and for streams without filters, which no
  // limit has touched yet.
  if (aus.bytes.size() > max) return {aus.bytes.teil(0, max), false, {}, {}};
  return aus;
}

std::optional<Bytes> PdfObjekte::stromDaten(const PdfWert& strom, size_t max) const {
  PdfInhalt inhalt = dekodiert(strom, max);
  if (!inhalt.ganz || !inhalt.bildfilter.empty()) return {};
  return std::move(inhalt.bytes);
}

// ---------------------------------------------------------------- pages

std::vector<PdfSeite> PdfObjekte::seiten() const { return seitenbaum(true); }

// Walks depth first with a stack of its own instead of recursion. Without mitErbe the dictionaries
// stay as they are in the file.
std::vector<PdfSeite> PdfObjekte::seitenbaum(bool mitErbe) const {
  struct Knoten {
    PdfWert wert;
    int tiefe;
    std::array<PdfWert, vererbt.size()> erbe;
  };
  std::vector<PdfSeite> seiten;
  std::vector<bool> gesehen(static_cast<size_t>(groesse()));
  std::vector<Knoten> offen{{katalog()["/Pages"], 0, {}}};
  while (!offen.empty()) {
    Knoten k = std::move(offen.back());
    offen.pop_back();
    const int nummer = k.wert.verweis();
    // Must come before gesehen is indexed, which has one entry for each number below groesse().
    if (nummer >= groesse()) continue;
    PdfWert d = dict(k.wert);
    if (d.istNull() || k.tiefe > groessteBaumtiefe) continue;
    const PdfWert kinder = array(d["/Kids"]);
    const bool seite = kinder.istNull() || d["/Type"].istName("/Page");
    // An inner node with a number is expanded once, which ends circles; nodes without one are held
    // by the depth limit.
    if (!seite && nummer != 0) {  // pages may come again
      if (gesehen[size_t(nummer)]) continue;
      gesehen[size_t(nummer)] = true;
    }
    for (size_t i = 0; mitErbe && i < vererbt.size(); ++i) {
      const PdfWert& eigen = d[vererbt[i]];
      // A node's own entry replaces the inherited one for everything below it; a page lacking the
      // entry gets it filled in.
      if (!eigen.istNull()) {
        k.erbe[i] = eigen;
      } else if (seite && !k.erbe[i].istNull()) {
        d.setzen(vererbt[i], k.erbe[i]);
      }
    }
    if (seite) {
      seiten.push_back({nummer, std::move(d)});
      continue;
    }
    const std::vector<PdfWert>& liste = kinder.liste();
    // Pushed backwards so that the first child is popped first: [A B C] goes on as C, B, A and the
    // pages come out in document order.
    for (size_t i = liste.size(); i-- > 0;) offen.push_back({liste[i], k.tiefe + 1, k.erbe});
  }
  return seiten;
}

std::vector<int> PdfObjekte::seitenNummern() const {
  std::vector<int> nummern;
  for (const PdfSeite& s : seitenbaum(false)) {
    // Pages without a number are left out, so positions here need not match those in seiten(); a
    // page listed twice appears twice.
    if (s.nummer != 0) nummern.push_back(s.nummer);
  }
  return nummern;
}

PdfWert PdfObjekte::geerbt(const PdfWert& dict, std::string_view schluessel) const {
  PdfWert d = aufloesen(dict);
  // The step limit ends a circle of /Parent entries.
  for (int schritte = 0; schritte <= groessteBaumtiefe && !d.istNull(); ++schritte) {
    PdfWert w = wert(d, schluessel);
    if (!w.istNull()) return w;
    d = wert(d, "/Parent");
  }
  return {};
}

std::string PdfObjekte::feldname(const PdfWert& feld) const {
  std::string name;
  PdfWert d = dict(feld);
  for (int schritte = 0; schritte <= groessteBaumtiefe && !d.istNull(); ++schritte) {
    const PdfWert teil = wert(d, "/T");
    // Goes upwards, so each name found is put in front: "plz" below "adresse" gives "adresse.plz".
    // Levels without /T add nothing.
    if (const std::string text = teil.text(); !text.empty()) name = name.empty() ? text : text + '.' + name;
    d = dict(d["/Parent"]);
  }
  return name;
}

}  // namespace ostrel
