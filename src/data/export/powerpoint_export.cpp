/*
 * Turns each page of a PDF for which a picture can be had into a slide that shows just that
 * picture. The entry point opens the document, has its pages drawn, collects the results and then
 * builds the package on a background task. The builders of the single XML parts return plain
 * strings and share no state; they are tied together only by relationship ids and part paths,
 * which the package function writes in a second place. Whoever renames an id or a path has to
 * change both ends, or the presentation refers to a part that cannot be found.
 */
#include "data/export/powerpoint_export.h"

#include <algorithm>
#include <cmath>

#include "data/export/office_paket.h"
#include "engine/dokument.h"

namespace ostrel {
namespace {

// At 914400 EMU an inch this is 13.333 by 7.5 inches. The same two values size the slide in
// presentation.xml and place the picture on it, so they change together.
constexpr long long BREITE = 12192000, HOEHE = 6858000;  // EMU: 16:9

// `attribute` follows the last namespace directly and has to bring its own leading space. `inhalt`
// goes in as it is, so it must be finished XML.
std::string wurzel(const std::string& name, const std::string& attribute, const std::string& inhalt) {
  return "<p:" + name +
         " xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
         "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" "
         "xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"" +
         attribute + ">" + inhalt + "</p:" + name + ">";
}

// The outer group of the shape tree takes id 1, which is why the picture on a slide has id 2.
// Master and layout call this without content and stay empty.
std::string flaeche(const std::string& inhalt = "") {
  return "<p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id=\"1\" name=\"\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>"
         "<a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"0\" cy=\"0\"/><a:chOff x=\"0\" y=\"0\"/><a:chExt cx=\"0\" "
         "cy=\"0\"/></a:xfrm></p:grpSpPr>" +
         inhalt + "</p:spTree></p:cSld>";
}

// Used by slides and the layout; the master defines the colour map itself.
constexpr const char* FARBEN_ERBEN = "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>";

// Fits the picture into the slide without distortion and centres it. A picture of 1600 x 1200
// gives f = min(7620, 5715) = 5715, hence 9144000 x 6858000 EMU, placed at x = 1524000 and y = 0.
// Width and height are divisors and must be above zero.
std::string folie(const SeitenBild& bild, size_t nummer) {
  const double f = std::min(double(BREITE) / bild.breite, double(HOEHE) / bild.hoehe);
  const long long cx = std::llround(bild.breite * f), cy = std::llround(bild.hoehe * f);
  const auto punkt = [](const char* x, long long a, const char* y, long long b) {
    return std::string(x) + "=\"" + std::to_string(a) + "\" " + y + "=\"" + std::to_string(b) + "\"";
  };
  // rIdBild is resolved by the relationships of this very slide, so the same id can serve on all
  // slides.
  return wurzel(
      "sld", "",
      flaeche("<p:pic><p:nvPicPr><p:cNvPr id=\"2\" name=\"Seite " + std::to_string(nummer) +
              "\"/><p:cNvPicPr><a:picLocks noChangeAspect=\"1\"/></p:cNvPicPr><p:nvPr/></p:nvPicPr><p:blipFill>"
              "<a:blip r:embed=\"rIdBild\"/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:xfrm>"
              "<a:off " +
              punkt("x", (BREITE - cx) / 2, "y", (HOEHE - cy) / 2) + "/><a:ext " + punkt("cx", cx, "cy", cy) +
              "/></a:xfrm><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></p:spPr></p:pic>") +
          FARBEN_ERBEN);
}

// The schema fixes the order of the colours, from dk1 to folHlink.
std::string thema() {
  const auto farbe = [](const std::string& name, const std::string& wert) {
    return "<a:" + name + "><a:srgbClr val=\"" + wert + "\"/></a:" + name + ">";
  };
  // Fill, line, effect and background lists of a format scheme must have at least three entries
  // each, even if they are all alike.
  const auto dreimal = [](const std::string& text) { return text + text + text; };
  // phClr stands for the colour that the shape using the style brings along.
  const std::string fuellung = "<a:solidFill><a:schemeClr val=\"phClr\"/></a:solidFill>";
  const std::string schrift = "<a:latin typeface=\"Calibri\"/><a:ea typeface=\"\"/><a:cs typeface=\"\"/>";
  return "<a:theme xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" name=\"Ostrel\"><a:themeElements>"
         "<a:clrScheme name=\"Ostrel\"><a:dk1><a:sysClr val=\"windowText\" lastClr=\"000000\"/></a:dk1><a:lt1>"
         "<a:sysClr val=\"window\" lastClr=\"FFFFFF\"/></a:lt1>" +
         farbe("dk2", "12304A") + farbe("lt2", "E7E6E6") + farbe("accent1", "1AA3D6") + farbe("accent2", "ED7D31") +
         farbe("accent3", "A5A5A5") + farbe("accent4", "FFC000") + farbe("accent5", "5B9BD5") +
         farbe("accent6", "70AD47") + farbe("hlink", "0563C1") + farbe("folHlink", "954F72") +
         "</a:clrScheme><a:fontScheme name=\"Ostrel\"><a:majorFont>" + schrift + "</a:majorFont><a:minorFont>" +
         schrift + "</a:minorFont></a:fontScheme><a:fmtScheme name=\"Ostrel\"><a:fillStyleLst>" + dreimal(fuellung) +
         "</a:fillStyleLst><a:lnStyleLst>" + dreimal("<a:ln w=\"9525\">" + fuellung + "</a:ln>") +
         "</a:lnStyleLst><a:effectStyleLst>" + dreimal("<a:effectStyle><a:effectLst/></a:effectStyle>") +
         "</a:effectStyleLst><a:bgFillStyleLst>" + dreimal(fuellung) +
         "</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>";
}

std::string vorlage() {
  // The element stays open here; the loop adds attributes, and the return statement closes it.
  std::string farben = "<p:clrMap bg1=\"lt1\" tx1=\"dk1\" bg2=\"lt2\" tx2=\"dk2\"";
  for (const std::string name :
       {"accent1", "accent2", "accent3", "accent4", "accent5", "accent6", "hlink", "folHlink"}) {
    farben += " " + name + "=\"" + name + "\"";
  }
  // The id of the layout must differ from that of the master, 2147483648 in presentation.xml; both
  // kinds start from that value. rId1 is the layout in the relationships of the master.
  return wurzel(
      "sldMaster", "",
      flaeche() + farben + "/><p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>");
}

// A slide needs its content type, a relationship, an entry in the slide list and its own parts.
// The first loop gathers what has to be known before the shared parts are written, the second
// writes the slides.
Bytes pptxErzeugen(const std::vector<SeitenBild>& folien, const std::string& titel) {
  const std::string art = "application/vnd.openxmlformats-", punkt = art + "officedocument.presentationml.";
  OfficePaket::Paare teile{{"/ppt/presentation.xml", punkt + "presentation.main+xml"},
                           {"/ppt/slideMasters/slideMaster1.xml", punkt + "slideMaster+xml"},
                           {"/ppt/slideLayouts/slideLayout1.xml", punkt + "slideLayout+xml"},
                           {"/ppt/theme/theme1.xml", art + "officedocument.theme+xml"},
                           {"/docProps/core.xml", art + "package.core-properties+xml"}};
  // Targets are relative to the folder of presentation.xml, whereas the content types above name
  // parts from the root of the package.
  std::vector<OfficePaket::Beziehung> beziehungen{{"rIdMaster", "slideMaster", "slideMasters/slideMaster1.xml"},
                                                  {"rIdTheme", "theme", "theme/theme1.xml"}};
  std::string liste;
  for (size_t i = 1; i <= folien.size(); ++i) {
    const std::string nummer = std::to_string(i);
    teile.emplace_back("/ppt/slides/slide" + nummer + ".xml", punkt + "slide+xml");
    beziehungen.push_back({"rIdFolie" + nummer, "slide", "slides/slide" + nummer + ".xml"});
    // Slide ids must be at least 256, so the first slide gets 255 + 1.
    liste += "<p:sldId id=\"" + std::to_string(255 + i) + "\" r:id=\"rIdFolie" + nummer + "\"/>";
  }
  OfficePaket paket;
  // Pictures are covered by their extension jpg, so they need no entry in `teile`.
  paket.inhaltsarten({{"rels", art + "package.relationships+xml"}, {"xml", "application/xml"}, {"jpg", "image/jpeg"}},
                     teile);
  paket.beziehungen("_rels/.rels", {{"rId1", "officeDocument", "ppt/presentation.xml"},
                                    {"rId2", "core-properties", "docProps/core.xml"}});
  paket.kern(titel);
  paket.xml("ppt/presentation.xml",
            wurzel("presentation", " saveSubsetFonts=\"1\"",
                   "<p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rIdMaster\"/></p:sldMasterIdLst>"
                   "<p:sldIdLst>" +
                       liste + "</p:sldIdLst><p:sldSz cx=\"" + std::to_string(BREITE) + "\" cy=\"" +
                       std::to_string(HOEHE) + "\"/><p:notesSz cx=\"6858000\" cy=\"9144000\"/>"));
  paket.beziehungen("ppt/_rels/presentation.xml.rels", beziehungen);
  paket.xml("ppt/slideMasters/slideMaster1.xml", vorlage());
  paket.beziehungen(
      "ppt/slideMasters/_rels/slideMaster1.xml.rels",
      {{"rId1", "slideLayout", "../slideLayouts/slideLayout1.xml"}, {"rId2", "theme", "../theme/theme1.xml"}});
  paket.xml("ppt/slideLayouts/slideLayout1.xml",
            wurzel("sldLayout", " type=\"blank\" preserve=\"1\"", flaeche() + FARBEN_ERBEN));
  paket.beziehungen("ppt/slideLayouts/_rels/slideLayout1.xml.rels",
                    {{"rId1", "slideMaster", "../slideMasters/slideMaster1.xml"}});
  paket.xml("ppt/theme/theme1.xml", thema());
  // Counts from 1 as the first loop does, so that the file names agree with those already listed.
  for (size_t i = 1; i <= folien.size(); ++i) {
    const std::string nummer = std::to_string(i);
    paket.xml("ppt/slides/slide" + nummer + ".xml", folie(folien[i - 1], i));
    paket.beziehungen("ppt/slides/_rels/slide" + nummer + ".xml.rels",
                      {{"rId1", "slideLayout", "../slideLayouts/slideLayout1.xml"},
                       {"rIdBild", "image", "../media/seite" + nummer + ".jpg"}});
    paket.dazu("ppt/media/seite" + nummer + ".jpg", folien[i - 1].daten);
  }
  return paket.packen();
}

}  // namespace

Aufgabe<OfficeDatei> pdfAlsPowerPoint(Bytes pdf, std::string titel, SeitenFortschritt fortschritt) {
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(pdf);
  BildAuftrag auftrag{.guete = 85, .meistePunkte = 20e6};
  for (size_t i = 0; i < dokument->pages().size(); ++i) auftrag.seiten.push_back(int(i));
  OfficeDatei aus;
  std::vector<SeitenBild> folien;
  // The lambda holds references to `aus` and `folien`; they stay valid because the drawing is
  // awaited here.
  co_await seitenZeichnen(dokument, auftrag, fortschritt, [&](SeitenBild bild) -> Aufgabe<> {
    // A page without a picture gets no slide and is reported by its number, counted from 1. Later
    // pages move up: if page 2 of 3 fails, page 3 becomes the second slide.
    if (bild.daten.empty()) {
      aus.ohneBild.push_back(bild.seite + 1);
    } else {
      folien.push_back(std::move(bild));
    }
    co_return;
  });
  // The document can go before the package is built, which needs only the collected pictures and
  // the title.
  co_await dokument->dispose();
  aus.daten = co_await imHintergrund([&] { return pptxErzeugen(folien, titel); });
  co_return aus;
}

}  // namespace ostrel
