#include "data/export/excel_export.h"

#include <algorithm>
#include <set>

#include "data/export/office_paket.h"
#include "data/export/word_export.h"
#include "data/modell/xml.h"
#include "engine/dokument.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr std::string_view EXCEL = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";

// At most 31 characters, without those that Excel refuses, and each only once.
std::vector<std::string> blattNamen(const std::vector<std::pair<std::string, ZellenTabelle>>& blaetter) {
  std::vector<std::string> aus;
  std::set<std::string> vergeben;
  for (const auto& [wunsch, _] : blaetter) {
    std::u32string name = zuUtf32(wunsch);
    std::ranges::replace_if(
        name, [](char32_t c) { return std::u32string_view(U":\\/?*[]").find(c) != std::u32string_view::npos; }, U' ');
    name = zuUtf32(getrimmt(zuUtf8(name))).substr(0, 31);
    const std::string nummer = std::to_string(aus.size() + 1);
    if (name.empty()) name = zuUtf32("Blatt " + nummer);
    std::string fertig = zuUtf8(name);
    for (int k = int(aus.size()) + 1; !vergeben.insert(klein(fertig)).second; ++k) {
      const std::string zusatz = " (" + std::to_string(k) + ")";
      fertig = zuUtf8(name.substr(0, 31 - zusatz.size())) + zusatz;
    }
    aus.push_back(fertig);
  }
  return aus;
}

std::string blattXml(const ZellenTabelle& tabelle) {
  std::string aus = "<worksheet xmlns=\"" + std::string(EXCEL) + "\"><sheetData>";
  for (size_t r = 0; r < tabelle.size(); ++r) {
    const std::string nummer = std::to_string(r + 1);
    aus += "<row r=\"" + nummer + "\">";
    for (size_t c = 0; c < tabelle[r].size(); ++c) {
      const std::string& text = tabelle[r][c];
      if (text.empty()) continue;
      aus += "<c r=\"" + spaltenName(int(c)) + nummer + "\"";
      if (const auto zahl = deutscheZahl(text)) {
        aus += "><v>" + *zahl + "</v></c>";
      } else {
        aus += " t=\"inlineStr\"><is><t xml:space=\"preserve\">" + xmlMaskiert(text) + "</t></is></c>";
      }
    }
    aus += "</row>";
  }
  return aus + "</sheetData></worksheet>";
}

std::string formate() {
  return "<styleSheet xmlns=\"" + std::string(EXCEL) +
         "\"><fonts count=\"1\"><font><sz val=\"11\"/><name val=\"Calibri\"/></font></fonts><fills count=\"2\"><fill>"
         "<patternFill patternType=\"none\"/></fill><fill><patternFill patternType=\"gray125\"/></fill></fills>"
         "<borders count=\"1\"><border><left/><right/><top/><bottom/><diagonal/></border></borders>"
         "<cellStyleXfs count=\"1\"><xf numFmtId=\"0\" fontId=\"0\" fillId=\"0\" borderId=\"0\"/></cellStyleXfs>"
         "<cellXfs count=\"1\"><xf numFmtId=\"0\" fontId=\"0\" fillId=\"0\" borderId=\"0\" xfId=\"0\"/></cellXfs>"
         "</styleSheet>";
}

}  // namespace

ZellenTabelle tabelleAusZeilen(const std::vector<TextZeile>& alle) {
  constexpr double naehe = 6;  // points: left edges that belong to one column
  std::vector<const TextZeile*> zeilen;
  for (const TextZeile& z : alle) {
    if (!getrimmt(z.text).empty()) zeilen.push_back(&z);
  }
  std::ranges::stable_sort(zeilen, std::greater(), [](const TextZeile* z) { return z->rechteck.oben; });

  std::vector<std::vector<const TextZeile*>> reihen;
  for (const TextZeile* z : zeilen) {
    const auto da = std::ranges::find_if(reihen, [&](const auto& reihe) {
      const PdfRechteck &a = reihe.front()->rechteck, &b = z->rechteck;
      return std::min(a.oben, b.oben) - std::max(a.unten, b.unten) > 0.5 * std::min(a.hoehe(), b.hoehe());
    });
    da == reihen.end() ? reihen.push_back({z}) : da->push_back(z);
  }
  std::vector<double> kanten, spalten;
  for (const TextZeile* z : zeilen) kanten.push_back(z->rechteck.links);
  std::ranges::sort(kanten);
  for (const double x : kanten) {
    if (spalten.empty() || x > spalten.back() + naehe) spalten.push_back(x);
  }

  ZellenTabelle aus;
  for (auto& reihe : reihen) {
    std::ranges::stable_sort(reihe, {}, [](const TextZeile* z) { return z->rechteck.links; });
    std::vector<std::string>& zellen = aus.emplace_back(spalten.size());
    for (const TextZeile* z : reihe) {
      const auto danach = std::ranges::upper_bound(spalten, z->rechteck.links + naehe);
      std::string& zelle = zellen[size_t(std::max<std::ptrdiff_t>(danach - spalten.begin() - 1, 0))];
      zelle += (zelle.empty() ? "" : " ") + getrimmt(ersetzt(z->text, "\2", "-"));
    }
    while (!zellen.empty() && zellen.back().empty()) zellen.pop_back();
  }
  return aus;
}

std::optional<std::string> deutscheZahl(std::string_view text) {
  static const Muster muster("^-?(?:(?:0|[1-9]\\d*)|[1-9]\\d{0,2}(?:\\.\\d{3})+)(?:,\\d+)?$");
  std::string zahl = getrimmt(text);
  constexpr long genau = 15;  // a spreadsheet keeps no more digits
  if (muster.teile(zahl).empty() || std::ranges::count_if(zahl, [](char c) { return c >= '0' && c <= '9'; }) > genau) {
    return {};
  }
  zahl = ersetzt(ersetzt(zahl, ".", ""), ",", ".");
  if (zahl.find('.') != std::string::npos) {
    zahl.erase(zahl.find_last_not_of('0') + 1);
    if (zahl.ends_with('.')) zahl.pop_back();
  }
  return zahl == "-0" ? "0" : zahl;
}

std::string spaltenName(int spalte) {
  std::string aus;
  for (int n = spalte + 1; n > 0; n = (n - 1) / 26) aus.insert(aus.begin(), char('A' + (n - 1) % 26));
  return aus;
}

Bytes xlsxErzeugen(const std::vector<std::pair<std::string, ZellenTabelle>>& gewuenscht) {
  auto blaetter = gewuenscht;
  if (blaetter.empty()) blaetter.emplace_back("Blatt 1", ZellenTabelle());
  const std::vector<std::string> namen = blattNamen(blaetter);
  const std::string art = "application/vnd.openxmlformats-", excel = art + "officedocument.spreadsheetml.";
  OfficePaket paket;
  OfficePaket::Paare teile{{"/xl/workbook.xml", excel + "sheet.main+xml"}, {"/xl/styles.xml", excel + "styles+xml"}};
  std::vector<OfficePaket::Beziehung> beziehungen;
  std::string mappe = "<workbook xmlns=\"" + std::string(EXCEL) +
                      "\" xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\"><sheets>";
  for (size_t i = 0; i < blaetter.size(); ++i) {
    const std::string nummer = std::to_string(i + 1), datei = "worksheets/sheet" + nummer + ".xml";
    paket.xml("xl/" + datei, blattXml(blaetter[i].second));
    teile.emplace_back("/xl/" + datei, excel + "worksheet+xml");
    beziehungen.push_back({"rId" + nummer, "worksheet", datei});
    mappe += "<sheet name=\"" + xmlMaskiert(namen[i]) + "\" sheetId=\"" + nummer + "\" r:id=\"rId" + nummer + "\"/>";
  }
  beziehungen.push_back({"rIdStile", "styles", "styles.xml"});
  paket.inhaltsarten({{"rels", art + "package.relationships+xml"}, {"xml", "application/xml"}}, teile);
  paket.beziehungen("_rels/.rels", {{"rId1", "officeDocument", "xl/workbook.xml"}});
  paket.xml("xl/workbook.xml", mappe + "</sheets></workbook>");
  paket.beziehungen("xl/_rels/workbook.xml.rels", beziehungen);
  paket.xml("xl/styles.xml", formate());
  return paket.packen();
}

Aufgabe<Bytes> pdfAlsExcel(Bytes pdf, SeitenFortschritt fortschritt) {
  constexpr size_t meisteBlaetter = 50;
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(pdf);
  std::vector<std::pair<std::string, ZellenTabelle>> blaetter;
  const size_t anzahl = dokument->pages().size();
  for (size_t i = 0; i < anzahl; ++i) {
    if (fortschritt) fortschritt(int(i) + 1, int(anzahl));
    blaetter.emplace_back("Seite " + std::to_string(i + 1),
                          tabelleAusZeilen(co_await sichtbareZeilen(dokument->pages()[i])));
  }
  co_await dokument->dispose();
  if (anzahl > meisteBlaetter) {
    ZellenTabelle alle;
    for (auto& [name, tabelle] : blaetter) {
      if (&tabelle != &blaetter.front().second) alle.emplace_back();
      std::ranges::move(tabelle, std::back_inserter(alle));
    }
    blaetter = {{"Alle Seiten", std::move(alle)}};
  }
  co_return co_await imHintergrund([&] { return xlsxErzeugen(blaetter); });
}

}  // namespace ostrel
