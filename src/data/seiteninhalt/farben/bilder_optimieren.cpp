// Makes a file smaller: pictures finer than needed are scaled down, and all are stored as JPEG where that pays.
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/bilder/jpeg.h"
#include "data/seiteninhalt/farben/bild_proben.h"
#include "data/seiteninhalt/farben/bild_umwandeln.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "grund/nebenher.h"

namespace ostrel {

namespace {

constexpr size_t KLEINSTES = 16384;  // bytes; below, there is nothing to gain

struct Auftrag {
  int nummer = 0;
  int breite = 0, hoehe = 0;  // pixels to store
  bool kleiner = false;       // fewer than it has
};

std::vector<std::string> filter(const PdfObjekte& roh, const PdfWert& bild) {
  const PdfWert f = roh.wert(bild, "/Filter");
  std::vector<std::string> namen;
  if (f.istName()) namen.push_back(f.name());
  for (const PdfWert& w : f.liste()) namen.push_back(roh.aufloesen(w).name());
  return namen;
}
bool hat(const std::vector<std::string>& namen, std::initializer_list<const char*> welche) {
  return std::ranges::any_of(welche, [&](const char* n) { return std::ranges::find(namen, n) != namen.end(); });
}

// Partly transparent, judged by a grid of samples of its mask.
bool durchscheinend(const PdfObjekte& roh, const PdfWert& bild, Bildgeduld& geduld) {
  if (!roh.aufloesen(bild["/Mask"]).istNull() || roh.wert(bild, "/SMaskInData").ganz(0) > 0) return true;
  if (roh.aufloesen(bild["/SMask"]).istNull()) return false;
  const auto maske = bildPunkte(roh, bild["/SMask"], geduld);
  if (!maske) return true;
  const int sx = std::max(1, maske->breite / 64), sy = std::max(1, maske->hoehe / 64);
  for (int y = 0; y < maske->hoehe; y += sy)
    for (int x = 0; x < maske->breite; x += sx)
      if (maske->zeile(y)[x * maske->kanaele] < 250) return true;
  return false;
}

// What to do with a picture that is drawn like this; nothing when it stays.
std::optional<Auftrag> auftragFuer(const PdfObjekte& roh, const Malobjekt& o, const BildOptimierung& optionen,
                                   Bildgeduld& geduld) {
  const PdfWert bild = roh.aufloesen(o.objekt);
  if (bild.stromAnsicht()->daten.size() < KLEINSTES || roh.wert(bild, "/ImageMask").wahr()) return {};
  const int breite = int(roh.wert(bild, "/Width").ganz(0)), hoehe = int(roh.wert(bild, "/Height").ganz(0));
  if (breite < 8 || hoehe < 8 || roh.wert(bild, "/BitsPerComponent").ganz(8) <= 1) return {};
  const std::vector<std::string> namen = filter(roh, bild);
  if (hat(namen, {"/JBIG2Decode", "/CCITTFaxDecode", "/CCF"})) return {};
  const double b = std::hypot(o.matrix.a, o.matrix.b), h = std::hypot(o.matrix.c, o.matrix.d);  // points
  if (b < 1 || h < 1) return {};
  const double dpi = std::min(breite / b, hoehe / h) * 72;
  const bool kleiner = dpi > 1.2 * optionen.dpi;
  if (!kleiner && (!optionen.farbe || hat(namen, {"/DCTDecode", "/DCT"}))) return {};
  if (durchscheinend(roh, bild, geduld)) return {};
  const auto neu = [&](int pixel) {
    return kleiner ? std::max(1, int(std::lround(optionen.dpi / dpi * pixel))) : pixel;
  };
  return Auftrag{o.objekt.verweis(), neu(breite), neu(hoehe), kleiner};
}

// Samples in the colours that they have in the file: what is printed with black ink or a spot colour alone stays so,
// and a logo goes on matching the ground on which it lies.
struct Proben {
  Bildpunkte punkte{};
  PdfWert raum{}, decode{};
};

std::optional<Proben> eigeneProben(const PdfObjekte& roh, const PdfWert& bild) {
  if (farbraumName(roh, bild) == "/Indexed") return {};
  const auto p = bildProben(roh, bild, nullptr);
  if (!p || p->bits != 8 || (p->anteile != 1 && p->anteile != 3 && p->anteile != 4)) return {};
  return Proben{{p->breite, p->hoehe, p->anteile, {p->daten.begin(), p->daten.end()}},
                p->dict["/ColorSpace"],
                p->dict["/Decode"]};
}

// PDFium turns everything into RGB: that is right only for what was made for screens.
bool fuerBildschirme(const PdfObjekte& roh, const PdfWert& bild) {
  std::string name = farbraumName(roh, bild);
  if (name == "/Indexed") {
    PdfWert grund = PdfWert::dict();
    grund.setzen("/ColorSpace", roh.wert(bild, "/ColorSpace")[1]);
    name = farbraumName(roh, grund);
  }
  return name == "/DeviceRGB" || name == "/CalRGB" || name == "/DeviceGray" || name == "/CalGray";
}

std::optional<PdfWert> verkleinert(const PdfWert& bild, const Proben& proben, const Auftrag& a, int qualitaet) {
  const Bildpunkte neu = a.kleiner ? gemittelt(proben.punkte, a.breite, a.hoehe) : proben.punkte;
  const Bytes jpeg = jpegAusFarben(neu, qualitaet);
  if (double(jpeg.size()) > double(bild.stromAnsicht()->daten.size()) * (a.kleiner ? 0.9 : 0.5)) return {};
  PdfWert dict = bild.stromDict();
  for (const char* k : {"/DecodeParms", "/Length", "/Decode", "/SMask", "/Alternates"}) dict.entfernen(k);
  dict.setzen("/Width", neu.breite);
  dict.setzen("/Height", neu.hoehe);
  dict.setzen("/BitsPerComponent", 8);
  dict.setzen("/ColorSpace", proben.raum);
  if (!proben.decode.istNull()) dict.setzen("/Decode", proben.decode);
  dict.setzen("/Filter", PdfWert::name("/DCTDecode"));
  return PdfWert::strom(std::move(dict), jpeg);
}

void zaehlen(const Inhaltsstrom& strom, std::unordered_map<int, int>& gemalt) {
  for (const Malobjekt& o : strom.objekte) {
    if (o.art == Malart::bild && o.objekt.verweis() != 0) ++gemalt[o.objekt.verweis()];
    if (o.kinder) zaehlen(*o.kinder, gemalt);
  }
}

}  // namespace

// Only pictures that are drawn once: in another place, more pixels may be needed.
OptimierErgebnis bilderOptimieren(InhaltLauf& lauf, const BildOptimierung& optionen) {
  PdfRoh& roh = lauf.roh();
  std::unordered_map<int, int> gemalt;
  std::map<int, Auftrag> auftraege;
  Bildgeduld geduld;
  for (int i = 0; i < lauf.seitenzahl(); ++i) {
    const Inhaltsseite s = lauf.seite(i);
    zaehlen(*s.strom, gemalt);
    for (const Malobjekt& o : s.strom->objekte)
      if (o.art == Malart::bild && o.objekt.verweis() != 0 && !auftraege.contains(o.objekt.verweis()))
        if (const auto a = auftragFuer(roh, o, optionen, geduld)) auftraege[a->nummer] = *a;
  }

  std::mutex schloss;
  std::map<int, PdfWert> neue;
  {
    Nebenher nebenher;
    for (const auto& [nummer, a] : auftraege) {
      if (gemalt[nummer] > 1) continue;
      const PdfWert bild = roh.objekt(nummer);
      std::optional<Proben> proben = eigeneProben(roh, bild);
      if (!proben && fuerBildschirme(roh, bild))
        if (auto punkte = bildPunkte(roh, bild, geduld)) {
          const PdfWert raum = PdfWert::name(punkte->kanaele == 1 ? "/DeviceGray" : "/DeviceRGB");
          proben = Proben{std::move(*punkte), raum, {}};
        }
      if (!proben) continue;  // it could not keep its colours
      nebenher.dazu([&, nummer = nummer, a = a, bild, proben = std::move(*proben)] {
        if (auto neu = verkleinert(bild, proben, a, optionen.qualitaet)) {
          const std::lock_guard wache(schloss);
          neue[nummer] = std::move(*neu);
        }
      });
    }
    nebenher.warten();
  }
  OptimierErgebnis aus;
  for (auto& [nummer, strom] : neue) {
    ++aus.bilder;
    aus.gespart +=
        int64_t(roh.objekt(nummer).stromAnsicht()->daten.size()) - int64_t(strom.stromAnsicht()->daten.size());
    roh.setzen(nummer, std::move(strom));
  }
  return aus;
}

}  // namespace ostrel
