/*
 * Keeps a register of running work: an object enters itself when constructed and leaves when
 * destroyed, so its lifetime marks the work as running. The two static coroutines poll this
 * register up to a time limit, one to name what remains, the other after asking all to cancel.
 */
#include "app/laufende_arbeit.h"

#include <algorithm>

namespace ostrel {
namespace {

constexpr int BLICK_MS = 50, KURZ_MS = 1000, AUFRAEUMEN_MS = 5000;

std::vector<LaufendeArbeit*>& laufende() {
  static std::vector<LaufendeArbeit*> liste;
  return liste;
}

Aufgabe<> abwarten(std::function<bool()> fertig, int hoechstensMs) {
  // A limit of 1000 ms allows at most 20 waits of 50 ms.
  for (int ms = 0; ms < hoechstensMs && !fertig(); ms += BLICK_MS) co_await warte(BLICK_MS);
}

}  // namespace

LaufendeArbeit::LaufendeArbeit(std::string name, std::function<bool()> abbrechen)
    : _name(std::move(name)), _abbrechen(std::move(abbrechen)) {
  laufende().push_back(this);
}
LaufendeArbeit::~LaufendeArbeit() { std::erase(laufende(), this); }

Aufgabe<std::vector<std::string>> LaufendeArbeit::nochNichtFertig() {
  co_await abwarten([] { return laufende().empty(); }, KURZ_MS);
  std::vector<std::string> namen;
  for (const LaufendeArbeit* a : laufende())
    if (std::ranges::find(namen, a->_name) == namen.end()) namen.push_back(a->_name);
  co_return namen;
}

Aufgabe<> LaufendeArbeit::alleAbbrechen() {
  std::vector<LaufendeArbeit*> endende;
  // Loops over a copy, since the register may change while callbacks run.
  for (LaufendeArbeit* a : std::vector(laufende()))
    if (a->_abbrechen()) endende.push_back(a);
  const auto weg = [&] {
    // Compares addresses only, because these objects may be gone already.
    return std::ranges::none_of(endende, [](auto* a) { return std::ranges::find(laufende(), a) != laufende().end(); });
  };
  co_await abwarten(weg, AUFRAEUMEN_MS);
}

}  // namespace ostrel
