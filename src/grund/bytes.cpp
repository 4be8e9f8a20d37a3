/*
 * Moves a string or vector into a shared constant holder and points into it, so that copies and
 * slices share one memory.
 */
#include "grund/bytes.h"

#include <algorithm>
#include <cstring>

namespace ostrel {

Bytes::Bytes(std::string inhalt) {
  auto halter = std::make_shared<const std::string>(std::move(inhalt));
  // The address is taken after the move: a short string keeps its characters inside the object, so
  // an earlier pointer would dangle.
  _daten = reinterpret_cast<const uint8_t*>(halter->data());
  _laenge = halter->size();
  _halter = std::move(halter);
}

Bytes::Bytes(std::vector<uint8_t> inhalt) {
  auto halter = std::make_shared<const std::vector<uint8_t>>(std::move(inhalt));
  _daten = halter->data();
  _laenge = halter->size();
  _halter = std::move(halter);
}

Bytes::Bytes(std::shared_ptr<const void> halter, const void* daten, size_t laenge)
    : _halter(std::move(halter)), _daten(static_cast<const uint8_t*>(daten)), _laenge(laenge) {}

Bytes Bytes::teil(size_t von, size_t laenge) const {
  // The start is clamped first so that the subtraction cannot wrap: teil(12, 5) of 10 bytes is
  // empty.
  von = std::min(von, _laenge);
  return {_halter, _daten + von, std::min(laenge, _laenge - von)};
}

bool operator==(const Bytes& a, const Bytes& b) {
  return a.size() == b.size() && (a.data() == b.data() || a.empty() || std::memcmp(a.data(), b.data(), a.size()) == 0);
}

}  // namespace ostrel
