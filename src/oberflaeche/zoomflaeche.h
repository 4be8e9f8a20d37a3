// An area whose content can be moved in both directions and zoomed, by hand, keys and program: pictures, drawings,
// plans. Its content is any node: it keeps its natural size (or its `.groesse`), is painted sharp at every zoom, and
// can be pressed. Text fields do not zoom: lay them above the area.
#pragma once
#include "oberflaeche/kern/ansicht.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

struct ZoomKern;

class ZoomSteuerung {
 public:
  ZoomSteuerung();
  ZoomSteuerung(std::nullptr_t) {}  // NOLINT
  explicit operator bool() const { return _kern != nullptr; }
  Ansicht ansicht() const;                          // where it stands, or will stand when it is gliding there
  void setzen(const Ansicht& a, int ms = 0) const;  // within its limits. Before the area is shown: where it starts.
  // Another zoom around a place in the window, or around the middle.
  void zoomen(double skala, std::optional<Punkt> fenster = {}, int ms = 200) const;
  void rollen(double dx, double dy, int ms = 0) const;  // positive shows what lies further right and down
  void einpassen(int ms = 200) const;         // all of it, but not larger than it is; stays so until it is moved
  int hoeren(std::function<void()> f) const;  // after every change of position, zoom or sizes
  void abmelden(int nr) const;
  const std::shared_ptr<ZoomKern>& kern() const { return _kern; }
  bool operator==(const ZoomSteuerung&) const = default;

 private:
  std::shared_ptr<ZoomKern> _kern;
};

struct ZoomArt {
  std::optional<ZoomSteuerung> steuerung;
  double min = 0.1, max = 8;  // it can always be seen as a whole, even below `min`
};
// Main button or finger drags, the wheel scrolls, Ctrl and the wheel or two fingers zoom; with the focus: arrows, page
// keys, Home and End, + and −, 0 for all of it.
Knoten Zoomflaeche(Knoten inhalt, ZoomArt art = {});

}  // namespace ostrel
