/*
 * Walks the chunks of a WAV file by hand, builds such files again and works out how long a
 * recording plays. What wavLesen lets through is PCM with 8 or 16 bits, at least one channel, a
 * rate above zero and whole frames. The other functions take a Ton as it is and check nothing, and
 * tonDauer divides by the rate and the frame size, so a Ton made elsewhere must keep the same
 * rules.
 */
#include "data/modell/anmerkungen/ton.h"

namespace ostrel {
namespace {

constexpr uint32_t PCM = 1, ERWEITERT = 0xFFFE;

// Little-endian: the last byte is taken first, so 2C 01 gives 1 << 8 | 0x2C = 300. The caller sees
// to it that the bytes exist.
uint32_t zahl(const Bytes& b, size_t ort, int bytes) {
  uint32_t wert = 0;
  for (int i = bytes; i-- > 0;) wert = wert << 8 | b[ort + i];
  return wert;
}

void anhaengen(std::string& aus, uint32_t wert, int bytes) {
  for (int i = 0; i < bytes; ++i) aus += char(wert >> (8 * i));
}

size_t rahmenBytes(const Ton& ton) { return size_t(ton.kanaele) * (ton.bits / 8); }

}  // namespace

std::optional<Ton> wavLesen(const Bytes& wav) {
  if (!wav.text().starts_with("RIFF") || wav.teil(8, 4).text() != "WAVE") return {};
  Ton ton;
  uint32_t format = 0;
  bool mitDaten = false;
  for (size_t ort = 12; ort + 8 <= wav.size();) {
    const std::string_view art = wav.teil(ort, 4).text();
    size_t laenge = zahl(wav, ort + 4, 4);
    ort += 8;
    // A recording that was never finished has no length yet.
    if (laenge == 0 || laenge > wav.size() - ort) laenge = wav.size() - ort;
    if (art == "fmt " && laenge >= 16) {
      format = zahl(wav, ort, 2);
      ton.kanaele = int(zahl(wav, ort + 2, 2));
      ton.rate = zahl(wav, ort + 4, 4);
      ton.bits = int(zahl(wav, ort + 14, 2));
      // The extended header holds the real format at offset 24, hence at least 26 bytes.
      if (format == ERWEITERT && laenge >= 26) format = zahl(wav, ort + 24, 2);
    } else if (art == "data") {
      ton.proben = wav.teil(ort, laenge);
      mitDaten = true;
    }
    // Chunks start at even offsets: one of 3 bytes takes up 4.
    ort += laenge + laenge % 2;
  }
  // Comes before the division below, which needs a frame size other than zero.
  if (format != PCM || !mitDaten || ton.kanaele < 1 || ton.rate < 1 || (ton.bits != 8 && ton.bits != 16)) return {};
  if (ton.proben.size() > TON_GRENZE) return {};
  // Drops a broken last frame: 1001 bytes in frames of 4 become 1000.
  ton.proben = ton.proben.teil(0, ton.proben.size() / rahmenBytes(ton) * rahmenBytes(ton));
  return ton;
}

Bytes wavSchreiben(const Ton& ton) {
  const uint32_t laenge = uint32_t(ton.proben.size()), rahmen = uint32_t(rahmenBytes(ton));
  std::string aus = "RIFF";
  aus.reserve(44 + laenge);
  // Counts what follows the first 8 bytes, so 44 - 8 = 36 of the header and the samples.
  anhaengen(aus, laenge + 36, 4);
  aus += "WAVEfmt ";
  anhaengen(aus, 16, 4);
  anhaengen(aus, PCM, 2);
  anhaengen(aus, ton.kanaele, 2);
  anhaengen(aus, ton.rate, 4);
  anhaengen(aus, rahmen * ton.rate, 4);
  anhaengen(aus, rahmen, 2);
  anhaengen(aus, ton.bits, 2);
  aus += "data";
  anhaengen(aus, laenge, 4);
  aus += ton.proben.text();
  return aus;
}

Dauer tonDauer(const Ton& ton) {
  return Dauer(ton.proben.size() * 1'000'000 / (uint64_t(ton.rate) * rahmenBytes(ton)));
}

std::optional<Dauer> wavDauer(const Bytes& wav) {
  const std::optional<Ton> ton = wavLesen(wav);
  return ton ? std::optional(tonDauer(*ton)) : std::nullopt;
}

// Cuts off parts of a second and has no hours: 3600 seconds give "60:00".
std::string dauerText(Dauer dauer) {
  const long long sekunden = std::chrono::duration_cast<std::chrono::seconds>(dauer).count();
  const std::string rest = std::to_string(sekunden % 60);
  return std::to_string(sekunden / 60) + (rest.size() < 2 ? ":0" : ":") + rest;
}

}  // namespace ostrel
