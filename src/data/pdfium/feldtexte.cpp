#include "data/pdfium/feldtexte.h"

#include <algorithm>
#include <map>
#include <span>

#include "data/modell/formular/feld_satz.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdfium/schreiber.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr double rand = FELDTEXT_RAND;
constexpr double eintragshoehe = 1.15;  // of a list, at font size 1

class Feldsatz {
 public:
  Feldsatz(Schrift& schrift, const Feldtext& text, const PdfRechteck& r)
      : _schrift(schrift),
        _text(text),
        _feld(r.erweitert(-rand)),
        _format{.schrift = text.schrift.schrift, .fett = text.schrift.fett} {}

  Objekte setzen() {
    const FormFeld& f = *_text.feld;
    if (f.kamm && f.maxLaenge > 0) return zellen(f.maxLaenge);
    double groesse = _text.schrift.groesse;
    if (f.typ == FeldTyp::liste) return eintraege(groesse > 0 ? groesse : 12);
    if (f.mehrzeilig) {
      std::vector<std::string> zeilen;
      if (groesse > 0) {
        zeilen = umbrochen(groesse);
      } else {
        for (const double g : FELDTEXT_GROESSEN) {
          zeilen = umbrochen(groesse = g);
          if (double(zeilen.size()) * g <= _feld.hoehe()) break;
        }
      }
      for (size_t i = 0; i < zeilen.size(); ++i)
        zeile(zeilen[i], groesse, _feld.oben + rand - grundlinieMehrzeilig(rand, groesse) - double(i) * groesse);
      return std::move(_aus);
    }
    if (groesse <= 0) {
      groesse = automatischeGroesse(_feld.hoehe() + 2 * rand);
      const double breite = _schrift.zeile(_text.wert, _format, groesse).breite;
      if (breite > _feld.breite()) groesse = std::max(FELDTEXT_KLEINSTE, groesse * _feld.breite() / breite);
    }
    zeile(_text.wert, groesse, grundlinie(groesse));
    return std::move(_aus);
  }

 private:
  double grundlinie(double groesse) const {
    return _feld.oben + rand - grundlinieEinzeilig(_feld.hoehe() + 2 * rand, groesse);
  }

  Objekte eintraege(double groesse) {
    constexpr Farbe GEWAEHLT = 0xFF99BFD9;
    const std::vector<std::string>& alle = _text.feld->optionen;
    const auto zeilen = std::max(1L, long((_feld.hoehe() + rand) / (eintragshoehe * groesse)));
    const auto gewaehlt = std::ranges::find(alle, _text.wert) - alle.begin();
    const long erste = gewaehlt < long(alle.size()) ? std::max(0L, gewaehlt + 1 - zeilen) : 0;  // the chosen one shows
    double oben = _feld.oben;
    for (const std::string& eintrag : std::span(alle).subspan(size_t(erste))) {
      const PdfRechteck ort{_feld.links, oben - eintragshoehe * groesse, _feld.rechts, oben};
      if (ort.unten < _feld.unten - rand) break;
      if (eintrag == _text.wert) _aus.push_back(bemalt(rahmenPfad(ort, 0), {.flaeche = GEWAEHLT}));
      zeile(eintrag, groesse, oben - 0.95 * groesse);
      oben = ort.unten;
    }
    return std::move(_aus);
  }

  void hinstellen(Schrift::Zeile zeile, double x, double y) {
    fuellen(zeile.objekte, _text.schrift.farbe);
    transformieren(zeile.objekte, {1, 0, 0, 1, float(x), float(y)});
    anfuegen(_aus, std::move(zeile.objekte));
  }

  void zeile(const std::string& text, double groesse, double y) {
    Schrift::Zeile z = _schrift.zeile(text, _format, groesse);
    const double frei = _feld.breite() - z.breite;
    const double wohin = _text.feld->typ == FeldTyp::schaltflaeche ? 0.5 : _text.feld->ausrichtung * 0.5;
    const double anteil = frei > 0 ? wohin : 0;  // what is too long shows its beginning
    hinstellen(std::move(z), _feld.links + frei * anteil, y);
  }

  Objekte zellen(int anzahl) {
    const PdfRechteck ganz = _feld.erweitert(rand);
    const double breite = ganz.breite() / anzahl;
    const double groesse =
        _text.schrift.groesse > 0 ? _text.schrift.groesse : std::min(automatischeGroesse(ganz.hoehe()), breite);
    double x = ganz.links;
    for (const char32_t zeichen : zuUtf32(_text.wert)) {
      Schrift::Zeile z = _schrift.zeile(zeichenUtf8(zeichen), _format, groesse);
      const double mitte = x + (breite - z.breite) / 2;
      hinstellen(std::move(z), mitte, grundlinie(groesse));
      x += breite;
    }
    return std::move(_aus);
  }

  std::vector<std::string> umbrochen(double groesse) {
    std::vector<std::string> zeilen;
    for (const std::string& absatz : geteilt(_text.wert, "\n")) {
      std::string zeile;
      for (const std::string& wort : geteilt(absatz, " ")) {
        const std::string versuch = zeile.empty() ? wort : zeile + ' ' + wort;
        if (zeile.empty() || _schrift.zeile(versuch, _format, groesse).breite <= _feld.breite()) {
          zeile = versuch;
        } else {
          zeilen.push_back(std::exchange(zeile, wort));
        }
      }
      zeilen.push_back(zeile);
    }
    return zeilen;
  }

  Schrift& _schrift;
  const Feldtext& _text;
  const PdfRechteck _feld;
  const TextFormat _format;
  Objekte _aus;
};

// PDFium puts the text of a field between "/Tx BMC" and "EMC". Nothing when there is no such part.
std::optional<std::pair<size_t, size_t>> textteil(std::string_view inhalt) {
  PdfParser parser(inhalt);
  std::optional<size_t> anfang;
  int tiefe = 0;
  for (PdfBefehl b; parser.befehl(b);) {
    if (b.name == "BMC" || b.name == "BDC") {
      if (anfang)
        ++tiefe;
      else if (!b.werte.empty() && b.werte[0].istName("/Tx"))
        anfang = b.von;
    } else if (b.name == "EMC" && anfang && tiefe-- == 0) {
      return std::pair{*anfang, b.bis};
    }
  }
  return {};
}

// The text of a field's appearance with its lines where the screen shows them. The first is placed, the others follow.
std::string gerueckt(std::string text, double feldhoehe, int64_t flags, int64_t ausrichtung) {
  PdfParser parser(text);
  std::optional<PdfBefehl> erste;
  double groesse = 0, letzte = 0;
  for (PdfBefehl b; parser.befehl(b);) {
    if (b.name == "BT" && erste) return text;
    if (b.name == "Tf" && b.werte.size() == 2 && groesse == 0) groesse = b.werte[1].zahl(0);
    if (b.name != "Td" || b.werte.size() != 2) continue;
    letzte += b.werte[1].zahl(0);
    if (!erste) erste = b;
  }
  if (!erste || groesse <= 0 || feldhoehe <= 0) return text;
  double x = erste->werte[0].zahl(0), y = erste->werte[1].zahl(0);
  if (!(flags & feldbits::kamm)) x += 1.0 - double(std::clamp<int64_t>(ausrichtung, 0, 2));  // off the frame
  if (flags & feldbits::mehrzeilig) {
    // Below the last line, unless it is out of sight anyway.
    const double frei = letzte < 0 ? groesse : std::max(0.0, letzte - 0.25 * groesse - 1);
    y = std::clamp(feldhoehe - grundlinieMehrzeilig(rand, groesse), y - frei, y);
  } else {
    y = feldhoehe - grundlinieEinzeilig(feldhoehe, groesse);
  }
  return text.replace(erste->von, erste->bis - erste->von, zahlText(x, 4) + ' ' + zahlText(y, 4) + " Td");
}

void einsetzen(PdfRoh& roh, int widget, int stempel) {
  const PdfWert bild = roh.dict(roh.objekt(stempel)["/AP"])["/N"];
  const int strom = roh.dict(roh.objekt(widget)["/AP"])["/N"].verweis();
  PdfWert dict = roh.objekt(strom).stromDict();
  const std::optional<Bytes> alt = roh.stromDaten(strom);
  if (!alt || !bild.istVerweis()) return;
  const PdfWert r = roh.array(roh.objekt(widget)["/Rect"]);
  const auto ecke = [&](int a, int b) {
    return zahlText(-std::min(roh.zahl(r[a]).value_or(0), roh.zahl(r[b]).value_or(0)), 3);
  };
  const std::string text = "/Tx BMC q 1 0 0 1 " + ecke(0, 2) + ' ' + ecke(1, 3) + " cm /OstrelText Do Q EMC";
  std::string inhalt(alt->text());
  const auto teil = textteil(inhalt);
  if (teil)
    inhalt.replace(teil->first, teil->second - teil->first, text);
  else
    inhalt += '\n' + text;
  PdfWert ressourcen = roh.dict(dict["/Resources"]),
          objekte = roh.dict(ressourcen["/XObject"]);  // others may share them
  objekte.setzen("/OstrelText", bild);
  ressourcen.setzen("/XObject", std::move(objekte));
  if (teil) ressourcen.entfernen("/Font");
  dict.setzen("/Resources", std::move(ressourcen));
  for (const char* schluessel : {"/Filter", "/DecodeParms"}) dict.entfernen(schluessel);
  roh.setzen(strom, PdfWert::strom(std::move(dict), Bytes(std::move(inhalt))));
}

}  // namespace

void feldtextRuecken(PdfRoh& roh, int widget) {
  const PdfWert feld = roh.objekt(widget);
  const int64_t flags = roh.geerbt(feld, "/Ff").ganz(0);
  if (roh.geerbt(feld, "/FT").istName("/Ch") && !(flags & feldbits::aufklappend)) return;
  const int strom = roh.dict(feld["/AP"])["/N"].verweis();
  const std::optional<Bytes> alt = roh.stromDaten(strom);
  const auto teil = alt ? textteil(alt->text()) : std::nullopt;
  if (!teil) return;
  PdfWert dict = roh.objekt(strom).stromDict();
  const PdfWert rahmen = roh.array(dict["/BBox"]);
  const double hoehe = roh.zahl(rahmen[3]).value_or(0) - roh.zahl(rahmen[1]).value_or(0);
  const auto [von, bis] = *teil;
  std::string inhalt(alt->text().substr(0, von));
  inhalt += gerueckt(std::string(alt->text().substr(von, bis - von)), hoehe, flags, roh.geerbt(feld, "/Q").ganz(0));
  inhalt += alt->text().substr(bis);
  for (const char* schluessel : {"/Filter", "/DecodeParms"}) dict.entfernen(schluessel);
  roh.setzen(strom, PdfWert::strom(std::move(dict), Bytes(std::move(inhalt))));
}

double automatischeGroesse(double feldhoehe) { return std::clamp(0.65 * feldhoehe, FELDTEXT_KLEINSTE, 12.0); }

bool brauchtFeldtext(const FormFeld& feld, std::string_view wert) {
  using enum FeldTyp;
  if (feld.typ == liste) return true;  // PDFium shows its first entries, whichever is chosen
  const bool fremd = std::ranges::any_of(zuUtf32(wert), [](char32_t c) { return c > 0xFF; });
  const bool einText = feld.typ == text || feld.typ == datum || feld.typ == menue || feld.typ == schaltflaeche;
  return einText && !feld.kennwort && fremd;
}

void feldtextSchreiben(FPDF_PAGE seite, FPDF_ANNOTATION widget, Schrift& schrift, const Feldtext& text,
                       const std::string& marke) {
  PdfRechteck rechteck = rechteckLesen(widget, {});
  if (text.quer)  // as its picture lies before it is turned
    rechteck = {rechteck.links, rechteck.unten, rechteck.links + rechteck.hoehe(), rechteck.unten + rechteck.breite()};
  Objekte objekte = Feldsatz(schrift, text, rechteck).setzen();
  const AnmerkungsGriff stempel = anlegen(seite, FPDF_ANNOT_STAMP);
  objekteAnhaengen(schrift.dokument, stempel.get(), std::move(objekte), rechteck);
  textSetzen(stempel.get(), "OstrelFeldtext", marke);
  textSetzen(widget, "OstrelFeldtext", marke);
}

void feldtexteEinsetzen(PdfRoh& roh) {
  annotationenIndirekt(roh);
  std::map<std::string, int> widgets, stempel;
  for (const int n : roh.mitSchluessel("/OstrelFeldtext")) {
    const PdfWert a = roh.objekt(n);
    if (a.hat("/OstrelFeldtext"))
      (a["/Subtype"].istName("/Widget") ? widgets : stempel)[a["/OstrelFeldtext"].text()] = n;
  }
  for (const auto& [marke, widget] : widgets) {
    if (const auto s = stempel.find(marke); s != stempel.end()) einsetzen(roh, widget, s->second);
    roh.setzen(widget, "/OstrelFeldtext", {});
  }
  const auto istStempel = [&](const PdfWert& a) { return roh.objekt(a.verweis()).hat("/OstrelFeldtext"); };
  for (const int seite : roh.seitenNummern()) {
    PdfWert dict = roh.objekt(seite);
    if (std::ranges::none_of(roh.array(dict["/Annots"]).liste(), istStempel)) continue;
    eintragAendern(roh, dict, "/Annots", [&](PdfWert& liste) { std::erase_if(liste.listeAendern(), istStempel); });
    roh.setzen(seite, std::move(dict));
  }
  for (const auto& [marke, n] : stempel) roh.loeschen(n);
}

}  // namespace ostrel
