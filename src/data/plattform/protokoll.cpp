/*
 * Keeps two records and turns failures into sentences for people. Error entries go to a log in the
 * data folder, which rolls over into one older file; plain diagnostic lines go to the file that
 * OSTREL_PROTOKOLL names. Both are also offered to standard output. `einrichten` must run first,
 * for until it has set the shared path, error entries reach standard output alone. `fehlerText`
 * stands apart from the logs: it picks a translated sentence by the type of the exception.
 */
#include "data/plattform/protokoll.h"

#include <cxxabi.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "grund/datei.h"
#include "grund/schleife.h"
#include "grund/text.h"
#include "grund/version.h"
#include "grund/zahl.h"
#include "grund/zeit.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr off_t GROESSTES = 524288;  // then the log rolls over

std::string protokollPfad;  // empty until `einrichten` succeeded

std::string aelteres() { return ersetzt(protokollPfad, "fehlerprotokoll.txt", "fehlerprotokoll.alt.txt"); }

// A missing file gives -1, so it counts neither as too large nor as present in the comparisons
// below.
off_t groesse(const std::string& pfad) {
  struct stat st;
  return stat(pfad.c_str(), &st) == 0 ? st.st_size : -1;
}

// For whoever collects the output. On a terminal people work; there the lines come only when there is no log.
void drucken(std::string_view text) {
  if (!protokollPfad.empty() && isatty(STDOUT_FILENO)) return;
  std::fwrite(text.data(), 1, text.size(), stdout);
  std::fflush(stdout);
}

// One write, so that lines of several windows do not mix.
void anhaengen(const std::string& pfad, const std::string& text, bool sichern) {
  // O_APPEND puts each write at the end as it is then, and a new file is readable by its owner
  // only. If opening fails the entry is dropped, so that logging does not raise a failure of its
  // own.
  const int fd = open(pfad.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
  if (fd < 0) return;
  // Only error entries are forced to disk; diagnostic lines pass false and do without the wait.
  if (write(fd, text.data(), text.size()) >= 0 && sichern) fsync(fd);
  close(fd);
}

// `typeid` on a reference gives the thrown type, not `std::exception`. The readable name is
// allocated with malloc, hence `std::free`; if there is none, the raw name serves.
// ostrel::FormatFehler becomes "FormatFehler".
std::string typname(const std::exception& e) {
  int status = 0;
  const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(typeid(e).name(), nullptr, nullptr, &status),
                                                    std::free);
  return ersetzt(name ? name.get() : typeid(e).name(), "ostrel::", "");
}

// An exception_ptr can only be looked into by throwing it again. A null pointer and things not
// derived from `std::exception` give "?".
std::string textForm(const std::exception_ptr& fehler) {
  try {
    if (fehler) std::rethrow_exception(fehler);
  } catch (const std::exception& e) {
    return typname(e) + ": " + e.what();
  } catch (...) {
  }
  return "?";
}

// Takes an errno. Codes that mean the same to the user share a sentence; one not listed, such as
// EIO, gets the general sentence.
std::string dateiText(int nummer) {
  switch (nummer) {
    case EPERM:
    case EACCES:
    case EROFS:
      return tr("Keine Berechtigung für diesen Ort. Die Datei wurde nicht verändert.");
    case ENOENT:
    case ESRCH:
      return tr("Die Datei oder der Ordner wurde nicht gefunden.");
    case EBUSY:
    case ETXTBSY:
      return tr("Die Datei ist in einem anderen Programm geöffnet. Bitte dort schließen und erneut versuchen.");
    case ENOSPC:
    case EDQUOT:
      return tr("Der Datenträger ist voll. Die Datei wurde nicht verändert.");
    case EFBIG:
      return tr("Die Datei ist für diesen Ort zu groß. Sie wurde nicht verändert.");
    default:
      return tr("Die Datei konnte nicht gelesen oder geschrieben werden.");
  }
}

// Said by layers that know no languages.
[[maybe_unused]] constexpr std::string_view VON_UNTEN[] = {
    trSpaeter("Die XML-Datei ist beschädigt oder zu groß"),
    trSpaeter("Das Bild ließ sich nicht als JPEG schreiben"),
    trSpaeter("IPP-Anfrage nicht darstellbar"),
    trSpaeter("IPP-Antwort zu kurz"),
    trSpaeter("Unbekannte Art von Anmerkung"),
    trSpaeter("Die gespeicherte Unterschrift ist nicht lesbar"),
    trSpaeter("Das gespeicherte Bild ist nicht lesbar"),
    trSpaeter("Der PDF-Datei fehlt der Katalog"),
    trSpaeter("Seitenbaum nicht lesbar"),
    trSpaeter("Seitenzahl passt nicht"),
    trSpaeter("Strukturbaum zu groß"),
    trSpaeter("Zu tief verschachtelt"),
    trSpaeter("Unbekannte Verschlüsselung"),
    trSpaeter("Blätter ließen sich nicht anlegen"),
    trSpaeter("Bild ohne Bilddaten"),
    trSpaeter("Der Text der Signatur ließ sich nicht setzen"),
    trSpaeter("die Datei wurde kürzer"),
    trSpaeter("Der Suchausdruck ist zu aufwendig"),
    trSpaeter("Zertifikatsdatei: Kennwort falsch"),
    trSpaeter("Kein Zufall vom System"),
};

// The length is measured after translation, in UTF-16 units: 120 stay whole, 121 become 117 and an
// ellipsis.
std::string unerwartet(const std::string& deutsch) {
  const std::string text = tr(deutsch);
  const std::string kurz = utf16Laenge(text) > 120 ? utf16Teil(text, 0, 117) + "…" : text;
  return tr("Unerwarteter Fehler: {0}", {kurz});
}

// A number of kilobytes from the process's own status file, in whole MiB.
std::optional<long> statusMb(std::string_view feld) {
  const std::unique_ptr<FILE, int (*)(FILE*)> datei(std::fopen("/proc/self/status", "r"), std::fclose);
  char zeile[256];
  while (datei && std::fgets(zeile, sizeof zeile, datei.get())) {
    const std::string_view text = zeile;
    // `strtol` skips the blanks after the colon and stops at the unit: "VmRSS:   204800 kB" gives
    // 204800 / 1024 = 200.
    if (text.starts_with(feld)) return std::strtol(zeile + feld.size(), nullptr, 10) / 1024;
  }
  return {};
}

const std::string& diagnosePfad() {
  // Read once and kept, so later changes of the environment have no effect. Unset and empty both
  // mean that no diagnostic file is written.
  static const std::string pfad = [] {
    const char* wert = std::getenv("OSTREL_PROTOKOLL");
    return std::string(wert ? wert : "");
  }();
  return pfad;
}

}  // namespace

void FehlerProtokoll::einrichten() {
  try {
    ordnerAnlegen(datenOrdner());
    // The last step, reached only when the folder exists. After a failure the path stays empty,
    // and so the message below is printed even on a terminal.
    protokollPfad = datenOrdner() + "/fehlerprotokoll.txt";
  } catch (const std::exception& e) {
    drucken(std::string("Fehlerprotokoll nicht verfügbar: ") + e.what() + "\n");
  }
}

void FehlerProtokoll::schreiben(const std::exception_ptr& fehler, std::string_view quelle) {
  schreiben(textForm(fehler), quelle);
}

namespace {
// Created on first use, so it does not depend on the order in which globals are set up.
Melder& neuesProtokoll() {
  static Melder melder;
  return melder;
}
}  // namespace

void FehlerProtokoll::schreiben(std::string_view fehler, std::string_view quelle, std::string_view ablauf) {
  std::string eintrag = isoText(jetzt()) + " Ostrel ";
  eintrag.append(VERSION).append(" linux [").append(quelle).append("]\n");
  eintrag.append(fehler).append("\n").append(ablauf).append("\n");
  drucken(eintrag);
  if (protokollPfad.empty()) return;
  // Checked before appending, so the log may exceed the limit by its last entry. `rename` replaces
  // the older file, which keeps the number of files at two.
  if (groesse(protokollPfad) > GROESSTES) std::rename(protokollPfad.c_str(), aelteres().c_str());
  // Must be asked after the rename and before the append: true for the first entry of all, and
  // again for the first one after a rollover.
  const bool erster = !vorhanden();
  anhaengen(protokollPfad, eintrag, true);
  // Handed to the loop, so that listeners do not run inside the call that is reporting a failure.
  if (erster) Schleife::instanz().spaeter([] { neuesProtokoll().melden(); });
}

Abo FehlerProtokoll::hoeren(std::function<void()> f) { return neuesProtokoll().hoeren(std::move(f)); }

bool FehlerProtokoll::vorhanden() { return !protokollPfad.empty() && groesse(protokollPfad) > 0; }

std::string FehlerProtokoll::inhalt() {
  std::string text;
  // Older file first, so the text runs in order of time.
  for (const std::string& pfad : {aelteres(), protokollPfad})
    if (!protokollPfad.empty() && dateiDa(pfad)) text += dateiLesen(pfad).text();
  return text;
}

// The first matching clause wins, so special types must stand above general ones: with
// `std::exception` further up, `std::bad_alloc` would never get its own sentence. A null pointer
// counts as an unexpected error.
std::string fehlerText(const std::exception_ptr& fehler) {
  try {
    if (fehler) std::rethrow_exception(fehler);
    return unerwartet("?");
  } catch (const PdfPasswordException&) {
    return tr("Das Kennwort ist falsch.");
  } catch (const DateiVerwaist& f) {
    return tr("{0} ließ sich nicht ersetzen. Die bisherige Fassung heißt jetzt {1}, die neue {2}.",
              {f.pfad, f.alt, f.neu});
  } catch (const DateiFehler& f) {
    return dateiText(f.nummer);
  } catch (const PdfException& f) {
    constexpr unsigned long ANDERS_VERSCHLUESSELT = 5;  // as PDFium counts: FPDF_ERR_SECURITY
    if (f.errorCode == ANDERS_VERSCHLUESSELT)
      return tr(
          "Die Datei ist auf eine Weise verschlüsselt, die sich hier nicht öffnen lässt (etwa für ein Zertifikat).");
    return tr("Die Datei ist beschädigt oder kein gültiges PDF.");
  } catch (const FormatFehler& f) {
    // The message itself is the key for the translation. If it is empty, the name of the type
    // takes its place.
    return *f.what() ? tr(f.what()) : unerwartet(typname(f));
  } catch (const ZustandFehler& f) {
    return tr(f.what());  // the engine knows no languages
  } catch (const std::bad_alloc&) {
    return tr("Dafür ist zu wenig Arbeitsspeicher frei. Es hilft, andere Programme und Dokumente zu schließen.");
  } catch (const std::exception& e) {
    return unerwartet(e.what());
  } catch (...) {
    return unerwartet("?");
  }
}

void ostrelProtokoll(std::string_view zeile) {
  drucken(std::string(zeile) + "\n");
  // The time goes only into the file; the printed line has none.
  if (!diagnosePfad().empty()) anhaengen(diagnosePfad(), isoText(jetzt()) + " " + std::string(zeile) + "\n", false);
}

void speicherProtokoll(std::string_view ereignis) {
  // A value that could not be read shows as "?".
  const auto text = [](std::optional<long> mb) { return mb ? std::to_string(*mb) : "?"; };
  ostrelProtokoll("Ostrel Speicher: " + std::string(ereignis) + ", belegt " + text(speicherBelegtMb()) +
                  " MB, Spitze bisher " + text(statusMb("VmHWM:")) + " MB");
}

// VmRSS is the memory held now; VmHWM above is its highest value so far.
std::optional<long> speicherBelegtMb() { return statusMb("VmRSS:"); }
bool ausfuehrlichesProtokoll() { return !diagnosePfad().empty(); }

}  // namespace ostrel
