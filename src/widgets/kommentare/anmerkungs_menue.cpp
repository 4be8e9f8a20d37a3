/*
 * Builds the context menu of an annotation as nested rows, and the menu that filters which
 * comments are shown. `eintraege` gathers the clicked annotation, its group and the clicked place
 * into one `Ziel`; the helpers then append rows or return a submenu, and an entry without id
 * divides them. A row made by `Ziel::zeile` first selects what it is about and then runs its
 * action, so actions that work on the selection find the right annotations. Filter rows go through
 * `zeigen` instead and leave the selection alone. A copied format outlives the menu.
 */
#include "widgets/kommentare/anmerkungs_menue.h"

#include <algorithm>

#include "data/dokument/ablage.h"
#include "data/export/kommentar_tabelle.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/massstab_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/notizfenster.h"
#include "widgets/kommentare/kommentar_befehle.h"
#include "widgets/kommentare/kommentar_dateien.h"
#include "widgets/kommentare/verweis_befehle.h"

namespace ostrel {
namespace {

using Gruppe = std::vector<AnmerkungPtr>;
using Zeilen = std::vector<KontextEintrag>;

// Empty until a format is copied. The rows that apply it are inactive until then, which is what
// lets their actions read it without asking.
std::optional<AnmerkungsStil> kopiertesFormat;  // one for all documents

bool hatSchrift(const AnmerkungPtr& a) { return hatTextformat(a->art); }

}  // namespace

struct ZeilenArt {
  bool aktiv = true;
  std::optional<bool> haken{};
  std::string kuerzel{};
  bool allein = false;  // concerns the clicked one, whatever is selected besides
};

// What one opened menu is about.
struct AnmerkungsMenue::Ziel {
  AnmerkungsMenue& menue;
  int seite;
  AnmerkungPtr a;
  Gruppe gruppe;
  // Empty when the menu was opened from a note window, where no point of the page was clicked;
  // rows that need a place then stay inactive.
  std::optional<PdfPunkt> hier;
  bool fenster;

  // With two of three locked this is false, and the rows for the group stay active. Where only the
  // clicked one counts, `a->gesperrt` is asked instead.
  bool alleGesperrt() const { return std::ranges::all_of(gruppe, &Anmerkung::gesperrt); }

  // What the action needs is copied into it, because the `Ziel` is gone by the time somebody picks
  // a row. Actions handed in must likewise take page and group by value.
  template <class F>
  KontextEintrag zeile(std::string id, std::string symbol, std::string text, F aktion, ZeilenArt mehr = {}) const {
    // A row marked `allein` narrows the selection to the clicked one: in a group of three,
    // resetting the popup's place selects one annotation, while duplicating selects all three.
    const auto waehlen = [&m = menue, seite = seite, a = a, gruppe = mehr.allein ? Gruppe{a} : gruppe] {
      AnmerkungsSteuerung& st = m.st();
      if (st.modus != Modus::auswahl) st.modusSetzen(Modus::auswahl);
      gruppe.size() < 2 ? st.imWerkzeugAuswaehlen({{a, seite}}) : st.mehrereAuswaehlen(seite, gruppe);
    };
    KontextEintrag e{.id = std::move(id), .symbol = std::move(symbol), .text = std::move(text)};
    e.kuerzel = mehr.kuerzel;
    e.haken = mehr.haken;
    e.aktiv = mehr.aktiv;
    // `halter` keeps the menu object alive as long as the row exists, since `m` is only a
    // reference to it. Selecting has to come before the action: `auswahlAendern`, `kopieren` and
    // the commands are not told which annotation was clicked. The action's result is passed on, so
    // a task that it returns is not lost.
    e.aktion = [waehlen, aktion, halter = menue.shared_from_this()] {
      waehlen();
      return aktion();
    };
    return e;
  }
  static KontextEintrag menueZeile(std::string id, std::string symbol, std::string text, Zeilen unter,
                                   bool aktiv = true) {
    // Dividers have no id, so a submenu that holds nothing else counts as empty and is inactive.
    // One without entries is too, as `all_of` is true for an empty list.
    const bool leer = std::ranges::all_of(unter, [](const KontextEintrag& e) { return e.id.empty(); });
    return {.id = std::move(id),
            .symbol = std::move(symbol),
            .text = std::move(text),
            .aktiv = aktiv && !leer,
            .unter = std::move(unter)};
  }
};

AnmerkungsSteuerung& AnmerkungsMenue::st() const { return *e->gewiss<AnmerkungsTeil>()->steuerung; }
AnmerkungsBefehle& AnmerkungsMenue::ab() const { return *e->gewiss<AnmerkungsBefehle>(); }

void AnmerkungsMenue::start() {
  // Note windows open the same menu through this hook, but without a point on the page and with
  // `fenster` set, which leaves out the rows for editing the text and for the selection.
  if (const auto fenster = e->gewiss<AnmerkungsTeil>()->ebene->teil<FensterTeil>()) {
    fenster->menue = [this](int seite, AnmerkungPtr a, Punkt ort) {
      return kontextmenueZeigen(ort, eintraege(seite, a, {}, true), titel(seite, a));
    };
  }
}

std::string AnmerkungsMenue::titel(int seite, const AnmerkungPtr& a) const {
  const size_t anzahl = ab().gruppe(seite, a).size();
  return anzahl < 2 ? artName(a->art) : tr("{0} Anmerkungen", {std::to_string(anzahl)});
}

// The order here is the order in the menu. The rows are a snapshot: whether one is active or
// ticked is settled now, not when it is picked.
Zeilen AnmerkungsMenue::eintraege(int seite, AnmerkungPtr a, std::optional<PdfPunkt> hier, bool fenster) {
  const Ziel z{*this, seite, a, ab().gruppe(seite, a), hier, fenster};
  Zeilen aus;
  kommentarZeilen(z, aus);
  aus.emplace_back();
  ablageZeilen(z, aus);
  aus.emplace_back();
  angabenZeilen(z, aus);
  aus.emplace_back();
  aus.push_back(anordnen(z));
  formZeilen(z, aus);
  if (istMessung(a->art)) messZeilen(z, aus);
  aus.push_back(umwandeln(z));
  aus.emplace_back();
  aus.push_back(format(z));
  if (!fenster) aus.push_back(auswahl(z));
  aus.emplace_back();
  aus.push_back(z.zeile("a_eigenschaften", "regler", tr("Eigenschaften …"),
                        [this] { e->neu([&] { e->ansicht.eigenschaftenOffen = true; }); }, {.kuerzel = strg("'")}));
  return aus;
}

// Rows for which another room has the command; it acts on the selection.
std::optional<KontextEintrag> AnmerkungsMenue::befehlsZeile(const Ziel& z, const std::string& id, bool allein) {
  // An unknown command gives no row, and callers skip it. The action keeps only the id and not the
  // pointer. Of the conditions just being busy is judged here; callers add locks and whatever else
  // their row needs.
  const Befehl* b = e->befehl(id);
  if (!b) return {};
  return z.zeile(id, b->symbol, tr(b->titel), [this, id] { e->befehlen(id); },
                 {.aktiv = !e->beschaeftigt() || b->auchBeschaeftigt, .allein = allein});
}

void AnmerkungsMenue::kommentarZeilen(const Ziel& z, Zeilen& aus) {
  const AnmerkungPtr a = z.a;
  const int seite = z.seite;
  const bool mitFenster = st().hatFenster(*a);
  // Inside the window the comment is plainly open, so hiding is offered without asking; from the
  // page it depends on whether the window is open. Kinds without a window get neither row.
  if (mitFenster && (z.fenster || st().fensterOffenFuer(a))) {
    aus.push_back(
        z.zeile("a_verbergen", "kommentar_aus", tr("Kommentar verbergen"), [this, a] { st().fensterSchliessen(a); }));
  } else if (mitFenster) {
    aus.push_back(z.zeile("a_oeffnen", "kommentar", tr("Kommentar öffnen"), [=, this] {
      st().fensterOeffnen({a, seite}, true, true);
    }));
  }
  if (mitFenster) {
    // The stored place is cleared rather than overwritten with a default; with none stored the row
    // is inactive.
    aus.push_back(z.zeile("a_popup_zuruecksetzen", "zuruecksetzen", tr("Position des Kommentars zurücksetzen"),
                          [this] {
                            ab().auswahlAendern(
                                [](const Anmerkung& x) { return x.kopie([](auto& k) { k.popupLage.reset(); }); }, true);
                          },
                          {.aktiv = a->popupLage.has_value(), .allein = true}));
  }
  // An unknown command drops the row, while a locked annotation only makes it inactive.
  const auto befehl = [&](const char* id) {
    if (auto zeile = befehlsZeile(z, id, true)) {
      zeile->aktiv = zeile->aktiv && !a->gesperrt;
      aus.push_back(std::move(*zeile));
    }
  };
  if (a->art != AnmerkungsArt::notiz && !z.fenster) befehl("a_text");
  if (z.fenster) aus.emplace_back();
  // Accepting and rejecting exist for replacements and insertions alone, and only where the
  // document's rights allow changes; otherwise the rows are left out, not just inactive.
  const bool korrektur = a->art == AnmerkungsArt::ersetzen || a->art == AnmerkungsArt::einfuegen;
  if (korrektur && e->bearbeitung->rechte().aendern) {
    befehl("a_korrektur_annehmen");
    befehl("a_korrektur_ablehnen");
  }
  aus.push_back(z.zeile("a_antwort", "antworten", tr("Antwort hinzufügen …"), [=, this] {
    return e->gewiss<KommentarBefehle>()->antwortErfragen({.seite = seite, .eigene = a});
  }));
}

void AnmerkungsMenue::ablageZeilen(const Ziel& z, Zeilen& aus) {
  // One unlocked annotation in the group is enough for cutting and deleting to be offered. Copying
  // does not ask for it, as it leaves the annotations as they are.
  const bool frei = !z.alleGesperrt();
  aus.push_back(z.zeile("a_ausschneiden", "ausschneiden", tr("Ausschneiden"), [this] { ab().kopieren(true); },
                        {.aktiv = frei, .kuerzel = strg("X")}));
  aus.push_back(z.zeile("a_kopieren", "kopieren", tr("Kopieren"), [this] { ab().kopieren(); }, {.kuerzel = strg("C")}));
  // Takes the text of the clicked annotation only, though the row selects the whole group, and as
  // it was when the menu opened.
  aus.push_back(z.zeile("a_text_kopieren", "text_kopieren", tr("Text kopieren"),
                        [this, text = z.a->text] {
                          Ablagebrett::textSetzen(text);
                          e->meldung(tr("Text kopiert"));
                        },
                        {.aktiv = !z.a->text.empty()}));
  aus.push_back(z.zeile("a_einfuegen", "einfuegen", tr("Einfügen"), [this] { ab().einfuegen(); },
                        {.aktiv = !AnmerkungsAblage::leer(), .kuerzel = strg("V")}));
  aus.push_back(z.zeile("a_loeschen", "loeschen", tr("Löschen"), [this] { ab().auswahlLoeschen(); },
                        {.aktiv = frei, .kuerzel = tr("Entf")}));
}

void AnmerkungsMenue::angabenZeilen(const Ziel& z, Zeilen& aus) {
  // One switch for the whole group, led by the clicked annotation: `an` is read from it, and its
  // opposite is the value for the group. If the clicked one is locked and two others are not, `an`
  // is true and all three are to become unlocked; they are not toggled one by one.
  const auto schalter = [&](const char* id, const char* symbol, const std::string& text, bool AnmerkungsDaten::*feld) {
    const bool an = (*z.a).*feld;
    aus.push_back(z.zeile(id, symbol, text,
                          [=, this, seite = z.seite, gruppe = z.gruppe] {
                            ab().gruppeAendern(
                                seite, gruppe,
                                [=](const Anmerkung& x) { return x.kopie([=](AnmerkungsDaten& k) { k.*feld = !an; }); },
                                true);
                          },
                          {.haken = an}));
  };
  schalter("a_gesperrt", "schloss", tr("Gesperrt"), &AnmerkungsDaten::gesperrt);
  schalter("a_markiert", "kontrollkaestchen", tr("Markiert"), &AnmerkungsDaten::markiert);
  schalter("a_druckbar", "drucken", tr("Druckbar"), &AnmerkungsDaten::druckbar);

  // The tick follows the clicked annotation alone, while the chosen status goes to the group.
  Zeilen status;
  for (const KommentarStatus s : alle<KommentarStatus>()) {
    status.push_back(z.zeile("a_status_" + std::string(nameVon(s)), "kreis_voll",
                             s == KommentarStatus::keiner ? tr("Kein Status") : tr(bezeichnungVon(s)),
                             [=, this, seite = z.seite, gruppe = z.gruppe] {
                               const auto urteil = [s](AnmerkungsDaten& k) { AnmerkungsBefehle::beurteilen(k, s); };
                               ab().gruppeAendern(
                                   seite, gruppe, [=](const Anmerkung& x) { return x.kopie(urteil); }, true);
                             },
                             {.haken = z.a->status == s}));
  }
  aus.push_back(Ziel::menueZeile("a_status", "daumen", tr("Status"), std::move(status)));
  // The row borrows a command but carries an id and a text of its own. Its action still runs
  // `auswahl_ebene`, because `befehlsZeile` has already stored that id in it. In a document
  // without layers it is inactive.
  if (auto ebene = befehlsZeile(z, "auswahl_ebene")) {
    ebene->id = "a_ebene";
    ebene->text = z.a->ebene.empty() ? tr("Ebene: keine") : tr("Ebene: {0}", {z.a->ebene});
    ebene->aktiv = ebene->aktiv && !e->bearbeitung->ebenen().empty();
    aus.push_back(std::move(*ebene));
  }
}

KontextEintrag AnmerkungsMenue::anordnen(const Ziel& z) {
  // If one of three annotations can be turned and not all are locked, turning is offered for the
  // group.
  const auto eine = [&](bool (*kann)(const Anmerkung&)) {
    return !z.alleGesperrt() && std::ranges::any_of(z.gruppe, [&](const AnmerkungPtr& a) { return kann(*a); });
  };
  Zeilen unter;
  const auto stapel = [&](const char* id, const char* symbol, const std::string& text, Stapel wohin) {
    unter.push_back(z.zeile(id, symbol, text,
                            [=, this, seite = z.seite, gruppe = z.gruppe] { ab().umstapeln(seite, gruppe, wohin); }));
  };
  // Degrees count clockwise, so a turn to the left is -90.
  const auto drehen = [&](const char* id, const char* symbol, const std::string& text, double grad) {
    unter.push_back(z.zeile(id, symbol, text,
                            [=, this, seite = z.seite, gruppe = z.gruppe] { ab().drehen(seite, gruppe, grad); },
                            {.aktiv = eine(drehbar)}));
  };
  stapel("a_nach_vorn", "nach_vorn", tr("Nach vorn"), Stapel::nachVorn);
  stapel("a_vordergrund", "in_vordergrund", tr("In den Vordergrund"), Stapel::vordergrund);
  stapel("a_nach_hinten", "nach_hinten", tr("Nach hinten"), Stapel::nachHinten);
  stapel("a_hintergrund", "in_hintergrund", tr("In den Hintergrund"), Stapel::hintergrund);
  unter.emplace_back();
  drehen("a_drehen_links", "drehen_links", tr("90° gegen den Uhrzeigersinn drehen"), -90);
  drehen("a_drehen_rechts", "drehen_rechts", tr("90° im Uhrzeigersinn drehen"), 90);
  drehen("a_drehen_180", "drehen_180", tr("Um 180° drehen"), 180);
  unter.emplace_back();
  const auto spiegeln = [&](const char* id, const std::string& text, bool waagrecht) {
    // The symbol's name is the id without its first two characters: "a_spiegeln_waagrecht" gives
    // "spiegeln_waagrecht".
    unter.push_back(z.zeile(id, std::string(id).substr(2), text,
                            [=, this, seite = z.seite, gruppe = z.gruppe] { ab().spiegeln(seite, gruppe, waagrecht); },
                            {.aktiv = eine(lageAenderbar)}));
  };
  spiegeln("a_spiegeln_waagrecht", tr("Waagrecht spiegeln"), true);
  spiegeln("a_spiegeln_senkrecht", tr("Senkrecht spiegeln"), false);
  unter.emplace_back();
  if (std::ranges::any_of(z.gruppe, [](const AnmerkungPtr& a) { return istMarkierung(a->art); })) {
    if (auto zeile = befehlsZeile(z, "a_lesezeichen_markierung")) unter.push_back(std::move(*zeile));
  }
  unter.push_back(z.zeile("a_duplizieren", "duplizieren", tr("Duplizieren"),
                          [this, seite = z.seite, gruppe = z.gruppe] { ab().duplizieren(seite, gruppe); }));
  if (e->bearbeitung->seitenzahl() > 1) {
    unter.push_back(z.zeile("a_wiederholen", "wiederholen_seiten", tr("Auf weiteren Seiten wiederholen"),
                            [this] { return ab().auswahlWiederholen(); }));
  }
  return Ziel::menueZeile("a_anordnen", "in_vordergrund", tr("Anordnen"), std::move(unter));
}

void AnmerkungsMenue::formZeilen(const Ziel& z, Zeilen& aus) {
  const AnmerkungPtr a = z.a;
  // The replacement is worked out while the menu is being built and put in place when the row is
  // picked. For inactive rows `neu` can be null or the annotation itself, so `aktiv` must rule out
  // these cases.
  const auto ersetzen = [this, seite = z.seite, a](AnmerkungPtr neu) {
    return [=, this] { ab().ersetzenDurch(seite, a, {neu}); };
  };
  if (a->kontrollpunkteAenderbar()) {
    const AnmerkungPtr ohne = z.hier ? a->ohnePunktBei(*z.hier) : nullptr;
    // Changing points needs a clicked place and an unlocked annotation; from a note window the
    // whole submenu is therefore inactive. `ohne` can be null even with a place, so deleting may
    // be inactive while adding is not.
    const bool frei = z.hier && !a->gesperrt;
    aus.push_back(Ziel::menueZeile(
        "a_kontrollpunkte", "linienzug", tr("Kontrollpunkte"),
        {z.zeile("a_punkt_hinzufuegen", "plus", tr("Punkt hinzufügen"), ersetzen(frei ? mitPunktBei(*a, *z.hier) : a),
                 {.aktiv = frei}),
         z.zeile("a_punkt_loeschen", "minus", tr("Punkt löschen"), ersetzen(ohne), {.aktiv = frei && ohne})},
        frei));
  }
  if (a->art == AnmerkungsArt::textkasten || a->art == AnmerkungsArt::legende) {
    aus.push_back(z.zeile("a_kasten_anpassen", "einpassen", tr("Kasten an Textinhalt anpassen"),
                          ersetzen(anTextAngepasst(*a)), {.aktiv = !a->gesperrt && a->kastenFest()}));
  }
  // An arm needs at least two points; with fewer the row is left out, not just inactive.
  if (a->art == AnmerkungsArt::legende && a->punkte.size() > 1) {
    aus.push_back(z.zeile("a_arm_ausrichten", "ausrichten_arm", tr("Arm automatisch ausrichten"),
                          ersetzen(armAusgerichtet(*a)), {.aktiv = !a->gesperrt}));
  }
}

void AnmerkungsMenue::messZeilen(const Ziel& z, Zeilen& aus) {
  const AnmerkungPtr a = z.a;
  const bool beschrieben = std::ranges::any_of(
      z.gruppe, [](const AnmerkungPtr& x) { return !x->text.empty() || !x->messBezeichnung.empty(); });
  aus.push_back(z.zeile("a_beschreibung_loeschen", "ruecktaste", tr("Beschreibung löschen"),
                        [this, seite = z.seite, gruppe = z.gruppe] {
                          ab().gruppeAendern(seite, gruppe, [](const Anmerkung& x) {
                            return x.kopie([&](AnmerkungsDaten& k) {
                              // The group may also hold annotations that are no measurements; they
                              // come back as plain copies with their text untouched.
                              if (!istMessung(x.art)) return;
                              k.text.clear();
                              k.messBezeichnung.clear();
                            });
                          });
                        },
                        {.aktiv = beschrieben && !z.alleGesperrt()}));
  // Without a measured text there is no caption to move back, so the row is missing. With a
  // caption that has no offset it is present but inactive.
  if (!a->messText().empty()) {
    aus.push_back(z.zeile("a_beschriftung_zuruecksetzen", "zuruecksetzen", tr("Position der Beschriftung zurücksetzen"),
                          [this] {
                            ab().auswahlAendern([](const Anmerkung& x) {
                              return x.kopie([](AnmerkungsDaten& k) { k.beschriftungVersatz.reset(); });
                            });
                          },
                          {.aktiv = !a->gesperrt && a->beschriftungVersatz, .allein = true}));
  }
  const auto fremd = [&](const char* id) {
    if (auto zeile = befehlsZeile(z, id, true)) {
      zeile->aktiv = zeile->aktiv && !a->gesperrt;
      aus.push_back(std::move(*zeile));
    }
  };
  fremd("a_massstab");
  if (a->art == AnmerkungsArt::messung) {
    aus.push_back(z.zeile("a_spiegeln", "spiegeln_waagrecht", tr("Linie spiegeln"),
                          [this] { ab().auswahlAendern([](const Anmerkung& x) { return gespiegelt(x); }); },
                          {.aktiv = !a->gesperrt, .allein = true}));
    fremd("a_leitlinie");
  }
  aus.push_back(z.zeile("a_messwerte_csv", "tabelle", tr("Abmessungen in CSV exportieren"),
                        [this] { return e->gewiss<KommentarDateien>()->messwerte(); }));
  aus.emplace_back();
}

KontextEintrag AnmerkungsMenue::umwandeln(const Ziel& z) {
  const AnmerkungPtr a = z.a;
  Zeilen unter;
  // The conversion functions answer null where they do not fit. `wie(*a)` is tried on the clicked
  // annotation to decide whether there is a row at all. When the row is picked, it is called for
  // each of the group, and what cannot be converted is handed back as it is: if two of three can
  // become a polygon, the third stays.
  const auto dazu = [&](const char* id, const char* symbol, const std::string& text,
                        AnmerkungPtr (*wie)(const Anmerkung&)) {
    if (!wie(*a)) return;
    unter.push_back(z.zeile(id, symbol, text, [=, this, seite = z.seite, gruppe = z.gruppe] {
      ab().gruppeAendern(seite, gruppe, [=](const Anmerkung& x) {
        const AnmerkungPtr neu = wie(x);
        return neu ? neu : x.shared_from_this();
      });
    }));
  };
  struct Messung {
    MessZiel ziel;
    const char *id, *symbol;
    std::string text;
  };
  // The possible goals are asked for once, for the clicked annotation; the table below fixes the
  // order of the rows. `MassstabBefehle` is told only the goal, so it depends on the selection
  // that the row has just made.
  const std::vector<MessZiel> ziele = messUmwandlungen(*a);
  for (const Messung& m :
       {Messung{MessZiel::strecke, "a_in_strecke", "strecke_messen", tr("In Strecke umwandeln")},
        Messung{MessZiel::linienzug, "a_in_linienzug", "linienzug", tr("In Linienzug (Länge) umwandeln")},
        Messung{MessZiel::flaeche, "a_in_flaeche", "flaeche_messen", tr("In Fläche umwandeln")},
        Messung{MessZiel::umfang, "a_in_umfang", "zuschneiden", tr("In Umfang umwandeln")},
        Messung{MessZiel::ohne, "a_ohne_messung", "ebenen_aus", tr("Messung entfernen")}}) {
    if (std::ranges::find(ziele, m.ziel) != ziele.end()) {
      unter.push_back(
          z.zeile(m.id, m.symbol, m.text, [this, ziel = m.ziel] { e->gewiss<MassstabBefehle>()->umwandeln(ziel); }));
    }
  }
  dazu("a_in_vieleck", "vieleck", tr("In Vieleck umwandeln"), alsVieleck);
  dazu("a_in_streckenzug", "streckenzug", tr("In Streckenzug umwandeln"), alsStreckenzug);
  // One annotation can turn into several lines, which does not fit `dazu`, as that swaps one for
  // one. The lines come from the clicked annotation and replace it alone, hence `allein`.
  if (const Gruppe linien = alsLinien(*a); !linien.empty())
    unter.push_back(z.zeile("a_in_linien", "linie", tr("In Linien umwandeln"),
                            [=, this, seite = z.seite] { ab().ersetzenDurch(seite, a, linien); }, {.allein = true}));
  if (a->art == AnmerkungsArt::rechteck) {
    unter.push_back(z.zeile("a_in_link", "link", tr("In Link umwandeln …"), [=, this, seite = z.seite] {
      return e->gewiss<VerweisBefehle>()->inLinkUmwandeln(seite, a);
    }));
  }
  dazu("a_in_schwaerzung", "schwaerzen", tr("In Schwärzung umwandeln"), alsSchwaerzung);
  dazu("a_in_rechteck", "rechteck", tr("In Rechteck umwandeln"), alsRechteck);
  // A locked annotation makes the whole submenu inactive, and so does one for which no conversion
  // fits, since `menueZeile` then finds no row.
  return Ziel::menueZeile("a_umwandeln", "umwandeln", tr("Umwandeln"), std::move(unter), !a->gesperrt);
}

KontextEintrag AnmerkungsMenue::format(const Ziel& z) {
  const AnmerkungPtr a = z.a;
  // Applying needs a format that was copied before and an unlocked annotation to receive it. The
  // row for text formats also asks for a copied font, which may be read only after `kopiert` has
  // shown that there is a format.
  const bool frei = !z.alleGesperrt(), kopiert = frei && kopiertesFormat;
  // The three rows differ only in the function that merges the style into an annotation. The style
  // is read when the row is picked, not stored in it.
  const auto uebernehmen = [&](AnmerkungPtr (*wie)(const Anmerkung&, const AnmerkungsStil&)) {
    return [=, this, seite = z.seite, gruppe = z.gruppe] {
      ab().gruppeAendern(seite, gruppe, [=](const Anmerkung& x) { return wie(x, *kopiertesFormat); });
    };
  };
  return Ziel::menueZeile(
      "a_format", "farbroller", tr("Format"),
      {z.zeile("a_format_kopieren", "farbroller", tr("Format kopieren"),
               [=, this] {
                 kopiertesFormat = stilVon(*a);
                 e->meldung(tr("Format kopiert"));
               }),
       z.zeile("a_format_uebernehmen", "fuellung", tr("Kopiertes Format übernehmen"), uebernehmen(mitStil),
               {.aktiv = kopiert}),
       z.zeile("a_aussehen_uebernehmen", "stil", tr("Aussehen übernehmen"), uebernehmen(mitAussehen),
               {.aktiv = kopiert}),
       z.zeile("a_textformat_uebernehmen", "textformat", tr("Textformat übernehmen"), uebernehmen(mitTextformat),
               {.aktiv = kopiert && kopiertesFormat->schrift && std::ranges::any_of(z.gruppe, hatSchrift)}),
       z.zeile("a_standard_uebernehmen", "standard_wieder", tr("Standard übernehmen"),
               [=, this, seite = z.seite, gruppe = z.gruppe] {
                 ab().gruppeAendern(seite, gruppe,
                                    [this](const Anmerkung& x) { return st().mitStandard(x.shared_from_this()); });
               },
               {.aktiv = frei}),
       z.zeile("a_als_standard", "lesezeichen_haken", tr("Als Standard verwenden"), [=, this] {
         st().stilUebernehmen(*a);
         e->meldung(tr("Gilt jetzt für neue Anmerkungen"));
       })});
}

// ---------------------------------------------------------------- what concerns the group as a whole

KontextEintrag AnmerkungsMenue::auswahl(const Ziel& z) {
  const int seite = z.seite;
  const Gruppe gruppe = z.gruppe;
  Zeilen formate;
  const std::pair<const char*, KommentarDateien::Format> arten[] = {{"xfdf", KommentarDateien::Format::xfdf},
                                                                    {"fdf", KommentarDateien::Format::fdf},
                                                                    {"csv", KommentarDateien::Format::csv}};
  for (const auto& [art, format] : arten) {
    formate.push_back(
        z.zeile(std::string("a_export_") + art, "export", tr("Als {0} …", {gross(art)}), [=, this, format = format] {
          return e->gewiss<KommentarDateien>()->auswahlExportieren(seite, gruppe, format);
        }));
  }
  Zeilen unter{
      z.zeile("a_abflachen", "ebenen_aus", tr("Ausgewählte abflachen"), [=, this] { return abflachen(seite, gruppe); },
              {.aktiv = !z.alleGesperrt() && e->bearbeitung->rechte().aendern}),
      Ziel::menueZeile("a_exportieren", "export", tr("Ausgewählte exportieren"), std::move(formate))};
  // `stempelAus` and `neuesDokumentAus` may be unset; a row appears only for the one that is
  // there. Both get the outline of the whole group, widened by a margin.
  if (e->stempelAus) {
    unter.push_back(z.zeile("a_stempel_aus", "stempel", tr("Neuer Stempel aus Auswahl …"),
                            [=, this] { return e->stempelAus(seite, umrissVon(gruppe).erweitert(2)); }));
  }
  if (e->neuesDokumentAus) {
    unter.push_back(z.zeile("a_dokument_aus", "dokument_neu", tr("Neues Dokument aus Auswahl"),
                            [=, this] { return e->neuesDokumentAus(seite, umrissVon(gruppe).erweitert(6)); }));
  }
  unter.push_back(z.zeile("a_ebene_neu", "ebene_neu", tr("In neue Ebene verschieben …"),
                          [=, this] { return inNeueEbene(seite, gruppe); }));
  unter.push_back(z.zeile("a_seitenvorschau", "seiten", tr("Zugehörige Seitenvorschau auswählen"),
                          [this] { e->gewiss<KommentarBefehle>()->seitenvorschauWaehlen(); }));
  return Ziel::menueZeile("a_auswahl", "liste_haken", tr("Auswahl"), std::move(unter));
}

Aufgabe<> AnmerkungsMenue::abflachen(int seite, Gruppe gruppe) {
  // Rights and busy state are asked here again, as the menu may have been open for a while.
  // `gruppe` is taken by value, so the task does not depend on the row that started it.
  if (!e->bearbeitung->rechte().aendern || e->beschaeftigt()) co_return;
  // Locked annotations and redaction marks are taken out, and the rest goes on: of five with two
  // locked, three are flattened. If none is left, nothing is touched, not even the selection.
  if (std::erase_if(gruppe,
                    [](const AnmerkungPtr& a) { return a->gesperrt || a->art == AnmerkungsArt::schwaerzung; })) {
    e->meldung(tr("Gesperrte Anmerkungen bleiben unverändert"));
  }
  if (gruppe.empty()) co_return;
  // Selection and windows let go of the annotations before these turn into page content and stop
  // being annotations.
  st().imWerkzeugAuswaehlen({});
  for (const AnmerkungPtr& a : gruppe) st().fensterSchliessen(a);
  // The lambda copies what it captures, so a plain int could not carry the count back out of it.
  // The shared pointer does, and stays valid as long as the task needs it.
  const auto anzahl = std::make_shared<int>(0);
  const bool gelungen = co_await e->aendernMit([=, this]() -> Aufgabe<> {
    *anzahl = co_await e->bearbeitung->anmerkungenAbflachen({{seite, gruppe}});
  });
  if (!gelungen) co_return;
  std::string text = tr("{0} Anmerkung(en) abgeflacht", {std::to_string(*anzahl)});
  // A smaller count means that some lie on form fields and were kept. With five given and three
  // flattened, the message names 3 and adds the sentence.
  if (*anzahl < int(gruppe.size())) text += ". " + tr("Was auf Feldern liegt, bleibt davor und ist gesperrt.");
  e->meldung(text);
}

Aufgabe<> AnmerkungsMenue::inNeueEbene(int seite, Gruppe gruppe) {
  const std::string vorgabe = tr("Ebene {0}", {std::to_string(e->bearbeitung->ebenen().size() + 1)});
  const auto antwort = co_await textErfragen(tr("In neue Ebene verschieben"), vorgabe, false);
  // No answer becomes an empty name, and so does one of blanks alone; both end here. The editor is
  // asked too, since it may have stopped being shown while the question was open.
  const std::string name = getrimmt(antwort.value_or(""));
  if (name.empty() || !e->gezeigt()) co_return;
  // Annotations name their layer, so it is created before they are put on it.
  e->aendern([&] { e->bearbeitung->ebeneAnlegen(name); });
  ab().gruppeAendern(
      seite, gruppe, [&](const Anmerkung& a) { return a.kopie([&](AnmerkungsDaten& k) { k.ebene = name; }); }, true);
  e->meldung(tr("{0} Anmerkung(en) in Ebene \"{1}\"", {std::to_string(gruppe.size()), name}));
}

// ---------------------------------------------------------------- what is shown

// A changed choice also ends "all hidden".
void AnmerkungsMenue::zeigen(const std::function<AnzeigeFilter(const AnzeigeFilter&)>& aendern) {
  // `aendern` receives the filter as it stands at the click and returns a changed one; rows do not
  // write to it themselves.
  if (e->ansicht.kommentareAus) e->kommentareSetzen(false);
  st().anzeigeSetzen(aendern(st().anzeige));
}

std::vector<Befehl> AnmerkungsMenue::befehle() {
  constexpr Punkt obenRechts{1e5, 0};  // menus stay inside the window
  return {{.id = "anzeigen",
           .symbol = "filter",
           .titel = trSpaeter("Anzeigen …"),
           .aktion = [=, this] { return kontextmenueZeigen(obenRechts, anzeige(), tr("Anzeigen")); },
           .hinweis = [] { return tr("Kommentare nach Art, Autor, Häkchen und Status"); }},
          {.id = "anzeigen_alle",
           .symbol = "kommentare",
           .titel = trSpaeter("Alle Anmerkungen anzeigen"),
           .aktion = [this] { e->kommentareSetzen(false); },
           .kuerzel = "Strg+8",
           .auchBeschaeftigt = true},
          {.id = "anzeigen_keine",
           .symbol = "kommentar_aus",
           .titel = trSpaeter("Alle Anmerkungen verbergen"),
           .aktion = [this] { e->kommentareSetzen(true); },
           .kuerzel = "Strg+Umschalt+8",
           .auchBeschaeftigt = true},
          {.id = "anzeigen_ebenen",
           .symbol = "ebenen",
           .titel = trSpaeter("Anmerkungen aus ausgeblendeten Ebenen anzeigen"),
           .aktion =
               [this] {
                 zeigen([](AnzeigeFilter f) {
                   f.ausAusgeblendetenEbenen = !f.ausAusgeblendetenEbenen;
                   return f;
                 });
               },
           .aktiv = [this] { return !e->bearbeitung->ebenen().empty(); },
           .haken = [this] { return st().anzeige.ausAusgeblendetenEbenen; },
           .auchBeschaeftigt = true}};
}

Zeilen AnmerkungsMenue::anzeige() {
  const AnzeigeFilter& f = st().anzeige;
  // Map and set drop duplicates and sort, so a kind or an author has one row however many
  // annotations there are. All pages are gone through, not just the visible one. Redaction marks
  // give no kind to choose, but their authors are listed.
  std::map<std::string, AnmerkungsArt> arten;  // by their names
  std::set<std::string> autoren;
  for (const SeitenEintragPtr& s : e->bearbeitung->eintraege()) {
    for (const AnmerkungPtr& a : s->anmerkungen) {
      if (a->art != AnmerkungsArt::schwaerzung) arten.emplace(artName(a->art), a->art);
      autoren.insert(getrimmt(a->autor));
    }
  }
  const auto zeile = [&](const std::string& id, const std::string& text, bool gezeigt,
                         std::function<AnzeigeFilter(const AnzeigeFilter&)> aendern) {
    return KontextEintrag{
        .id = "anzeige_" + id, .text = text, .aktion = [=, this] { zeigen(aendern); }, .haken = gezeigt};
  };
  const auto untermenue = [&](const char* id, const std::string& text, Zeilen unter) {
    // A submenu without entries gets one inactive line that says so and stays active itself, where
    // `menueZeile` would make it inactive.
    if (unter.empty()) unter.push_back({.id = "anzeige_leer", .text = tr("Keine Kommentare"), .aktiv = false});
    return KontextEintrag{
        .id = std::string("anzeige_") + id, .symbol = "filter", .text = text, .unter = std::move(unter)};
  };
  Zeilen nachArt, nachAutor, nachStatus;
  for (const auto& [name, art] : arten) {
    // The filter stores what is hidden, hence the negation. For a kind that is not in `arten`,
    // `an` is true, the row is ticked, and picking it calls `mitArt(art, false)`. Authors and
    // states below work the same way.
    const bool an = !f.arten.contains(art);
    nachArt.push_back(zeile("art_" + std::string(nameVon(art)), name, an,
                            [=, art = art](const AnzeigeFilter& x) { return x.mitArt(art, !an); }));
  }
  for (const std::string& autor : autoren) {
    const bool an = !f.autoren.contains(autor);
    nachAutor.push_back(zeile("autor_" + autor, autor.empty() ? tr("ohne Autor") : autor, an,
                              [=](const AnzeigeFilter& x) { return x.mitAutor(autor, !an); }));
  }
  // The states come from the enumeration, so they are offered even if no comment has them.
  for (const KommentarStatus s : alle<KommentarStatus>()) {
    const bool an = !f.status.contains(s);
    nachStatus.push_back(zeile("status_" + std::string(nameVon(s)),
                               s == KommentarStatus::keiner ? tr("Kein Status") : tr(bezeichnungVon(s)), an,
                               [=](const AnzeigeFilter& x) { return x.mitStatus(s, !an); }));
  }
  // These fields say what to hide, so the tick is their opposite. The flag is flipped at the
  // click, while the rows above carry a value that was fixed when the menu was built.
  const auto haken = [&](const char* id, const std::string& text, bool AnzeigeFilter::*feld) {
    return zeile(id, text, !(f.*feld), [feld](AnzeigeFilter x) {
      x.*feld = !(x.*feld);
      return x;
    });
  };
  // Expects the id of a registered command. One without a function for its tick gives a row that
  // has no tick, which differs from an unticked one.
  const auto befehl = [&](const char* id) {
    const Befehl& b = *e->befehl(id);
    return KontextEintrag{.id = id,
                          .symbol = b.symbol,
                          .text = tr(b.titel),
                          .kuerzel = b.kuerzel,
                          .aktion = [this, id] { e->befehlen(id); },
                          .haken = b.haken ? std::optional(b.haken()) : std::nullopt,
                          .aktiv = e->erlaubt(b)};
  };
  // Showing all or none comes first, then the filters, then the windows. The ids beginning with
  // `popups_` are not among the commands of this class, so another part must have registered them
  // before the menu opens.
  return {befehl("anzeigen_alle"),
          befehl("anzeigen_keine"),
          befehl("anzeigen_ebenen"),
          {},
          untermenue("arten", tr("Nach Art"), std::move(nachArt)),
          untermenue("autoren", tr("Nach Autor"), std::move(nachAutor)),
          untermenue("markiert", tr("Nach Häkchen"),
                     {haken("mit_haken", tr("Mit Häkchen"), &AnzeigeFilter::markierteVerbergen),
                      haken("ohne_haken", tr("Ohne Häkchen"), &AnzeigeFilter::unmarkierteVerbergen)}),
          untermenue("status", tr("Nach Status"), std::move(nachStatus)),
          {},
          befehl("popups_oeffnen"),
          befehl("popups_nicht_leer"),
          befehl("popups_schliessen")};
}

}  // namespace ostrel
