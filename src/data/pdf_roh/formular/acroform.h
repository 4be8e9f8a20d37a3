// The form of a file while it is written. For the files beside this one; everybody else calls `acroFormSchreiben`.
#pragma once
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "data/modell/formular/formular_skripte.h"
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_stuecke.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"
#include "grund/jpeg_kopf.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel::acroform {

// Annotation flags (/F).
inline constexpr int64_t sichtbarkeitBits[] = {4, 4 | 2, 0, 4 | 32};  // print, hidden, no view
inline constexpr int64_t alleSichtbarkeitBits = 2 | 4 | 32;

inline const PdfWert aus = PdfWert::name("/Off");

inline PdfWert skript(const std::string& js) {
  return PdfWert::dict({{"/S", PdfWert::name("/JavaScript")}, {"/JS", PdfWert::text(js)}});
}

// Of a widget's picture, before it is turned.
struct Groesse {
  double breite = 0, hoehe = 0;
  int drehung = 0;  // quarter turns, counterclockwise
};
inline std::optional<Groesse> groesse(const PdfRoh& roh, const PdfWert& annotation, int drehung) {
  const PdfWert r = roh.array(annotation["/Rect"]);
  double werte[4];
  for (int i = 0; i < 4; ++i) {
    const std::optional<double> zahl = roh.zahl(r[i]);
    if (!zahl) return {};
    werte[i] = *zahl;
  }
  Groesse g{std::abs(werte[2] - werte[0]), std::abs(werte[3] - werte[1]), drehung};
  if (drehung % 2) std::swap(g.breite, g.hoehe);
  return g;
}
inline std::optional<Groesse> groesse(const PdfRoh& roh, const PdfWert& widget) {
  return groesse(roh, widget, viertel(roh.wert(roh.wert(widget, "/MK"), "/R")));
}

class AcroForm {
 public:
  AcroForm(PdfRoh& roh, const AcroFormAuftrag& auftrag) : roh(roh), auftrag(auftrag) {}
  void schreiben();

 private:
  struct Feld {
    int nummer = 0;        // the object that has the name; a widget when it is its own field
    std::string name;      // in full, as the file has it
    std::string jetzt;     // the same from now on
    std::string darueber;  // of the fields above it
    std::vector<int> widgets;
    int quelle = -1;  // the opened document that it comes from
  };
  struct Platzhalter {
    int nummer, seite;
  };

  // What the file has.
  void sammeln();
  void gleicheVerbinden(std::string Feld::*name);
  void gruppenVerbinden();
  void ausGruppeNehmen(int gruppe, int feld);
  void widgetsAbgeben(Feld& von, Feld& an);
  int getrenntesFeld(Feld& f);
  void anFeldHaengen(int widget, Feld& f);
  Feld feldVon(int widget);
  int64_t bits(int feld) const { return roh.geerbt(roh.objekt(feld), "/Ff").ganz(0); }

  // What fields show.
  void schriftenAnlegen();
  PdfWert bild(Groesse g, const std::string& inhalt, PdfWert eigene = {});
  static PdfWert normal(PdfWert bild) { return PdfWert::dict({{"/N", std::move(bild)}}); }
  PdfWert bildAussehen(Groesse g, const std::string& wert);
  PdfWert altesFoto(const FormFeld& f) const;
  PdfWert schalterBilder(const FormFeld& feld, Groesse g, const PdfWert& an);

  // Changes to existing fields.
  void widgetsAendern(const Feld& f);
  PdfWert zustandAn(int widget) const { return ostrel::zustandAn(roh, roh.objekt(widget)); }
  bool passt(const Feld& f, int widget, const std::string& an, const std::string& wert) const;
  void schalten(const Feld& f, const std::string& wert);
  PdfWert zustandDerGleichen(const Feld& f, const std::string& wert) const;
  void zustandErgaenzen(int widget, const std::string& wert);
  void bebildern(const Feld& f, const std::string& wert);
  void signaturEntfernen(const Feld& f);
  void vorgabeEntfernen(const Feld& f);
  void umbauen(Feld& f, const FormFeld& neu);
  void skripteAendern(PdfWert& feld, const FormFeld& neu);

  // Names.
  void umbenennen(Feld& f, const std::string& name);
  void benennen(int nummer, const std::string& name);
  std::optional<int> gruppe(const std::string& name);

  // New fields.
  void neuesFeldSchreiben(const Platzhalter& p);
  void unterDieKommentare();
  void inhaltSetzen(PdfWert& d, const FormFeld& f, Groesse g);
  bool wirdGewaehlt(const std::string& name) const;
  std::string rechnung(const FormFeld& f) const;
  PdfWert aktionen(const FormFeld& f) const;
  void textstilSetzen(PdfWert& d, const FormFeld& f, Groesse g);
  void anGruppeHaengen(int widget, const FormFeld& f);
  PdfWert vorlageVon(const FormFeld& f);
  void vorlageUebernehmen(PdfWert& d, const FormFeld& f);
  void aussehenUebernehmen(PdfWert& d, const FormFeld& f, Groesse g);

  // The form that lists them.
  std::vector<PdfWert> baumSchreiben();
  bool gehoertZu(const PdfWert& feld, int eltern) const;
  std::vector<PdfWert> wurzelnSchreiben(std::vector<PdfWert> alte);
  void formSchreiben();

  PdfRoh& roh;
  const AcroFormAuftrag& auftrag;
  std::vector<int> widgets;  // all that belong to the form, in page order
  std::vector<Platzhalter> platzhalter;
  std::unordered_set<int> aufgeloest;                     // fields whose widgets went to others of the same name
  std::vector<Feld> felder;                               // the existing ones
  std::optional<std::map<std::string, int>> alteFelder;   // of the file as it was, once they are asked for
  std::unordered_map<std::string, const Feld*> nachName;  // as they are called now
  std::unordered_map<std::string, int> gruppen;           // fields that only hold others, by full name
  std::unordered_map<std::string, int> knopfgruppen;      // of new radio buttons
  std::unordered_map<std::string, Feld> neueFelder;       // all others
  PdfWert ressourcen;                                     // the standard fonts
  PdfWert leer;                                           // the appearance of a signature field without signature
};

}  // namespace ostrel::acroform
