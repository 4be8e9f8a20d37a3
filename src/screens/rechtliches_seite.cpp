/*
 * Shows the legal texts in two tabs and, from a button in the header, a second page with the
 * licences. The tab and the language pick a built-in file, rechtstextLesen fills in the maker's
 * details, and the sections that result become headings and paragraphs in a narrow column. The
 * licence page does not use that parser: it splits its files at blank lines and handles a little
 * Markdown itself. Both pages share the header, whose back button ends the page through its
 * Ausgang.
 */
#include "screens/rechtliches_seite.h"

#include "data/plattform/hersteller.h"
#include "grund/text.h"
#include "grund/version.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "screens/rechtstexte.h"

namespace ostrel {
namespace {

constexpr int SPALTE = 760;

struct Eingaben {
  Ausgang<bool> aus;
};

// Going back cancels `aus`, which ends the wait in seiteZeigen without a value. `ende` is what
// stands at the right edge, nothing by default.
Knoten kopfzeile(const std::string& titel, Ausgang<bool> aus, Knoten ende = {}) {
  return Zeile({SymbolKnopf({.symbol = "pfeil_links", .hinweis = tr("Zurück"), .bei = [aus] { aus.abbrechen(); }})
                    .als("zurueck"),
                Text(titel).klasse("titel").dehnen(), std::move(ende)},
               12)
      .rand(12, 8)
      .klasse("linie_unten");
}

// Paragraphs that begin with a bullet are set in by 20.
Knoten absatz(const std::string& text) {
  return Text(text, {.umbruch = true, .auswaehlbar = true}).rand(text.starts_with("• ") ? 20 : 0, 0, 0, 0);
}

class Seite : public ZustandMit<Eingaben> {
  // Both the value of the chosen tab and the beginning of a file name: "datenschutz" leads to
  // "datenschutz.de.txt". A new tab needs files named to match.
  std::string _reiter = "impressum";

  Knoten text() const {
    const bool datenschutz = _reiter == "datenschutz", englisch = Sprache::rechtstexteEnglisch();
    const auto abschnitte =
        rechtstextLesen(rechtsDatei(_reiter + (englisch ? ".en.txt" : ".de.txt")), rechtsDatei("hersteller.txt"));
    Kinder k(Text(datenschutz ? tr("Datenschutzerklärung") : tr("Impressum")).klasse("titel"),
             Text(tr("Ostrel PDF · Stand {0}", {englisch ? "November 1, 2026" : "1. November 2026"})).klasse("blass"));
    // Only the privacy statement is numbered. Sections without content are already dropped by
    // then, so the numbers have no gaps.
    int nummer = 0;
    for (const RechtsAbschnitt& a : abschnitte) {
      k.dazu(Text((datenschutz ? std::to_string(++nummer) + ". " : "") + a.titel, {.umbruch = true})
                 .klasse("untertitel")
                 .rand(0, 12, 0, 0));
      for (const std::string& p : a.absaetze) k.dazu(absatz(p));
    }
    return Rollen(Begrenzt(Spalte(std::move(k), 8).rand(24), SPALTE)).als("text_" + _reiter).hoch();
  }

  static Aufgabe<> lizenzen() {
    co_await seiteZeigen<bool>([](Ausgang<bool> aus) {
      Kinder k(Text("Ostrel PDF " + std::string(VERSION)).klasse("untertitel"));
      if (const std::string& notiz = Hersteller::instanz().rechtsnotiz; !notiz.empty()) k.dazu(absatz(notiz));
      for (const std::string_view datei : {rechtsDatei("README.md"), rechtsDatei("Apache-2.0.txt")}) {
        for (const std::string& roh : geteilt(datei, "\n\n")) {
          // Splitting into words and joining them with single spaces removes the line breaks of
          // the source, so that the text wraps to the width of the column.
          std::vector<std::string> worte = woerter(ersetzt(roh, "`", ""));
          const bool titel = !worte.empty() && worte.front().starts_with("#");
          std::erase_if(worte, [&](const std::string& w) { return w == ">" || (titel && w == worte.front()); });
          const std::string text = verbunden(worte, " ");
          k.dazu(titel ? Text(text, {.umbruch = true}).klasse("untertitel").rand(0, 12, 0, 0) : absatz(text));
        }
      }
      return Spalte({kopfzeile(tr("Lizenzen"), aus), Rollen(Begrenzt(Spalte(std::move(k), 8).rand(24), SPALTE)).hoch()})
          .klasse("flaeche")
          .als("lizenzseite");
    });
  }

  // Choosing a tab changes _reiter inside neuBauen, so that text() reads the other file in the
  // same rebuild.
  Knoten bauen() override {
    return Spalte({kopfzeile(tr("Rechtliches"), ein().aus,
                             Knopf({.text = tr("Lizenzen"), .bei = [] { return lizenzen(); }}).als("lizenzen")),
                   Reiter({.reiter = {{.wert = "impressum", .text = tr("Impressum")},
                                      {.wert = "datenschutz", .text = tr("Datenschutz")}},
                           .wert = _reiter,
                           .bei = [this](std::string r) { neuBauen([&] { _reiter = std::move(r); }); }})
                       .als("rechtliches_reiter"),
                   text()})
        .voll()
        .klasse("flaeche");
  }
};

}  // namespace

Aufgabe<> RechtlichesSeite::zeigen() {
  co_await seiteZeigen<bool>([](Ausgang<bool> aus) { return teil<Seite>({aus}); });
}

}  // namespace ostrel
