/*
 * Carries out an InhaltAuftrag on the bytes of a PDF, and foretells where changed texts will move.
 * For writing, seitenInhaltSchreiben sends the file through the passes of schreiben, then through
 * the pictures that replace pages, and through the redaction after these; each stage reads the
 * `pdf` of the shared result, replaces it and adds its sentences for the user. For the forecast,
 * textumzuege puts one page into a file of its own, writes what already waits for it, and runs the
 * same text pass as a trial whose file is thrown away. PDF work runs on the background worker,
 * while the coroutines keep the order.
 */
#include "data/seiteninhalt/lauf/seiten_inhalt.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "engine/arbeiter.h"
#include "engine/dokument.h"
#include "engine/seitenstruktur.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

// Asks only for fields that cause work by themselves; layers, page numbers, tags or a font alone
// change nothing. The forecast skips schreiben when this is true, so a new kind of change has to
// be named here, too.
bool InhaltAuftrag::leer() const {
  return objekte.empty() && seitenTexte.empty() && texte.empty() && zusaetze.empty() && ocr.empty() && !ueberlagerung &&
         !graustufen && !einfaerben && schriften.empty() && !optimieren && !alsBildDpi && bilder.empty() &&
         schwaerzung.empty() && !ohneVerborgenes;
}

namespace {

// One turn, by page index: first the added texts, then the changes that came after them.
struct Textstufe {
  std::map<int, std::vector<SeitenText>> neue{};
  std::map<int, std::vector<TextAenderung>> geaenderte{};
};

// Added texts and the changes that came after them, in turns: a change moves only what was there.
std::vector<Textstufe> nachZeit(const InhaltAuftrag& a) {
  // Stage 0 is there even without added texts, so that changes find a stage. `nach` tells how many
  // changes came before a text.
  std::set<int> stufen{0};
  for (const auto& [seite, texte] : a.seitenTexte)
    for (const SeitenText& t : texte) stufen.insert(t.nach);
  std::vector<Textstufe> aus(stufen.size());
  const auto stufe = [&](int nach) -> Textstufe& {
    // The last stage that begins at or before `nach`. With stages {0, 2}, changes 0 and 1 go to
    // the first and change 2 to the second, after the text that was added then.
    return aus[size_t(std::distance(stufen.begin(), stufen.upper_bound(nach))) - 1];
  };
  for (const auto& [seite, texte] : a.seitenTexte)
    for (const SeitenText& t : texte) stufe(t.nach).neue[seite].push_back(t);
  // The stages are common to all pages, so a text on one page can split the changes of another.
  // Their order on each page remains the same.
  for (const auto& [seite, texte] : a.texte)
    for (size_t i = 0; i < texte.size(); ++i) stufe(int(i)).geaenderte[seite].push_back(texte[i]);
  return aus;
}

InhaltErgebnis schreiben(Bytes pdf, const InhaltAuftrag& a) {
  InhaltErgebnis e;
  // Before InhaltLauf takes the bytes, so that all passes work on a file without the hidden
  // layers.
  if (a.ohneVerborgenes) pdf = ohneVersteckteEbenen(std::move(pdf), true);
  InhaltLauf lauf(std::move(pdf), e.hinweise, a.nummern);
  lauf.ebenen = a.ebenen;
  lauf.strukturen = a.strukturen;
  // Closes each pass that ran before the next one begins; a pass with nothing to do is left out
  // together with its closing.
  const auto durchgang = [&](bool noetig, auto&& pass) {
    if (!noetig) return;
    pass();
    lauf.abschliessen();
  };
  durchgang(!a.objekte.empty(), [&] { objekteAendern(lauf, a.objekte); });
  for (const auto& [neue, geaenderte] : nachZeit(a)) {
    durchgang(!neue.empty(), [&] { seitenTexteSetzen(lauf, neue); });
    durchgang(!geaenderte.empty(), [&] { texteAendern(lauf, geaenderte); });
  }
  durchgang(!a.zusaetze.empty(), [&] { zusaetzeSetzen(lauf, a.zusaetze, a.belegt, a.schrift); });
  durchgang(!a.ocr.empty(), [&] { textebeneSetzen(lauf, a.ocr); });
  durchgang(a.ueberlagerung.has_value(), [&] { ueberlagern(lauf, *a.ueberlagerung); });
  durchgang(a.graustufen, [&] { e.farben = graustufen(lauf); });
  durchgang(a.einfaerben.has_value(), [&] { e.farben = einfaerben(lauf, *a.einfaerben); });
  durchgang(!a.schriften.empty(), [&] { e.schriften = schriftenErsetzen(lauf, a.schriften); });
  durchgang(a.optimieren.has_value(), [&] { e.optimiert = bilderOptimieren(lauf, *a.optimieren); });
  e.pdf = lauf.fertig();
  return e;
}

// Those that are redacted, too, get theirs with that.
Aufgabe<> bilderSetzen(InhaltErgebnis& e, const InhaltAuftrag& a, const Seitenbilder& bilder) {
  // `e`, `a` and `bilder` are references, so the caller must keep them until the task has ended.
  e.pdf = co_await BackgroundWorker::compute([&] {
    InhaltLauf lauf(e.pdf, e.hinweise, a.nummern);
    std::string ohneAnschnitt;
    for (const auto& [index, bild] : bilder)
      if (!a.schwaerzung.contains(index) && alsBildSetzen(lauf, index, bild))
        ohneAnschnitt += (ohneAnschnitt.empty() ? "" : ", ") + lauf.seitenname(index);
    if (!ohneAnschnitt.empty())
      lauf.hinweis(
          tr("Die Bilder zeigen nur, was zu sehen war: Der Anschnitt für die Druckerei fehlt jetzt (Seite {0})",
             {ohneAnschnitt}));
    for (const auto& [index, bild] : bilder) {
      const int dpi = a.alsBildDpi ? bildDpi(lauf, index, bild) : 0;
      // Rounding may cost 2 dpi: with 300 ordered, 298 is accepted and 297 reported. The first
      // such page ends the loop, so there is one hint at most.
      if (!a.alsBildDpi || dpi >= *a.alsBildDpi - 2) continue;
      lauf.hinweis(
          tr("Seite {0} ist sehr groß: Ihr Bild hat nur {1} dpi", {lauf.seitenname(index), std::to_string(dpi)}));
      break;
    }
    return lauf.fertig();
  });
}

// Marks for the printer, or drafts that only the screen shows.
bool andersGedruckt(const PdfObjekte& roh) {
  // True when a layer is visible but set to OFF for printing, or hidden but set to ON.
  return std::ranges::any_of(ebenengruppen(roh), [&](const Ebenengruppe& g) {
    const PdfWert druck = roh.dict(roh.dict(roh.objekt(g.nummer)["/Usage"])["/Print"]);
    return roh.wert(druck, "/PrintState").istName(g.sichtbar ? "/OFF" : "/ON");
  });
}

Aufgabe<> alsBilder(InhaltErgebnis& e, const InhaltAuftrag& a) {
  const int seiten = co_await BackgroundWorker::compute([&] {
    const PdfRoh roh(e.pdf);
    if (andersGedruckt(roh))
      e.hinweise.push_back(
          tr("Manche Ebenen sind nur gedruckt oder nur am Bildschirm zu sehen: Die Bilder zeigen sie "
             "wie am Bildschirm"));
    return int(roh.seitenNummern().size());
  });
  std::map<int, std::vector<Deckung>> alle;
  // The access alone creates an empty entry: the page is to be drawn, with nothing covered.
  for (int i = 0; i < seiten; ++i) alle[i];
  const Seitenbilder bilder = co_await seitenbilder(e.pdf, std::move(alle), *a.alsBildDpi, a.fortschritt);
  e.alsBild = int(bilder.size());
  co_await bilderSetzen(e, a, bilder);
}

std::string unzerschnitten(const InhaltAuftrag& a, int i) {
  const std::string nummer = seitennummer(a.nummern, i);
  return a.schwaerzStil.teilung
             ? tr("Ein Teil der Seite {0} ist nach dem Teilen ein Bild: Was auf dem Schnitt liegt, ließ sich nicht "
                  "sicher zerschneiden",
                  {nummer})
             : tr("Seite {0} ist nach dem Schwärzen ein Bild: Ihr Inhalt ließ sich nicht sicher zerschneiden",
                  {nummer});
}

// Where a page has to become a picture, that is drawn first, and the redaction begins again.
Aufgabe<> schwaerzungSchreiben(InhaltErgebnis& e, const InhaltAuftrag& a) {
  // A copy that grows with each round, while `a.bilder` still tells which pictures were there from
  // the beginning.
  Seitenbilder bilder = a.bilder;
  for (;;) {
    std::set<int> ohneBild;
    // Each attempt writes to its own copy of the hints, so one that is given up leaves no
    // sentences behind.
    std::vector<std::string> hinweise = e.hinweise;
    Bytes pdf = co_await BackgroundWorker::compute([&] {
      InhaltLauf lauf(e.pdf, hinweise, a.nummern);
      ohneBild = schwaerzen(lauf, a.schwaerzung, a.schwaerzStil, bilder);
      // An attempt that lacks pictures is not written at all, as its file would be thrown away.
      return ohneBild.empty() ? lauf.fertig() : Bytes();
    });
    if (ohneBild.empty()) {
      e.pdf = std::move(pdf);
      e.hinweise = std::move(hinweise);
      // Only pages that became pictures in this loop are reported, not those whose picture came
      // with the order.
      for (const auto& [i, bild] : bilder)
        if (!a.bilder.contains(i)) e.hinweise.push_back(unzerschnitten(a, i));
      co_return;
    }
    std::map<int, std::vector<Deckung>> deckungen;
    for (const int i : ohneBild)
      for (const PdfRechteck& r : a.schwaerzung.at(i))
        deckungen[i].push_back(
            {PdfRechteck::ausPunkten(PdfPunkt{r.links, r.unten}, PdfPunkt{r.rechts, r.oben}), a.schwaerzStil.farbe});
    // Drawn from `e.pdf`, which is still the state before the redaction. merge adds pages that
    // have no picture yet and keeps the others.
    bilder.merge(co_await seitenbilder(e.pdf, std::move(deckungen), 300, {}, a.schwaerzStil.teilung));
    // Without this check a page that cannot be drawn would be asked for again in each round, and
    // the loop would not end.
    for (const int i : ohneBild)
      if (!bilder.contains(i))
        throw ZustandFehler(
            tr("Seite {0} ließ sich nicht lesen und darum nicht schwärzen", {seitennummer(a.nummern, i)}));
  }
}

}  // namespace

Aufgabe<InhaltErgebnis> seitenInhaltSchreiben(Bytes pdf, InhaltAuftrag a) {
  // Parameters are taken by value, since they must outlive the points where this coroutine waits.
  InhaltErgebnis e = co_await BackgroundWorker::compute([&] { return schreiben(std::move(pdf), a); });
  if (a.alsBildDpi) co_await alsBilder(e, a);
  if (!a.bilder.empty()) co_await bilderSetzen(e, a, a.bilder);
  if (!a.schwaerzung.empty()) co_await schwaerzungSchreiben(e, a);
  // Comes last because it works on the file that the redaction has written, and is given just the
  // redacted pages.
  if (a.ohneVerborgenes && !a.schwaerzung.empty()) {
    e.pdf = co_await imHintergrund([&] {
      std::set<int> seiten;
      for (const auto& [i, flaechen] : a.schwaerzung) seiten.insert(i);
      PdfRoh roh(e.pdf);
      blaetterKuerzen(roh, seiten);
      return roh.schreiben();
    });
  }
  co_return e;
}

// In the new file the page has index 0, whatever its place was before; the forecast below relies
// on this.
Aufgabe<Bytes> seiteAllein(PdfPagePtr seite) {
  const std::shared_ptr<PdfDocument> allein = co_await PdfDocument::createNew();
  allein->setPages({std::move(seite)});
  Bytes pdf = co_await allein->encodePdf();
  co_await allein->dispose();
  co_return pdf;
}

Aufgabe<> strukturenLesen(InhaltAuftrag& auftrag, std::vector<PdfPagePtr> seiten) {
  // Reads only pages with changed texts. The place in `seiten` must be the page index of the
  // order; at() throws when it is beyond the end.
  for (const auto& [i, texte] : auftrag.texte)
    if (!texte.empty())
      auftrag.strukturen[i] = co_await aufSeite(seiten.at(size_t(i)),
                                                [](FPDF_PAGE s) { return std::make_shared<const Seitenstruktur>(s); });
}

namespace {

// Result of a trial: the moves, in the order of the changes, and the sentences for the user.
struct Textprobe {
  std::vector<Textumzug> umzuege{};
  std::vector<std::string> hinweise{};

  bool ohnePlatz() const { return std::ranges::any_of(umzuege, &Textumzug::ohnePlatz); }
};

// Runs the real text pass but never asks the run for its file. `pdf` must hold the page alone, as
// both changes and moves are looked up under index 0.
Textprobe textProbe(const Bytes& pdf, const InhaltAuftrag& bisher, const std::vector<TextAenderung>& neue) {
  Textprobe aus;
  InhaltLauf lauf(pdf, aus.hinweise, bisher.nummern);
  lauf.ebenen = bisher.ebenen;
  lauf.strukturen = bisher.strukturen;
  std::map<int, std::vector<Textumzug>> umzuege;
  texteAendern(lauf, {{0, neue}}, &umzuege);
  aus.umzuege = std::move(umzuege[0]);
  // Notes the way that was tried, so that wieGeschrieben can repeat the choice.
  for (size_t i = 0; i < std::min(neue.size(), aus.umzuege.size()); ++i) aus.umzuege[i].platz = neue[i].platz;
  return aus;
}

// Texts without room try the more careful ways, too. Where none helps, it stays at the usual one: people are asked
// then.
Textprobe mitPlatz(const Bytes& pdf, const InhaltAuftrag& bisher, std::vector<TextAenderung> neue) {
  Textprobe erste = textProbe(pdf, bisher, neue), letzte = erste;
  // Only changes still without room switch to the next way, but all are tried again, because they
  // share the page. If just the second of three lacks room, it alone gets `enger`, and then
  // `nurHier` if that did not help.
  for (const Textplatz platz : {Textplatz::enger, Textplatz::nurHier}) {
    if (!letzte.ohnePlatz()) break;
    for (size_t i = 0; i < std::min(neue.size(), letzte.umzuege.size()); ++i)
      if (letzte.umzuege[i].ohnePlatz) neue[i].platz = platz;
    letzte = textProbe(pdf, bisher, neue);
  }
  const auto abgelehnte = [](const Textprobe& p) { return std::ranges::count_if(p.umzuege, &Textumzug::verworfen); };
  // A later attempt counts only if everything has room and no more changes were rejected than at
  // first.
  return letzte.ohnePlatz() || abgelehnte(letzte) > abgelehnte(erste) ? erste : letzte;
}

// All changes since the last added text are written in one run, which may break a line elsewhere than a run on the
// finished page: marks go where that one puts their words.
void wieGeschrieben(Textprobe& probe, Bytes pdf, InhaltAuftrag bisher, std::vector<TextAenderung> neue) {
  std::vector<TextAenderung>& alte = bisher.texte[0];
  // The number of changes before the last added text. With texts at 1 and 3 and five changes
  // waiting, it is 3: changes 3 and 4 will share a run with the new ones. With only three waiting
  // none would, and the forecast stands.
  int ab = 0;
  for (const SeitenText& t : bisher.seitenTexte[0]) ab = std::max(ab, t.nach);
  if (size_t(ab) >= alte.size() || probe.umzuege.size() != neue.size()) return;
  std::vector<TextAenderung> alle(alte.begin() + ab, alte.end());
  alte.resize(size_t(ab));
  // The accesses by [0] above create empty entries, and leer() looks at the maps themselves.
  // Without clearing them, schreiben would run for nothing.
  if (alte.empty()) bisher.texte.clear();
  if (bisher.seitenTexte[0].empty()) bisher.seitenTexte.clear();
  const size_t bekannte = alle.size();
  for (size_t i = 0; i < neue.size(); ++i) {
    neue[i].platz = probe.umzuege[i].platz;
    alle.push_back(std::move(neue[i]));
  }
  // `pdf` is the page before any waiting change; this brings it to the state in which the shared
  // run will find it.
  if (!bisher.leer()) pdf = schreiben(std::move(pdf), bisher).pdf;
  Textprobe zusammen = textProbe(pdf, bisher, alle);
  if (zusammen.umzuege.size() != alle.size()) return;
  for (size_t i = 0; i < probe.umzuege.size(); ++i) {
    // The moves of the new changes follow those of the waiting ones: with two of these, the first
    // new one is at index 2.
    Textumzug &hier = probe.umzuege[i], &neu = zusammen.umzuege[bekannte + i];
    // Where either run rejects a change, the earlier forecast stays.
    if (hier.verworfen || neu.verworfen) continue;
    neu.ohnePlatz = hier.ohnePlatz;  // people were asked about the earlier ones
    hier = std::move(neu);
  }
}

}  // namespace

// By the pass that will write them, on the page alone.
Aufgabe<std::vector<Textumzug>> textumzuege(PdfPagePtr seite, InhaltAuftrag bisher, std::vector<TextAenderung> neue,
                                            std::function<void(std::string)> hinweis, bool eilig) {
  // Still one empty move for each change, so that the caller can match them by place.
  if (!co_await seite->harmlos()) co_return std::vector<Textumzug>(neue.size());
  // The page alone would be counted as page 1; hints are to name it by its number in the document.
  if (bisher.nummern.empty()) bisher.nummern = {seite->pageNumber()};
  // Must come before seiteAllein, which takes `seite` over.
  bisher.strukturen[0] =
      co_await aufSeite(seite, [](FPDF_PAGE s) { return std::make_shared<const Seitenstruktur>(s); });
  Bytes pdf = co_await seiteAllein(std::move(seite));
  Textprobe probe = co_await BackgroundWorker::compute([&] {
    // Works on a copy, because wieGeschrieben needs the untouched page again.
    const Bytes davor = bisher.leer() ? pdf : schreiben(pdf, bisher).pdf;
    if (eilig) return textProbe(davor, bisher, neue);
    Textprobe aus = mitPlatz(davor, bisher, neue);
    wieGeschrieben(aus, std::move(pdf), std::move(bisher), std::move(neue));
    return aus;
  });
  // Passed on only after the worker is done, not from inside of it.
  for (std::string& h : probe.hinweise)
    if (hinweis) hinweis(std::move(h));
  co_return std::move(probe.umzuege);
}

}  // namespace ostrel
