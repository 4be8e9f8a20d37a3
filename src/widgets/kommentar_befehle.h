// What people do with comments: change their text, answer, set a review state, tick, lock; open and close their windows.
// Comments of other programs take the same, as far as their files can hold it. Each change is one undo step.
#pragma once
#include "widgets/editor_kontext.h"
#include "widgets/kommentar_eintraege.h"

namespace ostrel {

class KommentarKarten;

class KommentarBefehle : public EditorTeil {
 public:
  explicit KommentarBefehle(EditorPtr editor);
  ~KommentarBefehle() override;

  void textSetzen(const Kommentar& k, const std::string& text);
  void antworten(const Kommentar& k, const std::string& text);
  void statusSetzen(const Kommentar& k, KommentarStatus status);
  void markierenUmschalten(const Kommentar& k);  // ours only
  void sperrenUmschalten(const Kommentar& k);    // ours only
  Aufgabe<> antwortErfragen(Kommentar k);
  Aufgabe<> textErfragen(Kommentar k);
  void loeschen(const Kommentar& k);  // of other programs

  void zeigen(const Kommentar& k);  // goes to its page and selects it
  Aufgabe<> menue(Kommentar k, Rechteck neben);
  int fensterOeffnen(bool nurNichtLeere);  // of all comments that are shown; answers how many
  void seitenvorschauWaehlen();            // the thumbnail of the selected comment's page

  const std::shared_ptr<KommentarKarten> karten;  // what is being typed in the list

  void start() override;
  std::vector<Befehl> befehle() override;
  Aufgabe<> eingabeUebernehmen() override;

 private:
  bool darf() const;
  void aendern(const Kommentar& k, const std::function<void(AnmerkungsDaten&)>& eigene,
               const std::function<FremdeAenderung(const FremdeAnmerkung&)>& fremde);
};

}  // namespace ostrel
