// Immutable bytes with shared ownership: file contents, mapped files and encoded documents are all passed as Bytes.
// Copies and slices cost nothing, and the memory lives as long as the last of them.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

class Bytes {
 public:
  Bytes() = default;
  Bytes(std::string inhalt);           // NOLINT: encoded files are built as strings
  Bytes(std::vector<uint8_t> inhalt);  // NOLINT
  // Memory that something else owns (a mapped file): it is released when `halter` is.
  Bytes(std::shared_ptr<const void> halter, const void* daten, size_t laenge);

  const uint8_t* data() const { return _daten; }
  size_t size() const { return _laenge; }
  bool empty() const { return _laenge == 0; }
  uint8_t operator[](size_t i) const { return _daten[i]; }
  const uint8_t* begin() const { return _daten; }
  const uint8_t* end() const { return _daten + _laenge; }

  std::string_view text() const { return {reinterpret_cast<const char*>(_daten), _laenge}; }
  Bytes teil(size_t von, size_t laenge = std::string::npos) const;  // clamped to what is there
  const std::shared_ptr<const void>& halter() const { return _halter; }

 private:
  std::shared_ptr<const void> _halter;
  const uint8_t* _daten = nullptr;
  size_t _laenge = 0;
};

bool operator==(const Bytes& a, const Bytes& b);

}  // namespace ostrel
