#include "widgets/anmerkungsebene/seitentext_schreiben.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "data/modell/text/absatz.h"
#include "data/modell/text/text_einrasten.h"
#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "data/seiteninhalt/text/zeilenkarte.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "grund/wort.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/schreibfeld.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr double RAND = 3;  // pixels around the lines
constexpr int LEISTE_HOEHE = 34, KNOPF = 30;
constexpr Farbe VORSCHAU = 0xFF4CAF50;
constexpr std::array<double, 20> GROESSEN{4, 5, 6, 7, 8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 32, 36, 48, 60, 72};
constexpr std::array<Farbe, 5> FARBEN{0xFF000000, 0xFFD32F2F, 0xFF1565C0, 0xFF2E7D32, 0xFF757575};
constexpr std::array<std::pair<const char*, std::string_view>, 4> SCHREIBWEISEN{
    {{"gross", trSpaeter("GROSSBUCHSTABEN")},
     {"klein", trSpaeter("kleinbuchstaben")},
     {"satz", trSpaeter("Satzanfang groß")},
     {"woerter", trSpaeter("Wörter Groß")}}};
struct Lagenknopf {
  TextAusrichtung wert;
  const char* id;
  const char* symbol;
  std::string_view titel;
};
constexpr std::array<Lagenknopf, 4> LAGEN{
    {{TextAusrichtung::links, "links", "linksbuendig", trSpaeter("Linksbündig")},
     {TextAusrichtung::zentriert, "zentriert", "zentriert", trSpaeter("Zentriert")},
     {TextAusrichtung::rechts, "rechts", "rechtsbuendig", trSpaeter("Rechtsbündig")},
     {TextAusrichtung::block, "block", "blocksatz", trSpaeter("Blocksatz")}}};

std::vector<TextZeile> zeilenVon(const TextObjektInfo& info) {
  return info.absatz ? *info.absatz : std::vector<TextZeile>{{info.rahmen, info.text}};
}

double faktorVon(TextAusrichtung a) {
  return a == TextAusrichtung::zentriert ? 0.5 : a == TextAusrichtung::rechts ? 1 : 0;
}

}  // namespace

// ---------------------------------------------------------------- the text and what is chosen for it

Seitentext::Seitentext(int64_t seite, TextObjektInfo i)
    : kennung(seite), info(std::move(i)), inhalt(info.bearbeitungsText()), ausrichtung(erkannt()) {}

TextAusrichtung Seitentext::erkannt() const { return info.absatz ? info.ausrichtung : TextAusrichtung::links; }

TextAenderung Seitentext::alsAenderung() const {
  const SchriftStil stil(info.schrift);
  const auto anders = [](const auto& wert, auto vorher) {
    return wert && *wert != vorher ? wert : std::decay_t<decltype(wert)>();
  };
  const bool absatzweise = info.absatz.has_value();
  const AbsatzWerte werte = absatzweise ? absatz : AbsatzWerte();
  TextAenderung a{.einzugLinks = werte.links,
                  .einzugRechts = werte.rechts,
                  .einzugErsteZeile = werte.erste,
                  .abstandDavor = werte.davor,
                  .silbentrennung = absatzweise && silbentrennung,
                  .zeilenabstand = werte.zeilenabstand,
                  .fett = anders(fett, stil.fett),
                  .kursiv = anders(kursiv, stil.kursiv),
                  .unterstrichen = unterstrichen,
                  .durchgestrichen = durchgestrichen,
                  .zeilen = info.absatz,
                  .rechteck = info.rahmen,
                  .alt = info.bearbeitungsText(),
                  .neu = ohneLeerraumAmEnde(inhalt),
                  .hinterWort = hinterWort,
                  .vorWort = vorWort,
                  .groesse = anders(groesse, info.groesse),
                  .farbe = farbe};
  if (absatzweise && ausrichtung != TextAusrichtung::links) a.ausrichtung = ausrichtung;
  a.eingaben = eingegeben(eingaben, zuUtf32(ohneMarken(inhalt)), zuUtf32(a.neuText()), inhalt.size());
  return a;
}

std::optional<TextAenderung> Seitentext::aenderung() const {
  TextAenderung a = alsAenderung();
  // Whoever has deleted all of it does not find it in the saved file.
  if (getrimmt(a.neuText()).empty()) return TextAenderung{.zeilen = a.zeilen, .rechteck = a.rechteck, .alt = a.alt};
  const bool format = a.groesse || a.farbe || a.fett || a.kursiv || unterstrichen || durchgestrichen ||
                      ausrichtung != erkannt() || a.mitEinzug() || a.zeilenabstand;
  if (!format && a.neu == ohneLeerraumAmEnde(a.alt)) return std::nullopt;
  return a;
}

// ---------------------------------------------------------------- opening and ending

SeitentextTeil::SeitentextTeil(AnmerkungsEbene& e) : EingabeTeil(e), _griff(std::make_shared<SchreibGriff>()) {}

void SeitentextTeil::schreiben(int seite, Seitentext t, std::optional<PdfPunkt> punkt, bool wort) {
  _vorschau = false;
  auto [klar, bereiche] = markenLesen(t.inhalt);
  _t = std::move(t);
  _bereiche = std::move(bereiche);
  _zuletzt = _gesehen = klar;
  if (_t.eingaben.empty())  // the dialog may have changed it
    _t.eingaben = eingegeben({}, zuUtf32(_t.info.bearbeitungsText()), zuUtf32(klar), klar.size());
  _eingaben = {{klar, _t.eingaben}};
  _punkt = punkt;
  _wortGewaehlt = wort;
  _beginn = Schleife::instanz().jetzt();
  _ausweichen.beginnen(ebene.editor, seite);
  _unten = 0;
  oeffnen(seite, klar);
  auswaehlenDann(punkt, wort);
}

std::optional<size_t> SeitentextTeil::stelleBei(PdfPunkt punkt) const {
  return _aufrecht ? EingabeTeil::stelleBei(punkt) : stelleAufSeite(punkt);
}

// The byte at a point of the page, where the field does not lie on the text.
size_t SeitentextTeil::stelleAufSeite(PdfPunkt punkt) const {
  const TextObjektInfo& info = _t.info;
  const std::u32string lauf = zuUtf32(info.bearbeitungsText());
  const Zeilenkarte karte(zeilenVon(info), lauf);
  if (!karte.passt() || info.grundlinien.size() != zeilenVon(info).size()) return info.bearbeitungsText().size();
  const double oben = linkslaeufig(lauf) ? -0.3 : 0.3;  // from the baseline to the middle of the letters
  size_t zeile = 0;
  double naechste = 1e9, anteil = 0;
  for (size_t i = 0; i < info.grundlinien.size(); ++i) {
    const auto& [anfang, ende] = info.grundlinien[i];
    const PdfPunkt weg = punkt - anfang, linie = ende - anfang;
    const double lang = std::max(abstand(anfang, ende), 1.0);
    const double daneben = std::fabs((linie.x * weg.y - linie.y * weg.x) / lang - oben * info.groesse);
    if (daneben >= naechste) continue;
    naechste = daneben, zeile = i;
    anteil = (linie.x * weg.x + linie.y * weg.y) / (lang * lang);
  }
  const size_t von = karte.anfang(zeile), bis = karte.anfang(zeile + 1);
  const SchriftStil stil(info.schrift);
  const auto breite = [&](size_t stelle) {
    return gemalteBreite(zuUtf8(std::u32string_view(lauf).substr(von, stelle - von)), format(stil.fett, stil.kursiv));
  };
  size_t stelle = von;
  while (stelle + 1 < bis && breite(stelle + 1) <= anteil * breite(bis - 1)) ++stelle;
  return zuUtf8(std::u32string_view(lauf).substr(0, stelle)).size();
}

void SeitentextTeil::wortMarkieren(PdfPunkt punkt) {
  if (!offen()) return;
  _wortGewaehlt = true;
  nachBild([ich = weak_from_this(), this, punkt] {
    if (!ich.lock() || !offen()) return;
    auswaehlenBei(punkt, true);
    fokus.nehmen();
  });
}

// The second click of a double click that opened the field selects the word.
void SeitentextTeil::klickImFeld() {
  constexpr double gleich = 600;
  if (_wortGewaehlt || !offen() || !_punkt || Schleife::instanz().jetzt() - _beginn > gleich) return;
  _wortGewaehlt = true;
  if (!_aufrecht) return auswaehlenBei(*_punkt, true);
  const auto [von, bis] = text.auswahl();
  if (von != bis) return;
  if (const auto w = wortGrenzen(text.text(), von)) text.auswaehlen(w->first, w->second);
}

Seitentext SeitentextTeil::jetzt() const {
  Seitentext t = _t;
  t.inhalt = mitMarken(text.text(),
                       text.text() == _zuletzt ? _bereiche : bereicheNachziehen(_zuletzt, text.text(), _bereiche));
  t.hinterWort = hinterWort();
  t.vorWort = vorWort();
  t.eingaben = eingaben();
  return t;
}

// Who takes back a deletion has the old words again, not new ones that say the same.
Texteingaben SeitentextTeil::eingaben() const {
  const std::string& neu = text.text();
  const Texteingaben& bisher = _eingaben.at(_gesehen);
  if (neu == _gesehen) return bisher;
  const Texteingaben aus = eingegeben(bisher, zuUtf32(_gesehen), zuUtf32(neu), zuUtf32(neu.substr(0, cursor())).size());
  const auto ersetzt = [](const Texteingaben& alle) {
    size_t zeichen = 0;
    for (const Texteingabe& e : alle) zeichen += e.bis - e.von;
    return zeichen;
  };
  const auto frueher = _eingaben.find(neu);
  return frueher != _eingaben.end() && ersetzt(frueher->second) < ersetzt(aus) ? frueher->second : aus;
}

// Whether the cursor stands behind the only new words, and they behind the blank that was typed before them.
bool SeitentextTeil::hinterWort() const {
  const std::string &neu = text.text(), &alt = _t.info.bearbeitungsText();
  const size_t hier = cursor();
  if (neu.size() <= alt.size() || hier < neu.size() - alt.size()) return false;
  const size_t von = hier - (neu.size() - alt.size());
  return neu[von] == ' ' && neu[hier - 1] != ' ' && alt.starts_with(neu.substr(0, von)) &&
         alt.ends_with(neu.substr(hier));
}

// Whether the cursor stands behind an old word that was typed again behind the only new ones: "Dr. Weber" over "Weber".
bool SeitentextTeil::vorWort() const {
  const std::string &neu = text.text(), &alt = _t.info.bearbeitungsText();
  const size_t hier = cursor(), leer = hier > 0 ? neu.find_last_of(" \n", hier - 1) : neu.npos;
  if (neu.size() <= alt.size() || leer == neu.npos || leer + 1 < neu.size() - alt.size() || leer + 1 == hier)
    return false;
  const size_t von = leer + 1 - (neu.size() - alt.size());
  return neu[leer] == ' ' && (von == 0 || neu[von - 1] == ' ') && alt.starts_with(neu.substr(0, von)) &&
         alt.ends_with(neu.substr(leer + 1));
}

void SeitentextTeil::fertig(int, std::string) {
  _t = jetzt();
  const auto aenderung = _t.aenderung();
  _vorschau = aenderung.has_value();
  if (!_vorschau) _ausweichen.enden();
  if (beiEnde) beiEnde(_t, aenderung);
}

void SeitentextTeil::merken(int, std::string) {
  const Seitentext t = jetzt();
  if (beiMerken) beiMerken(t, t.aenderung());
}

void SeitentextTeil::verworfen() {
  _ausweichen.enden();
  if (beiEnde) beiEnde(_t, std::nullopt);
}

void SeitentextTeil::vorschauWeg() {
  if (!offen()) _ausweichen.enden();
  if (std::exchange(_vorschau, false) && ebene.editor->gezeigt()) ebene.neu();
}

bool SeitentextTeil::zeigtAuf(const SeitenAnsicht& s) const {
  return offen() ? s.index == seite() : _vorschau && s.index == ebene.editor->seiteMit(_t.kennung);
}

void SeitentextTeil::platzFragen() {
  constexpr int pause = 120;
  if (std::exchange(_fragt, true)) return;
  Schleife::instanz().in(pause, [ich = weak_from_this(), this] {
    if (!ich.lock()) return;
    _fragt = false;
    const auto zeilen = offen() && _griff->zeilen ? _griff->zeilen() : std::vector<SchreibZeile>();
    if (zeilen.empty() || std::fabs(zeilen.back().grundlinie - _unten) < 1) return;
    _unten = zeilen.back().grundlinie;
    _ausweichen.fragen(jetzt().aenderung());
  });
}

bool SeitentextTeil::tastenDazu(const Taste& t) {
  if (t.ist("Strg+H") && _t.info.absatz) {
    starten(absatzBearbeiten(), shared_from_this());
    return true;
  }
  if (!t.ist("Strg+Enter")) return platzTaste(t);
  beenden();
  return true;
}

// ---------------------------------------------------------------- format

bool SeitentextTeil::fett() const { return _t.fett.value_or(SchriftStil(_t.info.schrift).fett); }
bool SeitentextTeil::kursiv() const { return _t.kursiv.value_or(SchriftStil(_t.info.schrift).kursiv); }

void SeitentextTeil::nachziehen() {
  if (text.text() == _zuletzt) return;
  _bereiche = bereicheNachziehen(_zuletzt, text.text(), _bereiche);
  _zuletzt = text.text();
}

// The selection, or the run of letters around the cursor.
void SeitentextTeil::lageUmschaltenFuer(TextLage lage) {
  nachziehen();
  auto [von, bis] = text.auswahl();
  const std::string& s = text.text();
  if (von == bis) {
    while (von > 0 && s[von - 1] != ' ' && s[von - 1] != '\n') --von;
    while (bis < s.size() && s[bis] != ' ' && s[bis] != '\n') ++bis;
  }
  if (von == bis) return;
  _bereiche =
      lageUmschalten(_bereiche, int(utf16BeiByte(s, von)), int(utf16BeiByte(s, bis)), lage, int(utf16Laenge(s)));
}

void SeitentextTeil::schreibweiseSetzen(const std::string& art) {
  nachziehen();
  auto [von, bis] = text.auswahl();
  if (von == bis) von = 0, bis = text.text().size();
  const SeitenZeichen* seitentext = ebene.zeichenDa(seite());
  const std::string alt = text.text().substr(von, bis - von),
                    neu = schreibweiseAendern(alt, art, seitentext ? seitentext->text : std::u16string());
  const TextBereiche vorher = _bereiche;
  text.auswaehlen(von, bis);
  text.einfuegen(neu);
  text.auswaehlen(von, von + neu.size());
  nachziehen();
  if (utf16Laenge(alt) == utf16Laenge(neu)) _bereiche = vorher;
}

void SeitentextTeil::groesseSchritt(bool groesser) {
  constexpr double gleich = 0.05;
  const double jetzt = _t.groesse.value_or(_t.info.groesse);
  if (groesser) {
    const auto neu = std::find_if(GROESSEN.begin(), GROESSEN.end(), [&](double g) { return g > jetzt + gleich; });
    if (neu != GROESSEN.end()) _t.groesse = *neu;
  } else {
    const auto neu = std::find_if(GROESSEN.rbegin(), GROESSEN.rend(), [&](double g) { return g < jetzt - gleich; });
    if (neu != GROESSEN.rend()) _t.groesse = *neu;
  }
}

void SeitentextTeil::formatEntfernen() {
  _t.fett.reset(), _t.kursiv.reset(), _t.farbe.reset(), _t.groesse.reset();
  _t.unterstrichen = _t.durchgestrichen = false;
  _t.ausrichtung = _t.erkannt();
  _t.absatz = {};
  _bereiche.clear();
}

Aufgabe<> SeitentextTeil::absatzBearbeiten() {
  if (!offen() || std::exchange(_modal, true)) co_return;
  const auto neu = co_await absatzDialog(_t.absatz);
  _modal = false;
  if (!offen()) co_return;
  if (neu) _t.absatz = *neu;
  fokus.nehmen();
  ebene.neu();
}

Aufgabe<> SeitentextTeil::schreibweiseMenue() {
  if (!offen() || std::exchange(_modal, true)) co_return;
  ebene.zeichenDa(seite());  // which tell the language
  std::vector<MenueZeile> zeilen;
  for (const auto& [id, titel] : SCHREIBWEISEN)
    zeilen.push_back({.id = std::string("text_seite_schreibweise_") + id, .text = tr(titel)});
  const auto wahl = co_await menueZeigen(_schreibweiseKnopf, std::move(zeilen));
  _modal = false;
  if (!offen()) co_return;
  if (wahl) befehl(wahl->substr(wahl->rfind('_') + 1));
  fokus.nehmen();
}

void SeitentextTeil::befehl(const std::string& id) {
  if (!offen()) return;
  if (id == "ok") return beenden();
  if (id == "abbrechen") return beenden(true);
  if (id == "absatz") return starten(absatzBearbeiten(), shared_from_this());
  if (id == "schreibweise") return starten(schreibweiseMenue(), shared_from_this());
  if (id == "mehr") {
    const Seitentext t = jetzt();
    const auto ende = std::exchange(beiEnde, nullptr);
    beenden(true);
    beiEnde = ende;
    if (beiDialog) beiDialog(t);
    return;
  }
  nachziehen();
  if (id == "fett") _t.fett = !fett();
  if (id == "kursiv") _t.kursiv = !kursiv();
  if (id == "unter") _t.unterstrichen = !_t.unterstrichen;
  if (id == "durch") _t.durchgestrichen = !_t.durchgestrichen;
  if (id == "hoch") lageUmschaltenFuer(TextLage::hoch);
  if (id == "tief") lageUmschaltenFuer(TextLage::tief);
  if (id == "groesser" || id == "kleiner") groesseSchritt(id == "groesser");
  if (id == "silben") _t.silbentrennung = !_t.silbentrennung;
  if (id == "format_weg") formatEntfernen();
  for (const auto& [art, titel] : SCHREIBWEISEN)
    if (id == art) schreibweiseSetzen(id);
  for (const Lagenknopf& l : LAGEN)
    if (id == l.id) _t.ausrichtung = l.wert;
  for (const Farbe f : FARBEN)
    if (id == "farbe_" + std::to_string(f)) _t.farbe = f;
  ebene.neu();
}

// ---------------------------------------------------------------- on the page

// The page's own font when the system has it, else one that runs like it.
std::string SeitentextTeil::schrift(double pixel, bool fett, bool kursiv) const {
  return SchriftStil(_t.info.schrift).familie + ", " + genaueSchrift(format(fett, kursiv), std::max(4.0, pixel));
}

TextFormat SeitentextTeil::format(bool fett, bool kursiv) const {
  TextFormat f{.fett = fett, .kursiv = kursiv};
  if (_t.info.art == SchriftStil::Art::serif) f.schrift = TextSchrift::times;
  if (_t.info.art == SchriftStil::Art::mono) f.schrift = TextSchrift::courier;
  return f;
}

// A line of its own that is centred or ends at an edge keeps its middle or its end while it grows.
double SeitentextTeil::einzelneLage() const { return _t.info.absatz ? 0 : faktorVon(_t.info.ausrichtung); }

// The room that it needs for that, in pixels.
double SeitentextTeil::zuwachs(double breite) const {
  if (einzelneLage() == 0) return 0;
  const std::string& alt = _t.info.text;
  const SchriftStil stil(_t.info.schrift);
  const double vorher = gemalteBreite(alt, format(stil.fett, stil.kursiv)) * _t.info.groesse;
  const double jetzt = gemalteBreite(text.text(), format(fett(), kursiv())) * _t.groesse.value_or(_t.info.groesse);
  if (vorher <= 0 || (jetzt == vorher && text.text() == alt)) return 0;
  return 1.1 * std::max(0.0, jetzt / vorher - 1) * breite + 2 * breite / double(alt.size());
}

namespace {
constexpr double SEITENRAND = 0.1;  // of the page, at most: a line that grows breaks there, as it will be saved

// By how much a line that is centred or ends at an edge can grow before it breaks.
double platzDaneben(const Rechteck& r, double seite, double lage) {
  const double rechts = seite - r.x - r.b, rand = SEITENRAND * seite;
  return std::max(0.0, lage < 1 ? 2 * (std::min(r.x, rechts) - rand) : r.x - std::min(rechts, rand));
}
}  // namespace

// Nobody could read it on white paper.
static bool zuHell(uint32_t farbe) {
  constexpr uint32_t GRENZE = 3 * 200;  // red, green and blue
  return (farbe >> 16 & 255) + (farbe >> 8 & 255) + (farbe & 255) > GRENZE;
}

// Where each line lies below the field, whose corner is that of `rahmen`.
SchreibfeldArt SeitentextTeil::satz(const SeitenAnsicht& s, const Rechteck& rahmen) {
  const TextObjektInfo& info = _t.info;
  const std::vector<TextZeile> zeilen = zeilenVon(info);
  const SchriftStil stil(info.schrift);
  const double groesse = _t.groesse.value_or(info.groesse), mass = info.groesse > 0 ? groesse / info.groesse : 1;
  SchreibfeldArt f;
  f.schriftVorher = schrift(info.groesse * s.faktor, stil.fett, stil.kursiv);
  f.schrift = schrift(groesse * s.faktor, fett(), kursiv());
  f.farbe = _t.farbe.value_or(info.farbe) | 0xFF000000;
  f.unterstrichen = _t.unterstrichen;
  f.durchgestrichen = _t.durchgestrichen;
  f.vorlage = info.bearbeitungsText();
  f.breite = rahmen.b;  // it grows with the text: the next cell can be read and clicked

  const std::u32string lauf = zuUtf32(f.vorlage);
  const Zeilenkarte karte(zeilen, lauf);
  const bool vonRechts = f.beginntRechts = linkslaeufig(lauf);
  f.vonRechts = linkslaeufigDanach(lauf, zuUtf32(text.text()));
  bool aufrecht = karte.passt() && info.grundlinien.size() == zeilen.size();
  for (size_t i = 0; aufrecht && i < zeilen.size(); ++i) {
    const Punkt a = zuBildschirm(info.grundlinien[i].anfang, s), b = zuBildschirm(info.grundlinien[i].ende, s);
    const double dx = vonRechts ? a.x - b.x : b.x - a.x;
    aufrecht = dx >= -1 && std::fabs(b.y - a.y) <= std::max(1.0, 0.02 * dx);
    // A single glyph does not tell its direction; the page does.
    if (dx < 1 && zeilen.size() == 1) aufrecht = aufrecht && drehung(s) == 0;
    if (!aufrecht) break;
    const auto byte = [&](size_t n) { return zuUtf8(std::u32string_view(lauf).substr(0, n)).size(); };
    size_t ende = i + 1 < zeilen.size() ? karte.anfang(i + 1) : lauf.size();
    while (ende > karte.anfang(i) && lauf[ende - 1] <= ' ') --ende;
    f.zeilen.push_back({.von = i == 0 ? 0 : byte(karte.anfang(i)),
                        .bis = byte(ende),
                        .links = std::min(a.x, b.x) - rahmen.x,
                        .grundlinie = a.y - rahmen.y,
                        .weite = std::fabs(b.x - a.x),
                        .strich = karte.getrennt(i)});
  }
  _aufrecht = aufrecht;
  if (aufrecht) f.hoehe = rahmen.h;  // a shorter text still hides the old one
  const double zeile = 1.2 * info.groesse * s.faktor;
  double breiteste = 0;
  for (const Grundlinie& g : info.grundlinien)
    breiteste = std::max(breiteste, (abstand(g.anfang, g.ende) + info.groesse) * s.faktor);
  if (!aufrecht) {  // text that runs another way in this view is written upright beside its corner
    f.breite = std::max(80.0, breiteste + 2 * RAND);
    f.zeilen = {{.bis = f.vorlage.size(), .links = RAND, .grundlinie = RAND + 0.95 * info.groesse * s.faktor}};
    f.zeilenBleiben = false;
  }
  f.abstand = f.zeilen.size() > 1
                  ? (f.zeilen.back().grundlinie - f.zeilen.front().grundlinie) / double(f.zeilen.size() - 1)
                  : zeile;
  f.unten = std::max(0.3 * zeile, aufrecht ? rahmen.h - f.zeilen.back().grundlinie : 0);
  if (info.absatz) {
    double links = f.zeilen.back().links, rechts = 0;
    const bool eingezogen = !vonRechts && faktorVon(_t.ausrichtung) == 0;  // the first line may be
    for (size_t i = eingezogen ? 1 : 0; i < f.zeilen.size(); ++i) links = std::min(links, f.zeilen[i].links);
    for (const TextZeile& z : zeilen) {
      const Rechteck r = zuBildschirm(z.rechteck, s);
      rechts = std::max(rechts, r.x + r.b - rahmen.x);
    }
    f.links = links;
    f.rechts = (aufrecht ? rechts : RAND + breiteste) + 0.5 * s.faktor;
    f.ausrichtung = faktorVon(_t.ausrichtung);
    f.block = _t.ausrichtung == TextAusrichtung::block;
  } else if (aufrecht && zuwachs(rahmen.b) > 0) {
    f.links = RAND;
    f.rechts = rahmen.b - RAND;
    f.ausrichtung = einzelneLage();
  } else if (aufrecht && !vonRechts) {
    f.links = f.zeilen.front().links;
    f.rechts = std::max(rahmen.b, s.rechteck.b - rahmen.x - std::min(rahmen.x, SEITENRAND * s.rechteck.b));
  }

  const AbsatzWerte& w = _t.absatz;
  const bool gleich = mass == 1 && fett() == stil.fett && kursiv() == stil.kursiv && _t.ausrichtung == _t.erkannt() &&
                      w == AbsatzWerte() && _bereiche.empty();
  if (!gleich) f.zeilenBleiben = false;
  f.abstand = w.zeilenabstand ? *w.zeilenabstand * groesse * s.faktor : f.abstand * mass;
  f.zeilen.front().grundlinie += std::max(0.0, w.davor) * s.faktor;
  f.zeilen.front().links += std::max(0.0, w.links) * s.faktor;
  f.links += std::max(0.0, w.links) * s.faktor;
  if (f.rechts > 0) f.rechts -= std::max(0.0, w.rechts) * s.faktor;
  return f;
}

Knoten SeitentextTeil::leiste() {
  Kinder k;
  const auto knopf = [&](const std::string& id, const char* symbol, std::string hinweis, bool an = false) {
    return SymbolKnopf({.symbol = symbol,
                        .hinweis = std::move(hinweis),
                        .bei = [this, id] { befehl(id); },
                        .gewaehlt = an,
                        .groesse = 18})
        .klasse("klein")
        .groesse(KNOPF, KNOPF)
        .als("text_seite_" + id);
  };
  const auto luecke = [&] { k.dazu(Abstand(8)); };
  k.dazu(knopf("fett", "fett", tr("Fett"), fett()));
  k.dazu(knopf("kursiv", "kursiv", tr("Kursiv"), kursiv()));
  k.dazu(knopf("unter", "unterstrichen", tr("Unterstrichen"), _t.unterstrichen));
  k.dazu(knopf("durch", "durchstreichen", tr("Durchgestrichen"), _t.durchgestrichen));
  k.dazu(knopf("hoch", "hochgestellt", tr("Hochgestellt")));
  k.dazu(knopf("tief", "tiefgestellt", tr("Tiefgestellt")));
  k.dazu(knopf("schreibweise", "schreibweise", tr("Groß-/Kleinschreibung")).anker(_schreibweiseKnopf));
  k.dazu(knopf("groesser", "text_groesser", tr("Schrift größer")));
  k.dazu(knopf("kleiner", "text_kleiner", tr("Schrift kleiner")));
  if (_t.info.absatz) {
    luecke();
    for (const Lagenknopf& l : LAGEN) k.dazu(knopf(l.id, l.symbol, tr(l.titel), _t.ausrichtung == l.wert));
    k.dazu(knopf("absatz", "einzug_mehr", mitKuerzel(tr("Absatz …"), "H"), _t.absatz != AbsatzWerte()));
    k.dazu(knopf("silben", "aufteilen", tr("Silbentrennung"), _t.silbentrennung));
  }
  luecke();
  for (const Farbe f : FARBEN)
    k.dazu(FarbPunkt({.farbe = f,
                      .ausgewaehlt = _t.farbe == f,
                      .beiTippen = [this, f] { befehl("farbe_" + std::to_string(f)); },
                      .groesse = 18,
                      .fokussierbar = false})
               .rand(2, 0)
               .als("text_seite_farbe_" + std::to_string(f)));
  k.dazu(knopf("format_weg", "formatierung_entfernen", tr("Formatierung entfernen")));
  luecke();
  k.dazu(knopf("mehr", "mehr_waagrecht", tr("Mehr … (Schrift, Größe, Zeilenabstand)")));
  k.dazu(knopf("ok", "haken", tr("Übernehmen (Esc)")));
  k.dazu(knopf("abbrechen", "schliessen", tr("Verwerfen")));
  return knopfreihe(std::move(k));
}

Kinder SeitentextTeil::bauen(const SeitenAnsicht& s) {
  if (!zeigtAuf(s)) return {};
  const bool schreibt = offen();
  nachziehen();
  Rechteck r = zuBildschirm(_t.info.rahmen, s);
  double rechts = r.x + r.b, unten = r.y + r.h;
  for (const TextZeile& z : zeilenVon(_t.info)) {
    const Rechteck q = zuBildschirm(z.rechteck, s);
    r.x = std::min(r.x, q.x), r.y = std::min(r.y, q.y);
    rechts = std::max(rechts, q.x + q.b), unten = std::max(unten, q.y + q.h);
  }
  r = {std::floor(r.x - RAND), std::floor(r.y - RAND), std::ceil(rechts - r.x + 2 * RAND + 1),
       std::ceil(unten - r.y + 2 * RAND + 1)};
  double textLinks = r.x;
  const double mehr = std::min(zuwachs(r.b), platzDaneben(r, s.rechteck.b, einzelneLage()));
  r.x -= mehr * einzelneLage();
  r.b += mehr;
  SchreibfeldArt feld = satz(s, r);
  if (!_aufrecht) {  // wide where the text is high
    r.x = textLinks = std::clamp(r.x, 0.0, std::max(0.0, s.rechteck.b - feld.breite));
    r.y = std::clamp(r.y, 0.0, std::max(0.0, s.rechteck.h - (double(_t.info.grundlinien.size()) + 1) * feld.abstand));
  }
  feld.steuerung = text;
  feld.nurLesen = !schreibt;
  for (const TextBereich& b : _bereiche)
    feld.laeufe.push_back(
        {byteBeiUtf16(text.text(), size_t(b.von)), byteBeiUtf16(text.text(), size_t(b.bis)), b.lage == TextLage::hoch});
  if (schreibt) {
    const FeldArt eingabe = this->feld();
    feld.fokus = eingabe.fokus;
    feld.tasten = eingabe.tasten;
    feld.griff = _griff;
    feld.beiKlick = [this] { klickImFeld(); };
    feld.beiCursor = [this](Rechteck r) { cursorZeigen(r); };
    feld.beiAenderung = [this, vonRechts = feld.vonRechts](const std::string& jetzt) {
      _eingaben.insert_or_assign(text.text(), eingaben());
      _gesehen = text.text();
      platzFragen();
      const bool gewendet = vonRechts != linkslaeufigDanach(zuUtf32(_t.info.bearbeitungsText()), zuUtf32(jetzt));
      if (!_bereiche.empty() || einzelneLage() > 0 || gewendet) ebene.neu();
    };
    feld.menue = [this] {
      std::vector<MenueZeile> zeilen{{.trenner = true}};
      if (_t.info.absatz) zeilen.push_back({.id = "absatz", .text = tr("Absatz …"), .kuerzel = "Strg+H"});
      zeilen.push_back({.id = "hoch", .text = tr("Hochgestellt")});
      zeilen.push_back({.id = "tief", .text = tr("Tiefgestellt")});
      for (const auto& [id, titel] : SCHREIBWEISEN) zeilen.push_back({.id = id, .text = tr(titel)});
      if (_t.info.absatz) zeilen.push_back({.id = "silben", .text = tr("Silbentrennung"), .haken = _t.silbentrennung});
      zeilen.push_back({.id = "format_weg", .text = tr("Formatierung entfernen")});
      return zeilen;
    };
    feld.beiMenue = [this](std::string id) { befehl(id); };
  }
  const bool hell = zuHell(feld.farbe);
  Kinder aus;
  aus.dazu(Schichten({Schreibfeld(std::move(feld)).vorlesen(tr("Text bearbeiten")).als("text_auf_seite_bearbeiten"),
                      feldRahmen(schreibt ? FELD_RAHMEN : VORSCHAU).als("rahmen")})
               .klasse(hell ? "papier dunkel" : "papier")
               .als(schreibt ? "text_seite" : "text_seite_vorschau")
               .platz({.links = r.x, .oben = r.y}));
  if (!schreibt) return aus;

  constexpr double mindestens = 160;
  const Punkt bei = leistenort(s, {textLinks, r.y, r.b, r.h}, _t.info.absatz ? 760 : 560, LEISTE_HOEHE);
  const double frei = ebene.editor->betrachter.breite() - s.rechteck.x - bei.x - 8;
  aus.dazu(Begrenzt(Rollen(leiste(), {.waagrecht = true, .leiste = false}), int(std::max(frei, mindestens)))
               .klasse("erhoben rahmen schatten")
               .als("text_seite_leiste")
               .platz({.links = bei.x, .oben = bei.y, .hoehe = LEISTE_HOEHE}));
  return aus;
}

}  // namespace ostrel
