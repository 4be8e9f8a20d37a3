/*
 * Turns calls on a viewer's handle into work for the core behind it: points are converted between
 * window, document and page, a target view is worked out, and the core moves there. Position,
 * selection and the place held by hand live in that core, so copies of a handle share them.
 * `anfassen` has to come before `fuehren`, which does nothing without a held place. Text takes a
 * path of its own: coroutines read the selected pages one after the other, leave out what is
 * hidden, and give the result to the caller or the clipboard.
 */
#include "betrachter/steuerung.h"

#include <algorithm>
#include <array>
#include <climits>

#include "betrachter/kern.h"
#include "betrachter/sichtbarer_text.h"
#include "engine/seite_pdfium.h"
#include "engine/tabellenraster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "oberflaeche/fenster.h"

namespace ostrel {
namespace {

constexpr double ECHT = 4.0 / 3;  // 100 %: pixels for each point

// Must stay in ascending order: `zoomStufe` takes the first larger stop from the front or the
// first smaller one from the back. The ends equal `kleinsteSkala` and `groessteSkala`.
constexpr std::array zoomStufen{0.05, 0.1, 0.15, 0.25, 1.0 / 3, 0.5, 2.0 / 3, 0.75, 1.0,  1.25, ECHT, 1.5,  5.0 / 3,
                                2.0,  2.5, 3.0,  4.0,  5.0,     6.0, 8.0,     12.0, 16.0, 24.0, 32.0, 48.0, 64.0};

// By value: the handle may go while they run.
Aufgabe<std::vector<PdfPageTextRange>> auswahlLesen(std::shared_ptr<BetrachterKern> k) {
  std::vector<PdfPageTextRange> aus;
  // A copy, because the selection may change while a page's text is awaited. The loop reads the
  // page count anew in each round for the same reason.
  const auto auswahl = k->auswahl;
  if (!auswahl) co_return aus;
  for (int i = auswahl->vonSeite; i <= auswahl->bisSeite && i < int(k->seiten.size()); ++i) {
    const auto t = co_await k->text(i);
    const auto teil = auswahl->auf(i);
    if (!t || !teil) continue;
    const int laenge = int(t->text->fullText.size());
    // The end may lie far beyond the text: `allesAuswaehlen` sets INT_MAX, which a page of 500
    // characters cuts to 500. A range that is empty after that is left out.
    const int von = std::min(teil->first, laenge), bis = std::min(teil->second, laenge);
    if (von < bis) aus.push_back({t->text, von, bis});
  }
  co_return aus;
}

Aufgabe<std::string> textLesen(std::shared_ptr<BetrachterKern> k, std::vector<PdfPageTextRange> bereiche) {
  std::string text;
  for (const auto& bereich : bereiche) {
    const size_t seite = size_t(bereich.pageText->pageNumber) - 1;
    const bool da = sichtbarerText() && seite < k->seiten.size();
    // Without a function to ask, or when the page is gone, the text is compared with itself and
    // `verborgen` marks nothing. After a null answer only `decke` can drop letters.
    const auto gesehen = da ? co_await sichtbarerText()(k->seiten[seite]) : bereich.pageText;
    const PdfPageText& alles = *bereich.pageText;
    std::vector<bool> ohne = gesehen ? verborgen(alles, *gesehen) : std::vector<bool>();
    if (const Buchstabendecke decke = k->decke ? k->decke(int(seite)) : nullptr) {
      // Fills up with false when there was no second reading. `tinte` may be shorter than the
      // text; characters beyond its end keep the mark they have.
      ohne.resize(alles.fullText.size());
      for (size_t i = 0; i < std::min(ohne.size(), alles.tinte.size()); ++i)
        ohne[i] = ohne[i] || (!alles.tinte[i].leer() && decke(alles.tinte[i]));
      // Needed again: the cover may have taken the last letters of a line that `verborgen` had
      // left standing.
      ganzeZeilen(alles.fullText, ohne);
    }
    const Textteil gewaehlt{.von = size_t(bereich.start), .bis = size_t(bereich.end), .ohne = std::move(ohne)};
    const std::string teil = co_await imHintergrund([&] { return zuUtf8(mitTabulatoren(alles, gewaehlt)); });
    // Puts a line break between pages unless the text so far ends with one; a page that gives
    // nothing adds none.
    if (!text.empty() && !teil.empty() && text.back() != '\n') text += '\n';
    text += teil;
  }
  co_return ersetzt(text, std::string(1, char(TRENNMARKE)), "-\n");
}

Aufgabe<std::string> textLesen(std::shared_ptr<BetrachterKern> k) {
  std::vector<PdfPageTextRange> bereiche = co_await auswahlLesen(k);
  co_return co_await textLesen(k, std::move(bereiche));
}

Aufgabe<> inAblage(std::shared_ptr<BetrachterKern> k) {
  static int begonnene = 0, letzte = 0;  // many pages take longer than the few that were copied after them
  // If copy 1 has many pages and copy 2 is done first, `letzte` is 2 and copy 1 leaves the
  // clipboard alone. A copy without text keeps the clipboard as it is and does not stop an earlier
  // one from finishing. Being static, the counters order the copies of all viewers.
  const int diese = ++begonnene;
  const std::vector<PdfPageTextRange> kopiert = co_await auswahlLesen(k);
  std::string text = co_await textLesen(k, kopiert);
  if (text.empty() || diese < letzte) co_return;
  letzte = diese;
  Ablagebrett::textSetzen(std::move(text));
  if (k->beiKopie) k->beiKopie(kopiert);
}

}  // namespace

BetrachterSteuerung::BetrachterSteuerung() : _kern(std::make_shared<BetrachterKern>()) {}
// False for a handle made from nullptr as well, so a method that asks this first may use `_kern`
// afterwards.
bool BetrachterSteuerung::bereit() const { return _kern && _kern->bereit(); }

// ---------------------------------------------------------------- the document

void BetrachterSteuerung::seitenGewandert(const std::function<int(int)>& jetzt, int seitenzahl) const {
  _kern->seitenGewandert(jetzt, seitenzahl);
}
int BetrachterSteuerung::seitenzahl() const { return int(_kern->seiten.size()); }
PdfPagePtr BetrachterSteuerung::seite(int index) const {
  return index >= 0 && index < seitenzahl() ? _kern->seiten[index] : nullptr;
}
std::optional<int> BetrachterSteuerung::aktuelleSeite() const { return _kern->aktuelleSeite(); }
std::vector<SeitenAnsicht> BetrachterSteuerung::sichtbareSeiten() const {
  std::vector<SeitenAnsicht> aus;
  for (const int i : _kern->sichtbareSeiten()) aus.push_back(_kern->seitenAnsicht(i));
  return aus;
}
std::optional<SeitenAnsicht> BetrachterSteuerung::seitenAnsicht(int index) const {
  if (!seite(index)) return std::nullopt;
  return _kern->seitenAnsicht(index);
}
// Refers to the core's own layout, so take a copy of what has to outlast a change of it.
const std::vector<Rechteck>& BetrachterSteuerung::seitenRechtecke() const { return _kern->anordnung.seiten; }
Rechteck BetrachterSteuerung::dokumentRechteck() const {
  return {0, 0, _kern->anordnung.breite, _kern->anordnung.hoehe};
}

// ---------------------------------------------------------------- where it stands

std::optional<Leseort> BetrachterSteuerung::leseort() const { return bereit() ? _kern->leseort() : std::nullopt; }
void BetrachterSteuerung::gehZu(const Leseort& ort, int ms) const { _kern->gehZu(ort, ms); }
void BetrachterSteuerung::einpassen(Passung passung, int ms) const { _kern->einpassen(passung, ms); }
bool BetrachterSteuerung::imBlick(int index, const PdfRechteck& teil) const {
  if (!bereit() || !seite(index)) return false;
  const Rechteck r = _kern->dokumentRechteck(index, teil), da = sichtbar();
  // The bounds are closed: a part that only touches the edge of the view counts as seen, and so
  // can one without width or height.
  return r.x <= da.x + da.b && r.x + r.b >= da.x && r.y <= da.y + da.h && r.y + r.h >= da.y;
}
Ansicht BetrachterSteuerung::ansicht() const { return _kern->ansicht; }
Rechteck BetrachterSteuerung::sichtbar() const {
  // The view's corner taken back to the document, and its pixels divided by the zoom: at zoom 2, a
  // view 800 pixels wide shows 400 units.
  const Punkt o = _kern->zuDokument({0, 0});
  return {o.x, o.y, _kern->breite / skala(), _kern->hoehe / skala()};
}
double BetrachterSteuerung::breite() const { return _kern->breite; }
double BetrachterSteuerung::hoehe() const { return _kern->hoehe; }

// ---------------------------------------------------------------- places

std::optional<SeitenStelle> BetrachterSteuerung::stelleBei(Punkt fenster) const {
  const auto p = dokumentPunkt(fenster);
  if (!p) return std::nullopt;
  for (int i = 0; i < seitenzahl(); ++i) {
    if (!_kern->anordnung.seiten[i].enthaelt(*p)) continue;
    const SeitenAnsicht s = _kern->seitenAnsicht(i);
    // `ecke` is the viewer's corner in the window, `s.rechteck` the page's place within the
    // viewer. Both have to come off before `zuPdf`, which counts from the page's own corner.
    const Punkt ecke = _kern->ziel->ecke();
    return SeitenStelle{i, s.zuPdf(Punkt{fenster.x - ecke.x - s.rechteck.x, fenster.y - ecke.y - s.rechteck.y})};
  }
  return std::nullopt;
}

std::optional<Punkt> BetrachterSteuerung::dokumentPunkt(Punkt fenster) const {
  if (!bereit()) return std::nullopt;
  const Punkt ecke = _kern->ziel->ecke(), innen{fenster.x - ecke.x, fenster.y - ecke.y};
  if (!Rechteck{0, 0, breite(), hoehe()}.enthaelt(innen)) return std::nullopt;
  const Punkt p = _kern->zuDokument(innen);
  if (!dokumentRechteck().enthaelt(p)) return std::nullopt;
  return p;
}

// The way back from `stelleBei`, but without its bounds: a place that is scrolled out of sight
// still gets a point, which then lies outside the viewer.
std::optional<Punkt> BetrachterSteuerung::fensterPunkt(SeitenStelle stelle) const {
  if (!bereit() || !seite(stelle.index)) return std::nullopt;
  const SeitenAnsicht s = _kern->seitenAnsicht(stelle.index);
  const Punkt ecke = _kern->ziel->ecke(), p = s.zuBild(stelle.punkt);
  return Punkt{ecke.x + s.rechteck.x + p.x, ecke.y + s.rechteck.y + p.y};
}

Rechteck BetrachterSteuerung::dokumentRechteck(int index, const PdfRechteck& r) const {
  return seite(index) ? _kern->dokumentRechteck(index, r) : Rechteck{};
}

// ---------------------------------------------------------------- moving

void BetrachterSteuerung::setzen(Ansicht ansicht, int ms) const {
  if (bereit()) _kern->gleiten(ansicht, ms);
}
void BetrachterSteuerung::gehZuSeite(int index, SeitenLage lage, int ms) const { _kern->gehZuSeite(index, lage, ms); }

std::optional<int> BetrachterSteuerung::naechsteSeite(int richtung) const {
  const auto jetzt = aktuelleSeite();
  if (!jetzt) return std::nullopt;
  const Rechteck& hier = seitenRechtecke()[size_t(*jetzt)];
  int ziel = *jetzt + richtung;
  // In the same row when the shared height is more than half of the lower page. Two pages 800 high
  // at y 8 share 800; one that begins at 816 shares −8. Such neighbours are skipped only while
  // `zeilePasst` holds for the current page, else they are the next page to turn to.
  const auto daneben = [&](int i) {
    const Rechteck& r = seitenRechtecke()[size_t(i)];
    return std::min(r.y + r.h, hier.y + hier.h) - std::max(r.y, hier.y) > 0.5 * std::min(r.h, hier.h);
  };
  while (ziel >= 0 && ziel < seitenzahl() && daneben(ziel) && _kern->zeilePasst(*jetzt)) ziel += richtung;
  return ziel >= 0 && ziel < seitenzahl() ? std::optional(ziel) : std::nullopt;
}

void BetrachterSteuerung::blaettern(int richtung, int ms) const {
  const auto ziel = naechsteSeite(richtung);
  if (!ziel) return;
  // Going back to a page taller than the view lands at its end, where reading upwards goes on: 842
  // points at zoom 1.25 are 1052.5 pixels, too many for a view of 900.
  const bool vonUnten = richtung < 0 && seitenRechtecke()[size_t(*ziel)].h * skala() > hoehe();
  gehZuSeite(*ziel, vonUnten ? SeitenLage::ende : SeitenLage::standard, ms);
}

void BetrachterSteuerung::gehZuRechteck(int index, const PdfRechteck& r, SeitenLage lage, int ms) const {
  if (!bereit() || !seite(index)) return;
  const Rechteck d = _kern->dokumentRechteck(index, r);
  if (lage == SeitenLage::ganz) return _kern->gleiten(_kern->eingepasst(d, 8), ms);
  Ansicht a = _kern->naechste();
  // The rectangle in pixels of the view, by the rule used throughout: document coordinate times
  // zoom plus offset. Adding to `a.x` or `a.y` therefore shifts it by as many pixels.
  const double x = d.x * a.skala + a.x, y = d.y * a.skala + a.y, b = d.b * a.skala, h = d.h * a.skala;
  const bool daX = x >= 0 && x + b <= breite(), daY = y >= 0 && y + h <= hoehe();
  if (lage == SeitenLage::standard && daX && daY) return;
  // Centred if it fits, else its beginning goes to the edge. With a view of 800, a width of 200
  // and x at 900, the offset changes by 300 − 900 = −600 and the rectangle then begins at 300.
  if (lage == SeitenLage::mitte || !daX) a.x += b <= breite() ? (breite() - b) / 2 - x : -x;
  if (lage == SeitenLage::oben) {
    a.y -= y;
  } else if (lage == SeitenLage::mitte || !daY) {
    a.y += h <= hoehe() ? (hoehe() - h) / 2 - y : -y;
  }
  _kern->gleiten(a, ms);
}

void BetrachterSteuerung::gehZuZiel(const PdfDest& ziel, int ms) const {
  const int index = ziel.pageNumber - 1;
  const PdfPagePtr s = seite(index);
  if (!bereit() || !s) return;
  const auto echte = unwrap<PdfPagePdfium>(s);
  // Targets count from the file's origin, page space from the page's own corner, hence the
  // subtraction wherever a parameter is used. Where the page is of another kind, the origin is
  // taken as 0.
  const PdfPunkt ursprung = echte ? echte->mass.ursprung : PdfPunkt{};
  const auto wert = [&](size_t i) { return i < ziel.params.size() ? ziel.params[i] : 0.0; };
  const Rechteck& r = _kern->anordnung.seiten[index];
  // A place that the file leaves open arrives as 0. It is where reading begins, however the page is turned, and so is
  // the corner of the page as it lies in the file.
  const auto bei = [&](double links, double oben, double skala) {
    const SeitenAnsicht sa = _kern->seitenAnsicht(index);
    const PdfRechteck ganz = sa.zuPdf(Rechteck{0, 0, sa.rechteck.b, sa.rechteck.h});
    // Only a place more than one point inside the page's edge counts as given; otherwise that
    // coordinate comes from the corner where the page begins as shown.
    const bool mitX = links != 0 && links - ursprung.x > ganz.links + 1;
    const bool mitY = oben != 0 && oben - ursprung.y < ganz.oben - 1;
    const PdfPunkt anfang = sa.zuPdf(Punkt{0, 0});
    const PdfPunkt ecke{mitX ? links - ursprung.x : anfang.x, mitY ? oben - ursprung.y : anfang.y};
    const Rechteck d = _kern->dokumentRechteck(index, {ecke.x, ecke.y, ecke.x, ecke.y});
    Ansicht a = _kern->fuerSeite(index, SeitenLage::oben);
    // Without a zoom of its own the target keeps the one `fuerSeite` chose. `a.y` is only carried
    // along here, the next line sets it.
    if (skala > 0) a = {skala, -d.x * skala, a.y};
    // Keeps at least 24 points of the page below the view's upper edge: for a page from 1000 with
    // height 842, `d.y` ends at 1818. A page lower than 24 points is shown from its top.
    a.y = -std::clamp(d.y, r.y, r.y + r.h - std::min(r.h, 24.0)) * a.skala;
    // On a page turned by a quarter, the file's y runs across the view, so that one decides about
    // moving sideways.
    const bool seitlich = int(s->rotation()) % 2 ? mitY : mitX;
    const double x = d.x * a.skala + a.x;  // a column of which only the beginning is in sight cannot be read
    // Brings the place to the left edge, yet not past the page's right one. At zoom 2 in a view of
    // 800, with the page ending at 608 and the place at 500, that is the larger of −1000 and −416.
    if (seitlich && r.b * a.skala > breite() && (x < 0 || x > breite() / 2))
      a.x = std::max(-d.x * a.skala, breite() - (r.x + r.b) * a.skala);
    _kern->gleiten(a, ms);
    _kern->wollen(index);
  };
  switch (ziel.command) {
    case PdfDestCommand::xyz:
      // A zoom of 1 in the target means 100 %, here 4/3 pixels for each point, so 1.5 becomes 2.
      // An open zoom stays 0.
      return bei(wert(0), wert(1), wert(2) * ECHT);
    case PdfDestCommand::fitH:
    case PdfDestCommand::fitBH:
      // Page width plus 16 points fill the view: 595 points in 1222 pixels give zoom 2.
      return bei(0, wert(0), breite() / (r.b + 16));
    case PdfDestCommand::fitV:
    case PdfDestCommand::fitBV:
      return bei(wert(0), 0, hoehe() / (r.h + 16));
    case PdfDestCommand::fitR: {
      const PdfRechteck teil = PdfRechteck{wert(0), wert(1), wert(2), wert(3)}.verschoben(-ursprung.x, -ursprung.y);
      // A rectangle without area cannot choose a zoom, so the page is shown from its top instead.
      if (teil.breite() > 0 && teil.hoehe() > 0) return gehZuRechteck(index, teil, SeitenLage::ganz, ms);
      return gehZuSeite(index, SeitenLage::oben, ms);
    }
    case PdfDestCommand::fit:
    case PdfDestCommand::fitB:
      return gehZuSeite(index, SeitenLage::ganz, ms);
    case PdfDestCommand::unknown:
      return gehZuSeite(index, SeitenLage::oben, ms);
  }
}

void BetrachterSteuerung::rollen(double dx, double dy, int ms) const {
  if (bereit()) _kern->rollen(dx, dy, ms);
}
// Only calculates and moves nothing; hand the result to `setzen`. Before the viewer is ready it is
// the present view.
Ansicht BetrachterSteuerung::ansichtFuer(const Rechteck& dokument, double rand) const {
  return bereit() ? _kern->eingepasst(dokument, rand) : ansicht();
}
void BetrachterSteuerung::zoomen(double skala, std::optional<Punkt> um, int ms) const {
  if (bereit()) _kern->gleiten(_kern->gezoomt(skala, um), ms);
}
double BetrachterSteuerung::zoomStufe(int richtung) const {
  // The margin of one percent passes over stops that would hardly change anything: from 0.995 the
  // next one up is 1.25, not 1.0. Beyond the last stop the core's own limit is the answer.
  const double jetzt = _kern->naechste().skala;
  if (richtung > 0) {
    for (const double s : zoomStufen)
      if (s > jetzt * 1.01) return s;
    return _kern->groesste();
  }
  for (size_t i = zoomStufen.size(); i-- > 0;)
    if (zoomStufen[i] < jetzt * 0.99) return zoomStufen[i];
  return _kern->kleinste();
}
void BetrachterSteuerung::zoomSchritt(int richtung, std::optional<Punkt> um) const { zoomen(zoomStufe(richtung), um); }

void BetrachterSteuerung::anfassen(Punkt fenster) const {
  if (!bereit()) return;
  // A movement still under way would otherwise pull the page from under the hand.
  _kern->anhalten();
  const Punkt ecke = _kern->ziel->ecke();
  _kern->gehalten = {_kern->ansicht, _kern->zuDokument({fenster.x - ecke.x, fenster.y - ecke.y})};
}
void BetrachterSteuerung::fuehren(Punkt fenster, double faktor) const {
  if (!bereit() || !_kern->gehalten) return;
  const auto& [start, p] = *_kern->gehalten;
  const Punkt ecke = _kern->ziel->ecke();
  // Reckoned from the view at `anfassen`, so `faktor` is the total since then and no rounding adds
  // up. The limit applies before the offsets are worked out, which keeps the held place under the
  // pointer there too: place 100, zoom 2, pointer at 300 give offset 100.
  const double skala = std::clamp(start.skala * faktor, _kern->kleinste(), _kern->groesste());
  _kern->setzen({skala, fenster.x - ecke.x - p.x * skala, fenster.y - ecke.y - p.y * skala});
}
void BetrachterSteuerung::loslassen() const { _kern->gehalten.reset(); }
bool BetrachterSteuerung::rad(const Zeiger& z) const { return bereit() && _kern->ziel->radDrehen(z); }

// ---------------------------------------------------------------- text

bool BetrachterSteuerung::auswahlDa() const { return _kern->auswahl.has_value(); }
Aufgabe<std::vector<PdfPageTextRange>> BetrachterSteuerung::auswahl() const { return auswahlLesen(_kern); }
Aufgabe<std::string> BetrachterSteuerung::auswahlText() const { return textLesen(_kern); }
void BetrachterSteuerung::auswaehlen(int vonSeite, int von, int bisSeite, int bis) const {
  // Both pages must exist, so in a document without pages `allesAuswaehlen` asks for page −1 and
  // changes nothing.
  if (seite(vonSeite) && seite(bisSeite)) _kern->auswahlSetzen(Textauswahl{vonSeite, von, bisSeite, bis});
}
// INT_MAX stands for the end of the last page, whose length is known only once its text is read.
// `allesAusgewaehlt` compares with the same numbers, so both have to change together.
void BetrachterSteuerung::allesAuswaehlen() const { auswaehlen(0, 0, seitenzahl() - 1, INT_MAX); }
bool BetrachterSteuerung::allesAusgewaehlt() const {
  return _kern->auswahl == Textauswahl{0, 0, seitenzahl() - 1, INT_MAX};
}
void BetrachterSteuerung::auswahlAufheben() const { _kern->auswahlSetzen(std::nullopt); }
Aufgabe<> BetrachterSteuerung::kopieren() const { return inAblage(_kern); }
void BetrachterSteuerung::kontextmenue(Punkt fenster) const {
  if (bereit()) _kern->ziel->kontextOeffnen(fenster);
}

// Asks for `ziel` and not for `bereit`: there may be a viewer that is not ready yet. The painting
// calls below do the same.
void BetrachterSteuerung::fokusNehmen() const {
  if (_kern->ziel) _kern->ziel->fokusNehmen();
}
bool BetrachterSteuerung::hatFokus() const { return _kern->ziel && _kern->ziel->hatFokus(); }

// ---------------------------------------------------------------- painting and events

bool BetrachterSteuerung::scharf() const { return bereit() && _kern->ziel->scharf(); }
void BetrachterSteuerung::neuMalen() const {
  if (_kern->ziel) _kern->ziel->neuZeichnen();
}
void BetrachterSteuerung::bewegtMalen() const {
  if (_kern->ziel) _kern->ziel->bewegtZeichnen();
}
void BetrachterSteuerung::ebenenNeu() const {
  if (_kern->ziel) _kern->ziel->kinderNeu();
}
void BetrachterSteuerung::bilderVerwerfen() const {
  if (_kern->ziel) _kern->ziel->bilderWeg();
}
Abo BetrachterSteuerung::hoeren(std::function<void()> f) const { return _kern->ansichtMelder.hoeren(std::move(f)); }

}  // namespace ostrel
