/*
 * Builds the tool bar's groups from the controller's state and carries out what is chosen in them.
 * werkzeugGruppen fixes aktiv and wahl of each tool when it is called, so the groups have to be
 * built again once the controller has changed. vorderes picks the tool for a group's button and
 * werkzeugWaehlen runs a tool. These two share gruppenWahl, which leads from group id to tool id
 * and outlasts the groups because it lies in the controller.
 */
#include "widgets/werkzeuge/werkzeug_gruppen.h"

#include <algorithm>

#include "widgets/werkzeuge/anmerkungs_steuerung.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {

// The first active tool in list order, or null. The pointer goes into werkzeuge and is void once
// that vector changes or dies.
const Werkzeug* WerkzeugGruppe::aktives() const {
  const auto w = std::find_if(werkzeuge.begin(), werkzeuge.end(), [](const Werkzeug& x) { return x.aktiv; });
  return w == werkzeuge.end() ? nullptr : &*w;
}

const Werkzeug* WerkzeugGruppe::mit(const std::string& gesucht) const {
  const auto w = std::find_if(werkzeuge.begin(), werkzeuge.end(), [&](const Werkzeug& x) { return x.id == gesucht; });
  return w == werkzeuge.end() ? nullptr : &*w;
}

std::vector<WerkzeugGruppe> werkzeugGruppen(const std::shared_ptr<AnmerkungsSteuerung>& steuerung,
                                            const std::function<void(std::string_view id)>& befehl) {
  using enum AnmerkungsArt;
  const AnmerkungsSteuerung& st = *steuerung;
  // aktiv also needs MarkierModus::text: with markierModus at bereich, hervorheben is not lit even
  // where st.zeichnet(hervorheben) holds. wahl keeps the shared_ptr and not st, since it runs long
  // after this call.
  const auto art = [&](AnmerkungsArt a) {
    const auto [symbol, name] = beschreibung(a);
    return Werkzeug{"werkzeug_" + std::string(nameVon(a)), symbol, name,
                    st.zeichnet(a) && st.markierModus == MarkierModus::text,
                    [steuerung, a] { steuerung->umschalten(a); }};
  };
  const auto arten = [&](std::initializer_list<AnmerkungsArt> liste) {
    std::vector<Werkzeug> aus;
    for (const AnmerkungsArt a : liste) aus.push_back(art(a));
    return aus;
  };
  const auto markieren = [&](const char* name, const char* symbol, std::string text, MarkierModus m) {
    return Werkzeug{std::string("werkzeug_") + name, symbol, std::move(text), st.sonderAktiv(m),
                    [steuerung, m] { steuerung->sonderUmschalten(m); }};
  };
  const auto modus = [&](const char* name, const char* symbol, std::string text, Modus m) {
    return Werkzeug{std::string("werkzeug_") + name, symbol, std::move(text), st.modus == m,
                    [steuerung, m] { steuerung->modusUmschalten(m); }};
  };
  const bool bildstempel = st.zeichnet(AnmerkungsArt::bild) && st.stempel;
  const auto mitBefehl = [&](AnmerkungsArt a, const char* id) {
    Werkzeug w = art(a);
    // Has to come before the test of aktiv: a bild drawn with st.stempel set counts as inactive
    // here, so pressing this tool runs bild_einfuegen and not umschalten.
    if (a == AnmerkungsArt::bild) w.aktiv = w.aktiv && !bildstempel;
    if (!w.aktiv) w.wahl = [befehl, id] { befehl(id); };
    return w;
  };
  Werkzeug stempelWerkzeug = art(AnmerkungsArt::stempel);
  stempelWerkzeug.aktiv = st.zeichnet(AnmerkungsArt::stempel) || bildstempel;
  // Pressed while active, this tool runs stempel_palette, where the tools from art switch
  // themselves over.
  stempelWerkzeug.wahl = [befehl, id = stempelWerkzeug.aktiv ? "stempel_palette" : "stempel_werkzeug"] { befehl(id); };
  // Neither active nor remembered, so vorderes passes over it and the group's button keeps its
  // tool.
  const Werkzeug palette{.id = "werkzeug_stempelpalette",
                         .symbol = "stempelpalette",
                         .text = tr("Stempelpalette …"),
                         .wahl = [befehl] { befehl("stempel_palette"); },
                         .merken = false};
  const Werkzeug korrektur{"werkzeug_korrektur", "textkorrektur", tr("Textkorrektur"), st.korrigiert(),
                           [steuerung] { steuerung->korrekturUmschalten(); }};

  return {
      {"markieren",
       tr("Markieren"),
       {art(hervorheben), markieren("bereich", "bereich_hervorheben", tr("Bereich hervorheben"), MarkierModus::bereich),
        markieren("inhalt", "inhalt_hervorheben", tr("Inhalt hervorheben"), MarkierModus::inhalt), art(marker),
        art(unterstreichen), art(durchstreichen), korrektur, art(ersetzen), art(einfuegen),
        markieren("rechner", "rechner", tr("Rechner (Zahlen summieren)"), MarkierModus::rechner)}},
      {"zeichnen", tr("Zeichnen"), arten({freihand, linie, pfeil, rechteck, ellipse, wolke, vieleck, streckenzug})},
      {"text",
       tr("Text"),
       {art(text), art(textkasten), art(legende), art(notiz),
        modus("text_bearbeiten", "dokument_stift", tr("Text im PDF bearbeiten"), Modus::textBearbeiten),
        modus("text_hinzufuegen", "text_hinzufuegen", tr("Text hinzufügen (fest in die Seite)"),
              Modus::textHinzufuegen)}},
      {"messen", tr("Messen"), arten({messung, flaeche, umfang, winkel, polylinie, zaehlen})},
      {"einfuegen",
       tr("Einfügen##Werkzeuge"),
       {mitBefehl(unterschrift, "unterschrift_einfuegen"), stempelWerkzeug, palette, mitBefehl(bild, "bild_einfuegen"),
        art(link), mitBefehl(anhang, "anhang_einfuegen"), mitBefehl(ton, "ton_aufnehmen")}},
      {"entfernen",
       tr("Entfernen"),
       {modus("radierer", "radierer", tr("Anmerkung entfernen"), Modus::radierer), art(schwaerzung)}}};
}

// A remembered id that the group does not have gives null from mit and falls back to the first
// tool, so werkzeuge must not be empty. The result refers into g and must not outlive it.
const Werkzeug& vorderes(const WerkzeugGruppe& g, const AnmerkungsSteuerung& st) {
  if (const Werkzeug* w = g.aktives()) return *w;
  const auto zuletzt = st.gruppenWahl.find(g.id);
  const Werkzeug* w = zuletzt == st.gruppenWahl.end() ? nullptr : g.mit(zuletzt->second);
  return w ? *w : g.werkzeuge.front();
}

void werkzeugWaehlen(const WerkzeugGruppe& g, const Werkzeug& w, AnmerkungsSteuerung& st) {
  // Stored before wahl runs, and also when an active tool is pressed to leave it: the group's
  // button goes on showing that tool afterwards.
  if (w.merken) st.gruppenWahl[g.id] = w.id;
  w.wahl();
}

}  // namespace ostrel
