#include "oberflaeche/sitzungsende.h"

#include <glib-unix.h>
#include <gtk/gtk.h>

#include <csignal>
#include <cstdlib>
#include <string_view>

#include "grund/schleife.h"
#include "l10n/sprache.h"
#include "oberflaeche/kern/sitzungsleitung.h"

namespace ostrel {
namespace {

// Talking to the session takes a moment, which the first picture must not wait for.
constexpr int ANMELDEN_NACH_MS = 2000, ABMELDEN_HOECHSTENS_MS = 60'000;

std::function<Aufgabe<bool>()> darfEnden;
std::function<void()> beenden;
double erlaubtBis = 0;     // the user has agreed to the end of the session: its signals are no surprise
unsigned erlaubtNach = 0;  // as long as nobody has used the program since: perhaps the logout was called off

bool erlaubt() { return Schleife::instanz().jetzt() < erlaubtBis && erlaubtNach == tastendruecke; }

Aufgabe<bool> fragen() {
  const bool ja = co_await darfEnden();
  if (ja) erlaubtBis = Schleife::instanz().jetzt() + ABMELDEN_HOECHSTENS_MS, erlaubtNach = tastendruecke;
  co_return ja;
}

Aufgabe<> signalFolgen() {
  if (erlaubt() || co_await darfEnden()) beenden();
}

// The desktop waits until the user has agreed, also when the first answer is no.
Aufgabe<> sitzungFolgen(GtkApplication* anmeldung) {
  static guint halt = 0;
  if (!halt)
    halt = gtk_application_inhibit(anmeldung, nullptr, GTK_APPLICATION_INHIBIT_LOGOUT,
                                   tr("Nicht gespeicherte Dokumente").c_str());
  if (!co_await fragen()) co_return;
  if (halt) gtk_application_uninhibit(anmeldung, std::exchange(halt, 0));
}

// GTK knows how to hold up GNOME's sessions. Everything else that it does for applications is ours.
void anmelden() {
  const char* desktop = std::getenv("XDG_CURRENT_DESKTOP");
  if (!(desktop && std::string_view(desktop).find("GNOME") != std::string_view::npos) &&
      sitzungsleitungFolgen(fragen, [] { erlaubt() ? beenden() : starten(signalFolgen()); }))
    return;
  GtkApplication* anmeldung = gtk_application_new("ostrel.pdf", G_APPLICATION_NON_UNIQUE);
  g_object_set(anmeldung, "register-session", TRUE, nullptr);
  g_signal_connect(anmeldung, "query-end",
                   G_CALLBACK(+[](GtkApplication* a, gpointer) { geschuetzt([&] { starten(sitzungFolgen(a)); }); }),
                   nullptr);
  g_application_register(G_APPLICATION(anmeldung), nullptr, nullptr);
}

}  // namespace

void sitzungsendeHoeren(std::function<Aufgabe<bool>()> darf, std::function<void()> schliessen) {
  darfEnden = std::move(darf);
  beenden = std::move(schliessen);
  for (const int nummer : {SIGTERM, SIGHUP})
    g_unix_signal_add(
        nummer,
        [](gpointer) -> gboolean {
          geschuetzt([] { starten(signalFolgen()); });
          return G_SOURCE_CONTINUE;
        },
        nullptr);
  Schleife::instanz().in(ANMELDEN_NACH_MS, anmelden);
}

}  // namespace ostrel
