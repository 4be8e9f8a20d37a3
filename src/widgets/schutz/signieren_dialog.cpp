/*
 * Asks for everything a signature needs and hands it back as one SignierWahl; nothing is signed
 * here. The stored defaults, profiles and digital IDs are loaded before the dialog opens, then
 * copied into the fields of the dialog's state, from which its sections are built: certificate,
 * kind of signature and appearance. Handlers change these fields inside neuBauen, so that the
 * dialog follows. Those that rebuild after waiting for another dialog check gezeigt() first,
 * because this one may have been closed meanwhile. An earlier choice can be passed in to go on
 * from it, all but its password.
 */
#include "widgets/schutz/signieren_dialog.h"

#include <algorithm>

#include "app/datei_dialoge.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/rueckfragen.h"
#include "widgets/schutz/digitale_id_dialog.h"
#include "widgets/schutz/signatur_vorschau.h"

namespace ostrel {
namespace {

// Returns the trimmed title, or nothing after cancelling. Whether the title is already taken is
// not checked here: profilSpeichern then overwrites that profile.
Aufgabe<std::optional<std::string>> profilTitelErfragen(std::string vorschlag) {
  const TextSteuerung text(vorschlag);
  co_return co_await dialogZeigen<std::string>([text](Ausgang<std::string> aus) {
    // Shared by the Enter key and the button. A title of nothing but blanks is ignored and the
    // dialog stays open.
    const auto fertig = [=] {
      if (const std::string titel = getrimmt(text.text()); !titel.empty()) aus(titel);
    };
    return DialogRahmen(
        {.titel = tr("Als Profil speichern"),
         .inhalt = Eingabe({.steuerung = text,
                            .beschriftung = tr("Name des Profils"),
                            .hilfe = tr("Gleicher Name überschreibt das Profil"),
                            .anfangsFokus = true,
                            .beiEnter = [fertig](std::string) { fertig(); }})
                       .als("signatur_profil_titel"),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Speichern"), .bei = fertig, .stil = KnopfStil::gefuellt})
                         .als("signatur_profil_titel_ok")},
         .breite = 360});
  });
}

// What the dialog is opened with. The lists are copied in start and these originals stay as they
// were; aus ends the dialog, with a choice or by cancelling.
struct Eingaben {
  std::vector<DigitaleId> ids;
  std::vector<SignaturProfil> profile;
  std::optional<SignaturVorgaben> vorgaben;  // of the last time
  // Set when an earlier choice is to be taken up again. Its vorgaben then also fill the field
  // above.
  std::optional<SignierWahl> vorher;
  Ausgang<SignierWahl> aus;
};

// _ids and _profile are working copies: handlers change them so that the dialog shows the new
// state, and write to the stores separately. An ID with an empty path is a file chosen from disk
// and never enters _ids.
class SignierenZustand : public ZustandMit<Eingaben> {
  std::vector<DigitaleId> _ids;
  std::vector<SignaturProfil> _profile;
  std::optional<DigitaleId> _wahl;  // without a path: a file that was chosen from disk
  std::string _aussteller;          // of its certificate, when it can be seen
  bool _gemerkt = false;            // its password is known
  bool _merken = true, _pades = true, _zertifizieren = false, _mitZeit = false, _sichtbar = true;
  SignaturStil _stil;
  // Empty if none is chosen. It stays set when the appearance is changed by hand afterwards, so
  // saving again suggests the same title.
  std::string _profil;  // title of the chosen one
  TextSteuerung _kennwort, _grund, _ort, _dienst, _nameText, _zusatz;
  Anker _dienste;
  // Taken once, so that the preview shows the same time after every rebuild.
  const Zeitpunkt _zeit = jetzt();

  // The order counts. The texts are filled before anyone listens to them, so filling asks for no
  // rebuild, and an earlier choice comes last because it replaces the first ID, which is chosen by
  // default.
  void start() override {
    _ids = ein().ids;
    _profile = ein().profile;
    // Without stored defaults only the reason is filled in; everything else starts with the values
    // SignaturVorgaben itself has.
    const SignaturVorgaben v = ein().vorgaben.value_or(SignaturVorgaben{.grund = tr("Freigabe")});
    const std::vector<std::string>& dienste = Einstellungen::instanz().zeitstempelDienste;
    _grund.setzen(v.grund);
    _ort.setzen(v.ort);
    _pades = v.pades;
    _mitZeit = !v.zeitstempel.empty();
    // An address in the defaults means that the timestamp was switched on. Without one, the first
    // known service is filled in while the switch stays off, so turning it on finds a usable
    // address. If no service is known either, the field is empty.
    _dienst.setzen(_mitZeit || dienste.empty() ? v.zeitstempel : dienste[0]);
    stilSetzen(v.stil);
    // The loop goes over copies and so counts on a copy sharing its text with the original.
    // _kennwort is left out, since nothing else in the dialog depends on what is typed there.
    for (const TextSteuerung& t : {_grund, _ort, _dienst, _nameText, _zusatz}) t.hoeren([this] { neuBauen(); });
    if (!_ids.empty()) waehlen(_ids[0]);
    if (ein().vorher) wiederherstellen(*ein().vorher);
  }

  // All but the password.
  void wiederherstellen(const SignierWahl& w) {
    // Found again by its bytes, not by its name. If no stored ID has them, the choice is treated
    // as a file from disk, with an empty path.
    const auto da = std::ranges::find(_ids, w.pfx, &DigitaleId::daten);
    waehlen(da == _ids.end() ? DigitaleId{"", w.pfx, "", w.pfxName} : *da);
    // Reason, place, format, timestamp and style are not set here, as start has already taken them
    // from vorgaben.
    _merken = w.kennwortMerken;
    _zertifizieren = w.zertifizieren;
    _sichtbar = w.sichtbar;
  }

  // While the dialog is open, the two texts of the style live in their input fields. The copies in
  // _stil are out of date as soon as somebody types.
  void stilSetzen(const SignaturStil& stil) {
    _stil = stil;
    _nameText.setzen(stil.nameText);
    _zusatz.setzen(stil.zusatz);
  }
  // The counterpart of stilSetzen: puts the typed texts back into the style. Preview, profile and
  // result have to take the style from here, not from _stil.
  SignaturStil stilJetzt() const {
    SignaturStil s = _stil;
    s.nameText = _nameText.text();
    s.zusatz = _zusatz.text();
    return s;
  }

  // ---------------------------------------------------------------- digital IDs

  void waehlen(std::optional<DigitaleId> id) {
    // Everything that hangs on the choice is renewed together, so that no issuer or password of
    // the previous ID is left behind. Without an ID all of it becomes empty.
    _wahl = std::move(id);
    // The issuer is wanted before any password is typed. If the file does not give its certificate
    // away without one, the issuer stays empty.
    const auto zertifikat = _wahl ? Pfx::zertifikatOhneKennwort(_wahl->daten) : std::nullopt;
    _aussteller = zertifikat ? zertifikat->ausstellerName() : "";
    // Looked up by the content of the ID, not by its path, so a file chosen from disk can have a
    // remembered password, too.
    const auto kennwort = _wahl ? KennwortTresor::instanz().lesen(_wahl->daten) : std::nullopt;
    _gemerkt = kennwort.has_value();
    _kennwort.setzen(kennwort ? kennwort->text() : "");
  }

  Aufgabe<> dateiWaehlen() {
    try {
      // The qualifier is needed: inside the class the name means this very method, which hides the
      // free function.
      const auto datei = co_await ostrel::dateiWaehlen({"pfx", "p12"});
      if (datei && gezeigt()) neuBauen([&] { waehlen(DigitaleId{"", datei->daten, "", datei->name}); });
    } catch (const DateiFehler&) {
      meldungZeigen(fehlerText());
    }
  }

  Aufgabe<> idErstellen() {
    const auto neu = co_await digitaleIdErstellenDialog(Einstellungen::instanz().autor);
    if (!neu || !gezeigt()) co_return;
    neuBauen([&] {
      _ids.push_back(neu->id);
      waehlen(neu->id);
      // Has to come after waehlen, which sets the field to the remembered password or empties it.
      // The other way round, the password just entered would be lost.
      _kennwort.setzen(neu->kennwort.text());
    });
  }

  // The ID is taken by value because it is still needed after several waits, when the row it came
  // from may be gone.
  Aufgabe<> idEntfernen(DigitaleId id) {
    const std::string wahl = co_await entscheiden(
        {.titel = tr("Digitale ID entfernen"),
         .text = tr("Die digitale ID „{0}“ und ihr gemerktes Kennwort werden gelöscht. Damit signierte "
                    "Dokumente bleiben gültig, mit dieser ID kann aber nicht mehr signiert werden.",
                    {id.name}),
         .antworten = {{"id_entfernen_ok", tr("Entfernen"), KnopfStil::gefahr}}});
    if (wahl.empty() || !gezeigt()) co_return;
    try {
      // Both steps come before the list is touched. If one of them fails with a DateiFehler, the
      // ID remains in the list and the message says why.
      KennwortTresor::instanz().vergessen(id.daten);
      co_await DigitaleIdSpeicher::loeschen(id.datei);
    } catch (const DateiFehler&) {
      meldungZeigen(tr("Digitale ID nicht entfernt: {0}", {fehlerText()}));
      co_return;
    }
    // Asked a second time, as deleting waits as well.
    if (!gezeigt()) co_return;
    neuBauen([&] {
      std::erase_if(_ids, [&](const DigitaleId& i) { return i.datei == id.datei; });
      // If the removed ID was the chosen one, the first of the remaining takes its place. With
      // none left nothing is chosen, and the button for signing goes inactive. A chosen file has
      // an empty path and is not affected.
      if (_wahl && _wahl->datei == id.datei) waehlen(_ids.empty() ? std::nullopt : std::optional(_ids[0]));
    });
  }

  void idListe(Kinder& k) {
    // One kind of row for stored IDs and for the chosen file; they differ in the line below the
    // name and in the button to remove.
    const auto zeile = [&](const DigitaleId& id, std::string unter, Kinder dahinter) {
      const bool gewaehlt = _wahl && _wahl->datei == id.datei;
      return Kachel({.titel = id.name,
                     .unter = std::move(unter),
                     .symbol = gewaehlt ? "optionsfeld" : "optionsfeld_leer",
                     .bei =
                         [this, id] {
                           // A tap on the row already chosen does nothing. Choosing it anew would
                           // empty the password field while somebody is typing there.
                           if (!_wahl || _wahl->datei != id.datei) neuBauen([&] { waehlen(id); });
                         },
                     .dahinter = std::move(dahinter),
                     .gewaehlt = gewaehlt})
          .als("id_" + (id.datei.empty() ? "datei" : id.datei));
    };
    for (const DigitaleId& id : _ids)
      k.dazu(zeile(id, tr("Eigene digitale ID · gültig bis {0}", {id.gueltigBis}),
                   {SymbolKnopf({.symbol = "loeschen",
                                 .hinweis = tr("Digitale ID entfernen"),
                                 .bei = [this, id] { return idEntfernen(id); }})
                        .als("id_entfernen_" + id.name)}));
    // The file has a row only as long as it is chosen: it is in no list, so picking a stored ID
    // makes the row vanish.
    if (_wahl && _wahl->datei.empty()) k.dazu(zeile(*_wahl, tr("Zertifikatsdatei"), {}));
  }

  void zertifikat(Kinder& k) {
    k.dazu(Text(tr("Zertifikat")).klasse("titel"));
    if (!_wahl && _ids.empty())
      k.dazu(Text(tr("Noch kein Zertifikat. Eine digitale ID erstellen oder eine .pfx/.p12-Datei wählen."),
                  {.umbruch = true})
                 .klasse("blass")
                 .als("kein_zertifikat"));
    idListe(k);
    k.dazu(Umbruch({Knopf({.text = tr("Zertifikatsdatei (.pfx, .p12) …"),
                           .symbol = "dokument",
                           .bei = [this] { return dateiWaehlen(); },
                           .stil = KnopfStil::umrandet})
                        .als("pfx_waehlen"),
                    Knopf({.text = tr("Digitale ID erstellen …"),
                           .symbol = "zertifikat",
                           .bei = [this] { return idErstellen(); },
                           .stil = KnopfStil::umrandet})
                        .als("id_neu")}));
    // Without an ID there is nothing a password could belong to.
    if (!_wahl) return;
    // A known password is not asked for, just mentioned. Changing it opens the empty field for
    // this dialog but leaves the remembered one alone.
    if (_gemerkt) {
      k.dazu(Zeile({Symbol("schluessel"), Text(tr("Kennwort ist gespeichert")).dehnen(),
                    Knopf({.text = tr("Ändern"),
                           .bei =
                               [this] {
                                 neuBauen([&] {
                                   _gemerkt = false;
                                   _kennwort.setzen("");
                                 });
                               }})
                        .als("pfx_kennwort_aendern")},
                   8));
      return;
    }
    k.dazu(KennwortFeld({.eingabe = _kennwort,
                         .beschriftung = _wahl->datei.empty() ? tr("Kennwort der Zertifikatsdatei")
                                                              : tr("Kennwort der digitalen ID"),
                         .autofokus = true})
               .als("pfx_kennwort"));
    k.dazu(Haken({.text = tr("Kennwort merken (nicht mehr fragen)"),
                  .an = _merken,
                  .bei = [this](bool an) { neuBauen([&] { _merken = an; }); }})
               .als("pfx_kennwort_merken"));
  }

  // ---------------------------------------------------------------- the signature itself

  Knoten schalter(bool SignierenZustand::*wert, std::string text, std::string erklaerung, const char* schluessel) {
    // wert says which field is meant, not what it holds, so the switch shows and changes the same
    // field. A plain bool would be a copy from the time of building.
    return Schalter({.text = std::move(text),
                     .an = this->*wert,
                     .bei = [this, wert](bool an) { neuBauen([&] { this->*wert = an; }); },
                     .erklaerung = std::move(erklaerung)})
        .als(schluessel);
  }

  // Offers the services from the settings as a menu. Each address is its own id, so the answer can
  // go into the field as it is, where it can still be edited.
  Aufgabe<> dienstWaehlen() {
    std::vector<MenueZeile> zeilen;
    for (const std::string& d : Einstellungen::instanz().zeitstempelDienste) zeilen.push_back({.id = d, .text = d});
    if (const auto wahl = co_await menueZeigen(_dienste, std::move(zeilen))) _dienst.setzen(*wahl);
  }

  void art(Kinder& k) {
    k.dazu(Eingabe({.steuerung = _grund, .beschriftung = tr("Grund")}).als("signatur_grundtext"));
    k.dazu(Eingabe({.steuerung = _ort, .beschriftung = tr("Ort")}).als("signatur_ortstext"));
    k.dazu(schalter(&SignierenZustand::_pades, tr("PAdES (europäischer Standard)"),
                    tr("Empfohlen, Grundlage für eIDAS. Aus: klassisches Adobe-Format"), "signatur_pades"));
    k.dazu(
        schalter(&SignierenZustand::_zertifizieren, tr("Dokument zertifizieren"),
                 tr("Nur als erste Signatur. Danach sind nur noch Formulare ausfüllen und weitere Signaturen erlaubt"),
                 "signatur_zertifizieren"));
    k.dazu(schalter(&SignierenZustand::_mitZeit, tr("Zeitstempel von einem Dienst"),
                    tr("Belegt den Zeitpunkt unabhängig von der Uhr des Geräts, braucht Internet"),
                    "signatur_zeitstempel"));
    // Switching off hides the address but keeps it in _dienst, so it is there again after
    // switching on. What counts in the end is zeitstempel(), which is empty while the switch is
    // off.
    if (_mitZeit)
      k.dazu(Eingabe({.steuerung = _dienst,
                      .beschriftung = tr("Zeitstempeldienst (RFC 3161)"),
                      .dahinter = {SymbolKnopf({.symbol = "klappe_runter",
                                                .hinweis = tr("Bekannte Dienste"),
                                                .bei = [this] { return dienstWaehlen(); }})
                                       .als("signatur_dienste")
                                       .anker(_dienste)}})
                 .als("signatur_dienst"));
    k.dazu(schalter(&SignierenZustand::_sichtbar, tr("Sichtbare Signatur"),
                    tr("Danach den Signaturplatz auf der Seite aufziehen"), "signatur_sichtbar"));
  }

  // ---------------------------------------------------------------- appearance

  void profilWaehlen(const std::string& titel) {
    const auto p = std::ranges::find(_profile, titel, &SignaturProfil::titel);
    // The empty title and one that has since been deleted end here without a change.
    if (p == _profile.end()) return;
    neuBauen([&] {
      _profil = titel;
      stilSetzen(p->stil);
      // A profile without a reason or place leaves what was typed. Name and additional text belong
      // to the style and are replaced even by empty ones.
      if (!p->grund.empty()) _grund.setzen(p->grund);
      if (!p->ort.empty()) _ort.setzen(p->ort);
    });
  }

  // Waits for a store to finish and turns a DateiFehler into a message. Other exceptions pass
  // through.
  static Aufgabe<> melden(Aufgabe<> speichern) {
    try {
      co_await std::move(speichern);
    } catch (const DateiFehler&) {
      meldungZeigen(fehlerText());
    }
  }

  Aufgabe<> profilSpeichern() {
    // Suggests the chosen profile, which makes overwriting it easy, or else the displayed name:
    // with no profile and the name " Ada ", the suggestion is "Ada".
    const auto titel = co_await profilTitelErfragen(_profil.empty() ? getrimmt(_nameText.text()) : _profil);
    if (!titel || !gezeigt()) co_return;
    const SignaturProfil neu{*titel, stilJetzt(), getrimmt(_grund.text()), getrimmt(_ort.text())};
    neuBauen([&] {
      const auto da = std::ranges::find(_profile, *titel, &SignaturProfil::titel);
      // An existing title is overwritten in its place, so titles stay unique within the list,
      // which the search in profilWaehlen counts on. The cast gives both branches the type void,
      // as the conditional requires.
      da == _profile.end() ? _profile.push_back(neu) : void(*da = neu);
      _profil = *titel;
    });
    // The list has already changed. If storing fails, the profile can still be used until the
    // dialog closes.
    co_await melden(SignaturProfilSpeicher::ablegen(neu));
  }

  Aufgabe<> profilLoeschen() {
    // A copy, because _profil is cleared before the title is needed for the last time. The
    // appearance taken from the profile stays as it is.
    const std::string titel = _profil;
    neuBauen([&] {
      std::erase_if(_profile, [&](const SignaturProfil& p) { return p.titel == titel; });
      _profil.clear();
    });
    co_await melden(SignaturProfilSpeicher::entfernen(titel));
  }

  // Cancelling leaves the graphic as it was.
  Aufgabe<> bildWaehlen() {
    try {
      const auto bild = co_await bildDateiWaehlen();
      if (!bild || !gezeigt()) co_return;
      neuBauen([&] {
        _stil.bildDatei = *bild;
        _stil.grafik = SignaturGrafik::bild;
      });
    } catch (const DateiFehler&) {
      meldungZeigen(fehlerText());
    }
  }

  Aufgabe<> unterschriftWaehlen() {
    // Called without a check whether it is set. That holds because aussehen offers the ways
    // leading here only if it is.
    const auto unterschrift = co_await handschriftWaehlen();
    if (!unterschrift || !gezeigt()) co_return;
    neuBauen([&] {
      _stil.unterschrift = *unterschrift;
      _stil.grafik = SignaturGrafik::unterschrift;
    });
  }

  Aufgabe<> grafikWaehlen(SignaturGrafik grafik) {
    // A kind that needs a picture first asks for it if there is none yet, and the method called
    // switches over only once one was chosen. A picture already there is used again without
    // asking.
    if (grafik == SignaturGrafik::unterschrift && !_stil.unterschrift) co_return co_await unterschriftWaehlen();
    if (grafik == SignaturGrafik::bild && !_stil.bildDatei) co_return co_await bildWaehlen();
    neuBauen([&] { _stil.grafik = grafik; });
  }

  void aussehen(Kinder& k) {
    k.dazu(Text(tr("Aussehen")).klasse("titel"));
    std::vector<Wahl> profile, grafiken;
    for (const SignaturProfil& p : _profile) profile.push_back({.wert = p.titel, .text = p.titel});
    Kinder zeile(Auswahl({.werte = std::move(profile),
                          .wert = _profil,
                          .beschriftung = tr("Profil"),
                          .bei = [this](std::string titel) { profilWaehlen(titel); },
                          .platzhalter = _profile.empty() ? tr("Noch keine Profile") : tr("Profil wählen …")})
                     .als("signatur_profil")
                     .hinweis(tr("Signaturprofil wählen"))
                     .aktiv(!_profile.empty())
                     .dehnen(),
                 SymbolKnopf({.symbol = "lesezeichen_plus",
                              .hinweis = tr("Als Profil speichern …"),
                              .bei = [this] { return profilSpeichern(); }})
                     .als("signatur_profil_speichern")
                     .unten());
    if (!_profil.empty())
      zeile.dazu(
          SymbolKnopf(
              {.symbol = "loeschen", .hinweis = tr("Profil löschen"), .bei = [this] { return profilLoeschen(); }})
              .als("signatur_profil_loeschen")
              .unten());
    k.dazu(Zeile(std::move(zeile), 4));
    k.dazu(Eingabe({.steuerung = _nameText,
                    .beschriftung = tr("Angezeigter Name"),
                    .platzhalter = tr("z. B. i. A. Max Mustermann"),
                    .hilfe = tr("Leer = Name aus dem Zertifikat")})
               .als("signatur_name"));
    k.dazu(Eingabe({.steuerung = _zusatz,
                    .beschriftung = tr("Zusatztext"),
                    .platzhalter = tr("z. B. Firma oder Funktion"),
                    .mehrzeilig = true,
                    .zeilenMax = 3})
               .als("signatur_zusatz"));
    for (const SignaturGrafik g : alle<SignaturGrafik>()) {
      // Offered if there is a handwritten signature already or a way to get one.
      if (g == SignaturGrafik::unterschrift && !_stil.unterschrift && !handschriftWaehlen) continue;
      grafiken.push_back({.wert = std::string(nameVon(g)), .text = tr(bezeichnungVon(g))});
    }
    // The values are the names of the enum itself, so ausName finds every one of them again and
    // its result can be used unchecked.
    k.dazu(Segmente({.werte = std::move(grafiken),
                     .wert = std::string(nameVon(_stil.grafik)),
                     .bei = [this](std::string g) { return grafikWaehlen(*ausName<SignaturGrafik>(g)); }})
               .als("signatur_grafik"));
    if (_stil.grafik == SignaturGrafik::unterschrift && handschriftWaehlen)
      k.dazu(Knopf({.text = tr("Andere Unterschrift …"),
                    .symbol = "unterschrift",
                    .bei = [this] { return unterschriftWaehlen(); }})
                 .als("signatur_unterschrift")
                 .links());
    if (_stil.grafik == SignaturGrafik::bild)
      k.dazu(Knopf({.text = tr("Anderes Bild …"), .symbol = "bild", .bei = [this] { return bildWaehlen(); }})
                 .als("signatur_bild")
                 .links());
    k.dazu(Chips({chip(&SignaturStil::beschriftung, tr("Beschriftungen"), "beschriftung"),
                  chip(&SignaturStil::datum, tr("Datum"), "datum"), chip(&SignaturStil::grund, tr("Grund"), "grund"),
                  chip(&SignaturStil::ort, tr("Ort"), "ort"),
                  chip(&SignaturStil::aussteller, tr("Aussteller"), "aussteller")}));
    // Takes the texts as they are typed: each change in a field rebuilds the dialog and with it
    // the preview. Without an ID a placeholder stands for the name.
    k.dazu(SignaturVorschau(stilJetzt(), {_grund.text(), _wahl ? _wahl->name : tr("Name aus Zertifikat"), _ort.text(),
                                          _aussteller, _zeit})
               .als("signatur_vorschau"));
  }

  // These switches live in _stil alone, so unlike the texts they need no detour through stilJetzt.
  // The key is put together from the name: "datum" becomes "signatur_datum".
  ChipArt chip(bool SignaturStil::*wert, std::string text, const char* name) {
    return {.text = std::move(text),
            .gewaehlt = _stil.*wert,
            .bei = [this, wert] { neuBauen([&] { _stil.*wert = !(_stil.*wert); }); },
            .schluessel = std::string("signatur_") + name};
  }

  // ---------------------------------------------------------------- the dialog

  std::string zeitstempel() const { return _mitZeit ? getrimmt(_dienst.text()) : ""; }

  void fertig() {
    // Needs a chosen ID, which the inactive button ensures. While a password is known, its tick
    // box is not shown, so it counts as one to remember: _gemerkt true and _merken false still
    // give true.
    ein().aus({.pfx = _wahl->daten,
               .pfxName = _wahl->name,
               .kennwort = Kennwort(_kennwort.text()),
               .kennwortMerken = _gemerkt || _merken,
               .zertifizieren = _zertifizieren,
               .sichtbar = _sichtbar,
               .vorgaben = {_grund.text(), _ort.text(), _pades, stilJetzt(), zeitstempel()}});
  }

  Knoten bauen() override {
    Kinder k;
    zertifikat(k);
    art(k);
    // For an invisible signature the section is left out, but the style is kept and returned with
    // the rest, ready for the next visible one.
    if (_sichtbar) aussehen(k);
    // Signing needs an ID and, with the timestamp switched on, an address: one of blanks is
    // trimmed to nothing and keeps the button inactive. A missing password does not hold it back.
    return DialogRahmen(
        {.titel = tr("Digital signieren"),
         .inhalt = Spalte(std::move(k), 10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Signieren …"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt})
                         .als("signieren_ok")
                         .aktiv(_wahl && (!_mitZeit || !zeitstempel().empty()))},
         .breite = 520,
         .symbol = "siegel_haken"});
  }
};

}  // namespace

Aufgabe<std::optional<SignierWahl>> signierenDialog(std::optional<SignierWahl> vorher) {
  // When a choice is taken up again, what was entered then counts, not what is stored.
  const auto vorgaben = vorher ? std::optional(vorher->vorgaben) : co_await SignaturStilSpeicher::laden();
  const auto profile = co_await SignaturProfilSpeicher::laden();
  const auto ids = co_await DigitaleIdSpeicher::laden();
  // Everything is loaded by now, so the dialog can be built without waiting. The result is empty
  // if it was cancelled.
  co_return co_await dialogZeigen<SignierWahl>([=](Ausgang<SignierWahl> aus) {
    return teil<SignierenZustand>({ids, profile, vorgaben, vorher, aus});
  });
}

}  // namespace ostrel
