// The pages as the viewer shows them below the application's own annotations. Untouched pages come straight from their
// files; only pages whose content has pending edits are written anew, each once: moving, turning or deleting pages, and
// undo, show at once.
#pragma once
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

class AnzeigeDokument : public std::enable_shared_from_this<AnzeigeDokument> {
 public:
  explicit AnzeigeDokument(std::shared_ptr<PdfBearbeitung> bearbeitung);
  ~AnzeigeDokument();

  std::function<void()> beiNeu;                       // other pages or looks, or writing began or ended
  std::function<void(std::exception_ptr)> beiFehler;  // pages keep their old look; the next change tries again
  std::function<int()> wichtigste;                    // pages near this one are written first

  // For the viewer: the pages in the document's order, and an object for each that stands for its look.
  const std::vector<PdfPagePtr>& seiten() const { return _seiten; }
  const std::vector<std::shared_ptr<const void>>& aussehen() const { return _aussehen; }
  const std::vector<int64_t>& blaetter() const { return _blaetter; }

  // For whoever asks what a page says or holds: with all changes that wait to be saved, which `seiten` may still lack.
  Aufgabe<std::vector<PdfPagePtr>> fertigeSeiten();
  void angleichen();       // after every change of the document: new places now, new content as soon as it is written
  void anhalten(bool ja);  // new content waits while a text is being edited on its page
  bool schreibt() const { return _schreibt; }
  Aufgabe<> abwarten();  // until everything is shown as it is, or writing has failed
  void enden();          // the editor closes: writes no more

 private:
  struct Feldort;
  struct Inhalt;  // what the look of a page depends on
  struct Bild;    // a look, and the page that shows it once there is one
  struct Wegweiser;
  class Seite;
  using BildPtr = std::shared_ptr<Bild>;

  struct Bekannte {  // the looks of one page of a file
    std::vector<BildPtr> bilder;
    BildPtr zuletzt;  // shown last: stands in for one that is still being written
  };

  BildPtr bildFuer(const SeitenEintragPtr& e, int index);
  std::vector<std::string> umgeschalteteEbenen();
  std::vector<BildPtr> offene() const;
  void zeigen();
  void aufraeumen();
  Aufgabe<> schreiben();
  Aufgabe<> schreiben(std::vector<BildPtr> bilder);

  std::shared_ptr<PdfBearbeitung> _b;
  Ebenen _ebenenDerDatei;                          // as the pages on screen show them
  std::vector<std::string> _ebenen;                // shown otherwise than in the file
  std::string _name;                               // which headers and footers may show
  std::optional<std::set<int64_t>> _ohneSignatur;  // pages that showed one, once all are to go
  SeitenStand _stand;
  std::vector<BildPtr> _bilder;     // of the present pages
  std::vector<PdfPagePtr> _seiten;  // what is shown of them now
  std::vector<std::shared_ptr<const void>> _aussehen;
  std::vector<int64_t> _blaetter;
  std::unordered_map<const PdfPage*, Bekannte> _bekannte;
  std::list<BildPtr> _geschrieben;  // the latest first: undo may want them again
  std::vector<std::shared_ptr<PdfDocument>> _quellen;
  std::shared_ptr<Wegweiser> _wege;
  bool _schreibt = false, _haelt = false, _endet = false;
  Signal<int> _ruhe;
};

}  // namespace ostrel
