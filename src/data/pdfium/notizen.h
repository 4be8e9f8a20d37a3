// What was said below a comment stands in the file as notes that lead to it: answers, review states and marks.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/pdf_roh/datei/pdf_wert.h"

namespace ostrel {

struct Notiz {
  std::string text, autor;
  Zeitpunkt zeit;
  std::string zustand{}, modell{};  // both empty: an answer
  std::string formatiert{};         // /RC
  std::vector<Notiz> dazu{};        // what others thought of it
};

Notiz notizVon(const Antwort& antwort);
Notiz statusNotiz(KommentarStatus status, const std::string& autor, std::optional<Zeitpunkt> zeit);  // no time: now
Notiz frueheresUrteil(const Urteil& urteil);  // without a time: before all others
Notiz markeNotiz(bool markiert, const std::string& autor);

// As an annotation beside the comment with this frame; what it leads to comes to it later.
PdfWert notizAnnotation(const Notiz& notiz, const PdfRechteck& kommentar);

}  // namespace ostrel
