#include "data/modell/formular/feld_ablage.h"

#include <map>
#include <utility>

namespace ostrel {

std::string freierFeldname(std::string_view basis, const Feldnamen& vergeben) {
  for (int n = 1;; ++n) {
    std::string name = std::string(basis) + std::to_string(n);
    if (!vergeben.contains(name)) return name;
  }
}

FormFeldPtr feldKopie(const FormFeld& feld, std::string name, PdfPunkt versatz) {
  return feld.kopie([&](FeldDaten& f) {
    f.name = std::move(name);
    f.wert = feld.leer();
    f.rechteck = f.rechteck.verschoben(versatz.x, versatz.y);
    f.neu = true;
    f.umgebaut = false;
    if (f.typ == FeldTyp::datum) f.formatArt.clear();  // that of the file's script
    f.quellName.clear();
    f.quellRechteck.reset();
    f.mitText.reset();
    f.quelle = nullptr;
    f.codes.clear();
    if (!feld.neu) f.drehung = 0;
  });
}

FeldAblage& FeldAblage::instanz() {
  static FeldAblage ablage;
  return ablage;
}

void FeldAblage::setzen(std::vector<FormFeldPtr> felder) {
  _felder = std::move(felder);
  _eingefuegt = 0;
}

std::vector<FormFeldPtr> FeldAblage::holen(Feldnamen vergeben, std::optional<PdfPunkt> ziel) {
  if (leer()) return {};
  PdfPunkt versatz;
  if (ziel) {
    versatz = *ziel - _felder[0]->rechteck.ecken()[0];
  } else {
    ++_eingefuegt;
    versatz = PdfPunkt{12, -12} * _eingefuegt;
  }
  std::vector<FormFeldPtr> aus;
  std::map<std::string, std::string> gruppen;  // radio buttons stay one choice
  for (const FormFeldPtr& feld : _felder) {
    std::string name = freierFeldname(feld->name, vergeben);
    if (feld->typ == FeldTyp::optionsfeld) name = gruppen.try_emplace(feld->name, std::move(name)).first->second;
    aus.push_back(feldKopie(*feld, std::move(name), versatz));
    vergeben.insert(aus.back()->name);
  }
  return aus;
}

}  // namespace ostrel
