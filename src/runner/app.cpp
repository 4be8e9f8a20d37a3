// The one function that the application library offers to the program.
#include "screens/ostrel_app.h"

extern "C" __attribute__((visibility("default"))) int ostrelStarten(int anzahl, char** argumente) {
  return ostrel::OstrelApp::laufen({argumente, argumente + anzahl});
}
