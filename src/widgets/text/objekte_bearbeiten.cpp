/*
 * Lets the user pick objects of a page's own content by a tap or a frame, then move, scale, turn,
 * restyle, restack or delete them until the menu is closed. Each round draws frames round the
 * selection, asks for an action, turns it into one change per object and applies them together.
 * The page is then read again and the selection matched to the new objects by where each is
 * expected, because indexes don't outlive a change. Pages are held by their identifier and looked
 * up again after waits, and the editor is asked whether it is still shown before work goes on.
 */
#include "widgets/text/objekte_bearbeiten.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "data/dokument/seiten_zeichen.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungsebene/objekt_rahmen.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/fruehere_texte.h"

namespace ostrel {
namespace {

// Compared with SeitenObjekt::typ, so the numbers must stay as they are. A type without a name
// here is called "Objekt" in the menu.
enum Objekttyp { TEXT = 1, PFAD = 2, BILD = 3, FORM = 5 };
// How far outside an object's frame a tap still counts, in page units. A thin line, whose frame
// has hardly any height, could otherwise scarcely be hit.
constexpr double SPIEL = 3;

std::string typName(int typ) {
  return typ == BILD   ? tr("Bild")
         : typ == PFAD ? tr("Grafik")
         : typ == TEXT ? tr("Text")
         : typ == FORM ? tr("Gruppe")
                       : tr("Objekt");
}

// The list must not be empty, since the first frame is where the union starts.
PdfRechteck umAlle(const std::vector<SeitenObjekt>& objekte) {
  PdfRechteck r = objekte.front().rahmen;
  for (const SeitenObjekt& o : objekte) r = r.vereint(o.rahmen);
  return r;
}

// Maps all four corners and takes the box around them, because after a turn two opposite corners
// would not do. A frame 100 to 180 by 300 to 340, turned by 90° about its middle (140, 320),
// becomes 120 to 160 by 280 to 360.
PdfRechteck abgebildet(const PdfRechteck& r, const std::array<double, 6>& m) {
  std::vector<PdfPunkt> ecken;
  for (const PdfPunkt p : {PdfPunkt{r.links, r.unten}, {r.rechts, r.unten}, {r.rechts, r.oben}, {r.links, r.oben}})
    ecken.push_back({m[0] * p.x + m[2] * p.y + m[4], m[1] * p.x + m[3] * p.y + m[5]});
  return PdfRechteck::ausPunkten(ecken);
}

// ---------------------------------------------------------------- dialogs

struct Aktion {
  // Serves twice: as the result the menu returns, which schleife and stilWaehlen compare, and
  // after "objekt_" as the name of the tile. An id that neither of them knows changes nothing, and
  // the menu comes back.
  const char* id;
  const char* symbol;
  std::string_view titel;
  // mitPfad needs at least one path in the selection, gemischt at least two different types.
  enum Wann { immer, mitPfad, gemischt } wann = immer;
};
// The percentages in the titles repeat the factors in schleife; whoever changes one has to change
// the other.
constexpr Aktion AKTIONEN[] = {
    {"verschieben", "verschieben", trSpaeter("Verschieben …")},
    {"groesser", "groesser", trSpaeter("Größer (125 %)")},
    {"kleiner", "kleiner", trSpaeter("Kleiner (80 %)")},
    {"drehen", "seite_drehen", trSpaeter("Um 90° drehen")},
    {"linienfarbe", "stift_linie", trSpaeter("Linienfarbe …"), Aktion::mitPfad},
    {"fuellfarbe", "fuellung", trSpaeter("Füllfarbe …"), Aktion::mitPfad},
    {"breite", "strichstaerke", trSpaeter("Strichbreite …"), Aktion::mitPfad},
    {"mischmodus", "deckkraft", trSpaeter("Mischmodus …")},
    {"vordergrund", "in_vordergrund", trSpaeter("In den Vordergrund")},
    {"nach_vorn", "nach_vorn", trSpaeter("Eine Ebene nach vorn")},
    {"nach_hinten", "nach_hinten", trSpaeter("Eine Ebene nach hinten")},
    {"hintergrund", "in_hintergrund", trSpaeter("In den Hintergrund")},
    {"nur_text", "text", trSpaeter("Nur Text behalten"), Aktion::gemischt},
    {"nur_bilder", "bild", trSpaeter("Nur Bilder behalten"), Aktion::gemischt},
    {"nur_formen", "vieleck", trSpaeter("Nur Formen behalten"), Aktion::gemischt},
    {"loeschen", "loeschen", trSpaeter("Löschen")},
};

Aufgabe<std::optional<std::string>> aktionWaehlen(std::vector<SeitenObjekt> objekte, std::optional<Rechteck> neben) {
  std::vector<std::string> typen;
  // Each type is named once, in the order it first appears: two paths and a picture read "Grafik,
  // Bild".
  for (const SeitenObjekt& o : objekte)
    if (const std::string name = typName(o.typ); std::ranges::find(typen, name) == typen.end()) typen.push_back(name);
  const bool pfad = std::ranges::any_of(objekte, [](const SeitenObjekt& o) { return o.typ == PFAD; });
  // Comparing with the first object is enough: if none differs from it, all are alike.
  const bool gemischt = std::ranges::any_of(objekte, [&](const SeitenObjekt& o) { return o.typ != objekte[0].typ; });
  std::string namen;
  for (const std::string& t : typen) namen += (namen.empty() ? "" : ", ") + t;
  const std::string titel = tr("{0} Objekt(e) gewählt ({1})", {std::to_string(objekte.size()), namen});
  // Closing with "Fertig" gives no value, which ends the loop in schleife.
  co_return co_await dialogZeigen<std::string>(
      [=](Ausgang<std::string> aus) {
        Kinder k;
        for (const Aktion& a : AKTIONEN)
          if (a.wann == Aktion::immer || (a.wann == Aktion::mitPfad ? pfad : gemischt))
            k.dazu(
                Kachel({.titel = tr(a.titel), .symbol = a.symbol, .bei = [aus, id = a.id] { aus(id); }, .dicht = true})
                    .als(std::string("objekt_") + a.id));
        return DialogRahmen(
            {.titel = titel,
             .inhalt = Spalte(std::move(k)),
             .knoepfe = {Knopf({.text = tr("Fertig"), .bei = [aus] { aus.abbrechen(); }}).als("objekt_fertig")},
             .breite = 340});
      },
      {.schleier = false, .neben = neben});
}

constexpr std::array<uint32_t, 10> PALETTE{0xFF000000, 0xFF757575, 0xFFFFFFFF, 0xFFD32F2F, 0xFFF57C00,
                                           0xFFFBC02D, 0xFF388E3C, 0xFF1976D2, 0xFF7B1FA2, 0xFF5D4037};
struct FarbEingaben {
  std::string titel;
  Ausgang<uint32_t> aus;
};
class FarbDialog : public ZustandMit<FarbEingaben> {
  // Has to be set before a colour is picked, because picking a colour delivers the result at once.
  // The slider starts at 0.1, so nothing can be made fully transparent here.
  double _deckkraft = 1;
  Knoten bauen() override {
    const auto aus = ein().aus;
    return DialogRahmen(
        {.titel = ein().titel,
         .inhalt = Spalte({Farbfelder({.farben = {PALETTE.begin(), PALETTE.end()},
                                       .bei =
                                           [this, aus](uint32_t f) {
                                             // The opacity replaces the alpha of the palette
                                             // colour. At 0.5 this is 127.5, rounded to 128 or
                                             // 0x80, and 0xFFD32F2F becomes 0x80D32F2F.
                                             const auto alpha = uint32_t(std::lround(_deckkraft * 255));
                                             aus((f & 0xFFFFFF) | alpha << 24);
                                           },
                                       .groesse = 32})
                               .als("objekt_farben"),
                           Text(tr("Deckkraft")).klasse("klein"),
                           Schieber({.wert = _deckkraft,
                                     .min = 0.1,
                                     .max = 1,
                                     .schritt = 0.1,
                                     .bei = [this](double w) { neuBauen([&] { _deckkraft = w; }); },
                                     .text = prozentText})
                               .als("objekt_deckkraft")},
                          10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen")},
         .breite = 340});
  }
};

Aufgabe<std::optional<uint32_t>> farbeWaehlen(std::string titel, std::optional<Rechteck> neben) {
  co_return co_await dialogZeigen<uint32_t>(
      [=](Ausgang<uint32_t> aus) {
        return teil<FarbDialog>({titel, aus});
      },
      {.schleier = false, .neben = neben});
}

Aufgabe<std::optional<Mischmodus>> mischmodusWaehlen(std::optional<Rechteck> neben) {
  co_return co_await dialogZeigen<Mischmodus>(
      [](Ausgang<Mischmodus> aus) {
        Kinder k;
        // Adds one tile whose name comes from nameVon, not from the translated title, so it is the
        // same in every language.
        const auto dazu = [&](Mischmodus m) {
          k.dazu(Kachel({.titel = tr(bezeichnungVon(m)), .bei = [aus, m] { aus(m); }, .dicht = true})
                     .als("mischmodus_" + std::string(nameVon(m))));
        };
        dazu(Mischmodus::normal);
        k.dazu(Text(tr("Trennbar")).klasse("beschriftung").rand(12, 6));
        // Both loops rely on the order of the enum: what comes before farbton is listed as
        // separable, farbton and what follows as not. A new mode has to be put on the right side
        // of it. Normal stands on top and is left out here.
        for (const Mischmodus m : alle<Mischmodus>())
          if (m != Mischmodus::normal && m < Mischmodus::farbton) dazu(m);
        k.dazu(Text(tr("Untrennbar")).klasse("beschriftung").rand(12, 6));
        for (const Mischmodus m : alle<Mischmodus>())
          if (m >= Mischmodus::farbton) dazu(m);
        return DialogRahmen(
            {.titel = tr("Mischmodus"),
             .inhalt = Spalte(std::move(k)),
             .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen")},
             .breite = 340});
      },
      {.schleier = false, .neben = neben});
}

// Sets exactly one field of the style, so the others stay unset. Without a value the choice was
// cancelled or the action is unknown, and the caller changes nothing.
Aufgabe<std::optional<ObjektStil>> stilWaehlen(std::string aktion, std::optional<Rechteck> neben) {
  ObjektStil stil;
  if (aktion == "linienfarbe") {
    stil.linie = co_await farbeWaehlen(tr("Linienfarbe"), neben);
    if (!stil.linie) co_return std::nullopt;
  } else if (aktion == "fuellfarbe") {
    stil.flaeche = co_await farbeWaehlen(tr("Füllfarbe"), neben);
    if (!stil.flaeche) co_return std::nullopt;
  } else if (aktion == "breite") {
    stil.breite = co_await zahlErfragen(
        {.titel = tr("Strichbreite"), .hilfe = tr("in Punkt, z. B. 0,5"), .dahinter = "pt", .max = 1000});
    if (!stil.breite) co_return std::nullopt;
  } else if (aktion == "mischmodus") {
    stil.mischen = co_await mischmodusWaehlen(neben);
    if (!stil.mischen) co_return std::nullopt;
  } else {
    // The position in this list is the value handed on: 0 to the back, 1 one down, 2 one up, 3 to
    // the front. schleife derives the order of the changes from whether it is even, so the entries
    // can't be rearranged on their own.
    constexpr std::string_view stapel[] = {"hintergrund", "nach_hinten", "nach_vorn", "vordergrund"};
    const auto ort = std::ranges::find(stapel, aktion);
    if (ort == std::end(stapel)) co_return std::nullopt;
    stil.stapel = int(ort - std::begin(stapel));
  }
  co_return stil;
}

// What a tap or a frame means: all objects inside it, or the smallest one at its middle, the uppermost of equal ones.
std::vector<SeitenObjekt> objekteIn(const std::vector<SeitenObjekt>& alle, const PlatzAufSeite& platz) {
  const PdfRechteck& r = platz.rahmen;
  std::vector<SeitenObjekt> aus;
  if (!platz.tipp)
    std::ranges::copy_if(alle, std::back_inserter(aus), [&](const SeitenObjekt& o) {
      // An object has to lie wholly inside; touching the edge of the frame still counts.
      return o.rahmen.links >= r.links && o.rahmen.rechts <= r.rechts && o.rahmen.unten >= r.unten &&
             o.rahmen.oben <= r.oben;
    });
  if (!aus.empty()) return aus;
  // Also reached by a frame that encloses nothing. Drawn within a large picture, it picks that
  // picture by the frame's middle.
  const PdfPunkt p = platz.tipp.value_or(r.mitte());
  const SeitenObjekt* bestes = nullptr;
  // Smallest area first, so a logo on a background can be reached. With "<=" a later object of
  // equal area replaces an earlier one.
  for (const SeitenObjekt& o : alle)
    if (o.rahmen.erweitert(SPIEL).enthaelt(p) && (!bestes || o.rahmen.flaeche() <= bestes->rahmen.flaeche()))
      bestes = &o;
  if (bestes) aus.push_back(*bestes);
  return aus;
}

// The same objects after a change, by where each is expected; an object stands for one only.
std::vector<SeitenObjekt> wiederfinden(const std::vector<SeitenObjekt>& neue, const std::vector<SeitenObjekt>& alte,
                                       const std::vector<PdfRechteck>& erwartet, double spiel) {
  std::vector<SeitenObjekt> aus;
  std::set<int> vergeben;
  for (size_t i = 0; i < alte.size(); ++i) {
    const auto ort = std::ranges::find_if(neue, [&](const SeitenObjekt& o) {
      const PdfPunkt weg = o.rahmen.mitte() - erwartet[i].mitte();
      // A new line width changes the size of the frame but not its middle. With the same index a
      // middle less than spiel away is therefore enough: with 2, an offset of (1, 1) passes and
      // (2, 1) does not.
      const bool dicker = o.index == alte[i].index && std::hypot(weg.x, weg.y) < spiel;  // its line, or thinner
      return o.typ == alte[i].typ && !vergeben.contains(o.index) && (dicker || o.rahmen.ungefaehr(erwartet[i], spiel));
    });
    if (ort == neue.end()) continue;
    // Without this, two objects with equal frames would both be matched to the first of them, and
    // the next change would hit one object twice.
    vergeben.insert(ort->index);
    aus.push_back(*ort);
  }
  return aus;
}

// What else tells them is looked for with each save.
Aufgabe<> texteMerken(EditorPtr e, int64_t kennung, std::vector<SeitenObjekt> gehen) {
  std::erase_if(gehen, [](const SeitenObjekt& o) { return o.typ != TEXT; });
  if (gehen.empty()) co_return;
  co_await e->anzeige->abwarten();
  // Looked up after the wait, because the page may have moved or gone by then. The list of
  // displayed pages is checked too before it is indexed.
  const auto seite = e->seiteMit(kennung);
  if (!seite || size_t(*seite) >= e->anzeige->seiten().size()) co_return;
  const auto zeichen = co_await seitenZeichenLaden(e->anzeige->seiten()[size_t(*seite)]);
  const auto fruehere = e->teil<FruehereTexte>();
  if (!zeichen || !fruehere) co_return;
  for (const SeitenObjekt& o : gehen) fruehere->geloescht(zeilenInRechteck(*zeichen, o.rahmen));
}

}  // namespace

// ---------------------------------------------------------------- which objects

// ---------------------------------------------------------------- the command

std::vector<Befehl> ObjektBefehle::befehle() {
  return {{.id = "objekte",
           .symbol = "objekte",
           .titel = trSpaeter("Objekte bearbeiten …"),
           .aktion = [this] { return bearbeiten(); },
           .hinweis = [] { return tr("Bilder und Grafik des Originals"); }}};
}

// A page that no longer exists gives an empty list, which the callers treat like a page without
// objects.
Aufgabe<std::vector<SeitenObjekt>> ObjektBefehle::lesen(int64_t kennung) {
  const auto seite = e->seiteMit(kennung);
  if (!seite) co_return std::vector<SeitenObjekt>();
  co_return co_await e->bearbeitung->objekteLesen(*seite);
}

// An empty list clears the frames, and so does a page that is gone: both hand on no page and no
// boxes.
void ObjektBefehle::rahmen(int64_t kennung, const std::vector<SeitenObjekt>& objekte) {
  std::vector<PdfRechteck> kaesten;
  for (const SeitenObjekt& o : objekte) kaesten.push_back(o.rahmen);
  const auto seite = kaesten.empty() ? std::nullopt : e->seiteMit(kennung);
  e->gewiss<AnmerkungsTeil>()->steuerung->objektRahmenSetzen(seite,
                                                             seite ? std::move(kaesten) : std::vector<PdfRechteck>());
}

// Where the selection is in the window, so that the dialogs can open beside it. Gives nothing if
// the page is gone or a corner has no place in the window. The selection must not be empty.
std::optional<Rechteck> ObjektBefehle::imFenster(int64_t kennung, const std::vector<SeitenObjekt>& objekte) const {
  const auto seite = e->seiteMit(kennung);
  if (!seite) return std::nullopt;
  const PdfRechteck r = umAlle(objekte);
  const auto a = e->betrachter.fensterPunkt({*seite, {r.links, r.oben}}),
             b = e->betrachter.fensterPunkt({*seite, {r.rechts, r.unten}});
  if (!a || !b) return std::nullopt;
  // Smaller coordinate and absolute distance, because on a turned page the upper left corner may
  // end up to the right of or below the other.
  return Rechteck{std::min(a->x, b->x), std::min(a->y, b->y), std::fabs(a->x - b->x), std::fabs(a->y - b->y)};
}

// Applies all changes of one action as a single change of the document and tells whether it
// succeeded. The page is looked up inside, at the time of the change. The inner function refers to
// this one's parameters, so it must be awaited here and not be left running.
Aufgabe<bool> ObjektBefehle::aendern(int64_t kennung, std::vector<ObjektAenderung> aenderungen) {
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    if (const auto seite = e->seiteMit(kennung))
      co_await e->bearbeitung->objekteAendern(*seite, std::move(aenderungen));
  });
  // Waits for the reading view before returning, so the next menu isn't shown over the page as it
  // was.
  if (gut && e->gezeigt()) co_await e->leseansicht();
  co_return gut;
}

Aufgabe<> ObjektBefehle::bearbeiten() {
  if (!e->darfAendern()) co_return;
  const auto platz =
      co_await platzAufziehen(e, tr("Objekt antippen oder einen Rahmen um mehrere Objekte aufziehen (Esc bricht ab)"));
  if (!platz) co_return;
  std::vector<SeitenObjekt> gewaehlt = objekteIn(co_await lesen(platz->kennung), *platz);
  if (!e->gezeigt()) co_return;
  if (gewaehlt.empty()) co_return e->meldung(tr("Dort liegt kein Objekt des Originals"));
  // An error is kept until the frames have been removed and then passed on. Otherwise they would
  // stay on the page after a failed action.
  std::exception_ptr fehler;
  try {
    co_await schleife(platz->kennung, std::move(gewaehlt));
  } catch (...) {
    fehler = std::current_exception();
  }
  if (e->gezeigt()) rahmen(platz->kennung, {});
  if (fehler) std::rethrow_exception(fehler);
}

Aufgabe<> ObjektBefehle::schleife(int64_t kennung, std::vector<SeitenObjekt> gewaehlt) {
  // spiel is how far an object may lie from its expected place and still be recognised, in page
  // units. The two factors cancel each other: 1.25 × 0.8 = 1.
  constexpr double groesser = 1.25, kleiner = 0.8, spiel = 2;
  while (e->gezeigt() && !gewaehlt.empty() && e->seiteMit(kennung)) {
    rahmen(kennung, gewaehlt);
    const auto aktion = co_await aktionWaehlen(gewaehlt, imFenster(kennung, gewaehlt));
    if (!aktion || !e->gezeigt()) co_return;
    // The common middle, taken before anything changes. Scaling and turning go about this point
    // and not about each object's own middle, so the objects keep their arrangement.
    const PdfPunkt c = umAlle(gewaehlt).mitte();

    // Narrows the selection and leaves the page alone, then shows the menu again. A group belongs
    // to none of the three kinds and drops out. If nothing would be left, the selection stays as
    // it was.
    if (aktion->starts_with("nur_")) {
      const int typ = *aktion == "nur_text" ? TEXT : *aktion == "nur_bilder" ? BILD : PFAD;
      std::vector<SeitenObjekt> rest;
      std::ranges::copy_if(gewaehlt, std::back_inserter(rest), [&](const SeitenObjekt& o) { return o.typ == typ; });
      if (rest.empty()) {
        e->meldung(tr("Keine Objekte dieser Art in der Auswahl"));
      } else {
        gewaehlt = std::move(rest);
      }
      continue;
    }

    ObjektAenderung muster;
    // Stays the identity for style and order, as the objects are then expected where they were.
    std::array<double, 6> matrix{1, 0, 0, 1, 0, 0};  // where the objects go
    if (*aktion == "verschieben") {
      // One frame round the whole selection while the new place is chosen, since it is the middle
      // of all that goes there.
      e->gewiss<AnmerkungsTeil>()->steuerung->objektRahmenSetzen(e->seiteMit(kennung), {umAlle(gewaehlt)});
      const auto ziel = co_await platzAufziehen(e, tr("Neue Stelle antippen: dorthin kommt die Mitte der Auswahl"));
      // Cancelling here ends the command, whereas a cancelled style below leads back to the menu.
      if (!ziel) co_return;
      if (ziel->kennung != kennung) {
        e->meldung(tr("Objekte bleiben auf ihrer Seite"));
        continue;
      }
      // With the middle at (140, 320), a tap at (200, 400) moves everything by (60, 80). A drawn
      // frame counts by its own middle.
      const PdfPunkt weg = ziel->tipp.value_or(ziel->rahmen.mitte()) - c;
      muster.matrix = matrix = {1, 0, 0, 1, weg.x, weg.y};
    } else if (*aktion == "groesser" || *aktion == "kleiner") {
      const double f = *aktion == "groesser" ? groesser : kleiner;
      muster.matrix = matrix = *rahmenMatrix(RahmenSkaliert{f, c}, {});
    } else if (*aktion == "drehen") {
      muster.matrix = matrix = *rahmenMatrix(RahmenGedreht{90, c}, {});
    } else if (*aktion == "loeschen") {
      muster.loeschen = true;
    } else {
      muster.stil = co_await stilWaehlen(*aktion, imFenster(kennung, gewaehlt));
      if (!muster.stil) continue;
    }
    if (!e->gezeigt()) co_return;
    if (muster.loeschen) {
      // Reading the text takes time in which the pages may change, and the indexes in gewaehlt
      // would then mean other objects. If the state is no longer the same, nothing is deleted.
      const SeitenStand stand = e->bearbeitung->stand();
      co_await texteMerken(e, kennung, gewaehlt);
      if (!e->gezeigt()) co_return;
      if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
    }

    std::vector<ObjektAenderung> aenderungen;
    std::vector<PdfRechteck> erwartet;
    // Every object gets a copy of the change with its own index. erwartet stays in the order of
    // gewaehlt, because wiederfinden pairs the two by position; of the lists here, aenderungen
    // alone is sorted afterwards.
    for (const SeitenObjekt& o : gewaehlt) {
      aenderungen.push_back(muster);
      aenderungen.back().index = o.index;
      erwartet.push_back(abgebildet(o.rahmen, matrix));
    }
    // One after the other they are restacked: they keep their order only when the first to move makes room.
    std::ranges::sort(aenderungen, {}, &ObjektAenderung::index);
    // To the back (0) and one up (2) begin with the uppermost. With A below B, B goes to the back
    // first and A then goes under it, so A is still below B. The other two directions begin with
    // the lowest.
    if (muster.stil && muster.stil->stapel && *muster.stil->stapel % 2 == 0) std::ranges::reverse(aenderungen);
    const bool gut = co_await aendern(kennung, std::move(aenderungen));
    if (!e->gezeigt()) co_return;
    if (gut && muster.loeschen) co_return e->meldung(tr("{0} Objekt(e) gelöscht", {std::to_string(gewaehlt.size())}));
    if (!gut) {  // the page is as it was
      erwartet.clear();
      for (const SeitenObjekt& o : gewaehlt) erwartet.push_back(o.rahmen);
    }
    // Read again even after a failure, so the next round works with current indexes. If none of
    // the objects is recognised, the selection is empty and the loop ends.
    gewaehlt = wiederfinden(co_await lesen(kennung), gewaehlt, erwartet, spiel);
  }
}

}  // namespace ostrel
