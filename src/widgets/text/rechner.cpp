/*
 * Adds up the amounts found in a marked area of a page, shows the result in a dialog, and copies
 * the sum or puts it on the page as a text box. The hook set in start() launches rechnen, which
 * merges the amounts read from the page's characters with those typed into annotations and form
 * fields, and filters both by the area. The dialog answers with a button id or nothing, and that
 * answer decides the rest. For a text box, neben looks for a free place among the rectangles
 * gathered by rechnen. The waits in between let the document change, so the page is found again by
 * its kennung before the box is added.
 */
#include "widgets/text/rechner.h"

#include <algorithm>
#include <iterator>

#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/seiten_zeichen.h"
#include "data/dokument/umzuege.h"
#include "data/modell/text/summen.h"
#include "data/plattform/einstellungen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

// Needs at least one number: the iterators from minmax_element are dereferenced and the mean
// divides by the count. The caller returns early when werte is empty.
Aufgabe<std::optional<std::string>> rechnerDialog(Zahlen z) {
  const auto [kleinster, groesster] = std::minmax_element(z.werte.begin(), z.werte.end());
  const double summe = z.summe();
  // The mean gets two more places than the numbers themselves: with stellen at 2 it is formatted
  // with 4, so a sum of 10 over 3 numbers isn't cut to the precision of the input.
  const std::pair<std::string, std::string> werte[] = {
      {tr("Summe"), rechnerZahl(z.stellen, summe)},
      {tr("Anzahl"), std::to_string(z.werte.size())},
      {tr("Mittelwert"), rechnerZahl(z.stellen + 2, summe / double(z.werte.size()))},
      {tr("Kleinster Wert"), rechnerZahl(z.stellen, *kleinster)},
      {tr("Größter Wert"), rechnerZahl(z.stellen, *groesster)}};
  std::vector<std::pair<std::string, std::string>> zeilen(std::begin(werte), std::end(werte));
  std::vector<std::string> alle;
  for (const double w : z.werte) alle.push_back(rechnerZahl(z.stellen, w));
  co_return co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    Kinder k;
    for (const auto& [name, wert] : zeilen)
      k.dazu(Zeile({Text(name).dehnen(), Text(wert, {.kuerzen = false}).klasseWenn(&name == &zeilen[0].first, "fett")})
                 .als("rechner_" + name));
    k.dazu(Trenner());
    k.dazu(Rollen(Text(verbunden(alle, " + "), {.umbruch = true}).klasse("klein"), {.maxHoehe = 160}));
    // The id does two jobs: it is the dialog's result, which rechnen compares with "kopieren", and
    // it is part of the button's name. Renaming one means changing rechnen as well.
    const auto knopf = [&](const char* id, std::string text, KnopfStil stil) {
      return Knopf({.text = std::move(text), .bei = [aus, id] { aus(id); }, .stil = stil})
          .als(std::string("rechner_") + id);
    };
    return DialogRahmen(
        {.titel = tr("Rechner"),
         .inhalt = Spalte(std::move(k), 6),
         .knoepfe = {Knopf({.text = tr("Schließen"), .bei = [aus] { aus.abbrechen(); }}).als("schliessen"),
                     knopf("kopieren", tr("Summe kopieren"), KnopfStil::schlicht),
                     knopf("einfuegen", tr("Als Textkasten einfügen"), KnopfStil::gefuellt)},
         .breite = 440,
         .symbol = "rechner"});
  });
}

// Beside the numbers, as the page is read, or above or below them: at the nearest place where it hides nothing.
AnmerkungPtr neben(const AnmerkungPtr& kasten, const PdfRechteck& zahlen, const PdfRechteck& seite,
                   const std::vector<PdfRechteck>& belegt) {
  // Distances are in page units: a gap of 6 to the numbers, and steps of 4 while searching.
  constexpr double abstand = 6, schritt = 4;
  const int drehung = kasten->drehung;
  // Moves the box so that its first point lands on ort; its size and text stay as they are.
  const auto bei = [&](PdfPunkt ort) {
    const PdfPunkt weg = ort - kasten->punkte[0];
    return kasten->verschoben(weg.x, weg.y);
  };
  // A zero shift means that the box already lies on the page. The margin of 0.01 keeps rounding
  // from rejecting a box that was pushed exactly to the edge.
  const auto aufSeite = [&](const AnmerkungPtr& k) {
    return wegAufSeite(k->umriss(), seite.erweitert(0.01)) == PdfPunkt{};
  };
  const auto frei = [&](const AnmerkungPtr& k) {
    const PdfRechteck platz = k->umriss();
    return aufSeite(k) && std::ranges::none_of(belegt, [&](const PdfRechteck& r) { return r.schneidet(platz); });
  };
  // Directions are those of the reader, not of the page's axes: (1, 0) is the far end of the first
  // line and (0, 1) the start of the last, turned by drehung. That way "right" and "below" also
  // hold on a rotated page.
  const AnmerkungPtr rechts = bei(sichtPunkt(rahmenPunkt(zahlen, drehung, 1, 0), drehung, abstand, 0));
  if (frei(rechts)) return rechts;
  AnmerkungPtr unten = bei(sichtPunkt(rahmenPunkt(zahlen, drehung, 0, 1), drehung, 0, abstand));
  // Pushed onto the page first, so that the search starts from a place that can be valid even when
  // the numbers stand at the lower edge.
  const PdfPunkt hinein = wegAufSeite(unten->umriss(), seite);
  unten = unten->verschoben(hinein.x, hinein.y);
  // Tries 0, then 4 down, 4 up, 8 down, 8 up and so on, measured from unten each time, so the
  // first hit is the nearest in this column. On a page of 600 by 800 the last offset is 1396,
  // which ends the loop even if nothing is free.
  for (double weit = 0; weit < seite.breite() + seite.hoehe(); weit += schritt)
    for (const double hinab : {weit, -weit}) {
      const PdfPunkt weg = sichtPunkt({}, drehung, 0, hinab);
      if (AnmerkungPtr k = unten->verschoben(weg.x, weg.y); frei(k)) return k;
    }
  // With no free place the box may cover something, but it is still placed.
  return aufSeite(rechts) ? rechts : unten;
}

}  // namespace

// rechnen goes on using e after the page is read and the dialog is answered, so this object has to
// exist until then; shared_from_this() hands an owning pointer along with the task.
void Rechner::start() {
  e->gewiss<AnmerkungsTeil>()->ebene->haken.rechnen = [this](int seite, PdfRechteck bereich) {
    starten(rechnen(seite, bereich), shared_from_this());
  };
}

// What was typed onto the page or into its fields counts, too. A line of a text box has its share of the height.
std::vector<BetragAmOrt> Rechner::getippteBetraege(int seite) const {
  const SeitenEintragPtr blatt = e->eintrag(seite);
  const auto& anzeige = e->gewiss<AnmerkungsTeil>()->steuerung->anzeige;
  const auto ebene = [&](const std::string& name) { return e->bearbeitung->ebeneSichtbar(name); };
  std::vector<BetragAmOrt> aus;
  // Marks an amount as allein when the text holds exactly one and can also be read as an amount as
  // a whole, so a number inside a sentence differs from a number standing by itself.
  const auto dazu = [&](const std::string& text, const PdfRechteck& ort) {
    std::vector<Betrag> hier = betraegeIm(text);
    const bool allein = hier.size() == 1 && betragLesen(text);
    for (Betrag& b : hier) aus.push_back({std::move(b), ort, allein});
  };
  for (const AnmerkungPtr& a : blatt->anmerkungen) {
    if ((a->art != AnmerkungsArt::textkasten && a->art != AnmerkungsArt::text) || !anzeige.sichtbar(*a, ebene))
      continue;
    const std::vector<std::string> zeilen = geteilt(a->text, "\n");
    const PdfRechteck r = a->umriss();
    const double n = double(zeilen.size());
    for (size_t i = 0; i < zeilen.size(); ++i) {
      // Splits the outline evenly along the reading direction: with 3 lines, the second one covers
      // the part from 1/3 to 2/3. Thus an area drawn over one line needn't take in the amounts of
      // the whole box. ausPunkten builds the rectangle from two opposite corners.
      const PdfPunkt lo = rahmenPunkt(r, a->drehung, 0, double(i) / n),
                     ru = rahmenPunkt(r, a->drehung, 1, double(i + 1) / n);
      dazu(zeilen[i], PdfRechteck::ausPunkten({lo, ru}));
    }
  }
  // Password fields are left out, so their content can't turn up in the dialog's list of numbers.
  for (const FormFeldPtr& f : blatt->felder)
    if (f->zuSehen() && (f->typ == FeldTyp::text || f->typ == FeldTyp::menue) && !f->kennwort)
      dazu(f->auswahlText(f->wert), f->rechteck);
  return aus;
}

Aufgabe<> Rechner::rechnen(int seite, PdfRechteck bereich) {
  if (seite >= e->bearbeitung->seitenzahl() || size_t(seite) >= e->anzeige->seiten().size()) co_return;
  // The index may point to another page once the dialog has closed; the kennung is what finds this
  // page again.
  const int64_t kennung = e->eintrag(seite)->kennung;
  const auto zeichen = co_await seitenZeichenLaden(e->anzeige->seiten()[size_t(seite)]);
  if (!e->gezeigt()) co_return;
  // A page whose characters can't be loaded counts as one without any, so typed amounts are still
  // added up.
  std::vector<BetragAmOrt> betraege = betraegeAuf(zeichen.value_or(SeitenZeichen()), bereich);
  std::ranges::move(getippteBetraege(seite), std::back_inserter(betraege));
  const Zahlen zahlen = zahlenAus(betraegeImBereich(betraege, bereich));
  if (zahlen.werte.empty()) co_return e->meldung(tr("Keine Zahlen im markierten Bereich"));
  const auto wahl = co_await rechnerDialog(zahlen);
  if (!wahl || !e->gezeigt()) co_return;
  if (*wahl == "kopieren") {
    Ablagebrett::textSetzen(rechnerZahl(zahlen.stellen, zahlen.summe()));
    co_return e->meldung(tr("Summe kopiert"));
  }
  // Gives nothing if the page is gone by now, and then no box is added.
  const auto jetzt = e->seiteMit(kennung);
  const auto teil = e->teil<AnmerkungsTeil>();
  if (!jetzt) co_return;
  const int drehung = teil->ebene->textDrehung(*jetzt);
  // The first point is just a starting position; neben works out the final one relative to it.
  const AnmerkungPtr kasten = neueAnmerkung({.art = AnmerkungsArt::textkasten,
                                             .punkte = {rahmenPunkt(bereich, drehung, 0, 0)},
                                             .farbe = teil->steuerung->farbe,
                                             .breite = 1,
                                             .text = rechnerErgebnis(zahlen),
                                             .schriftgroesse = 10,
                                             .drehung = drehung});
  const SeitenEintragPtr blatt = e->eintrag(*jetzt);
  // Gathers what the box must not hide: the printed characters, the outlines of the annotations,
  // and the fields.
  std::vector<PdfRechteck> belegt = zeichen.value_or(SeitenZeichen()).rechtecke;
  for (const AnmerkungPtr& a : blatt->anmerkungen) belegt.push_back(a->umriss());
  for (const PdfRechteck& r : ostrel::belegt(*blatt, {})) belegt.push_back(r);  // fields, other programs' boxes
  // The size without page rotation, because neben applies the rotation itself through drehung.
  const auto [breite, hoehe] = ungedrehteGroesse(*blatt->seite);
  teil->ebene->hinzufuegen(*jetzt, neben(kasten, bereich, {0, 0, breite, hoehe}, belegt));
}

}  // namespace ostrel
