#include "oberflaeche/navigator.h"

#include <algorithm>
#include <deque>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/navigator_kern.h"
#include "oberflaeche/kern/zeigerwerk.h"

namespace ostrel {
namespace {

// ---------------------------------------------------------------- Neben: places a child beside something

struct NebenArt {
  Rechteck neben;
  bool seitlich = false;  // right or left of it, else below or above
  int luft = 4;
  bool mittig = false;
};

class NebenElement : public ElementMit<NebenElement, NebenArt> {
 public:
  void anwenden(const NebenArt* alt) override {
    if (alt && !(alt->neben == art().neben)) neuOrdnen();
  }
  Masse messen(bool, int) override { return {}; }
  void anordnen(int B, int H) override {
    constexpr int saum = 8;
    const Rechteck& n = art().neben;
    const int b = std::min(mass(*kinder[0], true).nat, B - 2 * saum);
    int h = std::min(mass(*kinder[0], false, b).nat, H - 2 * saum);
    double x, y;
    if (art().seitlich) {
      x = n.x + n.b + art().luft;
      if (x + b > B - saum && n.x - b - art().luft >= saum) x = n.x - b - art().luft;
      y = n.y - 6;
    } else {
      x = art().mittig ? n.x + (n.b - b) / 2 : n.x;
      y = n.y + n.h + art().luft;
      const double ueber = n.y - art().luft, unter = H - saum - y;
      if (h > unter && ueber - saum > unter) {
        h = std::min<int>(h, int(ueber) - saum);
        y = ueber - h;
      } else if (h > unter && n.h > 1) {
        h = std::max(40, int(unter));  // as long as there is room, and it scrolls
      }
    }
    x = std::clamp<double>(x, saum, std::max(saum, B - saum - b));
    y = std::clamp<double>(y, saum, std::max(saum, H - saum - h));
    legen(*kinder[0], int(x), int(y), b, h);
  }
};

Knoten neben(Knoten k, NebenArt art) { return knoten<NebenElement>(art, Kinder(std::move(k))); }

// ---------------------------------------------------------------- layers

struct Ebene {
  int nr = 0;
  EbenenArt art;
  std::function<Knoten()> bau;
  std::function<void()> abbruch;
  std::weak_ptr<Element*> fokusVorher;
  std::weak_ptr<Zustand> zustand;
  Knoten knoten;  // built once; its state rebuilds itself
  bool fragt = false;
};

Aufgabe<bool> darfGehen(std::shared_ptr<Ebene> e) {
  if (!e->art.darfGehen) co_return true;
  if (std::exchange(e->fragt, true)) co_return false;
  const bool ja = co_await e->art.darfGehen();
  e->fragt = false;
  co_return ja;
}

Aufgabe<> schliessen(std::shared_ptr<Ebene> e, bool erzwungen) {
  if (erzwungen || co_await darfGehen(e)) e->abbruch();
}

class EbenenZustand : public ZustandMit<std::shared_ptr<Ebene>> {
  long _eingaben = eingabenBisher();

  void start() override { ein()->zustand = weak_from_this(); }

  Knoten schleier(bool dunkel) {
    const auto weg = [this](Zeiger) {
      // A slip beside a dialog must not cost what was typed or chosen in it. Escape and its buttons remain.
      const bool benutzt = ein()->art.art == EbenenArt::dialog && eingabenBisher() > _eingaben + 1;
      if (ein()->art.wegklickbar && !benutzt) starten(schliessen(ein(), false));
    };
    return Zeigerflaeche(Abstand(), {.rad = [](const Zeiger&) { return true; }, .tipp = weg, .zweitTipp = weg})
        .klasseWenn(dunkel, "schleier")
        .als("schleier");
  }

  Knoten bauen() override {
    const EbenenArt& a = ein()->art;
    Knoten k = ein()->bau();
    if (!k) k = Abstand();
    switch (a.art) {
      case EbenenArt::seite:
        return Schichten({std::move(k)}).klasse("flaeche");
      case EbenenArt::dialog: {
        const bool schmal = a.breite > 0;
        k = Schichten({std::move(k)}).klasse("dialog schatten").als("dialog");
        if (schmal) k = Begrenzt(std::move(k), int(a.breite));
        k = a.neben ? neben(std::move(k), {.neben = *a.neben, .seitlich = true, .luft = 16})
                    : std::move(k).lage(Lage::mitte, Lage::mitte).rand(24);
        return Schichten({schleier(a.schleier), std::move(k)});
      }
      case EbenenArt::menue:
      case EbenenArt::frei: {
        k = neben(Schichten({std::move(k)}).klasse("menue schatten"), {.neben = a.neben.value_or(Rechteck{})});
        if (a.art == EbenenArt::frei && !a.wegklickbar) return k;
        return Schichten({schleier(false), std::move(k)});
      }
      case EbenenArt::blattUnten:
        k = Schichten({std::move(k)}).klasse("blatt schatten").als("blatt");
        return Schichten({schleier(a.schleier), Begrenzt(std::move(k), a.breite > 0 ? int(a.breite) : 640)
                                                    .rand(0, 48, 0, 0)
                                                    .lage(Lage::fuellen, Lage::ende)});
      case EbenenArt::blattRechts:
        k = Schichten({std::move(k)}).klasse("blatt_rechts schatten").als("blatt");
        return Schichten(
            {schleier(a.schleier),
             std::move(k).groesse(a.breite > 0 ? int(a.breite) : 420, -1).lage(Lage::ende, Lage::fuellen)});
      case EbenenArt::ganz:
        return k;
    }
    return k;
  }
};

Knoten wurzelKnoten(Knoten inhalt);

struct Meldung {
  int nr;
  std::string text;
  MeldungArt art;
  int zeit = 0;  // the timer that ends it
};

class NavigatorZustand;
NavigatorZustand* nav = nullptr;

class NavigatorZustand : public ZustandMit<std::function<Knoten()>> {
 public:
  std::shared_ptr<Ebene> erste;
  std::vector<std::shared_ptr<Ebene>> ebenen;
  std::vector<Meldung> meldungen;  // the latest last; before it errors whose time has not come, and hidden ones
  const void* vorn = nullptr;      // the document that messages may be about

  bool sichtbar(const Meldung& m) const { return !m.art.von || m.art.von == vorn; }
  Meldung* letzteMeldung(const void* von) {
    const auto m = std::ranges::find_if(meldungen.rbegin(), meldungen.rend(),
                                        [&](const Meldung& m) { return von ? m.art.von == von : sichtbar(m); });
    return m == meldungen.rend() ? nullptr : &*m;
  }
  std::function<Knoten()> schwebebild;
  Knoten schwebeknoten;
  Punkt schwebeort;
  std::optional<std::pair<std::string, Rechteck>> blase;

  void start() override;
  void ende() override;

  bool deckt(const Ebene& e) {
    const EbenenArt& a = e.art;
    return a.art == EbenenArt::menue || (a.art == EbenenArt::ganz && a.wegklickbar) ||
           (a.art == EbenenArt::dialog && letzteMeldung(nullptr) && e.nr > letzteMeldung(nullptr)->nr);
  }

  Knoten bauen() override {
    Kinder k;
    size_t ersteSichtbare = 0;  // pages cover all below them
    for (size_t i = 0; i < ebenen.size(); ++i)
      if (ebenen[i]->art.art == EbenenArt::seite) ersteSichtbare = i + 1;
    k.dazu(Schichten({erste->knoten}).sichtbar(ersteSichtbare == 0).als("ebene_0"));
    size_t drueber =
        ebenen.size();  // a message must not cover what one is choosing from, nor dialogs that came after it
    while (drueber > 0 && deckt(*ebenen[drueber - 1])) --drueber;
    for (size_t i = 0; i <= ebenen.size(); ++i) {
      if (i == drueber && !meldungen.empty()) k.dazu(meldungsleiste());
      if (i == ebenen.size()) break;
      k.dazu(Schichten({ebenen[i]->knoten})
                 .sichtbar(i + 1 >= ersteSichtbare)
                 .als("ebene_" + std::to_string(ebenen[i]->nr)));
    }
    if (schwebeknoten)
      k.dazu(Schichten({schwebeknoten})
                 .durchlaessig()
                 .platz({.links = schwebeort.x + 12, .oben = schwebeort.y + 12})
                 .als("schwebebild"));
    if (blase)
      k.dazu(neben(Text(blase->first, {.umbruch = true}).klasse("hinweis").als("hinweisblase"),
                   {.neben = blase->second, .luft = 6, .mittig = true})
                 .durchlaessig()
                 .als("blase"));
    return wurzelKnoten(Schichten(std::move(k)));
  }

  void dazu(std::shared_ptr<Ebene> e) {
    const Element* f = fokusElement();
    // A layer that closed just now, such as the search for commands, was to give it back.
    e->fokusVorher = !_fokusFolgt.expired() || !f ? _fokusFolgt : f->ich();
    gtk_window_set_focus(GTK_WINDOW(gtkFenster()), nullptr);
    const bool dialog = e->art.art == EbenenArt::dialog;
    const int nr = e->nr;
    neuBauen([&] { ebenen.push_back(std::move(e)); });
    if (!dialog) return;
    nachBild([nr] {
      nachBild([nr] {  // what asks for the focus has it by then
        if (nav && !nav->ebenen.empty() && nav->ebenen.back()->nr == nr) fokusBeginnen();
      });
    });
  }

  void meldungWeg(int nr) {
    const auto it = std::ranges::find(meldungen, nr, &Meldung::nr);
    if (it == meldungen.end()) return;
    Schleife::instanz().weg(it->zeit);
    neuBauen([&] { meldungen.erase(it); });
  }

  void weg(int nr) {
    const auto it = std::find_if(ebenen.begin(), ebenen.end(), [&](const auto& e) { return e->nr == nr; });
    if (it == ebenen.end()) return;
    const bool oberste = it + 1 == ebenen.end();
    if (oberste) _fokusFolgt = (*it)->fokusVorher;
    (*it)->knoten = nullptr;  // the node holds the layer, too
    neuBauen([&] { ebenen.erase(it); });
    if (!oberste) return;
    nachBild([halter = shared_from_this(), this] {
      const auto p = std::exchange(_fokusFolgt, {}).lock();
      if (!p || !*p || !Abgleich::lebt(**p) || fokusElement()) return;
      const Element* e = *p;  // another layer may have opened meanwhile
      while (e && e != obersteEbene()) e = e->eltern;
      if (e) fokusSetzen(**p, false);  // what the user sees stays where it is
    });
  }

 private:
  std::weak_ptr<Element*> _fokusFolgt;
  Knoten meldungsleiste() {
    return Spalte(jedes(meldungen, [this](const Meldung& m) { return sichtbar(m) ? meldung(m) : Knoten(); }), 8)
        .rand(16, 16, 16, 56)  // above the bars that many pages end with
        .lage(Lage::mitte, Lage::ende)
        .als("meldungen");
  }

  Knoten meldung(const Meldung& m) {
    const MeldungArt& a = m.art;
    const int rechts = a.aktion.empty() ? 8 : 0;  // a button has its own
    Kinder teile(Text(m.text, {.umbruch = true, .maxZeilen = 4}).dehnen().rand(0, 0, rechts, 0).als("meldung_text"));
    if (!a.aktion.empty())
      teile.dazu(Knopf({.text = a.aktion,
                        .bei =
                            [this, nr = m.nr, bei = a.bei] {
                              meldungWeg(nr);
                              bei();
                            }})
                     .als("meldung_aktion"));
    if (a.schliessbar)
      teile.dazu(SymbolKnopf({.symbol = "schliessen",
                              .hinweis = tr("Schließen"),
                              .bei = [this, nr = m.nr] { meldungWeg(nr); },
                              .groesse = 16})
                     .klasse("klein")
                     .als("meldung_schliessen"));
    return Begrenzt(Zeile(std::move(teile), 12)
                        .klasse("meldung schatten")
                        .klasseWenn(a.fehler, "meldung_fehler")
                        .als("meldung"),
                    620)
        .mitte()
        .durchlaessig(a.aktion.empty() && !a.schliessbar)  // what lies below can be used
        .rolle(Rolle::meldung)
        .vorlesen(m.text)
        .als("meldung_" + std::to_string(m.nr));
  }
};

// The window may be smaller than what it shows.
class WurzelElement : public ElementMit<WurzelElement, int> {
 public:
  Masse messen(bool breite, int) override { return breite ? Masse{360, 360} : Masse{280, 280}; }
  bool schneidet() const override { return true; }
};

Knoten wurzelKnoten(Knoten inhalt) { return knoten<WurzelElement>(0, Kinder(std::move(inhalt))); }

int letzteNr = 0;  // of layers and messages

void NavigatorZustand::start() {
  nav = this;
  erste = std::make_shared<Ebene>();
  erste->bau = ein();
  erste->knoten = teil<EbenenZustand>(erste);
}

void NavigatorZustand::ende() {
  nav = nullptr;
  for (const Meldung& m : meldungen) Schleife::instanz().weg(m.zeit);
  // Everyone who waits for an answer gets "none".
  erste->knoten = nullptr;
  for (const auto& e : std::exchange(ebenen, {})) {
    e->knoten = nullptr;
    geschuetzt(e->abbruch);
  }
}

}  // namespace

Knoten navigator(std::function<Knoten()> ersteSeite) { return teil<NavigatorZustand>(std::move(ersteSeite)); }

int innen::ebeneDazu(EbenenArt art, std::function<Knoten()> bau, std::function<void()> abbruch) {
  if (!nav) {
    abbruch();
    return 0;
  }
  if (Fenster::wirdGeschlossen()) Fenster::nachVorn();  // perhaps it is minimised, and nobody would see the question
  auto e = std::make_shared<Ebene>();
  e->nr = ++letzteNr;
  e->art = std::move(art);
  e->bau = std::move(bau);
  e->abbruch = std::move(abbruch);
  e->knoten = teil<EbenenZustand>(e);
  if (!e->art.schluessel.empty()) e->knoten = std::move(e->knoten).als(e->art.schluessel);
  nav->dazu(std::move(e));
  return letzteNr;
}

void innen::ebeneWeg(int nr) {
  if (nav) nav->weg(nr);
}

Element* obersteEbene() {
  if (!nav) return nullptr;
  for (size_t i = nav->ebenen.size(); i-- > 0;) {
    const auto& e = *nav->ebenen[i];
    if (e.art.art == EbenenArt::frei && !e.art.wegklickbar) continue;
    const auto z = e.zustand.lock();
    return z ? z->element() : nullptr;
  }
  const auto z = nav->erste->zustand.lock();
  return z ? z->element() : nullptr;
}

bool ebeneEscape() {
  const bool seite = nav && !nav->ebenen.empty() && nav->ebenen.back()->art.wegklickbar;
  return (ebeneOffen() || seite) && zurueck();
}

bool zurueck(bool erzwungen) {
  if (!nav || nav->ebenen.empty()) return false;
  const auto e = nav->ebenen.back();
  if (erzwungen || e->art.wegklickbar || e->art.escape) nav->starten(schliessen(e, erzwungen));
  return true;
}

Aufgabe<bool> alleDuerfenGehen() {
  if (!nav) co_return true;
  const auto ebenen = nav->ebenen;
  for (const auto& e : ebenen)
    if (!co_await darfGehen(e)) co_return false;
  co_return true;
}

bool ebeneOffen() { return nav && !nav->ebenen.empty() && nav->ebenen.back()->art.art != EbenenArt::seite; }

int offeneSeiten() {
  if (!nav) return 0;
  return int(std::count_if(nav->ebenen.begin(), nav->ebenen.end(),
                           [](const auto& e) { return e->art.art == EbenenArt::seite; }));
}

// ---------------------------------------------------------------- messages, tooltips, dragged pictures

// For the next one. Errors are to be read first, unless they only wait with a button for what the next one may answer.
static bool weicht(const Meldung& m) { return !m.art.fehler || (m.art.ms <= 0 && !m.art.aktion.empty()); }

void meldungZeigen(std::string text, MeldungArt art) {
  if (!nav) return;
  constexpr size_t hoechstens = 3;
  constexpr int fehlerMs = 8000;
  if (art.fehler && art.ms > 0) art.ms = std::max(art.ms, fehlerMs);
  // What nobody sees yet takes the place of its document's last one, not of what is seen.
  const Meldung* davor = nav->letzteMeldung(art.von == nav->vorn ? nullptr : art.von);
  // "Page 3 of 9" takes the place of "Page 2 of 9": the button that both have can be pressed meanwhile.
  const bool folgt = davor && davor->nr == letzteNr && !davor->art.fehler && !art.aktion.empty();
  const int nr = folgt && davor->art.aktion == art.aktion ? letzteNr : ++letzteNr;
  if (davor && weicht(*davor)) nav->meldungWeg(davor->nr);
  const auto gleiche = std::ranges::find(nav->meldungen, text, &Meldung::text);
  if (gleiche != nav->meldungen.end()) nav->meldungWeg(gleiche->nr);
  if (size_t(std::ranges::count_if(nav->meldungen, [](const Meldung& m) { return nav->sichtbar(m); })) >= hoechstens)
    nav->meldungWeg(std::ranges::find_if(nav->meldungen, [](const Meldung& m) { return nav->sichtbar(m); })->nr);
  const int zeit = art.ms <= 0 ? 0 : Schleife::instanz().in(art.ms, [nr] {
    if (nav) nav->meldungWeg(nr);
  });
  nav->neuBauen([&] { nav->meldungen.push_back({nr, std::move(text), std::move(art), zeit}); });
}

int letzteMeldung() { return nav && !nav->meldungen.empty() ? nav->meldungen.back().nr : 0; }

void meldungSchliessen() {
  const Meldung* m = nav ? nav->letzteMeldung(nullptr) : nullptr;
  if (m && weicht(*m)) nav->meldungWeg(m->nr);
}

void meldungenSchliessen(const std::string& aktion) {
  if (!nav) return;
  std::vector<int> weg;
  for (const Meldung& m : nav->meldungen)
    if (nav->sichtbar(m) && m.art.aktion == aktion) weg.push_back(m.nr);
  for (const int nr : weg) nav->meldungWeg(nr);
}

void meldungSchliessen(int nr) {
  if (nav) nav->meldungWeg(nr);
}

bool meldungAusloesen(const std::string& aktion) {
  const Meldung* m = nav ? nav->letzteMeldung(nullptr) : nullptr;
  if (!m || m->art.aktion != aktion) return false;
  const auto bei = m->art.bei;
  nav->meldungWeg(m->nr);
  bei();
  return true;
}

void meldungenVon(const void* vorn) {
  if (nav && nav->vorn != vorn) nav->neuBauen([&] { nav->vorn = vorn; });
}

void blaseZeigen(std::string text, Rechteck neben) {
  if (nav) nav->neuBauen([&] { nav->blase = {std::move(text), neben}; });
}
void blaseSchliessen() {
  if (nav && nav->blase) nav->neuBauen([] { nav->blase.reset(); });
}

void schwebebildZeigen(std::function<Knoten()> bild, Punkt fenster) {
  if (!nav) return;
  if (bild) nav->schwebeknoten = bild();
  if (nav->schwebeknoten) nav->neuBauen([&] { nav->schwebeort = fenster; });
}
void schwebebildWeg() {
  if (nav && nav->schwebeknoten) nav->neuBauen([] { nav->schwebeknoten = nullptr; });
}

// ---------------------------------------------------------------- menus

namespace {

struct MenueEingaben {
  Rechteck ort;
  std::vector<MenueZeile> zeilen;
  Ausgang<std::string> aus;
};

// One layer for the menu and its open submenus: the pointer moves freely between them.
class MenueZustand : public ZustandMit<MenueEingaben> {
  struct Tafel {
    int wahl = -1;
    Rechteck ort;
    RollSteuerung rollen;
  };
  std::vector<Tafel> _tafeln;
  std::deque<std::deque<Anker>> _anker;
  int _uhr = 0;

  void start() override {
    const auto& z = ein().zeilen;
    const Tastatur& tasten = Tastatur::instanz();
    constexpr unsigned oeffnet[] = {taste::enter, taste::leer, taste::menue, taste::f1 + 9};
    const bool perTaste = std::ranges::any_of(oeffnet, [&](unsigned wert) { return tasten.gedrueckt(wert); });
    const auto erste = perTaste ? std::ranges::find_if(z, waehlbar) : z.end();  // it is where the keys begin
    _tafeln.push_back({erste == z.end() ? -1 : int(erste - z.begin()), ein().ort, {}});
  }
  void ende() override { Schleife::instanz().weg(_uhr); }

  const std::vector<MenueZeile>& zeilen(size_t tiefe) const {
    const auto* z = &ein().zeilen;
    for (size_t i = 0; i < tiefe; ++i) z = &(*z)[size_t(_tafeln[i].wahl)].unter;
    return *z;
  }

  static bool waehlbar(const MenueZeile& z) { return z.aktiv && !z.trenner && !z.ueberschrift; }

  void zeigen(size_t tiefe, int wahl) {
    if (tiefe >= _tafeln.size()) return;
    if (_tafeln[tiefe].wahl == wahl && _tafeln.size() <= tiefe + 2) return;
    neuBauen([&] {
      _tafeln.resize(tiefe + 1);
      _tafeln[tiefe].wahl = wahl;
    });
  }

  void oeffnen(size_t tiefe, int wahl, bool ersteZeile) {
    const auto& z = zeilen(tiefe)[size_t(wahl)];
    if (z.unter.empty() || !z.aktiv) return;
    const auto ort = _anker[tiefe][size_t(wahl)].imFenster();
    if (!ort) return;
    zeigen(tiefe, wahl);
    neuBauen([&] {
      _tafeln.resize(tiefe + 1);
      _tafeln.push_back({-1, *ort, {}});
      if (ersteZeile) weiter(1);
    });
  }

  // The pointer may cross other rows on its way into the submenu: what is open changes only where it rests.
  void schweben(size_t tiefe, int wahl) {
    Schleife::instanz().weg(_uhr);
    if (_tafeln.size() == tiefe + 1) zeigen(tiefe, wahl);
    if (tiefe < _tafeln.size() && _tafeln[tiefe].wahl == wahl && _tafeln.size() > tiefe + 1) return;
    _uhr = Schleife::instanz().in(160, [=, this] {
      zeigen(tiefe, wahl);
      oeffnen(tiefe, wahl, false);
    });
  }

  void nehmen(size_t tiefe, int wahl) {
    const auto& z = zeilen(tiefe)[size_t(wahl)];
    if (!waehlbar(z)) return;
    if (z.unter.empty()) return ein().aus(z.id);
    oeffnen(tiefe, wahl, true);
  }

  void weiter(int schritt) {
    const size_t tiefe = _tafeln.size() - 1;
    const auto& z = zeilen(tiefe);
    const int n = int(z.size());
    int i = _tafeln[tiefe].wahl;
    if (i < 0) i = schritt > 0 ? -1 : n;
    for (int k = 0; k < n; ++k) {
      i = (i + schritt + n) % n;
      if (waehlbar(z[size_t(i)])) break;
    }
    if (n == 0 || !waehlbar(z[size_t(i)])) return;
    neuBauen([&] { _tafeln[tiefe].wahl = i; });
    nachBild(
        [a = _anker.size() > tiefe && _anker[tiefe].size() > size_t(i) ? _anker[tiefe][size_t(i)] : Anker(nullptr)] {
          if (a) a.zeigen();
        });
  }

  bool taste(const Taste& t) {
    if (!t.unten) return true;
    const size_t tiefe = _tafeln.size() - 1;
    const int wahl = _tafeln[tiefe].wahl;
    switch (t.wert) {
      case taste::unten:
        weiter(1);
        return true;
      case taste::oben:
        weiter(-1);
        return true;
      case taste::rechts:
        if (wahl >= 0) oeffnen(tiefe, wahl, true);
        return true;
      case taste::links:
        if (tiefe > 0) neuBauen([&] { _tafeln.pop_back(); });
        return true;
      case taste::enter:
      case taste::leer:
        if (wahl >= 0) nehmen(tiefe, wahl);
        return true;
      case taste::escape:
        if (tiefe == 0) return false;
        neuBauen([&] { _tafeln.pop_back(); });
        return true;
      default:
        break;
    }
    if (t.zeichen.empty() || t.strg() || t.alt()) return true;
    const auto& z = zeilen(tiefe);
    const int n = int(z.size());
    for (int k = 1; k <= n; ++k) {  // the next row that begins with this letter
      const int i = (std::max(wahl, -1) + k) % n;
      if (i < 0 || !waehlbar(z[size_t(i)]) || !klein(z[size_t(i)].text).starts_with(klein(t.zeichen))) continue;
      neuBauen([&] { _tafeln[tiefe].wahl = i; });
      break;
    }
    return true;
  }

  Knoten zeile(size_t tiefe, int i, const MenueZeile& z, bool spalte) {
    if (z.trenner) return Trenner().rand(8, 4);
    if (z.ueberschrift) return Text(z.text).klasse("klein blass fett").rand(10, 6, 10, 2);
    Kinder k;
    const bool haken = z.haken.value_or(false), bild = z.farbe || !z.symbol.empty();  // the tick goes to the end then
    if (z.farbe) {
      k.dazu(Farbklecks(*z.farbe));
    } else if (spalte) {
      k.dazu(Symbol(haken && !bild ? "haken" : z.symbol, 16));
    }
    k.dazu(z.hinweis.empty() ? Text(z.text).dehnen()
                             : Spalte({Text(z.text), Text(z.hinweis).klasse("blass klein")}).rand(0, 3).dehnen());
    if (haken && bild) k.dazu(Symbol("haken", 16).rand(12, 0, 0, 0));
    if (!z.kuerzel.empty()) k.dazu(Text(kuerzelText(z.kuerzel)).klasse("blass klein").rand(20, 0, 0, 0));
    if (!z.unter.empty()) k.dazu(Symbol("klappe_rechts", 14).klasse("blass"));
    while (_anker.size() <= tiefe) _anker.emplace_back();
    while (_anker[tiefe].size() <= size_t(i)) _anker[tiefe].emplace_back();
    return Zeigerflaeche(Druck({.inhalt = Zeile(std::move(k), 10),
                                .bei = [this, tiefe, i] { nehmen(tiefe, i); },
                                .gewaehlt = z.haken.value_or(false),
                                .fokussierbar = false,
                                .rolle = Rolle::menuezeile,
                                .text = z.text})
                             .klasse("menuezeile")
                             .klasseWenn(_tafeln[tiefe].wahl == i, "vorn")
                             .aktiv(z.aktiv)
                             .als(z.id),
                         {.schweben = [this, tiefe, i](const Zeiger&) { schweben(tiefe, i); }})
        .anker(_anker[tiefe][size_t(i)]);
  }

  Knoten tafel(size_t tiefe) {
    const auto& z = zeilen(tiefe);
    const bool spalte =
        std::any_of(z.begin(), z.end(), [](const MenueZeile& x) { return x.haken || !x.symbol.empty(); });
    Kinder k;
    for (size_t i = 0; i < z.size(); ++i) k.dazu(zeile(tiefe, int(i), z[i], spalte));
    const Tafel& t = _tafeln[tiefe];
    return neben(Rollen(Spalte(std::move(k)), {.steuerung = t.rollen}).klasse("menue schatten").rolle(Rolle::menue),
                 {.neben = t.ort,
                  .seitlich = tiefe > 0,
                  .luft = tiefe > 0     ? -4
                          : t.ort.h > 1 ? 4
                                        : 0})
        .als("tafel_" + std::to_string(tiefe));
  }

  Knoten bauen() override {
    const auto weg = [this](Zeiger) { ein().aus.abbrechen(); };
    Kinder k(Zeigerflaeche(Abstand(), {.rad = [](const Zeiger&) { return true; }, .tipp = weg, .zweitTipp = weg})
                 .als("schleier"));
    for (size_t i = 0; i < _tafeln.size(); ++i) k.dazu(tafel(i));
    return Schichten(std::move(k)).tasten([this](const Taste& t) { return taste(t); });
  }
};

}  // namespace

Aufgabe<std::optional<std::string>> menueZeigen(Rechteck neben, std::vector<MenueZeile> zeilen) {
  if (zeilen.empty()) co_return std::nullopt;
  co_return co_await ebeneZeigen<std::string>({.art = EbenenArt::ganz}, [=](Ausgang<std::string> aus) {
    return teil<MenueZustand>({neben, zeilen, aus});
  });
}
Aufgabe<std::optional<std::string>> menueZeigen(Punkt fenster, std::vector<MenueZeile> zeilen) {
  return menueZeigen(Rechteck{fenster.x, fenster.y, 0, 0}, std::move(zeilen));
}
Aufgabe<std::optional<std::string>> menueZeigen(Anker unter, std::vector<MenueZeile> zeilen) {
  return menueZeigen(unter.imFenster().value_or(Rechteck{}), std::move(zeilen));
}

// ---------------------------------------------------------------- questions, progress

Aufgabe<bool> fragen(FrageArt art) {
  const auto antwort = co_await dialogZeigen<bool>([art](Ausgang<bool> aus) {
    Kinder knoepfe;
    if (!art.nein.empty())
      knoepfe.dazu(
          Knopf({.text = art.nein, .bei = [aus] { aus(false); }, .anfangsFokus = art.gefaehrlich}).als("frage_nein"));
    knoepfe.dazu(Knopf({.text = art.ja,
                        .bei = [aus] { aus(true); },
                        .stil = art.gefaehrlich ? KnopfStil::gefahr : KnopfStil::gefuellt})
                     .als("frage_ja"));
    return DialogRahmen({.titel = art.titel,
                         .inhalt = art.text.empty() ? Abstand() : Text(art.text, {.umbruch = true}).als("frage_text"),
                         .knoepfe = std::move(knoepfe),
                         .breite = 440})
        .tasten([aus, gefaehrlich = art.gefaehrlich](const Taste& t) {
          if (!t.ist("Enter") || gefaehrlich) return false;  // a second Enter must not destroy anything
          aus(true);
          return true;
        });
  });
  co_return antwort.value_or(false);
}

Aufgabe<> hinweisen(std::string titel, std::string text) {
  co_await fragen({.titel = std::move(titel), .text = std::move(text)});
}

struct FortschrittsDialog::Kern {
  Art art;
  std::optional<double> anteil;
  std::string text;
  Ausgang<bool> aus;
  bool abgebrochen = false, sichtbar = false;
  std::function<void()> beiAbbruch;
  std::weak_ptr<Zustand> zustand;

  ~Kern() { aus.abbrechen(); }
  void neu() const {
    if (const auto z = zustand.lock()) z->neuBauen();
  }
};

namespace {

// `K` is FortschrittsDialog::Kern, which only the class itself may name.
template <class K>
class FortschrittZustand : public ZustandMit<std::weak_ptr<K>> {
  int _uhr = 0;
  void start() override {
    if (const auto k = this->ein().lock()) k->zustand = this->weak_from_this();
    _uhr = Schleife::instanz().in(250, [this] {
      if (const auto k = this->ein().lock()) k->sichtbar = true;
      this->neuBauen();
    });
  }
  void ende() override { Schleife::instanz().weg(_uhr); }
  void abbrechen() {
    const auto k = this->ein().lock();
    if (!k || !k->sichtbar || !k->art.abbrechbar || std::exchange(k->abgebrochen, true)) return;
    if (k->beiAbbruch) k->beiAbbruch();
    this->neuBauen();
  }

  Knoten bauen() override {
    const auto k = this->ein().lock();
    Knoten sperre = Zeigerflaeche(
        Abstand(), {.auf = [](const Zeiger&) { return true; }, .rad = [](const Zeiger&) { return true; }});
    const auto schlucken = [this](const Taste& t) {
      if (t.ist("Escape")) abbrechen();
      return true;
    };
    if (!k || !k->sichtbar) return std::move(sperre).tasten(schlucken);
    Kinder knoepfe;
    if (k->art.abbrechbar) {
      knoepfe.dazu(Knopf({.text = tr("Abbrechen"), .bei = [this] { abbrechen(); }})
                       .aktiv(!k->abgebrochen)
                       .als("fortschritt_abbrechen"));
    }
    const std::string& text = k->text.empty() ? k->art.text : k->text;
    Knoten rahmen =
        DialogRahmen({.titel = k->art.titel,
                      .inhalt = Spalte({text.empty() ? nullptr : Text(text, {.umbruch = true}).als("fortschritt_text"),
                                        Fortschritt(k->anteil).als("fortschritt")},
                                       12),
                      .knoepfe = std::move(knoepfe),
                      .breite = 420});
    return Schichten({std::move(sperre).klasse("schleier"),
                      Schichten({std::move(rahmen)}).klasse("dialog schatten").lage(Lage::mitte, Lage::mitte).rand(24)})
        .tasten(schlucken);
  }
};

}  // namespace

FortschrittsDialog::FortschrittsDialog(Art art) : _kern(std::make_shared<Kern>()) {
  _kern->art = std::move(art);
  starten([](Ausgang<bool> aus, std::weak_ptr<Kern> kern) -> Aufgabe<> {
    const int nr = innen::ebeneDazu(
        {.art = EbenenArt::ganz, .wegklickbar = false}, [kern] { return teil<FortschrittZustand<Kern>>(kern); },
        [aus] { aus.abbrechen(); });
    co_await aus.signal;
    innen::ebeneWeg(nr);
  }(_kern->aus, _kern));
}
void FortschrittsDialog::setzen(std::optional<double> anteil, std::string text) const {
  _kern->anteil = anteil;
  if (!text.empty()) _kern->text = std::move(text);
  _kern->neu();
}
bool FortschrittsDialog::abgebrochen() const { return _kern->abgebrochen; }
void FortschrittsDialog::beiAbbruch(std::function<void()> f) const {
  _kern->beiAbbruch = std::move(f);
  if (!std::exchange(_kern->art.abbrechbar, true)) _kern->neu();
}
void FortschrittsDialog::schliessen() const { _kern->aus.abbrechen(); }

}  // namespace ostrel
