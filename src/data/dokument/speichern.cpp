// A new PDF out of pages alone, for the viewer and for pages that are written anew (the document itself is saved by
// fortschreiben.cpp). It is planned, PDFium puts the pages together and draws on them, and raw passes complete what it
// cannot write.
#include <algorithm>
#include <random>
#include <unordered_set>

#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/speichern_teile.h"
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/dokument/pdf_messbereiche.h"
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/inhalt/buchstabenfolge.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"
#include "data/pdfium/anmerkungen_schreiben.h"
#include "data/pdfium/annotationen_umziehen.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/fremdbild.h"
#include "data/pdfium/fremdes_schreiben.h"
#include "data/pdfium/gezeigtes.h"
#include "data/pdfium/notizen_uebernehmen.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "grund/akzente.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

// All that is written, taken before it starts: it runs while the user goes on. Maps go by page.
struct Seitenauftrag {
  SchreibOptionen optionen;
  InhaltAuftrag inhalt;
  // Like the maps below, this is keyed by the index of the page in the list to be written, from 0,
  // not by its number in a source file.
  std::map<int, std::vector<Textumzug>> umzuege{};
  Zeichnung zeichnung{};
  std::map<int, std::vector<FremdeAnmerkungPtr>> fremde{};
  // Set when at least one count is above zero; seitenauftrag then adds the page to fremde too,
  // even if none of its foreign comments changed.
  std::map<int, std::vector<int>> eigeneDarunter{};  // for each of them
  // A save takes these from formularPlanen as they are; for the viewer, felderUmstellen puts in
  // copies whose quellRechteck is the place where the field is shown now.
  SeitenFelder entfernt{}, verschoben{};

  // One entry per page, in page order. Pages whose document has no file bytes hold nullopt, so
  // that the index still matches the page. The quelle in an entry is the key into quellen.
  SeitenHerkuenfte herkunft{};
  PdfQuellen quellen{};
  SeitenKennungen kennungen{};
  std::set<int> ohneTags{};
  std::map<int, Textwechsel> texte{};  // what tags must not go on repeating
  Messbereiche messbereiche{};
  Ebenen ebenen{};
  // Lets fertigstellen cut resources; if something was cut, the file is written whole instead of
  // as an update.
  bool kuerzen = false;             // pages are gone: what they showed must not stay because others list it
  bool sortieren = false;           // as Fortschreibung::sortieren
  bool ohneSignaturbilder = false;  // the viewer shows none that are to go
  bool felderZeigen = false;        // the viewer shows only widgets that know their fields

  bool hatFormular() const { return zeichnung.formular.has_value(); }
  // Content changes or a form count for the whole document, the rest page by page. seitenPruefen
  // relies on this, so a new kind of drawing must be added here or its pages go unchecked.
  bool beruehrt(int seite) const {  // whether PDFium loads the page
    return !inhalt.leer() || hatFormular() || zeichnung.anmerkungen.contains(seite) || fremde.contains(seite) ||
           entfernt.contains(seite) || verschoben.contains(seite);
  }
};

// Without mitAnmerkungen the plan holds no own comments and no form order; the fields are moved to
// where they are shown, and ersteDurchgaenge ends early.
Aufgabe<Bytes> PdfBearbeitung::fuerAnzeige(SeitenStand seiten) {
  return _i->schreiben(std::move(seiten), {.mitAnmerkungen = false});
}

namespace {

// What a save draws with fonts of the system.
std::string gemalteTexte(const SeitenListe& seiten) {
  // Characters may occur repeatedly in the result; it merely serves to look up which of them lack
  // a font.
  std::string aus;
  for (const SeitenEintragPtr& e : seiten) {
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (a->art == AnmerkungsArt::text || a->art == AnmerkungsArt::textkasten || a->art == AnmerkungsArt::legende)
        aus += a->text;
    // An unchanged field keeps the look it has in the file, and choices and picture fields have no
    // typed text to draw.
    for (const FormFeldPtr& f : e->felder)
      if (f->geaendert() && !f->istAuswahl() && f->typ != FeldTyp::bild) aus += f->wert;
    for (const SeitenText& t : e->seitenTexte) aus += t.text;
    for (const TextAenderung& t : e->texte) {  // what stood there keeps its letters, also those that only its font has
      // From "abc" changed to "abd" just "d" is left to check. The comparison goes by code points,
      // hence the way through UTF-32.
      std::u32string neu = zuUtf32(t.neuText());
      const std::u32string da = zuUtf32(t.alt);
      std::erase_if(neu, [&](char32_t c) { return da.find(c) != da.npos; });
      aus += zuUtf8(neu);
    }
  }
  return komponiert(aus);
}

}  // namespace

// An empty string means that nothing is missing; speichern relies on that to decide whether to
// report.
std::string PdfBearbeitung::unmalbaresHinweis() const {
  const std::string fehlend = ohneSchrift(gemalteTexte(eintraege()));
  return fehlend.empty()
             ? ""
             : tr("Keine installierte Schrift hat diese Zeichen, in der Datei bleibt ihr Platz leer: {0}", {fehlend});
}

Aufgabe<Bytes> PdfBearbeitung::speichern(std::function<void(std::string)> hinweis) {
  // The search through the fonts is skipped when nobody listens. It has to come before the next
  // line, which moves the callback away.
  if (std::string unmalbares = hinweis ? unmalbaresHinweis() : ""; !unmalbares.empty()) hinweis(std::move(unmalbares));
  return _i->sichern(_i->eintraege, {.hinweis = std::move(hinweis)});
}

Aufgabe<Bytes> PdfBearbeitung::unverschluesselt(std::function<void(std::string)> hinweis) {
  // With mitSchutz off, neuerSchutz returns null at once, whatever protection the document has.
  return _i->sichern(_i->eintraege, {.mitSchutz = false, .hinweis = std::move(hinweis)});
}

void PdfBearbeitung::Innen::ebenenErgaenzen(const SeitenListe& seiten) {
  // The check also sees layers that were added a moment ago, so two comments on the same new layer
  // add it once. schreiben calls this before planning, because seitenauftrag copies the list of
  // layers.
  for (const SeitenEintragPtr& e : seiten)
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (!a->ebene.empty() && std::ranges::none_of(ebenen, [&](const Ebene& da) { return da.heisst(a->ebene); }))
        ebenen.push_back({a->ebene});
}

AnmerkungPtr PdfBearbeitung::Innen::gestempelt(const AnmerkungPtr& a, Zeitpunkt zeit) {
  // Read before the stamp is set, since zeitenVon looks at the stamps first.
  const auto erstellt = b.zeitenVon(*a).first;
  // try_emplace keeps a stamp that is there: a comment first saved at 10:00 and saved again
  // unchanged at 10:05 still says 10:00. An edited comment is another object and gets its own
  // stamp, unless vererben passed the old one on.
  const Stempel& s = stempel.try_emplace(a, Stempel{erstellt ? erstellt : zeit, zeit}).first->second;
  return a->kopie([&](AnmerkungsDaten& d) {
    d.erstellt = s.erstellt;
    d.geaendert = s.geaendert;
    d.name = nameVon(a);
  });
}

// Falls back to the comment itself if it inherited nothing or if its ancestor no longer exists, so
// the result is not null for a comment that is given.
AnmerkungPtr PdfBearbeitung::Innen::vorfahr(const AnmerkungPtr& a) const {
  const auto erbe = erben.find(a);
  const AnmerkungPtr erste = erbe == erben.end() ? nullptr : erbe->second.vorfahr.lock();
  return erste ? erste : a;
}

std::string PdfBearbeitung::nameVon(const AnmerkungPtr& a) { return _i->nameVon(a); }

// The same in all files that the annotation goes through, and like no other: programs take a comment for a newer one of
// another with its name.
std::string PdfBearbeitung::Innen::nameVon(const AnmerkungPtr& a) {
  if (!a->name.empty()) return a->name;
  // The key is the ancestor, so edited copies of one comment share the entry. The reference writes
  // the new name into the map, where the next save finds it again.
  std::string& name = namen[vorfahr(a)];
  if (name.empty()) {
    std::random_device zufall;
    name = "ostrel";
    // Gives "ostrel" followed by four random numbers, each after a hyphen. A name that came with
    // the comment was returned above and is not replaced.
    for (int i = 0; i < 4; ++i) name += "-" + std::to_string(zufall());
  }
  return name;
}

std::pair<std::optional<Zeitpunkt>, std::optional<Zeitpunkt>> PdfBearbeitung::zeitenVon(const Anmerkung& a) const {
  // A stamp answers for both times. Without one the time of change stays empty, which leaves it to
  // gestempelt to set it at the next save.
  if (const auto s = _i->stempel.find(a.weak_from_this()); s != _i->stempel.end())
    return {s->second.erstellt, s->second.geaendert};
  const auto geerbt = _i->erben.find(a.weak_from_this());
  // The comment's own creation time goes before the inherited one.
  return {a.erstellt || geerbt == _i->erben.end() ? a.erstellt : geerbt->second.erstellt, std::nullopt};
}

void PdfBearbeitung::zeitenBehalten(const std::map<int, std::vector<AnmerkungPtr>>& eingelesene) {
  // Stamping what was read keeps gestempelt from putting the time of the save over the time in the
  // file. Comments without a time of change get no stamp here.
  for (const auto& [seite, anmerkungen] : eingelesene)
    for (const AnmerkungPtr& a : anmerkungen)
      if (a->geaendert) _i->stempel[a] = {a->erstellt, a->geaendert};
}

void PdfBearbeitung::Innen::vererben(const SeitenListe& neu) {
  // Pages are compared place by place: an entry whose kennung differs from the one at the same
  // index is passed over, as after a page was inserted before it.
  for (size_t i = 0; i < std::min(neu.size(), eintraege->size()); ++i)
    if ((*eintraege)[i]->kennung == neu[i]->kennung) vererben(*(*eintraege)[i], *neu[i]);
}

bool siehtGleichAus(const Anmerkung& vorher, const Anmerkung& a) {
  // The old comment takes over replies, status, judgements and mark of the new one before both are
  // compared, so a new reply alone still counts as equal while a changed text does not.
  return *vorher.kopie([&](AnmerkungsDaten& d) {
    d.antworten = a.antworten;
    d.status = a.status;
    d.statusAutor = a.statusAutor;
    d.statusZeit = a.statusZeit;
    d.fruehereUrteile = a.fruehereUrteile;
    d.markiert = a.markiert;
  }) == a;
}

void PdfBearbeitung::Innen::vererben(const SeitenEintrag& vorher, const SeitenEintrag& nachher) {
  if (&vorher == &nachher) return;
  // Comments that are the same object in both states did not change and need no heir; what remains
  // are the replaced, removed and added ones.
  const auto ohne = [](std::vector<AnmerkungPtr> liste, const std::vector<AnmerkungPtr>& andere) {
    const std::set<AnmerkungPtr> bleiben(andere.begin(), andere.end());
    std::erase_if(liste, [&](const AnmerkungPtr& a) { return bleiben.contains(a); });
    return liste;
  };
  const std::vector<AnmerkungPtr> alte = ohne(vorher.anmerkungen, nachher.anmerkungen);
  const std::vector<AnmerkungPtr> neue = ohne(nachher.anmerkungen, vorher.anmerkungen);
  // Pairing by position needs lists of equal length. With three old and three new ones, the second
  // new one follows the second old one; with three and two, just an equal name connects them.
  const bool jede = alte.size() == neue.size();
  for (size_t j = 0; j < neue.size(); ++j) {
    const std::string& name = neue[j]->name;
    const auto selbst = [&](const AnmerkungPtr& a) { return !name.empty() && a->name == name; };
    const auto da = std::ranges::find_if(alte, selbst);
    const AnmerkungPtr alt = da != alte.end() ? *da : jede ? alte[j] : nullptr;
    if (!alt) continue;
    // The creation time passes on even if the look changed. The ancestor stays empty until the
    // condition at the end of the loop is met.
    Erbe& erbe = erben[neue[j]] = {neue[j]->erstellt ? neue[j]->erstellt : b.zeitenVon(*alt).first, {}};
    // If the look differs, no stamp is handed on, and the next save enters its own time as the
    // time of change.
    if (const auto s = stempel.find(alt); s != stempel.end() && siehtGleichAus(*alt, *neue[j])) {
      const Stempel wieVorher = s->second;  // an answer does not change what it answers
      stempel.try_emplace(neue[j], wieVorher);
    }
    // Those of a page that was written anew have their places in the new file.
    if (alt->name == name && vorher.seite->document() == nachher.seite->document()) erbe.vorfahr = vorfahr(alt);
  }
}

std::shared_ptr<const PdfSchutz> PdfBearbeitung::Innen::neuerSchutz(const Sicherung& s) const {
  if (!s.mitSchutz) return nullptr;
  // Protection that covers attachments alone is dropped for an excerpt and otherwise kept as it is
  // in the file.
  if (dateiSchutz && dateiSchutz->nurAnhaenge()) return s.auszug ? nullptr : dateiSchutz;
  // Without schutz the result is unprotected, even if the file it came from had protection. With
  // it, the protection of the file is used again, and a new one is made when there is none.
  if (!schutz) return nullptr;
  return dateiSchutz ? dateiSchutz : PdfSchutz::neu(schutz->eigner, schutz->oeffnen, schutz->rechte);
}

// ---------------------------------------------------------------- planning

namespace {

Messbereiche messbereicheNach(const SeitenListe& seiten, const SchreibOptionen& o) {
  Messbereiche aus = jeSeite(seiten, &SeitenDaten::messbereiche);
  for (auto& [i, bereiche] : aus) {
    for (Messbereich& b : bereiche) {
      // A crop goes before a new size, and one page gets one of the two. Cropping with links 50
      // and unten 20 moves a range by -50 and -20, so that it stays on the same spot of the
      // drawing.
      if (const auto z = o.zuschnitt.find(i); z != o.zuschnitt.end())
        b = b.verschoben(-z->second.links, -z->second.unten);
      else if (const auto g = o.groesse.find(i); g != o.groesse.end())
        b = b.transformiert(g->second.faktor, g->second.dx, g->second.dy);
    }
  }
  return aus;
}

// What changes in the form on one page.
void formularPlanen(Seitenauftrag& a, int i, const SeitenEintrag& e) {
  if (!e.entfernteFelder.empty()) a.entfernt[i] = e.entfernteFelder;
  for (size_t j = 0; j < e.felder.size(); ++j) {
    // The marker is made of page index and place in e.felder. formularAuftrag builds the same
    // marker to find the field again, so neither side may filter or reorder the list.
    if (e.felder[j]->neu)
      a.zeichnung.neueFelder[i].emplace_back(feldMarke(i, j), e.felder[j]);
    else if (e.felder[j]->bewegt())
      a.verschoben[i].push_back(e.felder[j]);
  }
}

// The viewer shows the fields of the file where they stand now. It paints those itself that have another size.
void felderUmstellen(Seitenauftrag& a, int i, const SeitenEintrag& e) {
  const auto dazu = [i](SeitenFelder& liste, const FormFeldPtr& feld) {
    liste[i].push_back(feld->kopie([&](FeldDaten& d) { d.quellRechteck = feld->gezeigtBei(); }));
  };
  for (const FormFeldPtr& f : e.entfernteFelder) dazu(a.entfernt, f);
  // A field of another size goes to the removed ones, because the file would show it in its old
  // size beneath the one that the viewer paints.
  for (const FormFeldPtr& f : e.felder)
    if (f->verlegt()) dazu(f->andersGross() ? a.entfernt : a.verschoben, f);
}

}  // namespace

void PdfBearbeitung::Innen::herkunftPlanen(Seitenauftrag& a, const SeitenListe& seiten) const {
  const SchreibOptionen& o = a.optionen;
  // If just a part is written, links are still resolved against the whole document, since their
  // targets may lie outside the part.
  const SeitenListe& alle = o.dokument ? *o.dokument : seiten;
  const std::unordered_map<int64_t, int> ziele = linkOrte(b, alle);
  a.kennungen.teile = b.seitenteile(alle);
  std::map<std::shared_ptr<PdfDocument>, int> nummern;
  std::map<std::shared_ptr<PdfDocument>, std::set<int>> benutzte;
  for (int i = 0; i < int(seiten.size()); ++i) {
    const PdfPage& seite = *seiten[size_t(i)]->seite;
    // Counted before pages without file bytes are skipped, as kuerzen below looks at these
    // documents too.
    benutzte[seite.document()].insert(seite.pageNumber());
    const auto daten = quellDaten.find(seite.document());
    if (daten == quellDaten.end() || !daten->second.datei) {
      a.herkunft.push_back(std::nullopt);
      continue;
    }
    // Sources are numbered in the order in which they first appear: the first gets 0, the next new
    // one 1. Their data is entered once, when the number is new.
    const auto [nummer, neu] = nummern.try_emplace(daten->first, int(nummern.size()));
    if (neu) {
      a.quellen[nummer->second] = daten->second.datei;
      a.kennungen.nachQuelle[nummer->second] = daten->second.kennungen;
      a.kennungen.verlegt[nummer->second] = daten->second.verlegt;
    }
    const auto ziel = ziele.find(b.seitenKennung(seite));
    // If linkOrte leads to a page with another kennung, this one is not the target of links; that
    // decides between several entries made from one source page.
    a.herkunft.push_back(SeitenHerkunft{
        .quelle = nummer->second,
        .seite = seite.pageNumber(),
        .ziel = ziel == ziele.end() || alle[size_t(ziel->second)]->kennung == seiten[size_t(i)]->kennung});
    const bool geteilt = o.schwaerzStil && o.schwaerzStil->teilung;
    // Tags go where the source has none to give or where redaction divides the page.
    if (daten->second.ohneTags || (geteilt && o.schwaerzung.contains(i))) a.ohneTags.insert(i);
  }
  a.ohneTags.insert(o.ohneTags.begin(), o.ohneTags.end());
  // A source of ten pages of which eight are used sets this. The set holds page numbers once, so a
  // page used twice cannot hide that another is gone.
  a.kuerzen = o.mitAnmerkungen && (!o.schwaerzung.empty() || std::ranges::any_of(benutzte, [](const auto& b) {
                return b.first && b.second.size() < b.first->pages().size();
              }));
  a.sortieren = geschwaerzt && o.mitAnmerkungen && !o.fuerDatei && o.schwaerzung.empty();
}

Seitenauftrag PdfBearbeitung::Innen::seitenauftrag(const SeitenListe& seiten, const SchreibOptionen& o) {
  // Read once, so that comments first stamped by this save share one time.
  const Zeitpunkt zeit = jetzt();
  // Page numbers in added texts count in the most specific list there is: gezaehlt, then the whole
  // document, then the pages that are written.
  const SeitenListe& gezaehlt = o.gezaehlt ? *o.gezaehlt : o.dokument ? *o.dokument : seiten;
  Seitenauftrag a{.optionen = o, .inhalt = inhaltAuftrag(seiten, gezaehlt, o, b)};
  a.umzuege = jeSeite(seiten, &SeitenDaten::umzuege);
  a.zeichnung.schrift = o.schrift;
  a.messbereiche = messbereicheNach(seiten, o);
  a.ebenen = a.inhalt.ebenen = ebenen;
  a.ohneSignaturbilder = !o.mitAnmerkungen && signaturenEntfernen;
  herkunftPlanen(a, seiten);
  // Removing signatures needs the form to be written even if no page lists a field.
  bool formular = signaturenEntfernen;
  for (int i = 0; i < int(seiten.size()); ++i) {
    const SeitenEintrag& e = *seiten[size_t(i)];
    std::vector<int> darunter = o.mitAnmerkungen ? eigeneDarunter(e) : std::vector<int>();
    // Must be worked out before darunter is moved into the map.
    const bool darueber = std::ranges::any_of(darunter, [](int n) { return n > 0; });
    if (darueber) a.eigeneDarunter[i] = std::move(darunter);
    if (darueber || std::ranges::any_of(e.fremde, [](const auto& f) { return f->zuSchreiben(); }))
      a.fremde[i] = e.fremde;
    // The viewer's branch ends here: stamping a comment or planning the form for a mere view would
    // change what the next save writes.
    if (!o.mitAnmerkungen) {
      a.felderZeigen = a.felderZeigen || !e.felder.empty();
      felderUmstellen(a, i, e);
      continue;
    }
    std::vector<AnmerkungPtr> anmerkungen;
    // Redaction marks are left out of the comments; the areas to redact come in through the
    // options.
    for (const AnmerkungPtr& anmerkung : e.anmerkungen)
      if (anmerkung->art != AnmerkungsArt::schwaerzung) anmerkungen.push_back(gestempelt(anmerkung, zeit));
    a.zeichnung.dazu(i, std::move(anmerkungen));
    if (Textwechsel texte = textwechsel(e); !texte.empty()) a.texte[i] = std::move(texte);
    formularPlanen(a, i, e);
    formular = formular || !e.felder.empty() || !e.entfernteFelder.empty();
  }
  // An empty zeichnung.formular is what hatFormular and formularSchreiben take as a sign to leave
  // the form alone.
  if (!o.mitAnmerkungen || !formular) return a;
  AcroFormAuftrag& auftrag = a.zeichnung.formular.emplace(formularAuftrag(seiten, signaturenEntfernen));
  auftrag.seiten = a.herkunft;
  auftrag.quellen = a.quellen;
  a.zeichnung.werte = fuellWerte(seiten);
  return a;
}

// ---------------------------------------------------------------- drawing

namespace {

// PDFium loads the pages that it writes on: none that harms it.
Aufgabe<> seitenPruefen(const SeitenListe& seiten, const Seitenauftrag& a) {
  // The first loop starts the checks without waiting, the second collects the answers. As the map
  // is sorted, the error names the first damaged page; index 0 is reported as page 1.
  std::map<int, Signal<bool>> antworten;  // several processes look at them
  for (int i = 0; i < int(seiten.size()); ++i)
    if (a.beruehrt(i))
      starten([](PdfPagePtr seite, Signal<bool> gut) -> Aufgabe<> { gut.setzen(co_await seite->harmlos()); }(
                                                         seiten[size_t(i)]->seite, antworten[i]));
  for (const auto& [i, gut] : antworten)
    if (!co_await gut)
      throw FormatFehler(tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)}));
}

void ergebnisMelden(const InhaltErgebnis& e, const SchreibOptionen& o) {
  if (o.grau) o.grau(e.farben);
  if (o.schriftErgebnis) o.schriftErgebnis(e.schriften);
  if (o.optimiert) o.optimiert(e.optimiert);
  if (o.alsBild) o.alsBild(e.alsBild);
  for (const std::string& hinweis : e.hinweise)
    if (o.hinweis) o.hinweis(hinweis);
}

// The pages with their changed content. PDFium writes them, and forgets what stands above the fields on them.
Aufgabe<std::shared_ptr<PdfDocument>> inhaltErneuern(std::shared_ptr<PdfDocument> neu, std::vector<PdfPagePtr> seiten,
                                                     const Seitenauftrag& a) {
  // From here the document exists as bytes: raw passes prepare them, the content is written, and
  // the result is opened as a new document for the drawing that follows.
  Bytes pdf = co_await neu->encodePdf();
  co_await neu->dispose();
  const bool formular = a.hatFormular() || a.felderZeigen;
  // A page that becomes a picture, or loses what is hidden, has to know its layers beforehand;
  // later passes could not change what was painted.
  const bool gemalt = a.inhalt.alsBildDpi || !a.inhalt.schwaerzung.empty() ||
                      a.inhalt.ohneVerborgenes;  // with the layers that are to be seen
  if (formular || !a.umzuege.empty() || (gemalt && !a.ebenen.empty()))
    pdf = co_await imHintergrund(
        [&a, pdf = std::exchange(pdf, {}), formular, umzuege = a.umzuege, ansicht = !a.optionen.mitAnmerkungen] {
          PdfRoh d(pdf);
          ebenenSchreiben(d, a.ebenen, a.herkunft, a.quellen);
          // Has to happen before seitenInhaltSchreiben, after which the parents of the fields can
          // no longer be read from the file.
          if (formular) elternMerken(d);
          const std::vector<int> seiten = d.seitenNummern();
          for (const auto& [i, hier] : umzuege) annotationenUmziehen(d, seiten.at(size_t(i)), hier, ansicht);
          return d.nachtragen();
        });
  // A copy, since the job is shared and const, and the later passes still read it.
  InhaltAuftrag inhalt = a.inhalt;
  co_await strukturenLesen(inhalt, std::move(seiten));
  InhaltErgebnis ergebnis = co_await seitenInhaltSchreiben(std::move(pdf), std::move(inhalt));
  ergebnisMelden(ergebnis, a.optionen);
  co_return co_await PdfDocument::openOwn(std::move(ergebnis.pdf));
}

Aufgabe<Bytes> zeichnen(SeitenStand seiten, std::shared_ptr<const Seitenauftrag> a) {
  // Comes before any page is put into the new document, so a damaged page stops the save early.
  co_await seitenPruefen(*seiten, *a);
  std::shared_ptr<PdfDocument> neu = co_await PdfDocument::createNew();
  std::vector<PdfPagePtr> blaetter;
  for (const SeitenEintragPtr& e : *seiten) blaetter.push_back(e->seite);
  neu->setPages(blaetter);
  const Zeichnung& z = a->zeichnung;
  // Changed content brings back a document that was written and reopened. Otherwise assembling is
  // needed just when one of the steps below has something to draw; a plain selection of pages goes
  // straight to encodePdf.
  if (!a->inhalt.leer())
    neu = co_await inhaltErneuern(neu, std::move(blaetter), *a);
  else if (!a->fremde.empty() || !z.anmerkungen.empty() || z.formular || !a->entfernt.empty() || !a->verschoben.empty())
    co_await neu->assemble();
  // Foreign comments come first, then the own ones, then the fields. The counts in eigeneDarunter
  // tell where own comments belong beneath foreign ones.
  if (!a->fremde.empty()) co_await fremdeInDokument(neu, a->fremde, a->optionen.mitAnmerkungen, a->eigeneDarunter);
  if (!z.anmerkungen.empty()) co_await anmerkungenInDokument(neu, z.anmerkungen, z.schrift);
  co_await formularVorbereiten(neu, z.neueFelder, a->entfernt, a->verschoben);
  Bytes pdf = co_await neu->encodePdf();
  starten(neu->dispose());  // meanwhile the passes begin
  co_return pdf;
}

// ---------------------------------------------------------------- completing

// Without its XFA part, nothing but a notice is left of such a form.
bool nurAlsXfa(const PdfDatei& datei) {
  // Both signs are required: a form that has an XFA part but does not ask for rendering still has
  // ordinary pages to show.
  const PdfWert katalog = datei.katalog();
  return datei.wert(katalog, "/NeedsRendering").wahr() && datei.dict(katalog["/AcroForm"]).hat("/XFA");
}

std::map<int, uint32_t> papier(const Seitenauftrag& a) {
  std::map<int, uint32_t> aus;
  // The mask drops the alpha byte: 0xFF202020 becomes 0x202020, while 0xFFFFFFFF becomes white and
  // yields an empty map, as white paper needs nothing beneath it.
  const uint32_t farbe = a.optionen.einfaerben ? a.optionen.einfaerben->hintergrund & 0xFFFFFF : 0xFFFFFF;
  for (size_t i = 0; farbe != 0xFFFFFF && i < a.herkunft.size(); ++i) aus[int(i)] = farbe;
  return aus;
}

// Up to the form fields, which are filled in afterwards.
void ersteDurchgaenge(PdfRoh& roh, const Seitenauftrag& a, std::vector<std::string>& hinweise) {
  Durchgaenge d{roh, hinweise};
  toUnicodeReparieren(roh);
  seitenDateienBehalten(roh, a.herkunft, a.quellen);
  d.lauf(trSpaeter("Papierfarbe"), [&] { papierUnterlegen(roh, papier(a)); });
  d.lauf(trSpaeter("Kommentare"), [&] { annotationenIndirekt(roh); });
  if (a.ohneSignaturbilder)
    for (const int seite : roh.seitenNummern()) annotationenEntfernen(roh, seite, signaturbilder(roh, seite));
  if (a.felderZeigen) d.lauf(trSpaeter("Formularfelder"), [&] { formulareUebernehmen(roh, a.herkunft, a.quellen); });
  // The viewer needs no markers replaced and no form written, so its first passes end here.
  if (!a.optionen.mitAnmerkungen) {
    verborgeneVerstecken(roh, Ebenensicht(roh, a.ebenen));
    return fremdbilderErgaenzen(roh);
  }
  markenErsetzen(d, a.zeichnung, !a.optionen.fuerDatei);
  // Comes after the markers and before formularAusfuellen, which puts values into the fields that
  // are written here.
  formularSchreiben(roh, a.zeichnung);
}

void letzteDurchgaenge(PdfRoh& roh, const Seitenauftrag& a, std::vector<std::string>& hinweise,
                       std::vector<int64_t>& linkSeiten) {
  Durchgaenge d{roh, hinweise};
  const SchreibOptionen& o = a.optionen;
  if (o.mitAnmerkungen) {
    d.lauf(trSpaeter("Kommentare"), [&] {
      // A copy, because the passes below still need the origin of the redacted pages. Without an
      // origin, a page takes over no notes from its source.
      SeitenHerkuenfte herkunft = a.herkunft;
      const bool geteilt = o.schwaerzStil && o.schwaerzStil->teilung && !o.ohneVerborgenes;  // nothing is secret there
      for (const auto& [i, flaechen] : o.schwaerzung)
        if (!geteilt) herkunft.at(size_t(i)).reset();  // they might tell it
      notizenUebernehmen(roh, herkunft, a.quellen);
    });
    for (std::string& text : ausQuellenUebernehmen(roh, a.herkunft, a.quellen, a.ohneTags, a.kennungen,
                                                   o.linkSeiten ? &linkSeiten : nullptr))
      hinweise.push_back(std::move(text));
    // The job counts pages by index, the tag passes by object number; this list translates between
    // them.
    const std::vector<int> seiten = roh.seitenNummern();
    tagTexteAendern(roh, nachSeiten(a.texte, seiten));
    std::unordered_set<int> geschwaerzt;
    for (const auto& [i, flaechen] : o.schwaerzung) geschwaerzt.insert(seiten.at(size_t(i)));
    tagTexteTilgen(roh, geschwaerzt);
    if (std::ranges::any_of(a.quellen, [](const auto& quelle) { return quelle.second && nurAlsXfa(*quelle.second); }))
      hinweise.push_back(tr("Beim Speichern nicht übernommen: {0}", {tr("XFA-Formular")}));
  }
  if (o.fuerDatei) signaturbilderBewahren(roh);  // no signature goes into another file
  if (!a.umzuege.empty()) alteOrteVergessen(roh);
  seitenMasseSchreiben(roh, o.zuschnitt, o.groesse);
  // Collects pages that are both cropped and redacted.
  std::set<int> ohneRest;  // nobody need be warned of it
  for (const auto& [i, box] : o.zuschnitt)
    if (o.schwaerzung.contains(i)) ohneRest.insert(i);
  blaetterKuerzen(roh, ohneRest);
  if (o.mitAnmerkungen) d.lauf(trSpaeter("Messbereiche"), [&] { messbereicheSchreiben(roh, a.messbereiche); });
  // Without layers there is nothing more to do, so passes that do not concern layers belong above
  // this line.
  if (a.ebenen.empty()) return;
  std::vector<std::string> namen;
  for (const Ebene& e : a.ebenen) namen.push_back(e.name);
  d.lauf(trSpaeter("Ebenen der Kommentare"), [&] { ebenenZuordnen(roh, namen); });
  d.lauf(trSpaeter("Ebenen"), [&] { ebenenSchreiben(roh, a.ebenen, a.herkunft, a.quellen); });
}

// An update would keep in the file what was redacted or signed.
Bytes fertigstellen(PdfRoh& roh, const Seitenauftrag& a) {
  // The cutting runs just when kuerzen is set. If pages are gone but nothing had to be cut, an
  // update is still enough.
  const bool gekuerzt = a.kuerzen && ressourcenKuerzen(roh);
  if (a.sortieren) buchstabenSortieren(roh);
  // Sorting, redaction and removed signatures force a whole file, whether or not something was
  // cut.
  const bool ganz =
      a.sortieren || !a.optionen.schwaerzung.empty() || (a.hatFormular() && a.zeichnung.formular->ohneSignaturen);
  return ganz || gekuerzt ? roh.schreiben() : roh.nachtragen();
}

Aufgabe<Bytes> vervollstaendigen(Bytes pdf, std::shared_ptr<const Seitenauftrag> a) {
  // Shared between this coroutine and the background work, which holds its own pointers to them.
  const auto hinweise = std::make_shared<std::vector<std::string>>();
  const auto linkSeiten = std::make_shared<std::vector<int64_t>>();
  const auto roh = co_await imHintergrund([pdf = std::move(pdf), a, hinweise] {
    auto d = std::make_shared<PdfRoh>(pdf);
    ersteDurchgaenge(*d, *a, *hinweise);
    return d;
  });
  // Sits between the two background parts: the fields exist after the first passes, and the last
  // ones must see their finished look.
  co_await formularAusfuellen(roh, a->zeichnung.werte);
  if (a->felderZeigen) co_await feldbilderErgaenzen(roh, {.auchSignierte = true});
  Bytes fertig = co_await imHintergrund([=] {
    letzteDurchgaenge(*roh, *a, *hinweise, *linkSeiten);
    return fertigstellen(*roh, *a);
  });
  // Callbacks run after the background work is over, not from within it.
  if (a->optionen.linkSeiten) a->optionen.linkSeiten(std::move(*linkSeiten));
  for (const std::string& h : *hinweise)
    if (a->optionen.hinweis) a->optionen.hinweis(h);
  co_return fertig;
}

Aufgabe<> schwaerzungNachsehen(Bytes fertig, const Seitenauftrag& a) {
  const SchreibOptionen& o = a.optionen;
  if (o.schwaerzung.empty()) co_return;
  std::map<int, std::vector<PdfRechteck>> flaechen = o.schwaerzung;
  // The areas are given for the uncropped page, but the finished file is cropped: an area starting
  // at 100 on a page with links 30 is looked for at 70.
  for (const auto& [i, box] : o.zuschnitt)
    if (const auto hier = flaechen.find(i); hier != flaechen.end())
      for (PdfRechteck& r : hier->second) r = r.verschoben(-box.links, -box.unten);
  co_await schwaerzungPruefen(fertig, std::move(flaechen), o.schwaerzStil.value_or(SchwaerzStil()), a.inhalt.nummern);
}

}  // namespace

Aufgabe<Bytes> PdfBearbeitung::Innen::schreiben(SeitenStand stand, SchreibOptionen o) {
  // Comes before planning and holds on to this state of the pages, which zeichnen reads while the
  // user may already have another one.
  festgehalten.push_back(stand);
  ebenenErgaenzen(*stand);
  const auto auftrag = std::make_shared<const Seitenauftrag>(seitenauftrag(*stand, o));
  Bytes fertig = co_await vervollstaendigen(co_await zeichnen(stand, auftrag), auftrag);
  // Awaited before the bytes are returned, so an exception from this check leaves the caller
  // without a file.
  co_await schwaerzungNachsehen(fertig, *auftrag);
  co_return fertig;
}

}  // namespace ostrel
