// Derives the colours and hands them to GTK's style sheets as named colours.
#include "oberflaeche/thema.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <string>
#include <vector>

#include "grund/schleife.h"
#include "grund/text.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/thema_stil.h"
#include "oberflaeche/zustand.h"

namespace ostrel {
namespace {

// In light mode this is used unchanged as the main colour; everywhere else only its hue counts,
// and lightness and colourfulness come from the table in `abgeleitet`.
constexpr uint32_t saat = 0xFF12304A;
// A change takes 200 ms in steps of 25, so eight sets of colours, the first of them at once.
constexpr int wechselMs = 200, schrittMs = 25;

// Counts on `arbeitsflaeche` being the last role. One added after it would lie outside `Farben`
// unless this line names it instead.
inline constexpr size_t farbrollen = size_t(Farbrolle::arbeitsflaeche) + 1;

using Farben = std::array<uint32_t, farbrollen>;

// From a stored sRGB channel, 0 to 1, to linear light, which the OKLab matrices need; `gekruemmt`
// is the way back.
double linear(double k) { return k <= 0.04045 ? k / 12.92 : std::pow((k + 0.055) / 1.055, 2.4); }
double gekruemmt(double k) { return k <= 0.0031308 ? k * 12.92 : 1.055 * std::pow(k, 1 / 2.4) - 0.055; }

// The hue of a colour in the OKLab space, in which equal steps look equal.
double farbton(uint32_t argb) {
  const double r = linear((argb >> 16 & 255) / 255.0), g = linear((argb >> 8 & 255) / 255.0),
               b = linear((argb & 255) / 255.0);
  const double l = std::cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const double m = std::cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const double s = std::cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  // The angle of OKLab's b over its a, in radians. Lightness and colourfulness drop out here, so
  // the seed may be made lighter or duller without moving the derived tones.
  return std::atan2(0.0259040371 * l + 0.7827717662 * m - 0.8086757660 * s,
                    1.9779984951 * l - 2.4285922050 * m + 0.4505937099 * s);
}

// The way back from OKLab: hue in radians, lightness from 0 to 1, and colourfulness as the
// distance from grey. Lightness 1 with no colourfulness gives l = m = s = 1, each row of the
// matrix then adds up to 1, and the result is 0xFFFFFFFF. The result is opaque.
uint32_t ton(double farbton, double helligkeit, double buntheit) {
  const double a = buntheit * std::cos(farbton), b = buntheit * std::sin(farbton);
  const double l = std::pow(helligkeit + 0.3963377774 * a + 0.2158037573 * b, 3);
  const double m = std::pow(helligkeit - 0.1055613458 * a - 0.0638541728 * b, 3);
  const double s = std::pow(helligkeit - 0.0894841775 * a - 1.2914855480 * b, 3);
  // Strong colours can leave what sRGB can show. Without the clamp a channel below 0 or above 1
  // would spill into its neighbours when shifted.
  const auto byte = [](double k) { return uint32_t(std::lround(255 * gekruemmt(std::clamp(k, 0.0, 1.0)))); };
  return 0xFF000000 | byte(4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s) << 16 |
         byte(-1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s) << 8 |
         byte(-0.0041960863 * l - 0.7034186147 * m + 1.7076147010 * s);
}

// Depends on nothing but its two flags, so the target of a fade can be worked out afresh at each
// step. The contrast part comes last because it overwrites roles that were set before it.
Farben abgeleitet(bool dunkel, bool kontrast) {
  const double blau = farbton(saat), rot = 27 * std::numbers::pi / 180;
  Farben f{};
  // The light value comes first, the dark one second; both are computed and one is kept.
  const auto setzen = [&](Farbrolle rolle, uint32_t hell, uint32_t nacht) { f[size_t(rolle)] = dunkel ? nacht : hell; };
  using enum Farbrolle;
  setzen(primaer, saat, 0xFFBFE6F6);
  setzen(aufPrimaer, 0xFFFFFFFF, ton(blau, 0.27, 0.05));
  setzen(primaerBehaelter, ton(blau, 0.912, 0.033), ton(blau, 0.40, 0.05));
  setzen(aufPrimaerBehaelter, ton(blau, 0.28, 0.06), ton(blau, 0.94, 0.025));
  setzen(sekundaer, 0xFF1AA3D6, 0xFF1AA3D6);
  setzen(aufSekundaer, ton(blau, 0.19, 0.04), ton(blau, 0.19, 0.04));
  setzen(sekundaerBehaelter, ton(blau, 0.935, 0.028), ton(blau, 0.35, 0.04));
  setzen(aufSekundaerBehaelter, ton(blau, 0.32, 0.06), ton(blau, 0.92, 0.025));
  setzen(flaeche, ton(blau, 0.988, 0.002), ton(blau, 0.262, 0.010));
  setzen(flaecheTief, ton(blau, 0.962, 0.005), ton(blau, 0.228, 0.010));
  setzen(flaecheErhoben, 0xFFFFFFFF, ton(blau, 0.305, 0.012));
  setzen(arbeitsflaeche, ton(blau, 0.905, 0.007), ton(blau, 0.190, 0.008));
  setzen(aufFlaeche, ton(blau, 0.25, 0.018), ton(blau, 0.935, 0.005));
  setzen(aufFlaecheBlass, ton(blau, 0.49, 0.020), ton(blau, 0.755, 0.012));
  setzen(umriss, ton(blau, 0.66, 0.016), ton(blau, 0.56, 0.015));
  setzen(umrissBlass, ton(blau, 0.885, 0.008), ton(blau, 0.37, 0.012));
  setzen(fehler, ton(rot, 0.52, 0.19), ton(rot, 0.78, 0.115));
  setzen(aufFehler, 0xFFFFFFFF, ton(rot, 0.28, 0.10));
  setzen(fehlerBehaelter, ton(rot, 0.935, 0.03), ton(rot, 0.38, 0.11));
  setzen(aufFehlerBehaelter, ton(rot, 0.38, 0.14), ton(rot, 0.92, 0.035));
  setzen(umgekehrt, ton(blau, 0.30, 0.018), ton(blau, 0.92, 0.006));
  setzen(aufUmgekehrt, ton(blau, 0.965, 0.004), ton(blau, 0.26, 0.012));
  // The one role that is not opaque: 0x52 is 82 of 255, about 32 per cent black, and 0x8C about 55
  // per cent. That is why mixing and the style sheet carry alpha along.
  setzen(schleier, 0x52000000, 0x8C000000);
  if (!kontrast) return f;
  // Raised and deep surfaces become the same plain white or black here, so only outlines still set
  // them apart.
  for (const Farbrolle grund : {flaeche, flaecheTief, flaecheErhoben}) setzen(grund, 0xFFFFFFFF, 0xFF000000);
  for (const Farbrolle strich : {aufFlaeche, umriss}) setzen(strich, 0xFF000000, 0xFFFFFFFF);
  setzen(aufFlaecheBlass, 0xFF262626, 0xFFE6E6E6);
  setzen(umrissBlass, 0xFF858585, 0xFF8A8A8A);
  setzen(sekundaer, 0xFF00639C, 0xFF4CC9F5);
  return f;
}

// Names in the style sheet, in the order of Farbrolle.
constexpr const char* namen[] = {
    "primaer",         "auf_primaer",      "primaer_behaelter",    "auf_primaer_behaelter",
    "sekundaer",       "auf_sekundaer",    "sekundaer_behaelter",  "auf_sekundaer_behaelter",
    "flaeche",         "auf_flaeche",      "auf_flaeche_blass",    "flaeche_tief",
    "flaeche_erhoben", "umriss",           "umriss_blass",         "fehler",
    "auf_fehler",      "fehler_behaelter", "auf_fehler_behaelter", "umgekehrt",
    "auf_umgekehrt",   "schleier",         "arbeitsflaeche"};
// Catches a missing or surplus name, but not two that changed places: that would silently swap
// their colours in the style sheet.
static_assert(std::size(namen) == farbrollen);

// The state shared by everything below. `dunkel` and `kontrast` already hold the target while
// `farben` is still on its way there from `von`. `termin` is 0 when no further step is planned.
struct Kern {
  Helligkeit art = Helligkeit::system;
  bool dunkel = false, kontrast = false;
  bool gtkDunkel = false;  // what the user has set for all programs, before we set it for this one
  // `von` copies `farben`, so it has to stay behind it: members are initialised in the order of
  // their declaration.
  Farben farben = abgeleitet(false, false), von = farben;
  long stand = 1;
  int termin = 0;
  double beginn = 0;
  GtkCssProvider* stil = nullptr;
  GSettings* desktop = nullptr;
};
Kern& kern() {
  static Kern k;
  return k;
}

// In lower case, for the comparisons below. Empty when GTK has no settings yet or no theme is
// named; both then count as light and without extra contrast.
std::string themaName() {
  GtkSettings* einstellungen = gtk_settings_get_default();
  if (!einstellungen) return "";
  gchar* name = nullptr;
  g_object_get(einstellungen, "gtk-theme-name", &name, nullptr);
  const std::string thema = name ? kleinAscii(name) : "";
  g_free(name);
  return thema;
}

// Whether a GTK theme calls itself dark: "Mint-Y-Dark-Aqua".
bool dunklesThema(const std::string& name) {
  // Compares whole parts, so "adwaita:dark" is dark while "darkly" is not. The inverse contrast
  // theme has no separator before its last word and needs its own test.
  const std::vector<std::string> teile = geteilt(ersetzt(ersetzt(name, ":", "-"), "_", "-"), "-");
  return std::ranges::find(teile, "dark") != teile.end() || name == "highcontrastinverse";
}

// Desktops have one GTK theme for people who need more contrast, and its opposite.
bool systemKontrast() { return themaName().starts_with("highcontrast"); }

// GNOME says it in its settings, others in those of GTK; elsewhere the name of the theme tells.
bool systemDunkel() {
  // Each source can only say yes; a no passes the question on to the next. With `color-scheme` at
  // "default", a dark GTK theme still makes the program dark.
  Kern& k = kern();
  if (k.desktop) {
    gchar* wunsch = g_settings_get_string(k.desktop, "color-scheme");
    const bool dunkel = g_strcmp0(wunsch, "prefer-dark") == 0;
    g_free(wunsch);
    if (dunkel) return true;
  }
  // The value remembered at the start, not the live one: `anwenden` writes that property itself
  // and would read its own answer back.
  if (k.gtkDunkel) return true;
  return dunklesThema(themaName());
}

// Counts up even before there is a style sheet, so that painters who compare `stand` notice each
// new set of colours.
void stilSetzen() {
  Kern& k = kern();
  k.stand++;
  if (!k.stil) return;
  std::string css;
  for (size_t i = 0; i < farbrollen; i++) {
    char zeile[80];
    const uint32_t f = k.farben[i];
    // Whole hundredths, put together by hand: printf writes a comma in some languages.
    const int deckung = int(std::lround((f >> 24) / 2.55));
    // The veil's 0x52 becomes 82 / 2.55, rounded to 32, and is written as "0.32"; full opacity
    // becomes "1.00". The longest name now gives 62 characters; a much longer one would be cut off
    // at the buffer's 80.
    std::snprintf(zeile, sizeof zeile, "@define-color %s rgba(%u,%u,%u,%d.%02d);\n", namen[i], f >> 16 & 255,
                  f >> 8 & 255, f & 255, deckung / 100, deckung % 100);
    css += zeile;
  }
  // The chosen segment lies above its ground: lighter than it in both themes.
  css += k.dunkel ? "@define-color segment @umriss_blass;\n" : "@define-color segment @flaeche_erhoben;\n";
  css += themaStil;
  GError* fehler = nullptr;
  // Loading replaces what the provider held before, hence the whole text each time. A mistake in
  // the CSS is logged and does not stop the program.
  gtk_css_provider_load_from_data(k.stil, css.data(), static_cast<gssize>(css.size()), &fehler);
  if (fehler) {
    g_warning("%s", fehler->message);
    g_error_free(fehler);
  }
  // Code that paints with `Thema::farbe` is not reached by a change of CSS, so every window is
  // asked to paint again. The list belongs to us, the windows in it do not.
  GList* fenster = gtk_window_list_toplevels();
  for (GList* f = fenster; f; f = f->next) gtk_widget_queue_draw(GTK_WIDGET(f->data));
  g_list_free(fenster);
}

// Mixes byte by byte, alpha included. Halfway between 0x00 and 0xFF gives 127.5, rounded to 0x80;
// at 1 the result is exactly `b`, so a fade ends on the true colours.
uint32_t gemischt(uint32_t a, uint32_t b, double anteil) {
  uint32_t aus = 0;
  for (int i = 0; i < 32; i += 8) {
    const double x = a >> i & 255, y = b >> i & 255;
    aus |= uint32_t(std::lround(x + (y - x) * anteil)) << i;
  }
  return aus;
}

// One step of the fade, which plans the next one itself. The share comes from the clock and not
// from a count of steps, so late timers make the fade coarser but not longer.
void weiterWechseln() {
  Kern& k = kern();
  const Farben ziel = abgeleitet(k.dunkel, k.kontrast);
  const double anteil = std::min(1.0, (Schleife::instanz().jetzt() - k.beginn) / wechselMs);
  for (size_t i = 0; i < farbrollen; i++) k.farben[i] = gemischt(k.von[i], ziel[i], anteil);
  k.termin = anteil < 1 ? Schleife::instanz().in(schrittMs, weiterWechseln) : 0;
  stilSetzen();
  // Exact comparison works because `min` hands back the 1.0 itself. Rebuilding waits for the last
  // step; the steps before it only restyle and repaint.
  if (anteil == 1) allesNeuBauen();  // colours that went into nodes
}

// Brings the wish, the desktop and the contrast theme together; safe to repeat, since without a
// difference nothing happens.
void anwenden(bool gleitend) {
  Kern& k = kern();
  const bool dunkel = k.art == Helligkeit::system ? systemDunkel() : k.art == Helligkeit::dunkel;
  if (GtkSettings* e = gtk_settings_get_default()) {
    gboolean schon = FALSE;
    g_object_get(e, "gtk-application-prefer-dark-theme", &schon, nullptr);
    // GTK reads its whole style sheet anew, even for the same value.
    if (schon != dunkel) g_object_set(e, "gtk-application-prefer-dark-theme", dunkel, nullptr);
  }
  const bool kontrast = systemKontrast();
  // Also leaves a fade alone that is already heading for the same target. A light desktop ends
  // here at the first call, as `Kern` starts out light.
  if (dunkel == k.dunkel && kontrast == k.kontrast) return;
  k.dunkel = dunkel, k.kontrast = kontrast;
  // Otherwise the old chain of steps would run on beside the new one.
  if (k.termin) Schleife::instanz().weg(k.termin);
  // Starts from what is on the screen now, so turning back in the middle of a fade does not jump.
  k.von = k.farben;
  // Dating the start back makes the first step visible at once: 25 of 200 ms is an eighth of the
  // way. Without gliding all 200 have passed, and the call below finishes the change.
  k.beginn = Schleife::instanz().jetzt() - (gleitend ? schrittMs : wechselMs);
  weiterWechseln();
}

// Runs for a fixed light or dark choice too, because the contrast still follows the desktop then.
void desktopGeaendert() { anwenden(true); }

}  // namespace

// The order matters: the user's own dark setting is read before `anwenden` may overwrite it.
// `stil` also marks that this has been done, so a second call does nothing.
void Thema::einrichten() {
  Kern& k = kern();
  if (k.stil) return;
  k.stil = gtk_css_provider_new();
  GSettingsSchemaSource* quelle = g_settings_schema_source_get_default();
  GSettingsSchema* schema =
      quelle ? g_settings_schema_source_lookup(quelle, "org.gnome.desktop.interface", TRUE) : nullptr;
  // GSettings ends the program when asked for a schema or key that is not installed, so both are
  // looked up first.
  if (schema && g_settings_schema_has_key(schema, "color-scheme")) {
    k.desktop = g_settings_new("org.gnome.desktop.interface");
    // Connected before `anwenden` reads the key: GSettings reports changes only for keys that were
    // read while somebody listened.
    g_signal_connect(k.desktop, "changed::color-scheme", G_CALLBACK(+[] { geschuetzt(desktopGeaendert); }), nullptr);
  }
  if (schema) g_settings_schema_unref(schema);
  g_signal_connect(gtk_settings_get_default(), "notify::gtk-theme-name",
                   G_CALLBACK(+[] { geschuetzt(desktopGeaendert); }), nullptr);
  gboolean gewuenscht = FALSE;
  g_object_get(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", &gewuenscht, nullptr);
  k.gtkDunkel = gewuenscht;
  anwenden(false);
  // `anwenden` loads nothing when the colours stay at their first values, so the sheet is loaded
  // here in any case.
  stilSetzen();
  gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(k.stil),
                                            GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}

// The value stays as it is; only its notification is sent, which GTK and the handler from
// `einrichten` take as a change. The mark goes first because handlers run inside the notification,
// and it keeps later calls from repeating this.
void Thema::vomDesktop() {
  GObject* einstellungen = G_OBJECT(gtk_settings_get_default());
  if (!g_object_get_data(einstellungen, LEERES_THEMA)) return;
  g_object_set_data(einstellungen, LEERES_THEMA, nullptr);
  g_object_notify(einstellungen, "gtk-theme-name");
}

// Without an open window nobody would see the fade, so the colours are in place on return.
void Thema::setzen(Helligkeit art) {
  kern().art = art;
  anwenden(Fenster::offen());
}

// Tells the target at once, while `farbe` gives the colours in between during a fade.
bool Thema::dunkel() { return kern().dunkel; }
uint32_t Thema::farbe(Farbrolle rolle) { return kern().farben[size_t(rolle)]; }
long Thema::stand() { return kern().stand; }

void Thema::nehmen(cairo_t* c, Farbrolle rolle, double deckung) {
  const uint32_t f = farbe(rolle);
  // `deckung` scales the role's own alpha: half of the veil's 82 is 41. It must stay within 0 to
  // 1, or the top byte overflows. The qualifier is needed because the member of the same name
  // hides the free function.
  ostrel::nehmen(c, (f & 0xFFFFFF) | uint32_t(std::lround((f >> 24) * deckung)) << 24);
}

// Compares weighted brightness, 0 to 255, with that of the surface; the incoming alpha is ignored.
// With high contrast in light mode, black differs by 255 and stays, while white differs by 0 and
// is mixed with the black text: 255 * 55 / 100 = 140, so 0xFF8C8C8C.
uint32_t lesbar(uint32_t argb) {
  constexpr int genug = 75, anteil = 45;  // steps of brightness; per cent of the text's colour
  const auto hell = [](uint32_t f) {
    return (30 * int(f >> 16 & 255) + 59 * int(f >> 8 & 255) + 11 * int(f & 255)) / 100;
  };
  if (std::abs(hell(argb) - hell(Thema::farbe(Farbrolle::flaeche))) > genug) return argb | 0xFF000000;
  const uint32_t text = Thema::farbe(Farbrolle::aufFlaeche);
  uint32_t aus = 0xFF000000;
  for (const int ort : {16, 8, 0})
    aus |= ((argb >> ort & 255) * (100 - anteil) + (text >> ort & 255) * anteil) / 100 << ort;
  return aus;
}

// The channels are not premultiplied; cairo does that itself.
void nehmen(cairo_t* c, uint32_t argb) {
  cairo_set_source_rgba(c, (argb >> 16 & 255) / 255.0, (argb >> 8 & 255) / 255.0, (argb & 255) / 255.0,
                        (argb >> 24) / 255.0);
}

// The radius is held to half the shorter side, so 40 by 20 with radius 14 gets 10 and becomes a
// pill. The new sub-path keeps cairo from drawing a line from an earlier point to the first
// corner; between the arcs it adds the straight sides itself.
void abgerundet(cairo_t* c, double x, double y, double b, double h, double radius) {
  const double viertel = std::numbers::pi / 2, r = std::min({radius, b / 2, h / 2});
  cairo_new_sub_path(c);
  cairo_arc(c, x + b - r, y + r, r, -viertel, 0);
  cairo_arc(c, x + b - r, y + h - r, r, 0, viertel);
  cairo_arc(c, x + r, y + h - r, r, viertel, 2 * viertel);
  cairo_arc(c, x + r, y + r, r, 2 * viertel, 3 * viertel);
  cairo_close_path(c);
}

}  // namespace ostrel
