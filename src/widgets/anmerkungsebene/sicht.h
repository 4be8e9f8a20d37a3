// What the window shows of the comments, for whatever goes out as it is shown (PdfBearbeitung::gezeigt).
#pragma once
#include <optional>
#include <string>

#include "widgets/kern/ausgabe.h"

namespace ostrel {

Sichtwahl sichtwahl(const EditorKontext& e);
// For paper and files: comments that are only switched off in the window are asked about. Nothing: it was given up.
Aufgabe<std::optional<Sichtwahl>> sichtErfragen(EditorPtr e);
// What stays a document keeps them all: a sentence for whoever takes them for gone, or nothing.
std::string ausgeblendetesGehtMit(const EditorKontext& e, const std::optional<SeitenWahl>& seiten = {});

}  // namespace ostrel
