#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "data/modell/formular/formular_skripte.h"
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_stuecke.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "grund/jpeg_kopf.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

using namespace feldbits;

// Annotation flags (/F).
constexpr int64_t sichtbarkeitBits[] = {4, 4 | 2, 0, 4 | 32};  // print, hidden, no view
constexpr int64_t alleSichtbarkeitBits = 2 | 4 | 32;

constexpr int laengsteKette = 256;
constexpr uint32_t grau = 0x737373;  // of borders, when the field has no colour of its own

const PdfWert aus = PdfWert::name("/Off");

PdfWert farbliste(uint32_t farbe) { return PdfWert::aus('[' + pdfFarbe(farbe) + ']'); }

PdfWert skript(const std::string& js) {
  return PdfWert::dict({{"/S", PdfWert::name("/JavaScript")}, {"/JS", PdfWert::text(js)}});
}

// Of a widget's picture, before it is turned.
struct Groesse {
  double breite = 0, hoehe = 0;
  int drehung = 0;  // quarter turns, counterclockwise
};
std::optional<Groesse> groesse(const PdfRoh& roh, const PdfWert& annotation, int drehung) {
  const PdfWert r = roh.array(annotation["/Rect"]);
  double werte[4];
  for (int i = 0; i < 4; ++i) {
    const std::optional<double> zahl = roh.zahl(r[i]);
    if (!zahl) return {};
    werte[i] = *zahl;
  }
  Groesse g{std::abs(werte[2] - werte[0]), std::abs(werte[3] - werte[1]), drehung};
  if (drehung % 2) std::swap(g.breite, g.hoehe);
  return g;
}
std::optional<Groesse> groesse(const PdfRoh& roh, const PdfWert& widget) {
  return groesse(roh, widget, viertel(roh.wert(roh.wert(widget, "/MK"), "/R")));
}

bool istFeld(const PdfWert& w) {
  return w.istDict() && (w.hat("/FT") || w.hat("/T") || (w.hat("/Kids") && !w.hat("/Type")));
}

// What belongs to the field where it is one object with its widget.
constexpr const char* feldSchluessel[] = {"/T",      "/FT", "/V",  "/DV", "/Ff",   "/Opt", "/I",
                                          "/MaxLen", "/TU", "/TM", "/AA", "/Lock", "/SV"};

// The part of a full name that belongs to the fields above. A dot at the end separates nothing.
std::string davor(const std::string& name) {
  const size_t punkt = name.rfind('.');
  return punkt == std::string::npos || getrimmt(name.substr(punkt + 1)).empty() ? "" : name.substr(0, punkt);
}

PdfWert jpegFarbraum(std::string_view jpeg) {
  const auto kopf = jpegKopf(jpeg);
  return PdfWert::name(kopf && kopf->kanaele == 1   ? "/DeviceGray"
                       : kopf && kopf->kanaele == 4 ? "/DeviceCMYK"
                                                    : "/DeviceRGB");
}

class AcroForm {
 public:
  AcroForm(PdfRoh& roh, const AcroFormAuftrag& auftrag) : roh(roh), auftrag(auftrag) {}

  void schreiben() {
    annotationenIndirekt(roh);
    if (!auftrag.bestand && !auftrag.seiten.empty()) formulareUebernehmen(roh, auftrag.seiten, auftrag.quellen);
    sammeln();
    gleicheVerbinden();
    if (widgets.empty() && platzhalter.empty()) return;
    schriftenAnlegen();
    for (const Feld& f : felder) {
      widgetsAendern(f);
      if (const auto wert = auftrag.schalterWerte.find(f.name); wert != auftrag.schalterWerte.end()) {
        schalten(f, wert->second);
      }
      if (const auto wert = auftrag.bildWerte.find(f.name); wert != auftrag.bildWerte.end()) bebildern(f, wert->second);
      if (auftrag.ohneSignaturen) signaturEntfernen(f);
    }
    // Names last: everything else finds fields by their old ones.
    for (const Feld& f : felder) {
      if (const auto neu = auftrag.umgebauteFelder.find(f.name); neu != auftrag.umgebauteFelder.end()) {
        const auto umgebaut = std::ranges::find_if(neu->second, &FormFeld::umgebaut);
        umbauen(f, umgebaut == neu->second.end() ? *neu->second.at(0) : **umgebaut);
      }
    }
    for (const Platzhalter& p : platzhalter) neuesFeldSchreiben(p);
    formSchreiben();
  }

 private:
  struct Feld {
    int nummer = 0;        // the object that has the name; a widget when it is its own field
    std::string name;      // in full
    std::string darueber;  // of the fields above it
    std::vector<int> widgets;
    int quelle = -1;  // the opened document that it comes from
  };
  struct Platzhalter {
    int nummer, seite;
  };

  // ---------------------------------------------------------------- reading

  void sammeln() {
    std::unordered_set<int> gesehen;
    std::unordered_map<int, size_t> nachNummer;
    PdfStuecke annotation;
    size_t i = 0;
    for (const int seite : roh.seitenNummern()) {
      const bool bekannt = i < auftrag.seiten.size() && auftrag.seiten[i];
      const int quelle = bekannt ? auftrag.seiten[i]->quelle : -1;
      ++i;
      const std::vector<PdfWert> annotationen = roh.array(roh.objekt(seite)["/Annots"]).liste();
      for (const PdfWert& verweis : annotationen) {
        const int n = verweis.verweis();
        roh.stuecke(verweis, annotation);
        if (!annotation["/OstrelFeld"].empty() && gesehen.insert(n).second) platzhalter.push_back({n, seite});
        if (!roh.istName(annotation, "/Subtype", "/Widget") || !gesehen.insert(n).second) continue;
        widgets.push_back(n);
        Feld feld = feldVon(n);
        feld.quelle = quelle;
        const auto [stelle, neu] = nachNummer.try_emplace(feld.nummer, felder.size());
        if (neu) felder.push_back(std::move(feld));
        felder[stelle->second].widgets.push_back(n);
      }
    }
  }

  // Pages that were written anew bring their fields along a second time, but one name is one field.
  void gleicheVerbinden() {
    std::unordered_map<std::string, size_t> erste;
    for (size_t i = 0; i < felder.size(); ++i) {
      Feld& f = felder[i];
      if (f.name.empty()) continue;
      const auto [ort, neu] = erste.try_emplace(f.name, i);
      Feld& ziel = felder[ort->second];
      if (neu || ziel.quelle == f.quelle) continue;
      widgetsAbgeben(f, ziel);
    }
    std::erase_if(felder, [](const Feld& f) { return f.widgets.empty(); });
    for (const Feld& f : felder) nachName.try_emplace(f.name, &f);
    for (const Feld& f : felder) {
      const auto gruppe = gruppen.find(f.darueber);
      const PdfWert oben = roh.objekt(f.nummer)["/Parent"];
      if (gruppe == gruppen.end() || !roh.objekt(oben.verweis()).hat("/T") || oben.verweis() == gruppe->second)
        continue;
      roh.setzen(f.nummer, "/Parent", PdfWert::verweis(gruppe->second));
      ausGruppeNehmen(oben.verweis(), f.nummer);
    }
    if (auftrag.bestand) felderOhneWidgets(roh, aufgeloest);
  }

  void ausGruppeNehmen(int gruppe, int feld) {
    std::vector<PdfWert> kinder = roh.array(roh.objekt(gruppe)["/Kids"]).liste();
    std::erase(kinder, PdfWert::verweis(feld));
    if (kinder.empty()) aufgeloest.insert(gruppe);
    roh.setzen(gruppe, "/Kids", PdfWert::liste(std::move(kinder)));
  }

  void widgetsAbgeben(Feld& von, Feld& an) {
    const auto optionen = [&](const Feld& f) { return roh.array(roh.objekt(f.nummer)["/Opt"]).liste(); };
    const bool knoepfe = roh.geerbt(roh.objekt(an.nummer), "/FT").istName("/Btn");
    std::vector<PdfWert> alle = optionen(an), weitere = optionen(von);
    const bool jeKnopf = knoepfe && alle.size() == an.widgets.size() && weitere.size() == von.widgets.size();
    const int feld = getrenntesFeld(an);
    for (const int w : von.widgets) {
      PdfWert widget = roh.objekt(w);
      for (const char* schluessel : feldSchluessel) widget.entfernen(schluessel);
      widget.setzen("/Parent", PdfWert::verweis(feld));
      roh.setzen(w, std::move(widget));
    }
    if (jeKnopf) {
      alle.insert(alle.end(), weitere.begin(), weitere.end());
      roh.setzen(feld, "/Opt", PdfWert::liste(std::move(alle)));
    }
    if (std::ranges::find(von.widgets, von.nummer) == von.widgets.end()) aufgeloest.insert(von.nummer);
    an.widgets.insert(an.widgets.end(), von.widgets.begin(), von.widgets.end());
    von.widgets.clear();
  }

  // A field with one widget may be one object with it: then they part.
  int getrenntesFeld(Feld& f) {
    PdfWert widget = roh.objekt(f.nummer);
    if (!roh.aufloesen(widget["/Subtype"]).istName("/Widget")) return f.nummer;
    PdfWert feld = PdfWert::dict();
    for (const char* schluessel : feldSchluessel) {
      feld.setzen(schluessel, widget[schluessel]);
      widget.entfernen(schluessel);
    }
    feld.setzen("/DA", widget["/DA"]);
    feld.setzen("/Parent", widget["/Parent"]);
    const int neu = roh.neu(std::move(feld));
    widget.setzen("/Parent", PdfWert::verweis(neu));
    roh.setzen(f.nummer, std::move(widget));
    return f.nummer = neu;
  }

  Feld feldVon(int widget) {
    std::vector<std::pair<int, std::string>> namen;  // from the widget upwards
    int n = widget;
    for (int schritte = 0; n != 0 && schritte < laengsteKette; ++schritte) {
      const PdfWert w = roh.objekt(n);
      const std::string teil = roh.aufloesen(w["/T"]).text();
      if (!teil.empty()) namen.emplace_back(n, teil);
      n = w["/Parent"].verweis();
    }
    Feld feld;
    feld.nummer = namen.empty() ? widget : namen.front().first;
    for (size_t i = namen.size(); i-- > 0;) {
      feld.darueber = feld.name;
      feld.name += (feld.name.empty() ? "" : ".") + namen[i].second;
      if (i > 0) gruppen.try_emplace(feld.name, namen[i].first);
    }
    return feld;
  }

  int64_t bits(int feld) const { return roh.geerbt(roh.objekt(feld), "/Ff").ganz(0); }

  // ---------------------------------------------------------------- appearances

  void schriftenAnlegen() {
    PdfWert schriften = PdfWert::dict();
    const std::pair<const char*, const char*> standard[] = {
        {"/Helv", "/Helvetica"}, {"/ZaDb", "/ZapfDingbats"}, {"/TiRo", "/Times-Roman"}, {"/Cour", "/Courier"}};
    for (const auto& [kurz, name] : standard) {
      PdfWert schrift = PdfWert::aus("<< /Type /Font /Subtype /Type1 >>");
      schrift.setzen("/BaseFont", PdfWert::name(name));
      if (std::string_view(kurz) != "/ZaDb") schrift.setzen("/Encoding", PdfWert::name("/WinAnsiEncoding"));
      schriften.setzen(kurz, PdfWert::verweis(roh.neu(std::move(schrift))));
    }
    ressourcen = PdfWert::dict({{"/Font", std::move(schriften)}});
  }

  PdfWert bild(Groesse g, const std::string& inhalt, PdfWert eigene = {}) {
    PdfWert form = PdfWert::aus("<< /Type /XObject /Subtype /Form >>");
    form.setzen("/BBox", PdfWert::liste({0, 0, gerundet(g.breite, 2), gerundet(g.hoehe, 2)}));
    form.setzen("/Matrix", drehmatrix(g.drehung, g.breite, g.hoehe));
    form.setzen("/Resources", eigene.istNull() ? ressourcen : std::move(eigene));
    return PdfWert::verweis(roh.neu(PdfWert::strom(std::move(form), Bytes(inhalt))));
  }

  static PdfWert normal(PdfWert bild) { return PdfWert::dict({{"/N", std::move(bild)}}); }

  // The picture of an image or barcode field, as large as it fits.
  PdfWert bildAussehen(Groesse g, const std::string& wert) {
    const std::optional<BildfeldInhalt> b = bildfeldLesen(wert);
    if (!b || b->breite <= 0 || b->hoehe <= 0) return bild(g, "");
    PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Image /BitsPerComponent 8 /Filter /DCTDecode >>");
    dict.setzen("/ColorSpace", jpegFarbraum(b->jpeg.text()));
    dict.setzen("/Width", b->breite);
    dict.setzen("/Height", b->hoehe);
    const int jpeg = roh.neu(PdfWert::strom(std::move(dict), b->jpeg));
    const double f = std::min(g.breite / b->breite, g.hoehe / b->hoehe);
    const double breite = b->breite * f, hoehe = b->hoehe * f;
    return bild(g,
                "q " + zahlText(breite, 2) + " 0 0 " + zahlText(hoehe, 2) + ' ' + zahlText((g.breite - breite) / 2, 2) +
                    ' ' + zahlText((g.hoehe - hoehe) / 2, 2) + " cm /Bild Do Q",
                PdfWert::dict({{"/XObject", PdfWert::dict({{"/Bild", PdfWert::verweis(jpeg)}})}}));
  }

  PdfWert schalterBilder(const FormFeld& feld, Groesse g, const PdfWert& an) {
    const FeldBilder bilder{feld, g.breite, g.hoehe};
    const bool rund = bilder.feld.typ == FeldTyp::optionsfeld;
    const auto inhalt = [&](bool ein) { return rund ? bilder.knopf(ein) : bilder.kaestchen(ein); };
    return normal(PdfWert::dict({{an.name(), bild(g, inhalt(true))}, {"/Off", bild(g, inhalt(false))}}));
  }

  // ---------------------------------------------------------------- existing fields

  // What each widget of a field has for itself. The editor has them in the order of the pages, too.
  void widgetsAendern(const Feld& f) {
    const auto auftraege = auftrag.umgebauteFelder.find(f.name);
    if (auftraege == auftrag.umgebauteFelder.end()) return;
    const std::unordered_set<int> eigene(f.widgets.begin(), f.widgets.end());
    auto neu = auftraege->second.begin();
    for (const int w : widgets) {
      if (!eigene.contains(w) || neu == auftraege->second.end()) continue;
      const FormFeld& feld = **neu++;
      if (!feld.quelle || feld.sichtbarkeit != feld.quelle->sichtbarkeit) {
        const int64_t alt = roh.aufloesen(roh.objekt(w)["/F"]).ganz(4);
        roh.setzen(w, "/F", (alt & ~alleSichtbarkeitBits) | sichtbarkeitBits[std::clamp(feld.sichtbarkeit, 0, 3)]);
      }
      if (feld.typ == FeldTyp::schaltflaeche) druckknopfAendern(roh, w, feld);
      if (feld.istAuswahl() && feld.quelle && feld.exportwert != feld.quelle->exportwert)
        exportwertAendern(roh, f.nummer, w, feld.exportwert);
    }
  }

  PdfWert zustandAn(int widget) const { return ostrel::zustandAn(roh, roh.objekt(widget)); }

  // Whether `wert` means this button: names of states are UTF-8 or in the encoding of text strings, and the field may
  // list other export values for its buttons.
  bool passt(const Feld& f, int widget, const std::string& an, const std::string& wert) const {
    const PdfWert feld = roh.objekt(f.nummer);
    const PdfWert optionen = roh.geerbt(feld, "/Opt");
    if (optionen.istListe()) {
      const std::vector<PdfWert> kinder = roh.array(feld["/Kids"]).liste();
      const auto stelle = std::ranges::find(kinder, PdfWert::verweis(widget));
      const size_t i = stelle == kinder.end() ? 0 : size_t(stelle - kinder.begin());
      if (roh.aufloesen(optionen[i]).text() == wert) return true;
    }
    return pdfNamenText(an) == wert || pdfBytesText(std::string_view(an).substr(1)) == wert;
  }

  void schalten(const Feld& f, const std::string& wert) {
    const bool an = !wert.empty() && wert != "Off", knopf = (bits(f.nummer) & radio) != 0;
    if (an && !knopf) {
      for (const int w : f.widgets) zustandErgaenzen(w, wert);
    }
    std::vector<int> gewaehlt;
    for (const int w : f.widgets) {
      const PdfWert name = zustandAn(w);
      if (an && !name.istNull() && passt(f, w, name.name(), wert)) gewaehlt.push_back(w);
    }
    if (an && !knopf && gewaehlt.empty()) gewaehlt = f.widgets;
    PdfWert zustand = aus;
    for (const int w : f.widgets) {
      const bool dieser = std::ranges::find(gewaehlt, w) != gewaehlt.end();
      const PdfWert name = dieser ? zustandAn(w) : aus;
      if (dieser) zustand = name;
      roh.setzen(w, "/AS", name);
    }
    roh.setzen(f.nummer, "/V", zustand);
  }

  // A check box without appearances could not be switched on.
  void zustandErgaenzen(int widget, const std::string& wert) {
    const std::optional<Groesse> g = groesse(roh, roh.objekt(widget));
    if (!g || !zustandAn(widget).istNull()) return;
    const FormFeldPtr feld = neuesFeld({.typ = FeldTyp::kontrollkaestchen});
    roh.setzen(widget, "/AP", schalterBilder(*feld, *g, zustandsname(wert)));
  }

  void bebildern(const Feld& f, const std::string& wert) {
    for (const int w : f.widgets) {
      PdfWert a = roh.objekt(w);
      const std::optional<Groesse> g = groesse(roh, a);
      const bool barcode = !roh.geerbt(a, "/OstrelBarcode").istNull();
      if (!g || (!barcode && roh.geerbt(a, "/OstrelBildfeld").istNull())) continue;
      a.setzen("/AP", normal(bildAussehen(*g, wert)));
      roh.setzen(w, std::move(a));
      const auto marke = auftrag.barcodeMarken.find(f.name);
      if (barcode && marke != auftrag.barcodeMarken.end()) {
        roh.setzen(roh.objekt(w).hat("/OstrelBarcode") ? w : f.nummer, "/OstrelBarcode", PdfWert::text(marke->second));
      }
    }
  }

  void signaturEntfernen(const Feld& f) {
    if (!roh.geerbt(roh.objekt(f.nummer), "/FT").istName("/Sig") &&
        !roh.geerbt(roh.objekt(f.widgets.front()), "/FT").istName("/Sig")) {
      return;
    }
    if (leer.istNull()) leer = bild({1, 1}, "", PdfWert::dict());
    roh.setzen(f.nummer, "/V", {});
    for (const int w : f.widgets) {
      roh.setzen(w, "/V", {});
      roh.setzen(w, "/AP", normal(leer));
    }
  }

  void umbauen(const Feld& f, const FormFeld& neu) {
    const auto anders = [&](auto... teile) { return !neu.quelle || ((neu.*teile != (*neu.quelle).*teile) || ...); };
    PdfWert feld = roh.objekt(f.nummer);
    const int64_t alteBits = bits(f.nummer);
    int64_t neueBits = alteBits;
    const auto bit = [&](Feldbit b, bool FeldDaten::*teil) {
      if (anders(teil)) neueBits = neu.*teil ? neueBits | b : neueBits & ~b;
    };
    const auto setzenOderEntfernen = [&](const char* schluessel, bool da, PdfWert wert) {
      feld.setzen(schluessel, da ? std::move(wert) : PdfWert());
    };
    bit(pflicht, &FeldDaten::pflicht);
    if (neu.typ == FeldTyp::text) {
      bit(mehrzeilig, &FeldDaten::mehrzeilig);
      bit(kennwort, &FeldDaten::kennwort);
      bit(ohneRechtschreibung, &FeldDaten::ohneRechtschreibung);
      bit(kamm, &FeldDaten::kamm);
      if (anders(&FormFeld::standardwert)) {
        setzenOderEntfernen("/DV", !neu.standardwert.empty(), PdfWert::text(neu.standardwert));
      }
      if (anders(&FormFeld::maxLaenge)) setzenOderEntfernen("/MaxLen", neu.maxLaenge > 0, neu.maxLaenge);
      if (anders(&FormFeld::ausrichtung)) {
        // 0 is written too: it may have to hide an inherited one.
        feld.setzen("/Q", std::clamp(neu.ausrichtung, 0, 2));
      }
    }
    if ((neu.typ == FeldTyp::menue || neu.typ == FeldTyp::liste) && anders(&FormFeld::optionen)) {
      optionenAendern(roh, f.nummer, f.widgets, neu.optionen);
      feld = roh.objekt(f.nummer);
    }
    if (neueBits != alteBits) feld.setzen("/Ff", neueBits);
    const std::string hinweis = getrimmt(neu.hinweis);
    if (!neu.quelle || hinweis != getrimmt(neu.quelle->hinweis)) {
      setzenOderEntfernen("/TU", !hinweis.empty(), PdfWert::text(hinweis));
    }
    skripteAendern(feld, neu);
    roh.setzen(f.nummer, std::move(feld));
    if (!getrimmt(neu.name).empty() && neu.name != f.name) umbenennen(f, neu.name);
  }

  void skripteAendern(PdfWert& feld, const FormFeld& neu) {
    std::vector<std::pair<std::string, std::string>> aenderungen;  // an empty script removes the old one
    const FormFeld* alt = neu.quelle.get();
    const auto rechnung = [](const FormFeld& f) { return f.berechnung ? berechnungJs(*f.berechnung) : std::string(); };
    if (!alt || rechnung(*alt) != rechnung(neu)) aenderungen.emplace_back("/C", rechnung(neu));
    const FeldSkripte format = formatSkripte(neu);
    const auto uebernehmen = [&](const char* schluessel) {
      const auto s = std::ranges::find(format, schluessel, &std::pair<std::string, std::string>::first);
      aenderungen.emplace_back(schluessel, s == format.end() ? std::string() : s->second);
    };
    if (!alt || alt->nachkomma != neu.nachkomma || alt->formatArt != neu.formatArt) {
      uebernehmen("/F");
      uebernehmen("/K");
    }
    if (!alt || alt->minimum != neu.minimum || alt->maximum != neu.maximum) uebernehmen("/V");
    if (aenderungen.empty()) return;
    eintragAendern(roh, feld, "/AA", [&](PdfWert& aktionen) {
      for (const auto& [schluessel, js] : aenderungen) aktionen.setzen(schluessel, js.empty() ? PdfWert() : skript(js));
    });
    if (feld["/AA"].istDict() && feld["/AA"].size() == 0) feld.entfernen("/AA");
  }

  // ---------------------------------------------------------------- names

  void umbenennen(const Feld& f, const std::string& name) {
    if (davor(name) != f.darueber) {
      // It leaves the fields above it, and takes along what it had from them.
      PdfWert feld = roh.objekt(f.nummer);
      for (const char* erbe : {"/FT", "/Ff", "/V", "/DV", "/DA", "/Q", "/MaxLen", "/Opt"}) {
        if (!feld.hat(erbe)) feld.setzen(erbe, roh.geerbt(feld, erbe));
      }
      roh.setzen(f.nummer, std::move(feld));
    }
    benennen(f.nummer, name);
  }

  // Puts a field where its full name says.
  void benennen(int nummer, const std::string& name) {
    const std::string oben = davor(name);
    const std::optional<int> eltern = gruppe(oben);
    PdfWert feld = roh.objekt(nummer);
    feld.setzen("/T", PdfWert::text(eltern && !oben.empty() ? name.substr(oben.size() + 1) : name));
    feld.setzen("/Parent", eltern.value_or(0) != 0 ? PdfWert::verweis(*eltern) : PdfWert());
    roh.setzen(nummer, std::move(feld));
  }

  // The field with this full name that only holds others; made when there is none. 0: the top level. Nothing when the
  // name cannot be that of a group.
  std::optional<int> gruppe(const std::string& name) {
    if (name.empty()) return 0;
    const std::vector<std::string> teile = geteilt(name, ".");
    const auto leer = [](const std::string& teil) { return getrimmt(teil).empty(); };
    if (std::ranges::any_of(teile, leer)) return {};
    std::string pfad;
    int eltern = 0;
    for (const std::string& teil : teile) {
      pfad += (pfad.empty() ? "" : ".") + teil;
      if (nachName.contains(pfad)) return {};
      int& nummer = gruppen[pfad];
      if (nummer == 0) {
        nummer = roh.neu(PdfWert::dict({{"/T", PdfWert::text(teil)}}));
        if (eltern != 0) roh.setzen(nummer, "/Parent", PdfWert::verweis(eltern));
      }
      eltern = nummer;
    }
    return eltern;
  }

  // ---------------------------------------------------------------- new fields

  void neuesFeldSchreiben(const Platzhalter& p) {
    const PdfWert alt = roh.objekt(p.nummer);
    const auto eintrag = auftrag.neueFelder.find(alt["/OstrelFeld"].text());
    if (eintrag == auftrag.neueFelder.end()) return;
    const FormFeld& f = *eintrag->second;
    // Upright as the page is seen.
    const std::optional<Groesse> g = groesse(roh, alt, viertel(roh.geerbt(roh.objekt(p.seite), "/Rotate")));
    if (!g) throw PdfFormatFehler("Das neue Formularfeld " + f.name + " hat keinen Platz");

    PdfWert d = PdfWert::aus("<< /Type /Annot /Subtype /Widget >>");
    d.setzen("/F", sichtbarkeitBits[std::clamp(f.sichtbarkeit, 0, 3)]);
    d.setzen("/Rect", alt["/Rect"]);
    d.setzen("/P", PdfWert::verweis(p.seite));
    if (!getrimmt(f.hinweis).empty()) d.setzen("/TU", PdfWert::text(getrimmt(f.hinweis)));
    inhaltSetzen(d, f, *g);
    if (g->drehung != 0) {
      PdfWert merkmale = d["/MK"];
      merkmale.setzen("/R", 90 * g->drehung);
      d.setzen("/MK", std::move(merkmale));
    }
    roh.setzen(p.nummer, std::move(d));
    if (f.typ == FeldTyp::liste) optionenAendern(roh, p.nummer, {p.nummer}, f.optionen);  // which draws them, too
    widgets.push_back(p.nummer);
    if (f.typ == FeldTyp::optionsfeld) {
      anGruppeHaengen(p.nummer, f);
    } else {
      benennen(p.nummer, f.name);
    }
  }

  void inhaltSetzen(PdfWert& d, const FormFeld& f, Groesse g) {
    const FeldBilder bilder{f, g.breite, g.hoehe};
    const auto art = [&](const char* ft, int64_t feldbits) {
      d.setzen("/FT", PdfWert::name(ft));
      if (f.pflicht) feldbits |= pflicht;
      if (feldbits != 0) d.setzen("/Ff", feldbits);
    };
    const PdfWert an = zustandsname(f.exportwert), zustand = f.an() ? an : aus;
    switch (f.typ) {
      case FeldTyp::kontrollkaestchen:
        art("/Btn", 0);
        d.setzen("/V", zustand);
        d.setzen("/AS", zustand);
        d.setzen("/DA", PdfWert::bytes("/ZaDb 0 Tf 0 g"));
        d.setzen("/MK", PdfWert::aus("<< /BC [0.45 0.45 0.45] /BG [1 1 1] /CA (4) >>"));
        d.setzen("/AP", schalterBilder(f, g, an));
        return;
      case FeldTyp::optionsfeld:  // its group has the rest
        d.setzen("/AS", zustand);
        d.setzen("/MK", PdfWert::aus("<< /BC [0.45 0.45 0.45] /BG [1 1 1] /CA (l) >>"));
        d.setzen("/AP", schalterBilder(f, g, an));
        return;
      case FeldTyp::menue:
      case FeldTyp::liste: {
        art("/Ch", f.typ == FeldTyp::menue ? aufklappend : 0);
        std::vector<PdfWert> optionen;
        for (const std::string& o : f.optionen) optionen.push_back(PdfWert::text(o));
        d.setzen("/Opt", PdfWert::liste(std::move(optionen)));
        d.setzen("/V", PdfWert::bytes(""));
        textstilSetzen(d, f, g);
        return;
      }
      case FeldTyp::bild:
        art("/Btn", druckknopf);
        d.setzen("/MK", PdfWert::dict({{"/BC", farbliste(grau)}}));
        d.setzen("/OstrelBildfeld", PdfWert::bytes("1"));
        d.setzen("/AP", normal(bildAussehen(g, f.wert)));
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
        art("/Tx", (f.mehrzeilig ? mehrzeilig : 0) | (f.kennwort ? kennwort : 0) |
                       (f.ohneRechtschreibung ? ohneRechtschreibung : 0) | (f.kamm && f.maxLaenge > 0 ? kamm : 0));
        d.setzen("/V", PdfWert::bytes(""));
        if (!f.standardwert.empty()) d.setzen("/DV", PdfWert::text(f.standardwert));
        if (f.maxLaenge > 0) d.setzen("/MaxLen", f.maxLaenge);
        if (f.ausrichtung > 0) d.setzen("/Q", std::min(f.ausrichtung, 2));
        if (f.typ == FeldTyp::datum) d.setzen("/OstrelTyp", PdfWert::bytes("Datum"));
        d.setzen("/AA", aktionen(f));
        textstilSetzen(d, f, g);
    }
  }

  static PdfWert aktionen(const FormFeld& f) {
    PdfWert dict;
    if (f.berechnung) dict.setzen("/C", skript(berechnungJs(*f.berechnung)));
    for (const auto& [schluessel, js] : formatSkripte(f)) dict.setzen(schluessel, skript(js));
    return dict;
  }

  void textstilSetzen(PdfWert& d, const FormFeld& f, Groesse g) {
    const FeldBilder bilder{f, g.breite, g.hoehe};
    const char* schrift = f.schriftart == "times" ? "/TiRo " : f.schriftart == "cour" ? "/Cour " : "/Helv ";
    d.setzen("/DA", PdfWert::bytes(schrift + zahlText(std::max(f.schriftgroesse, 0.0), 2) + " Tf " +
                                   (f.schriftfarbe ? pdfFarbe(*f.schriftfarbe) + " rg" : "0 g")));
    const bool ohne = f.rahmenart == "ohne", gestrichelt = f.rahmenart == "gestrichelt";
    PdfWert farben = PdfWert::dict();
    if (!ohne) farben.setzen("/BC", farbliste(f.rahmenfarbe.value_or(grau)));
    farben.setzen("/BG", farbliste(f.fuellfarbe.value_or(0xFFFFFF)));
    d.setzen("/MK", std::move(farben));
    PdfWert rand = PdfWert::dict({{"/W", ohne ? 0 : gerundet(bilder.rahmenbreite(), 2)}});
    if (!ohne) rand.setzen("/S", PdfWert::name(gestrichelt ? "/D" : "/S"));
    if (gestrichelt) rand.setzen("/D", PdfWert::liste({3}));
    d.setzen("/BS", std::move(rand));
    d.setzen("/AP", normal(bild(g, bilder.kasten())));
  }

  // Radio buttons with the same name are one choice, also together with those that the file has already.
  void anGruppeHaengen(int widget, const FormFeld& f) {
    int& knoepfe = knopfgruppen[f.name];
    if (knoepfe == 0) {
      const auto alt = nachName.find(f.name);
      const int nummer = alt == nachName.end() ? 0 : alt->second->nummer;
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
    roh.setzen(widget, "/Parent", PdfWert::verweis(knoepfe));
    if (f.pflicht) roh.setzen(knoepfe, "/Ff", bits(knoepfe) | pflicht);
    if (f.an()) roh.setzen(knoepfe, "/V", zustandsname(f.exportwert));
  }

  // ---------------------------------------------------------------- the form

  // Lists of children and of the topmost fields, out of the /Parent entries. What has no widget left drops out.
  std::vector<PdfWert> baumSchreiben() {
    std::vector<PdfWert> wurzeln;
    std::unordered_map<int, std::vector<int>> kinder;
    std::unordered_set<int> gesehen;
    for (const int w : widgets) {
      std::vector<int> weg;
      for (int n = w; gesehen.insert(n).second;) {
        weg.push_back(n);
        const int eltern = roh.objekt(n)["/Parent"].verweis();
        if (!istFeld(roh.objekt(eltern)) || std::ranges::find(weg, eltern) != weg.end()) {
          wurzeln.push_back(PdfWert::verweis(n));
          break;
        }
        kinder[eltern].push_back(n);
        n = eltern;
      }
    }
    for (const auto& [eltern, neue] : kinder) {
      std::unordered_set<int> fehlende(neue.begin(), neue.end());
      std::vector<PdfWert> liste = roh.array(roh.objekt(eltern)["/Kids"]).liste();
      std::erase_if(liste, [&](const PdfWert& kind) {
        return fehlende.erase(kind.verweis()) == 0 && !(auftrag.bestand && gehoertZu(kind, eltern));
      });
      for (const int n : neue) {
        if (fehlende.contains(n)) liste.push_back(PdfWert::verweis(n));
      }
      roh.setzen(eltern, "/Kids", PdfWert::liste(std::move(liste)));
    }
    return wurzeln;
  }

  // A field without a widget on any page, like some signatures.
  bool gehoertZu(const PdfWert& feld, int eltern) const {
    const PdfWert dict = roh.dict(feld);
    return !dict.istNull() && dict["/Parent"].verweis() == eltern;
  }

  std::vector<PdfWert> wurzelnSchreiben(std::vector<PdfWert> alte) {
    std::vector<PdfWert> neue = baumSchreiben();
    if (!auftrag.bestand) return neue;
    std::erase_if(alte, [&](const PdfWert& f) {
      const auto da = std::ranges::find(neue, f);
      if (da == neue.end()) return !gehoertZu(f, 0);
      neue.erase(da);
      return false;
    });
    alte.insert(alte.end(), neue.begin(), neue.end());
    return alte;
  }

  void formSchreiben() {
    const PdfWert alt = roh.dict(roh.katalog()["/AcroForm"]);
    PdfWert form = auftrag.bestand && !alt.istNull() ? alt : PdfWert::dict();
    form.setzen("/Fields", PdfWert::liste(wurzelnSchreiben(roh.array(alt["/Fields"]).liste())));
    form.setzen("/DA", alt.hat("/DA") ? alt["/DA"] : PdfWert::bytes("/Helv 0 Tf 0 g"));
    form.setzen("/Q", alt["/Q"]);
    form.setzen("/NeedAppearances", alt["/NeedAppearances"]);  // else programs would show the stale pictures of fields
    PdfWert vorgaben = roh.dict(alt["/DR"]);
    if (vorgaben.istNull()) vorgaben = PdfWert::dict();
    PdfWert schriften = roh.dict(vorgaben["/Font"]);
    if (schriften.istNull()) schriften = PdfWert::dict();
    for (const auto& [name, schrift] : ressourcen["/Font"].eintraege()) {
      if (!schriften.hat(name)) schriften.setzen(name, schrift);
    }
    vorgaben.setzen("/Font", std::move(schriften));
    form.setzen("/DR", std::move(vorgaben));
    roh.katalogSetzen("/AcroForm", std::move(form));
    if (auftrag.ohneSignaturen) roh.katalogSetzen("/Perms", {});
  }

  PdfRoh& roh;
  const AcroFormAuftrag& auftrag;
  std::vector<int> widgets;  // all that belong to the form, in page order
  std::vector<Platzhalter> platzhalter;
  std::unordered_set<int> aufgeloest;  // fields whose widgets went to others of the same name
  std::vector<Feld> felder;            // the existing ones
  std::unordered_map<std::string, const Feld*> nachName;
  std::unordered_map<std::string, int> gruppen;       // fields that only hold others, by full name
  std::unordered_map<std::string, int> knopfgruppen;  // of new radio buttons
  PdfWert ressourcen;                                 // the standard fonts
  PdfWert leer;                                       // the appearance of a signature field without signature
};

}  // namespace

void acroFormSchreiben(PdfRoh& roh, const AcroFormAuftrag& auftrag) { AcroForm(roh, auftrag).schreiben(); }

namespace {

bool umbenannt(PdfWert& wert, std::string_view alt, const std::string& neu) {
  if (!wert.enthaelt(alt)) return false;
  if (wert.istListe()) {
    for (PdfWert& w : wert.listeAendern()) umbenannt(w, alt, neu);
    return true;
  }
  const std::vector<PdfWert::Eintrag> eintraege = wert.eintraege();
  for (auto [schluessel, w] : eintraege) {
    umbenannt(w, alt, neu);
    wert.setzen(schluessel, w);
  }
  if (wert.hat(alt)) {
    wert.setzen(neu, wert[alt]);
    wert.entfernen(alt);
  }
  return true;
}

}  // namespace

std::set<int> signaturbilder(const PdfObjekte& roh, int seite, bool felder) {
  const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  std::set<int> aus;
  for (size_t i = 0; i < liste.size(); ++i) {
    const PdfWert a = roh.dict(liste[i]);
    if (a.hat("/OstrelSignaturbild") ||
        (felder && a["/Subtype"].istName("/Widget") && roh.geerbt(a, "/FT").istName("/Sig")))
      aus.insert(int(i));
  }
  return aus;
}

void signaturResteTilgen(PdfRoh& roh) {
  for (const int seite : roh.seitenNummern()) annotationenEntfernen(roh, seite, signaturbilder(roh, seite, false));
  for (const int n : roh.mitSchluessel("/ByteRange")) {
    PdfWert w = roh.objekt(n);
    if (umbenannt(w, "/ByteRange", "/OstrelAlt")) roh.setzen(n, std::move(w));
  }
}

}  // namespace ostrel
