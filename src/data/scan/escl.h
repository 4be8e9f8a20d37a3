// Scanners on the network that speak eSCL (AirScan): what they can do, and scanning itself.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/netz/adresse.h"
#include "data/netz/http.h"
#include "data/scan/scan_bild.h"
#include "data/scan/scan_wahl.h"

namespace ostrel {

// Shown to the user as it stands.
struct ScanFehler : ZustandFehler {
  using ZustandFehler::ZustandFehler;
};

struct NetzScanner {
  std::string anzeigeName;
  NetzAdresse basis;  // of its service; the path ends with a slash

  static NetzScanner ausAdresse(std::string_view eingabe);  // throws FormatFehler
  bool operator==(const NetzScanner& anderer) const { return basis == anderer.basis; }
};

struct ScannerFaehigkeiten {
  std::string anzeigeName;
  bool hatGlas = false, hatEinzug = false, hatDuplex = false;
  std::vector<int> aufloesungenGlas, aufloesungenEinzug;  // ascending; the first is never empty
  std::vector<std::string> farbmodi, zwecke;              // the scanner's words; none: not told
  int maxBreite = 2550, maxHoehe = 3508;                  // 1/300 inch
  int einzugMaxHoehe = 0;                                 // 0: not told
  std::string esclVersion = "2.0";

  static ScannerFaehigkeiten ausXml(const std::string& xml);  // throws ScanFehler
  std::vector<ScanQuelle> quellen() const;                    // never empty
  const std::vector<int>& aufloesungenFuer(ScanQuelle quelle) const;
  int hoehe(ScanQuelle quelle) const {
    return quelle == ScanQuelle::glas || einzugMaxHoehe < 1 ? maxHoehe : einzugMaxHoehe;
  }
};

std::string scanEinstellungen(const ScannerFaehigkeiten& scanner, const ScanWahl& wahl);  // the order as XML

// The pages that came, whatever happened then.
struct ScanErgebnis {
  std::vector<ScanBild> seiten;
  std::exception_ptr abbruch{};  // why there are no more, when the scan ended early
  bool duplexAbgelehnt = false;  // the scanner took the first sheet one-sided and stopped
  bool papierUebrig = false;     // all that `abbruch` says; some scanners are late to notice that their feeder is empty
};

class EsclKlient {
 public:
  void schliessen() const { _http.schliessen(); }  // ends what is under way; the scanner is told to give up its job

  Aufgabe<ScannerFaehigkeiten> faehigkeiten(NetzScanner scanner);
  Aufgabe<std::optional<std::string>> einzugZustand(NetzScanner scanner);  // "ScannerAdfEmpty" …; never fails
  // Throws only before the first page.
  Aufgabe<ScanErgebnis> scannen(NetzScanner scanner, ScannerFaehigkeiten faehigkeiten, ScanWahl wahl);

  static inline int pauseMs = 1000;  // between questions to a busy scanner

 private:
  HttpKlient _http{{.geraet = true, .verbindungMs = 8000}};
};

}  // namespace ostrel
