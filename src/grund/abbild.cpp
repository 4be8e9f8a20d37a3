#include "grund/abbild.h"

#include <fcntl.h>
#include <glib.h>
#include <linux/fs.h>
#include <linux/magic.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "grund/datei.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

[[noreturn]] void gescheitert(const char* was) {
  throw std::runtime_error(std::string(was) + ": " + std::strerror(errno));
}

class Datei {
 public:
  explicit Datei(int fd) : fd(fd) {}
  Datei(Datei&& a) noexcept : fd(std::exchange(a.fd, -1)) {}
  ~Datei() {
    if (fd >= 0) close(fd);
  }
  int fd;
};

struct Ausblenden {
  size_t laenge;
  std::shared_ptr<const Datei> datei{};  // other processes may map it, too
  bool imSpeicher = false;
  void operator()(const void* adresse) const { munmap(const_cast<void*>(adresse), laenge); }
};

struct Verlaengerung {
  Bytes abbild;
  size_t vorn, laenge;
  std::vector<DateiAbbild::Flicken> flicken;
  void operator()(const void* adresse) const { munmap(const_cast<void*>(adresse), laenge); }
};

// Many systems keep /tmp in memory, which is what images are to save.
std::string ablage() {
  struct statfs fs;
  const std::string ordner = g_get_tmp_dir();
  const bool imSpeicher = !std::getenv("TMPDIR") && statfs(ordner.c_str(), &fs) == 0 && fs.f_type == TMPFS_MAGIC;
  return imSpeicher && access("/var/tmp", W_OK) == 0 ? "/var/tmp" : ordner;
}

// Private and without a name: nobody else can open it, and nothing is left behind however the program ends.
Datei namenlos() {
  const std::string ordner = ablage();
  Datei datei(open(ordner.c_str(), O_TMPFILE | O_RDWR | O_EXCL | O_CLOEXEC, 0600));
  if (datei.fd >= 0) return datei;
  std::string name = ordner + "/ostrel_XXXXXX";  // file systems that know only named files
  datei.fd = mkostemp(name.data(), O_CLOEXEC);
  if (datei.fd < 0) gescheitert("mkostemp");
  unlink(name.c_str());
  return datei;
}

Datei speicher() {
  Datei datei(memfd_create("ostrel", MFD_CLOEXEC));
  if (datei.fd < 0) gescheitert("memfd_create");
  return datei;
}

Bytes eingeblendet(Datei datei, size_t laenge, bool imSpeicher = false) {
  void* adresse = mmap(nullptr, laenge, PROT_READ, MAP_PRIVATE, datei.fd, 0);
  if (adresse == MAP_FAILED) gescheitert("mmap");
  Ausblenden ende{laenge, std::make_shared<const Datei>(std::move(datei)), imSpeicher};
  return Bytes(std::shared_ptr<const void>(adresse, std::move(ende)), adresse, laenge);
}

void kopieren(const Datei& ziel, const Datei& quelle, size_t laenge) {
  for (size_t fertig = 0; fertig < laenge;) {
    const ssize_t n = sendfile(ziel.fd, quelle.fd, nullptr, laenge - fertig);
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) gescheitert("sendfile");
    if (n == 0) throw std::runtime_error("die Datei wurde kürzer");
    fertig += size_t(n);
  }
}

// The image never lies on the disk of the original, unless that holds the temporary files anyway: a stick may be pulled
// out. There it shares the original's blocks, where the file system can, and nothing is copied at all.
Bytes abbildVon(const Datei& quelle, size_t laenge, bool imSpeicher) {
  Datei ziel = imSpeicher ? speicher() : namenlos();
  if (imSpeicher || ioctl(ziel.fd, FICLONE, quelle.fd) != 0) kopieren(ziel, quelle, laenge);
  return eingeblendet(std::move(ziel), laenge, imSpeicher);
}

void schreiben(const Datei& ziel, std::string_view daten) {
  while (!daten.empty()) {
    const ssize_t n = write(ziel.fd, daten.data(), std::min<size_t>(daten.size(), 1 << 30));
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) gescheitert("write");
    daten.remove_prefix(size_t(n));
  }
}

Bytes abbildVon(const Bytes& daten) {
  Datei ziel = namenlos();
  schreiben(ziel, daten.text());
  return eingeblendet(std::move(ziel), daten.size());
}

void melden(const std::string& zeile) {
  Schleife::instanz().spaeter([zeile] {
    if (DateiAbbild::protokoll) DateiAbbild::protokoll("Ostrel: " + zeile);
  });
}

void bleibtMelden(const std::exception& e) {
  melden(std::string("Auslagern nicht möglich (") + e.what() + "), bleibt im Speicher");
}

void gelungenMelden(const Bytes& abbild) {
  if (!DateiAbbild::istAbbild(abbild)) return;
  melden(std::to_string(abbild.size() >> 20) + " MB als Dateiabbild eingeblendet");
}

}  // namespace

size_t DateiAbbild::abGroesse() {
  static const size_t groesse = [] {
    const char* wert = std::getenv("OSTREL_ABBILD_AB");
    return size_t(std::max(0ll, ganzLesen(wert ? wert : "").value_or(8 << 20)));
  }();
  return groesse;
}

Aufgabe<Bytes> DateiAbbild::lesen(std::string pfad) {
  return amLaufwerk([pfad = std::move(pfad)] {
    const Datei quelle(open(pfad.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));  // nobody may ever write into a pipe
    struct stat st;
    if (quelle.fd < 0 || fstat(quelle.fd, &st) != 0 || !S_ISREG(st.st_mode) || st.st_size == 0) return dateiLesen(pfad);
    const auto laenge = static_cast<size_t>(st.st_size);
    // When the disk is full, in memory: there, too, drawing processes can share it.
    for (const bool imSpeicher : {false, true}) {
      if (!imSpeicher && laenge < abGroesse()) continue;
      try {
        lseek(quelle.fd, 0, SEEK_SET);
        const Bytes abbild = abbildVon(quelle, laenge, imSpeicher);
        gelungenMelden(abbild);
        return abbild;
      } catch (const std::exception& e) {
        melden("Abbild von " + pfad + " nicht möglich (" + e.what() + ")");
      }
    }
    return dateiLesen(pfad);
  });
}

Aufgabe<Bytes> DateiAbbild::auslagern(Bytes daten, size_t ab) {
  if (daten.empty() || daten.size() < ab || istAbbild(daten)) co_return daten;
  co_return co_await imHintergrund([daten] {
    try {
      const Bytes abbild = abbildVon(daten);
      gelungenMelden(abbild);
      return abbild;
    } catch (const std::exception& e) {
      bleibtMelden(e);
      return daten;
    }
  });
}

bool DateiAbbild::istAbbild(const Bytes& daten) {
  const auto* a = std::get_deleter<Ausblenden>(daten.halter());
  return a && !a->imSpeicher;
}

int DateiAbbild::griff(const Bytes& daten) {
  const auto* a = std::get_deleter<Ausblenden>(daten.halter());
  return a && daten.data() == daten.halter().get() && daten.size() == a->laenge ? a->datei->fd : -1;
}

size_t DateiAbbild::ganzeSeiten(const Bytes& daten) {
  static const auto seite = size_t(sysconf(_SC_PAGESIZE));
  return istAbbild(daten) && griff(daten) >= 0 ? daten.size() / seite * seite : 0;
}

Bytes DateiAbbild::verlaengert(const Bytes& abbild, const Bytes& ende, std::vector<Flicken> flicken) {
  const size_t vorn = ganzeSeiten(abbild), laenge = vorn + ende.size();
  void* adresse = mmap(nullptr, laenge, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (adresse == MAP_FAILED) gescheitert("mmap");
  std::shared_ptr<const void> halter(adresse, Verlaengerung{abbild, vorn, laenge, flicken});
  const auto einblenden = [&](const Bytes& teil, size_t ab, size_t bis) {
    void* ort = static_cast<char*>(adresse) + ab;
    if (bis > ab && mmap(ort, bis - ab, PROT_READ, MAP_PRIVATE | MAP_FIXED, griff(teil), 0) == MAP_FAILED)
      gescheitert("mmap");
  };
  einblenden(abbild, 0, vorn);
  if (griff(ende) >= 0)
    einblenden(ende, vorn, laenge);
  else
    std::copy(ende.begin(), ende.end(), static_cast<uint8_t*>(adresse) + vorn);
  if (!flicken.empty() && mprotect(adresse, laenge, PROT_READ | PROT_WRITE) != 0) gescheitert("mprotect");
  for (const Flicken& f : flicken) f.text.copy(static_cast<char*>(adresse) + f.ort, laenge - f.ort);
  return Bytes(std::move(halter), adresse, laenge);
}

size_t DateiAbbild::anfangKopieren(const Bytes& daten, int ziel) {
  const auto* v = std::get_deleter<Verlaengerung>(daten.halter());
  const int quelle = v && daten.data() == daten.halter().get() ? griff(v->abbild) : griff(daten);
  if (quelle < 0) return 0;
  const size_t laenge = std::min(v ? v->vorn : daten.size(), daten.size());
  off_t fertig = 0;
  const auto rest = [&] { return laenge - size_t(fertig); };
  while (rest() > 0) {
    ssize_t n =
        copy_file_range(quelle, &fertig, ziel, nullptr, rest(), 0);  // some file systems then copy nothing at all
    if (n < 0) n = sendfile(ziel, quelle, &fertig, rest());
    if (n < 0 && errno == EINTR) continue;
    if (n <= 0) break;
  }
  if (!v) return size_t(fertig);
  for (const Flicken& f : v->flicken) {
    const auto ort = static_cast<off_t>(f.ort);
    const size_t bis = std::min(f.text.size(), size_t(std::max<off_t>(fertig - ort, 0)));
    if (bis == 0 || pwrite(ziel, f.text.data(), bis, ort) == static_cast<ssize_t>(bis)) continue;
    if (lseek(ziel, ort, SEEK_SET) != ort) gescheitert("lseek");
    return f.ort;  // whoever writes the rest meets the failure, too
  }
  return size_t(fertig);
}

Bytes DateiAbbild::geteilt(Bytes daten) {
  if (daten.empty() || griff(daten) >= 0) return daten;
  if (daten.size() >= abGroesse()) {
    try {
      return abbildVon(daten);
    } catch (const std::runtime_error& e) {
      bleibtMelden(e);
    }
  }
  Datei ziel = speicher();
  schreiben(ziel, daten.text());
  return eingeblendet(std::move(ziel), daten.size(), true);
}

struct AbbildSchreiber::Ziel {
  Datei datei;
};

AbbildSchreiber::AbbildSchreiber() : _grenze(DateiAbbild::abGroesse()) {}
AbbildSchreiber::~AbbildSchreiber() = default;

void AbbildSchreiber::anfuegen(std::string_view daten) {
  constexpr size_t klein = 64 << 10;
  const size_t danach = _puffer.size() + daten.size();
  if (danach >= _grenze && auslagern(daten)) return;
  // Growing step by step would copy everything several times. Much more room than needed would be fresh memory each
  // time, and that is slow to fill.
  if (danach > klein && danach > _puffer.capacity()) _puffer.reserve(danach + danach / 2);
  _puffer += daten;
}

// The buffer, and this behind it. When that fails (a full disk), everything comes back into memory and stays there.
bool AbbildSchreiber::auslagern(std::string_view daten) {
  constexpr size_t portion = 1 << 20;
  try {
    if (!_ziel) _ziel = std::make_unique<Ziel>(Ziel{namenlos()});
    schreiben(_ziel->datei, _puffer);
    schreiben(_ziel->datei, daten);
  } catch (const std::runtime_error& e) {
    bleibtMelden(e);
    if (_ausgelagert > 0) _puffer.insert(0, eingeblendet(std::move(_ziel->datei), _ausgelagert).text());
    _ziel.reset();
    _ausgelagert = 0;
    _grenze = SIZE_MAX;
    return false;
  }
  _ausgelagert += _puffer.size() + daten.size();
  _puffer.clear();
  _grenze = portion;
  return true;
}

Bytes AbbildSchreiber::fertig(const std::function<void(std::span<char>)>& vorher) {
  if (_ziel && !_puffer.empty()) auslagern({});
  if (!_ziel || _ausgelagert == 0) {
    if (vorher) vorher(_puffer);
    return Bytes(std::move(_puffer));
  }
  _puffer = {};
  if (vorher) {
    void* adresse = mmap(nullptr, _ausgelagert, PROT_READ | PROT_WRITE, MAP_SHARED, _ziel->datei.fd, 0);
    if (adresse == MAP_FAILED) gescheitert("mmap");
    const std::unique_ptr<void, Ausblenden> sicht(adresse, Ausblenden{_ausgelagert});
    vorher({static_cast<char*>(adresse), _ausgelagert});
  }
  return eingeblendet(std::move(_ziel->datei), _ausgelagert);
}

}  // namespace ostrel
