// The beginning of a drag: a handle or the body of an annotation, a selection frame, or a new drawing.
#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/treffer.h"
#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr double GRIFF = 24;  // pixels around a handle; most take a part of it

bool nahe(PdfPunkt a, PdfPunkt b, double d) { return std::fabs(a.x - b.x) <= d && std::fabs(a.y - b.y) <= d; }

}  // namespace

void AnmerkungsEbene::ziehAnfang(const SeitenZeiger& z) {
  _mods = z.mods;
  _i->zugWeg();
  _i->zugSeite = z.seite.index;
  for (const auto& t : std::vector(_teile)) {
    if (!t->ziehAnfang(z)) continue;
    _i->zug = Innen::Zug::teil;
    _i->zugTeil = t;
    return;
  }
  _i->zugBeginnen(z);
  bewegt();
}

void AnmerkungsEbene::Innen::zugBeginnen(const SeitenZeiger& z) {
  if (st.modus == Modus::auswahl) {
    if (auswahlGreifen(z, false)) return;
    zug = Zug::auswahlRahmen;
    rahmenVon = rahmenBis = z.punkt;
  } else if (st.modus == Modus::zeichnen && st.werkzeug) {
    if (!auswahlGreifen(z, true) && !vorhandeneGreifen(z)) zeichnenBeginnen(z);
  }
}

void AnmerkungsEbene::Innen::greifen(Griff g, const SeitenZeiger& z) {
  if (!e.aenderbar()) return;
  g.neu = g.alt;
  g.ort = z.punkt;
  griff = std::move(g);
  zug = Zug::griff;
  e.neu();  // the bar over the selection goes meanwhile
}

// The handles that the selected annotation shows.
std::optional<Griff> AnmerkungsEbene::Innen::griffBei(const SeitenZeiger& z) const {
  const AnmerkungPtr& a = st.auswahl->anmerkung;
  const PdfPunkt p = z.punkt;
  const double t = inPunkten(z.seite, GRIFF);
  const auto griffArt = [&](GriffTeil teil, int nr = 0) { return Griff{.teil = teil, .nr = nr, .alt = a}; };
  if (a->gesperrt) return std::nullopt;

  if (hatDrehgriff(*a)) {
    const Rechteck r = zuBildschirm(a->umriss().erweitert(RAHMEN_ABSTAND), z.seite);
    constexpr double reichweite = 16;
    if (std::fabs(z.ort.x - (r.x + r.b / 2)) <= reichweite &&
        std::fabs(z.ort.y - (r.y - DREHGRIFF_HOEHE)) <= reichweite)
      return griffArt(GriffTeil::drehen);
  }
  const bool legende = a->art == AnmerkungsArt::legende && a->punkte.size() > 1;
  if ((legende || a->art == AnmerkungsArt::textkasten) && st.weitere.empty()) {
    const auto ecken = a->kastenEcken();
    for (int i = 0; i < 4; ++i)
      if (nahe(p, ecken[size_t(i)], 0.45 * t)) return griffArt(GriffTeil::kastenEcke, i);
    const auto pfeil = a->legendenPfeil();
    if (!pfeil.empty() && pfeil[0].size() == 3 && nahe(p, pfeil[0][1], 0.45 * t)) return griffArt(GriffTeil::knick);
  }
  if (a->hatPfeilspitze() && nahe(p, a->punkte[1], t)) return griffArt(GriffTeil::spitze);
  if (st.weitere.empty() && !e.strg() && !e.alt())
    if (const auto i = eckpunktBei(*a, p, 0.5 * t)) return griffArt(GriffTeil::eckpunkt, *i);
  return std::nullopt;
}

AnmerkungPtr AnmerkungsEbene::Innen::beschriftungBei(const SeitenZeiger& z, bool nurAuswahl) const {
  if (e.alt() || e.mehrfachTaste() || st.mehrfach || !st.weitere.empty()) return nullptr;
  const double d = inPunkten(z.seite, GRIFF) / 4;
  const PdfPunkt p = z.punkt;
  const auto trifft = [&](const AnmerkungPtr& a) {
    return !a->gesperrt && istMessung(a->art) && beschriftungGetroffen(*a, p, d);
  };
  if (st.auswahl && st.auswahl->seite == z.seite.index && trifft(st.auswahl->anmerkung)) return st.auswahl->anmerkung;
  if (nurAuswahl) return nullptr;
  const auto& alle = e.anmerkungen(z.seite.index);
  const auto it = std::find_if(alle.rbegin(), alle.rend(), trifft);
  return it == alle.rend() ? nullptr : *it;
}

// True when the press was meant for an annotation, also when there is nothing to drag. `nurAuswahl`: only the selected
// one counts, as while drawing.
bool AnmerkungsEbene::Innen::auswahlGreifen(const SeitenZeiger& z, bool nurAuswahl) {
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  const bool hier = st.auswahl && st.auswahl->seite == seite;
  if (nurAuswahl && (!hier || st.werkzeugExklusiv())) return false;
  if (hier)
    if (auto g = griffBei(z)) return greifen(*std::move(g), z), true;
  if (const AnmerkungPtr b = beschriftungBei(z, nurAuswahl)) {
    if (!hier || b != st.auswahl->anmerkung) st.imWerkzeugAuswaehlen({{b, seite}});
    greifen({.teil = GriffTeil::beschriftung, .alt = b}, z);
    return true;
  }

  const double t = inPunkten(z.seite, GRIFF);
  const AnmerkungPtr a = hier ? st.auswahl->anmerkung : nullptr;
  if (a && st.weitere.empty() && a->hatStreckenEnden()) {
    // Of a short line the middle moves it.
    const double reichweite = std::min(t, abstand(a->punkte[0], a->punkte[1]) / 3);
    if (const auto i = streckenEndeBei(*a, p, reichweite)) {
      greifen({.teil = GriffTeil::linienEnde, .nr = *i, .alt = a}, z);
      return true;
    }
  }
  const std::optional<int> ecke = a && hatEckgriffe(a->art) ? eckgriffBei(*a, p, t) : std::nullopt;
  const AnmerkungPtr ziel = ecke ? a : e.treffer(seite, p);
  if (!ziel || (nurAuswahl && ziel != a)) return false;
  if (!ecke && (e.mehrfachTaste() || st.mehrfach) && a && ziel != a) {
    st.weitereUmschalten(ziel);
    return true;
  }
  const bool kopieren = !ecke && (e.strg() || e.alt()) && ziel == a && st.weitere.empty();
  if (ziel != a) st.imWerkzeugAuswaehlen({{ziel, seite}});
  if (ziel->gesperrt && !kopieren) return true;
  Griff g{.alt = ziel, .kopieren = kopieren};
  if (ecke) {
    g.teil = GriffTeil::rahmenEcke;
    g.nr = *ecke;
  } else if (!kopieren && st.weitere.empty() && ziel->hatPfeilspitze() &&
             ziel->kastenRechteck().erweitert(ziel->breite / 2 + 1).enthaelt(p)) {
    g.teil = GriffTeil::kasten;
  }
  greifen(std::move(g), z);
  return true;
}

// While drawing, shapes that are there can be corrected at their ends and corners.
bool AnmerkungsEbene::Innen::vorhandeneGreifen(const SeitenZeiger& z) {
  if (e.exklusivJetzt() || !fangbar(st.werkzeug) || (st.fangen.an && st.fangen.objekte) || perPunkte(*st.werkzeug))
    return false;
  const double t = inPunkten(z.seite, GRIFF) / 2;
  const PdfPunkt p = z.punkt;
  const Liste& l = liste(z.seite.index);
  for (size_t i = l.anmerkungen.size(); i-- > 0;) {
    if (!l.umrisse[i].erweitert(t).enthaelt(p)) continue;
    const AnmerkungPtr a = l.anmerkungen[i];
    if (a->gesperrt) continue;
    Griff g{.alt = a};
    std::optional<int> nr;
    if (a->hatStreckenEnden()) {
      g.teil = GriffTeil::linienEnde;
      nr = streckenEndeBei(*a, p, t);
    } else if (a->art == AnmerkungsArt::rechteck || a->art == AnmerkungsArt::ellipse ||
               a->art == AnmerkungsArt::wolke) {
      g.teil = GriffTeil::rahmenEcke;
      nr = eckgriffBei(*a, p, t);
    }
    if (!nr) continue;
    g.nr = *nr;
    st.imWerkzeugAuswaehlen({{a, z.seite.index}});
    greifen(std::move(g), z);
    return true;
  }
  return false;
}

void AnmerkungsEbene::Innen::zeichnenBeginnen(const SeitenZeiger& z) {
  const AnmerkungsArt art = *st.werkzeug;
  if ((perTipp(art) && art != AnmerkungsArt::textkasten) || perPunkte(art) || !e.aenderbar()) return;
  const PdfPunkt p = z.punkt;
  punkte = {fangbar(art) ? e.gefangen(z.seite, p) : p};
  if (istMarkierung(art) && (st.markierModus == MarkierModus::text || st.markierModus == MarkierModus::korrektur))
    e.zeichenDa(z.seite.index);
  entwurf = e.neue(z.seite.index, punkte);
  zug = Zug::zeichnen;
}

}  // namespace ostrel
