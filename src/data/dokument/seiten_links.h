// Links and bookmarks name pages: these helpers follow the pages when the list changes.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/modell/lesezeichen/lesezeichen.h"

namespace ostrel {

class PdfBearbeitung;

std::optional<int> seitenNummer(const Anmerkung& a);  // of a link to a page: where it leads

// The editor's own links lead to page numbers ("seite:12"). After this they lead to the same pages in `liste` as they
// did in `vorher`; pages out of `ausDatei` counted in that list. A link whose page is gone leads nowhere until that
// comes back: `fehlende` remembers which it was.
using FehlendeSeiten = std::map<std::weak_ptr<const Anmerkung>, int64_t, std::owner_less<>>;
void linksNachziehen(SeitenListe& liste, const SeitenListe& vorher, FehlendeSeiten& fehlende,
                     const SeitenListe& ausDatei = {});

// Where the links of the files lead, by `seitenKennung`: to the page itself, or to a copy when it is gone.
std::unordered_map<int64_t, int> linkOrte(const PdfBearbeitung& b, const SeitenListe& seiten);

// Where bookmarks lead: the first of the pages that shows the target.
class SeitenOrte {
 public:
  explicit SeitenOrte(const SeitenListe& seiten);
  std::optional<int> ort(const SeitenZiel& ziel) const;
  std::optional<int> ort(const Lesezeichen& l) const;
  std::optional<double> oben(const Lesezeichen& l) const;  // its position on that page
  std::optional<double> links(const Lesezeichen& l) const;
  // For a new bookmark: it keeps heights as they are in the page's file, whatever has moved there since.
  std::optional<double> inDatei(int seite, std::optional<double> oben) const;

 private:
  const std::vector<Textumzug>& umzuege(int seite) const { return _seiten[size_t(seite)]->umzuege; }

  SeitenListe _seiten;
  std::map<std::pair<const PdfDocument*, int>, int> _orte;
};

// A bookmark of which something is left among these pages.
struct Zeichenort {
  size_t stelle = 0;           // in the list
  std::optional<int> seite{};  // none: it is a heading, or has an action
  std::optional<double> oben{}, links{};
};
// One whose page is gone stays as long as something below it does, and leads to the first of these. `ohneSeite`: which
// of those without a page stay for their own sake; none does without it.
std::vector<Zeichenort> zeichenOrte(const std::vector<Lesezeichen>& liste, const SeitenOrte& orte,
                                    const std::function<bool(const Lesezeichen&)>& ohneSeite);

}  // namespace ostrel
