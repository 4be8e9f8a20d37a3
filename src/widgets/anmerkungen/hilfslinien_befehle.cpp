/*
 * Lets the user edit the guide lines of the current page in a dialog, then keep them, copy them to
 * all pages or cut the page along them. The dialog works on its own copy of the lines, and the
 * view changes only after an answer has come back. dialog() stores the answer under the page's
 * identifier, not its index. Cutting must come after the storing, because teilen() reads the lines
 * from the view again and turns each into a share of the page's width or height.
 */
#include "widgets/anmerkungen/hilfslinien_befehle.h"

#include <algorithm>

#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/seiten/seiten_sicht.h"
#include "engine/seiteneinheit.h"
#include "l10n/sprache.h"
#include "ui/fragebogen.h"

namespace ostrel {
namespace {

using Linien = std::vector<Hilfslinie>;

struct Antwort {
  std::string wahl;  // "ok", "alle", "teilen"
  Linien linien;
};
struct Frage {
  int seite = 0;
  Linien linien;
};

class HilfslinienDialog : public Fragebogen<Frage, Antwort> {
  Linien _linien;
  bool _waagrecht = true;
  const ZahlSteuerung _mm;

  void start() override { _linien = frage().linien; }

  // Reached by Enter in the field and by the plus button. The line gets the direction chosen at
  // this moment. A number that is refused leaves the list as it is, and the field is emptied and
  // focused again so that several distances can be typed in a row.
  void dazu() {
    if (!zahlenGueltig({_mm})) return;
    neuBauen([&] { _linien.push_back({*_mm.wert(), _waagrecht}); });
    _mm.setzen({});
    _mm.fokus().nehmen();
  }

  // The button keeps a copy of h, since a reference into _linien would dangle once the list
  // changes. Removal goes by value, so two equal lines disappear together.
  Knoten zeile(const Hilfslinie& h, int i) {
    return Zeile(
               {Symbol(h.waagrecht ? "minus" : "pause", 18),
                Text(h.waagrecht ? tr("{0} mm von oben", {kurzeZahl(h.mm)}) : tr("{0} mm von links", {kurzeZahl(h.mm)}))
                    .dehnen(),
                SymbolKnopf({.symbol = "loeschen",
                             .hinweis = tr("Löschen"),
                             .bei = [this, h] { neuBauen([&] { std::erase(_linien, h); }); }})
                    .als("hilfslinie_loeschen")},
               8)
        .als("hilfslinie_" + std::to_string(i));
  }

  // OK stays active with an empty list, or deleting the last line could not be confirmed; the
  // other answers need at least one line. wahl is kept as a bare pointer until the click, so it
  // has to be a literal.
  Knoten knopf(const char* schluessel, std::string text, const char* wahl, bool ok = false) {
    return Knopf({.text = std::move(text),
                  .bei =
                      [this, wahl] {
                        antworten({wahl, _linien});
                      },
                  .stil = ok ? KnopfStil::gefuellt : KnopfStil::schlicht})
        .aktiv(ok || !_linien.empty())
        .als(schluessel);
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Hilfslinien Seite {0}", {std::to_string(frage().seite + 1)}),
         .inhalt = Spalte(
             {klein(tr("Mit eingeblendetem Raster lassen sich Hilfslinien auch aus dem Lineal oben oder links auf die "
                       "Seite ziehen; zurück ins Lineal gezogen sind sie weg.")),
              Segmente({.werte = {wahl("waagrecht", tr("waagrecht")), wahl("senkrecht", tr("senkrecht"))},
                        .wert = _waagrecht ? "waagrecht" : "senkrecht",
                        .bei = [this](std::string neu) { neuBauen([&] { _waagrecht = neu == "waagrecht"; }); }})
                  .als("hilfslinie_richtung"),
              Zeile({Zahlfeld({.steuerung = _mm,
                               .beiEnter = [this] { dazu(); },
                               .min = 0.1,
                               .max = 5080,
                               .nachkomma = 1,
                               .beschriftung = _waagrecht ? tr("mm von oben") : tr("mm von links"),
                               .einheit = "mm",
                               .anfangsFokus = true})
                         .als("hilfslinie_mm")
                         .dehnen(),
                     SymbolKnopf({.symbol = "plus", .hinweis = tr("Hinzufügen"), .bei = [this] { dazu(); }})
                         .als("hilfslinie_dazu")
                         .unten()},
                    8),
              Spalte(jedes(_linien, [this](const Hilfslinie& h, int i) { return zeile(h, i); }), 2)},
             10),
         .knoepfe = {knopf("hilfslinien_ok", tr("OK"), "ok", true)},
         .breite = 520,
         .symbol = "hilfslinien",
         .knoepfeLinks = {knopf("hilfslinien_alle", tr("Auf alle Seiten"), "alle"),
                          knopf("hilfslinien_teilen", tr("Seite an den Linien teilen"), "teilen")}});
  }
};

}  // namespace

Aufgabe<> HilfslinienBefehle::dialog() {
  if (!e->bearbeitung->seitenzahl()) co_return;
  const int seite = e->seitenIndex();
  // The index may name another page after the wait; the identifier still finds the right one.
  const int64_t kennung = e->eintrag(seite)->kennung;
  const auto da = e->ansicht.hilfslinien.find(kennung);
  const auto a =
      co_await ausfuellen<HilfslinienDialog>({seite, da == e->ansicht.hilfslinien.end() ? Linien() : da->second});
  if (!a || !e->gezeigt()) co_return;
  e->neu([&] {
    auto& alle = e->ansicht.hilfslinien;
    if (a->wahl == "alle") {
      // Replaces what other pages had. The button for this is inactive without lines, so no empty
      // list is spread.
      for (const SeitenEintragPtr& s : e->bearbeitung->eintraege()) alle[s->kennung] = a->linien;
    } else if (a->linien.empty()) {
      // A page without lines has no entry at all, which is what teilen() takes as nothing to cut.
      alle.erase(kennung);
    } else {
      alle[kennung] = a->linien;
    }
    if (!a->linien.empty()) e->ansicht.hilfslinienAus = false;
  });
  // The page can have gone while the dialog was open; then there is nothing to cut.
  if (const auto hier = e->seiteMit(kennung); hier && a->wahl == "teilen") co_await teilen(*hier);
}

Aufgabe<> HilfslinienBefehle::teilen(int seite) {
  const auto da = e->ansicht.hilfslinien.find(e->eintrag(seite)->kennung);
  if (da == e->ansicht.hilfslinien.end()) co_return;
  if (!e->darfAendern()) co_return;
  // Guide lines lie on the page as the view has it; the cuts are made on the page as it is printed.
  const PdfPagePtr blatt = e->eintrag(seite)->seite;
  const double breite = blatt->width(), hoehe = blatt->height();
  const SeitenSicht sicht{e->ansicht.drehung, breite, hoehe};
  Aufteilung schnitte;
  for (const Hilfslinie& h : da->second) {
    // Millimetres become points and then units of the page: 25.4 mm are 72 points, which makes 36
    // units on a page whose unit is 2 points.
    const double ort = h.mm / MM_JE_PUNKT / punkteJeEinheit(blatt);
    // The line goes through the view as a rectangle without thickness, so that a turned view also
    // turns its direction.
    const PdfRechteck linie = sicht.rechteck(h.waagrecht ? SichtRahmen{0, ort, 1, 0} : SichtRahmen{ort, 0, 0, 1});
    // Taller than wide means it stands upright on the page, whatever it was on the screen: in a
    // view turned by a quarter, a horizontal guide line cuts across x.
    if (linie.breite() < linie.hoehe()) {
      schnitte.xAnteile.push_back(linie.links / breite);
    } else {
      // Page coordinates grow upwards, but the share counts from the top: a line at 600 on a page
      // 800 high gives 0.25.
      schnitte.yAnteile.push_back((hoehe - linie.oben) / hoehe);
    }
  }
  // One page becoming n parts adds n - 1 pages: from 5 pages to 7 means 3 parts.
  const int vorher = e->bearbeitung->seitenzahl();
  if (!co_await e->aendernMit([&] { return e->bearbeitung->seitenAufteilen({seite}, schnitte); }) || !e->gezeigt())
    co_return;
  e->neu([&] {  // the pages have other numbers now
    e->ansicht.hilfslinien.clear();
    e->ansicht.gewaehlteSeiten.clear();
  });
  e->meldung(tr("Seite {0} in {1} Teile geteilt",
                {std::to_string(seite + 1), std::to_string(e->bearbeitung->seitenzahl() - vorher + 1)}));
}

std::vector<Befehl> HilfslinienBefehle::befehle() {
  return {{.id = "hilfslinien",
           .symbol = "hilfslinien",
           .titel = trSpaeter("Hilfslinien …"),
           .aktion = [this] { return dialog(); },
           .hinweis = [] { return tr("Auch aus dem Lineal ziehen; Seite daran teilen"); }}};
}

}  // namespace ostrel
