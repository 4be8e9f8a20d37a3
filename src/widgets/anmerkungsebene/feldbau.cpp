/*
 * Lets the fields of a form be drawn, moved and resized with the pointer. ziehAnfang records in
 * _zug what was grabbed: a corner, one or more fields, or a free place for a new field. ziehen
 * works out nothing but frames, which malen draws; the document stays as it is until ziehEnde.
 * That hands a new frame to a hook, or lets aufBlatt fit the frames to their page and anwenden
 * replace the fields together. eckeBei decides both the pointer's shape and what a press grabs, so
 * the two agree.
 */
#include "widgets/anmerkungsebene/feldbau.h"

#include <algorithm>
#include <cmath>

#include "data/modell/formular/feld_ablage.h"
#include "data/modell/formular/feld_anordnung.h"
#include "l10n/sprache.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/malen/anmerkungs_maler.h"
#include "widgets/malen/feld_maler.h"

namespace ostrel {
namespace {

constexpr double KLEINSTES = 6;  // points, of a field's sides
constexpr Farbe GEWAEHLT = 0xFFF57C00, ENTWURF = 0x331AA3D6;

// The opposite corner stays where it is, and the moved side stops KLEINSTES before it. With links
// 10 and rechts 50, a pull of 60 to the right gives min(70, 44) = 44.
PdfRechteck eckeVerschoben(PdfRechteck r, int ecke, PdfPunkt weg) {
  if (ecke == 0 || ecke == 3) r.links = std::min(r.links + weg.x, r.rechts - KLEINSTES);
  if (ecke == 1 || ecke == 2) r.rechts = std::max(r.rechts + weg.x, r.links + KLEINSTES);
  if (ecke == 0 || ecke == 1) r.unten = std::min(r.unten + weg.y, r.oben - KLEINSTES);
  if (ecke == 2 || ecke == 3) r.oben = std::max(r.oben + weg.y, r.unten + KLEINSTES);
  return r;
}

// What the file knows of buttons, pictures and signatures beside their values would stay behind.
bool kannUmziehen(const FormFeldPtr& f) {
  return f->neu || f->typ == FeldTyp::text || f->typ == FeldTyp::datum || f->typ == FeldTyp::menue ||
         f->typ == FeldTyp::liste;
}

// On another page a field of the file is a new one, with its name, its value and its settings.
FormFeldPtr fuerAndereSeite(const FormFeldPtr& feld) {
  if (feld->neu) return feld;
  return feldKopie(*feld, feld->name, {})->kopie([&](FeldDaten& f) { f.wert = feld->wert; });
}

}  // namespace

std::optional<FeldbauTeil::Ecke> FeldbauTeil::eckeBei(const SeitenZeiger& z) const {
  const PdfPunkt p = z.punkt;
  const bool finger = ebene.fingerEingabe();
  const double griff = inPunkten(z.seite, ebene.reicht(8, 22));
  const auto felder = ebene.felder(z.seite.index);
  const bool imFeld = std::ranges::any_of(felder, [&](const FormFeldPtr& f) { return f->rechteck.enthaelt(p); });
  // From the last to the first, because malen draws the later ones on top.
  for (size_t i = felder.size(); i-- > 0;) {
    const PdfRechteck& r = felder[i]->rechteck;
    // Beside a field begins the next one: only fingers grab it from outside, where nothing else lies.
    if (!r.enthaelt(p) && (!finger || imFeld)) continue;
    // A quarter of the shorter side at most: in a field of 40 by 12 points a corner reaches 3
    // points, which leaves the middle free for moving.
    const double d = std::min(griff, std::min(r.breite(), r.hoehe()) / 4);
    const PdfPunkt ecken[] = {{r.links, r.unten}, {r.rechts, r.unten}, {r.rechts, r.oben}, {r.links, r.oben}};
    for (int e = 0; e < 4; ++e)
      if (std::fabs(p.x - ecken[e].x) <= d && std::fabs(p.y - ecken[e].y) <= d) return Ecke{felder[i], e};
    if (r.enthaelt(p)) return std::nullopt;  // it covers those below
  }
  return std::nullopt;
}

// True means that the press is used up, even if no drag comes of it: while the editor is busy,
// when changes are not allowed, or on a free place with no field type chosen. Without _zug the
// later calls do nothing.
bool FeldbauTeil::ziehAnfang(const SeitenZeiger& z) {
  if (st.modus != Modus::feldAnlegen) return false;
  const EditorKontext& e = *ebene.editor;
  if (e.beschaeftigt()) return true;
  if (!ebene.editor->darfBeigabenAendern()) return true;
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  Zug zug{.seite = seite, .von = p};
  if (const auto ecke = eckeBei(z)) {
    zug.ecke = ecke->nr;
    zug.felder = {ecke->feld};
  } else if (const FormFeldPtr f = ebene.feldBei(seite, p)) {
    // The grabbed field comes first, the other chosen ones of this page after it. ziehEnde judges
    // by the first whether anything has moved.
    zug.felder = {f};
    const auto gewaehlt = [&](const FormFeldPtr& x) {
      return std::find(st.feldAuswahl.begin(), st.feldAuswahl.end(), x) != st.feldAuswahl.end();
    };
    if (gewaehlt(f))
      for (const FormFeldPtr& x : ebene.felder(seite))
        if (x != f && gewaehlt(x)) zug.felder.push_back(x);
  } else if (!st.feldTyp) {
    return true;
  }
  // One frame for each field, at the same index. For a new field there is none until ziehen runs,
  // by which ziehEnde knows a press without movement.
  for (const FormFeldPtr& f : zug.felder) zug.rahmen.push_back(f->rechteck);
  _zug = std::move(zug);
  return true;
}

// The cells of a table share their corners: who draws from one into the free place beside a field means the next cell.
// A corner that is pulled away from its field, with no other field there, makes it larger.
bool FeldbauTeil::neuesDaneben(const Zug& zug, const SeitenZeiger& z) const {
  if (!zug.ecke || !st.feldTyp) return false;
  const PdfRechteck &r = zug.felder[0]->rechteck, neu = PdfRechteck::ausPunkten(zug.von, z.punkt);
  // The new side must reach 60 % of the old one, held between 6 and 12 points: beside a field 15
  // wide 9 are enough, beside one of 100 it takes 12.
  const auto gross = [](double neu, double alt) { return neu >= std::clamp(0.6 * alt, KLEINSTES, 2 * KLEINSTES); };
  if (!gross(neu.breite(), r.breite()) || !gross(neu.hoehe(), r.hoehe())) return false;
  // Nobody draws more exactly.
  const double nah = std::min(std::max(inPunkten(z.seite, 3), 3.0), std::min(neu.breite(), neu.hoehe()) / 4);
  // Small overlaps with neighbours do not count. nah is at most a quarter of the shorter side, so
  // at least half of each side remains to be tested. The grabbed field is among those tested: a
  // drag into it makes it smaller.
  const PdfRechteck innen = neu.erweitert(-nah);
  const auto felder = ebene.felder(zug.seite);
  const auto imWeg = [&](const FormFeldPtr& f) {
    const PdfRechteck& da = f->rechteck;
    return da.links < innen.rechts && da.rechts > innen.links && da.unten < innen.oben && da.oben > innen.unten;
  };
  if (std::ranges::any_of(felder, imWeg)) return false;
  const PdfPunkt aussen = zug.von - r.mitte(), weg = z.punkt - zug.von;
  // Pulled from the upper right corner to the right and down, the frame leaves the field's
  // diagonal in y: a new one. Straight outwards it is one only if another field touches the
  // corner.
  if (aussen.x * weg.x < 0 || aussen.y * weg.y < 0) return true;
  return std::ranges::any_of(
      felder, [&](const FormFeldPtr& f) { return f != zug.felder[0] && f->rechteck.erweitert(nah).enthaelt(zug.von); });
}

void FeldbauTeil::ziehen(const SeitenZeiger& z) {
  if (!_zug) return;
  const PdfPunkt p = z.punkt, weg = p - _zug->von;
  // Decided anew at each movement, so a drag can change between resizing and a new field. It takes
  // a grabbed corner, and then there is one field and one frame in either case.
  _zug->daneben = neuesDaneben(*_zug, z);
  if (_zug->felder.empty() || _zug->daneben) {
    _zug->rahmen = {PdfRechteck::ausPunkten(_zug->von, p)};
    return;
  }
  for (size_t i = 0; i < _zug->felder.size(); ++i) {
    const PdfRechteck& r = _zug->felder[i]->rechteck;
    // Reckoned from where the field stood at the start, not from the last frame: steps do not add
    // up, and a drag back undoes the limit on the size.
    _zug->rahmen[i] = _zug->ecke ? eckeVerschoben(r, *_zug->ecke, weg) : r.verschoben(weg.x, weg.y);
  }
}

void FeldbauTeil::ziehEnde(const SeitenZeiger& z) {
  auto zug = std::exchange(_zug, std::nullopt);
  if (!zug || zug->rahmen.empty()) return;
  const PdfRechteck& r = zug->rahmen[0];
  if (!zug->felder.empty() && !zug->daneben) {
    // Back at about its old place, nothing is written.
    if (r.ungefaehr(zug->felder[0]->rechteck, 0.999)) return;
    // A resized field stays on its page, wherever the pointer was let go.
    if (!zug->ecke) aufBlatt(*zug, ebene.editor->betrachter.stelleBei(z.fenster));
    anwenden(*zug);
  } else if (r.breite() < KLEINSTES && r.hoehe() < KLEINSTES) {
    ebene.tipp(z);  // a click that shook
  } else if (r.breite() >= KLEINSTES && r.hoehe() >= KLEINSTES && st.feldTyp && ebene.haken.feldAnlegen) {
    // Both sides must reach KLEINSTES. A frame of 40 by 3 points is neither a tap nor a field and
    // is dropped.
    starten(ebene.haken.feldAnlegen(zug->seite, *st.feldTyp, r), shared_from_this());
  }
}

// What is dropped on another page belongs to it.
void FeldbauTeil::aufBlatt(Zug& zug, const std::optional<SeitenStelle>& ort) const {
  const auto hier = ebene.ansicht(zug.seite);
  const auto dort = ort && std::ranges::all_of(zug.felder, kannUmziehen) && ort->index != zug.seite
                        ? ebene.ansicht(ort->index)
                        : std::nullopt;
  if (hier && dort) {
    // By way of the screen, so that a frame lands where it was seen. With the pages beginning at 0
    // and 900, one at 950 seen from the first is at 50 on the second.
    for (PdfRechteck& r : zug.rahmen) {
      const Rechteck s = zuBildschirm(r, *hier);
      r = dort->zuPdf(
          Rechteck{s.x + hier->rechteck.x - dort->rechteck.x, s.y + hier->rechteck.y - dort->rechteck.y, s.b, s.h});
    }
    zug.ziel = ort->index;
  }
  // One shift for the rectangle around all frames keeps their distances to each other.
  PdfRechteck platz = zug.rahmen.front();
  for (const PdfRechteck& r : zug.rahmen) platz = platz.vereint(r);
  const PdfPunkt weg = sichtVon(*ebene.editor->eintrag(zug.ziel.value_or(zug.seite))->seite).wegAufSeite(platz);
  for (PdfRechteck& r : zug.rahmen) r = r.verschoben(weg.x, weg.y);
}

void FeldbauTeil::anwenden(const Zug& zug) {
  const EditorPtr& e = ebene.editor;
  // The document may have become shorter or busy since the drag began.
  if (e->beschaeftigt() || std::max(zug.seite, zug.ziel.value_or(0)) >= e->bearbeitung->seitenzahl()) return;
  std::map<FormFeldPtr, FormFeldPtr> ersatz;
  for (size_t i = 0; i < zug.felder.size(); ++i) {
    const FormFeldPtr& f = zug.felder[i];
    ersatz[f] = (zug.ziel ? fuerAndereSeite(f) : f)->kopie([&](FeldDaten& d) { d.rechteck = zug.rahmen[i]; });
  }
  e->aendern([&] {
    e->bearbeitung->schrittSofort([&] {
      for (const FormFeldPtr& f : zug.felder) {
        if (zug.ziel)
          e->bearbeitung->felderHinzufuegen({{*zug.ziel, {ersatz[f]}}});
        else
          e->bearbeitung->feldErsetzen(zug.seite, f, ersatz[f]);
      }
      if (zug.ziel) e->bearbeitung->felderEntfernen(zug.felder);
      std::vector<FormFeldPtr> verlegte;
      for (const FormFeldPtr& f : zug.felder) verlegte.push_back(ersatz[f]);
      // Called for moves, not for resizing. After a change of page the list of old fields is
      // empty.
      if (!zug.ecke && ebene.haken.felderVerlegt)
        ebene.haken.felderVerlegt(zug.ziel.value_or(zug.seite), verlegte,
                                  zug.ziel ? std::vector<FormFeldPtr>() : zug.felder);
    });
    // The document may hold other objects than the copies made here. The selection needs those
    // that are really there, found by name and rectangle.
    const auto& dort = e->eintrag(zug.ziel.value_or(zug.seite))->felder;
    for (auto& [alt, neu] : ersatz)
      if (std::ranges::count(dort, neu) == 0)  // worked out anew: copies may count other fields there
        for (const FormFeldPtr& f : dort)
          if (f->name == neu->name && f->rechteck == neu->rechteck) neu = f;
    st.feldAuswahlErsetzen(ersatz);
  });
}

std::optional<Zeigerform> FeldbauTeil::zeigerform(const SeitenZeiger& z) {
  if (st.modus != Modus::feldAnlegen) return std::nullopt;
  if (const auto e = eckeBei(z)) {
    // On a page that is not turned, corners 1 and 3 lie on the falling diagonal. A quarter turn
    // exchanges the diagonals: corner 1 gives 1 + 1 = 2, even, so rising.
    const bool fallend = (e->nr + drehung(z.seite)) % 2;  // from the upper left to the lower right
    return fallend ? Zeigerform::schraegNwSo : Zeigerform::schraegNoSw;
  }
  return ebene.feldBei(z.seite.index, z.punkt) ? std::optional(Zeigerform::verschieben) : std::nullopt;
}

void FeldbauTeil::malen(cairo_t* c, const SeitenAnsicht& s) {
  if (st.modus != Modus::feldAnlegen || ebene.teil<PlatzTeil>()->wartet()) return;
  const auto felder = ebene.felder(s.index);
  for (const FormFeldPtr& f : felder) feldGriffeMalen(c, s, f->rechteck, ebene.fingerEingabe());
  for (const FormFeldPtr& f : felder) {
    if (std::find(st.feldAuswahl.begin(), st.feldAuswahl.end(), f) == st.feldAuswahl.end()) continue;
    const Rechteck r = zuBildschirm(f->rechteck, s);
    rahmenMalen(c, {r.x - 2, r.y - 2, r.b + 4, r.h + 4}, GEWAEHLT, 2.5);
  }
  if (st.tabReihenfolge) {
    int nummer = 0;
    const int gedreht = int(ebene.editor->eintrag(s.index)->seite->rotation());
    // In PDF the tab order C goes by columns.
    for (const FormFeldPtr& f : tabFolge(felder, ebene.editor->bearbeitung->tabReihenfolge() == "C", gedreht))
      tabNummerMalen(c, s, f->rechteck, ++nummer);
  }
  if (_zug && _zug->seite == s.index)
    for (const PdfRechteck& r : _zug->rahmen) rahmenMalen(c, zuBildschirm(r, s), AUSWAHL_FARBE, 1.5, ENTWURF);
}

}  // namespace ostrel
