#include "data/modell/formular/feld_satz.h"

#include <unicode/brkiter.h>
#include <unicode/ubidi.h>

#include <algorithm>
#include <memory>

#include "data/modell/formular/formular_rechnen.h"
#include "grund/betrag.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr double KLEINSTE = 4;                                    // automatic size goes down to this font size
constexpr double GROESSEN[] = {12, 10, 9, 8, 7, 6, 5, KLEINSTE};  // several lines take the first that lets them all in
constexpr double EINTRAGSHOEHE = 1.15;                            // of a list, at font size 1

double automatischeGroesse(double feldhoehe) { return std::clamp(0.65 * feldhoehe, KLEINSTE, 12.0); }

// The text stands beside a broad frame, not on it.
double textrand(const FormFeld& feld, double breite) {
  const double rahmen = feld.rahmenart == "ohne" ? 0 : feld.rahmenbreite;
  return std::min(std::max(FELDTEXT_RAND, rahmen + 1), breite / 12);
}

// Where a line may end: after blanks, hyphens and slashes, and between the letters of scripts without blanks. What is
// too wide alone is cut where it must be; nothing is added.
class Umbruch {
 public:
  Umbruch(const TextFormat& format, double groesse, double breite)
      : _format(format), _groesse(groesse), _breite(breite) {}

  std::vector<std::string> zeilen(const std::string& text) {
    for (const std::string& absatz : geteilt(text, "\n")) umbrechen(zuUtf16(absatz));
    return std::move(_aus);
  }

 private:
  bool passt(std::u16string_view text) const {
    const size_t ende = text.find_last_not_of(u' ') + 1;
    return _format.textBreite(zuUtf8(text.substr(0, ende))) * _groesse <= _breite;
  }

  size_t soVielePassen(std::u16string_view text) const {
    size_t n = 1;
    while (n < text.size() && passt(text.substr(0, n + 1))) ++n;
    if (n < text.size() && text[n] >= 0xDC00 && text[n] < 0xE000) n = n > 1 ? n - 1 : n + 1;  // no half characters
    return n;
  }

  void umbrechen(const std::u16string& text) {
    UErrorCode fehler = U_ZERO_ERROR;
    const std::unique_ptr<icu::BreakIterator> stellen(
        icu::BreakIterator::createLineInstance(icu::Locale::getRoot(), fehler));
    const icu::UnicodeString alles(text.data(), int32_t(text.size()));
    if (U_SUCCESS(fehler)) stellen->setText(alles);
    const std::u16string_view t = text;
    size_t anfang = 0, bis = 0;
    const auto zeile = [&](size_t ende) {
      _aus.push_back(zuUtf8(t.substr(anfang, ende - anfang)));
      anfang = bis = ende;
    };
    while (bis < t.size()) {
      const int32_t naechste = U_SUCCESS(fehler) ? stellen->following(int32_t(bis)) : icu::BreakIterator::DONE;
      const size_t ende = naechste == icu::BreakIterator::DONE ? t.size() : size_t(naechste);
      if (passt(t.substr(anfang, ende - anfang))) {
        bis = ende;
      } else if (bis > anfang) {
        zeile(bis);
      } else {
        zeile(anfang + soVielePassen(t.substr(anfang, ende - anfang)));
      }
    }
    if (bis > anfang || text.empty()) zeile(t.size());
  }

  const TextFormat _format;
  const double _groesse, _breite;
  std::vector<std::string> _aus;
};

// The letters as they stand from left to right: Hebrew and Arabic ones begin at the other end.
std::u32string wieGesehen(const std::string& text) {
  const std::u16string t = zuUtf16(text);
  std::u16string aus(t.size(), u'\0');
  UErrorCode fehler = U_ZERO_ERROR;
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
  ubidi_setPara(bidi.get(), t.data(), int32_t(t.size()), UBIDI_DEFAULT_LTR, nullptr, &fehler);
  ubidi_writeReordered(bidi.get(), aus.data(), int32_t(aus.size()), UBIDI_DO_MIRRORING, &fehler);
  return zuUtf32(zuUtf8(U_SUCCESS(fehler) ? aus : t));
}

class Satz {
 public:
  Satz(const FormFeld& feld, double breite, double hoehe)
      : _feld(feld), _breite(breite), _hoehe(hoehe), _rand(textrand(feld, breite)) {
    _vorlage.format = feld.textFormat();
    _vorlage.farbe = feld.schriftfarbe.value_or(0xFF000000);
    _vorlage.achsen = {{1, 0}, {0, -1}};
    _vorlage.einpassen = true;  // a font of the system may run wider
  }

  Feldbild setzen() {
    const std::string text = gezeigterWert(_feld);
    if (_feld.typ == FeldTyp::liste) {
      eintraege();
    } else if (text.empty() || _breite <= 0 || _hoehe <= 0) {
      return {};
    } else if (_feld.zellen() > 0) {
      zellen(text);
    } else if (_feld.mehrzeilig && !_feld.kennwort) {
      absaetze(text);
    } else {
      zeile(text);
    }
    return std::move(_aus);
  }

 private:
  double platz() const { return _breite - 2 * _rand; }
  double ausrichtung() const { return _feld.typ == FeldTyp::schaltflaeche ? 0.5 : _feld.ausrichtung * 0.5; }

  void dazu(std::string text, double groesse, double x, double oben, double platz, double ausrichtung) {
    SatzZeile z = _vorlage;
    z.text = std::move(text);
    z.groesse = groesse;
    z.anfang = {x, _hoehe - oben};
    z.platz = platz;
    z.ausrichtung = ausrichtung;
    _aus.zeilen.push_back(std::move(z));
  }

  // What is too long gets smaller. Beyond that its beginning shows; but half a number would be another one.
  void zeile(const std::string& text) {
    double groesse = _feld.schriftgroesse > 0 ? _feld.schriftgroesse : automatischeGroesse(_hoehe);
    const double breite = _vorlage.format.textBreite(text);
    if (breite * groesse > platz()) groesse = std::min(groesse, std::max(KLEINSTE, platz() / breite));
    const bool zuLang = breite * groesse > 1.3 * platz() && !betragLesen(text);
    _vorlage.einpassen = !zuLang;
    dazu(text, groesse, _rand, grundlinieEinzeilig(_hoehe, groesse), platz(), zuLang ? 0 : ausrichtung());
  }

  // As on one line, what does not fit in the size that the field asks for gets smaller.
  void absaetze(const std::string& text) {
    const double eigene = _feld.schriftgroesse;
    double groesse = 0;
    std::vector<std::string> zeilen;
    const auto passt = [&](double neue, double platzHoch) {
      zeilen = Umbruch(_vorlage.format, groesse = neue, platz()).zeilen(text);
      return double(zeilen.size()) * groesse <= platzHoch;
    };
    if (eigene <= 0 || !passt(eigene, _hoehe - _rand))
      for (const double g : GROESSEN)
        if ((eigene <= 0 || g < eigene) && passt(g, _hoehe - 2 * _rand)) break;
    double oben = grundlinieMehrzeilig(_rand, groesse);
    for (std::string& z : zeilen) {
      if (oben - groesse > _hoehe) break;
      if (!z.empty()) dazu(std::move(z), groesse, _rand, oben, platz(), ausrichtung());
      oben += groesse;
    }
    absatzweiseRichten(_aus.zeilen, text);
  }

  // One letter to a cell; the alignment says which cells stay empty.
  void zellen(const std::string& text) {
    const std::u32string zeichen = wieGesehen(text);
    const int anzahl = _feld.zellen(), frei = std::max(0, anzahl - int(zeichen.size()));
    const double breite = _breite / anzahl;
    const double groesse =
        _feld.schriftgroesse > 0 ? _feld.schriftgroesse : std::min(automatischeGroesse(_hoehe), breite);
    double x = breite * (frei * _feld.ausrichtung / 2);
    _vorlage.einpassen = false;
    for (const char32_t c : zeichen) {
      dazu(zeichenUtf8(c), groesse, x, grundlinieEinzeilig(_hoehe, groesse), breite, 0.5);
      x += breite;
    }
  }

  // The first chosen one is always in sight.
  void eintraege() {
    const double groesse = _feld.schriftgroesse > 0 ? _feld.schriftgroesse : LISTENSCHRIFT,
                 hoehe = EINTRAGSHOEHE * groesse;
    const long anzahl = long(_feld.optionen.size()), zeilen = std::max(1L, long((_hoehe - _rand) / hoehe));
    long erste = 0;
    while (erste < anzahl && !_feld.gewaehlt(size_t(erste))) ++erste;
    double oben = _rand;
    for (long i = erste < anzahl ? std::max(0L, erste + 1 - zeilen) : 0; i < anzahl && oben + hoehe <= _hoehe; ++i) {
      if (_feld.gewaehlt(size_t(i)))
        _aus.gewaehlt.push_back({_rand, _hoehe - oben - hoehe, _breite - _rand, _hoehe - oben});
      dazu(_feld.optionen[size_t(i)], groesse, _rand, oben + 0.95 * groesse, platz(), 0);
      oben += hoehe;
    }
  }

  const FormFeld& _feld;
  const double _breite, _hoehe, _rand;
  SatzZeile _vorlage;
  Feldbild _aus;
};

}  // namespace

Feldbild feldbild(const FormFeld& feld, double breite, double hoehe) { return Satz(feld, breite, hoehe).setzen(); }

bool textZuLang(const FormFeld& feld, double breite, double hoehe) {
  if (feld.typ != FeldTyp::text || feld.zellen() > 0) return false;
  return std::ranges::any_of(feldbild(feld, breite, hoehe).zeilen, [](const SatzZeile& z) {
    return z.anfang.y < 0 || (!z.einpassen && z.format.textBreite(z.text) * z.groesse > z.platz);
  });
}

}  // namespace ostrel
