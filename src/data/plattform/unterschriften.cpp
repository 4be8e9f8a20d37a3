#include "data/plattform/unterschriften.h"

#include "data/plattform/json_liste.h"
#include "grund/fehler.h"
#include "grund/json.h"

namespace ostrel {
namespace {

constexpr const char* DATEI = "unterschriften.json";

}  // namespace

Aufgabe<std::vector<Unterschrift>> UnterschriftenSpeicher::laden() {
  return imHintergrund([] {
    std::vector<Unterschrift> aus;
    for (const Json& eintrag : jsonListeLesen(DATEI)) {
      try {
        aus.push_back(Unterschrift::fromJson(eintrag));
      } catch (const FormatFehler&) {  // the others are still good
      }
    }
    return aus;
  });
}

Aufgabe<> UnterschriftenSpeicher::hinzufuegen(Unterschrift u) {
  return imHintergrund([u = std::move(u)] {
    jsonListeAendern(DATEI, [&](Json& liste) {
      liste.push_back(u.toJson());
      return true;
    });
  });
}

// Another window may have changed the list: the signature is found by what it is.
Aufgabe<> UnterschriftenSpeicher::entfernen(Unterschrift u) {
  return imHintergrund([u = std::move(u)] {
    jsonListeAendern(DATEI, [form = u.toJson()](Json& liste) {
      const auto ort = std::find(liste.begin(), liste.end(), form);
      if (ort == liste.end()) return false;
      liste.erase(ort);
      return true;
    });
  });
}

}  // namespace ostrel
