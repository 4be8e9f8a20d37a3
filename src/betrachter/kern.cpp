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
  s.rechteck = {rund(r.x * a.skala + a.x), rund(r.y * a.skala + a.y), std::max(1 / pixel, rund(r.b * a.skala)),
                std::max(1 / pixel, rund(r.h * a.skala))};
  s.faktor = s.rechteck.h / std::max(1e-3, r.h);
  return s;
}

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
  if (_gewollt) return _gewollt;
  const Punkt o = zuDokument({0, 0}), u = zuDokument({breite, hoehe});
  std::optional<int> beste;
  double groesste = 0;
  for (const int i : sichtbareSeiten()) {
    const Rechteck& r = anordnung.seiten[i];
    const double teil =
        (std::min(u.x, r.x + r.b) - std::max(o.x, r.x)) * (std::min(u.y, r.y + r.h) - std::max(o.y, r.y));
    if (teil <= groesste * 1.001) continue;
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
    const double d = dx * dx + dy * dy;
    if (d >= weite) continue;
    weite = d;
    naechste = int(i);
    if (d == 0) break;
  }
  return naechste;
}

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
    if (n.y >= r.y + r.h || n.y + n.h <= r.y) continue;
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

Ansicht BetrachterKern::begrenzt(Ansicht a) const {
  if (!std::isfinite(a.skala) || !std::isfinite(a.x) || !std::isfinite(a.y)) return ansicht;
  a.skala = std::clamp(a.skala, kleinste(), BetrachterSteuerung::groessteSkala);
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

void BetrachterKern::setzen(Ansicht a) {
  anhalten();
  _gewollt.reset();
  a = begrenzt(a);
  if (a.skala != ansicht.skala) _automatisch = false;
  uebernehmen(a);
}

void BetrachterKern::gleiten(Ansicht a, int ms) {
  if (ms <= 0 || !bereit() || !ziel->animiert()) return setzen(a);
  a = begrenzt(a);
  _gewollt.reset();
  if (a.skala != ansicht.skala) _automatisch = false;
  _fahrt.gleiten(ansicht, a, ms);
  ziel->takt();
}

void BetrachterKern::rollen(double dx, double dy, int ms) {
  Ansicht a = naechste();
  a.x -= dx, a.y -= dy;
  gleiten(a, ms);
}

void BetrachterKern::schwung(Punkt tempo) {
  _fahrt.schwung(tempo);
  if (ziel) ziel->takt();
}

void BetrachterKern::schritt() {
  if (!_fahrt.unterwegs()) return;
  uebernehmen(_fahrt.schritt(ansicht, [this](const Ansicht& a) { return begrenzt(a); }));
  if (ziel && _fahrt.unterwegs()) ziel->takt();
}

Ansicht BetrachterKern::gezoomt(double skala, Punkt um) const {
  skala = std::clamp(skala, kleinste(), BetrachterSteuerung::groessteSkala);
  return begrenzt(ostrel::gezoomt(naechste(), skala, um));
}

void BetrachterKern::zoomAn(Punkt p, double faktor, int ms) {
  const Ansicht& a = naechste();
  gleiten(gezoomt(a.skala * faktor, a.nachInnen(p)), ms);
}

Ansicht BetrachterKern::eingepasst(const Rechteck& r, double rand) const {
  const double platzB = std::max(1.0, breite - 2 * rand), platzH = std::max(1.0, hoehe - 2 * rand);
  const double skala = std::clamp(std::min(platzB / std::max(1e-3, r.b), platzH / std::max(1e-3, r.h)), kleinste(),
                                  BetrachterSteuerung::groessteSkala);
  return begrenzt({skala, breite / 2 - (r.x + r.b / 2) * skala, hoehe / 2 - (r.y + r.h / 2) * skala});
}

double BetrachterKern::waagrecht(const Rechteck& r, double skala) const {
  if (r.b * skala <= breite) return (breite - r.b * skala) / 2 - r.x * skala;
  return std::clamp(naechste().x, breite - (r.x + r.b) * skala, -r.x * skala);
}

Ansicht BetrachterKern::fuerSeite(int index, SeitenLage lage) const {
  const Rechteck& r = anordnung.seiten[index];
  if (lage == SeitenLage::ganz) {
    return eingepasst({r.x - RAND, r.y - RAND, r.b + 2 * RAND, r.h + 2 * RAND}, 0);
  }
  const double skala = naechste().skala, x = waagrecht(zeileUm(index), skala);
  const bool letzte = index > 0 && index + 1 == int(seiten.size());
  double y = -(r.y - RAND) * skala;
  if (lage == SeitenLage::mitte) y = hoehe / 2 - (r.y + r.h / 2) * skala;
  if (lage == SeitenLage::standard && letzte) y = hoehe - (r.y + r.h + RAND) * skala;
  return begrenzt({skala, x, y});
}

void BetrachterKern::gehZuSeite(int index, SeitenLage lage, int ms) {
  if (!bereit()) return;
  index = std::clamp(index, 0, int(seiten.size()) - 1);
  gleiten(fuerSeite(index, lage), ms);
  _gewollt = index;  // also where the document's end keeps it from the top
  melden();
}

// ---------------------------------------------------------------- places that survive changes

double BetrachterKern::leseSkala(int index) const {
  const double b = _paare ? anordnung.breite : anordnung.seiten[index].b + 2 * RAND;
  return std::min(LESE_HOECHSTENS, breite / std::max(1.0, b));
}

std::optional<BetrachterKern::Halt> BetrachterKern::halt() const {
  if (seiten.empty() || breite <= 0) return std::nullopt;
  const int i = *seiteBei({breite / 2, 0});
  const Rechteck& r = anordnung.seiten[i];
  const Punkt p = zuDokument({breite / 2, 0});
  return Halt{i,
              (p.x - r.x) / std::max(1.0, r.b),
              (p.y - r.y) / std::max(1.0, r.h),
              ansicht.skala,
              leseSkala(i),
              int(seiten.size())};
}

void BetrachterKern::wiederherstellen(const Halt& h) {
  const int i = std::clamp(h.index, 0, int(seiten.size()) - 1);
  const Rechteck& r = anordnung.seiten[i];
  const double passend = leseSkala(i), skala = _automatisch && passend != h.passend ? passend : h.skala;
  anhalten();
  uebernehmen(begrenzt({skala, breite / 2 - (r.x + h.x * r.b) * skala, -(r.y + h.y * r.h) * skala}));
}

void BetrachterKern::groesse(double b, double h, double neuePixel, double tiefer) {
  if (b == breite && h == hoehe && neuePixel == pixel) return;
  const auto vorher = halt();
  breite = b, hoehe = h, pixel = neuePixel;
  if (seiten.empty() || b <= 0 || h <= 0) return;
  const auto gewollt = _gewollt;
  if (vorher) {
    wiederherstellen(*vorher);
    if (tiefer != 0) uebernehmen(begrenzt({ansicht.skala, ansicht.x, ansicht.y - tiefer}));
  } else if (_gemerkt && _gemerkt->seitenzahl == int(seiten.size())) {
    wiederherstellen(*_gemerkt);
  } else {
    const int i = std::clamp(startSeite, 0, int(seiten.size()) - 1);
    if (_automatisch) ansicht.skala = leseSkala(i);
    uebernehmen(fuerSeite(i, SeitenLage::oben));
  }
  _gewollt = gewollt;
  _gemerkt.reset();
  melden();
}

void BetrachterKern::seitenSetzen(std::vector<PdfPagePtr> neu, SeitenLayout layout, const std::vector<int>& herkunft) {
  auto vorher = halt();
  std::map<int, std::shared_ptr<const TextKarte>> texte;
  bool auswahlBleibt = auswahl.has_value();
  for (size_t i = 0; i < neu.size(); ++i) {
    const int alt = i < herkunft.size() ? herkunft[i] : -1;
    if (const auto t = _texte.find(alt); t != _texte.end() && alt == int(i)) texte[alt] = t->second;
    if (auswahl && int(i) >= auswahl->vonSeite && int(i) <= auswahl->bisSeite) auswahlBleibt &= alt == int(i);
  }
  if (vorher)  // the page may have moved
    if (const auto it = std::find(herkunft.begin(), herkunft.end(), vorher->index); it != herkunft.end())
      vorher->index = int(it - herkunft.begin());
  _texte = std::move(texte);
  _lesend.clear();
  _gewollt.reset();
  seiten = std::move(neu);
  std::vector<Seitengroesse> groessen;
  for (const auto& s : seiten) groessen.push_back({s->width(), s->height()});
  anordnung = seitenAnordnen(groessen, layout);
  _paare = layout != SeitenLayout::einzeln;
  if (auswahl && (!auswahlBleibt || auswahl->bisSeite >= int(seiten.size()))) auswahlSetzen(std::nullopt);

  if (seiten.empty()) {
    _gemerkt = vorher ? vorher : _gemerkt;
  } else if (vorher) {
    wiederherstellen(*vorher);
  } else if (breite > 0) {
    const double b = std::exchange(breite, 0);
    groesse(b, hoehe, pixel);
  }
  melden();
}

void BetrachterKern::seitenGewandert(const std::function<int(int)>& jetzt, int seitenzahl) {
  if (!_gemerkt) return;
  _gemerkt->index = jetzt(_gemerkt->index);
  _gemerkt->seitenzahl = seitenzahl;
}

void BetrachterKern::gegangen() {
  if (const auto h = halt()) _gemerkt = h;
  anhalten();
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
  if (index < int(seiten.size()) && seiten[index] == seite) {
    _lesend.erase(index);
    _texte[index] = t;
    if (_texte.size() > TEXTE_HOECHSTENS)  // the farther end goes
      _texte.erase(index - _texte.begin()->first > _texte.rbegin()->first - index ? _texte.begin()
                                                                                  : std::prev(_texte.end()));
  }
  fertig.setzen(0);
  co_return t;
}

}  // namespace ostrel
