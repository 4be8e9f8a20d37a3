// What screen readers learn of our surfaces: role, name, state, and how to press them.
#pragma once
#include <gtk/gtk.h>

#include "oberflaeche/element.h"

namespace ostrel {

// The class of what is named after its value alone: the label that stands before it is told, too.
inline constexpr char NUR_WERT[] = "nur_wert";

void vorlesbar(Element& e);  // after every change of an element
GType zugangTyp();           // the accessible object of our widget class
GType textZugangTyp();       // that of fields which are surfaces themselves
GType reglerZugangTyp();     // that of sliders

// What a slider tells screen readers, and takes from them.
class Regler {
 public:
  struct Stand {
    double wert, min, max, schritt;
    std::string text;  // the value in words
  };
  virtual ~Regler() = default;
  virtual Stand stand() const = 0;
  virtual void stellen(double wert) = 0;
};
void wertVorlesen(Element& e);  // of a slider: it has moved
void neuVorlesen(Element& e);   // its `vorleseText` is another now

// Of several parts that share the focus, screen readers hear the chosen one. After the focus has come.
void fokusVorlesen(Element& e);

void cursorVorlesen(Element& e);  // of a text field: it has moved
void aenderungVorlesen(Element& e, size_t von, const std::string& weg, const std::string& dazu);

}  // namespace ostrel
