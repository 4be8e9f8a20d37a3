/*
 * Runs functions on GLib's default main loop, from a queue that any thread fills through `spaeter`
 * and from a table of delays that `in` fills. One idle source empties the queue in batches, and
 * one timeout is kept set to the earliest delay. During the start `vertreten` empties the queue on
 * its own thread until `uebernehmen` takes over. `_schloss` guards the queue, its flags and the
 * task count; the table and the clock have no lock and belong to the loop's thread.
 */
#include "grund/schleife.h"

#include <glib.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "grund/fehler.h"

namespace ostrel {

Schleife& Schleife::instanz() {
  static auto* schleife = new Schleife;  // outlives worker threads that still hand over results at exit
  return *schleife;
}

void Schleife::spaeter(std::function<void()> f) {
  std::lock_guard wache(_schloss);
  _schlange.push_back(std::move(f));
  if (_vertreten) {
    _klingel.notify_one();
  } else {
    wecken();
  }
}

void Schleife::wecken() {
  if (std::exchange(_geweckt, true)) return;
  g_idle_add_full(
      G_PRIORITY_DEFAULT,
      [](gpointer) -> gboolean {
        instanz().leeren();
        return G_SOURCE_REMOVE;
      },
      nullptr, nullptr);
}

void Schleife::leeren() {
  std::deque<std::function<void()>> liste;
  {
    // Taking the queue and clearing `_geweckt` belong under one lock, else an entry made in
    // between would count as announced and lie there. The functions run unlocked, since they may
    // call `spaeter` themselves.
    std::lock_guard wache(_schloss);
    liste.swap(_schlange);
    _geweckt = false;
  }
  for (auto& f : liste) {
    geschuetzt(f);
    f = nullptr;  // what it captured is released at once, not at the end of the batch
  }
}

void Schleife::vertreten(const std::function<void()>& f) {
  std::unique_lock wache(_schloss);
  _vertreten = true;
  wache.unlock();
  geschuetzt(f);
  wache.lock();
  while (!_abgeloest) {
    _klingel.wait(wache, [this] { return _abgeloest || !_schlange.empty(); });
    if (_schlange.empty()) continue;
    wache.unlock();
    leeren();
    wache.lock();
  }
  _vertreten = _abgeloest = false;
  _klingel.notify_all();
}

void Schleife::uebernehmen() {
  std::unique_lock wache(_schloss);
  _abgeloest = true;
  _klingel.notify_all();
  // Comes back only when `vertreten` has ended its batch and cleared the flag; with no `vertreten`
  // running or to come, this waits for ever.
  _klingel.wait(wache, [this] { return !_abgeloest; });
  // Entries made since the last batch only rang the bell and have no idle source yet.
  if (!_schlange.empty()) wecken();
}

double Schleife::jetzt() const { return _kuenstlich ? _zeit : double(g_get_monotonic_time()) / 1000.0; }

int Schleife::in(int ms, std::function<void()> f) {
  _termine[++_letzteNr] = {jetzt() + ms, std::move(f)};
  uhrStellen();
  return _letzteNr;
}

void Schleife::weg(int id) { _termine.erase(id); }

void Schleife::uhrStellen() {
  if (_uhrQuelle) g_source_remove(std::exchange(_uhrQuelle, 0));
  if (_kuenstlich || _termine.empty()) return;
  double naechster = _termine.begin()->second.faellig;
  for (const auto& [id, t] : _termine) naechster = std::min(naechster, t.faellig);
  const double rest = std::clamp(naechster - jetzt(), 0.0, 1e9);
  // Rounded up, 12.3 ms to 13: a timer that fires early would find nothing due and have to be set
  // again.
  _uhrQuelle = g_timeout_add(
      guint(rest + 0.999),
      [](gpointer) -> gboolean {
        // Cleared before the callbacks run, since one of them may call `in` and set a new source
        // whose number must stay.
        instanz()._uhrQuelle = 0;
        instanz().faelligesTun();
        return G_SOURCE_REMOVE;
      },
      nullptr);
}

void Schleife::faelligesTun() {
  std::vector<std::pair<double, int>> faellig;
  for (const auto& [id, t] : _termine)
    if (t.faellig <= jetzt()) faellig.emplace_back(t.faellig, id);
  std::sort(faellig.begin(), faellig.end());
  for (const auto& [zeit, id] : faellig) {
    const auto it = _termine.find(id);  // an earlier one may have removed it
    if (it == _termine.end()) continue;
    const auto f = std::move(it->second.f);
    _termine.erase(it);
    geschuetzt(f);
  }
  uhrStellen();
}

void Schleife::kuenstlicheUhrSetzen(bool an) {
  if (an == _kuenstlich) return;
  const double vorher = jetzt();
  _zeit = vorher;
  _kuenstlich = an;
  // Keeps what is left of each delay: on leaving the artificial clock, one due in 500 ms is still
  // due in 500 ms.
  for (auto& [id, t] : _termine) t.faellig += jetzt() - vorher;
  uhrStellen();
}

void Schleife::zeitVor(int ms) {
  const double ziel = _zeit + ms;
  for (;;) {
    // Looked up anew each round, as callbacks add delays: an `in(100)` that calls `in(50)` runs at
    // 100 and 150 within `zeitVor(200)`.
    const auto it = std::min_element(_termine.begin(), _termine.end(),
                                     [](const auto& a, const auto& b) { return a.second.faellig < b.second.faellig; });
    if (it == _termine.end() || it->second.faellig > ziel) break;
    _zeit = std::max(_zeit, it->second.faellig);
    const auto f = std::move(it->second.f);
    _termine.erase(it);
    geschuetzt(f);
    laufenBis([this] { return ruhig(); }, 10000);
  }
  _zeit = ziel;
}

bool Schleife::ruhig() const {
  std::lock_guard wache(_schloss);
  // `bildAussteht` is asked with the lock held, so it must not call `spaeter` or `ruhig`.
  return _schlange.empty() && _arbeit == 0 && !(bildAussteht && bildAussteht());
}

void Schleife::arbeitBeginnt() {
  std::lock_guard wache(_schloss);
  ++_arbeit;
}

void Schleife::arbeitEndet() {
  std::lock_guard wache(_schloss);
  --_arbeit;
}

bool Schleife::laufenBis(const std::function<bool()>& fertig, int ms) {
  const gint64 ende = g_get_monotonic_time() + gint64{ms} * 1000;
  // A timeout keeps the loop from sleeping past the limit when nothing else wakes it.
  const guint wecker = g_timeout_add(
      5, [](gpointer) -> gboolean { return G_SOURCE_CONTINUE; }, nullptr);
  bool ja = fertig();
  while (!ja && g_get_monotonic_time() < ende) {
    g_main_context_iteration(nullptr, TRUE);
    ja = fertig();
  }
  g_source_remove(wecker);
  return ja;
}

void ausnahmeMelden(const char* quelle) {
  std::string text = "?";
  try {
    // Throws the current exception again to learn its type; outside a catch block this would end
    // the program.
    throw;
  } catch (const std::exception& e) {
    text = e.what();
  } catch (const Abgebrochen&) {
    return;
  } catch (...) {
  }
  const auto& melden = Schleife::instanz().unbehandelt;
  if (melden) {
    melden(quelle, text);
  } else {
    g_printerr("%s: %s\n", quelle, text.c_str());
  }
}

}  // namespace ostrel
