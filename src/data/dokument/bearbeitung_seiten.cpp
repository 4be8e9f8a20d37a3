// Which pages there are, in which order, how they are turned and labelled. Pages of other files come in as new sources.
#include <algorithm>
#include <cmath>
#include <thread>

#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/feldcodes.h"
#include "data/dokument/laden.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/modell/seiten/seitenbeschriftung.h"
#include "data/plattform/protokoll.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/nebeneinander.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Both arguments count from 0 and the message from 1: seitenFehlen(2, 4) speaks of pages 3 to 5.
// It just builds the exception, the caller has to throw it.
std::runtime_error seitenFehlen(int erste, int letzte) {
  return FormatFehler(tr("Seiten {0} bis {1} gibt es nicht", {std::to_string(erste + 1), std::to_string(letzte + 1)}));
}

// All that a page has besides what is drawn on it, in one text.
Aufgabe<std::string> beigaben(SeitenEintragPtr e) {
  // Sizes are rounded to whole points, so that 594.9 and 595.3 both give 595 and a tiny difference
  // in the files does not keep two pages apart.
  std::string aus = std::to_string(std::lround(e->seite->width())) + "|" +
                    std::to_string(std::lround(e->seite->height())) + "|" + std::to_string(int(e->seite->rotation()));
  // The length in front keeps neighbouring parts apart: "ab" and "c" give "|2:ab|1:c", "a" and
  // "bc" give "|1:a|2:bc". Without it, different pages could end up with the same key.
  const auto dazu = [&](const std::string& text) { aus += "|" + std::to_string(text.size()) + ":" + text; };
  // A page whose text cannot be had counts as one without text, "|0:". It may then match others in
  // this key, and the drawing decides.
  const auto text = co_await e->seite->loadText(BackgroundWorkerPriority::low);
  dazu(text ? zuUtf8(text->fullText) : "");
  for (const AnmerkungPtr& a : e->anmerkungen) {
    dazu(a->toJson().dump());
    // The pixels go in as a hash, so that the key stays short however large the picture is.
    if (a->bild) dazu(std::to_string(std::hash<std::string_view>()(a->bild->pixel.text())));
  }
  for (const FremdeAnmerkungPtr& f : e->fremde)
    if (!f->entfernt) dazu(std::to_string(f->typ) + f->text);
  // The value without the field's name: pages whose fields differ in name alone can still count as
  // equal.
  for (const FormFeldPtr& f : e->felder) dazu(f->wert);
  co_return aus;
}

// Groups of equal texts by index, each of at least two.
std::vector<std::vector<int>> gleicheSeiten(const std::vector<std::string>& schluessel) {
  // The keys of the map are views into `schluessel`, which must not change while the map lives.
  // The result holds indexes alone, so doppelteSeitenFinden may lengthen the keys afterwards.
  std::map<std::string_view, std::vector<int>> orte;
  for (size_t i = 0; i < schluessel.size(); ++i) orte[schluessel[i]].push_back(int(i));
  std::vector<std::vector<int>> gruppen;
  for (auto& [text, seiten] : orte)
    if (seiten.size() > 1) gruppen.push_back(std::move(seiten));
  // The map is ordered by text, which means nothing to the user. Sorted, the group with the
  // earliest page comes first: {3, 5} and {0, 4} become {0, 4} and {3, 5}.
  std::ranges::sort(gruppen);
  return gruppen;
}

// Compares the edits that wait beside the loaded page. pixelsumme draws that page alone and so
// cannot see them, which is why equal pixels are not enough for doppelteSeitenFinden.
bool gleicheAenderungen(const SeitenEintrag& a, const SeitenEintrag& b) {
  return a.texte == b.texte && a.seitenTexte == b.seitenTexte && a.zusaetze == b.zusaetze && a.ocr == b.ocr &&
         a.entfernteFelder.size() == b.entfernteFelder.size();
}

// Drawn as large as a printer would, so that pages which differ in one word are not the same. Empty when the engine
// cannot draw it.
Aufgabe<std::string> pixelsumme(PdfPagePtr seite) {
  constexpr double DPI = 200, MEISTE = 12'000'000;
  // Pixels per point. A4 with 595 x 842 points gets 200 / 72 = 2.78 and about 1653 x 2339 pixels.
  // A plan of 2000 x 3000 points would exceed the limit and gets the root of 12 / 6 = 1.41
  // instead. The 1.0 prevents a division by zero for a page without area.
  const double k = std::min(DPI / 72, std::sqrt(MEISTE / std::max(1.0, seite->width() * seite->height())));
  const auto bild = co_await seite->render({.fullWidth = std::max(1.0, std::round(seite->width() * k)),
                                            .fullHeight = std::max(1.0, std::round(seite->height() * k)),
                                            .priority = PdfPageRenderPriority::low});
  if (!bild) co_return "";
  // The width goes along with the hash, as the same bytes broken into other rows are another
  // picture. std::hash is dependable within one run of the program, so these sums must not be
  // stored.
  co_return co_await imHintergrund([bild = *bild] {
    const std::string_view pixel(reinterpret_cast<const char*>(bild.pixels.get()), bild.size());
    return std::to_string(bild.width) + "x" + std::to_string(std::hash<std::string_view>()(pixel));
  });
}

// The copy gets its own kennung because seiteMit finds pages by it, and two pages with the same
// one could not be told apart. It loses its form fields; where a copy has to keep them,
// ausschnittEinfuegen loads the page anew instead.
SeitenEintragPtr kopieVon(const SeitenEintrag& e) {
  return e.mit([](SeitenDaten& d) {
    d.kennung = neueKennung();
    // The copy's page still brings its widgets along: they go when it is written.
    std::ranges::copy_if(d.felder, std::back_inserter(d.entfernteFelder), [](const auto& f) { return !f->neu; });
    // After the copying above, which still reads this list. New fields are not noted there, as the
    // loaded page has no widget of theirs that would have to go.
    d.felder.clear();
  });
}

}  // namespace

// Opens the first readable file as the document and appends the others one after the other. With
// `unlesbare`, files that fail are logged, named there and passed over; without it, the first
// failure ends the merge. A single file passes through here as well, but keeps its protection and
// its metadata.
Aufgabe<std::shared_ptr<PdfBearbeitung>> PdfBearbeitung::zusammenfuehren(
    std::vector<DateiQuelle> dateien, std::string name,
    std::function<PdfDocument::PasswordProvider(const std::string&)> passwort, std::vector<std::string>* unlesbare) {
  if (dateien.empty()) throw ZustandFehler(tr("Keine Dateien zum Zusammenführen"));
  std::shared_ptr<PdfBearbeitung> b;
  const auto grenzenLoesen = [&b] {  // what the first one denies is not denied to the others; its password stays
    const PdfRechte da = b->rechte();
    if (!da.kopieren) {
      // KopierenVerboten counts as `gewollt` below, so it ends the whole merge even when
      // `unlesbare` is given.
      b = nullptr;
      throw KopierenVerboten();
    }
    if (da.drucken && da.aendern && da.kommentieren) return;
    // A copy of the password, because the next line replaces the protection it is read from. An
    // empty one leads to no protection at all.
    const std::string kennwort = b->schutz() ? b->schutz()->oeffnen : "";
    b->schutzSetzen(kennwort.empty() ? std::nullopt : std::optional(SchutzAngaben{.oeffnen = kennwort}));
    b->_i->rechte = {};
  };
  for (const DateiQuelle& d : dateien) {
    try {
      const auto frage = passwort ? passwort(d.name) : PdfDocument::PasswordProvider();
      // Asks whether a document exists, not whether this is the first file: if the first of three
      // cannot be read, the second is opened as the document and the third appended to it.
      if (b)
        co_await b->einfuegen(d.daten, d.name, {}, frage);
      else
        b = co_await oeffnen(d.daten, name, {}, frage);
      if (dateien.size() > 1) grenzenLoesen();
    } catch (const std::exception& fehler) {
      // The last file has failed and there is still no document to return. Of three unreadable
      // files two are noted and the third throws, even with `unlesbare`.
      const bool keine = !b && &d == &dateien.back();
      const bool gewollt = dynamic_cast<const PdfPasswordException*>(&fehler) ||  // the question was cancelled
                           dynamic_cast<const KopierenVerboten*>(&fehler);
      if (!unlesbare || keine || gewollt) throw ZustandFehler(d.name + ": " + fehlerText());
      FehlerProtokoll::schreiben(std::current_exception(), "Zusammenführen");
      unlesbare->push_back(d.name);
    }
  }
  // einfuegen has left undo steps for the files. The merged document is the starting point, and
  // undo must not take single files out of it again.
  b->_i->rueckgaengig.clear();
  b->_i->gespeichert = {};  // it is nowhere yet
  b->_i->buendel = dateien.size() > 1;
  if (b->_i->buendel) {
    b->_i->erstesBinden();
    // They describe the first file alone and would be wrong for the bundle.
    for (const char* desErsten : {"Title", "Subject", "Author", "Keywords"}) b->metadaten.erase(desErsten);
  }
  co_return b;
}

// Puts all pages of a file before `position`, or at the end without one. The file is loaded in
// full before the page list changes, so a wrong password or a broken file leaves the pages as they
// were. laden is told what is already taken in this document.
Aufgabe<> PdfBearbeitung::einfuegen(Bytes pdf, std::string quellname, std::optional<int> position,
                                    PdfDocument::PasswordProvider passwort) {
  if (position && (*position < 0 || *position > seitenzahl())) throw seitenFehlen(*position, *position);
  // The page that is to follow the new ones is remembered itself, because its number may no longer
  // be right after the waiting below. Nothing is remembered for the end.
  const SeitenEintragPtr davor = position && *position < seitenzahl() ? eintraege()[size_t(*position)] : nullptr;
  LadeSatz quelle = co_await laden(std::move(pdf), std::move(quellname), std::move(passwort), _i->vergeben());
  co_await lesezeichen();  // before the new ones come
  co_await _i->quelleDazu(quelle);
  std::vector<Lesezeichen> neue = co_await _i->zeichenAusQuellen({quelle.dokument});

  _i->mitbringen(quelle, true);
  _i->lesezeichen->insert(_i->lesezeichen->end(), neue.begin(), neue.end());

  // Read after the last co_await, so that edits made during the loading are in it. A wait between
  // here and setzen would let the list grow stale.
  SeitenListe liste = eintraege();
  if (!felderVon(quelle.eintraege).empty()) codesBinden(liste);
  int ort = seitenzahl();  // pages may have moved while the file was read
  // If the page to come before was at 3 and an earlier one has been deleted meanwhile, it is found
  // at 2 and the new pages go there. If it is gone itself, the old position holds, but no further
  // than the end.
  if (davor) ort = seiteMit(liste, davor->kennung).value_or(std::min(*position, ort));
  liste.insert(liste.begin() + ort, quelle.eintraege.begin(), quelle.eintraege.end());
  _i->setzen(std::move(liste), quelle.eintraege);
}

// The new page takes the size of page `nach`, or of the last one. With `nach` 2 it comes to
// position 3; with -1 the size comes from the first page and the new one goes in front of it. The
// clamp concerns the size alone: a `nach` behind the last page still makes einfuegen throw.
Aufgabe<> PdfBearbeitung::leereSeitenEinfuegen(std::optional<int> nach) {
  const int bezug = std::clamp(nach.value_or(seitenzahl() - 1), 0, seitenzahl() - 1);
  const Seitenmasse m = ungedrehteGroesse(*eintraege()[size_t(bezug)]->seite);
  Bytes leer = co_await leeresPdf(m.breite, m.hoehe);
  co_await einfuegen(std::move(leer), tr("Leere Seite"), nach ? std::optional(*nach + 1) : std::nullopt);
}

// Builds the list of what remains instead of erasing, so indexes that do not exist do no harm. The
// check for an empty rest comes before setzen, and the document stays whole when it throws.
void PdfBearbeitung::loeschen(const SeitenWahl& seiten) {
  SeitenListe liste;
  for (int i = 0; i < seitenzahl(); ++i)
    if (!seiten.contains(i)) liste.push_back(eintraege()[size_t(i)]);
  if (liste.empty()) throw ZustandFehler(tr("Ein PDF braucht mindestens eine Seite"));
  // Equal sizes mean that no chosen page exists; then there is no empty undo step.
  if (liste.size() < eintraege().size()) _i->setzen(std::move(liste));
}

// Turns the chosen pages further from where they are now. Entries are replaced by changed ones
// rather than changed in place, as the list in use still holds the old ones. Numbers without a
// page are passed over, and if none is left, nothing is set.
void PdfBearbeitung::drehen(const SeitenWahl& seiten, DrehRichtung richtung) {
  const PdfPageRotation um = richtung == DrehRichtung::rechts  ? PdfPageRotation::clockwise90
                             : richtung == DrehRichtung::links ? PdfPageRotation::clockwise270
                                                               : PdfPageRotation::clockwise180;
  SeitenListe liste = eintraege();
  bool anders = false;
  for (const int i : seiten) {
    if (i < 0 || i >= seitenzahl()) continue;
    SeitenEintragPtr& e = liste[size_t(i)];
    // The quarter turns of new fields are counted down within 0 to 3: a field at 0 whose page
    // turns by one gets (0 - 1) & 3 = 3. With % it would be -1.
    e = e->mit([&](SeitenDaten& d) {
      d.seite = d.seite->rotatedBy(um);
      // New fields are upright where they were made, and turn with their page from then on.
      for (FormFeldPtr& f : d.felder)
        if (f->neu) f = f->kopie([&](FeldDaten& k) { k.drehung = (k.drehung - int(um)) & 3; });
    });
    anders = true;
  }
  if (anders) _i->setzen(std::move(liste));
}

// The chosen pages change places among themselves and the others stay: of 1, 3 and 4, place 1 gets
// page 4, place 3 keeps its own and place 4 gets page 1. Fewer than two chosen pages mean all of
// them.
void PdfBearbeitung::umkehren(const std::optional<SeitenWahl>& seiten) {
  SeitenWahl wahl = seiten.value_or(SeitenWahl());
  if (wahl.size() < 2)
    for (int i = 0; i < seitenzahl(); ++i) wahl.insert(i);
  const std::vector<int> orte(wahl.begin(), wahl.end());
  if (orte.size() < 2) return;
  SeitenListe liste = eintraege();
  // Reads from eintraege() and writes to the copy. Read from the copy, the second half would get
  // back what the first half has just written.
  for (size_t i = 0; i < orte.size(); ++i)
    liste.at(size_t(orte[i])) = eintraege().at(size_t(orte[orte.size() - 1 - i]));
  _i->setzen(std::move(liste));
}

// at() throws for a number without a page, negative ones included, as they become huge by the
// cast. This happens before setzen.
void PdfBearbeitung::tauschen(int a, int b) {
  if (a == b) return;
  SeitenListe liste = eintraege();
  std::swap(liste.at(size_t(a)), liste.at(size_t(b)));
  _i->setzen(std::move(liste));
}

// `nach` counts in the list without the moved page: A B C D with 0 to 2 becomes B C A D. It is
// limited to the ends, while a wrong `von` throws in at() before anything is erased.
void PdfBearbeitung::verschieben(int von, int nach) {
  if (von == nach) return;
  SeitenListe liste = eintraege();
  SeitenEintragPtr eintrag = liste.at(size_t(von));
  liste.erase(liste.begin() + von);
  liste.insert(liste.begin() + std::clamp(nach, 0, int(liste.size())), std::move(eintrag));
  _i->setzen(std::move(liste));
}

// folge[i] is the present number of the page that comes to place i: {2, 0, 1} makes C A B of A B
// C.
void PdfBearbeitung::umordnen(const std::vector<int>& folge) {
  const SeitenWahl alle(folge.begin(), folge.end());
  // As many entries as pages, none twice, the least and the greatest in range: so each page occurs
  // exactly once. The count is tested first because the ends of an empty set must not be read.
  if (int(folge.size()) != seitenzahl() || alle.size() != folge.size() || *alle.begin() < 0 ||
      *alle.rbegin() >= seitenzahl())
    throw ZustandFehler(tr("Seitenfolge unvollständig"));
  // With each page occurring once, sorted means unchanged.
  if (std::ranges::is_sorted(folge)) return;
  SeitenListe liste;
  for (const int i : folge) liste.push_back(eintraege()[size_t(i)]);
  _i->setzen(std::move(liste));
}

// Each copy follows its original. The result holds the places of the copies in the new list: with
// 0 and 2 chosen, A B C becomes A A B C C and the result is {1, 4}.
SeitenWahl PdfBearbeitung::duplizieren(const SeitenWahl& seiten) {
  SeitenListe liste;
  SeitenWahl kopien;
  for (int i = 0; i < seitenzahl(); ++i) {
    const SeitenEintragPtr& e = eintraege()[size_t(i)];
    liste.push_back(e);
    if (!seiten.contains(i)) continue;
    kopien.insert(int(liste.size()));
    liste.push_back(kopieVon(*e));
  }
  if (!kopien.empty()) _i->setzen(std::move(liste));
  return kopien;
}

// Shares the entries instead of copying them. Beside them goes the whole list they were taken
// from, as ausschnittEinfuegen needs it to understand the page numbers in their links.
SeitenAusschnitt PdfBearbeitung::ausschnitt(const SeitenWahl& seiten) {
  SeitenListe liste;
  for (const int i : seiten) liste.push_back(eintraege().at(size_t(i)));
  const auto gehalten = std::make_shared<const SeitenListe>(std::move(liste));
  _i->festgehalten.push_back(gehalten);
  return {gehalten, _i->eintraege};
}

// A page comes in by one of three ways. If it has left the document, the entry itself returns; if
// it is still there and has fields, it is loaded anew from `daten`; otherwise kopieVon makes a
// copy. `daten` must hold the extract's pages in the same order, because both are matched by
// index.
Aufgabe<> PdfBearbeitung::ausschnittEinfuegen(SeitenAusschnitt a, Bytes daten, int position) {
  // By kennung and not by pointer: a page edited since has another entry but is still the same
  // page.
  const auto istDa = [this](const SeitenEintragPtr& e) { return seiteMit(eintraege(), e->kennung).has_value(); };
  LadeSatz kopien;
  // Loading is needed just for pages that are doubled and have fields; in other cases `daten` is
  // not touched.
  if (std::ranges::any_of(*a.seiten, [&](const auto& e) { return istDa(e) && !e->felder.empty(); })) {
    kopien = co_await laden(std::move(daten), name, {}, _i->vergeben(true));
    co_await _i->quelleDazu(kopien);
    _i->mitbringen(kopien, false);
  }
  SeitenListe liste = eintraege(), neue;
  if (!kopien.eintraege.empty()) codesBinden(liste);
  for (size_t i = 0; i < a.seiten->size(); ++i) {
    const SeitenEintragPtr& e = (*a.seiten)[i];
    const bool mitFeldern = !e->felder.empty() && i < kopien.eintraege.size();
    if (mitFeldern)
      kopien.eintraege[i] = kopien.eintraege[i]->mit([&](SeitenDaten& d) {  // which has no marks for redaction
        std::ranges::copy_if(e->anmerkungen, std::back_inserter(d.anmerkungen),
                             [](const auto& a) { return a->art == AnmerkungsArt::schwaerzung; });
      });
    // The order of the questions matters: a page that is no longer there keeps its own kennung and
    // fields even when a loaded version exists.
    neue.push_back(!istDa(e) ? e : mitFeldern ? kopien.eintraege[i] : kopieVon(*e));
  }
  const auto ort = liste.insert(liste.begin() + std::clamp(position, 0, seitenzahl()), neue.begin(), neue.end());
  const auto ab = ort - liste.begin(), bis = ab + std::ssize(neue);
  // Links are followed up twice because the numbers in them were counted in different lists: those
  // of the inserted pages in the list of the extract, those of the rest in the present one. Then
  // the inserted range is taken from the first result: two pages at position 3 are the range from
  // 3 to before 5.
  SeitenListe verlinkt = liste;
  linksNachziehen(verlinkt, *a.gezaehlt, _i->fehlendeSeiten, kopien.eintraege);
  linksNachziehen(liste, eintraege(), _i->fehlendeSeiten);
  std::copy(verlinkt.begin() + ab, verlinkt.begin() + bis, liste.begin() + ab);
  const SeitenListe gezaehlt = liste;
  _i->setzen(std::move(liste), gezaehlt);
}

// Puts pages of a file in the place of others; the numbers of both may differ. Each new page with
// an old partner takes over its kennung and label, so that it counts as the same page. The checks
// that can throw come before the source joins the document, and a source that is turned away is
// disposed of first. Returns how many pages came in, which may be less than `quellAnzahl`.
Aufgabe<int> PdfBearbeitung::seitenErsetzen(int erste, int anzahl, Bytes pdf, std::string quellname, int quellErste,
                                            int quellAnzahl, PdfDocument::PasswordProvider passwort) {
  if (erste < 0 || anzahl < 1 || erste + anzahl > seitenzahl()) throw seitenFehlen(erste, erste + anzahl - 1);
  // The entries as they are at the start. The search after the loading compares with them to
  // notice edits made meanwhile.
  const SeitenListe alte(eintraege().begin() + erste, eintraege().begin() + erste + anzahl);
  co_await lesezeichen();
  Vergeben vergeben = _i->vergeben();
  SeitenListe bleibende = eintraege();
  std::erase_if(bleibende, [&](const SeitenEintragPtr& e) { return std::ranges::find(alte, e) != alte.end(); });
  vergeben.felder = vergebeneFeldnamen(bleibende);  // the names of the pages that go are free
  LadeSatz quelle = co_await laden(std::move(pdf), quellname, std::move(passwort), std::move(vergeben));
  // The end of the file limits the choice: of 5 pages, 4 from index 3 on are just 3 and 4. A
  // `quellAnzahl` below 1 gives an `ende` that is not behind the start and is refused with the
  // missing pages.
  const int ende = std::min(int(quelle.eintraege.size()), quellErste + quellAnzahl);
  if (quellErste < 0 || quellErste >= ende) {
    co_await quelle.dokument->dispose();
    throw FormatFehler(tr("Die gewählten Seiten fehlen in {0}", {quellname}));
  }
  // The fields that stay behind: all names of the file without those on the pages that come in. A
  // field with boxes on both kinds of pages does not count as left behind.
  std::set<std::string> zurueckgeblieben;
  for (const FormFeldPtr& f : felderVon(quelle.eintraege)) zurueckgeblieben.insert(f->name);
  for (int i = quellErste; i < ende; ++i)
    for (const FormFeldPtr& f : quelle.eintraege[size_t(i)]->felder) zurueckgeblieben.erase(f->name);
  summenFestschreiben(quelle.eintraege, zurueckgeblieben);  // other programs would make them 0
  // Page numbers and watermarks belong to the place in the document. A corrected extract has them already, and saved
  // ones do not count on for a page that was not there.
  constexpr size_t KURZ = 4;  // "3" may stand on any page
  for (int i = 0; i < ende - quellErste; ++i) {
    // New pages beyond the old ones take the headers of the last old page: with two old pages the
    // fifth new one follows alte[1].
    const SeitenEintrag& alt = *alte[size_t(std::min(i, anzahl - 1))];
    if (alt.zusaetze.empty()) continue;
    SeitenEintragPtr& neu = quelle.eintraege[size_t(quellErste + i)];
    const auto text = co_await neu->seite->loadText();
    // The marks around the text let whole lines be compared, the first and the last included.
    // "Page 1" is then not found in a line "Page 12".
    const std::u16string zeilen = text ? u"\n" + text->fullText + u"\r" : u"";
    neu = neu->mit([&](SeitenDaten& d) {
      std::ranges::copy_if(alt.zusaetze, std::back_inserter(d.zusaetze), [&](const SeitenZusatz& z) {
        if (z.unsichtbar() || (i >= anzahl && _i->festeTexte.contains({alt.kennung, z.kennung}))) return false;
        // What the header says at its new place, counted from 1: with `erste` 4 the second new
        // page is page 6. If the page already shows this line, the header is not added a second
        // time.
        const std::u16string schon = zuUtf16(zusatzText(alt, z, erste + i + 1, seitenzahl()));
        return schon.size() < KURZ || zeilen.find(u"\n" + schon + u"\r") == std::u16string::npos;
      });
    });
  }
  SeitenListe liste = eintraege();
  // Looks for the old entries themselves, next to each other and in order. Pages moved as a block
  // are found at their new place; if one of them was edited, removed or separated from the others,
  // the replacement is refused.
  const auto ort = std::ranges::search(liste, alte).begin();
  if (ort == liste.end()) {
    co_await quelle.dokument->dispose();
    throw ZustandFehler(tr("Die Seiten wurden währenddessen geändert"));
  }
  co_await _i->quelleDazu(quelle);
  _i->mitbringen(quelle, false);

  Innen::Quelle& daten = _i->quellDaten[quelle.dokument];
  for (int i = 0; i < std::min(anzahl, ende - quellErste); ++i) {  // links to the old page lead to the new one
    const SeitenEintrag& alt = *alte[size_t(i)];
    const int q = quellErste + i;
    SeitenEintragPtr& neu = quelle.eintraege[size_t(q)];
    neu = neu->mit([&](SeitenDaten& d) {
      d.kennung = alt.kennung;
      d.beschriftung = alt.beschriftung;
      // Measuring areas fit the new page if its size differs by less than one point and it is
      // turned alike. Those that the new page brings itself take precedence.
      const bool gleich = std::abs(d.seite->width() - alt.seite->width()) < 1 &&
                          std::abs(d.seite->height() - alt.seite->height()) < 1 &&
                          d.seite->rotation() == alt.seite->rotation();
      if (gleich && d.messbereiche.empty()) d.messbereiche = alt.messbereiche;  // a newer version of the same plan
    });
    // Indexed by the page's place in its file, not by its place among the chosen ones.
    daten.kennungen[size_t(q)] = alt.kennung;
    daten.eingetauscht.insert(q);
  }
  const SeitenListe neue(quelle.eintraege.begin() + quellErste, quelle.eintraege.begin() + ende);
  std::vector<Innen::SeitenTausch> getauscht;
  // Each old page gets a partner, for the bookmarks: if three are replaced by one, all three lead
  // to it.
  for (size_t i = 0; i < alte.size(); ++i)
    getauscht.push_back({alte[i]->seite, neue[std::min(i, neue.size() - 1)]->seite});
  liste.insert(liste.erase(ort, ort + anzahl), neue.begin(), neue.end());
  _i->zeichenErsetzen(getauscht);
  _i->setzen(std::move(liste), quelle.eintraege);
  co_return int(neue.size());
}

// Without any label in the document there is nothing to show. As soon as one page has a label,
// those without get their plain number: index 4 gives "5".
std::optional<std::string> PdfBearbeitung::beschriftungVon(int seite) const {
  if (std::ranges::none_of(eintraege(), [](const auto& e) { return e->beschriftung.has_value(); })) return std::nullopt;
  return eintraege().at(size_t(seite))->beschriftung.value_or(std::to_string(seite + 1));
}

// `letzte` is included. The labels are made for the whole range at once and counted from its
// start: for pages 2 to 4 they are neue[0] to neue[2].
void PdfBearbeitung::beschriftungenSetzen(int erste, int letzte, NummernStil stil, const std::string& praefix,
                                          int nummer) {
  if (erste < 0 || letzte >= seitenzahl() || letzte < erste) throw seitenFehlen(erste, letzte);
  const Beschriftungen neue = beschriftungenFuer(erste, letzte, stil, praefix, nummer);
  SeitenListe liste = eintraege();
  for (int i = erste; i <= letzte; ++i)
    liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) { d.beschriftung = neue[size_t(i - erste)]; });
  _i->setzen(std::move(liste));
}

// Sieves three times, the cheap ways first: by size, text and annotations, then by the drawn
// pixels of those that are still alike, last by the waiting edits. The groups hold page indexes in
// ascending order.
Aufgabe<std::vector<std::vector<int>>> PdfBearbeitung::doppelteSeitenFinden() {
  // The search works on this one state however long it takes. The indexes in the result belong to
  // it, not to pages moved meanwhile.
  const SeitenStand jetzt = _i->festhalten();
  // Has its full size from the start, so that each task writes to its own place and the vector
  // does not move under the others.
  std::vector<std::string> schluessel(jetzt->size());
  const int gleichzeitig = int(std::thread::hardware_concurrency());
  co_await nebeneinander(int(jetzt->size()), gleichzeitig,
                         [&](int i) -> Aufgabe<> { schluessel[size_t(i)] = co_await beigaben((*jetzt)[size_t(i)]); });
  std::vector<int> fraglich;  // only these have to be drawn
  for (const std::vector<int>& gruppe : gleicheSeiten(schluessel))
    fraglich.insert(fraglich.end(), gruppe.begin(), gruppe.end());
  co_await nebeneinander(int(fraglich.size()), gleichzeitig, [&](int nr) -> Aufgabe<> {
    const size_t i = size_t(fraglich[size_t(nr)]);
    const std::string summe = co_await pixelsumme((*jetzt)[i]->seite);
    // A page that could not be drawn gets its own index in the key and so equals no other. Two
    // such pages must not count as duplicates just because both failed.
    schluessel[i] += "|" + (summe.empty() ? "nicht gezeichnet " + std::to_string(i) : summe);
  });

  std::vector<std::vector<int>> gruppen;
  for (const std::vector<int>& gruppe : gleicheSeiten(schluessel)) {
    // Pages that look alike are split by their edits: of 1, 4 and 7 with a text added on 4, {1, 7}
    // and {4} remain, and {4} falls out. Comparing with the first of each group is enough, as its
    // members are equal to each other.
    std::vector<std::vector<int>> gleiche;
    for (const int i : gruppe) {
      const auto dort = std::ranges::find_if(gleiche, [&](const std::vector<int>& g) {
        return gleicheAenderungen(*(*jetzt)[size_t(g[0])], *(*jetzt)[size_t(i)]);
      });
      dort == gleiche.end() ? gleiche.push_back({i}) : dort->push_back(i);
    }
    std::ranges::copy_if(gleiche, std::back_inserter(gruppen), [](const auto& g) { return g.size() > 1; });
  }
  // The splitting can break the order: {0, 1, 4, 5} may fall into {0, 1} and {4, 5}, while {2, 3}
  // comes after them.
  std::ranges::sort(gruppen);
  co_return gruppen;
}

// Makes one empty page for each list of texts, puts them all in front and fills them afterwards.
// `anmerkungen` may be shorter than `texte`; the remaining pages then get none.
Aufgabe<> PdfBearbeitung::blaetterVoranstellen(std::vector<std::vector<SeitenText>> texte,
                                               std::vector<std::vector<AnmerkungPtr>> anmerkungen,
                                               std::string quellname, double breite, double hoehe) {
  if (texte.empty()) co_return;
  Bytes leer = co_await leeresPdf(breite, hoehe, int(texte.size()));
  co_await einfuegen(std::move(leer), std::move(quellname), 0);
  SeitenListe liste = eintraege();
  for (SeitenEintragPtr& e : liste) {
    // The new pages are recognised by their document, the source that einfuegen added last. Their
    // page number in it, counted from 1, tells which texts belong to them.
    if (e->seite->document() != _i->quellen.back()) continue;
    const size_t i = size_t(e->seite->pageNumber() - 1);
    e = e->mit([&](SeitenDaten& d) {
      d.seitenTexte = std::move(texte[i]);
      if (i < anmerkungen.size()) d.anmerkungen = std::move(anmerkungen[i]);
    });
  }
  _i->eintraege = std::make_shared<const SeitenListe>(std::move(liste));  // part of the insertion's undo step
}

// No value takes the setting away. An equal one leaves the counter in `staende` alone, so that it
// rises with real changes.
void PdfBearbeitung::tabReihenfolgeSetzen(std::optional<std::string> wert) {
  if (wert && *wert != "R" && *wert != "C" && *wert != "S") throw FormatFehler("Tab-Reihenfolge: " + *wert);
  if (wert == _i->tabReihenfolge) return;
  _i->tabReihenfolge = std::move(wert);
  ++_i->staende.tabReihenfolge;
}

// The comparison comes first because the value is moved away afterwards.
void PdfBearbeitung::seitenuebergangSetzen(Seitenuebergang uebergang) {
  if (seitenuebergang() == uebergang) return;  // pages with other ones keep theirs
  _i->seitenuebergang = std::move(uebergang);
  ++_i->staende.seitenuebergang;
}

}  // namespace ostrel
