// The drawing process: this program, started again with a switch of its own. It turns off before `main`, so that every
// program that draws pages can be one, tests too. Nothing here may need a global object that is made at the start.
#include <fcntl.h>
#include <fontconfig/fontconfig.h>
#include <malloc.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/pdfium_griffe.h"
#include "engine/schriften.h"
#include "engine/zeichner_botschaft.h"

namespace ostrel {

void zeichnerKindEinbinden() {}  // is called, so that the linker keeps this file

namespace {

constexpr int LEITUNG = 3;
constexpr int TRIMMEN_NACH_MS = 100;  // giving memory back must keep no page waiting
constexpr size_t STUECK = 256 << 10;  // of the canvas that gets its memory while nobody asks for anything

struct OffenesDokument {
  // `kennwoerter`: as typed, and as it ought to be typed.
  OffenesDokument(const void* daten, size_t laenge, std::vector<std::string> kennwoerter)
      : daten(daten), laenge(laenge), kennwoerter(std::move(kennwoerter)) {
    oeffnen();
  }
  OffenesDokument(const OffenesDokument&) = delete;
  ~OffenesDokument() {
    schliessen();
    munmap(const_cast<void*>(daten), laenge);
  }
  // Each page that is read leaves its pictures in PDFium's document: whoever reads all of a large one starts afresh now
  // and then.
  void gelesen() {
    constexpr size_t viel = 64 << 20;
    _gelesen += laenge / size_t(std::max(1, FPDF_GetPageCount(dokument.get())));
    if (_gelesen < viel) return;
    schliessen();
    bereinigt.clear();
    oeffnen();
    _gelesen = 0;
  }
  const void* daten;
  size_t laenge;
  DokumentGriff dokument;
  std::unique_ptr<FormularGriff> formular;
  std::set<int> bereinigt;  // pages without the annotations to leave out

 private:
  void oeffnen() {
    if (kennwoerter.empty()) dokument.reset(FPDF_LoadMemDocument64(daten, laenge, nullptr));
    for (const std::string& k : kennwoerter)
      if (!dokument) dokument.reset(FPDF_LoadMemDocument64(daten, laenge, k.c_str()));
    if (!dokument) return;
    formular = std::make_unique<FormularGriff>(dokument.get());
    FPDF_GetPageCount(dokument.get());  // as the program will do
  }
  void schliessen() {
    gehalteneSeitenFreigeben(dokument.get());
    formular.reset();
    dokument.reset();
  }
  const std::vector<std::string> kennwoerter;
  size_t _gelesen = 0;
};

struct Botschaft : Zeichenbotschaft {
  std::string dahinter;
  int fd = -1;
};

// Ends the process when the program has gone.
Botschaft empfangen() {
  static char puffer[1 << 18];
  iovec io{puffer, sizeof puffer};
  alignas(cmsghdr) char neben[CMSG_SPACE(sizeof(int))];
  msghdr m{};
  m.msg_iov = &io, m.msg_iovlen = 1, m.msg_control = neben, m.msg_controllen = sizeof neben;
  const ssize_t n = recvmsg(LEITUNG, &m, MSG_CMSG_CLOEXEC);
  if (n < ssize_t{sizeof(Zeichenbotschaft)}) _exit(0);
  Botschaft b;
  std::memcpy(static_cast<Zeichenbotschaft*>(&b), puffer, sizeof(Zeichenbotschaft));
  b.dahinter.assign(puffer + sizeof(Zeichenbotschaft), puffer + n);
  if (const cmsghdr* c = CMSG_FIRSTHDR(&m); c && c->cmsg_type == SCM_RIGHTS)
    std::memcpy(&b.fd, CMSG_DATA(c), sizeof b.fd);
  return b;
}

void antworten(bool gelungen, const Seitenmass& mass = {}) {
  std::string paket(sizeof(Zeichenantwort), '\0');
  Zeichenantwort antwort{.gelungen = gelungen, .mass = mass};
  for (const PdfFontQuery& f : getAndClearMissingFonts()) {
    if (++antwort.schriften > SCHRIFTEN_HOECHSTENS) break;
    Schriftbotschaft s{f.weight, f.italic, f.charset, f.pitchFamily, {}};
    f.face.copy(s.face, sizeof s.face - 1);
    paket.append(reinterpret_cast<const char*>(&s), sizeof s);
  }
  antwort.schriften = std::min(antwort.schriften, SCHRIFTEN_HOECHSTENS);
  std::memcpy(paket.data(), &antwort, sizeof antwort);
  if (send(LEITUNG, paket.data(), paket.size(), MSG_NOSIGNAL) < 0) _exit(0);
}

bool ruhtFuer(int ms) {
  pollfd p{LEITUNG, POLLIN, 0};
  return poll(&p, 1, ms) == 0;
}

char* eingeblendet(const Botschaft& b, int rechte, int art) {
  void* adresse = mmap(nullptr, b.laenge, rechte, art, b.fd, 0);
  close(b.fd);
  if (adresse == MAP_FAILED) _exit(3);
  return static_cast<char*>(adresse);
}

class Zeichnerei {
 public:
  [[noreturn]] void laufen() {
    for (;;) {
      while (_kalt < _laenge && ruhtFuer(0)) {
        const size_t stueck = std::min(STUECK, _laenge - _kalt);
        madvise(_leinwand + _kalt, stueck, MADV_POPULATE_WRITE);
        _kalt += stueck;
      }
      if (!_schriften && ruhtFuer(0)) _schriften = FcInit();  // the list of fonts, while the program starts
      if (_geschlossen && ruhtFuer(TRIMMEN_NACH_MS)) {
        malloc_trim(0);
        _geschlossen = false;
      }
      const Botschaft b = empfangen();
      switch (b.art) {
        case Zeichenbotschaft::oeffnen:
          oeffnen(b);
          break;
        case Zeichenbotschaft::schliessen:
          _offene.erase(b.dokument);
          _geschlossen = true;
          break;
        case Zeichenbotschaft::leinwand:
          if (_leinwand) munmap(_leinwand, _laenge);
          _leinwand = eingeblendet(b, PROT_READ | PROT_WRITE, MAP_SHARED);
          _laenge = b.laenge;
          _kalt = 0;
          break;
        case Zeichenbotschaft::bereit:
          antworten(true);
          break;
        case Zeichenbotschaft::pruefen:
        case Zeichenbotschaft::messen: {
          const auto mass = b.art == Zeichenbotschaft::pruefen ? pruefen(b) : messen(b);
          antworten(mass.has_value(), mass.value_or(Seitenmass{}));
          break;
        }
        case Zeichenbotschaft::malen: {
          const bool gemalt = malen(b);
          antworten(gemalt);
          break;
        }
      }
    }
  }

 private:
  void oeffnen(const Botschaft& b) {
    const char* daten = eingeblendet(b, PROT_READ, MAP_SHARED);
    std::vector<std::string> kennwoerter;
    for (const char* k = b.dahinter.c_str(); b.kennwort && kennwoerter.size() < 2; k += std::strlen(k) + 1)
      kennwoerter.emplace_back(k);
    _offene[b.dokument] = std::make_unique<OffenesDokument>(daten, b.laenge, std::move(kennwoerter));
  }

  // Does what the program's own PDFium will do with the page when it reads, shows or saves it.
  std::optional<Seitenmass> pruefen(const Botschaft& b) {
    OffenesDokument& o = *_offene.at(b.dokument);
    if (o.dokument) o.gelesen();
    const FPDF_DOCUMENT d = o.dokument.get();
    if (!d) return std::nullopt;
    if (b.auftrag.index == 0)
      for (int i = 0, n = FPDF_GetPageCount(d); i < n; ++i) FPDF_GetPageLabel(d, i, nullptr, 0);
    const DokumentGriff neu(FPDF_CreateNewDocument());
    FPDF_ImportPagesByIndex(neu.get(), d, &b.auftrag.index, 1, 0);
    return messen(b);
  }

  std::optional<Seitenmass> messen(const Botschaft& b) {
    const FPDF_DOCUMENT d = _offene.at(b.dokument)->dokument.get();
    return d ? seiteLadenUndMessen(d, b.auftrag.index, b.auftrag.halten) : std::nullopt;
  }

  bool malen(const Botschaft& b) {
    OffenesDokument& o = *_offene.at(b.dokument);
    const FPDF_DOCUMENT d = o.dokument.get();
    if (!d) return false;
    if (!b.dahinter.empty() && o.bereinigt.insert(b.auftrag.index).second) bereinigen(d, b);
    static Leinwandkopf* kopf;
    kopf = reinterpret_cast<Leinwandkopf*>(_leinwand);
    return ostrel::malen(d, o.formular->get(), b.auftrag, reinterpret_cast<uint8_t*>(_leinwand) + LEINWAND_KOPF,
                         [](IFSDK_PAUSE*) { return kopf->abbrechen.load(std::memory_order_relaxed); });
  }

  static void bereinigen(FPDF_DOCUMENT d, const Botschaft& b) {
    gehalteneSeitenFreigeben(d);
    const SeitenGriff seite(FPDF_LoadPage(d, b.auftrag.index));
    std::vector<int> stellen(b.dahinter.size() / sizeof(int));
    std::memcpy(stellen.data(), b.dahinter.data(), stellen.size() * sizeof(int));
    for (const int stelle : stellen) FPDFPage_RemoveAnnot(seite.get(), stelle);  // from the last place to the first
  }

  std::map<uint64_t, std::unique_ptr<OffenesDokument>> _offene;
  char* _leinwand = nullptr;
  size_t _laenge = 0;
  size_t _kalt = 0;  // from here on the canvas has no memory yet
  bool _schriften = false;
  bool _geschlossen = false;  // a document, since the last tidying up
};

[[noreturn]] void zeichnerHaupt() {
  prctl(PR_SET_PDEATHSIG, SIGKILL);  // when the thread that started us ends: it lives as long as the program
  prctl(PR_SET_NAME, "ostrel-zeichner");
  if (const int fd = open("/proc/self/oom_score_adj", O_WRONLY); fd >= 0) {
    // When memory runs out, the system ends us and not the program with its documents.
    [[maybe_unused]] const ssize_t n = write(fd, "800", 3);
    close(fd);
  }
  const rlimit kein{0, 0};
  setrlimit(RLIMIT_CORE, &kein);
  close_range(LEITUNG + 1, ~0u, 0);
  mallopt(M_ARENA_MAX, 1);
  mallopt(M_TRIM_THRESHOLD, 4 << 20);
  pdfiumLaden();
  FPDF_InitLibrary();
  schriftMelderEinrichten();
  nurZeichnen = true;
  (new Zeichnerei)->laufen();
}

__attribute__((constructor)) void weiche(int anzahl, char** argumente, char**) {
  if (anzahl == 2 && !std::strcmp(argumente[1], ZEICHNER_SCHALTER)) zeichnerHaupt();
}

}  // namespace
}  // namespace ostrel
