// The test driver: uses the real window as a person would. Elements are named by their key (`als`) or, with a leading
// "=", by their visible text ("~": a part of it). A key inside another is written "aussen/innen". Each call returns
// when all is quiet.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "oberflaeche/zeiger.h"

namespace ostrel {

class Element;

class Treiber {
 public:
  // Opens the window with this content on the artificial clock.
  explicit Treiber(std::function<Knoten()> inhalt, int breite = 1000, int hoehe = 700);
  Treiber();  // for a program that opens its window itself, before or after this
  ~Treiber();
  Treiber(const Treiber&) = delete;
  Treiber& operator=(const Treiber&) = delete;

  bool da(std::string_view name);  // shown, if only partly
  bool aktiv(std::string_view name);
  bool gewaehlt(std::string_view name);  // checked, selected or pressed
  bool fokus(std::string_view name);
  Rechteck ort(std::string_view name);      // in the window; throws when it is not there
  std::string text(std::string_view name);  // all visible text inside it, or the value of a field
  std::vector<std::string> schluessel();    // of all shown elements, for messages

  // What a screen reader gets to know.
  struct Zugang {
    std::string name, rolle;
    std::vector<std::string> darin;  // names of what is told besides
    bool gewaehlt = false;
    std::function<void()> druecken;
  };
  Zugang zugang(std::string_view name);

  void tippe(std::string_view name, int taste = 1, unsigned mods = 0);
  void doppelTippe(std::string_view name);
  void doppelTippeBei(Punkt fenster);
  void tippeBei(Punkt fenster, int taste = 1, unsigned mods = 0);
  void langDruecke(std::string_view name);
  void schwebe(std::string_view name);
  void schwebeBei(Punkt fenster);
  void ziehe(std::string_view name, double dx, double dy, bool loslassen = true, unsigned mods = 0);
  void zieheVon(Punkt von, Punkt nach, bool loslassen = true, unsigned mods = 0);
  void loslassen();
  void rad(std::string_view name, double dx, double dy, unsigned mods = 0);  // pixels to scroll
  // Single records, for pens and several fingers: 0 press, 1 move, 2 release.
  void zeiger(int phase, Zeiger z);

  void schreibe(std::string_view text);  // into the focused field
  void taste(std::string_view kuerzel);  // "Strg+S", "Escape"
  void taste(std::string_view kuerzel, bool unten);

  void zeitVor(int ms);
  void ruhe();  // until nothing is queued, running or waiting for a frame
  bool warteBis(const std::function<bool()>& fertig, int ms = 30000);
  void bild(const std::string& png);  // what the window shows

  // What the next file dialog answers: paths, or none for cancel. Without an answer prepared, it is cancelled.
  void dateiAntwort(std::vector<std::string> pfade);

 private:
  Element& finde(std::string_view name);
  Element* suche(std::string_view name);
  void fensterAnnehmen();
  bool _eigen = false;
  const void* _fenster = nullptr;
  Punkt _ort;
};

}  // namespace ostrel
