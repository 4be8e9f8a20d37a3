// Asks with which digital ID and how the document is to be signed.
#pragma once
#include <optional>
#include <string>

#include "data/signatur/id_speicher.h"
#include "data/signatur/signatur_stil.h"
#include "widgets/kern/handschrift.h"

namespace ostrel {

struct SignierWahl {
  Bytes pfx;
  std::string pfxName;
  Kennwort kennwort;
  bool kennwortMerken = true;
  bool zertifizieren = false;
  bool sichtbar = true;
  SignaturVorgaben vorgaben;  // to be stored for the next time
};
Aufgabe<std::optional<SignierWahl>> signierenDialog(std::optional<SignierWahl> vorher = {});  // that did not work

}  // namespace ostrel
