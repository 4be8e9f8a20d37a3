#include "widgets/kommentare/verweis_befehle.h"

#include <glib.h>

#include <filesystem>

#include "app/datei_dialoge.h"
#include "data/dokument/webadressen.h"
#include "data/modell/link_ziel.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/einfuegen/ton_dialoge.h"
#include "widgets/kommentare/kommentar_befehle.h"
#include "widgets/kommentare/kommentar_dialoge.h"

namespace ostrel {

bool adresseErlaubt(std::string_view uri) {
  const std::string schema = kleinAscii(uri.substr(0, uri.find(':')));
  return uri.find(':') != uri.npos && (schema == "http" || schema == "https" || schema == "mailto");
}

std::string mailOhneAnhang(const std::string& adresse) {
  const size_t frage = adresse.find('?');
  if (!kleinAscii(adresse.substr(0, 7)).starts_with("mailto:") || frage == std::string::npos) return adresse;
  std::vector<std::string> felder = geteilt(ersetzt(adresse.substr(frage + 1), "&amp;", "&"), "&");
  std::erase_if(felder, [](const std::string& feld) {
    char* klar = g_uri_unescape_string(feld.substr(0, feld.find('=')).c_str(), nullptr);
    const bool anhang = !klar || kleinAscii(klar).starts_with("attach");
    g_free(klar);
    return anhang;
  });
  return adresse.substr(0, frage) + (felder.empty() ? "" : "?" + verbunden(felder, "&"));
}

void VerweisBefehle::start() {
  e->verweis = [this](PdfLink link) { return folgen(std::move(link)); };
  e->adresse = [this](std::string ziel) { return dateiOderAdresse(std::move(ziel)); };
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
    if (a->datei) co_return co_await tonAbspielen(a->text, *a->datei);
    e->meldung(tr("Zu diesem Ton-Kommentar fehlt die Aufnahme"));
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
  uri = mailOhneAnhang(uri);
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

// ---------------------------------------------------------------- new links

std::vector<Befehl> VerweisBefehle::befehle() {
  return {{.id = "link",
           .symbol = "link",
           .titel = trSpaeter("Link hinzufügen …"),
           .aktion = [this] { return auswahlVerlinken(); },
           .aktiv = [this] { return e->betrachter.auswahlDa() && e->bearbeitung->rechte().kommentieren; }},
          {.id = "webadressen",
           .symbol = "link",
           .titel = trSpaeter("Webadressen verlinken"),
           .aktion = [this] { return webadressen(); },
           .hinweis = [] { return tr("www, https und E-Mail im Text anklickbar"); }},
          {.id = "anhaenge",
           .symbol = "anhang",
           .titel = trSpaeter("Dateianhänge …"),
           .aktion = [this] { return anhaenge(); },
           .hinweis =
               [this] {
                 const size_t anzahl = e->bearbeitung->anhaenge().size();
                 return anzahl ? tr("{0} im Dokument", {std::to_string(anzahl)}) : "";
               }}};
}

// Nothing when it was cancelled, and, with a message, for addresses that are never opened.
Aufgabe<std::optional<std::string>> VerweisBefehle::zielErfragen(std::string vorgabe) {
  const auto eingabe = co_await textErfragen(tr("Linkziel: Webadresse, E-Mail oder Seitenzahl"), vorgabe, false);
  if (!eingabe || !e->gezeigt()) co_return std::nullopt;
  const auto ziel = linkZielAus(*eingabe);
  if (!ziel && !getrimmt(*eingabe).empty()) {
    e->meldung(tr("Links führen nur zu Webadressen, E-Mail-Adressen und Seiten"), {.fehler = true});
  }
  co_return ziel;
}

Aufgabe<> VerweisBefehle::auswahlVerlinken() {
  std::map<int, PdfRechteck> orte;
  for (const PdfPageTextRange& teil : co_await e->betrachter.auswahl()) {
    for (const auto& stueck : teil.enumerateFragmentBoundingRects()) {
      const PdfRect& r = stueck.bounds;
      const PdfRechteck ort = PdfRechteck::ausPunkten(PdfPunkt{r.left, r.bottom}, PdfPunkt{r.right, r.top});
      const auto [da, neu] = orte.try_emplace(teil.pageText->pageNumber - 1, ort);
      if (!neu) da->second = da->second.vereint(ort);
    }
  }
  if (orte.empty()) co_return e->meldung(tr("Im markierten Bereich ist kein Text"));
  const auto ziel = co_await zielErfragen(getrimmt(co_await e->betrachter.auswahlText()));
  if (!ziel || !e->gezeigt()) co_return;
  const AnmerkungsSteuerung& st = *e->teil<AnmerkungsTeil>()->steuerung;
  std::map<int, std::vector<AnmerkungPtr>> neue;
  for (const auto& [seite, ort] : orte) {
    const auto [obenLinks, untenRechts] = ort.ecken();
    neue[seite] = {neueAnmerkung({.art = AnmerkungsArt::link,
                                  .punkte = {obenLinks, untenRechts},
                                  .farbe = st.farbe,
                                  .breite = st.breite,
                                  .text = *ziel,
                                  .autor = Einstellungen::instanz().autor})};
  }
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neue); });
  e->betrachter.auswahlAufheben();
}

Aufgabe<> VerweisBefehle::inLinkUmwandeln(int seite, AnmerkungPtr rechteck) {
  if (rechteck->art != AnmerkungsArt::rechteck) co_return;
  const auto ziel = co_await zielErfragen("");
  if (!ziel) co_return;
  const auto [obenLinks, untenRechts] = rechteck->rahmen().ecken();
  e->teil<AnmerkungsBefehle>()->ersetzenDurch(seite, rechteck,
                                              {neueAnmerkung({.art = AnmerkungsArt::link,
                                                              .punkte = {obenLinks, untenRechts},
                                                              .farbe = rechteck->farbe,
                                                              .breite = 2,
                                                              .text = *ziel,
                                                              .autor = rechteck->autor,
                                                              .ebene = rechteck->ebene})});
}

Aufgabe<> VerweisBefehle::webadressen() {
  co_await e->ausfuehren([this]() -> Aufgabe<> {
    // What is shown has the changes of text that wait to be saved.
    std::vector<PdfPagePtr> seiten = e->bearbeitung->seiten();
    if (e->ansicht.modus == EditorModus::lesen && e->betrachter.bereit() &&
        e->betrachter.seitenzahl() == e->bearbeitung->seitenzahl()) {
      for (int i = 0; i < e->betrachter.seitenzahl(); ++i) seiten[size_t(i)] = e->betrachter.seite(i);
    }
    std::map<int, std::vector<PdfRechteck>> vorhandene;
    for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
      for (const AnmerkungPtr& a : e->eintrag(i)->anmerkungen) {
        if (a->art == AnmerkungsArt::link) vorhandene[i].push_back(a->umriss());
      }
    }
    const auto neue = co_await webadressenVerlinken(std::move(seiten), std::move(vorhandene));
    size_t anzahl = 0;
    for (const auto& [_, liste] : neue) anzahl += liste.size();
    if (anzahl == 0) co_return e->meldung(tr("Keine neuen Webadressen gefunden"));
    e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neue); });
    e->meldung(tr("{0} Link(s) angelegt", {std::to_string(anzahl)}));
  });
}

// Files are named from the folder of this document on. Only other documents open.
Aufgabe<> VerweisBefehle::dateiOderAdresse(std::string ziel) {
  const auto& pfad = e->bearbeitung->pfad;
  if (!pfad || !kleinAscii(ziel).ends_with(".pdf") || ziel.find("://") != ziel.npos) co_return co_await adresse(ziel);
  const std::string datei = (std::filesystem::path(*pfad).parent_path() / ziel).lexically_normal().string();
  if (!dateiDa(datei)) co_return e->meldung(tr("{0} gibt es nicht mehr", {datei}));
  if (!co_await fragen({.titel = tr("Link öffnen?"), .text = datei, .ja = tr("Öffnen"), .nein = tr("Abbrechen")}))
    co_return;
  if (!co_await dateiMitProgrammOeffnen(datei) && e->gezeigt()) e->meldung(tr("Link ließ sich nicht öffnen"));
}

// ---------------------------------------------------------------- attached files

Aufgabe<> VerweisBefehle::anhaenge() {
  co_await anhaengeDialog({.liste = [this] { return e->bearbeitung->anhaenge(); },
                           .entfernen = [this](AnhangPtr a) { e->neu([&] { e->bearbeitung->anhangEntfernen(a); }); },
                           .hinzufuegen = [this]() -> Aufgabe<> {
                             const auto datei = co_await beliebigeDateiWaehlen();
                             if (!datei || !e->gezeigt()) co_return;
                             e->neu([&] {
                               e->bearbeitung->anhangHinzufuegen(
                                   std::make_shared<const Anhang>(Anhang{.name = datei->name, .daten = datei->daten}));
                             });
                             e->meldung(tr("{0} angehängt (wirksam beim Speichern)", {datei->name}));
                           },
                           .speichern = [this](AnhangPtr a) -> Aufgabe<> {
                             if (co_await bytesSpeichern(a->daten, sichererDateiname(a->name)))
                               e->meldung(tr("{0} gespeichert", {a->name}));
                           }});
}

Aufgabe<> VerweisBefehle::anhang(AnmerkungPtr a) {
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
