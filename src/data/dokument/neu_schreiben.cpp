// Pages written anew with changed content: a new source takes the old pages' places, as one undo step.
#include <algorithm>
#include <tuple>
#include <unordered_map>

#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/laden.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Keyed by page in the document; the pages are written in the order of `seiten`.
template <class T>
std::map<int, T> umgezaehlt(const std::map<int, T>& nachSeite, const std::vector<int>& seiten) {
  // With `seiten` {4, 2}, an entry for page 2 moves to key 1. Entries for pages that aren't
  // written are dropped.
  std::map<int, T> aus;
  for (size_t i = 0; i < seiten.size(); ++i)
    if (const auto ort = nachSeite.find(seiten[i]); ort != nachSeite.end()) aus.emplace(int(i), ort->second);
  return aus;
}

// Moves an annotation the way its page's content moves. A change of size goes before a crop; a
// crop that takes 20 off the left and 30 off the bottom shifts by -20, -30. Without either the
// same object is handed on.
AnmerkungPtr mitgegangen(const AnmerkungPtr& a, const SchreibOptionen& o, int seite) {
  if (const auto g = o.groesse.find(seite); g != o.groesse.end())
    return a->transformiert(g->second.faktor, g->second.dx, g->second.dy);
  if (const auto z = o.zuschnitt.find(seite); z != o.zuschnitt.end())
    return a->verschoben(-z->second.links, -z->second.unten);
  return a;
}

// Compares only the source and the page in it. Annotations or labels may differ, which lets
// `neuBauen` tell edits it can take along from content that was exchanged.
bool gleicherInhalt(const PdfPage& a, const PdfPage& b) {
  return a.document() == b.document() && a.pageNumber() == b.pageNumber();
}

// The same pages as they are now; those that were deleted as they were.
SeitenListe jetzige(const SeitenListe& seiten, const SeitenListe& heute) {
  std::unordered_map<int64_t, SeitenEintragPtr> nachKennung;
  for (const SeitenEintragPtr& e : heute) nachKennung.emplace(e->kennung, e);
  SeitenListe aus = seiten;
  for (SeitenEintragPtr& e : aus)
    if (const auto ort = nachKennung.find(e->kennung); ort != nachKennung.end()) e = ort->second;
  return aus;
}

// Whether areas lie where a header could stand: its numbers may still get longer, and others push it further in.
bool inDerZeile(const SeitenZusatz& z, const PdfPage& seite, const std::vector<PdfRechteck>& flaechen) {
  // The band runs across the whole page and reaches 7 text sizes to either side, so 70 points each
  // way at size 10. On a quarter turn the line stands upright in the unturned page, hence the band
  // around x instead of y.
  const double rand = 7 * z.groesse;
  const Seitenmasse m = ungedrehteGroesse(seite);
  const int drehung = int(seite.rotation());
  const ZusatzPlatz p = zusatzPlatz(z, drehung, m.breite, m.hoehe, 0);
  const PdfRechteck zeile =
      drehung & 1 ? PdfRechteck{p.x - rand, 0, p.x + rand, m.hoehe} : PdfRechteck{0, p.y - rand, m.breite, p.y + rand};
  return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return f.schneidet(zeile); });
}

// Added texts go on waiting for the save, so that their numbers still count. What becomes a picture, is cut up or
// redacted takes them along as they are. Only page numbers wait on prepared scans, too, and where no redaction touches
// them. `woher`: the old pages of the new ones.
std::vector<SeitenZusatz> wartende(const SeitenEintrag& e, const SchreibOptionen& o, const std::vector<size_t>& woher,
                                   size_t i) {
  // A page that occurs more than once in `woher` was cut up: with {0, 0, 1} the first two get
  // nothing to wait, the third may.
  if (o.alsBildDpi || std::ranges::count(woher, woher[i]) > 1) return {};
  const bool bild = o.bilder.contains(int(i));
  const auto schwaerzung = o.schwaerzung.find(int(i));
  const bool geschwaerzt = schwaerzung != o.schwaerzung.end();
  if (bild && geschwaerzt) return {};
  std::vector<SeitenZusatz> aus = e.zusaetze;
  // Whatever is erased here is written into the page instead. The second test relies on the order
  // of the values in `ZusatzLage`, so a new one must go on the proper side of `mitte`.
  std::erase_if(aus, [&](const SeitenZusatz& z) {
    if ((o.graustufen || o.einfaerben) && z.lage == ZusatzLage::hintergrund) return true;
    if ((bild || geschwaerzt) && z.lage >= ZusatzLage::mitte) return true;
    return geschwaerzt && inDerZeile(z, *e.seite, schwaerzung->second);
  });
  return aus;
}

}  // namespace

// Takes page numbers of the document and hands over to `neuBauen`, which works with entries, since
// numbers could shift while it waits.
Aufgabe<> PdfBearbeitung::Innen::neuSchreiben(std::vector<int> seiten, SchreibOptionen o, Umbau u) {
  SeitenListe alte;
  for (const int i : seiten) alte.push_back(eintraege->at(size_t(i)));
  // `wartende` and `einsetzen` look these up by the place of the written page, so the document's
  // page numbers must be replaced first.
  o.zuschnitt = umgezaehlt(o.zuschnitt, seiten);
  o.groesse = umgezaehlt(o.groesse, seiten);
  o.objekte = umgezaehlt(o.objekte, seiten);
  o.schwaerzung = umgezaehlt(o.schwaerzung, seiten);
  return neuBauen(std::move(alte), std::move(o), std::move(u));
}

// Writes the pages, loads the result and swaps it in only if nobody edited them in the meantime.
// Otherwise it starts again with the edited entries, at most four rounds in all as `versuche` goes
// from 3 to 0. Keys in `o` must already count the written pages.
Aufgabe<> PdfBearbeitung::Innen::neuBauen(SeitenListe alte, SchreibOptionen o, Umbau u) {
  if (alte.empty()) co_return;
  co_await b.lesezeichen();  // so that they can follow
  alte = jetzige(alte, *eintraege);
  std::vector<std::string> hinweise;
  // Only if the caller brought no receiver of its own are the notes collected here. Each round
  // clears them, or a repeated attempt would report them twice.
  if (!o.hinweis) o.hinweis = [&](std::string h) { hinweise.push_back(std::move(h)); };
  for (int versuche = 3;; --versuche) {
    hinweise.clear();
    o.dokument = eintraege;
    SeitenListe geschrieben;
    std::vector<size_t> woher;
    for (size_t i = 0; i < alte.size(); ++i) {
      // One old page may become several; `woher` remembers for each part which one it came from.
      for (SeitenEintragPtr& teil : u.teile ? u.teile(alte[i], int(i)) : SeitenListe{alte[i]}) {
        vererben(*alte[i], *teil);
        geschrieben.push_back(std::move(teil));
        woher.push_back(i);
      }
    }
    std::vector<int64_t> linkSeiten;
    o.linkSeiten = [&](std::vector<int64_t> s) { linkSeiten = std::move(s); };
    // The waiting texts are taken out of this copy only. `geschrieben` keeps them, because
    // `einsetzen` works them out again and puts them on the new entries; written as well, they
    // would show twice.
    SeitenListe ohneWartendes = geschrieben;
    for (size_t i = 0; i < ohneWartendes.size(); ++i)
      if (const auto w = wartende(*geschrieben[i], o, woher, i); !w.empty())
        ohneWartendes[i] = geschrieben[i]->mit([&](SeitenDaten& d) {
          std::erase_if(d.zusaetze, [&](const SeitenZusatz& z) { return std::ranges::count(w, z) > 0; });
        });
    Bytes pdf = co_await schreiben(std::make_shared<const SeitenListe>(std::move(ohneWartendes)), o);
    // Asked after writing and before loading, so giving up here leaves the document as it was.
    if (u.lohnt && !u.lohnt()) co_return;
    LadeSatz satz = co_await laden(std::move(pdf), tr("Neu geschrieben"));

    // An edit replaces the entry, so comparing the lists shows it. A page that was merely deleted
    // stays as it was in `heute` and causes no new round.
    SeitenListe heute = jetzige(alte, *eintraege);
    if (heute == alte) {
      co_await quelleDazu(satz);
      einsetzen(alte, geschrieben, woher, satz, linkSeiten, o, u);
      if (!hinweise.empty() && b.beiHinweisen) b.beiHinweisen(std::move(hinweise));
      co_return;
    }
    // Somebody edited them meanwhile: once more, with these edits.
    co_await satz.dokument->dispose();
    // New annotations or texts can be taken into another round, but areas and crops in `o` were
    // meant for the old content and do not carry over to a different page.
    const bool andere = !std::ranges::equal(
        alte, heute, [](const auto& a, const auto& b) { return gleicherInhalt(*a->seite, *b->seite); });
    if (andere || versuche == 0) throw ZustandFehler(tr("Die Seiten wurden währenddessen geändert"));
    alte = std::move(heute);
  }
}

// Changes already made in the source come first, those still waiting on the entry after them. Page
// numbers start at 1, the keys of the source at 0.
Textwechsel PdfBearbeitung::Innen::textwechsel(const SeitenEintrag& e) const {
  Textwechsel aus;
  if (const auto quelle = quellDaten.find(e.seite->document()); quelle != quellDaten.end())
    if (const auto hier = quelle->second.texte.find(e.seite->pageNumber() - 1); hier != quelle->second.texte.end())
      aus = hier->second;
  for (const TextAenderung& t : e.texte) aus.push_back({t.alt, t.neuText(), t.ueberall});
  return aus;
}

// Headers that are part of the page now give way to new ones all the same.
void PdfBearbeitung::Innen::zusaetzeMerken(Quelle& neu, int stelle, const SeitenEintrag& alt,
                                           const std::vector<SeitenZusatz>& wartende) const {
  // Two records go to the new source: the added texts themselves and the fixed ones with their
  // wording. Both begin with what the old source knew, so that nothing is lost over several
  // rewrites. Waiting, invisible and background ones are left out.
  std::vector<SeitenZusatz> geschrieben;
  std::vector<FesterZusatz> feste = b.festeZusaetze(alt);
  const std::optional<int> hier = seiteMit(*eintraege, alt.kennung);
  if (const auto q = quellDaten.find(alt.seite->document()); q != quellDaten.end())
    if (const auto da = q->second.geschriebeneZusaetze.find(alt.seite->pageNumber() - 1);
        da != q->second.geschriebeneZusaetze.end())
      geschrieben = da->second;
  for (const SeitenZusatz& z : alt.zusaetze) {
    if (z.unsichtbar() || z.lage == ZusatzLage::hintergrund ||
        std::ranges::count(wartende, z.kennung, &SeitenZusatz::kennung))
      continue;
    // The wording needs the page's present number, so a page that has been deleted gets no such
    // record.
    if (hier) feste.push_back({z, b.zusatzText(alt, z, *hier + 1, b.seitenzahl())});
    geschrieben.push_back(z);
    // Worked out as for page 1 of 1, so the stored text is the same on every page.
    geschrieben.back().text = b.zusatzText(alt, z, 1, 1);  // whatever its numbers say
    geschrieben.back().farbe = 0;
  }
  if (!geschrieben.empty()) neu.geschriebeneZusaetze[stelle] = std::move(geschrieben);
  if (!feste.empty()) neu.festeZusaetze[stelle] = std::move(feste);
}

void PdfBearbeitung::Innen::verlegungMerken(Quelle& neu, int stelle, const Quelle& alt, const PdfPage& seite,
                                            const SchreibOptionen& o) const {
  // An earlier shift is copied first and the new one chained to it, so that positions from the
  // first file still lead to the right spot after several changes of size. Without a parsed old
  // file there is no box to reckon from, and only the earlier shift stays.
  const int k = seite.pageNumber() - 1;
  if (const auto bisher = alt.verlegt.find(k); bisher != alt.verlegt.end())
    neu.verlegt.insert({stelle, bisher->second});
  const auto groesse = o.groesse.find(stelle);
  if (groesse == o.groesse.end() || !alt.datei) return;
  const PdfRechteck box = sichtbareBox(*alt.datei, alt.datei->seiten().at(size_t(k)).dict);
  neu.verlegt[stelle] = neu.verlegt[stelle].dann(verlegungFuer(box, groesse->second));
}

// So that links into another part than the first find it. Those of a copy still lead to the page itself.
void PdfBearbeitung::Innen::teilungenMerken(const SeitenListe& alte, const SeitenListe& geschrieben,
                                            const std::vector<size_t>& woher, const SchreibOptionen& o) {
  // Stores for each part of a divided page which area of the undivided one it shows.
  std::map<size_t, std::vector<Seitenteil>> neue;  // by old page
  for (size_t c = 0; c < geschrieben.size(); ++c) {
    const SeitenEintrag& alt = *alte[woher[c]];
    const auto quelle = quellDaten.find(alt.seite->document());
    const auto box = o.zuschnitt.find(int(c));
    if (std::ranges::count(woher, woher[c]) < 2 || alt.kennung != b.seitenKennung(*alt.seite) ||
        quelle == quellDaten.end() || !quelle->second.datei || box == o.zuschnitt.end())
      continue;
    const int k = alt.seite->pageNumber() - 1;
    const PdfPunkt ursprung = seitenUrsprung(*quelle->second.datei, quelle->second.datei->seiten().at(size_t(k)).dict);
    const Verlegung zurueck = b.verlegungVon(quelle->first, k + 1).zurueck();
    // The crop counts from the visible corner: on a page whose origin is 10, 20, a box at 5, 5
    // starts at 15, 25. Undoing the earlier shifts then brings it back to the coordinates that
    // links use.
    neue[woher[c]].push_back({geschrieben[c]->kennung, zurueck.von(box->second.verschoben(ursprung.x, ursprung.y))});
  }
  // Appended, not replaced, so a page divided again keeps its earlier divisions.
  for (auto& [i, teile] : neue) teilungen[alte[i]->kennung].push_back(std::move(teile));
}

// Builds the new entries with everything the old source knew of their pages, then exchanges them
// in a single `setzen`. The lists `geschrieben` and `woher` and the loaded entries must run in the
// same order; `at` throws if the file has fewer pages.
void PdfBearbeitung::Innen::einsetzen(const SeitenListe& alte, const SeitenListe& geschrieben,
                                      const std::vector<size_t>& woher, const LadeSatz& satz,
                                      const std::vector<int64_t>& linkSeiten, const SchreibOptionen& o,
                                      const Umbau& u) {
  std::unordered_map<SeitenEintragPtr, SeitenListe> ersatz;
  std::vector<SeitenTausch> getauscht;
  Quelle& quelle = quellDaten[satz.dokument];
  // Filled anew in the order of the file's pages: first the written ones, then those in
  // `linkSeiten`.
  quelle.kennungen.clear();
  for (size_t c = 0; c < geschrieben.size(); ++c) {
    const SeitenEintrag& alt = *geschrieben[c];
    // The new entry keeps the old `kennung`, by which `jetzige` finds a page again. `nachher`
    // comes last and may overrule all of it.
    const SeitenEintragPtr neu = satz.eintraege.at(c)->mit([&](SeitenDaten& d) {
      d.kennung = alt.kennung;
      d.blatt = alt.blatt;
      d.beschriftung = alt.beschriftung;
      d.zusaetze = wartende(alt, o, woher, c);
      for (const AnmerkungPtr& a : alt.anmerkungen)  // these marks are never written
        if (a->art == AnmerkungsArt::schwaerzung) d.anmerkungen.push_back(mitgegangen(a, o, int(c)));
      if (u.nachher) u.nachher(int(c), d);
    });
    ersatz[alte[woher[c]]].push_back(neu);
    if (imSchritt) imSchrittErsetzt[neu] = alte[woher[c]];
    getauscht.push_back({.alt = alt.seite, .neu = neu->seite, .umzuege = alt.umzuege});
    if (const auto g = o.groesse.find(int(c)); g != o.groesse.end())
      std::tie(getauscht.back().faktor, getauscht.back().dx, getauscht.back().dy) =
          std::tuple(g->second.faktor, g->second.dx, g->second.dy);
    else if (const auto z = o.zuschnitt.find(int(c)); z != o.zuschnitt.end())
      std::tie(getauscht.back().dx, getauscht.back().dy) = std::pair(-z->second.links, -z->second.unten);
    const int64_t ganze = b.seitenKennung(*alt.seite);
    // A copy records the page it was taken from, not itself.
    quelle.kennungen.push_back(alte[woher[c]]->kennung == ganze ? alt.kennung : ganze);
    zusaetzeMerken(quelle, int(c), alt, neu->zusaetze);
    if (Textwechsel texte = textwechsel(alt); !texte.empty()) quelle.texte[int(c)] = std::move(texte);
    const auto vorher = quellDaten.find(alt.seite->document());
    if (vorher != quellDaten.end()) verlegungMerken(quelle, int(c), vorher->second, *alt.seite, o);
    if (vorher != quellDaten.end() && vorher->second.eingetauscht.contains(alt.seite->pageNumber() - 1))
      quelle.eingetauscht.insert(int(c));
    if (o.schwaerzung.contains(int(c)) ||
        (vorher != quellDaten.end() && vorher->second.geschwaerzt.contains(alt.seite->pageNumber() - 1)))
      quelle.geschwaerzt.insert(int(c));
    const bool geteilt = o.schwaerzStil && o.schwaerzStil->teilung;
    // Holds for the whole source: one page that needs it, or one that came from such a source, is
    // enough.
    quelle.ohneTags = quelle.ohneTags || (o.schwaerzung.contains(int(c)) && (geteilt || o.bilder.contains(int(c)))) ||
                      (vorher != quellDaten.end() && vorher->second.ohneTags);
  }
  quelle.kennungen.insert(quelle.kennungen.end(), linkSeiten.begin(), linkSeiten.end());

  SeitenListe liste;
  bool anders = false;
  // Goes through the document as it is now, so replacements for pages deleted meanwhile find no
  // place and drop out.
  for (const SeitenEintragPtr& e : *eintraege) {
    const auto neue = ersatz.find(e);
    if (neue == ersatz.end()) {
      liste.push_back(e);
      continue;
    }
    liste.insert(liste.end(), neue->second.begin(), neue->second.end());
    anders = true;
  }
  if (!anders) return;  // all of them were deleted meanwhile
  // Begins with all names and strikes those the new list still has; what remains are fields that
  // vanish with the exchange. This has to happen before `setzen`, while the old entries are still
  // in place.
  std::set<std::string> weg = feldnamen();
  for (const FormFeldPtr& f : felderVon(liste)) weg.erase(f->name);
  summenFestschreiben(liste, weg);
  teilungenMerken(alte, geschrieben, woher, o);
  zeichenErsetzen(getauscht);
  setzen(std::move(liste));
}

}  // namespace ostrel
