// Passwords and permissions: opening encrypted files of every kind, and protecting new ones with AES-256.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "data/pdf_roh/datei/pdf_wert.h"
#include "grund/bytes.h"

namespace ostrel {

template <class T>
class Aufgabe;

struct PdfRechte {
  bool drucken = true, aendern = true, kopieren = true, kommentieren = true;
  bool ausfuellen = false;  // of forms, also where comments are denied
  bool darfAusfuellen() const { return kommentieren || ausfuellen; }

  int32_t pWert() const;  // the /P value
  bool operator==(const PdfRechte&) const = default;
};

// From the permission flags of an opened document; absent when it is not protected.
PdfRechte rechteAus(std::optional<uint32_t> flags);

// One file's encryption with its key: decrypts the file, and encrypts others the same way, with the same passwords.
class PdfSchutz {
 public:
  // `kennung` is the first element of the trailer's /ID. Tries the password as open and as owner password; absent when
  // it is neither, unless only attached files need one: then these stay closed, and all else can be read. Throws
  // PdfFormatFehler for methods that nobody here knows.
  static std::shared_ptr<const PdfSchutz> oeffnen(const PdfWert& encrypt, std::string kennung,
                                                  std::string_view kennwort);
  // AES-256. Without an owner password nobody can lift the permissions; an empty one counts as none.
  static std::shared_ptr<const PdfSchutz> neu(std::optional<std::string> eigner, std::string_view oeffnen,
                                              const PdfRechte& rechte);

  static std::string neueKennung();  // for a trailer without /ID

  enum class Verfahren { keins, rc4, aes128, aes256 };

  std::string entschluesseln(Verfahren v, int nummer, int generation, std::string_view daten) const;
  std::string verschluesseln(Verfahren v, int nummer, int generation, std::string_view daten) const;
  // All strings in a value; those of signatures' /Contents stay as they are.
  PdfWert entschluesselt(PdfWert wert, int nummer, int generation) const;
  PdfWert verschluesselt(PdfWert wert, int nummer, int generation) const;
  Verfahren fuerStrom(const PdfWert& dict) const;
  bool nurAnhaenge() const { return stroeme == Verfahren::keins && ketten == Verfahren::keins; }
  bool lesbar(const PdfWert& strom) const { return !_schluessel.empty() || fuerStrom(strom) == Verfahren::keins; }

  PdfWert encrypt;      // the dictionary
  std::string kennung;  // older methods tie the key to it: a new file keeps it as the first element of /ID
  Verfahren stroeme = Verfahren::aes256, ketten = Verfahren::aes256, anhaenge = Verfahren::aes256;
  bool metadaten = true;   // the XMP stream is encrypted too
  bool alsEigner = false;  // opened with the owner password
  PdfRechte rechte;

 private:
  std::string schluesselFuer(Verfahren v, int nummer, int generation) const;
  PdfWert umgesetzt(PdfWert wert, int nummer, int generation, bool hin) const;

  std::string _schluessel;
};

// The whole file anew, encrypted. Throws when it cannot be read.
Bytes verschluesseln(const Bytes& eingabe, const std::optional<std::string>& eigner, std::string_view oeffnen,
                     const PdfRechte& rechte);

}  // namespace ostrel
