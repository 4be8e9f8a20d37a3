/*
 * Adds to each mixed colour space (/DeviceN) a description of its single printing colours, which
 * PDF/A-2 asks for under /Colorants. Beschreiber goes over the objects twice: first it gathers
 * descriptions that exist and notes which objects hold mixes, then it completes those. Where a
 * colour has no description, alleinAus cuts one out of the function of the mix. Both passes share
 * one map by colour name, so a colour described once is described the same way in later mixes.
 */
#include "data/pdf_roh/dokument/pdfa_farben.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <utility>

namespace ostrel {
namespace {

constexpr int TIEFSTE = 20;

// What a mix of `anzahl` colours looks like when only the one at `stelle` is there. Null when that cannot be told.
PdfWert alleinAus(const PdfObjekte& roh, const PdfWert& mischung, std::string_view text, size_t stelle, size_t anzahl) {
  const PdfWert f = roh.aufloesen(mischung), bereich = roh.aufloesen(f["/Range"]);
  PdfWert neu = PdfWert::aus("<< /Domain [0 1] >>");
  neu.setzen("/FunctionType", f["/FunctionType"]);
  neu.setzen("/Range", bereich);
  if (f["/FunctionType"].ganz() == 4) {  // a calculation: the others are 0
    const size_t auf = text.find('{');
    if (auf == std::string_view::npos) return {};
    // The new function gets one value but the old code expects all of them on the stack. "0 exch"
    // slips a zero under the value, a plain 0 goes on top: for the second of three colours "0 exch
    // 0" leaves 0 x 0. The closing brace comes with the old text.
    std::string davor = "{ ";
    for (size_t i = 0; i < stelle; ++i) davor += "0 exch ";
    for (size_t i = stelle + 1; i < anzahl; ++i) davor += "0 ";
    return PdfWert::strom(std::move(neu), Bytes(davor + std::string(text.substr(auf + 1))));
  }
  // A table, whose first colour changes fastest.
  const PdfWert groessen = roh.aufloesen(f["/Size"]), grenzen = roh.aufloesen(f["/Encode"]);
  // A missing or negative number becomes 0 and is refused below, as are samples that do not fill
  // whole bytes: the rows are cut out by byte.
  const size_t bits = size_t(std::max<int64_t>(f["/BitsPerSample"].ganz(0), 0));
  if (f["/FunctionType"].ganz() != 0 || bits == 0 || bits % 8 != 0 || groessen.size() != anzahl) return {};
  // Bytes of one table entry: a range of 8 numbers is 4 output values, with 16 bits each 8 bytes.
  const size_t breite = bereich.size() / 2 * bits / 8;
  size_t anfang = 0, schritt = breite, weite = 0, zeilen = 0;
  // `schritt` is the distance in bytes between neighbours along colour i. With sizes [2 3],
  // entries of 4 bytes and the second colour wanted, it is 4 and then 8, so the rows lie at 0, 8
  // and 16.
  for (size_t i = 0; i < anzahl; ++i) {
    const auto groesse = size_t(std::clamp<int64_t>(groessen[i].ganz(0), 0, 1 << 16));
    if (i == stelle) {
      weite = schritt;
      zeilen = groesse;
    } else if (grenzen.istListe()) {
      // The others stand at 0, and the first number of their /Encode pair tells which row that is.
      // It need not be the first row, as a pair can run backwards.
      anfang += schritt * size_t(std::clamp(std::lround(grenzen[2 * i].zahl(0)), 0L, long(groesse)));
    }
    // Also keeps the product below from overflowing, however many colours there are: neither
    // factor can grow beyond its limit.
    if (groesse == 0 || schritt > text.size()) return {};
    schritt *= groesse;
  }
  std::string werte;
  for (size_t i = 0; i < zeilen; ++i) {
    if (anfang + i * weite + breite > text.size()) return {};
    werte += text.substr(anfang + i * weite, breite);
  }
  neu.setzen("/Size", PdfWert::liste({int64_t(zeilen)}));
  neu.setzen("/BitsPerSample", int64_t(bits));
  // Just the pair of this colour, as the new table has one input. /Decode concerns the output and
  // stays whole.
  if (grenzen.istListe()) neu.setzen("/Encode", PdfWert::liste({grenzen[2 * stelle], grenzen[2 * stelle + 1]}));
  if (f.hat("/Decode")) neu.setzen("/Decode", f["/Decode"]);
  return PdfWert::strom(std::move(neu), Bytes(werte));
}

class Beschreiber {
 public:
  explicit Beschreiber(PdfRoh& roh) : _roh(roh) {}

  void alle() {
    std::vector<int> mischungen;
    // The first pass must be through before anything is completed, since a description may stand
    // in a later object than the mix that needs it.
    for (const int n : _roh.nummern())
      if (sammeln(_roh.objekt(n), 0)) mischungen.push_back(n);
    for (const int n : mischungen)
      if (PdfWert w = _roh.objekt(n); ergaenzen(w, 0)) _roh.setzen(n, std::move(w));
  }

 private:
  // The same colour must look the same everywhere, so descriptions that are there are used. True: has a mix.
  bool sammeln(const PdfWert& w, int tiefe) {
    if (tiefe > TIEFSTE) return false;
    // emplace keeps the first description found for a name.
    if (w[0].istName("/Separation") && w.size() >= 4) _einzelne.emplace(_roh.aufloesen(w[1]).name(), w);
    bool mischung = w[0].istName("/DeviceN");
    // |= and not ||, so that the search goes on after a mix is found and misses no description.
    for (const PdfWert& kind : w.liste()) mischung |= sammeln(kind, tiefe + 1);
    for (const auto& [schluessel, kind] : w.eintraege()) mischung |= sammeln(kind, tiefe + 1);
    return mischung;
  }

  // Works on copies of the children and puts back those that changed; the answer tells the caller
  // whether to store the object.
  bool ergaenzen(PdfWert& w, int tiefe) {
    if (tiefe > TIEFSTE) return false;
    if (w[0].istName("/DeviceN") && w.size() >= 4) return beschreiben(w);
    bool geaendert = false;
    for (size_t i = 0; i < w.liste().size(); ++i)
      if (PdfWert kind = w[i]; ergaenzen(kind, tiefe + 1)) w.listeAendern()[i] = std::move(kind), geaendert = true;
    const auto eintraege = w.eintraege();
    for (auto [schluessel, kind] : eintraege)
      if (ergaenzen(kind, tiefe + 1)) w.setzen(schluessel, std::move(kind)), geaendert = true;
    return geaendert;
  }

  bool beschreiben(PdfWert& mischung) {
    const PdfWert namen = _roh.aufloesen(mischung[1]);
    PdfWert angaben = _roh.dict(mischung[4]), farben = _roh.dict(angaben["/Colorants"]);
    const PdfWert grundfarben = _roh.aufloesen(_roh.wert(angaben["/Process"], "/Components"));
    const Bytes funktion = _roh.stromDaten(mischung[3]).value_or(Bytes());
    bool neu = false;
    for (size_t i = 0; i < namen.size(); ++i) {
      const std::string name = _roh.aufloesen(namen[i]).name();
      const bool grundfarbe = std::ranges::find(grundfarben.liste(), PdfWert::name(name)) != grundfarben.liste().end();
      // The four process colours and /None need no description, nor do colours that the mix lists
      // as its own process components.
      if (name == "/None" || name == "/Cyan" || name == "/Magenta" || name == "/Yellow" || name == "/Black" ||
          grundfarbe || farben.hat(name))
        continue;
      if (!_einzelne.contains(name)) {
        PdfWert f = alleinAus(_roh, mischung[3], funktion.text(), i, namen.size());
        const size_t groesse = f.istStrom() ? f.stromAnsicht()->daten.size() : 0;
        // The colour stays without a description when none can be made or the room is used up. A
        // smaller one may still fit later.
        if (f.istNull() || groesse > _platz) continue;
        _platz -= groesse;
        // Uses the alternate space of the mix, as the new function still gives its values in that.
        // Other mixes with this colour then refer to the same function object.
        _einzelne[name] = PdfWert::liste(
            {PdfWert::name("/Separation"), PdfWert::name(name), mischung[2], PdfWert::verweis(_roh.neu(std::move(f)))});
      }
      farben.setzen(name, _einzelne[name]);
      neu = true;
    }
    if (!neu) return false;
    angaben.setzen("/Colorants", std::move(farben));
    // A mix of four entries has no attributes yet; this makes room for them at the fifth place.
    mischung.listeAendern().resize(5);
    mischung.listeAendern()[4] = std::move(angaben);
    return true;
  }

  PdfRoh& _roh;
  std::map<std::string, PdfWert> _einzelne;
  size_t _platz = 16 << 20;  // for new descriptions: a file may name thousands of colours
};

}  // namespace

void druckfarbenBeschreiben(PdfRoh& roh) { Beschreiber(roh).alle(); }

}  // namespace ostrel
