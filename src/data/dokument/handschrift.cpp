#include "data/dokument/handschrift.h"

#include <algorithm>
#include <iterator>

#include "engine/pdfium.h"

namespace ostrel {
namespace {

// The lines to sign on are text fields in recognised forms.
bool zumUnterschreiben(const FormFeld& f) { return f.typ == FeldTyp::unterschrift || f.typ == FeldTyp::text; }
bool zumAusfuellen(const FormFeld& f) {
  using enum FeldTyp;
  return f.typ == text || f.typ == datum || f.typ == menue || f.typ == liste || f.istAuswahl();
}

// Letters are higher than a small box, and long words end beyond their field.
bool stehtIn(const FormFeld& feld, const PdfRechteck& text) {
  constexpr double RAND = 2;
  const PdfRechteck platz = feld.rechteck.erweitert(RAND);
  return platz.enthaelt(text.mitte()) ||
         (platz.enthaelt({text.links, text.mitte().y}) && platz.enthaelt({text.links + text.hoehe(), text.mitte().y}));
}

// A name is written higher than its line. Pictures of a whole letterhead lie under the form.
bool liegtAuf(const FormFeld& feld, const Anmerkung& schrift) {
  const PdfRechteck r = schrift.rahmen(), &platz = feld.rechteck, deckt = gemeinsam(platz, r);
  const auto laenge = [](const PdfRechteck& x) { return std::max(x.breite(), x.hoehe()); };
  return !deckt.leer() && deckt.flaeche() > std::min(platz.flaeche(), r.flaeche()) / 2 &&
         (schrift.art == AnmerkungsArt::unterschrift ||
          (laenge(r) < 2 * laenge(platz) &&
           std::min(r.breite(), r.hoehe()) < std::min(platz.breite(), platz.hoehe()) + laenge(platz) / 2));
}

}  // namespace

std::vector<AnmerkungPtr> handschriftIn(const SeitenEintrag& seite, const FormFeld& feld) {
  std::vector<AnmerkungPtr> aus;
  std::ranges::copy_if(seite.anmerkungen, std::back_inserter(aus), [&](const AnmerkungPtr& a) {
    if (a->art == AnmerkungsArt::text || a->art == AnmerkungsArt::textkasten)
      return zumAusfuellen(feld) && stehtIn(feld, a->umriss());
    return zumUnterschreiben(feld) && (a->art == AnmerkungsArt::unterschrift || a->art == AnmerkungsArt::bild) &&
           liegtAuf(feld, *a);
  });
  return aus;
}

std::vector<FremdeAnmerkungPtr> fremdeTexteIn(const SeitenEintrag& seite, const FormFeld& feld) {
  std::vector<FremdeAnmerkungPtr> aus;
  std::ranges::copy_if(seite.fremde, std::back_inserter(aus), [&](const FremdeAnmerkungPtr& f) {
    return f->typ == FPDF_ANNOT_FREETEXT && !f->entfernt && !f->versteckt && zumAusfuellen(feld) &&
           stehtIn(feld, f->rechteck);
  });
  return aus;
}

std::set<int> danebenUnterschrieben(const SeitenListe& seiten) {
  std::set<int> aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const SeitenEintrag& seite = *seiten[i];
    const auto inFeld = [&](const AnmerkungPtr& a) {
      return std::ranges::any_of(seite.felder,
                                 [&](const FormFeldPtr& f) { return zumUnterschreiben(*f) && liegtAuf(*f, *a); });
    };
    if (!seite.felder.empty() && std::ranges::any_of(seite.anmerkungen, [&](const AnmerkungPtr& a) {
          return a->art == AnmerkungsArt::unterschrift && !inFeld(a);
        }))
      aus.insert(int(i));
  }
  return aus;
}

bool vonHand(const SeitenEintrag& seite, const FormFeld& feld) {
  return !handschriftIn(seite, feld).empty() || !fremdeTexteIn(seite, feld).empty();
}

}  // namespace ostrel
