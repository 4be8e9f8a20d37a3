/*
 * Makes a flattened copy of a document and reads its text page by page, with sentences for the
 * user about what is missing or misleading in it. fuerTextExport looks for what flattening alone
 * would spoil, such as drawn choices, pen crosses, ambiguous numbers and covered words, settles
 * these in a second document and saves that one. seitenTexte, seitenZaehlen and gescanntesHinweis
 * each open such bytes as a `Textkopie` and close it at the end. Raw text still holds the marks
 * for hyphens, which ohneTrennmarken resolves together with symbol characters.
 */
#include "data/export/seiten_texte.h"

#include <algorithm>
#include <map>
#include <set>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schwaerz_muster.h"
#include "data/dokument/verdecktes.h"
#include "data/export/gegenprobe.h"
#include "data/export/getipptes.h"
#include "data/export/textkopie.h"
#include "data/export/word_export.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/text/trennstriche.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/dokument_lesen.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/dokument.h"
#include "grund/betrag.h"
#include "grund/symbolschrift.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Dots and bars have no letters, and beside boxes that say nothing nobody knows whose the cross is: "yes X no". Lists
// show all of their entries.
bool nurGezeichnet(const FormFeld& f) { return f.zuSehen() && (f.istAuswahl() || f.typ == FeldTyp::liste); }

// A list becomes its chosen entries, joined by commas, at the top left of the field. Any other
// field becomes one sign at its right edge: 12 x 12 points give min(12 / 1.1, 12) = 10.9, clamped
// to 10, so the sign starts 11 points left of that edge and 4 above the middle.
AnmerkungPtr alsText(const FormFeld& f) {
  const PdfRechteck& r = f.rechteck;
  if (f.typ == FeldTyp::liste)
    return neueAnmerkung({.art = AnmerkungsArt::text,
                          .punkte = {{r.links, r.oben}},
                          .text = ersetzt(f.auswahlText(f.wert), "\n", ", "),
                          .schriftgroesse = f.schriftgroesse > 0 ? f.schriftgroesse : 10});
  constexpr double GROESSTE = 10, KLEINSTE = 3, BREIT = 1.1, MITTE = 0.4;  // the last ones: of the size
  const double groesse = std::clamp(std::min(r.breite() / BREIT, r.hoehe()), KLEINSTE, GROESSTE);
  return neueAnmerkung({.art = AnmerkungsArt::text,
                        .punkte = {{r.rechts - BREIT * groesse, r.mitte().y + MITTE * groesse}},
                        .text = std::string(f.an() ? ANGEKREUZTES : FREIES),
                        .schriftgroesse = groesse});
}

// What was chosen by such a field stands there as text.
void gewaehltesSchreiben(const std::shared_ptr<PdfBearbeitung>& kopie) {
  std::vector<FormFeldPtr> gewaehlte;
  std::vector<std::pair<int, FormFeldPtr>> summen;
  for (const auto& [seite, f] : kopie->alleFelder()) {
    if (f->berechnung) summen.emplace_back(seite, f);
    if (!nurGezeichnet(*f)) continue;
    gewaehlte.push_back(f);
    // A list without a choice leaves nothing behind; a box that is off still gets the sign
    // `FREIES`.
    if (f->istAuswahl() || !f->wert.empty()) kopie->anmerkungHinzufuegen(seite, alsText(*f));
  }
  // First the calculations go, then the fields: a sum that still calculated could change when a
  // field it reads is removed.
  kopie->schrittSofort([&] {
    for (const auto& [seite, f] : summen)  // they say what they said
      kopie->feldErsetzen(seite, f, f->kopie([](FeldDaten& d) { d.berechnung.reset(); }));
    kopie->felderEntfernen(gewaehlte);
  });
}

// What may tick a box. Other programs make one annotation of all strokes on a page.
std::vector<Linienzug> kreuzstriche(const SeitenEintrag& seite) {
  constexpr double KLEINSTES = 4, GROESSTES = 26;  // points
  std::vector<Linienzug> aus;
  for (const AnmerkungPtr& a : seite.anmerkungen)
    if (a->art == AnmerkungsArt::freihand || a->art == AnmerkungsArt::linie || a->art == AnmerkungsArt::polylinie ||
        a->art == AnmerkungsArt::streckenzug)
      aus.push_back(a->punkte);
  for (const FremdeAnmerkungPtr& f : seite.fremde)
    if (!f->entfernt && !f->versteckt) std::ranges::copy(f->linien, std::back_inserter(aus));
  // Judges each stroke by itself, by the longer side of its bounds. One of 9 x 12 points stays; a
  // dot of 2 x 2 and an underline of 80 x 1 go, as do exactly 4 and 26. Strokes of fewer than two
  // points go too, so angekreuztes can rely on having a lowest point.
  std::erase_if(aus, [](const Linienzug& strich) {
    const PdfRechteck r = PdfRechteck::ausPunkten(strich);
    const double gross = std::max(r.breite(), r.hoehe());
    return strich.size() < 2 || gross <= KLEINSTES || gross >= GROESSTES;
  });
  return aus;
}

// The box that a stroke is meant for. A tick reaches far out of it: its lowest point is inside.
const PdfRechteck* angekreuztes(const std::vector<PdfRechteck>& kaesten, const Linienzug& strich) {
  // Either of the two points may lie up to this far outside a box. Where several boxes qualify,
  // the one whose middle is nearest to the middle of the stroke wins, whichever point found it.
  // The answer points into `kaesten`, which must not change while it is in use, and is null when
  // no box fits.
  constexpr double DANEBEN = 2;  // points
  const PdfPunkt mitte = PdfRechteck::ausPunkten(strich).mitte();
  const PdfRechteck* aus = nullptr;
  for (const PdfPunkt p : {mitte, *std::ranges::min_element(strich, {}, &PdfPunkt::y)})
    for (const PdfRechteck& r : kaesten)
      if (r.erweitert(DANEBEN).enthaelt(p) && (!aus || abstand(r.mitte(), mitte) < abstand(aus->mitte(), mitte)))
        aus = &r;
  return aus;
}

// Who has a pen ticks a box with strokes: texts have a cross in their place.
Aufgabe<> gezeichneteKreuzeSchreiben(std::shared_ptr<PdfBearbeitung> kopie) {
  for (int i = 0; i < kopie->seitenzahl(); ++i) {
    const std::vector<Linienzug> striche = kreuzstriche(*kopie->eintraege()[size_t(i)]);
    if (striche.empty()) continue;
    const PdfPagePtr seite = kopie->seiten()[size_t(i)];
    std::vector<PdfRechteck> kaesten = co_await gezeichneteKaestchen(seite);
    if (const auto text = co_await seite->loadText())
      std::ranges::copy(gedruckteKaestchen(*text), std::back_inserter(kaesten));
    // A set, because both strokes of a cross hit the same box and should give one "X". The
    // pointers hold, since `kaesten` is complete by now.
    std::set<const PdfRechteck*> gekreuzte;
    for (const Linienzug& strich : striche)
      if (const PdfRechteck* r = angekreuztes(kaesten, strich)) gekreuzte.insert(r);
    for (const PdfRechteck* r : gekreuzte) {
      // A box 10 points high gets an "X" of size 10 that starts 3.3 left of its middle and 6
      // above. Lower or higher boxes are held to sizes from 5 to 12.
      const double groesse = std::clamp(r->hoehe(), 5.0, 12.0);
      const PdfPunkt m = r->mitte();
      kopie->anmerkungHinzufuegen(i, neueAnmerkung({.art = AnmerkungsArt::text,
                                                    .punkte = {{m.x - groesse / 3, m.y + 0.6 * groesse}},
                                                    .text = "X",
                                                    .schriftgroesse = groesse}));
    }
  }
}

// "9,876" in a form with English numbers, where people write German: a spreadsheet would take it for not even ten.
bool zweideutig(const FormFeld& f) {
  // Goes by the value as the field shows it. A field of another type, without `nachkomma` or out
  // of sight yields nothing and so is not ambiguous.
  const auto betrag =
      f.typ == FeldTyp::text && f.nachkomma && f.zuSehen() ? betragLesen(gezeigterWert(f)) : std::nullopt;
  return betrag && betrag->gruppiert && betrag->dezimal == Sprache::dezimalzeichen()[0];
}

void ohneGruppenSchreiben(const std::shared_ptr<PdfBearbeitung>& kopie) {
  constexpr int OHNE_GRUPPEN = 1;
  kopie->schrittSofort([&] {
    for (const auto& [seite, f] : kopie->alleFelder())
      if (zweideutig(*f))
        kopie->feldErsetzen(seite, f, f->kopie([](FeldDaten& d) { d.trenner |= OHNE_GRUPPEN, d.umgebaut = !d.neu; }));
  });
}

// Pages on which people have struck words out: only those lines tell that these no longer hold.
std::set<int> durchgestrichenes(const PdfBearbeitung& dokument, const Sichtwahl& sicht) {
  const auto strich = [&](const AnmerkungPtr& a) {
    return (a->art == AnmerkungsArt::durchstreichen || a->art == AnmerkungsArt::ersetzen) &&
           dokument.ebeneSichtbar(a->ebene) && (!sicht.zeigt || sicht.zeigt(*a));
  };
  const auto fremder = [](const FremdeAnmerkungPtr& f) { return f->typ == FPDF_ANNOT_STRIKEOUT && !f->entfernt; };
  std::set<int> aus;
  for (int i = 0; i < dokument.seitenzahl() && !sicht.ohneKommentare; ++i)
    if (const SeitenEintrag& e = *dokument.eintraege()[size_t(i)];
        std::ranges::any_of(e.anmerkungen, strich) || std::ranges::any_of(e.fremde, fremder))
      aus.insert(i);
  return aus;
}

// Bars that hide a name, and boxes with other words in its place, would stand beside it in a text. Answers the pages on
// which that cannot be helped: they would have become pictures, without any text.
Aufgabe<std::set<int>> verdecktesEntfernen(std::shared_ptr<PdfBearbeitung> kopie) {
  const std::map<int, std::vector<PdfRechteck>> verdeckt = co_await verdeckteWorte(kopie);
  std::set<int> ohneErfolg;
  for (const auto& [seite, worte] : verdeckt) {
    // A copy, since these annotations are put back at the end. Meanwhile the page has only the
    // marks, one for each covered rectangle, so that nothing else is applied with them.
    const std::vector<AnmerkungPtr> formen = kopie->eintraege()[size_t(seite)]->anmerkungen;
    std::vector<AnmerkungPtr> marken;
    for (const PdfRechteck& r : worte) {
      const auto ecken = r.ecken();
      marken.push_back(neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {ecken.begin(), ecken.end()}}));
    }
    kopie->anmerkungenAendern(seite, std::move(marken));
    // Any hint while applying counts as failure. The callback refers to `ohneErfolg` and `seite`,
    // so it has to be taken off again before this round ends.
    kopie->beiHinweisen = [&](const std::vector<std::string>&) { ohneErfolg.insert(seite); };
    co_await kopie->schwaerzenAnwenden(false, "schwarz", 0xFF000000, "");
    kopie->beiHinweisen = nullptr;
    // Undone before the annotations are put back, so that it is the blackening that is taken back
    // and not a later change.
    if (ohneErfolg.contains(seite)) kopie->rueckgaengig();
    kopie->anmerkungenAendern(seite, formen);
  }
  co_return ohneErfolg;
}

// The totals of such a page are missing in a spreadsheet.
Aufgabe<std::set<int>> mitUnlesbarem(Bytes pdf) {
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(std::move(pdf));
  std::set<int> aus;
  for (size_t i = 0; i < dokument->pages().size(); ++i)
    if (co_await unlesbar(dokument->pages()[i])) aus.insert(int(i));
  co_await dokument->dispose();
  co_return aus;
}

}  // namespace

Aufgabe<Bytes> fuerTextExport(std::shared_ptr<PdfBearbeitung> dokument, std::string* hinweis, Sichtwahl sicht) {
  // Taken before `dokument` may be replaced: in the second document drawn choices are no longer
  // fields, and their pages would seem to have nothing to lose. The indices in `ohne` are looked
  // up here, so both must have the same page order.
  const SeitenStand stand = dokument->stand();
  const std::set<int> gestrichen = durchgestrichenes(*dokument, sicht);
  const bool gewaehltes =
      std::ranges::any_of(dokument->alleFelder(), [](const auto& f) { return nurGezeichnet(*f.second); });
  const bool zweideutige =
      std::ranges::any_of(dokument->alleFelder(), [](const auto& f) { return zweideutig(*f.second); });
  std::set<int> lesbar;
  const bool kreuze = std::ranges::any_of(*stand, [](const SeitenEintragPtr& e) { return !kreuzstriche(*e).empty(); });
  // The search for covered words stands last and runs only if nothing else already calls for a
  // second document.
  if (gewaehltes || zweideutige || kreuze || !(co_await verdeckteWorte(dokument)).empty()) {
    // From here on the caller's document is left alone. `gezeigt` receives `sicht`, and
    // `std::exchange` leaves an empty one behind, so that the save below does not choose a second
    // time.
    dokument = co_await PdfBearbeitung::oeffnen(co_await dokument->gezeigt(std::exchange(sicht, {})), dokument->name);
    if (gewaehltes) gewaehltesSchreiben(dokument);
    if (zweideutige) ohneGruppenSchreiben(dokument);
    if (kreuze) co_await gezeichneteKreuzeSchreiben(dokument);
    lesbar = co_await verdecktesEntfernen(dokument);
  }
  std::set<int> ohne;
  Bytes pdf = co_await dokument->speichernAbgeflacht(
      {.mitSchutz = false, .zumLesen = true, .nichtFlach = [&](int i) { ohne.insert(i); }}, sicht);
  std::vector<std::string> nummern;
  for (const int i : ohne)
    if (const SeitenEintrag& e = *stand->at(size_t(i)); e.kommentare() > 0 || !e.felder.empty())
      nummern.push_back(std::to_string(i + 1));
  // The checks below go through the finished copy again and serve only the message. Past this
  // point `*hinweis` is overwritten in any case.
  if (!hinweis) co_return pdf;
  std::vector<std::string> saetze;
  if (!nummern.empty())
    saetze.push_back(tr("Ohne Kommentare und Formularwerte: Seite {0}", {verbunden(nummern, ", ")}));
  if (!gestrichen.empty()) saetze.push_back(gestrichenesHinweis(gestrichen));
  if (!lesbar.empty()) saetze.push_back(verdecktesHinweis(lesbar));
  const std::set<int> beschnitten = co_await imHintergrund([pdf] { return mitBeschnittenem(PdfDatei(pdf), true); });
  if (!beschnitten.empty())
    saetze.push_back(
        tr("Zellen schneiden Text ab, der in der Kopie ganz steht: Seite {0}", {seitenNummern(beschnitten)}));
  const std::set<int> unlesbare = co_await mitUnlesbarem(pdf);
  if (!unlesbare.empty())
    saetze.push_back(
        tr("Eine Schrift sagt nicht, welche Zeichen sie zeigt. In der Kopie fehlt Text oder ist falsch: "
           "Seite {0}",
           {seitenNummern(unlesbare)}));
  *hinweis = verbunden(saetze, ". ");
  co_return pdf;
}

std::string gestrichenesHinweis(const std::set<int>& seiten) {
  return seiten.empty()
             ? ""
             : tr("Durchgestrichenes steht in der Kopie ohne den Strich: Seite {0}", {seitenNummern(seiten)});
}

// Splits `b` at ". " and appends each sentence that is not there yet. Both sides are wrapped in ".
// " so that only whole sentences match: "A. B" and "B. C" give "A. B. C", since ". A. B. " holds
// ". B. " but not ". C. ". If one is empty, the other comes back as it is.
std::string verbundeneSaetze(const std::string& a, const std::string& b) {
  constexpr const char* DANACH = ". ";
  if (a.empty() || b.empty()) return a + b;
  std::string aus = a;
  for (const std::string& satz : geteilt(b, DANACH))
    if ((DANACH + aus + DANACH).find(DANACH + satz + DANACH) == std::string::npos) aus += DANACH + satz;
  return aus;
}

Aufgabe<std::string> gescanntesHinweis(Bytes pdf) {
  Textkopie kopie = co_await Textkopie::oeffnen(std::move(pdf));
  // A scan with any recognised line goes into `erkannt`, even if it has other text as well. One
  // that has only other lines is in neither set, and pages that are no scans are skipped before
  // their lines are read.
  std::set<int> ohneText, erkannt;
  for (size_t i = 0; i < kopie.seiten().size(); ++i) {
    if (!(co_await bilddeckung(kopie.seiten()[i])).scan) continue;
    const SichtbareZeilen z = co_await kopie.zeilen(i);
    if (!z.erkannt.empty())
      erkannt.insert(int(i));
    else if (z.gerade.empty() && z.andere.empty())
      ohneText.insert(int(i));
  }
  co_await kopie.schliessen();
  std::vector<std::string> saetze;
  if (!ohneText.empty())
    saetze.push_back(tr("Gescannt und ohne erkannten Text, fehlt in der Kopie: Seite {0}", {seitenNummern(ohneText)}));
  if (!erkannt.empty())  // "8,2" becomes 82
    saetze.push_back(tr("Gescannt und vielleicht falsch gelesen, bitte ansehen: Seite {0}", {seitenNummern(erkannt)}));
  co_return verbunden(saetze, ". ");
}

Aufgabe<std::vector<std::string>> seitenTexte(Bytes pdf, std::string* hinweis) {
  Textkopie kopie = co_await Textkopie::oeffnen(std::move(pdf));
  constexpr char16_t SEITENENDE = u'\f';
  std::u16string alle;  // how a word is spelled that ends in a hyphen, another page may tell
  for (size_t i = 0; i < kopie.seiten().size(); ++i) {
    std::u16string text = co_await kopie.text(i);
    // The form feed divides the pages in `alle`, so none may come from a page itself: three pages
    // give two of them and split into three texts again.
    std::ranges::replace(text, SEITENENDE, u' ');
    alle += (i > 0 ? std::u16string(1, SEITENENDE) : std::u16string()) + text;
  }
  std::vector<std::string> aus = co_await imHintergrund(
      [&] { return geteilt(ersetzt(ohneTrennmarken(alle), "\r\n", "\n"), std::string(1, char(SEITENENDE))); });
  // Without `hinweis` the loop is skipped. `aus.at(i)` relies on the split having given one text
  // for each page.
  std::set<int> zweifelhafte, gestrichenes;
  for (size_t i = 0; hinweis && i < kopie.seiten().size(); ++i) {
    if ((co_await kopie.zeilen(i)).gestrichene > 0) gestrichenes.insert(int(i));
    const PdfPageRawText seite = co_await kopie.gesehenes(i);
    if (co_await imHintergrund([&] { return fehltEtwas(seite, aus.at(i)); })) zweifelhafte.insert(int(i));
  }
  co_await kopie.schliessen();
  if (hinweis) *hinweis = verbundeneSaetze(gestrichenesHinweis(gestrichenes), vergleichenHinweis(zweifelhafte));
  co_return aus;
}

// Resolves the marks with this page alone, so a hyphen may come out otherwise than in seitenTexte,
// where other pages can help to decide.
Aufgabe<std::string> sichtbarerText(PdfPagePtr seite) {
  co_return co_await aufSeiteMitDokument(std::move(seite), [](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
    return ohneTrennmarken(seitentextLesen(s, {}, nutzung.native.get(), index, ungesehene(s, nutzung, index)).fullText);
  });
}

Aufgabe<std::vector<TextZaehlung>> seitenZaehlen(Bytes pdf) {
  Textkopie kopie = co_await Textkopie::oeffnen(std::move(pdf));
  std::vector<TextZaehlung> aus;
  for (size_t i = 0; i < kopie.seiten().size(); ++i) {
    // Kept with its marks, because they are counted below and ohneTrennmarken resolves them.
    const std::u16string text = co_await kopie.text(i);
    TextZaehlung z = textZaehlen(ohneTrennmarken(text));
    z.zeilen += int(std::ranges::count(text, TRENNMARKE));  // the line that a word goes on in begins without a break
    aus.push_back(z);
  }
  co_await kopie.schliessen();
  co_return aus;
}

std::string ohneTrennmarken(std::u16string_view text) { return ohneSymbolschrift(stricheAufgeloest(text)); }

std::string ohneSymbolschrift(std::string_view text) {
  // EF begins the UTF-8 form of U+F000 to U+FFFF: U+F0B7, for one, is EF 82 B7. Text without that
  // byte has no such character and is spared the way through UTF-16.
  if (text.find('\xEF') == text.npos) return std::string(text);
  std::u16string aus = zuUtf16(text);
  std::ranges::transform(aus, aus.begin(), ausSymbolschrift);
  return zuUtf8(aus);
}

std::string textZusammensetzen(const std::vector<std::string>& texte,
                               const std::function<std::string(int nummer)>& ueberschrift) {
  std::vector<std::string> teile;
  for (const std::string& text : texte) {
    // The inner replacement has to come first, or "\r\n" would end up as two breaks. Every part
    // ends in a break and another one joins them, which leaves an empty line between pages.
    teile.push_back(ueberschrift(int(teile.size()) + 1) + "\n\n" +
                    getrimmt(ersetzt(ersetzt(text, "\r\n", "\n"), "\r", "\n")) + "\n");
  }
  return verbunden(teile, "\n");
}

}  // namespace ostrel
