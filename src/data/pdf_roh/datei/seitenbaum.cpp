/*
 * Reorders the pages of a document and checks and mends its page tree. seitenfolgeSetzen() keeps
 * as many pages as it can in their branches, hangs the others behind them, and falls back to a
 * single flat list when the result is not the wanted order. Pages that move get what they
 * inherited written into themselves. The remaining functions test whether objects lie where the
 * table says, and whether pages and their lists are whole, or renew what is not.
 */
#include "data/pdf_roh/datei/seitenbaum.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_parser.h"

namespace ostrel {

namespace {

// What a page can inherit from its branches. /MediaBox must stay before /CropBox:
// seiteEinhaengen() goes through them in this order and takes one from the other.
constexpr const char* erbe[] = {"/Resources", "/MediaBox", "/CropBox", "/Rotate"};

// The most pages that can stay where they are: the longest ascending part of their old places.
std::unordered_set<int> bleibende(const std::vector<int>& alt, const std::vector<int>& folge) {
  std::unordered_map<int, int> orte;
  for (size_t i = 0; i < alt.size(); ++i) orte.emplace(alt[i], int(i));
  std::vector<int> enden;  // by length: where in `folge` the best part of it ends
  std::vector<int> davor(folge.size(), -1);
  const auto ort = [&](int i) { return orte.at(folge[size_t(i)]); };
  for (size_t i = 0; i < folge.size(); ++i) {
    if (!orte.contains(folge[i])) continue;
    // `enden` is sorted by old place, so a binary search finds the part to extend or improve. Old
    // 1 2 3 4, new 3 1 2 4: page 1 replaces page 3 as the best part of length one, then 2 and 4
    // extend it. Pages 1, 2 and 4 stay, 3 moves.
    const auto ende = std::ranges::lower_bound(enden, ort(int(i)), {}, ort);
    if (ende != enden.begin()) davor[i] = *std::prev(ende);
    if (ende == enden.end())
      enden.push_back(int(i));
    else
      *ende = int(i);
  }
  std::unordered_set<int> aus;
  for (int i = enden.empty() ? -1 : enden.back(); i >= 0; i = davor[size_t(i)]) aus.insert(folge[size_t(i)]);
  return aus;
}

struct Seitenbaum {
  PdfRoh& roh;
  std::unordered_set<int> bleibt;
  std::vector<int> vorn;                               // pages before the first one that stays
  std::unordered_map<int, std::vector<int>> dahinter;  // pages that come behind one that stays
  std::unordered_map<int, PdfWert> vorher;             // old pages with what they inherit
  std::unordered_set<int> gesehen{};

  // Answers the number of pages below the branch.
  int64_t ordnen(int n, int tiefe = 0) {
    constexpr int tiefste = 100;
    // A branch that was visited before, perhaps because /Kids runs in a circle, counts no pages
    // and so drops out of its parent here.
    if (tiefe > tiefste || !gesehen.insert(n).second) return 0;
    PdfWert knoten = roh.objekt(n);
    std::vector<PdfWert> kinder;
    int64_t anzahl = 0;
    const auto seite = [&](int s) {
      umhaengen(s, n);
      kinder.push_back(PdfWert::verweis(s));
      ++anzahl;
    };
    const std::vector<PdfWert> alte = roh.array(knoten["/Kids"]).liste();
    for (const PdfWert& kind : alte) {
      const int k = kind.verweis();
      const PdfWert dict = roh.objekt(k);
      // What calls itself /Page is a page even when it has /Kids.
      if (!roh.array(dict["/Kids"]).istNull() && !dict["/Type"].istName("/Page")) {
        const int64_t darin = ordnen(k, tiefe + 1);
        // A branch without pages is left out.
        if (darin > 0) kinder.push_back(kind);
        anzahl += darin;
      } else if (bleibt.contains(k)) {
        // exchange() empties the list, so these pages go in just once, before the first one that
        // stays. An old page that does not stay is not added here: it is gone, or comes in behind
        // its anchor.
        for (const int s : std::exchange(vorn, {})) seite(s);
        seite(k);
        for (const int s : dahinter[k]) seite(s);
      }
    }
    if (kinder != alte) knoten.setzen("/Kids", PdfWert::liste(std::move(kinder)));
    if (knoten["/Count"].ganz(-1) != anzahl) knoten.setzen("/Count", anzahl);
    roh.setzen(n, std::move(knoten));
    return anzahl;
  }

  // Without branches: for trees that hold together badly, and when none of the old pages is left.
  void flach(int wurzel, const std::vector<int>& folge) {
    // With this set empty, umhaengen() passes over no page, not even one that has the root as its
    // parent already.
    bleibt.clear();
    PdfWert knoten = roh.objekt(wurzel);
    std::vector<PdfWert> kinder;
    for (const int n : folge) {
      umhaengen(n, wurzel);
      kinder.push_back(PdfWert::verweis(n));
    }
    knoten.setzen("/Kids", PdfWert::liste(std::move(kinder)));
    knoten.setzen("/Count", int64_t(folge.size()));
    roh.setzen(wurzel, std::move(knoten));
  }

  // A page takes along what it had from the branches above it, and nothing from the new ones.
  void umhaengen(int n, int eltern) {
    PdfWert seite = roh.objekt(n);
    if (bleibt.contains(n) && seite["/Parent"].verweis() == eltern) return;
    const auto alt = vorher.find(n);
    // Old inherited values must go in before seiteEinhaengen(), which fills what is still missing
    // with neutral ones.
    if (alt != vorher.end())
      for (const std::string_view k : erbe)
        if (!seite.hat(k) && alt->second.hat(k)) seite.setzen(k, alt->second[k]);
    seiteEinhaengen(roh, seite, eltern);
    roh.setzen(n, std::move(seite));
  }
};

}  // namespace

// Shields the page from what the new parent would hand down. Under a parent with /Rotate 90, a
// page without the key gets /Rotate 0; a missing /CropBox becomes the page's own /MediaBox.
void seiteEinhaengen(const PdfObjekte& roh, PdfWert& seite, int eltern) {
  const PdfWert oben = roh.objekt(eltern);
  for (const std::string_view k : erbe)
    if (!seite.hat(k) && !roh.geerbt(oben, k).istNull())
      seite.setzen(k, k == "/Rotate" ? PdfWert(0) : k == "/CropBox" ? seite["/MediaBox"] : PdfWert::dict());
  seite.setzen("/Parent", PdfWert::verweis(eltern));
}

bool seitenEindeutig(const std::vector<int>& nummern) {
  // 0 is in the set from the start, so a page without an object number makes the answer false.
  std::unordered_set<int> gesehen{0};
  return std::ranges::all_of(nummern, [&](int n) { return gesehen.insert(n).second; });
}

void seitenfolgeSetzen(PdfRoh& roh, const std::vector<int>& folge) {
  std::vector<int> alt = roh.seitenNummern();
  if (alt == folge) return;
  const int wurzel = roh.katalog()["/Pages"].verweis();
  if (wurzel == 0 || !seitenEindeutig(folge)) throw PdfFormatFehler("Seitenbaum nicht lesbar");
  Seitenbaum baum{.roh = roh, .bleibt = bleibende(alt, folge)};
  // Has to happen before the tree is changed, since inherited values depend on the old branches.
  for (PdfSeite& s : roh.seiten()) baum.vorher.emplace(s.nummer, std::move(s.dict));
  // The last staying page so far. With old 1 2 and new 1 5 2, page 5 is put behind 1.
  int anker = 0;
  for (const int n : folge) {
    if (baum.bleibt.contains(n))
      anker = n;
    else
      (anker == 0 ? baum.vorn : baum.dahinter[anker]).push_back(n);
  }
  // The rebuilt tree is read again to see whether it gives the wanted order. If not, its changes
  // are taken back before the flat list is made, which needs only `folge` and the inherited
  // values.
  const size_t marke = roh.marke();
  if (anker != 0) baum.ordnen(wurzel);
  if (roh.seitenNummern() == folge) return;
  roh.zurueck(marke);
  baum.flach(wurzel, folge);
}

namespace {

bool amOrt(const PdfDatei& datei, int n) {
  constexpr size_t kopf = 64;
  const std::optional<size_t> ort = datei.ort(n);
  if (n == 0 || !ort) return true;  // packed, or there is none
  try {
    // An object starts with its number, as in "12 0 obj", so the first value there must be n. The
    // bound is checked first because substr() throws behind the end.
    return *ort < datei.bytes().size() && PdfParser(datei.bytes().text().substr(*ort, kopf)).wert().ganz() == n;
  } catch (const PdfFormatFehler&) {
    return false;
  }
}

}  // namespace

bool seitenAmOrt(const PdfDatei& datei) {
  if (datei.beschaedigt()) return true;  // then nobody believes the table
  const std::vector<int> alle = datei.nummern();
  // The object farthest back is tested first: a shift anywhere before it shows there.
  const auto letztes = std::ranges::max_element(alle, {}, [&](int n) { return datei.ort(n).value_or(0); });
  if (letztes != alle.end() && !amOrt(datei, *letztes)) return false;  // bytes are missing somewhere, or too many
  return std::ranges::all_of(datei.seitenNummern(), [&](int n) {
    const PdfWert inhalt = datei.objekt(n)["/Contents"];
    // A direct value has the reference number 0, which amOrt() accepts, so /Contents can be a
    // reference or an array.
    const auto da = [&](const PdfWert& teil) { return amOrt(datei, teil.verweis()); };
    return amOrt(datei, n) && da(inhalt) && std::ranges::all_of(inhalt.liste(), da);
  });
}

void verlegtesErneuern(PdfRoh& roh) {
  for (const int n : roh.datei().nummern()) {
    if (amOrt(roh.datei(), n)) continue;
    // Read before the deletion, since it is set again under the same number.
    PdfWert objekt = roh.objekt(n);
    roh.loeschen(n);
    roh.setzen(n, std::move(objekt));
  }
}

namespace {

constexpr const char* seitenlisten[] = {"/Contents", "/Annots"};

bool heisstSeite(const PdfWert& seite) { return !seite.hat("/Type") || seite["/Type"].istName("/Page"); }

}  // namespace

bool seitenHeil(const PdfObjekte& roh) {
  const auto da = [&](const PdfWert& eintrag) { return !roh.dict(eintrag).istNull(); };
  return std::ranges::all_of(roh.seitenNummern(), [&](int n) {
    const PdfWert seite = roh.objekt(n);
    return heisstSeite(seite) && std::ranges::all_of(seitenlisten, [&](const char* k) {
             return std::ranges::all_of(roh.array(seite[k]).liste(), da);
           });
  });
}

// Uses the same tests as seitenHeil(): whatever fails there is renamed or dropped here.
void seitenHeilen(PdfRoh& roh) {
  for (const int n : roh.seitenNummern()) {
    if (!heisstSeite(roh.objekt(n))) roh.setzen(n, "/Type", PdfWert::name("/Page"));
    for (const char* k : seitenlisten) {
      const PdfWert alt = roh.objekt(n)[k];
      std::vector<PdfWert> liste = roh.array(alt).liste();
      // Written only when something was dropped; the shortened array then stands in the page
      // itself, even if it was a reference before.
      if (std::erase_if(liste, [&](const PdfWert& e) { return roh.dict(e).istNull(); }) > 0)
        roh.setzen(n, k, PdfWert::liste(std::move(liste)));
    }
  }
}

void seitenbaumErneuern(PdfRoh& roh) {
  Seitenbaum baum{.roh = roh};
  std::vector<int> folge;
  for (PdfSeite& s : roh.seiten()) {
    folge.push_back(s.nummer != 0 ? s.nummer : roh.neu(s.dict));  // some stand in their branch itself
    // The dictionary is moved only now, because neu() above may still need it.
    baum.vorher.emplace(folge.back(), std::move(s.dict));
  }
  baum.flach(roh.katalog()["/Pages"].verweis(), folge);
}

}  // namespace ostrel
