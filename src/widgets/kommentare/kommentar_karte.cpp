/*
 * Builds the card of one comment as a tree of widgets: a coloured strip, a head, and below it
 * either a short preview or the text field, replies and foot. The card keeps no state: the entry,
 * the view settings, the controllers of the fields and the callbacks come with KommentarKartenArt,
 * and changes go back through those callbacks. Callbacks and painters outlive the builder, so they
 * capture copies of what they use and never the builder itself. Text from the document passes
 * through trefferMarkup() before it is used as markup, which escapes it and paints the hits.
 */
#include "widgets/kommentare/kommentar_karte.h"

#include <cairo.h>

#include "data/modell/anmerkungen/stempel_makros.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr int SYMBOL = 18;

// Colours of the theme are asked for while painting: it may change meanwhile.
Knoten symbol(const KommentarEintrag& e) {
  // Copies name and colour, because painting happens after the entry may be gone.
  const auto malen = [name = e.symbol, farbe = e.farbe](cairo_t* c, double, double) {
    symbolMalen(c, name, 0, 0, SYMBOL, farbe ? lesbar(*farbe) : Thema::farbe(Farbrolle::aufFlaecheBlass));
  };
  // The number is mixed from the symbol and the colour, the two things the painter has captured,
  // and | 1 keeps it from being 0.
  return Malen(malen, (std::hash<std::string>()(e.symbol) ^ e.farbe.value_or(1)) | 1)
      .groesse(SYMBOL, SYMBOL)
      .durchlaessig();
}

Knoten streifen(const KommentarKartenArt& art) {
  // With colours switched off in the view the strip is still there, in the theme's outline colour.
  const std::optional<Farbe> farbe = art.ansicht.farbe ? art.eintrag.farbe : std::nullopt;
  const auto malen = [farbe](cairo_t* c, double b, double h) {
    cairo_rectangle(c, 0, 0, b, h);
    cairo_clip(c);
    // Three times as wide as the strip and clipped to it: at a width of 4 the shape is 12 wide, so
    // its right corners fall outside and just the left ones look round.
    abgerundet(c, 0, 0, 3 * b, h, 5);
    nehmen(c, farbe.value_or(Thema::farbe(Farbrolle::umrissBlass)));
    cairo_fill(c);
  };
  // Adding 1 makes the value 1 when there is no colour. The UL widens the sum where long has 64
  // bits, so that 0xFFFFFFFF does not wrap to 0.
  return Malen(malen, farbe.value_or(0) + 1UL).groesse(4, -1);
}

// Lives for the length of one KommentarKarte() call, which is why it may hold references to its
// argument.
class Kartenbau {
  const KommentarKartenArt& a;
  const KommentarEintrag& e;
  // Declared after e on purpose: members are initialised in this order, and its value is read from
  // e.
  const std::string ort;  // ends the keys of all controls

 public:
  explicit Kartenbau(const KommentarKartenArt& art)
      : a(art), e(art.eintrag), ort(std::to_string(e.seite) + "_" + std::to_string(e.index)) {}

  Knoten bauen() const {
    Kinder k{kopf()};
    if (a.ansicht.kompakt) {
      // Trimmed first, so that a text of nothing but blanks gives no empty preview line.
      if (const std::string text = getrimmt(e.text); !text.empty())
        k.dazu(Text(trefferMarkup(text, a.suche), {.umbruch = true, .maxZeilen = 2, .markup = true})
                   .klasse("klein")
                   .rand(10, 0, 10, 8)
                   .als("vorschau"));
    } else {
      k.dazu(textfeld());
      k.dazu(antworten());
      if (a.karte.antwortOffen) k.dazu(antwortfeld());
      k.dazu(fuss());
    }
    return Zeile({streifen(a).hoch(), Spalte(std::move(k)).dehnen().oben()})
        .klasse("kommentarkarte")
        .klasseWenn(a.hervorgehoben, "gewaehlt");
  }

 private:
  // Gives no node for an empty text, so that the head has no blank lines. klasse and schluessel
  // differ by line, the painting of hits is the same.
  Knoten zeile(const std::string& text, const char* klasse, const char* schluessel) const {
    if (text.empty()) return nullptr;
    return Text(trefferMarkup(text, a.suche), {.markup = true}).klasse(klasse).als(schluessel);
  }

  // Author and date as far as the view wants them and the entry has them. The dash appears when
  // both are there; entries from other programs carry no date here, so theirs is the author in
  // brackets or nothing.
  std::string naeher() const {
    std::string aus = a.ansicht.autor && !e.autor.empty() ? "[" + e.autor + "]" : "";
    if (a.ansicht.datum && e.geaendert) aus += (aus.empty() ? "" : " – ") + anmerkungsZeit(*e.geaendert);
    return aus;
  }

  Knoten kopf() const {
    const Anker menue;
    // A subject equal to the kind is left out, as the line above already shows that word.
    Knoten betreff = a.ansicht.betreff && !e.betreff.empty() && e.betreff != e.art
                         ? Text("<i>" + trefferMarkup(e.betreff, a.suche) + "</i>", {.markup = true})
                               .klasse("klein")
                               .als("karte_betreff_" + ort)
                         : Knoten();
    Knoten status = a.ansicht.status && e.status != KommentarStatus::keiner
                        ? Text(tr("Status: {0}", {tr(bezeichnungVon(e.status))})).klasse("klein").als("status")
                        : Knoten();
    Knoten extern_ =
        e.fremde ? Text(tr("extern")).klasse("winzig blass").hinweis(tr("Aus einem anderen Programm")).als("extern")
                 : Knoten();
    Knoten zeilen = Spalte({zeile(e.art, "fett", "art"), std::move(betreff), zeile(naeher(), "klein blass", "naeher"),
                            zeile(e.messwert, "klein", "messwert"), std::move(status), std::move(extern_)});
    // Own and foreign comments are counted in separate lists, so page and index can coincide; the
    // prefix of the key tells them apart. The menu button's callback shares the anchor with the
    // button and asks it for its place when pressed, not when built.
    return Zeile(
        {Druck({.inhalt = Zeile({symbol(e).oben().rand(0, 1, 0, 0), std::move(zeilen).dehnen()}, 8).rand(8, 7, 0, 5),
                .bei = a.antippen,
                .text = e.art})
             .als((e.eigene ? "kommentar_" : "fremd_") + ort)
             .dehnen(),
         SymbolKnopf({.symbol = "mehr_senkrecht",
                      .hinweis = e.eigene ? tr("Kontextmenü der Anmerkung") : tr("Kommentar bearbeiten"),
                      .bei = [menue, f = a.menue] { f(menue.imFenster().value_or(Rechteck{})); },
                      .groesse = 18})
             .anker(menue)
             .als("karten_menue_" + ort)
             .aktiv(a.aenderbar)
             .oben()
             .rand(0, 4, 4, 0)});
  }

  // Escape leaves a field as everything else does: what was typed stays.
  std::function<bool(const Taste&)> verlassen() const {
    // Takes Escape without modifiers and reports it as handled; other keys are left to the field.
    return [weiter = a.verlassen](const Taste& t) {
      if (t.wert != taste::escape || t.mods) return false;
      weiter();
      return true;
    };
  }

  Knoten textfeld() const {
    // One of the two pointers is set, so the lock is read from whichever it is. A locked comment
    // shows its text but takes no typing.
    const bool offen = a.aenderbar && !(e.eigene ? e.eigene->gesperrt : e.fremde->gesperrt);
    // Controller and focus come from a.karte, so typed text does not depend on this short-lived
    // builder. The marks are worked out from the text in the field at that moment, in bytes, so
    // hits follow the typing.
    return Eingabe({.steuerung = a.karte.text,
                    .fokus = a.karte.textFokus,
                    .platzhalter = a.ansicht.platzhalter ? tr("Text eingeben …") : "",
                    .mehrzeilig = true,
                    .zeilenMin = 1,
                    .zeilenMax = 6,
                    .tasten = verlassen(),
                    .marken = [suche = a.suche](const std::string& text) { return trefferStellen(text, suche); },
                    .klein = true})
        .als("karten_text_" + ort)
        .aktiv(offen)
        .rand(8, 0, 8, 4);
  }

  Knoten antworten() const {
    if (e.antworten.empty()) return nullptr;
    return Spalte(jedes(e.antworten,
                        [&](const Antwort& x, int i) {
                          const std::string wer = x.autor.empty() ? tr("Antwort") : x.autor;
                          // The name goes through trefferMarkup() with an empty search: that
                          // escapes it without painting hits. The reply's own text is searched as
                          // usual.
                          return Text("<b>" + trefferMarkup(wer + ": ", "") + "</b>" + trefferMarkup(x.text, a.suche),
                                      {.umbruch = true, .markup = true})
                              .klasse("klein")
                              .als("antwort_" + std::to_string(i));
                        }),
                  3)
        .rand(18, 2, 10, 4)
        .als("antworten");
  }

  // Enter does the same as Escape here: it calls a.verlassen and ignores the text passed along,
  // which is in the controller anyway.
  Knoten antwortfeld() const {
    return Eingabe({.steuerung = a.karte.antwort,
                    .fokus = a.karte.antwortFokus,
                    .platzhalter = tr("Antwort eingeben …"),
                    .mehrzeilig = true,
                    .zeilenMin = 1,
                    .zeilenMax = 4,
                    .beiEnter = [weiter = a.verlassen](std::string) { weiter(); },
                    .tasten = verlassen(),
                    .klein = true})
        .als("karten_antwort_" + ort)
        .rand(18, 2, 8, 4);
  }

  // Tick and lock exist for own annotations; a comment from another program gets the reply button
  // alone. The whole row is disabled together when the document may not be changed.
  Knoten fuss() const {
    Kinder k;
    if (e.eigene) {
      const bool zu = e.eigene->gesperrt;
      // The new value of the tick is dropped, so beiMarkiert has to work out the change from the
      // comment itself.
      k.dazu(Haken({.an = e.markiert, .bei = [f = a.beiMarkiert](bool) { f(); }})
                 .hinweis(tr("Markiert"))
                 .vorlesen(tr("Markiert"))
                 .als("karten_markiert_" + ort));
      k.dazu(SymbolKnopf({.symbol = zu ? "schloss" : "schloss_offen",
                          .hinweis = zu ? tr("Gesperrt") : tr("Nicht gesperrt"),
                          .bei = a.beiGesperrt,
                          .gewaehlt = zu,
                          .groesse = 16})
                 .als("karten_gesperrt_" + ort));
    }
    // Takes up the free space and so pushes the reply button to the right end.
    k.dazu(Fueller());
    k.dazu(Knopf({.text = tr("Antwort"), .bei = a.beiAntwort}).klasse("klein").als("karten_antwort_knopf_" + ort));
    return Zeile(std::move(k), 2).rand(4, 0, 4, 4).aktiv(a.aenderbar).als("fuss");
  }
};

}  // namespace

Knoten KommentarKarte(const KommentarKartenArt& art) { return Kartenbau(art).bauen(); }

}  // namespace ostrel
