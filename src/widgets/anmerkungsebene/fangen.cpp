// Snapping, and what is read of a page for it: lines of its content, characters for marking text.
#include "data/dokument/seiten_zeichen.h"
#include "data/seiteninhalt/seiten/seiten_objekte.h"
#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/anmerkungsebene/raster.h"

namespace ostrel {
namespace {

// What was read of this page, or null; begins to read when nobody has yet. What failed stays empty.
template <class G, class F>
auto gelesen(std::map<int, G>& alle, const std::optional<SeitenAnsicht>& s, std::shared_ptr<AnmerkungsEbene> ebene,
             F lesen) -> const decltype(G::wert)* {
  if (!s) return nullptr;
  G& g = alle[s->index];
  // The same page without da is still being read: null again, but no second read. A failed read
  // has da set and an empty value, so it is not tried again either.
  if (g.seite == s->seite) return g.da ? &g.wert : nullptr;
  // Entering the page before the read starts marks it as begun and drops what an earlier page
  // object left here.
  g = {s->seite};
  starten(
      [](std::map<int, G>& a, int index, PdfPagePtr seite, F f, std::shared_ptr<AnmerkungsEbene> ebene) -> Aufgabe<> {
        // The lambda captures nothing and takes all it needs as parameters, which live in the
        // coroutine until it ends. Captures would go with the lambda itself while the read still
        // waits.
        decltype(G::wert) wert{};
        try {
          wert = co_await f(seite);
        } catch (const std::exception&) {  // the page cannot be read: drawing goes on without
        }
        // Looked up anew after waiting: linienDa may have cleared the map, or another page object
        // taken the place. A late result is then dropped.
        const auto it = a.find(index);
        if (it == a.end() || it->second.seite != seite) co_return;
        it->second = {seite, true, std::move(wert)};
        if (ebene->editor->gezeigt()) ebene->neu();  // a text that waits for it is open
      }(alle, s->index, s->seite, lesen, std::move(ebene)));
  return nullptr;
}

}  // namespace

bool fangbar(std::optional<AnmerkungsArt> art) {
  return art && !istMarkierung(*art) && !istFreihand(*art) && !perTipp(*art);
}

const std::vector<Strecke>* AnmerkungsEbene::Innen::linienDa(int seite) {
  const PdfBearbeitung& b = *e.editor->bearbeitung;
  // Which lines count depends on the layers shown. When their state has changed, the lines of all
  // pages are forgotten and read again on demand.
  if (std::exchange(linienEbenen, b.staende().ebenen) != b.staende().ebenen) linien.clear();
  std::vector<std::string> versteckt;
  for (const Ebene& ebene : b.ebenen())
    if (!b.ebeneSichtbar(ebene.name)) versteckt.push_back(ebene.name);
  return gelesen(linien, e.ansicht(seite), e.shared_from_this(),
                 [versteckt](PdfPagePtr s) { return seitenLinienLesen(std::move(s), versteckt); });
}

// Null means not read yet or not readable; zeilenDa tells the two apart by da.
const SeitenZeichen* AnmerkungsEbene::zeichenDa(int seite) {
  const auto* da = gelesen(_i->zeichen, ansicht(seite), shared_from_this(), seitenZeichenLaden);
  return da && *da ? &**da : nullptr;
}

bool AnmerkungsEbene::zeilenDa(int seite) {
  // Called for its effect: both reads begin at once instead of one after the other.
  zeichenDa(seite);
  const bool linien = _i->linienDa(seite);
  const auto z = _i->zeichen.find(seite);
  return linien && z != _i->zeichen.end() && z->second.da;
}

const SeitenZeichen& AnmerkungsEbene::Innen::zeichenOderKeine(int seite) {
  static const SeitenZeichen KEINE{};  // as pages without text have
  const SeitenZeichen* da = e.zeichenDa(seite);
  return da ? *da : KEINE;
}

std::optional<Schreibzeile> AnmerkungsEbene::schreibzeileBei(int seite, PdfPunkt p, double groesse) {
  if (!zeilenDa(seite)) return {};
  return schreibzeile(_i->zeichenOderKeine(seite), *_i->linienDa(seite), p, textDrehung(seite), groesse);
}

std::optional<Zellenplatz> AnmerkungsEbene::zelleNach(int seite, PdfPunkt p, double groesse, bool zurueck) {
  if (!zeilenDa(seite)) return {};
  return naechsteZelle(_i->zeichenOderKeine(seite), *_i->linienDa(seite), p, textDrehung(seite), groesse, zurueck);
}

// Loads the characters itself and waits for them, while zeichenDa would give null at first. The
// rectangles come by value, as they must outlast the wait.
Aufgabe<std::string> AnmerkungsEbene::markierterText(int seite, std::vector<PdfRechteck> zeilen) {
  const auto s = ansicht(seite);
  const auto zeichen = s ? co_await seitenZeichenLaden(s->seite) : std::nullopt;
  co_return zeichen ? textInRechtecken(*zeichen, zeilen, 0) : std::string();
}

// Compares on the screen and turns the result back into page coordinates. _fang and _fangSeite
// keep the hit; it is cleared first, so none is left over when snapping is off.
PdfPunkt AnmerkungsEbene::gefangen(const SeitenAnsicht& s, PdfPunkt p, const AnmerkungPtr& ohne) {
  const FangOptionen& o = steuerung->fangen;
  _fang.reset();
  _fangSeite = s.index;
  if (!o.an) return p;
  const double reichweite = inPunkten(s, pixel(o.schwelle));
  const auto aufSchirm = [&](PdfPunkt q) {
    const Punkt ort = zuBildschirm(q, s);
    return PdfPunkt{ort.x, ort.y};
  };
  std::optional<FangGeometrie> geometrie;
  if (o.objekte) {
    // Null while the lines are still being read: until then the annotations alone catch.
    const std::vector<Strecke>* linien = o.nurAnmerkungen ? nullptr : _i->linienDa(s.index);
    const Innen::Liste& l = _i->liste(s.index);
    std::vector<AnmerkungPtr> nahe;
    // The annotation given as ohne would catch itself. The outlines, one for each annotation at
    // the same index, sort out early what lies too far away.
    for (size_t i = 0; i < l.anmerkungen.size(); ++i)
      if (l.anmerkungen[i] != ohne && l.umrisse[i].erweitert(reichweite).enthaelt(p)) nahe.push_back(l.anmerkungen[i]);
    geometrie = fangGeometrie(nahe, aufSchirm, linien ? linienNahe(*linien, p, reichweite) : std::vector<Strecke>());
  }
  std::optional<double> gitter;
  if (editor->ansicht.raster) gitter = rasterAbstandMm(s) * pixelProMm(s);
  std::vector<double> senkrechte, waagerechte;
  for (const Hilfslinie& h : hilfslinienAuf(*editor, s.index))
    (h.waagrecht ? waagerechte : senkrechte).push_back(h.mm * pixelProMm(s));
  _fang = fangen(aufSchirm(p), geometrie ? &*geometrie : nullptr, o, gitter, senkrechte, waagerechte);
  // Without a hit the point goes back untouched, not by way of the screen and its rounding.
  return _fang ? zuPdf(Punkt{_fang->ort.x, _fang->ort.y}, s) : p;
}

}  // namespace ostrel
