/*
 * Copies form fields and keeps the calculations among them in step when lines of a table are
 * copied, moved or drawn. Which total counts which cell is worked out from rows, columns and sizes
 * on the page together with the names in `berechnung->felder`. Fields are not changed in place:
 * the functions return altered copies, or a map from a field to its replacement, which the caller
 * has to put in. FeldAblage is the clipboard whose copies the other functions then connect with
 * their new surroundings.
 */
#include "data/modell/formular/feld_ablage.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <utility>

namespace ostrel {

// Appends the number to the whole base: if "Betrag1" is taken, a copy of "Betrag" becomes
// "Betrag2", but one of "Betrag1" becomes "Betrag11".
std::string freierFeldname(std::string_view basis, const Feldnamen& vergeben) {
  for (int n = 1;; ++n) {
    std::string name = std::string(basis) + std::to_string(n);
    if (!vergeben.contains(name)) return name;
  }
}

// The copy is a new field with an empty value and no ties to the source of its model. `holen` puts
// the value back into fields that were cut.
FormFeldPtr feldKopie(const FormFeld& feld, std::string name, PdfPunkt versatz) {
  return feld.kopie([&](FeldDaten& f) {
    f.name = std::move(name);
    f.wert = feld.leer();
    f.rechteck = f.rechteck.verschoben(versatz.x, versatz.y);
    f.neu = true;
    f.umgebaut = false;
    // Has to happen before quellName is cleared in the next line. A copy of a copy keeps the
    // vorlage it already has.
    if (f.vorlage.empty()) f.vorlage = f.quellName;
    f.quellName.clear();
    f.quellRechteck.reset();
    f.mitText.reset();
    f.quelle = nullptr;
    if (!feld.neu) f.drehung = 0;
  });
}

// Starts from `ort`, so the name, the rectangle and whatever is not listed below stay as they are
// there. From a choice field only the value and `pflicht` are taken.
FormFeldPtr ortVon(const FormFeld& feld, const FormFeld& ort) {
  return ort.kopie([&](FeldDaten& f) {
    // Copies each member named in the call. A setting that is new in FeldDaten is not carried over
    // until it is listed here.
    const auto uebernehmen = [&](auto... angaben) { ((f.*angaben = feld.*angaben), ...); };
    using D = FeldDaten;
    uebernehmen(&D::wert, &D::pflicht);
    if (!feld.istAuswahl())
      uebernehmen(&D::optionen, &D::codes, &D::standardwert, &D::mehrzeilig, &D::nurLesen, &D::kennwort, &D::mehrfach,
                  &D::kamm, &D::eigeneWorte, &D::maxLaenge, &D::formatArt, &D::zeitmuster, &D::nachkomma, &D::trenner,
                  &D::waehrung, &D::waehrungDavor, &D::kommazahl, &D::minimum, &D::maximum, &D::berechnung,
                  &D::fremdeRechnung, &D::skriptZiele, &D::blendetEin);
    // Without any difference the mark stays as it was. A new field is not marked as rebuilt, since
    // it is new anyway.
    if (f != ort) f.umgebaut = !f.neu;
  });
}

namespace {

constexpr double NAH = 6;  // points

// The centres must be closer than half the lower height: fields 20 and 12 high share a row when
// they are less than 6 apart. So the smaller one decides, and a tall box does not join all the
// rows it spans.
bool inEinerReihe(const PdfRechteck& a, const PdfRechteck& b) {
  return std::fabs(a.mitte().y - b.mitte().y) < std::min(a.hoehe(), b.hoehe()) / 2;
}
bool inEinerSpalte(const PdfRechteck& a, const PdfRechteck& b) {
  return std::fabs(a.mitte().x - b.mitte().x) < std::min(a.breite(), b.breite()) / 2;
}

bool gleichGross(const FormFeld& a, const FormFeld& b) {
  const PdfRechteck &r = a.rechteck, &s = b.rechteck;
  // The limit itself is out: widths of 100 and 105 match, 100 and 106 do not.
  return a.typ == b.typ && std::fabs(r.breite() - s.breite()) < NAH && std::fabs(r.hoehe() - s.hoehe()) < NAH;
}

// Typed amounts, those that are worked out, and their totals may stand below each other.
bool rechnenGleich(const FormFeld& a, const FormFeld& b) {
  // Without a calculation the kind is "", so two typed fields match, but a typed one and a SUM do
  // not.
  return (a.berechnung ? a.berechnung->art : "") == (b.berechnung ? b.berechnung->art : "");
}

// As one draws the cells of a column, or of a row.
bool gleichGebaut(const FormFeld& a, const FormFeld& b) {
  return gleichGross(a, b) && (inEinerSpalte(a.rechteck, b.rechteck) || inEinerReihe(a.rechteck, b.rechteck));
}

// Looks at the direct sources only, not at what a counted total counts in turn.
bool zaehlt(const FormFeld& summe, const std::string& name) {
  return summe.berechnung && std::ranges::count(summe.berechnung->felder, name) > 0;
}

using NachNamen = std::map<std::string, FormFeldPtr>;

// Tells an amount worked out within its line from a total that stands below its column.
bool ausSeinerReihe(const FormFeld& f, const NachNamen& felder) {
  return f.berechnung && std::ranges::any_of(f.berechnung->felder, [&](const std::string& name) {
           const auto q = felder.find(name);
           return q != felder.end() && name != f.name && inEinerReihe(q->second->rechteck, f.rechteck);
         });
}

// The balance that this one goes on from: what stands in its own line is added to it.
FormFeldPtr saldoDavor(const FormFeld& f, const NachNamen& felder) {
  // A running balance is a SUM that counts something in its own row and exactly one field of its
  // own build outside of it, such as balance 3 = income 3 + balance 2. That one field is returned,
  // or null if this is no balance.
  if (!f.berechnung || f.berechnung->art != "SUM" || !ausSeinerReihe(f, felder)) return nullptr;
  FormFeldPtr aus;
  for (const std::string& name : f.berechnung->felder) {
    const auto q = felder.find(name);
    if (q == felder.end() || inEinerReihe(q->second->rechteck, f.rechteck) || !gleichGebaut(*q->second, f)) continue;
    // A second such field makes it a total over lines. A calculated one must itself add up
    // something in its row, else it is no line of the same chain.
    if (aus || (q->second->berechnung && (q->second->berechnung->art != "SUM" || !ausSeinerReihe(*q->second, felder))))
      return nullptr;
    aus = q->second;
  }
  return aus;
}

// Stricter than saldoDavor: a sum that goes on from a typed opening amount is none here, only one
// that follows another calculated line.
bool istSaldo(const FormFeld& f, const NachNamen& felder) {
  const FormFeldPtr davor = saldoDavor(f, felder);
  return davor && davor->berechnung;
}

// Whether the copy stands next to the fields that are added up, in one line with all of them.
bool setztFort(const FormFeld& kopie, const FormFeld& summe, const std::vector<FormFeldPtr>& felder) {
  const PdfPunkt hier = kopie.rechteck.mitte();
  // Put down by hand, it stands a bit beside its column, but not as far as where it was pasted.
  const double schief = std::clamp(kopie.rechteck.breite() / 4, NAH, 11.0);
  int zahl = 0;
  // `unten` and `daneben` hold until one cell is off the copy's column or row, so all cells must
  // agree. For `dran` one cell nearby is enough.
  bool unten = true, daneben = true, dran = false, inLinie = false;
  // Narrows both directions as a side effect, so each call takes part in the result, also the one
  // for the total further down.
  const auto inReihe = [&](const FormFeld& f) {
    const PdfPunkt weg = f.rechteck.mitte() - hier;
    unten = unten && std::fabs(weg.x) < schief;
    daneben = daneben && std::fabs(weg.y) < NAH;
    return weg;
  };
  for (const FormFeldPtr& f : felder) {
    if (!zaehlt(summe, f->name)) continue;
    const PdfPunkt weg = inReihe(*f), zurSumme = summe.rechteck.mitte() - f->rechteck.mitte();
    ++zahl;
    inLinie = std::fabs(zurSumme.x) < NAH || std::fabs(zurSumme.y) < NAH;
    // For cells 80 wide and 20 high that is less than 120 across and less than 40 up or down: the
    // next line fits, a gap of a whole line does not.
    dran = dran || (std::fabs(weg.x) < 1.5 * kopie.rechteck.breite() && std::fabs(weg.y) < 2 * kopie.rechteck.hoehe());
  }
  // Where the line will run is told by the total alone, if it stands at its end. In a box of its own, as on invoices,
  // it waits for whatever comes: nobody adds up a single field.
  if (zahl == 1 && inLinie) inReihe(summe);
  // If none of the total's cells is in `felder`, `dran` is still false and nothing is continued.
  return dran && (unten || daneben);
}

// Of the totals side by side below their columns, or beside their rows, the one where the field stands, when that is
// not `summe`.
FormFeldPtr summeDaneben(const FormFeld& summe, const FormFeld& feld, const std::vector<FormFeldPtr>& felder) {
  if (!summe.berechnung || summe.berechnung->art == "PRD") return nullptr;
  // `linie` is the direction in which the cells run to their total, `quer` the one in which the
  // totals stand side by side. With totals below "Net" and "Tax", a cell in the tax column leads
  // from the net total to the tax total.
  const auto in = [&](const auto& linie, const auto& quer) -> FormFeldPtr {
    if (linie(feld.rechteck, summe.rechteck)) return nullptr;
    int zellen = 0;
    for (const FormFeldPtr& f : felder) {
      if (!zaehlt(summe, f->name)) continue;
      // One counted cell that is off the line or of another sort is enough to give up: then this
      // is no plain column, and its neighbour says nothing.
      if (!linie(f->rechteck, summe.rechteck) || !gleichGross(*f, feld) || !rechnenGleich(*f, feld)) return nullptr;
      ++zellen;
    }
    const auto da = std::ranges::find_if(felder, [&](const FormFeldPtr& f) {
      return f->name != feld.name && f->berechnung && f->berechnung->art == summe.berechnung->art &&
             gleichGebaut(*f, summe) && quer(f->rechteck, summe.rechteck) && linie(f->rechteck, feld.rechteck);
    });
    // Without a counted cell in `felder` nothing shows that the total belongs to such a line.
    return zellen == 0 || da == felder.end() ? nullptr : *da;
  };
  const FormFeldPtr unten = in(inEinerSpalte, inEinerReihe);
  return unten ? unten : in(inEinerReihe, inEinerSpalte);
}

// Whether the total adds up cells of this size in one line with it, and the field stands in that line.
bool inSeinerLinie(const FormFeld& summe, const FormFeld& feld, const std::vector<FormFeldPtr>& felder) {
  // Sources that are not in `felder` are passed over. A total with no cells there still passes if
  // the field is in line with it.
  if (!summe.berechnung || summe.berechnung->art == "PRD" || summe.name == feld.name) return false;
  const auto alle = [&](const auto& linie) {
    return linie(feld.rechteck, summe.rechteck) && std::ranges::all_of(felder, [&](const FormFeldPtr& f) {
             return !zaehlt(summe, f->name) ||
                    (linie(f->rechteck, summe.rechteck) && gleichGross(*f, feld) && rechnenGleich(*f, feld));
           });
  };
  return alle(inEinerSpalte) || alle(inEinerReihe);
}

using Namen = std::vector<std::string>;

// The total must have a calculation, as it is used here without asking. The result is a changed
// copy with the same name.
template <class F>
FormFeldPtr mitQuellen(const FormFeld& summe, F&& aendern) {
  return summe.kopie([&](FeldDaten& f) {
    aendern(f.berechnung->felder);
    f.umgebaut = !f.neu;
  });
}

// A product with one more factor would be another one. A copy of the last line may have become the total itself.
FormFeldPtr mitzaehlend(const FormFeld& summe, const std::string& name) {
  // Gives back the very same pointer when nothing is to be added. mitNeuenQuellen relies on this:
  // it drops the entries whose replacement is the field itself.
  const bool bleibt = summe.berechnung->art == "PRD" || name == summe.name || zaehlt(summe, name);
  return bleibt ? summe.shared_from_this() : mitQuellen(summe, [&](Namen& quellen) { quellen.push_back(name); });
}

}  // namespace

// Gives copied calculations and barcodes the sources of their new place. The i-th copy belongs to
// the i-th model, so both lists need the same length and order. A source that was copied along
// comes first, then a field on the page that stands to the copy as the old source stood to the
// model, else the old name stays.
std::vector<FormFeldPtr> mitEigenenQuellen(const std::vector<FormFeldPtr>& vorbilder, std::vector<FormFeldPtr> kopien,
                                           const std::vector<FormFeldPtr>& seite, const Feldnamen& vorhandene,
                                           const std::vector<FormFeldPtr>& anderswo) {
  const auto wegVon = [&](size_t i) { return kopien[i]->rechteck.mitte() - vorbilder[i]->rechteck.mitte(); };
  std::map<std::string, std::vector<std::pair<PdfPunkt, std::string>>> mitkopiert;  // each of them may be in many rows
  std::map<std::string, FormFeldPtr> quellfelder;
  for (size_t i = 0; i < kopien.size(); ++i) mitkopiert[vorbilder[i]->name].emplace_back(wegVon(i), kopien[i]->name);
  // The page comes first and try_emplace keeps what is there, so a name that also exists elsewhere
  // means the field on this page.
  for (const auto* felder : {&seite, &anderswo})
    for (const FormFeldPtr& f : *felder) quellfelder.try_emplace(f->name, f);
  for (size_t i = 0; i < kopien.size(); ++i) {
    const bool code = kopien[i]->typ == FeldTyp::barcode;
    if (!kopien[i]->berechnung && !code) continue;
    const PdfPunkt weg = wegVon(i);
    // A rate that is chosen from a menu in each line is one of that line, as a typed one.
    const auto gleichesBei = [&](const FormFeld& quelle, const auto& da) {
      const auto f = std::ranges::find_if(seite, [&](const FormFeldPtr& f) {
        return f->name != quelle.name && f->typ == quelle.typ && da(f->rechteck);
      });
      return f == seite.end() ? std::string() : (*f)->name;
    };
    const auto entsprechend = [&](const std::string& quelle) {
      // If the source was copied into several rows, the one that moved most like this field wins:
      // with rows 20, 40 and 60 points further down, a product moved by 40 takes the cell moved by
      // 40.
      const auto abstand = [&](const auto& da) { return std::hypot(da.first.x - weg.x, da.first.y - weg.y); };
      if (const auto da = mitkopiert.find(quelle); da != mitkopiert.end())
        return std::ranges::min_element(da->second, {}, abstand)->second;
      const auto ort = quellfelder.find(quelle);
      if (ort == quellfelder.end()) return quelle;
      const FormFeld& feld = *ort->second;
      const PdfRechteck &q = feld.rechteck, &vorbild = vorbilder[i]->rechteck;
      // Taken at the model's place, not the copy's: the question is how the source stood to the
      // original calculation.
      const bool inReihe = inEinerReihe(q, vorbild), inSpalte = inEinerSpalte(q, vorbild);
      // Copied down, a product takes the fields of its row along. What stands above or below is a rate for all lines.
      const bool vonHier = std::ranges::count(seite, ort->second) > 0;
      // Moved straight down, a source outside the model's row is the same for all lines; moved
      // straight sideways, one outside its column. From another page only sources in the model's
      // row are replaced. A barcode looks for its counterpart in any case.
      const bool fuerAlle =
          vonHier ? (std::fabs(weg.x) < NAH && !inReihe) || (std::fabs(weg.y) < NAH && !inSpalte) : !inReihe;
      if (fuerAlle && !code) return quelle;
      // First the exact place: the old source moved as far as the calculation itself, give or take
      // NAH.
      std::string neu = gleichesBei(
          feld, [dort = q.verschoben(weg.x, weg.y)](const PdfRechteck& r) { return r.ungefaehr(dort, NAH); });
      // Put down by hand, the copy stands a bit beside its column, and higher or lower than its row.
      if (neu.empty() && inReihe)
        neu =
            gleichesBei(feld, [ort = q.mitte() + PdfPunkt{0, weg.y}](const PdfRechteck& r) { return r.enthaelt(ort); });
      // The same for a copy moved sideways: the column's shift to the side counts, a small one up
      // or down is left out.
      if (neu.empty() && inSpalte)
        neu =
            gleichesBei(feld, [ort = q.mitte() + PdfPunkt{weg.x, 0}](const PdfRechteck& r) { return r.enthaelt(ort); });
      return neu.empty() ? quelle : neu;
    };
    const auto fehlt = [&](const std::string& quelle) {
      return !mitkopiert.contains(quelle) && std::ranges::none_of(vorhandene, [&](const std::string& name) {
        return name == quelle || name.starts_with(quelle + ".");  // one name may stand for all below it
      });
    };
    // Each copy is replaced in its slot, and the others can still look up its name, which does not
    // change.
    kopien[i] = kopien[i]->kopie([&](FeldDaten& f) {
      // A barcode keeps the names of its fields in `optionen`. None is dropped there, even if the
      // field is missing.
      if (code) return void(std::ranges::transform(f.optionen, f.optionen.begin(), entsprechend));
      std::vector<std::string>& quellen = f.berechnung->felder;
      // Missing sources go before the rest is translated, because an unknown name would come back
      // from `entsprechend` unchanged.
      const bool weniger = std::erase_if(quellen, fehlt) > 0;
      std::vector<std::string> hiesige;
      std::ranges::transform(quellen, std::back_inserter(hiesige), entsprechend);
      // Below its column, the same total is wanted once more, not one of the lines from the second on and itself.
      bool dieselben = false;
      for (size_t k = 0; k < quellen.size(); ++k)
        dieselben = dieselben || (hiesige[k] != quellen[k] &&
                                  (hiesige[k] == vorbilder[i]->name || std::ranges::count(quellen, hiesige[k]) > 0));
      if (!dieselben) quellen = std::move(hiesige);
      // A product that has lost a factor would show a wrong amount, so it becomes a plain field,
      // as does any calculation without sources. A sum goes on with what is left.
      if (quellen.empty() || (weniger && f.berechnung->art == "PRD")) f.berechnung.reset();
    });
  }
  return kopien;
}

std::vector<FormFeldPtr> ohneZurueckgelassene(const std::vector<FormFeldPtr>& vorbilder,
                                              std::vector<FormFeldPtr> kopien, const std::vector<FormFeldPtr>& alle) {
  const auto gleichartig = [](const FormFeld& a, const FormFeld& b) {
    return rechnenGleich(a, b) && gleichGebaut(a, b);
  };
  for (FormFeldPtr& kopie : kopien) {
    if (!kopie->berechnung || kopie->berechnung->art == "PRD") continue;
    const Namen& quellen = kopie->berechnung->felder;
    const auto bleibtZurueck = [&](const FormFeldPtr& f) {
      // A source of another sort, such as a single fee, has no copied counterpart in line with it
      // and so stays counted.
      return std::ranges::count(quellen, f->name) > 0 && std::ranges::count(vorbilder, f->name, &FormFeld::name) == 0 &&
             std::ranges::any_of(vorbilder, [&](const FormFeldPtr& v) {
               return std::ranges::count(quellen, v->name) > 0 && gleichartig(*v, *f);
             });
    };
    std::set<std::string> weg;
    for (const FormFeldPtr& f : alle)
      if (bleibtZurueck(f)) weg.insert(f->name);
    if (!weg.empty())
      kopie = mitQuellen(*kopie, [&](Namen& namen) {
        std::erase_if(namen, [&](const std::string& name) { return weg.contains(name); });
      });
  }
  return kopien;
}

// True when the copy is still in the row or column in which its model counts a cell, for instance
// a column's total put down once more further below.
bool zaehltDasselbe(const FormFeld& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& seite) {
  return vorbild.berechnung && std::ranges::any_of(seite, [&](const FormFeldPtr& f) {
           const PdfRechteck &q = f->rechteck, &da = vorbild.rechteck, &hier = kopie.rechteck;
           return zaehlt(vorbild, f->name) && ((inEinerReihe(q, da) && inEinerReihe(hier, da)) ||
                                               (inEinerSpalte(q, da) && inEinerSpalte(hier, da)));
         });
}

// Tells whether a copy stands on a new line while its sources still belong to the line of its
// model. A field with its old name was only cut and put back, so it is none.
bool zaehltAndereZeile(const FormFeld& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& seite,
                       const std::vector<FormFeldPtr>& anderswo) {
  if (!kopie.berechnung || kopie.name == vorbild.name) return false;
  const PdfRechteck &da = vorbild.rechteck, &hier = kopie.rechteck;
  const bool vonHier = std::ranges::count(seite, vorbild.name, &FormFeld::name) > 0;
  const std::vector<FormFeldPtr>& dort = vonHier ? seite : anderswo;
  // Moved within its column, or from another page, the lines to compare are rows; moved within its
  // row, they are columns.
  const bool spalte = !vonHier || inEinerSpalte(hier, da);
  // Exactly one direction must fit. A copy put down askew fits neither, one on top of its model
  // both, and neither case tells of another line.
  if (spalte == (vonHier && inEinerReihe(hier, da))) return false;
  // Totals side by side below their columns are as the amounts of lines. A single one may be wanted once more, and so
  // may a single amount on the next page.
  const bool einzeln = std::ranges::none_of(dort, [&](const FormFeldPtr& f) {
    // Looks for another calculation of this kind in the model's line that has different sources.
    // If there is one, the model is one of several, like the amounts of a table.
    return f->berechnung && f->name != kopie.name && f->berechnung->art == kopie.berechnung->art &&
           f->berechnung->felder != kopie.berechnung->felder &&
           (spalte ? inEinerSpalte(f->rechteck, da) : inEinerReihe(f->rechteck, da));
  });
  const bool summe = kopie.berechnung->art != "PRD";
  // A lone sum moved sideways and a lone field from another page may keep their sources;
  // everything else needs a source that really stands in the model's line.
  return !(einzeln && ((!spalte && summe) || !vonHier)) && std::ranges::any_of(dort, [&](const FormFeldPtr& f) {
    return f->name != vorbild.name && zaehlt(kopie, f->name) &&
           (spalte ? inEinerReihe(f->rechteck, da) : inEinerSpalte(f->rechteck, da));
  });
}

// Used when a total has received some new cells but kept some of the old ones. Kept cells go if
// they lie in the model's line, outside the copy's, and cells beside them in that line were
// already exchanged. So the total does not mix two columns, while a rate for all stays.
FormFeldPtr ohneFremdeZellen(const FormFeldPtr& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& seite,
                             const std::vector<FormFeldPtr>& anderswo) {
  if (!kopie->berechnung || !vorbild.berechnung || kopie->berechnung->art == "PRD") return kopie;
  std::vector<FormFeldPtr> ersetzte, gebliebene;
  // Sorts the model's cells by whether the copy still counts them.
  for (const auto* felder : {&seite, &anderswo})
    for (const FormFeldPtr& f : *felder)
      if (zaehlt(vorbild, f->name)) (zaehlt(*kopie, f->name) ? gebliebene : ersetzte).push_back(f);
  const auto fremd = [&](const std::string& name) {
    return std::ranges::any_of(gebliebene, [&](const FormFeldPtr& f) {
      const auto inLinie = [&](const auto& linie) {
        return linie(f->rechteck, vorbild.rechteck) && !linie(f->rechteck, kopie->rechteck) &&
               std::ranges::any_of(ersetzte, [&](const FormFeldPtr& x) {
                 return linie(x->rechteck, f->rechteck) && gleichGebaut(*x, *f);
               });
      };
      return f->name == name && (inLinie(inEinerSpalte) || inLinie(inEinerReihe));
    });
  };
  // Without at least one source of its own the copy is a repetition of its model and stays whole.
  const bool eigene =
      std::ranges::any_of(kopie->berechnung->felder, [&](const std::string& name) { return !zaehlt(vorbild, name); });
  if (!eigene || std::ranges::none_of(kopie->berechnung->felder, fremd)) return kopie;
  return mitQuellen(*kopie, [&](Namen& quellen) { std::erase_if(quellen, fremd); });
}

// Extends a total to the cells of its line that adjoin those it counts. Cells that another total
// of the same build has are left to that one, and those behind a gap wait, since setztFort must
// hold for each step.
FormFeldPtr mitGanzerSpalte(FormFeldPtr summe, const std::vector<FormFeldPtr>& seite) {
  std::vector<FormFeldPtr> zellen;
  for (const FormFeldPtr& f : seite) {
    const bool woanders = std::ranges::any_of(seite, [&](const FormFeldPtr& s) {
      return s->name != summe->name && zaehlt(*s, f->name) && gleichGebaut(*s, *summe);
    });
    if (!woanders && !zaehlt(*summe, f->name) && inSeinerLinie(*summe, *f, seite)) zellen.push_back(f);
  }
  return mitNachrueckenden(std::move(summe), std::move(zellen), seite);
}

// Gives a copied total a fresh start in a new column: if one of the new fields is in line with the
// copy and like all the model's cells, the old sources are dropped, that field becomes the only
// one, and mitGanzerSpalte fetches the rest.
FormFeldPtr mitErsterZelle(const FormFeldPtr& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& neue,
                           const std::vector<FormFeldPtr>& seite, const std::vector<FormFeldPtr>& anderswo) {
  if (!vorbild.berechnung || vorbild.berechnung->art == "PRD") return kopie;
  std::vector<FormFeldPtr> zellen;
  for (const auto* felder : {&seite, &anderswo})
    for (const FormFeldPtr& f : *felder)
      if (zaehlt(vorbild, f->name)) zellen.push_back(f);
  const auto passt = [&](const FormFeldPtr& f, const auto& linie) {
    return f->name != kopie->name && linie(f->rechteck, kopie->rechteck) && !zellen.empty() &&
           std::ranges::all_of(zellen, [&](const FormFeldPtr& z) {
             // All cells must be of one sort and in line with the model, else the model is no
             // plain total and tells nothing about its copy.
             return linie(z->rechteck, vorbild.rechteck) && gleichGross(*z, *f) && rechnenGleich(*z, *f);
           });
  };
  const auto erste = std::ranges::find_if(
      neue, [&](const FormFeldPtr& f) { return passt(f, inEinerSpalte) || passt(f, inEinerReihe); });
  if (erste == neue.end()) return kopie;
  return mitGanzerSpalte(kopie->kopie([&](FeldDaten& f) {
    // Sets a new calculation with the model's kind, so it also works for a copy that has lost its
    // own.
    f.berechnung = Berechnung{vorbild.berechnung->art, {(*erste)->name}};
    f.umgebaut = !f.neu;
  }),
                         seite);
}

// Takes cells out again that were added since `vorher` but lie in the line of another total of the
// same kind which counts them already. Cells that it counted before, and those in its own line,
// stay.
FormFeldPtr ohneAndereLinien(const FormFeldPtr& summe, const FormFeld& vorher, const std::vector<FormFeldPtr>& seite) {
  std::set<std::string> weg;
  for (const FormFeldPtr& f : seite) {
    if (!zaehlt(*summe, f->name) || zaehlt(vorher, f->name) || inSeinerLinie(vorher, *f, seite)) continue;
    // Applies only if the total had a table of its own, that is, counted a cell in its line. One
    // that gathers single fields from all over the page may go on doing so.
    const bool tabelle = std::ranges::any_of(
        seite, [&](const FormFeldPtr& q) { return zaehlt(vorher, q->name) && inSeinerLinie(vorher, *q, seite); });
    if (tabelle && std::ranges::any_of(seite, [&](const FormFeldPtr& s) {
          return zaehlt(*s, f->name) && s->berechnung->art == vorher.berechnung->art && inSeinerLinie(*s, *f, seite);
        }))
      weg.insert(f->name);
  }
  if (weg.empty()) return summe;
  return mitQuellen(*summe, [&](Namen& quellen) {
    std::erase_if(quellen, [&](const std::string& name) { return weg.contains(name); });
  });
}

// After a cell was moved, hands it from the total of its old line to the one beside it. The map
// has both totals or neither, so the cell is not lost and not counted twice.
std::map<FormFeldPtr, FormFeldPtr> nachUmzug(const FormFeld& zelle, const std::vector<FormFeldPtr>& seite) {
  std::map<FormFeldPtr, FormFeldPtr> aus;
  for (const FormFeldPtr& summe : seite) {
    if (!zaehlt(*summe, zelle.name)) continue;
    // The cell has to be out first: it already stands in the new place, and summeDaneben gives up
    // when a counted cell is out of line.
    const FormFeldPtr ohne = mitQuellen(*summe, [&](Namen& quellen) { std::erase(quellen, zelle.name); });
    const FormFeldPtr hier = summeDaneben(*ohne, zelle, seite);
    if (!hier || !inSeinerLinie(*hier, zelle, seite)) continue;
    aus[summe] = ohne;
    aus[hier] = mitzaehlend(*hier, zelle.name);
  }
  return aus;
}

// `vorher` holds the moved fields as they were, `seite` the page as it is now; the name connects
// both. A line that no longer continues its old table but adjoins another changes to the total
// there.
std::map<FormFeldPtr, FormFeldPtr> nachTabellenwechsel(const std::vector<FormFeldPtr>& vorher,
                                                       const std::vector<FormFeldPtr>& seite,
                                                       const std::vector<FormFeldPtr>& anderswo) {
  std::vector<FormFeldPtr> alle = seite;
  alle.insert(alle.end(), anderswo.begin(), anderswo.end());
  // Working copies in the same order as `alle`, so the index links old and new. The first
  // seite.size() entries are those of this page.
  std::vector<FormFeldPtr> jetzt = alle;
  const auto verlegt = [&](const std::string& name) { return std::ranges::count(vorher, name, &FormFeld::name) > 0; };
  const auto wechselt = [&](const FormFeldPtr& alt) {
    // With the same name in several places it would be unclear which one was moved.
    if (std::ranges::count(alle, alt->name, &FormFeld::name) != 1) return false;
    const auto hier = std::ranges::find(seite, alt->name, &FormFeld::name);
    if (hier == seite.end()) return false;
    const FormFeld& zeile = **hier;
    const auto solcheZeilen = [&](const FormFeld& summe) {
      return summe.berechnung && summe.berechnung->art != "PRD" && std::ranges::all_of(alle, [&](const FormFeldPtr& f) {
               return !zaehlt(summe, f->name) || (gleichGross(*f, zeile) && rechnenGleich(*f, zeile));
             });
    };
    const auto alte = std::ranges::find_if(jetzt, [&](const FormFeldPtr& summe) {
      if (!zaehlt(*summe, alt->name) || !solcheZeilen(*summe)) return false;
      // All moved cells are taken out for this test, not just this one. Otherwise lines moved
      // together would hold on to each other and seem to be in the old table still. If no cell
      // stayed behind, the whole table was moved.
      const FormFeldPtr rest = mitQuellen(*summe, [&](Namen& quellen) { std::erase_if(quellen, verlegt); });
      return !rest->berechnung->felder.empty() && !setztFort(zeile, *rest, seite);
    });
    if (alte == jetzt.end()) return false;
    const auto dort = jetzt.begin() + long(seite.size());
    // The new total is searched on this page only, has the same kind and shares no source with the
    // old one. If everything is on one page, the line must not have adjoined it before the move,
    // either.
    const auto neue = std::find_if(jetzt.begin(), dort, [&](const FormFeldPtr& summe) {
      return summe->name != alt->name && solcheZeilen(*summe) && summe->berechnung->art == (*alte)->berechnung->art &&
             std::ranges::none_of(summe->berechnung->felder,
                                  [&](const std::string& name) { return zaehlt(**alte, name); }) &&
             setztFort(zeile, *summe, seite) && (!anderswo.empty() || !setztFort(*alt, *summe, seite));
    });
    if (neue == dort) return false;
    *alte = mitQuellen(**alte, [&](Namen& quellen) { std::erase(quellen, alt->name); });
    *neue = mitzaehlend(**neue, alt->name);
    return true;
  };
  // `wechselt` changes `jetzt`, and any_of stops at the first success, so each round moves one
  // line. The number of moved lines limits the rounds, so two totals cannot pass a line back and
  // forth for ever.
  for (size_t i = 0; i < vorher.size() && std::ranges::any_of(vorher, wechselt);) ++i;  // each leads to the next one
  std::map<FormFeldPtr, FormFeldPtr> aus;
  for (size_t i = 0; i < alle.size(); ++i)
    if (jetzt[i] != alle[i]) aus[alle[i]] = jetzt[i];
  return aus;
}

namespace {

// `streng`: what the neighbours count there is no total where this is one.
bool zaehltWieNachbarn(const FormFeld& summe, const FormFeld& zelle, const std::vector<FormFeldPtr>& seite,
                       bool streng) {
  // Asks whether the total should count the cell because totals beside it do so with theirs: if
  // A's total counts A1 to A3 and B's counts B1 and B2, then B3 belongs to B's.
  if (!summe.berechnung || summe.berechnung->art == "PRD" || summe.name == zelle.name || zaehlt(summe, zelle.name))
    return false;
  // Where it has a cell already, another one lies on its way to its place: it was just pasted.
  if (std::ranges::any_of(seite, [&](const FormFeldPtr& f) {
        // Two cells in one spot of the table would otherwise both be counted.
        return zaehlt(summe, f->name) && inEinerReihe(f->rechteck, zelle.rechteck) &&
               inEinerSpalte(f->rechteck, zelle.rechteck);
      }))
    return false;
  const auto zaehltIn = [&](const FormFeld& s, bool gleich, const auto& passt) {
    return std::ranges::any_of(seite, [&](const FormFeldPtr& f) {
      // With `gleich` set the counted field must also be calculated in the same way as the cell,
      // not only be of its size and in line with it.
      return zaehlt(s, f->name) && (!gleich || rechnenGleich(*f, zelle)) && gleichGebaut(*f, zelle) &&
             passt(f->rechteck);
    });
  };
  const auto inLinie = [&](const auto& linie, const auto& quer) {
    // Three things are needed: the cell is in the total's line, the total already counts such a
    // cell there, and a similar total beside it counts a cell of its own line that stands across
    // from this one.
    return linie(zelle.rechteck, summe.rechteck) &&
           zaehltIn(summe, true, [&](const PdfRechteck& r) { return linie(r, summe.rechteck); }) &&
           std::ranges::any_of(seite, [&](const FormFeldPtr& f) {
             return f->name != summe.name && f->berechnung && f->berechnung->art == summe.berechnung->art &&
                    gleichGebaut(*f, summe) && quer(f->rechteck, summe.rechteck) &&
                    zaehltIn(*f, streng,
                             [&](const PdfRechteck& r) { return linie(r, f->rechteck) && quer(r, zelle.rechteck); });
           });
  };
  return inLinie(inEinerSpalte, inEinerReihe) || inLinie(inEinerReihe, inEinerSpalte);
}

}  // namespace

bool zaehltWieNachbarn(const FormFeld& summe, const FormFeld& zelle, const std::vector<FormFeldPtr>& seite) {
  return zaehltWieNachbarn(summe, zelle, seite, true);
}

// Compares a calculation with similar ones beside it. `fremde` are sources that seem to belong to
// a neighbour's line, `fehlende` are cells of its own line that it leaves out. Without a neighbour
// there is nothing to compare, and both stay empty.
Unpassende unpassende(const FormFeld& summe, const std::vector<FormFeldPtr>& seite) {
  Unpassende aus;
  if (!summe.berechnung) return aus;
  std::vector<FormFeldPtr> nachbarn;
  for (const FormFeldPtr& f : seite)
    if (f->name != summe.name && f->berechnung && f->berechnung->art == summe.berechnung->art &&
        gleichGebaut(*f, summe))
      nachbarn.push_back(f);
  if (nachbarn.empty()) return aus;
  const auto gleiche = [](const FormFeld& a, const FormFeld& b) { return rechnenGleich(a, b) && gleichGebaut(a, b); };
  const auto fremd = [&](const FormFeld& f, const auto& linie, const auto& quer) {
    // What stands in the calculation's own line is not foreign, whatever the neighbours do.
    if (linie(f.rechteck, summe.rechteck)) return false;
    const auto eigene = [&](const FormFeldPtr& x) { return linie(x->rechteck, summe.rechteck) && gleiche(*x, f); };
    return std::ranges::any_of(nachbarn, [&](const FormFeldPtr& n) {
      if (n->name == f.name || !quer(n->rechteck, summe.rechteck) || !linie(f.rechteck, n->rechteck)) return false;
      // Counted instead of its own: the neighbour has this field, and the cell across from it in
      // the own line is not counted.
      const bool statt = zaehlt(*n, f.name) && std::ranges::any_of(seite, [&](const FormFeldPtr& x) {
                           return eigene(x) && quer(x->rechteck, f.rechteck) && !zaehlt(summe, x->name);
                         });
      // What stands in one line alone is a rate for all.
      const bool einzeln = summe.berechnung->art == "PRD" && std::ranges::none_of(seite, [&](const FormFeldPtr& x) {
                             return x->name != f.name && quer(x->rechteck, f.rechteck) && gleiche(*x, f);
                           });
      // Counted on top of its own: the total has such cells in its line, yet the neighbour also
      // counts some of that sort which are missing here. If all the neighbour's cells were
      // counted, it would be a total over both lines.
      const bool dazu = !einzeln && std::ranges::any_of(seite, [&](const FormFeldPtr& x) {
        return zaehlt(summe, x->name) && linie(x->rechteck, summe.rechteck) && rechnenGleich(*x, f) &&
               gleichGross(*x, f);
      }) && std::ranges::any_of(seite, [&](const FormFeldPtr& x) {
        return zaehlt(*n, x->name) && !zaehlt(summe, x->name) && linie(x->rechteck, n->rechteck) && gleiche(*x, f);
      });
      return statt || dazu;
    });
  };
  // Two totals may share a column. And a running total has the one before it in it.
  const auto schonDrin = [&](const FormFeldPtr& f) {
    // Goes one step deep: does a field that this calculation counts itself count that name? Then
    // the amount is already contained.
    const auto inEinem = [&](const std::string& name) {
      return std::ranges::any_of(seite,
                                 [&](const FormFeldPtr& q) { return zaehlt(summe, q->name) && zaehlt(*q, name); });
    };
    return std::ranges::any_of(nachbarn,
                               [&](const FormFeldPtr& n) {
                                 return zaehlt(*n, f->name) && (inEinerSpalte(f->rechteck, n->rechteck) ||
                                                                inEinerReihe(f->rechteck, n->rechteck));
                               }) ||
           (f->berechnung && std::ranges::any_of(f->berechnung->felder, inEinem));
  };
  for (const FormFeldPtr& f : seite)
    if (zaehlt(summe, f->name)) {
      // Both directions are tried, since the lines of a table may be its columns or its rows.
      if (fremd(*f, inEinerSpalte, inEinerReihe) || fremd(*f, inEinerReihe, inEinerSpalte)) aus.fremde.push_back(f);
    } else if (zaehltWieNachbarn(summe, *f, seite, false) && !schonDrin(f)) {
      aus.fehlende.push_back(f);
    }
  return aus;
}

std::map<FormFeldPtr, FormFeldPtr> codesMitNeuenFeldern(const std::vector<FormFeldPtr>& vorbilder,
                                                        const std::vector<FormFeldPtr>& kopien,
                                                        const std::vector<FormFeldPtr>& seite) {
  std::map<FormFeldPtr, FormFeldPtr> aus;
  for (size_t i = 0; i < kopien.size(); ++i) {
    const std::string& alt = vorbilder[i]->name;
    const PdfPunkt weg = kopien[i]->rechteck.mitte() - vorbilder[i]->rechteck.mitte();
    const auto haelt = [&](const FormFeldPtr& f) {
      return f->typ == FeldTyp::barcode && std::ranges::count(f->optionen, alt) > 0;
    };
    for (const FormFeldPtr& code : seite) {
      if (!haelt(code)) continue;
      const PdfRechteck dort = code->rechteck.verschoben(weg.x, weg.y);
      for (const FormFeldPtr& f : seite) {
        // The other code must stand as far from the first as the copy from its model, within NAH,
        // and still hold the old name.
        if (f == code || !haelt(f) || !f->rechteck.ungefaehr(dort, NAH)) continue;
        FormFeldPtr& neu = aus.try_emplace(f, f).first->second;
        // Starts from what earlier copies left in the map, so a code with several fields gets all
        // of its new names.
        neu = neu->kopie([&](FeldDaten& d) { std::ranges::replace(d.optionen, alt, kopien[i]->name); });
      }
    }
  }
  return aus;
}

// Makes existing totals count the copies. For each copy it goes through the totals that count the
// model, then through others in whose line the copy stands, and last through those elsewhere. With
// `anderswo` given, a total that counts the model takes the copy without its having to adjoin.
std::map<FormFeldPtr, FormFeldPtr> mitNeuenQuellen(const std::vector<FormFeldPtr>& vorbilder,
                                                   const std::vector<FormFeldPtr>& kopien,
                                                   const std::vector<FormFeldPtr>& seite,
                                                   const std::vector<FormFeldPtr>* anderswo) {
  std::map<FormFeldPtr, FormFeldPtr> aus;
  std::vector<FormFeldPtr> alle = seite;
  alle.insert(alle.end(), kopien.begin(), kopien.end());
  std::set<std::string> mitkopiert;  // totals that came along count their own copies
  for (const FormFeldPtr& f : vorbilder) mitkopiert.insert(f->name);
  NachNamen nachNamen;
  for (const auto* felder : {&seite, anderswo})
    if (felder)
      for (const FormFeldPtr& f : *felder) nachNamen.try_emplace(f->name, f);
  std::map<std::string, std::vector<FormFeldPtr>> summenDort;  // by what they count: there may be thousands of fields
  if (anderswo)
    for (const FormFeldPtr& f : *anderswo)
      if (f->berechnung && !mitkopiert.contains(f->name) && !istSaldo(*f, nachNamen))
        for (const std::string& quelle : f->berechnung->felder) summenDort[quelle].push_back(f);
  for (size_t i = 0; i < kopien.size(); ++i) {
    const std::string& alt = vorbilder[i]->name;
    if (kopien[i]->name == alt) continue;  // it was cut, and is back
    const PdfPunkt weg = kopien[i]->rechteck.mitte() - vorbilder[i]->rechteck.mitte();
    const bool vonHier = std::ranges::count(seite, alt, &FormFeld::name) > 0;
    const auto nutzt = [&](const FormFeldPtr& f) { return zaehlt(*f, alt); };
    for (const FormFeldPtr& summe : seite) {
      if (!nutzt(summe) || mitkopiert.contains(summe->name)) continue;
      // The longer way decides whether the cell was copied down or sideways.
      const bool hinunter = std::fabs(weg.y) > std::fabs(weg.x);
      // True if the total belongs to the model's own line, such as quantity times price in one row
      // when the quantity is copied down. The copy must then go to the total of its new row, not
      // into the old one.
      const bool reihe = vonHier && (hinunter ? inEinerReihe(summe->rechteck, vorbilder[i]->rechteck)
                                              : inEinerSpalte(summe->rechteck, vorbilder[i]->rechteck));
      // Where the counterpart of this total stands on the new line.
      const PdfPunkt dort = summe->rechteck.mitte() + (hinunter ? PdfPunkt{0, weg.y} : PdfPunkt{weg.x, 0});
      // Outside a row the total itself is the target. Within one it is the copied total at that
      // place which still names the model, or none.
      auto ziel = !reihe ? std::ranges::find(seite, summe) : std::ranges::find_if(seite, [&](const FormFeldPtr& f) {
        return nutzt(f) && f != summe && f->rechteck.enthaelt(dort);
      });
      const FormFeldPtr daneben = summeDaneben(*summe, *kopien[i], seite);
      if (reihe)  // dragged on, it leaves the total of the row where it was
        for (const FormFeldPtr& f : seite)
          if (f->berechnung && f->berechnung->art == summe->berechnung->art && !nutzt(f) &&
              (hinunter ? inEinerSpalte(f->rechteck, summe->rechteck) : inEinerReihe(f->rechteck, summe->rechteck)) &&
              zaehlt(*f, kopien[i]->name) && !f->rechteck.enthaelt(dort)) {
            // While a copy is dragged over several lines, each total on the way may have taken it.
            // Those it has left give it up again: a sum drops it, a product gets the old factor
            // back.
            FormFeldPtr& neu = aus.try_emplace(f, f).first->second;
            neu = mitQuellen(*neu, [&](Namen& quellen) {
              if (f->berechnung->art == "PRD")
                std::ranges::replace(quellen, kopien[i]->name, alt);
              else
                std::erase(quellen, kopien[i]->name);
            });
          }
      // An exchange in the row comes first; only without it does the total beside, below another
      // column for example, take the cell.
      const bool ersetzt = reihe && ziel != seite.end();
      if (!ersetzt && daneben) ziel = std::ranges::find(seite, daneben);
      // No total on the new line: the one of the old row must not count the copy instead.
      if (ziel == seite.end()) continue;
      FormFeldPtr& neu = aus.try_emplace(*ziel, *ziel).first->second;
      if (ersetzt)
        neu = mitQuellen(*neu, [&](Namen& quellen) { std::ranges::replace(quellen, alt, kopien[i]->name); });
      else if (!istSaldo(**ziel, nachNamen) && (anderswo || setztFort(*kopien[i], *neu, alle)))
        neu = mitzaehlend(*neu, kopien[i]->name);
    }
    // The first real total of the model serves as a pattern for the loop below. Products and
    // balances say nothing about which column is added up.
    const auto gezaehlt = std::ranges::find_if(seite, [&](const FormFeldPtr& f) {
      return nutzt(f) && f->berechnung->art != "PRD" && !istSaldo(*f, nachNamen);
    });
    for (const FormFeldPtr& summe : seite) {  // it goes on another line of the table than its model, or another table
      // If no total counts the model, others are considered only when it comes from outside this
      // page and `anderswo` is not given. Otherwise they need the same kind, and a grand total
      // that counts the pattern itself is out, as the cell would be in it twice.
      const bool wieVorbild = gezaehlt == seite.end()
                                  ? !vonHier && !anderswo
                                  : summe->berechnung && summe->berechnung->art == (*gezaehlt)->berechnung->art &&
                                        !zaehlt(*summe, (*gezaehlt)->name);
      if (!wieVorbild || mitkopiert.contains(summe->name) || !inSeinerLinie(*summe, *kopien[i], seite)) continue;
      FormFeldPtr& neu = aus.try_emplace(summe, summe).first->second;
      if (setztFort(*kopien[i], *neu, alle)) neu = mitzaehlend(*neu, kopien[i]->name);
    }
    const auto dort = summenDort.find(alt);
    if (dort == summenDort.end()) continue;
    for (const FormFeldPtr& summe : dort->second) {
      FormFeldPtr& neu = aus.try_emplace(summe, summe).first->second;
      neu = mitzaehlend(*neu, kopien[i]->name);
    }
  }
  // try_emplace put fields in before it was clear whether they change. What is still the same
  // pointer is no change.
  std::erase_if(aus, [](const auto& f) { return f.first == f.second; });
  return aus;
}

FormFeldPtr mitNachrueckenden(FormFeldPtr summe, std::vector<FormFeldPtr> wartende,
                              const std::vector<FormFeldPtr>& seite) {
  // Takes `summe` by reference, so each search sees the cells added before.
  const auto passt = [&](const FormFeldPtr& f) { return setztFort(*f, *summe, seite); };
  for (auto f = std::ranges::find_if(wartende, passt); f != wartende.end(); f = std::ranges::find_if(wartende, passt)) {
    summe = mitzaehlend(*summe, (*f)->name);
    wartende.erase(f);
  }
  return summe;
}

// Finds fields that look like the counted lines but that no total of this kind has. The total must
// have a calculation. A running balance gets nothing, since it does not count lines.
std::vector<FormFeldPtr> ungezaehlteZeilen(const FormFeld& summe, const std::vector<FormFeldPtr>& felder,
                                           const std::function<std::string(std::string)>& urbild) {
  NachNamen nachNamen;
  for (const FormFeldPtr& f : felder) nachNamen.try_emplace(f->name, f);
  if (istSaldo(summe, nachNamen)) return {};
  std::set<std::string> betraege;              // worked out from the fields beside them
  std::set<std::string> schonSo;               // counted by such a total
  std::set<std::string> darueber{summe.name};  // what rests on the total
  // Repeated until nothing is added, because a field may come in the list before the one it rests
  // on. With a total, tax from it and a sum of both, `darueber` holds all three; counting one of
  // them would be a circle.
  for (size_t vorher = 0; vorher != darueber.size();) {
    vorher = darueber.size();
    for (const FormFeldPtr& f : felder) {
      if (!f->berechnung) continue;
      if (f->berechnung->art == summe.berechnung->art)
        schonSo.insert(f->berechnung->felder.begin(), f->berechnung->felder.end());
      for (const std::string& quelle : f->berechnung->felder) {
        const auto q = nachNamen.find(quelle);
        if (q != nachNamen.end() && inEinerReihe(q->second->rechteck, f->rechteck)) betraege.insert(f->name);
        if (darueber.contains(quelle)) darueber.insert(f->name);
      }
    }
  }
  std::vector<FormFeldPtr> gezaehlte, aus;
  for (const std::string& quelle : summe.berechnung->felder)
    if (const auto q = nachNamen.find(quelle); q != nachNamen.end()) gezaehlte.push_back(q->second);
  // What adds up totals counts no lines beside them.
  if (std::ranges::any_of(gezaehlte,
                          [&](const FormFeldPtr& f) { return f->berechnung && !betraege.contains(f->name); }))
    return aus;
  // Numbers at the end are cut off, so "Betrag1" and "Betrag12" are kin through "Betrag".
  const auto stamm = [&](std::string name) {
    name = urbild(std::move(name));
    const size_t ende = name.find_last_not_of("0123456789") + 1;  // npos + 1 is 0
    return ende == 0 ? name : name.substr(0, ende);               // "1" and "7" are no kin
  };
  for (const FormFeldPtr& f : felder)
    if (!schonSo.contains(f->name) && !darueber.contains(f->name) &&
        std::ranges::any_of(
            gezaehlte,
            [&](const FormFeldPtr& q) {
              // Two amounts worked out in their lines match by their kind of calculation, whatever
              // they are called. Typed fields need the same stem.
              const bool rechnen = betraege.contains(q->name) && betraege.contains(f->name);
              // If the counted cell stands in the total's row, only further fields of that row are
              // meant, not those of other lines.
              const bool reihensumme = inEinerReihe(q->rechteck, summe.rechteck);
              return gleichGebaut(*q, *f) && (!reihensumme || inEinerReihe(f->rechteck, summe.rechteck)) &&
                     ((rechnen && q->berechnung->art == f->berechnung->art) || stamm(q->name) == stamm(f->name));
            }) &&
        !summeDaneben(summe, *f, felder))  // last: it looks at all fields
      aus.push_back(f);
  return aus;
}

// Finds for each field a balance of the same build in its column, the first on the page if there
// are several. A sum that goes on from a typed opening amount counts here, too.
std::map<FormFeldPtr, FormFeldPtr> saldenDaneben(const std::vector<FormFeldPtr>& felder,
                                                 const std::vector<FormFeldPtr>& seite) {
  NachNamen nachNamen;
  for (const FormFeldPtr& f : seite) nachNamen.try_emplace(f->name, f);
  std::vector<FormFeldPtr> salden;
  std::ranges::copy_if(seite, std::back_inserter(salden),
                       [&](const FormFeldPtr& f) { return saldoDavor(*f, nachNamen) != nullptr; });
  std::map<FormFeldPtr, FormFeldPtr> aus;
  for (const FormFeldPtr& f : felder)
    for (const FormFeldPtr& s : salden)
      if (gleichGebaut(*s, *f) && inEinerSpalte(s->rechteck, f->rechteck)) aus.try_emplace(f, s);
  return aus;
}

// Puts running balances in order again after lines were added, moved or removed: each goes on from
// the nearest one before it on the page. If line B of A, B, C is dragged above A, then B goes on
// from nothing, A from B, and C from A.
std::map<FormFeldPtr, FormFeldPtr> saldenVerketten(const std::vector<FormFeldPtr>& vorher,
                                                   const std::vector<FormFeldPtr>& seite,
                                                   const std::set<std::string>& kopien) {
  // `felder` prefers the new state of a name and `frueher` the old one; each falls back on the
  // other list.
  NachNamen felder, frueher;
  for (const auto* liste : {&seite, &vorher})
    for (const FormFeldPtr& f : *liste) felder.try_emplace(f->name, f);
  for (const auto* liste : {&vorher, &seite})
    for (const FormFeldPtr& f : *liste) frueher.try_emplace(f->name, f);
  std::map<std::string, PdfRechteck> folgende;
  std::set<std::string> zuschlaege;  // one fee that is added in each line
  std::set<FormFeldPtr> kette;       // all balances, and the amounts that they begin with
  int hinunter = 0, hinauf = 0;
  bool getippt = false;
  for (const FormFeldPtr& f : vorher)
    if (const FormFeldPtr davor = saldoDavor(*f, frueher)) {
      if (!kopien.contains(f->name)) {  // a copy still has what its model counts
        // Remembers the first balance that goes on from this amount and compares the later ones
        // with it. A typed amount used by two balances in different places is no opening amount
        // but a fee.
        const PdfRechteck& erstes = folgende.try_emplace(davor->name, f->rechteck).first->second;
        if (!davor->berechnung && !erstes.schneidet(f->rechteck)) zuschlaege.insert(davor->name);
      }
      kette.insert(felder.at(davor->name));
      if (std::ranges::count(vorher, davor) == 0) continue;  // cut, and just put down elsewhere
      // Votes on the direction: y grows upwards, so a larger y of the one before means that the
      // balances run down the page.
      ++(davor->rechteck.mitte().y > f->rechteck.mitte().y ? hinunter : hinauf);
      getippt = getippt || !davor->berechnung;
    }
  std::map<FormFeldPtr, FormFeldPtr> salden, aus;  // with what they go on from
  for (const FormFeldPtr& f : seite)
    if (const FormFeldPtr davor = saldoDavor(*f, felder); davor && !zuschlaege.contains(davor->name)) {
      salden[f] = davor;
      kette.insert({f, davor});
    }
  // Only fields that are on the page now may serve as a link, and fees are none.
  std::erase_if(
      kette, [&](const FormFeldPtr& f) { return zuschlaege.contains(f->name) || std::ranges::count(seite, f) == 0; });
  // Where the newest line comes first, balances go on from the one below. `richtung`: 1 for what comes before.
  const bool neuesteOben = hinunter == 0 && hinauf > (getippt ? 1 : 0);
  // The nearest link before or after `f` in its column, or null. The newest line counts as topmost
  // only if no link runs down, and a lone link to a typed amount is not enough for that.
  const auto naechster = [&](const FormFeldPtr& f, int richtung) {
    const auto weg = [&](const FormFeldPtr& k) {
      return (neuesteOben ? -richtung : richtung) * (k->rechteck.mitte().y - f->rechteck.mitte().y);
    };
    FormFeldPtr da;
    for (const FormFeldPtr& k : kette)
      if (weg(k) > 0 && gleichGebaut(*k, *f) && !inEinerReihe(k->rechteck, f->rechteck) && (!da || weg(k) < weg(da)))
        da = k;
    return da;
  };
  // Copies of a first line are further lines, unless another book begins with them.
  std::vector<FormFeldPtr> weitere;
  // Collects copies whose sources all stand in their own row: they have nothing yet to go on from,
  // though links of a chain stand in their column.
  for (const FormFeldPtr& f : seite) {
    const auto hier = [&](const std::string& name) {
      const auto q = felder.find(name);
      return q != felder.end() && inEinerReihe(q->second->rechteck, f->rechteck);
    };
    if (kopien.contains(f->name) && f->berechnung && f->berechnung->art == "SUM" &&
        std::ranges::all_of(f->berechnung->felder, hier) && std::ranges::any_of(kette, [&](const FormFeldPtr& k) {
          return k != f && gleichGebaut(*k, *f) && inEinerSpalte(k->rechteck, f->rechteck);
        }))
      weitere.push_back(f);
  }
  // Between one line and the only field that goes on from it, they are lines of a total: that counts them all.
  for (const auto& [summe, davor] : salden) {
    const auto dazwischen = [&](const FormFeldPtr& f) {
      const double hier = f->rechteck.mitte().y, a = summe->rechteck.mitte().y, b = davor->rechteck.mitte().y;
      return gleichGebaut(*f, *summe) && hier > std::min(a, b) && hier < std::max(a, b);
    };
    // Only one balance in the column, and it goes on from a calculated line: that may as well be a
    // total over two lines, so lines in between are added to it instead of being chained.
    const bool einzige = davor->berechnung && std::ranges::none_of(salden, [&](const auto& s) {
                           return s.first != summe && gleichGebaut(*s.first, *summe) &&
                                  inEinerSpalte(s.first->rechteck, summe->rechteck);
                         });
    Namen neue;
    if (einzige)
      for (const FormFeldPtr& f : weitere)
        if (dazwischen(f)) neue.push_back(f->name);
    if (neue.empty()) continue;
    aus[summe] = mitQuellen(*summe, [&](Namen& quellen) { quellen.insert(quellen.end(), neue.begin(), neue.end()); });
  }
  // Lines of a total and links of a chain exclude each other, so no chaining follows.
  if (!aus.empty()) return aus;
  kette.insert(weitere.begin(), weitere.end());
  const auto geheWeiterVon = [&](const FormFeldPtr& f, const FormFeldPtr& voriger) {
    // Adds a link only to a SUM that has none and was not changed in this run, so no balance gets
    // two.
    if (voriger && !salden.contains(f) && !aus.contains(f) && f->berechnung && f->berechnung->art == "SUM")
      aus[f] = mitQuellen(*f, [&](Namen& quellen) { quellen.push_back(voriger->name); });
  };
  for (const auto& [f, davor] : salden) {
    if (const FormFeldPtr voriger = naechster(f, 1)) {
      // Exchanges the name in place: what the balance adds from its own row stays.
      if (voriger != davor)
        aus[f] = mitQuellen(*f, [&](Namen& quellen) { std::ranges::replace(quellen, davor->name, voriger->name); });
      continue;
    }
    // It has become the first line, and goes on from nothing. The one that was the first goes on from another now.
    const bool gezeichnet = std::ranges::count(vorher, f->name, &FormFeld::name) == 0 && !kopien.contains(f->name);
    // Newly drawn balances keep what they were given, and so do those that began with a typed
    // amount or whose link is no longer on the page.
    if (gezeichnet || !davor->berechnung || !kette.contains(davor)) continue;
    aus[f] = mitQuellen(*f, [&](Namen& quellen) { std::erase(quellen, davor->name); });
    FormFeldPtr erster = naechster(f, -1);
    if (!erster || salden.contains(erster)) {
      erster = davor;
      // Follows the links back to where the chain began. The limit ends the search even if the
      // links form a circle.
      for (size_t i = 0; i < salden.size() && salden.contains(erster); ++i) erster = salden.at(erster);
    }
    geheWeiterVon(erster, naechster(erster, 1));
  }
  for (const FormFeldPtr& f : weitere) {
    const FormFeldPtr voriger = naechster(f, 1), danach = naechster(f, -1);
    // Whether this copy is already what the next balance goes on from, so that it begins a chain
    // itself.
    const bool beginnt = danach && salden.contains(danach) && salden.at(danach) == f;
    // A copy put before the first line: what follows goes on from it now.
    if (!voriger && danach && !beginnt) geheWeiterVon(danach, f);
    if (voriger &&
        (!beginnt || std::fabs(voriger->rechteck.mitte().y - f->rechteck.mitte().y) < 3 * f->rechteck.hoehe()))
      geheWeiterVon(f, voriger);
  }
  return aus;
}

// Collects the lines that adjoin the field directly or through one another, each less than two
// heights from the next. Starts anew after each find, since that one may bring further lines
// within reach, and ends when none is left that adjoins.
std::vector<FormFeldPtr> zusammenhaengende(const FormFeld& feld, std::vector<FormFeldPtr> zeilen) {
  std::vector<FormFeldPtr> aus;
  const auto schliesstAn = [&](const FormFeldPtr& z) {
    const auto nah = [&](const FormFeld& f) {
      return gleichGebaut(f, *z) && std::fabs(f.rechteck.mitte().y - z->rechteck.mitte().y) < 2 * z->rechteck.hoehe();
    };
    return nah(feld) || std::ranges::any_of(aus, [&](const FormFeldPtr& f) { return nah(*f); });
  };
  for (auto z = std::ranges::find_if(zeilen, schliesstAn); z != zeilen.end();
       z = std::ranges::find_if(zeilen, schliesstAn)) {
    aus.push_back(*z);
    zeilen.erase(z);
  }
  return aus;
}

// One clipboard for the whole program, created at the first call, so fields can be carried from
// one document to another.
FeldAblage& FeldAblage::instanz() {
  static FeldAblage ablage;
  return ablage;
}

// Replaces what was there and starts counting the pastes anew. The weak pointer does not keep the
// document alive.
void FeldAblage::setzen(std::vector<FormFeldPtr> felder, bool ausgeschnitten, std::weak_ptr<const void> dokument) {
  _felder = std::move(felder);
  _dokument = std::move(dokument);
  _ausgeschnitten = ausgeschnitten;
  _eingefuegt = 0;
}

// Makes fresh copies and leaves the clipboard's fields untouched, so they can be pasted again.
// `vergeben` is taken by value, because each name that is given out must be added for the next
// field.
std::vector<FormFeldPtr> FeldAblage::holen(Feldnamen vergeben, std::optional<PdfPunkt> ziel, bool fremd, int drehung) {
  if (leer()) return {};
  PdfPunkt versatz;
  if (ziel) {
    // The first field's corner goes to the target; all others move by the same way and so keep
    // their arrangement.
    versatz = *ziel - rahmenPunkt(_felder[0]->rechteck, drehung, 0, 0);
  } else {
    // Each paste goes 12 points further: 12, 24, 36 in the same document, but 0, 12, 24 in
    // another, where no original lies beneath.
    const double weg = 12 * (_eingefuegt + !fremd);
    versatz = sichtPunkt({}, drehung, weg, weg);
    ++_eingefuegt;
  }
  std::vector<FormFeldPtr> aus;
  std::map<std::string, std::string> gruppen;  // radio buttons stay one choice
  Feldnamen zurueck;                           // a field may have been cut in several places
  for (const FormFeldPtr& feld : _felder) {
    // Cut fields and those from another document keep their names if these are free. A name that
    // this very paste has brought back stays allowed, although it was just added to `vergeben`.
    const bool wieder = (_ausgeschnitten || fremd) && (zurueck.contains(feld->name) || !vergeben.contains(feld->name));
    if (wieder) zurueck.insert(feld->name);
    std::string name = wieder ? feld->name : freierFeldname(feld->name, vergeben);
    // The first button of a group fixes the new name, and the others take it. Otherwise each would
    // get a number of its own and the choice would fall apart.
    if (feld->typ == FeldTyp::optionsfeld) name = gruppen.try_emplace(feld->name, std::move(name)).first->second;
    aus.push_back(feldKopie(*feld, std::move(name), versatz));
    // feldKopie emptied the value. A field that was cut and returns under its name was only moved,
    // so it gets it back.
    if (_ausgeschnitten && wieder) aus.back() = aus.back()->kopie([&](FeldDaten& f) { f.wert = feld->wert; });
    vergeben.insert(aus.back()->name);
  }
  return aus;
}

}  // namespace ostrel
