// The settings store: every preference and every remembered list, one public member for each key of
// "einstellungen.json". Change a member, then call `speichern`. Listeners hear of every change. Several windows may
// share the file.
#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/fang_optionen.h"
#include "grund/aufgabe.h"
#include "grund/melder.h"
#include "grund/zeit.h"

namespace ostrel {

struct WerkzeugFormat;
using WerkzeugFormatWert = std::shared_ptr<const WerkzeugFormat>;
using JsonText = std::string;  // a JSON object as text, as its owner writes it; empty for none

// A saved comment style of the properties panel.
struct KommentarStil {
  std::string name;
  uint32_t farbe = 0xffd32f2f;
  double breite = 2;
  double deckkraft = 1;
  bool gefuellt = false;
  bool operator==(const KommentarStil&) const = default;
};

// Fingers only move the pages, pens and the mouse draw. A pen switches that on, and what people choose stays.
struct Stiftmodus {
  bool an = false, gewaehlt = false;
};

class Einstellungen : public Melder {
 public:
  static Einstellungen& instanz();

  std::string autor;
  uint32_t farbe = 0xffd32f2f;
  uint32_t markerFarbe = 0xffffeb3b;
  double breite = 2;
  double schriftgroesse = 12;
  std::vector<std::string> zuletzt;
  std::vector<KommentarStil> stile;
  std::vector<std::string> sitzung;
  std::vector<std::string> werkzeugEinmal;
  std::vector<std::string> werkzeugExklusiv;
  bool markiertenTextUebernehmen = false;
  FangOptionen fangen;
  std::map<std::string, WerkzeugFormatWert> werkzeugFormate;  // by annotation kind
  std::map<std::string, std::vector<WerkzeugFormatWert>> eigeneWerkzeugFormate;
  std::string sprache;                 // empty follows the system
  std::string darstellung = "system";  // "hell", "dunkel"
  bool nachtmodus = false;
  std::string tabTitel = "datei";  // "titel", "pfad"
  double mausradTempo = 1;
  bool formularErkennenBeimOeffnen = false;
  std::optional<Zeitpunkt> updateGeprueft;
  int vorschauStufe = 2;
  JsonText neuesDokument;
  std::vector<std::pair<std::string, JsonText>> dokumentVorlagen;  // in the order of saving
  JsonText scanVorgaben;
  JsonText zusammenfassung;
  JsonText abflachen;
  std::vector<std::string> stempelFavoriten;
  std::vector<std::string> stempelZuletzt;
  std::vector<std::string> suchVerlauf;
  std::vector<std::string> ersatzVerlauf;
  std::vector<std::pair<std::string, std::vector<std::string>>> stempelSammlungen;
  std::map<std::string, std::array<double, 2>> stempelGroessen;  // width, height
  std::map<std::string, std::string> stempelSchriften;
  bool stempelMitDatum = true;
  double radiererDurchmesser = 10;
  std::string stiftGlaettung = "normal";
  // Of all documents, for the same hand rests on them; not in the file.
  std::shared_ptr<Stiftmodus> stiftmodus = std::make_shared<Stiftmodus>();
  std::vector<std::string> zeitstempelDienste{"http://timestamp.digicert.com", "http://timestamp.sectigo.com",
                                              "http://timestamp.globalsign.com/tsa/r6advanced1",
                                              "https://freetsa.org/tsr"};

  void laden();
  void speichern();         // tells the listeners at once and writes in the background; never fails to its caller
  Aufgabe<> geschrieben();  // until everything saved so far is on disk

  void geoeffnet(std::string pfad);  // to the front of `zuletzt`
  void vergessen(std::string pfad);
  void umgezogen(const std::string& von, const std::string& nach);  // a file has another name now
  void sitzungMerken(std::vector<std::string> pfade);
  Aufgabe<> sitzungHinterlassen();  // as the window closes

  Einstellungen();
  ~Einstellungen();

 private:
  void zuletztAuffrischen();
  struct Ablage;  // the file, and what it held when we last saw it
  std::shared_ptr<Ablage> _ablage;
};

}  // namespace ostrel
