/*
 * Builds the shared instance on first use from the build's macros.
 */
#include "data/plattform/hersteller.h"

namespace ostrel {

Hersteller& Hersteller::instanz() {
  static Hersteller h{OSTREL_UPDATE_ADRESSE, OSTREL_DOWNLOAD_ANFANG, OSTREL_UPDATE_SCHLUESSEL, OSTREL_RECHTSNOTIZ};
  return h;
}

}  // namespace ostrel
