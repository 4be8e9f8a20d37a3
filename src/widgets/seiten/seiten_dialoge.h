// The dialogs of the page commands: they only ask. All of them answer nothing when they are cancelled.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/datei_dialoge.h"
#include "data/dokument/seiten_auswahl.h"
#include "data/modell/seiten/seiten_zusatz.h"
#include "grund/aufgabe.h"

namespace ostrel {

// ---------------------------------------------------------------- which pages

enum class BereichsAktion { loeschen, drehen, auswaehlen };

struct BereichFrage {
  BereichsAktion aktion = BereichsAktion::auswaehlen;
  int aktuelle = 0;
  SeitenMass groesse{};
  SeitenWahl markierte{};
  int seitenzahl = 0;
  std::function<std::string(int)> name{};  // "iii (3)"; none: all are called by their numbers, as people type them here
};
struct BereichAntwort {
  DrehRichtung richtung = DrehRichtung::rechts;
  SeitenWahl seiten{};
};
Aufgabe<std::optional<BereichAntwort>> seitenBereichDialog(BereichFrage frage);

struct ErsetzenFrage {  // pages from 1
  int erste = 1, letzte = 1;
  std::string name{};
  int quellSeiten = 1, seiten = 1;
};
struct ErsetzenAntwort {
  int ab = 1, bis = 1, quelleAb = 1, quelleBis = 1;
};
Aufgabe<std::optional<ErsetzenAntwort>> ersetzenDialog(ErsetzenFrage frage);

struct TeilenAntwort {
  std::string art{};  // "seiten", "bereiche", "lesezeichen"
  std::string bereiche{};
  int jeTeil = 1;
};
// `nachLesezeichen`: what would come of that; empty: there are none.
Aufgabe<std::optional<TeilenAntwort>> teilenDialog(std::string nachLesezeichen, int seitenzahl);

struct BeschriftungFrage {  // pages from 0
  int von = 0, bis = 0, seitenzahl = 1;
};
struct BeschriftungOptionen {
  int von = 0, bis = 0, erste = 1;
  std::string praefix{};
  NummernStil stil = NummernStil::dezimal;
};
Aufgabe<std::optional<BeschriftungOptionen>> beschriftungDialog(BeschriftungFrage frage);

// Answers "markieren" or "loeschen".
Aufgabe<std::optional<std::string>> doppelteSeitenDialog(std::vector<std::vector<int>> gruppen);

// ---------------------------------------------------------------- sizes

struct GroesseFrage {
  std::string umfang{};  // which pages are meant unless all are
  double breiteMm = 210, hoeheMm = 297;
};
struct GroesseAntwort {
  bool alle = false;
  double ausrichtungX = 0.5, ausrichtungY = 0.5;
  double breiteMm = 210, hoeheMm = 297;
  bool skalieren = true;
};
Aufgabe<std::optional<GroesseAntwort>> groesseDialog(GroesseFrage frage);

struct ZuschnittAntwort {
  bool alle = false, automatisch = false;
  double links = 0, oben = 0, rechts = 0, unten = 0;  // mm
};
Aufgabe<std::optional<ZuschnittAntwort>> zuschnittDialog(std::string umfang);

struct AufteilenOptionen {
  bool entfernen = true;
  int spalten = 2, zeilen = 1;
};
Aufgabe<std::optional<AufteilenOptionen>> aufteilenDialog(int seiten);

struct Groessenvorschlag {
  std::string name{};
  double breite = 0, hoehe = 0;  // points
};
struct NormalisierenOptionen {
  double breite = 0, hoehe = 0;
  bool lageBeibehalten = true;
};
Aufgabe<std::optional<NormalisierenOptionen>> normalisierenDialog(std::vector<Groessenvorschlag> groessen);

struct ProBlattAntwort {
  double breite = 0, hoehe = 0;  // points
  int spalten = 2, zeilen = 1;
};
Aufgabe<std::optional<ProBlattAntwort>> seitenProBlattDialog();

// ---------------------------------------------------------------- looks

struct UeberlagernOptionen {
  DateiInhalt datei{};
  bool einpassen = true, nurMarkierte = false, vorne = true;
  std::string zuordnung = "erste";  // "gleiche", "wiederholen"
};
Aufgabe<std::optional<UeberlagernOptionen>> ueberlagernDialog(bool markiert);

struct HintergrundOptionen {  // neither picture nor colour: it goes
  std::optional<Bytes> bild{};
  std::optional<uint32_t> farbe{};
  std::string seiten = "alle";  // "aktuell", "markiert"
};
Aufgabe<std::optional<HintergrundOptionen>> hintergrundDialog(bool markiert, int aktuelleSeite);

struct ZusatzAntwort {
  bool entfernen = false, nurAktuelle = false;
  std::optional<SeitenZusatz> zusatz{};
};
Aufgabe<std::optional<ZusatzAntwort>> zusatzDialog(bool vorhanden, bool wasserzeichen, SeitenWahl markierte,
                                                   int aktuelleSeite);

struct BildExportAntwort {
  int dpi = 150;
  bool jpeg = false;            // else PNG
  std::string seiten = "alle";  // "aktuell", "markiert"
};
Aufgabe<std::optional<BildExportAntwort>> bildExportDialog(bool markiert);

struct OptimierenAntwort {
  int dpi = 150;
  bool farbbilderAlsJpeg = false;
  int qualitaet = 75;
};
Aufgabe<std::optional<OptimierenAntwort>> optimierenDialog();

}  // namespace ostrel
