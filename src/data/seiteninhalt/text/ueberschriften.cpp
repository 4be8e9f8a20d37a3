/*
 * Picks the headings of a document out of its lines by font size, weight and numbering. For each
 * page, a job of the engine lets Zeilenleser put the lines together: first those of the page's
 * layout, then what is left among the characters, sorted by their first character. Once the pages
 * are read, ueberschriftenAusZeilen runs in the background, because the basic font size and the
 * running heads show only when the lines of the pages are seen together. Auswahl decides on each
 * line, ordnen sorts the choice of a page, and size and numbering give the depth.
 */
#include "data/seiteninhalt/text/ueberschriften.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/dokument.h"
#include "engine/textlesung.h"
#include "grund/fehler.h"
#include "grund/muster.h"

namespace ostrel {

namespace {

constexpr int MEISTE_SEITEN = 400;

// A line of text as it looks on its page.
struct Schriftzeile {
  bool fett = false;
  double groesse = 0;
  std::optional<double> oben{};  // like all places, from the lower left corner of the visible box
  int seite = 0;
  std::string text{};
  double links = 1e9, rechts = -1e9;
};

// The lines of the page, and those of the forms that it shows, which are put together letter by letter.
class Zeilenleser {
 public:
  Zeilenleser(FPDF_PAGE seite, int nummer)
      : _texte(seite, Objekttexte::Lesart::lesbar),
        _text(_texte.seite()),
        _nummer(nummer),
        _ursprung(seitenUrsprung(seite)) {
    for (const Seitenaufbau& aufbau : seitenaufbau(seite, _texte, {})) {
      std::map<int, std::string> nummern;  // "2." can be a line of its own: it belongs to the title
      for (const Seitenaufbau::Zeile& z : aufbau.zeilen()) {
        for (const Textstueck& s : z.stuecke) _eigene.insert(s.objekt);
        const std::string text = getrimmt(z.text);
        if (z.eintrag >= 0 && istListenzeichen(zuUtf32(text)))
          nummern[z.eintrag] = text + " ";
        else
          zeile(z, nummern[int(&z - aufbau.zeilen().data())]);
      }
    }
  }

  // Call it once: it moves the lines out. Characters of objects that the layout has told are
  // skipped, but they end a line that is being read, so that text on both sides of them does not
  // run together.
  std::vector<Schriftzeile> lesen() {
    for (int i = 0, n = std::max(0, FPDFText_CountChars(_text)); i < n; ++i) {
      if (const FPDF_PAGEOBJECT o = FPDFText_GetTextObject(_text, i); o && _eigene.contains(o))
        abschliessen();
      else
        zeichen(i);
    }
    abschliessen();
    std::vector<Schriftzeile> aus;
    for (auto& [ort, z] : _zeilen) aus.push_back(std::move(z));
    return aus;
  }

 private:
  struct Aussehen {
    double massstab = 1;  // of the raw font size
    bool fett = false;
  };

  // PDFium knows no weight of the standard fonts: their names tell it.
  Aussehen aussehen(FPDF_PAGEOBJECT objekt) {
    const auto [ort, neu] = _aussehen.try_emplace(objekt);
    if (neu && objekt) {
      FS_MATRIX m;
      // The raw size does not contain the object's matrix: size 1 under a matrix with d = 12
      // appears as 12.
      if (FPDFPageObj_GetMatrix(objekt, &m) && std::hypot(m.c, m.d) > 0) ort->second.massstab = std::hypot(m.c, m.d);
      const FPDF_FONT schrift = FPDFTextObj_GetFont(objekt);
      const auto [fett, unbekannt] = _fett.try_emplace(schrift);
      if (unbekannt && schrift) fett->second = schriftStil(schrift).fett;
      ort->second.fett = fett->second;
    }
    return ort->second;
  }

  void zeile(const Seitenaufbau::Zeile& z, const std::string& nummer) {
    const std::vector<Objekttexte::Zeichen> alle = _texte.zeichen(z.stuecke);
    double groessen = 0;
    int fette = 0, anzahl = 0;
    for (const Objekttexte::Zeichen& c : alle) {
      if (c.zeichen == ' ') continue;
      const Textstueck& s = z.stuecke[size_t(c.stueck)];
      groessen += s.groesse;
      fette += aussehen(s.objekt).fett || FPDFText_GetFontWeight(_text, c.ort) >= 600;
      ++anzahl;
    }
    // Blanks do not count, so a line of blanks alone ends here, before the division and before
    // front() could meet an empty list.
    if (anzahl == 0) return;
    const PdfRechteck box = rahmen(z.stuecke);
    _zeilen.emplace(alle.front().ort, Schriftzeile{fette * 2 > anzahl, groessen / anzahl, box.oben - _ursprung.y,
                                                   _nummer, nummer + verbunden(woerter(z.text), " "),
                                                   box.links - _ursprung.x, box.rechts - _ursprung.x});
  }

  void zeichen(int i) {
    const std::optional<char32_t> gelesen = _texte.gelesen(i);
    if (!gelesen) return;
    // Moves on until the line has its first content: this index is its key in _zeilen.
    if (_inhalt.empty()) _anfang = i;
    const char32_t c = *gelesen;
    if (c == '\n' || c == '\r') return abschliessen();
    if (c != 0) _inhalt += c;
    if (c == ' ') return;
    const Aussehen a = aussehen(FPDFText_GetTextObject(_text, i));
    _groessen += FPDFText_GetFontSize(_text, i) * a.massstab;
    if (a.fett || FPDFText_GetFontWeight(_text, i) >= 600) ++_fette;
    ++_anzahl;
    double links = 0, rechts = 0, unten = 0, oben = 0;
    if (!FPDFText_GetCharBox(_text, i, &links, &rechts, &unten, &oben)) return;
    _oben = std::max(_oben.value_or(oben), oben);
    _links = std::min(_links, links), _rechts = std::max(_rechts, rechts);
  }

  void abschliessen() {
    std::string text = verbunden(woerter(zuUtf8(_inhalt)), " ");
    // Without a counted character there is no mean size. What has been gathered is reset in either
    // case, so that the next line starts empty.
    if (!text.empty() && _anzahl > 0) {
      if (_oben) *_oben -= _ursprung.y;
      _zeilen.emplace(_anfang, Schriftzeile{_fette * 2 > _anzahl, _groessen / _anzahl, _oben, _nummer, std::move(text),
                                            _links - _ursprung.x, _rechts - _ursprung.x});
    }
    _inhalt.clear();
    _oben.reset();
    _links = 1e9, _rechts = -1e9;
    _groessen = 0;
    _fette = _anzahl = 0;
  }

  // Has to stand before _text, which is a handle that this member owns and is fetched from it
  // during construction.
  const Objekttexte _texte;
  const FPDF_TEXTPAGE _text;
  int _nummer;
  PdfPunkt _ursprung;
  std::map<int, Schriftzeile> _zeilen{};  // by their first character among those of the page
  std::unordered_set<FPDF_PAGEOBJECT> _eigene{};
  std::unordered_map<FPDF_PAGEOBJECT, Aussehen> _aussehen{};
  std::unordered_map<FPDF_FONT, bool> _fett{};
  std::u32string _inhalt{};  // of the line that is being read, like all below
  std::optional<double> _oben{};
  double _links = 1e9, _rechts = -1e9;
  double _groessen = 0;
  int _fette = 0, _anzahl = 0, _anfang = 0;
};

// The font size that most of the text has.
double grundgroesse(const std::vector<Schriftzeile>& zeilen) {
  // The median of the sizes, weighted by characters, of which a line gives at most 200. With 150
  // characters in size 10 and 100 in size 14, half is 125, and size 10 passes it first. `zeilen`
  // must not be empty; the last return is for lines without any characters.
  std::vector<std::pair<double, size_t>> groessen;  // with the number of characters
  size_t alle = 0;
  for (const Schriftzeile& z : zeilen) {
    groessen.emplace_back(z.groesse, std::min<size_t>(utf16Laenge(z.text), 200));
    alle += groessen.back().second;
  }
  std::ranges::sort(groessen);
  size_t davor = 0;
  for (const auto& [groesse, anzahl] : groessen)
    if ((davor += anzahl) > alle / 2) return groesse;
  return groessen.back().first;
}

class Auswahl {
 public:
  Auswahl(const std::vector<Schriftzeile>& zeilen, int seitenzahl)
      : _grundgroesse(grundgroesse(zeilen)), _seitenzahl(seitenzahl) {
    if (seitenzahl > 3)
      for (const Schriftzeile& z : zeilen) _vorkommen[z.text].insert(z.seite);
  }

  // The line must be one of those given to the constructor, or at() throws in documents of more
  // than 3 pages.
  bool istUeberschrift(const Schriftzeile& z) const {
    const size_t laenge = utf16Laenge(z.text);
    // With a basic size of 10, a line of 13 is large. A bold one of 10 passes the next check, too,
    // but then needs a number at its beginning.
    const bool gross = z.groesse >= 1.2 * _grundgroesse;
    if (laenge < 2 || laenge > 120 || !(gross || (z.fett && z.groesse >= 0.95 * _grundgroesse))) return false;
    // Counts pages, not repetitions on one page: of 10 pages, a text on 5 is dropped and one on 2
    // stays.
    if (_seitenzahl > 3 && double(_vorkommen.at(z.text).size()) > 0.3 * _seitenzahl) return false;  // a running head
    // Two letters, with anything between them: "12 / 34" is no heading, however large.
    static const Muster buchstaben("[A-Za-zÄÖÜäöüß][^A-Za-zÄÖÜäöüß]*[A-Za-zÄÖÜäöüß]");
    // Such as "§ 5a Text", "2.1 Text", "A. Text" or "IV. Text"; something has to follow the
    // number.
    static const Muster nummeriert("^(§ ?\\d+[a-z]?|\\d+(\\.\\d+)*\\.?|[A-Z]\\.|[IVX]+\\.)\\s+\\S");
    const std::u16string text = zuUtf16(z.text);
    return buchstaben.suchen(text) && (gross || nummeriert.suchen(text));
  }

 private:
  double _grundgroesse;
  int _seitenzahl;
  std::map<std::string, std::set<int>> _vorkommen{};
};

int nummerntiefe(const std::string& text) {
  // The last dot stays outside of the group: "2.1.3 Text" gives 2, "2. Text" gives 0, like a text
  // without a number.
  static const Muster nummer("^(\\d+(?:\\.\\d+)*)\\.?\\s");
  const std::vector<std::string> teile = nummer.teile(text);
  return teile.empty() ? 0 : int(std::ranges::count(teile[1], '.'));
}

// From top to bottom, except where the file has one column first, and then the next: that is how they are read.
void ordnen(std::span<const Schriftzeile*> seite) {
  const auto oben = [](const Schriftzeile* z) { return z->oben.value_or(0); };
  // The order stays when each line lies no higher than those before it, or right of them. A single
  // line that breaks this has the whole page sorted by height, where equal heights keep their
  // order and lines without a place come last.
  for (size_t i = 1; i < seite.size(); ++i) {
    const bool folgt = std::ranges::all_of(seite.first(i), [&](const Schriftzeile* davor) {
      return oben(davor) >= oben(seite[i]) || davor->rechts <= seite[i]->links;
    });
    if (folgt) continue;
    std::ranges::stable_sort(seite, std::greater(), oben);
    return;
  }
}

std::vector<Ueberschrift> ueberschriftenAusZeilen(const std::vector<Schriftzeile>& zeilen, int seitenzahl) {
  if (zeilen.empty()) return {};
  const Auswahl auswahl(zeilen, seitenzahl);
  std::vector<const Schriftzeile*> gewaehlte;
  std::set<long, std::greater<>> groessen;  // in half points, largest first
  // Rounding lets sizes that hardly differ share a rank: 13.9 and 14.1 both give 28.
  const auto halbe = [](const Schriftzeile& z) { return std::lround(2 * z.groesse); };
  for (const Schriftzeile& z : zeilen)
    if (auswahl.istUeberschrift(z)) {
      gewaehlte.push_back(&z);
      groessen.insert(halbe(z));
    }
  // Goes from page to page, which needs the lines of a page to stand together in `zeilen`.
  for (auto z = gewaehlte.begin(); z != gewaehlte.end();) {
    const auto naechste = std::find_if(z, gewaehlte.end(), [&](const auto* n) { return n->seite != (*z)->seite; });
    ordnen({z, naechste});
    z = naechste;
  }
  std::vector<Ueberschrift> aus;
  for (const Schriftzeile* z : gewaehlte) {
    const int rang = int(std::distance(groessen.begin(), groessen.find(halbe(*z))));
    // The deeper of the two wins, up to 2: "2.1 Text" in the largest size has rank 0, but one dot,
    // and gets 1.
    aus.push_back({std::min(std::max(rang, nummerntiefe(z->text)), 2), z->oben, z->seite, z->text, z->links});
  }
  return aus;
}

}  // namespace

Aufgabe<std::vector<Ueberschrift>> ueberschriftenErkennen(std::shared_ptr<PdfDocument> dokument) {
  std::vector<Schriftzeile> zeilen;
  int seitenzahl = 0;
  try {
    // Page by page: whoever reads or scrolls meanwhile goes first.
    for (int i = 0; i == 0 || i < std::min(seitenzahl, MEISTE_SEITEN); ++i) {
      auto hier = co_await dokument->useNativeDocumentHandle(
          [i, &seitenzahl, nutzung = dokument->use()](FPDF_DOCUMENT d) {
            seitenzahl = FPDF_GetPageCount(d);
            const SeitenGriff seite(FPDF_LoadPage(d, i));
            if (!seite || Buchstabenleser::zuVielText(*nutzung->native, i)) return std::vector<Schriftzeile>();
            // Has to come before the Zeilenleser, which takes in the page's text when it is
            // constructed.
            ungeseheneEntfernen(seite.get(), *nutzung, i);
            return Zeilenleser(seite.get(), i + 1).lesen();
          },
          BackgroundWorkerPriority::low);
      std::ranges::move(hier, std::back_inserter(zeilen));
    }
  } catch (const ZustandFehler&) {  // closed meanwhile
    co_return std::vector<Ueberschrift>();
  }
  co_return co_await imHintergrund(
      [zeilen = std::move(zeilen), seitenzahl] { return ueberschriftenAusZeilen(zeilen, seitenzahl); });
}

}  // namespace ostrel
