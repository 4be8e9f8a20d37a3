// Common kinds are read here. All others, such as drawings with filters, may take any time and memory: a process of
// their own reads them, which can be ended. It is this program, started again with a switch; it turns off before
// `main`.
#include "data/bilder/bild_sicher.h"

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "data/bilder/farbprofil.h"
#include "grund/abbild.h"
#include "grund/jpeg_kopf.h"

extern char** environ;

namespace ostrel {
namespace {

struct Frei {
  void operator()(void* objekt) const { g_object_unref(objekt); }
};
using Bild = std::unique_ptr<GdkPixbuf, Frei>;

// Goes to the loader's signal as its user data: the wish goes in, `masse` and `zuGross` come back,
// also when the reading itself gives nothing.
struct Leseauftrag {
  Bildwunsch wunsch{};
  bool nurMasse = false;
  std::pair<int, int> masse{};
  bool zuGross = false;
  void (*bekannt)(const Leseauftrag&) = nullptr;  // hears of the size before anything is decoded
};

// The header is there, the pixels are not yet.
void groesseBekannt(GdkPixbufLoader* leser, int breite, int hoehe, Leseauftrag* a) {
  // Has to be set before `bekannt` is called, which may answer with it and end the process.
  a->masse = {breite, hoehe};
  // In 64 bits, since 100000 by 100000 would overflow an int.
  a->zuGross = int64_t{breite} * hoehe > a->wunsch.punkte;
  if (a->bekannt) a->bekannt(*a);
  const int seite = std::max(breite, hoehe), hoechstens = a->wunsch.laengste;
  if (a->zuGross) {
    gdk_pixbuf_loader_set_size(leser, 0, 0);  // ends the reading
  } else if (hoechstens > 0 && seite > hoechstens) {
    // At most 2400 makes 800 of 1000 beside a side of 3000. A line of 1 by 5000 would round to 0
    // and is kept at 1.
    const auto kleiner = [&](int n) { return std::max(1, int(std::lround(double(n) * hoechstens / seite))); };
    gdk_pixbuf_loader_set_size(leser, kleiner(breite), kleiner(hoehe));
  }
}

std::optional<Bildpunkte> lesen(std::string_view datei, Leseauftrag& a) {
  const std::unique_ptr<GdkPixbufLoader, Frei> leser(gdk_pixbuf_loader_new());
  g_signal_connect(leser.get(), "size-prepared", G_CALLBACK(groesseBekannt), &a);
  const auto* daten = reinterpret_cast<const guchar*>(datei.data());
  bool gelesen = true;
  // When only the size is wanted, pieces of 4096 bytes go in until the signal has brought it;
  // otherwise the whole file goes in at once.
  for (size_t ort = 0; gelesen && ort < datei.size() && !(a.nurMasse && a.masse.first > 0);) {
    const size_t stueck = a.nurMasse ? std::min<size_t>(4096, datei.size() - ort) : datei.size();
    gelesen = gdk_pixbuf_loader_write(leser.get(), daten + ort, stueck, nullptr);
    ort += stueck;
  }
  // The close stands first so that it also happens after a failed write: a loader must be closed
  // before it is released.
  const bool ganz = gdk_pixbuf_loader_close(leser.get(), nullptr) && gelesen;
  if (a.nurMasse || a.zuGross || (!ganz && !a.wunsch.auchBeschaedigte)) return std::nullopt;
  // Belongs to the loader, hence no `Bild` around it.
  GdkPixbuf* roh = gdk_pixbuf_loader_get_pixbuf(leser.get());
  if (!roh) return std::nullopt;
  // An orientation found beside the picture is entered as if the loader had read it, so that the
  // next call turns the picture either way.
  if (const int lage = lageNebenBild(datei); lage > 1)
    gdk_pixbuf_set_option(roh, "orientation", std::to_string(lage).c_str());
  const Bild aufrecht(gdk_pixbuf_apply_embedded_orientation(roh));
  const Bild bild(aufrecht ? gdk_pixbuf_add_alpha(aufrecht.get(), FALSE, 0, 0, 0) : nullptr);
  if (!bild) return std::nullopt;
  Bildpunkte aus = leeresBild(gdk_pixbuf_get_width(bild.get()), gdk_pixbuf_get_height(bild.get()), 4);
  const guint8* pixel = gdk_pixbuf_read_pixels(bild.get());
  // Row by row, because the rows of a pixbuf may have padding at their end.
  for (int y = 0; y < aus.hoehe; ++y)
    std::copy_n(pixel + size_t(y) * size_t(gdk_pixbuf_get_rowstride(bild.get())), size_t(aus.breite) * 4, aus.zeile(y));
  if (const auto profil = Farbprofil::von(datei)) profil->nachSrgb(aus);
  return aus;
}

bool istWebp(std::string_view datei) { return datei.starts_with("RIFF") && datei.substr(8, 4) == "WEBP"; }

// Its reader in the system decodes whatever it is told of the size.
std::pair<int, int> webpMasse(std::string_view datei) {
  // Lowest byte first: 2C 01 is 300. Bytes past the end of the file count as 0, so a short file
  // gives a wrong size but no read outside it.
  const auto zahl = [&](size_t ort, int bytes) {
    int wert = 0;
    for (int i = bytes; i-- > 0;)
      wert = wert << 8 | (ort + size_t(i) < datei.size() ? uint8_t(datei[ort + size_t(i)]) : 0);
    return wert;
  };
  constexpr int vierzehn = 0x3FFF;
  const std::string_view art = datei.substr(std::min<size_t>(12, datei.size()), 4);
  // Stored less one: 2399 stands for a width of 2400.
  if (art == "VP8X") return {1 + zahl(24, 3), 1 + zahl(27, 3)};
  // Width and height are 14 bits each, one right after the other. The height begins at bit 14,
  // which is bit 6 of the second byte.
  if (art == "VP8L") return {1 + (zahl(21, 2) & vierzehn), 1 + (zahl(22, 3) >> 6 & vierzehn)};
  if (art == "VP8 ") return {zahl(26, 2) & vierzehn, zahl(28, 2) & vierzehn};
  return {};
}

// Decides by the first bytes whether this process reads the file itself; anything else goes to the
// other process.
bool zahm(std::string_view datei) {
  constexpr std::string_view anfaenge[] = {"\xFF\xD8\xFF", "\x89PNG", "GIF8", "BM"};
  return istWebp(datei) || std::ranges::any_of(anfaenge, [&](std::string_view a) { return datei.starts_with(a); });
}

// ---------------------------------------------------------------- the process

constexpr char SCHALTER[] = "--bildleser";
// `vomProzess` puts the files at these numbers before the process starts, so both ends must agree
// on them.
constexpr int DATEI = 3, ERGEBNIS = 4;  // its descriptors
constexpr int WARTEN_HOECHSTENS_MS = 60'000;

struct Ergebnis {
  int breite = 0, hoehe = 0;  // the pixels follow
};

// The header goes to offset 0 and the pixels right behind it, where `vomProzess` reads them. A
// write may take less than it was given, so the loop goes on from there. `_exit` skips the
// clean-up of a program whose `main` has not even begun.
[[noreturn]] void antworten(int breite, int hoehe, std::span<const uint8_t> pixel = {}) {
  const Ergebnis kopf{breite, hoehe};
  bool gut = pwrite(ERGEBNIS, &kopf, sizeof kopf, 0) == sizeof kopf;
  for (size_t ort = 0; gut && ort < pixel.size();) {
    const ssize_t n = pwrite(ERGEBNIS, pixel.data() + ort, pixel.size() - ort, off_t(sizeof kopf + ort));
    gut = n > 0;
    if (gut) ort += size_t(n);
  }
  _exit(gut ? 0 : 1);
}

// Arguments: the wish, and whether only the size is asked for.
[[noreturn]] void bildleserHaupt(char** argumente) {
  // If the program that waits for the answer dies, the kernel ends this process too.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  const auto begrenzen = [](auto was, rlim_t wert) {
    // Soft and hard limit alike, so that the process cannot simply raise its own again.
    const rlimit grenze{wert, wert};
    setrlimit(was, &grenze);
  };
  begrenzen(RLIMIT_CORE, 0);
  begrenzen(RLIMIT_CPU, rlim_t(std::atoi(argumente[6])));
#ifndef OSTREL_SAN  // the sanitizers reserve far more than they use
  // 3 GiB of address space; beyond that, allocations fail.
  begrenzen(RLIMIT_AS, rlim_t{3} << 30);
#endif
  // The positions are those of the array in `vomProzess`: 2 and 3 for the limits, 4 and 5 for the
  // switches, 6 for the seconds of computing time.
  Leseauftrag a{.wunsch = {.laengste = std::atoi(argumente[2]),
                           .punkte = std::atoll(argumente[3]),
                           .auchBeschaedigte = argumente[4][0] == '1'},
                .nurMasse = argumente[5][0] == '1',
                .bekannt = [](const Leseauftrag& l) {
                  if (l.zuGross) _exit(1);
                  // Ends the process with the answer before any pixel is decoded. For a full
                  // reading this returns and the decoding goes on.
                  if (l.nurMasse) antworten(l.masse.first, l.masse.second);
                }};
  struct stat st;
  if (fstat(DATEI, &st) != 0) _exit(1);
  const void* daten = mmap(nullptr, size_t(st.st_size), PROT_READ, MAP_PRIVATE, DATEI, 0);
  // An empty file would end here as well, as it cannot be mapped.
  if (daten == MAP_FAILED) _exit(1);
  const auto bild = lesen({static_cast<const char*>(daten), size_t(st.st_size)}, a);
  if (!bild) _exit(1);
  antworten(bild->breite, bild->hoehe, bild->pixel);
}

// Runs at every start of the program. Only the exact number of arguments together with the switch
// leads into the reader, which does not return; everything else goes on to `main`.
__attribute__((constructor)) void weiche(int anzahl, char** argumente, char**) {
  if (anzahl == 7 && !std::strcmp(argumente[1], SCHALTER)) bildleserHaupt(argumente);
}

bool beendet(pid_t id) {
  for (int ms = 0, stand = 0; ms < WARTEN_HOECHSTENS_MS; ms += 2) {
    // An exit code other than 0 is a failure, and so is an end by a signal, as when the computing
    // time is used up.
    if (waitpid(id, &stand, WNOHANG) != 0) return WIFEXITED(stand) && WEXITSTATUS(stand) == 0;
    usleep(2000);
  }
  kill(id, SIGKILL);
  // Collects the killed process, which would otherwise stay behind as a zombie.
  waitpid(id, nullptr, 0);
  return false;
}

std::optional<Bildpunkte> vomProzess(const Bytes& datei, const Bildwunsch& wunsch, bool nurMasse) {
  // Has to live until the process is started, since its descriptor is passed on below.
  const Bytes geteilt = DateiAbbild::geteilt(datei);
  const int ziel = memfd_create("ostrel-bild", MFD_CLOEXEC);
  if (ziel < 0) return std::nullopt;
  // Closes the file on each of the returns below; the pointer only carries the address of `ziel`.
  const std::unique_ptr<const int, void (*)(const int*)> schliessen(&ziel, [](const int* fd) { close(*fd); });
  posix_spawn_file_actions_t griffe;
  posix_spawn_file_actions_init(&griffe);
  // Neither may take the other's place before it has been passed on.
  posix_spawn_file_actions_adddup2(&griffe, DateiAbbild::griff(geteilt), 100);
  // Suppose the picture is at 4 and the result at 3: the picture goes to 100, the result to 4, and
  // then 100 to 3. Copied straight to 3, the picture would have overwritten the result.
  posix_spawn_file_actions_adddup2(&griffe, ziel, ERGEBNIS);
  posix_spawn_file_actions_adddup2(&griffe, 100, DATEI);
  posix_spawn_file_actions_addclose(&griffe, 100);
  std::string argumente[] = {"ostrel_pdf",
                             SCHALTER,
                             std::to_string(wunsch.laengste),
                             std::to_string(wunsch.punkte),
                             wunsch.auchBeschaedigte ? "1" : "0",
                             nurMasse ? "1" : "0",
                             std::to_string(bildRechnenHoechstens)};
  // One more than there are arguments: the list must end with a null pointer.
  char* zeiger[std::size(argumente) + 1]{};
  for (size_t i = 0; i < std::size(argumente); ++i) zeiger[i] = argumente[i].data();
  pid_t id = 0;
  // The program that is running now, wherever its file may lie.
  const int fehler = posix_spawn(&id, "/proc/self/exe", &griffe, nullptr, zeiger, environ);
  posix_spawn_file_actions_destroy(&griffe);
  Ergebnis kopf;
  // The order counts: only a started process can be waited for, and only after its good end is the
  // header complete.
  if (fehler || !beendet(id) || pread(ziel, &kopf, sizeof kopf, 0) != sizeof kopf) return std::nullopt;
  if (nurMasse) return Bildpunkte{.breite = kopf.breite, .hoehe = kopf.hoehe};
  Bildpunkte aus = leeresBild(kopf.breite, kopf.hoehe, 4);
  for (size_t ort = 0; ort < aus.pixel.size();) {
    const ssize_t n = pread(ziel, aus.pixel.data() + ort, aus.pixel.size() - ort, off_t(sizeof kopf + ort));
    // Also 0, the end of the file: fewer pixels than the header promises give no picture.
    if (n <= 0) return std::nullopt;
    ort += size_t(n);
  }
  return aus;
}

}  // namespace

bool istFotoformat(std::string_view datei) {
  constexpr std::string_view arten[] = {"heic", "heix", "mif1", "avif"};
  const std::string_view art = datei.substr(std::min<size_t>(8, datei.size()), 4);
  // The blank in "VP8 " marks the lossy kind. It may come behind other chunks, so the first MiB is
  // searched and not just one place.
  return datei.starts_with("\xFF\xD8\xFF") || (istWebp(datei) && datei.substr(0, 1 << 20).find("VP8 ") != datei.npos) ||
         (datei.substr(std::min<size_t>(4, datei.size()), 4) == "ftyp" &&
          std::ranges::find(arten, art) != std::end(arten));
}

std::optional<std::pair<int, int>> bildSicherMasse(const Bytes& datei, const Bildwunsch& wunsch) {
  if (datei.empty()) return std::nullopt;
  std::pair<int, int> masse;
  if (istWebp(datei.text())) {
    masse = webpMasse(datei.text());
  } else if (zahm(datei.text())) {
    Leseauftrag a{.wunsch = wunsch, .nurMasse = true};
    // Gives no picture in this mode; the answer is in `a.masse`, which stays 0 by 0 when the
    // header cannot be read.
    lesen(datei.text(), a);
    masse = a.masse;
  } else if (const auto bild = vomProzess(datei, wunsch, true)) {
    masse = {bild->breite, bild->hoehe};
  }
  // The limit is checked here for all three ways, as the size of a WebP has not been through
  // `groesseBekannt`.
  if (masse.first <= 0 || masse.second <= 0 || int64_t{masse.first} * masse.second > wunsch.punkte) return std::nullopt;
  return masse;
}

std::optional<Bildpunkte> bildSicherDekodieren(const Bytes& datei, const Bildwunsch& wunsch) {
  if (datei.empty()) return std::nullopt;
  // For WebP the size has to be refused before the loader sees the file; the other kinds are
  // stopped by the signal.
  if (istWebp(datei.text()) && !bildSicherMasse(datei, wunsch)) return std::nullopt;
  if (!zahm(datei.text())) return vomProzess(datei, wunsch, false);
  Leseauftrag a{.wunsch = wunsch};
  return lesen(datei.text(), a);
}

}  // namespace ostrel
