// What people think of a comment, of this program or another: the last verdict counts, earlier ones stay beside it.
#pragma once
#include <algorithm>
#include <chrono>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

// Files keep whole seconds, and some no time at all.
inline bool dasselbe(const Urteil& a, const Urteil& b) {
  using namespace std::chrono_literals;
  return a.status == b.status && a.autor == b.autor &&
         (!a.zeit || !b.zeit || (*a.zeit - *b.zeit < 1s && *b.zeit - *a.zeit < 1s));
}

// All of them, the one that counts at the end.
template <class Kommentar>
std::vector<Urteil> urteile(const Kommentar& k, bool hier = false) {
  std::vector<Urteil> aus = k.fruehereUrteile;
  if (k.status != KommentarStatus::keiner || k.statusZeit)
    aus.push_back({k.status, k.statusAutor.empty() ? k.autor : k.statusAutor, k.statusZeit, hier});
  return aus;
}

// From now on this one counts. Who changes his mind has no two opinions; `hier`: the last one was written here.
template <class Kommentar>
void beurteilen(Kommentar& k, Urteil neu, bool hier = false) {
  using namespace std::chrono_literals;
  // The clock of a colleague may be ahead: whoever reads the file takes the last one by its time.
  if (neu.zeit && k.statusZeit) neu.zeit = std::max(*neu.zeit, *k.statusZeit + 1s);
  std::vector<Urteil> vorher = urteile(k, hier);
  if (vorher.size() > k.fruehereUrteile.size() && vorher.back().autor == neu.autor) vorher.pop_back();
  std::erase_if(vorher, [&](const Urteil& u) { return u.hier && u.autor == neu.autor; });
  k.fruehereUrteile = std::move(vorher);
  k.status = neu.status;
  k.statusAutor = std::move(neu.autor);
  k.statusZeit = neu.zeit;
}

// As if nobody had said a word about it.
inline void unbeurteilt(AnmerkungsDaten& k) {
  k.status = KommentarStatus::keiner;
  k.statusAutor.clear();
  k.statusZeit.reset();
  k.fruehereUrteile.clear();
}

}  // namespace ostrel
