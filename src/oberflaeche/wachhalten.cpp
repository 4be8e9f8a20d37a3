/*
 * Asks the desktop's screen saver over the session bus to stay off, and takes the request back
 * when the object dies. The constructor fetches the bus, `verbunden` sends the request and
 * `gewaehrt` keeps the number needed to end it. Since answers may come after the object is gone,
 * each pending call with a callback holds its own share of `Stand`. `vorbei` tells those late
 * callbacks that the wish has ended.
 */
#include "oberflaeche/wachhalten.h"

#include <gio/gio.h>

namespace ostrel {
namespace {

// All desktops answer here, GNOME as well.
constexpr const char *DIENST = "org.freedesktop.ScreenSaver", *ORT = "/org/freedesktop/ScreenSaver";

void rufen(GDBusConnection* bus, const char* was, GVariant* womit, GAsyncReadyCallback danach, gpointer daten) {
  g_dbus_connection_call(bus, DIENST, ORT, DIENST, was, womit, nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, danach,
                         daten);
}

}  // namespace

struct Wachhalten::Stand {
  std::string grund;
  guint32 nummer = 0;  // of the request; 0: none was granted yet
  bool vorbei = false;

  using Halter = std::shared_ptr<Stand>;

  static void verbunden(GObject*, GAsyncResult* ergebnis, gpointer daten) {
    // Takes over the holder made with `new` for this call, so it is freed on the early return,
    // too.
    const std::unique_ptr<Halter> s(static_cast<Halter*>(daten));
    GDBusConnection* bus = g_bus_get_finish(ergebnis, nullptr);
    if (!bus) return;
    if (!(*s)->vorbei)
      rufen(bus, "Inhibit", g_variant_new("(ss)", "Ostrel PDF", (*s)->grund.c_str()), gewaehrt, new Halter(*s));
    else if ((*s)->nummer)
      rufen(bus, "UnInhibit", g_variant_new("(u)", (*s)->nummer), nullptr, nullptr);
    g_object_unref(bus);
  }

  static void gewaehrt(GObject* bus, GAsyncResult* ergebnis, gpointer daten) {
    const std::unique_ptr<Halter> s(static_cast<Halter*>(daten));
    GVariant* antwort = g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), ergebnis, nullptr);
    if (!antwort) return;  // a desktop without a screen saver
    g_variant_get(antwort, "(u)", &(*s)->nummer);
    g_variant_unref(antwort);
    // The destructor ran while the request was under way and had no number to give back, so it is
    // done here.
    if ((*s)->vorbei) rufen(G_DBUS_CONNECTION(bus), "UnInhibit", g_variant_new("(u)", (*s)->nummer), nullptr, nullptr);
  }
};

Wachhalten::Wachhalten(std::string grund) : _stand(std::make_shared<Stand>(Stand{.grund = std::move(grund)})) {
  g_bus_get(G_BUS_TYPE_SESSION, nullptr, Stand::verbunden, new Stand::Halter(_stand));
}

Wachhalten::~Wachhalten() {
  _stand->vorbei = true;
  // Without a number there is nothing to end yet; the pending callbacks see `vorbei`.
  if (_stand->nummer) g_bus_get(G_BUS_TYPE_SESSION, nullptr, Stand::verbunden, new Stand::Halter(_stand));
}

}  // namespace ostrel
