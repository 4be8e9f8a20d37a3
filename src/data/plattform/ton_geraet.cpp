/*
 * Records and plays sound through GStreamer pipelines whose far end is a stream in memory.
 * Building and ending a pipeline can block, so both run in the background, and `_werk` is set only
 * once the pipeline is playing. From then on nothing is pushed to the caller: pegel and spielt
 * empty the pipeline's message bus when asked and answer from the fields that lesen updates.
 */
#include "data/plattform/ton_geraet.h"

#include <gio/gio.h>
#include <gst/gst.h>

namespace ostrel {
namespace {

// Used both for the pipeline's format and for the WAV header; the two must agree or recordings
// play at the wrong speed.
constexpr int RATE = 16000;
constexpr GstClockTime GEDULD = 5 * GST_SECOND;

// GstMessage and GError are not GObjects and need their own release functions; other pointers fall
// to the void* overload.
struct Frei {
  void operator()(GstMessage* m) const { gst_message_unref(m); }
  void operator()(GError* f) const { g_error_free(f); }
  void operator()(void* o) const { g_object_unref(o); }
};
using Nachricht = std::unique_ptr<GstMessage, Frei>;
using Fehler = std::unique_ptr<GError, Frei>;

// Without a device, the system goes on with a silent one and only warns: that is a failure here.
Fehler fehlerAus(GstMessage* m) {
  GError* f = nullptr;
  if (GST_MESSAGE_TYPE(m) == GST_MESSAGE_ERROR) gst_message_parse_error(m, &f, nullptr);
  if (GST_MESSAGE_TYPE(m) == GST_MESSAGE_WARNING) gst_message_parse_warning(m, &f, nullptr);
  Fehler fehler(f);
  // Only warnings about resources, such as a device that cannot be opened, count as failures.
  const bool harmlos = GST_MESSAGE_TYPE(m) == GST_MESSAGE_WARNING && f && f->domain != GST_RESOURCE_ERROR;
  return harmlos ? nullptr : std::move(fehler);
}

[[noreturn]] void werfen(const GError& f) {
  if (g_error_matches(&f, GST_RESOURCE_ERROR, GST_RESOURCE_ERROR_NOT_AUTHORIZED)) throw TonVerboten(f.message);
  if (g_error_matches(&f, GST_PARSE_ERROR, GST_PARSE_ERROR_NO_SUCH_ELEMENT) ||
      g_error_matches(&f, GST_CORE_ERROR, GST_CORE_ERROR_MISSING_PLUGIN))
    throw TonFehlt(f.message);
  throw ZustandFehler(f.message);
}

}  // namespace

// A running pipeline with its bus and stream. The constructor either reaches the playing state or
// throws.
struct TonGeraet::Werk {
  std::unique_ptr<GstElement, Frei> kette;
  std::unique_ptr<GstBus, Frei> post;
  std::unique_ptr<GObject, Frei> strom;  // what is recorded, or what plays

  // For background tasks: devices may take their time.
  Werk(const std::string& aufbau, GObject* daten) : strom(daten) {
    GError* f = nullptr;
    // The temporary Fehler lives until the exception has been built, so the message is still valid
    // when it is read.
    if (!gst_init_check(nullptr, nullptr, &f)) throw TonFehlt(Fehler(f) ? f->message : "GStreamer");
    kette.reset(gst_parse_launch_full(aufbau.c_str(), nullptr, GST_PARSE_FLAG_FATAL_ERRORS, &f));
    if (const Fehler fehler(f); fehler) werfen(*fehler);
    post.reset(gst_element_get_bus(kette.get()));
    // Both pipeline descriptions must name their stream element "strom". The stream has to be set
    // before playing starts.
    const std::unique_ptr<GstElement, Frei> ende(gst_bin_get_by_name(GST_BIN(kette.get()), "strom"));
    g_object_set(ende.get(), "stream", daten, nullptr);
    gst_element_set_state(kette.get(), GST_STATE_PLAYING);
    const auto stand = gst_element_get_state(kette.get(), nullptr, nullptr, GEDULD);
    // Errors are looked for even when the state was reached, since a silent substitute device also
    // starts successfully.
    while (const Nachricht m{gst_bus_pop_filtered(post.get(), GstMessageType(GST_MESSAGE_ERROR | GST_MESSAGE_WARNING))})
      if (const Fehler fehler = fehlerAus(m.get())) {
        // A constructor that throws runs no destructor, so the pipeline must be stopped by hand
        // before it is released.
        aus();
        werfen(*fehler);
      }
    if (stand == GST_STATE_CHANGE_SUCCESS) return;
    aus();
    throw ZustandFehler("GStreamer");
  }
  Werk(const Werk&) = delete;
  ~Werk() { aus(); }

  void aus() const {
    if (kette) gst_element_set_state(kette.get(), GST_STATE_NULL);
  }
};

TonGeraet::~TonGeraet() { anhalten(); }

void TonGeraet::anhalten() {
  _spielt = false;
  // `_werk` is empty at once, while the lambda keeps the pipeline alive until it has stopped, even
  // beyond this object.
  if (_werk) inArbeiter([werk = std::exchange(_werk, nullptr)] { werk->aus(); });
}

Aufgabe<> TonGeraet::aufnehmen() {
  anhalten();
  _pegel = STILLE;
  _werk = co_await imHintergrund([quelle = tonQuelle] {
    // The level element reports every 120 ms; its interval is in nanoseconds.
    return std::make_shared<Werk>(
        quelle + " ! audioconvert ! audioresample ! audio/x-raw,format=S16LE,channels=1,rate=" + std::to_string(RATE) +
            " ! level interval=120000000 ! giostreamsink name=strom",
        G_OBJECT(g_memory_output_stream_new_resizable()));
  });
}

Aufgabe<std::optional<Bytes>> TonGeraet::beenden() {
  if (!_werk) co_return std::nullopt;
  // Call this only while recording, as the stream must be the one aufnehmen made. Emptying `_werk`
  // first keeps lesen from taking the end message that is awaited here.
  co_return co_await imHintergrund([werk = std::exchange(_werk, nullptr)]() -> std::optional<Bytes> {
    gst_element_send_event(werk->kette.get(), gst_event_new_eos());
    const Nachricht ende(
        gst_bus_timed_pop_filtered(werk->post.get(), GEDULD, GstMessageType(GST_MESSAGE_EOS | GST_MESSAGE_ERROR)));
    // Stopping comes before reading, so that the sink no longer writes to the buffer being copied.
    // After a timeout, what has arrived is still used.
    werk->aus();
    GMemoryOutputStream* strom = G_MEMORY_OUTPUT_STREAM(werk->strom.get());
    const std::string proben(static_cast<const char*>(g_memory_output_stream_get_data(strom)),
                             g_memory_output_stream_get_data_size(strom));
    if (proben.empty()) return std::nullopt;
    return wavSchreiben({.bits = 16, .kanaele = 1, .rate = RATE, .proben = Bytes(proben)});
  });
}

Aufgabe<> TonGeraet::abspielen(Bytes wav) {
  anhalten();
  _werk = co_await imHintergrund([senke = tonSenke, wav] {
    // The GBytes points into `wav` and keeps only a copy of it, so copies of Bytes must share
    // their memory.
    GBytes* daten = g_bytes_new_with_free_func(
        wav.data(), wav.size(), [](gpointer halter) { delete static_cast<Bytes*>(halter); }, new Bytes(wav));
    GInputStream* strom = g_memory_input_stream_new_from_bytes(daten);
    g_bytes_unref(daten);
    return std::make_shared<Werk>("giostreamsrc name=strom ! wavparse ! audioconvert ! audioresample ! " + senke,
                                  G_OBJECT(strom));
  });
  // Reached only if the start did not throw, so a failed start leaves spielt false.
  _spielt = true;
}

void TonGeraet::lesen() {
  while (_werk) {
    const Nachricht m(gst_bus_pop(_werk->post.get()));
    if (!m) return;
    const GstStructure* s = gst_message_get_structure(m.get());
    if (GST_MESSAGE_TYPE(m.get()) == GST_MESSAGE_EOS || GST_MESSAGE_TYPE(m.get()) == GST_MESSAGE_ERROR) {
      _spielt = false;
    } else if (s && gst_structure_has_name(s, "level")) {
      // One value per channel; the recording has just one. The lower bound turns minus infinity,
      // digital silence, into −160.
      const GValue* werte = gst_structure_get_value(s, "peak");
      const auto* liste = static_cast<const GValueArray*>(g_value_get_boxed(werte));
      _pegel = std::max(STILLE, g_value_get_double(liste->values));
    }
  }
}

double TonGeraet::pegel() {
  lesen();
  return _pegel;
}

bool TonGeraet::spielt() {
  lesen();
  return _spielt;
}

Dauer TonGeraet::ort() {
  gint64 ns = 0;
  if (!_werk || !gst_element_query_position(_werk->kette.get(), GST_FORMAT_TIME, &ns)) return {};
  // GStreamer counts in nanoseconds: 1.5 s arrive as 1,500,000,000 and become 1,500,000.
  return Dauer(ns / 1000);
}

}  // namespace ostrel
