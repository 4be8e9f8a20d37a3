/*
 * Writes the record of a move as a marked-content operator with a property dictionary that goes
 * around an object's operators, and reads such records back from the marks that are open around an
 * object. What has nothing to tell is left out when writing and comes back as its default, so both
 * sides must agree on each key.
 */
#include "data/seiteninhalt/text/platzmarken.h"

#include "data/pdf_roh/inhalt/inhalt_umbau.h"

namespace ostrel {

namespace {
constexpr std::string_view NAME = "/OstrelPlatz";
}

bool istPlatzmarke(std::string_view marke) { return marke.starts_with(NAME); }

std::string Platzmarke::um(const std::string& stueck) const { return anfang() + " " + stueck + " EMC\n"; }

std::string Platzmarke::anfang() const {
  std::string t = std::string(NAME) + " <</W " + inhaltZahl(weg);
  // naht goes only with a number: for nummer 0 it is dropped and reads back as 0.
  if (nummer > 0) t += "/N " + std::to_string(nummer) + "/L " + inhaltZahl(naht);
  if (gruppe > 0) t += "/G " + std::to_string(gruppe);
  if (breite > 0) t += "/B " + inhaltZahl(breite);
  if (richtung != 0) t += "/R " + std::to_string(richtung);
  if (ende) t += "/E true";
  return t + ">> BDC";
}

std::vector<Platzmarke> platzmarken(const Inhaltsstrom& strom, const Malobjekt& objekt) {
  std::vector<Platzmarke> aus;
  for (const Malobjekt::Marke& m : objekt.offen) {
    const std::string_view text = strom.text(m.ort);
    PdfBefehl b;
    if (!istPlatzmarke(text) || !PdfParser(text).befehl(b) || b.werte.empty()) continue;
    // The tag comes first, so the dictionary is the last operand.
    const PdfWert& werte = b.werte.back();
    aus.push_back({.nummer = int(werte["/N"].ganz(0)),
                   .weg = werte["/W"].zahl(0),
                   .breite = werte["/B"].zahl(0),
                   .naht = werte["/L"].zahl(0),
                   .gruppe = int(werte["/G"].ganz(0)),
                   .ende = werte.hat("/E"),
                   .richtung = int(werte["/R"].ganz(0))});
  }
  return aus;
}

}  // namespace ostrel
