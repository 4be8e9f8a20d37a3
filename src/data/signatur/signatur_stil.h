// What a visible signature shows, and what is remembered of it: the last choices, and named profiles.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/anmerkungen/unterschrift.h"
#include "grund/aufgabe.h"
#include "grund/aufzaehlung.h"

namespace ostrel {

enum class SignaturGrafik { keine, name, unterschrift, bild };
const std::array<MitgliedTexte, 4>& texte(SignaturGrafik);

struct SignaturStil {
  SignaturGrafik grafik = SignaturGrafik::name;
  bool beschriftung = true;  // the words before the date, the reason and so on
  bool datum = true, grund = true, ort = true, aussteller = false;
  std::optional<Unterschrift> unterschrift{};
  std::optional<Bytes> bildDatei{};
  std::string nameText{};  // in place of the certificate's name
  std::string zusatz{};    // lines of their own

  std::string angezeigterName(const std::string& name) const;
  Json toJson() const;
  static SignaturStil fromJson(const Json& form);  // throws FormatFehler

  bool operator==(const SignaturStil&) const = default;
};

struct SignaturVorgaben {
  std::string grund, ort;
  bool pades = true;
  SignaturStil stil;
  std::string zeitstempel;  // address of the service, empty for none
};

struct SignaturStilSpeicher {
  static Aufgabe<std::optional<SignaturVorgaben>> laden();  // nothing when none are stored, or not readably
  static Aufgabe<> speichern(SignaturVorgaben vorgaben);
};

struct SignaturProfil {
  std::string titel;
  SignaturStil stil;
  std::string grund, ort;

  Json toJson() const;
  static std::optional<SignaturProfil> fromJson(const Json& form);
};

// Other windows may change the profiles as well: each change is made to those that are stored then.
struct SignaturProfilSpeicher {
  static Aufgabe<std::vector<SignaturProfil>> laden();  // a damaged profile loses only itself
  static Aufgabe<> ablegen(SignaturProfil profil);      // in place of the one with the same title
  static Aufgabe<> entfernen(std::string titel);
};

}  // namespace ostrel
