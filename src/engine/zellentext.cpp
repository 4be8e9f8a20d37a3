#include "engine/zellentext.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "grund/seitenwechsel.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// Whether the file has blanks of its own: then a gap without one is as good as the end of a line.
bool schreibtLeerzeichen(const PdfPageText& text) {
  size_t luecken = 0, eigene = 0;
  for (size_t i = 0; i < text.fullText.size(); ++i) {
    luecken += text.fullText[i] == u' ';
    eigene += text.fullText[i] == u' ' && !text.tinte[i].leer();
  }
  return eigene * 10 > luecken;
}

bool hochGeschrieben(char16_t z) { return (z >= '0' && z <= '9') || (z >= 'A' && z <= 'Z'); }

struct Zelle {  // one line of it
  size_t von, bis;
  PdfRechteck kasten;        // as one reads it, on turned pages, too: as high as its line, as wide as its letters
  size_t darunter = 0;       // 0: none
  bool fortsetzung = false;  // there is one above
};

PdfRechteck gelesen(const PdfRechteck& r, PdfTextDirection richtung) {
  if (richtung == PdfTextDirection::hinauf) return {r.unten, -r.rechts, r.oben, -r.links};
  if (richtung == PdfTextDirection::vrtl) return {-r.oben, r.links, -r.unten, r.rechts};
  return r;
}

std::vector<Zelle> zellenVon(const PdfPageText& text, std::u16string_view spalten) {
  std::vector<Zelle> aus;
  const auto dazu = [&](size_t von, size_t bis) {
    const PdfTextDirection richtung = text.getFragmentForTextIndex(int(von))->direction;
    const PdfRechteck erste = gelesen(text.tinte[von], richtung), letzte = gelesen(text.tinte[bis - 1], richtung);
    PdfRechteck kasten = gelesen(text.charRects[von], richtung);
    kasten.links = std::min(erste.links, letzte.links);
    kasten.rechts = std::max(erste.rechts, letzte.rechts);
    aus.push_back({von, bis, kasten});
  };
  for (size_t von = 0, i = 0; i <= spalten.size(); ++i) {
    const bool wortGeteilt = i < spalten.size() && spalten[i] == TRENNMARKE;
    if (i < spalten.size() && !wortGeteilt && spalten[i] != u'\t' && spalten[i] != u'\n') continue;
    if (const size_t bis = i + wortGeteilt; bis > von) dazu(von, bis);
    von = i + 1;
  }
  return aus;
}

bool buendig(const Zelle& a, const Zelle& b) {
  return std::fabs(a.kasten.links - b.kasten.links) < 0.5 * a.kasten.hoehe();
}

// Flush with the line above or below its middle, and hardly a gap between them.
bool gehtWeiter(const Zelle& a, const Zelle& b) {
  constexpr double HINAUF = 0.5, MITTIG = 0.1, ENG = 0.8;  // of the line's height
  const PdfRechteck &oben = a.kasten, &unten = b.kasten;
  const double luecke = oben.unten - unten.oben, hoch = oben.hoehe();
  return luecke > -HINAUF * hoch && luecke < ENG * hoch &&
         (buendig(a, b) || std::fabs(unten.mitte().x - oben.mitte().x) < MITTIG * hoch);
}

// Behind the last cell of a row comes the first one of the next row: nothing goes on there.
void reihenTrennen(const PdfPageText& text, std::u16string& spalten) {
  const std::vector<Zelle> zellen = zellenVon(text, spalten);
  const auto letzte = [&](size_t i) { return i + 1 == zellen.size() || text.fullText[zellen[i].bis] == u'\n'; };
  for (size_t i = 0, anfang = 0; i + 1 < zellen.size(); ++i) {
    if (!letzte(i)) continue;
    size_t darunter = i + 1;
    while (!buendig(zellen[i], zellen[darunter]) && !letzte(darunter)) ++darunter;
    if (i > anfang && darunter > i + 1 && buendig(zellen[i], zellen[darunter])) spalten[zellen[i].bis] = u'\t';
    anfang = i + 1;
  }
}

// Where running text goes on at the top of the next column.
std::vector<size_t> spaltenwechsel(const PdfPageText& text) {
  constexpr double HINAUF = 5;  // lines
  std::vector<size_t> aus;
  const auto kasten = [&](size_t i) {
    return gelesen(text.charRects[i], text.getFragmentForTextIndex(int(i))->direction);
  };
  for (size_t i = 1; i + 1 < text.fullText.size(); ++i)
    if (text.fullText[i] == u'\n')
      if (const PdfRechteck davor = kasten(i - 1), danach = kasten(i + 1);
          danach.unten > davor.oben + HINAUF * davor.hoehe())
        aus.push_back(i);
  return aus;
}

// In typewriter fonts all letters stand equally far apart, thin ones, too: how far; 0 in other fonts.
double gleicherSchritt(const PdfPageText& text, size_t von, size_t bis) {
  constexpr std::u16string_view SCHMALE = u"iljtfrI.,:;()'!|/-";
  constexpr double GENAU = 0.2;  // of the step: letters do not all stand in the middle of theirs
  const auto schmal = [&](char16_t z) { return SCHMALE.find(z) != SCHMALE.npos; };
  const auto mitte = [&](size_t i) {
    return gelesen(text.tinte[i], text.getFragmentForTextIndex(int(i))->direction).mitte().x;
  };
  struct Schritt {
    double weit;
    bool schmal;
  };
  std::vector<Schritt> alle;
  for (size_t i = von; i + 1 < bis; ++i)
    if (const char16_t a = text.fullText[i], b = text.fullText[i + 1]; a > u' ' && b > u' ')
      alle.push_back({std::fabs(mitte(i + 1) - mitte(i)), schmal(a) || schmal(b)});
  if (alle.size() < 4) return 0;
  const auto median = alle.begin() + long(alle.size() / 2);
  std::ranges::nth_element(alle, median, {}, &Schritt::weit);
  const double schritt = median->weit;
  const auto gleich = [&](const Schritt& s) { return std::fabs(s.weit - schritt) < GENAU * schritt; };
  const auto schmale = std::ranges::count_if(alle, &Schritt::schmal), gleiche = std::ranges::count_if(alle, gleich),
             gleicheSchmale = std::ranges::count_if(alle, [&](const Schritt&s) { return s.schmal && gleich(s); });
  return schmale > 0 && 10 * gleiche >= 9 * std::ssize(alle) && 10 * gleicheSchmale >= 8 * schmale ? schritt : 0;
}

}  // namespace

// Where columns end there is a tab: a gap that is wider than a blank, and than the others in its line. Between two "1"
// there is much white: only a clear difference counts, for no number may be torn.
std::u16string mitSpalten(const PdfPageText& text, Gleichmaessige sind) {
  constexpr double VERSAL = 0.72;  // of the font size: how high digits and capitals are
  std::u16string aus = text.fullText;
  const bool leerzeichen = schreibtLeerzeichen(text);
  struct Luecke {
    size_t ort;
    double weit, mitten;  // between the letters beside it, and from the middle of one to that of the other
  };
  std::vector<Luecke> zeile;
  double hoch = 0, hoechstes = 0;  // of all letters, where there are only small ones
  size_t anfang = 0;
  const auto fertig = [&](size_t bis) {
    if (hoch <= 0) hoch = hoechstes;
    const double geviert = hoch / VERSAL;
    if (sind == Gleichmaessige::woerter && zeile.size() >= 3) {
      const auto [eng, weit] = std::ranges::minmax(zeile, {}, &Luecke::weit);
      if (weit.weit < 2 * geviert && weit.weit - eng.weit < 0.25 * geviert) zeile.clear();
    }
    std::optional<double> schritt;
    const auto einLeerzeichen = [&](const Luecke& l) {  // "(02 21) 77" has white beside its bracket, too
      if (!schritt) schritt = gleicherSchritt(text, anfang, bis);
      return l.mitten < 2.5 * *schritt;
    };
    for (const Luecke& l : zeile) {
      double engste = geviert / 1.5;  // a line of two columns
      for (const Luecke& andere : zeile)
        if (andere.ort != l.ort) engste = std::min(engste, andere.weit);
      if (hoch > 0 && l.weit > 0.66 * geviert && l.weit > 1.5 * engste && !einLeerzeichen(l)) aus[l.ort] = u'\t';
    }
    anfang = bis + 1;
    zeile.clear();
    hoch = hoechstes = 0;
  };
  for (size_t i = 0; i < aus.size(); ++i) {
    if (aus[i] == u'\n' || aus[i] == TRENNMARKE) fertig(i);
    const PdfTextDirection richtung = text.getFragmentForTextIndex(int(i))->direction;
    const bool quer = richtung == PdfTextDirection::vrtl || richtung == PdfTextDirection::hinauf;
    const double hier = quer ? text.tinte[i].breite() : text.tinte[i].hoehe();
    if (hochGeschrieben(aus[i])) hoch = std::max(hoch, hier);
    if (aus[i] != u' ') hoechstes = std::max(hoechstes, hier);
    if (aus[i] != u' ' || i == 0 || i + 1 == aus.size()) continue;
    if (leerzeichen && text.tinte[i].leer()) aus[i] = u'\n';
    const PdfRechteck &a = text.tinte[i - 1], &b = text.tinte[i + 1];
    zeile.push_back(
        {i, quer ? std::max(a.unten - b.oben, b.unten - a.oben) : std::max(a.links - b.rechts, b.links - a.rechts),
         std::fabs(quer ? a.mitte().y - b.mitte().y : a.mitte().x - b.mitte().x)});
  }
  fertig(aus.size());
  reihenTrennen(text, aus);
  return aus;
}

namespace {

// "Name: Lovelace, Vorname: Ada": forms have a label for each part of a name, in either order.
void unterEtiketten(std::u16string_view text, const std::function<Stellenliste(std::u16string_view)>& finden,
                    std::vector<Zellentreffer>& aus) {
  constexpr size_t LANG = 60;
  static const Muster ETIKETT(
      "(?<!\\p{L})(?:(?:Vor|Ruf|Nach|Zu|Familien|Geburts)?name|Vornamen|(?:first|given|last|family) "
      "name|surname|prénoms?|"
      "nom|nombre|apellidos?|nome|cognome|apelidos?|sobrenome|adı|soyadı|imię|nazwisko)(?:\\((?:n|en|s)\\))?(?!\\p{L})"
      "[ :.\\t\\n]{1,4}",
      {.ohneGrossKlein = true});
  const std::vector<MusterTreffer> etiketten = ETIKETT.alle(text);
  const auto angabe = [&](size_t i) {
    const size_t von = etiketten[i].bis, naechstes = i + 1 < etiketten.size() ? etiketten[i + 1].von : text.size();
    size_t bis = std::min({text.find_first_of(u"\n\t", von), naechstes, text.size()});
    while (bis > von && text[bis - 1] == u' ') --bis;
    return TextStelle{von, bis};
  };
  for (size_t i = 0; i + 1 < etiketten.size(); ++i) {
    const TextStelle a = angabe(i), b = angabe(i + 1);
    const std::u16string_view dazwischen = text.substr(a.bis, etiketten[i + 1].von - a.bis);
    if (a.von == a.bis || b.von == b.bis || a.bis - a.von > LANG ||
        dazwischen.find_first_not_of(u" ,;\n\t") != text.npos)
      continue;
    for (const auto& [erste, zweite] : {std::pair(a, b), std::pair(b, a)}) {
      std::u16string ganz(text.substr(erste.von, erste.bis - erste.von));
      const size_t ende = ganz.size();
      ganz += u'\n';
      ganz += text.substr(zweite.von, std::min(zweite.bis - zweite.von, LANG));
      for (const auto& [von, bis] : finden(ganz)) {
        if (size_t(von) >= ende || size_t(bis) <= ende + 1) continue;
        Zellentreffer t{{{erste.von + size_t(von), erste.bis}, {zweite.von, zweite.von + size_t(bis) - ende - 1}},
                        ganz.substr(size_t(von), size_t(bis - von))};
        std::ranges::sort(t.teile);
        aus.push_back(std::move(t));
      }
    }
  }
}

}  // namespace

std::vector<Zellentreffer> inZellen(const PdfPageText& text, std::u16string_view spalten,
                                    const std::function<Stellenliste(std::u16string_view)>& finden) {
  constexpr size_t WEIT = 60;  // cells of a row
  std::vector<Zelle> zellen = zellenVon(text, spalten);
  for (size_t i = 0; i < zellen.size(); ++i)
    for (size_t k = i + 1; k < std::min(zellen.size(), i + WEIT) && zellen[i].darunter == 0; ++k)
      if (!zellen[k].fortsetzung && gehtWeiter(zellen[i], zellen[k]))
        zellen[i].darunter = k, zellen[k].fortsetzung = true;
  std::vector<Zellentreffer> aus;
  for (size_t i = 0; i < zellen.size(); ++i) {
    if (zellen[i].fortsetzung) continue;
    std::u16string ganz;
    std::vector<std::pair<size_t, size_t>> zeilen;  // where each begins here, and its cell
    bool verstreut = false;
    size_t k = i;
    do {
      if (!ganz.empty() && ganz.back() != TRENNMARKE) ganz += u'\n';
      zeilen.emplace_back(ganz.size(), k);
      ganz += spalten.substr(zellen[k].von, zellen[k].bis - zellen[k].von);
      verstreut = verstreut || zellen[k].darunter > k + 1;
      k = zellen[k].darunter;
    } while (k != 0);
    if (!verstreut) continue;
    for (const auto& [von, bis] : finden(ganz)) {
      Zellentreffer t{{}, ganz.substr(size_t(von), size_t(bis - von))};
      bool getrennt = false;  // else it is found without cells, too
      size_t davor = 0;
      for (const auto& [anfang, zelle] : zeilen) {
        const Zelle& z = zellen[zelle];
        const size_t a = std::max(size_t(von), anfang), b = std::min(size_t(bis), anfang + z.bis - z.von);
        if (a >= b) continue;
        getrennt = getrennt || (!t.teile.empty() && zelle > davor + 1);
        t.teile.push_back({z.von + a - anfang, z.von + b - anfang});
        davor = zelle;
      }
      if (getrennt) aus.push_back(std::move(t));
    }
  }
  for (const size_t i : spaltenwechsel(text))
    if (const auto w = ueberSeiten(spalten.substr(0, i), spalten.substr(i + 1), finden, endeUeberFussnoten(text, i));
        w && (w->erste.bis < i || w->zweite.von > 0))  // a footnote stands between, or a heading
      aus.push_back({{w->erste, {w->zweite.von + i + 1, w->zweite.bis + i + 1}}, w->text});
  unterEtiketten(spalten, finden, aus);
  return aus;
}

bool andersGeschrieben(const PdfPageText& text, std::u16string_view spalten, const AndereSchreibweisen& begriff) {
  if (begriff.genau().leer()) return false;
  std::u16string rest = text.fullText, zellen(spalten);
  const auto weg = [&](size_t von, size_t bis) {
    verdecken(rest, von, bis);
    verdecken(zellen, von, bis);
  };
  const auto genau = [&](std::u16string_view t) { return begriff.genau().in(t); };
  for (const Zellentreffer& t : inZellen(text, spalten, genau))
    for (const TextStelle& s : t.teile) weg(s.von, s.bis);
  for (const auto& [von, bis] : genau(rest)) weg(size_t(von), size_t(bis));
  return begriff.stehenIn(rest, text.erkannt) ||
         !inZellen(text, zellen, [&](std::u16string_view zelle) { return begriff.umgestellt(zelle); }).empty();
}

namespace {

struct Luecke {
  size_t ort;
  double davor;         // where it begins
  double anfang, ende;  // of what stands behind it, up to the next column
  bool spalte, zahl;
};
using Lueckenzeile = std::vector<Luecke>;

bool betragBeginnt(std::u16string_view text) {
  if (!text.empty() && (text[0] == u'+' || text[0] == 0x2212 || istTrennstrich(text[0]))) text.remove_prefix(1);
  return !text.empty() && text[0] >= u'0' && text[0] <= u'9';
}

// Amounts stand at the right of their cells, and the texts of the next ones follow at once: no blank stands between
// them, and in each row they meet at the same place.
void engeSpalten(const PdfPageText& text, std::u16string& spalten) {
  constexpr size_t MINDESTENS = 4;  // rows
  constexpr double GLEICH = 0.3;    // points
  struct Fuge {
    double ende, anfang;
    size_t ort;
  };
  std::vector<Fuge> fugen;
  bool erste = true;  // of its line: behind the mark of a list
  for (size_t i = 1; i + 1 < spalten.size(); ++i) {
    if (text.fullText[i] != u' ') {
      erste = erste || text.fullText[i] == u'\n';
      continue;
    }
    if (const bool ohneLeerzeichen = spalten[i] == u'\n'; ohneLeerzeichen && !erste) {
      const PdfTextDirection richtung = text.getFragmentForTextIndex(int(i))->direction;
      fugen.push_back({gelesen(text.tinte[i - 1], richtung).rechts, gelesen(text.tinte[i + 1], richtung).links, i});
    }
    erste = false;
  }
  // Groups of those that are alike, first by one edge, then by the other.
  const auto gruppen = [&](auto von, auto bis, double Fuge::*kante, auto&& tun) {
    std::ranges::sort(von, bis, {}, kante);
    while (von != bis) {
      const auto erste = von++;
      while (von != bis && (*von).*kante - (*(von - 1)).*kante < GLEICH) ++von;
      if (size_t(von - erste) >= MINDESTENS) tun(erste, von);
    }
  };
  gruppen(fugen.begin(), fugen.end(), &Fuge::anfang, [&](auto a, auto b) {
    gruppen(a, b, &Fuge::ende, [&](auto von, auto bis) {
      for (; von != bis; ++von) spalten[von->ort] = u'\t';
    });
  });
}

std::vector<Lueckenzeile> lueckenVon(const PdfPageText& text) {
  std::u16string spalten = mitSpalten(text);
  engeSpalten(text, spalten);
  std::vector<Lueckenzeile> aus(1);
  double ende = 0;
  for (size_t i = spalten.size(); i-- > 0;) {  // backwards: the end of a cell comes first
    if (text.fullText[i] == u'\n' || text.fullText[i] == TRENNMARKE) {
      aus.emplace_back();
      ende = 0;
      continue;
    }
    const PdfTextDirection richtung = text.getFragmentForTextIndex(int(i))->direction;
    const bool luecke = text.fullText[i] == u' ' && i + 1 < spalten.size();
    if (!luecke) {
      if (ende == 0) ende = gelesen(text.tinte[i], richtung).rechts;
      continue;
    }
    const bool spalte = spalten[i] == u'\t';
    aus.back().push_back({i, i > 0 ? gelesen(text.tinte[i - 1], richtung).rechts : 0,
                          gelesen(text.tinte[i + 1], richtung).links, ende, spalte,
                          betragBeginnt(std::u16string_view(text.fullText).substr(i + 1))});
    if (spalte) ende = 0;
  }
  constexpr size_t MEISTE = 300;  // no table has as many columns
  std::erase_if(aus, [](const Lueckenzeile& z) { return z.size() > MEISTE; });
  return aus;
}

}  // namespace

std::u16string mitTabulatoren(const PdfPageText& text) {
  constexpr double BUENDIG = 2;  // points
  constexpr size_t NAH = 3;      // lines: not each has all cells
  std::vector<Lueckenzeile> zeilen = lueckenVon(text);
  const auto gleich = [](double a, double b) { return std::fabs(a - b) < BUENDIG; };
  const auto daneben = [&](size_t z, auto&& passt) {
    for (size_t k = z - std::min(z, NAH); k < std::min(zeilen.size(), z + NAH + 1); ++k)
      if (k != z && std::ranges::any_of(zeilen[k], passt)) return true;
    return false;
  };
  std::u16string aus = text.fullText;
  const auto ist = [&](const Luecke& l) { return aus[l.ort] == u'\t'; };
  for (size_t z = 0; z < zeilen.size(); ++z)
    for (const Luecke& l : zeilen[z])
      if (l.spalte && daneben(z, [&](const Luecke& a) {
            return a.spalte && (gleich(a.anfang, l.anfang) || (a.zahl && l.zahl && gleich(a.ende, l.ende)));
          }))
        aus[l.ort] = u'\t';
  // Centred headings have their gaps above those of the table.
  const auto nurSpalten = [&](size_t z) {
    Lueckenzeile s = zeilen[z];
    std::erase_if(s, [](const Luecke& l) { return !l.spalte; });
    return s;
  };
  for (size_t z = 0; z < zeilen.size(); ++z) {
    const Lueckenzeile kopf = nurSpalten(z);
    if (kopf.size() < 2 || std::ranges::all_of(kopf, ist)) continue;
    for (const size_t k : {z - 1, z + 1}) {
      const Lueckenzeile zellen = k < zeilen.size() ? nurSpalten(k) : Lueckenzeile();
      const auto durchgehend = [](const Luecke& a, const Luecke& b) {
        return std::max(a.davor, b.davor) + BUENDIG < std::min(a.anfang, b.anfang);
      };
      if (std::ranges::all_of(zellen, ist) && std::ranges::equal(kopf, zellen, durchgehend))
        for (const Luecke& l : kopf) aus[l.ort] = u'\t';
    }
  }
  // Narrow gaps are columns, too, where those of their neighbours are.
  const auto ergaenzen = [&](size_t z) {
    if (std::ranges::none_of(zeilen[z], ist)) return;
    for (const Luecke& l : zeilen[z])
      if (daneben(z, [&](const Luecke& a) { return ist(a) && gleich(a.anfang, l.anfang); })) aus[l.ort] = u'\t';
  };
  for (size_t z = 0; z < zeilen.size(); ++z) ergaenzen(z);
  for (size_t z = zeilen.size(); z-- > 0;) ergaenzen(z);
  return aus;
}

size_t endeUeberFussnoten(const PdfPageText& text, size_t spaltenende) {
  constexpr size_t LANG = 30;                     // letters: page numbers and short titles tell nothing
  std::vector<std::pair<double, size_t>> zeilen;  // how high its capitals are, and where it ends
  const size_t schluss = std::min(spaltenende, text.fullText.size());
  for (size_t von = 0, ende = 0; von < schluss; von = ende + 1) {
    ende = std::min(text.fullText.find(u'\n', von), schluss);
    std::vector<double> hoch;
    for (size_t i = von; i < ende; ++i)
      if (text.fullText[i] != u' ')
        hoch.push_back(gelesen(text.tinte[i], text.getFragmentForTextIndex(int(i))->direction).hoehe());
    if (hoch.size() < LANG) continue;
    const size_t grosse = hoch.size() * 85 / 100;
    std::ranges::nth_element(hoch, hoch.begin() + long(grosse));
    zeilen.emplace_back(hoch[grosse], ende);
  }
  if (zeilen.size() < 2) return schluss;
  auto sortiert = zeilen;
  std::ranges::sort(sortiert, std::greater());
  while (zeilen.back().first < 0.93 * sortiert[1].first) zeilen.pop_back();  // the tallest may be a heading
  return zeilen.back().second;
}

}  // namespace ostrel
