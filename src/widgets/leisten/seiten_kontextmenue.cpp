/*
 * Puts together the menu for the place where it was asked for. Three cases are tried in order: a
 * form draft with its own menu, an annotation at the pointer, and otherwise a general menu for
 * selected text or a bare spot. The general menu is joined from groups of entries, and the rights
 * of the document and the selection decide which groups appear. Entries either run an editor
 * command by its id or call another part directly.
 */
#include "widgets/leisten/seiten_kontextmenue.h"

#include "app/arbeitsbereich.h"
#include "data/dokument/ablage.h"
#include "data/dokument/auswahl_zeilen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/massstab_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/ansicht/vorlese_leiste.h"
#include "widgets/formular/feld_entwurf.h"
#include "widgets/kommentare/anmerkungs_menue.h"
#include "widgets/kommentare/verweis_befehle.h"
#include "widgets/lesezeichen/lesezeichen_befehle.h"
#include "widgets/seiten/seiten_befehle.h"
#include "widgets/text/text_auswahl.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {
namespace {

constexpr size_t TITEL_LAENGE = 120;
constexpr double RAND = 6;  // around the selected lines of a new document

// Without a tool the answer is no. Counting is asked for separately, so that it gets the scale
// entries like the measuring tools.
bool misst(std::optional<AnmerkungsArt> art) { return art && (istMessung(*art) || *art == AnmerkungsArt::zaehlen); }

// What the entry "Formen" selects: drawn shapes and measurements. A kind not listed here is no
// shape, so a new one has to be added to be selected with them.
bool istForm(const Anmerkung& a) {
  using enum AnmerkungsArt;
  switch (a.art) {
    case freihand:
    case marker:
    case linie:
    case pfeil:
    case rechteck:
    case ellipse:
    case wolke:
    case vieleck:
    case streckenzug:
    case messung:
    case flaeche:
    case umfang:
    case winkel:
    case polylinie:
      return true;
    default:
      return false;
  }
}

// Puts a line between two groups but never before the first, and an empty group leaves no trace.
// This way callers need not know which groups turned out empty.
void anhaengen(std::vector<KontextEintrag>& an, std::vector<KontextEintrag> neue) {
  if (neue.empty()) return;
  if (!an.empty()) an.push_back({});
  for (KontextEintrag& k : neue) an.push_back(std::move(k));
}

}  // namespace

// The editor keeps this handler, which holds a bare pointer to this object, so the object has to
// live as long as the menu can be called.
void SeitenKontextmenue::start() {
  e->kontextmenue = [this](BetrachterKontext k) { return zeigen(std::move(k)); };
}

// Adds nothing if the command is not registered or hides itself. titel and zeile replace only the
// text and the id of the row: "bildschirmfoto" below still runs "schnappschuss".
void SeitenKontextmenue::befehl(Zeilen& aus, std::string_view id, std::string titel, std::string zeile) {
  const Befehl* b = e->befehl(id);
  if (!b || (b->sichtbar && !b->sichtbar())) return;
  // The action keeps a copy of the id and looks the command up again when chosen, instead of
  // relying on the pointer.
  aus.push_back({.id = zeile.empty() ? b->id : std::move(zeile),
                 .symbol = b->symbol,
                 .text = titel.empty() ? tr(b->titel) : std::move(titel),
                 .kuerzel = b->kuerzel,
                 .aktion = [this, id = b->id] { e->befehlen(id); },
                 .haken = b->haken ? std::optional(b->haken()) : std::nullopt,
                 .aktiv = e->erlaubt(*b)});
}

Aufgabe<> SeitenKontextmenue::zeigen(BetrachterKontext k) {
  // A draft of form fields comes before everything else; if it has no menu for this place, the
  // search goes on below.
  if (const auto entwurf = e->teil<FeldEntwurf>())
    if (auto eintraege = entwurf->menue(k.stelle))
      co_return co_await kontextmenueZeigen(k.fenster, std::move(*eintraege));
  const PdfRechte& rechte = e->bearbeitung->rechte();  // those of the document: its display copy has none
  // With text selected, the menu is about the text, even if an annotation lies under the pointer.
  if (!k.auswahl && rechte.kommentieren) {
    if (const auto a = e->gewiss<AnmerkungsBefehle>()->anmerkungBei(k.fenster)) {
      const auto menue = e->teil<AnmerkungsMenue>();
      std::optional<PdfPunkt> hier;
      // Stays empty if the place is unknown or on another page than the annotation, as its
      // coordinates would mean nothing there.
      if (k.stelle && k.stelle->index == a->seite) hier = PdfPunkt{k.stelle->punkt.x, k.stelle->punkt.y};
      co_return co_await kontextmenueZeigen(k.fenster, menue->eintraege(a->seite, a->anmerkung, hier),
                                            menue->titel(a->seite, a->anmerkung));
    }
  }
  // Decides about each entry that takes the text out of the document: copying, searching with it,
  // reading it aloud, making a new document.
  const bool kopierbar = k.auswahl && rechte.kopieren;
  Zeilen alle;
  if (kopierbar)
    alle.push_back(
        {.id = "kopieren", .symbol = "kopieren", .text = tr("Kopieren"), .kuerzel = strg("C"), .aktion = [this] {
           return e->betrachter.kopieren();
         }});
  if (!e->betrachter.allesAusgewaehlt())
    alle.push_back({.id = "alles",
                    .symbol = "alles_auswaehlen",
                    .text = tr("Alles auswählen"),
                    .kuerzel = strg("A"),
                    .aktion = [this] { e->betrachter.allesAuswaehlen(); }});
  if (k.auswahl)
    alle.push_back({.id = "aufheben", .symbol = "auswahl_aufheben", .text = tr("Auswahl aufheben"), .aktion = [this] {
                      e->betrachter.auswahlAufheben();
                    }});
  if (k.auswahl && rechte.kommentieren) anhaengen(alle, auswahlZeilen(kopierbar));
  Zeilen sonst;
  if (rechte.kommentieren)
    sonst.push_back({.id = "lesezeichen",
                     .symbol = "lesezeichen_plus",
                     .text = tr("Lesezeichen hinzufügen …"),
                     .aktion = [this, k] { return lesezeichen(k.auswahl); }});
  // Text that may not be copied is not used for searching either; the plain search command takes
  // the place of both entries.
  if (kopierbar) {
    sonst.push_back(
        {.id = "suchen", .symbol = "suchen", .text = tr("Im Dokument suchen"), .kuerzel = strg("F"), .aktion = [this] {
           return e->gewiss<TextAuswahlBefehle>()->suchen();
         }});
    sonst.push_back({.id = "web", .symbol = "webseite", .text = tr("Im Internet suchen (Google)"), .aktion = [this] {
                       return imInternet();
                     }});
  } else {
    befehl(sonst, "suchen");
  }
  const auto vorlesen = e->teil<VorleseTeil>();
  // Text and action hang on the same captured value, so the entry does what it says even if the
  // selection changes meanwhile. A selection that may not be copied leads to reading the page.
  sonst.push_back({.id = "vorlesen",
                   .symbol = "vorlesen",
                   .text = kopierbar ? tr("Auswahl vorlesen") : tr("Seite vorlesen"),
                   .aktion = [=] { return kopierbar ? vorlesen->auswahlVorlesen() : vorlesen->seiteVorlesen(); }});
  anhaengen(alle, std::move(sonst));
  // The index is checked against the page count because stellenZeilen() reads the annotations of
  // that page.
  if (!k.auswahl && k.stelle && k.stelle->index < e->bearbeitung->seitenzahl())
    anhaengen(alle, stellenZeilen(*k.stelle));
  Zeilen ende;
  if (!k.auswahl) {
    befehl(ende, "schnappschuss", tr("Bildschirmfoto (Bereich aufziehen)"), "bildschirmfoto");
    // With a single document there is nothing to switch to.
    if (Arbeitsbereich::instanz().dokumente.size() > 1) {
      ende.push_back({.id = "dokument_voriges",
                      .symbol = "klappe_links",
                      .text = tr("Voriges Dokument"),
                      .kuerzel = strg("Umschalt+Tab"),
                      .aktion = [this] { dokumentWechseln(-1); }});
      ende.push_back({.id = "dokument_naechstes",
                      .symbol = "klappe_rechts",
                      .text = tr("Nächstes Dokument"),
                      .kuerzel = strg("Tab"),
                      .aktion = [this] { dokumentWechseln(1); }});
    }
  }
  befehl(ende, "drucken");
  if (!k.auswahl) befehl(ende, "eigenschaften");
  anhaengen(alle, std::move(ende));
  co_await kontextmenueZeigen(k.fenster, std::move(alle));
}

// ---------------------------------------------------------------- selected text

SeitenKontextmenue::Zeilen SeitenKontextmenue::auswahlZeilen(bool kopierbar) {
  const auto t = e->teil<TextAuswahlBefehle>();
  using enum AnmerkungsArt;
  // The id doubles as the symbol. Each action keeps its own hold on the text part, as it runs only
  // after this method has returned.
  const auto marke = [t](const char* id, std::string text, AnmerkungsArt art, std::optional<uint32_t> farbe = {}) {
    return KontextEintrag{
        .id = id, .symbol = id, .text = std::move(text), .farbe = farbe, .aktion = [=] { return t->markieren(art); }};
  };
  // The empty braces in the list are an entry without an id, which is shown as a line.
  Zeilen z{marke("hervorheben", tr("Text hervorheben"), hervorheben, 0xFFF9A825),
           marke("unterstreichen", tr("Text unterstreichen"), unterstreichen),
           marke("durchstreichen", tr("Text durchstreichen"), durchstreichen, 0xFFD32F2F),
           {.id = "ersetzen",
            .symbol = "text_ersetzen",
            .text = tr("Text ersetzen …"),
            .aktion = [t] { return t->ersetzen(); }},
           {.id = "einfuegen",
            .symbol = "einfuegemarke",
            .text = tr("Text einfügen"),
            .aktion = [t] { return t->einfuegen(); }},
           {},
           {.id = "kommentar",
            .symbol = "kommentar_plus",
            .text = tr("Kommentar hinzufügen …"),
            .aktion = [t] { return t->kommentieren(); }},
           {.id = "link", .symbol = "link", .text = tr("Link hinzufügen …"), .aktion = [v = e->teil<VerweisBefehle>()] {
              return v->auswahlVerlinken();
            }}};
  // Offered only if the editor has been given a way to open new documents, and only if the text
  // may be taken out.
  if (e->neuesDokumentAus && kopierbar)
    z.push_back({.id = "dokument_aus_auswahl",
                 .symbol = "dokument_neu",
                 .text = tr("Neues Dokument aus Auswahl"),
                 .aktion = [this] { return neuesDokument(); }});
  return z;
}

Aufgabe<> SeitenKontextmenue::neuesDokument() {
  const auto zeilen = co_await e->gewiss<TextAuswahlBefehle>()->zeilen();
  // Fetching the lines takes a while; the editor may be gone by then or nothing selected.
  if (zeilen.empty() || !e->gezeigt()) co_return;
  // Starts from the first line and not from an empty rectangle, so that the origin of the page is
  // not drawn in. If the selection spans several pages, only the first one is used.
  PdfRechteck r = zeilen.front().zeilen.front();
  for (const PdfRechteck& z : zeilen.front().zeilen) r = r.vereint(z);
  co_await e->neuesDokumentAus(zeilen.front().seite, r.erweitert(RAND));
}

// Without a selection the place goes on with its defaults. With one, its text becomes the title
// and its start the target.
Aufgabe<> SeitenKontextmenue::lesezeichen(bool zurAuswahl) {
  LesezeichenOrt ort;
  if (zurAuswahl) {
    const auto ziel = co_await e->gewiss<TextAuswahlBefehle>()->ziel();
    // Splitting into words and joining them with single spaces turns line breaks in the selection
    // into plain spaces.
    std::string titel = verbunden(woerter(co_await e->betrachter.auswahlText()), " ");
    // The limit counts UTF-16 units and includes the ellipsis: a title of 121 units is cut to 119
    // plus one for the sign, which makes 120.
    if (utf16Laenge(titel) > TITEL_LAENGE) titel = utf16Teil(titel, 0, TITEL_LAENGE - 1) + "…";
    // An empty text leaves the title unset instead of setting an empty one.
    if (!titel.empty()) ort.titel = titel;
    if (ziel) ort.seite = ziel->seite, ort.oben = ziel->oben;
  }
  if (e->gezeigt()) co_await e->gewiss<LesezeichenBefehle>()->neu(ort);
}

Aufgabe<> SeitenKontextmenue::imInternet() {
  const std::string text = getrimmt(co_await e->betrachter.auswahlText());
  // A blank selection ends here silently; the message appears only if there was an address and it
  // could not be opened.
  if (!text.empty() && !co_await adresseOeffnen(websucheAdresse(text))) e->meldung(tr("Link ließ sich nicht öffnen"));
}

// ---------------------------------------------------------------- a place on a page

SeitenKontextmenue::Zeilen SeitenKontextmenue::stellenZeilen(SeitenStelle ort) {
  const bool darf = e->bearbeitung->rechte().kommentieren;
  const auto ab = e->teil<AnmerkungsBefehle>();
  const auto st = e->gewiss<AnmerkungsTeil>()->steuerung;
  const PunktAufSeite punkt{.punkt = {ort.punkt.x, ort.punkt.y}, .seite = ort.index};
  Zeilen z;
  if (darf) {
    z.push_back({.id = "kommentar_hier",
                 .symbol = "kommentar_plus",
                 .text = tr("Kommentar hinzufügen"),
                 .unter = notizen(ort)});
    // Collects the commands of all parts that can act on a point, so a new one appears here
    // without a change to this menu. The place is captured by value, because the action runs
    // later.
    for (const Befehl& b : e->befehle())
      if (b.hier)
        z.push_back({.id = b.id, .symbol = b.symbol, .text = tr(b.titel), .aktion = [hier = b.hier, ort] {
                       return hier(ort.index, ort.punkt.x, ort.punkt.y);
                     }});
    const auto entwurf = e->teil<FeldEntwurf>();
    // Decided once for the entry: form fields waiting to be pasted come before annotations. With
    // neither, the entry is shown but cannot be chosen.
    const bool felder = entwurf && entwurf->kannEinfuegen();
    z.push_back({.id = "einfuegen_hier",
                 .symbol = "einfuegen",
                 .text = tr("Einfügen"),
                 .kuerzel = strg("V"),
                 .aktion = [=] { felder ? entwurf->einfuegen(punkt.seite, punkt.punkt) : ab->einfuegenHier(punkt); },
                 .aktiv = felder || !AnmerkungsAblage::leer()});
    z.push_back({});
  }
  // The hand is ticked only while the zoom tool is off, since that tool is a flag beside the mode,
  // which can still say hand.
  z.push_back({.id = "w_hand",
               .symbol = "hand",
               .text = tr("Hand"),
               .aktion = [st] { st->modusSetzen(Modus::hand); },
               .haken = st->modus == Modus::hand && !st->zoomWerkzeug});
  if (darf)
    z.push_back({.id = "w_auswahl",
                 .symbol = "auswahl",
                 .text = tr("Anmerkungen auswählen"),
                 .aktion = [st] { st->modusSetzen(Modus::auswahl); },
                 .haken = st->modus == Modus::auswahl});
  z.push_back({.id = "w_lupe",
               .symbol = "lupe",
               .text = tr("Lupe"),
               .aktion = [this] { e->neu([&] { e->ansicht.lupe = !e->ansicht.lupe; }); },
               .haken = e->ansicht.lupe});
  befehl(z, "zoom_werkzeug", {}, "w_zoom");
  if (darf) {
    // Shown but inactive on a page without annotations.
    z.push_back({.id = "auswaehlen",
                 .symbol = "auswahl",
                 .text = tr("Auswählen"),
                 .aktiv = !e->eintrag(ort.index)->anmerkungen.empty(),
                 .unter = waehlen(ort.index)});
    z.push_back({.id = "abwaehlen",
                 .symbol = "auswahl_aufheben",
                 .text = tr("Abwählen"),
                 .aktion = [st] { st->imWerkzeugAuswaehlen({}); },
                 .aktiv = st->auswahl.has_value()});
  }
  // Scale and measured values appear only while a measuring or counting tool is chosen.
  if (misst(st->werkzeug)) {
    z.push_back({});
    z.push_back({.id = "seite_massstab",
                 .symbol = "massstab",
                 .text = tr("Maßstab einstellen …"),
                 .aktion = [m = e->teil<MassstabBefehle>()] { return m->waehlen(); }});
    befehl(z, "seite_messwerte_csv");
  }
  z.push_back({});
  z.push_back({.id = "springe", .symbol = "seiten_zahl", .text = tr("Springe zu"), .unter = springen(ort.index)});
  return z;
}

SeitenKontextmenue::Zeilen SeitenKontextmenue::notizen(SeitenStelle ort) {
  const auto st = e->gewiss<AnmerkungsTeil>()->steuerung;
  const auto ab = e->teil<AnmerkungsBefehle>();
  Zeilen z;
  for (const auto& f : werkzeuge::markerFarben) {
    // Drops the top byte of the colour and writes the other three as hex digits: 0xFFF9A825
    // becomes "F9A825", which makes the id of each row differ with its colour.
    const std::string hex = gross(hexText(std::string{char(f.farbe >> 16), char(f.farbe >> 8), char(f.farbe)}));
    z.push_back({.id = "kommentar_" + hex,
                 .symbol = "notiz",
                 .text = tr(f.name),
                 .farbe = f.farbe,
                 .aktion = [=, farbe = f.farbe] {
                   // The order matters: werkzeugTippen() is told only the place, so the note tool
                   // and its colour have to be set before.
                   st->waehlen(AnmerkungsArt::notiz);
                   st->stil({.farbe = farbe});
                   ab->werkzeugTippen({.punkt = {ort.punkt.x, ort.punkt.y}, .seite = ort.index});
                 }});
  }
  return z;
}

SeitenKontextmenue::Zeilen SeitenKontextmenue::waehlen(int seite) {
  using enum AnmerkungsArt;
  using Test = std::function<bool(const Anmerkung&)>;
  // Copies the kinds into a vector, because the array behind an initializer_list is gone before
  // the test runs.
  const auto eine = [](std::initializer_list<AnmerkungsArt> arten) {
    return Test(
        [liste = std::vector(arten)](const Anmerkung& a) { return std::count(liste.begin(), liste.end(), a.art) > 0; });
  };
  // The test is kept in the action and applied to the page only when the entry is chosen, so it
  // sees the annotations of that moment.
  const auto zeile = [&](const char* id, const char* symbol, std::string text, Test test) {
    return KontextEintrag{
        .id = id, .symbol = symbol, .text = std::move(text), .aktion = [s = e->teil<SeitenBefehle>(), seite, test] {
          s->anmerkungenWaehlen(seite, test);
        }};
  };
  return {
      zeile("auswaehlen_alle", "alles_auswaehlen", tr("Alle Anmerkungen der Seite"),
            [](const Anmerkung&) { return true; }),
      zeile("auswaehlen_formen", "freihand", tr("Formen"), istForm),
      zeile("auswaehlen_texte", "text", tr("Texte und Notizen"), eine({text, textkasten, legende, notiz})),
      zeile("auswaehlen_bilder", "bild", tr("Bilder, Stempel, Unterschriften"), eine({bild, stempel, unterschrift}))};
}

// Pages count from 0. On page 0 the previous page would be -1 and on the last one the next would
// be past the end; those entries are inactive, so such a target is not used.
SeitenKontextmenue::Zeilen SeitenKontextmenue::springen(int seite) {
  const int letzte = e->bearbeitung->seitenzahl() - 1;
  const auto zeile = [this](const char* id, const char* symbol, std::string text, int ziel, bool aktiv,
                            std::string kuerzel = {}) {
    return KontextEintrag{.id = id,
                          .symbol = symbol,
                          .text = std::move(text),
                          .kuerzel = std::move(kuerzel),
                          .aktion = [this, ziel] { e->zuSeite(ziel); },
                          .aktiv = aktiv};
  };
  Zeilen z{zeile("springe_erste", "erste_seite", tr("Erste Seite"), 0, seite > 0, "Pos1"),
           zeile("springe_vorige", "klappe_links", tr("Vorherige Seite"), seite - 1, seite > 0),
           zeile("springe_naechste", "klappe_rechts", tr("Nächste Seite"), seite + 1, seite < letzte),
           zeile("springe_letzte", "letzte_seite", tr("Letzte Seite"), letzte, seite < letzte, "Ende"),
           {.id = "springe_seite",
            .symbol = "seiten_zahl",
            .text = tr("Gehe zu Seite …"),
            .aktion = [this] { return e->seiteWaehlen(); }},
           {}};
  // The commands keep their own condition and shortcut and only get ids that fit this submenu.
  befehl(z, "ansicht_zurueck", {}, "springe_zurueck");
  befehl(z, "ansicht_vor", {}, "springe_vor");
  return z;
}

void SeitenKontextmenue::dokumentWechseln(int richtung) {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  const int anzahl = int(a.dokumente.size());
  // Wraps around at both ends. Adding the count keeps the value from going negative: with three
  // documents, going back from 0 gives (0 - 1 + 3) % 3 = 2, while -1 % 3 would be -1.
  a.waehlen((a.indexVon(a.aktiverTab()) + richtung + anzahl) % anzahl);
}

}  // namespace ostrel
