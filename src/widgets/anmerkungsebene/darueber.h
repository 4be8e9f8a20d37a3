// Comments of other programs are part of the page's picture, below ours. What the file has in front of ours is painted
// once more above them.
#pragma once
#include <map>
#include <memory>

#include "widgets/kern/editor_kontext.h"
#include "widgets/malen/seiten_lage.h"
#include "widgets/malen/seiten_vorschau.h"

typedef struct _cairo cairo_t;

namespace ostrel {

class Darueber {
 public:
  void malen(cairo_t* c, const SeitenAnsicht& s, const EditorPtr& e);

 private:
  struct Seite {
    std::weak_ptr<const SeitenEintrag> fuer;
    std::vector<int> stellen{};
    std::shared_ptr<PdfDocument> dokument{};
    double faktor = 0;
    PdfImage bild{};
    bool laeuft = false;
  };
  static Aufgabe<> zeichnen(std::shared_ptr<Seite> seite, EditorPtr e, SeitenAnsicht s);

  std::map<int, std::shared_ptr<Seite>> _seiten;
};

VorschauDavor vorschauDavor(const EditorPtr& e, int seite);  // the same for the page's small picture

}  // namespace ostrel
