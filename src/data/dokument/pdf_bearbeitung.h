// The editable open document of one tab.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/dokument.h"

namespace ostrel {

class PdfBearbeitung {
 public:
  // Throws PdfPasswordException when `passwort` gives up, FormatFehler for a document without pages, PdfException.
  static Aufgabe<std::shared_ptr<PdfBearbeitung>> oeffnen(Bytes daten, std::string name,
                                                          std::optional<std::string> pfad = {},
                                                          PdfDocument::PasswordProvider passwort = {});
  ~PdfBearbeitung();

  std::string name;                 // as tabs and messages show it
  std::optional<std::string> pfad;  // none for a document that was never saved
  std::map<std::string, std::string> metadaten;

  bool ungespeichert() const;
  void alsGespeichertMerken();
  Aufgabe<Bytes> speichern();  // the document as a PDF file

  const std::shared_ptr<PdfDocument>& dokument() const { return _dokument; }

 private:
  std::shared_ptr<PdfDocument> _dokument;
  std::map<std::string, std::string> _gespeicherteMetadaten;
};

}  // namespace ostrel
