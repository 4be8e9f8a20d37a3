#include "engine/zeichner.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <future>
#include <thread>

#include "engine/zeichenprozess.h"
#include "grund/abbild.h"
#include "grund/nebeneinander.h"
#include "grund/speicher.h"

namespace ostrel {

void zeichnerKindEinbinden();

namespace {

constexpr int HOECHSTENS = 5;              // processes; more would lack the cores of what else the program does
constexpr size_t SEITEN_JE_PROZESS = 3;    // that it holds open (malen.cpp)
constexpr size_t PRUEFEN_JE_PROZESS = 12;  // pages at a time
constexpr size_t MB_WENN_KNAPP = 40;       // that a process may keep where memory is short
constexpr int FREMDE_HOECHSTENS = 20;      // times that somebody ends processes before we give up

using Arbeit = std::function<void(Zeichenprozess&)>;

struct Auftrag {
  VorlagePtr vorlage;
  int index;
  Arbeit arbeit;
};

// One thread for each process: they wait for it, and copy its pictures.
struct Helfer {
  Zeichenprozess prozess;
  std::condition_variable neu;
  std::optional<Auftrag> auftrag;
  std::deque<std::pair<uint64_t, int>> zuletzt;  // pages that it probably still holds open
  std::vector<uint64_t> geschlossen;             // documents that it may forget
  bool waermen = false, frei = true;
  bool ruhen = false;  // others need its memory
};

class Schar {
 public:
  Schar() {
    zeichnerKindEinbinden();
    const int anzahl = std::clamp(int(std::thread::hardware_concurrency()), 2, HOECHSTENS);
    for (int i = 0; i < anzahl; ++i) _helfer.push_back(std::make_unique<Helfer>());
    for (const auto& h : _helfer) std::thread([this, h = h.get()] { laufen(*h); }).detach();
  }

  void einreihen(BackgroundWorkerPriority prioritaet, Auftrag a) {
    const std::lock_guard wache(_schloss);
    _reihen[size_t(prioritaet)].push_back(std::move(a));
    verteilen();
  }

  void waermen() {
    const std::lock_guard wache(_schloss);
    _helfer.front()->waermen = true;
    _helfer.front()->neu.notify_one();
  }

  void geschlossen(uint64_t dokument) {
    const std::lock_guard wache(_schloss);
    for (const auto& h : _helfer) {
      h->geschlossen.push_back(dokument);
      h->neu.notify_one();
    }
  }

  std::vector<int> prozesse() const {
    std::vector<int> aus;
    for (const auto& h : _helfer)
      if (const pid_t id = h->prozess.id()) aus.push_back(id);
    return aus;
  }

 private:
  void verteilen() {
    for (size_t prioritaet = 0; prioritaet < _reihen.size(); ++prioritaet) {
      auto& reihe = _reihen[prioritaet];
      while (!reihe.empty()) {
        Helfer* h = besterFuer(reihe.front(), prioritaet == size_t(BackgroundWorkerPriority::low));
        if (!h) break;
        h->frei = false;
        h->zuletzt.emplace_front(reihe.front().vorlage->kennung, reihe.front().index);
        if (h->zuletzt.size() > SEITEN_JE_PROZESS) h->zuletzt.pop_back();
        h->auftrag = std::move(reihe.front());
        reihe.pop_front();
        h->neu.notify_one();
        if (!speicherKnapp()) continue;
        for (const auto& anderer : _helfer)
          if (anderer->frei && anderer->prozess.id()) anderer->ruhen = true, anderer->neu.notify_one();
      }
    }
  }

  // Who holds the page, else who runs already, else a new one. The last free one waits for more important work. Where
  // memory is short, one draws at a time: else the system ends them in the middle of their pages.
  Helfer* besterFuer(const Auftrag& a, bool unwichtig) const {
    if (speicherKnapp()) {
      if (std::ranges::any_of(_helfer, [](const auto& h) { return !h->frei; })) return nullptr;
      unwichtig = false;
    }
    Helfer* bester = nullptr;
    int note = -1, freie = 0;
    for (const auto& h : _helfer) {
      if (!h->frei) continue;
      ++freie;
      const bool haelt = std::ranges::find(h->zuletzt, std::pair(a.vorlage->kennung, a.index)) != h->zuletzt.end();
      const int n = haelt ? 2 : h->prozess.id() ? 1 : 0;
      if (n > note) note = n, bester = h.get();
    }
    return unwichtig && freie < 2 ? nullptr : bester;
  }

  void laufen(Helfer& h) {
    std::unique_lock wache(_schloss);
    for (;;) {
      const auto gebraucht = [&] { return h.auftrag || h.waermen || h.ruhen || !h.geschlossen.empty(); };
      if (!h.neu.wait_for(wache, std::chrono::milliseconds(Zeichner::leerlauf), gebraucht)) {
        h.zuletzt.clear();
        wache.unlock();
        h.prozess.toeten();
        wache.lock();
        h.neu.wait(wache, gebraucht);
      }
      std::optional<Auftrag> auftrag = std::exchange(h.auftrag, std::nullopt);
      const std::vector<uint64_t> weg = std::exchange(h.geschlossen, {});
      const bool waermen = std::exchange(h.waermen, false), ruhen = std::exchange(h.ruhen, false);
      wache.unlock();
      try {
        for (const uint64_t d : weg) h.prozess.vergessen(d);
        if (waermen) h.prozess.bereiten(nullptr, 0);
      } catch (const std::exception&) {  // the next work starts another
      }
      if (auftrag) auftrag->arbeit(h.prozess);
      const bool weichen = speicherKnapp() && (ruhen || h.prozess.mb() > MB_WENN_KNAPP);
      if (weichen) h.prozess.toeten();
      auftrag.reset();  // may close a document, which takes the lock
      wache.lock();
      if (weichen) h.zuletzt.clear();
      h.frei = !h.auftrag;
      verteilen();
    }
  }

  std::mutex _schloss;
  std::array<std::deque<Auftrag>, 3> _reihen;  // by priority
  std::vector<std::unique_ptr<Helfer>> _helfer;
};

Schar& schar() {
  static Schar& die = *new Schar;  // never destroyed: its threads run until the very end
  return die;
}

// Once more when the process dies: what an earlier document has spoiled in it must not count against this page.
Zeichenprozess::Ausgang versuchen(Zeichenprozess& p, Vorlage& v, const Zeichenprozess::Arbeit& a) {
  using Ausgang = Zeichenprozess::Ausgang;
  for (int gestorben = 0, fremd = 0, steht = 0;;) {
    if (a.egal()) return Ausgang::misslungen;
    Ausgang ausgang = Ausgang::fremdBeendet;  // between two works
    try {
      p.bereiten(&v, a.ziel.size());
      ausgang = p.arbeiten(v, a);
    } catch (const std::exception&) {
      p.toeten();
    }
    if (ausgang == Ausgang::fremdBeendet && ++fremd < FREMDE_HOECHSTENS) continue;
    if (ausgang == Ausgang::gestorben && ++gestorben < 2) continue;
    if (ausgang == Ausgang::steht && ++steht < 3) continue;
    return ausgang;
  }
}

bool zuAufwendig(Zeichenprozess::Ausgang a) {
  using enum Zeichenprozess::Ausgang;
  return a == zuViel || a == zuLange || a == steht;
}
bool harmlos(Zeichenprozess::Ausgang a) { return a != Zeichenprozess::Ausgang::gestorben && !zuAufwendig(a); }

Gezeichnet zeichnen(Zeichenprozess& p, Vorlage& v, const Malauftrag& a, const std::function<bool()>& egal,
                    bool ohneGrenze) {
  if (!ohneGrenze && !v.bekannt(a.index).value_or(true)) return {};
  std::vector<int> ohne;
  {
    const std::lock_guard wache(v.schloss);
    if (!ohneGrenze && v.aufwendig.contains(a.index)) return {};
    if (const auto hier = v.ohne.find(a.index); hier != v.ohne.end()) ohne = hier->second;
  }
  const size_t bytes = size_t(a.breite) * size_t(a.hoehe) * 4;
  PdfImage bild{a.breite, a.hoehe, std::shared_ptr<uint8_t[]>(new uint8_t[bytes])};
  grosseSeiten(bild.pixels.get(), bytes);
  const auto ausgang =
      versuchen(p, v, {Zeichenbotschaft::malen, a, ohne, {bild.pixels.get(), bytes}, egal, ohneGrenze});
  if (ausgang == Zeichenprozess::Ausgang::gestorben) v.merken(a.index, false);
  if (zuAufwendig(ausgang)) {  // slow to draw is not dangerous to read
    const std::lock_guard wache(v.schloss);
    v.aufwendig.insert(a.index);
  }
  if (ausgang != Zeichenprozess::Ausgang::gelungen) return {};
  v.merken(a.index, true);
  return {std::move(bild), std::move(p.schriften)};
}

// Runs f(Zeichenprozess&) with the process that suits this page.
template <class F>
auto imProzess(VorlagePtr vorlage, int index, BackgroundWorkerPriority prioritaet, F f)
    -> Aufgabe<std::invoke_result_t<F&, Zeichenprozess&>> {
  const auto p = std::make_shared<Zeichenprozess*>();
  return auswaerts([p, f = std::move(f)]() mutable { return f(**p); },
                   [=](std::function<void()> arbeit) {
                     schar().einreihen(prioritaet, {vorlage, index, [p, arbeit](Zeichenprozess& prozess) {
                                                      *p = &prozess;
                                                      arbeit();
                                                    }});
                   });
}

bool ueberlebt(Zeichenprozess& p, Vorlage& v, int index, bool halten) {
  const auto art = v.eigene ? Zeichenbotschaft::messen : Zeichenbotschaft::pruefen;
  const auto ausgang = versuchen(p, v, {art, {.index = index, .halten = halten}, {}, {}, [] { return false; }});
  const std::lock_guard wache(v.schloss);
  if (ausgang == Zeichenprozess::Ausgang::gelungen) v.masse[index] = p.mass;
  if (harmlos(ausgang)) v.fehlende.insert(v.fehlende.end(), p.schriften.begin(), p.schriften.end());
  const bool zeit = ausgang == Zeichenprozess::Ausgang::zuLange || ausgang == Zeichenprozess::Ausgang::steht;
  if (!v.eigene && !zeit) v.harmlos[index] = harmlos(ausgang);  // time that ran out is tried again
  return v.eigene || harmlos(ausgang);
}

// The first page stays open there: it is the one that is wanted next.
Aufgabe<bool> inEinemProzess(VorlagePtr vorlage, std::vector<int> indizes) {
  return imProzess(vorlage, indizes.front(), BackgroundWorkerPriority::high, [=](Zeichenprozess& p) {
    bool alle = true;
    for (const int i : indizes) alle &= ueberlebt(p, *vorlage, i, i == indizes.front());
    return alle;
  });
}

// Many are shared out among the processes.
Aufgabe<bool> inProzessen(VorlagePtr vorlage, std::vector<int> indizes) {
  if (vorlage->daten.empty()) co_return true;
  const int teile = int((indizes.size() + PRUEFEN_JE_PROZESS - 1) / PRUEFEN_JE_PROZESS);
  bool alle = true;
  co_await nebeneinander(teile, teile, [&](int i) -> Aufgabe<> {
    const size_t ab = size_t(i) * PRUEFEN_JE_PROZESS, bis = std::min(ab + PRUEFEN_JE_PROZESS, indizes.size());
    const std::vector<int> teil(indizes.begin() + long(ab), indizes.begin() + long(bis));
    if (!co_await inEinemProzess(vorlage, teil)) alle = false;
  });
  co_return alle;
}

uint64_t naechsteKennung() {
  static std::atomic<uint64_t> letzte = 0;
  return ++letzte;
}

}  // namespace

Vorlage::Vorlage(Bytes daten, std::optional<std::string> kennwort, bool eigene)
    : kennung(naechsteKennung()), daten(std::move(daten)), kennwort(std::move(kennwort)), eigene(eigene) {}

Vorlage::~Vorlage() { schar().geschlossen(kennung); }

std::optional<bool> Vorlage::bekannt(int index) {
  const std::lock_guard wache(schloss);
  const auto da = harmlos.find(index);
  return da == harmlos.end() ? std::nullopt : std::optional(da->second);
}

void Vorlage::merken(int index, bool gut) {
  const std::lock_guard wache(schloss);
  harmlos[index] = gut;
}

std::optional<Seitenmass> Vorlage::mass(int index) {
  const std::lock_guard wache(schloss);
  const auto da = masse.find(index);
  return da == masse.end() ? std::nullopt : std::optional(da->second);
}

std::vector<int> Vorlage::entfernte(int index) {
  const std::lock_guard wache(schloss);
  const auto hier = ohne.find(index);
  return hier == ohne.end() ? std::vector<int>() : hier->second;
}

std::vector<PdfFontQuery> Vorlage::fehlendeNehmen() {
  const std::lock_guard wache(schloss);
  return std::exchange(fehlende, {});
}

Aufgabe<Gezeichnet> Zeichner::malen(VorlagePtr vorlage, Malauftrag auftrag,
                                    std::optional<PdfPageRenderCancellationToken> abbruch,
                                    BackgroundWorkerPriority prioritaet, bool ohneGrenze) {
  return imProzess(vorlage, auftrag.index, prioritaet, [=](Zeichenprozess& p) {
    return zeichnen(
        p, *vorlage, auftrag, [&] { return abbruch && abbruch->cancelled(); }, ohneGrenze);
  });
}

Aufgabe<bool> Zeichner::oeffnen(VorlagePtr vorlage) {
  if (vorlage->daten.empty()) co_return true;
  co_return co_await imProzess(vorlage, 0, BackgroundWorkerPriority::high, [=](Zeichenprozess& p) {
    return harmlos(versuchen(p, *vorlage, {Zeichenbotschaft::bereit, {}, {}, {}, [] { return false; }}));
  });
}

Aufgabe<bool> Zeichner::pruefen(VorlagePtr vorlage, std::vector<int> indizes) {
  bool alle = true;
  std::erase_if(indizes, [&](int i) {
    const auto schon = vorlage->bekannt(i);
    alle = alle && schon.value_or(true);
    return schon || vorlage->eigene;
  });
  co_return co_await inProzessen(vorlage, std::move(indizes)) && alle;
}

Aufgabe<bool> Zeichner::messen(VorlagePtr vorlage, std::vector<int> indizes) {
  std::erase_if(indizes, [&](int i) { return vorlage->mass(i) || !vorlage->bekannt(i).value_or(true); });
  co_return co_await inProzessen(vorlage, std::move(indizes));
}

static bool jetzt(const VorlagePtr& vorlage, int index, const std::function<bool(Zeichenprozess&)>& f) {
  std::promise<bool> gut;
  schar().einreihen(BackgroundWorkerPriority::high, {vorlage, index, [&](Zeichenprozess& p) { gut.set_value(f(p)); }});
  return gut.get_future().get();
}

bool Zeichner::jetztPruefen(const VorlagePtr& vorlage, int index) {
  if (const auto schon = vorlage->bekannt(index)) return *schon;
  if (vorlage->eigene || vorlage->daten.empty()) return true;
  return jetzt(vorlage, index, [&](Zeichenprozess& p) { return ueberlebt(p, *vorlage, index, false); });
}

bool Zeichner::jetztZeichnen(const Bytes& pdf, int teiler) {
  const auto vorlage = std::make_shared<Vorlage>(DateiAbbild::geteilt(pdf), std::nullopt);
  return jetzt(vorlage, 0, [&](Zeichenprozess& p) {
    const Malauftrag klein{.breite = 1, .hoehe = 1, .ganzBreit = 1, .ganzHoch = 1};
    return harmlos(
        versuchen(p, *vorlage, {Zeichenbotschaft::malen, klein, {}, {}, [] { return false; }, false, teiler}));
  });
}

void Zeichner::waermen() { schar().waermen(); }
std::vector<int> Zeichner::prozesse() { return schar().prozesse(); }

}  // namespace ostrel
