#include "data/export/excel_export.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <span>

#include "data/export/office_paket.h"
#include "data/export/seiten_texte.h"
#include "data/export/textkopie.h"
#include "data/export/word_export.h"
#include "data/modell/text/schrift_breiten.h"
#include "data/modell/text/silbentrennung.h"
#include "data/modell/text/trennstriche.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "grund/betrag.h"
#include "grund/fehler.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "grund/xml.h"
#include "grund/zahl.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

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

const std::string MEHRZEILIG = "\n";  // the look of texts that have line breaks

// The looks of cells: currencies, and what else the cells ask for. The first is the usual one.
class Formate {
 public:
  size_t nummer(const std::string& format) {
    const auto da = std::ranges::find(_formate, format);
    if (da != _formate.end()) return size_t(da - _formate.begin());
    _formate.push_back(format);
    return _formate.size() - 1;
  }

  std::string xml() const {
    constexpr size_t erstes = 164;  // Excel's own end before
    std::string zahlen, zellen;
    for (size_t i = 0; i < _formate.size(); ++i) {
      if (_formate[i] == MEHRZEILIG) {
        zellen +=
            "<xf numFmtId=\"0\" fontId=\"0\" fillId=\"0\" borderId=\"0\" xfId=\"0\" applyAlignment=\"1\">"
            "<alignment vertical=\"top\" wrapText=\"1\"/></xf>";
        continue;
      }
      const std::string nummer = std::to_string(i == 0 ? 0 : erstes + i - 1);
      if (i > 0) zahlen += "<numFmt numFmtId=\"" + nummer + "\" formatCode=\"" + xmlMaskiert(_formate[i]) + "\"/>";
      zellen += "<xf numFmtId=\"" + nummer + "\" fontId=\"0\" fillId=\"0\" borderId=\"0\" xfId=\"0\"" +
                (i == 0 ? "/>" : " applyNumberFormat=\"1\"/>");
    }
    const std::string anzahl = std::to_string(_formate.size() - 1 - size_t(std::ranges::count(_formate, MEHRZEILIG))),
                      alle = std::to_string(_formate.size());
    return "<styleSheet xmlns=\"" + std::string(EXCEL) + "\"><numFmts count=\"" + anzahl + "\">" + zahlen +
           "</numFmts><fonts count=\"1\"><font><sz val=\"11\"/><name val=\"Calibri\"/></font></fonts><fills "
           "count=\"2\"><fill><patternFill patternType=\"none\"/></fill><fill><patternFill "
           "patternType=\"gray125\"/></fill></fills>"
           "<borders count=\"1\"><border><left/><right/><top/><bottom/><diagonal/></border></borders>"
           "<cellStyleXfs count=\"1\"><xf numFmtId=\"0\" fontId=\"0\" fillId=\"0\" borderId=\"0\"/></cellStyleXfs>"
           "<cellXfs count=\"" +
           alle + "\">" + zellen + "</cellXfs></styleSheet>";
  }

 private:
  std::vector<std::string> _formate{"", "#,##0\\ \"€\"", "#,##0.00\\ \"€\"", "#,##0\\ \"EUR\"", "#,##0.00\\ \"EUR\""};
};

using Werte = std::function<std::optional<Zellwert>(const std::string& text)>;  // as this document writes them

// As wide as what stands in them; texts may reach across empty cells.
std::string spaltenbreiten(const ZellenTabelle& tabelle, const Werte& werte) {
  constexpr size_t schmalste = 8, breiteste = 40;
  std::vector<size_t> breiten;
  for (const std::vector<std::string>& reihe : tabelle) {
    if (std::ranges::count_if(reihe, [](const std::string& t) { return !t.empty(); }) < 2) continue;
    breiten.resize(std::max(breiten.size(), reihe.size()), schmalste);
    for (size_t c = 0; c < reihe.size(); ++c) {
      const bool platzDaneben = c + 1 < reihe.size() && reihe[c + 1].empty();
      if (platzDaneben && !werte(reihe[c])) continue;
      for (const std::string& zeile : geteilt(reihe[c], "\n"))
        breiten[c] = std::clamp(utf16Laenge(zeile), breiten[c], breiteste);
    }
  }
  std::string aus;
  for (size_t c = 0; c < breiten.size(); ++c) {
    const std::string nummer = std::to_string(c + 1);
    aus += "<col min=\"" + nummer + "\" max=\"" + nummer + "\" width=\"" + std::to_string(breiten[c] + 2) +
           "\" customWidth=\"1\"/>";
  }
  return aus.empty() ? aus : "<cols>" + aus + "</cols>";
}

std::string inKlammern(int stellen) {
  const std::string zahl = "#,##0" + (stellen > 0 ? "." + std::string(size_t(stellen), '0') : "");
  return "\\(" + zahl + "\\);\\-\\(" + zahl + "\\)";
}

// Without a format, "1,0" and "1.250,00" are shown as 1 and 1250.
std::string wieGedruckt(const std::string& text, double wert) {
  static const Muster gruppen("(?<!\\d)\\d{1,3}[.,' \u00a0\u202f\u2009’]\\d{3}(?!\\d)");  // not in "44279,125"
  Betrag b = betragLesen(text).value_or(Betrag());
  if (b.gruppiert == std::fabs(wert) || b.gruppiert == wert) b.stellen = 0;
  const bool nullen = b.stellen > 0 && text.substr(0, text.find_last_of("0123456789") + 1).ends_with('0'),
             gruppiert = std::fabs(wert) >= 1000 && !gruppen.teile(text).empty();
  if (!nullen && !gruppiert) return "";
  return (gruppiert ? "#,##0" : "0") + (b.stellen > 0 ? "." + std::string(size_t(b.stellen), '0') : "");
}

std::string blattXml(ZellenTabelle tabelle, const Werte& werte, Formate& formate) {
  ZellenTabelle gedruckt = tabelle;
  marken(gedruckt, true);
  marken(tabelle, false);
  std::string aus = "<worksheet xmlns=\"" + std::string(EXCEL) + "\">" + spaltenbreiten(tabelle, werte) + "<sheetData>";
  std::set<std::pair<size_t, size_t>> texte = kennungsZellen(gedruckt);
  texte.merge(bewerteteZahlen(gedruckt));
  const std::set<std::pair<size_t, size_t>> eingeklammerte = eingeklammerteZahlen(gedruckt);
  for (const auto& ort : verweisZellen(tabelle))
    if (!eingeklammerte.contains(ort)) texte.insert(ort);
  const std::map<std::pair<size_t, size_t>, Zellwert> mitVorzeichen = ganzeMitVorzeichen(gedruckt);
  for (size_t r = 0; r < tabelle.size(); ++r) {
    const std::string nummer = std::to_string(r + 1);
    aus += "<row r=\"" + nummer + "\">";
    for (size_t c = 0; c < tabelle[r].size(); ++c) {
      const std::string& text = tabelle[r][c];
      if (text.empty()) continue;
      aus += "<c r=\"" + spaltenName(int(c)) + nummer + "\"";
      static const Muster zweiZahlen("\\d\\s*\\n\\s*\\d");  // "3" above "150,00" is not 3150
      const bool nurText = texte.contains({r, c}) || !zweiZahlen.teile(text).empty();
      const bool klammern = eingeklammerte.contains({r, c});
      const std::string zahl = ersetzt(klammern ? ohneKlammern(text) : text, "\n", " ");
      const auto ganze = mitVorzeichen.find({r, c});
      if (auto wert = nurText                        ? std::nullopt
                      : ganze != mitVorzeichen.end() ? std::optional(ganze->second)
                                                     : werte(zahl);
          wert && gleicherWert(zahl, *wert)) {
        if (klammern && wert->format.empty()) wert->format = inKlammern(betragLesen(zahl).value_or(Betrag()).stellen);
        if (wert->format.empty()) wert->format = wieGedruckt(zahl, zahlLesen(wert->zahl).value_or(0));
        if (!wert->format.empty()) aus += " s=\"" + std::to_string(formate.nummer(wert->format)) + "\"";
        aus += "><v>" + wert->zahl + "</v></c>";
      } else {
        if (text.find('\n') != std::string::npos) aus += " s=\"" + std::to_string(formate.nummer(MEHRZEILIG)) + "\"";
        aus += " t=\"inlineStr\"><is><t xml:space=\"preserve\">" + xmlMaskiert(text) + "</t></is></c>";
      }
    }
    aus += "</row>";
  }
  return aus + "</sheetData></worksheet>";
}

constexpr double NAEHE = 6;  // points: left edges that belong to one column

using Reihen = std::vector<std::vector<TextZeile>>;

std::optional<Betrag> mengeIn(const TextZeile& z) { return menge(getrimmt(z.text)); }
size_t stellen(const Betrag& b) { return b.gruppiert ? 0 : size_t(b.stellen); }

// "Gesamtbetrag 1.513,56": where the amount at the end begins. Numbers alone belong to their text: "3. Juni 2025".
std::optional<size_t> betragAmEnde(const std::string& text, bool luecken) {
  constexpr int meisteLeerzeichen = 4;
  static const Muster gruppen("^\\d{1,3}(?: \\d{3})+$"), zahlen("\\d \\d");
  // "88 (42.1)", "71.4 ± 9.8": a share or a spread belongs to its number. Alone, the former would be less than nothing.
  static const Muster mitZusatz("^[<>≤≥]? ?\\d[\\d.,]* ?[(\\[±] ?[-−–+<>≤≥]? ?\\d");
  if (text.empty() || menge(text) || !gruppen.teile(text).empty() || !mitZusatz.teile(text).empty()) return {};
  std::optional<size_t> aus;
  size_t ort = text.size();
  for (int i = 0; i < meisteLeerzeichen && ort > 0; ++i) {
    ort = text.rfind(' ', ort - 1);
    if (ort == std::string::npos || ort == 0) break;
    const std::string ende = text.substr(ort + 1);
    const auto b = menge(ende);
    if (b && (b->dezimal != 0 || !b->einheit.empty()) && (luecken || zahlen.teile(ende).empty())) aus = ort + 1;
  }
  // A name that its cell cuts off goes on with the next one: "Forderungen aus Lie-850,00".
  static const Muster abgeschnitten("\\p{L}([-−–]?\\d{1,3}(?:[.,']?\\d{3})*[.,]\\d\\d)$");
  if (const auto t = aus ? std::vector<std::string>() : abgeschnitten.teile(text); !t.empty())
    aus = text.size() - t[1].size();
  return aus;
}

// Dots lead from its label to it: "Grundbetrag ......... 350,00 €".
std::optional<size_t> betragHinterPunkten(const std::string& text) {
  const size_t punkte = text.find("...."), ort = text.find_first_not_of(". ", punkte);
  if (text.find_first_not_of(". ") >= punkte || ort >= text.size()) return {};
  const auto b = menge(text.substr(ort));
  return b && (b->dezimal != 0 || !b->einheit.empty()) ? std::optional(ort) : std::nullopt;
}

// Whether amounts stand alone that are written "1 513,56".
bool mitLuecken(const Reihen& reihen) {
  static const Muster gruppen("^-?\\d{1,3}(?:[ \u00a0\u202f\u2009]\\d{3})+,\\d");
  return std::ranges::any_of(reihen, [](const auto& reihe) {
    return std::ranges::any_of(reihe, [](const TextZeile& z) { return !gruppen.teile(getrimmt(z.text)).empty(); });
  });
}

// A total stands so close to its label that both were read as one text. Other amounts end at the same place.
void summenAbtrennen(Reihen& reihen) {
  constexpr double gleich = 2;                    // points
  std::vector<std::pair<double, size_t>> kanten;  // where amounts end, and their decimals
  double anfang = 1e9;
  for (const auto& reihe : reihen)
    for (const TextZeile& z : reihe) {
      anfang = std::min(anfang, z.rechteck.links);
      if (const auto b = mengeIn(z)) kanten.emplace_back(z.rechteck.rechts, stellen(*b));
    }
  const bool luecken = mitLuecken(reihen);
  for (auto& reihe : reihen)
    for (size_t i = 0; i < reihe.size(); ++i) {
      TextZeile& z = reihe[i];
      const std::string text = getrimmt(mitPunkten(z.text));
      const auto geleitet = betragHinterPunkten(text);
      const auto ort = geleitet ? geleitet : betragAmEnde(text, luecken);
      if (!ort) continue;
      const std::string betrag = text.substr(*ort);
      if (!geleitet && std::ranges::none_of(kanten, [&, hier = stellen(*menge(betrag))](const auto& k) {
            return std::abs(k.first - z.rechteck.rechts) < gleich && k.second == hier;
          }))
        continue;
      const auto breite = [](const std::string& text) { return standardTextBreite(text, false, "helvetica"); };
      TextZeile zahl{z.rechteck, betrag};
      zahl.rechteck.links = z.rechteck.rechts - z.rechteck.breite() * breite(betrag) / breite(text);
      z.text = getrimmt(text.substr(0, *ort));
      if (i == 0) z.rechteck.links = anfang;  // it heads its row, however far to the right it was moved
      z.rechteck.rechts = z.rechteck.links + 1;
      reihe.insert(reihe.begin() + std::ptrdiff_t(++i), std::move(zahl));
    }
}

using Reihe = std::vector<TextZeile>;

bool untereinander(const PdfRechteck& a, const PdfRechteck& b) { return a.links < b.rechts && b.links < a.rechts; }

bool beruehrt(const Reihe& reihe, const TextZeile& z) {
  return std::ranges::any_of(reihe, [&](const TextZeile& a) { return untereinander(z.rechteck, a.rechteck); });
}

bool setztFort(const Reihe& reihe, const Reihe& rand) {
  return std::ranges::all_of(reihe, [&](const TextZeile& z) { return beruehrt(rand, z); });
}

bool istBetrag(const std::string& text) {
  const auto b = menge(text);
  return b && b->dezimal != 0;
}

bool istStrich(const TextZeile& z) {
  const std::string text = getrimmt(mitTrennstrichen(z.text));
  return text == "-" || text == "–" || text == "−";
}

bool mitBetrag(const Reihe& reihe) {
  return std::ranges::any_of(reihe, [](const TextZeile& z) { return istBetrag(getrimmt(z.text)); });
}

// An EAN that is too long for its cell goes on in the next line.
bool langeNummerGehtWeiter(const std::string& zelle, const std::string& zeile) {
  static const Muster lang("^\\d{8,}$"), ziffern("^\\d+$");
  return !lang.teile(zelle).empty() && !ziffern.teile(zeile).empty() && zeile.size() < zelle.size();
}

// A value that is too wide for its cell: "-|59,50", "107.856,0|0", "139|233,32", "180,6|%". Nothing when these are two.
std::string geteilterWert(const std::string& oben, const std::string& unten) {
  static const Muster anfang("^-?\\d{1,3}(?: \\d{3})*$"), ende("^\\d{3}(?: \\d{3})*,\\d\\d$"), dezimal("\\d[.,]\\d?$"),
      rest("^\\d{1,2}$"), cent("[.,]\\d\\d$"), minus("^[-−–]$");
  const std::string eins = oben + unten;
  if (istDatum(eins) && !istDatum(oben)) return eins;
  if ((unten == "-" && menge(eins)) || (!minus.teile(oben).empty() && istBetrag(unten) && menge("-" + unten)))
    return eins;
  if (!anfang.teile(oben).empty() && !ende.teile(unten).empty()) return oben + " " + unten;
  if (!dezimal.teile(oben).empty() && !rest.teile(unten).empty() && !cent.teile(eins).empty() && menge(eins))
    return eins;
  return unten == "%" && menge(oben) ? oben + " " + unten : "";
}

// The next line of a cell. Not when an amount or a day would be lost in a text.
bool zelleFortsetzen(std::string& zelle, const std::string& zeile) {
  const std::string wert = geteilterWert(zelle, zeile);
  if (!wert.empty() || langeNummerGehtWeiter(zelle, zeile)) {
    zelle = wert.empty() ? zelle + zeile : wert;
    return true;
  }
  if (istBetrag(zeile) || istDatum(zelle) || (menge(zelle) && (menge(zeile) || !menge(zelle + " " + zeile))))
    return false;
  zeileAnhaengen(zelle, zeile);
  return true;
}

// The cells of rows of text that are one row of a table.
std::optional<Reihe> zusammen(const Reihen& reihen, size_t von, size_t bis) {
  Reihe aus;
  for (size_t r = von; r < bis; ++r)
    for (const TextZeile& z : reihen[r]) {
      const std::string text = getrimmt(mitTrennstrichen(z.text));
      const auto zelle =
          std::ranges::find_if(aus, [&](const TextZeile& a) { return untereinander(a.rechteck, z.rechteck); });
      if (zelle == aus.end()) {
        aus.push_back({z.rechteck, text});
        continue;
      }
      if (!zelleFortsetzen(zelle->text, text)) return {};
      zelle->rechteck.links = std::min(zelle->rechteck.links, z.rechteck.links);
      zelle->rechteck.rechts = std::max(zelle->rechteck.rechts, z.rechteck.rechts);
    }
  std::ranges::sort(aus, {}, [](const TextZeile& z) { return z.rechteck.links; });
  for (TextZeile& z : aus) stricheAufloesen({&z.text}, deutscherText("", z.text));
  return aus;
}

double abstand(const Reihen& reihen, size_t davor, size_t danach) {
  return reihen[davor].front().rechteck.oben - reihen[danach].front().rechteck.oben;
}

// The lines of a cell stand closer to each other than to the next row, at its top, its middle or its bottom.
class Zeilenabstaende {
 public:
  explicit Zeilenabstaende(Reihen reihen) : _reihen(std::move(reihen)) {
    for (const Reihe& reihe : _reihen) _kerne.push_back(hatZahlen(reihe));
  }

  Reihen vereint() {
    Reihen aus;
    const auto uebernehmen = [&](size_t von, size_t bis) {
      aus.insert(aus.end(), _reihen.begin() + std::ptrdiff_t(von), _reihen.begin() + std::ptrdiff_t(bis));
    };
    for (size_t r = 0; r < _reihen.size(); ++r) {
      const std::vector<Bereich> tabelle = tabelleAb(r);
      if (tabelle.empty()) continue;
      uebernehmen(_frei, tabelle.front().von);
      for (const Bereich& b : tabelle)
        if (auto eine = b.einzeln() ? std::nullopt : zusammen(_reihen, b.von, b.bis))
          aus.push_back(std::move(*eine));
        else
          uebernehmen(b.von, b.bis);
      _frei = tabelle.back().bis;
      r = _frei - 1;
    }
    uebernehmen(_frei, _reihen.size());
    return aus;
  }

 private:
  static constexpr double gleich = 1;  // points
  static constexpr double LUECKE = 3;  // line heights between two rows at most
  static constexpr size_t KEINE = size_t(-1);

  struct Bereich {  // the lines of a row of the table
    size_t von, bis;
    size_t kern = KEINE;  // the one that has its numbers
    bool einzeln() const { return bis - von == 1 || kern == KEINE; }
  };

  bool istKern(size_t r) const { return _kerne[r]; }
  static bool hatZahlen(const Reihe& reihe) {
    return (reihe.size() > 1 && (mitBetrag(reihe) || std::all_of(reihe.begin() + 1, reihe.end(), istStrich))) ||
           (reihe.size() > 2 && std::ranges::any_of(reihe, [](const TextZeile& z) { return mengeIn(z).has_value(); }));
  }

  // As left-aligned, right-aligned or centred lines of cells do.
  bool passt(size_t zeile, const Bereich& b) const {
    constexpr double buendig = 2;  // points, as letters begin differently
    return std::ranges::all_of(_reihen[zeile], [&](const TextZeile& z) {
      const PdfRechteck& hier = z.rechteck;
      const auto darunter = [&](const TextZeile& a) { return untereinander(a.rechteck, hier); };
      const auto ausgerichtet = [&](const TextZeile& a) {
        return darunter(a) && (std::abs(a.rechteck.links - hier.links) < buendig ||
                               std::abs(a.rechteck.rechts - hier.rechts) < buendig ||
                               std::abs(a.rechteck.mitte().x - hier.mitte().x) < buendig);
      };
      bool gefunden = false;
      for (size_t r = b.von; r < b.bis; ++r) {
        if (r == zeile) continue;
        if (std::ranges::count_if(_reihen[r], darunter) > 1) return false;
        gefunden |= std::ranges::any_of(_reihen[r], ausgerichtet);
      }
      return gefunden;
    });
  }

  size_t ersteFremde(const Bereich& b) const {
    size_t r = b.von;
    while (r < b.bis && (r == b.kern || passt(r, b))) ++r;
    return r;
  }

  double weitester(size_t r) const { return LUECKE * _reihen[r].front().rechteck.hoehe(); }

  // From the end of a row to the beginning of the next one; 0: none follows. Some rows are higher than their texts
  // need, single ones lower.
  double reihenabstand(size_t r) const {
    std::vector<double> alle;
    double seitKern = 0;
    for (++r; r < _reihen.size(); ++r) {
      const double hier = abstand(_reihen, r - 1, r);
      if (hier > weitester(r)) break;
      seitKern = std::max(seitKern, hier);
      if (istKern(r)) alle.push_back(std::exchange(seitKern, 0));
    }
    if (alle.empty()) return 0;
    const auto ueblich = alle.begin() + std::ptrdiff_t(alle.size() / 4);
    std::ranges::nth_element(alle, ueblich);
    return *ueblich;
  }

  // Rows of one table that begin at the line `r`; none when nothing is wrapped.
  std::vector<Bereich> tabelleAb(size_t r) const {
    constexpr size_t genug = 3, vieleZellen = 4;
    if (!istKern(r)) return {};
    const double weit = reihenabstand(r);
    if (weit == 0) return {};
    std::vector<Bereich> aus = reihenAb(r, weit);
    bool darueber = false, darunter = false;
    for (size_t i = 0; i < aus.size(); ++i) {
      darueber |= i > 0 && aus[i].kern != KEINE && aus[i].kern > aus[i].von;
      darunter |= i + 1 < aus.size() && aus[i].kern != KEINE && aus[i].kern + 1 < aus[i].bis;
    }
    // Other texts may stand close above the first row and below the last one.
    if (!darunter && !aus.empty()) aus.back().bis = aus.back().kern + 1;
    while (darueber && aus.front().von > _frei && !istKern(aus.front().von - 1) &&
           abstand(_reihen, aus.front().von - 1, aus.front().von) <= weit - gleich &&
           passt(aus.front().von - 1, aus.front()))
      --aus.front().von;
    const auto zeilen = size_t(std::ranges::count_if(aus, [](const Bereich& b) { return b.kern != KEINE; }));
    const bool breit = _reihen[r].size() >= vieleZellen;
    if (zeilen + breit < genug) return {};
    if (const auto kopf = kopfUeber(aus.front(), weit)) aus.insert(aus.begin(), *kopf);
    return gleichmaessig(aus, weit) ? aus : std::vector<Bereich>();
  }

  // Headings of several lines. A row with numbers is none, however close it stands below its own heading.
  std::optional<Bereich> kopfUeber(const Bereich& erste, double weit) const {
    constexpr size_t wenigste = 3;  // side by side
    if (erste.von <= _frei || istKern(erste.von - 1) ||
        abstand(_reihen, erste.von - 1, erste.von) > weitester(erste.von))
      return {};
    Bereich aus{erste.von - 1, erste.von, erste.von - 1};
    while (aus.von > _frei && !istKern(aus.von - 1) && abstand(_reihen, aus.von - 1, aus.von) <= weit - gleich) {
      Bereich mehr{aus.von - 1, aus.bis, aus.kern};
      if (_reihen[mehr.von].size() > _reihen[mehr.kern].size()) mehr.kern = mehr.von;
      if (ersteFremde(mehr) < mehr.bis) break;
      aus = mehr;
    }
    return aus.einzeln() || _reihen[aus.kern].size() < wenigste ? std::nullopt : std::optional(aus);
  }

  std::vector<Bereich> reihenAb(size_t r, double weit) const {
    std::vector<Bereich> aus{{r, r + 1, r}};
    for (size_t i = r + 1; i < _reihen.size(); ++i) {
      const double hier = abstand(_reihen, i - 1, i);
      if (hier > weitester(i)) break;
      if (hier > weit - gleich)
        aus.push_back({i, i + 1});
      else
        aus.back().bis = i + 1;
      if (!istKern(i)) continue;
      if (aus.back().kern != KEINE) {  // rows that stand closer
        aus.pop_back();
        break;
      }
      aus.back().kern = i;
    }
    for (size_t i = 0; i < aus.size(); ++i) {
      Bereich& b = aus[i];
      if (b.einzeln()) continue;
      if (i == 0) mitErsterZeile(b, weit);
      const size_t fremd = ersteFremde(b);
      if (fremd == b.bis) continue;
      b.bis = fremd;
      aus.resize(fremd > b.kern ? i + 1 : i);
    }
    while (!aus.empty() && aus.back().kern == KEINE) aus.pop_back();
    return aus;
  }

  // A centred cell of the first row has as many lines above its numbers as below them.
  void mitErsterZeile(Bereich& b, double weit) const {
    const size_t unten = b.bis - 1 - b.kern;
    if (b.von != b.kern || b.von < _frei + unten) return;
    const Bereich ganz{b.von - unten, b.bis, b.kern};
    for (size_t r = ganz.von; r < b.von; ++r)
      if (istKern(r) || abstand(_reihen, r, r + 1) > weit - gleich) return;
    if (ersteFremde(b) < b.bis && ersteFremde(ganz) == ganz.bis) b = ganz;
  }

  // Centred cells with one line more than others stand half a line higher. Rows that are hardly further apart than the
  // lines of a cell could be these.
  bool gleichmaessig(const std::vector<Bereich>& tabelle, double weit) const {
    constexpr double WEITER = 1.15;  // times as far
    std::vector<double> alle;
    for (const Bereich& b : tabelle)
      for (size_t r = b.von + 1; r < b.bis && !b.einzeln(); ++r) alle.push_back(abstand(_reihen, r - 1, r));
    if (alle.empty()) return false;
    const double zeile = std::ranges::max(alle);
    return weit > WEITER * zeile && std::ranges::all_of(alle, [&](double a) {
             return std::abs(a - zeile) < gleich || std::abs(a - zeile / 2) < gleich;
           });
  }

  Reihen _reihen;
  std::vector<bool> _kerne{};  // which of them have numbers
  size_t _frei = 0;            // behind the last table
};

// Rows of text that are one row of a table: its cells are centred, so that the lines of some stand between or around
// those of others.
struct Tabellenreihe {
  size_t von, bis;
  bool verschraenkt;  // lines stand between others: nothing but a table does so again and again
};

class Zellumbrueche {
 public:
  explicit Zellumbrueche(Reihen reihen) : _reihen(std::move(reihen)) {
    for (size_t r = 0, bis = 0; r < _reihen.size(); r = bis) {
      for (bis = r + 1; bis < _reihen.size() && ragtHinein(_reihen[bis - 1], _reihen[bis]);) ++bis;
      const auto gefunden = erweitert(r, bis);
      if (!gefunden) continue;
      _gefunden.push_back(*gefunden);
      bis = _frei = gefunden->bis;
    }
  }

  Reihen vereint() const {
    constexpr size_t genug = 2;
    Reihen aus;
    size_t betraege = 0, bis = 0;
    for (const Tabellenreihe& t : _gefunden) {
      auto eine = zusammen(_reihen, t.von, t.bis);
      if (!eine) continue;
      if (t.verschraenkt) betraege += hatGeteilten(t) ? genug : size_t(mitBetrag(*eine));
      aus.insert(aus.end(), _reihen.begin() + std::ptrdiff_t(bis), _reihen.begin() + std::ptrdiff_t(t.von));
      aus.push_back(std::move(*eine));
      bis = t.bis;
    }
    aus.insert(aus.end(), _reihen.begin() + std::ptrdiff_t(bis), _reihen.end());
    return betraege < genug ? _reihen : aus;
  }

 private:
  static constexpr double gleich = 1;  // points

  // One of them is enough: no amount may lose its sign.
  bool hatGeteilten(const Tabellenreihe& t) const {
    for (size_t r = t.von; r + 2 < t.bis; ++r)
      for (const TextZeile& oben : _reihen[r])
        for (const TextZeile& unten : _reihen[r + 2])
          if (untereinander(oben.rechteck, unten.rechteck) &&
              !geteilterWert(getrimmt(mitTrennstrichen(oben.text)), getrimmt(unten.text)).empty())
            return true;
    return false;
  }

  static bool ragtHinein(const Reihe& a, const Reihe& b) {
    const PdfRechteck &oben = a.front().rechteck, &unten = b.front().rechteck;
    return unten.oben - oben.unten > std::min(oben.hoehe(), unten.hoehe()) / 4;
  }

  // With as many lines above as below; the next rows of the table keep more distance.
  std::optional<Tabellenreihe> erweitert(size_t von, size_t bis) const {
    constexpr size_t meiste = 7;
    const size_t anzahl = bis - von, alle = _reihen.size();
    const bool halb = anzahl == 2;  // one of two lines is gone, as after a redaction
    if ((anzahl % 2 == 0 && !halb) || anzahl > meiste || (anzahl == 1 && bis == alle)) return {};
    for (size_t r = von + 1; r < bis; ++r)
      if (std::ranges::any_of(_reihen[r], [&](const TextZeile& z) { return beruehrt(_reihen[r - 1], z); })) return {};
    const double zeile = halb         ? 2 * abstand(_reihen, von, von + 1)
                         : anzahl > 1 ? abstand(_reihen, von, von + 2)
                                      : abstand(_reihen, von, bis);
    const auto naechste = [&](size_t r, size_t danach) {
      return std::abs(abstand(_reihen, r, danach) - zeile) < gleich;
    };
    while (!halb && von > _frei && bis < alle && naechste(von - 1, von) && naechste(bis - 1, bis) &&
           setztFort(_reihen[von - 1], _reihen[von]) && setztFort(_reihen[bis], _reihen[bis - 1])) {
      --von;
      ++bis;
    }
    if (bis - von == 1 || (von > 0 && abstand(_reihen, von - 1, von) < zeile + gleich) ||
        (bis < alle && abstand(_reihen, bis - 1, bis) < zeile + gleich))
      return {};
    return Tabellenreihe{von, bis, anzahl > 1};
  }

  Reihen _reihen;
  size_t _frei = 0;  // behind the last one found
  std::vector<Tabellenreihe> _gefunden;
};

// A cell that is too narrow for "850,00-" has its sign in the next line. Texts of one line stand between the two, or
// nothing but signs stands there: otherwise the dash says "nothing".
void minusHochziehen(Reihen& reihen) {
  constexpr double gleich = 2;  // points
  const auto zeichen = [](const TextZeile& z) { return getrimmt(mitTrennstrichen(z.text)); };
  const auto istMinus = [&](const TextZeile& z) { return zeichen(z) == "-"; };
  for (size_t r = 1; r < reihen.size(); ++r) {
    const bool allein = std::ranges::all_of(reihen[r], istMinus);
    std::erase_if(reihen[r], [&](const TextZeile& minus) {
      if (!istMinus(minus)) return false;
      for (size_t davor = allein ? 1 : 2; davor <= std::min<size_t>(r, 2); ++davor)
        for (TextZeile& z : reihen[r - davor]) {
          if (std::abs(z.rechteck.rechts - minus.rechteck.rechts) > gleich ||
              z.rechteck.unten - minus.rechteck.oben > z.rechteck.hoehe() / 2 || !mengeIn(z) ||
              !menge(zeichen(z) + "-"))
            continue;
          z.text = zeichen(z) + "-";
          return true;
        }
      return false;
    });
  }
  std::erase_if(reihen, [](const auto& reihe) { return reihe.empty(); });
}

// Some files write currencies and signs apart from their amounts. A dash where other rows have amounts or remarks says
// "nothing".
void einheitenAnhaengen(Reihen& reihen) {
  const auto einheitNach = [](const Reihe& reihe, size_t i) {
    if (i + 1 >= reihe.size()) return false;
    const std::string zeichen = getrimmt(reihe[i + 1].text);
    return reihe[i + 1].rechteck.links - reihe[i].rechteck.rechts <= reihe[i + 1].rechteck.hoehe() &&
           zeichen.find_first_of("0123456789") == std::string::npos && menge("1,00 " + zeichen).has_value();
  };
  std::vector<PdfRechteck> betraege;
  std::vector<double> blosse, worte;  // where those without one end; where words begin
  for (const auto& reihe : reihen)
    for (size_t i = 0; i < reihe.size(); ++i) {
      if (!mengeIn(reihe[i])) {
        if (!menge("1,00 " + getrimmt(reihe[i].text))) worte.push_back(reihe[i].rechteck.links);
        continue;
      }
      betraege.push_back(reihe[i].rechteck);
      if (!einheitNach(reihe, i)) blosse.push_back(reihe[i].rechteck.rechts);
    }
  const bool luecken = mitLuecken(reihen);
  for (auto& reihe : reihen)
    for (size_t i = 1; i < reihe.size(); ++i) {
      if (!einheitNach(reihe, i - 1)) continue;
      TextZeile& davor = reihe[i - 1];
      const TextZeile& z = reihe[i];
      const std::string text = getrimmt(davor.text), zeichen = getrimmt(z.text);
      const size_t ort = menge(text) ? 0 : betragAmEnde(text, luecken).value_or(text.size());
      const std::string zusammen = text + " " + zeichen;
      const auto b = ort < text.size() ? menge(zusammen.substr(ort)) : std::nullopt;
      const auto spalte = [&] {
        return std::ranges::any_of(betraege, [&](const PdfRechteck& r) { return untereinander(r, z.rechteck); }) ||
               std::ranges::any_of(worte, [&](double x) { return std::abs(x - z.rechteck.links) < 1; });
      };
      if (!b || (b->einheit != zeichen && spalte())) continue;
      davor.text = zusammen;
      // In a column of its own: totals without it end where the amounts do.
      if (std::ranges::none_of(blosse, [&](double x) { return std::abs(x - davor.rechteck.rechts) < 1; }))
        davor.rechteck.rechts = z.rechteck.rechts;
      reihe.erase(reihe.begin() + std::ptrdiff_t(i--));
    }
}

// Numbers that end at the same place stand in one column, however wide they are: all count as beginning where the
// narrowest does.
class Zahlenspalten {
 public:
  explicit Zahlenspalten(const Reihen& reihen) {
    std::vector<std::pair<double, double>> zahlen;  // where they end and begin
    for (size_t r = 0; r < reihen.size(); ++r)
      for (const TextZeile& z : reihen[r]) {
        if (!istZahl(z)) continue;
        zahlen.emplace_back(z.rechteck.rechts, z.rechteck.links);
        if (const TextZeile* kopf = r > 0 ? kopfIn(reihen[r - 1], z) : nullptr)
          zahlen.emplace_back(z.rechteck.rechts, kopf->rechteck.links);
      }
    std::ranges::sort(zahlen);
    for (const auto& [ende, links] : zahlen) {
      if (_spalten.empty() || ende > _spalten.back().first + gleich) _spalten.emplace_back(ende, links);
      _spalten.back() = {ende, std::max(_spalten.back().second, links)};
    }
  }

  double anfang(const TextZeile& z) const {
    const bool nichts = istStrich(z);  // as wide as a sign, where others have an amount
    if (!istZahl(z) && !nichts) return z.rechteck.links;
    const auto da = std::ranges::lower_bound(_spalten, std::pair(z.rechteck.rechts - (nichts ? gleich : 0), -1e9));
    return da == _spalten.end() || (nichts && da->first > z.rechteck.rechts + gleich) ? z.rechteck.links : da->second;
  }

 private:
  static constexpr double gleich = 1;  // points
  static bool istZahl(const TextZeile& z) { return mengeIn(z).has_value(); }
  // The heading right above a number that is wider.
  static const TextZeile* kopfIn(const Reihe& darueber, const TextZeile& zahl) {
    const TextZeile* aus = nullptr;
    for (const TextZeile& z : darueber) {
      if (!untereinander(z.rechteck, zahl.rechteck)) continue;
      if (aus || istZahl(z) || z.rechteck.links < zahl.rechteck.links ||
          z.rechteck.rechts > zahl.rechteck.rechts + gleich)
        return nullptr;
      aus = &z;
    }
    return aus;
  }
  std::vector<std::pair<double, double>> _spalten;
};

// A sign close before its text. Both may stand across the columns of a table on the same page.
bool istListeneintrag(const Reihe& reihe) {
  return reihe.size() == 2 && reihe[1].rechteck.links - reihe[0].rechteck.rechts < reihe[1].rechteck.hoehe() &&
         istListenzeichen(zuUtf32(getrimmt(reihe[0].text)));
}

// Where the columns begin, and which of them are one: numbers stand at the right of theirs and headings in the middle,
// above and below one another, but never side by side.
class Spalten {
 public:
  explicit Spalten(const Reihen& reihen) : _zahlen(reihen) {
    std::vector<double> kanten;
    for (const auto& reihe : reihen)
      for (const TextZeile& z : reihe) kanten.push_back(_zahlen.anfang(z));
    std::ranges::sort(kanten);
    for (const double x : kanten) {
      if (_anfaenge.empty() || x > _anfaenge.back() + NAEHE) _anfaenge.push_back(x);
    }
    std::vector<Spalte> roh(_anfaenge.size());
    const bool nurListen =
        std::ranges::all_of(reihen, [](const Reihe& r) { return r.size() < 2 || istListeneintrag(r); });
    size_t tabelle = 0;  // each ends with running text, which reaches across columns, or a gap
    for (size_t r = 0; r < reihen.size(); ++r) {
      const PdfRechteck& hier = reihen[r].front().rechteck;
      tabelle +=
          reihen[r].size() < 2 || (r > 0 && reihen[r - 1].front().rechteck.unten - hier.oben > 1.5 * hier.hoehe());
      if (reihen[r].size() < 2 || (!nurListen && istListeneintrag(reihen[r]))) continue;
      const auto istWert = [](const TextZeile& z) { return mengeIn(z) || istDatum(getrimmt(z.text)); };
      const bool werte = std::ranges::any_of(reihen[r], istWert);
      for (const TextZeile& z : reihen[r]) {
        PdfRechteck ort = z.rechteck;
        if (ueberMehreren(reihen, ort)) ort.rechts = ort.links;  // a title is as wide as no column
        roh[anfang(_zahlen.anfang(z))].dazu(ort, r, istWert(z), tabelle, werte);
      }
    }
    for (size_t i = 0; i < roh.size(); ++i) {
      if (_lagen.empty() || !gehoert(_lagen.back(), roh, i)) {
        _lagen.push_back(roh[i]);
      } else {
        _lagen.back().dazu(roh[i]);
      }
      _nummern.push_back(_lagen.size() - 1);
    }
  }

  size_t anzahl() const { return _lagen.size(); }

  size_t von(const TextZeile& z) const {
    const size_t nummer = _nummern[anfang(_zahlen.anfang(z))];
    // A text may begin before the narrow numbers of its column.
    const bool naechste = nummer + 1 < _lagen.size() && _lagen[nummer].endetVor(z.rechteck.links) &&
                          _lagen[nummer + 1].beginntVor(z.rechteck.links + NAEHE);
    return naechste ? nummer + 1 : nummer;
  }

 private:
  struct Spalte {
    double links = 0, rechts = 0;
    std::set<size_t> reihen{};
    size_t zahlen = 0;
    std::map<size_t, size_t> texte{};  // of each table
    bool nebenWerten = false;          // some of them

    void dazu(const PdfRechteck& r, size_t reihe, bool zahl, size_t tabelle, bool werte) {
      ++(zahl ? zahlen : texte[tabelle]);
      nebenWerten = nebenWerten || (!zahl && werte);
      links = reihen.empty() ? r.links : std::min(links, r.links);
      rechts = reihen.empty() ? r.rechts : std::max(rechts, r.rechts);
      reihen.insert(reihe);
    }
    void dazu(const Spalte& s) {
      if (s.reihen.empty()) return;
      links = std::min(links, s.links);
      rechts = std::max(rechts, s.rechts);
      reihen.insert(s.reihen.begin(), s.reihen.end());
      zahlen += s.zahlen;
      nebenWerten = nebenWerten || s.nebenWerten;
      for (const auto& [tabelle, anzahl] : s.texte) texte[tabelle] += anzahl;
    }
    bool endetVor(double x) const { return !reihen.empty() && rechts < x; }
    bool beginntVor(double x) const { return !reihen.empty() && links < x; }
    bool teiltReihe(const Spalte& s) const {
      return std::ranges::any_of(s.reihen, [&](size_t r) { return reihen.contains(r); });
    }
    bool nurUeberschrift() const {
      return zahlen == 0 && !nebenWerten && std::ranges::all_of(texte, [](const auto& t) { return t.second < 3; });
    }
  };

  static bool ueberMehreren(const Reihen& reihen, const PdfRechteck& ort) {
    return std::ranges::any_of(reihen, [&](const Reihe& r) {
      return std::ranges::count_if(r, [&](const TextZeile& z) { return untereinander(z.rechteck, ort); }) > 1;
    });
  }

  // Whether the column `i` of `roh` is the one before.
  static bool gehoert(const Spalte& davor, const std::vector<Spalte>& roh, size_t i) {
    constexpr double neben = 40;  // points
    const Spalte& s = roh[i];
    if (davor.reihen.empty()) return false;
    if (s.reihen.empty()) return true;
    if (davor.teiltReihe(s)) return false;
    if (s.links < davor.rechts) return true;
    const auto hatUeberschrift = [&](size_t ab, const Spalte& kopf) {  // of its own beside this one
      for (size_t j = ab; j < roh.size() && (j == ab || roh[j].links < roh[ab].rechts); ++j)
        if (roh[j].teiltReihe(kopf)) return true;
      return false;
    };
    // The heading of a wide column of numbers ends before they begin, one centred above narrow cells begins behind
    // them.
    if (davor.nurUeberschrift() && s.texte.empty()) return !hatUeberschrift(i, davor);
    return s.nurUeberschrift() && s.reihen.size() == 1 && davor.reihen.contains(*s.reihen.begin() + 1) &&
           s.links - davor.rechts < neben && (i + 1 == roh.size() || hatUeberschrift(i + 1, s));
  }

  // Some texts begin a little before their column, but those of the one before may be as close to it.
  size_t anfang(double x) const {
    const auto danach = std::ranges::upper_bound(_anfaenge, x + NAEHE);
    const auto hier = size_t(std::max<std::ptrdiff_t>(danach - _anfaenge.begin() - 1, 0));
    return hier > 0 && x - _anfaenge[hier - 1] < _anfaenge[hier] - x ? hier - 1 : hier;
  }

  Zahlenspalten _zahlen;
  std::vector<double> _anfaenge;
  std::vector<size_t> _nummern;  // of the column that each belongs to
  std::vector<Spalte> _lagen;
};

// Dots and dashes to write on are drawn lines, no text. A field on them leaves some beside its amount.
std::string ohneLeitpunkte(const std::string& roh) {
  const std::string text = mitPunkten(roh);
  constexpr size_t WENIGSTE = 4, NEBEN_ZAHL = 2;
  const auto ziffer = [&](size_t i) { return i < text.size() && text[i] >= '0' && text[i] <= '9'; };
  const bool ausgefuellt = text.find(std::string(WENIGSTE, '_')) != std::string::npos;  // "Summe: _12,50______"
  std::string aus;
  for (size_t i = 0; i < text.size();) {
    size_t bis = i + 1;
    while ((text[i] == '.' || text[i] == '_') && bis < text.size() && text[bis] == text[i]) ++bis;
    const bool neben = (i == 0 && ziffer(bis)) || (bis == text.size() && ziffer(i - 1));
    const bool davor = ausgefuellt && text[i] == '_' && (i == 0 || text[i - 1] == ' ');
    if (!davor) aus += bis - i >= (neben ? NEBEN_ZAHL : WENIGSTE) ? " " : text.substr(i, bis - i);
    i = bis;
  }
  return getrimmt(aus);
}

// In scans the border of a cell is read as a sign beside its amount: "1.598,92|". "250.00)" may be less than nothing
// where others are written "(12.50)".
void rahmenTilgen(std::vector<TextZeile>& erkannt) {
  static const Muster betrag("^[|\\[\\]\\\\ ]*([^|\\[\\]\\\\()]+?)[|\\[\\]\\\\) ]*$"), negativ("\\([$€£]?\\d");
  const auto hatKlammer = [](const TextZeile& z) { return z.text.find(')') != std::string::npos; };
  const bool klammern = std::ranges::any_of(erkannt, [](const auto& z) { return !negativ.teile(z.text).empty(); });
  for (TextZeile& z : erkannt)
    if (const auto t = betrag.teile(z.text);
        !t.empty() && istBetrag(t[1]) && (!hatKlammer(z) || (!klammern && z.text.starts_with(t[1]))))
      z.text = t[1];
}

}  // namespace

// Where the cells are. A row whose cells have several lines reaches down to the last of them.
static std::vector<std::vector<PdfRechteck>> zellenorte(const Reihen& reihen, const Spalten& spalten,
                                                        const std::vector<TextZeile>& alle) {
  std::vector<std::vector<PdfRechteck>> aus;
  std::vector<std::pair<double, double>> hoehen;  // from the top to the bottom of each row
  for (const Reihe& reihe : reihen) {
    double oben = -1e9, unten = 1e9;
    for (const TextZeile& z : reihe) {
      oben = std::max(oben, z.rechteck.oben);
      unten = std::min(unten, z.rechteck.unten);
    }
    hoehen.emplace_back(oben, unten);
  }
  for (const TextZeile& z : alle) {
    auto hier = hoehen.end();
    for (auto h = hoehen.begin(); h != hoehen.end(); ++h)
      if (h->first > z.rechteck.oben - 1 && (hier == hoehen.end() || h->first < hier->first)) hier = h;
    if (hier != hoehen.end()) hier->second = std::min(hier->second, z.rechteck.unten);
  }
  for (size_t r = 0; r < reihen.size(); ++r) {
    std::vector<PdfRechteck>& orte = aus.emplace_back(spalten.anzahl());
    for (const TextZeile& z : reihen[r]) {
      PdfRechteck& ort = orte[spalten.von(z)];
      const PdfRechteck hier{z.rechteck.links, hoehen[r].second, z.rechteck.rechts, hoehen[r].first};
      ort = ort.leer() ? hier : ort.vereint(hier);
    }
  }
  return aus;
}

// Where rows were filled in, only headings are printed. One of two lines stands half a line above and below the others:
// by itself it would share a column with the next one, and a balance below that would be an expense.
static void halbeZeilenVereinen(Reihen& reihen) {
  constexpr double HALB = 0.75;  // of a line's height, from one row to the next
  for (size_t i = 0; i + 2 < reihen.size(); ++i) {
    Reihe &oben = reihen[i], &mitte = reihen[i + 1], &unten = reihen[i + 2];
    const auto nah = [](const Reihe& a, const Reihe& b) {
      return a[0].rechteck.mitte().y - b[0].rechteck.mitte().y < HALB * b[0].rechteck.hoehe();
    };
    const auto steht = [](const Reihe& r) {
      return [&r](const TextZeile& z) {
        return std::ranges::any_of(r, [&](const TextZeile& a) { return untereinander(a.rechteck, z.rechteck); });
      };
    };
    const auto istWert = [](const TextZeile& z) { return menge(getrimmt(z.text)).has_value(); };
    if (std::ranges::any_of(unten, istWert) || !nah(oben, mitte) || !nah(mitte, unten) ||
        std::ranges::any_of(oben, steht(mitte)) || std::ranges::any_of(unten, steht(mitte)) ||
        !std::ranges::all_of(unten, steht(oben)))
      continue;
    for (TextZeile z : oben) {
      for (const TextZeile& u : unten)
        if (untereinander(u.rechteck, z.rechteck)) {
          z.text = getrimmt(z.text) + " " + getrimmt(u.text);
          z.rechteck = z.rechteck.vereint(u.rechteck);
        }
      z.rechteck.unten = mitte[0].rechteck.unten;
      z.rechteck.oben = mitte[0].rechteck.oben;
      mitte.push_back(std::move(z));
    }
    std::ranges::stable_sort(mitte, {}, [](const TextZeile& z) { return z.rechteck.links; });
    reihen.erase(reihen.begin() + long(i) + 2);
    reihen.erase(reihen.begin() + long(i));
  }
}

ZellenTabelle tabelleAusZeilen(const std::vector<TextZeile>& zeilen, const GetippteTexte& getippt) {
  const std::vector<TextZeile> alle = beschriftungen(zeilen, getippt);
  if (alle.empty() && !getippt.empty()) return tabelleAusZeilen(alleZeilen(getippt));
  Reihen gedruckte = reihenBilden(alle);
  if (!getippt.empty()) halbeZeilenVereinen(gedruckte);
  Reihen reihen = Zellumbrueche(Zeilenabstaende(std::move(gedruckte)).vereint()).vereint();
  minusHochziehen(reihen);
  einheitenAnhaengen(reihen);
  summenAbtrennen(reihen);
  const Spalten spalten(reihen);
  ZellenTabelle aus;
  for (const auto& reihe : reihen) {
    std::vector<std::string>& zellen = aus.emplace_back(spalten.anzahl());
    for (const TextZeile& z : reihe) {
      const std::string text = ohneLeitpunkte(mitTrennstrichen(z.text));
      std::string& zelle = zellen[spalten.von(z)];
      zelle += (zelle.empty() || text.empty() ? "" : " ") + text;
    }
    while (!zellen.empty() && zellen.back().empty()) zellen.pop_back();
  }
  return getippt.empty() ? aus : mitGetipptem(std::move(aus), zellenorte(reihen, spalten, alle), getippt);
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
  ZellenTabelle alle;
  for (const auto& [_, tabelle] : blaetter) alle.insert(alle.end(), tabelle.begin(), tabelle.end());
  ZellenTabelle gedruckt = alle;
  marken(gedruckt, true);
  if (zahlschrift(gedruckt).dezimal != 0)
    alle = std::move(gedruckt);
  else
    marken(alle, false);
  const Werte werte = [schrift = zahlschrift(alle), kurze = hatKurzeDaten(alle)](const std::string& text) {
    return zellwert(text, schrift, kurze);
  };
  Formate formate;
  OfficePaket paket;
  OfficePaket::Paare teile{{"/xl/workbook.xml", excel + "sheet.main+xml"}, {"/xl/styles.xml", excel + "styles+xml"}};
  std::vector<OfficePaket::Beziehung> beziehungen;
  std::string mappe = "<workbook xmlns=\"" + std::string(EXCEL) +
                      "\" xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\"><sheets>";
  for (size_t i = 0; i < blaetter.size(); ++i) {
    const std::string nummer = std::to_string(i + 1), datei = "worksheets/sheet" + nummer + ".xml";
    paket.xml("xl/" + datei, blattXml(blaetter[i].second, werte, formate));
    teile.emplace_back("/xl/" + datei, excel + "worksheet+xml");
    beziehungen.push_back({"rId" + nummer, "worksheet", datei});
    mappe += "<sheet name=\"" + xmlMaskiert(namen[i]) + "\" sheetId=\"" + nummer + "\" r:id=\"rId" + nummer + "\"/>";
  }
  beziehungen.push_back({"rIdStile", "styles", "styles.xml"});
  paket.inhaltsarten({{"rels", art + "package.relationships+xml"}, {"xml", "application/xml"}}, teile);
  paket.beziehungen("_rels/.rels", {{"rId1", "officeDocument", "xl/workbook.xml"}});
  paket.xml("xl/workbook.xml", mappe + "</sheets></workbook>");
  paket.beziehungen("xl/_rels/workbook.xml.rels", beziehungen);
  paket.xml("xl/styles.xml", formate.xml());
  return paket.packen();
}

namespace {

// Lines that stand alone need no columns, however far they are indented.
ZellenTabelle ohneEinzug(ZellenTabelle tabelle) {
  const auto allein = [](const std::vector<std::string>& reihe) {
    return std::ranges::count_if(reihe, [](const std::string& t) { return !t.empty(); }) < 2;
  };
  if (std::ranges::all_of(tabelle, allein))
    for (std::vector<std::string>& reihe : tabelle)
      if (reihe.size() > 1) reihe = {std::move(reihe.back())};
  return tabelle;
}

bool istTabellenreihe(const std::vector<std::string>& reihe) {
  return std::ranges::count_if(reihe, [](const std::string& t) { return !t.empty(); }) > 1;
}

// The heading that a table repeats on the next page stands in none of its cells: with as many texts as it has columns,
// each is that of one, whatever stands above them.
void kopfAnpassen(ZellenTabelle& darueber, const ZellenTabelle& tabelle) {
  constexpr size_t WENIGSTE = 3;
  size_t breite = 0;
  for (const std::vector<std::string>& reihe : tabelle) breite = std::max(breite, reihe.size());
  const auto getippt = [](const std::vector<std::string>& reihe) {  // beside it, others have made room
    return std::ranges::any_of(reihe, [](const std::string& t) { return t.starts_with(GETIPPT); });
  };
  if (darueber.empty() || breite < WENIGSTE || std::ranges::any_of(darueber, getippt)) return;
  std::vector<std::string>& kopf = darueber.back();
  if (size_t(std::ranges::count_if(kopf, [](const std::string& t) { return !t.empty(); })) == breite)
    std::erase(kopf, "");
}

// The columns in which there is nothing but typed texts. What belongs to the same table, but was read apart, makes room
// for them: else headings and totals would stand beside their numbers.
class GetippteSpalten {
 public:
  GetippteSpalten() = default;
  explicit GetippteSpalten(const ZellenTabelle& tabelle) {
    for (const std::vector<std::string>& reihe : tabelle) _breite = std::max(_breite, reihe.size());
    for (size_t c = 0; c < _breite; ++c) {
      const auto gedruckt = [&](const std::vector<std::string>& reihe) {
        return c < reihe.size() && !reihe[c].empty() && !reihe[c].starts_with(GETIPPT);
      };
      if (std::ranges::none_of(tabelle, gedruckt)) _spalten.push_back(c);
    }
  }

  void platzMachen(std::span<std::vector<std::string>> reihen) const {
    constexpr size_t WENIGSTE = 3;
    size_t breite = 0;
    for (const std::vector<std::string>& reihe : reihen) breite = std::max(breite, reihe.size());
    if (breite < WENIGSTE || breite + _spalten.size() != _breite) return;  // another table
    for (std::vector<std::string>& reihe : reihen)
      for (const size_t c : _spalten)
        if (c < reihe.size()) reihe.insert(reihe.begin() + std::ptrdiff_t(c), "");
  }

 private:
  std::vector<size_t> _spalten{};
  size_t _breite = 0;
};

// Spreadsheets seldom have rules around the totals below a table: they still stand in the columns of that.
bool summenreiheDazu(Seitentabelle& tabelle, std::vector<TextZeile>& zeilen) {
  constexpr double NAH = 1, BUENDIG = 2;  // line heights, points
  const auto darunter = [&](const TextZeile& z) {
    return z.rechteck.mitte().y < tabelle.ort.unten && tabelle.ort.unten - z.rechteck.oben < NAH * z.rechteck.hoehe();
  };
  std::vector<std::string> reihe(tabelle.unterste.size());
  bool summe = false;
  double unten = tabelle.ort.unten;
  for (const TextZeile& z : zeilen) {
    if (!darunter(z)) continue;
    const auto spalte = std::ranges::find_if(tabelle.unterste, [&](const PdfRechteck& r) {
      return !r.leer() &&
             (std::abs(r.rechts - z.rechteck.rechts) < BUENDIG || std::abs(r.links - z.rechteck.links) < BUENDIG);
    });
    if (spalte == tabelle.unterste.end()) return false;
    std::string& zelle = reihe[size_t(spalte - tabelle.unterste.begin())];
    if (!zelle.empty()) return false;
    zelle = getrimmt(z.text);
    unten = std::min(unten, z.rechteck.unten);
    summe = summe || (mengeIn(z) && spalte != tabelle.unterste.begin());
  }
  if (!summe || reihe[0].empty()) return false;
  tabelle.zellen.push_back(std::move(reihe));
  std::erase_if(zeilen, darunter);
  tabelle.ort.unten = unten;
  return true;
}

ZellenTabelle zeilenweise(Seitenteil teil) {
  for (Seitentabelle& t : teil.tabellen)
    while (summenreiheDazu(t, teil.zeilen)) {
    }
  ZellenTabelle aus;
  GetippteSpalten davor;
  const auto dazu = [&](ZellenTabelle t) { std::ranges::move(t, std::back_inserter(aus)); };
  mitTabellen(
      std::move(teil),
      [&](const std::vector<TextZeile>& z, const GetippteTexte& getippt) {
        ZellenTabelle t = ohneEinzug(tabelleAusZeilen(z, getippt));
        davor.platzMachen({t.begin(), std::ranges::find_if_not(t, istTabellenreihe)});
        davor = GetippteSpalten(t);
        dazu(std::move(t));
      },
      [&](ZellenTabelle t) {
        for (std::vector<std::string>& reihe : t) std::ranges::transform(reihe, reihe.begin(), ohneLeitpunkte);
        kopfAnpassen(aus, t);
        const auto kopf = std::find_if_not(aus.rbegin(), aus.rend(), istTabellenreihe).base();
        const GetippteSpalten hier(t);
        if (kopf != aus.end()) davor.platzMachen(t);
        hier.platzMachen({kopf, aus.end()});
        davor = hier;
        dazu(std::move(t));
      });
  return aus;
}

bool hatReihen(const Seitenteil& teil) {
  return !teil.tabellen.empty() || std::ranges::any_of(reihenBilden(teil.zeilen), [](const Reihe& r) {
    return r.size() > 1 && !istListeneintrag(r);
  });
}

// Columns of running text follow one another, as they are read: no rows are made of a table in one of them and the text
// beside it. Where both only have text, as in contracts of two languages, it stays side by side.
ZellenTabelle spaltenweise(Seitenteil alles, std::span<const Satzspiegel> spiegel) {
  if (spiegel.empty() || alles.zeilen.empty()) return zeilenweise(std::move(alles));
  std::array<Seitenteil, 4> teile = nachSpalten(alles, spiegel.front());
  if (!hatReihen(teile[1]) && !hatReihen(teile[2])) return spaltenweise(std::move(alles), spiegel.subspan(1));
  ZellenTabelle aus;
  for (Seitenteil& t : teile)
    std::ranges::move(spaltenweise(std::move(t), spiegel.subspan(1)), std::back_inserter(aus));
  return aus;
}

// Where a scan lies askew, the end of a row stands as high as the beginning of the next one: amounts came beside the
// wrong texts.
void geradeRichten(SichtbareZeilen& seite) {
  const auto richten = [&](std::vector<TextZeile>& zeilen) {
    for (TextZeile& z : zeilen) z.rechteck = z.rechteck.verschoben(0, -seite.neigung * z.rechteck.links);
  };
  richten(seite.gerade);
  richten(seite.erkannt);
  for (Getippt& g : seite.getippt) richten(g.zeilen);
}

// What is not as the page has it is read line by line instead, if that is right and tears no cell.
void gegenpruefen(Excelblatt& blatt, const PdfPageRawText& seite) {
  ZellenTabelle zellen = blatt.zellen;
  marken(zellen, false);
  blatt.zweifel = gegenprobe(seite, zellen);
  ZellenTabelle verteilt = blatt.zellen;
  size_t mehrfache = 0;
  for (const Abweichung& a : blatt.zweifel) mehrfache += zellenVerteilen(verteilt, a.reihe, a);
  if (mehrfache > 0) {
    ZellenTabelle neu = verteilt;
    marken(neu, false);
    if (std::vector<Abweichung> rest = gegenprobe(seite, neu); rest.size() + mehrfache <= blatt.zweifel.size()) {
      blatt.zellen = std::move(verteilt);
      blatt.zweifel = std::move(rest);
      zellen = std::move(neu);
    }
  }
  if (blatt.zweifel.empty()) return;
  for (const Abweichung& a : blatt.zweifel)
    if (a.art == Zweifel::zelle) std::ranges::replace(zellen[a.reihe], a.worte, "");  // it has to be torn
  ZellenTabelle schlicht = zeileFuerZeile(seite);
  blatt.schlicht = hatGanzeZellen(schlicht, zellen) && gegenprobe(seite, schlicht).empty();
  if (blatt.schlicht) blatt.zellen = std::move(schlicht);
}

// "Seite 2: 4, 7-9"
std::string zuVergleichen(const std::vector<Excelblatt>& blaetter) {
  constexpr size_t GENANNT = 5;
  std::vector<std::string> aus;
  for (const Excelblatt& b : blaetter) {
    if (b.zweifel.empty() || b.schlicht) continue;
    if (aus.size() == GENANNT) {
      aus.push_back("…");
      break;
    }
    std::set<int> reihen;
    for (const Abweichung& a : b.zweifel) reihen.insert(int(a.reihe));
    aus.push_back(tr("Blatt „{0}“, Zeile {1}", {b.name, seitenNummern(reihen)}));
  }
  return aus.empty() ? "" : tr("Bitte mit der Seite vergleichen: {0}", {verbunden(aus, "; ")});
}

}  // namespace

Aufgabe<std::vector<Excelblatt>> excelblaetter(Bytes pdf, SeitenFortschritt fortschritt) {
  Textkopie kopie = co_await Textkopie::oeffnen(std::move(pdf));
  std::vector<Excelblatt> blaetter;
  const size_t anzahl = kopie.seiten().size();
  for (size_t i = 0; i < anzahl; ++i) {
    if (fortschritt) fortschritt(int(i) + 1, int(anzahl));
    SichtbareZeilen zeilen = co_await kopie.zeilen(i);
    std::ranges::move(zeilen.andere, std::back_inserter(zeilen.gerade));
    rahmenTilgen(zeilen.erkannt);
    const bool erkannt = zeilen.scan || (zeilen.gerade.empty() && zeilen.tabellen.empty());
    if (erkannt) {
      geradeRichten(zeilen);
      std::ranges::move(zeilen.erkannt, std::back_inserter(zeilen.gerade));
    }
    const PdfPageRawText seite = erkannt ? PdfPageRawText() : co_await kopie.gesehenes(i);
    blaetter.push_back(co_await imHintergrund([&] {
      Excelblatt aus{"Seite " + std::to_string(i + 1),
                     spaltenweise({std::move(zeilen.gerade), std::move(zeilen.getippt), std::move(zeilen.tabellen)},
                                  zeilen.spiegel)};
      if (!erkannt) gegenpruefen(aus, seite);
      aus.gestrichenes = zeilen.gestrichene > 0;
      return aus;
    }));
  }
  co_await kopie.schliessen();
  co_return blaetter;
}

Aufgabe<Bytes> pdfAlsExcel(Bytes pdf, SeitenFortschritt fortschritt, std::string* hinweis) {
  constexpr size_t meisteBlaetter = 50;
  std::vector<Excelblatt> seiten = co_await excelblaetter(std::move(pdf), std::move(fortschritt));
  std::set<int> gestrichenes;
  for (size_t i = 0; i < seiten.size(); ++i)
    if (seiten[i].gestrichenes) gestrichenes.insert(int(i));
  if (std::ranges::all_of(seiten, [](const Excelblatt& blatt) { return blatt.zellen.empty(); }))
    throw ZustandFehler(tr("Kein Text gefunden. Bei Scans erst die Texterkennung laufen lassen."));
  if (seiten.size() > meisteBlaetter) {
    Excelblatt alle{"Alle Seiten"};
    for (Excelblatt& s : seiten) {
      if (&s != &seiten.front()) alle.zellen.emplace_back();
      for (Abweichung& a : s.zweifel) {
        a.reihe += alle.zellen.size();
        if (!s.schlicht) alle.zweifel.push_back(std::move(a));
      }
      std::ranges::move(s.zellen, std::back_inserter(alle.zellen));
    }
    seiten = {std::move(alle)};
  }
  if (hinweis) *hinweis = verbundeneSaetze(gestrichenesHinweis(gestrichenes), zuVergleichen(seiten));
  std::vector<std::pair<std::string, ZellenTabelle>> blaetter;
  for (Excelblatt& s : seiten) blaetter.emplace_back(std::move(s.name), std::move(s.zellen));
  co_return co_await imHintergrund([&] { return xlsxErzeugen(blaetter); });
}

}  // namespace ostrel
