#include "widgets/anmerkungsebene/korrektur.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "data/dokument/seiten_zeichen.h"
#include "grund/text.h"
#include "grund/wort.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr Farbe ROT = 0xFFD32F2F, BLAU = 0xFF0000FF, MARKIERT = 0x552196F3;

}  // namespace

KorrekturTeil::KorrekturTeil(AnmerkungsEbene& ebene)
    : EingabeTeil(ebene), _tasten(Tastatur::instanz().anmelden([this](const Taste& t) { return taste(t); })) {}
KorrekturTeil::~KorrekturTeil() { Tastatur::instanz().abmelden(_tasten); }

// ---------------------------------------------------------------- keys

// Whoever types a blank before a word holds the hand with it, until the next letter.
bool KorrekturTeil::bereit() const { return st.korrigiert() || (_klick && st.gehaltenJetzt()); }

bool KorrekturTeil::taste(const Taste& t) {
  if (!bereit() || !t.unten || ebeneOffen() || !_gezeigt.gezeigt()) return false;
  const bool tippt = Tastatur::instanz().textfeldAktiv();
  if (offen()) {  // keys that come before the field has the focus
    const auto getippt = tippt ? std::nullopt : _anschlag.von(t);
    if (!getippt) return false;
    text.setzen(text.text() + *getippt);
    text.auswaehlen(text.text().size(), text.text().size());
    return true;
  }
  if (tippt || !ebene.aenderbar()) return false;
  if (const auto auswahl = st.korrekturAuswahl) return tasteMitAuswahl(t, *auswahl);
  if (t.wert != taste::einfg || t.wiederholt || !st.korrekturZeiger) return tasteNachKlick(t);
  const auto [punkt, seite] = *st.korrekturZeiger;
  feldOeffnen(seite, einfuegeStelle(seite, punkt));
  return true;
}

bool KorrekturTeil::tasteMitAuswahl(const Taste& t, const KorrekturAuswahl& a) {
  if (t.wert == taste::escape) {
    st.korrekturAuswahlSetzen({});
  } else if (t.wert == taste::entf || t.wert == taste::rueck) {
    ebene.hinzufuegen(a.seite, neueAnmerkung({.art = AnmerkungsArt::durchstreichen,
                                              .punkte = alsPunkte(a.zeilen),
                                              .farbe = ROT,
                                              .breite = st.breite,
                                              .text = st.textUebernehmen ? a.text : "",
                                              .drehung = leseDrehung(a.seite, a.zeilen)}));
    st.korrekturAuswahlSetzen({});
  } else if (t.wert == taste::einfg) {
    feldOeffnen(a.seite, {.zeilen = a.zeilen});
  } else if (t.wert == 'v' && t.mods & (mod::strg | mod::super)) {
    starten(ausAblage(a), shared_from_this());
  } else if (const auto getippt = _anschlag.von(t)) {
    if (!getippt->empty()) feldOeffnen(a.seite, {.zeilen = a.zeilen}, *getippt);
  } else {
    return false;
  }
  return true;
}

bool KorrekturTeil::tasteNachKlick(const Taste& t) {
  const auto seite = _klick ? ebene.editor->seiteMit(_klick->seite) : std::nullopt;
  const auto getippt = seite ? _anschlag.ausDerFerne(t) : std::nullopt;
  if (!getippt || *getippt == "\n") return false;
  if (getippt->empty()) return _anschlag.wartet();
  const PdfPunkt punkt = _klick->punkt;
  st.handLoslassen();
  if (!st.korrigiert()) {  // another tool was chosen meanwhile
    _klick.reset();
    return false;
  }
  feldOeffnen(*seite, einfuegeStelle(*seite, punkt), *getippt);
  return true;
}

bool KorrekturTeil::tastenDazu(const Taste& t) {
  if (t.wert != taste::escape) return false;
  beenden(true);  // the text stays marked
  return true;
}

// ---------------------------------------------------------------- marks

// Between two characters when one is near.
KorrekturTeil::Eingabe KorrekturTeil::einfuegeStelle(int seite, PdfPunkt p) {
  const SeitenZeichen* z = ebene.zeichenDa(seite);
  if (const auto i = z ? naechstesZeichen(*z, p) : std::nullopt) {
    const PdfRechteck& r = z->rechtecke[*i];
    const PdfPunkt weg = p - r.naechster(p);
    const int drehung = ostrel::leseDrehung(*z, *i, *i + 1);
    const SichtAchsen achsen = sichtAchsen(drehung);
    const double h = drehung & 1 ? r.breite() : r.hoehe();
    if (std::fabs(skalar(weg, achsen.x)) <= 2 * h && std::fabs(skalar(weg, achsen.y)) <= h) {
      const PdfPunkt davor = rahmenPunkt(r, drehung, 0, 0.8), danach = rahmenPunkt(r, drehung, 1, 0.8);
      const auto entfernt = [&](PdfPunkt q) { return std::fabs(skalar(p - q, achsen.x)); };
      return {.stelle = entfernt(davor) <= entfernt(danach) ? davor : danach,
              .groesse = std::max(6.0, 0.8 * h),
              .drehung = drehung};
    }
  }
  return {.stelle = p, .groesse = st.groesse};
}

AnmerkungPtr KorrekturTeil::einfuegeMarke(const Eingabe& e, std::string inhalt) const {
  return neueAnmerkung({.art = AnmerkungsArt::einfuegen,
                        .punkte = {*e.stelle},
                        .farbe = BLAU,
                        .breite = 2,
                        .text = std::move(inhalt),
                        .schriftgroesse = e.groesse,
                        .drehung = e.drehung});
}

int KorrekturTeil::leseDrehung(int seite, const std::vector<PdfRechteck>& zeilen) {
  const SeitenZeichen* z = ebene.zeichenDa(seite);
  return z ? ostrel::leseDrehung(*z, zeilen) : 0;
}

AnmerkungPtr KorrekturTeil::ersatzMarke(int seite, const std::vector<PdfRechteck>& zeilen, std::string inhalt) {
  return neueAnmerkung({.art = AnmerkungsArt::ersetzen,
                        .punkte = alsPunkte(zeilen),
                        .farbe = BLAU,
                        .breite = st.breite,
                        .text = std::move(inhalt),
                        .drehung = leseDrehung(seite, zeilen)});
}

// There, wherever one has scrolled since: a field out of sight takes no keys.
void KorrekturTeil::feldOeffnen(int seite, Eingabe e, const std::string& inhalt) {
  _e = std::move(e);
  _klick.reset();
  const PdfRechteck ort = _e.stelle ? PdfRechteck::ausPunkten({*_e.stelle}) : _e.zeilen.front();
  if (!ebene.editor->imBlick(seite, ort)) ebene.editor->betrachter.gehZuRechteck(seite, ort, SeitenLage::mitte, 0);
  oeffnen(seite, inhalt);
}

void KorrekturTeil::merken(int seite, std::string inhalt) {
  inhalt = ohneLeerraumAmEnde(inhalt);
  if (getrimmt(inhalt).empty()) {
    if (_e.marke) ebene.entfernen(seite, _e.marke);
    _e.marke = nullptr;
  } else if (_e.marke) {
    const AnmerkungPtr neu = _e.marke->kopie([&](AnmerkungsDaten& k) { k.text = inhalt; });
    ebene.aendern(seite, std::exchange(_e.marke, neu), neu);
  } else {
    _e.marke = ebene.hinzufuegen(seite, _e.stelle ? einfuegeMarke(_e, inhalt) : ersatzMarke(seite, _e.zeilen, inhalt));
  }
}

void KorrekturTeil::fertig(int seite, std::string inhalt) {
  merken(seite, std::move(inhalt));
  if (std::exchange(_e, {}).marke) st.korrekturAuswahlSetzen({});
}

Aufgabe<> KorrekturTeil::ausAblage(KorrekturAuswahl a) {
  const std::string inhalt = ohneLeerraumAmEnde((co_await Ablagebrett::text()).value_or(""));
  if (inhalt.empty() || !ebene.aenderbar()) co_return;
  ebene.hinzufuegen(a.seite, ersatzMarke(a.seite, a.zeilen, inhalt));
  if (st.korrekturAuswahl && st.korrekturAuswahl->zeilen == a.zeilen && st.korrekturAuswahl->seite == a.seite)
    st.korrekturAuswahlSetzen({});
}

// ---------------------------------------------------------------- marking text

bool KorrekturTeil::tipp(const SeitenZeiger& z) {
  EingabeTeil::tipp(z);
  if (!st.korrigiert()) return false;
  st.korrekturAuswahlSetzen({});
  ebene.zeichenDa(z.seite.index);
  _klick = Klick{ebene.editor->eintrag(z.seite.index)->kennung, z.punkt};
  if (z.klicks == 2) wortMarkieren(z.seite.index, z.punkt);
  return false;
}

void KorrekturTeil::steuerungGeaendert() {
  EingabeTeil::steuerungGeaendert();
  if (!st.korrigiert() && !st.gehaltenJetzt()) _klick.reset();
}

void KorrekturTeil::wortMarkieren(int seite, PdfPunkt p) {
  const SeitenZeichen* z = ebene.zeichenDa(seite);
  const auto i = z ? naechstesZeichen(*z, p) : std::nullopt;
  if (!i) return;
  constexpr double NEBEN = 0.3;  // of a letter's height: there is white between letters, too
  const PdfRechteck& r = z->rechtecke[*i];
  if (abstand(p, r.naechster(p)) > NEBEN * std::max(r.hoehe(), r.breite())) return;
  const std::string text = zuUtf8(z->text);
  const auto wort = wortGrenzen(text, zuUtf8(z->text.substr(0, *i)).size());
  if (!wort) return;
  const auto stelle = [&](size_t byte) { return utf16Laenge(std::string_view(text).substr(0, byte)); };
  const auto zeilen = bereichRechtecke(*z, stelle(wort->first), stelle(wort->second));
  st.korrekturAuswahlSetzen(KorrekturAuswahl{seite, textInRechtecken(*z, zeilen, 0), zeilen});
}

bool KorrekturTeil::ziehAnfang(const SeitenZeiger& z) {
  if (!st.korrigiert()) return false;
  beenden();
  _klick.reset();
  st.korrekturAuswahlSetzen({});
  ebene.zeichenDa(z.seite.index);
  _zug = Zug{z.seite.index, z.punkt, z.punkt};
  return true;
}

void KorrekturTeil::ziehen(const SeitenZeiger& z) {
  if (_zug) _zug->bis = z.punkt;
}

void KorrekturTeil::ziehEnde(const SeitenZeiger&) {
  if (const auto zug = std::exchange(_zug, std::nullopt)) starten(markieren(*zug), shared_from_this());
}

Aufgabe<> KorrekturTeil::markieren(Zug zug) {
  constexpr double kleinste = 2;
  const auto s = ebene.ansicht(zug.seite);
  const PdfPunkt weg = zug.bis - zug.von;
  if (!s || std::max(std::fabs(weg.x), std::fabs(weg.y)) < kleinste) co_return;
  const auto zeichen = co_await seitenZeichenLaden(s->seite);
  if (!zeichen || !st.korrigiert()) co_return;
  const auto zeilen = markierungVonBis(*zeichen, zug.von, zug.bis);
  if (!zeilen.empty())
    st.korrekturAuswahlSetzen(KorrekturAuswahl{zug.seite, textInRechtecken(*zeichen, zeilen, 0), zeilen});
}

void KorrekturTeil::schweben(const SeitenZeiger& z) {
  if (!st.korrigiert()) return;
  st.korrekturZeiger = {z.punkt, z.seite.index};
  ebene.zeichenDa(z.seite.index);
}

std::optional<Zeigerform> KorrekturTeil::zeigerform(const SeitenZeiger&) {
  return st.korrigiert() ? std::optional(Zeigerform::text) : std::nullopt;
}

// ---------------------------------------------------------------- on the page

void KorrekturTeil::malen(cairo_t* c, const SeitenAnsicht& s) {
  std::vector<PdfRechteck> zeilen;
  if (_zug && _zug->seite == s.index) {
    if (const SeitenZeichen* z = ebene.zeichenDa(s.index)) zeilen = markierungVonBis(*z, _zug->von, _zug->bis);
  } else if (st.korrekturAuswahl && st.korrekturAuswahl->seite == s.index) {
    zeilen = st.korrekturAuswahl->zeilen;
  } else if (offen() && seite() == s.index) {
    zeilen = _e.zeilen;
  }
  nehmen(c, MARKIERT);
  for (const PdfRechteck& z : zeilen) {
    const Rechteck r = zuBildschirm(z, s);
    cairo_rectangle(c, r.x, r.y, r.b, r.h);
    cairo_fill(c);
  }
}

AnmerkungPtr KorrekturTeil::entwurf(int seite) const {
  return offen() && seite == this->seite() && _e.stelle ? einfuegeMarke(_e, "") : nullptr;
}

Kinder KorrekturTeil::bauen(const SeitenAnsicht& s) {
  Kinder aus;
  // Keys are for the document that is shown.
  if (bereit() && s.index == ebene.editor->betrachter.sichtbareSeiten().front().index)
    aus.dazu(Abstand(1, 1).durchlaessig().anker(_gezeigt).als("korrektur_da").platz({.links = 0, .oben = 0}));
  if (!offen() || s.index != seite()) return aus;
  constexpr double breite = 240, abstand = 6;
  const Rechteck r = _e.stelle ? Rechteck() : zuBildschirm(_e.zeilen.back(), s);
  const Punkt p = _e.stelle ? zuBildschirm(*_e.stelle, s) : Punkt{r.x, r.y + r.h};
  FeldArt feld = this->feld();
  feld.platzhalter = _e.stelle ? tr("Einzufügender Text") : tr("Ersetzen durch");
  feld.schrift = schriftBeschreibung({}, 14);
  feld.farbe = 0xFF000000;
  feld.beiEnter = [this](std::string) { beenden(); };
  aus.dazu(
      feldTafel(Feld(std::move(feld)).vorlesen(tr("Textkorrektur")).als("korrektur_eingabe"), BLAU, 8, 6)
          .als("korrektur")
          .platz(
              {.links = std::max(0.0, std::min(p.x, s.rechteck.b - breite)), .oben = p.y + abstand, .breite = breite}));
  return aus;
}

}  // namespace ostrel
