#include "screens/oeffnen.h"

#include <algorithm>
#include <filesystem>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/export/udf.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "screens/zusammenfuehren_sammler.h"
#include "screens/zusammenfuehren_seite.h"
#include "ui/rueckfragen.h"

namespace ostrel {
namespace {

std::string vollerPfad(const std::string& pfad) { return std::filesystem::absolute(pfad).lexically_normal().string(); }

Aufgabe<GeladenesDokument> dateiLaden(std::string pfad, PdfDocument::PasswordProvider passwort) {
  const DateiInhalt datei = co_await dateiInhaltLesen(pfad);
  starten(imHintergrund([pfad] { speicherResteEntfernen(pfad); }));
  co_return GeladenesDokument{datei.daten,
                              co_await PdfBearbeitung::oeffnen(datei.daten, datei.name, pfad, std::move(passwort))};
}

struct Voraus {
  std::string pfad;
  Signal<int> fertig;
  std::optional<GeladenesDokument> dokument;
};
std::shared_ptr<Voraus> voraus;

// Selects the tab that shows this file already, by whatever name it was opened.
bool offenenTabWaehlen(const std::string& pfad) {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  const auto it = std::find_if(a.dokumente.begin(), a.dokumente.end(), [&](const Tab& t) {
    return t->bearbeitung->pfad && selbeDatei(*t->bearbeitung->pfad, pfad);
  });
  if (it == a.dokumente.end()) return false;
  a.waehlen(int(it - a.dokumente.begin()));
  return true;
}

Aufgabe<Bytes> ausUdf(DateiInhalt datei) {
  return imHintergrund([=] { return udfZuPdf(datei.daten, DateiAktionen::basisname(datei.name)); });
}

Aufgabe<> udfOeffnen(Aufrufer wer, DateiInhalt datei) {
  return ladenUndZeigen(wer, [=](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
    anzeige.zeigen(tr("Wandle UDF in PDF um …"));
    Bytes pdf;
    try {
      pdf = co_await ausUdf(datei);
    } catch (const FormatFehler&) {
      throw FormatFehler(tr("Keine gültige UDF-Datei"));
    }
    co_return GeladenesDokument{pdf,
                                co_await PdfBearbeitung::oeffnen(pdf, DateiAktionen::basisname(datei.name) + ".pdf")};
  });
}

}  // namespace

void Ladeanzeige::zeigen(std::string text) const {
  *_dialog = std::make_shared<FortschrittsDialog>(FortschrittsDialog::Art{.text = std::move(text)});
}
void Ladeanzeige::verbergen() const { _dialog->reset(); }

Aufgabe<> ladenUndZeigen(Aufrufer wer, Lader laden) {
  static Sperre kette;
  std::optional<Sperre::Wache> wache(co_await kette.nehmen());
  if (!wer->gezeigt()) co_return;
  std::optional<GeladenesDokument> geladen;
  std::string fehler;
  const Ladeanzeige anzeige;
  anzeige.zeigen(tr("Öffne …"));
  try {
    geladen = co_await laden(anzeige);
  } catch (const std::exception&) {
    FehlerProtokoll::schreiben(std::current_exception(), "Öffnen");
    fehler = fehlerText();
  }
  anzeige.verbergen();
  if (!wer->gezeigt()) co_return;
  if (!geladen) {
    meldungZeigen(tr("PDF konnte nicht geöffnet werden: {0}", {fehler}));
    co_return;
  }
  wache.reset();  // showing it ends only when the workspace page closes: the next one may load
  co_await Arbeitsbereich::zeigen(std::move(*geladen));
}

PdfDocument::PasswordProvider passwortFrage(Aufrufer wer, std::string name, Ladeanzeige anzeige) {
  return [=, versuch = 0]() mutable -> Aufgabe<std::optional<std::string>> {
    return [](Aufrufer wer, std::string name, Ladeanzeige anzeige, int nr) -> Aufgabe<std::optional<std::string>> {
      if (!wer->gezeigt()) co_return std::nullopt;
      anzeige.verbergen();
      auto kennwort = co_await passwortErfragen(name, nr);
      anzeige.zeigen(tr("Öffne …"));
      co_return kennwort;
    }(wer, name, anzeige, ++versuch);
  };
}

Aufgabe<> dateiOeffnen(Aufrufer wer, std::string pfad) {
  pfad = vollerPfad(pfad);
  if (istUdf(pfad)) {
    try {
      co_await udfOeffnen(wer, co_await dateiInhaltLesen(pfad));
    } catch (const DateiFehler&) {
      meldungZeigen(tr("PDF konnte nicht geöffnet werden: {0}", {fehlerText()}));
    }
    co_return;
  }
  if (offenenTabWaehlen(pfad)) co_return;
  Einstellungen::instanz().geoeffnet(pfad);
  co_await ladenUndZeigen(wer, [=](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
    if (const auto v = std::exchange(voraus, nullptr); v && v->pfad == pfad) {
      co_await v->fertig;
      if (v->dokument) co_return std::move(*v->dokument);
    }
    co_return co_await dateiLaden(pfad, passwortFrage(wer, DateiAktionen::dateiname(pfad), anzeige));
  });
}

void vorausOeffnen(std::string pfad) {
  if (istUdf(pfad)) return;
  voraus = std::make_shared<Voraus>(Voraus{vollerPfad(pfad), {}, {}});
  starten([](std::shared_ptr<Voraus> v) -> Aufgabe<> {
    try {
      v->dokument = co_await dateiLaden(v->pfad, {});
    } catch (const std::exception&) {  // a password, perhaps
    }
    v->fertig.setzen(0);
  }(voraus));
}

bool vorausGeoeffnet() { return !voraus || voraus->fertig.gesetzt(); }
bool vorausBereit() { return voraus && voraus->dokument; }

Aufgabe<> dateiOeffnen(Aufrufer wer, DateiInhalt datei) {
  if (istUdf(datei.name)) co_return co_await udfOeffnen(wer, datei);
  if (datei.pfad) {
    if (offenenTabWaehlen(*datei.pfad)) co_return;
    Einstellungen::instanz().geoeffnet(*datei.pfad);
  }
  co_await ladenUndZeigen(wer, [=](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
    co_return GeladenesDokument{datei.daten, co_await PdfBearbeitung::oeffnen(datei.daten, datei.name, datei.pfad,
                                                                              passwortFrage(wer, datei.name, anzeige))};
  });
}

Aufgabe<> pdfOeffnen(Aufrufer wer) {
  const auto pfad = co_await pfadWaehlen({"pdf", "udf"});
  if (pfad && wer->gezeigt()) co_await dateiOeffnen(wer, *pfad);
}

Aufgabe<> pdfsZusammenfuehren(Aufrufer wer) {
  const std::vector<DateiInhalt> dateien = co_await pdfsWaehlen();
  if (!dateien.empty() && wer->gezeigt()) co_await dateienZusammenfuehren(wer, dateien);
}

Aufgabe<> dateienZusammenfuehren(Aufrufer wer, std::vector<DateiInhalt> dateien) {
  const auto gelungen = std::make_shared<bool>(false);
  while (!*gelungen) {  // after a failure the list is there again
    const auto reihe = co_await zusammenfuehrenZeigen(std::move(dateien));
    if (!reihe || reihe->empty() || !wer->gezeigt()) co_return;
    dateien = *reihe;
    co_await ladenUndZeigen(wer, [wer, gelungen, reihe = *reihe](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
      anzeige.zeigen(tr("Führe zusammen …"));
      std::vector<DateiQuelle> quellen;
      for (const DateiInhalt& datei : reihe)
        quellen.push_back({istUdf(datei.name) ? co_await ausUdf(datei) : datei.daten, datei.name, datei.pfad});
      const auto frage = [=](const std::string& name) { return passwortFrage(wer, name, anzeige); };
      std::vector<std::string> unlesbare;
      GeladenesDokument neu{
          {}, co_await PdfBearbeitung::zusammenfuehren(quellen, tr("Zusammengeführt.pdf"), frage, &unlesbare)};
      unlesbareMelden(unlesbare);
      if (neu.bearbeitung->rechnungNurAlsAnhang())
        meldungZeigen(
            tr("Die E-Rechnung darin ist nur noch ein Anhang. Für die Buchhaltung die ursprüngliche Datei aufheben."));
      *gelungen = true;
      co_return neu;
    });
    if (!wer->gezeigt()) co_return;
  }
}

bool oeffenbar(const std::string& pfad) {
  return (kleinAscii(pfad).ends_with(".pdf") || istUdf(pfad)) && dateiDa(pfad);
}

Aufgabe<std::vector<DateiInhalt>> pdfsVonPfaden(std::vector<std::string> pfade) {
  std::vector<std::string> fremde;
  std::erase_if(pfade, [&](const std::string& pfad) {
    if (oeffenbar(pfad)) return false;
    fremde.push_back(DateiAktionen::dateiname(pfad));
    return true;
  });
  unlesbareMelden(fremde);
  for (std::string& pfad : pfade) pfad = vollerPfad(pfad);
  co_return co_await dateienLesen(std::move(pfade));
}

std::optional<std::string> genanntesDokument(const std::vector<std::string>& argumente) {
  if (zusammenfuehrenArgumente(argumente)) return std::nullopt;
  const auto it = std::find_if(argumente.begin(), argumente.end(), oeffenbar);
  return it == argumente.end() ? std::nullopt : std::optional(*it);
}

}  // namespace ostrel
