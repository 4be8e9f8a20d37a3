/*
 * Carries out the commands that rebuild pages or write them to a converted copy: size, crop,
 * colours, backgrounds, overlays, scans, sheets and PDF/A. A command that changes the document
 * first asks darfAendern(), then opens its dialog, makes the change through aendern() or
 * aendernMit() and reports the result. The document can change while a dialog is open, so commands
 * for certain pages remember them beforehand and look them up again afterwards; if that yields
 * nothing, they stop. Page sets hold indexes from 0, and where a set is optional, no value means
 * all pages. The two commands that write a copy ask about export and visibility instead.
 */
#include "widgets/seiten/seiten_umbau.h"

#include <cairo.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "data/bilder/bild_vorbereiten.h"
#include "data/dokument/nur_sichtbares.h"
#include "data/dokument/verdecktes.h"
#include "data/modell/seiten/zusatz_orte.h"
#include "data/seiteninhalt/seiten/blatt.h"
#include "engine/seiteneinheit.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/lesbar.h"
#include "ui/fragebogen.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/kern/geschwaerztes.h"
#include "widgets/seiten/seiten_dialoge.h"
#include "widgets/seiten/seiten_wahl.h"

namespace ostrel {
namespace {

std::string zahl(int n) { return std::to_string(n); }
// Turning round an empty selection selects everything: three pages give {0, 1, 2}.
SeitenWahl alleSeiten(const EditorKontext& e) { return auswahlUmkehren({}, e.bearbeitung->seitenzahl()); }

// The pages on which photos placed there hide most of such a text: they are comments, which lie above the page.
std::string hinterFotos(const EditorKontext& e, const SeitenZusatz& zusatz, const std::optional<SeitenWahl>& seiten) {
  // At most twelve numbers are listed. The loop stops after a thirteenth hit, which only shows
  // that there are more and is replaced by "…" at the end; exactly twelve hits are listed in full.
  constexpr size_t MEISTE = 12;
  std::vector<std::string> aus;
  const int n = e.bearbeitung->seitenzahl();
  for (int i = 0; i < n && aus.size() <= MEISTE; ++i) {
    const SeitenEintrag& s = *e.eintrag(i);
    std::vector<PdfRechteck> fotos;
    // A photo that lets something shine through does not count, only one at full opacity.
    for (const AnmerkungPtr& a : s.anmerkungen)
      if (a->art == AnmerkungsArt::bild && a->deckkraft == 1) fotos.push_back(a->umriss());
    if (fotos.empty() || (seiten && !seiten->contains(i))) continue;
    const int drehung = int(s.seite->rotation());
    double breite = s.seite->width(), hoehe = s.seite->height();
    // For odd rotation values width and height change places: 612 by 792 goes to zusatzOrte() as
    // 792 by 612.
    if (drehung & 1) std::swap(breite, hoehe);
    // The text can differ from page to page, as it gets the page number and the total, so its
    // places are worked out for each page.
    const auto orte = zusatzOrte(zusatz, e.bearbeitung->zusatzText(s, zusatz, i + 1, n), drehung, breite, hoehe);
    const auto verdeckt = std::ranges::count_if(orte, [&](PdfPunkt p) {
      return std::ranges::any_of(fotos, [&](const PdfRechteck& f) { return f.enthaelt(p); });
    });
    // More than half of the places must be covered: 6 of 10 count, 5 of 10 do not. A page without
    // any places gives 0 > 0 and is not listed.
    if (2 * verdeckt > std::ssize(orte)) aus.push_back(zahl(i + 1));
  }
  if (aus.size() > MEISTE) aus.back() = "…";
  return verbunden(aus, ", ");
}

// None for all pages.
std::optional<SeitenWahl> nurMarkierte(const EditorKontext& e) {
  // Turns an empty set into no value, which the commands below pass on as "all pages".
  SeitenWahl markierte = markierteSeiten(e);
  return markierte.empty() ? std::nullopt : std::optional(std::move(markierte));
}

// ---------------------------------------------------------------- dialogs that only these commands have

class AlsBildDialog : public Fragebogen<bool, std::pair<bool, int>> {  // asks with marked pages; all pages, dpi
  // frage() tells whether pages are marked and only changes the titles. Each of the four tiles
  // answers at once with its scope and resolution, so cancelling is the only button.
  Knoten bauen() override {
    Kinder k{
        erklaerung(tr("Der Inhalt wird ein Bild: Text lässt sich danach nicht mehr suchen, kopieren oder ändern. "
                      "Kommentare und Formularfelder bleiben. Rückgängig ist möglich"))};
    for (const bool alle : {false, true})
      for (const int dpi : {150, 300})
        k.dazu(Kachel({.titel = tr(alle      ? trSpaeter("Alle Seiten, {0} dpi")
                                   : frage() ? trSpaeter("Markierte Seiten, {0} dpi")
                                             : trSpaeter("Aktuelle Seite, {0} dpi"),
                                   {zahl(dpi)}),
                       .symbol = "bild",
                       .bei =
                           [this, alle, dpi] {
                             antworten({alle, dpi});
                           }})
                   .als((alle ? "als_bild_alle_" : "als_bild_") + zahl(dpi)));
    return DialogRahmen({.titel = tr("Seiten in Bilder umwandeln"),
                         .inhalt = Spalte(std::move(k), 6),
                         .knoepfe = {abbrechen()},
                         .breite = 440});
  }
};

// The colours go to the document as one value and the choice about comments as a separate
// argument, so they are kept apart here too.
struct FarbAntwort {
  Einfaerbung farben{};
  bool kommentare = false;
};
// Choosing a scheme only stores its index and rebuilds the dialog; the answer is put together when
// the button is pressed. frage() tells whether pages are marked and changes the button's label,
// while the caller decides which pages are coloured.
class EinfaerbenDialog : public Fragebogen<bool, FarbAntwort> {
  size_t _schema = 0;
  bool _bilder = false, _kommentare = false;

  // Both colours are 0xRRGGBB without an alpha part, as textprobeMalen() takes them apart.
  struct Schema {
    std::string_view name;
    uint32_t text, grund;
  };
  // The names are fixed at compile time and go through tr() only when the dialog is built, so they
  // appear in the language set at that moment.
  static constexpr std::array<Schema, 6> SCHEMATA{
      {{trSpaeter("Weiß auf Schwarz"), 0xFFFFFF, 0x000000},
       {trSpaeter("Gelb auf Schwarz"), 0xFFEB3B, 0x000000},
       {trSpaeter("Grün auf Schwarz"), 0x7CFC00, 0x000000},
       {trSpaeter("Schwarz auf Sepia"), 0x3B2F1E, 0xF4ECD8},
       {trSpaeter("Dunkelblau auf Hellgrau"), 0x0D2A6B, 0xE8E8E8},
       {trSpaeter("Schwarz auf Weiß (bunte Farben entfernen)"), 0x000000, 0xFFFFFF}}};

  static Knoten probe(const Schema& s) {
    // The painter keeps its own copy of the scheme. The number behind it is derived from both
    // colours and differs among the six schemes; black on white gives 0 * 31 + 0xFFFFFF + 1 =
    // 0x1000000.
    return Malen([s](cairo_t* c, double b, double h) { textprobeMalen(c, b, h, s.text, s.grund); },
                 s.text * 31 + s.grund + 1)
        .durchlaessig()
        .groesse(56, 28);
  }
  static void textprobeMalen(cairo_t* c, double b, double h, uint32_t text, uint32_t grund);

  Knoten bauen() override {
    Kinder zeilen;
    for (size_t i = 0; i < SCHEMATA.size(); ++i)
      zeilen.dazu(Kachel({.titel = tr(SCHEMATA[i].name),
                          .symbol = i == _schema ? "optionsfeld" : "optionsfeld_leer",
                          .bei = [this, i] { neuBauen([&] { _schema = i; }); },
                          .dahinter = {probe(SCHEMATA[i])},
                          .gewaehlt = i == _schema,
                          .dicht = true})
                      .als("einfaerben_" + std::to_string(i)));
    return DialogRahmen(
        {.titel = tr("Seiten neu einfärben"),
         .inhalt =
             Spalte({erklaerung(tr("Dunkles wird zur Textfarbe, Helles zur Hintergrundfarbe. Rückgängig machbar.")),
                     Spalte(std::move(zeilen), 2), haken("einfaerben_bilder", tr("Auch Bilder und Scans"), _bilder),
                     haken("einfaerben_kommentare", tr("Auch eigene Kommentare"), _kommentare)},
                    10),
         .knoepfe = {abbrechen(), bestaetigen("einfaerben_ok",
                                              frage() ? tr("Markierte Seiten einfärben") : tr("Alle Seiten einfärben"),
                                              [this] {
                                                // Looked up at the press, so the scheme chosen last
                                                // counts.
                                                const Schema& s = SCHEMATA[_schema];
                                                antworten({{s.text, s.grund, _bilder}, _kommentare});
                                              })},
         .breite = 460});
  }
};

void EinfaerbenDialog::textprobeMalen(cairo_t* c, double b, double h, uint32_t text, uint32_t grund) {
  const auto farbe = [&](uint32_t f) {
    // Takes the three bytes apart and scales them to 0 to 1: 0xFFEB3B gives 255, 235 and 59, that
    // is 1.0, 0.92 and 0.23.
    cairo_set_source_rgb(c, (f >> 16 & 255) / 255.0, (f >> 8 & 255) / 255.0, (f & 255) / 255.0);
  };
  farbe(grund);
  cairo_paint(c);
  farbe(text);
  cairo_select_font_face(c, "sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
  cairo_set_font_size(c, 14);
  cairo_text_extents_t m;
  cairo_text_extents(c, "Abc", &m);
  // Centres the ink and not the origin of the text, hence the bearings are subtracted. With a
  // width of 56, ink 28 wide and a bearing of 1, the text starts at 14 - 1 = 13.
  cairo_move_to(c, (b - m.width) / 2 - m.x_bearing, (h - m.height) / 2 - m.y_bearing);
  cairo_show_text(c, "Abc");
  farbe(0x9E9E9E);
  // A line of width 1 lies half on either side of its path. The offset of 0.5 makes it fill one
  // row of pixels instead of half covering two.
  cairo_rectangle(c, 0.5, 0.5, b - 1, h - 1);
  cairo_set_line_width(c, 1);
  cairo_stroke(c);
}

// The answer is itself a bool, whether comments are converted too. "No" is therefore a valid
// answer and differs from cancelling, which gives no value.
class GraustufenDialog : public Fragebogen<bool, bool> {
  bool _kommentare = true;
  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("In Graustufen umwandeln"),
         .inhalt =
             Spalte({erklaerung(tr("Text, Linien und Bilder werden grau, z. B. für den Schwarzweißdruck. Bilder mit "
                                   "Transparenz bleiben farbig.")),
                     haken("grau_kommentare", tr("Auch eigene Kommentare"), _kommentare)},
                    12),
         .knoepfe = {abbrechen(),
                     bestaetigen("grau_ok", frage() ? tr("Markierte Seiten umwandeln") : tr("Alle Seiten umwandeln"),
                                 [this] { antworten(_kommentare); })},
         .breite = 440});
  }
};

struct ScanAntwort {
  std::string art;
  bool alle;
};
// With marked pages the box for all pages is left out, so _alle keeps its false and the answer
// means the marked ones.
class ScanDialog : public Fragebogen<bool, ScanAntwort> {
  std::string _art = "kontrast";
  bool _alle = false;
  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Scans aufbereiten"),
         .inhalt =
             Spalte({erklaerung(tr(
                         "Für gescannte Seiten. Die Seiten werden dabei als Bild neu aufgebaut: Text lässt sich danach "
                         "nicht mehr markieren, bis die Texterkennung gelaufen ist. Kommentare bleiben, Rückgängig ist "
                         "möglich.")),
                     optionen("scan_art",
                              {wahl("kontrast", tr("Papier aufhellen, Schrift kräftiger"), "scan_kontrast"),
                               wahl("sw", tr("Schwarzweiß"), "scan_sw"), wahl("grau", tr("Graustufen"), "scan_grau"),
                               wahl("umkehren", tr("Farben umkehren"), "scan_umkehren")},
                              _art),
                     frage() ? Knoten() : haken("scan_alle", tr("Alle Seiten statt nur der aktuellen"), _alle)},
                    12),
         .knoepfe = {abbrechen(), bestaetigen("scan_ok", tr("Aufbereiten"),
                                              [this] {
                                                antworten({_art, _alle});
                                              })},
         .breite = 440});
  }
};

}  // namespace

// Describes for the dialogs what a command will touch. The count is used only if there are marks;
// without them the given set is taken to be the current page.
std::string SeitenUmbau::umfang(const SeitenWahl& seiten) const {
  return markierteSeiten(*e).empty() ? tr("nur die aktuelle Seite")
                                     : tr("{0} markierte Seite(n)", {std::to_string(seiten.size())});
}

// ---------------------------------------------------------------- size

Aufgabe<> SeitenUmbau::groesseAendern(SeitenWahl seiten) {
  // An empty set has to stop here, because the first page of the set supplies the size shown in
  // the dialog.
  if (seiten.empty() || !e->darfAendern()) co_return;
  // Taken before the dialog opens, since the indexes in seiten may point to other pages by the
  // time it is answered.
  const GemerkteSeiten gemerkt(e, seiten);
  const PdfPagePtr seite = e->eintrag(*seiten.begin())->seite;
  // Millimetres for one unit of the page. At one point per unit, 595 units are about 210 mm; at
  // two points per unit they are about 420.
  const double mm = punkteJeEinheit(seite) / PUNKTE_JE_MM;
  const auto w = co_await groesseDialog(
      {.umfang = umfang(seiten), .breiteMm = seite->width() * mm, .hoeheMm = seite->height() * mm});
  // Cancelling and pages that cannot be found again both end up as no value, so one check covers
  // the two.
  const auto jetzt = w ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  const SeitenWahl welche = w->alle ? alleSeiten(*e) : *jetzt;
  // Has to be worked out before the change, while the pages still have their old sizes. Scaled
  // content is not cut off, so the question arises only without scaling.
  const bool schneidetAb = !w->skalieren && std::ranges::any_of(welche, [&](int i) {
    constexpr double UNMERKLICH = 0.5;  // millimetres: sizes are rounded
    const PdfPagePtr alt = e->eintrag(i)->seite;
    const double mmHier = punkteJeEinheit(alt) / PUNKTE_JE_MM;
    // One side that is too long is enough. For a target width of 210 mm, a page of 210.3 mm passes
    // as rounding, one of 211 mm does not.
    return alt->width() * mmHier > w->breiteMm + UNMERKLICH || alt->height() * mmHier > w->hoeheMm + UNMERKLICH;
  });
  int anzahl = 0;
  // The inner coroutine writes to locals of this one by reference. That works because it is
  // awaited here, so they outlive it.
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    anzahl = co_await e->bearbeitung->groesseAendern(welche, w->ausrichtungX, w->ausrichtungY, w->skalieren,
                                                     w->breiteMm * PUNKTE_JE_MM, w->hoeheMm * PUNKTE_JE_MM);
  });
  if (!gut) co_return;
  std::string meldung = tr("Größe von {0} Seite(n) geändert", {zahl(anzahl)});
  if (schneidetAb)
    meldung += "\n" + tr("Was abgeschnitten ist, bleibt unsichtbar in der Datei, bis Sie das Dokument bereinigen.");
  e->meldung(std::move(meldung));
}

Aufgabe<> SeitenUmbau::zuschneiden(SeitenWahl seiten) {
  if (seiten.empty() || !e->darfAendern()) co_return;
  const GemerkteSeiten gemerkt(e, seiten);
  const auto w = co_await zuschnittDialog(umfang(seiten));
  const auto jetzt = w ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  int anzahl = 0;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    const SeitenWahl welche = w->alle ? alleSeiten(*e) : *jetzt;
    if (!w->automatisch) {
      // Margins entered by hand are the same for all pages, so no boxes are passed; the dialog's
      // millimetres become points.
      anzahl = co_await e->bearbeitung->zuschneiden(
          welche, {},
          Raender{w->links * PUNKTE_JE_MM, w->oben * PUNKTE_JE_MM, w->rechts * PUNKTE_JE_MM, w->unten * PUNKTE_JE_MM});
      // Leaves the inner coroutine only; the message below still follows.
      co_return;
    }
    std::map<int, PdfRechteck> boxen;  // around notes in the margin, too
    // A fixed order, as the pages of the temporary document are matched by position: for {2, 5}
    // its page 0 belongs to index 2 and its page 1 to index 5.
    const std::vector<int> folge(welche.begin(), welche.end());
    const auto dokument = co_await PdfDocument::openData(co_await e->bearbeitung->gezeigt({.seiten = folge}));
    // A page for which no frame is found gets no entry in the map.
    for (size_t k = 0; k < folge.size(); ++k)
      if (const auto rahmen = co_await inhaltsRahmen(dokument->pages().at(k))) boxen[folge[k]] = *rahmen;
    co_await dokument->dispose();
    anzahl = co_await e->bearbeitung->zuschneiden(welche, std::move(boxen));
  });
  if (gut) e->meldung(tr("{0} Seite(n) zugeschnitten", {zahl(anzahl)}));
}

Aufgabe<> SeitenUmbau::normalisieren() {
  if (!e->darfAendern()) co_return;
  const auto flaeche = [](const PdfPagePtr& s) { return s->width() * s->height(); };
  const std::vector<PdfPagePtr> seiten = e->bearbeitung->seiten();
  // Needs at least one page, as does seiten[0] below. Among pages of equal area the first one
  // wins.
  const PdfPagePtr& groesste = *std::ranges::max_element(seiten, {}, flaeche);
  const auto format = [](const char* name) {
    // The result is used unchecked, so only names that papierformat() knows may be given here.
    const auto [breite, hoehe] = papierformat(name)->punkte();
    return Groessenvorschlag{name, breite, hoehe};
  };
  const auto w = co_await normalisierenDialog({{tr("Wie die erste Seite"), seiten[0]->width(), seiten[0]->height()},
                                               {tr("Wie die größte Seite"), groesste->width(), groesste->height()},
                                               format("A4"),
                                               format("A3"),
                                               format("Letter")});
  // This command takes all pages, so there is no set to look up again; it is enough that the
  // editor is still shown.
  if (!w || !e->gezeigt()) co_return;
  int anzahl = 0;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    anzahl = co_await e->bearbeitung->seitenNormalisieren(w->breite, w->hoehe, w->lageBeibehalten);
  });
  // Zero is an ordinary result here: no page had to be changed.
  if (gut)
    e->meldung(anzahl > 0 ? tr("{0} Seite(n) angepasst", {zahl(anzahl)}) : tr("Alle Seiten haben schon diese Größe"));
}

Aufgabe<> SeitenUmbau::alsBild(SeitenWahl seiten) {
  if (seiten.empty() || !e->darfAendern()) co_return;
  const GemerkteSeiten gemerkt(e, seiten);
  const auto w = co_await ausfuellen<AlsBildDialog>(!markierteSeiten(*e).empty());
  const auto jetzt = w ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  int anzahl = 0;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // The first part of the answer says whether all pages are meant, the second is the resolution
    // in dpi. All pages are counted now, after the dialog, so pages added in the meantime are
    // included.
    anzahl = co_await e->bearbeitung->seitenAlsBild(w->first ? alleSeiten(*e) : *jetzt, w->second, e->schritte());
  });
  if (gut) e->meldung(tr("{0} Seite(n) in Bilder umgewandelt", {zahl(anzahl)}));
}

// ---------------------------------------------------------------- what lies behind and above

Aufgabe<> SeitenUmbau::ueberlagern() {
  if (!e->darfAendern()) co_return;
  const SeitenWahl markierte = markierteSeiten(*e);
  // The set may be empty. The dialog is told so, and the lookup afterwards still has to give a
  // value for the command to go on.
  const GemerkteSeiten gemerkt(e, markierte);
  const auto w = co_await ueberlagernDialog(!markierte.empty());
  const auto jetzt = w ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  int anzahl = 0;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // Without the restriction to marked pages no value is passed, and the overlay goes on all
    // pages.
    anzahl = co_await e->bearbeitung->ueberlagern(
        w->datei.daten, w->einpassen, w->nurMarkierte ? std::optional(*jetzt) : std::nullopt, w->vorne, w->zuordnung);
  });
  if (gut) e->meldung(tr("{0} Seite(n) überlagert", {zahl(anzahl)}));
}

Aufgabe<> SeitenUmbau::hintergrund() {
  if (!e->darfAendern()) co_return;
  const SeitenWahl markierte = markierteSeiten(*e);
  // Both sets are remembered because the dialog decides only later which of them is meant.
  const GemerkteSeiten gemerkt(e, markierte), aktuelle(e, {e->seitenIndex()});
  const auto w = co_await hintergrundDialog(!markierte.empty(), e->seitenIndex());
  if (!w || !e->gezeigt()) co_return;
  std::optional<VorbereitetesBild> bild;
  if (w->bild) {
    // The image data is copied into the task, so the work in the background does not depend on the
    // dialog's answer.
    bild = co_await imHintergrund([daten = *w->bild] { return bildVorbereiten(daten); });
    if (!bild) co_return e->meldung(tr("Bild ließ sich nicht lesen"));
  }
  std::optional<SeitenWahl> seiten;
  if (w->seiten != "alle") {
    // Only the set that was chosen is looked up; the other one may have lost its pages without
    // stopping the command.
    seiten = (w->seiten == "markiert" ? gemerkt : aktuelle).jetzt();
    if (!seiten) co_return;
  }
  // Asked again because preparing the image took time, in which the editor may have been closed.
  if (!e->gezeigt()) co_return;
  // Neither an image nor a colour is how the dialog says "remove". From here on at least one of
  // them is there, so *w->farbe below has a value whenever there is no image.
  if (!w->bild && !w->farbe) {
    bool entfernt = false;
    // aendern() runs its function before it returns, so the result can be reported on the next
    // line.
    e->aendern([&] { entfernt = e->bearbeitung->hintergrundEntfernen(seiten); });
    co_return e->meldung(entfernt ? tr("Hintergrund entfernt") : tr("Kein Hintergrund zum Entfernen da"));
  }
  e->aendern([&] {
    if (bild)
      e->bearbeitung->hintergrundBildSetzen(bild->jpeg, bild->breite, bild->hoehe, seiten);
    else
      e->bearbeitung->hintergrundSetzen(*w->farbe, seiten);
  });
  e->meldung(tr("Hintergrund gesetzt, wird beim Speichern fest eingefügt"));
}

// Serves two commands that differ only in where the text stands: in the middle it is a watermark,
// anywhere else a header or footer. The dialog learns whether such a text exists already, so that
// it can offer to remove it.
Aufgabe<> SeitenUmbau::zusatz(bool wasserzeichen) {
  if (!e->darfAendern()) co_return;
  const auto dieserArt = [&](const SeitenZusatz& z) {
    // Both sides have to agree: a text in the middle matches if watermarks are meant, one at the
    // edge if they are not. Backgrounds belong to another command, and invisible additions are not
    // counted.
    return z.lage != ZusatzLage::hintergrund && (z.lage == ZusatzLage::mitte) == wasserzeichen && !z.unsichtbar();
  };
  const bool vorhanden = std::ranges::any_of(e->bearbeitung->eintraege(), [&](const SeitenEintragPtr& s) {
    return std::ranges::any_of(s->zusaetze, dieserArt);
  });
  const SeitenWahl markierte = markierteSeiten(*e);
  const GemerkteSeiten gemerkt(e, markierte), aktuelle(e, {e->seitenIndex()});
  const auto w = co_await zusatzDialog(vorhanden, wasserzeichen, markierte, e->seitenIndex());
  if (!w || !e->gezeigt()) co_return;
  // Removing takes no page set: it applies to this kind of text in the whole document, even if
  // pages are marked.
  if (w->entfernen) co_return e->aendern([&] { e->bearbeitung->zusaetzeEntfernen(wasserzeichen); });
  std::optional<SeitenWahl> seiten;
  // The choice of the current page goes before the marks; with neither, seiten stays without a
  // value and means all pages.
  if (w->nurAktuelle || !markierte.empty()) {
    seiten = (w->nurAktuelle ? aktuelle : gemerkt).jetzt();
    if (!seiten) co_return;
  }
  e->aendern([&] { e->bearbeitung->zusatzSetzen(*w->zusatz, seiten); });
  // Checked after the text is set, with the same set; nothing is awaited in between, so the
  // indexes still fit.
  if (const std::string verdeckt = hinterFotos(*e, *w->zusatz, seiten); !verdeckt.empty())
    e->meldung(tr("Fotos verdecken diesen Text auf Seite {0}", {verdeckt}));
}

// ---------------------------------------------------------------- colours and pictures

Aufgabe<> SeitenUmbau::einfaerben() {
  if (!e->darfAendern()) co_return;
  const auto markierte = nurMarkierte(*e);
  // Without marks an empty set is remembered, so the lookup after the dialog runs the same way in
  // both cases.
  const GemerkteSeiten gemerkt(e, markierte.value_or(SeitenWahl()));
  const auto w = co_await ausfuellen<EinfaerbenDialog>(markierte.has_value());
  const auto jetzt = w ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  BilderErgebnis ergebnis;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // Decided by markierte and not by the looked-up set: without marks that one is empty, while
    // "all pages" has to be passed as no value.
    ergebnis = co_await e->bearbeitung->einfaerben(w->farben, markierte ? jetzt : std::nullopt, w->kommentare);
  });
  if (!gut) co_return;
  e->meldung(ergebnis.uebersprungen > 0
                 ? tr("Seiten neu eingefärbt, {0} Bild(er) mit Transparenz unverändert", {zahl(ergebnis.uebersprungen)})
                 : tr("Seiten neu eingefärbt"));
}

Aufgabe<> SeitenUmbau::graustufen() {
  if (!e->darfAendern()) co_return;
  const auto markierte = nurMarkierte(*e);
  const GemerkteSeiten gemerkt(e, markierte.value_or(SeitenWahl()));
  const auto kommentare = co_await ausfuellen<GraustufenDialog>(markierte.has_value());
  // Asks whether there is an answer and not what it is: "without comments" is false inside the
  // optional and still goes on.
  const auto jetzt = kommentare ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  BilderErgebnis ergebnis;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    ergebnis = co_await e->bearbeitung->inGraustufen(markierte ? jetzt : std::nullopt, *kommentare);
  });
  if (!gut) co_return;
  e->meldung(ergebnis.uebersprungen > 0 ? tr("In Graustufen umgewandelt, {0} Bild(er) mit Transparenz bleiben farbig",
                                             {zahl(ergebnis.uebersprungen)})
                                        : tr("In Graustufen umgewandelt"));
}

Aufgabe<> SeitenUmbau::optimieren() {
  if (!e->darfAendern()) co_return;
  const auto w = co_await optimierenDialog();
  // The images of the whole document are meant, so no pages are remembered.
  if (!w || !e->gezeigt()) co_return;
  OptimierErgebnis ergebnis;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    ergebnis = co_await e->bearbeitung->bilderOptimieren(
        {.dpi = w->dpi, .farbe = w->farbbilderAlsJpeg, .qualitaet = w->qualitaet});
  });
  if (!gut) co_return;
  e->meldung(ergebnis.bilder > 0 ? tr("{0} Bild(er) verkleinert, etwa {1} MB gespart. Wirksam beim Speichern.",
                                      {zahl(ergebnis.bilder), megabytes(ergebnis.gespart)})
                                 : tr("Keine Bilder zum Verkleinern gefunden"));
}

Aufgabe<> SeitenUmbau::scansAufbereiten() {
  if (!e->darfAendern()) co_return;
  // Without marks this is the current page, which matches the dialog's box "all pages instead of
  // only the current one".
  const GemerkteSeiten gemerkt(e, gemeinteSeiten(*e));
  const auto w = co_await ausfuellen<ScanDialog>(!markierteSeiten(*e).empty());
  const auto jetzt = w ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  std::vector<GeradeSeite> fertige;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // The same operation as in geradeRichten() below, but with the kind of treatment chosen in the
    // dialog as a third argument.
    fertige = co_await e->bearbeitung->geradeRichten(w->alle ? alleSeiten(*e) : *jetzt, e->schritte(), w->art);
  });
  if (gut) e->meldung(tr("{0} Seite(n) aufbereitet", {std::to_string(fertige.size())}));
}

// Without marks this checks all pages, unlike scansAufbereiten(), which then starts from the
// current one.
Aufgabe<> SeitenUmbau::geradeRichten() {
  if (!e->darfAendern()) co_return;
  const auto markierte = nurMarkierte(*e);
  const GemerkteSeiten gemerkt(e, markierte.value_or(SeitenWahl()));
  const bool ja = co_await e->bestaetigen(
      tr("Erkennt schräg eingescannte Seiten (bis 5°) und dreht sie gerade. Diese Seiten werden dabei als Bild neu "
         "aufgebaut, erkannter Text muss danach neu erkannt werden. Gerade Seiten und normale PDF-Seiten bleiben "
         "unverändert.") +
          "\n\n" + tr("Das Bild hat 200 dpi: Feine Scans in Schwarzweiß werden dabei weicher und größer."),
      tr("Scans gerade richten"), markierte ? tr("Markierte Seiten prüfen") : tr("Alle Seiten prüfen"));
  const auto jetzt = ja ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  std::vector<GeradeSeite> fertige;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    fertige = co_await e->bearbeitung->geradeRichten(markierte ? *jetzt : alleSeiten(*e), e->schritte());
  });
  if (!gut) co_return;
  // The list holds the pages that were straightened, not those that were checked. It has to be
  // tested before fertige[0] is used for the example in the message.
  if (fertige.empty()) co_return e->meldung(tr("Alle Seiten sind gerade"));
  e->meldung(tr("{0} Seite(n) gerade gerichtet, z. B. Seite {1} um {2}°",
                {std::to_string(fertige.size()), zahl(fertige[0].seite + 1), kurzeZahl(fertige[0].winkel, 1)}));
}

// ---------------------------------------------------------------- other files

Aufgabe<> SeitenUmbau::proBlatt() {
  const auto w = co_await seitenProBlattDialog();
  if (!w || !e->gezeigt()) co_return;
  // The order of the questions matters: first whether export is allowed, then what is to be
  // visible. Each refusal ends the command before any work is done.
  if (!co_await darfExportieren(e, false)) co_return;
  const std::optional<Sichtwahl> sicht = co_await sichtErfragen(e);
  if (!sicht) co_return;
  co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        std::vector<std::string> hinweise;
        // The flattened file is only an intermediate step, made without protection and read again
        // by the next two. What it reports is collected and shown after saving.
        const FlachOptionen optionen{.mitSchutz = false,
                                     .hinweis = [&](std::string h) { hinweise.push_back(std::move(h)); }};
        // Reduced to what is visible before the pages are put on sheets, so the sheets are built
        // from the reduced pages.
        Bytes flach = co_await nurSichtbares(co_await e->bearbeitung->speichernAbgeflacht(optionen, *sicht));
        std::vector<std::string> dateien;  // sheets have none; those of pages are told already
        for (const AnhangPtr& a : e->bearbeitung->anhaenge())
          if (!a->seite) dateien.push_back(a->name);
        if (!dateien.empty())
          hinweise.push_back(tr("Beim Speichern nicht übernommen: {0}", {verbunden(dateien, ", ")}));
        Bytes pdf = co_await mehrereSeitenProBlatt(std::move(flach), w->spalten, w->zeilen, w->breite, w->hoehe);
        // Columns times rows give the number in the name: 2 by 2 becomes "4 pro Blatt".
        const std::string name =
            dateinameMitZusatz(e->bearbeitung->name, tr("{0} pro Blatt", {zahl(w->spalten * w->zeilen)}));
        const auto pfad = co_await pdfSpeichern(std::move(pdf), name, e->bearbeitung);
        // Without a path nothing was saved, and then the collected hints are not shown either.
        if (pfad) co_await flacheKopieMelden(e, *pfad, *sicht, {}, std::move(hinweise));
      },
      true);
}

Aufgabe<> SeitenUmbau::pdfA() {
  const PdfRechte& r = e->bearbeitung->rechte();
  // The result has no protection and so could not carry any restriction on. Therefore all four
  // rights are required, not just the one to copy.
  if (!(r.drucken && r.aendern && r.kopieren && r.kommentieren))
    co_return e->meldung(tr("Die Berechtigungen dieses PDFs erlauben kein PDF/A ohne Schutz"));
  // The question is asked only for a protected document; the second half is not evaluated
  // otherwise.
  if (e->bearbeitung->schutz() &&
      !co_await e->bestaetigen(tr("PDF/A erlaubt keine Verschlüsselung. Die PDF/A-Datei wird ohne Kennwortschutz "
                                  "gespeichert."),
                               tr("PDF/A ohne Kennwort"), tr("OK")))
    co_return;
  if (!co_await darfAusgeben(e, Ausgabeart::exportieren)) co_return;
  const std::optional<Sichtwahl> sicht = co_await sichtErfragen(e);
  if (!sicht) co_return;
  // Both are declared outside the task, because the message and the hints come only after it has
  // ended.
  std::optional<std::string> pfad;
  std::vector<std::string> hinweise;
  co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        PdfAErgebnis ergebnis = co_await e->bearbeitung->speichernAlsPdfA(*sicht);
        hinweise = std::move(ergebnis.hinweise);
        // Both sentences are fetched before the first is added. An empty one means there is
        // nothing to tell and is dropped.
        for (std::string& satz : std::vector{co_await ungesehenesHinweis(e->bearbeitung),
                                             co_await ueberschriebenesHinweis(e, e->bearbeitung->eintraege())})
          if (!satz.empty()) hinweise.push_back(std::move(satz));
        pfad = co_await pdfSpeichern(std::move(ergebnis.pdf), dateinameMitZusatz(e->bearbeitung->name, "PDFA"),
                                     e->bearbeitung);
      },
      true);
  if (!pfad) co_return;
  e->meldung(tr("Als PDF/A-2b gespeichert"));
  // The hints get a window of their own after the short message, provided the editor is still
  // shown after saving.
  if (!hinweise.empty() && e->gezeigt()) co_await e->hinweiseZeigen(std::move(hinweise), tr("Hinweise zu PDF/A"));
}

// Builds the list from a table, one row for each command. The actions look up the pages meant when
// they run and not when the list is made, so marks set later count. The page sets are passed by
// value, which lets the coroutines keep them while a dialog is open.
std::vector<Befehl> SeitenUmbau::befehle() {
  struct Zeile {
    const char* id;
    const char* symbol;
    std::string_view titel, hinweis;
    std::function<Aufgabe<>()> aktion;
  };
  const std::vector<Zeile> zeilen{
      {"pro_blatt", "pro_blatt", trSpaeter("Mehrere Seiten pro Blatt …"), trSpaeter("z. B. 2 A4 auf A3, als Kopie"),
       [this] { return proBlatt(); }},
      {"zuschneiden", "zuschneiden", trSpaeter("Seiten zuschneiden …"), "",
       [this] { return zuschneiden(gemeinteSeiten(*e)); }},
      {"groesse", "seitengroesse", trSpaeter("Seitengröße ändern …"), "",
       [this] { return groesseAendern(gemeinteSeiten(*e)); }},
      {"normalisieren", "normalisieren", trSpaeter("Seiten normalisieren …"), trSpaeter("Alle Seiten auf eine Größe"),
       [this] { return normalisieren(); }},
      {"gerade", "gerade_richten", trSpaeter("Scans gerade richten …"), "", [this] { return geradeRichten(); }},
      {"scans_aufbereiten", "kontrast", trSpaeter("Scans aufbereiten …"),
       trSpaeter("Kontrast, Schwarzweiß, Farben umkehren"), [this] { return scansAufbereiten(); }},
      {"als_bild", "bild", trSpaeter("Seiten in Bilder umwandeln …"), "",
       [this] { return alsBild(gemeinteSeiten(*e)); }},
      {"kopf", "kopf_fusszeile", trSpaeter("Kopf-/Fußzeile, Seitenzahlen …"), "", [this] { return zusatz(false); }},
      {"wasserzeichen", "wasserzeichen", trSpaeter("Wasserzeichen …"), "", [this] { return zusatz(true); }},
      {"hintergrund", "hintergrund", trSpaeter("Hintergrund …"), "", [this] { return hintergrund(); }},
      {"ueberlagern", "ueberlagern", trSpaeter("Seiten überlagern …"), trSpaeter("Planrahmen, Briefbogen aus PDF"),
       [this] { return ueberlagern(); }},
      {"graustufen", "graustufen", trSpaeter("In Graustufen umwandeln …"), "", [this] { return graustufen(); }},
      {"einfaerben", "einfaerben", trSpaeter("Seiten neu einfärben …"),
       trSpaeter("Text- und Hintergrundfarbe tauschen"), [this] { return einfaerben(); }},
      {"optimieren", "verkleinern", trSpaeter("Dateigröße verkleinern …"), "", [this] { return optimieren(); }},
      {"pdfa", "archiv", trSpaeter("Als PDF/A speichern …"), trSpaeter("Langzeitarchivierung"),
       [this] { return pdfA(); }}};
  std::vector<Befehl> liste;
  for (const Zeile& z : zeilen) {
    liste.push_back({.id = z.id, .symbol = z.symbol, .titel = z.titel, .aktion = z.aktion});
    // The view captured here points to a string literal, so it stays valid after the table is
    // gone. The text is translated at each call, and rows with an empty hint get no function at
    // all.
    if (!z.hinweis.empty()) liste.back().hinweis = [text = z.hinweis] { return tr(text); };
  }
  return liste;
}

}  // namespace ostrel
