// Saving the open document: the opened file with the changes in it. Its own bytes are the beginning, and only what the
// user has changed is added. PDFium draws what is new on empty sheets, from which it comes over.
#include <algorithm>
#include <climits>
#include <set>
#include <tuple>

#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/fortschreibung.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/speichern_teile.h"
#include "data/dokument/verdecktes.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/urteile.h"
#include "data/modell/formular/feld_anordnung.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/anmerkungen_schreiben.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/formular_schreiben.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/seiten/fruehere_zusaetze.h"
#include "engine/pdfium_griffe.h"
#include "grund/json.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Asks only for what goes into the page content; annotations and fields are planned in
// seitePlanen. An empty OCR result counts as nothing.
bool hatNeuenInhalt(const SeitenEintrag& e) {
  return !e.texte.empty() || !e.seitenTexte.empty() || !e.zusaetze.empty() || (e.ocr && !e.ocr->empty());
}

// What is drawn for one page.
struct Neues {
  std::vector<AnmerkungPtr> anmerkungen{};
  std::vector<std::pair<std::string, FormFeldPtr>> felder{};
  bool leer() const { return anmerkungen.empty() && felder.empty(); }
};

// A sheet without fields gets no entry in neueFelder, because uebertritt takes a map that is not
// empty as new content.
void aufBlatt(Fortschreibung& f, int blatt, Neues neues) {
  f.zeichnung.dazu(blatt, std::move(neues.anmerkungen));
  if (!neues.felder.empty()) f.zeichnung.neueFelder[blatt] = std::move(neues.felder);
}

// Tells whether the plan of a page takes something out of the file. seitePlanen then sets ganz,
// and behieltAltes no longer counts on the earlier states.
bool verschwindet(const Bestand& b) {
  return !b.weg.empty() || !b.entfernt.empty() ||
         std::ranges::any_of(b.notizen, [](const Notizwechsel& n) { return !n.weg.empty(); }) ||
         std::ranges::any_of(b.fremde, [](const auto& f) { return f->entfernt; });
}

// From the answers that stand in the file to the present ones.
Notizwechsel antwortwechsel(int kommentar, const std::vector<Antwort>& vorher, const std::vector<Notizstelle>& stellen,
                            std::vector<Antwort> nachher) {
  // Each old answer uses up one equal present one, so two equal answers need two partners. From A
  // at 12 and B at 15 to B and C comes weg = 12 and neu = C, while B keeps its note.
  Notizwechsel aus{.kommentar = kommentar};
  for (size_t i = 0; i < vorher.size(); ++i) {
    // There may be fewer places than answers; a missing one reads as -1.
    const int stelle = i < stellen.size() ? stellen[i].stelle : -1;
    if (stelle < 0) continue;  // the file says this in another way
    if (const auto da = std::ranges::find(nachher, vorher[i]); da != nachher.end())
      nachher.erase(da);
    else
      aus.weg.push_back(stelle);
  }
  for (const Antwort& a : nachher) aus.neu.push_back(notizVon(a));
  return aus;
}

// A colleague's file may bring verdicts from before the one that counts.
template <class Kommentar>
void fruehereDazu(Notizwechsel& aus, const Kommentar& vorher, const Kommentar& k) {
  // Only verdicts that the earlier state does not have are added, or those that came with the file
  // would be written once more.
  const std::vector<Urteil> alte = urteile(vorher);
  for (const Urteil& u : k.fruehereUrteile)
    if (std::ranges::none_of(alte, [&](const Urteil& v) { return dasselbe(u, v); }))
      aus.neu.push_back(frueheresUrteil(u));
}

// The index j serves both lists in s, and vorher has to be the annotation that was read at j. The
// first object of s.eigene[j] is the comment to which the notes belong. Each aspect is compared
// for itself, so what did not change adds no note.
Notizwechsel notizwechsel(const Anmerkung& vorher, const Anmerkung& a, const EigeneStellen& s, size_t j) {
  Notizwechsel aus = antwortwechsel(s.eigene[j].front(), vorher.antworten, s.antworten[j], a.antworten);
  fruehereDazu(aus, vorher, a);
  // A status without an author of its own is written in the name of the annotation's author.
  if (std::tie(a.status, a.statusAutor, a.statusZeit) != std::tie(vorher.status, vorher.statusAutor, vorher.statusZeit))
    aus.neu.push_back(statusNotiz(a.status, a.statusAutor.empty() ? a.autor : a.statusAutor, a.statusZeit));
  // Who ticks a comment is whoever sits here, not its author.
  if (a.markiert != vorher.markiert) aus.neu.push_back(markeNotiz(a.markiert, Einstellungen::instanz().autor));
  return aus;
}

// The places of these answers are bare numbers and are wrapped for antwortwechsel. Only
// eigeneAntworten are compared, and there is no tick here.
Notizwechsel notizwechsel(const FremdeAnmerkung& vorher, const FremdeAnmerkung& f) {
  std::vector<Notizstelle> stellen;
  for (const int stelle : vorher.antwortStellen) stellen.push_back({stelle});
  Notizwechsel aus = antwortwechsel(f.stelle, vorher.eigeneAntworten, stellen, f.eigeneAntworten);
  fruehereDazu(aus, vorher, f);
  if (f.status != vorher.status || f.statusZeit != vorher.statusZeit)
    aus.neu.push_back(statusNotiz(f.status, f.statusAutor, f.statusZeit));
  return aus;
}

// As the private data have it: what others said stands in their notes alone.
AnmerkungPtr nurEigeneAntworten(const AnmerkungPtr& a, const std::vector<Antwort>& vorher,
                                const std::vector<Notizstelle>& stellen) {
  // Takes out one answer for each note that is not our own. It works on a copy, so the annotation
  // in the open document keeps all its answers.
  return a->kopie([&](AnmerkungsDaten& d) {
    for (size_t i = 0; i < vorher.size() && i < stellen.size(); ++i)
      if (const auto da = std::ranges::find(d.antworten, vorher[i]); !stellen[i].eigene && da != d.antworten.end())
        d.antworten.erase(da);
  });
}

}  // namespace

// Own annotations: what was not changed stays as it stands, and what was keeps its object and its place. Answers what
// has to be drawn.
std::vector<AnmerkungPtr> PdfBearbeitung::Innen::eigenePlanen(Bestand& bestand, Zeichnung& zeichnung, int k,
                                                              const SeitenEintrag& e, Zeitpunkt zeit) {
  const Quelle& quelle = quellDaten.at(quellen.front());
  const std::vector<AnmerkungPtr>& vorher = quelle.geladen.at(size_t(k))->anmerkungen;
  const auto hier = quelle.eigeneStellen.find(k);
  // A page without an entry gets empty lists, and then each annotation that is not skipped below
  // counts as new.
  const EigeneStellen s = hier == quelle.eigeneStellen.end() ? EigeneStellen() : hier->second;
  std::vector<AnmerkungPtr> neue;
  std::set<size_t> da;
  for (const AnmerkungPtr& a : e.anmerkungen) {
    if (a->art == AnmerkungsArt::schwaerzung) continue;  // these wait to be burnt into the page
    // vorfahr leads from a changed annotation back to the one that was read. Without a match j is
    // vorher.size().
    const size_t j = size_t(std::ranges::find(vorher, vorfahr(a)) - vorher.begin());
    EigenerPlatz& platz = bestand.eigene.emplace_back();
    // Two heirs of one annotation cannot share its object: the first keeps the place, the second
    // is drawn as new.
    if (j >= s.eigene.size() || !da.insert(j).second) {
      platz.gezeichnet = true;
      neue.push_back(gestempelt(a, zeit));
      continue;
    }
    platz.stelle = s.eigene[j].front();
    // The same pointer means the same content, as changes are made in copies.
    if (vorher[j] == a) continue;
    bestand.eigenesNeu = true;
    if (Notizwechsel n = notizwechsel(*vorher[j], *a, s, j); !n.leer()) bestand.notizen.push_back(std::move(n));
    // If it looks the same as before, the object keeps its appearance and only its private data
    // are written again. Otherwise it is stamped and drawn on the sheet.
    platz.gezeichnet = !siehtGleichAus(*vorher[j], *a);
    const AnmerkungPtr fertig =
        nurEigeneAntworten(platz.gezeichnet ? gestempelt(a, zeit) : a, vorher[j]->antworten, s.antworten[j]);
    if (platz.gezeichnet) {
      neue.push_back(fertig);
      // Only annotations with a place in the file are listed here; for new ones no notes have been
      // planned above.
      zeichnung.beantwortet.insert(fertig);
    } else {
      platz.daten = privateDaten(*fertig);
      if (a->name.empty()) platz.name = nameVon(a);
    }
  }
  // An annotation without an heir takes all its objects with it, not only the first.
  for (size_t j = 0; j < s.eigene.size(); ++j) {
    if (!da.contains(j)) bestand.weg.insert(s.eigene[j].begin(), s.eigene[j].end());
    bestand.eigeneStellen.insert(s.eigene[j].begin(), s.eigene[j].end());
  }
  // New annotations have no place and count as INT_MAX. So 3, 9, new is in order, while 3, new, 9
  // or 9, 3 sets eigenesNeu, because the order differs from that in the file.
  const auto platz = [](const EigenerPlatz& p) { return p.stelle < 0 ? INT_MAX : p.stelle; };
  bestand.eigenesNeu = bestand.eigenesNeu || !std::ranges::is_sorted(bestand.eigene, {}, platz);
  return neue;
}

// A page of the opened file, `k` there and `i` now.
void PdfBearbeitung::Innen::seitePlanen(Fortschreibung& f, int i, int k, const SeitenEintrag& e, Zeitpunkt zeit) {
  const Quelle& quelle = quellDaten.at(quellen.front());
  const SeitenEintrag& vorher = *quelle.geladen.at(size_t(k));
  // The rotation counts quarter turns, so 3 becomes 270. It is kept under the page's index in the
  // file, but the measuring ranges under the present one, by which planen looks the page up again.
  if (e.seite->rotation() != vorher.seite->rotation()) f.drehung[k] = int(e.seite->rotation()) * 90;
  if (e.messbereiche != vorher.messbereiche) f.messbereiche[i] = e.messbereiche;

  Bestand bestand;
  Neues neues;
  neues.anmerkungen = eigenePlanen(bestand, f.zeichnung, k, e, zeit);
  if (const auto hier = quelle.eigeneStellen.find(k); hier != quelle.eigeneStellen.end())
    if (!hier->second.waisen.empty() || !hier->second.lose.empty()) f.verwaistes[k] = hier->second;
  for (const FremdeAnmerkungPtr& fremde : e.fremde) {
    const auto alte = std::ranges::find(vorher.fremde, fremde->stelle, &FremdeDaten::stelle);
    if (alte == vorher.fremde.end() || *alte == fremde) continue;
    bestand.fremde.push_back(fremde);
    // A removed one is listed above but needs no new notes.
    if (fremde->entfernt) continue;
    if (Notizwechsel n = notizwechsel(**alte, *fremde); !n.leer()) bestand.notizen.push_back(std::move(n));
  }
  bestand.umzuege = e.umzuege;
  bestand.entfernt = e.entfernteFelder;
  std::vector<FormFeldPtr> neueFelder;
  for (const FormFeldPtr& feld : e.felder) {
    // New fields are drawn and moved ones listed; an old field with just another value is left to
    // felderPlanen.
    if (feld->neu)
      neueFelder.push_back(feld);
    else if (feld->bewegt())
      bestand.verschoben.push_back(feld);
  }
  // Programs that go by the file take Tab through them as one reads. The buttons of a choice are told by their order.
  std::set<FormFeldPtr> da;
  for (const FormFeldPtr& platz : tabFolge(neueFelder, tabReihenfolge == "C", int(e.seite->rotation()))) {
    // Each button of a choice goes into the slots of its group in the order of e.felder. If the
    // slots read b2, x, b1, the fields are written as b1, x, b2.
    const FormFeldPtr feld = *std::ranges::find_if(neueFelder, [&](const FormFeldPtr& f) {
      return !da.contains(f) && (f == platz || (f->typ == FeldTyp::optionsfeld && f->name == platz->name));
    });
    da.insert(feld);
    // The mark counts the field's place in e.felder, so the tab order does not alter it.
    neues.felder.emplace_back(feldMarke(i, size_t(std::ranges::find(e.felder, feld) - e.felder.begin())), feld);
  }
  // Only pages with something to draw get a sheet, so sheet numbers differ from page numbers.
  // blatt is the index that k gets in f.blaetter and is taken before the push: if page 4 is the
  // first to need one, its sheet is 0.
  if (!neues.leer()) {
    bestand.blatt = int(f.blaetter.size());
    f.blaetter.push_back(k);
    aufBlatt(f, bestand.blatt, std::move(neues));
  }
  if (!e.texte.empty()) f.texte[k] = textwechsel(e);
  // Changed texts ask for kuerzen, from which seitenPlanen makes ganz once all pages are planned.
  f.kuerzen = f.kuerzen || !e.texte.empty();
  f.ganz = f.ganz || verschwindet(bestand);
  // uebertritt takes an entry here as a change to comments, so an untouched page must leave none.
  if (!bestand.leer()) f.bestand[k] = std::move(bestand);
}

// Divides the pages into those that the opened file has and those that come in. Answers the latter.
SeitenListe PdfBearbeitung::Innen::seitenPlanen(Fortschreibung& f, const SeitenListe& seiten,
                                                SeitenListe& neuerInhalt) {
  const Quelle& quelle = quellDaten.at(quellen.front());
  // Taken once, so that all annotations stamped in this save bear the same time.
  const Zeitpunkt zeit = jetzt();
  SeitenListe neue;
  std::set<int> da;
  std::set<int64_t> kennungen;
  for (const SeitenEintragPtr& e : seiten) kennungen.insert(e->kennung);
  // The entry with the page's own identifier has the first claim to the object in the file. If
  // page 7 has a copy 9 standing before it, 9 comes in as new and 7 stays. With 7 deleted, the
  // first copy continues the old page.
  const auto kopie = [&](const SeitenEintrag& e, int k) {  // it may stand before the page itself
    const int64_t selbst = quelle.kennungen.at(size_t(k));
    return da.contains(k) || (e.kennung != selbst && kennungen.contains(selbst));
  };
  for (int i = 0; i < int(seiten.size()); ++i) {
    const SeitenEintragPtr& e = seiten[size_t(i)];
    const int k = e->seite->pageNumber() - 1;
    // The document is asked first, because k is an index into quelle.kennungen only for pages of
    // the opened file.
    if (e->seite->document() != quellen.front() || kopie(*e, k)) {
      neue.push_back(e);
      // Incoming pages count from -1 downwards, since 0 is the first page of the file. A folge of
      // 0, -1, 1, -2 names f.neue[0] at its second place and f.neue[1] at its fourth.
      f.folge.push_back(-int(neue.size()));
      continue;
    }
    da.insert(k);
    f.folge.push_back(k);
    seitePlanen(f, i, k, *e, zeit);
    if (!hatNeuenInhalt(*e)) continue;
    // Both lists grow together: an entry and its index in the file stand at the same position, on
    // which inhaltZeichnen relies.
    f.neuerInhalt.push_back(k);
    neuerInhalt.push_back(e);
  }
  // A second pass, since an incoming page may only take the place of a page that the first one has
  // not kept.
  for (const SeitenEintragPtr& e : neue) {
    const int64_t selbst = b.seitenKennung(*e->seite);  // of a copy: the page that it was made of
    // If the original is still in the document, the copy looks under its own identifier, otherwise
    // under that of the original.
    const auto vorher = std::ranges::find(quelle.kennungen, kennungen.contains(selbst) ? e->kennung : selbst);
    const int k = int(vorher - quelle.kennungen.begin());
    const auto woher = quellDaten.find(e->seite->document());
    NeueSeite& s = f.neue.emplace_back(NeueSeite{.ohneTags = woher != quellDaten.end() && woher->second.ohneTags});
    // insert lets an old page be replaced only once. It also counts it in da, so that it is not
    // taken for a lost one below.
    if (vorher != quelle.kennungen.end() && da.insert(k).second) s.ersetzt = k;
    s.fremd =
        woher != quellDaten.end() && woher->second.eingetauscht.contains(e->seite->pageNumber() - 1) && !s.ohneTags;
    s.geschwaerzt = s.ersetzt && !s.fremd && woher != quellDaten.end() &&
                    woher->second.geschwaerzt.contains(e->seite->pageNumber() - 1);
    // Text changes are listed under the index of the old page, so a page that replaces none has
    // nowhere to list them.
    if (s.ersetzt && !s.fremd)
      if (Textwechsel texte = textwechsel(*e); !texte.empty()) f.texte[k] = std::move(texte);
    f.kuerzen = f.kuerzen || s.ersetzt;
  }
  // Headers of earlier days give way to new ones, and the old content would go on telling whose copy it was.
  const auto hatZusaetze = [](const SeitenEintragPtr& e) { return !e->zusaetze.empty(); };
  // The old pages are looked at only when new headers are to come and nothing has asked for
  // kuerzen yet. The loop ends with the first page that does.
  if (std::ranges::any_of(neuerInhalt, hatZusaetze)) {
    const std::vector<PdfSeite> blaetter = quelle.datei->seiten();
    for (size_t i = 0; i < neuerInhalt.size() && !f.kuerzen; ++i)
      f.kuerzen = hatZusaetze(neuerInhalt[i]) &&
                  !neueSchriften(*quelle.datei, blaetter.at(size_t(f.neuerInhalt[i])).dict).empty();
  }
  // da now holds the kept and the replaced pages. With 5 pages loaded and 4 in da one is gone, and
  // sortieren, kuerzen and ganz follow from it.
  const bool weniger = da.size() < quelle.geladen.size();
  f.sortieren =
      f.sortieren || weniger || std::ranges::any_of(f.neue, [](const NeueSeite& s) { return s.ersetzt.has_value(); });
  f.kuerzen = f.kuerzen || weniger;
  f.ganz = f.ganz || f.kuerzen;
  return neue;
}

// The form has to be worked on when more than texts changed.
void PdfBearbeitung::Innen::felderPlanen(Fortschreibung& f, const SeitenListe& seiten, bool ohneSignaturen) const {
  // umbau alone is enough for an order to work on the form, while geaendert counts only together
  // with a barcode.
  bool umbau = ohneSignaturen, geaendert = false, barcodes = false;
  const std::vector<FormFeldPtr> alle = felderVon(seiten);
  // Codes must not go on telling what was deleted; one that held nothing else stays.
  const auto codeVeraltet = [&](const FormFeld& code) {
    // A code is out of date if it has no source, if its mark differs from that of its source, or
    // if kuerzen is set for the whole document and it holds more than blanks.
    return !code.quelle || barcodeMarke(code) != barcodeMarke(*code.quelle) ||
           (f.kuerzen && !f.auszug && !getrimmt(barcodeInhalt(alle, code)).empty());
  };
  SeitenListe alte;
  for (size_t i = 0; i < seiten.size(); ++i) {
    // Values are filled in only on pages that the opened file has; incoming pages bring theirs in
    // the file written for them.
    if (f.folge[i] >= 0) alte.push_back(seiten[i]);
    geaendert = geaendert || !seiten[i]->entfernteFelder.empty();
    for (const FormFeldPtr& feld : seiten[i]->felder) {
      // Typed text needs no umbau, but a changed choice or image does. An incoming page asks for
      // it only if it has a field.
      umbau = umbau || f.folge[i] < 0 || feld->neu || feld->umgebaut ||
              (feld->geaendert() && (feld->istAuswahl() || feld->typ == FeldTyp::bild));
      geaendert = geaendert || feld->geaendert();
      if (feld->typ != FeldTyp::barcode) continue;
      barcodes = true;
      geaendert = geaendert || codeVeraltet(*feld);
    }
  }
  f.zeichnung.werte = fuellWerte(alte);
  // Without the order only the values are written. With a barcode any change is enough, since its
  // content is made from other fields.
  if (!umbau && !(barcodes && geaendert)) return;
  AcroFormAuftrag& formular = f.zeichnung.formular.emplace(formularAuftrag(seiten, ohneSignaturen));
  formular.bestand = true;
  for (const int k : f.folge) formular.seiten.push_back(SeitenHerkunft{.quelle = k < 0});
}

void PdfBearbeitung::Innen::angabenPlanen(Fortschreibung& f, const SeitenListe& seiten, const Gelesenes& datei,
                                          bool auszug) const {
  Beschriftungen beschriftungen;
  for (const SeitenEintragPtr& e : seiten) beschriftungen.push_back(e->beschriftung);
  // An unset member means no change to uebertritt, so the labels are set only when they differ.
  if (beschriftungen != datei.beschriftungen) f.beschriftungen = bereicheAus(beschriftungen);

  FormularSkripte jetzt{skripte, b.rechenfolge()};
  if (auszug && std::ranges::all_of(seiten, [](const auto& e) { return e->felder.empty(); })) jetzt = {};  // for a form
  // A total that was deleted and drawn anew under its name has lost its place in the file's order.
  const bool neueSumme = std::ranges::any_of(
      felderVon(seiten), [](const FormFeldPtr& f) { return f->neu && (f->berechnung || f->fremdeRechnung); });
  // Equal scripts are not enough to leave the entry alone: fields on incoming pages are new
  // objects, even under the same names.
  if (jetzt != datei.skripte || !f.neue.empty() || neueSumme) f.skripte = std::move(jetzt);
  // A script that is gone or reads differently sets ganz; one that was only added does not.
  for (const auto& [name, js] : datei.skripte.js) {
    const auto neu = skripte.find(name);
    f.ganz = f.ganz || neu == skripte.end() || neu->second != js;
  }
  f.tabReihenfolge = tabReihenfolge;
  f.uebergang = seitenuebergang;
  f.alteMetadaten = datei.metadaten;
  f.metadaten = b.metadaten;
  f.lesehilfe = lesehilfe;
  if (auszug && seiten.size() < eintraege->size()) {  // they speak of the whole document, and may name others in it
    for (const char* desGanzen : {"Title", "Subject", "Keywords"}) f.metadaten.erase(desGanzen);
    f.lesehilfe.titelAnzeigen = false;
  }
  // Runs after an excerpt has lost its entries, so these count as gone. An old value that was
  // changed or removed sets ganz, an added one does not.
  for (const auto& [schluessel, wert] : f.alteMetadaten) {
    const auto neu = f.metadaten.find(schluessel);
    f.ganz = f.ganz || neu == f.metadaten.end() || neu->second != wert;
  }
  f.felderBeschriften = felderBeschriften;
  f.alteEbenen = datei.ebenen;
  f.ebenen = ebenen;

  const auto hat = [](const std::vector<AnhangPtr>& liste, const AnhangPtr& a) {
    return std::ranges::find(liste, a) != liste.end();
  };
  // Turns sheets into present page positions. A sheet whose page was deleted gives none.
  const auto stellen = [&](const std::set<int64_t>& blaetter) {
    std::set<int> aus;
    for (size_t i = 0; i < seiten.size(); ++i)
      if (blaetter.contains(seiten[i]->blatt)) aus.insert(int(i));
    return aus;
  };
  // Attachments that hang on a page are left out here and below. An excerpt takes none of the
  // others along.
  for (const AnhangPtr& a : datei.anhaenge)
    if (!a->seite && (auszug || !hat(anhaenge, a))) f.entfernteAnhaenge.insert(a->stelle);
  for (const AnhangPtr& a : anhaenge)
    if (!a->seite && !auszug && !hat(datei.anhaenge, a)) {
      const auto woher = std::ranges::find_if(quellDaten, [&](const auto& q) { return hat(q.second.anhaenge, a); });
      f.neueAnhaenge.push_back({a->name, a->beschreibung, a->daten});
      // An attachment that no source lists has only its bytes; the others also name their file and
      // their object in it.
      if (woher == quellDaten.end()) continue;
      f.neueAnhaenge.back().quelle = woher->second.datei;
      f.neueAnhaenge.back().stelle = a->stelle;
      const Quelle& daten = woher->second;
      const auto gebunden = daten.datei ? seitenDerDateien(*daten.datei) : std::map<int, std::set<int>>();
      const auto nurZu = gebunden.find(a->stelle);  // it was a bundle itself
      // If the source ties the attachment to certain pages, only those count, otherwise all pages
      // of that source. They are looked up by blatt, since pages may have been moved or deleted
      // meanwhile.
      std::set<int64_t> blaetter;
      for (size_t i = 0; i < daten.geladen.size(); ++i)
        if (nurZu == gebunden.end() || nurZu->second.contains(int(i))) blaetter.insert(daten.geladen[i]->blatt);
      f.neueAnhaenge.back().seiten = stellen(blaetter);
    }
  for (const Beilage& x : beilagen)  // they come in once more, with their pages
    if (x.neu && !auszug && hat(anhaenge, x.anhang) && hat(datei.anhaenge, x.anhang)) {
      const Anhang& a = *x.anhang;
      // Removed and added in one go, the attachment is written again with the present page
      // positions.
      f.entfernteAnhaenge.insert(a.stelle);
      f.neueAnhaenge.push_back(
          {a.name, a.beschreibung, a.daten, quellDaten.at(quellen.front()).datei, a.stelle, stellen(x.blaetter)});
    }
  f.ohneAngaben = ohneAngaben;
  f.ohneAktionsSkripte = ohneAktionsSkripte;
  f.ohneZuordnungen = ohneZuordnungen;
  f.ohneLeereEbenen = ohneLeereEbenen;
  f.getilgt = getilgt;
  // Each of these removes or replaces something that the file holds, so the old state cannot be
  // kept.
  f.ganz = f.ganz || !f.entfernteAnhaenge.empty() || signaturenEntfernen || ohneAngaben || ohneAktionsSkripte ||
           ohneZuordnungen || ohneLeereEbenen || !getilgt.empty() || umbenannt(ebenen);
}

void PdfBearbeitung::Innen::lesezeichenPlanen(Fortschreibung& f, const SeitenListe& seiten,
                                              const Gelesenes& datei) const {
  // A null list plans nothing and leaves the bookmarks in the file alone.
  if (!lesezeichen) return;
  const SeitenOrte orte(seiten);
  std::map<int, const Lesezeichen*> gelesene;
  if (datei.lesezeichen)
    for (const Lesezeichen& l : *datei.lesezeichen) gelesene[l.objekt] = &l;
  // Object 0 is never in use in a PDF, so a bookmark with this number has no object to keep.
  gelesene.erase(0);
  // Whether the page is the object in the file that the bookmark names already.
  const auto dieselbe = [&](const SeitenZiel& ziel, int ort) {
    const int k = f.folge[size_t(ort)];
    // Page numbers in ziel begin with 1, those in f.folge with 0. A folge of -2 means f.neue[1];
    // if that replaces index 4, a bookmark with ziel.seite 5 still names the same object.
    return (k >= 0 ? k : f.neue[size_t(-k - 1)].ersetzt.value_or(-1)) == ziel.seite - 1;
  };
  std::vector<LesezeichenEintrag> aus;
  bool anders = !datei.lesezeichen || *lesezeichen != *datei.lesezeichen;
  const auto ohneSeite = [&](const Lesezeichen& l) { return !f.auszug && quelleDa(l.ziel.dokument); };
  for (const Zeichenort& hier : zeichenOrte(*lesezeichen, orte, ohneSeite)) {
    const Lesezeichen& l = (*lesezeichen)[hier.stelle];
    const std::optional<int> ort = hier.seite;
    LesezeichenEintrag e{l.titel, l.tiefe, ort.value_or(-1), hier.oben, hier.links,
                         l.farbe, l.fett,  l.kursiv,         l.offen,   l.aktion};
    if (const auto alt = gelesene.find(l.objekt); alt != gelesene.end()) {
      const Lesezeichen& a = *alt->second;
      e.objekt = l.objekt;
      // If this holds, the bookmark can keep its destination. The height is compared as
      // zeichenOrte gives it, and a bookmark without a position passes only if it names no page at
      // all.
      e.zielBleibt = a.ziel == l.ziel && a.oben == e.oben && a.aktion == l.aktion &&
                     (ort ? dieselbe(l.ziel, *ort) : !l.hatSeite());
      anders = anders || !e.zielBleibt;
      // What is found is struck off, so gelesene ends up with the bookmarks that are gone.
      gelesene.erase(alt);
    }
    aus.push_back(std::move(e));
  }
  // With nothing to write f.lesezeichen stays unset, which uebertritt reads as no change.
  if (!anders && gelesene.empty()) return;
  f.ganz = f.ganz || !gelesene.empty();
  f.lesezeichen = std::move(aus);
}

// Measurements carry their scale, and the next reader has it from them: it is no reason to break a signature.
bool PdfBearbeitung::Innen::ausMessungen(const SeitenEintrag& e) const {
  // Starts from the ranges that were read, completes them from the present annotations and
  // compares. If they are equal, nobody has changed the ranges apart from measuring. Works only
  // for pages of the opened file, the ones for which seitePlanen fills f.messbereiche.
  std::vector<Messbereich> bereiche =
      quellDaten.at(quellen.front()).geladen.at(size_t(e.seite->pageNumber() - 1))->messbereiche;
  massstabErgaenzen(bereiche, e.anmerkungen);
  return bereiche == e.messbereiche;
}

SeitenListe PdfBearbeitung::Innen::planen(Fortschreibung& f, const SeitenListe& seiten, const Sicherung& s,
                                          SeitenListe& neuerInhalt) {
  // The order counts: felderPlanen reads f.folge, f.kuerzen and f.auszug, and angabenPlanen reads
  // f.neue, so seitenPlanen goes before both. Bookmarks are left to the callers, because the list
  // may have to be read first.
  f.datei = quellDaten.at(quellen.front()).datei;
  f.schutz = neuerSchutz(s);
  f.zeichnung.schrift = s.schrift;
  f.auszug = s.auszug;
  // The form for somebody else is theirs to sign: nobody's name stands in it.
  const bool signiert = (s.fuerAndere || buendel) && !signaturNamen(*f.datei).empty();
  const bool fremdSigniert = s.fuerAndere && signiert;
  f.abgeloest = s.auszug || (buendel && signiert);
  f.ganz = s.auszug || signiert;
  f.sortieren = s.auszug || geschwaerzt || ohneAngaben;
  // Taken before seitenPlanen, which may set sortieren for pages that are gone or replaced; that
  // alone does not make this a file for others.
  f.fuerAndere = f.sortieren || s.fuerAndere;
  SeitenListe neue = seitenPlanen(f, seiten, neuerInhalt);
  // Only while there are signatures to keep: ranges that follow from the measurements are dropped
  // from the plan, or uebertritt would count them as new content. m.first is the present position
  // of the page.
  if (!f.messbereiche.empty() && !f.ganz && !signaturenEntfernen && !signaturNamen(*f.datei).empty())
    std::erase_if(f.messbereiche, [&](const auto& m) { return ausMessungen(*seiten[size_t(m.first)]); });
  felderPlanen(f, seiten, signaturenEntfernen || fremdSigniert);
  angabenPlanen(f, seiten, gelesen, s.auszug);
  return neue;
}

bool PdfBearbeitung::behaeltFruehereStaende() { return _i->behieltAltes(); }

// Plans a save as a trial and throws the plan away. The answer is yes if nothing in it sets ganz
// and the file has more than one state.
bool PdfBearbeitung::Innen::behieltAltes() {
  if (!fortschreibbar()) return false;
  Fortschreibung f;
  SeitenListe neuerInhalt;
  planen(f, *eintraege, {}, neuerInhalt);
  return !f.ganz && f.datei->mehrereStaende();
}

// The levels are those of a PDF certification: 1 allows no change, 2 filling in forms, 3 comments
// as well. At 2 a new value passes and a comment does not. Changes to pages, content and document
// data count at each level.
bool uebertritt(const Fortschreibung& f, int erlaubt) {
  // The pages are untouched only if folge reads 0, 1, 2 and so on to the last page of the file; 0,
  // 2, 1 or an incoming -1 is a change.
  bool seiten = f.folge.size() != f.datei->seitenNummern().size();
  for (size_t i = 0; i < f.folge.size(); ++i) seiten = seiten || f.folge[i] != int(i);
  const bool inhalt = seiten || !f.drehung.empty() || !f.neuerInhalt.empty() || !f.zeichnung.neueFelder.empty() ||
                      !f.messbereiche.empty() || !f.neueAnhaenge.empty();
  const bool angaben = f.lesezeichen || f.skripte || f.tabReihenfolge || f.uebergang || f.beschriftungen ||
                       f.metadaten != f.alteMetadaten || f.ebenen != f.alteEbenen;
  const bool kommentare = !f.bestand.empty() || !f.blaetter.empty();
  const bool werte = !f.zeichnung.werte.empty() || f.zeichnung.formular;
  return inhalt || angaben || (kommentare && erlaubt < 3) || (werte && erlaubt < 2);
}

// Asks the protection about a sample dictionary with the type of embedded files, as a PDF can have
// its own encryption rule for attachments. Without a file or protection nothing is locked.
bool PdfBearbeitung::Innen::anhaengeVerschlossen() const {
  const auto& datei = quellen.empty() ? nullptr : quellDaten.at(quellen.front()).datei;
  return datei && datei->schutz() && !datei->schutz()->lesbar(PdfWert::aus("<< /Type /EmbeddedFile >>"));
}

std::vector<std::string> PdfBearbeitung::unspeicherbares() const {
  if (!_i->fortschreibbar()) return _i->nurInDerDatei;
  // Attachments that cannot be read cannot be encrypted anew, so they are named only when a
  // protection is set that is not the file's own.
  const bool andererSchutz = _i->schutz && !_i->dateiSchutz;
  return andererSchutz && _i->anhaengeVerschlossen() ? std::vector<std::string>{std::string(trSpaeter("Anhänge"))}
                                                     : std::vector<std::string>();
}

namespace {

// More than filled in.
bool felderUmgebaut(const SeitenEintragPtr& seite) {
  // New fields are left out, because uebertritt already sees them in neueFelder.
  const auto umgebaut = [](const FormFeldPtr& f) { return !f->neu && (f->umgebaut || f->bewegt()); };
  return !seite->entfernteFelder.empty() || std::ranges::any_of(seite->felder, umgebaut);
}

}  // namespace

std::vector<std::string> PdfBearbeitung::gebrocheneSignaturen() {
  if (!_i->fortschreibbar() || _i->signaturenEntfernen || _i->buendel) return {};
  // A trial as in behieltAltes, but with the bookmarks, since a change to them counts in
  // uebertritt too.
  Fortschreibung f;
  SeitenListe neuerInhalt;
  _i->planen(f, eintraege(), {}, neuerInhalt);
  _i->lesezeichenPlanen(f, eintraege(), _i->gelesen);
  const std::vector<std::string> namen = signaturNamen(*f.datei);
  if (namen.empty()) return {};
  // If all signatures are broken already, there is nothing left to lose. A single one that still
  // holds is enough to go on.
  const auto gebrochen = [&](const UnterschriebenesFeld& u) { return signaturGebrochen(*f.datei, u.feld["/V"]); };
  if (std::ranges::all_of(unterschriebeneFelder(*f.datei), gebrochen)) return {};
  constexpr int kommentareErlaubt = 3;
  // Without a certification filling in and commenting are allowed, as at level 3.
  const int erlaubt = zertifizierung(*f.datei).value_or(kommentareErlaubt);
  const bool bricht = f.ganz || f.schutz != f.datei->schutz() || _i->staende.lesehilfe > 0 || uebertritt(f, erlaubt) ||
                      std::ranges::any_of(eintraege(), felderUmgebaut);
  // The state is remembered even when the names are withheld because the document was already
  // saved with broken signatures.
  _i->bruch = bricht ? std::optional(speicherstand()) : std::nullopt;
  return bricht && !_i->gebrochenGespeichert ? namen : std::vector<std::string>();
}

namespace {

// Gives the bytes of a PDF with one sheet for each entry in f->blaetter, or no bytes if there is
// none. The plan is shared, so it lives on while the coroutine waits.
Aufgabe<Bytes> blaetterZeichnen(std::shared_ptr<const Fortschreibung> f) {
  if (f->blaetter.empty()) co_return Bytes();
  const std::vector<Blatt> blaetter = co_await imHintergrund([f] { return blaetterVon(*f); });
  const std::shared_ptr<PdfDocument> neu = co_await PdfDocument::createNew();
  co_await neu->useNativeDocumentHandle([blaetter](FPDF_DOCUMENT d) {
    for (size_t i = 0; i < blaetter.size(); ++i) {
      const PdfRechteck& b = blaetter[i].box;
      // The index must be the sheet number under which the drawing is kept. The sheet gets the
      // page's whole box, so that coordinates fit on both: from 10, 20 to 605, 862 it is 595 by
      // 842, and without the media box its origin would be 0, 0 and all would come over shifted.
      const SeitenGriff seite(FPDFPage_New(d, int(i), b.breite(), b.hoehe()));
      if (!seite) throw ZustandFehler(tr("PDF ließ sich nicht speichern"));
      FPDFPage_SetMediaBox(seite.get(), float(b.links), float(b.unten), float(b.rechts), float(b.oben));
      FPDFPage_SetRotation(seite.get(), blaetter[i].drehung);
    }
  });
  const Zeichnung& z = f->zeichnung;
  if (!z.anmerkungen.empty()) co_await anmerkungenInDokument(neu, z.anmerkungen, z.schrift, z.beantwortet);
  co_await formularVorbereiten(neu, z.neueFelder, {}, {});
  Bytes pdf = co_await neu->useNativeDocumentHandle([](FPDF_DOCUMENT d) { return dokumentBytes(d); });
  // pdf holds the bytes already, so nobody has to wait for the document to close.
  starten(neu->dispose());  // meanwhile the passes begin
  co_return pdf;
}

}  // namespace

// As a file of their own, from which they come over.
Aufgabe<Bytes> PdfBearbeitung::Innen::neueSeitenSchreiben(SeitenListe neue, SeitenStand stand,
                                                          std::shared_ptr<Fortschreibung> f, Sicherung s) {
  SchreibOptionen o{.dokument = stand,
                    .gezaehlt = s.gezaehlt,
                    .fuerDatei = true,
                    .schrift = f->zeichnung.schrift,
                    .hinweis = std::move(s.hinweis)};
  // An index means the same page in neue and f->neue, as seitenPlanen fills both in one order.
  // This must come before neue is moved into schreiben.
  for (size_t i = 0; i < neue.size(); ++i)
    if (f->neue[i].ersetzt && !f->neue[i].fremd) o.ohneTags.insert(int(i));  // the old ones stay
  std::vector<int64_t> linkSeiten;
  // The callback writes into a local variable, which lives in the coroutine's frame and is still
  // there while schreiben runs.
  o.linkSeiten = [&](std::vector<int64_t> seiten) { linkSeiten = std::move(seiten); };
  Bytes pdf = co_await schreiben(std::make_shared<const SeitenListe>(std::move(neue)), std::move(o));
  const auto orte = linkOrte(b, *stand);
  // A page that is not in the document gets an empty entry instead of being skipped, so the
  // positions in the list still fit.
  for (const int64_t kennung : linkSeiten) {
    const auto ort = orte.find(kennung);
    f->linkSeiten.push_back(ort == orte.end() ? std::nullopt : std::optional(size_t(ort->second)));
  }
  const Seitenteile teile = b.seitenteile(*stand);
  const std::vector<int64_t>& kennungen = quellDaten.at(quellen.front()).kennungen;
  // Parts are found by the identifier of an old page and stored under its index in the file,
  // together with the present position of the page that has them.
  for (size_t k = 0; k < kennungen.size(); ++k)
    if (const auto hier = teile.nachSeite.find(kennungen[k]); hier != teile.nachSeite.end())
      for (const Seitenteil& t : hier->second) f->teile[int(k)].emplace_back(t, size_t(orte.at(t.kennung)));
  co_return pdf;
}

namespace {

Aufgabe<Bytes> gezeichnet(SeitenListe seiten, InhaltAuftrag auftrag, std::function<void(std::string)> hinweis) {
  // Copies the pages into a document of their own and writes the new content into its bytes. The
  // first of seiten is page 0 there, so auftrag has to count in the same way.
  std::vector<PdfPagePtr> blaetter;
  for (const SeitenEintragPtr& e : seiten) blaetter.push_back(e->seite);
  const std::shared_ptr<PdfDocument> neu = co_await PdfDocument::createNew();
  neu->setPages(blaetter);
  Bytes pdf = co_await neu->encodePdf();
  co_await neu->dispose();
  co_await strukturenLesen(auftrag, std::move(blaetter));
  InhaltErgebnis ergebnis = co_await seitenInhaltSchreiben(std::move(pdf), std::move(auftrag));
  for (const std::string& h : ergebnis.hinweise)
    if (hinweis) hinweis(h);
  co_return std::move(ergebnis.pdf);
}

// The order for one of its pages alone.
InhaltAuftrag nurSeite(const InhaltAuftrag& alle, int i) {
  // The page will be the only one in its document, so its entries move to key 0. For i = 3 the
  // texts under 3 come to stand under 0, while nummern keeps the number from position 3 and ebenen
  // is taken whole.
  InhaltAuftrag aus;
  const auto nehmen = [i](const auto& von, auto& nach) {
    if (const auto da = von.find(i); da != von.end()) nach.emplace(0, da->second);
  };
  nehmen(alle.seitenTexte, aus.seitenTexte);
  nehmen(alle.texte, aus.texte);
  nehmen(alle.zusaetze, aus.zusaetze);
  nehmen(alle.belegt, aus.belegt);
  nehmen(alle.ocr, aus.ocr);
  aus.ebenen = alle.ebenen;
  aus.nummern = {alle.nummern.at(size_t(i))};
  return aus;
}

// One page that cannot be painted anew does not stop the save: it stays as it stood.
Aufgabe<std::vector<Seiteninhalt>> inhaltZeichnen(SeitenListe seiten, InhaltAuftrag auftrag,
                                                  std::shared_ptr<const Fortschreibung> f,
                                                  std::function<void(std::string)> hinweis) {
  std::vector<Seiteninhalt> aus;
  bool misslungen = false;
  try {
    // All pages are tried in one go first. Nothing is appended until the wait is over, so a
    // failure leaves aus empty and the second try cannot double a page.
    aus.push_back({f->neuerInhalt, co_await gezeichnet(seiten, auftrag, hinweis)});
  } catch (const std::exception& fehler) {
    FehlerProtokoll::schreiben(fehler.what(), "Speichern");
    // co_await is not allowed in a catch block, so the second try has to wait for this flag.
    misslungen = true;
  }
  for (size_t i = 0; misslungen && i < seiten.size(); ++i) {
    try {
      // Each result names its own page, and one that fails again is left out of aus.
      aus.push_back({{f->neuerInhalt[i]}, co_await gezeichnet({seiten[i]}, nurSeite(auftrag, int(i)), hinweis)});
    } catch (const std::exception& fehler) {
      if (!hinweis) throw;  // nobody would hear what is missing
      FehlerProtokoll::schreiben(fehler.what(), "Speichern");
      hinweis(tr("Beim Speichern nicht übernommen: {0}", {tr("Seite {0}", {std::to_string(auftrag.nummern.at(i))})}));
    }
  }
  co_return aus;
}

}  // namespace

// The opened file with its pages as they are now.
Aufgabe<std::shared_ptr<PdfRoh>> PdfBearbeitung::Innen::fortschreiben(std::shared_ptr<Fortschreibung> f,
                                                                      SeitenStand stand, Sicherung s,
                                                                      Hinweise hinweise) {
  // stand is a parameter and lives in the coroutine's frame, so this reference holds over all the
  // waits.
  const SeitenListe& seiten = *stand;
  SeitenListe neuerInhalt;
  const SeitenListe neue = planen(*f, seiten, s, neuerInhalt);
  InhaltAuftrag inhalt = inhaltAuftrag(neuerInhalt, s.gezaehlt ? *s.gezaehlt : seiten, {.schrift = s.schrift}, b);
  inhalt.ebenen = ebenen;
  Zuarbeit z;
  // This also fills f->linkSeiten and f->teile, so it has to be done before seitenFortschreiben
  // gets the plan.
  if (!neue.empty()) z.neueDatei = co_await neueSeitenSchreiben(neue, stand, f, s);
  if (f->ganz || !neue.empty()) co_await b.lesezeichen();  // those of pages that are gone have to go
  // Comes after the reading above, as a list that is still null would plan nothing.
  lesezeichenPlanen(*f, seiten, gelesen);
  if (!neuerInhalt.empty()) z.inhalt = co_await inhaltZeichnen(neuerInhalt, inhalt, f, s.hinweis);
  z.blaetter = co_await blaetterZeichnen(f);
  const auto roh = std::make_shared<PdfRoh>(f->datei);
  co_await imHintergrund([f, z, roh, hinweise] {
    seitenFortschreiben(*roh, *f, z, *hinweise);
    return true;
  });
  // Values are filled in last, when the pages and fields in roh are as planned.
  co_await formularAusfuellen(roh, f->zeichnung.werte);
  co_return roh;
}

// Only the engine can read the opened file, as when it is encrypted in a way of its own: its pages go into a new one.
Aufgabe<std::shared_ptr<PdfRoh>> PdfBearbeitung::Innen::vonVorn(std::shared_ptr<Fortschreibung> f, SeitenStand stand,
                                                                Sicherung s) {
  // planen is left out, as there is no readable file to compare with. f.folge and f.neue stay
  // empty, and the empty Gelesenes makes what the document has count as new.
  f->schutz = neuerSchutz(s);
  angabenPlanen(*f, *stand, {}, s.auszug);
  f->ganz = true;
  const Bytes pdf = co_await schreiben(stand, {.gezaehlt = s.gezaehlt, .schrift = s.schrift, .hinweis = s.hinweis});
  co_await b.lesezeichen();
  lesezeichenPlanen(*f, *stand, {});
  // From here on the file just written stands in for the opened one, so sichern can go on in the
  // same way for both.
  f->datei = co_await imHintergrund([pdf] { return std::make_shared<const PdfDatei>(pdf); });
  const auto roh = std::make_shared<PdfRoh>(f->datei);
  roh->infoSetzen({});
  co_return roh;
}

Aufgabe<Bytes> PdfBearbeitung::Innen::sichern(SeitenStand stand, Sicherung s) {
  festgehalten.push_back(stand);
  ebenenErgaenzen(*stand);
  // These tables are keyed by weak pointers. Entries whose object is gone are dropped before each
  // save, or they would pile up.
  std::erase_if(stempel, [](const auto& s) { return s.first.expired(); });
  std::erase_if(erben, [](const auto& s) { return s.first.expired(); });
  std::erase_if(namen, [](const auto& s) { return s.first.expired(); });
  // Everything that the document may change while this runs is taken first.
  const auto f = std::make_shared<Fortschreibung>();
  const auto hinweise = std::make_shared<std::vector<std::string>>();
  auto roh = co_await (fortschreibbar() ? fortschreiben(f, stand, s, hinweise) : vonVorn(f, stand, s));
  // The bytes are made only after the data of the whole document are in roh. Hints go into the
  // shared list, as the work runs in the background.
  Bytes fertig = co_await imHintergrund([f, roh, hinweise] {
    dokumentFortschreiben(*roh, *f, *hinweise);
    return dateiSchreiben(*roh, *f);
  });
  const PdfWert info = roh->dict(roh->trailer()["/Info"]);
  // A file that was no archive has nothing to lose, so this is true only if the opened one was and
  // the saved one is not.
  archivVerloren = istArchiv(*f->datei) && !istArchiv(*roh);
  if (std::string ebenen = s.auszug ? ebenenHinweis(ebenenAus(*roh)) : ""; !ebenen.empty())
    hinweise->push_back(std::move(ebenen));  // it has those of its pages
  // Keeps both entries as the finished file has them, and only if they are strings.
  geschrieben.clear();
  for (const char* k : {"Producer", "ModDate"})
    if (const PdfWert w = roh->wert(info, std::string("/") + k); w.istZeichenkette()) geschrieben[k] = w.text();
  // The lines above still read from roh, so it is handed over only now.
  inArbeiter([roh = std::move(roh)]() mutable { roh.reset(); });  // nobody need wait until all of it is freed
  // Hints are passed on when the bytes are ready, and only if somebody listens.
  for (const std::string& h : *hinweise)
    if (s.hinweis) s.hinweis(h);
  co_return fertig;
}

}  // namespace ostrel
