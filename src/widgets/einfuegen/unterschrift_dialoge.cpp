/*
 * Lets the user pick a kept signature, draw one or take one from a picture, and returns it, or
 * nothing when no signature comes of it. unterschriftWaehlen loads the kept ones and shows them in
 * a sheet, or goes straight to drawing when there are none. Sheet and drawing dialog do not open
 * one another: they close with a variant that says what was asked for, and the coroutines at the
 * end follow it. New signatures pass through behalten, which tries to store them before they are
 * returned.
 */
#include "widgets/einfuegen/unterschrift_dialoge.h"

#include <cairo.h>

#include <algorithm>
#include <variant>

#include "app/datei_dialoge.h"
#include "data/bilder/unterschrift_bild.h"
#include "data/plattform/protokoll.h"
#include "data/plattform/unterschriften.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "oberflaeche/zeiger.h"

namespace ostrel {
namespace {

constexpr uint32_t TINTE = 0xFF12304A;

struct AusBild {};  // the user wants to load a picture

// Points are scaled by breite and hoehe, so kept strokes, whose points are fractions of the
// signature's size, fill a box of that size: x 0.5 at breite 144 lands at 72. The drawing field
// passes 1 and 1 because its points are already in its own units. The current path must be empty
// on entry.
void stricheMalen(cairo_t* c, const std::vector<Linienzug>& striche, double breite, double hoehe, double strich) {
  nehmen(c, TINTE);
  cairo_set_line_width(c, strich);
  cairo_set_line_cap(c, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(c, CAIRO_LINE_JOIN_ROUND);
  for (const Linienzug& s : striche) {
    // There is no cairo_move_to: without a current point cairo_line_to acts as one. That holds for
    // the next stroke too, since cairo_stroke clears the path; with a path left over, the strokes
    // would be joined by a line.
    for (const PdfPunkt p : s) cairo_line_to(c, p.x * breite, p.y * hoehe);
    // A lone point has no length and would leave no mark. Closed, it becomes a degenerate
    // sub-path, which cairo paints as a round dot thanks to the round line cap.
    if (s.size() == 1) cairo_close_path(c);  // a dot
    cairo_stroke(c);
  }
}

void blattMalen(cairo_t* c, double b, double h) {
  // The half unit puts the middle of the border, one wide, at 0.5, so that it covers one row of
  // pixels fully instead of two by half.
  abgerundet(c, 0.5, 0.5, b - 1, h - 1, 6);
  nehmen(c, 0xFFFFFFFF);
  // The path is preserved because the border below strokes the same outline.
  cairo_fill_preserve(c);
  nehmen(c, 0xFFD0D0D0);
  cairo_set_line_width(c, 1);
  cairo_stroke(c);
}

// ---------------------------------------------------------------- drawing one

using Gezeichnet = std::variant<Unterschrift, AusBild>;
struct ZeichnenEingaben {
  Ausgang<Gezeichnet> aus;
};
class UnterschriftZeichnen : public ZustandMit<ZeichnenEingaben> {
  static constexpr int BREITE = 520, HOEHE = 220;
  std::vector<Linienzug> _striche;

  void fertig() {
    // Strokes that yield no signature end the dialog as if it had been cancelled.
    if (auto u = Unterschrift::ausStrichen(_striche)) return ein().aus(std::move(*u));
    ein().aus.abbrechen();
  }

  Knoten feld() {
    const auto punkt = [](const Zeiger& z) { return PdfPunkt{z.ort.x, z.ort.y}; };
    // The painter reads _striche through this when it runs, so a rebuild is enough to show new
    // points.
    const auto malen = [this](cairo_t* c, double b, double h) {
      blattMalen(c, b, h);
      // The line to sign on takes over the grey and the width that blattMalen set last;
      // stricheMalen then sets its own.
      cairo_move_to(c, 24, h - 48);
      cairo_line_to(c, b - 24, h - 48);
      cairo_stroke(c);
      stricheMalen(c, _striche, 1, 1, 3);
    };
    return Zeigerflaeche(
               Malen(malen).groesse(BREITE, HOEHE),
               {.auf =
                    [=, this](const Zeiger& z) {
                      // Pressing begins a stroke with one point, and moves append to the last
                      // stroke. A press without a move therefore stays a single point, which is
                      // painted as a dot.
                      neuBauen([&] { _striche.push_back({punkt(z)}); });
                      return true;
                    },
                .bewegt = [=, this](const Zeiger& z) { neuBauen([&] { _striche.back().push_back(punkt(z)); }); }})
        .zeigerform(Zeigerform::kreuz)
        .als("unterschrift_feld")
        .mitte();
  }

  Knoten bauen() override {
    const bool da = !_striche.empty();
    return DialogRahmen(
        {.titel = tr("Unterschrift zeichnen"),
         .inhalt = feld(),
         .knoepfe = {Knopf({.text = tr("Leeren"), .bei = [this] { neuBauen([&] { _striche.clear(); }); }})
                         .aktiv(da)
                         .als("unterschrift_leeren"),
                     Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Speichern"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt})
                         .aktiv(da)
                         .als("unterschrift_uebernehmen")},
         .breite = BREITE + 56,
         .rollen = false,
         .knoepfeLinks = {Knopf({.text = tr("Aus Bild …"), .symbol = "bild", .bei = [this] { ein().aus(AusBild()); }})
                              .als("unterschrift_bild_laden")}});
  }
};

// ---------------------------------------------------------------- choosing one

struct Neu {};
using Quelle = std::variant<Unterschrift, Neu, AusBild>;

struct ListenEingaben {
  std::vector<Unterschrift> liste;
  Ausgang<Quelle> aus;
};
// On white, in its own proportions.
Knoten UnterschriftVorschau(const Unterschrift& u, int hoehe) {
  constexpr double BREITESTE = 320, RAND = 4;
  // The lower bound keeps the divisions by v below away from zero. The sheet is as wide as the
  // height asks for, up to 320: at height 56, v 3 gives 168, while v 10 would give 560 and gets
  // 320.
  const double v = std::max(u.verhaeltnis, 0.01), breite = std::min(BREITESTE, v * hoehe);
  // The signature must fit both ways inside the margin. At height 56, v 3 gives min(160, 144) =
  // 144 by 48; v 10 gives min(312, 480) = 312 by 31.2.
  const double innen = std::min(breite - 2 * RAND, v * (hoehe - 2 * RAND));  // the signature's width
  // The strokes are copied into the painter, which may run after the reference u has ended.
  const auto malen = [=, striche = u.striche](cairo_t* c, double b, double h) {
    blattMalen(c, b, h);
    // Centres the box on the sheet: 144 by 48 on 168 by 56 starts at 12, 4.
    cairo_translate(c, (b - innen) / 2, (h - innen / v) / 2);
    stricheMalen(c, striche, innen, innen / v, 1.5);
  };
  Kinder k{Malen(malen).groesse(int(breite), hoehe)};
  // A png is laid over the sheet in the same rectangle that the strokes would fill, cut to whole
  // units.
  if (u.png)
    k.dazu(Bild({.daten = *u.png, .breite = int(innen), .hoehe = int(innen / v)})
               .platz({.links = (breite - innen) / 2, .oben = (hoehe - innen / v) / 2})
               .durchlaessig());
  return Schichten(std::move(k));
}

// Works on its own copy of the list, so that deleting and undoing can change what is shown while
// the inputs stay as they were handed in.
class UnterschriftenListe : public ZustandMit<ListenEingaben> {
  std::vector<Unterschrift> _liste;

  void start() override { _liste = ein().liste; }

  // Nobody can sign as before without it: it can come back.
  Aufgabe<> loeschen(Unterschrift u) {
    // Undo puts this copy back instead of appending the signature, so it returns to its old place
    // in the list.
    const auto vorher = _liste;
    neuBauen([&] { std::erase(_liste, u); });
    try {
      co_await UnterschriftenSpeicher::entfernen(u);
      meldungZeigen(tr("Unterschrift gelöscht"), {.aktion = tr("Rückgängig"),
                                                  .bei = [=, ich = weak_from_this(), this]() -> Aufgabe<> {
                                                    co_await UnterschriftenSpeicher::hinzufuegen(u);
                                                    // The message stays for up to 8000 ms and can
                                                    // outlast the sheet. The weak pointer must be locked
                                                    // before anything is asked of this; the signature is
                                                    // stored again either way.
                                                    if (ich.lock() && gezeigt()) neuBauen([&] { _liste = vorher; });
                                                  },
                                                  .ms = 8000,
                                                  .schliessbar = true});
    } catch (...) {
      meldungZeigen(tr("Fehler: {0}", {fehlerText()}), {.fehler = true});
    }
  }

  Knoten bauen() override {
    // The handlers hold their own copy of u, since the reference points into _liste, which changes
    // when an entry is deleted.
    Kinder k = jedes(_liste, [this](const Unterschrift& u, int i) {
      return Druck({.inhalt = Zeile({UnterschriftVorschau(u, 56), Fueller(),
                                     SymbolKnopf({.symbol = "loeschen",
                                                  .hinweis = tr("Löschen"),
                                                  .bei = [this, u] { return loeschen(u); }})
                                         .als("loeschen")},
                                    12)
                                  .rand(12, 6),
                    .bei = [this, u] { ein().aus(u); },
                    .text = tr("Unterschrift")})
          .klasse("menuezeile")
          .als("unterschrift_" + std::to_string(i));
    });
    return Spalte({Text(tr("Unterschrift einfügen")).klasse("titel").rand(12, 0),
                   Text(tr("Wählen, dann auf die Stelle im PDF tippen")).klasse("blass").rand(12, 0),
                   Rollen(Spalte(std::move(k)), {.maxHoehe = 340}),
                   Kachel({.titel = tr("Neue Unterschrift zeichnen"),
                           .symbol = "freihand",
                           .bei = [this] { ein().aus(Neu()); }})
                       .als("unterschrift_neu"),
                   Kachel({.titel = tr("Unterschrift aus Bild laden"),
                           .unter = tr("Foto oder Scan, weißer Hintergrund wird durchsichtig"),
                           .symbol = "bild",
                           .bei = [this] { ein().aus(AusBild()); }})
                       .als("unterschrift_aus_bild")},
                  6)
        .rand(8, 14);
  }
};

// One that cannot be kept can still be used.
Aufgabe<Unterschrift> behalten(Unterschrift u) {
  std::string fehler;
  try {
    co_await UnterschriftenSpeicher::hinzufuegen(u);
  } catch (...) {
    fehler = fehlerText();
  }
  if (!fehler.empty()) meldungZeigen(tr("Die Unterschrift ließ sich nicht speichern: {0}", {fehler}), {.fehler = true});
  co_return u;
}

// Three ways lead to no signature: the choice of a file failed, it was cancelled, or nothing was
// found on the picture. The first and last show a message, cancelling does not.
Aufgabe<std::optional<Unterschrift>> neuAusBild() {
  std::optional<Bytes> datei;
  std::string fehler;
  try {
    datei = co_await bildDateiWaehlen();
  } catch (...) {
    fehler = fehlerText();
  }
  if (!fehler.empty()) meldungZeigen(tr("Bildauswahl nicht möglich: {0}", {fehler}), {.fehler = true});
  // Also reached after an error, as datei is then still empty.
  if (!datei) co_return std::nullopt;
  const auto u = co_await unterschriftAusBild(*datei);
  if (u) co_return co_await behalten(*u);
  meldungZeigen(tr("Auf dem Bild wurde keine Unterschrift gefunden"));
  co_return std::nullopt;
}

Aufgabe<std::optional<Unterschrift>> neuGezeichnet() {
  const auto antwort =
      co_await dialogZeigen<Gezeichnet>([](Ausgang<Gezeichnet> aus) { return teil<UnterschriftZeichnen>({aus}); },
                                        {.wegklickbar = false, .escape = true});
  if (!antwort) co_return std::nullopt;
  // The other alternative is AusBild, so what is not a signature goes on to the picture without a
  // further test.
  if (const auto* u = std::get_if<Unterschrift>(&*antwort)) co_return co_await behalten(*u);
  co_return co_await neuAusBild();
}

}  // namespace

Aufgabe<std::optional<Unterschrift>> unterschriftWaehlen() {
  std::vector<Unterschrift> liste;
  std::string fehler;
  try {
    // If loading fails, liste stays empty: the user sees the error and can still draw a new
    // signature.
    liste = co_await UnterschriftenSpeicher::laden();
  } catch (...) {
    fehler = fehlerText();
  }
  if (!fehler.empty()) meldungZeigen(tr("Fehler: {0}", {fehler}), {.fehler = true});
  if (liste.empty()) co_return co_await neuGezeichnet();
  const auto wahl = co_await blattZeigen<Quelle>([=](Ausgang<Quelle> aus) {
    return teil<UnterschriftenListe>({liste, aus});
  });
  if (!wahl) co_return std::nullopt;
  // A signature from the list is already kept, so it is returned without passing through behalten.
  if (const auto* u = std::get_if<Unterschrift>(&*wahl)) co_return *u;
  if (std::holds_alternative<Neu>(*wahl)) co_return co_await neuGezeichnet();
  // Of the three alternatives of Quelle, AusBild is the one left here.
  co_return co_await neuAusBild();
}

}  // namespace ostrel
