// How soon the start page is on the screen, against an empty GTK window. Each start is a process of its own.
#include <gtk/gtk.h>
#include <sys/wait.h>
#include <unistd.h>

#include "grund/tempo.h"
#include "oberflaeche/fenster.h"
#include "screens/ostrel_app.h"

using namespace ostrel;

namespace {

void leeresFenster() {
  GtkWidget* fenster = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(fenster), 1280, 720);
  gtk_widget_show(fenster);
}

void anwendung() {
  OstrelApp::vorbereiten();
  OstrelApp::oeffnen({});
}

// Ends with the first picture.
void bisZumErstenBild(void (*oeffnen)()) {
  const pid_t kind = fork();
  if (kind) {
    waitpid(kind, nullptr, 0);
    return;
  }
  if (!gtk_init_check(nullptr, nullptr)) _exit(1);
  oeffnen();
  GList* fenster = gtk_window_list_toplevels();
  GdkFrameClock* uhr = gtk_widget_get_frame_clock(GTK_WIDGET(fenster->data));
  g_signal_connect(uhr, "after-paint", G_CALLBACK(+[](GdkFrameClock*, gpointer) { _exit(0); }), nullptr);
  for (;;) g_main_context_iteration(nullptr, TRUE);
}

TEMPO(start) {
  tempo::vergleichen(
      "the start page against an empty window", [] { bisZumErstenBild(anwendung); },
      [] { bisZumErstenBild(leeresFenster); }, 2);
}

}  // namespace
