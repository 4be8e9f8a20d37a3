/*
 * Bundles references to the two process-wide services, so copies share the same instances.
 */
#include "app/app_dienste.h"

#include "app/arbeitsbereich.h"
#include "data/plattform/einstellungen.h"

namespace ostrel {

AppDienste AppDienste::von() { return {Einstellungen::instanz(), Arbeitsbereich::instanz()}; }

}  // namespace ostrel
