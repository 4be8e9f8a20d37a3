// The application-wide services as screens reach them. Each is one instance for the process.
#pragma once

namespace ostrel {

class Einstellungen;
class Arbeitsbereich;

struct AppDienste {
  Einstellungen& einstellungen;
  Arbeitsbereich& arbeitsbereich;
  static AppDienste von();
};

}  // namespace ostrel
