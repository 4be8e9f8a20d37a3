/*
 * Keeps the list of changes to a text up to date as it is typed. `von` and `bis` of an entry count
 * in the old text, so entries beside a new change stay as they are, and only the new one is
 * converted back through the shifts before it.
 */
#include "data/modell/text/texteingaben.h"

#include <algorithm>

namespace ostrel {

Texteingaben eingegeben(const Texteingaben& bisher, std::u32string_view vorher, std::u32string_view nachher,
                        size_t cursor) {
  if (vorher == nachher) return bisher;
  const size_t kurz = std::min(vorher.size(), nachher.size());
  // The end is compared first, and only behind the cursor, to place a change among equal letters:
  // "aa" to "aaa" is an insertion at 0 with the cursor at 1, but at 2 with the cursor at 3.
  const size_t dahinter = std::min(kurz, nachher.size() - std::min(cursor, nachher.size()));
  size_t vorn = 0, hinten = 0;
  while (hinten < dahinter && vorher[vorher.size() - 1 - hinten] == nachher[nachher.size() - 1 - hinten]) ++hinten;
  while (vorn < kurz - hinten && vorher[vorn] == nachher[vorn]) ++vorn;

  // What was changed there or beside it already becomes one with it.
  const long von = long(vorn), bis = long(vorher.size() - hinten);
  long anfang = von, ende = bis;    // in `vorher`
  long altVon = von, altBis = bis;  // in the old text
  long laenger = 0;                 // by the changes so far
  size_t ort = 0;                   // of the new one among them
  Texteingaben aus;
  for (const Texteingabe& e : bisher) {
    const long hier = long(e.von) + laenger, dort = hier + long(e.neu);
    const long danach = laenger + long(e.neu) - long(e.bis - e.von);
    // Strictly less: a change that merely touches the new one is merged.
    if (dort < von) {
      altVon = von - danach;
      altBis = bis - danach;
      ort = aus.size() + 1;
    }
    if (dort < von || hier > bis) {
      aus.push_back(e);
    } else {
      anfang = std::min(anfang, hier);
      ende = std::max(ende, dort);
      altVon = std::min(altVon, long(e.von));
      altBis = std::max(bis - danach, long(e.bis));
    }
    laenger = danach;
  }
  const long neu = ende - anfang + long(nachher.size()) - long(vorher.size());
  // What was typed and deleted again leaves no entry.
  if (altVon < altBis || neu > 0) aus.insert(aus.begin() + long(ort), {size_t(altVon), size_t(altBis), size_t(neu)});
  return aus;
}

Texteingaben imAusschnitt(Texteingaben eingaben, size_t von) {
  for (Texteingabe& e : eingaben) {
    // Capped, as unsigned values would wrap below zero.
    e.von -= std::min(e.von, von);
    e.bis -= std::min(e.bis, von);
  }
  return eingaben;
}

}  // namespace ostrel
