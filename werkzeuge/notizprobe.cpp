// notizprobe FILE [TRIES] [SEED] [--zeigen]: types notes, amounts and dates onto free places of a page, as chance has
// it, and exports it each time as text, Word and Excel. Names what the page itself no longer says as it does without
// them: rows and columns of tables, paragraphs, amounts; and notes that do not stand there once and whole. "told"
// counts the workbooks about which the user is told (data/export/gegenprobe.h).
#include <cstdio>
#include <cstring>
#include <map>
#include <random>
#include <set>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/export/excel_export.h"
#include "data/export/office_paket.h"
#include "data/export/seiten_texte.h"
#include "data/export/word_export.h"
#include "data/modell/text/schrift_breiten.h"
#include "engine/dokument.h"
#include "grund/abbild.h"
#include "grund/text.h"

using namespace ostrel;

namespace {

struct Zelle {
  std::string spalte{}, text{};
  bool zahl = false;
  bool operator==(const Zelle&) const = default;
};
using Reihen = std::vector<std::vector<Zelle>>;

std::string zwischen(std::string_view xml, std::string_view von, std::string_view bis, size_t& ort) {
  const size_t a = xml.find(von, ort);
  if (a == xml.npos) return ort = xml.npos, "";
  const size_t b = std::min(xml.find(bis, a + von.size()), xml.size());
  ort = b;
  return std::string(xml.substr(a + von.size(), b - a - von.size()));
}

std::string worte(std::string text) {  // without tags
  std::string aus;
  bool tag = false;
  for (const char c : text) {
    if (c == '<') tag = true;
    if (!tag) aus += c;
    if (c == '>') tag = false;
  }
  return verbunden(woerter(aus), " ");
}

Reihen ausExcel(const Bytes& datei) {
  const Bytes daten = zipLesen(datei, "xl/worksheets/sheet1.xml", 1 << 26, true);
  Reihen aus;
  for (size_t ort = 0; ort != std::string::npos;) {
    const std::string reihe = zwischen(daten.text(), "<row ", "</row>", ort);
    std::vector<Zelle> zellen;
    for (size_t z = 0; !reihe.empty() && z != std::string::npos;) {
      const std::string zelle = zwischen(reihe, "<c r=\"", "</c>", z);
      if (zelle.empty()) continue;
      zellen.push_back({zelle.substr(0, zelle.find_first_of("0123456789")), worte(zelle.substr(zelle.find('>') + 1)),
                        zelle.find("<v>") != std::string::npos});
    }
    if (!zellen.empty()) aus.push_back(std::move(zellen));
  }
  return aus;
}

Reihen ausWord(const Bytes& datei) {  // paragraphs, and the rows of tables
  const Bytes daten = zipLesen(datei, "word/document.xml", 1 << 26, true);
  const std::string xml = ersetzt(std::string(daten.text()), "<w:tab/>", " ");
  Reihen aus;
  for (size_t ort = 0; ort < xml.size();) {
    const size_t absatz = std::min(xml.find("<w:p>", ort), xml.size()),
                 reihe = std::min(xml.find("<w:tr>", ort), xml.size());
    const bool tabelle = reihe < absatz;
    const size_t von = std::min(absatz, reihe),
                 bis = std::min(xml.find(tabelle ? "</w:tr>" : "</w:p>", von), xml.size());
    if (von == xml.size()) break;
    std::vector<Zelle> zellen;
    const std::string hier = xml.substr(von, bis - von);
    int nummer = 0;
    for (const std::string& t : tabelle ? geteilt(hier, "</w:tc>") : std::vector{hier}) {
      ++nummer;
      if (const std::string text = worte(t); !text.empty()) zellen.push_back({std::string(1, char(64 + nummer)), text});
    }
    if (!zellen.empty()) aus.push_back(std::move(zellen));
    ort = bis;
  }
  return aus;
}

Reihen ausText(const std::string& text) {
  Reihen aus;
  for (const std::string& zeile : geteilt(text, "\n"))
    if (const std::string t = worte(zeile); !t.empty()) aus.push_back({{"", t}});
  return aus;
}

struct Ausgabe {
  std::map<std::string, Reihen> alle;
  std::string zweifel{};
};

Aufgabe<Ausgabe> ausgeben(std::shared_ptr<PdfBearbeitung> b, std::set<int> seiten) {
  const Bytes pdf = co_await fuerTextExport(b, nullptr, {.seiten = std::vector<int>(seiten.begin(), seiten.end())});
  Ausgabe aus;
  aus.alle["Text"] = ausText((co_await seitenTexte(pdf)).at(0));
  aus.alle["Word"] = ausWord((co_await pdfAlsWord(pdf, "")).daten);
  try {
    aus.alle["Excel"] = ausExcel(co_await pdfAlsExcel(pdf));
    for (const Excelblatt& blatt : co_await excelblaetter(pdf))
      for (const Abweichung& a : blatt.zweifel) aus.zweifel += (blatt.schlicht ? " =" : " ") + a.worte;
  } catch (const std::exception&) {
    aus.alle.try_emplace("Excel");  // a page without text has no workbook
  }
  co_return aus;
}

// The note is taken out where it stands whole, once.
bool ohneNotiz(Reihen& reihen, const std::string& notiz, const std::string& wert) {
  for (auto& reihe : reihen)
    for (Zelle& z : reihe) {
      if (z.zahl && z.text == wert) return z.text.clear(), true;
      const std::string mit = " " + z.text + " ";
      const size_t ort = mit.find(" " + notiz + " ");
      if (ort == mit.npos) continue;
      z.text = verbunden(woerter(mit.substr(0, ort) + " " + mit.substr(ort + notiz.size() + 1)), " ");
      return true;
    }
  return false;
}

void ohneLeere(Reihen& reihen) {
  for (auto& r : reihen) std::erase_if(r, [](const Zelle& z) { return z.text.empty(); });
  std::erase_if(reihen, [](const auto& r) { return r.empty(); });
}

std::string gezeigt(const Reihen& reihen, size_t i) {
  std::string aus;
  if (i < reihen.size())
    for (const Zelle& z : reihen[i]) aus += (aus.empty() ? "" : " | ") + z.text + (z.zahl ? "#" : "");
  return aus;
}

// What differs first; nothing when the page says the same.
std::string unterschied(const Reihen& soll, const Reihen& ist) {
  std::map<std::string, std::string> spalten, zurueck;
  for (size_t i = 0; i < std::max(soll.size(), ist.size()); ++i) {
    const auto anders = [&](const char* was) {
      return std::string(was) + ": " + gezeigt(soll, i) + "  =>  " + gezeigt(ist, i);
    };
    if (i >= soll.size() || i >= ist.size() || soll[i].size() != ist[i].size()) return anders("cells");
    for (size_t k = 0; k < soll[i].size(); ++k) {
      const Zelle &a = soll[i][k], &b = ist[i][k];
      if (a.text != b.text || a.zahl != b.zahl) return anders("words");
      if (soll[i].size() > 1 && (spalten.try_emplace(a.spalte, b.spalte).first->second != b.spalte ||
                                 zurueck.try_emplace(b.spalte, a.spalte).first->second != a.spalte))
        return anders("columns");
    }
  }
  return "";
}

Aufgabe<> proben(std::string pfad, int versuche, unsigned saat, bool zeigen) {
  const Bytes pdf = co_await DateiAbbild::lesen(pfad);
  const auto b = co_await PdfBearbeitung::oeffnen(pdf, "probe.pdf");
  std::minstd_rand zufall(saat);
  const auto von0bis = [&](double bis) { return bis * double(zufall() % 100000) / 100000; };
  const int seite = std::min(int(zufall() % 3), b->seitenzahl() - 1);
  const PdfPagePtr s = b->seiten().at(size_t(seite));
  const auto text = co_await s->loadStructuredText();
  const bool quer = int(s->rotation()) % 2 == 1;
  const double blattbreite = quer ? s->height() : s->width(), blatthoehe = quer ? s->width() : s->height();
  const Ausgabe ohne = co_await ausgeben(b, {seite});
  const std::pair<const char*, const char*> NOTIZEN[] = {{"Nachtrag", ""},
                                                         {"7777,25", "7777.25"},
                                                         {"28,63", "28.63"},
                                                         {"17.11.2026", "46343"},
                                                         {"4", "4"},
                                                         {"entfällt", ""},
                                                         {"siehe Beiblatt", ""},
                                                         {"X", ""},
                                                         {"Frau Quandt holt es am Montag ab", ""}};
  std::map<std::string, int> fehler;
  for (int i = 0; i < versuche; ++i) {
    const auto& [notiz, wert] = NOTIZEN[zufall() % std::size(NOTIZEN)];
    const double groesse = std::array{9.0, 10.0, 12.0, 14.0}[zufall() % 4];
    const double breite =
        groesse * standardTextBreite(notiz, false, "helvetica") / standardTextBreite("n", false, "helvetica") * 0.556;
    PdfRechteck ort;
    bool frei = false;
    for (int k = 0; k < 400 && !frei; ++k) {
      const double x = 20 + von0bis(blattbreite - breite - 40), y = 30 + von0bis(blatthoehe - 60);
      ort = {x, y, x + breite, y + 0.95 * groesse};
      frei = std::ranges::none_of(text->tinte, [&](const PdfRechteck& r) { return !r.leer() && r.schneidet(ort); });
      if (k < 200)
        frei = frei && std::ranges::any_of(text->tinte, [&](const PdfRechteck& r) {
                 return !r.leer() && r.schneidet(ort.erweitert(12));
               });
    }
    if (!frei) continue;
    b->anmerkungHinzufuegen(seite, neueAnmerkung({.art = AnmerkungsArt::text,
                                                  .punkte = {{ort.links, ort.oben + 0.1 * groesse}},
                                                  .text = notiz,
                                                  .schriftgroesse = groesse}));
    Ausgabe mit = co_await ausgeben(b, {seite});
    b->rueckgaengig();
    if (!mit.zweifel.empty()) {
      ++fehler["told"];
      if (zeigen)
        std::printf("  told [%s %.0f pt at %.0f %.0f]%s\n", notiz, groesse, ort.links, ort.unten,
                    mit.zweifel.substr(0, 300).c_str());
    }
    for (auto& [art, reihen] : mit.alle) {
      std::string was;
      if (!ohneNotiz(reihen, notiz, wert)) was = "note";
      ohneLeere(reihen);
      const std::string anders = unterschied(ohne.alle.at(art), reihen);
      if (was.empty() && anders.empty()) continue;
      const std::string kurz = was.empty() ? anders.substr(0, anders.find(':')) : was;
      ++fehler[art + " " + kurz];
      if (zeigen)
        std::printf("  %s [%s %.0f pt at %.0f %.0f] %s %s\n", art.c_str(), notiz, groesse, ort.links, ort.unten,
                    was.c_str(), anders.substr(0, 400).c_str());
    }
    ++fehler["tries"];
  }
  std::printf("%s", pfad.substr(pfad.rfind('/') + 1).c_str());
  for (const auto& [was, wieOft] : fehler) std::printf("  %s %d", was.c_str(), wieOft);
  std::printf("\n");
}

}  // namespace

int main(int anzahl, char** argumente) {
  if (anzahl < 2) return 2;
  try {
    abwarten(proben(argumente[1], anzahl > 2 ? std::atoi(argumente[2]) : 50,
                    anzahl > 3 ? unsigned(std::atoi(argumente[3])) : 1, anzahl > 4));
  } catch (const std::exception& e) {
    std::fprintf(stderr, "%s\n", e.what());
    return 1;
  }
}
