/*
 * Converts signature styles to JSON and back, and keeps them in two files of the data folder. One
 * holds a single object with the current settings, the other a list of profiles told apart by
 * their titles. The methods of both stores do their file work in the background. When loading
 * meets a file error or a malformed entry, it logs that and goes on without the data.
 */
#include "data/signatur/signatur_stil.h"

#include <algorithm>

#include "data/plattform/datei_sperre.h"
#include "data/plattform/json_liste.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/json.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// 256 shifted by 20 bits is 268,435,456 bytes, or 256 MiB.
constexpr size_t GROESSTE_DATEI = 256 << 20;  // pictures stand in it

// This and istFalsch are both false for a missing field or one that is not a boolean. The caller
// thus chooses the default: !istFalsch means on unless switched off, istWahr means off unless
// switched on.
bool istWahr(const Json& form, std::string_view name) {
  const Json* wert = jsonFeld(form, name);
  return wert && *wert == true;
}
bool istFalsch(const Json& form, std::string_view name) {
  const Json* wert = jsonFeld(form, name);
  return wert && *wert == false;
}
std::string textOderLeer(const Json& form, std::string_view name) {
  const Json* wert = jsonFeld(form, name);
  return wert && wert->is_string() ? wert->get<std::string>() : "";
}

std::string pfadVon(const std::string& name) { return datenOrdner() + "/" + name; }

// No value stands for a missing file, an unreadable one and one that is not JSON. Only the last is
// put aside; after a DateiFehler the file is left as it is.
std::optional<Json> lesen(const std::string& name) {
  try {
    if (!dateiDa(pfadVon(name))) return std::nullopt;
    auto form = jsonLesen(dateiLesen(pfadVon(name), GROESSTE_DATEI).text());
    if (!form) beiseitelegen(pfadVon(name));  // the next writing would replace it
    return form;
  } catch (const DateiFehler& f) {
    ostrelProtokoll(f.what());
  }
  return std::nullopt;
}

constexpr const char *STIL = "signaturstil.json", *PROFILE = "signaturprofile.json";

// The result holds a reference to the title, so the string must live as long as the predicate.
// Titles are compared exactly, without trimming.
auto mitTitel(const std::string& titel) {
  return [&titel](const Json& profil) { return textOderLeer(profil, "titel") == titel; };
}

// Catches the error for one entry, so that a profile with a damaged picture does not cost the user
// the others.
std::optional<SignaturProfil> profilAus(const Json& eintrag) {
  try {
    return SignaturProfil::fromJson(eintrag);
  } catch (const FormatFehler& f) {
    ostrelProtokoll(f.what());
    return std::nullopt;
  }
}

}  // namespace

// The argument has no name because its value is not used; its type alone selects this overload.
const std::array<MitgliedTexte, 4>& texte(SignaturGrafik) {
  static constexpr std::array<MitgliedTexte, 4> tafel{{
      {"keine", "", trSpaeter("Nur Text")},
      {"name", "", trSpaeter("Name")},
      {"unterschrift", "", trSpaeter("Unterschrift")},
      {"bild", "", trSpaeter("Bild")},
  }};
  return tafel;
}

std::string SignaturStil::angezeigterName(const std::string& name) const {
  // A name of nothing but spaces counts as not set, and the given name is shown.
  const std::string eigener = getrimmt(nameText);
  return eigener.empty() ? name : eigener;
}

Json SignaturStil::toJson() const {
  Json form{
      {"grafik", nameVon(grafik)}, {"beschriftung", beschriftung}, {"datum", datum}, {"grund", grund}, {"ort", ort},
      {"aussteller", aussteller}};
  // Optional parts are written only when present, and fromJson takes their absence as empty. The
  // switches are always written, because their defaults differ.
  if (unterschrift) form["unterschrift"] = unterschrift->toJson();
  if (bildDatei) form["bild"] = base64(bildDatei->text());
  if (!nameText.empty()) form["nameText"] = nameText;
  if (!zusatz.empty()) form["zusatz"] = zusatz;
  return form;
}

SignaturStil SignaturStil::fromJson(const Json& form) {
  // A missing or unknown kind of graphic becomes the name, which needs no further data.
  SignaturStil s{.grafik = ausName<SignaturGrafik>(textOderLeer(form, "grafik")).value_or(SignaturGrafik::name),
                 .beschriftung = !istFalsch(form, "beschriftung"),
                 .datum = !istFalsch(form, "datum"),
                 .grund = !istFalsch(form, "grund"),
                 .ort = !istFalsch(form, "ort"),
                 .aussteller = istWahr(form, "aussteller"),
                 .nameText = textOderLeer(form, "nameText"),
                 .zusatz = textOderLeer(form, "zusatz")};
  if (const Json* u = jsonFeld(form, "unterschrift"); u && u->is_object()) s.unterschrift = Unterschrift::fromJson(*u);
  // A field of another type is ignored, but text that is not valid base64 throws, and the caller
  // then drops the whole style.
  if (const Json* b = jsonFeld(form, "bild"); b && b->is_string()) {
    std::optional<std::string> daten = base64Lesen(b->get_ref<const std::string&>());
    if (!daten) throw FormatFehler("Das gespeicherte Bild ist nicht lesbar");
    s.bildDatei = Bytes(std::move(*daten));
  }
  return s;
}

Aufgabe<std::optional<SignaturVorgaben>> SignaturStilSpeicher::laden() {
  co_return co_await imHintergrund([]() -> std::optional<SignaturVorgaben> {
    const std::optional<Json> form = lesen(STIL);
    if (!form || !form->is_object()) return std::nullopt;
    try {
      return SignaturVorgaben{textFeld(*form, "grundText"), textFeld(*form, "ortText"), wahrFeld(*form, "pades", true),
                              SignaturStil::fromJson(*form), textFeld(*form, "zeitstempel")};
    } catch (const FormatFehler& f) {
      ostrelProtokoll(f.what());
      return std::nullopt;
    }
  });
}

Aufgabe<> SignaturStilSpeicher::speichern(SignaturVorgaben v) {
  co_await imHintergrund([v = std::move(v)] {
    Json form = v.stil.toJson();
    // The keys end in "Text" because "grund" and "ort" already hold the style's switches in this
    // same object.
    form["grundText"] = v.grund;
    form["ortText"] = v.ort;
    form["pades"] = v.pades;
    form["zeitstempel"] = v.zeitstempel;
    jsonPrivatSchreiben(STIL, form);
  });
}

Json SignaturProfil::toJson() const {
  Json form{{"titel", titel}, {"stil", stil.toJson()}};
  if (!grund.empty()) form["grund"] = grund;
  if (!ort.empty()) form["ort"] = ort;
  return form;
}

std::optional<SignaturProfil> SignaturProfil::fromJson(const Json& form) {
  const Json* stil = jsonFeld(form, "stil");
  const std::string titel = textOderLeer(form, "titel");
  // Trimming serves only the test for a blank title; the title itself is kept as stored, so that
  // it still matches in mitTitel.
  if (getrimmt(titel).empty() || !stil || !stil->is_object()) return std::nullopt;
  return SignaturProfil{titel, SignaturStil::fromJson(*stil), textOderLeer(form, "grund"), textOderLeer(form, "ort")};
}

Aufgabe<std::vector<SignaturProfil>> SignaturProfilSpeicher::laden() {
  co_return co_await imHintergrund([] {
    std::vector<SignaturProfil> aus;
    try {
      for (const Json& eintrag : jsonListeLesen(PROFILE))
        if (auto profil = profilAus(eintrag)) aus.push_back(std::move(*profil));
    } catch (const DateiFehler& f) {
      ostrelProtokoll(f.what());
    }
    return aus;
  });
}

Aufgabe<> SignaturProfilSpeicher::ablegen(SignaturProfil profil) {
  // This is no coroutine, so the parameter is gone once the function returns; the work must own
  // the profile.
  return imHintergrund([profil = std::move(profil)] {
    jsonListeAendern(PROFILE, [&](Json& liste) {
      // A profile with the same title is replaced where it stands and keeps its place in the list;
      // a new one goes to the end. The change is made on the raw JSON, so entries that cannot be
      // read as profiles stay in the file.
      const auto alt = std::find_if(liste.begin(), liste.end(), mitTitel(profil.titel));
      // The cast to void gives both branches of the conditional the same type.
      alt == liste.end() ? liste.push_back(profil.toJson()) : void(*alt = profil.toJson());
      return true;
    });
  });
}

Aufgabe<> SignaturProfilSpeicher::entfernen(std::string titel) {
  return imHintergrund([titel = std::move(titel)] {
    jsonListeAendern(PROFILE, [&](Json& liste) {
      const auto rest = std::remove_if(liste.begin(), liste.end(), mitTitel(titel));
      // Determined before erase, which makes `rest` invalid. The answer tells whether any entry
      // had this title.
      const bool da = rest != liste.end();
      liste.erase(rest, liste.end());
      return da;
    });
  });
}

}  // namespace ostrel
