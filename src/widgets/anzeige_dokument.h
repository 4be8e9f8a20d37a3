// The pages as the viewer shows them below the application's own annotations. Untouched pages come straight from their
// files; only pages whose content has pending edits are written anew, each once: moving, turning or deleting pages, and
// undo, show at once.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

class AnzeigeDokument : public std::enable_shared_from_this<AnzeigeDokument> {
 public:
  explicit AnzeigeDokument(std::shared_ptr<PdfBearbeitung> bearbeitung);
  ~AnzeigeDokument();

  std::function<void()> beiNeu;                        // `seiten` changed, or writing began or ended
  std::function<void(std::exception_ptr)> beiFehler;   // the pages stay as they look; the next change tries again

  // For the viewer: the pages in the document's order, and an object for each that stands for its look.
  const std::vector<PdfPagePtr>& seiten() const { return _seiten; }
  const std::vector<std::shared_ptr<const void>>& aussehen() const { return _aussehen; }

  void angleichen();  // after every change of the document: new places now, new content as soon as it is written
  void anhalten(bool ja);  // new content waits (a text on the page is being edited)
  bool aktuell() const { return _offen.empty() && !_schreibt; }
  bool schreibt() const { return _schreibt; }
  Aufgabe<> abwarten();  // until it is up to date, or writing failed

 private:
  struct Bild;  // the look of one page: which content, and the page that shows it once it is there
  using BildPtr = std::shared_ptr<Bild>;
  struct Schluessel;

  BildPtr bildFuer(const SeitenEintrag& e, int index);
  void zeigen();
  Aufgabe<> schreiben();

  std::shared_ptr<PdfBearbeitung> _b;
  std::vector<PdfPagePtr> _seiten;
  std::vector<std::shared_ptr<const void>> _aussehen;
  std::vector<BildPtr> _gezeigt;  // by page
  std::vector<BildPtr> _bekannt;  // also of earlier states, for undo
  std::vector<BildPtr> _offen;    // to be written
  bool _schreibt = false, _haelt = false;
  Signal<int> _fertig;
};

}  // namespace ostrel
