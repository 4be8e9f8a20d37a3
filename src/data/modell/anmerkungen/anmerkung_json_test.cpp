// The forms below stand in people's files. They must stay readable and come back unchanged: add new ones, change none.
#include <gtest/gtest.h>

#include <set>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/anmerkungen/werkzeug_format.h"
#include "grund/fehler.h"
#include "grund/json.h"

namespace ostrel {
namespace {

// Turns stored JSON into annotations and back into text, and compares that text character by
// character. For annotation forms lesen() is the way in and jsonText() of toJson() the way out, so
// a changed key order, number spelling or default shows up as a failure. Complete forms come
// first, then odd single values inside a sound form, then forms that must be refused. The tests at
// the end check WerkzeugFormat, which is stored in the same manner and lays its style over an
// annotation.
constexpr const char* GESPEICHERT[] = {
    R"({"v":1,"art":"freihand","punkte":[[10.0,20.0],[10.13,-3.38]],"farbe":4292030255,"breite":2.0,"deckkraft":0.5,"muster":[3.0,1.5]})",
    R"({"v":1,"art":"marker","punkte":[[1.0,2.0],[3.0,4.0]],"farbe":4294961979,"breite":12.0,"mischen":"abdunkeln"})",
    R"({"v":1,"art":"linie","punkte":[[0.0,0.0],[72.0,72.0]],"farbe":4278190080,"breite":1.0,"anfang":"Circle","ende":"RClosedArrow","skalaA":1.5,"skalaE":2.0})",
    R"({"v":1,"art":"pfeil","punkte":[[0.0,0.0],[72.0,72.0]],"farbe":4278190080,"breite":0.75,"ende":"None"})",
    R"({"v":1,"art":"rechteck","punkte":[[0.0,100.0],[50.0,0.0]],"farbe":4278190080,"breite":1.0,"gefuellt":true,"fuellfarbe":0,"wolkig":2,"radius":4.5})",
    R"({"v":1,"art":"ellipse","punkte":[[0.0,100.0],[50.0,0.0]],"farbe":4278190080,"breite":1.0,"ebene":"Plan","gesperrt":true,"druckbar":false,"markiert":true})",
    R"({"v":1,"art":"hervorheben","punkte":[[0.0,12.0],[80.0,0.0]],"farbe":4294961979,"breite":1.0,"mischen":"bildschirm","randfarbe":4278190080,"bereich":true})",
    R"({"v":1,"art":"unterstreichen","punkte":[[0.0,12.0],[80.0,0.0]],"farbe":4278190080,"breite":1.0,"gewellt":true,"faktor":2.5})",
    R"({"v":1,"art":"durchstreichen","punkte":[[0.0,12.0],[80.0,0.0]],"farbe":4278190080,"breite":1.0})",
    R"({"v":1,"art":"text","punkte":[[10.0,700.0]],"farbe":4278190080,"breite":1.0,"text":"Größe \"M\"\nZeile 2","groesse":11.5,"drehung":1,"format":{"schrift":"Times","fett":true,"kursiv":true,"unter":true,"durch":true,"ausrichtung":"mitte","zeilen":1.5}})",
    R"({"v":1,"art":"notiz","punkte":[[10.0,700.0]],"farbe":4294961979,"breite":1.0,"text":"Bitte prüfen","autor":"Ada","antworten":[{"autor":"Bo","text":"Erledigt","zeit":"2024-03-05T14:07:09.120Z"}],"status":"Accepted","symbol":"Help","erstellt":"2024-03-05T14:07:09.120Z","geaendert":"2024-03-05T14:07:09.120456Z","betreff":"Frage","popup":[300.0,650.5]})",
    R"({"v":1,"art":"messung","punkte":[[0.0,0.0],[72.0,0.0]],"farbe":4278190080,"breite":1.0,"massstab":50.0,"textfarbe":4292030255,"leitlinie":-10.0,"versatz":[5.0,-7.25],"stellen":0,"einheit":"mm","bezeichnung":"Breite"})",
    R"({"v":1,"art":"unterschrift","punkte":[[0.0,50.0],[100.0,0.0]],"farbe":4278190080,"breite":1.5,"striche":[[[0.1235,0.5],[1.0,0.0]],[[0.25,0.75]]]})",
    R"({"v":1,"art":"bild","punkte":[[0.0,50.0],[100.0,0.0]],"farbe":4292030255,"breite":2.0,"bm":"multiplizieren"})",
    R"({"v":1,"art":"flaeche","punkte":[[0.0,0.0],[72.0,0.0],[72.0,72.0]],"farbe":4278190080,"breite":1.0,"massstab":100.0})",
    R"({"v":1,"art":"umfang","punkte":[[0.0,0.0],[72.0,0.0],[72.0,72.0]],"farbe":4278190080,"breite":1.0,"massstab":100.0})",
    R"({"v":1,"art":"winkel","punkte":[[0.0,0.0],[72.0,0.0],[72.0,72.0]],"farbe":4278190080,"breite":1.0,"massstab":100.0})",
    R"({"v":1,"art":"polylinie","punkte":[[0.0,0.0],[72.0,0.0]],"farbe":4278190080,"breite":1.0,"massstab":100.0})",
    R"({"v":1,"art":"zaehlen","punkte":[[0.0,0.0],[72.0,0.0]],"farbe":4278190080,"breite":1.0,"text":"Stützen","massstab":100.0})",
    R"({"v":1,"art":"stempel","punkte":[[0.0,50.0],[100.0,0.0]],"farbe":4292030255,"breite":2.0,"text":"GENEHMIGT"})",
    R"({"v":1,"art":"wolke","punkte":[[0.0,50.0],[100.0,0.0]],"farbe":4292030255,"breite":2.0})",
    R"({"v":1,"art":"textkasten","punkte":[[0.0,50.0]],"farbe":4292030255,"breite":2.0,"text":"Kasten","groesse":12.0})",
    R"({"v":1,"art":"legende","punkte":[[0.0,50.0],[200.0,25.0]],"farbe":4292030255,"breite":2.0,"text":"Hier","groesse":12.0,"ende":"Diamond"})",
    R"({"v":1,"art":"vieleck","punkte":[[0.0,0.0],[9.0,0.0],[9.0,9.0]],"farbe":4292030255,"breite":2.0})",
    R"({"v":1,"art":"streckenzug","punkte":[[0.0,0.0],[9.0,0.0],[9.0,9.0]],"farbe":4292030255,"breite":2.0})",
    R"({"v":1,"art":"einfuegen","punkte":[[9.0,9.0]],"farbe":4292030255,"breite":2.0,"text":"nicht"})",
    R"({"v":1,"art":"ersetzen","punkte":[[0.0,12.0],[80.0,0.0]],"farbe":4292030255,"breite":2.0,"text":"neu"})",
    R"({"v":1,"art":"anhang","punkte":[[9.0,9.0]],"farbe":4292030255,"breite":2.0,"text":"plan.dwg","anhangSymbol":"PushPin"})",
    R"({"v":1,"art":"ton","punkte":[[9.0,9.0]],"farbe":4292030255,"breite":2.0})",
    R"({"v":1,"art":"link","punkte":[[0.0,12.0],[80.0,0.0]],"farbe":4292030255,"breite":2.0,"text":"seite:3"})",
    R"({"v":1,"art":"schwaerzung","punkte":[[0.0,12.0],[80.0,0.0]],"farbe":4278190080,"breite":0.0})",
};

// value() unwraps the parse result first, so fromJson gets a finished tree and has to judge its
// content, not its syntax.
AnmerkungPtr lesen(std::string_view text) { return Anmerkung::fromJson(jsonLesen(text).value()); }

TEST(AnmerkungJson, StoredFormsOfEveryKindComeBackUnchanged) {
  // A set, because two forms of one kind must count once; otherwise the second could hide a kind
  // that has no form.
  std::set<AnmerkungsArt> arten;
  for (const char* form : GESPEICHERT) {
    const AnmerkungPtr a = lesen(form);
    // Text is compared, not objects: 10.0 must not turn into 10, and an entry that the form leaves
    // out must not appear with its default.
    EXPECT_EQ(jsonText(a->toJson()), form);
    arten.insert(a->art);
  }
  // Fails as soon as AnmerkungsArt gains a value without a form above, so a new kind needs its
  // stored form in the same change.
  EXPECT_EQ(arten.size(), alle<AnmerkungsArt>().size());
}

// In each pair the first part is an entry as found, the second what is written back; an empty
// second part means that nothing is written for it. Several numbers outside their range move to
// the nearest limit, as 25 to 10.0 for faktor and 7 to 4 for stellen. Times come back in UTC, so
// 15:07+01:00 turns into 14:07.
TEST(AnmerkungJson, OldAndForeignValuesAreBroughtIntoRange) {
  // What a form with this extra entry is written as afterwards.
  const std::pair<const char*, const char*> faelle[] = {
      {R"("deckkraft":5)", ""},
      {R"("faktor":25)", R"("faktor":10.0)"},
      {R"("faktor":0.01)", R"("faktor":0.1)"},
      {R"("skalaA":-2)", ""},
      {R"("skalaA":0.05)", R"("skalaA":0.1)"},
      {R"("skalaE":50)", R"("skalaE":20.0)"},
      {R"("stellen":7)", R"("stellen":4)"},
      {R"("stellen":-5)", ""},
      {R"("anfang":"openarrow")", R"("anfang":"None")"},
      {R"("anfang":null)", ""},
      {R"("mischen":"Screen")", ""},
      {R"("status":" accepted ")", R"("status":"Accepted")"},
      {R"("erstellt":"gestern")", ""},
      {R"("erstellt":"2024-03-05 15:07+01:00")", R"("erstellt":"2024-03-05T14:07:00.000Z")"},
      {R"("format":{"schrift":"times","ausrichtung":1})", ""},
      {R"("popup":[1e300,7])", R"("popup":[1000000.0,7.0])"},
      {R"("unbekannt":[1,2])", ""},
  };
  // Lacks the closing brace so that an entry can be appended. It also begins the expected text, so
  // its own numbers must already be spelled as they are written: 1.0, not 1.
  const std::string kern = R"({"v":1,"art":"linie","punkte":[[1.0,2.0]],"farbe":1,"breite":1.0)";
  for (const auto& [alt, neu] : faelle) {
    // The comma depends on neu: with a faktor of 10.0 the form goes on after breite, with an empty
    // neu the brace follows breite directly.
    const std::string erwartet = kern + (*neu ? "," : "") + neu + "}";
    EXPECT_EQ(jsonText(lesen(kern + "," + alt + "}")->toJson()), erwartet) << alt;
  }
}

// Here reading ends with FormatFehler instead of dropping or correcting a value: a top level that
// is no object, a missing breite, an unknown art, a point with one coordinate. The spelling of a
// number matters too, as farbe stands here as 1.0 and drehung as 12.0.
TEST(AnmerkungJson, RefusesFormsOfTheWrongType) {
  // All of these are well-formed JSON, so it is their content that is refused. Keep a new entry to
  // one mistake, or a lost check could hide behind another.
  for (const char* form : {
           R"([])",
           R"({"art":"linie","punkte":[],"farbe":1})",
           R"({"art":"linie","punkte":[],"farbe":1.0,"breite":1})",
           R"({"art":"gibtsnicht","punkte":[],"farbe":1,"breite":1})",
           R"({"art":"linie","punkte":[[1]],"farbe":1,"breite":1})",
           R"({"art":"linie","punkte":[["1",2]],"farbe":1,"breite":1})",
           R"({"art":"linie","punkte":[],"farbe":1,"breite":1,"drehung":12.0})",
           R"({"art":"linie","punkte":[],"farbe":1,"breite":1,"gefuellt":1})",
           R"({"art":"linie","punkte":[],"farbe":1,"breite":1,"antworten":["x"]})",
       })
    EXPECT_THROW(lesen(form), FormatFehler) << form;
}

TEST(AnmerkungJson, NumbersThatJsonCannotHoldDoNotSpoilTheForm) {
  // JSON has no spelling for NaN or infinity; both are written as 0.0, in coordinates as in
  // breite. farbe is not given and shows its default, 4278190080 or 0xFF000000.
  const auto a = neueAnmerkung({.art = AnmerkungsArt::linie, .punkte = {{NAN, INFINITY}}, .breite = NAN});
  EXPECT_EQ(jsonText(a->toJson()), R"({"v":1,"art":"linie","punkte":[[0.0,0.0]],"farbe":4278190080,"breite":0.0})");
}

TEST(WerkzeugFormat, SurvivesTheSettings) {
  // These values show what a round trip can lose: 0.333 and 1.005 need three decimals, while
  // fuellfarbe 0 and Linienende::keine look like nothing and must still come back.
  const WerkzeugFormat voll{.name = "Maß",
                            .farbe = 0xFF1E88E5,
                            .breite = 1.25,
                            .deckkraft = 0.333,
                            .gefuellt = true,
                            .fuellfarbe = 0,
                            .textfarbe = 0xFF000000,
                            .wolkig = 2,
                            .strichmuster = {3, 1.005},
                            .anfang = Linienende::keine,
                            .ende = Linienende::diamant};
  EXPECT_EQ(WerkzeugFormat::fromJson(voll.toJson()), voll);
  // A default style writes five entries; what is not set, such as the line ends, leaves no key.
  EXPECT_EQ(jsonText(WerkzeugFormat().toJson()),
            R"({"name":"","farbe":4292030255,"breite":2.0,"deckkraft":1.0,"gefuellt":false})");
  // Missing entries fall back to their defaults, so an empty object is valid. An entry of the
  // wrong type does not fall back but throws.
  EXPECT_EQ(WerkzeugFormat::fromJson(Json::object()), WerkzeugFormat());
  EXPECT_THROW(WerkzeugFormat::fromJson(Json{{"farbe", "rot"}}), FormatFehler);
}

TEST(WerkzeugFormat, SetsOnlyWhatTheKindHas) {
  const WerkzeugFormat stil{.farbe = 1, .breite = 9, .deckkraft = 0.5, .wolkig = 2, .ende = Linienende::kreis};
  // farbe 7 and breite 3 differ from the style's 1 and 9, so the checks can tell a value taken
  // over from one left alone.
  const auto neu = [](AnmerkungsArt art) {
    return neueAnmerkung({.art = art, .punkte = {}, .farbe = 7, .breite = 3, .fuellfarbe = 5});
  };
  EXPECT_EQ(stil.anwenden(*neu(AnmerkungsArt::bild))->farbe, 7u);
  EXPECT_EQ(stil.anwenden(*neu(AnmerkungsArt::hervorheben))->breite, 3);
  const AnmerkungPtr rechteck = stil.anwenden(*neu(AnmerkungsArt::rechteck));
  // A fill colour that the style lacks is removed, not kept: 5 becomes empty. wolkig is taken
  // over, but a rectangle gets no ende although the style has one.
  EXPECT_EQ(rechteck->fuellfarbe, std::nullopt);
  EXPECT_EQ(rechteck->wolkig, 2);
  EXPECT_EQ(rechteck->ende, std::nullopt);
  EXPECT_EQ(stil.anwenden(*neu(AnmerkungsArt::linie))->ende, Linienende::kreis);
}

}  // namespace
}  // namespace ostrel
