/*
 * Holds a password behind a shared pointer whose deleter wipes it; a default-built object hands
 * out a static empty string instead.
 */
#include "data/signatur/kennwort.h"

#include <openssl/crypto.h>

namespace ostrel {

Kennwort::Kennwort(std::string text) {
  auto* eigen = new std::string(text);
  // A compiler may drop a plain memset on memory that is about to die, but not OPENSSL_cleanse.
  OPENSSL_cleanse(text.data(), text.size());
  _text = std::shared_ptr<const std::string>(eigen, [](std::string* t) {
    OPENSSL_cleanse(t->data(), t->size());
    delete t;
  });
}

const std::string& Kennwort::text() const {
  static const std::string leer;
  return _text ? *_text : leer;
}

}  // namespace ostrel
