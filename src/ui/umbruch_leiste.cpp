/*
 * Lays out a flat list of children as blocks that flow into rows. `UmbruchLeiste` joins the blocks
 * into one child list and keeps only their sizes, and the element walks both in step. `fluss` does
 * the flowing for measuring and for placing alike, so the height asked for matches the rows later
 * drawn. Placing also collects the separator positions that `malen` paints.
 */
#include "ui/umbruch_leiste.h"

#include <cairo.h>

#include <algorithm>

#include "oberflaeche/element.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr int LUECKE = 0, BLOCK_LUECKE = 9, ZEILEN_LUECKE = 4, STRICH = 20;

struct LeistenArt {
  // The sizes must add up to the number of children, since they are used as running indices into
  // `kinder`.
  std::vector<size_t> bloecke;  // how many children each has
  std::function<void(int, int)> gemessen;
};

class LeistenElement : public ElementMit<LeistenElement, LeistenArt> {
 public:
  void anwenden(const LeistenArt* alt) override {
    // Only a change in the block sizes asks for a new layout here; a new callback alone does not.
    if (alt && alt->bloecke != art().bloecke) neuOrdnen();
  }
  Masse messen(bool breite, int fuer) override {
    if (!breite) {
      // Without a given width, a huge one keeps everything in one row.
      const int h = fluss(fuer < 0 ? 1 << 20 : fuer, false);
      return {h, h};
    }
    Masse m{.nat = einzeilig()};
    // Blocks may break inside, so the widest single child sets the minimum.
    for (const auto& k : kinder) m.min = std::max(m.min, mass(*k, true).nat);
    return m;
  }
  void anordnen(int b, int) override {
    fluss(b, true);
    // Reported after placing, with the one-row width and the room really given.
    if (art().gemessen) art().gemessen(einzeilig(), b);
  }

  void malen(cairo_t* c, double, double) override {
    Thema::nehmen(c, Farbrolle::umrissBlass);
    for (const auto& [x, y] : _striche) cairo_rectangle(c, x, y, 1, STRICH);
    cairo_fill(c);
  }

 private:
  int einzeilig() {
    int b = 0;
    size_t i = 0;
    // `std::exchange` passes the block's first index and moves `i` on to the next block.
    for (const size_t n : art().bloecke) b += (b ? BLOCK_LUECKE : 0) + blockBreite(std::exchange(i, i + n), n);
    return b;
  }

  int blockBreite(size_t von, size_t n) {
    int b = 0;
    for (size_t i = von; i < von + n; ++i) b += mass(*kinder[i], true).nat + (i > von ? LUECKE : 0);
    return b;
  }

  int fluss(int b, bool legenJetzt) {
    int x = 0, y = 0, hoehe = 0;
    for (const auto& k : kinder) hoehe = std::max(hoehe, mass(*k, false).nat);
    if (legenJetzt) _striche.clear();
    const auto neueZeile = [&] { x = 0, y += hoehe + ZEILEN_LUECKE; };
    size_t i = 0;
    for (const size_t n : art().bloecke) {
      if (x > 0) {
        // Example with b = 200, x = 120 and a block of 80: 120 + 9 + 80 = 209, so it starts a new
        // row and gets no line.
        if (x + BLOCK_LUECKE + blockBreite(i, n) > b) {
          neueZeile();
        } else {
          // The line stands in the middle of the gap: with x = 120 at 124, since 9 / 2 is 4.
          if (legenJetzt) _striche.emplace_back(x + BLOCK_LUECKE / 2, y + (hoehe - STRICH) / 2);
          x += BLOCK_LUECKE;
        }
      }
      for (const size_t ende = i + n; i < ende; ++i) {
        const int breite = mass(*kinder[i], true).nat;
        // Breaks inside a block that is wider than a row. The test for x > 0 keeps an oversized
        // child from leaving an empty row before it.
        if (x > 0 && x + breite > b) neueZeile();
        const int h = mass(*kinder[i], false, breite).nat;
        // Centred in the row; a child wider than the bar is cut to its width.
        if (legenJetzt) legen(*kinder[i], x, y + (hoehe - h) / 2, std::min(breite, b), h);
        x += breite + LUECKE;
      }
      x -= LUECKE;
    }
    return y + hoehe;
  }

  std::vector<std::pair<int, int>> _striche;
};

}  // namespace

Knoten UmbruchLeiste(std::vector<Kinder> bloecke, std::function<void(int, int)> gemessen) {
  LeistenArt art{.gemessen = std::move(gemessen)};
  Kinder alle;
  for (Kinder& b : bloecke) {
    // An empty block would otherwise add a gap and a line with nothing beside it.
    if (b.empty()) continue;
    art.bloecke.push_back(b.size());
    alle.dazu(std::move(b));
  }
  return knoten<LeistenElement>(std::move(art), std::move(alle));
}

}  // namespace ostrel
