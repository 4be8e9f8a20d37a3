#include "widgets/formular/formular_befehle.h"

#include "data/modell/formular_rechnen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "ui/datum_waehlen.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"

namespace ostrel {
namespace {

Aufgabe<std::optional<std::string>> eintragWaehlen(FormFeldPtr feld) {
  constexpr int breite = 360, zeile = 36, hoechstens = 420, ganze = 100;
  return dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    const int anzahl = static_cast<int>(feld->optionen.size());
    const auto bauer = [=](int i) {
      const std::string& wert = feld->optionen[static_cast<size_t>(i)];
      return Kachel({.titel = wert,
                     .symbol = wert == feld->wert ? "optionsfeld" : "optionsfeld_leer",
                     .bei = [aus, wert] { aus(wert); },
                     .dicht = true})
          .als("option_" + std::to_string(i));
    };
    Kinder alle;
    if (anzahl > ganze) {  // countries, postal codes: only the rows in sight
      alle.dazu(Liste({.anzahl = anzahl, .bauer = bauer, .schaetzung = zeile}).groesse(-1, hoechstens));
    } else {
      for (int i = 0; i < anzahl; ++i) alle.dazu(bauer(i));
    }
    alle.dazu(
        Kachel({.titel = tr("Leeren"), .bei = [aus] { aus(std::string()); }, .dicht = true}).als("option_leeren"));
    return DialogRahmen(
        {.titel = feld->name,
         .inhalt = Spalte(std::move(alle)),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen")},
         .breite = breite});
  });
}

}  // namespace

Aufgabe<std::optional<std::string>> feldWertErfragen(FormFeldPtr feld) {
  if (feld->typ == FeldTyp::datum) return datumWaehlen(feld->name, feld->wert);
  if (feld->typ == FeldTyp::menue || feld->typ == FeldTyp::liste) return eintragWaehlen(std::move(feld));
  return textErfragen(feld->name, feld->wert, feld->mehrzeilig);
}

void FormularBefehle::start() {
  e->teil<AnmerkungsTeil>()->ebene->haken.feld = [this](int, FormFeldPtr feld) { return antippen(std::move(feld)); };
}

void FormularBefehle::setzen(const FormFeldPtr& feld, const std::string& wert) {
  if (wert == feld->wert || !e->teil<AnmerkungsTeil>()->ebene->aenderbar()) return;
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{feld->name, wert}}); });
}

Aufgabe<> FormularBefehle::antippen(FormFeldPtr feld) {
  const auto ich = shared_from_this();  // the editor may close meanwhile
  if (feld->nurLesen) co_return e->meldung(tr("Dieses Feld ist schreibgeschützt"));
  switch (feld->typ) {
    case FeldTyp::kontrollkaestchen:
      co_return setzen(feld, feld->an() ? "Off" : feld->exportwert);
    case FeldTyp::optionsfeld:
      co_return setzen(feld, feld->exportwert);
    case FeldTyp::text:
    case FeldTyp::datum:
    case FeldTyp::menue:
    case FeldTyp::liste: {
      if (!e->teil<AnmerkungsTeil>()->ebene->aenderbar()) co_return;
      const auto wert = co_await feldWertErfragen(feld);
      if (!wert || !e->gezeigt()) co_return;
      const FeldPruefung p = feldWertPruefen(*feld, *wert);
      if (!p.meldung.empty()) co_return e->meldung(tr(p.meldung, p.werte), {.fehler = true});
      co_return setzen(feld, p.wert);
    }
    case FeldTyp::schaltflaeche:
    case FeldTyp::unbekannt:
      if (feld->typ == FeldTyp::schaltflaeche && !feld->aktion.empty()) co_return co_await ausfuehren(feld->aktion);
      co_return e->meldung(tr("Schaltflächen führen Aktionen aus, die Ostrel nicht startet"));
    default:
      co_return;
  }
}

Aufgabe<> FormularBefehle::ausfuehren(std::string aktion) {
  constexpr std::string_view seite = "url:";
  if (aktion == "drucken") {
    if (!e->befehlen("drucken")) e->meldung(tr("Schaltflächen führen Aktionen aus, die Ostrel nicht startet"));
  } else if (aktion == "zuruecksetzen") {
    if (!co_await fragen({.titel = tr("Formular zurücksetzen?"),
                          .text = tr("Alle Eingaben werden geleert."),
                          .ja = tr("Zurücksetzen"),
                          .nein = tr("Abbrechen")}))
      co_return;
    if (e->gezeigt() && e->teil<AnmerkungsTeil>()->ebene->aenderbar())
      e->aendern([&] { e->bearbeitung->formularZuruecksetzen(); });
  } else if (aktion.starts_with(seite)) {
    const std::string uri = getrimmt(aktion.substr(seite.size()));
    const std::string klein = kleinAscii(uri);
    if (!klein.starts_with("http:") && !klein.starts_with("https:"))
      co_return e->meldung(tr("Ungültige Adresse"), {.fehler = true});
    if (!co_await fragen({.titel = tr("Webseite öffnen?"), .text = uri, .ja = tr("Öffnen"), .nein = tr("Abbrechen")}))
      co_return;
    if (!co_await adresseOeffnen(uri) && e->gezeigt()) e->meldung(tr("Link ließ sich nicht öffnen"));
  }
}

}  // namespace ostrel
