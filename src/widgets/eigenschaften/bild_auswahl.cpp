/*
 * Builds a field that shows the chosen entry with its picture and opens a list of all entries on a
 * press, and two small previews to use as such pictures. `bauen` anchors the field at `_ort`;
 * `oeffnen` reads that place to put the list beside it, waits for a choice and reports it through
 * `bei`. The widget does not keep the choice itself: what it shows comes from `wert` in its
 * arguments.
 */
#include "widgets/eigenschaften/bild_auswahl.h"

#include <cairo.h>

#include <algorithm>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr int HOECHSTENS = 420;

Knoten beschriftung(const BildWahl& w) {
  if (w.schrift.empty()) return Text(w.text);
  // Font and text go into the markup unchanged, so an entry with a font needs a text that is valid
  // markup.
  return Text("<span face=\"" + w.schrift + "\">" + w.text + "</span>", {.markup = true});
}

Knoten zeile(const BildWahl& w, bool gewaehlt, Rueckruf<> bei) {
  return Druck({.inhalt = Zeile({w.bild, beschriftung(w).dehnen()}, 10).rand(10, 6),
                .bei = std::move(bei),
                .gewaehlt = gewaehlt,
                .rolle = Rolle::menuezeile,
                .text = w.text})
      .klasse("menuezeile")
      .klasseWenn(gewaehlt, "auswahl")
      .als(w.wert);
}

class BildAuswahlZustand : public ZustandMit<BildAuswahlArt> {
  const Anker _ort;

  Aufgabe<> oeffnen() {
    const auto ort = _ort.imFenster();
    // Without a place in the window there is nothing to open the list beside.
    if (!ort) co_return;
    // The list works on its own copy of the arguments, as it stays open while this coroutine is
    // suspended.
    const auto neu = co_await ebeneZeigen<std::string>(
        {.art = EbenenArt::menue, .neben = *ort}, [a = ein(), breite = int(ort->b)](Ausgang<std::string> aus) {
          Kinder k = jedes(a.werte, [&](const BildWahl& w) {
            return zeile(w, w.wert == a.wert, [aus, wert = w.wert] { aus(wert); });
          });
          // A spacer without height makes the list about as wide as the field: 200 gives 188,
          // while 100 gives the least width of 120.
          k.dazu(Abstand(std::max(breite - 12, 120), 0));
          return Rollen(Spalte(std::move(k)), {.maxHoehe = HOECHSTENS});
        });
    // After the wait the field may be gone or have new arguments, so both are asked again. Closing
    // without a choice, or choosing the present value, reports nothing.
    if (neu && gezeigt() && *neu != ein().wert) ein().bei(*neu);
  }

  Knoten bauen() override {
    const auto& werte = ein().werte;
    const auto i = std::ranges::find(werte, ein().wert, &BildWahl::wert);
    // A value that is not in the list shows an empty field.
    const BildWahl jetzt = i == werte.end() ? BildWahl() : *i;
    return Druck({.inhalt = Zeile({jetzt.bild, beschriftung(jetzt).dehnen(), Symbol("auf_ab", 16).klasse("blass")}, 8),
                  .bei = [this] { return oeffnen(); },
                  .text = jetzt.text})
        .klasse("feldrahmen")
        .klasse("klein")
        .anker(_ort);
  }
};

}  // namespace

Knoten BildAuswahl(BildAuswahlArt art) { return teil<BildAuswahlZustand>(std::move(art)); }

Knoten LinienendeVorschau(Linienende ende) {
  const auto malen = [ende](cairo_t* c, double b, double h) {
    constexpr double groesse = 10;
    // At 34 by 14 the line runs from 2 to 27, and its y of -7 is drawn at 7.
    const PdfPunkt von{2, -h / 2}, spitze{b - 7, -h / 2};  // y upwards, as on the page
    Thema::nehmen(c, Farbrolle::aufFlaeche);
    cairo_set_line_width(c, 1.4);
    cairo_set_line_cap(c, CAIRO_LINE_CAP_ROUND);
    cairo_move_to(c, von.x, -von.y);
    cairo_line_to(c, spitze.x, -spitze.y);
    cairo_stroke(c);
    for (const Figur& f : linienendeForm(ende, spitze, von, groesse)) {
      // The stroke before has emptied the path, so cairo takes the first `cairo_line_to` of a
      // figure as a move.
      for (const PdfPunkt& p : f.punkte) cairo_line_to(c, p.x, -p.y);
      if (f.geschlossen) {
        cairo_close_path(c);
        cairo_fill_preserve(c);
      }
      cairo_stroke(c);
    }
  };
  // Theme state and line end make one number: state 0 with end 3 gives 19, state 1 gives 35. They
  // stay apart as long as there are at most 16 ends.
  const size_t stand = (size_t(Thema::stand()) + 1) * 16 + size_t(ende);
  return Malen(malen, stand).groesse(34, 14);
}

Knoten SymbolVorschau(NotizSymbol symbol, Farbe farbe) {
  const auto malen = [=](cairo_t* c, double b, double h) { notizSymbolMalen(c, {0, 0, b, h}, symbol, farbe); };
  return Malen(malen, (size_t(farbe) + 1) * 16 + size_t(symbol)).groesse(18, 18);
}

}  // namespace ostrel
