/*
 * Takes a typed address apart with GLib's URI parser and puts it together again; text without a
 * scheme gets the given one first, as the parser needs one.
 */
#include "data/netz/adresse.h"

#include <glib.h>

#include <memory>

#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

NetzAdresse NetzAdresse::lesen(std::string_view eingabe, std::string_view art) {
  std::string text = getrimmt(eingabe);
  if (text.find("://") == std::string::npos) text = std::string(art) + "://" + text;
  const std::unique_ptr<GUri, decltype(&g_uri_unref)> uri(g_uri_parse(text.c_str(), G_URI_FLAGS_ENCODED, nullptr),
                                                          g_uri_unref);
  const char* host = uri ? g_uri_get_host(uri.get()) : nullptr;
  if (!host || !*host || std::string_view(host).find_first_of(" \t\r\n") != std::string_view::npos)
    throw FormatFehler(tr("Ungültige Adresse"));
  // The path stays percent-encoded as typed and gets its query back; a fragment is dropped.
  const char* frage = g_uri_get_query(uri.get());
  return {.art = kleinAscii(g_uri_get_scheme(uri.get())),
          .host = host,
          .port = g_uri_get_port(uri.get()),
          .pfad = g_uri_get_path(uri.get()) + (frage ? std::string("?") + frage : "")};
}

std::string NetzAdresse::text() const {
  // A host with a colon is an IPv6 address and needs its brackets again, so that the port can be
  // told apart: "[::1]:631".
  const std::string name = host.find(':') == std::string::npos ? host : "[" + host + "]";
  return art + "://" + name + (port < 0 ? "" : ":" + std::to_string(port)) + pfad;
}

}  // namespace ostrel
