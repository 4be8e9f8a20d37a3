#include "data/pdfium/seite_lesen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdfium/fremdbild.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/stand.h"
#include "engine/pdfium.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr size_t groessteDatei = size_t{1} << 30;

struct Eintrag {
  int stelle = 0;  // in /Annots
  int typ = 0;
  PdfWert dict;
  AnmerkungPtr eigene;      // of an annotation with valid private data
  std::string gruppe;       // ties a replacement's caret to its strike-out
  bool teil = false;        // the caret of a replacement
  bool notiz = false;       // a reply or state written here
  int ziel = -1;            // the entry that this one answers
  int wurzel = -1;          // of its thread: itself when it answers nothing
  bool untersteht = false;  // it answers a note written here, and goes where that goes
};

bool endlichBis(double wert, double von, double bis) { return wert >= von && wert <= bis; }

bool inGrenzen(const std::vector<PdfPunkt>& punkte) {
  return std::ranges::all_of(
      punkte, [](PdfPunkt p) { return endlichBis(p.x, -100'000, 100'000) && endlichBis(p.y, -100'000, 100'000); });
}

bool sinnvoll(const Anmerkung& a) {
  size_t punkte = a.punkte.size();
  for (const Linienzug& strich : a.striche) {
    punkte += strich.size();
    if (!inGrenzen(strich)) return false;
  }
  return !a.punkte.empty() && punkte <= 200'000 && inGrenzen(a.punkte) && endlichBis(a.breite, 0, 1000) &&
         endlichBis(a.schriftgroesse, 0, 2000) && endlichBis(a.deckkraft, 0, 1) && a.massstab > 0 &&
         std::isfinite(a.massstab) && a.strichmuster.size() <= 100 &&
         std::ranges::all_of(a.strichmuster, [](double laenge) { return endlichBis(laenge, 0, 10'000); });
}

std::string kommentar(const PdfObjekte& roh, const PdfWert& dict, std::string_view schluessel = "/Contents") {
  return mitZeilenenden(textLesen(roh, dict, schluessel));
}

class Seitenleser {
 public:
  Seitenleser(const PdfObjekte& roh, const PdfWert& seite) : _roh(roh), _ursprung(seitenUrsprung(roh, seite)) {}

  Seitenlesung lesen(const PdfWert& annotationen, Feldleser& felder) {
    _aus.anzahl = int(annotationen.size());
    for (int i = 0; i < _aus.anzahl; ++i) eintragen(i, annotationen[i], felder);
    verknuepfen();
    faedenSammeln();
    for (size_t i = 0; i < _eintraege.size(); ++i) {
      if (_eintraege[i].wurzel == int(i)) entscheiden(i);
    }
    std::ranges::sort(_aus.notizen);
    return std::move(_aus);
  }

 private:
  struct Zustand {
    KommentarStatus status = KommentarStatus::keiner;
    Zeitpunkt zeit;
    std::string autor;
    bool eigener = false;
  };
  struct Beitrag {
    Antwort antwort;
    bool notiz, untersteht;
    int eintrag;
  };
  struct Faden {
    std::vector<Beitrag> antworten;
    std::optional<Zustand> zustand;
    std::vector<int> stellen;        // of all that hangs on the annotation
    std::vector<int> eigeneStellen;  // of what was written here, and what hangs on that
  };

  // ---------------------------------------------------------------- the entries

  void eintragen(int stelle, const PdfWert& verweis, Feldleser& felder) {
    const PdfWert dict = _roh.dict(verweis);
    if (!_roh.wert(dict, "/Subtype").istName()) return;  // no annotation: damaged files list fields here, too
    Eintrag e{.stelle = stelle, .typ = subtypVon(_roh.wert(dict, "/Subtype")), .dict = dict};
    if (e.typ == FPDF_ANNOT_WIDGET) {
      if (FormFeldPtr feld = felder.lesen(dict, verweis.verweis(), _ursprung)) _aus.felder.push_back(std::move(feld));
    }
    if (dict.hat("/OstrelSignaturbild")) return;
    e.teil = dict.hat("/OstrelTeil");
    e.notiz = dict.hat("/OstrelAntwort");
    e.gruppe = textLesen(_roh, dict, e.teil ? "/OstrelTeil" : "/OstrelErsetzen");
    if (dict.hat("/OstrelDaten")) e.eigene = eigeneLesen(dict);
    if (const int nummer = verweis.verweis()) _nachNummer.try_emplace(nummer, int(_eintraege.size()));
    _eintraege.push_back(std::move(e));
  }

  // Without its file or picture, an annotation could not be written again: it stays where it is.
  AnmerkungPtr eigeneLesen(const PdfWert& dict) const {
    AnmerkungPtr a = eigeneDatenLesen(_roh.wert(dict, "/OstrelDaten").text());
    if (!a) return nullptr;
    // The file knows best what its layer is called now.
    if (const std::string ebene = getrimmt(_roh.wert(dict["/OC"], "/Name").text()); !ebene.empty() && ebene != a->ebene)
      a = a->kopie([&](AnmerkungsDaten& d) { d.ebene = ebene; });
    if (a->art == AnmerkungsArt::anhang) {
      std::optional<Bytes> datei = eingebetteteDatei(_roh, dict["/FS"]);
      if (!datei) return nullptr;
      return a->kopie([&](AnmerkungsDaten& d) { d.datei = std::move(datei); });
    }
    return a->art == AnmerkungsArt::bild && !hatBild(dict) ? nullptr : a;
  }

  bool hatBild(const PdfWert& dict) const {
    const PdfWert erscheinung = _roh.wert(_roh.wert(dict, "/AP"), "/N");
    const PdfWert objekte = _roh.wert(_roh.wert(erscheinung, "/Resources"), "/XObject");
    return std::ranges::any_of(objekte.eintraege(), [&](const auto& eintrag) {
      return _roh.wert(_roh.dict(eintrag.second), "/Subtype").istName("/Image");
    });
  }

  // ---------------------------------------------------------------- threads

  void verknuepfen() {
    std::map<std::string, int> ersetzungen;
    for (size_t i = 0; i < _eintraege.size(); ++i) {
      Eintrag& e = _eintraege[i];
      if (e.eigene && !e.gruppe.empty()) ersetzungen.try_emplace(e.gruppe, int(i));
      if (e.eigene || e.teil || textLesen(_roh, e.dict, "/RT") == "Group") continue;
      const auto ziel = _nachNummer.find(e.dict[e.typ == FPDF_ANNOT_POPUP ? "/Parent" : "/IRT"].verweis());
      if (ziel != _nachNummer.end()) e.ziel = ziel->second;
    }
    // Other programs answer a replacement's caret. It belongs to the strike-out, which has the data.
    for (Eintrag& e : _eintraege) {
      if (!e.teil) continue;
      const auto besitzer = ersetzungen.find(e.gruppe);
      if (besitzer != ersetzungen.end()) e.ziel = besitzer->second;
    }
    for (size_t i = 0; i < _eintraege.size(); ++i) wurzelSuchen(int(i));
  }

  void wurzelSuchen(int anfang) {
    std::vector<int> weg;
    int i = anfang;
    while (_eintraege[i].wurzel < 0 && _eintraege[i].ziel >= 0 && weg.size() <= _eintraege.size()) {
      weg.push_back(i);
      i = _eintraege[i].ziel;
    }
    const bool kreis = weg.size() > _eintraege.size();  // answers that answer each other are comments of their own
    if (_eintraege[i].wurzel < 0) _eintraege[i].wurzel = i;
    for (; !weg.empty(); weg.pop_back()) {
      Eintrag& e = _eintraege[weg.back()];
      const Eintrag& ziel = _eintraege[e.ziel];
      e.wurzel = kreis ? weg.back() : ziel.wurzel;
      e.untersteht = !kreis && (ziel.untersteht || ziel.notiz);
    }
  }

  std::optional<Zeitpunkt> datum(const Eintrag& e, const char* schluessel) const {
    const auto sekunden = pdfDatumLesen(textLesen(_roh, e.dict, schluessel));
    return sekunden ? zeitpunktAus(*sekunden) : std::nullopt;
  }
  Zeitpunkt zeitVon(const Eintrag& e) const {
    static const Zeitpunkt ohne = isoLesen("2000-01-01T00:00").value();
    return datum(e, "/M").value_or(ohne);
  }

  Antwort antwortAus(const Eintrag& e) const {
    return {textLesen(_roh, e.dict, "/T"), kommentartext(_roh, e.dict), zeitVon(e)};
  }

  void faedenSammeln() {
    std::unordered_map<int, std::vector<Vermerk>> vermerke;  // by the reply that got them
    for (size_t i = 0; i < _eintraege.size(); ++i) {
      const Eintrag& e = _eintraege[i];
      if (e.wurzel == int(i)) continue;
      Faden& faden = _faeden[e.wurzel];
      faden.stellen.push_back(e.stelle);
      if (e.notiz || e.untersteht) faden.eigeneStellen.push_back(e.stelle);
      if (e.teil || e.typ == FPDF_ANNOT_POPUP) continue;
      const std::string zustand = textLesen(_roh, e.dict, "/State");
      if (zustand.empty()) {
        faden.antworten.push_back({antwortAus(e), e.notiz, e.untersteht, int(i)});
      } else if (const int gemeint = beurteilt(e); gemeint != e.wurzel && !_eintraege[gemeint].teil) {
        vermerke[gemeint].push_back({textLesen(_roh, e.dict, "/T"), kommentar(_roh, e.dict), zeitVon(e), zustand,
                                     textLesen(_roh, e.dict, "/StateModel")});
      } else if (zustand != "Marked" && zustand != "Unmarked") {
        zustandMerken(faden, {kommentarStatusAusPdf(zustand), zeitVon(e), textLesen(_roh, e.dict, "/T"),
                              e.notiz || e.untersteht});
      }
    }
    for (auto& [wurzel, faden] : _faeden)
      for (Beitrag& b : faden.antworten)
        if (const auto da = vermerke.find(b.eintrag); da != vermerke.end()) b.antwort.vermerke = std::move(da->second);
  }

  // What a state is about: each may answer the one before it.
  int beurteilt(const Eintrag& e) const {
    int i = e.ziel;
    for (size_t n = 0; n < _eintraege.size() && i != e.wurzel && _eintraege[i].dict.hat("/State"); ++n)
      i = _eintraege[i].ziel;
    return i;
  }

  static void zustandMerken(Faden& faden, Zustand neu) {
    if (!faden.zustand || neu.zeit >= faden.zustand->zeit) faden.zustand = std::move(neu);
  }

  // ---------------------------------------------------------------- what becomes of them

  void entscheiden(size_t i) {
    const Eintrag& e = _eintraege[i];
    const Faden& faden = _faeden[int(i)];
    if (e.eigene) {
      Seitenlesung::Eigene eigene{eigeneFertig(e, faden), {e.stelle}};
      eigene.stellen.insert(eigene.stellen.end(), faden.stellen.begin(), faden.stellen.end());
      _aus.eigene.push_back(std::move(eigene));
      return;
    }
    if (e.typ == FPDF_ANNOT_LINK || e.typ == FPDF_ANNOT_POPUP || e.typ == FPDF_ANNOT_WIDGET ||
        e.typ == FPDF_ANNOT_XFAWIDGET)
      return;
    _aus.notizen.insert(_aus.notizen.end(), faden.eigeneStellen.begin(), faden.eigeneStellen.end());
    if (e.notiz && e.dict.hat("/State")) {  // its comment is gone
      _aus.notizen.push_back(e.stelle);
      return;
    }
    if (e.typ == FPDF_ANNOT_FILEATTACHMENT) _aus.fremdeAnhaenge = true;
    _aus.bilderFehlen = _aus.bilderFehlen || fremdbildFehlt(_roh, e.dict);
    _aus.fremde.push_back(fremdeAus(e, faden));
  }

  AnmerkungPtr eigeneFertig(const Eintrag& e, const Faden& faden) const {
    Stand jetzt{rechteckLesen(_roh, e.dict, _ursprung), kommentar(_roh, e.dict)};
    if (e.typ != FPDF_ANNOT_STAMP) {  // these have their colours in their picture
      jetzt.farbe = farbeLesen(_roh, _roh.array(e.dict["/C"]).liste());
      jetzt.fuellung = farbeLesen(_roh, _roh.array(e.dict["/IC"]).liste());
      jetzt.deckkraft = _roh.zahl(e.dict["/CA"]);
    }
    if (!e.gruppe.empty()) {
      const auto caret =
          std::ranges::find_if(_eintraege, [&](const Eintrag& t) { return t.teil && t.gruppe == e.gruppe; });
      if (caret != _eintraege.end()) jetzt.text = kommentar(_roh, caret->dict);
    }
    const auto geschrieben = standLesen(kommentar(_roh, e.dict, "/OstrelStand"));
    const AnmerkungPtr a = mitAenderungen(e.eigene, geschrieben, jetzt, antwortAus(e));
    if (faden.stellen.empty()) return a;
    // The private data have our own replies too, but not what another program has made of their texts.
    const size_t alte = e.eigene->antworten.size();
    const bool alleDa = std::cmp_equal(std::ranges::count_if(faden.antworten, &Beitrag::notiz), alte);
    return a->kopie([&](AnmerkungsDaten& neu) {
      size_t k = 0;
      for (const Beitrag& b : faden.antworten) {
        if (!b.notiz) {
          neu.antworten.push_back(b.antwort);
        } else if (alleDa) {
          neu.antworten[k].text = b.antwort.text;
          neu.antworten[k++].vermerke = b.antwort.vermerke;
        }
      }
      if (!faden.zustand || faden.zustand->eigener) return;
      neu.status = faden.zustand->status;
      neu.statusAutor = faden.zustand->autor;
      neu.statusZeit = faden.zustand->zeit;
    });
  }

  FremdeAnmerkungPtr fremdeAus(const Eintrag& e, const Faden& faden) const {
    FremdeDaten f{.name = textLesen(_roh, e.dict, "/NM"),
                  .betreff = textLesen(_roh, e.dict, "/Subj"),
                  .typ = e.typ,
                  .stelle = e.stelle,
                  .rechteck = rechteckLesen(_roh, e.dict, _ursprung),
                  .text = kommentartext(_roh, e.dict),
                  .autor = textLesen(_roh, e.dict, "/T"),
                  .farbe = farbeLesen(_roh, _roh.array(e.dict["/C"]).liste()),
                  .bereiche = markierteZeilen(_roh, e.dict, _ursprung),
                  .aussehen = textLesen(_roh, e.dict, "/DA"),
                  .erstellt = datum(e, "/CreationDate"),
                  .geaendert = datum(e, "/M")};
    if (textLesen(_roh, e.dict, "/RT") == "Group") f.gruppe = textLesen(_roh, _roh.dict(e.dict["/IRT"]), "/NM");
    for (const Beitrag& b : faden.antworten)
      (b.notiz || b.untersteht ? f.eigeneAntworten : f.antworten).push_back(b.antwort);
    if (faden.zustand) f.status = faden.zustand->status;
    if (faden.zustand && faden.zustand->eigener) {  // its note is taken off the page: the next save writes it again
      f.statusGeaendert = true;
      f.statusAutor = faden.zustand->autor;
      f.statusZeit = faden.zustand->zeit;
    }
    return std::make_shared<const FremdeAnmerkung>(std::move(f));
  }

  const PdfObjekte& _roh;
  const PdfPunkt _ursprung;
  std::vector<Eintrag> _eintraege;
  std::unordered_map<int, int> _nachNummer;  // entries by object number
  std::unordered_map<int, Faden> _faeden;    // by the entry on which they hang
  Seitenlesung _aus;
};

}  // namespace

Seitenlesung seiteLesen(const PdfObjekte& roh, const PdfWert& seite, Feldleser& felder) {
  const PdfWert annotationen = roh.array(seite["/Annots"]);
  if (annotationen.size() == 0) return {};
  return Seitenleser(roh, seite).lesen(annotationen, felder);
}

AnmerkungPtr eigeneDatenLesen(const std::string& json) {
  constexpr size_t laengste = 16'777'216;  // UTF-16 units
  if (json.empty() || (json.size() > laengste && utf16Laenge(json) > laengste)) return nullptr;
  const std::optional<Json> form = jsonLesen(json);
  if (!form || !form->is_object()) return nullptr;
  try {
    AnmerkungPtr a = Anmerkung::fromJson(*form);
    return sinnvoll(*a) ? a : nullptr;
  } catch (const FormatFehler&) {
    return nullptr;
  }
}

std::optional<Bytes> eingebetteteDatei(const PdfObjekte& roh, const PdfWert& angabe) {
  const PdfWert dateien = roh.wert(angabe, "/EF");
  for (const char* schluessel : {"/UF", "/F", "/Unix", "/Mac", "/DOS"}) {
    const PdfWert strom = roh.wert(dateien, schluessel);
    if (strom.istStrom()) return roh.stromDaten(strom, groessteDatei);
  }
  return {};
}

}  // namespace ostrel
