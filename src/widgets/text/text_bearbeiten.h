// Changing the text that stands on the pages: a tap selects a line or paragraph, another one writes in it. Every change
// is one undo step. Corrections of reviewers are carried out here, too.
//   text_bearbeiten.cpp: taps and what becomes of them · text_block.cpp: the frame around the selected text, its bar
//   and its menu
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "widgets/anmerkungsebene/objekt_rahmen.h"
#include "widgets/anmerkungsebene/seitentext_schreiben.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class TextBearbeiter : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  enum class Tippart {
    einfach,
    imBlock,  // inside the frame of the selected text
    direkt,   // writes at once, without a place for the cursor
  };
  Aufgabe<> antippen(int seite, PdfPunkt punkt, Tippart art = Tippart::einfach);
  Aufgabe<> objektMenue(Punkt fenster);
  Aufgabe<> korrekturAnnehmen(int seite, AnmerkungPtr marke);
  void korrekturAblehnen(int seite, const AnmerkungPtr& marke);

  // What others need of it: what is being written becomes part of the document, and the pages show it.
  Aufgabe<bool> abgeschlossen();

  void start() override;
  void ende() override;
  std::vector<Befehl> befehle() override;
  std::vector<std::shared_ptr<SeitenEbene>> ebenen() override;
  void geaendert(const SeitenStand& vorher) override;
  bool geste(Geste geste) override;
  Aufgabe<> eingabeUebernehmen() override;
  Aufgabe<> eingabeFesthalten() override;

  // The selected text with its frame.
  struct Block {
    int64_t kennung = 0;
    TextObjektInfo info{};
    SeitenEintragPtr eintrag{};  // the text is known for this state
    std::vector<int> objekte{};  // once it was moved: those of the page that it consists of
  };
  Kinder blockKnoten(const SeitenAnsicht& s);

 private:
  struct Tipp {
    int seite = -1;
    PdfPunkt punkt{};
    double zeit = -1e9;
    PdfPunkt weg{};  // how far the words there have moved since: the tap ended typing above them
  };
  Aufgabe<> tippAblauf(int seite, PdfPunkt& punkt, Tippart art, bool doppelt);
  void blockSetzen(std::optional<Block> neu);
  PdfPagePtr gezeigte(int seite) const;               // with every pending change
  bool frei();                                        // else the user is told to wait
  Aufgabe<PdfPagePtr> bereiteSeite(int64_t kennung);  // the page, when a change of its text can begin

  void geschrieben(Seitentext t, std::optional<TextAenderung> a);
  void merken(Seitentext t, std::optional<TextAenderung> a);
  Aufgabe<> nachtragen(Seitentext t, bool schonDa);
  Aufgabe<> dialog(Seitentext t, bool ausFeld);
  Aufgabe<bool> uebernehmen(int64_t kennung, TextAenderung a, std::string meldung = {}, AnmerkungPtr korrektur = {});
  Aufgabe<std::string> schriftName(PdfPagePtr seite, TextAenderung a);
  Aufgabe<bool> stehtNoch(int64_t kennung, TextAenderung a);

  Kinder blockLeiste();
  Aufgabe<> blockSchreiben();
  Aufgabe<> blockWeiterschreiben();
  bool ausDemBlick() const;  // one has gone to look something up: keys lead back into the text
  Aufgabe<> zurueckInText();
  bool taste(const Taste& t);
  Aufgabe<> blockAktion(RahmenAktion aktion);
  Aufgabe<> blockAbbilden(std::array<double, 6> matrix);
  Aufgabe<> blockDrehen();
  Aufgabe<> blockMasse();
  Aufgabe<> textLoeschen(int64_t kennung, TextObjektInfo info);
  Aufgabe<> schriftDetails(TextObjektInfo info);

  std::shared_ptr<AnmerkungsEbene> _ebene;
  std::shared_ptr<SeitentextTeil> _feld;
  std::shared_ptr<SeitenEbene> _rahmen;
  std::optional<Block> _block;
  PdfPunkt _blockPunkt;  // where the tap was that selected it
  const Anker _blockAnker;
  Anschlag _anschlag;
  std::string _getippt;              // what keys typed into the selected text while it opens
  std::optional<Taste> _zeilenrand;  // Home or End, for the line that was clicked
  bool _oeffnet = false;
  int _tasten = 0;
  Tipp _letzter;
  bool _tippLaeuft = false, _doppeltippWartet = false;
  std::pair<int64_t, std::vector<TextZeile>> _beimSchreiben;  // a page and its lines: they stay while one types
  std::optional<Signal<int>> _uebernahme;                     // a change is on its way into the pages
  int _uebernahmeNr = 0;
  struct Gemerkt {  // what a save has taken while it was being written
    TextAenderung aenderung{};
    SeitenStand danach{};  // the document with it
    SeitenEintragPtr seiteDavor{}, seiteDanach{};
  };
  void gemerktesZurueck(int64_t kennung, const Gemerkt& gemerkt);  // what was typed since takes its place
  std::optional<Gemerkt> _gemerkt;
  struct Unterbrochen {  // what was being written when its page or its document left the view
    Seitentext text{};
    size_t cursor = 0;
    SeitenStand danach{};  // with what had been typed; as long as the document is still so, it goes on as if never left
    bool geaendert = false;
  };
  std::optional<Unterbrochen> _unterbrochen;
  std::optional<std::pair<int64_t, std::vector<TextAenderung>>>
      _zuletzt;  // a page's texts as the last change left them
};

PdfRechteck textRahmen(const TextObjektInfo& info);  // around all its lines
PdfPunkt beginnVon(const TextObjektInfo& info);
// A full page: nothing stays unreadable unless the user wants it so. Answers whether it does.
// `getan`: what is taken back otherwise, and told.
Aufgabe<bool> ohnePlatzLassen(EditorPtr e, std::vector<std::string> hinweise, std::function<void()> rueckgaengig,
                              std::string getan);
// Whether the text there belongs to an object that pages take in as a whole: its letters cannot be changed.
Aufgabe<bool> imEingebettetenObjekt(PdfPagePtr seite, PdfPunkt punkt);

}  // namespace ostrel
