// GIO's objects and asynchronous calls for coroutines.
#pragma once
#include <gio/gio.h>

#include <memory>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct GioLos {
  void operator()(void* objekt) const { g_object_unref(objekt); }
};
template <class T>
using Gio = std::unique_ptr<T, GioLos>;

// A GError to fill: `&fehler.e`.
struct GioFehler {
  GError* e = nullptr;
  GioFehler() = default;
  GioFehler(const GioFehler&) = delete;
  GioFehler& operator=(const GioFehler&) = delete;
  ~GioFehler() { g_clear_error(&e); }
  const char* text() const { return e ? e->message : "?"; }
};

// The same memory for GIO.
inline GBytes* gioBytes(const Bytes& bytes) {
  return g_bytes_new_with_free_func(
      bytes.data(), bytes.size(), [](gpointer halter) { delete static_cast<Bytes*>(halter); }, new Bytes(bytes));
}

using GioErgebnis = std::shared_ptr<GAsyncResult>;

// Awaits one call: `beginnen` starts it with the callback and the data that it is given.
template <class F>
Aufgabe<GioErgebnis> gioWarten(F beginnen) {
  const Signal<GioErgebnis> fertig;
  const GAsyncReadyCallback ruf = [](GObject*, GAsyncResult* ergebnis, gpointer daten) {
    const std::unique_ptr<Signal<GioErgebnis>> signal(static_cast<Signal<GioErgebnis>*>(daten));
    signal->setzen(GioErgebnis(G_ASYNC_RESULT(g_object_ref(ergebnis)), GioLos()));
  };
  beginnen(ruf, new Signal<GioErgebnis>(fertig));
  co_return co_await fertig;
}

}  // namespace ostrel
