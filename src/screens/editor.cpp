#include "screens/editor.h"

#include <cairo.h>

#include <map>

#include "app/datei_dialoge.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr double PUNKT = 96.0 / 72;  // pixels for each point at actual size

// One page as a picture.
struct SeitenEingaben {
  PdfPagePtr seite;
};
class SeitenBild : public ZustandMit<SeitenEingaben> {
  std::optional<PdfImage> _bild;

  void start() override { starten(laden()); }

  Aufgabe<> laden() {
    const PdfPagePtr seite = ein().seite;
    const double f = PUNKT * Fenster::pixelFaktor();
    auto bild = co_await seite->render(
        {.fullWidth = seite->width() * f, .fullHeight = seite->height() * f, .premultiplied = true});
    if (gezeigt()) neuBauen([&] { _bild = std::move(bild); });
  }

  Knoten bauen() override {
    const auto malen = [bild = _bild](cairo_t* c, double b, double h) {
      nehmen(c, 0xffffffff);
      cairo_paint(c);
      if (!bild) return;
      cairo_surface_t* s = cairo_image_surface_create_for_data(bild->pixels.get(), CAIRO_FORMAT_ARGB32, bild->width,
                                                               bild->height, static_cast<int>(bild->stride()));
      cairo_scale(c, b / bild->width, h / bild->height);
      cairo_set_source_surface(c, s, 0, 0);
      cairo_paint(c);
      cairo_surface_destroy(s);
    };
    return Malen(malen, _bild ? 2 : 1)
        .groesse(static_cast<int>(ein().seite->width() * PUNKT), static_cast<int>(ein().seite->height() * PUNKT));
  }
};

class PdfEditorZustand : public ZustandMit<EditorEingaben> {
  PdfBearbeitung& dokument() const { return *ein().bearbeitung; }

  void start() override {
    EditorAktionen a;
    a.speichern = [this] { return speichern(false); };
    a.speichernUnter = [this] { return speichern(true); };
    ein().anmelden(std::move(a));
  }
  void ende() override { ein().anmelden(std::nullopt); }

  Aufgabe<> speichern(bool unter) {
    try {
      auto pfad = dokument().pfad;
      if (unter || !pfad) pfad = co_await pdfZielWaehlen(dokument().name);
      if (!pfad) co_return;
      const Bytes pdf = co_await SpeicherVorgaenge::beobachten(dokument().speichern());
      co_await dateiUeberschreiben(*pfad, pdf);
      dokument().pfad = pfad;
      dokument().alsGespeichertMerken();
      ein().beiAenderung();
      meldungZeigen(tr("Gespeichert"));
    } catch (const std::exception&) {
      FehlerProtokoll::schreiben(std::current_exception(), "Editor");
      meldungZeigen(tr("Speichern nicht möglich: {0}", {fehlerText()}));
    }
  }

  Knoten bauen() override {
    if (!ein().wach) return Spalte({}).voll();
    const auto seiten = dokument().seiten();
    return Liste({.anzahl = static_cast<int>(seiten.size()),
                  .bauer =
                      [seiten](int i) {
                        return Spalte({teil<SeitenBild>({seiten[static_cast<size_t>(i)]}).mitte()}).rand(12);
                      },
                  .schluessel = [](int i) { return "seite_" + std::to_string(i + 1); },
                  .hoehe = [seiten](int i) { return int(seiten[static_cast<size_t>(i)]->height() * PUNKT) + 24; }})
        .als("seiten")
        .klasse("arbeitsflaeche")
        .voll();
  }
};

}  // namespace

Knoten PdfEditor(EditorEingaben eingaben) { return teil<PdfEditorZustand>(std::move(eingaben)); }

}  // namespace ostrel
