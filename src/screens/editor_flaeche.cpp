/*
 * Lays out the pages of one document, their panels and an optional second view in the room that is
 * available. The measured width decides between panels beside and panels over the pages, and is
 * reported to the context after the picture. The main viewer draws the live document with the
 * layers of the editor's parts. The second viewer shows a separately rendered copy, which is made
 * anew once the document has been quiet for a moment. Choices of the user live in the context's
 * ansicht, and the copy and its progress in the state here.
 */
#include "screens/editor_flaeche.h"

#include <cairo.h>

#include <algorithm>

#include "data/dokument/verdecktes.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "engine/dokument.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/tastatur.h"
#include "oberflaeche/thema.h"
#include "screens/editor.h"
#include "ui/link_oeffnen.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/ansicht/zoom_ebene.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/ausgabe.h"

namespace ostrel {
namespace {

constexpr int BREIT = 700, SCHMAL = 600, GRIFF = 14, LEISTE = 260, LEISTE_MIN = 160, EIGENSCHAFTEN = 300,
              EIGENSCHAFTEN_SCHMAL = 320;
constexpr size_t SPEICHER_ZWEITER = 104'857'600;

// Squares below the pages, seen where they have no paper.
class Transparenzgitter : public SeitenEbene {
  void malenDarunter(cairo_t* c, const SeitenAnsicht& s) override {
    constexpr double feld = 4;
    nehmen(c, 0xFFFFFFFF);
    cairo_rectangle(c, 0, 0, s.rechteck.b, s.rechteck.h);
    cairo_fill(c);
    cairo_surface_t* kachel = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 2, 2);
    auto* punkte = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(kachel));
    // The stride is in bytes and a pixel takes four, so this is the step from one row to the next.
    // With a stride of 8 it is 2: pixels 0 and 3 become white, 1 and 2 grey, which makes a
    // chequerboard.
    const int zeile = cairo_image_surface_get_stride(kachel) / 4;
    punkte[0] = punkte[zeile + 1] = 0xFFFFFF;
    punkte[1] = punkte[zeile] = 0xDDDDDD;
    // Cairo has to be told that the pixels were written past it, or it may draw from an older
    // state.
    cairo_surface_mark_dirty(kachel);
    cairo_pattern_t* muster = cairo_pattern_create_for_surface(kachel);
    cairo_pattern_set_extend(muster, CAIRO_EXTEND_REPEAT);
    // Without this filter the enlarged squares would have blurred edges.
    cairo_pattern_set_filter(muster, CAIRO_FILTER_NEAREST);
    cairo_matrix_t klein;
    // A pattern matrix leads from the drawing to the pattern, so a scale of 1/4 makes each tile
    // pixel 4 units wide. At x = 8 the pattern is at 2, where the tile begins again.
    cairo_matrix_init_scale(&klein, 1 / feld, 1 / feld);
    cairo_pattern_set_matrix(muster, &klein);
    cairo_set_source(c, muster);
    cairo_rectangle(c, 0, 0, s.rechteck.b, s.rechteck.h);
    cairo_fill(c);
    // The context holds its own reference to the pattern, and the pattern one to the surface.
    // These calls give back only the references taken here.
    cairo_pattern_destroy(muster);
    cairo_surface_destroy(kachel);
  }
};

struct Eingaben {
  EditorPtr editor;
};
class FlaechenZustand : public ZustandMit<Eingaben> {
  struct Kopie {  // what it was made of
    SeitenStand stand;
    int ebenen = 0;
    bool ohneKommentare = false;
    bool operator==(const Kopie&) const = default;
  };
  const Anker _betrachter;
  const std::shared_ptr<SeitenEbene> _gitter = std::make_shared<Transparenzgitter>();
  bool _schonBereit = false;
  int _griffStart = 0;
  std::shared_ptr<PdfDocument> _kopiert;
  std::vector<std::shared_ptr<const void>> _kopieAussehen;
  Kopie _kopie;
  // True from the request for a copy until kopieren() has caught up, so that rebuilds in between
  // do not start a second run.
  bool _kopiertGerade = false;

  EditorKontext& e() const { return *ein().editor; }
  const EditorAnsicht& a() const { return e().ansicht; }

  // ---------------------------------------------------------------- viewers

  BetrachterArt gemeinsam(const BetrachterSteuerung& steuerung) const {
    // The settings that both viewers share; haupt() and zweite() add their own or override some.
    // The copy callback holds the editor weakly and does nothing once it is gone.
    return {
        .steuerung = steuerung,
        .seiten = e().anzeige->seiten(),
        .aussehen = e().anzeige->aussehen(),
        .blaetter = e().anzeige->blaetter(),
        .layout = a().layout,
        .drehung = a().drehung,
        .duenneLinien = a().duenneLinien,
        .textWaehlbar = e().bearbeitung->rechte().kopieren,
        .radTempo = Einstellungen::instanz().mausradTempo,
        .beschriftung = [b = e().bearbeitung](
                            int seite) { return seite < b->seitenzahl() ? b->beschriftungVon(seite) : std::nullopt; },
        .decke = [d = e().bearbeitung,
                  ohne = a().kommentareAus](int seite) { return ohne ? nullptr : deckeAuf(*d, seite); },
        .beiKopie = [editor = std::weak_ptr(ein().editor)](const std::vector<PdfPageTextRange>& t) {
          if (const EditorPtr da = editor.lock()) vorgemerktesKopiert(*da, t);
        }};
  }

  Knoten haupt() {
    BetrachterArt b = gemeinsam(e().betrachter);

    // The grid goes in before the layers of the parts, and the viewer's own paper is switched off
    // below, since it would cover the squares.
    if (a().transparenzgitter) b.ebenen.push_back(_gitter);
    for (const auto& t : e().teile())
      for (const auto& ebene : t->ebenen()) b.ebenen.push_back(ebene);
    b.suche = e().suche;
    b.dunkel = Einstellungen::instanz().nachtmodus;
    b.papier = !a().transparenzgitter;
    // Form fields stay visible when the comments are hidden.
    if (a().kommentareAus) b.anmerkungen = PdfAnnotationRenderingMode::forms;
    b.lupe = a().lupe;
    const EditorPtr editor = ein().editor;
    b.beiBereit = [this] {
      // The parts hear of readiness once in the life of this state, even if the viewer reports it
      // again.
      if (std::exchange(_schonBereit, true)) return;
      for (const auto& t : std::vector(e().teile())) t->bereit();
      // Keys go to the pages at once, not to what was pressed before.
      if (ein().editor == vordererEditor() && !Tastatur::instanz().textfeldAktiv()) e().betrachter.fokusNehmen();
    };
    b.beiSeite = [editor](int) { editor->seitenMelder.melden(); };
    b.beiSprung = [editor] { editor->ansichtMerken(); };
    b.beiVerweis = [editor](PdfLink link) { return folgen(editor, std::move(link)); };
    if (e().kontextmenue) b.beiKontextmenue = e().kontextmenue;
    return Betrachter(std::move(b)).als("betrachter");
  }

  static Aufgabe<> folgen(EditorPtr e, PdfLink link) {
    // A handler set in the context takes the link over completely; the handling below is for when
    // there is none.
    if (e->verweis) co_return co_await e->verweis(std::move(link));
    if (link.dest) {
      // The view is remembered before the jump, while the old place is still the current one.
      e->ansichtMerken();
      e->betrachter.gehZuZiel(*link.dest);
    } else if (link.url) {
      co_await linkOeffnen(*link.url);
    }
  }

  // The second view has none of our layers: it shows a copy with all that they draw.
  Kopie jetzigeKopie() const {
    return {e().bearbeitung->stand(), e().bearbeitung->staende().ebenen, a().kommentareAus};
  }

  Aufgabe<> kopieren() {
    constexpr int ruhe = 300;  // who types or draws is not to wait for it
    // Each round notes the state, waits, and begins again if it has changed meanwhile. With edits
    // at 200 and 400 ms, the rounds from 0 and 300 are dropped, and the one from 600 makes the
    // copy at 900.
    for (Kopie gemeint; gezeigt() && a().geteilt && _kopie != (gemeint = jetzigeKopie());) {
      co_await warte(ruhe);
      if (!gezeigt() || gemeint != jetzigeKopie()) continue;
      std::shared_ptr<PdfDocument> neu;
      try {
        neu = co_await PdfDocument::openData(co_await e().bearbeitung->gezeigt(sichtwahl(e())));
      } catch (const std::exception&) {  // then it keeps what it has
        FehlerProtokoll::schreiben(std::current_exception(), "Geteilte Ansicht");
      }
      if (!gezeigt()) co_return;
      // The state is noted even when the copy failed, so that the same state is not tried again
      // without end.
      _kopie = gemeint;
      if (!neu) continue;
      neu->seitenHalten = true;
      neuBauen([&] {
        _kopiert = neu;
        // The list gets one entry for each page of the new copy, because zweite() hands both to
        // the viewer together.
        _kopieAussehen.clear();
        for (size_t i = 0; i < neu->pages().size(); ++i) _kopieAussehen.push_back(std::make_shared<char>());
      });
    }
    _kopiertGerade = false;
  }

  Knoten zweite() {
    BetrachterArt b = gemeinsam(e().zweiter);
    // This runs during a build, so the copying starts after the picture. The callback owns this
    // state until then, and the flag is set only when the copy is out of date.
    if (_kopie != jetzigeKopie() && !std::exchange(_kopiertGerade, true))
      nachBild([halter = shared_from_this(), this] { starten(kopieren()); });
    // A copy with another number of pages is not used. If one of five pages was deleted, the old
    // copy still has five, and the live four are shown until the new copy is there.
    if (_kopiert && _kopiert->pages().size() == b.seiten.size()) {
      b.seiten = _kopiert->pages();
      b.aussehen = _kopieAussehen;
    }
    b.tastenImmer = false;
    b.verweise = false;
    b.speicher = SPEICHER_ZWEITER;
    return Betrachter(std::move(b)).als("zweite_ansicht");
  }

  Knoten seiten(int breite, int hoehe) {
    // The viewer keeps its element, whatever stands around it.
    Knoten erste = Schichten(
        {haupt().umzug(_betrachter).voll(), a().zoomWerkzeug ? ZoomEbene(ein().editor).als("zoom") : Knoten()});
    if (!a().geteilt) return erste;
    // An area of 1000 by 800 is split side by side, as 1000 exceeds 960; one of 900 by 800 is
    // split one above the other.
    const bool nebeneinander = breite > 1.2 * hoehe;
    const Knoten trenner = Spalte({}).klasse("trenner").groesse(nebeneinander ? 4 : -1, nebeneinander ? -1 : 4);
    if (nebeneinander)
      return Zeile({std::move(erste).dehnen().hoch(), Knoten(trenner).hoch(), zweite().dehnen().hoch()});
    return Spalte({std::move(erste).hoch(), trenner, zweite().hoch()});
  }

  // ---------------------------------------------------------------- panels

  // The strip by which the side bar is made wider.
  Knoten griff(int jetzt, int groesste) {
    const auto malen = [](cairo_t* c, double b, double h) {
      abgerundet(c, b / 2 - 2, h / 2 - 20, 4, 40, 2);
      Thema::nehmen(c, Farbrolle::umriss);
      cairo_fill(c);
    };
    ZeigerArt art;
    art.achse = Achse::waagrecht;
    art.schwelle = 1;
    // Dragging rebuilds the strip with a new jetzt, so the width at the start is kept in the state
    // and the whole distance added to it. From 260, a pull of 50 gives 310, and one of -150 stops
    // at 160.
    art.ziehAnfang = [this, jetzt](Zeiger) { _griffStart = jetzt; };
    art.ziehen = [this, groesste](Zeiger z) {
      e().neu([&] { e().ansicht.seitenleisteBreite = std::clamp(_griffStart + int(z.dx), LEISTE_MIN, groesste); });
    };
    return Zeigerflaeche(Malen(malen, size_t(Thema::stand()) + 1), std::move(art))
        .groesse(GRIFF, -1)
        .klasse("tief")
        .zeigerform(Zeigerform::breite)
        .als("leistengriff");
  }

  Knoten bauenFuer(int breite, int hoehe) {
    const bool breit = breite >= BREIT, schmal = breite < SCHMAL;
    if (breit != a().breit || schmal != a().schmal) {
      // A change of the context causes a rebuild, so it waits until this build is done. On the
      // next pass the values agree and nothing more is reported. Widths from 600 to 699 are
      // neither breit nor schmal.
      nachBild([editor = ein().editor, breit, schmal] {
        editor->neu([&] {
          editor->ansicht.breit = breit;
          editor->ansicht.schmal = schmal;
        });
      });
    }
    if (a().lesemodus) return seiten(breite, hoehe);

    Knoten rechts = a().eigenschaftenOffen ? e().platz(EditorPlatz::eigenschaften) : Knoten();
    // Until the user has chosen, the side bar is open only where it fits beside the pages.
    const bool leisteDa = a().seitenleisteGewaehlt.value_or(breit);
    Knoten links = leisteDa ? e().platz(EditorPlatz::seitenleiste) : Knoten();
    // std::clamp needs a lower bound that is not above the upper one. At a width of 150, eight
    // tenths would be 120, so the maximum is raised to 160.
    const int groesste = std::max(LEISTE_MIN, breite * 8 / 10);
    const int vorgabe = breit ? int(LEISTE * std::max(1.0, Fenster::textFaktor())) : breite * 7 / 10;
    const int leiste = std::clamp(a().seitenleisteBreite.value_or(vorgabe), LEISTE_MIN, groesste);
    const int eigenschaften = breit ? EIGENSCHAFTEN : std::min(EIGENSCHAFTEN_SCHMAL, breite * 85 / 100);
    // Only panels beside the pages take width from them. At 1000 with a side bar of 260, its strip
    // of 14 and properties of 300, 426 remain; panels that lie over the pages leave the full
    // width.
    const int mitte = breite - (links && breit ? leiste + GRIFF : 0) - (rechts && breit ? eigenschaften : 0);

    const auto rahmen = [](Knoten inhalt, const char* name, int b) {
      return Spalte({std::move(inhalt).hoch()}).klasse("tief").groesse(b, -1).als(name);
    };
    if (breit)
      return Zeile(
          {links ? rahmen(links, "seitenleiste_rahmen", leiste).hoch() : Knoten(),
           links ? griff(leiste, groesste).hoch() : Knoten(), seiten(mitte, hoehe).als("seiten").dehnen().hoch(),
           rechts ? rahmen(rechts, "eigenschaften_rahmen", eigenschaften).klasse("linie_links").hoch() : Knoten()});
    // The panels come after the pages in the stack and so lie above them.
    return Schichten({seiten(mitte, hoehe).als("seiten"),
                      links
                          ? Zeile({rahmen(links, "seitenleiste_rahmen", leiste).hoch(), griff(leiste, groesste).hoch()})
                                .klasse("schatten")
                                .platz({.links = 0, .oben = 0, .unten = 0})
                                .als("ueber_links")
                          : Knoten(),
                      rechts ? rahmen(rechts, "eigenschaften_rahmen", eigenschaften)
                                   .klasse("schatten")
                                   .platz({.oben = 0, .rechts = 0, .unten = 0})
                             : Knoten()});
  }

  Knoten bauen() override {
    // The arrangement depends on the room, so the content is built only when MitPlatz calls with
    // the measured size.
    return MitPlatz([this](int breite, int hoehe) { return bauenFuer(breite, hoehe); });
  }
};

}  // namespace

Knoten EditorFlaeche(EditorPtr editor) { return teil<FlaechenZustand>({std::move(editor)}); }

}  // namespace ostrel
