// szenario: drives the whole program in a real window from a script (see --help, and tests/szenarien/).
#include "oberflaeche/szenario.h"

#include <gtk/gtk.h>

#include <stdexcept>

#include "app/arbeitsbereich.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/treiber.h"
#include "screens/ostrel_app.h"

using namespace ostrel;

namespace {

using Worte = std::vector<std::string>;

void anwendungStarten(Worte argumente) {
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
  a.aktiverTab()->bearbeitung->metadaten["Title"] = worte.at(0);
  a.geaendert();
}

}  // namespace

int main(int anzahl, char** argumente) {
  return szenarioHaupt(anzahl, argumente,
                       {.starten = anwendungStarten,
                        .befehle = {{"schliesse", schliessen}, {"erwarte_ende", erwarteEnde}, {"aendere", aendern}}});
}
