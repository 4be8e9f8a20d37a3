// What screen readers hear of controls that share the focus, and of sliders.
#include "oberflaeche/kern/zugang.h"

#include <gtest/gtest.h>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/treiber.h"

namespace ostrel {
namespace {

// The tests walk this form by Tab: options, slider, then the two `Auswahl`. The slider and the
// last `Auswahl` get no name of their own; theirs must come from the `Text` that stands before
// them.
class Formular : public ZustandMit<> {
 public:
  std::string farbe = "rot";
  // One step of 10 up from here is the 30 that the test expects.
  double deckkraft = 20;

 private:
  Knoten bauen() override {
    return Spalte({Optionen({.werte = {{.wert = "rot", .text = "Rot"}, {.wert = "blau", .text = "Blau"}},
                             .wert = farbe,
                             .bei = [this](std::string neu) { neuBauen([&] { farbe = neu; }); }}),
                   Text("Deckkraft"),
                   Schieber({.wert = deckkraft,
                             .min = 0,
                             .max = 100,
                             .schritt = 10,
                             .bei = [this](double neu) { neuBauen([&] { deckkraft = neu; }); }}),
                   Auswahl({.werte = {{.wert = "a4", .text = "A4"}}, .wert = "a4", .beschriftung = "Format"}),
                   Zeile({Text("Status"), Auswahl({.werte = {{.wert = "x", .text = "Offen"}}, .wert = "x"})})});
  }
};

// Asked anew on each call, as the focus may have moved to another widget since.
AtkObject* vorn() { return gtk_widget_get_accessible(gtk_window_get_focus(GTK_WINDOW(gtkFenster()))); }

// The names of all that says it has the focus, the innermost last.
std::string mitFokus(AtkObject* o) {
  AtkStateSet* menge = atk_object_ref_state_set(o);
  // An object may have no name, and a null pointer must not reach `std::string`.
  std::string aus = atk_state_set_contains_state(menge, ATK_STATE_FOCUSED) ? atk_object_get_name(o) ?: "" : "";
  g_object_unref(menge);
  for (int i = 0; i < atk_object_get_n_accessible_children(o); ++i) {
    AtkObject* kind = atk_object_ref_accessible_child(o, i);
    // Names are joined without a separator, so a plain "Rot" proves that no other named object
    // claims the focus as well.
    aus += mitFokus(kind);
    g_object_unref(kind);
  }
  return aus;
}

TEST(Zugang, SagtWoDieTastenSindUndWasSieAendern) {
  Treiber t([] { return teil<Formular>(); });
  EXPECT_EQ(t.zugang("rot").rolle, "radio button");
  EXPECT_EQ(t.zugang("rot").name, "Rot");  // once, although its label says it, too
  t.taste("Tab");
  EXPECT_EQ(mitFokus(vorn()), "Rot");
  // The arrow moves the choice inside the group, while the next Tab leaves the group as a whole.
  t.taste("Unten");
  EXPECT_EQ(mitFokus(vorn()), "Blau");
  t.taste("Tab");
  EXPECT_STREQ(atk_object_get_name(vorn()), "Deckkraft");
  t.taste("Rechts");
  double wert = 0;
  atk_value_get_value_and_text(ATK_VALUE(vorn()), &wert, nullptr);
  EXPECT_EQ(wert, 30);
  // The other direction: here the screen reader sets the value, and reading it back must give the
  // same.
  atk_value_set_value(ATK_VALUE(vorn()), 70);
  atk_value_get_value_and_text(ATK_VALUE(vorn()), &wert, nullptr);
  EXPECT_EQ(wert, 70);
  t.taste("Tab");
  EXPECT_STREQ(atk_object_get_name(vorn()), "Format: A4");
  EXPECT_EQ(atk_object_get_role(vorn()), ATK_ROLE_PUSH_BUTTON);
  // No `beschriftung` here, so "Status" can only come from the neighbour in the `Zeile`.
  t.taste("Tab");
  EXPECT_STREQ(atk_object_get_name(vorn()), "Status: Offen");
}

// What is undone or chosen beside a field is said like what is typed there.
TEST(Zugang, SagtWasImFeldAndersWird) {
  // Declared before the `Treiber`, whose lambda refers to it, so that it is destroyed after it.
  const TextSteuerung text("Sie wohnt in Ulm");
  Treiber t([&] { return Eingabe({.steuerung = text, .anfangsFokus = true}).als("ort"); });
  t.ruhe();
  std::string gesagt;
  // GTK takes plain function pointers, so the listeners capture nothing and get `gesagt` as their
  // last argument.
  const auto hoeren = [&](const char* signal, void (*f)(AtkObject*, gint, gint, const gchar*, std::string*)) {
    g_signal_connect(vorn(), signal, G_CALLBACK(f), &gesagt);
  };
  hoeren("text-insert", [](AtkObject*, gint, gint, const gchar* s, std::string* aus) { *aus += std::string("+") + s; });
  hoeren("text-remove", [](AtkObject*, gint, gint, const gchar* s, std::string* aus) { *aus += std::string("-") + s; });
  t.taste("Rück");
  t.taste("Strg+Z");
  // Backspace is told as "-m". Undo then replaces the whole word, "-Ul" and "+Ulm", not the
  // missing letter alone. The exchange empties the record for the second half.
  EXPECT_EQ(std::exchange(gesagt, ""), "-m-Ul+Ulm");
  text.auswaehlen(0, text.text().size());
  text.einfuegen("Wien");
  EXPECT_EQ(gesagt, "-Sie wohnt in Ulm+Wien");
}

}  // namespace
}  // namespace ostrel
