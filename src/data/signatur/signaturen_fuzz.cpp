// Files that claim to be signed, and digital IDs: nothing in them may break their readers.
#include "data/signatur/signaturen.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* daten, size_t laenge) {
  using namespace ostrel;
  const Bytes datei(std::string(reinterpret_cast<const char*>(daten), laenge));
  for (const GefundeneSignatur& s : signaturenFinden(datei)) signaturPruefen(s, datei);
  if (const auto zertifikat = Pfx::zertifikatOhneKennwort(datei))
    (void)(zertifikat->name() + zertifikat->ausstellerName());
  cmsPruefen({datei}, datei);
  return 0;
}
