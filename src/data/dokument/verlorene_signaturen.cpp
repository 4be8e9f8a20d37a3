/*
 * Collects the names of the signers from PDF files and puts them into one translated sentence, or
 * an empty string when no name turns up. Parsing runs in the background, and a file that needs a
 * password or cannot be parsed counts as unsigned. The variant for an open document passes its
 * first source on to the one for files.
 */
#include "data/dokument/verlorene_signaturen.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "engine/dokument.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

std::vector<std::string> unterzeichner(const Bytes& datei) {
  try {
    return signaturNamen(PdfDatei(datei));
  } catch (const PdfKennwortFehler&) {
    return {};
  } catch (const PdfFormatFehler&) {  // encrypted in a way that is unknown here
    return {};
  }
}

}  // namespace

Aufgabe<std::string> verloreneSignaturen(std::vector<Bytes> dateien) {
  const std::vector<std::string> namen = co_await imHintergrund([dateien = std::move(dateien)] {
    std::vector<std::string> aus;
    // The linear search keeps names unique, in the order they first appear.
    for (const Bytes& datei : dateien)
      for (const std::string& name : unterzeichner(datei))
        if (std::ranges::find(aus, name) == aus.end()) aus.push_back(name);
    return aus;
  });
  co_return namen.empty() ? "" : tr("Die Kopie ist nicht mehr gültig signiert von: {0}", {verbunden(namen, ", ")});
}

Aufgabe<std::string> verloreneSignaturen(const PdfBearbeitung& b) {
  std::vector<Bytes> datei;
  if (!b.quellen().empty() && !b.signaturenEntfernen()) datei.push_back(b.quellen().front()->use()->native->data);
  // This is no coroutine, so b is read before the call returns and need not outlive the task.
  return verloreneSignaturen(std::move(datei));
}

}  // namespace ostrel
