/*
 * Gathers places that tell a searched text or pattern, marks them for redaction, applies the
 * marks, and then cleans out what still tells the redacted texts elsewhere in the document. Both
 * searches fill one map of rectangles by page, first from the page text, then from fields,
 * comments and image texts; vormerken() turns that map into annotations. Applying leaves the
 * redacted texts in e->geschwaerzt, from which geaendert() makes entries that follow undo and
 * redo. The clean-up and the hint on saving read these entries through geschwaerzteTexte(). Much
 * of this is awaited, so the code checks after waits that the document is still shown and, before
 * marking, that its pages are still the same.
 */
#include "widgets/schutz/schwaerz_befehle.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "betrachter/textsuche.h"
#include "data/dokument/angaben.h"
#include "data/dokument/nummernname.h"
#include "data/dokument/schwaerz_muster.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/verdecktes.h"
#include "grund/schreibweisen.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/kern/geschwaerztes.h"
#include "widgets/kern/seitenhinweise.h"
#include "widgets/schutz/schwaerz_dialoge.h"
#include "widgets/seiten/seiten_wahl.h"

namespace ostrel {
namespace {

using Flaechen = std::map<int, std::vector<PdfRechteck>>;

// A mark is an annotation like others, with the corners of the rectangle as its points; the page
// content stays as it is until anwenden().
AnmerkungPtr vormerkung(const PdfRechteck& r) {
  const auto ecken = r.ecken();
  return neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {ecken.begin(), ecken.end()}});
}

// The hint takes precedence; the name of the field serves only where the hint is empty.
std::u16string titelVon(const FormFeld& f) { return zuUtf16(f.hinweis.empty() ? f.name : f.hinweis); }

// The number of a donor is no area code for the blood group beside it.
bool andereNummer(const FormFeld& f) {
  // Kept in a variable because the view below may point into it; a temporary would be gone by
  // then.
  const std::u16string titel = titelVon(f);
  const std::u16string_view name = nummernname(titel);
  // A field without such a name raises no objection: only a name other than Telefon rules a
  // telephone number out.
  return !name.empty() && name != u"Telefon";
}

// Their text stands on the page itself, not in a window beside it.
bool textAufSeite(AnmerkungsArt art) {
  using enum AnmerkungsArt;
  return art == text || art == textkasten || art == legende || art == stempel;
}

// Either reading of an image text, dicht or getrennt, is enough for a hit, and then its whole
// place is marked. The map is held by reference across the wait, so it must outlive the task; both
// callers await it at once.
Aufgabe<> bildtexteDazu(EditorPtr e, Flaechen& flaechen, std::function<bool(const std::string&)> trifft) {
  constexpr double gleich = 0.5;  // points
  for (const Bildtext& b : co_await gezeigteBildtexte(e)) {
    if (!trifft(b.dicht) && !trifft(b.getrennt)) continue;
    std::vector<PdfRechteck>& hier = flaechen[b.seite];
    // Rectangles that differ by no more than the tolerance count as one, so a place that the page
    // text has already given is not marked twice.
    if (std::ranges::none_of(hier, [&](const PdfRechteck& r) { return r.ungefaehr(b.ort, gleich); }))
      hier.push_back(b.ort);
  }
}

// Forms have a box for each group of an account, or for each of its digits, and for day, month and year: no two of them
// tell it. Answers the pages of accounts that may be mistyped.
std::set<int> inKaestenVormerken(const EditorPtr& e, const std::set<SchwaerzMuster>& muster, Flaechen& flaechen) {
  // Neighbouring boxes are joined to one row with a space between them, and the row is searched as
  // a whole. Boxes "12", "03" and "1985" give "12 03 1985" with the ranges 0-2, 3-5 and 6-10, by
  // which a hit finds its way back to its boxes.
  constexpr auto GANZ = 16;  // digits
  const auto ziffer = [](char16_t z) { return z >= u'0' && z <= u'9'; };
  std::set<int> verschrieben;
  struct Kasten {
    TextStelle stelle;
    PdfRechteck ort;
  };
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    std::u16string reihe;
    std::vector<Kasten> kaesten;
    // Closes a row: searches it, marks the boxes that were hit and empties it for the next. The
    // account comes before the date because the date step writes dots over the spaces of the same
    // row.
    const auto fertig = [&] {
      std::vector<TextStelle> stellen;
      if (muster.contains(SchwaerzMuster::iban)) {
        stellen = musterBereiche(reihe, {.muster = {SchwaerzMuster::iban}});
        // Only where no proper account is found is the looser search tried. What it finds with at
        // least 16 digits is not marked; its page is merely reported.
        if (stellen.empty())
          for (const TextStelle& s : musterBereiche(reihe, {.muster = {SchwaerzMuster::iban}, .erkannt = true}))
            if (std::ranges::count_if(reihe.substr(s.von, s.bis - s.von), ziffer) >= GANZ) verschrieben.insert(i);
      }
      if (muster.contains(SchwaerzMuster::datum)) {
        // The separator before each box becomes a dot, so "12 03 1985" is searched as
        // "12.03.1985". One character replaces another, so the ranges stay valid. The first box
        // starts at 0 and has no separator, and the test keeps the index from going below zero.
        for (const Kasten& k : kaesten)
          if (k.stelle.von > 0) reihe[k.stelle.von - 1] = u'.';
        std::ranges::copy(musterBereiche(reihe, {.muster = {SchwaerzMuster::datum}}), std::back_inserter(stellen));
      }
      // Ranges are half open, so a hit from 0 to 10 touches all three boxes of the date above. A
      // box is marked whole even if the hit covers part of it. The exact comparison suffices for
      // doubles, since danebenVormerken() enters the same rectangle of a field.
      for (const TextStelle& s : stellen)
        for (const Kasten& k : kaesten)
          if (k.stelle.von < s.bis && s.von < k.stelle.bis && !std::ranges::count(flaechen[i], k.ort))
            flaechen[i].push_back(k.ort);
      reihe.clear();
      kaesten.clear();
    };
    for (const FormFeldPtr& f : e->eintrag(i)->felder) {
      // Empty boxes are passed over without closing the row; the next filled one is measured
      // against the last filled one.
      const std::u16string text = zuUtf16(verbunden(gesagtesVon(*f).gezeigt, " "));
      if (text.empty()) continue;
      const PdfRechteck& r = f->rechteck;
      if (!kaesten.empty()) {
        const PdfRechteck& davor = kaesten.back().ort;
        // Boxes belong together when their centres differ in height by less than half a box and
        // the gap is less than one box height. With boxes 12 points high that is under 6 points up
        // or down and under 12 points sideways. The order of the field list must follow the row
        // from left to right.
        const bool daneben = std::fabs(r.mitte().y - davor.mitte().y) < r.hoehe() / 2 &&
                             std::fabs(r.links - davor.rechts) < r.hoehe();  // no label stands between them
        if (!daneben) fertig();
      }
      // The space goes in before the range is taken, so that the range covers the box's own text
      // and the place just before it is the separator which the date step overwrites.
      if (!reihe.empty()) reihe += u' ';
      kaesten.push_back({{reihe.size(), reihe.size() + text.size()}, r});
      reihe += text;
    }
    // The last row has no box after it that would close it.
    fertig();
  }
  return verschrieben;
}

std::string neben(const SchwaerzBefehle::Daneben& d) {
  return aufSeiten(trSpaeter("Auch Kommentare enthalten Treffer: Seite {0}"), d.kommentare) +
         aufSeiten(trSpaeter("Treffer in Auswahllisten, Vorgaben und Hinweisen von Formularfeldern entfernt "
                             "\"Dokument bereinigen\": Seite {0}"),
                   d.felder);
}
std::string nurNeben(const std::vector<std::string>& orte) {
  return orte.empty() ? tr("Keine Treffer gefunden")
                      : tr("Auf den Seiten keine Treffer, aber in: {0}. \"Dokument bereinigen\" entfernt sie dort",
                           {verbunden(orte, ", ")});
}
// The separator comes with the sentence, so an empty one leaves no stray full stop in the joined
// message.
std::string danach(const std::string& satz) { return satz.empty() ? "" : ". " + satz; }
std::string inDateianhaengen(const Anhangfunde& funde) {
  return danach(funde.mit.empty() ? "" : tr("Auch Dateianhänge enthalten Treffer: {0}", {aufgezaehlt(funde.mit)})) +
         danach(ungeleseneAnhaenge(funde.ungelesen));
}
std::string fruehereStaende(PdfBearbeitung& b) {  // a redaction would have removed them
  return !b.behaeltFruehereStaende() ? ""
                                     : ". " + tr("Frühere Stände der Datei wurden nicht durchsucht. \"Dokument "
                                                 "bereinigen\" entfernt sie");
}
std::string andereAkzente(const std::set<int>& seiten) {
  return aufSeiten(trSpaeter("Ähnlich geschrieben und nicht vorgemerkt: Seite {0}"), seiten);
}

}  // namespace

void SchwaerzBefehle::start() {
  // The editor is a parameter, not a capture, so it lives in the coroutine itself and does not
  // hang on the lifetime of the lambda.
  const auto hinweis = [](EditorPtr e) -> Aufgabe<std::string> {
    const auto ich = e->teil<SchwaerzBefehle>();  // gone with its tab, which files that are being written outlast
    if (!ich) co_return "";
    co_return co_await ich->nochDa();
  };
  // Captures nothing and looks the part up in the editor it is given, so it answers for whichever
  // document is asked about, and with false when the part is gone.
  bereinigenLassen = [](EditorPtr e) -> Aufgabe<bool> {
    const auto ich = e->teil<SchwaerzBefehle>();
    co_return ich ? co_await ich->bereinigen() : false;
  };
  geschwaerztesGehtMit = [](EditorPtr e, SeitenWahl seiten) -> Aufgabe<std::string> {
    const auto ich = e->teil<SchwaerzBefehle>();
    co_return ich ? (co_await wiederholungen(e, ich->geschwaerzteTexte(), true, std::move(seiten))).satz() : "";
  };
  if (const auto speichern = e->teil<SpeicherBefehle>())
    speichern->geschwaerztesHinweis = [e = e, hinweis] { return hinweis(e); };
}

std::vector<Befehl> SchwaerzBefehle::befehle() {
  // The command for search hits is active while a search still runs, too, since trefferVormerken()
  // waits for its end. The actions capture this, so the list must not be used after this part is
  // gone.
  return {{.id = "schwaerzen",
           .symbol = "schwaerzen",
           .titel = trSpaeter("Schwärzungen anwenden"),
           .aktion = [this] { return anwenden(); },
           .hinweis = [this] { return tr("{0} vorgemerkt", {std::to_string(vorgemerkteSchwaerzungen(*e))}); }},
          {.id = "muster_schwaerzen",
           .symbol = "muster_schwaerzen",
           .titel = trSpaeter("Suchen und schwärzen …"),
           .aktion = [this] { return musterVormerken(); },
           .hinweis = [] { return tr("E-Mail, Telefon, IBAN, eigener Begriff"); }},
          {.id = "treffer_schwaerzen",
           .symbol = "schwaerzen",
           .titel = trSpaeter("Alle Treffer zum Schwärzen vormerken"),
           .aktion = [this] { return trefferVormerken(); },
           .aktiv = [this] { return e->suche && (!e->suche->treffer().empty() || e->suche->laeuft()); }},
          {.id = "bereinigen",
           .symbol = "bereinigen",
           .titel = trSpaeter("Dokument bereinigen …"),
           .aktion = [this]() -> Aufgabe<> { co_await bereinigen(); }}};
}

// ---------------------------------------------------------------- applying

Aufgabe<> SchwaerzBefehle::anwenden() {
  // These marks are taken over before the count, so a document that holds no others is not told
  // that nothing is marked.
  if (const Flaechen fremde = fremdeVormerkungen(e->bearbeitung->eintraege()); !fremde.empty() && e->darfAendern())
    vormerken(fremde);
  const int anzahl = vorgemerkteSchwaerzungen(*e);
  if (anzahl == 0)
    co_return e->meldung(
        tr("Nichts vorgemerkt. Mit dem Werkzeug \"Schwärzen\" Bereiche aufziehen oder in der Suche "
           "\"Treffer schwärzen\" wählen."));
  if (!e->darfAendern()) co_return;
  const auto wahl = co_await schwaerzenDialog(anzahl, mitgehendesHinweis(*e),
                                              e->bearbeitung->pfad ? e->bearbeitung->name : std::string());
  // The document may have been closed or left while the dialog was open.
  if (!wahl || !e->gezeigt()) co_return;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // Read first: once the redaction is applied, the text below the marks is no longer there to be
    // read.
    std::vector<std::string> texte = co_await vorgemerkteTexte(e);
    std::ranges::copy(_nebenSeiten, std::back_inserter(texte));  // they stay for the next try should this one fail
    const auto seiten =
        co_await e->bearbeitung->schwaerzenAnwenden(wahl->alsBild, wahl->darstellung, wahl->farbe, wahl->text);
    co_await schwaerzungMelden(e, anzahl, seiten, texte);
    // Set only after the redaction went through. geaendert() moves it into _schwaerzungen together
    // with _nebenSeiten; texts that arrive twice that way fall together in the set of
    // geschwaerzteTexte().
    e->geschwaerzt = std::move(texte);
  });
  if (gut && e->gezeigt()) co_await bereinigen(true);
}

// ---------------------------------------------------------------- marking

// What an earlier search has marked is not covered again: below several layers nobody could check it.
void SchwaerzBefehle::vormerken(const Flaechen& flaechen) {
  // New rectangles are compared with the marks already in the document, not with one another;
  // bildtexteDazu(), geteilteFelderVormerken() and inKaestenVormerken() weed out doubles while
  // they gather. Pages outside the document are dropped.
  constexpr double gleich = 0.5;  // points
  auto schon = vorgemerkteSchwaerzungen(e->bearbeitung->eintraege());
  std::map<int, std::vector<AnmerkungPtr>> neue;
  for (const auto& [seite, liste] : flaechen)
    if (seite >= 0 && seite < e->bearbeitung->seitenzahl())
      for (const PdfRechteck& r : liste)
        if (std::ranges::none_of(schon[seite], [&](const auto& a) { return a->rahmen().ungefaehr(r, gleich); }))
          neue[seite].push_back(vormerkung(r));
  // When nothing new is left no change is made, so undo gets no empty step.
  if (!neue.empty()) e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neue); });
}

SchwaerzBefehle::Daneben SchwaerzBefehle::danebenVormerken(
    Flaechen& flaechen, const std::function<bool(const std::string&)>& trifft,
    const std::function<bool(const FormFeld&, const std::string&)>& feldTrifft) const {
  // A hit ends in one of two ways: its rectangle goes into flaechen when it can be covered, or its
  // page goes into the result when a mark on the page would not reach it.
  Daneben aus;
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    const SeitenEintrag& s = *e->eintrag(i);
    bool daneben = false;
    const auto antworten = [&](const std::vector<Antwort>& liste) {
      return std::ranges::any_of(liste, [&](const Antwort& a) { return trifft(a.text); });
    };
    for (const FormFeldPtr& f : s.felder) {
      // Without feldTrifft the plain test applies; an empty std::function counts as false.
      const auto trifftHier = [&](const std::string& text) { return feldTrifft ? feldTrifft(*f, text) : trifft(text); };
      if (std::ranges::none_of(gesagtesVon(*f).alles(), trifftHier)) continue;
      // A visible list that shows "Berlin" and also offers "Hamburg" is not marked in a search for
      // "Hamburg", its page is only told. A field that is not visible is marked like one whose
      // shown words hold the hit.
      if (f->zuSehen() && std::ranges::none_of(worteAufSeite(*f), trifftHier))
        aus.felder.insert(i);
      else
        flaechen[i].push_back(f->rechteck);
    }
    for (const AnmerkungPtr& a : s.anmerkungen) {
      const bool hier = trifft(ohneMarken(a->text));
      if (hier && textAufSeite(a->art)) flaechen[i].push_back(a->umriss());
      // Replies do not stand on the page. A text box can therefore lead to both: its own hit is
      // marked, and a hit in a reply still puts the page among the comments.
      daneben = daneben || (hier && !textAufSeite(a->art)) || antworten(a->antworten);
    }
    for (const FremdeAnmerkungPtr& f : s.fremde) {
      if (f->entfernt) continue;
      // Here the appearance decides, not the kind: with one, the rectangle is marked; without one,
      // only the page is told.
      const bool hier = trifft(f->text), kasten = !f->aussehen.empty();
      if (hier && kasten) flaechen[i].push_back(f->rechteck);
      daneben = daneben || (hier && !kasten) || antworten(f->alleAntworten());
    }
    if (daneben) aus.kommentare.insert(i);
  }
  return aus;
}

void SchwaerzBefehle::geteilteFelderVormerken(
    Flaechen& flaechen, const std::function<bool(const std::string&, bool rufnummer)>& trifft) const {
  // Each filled field is paired with at most the next three: field 0 with 1, 2 and 3.
  constexpr size_t NAH = 4;  // fields
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    std::vector<std::pair<FormFeldPtr, std::string>> felder;
    // Fields that match alone are left out, for they are marked already. Otherwise every pair with
    // such a field would match and its harmless neighbours would be marked along with it.
    for (const FormFeldPtr& f : e->eintrag(i)->felder)
      if (const std::string text = verbunden(gesagtesVon(*f).gezeigt, " "); !text.empty() && !trifft(text, true))
        felder.emplace_back(f, text);
    for (size_t k = 0; k < felder.size(); ++k)
      for (size_t l = k + 1; l < std::min(felder.size(), k + NAH); ++l) {
        const auto& [a, erster] = felder[k];
        const auto& [b, zweiter] = felder[l];
        // Pairs with a digit in them must stand on one line; a first and last name without digits
        // may also stand one below the other.
        const bool zahlen = (erster + zweiter).find_first_of("0123456789") != std::string::npos,
                   daneben = std::fabs(a->rechteck.mitte().y - b->rechteck.mitte().y) < a->rechteck.hoehe() / 2;
        if (zahlen && !daneben) continue;  // a postcode is no area code for what stands below
        const bool rufnummer = !andereNummer(*a) && !andereNummer(*b);
        // Both orders are tried because the field list may have the last name first: with "Huber"
        // before "Anna", only the second order puts the words as in "Anna Huber".
        if (!trifft(erster + "\n" + zweiter, rufnummer) && !trifft(zweiter + "\n" + erster, rufnummer)) continue;
        // One field can match in several pairs, so each rectangle is entered only if it is not
        // there yet.
        for (const PdfRechteck& r : {a->rechteck, b->rechteck})
          if (!std::ranges::count(flaechen[i], r)) flaechen[i].push_back(r);
      }
  }
}

// Pages that tell the term in another spelling where nothing is marked, now or by an earlier search.
Aufgabe<std::set<int>> SchwaerzBefehle::anders(std::string begriff, Flaechen vorgemerkt) const {
  // vorgemerkt is a copy of its own. Adding the marks that already stand in the document leaves
  // the caller's map as it is, which is still to be marked from.
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i)
    std::ranges::copy(schwaerzFlaechen(*e->eintrag(i)), std::back_inserter(vorgemerkt[i]));
  // Must run before the next line, which moves both arguments away.
  std::set<int> aus = danebenAnders(begriff, vorgemerkt);
  aus.merge(co_await mitAnderenAkzenten(e->anzeige->seiten(), std::move(begriff), std::move(vorgemerkt)));
  co_return aus;
}

// In their fields and comments.
std::set<int> SchwaerzBefehle::danebenAnders(const std::string& begriff, const Flaechen& vorgemerkt) const {
  const AndereSchreibweisen andere(zuUtf16(getrimmt(begriff)), true);
  Flaechen flaechen;
  // The map is only a scratch one, nothing in it gets marked. The binding follows the order of the
  // members, so aus starts with the pages of comments. Those and the hidden field texts count
  // without a further test.
  auto [aus, felder] = danebenVormerken(flaechen, [&](const std::string& t) { return andere.stehenIn(zuUtf16(t)); });
  aus.merge(felder);
  for (const auto& [seite, hier] : flaechen) {
    const auto da = vorgemerkt.find(seite);
    const auto offen = [&](const PdfRechteck& r) {
      // A rectangle counts as covered only if one single mark holds its lower left and its upper
      // right corner. Two marks that cover half of it each leave it open, and the page is told.
      return da == vorgemerkt.end() || std::ranges::none_of(da->second, [&](const PdfRechteck& f) {
               return f.enthaelt({r.links, r.unten}) && f.enthaelt({r.rechts, r.oben});
             });
    };
    if (std::ranges::any_of(hier, offen)) aus.insert(seite);
  }
  return aus;
}

Aufgabe<> SchwaerzBefehle::trefferVormerken() {
  if (!e->suche || !e->darfAendern()) co_return;
  // Keyed by the page text itself, so each is framed once however many hits it has. The shared
  // pointers also keep the texts alive if the search drops them during a wait.
  std::map<std::shared_ptr<const PdfPageText>, std::shared_ptr<const PdfPageText>> gerahmt;
  const auto lesen = [&]() -> Aufgabe<> {
    do {  // a search that began anew meanwhile has not all its hits yet
      co_await e->suche->abwarten();
      // Runs over a copy, since the search may replace its list during the wait inside the loop
      // and leave the iterators dangling.
      for (const PdfPageTextRange& t : std::vector(e->suche->treffer())) {
        // Page numbers start at 1. A number of 0 would wrap round to a huge value, which the upper
        // bound in the next line catches as well.
        const size_t seite = size_t(t.pageText->pageNumber - 1);
        if (seite >= e->anzeige->seiten().size() || gerahmt.contains(t.pageText) || e->suche->liegtDarauf(t)) continue;
        gerahmt[t.pageText] = co_await wieGerahmt(e->anzeige->seiten()[seite], t.pageText);
        if (!e->gezeigt()) co_return;
      }
    } while (e->gezeigt() && e->suche->laeuft());
  };
  if (!co_await e->ausfuehren(lesen) || !e->gezeigt()) co_return;
  if (e->suche->treffer().empty()) co_return;
  // Read after the wait, because the search may have begun anew with another term.
  const std::string begriff = e->suche->begriff();
  // All hits are meant, also a part of a word that was typed; but "Anna Huber" is not Johanna.
  const auto andererName = [gesucht = zuUtf16(getrimmt(begriff))](std::u16string_view text, int von, int bis) {
    // Only terms of several words are tested: "Huber" alone also takes "Huberweg". Trimming comes
    // first, so that a space typed at the end does not make a term of one word look like several.
    return gesucht.find(u' ') != gesucht.npos && nurTeil(text, size_t(von), size_t(bis), gesucht);
  };
  Flaechen flaechen;
  std::set<std::u16string> texte;
  size_t anzahl = 0;
  bool andere = false;
  // Tells whether the hit counts, which is added to anzahl as 0 or 1, however many lines it
  // covers. The text enters texte even if no rectangle comes of it, so that fields, comments and
  // attachments are searched for it.
  const auto dazu = [&](const PdfPageTextRange& t, std::u16string_view text) {
    const int seite = t.pageText->pageNumber - 1;
    if (seite < 0 || seite >= e->bearbeitung->seitenzahl()) return false;
    for (const Lesetext& l : lesarten(text)) texte.insert(gefaltet(l).text);
    if (e->suche->liegtDarauf(t)) return true;  // marked as a whole below
    const auto da = gerahmt.find(t.pageText);
    const auto zeilen = textFlaechen(da == gerahmt.end() ? *t.pageText : *da->second, {size_t(t.start), size_t(t.end)});
    flaechen[seite].insert(flaechen[seite].end(), zeilen.begin(), zeilen.end());
    return !zeilen.empty();
  };
  // The beginning of a split hit is among the ordinary hits, its rest only here. The rest is
  // marked at once but its result is not counted, so the hit counts once; by page and start the
  // loop below finds the whole text for the beginning.
  std::map<std::pair<int, int>, std::u16string> ganze;  // a part of a word is none that could stand elsewhere
  for (const auto& [_, g] : e->suche->geteilte()) {
    if (andererName(g.anfang.pageText->fullText, g.anfang.start, g.anfang.end)) continue;
    ganze[{g.anfang.pageText->pageNumber, g.anfang.start}] = g.text;
    dazu(g.rest, g.text);
  }
  for (const PdfPageTextRange& t : e->suche->treffer()) {
    if (andererName(t.pageText->fullText, t.start, t.end)) {
      // Remembered so that a search whose hits are all other names still goes on to fields,
      // comments and images with the term itself.
      andere = true;
      continue;
    }
    const auto ganz = ganze.find({t.pageText->pageNumber, t.start});
    anzahl += dazu(t, ganz == ganze.end() ? std::u16string(t.text()) : ganz->second);
  }
  if (texte.empty() && !andere) co_return;   // their pages are gone
  texte.insert(gefaltet(zuUtf16(begriff)));  // scans have "Celik" for "Çelik"
  // The name test applies to positions in the other text, and one occurrence that passes is
  // enough: "Johanna Huber, Anna Huber" matches "Anna Huber" through its second name.
  const auto trifft = [&](const std::string& text) {
    const std::u16string hier = zuUtf16(text);
    return std::ranges::any_of(texte, [&](const std::u16string& t) {
      return std::ranges::any_of(Suchbegriff(t).in(hier),
                                 [&](const auto& s) { return !andererName(hier, s.first, s.second); });
    });
  };
  co_await e->ausfuehren([&]() -> Aufgabe<> {
    // Taken before the waits that follow. If the pages differ afterwards, the rectangles could
    // belong to other content, so nothing is marked.
    const SeitenStand stand = e->bearbeitung->stand();
    const Daneben daneben = danebenVormerken(flaechen, trifft);
    co_await bildtexteDazu(e, flaechen, trifft);
    geteilteFelderVormerken(flaechen, [&](const std::string& text, bool) { return trifft(text); });
    const std::set<int> ohneText = co_await nichtDurchsucht(e->anzeige->seiten()),
                        erkannt = co_await erkannteSeiten(e->anzeige->seiten());
    // Comes after everything that fills flaechen: a hit still missing there would be told as
    // similar and not marked.
    const std::set<int> aehnliche = co_await anders(begriff, flaechen);
    const Anhangfunde anhaenge = co_await inAnhaengen(e, trifft);
    if (!e->gezeigt()) co_return;
    if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
    vormerken(flaechen);
    e->meldung(tr("{0} Treffer zum Schwärzen vorgemerkt", {std::to_string(anzahl)}) + neben(daneben) +
               andereAkzente(aehnliche) + gelesene(erkannt) + uebergangen(ohneText) + inDateianhaengen(anhaenge));
  });
}

Aufgabe<std::vector<std::string>> SchwaerzBefehle::nebenSeiten(MusterSuche suche) const {
  std::set<std::string> aus;
  // The term itself goes in even if it is found nowhere here; a regular expression is a rule and
  // no text to look for later.
  if (!suche.regulaer && !suche.begriff.empty()) aus.insert(suche.begriff);
  // Passed where a test is expected, but it collects: it keeps each matching piece and answers
  // false, so the text never counts as a hit for the caller.
  const auto sammeln = [&](const std::string& text) {
    const std::u16string hier = zuUtf16(text);
    for (const TextStelle& s : musterBereiche(hier, suche)) aus.insert(zuUtf8(hier.substr(s.von, s.bis - s.von)));
    return false;
  };
  co_await linksMit(e, sammeln);
  for (const Lesezeichen& l : co_await e->bearbeitung->lesezeichen()) sammeln(l.titel);
  // Only the hidden texts of fields are needed here, since shown ones are marked on the page.
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) std::ranges::for_each(gesagtesVon(*f).verborgen, sammeln);
  co_await inAnhaengen(e, sammeln);
  co_return std::vector(aus.begin(), aus.end());
}

Aufgabe<> SchwaerzBefehle::musterVormerken() {
  if (!e->darfAendern()) co_return;
  const auto suche = co_await musterSchwaerzenDialog();
  if (!suche || !e->gezeigt()) co_return;
  co_await e->ausfuehren([&]() -> Aufgabe<> {
    co_await e->anzeige->abwarten();  // texts that were just changed are searched as they are now
    const SeitenStand stand = e->bearbeitung->stand();
    MusterFunde funde = co_await musterSuchen(e->anzeige->seiten(), *suche);
    // Hits of the patterns must not pass for some of the person's own term.
    const MusterSuche eigene{.begriff = suche->begriff, .regulaer = suche->regulaer};
    // The question whether the own term was found arises only if there are both patterns and a
    // term; otherwise it counts as answered and the second search is spared.
    bool gefunden = suche->muster.empty() || eigene.begriff.empty();
    if (!gefunden) gefunden = (co_await musterSuchen(e->anzeige->seiten(), eigene)).treffer > 0;
    if (!e->gezeigt()) co_return;
    // Both count rectangles: vorher those of the page text alone, nachher those after fields,
    // comments and images have been added.
    size_t vorher = 0, nachher = 0;
    for (const auto& [seite, liste] : funde.flaechen) vorher += liste.size();
    const auto trifft = [&](const std::string& text, std::u16string_view name = {}) {
      gefunden = gefunden || !musterBereiche(zuUtf16(text), eigene).empty();
      return !musterBereiche(zuUtf16(text), *suche, name).empty();
    };
    const Daneben daneben = danebenVormerken(funde.flaechen, trifft, [&](const FormFeld& f, const std::string& text) {
      const std::u16string titel = titelVon(f);
      return trifft(text, nummernname(titel));
    });
    // For pairs in which a field is named as another number. They are searched without the
    // telephone pattern, while the other patterns still apply.
    MusterSuche ohneTelefone = *suche;
    ohneTelefone.muster.erase(SchwaerzMuster::telefon);
    geteilteFelderVormerken(funde.flaechen, [&](const std::string& text, bool rufnummer) {
      gefunden = gefunden || stehtInZelle(zuUtf16(text), eigene);
      return stehtInZelle(zuUtf16(text), rufnummer ? *suche : ohneTelefone);
    });
    // Runs after danebenVormerken(), whose rectangles it compares with. The pages it returns are
    // told with the similar spellings and not marked.
    std::set<int> aehnliche = inKaestenVormerken(e, suche->muster, funde.flaechen);
    aehnliche.merge(funde.fastNummern);
    co_await bildtexteDazu(e, funde.flaechen, trifft);
    if (!suche->regulaer && e->gezeigt()) aehnliche.merge(co_await anders(suche->begriff, funde.flaechen));
    // Not trifft, which would set gefunden: a term that stands only in an attachment is still
    // reported as having no hit on the pages.
    const Anhangfunde anhaenge = co_await inAnhaengen(
        e, [&](const std::string& text) { return !musterBereiche(zuUtf16(text), *suche).empty(); });
    if (!e->gezeigt()) co_return;
    if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
    for (const auto& [seite, liste] : funde.flaechen) nachher += liste.size();
    // Hits of the page text count as hits, additions as rectangles. With 5 hits on 6 lines and 3
    // fields added, vorher is 6 and nachher 9, which gives 5 + 9 - 6 = 8.
    const size_t treffer = size_t(funde.treffer) + nachher - vorher;
    const std::string zweifel = andereAkzente(aehnliche) + gelesene(funde.erkannt) + uebergangen(funde.nichtDurchsucht);
    std::vector<std::string> texte = co_await nebenSeiten(*suche);
    if (treffer == 0) {
      const std::vector<std::string> orte = co_await orteMit(e, texte);
      if (orte.empty())
        co_return e->meldung(tr("Keine Treffer gefunden") + neben(daneben) + zweifel + inDateianhaengen(anhaenge) +
                             fruehereStaende(*e->bearbeitung));
      // Nothing was changed, so one state stands for before and after. Undo cannot switch such an
      // entry off: if geaendert() meets that state on both sides, it sets the flag and clears it
      // again at once.
      _schwaerzungen.push_back({stand, stand, std::move(texte)});  // for the clean-up
      co_return e->meldung(nurNeben(orte) + zweifel + danach(ungeleseneAnhaenge(anhaenge.ungelesen)));
    }
    std::string eigener;  // when only the patterns have hits
    if (!gefunden) {
      const std::vector<std::string> gesucht = co_await nebenSeiten(eigene), orte = co_await orteMit(e, gesucht);
      // Kept for the clean-up only if the term does stand somewhere beside the pages.
      if (!orte.empty()) _schwaerzungen.push_back({stand, stand, gesucht});
      eigener = ". \"" + eigene.begriff + "\": " + nurNeben(orte);
    }
    if (!e->gezeigt()) co_return;
    // Checked a second time because nebenSeiten() and orteMit() have waited since the first check.
    if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
    vormerken(funde.flaechen);
    // Wait there until the marks are applied and anwenden() adds them to the redacted texts;
    // geaendert() drops them when no mark is left.
    std::ranges::move(texte, std::back_inserter(_nebenSeiten));
    e->meldung(tr("{0} Treffer auf {1} zum Schwärzen vorgemerkt",
                  {std::to_string(treffer), tr("{0} Seite(n)", {std::to_string(funde.flaechen.size())})}) +
               eigener + neben(daneben) + zweifel + inDateianhaengen(anhaenge));
  });
}

// ---------------------------------------------------------------- clean-up

void SchwaerzBefehle::geaendert(const SeitenStand& vorher) {
  const SeitenStand jetzt = e->bearbeitung->stand();
  // Compares the lists by identity. If a redaction led from A to B, a change from B to A is its
  // undo and one from A to B its redo. Once a list is gone, lock() gives null, which no living
  // state equals.
  for (Schwaerzung& s : _schwaerzungen) {
    if (vorher == s.danach.lock() && jetzt == s.davor.lock()) s.zurueckgenommen = true;
    if (vorher == s.davor.lock() && jetzt == s.danach.lock()) s.zurueckgenommen = false;
  }
  if (!e->geschwaerzt.empty()) {  // also by a save
    // std::exchange leaves both members empty; otherwise the next change would record the same
    // texts again.
    std::ranges::move(std::exchange(_nebenSeiten, {}), std::back_inserter(e->geschwaerzt));
    _schwaerzungen.push_back({vorher, jetzt, std::exchange(e->geschwaerzt, {})});
  }
  // Must follow the block above: applying leaves no marks either, and the texts would be dropped
  // before they are handed on.
  if (!_nebenSeiten.empty() && vorgemerkteSchwaerzungen(*e) == 0) _nebenSeiten.clear();  // the marks were taken back
}

std::vector<std::string> SchwaerzBefehle::geschwaerzteTexte() const {
  std::set<std::string> aus(e->geschwaerzt.begin(), e->geschwaerzt.end());  // while another tab was shown
  for (const Schwaerzung& s : _schwaerzungen)
    if (!s.zurueckgenommen) aus.insert(s.texte.begin(), s.texte.end());
  return {aus.begin(), aus.end()};
}

Aufgabe<std::string> SchwaerzBefehle::nochDa() const {
  co_return (co_await wiederholungen(e, geschwaerzteTexte())).satz();
}

Aufgabe<bool> SchwaerzBefehle::bereinigen(bool nurWennLohnend) {
  const std::vector<std::string> geschwaerzt = geschwaerzteTexte();
  if (!e->darfAendern()) co_return false;
  BereinigungErgebnis da;
  Wiederholungen reste;
  std::string verdecktes;
  std::vector<VerborgenerFeldtext> feldtexte = verborgeneFeldtexte(e->bearbeitung->eintraege());
  const bool gelesen = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        da = co_await e->bearbeitung->entfernbares(geschwaerzt);
        reste = co_await wiederholungen(e, geschwaerzt);
        verdecktes = co_await verdecktesHinweis(e->bearbeitung);
      },
      true);
  if (!gelesen || !e->gezeigt()) co_return false;
  // Bookmarks and comments are missing here, so on their own they do not open the dialog after a
  // redaction.
  const bool lohnend = da.metadaten || da.skripte || da.anhaenge || da.verborgenes || da.geschwaerztes ||
                       !feldtexte.empty() || !verdecktes.empty() || !da.aehnliche.empty() || !reste.aehnliche.empty();
  if (nurWennLohnend && !lohnend) {
    // Nothing worthwhile and no repeated text ends silently, the file name alone gives a message,
    // and any other place still opens the dialog. The comparison is by translated wording, so it
    // must be the same one that fills orte.
    if (reste.orte.empty()) co_return false;
    if (reste.orte == std::vector{tr("Dateiname")}) {  // nothing in the file can be removed
      e->meldung(reste.satz(), {.fehler = true});
      co_return false;
    }
  }
  const auto wahl = co_await bereinigenDialog(
      {da, std::move(reste), std::move(feldtexte), std::move(verdecktes), !e->bearbeitung->alleFelder().empty()});
  if (!wahl || !e->gezeigt()) co_return false;
  BereinigungErgebnis weg;
  Wiederholungen uebrige;
  int ausFeldern = 0;
  const Bereinigung& was = wahl->was;
  if (!co_await e->aendernMit([&]() -> Aufgabe<> {
        // Both removals lie in one step. The repeated search comes after it, so that it reports
        // what the clean-up has left.
        co_await e->bearbeitung->schritt([&]() -> Aufgabe<> {
          ausFeldern = feldtexteStreichen(*e->bearbeitung, wahl->feldtexte);
          weg = co_await e->bearbeitung->bereinigen(was);
        });
        uebrige = co_await wiederholungen(e, geschwaerzt);
      }))
    co_return false;
  std::vector<std::string> teile;
  const auto teil = [&](int anzahl, std::string_view text) {
    if (anzahl) teile.push_back(tr(text, {std::to_string(anzahl)}));
  };
  teil(weg.metadaten, trSpaeter("{0} Eigenschaften"));
  teil(weg.anhaenge, trSpaeter("{0} Anhänge"));
  teil(weg.skripte, trSpaeter("{0} Skripte"));
  teil(weg.verborgenes, trSpaeter("Verborgenes auf {0} Seite(n)"));
  teil(ausFeldern, trSpaeter("Verborgenes in {0} Formularfeld(ern)"));
  teil(weg.kommentare, trSpaeter("{0} Kommentare"));
  teil(weg.lesezeichen, trSpaeter("{0} Lesezeichen"));
  teil(weg.geschwaerztes, trSpaeter("{0} Stellen mit geschwärztem Text"));
  // Pages found less pages cleaned: 5 and 3 leave 2. If hidden content was not chosen for removal,
  // what remains is intended and not mentioned.
  const int verborgene = was.verborgenes ? da.verborgenes - weg.verborgenes : 0;
  const std::string noch =
      (uebrige.satz().empty() ? "" : " " + uebrige.satz()) +
      (verborgene > 0 ? " " + tr("Auf {0} Seite(n) blieb Verborgenes, das sich nicht entfernen lässt.",
                                 {std::to_string(verborgene)})
                      : "");
  e->meldung((teile.empty() ? tr("Nichts zu entfernen") + (noch.empty() ? "" : ".")
                            : tr("Entfernt: {0}. Wirksam beim Speichern.", {verbunden(teile, ", ")})) +
                 noch,
             {.rueckgaengig = teile.empty() ? nullptr : e->rueckgaengigFuerLetzten()});
  // True also when there was nothing to remove; false is for a clean-up that was declined, not
  // needed or not carried out.
  co_return true;
}

}  // namespace ostrel
