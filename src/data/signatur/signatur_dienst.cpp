/*
 * Opens digital IDs and makes signatures on a background thread, then adds a time stamp if an
 * address was given. The finished signature goes into a request, the request goes out through
 * zeitstempelSenden, and the reply is put into the signature. Format and network errors met in
 * opening an ID or stamping leave as ZustandFehler with a translated text.
 */
#include "data/signatur/signatur_dienst.h"

#include "data/netz/http.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr int ZEITSTEMPEL_MS = 30'000;

Aufgabe<Bytes> perHttp(std::string adresse, Bytes anfrage) {
  const HttpAntwort antwort = co_await begrenztSenden(
      HttpKlient(), adresse, anfrage, {{"Content-Type", "application/timestamp-query"}}, ZEITSTEMPEL_MS);
  if (antwort.status != 200)
    throw ZustandFehler(tr("Zeitstempeldienst antwortet mit HTTP {0}", {std::to_string(antwort.status)}));
  co_return antwort.koerper;
}

Aufgabe<Bytes> gestempelt(Bytes cms, std::string adresse) {
  try {
    const ZeitstempelAnfrage anfrage = zeitstempelAnfrage(cms);
    // Goes through the replaceable function and not straight to perHttp. The request is kept until
    // the reply is there, because its nonce is needed to insert the stamp.
    const Bytes antwort = co_await SignaturDienst::zeitstempelSenden(adresse, anfrage.der);
    co_return zeitstempelEinsetzen(cms, antwort, anfrage.nonce);
  } catch (const NetzFehler&) {
    throw ZustandFehler(tr("Zeitstempeldienst {0} nicht erreichbar (keine Verbindung?)", {adresse}));
  } catch (const FormatFehler& f) {
    throw ZustandFehler(tr("Zeitstempel nicht erhalten: {0}", {f.what()}));
  }
}

}  // namespace

std::function<Aufgabe<Bytes>(std::string, Bytes)> SignaturDienst::zeitstempelSenden = perHttp;

Aufgabe<Pfx> SignaturDienst::id(Bytes pfx, Kennwort kennwort) {
  try {
    // The lambda copies the file and the password, so the background work does not depend on the
    // caller's objects.
    co_return co_await imHintergrund([=] { return Pfx::lesen(pfx, kennwort); });
  } catch (const FormatFehler& fehler) {
    throw ZustandFehler(tr("Zertifikatsdatei: {0}", {fehler.what()}));
  }
}

Aufgabe<Bytes> SignaturDienst::signieren(SignierteBytes daten, Pfx id, bool pades, std::string zeitstempel) {
  const Bytes cms = co_await imHintergrund([=] { return cmsSignieren(daten, id, pades); });
  // An address of nothing but spaces counts as none.
  const std::string adresse = getrimmt(zeitstempel);
  if (adresse.empty()) co_return cms;
  co_return co_await gestempelt(cms, adresse);
}

}  // namespace ostrel
