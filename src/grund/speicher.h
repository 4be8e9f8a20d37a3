// How much memory there is for what is about to be done. When it runs out the system ends the program, and with it the
// changes in all documents.
#pragma once
#include <cstddef>
#include <optional>
#include <string>

namespace ostrel {

// What the system can still give, swap included; less where the program belongs to a group with a limit. Nothing where
// it does not say. `wurzel`: of the file system.
std::optional<size_t> freierSpeicher(const std::string& wurzel = "");

// Whether so little is left that what is merely kept for later has to go. From any thread, as often as one likes.
bool speicherKnapp();

}  // namespace ostrel
