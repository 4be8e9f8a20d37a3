/*
 * Puts the chosen annotations on other PDF files and reports how that went.
 * sammelUnterschriftStarten asks for the files, shows SammelDialog for page, flattening and
 * overwriting, and gives the choice to uebertragen. That has the signed files made in memory and
 * then either replaces each original or offers the results as copies in one go. What went wrong
 * with single files is collected in a Bericht, which berichten shows at the end, so one bad file
 * does not stop the others.
 */
#include "widgets/schutz/sammel_dialog.h"

#include <algorithm>
#include <map>

#include "app/datei_dialoge.h"
#include "app/laufende_arbeit.h"
#include "app/offene_dateien.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/protokoll.h"
#include "data/signatur/signaturen.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

struct SammelWahl {
  bool abflachen = false, ueberschreiben = false;
  SammelSeite wo = SammelSeite::ersteSeite;
};
struct Eingaben {
  size_t dateien;
  // Counted from 0; the dialog shows it plus one.
  int seite;
  bool mitPfad;  // the files can be written in place
  Ausgang<SammelWahl> aus;
};

class SammelDialog : public ZustandMit<Eingaben> {
  SammelWahl _wahl;

  void start() override {
    // Annotations from the first page go to the first page by default. From a later one, say seite
    // 2, the default is the page with the same number, shown as "(3)".
    if (ein().seite != 0) _wahl.wo = SammelSeite::gleicheNummer;
  }

  // Gets a pointer to the member, so one function can show and set either switch of SammelWahl.
  Knoten haken(bool SammelWahl::*wert, std::string text, std::string erklaerung, const char* schluessel) {
    return Haken({.text = std::move(text),
                  .an = _wahl.*wert,
                  .bei = [this, wert](bool an) { neuBauen([&] { _wahl.*wert = an; }); },
                  .erklaerung = std::move(erklaerung)})
        .als(schluessel);
  }

  Knoten bauen() override {
    // The names from nameVon serve as values of the options, because ausName has to turn the
    // chosen one back into a SammelSeite.
    std::vector<Wahl> seiten;
    for (const SammelSeite s : alle<SammelSeite>()) {
      const std::string name(nameVon(s));
      const std::string nummer = s == SammelSeite::gleicheNummer ? " (" + std::to_string(ein().seite + 1) + ")" : "";
      seiten.push_back({.wert = name, .text = tr(bezeichnungVon(s)) + nummer, .schluessel = "sammel_" + name});
    }
    Kinder k(Text(tr("Die gewählten Anmerkungen kommen an dieselbe Stelle. Bei anderer Seitengröße behalten sie den "
                     "Abstand zur nächsten Ecke. Das geöffnete PDF wird wie gewohnt gespeichert."),
                  {.umbruch = true}),
             Text(tr("Seite")).klasse("titel"),
             Optionen({.werte = std::move(seiten),
                       .wert = std::string(nameVon(_wahl.wo)),
                       .bei = [this](std::string w) { neuBauen([&] { _wahl.wo = *ausName<SammelSeite>(w); }); }})
                 .als("sammel_seite"),
             haken(&SammelWahl::abflachen, tr("Fest in die Seite einbrennen (abflachen)"),
                   tr("Unterschrift lässt sich danach nicht mehr verschieben"), "sammel_abflachen"));
    // Without this switch ueberschreiben stays false. uebertragen relies on that when it takes the
    // path of a file without asking.
    if (ein().mitPfad)
      k.dazu(haken(&SammelWahl::ueberschreiben, tr("Originale überschreiben"),
                   tr("Sonst als Kopie mit „_unterschrieben“ im Namen"), "sammel_ueberschreiben"));
    return DialogRahmen(
        {.titel = tr("Auf {0} PDF(s) übertragen", {std::to_string(ein().dateien)}),
         .inhalt = Spalte(std::move(k), 10),
         .knoepfe = {
             Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
             Knopf({.text = tr("Unterschreiben"), .bei = [this] { ein().aus(_wahl); }, .stil = KnopfStil::gefuellt})
                 .als("sammel_start")}});
  }
};

// With copies, gelungen counts the files that were made, even if saving them was cancelled. With
// overwriting it counts those written. fehler holds a line for each file that failed in either
// way.
struct Bericht {
  size_t dateien = 0, gelungen = 0;
  bool ueberschrieben = false;
  std::optional<std::string> gespeichert{};
  std::vector<std::string> fehler{};
  std::map<std::string, std::vector<std::string>> hinweise{};  // with the files that they are about
};

Aufgabe<> berichten(Bericht b) {
  Kinder k(Text(
      tr("{0} von {1} unterschrieben.", {std::to_string(b.gelungen), tr("{0} PDF(s)", {std::to_string(b.dateien)})}),
      {.umbruch = true}));
  const auto zeile = [&](std::string text) { k.dazu(Text(std::move(text), {.umbruch = true})); };
  if (b.ueberschrieben && b.gelungen > 0) zeile(tr("Die Originale wurden überschrieben."));
  if (b.gespeichert) zeile(tr("Gespeichert: {0}", {*b.gespeichert}));
  // Copies were made but dateienSpeichern gave nothing back: the user closed the question for the
  // place.
  if (!b.ueberschrieben && !b.gespeichert && b.gelungen > 0) zeile(tr("Nicht gespeichert (abgebrochen)."));
  if (!b.fehler.empty()) zeile(tr("Nicht verarbeitet (z. B. mit Kennwort geschützt):"));
  for (const std::string& datei : b.fehler) zeile("• " + datei);
  if (!b.hinweise.empty()) zeile(tr("Hinweise zum Speichern"));
  for (const auto& [hinweis, namen] : b.hinweise) zeile("• " + hinweis + " (" + verbunden(namen, ", ") + ")");
  // The rows are captured by value, since the dialog builds them later from its own function.
  co_await dialogZeigen<bool>([k](Ausgang<> aus) {
    return DialogRahmen(
        {.titel = tr("Sammel-Unterschrift fertig"),
         .inhalt = Spalte(k, 6),
         .knoepfe = {Knopf({.text = tr("OK"), .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt}).als("ok")}});
  });
}

// Tells whether replacing alt by neu would spoil a signature. If neu starts with all the bytes of
// alt, something was only appended and the signed part is as it was. Otherwise it matters whether
// alt has a signature that holds; one that cannot be checked counts as holding, one already broken
// does not.
bool brichtSignatur(const Bytes& alt, const Bytes& neu) {
  const auto gilt = [&](const GefundeneSignatur& s) {
    const SignaturPruefung p = signaturPruefen(s, alt);
    return p.gueltig || !p.pruefbar;
  };
  return !neu.text().starts_with(alt.text()) && std::ranges::any_of(signaturenFinden(alt), gilt);
}

// Nobody is asked file by file: what somebody signed is not replaced by a copy on which the signature is broken.
Aufgabe<> ersetzen(std::string pfad, Bytes alt, Bytes neu) {
  // Both reasons to refuse are looked at before anything is written, and end as an error of this
  // one file. A file open in another tab is left alone, because that tab would go on with the old
  // content.
  if (co_await imHintergrund([=] { return brichtSignatur(alt, neu); }))
    throw ZustandFehler(tr("Signatur wird ungültig"));
  if (co_await offenerTab(pfad))
    throw ZustandFehler(tr("{0} ist in einem anderen Tab geöffnet", {DateiAktionen::dateiname(pfad)}));
  co_await dateiUeberschreiben(pfad, neu);
}

Aufgabe<Bericht> uebertragen(std::vector<DateiInhalt> dateien, SammelVorlage vorlage, SammelWahl wahl) {
  // Held until the function ends, so the work counts as running while files are written and copies
  // saved, too.
  const LaufendeArbeit arbeit(tr("Sammel-Unterschrift"));
  const FortschrittsDialog anzeige({.text = tr("Starte …")});
  const std::string anzahl = std::to_string(dateien.size());
  std::vector<SammelDatei> eingaben;
  for (const DateiInhalt& d : dateien) eingaben.push_back({d.daten, d.name});
  const std::vector<SammelDatei> ergebnisse = co_await sammelUnterschreiben(
      std::move(eingaben), std::move(vorlage), wahl.abflachen, wahl.wo, tr("_unterschrieben"),
      [=](int nr, const std::string& name) {
        anzeige.setzen(std::nullopt, tr("{0} von {1}: {2}", {std::to_string(nr), anzahl, name}));
      });

  Bericht b{.dateien = dateien.size(), .ueberschrieben = wahl.ueberschreiben};
  std::vector<DateiInhalt> kopien;
  // Kept apart so that the report first names the files that could not be signed and then those
  // that could not be written.
  std::vector<std::string> nichtGeschrieben;
  // Results are matched to the input by index: paths and old bytes come from dateien[i], so the
  // order of the results has to be that of the input.
  for (size_t i = 0; i < ergebnisse.size(); ++i) {
    if (const std::string& h = ergebnisse[i].hinweis; !h.empty()) b.hinweise[h].push_back(dateien[i].name);
    if (ergebnisse[i].fehler) {
      b.fehler.push_back(ergebnisse[i].name + ": " + *ergebnisse[i].fehler);
    } else if (!wahl.ueberschreiben) {
      kopien.push_back({ergebnisse[i].daten, ergebnisse[i].name, {}});
    } else {
      try {
        co_await ersetzen(*dateien[i].pfad, dateien[i].daten, ergebnisse[i].daten);
        ++b.gelungen;
      } catch (const std::runtime_error&) {
        nichtGeschrieben.push_back(dateien[i].name + ": " + fehlerText());
      }
    }
  }
  b.fehler.insert(b.fehler.end(), nichtGeschrieben.begin(), nichtGeschrieben.end());
  // Closed before the question where the copies are to go, which would otherwise have the progress
  // window with it.
  anzeige.schliessen();
  if (kopien.empty()) co_return b;
  // Of 5 files with 1 failure this is 4. When files were overwritten, kopien is empty and the
  // count from the loop stands.
  b.gelungen = kopien.size();
  b.gespeichert = co_await dateienSpeichern(std::move(kopien));
  co_return b;
}

}  // namespace

Aufgabe<> sammelUnterschriftStarten(SammelVorlage vorlage) {
  try {
    const std::vector<DateiInhalt> dateien = co_await pdfsWaehlen();
    if (dateien.empty()) co_return;
    // One file without a path is enough to take the choice to overwrite away from all of them.
    const bool mitPfad = std::ranges::all_of(dateien, [](const DateiInhalt& d) { return d.pfad.has_value(); });
    // seite is copied out here because vorlage itself is moved away further down.
    const auto wahl = co_await dialogZeigen<SammelWahl>([=, seite = vorlage.seite](Ausgang<SammelWahl> aus) {
      return teil<SammelDialog>({dateien.size(), seite, mitPfad, aus});
    });
    if (wahl) co_await berichten(co_await uebertragen(dateien, std::move(vorlage), *wahl));
  } catch (const DateiFehler&) {
    meldungZeigen(fehlerText(), {.fehler = true});
  }
}

}  // namespace ostrel
