// The signatures of a PDF file, found through the fields of its form.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/signatur/cms.h"

namespace ostrel {

struct GefundeneSignatur {
  std::array<int64_t, 4> byteRange{};  // start and length of both signed ranges
  Bytes inhalt;                        // the CMS structure …
  Bytes zertifikat;                    // … or, in old files, a bare signature by this certificate
  std::string name, zeit, grund;       // /Name, /M and /Reason as they stand there
  bool bisZumEnde = false;             // nothing was added to the file later
  bool nurSigniert = false;            // nothing but signatures was added later
  bool inhaltAnders = false;           // the pages draw something else since
  std::vector<std::string> neueWerte;  // fields that were filled in or changed since
  // It signs the whole file as it was but for its own value. Anything else was made to deceive.
  bool luckeIstContents = false;

  SignierteBytes signierteBytes(const Bytes& datei) const;
};

std::vector<GefundeneSignatur> signaturenFinden(const PdfDatei& datei);  // in the order of the file
std::vector<GefundeneSignatur> signaturenFinden(const Bytes& datei);     // none when it cannot be read

SignaturPruefung signaturPruefen(const GefundeneSignatur& signatur, const Bytes& datei);

}  // namespace ostrel
