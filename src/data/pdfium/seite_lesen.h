// Sorts the annotations of one page of a file: the application's own ones, those of other programs, and the threads of
// replies and review states below both.
#pragma once
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/pdf_roh/datei/pdf_objekte.h"
#include "data/pdfium/eigene_stellen.h"
#include "data/pdfium/felder_lesen.h"
#include "data/pdfium/fremde_anmerkung.h"

namespace ostrel {

struct Seitenlesung {
  struct Eigene {
    AnmerkungPtr anmerkung;              // pictures come without their pixels
    std::vector<int> stellen;            // in /Annots: the annotation, then what belongs to it
    std::vector<Notizstelle> antworten;  // of the annotation's answers
  };
  int index = 0;
  int anzahl = 0;  // of entries in /Annots
  std::vector<Eigene> eigene;
  std::vector<int> notizen;  // in /Annots: what was written here below annotations of other programs
  std::vector<int> waisen;   // among them: those whose comment is gone
  std::vector<LoserVerweis> lose;
  std::vector<FremdeAnmerkungPtr> fremde;
  std::vector<FormFeldPtr> felder;
  bool fremdeAnhaenge = false;  // file-attachment annotations of other programs
  bool bilderFehlen = false;    // see fremdbild.h and feldbilder.h
};

Seitenlesung seiteLesen(const PdfObjekte& roh, const PdfWert& seite, Feldleser& felder);

// The annotation in private data of a file; null when they are none, or make no sense.
AnmerkungPtr eigeneDatenLesen(const std::string& json);
// The bytes of the file that a /Filespec holds; nothing when there are none, or they cannot be read.
std::optional<Bytes> eingebetteteDatei(const PdfObjekte& roh, const PdfWert& angabe);

}  // namespace ostrel
