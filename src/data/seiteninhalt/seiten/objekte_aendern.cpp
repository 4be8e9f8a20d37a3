// Moves, recolours, restacks and deletes objects of pages.
#include <algorithm>
#include <cmath>

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Alpha has no place in these operators and is left out; stil() passes it on in a graphics state.
// Each channel goes from 0..255 to 0..1: 0xFF0000FF with "rg" gives 0, 0 and 1, then rg.
std::string farbbefehl(uint32_t argb, const char* befehl) {
  const Kanaele k = kanaele(argb);
  std::string t;
  for (const unsigned kanal : {k.rot, k.gruen, k.blau}) t += inhaltZahl(kanal / 255.0) + " ";
  return t + befehl + " ";
}

// Gathers the changes of one page and then enters them: aendern() for each change, eintragen()
// once at the end. The content itself is not touched here; the result is a set of objects to leave
// out and pieces to put in, filed under the object they go before. Run and page are held by
// reference and must outlive this.
class Seitenaenderung {
 public:
  Seitenaenderung(InhaltLauf& lauf, const Inhaltsseite& seite) : _lauf(lauf), _s(seite) {
    for (int i = 0; i < _s.anzahl(); ++i) _folge.push_back(i);
  }

  void aendern(const ObjektAenderung& a) {
    if (a.index < 0 || a.index >= _s.anzahl()) return;
    const Malobjekt& o = _s.strom->objekte[size_t(a.index)];
    // Such texts clip what other objects show, so they are neither changed nor deleted, and the
    // user gets a hint.
    if (o.textclip || (o.art == Malart::text && o.beschneidet)) {
      _lauf.hinweis(tr("Ein Objekt auf Seite {0} formt andere und blieb, wie es war", {_lauf.seitenname(_s.index)}));
      return;
    }
    if (a.loeschen) {
      // Deleting wins over other changes of the same object, whichever came first, as eintragen()
      // asks for it before it writes a piece.
      _geloescht.insert(a.index);
      return;
    }
    StueckWunsch& wunsch = _wuensche[a.index];
    if (a.stil) stil(*a.stil, o, wunsch.eigen);
    if (a.stil && a.stil->stapel) _stapel.emplace_back(a.index, *a.stil->stapel);
    // Several changes of one object add up in the order given: a shift and then a scaling also
    // scales the shift. Operators for style are appended, so the later colour holds.
    PdfMatrix& matrix = _matrizen[a.index];
    matrix = matrix.dann(abbildung(a));
  }

  // Objects that changed are written as pieces before the next one that stands where it stood.
  void eintragen() {
    for (const auto& [index, art] : _stapel) umstapeln(index, art);
    InhaltUmbau& umbau = _lauf.umbau(_s.index);
    const std::vector<Malobjekt>& objekte = _s.strom->objekte;
    std::vector<std::pair<int, std::string>> wartend;
    // Files all waiting pieces before the object `stelle`, or on top of the page. The exchange
    // empties the list, so that no piece is written twice.
    const auto hierhin = [&](int stelle) {
      const Malobjekt* dort = stelle == InhaltLauf::ZUOBERST ? nullptr : &objekte[size_t(stelle)];
      for (auto& [index, stueck] : std::exchange(wartend, {}))
        umbau.stuecke[stelle].push_back(inMarkenVon(*_s.strom, objekte[size_t(index)], dort, std::move(stueck)));
    };
    // Goes through the new painting order. With objects 0, 1, 2 and 0 brought to the top, the
    // order is 1, 2, 0: 0 waits, finds no object after it and lands on top. With 2 sent to the
    // bottom it is 2, 0, 1, and 2 is written before 0.
    for (const int i : _folge) {
      const bool geloescht = _geloescht.contains(i), geaendert = _wuensche.contains(i);
      if (geloescht || geaendert) umbau.weg.insert(i);
      if (geaendert && !geloescht) {
        StueckWunsch& wunsch = _wuensche[i];
        if (_matrizen[i] != PdfMatrix()) {
          wunsch.davor = inhaltMatrix(_matrizen[i]);
          // In front of the object's own operators, so that a colour chosen for it still overrides
          // the pattern that moves along.
          wunsch.eigen.insert(0, _lauf.mitgehendeMuster(_s, objekte[size_t(i)], _matrizen[i]));
        }
        wartend.emplace_back(i, stueck(*_s.strom, objekte[size_t(i)], wunsch));
      }
      // An object that was restacked no longer marks a place, since its old one in the content is
      // not where it belongs now. One that was only changed or deleted still does.
      if (!_umgestapelt.contains(i)) hierhin(i);
    }
    hierhin(InhaltLauf::ZUOBERST);
  }

 private:
  // About the anchor, in the coordinates of the page.
  PdfMatrix abbildung(const ObjektAenderung& a) const {
    // Keeps the anchor in place, apart from the shift: with factor 2, anchor 100 and dx 5 the last
    // term is -95, so 100 goes to 105 and 110 to 125.
    PdfMatrix m{a.faktor, 0, 0, a.faktor, a.anker.x * (1 - a.faktor) + a.dx, a.anker.y * (1 - a.faktor) + a.dy};
    // A whole matrix replaces factor, anchor and shift.
    if (a.matrix) {
      const std::array<double, 6>& z = *a.matrix;
      m = {z[0], z[1], z[2], z[3], z[4], z[5]};
    }
    const PdfPunkt u = _s.ursprung;
    // Changes count from the origin of the visible page, the content from its own: there, apply,
    // and back.
    return PdfMatrix::verschiebung(-u.x, -u.y).dann(m).dann(PdfMatrix::verschiebung(u.x, u.y));
  }

  void stil(const ObjektStil& stil, const Malobjekt& o, std::string& eigen) {
    PdfWert zustand = PdfWert::dict();
    if (stil.linie) {
      eigen += farbbefehl(*stil.linie, "RG");
      zustand.setzen("/CA", kanaele(*stil.linie).alpha / 255.0);
    }
    if (stil.flaeche) {
      eigen += farbbefehl(*stil.flaeche, "rg");
      zustand.setzen("/ca", kanaele(*stil.flaeche).alpha / 255.0);
    }
    if (stil.breite) {
      // The object's matrix scales its lines, too. Under a scaling by 2 the determinant is 4, so a
      // width of 3 is written as 1.5. A matrix without area would mean a division by zero and
      // leaves the width as it is.
      const double massstab = std::sqrt(std::fabs(o.matrix.determinante()));
      eigen += inhaltZahl(massstab > 0 ? *stil.breite / massstab : *stil.breite) + " w ";
    }
    if (stil.mischen) zustand.setzen("/BM", PdfWert::name("/" + std::string(pdfVon(*stil.mischen))));
    // Without alpha or blend mode the page needs no new resource; otherwise one state holds them
    // all.
    if (zustand.size() == 0) return;
    eigen += ressourceDazu(_lauf.roh(), _lauf.ressourcen(_s.index), "/ExtGState", std::move(zustand)) + " gs ";
  }

  void umstapeln(int index, int art) {
    const auto ort = std::ranges::find(_folge, index);
    const int j = int(ort - _folge.begin()), letzte = int(_folge.size()) - 1;
    _folge.erase(ort);
    // 0 is the bottom, 1 a step down, 2 a step up, anything else the top. The target counts in the
    // list without the object: from 0, 1, 2, 3 a step up for 1 gives 0, 2, 1, 3. Steps past either
    // end stay there.
    const int ziel = art == 0 ? 0 : art == 1 ? std::max(j - 1, 0) : art == 2 ? std::min(j + 1, letzte) : letzte;
    _folge.insert(_folge.begin() + ziel, index);
    _umgestapelt.insert(index);
  }

  InhaltLauf& _lauf;
  const Inhaltsseite& _s;
  std::vector<int> _folge{};  // the painting order
  std::set<int> _geloescht{}, _umgestapelt{};
  std::map<int, StueckWunsch> _wuensche{};
  std::map<int, PdfMatrix> _matrizen{};
  std::vector<std::pair<int, int>> _stapel{};
};

constexpr int UNSICHTBAR = 3;  // text that is not painted

bool istErkannterText(const Malobjekt& o) {
  if (o.art == Malart::text) return o.textstand.modus == UNSICHTBAR;
  // A form counts if all it holds is such text, at any depth. An empty one has to be excluded, as
  // all_of would accept it.
  return o.art == Malart::formular && o.kinder && !o.kinder->objekte.empty() &&
         std::ranges::all_of(o.kinder->objekte, istErkannterText);
}

// What was recognised on a scan goes where its picture goes: nobody sees it, and everybody could still read it.
std::vector<ObjektAenderung> mitErkanntemText(const std::vector<Malobjekt>& objekte,
                                              const std::vector<ObjektAenderung>& aenderungen) {
  std::set<int> gemeinte;
  // Texts that have a change of their own do not get the picture's on top.
  for (const ObjektAenderung& a : aenderungen) gemeinte.insert(a.index);
  std::vector<ObjektAenderung> aus = aenderungen;
  for (int i = 0; i < int(objekte.size()); ++i) {
    const Malobjekt& text = objekte[size_t(i)];
    if (gemeinte.contains(i) || !istErkannterText(text)) continue;
    const auto darunter = [&](int n) {
      // The indices come from the caller and are checked here, before aendern() does so. The
      // middle of the text decides, as its edges may stick out of the picture.
      return n >= 0 && n < int(objekte.size()) && objekte[size_t(n)].art == Malart::bild &&
             objekte[size_t(n)].grenzen.enthaelt(text.grenzen.mitte());
    };
    const auto bild = std::ranges::find_if(aenderungen, darunter, &ObjektAenderung::index);
    // A change with a style is not handed on, so the text stays as it is.
    if (bild == aenderungen.end() || bild->stil) continue;
    bool bleibt = false;  // another picture there shows it, too: scans may have several layers
    for (int n = 0; n < int(objekte.size()) && !bleibt; ++n) bleibt = !gemeinte.contains(n) && darunter(n);
    if (bleibt) continue;
    // The copy keeps anchor, factor and deletion, so that text and picture move about the same
    // point or go together.
    aus.push_back(*bild);
    aus.back().index = i;
  }
  return aus;
}

}  // namespace

void objekteAendern(InhaltLauf& lauf, const std::map<int, std::vector<ObjektAenderung>>& aenderungen) {
  for (const auto& [index, liste] : aenderungen) {
    if (liste.empty() || index < 0 || index >= lauf.seitenzahl()) continue;
    // Has to live until eintragen(), which reads the objects through a reference.
    const Inhaltsseite seite = lauf.seite(index);
    // Checked before anything is entered for this page; pages earlier in the map have theirs
    // already.
    if (!seite.unpassend.empty())
      throw ZustandFehler(tr("Die Objekte der Seite {0} lassen sich nicht ändern", {lauf.seitenname(index)}));
    Seitenaenderung aenderung(lauf, seite);
    for (const ObjektAenderung& a : mitErkanntemText(seite.strom->objekte, liste)) aenderung.aendern(a);
    aenderung.eintragen();
  }
}

}  // namespace ostrel
