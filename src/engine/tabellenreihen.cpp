#include "engine/tabellenreihen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <set>

#include "data/modell/text/trennstriche.h"
#include "engine/zeilenmasse.h"
#include "engine/zellenlage.h"
#include "grund/betrag.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

constexpr size_t MEISTE = 12;   // lines of a row
constexpr double HOECHSTE = 8;  // from the first to the last of them, in font sizes

bool istZiffer(char16_t c) { return c >= u'0' && c <= u'9'; }
bool istWert(const Zeilenzelle& z) { return z.zahl || istMinus(z.text); }
double breite(const Zeilenzelle& z) { return z.rechts - z.links; }

bool buendig(const Zeilenzelle& a, const Zeilenzelle& b) {
  constexpr double GLEICH = 2;  // points
  return std::fabs(a.rechts - b.rechts) < GLEICH || std::fabs(a.links - b.links) < GLEICH ||
         std::fabs(a.links + a.rechts - b.links - b.rechts) < 2 * GLEICH;
}

}  // namespace

bool istZahl(std::u16string_view wort) {
  constexpr std::u16string_view NEBEN = u"+-.,:/'’()%$€£\u2212\u2013\u2002";
  return std::ranges::any_of(wort, istZiffer) &&
         std::ranges::all_of(wort, [&](char16_t c) { return istZiffer(c) || NEBEN.find(c) != NEBEN.npos; });
}

bool istKreuz(std::u16string_view wort) {
  if (wort.size() != 1) return false;
  const int8_t art = u_charType(wort[0]);
  return wort[0] == u'x' || wort[0] == u'X' || wort[0] == u'×' || art == U_OTHER_SYMBOL || art == U_PRIVATE_USE_CHAR;
}

bool istMinus(std::u16string_view text) { return text == u"-" || text == u"\u2212" || text == u"\u2013"; }

bool istGeteilterWert(std::u16string_view oben, std::u16string_view unten) {
  constexpr size_t CENT = 2, GRUPPE = 3, JAHR = 4;  // digits
  if (oben.empty() || unten.empty()) return false;
  if (istMinus(oben)) return istZahl(unten) && istZiffer(unten.front());
  if (istMinus(unten)) return istZahl(oben) && istZiffer(oben.front());
  if (!istZahl(oben) || !istZahl(unten)) return false;
  const size_t marke = oben.find_last_of(u".,");
  if (unten[0] == u'.' || unten[0] == u',')
    return unten.size() > CENT && istZiffer(unten[CENT]) && istZiffer(oben.back()) && oben.find(unten[0]) == oben.npos;
  if (marke == oben.npos) return false;
  if (!istZiffer(oben.back()) && marke + 1 != oben.size()) return false;
  const size_t ziffern = size_t(std::ranges::find_if_not(unten, istZiffer) - unten.begin()),
               zusammen = oben.size() - marke - 1 + ziffern;
  const std::u16string_view rest = unten.substr(ziffern);
  if (ziffern == 0 || ziffern >= GRUPPE) return false;
  if (rest.empty() || istMinus(rest) || rest == u"+")
    return zusammen == CENT || zusammen == GRUPPE ||
           (zusammen == JAHR && rest.empty() && std::ranges::count(oben, u'.') == 2);
  return zusammen == GRUPPE && betragLesen(zuUtf8(oben) + zuUtf8(unten)) && rest[0] != oben[marke] &&
         (rest[0] == u'.' || rest[0] == u',') && rest.size() > CENT;
}

// "Ott-|Schulz", "8-|fach" and "1905-|1910", but "Nord-|und Südseite", and "12,50-|Strom" is a debit.
static bool gehtHinterStrichWeiter(std::u16string_view zelle, std::u16string_view zeile) {
  constexpr size_t JAHR = 4;  // digits
  if (!zelle.ends_with(u'-') || zeile.empty() || !u_isalnum(zeile[0])) return false;
  const std::u16string_view mitStrich = zelle.substr(zelle.find_last_of(u" \n") + 1),
                            wort = mitStrich.substr(0, mitStrich.size() - 1);
  if (wort.empty() || !u_isalnum(wort.back())) return false;
  if (istZahl(wort) && (wort.size() > JAHR || !std::ranges::all_of(wort, istZiffer))) return false;
  return !beginntMitBindewort(zuUtf8(zeile));
}

void zelleFortsetzen(std::u16string& zelle, std::u16string_view zeile) {
  if (!zelle.empty() && zelle.back() != TRENNMARKE && !istMinus(zelle) && !istGeteilterWert(zelle, zeile) &&
      !gehtHinterStrichWeiter(zelle, zeile))
    zelle += u' ';
  zelle += zeile;
}

Tabellenreihen::Tabellenreihen(std::vector<Tabellenzeile> zeilen) : _zeilen(std::move(zeilen)), _ganze(_zeilen.size()) {
  geteilteFinden();
  if (_geteilte.empty()) ganzeFinden();
}

// Rows whose cells all stand in one way beside their values.
void Tabellenreihen::ganzeFinden() {
  constexpr size_t WENIGSTE = 2;  // values of a column
  struct Ort {
    size_t zeile = 0;
    const Zeilenzelle* zelle = nullptr;
  };
  std::map<size_t, std::vector<Ort>> spalten;
  for (size_t i = 0; i < _zeilen.size(); ++i)
    for (const Zeilenzelle& z : _zeilen[i].zellen) spalten[z.spalte].push_back({i, &z});
  Tabellenspalten tabelle;
  std::set<size_t> wertspalten;
  for (auto& [nummer, orte] : spalten) {
    std::ranges::stable_sort(orte, std::greater(), [&](const Ort& o) { return _zeilen[o.zeile].hoehe; });
    const auto werte = size_t(std::ranges::count_if(orte, [](const Ort& o) { return istWert(*o.zelle); }));
    const bool wertspalte = werte >= WENIGSTE && 5 * werte >= 3 * orte.size();
    if (wertspalte) wertspalten.insert(nummer);
    std::vector<Spaltenzeile>& spalte = tabelle.spalten.emplace_back();
    for (const Ort& o : orte) {
      const Tabellenzeile& z = _zeilen[o.zeile];
      spalte.push_back({z.hoehe, z.groesse * VERSAL, o.zelle->links, o.zelle->rechts});
      if (wertspalte && istWert(*o.zelle)) tabelle.reihen.push_back(z.hoehe);
    }
  }
  if (tabelle.reihen.empty()) return;
  const double oberste = std::ranges::max(tabelle.reihen);
  // Headings name the values, too: above them, names that end at the bottom of the first row have nothing.
  const auto nenntWerte = [&](const Tabellenzeile& z) {
    return std::ranges::any_of(z.zellen, [&](const Zeilenzelle& c) { return wertspalten.contains(c.spalte); });
  };
  const auto istKopf = [&](const Tabellenzeile& z) { return z.zellen.size() > 1 && z.hoehe > oberste + z.groesse / 2; };
  const bool benannt = std::ranges::any_of(_zeilen, [&](const auto& z) { return istKopf(z) && nenntWerte(z); });
  for (const Tabellenzeile& z : _zeilen)
    if (istKopf(z) && (!benannt || nenntWerte(z))) tabelle.kopf = std::min(tabelle.kopf, z.hoehe);

  std::vector<std::optional<double>> reihen(_zeilen.size());
  std::vector<bool> einsame(_zeilen.size());
  auto spalte = spalten.begin();
  for (const std::vector<Spaltenzelle>& zellen : zellenNachLage(std::move(tabelle))) {
    for (const Spaltenzelle& z : zellen)
      for (size_t i = z.von; i < z.bis; ++i) {
        const size_t zeile = spalte->second[i].zeile;
        if (reihen[zeile] && *reihen[zeile] != z.reihe) return;
        reihen[zeile] = z.reihe;
        einsame[zeile] = z.allein;
      }
    ++spalte;
  }
  // A cell may lack lines, as after a redaction: the others stand in the file between those of their row.
  for (size_t von = 0, bis = 0; von < reihen.size(); von = bis) {
    for (bis = von + 1; bis < reihen.size() && einsame[bis];) ++bis;
    if (bis < reihen.size() && reihen[von] == reihen[bis])
      std::fill(reihen.begin() + long(von), reihen.begin() + long(bis), reihen[von]);
  }
  std::set<double> fertige;
  std::vector<std::pair<size_t, size_t>> ganze(_zeilen.size());
  for (size_t von = 0, bis = 0; von < reihen.size(); von = bis) {
    for (bis = von + 1; bis < reihen.size() && reihen[von] && reihen[bis] == reihen[von];) ++bis;
    if (!reihen[von]) continue;
    if (!fertige.insert(*reihen[von]).second) return;  // the file has them line by line
    std::fill(ganze.begin() + long(von), ganze.begin() + long(bis), std::pair(von, bis));
  }
  _ganze = std::move(ganze);
}

size_t Tabellenreihen::anfang(size_t zeile) const { return _ganze[zeile].second > 0 ? _ganze[zeile].first : zeile; }

void Tabellenreihen::geteilteFinden() {
  constexpr double ENGSTE = 0.8, ZEILE = 1.7;  // font sizes
  for (size_t i = 0; i < _zeilen.size(); ++i)
    for (size_t k = i - std::min(i, MEISTE); k < std::min(_zeilen.size(), i + MEISTE); ++k) {
      if (tiefer(i, k) < ENGSTE || tiefer(i, k) > ZEILE) continue;
      for (const Zeilenzelle& a : _zeilen[i].zellen)
        if (const Zeilenzelle* b = istWert(a) ? in(k, a.spalte) : nullptr; b && gehoertZusammen(i, a, k, *b))
          _geteilte.push_back({i, k, a.spalte});
    }
  // What fills its cell has no room for its sign beside it.
  for (size_t g = 0, n = _geteilte.size(); g < n; ++g) {
    const size_t zeile = _geteilte[g].oben, spalte = _geteilte[g].spalte;
    for (size_t i = zeile - std::min(zeile, MEISTE); i < std::min(_zeilen.size(), zeile + MEISTE); ++i)
      if (const Zeilenzelle* z = in(i, spalte);
          z && istMinus(z->text) && tiefer(i, zeile) > ENGSTE && tiefer(i, zeile) < ZEILE)
        _geteilte.push_back({i, zeile, spalte});
  }
  for (Geteilter& g : _geteilte)
    for (const Geteilter& a : _geteilte) {
      if (a.spalte != g.spalte) continue;
      if (a.unten == g.oben) g.erste = a.oben;
      if (a.oben == g.unten) g.letzte = a.unten;
    }
}

// Signs alone may say "nothing": `setztWertFort` knows.
bool Tabellenreihen::gehoertZusammen(size_t oben, const Zeilenzelle& a, size_t unten, const Zeilenzelle& b) const {
  if (!buendig(a, b) || istMinus(a.text) || istMinus(b.text)) return false;
  if (istEinheitDerSpalte(b.text, a.spalte)) return betragLesen(zuUtf8(a.text)).has_value();
  const size_t marke = a.text.find_last_of(u".,");
  const size_t ziffern = size_t(std::ranges::find_if_not(b.text, istZiffer) - b.text.begin());
  if (istGeteilterWert(a.text, b.text) && a.text.size() - marke - 1 + ziffern == 2) return true;  // its cents
  // "1|234,50", where amounts are written like that; rows of their own would both say what they are.
  const std::optional<Betrag> ganz = betragLesen(zuUtf8(a.text) + " " + zuUtf8(b.text));
  const bool luecke = marke == a.text.npos && ganz && ganz->stellen % 2 == 0 && mitLuecken(a.spalte);
  return (luecke || istGeteilterWert(a.text, b.text)) && !(beschriftet(oben, a.spalte) && beschriftet(unten, a.spalte));
}

// Whether a row begins beside this cell.
bool Tabellenreihen::beschriftet(size_t zeile, size_t spalte) const {
  constexpr double GLEICH = 0.3;  // font sizes
  for (size_t i = zeile - std::min(zeile, MEISTE); i < std::min(_zeilen.size(), zeile + MEISTE); ++i)
    if (std::fabs(tiefer(i, zeile)) < GLEICH && std::ranges::any_of(_zeilen[i].zellen, [&](const Zeilenzelle& z) {
          return z.spalte != spalte && z.spalte == 0;
        }))
      return true;
  return false;
}

// "kg", below "14.714,8" and beside others that have it behind them.
bool Tabellenreihen::istEinheitDerSpalte(std::u16string_view text, size_t spalte) const {
  constexpr size_t LAENGSTE = 4;
  if (text.size() > LAENGSTE || std::ranges::any_of(text, istZiffer)) return false;
  return std::ranges::any_of(_zeilen, [&](const Tabellenzeile& zeile) {
    return std::ranges::any_of(zeile.zellen, [&](const Zeilenzelle& z) {
      return z.spalte == spalte && z.text.size() > text.size() + 1 && z.text.ends_with(text) &&
             betragLesen(zuUtf8(z.text.substr(0, z.text.size() - text.size())));
    });
  });
}

bool Tabellenreihen::mitLuecken(size_t spalte) const {
  return std::ranges::any_of(_zeilen, [&](const Tabellenzeile& zeile) {
    return std::ranges::any_of(zeile.zellen, [&](const Zeilenzelle& z) {
      return (z.spalte == spalte || istWert(z)) && z.text.find(u' ') != z.text.npos && betragLesen(zuUtf8(z.text));
    });
  });
}

const Tabellenreihen::Geteilter* Tabellenreihen::geteilter(size_t zeile, size_t spalte) const {
  const auto da = std::ranges::find_if(
      _geteilte, [&](const Geteilter& g) { return g.spalte == spalte && (g.oben == zeile || g.unten == zeile); });
  return da == _geteilte.end() ? nullptr : &*da;
}

// Both have an amount in one column, or marks such as "x" in several: no cell has two of these below one another.
bool Tabellenreihen::zweiReihen(size_t oben, size_t unten) const {
  const auto mitCent = [](const Zeilenzelle& z) {
    const auto betrag = z.zahl ? betragLesen(zuUtf8(z.text)) : std::nullopt;
    return betrag && betrag->dezimal != 0;
  };
  size_t gemeinsam = 0, betraege = 0, marken = 0;
  for (const Zeilenzelle& a : _zeilen[oben].zellen) {
    const Zeilenzelle* b = in(unten, a.spalte);
    gemeinsam += b != nullptr;
    if (!b || istGeteilterWert(a.text, b->text) || gehoertZusammen(oben, a, unten, *b)) continue;
    betraege += mitCent(a) && mitCent(*b);
    marken += a.text.size() == 1 && b->text.size() == 1;
  }
  return gemeinsam > 1 && (betraege > 0 || marken > 1);
}

// A cell over two rows stands in the middle of them.
bool Tabellenreihen::spannt(const Tabellenzeile& zeile) const {
  constexpr double GLEICH = 0.3, HALB = 0.92;  // font sizes
  const size_t hier = size_t(&zeile - _zeilen.data());
  std::vector<size_t> darueber, darunter;
  for (size_t i = hier - std::min(hier, MEISTE); i < std::min(_zeilen.size(), hier + MEISTE); ++i)
    if (const double t = tiefer(i, hier); std::fabs(t) > GLEICH && std::fabs(t) < HALB)
      (t > 0 ? darueber : darunter).push_back(i);
  return std::ranges::any_of(
      darueber, [&](size_t a) { return std::ranges::any_of(darunter, [&](size_t b) { return zweiReihen(a, b); }); });
}

// Whether the row that begins with this line stands beside the one half, the other, or the middle of both.
bool Tabellenreihen::neben(const Geteilter& wert, size_t reihe) const {
  constexpr double GLEICH = 0.3;  // font sizes
  return tiefer(wert.erste, reihe) > -GLEICH && tiefer(reihe, wert.letzte) > -GLEICH;
}

bool Tabellenreihen::hatGeteilte(size_t von) const {
  const size_t bis = ende(von);
  return std::ranges::any_of(_geteilte,
                             [&](const Geteilter& g) { return g.oben >= von && g.oben < bis && g.unten < bis; });
}

size_t Tabellenreihen::ende(size_t von) const {
  if (_ganze[von].second > 0) return _ganze[von].second;
  if (const size_t mittig = endeMittig(von); mittig > von + 1) return mittig;
  size_t bis = endeMitUmbruch(von);
  while (bis < _zeilen.size() && gehtWeiter(von, bis)) ++bis;
  return bis;
}

// Where cells are centred, some lines stand half a line higher or lower than others.
size_t Tabellenreihen::endeMittig(size_t von) const {
  constexpr double ZEILE = 0.92;  // font sizes; lines of one cell stand further apart
  const auto darunter = [](const Tabellenzeile& a,
                           const Tabellenzeile& b) {  // rows can be closer than the lines of one
    return std::ranges::any_of(a.zellen, [&](const Zeilenzelle& x) {
      return std::ranges::find(b.zellen, x.spalte, &Zeilenzelle::spalte) != b.zellen.end();
    });
  };
  const auto daneben = [&](const Tabellenzeile& a, const Tabellenzeile& b) {
    return std::fabs(a.hoehe - b.hoehe) < ZEILE * std::max(a.groesse, b.groesse) && !darunter(a, b) && !spannt(a) &&
           !spannt(b);
  };
  size_t ende = von + 1;
  for (size_t bis = von + 2; bis <= std::min(_zeilen.size(), von + MEISTE); ++bis) {
    for (size_t i = von; i + 1 < bis; ++i)
      if (imWeg(i, bis - 1)) return ende;
    std::vector<const Tabellenzeile*> offen, da{&_zeilen[von]};
    for (size_t i = von + 1; i < bis; ++i) offen.push_back(&_zeilen[i]);
    for (size_t i = 0; i < da.size(); ++i)
      std::erase_if(offen, [&](const Tabellenzeile* z) {
        const bool nah = daneben(*da[i], *z);
        if (nah) da.push_back(z);
        return nah;
      });
    if (offen.empty()) ende = bis;
  }
  return ende;
}

// All lines of a row stand in their columns: none below the cell beside its own, as the text behind a table does, and
// none on another one, as what was typed on the line of a form. A wide heading may run into the next one.
bool Tabellenreihen::imWeg(size_t a, size_t b) const {
  constexpr double HALB = 0.5, RAND = 2;  // of a font size, or of the narrower cell; points
  const bool daneben = std::fabs(tiefer(a, b)) < HALB;
  return std::ranges::any_of(_zeilen[a].zellen, [&](const Zeilenzelle& x) {
    return std::ranges::any_of(_zeilen[b].zellen, [&](const Zeilenzelle& y) {
      if (!daneben && x.spalte == y.spalte) return false;
      const double frei = daneben && x.spalte != y.spalte ? HALB * std::min(breite(x), breite(y)) : 0;
      return std::min(x.rechts, y.rechts) - std::max(x.links, y.links) > std::max(RAND, frei);
    });
  });
}

// All lines of a cell come before the values beside its first one, or beside its middle. Blocks beside each other go on
// line by line.
size_t Tabellenreihen::endeMitUmbruch(size_t von) const {
  constexpr double GLEICH = 0.3;  // font sizes
  size_t ende = von + 1;
  Zeilenzelle letzte = _zeilen[von].zellen.back();  // of those beside each other
  size_t texte = 0;                                 // the last column that has some
  for (size_t i = von + 1; i < std::min(_zeilen.size(), von + MEISTE); ++i) {
    const std::vector<Zeilenzelle>& zellen = _zeilen[i].zellen;
    const bool weiter = gehtTextWeiter(i);
    if (std::fabs(tiefer(von, i)) < GLEICH && !(weiter && zellen.size() == 1 && !geteilter(i, zellen[0].spalte))) {
      if (zellen.front().links < letzte.rechts || zellen.front().spalte <= letzte.spalte ||
          (zellen.front().spalte <= texte && !weiter) ||
          std::ranges::none_of(zellen, [&](const Zeilenzelle& z) { return istWert(z) || geteilter(i, z.spalte); }))
        break;
      ende = i + 1;
      letzte = zellen.back();
    } else if (std::fabs(tiefer(von, i)) > HOECHSTE || fremderWert(von, i)) {
      break;
    }
    for (const Zeilenzelle& z : zellen)
      if (!istWert(z)) texte = std::max(texte, z.spalte);
  }
  if (ende < _zeilen.size() && std::ranges::none_of(_zeilen[ende].zellen, istWert))
    for (size_t i = von + 1; i < ende; ++i)
      if (std::fabs(tiefer(von, i)) > GLEICH && std::fabs(tiefer(i, ende)) < GLEICH) return von + 1;
  return ende;
}

// Where cells are centred or end at the bottom, a line beside the values goes on with the one above it.
bool Tabellenreihen::gehtTextWeiter(size_t zeile) const {
  constexpr double ZEILE = 1.7;  // font sizes
  const std::vector<Zeilenzelle>& davor = _zeilen[zeile - 1].zellen;
  const std::vector<Zeilenzelle>& hier = _zeilen[zeile].zellen;
  return davor.size() == 1 && davor[0].spalte == hier[0].spalte && buendig(davor[0], hier[0]) &&
         !(istWert(davor[0]) && istWert(hier[0])) && tiefer(zeile - 1, zeile) > 0 && tiefer(zeile - 1, zeile) < ZEILE;
}

// The rest of a value stands below it, and nothing else begins there.
bool Tabellenreihen::gehtWeiter(size_t reihe, size_t zeile) const {
  const std::vector<Zeilenzelle>& zellen = _zeilen[zeile].zellen;
  // Where cells end at the bottom, the name of the row may come last.
  const bool nurAnfaenge = std::ranges::all_of(_zeilen[reihe].zellen, [&](const Zeilenzelle& z) {
    const Geteilter* g = geteilter(reihe, z.spalte);
    return g && g->oben == reihe;
  });
  const bool rest = zellen.front().spalte > 0 && zellen.front().spalte >= _zeilen[reihe].zellen.front().spalte;
  return (nurAnfaenge || (rest && !fremderWert(reihe, zeile))) &&
         std::ranges::any_of(zellen, [&](const Zeilenzelle& z) { return setztWertFort(reihe, zeile, z); });
}

// A value of its own, and no word such as the year in "Beitrag|2026".
bool Tabellenreihen::fremderWert(size_t reihe, size_t zeile) const {
  return std::ranges::any_of(_zeilen[zeile].zellen, [&](const Zeilenzelle& z) {
    const Zeilenzelle* oben = darueber(reihe, zeile, z.spalte, HOECHSTE);
    if (const Geteilter* g = geteilter(zeile, z.spalte); g && neben(*g, reihe)) return false;
    return istWert(z) && !(oben && !istWert(*oben)) && !setztWertFort(reihe, zeile, z);
  });
}

bool Tabellenreihen::setztWertFort(size_t reihe, size_t zeile, const Zeilenzelle& zelle) const {
  constexpr double ZEILE = 1.7;  // font sizes
  if (std::ranges::any_of(_geteilte, [&](const Geteilter& g) {
        return g.unten == zeile && g.spalte == zelle.spalte && neben(g, reihe);
      }))
    return true;
  const Zeilenzelle* oben = darueber(reihe, zeile, zelle.spalte, ZEILE);
  if (!oben || !buendig(*oben, zelle) || !istGeteilterWert(oben->text, zelle.text) || endeMittig(reihe) > reihe + 1)
    return false;
  if (istMinus(oben->text)) return !strichHeisstNichts(reihe, *oben, zelle);
  // Below another amount a dash may be the sign of the next one.
  const Zeilenzelle* danach = zeile + 1 < _zeilen.size() ? in(zeile + 1, zelle.spalte) : nullptr;
  return !istMinus(zelle.text) || !danach || _zeilen[zeile + 1].zellen.front().spalte == 0;
}

// The column had room for a sign, or what stands below the dash is a sum.
bool Tabellenreihen::strichHeisstNichts(size_t reihe, const Zeilenzelle& strich, const Zeilenzelle& betrag) const {
  constexpr double CENT = 0.005;
  const auto wert = [](const Zeilenzelle& z) {
    const auto b = betragLesen(zuUtf8(z.text));
    return b ? b->gruppiert.value_or(b->wert) : 0;
  };
  size_t striche = 0, summanden = 0;
  for (size_t i = 0; i < _zeilen.size(); ++i)
    if (const Zeilenzelle* z = in(i, betrag.spalte)) {
      if (z->zahl && breite(*z) >= breite(betrag) + breite(strich)) return true;
      striche += istMinus(z->text);
    }
  double summe = 0;
  for (size_t i = reihe; i-- > 0;)
    if (const Zeilenzelle* z = in(i, betrag.spalte); z && z->zahl) {
      const Zeilenzelle* zeichen = i > 0 && _zeilen[i].zellen.front().spalte > 0 ? in(i - 1, betrag.spalte) : nullptr;
      summe += zeichen && istMinus(zeichen->text) ? -wert(*z) : wert(*z);
      ++summanden;
      if (std::fabs(summe - wert(betrag)) < CENT) return summanden > 1 || striche > 1;
    }
  return false;
}

const Zeilenzelle* Tabellenreihen::in(size_t zeile, size_t spalte) const {
  const std::vector<Zeilenzelle>& zellen = _zeilen[zeile].zellen;
  const auto da = std::ranges::find(zellen, spalte, &Zeilenzelle::spalte);
  return da == zellen.end() ? nullptr : &*da;
}

// The nearest above it, wherever the file has it.
const Zeilenzelle* Tabellenreihen::darueber(size_t reihe, size_t zeile, size_t spalte, double hoechstens) const {
  constexpr double GLEICH = 0.3;  // font sizes
  const Zeilenzelle* aus = nullptr;
  for (size_t i = reihe; i < std::min(_zeilen.size(), reihe + MEISTE); ++i)
    if (const Zeilenzelle* z = in(i, spalte); z && tiefer(i, zeile) > GLEICH && tiefer(i, zeile) < hoechstens) {
      aus = z;
      hoechstens = tiefer(i, zeile);
    }
  return aus;
}

double Tabellenreihen::tiefer(size_t von, size_t zeile) const {
  return (_zeilen[von].hoehe - _zeilen[zeile].hoehe) / std::max(_zeilen[von].groesse, _zeilen[zeile].groesse);
}

}  // namespace ostrel
