/*
 * Writes the marks as operators that open marked content, reads them back from the marks open
 * around a painted object, and takes them out of page content. Reading expects strange values:
 * numbers out of range are dropped or clamped. Removal parses the content and collects
 * replacements by position, which ersetzt then applies, so the name of a mark within a shown
 * string stays. The functions for whole documents do this page by page.
 */
#include "data/pdf_roh/inhalt/aufbaumarken.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"

namespace ostrel {

namespace {

constexpr std::string_view LESUNG = "/OstrelText", PLATZ = "/OstrelPlatz";
constexpr int HOECHSTE = 1'000'000;  // number of a text, a row, a change
constexpr double WEITESTE = 20'000;  // points: larger than any page

// NaN and infinity become 0, since clamp alone would let NaN through. Sums of several marks pass
// here again and so stay in range too.
double weite(double wert) { return std::isfinite(wert) ? std::clamp(wert, -WEITESTE, WEITESTE) : 0; }

}  // namespace

bool istAufbaumarke(std::string_view marke) {
  return marke.starts_with(LESUNG) || marke.starts_with(PLATZ) || marke.starts_with(ZELLMARKE);
}

// Fields that are 0 are left out, as reading gives them 0 anyway. The width goes in tenths to stay
// a whole number: 7, 3, 2, 120.5 and 6 give /OstrelText7R3A2B1205U6 BMC.
std::string Lesemarke::anfang() const {
  std::string t = std::string(LESUNG) + std::to_string(absatz);
  if (reihe > 0) t += "R" + std::to_string(reihe);
  if (ausrichtung > 0) t += "A" + std::to_string(ausrichtung);
  if (breite > 0) t += "B" + std::to_string(std::lround(10 * breite));
  if (unter > 0) t += "U" + std::to_string(unter);
  return t + " BMC";
}

std::optional<Lesemarke> Lesemarke::aus(std::string_view marke) {
  if (marke.starts_with('/')) marke.remove_prefix(1);
  if (!marke.starts_with(LESUNG.substr(1))) return {};
  // One less than the size of LESUNG, because the slash is gone from the mark by now.
  const char* ort = marke.data() + LESUNG.size() - 1;
  const char* const ende = marke.data() + marke.size();
  const auto zahl = [&](int hoechste) -> std::optional<int> {
    int wert = 0;
    const auto [bis, fehler] = std::from_chars(ort, ende, wert);
    if (fehler != std::errc() || wert < 0 || wert > hoechste) return {};
    // Only a number within its limit moves ort on. In A9 the 9 is above 3 and stays where it is;
    // the loop then takes it for a letter, knows none such and stops, keeping what it read before.
    ort = bis;
    return wert;
  };
  const std::optional<int> absatz = zahl(HOECHSTE);
  if (!absatz) return {};
  Lesemarke aus{.absatz = *absatz};
  while (ort != ende) {
    const char art = *ort++;
    if (art == 'R')
      aus.reihe = zahl(HOECHSTE).value_or(0);
    else if (art == 'A')
      aus.ausrichtung = zahl(3).value_or(0);
    else if (art == 'B')
      aus.breite = zahl(int(10 * WEITESTE)).value_or(0) / 10.0;
    else if (art == 'U')
      aus.unter = zahl(HOECHSTE).value_or(0);
    else
      break;
  }
  return aus;
}

std::string Platzmarke::anfang() const {
  std::string t = std::string(PLATZ) + " <</W " + inhaltZahl(weg);
  if (nummer > 0) t += "/N " + std::to_string(nummer);
  if (nummer > 0 || naht != 0) t += "/L " + inhaltZahl(naht);
  if (gruppe > 0) t += "/G " + std::to_string(gruppe);
  if (richtung != 0) t += "/R " + std::to_string(richtung);
  // Written only when true: platzmarken asks whether the key is there, not for its value.
  if (ende) t += "/E true";
  return t + ">> BDC";
}

std::optional<Lesemarke> lesemarke(const Inhaltsstrom& strom, const Malobjekt& objekt) {
  // From the innermost mark outwards; one that does not parse is passed over, and the next one
  // around it is asked.
  for (auto m = objekt.offen.rbegin(); m != objekt.offen.rend(); ++m)
    if (const auto marke = Lesemarke::aus(strom.text(m->ort))) return marke;
  return {};
}

std::vector<Platzmarke> platzmarken(const Inhaltsstrom& strom, const Malobjekt& objekt) {
  std::vector<Platzmarke> aus;
  for (const Malobjekt::Marke& m : objekt.offen) {
    const std::string_view text = strom.text(m.ort);
    PdfBefehl b;
    // The cheap look at the name comes first, so that marks of others are not parsed. Without
    // operands there would be no last one to read below.
    if (!text.starts_with(PLATZ) || !PdfParser(text).befehl(b) || b.werte.empty()) continue;
    const PdfWert& werte = b.werte.back();
    const auto ganz = [&](const char* name) { return int(std::clamp<int64_t>(werte[name].ganz(0), 0, HOECHSTE)); };
    const Platzmarke neu{.nummer = ganz("/N"),
                         .weg = weite(werte["/W"].zahl(0)),
                         .naht = weite(werte["/L"].zahl(0)),
                         .gruppe = ganz("/G"),
                         .ende = werte.hat("/E"),
                         .richtung = int(std::clamp<int64_t>(werte["/R"].ganz(0), -HOECHSTE, HOECHSTE))};
    // Marks agree by change, end and direction. Two of change 4 that go 10 and 2 down become one
    // that goes 12.
    const auto schon = std::ranges::find_if(aus, [&](const Platzmarke& p) {
      return p.nummer == neu.nummer && p.ende == neu.ende && p.richtung == neu.richtung;
    });
    if (schon == aus.end()) {
      aus.push_back(neu);
      continue;
    }
    schon->weg = weite(schon->weg + neu.weg);
    // For a numbered change the gap stays that of the first mark met; only for lines broken anew
    // do the shifts of the beginning add up.
    if (neu.nummer == 0) schon->naht = weite(schon->naht + neu.naht);
    schon->gruppe = std::max(schon->gruppe, neu.gruppe);
  }
  return aus;
}

std::vector<InhaltErsatz> ohneAufbaumarken(const std::string& inhalt) {
  std::vector<InhaltErsatz> aus;
  // Most of the work is parsing, so content without any of the names is left at once.
  if (std::ranges::none_of(std::array{LESUNG, PLATZ, ZELLMARKE},
                           [&](std::string_view marke) { return inhalt.find(marke) != inhalt.npos; }))
    return aus;
  std::vector<std::optional<InhaltOrt>> offen;  // nothing: another mark
  PdfParser parser(inhalt);
  for (PdfBefehl b; parser.befehl(b);) {
    const InhaltOrt ort{b.von, b.bis};
    if (b.name == "BDC" || b.name == "BMC") {
      const bool unsere = istAufbaumarke(std::string_view(inhalt).substr(b.von, b.bis - b.von));
      offen.push_back(unsere ? std::optional(ort) : std::nullopt);
    } else if (b.name == "EMC" && !offen.empty()) {
      // An EMC belongs to the last mark still open. Ours goes together with its beginning; that of
      // another mark only leaves the stack, so its pair stays whole.
      if (offen.back()) {
        aus.push_back({*offen.back(), ""});
        aus.push_back({ort, ""});
      }
      offen.pop_back();
    }
  }
  // Ours that were never closed: there is only a beginning to take out.
  for (const auto& ort : offen)
    if (ort) aus.push_back({*ort, ""});
  return aus;
}

bool hatAufbaumarken(const PdfObjekte& roh) {
  return std::ranges::any_of(
      roh.seiten(), [&](const PdfSeite& s) { return !ohneAufbaumarken(inhaltstext(roh, s.dict).text).empty(); });
}

void aufbaumarkenTilgen(PdfRoh& roh) {
  for (const PdfSeite& s : roh.seiten()) {
    const Inhaltstext inhalt = inhaltstext(roh, s.dict);
    // Content that could not be read whole is not written back, since its rest would be lost;
    // number 0 gives no page object to set.
    if (std::vector<InhaltErsatz> weg = ohneAufbaumarken(inhalt.text); !weg.empty() && inhalt.ganz && s.nummer != 0)
      seiteninhaltSetzen(roh, s.nummer, ersetzt(inhalt.text, std::move(weg)), {});
  }
}

}  // namespace ostrel
