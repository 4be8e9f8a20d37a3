// What belongs to the document as a whole: bookmarks, contents, layers, protection, attachments. None of it is undone.
#include <algorithm>
#include <limits>
#include <map>
#include <set>
#include <tuple>
#include <utility>

#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/seiten_zeichen.h"
#include "data/modell/anmerkungen/mitgehen.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/lesezeichen/lesezeichen_baum.h"
#include "data/pdf_roh/datei/pdf_wert.h"
#include "data/pdf_roh/dokument/geschwaerztes_tilgen.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/dokument/pdf_spuren.h"
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"
#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"
#include "data/pdfium/dokument_lesen.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "data/seiteninhalt/text/ueberschriften.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/pdfium.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

SeitenZiel zielVon(const PdfPagePtr& seite) { return {seite->document(), seite->pageNumber()}; }

// One page may have become several, which follow each other: what each of them shows of it.
template <class Tausch>
std::vector<PdfRechteck> teileVon(Tausch erster, Tausch ende) {
  // A point p of the old page lies at p * faktor + dx on the new one; this undoes it for the
  // corners of the new page. With faktor 1, dx -300 and a width of 300 the part shows 300 to 600
  // of the old page. `erster` must be the first exchange of its old page, as the run ends where
  // another old page begins.
  std::vector<PdfRechteck> aus;
  for (Tausch t = erster; t != ende && t->alt == erster->alt; ++t) {
    const Seitenmasse m = ungedrehteGroesse(*t->neu);
    aus.push_back(
        {-t->dx / t->faktor, -t->dy / t->faktor, (m.breite - t->dx) / t->faktor, (m.hoehe - t->dy) / t->faktor});
  }
  return aus;
}

}  // namespace

// Reads the bookmarks on first use and keeps them. Calls that come while a reading is under way
// wait for it instead of starting a second one; if it failed, they find no list and read for
// themselves.
Aufgabe<std::vector<Lesezeichen>> PdfBearbeitung::lesezeichen() {
  if (!_i->lesezeichen && _i->lesezeichenKommen) {
    // A copy, because the reader empties the optional before it gives the signal.
    const Signal<int> fertig = *_i->lesezeichenKommen;
    co_await fertig;
  }
  if (_i->lesezeichen) co_return *_i->lesezeichen;
  const Signal<int> fertig;
  _i->lesezeichenKommen = fertig;
  struct Ende {  // whoever waits goes on, also when reading fails
    std::optional<Signal<int>>& laden;
    Signal<int> fertig;
    // The order matters: a waiter that wakes up may start a reading and leave its own signal
    // there, which a later reset would wipe out.
    ~Ende() {
      laden.reset();
      fertig.setzen(0);
    }
  } const ende{_i->lesezeichenKommen, fertig};
  auto gelesen = co_await _i->zeichenAusQuellen(_i->quellen);
  // Keeps what the sources said, even if another list was set during the wait and the next line
  // leaves that one alone.
  _i->gelesen.lesezeichen = gelesen;
  if (!_i->lesezeichen) _i->lesezeichen = std::move(gelesen);  // unless they were set meanwhile
  co_return *_i->lesezeichen;
}

// Takes the documents by value, since the sources may change while it waits. The bookmarks follow
// each other in the order of the documents.
Aufgabe<std::vector<Lesezeichen>> PdfBearbeitung::Innen::zeichenAusQuellen(
    std::vector<std::shared_ptr<PdfDocument>> dokumente) {
  std::vector<Lesezeichen> alle;
  const std::shared_ptr<PdfDocument> erste = quellen.empty() ? nullptr : quellen.front();  // closed meanwhile, perhaps
  for (const auto& quelle : dokumente) {
    // Looked up anew for each document and without assuming a hit: the data of a source may be
    // gone after the wait before.
    const auto daten = quellDaten.find(quelle);
    auto neue = co_await lesezeichenLaden(quelle, daten == quellDaten.end() ? nullptr : daten->second.datei);
    // Bookmarks of the first source keep their object number. Those of other sources lose it and
    // get their own document as target, so that page numbers of different files are not mixed up.
    if (quelle != erste)
      for (Lesezeichen& l : neue) {
        l.objekt = 0;
        l.ziel.dokument = quelle;
      }
    std::ranges::move(neue, std::back_inserter(alle));
  }
  co_return alle;
}

// Makes bookmarks follow when pages are exchanged for new ones. A bookmark keeps its original
// place and remembers for the new page how to convert it, so exchanges one after the other add up.
// Does nothing while no bookmarks have been read.
void PdfBearbeitung::Innen::zeichenErsetzen(const std::vector<SeitenTausch>& getauscht) {
  if (!lesezeichen) return;
  for (Lesezeichen& l : *lesezeichen) {
    // Finds the first exchange of the page, which `teileVon` needs as the start of the run if the
    // page became several.
    auto paar = std::ranges::find_if(getauscht, [&](const auto& t) { return l.zeigtAuf(zielVon(t.alt)); });
    if (paar == getauscht.end()) continue;
    // An earlier exchange may have led to the page that is now replaced. Its factor and shift
    // bring the original place into the coordinates of that page before the new ones apply.
    const auto vorher = std::ranges::find_if(l.ersatzZiele, [&](const auto& z) { return z == zielVon(paar->alt); });
    const Ersatzziel bisher = vorher == l.ersatzZiele.end() ? Ersatzziel() : *vorher;
    const double hoehe = l.oben.value_or(0) * bisher.faktor + bisher.dy;  // what had moved there is written so now
    Zielort ort;
    if (l.oben) ort.oben = hoehe;
    if (l.links) ort.links = *l.links * bisher.faktor + bisher.dx;
    // Moves on from the first part to the one that shows the place, so a bookmark into the lower
    // half of a split page leads to the page with that half.
    paar += long(flaecheBei(teileVon(paar, getauscht.end()), ort));
    // Content may have moved on the page itself; `weg` is how far the height goes with it. Without
    // a height there is nothing to move.
    const double weg = l.oben ? hoeheNach(hoehe, paar->umzuege) - hoehe : 0;
    // Joins both conversions: (x * f1 + d1) * f2 + d2 is x * (f1 * f2) + (d1 * f2 + d2). With f1 =
    // 2, d1 = 10, f2 = 0.5 and d2 = 5, the place 100 went to 210 and now to 110, the same as 100 *
    // 1 + 10.
    l = l.mitErsatz(zielVon(paar->neu), bisher.faktor * paar->faktor, bisher.dx * paar->faktor + paar->dx,
                    (bisher.dy + weg) * paar->faktor + paar->dy);
  }
}

// Sorting, adding and cleaning hand in a whole new list here, so that the depths are smoothed and
// the counter rises in one place.
void PdfBearbeitung::lesezeichenSetzen(std::vector<Lesezeichen> liste) {
  _i->lesezeichen = tiefenGlaetten(std::move(liste));
  ++_i->staende.lesezeichen;
}

// Opening and closing does not raise the counter of the bookmarks. Indices beyond the list are
// passed over, and so is the call while no list has been read.
void PdfBearbeitung::lesezeichenOffenSetzen(const std::map<int, bool>& offen) {
  if (!_i->lesezeichen) return;
  for (const auto& [i, wert] : offen)
    if (i >= 0 && i < int(_i->lesezeichen->size())) (*_i->lesezeichen)[size_t(i)].offen = wert;
}

// With the texts that wait to be changed: the old ones are not to come back.
Aufgabe<SeitenZeichen> PdfBearbeitung::Innen::gezeigteZeichen(SeitenEintragPtr e) {
  // Nothing waits to be changed, so the page can be read as it is. A page whose text can't be
  // loaded counts as one without characters.
  if (e->texte.empty() && e->seitenTexte.empty())
    co_return (co_await seitenZeichenLaden(e->seite)).value_or(SeitenZeichen());
  // Writes this one page as the display would show it, opens the result as a document of its own
  // and closes it after reading.
  const auto gezeigt = co_await PdfDocument::openOwn(co_await b.fuerAnzeige(std::make_shared<const SeitenListe>(1, e)));
  SeitenZeichen aus = (co_await seitenZeichenLaden(gezeigt->pages().at(0))).value_or(SeitenZeichen());
  co_await gezeigt->dispose();
  co_return aus;
}

// Makes a bookmark of each highlight, those of the file before the user's own on a page, and
// appends them to the list. It works on a held state of the pages, so changes during the waits do
// not shift the indices.
Aufgabe<int> PdfBearbeitung::lesezeichenAusMarkierungen() {
  const SeitenStand jetzt = _i->festhalten();
  std::vector<Lesezeichen> neue;
  const SeitenOrte orte(*jetzt);
  for (int i = 0; i < int(jetzt->size()); ++i) {
    const SeitenEintragPtr& e = (*jetzt)[size_t(i)];
    std::vector<std::pair<std::vector<PdfRechteck>, std::string>> marken;  // what they mark, and their comments
    for (const FremdeAnmerkungPtr& f : e->fremde)
      if (f->typ == FPDF_ANNOT_HIGHLIGHT && !f->entfernt && !f->versteckt) marken.emplace_back(f->bereiche, f->text);
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (a->art == AnmerkungsArt::hervorheben) marken.emplace_back(a->markierungsRechtecke(), a->text);
    // Reading the characters of a page may mean writing it first, so pages without highlights are
    // left out early.
    if (marken.empty()) continue;
    const SeitenZeichen zeichen = co_await _i->gezeigteZeichen(e);
    for (const auto& [markiert, kommentar] : marken) {
      // The title is the marked text, otherwise the comment, otherwise an ellipsis, so no bookmark
      // is without a title.
      Lesezeichen l{.titel = textInRechtecken(zeichen, markiert), .ziel = zielVon(e->seite)};
      if (l.titel.empty()) l.titel = kommentar.empty() ? "…" : kommentar;
      if (!markiert.empty()) {
        // Heights grow upwards in a PDF, so the largest upper edge belongs to the first marked
        // line. The bookmark leads there.
        const PdfRechteck erste = std::ranges::max(markiert, {}, &PdfRechteck::oben);
        l.oben = orte.inDatei(i, erste.oben);
        l.links = erste.links;
      }
      neue.push_back(std::move(l));
    }
  }
  // Ends before the bookmarks are read or set, so the counter does not rise for nothing.
  if (neue.empty()) co_return 0;
  std::vector<Lesezeichen> liste = co_await lesezeichen();
  liste.insert(liste.end(), neue.begin(), neue.end());
  lesezeichenSetzen(std::move(liste));
  co_return int(neue.size());
}

// Sorts among siblings, by title or by place in the document. By place, the titles are left empty
// and compare as equal, so page and height decide; by title, the same two settle a tie.
Aufgabe<> PdfBearbeitung::lesezeichenSortieren(bool nachTitel) {
  const std::vector<Lesezeichen> liste = co_await lesezeichen();
  if (liste.size() < 2) co_return;
  // Points into `liste`, which must therefore stay unchanged until the sorted copies are made.
  struct Platz {
    const Lesezeichen* l;
    std::string titel;
    int seite;
    double oben;
  };
  const SeitenOrte orte(eintraege());
  std::vector<Platz> plaetze;
  // A bookmark without a page gets the number after the last index and goes to the end. One
  // without a height counts as the top of its page and comes before those further down.
  for (const Lesezeichen& l : liste)
    plaetze.push_back({&l, nachTitel ? klein(l.titel) : "", orte.ort(l).value_or(seitenzahl()),
                       orte.oben(l).value_or(std::numeric_limits<double>::infinity())});
  plaetze = geschwisterSortieren(
      plaetze, [](const Platz& p) { return p.l->tiefe; },
      [sprache = Sprache::aktiv()](const Platz& a, const Platz& b) {
        if (const int d = vergleichen(a.titel, b.titel, sprache.c_str()); d != 0) return d < 0;
        return a.seite != b.seite ? a.seite < b.seite : a.oben > b.oben;
      });
  std::vector<Lesezeichen> sortiert;
  for (const Platz& p : plaetze) sortiert.push_back(*p.l);
  lesezeichenSetzen(std::move(sortiert));
}

// With ten pages and a distance of 3 the bookmarks lead to pages 1, 4, 7 and 10. {seite} in the
// template becomes the page number. Unless they are to be replaced, the old bookmarks stay in
// front of the new ones.
Aufgabe<int> PdfBearbeitung::lesezeichenJedeNteSeite(int abstand, bool ersetzen, std::string vorlage) {
  // A distance of 0 would keep the loop below on the first page for ever.
  if (abstand < 1) throw ZustandFehler(tr("Der Abstand muss mindestens 1 sein"));
  std::vector<Lesezeichen> neue;
  for (int i = 0; i < seitenzahl(); i += abstand)
    neue.push_back(
        {.titel = ersetzt(vorlage, "{seite}", std::to_string(i + 1)), .ziel = zielVon(eintraege()[size_t(i)]->seite)});
  std::vector<Lesezeichen> liste;
  if (!ersetzen) liste = co_await lesezeichen();
  liste.insert(liste.end(), neue.begin(), neue.end());
  lesezeichenSetzen(std::move(liste));
  co_return int(neue.size());
}

namespace {
// What an action opens outside of the document; empty for scripts and all else.
std::string zielAdresse(const std::string& aktion) {
  if (aktion.empty()) return "";
  const PdfWert a = PdfWert::aus(aktion);
  if (a["/S"].istName("/URI")) return a["/URI"].bytes();
  if (!a["/S"].istName("/GoToR") && !a["/S"].istName("/Launch")) return "";
  // The file is either a plain string or a dictionary, in which the Unicode name /UF goes before
  // /F.
  const PdfWert datei = a["/F"];
  return datei.istDict() ? (datei.hat("/UF") ? datei["/UF"] : datei["/F"]).text() : datei.text();
}

// "First page", "next page" …: where it leads to in a document of so many pages.
std::optional<InhaltsEintrag> benannteSeite(const std::string& aktion, int seiten) {
  // First and last page become an index: with 12 pages the last is 11. Next and previous depend on
  // where the reader is, so they get the page -1 and a step of 1 or -1.
  const PdfWert a = aktion.empty() ? PdfWert() : PdfWert::aus(aktion);
  if (!a["/S"].istName("/Named")) return {};
  if (a["/N"].istName("/FirstPage")) return InhaltsEintrag{.seite = 0};
  if (a["/N"].istName("/LastPage")) return InhaltsEintrag{.seite = seiten - 1};
  if (a["/N"].istName("/NextPage")) return InhaltsEintrag{.seite = -1, .schritt = 1};
  if (a["/N"].istName("/PrevPage")) return InhaltsEintrag{.seite = -1, .schritt = -1};
  return {};
}
}  // namespace

// Builds the table of contents from the bookmarks. If none of their entries leads anywhere, it
// drops them and looks for headings in the text instead; `ausLesezeichen` tells which of the two
// it was.
Aufgabe<Inhalt> PdfBearbeitung::inhalt() {
  const SeitenStand jetzt = _i->festhalten();
  const std::vector<Lesezeichen> liste = co_await lesezeichen();
  const SeitenOrte orte(*jetzt);
  Inhalt aus{.ausLesezeichen = true};
  const auto ohneSeite = [&](const Lesezeichen& l) { return _i->quelleDa(l.ziel.dokument); };
  const std::vector<Zeichenort> da = zeichenOrte(liste, orte, ohneSeite);
  bool fuehrtWeiter = false;
  for (size_t k = 0; k < da.size(); ++k) {
    const Lesezeichen& l = liste[da[k].stelle];
    InhaltsEintrag x{l.titel, l.tiefe, da[k].seite.value_or(-1), da[k].oben, int(da[k].stelle), l.farbe,
                     l.fett,  l.kursiv};
    x.links = da[k].links;
    // No page of the document is the target, so the action is asked: for an address outside or for
    // a named page.
    if (!da[k].seite) {
      const auto benannt = benannteSeite(l.aktion, int(jetzt->size()));
      x.adresse = zielAdresse(l.aktion);
      if (benannt) std::tie(x.seite, x.schritt) = std::pair(benannt->seite, benannt->schritt);
      // An entry counts as a heading if the next one shown lies deeper. Looks in `da` and not in
      // `liste`, as bookmarks that are not shown can't be its children.
      const bool ueberschrift = k + 1 < da.size() && liste[da[k + 1].stelle].tiefe > l.tiefe;
      if (x.adresse.empty() && !benannt) {
        if (!ueberschrift && !l.aktion.empty()) continue;  // a script, which nobody runs
        // Leads nowhere but stays as a heading over others or as plain text, set in bold.
        x.fett = true;
      }
    }
    // One entry that leads somewhere is enough to keep the bookmarks as contents.
    fuehrtWeiter = fuehrtWeiter || x.fuehrtWeiter();
    aus.eintraege.push_back(std::move(x));
  }
  if (fuehrtWeiter) co_return aus;

  aus.eintraege.clear();
  aus.ausLesezeichen = false;
  std::vector<std::shared_ptr<PdfDocument>> dokumente;
  for (const auto& e : *jetzt)
    if (const auto d = e->seite->document(); d && std::ranges::find(dokumente, d) == dokumente.end())
      dokumente.push_back(d);
  for (const auto& dokument : dokumente) {
    // Headings are recognised once per document and kept, as this goes through its text. The
    // result is stored after the wait, so no reference into the map is held meanwhile.
    if (!_i->ueberschriften.contains(dokument)) {
      auto gefunden = co_await ueberschriftenErkennen(dokument);
      _i->ueberschriften[dokument] = std::move(gefunden);
    }
    for (const Ueberschrift& u : _i->ueberschriften[dokument]) {
      // Headings on pages that are no longer in the document have no place and fall away.
      if (const auto ort = orte.ort(SeitenZiel{dokument, u.seite}))
        aus.eintraege.push_back({.titel = u.titel,
                                 .tiefe = u.tiefe,
                                 .seite = *ort,
                                 .oben = orte.oben({.ziel = {dokument, u.seite}, .oben = u.oben}),
                                 .links = orte.links({.ziel = {dokument, u.seite}, .links = u.links})});
    }
  }
  std::ranges::stable_sort(aus.eintraege, {}, &InhaltsEintrag::seite);  // on a page they are in order
  co_return aus;
}

// Answers false, and changes nothing, for a name that is empty after trimming or already taken.
bool PdfBearbeitung::ebeneAnlegen(const std::string& gewuenscht) {
  const std::string neu = getrimmt(gewuenscht);
  if (neu.empty() || std::ranges::any_of(_i->ebenen, [&](const Ebene& e) { return e.heisst(neu); })) return false;
  _i->ebenen.push_back({neu});
  ++_i->staende.ebenen;
  return true;
}

// A layer that is not known counts as shown, so annotations without a layer are not treated as
// hidden.
bool PdfBearbeitung::ebeneSichtbar(const std::string& ebene) const {
  const auto ort = std::ranges::find_if(_i->ebenen, [&](const Ebene& e) { return e.heisst(ebene); });
  return ort == _i->ebenen.end() || ort->sichtbar;
}

// Layers that share a `wahl` other than 0 exclude each other: showing one hides the rest. Hiding
// one shows no other, so a choice may have nothing shown.
void PdfBearbeitung::ebeneSetzen(const std::string& ebene, bool sichtbar) {
  const auto ort = std::ranges::find_if(_i->ebenen, [&](const Ebene& e) { return e.heisst(ebene); });
  if (ort == _i->ebenen.end() || ort->sichtbar == sichtbar) return;
  if (sichtbar && ort->wahl != 0)
    for (Ebene& andere : _i->ebenen) andere.sichtbar = andere.sichtbar && andere.wahl != ort->wahl;
  ort->sichtbar = sichtbar;
  ++_i->staende.ebenen;
}

void PdfBearbeitung::alleEbenenSetzen(bool sichtbar) {
  std::set<int> gewaehlt;  // of each choice one stays shown
  for (const Ebene& e : _i->ebenen)
    if (e.sichtbar) gewaehlt.insert(e.wahl);
  // A choice that already shows a layer keeps it, and one that shows none gets its first. With A
  // and B both hidden in choice 3, A inserts the 3 and is shown; for B the insertion fails and it
  // stays hidden. For `sichtbar` false everything goes off.
  for (Ebene& e : _i->ebenen) e.sichtbar = sichtbar && (e.wahl == 0 || e.sichtbar || gewaehlt.insert(e.wahl).second);
  ++_i->staende.ebenen;
}

// What is not given keeps its value, while an empty language clears it. Setting the same again
// does not raise the counter.
void PdfBearbeitung::lesehilfeSetzen(std::optional<std::string> sprache, std::optional<bool> titelAnzeigen) {
  const Lesehilfe neu{sprache ? getrimmt(*sprache) : _i->lesehilfe.sprache,
                      titelAnzeigen.value_or(_i->lesehilfe.titelAnzeigen)};
  if (neu == _i->lesehilfe) return;
  _i->lesehilfe = neu;
  ++_i->staende.lesehilfe;
}

// Can be switched on but not off here; the counter rises with the first call alone.
void PdfBearbeitung::felderBeschriftenAn() {
  if (!std::exchange(_i->felderBeschriften, true)) ++_i->staende.lesehilfe;
}

// From here on the protection of the opened file no longer holds, also when nothing is set: an
// empty `schutz` means that the document gets none.
void PdfBearbeitung::schutzSetzen(std::optional<SchutzAngaben> schutz) {
  _i->schutz = std::move(schutz);
  _i->dateiSchutz.reset();
  ++_i->staende.schutz;
}

// Another order may give other results, so the fields are calculated again, after the new order is
// stored.
void PdfBearbeitung::rechenfolgeSetzen(std::vector<std::string> namen) {
  _i->rechenfolge = std::move(namen);
  ++_i->staende.skripte;
  feldWerteSetzen(neuBerechnen(_i->felder(), {}, _i->rechenfolge));
}

void PdfBearbeitung::anhangHinzufuegen(AnhangPtr anhang) {
  _i->anhaenge.push_back(std::move(anhang));
  ++_i->staende.anhaenge;
}

// An attachment that lies on a page is not taken out here, as the annotation would then be left
// without its file.
void PdfBearbeitung::anhangEntfernen(const AnhangPtr& anhang) {
  if (anhang->seite) return;  // goes with its annotation
  std::erase(_i->anhaenge, anhang);
  ++_i->staende.anhaenge;
}

// Answers with the identifiers of the pages and not with their numbers, so the result stays valid
// when pages are moved. The two lists of a source run side by side; the shorter one sets the
// limit.
std::set<int64_t> PdfBearbeitung::signaturSeiten() const {
  std::set<int64_t> aus;
  for (const auto& [dokument, quelle] : _i->quellDaten) {
    const std::vector<int> seiten = quelle.datei ? quelle.datei->seitenNummern() : std::vector<int>();
    for (size_t i = 0; i < std::min(seiten.size(), quelle.kennungen.size()); ++i)
      if (!signaturbilder(*quelle.datei, seiten[i]).empty()) aus.insert(quelle.kennungen[i]);
  }
  return aus;
}

// Sets the mark alone; the pages stay as they are.
void PdfBearbeitung::signaturenLoeschen() { _i->signaturenEntfernen = true; }

namespace {

// Searches the raw text of the action, so a script that hangs on another action is found, too.
bool hatSkript(const Lesezeichen& l) { return l.aktion.find("/JavaScript") != std::string::npos; }

// Files lie on pages, too: behind a paper clip.
bool istAnhang(const AnmerkungPtr& a) { return a->art == AnmerkungsArt::anhang; }
bool istFremderAnhang(const FremdeAnmerkungPtr& f) { return !f->entfernt && f->typ == FPDF_ANNOT_FILEATTACHMENT; }

// Counts the paper clips on the pages, the user's own and those of the file that have not been
// removed yet.
int anhaengeAuf(const SeitenListe& seiten) {
  std::ptrdiff_t aus = 0;
  for (const SeitenEintragPtr& e : seiten)
    aus += std::ranges::count_if(e->anmerkungen, istAnhang) + std::ranges::count_if(e->fremde, istFremderAnhang);
  return int(aus);
}

// Links lead through the document and tell nothing: without them a list of contents is dead.
bool istEntfernbar(const AnmerkungPtr& a) { return istKommentar(a->art) && a->art != AnmerkungsArt::link; }

// Own annotations are erased, while those of the file stay in the list and are marked as removed.
// One that was marked before is not counted again. Pages on which nothing was hit keep their
// entry, so the caller can see from a count of 0 that there is nothing to set.
template <class Eigene, class Fremde>
int kommentareOhne(SeitenListe& seiten, Eigene weg, Fremde fremdeWeg) {
  int aus = 0;
  for (SeitenEintragPtr& eintrag : seiten) {
    const int vorher = aus;
    const SeitenEintragPtr neu = eintrag->mit([&](SeitenDaten& d) {
      aus += int(std::erase_if(d.anmerkungen, weg));
      for (FremdeAnmerkungPtr& f : d.fremde) {
        if (f->entfernt || !fremdeWeg(f)) continue;
        f = f->kopie({.entfernt = true});
        ++aus;
      }
    });
    if (aus > vorher) eintrag = neu;
  }
  return aus;
}

// Layers, labels of pages, authors and subjects, as the next save writes them: the window shows them, and exports take
// them from there. Answers whether any told the text.
bool namenOhne(Ebenen& ebenen, const GeschwaerzterText& text) {
  // The name shown is what counts: a layer that was renamed before is checked by its present
  // title.
  bool aus = false;
  for (Ebene& e : ebenen) {
    if (!text.stehtIn(e.titel())) continue;
    umbenennen(ebenen, e, text.getilgt(e.titel()));
    aus = true;
  }
  return aus;
}
// Cleans labels, authors and subjects and takes the new layer names over to the annotations. The
// layers must therefore have been renamed first. A page gets a new entry only if something on it
// changed.
bool namenOhne(SeitenListe& seiten, const Ebenen& ebenen, const GeschwaerzterText& text) {
  bool aus = false;
  for (SeitenEintragPtr& eintrag : seiten) {
    bool hier = false;
    const auto tilgen = [&](std::string& name) {
      if (!text.stehtIn(name)) return;
      name = text.getilgt(name);
      hier = true;
    };
    const auto ausKommentar = [&](auto& k) {
      tilgen(k.autor);
      tilgen(k.betreff);
      for (Antwort& a : k.antworten) tilgen(a.autor);
    };
    const SeitenEintragPtr neu = eintrag->mit([&](SeitenDaten& d) {
      if (d.beschriftung) tilgen(*d.beschriftung);
      for (AnmerkungPtr& a : d.anmerkungen) {
        // Annotations refer to a layer by the name it had. If that name itself tells the text and
        // is no longer found, the cleaned one is looked up among the new names.
        auto ebene = std::ranges::find(ebenen, a->ebene, &Ebene::name);
        if (ebene == ebenen.end() && text.stehtIn(a->ebene))  // it was renamed before
          ebene = std::ranges::find(ebenen, text.getilgt(a->ebene), &Ebene::neuerName);
        const bool heisstNeu = ebene != ebenen.end() && !ebene->neuerName.empty();
        hier = hier || heisstNeu;
        a = a->kopie([&](AnmerkungsDaten& k) {
          ausKommentar(k);
          if (heisstNeu) k.ebene = ebene->neuerName;
        });
      }
      for (FremdeAnmerkungPtr& f : d.fremde) {
        // Copies the data to change it, as the annotation itself is const and may be shared with
        // other states.
        FremdeDaten daten = *f;
        ausKommentar(daten);
        f = std::make_shared<const FremdeAnmerkung>(std::move(daten));
      }
    });
    if (hier) eintrag = neu;
    aus = aus || hier;
  }
  return aus;
}

// What fields are called whose names tell the text. No two of them become one.
std::map<std::string, std::string> feldnamenOhne(const SeitenListe& seiten, const GeschwaerzterText& text) {
  // Gives one new name per old one for the whole document, so the parts of a field on several
  // pages stay together.
  std::set<std::string> da;
  for (const SeitenEintragPtr& e : seiten)
    for (const FormFeldPtr& f : e->felder) da.insert(f->name);
  std::map<std::string, std::string> aus;
  for (const std::string& name : std::set(da)) {
    if (!text.stehtIn(name)) continue;
    const std::string ohne = text.getilgt(name);
    std::string neu = ohne;
    // `da` holds old and new names. If two names both become X, the first gets X and the second
    // X2; if a field called X exists already, the first gets X2.
    for (int i = 2; !da.insert(neu).second; ++i) neu = ohne + std::to_string(i);
    aus[name] = neu;
  }
  return aus;
}

// Values and presets go; choices, captions and names get bars in the text's place.
FormFeldPtr feldOhne(const FormFeldPtr& feld, const GeschwaerzterText& text, const Bereinigung& was,
                     const std::map<std::string, std::string>& namen) {
  // Works on a copy. Which setting decides about the value depends on whether the field is seen;
  // for all else it is `ausFeldern`. The value of a choice is not cleared here but follows its
  // codes below.
  return feld->kopie([&](FeldDaten& f) {
    if ((feld->zuSehen() ? was.ausSichtbarem : was.ausFeldern) && f.typ != FeldTyp::bild && !feld->istAuswahl() &&
        text.stehtIn(feld->auswahlText(f.wert)))
      f.wert.clear();
    if (!was.ausFeldern) return;
    if (text.stehtIn(f.standardwert) || text.stehtIn(feld->auswahlText(f.standardwert))) f.standardwert.clear();
    for (std::string* teil : {&f.hinweis, &f.beschriftung})
      if (text.stehtIn(*teil)) *teil = text.getilgt(*teil);
    for (std::string& o : f.optionen)
      if (text.stehtIn(o)) o = text.getilgt(o);
    for (std::string& code : f.codes)  // of the chosen one it is the value, too
      if (text.stehtIn(code)) {
        const std::string neu = text.getilgterName(code);
        // Value and preset name the chosen code and must change with it, otherwise the choice
        // would point to an option that is gone.
        for (std::string* wert : {&f.wert, &f.standardwert}) {
          // A multiple choice keeps its values line by line. It is split so that whole values are
          // replaced: of "a" and "ab" the code "a" changes the first alone.
          std::vector<std::string> werte = f.mehrfach ? geteilt(*wert, "\n") : std::vector{*wert};
          std::ranges::replace(werte, code, neu);
          *wert = verbunden(werte, "\n");
        }
        code = neu;
      }
    if (text.stehtIn(f.aktion)) f.aktion.clear();
    const auto umbenennen = [&](std::string& name) {
      // Fields in the map get the name worked out for the whole document. The same goes for the
      // fields that a calculation names, or it would no longer find them.
      const auto neu = namen.find(name);
      if (neu != namen.end() || text.stehtIn(name))  // or it is a group, whose fields are called by it
        name = neu != namen.end() ? neu->second : text.getilgt(name);
    };
    umbenennen(f.name);
    if (f.berechnung) std::ranges::for_each(f.berechnung->felder, umbenennen);
    // Compares everything but the value. A field of the file that changed in more than its value
    // is marked as rebuilt; a new one has no need of it.
    const bool mehr = f.standardwert != feld->standardwert || f.hinweis != feld->hinweis ||
                      f.beschriftung != feld->beschriftung || f.optionen != feld->optionen || f.codes != feld->codes ||
                      f.aktion != feld->aktion || f.name != feld->name || f.berechnung != feld->berechnung;
    f.umgebaut = f.umgebaut || (mehr && !f.neu);
  });
}

int felderOhne(SeitenListe& seiten, const GeschwaerzterText& text, const Bereinigung& was) {
  int aus = 0;
  // Worked out once over all pages, because a calculation may refer to fields on other pages.
  const std::map<std::string, std::string> namen = feldnamenOhne(seiten, text);
  for (SeitenEintragPtr& eintrag : seiten) {
    std::vector<FormFeldPtr> felder = eintrag->felder;
    for (FormFeldPtr& f : felder) {
      FormFeldPtr neu = feldOhne(f, text, was, namen);
      // Compares pointers, so the count relies on `kopie` returning the same object when nothing
      // in it changed.
      aus += neu != f;
      f = std::move(neu);
    }
    if (felder != eintrag->felder) eintrag = eintrag->mit([&](SeitenDaten& d) { d.felder = std::move(felder); });
  }
  return aus;
}

}  // namespace

// Must count by the same rules as the last step of `bereinigen`, so that the number announced is
// the one removed.
int PdfBearbeitung::entfernbareKommentare() const {
  std::ptrdiff_t anzahl = 0;
  for (const SeitenEintragPtr& e : eintraege())
    anzahl += std::ranges::count_if(e->anmerkungen, istEntfernbar) +
              std::ranges::count_if(e->fremde, [](const auto& f) { return !f->entfernt; });
  return int(anzahl);
}

// Counts what could be cleaned, without changing the document. It looks at the files of the
// sources and at what is in memory, since either may hold traces the other lacks.
Aufgabe<BereinigungErgebnis> PdfBearbeitung::entfernbares(std::vector<std::string> geschwaerzt) {
  // Texts that were already cleaned from the names need no second search; the files of the sources
  // would still contain them.
  std::erase_if(geschwaerzt, [&](const std::string& t) { return std::ranges::count(_i->getilgt, t) > 0; });
  // Shared, because `text` writes the similar words it meets into this set while the search runs
  // in the background. The set is moved into the result after the last search.
  const auto aehnliche = std::make_shared<std::set<std::string>>();
  const auto text = std::make_shared<const GeschwaerzterText>(geschwaerzt, true, aehnliche.get());
  int geschwaerztes = 0;
  PdfSpuren spuren;
  // Holds on to the files themselves, so that they stay alive through the waits below even if a
  // source is closed.
  std::vector<std::shared_ptr<const PdfDatei>> dateien;  // sources may come and go meanwhile
  for (const auto& quelle : _i->quellen)
    if (const auto& datei = _i->quellDaten.at(quelle).datei) dateien.push_back(datei);
  for (const auto& datei : dateien) {
    const PdfSpuren hier = co_await imHintergrund([datei] { return spurenFinden(*datei); });
    spuren.angaben += hier.angaben + co_await imHintergrund([datei] { return int(hatAufbaumarken(*datei)); });
    spuren.skripte += hier.skripte;
    spuren.dateien += hier.dateien;
    if (!text->leer())
      geschwaerztes += co_await imHintergrund([datei, text, aehnliche] { return geschwaerztesFinden(*datei, *text); });
  }
  spuren.angaben += _i->behieltAltes() +
                    std::ranges::any_of(eintraege(), [](const SeitenEintragPtr& e) { return !e->texte.empty(); });
  // What was cleaned before still stands in the opened files until the document is written anew.
  // The marks keep it from being offered again.
  if (_i->ohneAngaben) spuren.angaben = 0;
  if (_i->ohneAktionsSkripte) spuren.skripte = 0;
  if (_i->ohneZuordnungen) spuren.dateien = 0;
  const std::vector<Lesezeichen> liste = co_await lesezeichen();
  SeitenWahl verborgenes = co_await _i->mitVerborgenem();
  // Called for the set alone: it adds the pages with something on a hidden layer. The list it
  // returns is not used.
  _i->ohneVerstecktes(verborgenes);
  // Attachments with a page are left out of the first count, since the paper clips on the pages
  // already cover them. For the metadata the entries count, and the traces only if there are no
  // entries.
  co_return BereinigungErgebnis{
      .anhaenge = spuren.dateien + int(std::ranges::count_if(_i->anhaenge, [](const auto& a) { return !a->seite; })) +
                  anhaengeAuf(eintraege()),
      .kommentare = entfernbareKommentare(),
      .lesezeichen = int(liste.size()),
      .metadaten = metadaten.empty() ? spuren.angaben : int(metadaten.size()),
      .skripte = int(_i->skripte.size()) + spuren.skripte + int(std::ranges::count_if(liste, hatSkript)),
      .verborgenes = int(verborgenes.size()),
      .geschwaerztes = geschwaerztes,
      .aehnliche = std::move(*aehnliche)};
}

namespace {

// With what is cut off.
std::vector<PdfRechteck> ganzeBlaetter(const PdfObjekte& roh) {
  std::vector<PdfRechteck> aus;
  for (PdfSeite& s : roh.seiten()) {
    // Without a /CropBox the visible area of a page is its /MediaBox.
    s.dict.entfernen("/CropBox");
    aus.push_back(sichtbareBox(roh, s.dict));
  }
  return aus;
}

}  // namespace

// Finds the pages that contain something nobody sees. It writes the document first and examines
// the result, so pending changes are included. `bilder`, if given, receives the pages where
// cropped pictures are the only thing found.
Aufgabe<SeitenWahl> PdfBearbeitung::Innen::mitVerborgenem(SeitenWahl* bilder) {
  const Bytes pdf = co_await b.unverschluesselt();
  const auto dokument = co_await PdfDocument::openData(pdf);
  const std::vector<PdfPagePtr> seiten = dokument->pages();
  const std::vector<PdfRechteck> blaetter = co_await imHintergrund([pdf] { return ganzeBlaetter(PdfDatei(pdf)); });
  SeitenWahl aus, gerahmte = co_await imHintergrund([pdf] { return mitBeschnittenem(PdfDatei(pdf)); });
  for (int i = 0; i < int(seiten.size()); ++i) {
    const bool etwas =
        co_await aufSeiteMitDokument(seiten[size_t(i)], [&](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
          // The checks run one after the other, and the first hit is enough: something beyond the
          // visible area, hidden objects, then objects that can't be seen.
          if (size_t(i) < blaetter.size() && abgeschnitten(s, blaetter[size_t(i)])) return true;
          if (!versteckteObjekte(s, nutzung, index).empty()) return true;  // signatures and plans are drawn lines
          return std::ranges::any_of(ungesehene(s, nutzung, index), [](FPDF_PAGEOBJECT o) {
            const int art = FPDFPageObj_GetType(o);
            return art == FPDF_PAGEOBJ_TEXT || art == FPDF_PAGEOBJ_IMAGE;
          });
        });
    if (etwas) aus.insert(i);
  }
  // Must come before the set is handed to `bilder`: a page with other hidden things needs more
  // than its pictures cut.
  std::erase_if(gerahmte, [&](int i) { return aus.contains(i); });
  if (bilder) *bilder = gerahmte;
  aus.merge(gerahmte);
  co_await dokument->dispose();
  co_return aus;
}

// Returns a copy of the pages without what lies on hidden layers and adds the indices of the
// changed ones to `auf`. The document stays as it is until the caller sets the list.
SeitenListe PdfBearbeitung::Innen::ohneVerstecktes(SeitenWahl& auf) const {
  SeitenListe liste = *eintraege;
  if (std::ranges::all_of(ebenen, &Ebene::sichtbar)) return liste;
  std::map<std::shared_ptr<const PdfDatei>, std::vector<int>> seitenVon;
  for (const auto& [dokument, quelle] : quellDaten)
    if (quelle.datei) seitenVon[quelle.datei] = quelle.datei->seitenNummern();
  for (int i = 0; i < int(liste.size()); ++i) {
    SeitenEintragPtr& eintrag = liste[size_t(i)];
    if (eintrag->anmerkungen.empty() && eintrag->fremde.empty() && eintrag->felder.empty()) continue;
    const auto quelle = quellDaten.find(eintrag->seite->document());
    const std::shared_ptr<const PdfDatei> datei = quelle == quellDaten.end() ? nullptr : quelle->second.datei;
    // For a page without a file this is an empty list, so `blatt` and `annots` become null. The
    // lambda and the loops below then never reach the missing `datei`.
    const std::vector<int>& nummern = seitenVon[datei];
    // Page numbers count from one, the list from zero.
    const size_t dort = size_t(eintrag->seite->pageNumber() - 1);
    const PdfWert blatt = dort < nummern.size() ? datei->objekt(nummern[dort]) : PdfWert();
    const PdfWert annots = blatt.istNull() ? PdfWert() : datei->array(blatt["/Annots"]);
    const auto aufVersteckter = [&](const PdfWert& a) {
      return !b.ebeneSichtbar(ebeneVon(*datei, datei->dict(a)["/OC"]));
    };
    bool versteckt = false;
    const SeitenEintragPtr neu = eintrag->mit([&](SeitenDaten& d) {
      // Marks for redaction stay even on a hidden layer, as dropping them would leave the text
      // below unredacted.
      versteckt = std::erase_if(d.anmerkungen, [&](const AnmerkungPtr& a) {
                    return a->art != AnmerkungsArt::schwaerzung && !b.ebeneSichtbar(a->ebene);
                  }) > 0;
      for (FremdeAnmerkungPtr& f : d.fremde) {
        // `stelle` is the position in the /Annots of the file; positions that this array does not
        // have are passed over.
        if (f->entfernt || f->stelle < 0 || size_t(f->stelle) >= annots.size()) continue;
        if (!aufVersteckter(annots[size_t(f->stelle)])) continue;
        f = f->kopie({.entfernt = true});
        versteckt = true;
      }
      for (const PdfWert& a : annots.liste()) {
        const PdfWert widget = datei->dict(a);
        if (!datei->wert(widget, "/Subtype").istName("/Widget") || !aufVersteckter(widget)) continue;
        const std::string name = datei->feldname(widget);
        const PdfRechteck ort = rechteckLesen(*datei, widget, seitenUrsprung(*datei, blatt));
        // Parts of one field can share a name, so the place decides as well, with a little room
        // for rounding.
        const auto dieses = [&](const FormFeldPtr& f) {
          return f->quellName == name && f->quellRechteck && f->quellRechteck->ungefaehr(ort, 0.01);
        };
        // Remembers the fields as removed before they are erased from the list.
        std::ranges::copy_if(d.felder, std::back_inserter(d.entfernteFelder), dieses);
        // The erasing stands on the left of the "or", since it would be skipped on the right once
        // `versteckt` is true.
        versteckt = std::erase_if(d.felder, dieses) > 0 || versteckt;
      }
    });
    if (!versteckt) continue;
    eintrag = neu;
    auf.insert(i);
  }
  return liste;
}

// Takes redacted texts out of names, bookmarks, comments and fields, as far as `was` asks for it.
// `inNamen` is what `entfernbares` counted in the files. It is added unchanged, because these
// places are not cleaned here but noted in `getilgt`.
Aufgabe<int> PdfBearbeitung::Innen::geschwaerztesTilgen(Bereinigung was, int inNamen) {
  const GeschwaerzterText text(was.geschwaerzt);
  const auto verraet = [&](const std::vector<std::string>& texte) {
    return std::ranges::any_of(texte, [&](const std::string& t) { return text.stehtIn(t); });
  };
  int anzahl = 0;
  if (was.ausNamen) {
    anzahl += inNamen;
    getilgt.insert(getilgt.end(), was.geschwaerzt.begin(), was.geschwaerzt.end());
    ++staende.bereinigt;
  }
  if (was.ausLesezeichen) {
    std::vector<Lesezeichen> liste = co_await b.lesezeichen();
    const int vorher = anzahl;
    for (Lesezeichen& l : liste) {
      std::string ohne = text.getilgterTitel(l.titel);
      if (ohne == l.titel) continue;
      l.titel = std::move(ohne);
      ++anzahl;
    }
    // Sets the list only if a title changed, so the counter does not rise otherwise.
    if (anzahl > vorher) b.lesezeichenSetzen(std::move(liste));
  }
  SeitenListe seiten = *eintraege;
  int auf = 0;
  // Hidden and visible words of a comment have separate settings; one hit in either removes the
  // whole comment.
  const auto weg = [&](const Gesagtes& g) {
    return (was.ausKommentaren && verraet(g.verborgen)) || (was.ausSichtbarem && verraet(g.gezeigt));
  };
  auf += kommentareOhne(
      seiten,
      [&](const AnmerkungPtr& a) {
        // Links are spared, and so are the marks for redaction themselves.
        return a->art != AnmerkungsArt::link && a->art != AnmerkungsArt::schwaerzung && weg(gesagtesVon(*a));
      },
      [&](const FremdeAnmerkungPtr& f) { return weg(gesagtesVon(*f)); });
  auf += felderOhne(seiten, text, was);
  // The layers go first, because the annotations on the pages take their new names from them.
  if (was.ausNamen && namenOhne(ebenen, text)) ++staende.ebenen;
  // Fields get other names; what the pages say stays, also totals that somebody wrote over.
  if ((was.ausNamen && namenOhne(seiten, ebenen, text)) || auf) setzen(std::move(seiten), {}, false);
  co_return anzahl + auf;
}

// Counts first what there is, then cleans one kind after the other, in most cases only if it was
// asked for and found. Hidden content comes first, as it rewrites pages; comments come last.
Aufgabe<BereinigungErgebnis> PdfBearbeitung::Innen::bereinigen(Bereinigung was) {
  const BereinigungErgebnis da = co_await b.entfernbares(was.geschwaerzt);
  BereinigungErgebnis aus;
  if (was.verborgenes && da.verborgenes) {
    constexpr double weit = 20'000;  // larger than any page
    SeitenWahl mitKommentaren;
    SeitenListe liste = ohneVerstecktes(mitKommentaren);
    // Annotations on hidden layers go before the search, so that the pages are examined and
    // written without them.
    if (!mitKommentaren.empty()) setzen(std::move(liste));
    SeitenWahl nurBilder, seiten = co_await mitVerborgenem(&nurBilder);
    SchreibOptionen o{.schwaerzStil = SchwaerzStil{.farbe = 0xFFFFFFFF, .teilung = true}, .ohneVerborgenes = true};
    for (const int i : seiten) {
      if (nurBilder.contains(i)) continue;  // nothing lies beside these pages, and their tags keep their texts
      const Seitenmasse m = ungedrehteGroesse(*(*eintraege)[size_t(i)]->seite);
      // Four strips around the page, left, right, below and above, redact what lies outside of it.
      // For a page 600 wide the right one reaches from 600 to 20600; the page itself is left free.
      o.schwaerzung[i] = {{-weit, -weit, 0, weit},
                          {m.breite, -weit, m.breite + weit, weit},
                          {0, -weit, m.breite, 0},
                          {0, m.hoehe, m.breite, m.hoehe + weit}};
    }
    // Pages with cropped pictures alone are rewritten as well, though without strips.
    if (!seiten.empty()) co_await neuSchreiben({seiten.begin(), seiten.end()}, std::move(o));
    seiten.merge(mitKommentaren);
    // Searches again after the rewriting: pages that still hold something hidden do not count as
    // cleaned.
    for (const int i : co_await mitVerborgenem()) seiten.erase(i);  // pictures that nobody can cut
    aus.verborgenes = int(seiten.size());
    ohneLeereEbenen = true;
    const Bytes pdf = co_await b.unverschluesselt();
    const Ebenen volle = co_await imHintergrund([pdf] { return ebenenAus(PdfDatei(pdf)); });
    // Drops hidden layers that the newly written document no longer contains. Layers that are
    // shown stay, even when they are empty.
    std::erase_if(ebenen, [&](const Ebene& e) {
      return !e.sichtbar && std::ranges::none_of(volle, [&](const Ebene& v) { return e.heisst(v.name); });
    });
    geleerteUmbenennen(ebenen);
    ++staende.ebenen;
    ++staende.bereinigt;
  }
  if (!was.geschwaerzt.empty()) aus.geschwaerztes = co_await geschwaerztesTilgen(was, da.geschwaerztes);
  // The number comes from the count at the start, as the entries are gone after clearing.
  if (was.metadaten && da.metadaten) {
    aus.metadaten = da.metadaten;
    b.metadaten.clear();
    ohneAngaben = true;
    ++staende.bereinigt;
  }
  if (was.anhaenge && da.anhaenge) {
    aus.anhaenge = da.anhaenge;
    anhaenge.clear();
    ohneZuordnungen = true;
    ++staende.anhaenge;
    SeitenListe seiten = *eintraege;
    // Clears the paper clips on the pages too; the list above does not hold the annotations
    // themselves.
    if (kommentareOhne(seiten, istAnhang, istFremderAnhang)) setzen(std::move(seiten));
  }
  if (was.skripte && da.skripte) {
    aus.skripte = da.skripte;
    skripte.clear();
    ohneAktionsSkripte = true;
    ++staende.skripte;
    std::vector<Lesezeichen> liste = co_await b.lesezeichen();
    // Counted before the actions are cleared, as afterwards none would be found and the list would
    // not be set.
    const auto mit = std::ranges::count_if(liste, hatSkript);
    for (Lesezeichen& l : liste)
      if (hatSkript(l)) l.aktion.clear();
    if (mit) b.lesezeichenSetzen(std::move(liste));
  }
  // Comes after the steps that change titles and actions, so the list is emptied last.
  if (was.lesezeichen) {
    aus.lesezeichen = int((co_await b.lesezeichen()).size());
    if (aus.lesezeichen) b.lesezeichenSetzen({});
  }
  if (!was.kommentare) co_return aus;
  SeitenListe liste = *eintraege;
  // Everything from the file that is not yet marked as removed goes; of the user's own, links and
  // what is no comment stay.
  aus.kommentare = kommentareOhne(liste, istEntfernbar, [](const auto&) { return true; });
  if (aus.kommentare) setzen(std::move(liste));
  co_return aus;
}

// Runs the whole cleaning inside one `schritt`. The lambda refers to `aus` and `was`, which live
// on in this coroutine while it waits.
Aufgabe<BereinigungErgebnis> PdfBearbeitung::bereinigen(Bereinigung was) {
  BereinigungErgebnis aus;
  co_await schritt([&]() -> Aufgabe<> { aus = co_await _i->bereinigen(was); });
  co_return aus;
}

}  // namespace ostrel
