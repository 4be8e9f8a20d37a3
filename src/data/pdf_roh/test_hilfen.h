// For tests: small PDF files, and what qpdf thinks of them.
#pragma once
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

// Objects with a cross-reference table. `koerper[0]` is object 1, the catalog. "-" stands for a free number.
struct PdfBau {
  std::string text = "%PDF-1.7\n";
  size_t xref = 0;

  // Appends the objects from number `ab` on, a table and a trailer. `mehr`: further entries of the trailer.
  PdfBau& abschnitt(const std::vector<std::string>& koerper, int ab = 1, const std::string& mehr = "") {
    std::string tabelle =
        "xref\n0 1\n0000000000 65535 f\r\n" + std::to_string(ab) + " " + std::to_string(koerper.size()) + "\n";
    for (size_t i = 0; i < koerper.size(); ++i) {
      char zeile[32];
      const bool frei = koerper[i] == "-";
      std::snprintf(zeile, sizeof zeile, "%010zu 00000 %c\r\n", frei ? 0 : text.size(), frei ? 'f' : 'n');
      tabelle += zeile;
      if (!frei) text += std::to_string(ab + int(i)) + " 0 obj\n" + koerper[i] + "\nendobj\n";
    }
    const std::string davor = xref ? " /Prev " + std::to_string(xref) : "";
    xref = text.size();
    text += tabelle + "trailer\n<< /Size " + std::to_string(ab + int(koerper.size())) + " /Root 1 0 R" + davor + mehr +
            " >>\nstartxref\n" + std::to_string(xref) + "\n%%EOF\n";
    return *this;
  }
  Bytes bytes() const { return Bytes(text); }
};

// A document of one page that says "Hallo".
inline PdfBau eineSeite(const std::string& imKatalog = "") {
  return PdfBau().abschnitt({"<< /Type /Catalog /Pages 2 0 R " + imKatalog + " >>",
                             "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 200 100] >>",
                             "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>",
                             "<< /Length 44 >>\nstream\nBT /F1 24 Tf 20 40 Td (Hallo) Tj ET % endobj\nendstream",
                             "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"});
}

// What a command prints about the file; its exit code in `code`. FILE in the command is replaced.
inline std::string werkzeug(std::string befehl, const Bytes& datei, int* code = nullptr) {
  const std::string pfad = testing::TempDir() + "pdf_roh_" + std::to_string(getpid()) + ".pdf";
  std::ofstream(pfad, std::ios::binary) << datei.text();
  befehl.replace(befehl.find("FILE"), 4, pfad);
  FILE* rohr = popen((befehl + " 2>&1").c_str(), "r");
  std::string aus;
  char puffer[4096];
  for (size_t n; (n = fread(puffer, 1, sizeof puffer, rohr)) > 0;) aus.append(puffer, n);
  const int ende = pclose(rohr);
  if (code) *code = WEXITSTATUS(ende);
  std::filesystem::remove(pfad);
  return aus;
}

inline void sauber(const Bytes& datei, const std::string& kennwort = "") {
  int code = 0;
  const std::string aus = werkzeug("qpdf --password='" + kennwort + "' --check FILE", datei, &code);
  EXPECT_EQ(code, 0) << aus;
}

}  // namespace ostrel
