// The state of the properties panel. panel.cpp has its text fields and general sections, panel_format.cpp what concerns
// the look of annotations.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/eigenschaften/eigenschaften_teil.h"

namespace ostrel {

struct PanelEingaben {
  EditorPtr editor;
  std::shared_ptr<EigenschaftenTeil> teil;
};

// Rows that go stay alive, hidden, for when they come back: to make all their controls takes longer than the frame in
// which the panel follows the selection.
class Ruhende {
 public:
  // Call it once per build with the complete list: whatever is missing from it is appended as
  // hidden.
  Kinder mit(const Kinder& gezeigte);

 private:
  // The last node shown under each key. Nothing is removed from it, so its size is bounded by the
  // number of different keys.
  std::map<std::string, Knoten> _da;
};

// State of the open panel. _quelle is what the panel shows, while each field has a source of its
// own that may lag behind it during typing. _stand is the document state up to which folgen has
// brought those sources.
class EigenschaftenPanel : public ZustandMit<PanelEingaben> {
  using Art = AnmerkungsArt;
  using Aenderung = AnmerkungsAenderung;
  using Liste = std::vector<AnmerkungPtr>;

  using QuellePtr = std::shared_ptr<const Quelle>;
  struct Feldstand {
    TextSteuerung text;
    FokusGriff fokus;
    // gefuellt is the text last put in or committed, the measure for getippt(). fehler is shown at
    // the input and cleared on focus or when another source is taken over.
    std::string gefuellt, fehler;
    // Set by fuellen before any commit, and read there without a test for null.
    QuellePtr quelle;
    bool getippt() const { return text.text() != gefuellt; }
  };

  std::map<std::string, Feldstand, std::less<>> _felder;
  QuellePtr _quelle = std::make_shared<const Quelle>();  // the selection
  SeitenStand _stand;
  // Two separate stores: _teile for whole sections, _zeilen for the rows of format and position
  // inside the annotation section. Their keys do not get mixed.
  Ruhende _teile, _zeilen;
  // The subscription calls into this panel and must end with it, hence the reset in ende().
  Abo _steuerung;
  const TextSteuerung _vorgabeGroesse;
  const FokusGriff _vorgabeFokus;

  EditorKontext& e() const { return *ein().editor; }
  AnmerkungsSteuerung& st() const { return *e().teil<AnmerkungsTeil>()->steuerung; }
  bool einzeln() const { return _quelle->alle.size() == 1; }

  // ------------------------------------------------------------- panel.cpp
  void start() override;
  void ende() override;
  void eingabenGeaendert(const PanelEingaben& alt) override;
  Quelle jetzt() const;
  void abgleichen();  // with the selection and the document
  void folgen();      // sources whose annotations were changed
  void fuellen(const std::string& name, Feldstand& feld);
  bool uebernehmen(const std::string& name);  // true: it changes something
  void alleUebernehmen();
  void vorgabeUebernehmen();
  // For controls that act at once, such as choices and check marks. The change goes to the source
  // shown, not to that of a text field, and through the same queue, so it keeps its order with
  // text commits.
  void aendern(Aenderung f, bool auchGesperrte = false) {
    ein().teil->aendern(*_quelle, {std::move(f), auchGesperrte});
  }

  static Knoten abschnitt(std::string titel);
  static Knoten zeile(std::string schluessel, std::string titel, Knoten inhalt);
  Knoten feld(const std::string& name, std::string einheit = {}, std::string hinweis = {}, bool zahl = true,
              int zeilen = 1);
  Knoten feldzeile(const std::string& name, std::string titel, std::string einheit = {}, std::string hinweis = {},
                   bool zahl = true);
  static Knoten wahlzeile(const std::string& schluessel, std::string titel, std::vector<Wahl> werte, std::string wert,
                          Rueckruf<std::string> bei, std::string platzhalter = {});
  static Knoten hakenzeile(const std::string& schluessel, std::string titel, bool an, Rueckruf<bool> bei);
  // A choice between members of an enum. The option value is the name from nameVon, which ausName
  // turns back into the member; a name it does not know leads to no call of bei.
  template <class E>
  static Knoten mitgliedzeile(const std::string& schluessel, std::string titel, const std::vector<E>& werte, E wert,
                              std::function<void(E)> bei) {
    std::vector<Wahl> liste;
    for (const E w : werte) liste.push_back({.wert = std::string(nameVon(w)), .text = tr(bezeichnungVon(w))});
    return wahlzeile(schluessel, std::move(titel), std::move(liste), std::string(nameVon(wert)),
                     [bei = std::move(bei)](const std::string& name) {
                       if (const auto w = ausName<E>(name)) bei(*w);
                     });
  }

  std::string titel() const;
  Kinder radierer();
  Kinder werkzeug(Art art);
  Kinder eigenschaften();
  Kinder allgemein(const Anmerkung& a);
  Kinder auswertung() const;
  Kinder lage(const Anmerkung& a);
  Knoten ohneAuswahl();
  Knoten bauen() override;

  // ------------------------------------------------------------- panel_format.cpp
  Kinder format(const Anmerkung& a);
  Kinder linienenden(const Anmerkung& a);
  Kinder bereichsrand(const Anmerkung& a);
  Kinder messrahmen(const Anmerkung& a);
  Kinder textvorgaben(Art art);
  // `setzen` takes what changes a format, since each annotation has its own.
  using FormatSetzer = std::function<void(std::function<void(TextFormat&)>)>;
  static Kinder textformat(const TextFormat& f, const FormatSetzer& setzen, bool entfernen);
  static Knoten palette(const std::string& vorsatz, std::optional<Farbe> farbe, const std::function<void(Farbe)>& bei,
                        Knoten extra = {});
  Knoten galerie(const Anmerkung& a);
  Kinder fuellfarbe(const Anmerkung& a);
  Kinder textfarbe(const Anmerkung& a);
  Kinder schrift(const Anmerkung& a);
  static Knoten mischmodus(const std::string& schluessel, const std::vector<Mischmodus>& werte, Mischmodus wert,
                           std::function<void(Mischmodus)> bei);
  static Knoten unterstreichstil(const std::string& schluessel, bool gewellt, std::function<void(bool)> bei);

  // Sets one member in all selected annotations, each through a changed copy. The type of neu is
  // not deduced, so a string literal, for example, can be given for a std::string member.
  template <class T>
  void setzen(T AnmerkungsDaten::*wert, std::type_identity_t<T> neu, bool (*fuer)(Art) = nullptr,
              bool auchGesperrte = false) {
    aendern(
        [=](const Anmerkung& a) {
          return a.kopie([&](AnmerkungsDaten& k) {
            // With a filter, annotations of other kinds in a mixed selection keep their value.
            if (!fuer || fuer(a.art)) k.*wert = neu;
          });
        },
        auchGesperrte);
  }
};

}  // namespace ostrel
