/*
 * Changes a content stream by replacing ranges of its bytes, and puts objects elsewhere as pieces
 * that bring their own state. Removals, insertions and the caller's own replacements are gathered
 * in one list whose positions all refer to the content as it was read; `ersetzt` applies them in a
 * single pass. The state for a piece, or for going on behind one, is rebuilt from the chain of
 * state operators in Inhaltsstrom. `umgebaut` then wraps the old content in q and Q and peels off
 * levels that have become useless. Once the result is stored, the stream has to be read again,
 * since its positions no longer fit.
 */
#include "data/pdf_roh/inhalt/inhalt_umbau.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

constexpr std::string_view HEX = "0123456789ABCDEF";

bool leerBei(const std::string& text, size_t i) { return pdfIstLeer(static_cast<unsigned char>(text[i])); }

// ' and " begin a new line before they show their text.
std::string zeilenwechsel(const PdfBefehl& b) {
  // The move to the next line has to survive even if the text goes, because later T* and Td count
  // from there.
  if (b.name == "'") return "T* ";
  if (b.name != "\"" || b.werte.size() < 3) return "";
  // Operands are counted from the back: for 4 3 (A) " the third from last is the word spacing, the
  // second the character spacing. Both stay in force after the operator, so they are written out
  // as Tw and Tc.
  const auto wert = [&](size_t vonHinten) { return inhaltZahl(b.werte[b.werte.size() - vonHinten].zahl(0)); };
  return wert(3) + " Tw " + wert(2) + " Tc T* ";
}

// ---------------------------------------------------------------- the state at an object, built anew

enum class Seite { keine, flaeche, linie };
// Lower case sets the colour of areas, upper case that of lines; the two never replace each other.
Seite farbseite(std::string_view klasse) {
  if (klasse == "g" || klasse == "rg" || klasse == "k" || klasse == "cs" || klasse == "sc" || klasse == "scn")
    return Seite::flaeche;
  if (klasse == "G" || klasse == "RG" || klasse == "K" || klasse == "CS" || klasse == "SC" || klasse == "SCN")
    return Seite::linie;
  return Seite::keine;
}

// Tells, going back from the newest operator, which ones still matter. `allein`: no Q follows.
class Geltend {
 public:
  explicit Geltend(bool allein) : _allein(allein) {}
  // Has to be asked from the newest operator back to the oldest, as each answer depends on what
  // was seen before. Every cm and clip counts, since they add to those before them instead of
  // replacing them.
  bool nochOffen(const std::string& klasse) {
    if (klasse == "cm" || klasse == "clip") return true;
    // Without a Q to come the q has no effect, and what was seen still hides older operators. For
    // 1 g q 0 g only 0 g remains; with a Q to come all three do.
    if (klasse == "q" && _allein) return false;
    if (klasse == "q") {  // what stands before it comes back at its Q
      _gesehen.clear();
      return true;
    }
    const Seite seite = farbseite(klasse);
    // Of operators such as w or Tf, the first one met is the newest and hides the rest.
    if (seite == Seite::keine) return _gesehen.insert(klasse).second;
    const std::string ganz = seite == Seite::flaeche ? "ganze Fläche" : "ganze Linie";
    if (_gesehen.contains(ganz)) return false;
    // sc and scn only give values within a space chosen earlier. In /CS0 cs 0.1 sc 0.5 sc the last
    // sc is kept and the one before it dropped, but the search goes on until it finds the cs; then
    // the colour is complete. An rg is complete by itself.
    const bool nurWert = klasse.size() > 1 && (klasse[1] == 'c' || klasse[1] == 'C');  // its space stands before it
    return _gesehen.insert(nurWert ? ganz + " Wert" : ganz).second;
  }

 private:
  const bool _allein;
  std::set<std::string> _gesehen;
};

// Follows `davor` from the newest link until -1 and turns the result round, so that it can be
// written in the order of the content. The pointers lead into `e.kette` and are valid only as long
// as that stays unchanged.
std::vector<const Zustandsglied*> geltendeGlieder(const Inhaltsstrom& e, int letztes, bool allein) {
  std::vector<const Zustandsglied*> aus;
  Geltend geltend(allein);
  for (int i = letztes; i >= 0; i = e.kette[size_t(i)].davor) {
    const Zustandsglied& g = e.kette[size_t(i)];
    if (geltend.nochOffen(g.klasse)) aus.push_back(&g);
  }
  std::ranges::reverse(aus);
  return aus;
}

// Reads the last six operands of a cm; with fewer than six, all values become 0.
PdfMatrix matrixAus(std::string_view text) {
  PdfBefehl b;
  PdfParser(text).befehl(b);
  const auto z = [&](size_t i) { return b.werte.size() < 6 ? 0.0 : b.werte[b.werte.size() - 6 + i].zahl(0); };
  return {z(0), z(1), z(2), z(3), z(4), z(5)};
}

enum class Zustand { mitEbenen, allein, ohneSchnitt };  // with each q; for a piece of its own; … that nothing clips

std::string zustandText(const Inhaltsstrom& e, const Malobjekt& o, Zustand was) {
  std::vector<const Zustandsglied*> glieder = geltendeGlieder(e, o.glied, was != Zustand::mitEbenen);
  if (was == Zustand::ohneSchnitt) std::erase_if(glieder, [](const Zustandsglied* g) { return g->klasse == "clip"; });
  std::string t;
  const auto dazu = [&](const Zustandsglied& g) {
    for (const InhaltOrt& ort : g.orte) t.append(e.text(ort)) += ' ';
    if (!g.text.empty()) t += g.text + " ";
    // A clip link holds the construction of the path and its W, but no painting operator. The n
    // ends the path and puts the clip in force without painting.
    if (g.klasse == "clip") t += "n ";
  };
  for (size_t i = 0; i < glieder.size(); ++i) {
    // Some programs move on with one cm after the other, and so do texts that move each week: they become one.
    size_t bis = i;
    while (bis < glieder.size() && glieder[bis]->klasse == "cm") ++bis;
    // A single cm is copied byte for byte, so its numbers are not rounded.
    if (bis < i + 2) {
      dazu(*glieder[i]);
      continue;
    }
    PdfMatrix m;
    // The newest cm acts on the points first, so it goes in front. 2 0 0 2 0 0 cm followed by 1 0
    // 0 1 5 5 cm gives 2 0 0 2 10 10: first shifted by 5, then doubled.
    for (; i < bis; ++i) m = matrixAus(e.text(glieder[i]->orte[0])).dann(m);
    // The outer loop steps on by itself; without this the operator behind the cm would be skipped.
    --i;
    t += inhaltMatrix(m) + " ";
  }
  return t;
}

// Ends with a blank, so that callers can put the operator directly behind it.
std::string sechsZahlen(const PdfMatrix& m) {
  std::string t;
  for (const double wert : {m.a, m.b, m.c, m.d, m.e, m.f}) t += zahlText(wert, 9) + " ";
  return t;
}

// Leads back to the place in the line with one Tm instead of repeating the moves. Tm sets the
// start of the line, and the number then goes on from there, so that a later T* or Td still counts
// from the same start.
std::string textortText(const Malobjekt& o) {
  if (!o.imText) return "";
  const Malobjekt::Textstand& s = o.textstand;
  PdfMatrix anfang = s.anfang;
  // The start of the line is raised by the leading, which the operator itself takes back. With a
  // leading of 12 and a text at 88, Tm goes to 100 and ' comes down to 88.
  if (o.befehl.name == "'" || o.befehl.name == "\"")  // these move down first
    anfang = PdfMatrix::verschiebung(0, s.zeilenabstand).dann(anfang);
  std::string t = "BT " + sechsZahlen(anfang) + "Tm ";
  // Only a text has a font to ask for its direction. The empty string for vertical writing is
  // needed for the same reason as in `ohneMalen`.
  if (o.art == Malart::text && std::fabs(s.zeilenweg) > 1e-6)
    t += "[" + inhaltZahl(s.zeilenweg) + (o.schrift->senkrecht ? " ()] TJ " : "] TJ ");
  return t;
}

// The state comes before BT, because q, cm and clip paths are not allowed within a text object.
std::string oeffnen(const Inhaltsstrom& e, const Malobjekt& o, Zustand was = Zustand::mitEbenen) {
  return zustandText(e, o, was) + textortText(o);
}

// Counterpart of `oeffnen` with all its levels: first ET, then one Q for each q around the object.
std::string schliessen(const Malobjekt& o) {
  std::string t = o.imText ? "ET " : "";
  for (int i = 0; i < o.tiefe; ++i) t += "Q ";
  return t;
}

// ---------------------------------------------------------------- changes

// Ends the state at this place, puts the pieces there, and goes on where the content was.
std::string einschub(const Inhaltsstrom& e, Malobjekt o, const std::vector<std::string>& stuecke) {
  // The piece goes in front of the construction of a path, where another state may have been in
  // force than at its painting operator. `o` is a copy, so this changes nothing in the stream.
  if (!o.bau.empty()) {
    o.glied = o.gliedVorBau;
    o.tiefe = o.tiefeVorBau;
  }
  // The additional Q closes the q that `umgebaut` puts around the whole content, so the pieces
  // start from the clean state of the page; the additional q opens it again. At depth 1 this gives
  // Q Q, the pieces, and then q with the rebuilt state, which brings the second q.
  std::string zu = schliessen(o) + "Q\n", auf = "q " + oeffnen(e, o);
  if (std::ranges::any_of(o.offen, &Malobjekt::Marke::ebene)) {  // pieces bring their own layers
    std::string marken;
    for (const Malobjekt::Marke& m : o.offen) {
      zu += "EMC ";
      marken.append(e.text(m.ort)) += ' ';
    }
    auf = marken + auf;
  }
  for (const std::string& s : stuecke) zu += s;
  return zu + auf;
}

// A clip made of text cannot be built up again behind a piece: it goes to the next place without one.
int sichereStelle(const Inhaltsstrom& e, int stelle) {
  while (stelle < int(e.objekte.size()) && e.objekte[size_t(stelle)].textclip) ++stelle;
  // May be the number of objects when no such place is left; `umgebaut` then puts the piece on top
  // of everything.
  return stelle;
}

}  // namespace

std::string inhaltZahl(double wert) { return zahlText(wert, std::fabs(wert) < 1 ? 6 : 4); }

std::string inhaltMatrix(const PdfMatrix& m) { return sechsZahlen(m) + "cm"; }

// All places refer to `inhalt` before any change, and the list may come in any order.
std::string ersetzt(const std::string& inhalt, std::vector<InhaltErsatz> ersatz) {
  // Insertions at a place come before the replacement of what stands there.
  std::vector<size_t> folge(ersatz.size());
  for (size_t i = 0; i < folge.size(); ++i) folge[i] = i;
  // A range without length sorts before a longer one that starts with it, and insertions at the
  // same place keep the order in which they were given.
  std::ranges::sort(folge, {}, [&](size_t i) { return std::tuple(ersatz[i].ort.von, ersatz[i].ort.bis, i); });
  std::string aus;
  size_t pos = 0;
  for (const size_t i : folge) {
    const InhaltErsatz& e = ersatz[i];
    // Whatever starts within a range already replaced is dropped. If 10 to 15 is given twice, the
    // first one counts, and an insertion at 12 is lost with it.
    if (e.ort.von < pos) continue;
    aus.append(inhalt, pos, e.ort.von - pos);
    if (!aus.empty() && !leerBei(aus, aus.size() - 1)) aus += ' ';  // in "Td[(a)]TJ" nothing else separates them
    aus += e.neu;
    pos = e.ort.bis;
    // The same towards the back, but only where neither side has a blank, so that repeated changes
    // do not pile up blanks.
    if (pos < inhalt.size() && !leerBei(inhalt, pos) && !aus.empty() && !leerBei(aus, aus.size() - 1)) aus += ' ';
  }
  return aus.append(inhalt, pos);
}

// What has to stand in place of the painting operator so that everything behind it stays where it
// is. A path that also clips needs its n, or the W would have no effect.
std::string ohneMalen(const Malobjekt& o) {
  if (o.art == Malart::pfad) return o.beschneidet ? "n" : "";
  if (o.art != Malart::text) return "";
  const std::string zeile = zeilenwechsel(o.befehl);
  // If the next text sets its own position, the way along the line does not matter.
  if (!o.folgeHaengtAb) return zeile;
  // PDFium moves sideways for numbers alone, unless there is a string among them.
  return zeile + "[" + inhaltZahl(o.vorschub) + (o.schrift->senkrecht ? " ()] TJ" : "] TJ");
}

// A path that only paints goes with its construction, which would otherwise run into the next
// path. One that clips keeps it: 0 0 9 9 re W f becomes 0 0 9 9 re W n.
void entfernen(const Malobjekt& o, std::vector<InhaltErsatz>& ersatz) {
  if (o.art == Malart::pfad && !o.beschneidet)
    for (const InhaltOrt& ort : o.bau) ersatz.push_back({ort, ""});
  ersatz.push_back({{o.befehl.von, o.befehl.bis}, ohneMalen(o)});
}

// Writes glyphs as hexadecimal strings, which need no escapes, and starts a new string only where
// a number stands between them. A, then -100, B and C become [<41>-100 <4243>] TJ.
std::string mitGlyphen(const Malobjekt& o, const std::vector<Glyphe>& glyphen, double schlussluecke) {
  std::string aus = zeilenwechsel(o.befehl) + "[";
  bool offen = false;
  const auto schieben = [&](double luecke) {
    if (luecke == 0) return;
    if (std::exchange(offen, false)) aus += '>';
    aus += inhaltZahl(luecke) + " ";
  };
  for (const Glyphe& g : glyphen) {
    schieben(g.luecke);
    if (!std::exchange(offen, true)) aus += '<';
    for (const unsigned char c : g.code) (aus += HEX[c >> 4]) += HEX[c & 15];
  }
  // With a number still to come, `schieben` closes the string itself.
  if (schlussluecke == 0 && offen) aus += '>';
  schieben(schlussluecke);
  return aus + "] TJ";
}

// Leaves out glyphs without moving the others: the way of each dropped one is added to the gap
// before the next that stays, or to the closing number. `behalten` needs an entry for each glyph.
std::string nurGlyphen(const Malobjekt& o, const std::vector<bool>& behalten) {
  std::vector<Glyphe> glyphen;
  double luecke = 0;
  for (size_t i = 0; i < o.glyphen.size(); ++i) {
    luecke += o.glyphen[i].luecke;
    if (behalten[i]) {
      glyphen.push_back(o.glyphen[i]);
      glyphen.back().luecke = std::exchange(luecke, 0);
    } else {
      luecke += o.glyphen[i].weiter;
    }
  }
  return mitGlyphen(o, glyphen, luecke + o.schlussluecke);
}

// Order matters: `davor` acts on the finished piece from outside, the rebuilt state follows, and
// `eigen` comes last so that it can override that state.
std::string stueck(const Inhaltsstrom& e, const Malobjekt& o, const StueckWunsch& wunsch) {
  std::string t = wunsch.davor.empty() ? "q " : "q " + wunsch.davor + " ";
  t += oeffnen(e, o, wunsch.ohneSchnitt ? Zustand::ohneSchnitt : Zustand::allein);
  if (!wunsch.eigen.empty()) t += wunsch.eigen + " ";
  // W is left out, since a clip takes effect only after the painting operator and would end with
  // the Q right behind it.
  for (const InhaltOrt& ort : o.bau)
    if (e.inhalt[ort.von] != 'W') t.append(e.text(ort)) += ' ';
  t.append(wunsch.befehl.empty() ? e.text({o.befehl.von, o.befehl.bis}) : wunsch.befehl);
  // One Q is enough, because the state for a piece of its own contains no further q.
  return inEbenen(ebenenUm(e, o), t + (o.imText ? " ET Q\n" : " Q\n"));
}

// Gives a piece the marks of the object it comes from, at the place before `dort`; null stands for
// a place outside the content. Marks with a text of their own are not taken along, as the piece
// would repeat that text.
std::string inMarkenVon(const Inhaltsstrom& e, const Malobjekt& quelle, const Malobjekt* dort, std::string stueck) {
  const auto marken = [&](const Malobjekt& o) {  // but layers, and texts that stand in for what they hold
    std::vector<std::string_view> aus;
    for (const Malobjekt::Marke& m : o.offen)
      if (!m.ebene &&
          std::ranges::none_of(o.textmarken, [&](int t) { return e.textmarken[size_t(t)].von == m.ort.von; }))
        aus.push_back(e.text(m.ort));
    return aus;
  };
  // Around layers all marks are closed before a piece.
  const bool draussen = !dort || std::ranges::any_of(dort->offen, &Malobjekt::Marke::ebene);
  const std::vector<std::string_view> eigene = marken(quelle);
  if (draussen ? eigene.empty() : eigene == marken(*dort)) return stueck;
  std::string davor, danach;
  // Marks can only nest, so those at the place are closed first and opened again behind the piece.
  if (!draussen)
    for (const Malobjekt::Marke& m : dort->offen) {
      davor += "EMC ";
      danach.append(e.text(m.ort)) += '\n';
    }
  for (const std::string_view m : eigene) {
    davor.append(m) += ' ';
    // Put in front, so that the piece's own marks close before the others open again.
    danach.insert(0, "EMC ");
  }
  return davor + stueck + danach + "\n";
}

// Returns copies, so the marks can also be used with another stream.
std::vector<std::string> ebenenUm(const Inhaltsstrom& e, const Malobjekt& o) {
  std::vector<std::string> aus;
  for (const Malobjekt::Marke& m : o.offen)
    if (m.ebene) aus.emplace_back(e.text(m.ort));
  return aus;
}

// Each mark gets its own EMC, which keeps them balanced; without marks the piece comes back
// unchanged.
std::string inEbenen(const std::vector<std::string>& marken, std::string stueck) {
  for (const std::string& m : marken) stueck = m + " " + stueck + "EMC\n";
  return stueck;
}

// The properties are written into the operator itself, so an entry among the resources that other
// marks share stays unchanged. `marke` must have at least one operand.
InhaltErsatz ohneEigenenText(const PdfObjekte& roh, const Inhaltsstrom& strom, const PdfBefehl& marke) {
  PdfWert eigenschaften = marke.werte.back();
  if (eigenschaften.istName()) eigenschaften = roh.dict(ressource(roh, strom, "/Properties", eigenschaften.name()));
  for (const char* k : {"/ActualText", "/Alt", "/E"}) eigenschaften.entfernen(k);
  const std::string art = marke.werte.size() > 1 ? pdfWertText(marke.werte[marke.werte.size() - 2]) : "/Span";
  return {{marke.von, marke.bis}, art + " " + pdfWertText(eigenschaften) + " BDC"};
}

namespace {

// What has moved leaves a state for nothing behind, and each change puts another q around all. Without this, a page
// that is changed each week would soon have more of them than programs can follow.
std::string ohneHuellen(std::string inhalt) {
  static const std::set<std::string, std::less<>> MALT{"Tj", "TJ", "'",  "\"", "Do", "sh", "f", "F",
                                                       "f*", "B",  "B*", "b",  "b*", "S",  "s"};
  struct Ebene {
    InhaltOrt q{};
    bool malt = false, eigenes = false;  // it sets a state or paints beside the levels in it
    std::string marken{};
  };
  // The first level stands for everything outside of q and has no q of its own.
  std::vector<Ebene> offen(1);
  std::vector<InhaltErsatz> ersatz;
  PdfParser parser(inhalt);
  for (PdfBefehl b; parser.befehl(b);) {
    if (b.name == "BI") return inhalt;  // where its data ends only resources tell
    if (b.name == "q") {
      offen.push_back({{b.von, b.bis}});
      continue;
    }
    Ebene& hier = offen.back();
    if (b.name != "Q") {
      const bool marke = b.name == "BMC" || b.name == "BDC" || b.name == "EMC" || b.name == "MP" || b.name == "DP";
      // Marks are kept aside, as a level may close one that was opened outside; dropping it with
      // the level would upset the balance.
      if (marke) (hier.marken += inhalt.substr(b.von, b.bis - b.von)) += ' ';
      hier.malt = hier.malt || MALT.contains(b.name);
      hier.eigenes = hier.eigenes || !marke;
      continue;
    }
    // A Q without q would change its meaning if levels around it went, so nothing is touched.
    if (offen.size() == 1) return inhalt;
    // Moved out before `pop_back`, after which `hier` refers to nothing.
    const Ebene innen = std::move(hier);
    offen.pop_back();
    if (!innen.malt) {
      // Takes out the whole level up to its Q. Replacements noted for levels inside it start
      // later, so `ersetzt` drops them.
      ersatz.push_back({{innen.q.von, b.bis}, innen.marken});
    } else if (!innen.eigenes) {
      // Only other levels and marks stand in it, so the pair saves and restores nothing: of q q 1
      // g 0 0 5 5 re f Q Q the inner pair remains.
      ersatz.push_back({innen.q, ""});
      ersatz.push_back({{b.von, b.bis}, ""});
    }
    offen.back().malt = offen.back().malt || innen.malt;
    offen.back().marken += innen.marken;
  }
  return offen.size() > 1 || ersatz.empty() ? inhalt : ersetzt(inhalt, std::move(ersatz));
}

}  // namespace

// A piece goes before the object with its index, below everything if that is negative, and on top
// if it is not less than the number of objects.
std::string umgebaut(const Inhaltsstrom& e, const InhaltUmbau& umbau) {
  const int anzahl = int(e.objekte.size());
  std::vector<InhaltErsatz> ersatz = umbau.ersatz;
  for (const int i : umbau.weg)
    if (i >= 0 && i < anzahl) entfernen(e.objekte[size_t(i)], ersatz);
  // Without pieces nothing depends on a clean state, and the content gets no q around it.
  if (umbau.stuecke.empty()) return ersetzt(e.inhalt, std::move(ersatz));

  std::string unten, oben;
  std::map<int, std::vector<std::string>> mitten;
  for (const auto& [wunsch, stuecke] : umbau.stuecke) {
    const int stelle = wunsch < 0 ? wunsch : sichereStelle(e, wunsch);
    for (const std::string& s : stuecke) {
      if (stelle < 0)
        unten += s;
      else if (stelle >= anzahl)
        oben += s;
      else
        mitten[stelle].push_back(s);
    }
  }
  for (const auto& [stelle, stuecke] : mitten) {
    const Malobjekt& o = e.objekte[size_t(stelle)];
    const size_t ort = o.bau.empty() ? o.befehl.von : o.bau[0].von;
    // The range has no length, so the piece comes before the removal of the same object, and an
    // object can be replaced at its own place.
    ersatz.push_back({{ort, ort}, einschub(e, o, stuecke)});
  }
  // A clean state around the old content: it may leave things open, or close more than it opened.
  for (const InhaltOrt& q : e.befund.ueberzaehligeQ) ersatz.push_back({q, ""});
  std::string t = unten + "q\n" + ersetzt(e.inhalt, std::move(ersatz)) + "\n" + (e.befund.offenerText ? "ET " : "");
  // One more than was left open, for the q put around the content.
  for (int i = 0; i <= e.befund.offeneQ; ++i) t += "Q ";
  return ohneHuellen(std::move(t)) + "\n" + oben;
}

// A value from sc or scn means nothing without its space, so the operator that chose the space is
// written first. That operator names itself or nothing as its space, which ends the recursion.
// Below 0 no colour was set, and the black that a page starts with applies.
std::string farbbefehle(const Inhaltsstrom& e, int farbe) {
  if (farbe < 0) return "0 g";
  const Farbbefehl& f = e.farben[size_t(farbe)];
  const std::string befehl(e.text({f.befehl.von, f.befehl.bis}));
  return f.raumBefehl < 0 || f.raumBefehl == farbe ? befehl : farbbefehle(e, f.raumBefehl) + " " + befehl;
}

// ---------------------------------------------------------------- resources

std::string ressourceDazu(const PdfObjekte& roh, PdfWert& ressourcen, std::string_view art, PdfWert wert) {
  // A category may be a reference that other pages share. It is resolved here and later stored in
  // `ressourcen` as a dictionary of its own, so theirs stay as they are.
  PdfWert liste = roh.dict(ressourcen[art]);
  if (liste.istNull()) liste = PdfWert::dict();
  for (const auto& [name, da] : liste.eintraege())
    if (da == wert) return name;
  std::string name;
  // Counts on until a name is free: with /F1 and /Neu3 present it starts at 3, finds that taken
  // and ends with /Neu4.
  for (size_t n = liste.size() + 1; name.empty() || liste.hat(name); ++n) name = "/Neu" + std::to_string(n);
  liste.setzen(name, std::move(wert));
  ressourcen.setzen(art, std::move(liste));
  return name;
}

// Makes the content of another document usable here: each resource it names is copied by `kopie`,
// entered in `ressourcen`, and the operator rewritten with the new name. The result is closed in
// itself, like the old content in `umgebaut`.
std::string uebernommen(const PdfObjekte& vonRoh, const Inhaltsstrom& von, const PdfObjekte& roh, PdfWert& ressourcen,
                        const std::function<PdfWert(const PdfWert&)>& kopie) {
  static const std::unordered_map<std::string_view, std::string_view> arten{
      {"Tf", "/Font"},     {"gs", "/ExtGState"}, {"Do", "/XObject"}, {"cs", "/ColorSpace"}, {"CS", "/ColorSpace"},
      {"scn", "/Pattern"}, {"SCN", "/Pattern"},  {"sh", "/Shading"}, {"BDC", "/Properties"}};
  // Keyed by category and old name, so that a resource used many times is copied once, while equal
  // names in different categories stay apart.
  std::map<std::pair<std::string_view, std::string>, std::string> namen;
  std::vector<InhaltErsatz> ersatz;
  PdfParser parser(von.inhalt);
  for (PdfBefehl b; parser.befehl(b);) {
    const auto art = arten.find(b.name);
    if (art == arten.end() || b.werte.empty()) continue;
    // Tf has its size behind the name; with the others the name comes last.
    PdfWert& name = b.name == "Tf" ? b.werte.front() : b.werte.back();
    const PdfWert wert = name.istName() ? ressource(vonRoh, von, art->second, name.name()) : PdfWert();
    // Leaves operators as they are that name no resource, such as scn with numbers only or cs with
    // /DeviceRGB when no entry has that name.
    if (wert.istNull()) continue;
    std::string& neu = namen[{art->second, name.name()}];
    if (neu.empty()) neu = ressourceDazu(roh, ressourcen, art->second, kopie(wert));
    name = PdfWert::name(neu);
    std::string text;
    for (const PdfWert& w : b.werte) (text += pdfWertText(w)) += ' ';
    ersatz.push_back({{b.von, b.bis}, text + b.name});
  }
  for (const InhaltOrt& q : von.befund.ueberzaehligeQ) ersatz.push_back({q, ""});
  std::string t = "q\n" + ersetzt(von.inhalt, std::move(ersatz)) + "\n" + (von.befund.offenerText ? "ET " : "");
  for (int i = 0; i <= von.befund.offeneQ; ++i) t += "Q ";
  return t + "\n";
}

// `seite` is the object number of the page. The content goes into a new stream instead of the old
// one, which other pages may still use; null for `ressourcen` leaves the page's own in place.
void seiteninhaltSetzen(PdfRoh& roh, int seite, std::string inhalt, PdfWert ressourcen) {
  PdfWert dict = PdfWert::dict({{"/Filter", PdfWert::name("/FlateDecode")}});
  const int strom = roh.neu(PdfWert::strom(std::move(dict), Bytes(flateSchreiben(inhalt, 4))));
  roh.setzen(seite, "/Contents", PdfWert::verweis(strom));
  if (!ressourcen.istNull()) roh.setzen(seite, "/Resources", std::move(ressourcen));
}

}  // namespace ostrel
