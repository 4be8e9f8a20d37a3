// A UDF file is a ZIP archive. Its text stands in one piece; runs point into it by UTF-16 offsets.
#include <algorithm>
#include <map>

#include "data/export/office_paket.h"
#include "data/export/udf.h"
#include "data/modell/seiten/seitenbeschriftung.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/xml.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// 128 MiB, or 134,217,728 bytes, the limit handed over for each entry read from the archive.
constexpr size_t GROESSTER_INHALT = 128 << 20;

double zahl(const char* text, double sonst) { return zahlLesen(getrimmt(text)).value_or(sonst); }

// Pieces that are no numbers are dropped, so "1,x,3" gives two values. `tabelle` notices by the
// count and then does without the widths.
std::vector<double> zahlen(const std::string& text) {
  std::vector<double> aus;
  for (const std::string& stueck : geteilt(text, ",")) {
    if (const auto n = zahlLesen(getrimmt(stueck))) aus.push_back(*n);
  }
  return aus;
}

// One reader serves header, footer and body of a document, because the list counters go on from
// block to block. The styles are only handles into the XML, so the document must outlive the
// reader.
class Leser {
 public:
  explicit Leser(const pugi::xml_node& wurzel) : _text(zuUtf16(xmlInhalt(xmlKind(wurzel, "content")))) {
    for (const pugi::xml_node stil : xmlKind(wurzel, "styles").children()) {
      if (xmlName(stil) == "style" && stil.attribute("name")) _stile[stil.attribute("name").value()] = stil;
    }
  }

  // Elements with other names are passed over; `udfLesen` relies on this when it reads the body
  // from the node that also holds header and footer. Cells come back here through `tabelle`, so
  // tables may be nested.
  std::vector<UdfBlock> bloecke(const pugi::xml_node& eltern) {
    std::vector<UdfBlock> aus;
    for (const pugi::xml_node kind : eltern.children()) {
      if (xmlName(kind) == "paragraph") aus.emplace_back(absatz(kind));
      if (xmlName(kind) == "table") aus.emplace_back(tabelle(kind));
      if (xmlName(kind) == "page-break") aus.emplace_back(UdfUmbruch());
    }
    return aus;
  }

 private:
  // From the element, or the nearest of its styles that has it.
  pugi::xml_attribute attribut(const pugi::xml_node& e, const char* name) const {
    if (const auto eigenes = e.attribute(name)) return eigenes;
    std::string stil = e.attribute("resolver").as_string("hvl-default");
    // Ten styles at most are followed, which also ends a chain of styles that name each other in a
    // circle.
    for (int i = 0; i < 10; ++i) {
      const auto da = _stile.find(stil);
      if (da == _stile.end()) return {};
      if (const auto wert = da->second.attribute(name)) return wert;
      stil = da->second.attribute("resolver").value();
    }
    return {};
  }
  double wert(const pugi::xml_node& e, const char* name, double sonst = 0) const {
    return zahl(attribut(e, name).value(), sonst);
  }
  bool ja(const pugi::xml_node& e, const char* name) const {
    // Only the exact word "true" counts; a missing attribute is a no.
    return std::string_view(attribut(e, name).value()) == "true";
  }

  std::u16string ausschnitt(const pugi::xml_node& e) const {
    const long long von = ganzLesen(e.attribute("startOffset").value()).value_or(-1);
    const long long laenge = ganzLesen(e.attribute("length").value()).value_or(0);
    // The sign is checked before the cast, as a negative offset would turn into a huge one.
    if (von < 0 || laenge <= 0 || size_t(von) >= _text.size()) return {};
    // `substr` stops at the end of the text: with 10 units, offset 8 and length 5 give the last 2.
    std::u16string text = _text.substr(size_t(von), size_t(laenge));
    std::erase_if(text, [](char16_t c) { return c == u'\r' || c == u'\n'; });
    return text;
  }

  void lauf(const pugi::xml_node& e, std::vector<UdfTeil>& aus) const {
    const std::u16string text = ausschnitt(e);
    if (text.empty()) return;
    // The colour is cut to 32 bits, so a negative number wraps: -16777216 becomes 0xFF000000,
    // opaque black.
    UdfLauf lauf{.groesse = wert(e, "size", 12),
                 .familie = attribut(e, "family").as_string("Times New Roman"),
                 .fett = ja(e, "bold"),
                 .kursiv = ja(e, "italic"),
                 .unterstrichen = ja(e, "underline"),
                 .farbe = uint32_t(ganzLesen(attribut(e, "foreground").value()).value_or(0xFF000000))};
    size_t anfang = 0;
    // Runs one step past the end, so that the last piece is written like the others. A tab is put
    // out before each piece but the first, and empty pieces are left out: "a\t\tb" gives a, tab,
    // tab, b, and "a\t" gives a, tab.
    for (size_t i = 0; i <= text.size(); ++i) {
      if (i < text.size() && text[i] != u'\t') continue;
      if (anfang > 0) aus.emplace_back(UdfTabulator());
      lauf.text = zuUtf8(std::u16string_view(text).substr(anfang, i - anfang));
      if (!lauf.text.empty()) aus.emplace_back(lauf);
      anfang = i + 1;
    }
  }

  // Lists say how they are numbered, and leave the counting to their readers.
  std::string listenzeichen(const pugi::xml_node& e) {
    // Bullets return before the counters are touched, so they do not disturb the numbers of a
    // list.
    if (std::string_view(e.attribute("Bulleted").value()) == "true") return "• ";
    if (std::string_view(e.attribute("Numbered").value()) != "true") return {};
    const std::string liste = e.attribute("ListId").value(), art = kleinAscii(e.attribute("NumberType").value());
    const int ebene = int(ganzLesen(e.attribute("ListLevel").value()).value_or(1));
    std::map<int, int>& stand = _listen[liste];
    // Deeper levels are forgotten as soon as a higher one goes on: after 1, 2 on level 2, the next
    // item of level 1 makes level 2 start at 1 again. This counts with every call, so it must run
    // once per paragraph and in the order of the document.
    stand.erase(stand.upper_bound(ebene), stand.end());
    const int nummer = ++stand[ebene];
    const auto hat = [&](std::string_view wort) { return art.find(wort) != art.npos; };
    // `art` is in lower case already, so the words are found however the file writes them.
    // Anything that is neither roman nor a letter is numbered in decimals.
    const bool gross = hat("upper") || hat("big") || hat("capital"), buchstabe = hat("char") || hat("letter");
    const NummernStil stil = hat("roman") ? (gross ? NummernStil::roemischGross : NummernStil::roemischKlein)
                             : buchstabe  ? (gross ? NummernStil::buchstabeGross : NummernStil::buchstabeKlein)
                                          : NummernStil::dezimal;
    return nummerText(stil, nummer) + (hat("parent") || hat("bracket") ? ")" : ".");
  }

  UdfAbsatz absatz(const pugi::xml_node& e) {
    // The hanging indent is taken off the first line's, and the result kept within 0 and 500: 30
    // and 10 give 20, while 0 and 18 give 0 and not -18.
    UdfAbsatz a{.ausrichtung = int(ganzLesen(attribut(e, "Alignment").value()).value_or(0)),
                .einzugLinks = wert(e, "LeftIndent"),
                .einzugRechts = wert(e, "RightIndent"),
                .ersteZeile = std::clamp(wert(e, "FirstLineIndent") - wert(e, "Hanging"), 0.0, 500.0),
                .abstandOben = wert(e, "SpaceAbove"),
                .abstandUnten = wert(e, "SpaceBelow")};
    for (const pugi::xml_node kind : e.children()) {
      if (kind.type() != pugi::node_element) continue;
      if (xmlName(kind) != "image") {
        // The name of the element does not matter here; one without a usable offset and length
        // adds nothing.
        lauf(kind, a.teile);
      } else if (const auto daten = base64Lesen(kind.attribute("imageData").value()); daten && !daten->empty()) {
        a.teile.emplace_back(
            UdfBild{*daten, zahlLesen(kind.attribute("width").value()), zahlLesen(kind.attribute("height").value())});
      }
    }
    // The mark is made after the runs, as it takes font, size and colour from the first of them.
    // If a picture or a tab comes first, the defaults of `UdfLauf` serve.
    if (const std::string zeichen = listenzeichen(e); !zeichen.empty()) {
      UdfLauf vorn;
      if (const auto* erster = a.teile.empty() ? nullptr : std::get_if<UdfLauf>(&a.teile.front())) vorn = *erster;
      vorn.text = zeichen + " ";
      vorn.unterstrichen = false;
      a.teile.insert(a.teile.begin(), std::move(vorn));
    }
    for (const std::string& tab : geteilt(e.attribute("TabSet").value(), ",")) {
      // Only what stands before the first colon is the place; without a colon `find` gives `npos`,
      // and the whole piece is read.
      if (const auto ort = zahlLesen(getrimmt(tab.substr(0, tab.find(':'))))) a.tabs.push_back(*ort);
    }
    // `tabZeilen` looks for the next stop with a binary search, which needs them in order.
    std::ranges::sort(a.tabs);
    return a;
  }

  std::shared_ptr<const UdfTabelle> tabelle(const pugi::xml_node& e) {
    const auto t = std::make_shared<UdfTabelle>();
    const std::string_view rand = e.attribute("border").as_string("borderNone");
    // A table that says nothing about its border counts as one without.
    t->rahmen = rand != "borderNone";
    size_t spalten = 0;
    for (const pugi::xml_node reihe : e.children()) {
      if (xmlName(reihe) != "row") continue;
      auto& zellen = t->zeilen.emplace_back();
      for (const pugi::xml_node zelle : reihe.children()) {
        if (xmlName(zelle) == "cell") zellen.push_back(bloecke(zelle));
      }
      spalten = std::max(spalten, zellen.size());
    }
    t->breiten = zahlen(e.attribute("columnSpans").value());
    // Widths are kept only if there is one for each column of the widest row. The typesetting
    // indexes them by column and relies on that; empty means equal widths.
    if (t->breiten.size() != spalten) t->breiten.clear();
    return t;
  }

  const std::u16string _text;
  std::map<std::string, pugi::xml_node> _stile;
  std::map<std::string, std::map<int, int>> _listen;  // the last number of each level
};

// A missing or unreadable entry is no error here: the code stays empty, and the document is read
// all the same.
std::string pruefcode(const Bytes& archiv) {
  pugi::xml_document dokument;
  try {
    xmlLesen(zipLesen(archiv, "documentproperties.xml", GROESSTER_INHALT, false), dokument);
  } catch (const FormatFehler&) {
    return "";
  }
  struct : pugi::xml_tree_walker {
    std::string code;
    bool for_each(pugi::xml_node& n) override {
      if (xmlName(n) == "entry" && std::string_view(n.attribute("key").value()) == "uyapdogrulamakodu") {
        code = getrimmt(xmlInhalt(n));
      }
      // Going on after a match means that the last entry with this key wins.
      return true;
    }
  } sucher;
  dokument.traverse(sucher);
  return sucher.code;
}

}  // namespace

// A picture or a tab makes a paragraph count as filled, even without text; one without any parts
// is empty.
bool UdfAbsatz::leer() const {
  return std::ranges::all_of(teile, [](const UdfTeil& t) {
    const auto* lauf = std::get_if<UdfLauf>(&t);
    return lauf && getrimmt(lauf->text).empty();
  });
}

bool istUdf(std::string_view pfad) { return kleinAscii(pfad).ends_with(".udf"); }

// Whatever `FormatFehler` the archive or the XML raises, the caller gets a single message in the
// user's language.
UdfDokument udfLesen(const Bytes& datei) {
  pugi::xml_document xml;
  try {
    xmlLesen(zipLesen(datei, "content.xml", GROESSTER_INHALT, true), xml, true);
  } catch (const FormatFehler&) {
    throw FormatFehler(tr("Keine gültige UDF-Datei"));
  }
  const pugi::xml_node wurzel = xml.document_element();
  Leser leser(wurzel);
  UdfDokument d;
  // Header and footer are read before the body, so a list that they share with it has already been
  // counted further when the body begins.
  for (const pugi::xml_node e : xmlKind(wurzel, "elements").children()) {
    const std::string_view name = xmlName(e);
    if (name == "header") d.kopf = leser.bloecke(e);
    if (name == "footer") d.fuss = leser.bloecke(e);
  }
  d.rumpf = leser.bloecke(xmlKind(wurzel, "elements"));
  const pugi::xml_node seite = xmlKind(xmlKind(wurzel, "properties"), "pageFormat");
  // Only the sheet is turned; the margins below stay with the sides they are named for.
  if (std::string_view(seite.attribute("paperOrientation").value()) == "2") std::swap(d.blatt.breite, d.blatt.hoehe);
  // Margins that are missing or unreadable keep the defaults of `UdfDokument`.
  d.blatt.links = zahl(seite.attribute("leftMargin").value(), d.blatt.links);
  d.blatt.oben = zahl(seite.attribute("topMargin").value(), d.blatt.oben);
  d.blatt.rechts = zahl(seite.attribute("rightMargin").value(), d.blatt.rechts);
  d.blatt.unten = zahl(seite.attribute("bottomMargin").value(), d.blatt.unten);
  d.pruefcode = pruefcode(datei);
  return d;
}

}  // namespace ostrel
