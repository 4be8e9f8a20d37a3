// What the application library does for the program that starts it.
#include <sys/resource.h>

#include <csignal>
#include <cstdio>

#include "engine/arbeiter.h"
#include "engine/zeichenprozess.h"
#include "engine/zeichner.h"
#include "grund/aufgabe.h"
#include "oberflaeche/fenster.h"
#include "runner/start.h"
#include "screens/ostrel_app.h"

void ostrelVorbereiten(const OstrelStart& start) {
  std::signal(SIGPIPE, [](int) {});  // whoever read our messages may be gone: documents matter more
  ostrel::Zeichenprozess::bereits = {start.zeichner, start.leitung};
  rlimit griffe;  // every open document holds one
  if (getrlimit(RLIMIT_NOFILE, &griffe) == 0 && griffe.rlim_cur < 65536) {
    griffe.rlim_cur = griffe.rlim_max < 65536 ? griffe.rlim_max : 65536;
    setrlimit(RLIMIT_NOFILE, &griffe);
  }
  ostrel::Schleife::instanz().vertreten([&] {
    ostrel::Zeichner::waermen();
    ostrel::BackgroundWorker::waermen();
    ostrel::OstrelApp::vorbereiten({start.argumente + 1, start.argumente + start.anzahl});
  });
}

int ostrelHaupt(int anzahl, char** argumente, bool schirm) {
  if (schirm) ostrel::Fenster::vorbereiten();
  ostrel::Schleife::instanz().uebernehmen();
  if (!schirm) {
    std::fputs("Ostrel PDF needs a graphical desktop: no display was found.\n", stderr);
    return 1;
  }
  return ostrel::OstrelApp::laufen({argumente + 1, argumente + anzahl});
}
