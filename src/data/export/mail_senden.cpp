/*
 * Writes attachments into a folder of their own in the user's cache and opens a message with them
 * on the desktop. Both senders end in `dateienPerMailSenden`, which makes the copies in the
 * background and gives their paths to `mailProgramm` if that hook is set, else to `nachricht`. The
 * latter tries the desktop's portal first and xdg-email second, and throws when neither opens a
 * message. Sending deletes no folder of copies: `alteMailKopienEntfernen` has to be called for
 * that.
 */
#include "data/export/mail_senden.h"

#include <libportal/portal.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>

#include "data/plattform/datei_aktionen.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Pfade = std::vector<std::string>;

std::string kopienOrdner() { return std::string(g_get_user_cache_dir()) + "/ostrel/mail"; }

// Nothing when this desktop has no portal for mail.
Aufgabe<std::optional<MailErgebnis>> ueberPortal(Pfade pfade, std::string betreff) {
  // The connection is only a probe. It is a shared object with a reference for us, which goes back
  // at once.
  GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
  if (!bus) co_return std::nullopt;  // the library would only complain
  g_object_unref(bus);
  const std::shared_ptr<XdpPortal> portal(xdp_portal_new(), g_object_unref);
  std::vector<const char*> dateien;
  for (const std::string& pfad : pfade) dateien.push_back(pfad.c_str());
  // The pointers belong to the strings of `pfade`. As a parameter of the coroutine it lives until
  // the answer is there.
  dateien.push_back(nullptr);
  using Antwort = Signal<std::optional<MailErgebnis>>;
  const Antwort antwort;
  xdp_portal_compose_email(
      portal.get(), nullptr, nullptr, nullptr, nullptr, betreff.empty() ? nullptr : betreff.c_str(), nullptr,
      dateien.data(), XDP_EMAIL_FLAG_NONE, nullptr,
      [](GObject* quelle, GAsyncResult* ergebnis, gpointer daten) {
        // The library calls this once. The heap copy of the signal ends here, while the coroutine
        // waits on the local one: both must share one state.
        const std::unique_ptr<Antwort> an(static_cast<Antwort*>(daten));
        GError* fehler = nullptr;
        const bool gut = xdp_portal_compose_email_finish(XDP_PORTAL(quelle), ergebnis, &fehler);
        const bool abgebrochen = fehler && g_error_matches(fehler, G_IO_ERROR, G_IO_ERROR_CANCELLED);
        g_clear_error(&fehler);
        // A cancelled message is an answer and ends the search. Any other failure gives nothing,
        // so that `nachricht` goes on to xdg-email.
        an->setzen(gut           ? std::optional(MailErgebnis::geoeffnet)
                   : abgebrochen ? std::optional(MailErgebnis::abgebrochen)
                                 : std::nullopt);
      },
      new Antwort(antwort));
  co_return co_await antwort;
}

// Its list of files is separated by commas: names must not have any.
Pfade ohneTrennzeichen(Pfade pfade) {
  for (std::string& pfad : pfade) {
    std::string name = DateiAktionen::dateiname(pfad);
    if (name.find_first_of(",'") == std::string::npos) continue;
    std::ranges::replace_if(
        name, [](char c) { return c == ',' || c == '\''; }, '_');
    // "Müller, Hans.pdf" is copied as "Müller_ Hans.pdf". The old file goes only after the new one
    // is written, and the caller gets the path that was really taken.
    const std::string neu = neueDatei(DateiAktionen::ordnerVon(pfad), name, dateiLesen(pfad));
    std::filesystem::remove(pfad);
    pfad = neu;
  }
  return pfade;
}

Aufgabe<bool> ueberProgramm(Pfade pfade, std::string betreff) {
  return imHintergrund([=] {
    Pfade befehl{"xdg-email", "--utf8"};
    if (!betreff.empty()) befehl.insert(befehl.end(), {"--subject", betreff});
    for (const std::string& pfad : ohneTrennzeichen(pfade)) befehl.insert(befehl.end(), {"--attach", pfad});
    std::vector<const char*> argumente;
    for (const std::string& teil : befehl) argumente.push_back(teil.c_str());
    argumente.push_back(nullptr);
    const auto still = GSubprocessFlags(G_SUBPROCESS_FLAGS_STDOUT_SILENCE | G_SUBPROCESS_FLAGS_STDERR_SILENCE);
    GSubprocess* programm = g_subprocess_newv(argumente.data(), still, nullptr);
    // Some mail programs end only when they are closed: one that still runs after five seconds has opened.
    bool laeuft = programm != nullptr;
    for (int i = 0; laeuft && i < 50; ++i) {
      g_usleep(100'000);
      // The identifier is null once the process has ended. 50 rounds of 100 ms make the five
      // seconds.
      laeuft = g_subprocess_get_identifier(programm) != nullptr;
    }
    // Success may be asked only of a process that has ended, so `laeuft` has to be tested first.
    const bool gut = programm && (laeuft || g_subprocess_get_successful(programm));
    if (programm) g_object_unref(programm);
    return gut;
  });
}

// Without one, the helpers below open a browser, which shows nothing, and report success.
bool programmDa() {
  GAppInfo* programm = g_app_info_get_default_for_uri_scheme("mailto");
  const bool da = programm || g_getenv("MAILER");
  g_clear_object(&programm);
  return da;
}

Aufgabe<MailErgebnis> nachricht(Pfade pfade, std::string betreff) {
  if (programmDa()) {
    if (const auto ergebnis = co_await ueberPortal(pfade, betreff)) co_return *ergebnis;
    if (co_await ueberProgramm(pfade, betreff)) co_return MailErgebnis::geoeffnet;
  }
  throw ZustandFehler(tr("Kein Mailprogramm eingerichtet. Bitte ein Mailprogramm als Standard festlegen"));
}

}  // namespace

Aufgabe<MailErgebnis> dateienPerMailSenden(std::vector<MailAnhang> dateien, std::string betreff) {
  const Pfade pfade = co_await imHintergrund([dateien = std::move(dateien)] {
    // A folder for each message: files of the same name in another one stay as they were sent.
    std::filesystem::create_directories(kopienOrdner());
    // Set on each call, because the folder may exist already with wider rights.
    std::filesystem::permissions(kopienOrdner(), std::filesystem::perms::owner_all);
    std::string ordner = kopienOrdner() + "/XXXXXX";
    // Replaces the six X in place: afterwards `ordner` holds the real name.
    if (!g_mkdtemp_full(ordner.data(), 0700)) throw DateiFehler("Ordner ließ sich nicht anlegen", ordner, errno);
    Pfade aus;
    for (const MailAnhang& d : dateien) aus.push_back(neueDatei(ordner, sichererDateiname(d.name), d.daten));
    return aus;
  });
  co_return co_await (mailProgramm ? mailProgramm(pfade, betreff) : nachricht(pfade, betreff));
}

Aufgabe<MailErgebnis> pdfsPerMailSenden(std::vector<MailAnhang> pdfs, std::string betreff) {
  std::vector<std::string> namen;
  for (const MailAnhang& p : pdfs) namen.push_back(p.name);
  namen = anhangNamen(namen);
  for (size_t i = 0; i < pdfs.size(); ++i) pdfs[i].name = namen[i];
  return dateienPerMailSenden(std::move(pdfs), std::move(betreff));
}

std::vector<std::string> anhangNamen(const std::vector<std::string>& namen) {
  std::set<std::string> vergeben;
  std::vector<std::string> aus;
  for (const std::string& name : namen) {
    const std::string stamm = ohnePdf(sichererDateiname(name));
    std::string datei = stamm + ".pdf";
    // The set holds lower-case names, so "bericht.PDF" after "Bericht" becomes "bericht (2).pdf".
    // The answer keeps the letters as they were given.
    for (int k = 2; !vergeben.insert(klein(datei)).second; ++k) datei = stamm + " (" + std::to_string(k) + ").pdf";
    aus.push_back(datei);
  }
  return aus;
}

Aufgabe<> alteMailKopienEntfernen() {
  co_await imHintergrund([] {
    std::error_code egal;
    const auto gestern = std::filesystem::file_time_type::clock::now() - std::chrono::hours(24);
    // With an error code instead of an exception, a folder that does not exist yet is an empty
    // loop.
    for (const auto& ordner : std::filesystem::directory_iterator(kopienOrdner(), egal)) {
      if (ordner.last_write_time(egal) < gestern) std::filesystem::remove_all(ordner.path(), egal);
    }
    return 0;
  });
}

}  // namespace ostrel
