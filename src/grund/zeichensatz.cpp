#include "grund/zeichensatz.h"

#include <unicode/ucnv.h>
#include <unicode/unistr.h>

#include "grund/text.h"

namespace ostrel {

std::string textAusBytes(std::string_view bytes, std::string satz) {
  UErrorCode fehler = U_ZERO_ERROR;
  int32_t marke = 0;
  if (const char* name =
          ucnv_detectUnicodeSignature(bytes.data(), int32_t(std::min<size_t>(bytes.size(), 16)), &marke, &fehler);
      name && U_SUCCESS(fehler)) {
    satz = name;
    bytes.remove_prefix(size_t(marke));
  }
  satz = kleinAscii(getrimmt(satz));
  if (satz == "iso-8859-1" || satz == "latin1" || satz == "us-ascii") satz = "windows-1252";  // as browsers read them
  if (satz.empty()) satz = istUtf8(bytes) ? "utf-8" : "windows-1252";
  if (satz == "utf-8" || satz == "utf8") return zuUtf8(zuUtf16(bytes));
  fehler = U_ZERO_ERROR;
  UConverter* wandler = ucnv_open(satz.c_str(), &fehler);
  if (U_FAILURE(fehler)) return textAusBytes(bytes);  // a character set that nobody knows
  const icu::UnicodeString text(bytes.data(), int32_t(bytes.size()), wandler, fehler);
  ucnv_close(wandler);
  std::string aus;
  return text.toUTF8String(aus);
}

}  // namespace ostrel
