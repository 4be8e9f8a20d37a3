// What an update takes out of a file stays readable in its old bytes. This finds them.
#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

namespace {

// What a field says, or is to say again.
bool istAntwort(std::string_view schluessel) {
  return schluessel == "/V" || schluessel == "/DV" || schluessel == "/AS";
}

// Dates are none. What a check box says is a name.
bool istText(const PdfWert& w, std::string_view schluessel) {
  if (w.istZeichenkette()) return !w.bytes().empty() && !w.bytes().starts_with("D:");
  return w.istName() && istAntwort(schluessel) && !w.istName("/Off");
}

bool hatText(const PdfWert& w, std::string_view schluessel = {}) {
  return istText(w, schluessel) || std::ranges::any_of(w.liste(), [](const PdfWert& kind) { return hatText(kind); }) ||
         std::ranges::any_of(w.eintraege(), [](const auto& e) { return hatText(e.second, e.first); });
}

// The photo of a field hangs on the field's picture.
bool zeigtBild(const PdfDatei& datei, const PdfWert& w) {
  if (!w.istStrom()) return false;
  const PdfWert dict = w.stromDict();
  return datei.wert(dict, "/Subtype").istName("/Image") ||
         !datei.dict(datei.dict(dict["/Resources"])["/XObject"]).eintraege().empty();
}

struct Gehalt {
  std::set<std::string> texte{};
  std::set<int> verweise{};

  void lesen(const PdfWert& w, std::string_view schluessel = {}) {
    if (w.istVerweis()) verweise.insert(w.verweis());
    // An earlier answer is one also where the field still offers it, or a reset brings it back.
    if (istText(w, schluessel))
      texte.insert((istAntwort(schluessel) ? std::string(schluessel) : "") + (w.istName() ? w.name() : w.text()));
    for (const PdfWert& kind : w.liste()) lesen(kind, istAntwort(schluessel) ? schluessel : "");
    for (const auto& [k, kind] : w.eintraege()) lesen(kind, k);
  }
};

Gehalt gehalt(const PdfWert& wert) {
  Gehalt aus;
  aus.lesen(wert);
  return aus;
}

void bereicheLesen(const PdfDatei& datei, const PdfWert& w, std::vector<PdfRoh::Spanne>& aus) {
  const PdfWert b = datei.array(w["/ByteRange"]);
  for (size_t i = 0; i + 1 < b.size(); i += 2) {
    const auto von = size_t(std::max<int64_t>(b[i].ganz(0), 0));
    aus.emplace_back(von, von + size_t(std::max<int64_t>(b[i + 1].ganz(0), 0)));
  }
  for (const PdfWert& kind : w.liste()) bereicheLesen(datei, kind, aus);
  for (const auto& [k, kind] : w.eintraege()) bereicheLesen(datei, kind, aus);
}

// The bytes that signatures vouch for.
std::vector<PdfRoh::Spanne> signierteBereiche(const PdfDatei& datei) {
  std::vector<PdfRoh::Spanne> aus;
  for (const int n : datei.mitSchluessel("/ByteRange")) bereicheLesen(datei, datei.objekt(n), aus);
  for (auto& [von, bis] : aus) bis += datei.anfang();  // programs differ in whether they count what stands before
  return aus;
}

}  // namespace

// The file's own objects from which changes took text or pictures, and what hung on them alone: the pictures of fields,
// for one.
std::unordered_set<int> PdfRoh::ueberholteObjekte() const {
  std::unordered_set<int> weg;
  std::vector<int> offen;
  const int info = _datei->trailer()["/Info"].verweis();  // says who wrote the file, and when
  for (const auto& [n, neu] : _aenderungen) {
    const PdfWert alt = _datei->objekt(n);
    // What a damaged file had in its place is listed nowhere any more: nobody would find it when the text goes later.
    if (n != info && hatText(alt) &&
        (_datei->beschaedigt() || !std::ranges::includes(gehalt(neu.lesen()).texte, gehalt(alt).texte)))
      weg.insert(n);
  }
  for (const auto& [n, neu] : _aenderungen)
    std::ranges::set_difference(gehalt(_datei->objekt(n)).verweise, gehalt(neu.lesen()).verweise,
                                std::back_inserter(offen));
  const auto sagtEtwas = [&](int n) {  // a text can be an object of its own
    return hatText(_datei->objekt(n)) || zeigtBild(*_datei, _datei->objekt(n));
  };
  if (offen.empty() || (weg.empty() && std::ranges::none_of(offen, sagtEtwas))) return weg;
  const std::vector<bool> da = erreichbare(true);
  while (!offen.empty()) {
    const int n = offen.back();
    offen.pop_back();
    if (n <= 0 || n >= _datei->groesse() || da[size_t(n)] || !weg.insert(n).second) continue;
    std::ranges::copy(gehalt(_datei->objekt(n)).verweise, std::back_inserter(offen));
  }
  return weg;
}

// Other programs leave in earlier states what somebody has taken out there; our own saves blank it.
bool PdfRoh::bliebeLesbar() const {
  if (!_datei->mehrereStaende() || !signierteBereiche(*_datei).empty()) return false;
  const bool vonUns = _datei->wert(_datei->trailer()["/Info"], "/Producer").text() == "Ostrel PDF";
  return !vonUns || !ueberholteObjekte().empty();
}

PdfRoh::Ueberholtes PdfRoh::ueberholtes() const {
  Ueberholtes aus;
  const std::unordered_set<int> weg = ueberholteObjekte();
  if (weg.empty()) return aus;
  const std::vector<Spanne> signiert = signierteBereiche(*_datei);
  const auto leeren = [&](int n) {
    const std::optional<Spanne> hier = _datei->spanne(n);
    if (!hier || std::ranges::any_of(signiert,
                                     [&](const Spanne& s) { return s.first < hier->second && hier->first < s.second; }))
      return false;
    aus.spannen.push_back(*hier);
    return true;
  };
  std::map<int, std::vector<int>> stroeme;  // with what else stands in them
  for (const int n : weg)
    if (const int strom = _datei->gepackt(n).first)
      stroeme[strom];
    else
      leeren(n);
  if (!stroeme.empty())
    for (const int n : _datei->nummern())
      if (const auto s = stroeme.find(_datei->gepackt(n).first);
          s != stroeme.end() && !weg.contains(n) && !_aenderungen.contains(n))
        s->second.push_back(n);
  // What we cannot read others may: then the stream stays.
  const auto lesbar = [&](int n) { return !_datei->objekt(n).istNull() || _datei->text(n).text().starts_with("null"); };
  for (const auto& [strom, nachbarn] : stroeme) {
    if (!std::ranges::all_of(nachbarn, lesbar) || !leeren(strom)) continue;
    aus.frei.push_back(strom);
    std::ranges::copy_if(weg, std::back_inserter(aus.frei),
                         [&](int n) { return _datei->gepackt(n).first == strom && !_aenderungen.contains(n); });
    aus.nachbarn.insert(aus.nachbarn.end(), nachbarn.begin(), nachbarn.end());
  }
  std::ranges::sort(aus.spannen);
  return aus;
}

}  // namespace ostrel
