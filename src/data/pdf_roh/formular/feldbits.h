// Flags of form fields (/Ff).
#pragma once
#include <cstdint>

namespace ostrel::feldbits {

// Each value is one bit, counted from 0 here but from 1 in the PDF standard: 1 << 12 is position
// 13.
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
  ohneRechtschreibung = 1 << 22,
  kamm = 1 << 24,
};

}  // namespace ostrel::feldbits
