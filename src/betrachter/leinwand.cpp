/*
 * Ties a viewer's shared state to a living GTK widget. `anwenden` binds the kern and passes pages
 * to it and to the picture store, `anordnen` gives it the size, and the kern calls back through
 * `verschoben` when the view changes. That repaints at once, but rebuilds the controls over the
 * pages only when the zoom or the set of visible pages differs. One kern serves one control at a
 * time, so its `ziel` is checked before it is told that this one has gone.
 */
#include "betrachter/leinwand.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "betrachter/laufbalken.h"
#include "betrachter/textsuche.h"
#include "engine/dokument.h"
#include "engine/seite_pdfium.h"
#include "l10n/sprache.h"
#include "oberflaeche/anordnung/platz.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/flaeche.h"

namespace ostrel {
namespace {

// Holds a page's controls. It covers the whole viewer, so that they can be used where they reach beyond their page.
struct TraegerArt {
  std::shared_ptr<BetrachterKern> kern;
  int index = 0;
};
class TraegerElement : public ElementMit<TraegerElement, TraegerArt> {
 public:
  Masse messen(bool, int) override { return {}; }
  bool fest(Punkt) const override { return false; }

  void anordnen(int, int) override {
    // The list of pages may have become shorter while this carrier is still among the children.
    if (art().index >= int(art().kern->seiten.size())) return;
    // Read afresh at each allocation, so scrolling moves the controls without rebuilding them.
    const Rechteck seite = art().kern->seitenAnsicht(art().index).rechteck;
    for (auto& k : kinder) anPlatzLegen(*k, seite, {0, 0, art().kern->breite, art().kern->hoehe});
  }
};

// The lens: a circle above the pointer that shows what lies below it.
class LupeElement : public ElementMit<LupeElement, int> {
 public:
  Masse messen(bool, int) override { return {}; }
  bool fest(Punkt) const override { return false; }
  void malen(cairo_t* c, double b, double) override {
    auto* leinwand = dynamic_cast<Leinwand*>(eltern);
    if (!leinwand || b < 2 * Leinwand::lupeRadius) return;
    const double r = Leinwand::lupeRadius;
    // A soft shadow, 3 pixels lower than the lens: four discs with radii from r + 6 down to r,
    // whose faint black adds up towards the middle.
    for (int i = 4; i > 0; --i) {
      cairo_arc(c, r, r + 3, r + 2 * i - 2, 0, 2 * G_PI);
      cairo_set_source_rgba(c, 0, 0, 0, 0.085);
      cairo_fill(c);
    }
    // The clip must be gone before the ring is stroked. With radius r - 1.5 and width 3, the ring
    // covers the outermost 3 pixels of the picture.
    cairo_save(c);
    cairo_arc(c, r, r, r, 0, 2 * G_PI);
    cairo_clip(c);
    leinwand->lupeMalen(c, {r, r});
    cairo_restore(c);
    cairo_arc(c, r, r, r - 1.5, 0, 2 * G_PI);
    cairo_set_line_width(c, 3);
    cairo_set_source_rgb(c, 0x1A / 255.0, 0xA3 / 255.0, 0xD6 / 255.0);
    cairo_stroke(c);
  }
};

}  // namespace

Leinwand::Leinwand() {
  _zeiger.auf = [this](const Zeiger& z) { return auf(z); };
  _zeiger.bewegt = [this](const Zeiger& z) { art().steuerung.fuehren(z.fenster); };
  _zeiger.ab = [this](const Zeiger&) { art().steuerung.loslassen(); };
  _zeiger.verloren = [this] { art().steuerung.loslassen(); };
  _zeiger.rad = [this](const Zeiger& z) { return radDrehen(z); };
  _zeiger.schweben = [this](const Zeiger& z) { schweben(z); };
  _zeiger.verlassen = [this] { verlassen(); };
  _zeiger.tipp = [this](Zeiger z) { tipp(z); };
  // A drag may begin only if the press landed on the pages and not on a control above them.
  _zeiger.darfZiehen = [this](const Zeiger&) { return _druck.hier; };
  _zeiger.ziehAnfang = [this](Zeiger z) { ziehAnfang(z); };
  _zeiger.ziehen = [this](Zeiger z) { ziehen(z); };
  _zeiger.ziehEnde = [this](Zeiger z) { ziehEnde(z); };
  _zeiger.ziehAbbruch = [this] { ziehAbbruch(); };
  _zeiger.zoomen = [this](Punkt mitte, double faktor, Punkt weg) { zoomen(mitte, faktor, weg); };
  _lager->neu = [this] {
    // The window's first picture is held back until the pages are sharp; this is where it is let
    // go.
    if (_erstesBild && scharf()) _erstesBild.reset();
    unmalbareZeigen();
    neuMalen();
  };
}

// ---------------------------------------------------------------- life

void Leinwand::anwenden(const BetrachterArt* alt) {
  const BetrachterArt& a = art();
  const bool andererKern = _kern != a.steuerung.kern();
  if (andererKern) {
    // Another control may have taken over the old kern already; then it must not be told that it
    // is no longer shown.
    if (_kern && _kern->ziel == this) _kern->gegangen();
    _kern = a.steuerung.kern();
    _kern->ziel = this;
    _kern->startSeite = a.startSeite;
    _kern->pixel = gtk_widget_get_scale_factor(w);
    _abo = _kern->ansichtMelder.hoeren([this] { melden(); });
  }
  _kern->decke = a.decke;
  _kern->beiKopie = a.beiKopie;
  _lager->speicher = a.speicher;
  _lager->artSetzen({a.dunkel, a.duenneLinien, a.papier, a.anmerkungen});
  // `seitenNeu` recognises pages by a look that does not include the rotation. The pictures are
  // dropped first, so that none turned the old way is carried over.
  if (alt && alt->drehung != a.drehung) _lager->verwerfen();
  if (!alt || andererKern || alt->dokument != a.dokument) dokumentWechseln();
  if (!alt || andererKern || alt->dokument != a.dokument || alt->drehung != a.drehung || alt->layout != a.layout ||
      alt->seiten != a.seiten || alt->aussehen != a.aussehen) {
    seitenNeu();
  }
  const bool andererFaktor = w && _kern->pixel != gtk_widget_get_scale_factor(w);
  // A new kern knows no size until `anordnen` has run, and the same size would not make GTK run
  // it. A width of 1 means that the first allocation is still to come.
  if ((andererKern || andererFaktor) && w && gtk_widget_get_allocated_width(w) > 1) neuOrdnen();
  if (!a.textWaehlbar) _kern->auswahlSetzen(std::nullopt);
  neuMalen();
}

void Leinwand::melden() {
  if (!_kern->bereit()) return;
  // Reported once for each document, before its first page: `dokumentWechseln` clears the flag.
  if (!std::exchange(_bereitGemeldet, true)) art().beiBereit();
  const auto seite = _kern->aktuelleSeite();
  if (seite && std::exchange(_gemeldeteSeite, seite) != seite) art().beiSeite(*seite);
  seiteAnsagen();
}

void Leinwand::ende() {
  // Whatever calls back into this object is cut off here: subscriptions, timers and the store's
  // callback, which could otherwise run after the control has ended.
  _abo.reset();
  _ereignisse.reset();
  Schleife::instanz().weg(_ruheNr);
  Schleife::instanz().weg(_kantenNr);
  _lager->neu = nullptr;
  _lager->seitenSetzen({}, {});
  if (_kern->ziel == this) _kern->gegangen();
}

void Leinwand::dokumentWechseln() {
  _ereignisse.reset();
  _bereitGemeldet = false;
  const auto& dokument = art().dokument;
  if (!dokument) return;
  _ereignisse = dokument->events([this](const PdfDocumentEvent& e) {
    if (!std::holds_alternative<PdfDocumentMissingFontsEvent>(e)) seitenNeu();
  });
  const auto& seiten = dokument->pages();
  // Also true for a document without pages, for which no loading is started.
  if (std::all_of(seiten.begin(), seiten.end(), [](const auto& s) { return s->isLoaded(); })) return;
  // The lambda captures nothing: the coroutine outlives it, while its parameters are copied into
  // the coroutine and keep the document alive during loading.
  starten([](std::shared_ptr<PdfDocument> d, int ab) -> Aufgabe<> {
    try {
      co_await d->loadPagesProgressively({}, ab);
    } catch (const std::exception&) {  // closed meanwhile
    }
  }(dokument, _kern->startSeite + 1));
}

// Turned pages are made once: pictures and texts belong to the page object.
std::vector<PdfPagePtr> Leinwand::gedreht(const std::vector<PdfPagePtr>& seiten) const {
  // Quarter turns, brought to 0 to 3; -1 becomes 3.
  const int drehung = art().drehung & 3;
  if (!drehung) return seiten;
  std::vector<PdfPagePtr> aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto ziel = PdfPageRotation((int(seiten[i]->rotation()) + drehung) % 4);
    // Relies on `_grundseiten` and the kern's pages still being the former ones, so `seitenNeu`
    // may replace both only after this has run.
    const bool schon = i < _grundseiten.size() && _grundseiten[i] == seiten[i] && i < _kern->seiten.size() &&
                       _kern->seiten[i]->rotation() == ziel;
    aus.push_back(schon ? _kern->seiten[i] : seiten[i]->rotatedTo(ziel));
  }
  return aus;
}

// Finds out for each new page which old one it was, so that store and kern can carry over what
// they hold. Pages are compared by look, and a page without a given look is represented by its own
// object.
void Leinwand::seitenNeu() {
  const auto grund = art().dokument ? art().dokument->pages() : art().seiten;
  auto neu = gedreht(grund);
  std::vector<std::shared_ptr<const void>> aussehen;
  for (size_t i = 0; i < grund.size(); ++i) {
    aussehen.push_back(i < art().aussehen.size() && art().aussehen[i] ? art().aussehen[i] : grund[i]);
    if (const auto d = grund[i]->document()) d->seitenHalten = true;  // the same few are drawn again and again
  }

  std::unordered_map<const void*, int> frueher;
  // Backwards, so that among equal looks the first index wins.
  for (size_t i = _aussehen.size(); i-- > 0;) frueher[_aussehen[i].get()] = int(i);
  std::vector<int> herkunft(neu.size(), -1);
  for (size_t i = 0; i < neu.size(); ++i) {
    // The same place goes first, so equal pages do not swap. Looks A B C followed by A C B X give
    // 0, 2, 1, -1.
    if (i < _aussehen.size() && _aussehen[i] == aussehen[i]) {
      herkunft[i] = int(i);
    } else if (const auto it = frueher.find(aussehen[i].get()); it != frueher.end()) {
      // The look is new here. If the sheet at this place is another one too, this is marked apart
      // from the same sheet with a changed look, which stays at -1.
      herkunft[i] = it->second;
    } else if (i < std::min(_blaetter.size(), art().blaetter.size()) && _blaetter[i] != art().blaetter[i]) {
      herkunft[i] = Bildlager::ANDERE_SEITE;
    }
  }
  _aussehen = std::move(aussehen);
  _blaetter = art().blaetter;
  _grundseiten = grund;
  _verweise.clear();
  _verweisHell.reset();
  // Before the kern, which takes the list by move.
  _lager->seitenSetzen(neu, herkunft);
  _kern->seitenSetzen(std::move(neu), art().layout, herkunft);
  // No view has this scale, so `verschoben` builds the controls over the pages again.
  _gebauteSkala = 0;
  verschoben();
}

// ---------------------------------------------------------------- layout and controls

void Leinwand::anordnen(int b, int h) {
  // The kern may call `verschoben` from within `groesse`. Children are laid out further down
  // anyway, so nothing is queued for them meanwhile.
  _ordnet = true;
  // A bar above the pages came, went or wrapped: what people look at stays where it is on the screen.
  GtkAllocation platz;
  gtk_widget_get_allocation(w, &platz);
  // Same width and same lower edge as before mean that only the upper edge moved. From top 100 and
  // height 700 to top 140 and height 660, both end at 800, and the kern is told 40. `rand` must
  // keep the old value until then.
  const bool unten = b == _kern->breite && platz.y + h == _kern->rand + _kern->hoehe;
  _kern->groesse(b, h, gtk_widget_get_scale_factor(w), unten ? platz.y - _kern->rand : 0);
  _kern->rand = platz.y;
  for (auto& k : kinder) {
    if (dynamic_cast<LupeElement*>(k.get())) {
      const bool da = _schwebt.has_value();
      const int r = int(lupeRadius);
      // An unused lens is parked far outside the viewer instead of being removed.
      const int x = da ? int(std::lround(_schwebt->ort.x)) - r : -10 * r;
      // The top lies 200 above the pointer and the lens is 180 high, which leaves a gap of 20.
      // Near the upper edge it stops at 0.
      const int y = da ? std::max(0, int(std::lround(_schwebt->ort.y)) - 200) : 0;
      legen(*k, x, y, 2 * r, 2 * r);
    } else {
      legen(*k, 0, 0, b, h);
    }
  }
  _ordnet = false;
  if (_kern->bereit()) {
    bilderHolen();  // drawn while the rest of the window is laid out
    if (!_erstesBild && !scharf()) _erstesBild = Fenster::erstesBildHalten();
  }
  neuMalen();
}

void Leinwand::verschoben() {
  if (!w) return;
  neuMalen();
  unmalbareZeigen();
  if (!_ordnet)  // GTK skips children whose own place is the same
    for (const auto& k : kinder)
      if (GtkWidget* kind = k->koerper().w) gtk_widget_queue_allocate(kind);
  if (!art().ebenen.empty() && _kern->bereit()) {
    // Plain scrolling over the same pages rebuilds nothing; the carriers are only placed again.
    if (auto sichtbar = _kern->sichtbareSeiten(); _gebauteSkala != _kern->ansicht.skala || sichtbar != _gebauteSeiten) {
      _gebauteSkala = _kern->ansicht.skala;
      _gebauteSeiten = std::move(sichtbar);
      schmutzig();
    }
  }
  // A pointer at rest sends no events while the pages roll below it, so the drag is carried on
  // from here.
  if (_druck.zieht && !_ordnet && !stiftZieht() && _kern->bereit()) mitziehen();
  neuSchweben();
}

void Leinwand::unmalbareZeigen() {
  std::vector<int> jetzt = _kern->bereit() ? _kern->sichtbareSeiten() : std::vector<int>();
  std::erase_if(jetzt, [this](int i) { return !_lager->unmalbar(i); });
  // This runs with each move and each new picture, so the controls are rebuilt only when the list
  // differs.
  if (jetzt == _unmalbare) return;
  _unmalbare = std::move(jetzt);
  schmutzig();
}

// What stands on a page that cannot be drawn.
Knoten Leinwand::unmalbar(int index) {
  const Rechteck seite = _kern->seitenAnsicht(index).rechteck;
  constexpr double b = 340, h = 84;
  const auto nochmal = [this, index] {
    _lager->ohneGrenze(index);
    unmalbareZeigen();
    neuMalen();
  };
  return Spalte({Text(tr("Diese Seite lässt sich nicht darstellen"), {.umbruch = true, .ausrichtung = 0.5}),
                 Zeile({Fueller(),
                        Knopf({.text = tr("Erneut versuchen"), .bei = nochmal, .stil = KnopfStil::umrandet})
                            .hinweis(tr("Ohne Grenzen für Zeit und Speicher"))
                            .als("seite_erneut"),
                        Fueller()})},
                12)
      .klasse("karte")
      .platz({.links = (seite.b - b) / 2, .oben = (seite.h - h) / 2, .breite = b, .hoehe = h, .einpassen = true})
      .als("unmalbar");
}

void Leinwand::kinderNeu() {
  neuMalen();
  schmutzig();
}

void Leinwand::nachbauen() {
  Kinder neu;
  // Bars and lens do not depend on this and are built even before there is a page to show.
  if (_kern->bereit()) {
    for (const int i : _kern->sichtbareSeiten()) {
      const SeitenAnsicht s = _kern->seitenAnsicht(i);
      Kinder k;
      for (const auto& e : art().ebenen)
        for (Knoten& n : e->bauen(s)) k.dazu(std::move(n));
      // Added after the layers' controls, so the message is not covered by them.
      if (std::ranges::find(_unmalbare, i) != _unmalbare.end()) k.dazu(unmalbar(i));
      if (!k.empty())
        neu.dazu(knoten<TraegerElement>({_kern, i}, std::move(k)).als("seitenebene_" + std::to_string(i)));
    }
  }
  if (art().balken) {
    neu.dazu(Laufbalken({.steuerung = art().steuerung, .beschriftung = art().beschriftung}).als("balken_senkrecht"));
    neu.dazu(Laufbalken({.steuerung = art().steuerung, .waagrecht = true}).als("balken_waagrecht"));
  }
  // Last, so that it lies above all else, and open to the pointer, which would otherwise hit the
  // lens instead of the page.
  if (art().lupe) neu.dazu(knoten<LupeElement>(0).als("lupe").durchlaessig());
  kinderAbgleichen(neu);
}

void Leinwand::bilderWeg() {
  _lager->verwerfen();
  neuMalen();
}

Punkt Leinwand::ecke() const { return imFenster(w); }

bool Leinwand::animiert() const {
  gboolean ja = TRUE;
  g_object_get(gtk_widget_get_settings(w), "gtk-enable-animations", &ja, nullptr);
  // A control that is not mapped counts as not animated, whatever the setting says.
  return ja && gtk_widget_get_mapped(w);
}

void Leinwand::takt() {
  // However often a frame is asked for, one step at most is pending.
  if (std::exchange(_taktet, true)) return;
  // Holds the control weakly, as it may be gone before the frame comes.
  auto schritt = [ich = ich()] {
    const auto p = ich.lock();
    if (!p || !*p) return;
    auto& l = static_cast<Leinwand&>(**p);
    // Cleared before the step, which may itself ask for the next frame.
    l._taktet = false;
    geschuetzt([&] { l._kern->schritt(); });
  };
  if (Schleife::instanz().kuenstlicheUhr()) {
    Schleife::instanz().in(16, schritt);
    return;
  }
  using F = decltype(schritt);
  // GTK owns the copied closure and frees it through the last argument, both after the call and
  // when the widget is destroyed first.
  gtk_widget_add_tick_callback(
      w,
      [](GtkWidget*, GdkFrameClock*, gpointer f) -> gboolean {
        (*static_cast<F*>(f))();
        // Runs once; a movement that goes on calls `takt` again.
        return G_SOURCE_REMOVE;
      },
      new F(std::move(schritt)), [](gpointer f) { delete static_cast<F*>(f); });
}

}  // namespace ostrel
