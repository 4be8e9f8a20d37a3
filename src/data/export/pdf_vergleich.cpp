#include "data/export/pdf_vergleich.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <new>

#include "data/bilder/png.h"
#include "data/satz/satz.h"
#include "engine/seitentext.h"
#include "grund/fehler.h"
#include "grund/speicher.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr double LANGE_SEITE = 2400;  // pixels, up to A4; the small print of a larger sheet needs as many dots an inch
constexpr double LANGES_A4 = 842;     // points
constexpr int STREIFEN = 12'000'000;  // pixels of a page that are looked at together
constexpr size_t SPIELRAUM = 100'000'000;  // bytes that drawing takes

// All pictures become one document, which is in memory beside them. When that runs out the system ends the program, and
// with it the changes in all documents.
void speicherPruefen(size_t bilder) {
  const std::optional<size_t> frei = freierSpeicher();
  if (frei && 2 * bilder + SPIELRAUM > *frei) throw std::bad_alloc();
}

int helligkeit(const uint8_t* bgra) { return (bgra[0] * 29 + bgra[1] * 150 + bgra[2] * 77) >> 8; }
bool tinte(const uint8_t* bgra) { return helligkeit(bgra) < 200; }

// Two letters on a shaded row are ink all over, as are a green and a red lamp. Pale print counts as paper, and people
// read it.
bool andereFarbe(const uint8_t* a, const uint8_t* b, bool aufPapier) {
  const int deutlich = aufPapier ? 32 : 64;
  for (int k = 0; k < 3; ++k)
    if (std::abs(a[k] - b[k]) > deutlich) return true;
  return false;
}

bool verschieden(const uint8_t* a, const uint8_t* b) { return tinte(a) != tinte(b) || andereFarbe(a, b, !tinte(a)); }

// The colours on which both pages are drawn, square by square. Where they differ, that of them shows something which is
// further from the colour around: light lines on an X-ray, white letters on a dark bar, as well as ink on paper.
class Grund {
 public:
  Grund(const PdfImage& alt, const PdfImage& neu)
      : _breite(alt.width), _spalten((alt.width + SEITE - 1) / SEITE), _zeilen((alt.height + SEITE - 1) / SEITE) {
    if (alt.size() != neu.size()) return;
    _farben.resize(size_t(_spalten) * size_t(_zeilen));
    for (int z = 0; z < _zeilen; ++z)
      for (int s = 0; s < _spalten; ++s) _farben[size_t(z * _spalten + s)] = gemeinsame(alt, neu, s * SEITE, z * SEITE);
    for (int z = 0; z < _zeilen; ++z) fuellen(size_t(z * _spalten), 1, _spalten);
    for (int s = 0; s < _spalten; ++s) fuellen(size_t(s), size_t(_spalten), _zeilen);
  }

  bool weiterWeg(const uint8_t* a, const uint8_t* b, size_t punkt) const {
    const size_t x = punkt % size_t(_breite) / SEITE, y = punkt / size_t(_breite) / SEITE;
    const size_t ort = y * size_t(_spalten) + x;
    if (ort >= _farben.size() || !_farben[ort]) return helligkeit(a) < helligkeit(b);
    const auto weit = [&](const uint8_t* p) {
      int summe = 0;
      for (size_t k = 0; k < 3; ++k) summe += std::abs(p[k] - (*_farben[ort])[k]);
      return summe;
    };
    return weit(a) > weit(b);
  }

 private:
  static constexpr int SEITE = 64;  // pixels: more than a letter
  using Farbe = std::optional<std::array<int, 3>>;
  int _breite, _spalten, _zeilen;
  std::vector<Farbe> _farben;

  // The median of what is the same in both; none where little is.
  static Farbe gemeinsame(const PdfImage& alt, const PdfImage& neu, int links, int oben) {
    std::array<std::array<int, 256>, 3> anzahl{};
    int gleiche = 0;
    for (int y = oben; y < std::min(oben + SEITE, alt.height); ++y)
      for (int x = links; x < std::min(links + SEITE, alt.width); ++x) {
        const size_t i = (size_t(y) * size_t(alt.width) + size_t(x)) * 4;
        if (verschieden(&alt.pixels[i], &neu.pixels[i])) continue;
        ++gleiche;
        for (size_t k = 0; k < 3; ++k) ++anzahl[k][alt.pixels[i + k]];
      }
    if (gleiche < SEITE) return {};
    std::array<int, 3> aus{};
    for (size_t k = 0; k < 3; ++k)
      for (int bisher = anzahl[k][0]; 2 * bisher < gleiche;) bisher += anzahl[k][size_t(++aus[k])];
    return aus;
  }

  // Within something large that only one of them shows, the colour beside it counts.
  void fuellen(size_t anfang, size_t schritt, int wieViele) {
    const auto weiter = [&](int von, int nach) {
      Farbe &a = _farben[anfang + size_t(von) * schritt], &b = _farben[anfang + size_t(nach) * schritt];
      if (!b) b = a;
    };
    for (int i = 1; i < wieViele; ++i) weiter(i - 1, i);
    for (int i = wieViele - 1; i > 0; --i) weiter(i, i - 1);
  }
};

struct Blattmass {
  int breite, hoehe;  // pixels
};
Blattmass blattmass(const PdfPage& seite) {
  const double lang = std::max({seite.width(), seite.height(), 1.0}), k = LANGE_SEITE / std::min(lang, LANGES_A4);
  return {std::max(1, int(std::round(seite.width() * k))), std::max(1, int(std::round(seite.height() * k)))};
}

Aufgabe<PdfImage> gezeichnet(PdfPagePtr seite, Blattmass m, int von, int hoehe, int nummer) {
  // On opaque paper PDFium writes into fields with coloured edges: all that was filled in looked new in a flat copy.
  constexpr uint32_t FAST_DECKEND = 0xFEFFFFFF;
  const auto bild = co_await seite->render({.fullWidth = double(m.breite),
                                            .fullHeight = double(m.hoehe),
                                            .y = von,
                                            .width = m.breite,
                                            .height = hoehe,
                                            .backgroundColor = FAST_DECKEND,
                                            .priority = PdfPageRenderPriority::normal});
  if (!bild) throw ZustandFehler(tr("Seite {0} nicht gerendert", {std::to_string(nummer)}));
  co_return *bild;
}

struct Streifen {
  Bytes png;
  double oben, hoehe;  // points
};
satz::Zeichnung vergleichsBlatt(double breite, double hoehe, std::vector<Streifen> bild, std::string text) {
  return {breite, hoehe, [=](satz::Stift& stift) {
            for (const Streifen& s : bild) stift.bild(s.png, 0, s.oben, breite, s.hoehe);
            const satz::Absatz zeile{.teile = {{.text = text}}, .groesse = 8};
            const double rand = 4, b = std::max(breite - 2 * rand, 1.0);
            cairo_set_source_rgba(stift.cr, 1, 1, 1, 0.85);
            cairo_rectangle(stift.cr, 0, 0, breite, stift.texthoehe(zeile, b) + 2 * rand);
            cairo_fill(stift.cr);
            stift.text(zeile, rand, rand, b);
          }};
}

// A comma that became a point is a difference, too.
std::string geaenderterAnteil(double anteil) {
  constexpr double KLEINSTER = 0.0001;
  return (anteil > 0 && anteil < KLEINSTER ? "< " : "") +
         tr("{0} %", {zahlText(2, (anteil > 0 ? std::max(anteil, KLEINSTER) : 0) * 100)});
}

satz::Blatt ohneRand(double breite, double hoehe) { return {breite, hoehe, 0, 0, 0, 0}; }

// A program that writes a file anew sets the letters a fraction of a pixel further. Where the text of both pages says
// that the same letter stands at the same place, this is no difference; everywhere else, a small 8 and 6 differ by
// less.
class GleicheBuchstaben {
 public:
  GleicheBuchstaben(const PdfPage& alteSeite, const PdfPageText& alt, const PdfPage& neueSeite,
                    const PdfPageText& neu) {
    if (alt.erkannt || neu.erkannt) return;  // says nothing of what the scan shows
    const std::vector<PdfRechteck> links = wieGezeigt(alteSeite, alt), rechts = wieGezeigt(neueSeite, neu);
    einteilen(alt.fullText, links, neu.fullText, rechts);
    einteilen(neu.fullText, rechts, alt.fullText, links);
  }

  // Of the part of the page that both pictures show, from the row `von` on: where letters may stand a pixel further.
  // `skala`: pixels a point
  std::vector<bool> spielraum(const PdfImage& alt, const PdfImage& neu, int von, double skala,
                              double seitenhoehe) const {
    std::vector<bool> aus(alt.size() / 4);
    const auto fuerAlle = [&](const PdfRechteck& r, int rand, const auto& tun) {
      const int links = std::max(int(std::floor(r.links * skala)) - rand, 0),
                rechts = std::min(int(std::ceil(r.rechts * skala)) + rand, alt.width),
                oben = std::max(int(std::floor((seitenhoehe - r.oben) * skala)) - von - rand, 0),
                unten = std::min(int(std::ceil((seitenhoehe - r.unten) * skala)) - von + rand, alt.height);
      for (int y = oben; y < unten; ++y)
        for (int x = links; x < rechts; ++x) tun(size_t(y) * size_t(alt.width) + size_t(x));
    };
    for (const PdfRechteck& r : _gleiche) {
      int64_t vorher = 0, jetzt = 0;  // bold digits are as wide as others, and have more ink
      fuerAlle(r, 1, [&](size_t i) {
        vorher += 255 - helligkeit(&alt.pixels[i * 4]);
        jetzt += 255 - helligkeit(&neu.pixels[i * 4]);
      });
      if (std::abs(vorher - jetzt) * 10 <= std::max(vorher, jetzt)) fuerAlle(r, 2, [&](size_t i) { aus[i] = true; });
    }
    for (const PdfRechteck& r : _andere) fuerAlle(r, 1, [&](size_t i) { aus[i] = false; });
    return aus;
  }

 private:
  static constexpr double GLEICH = 0.5;  // points
  std::vector<PdfRechteck> _gleiche, _andere;

  // One program turns the page, another what is on it.
  static std::vector<PdfRechteck> wieGezeigt(const PdfPage& seite, const PdfPageText& text) {
    const int drehung = int(seite.rotation());
    std::vector<PdfRechteck> aus;
    for (const PdfRechteck& r : text.tinte)
      aus.push_back(PdfRechteck::ausPunkten(rotate({r.links, r.unten}, drehung, seite),
                                            rotate({r.rechts, r.oben}, drehung, seite)));
    return aus;
  }

  void einteilen(const std::u16string& hier, const std::vector<PdfRechteck>& kaesten, const std::u16string& dort,
                 const std::vector<PdfRechteck>& andere) {
    std::map<char16_t, std::vector<PdfRechteck>> orte;
    for (size_t i = 0; i < andere.size(); ++i) orte[dort[i]].push_back(andere[i]);
    for (auto& [zeichen, liste] : orte) std::ranges::sort(liste, {}, &PdfRechteck::links);
    for (size_t i = 0; i < kaesten.size(); ++i) {
      const PdfRechteck& r = kaesten[i];
      if (r.leer()) continue;
      const auto& liste = orte[hier[i]];
      auto k = std::ranges::lower_bound(liste, r.links - GLEICH, {}, &PdfRechteck::links);
      while (k != liste.end() && k->links <= r.links + GLEICH && !k->ungefaehr(r, GLEICH)) ++k;
      (k != liste.end() && k->links <= r.links + GLEICH ? _gleiche : _andere).push_back(r);
    }
  }
};

// What each picture has here lies between the colours that the other one has around it.
bool nurVerrueckt(const PdfImage& alt, const PdfImage& neu, size_t punkt) {
  constexpr int SPIEL = 32;  // as pale print
  const int x = int(punkt % size_t(alt.width)), y = int(punkt / size_t(alt.width));
  const auto liegtIn = [&](const PdfImage& bild, const uint8_t* p) {
    for (int k = 0; k < 3; ++k) {
      int wenig = 255, viel = 0;
      for (int v = std::max(y - 1, 0); v <= std::min(y + 1, bild.height - 1); ++v)
        for (int u = std::max(x - 1, 0); u <= std::min(x + 1, bild.width - 1); ++u) {
          const int hier = bild.pixels[(size_t(v) * size_t(bild.width) + size_t(u)) * 4 + size_t(k)];
          wenig = std::min(wenig, hier), viel = std::max(viel, hier);
        }
      if (p[k] < wenig - SPIEL || p[k] > viel + SPIEL) return false;
    }
    return true;
  };
  return liegtIn(neu, &alt.pixels[punkt * 4]) && liegtIn(alt, &neu.pixels[punkt * 4]);
}

struct PixelUnterschied : SeitenUnterschied {
  int64_t tinte = 0;  // pixels
  Bildpunkte bild{};  // RGB: pale where both are the same, red what only the old one shows, blue only the new one
};

// Of two pictures of the same size. `spielraum`: as that of GleicheBuchstaben
PixelUnterschied pixelVergleichen(const PdfImage& alt, const PdfImage& neu, const std::vector<bool>& spielraum) {
  static constexpr std::array<uint8_t, 3> ROT{220, 30, 30}, BLAU{20, 90, 230};
  PixelUnterschied aus;
  aus.bild = leeresBild(alt.width, alt.height, 3);
  const size_t punkte = std::min(alt.size(), neu.size()) / 4;
  const Grund grund(alt, neu);
  for (size_t i = 0; i < punkte; ++i) {
    const uint8_t *a = &alt.pixels[i * 4], *n = &neu.pixels[i * 4];
    uint8_t* ziel = &aus.bild.pixel[i * 3];
    const bool hier = tinte(a), anders = verschieden(a, n) && !(spielraum[i] && nurVerrueckt(alt, neu, i));
    aus.tinte += hier || anders;
    if (anders) {
      const bool entfernt = grund.weiterWeg(a, n, i);
      ++(entfernt ? aus.entfernt : aus.hinzu);
      std::ranges::copy(entfernt ? ROT : BLAU, ziel);
    } else {
      // letters stay readable on what is shaded
      std::fill_n(ziel, 3, hier ? uint8_t(130 + helligkeit(a) * 4 / 10) : uint8_t(255));
    }
  }
  return aus;
}

struct Seitenvergleich {
  SeitenUnterschied unterschied;
  std::vector<Streifen> bild;
};
Aufgabe<Seitenvergleich> seitenVergleichen(PdfPagePtr alt, PdfPagePtr neu, int nummer) {
  const Blattmass m = blattmass(*alt);
  const int hoehe = std::clamp(STREIFEN / m.breite, 1, m.hoehe);
  Seitenvergleich aus;
  int64_t tinte = 0;
  const auto text = co_await alt->loadStructuredText(), neuerText = co_await neu->loadStructuredText();
  const auto gleiche =
      co_await imHintergrund([=] { return std::make_shared<const GleicheBuchstaben>(*alt, *text, *neu, *neuerText); });
  const double punkte = alt->height() / m.hoehe;
  for (int von = 0; von < m.hoehe; von += hoehe) {
    const int hier = std::min(hoehe, m.hoehe - von);
    PdfImage links = co_await gezeichnet(alt, m, von, hier, nummer);
    PdfImage rechts = co_await gezeichnet(neu, m, von, hier, nummer);
    struct Fertig {
      PixelUnterschied unterschied;
      Bytes png;
    };
    Fertig f = co_await imHintergrund([=, links = std::move(links), rechts = std::move(rechts), oben = alt->height()] {
      PixelUnterschied u = pixelVergleichen(links, rechts, gleiche->spielraum(links, rechts, von, 1 / punkte, oben));
      Bytes png = pngSchreiben(u.bild);
      u.bild = {};
      return Fertig{std::move(u), std::move(png)};
    });
    aus.bild.push_back({std::move(f.png), von * punkte, hier * punkte});
    aus.unterschied.entfernt += f.unterschied.entfernt;
    aus.unterschied.hinzu += f.unterschied.hinzu;
    tinte += f.unterschied.tinte;
  }
  aus.unterschied.seite = nummer;
  if (tinte) aus.unterschied.anteil = double(aus.unterschied.entfernt + aus.unterschied.hinzu) / double(tinte);
  co_return aus;
}

Aufgabe<PdfVergleich> vergleichen(std::shared_ptr<PdfDocument> alt, std::shared_ptr<PdfDocument> neu,
                                  std::string nameAlt, std::string nameNeu, std::function<void(int, int)> fortschritt) {
  PdfVergleich aus{.seitenAlt = int(alt->pages().size()), .seitenNeu = int(neu->pages().size())};
  satz::Dokument d{.titel = tr("Vergleich {0} / {1}", {nameAlt, nameNeu})};
  const int anzahl = std::min(aus.seitenAlt, aus.seitenNeu);
  size_t bilder = 0;  // bytes
  for (int i = 0; i < anzahl; ++i) {
    speicherPruefen(bilder);
    if (fortschritt) fortschritt(i + 1, anzahl);
    const PdfPagePtr seite = alt->pages()[size_t(i)];
    Seitenvergleich f = co_await seitenVergleichen(seite, neu->pages()[size_t(i)], i + 1);
    aus.unterschiede.push_back(f.unterschied);
    for (const Streifen& s : f.bild) bilder += s.png.size();
    const std::string text = tr("Seite {0}: rot = nur {1}, blau = nur {2} ({3} geändert)",
                                {std::to_string(i + 1), nameAlt, nameNeu, geaenderterAnteil(f.unterschied.anteil)});
    d.inhalt.push_back(satz::Umbruch{ohneRand(seite->width(), seite->height())});
    d.inhalt.push_back(vergleichsBlatt(seite->width(), seite->height(), std::move(f.bild), text));
  }
  if (anzahl == 0) d.inhalt.push_back(satz::Absatz{.teile = {{.text = tr("Keine Seiten zum Vergleichen")}}});
  aus.pdf = co_await imHintergrund([d = std::move(d)] { return satz::pdf(d); });
  co_return aus;
}

}  // namespace

Aufgabe<PdfVergleich> pdfsVergleichen(VergleichsSeite alt, VergleichsSeite neu,
                                      std::function<void(int, int)> fortschritt) {
  const auto links = co_await PdfDocument::openData(alt.pdf, alt.kennwort);
  std::shared_ptr<PdfDocument> rechts;
  std::exception_ptr fehler;
  PdfVergleich aus;
  try {
    rechts = co_await PdfDocument::openData(neu.pdf, neu.kennwort);
    aus = co_await vergleichen(links, rechts, alt.name, neu.name, std::move(fortschritt));
  } catch (...) {
    fehler = std::current_exception();
  }
  co_await links->dispose();
  if (rechts) co_await rechts->dispose();
  if (fehler) std::rethrow_exception(fehler);
  co_return aus;
}

}  // namespace ostrel
