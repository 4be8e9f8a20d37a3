// The layer's picture. Most annotations rest while the pointer moves: they are painted once, below what follows it.
#include <cairo.h>

#include <algorithm>

#include "l10n/sprache.h"
#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/anmerkungsebene/raster.h"
#include "widgets/anmerkungsebene/schreiben.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr double VORSCHAU_DECKUNG = 0.5;

// Paper ends at its edge.
void aufBlatt(cairo_t* c, const SeitenAnsicht& s) {
  cairo_rectangle(c, 0, 0, s.rechteck.b, s.rechteck.h);
  cairo_clip(c);
}

// With half its strength, whatever f paints.
template <class F>
void blass(cairo_t* c, F f) {
  cairo_push_group(c);
  f();
  cairo_pop_group_to_source(c);
  cairo_paint_with_alpha(c, VORSCHAU_DECKUNG);
}

}  // namespace

Radiert AnmerkungsEbene::Innen::ersatz(int seite) {
  Radiert aus;
  for (const auto& t : e._teile)
    for (auto& r : t->ersatz(seite)) aus.push_back(std::move(r));
  if (!griff || zugSeite != seite || !griff->bewegt() || griff->kopieren) return aus;
  aus.push_back({griff->alt, {griff->neu}});
  for (size_t i = 0; i < griff->mit.size(); ++i) aus.push_back({griff->mit[i], {griff->mitNeu[i]}});
  return aus;
}

AnmerkungPtr AnmerkungsEbene::Innen::entwurfAuf(int seite) const {
  if (entwurf && zugSeite == seite) return entwurf;
  if (griff && griff->kopieren && zugSeite == seite && griff->bewegt()) return griff->neu;
  for (const auto& t : e._teile)
    if (AnmerkungPtr a = t->entwurf(seite)) return a;
  return nullptr;
}

AnmerkungPtr AnmerkungsEbene::entwurf(int seite) const { return _i->entwurfAuf(seite); }
AnmerkungPtr AnmerkungsEbene::gezogen(const AnmerkungPtr& a) const {
  const auto& g = _i->griff;
  if (!g || g->kopieren) return a;
  if (g->alt == a) return g->neu;
  const auto i = std::ranges::find(g->mit, a);
  return i == g->mit.end() ? a : g->mitNeu[size_t(i - g->mit.begin())];
}

void AnmerkungsEbene::malen(cairo_t* c, const SeitenAnsicht& s) {
  for (const auto& t : _teile) {
    cairo_save(c);
    t->malenUnten(c, s);
    cairo_restore(c);
  }
  const Innen::Liste& l = _i->liste(s.index);
  std::vector<AnmerkungPtr>& fehlende = _i->fehlende[s.index];
  fehlende = ersetzte(_i->ersatz(s.index));
  cairo_save(c);
  aufBlatt(c, s);
  _i->vorrat.malen(c, s, {l.anmerkungen, l.umrisse, fehlende, l.stand});
  _i->darueber.malen(c, s, editor);
  cairo_restore(c);
}

void AnmerkungsEbene::malenBewegt(cairo_t* c, const SeitenAnsicht& s) {
  // What is dragged stays below the pointer when its page has rolled out of view: the first one there paints it.
  if (const auto dort = _i->griff ? ansicht(_i->zugSeite) : std::nullopt) {
    const auto sichtbare = editor->betrachter.sichtbareSeiten();
    const bool fern = std::ranges::find(sichtbare, _i->zugSeite, &SeitenAnsicht::index) == sichtbare.end();
    if (fern && !sichtbare.empty() && sichtbare.front().index == s.index) {
      cairo_save(c);
      cairo_translate(c, dort->rechteck.x - s.rechteck.x, dort->rechteck.y - s.rechteck.y);
      anmerkungenMalen(c, *dort, _i->griff->gezogene());
      cairo_restore(c);
    }
  }
  const Radiert ersatz = _i->ersatz(s.index);
  for (const AnmerkungPtr& a : _i->fehlende[s.index]) {
    const auto neu = std::find_if(ersatz.begin(), ersatz.end(), [&](const auto& r) { return r.first == a; });
    if (neu != ersatz.end()) {
      anmerkungenMalen(c, s, neu->second);
    } else if (gezeigt(s.index, a)) {
      cairo_save(c);
      aufBlatt(c, s);
      anmerkungMalen(c, s, *a);
      cairo_restore(c);
    }
  }
  const AnmerkungPtr entwurf = _i->entwurfAuf(s.index);
  if (entwurf) {
    cairo_save(c);
    if (!_i->griff) aufBlatt(c, s);  // what is seen while drawing is what stays; a copy may go to another page
    const bool kopien = _i->griff && _i->griff->neu == entwurf;
    for (const AnmerkungPtr& a : kopien ? _i->griff->gezogene() : std::vector{entwurf}) anmerkungMalen(c, s, *a, true);
    cairo_restore(c);
  }

  const AnmerkungsSteuerung& st = *steuerung;
  if (st.auswahl && st.auswahl->seite == s.index) {
    const bool gegriffen = _i->griff && !_i->griff->kopieren;
    const bool da = gegriffen || gezeigt(s.index, st.auswahl->anmerkung);
    std::vector<AnmerkungPtr> alle = st.ausgewaehlte();
    for (AnmerkungPtr& a : alle) a = gezogen(a);
    for (size_t i = da ? 0 : 1; i < alle.size(); ++i) auswahlRahmenMalen(c, s, *alle[i]);
    if (da && st.modus == Modus::auswahl) griffeMalen(c, s, alle);  // a drawing tool leaves alone what is there
  }
  if (st.objektRahmenSeite == s.index)
    for (const PdfRechteck& r : st.objektRahmen)
      rahmenMalen(c, zuBildschirm(r.erweitert(2), s), AUSWAHL_FARBE, 1.5, 0x221AA3D6);
  if (_i->zug == Innen::Zug::auswahlRahmen && _i->zugSeite == s.index)
    gummibandMalen(c, zuBildschirm(PdfRechteck::ausPunkten(_i->rahmenVon, _i->rahmenBis), s));
  _i->vorschauMalen(c, s);
  for (const auto& t : _teile) {
    cairo_save(c);
    t->malen(c, s);
    cairo_restore(c);
  }
  if (_fang && st.fangen.an && st.fangen.markierung && _fangSeite == s.index) fangMarkeMalen(c, *_fang);
}

// What the next tap would place, below the mouse.
void AnmerkungsEbene::Innen::vorschauMalen(cairo_t* c, const SeitenAnsicht& s) {
  if (!schwebt || schwebt->seite.index != s.index || zug != Zug::keiner) return;
  // Who fills in a paper form goes from line to line: the next text shows where it would stand while one is open.
  if (e.offen() && !(st.textWerkzeug() && e.teil<SchreibTeil>()->weitVon(s.index, schwebt->punkt))) return;
  const bool stempel = st.zeichnet(AnmerkungsArt::stempel) || (st.zeichnet(AnmerkungsArt::bild) && st.stempel);
  if (stempel) {
    if (const AnmerkungPtr a = e.platziert(*st.werkzeug, s.index, schwebt->punkt))
      blass(c, [&] { anmerkungMalen(c, s, *a); });
  } else if (st.textWerkzeug() && !entwurf) {
    const Farbe farbe = st.modus == Modus::textHinzufuegen ? 0xFF000000 : st.textFarbeFuer(*st.werkzeug) | 0xFF000000;
    const Punkt ort = zuBildschirm(e.teil<SchreibTeil>()->neueEcke(s.index, schwebt->punkt), s);
    blass(c, [&] { textMalen(c, ort, tr("Text"), st.format, std::max(st.groesse * s.faktor, 6.0), farbe); });
  }
}

}  // namespace ostrel
