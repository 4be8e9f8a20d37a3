/*
 * Connects taps on links, attachments and foreign comments to what they lead to, and offers
 * commands that create links and manage attached files. start installs the hooks; from then on the
 * viewer and the annotation layer call in here, and the two folgen overloads pick the action by
 * the kind of link. Many steps wait for a dialog or the disk, so several methods ask gezeigt()
 * again before they touch the editor. Changes to the document go through e->aendern, except where
 * another part is asked to make them.
 */
#include "widgets/kommentare/verweis_befehle.h"

#include <filesystem>

#include "app/datei_dialoge.h"
#include "data/dokument/webadressen.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "ui/eingabe_fragen.h"
#include "ui/link_oeffnen.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/einfuegen/ton_dialoge.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kommentare/kommentar_befehle.h"
#include "widgets/kommentare/kommentar_dialoge.h"

namespace ostrel {

// Needs AnmerkungsTeil with its layer in place, because two of the hooks live there. The hooks
// hold a bare this, so they may only be called while this object exists.
void VerweisBefehle::start() {
  e->verweis = [this](PdfLink link) { return folgen(std::move(link)); };
  e->adresse = [this](std::string ziel) { return dateiOderAdresse(std::move(ziel)); };
  EbenenHaken& haken = e->gewiss<AnmerkungsTeil>()->ebene->haken;
  haken.verweis = [this](int seite, AnmerkungPtr a) { return folgen(seite, std::move(a)); };
  haken.fremde = [this](int seite, FremdeAnmerkungPtr f) { return fremde(seite, std::move(f)); };
}

// ---------------------------------------------------------------- links

Aufgabe<> VerweisBefehle::folgen(PdfLink link) {
  // In other modes a tap belongs to the tool in use, so the document's own links react only to the
  // hand.
  if (e->gewiss<AnmerkungsTeil>()->steuerung->modus != Modus::hand) co_return;
  if (link.dest) {
    // The view must be remembered before the jump; afterwards the place to come back to would be
    // lost.
    e->ansichtMerken();
    e->betrachter.gehZuZiel(*link.dest);
    e->neu();
  } else if (link.url) {
    co_await linkOeffnen(*link.url);
  }
}

// The kind decides first, because text means something different for each: a file name for an
// attachment, a label for a sound, a target for a link. Parameters are taken by value so that they
// outlive the waits.
Aufgabe<> VerweisBefehle::folgen(int seite, AnmerkungPtr a) {
  constexpr std::string_view zurSeite = "seite:";
  if (a->art == AnmerkungsArt::anhang) co_return co_await anhang(std::move(a));
  if (a->art == AnmerkungsArt::ton) {
    if (a->datei) co_return co_await tonAbspielen(a->text, *a->datei);
    e->meldung(tr("Zu diesem Ton-Kommentar fehlt die Aufnahme"));
    // With nothing to play, the tap is passed on as an ordinary tap on the annotation.
    e->gewiss<AnmerkungsTeil>()->steuerung->anmerkungAntippen({a, seite});
    co_return;
  }
  // For a link, an empty text stands for a target page that was deleted, so the reader gets an
  // explanation.
  if (a->text.empty()) co_return e->meldung(tr("Die Seite, zu der dieser Link führte, ist nicht mehr im Dokument"));
  if (!a->text.starts_with(zurSeite)) co_return co_await linkOeffnen(a->text);
  // Page links count from 1, the viewer from 0: "seite:3" is cut after six characters, read as 3
  // and leads to index 2. A missing number, one below 1 or one past the last page ends quietly
  // without a jump. The range is checked before the cast to int, so a huge number can't wrap into
  // a valid page.
  const auto nummer = ganzLesen(std::string_view(a->text).substr(zurSeite.size()));
  if (!nummer || *nummer < 1 || *nummer > e->bearbeitung->seitenzahl() || !e->betrachter.bereit()) co_return;
  e->ansichtMerken();
  e->betrachter.gehZuSeite(int(*nummer) - 1);
  e->neu();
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
                 // Counted whenever the hint is asked for, so it follows added and removed files;
                 // with none the hint is empty.
                 const size_t anzahl = e->bearbeitung->anhaenge().size();
                 return anzahl ? tr("{0} im Dokument", {std::to_string(anzahl)}) : "";
               }}};
}

// Makes one link per page, not per line: the boxes of all selected fragments on a page are joined
// into one rectangle. A selection that runs over two pages gives two links with the same target.
Aufgabe<> VerweisBefehle::auswahlVerlinken() {
  std::map<int, PdfRechteck> orte;
  for (const PdfPageTextRange& teil : co_await e->betrachter.auswahl()) {
    for (const auto& stueck : teil.enumerateFragmentBoundingRects()) {
      const PdfRechteck& r = stueck.bounds;
      const PdfRechteck ort = r;
      // pageNumber starts at 1, the document's pages at 0, so text on page 3 is stored under key
      // 2. try_emplace keeps an existing rectangle, which is then widened by the new one.
      const auto [da, neu] = orte.try_emplace(teil.pageText->pageNumber - 1, ort);
      if (!neu) da->second = da->second.vereint(ort);
    }
  }
  if (orte.empty()) co_return e->meldung(tr("Im markierten Bereich ist kein Text"));
  const auto ziel = co_await linkZielErfragen(e, co_await e->betrachter.auswahlText());
  // The question may be cancelled, or the document may be gone from view by the time it is
  // answered.
  if (!ziel || !e->gezeigt()) co_return;
  const AnmerkungsSteuerung& st = *e->gewiss<AnmerkungsTeil>()->steuerung;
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
  // All pages go in with a single change, and the selection is cleared only after that.
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neue); });
  e->betrachter.auswahlAufheben();
}

// Takes rectangles only and replaces the annotation by a link. Nothing changes when the question
// is cancelled or alsLink gives no link.
Aufgabe<> VerweisBefehle::inLinkUmwandeln(int seite, AnmerkungPtr rechteck) {
  if (rechteck->art != AnmerkungsArt::rechteck) co_return;
  const auto ziel = co_await linkZielErfragen(e);
  if (!ziel) co_return;
  if (const AnmerkungPtr link = alsLink(*rechteck, *ziel))
    e->gewiss<AnmerkungsBefehle>()->ersetzenDurch(seite, rechteck, {link});
}

Aufgabe<> VerweisBefehle::webadressen() {
  if (!e->darfKommentieren()) co_return;
  co_await e->ausfuehren([this]() -> Aufgabe<> {
    std::vector<PdfPagePtr> seiten = co_await e->anzeige->fertigeSeiten();
    // Outlines of the links already present, by page index from 0. They go along with the search;
    // a page without links has no entry.
    std::map<int, std::vector<PdfRechteck>> vorhandene;
    for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
      for (const AnmerkungPtr& a : e->eintrag(i)->anmerkungen) {
        if (a->art == AnmerkungsArt::link) vorhandene[i].push_back(a->umriss());
      }
    }
    const auto neue = co_await webadressenVerlinken(std::move(seiten), std::move(vorhandene));
    size_t anzahl = 0;
    // Counts links, not pages: three on one page and two on another are reported as 5. An empty
    // result returns before aendern, so no change without content is made.
    for (const auto& [_, liste] : neue) anzahl += liste.size();
    if (anzahl == 0) co_return e->meldung(tr("Keine neuen Webadressen gefunden"));
    e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neue); });
    e->meldung(tr("{0} Link(s) angelegt", {std::to_string(anzahl)}));
  });
}

// Files are named from the folder of this document on. Only other documents open.
Aufgabe<> VerweisBefehle::dateiOderAdresse(std::string ziel) {
  const auto& pfad = e->bearbeitung->pfad;
  // A relative file needs a folder to start from, so an unsaved document without a path sends
  // everything to linkOeffnen. So does a target with "://", even if it ends in .pdf. The ending is
  // compared in lower case, so "B.PDF" counts as a document.
  if (!pfad || !kleinAscii(ziel).ends_with(".pdf") || ziel.find("://") != ziel.npos)
    co_return co_await linkOeffnen(ziel);
  // From /a/b/x.pdf the target ../c/y.pdf becomes /a/c/y.pdf. An absolute target replaces the
  // folder altogether. The path is only tidied as text, without a look at the disk.
  const std::string datei = (std::filesystem::path(*pfad).parent_path() / ziel).lexically_normal().string();
  if (!co_await amLaufwerk([datei] { return dateiDa(datei); }))
    co_return e->meldung(tr("{0} gibt es nicht mehr", {datei}));
  // The question shows the resolved path rather than the target as written, so the reader sees
  // which file will open.
  if (!co_await e->bestaetigen(datei, tr("Link öffnen?"), tr("Öffnen"))) co_return;
  if (!co_await dateiMitProgrammOeffnen(datei) && e->gezeigt()) e->meldung(tr("Link ließ sich nicht öffnen"));
}

// ---------------------------------------------------------------- attached files

Aufgabe<> VerweisBefehle::ablegen(Bytes daten, std::string name, std::string meldung) {
  // Set inside the awaited step and read after it, which is why capturing by reference works here.
  // It stays false when nothing was saved, and then no message appears.
  bool gespeichert = false;
  co_await e->ausfuehren(
      [&]() -> Aufgabe<> { gespeichert = co_await bytesSpeichern(daten, sichererDateiname(name), e->bearbeitung); },
      true);
  if (gespeichert) e->meldung(meldung);
}

Aufgabe<> VerweisBefehle::anhaenge() {
  // The dialog gets functions instead of a fixed list, so it can read the attachments anew after
  // one was added or removed. Removing and adding check the right to do so; saving a copy leaves
  // the document alone and needs none.
  co_await anhaengeDialog({.liste = [this] { return e->bearbeitung->anhaenge(); },
                           .entfernen =
                               [=, this](AnhangPtr a) {
                                 if (e->darfBeigabenAendern()) e->aendern([&] { e->bearbeitung->anhangEntfernen(a); });
                               },
                           .hinzufuegen = [=, this]() -> Aufgabe<> {
                             if (!e->darfBeigabenAendern()) co_return;
                             const auto datei = co_await gewaehlt(beliebigeDateiWaehlen());
                             // The file choice can take a while, so a cancelled choice and a
                             // document no longer shown both end here.
                             if (!datei || !e->gezeigt()) co_return;
                             e->aendern([&] {
                               e->bearbeitung->anhangHinzufuegen(
                                   std::make_shared<const Anhang>(Anhang{.name = datei->name, .daten = datei->daten}));
                             });
                             e->meldung(tr("{0} angehängt (wirksam beim Speichern)", {datei->name}));
                           },
                           .speichern = [this](AnhangPtr a) -> Aufgabe<> {
                             co_await ablegen(a->daten, a->name, tr("{0} gespeichert", {a->name}));
                           }});
}

Aufgabe<> VerweisBefehle::anhang(AnmerkungPtr a) {
  if (!a->datei) co_return;
  // The name is cleaned before the question, so the one shown is also the one used for opening. A
  // nameless attachment gets a general word instead.
  const std::string name = a->text.empty() ? tr("Anhang") : sichererDateiname(a->text);
  if (anhangOeffenbar(name)) {
    const std::string wahl = co_await e->entscheiden(
        {.titel = tr("Anhang öffnen?"),
         .text = tr("{0} wird mit dem Standardprogramm geöffnet. Nur öffnen, wenn das Dokument aus einer "
                    "vertrauenswürdigen Quelle stammt.",
                    {name}),
         .antworten = {{"anhang_speichern", tr("Speichern …")},
                       {"anhang_oeffnen", tr("Öffnen"), KnopfStil::gefuellt}}});
    // Closing the question does neither. Saving is the answer that falls through to the end, the
    // same way as a file that anhangOeffenbar turns down, for which no question is asked.
    if (wahl.empty()) co_return;
    if (wahl == "anhang_oeffnen") {
      if (!co_await anhangMitProgrammOeffnen(name, *a->datei) && e->gezeigt())
        e->meldung(tr("Der Anhang ließ sich nicht öffnen"));
      co_return;
    }
  }
  co_await ablegen(*a->datei, name, tr("Anhang gespeichert"));
}

// ---------------------------------------------------------------- comments of other programs

Aufgabe<> VerweisBefehle::fremde(int seite, FremdeAnmerkungPtr f) {
  // Without the right to comment the list stays empty: the text can be read and the dialog closed,
  // nothing more.
  std::vector<Antwortknopf> aendern;
  if (e->bearbeitung->rechte().kommentieren)
    aendern = {{"fremde_text", tr("Kommentar ändern")}, {"fremde_loeschen", tr("Löschen"), KnopfStil::gefahr}};
  const std::string wahl = co_await e->entscheiden({.titel = tr("Kommentar aus einem anderen Programm"),
                                                    .text = f->text,
                                                    .antworten = std::move(aendern),
                                                    .abbrechen = tr("Schließen"),
                                                    .auswaehlbar = true});
  if (wahl.empty() || !e->gezeigt()) co_return;
  const auto kommentare = e->teil<KommentarBefehle>();
  const Kommentar k{.seite = seite, .fremde = f};
  // Deleting is what remains after the other two outcomes, so a further button needs its own
  // branch before the last line.
  if (wahl == "fremde_text") co_return co_await kommentare->textErfragen(k);
  kommentare->loeschen(k);
}

}  // namespace ostrel
