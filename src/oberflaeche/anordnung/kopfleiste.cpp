// The window's title bar: GNOME and Wayland expect a header bar, other desktops draw their own.
#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include "oberflaeche/thema.h"

namespace ostrel {

void kopfleisteSetzen(GtkWindow* fenster) {
  GdkScreen* schirm = gtk_window_get_screen(fenster);
  if (GDK_IS_X11_SCREEN(schirm) && g_strcmp0(gdk_x11_screen_get_window_manager_name(schirm), "GNOME Shell") != 0)
    return;
  Thema::vomDesktop();
  GtkWidget* leiste = gtk_header_bar_new();
  gtk_header_bar_set_show_close_button(GTK_HEADER_BAR(leiste), TRUE);
  gtk_header_bar_set_title(GTK_HEADER_BAR(leiste), gtk_window_get_title(fenster));
  gtk_widget_show(leiste);
  gtk_window_set_titlebar(fenster, leiste);
}

}  // namespace ostrel
