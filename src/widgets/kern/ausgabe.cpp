#include "widgets/kern/ausgabe.h"

#include <array>

#include "l10n/sprache.h"
#include "ui/rueckfragen.h"

namespace ostrel {

Aufgabe<bool> darfAusgeben(EditorPtr e, Ausgabeart art) {
  const auto teile = e->teile();
  for (const auto& t : teile) co_await t->eingabeUebernehmen();
  co_return e->gezeigt() && co_await schwaerzungenKlaeren(e, art) && e->gezeigt();
}

Aufgabe<bool> darfExportieren(EditorPtr e, bool mitBildern, bool fragtNachSchutz) {
  const PdfRechte& rechte = e->bearbeitung->rechte();
  if (mitBildern && (!rechte.drucken || !rechte.kopieren)) {
    e->meldung(tr("Die Berechtigungen dieses PDFs erlauben keinen Bild-Export"));
    co_return false;
  }
  if (!rechte.kopieren) {
    e->meldung(tr("Die Berechtigungen dieses PDFs erlauben kein Kopieren"));
    co_return false;
  }
  if (fragtNachSchutz && !co_await e->ohneSchutzErlaubt()) co_return false;
  co_return co_await darfAusgeben(e, Ausgabeart::exportieren) && !e->beschaeftigt();
}

int vorgemerkteSchwaerzungen(const EditorKontext& e) {
  size_t anzahl = 0;
  for (const auto& [seite, hier] : vorgemerkteSchwaerzungen(e.bearbeitung->eintraege())) anzahl += hier.size();
  return int(anzahl);
}

Aufgabe<bool> schwaerzungenKlaeren(EditorPtr e, Ausgabeart art) {
  struct Worte {
    std::string_view ohne, mit;
  };
  constexpr std::array<Worte, 4> worte{
      {{trSpaeter("Ohne Schwärzen speichern"), trSpaeter("Schwärzen und speichern")},
       {trSpaeter("Ohne Schwärzen exportieren"), trSpaeter("Schwärzen und exportieren")},
       {trSpaeter("Ohne Schwärzen senden"), trSpaeter("Schwärzen und senden")},
       {trSpaeter("Ohne Schwärzen drucken"), trSpaeter("Schwärzen und drucken")}}};
  const Worte& w = worte.at(size_t(art));
  const int anzahl = vorgemerkteSchwaerzungen(*e);
  if (!anzahl) co_return true;
  const std::string wahl = co_await entscheiden(
      {.titel = tr("Schwärzungen vorgemerkt"),
       .text = tr("{0} Bereich(e) sind zum Schwärzen vorgemerkt. Jetzt endgültig schwärzen? Der Inhalt "
                  "darunter wird dabei entfernt.",
                  {std::to_string(anzahl)}),
       .antworten = {{"ohne_schwaerzen", tr(w.ohne)}, {"schwaerzen_speichern", tr(w.mit), KnopfStil::gefuellt}}});
  if (wahl != "schwaerzen_speichern") co_return !wahl.empty();
  co_return co_await e->aendernMit([e, anzahl]() -> Aufgabe<> {
    const auto seiten = co_await e->bearbeitung->schwaerzenAnwenden(false, "schwarz", 0xFF000000, "");
    e->meldung(tr("{0} Bereich(e) auf {1} geschwärzt",
                  {std::to_string(anzahl), tr("{0} Seite(n)", {std::to_string(seiten.size())})}));
  });
}

}  // namespace ostrel
