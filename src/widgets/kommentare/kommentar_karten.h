// The texts that are being typed in the cards of the comment list. They belong to their comment: neither scrolling nor
// a changed list moves or loses them, and what was typed reaches the document as soon as its field is left.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "oberflaeche/griffe.h"
#include "widgets/kommentare/kommentar_eintraege.h"

namespace ostrel {

class KommentarKarten : public std::enable_shared_from_this<KommentarKarten> {
 public:
  struct Karte {
    TextSteuerung text, antwort;
    FokusGriff textFokus, antwortFokus;
    std::string gezeigt;  // the stored text that the field was filled with
    bool antwortOffen = false;
    bool getippt() const { return text.text() != gezeigt; }
  };

  // They answer false when the document cannot be changed at the moment; the text stays in its field then.
  std::function<bool(const Kommentar&, const std::string&)> beiText, beiAntwort;
  std::function<void(const Kommentar&)> beiBetreten;  // somebody begins to write in its card
  std::function<void()> neu;                          // a card looks different now
  // What a typed text means in this document: links show and take the labels of its pages.
  std::function<std::string(const Anmerkung&, const std::string&)> gemeint =
      [](const Anmerkung&, const std::string& text) { return text; };

  Karte& karte(const KommentarEintrag& e);
  bool inArbeit(int nr) const;
  void antwortOeffnen(int nr);
  // The document's comments as they are now: fields that nobody typed into show what is stored.
  void angleichen(const std::vector<KommentarEintrag>& eintraege);
  void uebernehmen();  // everything typed becomes part of the document
  void festhalten();   // the same, and whoever was writing an answer goes on with the next one
  bool leer() const { return _karten.empty(); }

 private:
  struct Platz {
    Kommentar kommentar;
    Karte karte;
  };
  void betreten(int nr);
  void textUebernehmen(int nr);
  void antwortUebernehmen(int nr);

  std::map<int, Platz> _karten;  // by the comment's number
  int _betreten = 0;             // the last one: who looks something up on other pages stays there
};

}  // namespace ostrel
