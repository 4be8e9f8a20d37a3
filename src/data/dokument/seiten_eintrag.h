// One page of the document as it will be saved: a page of a source file and everything that waits to be written into
// it. Entries never change; an edit makes a new one. Positions count from the lower left corner of the visible box.
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/formular/formular.h"
#include "data/modell/seiten/messbereich.h"
#include "data/modell/seiten/seiten_text.h"
#include "data/modell/seiten/seiten_zusatz.h"
#include "data/modell/text/ocr_zeile.h"
#include "data/modell/text/text_aenderung.h"
#include "data/modell/text/textumzug.h"
#include "data/pdfium/fremde_anmerkung.h"
#include "engine/seite.h"

namespace ostrel {

// What clean-ups remove: signatures, pictures and pending redactions are no comments.
inline bool istKommentar(AnmerkungsArt art) {
  return art != AnmerkungsArt::unterschrift && art != AnmerkungsArt::bild && art != AnmerkungsArt::schwaerzung;
}

inline int64_t neueKennung() {
  static int64_t letzte = 0;
  return ++letzte;
}

struct SeitenDaten {
  // The same in all states of a page, also when it is written anew; a copy of a page is another one.
  int64_t kennung = neueKennung();
  int64_t blatt = kennung;                     // another one when a page of another file took its place
  std::vector<FormFeldPtr> entfernteFelder{};  // fields of the file that the next save removes
  PdfPagePtr seite{};                          // a page of one of the document's sources, perhaps turned
  std::vector<AnmerkungPtr> anmerkungen{};     // later ones lie above earlier ones
  std::vector<FremdeAnmerkungPtr> fremde{};
  std::vector<FormFeldPtr> felder{};
  std::optional<std::vector<OcrZeile>> ocr{};
  std::vector<TextAenderung> texte{};
  std::vector<Textumzug> umzuege{};  // what these moved, for all that only the file knows
  std::vector<SeitenZusatz> zusaetze{};
  std::optional<std::string> beschriftung{};  // page label
  std::vector<Messbereich> messbereiche{};
  std::vector<SeitenText> seitenTexte{};
};

class SeitenEintrag;
using SeitenEintragPtr = std::shared_ptr<const SeitenEintrag>;
using SeitenListe = std::vector<SeitenEintragPtr>;
// A whole state of the document's pages. Two states are the same only when they are the same object.
using SeitenStand = std::shared_ptr<const SeitenListe>;

class SeitenEintrag : public SeitenDaten {
 public:
  explicit SeitenEintrag(SeitenDaten daten) : SeitenDaten(std::move(daten)) {}

  // The entry with some fields changed: `e->mit([&](auto& d) { d.anmerkungen = neu; })`.
  template <class F>
  SeitenEintragPtr mit(F&& aendern) const {
    SeitenDaten neu = *this;
    aendern(neu);
    return std::make_shared<const SeitenEintrag>(std::move(neu));
  }

  std::optional<double> massstabBei(PdfPunkt p) const;  // scale of the measuring area there
  int kommentare() const;
};

std::optional<int> seiteMit(const SeitenListe& seiten, int64_t kennung);  // where this page is; none: it was deleted

// What is marked for redaction, by page. No file holds it.
std::map<int, std::vector<AnmerkungPtr>> vorgemerkteSchwaerzungen(const SeitenListe& seiten);

}  // namespace ostrel
