// Copies of form fields, names for new ones, and the clipboard.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "data/modell/formular/formular.h"

namespace ostrel {

using Feldnamen = std::unordered_set<std::string>;
std::string freierFeldname(std::string_view basis, const Feldnamen& vergeben);  // always with a number

FormFeldPtr feldKopie(const FormFeld& feld, std::string name, PdfPunkt versatz);  // a new field, and empty

// The clipboard for fields, shared by all open documents.
class FeldAblage {
 public:
  static FeldAblage& instanz();

  void setzen(std::vector<FormFeldPtr> felder);
  bool leer() const { return _felder.empty(); }
  // New fields with free names: at `ziel` (top left corner of the first), else a bit further down with every paste.
  std::vector<FormFeldPtr> holen(Feldnamen vergeben, std::optional<PdfPunkt> ziel = {});

 private:
  std::vector<FormFeldPtr> _felder;
  int _eingefuegt = 0;
};

}  // namespace ostrel
