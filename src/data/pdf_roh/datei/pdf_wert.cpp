/*
 * Stores the content of PDF values, reads and changes it, and converts it to file text and UTF-8.
 * Arrays and dictionaries sit behind shared pointers, so whatever changes them goes through
 * eigen(), which clones content that others still hold. Streams are held as const; changing one
 * builds a new PdfStrom. Reading a value as the wrong kind gives an empty or null result instead
 * of an error. The writers at the end walk a value recursively and append to one string.
 */
#include "data/pdf_roh/datei/pdf_wert.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/verschluesselung.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

// Entries keep their order. Large dictionaries (old link targets, resources of made-up pages) get an index.
struct PdfDict {
  // Up to 48 entries are searched one by one; the 49th makes setzen() build the index, and falling
  // back to 48 drops it again.
  static constexpr size_t viele = 48;

  std::vector<PdfWert::Eintrag> eintraege;
  // Key to position in `eintraege`. It is either empty, which makes finden() search linearly, or
  // it knows every key.
  std::unordered_map<std::string, size_t> orte;

  size_t finden(std::string_view schluessel) const {
    if (!orte.empty()) {
      const auto ort = orte.find(std::string(schluessel));
      return ort == orte.end() ? std::string::npos : ort->second;
    }
    for (size_t i = 0; i < eintraege.size(); ++i) {
      if (eintraege[i].first == schluessel) return i;
    }
    return std::string::npos;
  }
  // A new key goes to the end. An existing index gets the new position at once, for finden()
  // trusts it alone and would otherwise miss the entry.
  void setzen(std::string_view schluessel, PdfWert wert) {
    const size_t ort = finden(schluessel);
    if (ort != std::string::npos) {
      eintraege[ort].second = std::move(wert);
      return;
    }
    if (eintraege.empty()) eintraege.reserve(6);  // most have about so many
    eintraege.emplace_back(schluessel, std::move(wert));
    if (!orte.empty()) {
      orte.emplace(schluessel, eintraege.size() - 1);
    } else if (eintraege.size() > viele) {
      ordnen();
    }
  }
  void entfernen(std::string_view schluessel) {
    const size_t ort = finden(schluessel);
    if (ort == std::string::npos) return;
    eintraege.erase(eintraege.begin() + static_cast<std::ptrdiff_t>(ort));
    // Erasing moves all later entries forward by one, so their positions in the index no longer
    // hold.
    ordnen();
  }
  void ordnen() {
    orte.clear();
    if (eintraege.size() <= viele) return;
    // emplace() keeps the first of equal keys, which is also the one that the linear search finds.
    for (size_t i = 0; i < eintraege.size(); ++i) orte.emplace(eintraege[i].first, i);
  }
};

namespace {

// Lookups return references, so a missing item needs a null that outlives the call.
const PdfWert nichts;

// The content for changing: the only holder changes it in place.
template <class T>
T& eigen(std::shared_ptr<T>& zeiger) {
  // The clone is shallow: nested arrays and dictionaries stay shared and are cloned only when they
  // are changed themselves.
  if (zeiger.use_count() != 1) zeiger = std::make_shared<T>(*zeiger);
  // use_count() orders nothing between threads. The fence makes the last reads of a holder that
  // has just let go come before the changes made here.
  std::atomic_thread_fence(std::memory_order_acquire);
  return *zeiger;
}

// PDFDocEncoding where it differs from Latin-1.
constexpr char16_t pdfDoc18[] = u"\u02D8\u02C7\u02C6\u02D9\u02DD\u02DB\u02DA\u02DC";
constexpr char16_t pdfDoc80[] =
    u"\u2022\u2020\u2021\u2026\u2014\u2013\u0192\u2044\u2039\u203A\u2212\u2030\u201E\u201C\u201D\u2018"
    u"\u2019\u201A\u2122\uFB01\uFB02\u0141\u0152\u0160\u0178\u017D\u0131\u0142\u0153\u0161\u017E\uFFFD\u20AC";

// Outside the two tables a byte is its own Unicode character, as in Latin-1. 0xA0 takes index 32,
// the last entry of the second table.
char16_t pdfDocZeichen(unsigned char b) {
  if (b >= 0x18 && b <= 0x1F) return pdfDoc18[b - 0x18];
  if (b >= 0x80 && b <= 0xA0) return pdfDoc80[b - 0x80];
  return b;
}

constexpr char hexZiffern[] = "0123456789ABCDEF";

void hexSchreiben(std::string_view bytes, std::string& aus) {
  // The bytes must be unsigned: a negative char would give a negative index into the digits.
  for (const unsigned char b : bytes) {
    aus += hexZiffern[b >> 4];
    aus += hexZiffern[b & 15];
  }
}

// True for an empty string. Line breaks and tabs count as not printable, so strings with them are
// written in hex.
bool druckbar(std::string_view bytes) {
  for (const unsigned char b : bytes) {
    if (b < 32 || b > 126) return false;
  }
  return true;
}

// The name needs at least its first character, since substr(1) throws on an empty one. "/A B"
// becomes "/A#20B"; "#" itself is escaped too, or it would be read as the start of an escape.
void nameSchreiben(std::string_view name, std::string& aus) {
  aus += '/';
  for (const unsigned char b : name.substr(1)) {
    if (b <= 32 || b > 126 || b == '#' || pdfIstGrenze(b)) {
      aus += '#';
      hexSchreiben({reinterpret_cast<const char*>(&b), 1}, aus);
    } else {
      aus += char(b);
    }
  }
}

void ketteSchreiben(std::string_view bytes, std::string& aus) {
  if (!druckbar(bytes)) {
    aus += '<';
    hexSchreiben(bytes, aus);
    aus += '>';
    return;
  }
  aus += '(';
  for (const char b : bytes) {
    // Each parenthesis is escaped, balanced or not: a(b becomes (a\(b).
    if (b == '(' || b == ')' || b == '\\') aus += '\\';
    aus += b;
  }
  aus += ')';
}

// "(…)", or "<…>" when it holds more than ASCII
std::string pdfKetteText(std::string_view bytes) {
  std::string aus;
  ketteSchreiben(bytes, aus);
  return aus;
}

}  // namespace

// ---------------------------------------------------------------- building

PdfWert::PdfWert(std::vector<PdfWert> liste) : _wert(std::make_shared<std::vector<PdfWert>>(std::move(liste))) {}

PdfWert PdfWert::text(std::string_view utf8) { return PdfZeichenkette{pdfTextBytes(utf8)}; }

PdfWert PdfWert::dict(std::vector<Eintrag> eintraege) {
  auto neu = std::make_shared<PdfDict>();
  neu->eintraege = std::move(eintraege);
  // The entries came in past setzen(), so a large dictionary has no index yet.
  neu->ordnen();
  PdfWert wert;
  wert._wert = std::move(neu);
  return wert;
}

PdfWert PdfWert::strom(PdfWert dict, Bytes daten) {
  auto neu = std::make_shared<PdfStrom>();
  // Of a given stream only the dictionary is taken. `schutz` stays empty, so the new data count as
  // plain even if that stream was encrypted.
  neu->dict = dict.istStrom() ? dict.stromDict() : std::move(dict);
  neu->daten = std::move(daten);
  PdfWert wert;
  wert._wert = std::shared_ptr<const PdfStrom>(std::move(neu));
  return wert;
}

PdfWert PdfWert::aus(std::string_view text) { return PdfParser(text).wert(); }

// ---------------------------------------------------------------- reading

bool PdfWert::wahr(bool sonst) const {
  const bool* b = std::get_if<bool>(&_wert);
  return b ? *b : sonst;
}

std::optional<double> PdfWert::zahl() const {
  if (const int64_t* g = std::get_if<int64_t>(&_wert)) return double(*g);
  if (const double* r = std::get_if<double>(&_wert)) return *r;
  return {};
}

std::optional<int64_t> PdfWert::ganz() const {
  if (const int64_t* g = std::get_if<int64_t>(&_wert)) return *g;
  const double* r = std::get_if<double>(&_wert);
  // Below 9e15 a double still holds every whole number exactly, and the cast cannot overflow. 3.0
  // gives 3, 2.5 gives nothing, and neither NaN nor infinity passes the comparison.
  if (r && std::abs(*r) < 9e15 && *r == std::floor(*r)) return int64_t(*r);
  return {};
}

const std::string& PdfWert::name() const& {
  static const std::string leer;
  return istName() ? std::get<PdfNameWert>(_wert).name : leer;
}

const std::string& PdfWert::bytes() const& {
  static const std::string leer;
  return istZeichenkette() ? std::get<PdfZeichenkette>(_wert).bytes : leer;
}

std::string PdfWert::text() const { return pdfBytesText(bytes()); }

const std::vector<PdfWert>& PdfWert::liste() const& {
  static const std::vector<PdfWert> leer;
  return istListe() ? *std::get<std::shared_ptr<std::vector<PdfWert>>>(_wert) : leer;
}

const PdfWert& PdfWert::operator[](size_t i) const& {
  const std::vector<PdfWert>& werte = liste();
  return i < werte.size() ? werte[i] : nichts;
}

// The pointer belongs to the value and holds only until that is changed or destroyed. For a stream
// it leads to the dictionary inside it.
const PdfDict* PdfWert::dictAnsicht() const {
  if (const auto* d = std::get_if<std::shared_ptr<PdfDict>>(&_wert)) return d->get();
  return istStrom() ? stromAnsicht()->dict.dictAnsicht() : nullptr;
}

const std::vector<PdfWert::Eintrag>& PdfWert::eintraege() const& {
  static const std::vector<Eintrag> leer;
  const PdfDict* d = dictAnsicht();
  return d ? d->eintraege : leer;
}

const PdfWert& PdfWert::operator[](std::string_view schluessel) const& {
  const PdfDict* d = dictAnsicht();
  const size_t ort = d ? d->finden(schluessel) : std::string::npos;
  return ort == std::string::npos ? nichts : d->eintraege[ort].second;
}

bool PdfWert::hat(std::string_view schluessel) const {
  const PdfDict* d = dictAnsicht();
  return d && d->finden(schluessel) != std::string::npos;
}

// Searches depth first. References are not followed, so objects that refer to each other cannot
// make it run in circles.
bool PdfWert::enthaelt(std::string_view schluessel) const {
  if (hat(schluessel)) return true;
  const auto darin = [&](const PdfWert& w) { return w.enthaelt(schluessel); };
  return std::ranges::any_of(liste(), darin) || std::ranges::any_of(eintraege(), darin, &Eintrag::second);
}

// 0 for simple values and null, as they have no entries.
size_t PdfWert::size() const { return istListe() ? liste().size() : eintraege().size(); }

PdfWert PdfWert::stromDict() const { return istStrom() ? stromAnsicht()->dict : PdfWert(); }

bool operator==(const PdfWert& a, const PdfWert& b) {
  if (a._wert == b._wert) return true;                          // equal simple values, or the same shared content
  if (a.istZahl() && b.istZahl()) return a.zahl() == b.zahl();  // 1.0 is 1
  if (a._wert.index() != b._wert.index()) return false;
  if (a.istListe()) return a.liste() == b.liste();
  // The order of the entries counts: the same keys and values in another order are not equal.
  if (a.istDict()) return a.eintraege() == b.eintraege();
  if (!a.istStrom()) return false;
  const PdfStrom *sa = a.stromAnsicht(), *sb = b.stromAnsicht();
  // Encrypted data say nothing without their key, so the protection and the object number have to
  // agree as well.
  return sa->schutz == sb->schutz && sa->nummer == sb->nummer && sa->dict == sb->dict && sa->daten == sb->daten;
}

// ---------------------------------------------------------------- changing

std::vector<PdfWert>& PdfWert::listeAendern() {
  if (!istListe()) _wert = std::make_shared<std::vector<PdfWert>>();
  return eigen(std::get<std::shared_ptr<std::vector<PdfWert>>>(_wert));
}

PdfDict& PdfWert::dictAendern() {
  if (!istDict()) _wert = std::make_shared<PdfDict>();
  return eigen(std::get<std::shared_ptr<PdfDict>>(_wert));
}

void PdfWert::setzen(std::string_view schluessel, PdfWert wert) {
  // In a PDF dictionary a null entry means the same as a missing one, so none is stored.
  if (wert.istNull()) return entfernen(schluessel);
  if (!istStrom()) return dictAendern().setzen(schluessel, std::move(wert));
  // The stream may be shared and is const, so a copy of it takes the change; its dictionary is
  // cloned in turn by the inner setzen().
  auto neu = std::make_shared<PdfStrom>(*stromAnsicht());
  neu->dict.setzen(schluessel, std::move(wert));
  _wert = std::shared_ptr<const PdfStrom>(std::move(neu));
}

void PdfWert::entfernen(std::string_view schluessel) {
  // Without this check dictAendern() would turn a number or an array into an empty dictionary, and
  // shared content would be cloned for nothing.
  if (!hat(schluessel)) return;
  if (!istStrom()) return dictAendern().entfernen(schluessel);
  auto neu = std::make_shared<PdfStrom>(*stromAnsicht());
  neu->dict.entfernen(schluessel);
  _wert = std::shared_ptr<const PdfStrom>(std::move(neu));
}

// Undoes the encryption only; what /Filter names is still to be decoded by the caller. The
// dictionary takes part in choosing the method, so a stream can be left as it is in an encrypted
// file.
Bytes PdfStrom::klar() const {
  if (!schutz) return daten;
  const PdfSchutz::Verfahren v = schutz->fuerStrom(dict);
  return v == PdfSchutz::Verfahren::keins ? daten : Bytes(schutz->entschluesseln(v, nummer, generation, daten.text()));
}

// ---------------------------------------------------------------- text

std::string PdfZeichenkette::text() const { return pdfBytesText(bytes); }

std::string pdfNamenText(std::string_view name) {
  // The first character goes without being looked at; min() keeps an empty name from throwing.
  name = name.substr(std::min<size_t>(1, name.size()));
  return istUtf8(name) ? std::string(name) : pdfBytesText(name);
}

std::string pdfBytesText(std::string_view bytes) {
  if (bytes.starts_with("\xEF\xBB\xBF")) return zuUtf8(zuUtf16(bytes.substr(3)));  // replaces what is invalid
  const bool gross = bytes.starts_with("\xFE\xFF"), klein = bytes.starts_with("\xFF\xFE");
  if (!gross && !klein && druckbar(bytes)) return std::string(bytes);
  std::u16string text;
  if (gross || klein) {
    // Starts behind the two bytes of the mark. An odd byte at the end is dropped: FE FF 00 41 00
    // gives "A".
    for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
      const unsigned char a = static_cast<unsigned char>(bytes[i]), b = static_cast<unsigned char>(bytes[i + 1]);
      text += char16_t(gross ? a << 8 | b : b << 8 | a);
    }
  } else {
    for (const char b : bytes) text += pdfDocZeichen(static_cast<unsigned char>(b));
  }
  return zuUtf8(text);
}

// Text that is not plain ASCII becomes UTF-16 with the high byte first: "é" gives FE FF 00 E9.
std::string pdfTextBytes(std::string_view utf8) {
  if (druckbar(utf8)) return std::string(utf8);
  std::string aus = "\xFE\xFF";
  for (const char16_t z : zuUtf16(utf8)) {
    aus += char(z >> 8);
    aus += char(z & 255);
  }
  return aus;
}

std::string pdfText(std::string_view utf8) { return pdfKetteText(pdfTextBytes(utf8)); }

std::string pdfNameText(std::string_view name) {
  std::string aus;
  nameSchreiben(name, aus);
  return aus;
}

std::string pdfWertText(const PdfWert& wert) {
  std::string aus;
  pdfWertText(wert, aus);
  return aus;
}

void pdfWertText(const PdfWert& wert, std::string& aus, const PdfGenerationen& generation) {
  if (wert.istName()) {
    const std::string& name = wert.name();
    if (name.starts_with('/')) return nameSchreiben(name, aus);
    aus += name;
  } else if (wert.istZeichenkette()) {
    ketteSchreiben(wert.bytes(), aus);
  } else if (wert.istVerweis()) {
    // Without a function each generation is 0, so a reference to object 12 becomes "12 0 R".
    const int g = generation ? generation(wert.verweis()) : 0;
    aus += g < 0 ? "null" : std::to_string(wert.verweis()) + ' ' + std::to_string(g) + " R";
  } else if (wert.istGanz()) {
    // Has to come before istZahl(), which is true for integers too: through a double, large ones
    // would lose digits.
    aus += std::to_string(*wert.ganz());
  } else if (wert.istZahl()) {
    aus += zahlText(*wert.zahl());
  } else if (wert.istListe()) {
    aus += '[';
    bool erster = true;
    for (const PdfWert& w : wert.liste()) {
      if (!erster) aus += ' ';
      erster = false;
      pdfWertText(w, aus, generation);
    }
    aus += ']';
  } else if (wert.istDict() || wert.istStrom()) {
    aus += "<<";
    for (const auto& [schluessel, w] : wert.eintraege()) {
      aus += ' ';
      nameSchreiben(schluessel, aus);
      aus += ' ';
      pdfWertText(w, aus, generation);
    }
    aus += " >>";
  } else if (wert.istNull()) {
    aus += "null";
  } else {
    // Every other kind has been handled above, so this is a truth value.
    aus += wert.wahr() ? "true" : "false";
  }
}

}  // namespace ostrel
