// What a comment summary shows, and how.
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "widgets/kommentare/kommentar_dialoge.h"
#include "widgets/kommentare/seitenbereich.h"

namespace ostrel {
namespace {

struct Eingaben {
  int aktuelle, seitenzahl;
  ZusammenfassungsOptionen optionen;
  Ausgang<ZusammenfassungsWahl> aus;
};

// Works on a draft: ticks and lists write into _o at once, while title, page choice and range text
// live in their own objects and are gathered in fertig. The caller's options stay as they were
// until a result is handed out through aus, so cancelling has nothing to restore.
class ZusammenfassungDialog : public ZustandMit<Eingaben> {
  ZusammenfassungsOptionen _o;
  TextSteuerung _titel;
  // Optional because its page numbers are constant and come from ein(), which is read in start.
  // After that it is always filled, and the other methods use it without a check.
  std::optional<Seitenbereich> _seiten;

  void start() override {
    _o = ein().optionen;
    _titel.setzen(_o.titel);
    _seiten.emplace(ein().aktuelle, ein().seitenzahl);
    _seiten->bereich = _o.bereich;
    _seiten->teilmenge = _o.teilmenge;
    // An empty saved text would wipe out the suggestion of the whole document, "1-12" for twelve
    // pages, so it is left out.
    if (!_o.bereichText.empty()) _seiten->text.setzen(_o.bereichText);
  }

  void fertig() {
    std::optional<SeitenWahl> seiten;
    // The check runs inside neuBauen because a failure sets the error text, which only a redraw
    // makes visible. The result comes out through the reference, and without pages the dialog
    // stays open with the draft untouched.
    neuBauen([&] { seiten = _seiten->pruefen(); });
    if (!seiten) return;
    _o.titel = _titel.text();
    _o.bereich = _seiten->bereich;
    _o.bereichText = _seiten->text.text();
    _o.teilmenge = _seiten->teilmenge;
    ein().aus({_o, std::move(*seiten)});
  }

  // The pointer to member names the option, so one function serves every yes-or-no setting, both
  // for reading its state and for writing it back.
  Knoten haken(const std::string& schluessel, const std::string& text, bool ZusammenfassungsOptionen::*feld) {
    return Haken({.text = text, .an = _o.*feld, .bei = [this, feld](bool an) { neuBauen([&] { _o.*feld = an; }); }})
        .als("zf_" + schluessel);
  }

  template <class E>
  Knoten auswahl(const std::string& schluessel, const std::string& titel, E ZusammenfassungsOptionen::*feld) {
    std::vector<Wahl> werte;
    // Stable names serve as values and translated labels as texts, so the choice doesn't depend on
    // the language. ausName can be dereferenced below because the list offers only names that
    // nameVon made from the same type.
    for (const E e : alle<E>()) werte.push_back({.wert = std::string(nameVon(e)), .text = tr(bezeichnungVon(e))});
    // The first order gets a fuller label when sorting; gruppe builds its own list and keeps the
    // short one. This ties the label to the first value of ZfOrdnung.
    if constexpr (std::is_same_v<E, ZfOrdnung>) werte.front().text = tr("Seite und Lage");
    return Auswahl({.werte = std::move(werte),
                    .wert = std::string(nameVon(_o.*feld)),
                    .beschriftung = titel,
                    .bei = [this, feld](std::string wert) { neuBauen([&] { _o.*feld = *ausName<E>(wert); }); }})
        .als(schluessel);
  }

  Knoten gruppe() {
    // No grouping is the empty value. Choosing it relies on ausName finding no order of that name,
    // which leaves _o.gruppe without a value. The entry has a key of its own, as an empty value
    // gives nothing to name it by.
    std::vector<Wahl> werte{{.wert = "", .text = tr("Keine"), .schluessel = "keine"}};
    for (const ZfOrdnung e : alle<ZfOrdnung>()) {
      werte.push_back({.wert = std::string(nameVon(e)), .text = tr(bezeichnungVon(e))});
    }
    return Auswahl({.werte = std::move(werte),
                    .wert = _o.gruppe ? std::string(nameVon(*_o.gruppe)) : "",
                    .beschriftung = tr("Gruppieren nach"),
                    .bei = [this](std::string wert) { neuBauen([&] { _o.gruppe = ausName<ZfOrdnung>(wert); }); }})
        .als("zf_gruppe");
  }

  Knoten bauen() override {
    using O = ZusammenfassungsOptionen;
    // The prefixes add up: "typ" becomes "info_typ" here and "zf_info_typ" in haken. The fixed
    // width lines the ticks up in columns when they wrap.
    const auto angabe = [this](const std::string& schluessel, const std::string& text, bool O::*feld) {
      return haken("info_" + schluessel, text, feld).groesse(150, -1);
    };
    return DialogRahmen(
        {.titel = tr("Kommentare zusammenfassen"),
         .inhalt = Spalte(
             {Eingabe({.steuerung = _titel,
                       .beschriftung = tr("Titel des Dokuments"),
                       .hilfe = tr("{datei} steht für den Dateinamen")})
                  .als("zf_titel"),
              auswahl("zf_layout", tr("Layout"), &O::layout),
              Zeile({gruppe().dehnen(), auswahl("zf_sortierung", tr("Sortieren nach"), &O::sortierung).dehnen()}, 12),
              Spalte({haken("neue_seite", tr("Für jede Gruppe neue Seite"), &O::neueSeiteJeGruppe),
                      haken("antworten", tr("Antworten einschließen"), &O::antworten),
                      haken("unsichtbare", tr("Auch ausgeblendete Kommentare"), &O::unsichtbare)}),
              Text(tr("Informationen")).klasse("ueberschrift"),
              Umbruch({angabe("typ", tr("Art"), &O::typ), angabe("seite", tr("Seite"), &O::seite),
                       angabe("autor", tr("Autor"), &O::autor), angabe("betreff", tr("Betreff"), &O::betreff),
                       angabe("datum", tr("Datum"), &O::datum), angabe("status", tr("Status"), &O::status),
                       angabe("ebene", tr("Ebene"), &O::ebene)},
                      0, 0),
              haken("leere", tr("Leere Angaben weglassen"), &O::leereIgnorieren),
              _seiten->bauen("zf", [this](std::function<void()> f) { neuBauen(f); }),
              Zeile({auswahl("zf_papier", tr("Papier"), &O::papier).dehnen(),
                     haken("quer", tr("Querformat"), &O::quer).dehnen()},
                    12)},
             8),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Erstellen …"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt})
                         .als("zf_ok")},
         .breite = 568,
         .symbol = "zusammenfassung"});
  }
};

}  // namespace

Aufgabe<std::optional<ZusammenfassungsWahl>> zusammenfassungDialog(int aktuelle, int seitenzahl,
                                                                   ZusammenfassungsOptionen optionen) {
  // Copies the numbers and options, because the dialog may be built after this function has
  // returned. Cancelling gives a result without a value.
  return dialogZeigen<ZusammenfassungsWahl>([=](Ausgang<ZusammenfassungsWahl> aus) {
    return teil<ZusammenfassungDialog>({aktuelle, seitenzahl, optionen, aus});
  });
}

}  // namespace ostrel
