/*
 * Turns the annotations of the pages into one flat list of entries, page by page and in reading
 * order within a page, and works on that list. kommentarEintraege() builds it afresh from the
 * document; KommentarNummern::vergeben() must then run over it, as the entries start with number 0
 * and their identity lives in the numbering object between calls. Searching, filtering and
 * grouping read single entries and change nothing. The hit functions share one splitter,
 * trefferSpans(), whose pieces become either byte ranges or markup.
 */
#include "widgets/kommentare/kommentar_eintraege.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "data/dokument/link_seiten.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/modell/anmerkungen/link_ziel.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "engine/seiteneinheit.h"
#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

// Empty for anything that is no measurement. Angles and counts do not depend on a scale, so they
// stand alone; the others add the scale in brackets, divided by the points per unit of the page so
// that it fits the page's own unit.
std::string messwertVon(const Anmerkung& a, const PdfPagePtr& blatt) {
  if (!istMessung(a.art)) return {};
  if (a.art == AnmerkungsArt::winkel || a.art == AnmerkungsArt::zaehlen) return a.messText();
  return a.messText() + " (" + massstabText(a.massstab / punkteJeEinheit(blatt)) + ")";
}

// Six hex digits for the lower 24 bits, highest first; the top byte, the opacity, is left out. For
// 0x80FF8000 the shifts 20, 16, 12, 8, 4 and 0 give f, f, 8, 0, 0, 0.
std::string farbText(Farbe farbe, bool gross) {
  std::string hex;
  for (int ort = 20; ort >= 0; ort -= 4) hex += (gross ? "0123456789ABCDEF" : "0123456789abcdef")[farbe >> ort & 15];
  return hex;
}

// The latest day first.
std::pair<std::string, std::string> nachTag(const std::optional<Zeitpunkt>& zeit) {
  // "~" sorts behind the digits, so entries without a date form the last group.
  if (!zeit) return {"~", tr("ohne Datum")};
  const auto tage = std::chrono::sys_days(datumVon(*zeit).tag).time_since_epoch().count();
  // Subtracting turns the order round. 7 March 2025 is day 20154 since 1970 and gives 99979845,
  // the day after gives 99979844 and so comes first. For dates since 1970 the keys have eight
  // digits, which makes comparing them as text the same as comparing numbers.
  return {std::to_string(99999999 - tage), datumText(*zeit)};
}

std::string statusTitel(KommentarStatus s) {
  return s == KommentarStatus::keiner ? tr("ohne Status") : tr(bezeichnungVon(s));
}

}  // namespace

// ---------------------------------------------------------------- entries

KommentarEintrag KommentarEintrag::ausAnmerkung(int seite, int index, AnmerkungPtr a, const PdfPagePtr& blatt) {
  // Copies what the cards show, so that an entry can be searched and grouped without asking the
  // annotation again.
  KommentarEintrag e;
  ArtBeschreibung art = beschreibung(a->art);
  e.seite = seite;
  e.index = index;
  e.art = std::move(art.name);
  e.symbol = std::move(art.symbol);
  e.autor = a->autor;
  e.betreff = a->betreffWirksam();
  e.text = kommentarZumTippen(*a);
  e.ebene = a->ebene;
  e.messwert = messwertVon(*a, blatt);
  e.status = a->status;
  e.farbe = a->farbe;
  e.erstellt = a->erstellt;
  // Without a change the creation date counts, so that the entry does not land under "ohne Datum"
  // when grouped by change.
  e.geaendert = a->geaendert ? a->geaendert : a->erstellt;
  e.antworten = a->antworten;
  e.markiert = a->markiert;
  // Last, because the lines above still read through a.
  e.eigene = std::move(a);
  return e;
}

// Layer, measurement, dates and the tick keep their defaults here. Such an entry thus passes the
// layer filter, counts as not ticked and is grouped under "ohne Datum".
KommentarEintrag KommentarEintrag::ausFremder(int seite, int index, FremdeAnmerkungPtr a) {
  KommentarEintrag e;
  e.seite = seite;
  e.index = index;
  e.art = tr(a->typName());
  e.symbol = "kommentar";
  e.autor = getrimmt(a->autor);
  e.betreff = getrimmt(a->betreff);
  e.text = a->text;
  e.status = a->status;
  e.farbe = a->farbe;
  e.antworten = a->alleAntworten();
  e.fremde = std::move(a);
  return e;
}

// Folds case and nothing else: umlauts, ß and double spaces must match as typed. An empty search
// matches everything. The layer name is not searched, the replies with their authors are.
bool KommentarEintrag::passtZurSuche(std::string_view suche) const {
  if (suche.empty()) return true;
  const std::u16string gesucht = kleinGleichLang(zuUtf16(suche));
  const auto enthaelt = [&](const std::string& feld) {
    // Fields far too short are dismissed before the costly conversion. Half the length is used as
    // the limit because a letter's two cases can differ in their UTF-8 bytes.
    return feld.size() >= suche.size() / 2 && kleinGleichLang(zuUtf16(feld)).find(gesucht) != std::u16string::npos;
  };
  return enthaelt(text) || enthaelt(art) || enthaelt(betreff) || enthaelt(autor) || enthaelt(messwert) ||
         std::any_of(antworten.begin(), antworten.end(),
                     [&](const Antwort& a) { return enthaelt(a.text) || enthaelt(a.autor); });
}

std::vector<KommentarEintrag> kommentarEintraege(const SeitenListe& seiten) {
  std::vector<KommentarEintrag> aus;
  for (size_t s = 0; s < seiten.size(); ++s) {
    const SeitenEintrag& seite = *seiten[s];
    // A position, not an iterator: the vector may move its entries while the page is being added.
    const auto erster = ptrdiff_t(aus.size());
    for (size_t i = 0; i < seite.anmerkungen.size(); ++i) {
      KommentarEintrag& e =
          aus.emplace_back(KommentarEintrag::ausAnmerkung(int(s), int(i), seite.anmerkungen[i], seite.seite));
      // Done here because naming the target page needs the whole list of pages. The reference e is
      // valid until the next entry is added, which is why this comes at once.
      if (seite.anmerkungen[i]->art == AnmerkungsArt::link) e.text = mitSeitenname(seiten, e.text);
    }
    // Removed ones are skipped but still counted, so index remains the position in seite.fremde.
    for (size_t i = 0; i < seite.fremde.size(); ++i)
      if (!seite.fremde[i]->entfernt) aus.push_back(KommentarEintrag::ausFremder(int(s), int(i), seite.fremde[i]));
    // Sorts just this page's share. Being stable, it keeps own comments before foreign ones, and
    // each kind in list order, where two have the same place.
    std::ranges::stable_sort(aus.begin() + erster, aus.end(), {},
                             [&](const KommentarEintrag& k) { return leseort(seite, k.rahmen()); });
  }
  return aus;
}

// Three passes, from the surest sign to the weakest: same place and same object, same object
// elsewhere, same place and same kind. Whoever is left gets a new number. Each call replaces what
// is remembered, so a comment missing from one call is forgotten.
void KommentarNummern::vergeben(std::vector<KommentarEintrag>& eintraege) {
  const auto ort = [](const KommentarEintrag& e) { return Ort{e.seite, e.fremde != nullptr, e.index}; };
  // A multimap, since the same annotation can stand on several copied pages, each with its own
  // number. The pointers lead into _plaetze, which therefore must not change before the last line.
  std::unordered_multimap<const void*, const Platz*> bekannt;
  for (const auto& [o, platz] : _plaetze) bekannt.emplace(platz.quelle.get(), &platz);
  std::unordered_set<int> vergeben;
  const auto nehmen = [&](KommentarEintrag& e, const Platz& platz) {
    // Hands out each number once per call and never overwrites one already given. The test of e.nr
    // comes first, so that a numbered entry does not use up a second number.
    if (e.nr == 0 && vergeben.insert(platz.nr).second) e.nr = platz.nr;
  };
  // Those that stayed where they were come first: a copied page shows the same annotations once more.
  for (KommentarEintrag& e : eintraege) {
    e.nr = 0;
    const auto platz = _plaetze.find(ort(e));
    if (platz != _plaetze.end() && platz->second.quelle.get() == e.quelle()) nehmen(e, platz->second);
  }
  // Comments whose page or position has moved are found by their address alone. If one of several
  // numbers is taken, the next is tried.
  for (KommentarEintrag& e : eintraege) {
    if (e.nr != 0) continue;
    const auto [von, bis] = bekannt.equal_range(e.quelle());
    for (auto i = von; i != bis && e.nr == 0; ++i) nehmen(e, *i->second);
  }
  // An annotation that nobody knows yet took the place of one that is gone, or it is new.
  std::map<Ort, Platz> plaetze;
  // An edited annotation is a new object, but stands where the old one stood and has the same
  // kind: that is how it inherits the number. A stamp in the place of a note does not.
  for (KommentarEintrag& e : eintraege) {
    const auto platz = _plaetze.find(ort(e));
    if (platz != _plaetze.end() && platz->second.art == e.art) nehmen(e, platz->second);
    // The counter only rises, so a number once used is not given to another comment later. The
    // first one is 1, as 0 means none.
    if (e.nr == 0) e.nr = ++_letzte;
    // Holding the object keeps its address from being reused by a new annotation, which the next
    // call would take for this one.
    const auto quelle = e.eigene ? std::shared_ptr<const void>(e.eigene) : std::shared_ptr<const void>(e.fremde);
    plaetze.emplace(ort(e), Platz{quelle, e.art, e.nr});
  }
  _plaetze = std::move(plaetze);
}

// ---------------------------------------------------------------- filter and groups

bool KommentarFilter::passtEintrag(const KommentarEintrag& e, const std::set<std::string>& ausgeblendeteEbenen) const {
  // A criterion that is not set lets everything through; those that are set must all fit.
  if ((art && *art != e.art) || (autor && *autor != e.autor) || (status && *status != e.status)) return false;
  if (markiert && *markiert != e.markiert) return false;
  return ausgeblendeteZeigen || e.ebene.empty() || !ausgeblendeteEbenen.count(e.ebene);
}

// The rows follow the order of the enumerators, so a new group needs its row at the same position.
// The parameter just selects the overload.
const std::array<MitgliedTexte, 9>& texte(KommentarGruppe) {
  static constexpr std::array<MitgliedTexte, 9> tafel{{{"seite", "", trSpaeter("Nach Seite")},
                                                       {"art", "", trSpaeter("Nach Art")},
                                                       {"autor", "", trSpaeter("Nach Autor")},
                                                       {"betreff", "", trSpaeter("Nach Betreff")},
                                                       {"farbe", "", trSpaeter("Nach Farbe")},
                                                       {"status", "", trSpaeter("Nach Status")},
                                                       {"statusAutor", "", trSpaeter("Nach Status und Autor")},
                                                       {"erstellt", "", trSpaeter("Nach Erstelldatum")},
                                                       {"datum", "", trSpaeter("Nach Änderungsdatum")}}};
  return tafel;
}

std::pair<std::string, std::string> kommentarGruppe(const KommentarEintrag& e, KommentarGruppe gruppe) {
  const std::string autor = e.autor.empty() ? tr("ohne Autor") : e.autor;
  const std::string status = std::to_string(int(e.status));
  switch (gruppe) {
    case KommentarGruppe::seite: {
      const std::string nr = std::to_string(e.seite);
      // Padded to six digits so that text order is page order: index 11 gives "000011" and comes
      // after "000002". The comparison with 6 keeps the unsigned subtraction from wrapping.
      return {std::string(nr.size() < 6 ? 6 - nr.size() : 0, '0') + nr, tr("Seite {0}", {std::to_string(e.seite + 1)})};
    }
    case KommentarGruppe::art:
      return {e.art, e.art};
    case KommentarGruppe::autor:
      return {e.autor, autor};
    case KommentarGruppe::betreff:
      // The key is in lower case, so subjects that differ only in case share a group, while the
      // title keeps the spelling of the entry asked.
      return {klein(e.betreff), e.betreff.empty() ? tr("ohne Betreff") : e.betreff};
    case KommentarGruppe::farbe:
      if (!e.farbe) return {"~", tr("ohne Farbe")};
      return {farbText(*e.farbe, false), "#" + farbText(*e.farbe, true)};
    case KommentarGruppe::status:
      return {status, statusTitel(e.status)};
    case KommentarGruppe::statusAutor:
      // Status first, so that the groups are ordered by status and by author within it.
      return {status + "|" + e.autor, statusTitel(e.status) + " · " + autor};
    case KommentarGruppe::erstellt:
      return nachTag(e.erstellt);
    case KommentarGruppe::datum:
      return nachTag(e.geaendert);
  }
  return {};
}

// Bytes of UTF-8 would order some characters differently: U+1F600 starts with the unit D83D and
// comes before U+FF01 here, but after it when compared as UTF-8.
bool kleinerUtf16(const std::string& a, const std::string& b) { return zuUtf16(a) < zuUtf16(b); }

// ---------------------------------------------------------------- hits of the search

std::vector<TextStueck> trefferSpans(std::string_view text, std::string_view suche) {
  // Needed for more than speed: an empty search would be found at p again and again, and the loop
  // below would never end.
  if (suche.empty()) return {{std::string(text), false}};
  // Hits are found in the folded text and cut out of the original. That works because folding
  // keeps the length, so a position means the same character in both.
  const std::u16string ganz = zuUtf16(text), klein = kleinGleichLang(ganz), gesucht = kleinGleichLang(zuUtf16(suche));
  std::vector<TextStueck> aus;
  size_t p = 0;
  const auto dazu = [&](size_t bis, bool treffer) {
    if (bis > p) aus.push_back({zuUtf8(std::u16string_view(ganz).substr(p, bis - p)), treffer});
    p = bis;
  };
  // Goes on behind the last hit, so hits never overlap: "aa" in "aaa" gives one hit and a
  // remaining "a".
  for (size_t ort = klein.find(gesucht); ort != std::u16string::npos; ort = klein.find(gesucht, p)) {
    dazu(ort, false);
    dazu(ort + gesucht.size(), true);
  }
  dazu(ganz.size(), false);
  return aus;
}

// Adds up the UTF-8 lengths of the pieces. For "ä" in "ÄÖ ä" they are 2, 3 and 2 bytes, which
// gives the ranges 0 to 2 and 5 to 7.
std::vector<std::pair<size_t, size_t>> trefferStellen(std::string_view text, std::string_view suche) {
  std::vector<std::pair<size_t, size_t>> aus;
  size_t ort = 0;
  for (const TextStueck& s : trefferSpans(text, suche)) {
    if (s.treffer) aus.emplace_back(ort, ort + s.text.size());
    ort += s.text.size();
  }
  return aus;
}

std::string trefferMarkup(std::string_view text, std::string_view suche) {
  std::string aus;
  for (const TextStueck& s : trefferSpans(text, suche)) {
    // Escaped after splitting, so that a search for "amp" cannot hit inside an entity. "&" has to
    // go first, otherwise "<" would end as "&amp;lt;".
    std::string t = ersetzt(ersetzt(ersetzt(s.text, "&", "&amp;"), "<", "&lt;"), ">", "&gt;");
    aus += s.treffer ? "<span background=\"#FFEB3B\" foreground=\"#1B1B1B\">" + t + "</span>" : t;
  }
  return aus;
}

}  // namespace ostrel
