// What the application library offers to the program: it brings up GTK and takes the arguments as they are.
#include <gtk/gtk.h>
#include <sys/resource.h>

#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "engine/zeichenprozess.h"
#include "engine/zeichner.h"
#include "screens/ostrel_app.h"

namespace {

// GDK looks for OpenGL, which takes as long as all else that it does here; nothing of ours is drawn with it. Programs
// that we start decide for themselves.
void ohneOpenGl() {
  if (std::getenv("GDK_GL")) return;
  setenv("GDK_GL", "disable", 1);
  int keine = 0;
  gdk_parse_args(&keine, nullptr);
  unsetenv("GDK_GL");
}

}  // namespace

// The last two: a drawing process that has been started, and our end of its socket.
extern "C" __attribute__((visibility("default"))) int ostrelHaupt(int anzahl, char** argumente, int zeichner,
                                                                  int leitung) {
  g_set_prgname("ostrel_pdf");
  std::signal(SIGPIPE, [](int) {});  // whoever read our messages may be gone: documents matter more
  std::setlocale(LC_ALL, "");
  gtk_disable_setlocale();
  ohneOpenGl();
  ostrel::Zeichenprozess::bereits = {zeichner, leitung};
  // From here on other threads run.
  pango_cairo_font_map_get_default();  // reads the fonts of the system while GTK starts
  rlimit griffe;                       // every open document holds one
  if (getrlimit(RLIMIT_NOFILE, &griffe) == 0 && griffe.rlim_cur < 65536) {
    griffe.rlim_cur = griffe.rlim_max < 65536 ? griffe.rlim_max : 65536;
    setrlimit(RLIMIT_NOFILE, &griffe);
  }
  const std::vector<std::string> alle(argumente + 1, argumente + anzahl);
  ostrel::Zeichner::waermen();
  ostrel::OstrelApp::vorbereiten(alle);     // the document that they name is read while GTK starts
  if (!gtk_init_check(nullptr, nullptr)) {  // none of our arguments is an option of GTK's
    std::fputs("Ostrel PDF needs a graphical desktop: no display was found.\n", stderr);
    return 1;
  }
  return ostrel::OstrelApp::laufen(alle);
}
