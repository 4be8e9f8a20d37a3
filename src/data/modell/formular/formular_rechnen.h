// Values of form fields: calculated out of others, checked when they are typed, and written as the field's format asks.
// A field with a number format keeps a plain number ("1234.5"), as its file and other programs do.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/formular/feld_werte.h"
#include "data/modell/formular/formular.h"

namespace ostrel {

// `werte` and every calculated field that they change. What a field needs is calculated before it; `folge`, the order
// of the document, decides between fields that do not need each other.
FeldWerte neuBerechnen(const std::vector<FormFeldPtr>& felder, FeldWerte werte, const std::vector<std::string>& folge);
// The values that are old now that the form has `felder` in place of `vorher`: of fields that say different things in
// their places, of choices whose chosen button is gone, and totals. Whoever fills in a form gets all of them
// worked out, as in other programs; what only comes or goes changes those that count it.
FeldWerte nachgerechnet(const std::vector<FormFeldPtr>& vorher, const std::vector<FormFeldPtr>& felder,
                        const std::vector<std::string>& folge);
// The same for a form that is filled from the row of a table. People correct amounts there, not the totals beside them:
// those keep what the row says only when it has nothing to work them out from.
FeldWerte zeileBerechnen(std::vector<FormFeldPtr> felder, FeldWerte zeile, const std::vector<std::string>& folge);
// Totals that another program has left empty in a form that somebody has filled in.
FeldWerte leereSummen(const std::vector<FormFeldPtr>& felder, const std::vector<std::string>& folge);
// Menus that a product counts, with shares such as "19 %" for which their file has no code: others multiply by 19.
std::vector<FormFeldPtr> anteilsmenues(const std::vector<FormFeldPtr>& felder);
// The totals that contradict their fields, as they should be: many programs fill in forms and work out none. An empty
// one says nothing false.
FeldWerte falscheSummen(const std::vector<FormFeldPtr>& felder, const std::vector<std::string>& folge);
std::vector<std::string> rechenreihe(const std::vector<FormFeldPtr>& felder, const std::vector<std::string>& folge);
// What scripts of the form would fill in now that `ausgefuellte` are typed, and totals that rest on such scripts. They
// are not run here: these fields keep their old values.
std::vector<std::string> ungerechneteFelder(const std::vector<FormFeldPtr>& felder,
                                            const std::set<std::string>& ausgefuellte);
// Those that a total names and cannot count, as what was typed is no number: "7:45", "1 1/2", "2 x 40".
std::vector<FormFeldPtr> ungezaehlteFelder(const std::vector<FormFeldPtr>& felder);

// Files keep "1234.50", also where "1234,50" is typed and shown: other programs add it up.
std::string dateiWert(const FormFeld& feld, std::string wert);
// `gezeigt`: what the page shows. "12.500" with that on the page was typed in a program without formats, as 12500; so
// was one that shows nowhere, in a field for whole numbers.
std::string wertAusDatei(const FormFeld& feld, std::string wert, std::string_view gezeigt = {});
std::string gezeigterWert(const FormFeld& feld);  // "1.234,50 €", the text of a choice, dots for a password
std::string feldEingabe(const FormFeld& feld);    // what typing begins with: "1234,50", "7%"
bool zeigtGerundet(const FormFeld& feld);         // "22,5" shows as "23" where the form wants whole numbers

// Other programs count nothing where "412,5" is typed into a field without a format: one that a sum counts gets that of
// the sum, and one that others count is kept as "412.5". So is what a box or an option stands for. The same field when
// it has a format, or holds something else.
FormFeldPtr alsSummand(const FormFeldPtr& feld, const FormFeld& summe);

struct FeldPruefung {
  std::string_view meldung;        // German key for `tr`; empty: the value is acceptable
  std::vector<std::string> werte;  // what its places are filled with
  std::string wert;                // the text to store
};
FeldPruefung feldWertPruefen(const FormFeld& feld, std::string_view text);

}  // namespace ostrel
