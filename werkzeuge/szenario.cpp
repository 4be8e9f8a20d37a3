// szenario: drives the whole program in a real window from a script (see --help, and tests/szenarien/).
#include "oberflaeche/szenario.h"

#include <gtk/gtk.h>

#include <stdexcept>

#include "app/arbeitsbereich.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/netz/dienste.h"
#include "data/netz/nachbarn.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/treiber.h"
#include "screens/editor.h"
#include "screens/ostrel_app.h"
#include "widgets/kern/editor_kontext.h"

using namespace ostrel;

namespace {

using Worte = std::vector<std::string>;

// Both globals are set before vorbereiten and oeffnen, so the program already sees the replaced
// values when it starts. The service target becomes the loopback interface, which keeps those
// requests on this machine.
void anwendungStarten(Worte argumente) {
  netzAdressen = [] { return std::vector<std::string>(); };  // scripts look for no devices on the network
  dienstZiel = {"127.0.0.1", 9};
  OstrelApp::vorbereiten();
  OstrelApp::oeffnen(std::move(argumente));
}

// As the close button of the window does.
void schliessen(Treiber&, const Worte&) { gtk_window_close(GTK_WINDOW(Fenster::widget())); }

void erwarteEnde(Treiber& t, const Worte&) {
  if (!t.warteBis([] { return !Fenster::offen(); }, 10000)) throw std::runtime_error("the window is still open");
}

// Gives the document in front another title.
void aendern(Treiber&, const Worte& worte) {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  // at(0) throws std::out_of_range if the script gives no title. The entry is written straight
  // into the map, so geaendert follows to report the change.
  a.aktiverTab()->bearbeitung->metadaten["Title"] = worte.at(0);
  a.geaendert();
}

// Throws instead of returning null, so callers can dereference the result unchecked.
EditorPtr editor() {
  const EditorPtr e = vordererEditor();
  if (!e) throw std::runtime_error("no document is shown");
  return e;
}

std::optional<Punkt> seitenort(int seite, Punkt pdf) {
  const BetrachterSteuerung& b = editor()->betrachter;
  // Scripts count pages from 1, the viewer from 0: page 1 becomes index 0.
  const SeitenStelle stelle{seite - 1, {pdf.x, pdf.y}};
  if (!b.bereit() || !b.seite(stelle.index)) return std::nullopt;
  // Scrolls to an empty rectangle at the point first, because the window position computed next
  // depends on what the view shows.
  b.gehZuRechteck(stelle.index, {pdf.x, pdf.y, pdf.x, pdf.y}, SeitenLage::standard, 0);
  return b.fensterPunkt(stelle);
}

// Commands that only menus offer, by their id.
void befehl(Treiber& t, const Worte& worte) {
  if (!editor()->befehlen(worte.at(0))) throw std::runtime_error("cannot be used now");
  t.ruhe();
}

void erwarteAblage(Treiber& t, const Worte& worte) {
  std::optional<std::string> text;
  bool da = false;
  // The references are parameters, not captures: the closure dies with this statement, while the
  // coroutine frame keeps its parameters across co_await.
  starten([](std::optional<std::string>& text, bool& da) -> Aufgabe<> {
    text = co_await Ablagebrett::text();
    // Set last, so the wait ends only once text is filled in. A flag of its own is needed because
    // text may stay empty even after reading.
    da = true;
  }(text, da));
  t.warteBis([&] { return da; });
  // An empty optional equals no string, so a clipboard without text fails even against an expected
  // "".
  if (text != worte.at(0)) throw std::runtime_error("the clipboard has \"" + text.value_or("") + "\"");
}

}  // namespace

int main(int anzahl, char** argumente) {
  return szenarioHaupt(anzahl, argumente,
                       {.starten = anwendungStarten,
                        .seitenort = seitenort,
                        .befehle = {{"schliesse", schliessen},
                                    {"erwarte_ende", erwarteEnde},
                                    {"aendere", aendern},
                                    {"befehl", befehl},
                                    {"erwarte_ablage", erwarteAblage}}});
}
