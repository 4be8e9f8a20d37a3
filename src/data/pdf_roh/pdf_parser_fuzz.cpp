// Values and content streams.
#include "data/pdf_roh/fuzz_proben.h"

// libFuzzer's buffer has no terminating zero, so its length goes along.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* daten, size_t laenge) {
  ostrel::parserProbe({reinterpret_cast<const char*>(daten), laenge});
  return 0;
}
