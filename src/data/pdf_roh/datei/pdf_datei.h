// A PDF file's object table. Opening reads only the cross-reference data; objects are parsed when they are asked for.
// Tables, cross-reference streams, hybrid and damaged files are all read; so are FDF files. Usable from any thread.
#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

// The password does not open the file.
struct PdfKennwortFehler : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class PdfDatei : public PdfObjekte {
 public:
  // Damaged content never fails: what cannot be read is missing. Throws PdfKennwortFehler, and PdfFormatFehler for
  // encryption of an unknown kind.
  explicit PdfDatei(Bytes bytes, std::string_view kennwort = {});
  ~PdfDatei() override;

  PdfWert objekt(int n) const override;
  Bytes text(int n) const override;
  const PdfWert& trailer() const override;
  std::vector<int> nummern() const override;
  int groesse() const override;
  std::vector<int> mitSchluessel(std::string_view schluessel) const override;

  const Bytes& bytes() const;
  size_t anfang() const;         // where "%PDF-" stands: offsets count from there
  size_t startxref() const;      // offset of the newest cross-reference section
  bool mitStromTabelle() const;  // that section is a stream
  bool beschaedigt() const;      // the cross-reference data were of no use, the objects were searched for
  bool mehrereStaende() const;   // it still holds objects as they were before a later change
  int generation(int n) const;
  // Where "n g obj" stands (from the start of the bytes); nothing for objects in object streams.
  std::optional<size_t> ort(int n) const;
  // The bytes between its "obj" and "endobj"; nothing where it does not stand so.
  std::optional<std::pair<size_t, size_t>> spanne(int n) const;
  std::pair<int, int> gepackt(int n) const;  // the object stream that holds it and its index there
  // The file's encryption, opened; absent for plain files.
  const std::shared_ptr<const PdfSchutz>& schutz() const;

 protected:
  std::shared_ptr<PdfVorrat> vorrat() const override;

 private:
  friend class PdfRoh;
  struct Kern;
  std::unique_ptr<Kern> _kern;
};

}  // namespace ostrel
