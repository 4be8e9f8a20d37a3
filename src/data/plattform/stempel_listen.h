// Stamps by their keys, as the settings remember them: favourites, the latest, collections, sizes and fonts.
// "T|ENTWURF|FF1565C0" is a text stamp with its colour, "B|Logo" the picture stamp of that name.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/plattform/einstellungen.h"

namespace ostrel {

struct TextStempel {
  std::string text;
  uint32_t farbe = 0;  // ARGB
};

const std::vector<TextStempel>& standardStempel();  // German, as `trSpaeter` keeps texts
inline constexpr uint32_t STEMPEL_FARBEN[] = {0xFFC62828, 0xFF2E7D32, 0xFF1565C0, 0xFF616161};

std::string textStempelSchluessel(std::string_view text, uint32_t farbe);
std::string bildStempelSchluessel(std::string_view name);
std::optional<TextStempel> textStempelAus(std::string_view schluessel);
bool istStandardStempel(std::string_view schluessel);
// What a text stamp says: only the program's own ones are translated.
std::string stempelWorte(std::string_view schluessel);
std::string ohneTrenner(std::string_view name);  // trimmed, without the "|" that keys are made with

std::string stempelZusatz(Zeitpunkt zeit, std::string_view autor);  // "05.03.2025 · Ada"
// What stands on the page once its macros are filled, on the day when it is set; `text` is translated already.
std::string textStempelText(const std::string& text, std::string_view autor, bool mitDatum);

using StempelListe = std::vector<std::string>;
StempelListe verlaufMit(const StempelListe& liste, const std::string& schluessel);
// The lists have limits, but what a person wrote goes only when it is deleted: it stays among those used last.
void stempelOrdnen(Einstellungen& e, const std::function<void()>& aendern);
StempelListe favoritUmgeschaltet(StempelListe liste, const std::string& schluessel);
using StempelSammlungen = std::vector<std::pair<std::string, StempelListe>>;
StempelSammlungen sammlungUmschalten(const StempelSammlungen& sammlungen, const std::string& name,
                                     const std::string& schluessel);
// In all lists; without `neu` the stamp leaves them. Does not save.
void stempelSchluesselErsetzen(Einstellungen& e, const std::string& alt, const std::optional<std::string>& neu);

}  // namespace ostrel
