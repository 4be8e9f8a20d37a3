#include "data/modell/text/summen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr int MEISTE_STELLEN = 4;

std::string ohne(const std::string& text, const char* zeichen) { return ersetzt(text, zeichen, ""); }

struct Ziffern {
  std::string ganz, bruch{};
};

// What the separators mean; nothing for dates and the like. Several integers: a list.
std::vector<Ziffern> gelesen(const std::string& z) {
  static const Muster tausenderPunkte(R"(^[1-9]\d{0,2}(\.\d{3})+$)"), tausenderKommas(R"(^[1-9]\d{0,2}(,\d{3}){2,}$)");
  const size_t punkt = z.rfind('.'), komma = z.rfind(',');
  const bool punkte = punkt != std::string::npos, kommas = komma != std::string::npos;
  const auto geteiltBei = [](const std::string& text, const char* zeichen) -> std::vector<Ziffern> {
    const auto teile = geteilt(text, zeichen);
    return teile.size() == 2 ? std::vector<Ziffern>{{teile[0], teile[1]}} : std::vector<Ziffern>();
  };
  if (punkte && kommas) return punkt > komma ? geteiltBei(ohne(z, ","), ".") : geteiltBei(ohne(z, "."), ",");
  if (punkte) return tausenderPunkte.suchen(zuUtf16(z)) ? std::vector<Ziffern>{{ohne(z, ".")}} : geteiltBei(z, ".");
  if (!kommas) return {{z}};
  if (tausenderKommas.suchen(zuUtf16(z))) return {{ohne(z, ",")}};
  if (auto bruch = geteiltBei(z, ","); !bruch.empty()) return bruch;
  std::vector<Ziffern> liste;
  for (std::string& teil : geteilt(z, ","))
    if (!teil.empty()) liste.push_back({std::move(teil)});
  return liste;
}

}  // namespace

double Zahlen::summe() const { return std::accumulate(werte.begin(), werte.end(), 0.0); }

Zahlen zahlenAusText(std::string_view text) {
  static const Muster zahl(R"([-−]?\d(?:[\d.,']*\d)?)");
  const std::u16string alles = zuUtf16(text);
  Zahlen aus;
  for (const MusterTreffer& t : zahl.alle(alles)) {
    std::string z = ohne(zuUtf8(alles.substr(t.von, t.bis - t.von)), "'");
    const bool negativ = !std::isdigit(static_cast<unsigned char>(z[0]));
    if (negativ) z.erase(0, z[0] == '-' ? 1 : std::string("−").size());
    bool erste = true;
    for (const Ziffern& d : gelesen(z)) {
      const auto wert = zahlLesen(d.ganz + "." + (d.bruch.empty() ? "0" : d.bruch));
      if (!wert) continue;
      aus.werte.push_back(negativ && erste ? -*wert : *wert);
      aus.stellen = std::max(aus.stellen, std::min(int(d.bruch.size()), MEISTE_STELLEN));
      erste = false;
    }
  }
  return aus;
}

std::string textImBereich(SeitenZeichen z, PdfRechteck bereich) {
  constexpr double luecke = 0.6;  // heights between two words
  const Lesart lesart(leseDrehung(z, {bereich}));
  z.rechtecke = lesart.hin(std::move(z.rechtecke));
  bereich = lesart.hin(bereich);
  std::u16string aus;
  const PdfRechteck* davor = nullptr;
  for (size_t i = 0; i < std::min(z.text.size(), z.rechtecke.size()); ++i) {
    const PdfRechteck& r = z.rechtecke[i];
    if (u_isUWhiteSpace(z.text[i]) || !bereich.enthaelt(r.mitte())) {
      if (!aus.empty()) aus += u' ';
      davor = nullptr;
      continue;
    }
    const bool getrennt = davor && (r.links - davor->rechts > luecke * std::max(r.hoehe(), davor->hoehe()) ||
                                    r.unten > davor->oben || r.oben < davor->unten);
    if (getrennt) aus += u' ';
    aus += z.text[i];
    davor = &r;
  }
  return verbunden(woerter(zuUtf8(aus)), " ");
}

std::string rechnerZahl(int stellen, double zahl) {
  std::string text = festText(std::fabs(zahl), stellen);
  const size_t punkt = std::min(text.find('.'), text.size());
  const std::string komma = Sprache::dezimalzeichen(), tausender = komma == "." ? "," : ".";
  std::string ganz = text.substr(0, punkt);
  for (size_t i = ganz.size(); i > 3;) ganz.insert(i -= 3, tausender);
  const bool null = text.find_first_not_of("0.") == std::string::npos;
  return (zahl < 0 && !null ? "-" : "") + ganz + (punkt < text.size() ? komma + text.substr(punkt + 1) : "");
}

std::string rechnerErgebnis(const Zahlen& z) {
  return tr("Summe: {0} ({1})", {rechnerZahl(z.stellen, z.summe()), tr("{0} Werte", {std::to_string(z.werte.size())})});
}

}  // namespace ostrel
