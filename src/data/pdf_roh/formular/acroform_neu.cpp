// New fields, and what fields show.
#include "data/modell/formular/feld_satz.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/pdf_roh/formular/acroform.h"
#include "data/pdf_roh/formular/pdf_skripte.h"

namespace ostrel::acroform {

namespace {

constexpr uint32_t grau = 0x737373;  // of borders, when the field has no colour of its own

PdfWert farbliste(uint32_t farbe) { return PdfWert::aus('[' + pdfFarbe(farbe) + ']'); }

// The number of channels comes from the header of the JPEG. Three channels, any other number and
// an unreadable header all give RGB.
PdfWert jpegFarbraum(std::string_view jpeg) {
  const auto kopf = jpegKopf(jpeg);
  return PdfWert::name(kopf && kopf->kanaele == 1   ? "/DeviceGray"
                       : kopf && kopf->kanaele == 4 ? "/DeviceCMYK"
                                                    : "/DeviceRGB");
}

}  // namespace

using namespace feldbits;

// Has to run before the first `bild` without resources of its own, which refers to these fonts.
void AcroForm::schriftenAnlegen() {
  PdfWert schriften = PdfWert::dict();
  const std::pair<const char*, const char*> standard[] = {
      {"/Helv", "/Helvetica"}, {"/ZaDb", "/ZapfDingbats"}, {"/TiRo", "/Times-Roman"}, {"/Cour", "/Courier"}};
  for (const auto& [kurz, name] : standard) {
    PdfWert schrift = PdfWert::aus("<< /Type /Font /Subtype /Type1 >>");
    schrift.setzen("/BaseFont", PdfWert::name(name));
    // ZapfDingbats has an encoding of its own, in which the signs of the buttons are found; a
    // Latin one would not fit it.
    if (std::string_view(kurz) != "/ZaDb") schrift.setzen("/Encoding", PdfWert::name("/WinAnsiEncoding"));
    schriften.setzen(kurz, PdfWert::verweis(roh.neu(std::move(schrift))));
  }
  ressourcen = PdfWert::dict({{"/Font", std::move(schriften)}});
}

// Makes a new form object with each call and returns a reference to it. `g` is the size before
// turning: the content is drawn upright, and /Matrix turns it into place. Only without resources
// of its own does a picture get the standard fonts.
PdfWert AcroForm::bild(Groesse g, const std::string& inhalt, PdfWert eigene) {
  PdfWert form = PdfWert::aus("<< /Type /XObject /Subtype /Form >>");
  form.setzen("/BBox", PdfWert::liste({0, 0, gerundet(g.breite, 2), gerundet(g.hoehe, 2)}));
  form.setzen("/Matrix", drehmatrix(g.drehung, g.breite, g.hoehe));
  form.setzen("/Resources", eigene.istNull() ? ressourcen : std::move(eigene));
  return PdfWert::verweis(roh.neu(PdfWert::strom(std::move(form), Bytes(inhalt))));
}

// The picture of an image or barcode field, as large as it fits.
PdfWert AcroForm::bildAussehen(Groesse g, const std::string& wert) {
  const std::optional<BildfeldInhalt> b = bildfeldLesen(wert);
  // No value, or one that is no picture, gives an empty appearance instead of none.
  if (!b || b->breite <= 0 || b->hoehe <= 0) return bild(g, "");
  PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Image /BitsPerComponent 8 /Filter /DCTDecode >>");
  dict.setzen("/ColorSpace", jpegFarbraum(b->jpeg.text()));
  dict.setzen("/Width", b->breite);
  dict.setzen("/Height", b->hoehe);
  const int jpeg = roh.neu(PdfWert::strom(std::move(dict), b->jpeg));
  // The smaller factor keeps the proportions, and the rest is split evenly. A picture of 200 x 100
  // in a field of 100 x 100 gets the factor 0.5, is drawn 100 x 50 and moved up by 25.
  const double f = std::min(g.breite / b->breite, g.hoehe / b->hoehe);
  const double breite = b->breite * f, hoehe = b->hoehe * f;
  return bild(g,
              "q " + zahlText(breite, 2) + " 0 0 " + zahlText(hoehe, 2) + ' ' + zahlText((g.breite - breite) / 2, 2) +
                  ' ' + zahlText((g.hoehe - hoehe) / 2, 2) + " cm /Bild Do Q",
              PdfWert::dict({{"/XObject", PdfWert::dict({{"/Bild", PdfWert::verweis(jpeg)}})}}));
}

// A field that was cut and is back: its photo is in the file alone.
PdfWert AcroForm::altesFoto(const FormFeld& f) const {
  // Searches the file as it was opened, not the state being written, where the field may be gone.
  // The first field of that name with an appearance is taken.
  const PdfDatei& datei = roh.datei();
  for (const int n : datei.mitSchluessel("/OstrelBildfeld"))
    if (const PdfWert alt = datei.objekt(n); datei.feldname(alt) == f.vorlage && alt.hat("/AP")) return alt["/AP"];
  return {};
}

// The key of the "on" picture is the name that /AS must carry later to show it.
PdfWert AcroForm::schalterBilder(const FormFeld& feld, Groesse g, const PdfWert& an) {
  const FeldBilder bilder{feld, g.breite, g.hoehe};
  const bool rund = bilder.feld.typ == FeldTyp::optionsfeld;
  const auto inhalt = [&](bool ein) { return rund ? bilder.knopf(ein) : bilder.kaestchen(ein); };
  return normal(PdfWert::dict({{an.name(), bild(g, inhalt(true))}, {"/Off", bild(g, inhalt(false))}}));
}

void AcroForm::neuesFeldSchreiben(const Platzhalter& p) {
  const PdfWert alt = roh.objekt(p.nummer);
  // The placeholder holds the key of its field in /OstrelFeld. Without a matching entry it is left
  // alone.
  const auto eintrag = auftrag.neueFelder.find(alt["/OstrelFeld"].text());
  if (eintrag == auftrag.neueFelder.end()) return;
  const FormFeld& f = *eintrag->second;
  // Upright as the page is seen, unless that was turned since.
  const int gedreht = viertel(roh.geerbt(roh.objekt(p.seite), "/Rotate")) + f.drehung;
  // Quarter turns of page and field add up and wrap around: 1 and 3 make 4, which becomes 0. With
  // an odd number `groesse` swaps width and height.
  const std::optional<Groesse> g = groesse(roh, alt, gedreht & 3);
  if (!g) throw PdfFormatFehler("Das neue Formularfeld " + f.name + " hat keinen Platz");

  PdfWert d = PdfWert::aus("<< /Type /Annot /Subtype /Widget >>");
  d.setzen("/F", sichtbarkeitBits[std::clamp(f.sichtbarkeit, 0, 3)]);
  d.setzen("/Rect", alt["/Rect"]);
  d.setzen("/P", PdfWert::verweis(p.seite));
  if (!getrimmt(f.hinweis).empty()) d.setzen("/TU", PdfWert::text(getrimmt(f.hinweis)));
  // The order matters: the plain field comes first, then its model may replace parts of it.
  // `vorlageUebernehmen` also compares with the /FT that is set here.
  inhaltSetzen(d, f, *g);
  if (!f.vorlage.empty() && f.istAuswahl()) aussehenUebernehmen(d, f, *g);
  if (!f.vorlage.empty()) vorlageUebernehmen(d, f);
  if (g->drehung != 0) {
    // Added to what /MK has by now, and only after the model, whose /MK could replace it and bring
    // another rotation along.
    PdfWert merkmale = d["/MK"];
    merkmale.setzen("/R", 90 * g->drehung);
    d.setzen("/MK", std::move(merkmale));
  }
  // The object must be stored before `feldkasten` is called, which is given only its number.
  roh.setzen(p.nummer, std::move(d));
  if (f.typ == FeldTyp::text || f.typ == FeldTyp::datum || f.typ == FeldTyp::menue || f.typ == FeldTyp::liste)
    roh.setzen(p.nummer, "/AP", feldkasten(roh, p.nummer));
  widgets.push_back(p.nummer);
  if (f.typ == FeldTyp::optionsfeld) {
    anGruppeHaengen(p.nummer, f);
  } else {
    // A name that is there already is the same field in one more place.
    const auto alt = std::ranges::find(felder, f.name, &Feld::jetzt);
    // `erstes` is false when an earlier new field has the name. A field of the file with that
    // name, as it is called now, goes first.
    const auto [neu, erstes] = neueFelder.try_emplace(f.name, Feld{.nummer = p.nummer, .name = f.name});
    const bool gibtEs = alt != felder.end();
    Feld& feld = gibtEs ? *alt : neu->second;
    // Only places of the same type can share a field and its value. A new one of another type
    // stays a field of its own, and `benennen` deals with the name.
    const bool gleicheArt = roh.geerbt(roh.objekt(feld.nummer), "/FT") == roh.objekt(p.nummer)["/FT"];
    if ((gibtEs || !erstes) && gleicheArt) return anFeldHaengen(p.nummer, feld);
    benennen(p.nummer, f.name);
  }
}

// Of a field that was cut and is back, only the file still knows.
PdfWert AcroForm::vorlageVon(const FormFeld& f) {
  // The current state comes first, because it includes changes made during this writing; the
  // opened file is asked only if the field is not listed any more.
  if (const auto alt = std::ranges::find(felder, f.vorlage, &Feld::name); alt != felder.end())
    return roh.objekt(alt->nummer);
  const PdfDatei& datei = roh.datei();
  // Built on the first request and kept, as it takes a pass over the whole file. Of several fields
  // with one name the first stays.
  if (!alteFelder) {
    alteFelder.emplace();
    for (const int n : datei.mitSchluessel("/T"))  // comments and parts of the structure have one, too
      if (const PdfWert alt = datei.objekt(n); alt.hat("/T") && datei.geerbt(alt, "/FT").istName())
        alteFelder->try_emplace(datei.feldname(alt), n);
  }
  const auto altes = alteFelder->find(f.vorlage);
  return altes == alteFelder->end() ? PdfWert() : datei.objekt(altes->second);
}

// A copy goes on with what its model says beyond what is known here: the scripts of its format, and its flags.
void AcroForm::vorlageUebernehmen(PdfWert& d, const FormFeld& f) {
  // Check boxes and radio buttons are left out here; `aussehenUebernehmen` does what can be done
  // for them. A model of another type has nothing that would fit.
  const PdfWert vorlage = f.istAuswahl() ? PdfWert() : vorlageVon(f);
  if (vorlage.istNull() || roh.geerbt(vorlage, "/FT") != d["/FT"]) return;
  // These flags are known to the editor and come from the new field, all others from the model. If
  // the model is required and the copy is not, the copy stays optional.
  constexpr int64_t eigene = pflicht | mehrzeilig | kennwort | ohneRechtschreibung | kamm;
  d.setzen("/Ff", (roh.geerbt(vorlage, "/Ff").ganz(0) & ~eigene) | (d["/Ff"].ganz(0) & eigene));
  const PdfWert alte = roh.dict(roh.geerbt(vorlage, "/AA"));
  if (f.typ == FeldTyp::schaltflaeche) {  // what it does is not known here, unless it was chosen here
    // The look of a button belongs to its widget: the first of /Kids, or the field itself if it
    // has none.
    const PdfWert orte = roh.array(vorlage["/Kids"]), ort = orte.size() > 0 ? roh.dict(orte[0]) : vorlage;
    const bool gleich = f.beschriftung == roh.wert(roh.wert(ort, "/MK"), "/CA").text();
    // Only with the same label and no action chosen is the button taken over whole, picture
    // included. With another label the copied picture would still show the old one.
    if (f.aktion.empty() && gleich && !ort.istNull())
      for (const char* k : {"/A", "/AA", "/MK", "/BS", "/DA", "/H", "/AP"}) d.setzen(k, ort[k]);
    return;
  }
  // Cut and put back, or on a new print, it is the same field: its formula names the others as they are called.
  if (f.fremdeRechnung && f.name == f.vorlage && alte.hat("/C")) {
    PdfWert aktionen = roh.dict(d["/AA"]);
    if (aktionen.istNull()) aktionen = PdfWert::dict();
    aktionen.setzen("/C", alte["/C"]);
    d.setzen("/AA", std::move(aktionen));
  }
  // The format script of the model is read back into settings and compared with those of the copy.
  // If they agree, the model's own scripts replace the generated ones and keep details that the
  // settings cannot express.
  const std::string skript = skriptText(roh, roh.dict(alte["/F"])).value_or("");
  FeldDaten gelesen{.typ = f.typ};
  if (f.typ == FeldTyp::datum)
    gelesen.formatArt = datumMusterLesen(skript);
  else
    formatLesen(skript, gelesen);
  const bool geaendert = gelesen.formatArt != f.formatArt || gelesen.nachkomma != f.nachkomma ||
                         gelesen.kommazahl != f.kommazahl ||
                         (f.nachkomma && (gelesen.trenner != f.trenner || gelesen.waehrung != f.waehrung));
  // With a changed format the scripts that `inhaltSetzen` has made stay in place.
  if (geaendert || alte.istNull()) return;
  PdfWert aktionen = roh.dict(d["/AA"]);
  if (aktionen.istNull()) aktionen = PdfWert::dict();
  for (const char* k : {"/F", "/K"})
    if (alte.hat(k)) aktionen.setzen(k, alte[k]);
  // Limits set for the copy have their own check in /V already, which must not be replaced by the
  // model's.
  if (!f.minimum && !f.maximum && alte.hat("/V")) aktionen.setzen("/V", alte["/V"]);
  if (aktionen.size() > 0) d.setzen("/AA", std::move(aktionen));
}

// A copied check box has the sign of its model, as long as it is upright and in proportion.
void AcroForm::aussehenUebernehmen(PdfWert& d, const FormFeld& f, Groesse g) {
  const auto alt = std::ranges::find(felder, f.vorlage, &Feld::name);
  if (alt == felder.end()) return;
  PdfWert vorlage = roh.objekt(alt->nummer);
  // The first widget stands for the whole field.
  if (const PdfWert kinder = roh.array(vorlage["/Kids"]); kinder.size() > 0) vorlage = roh.dict(kinder[0]);
  const PdfWert an = ostrel::zustandAn(roh, vorlage), bilder = roh.dict(roh.dict(vorlage["/AP"])["/N"]);
  const std::optional<Groesse> da = groesse(roh, vorlage);
  if (an.istNull() || !da || da->drehung != 0 || g.drehung != 0) return;
  // Compares the proportions without dividing, with a tolerance of a tenth. For a new field of 20
  // x 20, a model of 30 x 32 gives 40 against 64 and fits; one of 30 x 40 gives 200 against 80 and
  // does not.
  if (std::fabs(g.breite * da->hoehe - g.hoehe * da->breite) > 0.1 * g.breite * da->hoehe) return;
  // Must give the same name as `inhaltSetzen`, which has set /AS already; otherwise that would
  // name a state without a picture. The model's picture is therefore filed under the new name.
  const PdfWert neu = f.zustand.empty() ? zustandsname(f.exportwert) : PdfWert::name(f.zustand);
  PdfWert zustaende = PdfWert::dict({{neu.name(), bilder[an.name()]}});
  if (bilder.hat("/Off")) zustaende.setzen("/Off", bilder["/Off"]);
  d.setzen("/AP", normal(std::move(zustaende)));
  for (const char* k : {"/MK", "/BS", "/DA"})
    if (vorlage.hat(k)) d.setzen(k, vorlage[k]);
}

// New fields have a ground of their own: what was typed or stamped there stays in front of them.
void AcroForm::unterDieKommentare() {
  std::unordered_set<int> neue, seiten;
  // Several new fields may lie on one page; the set makes sure that its list is rearranged once.
  for (const Platzhalter& p : platzhalter) {
    neue.insert(p.nummer);
    seiten.insert(p.seite);
  }
  for (const int seite : seiten) {
    PdfWert dict = roh.objekt(seite);
    eintragAendern(roh, dict, "/Annots", [&](PdfWert& liste) {
      std::vector<PdfWert>& alle = liste.listeAendern();
      // The first annotation that is neither field nor link marks where comments begin. What
      // stands before it is not moved.
      const auto kommentar = std::ranges::find_if(alle, [&](const PdfWert& a) {
        const PdfWert art = roh.wert(roh.dict(a), "/Subtype");
        return !art.istName("/Widget") && !art.istName("/Link");
      });
      // From link, comment A, new 1, comment B, new 2 comes link, new 1, new 2, A, B. It has to be
      // stable, as the order decides what covers what and how `widgets` follow each other on the
      // page.
      std::stable_partition(kommentar, alle.end(), [&](const PdfWert& a) { return neue.contains(a.verweis()); });
    });
    roh.setzen(seite, std::move(dict));
  }
}

// Fills in what depends on the type. Place, page and visibility are there already; rotation, model
// and name follow in `neuesFeldSchreiben`.
void AcroForm::inhaltSetzen(PdfWert& d, const FormFeld& f, Groesse g) {
  const FeldBilder bilder{f, g.breite, g.hoehe};
  // /Ff is left out when no flag is set. Required applies to all types that come through here; for
  // radio buttons `anGruppeHaengen` sets it at the group.
  const auto art = [&](const char* ft, int64_t feldbits) {
    d.setzen("/FT", PdfWert::name(ft));
    if (f.pflicht) feldbits |= pflicht;
    if (feldbits != 0) d.setzen("/Ff", feldbits);
  };
  // A given state wins over the one made from the export value: it is needed where several buttons
  // share one value.
  const PdfWert an = f.zustand.empty() ? zustandsname(f.exportwert) : PdfWert::name(f.zustand);
  const PdfWert zustand = f.an() ? an : aus;
  switch (f.typ) {
    case FeldTyp::kontrollkaestchen:
      art("/Btn", 0);
      d.setzen("/V", zustand);
      // Field and widget are one object here, so it has both the value and the state that is
      // shown.
      d.setzen("/AS", zustand);
      d.setzen("/DA", PdfWert::bytes("/ZaDb 0 Tf 0 g"));
      d.setzen("/MK", PdfWert::aus("<< /BC [0.45 0.45 0.45] /BG [1 1 1] /CA (4) >>"));
      d.setzen("/AP", schalterBilder(f, g, an));
      return;
    case FeldTyp::optionsfeld:  // its group has the rest
      // Type, flags, value and font are inherited from the group, to which `anGruppeHaengen` ties
      // the button.
      d.setzen("/AS", zustand);
      d.setzen("/MK", PdfWert::aus("<< /BC [0.45 0.45 0.45] /BG [1 1 1] /CA (l) >>"));
      d.setzen("/AP", schalterBilder(f, g, an));
      return;
    case FeldTyp::menue:
    case FeldTyp::liste: {
      art("/Ch", f.typ == FeldTyp::menue ? aufklappend | (f.eigeneWorte ? eigeneWorte : 0) : 0);
      std::vector<PdfWert> optionen;
      for (size_t i = 0; i < f.optionen.size(); ++i) {
        const PdfWert text = PdfWert::text(f.optionen[i]);
        // An option whose code differs from its text is a pair, code first: code "B" and text
        // "Berlin" give [(B) (Berlin)]. With equal ones the text alone will do.
        optionen.push_back(f.code(i) == f.optionen[i] ? text : PdfWert::liste({PdfWert::text(f.code(i)), text}));
      }
      d.setzen("/Opt", PdfWert::liste(std::move(optionen)));
      d.setzen("/V", PdfWert::bytes(""));
      textstilSetzen(d, f, g);
      return;
    }
    case FeldTyp::bild:
      art("/Btn", druckknopf);
      d.setzen("/MK", PdfWert::dict({{"/BC", farbliste(grau)}}));
      // For other programs this is a push button; the key is what `bebildern` and `altesFoto` know
      // an image field by.
      d.setzen("/OstrelBildfeld", PdfWert::bytes("1"));
      d.setzen("/AP", normal(bildAussehen(g, f.wert)));
      // A value that is there but cannot be read as a picture means that the photo exists only in
      // the file; its old appearance then replaces the empty one.
      if (!f.wert.empty() && !bildfeldLesen(f.wert))
        if (PdfWert foto = altesFoto(f); !foto.istNull()) d.setzen("/AP", std::move(foto));
      return;
    case FeldTyp::barcode:
      art("/Btn", druckknopf | nurLesen);
      d.setzen("/OstrelBarcode", PdfWert::text(barcodeMarke(f)));
      d.setzen("/AP", normal(bildAussehen(g, f.wert)));
      return;
    case FeldTyp::schaltflaeche:
      art("/Btn", druckknopf);
      d.setzen("/DA", PdfWert::bytes("/Helv " + zahlText(bilder.schriftgroesse(), 2) + " Tf 0 g"));
      d.setzen("/MK", PdfWert::dict({{"/BC", farbliste(grau)},
                                     {"/BG", PdfWert::aus("[0.85 0.85 0.85]")},
                                     {"/CA", PdfWert::text(bilder.beschriftung())}}));
      d.setzen("/A", knopfAktion(f.aktion));
      // Action and label are also kept as plain text, beside the forms of them that other programs
      // use.
      d.setzen("/OstrelAktion", PdfWert::text(f.aktion));
      d.setzen("/OstrelBeschriftung", PdfWert::text(bilder.beschriftung()));
      d.setzen("/AP", normal(bild(g, bilder.schaltflaeche())));
      return;
    case FeldTyp::unterschrift:
      art("/Sig", 0);
      d.setzen("/MK", PdfWert::dict({{"/BC", farbliste(grau)}}));
      d.setzen("/AP", normal(bild(g, bilder.rahmen())));
      return;
    default:
      // The comb divides the field into /MaxLen cells, so without a maximum length its flag is
      // left out.
      art("/Tx", (f.mehrzeilig ? mehrzeilig : 0) | (f.kennwort ? kennwort : 0) |
                     (f.ohneRechtschreibung ? ohneRechtschreibung : 0) | (f.kamm && f.maxLaenge > 0 ? kamm : 0));
      d.setzen("/V", PdfWert::bytes(""));
      if (!f.standardwert.empty()) d.setzen("/DV", PdfWert::text(dateiWert(f, f.standardwert)));
      if (f.maxLaenge > 0) d.setzen("/MaxLen", f.maxLaenge);
      // 0, left-aligned, is the default and need not be written in a new field.
      if (f.ausrichtung > 0) d.setzen("/Q", std::min(f.ausrichtung, 2));
      if (f.typ == FeldTyp::datum) d.setzen("/OstrelTyp", PdfWert::bytes("Datum"));
      d.setzen("/AA", aktionen(f));
      textstilSetzen(d, f, g);
  }
}

// Looks among the existing fields by their present names first, and only then among the new ones.
// If both have the name, the existing one decides.
bool AcroForm::wirdGewaehlt(const std::string& name) const {
  if (const auto alt = nachName.find(name); alt != nachName.end()) {
    const PdfWert art = roh.geerbt(roh.objekt(alt->second->nummer), "/FT");
    return art.istName("/Btn") || art.istName("/Ch");
  }
  return std::ranges::any_of(auftrag.neueFelder, [&](const auto& f) {
    return f.second->name == name &&
           (f.second->istAuswahl() || f.second->typ == FeldTyp::menue || f.second->typ == FeldTyp::liste);
  });
}

std::string AcroForm::rechnung(const FormFeld& f) const {
  if (!f.berechnung) return "";
  // A single chosen field among the operands is enough to set the flag for the whole script.
  return berechnungJs(*f.berechnung,
                      std::ranges::any_of(f.berechnung->felder, [&](const auto& name) { return wirdGewaehlt(name); }));
}

// Puts the formula under /C and the scripts of the format under the keys that `formatSkripte`
// gives them; without either the result is an empty value.
PdfWert AcroForm::aktionen(const FormFeld& f) const {
  PdfWert dict;
  if (f.berechnung) dict.setzen("/C", skript(rechnung(f)));
  for (const auto& [schluessel, js] : formatSkripte(f)) dict.setzen(schluessel, skript(js));
  return dict;
}

void AcroForm::textstilSetzen(PdfWert& d, const FormFeld& f, Groesse g) {
  const FeldBilder bilder{f, g.breite, g.hoehe};
  const char* schrift = f.schriftart == "times" ? "/TiRo " : f.schriftart == "cour" ? "/Cour " : "/Helv ";
  // Others find a size of their own, in which a list shows one of its entries.
  const double groesse = f.typ == FeldTyp::liste && f.schriftgroesse <= 0 ? LISTENSCHRIFT : f.schriftgroesse;
  d.setzen("/DA", PdfWert::bytes(schrift + zahlText(std::max(groesse, 0.0), 2) + " Tf " +
                                 (f.schriftfarbe ? pdfFarbe(*f.schriftfarbe) + " rg" : "0 g")));
  const bool ohne = f.rahmenart == "ohne", gestrichelt = f.rahmenart == "gestrichelt";
  PdfWert farben = PdfWert::dict();
  if (!ohne) farben.setzen("/BC", farbliste(f.rahmenfarbe.value_or(grau)));
  // Other programs paint fields above comments: without a colour of its own a field leaves in view what was typed
  // there.
  if (f.fuellfarbe) farben.setzen("/BG", farbliste(*f.fuellfarbe));
  d.setzen("/MK", std::move(farben));
  // Without a border the width has to be written as 0, since a missing one counts as 1.
  PdfWert rand = PdfWert::dict({{"/W", ohne ? 0 : gerundet(bilder.rahmenbreite(), 2)}});
  if (!ohne) rand.setzen("/S", PdfWert::name(gestrichelt ? "/D" : "/S"));
  if (gestrichelt) rand.setzen("/D", PdfWert::liste({3}));
  d.setzen("/BS", std::move(rand));
}

// Radio buttons with the same name are one choice, also together with those that the file has already.
void AcroForm::anGruppeHaengen(int widget, const FormFeld& f) {
  // A reference into the map: 0 means that this name has no group yet, and what is assigned below
  // is there for the next button.
  int& knoepfe = knopfgruppen[f.name];
  if (knoepfe == 0) {
    const auto alt = nachName.find(f.name);
    const int nummer = alt == nachName.end() ? 0 : alt->second->nummer;
    // An existing field is joined only if it is a group of radio buttons with /Kids. A single
    // button that is its own widget, or a field of another type, leads to a new group.
    if (nummer != 0 && (bits(nummer) & radio) != 0 && roh.objekt(nummer).hat("/Kids")) {
      knoepfe = nummer;
    } else {
      knoepfe = roh.neu(PdfWert::dict({{"/FT", PdfWert::name("/Btn")},
                                       {"/Ff", radio | immerEiner},
                                       {"/V", aus},
                                       {"/DA", PdfWert::bytes("/ZaDb 0 Tf 0 g")}}));
      benennen(knoepfe, f.name);
    }
  }
  // Only the link upwards is set here; /Kids of the group is not changed in this method.
  roh.setzen(widget, "/Parent", PdfWert::verweis(knoepfe));
  if (f.pflicht) roh.setzen(knoepfe, "/Ff", bits(knoepfe) | pflicht);
  // The group takes over the state of a button that is on. If several are, the last one written
  // counts.
  if (f.an()) roh.setzen(knoepfe, "/V", roh.objekt(widget)["/AS"]);
  if (f.zustand.empty()) return;  // else several have one value, which their states cannot name
  std::vector<PdfWert> werte = roh.array(roh.objekt(knoepfe)["/Opt"]).liste();
  const std::vector<PdfWert> da = roh.array(roh.objekt(knoepfe)["/Kids"]).liste();
  // /Opt goes by position, so buttons without an entry need one before the new value can follow.
  // Two old buttons without /Opt first get the names of their states, and the new value becomes
  // the third entry.
  for (size_t i = werte.size(); i < da.size(); ++i)
    werte.push_back(PdfWert::text(pdfNamenText(zustandAn(da[i].verweis()).name())));
  werte.push_back(PdfWert::text(f.exportwert));
  roh.setzen(knoepfe, "/Opt", PdfWert::liste(std::move(werte)));
}

}  // namespace ostrel::acroform
