/*
 * Turns a choice for a scan into JSON and back, and fits it to what a scanner offers. Reading
 * never fails for damaged text: it starts from the defaults and replaces each member only by a
 * value of the right kind. Both directions have to use the same keys, or a member silently returns
 * to its default.
 */
#include "data/scan/scan_wahl.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "data/scan/escl.h"
#include "grund/json.h"

namespace ostrel {

std::string ScanWahl::alsJson() const {
  return jsonText({{"quelle", nameVon(quelle)},
                   {"farbe", nameVon(farbe)},
                   {"dpi", dpi},
                   {"format", nameVon(format)},
                   {"zweck", nameVon(zweck)},
                   {"manuell", manuellBeidseitig},
                   {"leer", leereEntfernen},
                   {"gerade", geradeRichten},
                   {"ocr", texterkennung}});
}

ScanWahl ScanWahl::ausJson(std::string_view json) {
  ScanWahl w;
  const Json form = jsonLesen(json).value_or(Json::object());
  // A name that the enumeration does not know leaves the default in place.
  const auto mitglied = [&](const char* name, auto& ziel) {
    const Json* wert = jsonFeld(form, name);
    if (wert && wert->is_string())
      ziel = ausName<std::remove_reference_t<decltype(ziel)>>(wert->get_ref<const std::string&>()).value_or(ziel);
  };
  const auto wahr = [&](const char* name, bool& ziel) {
    const Json* wert = jsonFeld(form, name);
    if (wert && wert->is_boolean()) ziel = wert->get<bool>();
  };
  if (!form.is_object()) return w;
  mitglied("quelle", w.quelle);
  mitglied("farbe", w.farbe);
  mitglied("format", w.format);
  mitglied("zweck", w.zweck);
  const Json* dpi = jsonFeld(form, "dpi");
  // Checked as a double first, since converting one that does not fit into an int is undefined.
  // 300.7 becomes 300.
  if (dpi && dpi->is_number() && dpi->get<double>() >= 1 && dpi->get<double>() < 1e5) w.dpi = int(dpi->get<double>());
  wahr("manuell", w.manuellBeidseitig);
  wahr("leer", w.leereEntfernen);
  wahr("gerade", w.geradeRichten);
  wahr("ocr", w.texterkennung);
  return w;
}

ScanWahl ScanWahl::fuer(const ScannerFaehigkeiten& scanner) const {
  ScanWahl w = *this;
  const auto quellen = scanner.quellen();
  if (std::ranges::find(quellen, quelle) == quellen.end()) w.quelle = quellen[0];
  // For the source just settled, which may not be the one wished for. The list must not be empty.
  // Of two equally near the first wins: 450 between 300 and 600 gives 300.
  const std::vector<int>& dpis = scanner.aufloesungenFuer(w.quelle);
  w.dpi = *std::ranges::min_element(dpis, {}, [&](int d) { return std::abs(d - dpi); });
  w.manuellBeidseitig = manuellBeidseitig && w.quelle == ScanQuelle::einzug;
  return w;
}

}  // namespace ostrel
