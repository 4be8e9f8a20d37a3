/*
 * Joins message and path for `what()` before the path is moved into its member.
 */
#include "grund/fehler.h"

namespace ostrel {

DateiFehler::DateiFehler(const std::string& meldung, std::string pfad, int nummer)
    : std::runtime_error(meldung + ": " + pfad), meldung(meldung), pfad(std::move(pfad)), nummer(nummer) {}

}  // namespace ostrel
