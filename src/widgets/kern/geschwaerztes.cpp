/*
 * Finds redacted or replaced wording that can still be read elsewhere in a document and puts the
 * result into sentences for people. vorgemerkteTexte gathers the wording under the marked areas,
 * and wiederholungen looks for such wording in what goes along with the pages, from comments to
 * scripts. orteMit adds a search of the raw file, and ueberschriebenesHinweis uses it for words
 * that were typed over. schwaerzungMelden reads the pages once more after the redaction and
 * reports. Page texts are taken only after waiting for e->anzeige, as its pages are loaded apart
 * from the entries.
 */
#include "widgets/kern/geschwaerztes.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "data/dokument/angaben.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/seiten_zeichen.h"
#include "data/export/anhangstext.h"
#include "data/modell/text/geschwaerzter_text.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/dokument/geschwaerztes_tilgen.h"
#include "data/plattform/protokoll.h"
#include "engine/pdfium.h"
#include "grund/muster.h"
#include "grund/nebeneinander.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/fruehere_texte.h"
#include "widgets/kern/officetext.h"

namespace ostrel {
namespace {

constexpr size_t MEISTE_NAMEN = 8;  // in one sentence

// "Kommentare (Seite 1, 3)"
std::string aufSeiten(std::string_view was, const std::set<int>& seiten) { return tr(was, {seitenNummern(seiten)}); }

// Of a word that was divided at the end of a line: alone it stands in many others.
bool istSilbe(const std::string& text) {
  // The whole text must be one to four small letters: "tung" is a syllable, "Tal" and "waldeck"
  // are not.
  static const Muster muster("^\\p{Ll}{1,4}$");
  return !muster.teile(text).empty();
}

// What goes on in the next line or column: "Hohen-" and "waldeck" are parts of many other words.
bool gehtWeiter(const std::string& davor, const PdfRechteck& ortDavor, const PdfRechteck& ort) {
  // On a page y grows upwards. The next line starts further left and lies below the lower edge of
  // the one before; the next column starts right of it and wholly above its upper edge.
  const bool darunter = ort.links < ortDavor.links && ort.mitte().y < ortDavor.unten;
  const bool daneben = ort.links > ortDavor.rechts && ort.unten > ortDavor.oben;
  return davor.ends_with('-') && (darunter || daneben);
}

std::string zusammen(std::string davor, const std::string& rest) {  // a double name keeps its hyphen
  static const Muster KLEIN("^\\p{Ll}");
  // davor must end with its hyphen, as the conditions before the call make sure. "Hohen-" and
  // "waldeck" give "Hohenwaldeck"; before a capital the hyphen stays.
  if (KLEIN.suchen(zuUtf16(rest))) davor.pop_back();
  return davor + rest;
}

// So do the last digits of a telephone or an account that goes on in the next line.
bool istZahlenrest(const std::string& davor, const PdfRechteck& ortDavor, const std::string& text,
                   const PdfRechteck& ort) {
  // Six digits or more before, with at most one separator between two of them, and one to six
  // after, with at most one closing mark: "0171 5550" and "123." fit together.
  static const Muster ZAHL("\\d(?:[ /.\\-]?\\d){5,}$"), REST("^\\d(?: ?\\d){0,5}[.,;:)]?$");
  return ort.links < ortDavor.links && ort.mitte().y < ortDavor.unten && ZAHL.suchen(zuUtf16(davor)) &&
         REST.suchen(zuUtf16(text));
}

}  // namespace

Aufgabe<std::vector<Bildtext>> gezeigteBildtexte(EditorPtr e) {
  const auto signatur = [](const auto& f) { return f.second->typ == FeldTyp::unterschrift; };
  const auto stempel = [](const SeitenEintragPtr& s) {
    return std::ranges::any_of(s->fremde, [](const auto& f) { return f->typ == FPDF_ANNOT_STAMP && !f->entfernt; });
  };
  // Only a document with a signature field or a stamp that is still there is decrypted and parsed;
  // others are answered at once with nothing.
  if (std::ranges::none_of(e->bearbeitung->alleFelder(), signatur) &&
      std::ranges::none_of(e->bearbeitung->eintraege(), stempel))
    co_return std::vector<Bildtext>();
  const Bytes pdf = co_await e->bearbeitung->unverschluesselt();
  co_return co_await imHintergrund([pdf] { return bildtexte(PdfDatei(pdf)); });
}

Aufgabe<std::vector<std::string>> vorgemerkteTexte(EditorPtr e) {
  co_await e->anzeige->abwarten();
  // Entries and loaded pages are both taken after the wait, from lists that may differ in length;
  // the loop stops at the shorter one.
  const SeitenStand stand = e->bearbeitung->stand();
  const std::vector<PdfPagePtr> seiten = e->anzeige->seiten();
  std::vector<std::string> aus;
  for (size_t i = 0; i < std::min(stand->size(), seiten.size()); ++i) {
    std::vector<PdfRechteck> hier;
    for (const AnmerkungPtr& a : (*stand)[i]->anmerkungen)
      if (a->art == AnmerkungsArt::schwaerzung) hier.push_back(a->rahmen());
    if (hier.empty()) continue;
    const auto zeichen = co_await seitenZeichenLaden(seiten[i]);
    for (size_t k = 0; zeichen && k < hier.size(); ++k) {
      // An area lengthens the last entry, adds its own or, for the rest of a number, adds one with
      // both parts: after "0171 5550" comes "0171 5550 123", and the first stays. A lone syllable
      // also joins a word begun on an earlier page. For k > 0 there is a last entry, since the
      // first area has added or lengthened one.
      std::string text = zeilenInRechteck(*zeichen, hier[k]);
      const bool geteilt = !aus.empty() && aus.back().ends_with('-') && istSilbe(text);
      if (geteilt || (k > 0 && gehtWeiter(aus.back(), hier[k - 1], hier[k])))
        aus.back() = zusammen(aus.back(), text);
      else if (k > 0 && istZahlenrest(aus.back(), hier[k - 1], text, hier[k]))
        aus.push_back(aus.back() + " " + text);
      else
        aus.push_back(std::move(text));
    }
    for (const Mitgehendes& m : mitgehendes(*(*stand)[i])) aus.insert(aus.end(), m.texte.begin(), m.texte.end());
  }
  // These texts are taken as soon as an area touches their place, even if part of them stays
  // uncovered.
  for (const Bildtext& s : co_await gezeigteBildtexte(e))
    if (std::ranges::any_of(schwaerzFlaechen(*stand->at(size_t(s.seite))),
                            [&](const PdfRechteck& r) { return r.schneidet(s.ort); }))
      aus.push_back(s.getrennt);
  // Empty ones go last. Within the loop aus.back() has to belong to hier[k - 1], even if that area
  // covered no text, or a word would be joined to the wrong one.
  std::erase(aus, "");
  co_return aus;
}

namespace {

// Walks the pages in order, names the first eight hits and only counts the rest: eleven hits give
// eight names and a last part for three more.
std::string mitgehendesVon(const EditorKontext& e, const std::function<bool(const Mitgehendes&)>& gemeint) {
  std::vector<std::string> namen;
  size_t weitere = 0;
  for (int i = 0; i < e.bearbeitung->seitenzahl(); ++i)
    for (const Mitgehendes& m : mitgehendes(*e.eintrag(i))) {
      if (!gemeint(m)) continue;
      if (namen.size() < MEISTE_NAMEN)
        namen.push_back(tr("{0} (Seite {1})", {m.name, std::to_string(i + 1)}));
      else
        ++weitere;
    }
  if (weitere) namen.push_back(tr("{0} weitere", {std::to_string(weitere)}));
  return verbunden(namen, ", ");
}

}  // namespace

std::string mitgehendesHinweis(const EditorKontext& e) {
  constexpr size_t wenige = 3;  // words: a name and its title
  const std::string teils = mitgehendesVon(e, [](const Mitgehendes& m) { return !m.ganzVerdeckt; });
  const auto wort = [](const std::string& w) { return w.find_first_of("0123456789") == std::string::npos; };
  // More than three words, at least one of them without a digit: "12 34 56 78" is out, "please
  // call back tomorrow" is in.
  const auto lang = [&](const std::string& t) {  // the groups of an account are one thing
    const std::vector<std::string> w = woerter(t);
    return w.size() > wenige && std::ranges::any_of(w, wort);
  };
  const std::string ganz =
      mitgehendesVon(e, [&](const Mitgehendes& m) { return m.ganzVorgemerkt && std::ranges::any_of(m.texte, lang); });
  std::vector<std::string> saetze;
  if (!teils.empty())
    saetze.push_back(
        tr("Als Ganzes entfernt wird auch, was die Flächen nur zum Teil bedecken: {0}. Soll etwas "
           "davon bleiben, ziehen Sie die Fläche kleiner.",
           {teils}));
  if (!ganz.empty()) saetze.push_back(tr("Als Ganzes vorgemerkt: {0}", {ganz}));
  return verbunden(saetze, "\n");
}

// Our own links are annotations of the entry and are asked first; the links of the loaded page are
// fetched only if those gave nothing. One hit is enough for a page.
Aufgabe<std::set<int>> linksMit(EditorPtr e, Textfrage trifft) {
  co_await e->anzeige->abwarten();
  const std::vector<PdfPagePtr> seiten = e->anzeige->seiten();  // with the links that are not ours
  std::set<int> aus;
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    const SeitenEintragPtr seite = e->eintrag(i);
    bool link = std::ranges::any_of(seite->anmerkungen,
                                    [&](const auto& a) { return a->art == AnmerkungsArt::link && trifft(a->text); });
    if (!link && size_t(i) < seiten.size())
      link = std::ranges::any_of(co_await seiten[size_t(i)]->loadLinks(false),
                                 [&](const PdfLink& l) { return l.url && trifft(*l.url); });
    if (link) aus.insert(i);
  }
  co_return aus;
}

std::string linkadressen(const std::set<int>& seiten) {
  return aufSeiten(trSpaeter("Linkadressen (Seite {0})"), seiten);
}

std::vector<std::string> angabenMit(const PdfBearbeitung& b, const Textfrage& trifft) {
  std::vector<std::string> aus;
  // "D:20270112031500Z" has the digits of any short number.
  if (std::ranges::any_of(b.metadaten, [&](const auto& m) { return !m.first.ends_with("Date") && trifft(m.second); }))
    aus.push_back(tr("Dokumenteigenschaften"));
  for (const AnhangPtr& a : b.anhaenge())
    if (!a->seite && trifft(a->name + " " + a->beschreibung)) aus.push_back(tr("Anhang „{0}“", {a->name}));
  return aus;
}

namespace {

// With those behind paper clips on pages, which go with their clip.
std::vector<std::pair<std::string, Bytes>> angehaengteDateien(const PdfBearbeitung& b) {
  std::vector<std::pair<std::string, Bytes>> aus;
  // A single foreign clip that is still there, on whichever page, lets in the files of every page,
  // as nothing here ties a file to its clip. Our own clips bring their file with them.
  bool klammern = false;
  for (const SeitenEintragPtr& s : b.eintraege()) {
    klammern = klammern || std::ranges::any_of(s->fremde, [](const auto& f) {
                 return f->typ == FPDF_ANNOT_FILEATTACHMENT && !f->entfernt;
               });
    for (const AnmerkungPtr& a : s->anmerkungen)
      if (a->art == AnmerkungsArt::anhang && a->datei) aus.emplace_back(a->text, *a->datei);
  }
  for (const AnhangPtr& a : b.anhaenge())
    if (!a->seite || klammern) aus.emplace_back(a->name, a->daten);
  return aus;
}

Aufgabe<Anhangstext> ausOffice(Bytes daten) {
  return imHintergrund([daten] {
    try {
      return officetext(daten);
    } catch (const std::exception&) {  // another archive, locked or damaged: nobody has read it
      return Anhangstext();
    }
  });
}

}  // namespace

Aufgabe<Anhangfunde> inAnhaengen(EditorPtr e, Textfrage trifft) {
  Anhangfunde aus;
  for (const auto& [name, daten] : angehaengteDateien(*e->bearbeitung)) {
    Anhangstext inhalt = co_await anhangstext(name, daten);
    // Zip archives start with "PK", as the newer office files do; they are read this way only if
    // the first reading was not complete.
    if (!inhalt.ganz && daten.text().starts_with("PK")) inhalt = co_await ausOffice(daten);
    // A hit counts even in a file that was read in part; only without one does it matter that
    // something stayed unread.
    if (co_await imHintergrund([&] { return trifft(inhalt.text); }))
      aus.mit.push_back(name);
    else if (!inhalt.ganz)
      aus.ungelesen.push_back(name);
  }
  co_return aus;
}

std::string ungeleseneAnhaenge(const std::vector<std::string>& namen) {
  return namen.empty() ? "" : tr("Nicht ganz durchsuchte Dateianhänge: {0}", {aufgezaehlt(namen)});
}

std::string Wiederholungen::satz() const {
  std::vector<std::string> saetze{
      orte.empty() ? "" : tr("Geschwärzter Text steht noch in: {0}", {verbunden(orte, ", ")}),
      ungeleseneAnhaenge(ungelesen)};
  std::erase(saetze, "");
  return verbunden(saetze, ". ");
}

// Searches what goes along with the document or, if nur is not empty, with just those pages.
// ueberall adds form fields and, for the whole document, attached files. orte gets the places as
// wording for people, the counters how often, and ungelesen the files that could not be read
// through.
Aufgabe<Wiederholungen> wiederholungen(EditorPtr e, std::vector<std::string> texte, bool ueberall, SeitenWahl nur) {
  const GeschwaerzterText gesucht(texte);
  const PdfBearbeitung& b = *e->bearbeitung;
  Wiederholungen ergebnis;
  std::vector<std::string>& aus = ergebnis.orte;
  const auto verraet = [&](const std::string& text) { return gesucht.stehtIn(text); };
  const auto pruefen = [&](std::string wo, const std::string& text) {
    if (verraet(text) && std::ranges::find(aus, wo) == aus.end()) aus.push_back(std::move(wo));
  };
  ergebnis.texte = texte;
  if (gesucht.leer()) co_return ergebnis;
  // Cleaned texts are gone from links as soon as the file is saved, though the pages that are open still have them.
  const AngabenstandPtr angaben = b.angabenstand();
  // From here on texte holds only what is still to be cleaned. gesucht and ergebnis.texte were
  // filled before and keep the whole list, so this must not move up.
  std::erase_if(texte, [&](const std::string& t) { return std::ranges::count(angaben->angaben.getilgt, t) > 0; });
  const GeschwaerzterText offene(texte);
  std::set<int> links =
      offene.leer() ? std::set<int>() : co_await linksMit(e, [&](const std::string& t) { return offene.stehtIn(t); });
  const auto bleibt = [&](int seite) { return !nur.empty() && !nur.contains(seite); };
  std::erase_if(links, bleibt);
  const GeschwaerzterText sammelnd(texte, true, &ergebnis.aehnliche);
  // sammelnd has a pointer to ergebnis.aehnliche and is asked first, so that a hit of verraet does
  // not cut it short.
  const auto verborgen = [&](const std::string& text) { return sammelnd.stehtIn(text) || verraet(text); };
  const auto einerVerraet = [&](const std::vector<std::string>& t) { return std::ranges::any_of(t, verraet); };
  std::set<int> kommentare, felder, verborgene;
  SeitenListe gemeint;
  for (int i = 0; i < b.seitenzahl(); ++i) {
    if (bleibt(i)) continue;
    const SeitenEintragPtr seite = gemeint.emplace_back(e->eintrag(i));
    // Adds at most one per comment or field, however many of its texts match: once for hidden
    // wording, once for visible. Here verborgene is the counter passed in and hides the set of
    // that name.
    const auto zaehlen = [&](const Gesagtes& g, int& verborgene, std::set<int>& orte) {
      const bool da = std::ranges::any_of(g.verborgen, verborgen), zuSehen = einerVerraet(g.gezeigt);
      verborgene += da;
      ergebnis.sichtbares += zuSehen;
      if (da || zuSehen) orte.insert(i);
    };
    for (const AnmerkungPtr& a : seite->anmerkungen)
      if (a->art != AnmerkungsArt::link) zaehlen(gesagtesVon(*a), ergebnis.kommentare, kommentare);
    for (const FremdeAnmerkungPtr& f : seite->fremde)
      if (!f->entfernt) zaehlen(gesagtesVon(*f), ergebnis.kommentare, kommentare);
    for (const FormFeldPtr& f : ueberall ? seite->felder : std::vector<FormFeldPtr>()) {
      Gesagtes gesagtes = gesagtesVon(*f);
      // The name counts as hidden wording of the field. Fields that cannot be seen are listed
      // apart, yet share one counter with the others.
      gesagtes.verborgen.push_back(f->name);
      zaehlen(gesagtes, ergebnis.felder, f->zuSehen() ? felder : verborgene);
    }
  }
  if (!kommentare.empty()) aus.push_back(aufSeiten(trSpaeter("Kommentare (Seite {0})"), kommentare));
  if (!felder.empty()) aus.push_back(aufSeiten(trSpaeter("Formularfelder (Seite {0})"), felder));
  if (!verborgene.empty()) aus.push_back(aufSeiten(trSpaeter("verborgene Formularfelder (Seite {0})"), verborgene));
  if (!links.empty()) aus.push_back(linkadressen(links));
  std::vector<Lesezeichen> zeichen = co_await e->bearbeitung->lesezeichen();
  if (!nur.empty()) {
    std::vector<Lesezeichen> mit;
    for (const Zeichenort& z : zeichenOrte(zeichen, SeitenOrte(gemeint), {})) mit.push_back(zeichen[z.stelle]);
    zeichen = std::move(mit);
  }
  for (const Lesezeichen& l : zeichen) {
    if (!verborgen(l.titel) && !gesucht.hatUeberschrift(l.titel)) continue;
    // The counter runs on past the eight that are named, and titles that occur twice count each
    // time: 11 hits leave 3 for the closing part.
    if (++ergebnis.lesezeichen > int(MEISTE_NAMEN)) continue;
    if (std::string ort = tr("Lesezeichen „{0}“", {l.titel}); !std::ranges::count(aus, ort))
      aus.push_back(std::move(ort));
  }
  if (const int weitere = ergebnis.lesezeichen - int(MEISTE_NAMEN); weitere > 0)
    aus.push_back(tr("{0} weitere", {std::to_string(weitere)}));
  if (nur.empty()) {
    std::ranges::move(angabenMit(b, verraet), std::back_inserter(aus));
  } else {
    std::set<std::string> angaben{"Author"};  // the others go along with all pages only
    if (int(nur.size()) == b.seitenzahl()) angaben.insert({"Title", "Subject", "Keywords"});
    if (std::ranges::any_of(b.metadaten, [&](const auto& m) { return angaben.contains(m.first) && verraet(m.second); }))
      aus.push_back(tr("Dokumenteigenschaften"));
  }
  if (ueberall && nur.empty()) {
    // angabenMit may have listed the same attachment for its name or description; the wording is
    // the same, so one entry remains.
    Anhangfunde funde = co_await inAnhaengen(e, verraet);
    for (const std::string& name : funde.mit)
      if (std::string ort = tr("Anhang „{0}“", {name}); !std::ranges::count(aus, ort)) aus.push_back(std::move(ort));
    ergebnis.ungelesen = std::move(funde.ungelesen);
  }
  if (nur.empty() || std::ranges::any_of(gemeint, [](const auto& s) { return !s->felder.empty(); }))  // need them
    for (const auto& [name, skript] : b.skripte()) pruefen(tr("Skript „{0}“", {name}), name + " " + skript);
  if (nur.empty()) pruefen(tr("Dateiname"), b.name);  // people give it another one
  // Marks where the entries for labels and layers begin. pruefen takes each wording once, so these
  // add two at most: links on 3 pages and a hit in the labels make stellen 4.
  const size_t davor = aus.size();
  for (const SeitenEintragPtr& seite : gemeint) pruefen(tr("Seitenbeschriftungen"), seite->beschriftung.value_or(""));
  if (nur.empty())
    for (const Ebene& ebene : b.ebenen()) pruefen(tr("Ebenen"), ebene.titel());
  ergebnis.stellen = int(links.size() + aus.size() - davor);
  co_return ergebnis;
}

Aufgabe<std::vector<std::string>> orteMit(EditorPtr e, std::vector<std::string> texte, bool ueberall) {
  std::vector<std::string> orte = (co_await wiederholungen(e, texte, ueberall)).orte;
  // The raw file is searched only if the first search came back empty and there is something to
  // look for; a hit there gives a single general entry.
  if (!orte.empty() || GeschwaerzterText(texte).leer()) co_return orte;
  const Bytes pdf = co_await e->bearbeitung->unverschluesselt();
  if (co_await imHintergrund([=] { return geschwaerztesFinden(PdfDatei(pdf), GeschwaerzterText(texte)); }))
    orte.push_back(tr("Bildbeschreibungen und Namen"));
  co_return orte;
}

// "Off" and the entries of a menu stay in every form, whatever is chosen.
static bool vomFormular(const FormFeld& f) {
  const std::string& alt = f.quelle->wert;
  return f.istAuswahl() || std::ranges::count(f.optionen, alt) > 0 || std::ranges::count(f.codes, alt) > 0;
}

Aufgabe<std::string> ueberschriebenesHinweis(EditorPtr e, SeitenListe seiten) {
  std::set<std::string> worte;
  const auto wechsel = [&](const std::string& alt, const std::string& neu) {
    // Only names that are missing in the new wording count: one that was kept has not been
    // replaced.
    const std::vector<std::string> jetzt = namenIn(neu);
    std::ranges::copy_if(namenIn(alt), std::inserter(worte, worte.end()),
                         [&](const std::string& wort) { return !std::ranges::count(jetzt, wort); });
  };
  for (const SeitenEintragPtr& s : seiten) {
    for (const TextAenderung& t : s->texte) wechsel(t.alt, t.neuText());
    for (const FormFeldPtr& f : s->felder)
      if (f->quelle && f->quelle->wert != f->wert && !vomFormular(*f)) wechsel(f->quelle->wert, f->wert);
  }
  if (const auto fruehere = e->teil<FruehereTexte>())
    for (const auto& [alt, neu] : fruehere->wechsel()) wechsel(alt, neu);
  // orte looks at worte anew at each call. The first call ends the work early if nothing is found;
  // the second, after gelesen has struck out words, asks only for the rest.
  const auto orte = [&] { return orteMit(e, {worte.begin(), worte.end()}, false); };  // menus offer any word
  if (worte.empty() || (co_await orte()).empty()) co_return "";
  // What one still reads somewhere else on the pages, the document still speaks of.
  const auto gelesen = [&](const std::string& text) {
    std::erase_if(worte, [&](const std::string& wort) { return GeschwaerzterText({wort}).stehtIn(text); });
  };
  for (const SeitenEintragPtr& s : seiten) {
    for (const FormFeldPtr& f : s->felder) std::ranges::for_each(gesagtesVon(*f).gezeigt, gelesen);
    for (const AnmerkungPtr& a : s->anmerkungen) std::ranges::for_each(gesagtesVon(*a).gezeigt, gelesen);
  }
  co_await e->anzeige->abwarten();
  const std::vector<PdfPagePtr> gezeigte = e->anzeige->seiten();
  for (size_t i = 0; i < gezeigte.size() && !worte.empty(); ++i)
    if (const auto text = co_await gezeigte[i]->loadText()) gelesen(zuUtf8(text->fullText));
  const std::vector<std::string> noch = worte.empty() ? std::vector<std::string>() : co_await orte();
  co_return noch.empty() ? "" : tr("Auf den Seiten ersetzt, aber noch zu lesen in: {0}", {verbunden(noch, ", ")});
}

namespace {

Aufgabe<std::set<int>> mitCodes(EditorPtr e, std::vector<int> seiten) {
  std::set<int> aus;
  if (seiten.empty()) co_return aus;
  // The extract holds only the given pages, so its page i is page seiten[i] of the document: with
  // {2, 7} its second page is index 7. Fields and the result go by the document's index.
  const auto dokument = co_await PdfDocument::openData(co_await e->bearbeitung->gezeigt({.seiten = seiten}));
  const int anzahl = int(std::min(seiten.size(), dokument->pages().size()));
  co_await nebeneinander(anzahl, 4, [&](int i) -> Aufgabe<> {
    const int seite = seiten[size_t(i)];
    std::vector<PdfRechteck> felder;  // their codes are drawn anew, without what has gone
    for (const FormFeldPtr& f : e->eintrag(seite)->felder)
      if (f->typ == FeldTyp::barcode) felder.push_back(f->rechteck);
    if (co_await seiteMitCode(dokument->pages()[size_t(i)], std::move(felder))) aus.insert(seite);
  });
  co_return aus;
}

}  // namespace

Aufgabe<std::string> schwaerzungMelden(EditorPtr e, int bereiche, std::vector<int> seiten,
                                       std::vector<std::string> texte) {
  GeschwaerzterText gesucht(texte, false);
  std::set<int> noch, codes;
  try {
    for (const Lesezeichen& l : co_await e->bearbeitung->lesezeichen())  // tables of contents repeat them
      if (l.titel.find(' ') != std::string::npos && gesucht.hatUeberschrift(l.titel)) texte.push_back(l.titel);
    // Built anew, since the matching titles with a blank in them have joined texte and are to be
    // looked for on the pages as well.
    gesucht = GeschwaerzterText(texte, false);
    // The display is first brought in line with the document and waited for, so that the pages
    // read below are the redacted ones.
    e->anzeige->angleichen();
    co_await e->anzeige->abwarten();
    const std::vector<PdfPagePtr> jetzige = e->anzeige->seiten();
    for (size_t i = 0; i < jetzige.size() && !gesucht.leer(); ++i)
      if (const auto geladen = co_await jetzige[i]->loadText()) {
        const std::string text = zuUtf8(geladen->fullText);
        if (gesucht.stehtIn(text) || nochAngeredet(texte, text)) noch.insert(int(i));
      }
    if (!gesucht.leer()) codes = co_await mitCodes(e, seiten);
  } catch (const std::exception&) {  // it is redacted, whatever can be read elsewhere
    // noch and codes keep what was found before the failure, and the message goes out all the
    // same.
    FehlerProtokoll::schreiben(std::current_exception(), "Schwärzen");
  }
  const std::string fertig = tr("{0} Bereich(e) auf {1} geschwärzt",
                                {std::to_string(bereiche), tr("{0} Seite(n)", {std::to_string(seiten.size())})});
  std::vector<std::string> saetze;
  if (!noch.empty()) saetze.push_back(aufSeiten(trSpaeter("Derselbe Text ist noch zu lesen: Seite {0}"), noch));
  if (!codes.empty())
    saetze.push_back(aufSeiten(trSpaeter("Ein QR- oder Barcode kann den Text noch enthalten: Seite {0}"), codes));
  const std::string zweifel = verbunden(saetze, ". ");
  // Any remaining place marks the message as an error; the caller gets the same doubts back, or an
  // empty text.
  e->meldung(fertig + (zweifel.empty() ? "" : ". " + zweifel), {.fehler = !zweifel.empty()});
  co_return zweifel;
}

}  // namespace ostrel
