// Makes signatures in the background, and asks the time-stamp service that the user chose.
#pragma once
#include <functional>
#include <string>

#include "data/signatur/cms.h"

namespace ostrel {

struct SignaturDienst {
  // Throws ZustandFehler ("Zertifikatsdatei: Kennwort falsch").
  static Aufgabe<Pfx> id(Bytes pfx, Kennwort kennwort);
  // Without the time stamp that was asked for (`zeitstempel`: the service's address, empty for none) there is no
  // signature: ZustandFehler.
  static Aufgabe<Bytes> signieren(SignierteBytes daten, Pfx id, bool pades, std::string zeitstempel);

  // Sends a request to a time-stamp service and answers its reply; replaced by tests.
  static std::function<Aufgabe<Bytes>(std::string adresse, Bytes anfrage)> zeitstempelSenden;
};

}  // namespace ostrel
