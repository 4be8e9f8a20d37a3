// Flags of form fields (/Ff).
#pragma once
#include <cstdint>

namespace ostrel::feldbits {

enum Feldbit : int64_t {
  nurLesen = 1,
  pflicht = 1 << 1,
  mehrzeilig = 1 << 12,
  kennwort = 1 << 13,
  immerEiner = 1 << 14,
  radio = 1 << 15,
  druckknopf = 1 << 16,
  aufklappend = 1 << 17,
  eigeneWorte = 1 << 18,
  mehrfach = 1 << 21,
  ohneRechtschreibung = 1 << 22,
  kamm = 1 << 24,
  imGleichschritt = 1 << 25,  // radio buttons of one value go on together
};

}  // namespace ostrel::feldbits
