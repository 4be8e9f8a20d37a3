/*
 * Brings the answers and judgements that other programs wrote on one's comments from the source
 * files back to pages written anew. The threads of a source page and of the new one are read into
 * the same form; comments are matched first, then the notes of each comment. A matched note
 * overwrites ours under its object number, and an earlier judgement gets a new object. All pairs
 * are mapped before the first is copied, because notes refer to each other by object number.
 */
#include "data/pdfium/notizen_uebernehmen.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdfium/rohe_seite.h"

namespace ostrel {

namespace {

// An answer or a judgement (one with a state). `ersetzt` is set on a note of the new page once a
// source note has taken it, so that two equal notes find two partners.
struct Fadennotiz {
  int nummer = 0;
  int kommentar = 0;  // the one of ours that the thread begins with
  bool eigene = false, ersetzt = false;
  std::string autor{}, text{}, zustand{}, modell{};
  std::optional<int64_t> zeit{};

  // Asked of our note about theirs: an answer is the same by its text, a state by its time. Two
  // states that both lack a time count as equal.
  bool dieselbe(const Fadennotiz& n) const {
    if (autor != n.autor || modell != n.modell) return false;
    return zustand.empty() ? text == n.text : zeit == n.zeit;  // of a state that only their program knows, too
  }
};

struct Eigener {
  int nummer = 0;
  std::string name{}, platz{}, text{};
  std::string formatiert{};  // the same text, as another program formatted it
  std::string herkunft{};    // its kind, author and time
};

struct Faeden {
  std::vector<Eigener> kommentare{};
  std::vector<Fadennotiz> notizen{};
};

// The same comment on the page that was written anew. Older files have comments without names: they are known by their
// place or, when the page was turned, as the only one from there.
const Eigener* wiederfinden(const Eigener& k, const Faeden& alte, const Faeden& jetzt) {
  const auto finden = [&](std::string Eigener::*merkmal) {
    const auto hier = std::ranges::find(jetzt.kommentare, k.*merkmal, merkmal);
    return hier == jetzt.kommentare.end() ? nullptr : &*hier;
  };
  // A name decides alone: if the new page lacks it, the place is not tried.
  if (!k.name.empty()) return finden(&Eigener::name);
  if (const Eigener* hier = finden(&Eigener::platz)) return hier;
  const auto einziger = [&k](const Faeden& f) {
    return std::ranges::count(f.kommentare, k.herkunft, &Eigener::herkunft) == 1;
  };
  // It must be the only one on both pages, or another comment of the same kind, author and time
  // could be hit.
  return einziger(alte) && einziger(jetzt) ? finden(&Eigener::herkunft) : nullptr;
}

// Rounding hides small differences between the files: a /Text at [10.2 20.7 30 40] gives "/Text 10
// 21 30 40".
std::string platzVon(const PdfObjekte& roh, const PdfWert& annotation) {
  std::string aus = roh.wert(annotation, "/Subtype").name();
  for (const PdfWert& w : roh.array(annotation["/Rect"]).liste())
    aus += " " + std::to_string(std::lround(roh.zahl(w).value_or(0)));
  return aus;
}

Faeden faedenVon(const PdfObjekte& roh, int seite) {
  Faeden aus;
  const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  std::unordered_map<int, int> antwortet;
  for (const PdfWert& a : liste.liste()) {
    const PdfWert dict = roh.dict(a);
    if (dict.hat("/OstrelDaten"))
      aus.kommentare.push_back(
          {a.verweis(), textLesen(roh, dict, "/NM"), platzVon(roh, dict), textLesen(roh, dict, "/Contents"),
           textLesen(roh, dict, "/RC"),
           roh.wert(dict, "/Subtype").name() + textLesen(roh, dict, "/T") + " " + textLesen(roh, dict, "/M")});
    const int ziel = dict["/IRT"].verweis();
    // Members of a group use /IRT too, but they are no answers.
    if (ziel == 0 || !roh.wert(dict, "/Subtype").istName("/Text") || roh.wert(dict, "/RT").istName("/Group")) continue;
    antwortet[a.verweis()] = ziel;
    const auto zeit = pdfDatumLesen(textLesen(roh, dict, "/M"));
    aus.notizen.push_back({.nummer = a.verweis(),
                           .eigene = dict.hat("/OstrelAntwort"),
                           .autor = textLesen(roh, dict, "/T"),
                           .text = kommentartext(roh, dict),
                           .zustand = textLesen(roh, dict, "/State"),
                           .modell = textLesen(roh, dict, "/StateModel"),
                           .zeit = zeit ? std::optional<int64_t>(*zeit) : std::nullopt});
  }
  for (Fadennotiz& n : aus.notizen) {
    n.kommentar = n.nummer;
    // Climbs to the start of the thread: with 7 answering 5 and 5 answering 3, both end at 3. The
    // number of answers bounds the climb, so that a ring ends too.
    for (size_t i = 0; i < antwortet.size(); ++i) {  // they may answer each other
      const auto weiter = antwortet.find(n.kommentar);
      if (weiter == antwortet.end()) break;
      n.kommentar = weiter->second;
    }
  }
  return aus;
}

void seiteUebernehmen(PdfRoh& roh, int seite, const PdfDatei& quelle, int dort) {
  const Faeden alte = faedenVon(quelle, dort);
  const auto formatiert = [](const Eigener& k) { return !k.formatiert.empty(); };
  // Without a foreign note or a formatted text in the source there is nothing to carry over.
  if (std::ranges::all_of(alte.notizen, &Fadennotiz::eigene) && std::ranges::none_of(alte.kommentare, formatiert))
    return;
  Faeden jetzt = faedenVon(roh, seite);
  PdfUebertrag kopien(roh, quelle);
  std::unordered_map<int, int> kommentare;
  for (const Eigener& k : alte.kommentare)
    if (const Eigener* hier = wiederfinden(k, alte, jetzt)) {
      kopien.zuordnen(k.nummer, hier->nummer);
      kommentare[k.nummer] = hier->nummer;
      // Only while the plain text is unchanged: after an edit the formatted one would still show
      // the old words.
      if (formatiert(k) && k.text == hier->text) roh.setzen(hier->nummer, "/RC", PdfWert::text(k.formatiert));
    }

  struct Paar {
    int dort, hier, kommentar;
    PdfWert rahmen;
  };
  std::vector<Paar> paare;
  std::vector<PdfWert> neue;
  for (const Fadennotiz& n : alte.notizen) {
    const auto kommentar = kommentare.find(n.kommentar);
    if (n.eigene || kommentar == kommentare.end()) continue;
    const auto von = [&](const Fadennotiz& h) { return h.eigene && h.kommentar == kommentar->second; };
    const auto hier =
        std::ranges::find_if(jetzt.notizen, [&](const Fadennotiz& h) { return von(h) && !h.ersetzt && h.dieselbe(n); });
    // Our judgement on this comment in the same model. With source states of times 100 and 200 and
    // ours of 200, the later one replaces ours and the earlier one gets a new object.
    const auto urteil = std::ranges::find_if(
        jetzt.notizen, [&](const Fadennotiz& h) { return von(h) && !h.zustand.empty() && h.modell == n.modell; });
    if (hier != jetzt.notizen.end()) {
      paare.push_back({n.nummer, hier->nummer, kommentar->second, roh.objekt(hier->nummer)["/Rect"]});
      hier->ersetzt = true;
    } else if (!n.zustand.empty() && urteil != jetzt.notizen.end() && n.zeit && urteil->zeit &&
               *n.zeit < *urteil->zeit) {
      paare.push_back({n.nummer, roh.neu(), kommentar->second, roh.objekt(urteil->nummer)["/Rect"]});
      neue.push_back(PdfWert::verweis(paare.back().hier));
    } else {
      continue;
    }
    kopien.zuordnen(n.nummer, paare.back().hier);
  }
  for (const Paar& p : paare) {
    PdfWert notiz = kopien.kopie(quelle.objekt(p.dort));
    notiz.setzen("/Rect", p.rahmen);
    notiz.setzen("/P", PdfWert::verweis(seite));
    // The key leads into the structure tree of the source file and would mean something else here.
    notiz.entfernen("/StructParent");
    if (!notiz.hat("/IRT")) notiz.setzen("/IRT", PdfWert::verweis(p.kommentar));
    roh.setzen(p.hier, std::move(notiz));
  }
  // Replaced notes keep their object numbers, so only new ones have to join the page's list.
  annotationenAnfuegen(roh, seite, std::move(neue));
}

}  // namespace

void notizenUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen) {
  const std::vector<int> nummern = roh.seitenNummern();
  std::unordered_map<int, std::vector<int>> dort;
  for (size_t i = 0; i < std::min(seiten.size(), nummern.size()); ++i) {
    const auto quelle = seiten[i] ? quellen.find(seiten[i]->quelle) : quellen.end();
    if (quelle == quellen.end()) continue;
    const auto [liste, neu] = dort.try_emplace(quelle->first);
    if (neu) liste->second = quelle->second->seitenNummern();
    // Source pages count from 1: page 3 is entry 2, and numbers out of range are skipped.
    if (seiten[i]->seite >= 1 && size_t(seiten[i]->seite) <= liste->second.size())
      seiteUebernehmen(roh, nummern[i], *quelle->second, liste->second[size_t(seiten[i]->seite - 1)]);
  }
}

}  // namespace ostrel
