// The commands on annotations that are there already, for tool bar, menus, panels and keys: change, delete, stack,
// duplicate, copy and paste. Each is one undo step and selects what it has made. `editor->teil<AnmerkungsBefehle>()`.
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkungen_ausrichten.h"
#include "widgets/kern/editor_kontext.h"
#include "widgets/werkzeuge/anmerkungs_steuerung.h"

namespace ostrel {

class AnmerkungsEbene;

class AnmerkungsBefehle : public EditorTeil {
 public:
  using Liste = std::vector<AnmerkungPtr>;
  using Aenderung = std::function<AnmerkungPtr(const Anmerkung&)>;

  explicit AnmerkungsBefehle(EditorPtr editor);
  ~AnmerkungsBefehle() override;

  // What a command on this annotation means: the whole selection when it belongs to it.
  Liste gruppe(int seite, const AnmerkungPtr& a) const;
  // Locked ones stay as they are, and the user is told, unless the change concerns them, too.
  void gruppeAendern(int seite, const Liste& alte, const Aenderung& aendern, bool auchGesperrte = false);
  // A group changed without selecting it: whatever is selected stays so. Answers what they are now.
  Liste aendern(int seite, const Liste& alte, const Aenderung& aendern, bool auchGesperrte = false);
  // The main selected one; it alone stays selected.
  void auswahlAendern(const Aenderung& aendern, bool auchGesperrte = false);
  void ersetzenDurch(int seite, const AnmerkungPtr& alt, Liste neue);
  void stil(const AnmerkungsSteuerung::Stil& neu);  // of the selection and of what is drawn next

  static void beurteilen(AnmerkungsDaten& a, KommentarStatus status);  // as the user, seldom who wrote the comment
  void auswahlLoeschen();
  void umstapeln(int seite, const Liste& anmerkungen, Stapel wohin);
  void duplizieren(int seite, const Liste& anmerkungen);
  // Several turn as one thing, so that a symbol stays whole. Where nothing can turn so far, that is told.
  void drehen(int seite, const Liste& anmerkungen, double grad);  // clockwise
  Aenderung gedreht(int seite, const Liste& anmerkungen, double grad);
  void skalieren(double faktor);                                       // the selection
  void spiegeln(int seite, const Liste& anmerkungen, bool waagrecht);  // as the page is shown
  Aufgabe<> ausrichten(Ausrichtung wie);  // the selection; asks for the gap if there is one
  Aufgabe<> auswahlWiederholen();         // on pages that the user names
  Aufgabe<> auswahlText();

  // True when there was something to do, so that a key goes no further.
  bool kopieren(bool ausschneiden = false);
  PdfRechteck auswahlRahmen() const;
  bool gezeigteAuswahl();  // false: it was out of view, and is shown now
  bool einfuegen();        // on the current page
  void einfuegenHier(PunktAufSeite ort);
  void werkzeugTippen(PunktAufSeite ort);  // as if the tool had been tapped there

  std::optional<AnmerkungAufSeite> anmerkungBei(Punkt fenster) const;

  void start() override;
  void ende() override;
  bool geste(Geste geste) override;
  bool schieben(double dx, double dy) override;  // as long as a key is held: one undo step

 private:
  struct Schub;
  AnmerkungsSteuerung& st() const;
  AnmerkungsEbene& ebene() const;
  const Liste& seite(int index) const;
  bool darf() const;  // else the user knows why
  size_t loeschen();  // how many went
  void einsetzen(int seite, Liste neue);
  Liste angekommen(int seite, const Liste& alte, Liste neue) const;  // on the page; what had to give way is told
  void ersetzen(const AnmerkungAufSeite& alt, const AnmerkungPtr& neu);

  std::unique_ptr<Schub> _schub;
  struct {
    Liste da, frei;  // as they lie on the page, and as they would if it were large enough
  } _gedreht;        // by the last turn: back again, all lies where it was
  int _tasten = 0;
};

}  // namespace ostrel
