/*
 * Turns the pages of a document into the orders that a save works through, and runs groups of raw
 * passes over the PDF. The orders are plain data: form changes, values to fill in, and page
 * content with its numbering. Form data is keyed by the field's name in the file or, for new
 * fields, by a marker of page index and place, so planning and writing must count the same way.
 * Passes run under a title, with which a failure is logged and reported to the user.
 */
#include "data/dokument/speichern_teile.h"

#include "data/bilder/barcode_bild.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/umzuege.h"
#include "data/modell/text/text_aenderung.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/anmerkungen/pdf_ton.h"
#include "data/pdf_roh/dokument/pdf_spuren.h"
#include "data/plattform/protokoll.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// A field of the file is looked up by the name it has there, even after the user renamed it.
const std::string& dateiname(const FormFeld& f) { return f.quellName.empty() ? f.name : f.quellName; }

}  // namespace

void Durchgaenge::melden(std::string_view was, const PdfFormatFehler& fehler) {
  // The log gets the untranslated title with the cause, the user the translated title alone.
  FehlerProtokoll::schreiben(std::string(was) + ": " + fehler.what(), "Speichern");
  hinweise.push_back(tr("Beim Speichern nicht übernommen: {0}", {tr(was)}));
}

void Zeichnung::dazu(int blatt, std::vector<AnmerkungPtr> hier) {
  // No entry for an empty page: Seitenauftrag::beruehrt takes an entry as a sign that something is
  // drawn there.
  if (hier.empty()) return;
  // The first comment on page index 2 gets the key "t2x0". The place counts in this list, from
  // which redaction marks are already gone, so its order must not change afterwards.
  for (size_t j = 0; j < hier.size(); ++j)
    if (hier[j]->art == AnmerkungsArt::ton && hier[j]->datei)
      toene["t" + std::to_string(blatt) + "x" + std::to_string(j)] = *hier[j]->datei;
  anmerkungen[blatt] = std::move(hier);
}

void markenErsetzen(Durchgaenge& d, const Zeichnung& z, bool mitZielen) {
  PdfRoh& roh = d.roh;
  d.lauf(trSpaeter("Kommentare"), [&] { fremdesEinreihen(roh); });
  d.lauf(trSpaeter("Symbole der Kommentare"), [&] { namenSchreiben(roh); });
  d.lauf(trSpaeter("Korrekturzeichen"), [&] { korrekturenSchreiben(roh); });
  if (!z.toene.empty()) d.lauf(trSpaeter("Tonaufnahmen"), [&] { tonAnnotationenSchreiben(roh, z.toene); });
  // Left out when pages are written for a file, where fuerDatei is set.
  if (mitZielen) d.lauf(trSpaeter("Ziele von Links"), [&] { linkZieleSchreiben(roh); });
  d.lauf(trSpaeter("Antworten auf Kommentare"), [&] { antwortenVerknuepfen(roh); });
  d.lauf(trSpaeter("Linien"), [&] { linienSchreiben(roh); });
  d.lauf(trSpaeter("Linienstile"), [&] { stilSchreiben(roh); });
  d.lauf(trSpaeter("Mischmodi"), [&] { mischmodusSchreiben(roh); });
}

void formularSchreiben(PdfRoh& roh, const Zeichnung& z) {
  if (!z.formular) return;
  acroFormSchreiben(roh, *z.formular);
  if (!z.formular->ohneSignaturen) return;
  // nurNeues is off while the remains of signatures are removed, since they stand in older objects
  // too, and then gets back its former value.
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  signaturResteTilgen(roh);
  roh.nurNeues = nurNeues;
}

void spurenTilgen(Durchgaenge& d, bool angaben, bool ohneInfo, bool skripte, bool dateien) {
  if (dateien) d.lauf(trSpaeter("Anhänge"), [&] { zuordnungenTilgen(d.roh); });
  if (skripte) d.lauf(trSpaeter("Formularskripte"), [&] { aktionsSkripteTilgen(d.roh); });
  // ohneInfo has an effect just together with angaben.
  if (!angaben) return;
  d.lauf(trSpaeter("Dokumenteigenschaften"), [&] {
    if (ohneInfo) d.roh.infoSetzen({});
    angabenTilgen(d.roh);
  });
}

AcroFormAuftrag formularAuftrag(const SeitenListe& seiten, bool ohneSignaturen) {
  AcroFormAuftrag a;
  a.ohneSignaturen = ohneSignaturen;
  std::vector<FormFeldPtr> alle;
  for (const SeitenEintragPtr& e : seiten) alle.insert(alle.end(), e->felder.begin(), e->felder.end());
  // Two rounds: the first notes the names of rebuilt fields, the second collects the fields of the
  // file with such a name. If one of two widgets named "a" was rebuilt, both end up in the list.
  for (const FormFeldPtr& f : alle)
    if (f->umgebaut && !f->neu) a.umgebauteFelder[dateiname(*f)];
  for (const FormFeldPtr& f : alle) {
    const auto umgebaut = a.umgebauteFelder.find(dateiname(*f));
    if (!f->neu && umgebaut != a.umgebauteFelder.end()) umgebaut->second.push_back(f);
  }
  for (size_t i = 0; i < seiten.size(); ++i) {
    for (size_t j = 0; j < seiten[i]->felder.size(); ++j) {
      const FormFeldPtr& f = seiten[i]->felder[j];
      // The picture is made from the values of other fields, so alle has to be complete before
      // this loop.
      const std::string bild = f->typ == FeldTyp::barcode ? barcodeFeldBild(alle, *f) : std::string();
      if (f->neu) {
        a.neueFelder[feldMarke(int(i), j)] =
            f->typ == FeldTyp::barcode ? f->kopie([&](FeldDaten& d) { d.wert = bild; }) : f;
        continue;
      }
      if (f->typ == FeldTyp::barcode) {
        a.bildWerte[dateiname(*f)] = bild;
        a.barcodeMarken[dateiname(*f)] = barcodeMarke(*f);
      } else if (f->geaendert() && f->istAuswahl()) {
        // Buttons of a group share one name. The first changed one enters its value, and one that
        // is on replaces it: with "Off", then "2" switched on, then "Off", the result is "2".
        const auto [da, neu] = a.schalterWerte.try_emplace(dateiname(*f), f->wert);
        if (!neu && f->an()) da->second = f->wert;
      } else if (f->geaendert() && f->typ == FeldTyp::bild) {
        a.bildWerte[dateiname(*f)] = f->wert;
      }
    }
  }
  return a;
}

FeldWerte fuellWerte(const SeitenListe& seiten) {
  using enum FeldTyp;
  // Fields without a source count as newly labelled.
  const auto neuBeschriftet = [](const FormFeld& f) {
    return !f.quelle || f.beschriftung != f.quelle->beschriftung || f.optionen != f.quelle->optionen;
  };
  const auto noetig = [&](const FormFeld& f) {
    if (f.typ == text || f.typ == datum || f.typ == menue) return f.geaendert() || f.neuZuSetzen();
    if (f.typ == liste) return f.geaendert() || f.neuZuSetzen() || neuBeschriftet(f);
    // A new label needs filling in just when WinAnsi lacks one of its letters; with an unchanged
    // label the size or look decides.
    if (f.typ == schaltflaeche) return neuBeschriftet(f) ? !winAnsiReicht(f.beschriftung) : f.neuZuSetzen();
    return !f.neu && f.neuZuSetzen() && (f.istAuswahl() || f.typ == bild);  // enlarged, not stretched
  };
  FeldWerte werte;
  // Buttons and pictures are entered with an empty value: they need a new look, not a text.
  for (const SeitenEintragPtr& e : seiten)
    for (const FormFeldPtr& f : e->felder)
      if (noetig(*f)) werte.setzen(f->name, f->typ == schaltflaeche || f->typ == bild ? "" : f->wert);
  return werte;
}

namespace {

// The numbers of these pages in the document, from 1; parts of a page that is being divided share its number.
std::vector<int> nummernIn(const SeitenListe& dokument, const SeitenListe& seiten) {
  std::map<int64_t, int> orte;
  for (size_t i = 0; i < dokument.size(); ++i) orte[dokument[i]->kennung] = int(i) + 1;
  std::vector<int> aus;
  for (const SeitenEintragPtr& e : seiten) {
    const auto ort = orte.find(e->kennung);
    // With kennungen 7, 8, 9 in the document, the pages 8, 20, 9 get 2, 2, 3: an unknown page
    // takes the number before it, or 1 at the start.
    aus.push_back(ort != orte.end() ? ort->second : aus.empty() ? 1 : aus.back());
  }
  return aus;
}

}  // namespace

InhaltAuftrag inhaltAuftrag(const SeitenListe& seiten, const SeitenListe& dokument, const SchreibOptionen& o,
                            const PdfBearbeitung& b) {
  InhaltAuftrag a;
  a.nummern = nummernIn(dokument, seiten);
  a.objekte = o.objekte;
  a.seitenTexte = jeSeite(seiten, &SeitenDaten::seitenTexte);
  a.texte = jeSeite(seiten, &SeitenDaten::texte);
  for (size_t i = 0; i < seiten.size(); ++i) {
    for (const SeitenZusatz& z : seiten[i]->zusaetze)
      a.zusaetze[int(i)].emplace_back(z, b.zusatzText(*seiten[i], z, a.nummern[i], int(dokument.size())));
    // Occupied places matter just where something is added to the page.
    if (!seiten[i]->zusaetze.empty())
      a.belegt[int(i)] = belegt(*seiten[i], {AnmerkungsArt::text, AnmerkungsArt::stempel});
    if (seiten[i]->ocr && !seiten[i]->ocr->empty()) a.ocr[int(i)] = *seiten[i]->ocr;
  }
  a.ueberlagerung = o.ueberlagerung;
  a.graustufen = o.graustufen;
  a.einfaerben = o.einfaerben;
  // Fonts are passed on just if somebody wants the result that ergebnisMelden reports.
  if (o.schriftErgebnis) a.schriften = o.schriften;
  a.optimieren = o.optimieren;
  a.alsBildDpi = o.alsBildDpi;
  a.fortschritt = o.fortschritt;
  a.bilder = o.bilder;
  a.schwaerzung = o.schwaerzung;
  a.ohneVerborgenes = o.ohneVerborgenes;
  a.schwaerzStil = o.schwaerzStil.value_or(SchwaerzStil());
  a.schrift = o.schrift;
  return a;
}

}  // namespace ostrel
