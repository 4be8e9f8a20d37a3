// Edits of what lies on the pages: annotations, form fields, text changes. None touches the file; each installs one new
// list of pages.
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "data/dokument/ablage.h"
#include "data/dokument/bearbeitung_innen.h"
#include "data/dokument/handschrift.h"
#include "data/dokument/speichern_teile.h"
#include "data/dokument/umzuege.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/auf_bild.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/mitgehen.h"
#include "data/modell/anmerkungen/urteile.h"
#include "data/modell/formular/feld_ablage.h"
#include "data/modell/formular/formular_daten.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/protokoll.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// A copy of the list with the first `alt` replaced; nothing when it is not there.
template <class T>
std::optional<std::vector<T>> ersetzt(const std::vector<T>& liste, const T& alt, T neu) {
  // The search compares with ==, which for shared pointers means the same object and not the same
  // content. A caller must therefore pass the very pointer that stands in the list.
  const auto ort = std::ranges::find(liste, alt);
  // The missing result differs from an unchanged copy on purpose: callers test it and install no
  // new list of pages when `alt` has gone meanwhile.
  if (ort == liste.end()) return std::nullopt;
  std::vector<T> aus = liste;
  aus[size_t(ort - liste.begin())] = std::move(neu);
  return aus;
}

// `neue` must be another vector than `liste`, because inserting a vector's own range into itself
// is undefined.
template <class T>
void anhaengen(std::vector<T>& liste, const std::vector<T>& neue) {
  liste.insert(liste.end(), neue.begin(), neue.end());
}

// What a page was measured with holds for it from now on, wherever the measurements come from.
void anmerkungenDazu(SeitenDaten& d, const std::vector<AnmerkungPtr>& neue) {
  // The comments are appended at the end. kommentareEinlesen relies on the same order in its own
  // code, so newcomers keep standing behind what was there.
  anhaengen(d.anmerkungen, neue);
  massstabErgaenzen(d.messbereiche, neue);
}

// The column is looked up in both spellings, the capitalised one first. A cell that is empty after
// trimming counts like a missing one and gives `vorgabe`. The ending comes off here because
// formulareAusCsv appends ".pdf" itself, after it has added a counter where two names collide.
std::string dateinameAus(const FeldWerte& zeile, const std::string& vorgabe) {
  const std::string* wunsch = zeile.finden("Dateiname");
  if (!wunsch) wunsch = zeile.finden("dateiname");
  const std::string gewuenscht(wunsch ? getrimmt(*wunsch) : "");
  return ohnePdf(gewuenscht.empty() ? vorgabe : sichererDateiname(gewuenscht));
}

}  // namespace

// The page with these values in its fields; the same entry when it has none of them.
SeitenEintragPtr mitWerten(const SeitenEintragPtr& eintrag, const FeldWerte& werte, bool auchNurLesen) {
  // A field is hit when `werte` has an entry for its name. Read-only fields count only with
  // `auchNurLesen`; feldWerteSetzen and the CSV run pass true, values that come along with a text
  // change pass false.
  const auto trifft = [&](const FormFeldPtr& f) { return werte.finden(f->name) && (auchNurLesen || !f->nurLesen); };
  // Handing back the same pointer matters: lists of pages are compared by their pointers to see
  // whether anything changed.
  if (std::ranges::none_of(eintrag->felder, trifft)) return eintrag;
  return eintrag->mit([&](SeitenDaten& d) {
    // The value goes through the field's own `passend`, so what is stored may differ from what
    // `werte` holds.
    for (FormFeldPtr& feld : d.felder)
      if (trifft(feld)) feld = feld->kopie([&](FeldDaten& f) { f.wert = feld->passend(*werte.finden(feld->name)); });
  });
}

// Turns calculated fields into plain ones when a source of theirs is among the names in `weg`. The
// value they show stays, only the calculation goes. The list is changed in place and not
// installed; that is left to the caller, who also gets the names of the fields concerned.
std::set<std::string> summenFestschreiben(SeitenListe& seiten, const std::set<std::string>& weg) {
  std::set<std::string> summen;
  // A source counts as gone when its own name or a name below it is in `weg`. The added dot keeps
  // whole parts together: the source "Summe" is hit by "Summe.netto", but not by "Summen".
  const auto zaehlt = [&](const FormFeldPtr& f) {
    return f->berechnung && std::ranges::any_of(f->berechnung->felder, [&](const std::string& quelle) {
             return std::ranges::any_of(weg, [&](const auto& n) { return n == quelle || n.starts_with(quelle + "."); });
           });
  };
  for (SeitenEintragPtr& e : seiten)
    if (std::ranges::any_of(e->felder, zaehlt))
      e = e->mit([&](SeitenDaten& d) {
        for (FormFeldPtr& f : d.felder) {
          if (!zaehlt(f)) continue;
          summen.insert(f->name);
          f = f->kopie([](FeldDaten& k) {
            k.berechnung.reset();
            // `umgebaut` marks only fields that are not `neu`; for a new one it is set to false.
            k.umgebaut = !k.neu;
          });
        }
      });
  return summen;
}

// The common way to change one page. The list is copied, the one entry is replaced by a changed
// one and the result is installed in a single step, so whoever still holds the old list keeps
// seeing the old state. A page number outside the list throws before anything is installed. Each
// call installs a list, even if `aendern` did nothing, which is why callers check first.
void PdfBearbeitung::Innen::seiteAendern(int seite, const std::function<void(SeitenDaten&)>& aendern) {
  SeitenListe liste = *eintraege;
  SeitenEintragPtr& eintrag = liste.at(size_t(seite));
  eintrag = eintrag->mit(aendern);
  setzen(std::move(liste));
}

void PdfBearbeitung::anmerkungHinzufuegen(int seite, AnmerkungPtr anmerkung) {
  _i->seiteAendern(seite, [&](SeitenDaten& d) { anmerkungenDazu(d, {std::move(anmerkung)}); });
}

// Adds comments to several pages with one install. Pages outside the document and empty lists are
// passed over without an error, unlike in felderHinzufuegen, which throws.
void PdfBearbeitung::anmerkungenHinzufuegen(const std::map<int, std::vector<AnmerkungPtr>>& neue) {
  SeitenListe liste = eintraege();
  for (const auto& [seite, anmerkungen] : neue)
    if (seite >= 0 && seite < seitenzahl() && !anmerkungen.empty())
      liste[size_t(seite)] = liste[size_t(seite)]->mit([&](SeitenDaten& d) {
        // vonFotos is asked before the new comments join, while `messbereiche` still holds only
        // what the page had. The measurements of the new comments are added after that.
        std::ranges::move(vonFotos(d.messbereiche, anmerkungen), std::back_inserter(d.messbereiche));
        anmerkungenDazu(d, anmerkungen);
      });
  // Untouched entries keep their pointers, so equal lists mean that no page got anything, and no
  // new state is installed.
  if (liste == eintraege()) return;
  _i->setzen(std::move(liste));
  // What comes from another document may lie on a layer that this one does not know yet.
  const size_t vorher = _i->ebenen.size();
  // This runs after the install because it reads the entries as they are now, with the new
  // comments in them. The layer state is counted up only if the list of layers really grew.
  for (const auto& [seite, anmerkungen] : neue)
    if (seite >= 0 && seite < seitenzahl()) _i->ebenenErgaenzen({eintraege()[size_t(seite)]});
  if (_i->ebenen.size() > vorher) ++_i->staende.ebenen;
}

void PdfBearbeitung::anmerkungErsetzen(int seite, const AnmerkungPtr& alt, AnmerkungPtr neu) {
  anmerkungenErsetzen(seite, {{alt, std::move(neu)}});
}

// Replaces several comments of one page in one step. Pairs whose first comment is not on the page,
// or whose two sides are the same object, are skipped. If no pair remains, nothing is installed.
void PdfBearbeitung::anmerkungenErsetzen(int seite, const std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>& paare) {
  std::vector<AnmerkungPtr> liste = eintraege().at(size_t(seite))->anmerkungen;
  std::unordered_map<AnmerkungPtr, size_t> orte;
  // The map spares a search through the whole list for each pair. If a pointer stands in the list
  // twice, its first place counts.
  for (size_t i = 0; i < liste.size(); ++i) orte.try_emplace(liste[i], i);
  bool anders = false;
  for (const auto& [alt, neu] : paare) {
    const auto ort = orte.find(alt);
    if (ort == orte.end() || alt == neu) continue;
    const size_t i = ort->second;
    liste[i] = neu;
    // Moving the entry to the new pointer lets pairs build on each other. With A at place 0 and
    // the pairs A to B and B to C, the first puts B at 0 and files B under 0, and the second finds
    // it there and leaves C.
    orte.erase(ort);
    orte.try_emplace(neu, i);
    anders = true;
  }
  if (!anders) return;
  std::vector<AnmerkungPtr> alte, neue;
  // All pairs are handed on, also those that were skipped above, so mitBildern sees the full lists
  // side by side, the same index for old and new.
  for (const auto& [alt, neu] : paare) alte.push_back(alt), neue.push_back(neu);
  _i->seiteAendern(seite, [&](SeitenDaten& d) {
    d.anmerkungen = std::move(liste);
    d.messbereiche = mitBildern(std::move(d.messbereiche), alte, neue);
  });
}

// Takes the list as it is and leaves `messbereiche` alone. Where measurements of pictures must
// follow, use anmerkungenErsetzen or anmerkungenEntfernen instead.
void PdfBearbeitung::anmerkungenAendern(int seite, std::vector<AnmerkungPtr> anmerkungen) {
  _i->seiteAendern(seite, [&](SeitenDaten& d) { d.anmerkungen = std::move(anmerkungen); });
}

void PdfBearbeitung::anmerkungEntfernen(int seite, const AnmerkungPtr& anmerkung) {
  anmerkungenEntfernen(seite, {anmerkung});
}

namespace {

// Files keep whole seconds.
std::vector<Antwort> mitNeuen(std::vector<Antwort> da, const std::vector<Antwort>& andere,
                              const std::vector<Antwort>& auch = {}) {
  using namespace std::chrono_literals;
  for (const Antwort& a : andere) {
    // The same answer may have one time with fractions and one without, so less than a second
    // either way counts as equal: 10:00:05.7 and 10:00:05 are one answer. `auch` serves only for
    // this comparison; its answers are not in the result. Since `da` grows as the loop runs, a
    // duplicate within `andere` is caught too.
    const auto dieselbe = [&](const Antwort& b) {
      return a.text == b.text && a.autor == b.autor && a.zeit - b.zeit < 1s && b.zeit - a.zeit < 1s;
    };
    if (std::ranges::any_of(da, dieselbe) || std::ranges::any_of(auch, dieselbe)) continue;
    // Each answer goes before the first one that is later, so one with an equal time lands behind
    // those already there.
    da.insert(std::ranges::find_if(da, [&](const Antwort& b) { return b.zeit > a.zeit; }), a);  // as people talked
  }
  return da;
}

// What others thought of it comes in by its time; whose verdict has none, judged before all the others.
template <class Kommentar>
bool urteileDazu(Kommentar& k, const Anmerkung& gelesen, bool hier = false) {
  bool neues = false;
  for (Urteil& u : urteile(gelesen)) {
    // Read afresh in each round, because the round before may have changed the verdicts of `k`.
    const std::vector<Urteil> da = urteile(k, hier);
    if (std::ranges::any_of(da, [&](const Urteil& v) { return dasselbe(u, v); })) continue;
    // "No verdict" says something only where it takes back an earlier one; on a comment without
    // verdicts it is dropped.
    if (u.status == KommentarStatus::keiner && da.empty()) continue;
    neues = u.hier = true;
    // The verdict becomes the current one if there was none, if the current one has no time, or if
    // it is later. With a current verdict of 10:00, one of 11:00 takes its place and the earlier
    // ones move to `fruehereUrteile`, while one of 09:00 is only filed there.
    if (da.empty() || !k.statusZeit || (u.zeit && *u.zeit > *k.statusZeit)) {
      k.fruehereUrteile = da;
      k.status = u.status, k.statusAutor = u.autor, k.statusZeit = u.zeit;
    } else {
      auto& liste = k.fruehereUrteile;
      // The list stays sorted by time. A verdict without a time sorts before those with one, and
      // equal times keep the order in which they came.
      liste.insert(std::ranges::upper_bound(liste, u.zeit, {}, &Urteil::zeit), u);
    }
  }
  return neues;
}

// Only the conversation is taken over: answers, the mark and verdicts. Words and place stay as
// they are here. The mark can be set by a reading but not removed by one.
AnmerkungPtr mitGespraech(const AnmerkungPtr& hier, const Anmerkung& gelesen) {
  return hier->kopie([&](AnmerkungsDaten& d) {
    d.antworten = mitNeuen(d.antworten, gelesen.antworten);
    d.markiert = d.markiert || gelesen.markiert;
    urteileDazu(d, gelesen);
  });
}

// What counts as the words of a comment when two are compared: messInhalt for measurements, the
// text for all others. Both sides of a comparison must use it.
std::string gesagt(const Anmerkung& a) { return istMessung(a.art) ? a.messInhalt() : a.text; }

// The same words of the same person in the same place.
bool abschrift(const Anmerkung& a, const Anmerkung& b) {
  // The distance is taken between the middles of both outlines. Middles at (100, 200) and (100.5,
  // 200) are the same place, at (102, 200) they are not.
  constexpr double NAH = 1;
  return a.art == b.art && gesagt(a) == gesagt(b) && a.autor == b.autor &&
         abstand(a.umriss().mitte(), b.umriss().mitte()) < NAH;
}

// Programs draw the same comment a little larger or smaller.
bool spaeterVerlegt(const Anmerkung& gelesen, const PdfRechteck& hier, const std::optional<Zeitpunkt>& geaendert) {
  // Both times must be known and the read one must be later; without them the comment counts as
  // not moved. A middle that lies 5 away is thus still the same comment, one that lies 30 away
  // with a later time is not.
  constexpr double WEIT = 12;
  return geaendert && gelesen.geaendert && *gelesen.geaendert > *geaendert &&
         abstand(gelesen.umriss().mitte(), hier.mitte()) > WEIT;
}

// The new words of a replacement stand in the mark beside it.
const std::string& textVon(const std::vector<FremdeAnmerkungPtr>& alle, const FremdeAnmerkung& f) {
  // The group is consulted only when the comment has no text itself. Without a group, or when
  // nobody bears its name, the empty text comes back. The result is a reference into an entry of
  // `alle`, so use it before that entry is replaced.
  const auto marke = f.gruppe.empty() ? alle.end() : std::ranges::find(alle, f.gruppe, &FremdeDaten::name);
  return f.text.empty() && marke != alle.end() ? (*marke)->text : f.text;
}

// For comments that came with the file. Nothing is changed in place: new answers go into
// `eigeneAntworten`, verdicts into a copy. When the reading brings nothing new, the same pointer
// comes back, and callers take that as unchanged.
FremdeAnmerkungPtr mitGespraech(const FremdeAnmerkungPtr& hier, const Anmerkung& gelesen) {
  FremdeAenderung neu;
  // The answers that the file already holds are passed only for comparison; otherwise they would
  // be added a second time as own ones.
  const auto antworten = mitNeuen(hier->eigeneAntworten, gelesen.antworten, hier->antworten);
  if (antworten != hier->eigeneAntworten) neu.eigeneAntworten = antworten;
  FremdeDaten beurteilt = *hier;
  if (urteileDazu(beurteilt, gelesen, hier->statusGeaendert)) {
    // Once set, this flag stays set; otherwise it follows from whether status, author or time of
    // the verdict differ from before.
    beurteilt.statusGeaendert = hier->statusGeaendert || beurteilt.status != hier->status ||
                                beurteilt.statusAutor != hier->statusAutor || beurteilt.statusZeit != hier->statusZeit;
    return std::make_shared<const FremdeAnmerkung>(std::move(beurteilt))->kopie(std::move(neu));
  }
  return neu.eigeneAntworten ? hier->kopie(std::move(neu)) : hier;
}

// What was said to a comment that is no longer here, as one of its own.
AnmerkungPtr alsKommentar(const Anmerkung& gespraech) {
  // Without answers there is nothing to keep, and kommentareEinlesen adds no comment for a null
  // pointer.
  if (gespraech.antworten.empty()) return nullptr;
  return gespraech.kopie([](AnmerkungsDaten& d) {
    // This must be a copy, because the next line erases the answer it came from. A conversation
    // "k7" with the answers x and y becomes the comment "k7-antwort" that says x and has y as its
    // answer.
    const Antwort erste = d.antworten.front();
    d.antworten.erase(d.antworten.begin());
    d.text = erste.text;
    d.autor = erste.autor;
    d.erstellt = d.geaendert = erste.zeit;
    // The name has to differ from that of the comment that is gone, and stays the same at each
    // reading, so a second reading finds this comment again by name.
    d.name += "-antwort";
  });
}

}  // namespace

// False: the comment with this name is not here.
bool PdfBearbeitung::Innen::gespraechDazu(SeitenListe& liste, const Anmerkung& gespraech) {
  // The first page that has the name wins, and on that page an own comment goes before one from
  // the file. Only the list passed in is changed, nothing is installed.
  for (SeitenEintragPtr& seite : liste) {
    const auto eigene =
        std::ranges::find_if(seite->anmerkungen, [&](const AnmerkungPtr& a) { return b.nameVon(a) == gespraech.name; });
    const auto fremde = std::ranges::find_if(
        seite->fremde, [&](const FremdeAnmerkungPtr& f) { return !f->entfernt && f->name == gespraech.name; });
    const bool eigen = eigene != seite->anmerkungen.end();
    if (!eigen && fremde == seite->fremde.end()) continue;
    // Both iterators point into the old entry. It stays alive until `seite` is assigned below, and
    // its positions hold for `d`, which starts with the same lists.
    const SeitenEintragPtr neu = seite->mit([&](SeitenDaten& d) {
      if (eigen)
        d.anmerkungen[size_t(eigene - seite->anmerkungen.begin())] = mitGespraech(*eigene, gespraech);
      else
        d.fremde[size_t(fremde - seite->fremde.begin())] = mitGespraech(*fremde, gespraech);
    });
    // The entry is exchanged only if a comment became another object. The result is true in both
    // cases: the comment was found, so its answers must not become a comment of their own.
    if (neu->anmerkungen != seite->anmerkungen || neu->fremde != seite->fremde) seite = neu;
    return true;
  }
  return false;
}

// Pages may have moved since the file was written: comments that stand here tell where theirs are now, and pages
// without any go along with the one before them.
std::map<int, int> PdfBearbeitung::Innen::jetzigeSeiten(const std::map<int, std::vector<AnmerkungPtr>>& gelesene) {
  // One name may stand on several pages, hence a set of pages for each name. Removed comments and
  // those without a name give no hint and are left out.
  std::unordered_map<std::string, std::set<int>> orte;
  for (int i = 0; i < int(eintraege->size()); ++i) {
    for (const AnmerkungPtr& a : (*eintraege)[size_t(i)]->anmerkungen) orte[nameVon(a)].insert(i);
    for (const FremdeAnmerkungPtr& f : (*eintraege)[size_t(i)]->fremde)
      if (!f->entfernt && !f->name.empty()) orte[f->name].insert(i);
  }
  std::map<int, int> aus;
  // The shift carries over from page to page in ascending order. If comments of page 4 are found
  // on page 6, the shift is 2, and a page 5 without known comments goes to 7. Should there be no
  // page 7, it stays at 5.
  int weg = 0;
  for (const auto& [i, kommentare] : gelesene) {
    std::map<int, int> stimmen;
    for (const AnmerkungPtr& a : kommentare)
      if (const auto da = a->name.empty() ? orte.end() : orte.find(a->name); da != orte.end())
        for (const int j : da->second) ++stimmen[j];
    // Each comment that is found votes for its pages. Most votes win; at a tie the page with the
    // same number is preferred, and after that the lowest one.
    const auto guete = [i = i](const auto& s) { return std::pair(s.second, s.first == i); };
    if (!stimmen.empty()) weg = std::ranges::max_element(stimmen, {}, guete)->first - i;
    aus[i] = i + weg >= 0 && i + weg < int(eintraege->size()) ? i + weg : i;
  }
  return aus;
}

// Brings in comments and conversations from another copy without doubling what is here.
// Conversations are settled first by name, then the pages of the read comments are matched to the
// present ones, then each comment either joins its counterpart or is appended. All of it ends in
// one install.
void PdfBearbeitung::kommentareEinlesen(std::map<int, std::vector<AnmerkungPtr>> gelesene,
                                        const std::map<int, std::vector<AnmerkungPtr>>& gespraeche) {
  SeitenListe liste = eintraege();
  // An answered comment that no longer exists comes back as a comment made from its answers. It
  // joins `gelesene` and so takes the same way as the others, which is why that map is passed by
  // value.
  for (const auto& [i, alle] : gespraeche)
    for (const AnmerkungPtr& a : alle)
      if (!_i->gespraechDazu(liste, *a))
        if (AnmerkungPtr neu = alsKommentar(*a)) gelesene[i].push_back(std::move(neu));
  // Must follow the loop above, which may add pages to `gelesene`: `seiten.at` below throws for a
  // page that is not in the map.
  const std::map<int, int> seiten = _i->jetzigeSeiten(gelesene);
  std::map<int, std::vector<AnmerkungPtr>> neue;
  for (const auto& [gezaehlt, kommentare] : gelesene) {
    const int i = seiten.at(gezaehlt);
    if (i < 0 || i >= seitenzahl()) continue;
    SeitenEintragPtr& seite = liste[size_t(i)];
    const SeitenEintragPtr neu = seite->mit([&](SeitenDaten& d) {
      // Only what stood here before may be matched by name in the first loop. Comments appended
      // during this reading are skipped there, so two read ones of one name do not melt together
      // in it.
      const std::vector<AnmerkungPtr> vorher = d.anmerkungen;
      for (AnmerkungPtr a : kommentare) {
        // Does two things: it notes in `da` that the name occurs here, and returns true only if
        // the words agree as well. The note decides later whether the comment comes in as another
        // version. A comment without a name matches nothing and comes in as new.
        const auto gleich = [&](const std::string& name, const std::string& text, bool& da) {
          da = da || (!a->name.empty() && name == a->name);
          return !a->name.empty() && name == a->name && text == gesagt(*a);
        };
        bool benannt = false, dabei = false;
        for (AnmerkungPtr& hier : d.anmerkungen) {
          if (dabei || std::ranges::find(vorher, hier) == vorher.end()) continue;
          const bool zuSeite = hier->text.starts_with("seite:") && a->text.starts_with("seite:");  // it may have moved
          const std::string text = zuSeite ? a->text : gesagt(*hier);
          // `gleich` comes first so that `benannt` is set even when the words differ or the
          // comment has moved.
          if (!gleich(nameVon(hier), text, benannt) || spaeterVerlegt(*a, hier->umriss(), zeitenVon(*hier).second))
            continue;
          hier = mitGespraech(hier, *a);
          dabei = true;
        }
        // Comments from the file are tried only if no own one fitted. The check for removed ones
        // stands before `gleich`, so a comment deleted here does not count as a bearer of the
        // name.
        for (FremdeAnmerkungPtr& hier : d.fremde) {
          if (dabei || hier->entfernt || !gleich(hier->name, textVon(d.fremde, *hier), benannt) ||
              spaeterVerlegt(*a, hier->rechteck, hier->geaendert))
            continue;
          hier = mitGespraech(hier, *a);
          dabei = true;
        }
        if (dabei) continue;
        if (benannt) {  // with other words or elsewhere it is another one, which an earlier reading may have brought
          const auto schon =
              std::ranges::find_if(d.anmerkungen, [&](const AnmerkungPtr& h) { return abschrift(*h, *a); });
          if (schon != d.anmerkungen.end()) {
            *schon = mitGespraech(*schon, *a);
            continue;
          }
          // Without its name it cannot be confused with the comment that is already here, and the
          // addition to the subject tells readers why two of them stand on the page.
          a = a->kopie([](AnmerkungsDaten& k) {
            k.name.clear();
            k.betreff = tr("{0} (andere Fassung)", {k.betreff.empty() ? betreffVorgabe(k.art) : k.betreff});
          });
        }
        // Filed before the next line moves the pointer away. `neue` grows in step with the end of
        // the page's list, and the shortening below depends on that.
        neue[i].push_back(a);
        d.anmerkungen.push_back(std::move(a));
      }
    });
    // Keeping the old entry when both lists are equal is what lets the comparison after the loop
    // notice that nothing came in.
    if (neu->anmerkungen != seite->anmerkungen || neu->fremde != seite->fremde) seite = neu;
  }
  if (liste == eintraege()) return;  // all of it was here already
  // Who got an answer keeps its name, whatever came in beside it.
  SeitenListe beantwortet = liste;
  for (const auto& [i, dazu] : neue)
    beantwortet[size_t(i)] =
        liste[size_t(i)]->mit([&](SeitenDaten& d) { d.anmerkungen.resize(d.anmerkungen.size() - dazu.size()); });
  _i->vererben(beantwortet);
  _i->setzen(std::move(liste));
  zeitenBehalten(neue);
}

// Comments are found by pointer. If none of them stands on the page, nothing is installed;
// otherwise the measurements that belong to removed pictures go in the same step.
void PdfBearbeitung::anmerkungenEntfernen(int seite, const std::vector<AnmerkungPtr>& anmerkungen) {
  const std::unordered_set<AnmerkungPtr> weg(anmerkungen.begin(), anmerkungen.end());
  std::vector<AnmerkungPtr> liste = eintraege().at(size_t(seite))->anmerkungen;
  if (!std::erase_if(liste, [&](const auto& a) { return weg.contains(a); })) return;
  _i->seiteAendern(seite, [&](SeitenDaten& d) {
    d.anmerkungen = std::move(liste);
    d.messbereiche = ohneBilder(std::move(d.messbereiche), anmerkungen);
  });
}

int PdfBearbeitung::anmerkungWiederholen(int quelle, const std::vector<AnmerkungPtr>& was,
                                         const std::vector<int>& ziele) {
  SeitenWahl seiten(ziele.begin(), ziele.end());
  // The source page and pages outside the document are dropped. For source 2 and targets 2, 3 and
  // 9 in a document of five pages, only page 3 remains and the result is 1. If none remains,
  // anmerkungenHinzufuegen installs nothing.
  std::erase_if(seiten, [&](int i) { return i == quelle || i < 0 || i >= seitenzahl(); });
  const Herkunftsseite hier = herkunftVon(*this, quelle);
  std::map<int, std::vector<AnmerkungPtr>> neue;
  // The answers stay with the original, since they belong to the conversation there. Each target
  // gets its own version, fitted by aufSeite.
  for (const int seite : seiten) neue[seite] = aufSeite(ohneAntworten(was), hier, *this, seite);
  anmerkungenHinzufuegen(neue);
  return int(seiten.size());
}

// Without `seiten` it covers the whole document. Redactions and links are not comments in this
// sense and stay. The result counts own comments and, with `fremde`, those from the file.
int PdfBearbeitung::kommentareLoeschen(bool fremde, const std::optional<SeitenWahl>& seiten) {
  SeitenListe liste = eintraege();
  int geloescht = 0;
  for (int i = 0; i < seitenzahl(); ++i) {
    if (seiten && !seiten->contains(i)) continue;
    SeitenEintragPtr& eintrag = liste[size_t(i)];
    const int vorher = geloescht;
    const SeitenEintragPtr neu = eintrag->mit([&](SeitenDaten& d) {
      // Must come before the erasing, because it needs the list that still contains the pictures.
      d.messbereiche = ohneBilder(std::move(d.messbereiche), d.anmerkungen);
      geloescht += int(std::erase_if(d.anmerkungen, [](const auto& a) {
        return a->art != AnmerkungsArt::schwaerzung && a->art != AnmerkungsArt::link;
      }));
      if (!fremde) return;
      for (FremdeAnmerkungPtr& f : d.fremde) {
        if (f->entfernt) continue;
        // Comments from the file stay in the list and are only marked as removed; the other
        // methods here skip them by that mark.
        f = f->kopie({.entfernt = true});
        ++geloescht;
      }
    });
    // A page on which nothing was counted keeps its entry.
    if (geloescht > vorher) eintrag = neu;
  }
  if (geloescht) _i->setzen(std::move(liste));
  return geloescht;
}

void PdfBearbeitung::fremdeErsetzen(int seite, const FremdeAnmerkungPtr& alt, FremdeAnmerkungPtr neu) {
  // Read before `neu` is moved into the list, after which the pointer is empty.
  const bool weg = neu->entfernt;
  auto liste = ersetzt(eintraege().at(size_t(seite))->fremde, alt, std::move(neu));
  if (!liste) return;
  // The members are found by the name of the removed comment. Asking for a group that is not empty
  // keeps a comment without a name from taking along everything that has no group.
  if (weg)  // with what belongs to it and says nothing itself: the strike-out of a replacement
    for (FremdeAnmerkungPtr& f : *liste)
      if (!f->gruppe.empty() && f->gruppe == alt->name && f->text.empty()) f = f->kopie({.entfernt = true});
  _i->seiteAendern(seite, [&](SeitenDaten& d) { d.fremde = std::move(*liste); });
}

// One name is one field: in one more place it says what it says already.
void PdfBearbeitung::feldHinzufuegen(int seite, FormFeldPtr feld) {
  // Both name and type must agree. The first field that does supplies the content, the new one its
  // place; a field with the same name but another type is not joined.
  for (const FormFeldPtr& f : _i->felder())
    if (f->name == feld->name && f->typ == feld->typ) {
      feld = ortVon(*f, *feld);
      break;
    }
  _i->seiteAendern(seite, [&](SeitenDaten& d) { d.felder.push_back(std::move(feld)); });
}

// A page number outside the list throws while the copy is being filled, so either all pages get
// their fields or none. Unlike feldHinzufuegen, it does not look for fields of the same name.
void PdfBearbeitung::felderHinzufuegen(const std::map<int, std::vector<FormFeldPtr>>& neue) {
  if (neue.empty()) return;
  SeitenListe liste = eintraege();
  for (const auto& [seite, felder] : neue)
    liste.at(size_t(seite)) = liste.at(size_t(seite))->mit([&](SeitenDaten& d) { anhaengen(d.felder, felder); });
  _i->setzen(std::move(liste));
}

void PdfBearbeitung::felderAendern(int seite, std::vector<FormFeldPtr> felder) {
  _i->seiteAendern(seite, [&](SeitenDaten& d) { d.felder = std::move(felder); });
}

// If `alt` is no longer on the page, nothing happens and no new state is installed.
void PdfBearbeitung::feldErsetzen(int seite, const FormFeldPtr& alt, FormFeldPtr neu) {
  if (auto liste = ersetzt(eintraege().at(size_t(seite))->felder, alt, std::move(neu)))
    felderAendern(seite, std::move(*liste));
}

void PdfBearbeitung::felderEntfernen(const std::vector<FormFeldPtr>& felder) {
  const std::set<FormFeldPtr> weg(felder.begin(), felder.end());
  const auto geht = [&](const FormFeldPtr& f) { return weg.contains(f); };
  SeitenListe liste = eintraege();
  for (SeitenEintragPtr& e : liste)
    if (std::ranges::any_of(e->felder, geht))
      e = e->mit([&](SeitenDaten& d) {
        // Fields that are not new are kept in `entfernteFelder`; new ones simply vanish. The
        // copying has to come before the erasing, or there would be nothing left to copy.
        std::ranges::copy_if(d.felder, std::back_inserter(d.entfernteFelder),
                             [&](const FormFeldPtr& f) { return geht(f) && !f->neu; });
        std::erase_if(d.felder, geht);
      });
  if (liste != eintraege()) _i->setzen(std::move(liste));
}

// Names for which no choice is left when the given fields go: one of them was on, and no remaining
// field of that name is. Fields that were off do not matter, because their going takes no choice
// away. It works whether or not the fields still stand on the pages.
std::set<std::string> PdfBearbeitung::Innen::ohneWahl(const std::vector<FormFeldPtr>& gegangene) const {
  std::set<std::string> aus;
  for (const FormFeldPtr& f : gegangene)
    if (f->an()) aus.insert(f->name);
  if (aus.empty()) return aus;
  for (const FormFeldPtr& f : felder())
    if (f->an() && std::ranges::find(gegangene, f) == gegangene.end()) aus.erase(f->name);
  return aus;
}

// Read-only fields are filled as well. Except for empty `werte`, a new list is installed even if
// no field was hit.
void PdfBearbeitung::feldWerteSetzen(const FeldWerte& werte) {
  if (werte.empty()) return;
  SeitenListe liste = eintraege();
  for (SeitenEintragPtr& eintrag : liste) eintrag = mitWerten(eintrag, werte, true);
  _i->setzen(std::move(liste));
}

void PdfBearbeitung::formularZuruecksetzen() {
  FeldWerte werte;
  // The first field of a name sets the value, and a later one may replace it only while it is
  // "Off". With a group whose buttons give "Off", "A" and "Off", the second sets "A" and the third
  // does not undo it.
  for (const FormFeldPtr& feld : _i->felder()) {
    const std::string* schon = werte.finden(feld->name);  // one button of a group may be preset
    // Read-only fields keep their value, except those with `fremdeRechnung`, whose results would
    // otherwise remain from the old entries.
    const bool bleibt = feld->nurLesen && !feld->fremdeRechnung;
    if (!bleibt && (!schon || *schon == "Off")) werte.setzen(feld->name, feld->leer());
  }
  schrittSofort([&] {
    feldWerteSetzen(werte);
    for (const auto& [seite, feld] : alleFelder()) {  // nobody has signed what comes next, or typed it over a field
      // Fetched anew for each field, since each removal installs another entry for the page.
      // Holding the pointer keeps the lists alive while the page is exchanged below.
      const SeitenEintragPtr hier = eintraege()[size_t(seite)];
      if (const auto hand = handschriftIn(*hier, *feld); !hand.empty()) anmerkungenEntfernen(seite, hand);
      for (const FremdeAnmerkungPtr& f : fremdeTexteIn(*hier, *feld))
        fremdeErsetzen(seite, f, f->kopie({.entfernt = true}));
    }
  });
}

// Makes one document from each row without changing the one that is open. All parameters are taken
// by value, because they have to outlive the waiting for each save.
Aufgabe<std::vector<DateiQuelle>> PdfBearbeitung::formulareAusCsv(std::vector<FeldWerte> zeilen, std::string basis,
                                                                  std::function<void(int, int)> fortschritt) {
  // Every row starts from this held state, so values of one row do not leak into the next and
  // edits made during the waiting do not get into the results.
  const SeitenStand leer = _i->festhalten();
  const std::vector<FormFeldPtr> alle = _i->felder();
  const size_t stellen = std::to_string(zeilen.size()).size();
  std::vector<DateiQuelle> aus;
  std::unordered_set<std::string> vergeben;  // in lower case
  for (size_t i = 0; i < zeilen.size(); ++i) {
    if (fortschritt) fortschritt(int(i) + 1, int(zeilen.size()));
    FeldWerte werte = csvWerteFuerFelder(zeilen[i], alle);
    SeitenListe liste = *leer;
    // A row that fits no field gives the pages unchanged, and still a document of its own, so the
    // results correspond to the rows.
    if (!werte.empty()) {
      // Calculated only after the values of the row are known, and before they are put on the
      // pages, so sums belong to the same row.
      werte = zeileBerechnen(alle, std::move(werte), _i->rechenfolge);
      for (SeitenEintragPtr& eintrag : liste) eintrag = mitWerten(eintrag, werte, true);
    }

    // Filled up with zeros to the width of the highest number, so that names sort in the order of
    // the rows: with 120 rows and the base "Brief", the seventh is "Brief_007". The difference
    // cannot be negative, as no row number is longer than the count.
    std::string nummer = std::to_string(i + 1);
    nummer.insert(0, stellen - nummer.size(), '0');
    const std::string name = dateinameAus(zeilen[i], basis + "_" + nummer);
    std::string frei = name;
    // Compared without regard to case, since some file systems take such names for the same file.
    // Three rows "Anna", "anna" and "Anna" give "Anna", "anna (2)" and "Anna (3)".
    for (int n = 2; !vergeben.insert(klein(frei)).second; ++n) frei = name + " (" + std::to_string(n) + ")";
    aus.push_back(
        {.daten = co_await _i->sichern(std::make_shared<const SeitenListe>(std::move(liste)), {.fuerAndere = true}),
         .name = frei + ".pdf"});
  }
  co_return aus;
}

// ---------------------------------------------------------------- text that stands on the pages

namespace {

// Tells whether an answer about moved text still holds: same page of the same document with the
// same text edits. Comments and fields are deliberately not compared, so changes to them do not
// cause the page to be asked again.
bool gleicherText(const SeitenEintrag& a, const SeitenEintrag& b) {
  return a.seite->document() == b.seite->document() && a.seite->pageNumber() == b.seite->pageNumber() &&
         a.texte == b.texte && a.seitenTexte == b.seitenTexte;
}

// How many bytes at the start and at the end of both texts are the same whole words.
std::pair<size_t, size_t> gleicheWorte(std::string_view a, std::string_view b) {
  // The common start is cut back to just after a space, the common end to one that begins with a
  // space. "Seite 12 von 30" and "Seite 13 von 30" share 7 bytes in front, cut to 6, and 7 at the
  // end; what differs is "12" and "13".
  size_t vorn = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
  while (vorn > 0 && a[vorn - 1] != ' ') --vorn;
  size_t hinten = 0;
  // Start and end may not overlap, so the end gets only what the shorter text has left behind the
  // start.
  const size_t rest = std::min(a.size(), b.size()) - vorn;
  while (hinten < rest && a[a.size() - 1 - hinten] == b[b.size() - 1 - hinten]) ++hinten;
  while (hinten > 0 && a[a.size() - hinten] != ' ') --hinten;
  return {vorn, hinten};
}

// Fields stand in printed boxes: they go down with what goes down, and along the line only from a gap in it.
PdfRechteck mitgegangen(const PdfRechteck& r, const Textumzug& umzug) {
  const PdfPunkt weg = mitgehendUm(r, umzug, false);
  return r.verschoben(weg.x, weg.y);
}

// Web and mail links as they are now, also those that are not in the file yet.
Aufgabe<std::vector<PdfLink>> webLinks(const SeitenEintrag& e) {
  // `e` is a reference used after waiting, so the caller must keep the entry alive; umzuegeLesen
  // does so through `gefragt`.
  std::vector<PdfLink> links = co_await e.seite->loadLinks(false);
  for (const Textumzug& u : e.umzuege)
    for (PdfLink& l : links) {
      // The address is worked out first because it needs the rectangles from before this move. The
      // moves are applied in the order in which they were made.
      if (l.url) l.url = zielNach(*l.url, l.rects, u);
      l.rects = linkNach(l.rects, u);
    }
  // These links already stand where the text moved them, as umziehen takes comments along, so they
  // are added after the loop. Links to pages have no address and are left out.
  for (const AnmerkungPtr& a : e.anmerkungen)
    if (a->art == AnmerkungsArt::link && !a->text.starts_with("seite:"))
      links.push_back({.url = a->text, .dest = {}, .rects = {a->rahmen()}, .annotation = {}});
  // From here on each link has an address and a place; linksNachziehen reads the address without
  // asking.
  std::erase_if(links, [](const PdfLink& l) { return l.url.value_or("").empty() || l.rects.empty(); });
  co_return links;
}

// Nobody sees where a link leads: people are told when its words are others now and it did not follow them.
std::vector<std::string> linksNachziehen(std::vector<PdfLink>& links, const Textumzug& u, const std::string& text) {
  std::vector<std::string> aus;
  for (PdfLink& l : links) {
    // A copy, because `adresse` below is a view into it while the link itself gets a new address.
    const std::string alt = *l.url;
    // A changed word whose old middle lay in the link. This holds only while `rects` still has the
    // old places, so they are updated last.
    const auto anders = [&](const Textumzug::Wort& w) {
      const auto drin = [&](const PdfRechteck& r) { return r.enthaelt(w.alt.mitte()); };
      return w.neu && w.anders && std::ranges::any_of(l.rects, drin);
    };
    // Printed text often leaves out these beginnings, the query and the final slash, so they are
    // removed before searching the text. The query goes before the slashes, or a slash in front of
    // it would remain.
    std::string_view adresse = alt;
    for (const std::string_view anfang : {"mailto:", "https://", "http://", "www."})
      if (adresse.starts_with(anfang)) adresse.remove_prefix(anfang.size());
    adresse = adresse.substr(0, adresse.find('?'));
    while (adresse.ends_with('/')) adresse.remove_suffix(1);
    l.url = zielNach(alt, l.rects, u);
    // Three outcomes: an address that became empty is reported as dropped. One that stayed the
    // same is reported only if words on it changed and the new text does not contain it. One that
    // followed the text needs no message.
    if (l.url->empty())
      aus.push_back(tr("Der Link zu {0} ist entfallen: Die Adresse steht nicht mehr im Text", {std::string(adresse)}));
    else if (*l.url == alt && text.find(adresse) == std::string::npos && std::ranges::any_of(u.woerter, anders))
      aus.push_back(tr("Der Link auf dem geänderten Text führt weiter zu {0}", {std::string(adresse)}));
    l.rects = linkNach(l.rects, u);
  }
  std::erase_if(links, [](const PdfLink& l) { return l.url->empty() || l.rects.empty(); });
  return aus;
}

}  // namespace

void umziehen(SeitenDaten& d, const Textumzug& umzug) {
  // An empty move is not recorded either, so `umzuege` holds only moves that shifted something.
  if (umzug.leer()) return;
  d.umzuege.push_back(umzug);
  d.anmerkungen = umgezogen(d.anmerkungen, umzug);
  const auto mit = [&](const PdfRechteck& r) { return mitgegangen(r, umzug); };
  // Removed fields move too, so that their places keep matching the page they came from.
  for (std::vector<FormFeldPtr>* felder : {&d.felder, &d.entfernteFelder})
    for (FormFeldPtr& f : *felder)
      f = f->kopie([&](FeldDaten& k) {
        // `gezeigtBei` is asked before `rechteck` changes. The shown place is noted in `mitText`
        // only for fields that have a `quellRechteck` and really moved.
        if (const PdfRechteck alt = f->gezeigtBei(), neu = mit(alt); k.quellRechteck && neu != alt) k.mitText = neu;
        k.rechteck = mit(k.rechteck);
      });
  // A null pointer means that the move does not concern this comment, which then stays the same
  // object.
  for (FremdeAnmerkungPtr& f : d.fremde)
    if (FremdeAnmerkungPtr neu = f->umgezogen(umzug)) f = std::move(neu);
}

// The places that text must reckon with: all fields, own comments of the wanted kinds, and from
// the file only free text and stamps that are visible and not removed.
std::vector<PdfRechteck> belegt(const SeitenEintrag& seite, const std::set<AnmerkungsArt>& arten) {
  std::vector<PdfRechteck> aus;
  for (const FormFeldPtr& f : seite.felder) aus.push_back(f->rechteck);
  for (const AnmerkungPtr& a : seite.anmerkungen)
    if (arten.contains(a->art)) aus.push_back(a->umriss());
  for (const FremdeAnmerkungPtr& f : seite.fremde)
    if ((f->typ == FPDF_ANNOT_FREETEXT || f->typ == FPDF_ANNOT_STAMP) && !f->entfernt && !f->versteckt)
      aus.push_back(f->rechteck);
  return aus;
}

// As the page is shown, with what was typed there.
Aufgabe<Listentext> PdfBearbeitung::Innen::listentext(SeitenEintragPtr e) {
  // Results are kept per page entry. An edit puts a new entry in place of the old one, so the
  // cache needs no clearing when a page changes.
  if (const auto schon = listentexte.find(e); schon != listentexte.end()) co_return schon->second;
  std::u16string text;
  // Without text edits the page's own text is enough. If it cannot be loaded, the text stays empty
  // and only what was typed on the page counts.
  if (!e->texte.empty() || !e->seitenTexte.empty())
    text = (co_await gezeigteZeichen(e)).text;
  else if (auto roh = co_await e->seite->loadText())
    text = std::move(roh->fullText);
  std::string alles = zuUtf8(text);
  for (const AnmerkungPtr& a : e->anmerkungen)
    if (a->art == AnmerkungsArt::text) alles += "\n\n" + a->text;
  for (const FremdeAnmerkungPtr& f : e->fremde)
    if (f->typ == FPDF_ANNOT_FREETEXT && !f->entfernt && !f->versteckt) alles += "\n\n" + f->text;
  Listentext aus = co_await imHintergrund([alles = std::move(alles)] { return listentextLesen(alles); });
  // Entries of pages that no longer exist are dropped here. Another call may have finished the
  // same page during the waiting, hence an assignment that may overwrite.
  std::erase_if(listentexte, [](const auto& l) { return l.first.expired(); });
  listentexte.insert_or_assign(e, aus);
  co_return aus;
}

// Gives the reason why the numbers of a list must stay, as a message for people, or an empty text
// when they may change.
Aufgabe<std::string> PdfBearbeitung::Innen::nummernGebunden(int64_t kennung, Textumzug::Nummern nummern) {
  // Held for the whole search, because page numbers must keep their meaning while each page is
  // waited for.
  const SeitenStand stand = eintraege;
  const int hier = seiteMit(*stand, kennung).value_or(0);
  const auto genannt = [](int i, const std::string& verweis) {
    return tr("Seite {0} nennt „{1}“: Die Nummern der Liste bleiben, wie sie sind", {std::to_string(i + 1), verweis});
  };
  if (!nummern.verweis.empty()) co_return genannt(hier, nummern.verweis);
  for (int i = 0; i < int(stand->size()); ++i) {
    // References on the page itself have already been answered through `verweis`.
    if (i == hier) continue;
    const Listentext text = co_await listentext((*stand)[size_t(i)]);
    // A list that goes on matters only on the very next page; references to the old numbers are
    // looked for on all others. Pages are counted from 0 here and from 1 in the messages.
    if (i == hier + 1 && text.beginntMit(nummern.danach))
      co_return tr("Die Liste geht auf Seite {0} weiter: Ihre Nummern bleiben, wie sie sind", {std::to_string(i + 1)});
    if (const std::string verweis = text.nennt(nummern.alte); !verweis.empty()) co_return genannt(i, verweis);
  }
  co_return "";
}

// Asks the page what the changes will move there, and tells them of the fields beside them.
Aufgabe<> PdfBearbeitung::Innen::umzuegeLesen(Textauftrag& t) {
  const SeitenEintrag& e = *t.gefragt;
  std::vector<PdfRechteck> felder = belegt(e);
  InhaltAuftrag bisher = inhaltAuftrag({t.gefragt}, *eintraege, {}, b);
  bisher.zusaetze.clear();  // these come later
  bisher.ocr.clear();
  bisher.ebenen = ebenen;
  // The same order may be asked several times when the document changes in between, so the results
  // of the last time have to go.
  t.umzuege.clear();
  t.hinweise.clear();
  t.neuNummeriert = false;
  const auto hinweis = [&](std::string h) { t.hinweise.push_back(std::move(h)); };
  std::vector<PdfLink> links = co_await webLinks(e);
  // One change after the other, when there are fields that each may move.
  const size_t menge = felder.empty() ? t.texte.size() : 1;
  for (size_t i = 0; i < t.texte.size(); i += menge) {
    const auto von = t.texte.begin() + long(i);
    // Also `platz` and `nummernBleiben` may stem from an earlier asking and would distort this
    // one.
    for (auto a = von; a != von + long(menge); ++a) {
      a->felder = felder;
      a->platz = Textplatz::ueblich;
      a->nummernBleiben = false;
    }
    // Copies the changes at the moment of the call, so flags set after the first asking take
    // effect in the second.
    const auto fragen = [&] {
      return textumzuege(e.seite, bisher, std::vector<TextAenderung>(von, von + long(menge)), hinweis);
    };
    std::vector<Textumzug> umzuege = co_await fragen();
    bool gebunden = false;
    for (size_t k = 0; k < std::min(menge, umzuege.size()); ++k) {
      const Textumzug::Nummern& n = umzuege[k].nummern;
      if (n.alte.empty()) continue;
      const std::string grund = co_await nummernGebunden(t.kennung, n);
      // Only a reason found on other pages sets `nummernBleiben` and leads to a second asking. For
      // a reference on the page itself the message alone is added.
      if (n.verweis.empty()) gebunden |= von[long(k)].nummernBleiben = !grund.empty();
      t.neuNummeriert = t.neuNummeriert || (grund.empty() && !umzuege[k].verworfen);
      if (!grund.empty()) t.hinweise.push_back(grund);
    }
    // The first answer reckoned with new numbers, so the text may have needed other room than it
    // will with the old ones.
    if (gebunden) umzuege = co_await fragen();
    auto geaendert = von;
    // Moves and changes run in parallel, one move for each change. `geaendert` therefore advances
    // for refused ones too.
    for (const Textumzug& u : umzuege) {
      for (PdfRechteck& f : felder) f = mitgegangen(f, u);
      t.umzuege.push_back(u);
      if (!u.verworfen)
        std::ranges::move(linksNachziehen(links, u, geaendert->neuText()), std::back_inserter(t.hinweise));
      (geaendert++)->platz = u.platz;  // each save makes room in the same way
    }
    // The next round asks about a page on which these changes are already made.
    bisher.texte[0].insert(bisher.texte[0].end(), von, von + long(menge));
  }
}

// Headers and footers that are written only with the file are corrected where they are kept.
void PdfBearbeitung::Innen::zusaetzeAendern(Textauftrag& t, std::map<int64_t, int64_t>& kennungen) const {
  // Takes out of `t.texte` the changes that concern a header or footer and applies them to the
  // addition itself. Left among the texts, they would be sought on a page that does not contain
  // them.
  const auto hier = seiteMit(*eintraege, t.kennung);
  if (!hier) return;
  const SeitenEintrag& e = *(*eintraege)[size_t(*hier)];
  std::vector<SeitenZusatz> zusaetze = e.zusaetze;
  std::erase_if(t.texte, [&](const TextAenderung& a) {
    // An addition fits when the text it shows on this page is exactly the old text. One that was
    // already changed in this order is skipped, since it no longer shows what the page showed.
    for (size_t i = 0; i < zusaetze.size(); ++i) {
      SeitenZusatz& z = zusaetze[i];
      if (z.unsichtbar() || z != e.zusaetze[i] || z.text.empty() ||
          b.zusatzText(e, z, *hier + 1, b.seitenzahl()) != a.alt)
        continue;
      const std::string neu = a.neuText();
      const auto [vorn, hinten] = gleicheWorte(a.alt, neu);
      const std::string worte = a.alt.substr(vorn, a.alt.size() - vorn - hinten);
      // The template is changed as little as possible: text added behind or in front is added
      // there too, otherwise only the differing words are exchanged, provided they stand in the
      // template literally.
      if (neu.starts_with(a.alt))  // the numbers go on counting
        z.text += neu.substr(a.alt.size());
      else if (neu.ends_with(a.alt))
        z.text.insert(0, neu, 0, neu.size() - a.alt.size());
      else if (const size_t stelle = z.text.find(worte); stelle != std::string::npos)
        z.text.replace(stelle, worte.size(), neu, vorn, neu.size() - vorn - hinten);
      // The check below has to fill in the template with the same file name, page number and page
      // count that produced the shown text. For a fixed text those were recorded, otherwise the
      // present ones apply.
      const auto fest = festeTexte.find({e.kennung, z.kennung});
      const FesterText davor =
          fest != festeTexte.end() ? fest->second : FesterText{a.alt, b.name, *hier + 1, b.seitenzahl()};
      // Whatever the steps above did, the template must now give the wanted text. If a counted
      // "Seite 3" became "Seite 4", the "3" is not in the template, the result is still "Seite 3",
      // and the new text is stored as it is.
      if (z.fuerSeite(davor.datei, davor.seite, davor.seiten) != neu) z.text = neu;  // a number was changed by hand
      // The corrected addition gets a new id, the same one on each page of this run, because the
      // map is shared by all orders.
      z.kennung = kennungen.try_emplace(z.kennung, neueKennung()).first->second;
      return true;
    }
    return false;
  });
  if (zusaetze == e.zusaetze) return;
  // Runs over the old number of additions, as the list grows in the loop. The original is appended
  // with its own id and the colour 0.
  for (size_t i = 0; i < e.zusaetze.size(); ++i) {
    if (zusaetze[i] == e.zusaetze[i]) continue;
    zusaetze.push_back(e.zusaetze[i]);  // what it had replaced must not come back
    zusaetze.back().farbe = 0;
  }
  // What the order was to do already is wrapped and runs first, so neither of the two gets lost.
  t.dazu = [zusaetze, bisher = std::move(t.dazu)](SeitenDaten& d) {
    if (bisher) bisher(d);
    d.zusaetze = zusaetze;
  };
}

// The document may change while the pages are asked: then they are asked again.
Aufgabe<PdfBearbeitung::Textfolgen> PdfBearbeitung::Innen::texteAufnehmen(std::vector<Textauftrag> auftraege,
                                                                          FeldWerte felder) {
  std::map<int64_t, int64_t> kennungen;  // one addition stays one on all its pages
  // First of all, so that the pages are asked only about text that really stands on them.
  for (Textauftrag& t : auftraege) zusaetzeAendern(t, kennungen);
  std::vector<std::string> ausgeblendet;
  for (const Ebene& e : ebenen)
    if (!e.sichtbar) ausgeblendet.push_back(e.name);
  for (Textauftrag& t : auftraege)
    for (TextAenderung& a : t.texte) a.ausgeblendet = ausgeblendet;
  // Repeats until a whole pass has asked nothing. Each waiting may let the document change, so
  // only such a pass shows that all answers fit the present pages.
  for (bool offen = true; std::exchange(offen, false);)
    for (Textauftrag& t : auftraege) {
      const auto hier = seiteMit(*eintraege, t.kennung);
      if (t.texte.empty() || !hier) continue;
      const SeitenEintragPtr jetzt = (*eintraege)[size_t(*hier)];
      if (t.gefragt && gleicherText(*t.gefragt, *jetzt)) continue;
      // Set before asking, so that a failed asking counts as done too; otherwise the loop would
      // try the same page again without end.
      t.gefragt = jetzt;
      offen = true;
      try {
        co_await umzuegeLesen(t);
      } catch (const std::exception& fehler) {  // the text itself must not be lost for that
        FehlerProtokoll::schreiben(fehler.what(), "Text");
        t.hinweise.push_back(
            tr("Seite {0}: Markierungen gingen nicht mit dem Text, bitte prüfen", {std::to_string(*hier + 1)}));
      }
    }
  // From here to the install nothing is waited for, so the list is the one the answers were
  // checked against.
  SeitenListe liste = *eintraege;
  for (const Textauftrag& t : auftraege) {
    const auto hier = seiteMit(liste, t.kennung);
    if (!hier) continue;  // deleted meanwhile
    SeitenEintragPtr& e = liste[size_t(*hier)];
    e = e->mit([&](SeitenDaten& d) {
      // With `nurMitText` the accompanying change is left out if the page refused a text: an
      // accepted correction keeps its comment when it could not be carried out. It runs before the
      // moves, so comments it puts in are shifted as well.
      const bool abgelehnt = std::ranges::any_of(t.umzuege, &Textumzug::verworfen);
      if (t.dazu && !(t.nurMitText && abgelehnt)) t.dazu(d);
      // Where asking failed there may be fewer moves than texts; a text without an answer is
      // accepted.
      for (size_t i = 0; i < t.texte.size(); ++i)  // what the page refused would be refused by every save
        if (i >= t.umzuege.size() || !t.umzuege[i].verworfen) d.texte.push_back(t.texte[i]);
      for (const Textumzug& u : t.umzuege) umziehen(d, u);
    });
  }
  if (!felder.empty())
    for (SeitenEintragPtr& e : liste) e = mitWerten(e, felder, false);
  const auto geaendert = [](const SeitenListe& l) {
    return std::ranges::any_of(l, [](const SeitenEintragPtr& e) { return !e->texte.empty(); });
  };
  // Has to be worked out before the list is moved into the install. It is true only when the
  // document goes from no text edits at all to the first, so the hint about the attachment does
  // not come with each edit.
  const bool ersteAenderung = !geaendert(*eintraege) && geaendert(liste);
  if (liste != *eintraege) setzen(std::move(liste));
  Textfolgen aus;
  // Whoever corrects a price would send another one to the customer's bookkeeping.
  if (ersteAenderung && !geschlossen && !b.anhaenge().empty() && bringtERechnung(quellen.front()))
    aus.hinweise.push_back(
        tr("Die E-Rechnung im Anhang bleibt, wie sie war. Buchhaltungsprogramme lesen sie und nicht die Seiten."));
  for (Textauftrag& t : auftraege) {
    for (std::string& h : t.hinweise)  // the same link may stand at the foot of each page
      if (std::ranges::find(aus.hinweise, h) == aus.hinweise.end()) aus.hinweise.push_back(std::move(h));
    aus.ohnePlatz = aus.ohnePlatz || std::ranges::any_of(t.umzuege, &Textumzug::ohnePlatz);
    aus.neuNummeriert = aus.neuNummeriert || t.neuNummeriert;
    // Refused texts are returned by their old wording, so that the caller can name them.
    for (size_t i = 0; i < t.umzuege.size() && i < t.texte.size(); ++i)
      if (t.umzuege[i].verworfen) aus.abgelehnt.push_back(t.texte[i].alt);
  }
  co_return aus;
}

// The page is passed on by its id, because its number may change while the page is being asked.
Aufgabe<PdfBearbeitung::Textfolgen> PdfBearbeitung::textAendern(int seite, TextAenderung aenderung) {
  co_return co_await _i->texteAufnehmen(
      {{.kennung = eintraege().at(size_t(seite))->kennung, .texte = {std::move(aenderung)}}});
}

Aufgabe<PdfBearbeitung::Textfolgen> PdfBearbeitung::textAenderungenSetzen(
    std::map<int, std::vector<TextAenderung>> aenderungen) {
  co_return co_await ersetzenAnwenden({}, {}, std::move(aenderungen));
}

// The correction comment goes only together with the accepted text. It is removed by pointer: if
// it was replaced meanwhile, the new one stays.
Aufgabe<PdfBearbeitung::Textfolgen> PdfBearbeitung::korrekturUebernehmen(int seite, AnmerkungPtr korrektur,
                                                                         TextAenderung aenderung) {
  co_return co_await _i->texteAufnehmen({{.kennung = eintraege().at(size_t(seite))->kennung,
                                          .texte = {std::move(aenderung)},
                                          .dazu = [korrektur](SeitenDaten& d) { std::erase(d.anmerkungen, korrektur); },
                                          .nurMitText = true}});
}

// Comments, field values and texts of a search and replace go in together with a single install.
// Pages with neither texts nor comments get no order, and an order with comments alone is not
// asked about its text.
Aufgabe<PdfBearbeitung::Textfolgen> PdfBearbeitung::ersetzenAnwenden(
    std::map<int, std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>> anmerkungen, FeldWerte felder,
    std::map<int, std::vector<TextAenderung>> texte) {
  std::vector<Innen::Textauftrag> auftraege;
  for (int i = 0; i < seitenzahl(); ++i) {
    Innen::Textauftrag t{.kennung = eintraege()[size_t(i)]->kennung, .texte = std::move(texte[i])};
    if (const auto& paare = anmerkungen[i]; !paare.empty())
      t.dazu = [paare](SeitenDaten& d) {
        for (const auto& [alt, neu] : paare) std::ranges::replace(d.anmerkungen, alt, neu);
      };
    if (!t.texte.empty() || t.dazu) auftraege.push_back(std::move(t));
  }
  co_return co_await _i->texteAufnehmen(std::move(auftraege), std::move(felder));
}

namespace {

// A list without what came between two of its states, and with what went then.
template <class T>
void zuruecknehmen(std::vector<T>& jetzt, const std::vector<T>& davor, const std::vector<T>& danach) {
  // If nothing happened since, the old list comes back with its order. Otherwise only the
  // difference is undone: with [a, b] before, [a, c] after and [a, c, d] now, c goes, d stays and
  // b is appended, giving [a, d, b].
  if (jetzt == danach) return void(jetzt = davor);
  const auto in = [](const std::vector<T>& liste, const T& t) { return std::ranges::find(liste, t) != liste.end(); };
  std::erase_if(jetzt, [&](const T& t) { return in(danach, t) && !in(davor, t); });
  std::ranges::copy_if(davor, std::back_inserter(jetzt), [&](const T& t) { return !in(danach, t) && !in(jetzt, t); });
}

}  // namespace

void PdfBearbeitung::textZuruecknehmen(int seite, const SeitenEintrag& davor, const SeitenEintrag& danach) {
  _i->seiteAendern(seite, [&](SeitenDaten& d) {
    // Taken before the undoing, as the page texts below must be shifted by the number of edits
    // that went.
    const auto vorher = int(d.texte.size());
    zuruecknehmen(d.texte, davor.texte, danach.texte);
    zuruecknehmen(d.umzuege, davor.umzuege, danach.umzuege);
    zuruecknehmen(d.anmerkungen, davor.anmerkungen, danach.anmerkungen);
    zuruecknehmen(d.fremde, davor.fremde, danach.fremde);
    zuruecknehmen(d.felder, davor.felder, danach.felder);
    // `nach` counts the edits that stood when a page text was added. With two edits before and
    // three after, undoing one lowers a `nach` of 3 to 2, while a page text with `nach` 2 or less
    // was there earlier and keeps it.
    const int weniger = vorher - int(d.texte.size());
    for (SeitenText& t : d.seitenTexte)
      if (t.nach > int(davor.texte.size())) t.nach -= weniger;
  });
}

void PdfBearbeitung::seitenTextHinzufuegen(int seite, SeitenText text) {
  seitenTexteHinzufuegen(seite, {std::move(text)});
}

void PdfBearbeitung::seitenTexteHinzufuegen(int seite, const std::vector<SeitenText>& texte) {
  if (texte.empty()) return;
  _i->seiteAendern(seite, [&](SeitenDaten& d) {
    // Records how many text edits the page has at this moment, which fixes the order between page
    // texts and edits. textZuruecknehmen keeps this number right.
    for (const SeitenText& t : texte) d.seitenTexte.emplace_back(t).nach = int(d.texte.size());
  });
}

void PdfBearbeitung::seitenTextErsetzen(int seite, const SeitenText& alt, const std::optional<SeitenText>& neu) {
  _i->seiteAendern(seite, [&](SeitenDaten& d) {
    // Compared without `nach`, since undoing an edit may have changed it after the caller took its
    // copy.
    const auto gleich = [&](SeitenText t) {
      t.nach = alt.nach;
      return t == alt;
    };
    std::erase_if(d.seitenTexte, gleich);
    // The replacement goes to the end and counts as added after all present edits. Without `neu`
    // the text is only removed.
    if (neu) d.seitenTexte.emplace_back(*neu).nach = int(d.texte.size());
  });
}

}  // namespace ostrel
