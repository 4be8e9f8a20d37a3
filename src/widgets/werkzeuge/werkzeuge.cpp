/*
 * Gives each kind of annotation its icon and its name in the user's language. The table holds the
 * names untranslated, and beschreibung looks up the row by the number of the enumerator and
 * translates at each call, so nothing translated is kept here.
 */
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

struct Zeile {
  // Not unique: two rows share "streckenzug", so it cannot serve as a key for the kind.
  const char* symbol;
  std::string_view name;
};
// In the order of AnmerkungsArt.
constexpr Zeile ARTEN[] = {{"freihand", trSpaeter("Freihand")},
                           {"marker", trSpaeter("Marker")},
                           {"linie", trSpaeter("Linie")},
                           {"pfeil", trSpaeter("Pfeil")},
                           {"rechteck", trSpaeter("Rechteck")},
                           {"ellipse", trSpaeter("Ellipse")},
                           {"hervorheben", trSpaeter("Hervorheben")},
                           {"unterstreichen", trSpaeter("Unterstreichen")},
                           {"durchstreichen", trSpaeter("Durchstreichen")},
                           {"text", trSpaeter("Text")},
                           {"notiz", trSpaeter("Notiz")},
                           {"strecke_messen", trSpaeter("Strecke messen")},
                           {"unterschrift", trSpaeter("Unterschrift")},
                           {"bild_plus", trSpaeter("Bild")},
                           {"flaeche_messen", trSpaeter("Fläche messen")},
                           {"streckenzug", trSpaeter("Umfang messen")},
                           {"zirkel", trSpaeter("Winkel messen")},
                           {"linienzug", trSpaeter("Linienzug messen")},
                           {"zaehlen", trSpaeter("Zählen")},
                           {"stempel", trSpaeter("Stempel")},
                           {"wolke", trSpaeter("Revisionswolke")},
                           {"textkasten", trSpaeter("Textkasten")},
                           {"legende", trSpaeter("Legende (Text mit Pfeil)")},
                           {"vieleck", trSpaeter("Vieleck")},
                           {"streckenzug", trSpaeter("Streckenzug")},
                           {"einfuegemarke", trSpaeter("Text einfügen (Korrektur)")},
                           {"text_ersetzen", trSpaeter("Text ersetzen (Korrektur)")},
                           {"anhang", trSpaeter("Datei anhängen (Kommentar)")},
                           {"ton", trSpaeter("Ton aufnehmen (Kommentar)")},
                           {"link", trSpaeter("Link (Webadresse oder Seite)")},
                           {"schwaerzen", trSpaeter("Schwärzen (Bereich vormerken)")}};
// Stops the build when a row is missing or left over: the 31 rows fit only while schwaerzung has
// the value 30. It does not notice two rows in the wrong order, and a kind added behind
// schwaerzung needs a row and a change here.
static_assert(std::size(ARTEN) == size_t(AnmerkungsArt::schwaerzung) + 1);

}  // namespace

ArtBeschreibung beschreibung(AnmerkungsArt art) {
  // Without a check of the range: art has to be one of the enumerators that the table covers.
  const Zeile& z = ARTEN[size_t(art)];
  return {z.symbol, tr(z.name)};
}

}  // namespace ostrel
