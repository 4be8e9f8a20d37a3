// Changing a PDF: passes read a PdfRoh, which shows their changes at once, and set objects in it. In the end all
// changes become one incremental update, or a new file.
#pragma once
#include <deque>
#include <map>
#include <memory>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "data/pdf_roh/datei/pdf_datei.h"

namespace ostrel {

struct PdfSchreibart {
  std::shared_ptr<const PdfSchutz> schutz;  // encrypts the new file
  bool objektstroeme = false;               // objects packed together: smaller, PDF 1.5
  bool packen = false;                      // deflates streams that have no filter
};

class PdfRoh : public PdfObjekte {
 public:
  explicit PdfRoh(Bytes bytes, std::string_view kennwort = {});
  explicit PdfRoh(std::shared_ptr<const PdfDatei> datei);

  PdfWert objekt(int n) const override;
  Bytes text(int n) const override;
  const PdfWert& trailer() const override { return _trailer; }
  std::vector<int> nummern() const override;
  int groesse() const override { return _groesse; }
  std::vector<int> mitSchluessel(std::string_view schluessel) const override;
  const PdfDatei& datei() const { return *_datei; }

  // mitSchluessel leaves out the file's own objects as long as they are as they were: for marks that only new ones
  // carry. Searching a large scan for each of them would take longer than saving it.
  bool nurNeues = false;
  std::vector<int> neueMit(std::string_view schluessel) const;  // new and changed ones that have the key themselves

  int neu(PdfWert wert = {});  // a new object's number
  // The same content again is no change.
  void setzen(int n, PdfWert wert);
  void loeschen(int n);
  void setzen(int n, std::string_view schluessel, PdfWert wert);  // one entry of an object's dictionary
  void katalogSetzen(std::string_view schluessel, PdfWert wert);
  void infoSetzen(PdfWert verweis);  // the trailer's /Info
  // An object as it is to stand in the file: where there are thousands, values would cost too much.
  void textSetzen(int n, Bytes text);
  bool geaendert() const;

  using Spanne = std::pair<size_t, size_t>;  // from and to, in the file's bytes

  // For a pass that fails half way: go back to where it began.
  size_t marke();
  void zurueck(size_t marke);

  // The old bytes and one update behind them; the old bytes themselves when nothing changed. With `ohneAltes`, text
  // that the changes took out is blanked in them, wherever no signature covers it.
  Bytes nachtragen(bool ohneAltes = false) const;
  // Whether such text would still stand in older states of the file, which no signature needs.
  bool bliebeLesbar() const;
  // A new file of everything that the trailer leads to. Object numbers stay.
  Bytes schreiben(const PdfSchreibart& art = {}) const;

 protected:
  std::shared_ptr<PdfVorrat> vorrat() const override { return _datei->vorrat(); }

 private:
  struct Neues {
    PdfWert wert;
    Bytes text;  // in place of the value
    bool leer() const { return wert.istNull() && text.empty(); }
    PdfWert lesen() const { return text.empty() ? wert : PdfWert::aus(text.text()); }
    bool enthaelt(std::string_view schluessel) const;
  };
  struct Schritt {
    int nummer;  // 0: the trailer; -1: a mark
    std::optional<Neues> vorher;
    int groesse;
    bool infoNeu;
  };
  const Neues* aenderung(int n) const;  // null when the object is that of the file
  void aendern(int n, Neues neu);
  PdfGenerationen generationen() const;
  void merken(int n);
  // By number: the objects to which the trailer leads. A new file needs none for the lengths of streams.
  std::vector<bool> erreichbare(bool mitLaengen) const;

  struct Ueberholtes {            // pdf_ueberholtes.cpp
    std::vector<Spanne> spannen;  // contents of objects, ascending
    std::vector<int> frei;        // numbers of object streams among them, and of what went with these
    std::vector<int> nachbarn;    // what stood there beside the old text
  };
  Ueberholtes ueberholtes() const;
  std::unordered_set<int> ueberholteObjekte() const;

  std::shared_ptr<const PdfDatei> _datei;
  PdfWert _trailer;
  int _groesse = 0;
  bool _infoNeu = false;
  std::map<int, Neues> _aenderungen;  // of the file's objects; empty: deleted
  std::deque<Neues> _neue;            // by number, from the first one that the file does not use
  std::vector<Schritt> _protokoll;
  int _gemerkt = 0;  // objects from this number on are younger than the last mark
};

}  // namespace ostrel
