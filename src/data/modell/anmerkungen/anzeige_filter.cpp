/*
 * Decides whether an annotation is shown, from sets and flags that name what is hidden. An empty
 * filter therefore hides nothing by itself. The mit... methods leave the filter alone and return a
 * changed copy.
 */
#include "data/modell/anmerkungen/anzeige_filter.h"

#include "grund/text.h"

namespace ostrel {
namespace {

template <class T>
void verbergen(std::set<T>& menge, const T& wert, bool zeigen) {
  if (zeigen)
    menge.erase(wert);
  else
    menge.insert(wert);
}

}  // namespace

bool AnzeigeFilter::zeigt(const Anmerkung& a) const {
  if (arten.contains(a.art) || status.contains(a.status)) return false;
  if (a.markiert ? markierteVerbergen : unmarkierteVerbergen) return false;
  // Names are trimmed here as in mitAutor(), or stray spaces would make an author escape the
  // filter.
  return autoren.empty() || !autoren.contains(getrimmt(a.autor));
}

// The layer is asked about only when the filter lets the annotation through and hidden layers
// count.
bool AnzeigeFilter::sichtbar(const Anmerkung& a, const std::function<bool(const std::string&)>& ebeneSichtbar) const {
  return zeigt(a) && (ausAusgeblendetenEbenen || ebeneSichtbar(a.ebene));
}

// ausAusgeblendetenEbenen is left out, as it hides nothing.
bool AnzeigeFilter::aktiv() const {
  return !arten.empty() || !autoren.empty() || !status.empty() || markierteVerbergen || unmarkierteVerbergen;
}

AnzeigeFilter AnzeigeFilter::mitArt(AnmerkungsArt art, bool zeigen) const {
  AnzeigeFilter neu = *this;
  verbergen(neu.arten, art, zeigen);
  return neu;
}

AnzeigeFilter AnzeigeFilter::mitAutor(std::string_view autor, bool zeigen) const {
  AnzeigeFilter neu = *this;
  verbergen(neu.autoren, getrimmt(autor), zeigen);
  return neu;
}

AnzeigeFilter AnzeigeFilter::mitStatus(KommentarStatus wert, bool zeigen) const {
  AnzeigeFilter neu = *this;
  verbergen(neu.status, wert, zeigen);
  return neu;
}

}  // namespace ostrel
