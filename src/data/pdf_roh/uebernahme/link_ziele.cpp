// Links of the opened documents lead to the pages that show their targets now.
#include <algorithm>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_stuecke.h"
#include "data/pdf_roh/datei/pdf_ziele.h"
#include "data/pdf_roh/uebernahme/seiten_karte.h"

namespace ostrel {

namespace {

bool vonOstrel(const PdfStuecke& annotation) {
  return std::ranges::any_of(annotation.liste, [](const auto& s) { return s.schluessel.starts_with("/Ostrel"); });
}

struct Link {
  Ort ort;
  int seite;                  // of the source, from 1
  std::vector<PdfWert> rest;  // how it shows there
};

class Quelle {
 public:
  explicit Quelle(const PdfDatei& datei) : _datei(datei), _seiten(datei.seitenNummern()), _ziele(datei) {
    for (size_t i = 0; i < _seiten.size(); ++i) _nummern.try_emplace(_seiten[i], int(i) + 1);
  }

  // Leaves out links that name no page of this source, have no usable rectangle or belong to the
  // editor; a page number outside the source gives no links.
  std::vector<Link> links(int seite) {
    std::vector<Link> links;
    if (seite < 1 || seite > int(_seiten.size())) return links;
    const PdfWert annotationen = _datei.array(_datei.objekt(_seiten[size_t(seite - 1)])["/Annots"]);
    for (const PdfWert& a : annotationen.liste()) {
      _datei.stuecke(a, _link);
      // The editor's own links know their pages themselves.
      if (!_datei.istName(_link, "/Subtype", "/Link") || vonOstrel(_link)) continue;
      const std::optional<Ort> ort = ortVon(_datei, _datei.wert(_link, "/Rect"));
      const PdfWert ziel = _ziele.ausgeschrieben(pdfZielVon(_datei, _link));
      const int zielSeite = seitennummer(ziel[0]);
      if (!ort || zielSeite == 0) continue;
      Link l{*ort, zielSeite, {}};
      // References count only in the source, so the values are resolved before they leave it.
      for (size_t i = 1; i < ziel.size(); ++i) l.rest.push_back(_datei.aufloesen(ziel[i]));
      links.push_back(std::move(l));
    }
    return links;
  }

 private:
  // Some files count the pages instead of naming them. 0: no page.
  int seitennummer(const PdfWert& wert) const {
    // Such an index starts at 0: in a file of 5 pages, 4 is page 5 and 5 is none.
    if (const std::optional<int64_t> index = wert.ganz())
      return *index >= 0 && *index < int64_t(_seiten.size()) ? int(*index) + 1 : 0;
    const auto nummer = _nummern.find(wert.verweis());
    return nummer == _nummern.end() ? 0 : nummer->second;
  }

  const PdfDatei& _datei;
  const std::vector<int> _seiten;
  std::unordered_map<int, int> _nummern;  // by page object
  PdfZiele _ziele;
  PdfStuecke _link;  // the last one read
};

// The new file's pages by what they show: versions of one page have the same number, whichever source they are in.
class Seitenorte {
 public:
  // Pages marked as targets and mere copies are kept apart; in both maps the first page with a
  // number wins.
  Seitenorte(const std::vector<int>& objekte, const SeitenHerkuenfte& seiten, const SeitenKennungen& kennungen)
      : _kennungen(kennungen) {
    for (size_t i = 0; i < seiten.size(); ++i)
      if (seiten[i])
        (seiten[i]->ziel ? _orte : _kopien).try_emplace(kennung(seiten[i]->quelle, seiten[i]->seite), objekte[i]);
  }

  int64_t kennung(int quelle, int seite) const {
    // Pages without a number get a negative one made of source and page, so page 12 of source 3 is
    // -3000012.
    const auto k = _kennungen.nachQuelle.find(quelle);
    return k == _kennungen.nachQuelle.end() || seite > int(k->second.size()) ? -(int64_t{quelle} * 1'000'000 + seite)
                                                                  : k->second[size_t(seite - 1)];
  }
  int objekt(int64_t kennung, bool auchKopien) const {
    if (const auto ort = _orte.find(kennung); ort != _orte.end()) return ort->second;
    const auto kopie = auchKopien ? _kopien.find(kennung) : _kopien.end();
    return kopie == _kopien.end() ? 0 : kopie->second;
  }
  void merken(int64_t kennung, int objekt) { _orte[kennung] = objekt; }

 private:
  const SeitenKennungen& _kennungen;
  std::unordered_map<int64_t, int> _orte, _kopien;
};

// Empty pages at the end.
void anfuegen(PdfRoh& roh, const std::vector<int>& neue) {
  // The numbers were reserved before, and links refer to them already. Hung directly under the
  // root of the page tree, behind its other children, the pages come last, in the order of the
  // list.
  if (neue.empty()) return;
  const int baum = roh.katalog()["/Pages"].verweis();
  PdfWert seiten = roh.objekt(baum);
  std::vector<PdfWert> kinder = roh.array(seiten["/Kids"]).liste();
  for (const int n : neue) {
    roh.setzen(n, PdfWert::aus("<< /Type /Page /Parent " + std::to_string(baum) + " 0 R /MediaBox [0 0 10 10] >>"));
    kinder.push_back(PdfWert::verweis(n));
  }
  seiten.setzen("/Kids", PdfWert::liste(std::move(kinder)));
  seiten.setzen("/Count", roh.wert(seiten, "/Count").ganz().value_or(0) + int64_t(neue.size()));
  roh.setzen(baum, std::move(seiten));
}

}  // namespace

void linkZieleUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen,
                          const SeitenKennungen& kennungen, std::vector<int64_t>* platzhalter) {
  const std::vector<int> nummern = roh.seitenNummern();
  if (nummern.size() != seiten.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
  Seitenorte orte(nummern, seiten, kennungen);
  std::map<int, Quelle> gelesen;
  std::vector<int> leereSeiten;
  PdfStuecke neu;

  // The page object that it names now. None: it leads out of the file, or starts something.
  const auto jetzigesZiel = [&](const PdfStuecke& link) -> std::optional<int> {
    // A link without /Dest whose action is anything but /GoTo is left alone. One with neither
    // entry goes on, so that it can get its target back.
    const PdfWert aktion = roh.dict(roh.wert(link, "/A"));
    if (link["/Dest"].empty() && !aktion.istNull() && !aktion["/S"].istName("/GoTo")) return std::nullopt;
    PdfWert ziel = pdfZielVon(roh, link);
    // A named destination may be a dictionary with the array in its /D.
    if (ziel.istDict()) ziel = roh.wert(ziel, "/D");
    return ziel[0].verweis();
  };
  const auto objektFuer = [&](int64_t kennung) {
    // With placeholders a mere copy does not count as the page; the number goes to the caller
    // instead.
    int objekt = orte.objekt(kennung, !platzhalter);
    if (objekt == 0 && platzhalter) {
      objekt = leereSeiten.emplace_back(roh.neu());
      // Remembered, so that the next link to this page gets the same empty one and the number is
      // reported once.
      orte.merken(kennung, objekt);
      platzhalter->push_back(kennung);
    }
    return objekt;
  };

  const auto verlegung = [&](int quelle, int seite) {
    const auto hier = kennungen.verlegt.find(quelle);
    if (hier == kennungen.verlegt.end()) return Verlegung();
    const auto v = hier->second.find(seite - 1);
    return v == hier->second.end() ? Verlegung() : v->second;
  };
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto datei = seiten[i] ? quellen.find(seiten[i]->quelle) : quellen.end();
    if (datei == quellen.end()) continue;
    // The reader of a source is kept, however many of its pages are in the new file.
    const std::vector<Link> links =
        gelesen.try_emplace(datei->first, *datei->second).first->second.links(seiten[i]->seite);
    if (links.empty()) continue;

    Anmerkungsorte neue(roh, nummern[i]);
    for (const Link& link : links) {
      // Takes the annotation even if it is then left as it is; another link at the same place gets
      // the next one.
      const int nummer = neue.nehmen("/Link", link.ort);
      if (nummer == 0) continue;
      roh.stuecke(PdfWert::verweis(nummer), neu);
      const std::optional<int> bisher = vonOstrel(neu) ? std::nullopt : jetzigesZiel(neu);
      if (!bisher) continue;
      // Places count as on the page as it was at first, until it is known which sheet shows them.
      std::vector<PdfWert> ziel = link.rest;
      // Undoes the new size that the target page has in its source. With factor 0.5 and dx 10, x =
      // 60 goes back to (60 - 10) / 0.5 = 100.
      const Verlegung hin = verlegung(datei->first, link.seite);
      zielVerlegen(ziel, hin.zurueck());
      const Seitenteil teil = kennungen.teile.bei(orte.kennung(datei->first, link.seite), zielort(ziel));
      // PDFium leads links to any copy of their page that it put there together with them.
      const int zielSeite = objektFuer(teil.kennung);
      // The list is asked because an earlier link may have made the empty page.
      const bool wartet = std::ranges::find(leereSeiten, zielSeite) != leereSeiten.end();
      const Verlegung her = wartet ? Verlegung() : teil.verlegung;
      // Nothing to write when the page is right already and the place would move back to where it
      // was.
      if (zielSeite == 0 || (zielSeite == *bisher && hin == her)) continue;
      zielVerlegen(ziel, her);
      ziel.insert(ziel.begin(), PdfWert::verweis(zielSeite));
      PdfWert eintrag = PdfWert::dict();
      PdfWert aktion = roh.dict(roh.wert(neu, "/A"));
      // The action stays, with its other entries; only its /D changes.
      if (aktion["/S"].istName("/GoTo")) {
        aktion.setzen("/D", PdfWert::liste(std::move(ziel)));
        eintrag.setzen("/A", std::move(aktion));
      } else {
        eintrag.setzen("/Dest", PdfWert::liste(std::move(ziel)));
      }
      std::string text = "<<";
      // The other entries are taken over as they are written; substr(2) below cuts the opening
      // brackets of the new entry, since the text has opened the dictionary already.
      for (const PdfStueck& s : neu.liste) {
        if (s.schluessel != "/A" && s.schluessel != "/Dest") (((text += ' ') += s.schluessel) += ' ') += s.wert;
      }
      roh.textSetzen(nummer, text + pdfWertText(eintrag).substr(2));
    }
  }
  // Comes last, as only now all the reserved numbers are known.
  anfuegen(roh, leereSeiten);
}

}  // namespace ostrel
