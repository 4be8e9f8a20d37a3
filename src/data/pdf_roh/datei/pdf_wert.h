// PDF values: null, truth value, number, name, string, reference, array, dictionary and stream. Copies share their
// content; changing one leaves all others as they were. Names and keys keep their "/" ("/Type"), escapes resolved.
#pragma once
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

// Malformed PDF syntax. A save may go on without the pass that met it; every other exception ends the save.
struct PdfFormatFehler : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct PdfNameWert {
  std::string name;  // "/Page"; without "/" it is a bare word, written exactly as it stands
  bool operator==(const PdfNameWert&) const = default;
};

struct PdfZeichenkette {
  std::string bytes;
  std::string text() const;  // UTF-8, out of UTF-16, UTF-8 or PDFDocEncoding
  bool operator==(const PdfZeichenkette&) const = default;
};

struct PdfVerweis {
  int nummer = 0;  // the writers know the generation
  bool operator==(const PdfVerweis&) const = default;
};

struct PdfDict;
struct PdfStrom;
class PdfSchutz;

class PdfWert {
 public:
  using Eintrag = std::pair<std::string, PdfWert>;

  PdfWert() = default;
  PdfWert(bool wert) : _wert(wert) {}                        // NOLINT
  PdfWert(int wert) : _wert(int64_t{wert}) {}                // NOLINT
  PdfWert(int64_t wert) : _wert(wert) {}                     // NOLINT
  PdfWert(double wert) : _wert(wert) {}                      // NOLINT
  PdfWert(PdfNameWert wert) : _wert(std::move(wert)) {}      // NOLINT
  PdfWert(PdfZeichenkette wert) : _wert(std::move(wert)) {}  // NOLINT
  PdfWert(PdfVerweis wert) : _wert(wert) {}                  // NOLINT
  PdfWert(std::vector<PdfWert> liste);                       // NOLINT
  PdfWert(const void*) = delete;                             // a text is a name, a string or a word: say which

  static PdfWert name(std::string name) { return PdfNameWert{std::move(name)}; }
  static PdfWert wort(std::string wort) { return PdfNameWert{std::move(wort)}; }  // written as it stands
  static PdfWert text(std::string_view utf8);                                     // a text string
  static PdfWert bytes(std::string bytes) { return PdfZeichenkette{std::move(bytes)}; }
  static PdfWert verweis(int nummer) { return PdfVerweis{nummer}; }
  static PdfWert liste(std::vector<PdfWert> werte) { return PdfWert(std::move(werte)); }
  static PdfWert dict(std::vector<Eintrag> eintraege = {});
  // The data as they are to stand in the file, encoded as /Filter says. /Length is the writers' business.
  static PdfWert strom(PdfWert dict, Bytes daten);
  // Parses PDF text: PdfWert::aus("<< /Type /Font /Subtype /Type1 >>"). Throws PdfFormatFehler.
  static PdfWert aus(std::string_view text);

  bool istNull() const { return _wert.index() == 0; }
  bool istGanz() const { return std::holds_alternative<int64_t>(_wert); }
  bool istZahl() const { return istGanz() || std::holds_alternative<double>(_wert); }
  bool istName() const { return std::holds_alternative<PdfNameWert>(_wert); }
  bool istName(std::string_view name) const { return istName() && std::get<PdfNameWert>(_wert).name == name; }
  bool istZeichenkette() const { return std::holds_alternative<PdfZeichenkette>(_wert); }
  bool istVerweis() const { return std::holds_alternative<PdfVerweis>(_wert); }
  bool istListe() const { return std::holds_alternative<std::shared_ptr<std::vector<PdfWert>>>(_wert); }
  bool istDict() const { return std::holds_alternative<std::shared_ptr<PdfDict>>(_wert); }  // not for streams
  bool istStrom() const { return std::holds_alternative<std::shared_ptr<const PdfStrom>>(_wert); }

  // What the value is not gives the default: nothing here throws.
  bool wahr(bool sonst = false) const;
  std::optional<double> zahl() const;
  double zahl(double sonst) const { return zahl().value_or(sonst); }
  std::optional<int64_t> ganz() const;  // also a real without a fraction
  int64_t ganz(int64_t sonst) const { return ganz().value_or(sonst); }
  int verweis() const { return istVerweis() ? std::get<PdfVerweis>(_wert).nummer : 0; }  // object number, or 0
  const std::string& name() const&;
  std::string name() && { return std::as_const(*this).name(); }
  const std::string& bytes() const&;
  std::string bytes() && { return std::as_const(*this).bytes(); }
  std::string text() const;

  // Arrays
  const std::vector<PdfWert>& liste() const&;
  std::vector<PdfWert> liste() && { return std::as_const(*this).liste(); }
  const PdfWert& operator[](size_t i) const&;
  PdfWert operator[](size_t i) && { return std::as_const(*this)[i]; }
  const PdfWert& operator[](int i) const& { return (*this)[size_t(i)]; }
  PdfWert operator[](int i) && { return std::as_const(*this)[size_t(i)]; }
  std::vector<PdfWert>& listeAendern();  // turns anything else into an empty array
  void anfuegen(PdfWert wert) { listeAendern().push_back(std::move(wert)); }

  // Dictionaries, and those of streams. References are not followed here: see PdfObjekte.
  const std::vector<Eintrag>& eintraege() const&;
  std::vector<Eintrag> eintraege() && { return std::as_const(*this).eintraege(); }
  const PdfWert& operator[](std::string_view schluessel) const&;
  PdfWert operator[](std::string_view schluessel) && { return std::as_const(*this)[schluessel]; }
  const PdfWert& operator[](const char* schluessel) const& { return (*this)[std::string_view(schluessel)]; }
  PdfWert operator[](const char* schluessel) && { return std::as_const(*this)[std::string_view(schluessel)]; }
  bool hat(std::string_view schluessel) const;
  bool enthaelt(std::string_view schluessel) const;  // also in what is nested in it
  // Keeps the place of an existing key. On anything else than a dictionary or stream, a new dictionary begins.
  void setzen(std::string_view schluessel, PdfWert wert);
  void entfernen(std::string_view schluessel);

  size_t size() const;  // items of an array, entries of a dictionary

  // Streams
  const PdfStrom* stromAnsicht() const {
    return istStrom() ? std::get<std::shared_ptr<const PdfStrom>>(_wert).get() : nullptr;
  }
  PdfWert stromDict() const;  // the dictionary alone

  friend bool operator==(const PdfWert& a, const PdfWert& b);  // by content

 private:
  friend class PdfDatei;
  PdfDict& dictAendern();
  const PdfDict* dictAnsicht() const;

  std::variant<std::monostate, bool, int64_t, double, PdfNameWert, PdfZeichenkette, PdfVerweis,
               std::shared_ptr<std::vector<PdfWert>>, std::shared_ptr<PdfDict>, std::shared_ptr<const PdfStrom>>
      _wert;
};

// A stream: its dictionary and its data, still encoded; those of an encrypted file also still encrypted.
struct PdfStrom {
  PdfWert dict;
  Bytes daten;
  std::shared_ptr<const PdfSchutz> schutz;  // absent: the data are plain
  int nummer = 0, generation = 0;           // of the object in its file: they belong to the key

  Bytes klar() const;  // decrypted, still encoded
};

// PDF text of a value, as it stands in a file. Streams give their dictionary. `generation` answers those of references;
// a negative one stands for an object that is not there: null is written.
using PdfGenerationen = std::function<int(int nummer)>;
std::string pdfWertText(const PdfWert& wert);
void pdfWertText(const PdfWert& wert, std::string& aus, const PdfGenerationen& generation = {});
std::string pdfNameText(std::string_view name);  // with its escapes

// Bytes of a text string: ASCII, or UTF-16BE with its mark.
std::string pdfTextBytes(std::string_view utf8);
std::string pdfNamenText(std::string_view name);   // of a name with its slash: UTF-8, in old files like strings
std::string pdfBytesText(std::string_view bytes);  // and back, also from UTF-8 and PDFDocEncoding
std::string pdfText(std::string_view utf8);        // the string token: "(abc)" or "<FEFF…>"

}  // namespace ostrel
