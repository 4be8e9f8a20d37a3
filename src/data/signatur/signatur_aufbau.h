// Where everything in a visible signature goes. The file and the preview on the screen both follow it.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/bilder/bildpunkte.h"
#include "data/signatur/signatur_stil.h"
#include "grund/geometrie.h"
#include "grund/zeit.h"

namespace ostrel {

// In points, from the lower left corner upwards.
struct SignaturAufbau {
  struct Zeile {
    bool fett = false;
    double groesse = 0;
    std::string text{};
    double x = 0, y = 0;  // where the baseline begins
  };
  std::optional<PdfRechteck> grafik{};
  std::vector<Zeile> zeilen{};
};

struct SignaturTexte {
  std::string grund, name, ort, aussteller;
  Zeitpunkt zeit;
};

SignaturAufbau signaturAufbau(const SignaturStil& stil, std::optional<double> verhaeltnis, const SignaturTexte& texte,
                              double breite, double hoehe);
std::optional<Bildpunkte> signaturBild(const SignaturStil& stil);  // RGBA; none when strokes or text alone are shown
std::optional<double> grafikVerhaeltnis(const SignaturStil& stil, const std::optional<Bildpunkte>& bild);

bool standardSchriftReicht(std::string_view text);  // Helvetica has all its characters

}  // namespace ostrel
