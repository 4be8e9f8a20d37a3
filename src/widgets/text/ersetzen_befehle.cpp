#include "widgets/text/ersetzen_befehle.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/seiten_zeichen.h"
#include "data/dokument/umzuege.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/text/absatz.h"
#include "data/modell/text/ersetzen.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/plattform/einstellungen.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "engine/pdfium.h"
#include "grund/schreibweisen.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/anmerkungsebene/schreiben.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/geschwaerztes.h"
#include "widgets/malen/seiten_lage.h"
#include "widgets/text/text_bearbeiten.h"

namespace ostrel {
namespace {

PdfRechteck anfangVon(const PdfPageTextRange& t) { return t.pageText->charRects[size_t(t.start)]; }

// The paragraph as a whole, in its own alignment.
TextAenderung absatzAenderung(const TextObjektInfo& info, std::string neu, bool vorWort) {
  TextAenderung a{.zeilen = info.absatz,
                  .rechteck = info.rahmen,
                  .alt = info.bearbeitungsText(),
                  .neu = std::move(neu),
                  .vorWort = vorWort};
  if (info.absatz && info.ausrichtung != TextAusrichtung::links) a.ausrichtung = info.ausrichtung;
  return a;
}

// "Dr. Weber" for "Weber": the title looks like the name.
bool vorWort(const std::string& ersatz, const Suchbegriff& begriff) {
  const std::u16string text = zuUtf16(ersatz);
  return std::ranges::any_of(begriff.in(text), [&](const auto& t) {
    return size_t(t.second) == text.size() && t.first > 0 && text[size_t(t.first) - 1] == u' ';
  });
}

TextZeile ersteZeile(const TextObjektInfo& t) { return t.absatz ? t.absatz->front() : TextZeile{t.rahmen, t.text}; }
TextZeile letzteZeile(const TextObjektInfo& t) { return t.absatz ? t.absatz->back() : TextZeile{t.rahmen, t.text}; }

// How often the pattern is found from the end of this text to the beginning of the one below it: that is no word.
int ueberDasEnde(const TextObjektInfo& hier, const std::vector<TextObjektInfo>& alle, const Suchbegriff& begriff) {
  constexpr double weiteste = 2.5;  // heights
  const TextZeile ende = letzteZeile(hier);
  std::optional<TextZeile> darunter;
  for (const TextObjektInfo& t : alle) {
    const TextZeile z = ersteZeile(t);
    const PdfRechteck &a = ende.rechteck, &b = z.rechteck;
    if (b.mitte().y < a.unten && a.unten - b.oben < weiteste * a.hoehe() && b.links < a.rechts && b.rechts > a.links &&
        (!darunter || b.oben > darunter->rechteck.oben))
      darunter = z;
  }
  if (!darunter) return 0;
  const std::u16string text = zuUtf16(absatzVerbinden({ende.text, darunter->text}));
  const size_t grenze = text.size() - std::min(text.size(), zuUtf16(getrimmt(darunter->text)).size());
  return int(std::ranges::count_if(
      begriff.in(text), [&](const auto& t) { return size_t(t.first) < grenze && size_t(t.second) > grenze; }));
}

// What replacing does to the visible text of a page. Words that go on in the next line are found in their paragraph.
struct SeitenErsetzung {
  std::vector<TextAenderung> aenderungen{};
  int stellen = 0;
  int geteilte = 0;  // that cross a line end and stayed as they were
  std::vector<std::string> inWoertern{};
};

Aufgabe<SeitenErsetzung> seitentextErsetzen(PdfPagePtr seite, Suchbegriff begriff, std::string ersatz) {
  SeitenErsetzung aus;
  const std::vector<TextObjektInfo> alle = co_await textObjekteLesen(std::move(seite));
  const auto ueberall = std::make_shared<const std::function<std::string(const std::string&)>>(
      [begriff, ersatz](const std::string& text) { return allesErsetzen(text, begriff, ersatz).text; });
  for (const TextObjektInfo& info : alle) {
    aus.geteilte += ueberDasEnde(info, alle, begriff);
    Ersetzung neu = allesErsetzen(info.bearbeitungsText(), info.zeichen, begriff, ersatz);
    if (neu.stellen == 0) continue;
    aus.stellen += neu.stellen;
    std::ranges::copy(neu.inWoertern, std::back_inserter(aus.inWoertern));
    aus.aenderungen.push_back(absatzAenderung(info, std::move(neu.text), vorWort(ersatz, begriff)));
    aus.aenderungen.back().ueberall = ueberall;
  }
  // From the bottom up: what grows moves only what is done already.
  std::ranges::stable_sort(aus.aenderungen, {}, [](const TextAenderung& a) { return a.rechteck.unten; });
  co_return aus;
}

// What only the search takes for the same, as "MASSE" for "Maße" and "kiz" for "kız", stays: people are told.
Aufgabe<bool> aehnlichesDa(PdfPagePtr seite, Suchbegriff begriff, AndereSchreibweisen andere) {
  if (begriff.art().grossKlein || begriff.art().ganzesWort) co_return false;
  const auto roh = co_await seite->loadText();
  if (!roh) co_return false;
  co_return co_await imHintergrund([&] {
    const auto text = seitentextAufbauen(*roh, seite->pageNumber());
    std::u16string rest = text->fullText;
    for (const auto& [von, bis] : begriff.in(rest)) verdecken(rest, size_t(von), size_t(bis));
    const auto ziffer = [&](int i) {
      return i >= 0 && size_t(i) < rest.size() && rest[size_t(i)] >= u'0' && rest[size_t(i)] <= u'9';
    };
    const auto andererWert = [&](const auto& t) {  // "150,00" is no other spelling of "50,00"
      return (ziffer(t.first) && (ziffer(t.first - 1) || ziffer(t.first - 2))) ||
             (ziffer(t.second - 1) && (ziffer(t.second) || ziffer(t.second + 1)));
    };
    return !std::ranges::all_of(andere.genau().in(rest), andererWert) || andere.stehenIn(rest, text->erkannt);
  });
}

// Whoever replaces "Huber" everywhere may not think of Mr "Hubert".
std::string laengereWoerter(std::vector<std::string> woerter, int stellen) {
  if (woerter.empty() || int(woerter.size()) == stellen) return {};  // no other was meant
  std::ranges::sort(woerter);
  woerter.erase(std::ranges::unique(woerter).begin(), woerter.end());
  return ". " + tr("Auch in längeren Wörtern: {0}", {aufgezaehlt(std::move(woerter))});
}

std::string neuNummeriert(const PdfBearbeitung::Textfolgen& folgen) {
  return folgen.neuNummeriert ? ". " + tr("Die Einträge danach sind neu nummeriert") : "";
}

bool stehtAufSeite(const Anmerkung& a) {
  return a.art == AnmerkungsArt::text || a.art == AnmerkungsArt::textkasten || a.art == AnmerkungsArt::legende;
}

// What was typed onto a page, with other words: lines without a box end at the edge of the page, as while typing.
AnmerkungPtr mitWorten(const Anmerkung& a, std::string worte, const PdfRechteck& blatt) {
  if (stehtAufSeite(a) && !a.kastenFest() && !a.punkte.empty()) {
    const double innen = a.art == AnmerkungsArt::text ? 0 : 0.8 * a.schriftgroesse;
    const double frei = skalar(rahmenPunkt(blatt, a.drehung, 1, 1) - a.punkte[0], sichtAchsen(a.drehung).x) - innen;
    worte = verbunden(amRandUmbrochen(worte, a.format, a.schriftgroesse, frei), "\n");
  }
  return a.kopie([&](AnmerkungsDaten& k) { k.text = std::move(worte); });
}

PdfRechteck blattVon(const PdfPage& seite) {
  const auto [breite, hoehe] = ungedrehteGroesse(seite);
  return {0, 0, breite, hoehe};
}

using Anmerkungspaare = std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>;

// Whether one of these texts hides now what it did not hide before, or leaves its page.
Aufgabe<bool> zuLang(SeitenEintragPtr eintrag, PdfPagePtr seite, Anmerkungspaare paare) {
  constexpr double KNAPP = 2;       // points
  constexpr double EIN_TEIL = 0.2;  // of a line: they may touch
  constexpr double MEISTES = 0.8;
  const auto anteil = [](const PdfRechteck& r, const PdfRechteck& oben) {
    const double breite = std::min(r.rechts, oben.rechts) - std::max(r.links, oben.links),
                 hoehe = std::min(r.oben, oben.oben) - std::max(r.unten, oben.unten);
    return r.leer() || breite <= 0 || hoehe <= 0 ? 0 : breite * hoehe / (r.breite() * r.hoehe());
  };
  std::erase_if(paare, [](const auto& p) {
    return !stehtAufSeite(*p.first) || p.first->umriss().ungefaehr(p.second->umriss(), KNAPP);
  });
  if (paare.empty()) co_return false;
  const SeitenZeichen zeichen = (co_await seitenZeichenLaden(std::move(seite))).value_or(SeitenZeichen());
  std::vector<PdfRechteck> dinge = belegt(*eintrag);
  for (const AnmerkungPtr& a : eintrag->anmerkungen)
    if (stehtAufSeite(*a) && a->art != AnmerkungsArt::text) dinge.push_back(a->umriss());
  const PdfRechteck blatt = blattVon(*eintrag->seite);
  co_return std::ranges::any_of(paare, [&](const auto& p) {
    const PdfRechteck davor = p.first->umriss(), jetzt = p.second->umriss(), innen = jetzt.erweitert(-KNAPP);
    for (size_t i = 0; i < zeichen.rechtecke.size(); ++i)
      if (const PdfPunkt mitte = zeichen.rechtecke[i].mitte();
          zeichen.text[i] > u' ' && jetzt.enthaelt(mitte) && !davor.enthaelt(mitte))
        return true;
    const auto verdeckt = [&](const PdfRechteck& r) {  // not the frame or field that it stands in
      return anteil(davor, r) < MEISTES && anteil(r, jetzt) > anteil(r, davor) + EIN_TEIL;
    };
    return std::ranges::any_of(dinge, verdeckt) ||
           (wegAufSeite(innen, blatt) != PdfPunkt{} && wegAufSeite(davor, blatt) == PdfPunkt{});
  });
}

// A text box of another program with these words, about as large as it will be drawn.
AnmerkungPtr alsKasten(const FremdeAnmerkung& f, std::string worte) {
  constexpr double UEBLICH = 12;
  double groesse = 0;  // "/Helv 11 Tf"
  const std::vector<std::string> stil = woerter(f.aussehen);
  if (const auto tf = std::ranges::find(stil, "Tf"); tf != stil.end() && tf != stil.begin())
    groesse = zahlLesen(*(tf - 1)).value_or(0);
  const auto ecken = (f.kasten.leer() ? f.rechteck : f.kasten).ecken();
  return neueAnmerkung({.art = AnmerkungsArt::textkasten,
                        .punkte = {ecken[0], ecken[1]},
                        .text = std::move(worte),
                        .schriftgroesse = groesse > 0 ? groesse : UEBLICH});
}

// Its picture shows the words, and nobody but its program could draw it anew.
bool nurAlsBild(const FremdeAnmerkung& f) {
  return f.typ == FPDF_ANNOT_STAMP || (f.typ == FPDF_ANNOT_FREETEXT && f.aussehen.empty());
}

}  // namespace

std::vector<Befehl> ErsetzenBefehle::befehle() {
  return {{.id = "ersetzen_einzeln",
           .symbol = "text_ersetzen",
           .titel = trSpaeter("Ersetzen"),
           .aktion = [this] { return einzeln(); },
           .aktiv = [this] { return e->gewiss<EditorSuche>()->ersetzenOffen(); },
           .auchBeschaeftigt = true},
          {.id = "ersetzen_alle",
           .symbol = "suchen_ersetzen",
           .titel = trSpaeter("Alle ersetzen"),
           .aktion = [this] { return alle(); },
           .aktiv = [this] { return e->gewiss<EditorSuche>()->ersetzenOffen(); }}};
}

void ErsetzenBefehle::verlaufMerken() const {
  const auto suche = e->teil<EditorSuche>();
  Einstellungen& s = Einstellungen::instanz();
  s.suchVerlauf = begriffeMit(s.suchVerlauf, suche->text.text());
  s.ersatzVerlauf = begriffeMit(s.ersatzVerlauf, suche->ersatz.text());
  s.speichern();
}

// ---------------------------------------------------------------- all of them

Aufgabe<> ErsetzenBefehle::alle() {
  const auto suche = e->teil<EditorSuche>();
  const auto begriff = suche->gesucht();
  if (!begriff) co_return;
  if (!e->darfAendern()) co_return;
  const ErsetzenOptionen wo = suche->optionen();
  const std::string ersatz = suche->ersatztext();
  if (!co_await e->leseansicht()) co_return;

  int gefunden = 0;
  std::map<int, std::vector<TextAenderung>> texte;
  std::map<int, std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>> anmerkungen;
  std::vector<std::tuple<int, FremdeAnmerkungPtr, FremdeAnmerkungPtr>> fremde;
  std::set<int> nochDa;  // pages where answers, stamps, locked comments and fields keep the old words
  std::set<int> aehnliche, volle;
  const AndereSchreibweisen andere(zuUtf16(getrimmt(suche->text.text())));
  FeldWerte felder;
  std::optional<std::vector<Lesezeichen>> lesezeichen;
  std::set<int> links;                   // pages with addresses that say it, too
  std::vector<std::string> nebenSeiten;  // properties and names: they stay as they are
  std::vector<std::string> inWoertern;
  int imText = 0, gesamt = 0, geteilte = 0, uebrig = 0;
  Ort ort = Ort::erkannt;  // of those that stay
  const auto trifft = [&](const std::string& t) { return allesErsetzen(t, *begriff, ersatz).stellen > 0; };
  const bool gut = co_await e->ausfuehren([&]() -> Aufgabe<> {
    co_await e->suche->abwarten();  // what it finds and nothing replaces is told
    if (!e->gezeigt()) co_return;
    gefunden = int(e->suche->treffer().size());
    const auto seiten = e->anzeige->seiten();
    for (size_t i = 0; wo.seitentext && i < seiten.size(); ++i) {
      SeitenErsetzung s = co_await seitentextErsetzen(seiten[i], *begriff, ersatz);
      imText += s.stellen;
      geteilte += s.geteilte;
      std::ranges::move(s.inWoertern, std::back_inserter(inWoertern));
      if (!s.aenderungen.empty()) texte[int(i)] = std::move(s.aenderungen);
      try {
        if (co_await aehnlichesDa(seiten[i], *begriff, andere)) aehnliche.insert(int(i));
      } catch (const MusterFehler&) {  // too costly here, and only a hint
      }
    }
    if (wo.seitentext) uebrig = gefunden - imText - geteilte;
    if (uebrig > 0) ort = co_await ortDerUebrigen(texte);
    // Where links lead and what attached files are called is no text.
    const auto keinText = [](AnmerkungsArt a) { return a == AnmerkungsArt::link || a == AnmerkungsArt::anhang; };
    const auto stehtIn = [&](const Antwort& a) { return trifft(a.text); };
    links = co_await linksMit(e, trifft);
    std::ranges::move(angabenMit(*e->bearbeitung, trifft), std::back_inserter(nebenSeiten));
    if (imText > 0) {
      const Bytes pdf = co_await e->bearbeitung->unverschluesselt();
      const auto beschreibungen = co_await imHintergrund([pdf] { return bildbeschreibungen(PdfDatei(pdf)); });
      if (std::ranges::any_of(beschreibungen, trifft)) nebenSeiten.push_back(tr("Bildbeschreibungen und Namen"));
    }
    for (int i = 0; wo.kommentare && i < e->bearbeitung->seitenzahl(); ++i) {
      Anmerkungspaare kaesten;
      for (const FremdeAnmerkungPtr& f : e->eintrag(i)->fremde) {
        if (f->entfernt) continue;
        const Ersetzung neu = allesErsetzen(f->text, *begriff, ersatz);
        const bool bleibt = f->gesperrt || nurAlsBild(*f);
        if ((bleibt && neu.stellen > 0) || std::ranges::any_of(f->alleAntworten(), stehtIn)) nochDa.insert(i);
        if (bleibt || neu.stellen == 0) continue;
        fremde.emplace_back(i, f, f->kopie({.text = neu.text}));
        if (f->typ == FPDF_ANNOT_FREETEXT) kaesten.emplace_back(alsKasten(*f, f->text), alsKasten(*f, neu.text));
        gesamt += neu.stellen;
      }
      for (const AnmerkungPtr& a : e->eintrag(i)->anmerkungen) {
        if (std::ranges::any_of(a->antworten, stehtIn)) nochDa.insert(i);
        const Ersetzung neu = keinText(a->art) ? Ersetzung() : allesErsetzen(a->text, *begriff, ersatz);
        if (neu.stellen == 0) continue;
        anmerkungen[i].emplace_back(a, mitWorten(*a, neu.text, blattVon(*e->eintrag(i)->seite)));
        gesamt += neu.stellen;
      }
      kaesten.insert(kaesten.end(), anmerkungen[i].begin(), anmerkungen[i].end());
      if (size_t(i) < seiten.size() && co_await zuLang(e->eintrag(i), seiten[size_t(i)], std::move(kaesten)))
        volle.insert(i);
    }
    for (const auto& [seite, f] :
         wo.felder ? e->bearbeitung->alleFelder() : std::vector<std::pair<int, FormFeldPtr>>()) {
      const bool schreibbar = f->typ == FeldTyp::text || f->typ == FeldTyp::datum;
      if (felder.finden(f->name)) continue;
      if (!schreibbar || f->nurLesen || f->kennwort || f->berechnung) {
        if (!f->berechnung && !f->kennwort && !f->istAuswahl() && f->typ != FeldTyp::bild && f->zuSehen() &&
            trifft(gezeigterWert(*f)))
          nochDa.insert(seite);
        continue;
      }
      const std::string gezeigt = gezeigterWert(*f);  // amounts as people read them
      Ersetzung neu = allesErsetzen(gezeigt, *begriff, ersatz);
      if (neu.stellen == 0) neu = allesErsetzen(f->wert, *begriff, ersatz);
      const FeldPruefung p = feldWertPruefen(*f, neu.text);
      if (neu.stellen > 0 && !p.meldung.empty()) nochDa.insert(seite);  // it takes no such value
      // The field's format writes "€" again at once: then nothing is replaced, and nothing rounded.
      if (neu.stellen == 0 || !p.meldung.empty() || p.wert == feldWertPruefen(*f, gezeigt).wert) continue;
      felder.setzen(f->name, p.wert);
      gesamt += neu.stellen;
    }
    if (!wo.lesezeichen) co_return;
    auto liste = co_await e->bearbeitung->lesezeichen();
    int titel = 0;
    for (Lesezeichen& l : liste) {
      Ersetzung neu = allesErsetzen(l.titel, *begriff, ersatz);
      titel += neu.stellen;
      l.titel = std::move(neu.text);
    }
    gesamt += titel;
    if (titel > 0) lesezeichen = std::move(liste);
  });
  if (!gut || !e->gezeigt()) co_return;
  const auto nebenher = [&] {
    std::vector<std::string> orte = nebenSeiten;
    if (!links.empty()) orte.insert(orte.begin(), linkadressen(links));
    return orte.empty() ? "" : ". " + tr("Derselbe Text steht noch in: {0}", {verbunden(orte, ", ")});
  };
  gesamt += imText;
  const std::string daneben =
      (nochDa.empty() ? "" : ". " + tr("Derselbe Text ist noch zu lesen: Seite {0}", {seitenNummern(nochDa)})) +
      (aehnliche.empty() ? "" : " · " + tr("ähnlich geschrieben: Seite {0}", {seitenNummern(aehnliche)}));
  if (gesamt == 0) {
    co_return e->meldung(
        (gefunden == 0             ? tr("Keine Treffer gefunden")
         : geteilte > 0            ? tr("Die Treffer gehen über ein Zeilenende und werden nicht ersetzt")
         : ort == Ort::eingebettet ? tr("Die Treffer gehören zu eingebetteten Objekten und werden nicht ersetzt")
         : ort == Ort::schreibbar  ? tr("Die Treffer lassen sich nur mit \"Text im PDF bearbeiten\" ändern")
                                   : tr("Die Treffer liegen in erkanntem Text eines Scans und werden nicht ersetzt")) +
        daneben + nebenher());
  }
  verlaufMerken();
  PdfBearbeitung::Textfolgen folgen;
  const bool ersetzt = co_await e->aendernMit([&]() -> Aufgabe<> {
    co_await e->bearbeitung->schritt([&]() -> Aufgabe<> {
      for (const auto& [seite, alt, neu] : fremde) e->bearbeitung->fremdeErsetzen(seite, alt, neu);
      folgen = co_await e->bearbeitung->ersetzenAnwenden(anmerkungen, felder, texte);
    });
    if (lesezeichen) e->bearbeitung->lesezeichenSetzen(std::move(*lesezeichen));
  });
  if (!ersetzt) co_return;
  for (const int i : volle) {
    const std::string hinweis =
        tr("Seite {0}: Der geänderte Text hat auf der Seite keinen Platz mehr", {std::to_string(i + 1)});
    if (std::ranges::find(folgen.hinweise, hinweis) == folgen.hinweise.end()) folgen.hinweise.push_back(hinweis);
    folgen.ohnePlatz = true;
  }
  if (folgen.ohnePlatz) {
    const std::string getan =
        gesamt == 1 ? tr("1 Stelle ersetzt") : tr("Alle {0} Stellen ersetzt", {std::to_string(gesamt)});
    const auto zurueck = e->rueckgaengigFuerLetzten();
    if (!co_await ohnePlatzLassen(e, folgen.hinweise, zurueck, getan) || !e->gezeigt()) co_return;
  } else if (!folgen.hinweise.empty() && e->bearbeitung->beiHinweisen) {
    e->bearbeitung->beiHinweisen(folgen.hinweise);
  }
  for (const std::string& alt : folgen.abgelehnt) gesamt -= allesErsetzen(alt, *begriff, ersatz).stellen;
  if (gesamt <= 0) co_return;                                // the sentences say why
  if (!links.empty()) links = co_await linksMit(e, trifft);  // some have followed their words
  if (!e->gezeigt()) co_return;
  const std::string zahl = std::to_string(gesamt);
  e->meldung(
      (ort == Ort::eingebettet
           ? tr("Alle {0} Stellen ersetzt, {1} in eingebetteten Objekten übersprungen", {zahl, std::to_string(uebrig)})
       : ort == Ort::schreibbar ? tr("Alle {0} Stellen ersetzt, {1} nur mit \"Text im PDF bearbeiten\" zu ändern",
                                     {zahl, std::to_string(uebrig)})
       : uebrig > 0 ? tr("Alle {0} Stellen ersetzt, {1} in erkanntem Text übersprungen", {zahl, std::to_string(uebrig)})
       : geteilte > 0
           ? tr("Alle {0} Stellen ersetzt, {1} über ein Zeilenende übersprungen", {zahl, std::to_string(geteilte)})
       : gesamt == 1 ? tr("1 Stelle ersetzt")
                     : tr("Alle {0} Stellen ersetzt", {zahl})) +
      laengereWoerter(std::move(inWoertern), imText) + neuNummeriert(folgen) + daneben + nebenher());
}

// Where the first hit stands that nothing replaces. Raised signs, as in "m²", are no part of their line's text.
Aufgabe<ErsetzenBefehle::Ort> ErsetzenBefehle::ortDerUebrigen(
    std::map<int, std::vector<TextAenderung>> ersetzte) const {
  const auto treffer = e->suche->treffer();
  for (const PdfPageTextRange& t : treffer) {
    const int seite = t.pageText->pageNumber - 1;
    const PdfPunkt ort = anfangVon(t).mitte();
    const bool ersetzt = std::ranges::any_of(ersetzte[seite], [&](const TextAenderung& a) {
      const auto drin = [&](const PdfRechteck& r) { return r.erweitert(1).enthaelt(ort); };
      return drin(a.rechteck) || (a.zeilen && std::ranges::any_of(*a.zeilen, drin, &TextZeile::rechteck));
    });
    if (ersetzt || size_t(seite) >= e->anzeige->seiten().size()) continue;
    const PdfPagePtr wie = e->anzeige->seiten()[size_t(seite)];
    if (co_await textObjektBei(wie, ort)) co_return Ort::schreibbar;
    co_return co_await imEingebettetenObjekt(wie, ort) ? Ort::eingebettet : Ort::erkannt;
  }
  co_return treffer.empty() ? Ort::erkannt : Ort::schreibbar;  // beside others that are replaced: in addresses
}

// ---------------------------------------------------------------- the one that is shown

Aufgabe<> ErsetzenBefehle::einzeln() {
  const auto wache = co_await _sperre.nehmen();
  if (!e->gezeigt()) co_return;
  if (!e->darfAendern()) co_return;
  // The hits have to be those of the text as it is now.
  constexpr int pause = 30, geduld = 10000;
  const auto suche = e->teil<EditorSuche>();
  for (int ms = 0; e->gezeigt() && ms < geduld; ms += pause) {
    if (!e->beschaeftigt() && !e->anzeige->schreibt() && suche->aktuell()) break;
    co_await warte(pause);
  }
  if (e->gezeigt()) co_await trefferErsetzen();
}

Aufgabe<> ErsetzenBefehle::trefferErsetzen() {
  const auto suche = e->teil<EditorSuche>();
  const auto begriff = suche->gesucht();
  const TextSuche& s = *e->suche;
  if (!begriff || !s.aktuell() || *s.aktuell() >= int(s.treffer().size()))
    co_return e->meldung(tr("Kein Treffer gewählt"));
  if (!suche->optionen().seitentext) co_return e->meldung(tr("Seitentext ist in den Optionen ausgeschlossen"));
  const int nummer = *s.aktuell();
  const PdfPageTextRange treffer = s.treffer()[size_t(nummer)];
  const int seite = treffer.pageText->pageNumber - 1;
  if (seite >= e->bearbeitung->seitenzahl() || size_t(seite) >= e->anzeige->seiten().size()) co_return;
  const PdfPagePtr wie = e->anzeige->seiten()[size_t(seite)];
  const auto [von, bis] = s.auf(seite);
  std::vector<PdfRechteck> ganze, anfaenge;  // of all hits on the page
  for (int i = von; i < bis; ++i) {
    ganze.push_back(s.treffer()[size_t(i)].bounds());
    anfaenge.push_back(anfangVon(s.treffer()[size_t(i)]));
  }

  const int drehung = leseDrehung(SeitenZeichen{treffer.pageText->fullText, treffer.pageText->charRects},
                                  size_t(treffer.start), size_t(treffer.end));
  const std::string ersatz = suche->ersatztext();
  std::optional<TextAenderung> a;
  bool sichtbar = false, eingebettet = false, mitZeichen = false;
  const bool gut = co_await e->ausfuehren([&]() -> Aufgabe<> {
    const PdfRechteck anfang = anfangVon(treffer);
    const auto info = co_await textObjektBei(wie, anfang.mitte());
    sichtbar = info.has_value();
    // Longer words push others into the next line: the paragraph is set as a whole. Which match of it is this one?
    const auto alsZeile = [&]() -> Aufgabe<> {
      const auto zeilen = co_await textZeilenLesen(wie);
      if (const auto ort = trefferZeile(zeilen, treffer.bounds(), ganze, *begriff, drehung))
        if (auto neu = einenErsetzen(ort->zeile.text, *begriff, ersatz, ort->nummer))
          a = TextAenderung{.rechteck = ort->zeile.rechteck, .alt = ort->zeile.text, .neu = std::move(*neu)};
    };
    if (!info || (!info->absatz && info->zeichen.empty())) {
      co_await alsZeile();
      eingebettet = !a && !sichtbar && co_await imEingebettetenObjekt(wie, anfang.mitte());
      co_return;
    }
    const auto imAbsatz = [&](const PdfRechteck& r) {
      const auto drin = [&](const PdfRechteck& zeile) { return zeile.erweitert(1).enthaelt(r.mitte()); };
      return info->absatz ? std::ranges::any_of(*info->absatz, drin, &TextZeile::rechteck) : drin(info->rahmen);
    };
    int davor = 0, alle = 0;
    for (int i = von; i < bis; ++i) {
      const bool drin = imAbsatz(anfaenge[size_t(i - von)]);
      alle += drin;
      davor += drin && i < nummer;
    }
    const std::string text = info->bearbeitungsText();
    if (trefferZahl(text, info->zeichen, *begriff) != alle) co_return co_await alsZeile();
    mitZeichen = trefferZahl(text, {}, *begriff) != alle;
    if (auto neu = einenErsetzen(text, info->zeichen, *begriff, ersatz, davor))
      a = absatzAenderung(*info, std::move(*neu), vorWort(ersatz, *begriff));
  });
  if (!gut || !e->gezeigt()) co_return;
  const PdfRechteck ganzer = treffer.bounds(), beginn = anfangVon(treffer);
  const bool einzeilig =
      (drehung % 2 == 0 ? ganzer.hoehe() < 2 * beginn.hoehe() : ganzer.breite() < 2 * beginn.breite());
  if (!a)
    co_return e->meldung(
        sichtbar && einzeilig ? tr("Dieser Treffer lässt sich nur mit \"Text im PDF bearbeiten\" ändern")
        : sichtbar            ? tr("Dieser Treffer geht über ein Zeilenende und lässt sich nicht einzeln ersetzen")
        : eingebettet         ? tr("Dieser Treffer gehört zu einem eingebetteten Objekt und wird nicht ersetzt")
                              : tr("Dieser Treffer liegt in erkanntem Text eines Scans und wird nicht ersetzt"));
  verlaufMerken();
  // On to the first hit behind the new text, which may hold the old one: "GmbH" in "GmbH & Co. KG".
  suche->wartenderTreffer =
      nummer + (mitZeichen ? trefferZahl(ersatz, {}, *begriff)
                           : 1 + trefferZahl(a->neu, {}, *begriff) - trefferZahl(a->alt, {}, *begriff));
  PdfBearbeitung::Textfolgen folgen;
  const bool ersetzt = co_await e->aendernMit([&]() -> Aufgabe<> {
    folgen = co_await e->bearbeitung->textAenderungenSetzen({{seite, {*a}}});
  });
  if (!ersetzt) co_return;
  if (folgen.ohnePlatz) {
    const auto zurueck = e->rueckgaengigFuerLetzten();
    if (!co_await ohnePlatzLassen(e, folgen.hinweise, zurueck, tr("1 Stelle ersetzt")) || !e->gezeigt()) co_return;
  } else if (!folgen.hinweise.empty()) {
    co_return e->meldung(verbunden(folgen.hinweise, "\n"), {.fehler = true});
  }
  e->meldung(tr("1 Stelle ersetzt") + neuNummeriert(folgen));
}

}  // namespace ostrel
