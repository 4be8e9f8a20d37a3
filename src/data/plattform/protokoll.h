// What went wrong and what the program is doing: the error log that users can send to support, the short text of a
// failure, and the diagnostic log of OSTREL_PROTOKOLL. None of these ever fails. Never log passwords or document text.
#pragma once
#include <exception>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "grund/melder.h"

namespace ostrel {

struct FehlerProtokoll {
  static void einrichten();
  // `quelle` is a short label: "Zone", "Öffnen", "Editor" …
  static void schreiben(const std::exception_ptr& fehler, std::string_view quelle);
  static void schreiben(std::string_view fehler, std::string_view quelle, std::string_view ablauf = {});
  static bool vorhanden();
  static Abo hoeren(std::function<void()> f);  // there is a log now
  static std::string inhalt();                 // the older log, then the current one; throws DateiFehler
};

// One sentence for the user, in the active language.
std::string fehlerText(const std::exception_ptr& fehler);
inline std::string fehlerText() { return fehlerText(std::current_exception()); }  // inside a catch block

void ostrelProtokoll(std::string_view zeile);
void speicherProtokoll(std::string_view ereignis);  // a line with the memory in use
std::optional<long> speicherBelegtMb();
bool ausfuehrlichesProtokoll();

}  // namespace ostrel
