// Lazy lists: rows exist while they are near the visible part.
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/rollwerk.h"

namespace ostrel {
namespace {

// Builds rows from their index as they come near the visible part. `anwenden` carries heights over
// to the new rows and sums them into positions, `nachbauen` builds the children, `anordnen`
// measures and places them, and `pruefen`, after a layout or a scroll, asks for another build when
// the reserve runs low. The children are the rows in `_nr`, then the resting rows, then the bar,
// and the loops over them rely on that order. Nothing is built before the first layout has set
// `_quer`.
constexpr double vorrat = 300;  // pixels built before and after the visible part
constexpr size_t ruhende = 50;  // rows with a key that live on, hidden, after they scrolled away

class ListenElement : public ElementMit<ListenElement, ListenArt>, public Rollend, public Sichtfenster {
 public:
  ListenElement() {
    _werk.gerollt = [this] { pruefen(); };
    _werk.zeile = [this](int i, bool gleitend) { zeileZeigen(i, gleitend, 3); };
  }

  bool eigeneKinder() const override { return true; }
  bool schneidet() const override { return true; }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  Rollwerk& rollwerk() override { return _werk; }
  void ende() override { _werk.loesen(); }

  void anwenden(const ListenArt* alt) override {
    _werk.quer = art().waagrecht;
    _werk.verbinden(art().steuerung);
    // `gesten` fixes the axis from `quer` when it is called, so `quer` is set first.
    if (!alt) _zeiger = _werk.gesten();
    uebernehmen();
    neuOrdnen();
  }

  Masse messen(bool breite, int) override {
    // Along the scrolling axis the whole length is wanted but nothing demanded; across it, the
    // largest built row counts, resting ones do not.
    if (breite == art().waagrecht) return {0, int(std::ceil(gesamt()))};
    Masse m;
    for (size_t i = 0; i < _nr.size() && i + 1 < kinder.size(); ++i)
      m.nat = std::max(m.nat, mass(*kinder[i], breite, -1).nat);
    return {0, m.nat};
  }

  void nachbauen() override {
    if (_quer < 0) return;  // the first layout tells how much is visible
    const auto [von, bis] = sichtbare(vorrat);
    _von = von, _bis = bis;
    const auto behalten = behaltene();
    // Kept rows outside the window go before or after it, so the order stays that of the rows.
    // With a window from 10 up to 20 and rows 3 and 25 kept: 3, 10 to 19, 25.
    _nr.clear();
    for (const int i : behalten)
      if (i < von) _nr.push_back(i);
    for (int i = von; i < bis; ++i) _nr.push_back(i);
    for (const int i : behalten)
      if (i >= bis) _nr.push_back(i);
    const auto vorher = std::exchange(_gebaut, {});
    Kinder k;
    for (const int i : _nr) {
      Knoten zeile = art().bauer(i);
      if (!zeile) zeile = Abstand();
      // A row without a key of its own gets one from its name, so it can be known again wherever
      // it stands among the children.
      if (zeile.schluessel().empty()) zeile = std::move(zeile).als("#" + name(i));
      _gebaut.push_back({name(i), zeile});
      k.push_back(std::move(zeile));
    }
    ruhenLassen(vorher);
    for (const Zeile& z : _ruhende) k.push_back(z.knoten);
    k.push_back(Rollbalken(art().waagrecht).als("rollbalken"));
    kinderAbgleichen(k);
    for (size_t c = 0; c + 1 < kinder.size(); ++c) Abgleich::ruhen(*kinder[c], c >= _nr.size());
    gtk_widget_queue_allocate(w);
  }

  void anordnen(int b, int h) override {
    const int quer = art().waagrecht ? h : b;
    if (quer != _quer) {
      _quer = quer;
      schmutzig();
    }
    const double sicht = art().waagrecht ? b : h;
    messenJetzt();
    _werk.masse(gesamt(), sicht);
    const double versatz = std::round(_werk.versatz());
    for (size_t c = 0; c < _nr.size() && c + 1 < kinder.size(); ++c) {
      const auto i = size_t(_nr[c]);
      if (i >= _laenge.size()) continue;
      // Both edges are rounded and the size is their difference, so neighbours meet without gap or
      // overlap: two rows of 20.4 from 0 become 0 to 20 and 20 to 41.
      const int von = int(std::lround(_ort[i])), bis = int(std::lround(_ort[i + 1]));
      const int ort = von - int(versatz);
      if (art().waagrecht) {
        legen(*kinder[c], ort, 0, bis - von, h);
      } else {
        legen(*kinder[c], 0, ort, b, bis - von);
      }
    }
    if (!kinder.empty()) balkenLegen(*kinder.back(), art().waagrecht, b, h);
    pruefen();
  }

  void zeigen(Element& e) override {
    const Punkt p = imFenster(e.w), hier = imFenster(w);
    const double ort = _werk.versatz() + (art().waagrecht ? p.x - hier.x : p.y - hier.y);
    const double lang = art().waagrecht ? gtk_widget_get_allocated_width(e.w) : gtk_widget_get_allocated_height(e.w);
    _werk.zeigen(ort, ort + std::min(lang, _werk.sichtbar()));
  }

 private:
  struct Zeile {
    std::string name;
    Knoten knoten;
  };

  // Rows that were built and are out of sight now keep their state, the latest ones. The same node is not built again.
  void ruhenLassen(const std::vector<Zeile>& vorher) {
    if (_namen.empty()) return _ruhende.clear();
    _ruhende.insert(_ruhende.end(), vorher.begin(), vorher.end());
    std::unordered_set<std::string_view> da;
    for (const Zeile& z : _gebaut) da.insert(z.name), da.insert(z.knoten.schluessel());
    // What goes: rows that are built again, rows that have left the list, and rows that would
    // bring a node key twice among the children.
    std::erase_if(_ruhende, [&](const Zeile& z) {
      return da.count(z.name) || !_stellen.count(z.name) || !da.insert(z.knoten.schluessel()).second;
    });
    if (_ruhende.size() > ruhende) _ruhende.erase(_ruhende.begin(), _ruhende.end() - ruhende);
  }

  double gesamt() const { return _ort.empty() ? art().oben + art().unten : _ort.back() + art().unten; }
  std::string name(int i) const { return _namen.empty() ? std::to_string(i) : _namen[size_t(i)]; }

  // New rows take the heights of their keys, and the first visible row stays where it is.
  void uebernehmen() {
    const auto n = size_t(std::max(0, art().anzahl));
    const double versatz = _werk.versatz();
    int anker = _laenge.empty() ? -1 : zeileBei(versatz);
    const double altLaenge = anker < 0 ? 0 : _laenge[size_t(anker)],
                 rest = anker < 0 ? 0 : versatz - _ort[size_t(anker)];
    if (art().schluessel) {
      anker = umbenennen(n, anker);
    } else {
      _laenge.resize(n, art().schaetzung);
    }
    if (art().hoehe)
      for (size_t i = 0; i < n; ++i) _laenge[i] = art().hoehe(int(i));
    summen();
    // At the very top nothing is held in place, so rows added in front come into view.
    if (anker < 0 || size_t(anker) >= n || versatz <= 0) return;
    // When rows only grow, as by zooming, the same part of the row stays at the edge.
    const double neu = _laenge[size_t(anker)];
    // A row at 100 and 40 high, seen from offset 110, has 10 hidden; grown to 80 it hides 20, so
    // the offset moves on by 10.
    _werk.verschieben(_ort[size_t(anker)] + (neu == altLaenge ? rest : rest / std::max(1.0, altLaenge) * neu) -
                      versatz);
  }

  // Answers the new place of the row `anker`.
  int umbenennen(size_t n, int anker) {
    std::vector<std::string> namen(n);
    for (size_t i = 0; i < n; ++i) namen[i] = art().schluessel(int(i));
    if (namen == _namen) return anker;
    std::vector<double> laengen(n, art().schaetzung);
    std::unordered_map<std::string, int> stellen;
    for (size_t i = 0; i < n; ++i) {
      const auto alt = _stellen.find(namen[i]);
      if (alt != _stellen.end()) laengen[i] = _laenge[size_t(alt->second)];
      stellen.emplace(namen[i], int(i));
    }
    if (anker >= 0 && !_namen.empty()) {
      // If the key is gone, the old index stays as the anchor; the caller checks it against the
      // new count.
      const auto neu = stellen.find(_namen[size_t(anker)]);
      if (neu != stellen.end()) anker = neu->second;
    }
    _namen = std::move(namen);
    _laenge = std::move(laengen);
    _stellen = std::move(stellen);
    return anker;
  }

  void summen() {
    // One entry more than there are rows: `oben` 8 and heights 20 and 30 give 8, 28, 58, the last
    // being where the rows end.
    _ort.resize(_laenge.size() + 1);
    _ort[0] = art().oben;
    for (size_t i = 0; i < _laenge.size(); ++i) _ort[i + 1] = _ort[i] + _laenge[i];
  }

  int zeileBei(double ort) const {
    // The last row that starts at or before `ort`: with 8, 28, 58, both 28 and 40 give row 1.
    // Places outside are clamped to the first or last row.
    const auto it = std::upper_bound(_ort.begin(), _ort.end(), ort);
    return std::clamp(int(it - _ort.begin()) - 1, 0, std::max(0, int(_laenge.size()) - 1));
  }

  std::pair<int, int> sichtbare(double mehr) const {
    const int n = int(_laenge.size());
    if (n == 0) return {0, 0};
    const double von = _werk.versatz() - mehr, bis = _werk.versatz() + std::max(_werk.sichtbar(), 1.0) + mehr;
    const auto ende = std::lower_bound(_ort.begin(), _ort.end(), bis) - _ort.begin();
    return {zeileBei(von), std::clamp(int(ende), 0, n)};
  }

  void messenJetzt() {
    if (art().hoehe) return;
    const int anker = _laenge.empty() ? 0 : zeileBei(_werk.versatz());
    double ueber = 0;
    bool anders = false;
    for (size_t c = 0; c < _nr.size() && c + 1 < kinder.size(); ++c) {
      const auto i = size_t(_nr[c]);
      if (i >= _laenge.size()) continue;
      const double neu = mass(*kinder[c], art().waagrecht, art().waagrecht ? -1 : _quer).nat;
      if (neu == _laenge[i]) continue;
      // Rows above the first visible one push it by their change, so the offset follows: estimated
      // 40 and measured 52 means 12 further down.
      if (_nr[c] < anker) ueber += neu - _laenge[i];
      _laenge[i] = neu;
      anders = true;
    }
    if (!anders) return;
    summen();
    _werk.verschieben(ueber);
  }

  void pruefen() {
    // Two limits keep builds rare: one is due when less than 100 pixels of reserve are left, or
    // when built rows lie more than 900 beyond the view. As a build makes 300, small scrolls need
    // none.
    const auto [von, bis] = sichtbare(vorrat / 3);
    const auto [v, b] = sichtbare(vorrat * 3);
    if (von < _von || bis > _bis || _von < v || _bis > b) schmutzig();
  }

  // Rows that must live on although they are out of sight: being edited, or with the focus inside.
  std::vector<int> behaltene() const {
    std::vector<int> aus;
    // Climbs to the child of this list that holds the focus, or ends at null if the focus lies
    // elsewhere.
    const Element* fokus = fokusElement();
    while (fokus && fokus->eltern != this) fokus = fokus->eltern;
    for (size_t c = 0; c + 1 < kinder.size() && c < _gebaut.size(); ++c) {
      if (!kinder[c]) continue;
      int nr = -1;
      if (_namen.empty()) {
        nr = std::stoi(_gebaut[c].name);
      } else if (const auto it = _stellen.find(_gebaut[c].name); it != _stellen.end()) {
        nr = it->second;
      }
      if (nr < 0 || nr >= art().anzahl) continue;
      if (kinder[c].get() == fokus || (art().behalten && art().behalten(nr))) aus.push_back(nr);
    }
    std::sort(aus.begin(), aus.end());
    return aus;
  }

  void zeileZeigen(int i, bool gleitend, int versuche) {
    if (i < 0 || size_t(i) >= _laenge.size()) return;
    const double von = _ort[size_t(i)], bis = _ort[size_t(i) + 1], sicht = _werk.sichtbar();
    double ziel = _werk.versatz();
    if (bis > ziel + sicht) ziel = bis - sicht;
    // Checked after the end, so a row longer than the view shows its start.
    if (von < ziel) ziel = von;
    if (i == 0) ziel = 0;
    if (ziel == _werk.versatz()) return;
    if (gleitend && art().steuerung) return art().steuerung->gleiten(ziel);
    _werk.rollen(ziel);
    if (versuche == 0 || art().hoehe) return;
    // Its height was perhaps only an estimate: look again when it is there.
    nachBild([ich = ich(), i, versuche, this] {
      if (const auto p = ich.lock(); p && *p) zeileZeigen(i, false, versuche - 1);
    });
  }

  Rollwerk _werk{*this};
  ZeigerArt _zeiger;
  std::vector<std::string> _namen;                // by row; empty: rows are known by their index
  std::unordered_map<std::string, int> _stellen;  // name → row
  std::vector<double> _laenge, _ort;
  std::vector<int> _nr;         // the row of each child
  std::vector<Zeile> _gebaut;   // and its name and node
  std::vector<Zeile> _ruhende;  // the children after these, the latest last
  // `_quer` is -1 until the first layout; `_von` and `_bis` are the window of the last build,
  // without the kept rows outside it.
  int _von = 0, _bis = 0, _quer = -1;
};

}  // namespace

Knoten Liste(ListenArt art) { return knoten<ListenElement>(std::move(art)).voll(); }

}  // namespace ostrel
