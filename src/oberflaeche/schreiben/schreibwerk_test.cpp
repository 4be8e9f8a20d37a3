/*
 * Drives a field in a running window with keys, clicks, clipboards and the interface of screen
 * readers, and checks what its TextSteuerung holds afterwards. A test sets text and flags first,
 * because zeigen() builds the tree from them and then clicks into the field to give it the focus.
 * Keys go through the Treiber, or through sende() where a test has to step in before a clipboard
 * has answered.
 */
#include "oberflaeche/schreiben/schreibwerk.h"

#include <gtest/gtest.h>

#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/tastatur_kern.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/treiber.h"

using namespace ostrel;

namespace {

void sende(guint wert, guint mods = 0) {  // dead keys have no name, and nobody waits until all is quiet
  GdkEvent* e = gdk_event_new(GDK_KEY_PRESS);
  // gdk_event_free gives up a reference to the window, so the event needs one of its own.
  e->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(gtkFenster())));
  e->key.keyval = wert;
  e->key.state = mods;
  gdk_event_set_device(e, gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
  tasteEreignis(&e->key);
  gdk_event_free(e);
}

// Waits in the main loop, so answers asked for earlier can arrive meanwhile, and the tests count
// on that. A clipboard without text gives an empty string.
std::string auswahlVon(GdkAtom brett) {
  gchar* text = gtk_clipboard_wait_for_text(gtk_clipboard_get(brett));
  const std::string aus = text ? text : "";
  g_free(text);
  return aus;
}

void fremdesKopieren(const char* text) {  // as another program: it answers by way of the X server
  GdkDisplay* fremd = gdk_display_open(nullptr);
  gtk_clipboard_set_text(gtk_clipboard_get_for_display(fremd, GDK_SELECTION_CLIPBOARD), text, -1);
  // The server has to know the new owner before the test asks for the text over the other
  // connection.
  gdk_display_sync(fremd);
}

struct Schreiben : testing::Test {
  TextSteuerung text, anderer{"anderer"};
  bool getauscht = false, verdeckt = false, mehrzeilig = true, alles = false;
  std::vector<std::string> gemeldet;
  int escape = 0;
  // Declared last, so that it is destroyed first: what it builds refers to the members above.
  std::optional<Treiber> t;

  void zeigen() {
    // Reads the flags each time it runs, so a test can change getauscht later and build anew.
    t.emplace([this] {
      return Spalte({Feld({.steuerung = getauscht ? anderer : text,
                           .mehrzeilig = mehrzeilig,
                           .verdeckt = verdeckt,
                           .allesBeiFokus = alles,
                           .beiAenderung = [this](std::string s) { gemeldet.push_back(s); }})
                         .als("feld")})
          .voll()
          .tasten([this](const Taste& t) { return t.ist("Escape") && ++escape; });
    });
    t->tippe("feld");
  }
};

}  // namespace

TEST_F(Schreiben, EscapeFirstEndsWhatIsBeingComposed) {
  zeigen();
  sende(GDK_KEY_dead_acute);
  t->schreibe("e");
  EXPECT_EQ(text.text(), "é");
  t->taste("Strg+Umschalt+U");
  t->taste("Strg", false);
  // U+00E4 would be ä. The Escape that drops it must not reach the column, which counts only what
  // the field leaves over.
  t->schreibe("e4");
  t->taste("Escape");
  t->schreibe("x");
  EXPECT_EQ(text.text(), "éx");
  EXPECT_EQ(escape, 0);
  t->taste("Escape");
  EXPECT_EQ(escape, 1);
}

TEST_F(Schreiben, DeletesWhatIsSeenAsOneLetter) {
  zeigen();
  const std::string flagge = "🇩🇪", accent = "e\u0301";
  for (const std::string& zeichen : {flagge, accent, std::string("ü"), std::string("\n")}) {
    for (const bool vor : {true, false}) {
      text.setzen("a" + zeichen + "b");
      // The flag has 8 bytes: Delete starts before it at 1, Backspace behind it at 9, and both
      // must take all 8.
      const size_t ort = vor ? 1 : 1 + zeichen.size();
      text.auswaehlen(ort, ort);
      t->taste(vor ? "Entf" : "Rück");
      EXPECT_EQ(text.text(), "ab") << zeichen << vor;
    }
  }
}

TEST_F(Schreiben, UndoneChangesAreToldToo) {
  zeigen();
  t->schreibe("neu");
  t->taste("Strg+Z");
  t->taste("Strg+Y");
  t->tippe("feld", 3);
  t->tippe("kontext_rueckgaengig");
  EXPECT_EQ(gemeldet, (std::vector<std::string>{"neu", "", "neu", ""}));
}

TEST_F(Schreiben, ClipboardsThatAnswerLateWriteIntoNoOtherText) {
  zeigen();
  fremdesKopieren("fremd");
  sende('v', GDK_CONTROL_MASK);
  EXPECT_EQ(text.text(), "");
  EXPECT_TRUE(t->warteBis([&] { return text.text() == "fremd"; }, 5000));
  sende('v', GDK_CONTROL_MASK);
  text.setzen("neu");                                       // the same field goes on with something else
  EXPECT_EQ(auswahlVon(GDK_SELECTION_CLIPBOARD), "fremd");  // the answer before has arrived, too
  EXPECT_EQ(text.text(), "neu");
  sende('v', GDK_CONTROL_MASK);
  getauscht = true;
  // The field now belongs to the other text while the answer is still on its way, and neither text
  // may receive it.
  allesNeuBauen();
  bildJetzt();
  EXPECT_EQ(auswahlVon(GDK_SELECTION_CLIPBOARD), "fremd");
  t->ruhe();
  EXPECT_EQ(text.text(), "neu");
  EXPECT_EQ(anderer.text(), "anderer");
}

// Meanwhile the field has selected all of it, because it got the focus back from the menu.
TEST_F(Schreiben, ClipboardsThatAnswerLateReplaceWhatWasSelectedBefore) {
  text.setzen("12");
  alles = true;
  zeigen();
  fremdesKopieren("5");
  // Puts the cursor behind the 2 with nothing selected. If the answer replaced what the returning
  // focus selects, only 5 would be left.
  t->taste("Ende");
  t->tippe("feld", 3);
  t->tippe("kontext_einfuegen");
  EXPECT_TRUE(t->warteBis([&] { return text.text() != "12"; }, 5000));
  EXPECT_EQ(text.text(), "125");
}

TEST_F(Schreiben, ZeroCharactersOfFilesGoWithTheFirstChange) {
  // With its length given, since the literal would otherwise end at the first zero.
  text.setzen(std::string("a\0b\0", 4));
  zeigen();
  t->taste("Strg+Ende");
  t->schreibe("c");
  EXPECT_EQ(text.text(), "abc");
  // With both zeros still counted, the cursor would stand at 5.
  EXPECT_EQ(text.auswahl().second, 3u);
}

TEST_F(Schreiben, OneLineStaysOne) {
  mehrzeilig = false;
  zeigen();
  Ablagebrett::textSetzen("eins\r\nzwei\n");
  t->taste("Strg+V");
  // The break between the words, though two characters, becomes one blank, and the one at the end
  // leaves nothing.
  EXPECT_EQ(text.text(), "eins zwei");
}

TEST_F(Schreiben, TheMiddleButtonInsertsWhatWasSelected) {
  text.setzen("eins zwei");
  alles = true;
  Ablagebrett::auswahlSetzen("fremd");
  zeigen();
  EXPECT_EQ(text.auswahl().second, 9u);
  EXPECT_EQ(auswahlVon(GDK_SELECTION_PRIMARY), "fremd");  // nobody has selected anything here
  t->taste("Pos1");
  t->taste("Umschalt+Strg+Rechts");
  EXPECT_EQ(auswahlVon(GDK_SELECTION_PRIMARY), "eins");
}

TEST_F(Schreiben, ScreenReadersWritePasswordsInOrder) {
  verdeckt = true;
  zeigen();
  AtkObject* atk = gtk_widget_get_accessible(gtk_window_get_focus(GTK_WINDOW(gtkFenster())));
  for (const char* zeichen : {"a", "ß", "c"}) {
    // Asked anew each time and counted in characters: behind "aß" it is 2, although these are 3
    // bytes.
    gint ort = atk_text_get_caret_offset(ATK_TEXT(atk));
    atk_editable_text_insert_text(ATK_EDITABLE_TEXT(atk), zeichen, -1, &ort);
  }
  EXPECT_EQ(text.text(), "aßc");
  gchar* gelesen = atk_text_get_text(ATK_TEXT(atk), 0, -1);
  EXPECT_STREQ(gelesen, "***");
  g_free(gelesen);
}
