// What people do with comments: change their text, answer, set a review state, tick, lock; open and close their
// windows. Comments of other programs take the same, as far as their files can hold it. Each change is one undo step.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "widgets/kern/editor_kontext.h"
#include "widgets/kommentare/kommentar_eintraege.h"

namespace ostrel {

class AnmerkungsSteuerung;
class KommentarKarten;

class KommentarBefehle : public EditorTeil {
 public:
  explicit KommentarBefehle(EditorPtr editor);

  // All comments of the document as it is now.
  using Eintraege = std::shared_ptr<const std::vector<KommentarEintrag>>;
  Eintraege eintraege();

  // False: the document cannot be changed at the moment.
  bool textSetzen(const Kommentar& k, const std::string& text);
  bool antworten(const Kommentar& k, const std::string& text);
  bool statusSetzen(const Kommentar& k, KommentarStatus status);
  bool markierenUmschalten(const Kommentar& k);  // ours only, as the lock
  bool sperrenUmschalten(const Kommentar& k);
  Aufgabe<> antwortErfragen(Kommentar k);
  Aufgabe<> textErfragen(Kommentar k);
  void loeschen(const Kommentar& k);  // of other programs
  Aufgabe<> alleLoeschen();           // after a question

  void zeigen(const Kommentar& k);  // brings it into view and selects it
  bool imBild(const Kommentar& k) const;
  bool gezeigt(const Kommentar& k) const;
  void springen(int richtung);  // to the next one, or the one before
  Aufgabe<> menue(Kommentar k, Rechteck neben);
  int fensterOeffnen(bool nurNichtLeere);  // of all comments that are shown; answers how many
  void seitenvorschauWaehlen();            // marks the thumbnail of the selected comment's page

  const std::shared_ptr<KommentarKarten> karten;  // what is being typed in the list

  void start() override;
  std::vector<Befehl> befehle() override;
  void geaendert(const SeitenStand& vorher) override;
  Aufgabe<> eingabeUebernehmen() override;
  Aufgabe<> eingabeFesthalten() override;

 private:
  AnmerkungsSteuerung& st() const;
  bool aendern(const Kommentar& k, const std::function<void(AnmerkungsDaten&)>& eigene,
               const std::function<void(FremdeAenderung&)>& fremde = {});
  Aufgabe<> aufDerSeite(Kommentar k);

  Kommentar _gezeigter;  // the last one: those of other programs cannot be selected
  KommentarNummern _nummern;
  Eintraege _eintraege;
  SeitenStand _stand;
  std::string _sprache;
};

}  // namespace ostrel
