/*
 * Builds a .docx from the pages of a PDF. pdfAlsWord takes the pages in order: wordseite gathers
 * the paragraphs of a page and checks them against what the page shows, and Papier derives the
 * paper size. Scans and pages without paragraphs are queued on the way and drawn as pictures
 * afterwards. Then the language is settled, the division marks in the paragraphs are resolved in
 * place, and docxErzeugen turns the finished pages into XML parts and packs them. That order
 * matters, since the XML is a copy of the texts and later changes to them would not reach it.
 */
#include "data/export/word_export.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

#include "data/export/absaetze_lesen.h"
#include "data/export/office_paket.h"
#include "data/export/seiten_texte.h"
#include "data/export/seitenworte.h"
#include "data/export/textkopie.h"
#include "data/modell/text/silbentrennung.h"
#include "data/modell/text/trennstriche.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "engine/dokument.h"
#include "grund/leserichtung.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "grund/xml.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr std::string_view W = "http://schemas.openxmlformats.org/wordprocessingml/2006/main",
                           BILD = "http://schemas.openxmlformats.org/drawingml/2006/picture";

// Paragraphs of a scan's recognised text: blank lines stand between them.
std::vector<WordAbsatz> ausRohtext(const std::string& text) {
  // Matches count in UTF-16 units, so the pieces are cut from the UTF-16 text and not from the
  // UTF-8 one. "\r\n" has to be replaced before a lone "\r", or each Windows line end would become
  // two breaks and part a paragraph.
  static const Muster trenner("\\n\\s*\\n");
  const std::u16string einheiten = zuUtf16(getrimmt(ersetzt(ersetzt(text, "\r\n", "\n"), "\r", "\n")));
  std::vector<WordAbsatz> aus;
  size_t ab = 0;
  const auto stueck = [&](size_t bis) {
    // Single line breaks inside a paragraph become blanks here: "a\nb\n\nc" gives "a b" and "c".
    // Pieces without words are dropped.
    const std::string absatz = verbunden(woerter(zuUtf8(std::u16string_view(einheiten).substr(ab, bis - ab))), " ");
    if (!absatz.empty()) aus.push_back({absatz});
  };
  for (const MusterTreffer& t : trenner.alle(einheiten)) {
    stueck(t.von);
    ab = t.bis;
  }
  // What stands behind the last blank line, or the whole text where there is none.
  stueck(einheiten.size());
  return aus;
}

// How many lines go on as text recognition wrote them: it knows the columns of a page that lies askew. A divided word
// stands in one paragraph.
size_t fortgesetzte(const std::vector<WordAbsatz>& absaetze, const std::vector<TextZeile>& zeilen) {
  // For each line, the last letters of the line before and its own first ones form a seam, which
  // is looked for in the paragraphs. Shorter lines give shorter seams, and the first line has only
  // its own beginning.
  constexpr size_t NAHT = 8;  // letters on both sides
  const auto buchstaben = [](const std::string& text) {
    std::u32string aus = zuUtf32(text);
    std::erase_if(aus, [](char32_t c) { return !u_isalnum(UChar32(c)); });
    return aus;
  };
  std::u32string ganz, einzeln, davor;
  // The same letters twice: in `ganz` a seam may run from one paragraph into the next, in
  // `einzeln` the line break behind each paragraph prevents that.
  for (const WordAbsatz& a : absaetze) {
    ganz += buchstaben(a.text);
    einzeln += buchstaben(a.text) + U'\n';
  }
  size_t aus = 0;
  bool getrennt = false;
  for (const TextZeile& z : zeilen) {
    const std::u32string hier = buchstaben(z.text);
    const std::u32string naht = davor.substr(davor.size() - std::min(davor.size(), NAHT)) + hier.substr(0, NAHT);
    // After "Haus-" the line "tür" gives the seam "Haustür", which counts only if a single
    // paragraph holds it. After a line without a hyphen, it is enough that the paragraphs follow
    // one another.
    aus += (getrennt ? einzeln : ganz).find(naht) != ganz.npos;
    davor = hier;
    getrennt = mitTrennstrichen(getrimmt(z.text)).ends_with('-');
  }
  return aus;
}

std::vector<WordAbsatz> vomScan(const SichtbareZeilen& zeilen) {
  // Each line is searched for in the whole text, so the effort grows with the square of the lines.
  // Longer pages keep the recognised paragraphs without a comparison.
  constexpr size_t MEISTE = 1000;  // lines; no page that people read has as many
  std::vector<WordAbsatz> andere = absaetzeBilden(zeilen.erkannt);
  // The rebuilt paragraphs must continue more lines than the recognised ones; on a tie, the
  // recognised ones stay.
  const bool besser = zeilen.erkannteAbsaetze.empty() ||
                      (zeilen.erkannt.size() < MEISTE &&
                       fortgesetzte(andere, zeilen.erkannt) > fortgesetzte(zeilen.erkannteAbsaetze, zeilen.erkannt));
  return besser ? std::move(andere) : zeilen.erkannteAbsaetze;
}

// Of a scan first what was recognised in it, then what was written onto it. Recognised letters are of any height.
std::vector<WordAbsatz> absaetzeVon(const SichtbareZeilen& zeilen) {
  // The paragraphs that the page itself tells win. Otherwise they are built from the lines between
  // the tables, with typed-in text added to the lines of the same stretch, so that text and tables
  // keep their order from top to bottom.
  const auto vonSeite = [&] {
    if (!zeilen.absaetze.empty()) return zeilen.absaetze;
    std::vector<WordAbsatz> alle;
    mitTabellen(
        {zeilen.gerade, zeilen.getippt, zeilen.tabellen},
        [&](std::vector<TextZeile> z, const GetippteTexte& getippt) {
          std::ranges::move(alleZeilen(getippt), std::back_inserter(z));
          std::ranges::move(absaetzeBilden(z), std::back_inserter(alle));
        },
        [&](ZellenTabelle t) { alle.push_back(alsAbsatz(std::move(t))); });
    return alle;
  };
  std::vector<WordAbsatz> aus;
  if (zeilen.scan) aus = vomScan(zeilen);
  // Has to happen before the page's own paragraphs are appended, since those keep their headings.
  for (WordAbsatz& a : aus) a.ueberschrift = false;
  std::ranges::move(vonSeite(), std::back_inserter(aus));
  std::ranges::move(absaetzeBilden(zeilen.andere), std::back_inserter(aus));
  return aus;
}

// Twentieths of a point. Word knows no larger paper than 22 inches.
struct Papier {
  // The defaults serve a document without pages, which still needs a section.
  long breite = 11906, hoehe = 16838;
  bool operator==(const Papier&) const = default;

  static Papier von(const PdfPage& seite) {
    constexpr double laengste = 31680, kuerzeste = 2880;
    // Normally 20 units for a point. If the longer side would pass the limit, both sides shrink by
    // the same factor: 3168 by 1000 points gives f = 10 and a paper of 31680 by 10000. The 1.0
    // keeps a page without extent from dividing by zero.
    const double f = std::min(20.0, laengste / std::max({seite.width(), seite.height(), 1.0}));
    return {std::lround(std::max(f * seite.width(), kuerzeste)), std::lround(std::max(f * seite.height(), kuerzeste))};
  }
  // Narrow paper gets a narrower margin. A width of 11906 has 1134 on each side and 9638 left for
  // text; a width of 2880 has 360 and 2160.
  long rand() const { return std::min(1134L, breite / 8); }
  long satzbreite() const { return breite - 2 * rand(); }
  std::string abschnitt() const {
    const std::string rand = std::to_string(this->rand());
    return "<w:sectPr><w:pgSz w:w=\"" + std::to_string(breite) + "\" w:h=\"" + std::to_string(hoehe) + "\"" +
           (breite > hoehe ? " w:orient=\"landscape\"" : "") + "/><w:pgMar w:top=\"" + rand + "\" w:right=\"" + rand +
           "\" w:bottom=\"" + rand + "\" w:left=\"" + rand +
           "\" w:header=\"709\" w:footer=\"709\" w:gutter=\"0\"/></w:sectPr>";
  }
};

std::string bildAbsatz(const SeitenBild& bild, int nummer, size_t seite, const Papier& papier) {
  // A twentieth of a point is 635 EMU, the unit in which DrawingML measures. The amounts taken off
  // below leave room around the picture within the margins.
  constexpr double emuJePunkt = 635;  // twentieths of a point
  const double breite = emuJePunkt * (double(papier.satzbreite()) - 500),
               hoehe = emuJePunkt * (double(papier.hoehe - 2 * papier.rand()) - 1500);
  // One factor for both sides keeps the proportions, and the smaller one makes the picture fit
  // both ways. Width and height of the picture must be above zero, which docxErzeugen checks
  // before it calls.
  const double f = std::min(breite / bild.breite, hoehe / bild.hoehe);
  const auto emu = [&](int punkte) { return std::to_string(std::llround(punkte * f)); };
  const std::string k = std::to_string(nummer), cx = emu(bild.breite), cy = emu(bild.hoehe);
  return "<w:p><w:r><w:drawing><wp:inline><wp:extent cx=\"" + cx + "\" cy=\"" + cy + "\"/><wp:docPr id=\"" + k +
         "\" name=\"Seite " + std::to_string(seite) + "\"/><a:graphic><a:graphicData uri=\"" + std::string(BILD) +
         "\"><pic:pic><pic:nvPicPr><pic:cNvPr id=\"" + k + "\" name=\"bild" + k +
         ".jpg\"/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed=\"rIdBild" + k +
         "\"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext "
         "cx=\"" +
         cx + "\" cy=\"" + cy +
         "\"/></a:xfrm><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData>"
         "</a:graphic></wp:inline></w:drawing></w:r></w:p>";
}

// A sentence in Hebrew may hold more Latin letters than others, or begin with a name.
bool beginntVonRechts(const std::u32string& text) {
  const auto erster =
      std::ranges::find_if(text, [](char32_t c) { return buchstabeVonRechts(c) || buchstabeVonLinks(c); });
  return linkslaeufig(text) || (erster != text.end() && buchstabeVonRechts(*erster));
}

// The default stands for running text, which takes its size, spacing and alignment from the
// styles.
struct Zellform {
  int schrift = 0;  // half points; 0: no cell
  bool rechts = false;
};

// Word puts the words of a line in order itself, when it is told which of them run to the left.
std::string absatzXml(const WordAbsatz& a, const Zellform& zelle = {}) {
  // ICU gives the bounds of its runs in UTF-16 units, so everything below is cut from this text.
  // It must outlive `bidi`, which keeps a pointer to it.
  const std::u16string text = zuUtf16(a.text);
  const bool hatLinks = std::ranges::any_of(zuUtf32(a.text), buchstabeVonRechts),
             vonRechts = hatLinks && beginntVonRechts(zuUtf32(a.text));
  const std::string punkte = std::to_string(zelle.schrift),
                    groesse =
                        zelle.schrift == 0 ? "" : "<w:sz w:val=\"" + punkte + "\"/><w:szCs w:val=\"" + punkte + "\"/>";
  std::string laeufe;
  // Kept outside the lambdas because a struck-out passage may go on across a change of direction
  // and so span several runs.
  bool gestrichen = false;
  // The next tab stop may be right behind a word.
  const auto stueck = [&](size_t von, size_t bis, bool rechts) {
    if (von == bis) return;
    // The schema prescribes this sequence of elements: strike, sizes, then rtl.
    const std::string art = std::string(gestrichen ? "<w:strike/>" : "") + groesse + (rechts ? "<w:rtl/>" : "");
    const std::string worte = xmlMaskiert(zuUtf8(std::u16string_view(text).substr(von, bis - von))),
                      anfang = "<w:t xml:space=\"preserve\">";
    // The text is escaped before the tabs are replaced, otherwise the tags put in for them would
    // be escaped too. "a" tab "b" becomes the text "a", a blank, the tab element and the text "b"
    // within one run.
    laeufe += std::string("<w:r>") + (art.empty() ? "" : "<w:rPr>" + art + "</w:rPr>") + anfang +
              ersetzt(worte, "\t", "</w:t>" + anfang + " </w:t><w:tab/>" + anfang) + "</w:t></w:r>";
  };
  // Cuts a run at the strike marks, which do not reach the document themselves. The piece before a
  // mark is written first, while `gestrichen` still holds the state that applies to it.
  const auto lauf = [&](size_t von, size_t bis, bool rechts) {
    for (size_t i = von; i < bis; ++i) {
      if (text[i] != STREICHUNG && text[i] != STREICHUNG_ENDE) continue;
      stueck(von, i, rechts);
      gestrichen = text[i] == STREICHUNG;
      von = i + 1;
    }
    stueck(von, bis, rechts);
  };
  UErrorCode fehler = U_ZERO_ERROR;
  // Text without letters that run to the left needs no analysis and goes out as a single run.
  const std::unique_ptr<UBiDi, void (*)(UBiDi*)> bidi(hatLinks ? ubidi_open() : nullptr, ubidi_close);
  if (bidi) ubidi_setPara(bidi.get(), text.data(), int32_t(text.size()), vonRechts ? 1 : 0, nullptr, &fehler);
  // If ICU fails, the text is still written whole, just without directions.
  if (!bidi || U_FAILURE(fehler)) {
    lauf(0, text.size(), false);
  } else {
    // The runs are taken in logical order, as the text is stored, since Word arranges them for
    // display. Each one starts where the last ended; an odd level runs from right to left.
    for (int32_t von = 0, bis = 0; von < int32_t(text.size()); von = bis) {
      UBiDiLevel ebene = 0;
      ubidi_getLogicalRun(bidi.get(), von, &bis, &ebene);
      lauf(size_t(von), size_t(bis), ebene & 1);
    }
  }
  // This sequence is prescribed by the schema as well: style, bidi, spacing, alignment. In cells
  // the spacing of zero overrides the gap that the document defaults put behind a paragraph.
  const std::string art = std::string(a.ueberschrift ? "<w:pStyle w:val=\"Heading1\"/>" : "") +
                          (vonRechts ? "<w:bidi/>" : "") + (zelle.schrift != 0 ? "<w:spacing w:after=\"0\"/>" : "") +
                          (zelle.rechts ? "<w:jc w:val=\"right\"/>" : "");
  return "<w:p>" + (art.empty() ? "" : "<w:pPr>" + art + "</w:pPr>") + laeufe + "</w:p>";
}

// Columns in characters: words and amounts stay whole.
struct Spaltenmass {
  // One entry for each column. `gewuenschte` is never below `kleinste`; tabelleXml subtracts them
  // unsigned and would wrap around otherwise.
  std::vector<size_t> kleinste{}, gewuenschte{};

  explicit Spaltenmass(const ZellenTabelle& tabelle) {
    constexpr size_t rand = 2, kurz = 6, laengste = 40;
    for (const std::vector<std::string>& reihe : tabelle) {
      // Rows may differ in length. The columns grow to the longest one, and even a column of empty
      // cells keeps a width of 3.
      kleinste.resize(std::max(kleinste.size(), reihe.size()), rand + 1);
      gewuenschte.resize(kleinste.size(), rand + 1);
      for (size_t c = 0; c < reihe.size(); ++c) {
        // Short cells and amounts count as one word. "Summe netto" may break, so it needs at least
        // 5 + 2 = 7 and wishes for 11 + 2 = 13; an amount of ten characters needs 12 and wishes
        // for no more.
        const bool ganz = utf16Laenge(reihe[c]) <= kurz || menge(ohneStreichungen(reihe[c]));
        for (const std::string& wort : ganz ? std::vector{reihe[c]} : woerter(reihe[c]))
          kleinste[c] = std::max(kleinste[c], std::min(utf16Laenge(wort), laengste) + rand);
        gewuenschte[c] = std::max({gewuenschte[c], kleinste[c], std::min(utf16Laenge(reihe[c]), laengste) + rand});
      }
    }
  }
};

std::string tabelleXml(const ZellenTabelle& tabelle, const Papier& papier) {
  constexpr int groesste = 20, feinste = 10;  // half points
  constexpr double ZEICHEN = 6.5;             // twentieths of a point for each of these, in wide fonts
  const auto summe = [](const std::vector<size_t>& w) { return std::accumulate(w.begin(), w.end(), size_t(0)); };
  const Spaltenmass spalten(tabelle);
  // At least 1, since `breite` divides by it even when no column wishes for more than its minimum.
  const size_t kleinste = summe(spalten.kleinste), mehr = std::max<size_t>(summe(spalten.gewuenschte) - kleinste, 1);
  const double satz = double(papier.satzbreite());
  // With 100 characters at the least on 9638 units, 9638 / 650 gives 14 half points. With 300 the
  // result would be 4, which is raised to 10.
  const int schrift = std::clamp(int(satz / (ZEICHEN * double(kleinste))), feinste, groesste);
  // In the first of these cases a character gets 6.5 * 14 = 91 units, and up to 538 are left to
  // share. In the second it is squeezed to about 32 so that the columns still fit, and nothing is
  // left. The rest is also capped by what the columns wish for, so a small table is not stretched
  // across the page.
  const double zeichen = std::min(ZEICHEN * schrift, satz / double(kleinste)),
               rest = std::min(satz - zeichen * double(kleinste), zeichen * double(mehr));
  const auto breite = [&](size_t c) {
    const size_t k = spalten.kleinste[c];
    // Every column gets its minimum, and of the rest a share in proportion to what it lacks.
    return std::to_string(std::lround(zeichen * double(k) + rest * double(spalten.gewuenschte[c] - k) / double(mehr)));
  };
  std::string aus =
      "<w:tbl><w:tblPr><w:tblW w:w=\"0\" w:type=\"auto\"/><w:tblLayout w:type=\"fixed\"/><w:tblCellMar><w:left "
      "w:w=\"60\" w:type=\"dxa\"/><w:right w:w=\"60\" w:type=\"dxa\"/></w:tblCellMar></w:tblPr><w:tblGrid>";
  for (size_t c = 0; c < spalten.kleinste.size(); ++c) aus += "<w:gridCol w:w=\"" + breite(c) + "\"/>";
  aus += "</w:tblGrid>";
  for (const std::vector<std::string>& reihe : tabelle) {
    aus += "<w:tr>";
    // Runs over the columns of the grid, not over the cells of the row, so that shorter rows are
    // filled up with empty cells.
    for (size_t c = 0; c < spalten.kleinste.size(); ++c) {
      aus += "<w:tc><w:tcPr><w:tcW w:w=\"" + breite(c) + "\" w:type=\"dxa\"/></w:tcPr>";
      // Each line of a cell becomes a paragraph and is aligned on its own: to the right if it
      // reads as an amount once strike marks are taken out.
      for (const std::string& text : geteilt(c < reihe.size() ? reihe[c] : "", "\n"))
        aus += absatzXml({text}, {.schrift = schrift, .rechts = menge(ohneStreichungen(text)).has_value()});
      aus += "</w:tc>";
    }
    aus += "</w:tr>";
  }
  // Word joins tables that follow each other directly; the empty paragraph keeps them apart.
  return aus + "</w:tbl><w:p/>";
}

// The id "Heading1" must stay the same as the one absatzXml writes. The language is escaped
// because it may come from the PDF.
std::string formate(const std::string& sprache) {
  return "<w:styles xmlns:w=\"" + std::string(W) +
         "\"><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii=\"Calibri\" w:hAnsi=\"Calibri\" w:cs=\"Calibri\"/>"
         "<w:sz w:val=\"22\"/><w:lang w:val=\"" +
         xmlMaskiert(sprache) +
         "\"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr>"
         "<w:spacing w:after=\"120\" w:line=\"264\" w:lineRule=\"auto\"/></w:pPr></w:pPrDefault></w:docDefaults>"
         "<w:style w:type=\"paragraph\" w:default=\"1\" w:styleId=\"Normal\"><w:name w:val=\"Normal\"/></w:style>"
         "<w:style w:type=\"paragraph\" w:styleId=\"Heading1\"><w:name w:val=\"heading 1\"/><w:basedOn "
         "w:val=\"Normal\"/>"
         "<w:next w:val=\"Normal\"/><w:qFormat/><w:pPr><w:keepNext/><w:spacing w:before=\"240\" w:after=\"120\"/>"
         "<w:outlineLvl w:val=\"0\"/></w:pPr><w:rPr><w:b/><w:sz w:val=\"32\"/></w:rPr></w:style></w:styles>";
}

// Filled in two steps by pdfAlsWord: paper and paragraphs while the pages are read, the picture
// when it has been drawn. Pages that need no picture keep an empty one.
struct GesetzteSeite {
  std::vector<WordAbsatz> absaetze{};
  SeitenBild bild{};
  Papier papier{};
};

std::string wortsprache(const Bytes& pdf, const std::vector<GesetzteSeite>& seiten) {
  // A sample in bytes is enough to tell the language. The limit is checked before each paragraph,
  // so the last one may go beyond it.
  constexpr size_t genug = 20'000;
  std::string text, sprache;
  for (const GesetzteSeite& s : seiten)
    for (const WordAbsatz& a : s.absaetze)
      if (text.size() < genug) text += a.text + " ";
  try {
    const PdfDatei datei(pdf);
    sprache = getrimmt(datei.wert(datei.katalog(), "/Lang").text());
  } catch (const std::exception&) {  // the text tells alone
  }
  // The language that the file names comes first, then the one active in the program. Text that is
  // found to be German overrides both.
  if (sprache.empty()) sprache = Sprache::aktiv();
  return deutscherText(sprache, text) ? "de-DE" : sprache;
}

Bytes docxErzeugen(const std::vector<GesetzteSeite>& seiten, const std::string& titel, const std::string& sprache) {
  std::string text;
  std::vector<const SeitenBild*> bilder;
  std::vector<OfficePaket::Beziehung> beziehungen{{"rIdStile", "styles", "styles.xml"}};
  for (size_t i = 0; i < seiten.size(); ++i) {
    // Pages on equal paper share a section and are parted by a page break. When the paper changes,
    // a paragraph closes the section with the size of the page before, because section properties
    // stand at the end of what they describe. That is why the last page's paper is written at the
    // end of the body.
    if (i > 0)
      text += seiten[i - 1].papier == seiten[i].papier
                  ? "<w:p><w:r><w:br w:type=\"page\"/></w:r></w:p>"
                  : "<w:p><w:pPr>" + seiten[i - 1].papier.abschnitt() + "</w:pPr></w:p>";
    const SeitenBild& bild = seiten[i].bild;
    // Pictures are numbered from 1 in the order of the pages. The same number links the drawing,
    // the relationship and the media file written further down, so all three must count alike.
    if (!bild.daten.empty() && bild.breite > 0 && bild.hoehe > 0) {
      bilder.push_back(&bild);
      const std::string k = std::to_string(bilder.size());
      beziehungen.push_back({"rIdBild" + k, "image", "media/bild" + k + ".jpg"});
      text += bildAbsatz(bild, int(bilder.size()), i + 1, seiten[i].papier);
    }
    for (const WordAbsatz& a : seiten[i].absaetze)
      text += a.tabelle.empty() ? absatzXml(a) : tabelleXml(a.tabelle, seiten[i].papier);
  }
  const std::string art = "application/vnd.openxmlformats-", word = art + "officedocument.wordprocessingml.";
  OfficePaket paket;
  paket.inhaltsarten({{"rels", art + "package.relationships+xml"}, {"xml", "application/xml"}, {"jpg", "image/jpeg"}},
                     {{"/word/document.xml", word + "document.main+xml"},
                      {"/word/styles.xml", word + "styles+xml"},
                      {"/docProps/core.xml", art + "package.core-properties+xml"}});
  paket.beziehungen("_rels/.rels", {{"rId1", "officeDocument", "word/document.xml"},
                                    {"rId2", "core-properties", "docProps/core.xml"}});
  paket.kern(titel);
  paket.xml("word/document.xml",
            "<w:document xmlns:w=\"" + std::string(W) +
                "\" xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" "
                "xmlns:wp=\"http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing\" "
                "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" xmlns:pic=\"" +
                std::string(BILD) + "\"><w:body>" + text +
                (seiten.empty() ? Papier() : seiten.back().papier).abschnitt() + "</w:body></w:document>");
  paket.xml("word/styles.xml", formate(sprache));
  paket.beziehungen("word/_rels/document.xml.rels", beziehungen);
  for (size_t k = 0; k < bilder.size(); ++k) {
    paket.dazu("word/media/bild" + std::to_string(k + 1) + ".jpg", bilder[k]->daten);
  }
  return paket.packen();
}

bool hatGeteilteAdresse(const WordAbsatz& a) {
  // The mark is searched for as a single byte. Only pages with such a paragraph have their links
  // loaded in pdfAlsWord.
  return a.text.find(char(TRENNMARKE)) != std::string::npos &&
         (a.text.find('@') != std::string::npos || a.text.find("www.") != std::string::npos);
}

// Gives exactly one part for each paragraph, in the same order. gegenpruefen relies on this when
// it uses the row of a deviation as an index into the paragraphs.
std::vector<Folgeteil> folgeteile(const std::vector<WordAbsatz>& absaetze) {
  std::vector<Folgeteil> aus;
  for (const WordAbsatz& a : absaetze)
    if (a.tabelle.empty())
      aus.emplace_back(a.text);
    else
      aus.emplace_back(a.tabelle);
  return aus;
}

// Letters and digits that are struck out there.
size_t gestrichene(const std::vector<WordAbsatz>& absaetze) {
  size_t aus = 0;
  const auto zaehlen = [&](const std::string& text) {
    const std::u16string t = zuUtf16(text);
    // A passage whose end mark is absent counts to the end of the text, since the length is then
    // larger than what is left and substr cuts it off.
    for (size_t von = t.find(STREICHUNG); von != t.npos; von = t.find(STREICHUNG, von + 1))
      aus += wortkern(t.substr(von, t.find(STREICHUNG_ENDE, von) - von)).size();
  };
  for (const WordAbsatz& a : absaetze) {
    // The text of a table repeats its cells, so of a table only the cells are counted.
    if (a.tabelle.empty()) zaehlen(a.text);
    for (const std::vector<std::string>& reihe : a.tabelle) std::ranges::for_each(reihe, zaehlen);
  }
  return aus;
}

// Each line a paragraph, in the order in which the file has them.
std::vector<WordAbsatz> zeilenDerDatei(const PdfPageRawText& seite) {
  std::vector<WordAbsatz> aus;
  // A "\r\n" turns into two breaks here; the empty line between them is skipped below.
  for (const std::string& z : geteilt(ersetzt(ohneTrennmarken(seite.fullText), "\r", "\n"), "\n"))
    if (!getrimmt(z).empty()) aus.push_back({getrimmt(z)});
  return aus;
}

// Each line a paragraph, or a row of cells.
std::vector<WordAbsatz> gedruckteZeilen(const PdfPageRawText& seite) {
  std::vector<WordAbsatz> aus;
  ZellenTabelle tabelle;
  // Closes the table collected so far and leaves an empty one for the next. It is needed once more
  // after the loop, or a table at the foot of the page would be lost.
  const auto abschliessen = [&] {
    if (!tabelle.empty()) aus.push_back(alsAbsatz(std::exchange(tabelle, {})));
  };
  for (std::vector<std::string>& reihe : zeileFuerZeile(seite)) {
    if (reihe.size() > 1) {
      tabelle.push_back(std::move(reihe));
      continue;
    }
    abschliessen();
    // Relies on zeileFuerZeile giving at least one cell for each row.
    aus.push_back({reihe.front()});
  }
  abschliessen();
  return aus;
}

// What is not as the page has it is read line by line instead, if that is right: where words stand in another order, in
// that of the file, and where tables are wrong, as printed.
void gegenpruefen(Wordseite& wordseite, const PdfPageRawText& seite) {
  wordseite.zweifel = gegenprobe(seite, folgeteile(wordseite.absaetze));
  // The first attempt spreads cells on a copy, so that the paragraphs stay as they are if it does
  // not help.
  std::vector<WordAbsatz> verteilt = wordseite.absaetze;
  size_t mehrfache = 0;
  for (const Abweichung& a : wordseite.zweifel)
    if (a.reihe < verteilt.size() && zellenVerteilen(verteilt[a.reihe].tabelle, a.tabellenreihe, a)) {
      ++mehrfache;
      // Builds the paragraph anew, so that its text agrees with the changed cells.
      verteilt[a.reihe] = alsAbsatz(std::move(verteilt[a.reihe].tabelle));
    }
  // Accepted only if at least as many doubts vanish as cells were spread: with 5 doubts and 2
  // spread, 3 may remain, but not 4.
  if (mehrfache > 0)
    if (std::vector<Abweichung> rest = gegenprobe(seite, folgeteile(verteilt));
        rest.size() + mehrfache <= wordseite.zweifel.size()) {
      wordseite.absaetze = std::move(verteilt);
      wordseite.zweifel = std::move(rest);
    }
  if (wordseite.zweifel.empty()) return;
  const auto folge = [](const Abweichung& a) { return a.art == Zweifel::folge; };
  // A plain reading replaces the paragraphs only if nothing at all deviates in it. The doubts
  // about the first paragraphs stay in place even then, so callers have to look at `schlicht` too.
  const auto richtig = [&](std::vector<WordAbsatz> schlicht) {
    wordseite.schlicht = gegenprobe(seite, folgeteile(schlicht)).empty();
    if (wordseite.schlicht) wordseite.absaetze = std::move(schlicht);
    return wordseite.schlicht;
  };
  // Wrong order is tried first with the lines of the file. The printed rows follow if that fails
  // or does not apply, and if some doubt concerns more than order. If neither is right, the first
  // paragraphs stay, with their doubts.
  if (std::ranges::any_of(wordseite.zweifel, folge) && richtig(zeilenDerDatei(seite))) return;
  if (!std::ranges::all_of(wordseite.zweifel, folge)) richtig(gedruckteZeilen(seite));
}

}  // namespace

// The copy is taken by reference and used after suspension, so the caller must keep it alive until
// the task is done.
Aufgabe<Wordseite> wordseite(const Textkopie& kopie, size_t seite) {
  const SichtbareZeilen zeilen = co_await kopie.zeilen(seite);
  Wordseite aus{.scan = zeilen.scan, .bilder = zeilen.bilder};
  const PdfPageRawText gesehenes = aus.scan ? PdfPageRawText() : co_await kopie.gesehenes(seite);
  co_await imHintergrund([&] {
    aus.absaetze = absaetzeVon(zeilen);
    // Scans have nothing loaded to compare with, and without paragraphs there is nothing to check.
    // Both leave without doubts.
    if (aus.scan || aus.absaetze.empty()) return;
    gegenpruefen(aus, gesehenes);
    // Counted after the check, because that may have exchanged the paragraphs for others with
    // fewer strike marks.
    aus.ohneStrich = gestrichene(aus.absaetze) < zeilen.gestrichene;
  });
  co_return aus;
}

// Uses the same paragraphs as the Word export, but without the check against the page. If none are
// found, the plain visible text is given instead.
Aufgabe<std::string> absatzweise(PdfPagePtr seite, std::string sprache) {
  const SichtbareZeilen zeilen = co_await sichtbareZeilen(seite);
  std::string aus = co_await imHintergrund([&] {
    std::string text;
    for (const WordAbsatz& a : absaetzeVon(zeilen)) text += a.text + "\n\n";
    stricheAufloesen({&text}, deutscherText(sprache, text));
    return text;
  });
  co_return aus.empty() ? co_await sichtbarerText(seite) : aus;
}

Aufgabe<OfficeDatei> pdfAlsWord(Bytes pdf, std::string titel, SeitenFortschritt fortschritt) {
  Textkopie kopie = co_await Textkopie::oeffnen(pdf);
  const std::shared_ptr<PdfDocument> dokument = kopie.dokument();
  const int anzahl = int(dokument->pages().size());
  // Has its full size from the start, so the references into it stay valid while the loop waits.
  std::vector<GesetzteSeite> seiten{size_t(anzahl)};
  OfficeDatei aus;
  BildAuftrag alsBild{.guete = 82, .meistePunkte = 20e6};
  std::set<int> zweifelhafte, ohneStrich;
  std::vector<std::string> adressen;  // to which the links beside divided ones lead
  for (int i = 0; i < anzahl; ++i) {
    if (fortschritt) fortschritt(i + 1, anzahl);
    const PdfPagePtr seite = dokument->pages()[size_t(i)];
    GesetzteSeite& ziel = seiten[size_t(i)];
    ziel.papier = Papier::von(*seite);
    Wordseite gelesen = co_await wordseite(kopie, size_t(i));
    // Doubts that a plain reading has settled are not reported to the user.
    if (!gelesen.zweifel.empty() && !gelesen.schlicht) zweifelhafte.insert(i);
    if (gelesen.ohneStrich) ohneStrich.insert(i);
    if (std::ranges::any_of(gelesen.absaetze, hatGeteilteAdresse))
      for (const PdfLink& l : co_await seite->loadLinks(false))
        if (l.url) adressen.push_back(*l.url);
    ziel.absaetze = std::move(gelesen.absaetze);
    // A page with real text gets no picture; it is only noted that pictures on it are left out. A
    // scan goes on to be drawn even when it has text, and then carries both.
    if (!ziel.absaetze.empty() && !gelesen.scan) {
      aus.ohneFotos |= gelesen.bilder;
      continue;
    }
    alsBild.seiten.push_back(i);
    if (ziel.absaetze.empty()) ziel.absaetze = ausRohtext(co_await sichtbarerText(seite));
  }
  // `seite` counts from 0 here, while the numbers shown to the user begin at 1.
  co_await seitenZeichnen(dokument, alsBild, fortschritt, [&](SeitenBild bild) -> Aufgabe<> {
    if (bild.daten.empty()) aus.ohneBild.push_back(bild.seite + 1);
    seiten[size_t(bild.seite)].bild = std::move(bild);
    co_return;
  });
  // Closed only now, after the last page has been read and drawn.
  co_await kopie.schliessen();
  aus.zweifel = verbundeneSaetze(gestrichenesHinweis(ohneStrich), vergleichenHinweis(zweifelhafte));
  aus.daten = co_await imHintergrund([&] {
    // The language is needed first, because resolving the divisions depends on whether the text is
    // German. The pointers let stricheAufloesen change all paragraphs together, in place, before
    // they are written.
    const std::string sprache = wortsprache(pdf, seiten);
    std::vector<std::string*> texte;
    for (GesetzteSeite& s : seiten)
      for (WordAbsatz& a : s.absaetze) texte.push_back(&a.text);
    stricheAufloesen(texte, sprache == "de-DE", adressen);
    return docxErzeugen(seiten, titel, sprache);
  });
  co_return aus;
}

}  // namespace ostrel
