/*
 * Reads CSV rows and XFDF documents into field values by name, and writes XFDF. A CSV text becomes
 * one FeldWerte for each row that is not blank. tageKlaeren and betraegeKlaeren then rewrite cells
 * that read two ways, with evidence from the whole table, so they have to run before csvPruefen,
 * which reports what is still ambiguous or does not fit. csvWerteFuerFelder turns one row into
 * stored values, and the checks of totals build on it. XFDF nests the dotted names: reading joins
 * them on the way down, writing builds a tree from their parts.
 */
#include "data/modell/formular/formular_daten.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <unordered_map>
#include <unordered_set>

#include "data/modell/formular/formular_rechnen.h"
#include "grund/betrag.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/xml.h"
#include "l10n/datum.h"

namespace ostrel {
namespace {

// Bounds the stack of felderLesen and the recursion of asteSchreiben alike.
constexpr size_t TIEFSTER_NAME = 100;  // parts of a field name

// ---- CSV ----

using Zeile = std::vector<std::string>;

// The separator that cuts the first line into most pieces. Names in quotation marks may hold others: "Name, Vorname".
// A single column has none, and all that stands in its lines belongs to it.
char trennerVon(std::string_view text) {
  // Collects only what stands outside quotation marks; a line break inside them does not end the
  // first line.
  std::string erste;
  bool zitat = false;
  for (const char c : text) {
    if (c == '"') zitat = !zitat;
    if (c == '\n' && !zitat) break;
    if (!zitat) erste += c;
  }
  char bester = '\0';
  long meiste = 0;
  for (const char c : {';', '\t', ','}) {
    const long anzahl = std::count(erste.begin(), erste.end(), c);
    // On a tie the earlier candidate stays, so a semicolon beats a tab and a tab beats a comma.
    // "Name;Ort,Land;PLZ" has two semicolons against one comma.
    if (anzahl <= meiste) continue;
    bester = c;
    meiste = anzahl;
  }
  return bester;
}

std::vector<Zeile> zeilenLesen(std::string_view text) {
  const char trenner = trennerVon(text);
  std::vector<Zeile> zeilen;
  Zeile zeile;
  std::string feld;
  bool zitat = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    // Inside quotation marks separators and line breaks are plain text, and a doubled mark stands
    // for one. At the end of the text substr(i + 1, 1) is empty, so a last mark closes the cell.
    if (zitat) {
      if (c != '"')
        feld += c;
      else if (text.substr(i + 1, 1) == "\"")
        feld += text[++i];
      else
        zitat = false;
    } else if (c == '"' && feld.empty()) {
      // A mark opens a quotation only at the start of a cell: in 5" it is a character like others.
      zitat = true;
    } else if (c == trenner || c == '\n') {
      zeile.push_back(std::move(feld));
      // A moved-from string has no certain content, so it is emptied before the next cell.
      feld.clear();
      if (c == '\n') zeilen.push_back(std::exchange(zeile, {}));
    } else {
      feld += c;
    }
  }
  // The last line may lack its line break. A text that ends with one leaves nothing here and gets
  // no extra row.
  if (!feld.empty() || !zeile.empty()) {
    zeile.push_back(std::move(feld));
    zeilen.push_back(std::move(zeile));
  }
  return zeilen;
}

// Whether the cell ticks a box; nothing when it says something else.
std::optional<bool> istJa(const std::string& zelle) {
  // The whole word is compared in lower case, and blanks around it have to be trimmed beforehand.
  // An empty cell is a no; "vielleicht" is neither and gives nullopt.
  constexpr std::array JA{"x", "ja", "j", "1", "true", "yes", "y", "an", "on", "wahr", "✓", "✔", "☑", "☒", "✗"};
  constexpr std::array NEIN{"", "-", "–", "nein", "n", "0", "false", "no", "aus", "off", "falsch", "☐"};
  const std::string wort = klein(zelle);
  if (std::ranges::find(JA, wort) != JA.end()) return true;
  return std::ranges::find(NEIN, wort) != NEIN.end() ? std::optional(false) : std::nullopt;
}

// ---- XFDF ----

// Reads the `field` elements below a node. Their names are joined along the way down.
void felderLesen(const pugi::xml_node& fields, FeldWerte& werte) {
  struct Stelle {
    pugi::xml_node knoten;
    std::string praefix;
  };
  // A stack of its own instead of recursion: each entry holds the next node of its level and the
  // names above it. "a" with a child "b" yields "a.b".
  std::vector<Stelle> offen{{fields.first_child(), ""}};
  while (!offen.empty()) {
    const pugi::xml_node knoten = offen.back().knoten;
    if (!knoten) {
      offen.pop_back();
      continue;
    }
    // Moved on before the children are pushed: afterwards back() is their level, and this one has
    // to resume at the sibling.
    offen.back().knoten = knoten.next_sibling();
    if (xmlName(knoten) != "field") continue;
    const std::string name = offen.back().praefix + knoten.attribute("name").value();
    std::vector<std::string> gewaehlt;  // lists may have several
    for (const pugi::xml_node kind : knoten.children())
      if (xmlName(kind) == "value") gewaehlt.push_back(xmlInhalt(kind));
    // A field without a `value` element sets nothing, which differs from an empty value.
    if (!gewaehlt.empty()) werte.setzen(name, verbunden(gewaehlt, "\n"));
    // The size of the stack is the number of name parts so far; children below the hundredth part
    // are passed over.
    if (offen.size() < TIEFSTER_NAME) offen.push_back({knoten.first_child(), name + "."});
  }
}

bool istSteuerzeichen(char32_t c) {
  // A carriage return belongs to them: written raw, it would come back from an XML parser as a
  // line feed.
  return (c < 0x20 && c != '\t' && c != '\n') || (c >= 0x7F && c <= 0x9F && c != 0x85);
}

// Values keep their line breaks and blanks: the document says that space is preserved.
std::string xmlText(std::string_view text, bool attribut) {
  std::string aus;
  for (const char32_t c : zuUtf32(text)) {
    // XML demands that ">" be escaped in text only where it would complete "]]>", so it is checked
    // against what has been written already.
    if (c == '&')
      aus += "&amp;";
    else if (c == '<')
      aus += "&lt;";
    else if (c == '>' && !attribut && aus.ends_with("]]"))
      aus += "&gt;";
    else if (c == '"' && attribut)
      aus += "&quot;";
    else if (istSteuerzeichen(c) || (attribut && (c == '\n' || c == '\t'))) {
      // Parsers turn raw line breaks and tabs in attributes into blanks; as "&#xA;" and "&#x9;"
      // they survive. A NUL is dropped, since XML has no reference for it.
      char puffer[16];
      std::snprintf(puffer, sizeof puffer, "&#x%X;", unsigned(c));
      aus += c ? puffer : "";
    } else {
      aus += zeichenUtf8(c);
    }
  }
  return aus;
}

// One part of the dotted field names: it may have a value, parts of its own, or both.
struct Ast {
  // No values means no `value` element; one empty string writes an empty one.
  std::string name;
  std::vector<std::string> werte{};
  std::vector<Ast> kinder{};
  // Positions, not pointers: the vector moves its elements when it grows.
  std::unordered_map<std::string, size_t> orte{};  // of the children by name

  // Finds or adds the child. The reference holds only until another child is added to the same
  // parent.
  Ast& kind(const std::string& teil) {
    const auto [ort, neu] = orte.try_emplace(teil, kinder.size());
    return neu ? kinder.emplace_back(Ast{teil}) : kinder[ort->second];
  }
};

void asteSchreiben(const std::vector<Ast>& aeste, size_t tiefe, std::string& aus) {
  const std::string einzug(2 * tiefe, ' ');
  for (const Ast& ast : aeste) {
    aus += einzug + "<field name=\"" + xmlText(ast.name, true) + "\">\n";
    for (const std::string& wert : ast.werte) aus += einzug + "  <value>" + xmlText(wert, false) + "</value>\n";
    asteSchreiben(ast.kinder, tiefe + 1, aus);
    aus += einzug + "</field>\n";
  }
}

}  // namespace

std::vector<FeldWerte> csvLesen(std::string_view text) {
  // The byte order mark takes three bytes in UTF-8; left in, it would become part of the first
  // column's name.
  if (text.starts_with("\uFEFF")) text.remove_prefix(3);
  // Pairs are replaced first, or each "\r\n" would become two line breaks. Breaks inside quoted
  // cells change as well.
  const std::vector<Zeile> zeilen = zeilenLesen(ersetzt(ersetzt(text, "\r\n", "\n"), "\r", "\n"));
  std::vector<FeldWerte> aus;
  for (size_t i = 1; i < zeilen.size(); ++i) {
    const Zeile& zeile = zeilen[i];
    // Blank rows are dropped, so the position in the result is not the line in the file.
    if (std::all_of(zeile.begin(), zeile.end(), [](const std::string& z) { return getrimmt(z).empty(); })) continue;
    FeldWerte werte;
    // Missing cells at the end become empty values, so each row has the names of all named
    // columns. Of two columns with the same name the later one wins. With four columns, a filled
    // fifth cell is kept as "#5".
    for (size_t k = 0; k < zeilen[0].size(); ++k) {
      const std::string name = getrimmt(zeilen[0][k]);
      if (!name.empty()) werte.setzen(name, k < zeile.size() ? zeile[k] : "");
    }
    // "Meier, Anna" without quotation marks moves all cells behind it: the check names the last one.
    for (size_t k = zeilen[0].size(); k < zeile.size(); ++k)
      if (!getrimmt(zeile[k]).empty()) werte.setzen("#" + std::to_string(k + 1), zeile[k]);
    aus.push_back(std::move(werte));
  }
  return aus;
}

namespace {

std::optional<Datum> mitSchraegstrichen(const std::string& text, std::string_view lang, std::string_view kurz) {
  const auto datum = datumLesen(text, lang);
  return datum ? datum : datumLesen(text, kurz);
}
std::optional<Datum> tagVorn(const std::string& text) { return mitSchraegstrichen(text, "dd/mm/yyyy", "dd/mm/yy"); }
std::optional<Datum> monatVorn(const std::string& text) { return mitSchraegstrichen(text, "mm/dd/yyyy", "mm/dd/yy"); }
// Which century that means is asked of the field.
bool kurzesJahr(const std::string& tag) { return getrimmt(tag.substr(tag.rfind('/') + 1)).size() == 2; }

}  // namespace

// One cell that reads only one way settles the order for all date columns. "25/12/2026" can only
// have the day first, so "03/04/2026" in any of them becomes "2026-04-03", and "03/04/26" becomes
// "03.04.26".
void tageKlaeren(std::vector<FeldWerte>& zeilen, const std::vector<FormFeldPtr>& felder) {
  std::set<std::string> spalten;
  for (const FormFeldPtr& f : felder)
    if (f->typ == FeldTyp::datum) spalten.insert(f->name);
  bool nurTagVorn = false, nurMonatVorn = false;
  for (const FeldWerte& zeile : zeilen)
    for (const std::string& spalte : spalten)
      if (const std::string* zelle = zeile.finden(spalte)) {
        const bool t = tagVorn(*zelle).has_value(), m = monatVorn(*zelle).has_value();
        nurTagVorn = nurTagVorn || (t && !m);
        nurMonatVorn = nurMonatVorn || (m && !t);
      }
  // Equal means no evidence, or evidence for both orders; either way the cells stay as they are.
  if (nurTagVorn == nurMonatVorn) return;
  for (FeldWerte& zeile : zeilen)
    for (const std::string& spalte : spalten)
      if (const std::string* zelle = zeile.finden(spalte))
        if (const auto tag = nurTagVorn ? tagVorn(*zelle) : monatVorn(*zelle))
          zeile.setzen(spalte, datumSchreiben(*tag, kurzesJahr(*zelle) ? "dd.mm.yy" : "yyyy-mm-dd"));
}

void betraegeKlaeren(std::vector<FeldWerte>& zeilen, const std::vector<FormFeldPtr>& felder) {
  std::set<std::string> spalten;
  for (const FormFeldPtr& f : felder)
    if (f->typ == FeldTyp::text && (f->nachkomma || f->formatArt == "euro")) spalten.insert(f->name);
  std::vector<Betrag> betraege;
  for (const FeldWerte& zeile : zeilen)
    for (const auto& [spalte, zelle] : zeile)
      if (const auto betrag = spalten.contains(spalte) ? betragLesen(zelle) : std::nullopt) betraege.push_back(*betrag);
  // '\0' comes back when the amounts do not tell the decimal sign; then nothing is rewritten.
  const char dezimal = dezimalzeichenAus(betraege, '\0');
  if (!dezimal) return;
  for (FeldWerte& zeile : zeilen)
    for (const std::string& spalte : spalten) {
      const std::string* zelle = zeile.finden(spalte);
      const auto betrag = zelle ? betragLesen(*zelle) : std::nullopt;
      if (!betrag || !betrag->gruppiert) continue;
      std::string klar = *zelle;
      // The first sign behind the first digit is the one in doubt. For "1.234 €" a decimal point
      // gives "1.2340 €", with the zero put behind the last digit and not behind the unit; a
      // decimal comma gives "1234 €".
      const size_t zeichen = klar.find_first_of(".,", klar.find_first_of("0123456789"));
      if (zeichen == std::string::npos) continue;
      if (klar[zeichen] == dezimal)
        klar.insert(klar.find_last_of("0123456789") + 1, "0");  // "1.2340" has one reading
      else
        klar.erase(zeichen, 1);
      zeile.setzen(spalte, std::move(klar));
    }
}

FeldWerte csvWerteFuerFelder(const FeldWerte& zeile, const std::vector<FormFeldPtr>& felder) {
  // Names of buttons of which one has exactly this state, as exported data name it, or else this export value, or at
  // least in other capitals: "nein" means the box "Nein".
  std::unordered_set<std::string> zustaende, genaue, aehnliche;
  // A pass of its own, because a button can be judged only when it is known whether another of its
  // name matches better.
  for (const FormFeldPtr& f : felder) {
    const std::string* zelle = f->istAuswahl() ? zeile.finden(f->name) : nullptr;
    if (zelle && "/" + getrimmt(*zelle) == f->zustand) zustaende.insert(f->name);
    if (zelle && getrimmt(*zelle) == f->exportwert) genaue.insert(f->name);
    if (zelle && klein(getrimmt(*zelle)) == klein(f->exportwert)) aehnliche.insert(f->name);
  }
  FeldWerte aus;
  for (const FormFeldPtr& f : felder) {
    const std::string* zelle = zeile.finden(f->name);
    // Fields without a column and read-only ones get no entry at all, so the result may have fewer
    // names than the form.
    if (!zelle || f->nurLesen) continue;
    if (!f->istAuswahl()) {
      aus.setzen(f->name, feldWertPruefen(*f, f->passend(*zelle)).wert);
      continue;
    }
    const std::string wahl = getrimmt(*zelle);
    // The best kind of match found for the name holds for all its buttons. With the export values
    // "Ja" and "ja", the cell "ja" turns on only the second, though the first would match in other
    // capitals. Words such as "x" count last, and only for check boxes.
    const bool an = zustaende.contains(f->name)   ? "/" + wahl == f->zustand
                    : genaue.contains(f->name)    ? wahl == f->exportwert
                    : aehnliche.contains(f->name) ? klein(wahl) == klein(f->exportwert)
                                                  : f->typ == FeldTyp::kontrollkaestchen && istJa(wahl).value_or(false);
    // The buttons of a group share a name: the first one that matches decides.
    const std::string* schon = aus.finden(f->name);
    // An "Off" from an earlier button gives way to a later match, but a match is not overwritten
    // by the buttons after it.
    if (!schon || (an && *schon == "Off")) aus.setzen(f->name, an ? f->schaltwert() : "Off");
  }
  return aus;
}

namespace {

// "60,000" may be sixty thousand, 0.25 a quarter, and 10/01/27 in October: who types them sees what becomes of them.
bool zweideutig(const FormFeld& f, const std::string& zelle, const std::string& wert) {
  // A field whose own format has slashes fixes the order itself. "05/05/27" is the same day both
  // ways and raises no doubt.
  if (f.typ == FeldTyp::datum && f.formatArt.find('/') == std::string::npos)
    if (const auto a = tagVorn(zelle), b = monatVorn(zelle); a && b) return a != b;
  const auto betrag = f.nachkomma || f.formatArt == "euro" ? betragLesen(zelle) : std::nullopt;
  if (!betrag) return false;
  // "0.25" may mean a quarter of a percent or 25 %. With the sign, at zero or beyond 1 there is no
  // doubt.
  if (f.formatArt == "prozent") return betrag->einheit != "%" && betrag->wert != 0 && std::fabs(betrag->wert) <= 1;
  const auto gelesen = betragLesen(wert);
  // Only fields with fewer than three decimals, two if none are named, are in doubt here.
  return betrag->gruppiert && f.nachkomma.value_or(2) < 3 && gelesen && gelesen->wert == betrag->wert;
}

// As if it were typed: by hand none of this could be entered.
bool passtInsFeld(const std::vector<const FormFeld*>& stellen, const std::string& zelle) {
  // Needs at least one field; all in `stellen` share a name, and except for buttons the first
  // speaks for them.
  const FormFeld& f = *stellen.front();
  const std::string wert = f.passend(zelle), kurz = getrimmt(zelle);
  // With the boxes "Rot" and "Blau" under one name, a "ja" would not say which is meant, so yes
  // and no count only where all export values agree.
  const bool eineAntwort = std::ranges::count(stellen, f.exportwert, &FormFeld::exportwert) == std::ssize(stellen);
  if (f.istAuswahl())
    return (f.typ == FeldTyp::kontrollkaestchen && eineAntwort && istJa(kurz)) || kurz.empty() || kurz == "Off" ||
           std::ranges::any_of(stellen, [&](const FormFeld* k) {
             return klein(k->exportwert) == klein(kurz) || k->zustand == "/" + kurz;
           });
  // An empty cell fits fields other than buttons, too, before length and format are looked at.
  if (kurz.empty()) return true;
  // Counted in characters, not bytes, and after passend, which may have brought the text into its
  // shape for cells.
  if (f.maxLaenge > 0 && zuUtf32(wert).size() > size_t(f.maxLaenge)) return false;
  if (f.typ == FeldTyp::menue || f.typ == FeldTyp::liste) {
    if (f.eigeneWorte) return true;
    for (const std::string& einer : f.mehrfach ? geteilt(wert, "\n") : std::vector{wert}) {
      bool da = false;
      for (size_t i = 0; i < f.optionen.size(); ++i) da = da || f.code(i) == einer;
      if (!da) return false;
    }
    return true;
  }
  const FeldPruefung p = feldWertPruefen(f, wert);
  return p.meldung.empty() && !zweideutig(f, kurz, p.wert);
}

// Totals that the row gives otherwise than the form works them out.
std::unordered_set<std::string> andereSummen(const FeldWerte& zeile, const std::vector<FormFeldPtr>& felder) {
  std::unordered_set<std::string> aus;
  const auto gegeben = [&](const FormFeldPtr& f) {
    const std::string* zelle = f->berechnung ? zeile.finden(f->name) : nullptr;
    return zelle && !getrimmt(*zelle).empty();
  };
  // Without a filled cell for a total there is nothing to compare, and the row need not be worked
  // out.
  if (std::ranges::none_of(felder, gegeben)) return aus;
  const FeldWerte werte = csvWerteFuerFelder(zeile, felder), gerechnet = zeileBerechnen(felder, werte, {});
  // NaN equals nothing, itself included, so a total that is no amount counts as different once its
  // text differs.
  const auto betrag = [](const std::string& text) {
    const auto b = betragLesen(text);
    return b ? b->wert : std::nan("");
  };
  for (const FormFeldPtr& f : felder) {
    const std::string* wert = gegeben(f) ? werte.finden(f->name) : nullptr;
    // Texts first, then numbers: "10" and "10,00" are the same total. The dereference needs
    // zeileBerechnen to return each name that werte has.
    if (wert && *wert != *gerechnet.finden(f->name) && betrag(*wert) != betrag(*gerechnet.finden(f->name)))
      aus.insert(f->name);
  }
  return aus;
}

// Cells that the totals of the form would leave out, such as "7:45" hours.
std::unordered_set<std::string> ungezaehlte(const FeldWerte& zeile, std::vector<FormFeldPtr> felder) {
  if (std::ranges::none_of(felder, [](const FormFeldPtr& f) { return f->berechnung.has_value(); })) return {};
  const FeldWerte werte = csvWerteFuerFelder(zeile, felder);
  // `felder` is a copy of the list: its pointers are replaced by fields with the values of this
  // row, and the caller's fields stay as they were.
  for (FormFeldPtr& f : felder)
    if (const std::string* wert = werte.finden(f->name)) f = f->kopie([&](FeldDaten& d) { d.wert = *wert; });
  std::unordered_set<std::string> aus;
  for (const FormFeldPtr& f : ungezaehlteFelder(felder)) aus.insert(f->name);
  return aus;
}

}  // namespace

CsvBefund csvPruefen(const std::vector<FeldWerte>& zeilen, const std::vector<FormFeldPtr>& felder) {
  // Plain pointers, valid as long as `felder` lives. Read-only fields are left out, so a column
  // for one is reported as having no field.
  std::unordered_map<std::string, std::vector<const FormFeld*>> nachName;
  for (const FormFeldPtr& f : felder)
    if (!f->nurLesen) nachName[f->name].push_back(f.get());
  CsvBefund aus;
  std::set<std::string> spalten;
  // A column counts as given once one row has something in it.
  for (const FeldWerte& zeile : zeilen)
    for (const auto& [spalte, zelle] : zeile)
      if (!getrimmt(zelle).empty() && nachName.contains(spalte)) spalten.insert(spalte);
  aus.ungerechnet = ungerechneteFelder(felder, spalten);
  for (size_t i = 0; i < zeilen.size(); ++i) {
    std::unordered_set<std::string> falsche = andereSummen(zeilen[i], felder);
    falsche.merge(ungezaehlte(zeilen[i], felder));
    for (const auto& [spalte, zelle] : zeilen[i]) {
      const auto feld = nachName.find(spalte);
      if (feld != nachName.end()) {
        // Rows count from 1, without the header and the blank rows that csvLesen dropped.
        if (falsche.contains(spalte) || !passtInsFeld(feld->second, zelle))
          aus.unpassend.push_back({i + 1, spalte, zelle});
      } else if (spalte.size() > 1 && spalte[0] == '#' && spalte.find_first_not_of("0123456789", 1) == spalte.npos) {
        aus.unpassend.push_back({i + 1, spalte, zelle});  // more cells than names, maybe in the first row, too
      } else if (i == 0 && klein(spalte) != "dateiname") {
        // Names are taken from the first row only, or each would be reported once per row; rows
        // from csvLesen share their columns. "Dateiname" may be there without a field, in any
        // capitals.
        aus.ohneFeld.push_back(spalte);
      }
    }
  }
  return aus;
}

FeldWerte xfdfLesen(std::string_view text) {
  pugi::xml_document dokument;
  xmlLesen(Bytes(std::string(text)), dokument, true);

  struct Sucher : pugi::xml_tree_walker {
    FeldWerte werte;
    bool for_each(pugi::xml_node& n) override {
      // `fields` is found at any depth, and several such elements fill the same values. Returning
      // true keeps the walk going.
      if (xmlName(n) == "fields") felderLesen(n, werte);
      return true;
    }
  } sucher;
  dokument.traverse(sucher);
  // A member of a local is not moved by itself on return, hence the std::move.
  return std::move(sucher.werte);
}

std::string xfdfSchreiben(const FeldWerte& werte, std::string_view dateiname, const std::set<std::string>& mehrfach) {
  Ast wurzel;
  for (const auto& [name, wert] : werte) {
    std::vector<std::string> teile = geteilt(name, ".");
    // A name with too many parts is written as one, dots included; reading gives the same full
    // name back.
    if (teile.size() > TIEFSTER_NAME) teile = {name};
    Ast* ast = &wurzel;
    // Missing parts are added on the way down, so "a.b" and "a.c" share one "a", which may have a
    // value, too.
    for (const std::string& teil : teile) ast = &ast->kind(teil);
    // Only names in `mehrfach` get one element per line; elsewhere a line break belongs to the
    // text and stays inside a single value.
    ast->werte = mehrfach.contains(name) ? geteilt(wert, "\n") : std::vector{wert};
  }
  std::string aus =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
      "<xfdf xmlns=\"http://ns.adobe.com/xfdf/\" xml:space=\"preserve\">\n";
  if (wurzel.kinder.empty()) {
    aus += "  <fields/>\n";
  } else {
    aus += "  <fields>\n";
    asteSchreiben(wurzel.kinder, 2, aus);
    aus += "  </fields>\n";
  }
  return aus + "  <f href=\"" + xmlText(dateiname, true) + "\"/>\n</xfdf>";
}

}  // namespace ostrel
