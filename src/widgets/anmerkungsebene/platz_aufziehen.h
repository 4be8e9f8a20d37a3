// Asking the user where on a page something goes: a signature, a table, a snapshot, or which objects are meant.
//   const auto platz = co_await platzAufziehen(e, tr("Tabelle aufziehen oder antippen"));
//   if (!platz) co_return;  // Escape, another tool, or the editor is gone
#pragma once
#include <optional>
#include <string>

#include "widgets/anmerkungsebene/ebene_teil.h"

namespace ostrel {

struct PlatzAufSeite {
  int seite = 0;                   // when it was drawn: find the page again by its `kennung` after every wait
  int64_t kennung = 0;             // of its SeitenEintrag
  PdfRechteck rahmen{};            // after a tap: of the size of a signature field, hanging from there
  std::optional<PdfPunkt> tipp{};  // it was only tapped
};

// Shows the pages if need be. An empty `hinweis` asks for the place of a signature. One request waits at a time: a new
// one ends the last without an answer.
Aufgabe<std::optional<PlatzAufSeite>> platzAufziehen(EditorPtr e, std::string hinweis = {});

// How far this has to move to lie on the page, as far as it fits.
PdfPunkt wegAufSeite(const PdfRechteck& r, const PdfRechteck& seite);

class PlatzTeil : public EbenenTeil {
 public:
  using EbenenTeil::EbenenTeil;
  using Antwort = Signal<std::optional<PlatzAufSeite>>;

  Antwort fragen();
  bool wartet() const { return _antwort.has_value(); }

  bool tipp(const SeitenZeiger& z) override;
  bool ziehAnfang(const SeitenZeiger& z) override;
  void ziehen(const SeitenZeiger& z) override;
  void ziehEnde(const SeitenZeiger& z) override;
  void ziehAbbruch() override { _zug.reset(); }
  std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) override;
  void malen(cairo_t* c, const SeitenAnsicht& s) override;
  void steuerungGeaendert() override;

 private:
  struct Zug {
    int seite = 0;
    PdfPunkt von{}, bis{};
  };
  void antworten(int seite, PdfRechteck rahmen, std::optional<PdfPunkt> tipp = {});
  void enden(std::optional<PlatzAufSeite> platz);

  std::optional<Antwort> _antwort;
  std::optional<Zug> _zug;
};

}  // namespace ostrel
