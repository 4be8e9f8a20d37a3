/*
 * Locks a file beside the one that is written, so the lock holds even when that one is replaced,
 * and renames damaged files.
 */
#include "data/plattform/datei_sperre.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "grund/zeit.h"

namespace ostrel {

DateiSperre::DateiSperre(const std::string& pfad)
    : _fd(open((pfad + ".sperre").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
  if (_fd < 0) return;
  // A signal may interrupt the waiting; then it begins again.
  while (flock(_fd, LOCK_EX) != 0 && errno == EINTR) {
  }
}

DateiSperre::~DateiSperre() {
  // Closing gives up the lock.
  if (_fd >= 0) close(_fd);
}

void beiseitelegen(const std::string& pfad) {
  std::string zeit = isoText(jetzt());
  std::erase(zeit, ':');
  std::rename(pfad.c_str(), (pfad + ".beschaedigt-" + zeit).c_str());
}

}  // namespace ostrel
