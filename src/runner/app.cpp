// What the application library offers to the program.
#include "screens/ostrel_app.h"

// Before GTK starts: the document that the arguments name is read meanwhile.
extern "C" __attribute__((visibility("default"))) void ostrelVorbereiten(int anzahl, char** argumente) {
  ostrel::OstrelApp::vorbereiten({argumente, argumente + anzahl});
}

extern "C" __attribute__((visibility("default"))) int ostrelStarten(int anzahl, char** argumente) {
  return ostrel::OstrelApp::laufen({argumente, argumente + anzahl});
}
