// For tests of what is written into documents: the save's way to a finished file, and other programs' view of it.
#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <vector>

#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/anmerkungen/pdf_ton.h"
#include "data/pdfium/anmerkungen_schreiben.h"
#include "engine/dokument.h"
#include "engine/test_pdf.h"
#include "grund/datei.h"

namespace ostrel {

using Seitenanmerkungen = std::map<int, std::vector<AnmerkungPtr>>;

// Encodes the document and runs the passes that complete annotations, in the order of a save.
inline Bytes fertig(const std::shared_ptr<PdfDocument>& dokument, const std::map<std::string, Bytes>& toene = {}) {
  PdfRoh roh(abwarten(dokument->encodePdf()));
  annotationenIndirekt(roh);
  namenSchreiben(roh);
  korrekturenSchreiben(roh);
  tonAnnotationenSchreiben(roh, toene);
  linkZieleSchreiben(roh);
  antwortenVerknuepfen(roh);
  linienSchreiben(roh);
  stilSchreiben(roh);
  mischmodusSchreiben(roh);
  return roh.nachtragen();
}

inline Bytes geschrieben(const Bytes& pdf, Seitenanmerkungen anmerkungen, std::optional<Bytes> schrift = {},
                         const std::map<std::string, Bytes>& toene = {}) {
  const auto dokument = abwarten(PdfDocument::openData(pdf));
  abwarten(anmerkungenInDokument(dokument, std::move(anmerkungen), std::move(schrift)));
  return fertig(dokument, toene);
}

inline std::shared_ptr<const BildDaten> rotUndBlau() {
  std::vector<uint8_t> pixel;
  for (int i = 0; i < 8 * 4; ++i)
    pixel.insert(pixel.end(), {uint8_t(i % 8 < 4 ? 255 : 0), 0, uint8_t(i % 8 < 4 ? 0 : 255), 255});
  return std::make_shared<const BildDaten>(BildDaten{.pixel = Bytes(pixel), .breite = 8, .hoehe = 4, .jpeg = {}});
}

// An annotation of this kind as a user would draw it, in the middle of the page.
inline AnmerkungPtr muster(AnmerkungsArt art, double deckkraft = 1) {
  using enum AnmerkungsArt;
  AnmerkungsDaten a{
      .art = art, .punkte = {{60, 50}, {140, 100}}, .farbe = 0xFFC02020, .breite = 2, .deckkraft = deckkraft};
  if (istMarkierung(art)) a.punkte = {{60, 70}, {140, 82}};
  if (istMessung(art) || art == vieleck || art == streckenzug) a.punkte = {{60, 50}, {140, 60}, {100, 110}};
  switch (art) {
    case freihand:
      a.punkte = {{60, 50}, {80, 100}, {100, 50}, {120, 100}, {140, 50}};
      break;
    case marker:
      a.breite = 12;
      break;
    case text:
      a.punkte = {{60, 100}}, a.text = "Prüfung: 5 €\nzweite Zeile";
      break;
    case textkasten:
      a.punkte = {{60, 100}}, a.text = "Im Kasten\nsteht Text";
      break;
    case legende:
      a.punkte = {{80, 120}, {60, 50}}, a.text = "Hierhin";
      break;
    case notiz:
    case anhang:
    case ton:
      a.punkte = {{90, 90}};
      break;
    case einfuegen:
      a.punkte = {{100, 80}}, a.text = "neu";
      break;
    case ersetzen:
      a.text = "neu";
      break;
    case stempel:
      a.text = "GEPRÜFT\nam 1. Mai";
      break;
    case bild:
      a.bild = rotUndBlau();
      break;
    case unterschrift:
      a.striche = {{{0, 1}, {0.5, 0}, {1, 1}}};
      break;
    case messung:
      a.punkte = {{60, 50}, {140, 100}};
      break;
    case link:
      a.text = "https://example.org";
      break;
    default:
      break;
  }
  return neueAnmerkung(std::move(a));
}

class Testordner {
 public:
  Testordner() : pfad(testing::TempDir() + "ostrel" + std::to_string(getpid())) {
    std::filesystem::create_directories(pfad);
  }
  Testordner(const Testordner&) = delete;
  ~Testordner() { std::filesystem::remove_all(pfad); }
  const std::string pfad;
};

// What a command prints; "{}" in it is the name of a file with these bytes. A failure of the command fails the test.
inline std::string ausgabe(std::string befehl, const Bytes& pdf) {
  const Testordner ordner;
  const std::string datei = ordner.pfad + "/a.pdf";
  std::ofstream(datei, std::ios::binary) << pdf.text();
  for (size_t i; (i = befehl.find("{}")) != std::string::npos;) befehl.replace(i, 2, datei);
  std::string text;
  FILE* rohr = popen((befehl + " 2>&1").c_str(), "r");
  char puffer[4096];
  for (size_t n; rohr && (n = fread(puffer, 1, sizeof puffer, rohr)) > 0;) text.append(puffer, n);
  EXPECT_EQ(rohr ? pclose(rohr) : -1, 0) << befehl << "\n" << text.substr(0, 2000);
  return text;
}

struct Bild {
  int breite = 0, hoehe = 0;
  std::string rgb{};
  const unsigned char* pixel(int x, int y) const {
    return reinterpret_cast<const unsigned char*>(rgb.data()) + (size_t(y) * size_t(breite) + size_t(x)) * 3;
  }
};

// The visible part of all pages as Poppler draws them, one pixel a point.
inline std::vector<Bild> gemalt(const Bytes& pdf, const std::string& schalter = "") {
  const std::string alle = ausgabe("pdftoppm -q -cropbox -r 72 " + schalter + " {}", pdf);
  std::vector<Bild> bilder;
  for (size_t i = 0; i < alle.size();) {
    Bild b;
    int kopf = 0;
    if (std::sscanf(alle.c_str() + i, "P6 %d %d 255%n", &b.breite, &b.hoehe, &kopf) != 2) break;
    const size_t laenge = size_t(b.breite) * size_t(b.hoehe) * 3;
    b.rgb = alle.substr(i + size_t(kopf) + 1, laenge);
    i += size_t(kopf) + 1 + laenge;
    bilder.push_back(std::move(b));
  }
  return bilder;
}

// Of the first page, in points from its lower left corner: "FF0000".
inline std::string farbeBei(const Bytes& pdf, int x, int y) {
  const Bild b = gemalt(pdf).at(0);
  const unsigned char* p = b.pixel(x, b.hoehe - 1 - y);
  char text[8];
  std::snprintf(text, sizeof text, "%02X%02X%02X", p[0], p[1], p[2]);
  return text;
}

// Whether the pixel of `b` has a colour that `a` does not have there nor right beside it: smoothed edges do not count.
inline bool anders(const Bild& a, const Bild& b, int x, int y, int toleranz = 40) {
  for (int j = std::max(0, y - 1); j <= std::min(a.hoehe - 1, y + 1); ++j)
    for (int i = std::max(0, x - 1); i <= std::min(a.breite - 1, x + 1); ++i) {
      int weg = 0;
      for (int k = 0; k < 3; ++k) weg = std::max(weg, std::abs(a.pixel(i, j)[k] - b.pixel(x, y)[k]));
      if (weg <= toleranz) return false;
    }
  return true;
}

}  // namespace ostrel
