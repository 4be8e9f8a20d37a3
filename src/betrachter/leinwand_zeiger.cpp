/*
 * Turns presses, drags, the wheel and hovering into selections, moves of the view and calls to the
 * page layers. auf begins a fresh `_druck` and settles whether a layer owns the press; tipp,
 * ziehAnfang, ziehen and ziehEnde go to that layer or else to the viewer's own selecting and
 * moving, and ziehAbbruch gives the press up. Hovering keeps its pointer in `_schwebt` and is
 * repeated by neuSchweben when text or links have arrived. Work that waits for links holds the
 * viewer weakly and looks after the wait whether it still exists.
 */
#include <algorithm>
#include <cmath>
#include <tuple>

#include "betrachter/leinwand.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/zeigerwerk.h"
#include "oberflaeche/kern/zugang.h"
#include "oberflaeche/kontextmenue.h"

namespace ostrel {
namespace {

constexpr double TEXTSPIEL = 8;  // pixels beside a line where a drag still selects
constexpr int GLEIT_MS = 130;    // for one notch of the wheel

using Stelle = std::pair<int, int>;  // page and character

Aufgabe<> eigenesMenue(BetrachterSteuerung steuerung, Punkt ort, bool waehlbar) {
  return kontextmenueZeigen(ort, {{.id = "kopieren",
                                   .symbol = "kopieren",
                                   .text = tr("Kopieren"),
                                   .kuerzel = strg("C"),
                                   .aktion = [steuerung] { return steuerung.kopieren(); },
                                   .aktiv = steuerung.auswahlDa()},
                                  {.id = "alles",
                                   .symbol = "alles_auswaehlen",
                                   .text = tr("Alles auswählen"),
                                   .kuerzel = strg("A"),
                                   .aktion = [steuerung] { steuerung.allesAuswaehlen(); },
                                   .aktiv = waehlbar}});
}

// `wo` is written only on a hit, with the first rectangle that holds the point; a link that leads
// nowhere is never hit.
bool trifft(const PdfLink& link, PdfPunkt p, PdfRechteck* wo = nullptr) {
  if (!link.url && !link.dest) return false;
  for (const PdfRechteck& r : link.rects) {
    if (!r.enthaelt(p)) continue;
    if (wo) *wo = r;
    return true;
  }
  return false;
}

}  // namespace

// Needs at least one page. An index kept from the press is held within the present pages, so 7
// with five pages becomes 4; the place may lie outside the page.
SeitenZeiger Leinwand::aufSeite(const Zeiger& z, int index) const {
  SeitenZeiger s{z, _kern->seitenAnsicht(std::min(index, int(_kern->seiten.size()) - 1)), {}};
  s.ort = {z.ort.x - s.seite.rechteck.x, z.ort.y - s.seite.rechteck.y};
  s.punkt = s.seite.zuPdf(s.ort);
  return s;
}

// Stricter than seiteBei: between pages or beside one there is no answer.
std::optional<SeitenZeiger> Leinwand::seiteUnter(const Zeiger& z) const {
  if (!_kern->bereit()) return std::nullopt;
  const Punkt p = _kern->zuDokument(z.ort);
  const auto i = _kern->seiteBei(z.ort);
  if (!i || !_kern->anordnung.seiten[*i].enthaelt(p)) return std::nullopt;
  return aufSeite(z, *i);
}

// The layers from the top down, until one answers true.
bool Leinwand::ebenenFragen(bool (SeitenEbene::*f)(const SeitenZeiger&), const std::optional<SeitenZeiger>& z) {
  const auto ebenen = art().ebenen;  // the answer may change them
  for (size_t i = ebenen.size(); z && i-- > 0;) {
    bool ja = false;
    geschuetzt([&] { ja = ((*ebenen[i]).*f)(*z); });
    if (!ja) continue;
    // Kept only for `druck`, so that the rest of the press goes to this layer alone.
    if (f == &SeitenEbene::druck) _druck.ebene = ebenen[i];
    return true;
  }
  return false;
}

// That of the current page.
std::string Leinwand::vorleseText() const {
  // Being asked for the text shows that somebody listens; until then seiteAnsagen stays silent.
  _hoertZu = true;
  const auto seite = art().steuerung.aktuelleSeite();
  const auto text = seite ? _kern->textDa(*seite) : nullptr;
  return text ? zuUtf8(text->text->fullText) : "";
}

// Who turns a page hears it.
void Leinwand::seiteAnsagen() {
  const auto seite = _kern->aktuelleSeite();
  if (!_hoertZu || !fokus || !seite || _angesagteSeite == seite || !_kern->textDa(*seite)) return;
  // Noted only once the text is there, so that textGelesen can still announce a page that was
  // being read.
  _angesagteSeite = seite;
  neuVorlesen(*this);
}

void Leinwand::fokusNehmen() { fokusSetzen(*this); }

// ---------------------------------------------------------------- presses

bool Leinwand::auf(const Zeiger& z) {
  // Cleared before any return, so that a press elsewhere does not find the layer or the callbacks
  // of the one before.
  _druck = {};
  _zeiger.langDruck = {};
  _zeiger.zweitTipp = {};
  _zeiger.schwelle = ZeigerArt().schwelle;
  _zeiger.tippBleibt = false;
  const auto darunter = treffer(z.fenster);
  if (darunter.empty() || darunter.front() != this || !_kern->bereit()) return false;
  // Read before anhalten, which ends the movement; tipp uses it to tell a stopping touch from a
  // click.
  _druck.hielt = _kern->unterwegs();
  _kern->anhalten();
  if (!fokus) fokusSetzen(*this);
  if (z.taste == 2) {
    art().steuerung.anfassen(z.fenster);
    return true;
  }
  _druck.hier = true;
  const auto s = seiteUnter(z);
  if (z.taste == 1 && ebenenFragen(&SeitenEbene::druck, s)) {
    _druck.index = s->seite.index;
    _zeiger.schwelle = _druck.ebene->schwelle(*s);
    _zeiger.tippBleibt = std::isinf(_zeiger.schwelle);
    _druck.klick = s;
    if (_druck.ebene->willLangDruck())
      _zeiger.langDruck = [this](Zeiger q) { _druck.ebene->langDruck(aufSeite(q, _druck.index)); };
  } else {
    _zeiger.zweitTipp = [this](Zeiger q) { zweitTipp(q); };  // also a finger that is held still
  }
  return false;
}

void Leinwand::zweitTipp(const Zeiger& z) {
  if (ebenenFragen(&SeitenEbene::kontextmenue, seiteUnter(z))) return;
  // A finger outside the selection first takes the word below it, so that the menu has something
  // to copy; within the selection it changes nothing.
  if (z.geraet == Geraet::finger && !inAuswahl(z.ort) && art().textWaehlbar) _kern->auswahlSetzen(textBei(z.ort, 2));
  kontextOeffnen(z.fenster);
}

void Leinwand::kontextOeffnen(Punkt fenster) {
  const auto& steuerung = art().steuerung;
  if (art().beiKontextmenue)
    return art().beiKontextmenue({fenster, steuerung.stelleBei(fenster), steuerung.auswahlDa()});
  starten(eigenesMenue(steuerung, fenster, art().textWaehlbar));
}

void Leinwand::tipp(const Zeiger& z) {
  if (!_druck.hier || !_kern->bereit()) return;
  if (_druck.ebene) {
    SeitenZeiger s = *_druck.klick;  // where it was pressed, though the hand shook
    s.klicks = z.klicks;
    return _druck.ebene->tipp(s);
  }
  if (_druck.hielt && z.geraet == Geraet::finger) return;  // it was to stop the pages
  const auto s = seiteUnter(z);
  if (ebenenFragen(&SeitenEbene::antippen, s)) return;
  if (z.klicks > 1 && s && art().textWaehlbar && textUnter(*s)) {
    _kern->auswahlSetzen(textBei(z.ort, std::min(z.klicks, 3)));
    return auswahlAnbieten();
  }
  // Shift extends what is selected: with 10 to 20, a click at 35 gives 10 to 35, and one at 5
  // gives 5 to 20.
  if (z.umschalt() && _kern->auswahl) {
    _druck.anker = *_kern->auswahl;
    auswahlZiehen(z.ort);
    return auswahlAnbieten();
  }
  _kern->auswahlSetzen(std::nullopt);
  if (!s || !art().verweise) return;
  // The values are parameters and not captures: the lambda is gone when the statement ends, while
  // parameters live in the coroutine across the wait.
  starten([](std::weak_ptr<Element*> ich, PdfPagePtr seite, PdfPunkt punkt) -> Aufgabe<> {
    const auto links = co_await seite->loadLinks();
    const auto p = ich.lock();
    if (!p || !*p) co_return;
    for (const PdfLink& link : links)
      if (trifft(link, punkt)) co_return static_cast<Leinwand&>(**p).verweisFolgen(link);
  }(ich(), s->seite.seite, s->punkt));
}

void Leinwand::verweisFolgen(const PdfLink& link) {
  if (art().beiVerweis) return art().beiVerweis(link);
  if (link.dest) art().steuerung.gehZuZiel(*link.dest);
}

// ---------------------------------------------------------------- dragging

void Leinwand::ziehAnfang(const Zeiger& z) {
  if (!_kern->bereit()) return;
  if (_druck.ebene) {
    SeitenZeiger s = aufSeite(z, _druck.index);
    if (_zeiger.schwelle > 0) {  // the pages may have been rolled since; a pen goes on where it is
      // The place on the page is kept, and its pixels are worked out anew for the present zoom.
      s.punkt = _druck.klick->punkt;
      s.ort = s.seite.zuBild(s.punkt);
    }
    return _druck.ebene->ziehAnfang(s);
  }
  _druck.koernung = std::clamp(z.klicks, 1, 3);
  const auto s = seiteUnter(z);
  // A finger does not select by dragging; it moves the pages, as does a drag that begins away from
  // text.
  if (s && art().textWaehlbar && z.geraet != Geraet::finger && textUnter(*s)) {
    if (const auto t = textBei(z.ort, _druck.koernung)) {
      _druck.art = Druck::waehlen;
      _druck.anker = z.umschalt() && _kern->auswahl ? *_kern->auswahl : *t;
      return;
    }
  }
  _druck.art = Druck::schieben;
  art().steuerung.anfassen(z.fenster);
  _tempo.anfang(z.fenster);
}

void Leinwand::ziehen(const Zeiger& z) {
  if (!_kern->bereit()) return;
  if (_druck.ebene || _druck.art == Druck::waehlen) {
    // Kept because textGelesen and kantenRollen go by it without a new movement of the pointer.
    _zug = z;
    _druck.zieht = true;
    mitziehen();
    return kantenRollen();
  }
  if (_druck.art != Druck::schieben) return;
  art().steuerung.fuehren(z.fenster);
  _tempo.weiter(z.fenster);
}

void Leinwand::mitziehen() {
  if (_druck.ebene)
    _druck.ebene->ziehen(aufSeite(_zug, _druck.index));
  else
    auswahlZiehen(_zug.ort);
}

void Leinwand::ziehEnde(const Zeiger& z) {
  _druck.zieht = false;
  if (_druck.ebene) {
    if (_kern->bereit()) _druck.ebene->ziehEnde(aufSeite(z, _druck.index));
    return;
  }
  if (_druck.art == Druck::schieben) {
    art().steuerung.loslassen();
    const auto tempo = _tempo.ende();
    if (tempo && z.geraet == Geraet::finger && animiert()) _kern->schwung(*tempo);
  }
  if (_druck.art == Druck::waehlen) auswahlAnbieten();
  _druck.art = Druck::nichts;
}

// For the middle button, as every program offers what is selected.
void Leinwand::auswahlAnbieten() {
  starten([](BetrachterSteuerung steuerung) -> Aufgabe<> {
    if (std::string text = co_await steuerung.auswahlText(); !text.empty()) Ablagebrett::auswahlSetzen(std::move(text));
  }(art().steuerung));
}

void Leinwand::ziehAbbruch() {
  if (_druck.ebene) _druck.ebene->abbruch();
  if (_druck.art == Druck::schieben) art().steuerung.loslassen();
  _druck = {};
}

void Leinwand::zoomen(Punkt mitte, double faktor, Punkt weg) {
  if (_druck.ebene) ziehAbbruch();  // the press had not become a drag yet
  if (!_kern->bereit()) return;
  _zoomZeit = Schleife::instanz().jetzt();
  const double skala = std::clamp(_kern->ansicht.skala * faktor, _kern->kleinste(), _kern->groesste());
  // The point that lay below the fingers before they moved by `weg` is looked up in the old view,
  // then put below `mitte`. From scale 1 and origin 0, with `mitte` 200, `weg` 20 and factor 2:
  // point 180, new origin 200 - 360 = -160.
  const Punkt p = _kern->zuDokument({mitte.x - weg.x, mitte.y - weg.y});
  _kern->setzen({skala, mitte.x - p.x * skala, mitte.y - p.y * skala});
}

bool Leinwand::radDrehen(const Zeiger& z) {
  if (!_kern->bereit()) return false;
  if (stiftZieht()) return true;  // the paper lies still, or a stroke or the eraser would go right across it
  const int ms = z.fein ? 0 : GLEIT_MS;
  if (z.strg()) {
    const Punkt e = ecke();
    _zoomZeit = Schleife::instanz().jetzt();
    _kern->zoomAn({z.fenster.x - e.x, z.fenster.y - e.y}, radZoom(z.dy), ms);
  } else {
    _kern->rollen(z.dx * art().radTempo, z.dy * art().radTempo, ms);
  }
  return true;
}

// ---------------------------------------------------------------- selecting text

bool Leinwand::textUnter(const SeitenZeiger& z) {
  const auto text = _kern->textDa(z.seite.index);
  // The play is in pixels, the text in points: at `faktor` 2 it is 4 points.
  return text && text->textBei(z.punkt, TEXTSPIEL / z.seite.faktor);
}

// Grain 1 gives an empty range at one character, 2 the word, anything else the line. The page need
// not hold the place, so a drag beside the paper goes on selecting. No answer while the text is
// not there.
std::optional<Textauswahl> Leinwand::textBei(Punkt ort, int koernung) {
  const auto i = _kern->seiteBei(ort);
  const auto text = i ? _kern->textDa(*i) : nullptr;
  if (!text) return std::nullopt;
  Zeiger z;
  z.ort = ort;
  const PdfPunkt p = aufSeite(z, *i).punkt;
  const int stelle = text->stelleBei(p);
  const auto [von, bis] = koernung == 1   ? std::pair{stelle, stelle}
                          : koernung == 2 ? text->wortBei(p)
                                          : text->zeileBei(p);
  return Textauswahl{*i, von, *i, bis};
}

bool Leinwand::inAuswahl(Punkt ort) {
  const auto hier = _kern->auswahl ? textBei(ort, 1) : std::nullopt;
  if (!hier) return false;
  const Textauswahl& a = *_kern->auswahl;
  const Stelle s{hier->vonSeite, hier->von};
  // Pairs compare the page first, and both ends belong to the selection: from (2, 50) to (4, 10),
  // (3, 999) lies within and (4, 11) does not.
  return Stelle{a.vonSeite, a.von} <= s && s <= Stelle{a.bisSeite, a.bis};
}

// Who drags from a cell of several lines to another row means both rows.
void Leinwand::ganzeReihen(Textauswahl& a, Textauswahl& b) {
  const auto reihe = [this](const Textauswahl& t) {
    const auto text = _kern->textDa(t.vonSeite);
    return text ? text->reiheBei(t.von) : std::nullopt;
  };
  const auto vonA = reihe(a), vonB = reihe(b);
  // On one page, in the same row or with neither place in a row, the characters stay as they are;
  // otherwise each side that has a row is widened to all of it.
  if (a.vonSeite == b.vonSeite && vonA == vonB) return;
  if (vonA) std::tie(a.von, a.bis) = *vonA;
  if (vonB) std::tie(b.von, b.bis) = *vonB;
}

void Leinwand::auswahlZiehen(Punkt ort) {
  auto hier = textBei(ort, _druck.koernung);
  if (!hier) return;
  // A copy, since ganzeReihen widens it: with the anchor itself changed, the selection could not
  // shrink when the pointer comes back.
  Textauswahl a = _druck.anker;
  ganzeReihen(a, *hier);
  // The anchor stays whole in either direction: anchor 10 to 15 and a word from 3 to 7 give 3 to
  // 15.
  const Stelle von = std::min(Stelle{a.vonSeite, a.von}, Stelle{hier->vonSeite, hier->von}),
               bis = std::max(Stelle{a.bisSeite, a.bis}, Stelle{hier->bisSeite, hier->bis});
  _kern->auswahlSetzen(Textauswahl{von.first, von.second, bis.first, bis.second});
}

void Leinwand::textGelesen() {
  neuMalen();
  seiteAnsagen();
  if (_druck.art == Druck::waehlen) {
    auswahlZiehen(_zug.ort);  // the drag had come to a page that was not read yet
  } else {
    neuSchweben();
  }
}

// Text that is selected or marked beyond the edge takes the pages along.
void Leinwand::kantenRollen() {
  const auto rollt = [this] { return _druck.ebene ? _druck.ebene->rolltMit() : _druck.art == Druck::waehlen; };
  // How far beyond the edge, with its sign: for a width of 600, -30 gives -30, 640 gives 40 and
  // 300 gives 0.
  const auto zuviel = [](double ort, double platz) { return ort < 0 ? ort : ort > platz ? ort - platz : 0; };
  const double dx = zuviel(_zug.ort.x, _kern->breite), dy = zuviel(_zug.ort.y, _kern->hoehe);
  // One timer at a time; each step plans the next from the newest `_zug`.
  if (_kantenNr || !rollt() || (dx == 0 && dy == 0)) return;
  _kantenNr = Schleife::instanz().in(16, [this, dx, dy, rollt] {
    _kantenNr = 0;
    if (!rollt() || !_kern->bereit()) return;
    const Ansicht vorher = _kern->ansicht;
    // A quarter of the excess for each step, at most 40: 100 pixels beyond the edge give 25.
    _kern->rollen(std::clamp(dx / 4, -40.0, 40.0), std::clamp(dy / 4, -40.0, 40.0), 0);
    // At the end of the document the view no longer moves, and the steps stop.
    if (!(_kern->ansicht == vorher)) kantenRollen();
  });
}

// ---------------------------------------------------------------- hovering

void Leinwand::verweiseLesen(int index) {
  // The empty list marks the page as asked for, so that further hovering does not ask again.
  if (!art().verweise || !_verweise.emplace(index, std::vector<PdfLink>{}).second) return;
  starten([](std::weak_ptr<Element*> ich, int i, PdfPagePtr seite) -> Aufgabe<> {
    auto links = co_await seite->loadLinks();
    const auto p = ich.lock();
    if (!p || !*p) co_return;
    auto& l = static_cast<Leinwand&>(**p);
    // During the wait the document may have changed; only the same page under the same index may
    // take the links.
    if (i >= int(l._kern->seiten.size()) || l._kern->seiten[i] != seite) co_return;
    l._verweise[i] = std::move(links);
    l.neuSchweben();
  }(ich(), index, _kern->seiten[index]));
}

const PdfLink* Leinwand::verweisBei(const SeitenZeiger& z) {
  const auto it = _verweise.find(z.seite.index);
  std::optional<std::pair<int, PdfRechteck>> hell;
  const PdfLink* gefunden = nullptr;
  if (it != _verweise.end()) {
    PdfRechteck wo;
    for (const PdfLink& link : it->second) {
      if (!trifft(link, z.punkt, &wo)) continue;
      gefunden = &link;
      hell = std::pair{z.seite.index, wo};
      break;
    }
  }
  if (std::exchange(_verweisHell, hell) != hell) neuMalen();
  return gefunden;
}

void Leinwand::formWaehlen(const std::optional<SeitenZeiger>& s) {
  _form = Zeigerform::normal;
  if (!s) return;
  const auto ebenen = art().ebenen;
  for (size_t i = ebenen.size(); i-- > 0;) {
    const auto form = ebenen[i]->zeigerform(*s);
    if (!form) continue;
    if (std::exchange(_verweisHell, std::nullopt)) neuMalen();
    _form = *form;
    return;
  }
  if (verweisBei(*s)) {
    _form = Zeigerform::hand;
  } else if (art().textWaehlbar && _kern->textBekannt(s->seite.index) && textUnter(*s)) {
    _form = Zeigerform::text;
  }
}

void Leinwand::schweben(const Zeiger& z, bool lesen) {
  _schwebt = z;
  if (art().lupe) {
    neuMalen();
    gtk_widget_queue_allocate(w);
  }
  const auto darunter = treffer(z.fenster);
  const auto s = !darunter.empty() && darunter.front() == this ? seiteUnter(z) : std::nullopt;
  const auto ebenen = art().ebenen;
  if (s) {
    if (lesen) {
      // Called for its effect: text that is not there yet gets read, and textGelesen then hovers
      // again.
      if (art().textWaehlbar) _kern->textDa(s->seite.index);
      verweiseLesen(s->seite.index);
    }
    for (const auto& e : ebenen) geschuetzt([&] { e->schweben(*s); });
  } else if (_ueberSeite) {
    for (const auto& e : ebenen) geschuetzt([&] { e->verlassen(); });
    if (std::exchange(_verweisHell, std::nullopt)) neuMalen();
  }
  // Remembered so that the layers hear verlassen once, on leaving the pages, and not for each
  // movement outside.
  _ueberSeite = s.has_value();
  formWaehlen(s);
}

void Leinwand::neuSchweben() {
  if (!_schwebt || std::exchange(_schwebenGeplant, true)) return;
  Schleife::instanz().spaeter([ich = ich()] {
    const auto p = ich.lock();
    if (!p || !*p) return;
    auto& l = static_cast<Leinwand&>(**p);
    // Cleared before the return below, or no hover could be planned again.
    l._schwebenGeplant = false;
    if (!l._schwebt || zeigerGedrueckt()) return;
    // A copy, since schweben writes `_schwebt` while it still reads its argument.
    l.schweben(Zeiger(*l._schwebt), false);
    schwebenPruefen();  // the pointer's shape
  });
}

void Leinwand::verlassen() {
  // Without `_schwebt` a planned neuSchweben does nothing and the lens is not painted.
  _schwebt.reset();
  if (std::exchange(_ueberSeite, false))
    for (const auto& e : std::vector(art().ebenen)) geschuetzt([&] { e->verlassen(); });
  _verweisHell.reset();
  _form = Zeigerform::normal;
  if (art().lupe) gtk_widget_queue_allocate(w);
  neuMalen();
}

}  // namespace ostrel
