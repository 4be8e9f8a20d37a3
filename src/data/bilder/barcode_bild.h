// QR codes, Data Matrix codes and Code 128 bar codes: as bars for painting, and as the pictures of barcode fields.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/formular/formular.h"
#include "grund/bytes.h"

namespace ostrel {

enum class CodeArt { qr, dataMatrix, code128 };
CodeArt codeArtVon(std::string_view name);  // anything unknown is a QR code

struct Balken {
  double x = 0, y = 0, b = 0, h = 0;  // from the top left corner, y downwards
};

bool codeMoeglich(const std::string& text, std::string_view art);
// Black bars, centred in a box of this size with their quiet zone; empty when the text cannot be encoded.
std::vector<Balken> codeBalken(const std::string& text, std::string_view art, double breite, double hoehe);

// On white, with its quiet zone; nothing when the text cannot be encoded. `groesse`: the symbol's width in pixels;
// wider when its bars would be too thin for readers.
std::optional<Bytes> codeAlsPng(const std::string& text, CodeArt art, int groesse = 600);

// The value that holds the picture of a barcode field; empty when there is nothing to draw.
std::string barcodeFeldBild(const std::vector<FormFeldPtr>& felder, const FormFeld& feld);

}  // namespace ostrel
