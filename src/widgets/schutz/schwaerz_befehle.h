// Redaction in two steps, marking and applying, and the clean-up of what a document tells beside its pages.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "data/dokument/schwaerz_muster.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SchwaerzBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  std::vector<Befehl> befehle() override;
  void geaendert(const SeitenStand& vorher) override;

  Aufgabe<> anwenden();
  Aufgabe<> trefferVormerken();  // of the text search
  Aufgabe<> musterVormerken();
  // Where else texts stand that were redacted is told, and chosen. `nurWennLohnend`: comments alone are no reason to
  // ask, unless they hold such a text. True when it was done.
  Aufgabe<bool> bereinigen(bool nurWennLohnend = false);

  struct Daneben {
    std::set<int> kommentare, felder;  // the pages of those that hold a hit where nobody sees it
  };

 private:
  // Fields and text boxes that show a hit are marked, too. `feldTrifft`: where the name of a field counts, too.
  Daneben danebenVormerken(std::map<int, std::vector<PdfRechteck>>& flaechen,
                           const std::function<bool(const std::string&)>& trifft,
                           const std::function<bool(const FormFeld&, const std::string&)>& feldTrifft = {}) const;
  // First and last name, area code and number may be fields of their own: what `trifft` finds in none of them alone.
  // `rufnummer`: no name of theirs speaks against a telephone.
  void geteilteFelderVormerken(std::map<int, std::vector<PdfRechteck>>& flaechen,
                               const std::function<bool(const std::string&, bool rufnummer)>& trifft) const;
  Aufgabe<std::set<int>> anders(std::string begriff, std::map<int, std::vector<PdfRechteck>> vorgemerkt) const;
  std::set<int> danebenAnders(const std::string& begriff,
                              const std::map<int, std::vector<PdfRechteck>>& vorgemerkt) const;
  // What a search finds where links lead and in bookmarks, with its own term.
  Aufgabe<std::vector<std::string>> nebenSeiten(MusterSuche suche) const;
  void vormerken(const std::map<int, std::vector<PdfRechteck>>& flaechen);  // one step

  struct Schwaerzung {
    std::weak_ptr<const SeitenListe> davor, danach;  // undo brings back the very same lists
    std::vector<std::string> texte;
    bool zurueckgenommen = false;
  };
  std::vector<std::string> geschwaerzteTexte() const;
  Aufgabe<std::string> nochDa() const;      // a sentence, for those who gave up the clean-up and save all the same
  std::vector<Schwaerzung> _schwaerzungen;  // since the document was opened
  std::vector<std::string> _nebenSeiten;    // goes with what is marked
};

}  // namespace ostrel
