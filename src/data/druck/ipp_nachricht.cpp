/*
 * Translates between lists of IppAttribut and the bytes of IPP messages, leaving the coding to
 * libcups. Writing fills an ipp_t with the operation group, then the job group, and collects the
 * output in a string. Reading feeds the bytes in through a callback and copies the attributes out,
 * so no ipp_t outlives its call.
 */
#include "data/druck/ipp_nachricht.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "grund/fehler.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using Ipp = std::unique_ptr<ipp_t, decltype(&ippDelete)>;

// The first value decides the kind. A list of strings is written in full and must not mix kinds,
// or std::get throws; of numbers and booleans only the first value is written. An attribute
// without values is left out.
void dazu(ipp_t* ipp, ipp_tag_t gruppe, const IppAttribut& a) {
  if (a.werte.empty()) return;
  if (std::holds_alternative<std::string>(a.werte[0])) {
    std::vector<const char*> texte;
    for (const IppWert& w : a.werte) texte.push_back(std::get<std::string>(w).c_str());
    ippAddStrings(ipp, gruppe, a.typ, a.name.c_str(), int(texte.size()), nullptr, texte.data());
  } else if (const bool* ja = std::get_if<bool>(&a.werte[0])) {
    ippAddBoolean(ipp, gruppe, a.name.c_str(), *ja);
  } else {
    ippAddInteger(ipp, gruppe, a.typ, a.name.c_str(), std::get<int>(a.werte[0]));
  }
}

std::vector<IppWert> werteLesen(ipp_attribute_t* a) {
  // Values of other kinds are skipped when they have no text, so the list can be shorter than
  // ippGetCount().
  std::vector<IppWert> aus;
  for (int i = 0; i < ippGetCount(a); ++i) {
    const ipp_tag_t typ = ippGetValueTag(a);
    if (typ == IPP_TAG_INTEGER || typ == IPP_TAG_ENUM) {
      aus.emplace_back(ippGetInteger(a, i));
    } else if (typ == IPP_TAG_BOOLEAN) {
      // The comparison makes a real bool; a plain int would land in the number alternative of
      // IppWert.
      aus.emplace_back(ippGetBoolean(a, i) != 0);
    } else if (const char* text = ippGetString(a, i, nullptr)) {
      aus.emplace_back(zuUtf8(zuUtf16(text)));
    }
  }
  return aus;
}

}  // namespace

std::string ippAnfrage(int nummer, ipp_op_t vorgang, const std::vector<IppAttribut>& attribute,
                       const std::vector<IppAttribut>& auftragsAttribute) {
  const Ipp ipp(ippNew(), ippDelete);
  ippSetVersion(ipp.get(), 1, 1);
  ippSetOperation(ipp.get(), vorgang);
  ippSetRequestId(ipp.get(), nummer);
  for (const IppAttribut& a : attribute) dazu(ipp.get(), IPP_TAG_OPERATION, a);
  for (const IppAttribut& a : auftragsAttribute) dazu(ipp.get(), IPP_TAG_JOB, a);
  std::string aus;
  const ipp_iocb_t schreiben = [](void* ziel, ipp_uchar_t* daten, size_t laenge) {
    static_cast<std::string*>(ziel)->append(reinterpret_cast<const char*>(daten), laenge);
    return ssize_t(laenge);
  };
  // A message written to its end leaves libcups in the data state, so any other state means it is
  // incomplete.
  if (ippWriteIO(&aus, schreiben, 1, nullptr, ipp.get()) != IPP_STATE_DATA)
    throw FormatFehler("IPP-Anfrage nicht darstellbar");
  return aus;
}

IppAntwort ippAntwortLesen(const Bytes& antwort) {
  // The header takes eight bytes: two for the version, two for the status and four for the number.
  if (antwort.size() < 8) throw FormatFehler("IPP-Antwort zu kurz");
  const Ipp ipp(ippNew(), ippDelete);
  std::string_view rest = antwort.text();
  const ipp_iocb_t lesen = [](void* quelle, ipp_uchar_t* daten, size_t laenge) {
    auto& text = *static_cast<std::string_view*>(quelle);
    // Hands out no more than is left; a length of zero tells libcups that the input has ended.
    laenge = std::min(laenge, text.size());
    std::memcpy(daten, text.data(), laenge);
    text.remove_prefix(laenge);
    return ssize_t(laenge);
  };
  // The result is not checked, because attributes read before the damage stay in ipp and are still
  // wanted.
  ippReadIO(&rest, lesen, 1, nullptr, ipp.get());
  // Taken from the bytes themselves, high byte first: 0x05 and 0x07 give 0x0507. This works even
  // when libcups stops early.
  IppAntwort aus{.status = antwort[2] << 8 | antwort[3]};
  // Entries without a name merely separate the groups and are passed over.
  for (ipp_attribute_t* a = ippFirstAttribute(ipp.get()); a; a = ippNextAttribute(ipp.get()))
    if (const char* name = ippGetName(a)) aus.attribute.try_emplace(name, werteLesen(a));
  return aus;
}

}  // namespace ostrel
