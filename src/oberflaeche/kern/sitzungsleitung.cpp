/*
 * Links the program to an X session manager so that the user can call off the end of the session.
 * sitzungsleitungFolgen opens the connection, stores the two callbacks and hangs the connection's
 * descriptor on the GLib loop, which drives everything later. A request to save goes through
 * sichern and, when asking is possible, on to the coroutine fragen. The flag fragt is shared by
 * fragen and abgesagt, so that a question under way is answered by only one of them.
 */
#include "oberflaeche/kern/sitzungsleitung.h"

#include <X11/SM/SMlib.h>
#include <glib-unix.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <string>

#include "grund/schleife.h"

namespace ostrel {
namespace {

std::function<Aufgabe<bool>()> darfEnden;
std::function<void()> sitzungEndet;
// True while a question is under way. Whoever sets it back owes the manager the answer.
bool fragt = false;

void schliessen(SmcConn verbindung) { SmcCloseConnection(verbindung, 0, nullptr); }

// The manager lets one program at a time ask its user. A session that was called off meanwhile wants no answer.
Aufgabe<> fragen(SmcConn verbindung) {
  fragt = true;
  bool ja = false;
  try {
    ja = co_await darfEnden();
  } catch (const std::exception&) {  // nobody could say yes
  }
  if (!std::exchange(fragt, false)) co_return;
  // The last argument asks the manager to cancel the shutdown, so a yes to ending becomes False.
  SmcInteractDone(verbindung, ja ? False : True);
  SmcSaveYourselfDone(verbindung, True);
}

void sichern(SmcConn verbindung, SmPointer, int, Bool endet, int fragen_, Bool) {
  const auto gefragt = [](SmcConn v, SmPointer) { geschuetzt([&] { starten(fragen(v)); }); };
  // Only the end of a session with any interaction allowed leads to a question. Everything else,
  // also a request that could not be made, is answered at once below.
  if (endet && fragen_ == SmInteractStyleAny && SmcInteractRequest(verbindung, SmDialogNormal, gefragt, nullptr))
    return;
  SmcSaveYourselfDone(verbindung, True);
}

void abgesagt(SmcConn verbindung, SmPointer) {
  if (std::exchange(fragt, false)) SmcSaveYourselfDone(verbindung, True);
}

void enden(SmcConn verbindung, SmPointer) {
  schliessen(verbindung);
  geschuetzt([] { sitzungEndet(); });
}

void eigenschaft(SmcConn verbindung, const char* name, const char* art, const std::string& inhalt) {
  // SmProp wants writable pointers, so the strings are copied into locals that outlive the call.
  std::string n = name, a = art, text = inhalt;
  SmPropValue wert{int(text.size()), text.data()};
  SmProp p{n.data(), a.data(), 1, &wert};
  SmProp* liste[] = {&p};
  SmcSetProperties(verbindung, 1, liste);
}

}  // namespace

bool sitzungsleitungFolgen(std::function<Aufgabe<bool>()> darf, std::function<void()> beenden) {
  if (!std::getenv("SESSION_MANAGER")) return false;
  IceSetIOErrorHandler([](IceConn) {});  // without it, losing the session manager would end the program
  SmcCallbacks rufe{};
  rufe.save_yourself.callback = sichern;
  rufe.die.callback = enden;
  rufe.save_complete.callback = [](SmcConn, SmPointer) {};
  rufe.shutdown_cancelled.callback = abgesagt;
  char* nummer = nullptr;
  char fehler[256] = "";
  const unsigned long alle =
      SmcSaveYourselfProcMask | SmcDieProcMask | SmcSaveCompleteProcMask | SmcShutdownCancelledProcMask;
  const SmcConn verbindung = SmcOpenConnection(nullptr, nullptr, SmProtoMajor, SmProtoMinor, alle, &rufe, nullptr,
                                               &nummer, sizeof fehler, fehler);
  if (!verbindung) return false;
  std::free(nummer);
  darfEnden = std::move(darf);
  sitzungEndet = std::move(beenden);
  eigenschaft(verbindung, SmProgram, SmARRAY8, "ostrel_pdf");
  eigenschaft(verbindung, SmUserID, SmARRAY8, std::to_string(getuid()));
  eigenschaft(verbindung, SmCloneCommand, SmLISTofARRAY8, "ostrel_pdf");
  eigenschaft(verbindung, SmRestartCommand, SmLISTofARRAY8, "ostrel_pdf");
  eigenschaft(verbindung, SmRestartStyleHint, SmCARD8, std::string(1, char(SmRestartNever)));
  const IceConn ice = SmcGetIceConnection(verbindung);
  g_unix_fd_add(
      IceConnectionNumber(ice), G_IO_IN,
      [](gint, GIOCondition, gpointer verbindung) -> gboolean {
        const IceConn ice = SmcGetIceConnection(static_cast<SmcConn>(verbindung));
        const auto stand = IceProcessMessages(ice, nullptr, nullptr);
        // After enden has closed the connection the status is a different one, so it is not closed
        // twice. The source goes in both cases.
        if (stand == IceProcessMessagesIOError) schliessen(static_cast<SmcConn>(verbindung));
        return stand == IceProcessMessagesSuccess ? G_SOURCE_CONTINUE : G_SOURCE_REMOVE;
      },
      verbindung);
  return true;
}

}  // namespace ostrel
