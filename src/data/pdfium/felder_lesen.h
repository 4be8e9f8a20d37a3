// Form fields out of a file: each widget annotation becomes one field of the editor.
#pragma once
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "data/modell/formular/formular.h"
#include "data/modell/formular/formular_skripte.h"
#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

class Feldleser {
 public:
  explicit Feldleser(const PdfObjekte& roh, bool mitSkripten = true);  // without: what scripts do stays unknown

  // `nummer`: the widget's object, 0 when it has none. Null for what is no field, or has no name.
  FormFeldPtr lesen(const PdfWert& widget, int nummer, PdfPunkt ursprung);

 private:
  struct Feld;      // a widget with the fields above it
  struct Wirkung {  // of a field's scripts on others
    std::vector<std::string> fuellt, zeigt;
  };
  struct Auswahl {                            // buttons of one field
    std::unordered_map<int, size_t> stellen;  // by object number
    std::string wert, zustand;                // what the button that is on stands for; empty: none is
    std::string fremderZustand;               // the field's value, where none of them has it: its button is elsewhere
    bool widerrufen = false;                  // the field is off, and some of its places have not followed
    bool nachZustand = false;                 // several buttons have one value, and are still different choices
  };

  Feld feldVon(const PdfWert& widget, int nummer) const;
  PdfWert eintrag(const Feld& feld, std::string_view schluessel) const;  // inherited ones too
  std::string text(const Feld& feld, std::string_view schluessel) const;
  std::string skript(const Feld& feld, std::string_view ereignis) const;
  Wirkung wirkung(const Feld& feld);
  void einblendungen(const PdfWert& aktion, std::vector<std::string>& namen) const;
  std::string wert(const Feld& feld) const;
  std::optional<std::string> neuererWert(const Feld& feld, const std::string& wert);
  std::optional<std::string> hiesigerWert(const Feld& feld, const PdfWert& widget) const;
  double gezeigterAnteil(const Feld& feld, const std::string& gezeigt, const std::string& wert) const;
  std::string gewaehlte(const PdfWert& wert, bool mehrere) const;  // entries of a list, one on each line
  std::string exportwert(const Feld& feld, const Auswahl& auswahl) const;
  bool sagtAnderes(const Feld& feld, const Auswahl& auswahl) const;
  std::string zustandAn(const PdfWert& widget) const;
  std::optional<Schalterbild> schalterbild(const PdfWert& widget, const std::string& zustand) const;
  bool istAn(const Feld& feld) const;
  void schriftLesen(const Feld& feld, FeldDaten& daten) const;
  std::string textVon(const PdfWert& wert) const;
  const Auswahl& auswahl(const Feld& feld);

  void knopfLesen(const Feld& feld, FeldDaten& daten) const;
  void schalterLesen(const Feld& feld, FeldDaten& daten);
  void auswahlLesen(const Feld& feld, FeldDaten& daten) const;
  void textfeldLesen(const Feld& feld, FeldDaten& daten) const;

  const PdfObjekte& _roh;
  std::unordered_map<int, Auswahl> _auswahlen;                  // by the field that holds the buttons
  std::unordered_map<int, std::optional<std::string>> _neuere;  // by the field that has several places
  const bool _mitSkripten;
  std::unordered_map<std::string, Wirkung> _wirkungen{};  // by their scripts
  std::optional<Skriptfunktionen> _funktionen;            // of the whole form, once a script has been read
};

}  // namespace ostrel
