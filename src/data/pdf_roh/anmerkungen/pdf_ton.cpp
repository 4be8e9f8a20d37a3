/*
 * Carries recordings between WAV files and the sample streams of PDF sound annotations. On the way
 * out, a placeholder's key picks a WAV file, which is parsed, compressed into a new stream object
 * and attached to the annotation. On the way in, the pages are walked in order, and each of the
 * application's sound notes yields a WAV file or an empty place. Both ways meet in Ton, whose
 * samples are laid out as in WAV.
 */
#include "data/pdf_roh/anmerkungen/pdf_ton.h"

#include <cmath>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "grund/json.h"

namespace ostrel {
namespace {

// PDF has the high byte of a sample first, WAV the low one.
std::string bytesGetauscht(std::string_view bytes) {
  // With an odd length the last byte has no partner and becomes zero; ausPdfTon cuts such a half
  // sample off afterwards.
  std::string aus(bytes.size(), '\0');
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
    aus[i] = bytes[i + 1];
    aus[i + 1] = bytes[i];
  }
  return aus;
}

int ganzeZahl(const PdfObjekte& roh, const PdfWert& wert, int sonst) {
  // The limits come before the conversion, because turning a double that int cannot hold into one
  // is undefined. Negative values stay negative down to -1, so the checks of the caller still
  // refuse them.
  return int(std::clamp(roh.zahl(wert).value_or(sonst), -1.0, 1e9));
}

// One of the application's sound notes. Those without a recording are still the placeholders that they began as.
bool istTonNotiz(const PdfObjekte& roh, const PdfWert& annotation) {
  // This key tells our notes from those of other programs, which may be /Sound annotations too.
  // The JSON is parsed only when neither the subtype nor /OstrelTon has settled it.
  if (!annotation.hat("/OstrelDaten")) return false;
  if (roh.wert(annotation, "/Subtype").istName("/Sound") || annotation.hat("/OstrelTon")) return true;
  const std::optional<Json> form = jsonLesen(roh.wert(annotation, "/OstrelDaten").text());
  return form && form->is_object() && form->value("art", Json()) == "ton";
}

std::optional<Bytes> aufnahme(const PdfObjekte& roh, const PdfWert& annotation) {
  // Each step runs only if the one before gave something, so a missing stream, unreadable data and
  // an unknown format all end as an empty result.
  const PdfWert strom = roh.wert(annotation, "/Sound");
  const std::optional<Bytes> daten = strom.istStrom() ? roh.stromDaten(strom, TON_GRENZE) : std::nullopt;
  const std::optional<Ton> ton = daten ? ausPdfTon(roh, strom, *daten) : std::nullopt;
  return ton ? std::optional(wavSchreiben(*ton)) : std::nullopt;
}

// WAV samples are signed with 16 bits and unsigned with 8, and /E says just that. No sample has to
// be recalculated; only the byte order of 16 bits changes.
PdfWert pdfTonStrom(const Ton& ton) {
  const std::string_view proben = ton.proben.text();
  return PdfWert::strom(PdfWert::dict({{"/Type", PdfWert::name("/Sound")},
                                       {"/R", int64_t(ton.rate)},
                                       {"/C", ton.kanaele},
                                       {"/B", ton.bits},
                                       {"/E", PdfWert::name(ton.bits == 16 ? "/Signed" : "/Raw")},
                                       {"/Filter", PdfWert::name("/FlateDecode")}}),
                        flateSchreiben(ton.bits == 16 ? bytesGetauscht(proben) : std::string(proben), 9));
}

}  // namespace

std::optional<Ton> ausPdfTon(const PdfObjekte& roh, const PdfWert& dict, const Bytes& daten) {
  const double rate = std::round(roh.zahl(dict["/R"]).value_or(0));
  // What is missing counts as one channel with 8 bits; a missing /R becomes 0 and is refused
  // below.
  const int kanaele = ganzeZahl(roh, dict["/C"], 1), bits = ganzeZahl(roh, dict["/B"], 8);
  const PdfWert art = roh.wert(dict, "/E");
  const bool vorzeichen = art.istName("/Signed");
  // Below 4e9 the rate fits into uint32_t, and 0xFFFF is the most that the channel field of a WAV
  // file can hold.
  if (!(rate > 0 && rate < 4e9) || kanaele < 1 || kanaele > 0xFFFF || (bits != 8 && bits != 16)) return {};
  // Without /E the samples count as /Raw. Other encodings would come out as noise.
  if (art.istName() && !vorzeichen && !art.istName("/Raw")) return {};

  // Swapping comes first, since the loop below expects the high byte at the end of each sample.
  // With 16 bits it starts at index 1: the bytes 81 7A without a sign become 7A 81 and then 7A 01.
  std::string proben = bits == 16 ? bytesGetauscht(daten.text()) : std::string(daten.text());
  // WAV samples are signed with 16 bits and unsigned with 8: turning the highest bit over makes one out of the other.
  if (vorzeichen != (bits == 16))
    for (size_t i = bits / 8 - 1; i < proben.size(); i += bits / 8) proben[i] = char(proben[i] ^ 0x80);
  // Only whole frames remain: two channels of 16 bits take 4 bytes, so 10 bytes shrink to 8.
  const size_t rahmen = size_t(kanaele) * (bits / 8);
  proben.resize(proben.size() / rahmen * rahmen);
  return Ton{.bits = bits, .kanaele = kanaele, .rate = uint32_t(rate), .proben = std::move(proben)};
}

SeitenToene ostrelToeneLesen(const PdfObjekte& roh) {
  SeitenToene aus;
  int seite = -1;
  for (const int n : roh.seitenNummern()) {
    // Counted for pages without annotations too, as the index is that of the page. A page gets an
    // entry in the result only once a sound note is found on it.
    ++seite;
    for (const PdfWert& eintrag : roh.array(roh.wert(roh.objekt(n), "/Annots")).liste()) {
      const PdfWert annotation = roh.dict(eintrag);
      if (istTonNotiz(roh, annotation)) aus[seite].push_back(aufnahme(roh, annotation));
    }
  }
  return aus;
}

void tonAnnotationenSchreiben(PdfRoh& roh, const std::map<std::string, Bytes>& toene) {
  if (toene.empty()) return;
  for (const int n : roh.mitSchluessel("/OstrelTon")) {
    PdfWert annotation = roh.objekt(n);
    const auto wav = toene.find(annotation["/OstrelTon"].text());
    const std::optional<Ton> ton = wav == toene.end() ? std::nullopt : wavLesen(wav->second);
    // An annotation whose key names no WAV file, or an unreadable one, stays a complete
    // placeholder.
    if (!ton) continue;
    annotation.entfernen("/OstrelTon");
    annotation.setzen("/Subtype", PdfWert::name("/Sound"));
    annotation.setzen("/Sound", PdfWert::verweis(roh.neu(pdfTonStrom(*ton))));
    annotation.setzen("/Name", PdfWert::name("/Speaker"));
    // The changed copy goes back under the same number, so the page's reference to it stays valid.
    roh.setzen(n, std::move(annotation));
  }
}

}  // namespace ostrel
