// Bookmarks as a tree: they are one flat list in which deeper items belong to the item before them. `tiefe` answers an
// item's level. Beside it the clipboard for bookmarks.
#pragma once
#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "data/modell/lesezeichen/lesezeichen.h"

namespace ostrel {

// Just behind the item and everything below it.
template <class T, class Tiefe>
size_t teilbaumEnde(const std::vector<T>& liste, size_t ort, Tiefe tiefe) {
  const int eigene = tiefe(liste[ort]);
  size_t ende = ort + 1;
  while (ende < liste.size() && tiefe(liste[ende]) > eigene) ++ende;
  return ende;
}

template <class T, class Tiefe>
std::vector<T> mitUnterpunktenLoeschen(std::vector<T> liste, size_t ort, Tiefe tiefe) {
  const size_t ende = teilbaumEnde(liste, ort, tiefe);
  liste.erase(liste.begin() + ort, liste.begin() + ende);
  return liste;
}

template <class T, class Tiefe>
std::vector<T> nurUnterpunkteLoeschen(std::vector<T> liste, size_t ort, Tiefe tiefe) {
  const size_t ende = teilbaumEnde(liste, ort, tiefe);
  liste.erase(liste.begin() + ort + 1, liste.begin() + ende);
  return liste;
}

// What was below the item moves up one level. `mitTiefe` answers a copy of an item with another level.
template <class T, class Tiefe, class MitTiefe>
std::vector<T> ohneUnterpunkteLoeschen(std::vector<T> liste, size_t ort, Tiefe tiefe, MitTiefe mitTiefe) {
  const size_t ende = teilbaumEnde(liste, ort, tiefe);
  for (size_t i = ort + 1; i < ende; ++i) liste[i] = mitTiefe(liste[i], tiefe(liste[i]) - 1);
  liste.erase(liste.begin() + ort);
  return liste;
}

// Sorts the children of every item; each keeps its own subtree behind it.
template <class T, class Tiefe, class Kleiner>
std::vector<T> geschwisterSortieren(const std::vector<T>& liste, Tiefe tiefe, Kleiner kleiner) {
  // Children by the index of their parent; the last entry is the root.
  const size_t wurzel = liste.size();
  std::vector<std::vector<size_t>> kinder(liste.size() + 1);
  std::vector<size_t> weg{wurzel};
  for (size_t i = 0; i < liste.size(); ++i) {
    while (weg.size() > 1 && tiefe(liste[weg.back()]) >= tiefe(liste[i])) weg.pop_back();
    kinder[weg.back()].push_back(i);
    weg.push_back(i);
  }
  for (auto& k : kinder) {
    std::sort(k.begin(), k.end(), [&](size_t a, size_t b) {
      return kleiner(liste[a], liste[b]) || (a < b && !kleiner(liste[b], liste[a]));
    });
  }

  std::vector<T> aus;
  aus.reserve(liste.size());
  std::vector<size_t> offen(kinder[wurzel].rbegin(), kinder[wurzel].rend());
  while (!offen.empty()) {
    const size_t i = offen.back();
    offen.pop_back();
    aus.push_back(liste[i]);
    offen.insert(offen.end(), kinder[i].rbegin(), kinder[i].rend());
  }
  return aus;
}

// Copied bookmarks. They can only be pasted into the document that they come from, because they point to its pages.
class LesezeichenAblage {
 public:
  static LesezeichenAblage& instanz() {
    static LesezeichenAblage ablage;
    return ablage;
  }

  void setzen(std::vector<Lesezeichen> liste, const std::shared_ptr<const void>& dokument) {
    _liste = std::move(liste);
    _dokument = dokument;
  }
  bool leer() const { return _liste.empty(); }
  // Empty when the clipboard is, or when the bookmarks belong to another document.
  std::vector<Lesezeichen> fuer(const std::shared_ptr<const void>& dokument) const {
    return dokument && _dokument.lock() == dokument ? _liste : std::vector<Lesezeichen>();
  }

 private:
  std::vector<Lesezeichen> _liste;
  std::weak_ptr<const void> _dokument;
};

}  // namespace ostrel
