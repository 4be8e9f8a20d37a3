// Copies of form fields, names for new ones, and the clipboard.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "data/modell/formular/formular.h"

namespace ostrel {

using Feldnamen = std::unordered_set<std::string>;
std::string freierFeldname(std::string_view basis, const Feldnamen& vergeben);  // always with a number

// One name is one field: `ort` with all that holds for `feld` wherever it shows.
FormFeldPtr ortVon(const FormFeld& feld, const FormFeld& ort);
FormFeldPtr feldKopie(const FormFeld& feld, std::string name, PdfPunkt versatz);  // a new field, and empty

// What a total counts after fields were copied, moved, cut or deleted follows from one rule: the fields of its own
// line.
// - A total counts its column when it stands at an end of that, or its row; totals side by side count the same lines.
// - An amount takes the fields of its row, but for rates that stand above or below for all rows.
// - A balance goes on from the one above it.
// - What was copied together belongs together, wherever it is put down.
// - What does not show from this is offered to the person, not guessed; `unpassende` finds what is left in the end.
// The functions down to `FeldAblage` say what changes by it, each for one thing that people do.
// Rows and columns are those that one sees: fields of turned pages come upright here.

// A copied total adds up the fields that stand to it as the old ones stood to the original: those copied with it, or
// those that are there on its page. A barcode holds them. What its new document does not have (`vorhandene`) it goes
// without. `anderswo`: the fields of the other pages, where the original may be.
std::vector<FormFeldPtr> mitEigenenQuellen(const std::vector<FormFeldPtr>& vorbilder, std::vector<FormFeldPtr> kopien,
                                           const std::vector<FormFeldPtr>& seite, const Feldnamen& vorhandene,
                                           const std::vector<FormFeldPtr>& anderswo = {});
// Copied with some lines of a table, its total does not count those that were left behind.
std::vector<FormFeldPtr> ohneZurueckgelassene(const std::vector<FormFeldPtr>& vorbilder,
                                              std::vector<FormFeldPtr> kopien, const std::vector<FormFeldPtr>& alle);
// Beside its original, in the row or column of what that counts: there the copy counts the same.
bool zaehltDasselbe(const FormFeld& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& seite);
// In another line than its original, it still counts fields of the old one.
bool zaehltAndereZeile(const FormFeld& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& seite,
                       const std::vector<FormFeldPtr>& anderswo);
// The copy without the cells of its original's column (or row) that its own one lacks: another total counts them.
FormFeldPtr ohneFremdeZellen(const FormFeldPtr& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& seite,
                             const std::vector<FormFeldPtr>& anderswo);
// And with those that its column has more.
FormFeldPtr mitGanzerSpalte(FormFeldPtr summe, const std::vector<FormFeldPtr>& seite);
// A total that was copied to an empty column (or row) begins with whatever cell comes there, if it is as those of its
// original.
FormFeldPtr mitErsterZelle(const FormFeldPtr& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& neue,
                           const std::vector<FormFeldPtr>& seite, const std::vector<FormFeldPtr>& anderswo);
// The total without those new cells (not in `vorher`) that another row or column of the table counts already.
FormFeldPtr ohneAndereLinien(const FormFeldPtr& summe, const FormFeld& vorher, const std::vector<FormFeldPtr>& seite);
// A cell that was moved to another column or row of its table goes from the total there to the one here.
std::map<FormFeldPtr, FormFeldPtr> nachUmzug(const FormFeld& zelle, const std::vector<FormFeldPtr>& seite);
// Lines that were moved to another table (`vorher`: as they were) would go from the total there to this. `anderswo`:
// the fields of the other pages, if they came from one of these.
std::map<FormFeldPtr, FormFeldPtr> nachTabellenwechsel(const std::vector<FormFeldPtr>& vorher,
                                                       const std::vector<FormFeldPtr>& seite,
                                                       const std::vector<FormFeldPtr>& anderswo = {});
// Whether a total that counts cells of its column (or row) counts the new one, too, as those beside it do.
bool zaehltWieNachbarn(const FormFeld& summe, const FormFeld& zelle, const std::vector<FormFeldPtr>& seite);

// Against the rule: fields that the total lacks, though its neighbours count those of the same line, and such of other
// columns (or rows) that it counts in place of its own ones, or besides them.
struct Unpassende {
  std::vector<FormFeldPtr> fehlende, fremde;
};
Unpassende unpassende(const FormFeld& summe, const std::vector<FormFeldPtr>& seite);

// And the totals of the page that take the copies in, by what they were: the one of the copy's row, when it was copied
// before, and the one over the column that the copy continues. With the fields of the other pages (`anderswo`): all
// totals that might count the copies, wherever these stand.
std::map<FormFeldPtr, FormFeldPtr> mitNeuenQuellen(const std::vector<FormFeldPtr>& vorbilder,
                                                   const std::vector<FormFeldPtr>& kopien,
                                                   const std::vector<FormFeldPtr>& seite,
                                                   const std::vector<FormFeldPtr>* anderswo = nullptr);

// Copies that were put down farther on (`wartende`) are counted once the lines before them are there.
FormFeldPtr mitNachrueckenden(FormFeldPtr summe, std::vector<FormFeldPtr> wartende,
                              const std::vector<FormFeldPtr>& seite);

// Lines like those that the total counts, and which no such total has taken in. `urbild`: the name of the field that
// one was copied from at first.
std::vector<FormFeldPtr> ungezaehlteZeilen(const FormFeld& summe, const std::vector<FormFeldPtr>& felder,
                                           const std::function<std::string(std::string)>& urbild);
// Those of the lines that follow the field, or each other, without a gap.
std::vector<FormFeldPtr> zusammenhaengende(const FormFeld& feld, std::vector<FormFeldPtr> zeilen);

// Those of the fields that stand in a column of balances, each with one of these.
std::map<FormFeldPtr, FormFeldPtr> saldenDaneben(const std::vector<FormFeldPtr>& felder,
                                                 const std::vector<FormFeldPtr>& seite);
// A cash book's balances go on from the one above them, also when lines were put between (`vorher`: the page without
// them), have changed places or are gone. `kopien`: what was copied and put down just now.
std::map<FormFeldPtr, FormFeldPtr> saldenVerketten(const std::vector<FormFeldPtr>& vorher,
                                                   const std::vector<FormFeldPtr>& seite,
                                                   const std::set<std::string>& kopien = {});

// So do the barcodes of the page that were copied before the fields that they hold.
std::map<FormFeldPtr, FormFeldPtr> codesMitNeuenFeldern(const std::vector<FormFeldPtr>& vorbilder,
                                                        const std::vector<FormFeldPtr>& kopien,
                                                        const std::vector<FormFeldPtr>& seite);

// The clipboard for fields, shared by all open documents.
class FeldAblage {
 public:
  static FeldAblage& instanz();

  void setzen(std::vector<FormFeldPtr> felder, bool ausgeschnitten = false, std::weak_ptr<const void> dokument = {});
  bool kommtAus(const std::shared_ptr<const void>& dokument) const { return _dokument.lock() == dokument; }
  bool leer() const { return _felder.empty(); }
  const std::vector<FormFeldPtr>& felder() const { return _felder; }
  // New fields with free names: at `ziel` (top left corner of the first), else a bit further down with every paste.
  // What was cut is still itself: it comes back with its name and its value unless there is another by now. In another
  // document (`fremd`) fields have the same names and places: a form's letter was written anew. `drehung`: of the page.
  std::vector<FormFeldPtr> holen(Feldnamen vergeben, std::optional<PdfPunkt> ziel = {}, bool fremd = false,
                                 int drehung = 0);

 private:
  std::vector<FormFeldPtr> _felder;
  std::weak_ptr<const void> _dokument;
  int _eingefuegt = 0;
  bool _ausgeschnitten = false;
};

}  // namespace ostrel
