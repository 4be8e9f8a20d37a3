// The dialogs of the comment commands. All answer nothing when they are cancelled.
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "data/export/zusammenfassung.h"
#include "data/pdfium/anhang.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "grund/aufgabe.h"

namespace ostrel {

// `aktuelle`: the current page, from 0.
struct ZusammenfassungsWahl {
  ZusammenfassungsOptionen optionen;
  SeitenWahl seiten;
};
Aufgabe<std::optional<ZusammenfassungsWahl>> zusammenfassungDialog(int aktuelle, int seitenzahl,
                                                                   ZusammenfassungsOptionen optionen);
Aufgabe<std::optional<FlachOptionen>> abflachenDialog(int aktuelle, int seitenzahl, FlachOptionen optionen);

struct LoeschbareKommentare {
  int seite = 0, dokument = 0;   // how many, on the current page and in all
  int gesperrte = 0;             // among them
};
struct LoeschenWahl {
  bool fremde = true, nurSeite = false;
};
Aufgabe<std::optional<LoeschenWahl>> kommentareLoeschenDialog(LoeschbareKommentare anzahl, int aktuelle);

struct AnhaengeArt {
  std::function<std::vector<AnhangPtr>()> liste;
  std::function<void(AnhangPtr)> entfernen;
  std::function<Aufgabe<>()> hinzufuegen;
  std::function<Aufgabe<>(AnhangPtr)> speichern;
};
Aufgabe<> anhaengeDialog(AnhaengeArt art);

}  // namespace ostrel
