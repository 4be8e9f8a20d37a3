// What leaves a PDF page by page: pictures and plain text; and how a document is cut into several.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/modell/lesezeichen/lesezeichen_werkzeuge.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

class PdfBearbeitung;
class PdfDocument;

enum class BildFormat { png, jpeg };
std::string endungVon(BildFormat format);  // "png", "jpg"

using SeitenFortschritt = std::function<void(int seite, int seiten)>;  // the page that is worked on, from 1

// Draws pages on white with all that belongs to them, on all cores, never larger than `meistePunkte` pixels. `fertig`
// gets each picture as soon as it and all before it are there; an empty one stands for a page that cannot be drawn.
struct SeitenBild {
  int seite = 0;  // index
  int breite = 0, hoehe = 0;
  Bytes daten{};
};
struct BildAuftrag {
  std::vector<int> seiten;
  double dpi = 150;
  BildFormat format = BildFormat::jpeg;
  int guete = 90;
  double meistePunkte = 60e6;
};
Aufgabe<> seitenZeichnen(std::shared_ptr<PdfDocument> dokument, BildAuftrag auftrag, SeitenFortschritt fortschritt,
                         std::function<Aufgabe<>(SeitenBild)> fertig);
std::string bildName(const std::string& basis, int seite, int seitenzahl, BildFormat format);  // "Plan_S07.png"

// A copy without protection in which everything is part of the pages: what is filled into fields and written into text
// boxes is their text, too. `hinweis` belongs to whoever awaits this: a sentence for the user when that failed
// somewhere.
Aufgabe<Bytes> fuerTextExport(std::shared_ptr<PdfBearbeitung> dokument, std::string* hinweis = nullptr);

Aufgabe<std::vector<std::string>> seitenTexte(Bytes pdf);
Aufgabe<std::string> sichtbarerText(PdfPagePtr seite);        // without hidden layers
Aufgabe<std::vector<TextZaehlung>> seitenZaehlen(Bytes pdf);  // of the same texts
// The engine marks hyphens at the ends of lines: words are joined again, other hyphens stay.
std::string ohneTrennmarken(std::u16string_view text);
std::string textZusammensetzen(const std::vector<std::string>& texte,
                               const std::function<std::string(int nummer)>& ueberschrift);

// Parts of a document: page indices, and what they are called.
struct DokumentTeil {
  std::vector<int> seiten;
  std::string titel{};
  bool operator==(const DokumentTeil&) const = default;
};
std::vector<DokumentTeil> teileNachSeiten(int seitenzahl, int jeTeil);
std::vector<DokumentTeil> teileNachBereichen(std::string_view text, int seitenzahl);  // throws FormatFehler
std::vector<DokumentTeil> teileNachLesezeichen(const std::vector<Lesezeichen>& lesezeichen, const SeitenListe& seiten);

}  // namespace ostrel
