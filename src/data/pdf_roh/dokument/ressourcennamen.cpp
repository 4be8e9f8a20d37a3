/*
 * Replaces resource names that contain redacted text, in the dictionaries that define them and in
 * the contents that use them. The constructor walks every object once, gathers the names, notes
 * which objects are contents or hold names, and fixes the replacements. After that the tables no
 * longer change, and `ohne` rewrites one object at a time against them. A name must change in all
 * places or in none, so a single content that cannot be decoded in full empties the table, and
 * `ohne` then returns nothing for every object.
 */
#include "data/pdf_roh/dokument/ressourcennamen.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"

namespace ostrel {
namespace {

constexpr size_t GROESSTER_INHALT = size_t{1} << 28;
constexpr int TIEFE = 30;
constexpr std::string_view ARTEN[] = {"/XObject", "/Font",    "/ExtGState", "/ColorSpace",
                                      "/Pattern", "/Shading", "/Properties"};
// The blanks at both ends let a search for " Tf " match whole operators only; without them "f",
// which fills a path, would be found inside "Tf".
constexpr std::string_view BEFEHLE = " Do Tf gs cs CS scn SCN sh BDC DP ";  // that take such a name

bool istArt(std::string_view schluessel) { return std::ranges::find(ARTEN, schluessel) != std::end(ARTEN); }

// Colour spaces that the format itself names, and fonts that programs know by these names.
bool istVorgegeben(std::string_view name) {
  return name.starts_with("/Default") || name.starts_with("/Device") || name == "/Pattern" || name == "/Helv" ||
         name == "/ZaDb";
}

}  // namespace

Ressourcennamen::Ressourcennamen(const PdfObjekte& roh, const GeschwaerzterText& text) : _roh(roh) {
  std::set<std::string> alle;
  for (const int n : roh.nummern()) {
    const PdfWert w = roh.objekt(n);
    // Forms and tiling patterns carry content of their own, and no /Contents points to them; their
    // /BBox gives them away.
    if (w.istStrom() && w.hat("/BBox")) _inhalte.insert(n);
    finden(w, alle);
  }
  int nummer = 0;
  for (const std::string& name : alle) {
    if (istVorgegeben(name) || !text.stehtIn(pdfNamenText(name))) continue;
    std::string neu;
    // The number only grows and skips names that the file has already, replaced or not: with /N1
    // and /N2 in use the first new name is /N3. So no two names ever fall together.
    do neu = "/N" + std::to_string(++nummer);
    while (alle.contains(neu));
    _neue[name] = neu;
  }
  // Where one content cannot be read to its end, it would no longer find what it paints.
  const auto lesbar = [&](int n) {
    const PdfWert w = roh.objekt(n);
    return !w.istStrom() || roh.dekodiert(w, GROESSTER_INHALT).ganz;
  };
  if (!_neue.empty() && !std::ranges::all_of(_inhalte, lesbar)) _neue.clear();
}

// Takes one stream, a list of them, or a reference to such a list. In the last case the number of
// the list gets in as well, which does no harm: the users of `_inhalte` pass over what is no
// stream.
void Ressourcennamen::inhaltDazu(const PdfWert& stroeme) {
  if (stroeme.istVerweis()) _inhalte.insert(stroeme.verweis());
  for (const PdfWert& teil : _roh.array(stroeme).liste()) _inhalte.insert(teil.verweis());
}

// Goes through direct values only. What stands behind a reference has its turn in the
// constructor's loop over all objects; the limit on depth guards the stack.
void Ressourcennamen::finden(const PdfWert& w, std::set<std::string>& namen, int tiefe) {
  if (tiefe > TIEFE) return;
  for (const PdfWert& teil : w.liste()) finden(teil, namen, tiefe + 1);
  for (const auto& [schluessel, wert] : w.eintraege()) {
    if (schluessel == "/Contents") inhaltDazu(wert);
    if (schluessel == "/CharProcs")
      for (const auto& [zeichen, bild] : _roh.dict(wert).eintraege()) inhaltDazu(bild);
    if (schluessel == "/Resources" || schluessel == "/DR") {
      // An object seen by itself does not tell what it is for. With "/XObject 12 0 R" object 12 is
      // noted here, so that `ohne` later knows its keys are names to replace.
      if (wert.istVerweis()) _rollen[wert.verweis()] = Rolle::ressourcen;
      const PdfWert ressourcen = _roh.dict(wert);
      for (const std::string_view art : ARTEN) {
        if (ressourcen[art].istVerweis()) _rollen[ressourcen[art].verweis()] = Rolle::namen;
        for (const auto& [name, dort] : _roh.dict(ressourcen[art]).eintraege()) namen.insert(name);
      }
    }
    finden(wert, namen, tiefe + 1);
  }
}

std::optional<PdfWert> Ressourcennamen::ohne(int nummer, const PdfWert& alt) const {
  if (_neue.empty()) return {};
  const auto rolle = _rollen.find(nummer);
  // The dictionary comes first, for a stream as well; its data are decoded only where the
  // constructor noted a content.
  PdfWert neu = umbenannt(alt, rolle == _rollen.end() ? Rolle::sonst : rolle->second);
  if (neu.istStrom() && _inhalte.contains(nummer)) {
    const std::string inhalt(_roh.dekodiert(neu, GROESSTER_INHALT).bytes.text());
    if (const std::string anders = umbenannt(inhalt); anders != inhalt) {
      PdfWert dict = neu.stromDict();
      // The new data are deflated once, without a predictor: the old filters and their parameters
      // would no longer fit them.
      dict.entfernen("/DecodeParms");
      dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
      return PdfWert::strom(std::move(dict), Bytes(flateSchreiben(anders)));
    }
  }
  return neu == alt ? std::nullopt : std::optional(std::move(neu));
}

PdfWert Ressourcennamen::umbenannt(const PdfWert& w, Rolle rolle, int tiefe) const {
  PdfWert aus = w;
  if (tiefe > TIEFE) return aus;
  for (size_t i = 0; i < w.liste().size(); ++i)
    if (PdfWert neu = umbenannt(w[i], Rolle::sonst, tiefe + 1); neu != w[i]) aus.listeAendern()[i] = std::move(neu);
  for (const auto& [schluessel, wert] : w.eintraege()) {
    // The role travels down by one level at a time: /Resources makes its value `ressourcen`,
    // /XObject within that makes `namen`, and only there are keys replaced. The same word as a key
    // elsewhere stays.
    const Rolle darin = schluessel == "/Resources" || schluessel == "/DR"  ? Rolle::ressourcen
                        : rolle == Rolle::ressourcen && istArt(schluessel) ? Rolle::namen
                                                                           : Rolle::sonst;
    // Fields name the font of their text in a piece of content.
    PdfWert neu = schluessel == "/DA" && wert.istZeichenkette() ? PdfWert::bytes(umbenannt(wert.bytes()))
                                                                : umbenannt(wert, darin, tiefe + 1);
    const auto name = rolle == Rolle::namen ? _neue.find(schluessel) : _neue.end();
    if (name == _neue.end() && neu == wert) continue;
    if (name != _neue.end()) aus.entfernen(schluessel);
    aus.setzen(name == _neue.end() ? schluessel : name->second, std::move(neu));
  }
  return aus;
}

// Only commands whose name changes are written anew; all bytes between them stay as they were.
std::string Ressourcennamen::umbenannt(const std::string& inhalt) const {
  std::vector<InhaltErsatz> ersatz;
  const auto neu = [&](PdfWert& w) {
    const auto name = w.istName() ? _neue.find(w.name()) : _neue.end();
    if (name == _neue.end()) return false;
    w = PdfWert::name(name->second);
    return true;
  };
  PdfParser parser(inhalt);
  PdfBefehl b;
  while (parser.befehl(b)) {
    if (b.name == "BI") {
      PdfWert& bild = b.werte.front();
      std::string kopf = "BI";
      bool anders = false;
      // The entries are copied, since `neu` changes the value in place. The replaced stretch ends
      // where the image data begin, so these are never touched.
      for (auto [schluessel, wert] : std::vector(bild.eintraege())) {
        if (schluessel == "/CS" || schluessel == "/ColorSpace") anders = neu(wert) || anders;
        kopf += " " + schluessel + " " + pdfWertText(wert);
      }
      if (anders) ersatz.push_back({{b.von, b.datenVon}, kopf + " ID "});
      continue;
    }
    // The name is the last value, except before the size of a font: in "/F1 12 Tf" it is the first
    // of two, in "/OC /MC0 BDC" the tag /OC stays and /MC0 is looked up.
    const size_t dahinter = b.name == "Tf" ? 2 : 1;  // a size follows
    if (b.werte.size() < dahinter || BEFEHLE.find(" " + b.name + " ") == BEFEHLE.npos ||
        !neu(b.werte[b.werte.size() - dahinter]))
      continue;
    std::string text;
    for (const PdfWert& w : b.werte) text += pdfWertText(w) + " ";
    ersatz.push_back({{b.von, b.bis}, text + b.name});
  }
  // The operator may stand in the next stream of the page.
  std::string rest;
  // Which command these last values belong to is not known here, so each name among them that has
  // a replacement gets it.
  bool anders = false;
  for (PdfWert& w : b.werte) {
    anders = neu(w) || anders;
    rest += pdfWertText(w) + " ";
  }
  if (anders) ersatz.push_back({{b.von, inhalt.size()}, rest});
  return ersatz.empty() ? inhalt : ersetzt(inhalt, std::move(ersatz));
}

}  // namespace ostrel
