/*
 * Parses and writes JSON and reads typed values from it. `jsonLesen` lets `zuTief` count the
 * brackets before it parses. The readers of single fields fetch their value through `jsonFeld`,
 * take the default when that gives null, and leave the check of the type to the `als…` functions,
 * whose mismatches end in `falscherTyp`.
 */
#include "grund/json.h"

#include "grund/fehler.h"

namespace ostrel {
namespace {

constexpr int TIEFE = 200;

// The parser itself is recursive when values are destroyed: refuse hostile nesting before it.
bool zuTief(std::string_view text) {
  int tiefe = 0;
  bool imText = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (imText) {
      // Skips the escaped character, so that in "a\"[" the inner quote does not end the text and
      // the bracket is not counted.
      if (c == '\\')
        ++i;
      else if (c == '"')
        imText = false;
    } else if (c == '"') {
      imText = true;
    } else if (c == '{' || c == '[') {
      // 200 levels still pass, the 201st is refused.
      if (++tiefe > TIEFE) return true;
    } else if (c == '}' || c == ']') {
      // Falls below zero when closing brackets come first; the parser then refuses the text at the
      // first of them.
      --tiefe;
    }
  }
  return false;
}

[[noreturn]] void falscherTyp(std::string_view name, const char* erwartet) {
  throw FormatFehler("\"" + std::string(name) + "\" ist " + erwartet);
}

}  // namespace

std::optional<Json> jsonLesen(std::string_view text) {
  if (zuTief(text)) return {};
  // With false the parser does not throw on malformed text but returns a discarded value.
  Json wert = Json::parse(text, nullptr, false);
  if (wert.is_discarded()) return {};
  return wert;
}

std::string jsonText(const Json& wert, int einzug) {
  return wert.dump(einzug, ' ', false, Json::error_handler_t::replace);
}

const Json* jsonFeld(const Json& form, std::string_view name) {
  if (!form.is_object()) falscherTyp(name, "in keinem Objekt");
  const auto i = form.find(name);
  // The pointer leads into `form`, so it holds only as long as `form` lives and is not changed.
  return i == form.end() || i->is_null() ? nullptr : &*i;
}

std::string alsText(const Json& wert, std::string_view name) {
  if (!wert.is_string()) falscherTyp(name, "kein Text");
  return wert.get<std::string>();
}

double alsZahl(const Json& wert, std::string_view name) {
  // Integers pass too: 2 is read as 2.0. The other way round, `alsGanz` refuses 2.0.
  if (!wert.is_number()) falscherTyp(name, "keine Zahl");
  return wert.get<double>();
}

long long alsGanz(const Json& wert, std::string_view name) {
  if (!wert.is_number_integer()) falscherTyp(name, "keine ganze Zahl");
  return wert.get<long long>();
}

bool alsWahr(const Json& wert, std::string_view name) {
  if (!wert.is_boolean()) falscherTyp(name, "kein Wahrheitswert");
  return wert.get<bool>();
}

std::string textFeld(const Json& form, std::string_view name, std::string_view vorgabe) {
  const Json* wert = jsonFeld(form, name);
  return wert ? alsText(*wert, name) : std::string(vorgabe);
}

double zahlFeld(const Json& form, std::string_view name, double vorgabe) {
  const Json* wert = jsonFeld(form, name);
  return wert ? alsZahl(*wert, name) : vorgabe;
}

long long ganzFeld(const Json& form, std::string_view name, long long vorgabe) {
  const Json* wert = jsonFeld(form, name);
  return wert ? alsGanz(*wert, name) : vorgabe;
}

bool wahrFeld(const Json& form, std::string_view name, bool vorgabe) {
  const Json* wert = jsonFeld(form, name);
  return wert ? alsWahr(*wert, name) : vorgabe;
}

const Json& listenFeld(const Json& form, std::string_view name) {
  // The result is a reference, so the empty list must outlive the call. A list that is found still
  // belongs to `form`.
  static const Json leer = Json::array();
  const Json* wert = jsonFeld(form, name);
  if (!wert) return leer;
  if (!wert->is_array()) falscherTyp(name, "keine Liste");
  return *wert;
}

}  // namespace ostrel
