/*
 * Keeps the stamps as a JSON array of objects with a name and a PNG in base64. Each change goes
 * through geaendert: it reads the list in a background task, hands it to a lambda, and rebuilds
 * the JSON only if the lambda answers true. Entries that cannot be decoded are skipped while
 * reading, so the next change leaves them out of the JSON too.
 */
#include "data/plattform/bild_stempel.h"

#include <algorithm>

#include "data/plattform/json_liste.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/json.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using Liste = std::vector<BildStempel>;

constexpr const char* DATEI = "bildstempel.json";

std::optional<BildStempel> stempelAus(const Json& form) {
  if (!form.is_object() || !form.contains("name") || !form.contains("png")) return std::nullopt;
  const Json &name = form["name"], &png = form["png"];
  if (!name.is_string() || !png.is_string()) return std::nullopt;
  auto daten = base64Lesen(png.get_ref<const std::string&>());
  if (!daten) return std::nullopt;
  return BildStempel{name.get<std::string>(), Bytes(std::move(*daten))};
}

Liste gelesen(const Json& liste) {
  Liste aus;
  for (const Json& eintrag : liste)
    if (auto stempel = stempelAus(eintrag)) aus.push_back(std::move(*stempel));
  return aus;
}

// Changes the list as it is in the file now; `aendern` answers false when there is nothing to write.
template <class F>
Aufgabe<> geaendert(F aendern) {
  co_await imHintergrund([aendern = std::move(aendern)]() mutable {
    jsonListeAendern(DATEI, [&](Json& form) {
      Liste liste = gelesen(form);
      if (!aendern(liste)) return false;
      form = Json::array();
      for (const BildStempel& s : liste) form.push_back(Json{{"name", s.name}, {"png", base64(s.png.text())}});
      return true;
    });
  });
}

}  // namespace

Aufgabe<Liste> BildStempelSpeicher::laden() {
  co_return co_await imHintergrund([]() -> Liste {
    try {
      return gelesen(jsonListeLesen(DATEI));
    } catch (const DateiFehler& f) {
      ostrelProtokoll("Bildstempel nicht lesbar: " + f.meldung);
      return {};
    }
  });
}

Aufgabe<> BildStempelSpeicher::hinzufuegen(BildStempel stempel) {
  return geaendert([stempel = std::move(stempel)](Liste& liste) {
    std::erase_if(liste, [&](const BildStempel& s) { return s.name == stempel.name; });
    liste.push_back(stempel);
    return true;
  });
}

Aufgabe<std::string> BildStempelSpeicher::neu(BildStempel stempel) {
  // Shared with the lambda, which settles the final name in the background; it is read only after
  // the co_await is through.
  const auto name = std::make_shared<std::string>(stempel.name);
  co_await geaendert([stempel = std::move(stempel), name](Liste& liste) mutable {
    // The search starts over for each candidate: with "Logo" and "Logo (2)" in the list it ends at
    // "Logo (3)". stempel.name keeps the plain name until then, so that the numbers do not pile
    // up.
    for (int nr = 2; std::ranges::find(liste, *name, &BildStempel::name) != liste.end(); ++nr)
      *name = stempel.name + " (" + std::to_string(nr) + ")";
    stempel.name = *name;
    liste.push_back(stempel);
    return true;
  });
  co_return *name;
}

Aufgabe<bool> BildStempelSpeicher::umbenennen(std::string alt, std::string neu) {
  const auto gut = std::make_shared<bool>(false);
  co_await geaendert([=](Liste& liste) {
    const auto ort = std::ranges::find(liste, alt, &BildStempel::name);
    *gut = ort != liste.end() && (alt == neu || std::ranges::find(liste, neu, &BildStempel::name) == liste.end());
    // A stamp renamed to its own name counts as success, but gives nothing to write.
    if (!*gut || alt == neu) return false;
    ort->name = neu;
    return true;
  });
  co_return *gut;
}

Aufgabe<> BildStempelSpeicher::entfernen(std::string name) {
  return geaendert([name = std::move(name)](Liste& liste) {
    // No stamp of this name erases nothing, and the list is not written.
    return std::erase_if(liste, [&](const BildStempel& s) { return s.name == name; }) > 0;
  });
}

}  // namespace ostrel
