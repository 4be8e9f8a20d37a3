/*
 * Shows a searchable list of commands and hands back the id of the chosen one. Search text and
 * command texts pass through the same normalisation, then befehleFiltern keeps the matches and
 * ranks them. The dialog stores no result list: drawing, arrow keys and Enter each filter again
 * from the current text, and _vorn is merely a position in that outcome. It is therefore cleared
 * when the text changes and limited wherever it is used.
 */
#include "widgets/leisten/befehl_suche.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// Splits letters from their accents and drops the accents: "é" becomes "e" plus a mark, and "e"
// remains. If ICU has no normaliser to offer, the text comes back unchanged.
std::string ohneAkzente(const std::string& text) {
  UErrorCode fehler = U_ZERO_ERROR;
  const icu::Normalizer2* nfd = icu::Normalizer2::getNFDInstance(fehler);
  if (U_FAILURE(fehler)) return text;
  icu::UnicodeString zerlegt = nfd->normalize(icu::UnicodeString::fromUTF8(text), fehler), bleibt;
  // Steps by whole code points, so characters made of two UTF-16 units aren't torn apart.
  for (int32_t i = 0; i < zerlegt.length(); i = zerlegt.moveIndex32(i, 1))
    if (u_charType(zerlegt.char32At(i)) != U_NON_SPACING_MARK) bleibt.append(zerlegt.char32At(i));
  std::string aus;
  return bleibt.toUTF8String(aus);
}

// Case, accents and punctuation do not count; "ö" is also found as "oe".
std::string vereinheitlicht(const std::string& text) {
  // The order matters. Lower case comes first, as the table lists small letters only. Umlauts are
  // spelled out before accents go, or "ö" would end as "o" and never as "oe". "Öffnen…" thus
  // becomes "oeffnen ".
  std::string s = klein(text);
  for (const auto& [von, zu] : {std::pair{"ä", "ae"}, {"ö", "oe"}, {"ü", "ue"}, {"ß", "ss"}}) s = ersetzt(s, von, zu);
  s = ersetzt(ohneAkzente(s), "…", " ");
  // Looking at single bytes is fine in UTF-8, since ASCII signs don't occur inside longer
  // characters. The ellipsis is longer than a byte and had to be replaced before.
  std::replace_if(
      s.begin(), s.end(), [](char c) { return std::string_view("().,/+-").find(c) != std::string::npos; }, ' ');
  return s;
}

struct Eingaben {
  std::vector<BefehlZeile> befehle;
  Ausgang<std::string> aus;
};
class BefehlDialog : public ZustandMit<Eingaben> {
  TextSteuerung _suche;
  std::optional<int> _vorn;  // the row that Enter takes, once the arrow keys have chosen one
  Anker _vornOrt;

  void start() override {
    // A new text gives new rows, so a position chosen in the old list means nothing any more.
    _suche.hoeren([this] { neuBauen([&] { _vorn.reset(); }); });
  }

  // Tells whether the key was used. Other keys, keys with a modifier and an empty result return
  // false and stay with the input field.
  bool taste(const Taste& t) {
    const int schritt = t.mods                     ? 0
                        : t.wert == taste::unten   ? 1
                        : t.wert == taste::oben    ? -1
                        : t.wert == taste::bildAb  ? 8
                        : t.wert == taste::bildAuf ? -8
                                                   : 0;
    const int anzahl = int(befehleFiltern(ein().befehle, _suche.text()).size());
    if (!schritt || !anzahl) return false;
    // Without a search no row is marked, so Down goes from -1 to row 0 and page down to row 7.
    // With a search the first row is already marked, so Down goes to row 1. The clamp stops at
    // both ends instead of wrapping round.
    const int jetzt = _vorn.value_or(_suche.text().empty() ? -1 : 0);
    neuBauen([&] { _vorn = std::clamp(jetzt + schritt, 0, anzahl - 1); });
    // Scrolling has to wait for the redraw, because only then does the anchor sit on the new row.
    nachBild([ort = _vornOrt] { ort.zeigen(); });
    return true;
  }

  Knoten zeile(const BefehlZeile& b, bool vorn) {
    const std::string unter = b.hinweis.empty()  ? b.gruppe
                              : b.gruppe.empty() ? b.hinweis
                                                 : b.gruppe + "  ·  " + b.hinweis;
    Kinder dahinter;
    if (!b.kuerzel.empty()) dahinter.dazu(Text(kuerzelText(b.kuerzel)).klasse("blass klein").rand(0, 0, 10, 0));
    // The handler copies the id, since b belongs to a list that ends with bauen.
    return Kachel({.titel = b.titel,
                   .unter = unter,
                   .symbol = b.symbol,
                   .bei = [aus = ein().aus, id = b.id] { aus(id); },
                   .dahinter = std::move(dahinter),
                   .gewaehlt = vorn,
                   .dicht = true})
        .klasseWenn(vorn && _vorn, "vorn")  // screen readers tell it
        .als("befehl_" + b.id);
  }

  Knoten bauen() override {
    const auto gefunden = befehleFiltern(ein().befehle, _suche.text());
    Kinder zeilen;
    const int vorn = _vorn.value_or(_suche.text().empty() ? -1 : 0);
    for (int i = 0; i < int(gefunden.size()); ++i) {
      Knoten k = zeile(gefunden[size_t(i)], i == vorn);
      zeilen.dazu(i == vorn ? std::move(k).anker(_vornOrt) : std::move(k));
    }
    if (gefunden.empty()) zeilen.dazu(Text(tr("Kein Befehl gefunden")).klasse("blass").rand(12));
    return Spalte({Eingabe({.steuerung = _suche,
                            .platzhalter = tr("Befehl suchen, z. B. drehen, Wasserzeichen"),
                            .anfangsFokus = true,
                            .symbol = "suchen",
                            .beiEnter =
                                [this](std::string text) {
                                  const auto treffer = befehleFiltern(ein().befehle, text);
                                  // An index past the end falls back to the best hit: with _vorn
                                  // at 5 and two hits left, row 0 is taken. Enter with no search
                                  // and no chosen row takes the first command.
                                  const auto i = size_t(_vorn.value_or(0));  // of a moment ago, when typing goes fast
                                  if (!treffer.empty()) ein().aus(treffer[i < treffer.size() ? i : 0].id);
                                },
                            .tasten = [this](const Taste& t) { return taste(t); }})
                       .als("befehl_suchfeld"),
                   Rollen(Spalte(std::move(zeilen)), {.maxHoehe = 400}).als("befehle")},
                  8)
        .groesse(488, -1)
        .rand(16);
  }
};

}  // namespace

// Ranks hits in three groups and keeps the given order within each. For "drehen", a title that
// begins with it comes first, "Seite drehen" second, and a command that has the word only in its
// hint or group last. A search of nothing but punctuation has no words and returns everything.
std::vector<BefehlZeile> befehleFiltern(const std::vector<BefehlZeile>& befehle, const std::string& suche) {
  const auto gesucht = woerter(vereinheitlicht(suche));
  if (gesucht.empty()) return befehle;
  const auto enthaelt = [&](const std::string& text) {
    return std::all_of(gesucht.begin(), gesucht.end(), [&](const auto& w) { return text.find(w) != text.npos; });
  };
  std::vector<BefehlZeile> nachRang[3];
  for (const BefehlZeile& b : befehle) {
    const std::string titel = vereinheitlicht(b.titel);
    // The spaces keep a word from matching across the end of one text and the start of the next.
    if (!enthaelt(titel + " " + vereinheitlicht(b.hinweis) + " " + vereinheitlicht(b.gruppe))) continue;
    // The first group looks at the first word alone; the remaining words may come from hint or
    // group.
    nachRang[titel.starts_with(gesucht.front()) ? 0 : enthaelt(titel) ? 1 : 2].push_back(b);
  }
  for (int i : {1, 2}) nachRang[0].insert(nachRang[0].end(), nachRang[i].begin(), nachRang[i].end());
  return nachRang[0];
}

Aufgabe<std::optional<std::string>> befehlSuchen(std::vector<BefehlZeile> befehle) {
  return dialogZeigen<std::string>(
      [=](Ausgang<std::string> aus) {
        return teil<BefehlDialog>({befehle, aus});
      },
      {.breite = 520});
}

}  // namespace ostrel
