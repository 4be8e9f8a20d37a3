// What both ways of saving need: a new file out of pages (speichern.cpp), and the opened file with its changes
// (fortschreiben.cpp).
#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "data/dokument/schreib_optionen.h"
#include "data/dokument/seiten_eintrag.h"
#include "data/modell/formular/feld_werte.h"
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"
#include "data/pdfium/formular_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"

namespace ostrel {

class PdfBearbeitung;

// Runs passes one after another. One that cannot read the file leaves nothing behind and is named to the user.
struct Durchgaenge {
  PdfRoh& roh;
  std::vector<std::string>& hinweise;

  template <class F>
  void lauf(std::string_view was, F&& pass) {
    const size_t marke = roh.marke();
    try {
      pass();
    } catch (const PdfFormatFehler& fehler) {
      roh.zurueck(marke);
      melden(was, fehler);
    }
  }

 private:
  void melden(std::string_view was, const PdfFormatFehler& fehler);
};

// What PDFium draws for a save, by page or sheet, and what the passes need to complete it.
struct Zeichnung {
  std::map<int, std::vector<AnmerkungPtr>> anmerkungen;
  std::set<AnmerkungPtr> beantwortet;  // among them: the file has their answers and states
  std::map<int, std::vector<std::pair<std::string, FormFeldPtr>>> neueFelder;
  std::map<std::string, Bytes> toene;  // recordings, by the marks of their annotations
  std::optional<Bytes> schrift;        // see SchreibOptionen
  std::optional<AcroFormAuftrag> formular;
  FeldWerte werte;  // filled in when the form stands

  void dazu(int blatt, std::vector<AnmerkungPtr> hier);
};

// Turns the private marks of the writers into standard entries. Without `mitZielen` own links keep theirs: their pages
// are in the file that these pages go into.
void markenErsetzen(Durchgaenge& d, const Zeichnung& z, bool mitZielen);
void formularSchreiben(PdfRoh& roh, const Zeichnung& z);

// After all other passes. `ohneInfo`: nothing new was entered, so the file says nothing of itself.
void spurenTilgen(Durchgaenge& d, bool angaben, bool ohneInfo, bool skripte, bool dateien);

AcroFormAuftrag formularAuftrag(const SeitenListe& seiten, bool ohneSignaturen);
// The texts that PDFium fills in, by the names that the fields have in the new file.
FeldWerte fuellWerte(const SeitenListe& seiten);

// By index in the list; pages that have none are missing.
template <class T>
std::map<int, std::vector<T>> jeSeite(const SeitenListe& seiten, const std::vector<T> SeitenDaten::*liste) {
  std::map<int, std::vector<T>> aus;
  for (size_t i = 0; i < seiten.size(); ++i)
    if (const auto& hier = (*seiten[i]).*liste; !hier.empty()) aus[int(i)] = hier;
  return aus;
}

// By page object in place of the index.
template <class T>
std::unordered_map<int, T> nachSeiten(const std::map<int, T>& nachIndex, const std::vector<int>& nummern) {
  std::unordered_map<int, T> aus;
  for (const auto& [i, wert] : nachIndex) aus.emplace(nummern.at(size_t(i)), wert);
  return aus;
}

// What changes in the content of these pages. `dokument`: those among which they count.
InhaltAuftrag inhaltAuftrag(const SeitenListe& seiten, const SeitenListe& dokument, const SchreibOptionen& o,
                            const PdfBearbeitung& b);

}  // namespace ostrel
