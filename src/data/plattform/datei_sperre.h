// For stores that several windows of the program share: one writes at a time, and damaged files are kept.
#pragma once
#include <string>

namespace ostrel {

// Held while a file is read, changed and written. It waits for others: only in background tasks.
class DateiSperre {
 public:
  explicit DateiSperre(const std::string& pfad);  // of the file that is written
  DateiSperre(const DateiSperre&) = delete;
  ~DateiSperre();

 private:
  int _fd;
};

void beiseitelegen(const std::string& pfad);  // for whoever wants to rescue something from it

}  // namespace ostrel
