/*
 * Has a child process work on documents, sends it messages over a socket and takes finished
 * pictures from shared memory. `bereiten` comes first: it starts the child if needed, opens the
 * document there and provides the canvas. `arbeiten` then sends one job and watches time and
 * memory until an answer comes or the child has to be killed. Process, socket, open documents and
 * canvas belong to one child and are given up together, so that the next `bereiten` begins anew.
 */
#include "engine/zeichenprozess.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <mutex>
#include <new>
#include <system_error>

#include "engine/kennwort.h"
#include "engine/pdfium_griffe.h"
#include "engine/zeichner.h"
#include "grund/abbild.h"

extern char** environ;

namespace ostrel {
namespace {

using Uhr = std::chrono::steady_clock;

constexpr int BLICK_MS = 20;               // so often we look after a process that works
constexpr int WARTEN_HOECHSTENS = 60'000;  // whatever it does meanwhile
constexpr int ABBRUCH_MS = 200;            // PDFium does not look inside patterns whether somebody still waits
// A job may reach the first limit; a child that was above the second when last measured is
// replaced before the next job.
constexpr size_t MB_HOECHSTENS = 1500, MB_GEWACHSEN = 500;
constexpr size_t SEITE = 4096;                // of memory
constexpr size_t BILDSCHIRM = 8 << 20;        // bytes of a picture that fills one: the smallest canvas
constexpr size_t GROSSE_LEINWAND = 64 << 20;  // is given back when the next picture is small

// Reads errno, so no other call may come between the failure and this one.
[[noreturn]] void gescheitert(const char* was) { throw std::system_error(errno, std::generic_category(), was); }

int msSeit(Uhr::time_point anfang) {
  return int(std::chrono::duration_cast<std::chrono::milliseconds>(Uhr::now() - anfang).count());
}

// Computing time that a process has used: others on a busy machine do not count.
int rechenMs(pid_t id) {
  clockid_t uhr;
  timespec t;
  // Without a clock the answer is 0, and then the limit on computing time cannot strike.
  if (clock_getcpuclockid(id, &uhr) != 0 || clock_gettime(uhr, &t) != 0) return 0;
  return int(t.tv_sec * 1000 + t.tv_nsec / 1'000'000);
}

// Memory of its own, without file images and pictures.
size_t eigeneMb(pid_t id) {
  char zeile[200]{};
  const int fd = open(("/proc/" + std::to_string(id) + "/statm").c_str(), O_RDONLY | O_CLOEXEC);
  if (fd < 0) return 0;
  const ssize_t n = read(fd, zeile, sizeof zeile - 1);
  close(fd);
  char* p = zeile;
  if (n <= 0) return 0;
  // The first field, the total size, is passed over. Of 30000 resident pages with 5000 shared,
  // 25000 count: at 4096 bytes each, 97 MB.
  strtoull(p, &p, 10);
  const size_t da = strtoull(p, &p, 10), geteilt = strtoull(p, &p, 10);
  return (da - std::min(da, geteilt)) * size_t(sysconf(_SC_PAGESIZE)) >> 20;
}

}  // namespace

// Memory that both see. Only the process touches all of it beforehand.
struct Zeichenprozess::Leinwand {
  // The head with the flag for cancelling stands in front, and the picture begins LEINWAND_KOPF
  // bytes later.
  explicit Leinwand(size_t bytes) : fd(memfd_create("ostrel-leinwand", MFD_CLOEXEC)), laenge(bytes) {
    if (fd < 0 || ftruncate(fd, off_t(laenge)) != 0) gescheitert("memfd");
    adresse = mmap(nullptr, laenge, PROT_READ | PROT_WRITE, MAP_SHARED, fd, 0);
    if (adresse == MAP_FAILED) gescheitert("mmap");
  }
  Leinwand(const Leinwand&) = delete;
  ~Leinwand() {
    if (adresse != MAP_FAILED) munmap(adresse, laenge);
    if (fd >= 0) close(fd);
  }
  Leinwandkopf& kopf() const { return *static_cast<Leinwandkopf*>(adresse); }
  int fd;
  size_t laenge;
  void* adresse = MAP_FAILED;
};

size_t Zeichenprozess::mb() const { return _id ? eigeneMb(_id) : 0; }

Zeichenprozess::Zeichenprozess() = default;
Zeichenprozess::~Zeichenprozess() { toeten(); }

Zeichenkind zeichenkindStarten() {
  int paar[2];
  if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, paar) != 0) return {};
  posix_spawn_file_actions_t griffe;
  posix_spawn_file_actions_init(&griffe);
  // Both ends close on exec, but the copy at 3 does not: there the child finds its socket.
  posix_spawn_file_actions_adddup2(&griffe, paar[1], 3);
  posix_spawnattr_t art;
  posix_spawnattr_init(&art);
  sigset_t keine;
  sigemptyset(&keine);
  // A child inherits the signal mask of the calling thread, and signals blocked there would stay
  // blocked after the start.
  posix_spawnattr_setsigmask(&art, &keine);
  posix_spawnattr_setflags(&art, POSIX_SPAWN_SETSIGMASK);
  std::string name = "ostrel_pdf", schalter = ZEICHNER_SCHALTER;
  char* argumente[] = {name.data(), schalter.data(), nullptr};
  pid_t id = 0;
  // The same program is started again, and the switch in its arguments tells it apart.
  const int fehler = posix_spawn(&id, "/proc/self/exe", &griffe, &art, argumente, environ);
  posix_spawn_file_actions_destroy(&griffe);
  posix_spawnattr_destroy(&art);
  // As long as this end were open here, the death of the child would not show as the end of the
  // connection.
  close(paar[1]);
  if (!fehler) return {id, paar[0]};
  close(paar[0]);
  // posix_spawn returns its error instead of setting errno. It is stored after `close`, which may
  // change errno.
  errno = fehler;
  return {};
}

Zeichenkind Zeichenprozess::bereits;

void Zeichenprozess::starten() {
  static std::mutex schloss;
  Zeichenkind kind;
  {
    const std::lock_guard wache(schloss);
    // Taken out under the lock, so that two threads cannot get the same child. A new one is
    // started outside it, and nobody has to wait for that.
    kind = std::exchange(bereits, {});
  }
  if (!kind.id) kind = zeichenkindStarten();
  if (!kind.id) gescheitert("posix_spawn");
  _id = kind.id;
  _leitung = kind.leitung;
  _speicher = 0;
}

void Zeichenprozess::senden(const Zeichenbotschaft& b, const void* anhang, int fd) {
  // Both parts go out as one message, and the socket keeps message boundaries: the attachment
  // cannot arrive apart from its head.
  iovec io[2] = {{const_cast<Zeichenbotschaft*>(&b), sizeof b}, {const_cast<void*>(anhang), size_t(b.anhang)}};
  alignas(cmsghdr) char neben[CMSG_SPACE(sizeof(int))]{};
  msghdr m{};
  m.msg_iov = io, m.msg_iovlen = 2;
  if (fd >= 0) {
    m.msg_control = neben, m.msg_controllen = sizeof neben;
    cmsghdr* c = CMSG_FIRSTHDR(&m);
    // The system gives the receiver a descriptor of its own for the same file; the bare number
    // would mean nothing there.
    c->cmsg_level = SOL_SOCKET, c->cmsg_type = SCM_RIGHTS, c->cmsg_len = CMSG_LEN(sizeof(int));
    std::memcpy(CMSG_DATA(c), &fd, sizeof fd);
  }
  // If the child is dead, this gives an error to be caught, not a SIGPIPE that would end the
  // program.
  if (sendmsg(_leitung, &m, MSG_NOSIGNAL) < 0) gescheitert("sendmsg");
}

void Zeichenprozess::bereiten(const Vorlage* vorlage, size_t bytes) {
  if (_speicher > MB_GEWACHSEN) toeten();  // what earlier pages left must not count against this one
  if (!_id) starten();
  if (vorlage && std::ranges::find(_offen, vorlage->kennung) == _offen.end()) {
    const auto& k = vorlage->kennwort;
    // Two forms of the password, with a zero character between them. The separate flag tells an
    // empty password from none.
    const std::string beide = k ? kennwortAnfang(*k) + '\0' + kennwortAnfang(kennwortVereinheitlicht(*k)) : "";
    senden({.art = Zeichenbotschaft::oeffnen,
            .dokument = vorlage->kennung,
            .laenge = vorlage->daten.size(),
            .anhang = int(beide.size()),
            .kennwort = k.has_value()},
           beide.data(), DateiAbbild::griff(vorlage->daten));
    // Noted only after sending, which throws when it fails.
    _offen.push_back(vorlage->kennung);
  }
  bytes = std::max(bytes, BILDSCHIRM) + LEINWAND_KOPF;
  // A canvas of 80 MB, for example, is replaced once less than 20 MB are needed.
  const bool riesig = _leinwand && _leinwand->laenge > GROSSE_LEINWAND && bytes < _leinwand->laenge / 4;
  if (_leinwand && _leinwand->laenge >= bytes && !riesig) return;
  // The old canvas goes first, so that this process does not hold both at once.
  _leinwand.reset();
  // A quarter more than needed, rounded up to whole pages, lets a slightly larger picture use the
  // same canvas.
  _leinwand = std::make_unique<Leinwand>((bytes + bytes / 4 + SEITE - 1) / SEITE * SEITE);
  senden({.art = Zeichenbotschaft::leinwand, .laenge = _leinwand->laenge}, nullptr, _leinwand->fd);
}

void Zeichenprozess::vergessen(uint64_t dokument) {
  // Only a child that has opened the document is told.
  if (_id && std::erase(_offen, dokument)) senden({.art = Zeichenbotschaft::schliessen, .dokument = dokument});
}

Zeichenprozess::Ausgang Zeichenprozess::arbeiten(const Vorlage& vorlage, const Arbeit& a) {
  // Has to be cleared before the job is sent, or the cancelling of an earlier one would stop this
  // one too.
  _leinwand->kopf().abbrechen = 0;
  schriften.clear();
  try {
    senden({.art = a.art, .dokument = vorlage.kennung, .auftrag = a.auftrag, .anhang = int(a.ohne.size_bytes())},
           a.ohne.data());
  } catch (const std::system_error&) {
    return nachruf();
  }
  const auto anfang = Uhr::now();
  // Meanwhile the system gives us the memory for the picture.
  for (size_t i = 0; i < a.ziel.size(); i += SEITE) a.ziel[i] = 0;
  // The clock of the child runs on from job to job, so only the difference counts for this one.
  const int gerechnet = rechenMs(_id);
  std::optional<Uhr::time_point> abgesagt;
  for (;;) {
    if (const auto ausgang = empfangen(BLICK_MS)) {
      if (ausgang == Ausgang::gelungen && !a.ziel.empty())
        std::memcpy(a.ziel.data(), static_cast<const uint8_t*>(_leinwand->adresse) + LEINWAND_KOPF, a.ziel.size());
      return *ausgang;
    }
    // Cancelling is first a request: a child that answers in time lives on with its open
    // documents. After ABBRUCH_MS it is killed.
    if (!abgesagt && a.egal()) {
      _leinwand->kopf().abbrechen = 1;
      abgesagt = Uhr::now();
    }
    if (abgesagt && msSeit(*abgesagt) > ABBRUCH_MS) {
      toeten();
      return Ausgang::misslungen;
    }
    // Measured even for jobs without limits, since `nachruf` and the next `bereiten` go by the
    // last value.
    _speicher = eigeneMb(_id);
    if (a.ohneGrenze) continue;
    // Here `gelungen` means only that no limit is passed. If several are, the first in this order
    // is reported. A larger `teiler` leaves less computing time.
    const auto zuende = _speicher > MB_HOECHSTENS                                            ? Ausgang::zuViel
                        : rechenMs(_id) - gerechnet > Zeichner::rechnenHoechstens / a.teiler ? Ausgang::zuLange
                        : msSeit(anfang) > WARTEN_HOECHSTENS                                 ? Ausgang::steht
                                                                                             : Ausgang::gelungen;
    if (zuende == Ausgang::gelungen) continue;
    toeten();
    return zuende;
  }
}

std::optional<Zeichenprozess::Ausgang> Zeichenprozess::empfangen(int ms) {
  pollfd p{_leitung, POLLIN, 0};
  // Nothing yet, or an interrupted wait: the caller looks after the child and asks again.
  if (poll(&p, 1, ms) <= 0) return std::nullopt;
  struct {
    Zeichenantwort antwort;
    Schriftbotschaft schriften[SCHRIFTEN_HOECHSTENS];
  } paket;
  // A closed connection gives 0 and an error -1; both are too short for an answer, so the child
  // counts as ended.
  if (recv(_leitung, &paket, sizeof paket, 0) < ssize_t{sizeof(Zeichenantwort)}) return nachruf();
  mass = paket.antwort.mass;
  schriften.clear();
  for (int i = 0; i < paket.antwort.schriften; ++i) {
    const Schriftbotschaft& s = paket.schriften[i];
    schriften.push_back({s.face, s.weight, s.italic != 0, s.charset, s.pitchFamily});
  }
  return paket.antwort.gelungen ? Ausgang::gelungen : Ausgang::misslungen;
}

// It has ended by itself: why?
Zeichenprozess::Ausgang Zeichenprozess::nachruf() {
  int stand = 0;
  waitpid(_id, &stand, 0);
  _id = 0;
  aufraeumen();
  // After SIGKILL, a child last seen at 120 MB counts as ended from outside, one at 900 MB as dead
  // through its own size. A crash such as SIGSEGV is `gestorben` at any size.
  const bool vonAussen = WIFSIGNALED(stand) && (WTERMSIG(stand) == SIGKILL || WTERMSIG(stand) == SIGTERM ||
                                                WTERMSIG(stand) == SIGINT || WTERMSIG(stand) == SIGHUP);
  // One that was large was ended by the system, which had no memory left.
  return vonAussen && _speicher < MB_HOECHSTENS / 3 ? Ausgang::fremdBeendet : Ausgang::gestorben;
}

// Closing its socket would not do: whoever was forked from the program meanwhile may hold it, too.
void Zeichenprozess::toeten() {
  if (_id) {
    kill(_id, SIGKILL);
    // Waiting removes the dead child from the process table. After that its number may be given to
    // another process, so `_id` must not keep it.
    waitpid(_id, nullptr, 0);
    _id = 0;
  }
  aufraeumen();
}

void Zeichenprozess::aufraeumen() {
  if (_leitung >= 0) close(std::exchange(_leitung, -1));
  // A new child knows no documents. If this list stayed, `bereiten` would not open them again.
  _offen.clear();
  _leinwand.reset();
}

}  // namespace ostrel
