// The comments of a document as a list: one entry for each annotation, ours or another program's, with what the cards
// show of it; searching, filtering and grouping them.
#pragma once
#include <array>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "data/dokument/seiten_eintrag.h"

namespace ostrel {

struct Kommentar {  // one of the two
  int seite = 0;    // from 0
  AnmerkungPtr eigene{};
  FremdeAnmerkungPtr fremde{};
  PdfRechteck rahmen() const { return eigene ? eigene->rahmen() : fremde->rechteck; }
  const void* quelle() const { return eigene ? static_cast<const void*>(eigene.get()) : fremde.get(); }
};

struct KommentarEintrag : Kommentar {
  int index = 0;  // in the page's list
  int nr = 0;     // see KommentarNummern
  std::string art{}, symbol{}, autor{}, betreff{}, text{}, ebene{};
  std::string messwert{};  // empty: none
  KommentarStatus status = KommentarStatus::keiner;
  std::optional<Farbe> farbe{};
  std::optional<Zeitpunkt> erstellt{}, geaendert{};
  std::vector<Antwort> antworten{};
  bool markiert = false;

  static KommentarEintrag ausAnmerkung(int seite, int index, AnmerkungPtr a, const PdfPagePtr& blatt = {});
  static KommentarEintrag ausFremder(int seite, int index, FremdeAnmerkungPtr a);
  bool passtZurSuche(std::string_view suche) const;  // trimmed by the caller; case does not matter
};
std::vector<KommentarEintrag> kommentarEintraege(const SeitenListe& seiten);

// Annotations are replaced whenever they change. A comment's number stays with it through edits, undo and moved pages,
// so that what is being typed for one never lands at another.
class KommentarNummern {
 public:
  void vergeben(std::vector<KommentarEintrag>& eintraege);  // those of the document as it is now

 private:
  using Ort = std::tuple<int, bool, int>;  // page, origin and place in its list
  struct Platz {
    std::shared_ptr<const void> quelle;  // held: its address means this comment as long as we know it
    std::string art{};
    int nr = 0;
  };
  std::map<Ort, Platz> _plaetze;
  int _letzte = 0;
};

struct KommentarFilter {
  std::optional<std::string> art{}, autor{};
  std::optional<KommentarStatus> status{};
  std::optional<bool> markiert{};
  bool ausgeblendeteZeigen = true;  // also what lies on hidden layers

  bool passtEintrag(const KommentarEintrag& e, const std::set<std::string>& ausgeblendeteEbenen) const;
  bool aktiv() const { return *this != KommentarFilter{}; }
  bool operator==(const KommentarFilter&) const = default;
};

enum class KommentarGruppe { seite, art, autor, betreff, farbe, status, statusAutor, erstellt, datum };
const std::array<MitgliedTexte, 9>& texte(KommentarGruppe);  // the label is its row in the menu
// Key and title. Ascending keys (by UTF-16 units) give the order of the groups.
std::pair<std::string, std::string> kommentarGruppe(const KommentarEintrag& e, KommentarGruppe gruppe);
bool kleinerUtf16(const std::string& a, const std::string& b);

struct KartenAnsicht {  // what the cards show
  bool kompakt = false;
  bool autor = true, datum = true, farbe = true, platzhalter = true, betreff = true, status = true;
};

// The text in pieces, so that every hit of the search can be painted.
struct TextStueck {
  std::string text;
  bool treffer = false;
  bool operator==(const TextStueck&) const = default;
};
std::vector<TextStueck> trefferSpans(std::string_view text, std::string_view suche);
std::vector<std::pair<size_t, size_t>> trefferStellen(std::string_view text, std::string_view suche);  // bytes
std::string trefferMarkup(std::string_view text, std::string_view suche);  // for `Text` with markup

}  // namespace ostrel
