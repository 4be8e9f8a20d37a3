/*
 * Reads the settings from a JSON file and saves them so that several windows keep each other's
 * changes. jederSchluessel ties each key to its field and serves both directions, uebernehmen and
 * alsJson. speichern compares the settings with the last known state and collects the differences
 * in Ablage; a single coroutine takes them to the background, where mischen reads the file again
 * under a lock and merges them entry by entry. laden belongs before the first speichern: without
 * it the known state is empty, and every key counts as changed.
 */
#include "data/plattform/einstellungen.h"

#include <fcntl.h>
#include <sys/file.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "data/modell/anmerkungen/werkzeug_format.h"
#include "data/plattform/datei_sperre.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/json.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// 64 MiB.
constexpr size_t GROESSTE_DATEI = 64 << 20;
constexpr size_t ZULETZT = 12;

// --- one value to and from JSON; a wrong type throws FormatFehler

void lesen(const Json& j, std::string& wert) { wert = alsText(j, "Text"); }
void lesen(const Json& j, bool& wert) { wert = alsWahr(j, "Wahrheitswert"); }
void lesen(const Json& j, double& wert) { wert = alsZahl(j, "Zahl"); }
void lesen(const Json& j, uint32_t& wert) { wert = uint32_t(alsGanz(j, "Farbe")); }
// Clamped before it is narrowed, so that a huge number does not wrap round.
void lesen(const Json& j, int& wert) { wert = int(std::clamp(alsGanz(j, "Zahl"), -1000000LL, 1000000LL)); }
void lesen(const Json& j, std::optional<Zeitpunkt>& wert) { wert = isoLesen(alsText(j, "Zeit")); }

const Json& liste(const Json& j) {
  if (!j.is_array()) throw FormatFehler("keine Liste");
  return j;
}
const Json& objekt(const Json& j) {
  if (!j.is_object()) throw FormatFehler("kein Objekt");
  return j;
}

void lesen(const Json& j, std::vector<std::string>& wert) {
  // Filled aside and moved at the end: when `j` is no list, the exception leaves the old value as
  // it was.
  std::vector<std::string> texte;
  for (const Json& e : liste(j)) texte.push_back(e.is_string() ? e.get<std::string>() : jsonText(e));
  wert = std::move(texte);
}

std::vector<std::string> nurTexte(const Json& j) {
  std::vector<std::string> texte;
  for (const Json& e : liste(j))
    if (e.is_string()) texte.push_back(e.get<std::string>());
  return texte;
}

KommentarStil stilAus(const Json& e) {
  // Supplies the defaults for missing numbers; width and opacity are then forced into their
  // ranges.
  const KommentarStil s;
  return {textFeld(e, "name"), uint32_t(ganzFeld(e, "farbe", s.farbe)),
          std::clamp(zahlFeld(e, "breite", s.breite), 0.0, 200.0),
          std::clamp(zahlFeld(e, "deckkraft", s.deckkraft), 0.0, 1.0), wahrFeld(e, "gefuellt")};
}

WerkzeugFormatWert formatAus(const Json& j) {
  return std::make_shared<const WerkzeugFormat>(WerkzeugFormat::fromJson(j));
}

// A preset with a damaged value is left out; the others stay.
template <class F>
void wennLesbar(const Json& e, F&& nehmen) {
  if (!e.is_object()) return;
  try {
    nehmen(e);
  } catch (const FormatFehler&) {
  }
}

void lesen(const Json& j, std::vector<KommentarStil>& wert) {
  std::vector<KommentarStil> stile;
  for (const Json& e : liste(j)) wennLesbar(e, [&](const Json& s) { stile.push_back(stilAus(s)); });
  wert = std::move(stile);
}

void lesen(const Json& j, std::map<std::string, WerkzeugFormatWert>& wert) {
  std::map<std::string, WerkzeugFormatWert> formate;
  for (const auto& eintrag : objekt(j).items())
    wennLesbar(eintrag.value(), [&](const Json& f) { formate[eintrag.key()] = formatAus(f); });
  wert = std::move(formate);
}

void lesen(const Json& j, std::map<std::string, std::vector<WerkzeugFormatWert>>& wert) {
  std::map<std::string, std::vector<WerkzeugFormatWert>> formate;
  for (const auto& [name, e] : objekt(j).items()) {
    // The name is entered before its formats are read, so it stays even when none of them is
    // readable. A value that is no list throws, and the whole setting keeps its old value.
    auto& eigene = formate[name];
    for (const Json& f : liste(e)) wennLesbar(f, [&](const Json& f) { eigene.push_back(formatAus(f)); });
  }
  wert = std::move(formate);
}

void lesen(const Json& j, std::vector<std::pair<std::string, JsonText>>& wert) {
  std::vector<std::pair<std::string, JsonText>> objekte;
  for (const auto& [name, e] : objekt(j).items())
    if (e.is_object()) objekte.emplace_back(name, jsonText(e));
  wert = std::move(objekte);
}

void lesen(const Json& j, std::vector<std::pair<std::string, std::vector<std::string>>>& wert) {
  std::vector<std::pair<std::string, std::vector<std::string>>> sammlungen;
  for (const auto& [name, e] : objekt(j).items())
    if (e.is_array()) sammlungen.emplace_back(name, nurTexte(e));
  wert = std::move(sammlungen);
}

void lesen(const Json& j, std::map<std::string, std::array<double, 2>>& wert) {
  std::map<std::string, std::array<double, 2>> groessen;
  for (const auto& [name, e] : objekt(j).items()) {
    // A size is exactly two numbers above zero; an entry such as [0, 40] is skipped and the others
    // stay.
    if (!e.is_array() || e.size() != 2 || !e[0].is_number() || !e[1].is_number()) continue;
    const double b = e[0].get<double>(), h = e[1].get<double>();
    if (b > 0 && h > 0) groessen[name] = {b, h};
  }
  wert = std::move(groessen);
}

void lesen(const Json& j, std::map<std::string, std::string>& wert) {
  std::map<std::string, std::string> texte;
  for (const auto& [name, e] : objekt(j).items())
    if (e.is_string()) texte[name] = e.get<std::string>();
  wert = std::move(texte);
}

// The fields of the snapping options under their own names.
template <class F>
void jedesFeld(FangOptionen& o, F f) {
  // Reading, writing and the names in the file all go through this list, so a new option needs its
  // entry only here. The callers tell switches from the threshold by the type of the field.
  f("an", o.an), f("gitter", o.gitter), f("nurGitterSchnitt", o.nurGitterSchnitt), f("hilfslinien", o.hilfslinien);
  f("objekte", o.objekte), f("nurAnmerkungen", o.nurAnmerkungen), f("endpunkt", o.endpunkt), f("kante", o.kante);
  f("mittelpunkt", o.mittelpunkt), f("zentriert", o.zentriert), f("schnittpunkt", o.schnittpunkt);
  f("schwelle", o.schwelle), f("markierung", o.markierung);
}

void lesen(const Json& j, FangOptionen& wert) {
  if (!j.is_object()) return;
  // Starts from the defaults: a missing key or an unknown threshold name gives the default, not
  // what `wert` held before.
  FangOptionen o;
  jedesFeld(o, [&](const char* name, auto& feld) {
    if constexpr (std::is_same_v<std::decay_t<decltype(feld)>, bool>) {
      feld = wahrFeld(j, name, feld);
    } else {
      const Json* text = jsonFeld(j, name);
      if (text && text->is_string()) feld = ausName<FangSchwelle>(text->get<std::string>()).value_or(feld);
    }
  });
  wert = o;
}

// For what the JSON library converts by itself. The overloads below are preferred for their types,
// being no templates or more specialised ones.
template <class T>
Json form(const T& wert) {
  return wert;
}
Json form(const std::array<double, 2>& wert) { return Json::array({wert[0], wert[1]}); }
Json form(const std::optional<Zeitpunkt>& wert) { return wert ? Json(isoText(*wert)) : Json(); }
Json form(const WerkzeugFormatWert& wert) { return wert->toJson(); }
Json form(const KommentarStil& s) {
  return {
      {"name", s.name}, {"farbe", s.farbe}, {"breite", s.breite}, {"deckkraft", s.deckkraft}, {"gefuellt", s.gefuellt}};
}
Json form(const FangOptionen& wert) {
  Json j = Json::object();
  FangOptionen o = wert;
  // `feld` is taken by value, so decltype gives the plain type without a reference.
  jedesFeld(o, [&](const char* name, auto feld) {
    if constexpr (std::is_same_v<decltype(feld), bool>) {
      j[name] = feld;
    } else {
      j[name] = std::string(nameVon(feld));
    }
  });
  return j;
}
template <class T>
Json form(const std::vector<T>& wert) {
  Json j = Json::array();
  for (const T& e : wert) j.push_back(form(e));
  return j;
}
template <class T>
Json form(const std::map<std::string, T>& wert) {
  Json j = Json::object();
  for (const auto& [name, e] : wert) j[name] = form(e);
  return j;
}
template <class T>
Json form(const std::vector<std::pair<std::string, T>>& wert) {
  Json j = Json::object();
  for (const auto& [name, e] : wert) {
    // The text is itself a JSON object and is written as one, not as a quoted text; an unreadable
    // one becomes an empty object.
    if constexpr (std::is_same_v<T, JsonText>) {
      j[name] = jsonLesen(e).value_or(Json::object());
    } else {
      j[name] = form(e);
    }
  }
  return j;
}

// --- the keys of the file, in their order there

enum class Wann { immer, abweichend };  // written always, or only when it differs from the default
// What the type does not tell: a text that is a whole JSON object; a list in which only the texts count, while others
// turn everything into text.
enum class Form { einfach, objekt, texte };

template <class F>
void jederSchluessel(F f) {
  using E = Einstellungen;
  using enum Wann;
  using enum Form;
  // A new setting needs one line here to be both read and written. Where the last argument is
  // missing, the callers' lambdas assume Form::einfach.
  f("autor", &E::autor, immer);
  f("farbe", &E::farbe, immer);
  f("markerFarbe", &E::markerFarbe, immer);
  f("breite", &E::breite, immer);
  f("schriftgroesse", &E::schriftgroesse, immer);
  f("zuletzt", &E::zuletzt, immer);
  f("sitzung", &E::sitzung, immer);
  f("stile", &E::stile, immer);
  f("werkzeugEinmal", &E::werkzeugEinmal, abweichend);
  f("werkzeugExklusiv", &E::werkzeugExklusiv, abweichend);
  f("markiertenTextUebernehmen", &E::markiertenTextUebernehmen, abweichend);
  f("fangen", &E::fangen, immer);
  f("werkzeugFormate", &E::werkzeugFormate, abweichend);
  f("eigeneWerkzeugFormate", &E::eigeneWerkzeugFormate, abweichend);
  f("sprache", &E::sprache, immer);
  f("darstellung", &E::darstellung, immer);
  f("nachtmodus", &E::nachtmodus, immer);
  f("mausradTempo", &E::mausradTempo, immer);
  f("tabTitel", &E::tabTitel, immer);
  f("formularErkennenBeimOeffnen", &E::formularErkennenBeimOeffnen, immer);
  f("updateGeprueft", &E::updateGeprueft, abweichend);
  f("vorschauStufe", &E::vorschauStufe, immer);
  f("neuesDokument", &E::neuesDokument, abweichend, objekt);
  f("dokumentVorlagen", &E::dokumentVorlagen, abweichend);
  f("scanVorgaben", &E::scanVorgaben, abweichend, objekt);
  f("zusammenfassung", &E::zusammenfassung, abweichend, objekt);
  f("abflachen", &E::abflachen, abweichend, objekt);
  f("stempelFavoriten", &E::stempelFavoriten, abweichend, texte);
  f("stempelZuletzt", &E::stempelZuletzt, abweichend, texte);
  f("suchVerlauf", &E::suchVerlauf, abweichend, texte);
  f("ersatzVerlauf", &E::ersatzVerlauf, abweichend, texte);
  f("stempelSammlungen", &E::stempelSammlungen, abweichend);
  f("stempelGroessen", &E::stempelGroessen, abweichend);
  f("stempelSchriften", &E::stempelSchriften, abweichend);
  f("stempelMitDatum", &E::stempelMitDatum, abweichend);
  f("radiererDurchmesser", &E::radiererDurchmesser, immer);
  f("stiftGlaettung", &E::stiftGlaettung, immer);
  f("zeitstempelDienste", &E::zeitstempelDienste, abweichend);
}

void uebernehmen(Einstellungen& e, const Json& datei) {
  jederSchluessel([&](const char* name, auto feld, Wann, Form art = Form::einfach) {
    // A missing key leaves the field as it is, which for a fresh object means the default.
    const Json* j = jsonFeld(datei, name);
    if (!j) return;
    using T = std::decay_t<decltype(e.*feld)>;
    // Caught for each key, so that one wrong value costs only its own setting.
    try {
      if constexpr (std::is_same_v<T, std::string>) {
        if (art == Form::objekt) {
          // An empty object is kept as an empty text, which alsJson leaves out again.
          e.*feld = objekt(*j).empty() ? "" : jsonText(*j);
          return;
        }
      } else if constexpr (std::is_same_v<T, std::vector<std::string>>) {
        if (art == Form::texte) {
          e.*feld = nurTexte(*j);
          return;
        }
      }
      lesen(*j, e.*feld);
    } catch (const FormatFehler& f) {
      ostrelProtokoll(std::string("Einstellung ") + name + " nicht übernommen: " + f.what());
    }
  });
  // The file may hold anything, so values are brought into range here: an unknown title becomes
  // "datei", and a width of 0 becomes 0.1.
  if (e.tabTitel != "titel" && e.tabTitel != "pfad") e.tabTitel = "datei";
  e.breite = std::clamp(e.breite, 0.1, 200.0);
  e.schriftgroesse = std::clamp(e.schriftgroesse, 4.0, 200.0);
  e.mausradTempo = std::clamp(e.mausradTempo, 0.1, 5.0);
  e.vorschauStufe = std::clamp(e.vorschauStufe, 0, 4);
  e.radiererDurchmesser = std::clamp(e.radiererDurchmesser, 1.0, 200.0);
}

Json alsJson(const Einstellungen& e) {
  static const Einstellungen vorgabe;
  Json datei = Json::object();
  jederSchluessel([&](const char* name, auto feld, Wann wann, Form art = Form::einfach) {
    // A key left out here while the last state had it is what vergleichen notes as null, meaning
    // back to the default.
    if (wann == Wann::abweichend && e.*feld == vorgabe.*feld) return;
    if constexpr (std::is_same_v<std::decay_t<decltype(e.*feld)>, std::string>) {
      if (art == Form::objekt) {
        const auto j = jsonLesen(e.*feld);
        if (j && j->is_object() && !j->empty()) datei[name] = *j;
        return;
      }
    }
    datei[name] = form(e.*feld);
  });
  return datei;
}

// --- the file

std::optional<Json> dateiObjekt(const std::string& pfad) {
  // A missing file is no damage and gives no log entry.
  if (!dateiDa(pfad)) return {};
  const auto j = jsonLesen(dateiLesen(pfad, GROESSTE_DATEI).text());
  if (j && j->is_object()) return j;
  ostrelProtokoll("Einstellungen beschädigt (" + pfad + "): kein JSON-Objekt");
  // Out of the way before anything is written, so that the next save does not replace it. mischen
  // then goes on as if there were no file.
  beiseitelegen(pfad);
  return {};
}

// The settings, or else their backup.
std::optional<Json> ersteLesbare(const std::string& pfad) {
  // mischen fills the backup with what it read before replacing the file, so the backup is one
  // write behind.
  for (const std::string& kandidat : {pfad, pfad + ".bak"}) {
    try {
      if (auto j = dateiObjekt(kandidat)) return j;
    } catch (const DateiFehler& f) {
      ostrelProtokoll("Einstellungen nicht lesbar (" + kandidat + "): " + f.meldung);
    }
  }
  return {};
}

// Lists of named or plain entries; sizes and the like are one value.
bool istListe(const Json& j) {
  // An empty array counts as a list. [210, 297] does not: merged by entries, two sizes could
  // become one with three numbers.
  return j.is_array() && std::ranges::none_of(j, [](const Json& e) { return e.is_number(); });
}

bool enthaelt(const Json& liste, const Json& e) { return std::ranges::find(liste, e) != liste.end(); }

bool heisstGleich(const Json& a, const Json& b) {
  return a.is_object() && b.is_object() && a.contains("name") && b.contains("name") && a["name"] == b["name"];
}

// Another window has made `fremd` out of `vorher`, and this one `neu`: both are meant, entry by entry.
Json zusammen(const Json& vorher, const Json& neu, const Json& fremd) {
  // Only our side has changed something, or both have done the same.
  if (fremd == vorher || fremd == neu) return neu;
  // Objects are merged key by key and, where both sides have the key, further down. A null
  // `vorher` means that nothing was there before.
  if (neu.is_object() && fremd.is_object() && (vorher.is_object() || vorher.is_null())) {
    Json aus = Json::object();
    // A key that the other side has removed comes back only if we have added or changed it.
    for (const auto& [name, wert] : neu.items()) {
      const Json& da = vorher.contains(name) ? vorher[name] : Json();
      if (fremd.contains(name))
        aus[name] = zusammen(da, wert, fremd[name]);
      else if (wert != da)
        aus[name] = wert;
    }
    // A key that we have removed stays only if the other side has added or changed it. From {a:1,
    // b:2}, ours {a:1} and theirs {a:1, b:3} give {a:1, b:3}; had they left b at 2, it would go.
    for (const auto& [name, wert] : fremd.items())
      if (!neu.contains(name) && (!vorher.contains(name) || vorher[name] != wert)) aus[name] = wert;
    return aus;
  }
  // Single values and arrays of numbers cannot be divided, so ours counts.
  if (!istListe(neu) || !istListe(fremd) || !(vorher.is_null() || istListe(vorher))) return neu;
  const Json davor = vorher.is_null() ? Json::array() : vorher;
  Json aus = Json::array();
  // Ours come first, without those that the other side removed; then what the other side added.
  // From [A, B], ours [A, C] and theirs [A, B, D] give [A, C, D].
  for (const Json& e : neu)
    if (enthaelt(fremd, e) || !enthaelt(davor, e)) aus.push_back(e);
  // An added entry with the same name as one of ours gives way to ours, so a name does not appear
  // twice through merging.
  for (const Json& e : fremd)
    if (!enthaelt(davor, e) && std::ranges::none_of(aus, [&](const Json& a) { return a == e || heisstGleich(a, e); }))
      aus.push_back(e);
  return aus;
}

// `aenderung` holds the changed keys, null for removed ones, and `vorher` what they were; `ganz` is what a new file
// starts with.
void mischen(const std::string& pfad, const Json& aenderung, const Json& vorher, const Json& ganz) {
  // The lock file lies in this folder, so the folder has to exist first.
  ordnerAnlegen(datenOrdner());
  // Held to the end of the function: reading, merging and replacing are one step for the other
  // windows.
  const DateiSperre sperre(pfad);
  const auto alt = dateiObjekt(pfad);
  Json neu = alt.value_or(ganz);
  for (const auto& [name, wert] : aenderung.items()) {
    const Json davor = vorher.contains(name) ? vorher[name] : Json();
    Json jetzt = wert, da = alt && alt->contains(name) ? (*alt)[name] : Json();
    // The first value that is not null tells the kind, so that null can become an empty list or
    // object and be merged by entries. If we removed our only entry A and the file now holds [A,
    // B], the result is [B] and not nothing.
    const Json& muster = !davor.is_null() ? davor : !da.is_null() ? da : wert;
    const Json leer = muster.is_array() ? Json::array() : muster.is_object() ? Json::object() : Json();
    if (jetzt.is_null()) jetzt = leer;  // what is as at first is not written
    // The file is there but lacks the key: the setting stands at its default there, which for
    // lists and objects is merged as empty.
    if (da.is_null() && alt) da = leer;
    neu[name] = da.is_null() ? jetzt : zusammen(davor, jetzt, da);
    // We are back at the default and the others have added nothing. empty() is true for null, []
    // and {}, but not for numbers or texts.
    if (wert.is_null() && neu[name].empty()) neu.erase(name);
  }
  if (alt) {
    try {
      dateiSicherErsetzen(pfad + ".bak", Bytes(jsonText(*alt)));
    } catch (const DateiFehler&) {  // the settings themselves matter more
    }
  }
  dateiSicherErsetzen(pfad, Bytes(jsonText(neu)));
}

}  // namespace

namespace {

// Each running program holds this file locked together with the others.
bool andereFensterDa() {
  // Opened once and not closed while the process runs, since closing it would give up the lock by
  // which other windows notice this one.
  static const int fd = [] {
    ordnerAnlegen(datenOrdner());
    const int fd = open((datenOrdner() + "/fenster.sperre").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (fd >= 0) flock(fd, LOCK_SH | LOCK_NB);
    return fd;
  }();
  // Without the file nobody can be noticed, and this window counts as the only one.
  if (fd < 0) return false;
  // The exclusive lock is granted only if no other process holds the shared one. Afterwards the
  // shared one is taken again, so that later windows find this one.
  const bool allein = flock(fd, LOCK_EX | LOCK_NB) == 0;
  flock(fd, LOCK_SH | LOCK_NB);
  return !allein;
}

}  // namespace

// Lives in a shared_ptr, of which a running schreiben holds its own, so it outlasts the settings
// object if need be.
struct Einstellungen::Ablage {
  const std::string pfad = datenOrdner() + "/einstellungen.json";
  Json stand;                   // what we last read or wrote
  Json offen = Json::object();  // changed since, not yet on disk
  Json davor = Json::object();  // what these were
  // Set while schreiben runs: speichern then starts no second one, and geschrieben waits for the
  // signal.
  std::optional<Signal<int>> schreibt;
  bool sitzungBegonnen = false;

  void vergleichen(Json neu) {
    // `davor` must tell what was there before the first unsaved change, not before the latest. If
    // a width goes from 2 to 3 and then to 4 before anything is written, `offen` holds 4 and
    // `davor` still 2. Keys that are pending without an earlier value stay without one.
    Json vorher = stand;
    for (const auto& eintrag : offen.items())
      if (davor.contains(eintrag.key()))
        vorher[eintrag.key()] = davor[eintrag.key()];
      else
        vorher.erase(eintrag.key());
    davor = std::move(vorher);
    for (const auto& [name, wert] : neu.items())
      if (!stand.contains(name) || stand[name] != wert) offen[name] = wert;
    // Null marks a key that alsJson no longer writes; mischen turns it into a removal.
    for (const auto& [name, wert] : stand.items())
      if (!neu.contains(name)) offen[name] = nullptr;
    stand = std::move(neu);
  }

  static Aufgabe<> schreiben(std::shared_ptr<Ablage> a) {
    a->schreibt.emplace();
    // What changes during the co_await gathers in `offen` again and is written in the next round,
    // one write after the other.
    while (!a->offen.empty()) {
      const Json auftrag = std::exchange(a->offen, Json::object());
      const Json davor = std::exchange(a->davor, Json::object());
      try {
        // The task works on copies, because speichern may change `offen`, `davor` and `stand`
        // while it runs.
        co_await imHintergrund(
            [pfad = a->pfad, auftrag, davor, ganz = a->stand] { mischen(pfad, auftrag, davor, ganz); });
      } catch (const std::exception& e) {
        ostrelProtokoll(std::string("Einstellungen nicht gespeichert: ") + e.what());
        // Keys that were changed again during the attempt keep their newer value.
        for (const auto& [name, wert] : auftrag.items())  // the next save tries again
          if (!a->offen.contains(name)) {
            a->offen[name] = wert;
            if (davor.contains(name)) a->davor[name] = davor[name];
          }
        // `offen` is filled again, so going on would repeat the failed write without end.
        break;
      }
    }
    // Emptied before the signal is set, so that whoever wakes up finds no write running and can
    // start a new one.
    std::exchange(a->schreibt, std::nullopt)->setzen(0);
  }
};

Einstellungen::Einstellungen() {
  for (const char* name : {"USERNAME", "USER"}) {
    const char* wert = std::getenv(name);
    if (!wert) continue;
    autor = wert;
    break;
  }
}

Einstellungen::~Einstellungen() = default;

Einstellungen& Einstellungen::instanz() {
  // Never deleted, so it can still be used while other static objects are destroyed at the end of
  // the program.
  static auto* einstellungen = new Einstellungen;
  return *einstellungen;
}

void Einstellungen::laden() {
  _ablage = std::make_shared<Ablage>();
  const auto datei = ersteLesbare(_ablage->pfad);
  if (datei) uebernehmen(*this, *datei);
  // Taken from the fields and not from the file, so a value that was only brought into range does
  // not count as a change. Keys unknown to alsJson are missing here, and mischen leaves them in
  // the file.
  _ablage->stand = alsJson(*this);
  if (datei) melden();
}

void Einstellungen::speichern() {
  melden();
  if (!_ablage) _ablage = std::make_shared<Ablage>();
  _ablage->vergleichen(alsJson(*this));
  // A running schreiben finds the new changes in its loop.
  if (!_ablage->schreibt) starten(Ablage::schreiben(_ablage));
}

Aufgabe<> Einstellungen::geschrieben() {
  // A reference of its own keeps the signal alive while waiting. The loop asks again, because
  // another write may have begun by the time it wakes up.
  const auto ablage = _ablage;
  while (ablage && ablage->schreibt) co_await *ablage->schreibt;
}

// Another window may have opened files meanwhile: its entries stay in the list.
void Einstellungen::zuletztAuffrischen() {
  // While a write is running, the file may lack our latest entries, and reading it would lose
  // them.
  if (!_ablage || _ablage->schreibt) return;
  try {
    if (!dateiDa(_ablage->pfad)) return;
    const auto datei = jsonLesen(dateiLesen(_ablage->pfad, GROESSTE_DATEI).text());
    if (const Json* liste = datei && datei->is_object() ? jsonFeld(*datei, "zuletzt") : nullptr) lesen(*liste, zuletzt);
  } catch (const std::exception&) {  // our own list serves as well
  }
}

void Einstellungen::geoeffnet(std::string pfad) {
  zuletztAuffrischen();
  // Erased before it is put in front, so that a path opened again moves up instead of standing
  // there twice.
  std::erase(zuletzt, pfad);
  zuletzt.insert(zuletzt.begin(), std::move(pfad));
  if (zuletzt.size() > ZULETZT) zuletzt.resize(ZULETZT);
  speichern();
}

void Einstellungen::vergessen(std::string pfad) {
  zuletztAuffrischen();
  std::erase(zuletzt, pfad);
  speichern();
}

void Einstellungen::umgezogen(const std::string& von, const std::string& nach) {
  zuletztAuffrischen();
  // Before the replacement, or `nach` could be in the list twice: with [a, b], moving a to b gives
  // [b]. The moved file keeps its place.
  std::erase(zuletzt, nach);
  std::ranges::replace(zuletzt, von, nach);
  speichern();
}

// The documents of all windows. A window adds its own and takes only these away again; the first one that is open
// begins anew.
void Einstellungen::sitzungMerken(std::vector<std::string> pfade) {
  if (pfade == sitzung) return;
  // With other windows open, the stored list is theirs. An empty `stand` makes it count as added
  // by others, so the merge keeps it: stored [A] and ours [B] give [B, A]. Alone, `stand` still
  // holds the list of the last session, which ours then replaces.
  if (_ablage && !std::exchange(_ablage->sitzungBegonnen, true) && andereFensterDa())
    _ablage->stand["sitzung"] = Json::array();
  sitzung = std::move(pfade);
  speichern();
}

// What is open here was perhaps closed in another window, and taken away with that: it is added once more.
Aufgabe<> Einstellungen::sitzungHinterlassen() {
  co_await geschrieben();
  if (!_ablage || !_ablage->sitzungBegonnen || sitzung.empty()) co_return;
  // With nothing known before, our whole list counts as new: the merge adds what the file lacks
  // and takes nothing away. Unchanged, it would not count as a change, and speichern would write
  // nothing.
  _ablage->stand["sitzung"] = Json::array();
  speichern();
  co_await geschrieben();
}

}  // namespace ostrel
