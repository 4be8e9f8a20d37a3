// What the program that people start finds in its two libraries.
#pragma once
#include <sys/types.h>

struct OstrelStart {
  int anzahl;
  char** argumente;
  pid_t zeichner;  // a drawing process that has been started,
  int leitung;     // and our end of its socket
};

extern "C" {
#pragma GCC visibility push(default)

// libgtkstart.so, in the main thread
void ostrelGtkBereiten();  // before other threads run
bool ostrelGtkStarten();   // false: no display

// libapp.so. The first runs beside the start of GTK: settings, language, and the document that the arguments name. It
// returns when the second has begun, in the main thread.
void ostrelVorbereiten(const OstrelStart& start);
int ostrelHaupt(int anzahl, char** argumente, bool schirm);

#pragma GCC visibility pop
}
