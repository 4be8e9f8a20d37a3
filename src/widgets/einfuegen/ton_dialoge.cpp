/*
 * Records or picks a sound for a note, and plays an existing one. Both dialogs own a device and
 * follow it with a timer that sets itself again every `TAKT_MS` while there is something to show.
 * Device calls are awaited, so the code after them first checks whether the dialog is still shown
 * and, where sound may just have started, stops the device if not. Errors become a sentence in
 * `_meldung` below the controls.
 */
#include "widgets/einfuegen/ton_dialoge.h"

#include <algorithm>

#include "app/datei_dialoge.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/protokoll.h"
#include "data/plattform/ton_geraet.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

constexpr int TAKT_MS = 100;
constexpr int LAENGSTE_MINUTEN = 5;
// 50 << 20 is 52,428,800 bytes, the 50 MB of the message in `dateiNehmen`.
constexpr size_t GROESSTE_DATEI = 50 << 20;

Knoten fehlerzeile(const std::string& text) {
  // Without a text it gives an empty node, so the callers can put it in place without asking.
  return text.empty() ? Knoten() : Text(text, {.umbruch = true}).klasse("fehler").als("ton_meldung");
}

// Starts to play; answers what went wrong.
Aufgabe<std::string> wiedergeben(TonGeraet& geraet, Bytes wav) {
  // Turns exceptions into a text: an empty answer means that playing has begun, and both dialogs
  // derive their playing state from that.
  try {
    co_await geraet.abspielen(std::move(wav));
    co_return std::string();
  } catch (const TonFehlt&) {
    co_return tr("Wiedergabe ist auf diesem System nicht verfügbar.");
  } catch (...) {
    co_return tr("Wiedergabe nicht möglich: {0}", {fehlerText()});
  }
}

// ---------------------------------------------------------------- recording

enum class Stand { bereit, nimmtAuf, fertig };

struct AufnahmeEingaben {
  Ausgang<TonNotiz> aus;
};
// Moves from `bereit` through `nimmtAuf` to `fertig`; a chosen file leads to `fertig` directly.
// `_wartet` keeps a second start or stop out while the device has not yet answered the first.
class AufnahmeDialog : public ZustandMit<AufnahmeEingaben> {
  TonGeraet _geraet;
  TextSteuerung _text;
  Stand _stand = Stand::bereit;
  // The start is in seconds of the loop's clock, the level a share from 0 to 1 for the bar.
  double _beginn = 0, _pegel = 0;
  // Has a value exactly while `_stand` is `fertig`; the button that accepts the recording relies
  // on it.
  std::optional<Bytes> _wav;
  std::string _meldung;
  bool _hoert = false, _wartet = false;  // `_wartet`: for the device
  int _uhr = 0;

  void ende() override {
    // The waiting timer holds `this`, so it has to go before the dialog does.
    Schleife::instanz().weg(_uhr);
    _geraet.anhalten();
  }

  // From seconds to whole milliseconds: 1.5 s gives 1500.
  Dauer vergangen() const { return Dauer(static_cast<int64_t>((Schleife::instanz().jetzt() - _beginn) * 1000)); }

  void takt() {
    // Drops a tick that is still waiting, so that there is one chain of ticks however often this
    // is called.
    Schleife::instanz().weg(_uhr);
    _uhr = Schleife::instanz().in(TAKT_MS, [this] {
      // At five minutes, 300,000 ms, the recording is ended as if by the button, and no further
      // tick is set.
      if (_stand == Stand::nimmtAuf && vergangen() >= std::chrono::minutes(LAENGSTE_MINUTEN)) return starten(beenden());
      neuBauen([&] {
        // Maps -50 to 0, -25 to 0.5 and 0 to 1; what lies beyond is clamped.
        if (_stand == Stand::nimmtAuf) _pegel = std::clamp((_geraet.pegel() + 50) / 50, 0.0, 1.0);
        // Can only fall here: it notices that the sound has run to its end, and the chain of ticks
        // stops with it.
        _hoert = _hoert && _geraet.spielt();
      });
      if (_stand == Stand::nimmtAuf || _hoert) takt();
    });
  }

  Aufgabe<> aufnehmen() {
    if (_wartet) co_return;
    neuBauen([&] {
      _meldung.clear();
      _hoert = false;
      _wartet = true;
    });
    std::string meldung;
    try {
      co_await _geraet.aufnehmen();
    } catch (const TonVerboten&) {
      meldung = tr("Kein Zugriff auf das Mikrofon. Bitte in den Einstellungen des Geräts erlauben.");
    } catch (const TonFehlt&) {
      meldung = tr("Tonaufnahme ist auf diesem System nicht verfügbar.");
    } catch (...) {
      meldung = tr("Aufnahme nicht möglich: {0}", {fehlerText()});
    }
    // `ende` may have run before the device began to record, so its stop came too early and is
    // repeated here.
    if (!gezeigt()) co_return _geraet.anhalten();
    neuBauen([&] {
      _wartet = false;
      _meldung = meldung;
      // Leaves only the change, not the method. After a failure state and sound stay as they were,
      // so an earlier recording can still be used.
      if (!meldung.empty()) return;
      _stand = Stand::nimmtAuf;
      _wav.reset();
      // Taken after the device has answered, so waiting for permission does not count as recording
      // time.
      _beginn = Schleife::instanz().jetzt();
      _pegel = 0;
    });
    if (meldung.empty()) takt();
  }

  Aufgabe<> beenden() {
    // Both the button and the time limit lead here; the second call while the first is waiting
    // does nothing.
    if (_stand != Stand::nimmtAuf || _wartet) co_return;
    _wartet = true;
    Schleife::instanz().weg(_uhr);
    std::optional<Bytes> wav;
    std::string meldung;
    try {
      wav = co_await _geraet.beenden();
    } catch (...) {
      meldung = tr("Aufnahme nicht möglich: {0}", {fehlerText()});
    }
    if (!gezeigt()) co_return;
    neuBauen([&] {
      _wartet = false;
      _pegel = 0;
      // `wavLesen` serves as a test: bytes that it cannot read count as no recording, and the
      // state returns to `bereit`.
      _wav = wav && wavLesen(*wav) ? wav : std::nullopt;
      _stand = _wav ? Stand::fertig : Stand::bereit;
      // Three cases: with a sound the message is empty, after an error it is the error's text, and
      // with neither the recording was empty.
      _meldung = _wav || !meldung.empty() ? meldung : tr("Die Aufnahme ist leer.");
    });
  }

  Aufgabe<> anhoeren() {
    // The same button stops a sound that is playing.
    if (_hoert || !_wav) {
      _geraet.anhalten();
      co_return neuBauen([&] { _hoert = false; });
    }
    const std::string meldung = co_await wiedergeben(_geraet, *_wav);
    if (!gezeigt()) co_return _geraet.anhalten();
    neuBauen([&] {
      _meldung = meldung;
      _hoert = meldung.empty();
    });
    // Also runs after a failure, but then the first tick finds nothing playing and sets no other.
    takt();
  }

  Aufgabe<> dateiNehmen() {
    neuBauen([&] { _meldung.clear(); });
    std::optional<DateiInhalt> datei;
    std::string meldung;
    try {
      datei = co_await dateiWaehlen({"wav"});
    } catch (...) {
      meldung = fehlerText();
    }
    // Closing the file choice is neither a file nor an error and leaves everything as it was.
    if (!gezeigt() || (!datei && meldung.empty())) co_return;
    // The size is tested before `wavLesen`, so a file that is too large is not parsed at all. A
    // refused file does not replace an earlier recording.
    if (datei && datei->daten.size() > GROESSTE_DATEI) {
      meldung = tr("Die Datei ist zu groß (höchstens 50 MB)");
    } else if (datei && !wavLesen(datei->daten)) {
      meldung = tr("Nur WAV-Dateien mit unkomprimiertem Ton (PCM, 8 oder 16 Bit) lassen sich ins PDF einbetten.");
    }
    if (!meldung.empty()) co_return neuBauen([&] { _meldung = meldung; });
    // What is playing belongs to the old sound, which is about to be replaced.
    _geraet.anhalten();
    // The file's name is only a suggestion and never replaces a description that was typed.
    if (getrimmt(_text.text()).empty()) _text.setzen(DateiAktionen::basisname(datei->name));
    neuBauen([&] {
      _wav = datei->daten;
      _stand = Stand::fertig;
      _hoert = false;
    });
  }

  Kinder hauptKnoepfe() {
    if (_stand == Stand::nimmtAuf)
      return {Knopf({.text = tr("Aufnahme beenden"),
                     .symbol = "stopp",
                     .bei = [this] { return beenden(); },
                     .stil = KnopfStil::gefahr})
                  .als("ton_stopp")};
    if (_stand == Stand::bereit)
      return {Knopf({.text = tr("Aufnahme starten"),
                     .symbol = "aufnahme",
                     .bei = [this] { return aufnehmen(); },
                     .stil = KnopfStil::gefuellt})
                  .aktiv(!_wartet)
                  .als("ton_start")};
    return {Knopf({.text = _hoert ? tr("Anhalten") : tr("Anhören"),
                   .symbol = _hoert ? "stopp" : "abspielen",
                   .bei = [this] { return anhoeren(); },
                   .stil = KnopfStil::umrandet})
                .als("ton_anhoeren"),
            Knopf({.text = tr("Neu aufnehmen"),
                   .symbol = "aufnahme",
                   .bei = [this] { return aufnehmen(); },
                   .stil = KnopfStil::umrandet})
                .aktiv(!_wartet)
                .als("ton_neu")};
  }

  Knoten bauen() override {
    // A finished sound gives its own length, a running recording the time so far, and anything
    // else zero.
    const Dauer dauer = _wav ? wavDauer(*_wav).value_or(Dauer()) : _stand == Stand::nimmtAuf ? vergangen() : Dauer();
    Kinder k{Text(dauerText(dauer), {.ausrichtung = 0.5}).klasse("gross").als("ton_dauer"),
             Text(tr("höchstens {0} Minuten", {std::to_string(LAENGSTE_MINUTEN)}), {.ausrichtung = 0.5})
                 .klasse("klein blass"),
             Fortschritt(_stand == Stand::nimmtAuf ? _pegel : 0).groesse(-1, 6).als("ton_pegel"),
             Zeile(hauptKnoepfe(), 8).mitte()};
    // No file can be chosen during a recording, as it would set `fertig` while the device is still
    // recording.
    if (_stand != Stand::nimmtAuf) {
      k.dazu(Knopf({.text = tr("Datei wählen …"), .bei = [this] { return dateiNehmen(); }}).als("ton_datei").mitte());
      k.dazu(Text(tr("WAV-Datei (PCM, 8 oder 16 Bit)"), {.ausrichtung = 0.5}).klasse("klein blass"));
    }
    k.dazu(fehlerzeile(_meldung));
    k.dazu(Eingabe({.steuerung = _text, .beschriftung = tr("Beschreibung (optional)")}).als("ton_text"));
    return DialogRahmen(
        {.titel = tr("Ton aufnehmen"),
         .inhalt = Spalte(std::move(k), 8),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Übernehmen"),
                            .bei =
                                [this] {
                                  // May dereference, because the button is active only while
                                  // `_wav` has a value.
                                  ein().aus({getrimmt(_text.text()), *_wav});
                                },
                            .stil = KnopfStil::gefuellt})
                         .aktiv(_wav.has_value())
                         .als("ton_uebernehmen")},
         .breite = 392});
  }
};

// ---------------------------------------------------------------- playing

struct WiedergabeEingaben {
  std::string text;
  Bytes wav;
  Ausgang<bool> aus;
};
class WiedergabeDialog : public ZustandMit<WiedergabeEingaben> {
  TonGeraet _geraet;
  Dauer _dauer{}, _ort{};
  bool _spielt = false;
  std::string _meldung;
  int _uhr = 0;

  void start() override {
    _dauer = wavDauer(ein().wav).value_or(Dauer());
    // Playing begins on opening, through the same path as the button.
    starten(umschalten());
  }
  void ende() override {
    Schleife::instanz().weg(_uhr);
    _geraet.anhalten();
  }

  void takt() {
    _uhr = Schleife::instanz().in(TAKT_MS, [this] {
      neuBauen([&] {
        _spielt = _spielt && _geraet.spielt();
        // Falls back to zero at the end or after a stop, so the bar starts again from the left.
        _ort = _spielt ? _geraet.ort() : Dauer();
      });
      if (_spielt) takt();
    });
  }

  Aufgabe<> umschalten() {
    if (_spielt) {
      _geraet.anhalten();
      // The tick that is still waiting resets the position and then ends the chain by itself.
      co_return neuBauen([&] { _spielt = false; });
    }
    const std::string meldung = co_await wiedergeben(_geraet, ein().wav);
    if (!gezeigt()) co_return _geraet.anhalten();
    neuBauen([&] {
      _spielt = meldung.empty();
      if (!meldung.empty()) _meldung = meldung;
    });
    // After a quick stop and start an old tick may still be waiting; without this, two chains
    // would run side by side.
    Schleife::instanz().weg(_uhr);
    if (_spielt) takt();
  }

  Aufgabe<> speichern() {
    try {
      co_await bytesSpeichern(ein().wav, "Ton.wav");
    } catch (...) {
      const std::string meldung = fehlerText();
      // Saving goes on without the dialog if that is closed; only the message needs it.
      if (gezeigt()) neuBauen([&] { _meldung = meldung; });
    }
  }

  Knoten bauen() override {
    // A length of zero, as for a sound whose duration cannot be read, gives an empty bar instead
    // of a division by zero. 15 s of 60 s give 0.25.
    const double anteil =
        _dauer.count() > 0 ? std::clamp(double(_ort.count()) / double(_dauer.count()), 0.0, 1.0) : 0.0;
    return DialogRahmen(
        {.titel = tr("Ton-Kommentar"),
         .inhalt = Spalte({ein().text.empty() ? Knoten() : Text(ein().text, {.umbruch = true}).als("ton_text"),
                           Zeile({SymbolKnopf({.symbol = _spielt ? "stopp" : "abspielen",
                                               .hinweis = _spielt ? tr("Anhalten") : tr("Abspielen"),
                                               .bei = [this] { return umschalten(); }})
                                      .als("ton_spielen"),
                                  Fortschritt(anteil).dehnen(),
                                  Text(dauerText(_ort) + " / " + dauerText(_dauer), {.kuerzen = false}).als("ton_ort")},
                                 10),
                           fehlerzeile(_meldung)},
                          12),
         .knoepfe =
             {Knopf({.text = tr("Als WAV speichern"), .bei = [this] { return speichern(); }}).als("ton_speichern"),
              Knopf({.text = tr("Schließen"), .bei = [this] { ein().aus.abbrechen(); }, .stil = KnopfStil::gefuellt})
                  .als("schliessen")},
         .breite = 372});
  }
};

}  // namespace

Aufgabe<std::optional<TonNotiz>> tonAufnehmen() {
  // A tap beside the dialog must not throw a recording away; Escape remains as a deliberate way
  // out.
  return dialogZeigen<TonNotiz>([](Ausgang<TonNotiz> aus) { return teil<AufnahmeDialog>({aus}); },
                                {.wegklickbar = false, .escape = true});
}

Aufgabe<> tonAbspielen(std::string text, Bytes wav) {
  // Waits only for the closing: the dialog has no result to give, so its `aus` is used for
  // cancelling alone.
  co_await dialogZeigen<bool>([=](Ausgang<bool> aus) { return teil<WiedergabeDialog>({text, wav, aus}); });
}

}  // namespace ostrel
