// Makes a PDF ready to be signed: everything is appended to its own bytes, so that earlier signatures stay valid.
#pragma once
#include <optional>
#include <set>
#include <string>

#include "data/modell/seiten/seiten_sicht.h"
#include "data/signatur/cms.h"
#include "data/signatur/signatur_stil.h"

namespace ostrel {

struct SignaturAngaben {
  std::string grund{}, name{}, ort{}, aussteller{};
  bool pades = true;
  bool zertifizieren = false;             // from then on only forms may be filled in and signed
  int seite = 0;                          // that holds the field
  std::optional<PdfRechteck> rechteck{};  // from the page's visible corner; none: the signature is invisible
  std::optional<PdfPunkt> punkt{};        // an empty signature field there is signed, as large as it is
  std::optional<SeitenSicht> sicht{};     // of the page on which that was drawn; none: `seite`
  std::set<int> weitereSeiten{};          // show it too, at the same place
  SignaturStil stil{};
};

// Good for one signature.
class SignaturVorbereitung {
 public:
  // Throws ZustandFehler when the document must not be signed this way.
  SignaturVorbereitung(Bytes datei, const SignaturAngaben& angaben);

  SignierteBytes zuSignieren() const;
  Bytes einsetzen(const Bytes& cms) const;  // the signed file

 private:
  Bytes _datei;           // as it was
  std::string _nachtrag;  // all behind it
  size_t _von, _bis;      // the place of the signature in it, with its angle brackets
};

}  // namespace ostrel
