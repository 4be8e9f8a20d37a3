/*
 * Keeps the scale and offset at which a document is seen, decides which page is the current one,
 * and carries the reading place over new sizes and new pages. A document point lands on the screen
 * at point * skala + offset. setzen and gleiten limit a wanted view, let bewegt drop what held for
 * the old one, and reach uebernehmen at once or step by step; listeners hear of it later through
 * the loop. Before sizes or pages change, leseort notes the place in PDF coordinates, and
 * ansichtFuer makes a view of it again afterwards. Page texts are read by coroutines into a
 * limited cache.
 */
#include "betrachter/kern.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace ostrel {
namespace {

constexpr double RAND = 8;             // around the pages, in document space
constexpr double LESE_HOECHSTENS = 2;  // pages are not blown up by themselves
constexpr size_t TEXTE_HOECHSTENS = 100;

}  // namespace

// The selected characters of one page, as a half-open range. With a selection from page 2,
// character 10, to page 4, character 5, page 3 gives {0, INT_MAX}: the end is open, so callers
// must cut it to the text's length. An empty range gives nullopt, as on a last page where `bis` is
// 0.
std::optional<std::pair<int, int>> Textauswahl::auf(int seite) const {
  if (seite < vonSeite || seite > bisSeite) return std::nullopt;
  const int a = seite == vonSeite ? von : 0, b = seite == bisSeite ? bis : INT_MAX;
  if (a >= b) return std::nullopt;
  return std::pair{a, b};
}

// ---------------------------------------------------------------- where pages lie

SeitenAnsicht BetrachterKern::seitenAnsicht(int index, const Ansicht& a) const {
  const Rechteck& r = anordnung.seiten[index];
  // On whole device pixels: pictures are drawn for exactly this size and shown without being scaled.
  const auto rund = [&](double v) { return std::round(v * pixel) / pixel; };
  SeitenAnsicht s;
  s.index = index;
  s.seite = seiten[index];
  // At a `pixel` of 2, 10.3 becomes round(20.6) / 2 = 10.5. However small the scale, a page keeps
  // at least one device pixel each way.
  s.rechteck = {rund(r.x * a.skala + a.x), rund(r.y * a.skala + a.y), std::max(1 / pixel, rund(r.b * a.skala)),
                std::max(1 / pixel, rund(r.h * a.skala))};
  // Taken from the rounded height, so that it fits the rectangle really shown and may differ
  // slightly from a.skala.
  s.faktor = s.rechteck.h / std::max(1e-3, r.h);
  return s;
}

// Turns the view's rectangle back into document space and compares there. Pages that only touch
// its edge do not count. The indices come out ascending.
std::vector<int> BetrachterKern::seitenIn(const Rechteck& betrachter, const Ansicht& a) const {
  const Punkt o{(betrachter.x - a.x) / a.skala, (betrachter.y - a.y) / a.skala},
      u{o.x + betrachter.b / a.skala, o.y + betrachter.h / a.skala};
  std::vector<int> aus;
  for (size_t i = 0; i < anordnung.seiten.size(); ++i) {
    const Rechteck& r = anordnung.seiten[i];
    if (r.x < u.x && r.x + r.b > o.x && r.y < u.y && r.y + r.h > o.y) aus.push_back(int(i));
  }
  return aus;
}

std::optional<int> BetrachterKern::aktuelleSeite() const {
  if (seiten.empty() || hoehe <= 0) return std::nullopt;
  // A page that was asked for stays the current one while any of it is in sight, even if another
  // shows more.
  if (_gewollt && std::ranges::count(seitenIn({0, 0, breite, hoehe}, naechste()), *_gewollt)) return _gewollt;
  const Punkt o = zuDokument({0, 0}), u = zuDokument({breite, hoehe});
  const std::optional<int> bisher = _ort ? _ort->seite : _bisher;  // of two that are seen alike
  std::optional<int> beste;
  double groesste = 0;
  for (const int i : sichtbareSeiten()) {
    const Rechteck& r = anordnung.seiten[i];
    const double teil =
        (std::min(u.x, r.x + r.b) - std::max(o.x, r.x)) * (std::min(u.y, r.y + r.h) - std::max(o.y, r.y));
    // The page that was current has a small advantage, so that equal areas do not make the answer
    // flicker. If it shows 1000, another one needs more than 1001; if another with 1000.5 came
    // first, 1000 still beats 999.5.
    if (teil <= groesste * (i == bisher ? 0.999 : 1.001)) continue;
    groesste = teil;
    beste = i;
  }
  return beste ? beste : seiteBei({breite / 2, hoehe / 2});
}

// The page there, or the nearest one.
std::optional<int> BetrachterKern::seiteBei(Punkt betrachter) const {
  const Punkt p = zuDokument(betrachter);
  std::optional<int> naechste;
  double weite = 1e300;
  for (size_t i = 0; i < anordnung.seiten.size(); ++i) {
    const Rechteck& r = anordnung.seiten[i];
    const double dx = std::max({0.0, r.x - p.x, p.x - r.x - r.b}), dy = std::max({0.0, r.y - p.y, p.y - r.y - r.h});
    // The squared distance to the page's rectangle, 0 inside it. Of pages equally far away the
    // first wins; nothing comes back only when there are no pages.
    const double d = dx * dx + dy * dy;
    if (d >= weite) continue;
    weite = d;
    naechste = int(i);
    if (d == 0) break;
  }
  return naechste;
}

// A SeitenAnsicht that gets only its page converts without zoom and offset; adding the page's
// corner then gives document space.
Rechteck BetrachterKern::dokumentRechteck(int index, const PdfRechteck& r) const {
  const Rechteck& s = anordnung.seiten[index];
  SeitenAnsicht ungezoomt;
  ungezoomt.seite = seiten[index];
  const Rechteck innen = ungezoomt.zuBild(r);
  return {s.x + innen.x, s.y + innen.y, innen.b, innen.h};
}

// The page and, in layouts with two beside each other, its neighbour.
Rechteck BetrachterKern::zeileUm(int index) const {
  Rechteck r = anordnung.seiten[index];
  for (const int i : {index - 1, index + 1}) {
    if (i < 0 || i >= int(seiten.size())) continue;
    const Rechteck& n = anordnung.seiten[i];
    // Only a neighbour whose height range overlaps is in the same row. In a single column, where
    // one page begins below the other, the page stays alone.
    if (n.y >= r.y + r.h || n.y + n.h <= r.y) continue;
    // The far edges must be known before r.x and r.y move, as they are computed from them.
    const double rechts = std::max(r.x + r.b, n.x + n.b), unten = std::max(r.y + r.h, n.y + n.h);
    r.x = std::min(r.x, n.x), r.y = std::min(r.y, n.y);
    r.b = rechts - r.x, r.h = unten - r.y;
  }
  return r;
}

// ---------------------------------------------------------------- bounds

double BetrachterKern::kleinste() const {
  double s = BetrachterSteuerung::kleinsteSkala;
  for (const Rechteck& r : anordnung.seiten)  // any page can be seen as a whole
    s = std::min({s, breite / (r.b + 2 * RAND), hoehe / (r.h + 2 * RAND)});
  return std::max(s, 1e-3);
}

// A page's pixels are counted in whole numbers.
double BetrachterKern::groesste() const {
  constexpr double WEITESTE = 1e9;
  double s = BetrachterSteuerung::groessteSkala;
  for (const Rechteck& r : anordnung.seiten) s = std::min(s, WEITESTE / (std::max(r.b, r.h) * pixel));
  return std::max(s, kleinste());
}

Ansicht BetrachterKern::begrenzt(Ansicht a) const {
  // std::clamp lets NaN through, so a broken view is replaced by the present one.
  if (!std::isfinite(a.skala) || !std::isfinite(a.x) || !std::isfinite(a.y)) return ansicht;
  // The scale comes first: how far the offsets may go depends on the size the document has at that
  // scale.
  a.skala = std::clamp(a.skala, kleinste(), groesste());
  a.x = begrenzterOrt(a.x, anordnung.breite * a.skala, breite);
  a.y = begrenzterOrt(a.y, anordnung.hoehe * a.skala, hoehe);
  return a;
}

// ---------------------------------------------------------------- moving

void BetrachterKern::melden() {
  if (std::exchange(_gemeldet, true)) return;
  Schleife::instanz().spaeter([ich = weak_from_this()] {
    const auto k = ich.lock();
    if (!k) return;
    k->_gemeldet = false;
    k->ansichtMelder.melden();
  });
}

void BetrachterKern::uebernehmen(Ansicht a) {
  if (a == ansicht) return;
  ansicht = a;
  if (ziel) ziel->verschoben();
  melden();
}

void BetrachterKern::anhalten() { _fahrt.anhalten(); }

// Must run before the view changes: it notes the page that is current until now and compares the
// scales. It clears _gewollt and may clear _passung, so callers that want either set it
// afterwards.
void BetrachterKern::bewegt(const Ansicht& nach) {
  _bisher = aktuelleSeite();
  _gewollt.reset();
  _ort.reset();
  if (nach.skala != ansicht.skala) _passung = Passung::keine;
}

void BetrachterKern::setzen(Ansicht a) {
  anhalten();
  a = begrenzt(a);
  bewegt(a);
  uebernehmen(a);
}

void BetrachterKern::gleiten(Ansicht a, int ms) {
  if (ms <= 0 || !bereit() || !ziel->animiert()) return setzen(a);
  a = begrenzt(a);
  bewegt(a);
  _fahrt.gleiten(ansicht, a, ms);
  ziel->takt();
}

void BetrachterKern::rollen(double dx, double dy, int ms) {
  // Builds on naechste() rather than on `ansicht`. A positive dy lowers a.y, so the content moves
  // up.
  Ansicht a = naechste();
  a.x -= dx, a.y -= dy;
  gleiten(a, ms);
}

void BetrachterKern::schwung(Punkt tempo) {
  _ort.reset();
  _fahrt.schwung(tempo);
  if (ziel) ziel->takt();
}

// One frame of a movement. Each position passes through begrenzt, and the next frame is asked for
// only while the movement goes on.
void BetrachterKern::schritt() {
  if (!_fahrt.unterwegs()) return;
  uebernehmen(_fahrt.schritt(ansicht, [this](const Ansicht& a) { return begrenzt(a); }));
  if (ziel && _fahrt.unterwegs()) ziel->takt();
}

// Where nobody points, the middle stays, and pages that fit come there.
Ansicht BetrachterKern::gezoomt(double skala, std::optional<Punkt> um) const {
  // Limited before the offset is computed: if only begrenzt cut the scale, the offset would belong
  // to another one and the fixed point would slip.
  skala = std::clamp(skala, kleinste(), groesste());
  Ansicht a = ostrel::gezoomt(naechste(), skala, um.value_or(naechste().nachInnen({breite / 2, hoehe / 2})));
  if (const auto hier = um ? std::nullopt : aktuelleSeite(); hier && zeileUm(*hier).b * skala <= breite)
    a.x = waagrecht(*hier, skala);
  return begrenzt(a);
}

void BetrachterKern::zoomAn(Punkt p, double faktor, int ms) {
  const Ansicht& a = naechste();
  gleiten(gezoomt(a.skala * faktor, a.nachInnen(p)), ms);
}

Ansicht BetrachterKern::eingepasst(const Rechteck& r, double rand) const {
  const double platzB = std::max(1.0, breite - 2 * rand), platzH = std::max(1.0, hoehe - 2 * rand);
  // The tighter direction decides. A rectangle of 200 × 100 in a view of 800 × 600 without margin
  // gets min(4, 6) = 4, and its middle goes to the view's middle.
  const double skala =
      std::clamp(std::min(platzB / std::max(1e-3, r.b), platzH / std::max(1e-3, r.h)), kleinste(), groesste());
  return begrenzt({skala, breite / 2 - (r.x + r.b / 2) * skala, hoehe / 2 - (r.y + r.h / 2) * skala});
}

bool BetrachterKern::zeilePasst(int index) const { return zeileUm(index).b * naechste().skala <= breite; }

// Pages beside each other stay together as long as they fit. Of a page that is wider than the view, the same columns
// as before come into sight; one of another width begins at its left.
double BetrachterKern::waagrecht(int index, double skala) const {
  const Rechteck zeile = zeileUm(index), &seite = anordnung.seiten[index];
  const auto mitte = [&](const Rechteck& r) { return (breite - r.b * skala) / 2 - r.x * skala; };
  if (zeile.b * skala <= breite) return mitte(zeile);
  // The page fits but its row does not: the page is centred as far as the row's edges allow. With
  // a row from 0 to 1000, a page from 0 to 500, a view of 600 and scale 1, the middle would be at
  // 50; the clamp to −400…0 makes it 0.
  if (seite.b * skala <= breite)
    return std::clamp(mitte(seite), breite - (zeile.x + zeile.b) * skala, -zeile.x * skala);
  // `links` puts the page's left edge at the view's left, `rechts` its right edge at the view's
  // right. The page is wider than the view, so `rechts` is the smaller one and the clamp is valid.
  const double links = -seite.x * skala, rechts = breite - (seite.x + seite.b) * skala;
  const auto hier = aktuelleSeite();
  const bool gleich = hier && anordnung.seiten[*hier].x == seite.x && anordnung.seiten[*hier].b == seite.b;
  return gleich ? std::clamp(naechste().x, rechts, links) : links;
}

// `ganz` chooses a new scale, the other places keep the one of naechste(). At the top and at the
// end RAND stays visible beside the page, as far as begrenzt allows.
Ansicht BetrachterKern::fuerSeite(int index, SeitenLage lage) const {
  const Rechteck& r = anordnung.seiten[index];
  if (lage == SeitenLage::ganz) {
    return eingepasst({r.x - RAND, r.y - RAND, r.b + 2 * RAND, r.h + 2 * RAND}, 0);
  }
  const double skala = naechste().skala;
  double y = -(r.y - RAND) * skala;
  if (lage == SeitenLage::mitte) y = hoehe / 2 - (r.y + r.h / 2) * skala;
  if (lage == SeitenLage::ende) y = hoehe - (r.y + r.h + RAND) * skala;
  return begrenzt({skala, waagrecht(index, skala), y});
}

void BetrachterKern::gehZuSeite(int index, SeitenLage lage, int ms) {
  if (!bereit()) return;
  index = std::clamp(index, 0, int(seiten.size()) - 1);
  gleiten(fuerSeite(index, lage), ms);
  // Only after gleiten, whose bewegt sets _passung to `keine` when the scale changes and clears
  // _gewollt.
  if (lage == SeitenLage::ganz) _passung = Passung::seite;
  wollen(index);  // also where the document's end keeps it from the top
}

// Reports by itself, because the current page can change while the view stays and uebernehmen then
// says nothing.
void BetrachterKern::wollen(int index) {
  _gewollt = index;
  melden();
}

// ---------------------------------------------------------------- places that survive changes

// A page that has no other beside it counts as half of its row.
double BetrachterKern::passendeSkala(int index, Passung passung) const {
  const Rechteck &r = anordnung.seiten[index], zeile = zeileUm(index);
  const double b = (_paare && zeile == r ? 2 * r.b : zeile.b) + 2 * RAND;
  const double inBreite = breite / std::max(1.0, b);
  if (passung != Passung::seite) return std::min(LESE_HOECHSTENS, inBreite);
  return std::min(breite / std::max(1.0, r.b + 2 * RAND), hoehe / std::max(1.0, r.h + 2 * RAND));
}

std::optional<Leseort> BetrachterKern::leseort() const {
  // After a restore the place itself is handed on, not measured again from the view. Otherwise
  // rounding and limits would add up over many changes of size.
  if (_ort) {
    Leseort ort = *_ort;
    ort.rand = rand;
    return ort;
  }
  const auto seite = aktuelleSeite();
  if (!seite || breite <= 0) return std::nullopt;
  const Ansicht& a = naechste();
  const Rechteck& r = anordnung.seiten[*seite];
  const Punkt o = a.nachInnen({0, 0}), u = a.nachInnen({breite, hoehe});
  // Clamped to the page, so that what lies outside gives an empty part at its edge rather than a
  // negative size.
  const double links = std::clamp(o.x, r.x, r.x + r.b), oben = std::clamp(o.y, r.y, r.y + r.h);
  const double rechts = std::clamp(u.x, links, r.x + r.b), unten = std::clamp(u.y, oben, r.y + r.h);
  SeitenAnsicht ungezoomt;
  ungezoomt.seite = seiten[*seite];
  return Leseort{.seite = *seite,
                 .teil = ungezoomt.zuPdf(Rechteck{links - r.x, oben - r.y, rechts - links, unten - oben}),
                 .darueber = oben - o.y,
                 .rand = rand,
                 .skala = a.skala,
                 .passung = _passung,
                 .passend = passendeSkala(*seite, _passung)};
}

// The part's upper edge and its middle come where they were.
Ansicht BetrachterKern::ansichtFuer(const Leseort& ort, double weiter) const {
  const int i = std::clamp(ort.seite, 0, int(seiten.size()) - 1);
  const double passend = ort.passung == Passung::keine ? ort.passend : passendeSkala(i, ort.passung);
  // Keeps the zoom relative to the fit: a scale of 1.5 where 1.0 fitted becomes 1.2 where 0.8 fits
  // now. Without a fit the quotient is 1 and the scale stays.
  double skala = ort.skala * (passend / ort.passend);
  const Rechteck teil = dokumentRechteck(i, ort.teil), zeile = zeileUm(i), &r = anordnung.seiten[i];
  // A page that was seen from edge to edge still is; who asked for its full width may have more than `passend`.
  if (ort.passung == Passung::breite && teil.b > r.b - 0.5) skala = std::min(skala, breite / (r.b + 2 * RAND));
  double x = breite / 2 - (zeile.x + zeile.b / 2) * skala;
  // A row wider than the view shows the middle of the part that was read, but no more than RAND
  // beyond the row's edges.
  if (zeile.b * skala > breite)
    x = std::clamp(breite / 2 - (teil.x + teil.b / 2) * skala, breite - (zeile.x + zeile.b + RAND) * skala,
                   -(zeile.x - RAND) * skala);
  return begrenzt({skala, x, -(teil.y - ort.darueber + weiter) * skala});
}

// Goes past bewegt on purpose of its effect: _gewollt stays, and _ort is set last, so that the
// next change starts from the same place.
void BetrachterKern::wiederherstellen(const Leseort& ort) {
  anhalten();
  uebernehmen(ansichtFuer(ort));
  _passung = ort.passung;
  _ort = ort;
}

void BetrachterKern::gehZu(const Leseort& ort, int ms) {
  if (!bereit()) return;
  // With a `rand` of 40 now, 0 then and a scale of 2, `weiter` is 20 document units, which moves
  // the content up by 40 on the screen.
  gleiten(ansichtFuer(ort, (rand - ort.rand) / ort.skala), ms);  // to the same place on the screen
  _passung = ort.passung;
  wollen(std::clamp(ort.seite, 0, int(seiten.size()) - 1));
}

void BetrachterKern::einpassen(Passung passung, int ms) {
  const auto seite = aktuelleSeite();
  if (!bereit() || !seite) return;
  if (passung == Passung::seite) return gehZuSeite(*seite, SeitenLage::ganz, ms);
  const Rechteck& r = anordnung.seiten[*seite];
  // `mitte` is the document height at the view's middle and stays there. With a view 600 high, y =
  // −1000 and scale 2 it is 650; at scale 1 that gives y = 300 − 650 = −350. LESE_HOECHSTENS does
  // not apply here.
  const double skala = breite / (r.b + 2 * RAND), mitte = (hoehe / 2 - naechste().y) / naechste().skala;
  gleiten({skala, breite / 2 - (r.x + r.b / 2) * skala, hoehe / 2 - mitte * skala}, ms);
  _passung = passung;
}

void BetrachterKern::groesse(double b, double h, double neuePixel, double tiefer) {
  if (b == breite && h == hoehe && neuePixel == pixel) return;
  // Has to be read before the new sizes are stored, as leseort measures with the old ones.
  const auto vorher = seiten.empty() || breite <= 0 ? std::nullopt : leseort();
  breite = b, hoehe = h, pixel = neuePixel;
  if (seiten.empty() || b <= 0 || h <= 0) return;
  auto gewollt = _gewollt;
  if (vorher) {
    wiederherstellen(*vorher);
    if (tiefer != 0) {
      uebernehmen(begrenzt({ansicht.skala, ansicht.x, ansicht.y - tiefer}));
      // The view was moved away from the restored place, so the next change must measure anew.
      _ort.reset();
    }
  } else if (_gemerkt && _gemerkteZahl == int(seiten.size())) {
    wiederherstellen(*_gemerkt);
  } else {
    const int i = std::clamp(startSeite, 0, int(seiten.size()) - 1);
    if (_passung != Passung::keine) ansicht.skala = passendeSkala(i, _passung);
    uebernehmen(fuerSeite(i, SeitenLage::oben));
    gewollt = i;
  }
  _gewollt = gewollt;
  _gemerkt.reset();
  melden();
}

void BetrachterKern::seitenSetzen(std::vector<PdfPagePtr> neu, SeitenLayout layout, const std::vector<int>& herkunft) {
  // Whatever depends on the old pages and their layout is gathered here, before both are replaced.
  auto vorher = seiten.empty() || breite <= 0 ? std::nullopt : leseort();
  const auto rechteck = vorher ? anordnung.seiten[vorher->seite] : Rechteck();
  const auto teil = vorher ? dokumentRechteck(vorher->seite, vorher->teil) : Rechteck();
  const PdfPagePtr alte = vorher ? seiten[vorher->seite] : nullptr;
  const size_t zahl = seiten.size();
  std::map<int, std::shared_ptr<const TextKarte>> texte;
  bool auswahlBleibt = auswahl.has_value();
  for (size_t i = 0; i < neu.size(); ++i) {
    const int alt = i < herkunft.size() ? herkunft[i] : -1;
    // A text is kept only for a page that looks as before and has the same index, since its
    // TextKarte was built with the page number. The selection below likewise stays only if all its
    // pages do.
    if (const auto t = _texte.find(alt); t != _texte.end() && alt == int(i)) texte[alt] = t->second;
    if (auswahl && int(i) >= auswahl->vonSeite && int(i) <= auswahl->bisSeite) auswahlBleibt &= alt == int(i);
  }
  // If the first page was removed, `herkunft` is {1, 2, …}, and a reader on page 2 is found again
  // at index 1.
  if (vorher)  // the page may have moved
    if (const auto it = std::find(herkunft.begin(), herkunft.end(), vorher->seite); it != herkunft.end())
      vorher->seite = int(it - herkunft.begin());
  _texte = std::move(texte);
  _lesend.clear();
  const bool gewollt = vorher && _gewollt;
  _gewollt.reset();
  seiten = std::move(neu);
  std::vector<Seitengroesse> groessen;
  for (const auto& s : seiten) groessen.push_back({s->width(), s->height()});
  anordnung = seitenAnordnen(groessen, layout);
  const bool paare = std::exchange(_paare, layout != SeitenLayout::einzeln);
  if (auswahl && (!auswahlBleibt || auswahl->bisSeite >= int(seiten.size()))) auswahlSetzen(std::nullopt);

  if (seiten.empty()) {
    // With no pages left the place is kept together with the old count, so that groesse can
    // restore it when as many pages return.
    if (vorher) _gemerkt = vorher, _gemerkteZahl = int(zahl);
  } else if (vorher) {
    vorher->seite = std::min(vorher->seite, int(seiten.size()) - 1);
    const PdfPagePtr& neue = seiten[vorher->seite];
    const bool andereGroesse = neue->width() != alte->width() || neue->height() != alte->height();
    if (andereGroesse && neue->rotation() == alte->rotation()) {  // measured only now, or cropped: its top counts
      SeitenAnsicht ungezoomt;
      ungezoomt.seite = neue;
      // What was 100 units below the page's top is so again on the new page, instead of keeping
      // its old PDF coordinates.
      vorher->teil = ungezoomt.zuPdf(Rechteck{teil.x - rechteck.x, teil.y - rechteck.y, teil.b, teil.h});
    }
    if (gewollt) _gewollt = vorher->seite;
    // Where the page has not moved, nothing does: an edit must not push the text by a pixel.
    const bool steht =
        paare == _paare && anordnung.seiten[vorher->seite] == rechteck && begrenzt(naechste()) == naechste();
    if (!steht) wiederherstellen(*vorher);
    if (_ort) _ort->seite = vorher->seite;
  } else if (breite > 0) {
    // With the width at 0, groesse neither returns early nor looks for an old place, and so
    // chooses the remembered or the first view.
    const double b = std::exchange(breite, 0);
    groesse(b, hoehe, pixel);
  }
  melden();
}

// Keeps the remembered place right while pages move: `jetzt` gives the new index for an old one,
// and without the new count groesse would reject the place.
void BetrachterKern::seitenGewandert(const std::function<int(int)>& jetzt, int seitenzahl) {
  if (!_gemerkt) return;
  _gemerkt->seite = jetzt(_gemerkt->seite);
  _gemerkteZahl = seitenzahl;
}

// The place is taken first, since it needs the pages. Sizes of 0 make the next groesse start from
// _gemerkt.
void BetrachterKern::gegangen() {
  if (const auto ort = seiten.empty() || breite <= 0 ? std::nullopt : leseort())
    _gemerkt = ort, _gemerkteZahl = int(seiten.size());
  anhalten();
  _ort.reset();
  ziel = nullptr;
  seiten.clear();
  anordnung = {};
  breite = hoehe = 0;
  _texte.clear();
  _lesend.clear();
  gehalten.reset();
  auswahl.reset();
  melden();
}

// ---------------------------------------------------------------- text

void BetrachterKern::auswahlSetzen(std::optional<Textauswahl> neu) {
  if (neu && neu->leer()) neu.reset();
  if (neu == auswahl) return;
  auswahl = neu;
  if (ziel) ziel->neuZeichnen();
  Schleife::instanz().spaeter([ich = weak_from_this()] {
    if (const auto k = ich.lock()) k->auswahlMelder.melden();
  });
}

std::shared_ptr<const TextKarte> BetrachterKern::textDa(int index) {
  if (const auto it = _texte.find(index); it != _texte.end()) return it->second;
  if (!_lesend.count(index)) {
    // Object and index are parameters, not captures: a coroutine copies its parameters into its
    // frame, while captures would end with the lambda. The shared pointer keeps the object alive
    // during the reading.
    starten([](std::shared_ptr<BetrachterKern> k, int i) -> Aufgabe<> {
      co_await k->text(i);
      if (k->ziel) k->ziel->textGelesen();
    }(shared_from_this(), index));
  }
  return nullptr;
}

void BetrachterKern::textVorlesen(int index) {
  if (_texte.contains(index) || _lesend.contains(index)) return;
  starten([](std::shared_ptr<BetrachterKern> k, int i) -> Aufgabe<> {
    co_await k->text(i, BackgroundWorkerPriority::low);
  }(shared_from_this(), index));
}

Aufgabe<std::shared_ptr<const TextKarte>> BetrachterKern::text(int index, BackgroundWorkerPriority prioritaet) {
  if (index < 0 || index >= int(seiten.size())) co_return nullptr;
  if (const auto it = _texte.find(index); it != _texte.end()) co_return it->second;
  const PdfPagePtr seite = seiten[index];
  if (const auto it = _lesend.find(index); it != _lesend.end()) {
    // A copy, because the entry in _lesend may be gone before the wait ends. If no text is there
    // afterwards, this call reads it itself.
    const auto fertig = it->second;
    co_await fertig;
    if (const auto da = _texte.find(index); da != _texte.end()) co_return da->second;
  }
  const Signal<int> fertig;
  _lesend.insert_or_assign(index, fertig);
  std::shared_ptr<const TextKarte> t;
  try {
    auto roh = co_await seite->loadText(prioritaet);
    t = co_await imHintergrund([roh = std::move(roh), nr = index + 1] {
      return std::make_shared<const TextKarte>(seitentextAufbauen(roh.value_or(PdfPageRawText{}), nr), !roh);
    });
  } catch (const std::exception&) {
    t = std::make_shared<const TextKarte>(seitentextAufbauen({}, index + 1), true);  // damaged
  }
  // Pages may have been replaced during the reading. The text is stored only if the same page
  // still stands at this index; the caller gets it either way.
  if (index < int(seiten.size()) && seiten[index] == seite) {
    _lesend.erase(index);
    _texte[index] = t;
    if (_texte.size() > TEXTE_HOECHSTENS)  // the farther end goes
      _texte.erase(index - _texte.begin()->first > _texte.rbegin()->first - index ? _texte.begin()
                                                                                  : std::prev(_texte.end()));
  }
  // Also after an error or a change of pages, as others may be waiting for it.
  fertig.setzen(0);
  co_return t;
}

}  // namespace ostrel
