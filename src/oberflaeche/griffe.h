// Handles: shared, copyable connections between a screen's state and living elements. A state has them as members and
// passes them to its nodes; they may outlive the element, and then simply answer "not there".
#pragma once
#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace ostrel {

struct Punkt {
  double x = 0, y = 0;
  bool operator==(const Punkt&) const = default;
};

struct Rechteck {
  double x = 0, y = 0, b = 0, h = 0;  // b: width, h: height
  bool operator==(const Rechteck&) const = default;
  bool enthaelt(Punkt p) const { return p.x >= x && p.y >= y && p.x < x + b && p.y < y + h; }
};

struct AnkerKern;
struct TextKern;
struct RollKern;
struct FokusKern;

// Tells where a node is shown: for menus below a button, tooltips, positions on a page.
class Anker {
 public:
  Anker();
  Anker(std::nullptr_t) {}  // NOLINT: no handle at all
  explicit operator bool() const { return _kern != nullptr; }
  bool gezeigt() const;
  std::optional<Rechteck> imFenster() const;  // pixels in the window; empty when it is not shown
  void zeigen() const;                        // scrolls all areas around it until it is visible
  const std::shared_ptr<AnkerKern>& kern() const { return _kern; }
  bool operator==(const Anker&) const = default;

 private:
  std::shared_ptr<AnkerKern> _kern;
};

// The text of an input field. Positions count bytes (UTF-8), so that text().substr works on them.
class TextSteuerung {
 public:
  explicit TextSteuerung(std::string text = {});
  TextSteuerung(std::nullptr_t) {}  // NOLINT
  explicit operator bool() const { return _kern != nullptr; }
  const std::string& text() const;
  void setzen(std::string text) const;            // also clears the undo steps when it differs
  void beginnen(std::string text) const;          // clears them always: the field is for something else now
  void einfuegen(const std::string& text) const;  // in place of the selection, as if typed
  std::pair<size_t, size_t> auswahl() const;      // start and end; equal: the cursor
  void auswaehlen(size_t von, size_t bis) const;
  void allesAuswaehlen() const;
  std::optional<size_t> stelleBei(Punkt fenster) const;  // the place in the text there; none while no field shows it
  bool rueckgaengig() const;                             // false: nothing left to undo
  bool wiederholen() const;
  // Called once for each turn of the loop in which the text changed, by whomever.
  int hoeren(std::function<void()> f) const;
  void abmelden(int nr) const;
  const std::shared_ptr<TextKern>& kern() const { return _kern; }
  bool operator==(const TextSteuerung&) const = default;

 private:
  std::shared_ptr<TextKern> _kern;
};

// The position of a scrolling area (`Rollen`, `Liste`, `Umordnen`), in pixels along its direction.
class RollSteuerung {
 public:
  RollSteuerung();
  RollSteuerung(std::nullptr_t) {}  // NOLINT
  explicit operator bool() const { return _kern != nullptr; }
  bool da() const;                      // an area is shown with it
  double versatz() const;               // what lies before the visible part
  double sichtbar() const;              // length of the visible part
  double groesste() const;              // largest `versatz`; 0: everything fits
  void springen(double versatz) const;  // limited to what there is. Before the area is shown: where it starts.
  void gleiten(double versatz, int ms = 200) const;
  // Lists only: rows by their index.
  void zeileZeigen(int zeile, bool gleitend = false) const;  // scrolls as little as needed
  // For drags of your own inside the area: call it with the pointer's place in the window for every move, and with
  // nothing at the end. Near an edge it scrolls on by itself.
  void amRand(std::optional<Punkt> fenster) const;
  const std::shared_ptr<RollKern>& kern() const { return _kern; }
  bool operator==(const RollSteuerung&) const = default;

 private:
  std::shared_ptr<RollKern> _kern;
};

// The keyboard focus of one control.
class FokusGriff {
 public:
  FokusGriff();
  FokusGriff(std::nullptr_t) {}  // NOLINT
  explicit operator bool() const { return _kern != nullptr; }
  void nehmen() const;  // also before the control is shown: it gets the focus with the next frame
  void abgeben() const;
  bool hat() const;
  int hoeren(std::function<void(bool)> f) const;
  void abmelden(int nr) const;
  const std::shared_ptr<FokusKern>& kern() const { return _kern; }
  bool operator==(const FokusGriff&) const = default;

 private:
  std::shared_ptr<FokusKern> _kern;
};

// The number in a `Zahlfeld` of a dialog that reads it when it is done.
struct ZahlKern;
class ZahlSteuerung {
 public:
  explicit ZahlSteuerung(std::optional<double> wert = {});
  template <std::same_as<std::nullptr_t> T>  // a plain 0 is a number
  ZahlSteuerung(T) {}                        // NOLINT
  explicit operator bool() const { return _kern != nullptr; }
  std::optional<double> wert() const;  // nothing where there is no number, or one that the field does not allow
  void setzen(std::optional<double> wert) const;
  const FokusGriff& fokus() const;
  const std::shared_ptr<ZahlKern>& kern() const { return _kern; }
  bool operator==(const ZahlSteuerung&) const = default;

 private:
  std::shared_ptr<ZahlKern> _kern;
};
// True when each is right. Else the fields say what is wrong, and the first of them has the focus.
bool zahlenGueltig(const std::vector<ZahlSteuerung>& felder);

}  // namespace ostrel
