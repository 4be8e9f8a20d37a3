#include "grund/datei.h"

#include <dirent.h>
#include <fcntl.h>
#include <glib.h>
#include <limits.h>
#include <sys/file.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "grund/abbild.h"
#include "grund/ungeduld.h"

namespace ostrel {
namespace {

// Read while the process still has one thread: asking for the mask means setting it for a moment.
const mode_t MASKE = [] {
  const mode_t maske = umask(022);
  umask(maske);
  return maske;
}();

[[noreturn]] void fehler(const std::string& pfad, int nummer = errno) {
  throw DateiFehler(std::strerror(nummer), pfad, nummer);
}

void schritt(std::string_view name, const std::string& pfad) {
  if (!dateiStoerung) return;
  if (const int nummer = dateiStoerung(name)) fehler(pfad, nummer);
}

class Griff {
 public:
  explicit Griff(int fd) : _fd(fd) {}
  Griff(Griff&& g) noexcept : _fd(std::exchange(g._fd, -1)) {}
  Griff& operator=(Griff&& g) noexcept {
    std::swap(_fd, g._fd);
    return *this;
  }
  ~Griff() {
    if (_fd >= 0) close(_fd);
  }
  operator int() const { return _fd; }
  int schliessen() { return close(std::exchange(_fd, -1)); }  // network folders report lost writes only here

 private:
  int _fd;
};

void allesSchreiben(int fd, const Bytes& inhalt, const std::string& pfad) {
  for (size_t i = DateiAbbild::anfangKopieren(inhalt, fd); i < inhalt.size();) {
    const ssize_t n = write(fd, inhalt.data() + i, std::min<size_t>(inhalt.size() - i, 1 << 30));
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) fehler(pfad);
    i += size_t(n);
  }
}

std::string ordnerTeil(const std::string& pfad) {
  const size_t strich = pfad.rfind('/');
  return strich == std::string::npos ? "" : pfad.substr(0, strich + 1);
}

// The file that a chain of links ends at, which need not exist.
std::string ohneVerweise(std::string pfad) {
  for (int i = 0; i < 40; ++i) {
    char ziel[PATH_MAX];
    const ssize_t n = readlink(pfad.c_str(), ziel, sizeof ziel);
    if (n < 0) return pfad;
    const std::string text(ziel, size_t(n));
    pfad = text.starts_with('/') ? text : ordnerTeil(pfad) + text;
  }
  fehler(pfad, ELOOP);
}

std::string zufallsTeil() {
  uint32_t zahl = 0;
  while (getrandom(&zahl, sizeof zahl, 0) != sizeof zahl) {
  }
  std::string text;
  do {
    text.insert(text.begin(), "0123456789abcdefghijklmnopqrstuvwxyz"[zahl % 36]);
    zahl /= 36;
  } while (zahl);
  return text;
}

// A name beside the target; a long file name is cut so that the ending still fits.
std::string daneben(const std::string& ziel, const std::string& endung) {
  const std::string ordner = ordnerTeil(ziel);
  return ordner + ziel.substr(ordner.size(), NAME_MAX - endung.size()) + endung;
}

void ordnerSichern(const std::string& datei) {
  schritt("ordner", datei);
  const std::string ordner = ordnerTeil(datei);
  const Griff fd(open(ordner.empty() ? "." : ordner.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (fd >= 0) fsync(fd);  // not every file system can; the rename itself has happened
}

void umbenennen(std::string_view name, const std::string& von, const std::string& nach) {
  schritt(name, nach);
  if (rename(von.c_str(), nach.c_str()) != 0) fehler(nach);
}

constexpr std::string_view BEISEITE = ".ostrel-alt";

// For file systems that refuse to rename over a file: the old one steps aside first.
void ueberBeiseite(const std::string& neu, const std::string& ziel) {
  const std::string beiseite = daneben(ziel, std::string(BEISEITE));
  // Renaming replaces an older set-aside copy, and only while the target itself exists.
  umbenennen("beiseite", ziel, beiseite);
  try {
    umbenennen("einsetzen", neu, ziel);
  } catch (const DateiFehler&) {
    try {
      umbenennen("zurueck", beiseite, ziel);
    } catch (const DateiFehler& f) {
      throw DateiVerwaist(f, ziel, beiseite, neu);
    }
    throw;
  }
  unlink(beiseite.c_str());
}

// Some network folders and foreign file systems know no modes or no flushing: files can be saved there all the same.
bool unbekannt(int nummer) { return nummer == ENOSYS || nummer == EINVAL || nummer == ENOTSUP; }

// Whoever shares a file with others must not lock them out. Only the administrator may give files away. Where the group
// cannot stay, the new one may do no more than everybody.
mode_t besitzerBehalten(int fd, const struct stat& alt) {
  struct stat neu;
  const bool behalten = fchown(fd, alt.st_uid, alt.st_gid) == 0 || fchown(fd, static_cast<uid_t>(-1), alt.st_gid) == 0;
  const mode_t rechte = alt.st_mode & 0777;
  if (behalten || (fstat(fd, &neu) == 0 && neu.st_gid == alt.st_gid)) return rechte;
  return (rechte & 0707) | (rechte & (rechte & 07) << 3);
}

constexpr std::string_view VORLAEUFIG = ".ostrel-tmp";

// The new version of a file that is gone (DateiVerwaist), as long as nothing has come back in its place.
bool verwaist(const std::string& ordner, std::string_view name) {
  name.remove_suffix(VORLAEUFIG.size());
  const std::string ziel = ordner + std::string(name.substr(0, name.rfind('.')));
  return !dateiDa(ziel) && dateiDa(ziel + std::string(BEISEITE));
}

void resteEntfernen(const std::string& ordner) {
  DIR* const liste = opendir(ordner.empty() ? "." : ordner.c_str());
  if (!liste) return;
  while (const dirent* eintrag = readdir(liste)) {
    if (!std::string_view(eintrag->d_name).ends_with(VORLAEUFIG) || verwaist(ordner, eintrag->d_name)) continue;
    const Griff fd(openat(dirfd(liste), eintrag->d_name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    struct stat st;
    if (fd >= 0 && fstat(fd, &st) == 0 && S_ISREG(st.st_mode) && flock(fd, LOCK_EX | LOCK_NB) == 0)
      unlinkat(dirfd(liste), eintrag->d_name, 0);
  }
  closedir(liste);
}

// A new file of ours; somebody who cleans up may have taken it away before it was locked.
int vorlaeufigeDatei(const std::string& pfad) {
  for (int versuche = 10;; --versuche) {
    const int fd = open(pfad.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    struct stat st;
    if (fd < 0 || flock(fd, LOCK_EX) != 0 || versuche == 0) return fd;
    if (fstat(fd, &st) != 0 || st.st_nlink > 0) return fd;
    close(fd);
  }
}

// `alt`: the file to be replaced; `rechte` are for a new one. Answers what keeps it locked. Where the file system can,
// it has no name before it is whole: whoever is killed on the way leaves nothing behind.
Griff neuSchreiben(const std::string& neu, const Bytes& inhalt, const struct stat* alt, mode_t rechte = 0666,
                   bool namenlos = true) {
  const std::string ordner = ordnerTeil(neu);
  Griff fd(namenlos ? open(ordner.empty() ? "." : ordner.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600) : -1);
  namenlos = fd >= 0;
  if (namenlos)
    flock(fd, LOCK_EX);
  else
    fd = Griff(vorlaeufigeDatei(neu));
  if (fd < 0) fehler(neu);
  Griff sperre(dup(fd));
  schritt("schreiben", neu);
  allesSchreiben(fd, inhalt, neu);
  schritt("rechte", neu);
  if (fchmod(fd, alt ? besitzerBehalten(fd, *alt) : rechte & ~MASKE) != 0 && errno != EPERM && !unbekannt(errno))
    fehler(neu);
  schritt("sichern", neu);
  if (fsync(fd) != 0 && !unbekannt(errno)) fehler(neu);
  if (namenlos &&
      linkat(AT_FDCWD, ("/proc/self/fd/" + std::to_string(fd)).c_str(), AT_FDCWD, neu.c_str(), AT_SYMLINK_FOLLOW) != 0)
    return neuSchreiben(neu, inhalt, alt, rechte, false);
  if (fd.schliessen() != 0) fehler(neu);
  return sperre;
}

void einsetzen(const std::string& neu, const std::string& ziel) {
  try {
    umbenennen("umbenennen", neu, ziel);
  } catch (const DateiFehler&) {
    if (!dateiDa(ziel)) throw;
    ueberBeiseite(neu, ziel);
  }
}

}  // namespace

Bytes dateiLesen(const std::string& pfad, size_t hoechstens) {
  const Griff fd(open(pfad.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat st;
  if (fd < 0 || fstat(fd, &st) != 0) fehler(pfad);
  if (S_ISDIR(st.st_mode)) fehler(pfad, EISDIR);
  if (!S_ISREG(st.st_mode)) fehler(pfad, EINVAL);
  if (size_t(st.st_size) > hoechstens) fehler(pfad, EFBIG);
  std::string inhalt(static_cast<size_t>(st.st_size), '\0');
  size_t da = 0;
  while (da < inhalt.size()) {
    const ssize_t n = read(fd, inhalt.data() + da, inhalt.size() - da);
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) fehler(pfad);
    if (n == 0) break;  // it became shorter meanwhile
    da += size_t(n);
  }
  inhalt.resize(da);
  return Bytes(std::move(inhalt));
}

bool dateiDa(const std::string& pfad) {
  struct stat st;
  return stat(pfad.c_str(), &st) == 0 && S_ISREG(st.st_mode);
}

bool schreibgeschuetzt(const std::string& pfad) {
  struct stat st;
  if (stat(pfad.c_str(), &st) != 0) return false;
  return (st.st_mode & 0222) == 0 || (access(pfad.c_str(), W_OK) != 0 && (errno == EACCES || errno == EROFS));
}

bool selbeDatei(const std::string& a, const std::string& b) {
  if (a == b) return true;
  struct stat sa, sb;
  return stat(a.c_str(), &sa) == 0 && stat(b.c_str(), &sb) == 0 && sa.st_dev == sb.st_dev && sa.st_ino == sb.st_ino;
}

bool Dateistand::selbe(const Dateistand& d) const {
  // The number alone may belong to a new file by now.
  return pfad == d.pfad || (geraet == d.geraet && nummer == d.nummer && groesse == d.groesse && zeit == d.zeit);
}

bool Dateistand::geaendertSeit(const Dateistand& frueher) const {
  // Some file systems round the time, others number their files anew: neither alone is a change.
  const double spaeter = std::abs(zeit - frueher.zeit);
  return groesse != frueher.groesse || spaeter > 2 || (spaeter > 0 && nummer != frueher.nummer);
}

std::optional<Dateistand> dateistand(const std::string& pfad) {
  struct stat st;
  if (stat(pfad.c_str(), &st) != 0) return std::nullopt;
  char echt[PATH_MAX];
  return Dateistand{.pfad = realpath(pfad.c_str(), echt) ? echt : pfad,
                    .groesse = st.st_size,
                    .geraet = st.st_dev,
                    .nummer = st.st_ino,
                    .zeit = double(st.st_mtim.tv_sec) + double(st.st_mtim.tv_nsec) / 1e9};
}

void speicherResteEntfernen(const std::string& pfad) { resteEntfernen(ordnerTeil(ohneVerweise(pfad))); }

void dateiSicherErsetzen(const std::string& pfad, const Bytes& inhalt, const std::function<bool()>& gilt) {
  const std::string ziel = ohneVerweise(pfad);
  struct stat alt;
  const bool da = stat(ziel.c_str(), &alt) == 0;
  if (da && !S_ISREG(alt.st_mode)) fehler(pfad, S_ISDIR(alt.st_mode) ? EISDIR : EINVAL);

  if (da && schreibgeschuetzt(ziel)) fehler(pfad, EACCES);

  resteEntfernen(ordnerTeil(ziel));
  const std::string neu = daneben(ziel, "." + zufallsTeil() + std::string(VORLAEUFIG));
  try {
    const Griff sperre = neuSchreiben(neu, inhalt, da ? &alt : nullptr);
    if (gilt && !gilt()) throw Abgebrochen();
    einsetzen(neu, ziel);
  } catch (const DateiVerwaist&) {
    throw;
  } catch (...) {
    unlink(neu.c_str());
    throw;
  }
  ordnerSichern(ziel);
}

Aufgabe<> dateiUeberschreiben(std::string pfad, Bytes inhalt) {
  return SpeicherVorgaenge::beobachten(
      amLaufwerk([pfad = std::move(pfad), inhalt = std::move(inhalt)] { dateiSicherErsetzen(pfad, inhalt); }));
}

Aufgabe<> dateiUeberschreiben(std::string pfad, Bytes inhalt, Signal<int> abbruch) {
  const auto gilt = std::make_shared<std::atomic<bool>>(true);
  try {
    co_await bisAbbruch(amLaufwerk([=] { dateiSicherErsetzen(pfad, inhalt, [gilt] { return gilt->load(); }); }),
                        abbruch);
  } catch (const Abgebrochen&) {
    *gilt = false;
    throw;
  }
}

void ordnerAnlegen(const std::string& pfad) {
  if (g_mkdir_with_parents(pfad.c_str(), 0700) != 0) fehler(pfad);
}

std::string neueDatei(const std::string& ordner, const std::string& name, const Bytes& inhalt, unsigned rechte) {
  const size_t punkt = name.rfind('.');
  const bool mitEndung = punkt != std::string::npos && punkt > 0;
  const std::string stamm = mitEndung ? name.substr(0, punkt) : name;
  const std::string endung = mitEndung ? name.substr(punkt) : "";
  const std::string neu = daneben(ordner + "/" + name, "." + zufallsTeil() + std::string(VORLAEUFIG));
  std::string pfad;
  Griff platz(-1);
  try {
    const Griff sperre = neuSchreiben(neu, inhalt, nullptr, rechte);
    // An empty file holds the name, so that whatever comes to have it meanwhile is not replaced.
    for (int k = 1; platz < 0; ++k) {
      pfad = ordner + "/" + (k == 1 ? name : stamm + " (" + std::to_string(k) + ")" + endung);
      platz = Griff(open(pfad.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600));
      if (platz < 0 && errno != EEXIST) fehler(pfad);
    }
    einsetzen(neu, pfad);
  } catch (const DateiFehler&) {
    unlink(neu.c_str());
    if (platz >= 0) unlink(pfad.c_str());
    throw;
  }
  ordnerSichern(pfad);
  return pfad;
}

std::string datenOrdner() { return std::string(g_get_user_data_dir()) + "/ostrel"; }

std::vector<const SpeicherVorgaenge::Eintrag*>& SpeicherVorgaenge::laufende() {
  static std::vector<const Eintrag*> liste;
  return liste;
}

SpeicherVorgaenge::Eintrag::Eintrag(const void* wem) : wem(wem) { laufende().push_back(this); }

SpeicherVorgaenge::Eintrag::~Eintrag() {
  std::erase(laufende(), this);
  ende.setzen(0);
}

Aufgabe<> SpeicherVorgaenge::kurzAbwarten() {
  constexpr int geduldMs = 15'000;
  co_await hoechstens(geduldMs, []() -> Aufgabe<bool> {
    co_await abwarten();
    co_return true;
  }());
}

bool SpeicherVorgaenge::aktiv() { return !laufende().empty(); }

Aufgabe<> SpeicherVorgaenge::abwarten(const void* wem) {
  const auto naechster = [wem] {
    return std::ranges::find_if(laufende(), [wem](const Eintrag* e) { return !wem || e->wem == wem; });
  };
  for (auto e = naechster(); e != laufende().end(); e = naechster()) {
    const Signal<int> ende = (*e)->ende;
    co_await ende;
  }
}

}  // namespace ostrel
