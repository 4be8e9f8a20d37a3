// Reads a document aloud, one piece after another: where it is, pausing, jumping, speed and volume. Every operation
// that interrupts raises the generation first, so that the reading loop which it stops leaves without touching
// anything.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/melder.h"

namespace ostrel {

// The speech service. Throws when there is none, or when it fails.
class Sprecher {
 public:
  virtual ~Sprecher() = default;
  virtual Aufgabe<> einstellen(std::string sprache, double lautstaerke, double tempo) = 0;
  virtual Aufgabe<> sprechen(std::string text) = 0;  // until it has been spoken, or was stopped
  virtual Aufgabe<> stoppen() = 0;
};
std::shared_ptr<Sprecher> systemSprecher();  // speech-dispatcher; connects when it is first used

struct LeseStueck {
  int seite = 0;  // index
  std::string text;
};

// The sentences of a page.
std::vector<LeseStueck> leseStuecke(int seite, const std::string& text, const std::string& sprache);

class Vorlesen : public Melder, public std::enable_shared_from_this<Vorlesen> {
 public:
  explicit Vorlesen(std::shared_ptr<Sprecher> sprecher = systemSprecher()) : _sprecher(std::move(sprecher)) {}

  std::function<void(int seite)> beiSeite;

  bool laeuft() const { return _laeuft; }
  bool pausiert() const { return _pausiert; }
  double tempo() const { return _tempo; }
  double lautstaerke() const { return _lautstaerke; }
  std::optional<int> seite() const;

  // Throws when there is no speech service. `mehr` gives the pieces of the next page, none at the end.
  Aufgabe<> beginnen(std::vector<LeseStueck> stuecke, std::string sprache,
                     std::function<Aufgabe<std::vector<LeseStueck>>()> mehr = {});
  Aufgabe<> einstellen(std::optional<double> tempo, std::optional<double> lautstaerke);
  Aufgabe<> springen(int schritte);
  Aufgabe<> pauseUmschalten();
  Aufgabe<> stoppen();

 private:
  Aufgabe<> lesen();
  void ende();

  std::shared_ptr<Sprecher> _sprecher;
  std::vector<LeseStueck> _stuecke;
  std::function<Aufgabe<std::vector<LeseStueck>>()> _mehr;
  size_t _stelle = 0;
  int _generation = 0;
  bool _laeuft = false, _pausiert = false;
  double _tempo = 1, _lautstaerke = 1;
  std::string _sprache;
};

}  // namespace ostrel
