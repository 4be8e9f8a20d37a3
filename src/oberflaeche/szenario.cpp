/*
 * Turns a text script into calls on a Treiber. Each line is split into words; the first picks a
 * command, from the caller's own ones before the built-in table, and the rest are its arguments.
 * Commands report failure by throwing, and the line loop either ends the run with that message or,
 * after a leading ?, prints it and goes on. One Lauf carries the driver, the picture folder and
 * the hooks through the whole script. The command line program around it reads the file, closes
 * the window at the end and turns the outcome into an exit code.
 */
#include "oberflaeche/szenario.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "grund/schleife.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/tastatur_kern.h"
#include "oberflaeche/treiber.h"

namespace ostrel {
namespace {

// Counted in steps of the driver's clock, not measured: warten() adds up 50 for each step, which
// makes 400 checks.
constexpr int warteMs = 20000;

using Worte = std::vector<std::string>;

// The hooks are held by reference and must outlive the run.
struct Lauf {
  Treiber t;
  std::string bilder;
  const SzenarioHaken& haken;
};

double zahl(const std::string& s) {
  if (const auto z = zahlLesen(s)) return *z;
  throw std::runtime_error("not a number: " + s);
}

// kuerzelLesen takes the last part for the key, so a dummy A is appended: "Strg+Umschalt" becomes
// "Strg+Umschalt+A", of which only the modifiers are kept. A missing word means none.
unsigned mods(const Worte& w, size_t i) { return i < w.size() ? kuerzelLesen(w[i] + "+A").second : 0; }

// Looking up a place may scroll, so the program settles before the question and again before
// anyone uses the answer.
Punkt seitenort(Lauf& l, const std::string& seite, const std::string& x, const std::string& y) {
  if (!l.haken.seitenort) throw std::runtime_error("no pages here");
  l.t.ruhe();
  const auto p = l.haken.seitenort(int(zahl(seite)), {zahl(x), zahl(y)});
  l.t.ruhe();
  if (!p) throw std::runtime_error("page " + seite + " is not shown");
  return *p;
}

// Runs the clock on while nothing else happens: whatever the program waits for comes.
void warten(Lauf& l, const std::function<bool()>& fertig, const std::string& worauf) {
  // The condition is tested before the clock moves, so what is already there costs no time.
  for (int ms = 0; ms < warteMs; ms += 50) {
    if (fertig()) return;
    l.t.zeitVor(50);
  }
  throw std::runtime_error("waited in vain for " + worauf + " (there are: " + verbunden(l.t.schluessel(), " ") + ")");
}

// Looks for a part, not for equality. An empty text is found in everything, which is how "erwarte"
// works without its second word.
void erwarten(const std::string& ist, const std::string& soll) {
  if (ist.find(soll) == std::string::npos) throw std::runtime_error("expected \"" + soll + "\", found \"" + ist + "\"");
}

// min counts the words after the name. tun is a plain function pointer, so the entries below
// cannot capture anything and get all state through Lauf.
struct Befehl {
  const char* name;
  const char* hilfe;
  size_t min;
  void (*tun)(Lauf&, const Worte&);
};

const Befehl befehle[] = {
    {"starte", "[DATEI …]  opens the program with these arguments", 0,
     [](Lauf& l, const Worte& w) {
       if (!l.haken.starten) throw std::runtime_error("nothing to start");
       l.haken.starten(w);
       l.t.ruhe();
     }},
    {"tippe", "ELEMENT [Strg+Umschalt]  taps it", 1, [](Lauf& l, const Worte& w) { l.t.tippe(w[0], 1, mods(w, 1)); }},
    {"doppeltippe", "ELEMENT", 1, [](Lauf& l, const Worte& w) { l.t.doppelTippe(w[0]); }},
    {"zweittippe", "ELEMENT  with the secondary button", 1, [](Lauf& l, const Worte& w) { l.t.tippe(w[0], 3); }},
    {"langdruck", "ELEMENT", 1, [](Lauf& l, const Worte& w) { l.t.langDruecke(w[0]); }},
    {"schwebe", "ELEMENT  rests the pointer on it", 1, [](Lauf& l, const Worte& w) { l.t.schwebe(w[0]); }},
    {"ziehe", "ELEMENT DX DY  drags it by pixels", 3,
     [](Lauf& l, const Worte& w) { l.t.ziehe(w[0], zahl(w[1]), zahl(w[2])); }},
    {"rad", "ELEMENT DX DY [Strg]  turns the wheel over it", 3,
     [](Lauf& l, const Worte& w) { l.t.rad(w[0], zahl(w[1]), zahl(w[2]), mods(w, 3)); }},
    {"seite_tippe", "SEITE X Y [1|2|3]  taps a page (from 1) at a point in PDF units, with this button", 3,
     [](Lauf& l, const Worte& w) { l.t.tippeBei(seitenort(l, w[0], w[1], w[2]), w.size() > 3 ? int(zahl(w[3])) : 1); }},
    {"seite_doppeltippe", "SEITE X Y", 3,
     [](Lauf& l, const Worte& w) {
       const Punkt p = seitenort(l, w[0], w[1], w[2]);
       l.t.doppelTippeBei(p);
     }},
    {"seite_ziehe", "SEITE X1 Y1 X2 Y2  drags on a page", 5,
     [](Lauf& l, const Worte& w) {
       // Called for its scrolling alone. If the end came into view only after the start was looked
       // up, the start's place in the window would be out of date.
       seitenort(l, w[0], w[3], w[4]);  // both ends come into view
       const Punkt von = seitenort(l, w[0], w[1], w[2]);
       l.t.zieheVon(von, seitenort(l, w[0], w[3], w[4]));
     }},
    {"seite_zeiger", "ab|weiter|auf SEITE X Y [maus|stift|finger]  one event, for what happens in a drag", 4,
     [](Lauf& l, const Worte& w) {
       // Any word other than "ab" and "auf" counts as a move. A move carries button 0, press and
       // release carry button 1.
       const int phase = w[0] == "ab" ? 0 : w[0] == "auf" ? 2 : 1;
       Zeiger z{.fenster = seitenort(l, w[1], w[2], w[3]), .taste = phase == 1 ? 0 : 1};
       if (w.size() > 4 && w[4] == "stift") z.geraet = Geraet::stift;
       if (w.size() > 4 && w[4] == "finger") z.geraet = Geraet::finger, z.nr = 1;
       l.t.zeiger(phase, z);
     }},
    {"schreibe", "\"TEXT\"  types into the focused field", 1, [](Lauf& l, const Worte& w) { l.t.schreibe(w[0]); }},
    {"taste", "Strg+S …  presses keys, one after the other", 1,
     [](Lauf& l, const Worte& w) {
       for (const auto& k : w) l.t.taste(k);
     }},
    {"datei", "[PFAD …]  what the next file dialog answers; nothing: cancelled", 0,
     [](Lauf& l, const Worte& w) { l.t.dateiAntwort(w); }},
    {"warte", "ELEMENT …  until all of them are shown", 1,
     [](Lauf& l, const Worte& w) {
       // One after the other, each with the full time limit.
       for (const auto& e : w)
         warten(
             l, [&] { return l.t.da(e); }, e);
     }},
    {"warte_weg", "ELEMENT …  until none of them is shown", 1,
     [](Lauf& l, const Worte& w) {
       for (const auto& e : w)
         warten(
             l, [&] { return !l.t.da(e); }, "the end of " + e);
     }},
    {"erwarte", "ELEMENT [\"TEXT\"]  it is shown and contains this text", 1,
     [](Lauf& l, const Worte& w) { erwarten(l.t.text(w[0]), w.size() > 1 ? w[1] : ""); }},
    {"erwarte_nicht", "ELEMENT  it is not shown", 1,
     [](Lauf& l, const Worte& w) {
       if (l.t.da(w[0])) throw std::runtime_error("still shown: " + w[0]);
     }},
    {"erwarte_aktiv", "ELEMENT ja|nein  it can be used", 2,
     [](Lauf& l, const Worte& w) { erwarten(l.t.aktiv(w[0]) ? "ja" : "nein", w[1]); }},
    {"erwarte_gewaehlt", "ELEMENT ja|nein  it is checked or selected", 2,
     [](Lauf& l, const Worte& w) { erwarten(l.t.gewaehlt(w[0]) ? "ja" : "nein", w[1]); }},
    {"erwarte_datei", "PFAD  this file exists and is not empty", 1,
     [](Lauf&, const Worte& w) {
       std::error_code e;
       // On an error file_size returns the largest value, not 0, so the error code has to be
       // tested too, and after the call that sets it.
       if (std::filesystem::file_size(w[0], e) == 0 || e) throw std::runtime_error("no file " + w[0]);
     }},
    {"bild", "NAME  saves what the window shows as NAME.png", 1,
     [](Lauf& l, const Worte& w) {
       // Without a folder the command does nothing, so the same script also runs when no pictures
       // are wanted.
       if (l.bilder.empty()) return;
       std::filesystem::create_directories(l.bilder);
       l.t.bild(l.bilder + "/" + w[0] + ".png");
     }},
    {"zeit", "MS  moves the clock", 1, [](Lauf& l, const Worte& w) { l.t.zeitVor(int(zahl(w[0]))); }},
    {"groesse", "BREITE HOEHE  of the window", 2,
     [](Lauf& l, const Worte& w) {
       const int b = int(zahl(w[0])), h = int(zahl(w[1]));
       Fenster::groesse(b, h);
       // The next line must not run on the old size, so this waits until the window reports the
       // new one.
       l.t.warteBis([&] { return Fenster::groesse() == std::pair{b, h}; }, 3000);
     }},
};

// Needs at least one word; szenarioLaufen skips empty lines. The caller's commands come first and
// can thus replace a built-in one of the same name. The number of their arguments is not checked
// here.
void ausfuehren(Lauf& l, Worte worte) {
  const std::string name = std::move(worte[0]);
  worte.erase(worte.begin());
  if (const auto eigen = l.haken.befehle.find(name); eigen != l.haken.befehle.end()) {
    eigen->second(l.t, worte);
    return l.t.ruhe();
  }
  for (const auto& b : befehle) {
    if (name != b.name) continue;
    // The usage text serves as the error message.
    if (worte.size() < b.min) throw std::runtime_error(std::string(b.name) + " " + b.hilfe);
    return b.tun(l, worte);
  }
  throw std::runtime_error("unknown command: " + name);
}

// A line's words: separated by blanks, "…" keeps them together (with \" \\ \n), # begins a comment.
std::vector<std::string> szenarioWorte(const std::string& zeile) {
  Worte worte;
  for (size_t i = 0; i < zeile.size();) {
    if (zeile[i] == ' ' || zeile[i] == '\t' || zeile[i] == '\r') {
      ++i;
      continue;
    }
    // Only at the start of a word: "a#b" stays one word.
    if (zeile[i] == '#') break;
    std::string wort;
    bool in = false;
    for (; i < zeile.size() && (in || (zeile[i] != ' ' && zeile[i] != '\t' && zeile[i] != '\r')); ++i) {
      // Quotation marks may open and close inside a word: a"b c"d gives "ab cd". A bare pair gives
      // an empty word, which is kept as an argument.
      if (zeile[i] == '"') {
        in = !in;
      } else if (in && zeile[i] == '\\' && i + 1 < zeile.size()) {
        // Steps over the backslash, so an escaped quotation mark is added as text instead of
        // closing the word. Outside quotation marks a backslash is an ordinary character.
        ++i;
        wort += zeile[i] == 'n' ? '\n' : zeile[i];
      } else {
        wort += zeile[i];
      }
    }
    if (in) throw std::runtime_error("the quotation mark is not closed");
    worte.push_back(std::move(wort));
  }
  return worte;
}

std::string szenarioHilfe() {
  std::string aus =
      "szenario FILE [--bilder DIR]\n\n"
      "Runs a script that uses the program in a real window, one command a line. ELEMENT is a key (\"aussen/innen\":\n"
      "one inside another), \"=Text\" for what shows exactly this text, or \"~Text\" for a part of it.\n"
      "Words with blanks stand in quotation marks; # begins a comment, and ? a line that may fail.\n\n";
  for (const auto& b : befehle) aus += "  " + std::string(b.name) + " " + b.hilfe + "\n";
  return aus;
}

}  // namespace

std::string szenarioLaufen(const std::string& text, const std::string& bilder, const SzenarioHaken& haken) {
  std::istringstream strom(text);
  std::string zeile;
  int nr = 0;
  Lauf lauf{{}, bilder, haken};
  while (std::getline(strom, zeile)) {
    ++nr;
    // The mark has to be the very first character; after a blank it would be read as part of the
    // command's name.
    const bool darfScheitern = zeile.starts_with('?');
    if (darfScheitern) zeile.erase(0, 1);
    // Splitting is inside, too, so an unclosed quotation mark counts as a failure of this line.
    try {
      auto worte = szenarioWorte(zeile);
      if (!worte.empty()) ausfuehren(lauf, std::move(worte));
    } catch (const std::exception& e) {
      const std::string wo = "line " + std::to_string(nr) + ": " + zeile + "\n  " + e.what();
      if (!darfScheitern) return wo;
      std::fprintf(stderr, "passed over: %s\n", wo.c_str());
    }
  }
  return {};
}

// The last word that is no option is the file. Exit code 2 stands for a missing or unreadable
// file.
int szenarioHaupt(int argc, char** argv, const SzenarioHaken& haken) {
  std::string datei, bilder;
  for (int i = 1; i < argc; ++i) {
    const std::string a = argv[i];
    if (a == "--bilder" && i + 1 < argc) {
      bilder = argv[++i];
    } else if (a == "--help" || a == "-h") {
      std::fputs(szenarioHilfe().c_str(), stdout);
      for (const auto& [name, f] : haken.befehle) std::printf("  %s\n", name.c_str());
      return 0;
    } else {
      datei = a;
    }
  }
  std::ifstream strom(datei, std::ios::binary);
  if (datei.empty() || !strom) {
    std::fprintf(stderr, "usage: szenario FILE [--bilder DIR], see --help\n");
    return 2;
  }
  const std::string text(std::istreambuf_iterator<char>(strom), {});
  const std::string fehler = szenarioLaufen(text, bilder, haken);
  // Also after a failed script: the window is closed and the loop gets time to finish before the
  // result is reported.
  if (Fenster::offen()) {
    Fenster::schliessen();
    Schleife::instanz().laufenBis([] { return Schleife::instanz().ruhig(); }, 10000);
  }
  if (fehler.empty()) return 0;
  std::fprintf(stderr, "%s:%s\n", datei.c_str(), fehler.c_str());
  return 1;
}

}  // namespace ostrel
