// Pages that were divided or got another size: links and bookmarks lead to the sheet that shows their place now, and
// to that place on it.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "data/pdf_roh/datei/pdf_wert.h"
#include "grund/geometrie.h"

namespace ostrel {

// What a new size does to places on a page, in the file's own coordinates: they are scaled, then moved.
struct Verlegung {
  double faktor = 1, dx = 0, dy = 0;

  double x(double wert) const { return wert * faktor + dx; }
  double y(double wert) const { return wert * faktor + dy; }
  PdfRechteck von(const PdfRechteck& r) const { return {x(r.links), y(r.unten), x(r.rechts), y(r.oben)}; }
  Verlegung dann(const Verlegung& v) const { return {faktor * v.faktor, v.x(dx), v.y(dy)}; }
  Verlegung zurueck() const { return {1 / faktor, -dx / faktor, -dy / faktor}; }

  bool operator==(const Verlegung&) const = default;
};

// Where a destination leads on its page, as far as it says so.
struct Zielort {
  std::optional<double> links{}, oben{};
};
// `angaben`: the destination without its page, as [/XYZ left top zoom].
Zielort zielort(const std::vector<PdfWert>& angaben);
void zielVerlegen(std::vector<PdfWert>& angaben, const Verlegung& v);

// The area that shows the place, or the nearest one. There is at least one.
size_t flaecheBei(const std::vector<PdfRechteck>& flaechen, const Zielort& ort);

struct Seitenteil {
  int64_t kennung = 0;    // see SeitenKennungen
  PdfRechteck flaeche{};  // on the page as it was at first, in the file's coordinates
  Verlegung verlegung{};  // from there to this sheet
};

struct Seitenteile {
  std::map<int64_t, std::vector<Seitenteil>> nachSeite{};  // by the number of the whole page

  Seitenteil bei(int64_t kennung, const Zielort& ort) const;  // the whole page when nothing of the kind happened to it
};

}  // namespace ostrel
