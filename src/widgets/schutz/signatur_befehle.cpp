/*
 * Carries out the signature commands of the editor: sign, check, remove, and carry selected
 * annotations over to other PDFs. The commands are coroutines that wait for dialogs and background
 * work, and the document's tab may be gone after a wait, so they ask e->gezeigt() before they go
 * on with the editor. Work that can fail on files or keys runs inside e->ausfuehren(). Signing
 * goes through password, certificate dates and place before any bytes are prepared, then writes
 * the signed file and opens it. The helpers above the class read files and keys; SeitenZustand
 * asks for the pages.
 */
#include "widgets/schutz/signatur_befehle.h"

#include "app/datei_dialoge.h"
#include "app/offene_dateien.h"
#include "data/dokument/ablage.h"
#include "data/dokument/stumme_kommentare.h"
#include "data/modell/seiten/druck_seiten.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "data/seiteninhalt/seiten/flach.h"
#include "data/signatur/signatur_dienst.h"
#include "data/signatur/signatur_vorbereiten.h"
#include "grund/datei.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/schutz/sammel_dialog.h"
#include "widgets/schutz/signaturen_dialog.h"
#include "widgets/schutz/signieren_dialog.h"

namespace ostrel {
namespace {

// ---------------------------------------------------------------- the pages that show it

struct SeitenEingaben {
  // seite counts from 0 and is shown plus one. wahl and text are the answers of the last time, and
  // aus takes the new ones.
  int seite, seitenzahl;
  std::string wahl, text;
  struct Antwort {
    std::string wahl, text;
    std::set<int> seiten;
  };
  Ausgang<Antwort> aus;
};

// Works on its own copies of the last answers, so cancelling leaves the remembered ones as they
// were.
class SeitenZustand : public ZustandMit<SeitenEingaben> {
  std::string _wahl, _fehler;
  TextSteuerung _text;

  void start() override {
    _wahl = ein().wahl;
    _text.setzen(ein().text);
  }

  void weiter() {
    // Starts with the page the signature was placed on, which is the whole answer for "diese".
    // "alle" adds the rest: with 4 pages the set is 0, 1, 2, 3.
    std::set<int> seiten{ein().seite};
    if (_wahl == "alle") {
      for (int i = 0; i < ein().seitenzahl; ++i) seiten.insert(i);
    } else if (_wahl == "bereich") {
      try {
        const std::vector<int> liste = druckSeitenLesen(_text.text(), ein().seitenzahl);
        // Replaces the set instead of adding to it, so the page of the signature may be missing
        // afterwards. signieren() deals with that.
        seiten = std::set<int>(liste.begin(), liste.end());
      } catch (const FormatFehler& f) {
        // The dialog stays open with the message at the field, and the typed text is kept.
        return neuBauen([&] { _fehler = f.what(); });
      }
    }
    // The text goes along even if another option is chosen, so that it is there again next time.
    ein().aus({_wahl, _text.text(), seiten});
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Signatur auf welchen Seiten zeigen?"),
         .inhalt = Spalte(
             {Optionen(
                  {.werte = {{.wert = "diese", .text = tr("Nur diese Seite ({0})", {std::to_string(ein().seite + 1)})},
                             {.wert = "alle",
                              .text = tr("Alle Seiten (1 bis {0})", {std::to_string(ein().seitenzahl)})},
                             {.wert = "bereich", .text = tr("Seiten:")}},
                   .wert = _wahl,
                   .bei =
                       [this](std::string w) {
                         // A message about the typed range means nothing once another option is
                         // picked, so it goes together with the change.
                         neuBauen([&] {
                           _wahl = w;
                           _fehler.clear();
                         });
                       }})
                  .als("signatur_seiten"),
              Eingabe({.steuerung = _text, .platzhalter = tr("z. B. 1-3, 5"), .fehler = _fehler})
                  .als("signatur_seiten_text")
                  .aktiv(_wahl == "bereich")
                  .rand(32, 0, 0, 0),
              Text(tr("Es bleibt eine digitale Signatur. Sie ist an derselben Stelle auf jeder gewählten "
                      "Seite sichtbar."),
                   {.umbruch = true})
                  .klasse("klein")},
             10),
         .knoepfe =
             {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
              Knopf({.text = tr("Weiter"), .bei = [this] { weiter(); }, .stil = KnopfStil::gefuellt}).als("weiter")},
         .breite = 420});
  }
};

// ---------------------------------------------------------------- files

// Signatures that are there stay valid only when the file's own bytes stay. Nothing can be appended to a damaged file.
Aufgabe<Bytes> zuSignierendeDatei(std::shared_ptr<PdfBearbeitung> b) {
  const Bytes datei = co_await jetzigeDatei(b);
  // The parsing runs in the background on its own copy of the bytes. An intact file is returned
  // byte for byte; only a damaged one is written anew.
  if (!co_await imHintergrund([datei] { return PdfDatei(datei).beschaedigt(); })) co_return datei;
  co_return co_await b->speichern();
}

// Where a certified document lets only forms change, a signature shows on one page: pictures of it on others would
// break the certification.
Aufgabe<bool> bilderErlaubt(std::shared_ptr<PdfBearbeitung> b) {
  try {
    const Bytes datei = co_await gespeicherteDatei(b);
    // Only the value 2 rules pictures out. A file without that restriction, and one that cannot be
    // read, lets the user choose pages.
    co_return co_await imHintergrund([datei] { return zertifizierung(PdfDatei(datei)) != 2; });
  } catch (const std::exception&) {
    co_return true;  // signing says better what is wrong with the file
  }
}

std::string kennwortVon(const PdfBearbeitung& b) {
  // The password of the first source, or an empty one for a document that has no source.
  return b.quellen().empty() ? "" : b.quellen()[0]->use()->native->password;
}

// The saved file: a save since it was opened may have given it another password.
PdfDatei gelesen(const Bytes& datei, const std::string& kennwort, const std::optional<SchutzAngaben>& schutz) {
  try {
    // The password from opening is tried first. If it does not fit, the one from the current
    // protection is tried once; without protection, or if that fails too, the error goes on to the
    // caller.
    return PdfDatei(datei, kennwort);
  } catch (const PdfKennwortFehler&) {
    if (!schutz) throw;
    return PdfDatei(datei, schutz->oeffnen);
  }
}

// Takes the file twice, as bytes and parsed: the signatures are found in the structure but checked
// against the raw bytes. Both have to come from the same file.
std::vector<SignaturBefund> geprueft(const Bytes& datei, const PdfDatei& gelesen) {
  std::vector<SignaturBefund> aus;
  for (const GefundeneSignatur& s : signaturenFinden(gelesen)) aus.push_back({s, signaturPruefen(s, datei)});
  return aus;
}

// A new tab, or the one that shows this file already.
Aufgabe<> signiertesZeigen(Bytes pdf, std::string pfad) {
  // Opened before any tab is touched: if this throws, the old tab is still there.
  auto bearbeitung = co_await PdfBearbeitung::oeffnen(pdf, DateiAktionen::dateiname(pfad), pfad);
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  const Tab alt = co_await offenerTab(pfad);
  // Read before the list changes, while alt still has its place. The -1 is never used as a
  // position, because without an old tab the function returns before the move.
  const int platz = alt ? a.indexVon(alt) : -1;
  Einstellungen::instanz().geoeffnet(pfad);
  a.hinzufuegen({pdf, std::move(bearbeitung)});
  if (!alt) co_return;
  a.entfernen(alt);
  // The new document stands last after the removal and moves to the old place. With tabs A, B, C
  // and B being replaced by D: A B C D, then A C D, then D goes from 2 to 1 and gives A D C.
  a.verschieben(int(a.dokumente.size()) - 1, platz);
}

// None: the user has been told why it cannot be used, as a rule because of a wrong password.
Aufgabe<std::optional<Pfx>> idLesen(EditorPtr e, SignierWahl wahl) {
  std::optional<Pfx> id;
  co_await e->ausfuehren([&]() -> Aufgabe<> {
    try {
      // Has its own try block because a failure here must not stop the signing; it is only logged.
      co_await SignaturStilSpeicher::speichern(wahl.vorgaben);
    } catch (const std::exception&) {  // the next signature begins without them
      FehlerProtokoll::schreiben(std::current_exception(), "Signieren");
    }
    try {
      id = co_await SignaturDienst::id(wahl.pfx, wahl.kennwort);
    } catch (const ZustandFehler&) {
      // A remembered password that does not open the file must not be offered again. The error is
      // thrown on so that ausfuehren() can deal with it, and id stays empty. Other kinds of error
      // leave the stored password alone.
      KennwortTresor::instanz().vergessen(wahl.pfx);
      throw;
    }
  });
  co_return id;
}

// False: the user thought better of it.
Aufgabe<bool> zeitraumKlaeren(EditorPtr e, Zertifikat zertifikat) {
  // Either date may be missing, and a missing one raises no question. Within the period the answer
  // is true without asking; outside it, the user decides.
  const auto ab = zertifikat.gueltigAb(), bis = zertifikat.gueltigBis();
  if (bis && *bis < jetzt())
    co_return co_await e->bestaetigen(
        tr("Das Zertifikat von {0} ist am {1} abgelaufen. Andere Programme halten die Signatur dann für ungültig.",
           {zertifikat.name(), datumText(*bis)}),
        tr("Zertifikat abgelaufen"), tr("Trotzdem signieren"));
  if (ab && *ab > jetzt())
    co_return co_await e->bestaetigen(
        tr("Das Zertifikat von {0} gilt erst ab {1}. Vielleicht geht die Uhr dieses Geräts falsch. Andere Programme "
           "halten die Signatur dann für ungültig.",
           {zertifikat.name(), datumText(*ab)}),
        tr("Zertifikat noch nicht gültig"), tr("Trotzdem signieren"));
  co_return true;
}

}  // namespace

// The actions hold a bare pointer to this object, so the list must not be used after it is gone.
// The last command needs a selection to be active.
std::vector<Befehl> SignaturBefehle::befehle() {
  return {{.id = "signieren",
           .symbol = "siegel_haken",
           .titel = trSpaeter("Digital signieren …"),
           .aktion = [this] { return signieren(); }},
          {.id = "signaturen",
           .symbol = "schild_haken",
           .titel = trSpaeter("Signaturen prüfen"),
           .aktion = [this] { return signaturenPruefen(); }},
          {.id = "signaturen_loeschen",
           .symbol = "schild_x",
           .titel = trSpaeter("Alle Signaturen löschen …"),
           .aktion = [this] { return signaturenLoeschen(); }},
          {.id = "auswahl_sammel",
           .symbol = "unterschrift",
           .titel = trSpaeter("Auf weitere PDFs übertragen (Sammel-Unterschrift)"),
           .aktion = [this] { return sammelUnterschrift(); },
           .aktiv = [this] { return e->gewiss<AnmerkungsTeil>()->steuerung->auswahl.has_value(); }}};
}

Aufgabe<std::optional<std::set<int>>> SignaturBefehle::seitenWaehlen(int seite) {
  // The dialog begins with the choice and text of the last time. They are replaced only after a
  // real answer; cancelling returns nullopt and keeps them.
  const auto antwort = co_await dialogZeigen<SeitenEingaben::Antwort>([=, this](Ausgang<SeitenEingaben::Antwort> aus) {
    return teil<SeitenZustand>({seite, e->bearbeitung->seitenzahl(), _seitenWahl, _seitenText, aus});
  });
  if (!antwort) co_return std::nullopt;
  _seitenWahl = antwort->wahl;
  _seitenText = antwort->text;
  co_return antwort->seiten;
}

// Beside a signature that an earlier save has broken, a new one looks as if somebody had tampered with the file.
Aufgabe<bool> SignaturBefehle::ohneGebrochene() {
  const auto b = e->bearbeitung;
  bool gebrochen = false;
  co_await e->ausfuehren([&]() -> Aufgabe<> {
    // Looks at the same bytes that signieren() would sign, not just at the file as it was opened.
    const Bytes datei = co_await zuSignierendeDatei(b);
    gebrochen = co_await imHintergrund([datei] {
      const PdfDatei pdf(datei);
      // One broken signature is enough: either the gap in its byte range is not its Contents, or
      // the content it covers is different.
      return std::ranges::any_of(signaturenFinden(pdf),
                                 [](const GefundeneSignatur& s) { return !s.luckeIstContents || s.inhaltAnders; });
    });
  });
  // Nothing broken means nothing to ask, but the tab may have gone during the check, so its state
  // is the answer.
  if (!gebrochen || !e->gezeigt()) co_return e->gezeigt();
  const std::string wahl = co_await e->entscheiden(
      {.titel = tr("Ungültige Signaturen"),
       .text = tr("In diesem PDF gibt es Signaturen, die nicht mehr gelten. Neben einer neuen sieht es aus, als wäre "
                  "das PDF manipuliert."),
       .antworten = {{"trotzdem_signieren", tr("Trotzdem signieren")},
                     {"gebrochene_loeschen", tr("Alle Signaturen löschen"), KnopfStil::gefuellt}}});
  if (wahl.empty() || !e->gezeigt()) co_return false;
  // Changes the open document. signieren() fetches the bytes to sign only after this, so they are
  // read from the changed document.
  if (wahl == "gebrochene_loeschen") e->aendern([&] { b->signaturenLoeschen(); });
  co_return true;
}

Aufgabe<> SignaturBefehle::signieren() {
  const auto b = e->bearbeitung;
  // These checks come first so that nobody fills in the dialog for a document that cannot be
  // signed or saved.
  if (b->schutz())
    co_return e->meldung(tr("Kennwortgeschützte PDFs lassen sich nicht signieren. Erst den Kennwortschutz entfernen."));
  if (!co_await e->gewiss<SpeicherBefehle>()->darfSpeichern()) co_return;
  if (!co_await ohneGebrochene()) co_return;
  std::optional<SignierWahl> wahl;
  std::optional<Pfx> id;
  while (!id) {  // before the signature gets its place
    // After a wrong password the loop comes back here and hands the last entries to the dialog
    // again; the first time wahl is empty. Closing the dialog ends the command.
    wahl = co_await signierenDialog(std::move(wahl));
    if (!wahl || !e->gezeigt()) co_return;
    id = co_await idLesen(e, *wahl);
    if (!e->gezeigt()) co_return;
  }
  if (!co_await zeitraumKlaeren(e, id->zertifikat) || !e->gezeigt()) co_return;
  // A reference into wahl, which must not be assigned again from here on.
  const SignaturVorgaben& v = wahl->vorgaben;

  // seite is the current page for now, and stays so for a signature that is not visible.
  SignaturAngaben angaben{.grund = v.grund,
                          .name = id->zertifikat.name(),
                          .ort = v.ort,
                          .aussteller = id->zertifikat.ausstellerName(),
                          .pades = v.pades,
                          .zertifizieren = wahl->zertifizieren,
                          .seite = e->seitenIndex(),
                          .stil = v.stil};
  if (wahl->sichtbar) {
    const auto platz = co_await platzAufziehen(e);
    if (!platz || !e->gezeigt()) co_return;
    angaben.rechteck = platz->rahmen;
    // A drawn frame without a tap has no point of its own, so its centre is taken.
    angaben.punkt = platz->tipp.value_or(platz->rahmen.mitte());
    angaben.sicht = sichtVon(*e->eintrag(platz->seite)->seite);
    angaben.seite = platz->seite;
    // The page count is tested first, so a document of one page is neither read for this nor asked
    // about.
    if (b->seitenzahl() > 1 && co_await bilderErlaubt(b)) {
      const auto seiten = co_await seitenWaehlen(platz->seite);
      if (!seiten || seiten->empty() || !e->gezeigt()) co_return;
      // If the chosen pages leave out the one it was placed on, the signature moves to the lowest
      // chosen page, as the set is sorted. Placed on index 4 with 0, 1, 2 chosen, it goes to 0.
      // The point belonged to the page left out and is dropped.
      if (!seiten->contains(platz->seite)) {
        angaben.seite = *seiten->begin();
        angaben.punkt.reset();
      }
      // The whole set, in which angaben.seite is always contained.
      angaben.weitereSeiten = *seiten;
    }
  }
  co_await e->ausfuehren([&]() -> Aufgabe<> {
    // The order is fixed: whatever changes the file has to happen before the bytes to sign are
    // taken, since the signature covers them. The finished signature goes into the same prepared
    // file it was made for.
    const Bytes datei = co_await feldbilderFestlegen(co_await zuSignierendeDatei(b));
    const auto bereit = co_await imHintergrund([=] { return SignaturVorbereitung(datei, angaben); });
    const Bytes cms = co_await SignaturDienst::signieren(bereit.zuSignieren(), *id, v.pades, v.zeitstempel);
    const Bytes pdf = co_await imHintergrund([=] { return bereit.einsetzen(cms); });
    // Reached only if signing worked, so a password that failed is not stored. Without the tick,
    // one remembered earlier is forgotten.
    wahl->kennwortMerken ? KennwortTresor::instanz().merken(wahl->pfx, wahl->kennwort)
                         : KennwortTresor::instanz().vergessen(wahl->pfx);

    e->nachVorn();
    const auto ziel = co_await pdfZielWaehlen(dateinameMitZusatz(b->name, "signiert"), b);
    // Up to here nothing has been written; cancelling the choice of a target drops the signed
    // bytes.
    if (!ziel) co_return;
    co_await dateiUeberschreiben(*ziel, pdf);
    // The user may have chosen the document's own file, which now has other content than when b
    // last took note of it.
    if (b->pfad == *ziel) co_await b->dateiMerken();
    e->meldung(tr("Signiert von {0} und gespeichert", {angaben.name}) + mitKommentaren(stummeZahl(*b)));
    // Comes last, since it can take away the very tab this command was started from when the
    // target is already open.
    if (e->gezeigt()) co_await signiertesZeigen(pdf, *ziel);
  });
}

Aufgabe<> SignaturBefehle::signaturenPruefen() {
  const auto b = e->bearbeitung;
  std::vector<SignaturBefund> befunde;
  const bool gelungen = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        const Bytes datei = co_await gespeicherteDatei(b);
        // Password and protection are read while the lambda is made, before the background work
        // starts, so that work does not touch the document itself.
        befunde = co_await imHintergrund([datei, kennwort = kennwortVon(*b), schutz = b->schutz()] {
          return geprueft(datei, gelesen(datei, kennwort, schutz));
        });
      },
      true);
  if (!gelungen || !e->gezeigt()) co_return;
  // The check used the state this tab knows. If the file on disk has changed since, the result
  // does not speak for it, and the user is told before seeing it.
  if (co_await b->dateilage() == Dateilage::veraendert)
    e->meldung(
        tr("{0} wurde inzwischen von einem anderen Programm geändert. Geprüft ist, was dieser Tab zeigt.", {b->name}));
  co_await signaturenZeigen(befunde);
  // Only the saved state was checked. The hint is left out if there are no signatures, as saving
  // could then break none.
  if (!befunde.empty() && b->ungespeichert() && e->gezeigt())
    e->meldung(
        tr("Hinweis: Ungespeicherte Änderungen sind nicht Teil der Prüfung; erneutes Speichern macht die "
           "Signatur ungültig."));
}

Aufgabe<> SignaturBefehle::signaturenLoeschen() {
  const auto b = e->bearbeitung;
  size_t anzahl = 0;
  // Counts in the bytes of the first source, in the background. Without a source the count stays
  // 0.
  if (!b->quellen().empty())
    anzahl = co_await imHintergrund([datei = b->quellen()[0]->use()->native->data, kennwort = kennwortVon(*b)] {
      return signaturenFinden(PdfDatei(datei, kennwort)).size();
    });
  // Ends with the message only if there is neither a signature in the source nor a removal already
  // set in the document.
  if (anzahl == 0 && !b->signaturenEntfernen()) co_return e->meldung(tr("Das PDF enthält keine digitalen Signaturen"));
  if (!e->darfBeigabenAendern()) co_return;
  const std::string wahl = co_await e->entscheiden(
      {.titel = tr("Alle Signaturen löschen"),
       .text = tr("{0} Signatur(en) werden beim Speichern entfernt. Die Signaturfelder bleiben leer stehen und lassen "
                  "sich neu signieren. Die Originaldatei bleibt unverändert, solange Sie nicht darüber speichern.",
                  {std::to_string(anzahl)}),
       .antworten = {{"signaturen_loeschen_ok", tr("Löschen"), KnopfStil::gefahr}}});
  if (wahl.empty() || !e->gezeigt()) co_return;
  // Only the open document changes here; the file keeps its signatures until it is saved.
  e->aendern([&] { b->signaturenLoeschen(); });
  e->meldung(tr("Signaturen werden beim Speichern entfernt"));
}

Aufgabe<> SignaturBefehle::sammelUnterschrift() {
  const auto steuerung = e->gewiss<AnmerkungsTeil>()->steuerung;
  // Asked again although the command is inactive without a selection: the method is public and can
  // be called directly.
  if (!steuerung->auswahl) co_return;
  const int nummer = steuerung->auswahl->seite;
  // The annotations, the view and the number all belong to the same page, that of the selection.
  co_await sammelUnterschriftStarten(
      {gestapelt(steuerung->ausgewaehlte(), *e->bearbeitung, nummer), sichtVon(*e->eintrag(nummer)->seite), nummer});
}

}  // namespace ostrel
