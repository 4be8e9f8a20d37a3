/*
 * Finds an even spacing by taking the median as a candidate and returning it if enough values
 * agree, else 0; the word limit and the test for narrow columns build on that.
 */
#include "engine/sperrung.h"

#include <algorithm>
#include <cmath>

namespace ostrel {

double sperrung(const std::vector<double>& luecken) {
  if (luecken.size() < 4) return 0;
  std::vector<double> sortiert = luecken;
  const auto mitte = sortiert.begin() + long(sortiert.size() / 2);
  std::ranges::nth_element(sortiert, mitte);
  const double m = *mitte;
  if (m < 0.08 || m > 1.3) return 0;
  // At m = 0.4, gaps between 0.18 and 0.62 count; six in ten must, so a few outliers do no harm.
  const auto gleich = std::ranges::count_if(luecken, [&](double l) { return std::fabs(l - m) < 0.12 + 0.25 * m; });
  return gleich * 10 >= std::ssize(luecken) * 6 ? m : 0;
}

bool einzelneZahlen(const std::vector<double>& luecken) {
  constexpr double BERUEHRT = 0.1, WEIT = 0.5;
  // Fewer than four gaps give 0 above, so min never sees an empty list.
  return sperrung(luecken) > WEIT && std::ranges::min(luecken) < BERUEHRT;
}

double wortgrenze(const std::vector<double>& luecken, bool mitLeerzeichen) {
  return sperrung(luecken) * 1.35 + (mitLeerzeichen ? 0.2 : 0.13);
}

std::vector<bool> fuehrungspunkte(std::u32string_view letter) {
  std::vector<bool> aus(letter.size());
  for (size_t i = 1; i < letter.size(); ++i)
    if (letter[i] == U'.' && letter[i - 1] == U'.') aus[i - 1] = aus[i] = true;
  return aus;
}

double kaestchen(const std::vector<double>& mitten, double groesse) {
  constexpr size_t WENIGSTE = 6;
  if (mitten.size() < WENIGSTE) return 0;
  std::vector<double> weiten;
  for (size_t i = 1; i < mitten.size(); ++i) weiten.push_back(mitten[i] - mitten[i - 1]);
  const auto mitte = weiten.begin() + long(weiten.size() / 2);
  std::ranges::nth_element(weiten, mitte);
  const double w = *mitte;
  // Empty boxes make a distance a multiple: at w = 20, 40 passes, but 21 is 0.05 off and fails.
  const bool alle = w > 0 && w < 1.3 * groesse && std::ranges::all_of(weiten, [w](double d) {
                      return std::fabs(d / w - std::round(d / w)) < 0.04 && d > 0.5 * w;
                    });
  return alle ? w : 0;
}

}  // namespace ostrel
