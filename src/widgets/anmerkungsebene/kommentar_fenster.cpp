#include "widgets/anmerkungsebene/kommentar_fenster.h"

#include <cairo.h>

#include <algorithm>

#include "data/modell/anmerkungen/stempel_makros.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr int KOPF = 32;

// The annotation's colour laid thinly over the surface, and a text colour that can be read on it.
struct KopfFarben {
  uint32_t grund, schrift;
};
KopfFarben kopfFarben(Farbe farbe) {
  constexpr double anteil = 0.55;
  const uint32_t flaeche = Thema::farbe(Farbrolle::flaeche);
  uint32_t grund = 0xFF000000;
  double hell = 0;
  for (const auto& [ort, gewicht] : {std::pair{16, 0.3}, {8, 0.59}, {0, 0.11}}) {
    const double kanal = anteil * (farbe >> ort & 0xFF) + (1 - anteil) * (flaeche >> ort & 0xFF);
    grund |= uint32_t(kanal) << ort;
    hell += gewicht * kanal;
  }
  return {grund, hell > 120 ? 0xFF1B1B1B : 0xFFF5F5F5};
}

// "Kommentar – Ada, 03.03.2024 09:05"
std::string kommentarTitel(const Anmerkung& a) {
  std::string naeher = a.autor;
  if (const auto zeit = a.geaendert ? a.geaendert : a.erstellt)
    naeher += (naeher.empty() ? "" : ", ") + anmerkungsZeit(*zeit);
  if (naeher.empty()) return a.betreffWirksam();
  if (a.art == AnmerkungsArt::notiz && a.betreff.empty()) return tr("Kommentar – {0}", {naeher});
  return a.betreffWirksam() + " – " + naeher;
}

Knoten kopf(const KommentarFensterArt& art) {
  const KopfFarben farben = kopfFarben(art.anmerkung->farbe);
  const auto grund = [farben](cairo_t* c, double b, double h) {
    nehmen(c, farben.grund);
    abgerundet(c, 0, 0, b, h + 6, 6);
    cairo_fill(c);
  };
  const std::string titel = kommentarTitel(*art.anmerkung);
  const std::string farbe = farben.schrift == 0xFF1B1B1B ? "auf_hell" : "auf_dunkel";
  ZeigerArt ziehen;
  ziehen.schwelle = 1;
  ziehen.ziehAnfang = [](Zeiger) {};
  ziehen.ziehen = [f = art.beiZiehen](Zeiger z) { f(z.dx, z.dy); };
  ziehen.ziehEnde = [f = art.beiZiehenEnde](Zeiger) { f(); };
  ziehen.ziehAbbruch = [f = art.beiZiehenEnde] { f(); };
  return Schichten(
             {Malen(grund, farben.grund + 1UL),
              Zeile({Zeigerflaeche(Text(titel).klasse("klein fett " + farbe).rand(10, 8, 4, 8), std::move(ziehen))
                         .zeigerform(Zeigerform::verschieben)
                         .hinweis(titel)
                         .als("kf_kopf")
                         .dehnen(),
                     SymbolKnopf(
                         {.symbol = "schliessen", .hinweis = tr("Schließen"), .bei = art.beiSchliessen, .groesse = 16})
                         .klasse("klein " + farbe)
                         .rand(0, 0, 4, 0)
                         .als("kf_schliessen")})})
      .groesse(-1, KOPF);
}

Knoten antworten(const Anmerkung& a) {
  if (a.antworten.empty()) return nullptr;
  constexpr int hoechstens = 160;
  Kinder k;
  for (const Antwort& x : a.antworten) {
    const std::string wer = x.autor.empty() ? tr("Antwort") : x.autor;
    k.dazu(Text(wer + " · " + anmerkungsZeit(x.zeit)).klasse("winzig blass"));
    k.dazu(Text(x.text, {.umbruch = true}).klasse("klein").rand(0, 0, 0, 6));
  }
  return Rollen(Spalte(std::move(k), 1).rand(10, 2), {.maxHoehe = hoechstens}).als("kf_antworten_liste");
}

}  // namespace

Knoten KommentarFenster(KommentarFensterArt art) {
  const Anmerkung& a = *art.anmerkung;
  const Anker menue;
  const auto verlassen = [bei = art.beiEscape](const Taste& t) {
    if (t.wert != taste::escape) return false;
    bei();
    return true;
  };
  Kinder k{kopf(art), Feld({.steuerung = art.text,
                            .fokus = art.textFokus,
                            .platzhalter = tr("Text eingeben …"),
                            .mehrzeilig = true,
                            .zeilenMin = 2,
                            .zeilenMax = 6,
                            .tasten = verlassen})
                          .rand(10, 8)
                          .vorlesen(tr("Kommentar"))
                          .als("kf_text")};
  k.dazu(antworten(a));
  if (art.antwortOffen)
    k.dazu(
        Zeile({Eingabe({.steuerung = art.antwort,
                        .fokus = art.antwortFokus,
                        .platzhalter = tr("Antwort"),
                        .mehrzeilig = true,
                        .zeilenMin = 1,
                        .zeilenMax = 3,
                        .anfangsFokus = true,
                        .beiEnter = [f = art.beiSenden](std::string) { f(); },
                        .klein = true})
                   .als("kf_antwort")
                   .dehnen(),
               SymbolKnopf(
                   {.symbol = "antworten", .hinweis = tr("Antwort hinzufügen …"), .bei = art.beiSenden, .groesse = 18})
                   .als("kf_senden")},
              4)
            .rand(8, 2, 4, 6)
            .als("kf_antwortzeile"));
  k.dazu(Trenner());
  Kinder fuss;
  if (art.beiMenue)
    fuss.dazu(SymbolKnopf({.symbol = "mehr_senkrecht",
                           .hinweis = tr("Mehr"),
                           .bei =
                               [menue, f = art.beiMenue] {
                                 const Rechteck r = menue.imFenster().value_or(Rechteck{});
                                 f({r.x, r.y + r.h});
                               },
                           .groesse = 18})
                  .anker(menue)
                  .als("kf_menue"));
  fuss.dazu(Haken({.an = a.markiert, .bei = art.beiMarkiert})
                .hinweis(tr("Markiert"))
                .vorlesen(tr("Markiert"))
                .als("kf_markiert"));
  fuss.dazu(SymbolKnopf({.symbol = a.gesperrt ? "schloss" : "schloss_offen",
                         .hinweis = tr("Gesperrt"),
                         .bei = [f = art.beiGesperrt, an = a.gesperrt] { f(!an); },
                         .gewaehlt = a.gesperrt,
                         .groesse = 18})
                .als("kf_gesperrt"));
  fuss.dazu(Fueller());
  fuss.dazu(Knopf({.text = tr("Antwort"), .bei = art.beiAntwortOffen}).klasse("klein").als("kf_antworten"));
  k.dazu(Zeile(std::move(fuss), 2).rand(4, 2));
  return Spalte(std::move(k))
      .klasse("flaeche rahmen schatten kommentarfenster")
      .groesse(KOMMENTAR_FENSTER_BREITE, -1)
      .als("kommentarfenster");
}

}  // namespace ostrel
