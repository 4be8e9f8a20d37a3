#include "widgets/kommentare/verweis_befehle.h"

#include "app/datei_dialoge.h"
#include "data/plattform/datei_aktionen.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/kommentare/kommentar_befehle.h"

namespace ostrel {

bool adresseErlaubt(std::string_view uri) {
  const std::string schema = kleinAscii(uri.substr(0, uri.find(':')));
  return uri.find(':') != uri.npos && (schema == "http" || schema == "https" || schema == "mailto");
}

void VerweisBefehle::start() {
  e->verweis = [this](PdfLink link) { return folgen(std::move(link)); };
  EbenenHaken& haken = e->teil<AnmerkungsTeil>()->ebene->haken;
  haken.verweis = [this](int seite, AnmerkungPtr a) { return folgen(seite, std::move(a)); };
  haken.fremde = [this](int seite, FremdeAnmerkungPtr f) { return fremde(seite, std::move(f)); };
}

// ---------------------------------------------------------------- links

Aufgabe<> VerweisBefehle::folgen(PdfLink link) {
  if (e->teil<AnmerkungsTeil>()->steuerung->modus != Modus::hand) co_return;
  if (link.dest) {
    e->ansichtMerken();
    e->betrachter.gehZuZiel(*link.dest);
    e->neu();
  } else if (link.url) {
    co_await adresse(*link.url);
  }
}

Aufgabe<> VerweisBefehle::folgen(int seite, AnmerkungPtr a) {
  constexpr std::string_view zurSeite = "seite:";
  if (a->art == AnmerkungsArt::anhang) co_return co_await anhang(std::move(a));
  if (a->art == AnmerkungsArt::ton) {
    if (!a->datei) e->meldung(tr("Zu diesem Ton-Kommentar fehlt die Aufnahme"));
    e->teil<AnmerkungsTeil>()->steuerung->anmerkungAntippen({a, seite});
    co_return;
  }
  if (!a->text.starts_with(zurSeite)) co_return co_await adresse(a->text);
  const auto nummer = ganzLesen(std::string_view(a->text).substr(zurSeite.size()));
  if (!nummer || *nummer < 1 || *nummer > e->bearbeitung->seitenzahl() || !e->betrachter.bereit()) co_return;
  e->ansichtMerken();
  e->betrachter.gehZuSeite(static_cast<int>(*nummer) - 1);
  e->neu();
}

Aufgabe<> VerweisBefehle::adresse(std::string uri) {
  const auto ich = shared_from_this();  // the editor may close meanwhile
  if (!adresseErlaubt(uri)) co_return e->meldung(tr("Dieser Link wird aus Sicherheitsgründen nicht geöffnet"));
  const auto ja = co_await dialogZeigen<bool>([=](Ausgang<bool> aus) {
    return DialogRahmen(
        {.titel = tr("Link öffnen?"),
         .inhalt = Text(uri, {.umbruch = true, .auswaehlbar = true}),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Öffnen"), .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt})
                         .als("link_oeffnen")}});
  });
  if (ja && !co_await adresseOeffnen(uri) && e->gezeigt()) e->meldung(tr("Link ließ sich nicht öffnen"));
}

// ---------------------------------------------------------------- attached files

Aufgabe<> VerweisBefehle::anhang(AnmerkungPtr a) {
  const auto ich = shared_from_this();
  if (!a->datei) co_return;
  const std::string name = a->text.empty() ? tr("Anhang") : a->text;
  if (anhangOeffenbar(name)) {
    const auto wahl = co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
      return DialogRahmen(
          {.titel = tr("Anhang öffnen?"),
           .inhalt = Text(tr("{0} wird mit dem Standardprogramm geöffnet. Nur öffnen, wenn das Dokument aus einer "
                             "vertrauenswürdigen Quelle stammt.",
                             {name}),
                          {.umbruch = true}),
           .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                       Knopf({.text = tr("Speichern …"), .bei = [aus] { aus("speichern"); }}).als("anhang_speichern"),
                       Knopf({.text = tr("Öffnen"), .bei = [aus] { aus("oeffnen"); }, .stil = KnopfStil::gefuellt})
                           .als("anhang_oeffnen")}});
    });
    if (!wahl) co_return;
    if (*wahl == "oeffnen") {
      if (!co_await anhangMitProgrammOeffnen(name, *a->datei) && e->gezeigt())
        e->meldung(tr("Der Anhang ließ sich nicht öffnen"));
      co_return;
    }
  }
  if (co_await bytesSpeichern(*a->datei, sichererDateiname(name)) && e->gezeigt()) e->meldung(tr("Anhang gespeichert"));
}

// ---------------------------------------------------------------- comments of other programs

Aufgabe<> VerweisBefehle::fremde(int seite, FremdeAnmerkungPtr f) {
  const auto ich = shared_from_this();
  const auto wahl = co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    return DialogRahmen(
        {.titel = tr("Kommentar aus einem anderen Programm"),
         .inhalt = Text(f->text, {.umbruch = true, .auswaehlbar = true}),
         .knoepfe = {Knopf({.text = tr("Schließen"), .bei = [aus] { aus.abbrechen(); }}).als("schliessen"),
                     Knopf({.text = tr("Kommentar ändern"), .bei = [aus] { aus("text"); }}).als("fremde_text"),
                     Knopf({.text = tr("Löschen"), .bei = [aus] { aus("loeschen"); }, .stil = KnopfStil::gefuellt})
                         .als("fremde_loeschen")}});
  });
  if (!wahl || !e->gezeigt()) co_return;
  const auto kommentare = e->teil<KommentarBefehle>();
  const Kommentar k{.seite = seite, .fremde = f};
  if (*wahl == "text") co_return co_await kommentare->textErfragen(k);
  kommentare->loeschen(k);
}

}  // namespace ostrel
