/*
 * Shows a copy of the document as full-screen slides. zeigen collects the redaction rectangles,
 * the transitions and a PdfDocument of its own, and hands them to PraesentationSeite, which
 * disposes of the document in ende. Keys, taps and drags only move _wunsch; laden draws pages in
 * the background until _seite has caught up, and buehne blends the previous picture into the new
 * one. Drawing takes time, so laden and schaerfen check gezeigt() before they store a picture.
 */
#include "widgets/ansicht/praesentation.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "oberflaeche/wachhalten.h"
#include "oberflaeche/zeiger.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/malen/seiten_lage.h"

namespace ostrel {
namespace {

constexpr int ZEIGEN_MS = 2000, LAENGSTE_MS = 5000;
// DPI limits how finely a page is drawn, WISCHEN keeps small drags from turning it.
constexpr double DPI = 200, WISCHEN = 60;  // pixels: a drag that turns the page

// After a successful render flaeche draws straight from the memory in bild, without a copy, so the
// two must be kept and passed on together. If rendering failed, bild is empty and the surface has
// memory of its own.
struct Seitenbild {
  std::shared_ptr<cairo_surface_t> flaeche;
  PdfImage bild;  // owns the pixels
};

// malen reads schwarz without a bounds check, so it needs one entry per page, even an empty one.
// uebergaenge may be shorter; buehne checks that.
struct Eingaben {
  std::shared_ptr<PdfDocument> dokument;
  std::vector<std::vector<PdfRechteck>> schwarz;  // by page: marked for redaction, but not redacted yet
  int seite = 0;
  std::vector<Seitenuebergang> uebergaenge;  // by page
  Ausgang<bool> aus;
};

// Never fails because of an unreadable file: the pages read before the error keep their
// transitions, and the later ones are absent from the list.
std::vector<Seitenuebergang> uebergaengeIn(const Bytes& pdf) {
  std::vector<Seitenuebergang> aus;
  try {
    const PdfDatei datei(pdf);
    for (const PdfSeite& s : datei.seiten()) aus.push_back(seitenuebergangLesen(datei, s));
  } catch (const std::exception&) {  // the engine reads more than we do: pages change at once then
  }
  return aus;
}

class PraesentationSeite : public ZustandMit<Eingaben> {
  // _seite is the page on show, -1 until the first one is drawn; _wunsch is the page asked for.
  // _schritt grows with each newly shown page and drives the glide, _richtung is 1 or -1, and _uhr
  // is the timer that hides the controls.
  int _seite = -1, _wunsch = 0, _richtung = 1, _schritt = 0, _uhr = 0;
  bool _anzeige = true, _warVollbild = false;
  std::pair<int, int> _fuer;  // the window that pictures are made for
  Seitenbild _alt, _neu;
  Wachhalten _wach{tr("Präsentation (Vollbild)")};

  int anzahl() const { return int(ein().dokument->pages().size()); }

  void start() override {
    _warVollbild = Fenster::imVollbild();
    Fenster::vollbild(true);
    // The inner max keeps the upper bound at 0 for a document without pages; std::clamp must not
    // get an upper bound below the lower one.
    _wunsch = std::clamp(ein().seite, 0, std::max(0, anzahl() - 1));
    starten(laden());
  }
  void ende() override {
    // The timer's callback holds a bare this, so it has to go before the state does.
    Schleife::instanz().weg(_uhr);
    Fenster::vollbild(_warVollbild);
    // The document is passed as a parameter, which the coroutine keeps for itself. It therefore
    // lives until dispose has finished, even if this state is gone by then.
    starten([](std::shared_ptr<PdfDocument> d) -> Aufgabe<> { co_await d->dispose(); }(ein().dokument));
  }

  // The page as large as the screen shows it. One that cannot be drawn stays white.
  Aufgabe<Seitenbild> malen(int seite) {
    const PdfPagePtr p = ein().dokument->pages()[size_t(seite)];
    _fuer = Fenster::groesse();
    const auto [breite, hoehe] = _fuer;
    // The smallest of three limits: window width, window height and DPI. A page of 595 x 842 in a
    // window of 1920 x 1080 gives 3.23, 1.28 and 2.78, so the height decides and the picture is
    // 763 x 1080 at a pixel factor of 1. The pixel factor is applied after the DPI limit and can
    // exceed it.
    const double faktor = std::min({breite / p->width(), hoehe / p->height(), DPI / 72}) * Fenster::pixelFaktor();
    const double b = std::max(1.0, std::round(p->width() * faktor)),
                 h = std::max(1.0, std::round(p->height() * faktor));
    Seitenbild s;
    if (auto bild = co_await p->render({.fullWidth = b, .fullHeight = h, .premultiplied = true}))
      s.bild = std::move(*bild);
    // The renderer's own size wins over the one asked for, because the row length passed to cairo,
    // pb * 4, must match the pixels in memory.
    const int pb = s.bild.width ? s.bild.width : int(b), ph = s.bild.height ? s.bild.height : int(h);
    s.flaeche.reset(s.bild.pixels
                        ? cairo_image_surface_create_for_data(s.bild.pixels.get(), CAIRO_FORMAT_RGB24, pb, ph, pb * 4)
                        : cairo_image_surface_create(CAIRO_FORMAT_RGB24, pb, ph),
                    cairo_surface_destroy);
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> c(cairo_create(s.flaeche.get()), cairo_destroy);
    if (!s.bild.pixels) {
      nehmen(c.get(), 0xffffffff);
      cairo_paint(c.get());
    }
    // Puts the page at the origin with pb / width pixels per page unit, so zuBildschirm gives
    // positions on this surface and not on the screen.
    const SeitenAnsicht lage{
        .index = seite, .seite = p, .rechteck = {0, 0, double(pb), double(ph)}, .faktor = pb / p->width()};
    // The pending redactions are painted into the picture itself, so they slide and fade with the
    // page during a transition.
    nehmen(c.get(), 0xff000000);
    for (const PdfRechteck& r : ein().schwarz[size_t(seite)]) {
      const Rechteck k = zuBildschirm(r, lage);
      cairo_rectangle(c.get(), k.x, k.y, k.b, k.h);
      cairo_fill(c.get());
    }
    co_return s;
  }

  // One at a time; whoever goes on quickly sees only the last.
  Aufgabe<> laden() {
    // _wunsch may move on while malen is waiting, so it is compared again after each picture. With
    // page 0 on show, three quick steps start page 1 and raise _wunsch to 3; once 1 is done, 3 is
    // drawn and 2 is left out.
    while (gezeigt() && _wunsch != _seite && anzahl() > 0) {
      const int seite = _wunsch;
      auto bild = co_await malen(seite);
      if (!gezeigt()) co_return;
      neuBauen([&] {
        _alt = std::exchange(_neu, std::move(bild));
        _seite = seite;
        ++_schritt;
      });
      kurzZeigen();
    }
  }

  // The window grows only after the first page was drawn for it.
  void nachmessen() {
    // buehne calls this on each paint. It does nothing while another page is wanted, since malen
    // measures the window itself for that one.
    if (Fenster::groesse() == _fuer || _seite < 0 || _seite != _wunsch) return;
    // Noted before the new picture exists, otherwise each paint until then would order another
    // one.
    _fuer = Fenster::groesse();
    // Put off because the call comes from the middle of painting. The state may be gone by the
    // time it runs, hence the weak pointer.
    Schleife::instanz().spaeter([ich = weak_from_this(), this] {
      if (ich.lock() && gezeigt()) starten(schaerfen(_seite));
    });
  }
  // Swaps only _neu and leaves _alt and _schritt alone, so the sharper picture appears without a
  // transition. It is dropped if the page has changed meanwhile.
  Aufgabe<> schaerfen(int seite) {
    auto bild = co_await malen(seite);
    if (gezeigt() && seite == _seite) neuBauen([&] { _neu = std::move(bild); });
  }

  void gehen(int schritt) {
    if (anzahl() == 0) return;
    _richtung = schritt < 0 ? -1 : 1;
    // Compared before _wunsch moves: if a different page was already wanted, the running loop in
    // laden picks up the new wish and needs no second start.
    const bool ruht = _wunsch == _seite;
    _wunsch = std::clamp(_wunsch + schritt, 0, anzahl() - 1);
    if (ruht && _wunsch != _seite) starten(laden());
    kurzZeigen();
  }

  // The old timer is removed first, so the two seconds count from the latest step and not from an
  // earlier one.
  void kurzZeigen() {
    neuBauen([this] { _anzeige = true; });
    Schleife::instanz().weg(_uhr);
    _uhr = Schleife::instanz().in(ZEIGEN_MS, [this] { neuBauen([this] { _anzeige = false; }); });
  }

  // Reacts to the press and not to the release; the result tells whether the key was used.
  bool taste(const Taste& t) {
    if (!t.unten) return false;
    switch (t.wert) {
      case taste::rechts:
      case taste::unten:
      case taste::bildAb:
      case taste::leer:
      case taste::enter:
        gehen(1);
        return true;
      case taste::links:
      case taste::oben:
      case taste::bildAuf:
      case taste::rueck:
        gehen(-1);
        return true;
      // A step of the whole page count is cut off by the clamp in gehen: from index 4 of 10 pages,
      // 4 - 10 = -6 becomes 0.
      case taste::pos1:
        gehen(-anzahl());
        return true;
      case taste::ende:
        gehen(anzahl());
        return true;
      case taste::escape:
        ein().aus.abbrechen();
        return true;
      default:
        return false;
    }
  }

  // Scales the picture to fit b x h without distortion and centres it, moved sideways by dx. A
  // surface of 800 x 1000 in 1920 x 1080 gets the factor 1.08, is 864 wide and starts at 528.
  static void einpassen(cairo_t* c, const Seitenbild& s, double b, double h, double dx, double deckung) {
    if (!s.flaeche || deckung <= 0) return;
    const double sb = cairo_image_surface_get_width(s.flaeche.get()),
                 sh = cairo_image_surface_get_height(s.flaeche.get());
    const double faktor = std::min(b / sb, h / sh);
    cairo_save(c);
    cairo_translate(c, dx + (b - sb * faktor) / 2, (h - sh * faktor) / 2);
    cairo_scale(c, faktor, faktor);
    cairo_set_source_surface(c, s.flaeche.get(), 0, 0);
    cairo_paint_with_alpha(c, deckung);
    cairo_restore(c);
  }

  Knoten buehne() {
    const auto& alle = ein().uebergaenge;
    const Seitenuebergang uebergang =
        _seite >= 0 && size_t(_seite) < alle.size() ? alle[size_t(_seite)] : Seitenuebergang{};
    const std::string& stil = uebergang.stil;
    // These four styles share one sideways push; the others that take time cross-fade.
    const bool schiebt = stil == "Push" || stil == "Wipe" || stil == "Split" || stil == "Box";
    // No style or "R" changes at once. Otherwise the duration is turned into milliseconds and
    // capped: 1.5 gives 1500, 20 gives 5000.
    const int ms =
        stil.empty() || stil == "R" ? 0 : int(std::clamp(std::round(uebergang.dauer * 1000), 0.0, double(LAENGSTE_MS)));
    const std::string schluessel = "praesentation_" + std::to_string(_seite + 1);
    // Pictures, step and direction are captured as copies, so a glide under way keeps what it
    // began with when laden replaces the members.
    return Gleitend(_schritt, ms, [=, alt = _alt, neu = _neu, schritt = _schritt, richtung = _richtung](double wert) {
      // The share of the transition that is done: step 3 at a value of 2.25 gives 0.25. Going
      // forward in a window 1000 wide, the old page then stands at -250 and the new one at 750,
      // edge to edge; in a cross-fade they have 0.75 and 0.25 opacity.
      const double t = std::clamp(1 - (schritt - wert), 0.0, 1.0);
      return Malen([=, ich = weak_from_this(), this](cairo_t* c, double b, double h) {
               if (ich.lock()) nachmessen();
               nehmen(c, 0xff000000);
               cairo_paint(c);
               if (t < 1) einpassen(c, alt, b, h, schiebt ? -richtung * b * t : 0, schiebt ? 1 : 1 - t);
               einpassen(c, neu, b, h, schiebt ? richtung * b * (1 - t) : 0, schiebt ? 1 : t);
             })
          .als(schluessel);
    });
  }

  Knoten bauen() override {
    const double breite = Fenster::groesse().first;
    Kinder k(
        Zeigerflaeche(buehne(), {.tipp = [this, breite](const Zeiger& z) { gehen(z.fenster.x < breite / 3 ? -1 : 1); },
                                 .ziehEnde =
                                     [this](const Zeiger& z) {
                                       if (std::abs(z.dx) > WISCHEN) gehen(z.dx > 0 ? -1 : 1);
                                     }})
            .als("buehne"));  // stays: a new one would not glide
    if (_seite < 0) k.dazu(Kreisel(32).mitte().als("laedt"));
    if (_anzeige) {
      k.dazu(SymbolKnopf({.symbol = "schliessen",
                          .hinweis = tr("Präsentation beenden (Esc)"),
                          .bei = [aus = ein().aus] { aus.abbrechen(); }})
                 .klasse("auf_schwarz")
                 .als("praesentation_ende")
                 .platz({.links = 16, .oben = 16}));
      if (_seite >= 0)
        k.dazu(Text(tr("{0} / {1}", {std::to_string(_seite + 1), std::to_string(anzahl())}))
                   .klasse("auf_schwarz")
                   .als("praesentation_seite")
                   .platz({.rechts = 16, .unten = 16}));
    }
    return Schichten(std::move(k)).voll().tasten([this](const Taste& t) { return taste(t); });
  }
};

}  // namespace

std::vector<Befehl> PraesentationsTeil::befehle() {
  return {{.id = "praesentation",
           .symbol = "praesentation",
           .titel = trSpaeter("Präsentation (Vollbild)"),
           .aktion = [this] { return zeigen(); }}};
}

Aufgabe<> PraesentationsTeil::zeigen() {
  Eingaben ein{.seite = e->seitenIndex()};
  const bool gut = co_await e->ausfuehren([&]() -> Aufgabe<> {
    // Each page gets its list before its annotations are looked at, so the index in schwarz stays
    // the page index even where nothing is marked.
    for (const SeitenEintragPtr& s : e->bearbeitung->eintraege()) {
      auto& schwarz = ein.schwarz.emplace_back();
      for (const AnmerkungPtr& a : s->anmerkungen)
        if (a->art == AnmerkungsArt::schwaerzung)
          for (const PdfRechteck& r : a->markierungsRechtecke()) schwarz.push_back(r);
    }
    const Bytes pdf = co_await e->bearbeitung->gezeigt(sichtwahl(*e));
    ein.uebergaenge = co_await imHintergrund([pdf] { return uebergaengeIn(pdf); });
    ein.dokument = co_await PdfDocument::openData(pdf);
  });
  // The preparation may have failed, or the editor may have gone during the waits.
  if (!gut || !e->gezeigt()) co_return;
  // malen indexes by the pages of the opened copy, so the list is brought to exactly that length.
  ein.schwarz.resize(ein.dokument->pages().size());
  co_await seiteZeigen<bool>([ein](Ausgang<bool> aus) mutable {
    ein.aus = aus;
    return teil<PraesentationSeite>(ein);
  });
}

}  // namespace ostrel
