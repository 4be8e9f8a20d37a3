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
    if (f.vorlage.empty()) f.vorlage = f.quellName;
    f.quellName.clear();
    f.quellRechteck.reset();
    f.mitText.reset();
    f.quelle = nullptr;
    if (!feld.neu) f.drehung = 0;
  });
}

std::vector<FormFeldPtr> mitEigenenQuellen(const std::vector<FormFeldPtr>& vorbilder, std::vector<FormFeldPtr> kopien,
                                           const std::vector<FormFeldPtr>& seite) {
  constexpr double NAH = 6;  // points
  std::map<std::string, std::string> mitkopiert;
  std::map<std::string, PdfRechteck> orte;
  for (size_t i = 0; i < kopien.size(); ++i) mitkopiert.try_emplace(vorbilder[i]->name, kopien[i]->name);
  for (const FormFeldPtr& f : seite) orte.try_emplace(f->name, f->rechteck);
  for (size_t i = 0; i < kopien.size(); ++i) {
    if (!kopien[i]->berechnung) continue;
    const PdfPunkt weg = kopien[i]->rechteck.mitte() - vorbilder[i]->rechteck.mitte();
    const auto entsprechend = [&](const std::string& quelle) {
      if (const auto da = mitkopiert.find(quelle); da != mitkopiert.end()) return da->second;
      const auto ort = orte.find(quelle);
      if (ort == orte.end()) return quelle;
      const PdfRechteck dort = ort->second.verschoben(weg.x, weg.y);
      for (const FormFeldPtr& f : seite)
        if (f->name != quelle && f->typ == FeldTyp::text && f->rechteck.ungefaehr(dort, NAH)) return f->name;
      return quelle;
    };
    kopien[i] = kopien[i]->kopie([&](FeldDaten& f) {
      for (std::string& quelle : f.berechnung->felder) quelle = entsprechend(quelle);
    });
  }
  return kopien;
}

FeldAblage& FeldAblage::instanz() {
  static FeldAblage ablage;
  return ablage;
}

void FeldAblage::setzen(std::vector<FormFeldPtr> felder, bool ausgeschnitten) {
  _felder = std::move(felder);
  _ausgeschnitten = ausgeschnitten;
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
    const bool wieder = _ausgeschnitten && !vergeben.contains(feld->name);
    std::string name = wieder ? feld->name : freierFeldname(feld->name, vergeben);
    if (feld->typ == FeldTyp::optionsfeld) name = gruppen.try_emplace(feld->name, std::move(name)).first->second;
    aus.push_back(feldKopie(*feld, std::move(name), versatz));
    if (aus.back()->name == feld->name) aus.back() = aus.back()->kopie([&](FeldDaten& f) { f.wert = feld->wert; });
    vergeben.insert(aus.back()->name);
  }
  return aus;
}

}  // namespace ostrel
