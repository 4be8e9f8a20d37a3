/*
 * Keeps digital IDs as .p12 files in one folder and remembers typed passwords. DigitaleIdSpeicher
 * passes its file work to imHintergrund; for the list it reads name and expiry from the
 * certificate, which needs no password. KennwortTresor is a single object whose keys come from the
 * file contents, so a renamed file still finds its password and a rewritten one does not.
 */
#include "data/signatur/id_speicher.h"

#include <openssl/sha.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>

#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/datum.h"

namespace ostrel {
namespace {

constexpr size_t GROESSTE_ID = 16 << 20, LAENGSTER_NAME = 200;

std::string ordner() { return datenOrdner() + "/digitale_ids"; }

std::vector<DigitaleId> alleLaden() {
  std::vector<DigitaleId> aus;
  std::error_code fehler;
  // A missing folder sets fehler and gives an empty list. A failed step to the next entry ends the
  // loop and keeps what was found so far.
  for (auto e = std::filesystem::directory_iterator(ordner(), fehler); !fehler && e != end(e); e.increment(fehler)) {
    const std::string pfad = e->path().string();
    if (!kleinAscii(pfad).ends_with(".p12") || !dateiDa(pfad)) continue;
    try {
      const Bytes daten = dateiLesen(pfad, GROESSTE_ID);
      const auto zertifikat = Pfx::zertifikatOhneKennwort(daten);
      if (!zertifikat) continue;
      const auto bis = zertifikat->gueltigBis();
      aus.push_back({pfad, daten, bis ? datumText(*bis) : "", zertifikat->name()});
    } catch (const std::runtime_error&) {
      ostrelProtokoll("Digitale ID nicht lesbar: " + pfad);
    }
  }
  // Directory iteration has no defined order, so sorting by path keeps the list steady between
  // calls.
  std::ranges::sort(aus, {}, &DigitaleId::datei);
  return aus;
}

std::string dateinameFuer(const std::string& name) {
  std::string aus;
  for (const char32_t c : zuUtf32(getrimmt(name))) {
    // The range test comes first because isalnum is defined just for unsigned char values and EOF.
    // "Müller/Co" becomes "M_ller_Co.p12", and without slashes the name cannot point to another
    // folder.
    const bool erlaubt = c < 128 && (std::isalnum(int(c)) || c == '_' || c == '.' || c == '-' || c == ' ');
    aus += erlaubt ? char(c) : '_';
  }
  return (aus.empty() ? "ID" : aus.substr(0, LAENGSTER_NAME)) + ".p12";
}

std::string schluessel(const Bytes& id) {
  std::string summe(SHA256_DIGEST_LENGTH, '\0');
  SHA256(id.data(), id.size(), reinterpret_cast<unsigned char*>(summe.data()));
  return hexText(summe);
}

}  // namespace

Aufgabe<std::vector<DigitaleId>> DigitaleIdSpeicher::laden() { co_return co_await imHintergrund(alleLaden); }

Aufgabe<std::string> DigitaleIdSpeicher::ablegen(std::string name, Bytes daten) {
  co_return co_await imHintergrund([=] {
    ordnerAnlegen(ordner());
    return neueDatei(ordner(), dateinameFuer(name), daten);
  });
}

Aufgabe<> DigitaleIdSpeicher::loeschen(std::string datei) {
  co_await imHintergrund([=] {
    // A file that is already gone counts as deleted.
    if (unlink(datei.c_str()) != 0 && errno != ENOENT) throw DateiFehler(std::strerror(errno), datei, errno);
  });
}

KennwortTresor& KennwortTresor::instanz() {
  static KennwortTresor tresor;
  return tresor;
}

std::optional<Kennwort> KennwortTresor::lesen(const Bytes& id) const {
  const auto k = _kennwoerter.find(schluessel(id));
  return k == _kennwoerter.end() ? std::nullopt : std::optional(k->second);
}

void KennwortTresor::merken(const Bytes& id, Kennwort kennwort) { _kennwoerter[schluessel(id)] = std::move(kennwort); }
void KennwortTresor::vergessen(const Bytes& id) { _kennwoerter.erase(schluessel(id)); }

}  // namespace ostrel
