#include "data/dokument/pdf_bearbeitung.h"

#include "grund/fehler.h"

namespace ostrel {

Aufgabe<std::shared_ptr<PdfBearbeitung>> PdfBearbeitung::oeffnen(Bytes daten, std::string name,
                                                                 std::optional<std::string> pfad,
                                                                 PdfDocument::PasswordProvider passwort) {
  auto b = std::make_shared<PdfBearbeitung>();
  b->_dokument = co_await PdfDocument::openData(std::move(daten), std::move(passwort));
  if (b->_dokument->pages().empty()) throw FormatFehler("Das PDF enthält keine Seiten.");
  b->name = std::move(name);
  b->pfad = std::move(pfad);
  co_return b;
}

PdfBearbeitung::~PdfBearbeitung() {
  if (_dokument) starten(_dokument->dispose());
}

bool PdfBearbeitung::ungespeichert() const { return metadaten != _gespeicherteMetadaten; }
void PdfBearbeitung::alsGespeichertMerken() { _gespeicherteMetadaten = metadaten; }
Aufgabe<Bytes> PdfBearbeitung::speichern() { return _dokument->encodePdf(); }

}  // namespace ostrel
