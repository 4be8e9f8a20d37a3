// Small PDF files for tests, written as their objects' texts.
#pragma once
#include <cstdio>
#include <string>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

// `objekte[0]` is object 1 and must be the catalogue.
inline Bytes pdfAusObjekten(const std::vector<std::string>& objekte, const std::string& trailer = "") {
  std::string aus = "%PDF-1.7\n", tafel;
  for (size_t i = 0; i < objekte.size(); ++i) {
    char zeile[32];
    // The offset is taken before the object is appended, so it points at the object's number: the
    // first one begins at 9, right behind the nine bytes of the header. An entry must be 20 bytes
    // long, hence the blank before the line break.
    std::snprintf(zeile, sizeof zeile, "%010zu 00000 n \n", aus.size());
    tafel += zeile;
    aus += std::to_string(i + 1) + " 0 obj\n" + objekte[i] + "\nendobj\n";
  }
  const size_t xref = aus.size();
  // One more than the objects, for the free entry 0 that heads the table.
  const std::string anzahl = std::to_string(objekte.size() + 1);
  aus += "xref\n0 " + anzahl + "\n0000000000 65535 f \n" + tafel + "trailer\n<< /Size " + anzahl + " /Root 1 0 R " +
         trailer + " >>\nstartxref\n" + std::to_string(xref) + "\n%%EOF\n";
  return Bytes(std::move(aus));
}

inline std::string strom(const std::string& inhalt, const std::string& eintraege = "") {
  // /Length counts only the content; the line break before endstream is not part of it.
  return "<< /Length " + std::to_string(inhalt.size()) + " " + eintraege + " >>\nstream\n" + inhalt + "\nendstream";
}

struct Testseite {
  std::string inhalt;                                 // content stream; /F1 is Helvetica
  std::string eintraege = "/MediaBox [0 0 612 792]";  // of the page's dictionary
};

// A document of these pages; `weitere` start at object 4 + 2 × pages.
inline Bytes testPdf(const std::vector<Testseite>& seiten, const std::vector<std::string>& weitere = {},
                     const std::string& katalog = "", const std::string& seitenbaum = "") {
  std::string kinder;
  // Each page takes two numbers, one for its dictionary and one for its content: two pages are
  // objects 4 and 6 with contents 5 and 7, and `weitere` begin at 8. What is pushed below must
  // keep this order, because numbers come from places alone.
  for (size_t i = 0; i < seiten.size(); ++i) kinder += std::to_string(4 + 2 * i) + " 0 R ";
  std::vector<std::string> objekte{
      "<< /Type /Catalog /Pages 2 0 R " + katalog + " >>",
      "<< /Type /Pages /Count " + std::to_string(seiten.size()) + " /Kids [" + kinder + "] " + seitenbaum + " >>",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>"};
  for (size_t i = 0; i < seiten.size(); ++i) {
    objekte.push_back("<< /Type /Page /Parent 2 0 R /Resources << /Font << /F1 3 0 R >> >> /Contents " +
                      std::to_string(5 + 2 * i) + " 0 R " + seiten[i].eintraege + " >>");
    objekte.push_back(strom(seiten[i].inhalt));
  }
  objekte.insert(objekte.end(), weitere.begin(), weitere.end());
  return pdfAusObjekten(objekte);
}

}  // namespace ostrel
