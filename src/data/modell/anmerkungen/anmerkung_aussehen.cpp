/*
 * Changes the look of an annotation through copies: a ready-made style sets colour, fill and
 * opacity, and a text key sets the frame to solid, dashed or cloudy. rahmenAuswahl offers the keys
 * with their labels, rahmenWert answers the key of the present frame, and mitRahmen turns a chosen
 * key back into data, with musterAus reading the dashes. Keys are compared as plain text, so each
 * dash key has to come from musterSchluessel.
 */
#include "data/modell/anmerkungen/anmerkung_aussehen.h"

#include <algorithm>

#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr double FUELLUNG_DECKT = 0.4;
constexpr std::string_view MUSTER = "D:";

// Whole numbers get ".0", so {4, 3} becomes "D:4.0 3.0".
std::string musterSchluessel(const std::vector<double>& muster) {
  std::vector<std::string> teile;
  for (const double d : muster) {
    const std::string zahl = zahlText(d);
    teile.push_back(zahl.find('.') == std::string::npos ? zahl + ".0" : zahl);
  }
  return std::string(MUSTER) + verbunden(teile, " ");
}

RahmenWahl gestrichelt(const std::vector<double>& muster) {
  std::vector<std::string> teile;
  // Only the label takes the decimal sign of the language; the key keeps the point.
  for (const double d : muster) teile.push_back(ersetzt(zahlText(d), ".", Sprache::dezimalzeichen()));
  return {musterSchluessel(muster), tr("Gestrichelt ({0})", {verbunden(teile, "-")})};
}

}  // namespace

// ---------------------------------------------------------------- ready-made styles

const std::array<FormStil, 11> formStile{{
    {"rot", trSpaeter("Rot"), 0xFFB71C1C, 0xFFE53935, true},
    {"violett", trSpaeter("Violett"), 0xFF7B1FA2, 0xFFAB47BC, true},
    {"indigo", trSpaeter("Indigo"), 0xFF283593, 0xFF5C6BC0, true},
    {"blau", trSpaeter("Blau"), 0xFF1565C0, 0xFF42A5F5, true},
    {"gruen", trSpaeter("Grün"), 0xFF2E7D32, 0xFF66BB6A, true},
    {"gelb", trSpaeter("Gelb"), 0xFFF9A825, 0xFFFFEE58, true},
    {"schwarz", trSpaeter("Schwarz"), 0xFF000000, 0xFF616161, true},
    {"rahmen_rot", trSpaeter("Roter Rahmen"), 0xFFD32F2F, 0xFFD32F2F, false},
    {"rahmen_blau", trSpaeter("Blauer Rahmen"), 0xFF1E88E5, 0xFF1E88E5, false},
    {"rahmen_gruen", trSpaeter("Grüner Rahmen"), 0xFF43A047, 0xFF43A047, false},
    {"rahmen_schwarz", trSpaeter("Schwarzer Rahmen"), 0xFF000000, 0xFF000000, false},
}};

AnmerkungPtr mitFormStil(const Anmerkung& a, const FormStil& s) {
  return a.kopie([&](AnmerkungsDaten& k) {
    k.farbe = s.farbe;
    if (fuellbar(a.art)) {
      k.gefuellt = s.gefuellt;
      // A style without fill also clears a fill colour left from before.
      k.fuellfarbe = s.gefuellt ? std::optional(s.fuellfarbe) : std::nullopt;
    }
    if (hatDeckkraft(a.art)) k.deckkraft = s.gefuellt ? FUELLUNG_DECKT : 1;
  });
}

// ---------------------------------------------------------------- frames

std::vector<RahmenWahl> rahmenAuswahl(const Anmerkung& a) {
  std::vector<RahmenWahl> aus{{"S", tr("Durchgehend")}};
  for (const std::vector<double>& muster :
       std::vector<std::vector<double>>{{2, 2}, {3, 3}, {4, 4}, {4, 3, 2, 3}, {4, 3, 16, 3}, {8, 4, 4, 4}})
    aus.push_back(gestrichelt(muster));
  if (a.wolkenfaehig()) {
    aus.push_back({"C1", tr("Wolkig")});
    aus.push_back({"C2", tr("Extra wolkig")});
  }
  // A dash pattern that is not among the ready-made ones joins the list, so that the present frame
  // can always be found in it.
  const std::string eigener = rahmenWert(a);
  if (std::none_of(aus.begin(), aus.end(), [&](const RahmenWahl& w) { return w.schluessel == eigener; }))
    aus.push_back(gestrichelt(a.strichmuster));
  return aus;
}

std::string rahmenWert(const Anmerkung& a) {
  // The cloud is asked first, because mitRahmen leaves the dashes in place when it sets one.
  if (a.wolkenfaehig() && a.wolkig > 0) return a.wolkig == 1 ? "C1" : "C2";
  return a.strichmuster.size() < 2 ? "S" : musterSchluessel(a.strichmuster);
}

std::vector<double> musterAus(std::string_view schluessel) {
  std::vector<double> aus;
  if (!schluessel.starts_with(MUSTER)) return aus;
  // Words that are no number are skipped.
  for (const std::string& teil : woerter(schluessel.substr(MUSTER.size())))
    if (const auto laenge = zahlLesen(teil)) aus.push_back(*laenge);
  return aus;
}

AnmerkungPtr mitRahmen(const Anmerkung& a, std::string_view schluessel) {
  return a.kopie([&](AnmerkungsDaten& k) {
    if (schluessel == "S") {
      k.strichmuster.clear();
      k.wolkig = 0;
    } else if (schluessel.starts_with('C')) {
      // Kinds without clouds stay unchanged here.
      if (a.wolkenfaehig()) k.wolkig = schluessel == "C2" ? 2 : 1;
    } else if (a.musterfaehig()) {
      k.strichmuster = musterAus(schluessel);
      k.wolkig = 0;
    }
  });
}

}  // namespace ostrel
