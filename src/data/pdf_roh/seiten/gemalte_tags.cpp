#include "data/pdf_roh/seiten/gemalte_tags.h"

#include <map>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "grund/text.h"

namespace ostrel {

namespace {

struct Bild {
  int annotation = 0, tag = 0;
};

class Taggen {
 public:
  Taggen(PdfRoh& roh, int seite) : _roh(roh), _seite(seite), _wurzel(roh.katalog()["/StructTreeRoot"].verweis()) {
    const PdfWert wurzel = roh.objekt(_wurzel);
    for (const auto& [n, tags] : baumEintraege(roh, wurzel["/ParentTree"], "/Nums"))
      if (const auto nummer = roh.aufloesen(n).ganz()) _eltern.emplace(*nummer, tags);
    _naechste =
        std::max(roh.wert(wurzel, "/ParentTreeNextKey").ganz(0), _eltern.empty() ? 0 : _eltern.rbegin()->first + 1);
  }

  void taggen(const std::unordered_set<int>& gemalt) {
    for (const int a : gemalt) bildMerken(a);
    if (_bilder.empty()) return;
    const PdfWert objekte = _roh.dict(_roh.dict(_roh.geerbt(_roh.objekt(_seite), "/Resources"))["/XObject"]);
    bool da = false;
    for (const auto& [name, form] : objekte.eintraege())
      if (name.starts_with("/FFT") && form.istVerweis()) da = formTaggen(form.verweis()) || da;
    if (!da) return;
    std::vector<PdfWert> nummern;
    for (const auto& [n, tags] : _eltern) nummern.insert(nummern.end(), {PdfWert(n), tags});
    PdfWert wurzel = _roh.objekt(_wurzel);
    wurzel.setzen("/ParentTree",
                  PdfWert::verweis(_roh.neu(PdfWert::dict({{"/Nums", PdfWert::liste(std::move(nummern))}}))));
    wurzel.setzen("/ParentTreeNextKey", _naechste);
    _roh.setzen(_wurzel, std::move(wurzel));
  }

 private:
  void bildMerken(int annotation) {
    const PdfWert a = _roh.objekt(annotation);
    if (!a["/Subtype"].istName("/Widget")) return;  // comments are not part of what the document says
    const auto tag = _eltern.find(_roh.wert(a, "/StructParent").ganz(-1));
    PdfWert bild = _roh.dict(a["/AP"])["/N"];
    if (const PdfWert staende = _roh.aufloesen(bild); staende.istDict()) bild = staende[a["/AS"].name()];
    if (tag != _eltern.end() && tag->second.istVerweis() && bild.istVerweis())
      _bilder[bild.verweis()] = {annotation, tag->second.verweis()};
  }

  bool formTaggen(int form) {
    PdfWert strom = _roh.objekt(form);
    const auto daten = _roh.stromDaten(strom);
    if (!daten) return false;
    std::string inhalt(daten->text());
    std::vector<PdfWert> tags;
    for (const auto& [name, bild] : _roh.dict(_roh.dict(strom["/Resources"])["/XObject"]).eintraege()) {
      const auto b = _bilder.find(bild.verweis());
      const std::string malen = name + " Do";
      if (b == _bilder.end() || inhalt.find(malen) == std::string::npos) continue;
      const std::string nummer = std::to_string(tags.size());
      inhalt = ersetzt(inhalt, malen, "/Span <</MCID " + nummer + ">> BDC " + malen + " EMC");
      inhaltEintragen(b->second, form, int(tags.size()));
      tags.push_back(PdfWert::verweis(b->second.tag));
    }
    if (tags.empty()) return false;
    PdfWert dict = strom.stromDict();
    for (const char* k : {"/Filter", "/DecodeParms"}) dict.entfernen(k);
    dict.setzen("/StructParents", _naechste);
    _eltern[_naechste++] = PdfWert::liste(std::move(tags));
    _roh.setzen(form, PdfWert::strom(std::move(dict), Bytes(std::move(inhalt))));
    return true;
  }

  void inhaltEintragen(const Bild& b, int form, int nummer) {
    const PdfWert k = _roh.objekt(b.tag)["/K"], liste = _roh.array(k);
    std::vector<PdfWert> kinder = liste.istListe() ? liste.liste() : std::vector{k};
    for (PdfWert& kind : kinder)
      if (_roh.dict(kind)["/Obj"].verweis() == b.annotation)
        kind = PdfWert::dict({{"/Type", PdfWert::name("/MCR")},
                              {"/Pg", PdfWert::verweis(_seite)},
                              {"/Stm", PdfWert::verweis(form)},
                              {"/MCID", nummer}});
    _roh.setzen(b.tag, "/K", PdfWert::liste(std::move(kinder)));
  }

  PdfRoh& _roh;
  const int _seite, _wurzel;
  std::map<int64_t, PdfWert> _eltern;
  int64_t _naechste = 0;
  std::map<int, Bild> _bilder;  // by what was painted
};

}  // namespace

void gemaltesTaggen(PdfRoh& roh, int seite, const std::unordered_set<int>& gemalt) {
  if (!gemalt.empty() && roh.katalog()["/StructTreeRoot"].istVerweis()) Taggen(roh, seite).taggen(gemalt);
}

}  // namespace ostrel
