// How soon the first page of a long document is on the screen, from the start of the program: against the viewers of
// the desktop that are installed. Watched from outside, the same way for all.
#include <gtk/gtk.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "grund/tempo.h"

using namespace ostrel;
namespace fs = std::filesystem;

namespace {

constexpr int SEITEN = 300, ROT = 199, GRUEN = 21, BLAU = 133;  // the colour of the first page

std::string dokument() {
  std::string kinder, pdf =
                          "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                          "3 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj\n";
  for (int i = 1; i <= SEITEN; ++i) {
    std::string inhalt = i == 1 ? "0.7804 0.0824 0.5216 rg 0 0 595 842 re f 0 g\n" : "";
    inhalt += "BT /F 10 Tf 13 TL 50 790 Td";
    for (int z = 0; z < 55; ++z)
      inhalt += " (Seite " + std::to_string(i) + ", Zeile " + std::to_string(z) +
                ": ein Satz, wie er in Vertraegen steht, mit Zahlen und Punkten.) Tj T*";
    inhalt += " ET";
    const std::string nr = std::to_string(2 * i + 2), seite = std::to_string(2 * i + 3);
    pdf += nr + " 0 obj<</Length " + std::to_string(inhalt.size()) + ">>stream\n" + inhalt + "\nendstream endobj\n";
    pdf += seite + " 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Resources<</Font<</F 3 0 R>>>>/Contents " +
           nr + " 0 R>>endobj\n";
    kinder += seite + " 0 R ";
  }
  pdf += "2 0 obj<</Type/Pages/Count " + std::to_string(SEITEN) + "/Kids[" + kinder + "]>>endobj\n";
  return pdf + "trailer<</Root 1 0 R>>\n%%EOF\n";
}

// One line of the screen is enough, and leaves the display to the program that is watched.
bool aufDemSchirm() {
  GdkWindow* wurzel = gdk_get_default_root_window();
  GdkPixbuf* bild =
      gdk_pixbuf_get_from_window(wurzel, 0, gdk_window_get_height(wurzel) / 3, gdk_window_get_width(wurzel), 1);
  if (!bild) return false;
  const int kanaele = gdk_pixbuf_get_n_channels(bild);
  const guint8* p = gdk_pixbuf_read_pixels(bild);
  bool da = false;
  for (int x = 0; x < gdk_pixbuf_get_width(bild) && !da; x += 16) {
    const guint8* q = p + x * kanaele;
    da = std::abs(q[0] - ROT) < 3 && std::abs(q[1] - GRUEN) < 3 && std::abs(q[2] - BLAU) < 3;
  }
  g_object_unref(bild);
  return da;
}

// Milliseconds from the start of the program. Watched by a process of its own: the one that measures has no connection
// to the display, and what the watcher needs to get one does not count.
double bisZurErstenSeite(const std::string& programm, const std::string& datei) {
  int rohr[2];
  if (pipe(rohr) != 0) throw std::runtime_error("no pipe");
  std::fflush(nullptr);
  const pid_t beobachter = fork();
  if (beobachter) {
    close(rohr[1]);
    double ms = 0;
    const bool da = read(rohr[0], &ms, sizeof ms) == sizeof ms;
    close(rohr[0]);
    waitpid(beobachter, nullptr, 0);
    if (!da) throw std::runtime_error(programm + " shows no page");
    return ms;
  }
  if (!gtk_init_check(nullptr, nullptr)) _exit(1);
  bool da = false;
  pid_t betrachter = 0;
  const double ms = tempo::dauer([&] {
    betrachter = fork();
    if (betrachter == 0) {
      if (!std::freopen("/dev/null", "w", stderr) || !std::freopen("/dev/null", "w", stdout)) _exit(1);
      execlp(programm.c_str(), programm.c_str(), datei.c_str(), nullptr);
      _exit(1);
    }
    for (int i = 0; i < 10000 && !(da = aufDemSchirm()) && waitpid(betrachter, nullptr, WNOHANG) == 0; ++i)
      usleep(1000);
  });
  kill(betrachter, SIGKILL);
  waitpid(betrachter, nullptr, 0);
  while (aufDemSchirm()) usleep(2000);
  _exit(da && write(rohr[1], &ms, sizeof ms) == sizeof ms ? 0 : 1);
}

// Programs that run once for each session show nothing without its message bus.
struct Sitzungsbus {
  GTestDBus* bus = nullptr;

  Sitzungsbus() {
    if (std::getenv("DBUS_SESSION_BUS_ADDRESS")) return;
    bus = g_test_dbus_new(G_TEST_DBUS_NONE);
    g_test_dbus_add_service_dir(bus, "/usr/share/dbus-1/services");
    const std::string schirm = std::getenv("DISPLAY") ? std::getenv("DISPLAY") : "";
    const int meldungen = dup(STDERR_FILENO);  // the bus and all that it starts talk a lot
    if (!std::freopen("/dev/null", "w", stderr)) throw std::runtime_error("no /dev/null");
    g_test_dbus_up(bus);  // takes the display away
    dup2(meldungen, STDERR_FILENO);
    close(meldungen);
    setenv("DISPLAY", schirm.c_str(), 1);
  }
  ~Sitzungsbus() {
    if (!bus) return;
    g_test_dbus_down(bus);
    g_object_unref(bus);
  }
};

TEMPO(erste_seite) {
  const fs::path ordner = fs::temp_directory_path() / ("ostrel_messung_" + std::to_string(getpid()));
  fs::create_directories(ordner);
  const std::string datei = ordner / "lang.pdf";
  std::ofstream(datei) << dokument();
  setenv("XDG_DATA_HOME", ordner.c_str(), 1);
  const std::string eigenes = fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "ostrel_pdf";
  const Sitzungsbus bus;
  bool verglichen = false;
  for (const char* anderes : {"evince", "atril"}) {
    gchar* pfad = g_find_program_in_path(anderes);
    if (!pfad) continue;
    tempo::werteVergleichen(
        std::string("first page of 300 from the start, against ") + anderes,
        [&] { return bisZurErstenSeite(eigenes, datei); }, [&] { return bisZurErstenSeite(pfad, datei); }, 0.3);
    g_free(pfad);
    verglichen = true;
  }
  if (!verglichen) tempo::melden("first page of 300 from the start", bisZurErstenSeite(eigenes, datei), "ms");
  fs::remove_all(ordner);
}

}  // namespace
