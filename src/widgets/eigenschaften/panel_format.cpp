/*
 * Builds the format section of the properties panel from rows that depend on the annotation's
 * kind. format() decides which rows a kind gets and joins the lists from the smaller builders,
 * which read their values from the annotation passed in. Their callbacks write through setzen or
 * aendern, often with a test on the kind beside the value. textvorgaben() takes another path: it
 * shows and changes the text defaults of a tool, held in st(). Both paths share textformat(),
 * which knows its target only as a callback that takes a change to a TextFormat.
 */
#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_aussehen.h"
#include "grund/zahl.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/thema.h"
#include "widgets/eigenschaften/bild_auswahl.h"
#include "widgets/eigenschaften/panel.h"

namespace ostrel {
namespace {

using Art = AnmerkungsArt;

// ARGB with full alpha. palette() compares without the alpha byte, so a translucent annotation
// colour still finds its dot here.
constexpr Farbe FARBEN[] = {0xFFD32F2F, 0xFFAB47BC, 0xFF5C6BC0, 0xFF1E88E5, 0xFF43A047,
                            0xFFFDD835, 0xFFFB8C00, 0xFF757575, 0xFF000000};
// The alpha byte as a mask: "| DECKEND" makes a swatch opaque whatever alpha the colour carries,
// "& ~DECKEND" leaves only red, green and blue.
constexpr Farbe DECKEND = 0xFF000000;
// 0 stands for a size chosen automatically and is shown as "Auto", not as a factor. A value
// outside this list gets an entry of its own in skalen().
constexpr double SKALEN[] = {0, 0.5, 0.75, 1, 1.5, 2, 3, 4, 5};
constexpr double ZEILENABSTAENDE[] = {1, 1.15, 1.5, 2};
// Lower bound, step and clamp of the opacity slider in one, so the stops fall on 0.05, 0.10 and so
// on up to 1 and the slider cannot make an annotation invisible.
constexpr double DECKKRAFT_MIN = 0.05;

// Makes a plain function out of a list of kinds, so that eine<Art::hervorheben> can be handed to
// setzen as a test just like fuellbar or istMessung.
template <Art... arten>
bool eine(Art a) {
  return ((a == arten) || ...);
}
// Used twice on purpose: format() asks it whether to show the text colour rows, and textfarbe()
// passes it along with the new colour. Both must agree on the kinds.
bool textfarbig(Art a) { return a == Art::textkasten || a == Art::legende || istMessung(a); }

// Needs an enum with at least two values, as the first two are swapped by index.
std::vector<Mischmodus> alleMischmodi() {
  std::vector<Mischmodus> aus = alle<Mischmodus>();
  std::swap(aus[0], aus[1]);  // the plain one first
  return aus;
}

Knoten farbschild(Farbe farbe, const char* schluessel) {
  return Zeile({Farbklecks(farbe | DECKEND, 18, false).als(schluessel)});
}

// The picker works with strings, so each line end travels as its enum name and is turned back on a
// choice; a name that fits no line end is dropped without calling bei. The row builder comes in as
// a function pointer because this helper is not a member of the panel.
Knoten endzeile(const std::string& schluessel, std::string titel, Linienende ende,
                const std::function<void(Linienende)>& bei,
                Knoten (*zeile)(std::string schluessel, std::string titel, Knoten inhalt)) {
  std::vector<BildWahl> werte;
  for (const Linienende l : alle<Linienende>())
    werte.push_back({std::string(nameVon(l)), tr(bezeichnungVon(l)), LinienendeVorschau(l)});
  return zeile(schluessel, std::move(titel),
               BildAuswahl({.werte = std::move(werte),
                            .wert = std::string(nameVon(ende)),
                            .bei =
                                [bei](const std::string& name) {
                                  if (const auto l = ausName<Linienende>(name)) bei(*l);
                                }})
                   .als(schluessel));
}

// Offers the fixed scales plus the current one if it is not among them, so that the row has an
// entry to mark as chosen. With 1.25 the list ends in 4, 5, 1.25: the extra value is appended, not
// sorted in.
std::vector<Wahl> skalen(double jetzt) {
  std::vector<double> werte(std::begin(SKALEN), std::end(SKALEN));
  // Exact comparison is enough here, since 0.5, 0.75, 1.5 and the whole numbers have exact binary
  // forms. A value off by rounding would simply become an entry of its own.
  if (std::find(werte.begin(), werte.end(), jetzt) == werte.end()) werte.push_back(jetzt);
  std::vector<Wahl> aus;
  for (const double w : werte)
    aus.push_back({.wert = zahlText(w), .text = w == 0 ? tr("Auto") : kurzeZahl(w, 2) + " ×"});
  return aus;
}

}  // namespace

// ---------------------------------------------------------------- colours

Knoten EigenschaftenPanel::palette(const std::string& vorsatz, std::optional<Farbe> farbe,
                                   const std::function<void(Farbe)>& bei, Knoten extra) {
  // The XOR leaves only differing bits and the mask drops the alpha: 0x80D32F2F against 0xFFD32F2F
  // gives 0x7F000000, masked 0, so that dot is selected. Without a colour no dot is. Each dot
  // keeps its own copy of bei, because the taps come long after this call has returned.
  Kinder k = jedes(FARBEN, [&](Farbe f) {
    return FarbPunkt({.farbe = f,
                      .ausgewaehlt = farbe && ((*farbe ^ f) & ~DECKEND) == 0,
                      .beiTippen = [bei, f] { bei(f); },
                      .groesse = 20})
        .als(vorsatz + hexVon(f));
  });
  k.dazu(std::move(extra));
  return Umbruch(std::move(k), 5, 5).als(vorsatz + "palette");
}

// One small picture per entry of formStile; a tap gives aendern a function that turns an
// annotation into one with that style. Filled styles are built for kinds without a fill too, but
// hidden.
Knoten EigenschaftenPanel::galerie(const Anmerkung& a) {
  Kinder k;
  for (const FormStil& s : formStile) {
    // Takes s by value, since the drawing runs later than this loop.
    const auto malen = [s](cairo_t* c, double b, double h) {
      // Inset by 1, half the line width set below, so the stroke stays inside the picture: at 26
      // wide the path runs from 1 to 25 and the stroke covers 0 to 26.
      abgerundet(c, 1, 1, b - 2, h - 2, 4);
      // Shifts bind tighter than &, so f >> 16 & 255 is the red byte: 0xFFD32F2F gives 211, or
      // about 0.83. The alpha byte of f is ignored; opacity comes from deckung alone.
      const auto nehmen = [c](Farbe f, double deckung) {
        cairo_set_source_rgba(c, (f >> 16 & 255) / 255.0, (f >> 8 & 255) / 255.0, (f & 255) / 255.0, deckung);
      };
      if (s.gefuellt) {
        nehmen(s.fuellfarbe, 0.55);
        // Keeps the path for the stroke below; a plain cairo_fill would clear it and the outline
        // would be missing.
        cairo_fill_preserve(c);
      }
      nehmen(s.farbe, 1);
      cairo_set_line_width(c, 2);
      cairo_stroke(c);
    };
    // The number tells pairs of line colour and fill flag apart: 0xFF43A047 gives 0x1FE87408E
    // unfilled and one more when filled. The cast comes before the doubling so that, with a 64-bit
    // size_t, the top bit is not lost.
    k.dazu(Druck({.inhalt = Malen(malen, size_t(s.farbe) * 2 + s.gefuellt).groesse(26, 20),
                  .bei = [this, s] { aendern([s](const Anmerkung& x) { return mitFormStil(x, s); }); }})
               .hinweis(tr(s.name))
               .vorlesen(tr(s.name))
               .als("eig_stil_" + std::string(s.schluessel))
               .sichtbar(!s.gefuellt || fuellbar(a.art)));
  }
  return Umbruch(std::move(k), 5, 5);
}

// Serves two cases: the area of a fillable shape, called from format(), and the closed ends of a
// line, called from linienenden(). The colour shown comes from flaechenFarbe(), whether or not the
// annotation has a fill colour of its own.
Kinder EigenschaftenPanel::fuellfarbe(const Anmerkung& a) {
  const bool flaeche = fuellbar(a.art);
  // Going back to the line's colour means clearing the optional, so the button appears only on a
  // shape that has a fill colour set.
  Knoten wieLinie =
      flaeche && a.fuellfarbe
          ? Knopf({.text = tr("Wie Linie"), .bei = [this] { setzen(&AnmerkungsDaten::fuellfarbe, std::nullopt); }})
                .klasse("klein")
                .als("eig_fuell_wie_linie")
          : Knoten();
  return {
      zeile("fuellfarbe", tr("Füllfarbe"),
            Zeile({Farbklecks(a.flaechenFarbe() | DECKEND, 18, false), feld("fuellfarbe", {}, {}, false).dehnen()}, 6)),
      palette(
          "eig_fuell_", a.flaechenFarbe(),
          [this, flaeche](Farbe f) { setzen(&AnmerkungsDaten::fuellfarbe, f, flaeche ? fuellbar : nullptr); },
          std::move(wieLinie))};
}

Kinder EigenschaftenPanel::textfarbe(const Anmerkung& a) {
  // Measurements have their own getter for the text colour; the other kinds with coloured text use
  // schriftFarbe(). The swatch and the palette must show the same one.
  const Farbe farbe = istMessung(a.art) ? a.messTextFarbe() : a.schriftFarbe();
  return {zeile("textfarbe", tr("Textfarbe"), farbschild(farbe, "eig_textfarbe")),
          palette("eig_textfarbe_", farbe, [this](Farbe f) { setzen(&AnmerkungsDaten::textfarbe, f, textfarbig); })};
}

// ---------------------------------------------------------------- choices

Knoten EigenschaftenPanel::mischmodus(const std::string& schluessel, const std::vector<Mischmodus>& werte,
                                      Mischmodus wert, std::function<void(Mischmodus)> bei) {
  // A mode missing from werte is shown as the first entry, which needs a list that is not empty.
  // This affects the display only: with {multiplizieren, normal} another mode reads as
  // multiplizieren, and the annotation keeps its own until something is chosen.
  const bool dabei = std::find(werte.begin(), werte.end(), wert) != werte.end();
  return mitgliedzeile<Mischmodus>(schluessel, tr("Mischmodus"), werte, dabei ? wert : werte[0], std::move(bei));
}

// Like mischmodus(), this takes the bare value and a callback, not an annotation, so it does not
// depend on where the flag is stored. The flag becomes one of two keys and is read back by
// comparing with "gewellt".
Knoten EigenschaftenPanel::unterstreichstil(const std::string& schluessel, bool gewellt,
                                            std::function<void(bool)> bei) {
  return wahlzeile(schluessel, tr("Stil"),
                   {{.wert = "gerade", .text = tr("Unterstrichen")}, {.wert = "gewellt", .text = tr("Gewellt")}},
                   gewellt ? "gewellt" : "gerade",
                   [bei = std::move(bei)](const std::string& w) { bei(w == "gewellt"); });
}

// Three outcomes: rows for both ends, rows for the far end alone on a legende, or an empty list.
// Because of the last, format() can call this for any kind.
Kinder EigenschaftenPanel::linienenden(const Anmerkung& a) {
  // One builder for both scales; the member pointer says which field is read and written. The
  // chosen key must be made with zahlText, as in skalen(), or it would match no entry. Text that
  // cannot be read as a number falls back to 0, which is "Auto".
  const auto skala = [&](const char* schluessel, std::string titel, double AnmerkungsDaten::*wert, bool (*fuer)(Art)) {
    return wahlzeile(schluessel, std::move(titel), skalen(a.*wert), zahlText(a.*wert),
                     [this, wert, fuer](const std::string& w) { setzen(wert, zahlLesen(w).value_or(0), fuer); });
  };
  Kinder k;
  if (a.endenWaehlbar()) {
    k.dazu(endzeile(
        "eig_anfang", tr("Anfang"), a.linienAnfang(),
        [this](Linienende l) { setzen(&AnmerkungsDaten::anfang, l, endenWaehlbar); }, zeile));
    k.dazu(endzeile(
        "eig_ende", tr("Ende"), a.linienEnde(),
        [this](Linienende l) { setzen(&AnmerkungsDaten::ende, l, endenWaehlbar); }, zeile));
    k.dazu(skala("eig_skala_anfang", tr("Anfang skalieren"), &AnmerkungsDaten::anfangSkala, endenWaehlbar));
    k.dazu(skala("eig_skala_ende", tr("Ende skalieren"), &AnmerkungsDaten::endeSkala, endenWaehlbar));
    // Only closed shapes such as a filled tip have an area to colour, so one closed end is enough
    // to bring the fill rows in.
    if (geschlossen(a.linienAnfang()) || geschlossen(a.linienEnde())) k.dazu(fuellfarbe(a));
  } else if (a.art == Art::legende) {
    // A legende has one end to choose, so the test passed on is endeWaehlbar, not endenWaehlbar as
    // in the branch above.
    k.dazu(endzeile(
        "eig_ende", tr("Ende"), a.linienEnde(),
        [this](Linienende l) { setzen(&AnmerkungsDaten::ende, l, endeWaehlbar); }, zeile));
    k.dazu(skala("eig_skala_ende", tr("Ende skalieren"), &AnmerkungsDaten::endeSkala, endeWaehlbar));
  }
  return k;
}

// The border of an area highlight. The colour doubles as the switch: no randfarbe means no border,
// picking a colour in the palette creates one, and the button clears it again.
Kinder EigenschaftenPanel::bereichsrand(const Anmerkung& a) {
  if (a.art != Art::hervorheben || !a.bereich) return {};
  std::vector<Wahl> rahmen;
  for (const RahmenWahl& r : rahmenAuswahl(a)) rahmen.push_back({.wert = r.schluessel, .text = r.text});
  Knoten kein =
      a.randfarbe
          ? Knopf({.text = tr("Kein Rand"), .bei = [this] { setzen(&AnmerkungsDaten::randfarbe, std::nullopt); }})
                .klasse("klein")
                .als("eig_kein_rand")
          : Knoten();
  Kinder k{zeile("rand", tr("Rand"), Text(a.randfarbe ? hexVon(*a.randfarbe) : tr("Kein Rand")).als("eig_rand")),
           palette(
               "eig_rand_", a.randfarbe,
               [this](Farbe f) { setzen(&AnmerkungsDaten::randfarbe, f, eine<Art::hervorheben>); }, std::move(kein))};
  // Pattern and width mean nothing without a border, so they wait for a colour. The corner radius
  // below is offered either way, as it also shapes an area with no border.
  if (a.randfarbe) {
    // Writes just the stroke pattern taken from the key, whereas the frame row in format() lets
    // mitRahmen work on the whole annotation.
    k.dazu(wahlzeile("eig_bereich_rahmen", tr("Rahmen"), std::move(rahmen), rahmenWert(a),
                     [this](const std::string& w) { setzen(&AnmerkungsDaten::strichmuster, musterAus(w)); }));
    k.dazu(feldzeile("breite", tr("Randbreite"), "pt"));
  }
  k.dazu(feldzeile("eckenradius", tr("Eckenradius"), "mm"));
  return k;
}

Kinder EigenschaftenPanel::messrahmen(const Anmerkung& a) {
  Kinder k{feldzeile("massstab", tr("Maßstab 1 :"))};
  // A count is a whole number without decimals, label or unit rows; the scale is the only row it
  // gets.
  if (a.art == Art::zaehlen) return k;
  // To name the default in the list, a copy is set to -1 and asked what it would use. Asking the
  // annotation itself would give its own setting once it has one.
  const AnmerkungPtr vorgabe = a.kopie([](AnmerkungsDaten& d) { d.messStellen = -1; });
  std::vector<Wahl> stellen{
      {.wert = "-1", .text = tr("Vorgabe ({0})", {std::to_string(vorgabe->messStellenWirksam())})}};
  // With -1 above, the keys run from -1 to 4 without a gap. The clamp below therefore lands on an
  // entry, 7 being shown as 4, and std::stoi gets nothing but these numbers.
  for (int i = 0; i <= 4; ++i) stellen.push_back({.wert = std::to_string(i), .text = std::to_string(i)});
  const std::string laenge = a.art == Art::umfang ? "U" : a.art == Art::polylinie ? "L" : "";
  const std::string einheit = a.art == Art::flaeche ? "m²" : a.art == Art::winkel ? "°" : "m";
  k.dazu(wahlzeile("eig_stellen", tr("Nachkommastellen"), std::move(stellen),
                   std::to_string(std::clamp(a.messStellen, -1, 4)),
                   [this](const std::string& w) { setzen(&AnmerkungsDaten::messStellen, std::stoi(w), istMessung); }));
  k.dazu(feldzeile("bezeichnung", tr("Bezeichnung"), {}, laenge, false));
  k.dazu(feldzeile("einheit", tr("Einheit"), {}, einheit, false));
  return k;
}

// ---------------------------------------------------------------- text

Kinder EigenschaftenPanel::textformat(const TextFormat& f, const FormatSetzer& setzen, bool entfernen) {
  // These rows read f and write only by handing setzen a function that edits a TextFormat. That is
  // how the same code serves annotations in schrift() and tool defaults in textvorgaben().
  const auto knopf = [](const std::string& name, const char* symbol, std::string hinweis, bool an, Rueckruf<> bei) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei), .gewaehlt = an})
        .als("eig_" + name);
  };
  // The new state is fixed when the button is built, as the opposite of what it shows. The change
  // sets that value and does not flip what it finds, so applying it to several formats leaves them
  // all alike.
  const auto zeichen = [&](const char* name, const char* symbol, std::string hinweis, bool TextFormat::*wert) {
    return knopf(name, symbol, std::move(hinweis), f.*wert,
                 [setzen, wert, neu = !(f.*wert)] { setzen([=](TextFormat& t) { t.*wert = neu; }); });
  };
  const auto ausrichtung = [&](AbsatzAusrichtung a, const char* symbol, std::string hinweis) {
    return knopf("ausrichtung_" + std::string(nameVon(a)), symbol, std::move(hinweis), f.ausrichtung == a,
                 [setzen, a] { setzen([=](TextFormat& t) { t.ausrichtung = a; }); });
  };
  // Indexed by the number of the TextSchrift value, so order and length must follow that enum: a
  // new font needs its line here, or the lookup below reads past the end.
  constexpr const char* familien[] = {"Helvetica, Arial, Roboto, sans-serif",
                                      "Times New Roman, Times, Liberation Serif, serif",
                                      "Courier New, Courier, Liberation Mono, monospace"};
  std::vector<BildWahl> schriften;
  for (const TextSchrift s : alle<TextSchrift>())
    schriften.push_back(
        {.wert = std::string(nameVon(s)), .text = std::string(familie(s)), .schrift = familien[size_t(s)]});
  // One decimal if that is exact, otherwise two: 1.5 times 10 is 15, a whole number, so one; 1.15
  // times 10 is 11.5, half away from the nearest whole number, so two. The tolerance absorbs
  // floating-point error.
  const auto abstandText = [](double a) { return zahlText(std::fabs(a * 10 - std::round(a * 10)) < 1e-9 ? 1 : 2, a); };
  std::vector<Wahl> abstaende;
  for (const double a : ZEILENABSTAENDE) abstaende.push_back({.wert = abstandText(a), .text = abstandText(a)});
  Kinder k{
      zeile("schriftart", tr("Schriftart"),
            BildAuswahl({.werte = std::move(schriften),
                         .wert = std::string(nameVon(f.schrift)),
                         .bei =
                             [setzen](const std::string& name) {
                               // Dereferenced without a check, which holds as long as the picker
                               // returns one of the names put into schriften above.
                               setzen([s = ausName<TextSchrift>(name)](TextFormat& t) { t.schrift = *s; });
                             }})
                .als("eig_schriftart")),
      zeile("zeichen", tr("Zeichen"),
            Umbruch({zeichen("fett", "fett", tr("Fett"), &TextFormat::fett),
                     zeichen("kursiv", "kursiv", tr("Kursiv"), &TextFormat::kursiv),
                     zeichen("unterstrichen", "unterstrichen", tr("Unterstrichen"), &TextFormat::unterstrichen),
                     zeichen("durchgestrichen", "durchstreichen", tr("Durchgestrichen"), &TextFormat::durchgestrichen)},
                    2, 2)),
      zeile("ausrichtung", tr("Ausrichtung##Text"),
            Umbruch({ausrichtung(AbsatzAusrichtung::links, "linksbuendig", tr("Linksbündig")),
                     ausrichtung(AbsatzAusrichtung::mitte, "zentriert", tr("Zentriert")),
                     ausrichtung(AbsatzAusrichtung::rechts, "rechtsbuendig", tr("Rechtsbündig"))},
                    2, 2)),
      wahlzeile(
          "eig_zeilenabstand", tr("Zeilenabstand"), std::move(abstaende), abstandText(f.zeilenabstand),
          [setzen, abstandText](const std::string& w) {
            // Finds the spacing by comparing texts made by the same function, so nothing has to be
            // parsed back from a displayed number. The four texts differ, so at most one entry
            // matches, and an unknown text changes nothing.
            for (const double a : ZEILENABSTAENDE)
              if (abstandText(a) == w) setzen([a](TextFormat& t) { t.zeilenabstand = a; });
          },
          abstandText(f.zeilenabstand))};
  // Offered only if there is something to remove. The reset replaces the whole TextFormat, so
  // font, alignment and line spacing go back along with bold and italic; the font size is kept
  // apart from it and stays.
  if (entfernen && !f.istStandard())
    k.dazu(Knopf({.text = tr("Formatierung entfernen"),
                  .symbol = "formatierung_entfernen",
                  .bei = [setzen] { setzen([](TextFormat& t) { t = {}; }); }})
               .als("eig_format_entfernen"));
  return k;
}

// Text rows for an annotation: the size as a plain field, then the shared rows of textformat().
Kinder EigenschaftenPanel::schrift(const Anmerkung& a) {
  Kinder k{feldzeile("schrift", tr("Schriftgröße"), "pt")};
  k.dazu(textformat(
      a.format,
      [this](std::function<void(TextFormat&)> neu) {
        // Wraps a change to a TextFormat into one to an annotation. The kind is tested again on x,
        // since the rows were built for a and x need not be of the same kind; without a text
        // format, the copy keeps what it had.
        aendern([neu = std::move(neu)](const Anmerkung& x) {
          return x.kopie([&](AnmerkungsDaten& d) {
            if (hatTextformat(x.art)) neu(d.format);
          });
        });
      },
      true));
  return k;
}

// The text rows for a tool of the given kind: what is set here goes into the defaults in st(), and
// no annotation is touched.
Kinder EigenschaftenPanel::textvorgaben(Art art) {
  const Farbe farbe = st().textFarbeFuer(art);
  // textVorgabeSetzen takes format and size together, so the part that is not changing has to be
  // passed along. Both are read at the moment of the click, not when the rows are built, so an
  // earlier change is not overwritten with old values.
  const auto setzen = [this, art](const std::function<void(TextFormat&)>& aendern) {
    TextFormat f = st().format;
    aendern(f);
    st().textVorgabeSetzen(art, f, st().groesse);
  };
  Kinder k{abschnitt(tr("Text")), zeile("werkzeug_textfarbe", tr("Textfarbe"), farbschild(farbe, "werkzeug_textfarbe")),
           palette("werkzeug_textfarbe_", farbe,
                   [this, art](Farbe f) { st().textVorgabeSetzen(art, st().format, st().groesse, f); }),
           zeile("werkzeug_schriftgroesse", tr("Schriftgröße"),
                 Eingabe({.steuerung = _vorgabeGroesse,
                          .fokus = _vorgabeFokus,
                          .dahinter = {Text("pt").klasse("blass klein")},
                          .beiEnter = [this](std::string) { vorgabeUebernehmen(); },
                          .beiFokus =
                              [this](bool da) {
                                // Leaving the field counts as confirming, so a typed size is not
                                // lost by clicking elsewhere. After Enter this runs a second time,
                                // so vorgabeUebernehmen has to cope with an unchanged value.
                                if (!da) vorgabeUebernehmen();
                              },
                          .klein = true})
                     .als("eig_werkzeug_schriftgroesse"))};
  // No button to remove the formatting here, even if the defaults differ from the standard.
  k.dazu(textformat(st().format, setzen, false));
  return k;
}

// ---------------------------------------------------------------- the section

Kinder EigenschaftenPanel::format(const Anmerkung& a) {
  using enum AnmerkungsArt;
  // The order of the calls is the order of the rows. Most rows are guarded here by a test on the
  // kind; linienenden() and bereichsrand() do their own and return nothing when they do not apply.
  Kinder k;
  if (a.art == notiz) {
    std::vector<BildWahl> symbole;
    for (const NotizSymbol s : alle<NotizSymbol>())
      symbole.push_back({std::string(nameVon(s)), tr(bezeichnungVon(s)), SymbolVorschau(s, a.farbe)});
    k.dazu(zeile("symbol", tr("Symbol"),
                 BildAuswahl({.werte = std::move(symbole),
                              .wert = std::string(nameVon(a.symbol)),
                              .bei =
                                  [this](const std::string& name) {
                                    if (const auto s = ausName<NotizSymbol>(name))
                                      setzen(&AnmerkungsDaten::symbol, *s, eine<notiz>);
                                  }})
                     .als("eig_symbol")));
  }
  if (a.art == anhang)
    k.dazu(mitgliedzeile<AnhangSymbol>(
        "eig_anhang_symbol", tr("Symbol"), alle<AnhangSymbol>(), a.anhangSymbol,
        [this](AnhangSymbol s) { setzen(&AnmerkungsDaten::anhangSymbol, s, eine<anhang>); }));
  if (a.musterfaehig()) k.dazu(zeile("stil", tr("Stil"), galerie(a)));

  k.dazu(zeile("farbe", fuellbar(a.art) ? tr("Linienfarbe") : tr("Farbe"),
               Zeile({Farbklecks(a.farbe | DECKEND, 18, false), feld("farbe", {}, {}, false).dehnen()}, 6)));
  // Goes through aendern with a ready-made change, not through setzen on a single field like the
  // other palettes of an annotation.
  k.dazu(palette("eig_farbe_", a.farbe, [this](Farbe f) { aendern(mitLinienfarbe(f)); }));
  if (textfarbig(a.art)) k.dazu(textfarbe(a));
  if (fuellbar(a.art)) {
    k.dazu(hakenzeile("eig_gefuellt", tr("Füllung"), a.gefuellt,
                      [this](bool an) { setzen(&AnmerkungsDaten::gefuellt, an, fuellbar); }));
    // The fill colour follows the tick: it appears only while the shape is filled.
    if (a.gefuellt) k.dazu(fuellfarbe(a));
  }
  if (a.musterfaehig()) {
    std::vector<Wahl> rahmen;
    for (const RahmenWahl& r : rahmenAuswahl(a)) rahmen.push_back({.wert = r.schluessel, .text = r.text});
    k.dazu(wahlzeile("eig_rahmen", tr("Rahmen"), std::move(rahmen), rahmenWert(a),
                     [this](const std::string& w) { aendern([w](const Anmerkung& x) { return mitRahmen(x, w); }); }));
  }
  k.dazu(linienenden(a));
  if (!istMarkierung(a.art) && !perTipp(a.art)) k.dazu(feldzeile("breite", tr("Strichstärke"), "pt"));
  // Dragging writes nothing, as bei is empty; the value is stored once on release, so one drag is
  // one change. An opacity below 0.05 is shown as 0.05 but stays as it is until the slider is
  // used.
  if (hatDeckkraft(a.art))
    k.dazu(zeile("deckkraft", tr("Deckkraft"),
                 Schieber({.wert = std::clamp(a.deckkraft, DECKKRAFT_MIN, 1.0),
                           .min = DECKKRAFT_MIN,
                           .max = 1,
                           .schritt = DECKKRAFT_MIN,
                           .bei = [](double) {},
                           .beiEnde = [this](double d) { setzen(&AnmerkungsDaten::deckkraft, d, hatDeckkraft); },
                           .text = prozentText})
                     .als("eig_deckkraft")));
  // The order matters: multiplizieren comes first and is therefore what mischmodus() shows for a
  // mode outside these two.
  if (hatMischmodus(a.art))
    k.dazu(mischmodus("eig_mischmodus", {Mischmodus::multiplizieren, Mischmodus::normal}, a.mischmodus,
                      [this](Mischmodus m) { setzen(&AnmerkungsDaten::mischmodus, m, hatMischmodus); }));
  if (hatObjektMischmodus(a.art))
    k.dazu(mischmodus("eig_objekt_mischmodus", alleMischmodi(), a.objektMischmodus,
                      [this](Mischmodus m) { setzen(&AnmerkungsDaten::objektMischmodus, m, hatObjektMischmodus); }));
  if (a.art == unterstreichen)
    k.dazu(unterstreichstil("eig_unterstreichstil", a.gewellt,
                            [this](bool an) { setzen(&AnmerkungsDaten::gewellt, an, eine<unterstreichen>); }));
  if (hatLinienFaktor(a.art)) k.dazu(feldzeile("linienfaktor", tr("Linienbreite"), {}, "1"));
  k.dazu(bereichsrand(a));
  // bereichsrand() adds a row with the same key, but only for hervorheben, so the two never meet.
  // A rectangle with a cloudy edge gets no radius.
  if (a.art == rechteck && a.wolkig == 0) k.dazu(feldzeile("eckenradius", tr("Eckenradius"), "mm"));
  if (hatTextformat(a.art)) k.dazu(schrift(a));
  if (istMessung(a.art)) k.dazu(messrahmen(a));
  return k;
}

}  // namespace ostrel
