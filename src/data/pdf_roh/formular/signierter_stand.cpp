/*
 * Compares two states of one PDF by walking pairs of values, one from each state, from a worklist
 * until it is empty or a pair differs. For the pages, the walk starts at what each page draws and
 * then checks the places of the fields; for the whole file, it starts at the root and filters out
 * new signatures on the way. Pairs of object numbers are remembered and count as equal when met
 * again. That holds only as long as nothing has differed, so a comparison that returned false must
 * not be used further.
 */
#include "data/pdf_roh/formular/signierter_stand.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <utility>

#include "data/pdf_roh/formular/pdf_felder.h"

namespace ostrel {
namespace {

// Later versions are appended. Some programs append what has not changed, too.
class Vergleich {
 public:
  Vergleich(const PdfDatei& damals, const PdfDatei& jetzt) : _damals(damals), _jetzt(jetzt) {}

  bool gleich(const PdfSeite& damals, const PdfSeite& jetzt) {
    if (damals.nummer != jetzt.nummer) return false;
    // This replaces the worklist, while `_gesehen` lives on from page to page, so a font that
    // several pages share is compared once.
    _offen = {{inhalt(_damals, damals), inhalt(_jetzt, jetzt)},
              {sichtbares(damals), sichtbares(jetzt)},
              {damals.dict["/Rotate"], jetzt.dict["/Rotate"]}};
    const PdfWert alle = _damals.dict(damals.dict["/Resources"]), da = _jetzt.dict(jetzt.dict["/Resources"]);
    for (const auto& [art, namen] : alle.eintraege())  // names that were added draw nothing
      for (const auto& [name, wert] : _damals.dict(namen).eintraege())
        if (art != "/Properties") _offen.push_back({wert, _jetzt.dict(da[art])[name]});
    return allesGleich();
  }

  // The whole file, without what a signature adds to it.
  bool gleichBisAufSignaturen() {
    // The pictures of new signatures must be known before the walk starts, because the filter for
    // /Annots asks for them.
    _ganz = true;
    for (const UnterschriebenesFeld& f : unterschriebeneFelder(_jetzt))
      if (neuSigniert(PdfWert::verweis(f.nummer))) _bilder.insert(bild(f.feld));
    // 0 stands for an appearance without a reference. Left in, it would make new stamps without a
    // picture pass as signatures.
    _bilder.erase(0);
    _offen = {{_damals.wurzel(), _jetzt.wurzel()}};
    return allesGleich();
  }

  // Values may change, and signatures may be added. But a price beside another label says something else.
  bool felderAmPlatz(const PdfSeite& damals, const PdfSeite& jetzt) const {
    const std::vector<PdfWert> vorher = felder(_damals, damals), nachher = felder(_jetzt, jetzt);
    const auto blieb = [&](const PdfWert& feld) {
      if (!feld.istVerweis()) return true;
      const PdfWert a = _damals.array(_damals.dict(feld)["/Rect"]), b = _jetzt.array(_jetzt.dict(feld)["/Rect"]);
      // Each coordinate is compared by itself: 100 against 100.8 has stayed, 100 against 101.5 has
      // moved. Missing coordinates count as 0.
      for (size_t i = 0; i < 4; ++i)
        if (std::fabs(_damals.zahl(a[i]).value_or(0) - _jetzt.zahl(b[i]).value_or(0)) > GERUNDET) return false;
      // The order of the fields may change; the reference itself has to be there still.
      return std::ranges::count(nachher, feld) > 0;
    };
    return vorher.size() == nachher.size() && std::ranges::all_of(vorher, blieb);
  }

 private:
  static constexpr double GERUNDET = 1;  // points
  struct Paar {
    PdfWert damals, jetzt;
  };

  // Wraps a single stream in a list, so that 4 0 R and [4 0 R] compare as the same content.
  static PdfWert inhalt(const PdfDatei& datei, const PdfSeite& s) {
    const PdfWert stroeme = datei.array(s.dict["/Contents"]);
    return stroeme.size() ? stroeme : PdfWert::liste({s.dict["/Contents"]});
  }

  static std::vector<PdfWert> felder(const PdfDatei& datei, const PdfSeite& s) {
    std::vector<PdfWert> aus;
    for (const PdfWert& a : datei.array(s.dict["/Annots"]).liste())
      if (datei.wert(a, "/Subtype").istName("/Widget") && !datei.geerbt(datei.dict(a), "/FT").istName("/Sig"))
        aus.push_back(a);
    return aus;
  }

  // Returns a reference into the page's dictionary, so the page must outlive it.
  static const PdfWert& sichtbares(const PdfSeite& s) {
    return s.dict[s.dict.hat("/CropBox") ? "/CropBox" : "/MediaBox"];
  }

  bool allesGleich() {
    while (!_offen.empty()) {
      // Taken out before the comparison, which appends to `_offen` and may move its elements.
      const Paar p = std::move(_offen.back());
      _offen.pop_back();
      if (!gleich(p)) return false;
    }
    return true;
  }

  // A field that was signed since. What was a field of another kind, or signed before, stays to be compared.
  bool neuSigniert(const PdfWert& feld) const {
    const auto unterschrieben = [&](const PdfDatei& datei) {
      const PdfWert f = datei.dict(feld);
      return datei.geerbt(f, "/FT").istName("/Sig") && datei.dict(datei.geerbt(f, "/V")).hat("/Contents");
    };
    const PdfWert vorher = _damals.dict(feld);
    // The field is looked up by the same number in both files. An empty signature field that was
    // there before counts as newly signed, just like one that did not exist.
    return feld.istVerweis() && unterschrieben(_jetzt) && !unterschrieben(_damals) &&
           (vorher.istNull() || _damals.geerbt(vorher, "/FT").istName("/Sig"));
  }

  int bild(const PdfWert& annotation) const { return _jetzt.dict(annotation["/AP"])["/N"].verweis(); }

  // Signatures can be shown on further pages, too: by the very picture that their field has.
  bool zeigtNeueSignatur(const PdfWert& annotation) const {
    const PdfWert a = _jetzt.dict(annotation);
    // All of this must hold: the annotation is new, it is a stamp, and it shares its picture with
    // a new signature.
    return annotation.istVerweis() && _damals.dict(annotation).istNull() && a["/Subtype"].istName("/Stamp") &&
           _bilder.contains(bild(a));
  }

  // Runs on the lists of both states, so a field that was empty then and is signed now drops out
  // on both sides. An empty result becomes null: a page that had no /Annots equals one that now
  // has just a new signature.
  PdfWert ohneNeueSignaturen(const PdfDatei& datei, const PdfWert& felder) const {
    std::vector<PdfWert> aus = datei.array(felder).liste();
    std::erase_if(aus, [&](const PdfWert& f) { return neuSigniert(f) || zeigtNeueSignatur(f); });
    return aus.empty() ? PdfWert() : PdfWert::liste(std::move(aus));
  }

  // An entry as it is compared with that of the other state.
  PdfWert eintrag(const PdfDatei& datei, std::string_view schluessel, const PdfWert& wert) const {
    if (!_ganz) return wert;
    // Null on both sides, so these entries may appear, change or go.
    if (schluessel == "/Perms" || schluessel == "/DSS" || schluessel == "/Extensions") return {};
    if (schluessel == "/Annots" || schluessel == "/Kids") return ohneNeueSignaturen(datei, wert);
    if (schluessel != "/AcroForm") return wert;
    const PdfWert form = datei.dict(wert);
    // Of the form, the fields and /XFA count. A /SigFlags that signing adds makes no difference.
    return PdfWert::liste({ohneNeueSignaturen(datei, form["/Fields"]), form["/XFA"]});
  }

  // What they consist of is left in `_offen`: files may nest it deeper than functions can.
  bool gleich(const Paar& p) {
    const int n = p.damals.verweis(), m = p.jetzt.verweis();
    // Noted before its parts are compared, so objects that refer to each other do not go round
    // forever.
    if (n && m && !_gesehen.emplace(n, m).second) return true;
    const PdfWert a = _damals.aufloesen(p.damals), b = _jetzt.aufloesen(p.jetzt);
    if (a.istListe() && b.istListe()) {
      if (a.size() != b.size()) return false;
      for (size_t i = 0; i < a.size(); ++i) _offen.push_back({a[i], b[i]});
      return true;
    }
    // A missing number equals 0, as with /Rotate, and 300 equals 300.0.
    if ((a.istNull() || a.istZahl()) && (b.istNull() || b.istZahl())) return std::fabs(a.zahl(0) - b.zahl(0)) < 1e-3;
    const bool stroeme = a.istStrom() && b.istStrom();
    if (!stroeme && !(a.istDict() && b.istDict())) return a == b;
    // The same number at the same place in the file means that nothing newer was appended, so the
    // data need no decoding. The dictionary is still walked, since objects it refers to may have
    // newer versions.
    const bool hierGeblieben = n && n == m && _damals.ort(n) == _jetzt.ort(m);
    if (stroeme && !hierGeblieben && !datenGleich(a, b)) return false;
    const auto vergleichen = [&](const std::string& schluessel) {
      if (unwichtig(schluessel)) return;
      _offen.push_back({eintrag(_damals, schluessel, a[schluessel]), eintrag(_jetzt, schluessel, b[schluessel])});
    };
    for (const auto& e : a.eintraege()) vergleichen(e.first);
    // Entries that were added are compared with null, so they are noticed too.
    for (const auto& e : b.eintraege())
      if (!a.hat(e.first)) vergleichen(e.first);
    return true;
  }

  bool datenGleich(const PdfWert& a, const PdfWert& b) const {
    // 256 MiB for each decoded stream.
    constexpr size_t hoechstens = 256 << 20;
    const PdfInhalt x = _damals.dekodiert(a, hoechstens), y = _jetzt.dekodiert(b, hoechstens);
    return x.ganz == y.ganz && x.bildfilter == y.bildfilter && x.bytes.text() == y.bytes.text();
  }

  // How data are packed, and what ties things to the rest of the document.
  static bool unwichtig(std::string_view schluessel) {
    // Skipped at every depth. Following /Parent would lead from one page into the whole page tree.
    static constexpr std::array<std::string_view, 10> NAMEN{
        "/Length",        "/Filter", "/DecodeParms", "/Parent",    "/StructParent",
        "/StructParents", "/OC",     "/Metadata",    "/PieceInfo", "/LastModified"};
    return std::ranges::find(NAMEN, schluessel) != NAMEN.end();
  }

  const PdfDatei& _damals;
  const PdfDatei& _jetzt;
  bool _ganz = false;
  std::set<int> _bilder{};  // of new signatures
  std::vector<Paar> _offen{};
  std::set<std::pair<int, int>> _gesehen{};
};

}  // namespace

bool zeichnetDasselbe(const PdfDatei& damals, const PdfDatei& jetzt) {
  Vergleich v(damals, jetzt);
  // Stops at the first page that differs, and different numbers of pages are unequal.
  return std::ranges::equal(damals.seiten(), jetzt.seiten(), [&](const PdfSeite& a, const PdfSeite& b) {
    return v.gleich(a, b) && v.felderAmPlatz(a, b);
  });
}

bool nurSigniert(const PdfDatei& damals, const PdfDatei& jetzt) {
  // A comparison of its own, because the pairs seen while comparing pages were not judged by the
  // same rules.
  return Vergleich(damals, jetzt).gleichBisAufSignaturen();
}

}  // namespace ostrel
