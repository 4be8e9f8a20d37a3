// The layer's picture. Most annotations rest while the pointer moves: they are painted once, below what follows it.
#include <cairo.h>

#include <algorithm>

#include "l10n/sprache.h"
#include "widgets/ebene_innen.h"
#include "widgets/ebene_maler.h"
#include "widgets/ebene_raster.h"

namespace ostrel {
namespace {

constexpr double VORSCHAU_DECKUNG = 0.5;

// With half its strength, whatever f paints.
template <class F>
void blass(cairo_t* c, F f) {
  // The group gathers what f paints on a surface of its own, and only the whole is faded. Fading
  // each stroke by itself would show overlaps stronger than the rest. The group also saves and
  // restores the context's state, so nothing f sets there outlasts it.
  cairo_push_group(c);
  f();
  cairo_pop_group_to_source(c);
  cairo_paint_with_alpha(c, VORSCHAU_DECKUNG);
}

}  // namespace

// Gathers what is shown in place of annotations on the page and counts in fest how many at the
// front can rest. The first replaced one ends the resting part, since all above it must be painted
// after it to keep the stacking. Of ten annotations with the fifth and the eighth replaced, fest
// is 4, and six are painted anew with each move.
AnmerkungsEbene::Innen::Bild AnmerkungsEbene::Innen::bild(int seite) {
  Bild b;
  for (const auto& t : e._teile)
    for (auto& r : t->ersatz(seite)) b.ersatz.push_back(std::move(r));
  // Until the drag has made a changed annotation, nothing is replaced. A copying drag leaves the
  // original where it is; its copy is shown by entwurfAuf instead.
  if (griff && zugSeite == seite && griff->neu != griff->alt && !griff->kopieren)
    b.ersatz.push_back({griff->alt, {griff->neu}});
  const auto& alle = e.anmerkungen(seite);
  b.fest = alle.size();
  // A replaced annotation that is not on this page's list gives the list's size here and so leaves
  // fest as it was.
  for (const auto& [alt, neu] : b.ersatz)
    b.fest = std::min(b.fest, static_cast<size_t>(std::find(alle.begin(), alle.end(), alt) - alle.begin()));
  return b;
}

// The layer's own draft comes first, then the copy being dragged, then the first part that has
// one; so there is at most one draft for a page.
AnmerkungPtr AnmerkungsEbene::Innen::entwurfAuf(int seite) const {
  if (entwurf && zugSeite == seite) return entwurf;
  if (griff && griff->kopieren && zugSeite == seite && griff->neu != griff->alt) return griff->neu;
  for (const auto& t : e._teile)
    if (AnmerkungPtr a = t->entwurf(seite)) return a;
  return nullptr;
}

AnmerkungPtr AnmerkungsEbene::entwurf(int seite) const { return _i->entwurfAuf(seite); }
AnmerkungPtr AnmerkungsEbene::gezogen(const AnmerkungPtr& a) const {
  return _i->griff && _i->griff->alt == a && !_i->griff->kopieren ? _i->griff->neu : a;
}

void AnmerkungsEbene::malen(cairo_t* c, const SeitenAnsicht& s) {
  for (const auto& t : _teile) {
    cairo_save(c);
    t->malenUnten(c, s);
    cairo_restore(c);
  }
  const size_t fest = _i->bild(s.index).fest;
  // malenBewegt goes on from this number, so it has to be what this picture really holds.
  _i->gemalt[s.index] = fest;
  std::erase_if(_i->gemalt, [this](const auto& g) { return g.first >= editor->bearbeitung->seitenzahl(); });
  const Innen::Liste& l = _i->liste(s.index);
  _i->vorrat.malen(c, s, {l.anmerkungen, l.umrisse, fest, l.stand});
}

void AnmerkungsEbene::malenBewegt(cairo_t* c, const SeitenAnsicht& s) {
  const Innen::Bild bild = _i->bild(s.index);
  const auto& alle = anmerkungen(s.index);
  const auto it = _i->gemalt.find(s.index);
  // Starts where the resting picture stopped, not where it would stop now. If that picture holds
  // ten and a drag has since lowered fest to 4, starting at 4 would paint six of them twice.
  for (size_t i = it == _i->gemalt.end() ? bild.fest : it->second; i < alle.size(); ++i) {
    const auto ersatz =
        std::find_if(bild.ersatz.begin(), bild.ersatz.end(), [&](const auto& r) { return r.first == alle[i]; });
    if (ersatz == bild.ersatz.end()) {
      anmerkungMalen(c, s, *alle[i]);
    } else {
      anmerkungenMalen(c, s, ersatz->second);
    }
  }
  const AnmerkungPtr entwurf = _i->entwurfAuf(s.index);
  if (entwurf) anmerkungMalen(c, s, *entwurf, true);

  const AnmerkungsSteuerung& st = *steuerung;
  if (st.auswahl && st.auswahl->seite == s.index) {
    // While dragging, the handles follow the changed annotation, which is not in the page's list
    // yet. Otherwise the selected one must still be in the list, or handles would stand around
    // nothing.
    const bool gegriffen = _i->griff && !_i->griff->kopieren;
    const bool da = std::find(alle.begin(), alle.end(), st.auswahl->anmerkung) != alle.end();
    if (gegriffen || da)
      griffeMalen(c, s, gegriffen ? *_i->griff->neu : *st.auswahl->anmerkung,
                  st.modus == Modus::auswahl || st.modus == Modus::zeichnen);
    for (const AnmerkungPtr& a : st.weitere) weiterenRahmenMalen(c, s, *a);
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
  if (!schwebt || schwebt->seite.index != s.index || zug != Zug::keiner || e.offen()) return;
  const bool stempel = st.zeichnet(AnmerkungsArt::stempel) || (st.zeichnet(AnmerkungsArt::bild) && st.stempel);
  if (stempel) {
    if (const AnmerkungPtr a = e.platziert(*st.werkzeug, s.index, pdfPunkt(*schwebt)))
      blass(c, [&] { anmerkungMalen(c, s, *a); });
  } else if (st.textWerkzeug() && !entwurf) {
    const Farbe farbe = st.modus == Modus::textHinzufuegen ? 0xFF000000 : st.textFarbeFuer(*st.werkzeug) | 0xFF000000;
    // The size follows the zoom but not below 6: a size of 12 at a factor of 0.25 would give 3 and
    // is painted with 6.
    blass(c, [&] { textMalen(c, schwebt->ort, tr("Text"), st.format, std::max(st.groesse * s.faktor, 6.0), farbe); });
  }
}

}  // namespace ostrel
