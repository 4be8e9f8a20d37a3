// Buttons, check boxes, switches, and the choices that consist of a few buttons: radio buttons, segments, chips, tabs.
#include <cairo.h>

#include <algorithm>
#include <numbers>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/steuer/steuer_innen.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

// Builds buttons, check boxes, switches and choices out of `Druck`, and paints the boxes and the
// switch itself. None of these controls keeps its value: it comes in with the arguments, a press
// reports the wanted one through `bei`, and the caller has to build again with it. In radio
// buttons, segments and tabs the parts refuse the focus; one `Tastenfeld` around them takes it,
// and its arrow keys look for the next enabled choice. The painted parts pass what their picture
// depends on to malStand().
class TastenfeldElement : public ElementMit<TastenfeldElement, TastenfeldArt> {
 public:
  bool fokussierbar() const override { return true; }
  bool taste(const Taste& t) override { return t.unten && art().taste(t); }
};

struct GleichArt {
  int abstand;
};
// Children side by side, all as wide as the widest needs.
class GleichElement : public ElementMit<GleichElement, GleichArt> {
 public:
  Masse messen(bool breite, int fuer) override {
    const int n = int(kinder.size()), luecken = art().abstand * std::max(0, n - 1);
    // When the height for a given width is asked, each child is measured with its equal share: 304
    // wide with four children and gaps of 2 gives (304 - 6) / 4 = 74. A negative `fuer` is passed
    // on as it is, and `n` guards the division.
    if (!breite && fuer >= 0 && n) fuer = std::max(0, fuer - luecken) / n;
    Masse m;
    for (const auto& k : kinder) {
      const Masse einzeln = mass(*k, breite, fuer);
      m = {std::max(m.min, einzeln.min), std::max(m.nat, einzeln.nat)};
    }
    // Widths 40, 60 and 50 with gaps of 2 make 3 * 60 + 4 = 184; for the height the tallest child
    // decides.
    return breite ? Masse{m.min * n + luecken, m.nat * n + luecken} : m;
  }
  void anordnen(int b, int h) override {
    const int n = int(kinder.size()), frei = b - art().abstand * (n - 1);
    for (int i = 0; i < n; i++) {
      // Both edges are computed from the whole, so the pixels left over by the division are spread
      // and none is lost: 98 free pixels for four children give edges at 0, 24, 49, 73 and 98,
      // that is widths of 24, 25, 24 and 25.
      const int von = frei * i / n, bis = frei * (i + 1) / n;
      legen(*kinder[i], von + i * art().abstand, 0, bis - von, h);
    }
  }
};

const char* stilKlasse(KnopfStil stil) {
  // There is no default, so that a compiler can warn when a new style has no class here.
  switch (stil) {
    case KnopfStil::schlicht:
      return "schlicht";
    case KnopfStil::umrandet:
      return "umrandet";
    case KnopfStil::gefuellt:
      return "gefuellt";
    case KnopfStil::getoent:
      return "getoent";
    case KnopfStil::gefahr:
      return "gefahr";
  }
  return "";
}

// The 18 pixels that are ticked: a box, or a ring for one of several.
Knoten kaestchen(std::optional<bool> an, bool rund) {
  // An empty `an` means partly on, and counts as 2 beside 0 and 1 in the number given to
  // malStand(). What the painting captures must also go into that number, because it is what the
  // picture depends on.
  return Malen(
             [an, rund](cairo_t* c, double, double) {
               const bool voll = !an || *an;
               // The line is 1.5 wide and lies half outside its path, so an inset of 0.75 keeps it
               // within the 18 pixels. A radius of 8.25 is half of 16.5 and makes the box a
               // circle.
               abgerundet(c, 0.75, 0.75, 16.5, 16.5, rund ? 8.25 : 4.5);
               Thema::nehmen(c, voll ? Farbrolle::primaer : Farbrolle::flaecheErhoben);
               // The path is kept, as the outline below is drawn along the same one.
               cairo_fill_preserve(c);
               cairo_set_line_width(c, 1.5);
               Thema::nehmen(c, voll ? Farbrolle::primaer : Farbrolle::umriss);
               cairo_stroke(c);
               if (!voll) return;
               if (rund) {
                 Thema::nehmen(c, Farbrolle::aufPrimaer);
                 cairo_arc(c, 9, 9, 3.5, 0, 2 * std::numbers::pi);
                 cairo_fill(c);
               } else {
                 symbolMalen(c, an ? "haken" : "minus", 1.5, 1.5, 15, Thema::farbe(Farbrolle::aufPrimaer), 3);
               }
             },
             malStand({an ? *an : 2, rund}))
      .groesse(18, 18);
}

// 0 is off, 1 is on; between them the knob is on its way.
Knoten schalterBahn(double lage) {
  // malStand() gets the position in thousandths, so 0.5 counts as 500 and the picture follows the
  // knob on its way.
  return Malen(
             [lage](cairo_t* c, double, double) {
               abgerundet(c, 0.75, 0.75, 34.5, 18.5, 9.25);
               Thema::nehmen(c, Farbrolle::umrissBlass);
               cairo_fill_preserve(c);
               // The colour for on is laid over the one for off in the measure of `lage`, while
               // the outline below fades by the same amount.
               Thema::nehmen(c, Farbrolle::primaer, lage);
               cairo_fill_preserve(c);
               cairo_set_line_width(c, 1.5);
               Thema::nehmen(c, Farbrolle::umriss, 1 - lage);
               cairo_stroke(c);
               // The knob moves its centre from 10 to 26 and grows from radius 5 to 6.5; halfway
               // it stands at 18 with 5.75.
               cairo_arc(c, 10 + 16 * lage, 10, 5 + 1.5 * lage, 0, 2 * std::numbers::pi);
               Thema::nehmen(c, Farbrolle::umriss);
               cairo_fill_preserve(c);
               Thema::nehmen(c, Farbrolle::aufPrimaer, lage);
               cairo_fill(c);
             },
             malStand({long(lage * 1000)}))
      .groesse(36, 20);
}

Knoten beschriftet(const HakenArt& a) {
  // Without a text there is no label at all, even if an explanation is given.
  if (a.text.empty()) return nullptr;
  Knoten text = Text(a.text, {.umbruch = true});
  if (a.erklaerung.empty()) return std::move(text).dehnen();
  return Spalte({std::move(text), Text(a.erklaerung, {.umbruch = true}).klasse("klein").klasse("blass")}, 1).dehnen();
}

Knoten wahlInhalt(const Wahl& w, bool mitText, int groesse = 18) {
  return Zeile({w.symbol.empty() ? nullptr : Symbol(w.symbol, groesse),
                mitText && !w.text.empty() ? Text(w.text, {.umbruch = true}) : nullptr},
               7)
      .mitte();
}

// Moves from the chosen value to the next enabled one, with `schritt` 1 or -1; empty when there is none.
std::optional<std::string> naechsteWahl(const std::vector<Wahl>& werte, const std::string& wert, int schritt) {
  const int n = int(werte.size());
  int i = 0;
  while (i < n && werte[i].wert != wert) i++;
  // An unknown value starts just outside the list, so the first step lands on an end: of three
  // choices, forward tries index 0 and backward index 2.
  if (i == n) i = schritt > 0 ? -1 : n;
  // Disabled choices are skipped and the ends do not wrap round: on the last choice a step forward
  // finds nothing.
  for (i += schritt; i >= 0 && i < n; i += schritt) {
    if (werte[i].aktiv) return werte[i].wert;
  }
  return std::nullopt;
}

std::function<bool(const Taste&)> pfeiltasten(std::vector<Wahl> werte, std::string wert, Rueckruf<std::string> bei) {
  // List, value and callback are owned by the returned function, which is called long after this
  // one has ended. It always starts from the `wert` it was made with, so a choice must be built
  // again before the next arrow key can go further.
  return [werte = std::move(werte), wert = std::move(wert), bei = std::move(bei)](const Taste& t) {
    if (t.mods) return false;
    const bool vor = t.wert == taste::rechts || t.wert == taste::unten;
    if (!vor && t.wert != taste::links && t.wert != taste::oben) return false;
    if (const auto neu = naechsteWahl(werte, wert, vor ? 1 : -1)) bei(*neu);
    // The key counts as used even when there was no further choice, so an arrow at the end does
    // not move something else.
    return true;
  };
}

}  // namespace

size_t malStand(std::initializer_list<long> werte) {
  // Starting from the theme's number makes the result depend on the theme too. The multiplication
  // makes the order of the values count, and overflow just wraps, as the type is unsigned.
  size_t s = size_t(Thema::stand());
  for (const long w : werte) s = s * 1000003 + size_t(w) + 1;
  // The lowest bit is set, so the result is never 0.
  return s | 1;
}

Knoten Tastenfeld(Knoten inhalt, std::function<bool(const Taste&)> taste) {
  return knoten<TastenfeldElement>({std::move(taste)}, {std::move(inhalt)});
}

std::string schluesselVon(const Wahl& w) { return w.schluessel.empty() ? w.wert : w.schluessel; }

Knoten Knopf(KnopfArt a) {
  const bool symbolVorn = !a.symbol.empty() && !a.text.empty();
  Kinder inhalt = std::move(a.inhalt);
  // Content from the caller replaces symbol, text and arrow; `text` is still handed to `Druck`
  // below.
  if (inhalt.empty()) {
    inhalt = {a.symbol.empty() ? nullptr : Symbol(a.symbol, 18), a.text.empty() ? nullptr : Text(a.text),
              a.pfeil ? Symbol("klappe_runter", 14) : nullptr};
  }
  // `bei` is copied here and not moved, because a filled button needs it once more for the Enter
  // key.
  Knoten k = Druck({.inhalt = Zeile(std::move(inhalt), 7).mitte(),
                    .bei = a.bei,
                    .zweitTipp = std::move(a.zweitTipp),
                    .gewaehlt = a.gewaehlt,
                    .fokusBeiKlick = a.fokusBeiKlick,
                    .anfangsFokus = a.anfangsFokus,
                    .text = a.text})
                 .klasse("knopf")
                 .klasse(stilKlasse(a.stil))
                 .klasseWenn(symbolVorn, "mit_symbol");
  if (a.stil != KnopfStil::gefuellt) return k;
  // The filled button is what a dialog is for: Enter presses it from anywhere inside.
  return std::move(k).tasten([bei = std::move(a.bei)](const Taste& t) {
    // The key is left to others unless it is Enter and ebeneOffen() holds.
    if (!t.ist("Enter") || !ebeneOffen()) return false;
    bei();
    return true;
  });
}

Knoten SymbolKnopf(SymbolKnopfArt a) {
  Knoten bild = Symbol(a.symbol, a.groesse);
  if (a.farbe) {
    const uint32_t farbe = *a.farbe;
    Knoten balken = Malen(
        [farbe](cairo_t* c, double b, double h) {
          abgerundet(c, 0, 0, b, h, 1.5);
          nehmen(c, farbe);
          cairo_fill(c);
        },
        malStand({farbe}));
    // The bar shows a colour under the symbol, which shrinks to make room: at size 18 a symbol of
    // 15 stands over a bar 16 wide and 3 high.
    bild = Spalte({Symbol(a.symbol, a.groesse - 3).mitte(), std::move(balken).groesse(a.groesse - 2, 3).mitte()}, 1);
  }
  // There is no text on this button, so the hint is also what is read aloud.
  return Druck({.inhalt = std::move(bild).mitte(),
                .bei = std::move(a.bei),
                .zweitTipp = std::move(a.zweitTipp),
                .gewaehlt = a.gewaehlt})
      .klasse("symbolknopf")
      .klasseWenn(a.groesse < 19, "klein")
      .vorlesen(a.hinweis)
      .hinweis(a.hinweis);
}

Knoten Haken(HakenArt a) {
  const bool neu = !a.an || !*a.an;  // partly becomes on
  // A box that is partly on is reported as not chosen, though it is painted filled.
  return Druck({.inhalt = Zeile({kaestchen(a.an, false), beschriftet(a)}, 9),
                .bei = [bei = a.bei, neu] { bei(neu); },
                .gewaehlt = a.an.value_or(false),
                .rolle = Rolle::haken,
                .text = a.text})
      .klasse("haken");
}

Knoten Schalter(HakenArt a) {
  // A switch has no middle state: an empty `an` counts as off, and the next press turns it on.
  const bool an = a.an.value_or(false);
  // `Gleitend` leads the number to its new end and has schalterBahn() paint the values between.
  return Druck({.inhalt = Zeile({beschriftet(a), Gleitend(an ? 1 : 0, 120, schalterBahn)}, 12),
                .bei = [bei = a.bei, an] { bei(!an); },
                .gewaehlt = an,
                .rolle = Rolle::schalter,
                .text = a.text})
      .klasse("haken");
}

Knoten Optionen(OptionenArt a) {
  Kinder punkte = jedes(a.werte, [&](const Wahl& w) {
    // The hint of a choice is written below its text here, while segments and tabs show it as a
    // hint.
    return Druck({.inhalt = Zeile({kaestchen(w.wert == a.wert, true), w.symbol.empty() ? nullptr : Symbol(w.symbol, 18),
                                   beschriftet({.text = w.text, .erklaerung = w.hinweis})},
                                  9),
                  .bei = [bei = a.bei, wert = w.wert] { bei(wert); },
                  .gewaehlt = w.wert == a.wert,
                  .fokussierbar = false,
                  .rolle = Rolle::haken,
                  .text = w.text})
        .klasse("haken")
        .klasse("option")
        .aktiv(w.aktiv)
        .als(schluesselVon(w));
  });
  auto tasten = pfeiltasten(a.werte, a.wert, a.bei);
  return Tastenfeld(a.waagrecht ? Umbruch(std::move(punkte), 6, 0) : Spalte(std::move(punkte)), std::move(tasten))
      .klasse("optionen")
      .rolle(Rolle::gruppe);
}

Knoten Segmente(SegmentArt a) {
  Kinder teile = jedes(a.werte, [&](const Wahl& w) {
    // A segment with only a symbol is read aloud by its hint, so such a choice needs one.
    return Druck({.inhalt = wahlInhalt(w, true),
                  .bei = [bei = a.bei, wert = w.wert] { bei(wert); },
                  .gewaehlt = w.wert == a.wert,
                  .fokussierbar = false,
                  .text = w.text})
        .klasse("segment")
        .aktiv(w.aktiv)
        .hinweis(w.hinweis)
        .vorlesen(w.text.empty() ? w.hinweis : w.text)
        .als(schluesselVon(w));
  });
  return Tastenfeld(knoten<GleichElement>({2}, std::move(teile)), pfeiltasten(a.werte, a.wert, a.bei))
      .klasse("segmente")
      .rolle(Rolle::gruppe);
}

Knoten Chip(ChipArt a) {
  Knoten weg;
  // The button to remove exists only with a callback for it, and Tab passes it by.
  if (a.beiWeg) {
    weg = Druck({.inhalt = Symbol("schliessen", 12), .bei = std::move(a.beiWeg), .fokussierbar = false})
              .als("weg")
              .vorlesen(tr("Entfernen"))
              .klasse("chip_weg");
  }
  Knoten k =
      Druck({.inhalt =
                 Zeile({a.symbol.empty() ? nullptr : Symbol(a.symbol, 16), Text(a.text), std::move(weg)}, 6).mitte(),
             .bei = std::move(a.bei),
             .gewaehlt = a.gewaehlt,
             .text = a.text})
          .klasse("chip")
          .hinweis(std::move(a.hinweis));
  return a.schluessel.empty() ? k : std::move(k).als(std::move(a.schluessel));
}

Knoten Chips(std::vector<ChipArt> chips) {
  Kinder kinder;
  for (ChipArt& c : chips) kinder.dazu(Chip(std::move(c)));
  return Umbruch(std::move(kinder), 6, 6);
}

Knoten Reiter(ReiterArt a) {
  Kinder teile = jedes(a.reiter, [&](const Wahl& w) {
    // A count of 0 shows no number.
    Knoten zaehler = w.zaehler > 0
                         ? Text(std::to_string(w.zaehler), {.ausrichtung = 0.5}).klasse("zaehler").als("zaehler")
                         : nullptr;
    Knoten inhalt;
    // With symbols on top the name is always written below, whatever `nurSymbole` says.
    if (a.symbolOben) {
      inhalt = Spalte({Zeile({Symbol(w.symbol, 18), std::move(zaehler)}, 3).mitte(),
                       Text(w.text, {.ausrichtung = 0.5}).klasse("klein")},
                      1)
                   .rand(0, 5);
    } else {
      inhalt = Zeile({wahlInhalt(w, !a.nurSymbole), std::move(zaehler)}, 6).mitte();
    }
    // A tab that shows only its symbol gets its name as the hint, unless it has a hint of its own.
    Knoten k = Druck({.inhalt = std::move(inhalt),
                      .bei = [bei = a.bei, wert = w.wert] { bei(wert); },
                      .gewaehlt = w.wert == a.wert,
                      .fokussierbar = false,
                      .rolle = Rolle::reiter,
                      .text = w.text})
                   .klasse("reiter")
                   .klasseWenn(a.symbolOben, "eng")
                   .aktiv(w.aktiv)
                   .hinweis(a.nurSymbole && w.hinweis.empty() ? w.text : w.hinweis)
                   .vorlesen(w.text)
                   .als(schluesselVon(w));
    return k;
  });
  // The share is the number of characters, so names of 5 and 9 letters get widths of 5 to 9. They
  // are counted in UTF-32, since in UTF-8 an umlaut would count twice.
  for (size_t i = 0; a.symbolOben && i < a.reiter.size(); ++i)  // longer names get more of the width
    teile[i] = std::move(teile[i]).dehnen(double(zuUtf32(a.reiter[i].text).size()));
  Knoten reihe = Zeile(std::move(teile), a.symbolOben ? 0 : 2);
  return Tastenfeld(std::move(reihe), pfeiltasten(a.reiter, a.wert, a.bei)).klasse("reiterleiste").rolle(Rolle::gruppe);
}

}  // namespace ostrel
