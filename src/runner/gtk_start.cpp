// Brings up GTK. A library of its own, so that the application library is loaded beside it.
#include <gtk/gtk.h>

#include <cstdlib>

#include "oberflaeche/thema.h"
#include "runner/start.h"

void ostrel_thema_register_resource();  // made out of assets/thema
void ostrel_thema_unregister_resource();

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

void ostrelGtkBereiten() {
  g_set_prgname("ostrel_pdf");
  gtk_disable_setlocale();
  ohneOpenGl();
}

bool ostrelGtkStarten() {
  if (!gtk_init_check(nullptr, nullptr)) return false;  // none of our arguments is an option of GTK's
  // GTK's own theme takes longer to read than all else that GTK does at the start, and our windows do not need it. An
  // empty one stands for it until something does (Thema::vomDesktop). GTK's resources are in place once somebody asks
  // for them, and the last ones win.
  g_resources_get_info("/org/gtk/libgtk/theme/Adwaita/gtk.css", G_RESOURCE_LOOKUP_FLAGS_NONE, nullptr, nullptr,
                       nullptr);
  ostrel_thema_register_resource();
  g_object_set_data_full(G_OBJECT(gtk_settings_get_default()), ostrel::LEERES_THEMA, GINT_TO_POINTER(1),
                         [](gpointer) { ostrel_thema_unregister_resource(); });
  return true;
}
