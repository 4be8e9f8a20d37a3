// Reading a PDF's objects: follows references, decodes streams, walks the page tree. Both a file (PdfDatei) and a file
// with pending changes (PdfRoh) are read through this.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/pdf_roh/datei/pdf_wert.h"

namespace ostrel {

struct PdfStuecke;
struct PdfVorrat;

struct PdfSeite {
  int nummer = 0;  // 0: the page stands directly in its parent's /Kids
  PdfWert dict;    // with the inherited /Resources, /MediaBox, /CropBox and /Rotate filled in
};

// What the filters of a stream left: picture filters are not decoded here.
struct PdfInhalt {
  Bytes bytes;
  bool ganz = true;        // false: the data are damaged; `bytes` holds what could be read
  std::string bildfilter;  // the first filter left undone ("/DCTDecode"), or empty
  PdfWert bildparameter;   // its /DecodeParms
};

class PdfObjekte {
 public:
  static constexpr size_t ueblichesMax = 4 << 20;

  virtual ~PdfObjekte() = default;

  virtual PdfWert objekt(int n) const = 0;  // null when it is missing, freed or malformed
  // The object as it is written, from its first character to somewhere behind its end. Nothing when it has to be asked
  // for with objekt(): its strings are encrypted, or it does not stand where it should.
  virtual Bytes text(int n) const = 0;
  virtual const PdfWert& trailer() const = 0;
  virtual std::vector<int> nummern() const = 0;  // of all objects there are, ascending
  virtual int groesse() const = 0;               // the first number never used
  // The objects in whose own dictionaries (nested ones too) the key stands, ascending.
  virtual std::vector<int> mitSchluessel(std::string_view schluessel) const = 0;

  // Follow references; a chain that returns to itself gives null.
  PdfWert aufloesen(const PdfWert& wert) const;
  PdfWert wert(const PdfWert& dict, std::string_view schluessel) const;  // both the dictionary and its entry
  PdfWert dict(const PdfWert& wert) const;                               // a dictionary or stream, else null
  PdfWert array(const PdfWert& wert) const;
  std::optional<double> zahl(const PdfWert& wert) const;
  // The entries of a dictionary, or of what a reference leads to; none when there is no dictionary.
  void stuecke(const PdfWert& wert, PdfStuecke& aus) const;
  PdfWert wert(const PdfStuecke& dict, std::string_view schluessel) const;
  bool istName(const PdfStuecke& dict, std::string_view schluessel, std::string_view name) const;

  PdfWert wurzel() const { return trailer()["/Root"]; }
  PdfWert katalog() const { return dict(wurzel()); }

  // The decoded data of a stream (or a reference to one); nothing when they are damaged, need a picture filter, or are
  // longer than `max`.
  std::optional<Bytes> stromDaten(const PdfWert& strom, size_t max = ueblichesMax) const;
  std::optional<Bytes> stromDaten(int n, size_t max = ueblichesMax) const { return stromDaten(PdfVerweis{n}, max); }
  // As far as it goes, for pictures and page contents.
  PdfInhalt dekodiert(const PdfWert& strom, size_t max) const;

  std::vector<int> seitenNummern() const;
  std::vector<PdfSeite> seiten() const;
  // An entry of a page or form field, or of the nearest of its parents that has it; resolved.
  PdfWert geerbt(const PdfWert& dict, std::string_view schluessel) const;
  std::string feldname(const PdfWert& feld) const;  // in full, with the names of the fields above it

 protected:
  // Everything inflated for one file counts against one budget as long as it is held.
  virtual std::shared_ptr<PdfVorrat> vorrat() const = 0;

 private:
  std::vector<PdfSeite> seitenbaum(bool mitErbe) const;
};

}  // namespace ostrel
