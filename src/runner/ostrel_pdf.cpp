// The program that people start. It brings up GTK and hands its arguments, as they are, to the application library.
#include <gtk/gtk.h>

#include <clocale>
#include <csignal>
#include <cstdio>

extern "C" void ostrelVorbereiten(int anzahl, char** argumente);
extern "C" int ostrelStarten(int anzahl, char** argumente);

int main(int anzahl, char** argumente) {
  g_set_prgname("ostrel_pdf");
  std::signal(SIGPIPE, [](int) {});  // whoever read our messages may be gone: documents matter more
  std::setlocale(LC_ALL, "");
  gtk_disable_setlocale();  // from here on other threads run
  ostrelVorbereiten(anzahl - 1, argumente + 1);
  if (!gtk_init_check(nullptr, nullptr)) {  // none of our arguments is an option of GTK's
    std::fputs("Ostrel PDF needs a graphical desktop: no display was found.\n", stderr);
    return 1;
  }
  return ostrelStarten(anzahl - 1, argumente + 1);
}
