/*
 * Keeps one card per comment number, made on first request, and carries what is typed in it to the
 * document through beiText and beiAntwort. karte() fills the text field and listens to the focus
 * of both fields; losing it with no layer open leads to textUebernehmen() or antwortUebernehmen(),
 * and uebernehmen() runs both for every card. angleichen() brings the cards in line with a new
 * list of entries. The callbacks may change _karten, so cards are looked up again by number after
 * them.
 */
#include "widgets/kommentare/kommentar_karten.h"

#include <algorithm>

#include "data/modell/anmerkungen/link_ziel.h"
#include "grund/schleife.h"
#include "grund/text.h"
#include "oberflaeche/navigator.h"

namespace ostrel {

KommentarKarten::Karte& KommentarKarten::karte(const KommentarEintrag& e) {
  const auto [it, neu] = _karten.try_emplace(e.nr);
  it->second.kommentar = e;
  Karte& k = it->second.karte;
  if (!neu) return k;
  k.gezeigt = e.text;
  k.text.setzen(e.text);
  // A menu or dialog over the page only borrows the keyboard.
  const auto beiVerlassen = [&](const FokusGriff& griff, void (KommentarKarten::*f)(int)) {
    // The listener holds the card's number and a weak pointer, so it neither keeps this object
    // alive nor relies on a reference to the card.
    griff.hoeren([ich = weak_from_this(), nr = e.nr, f](bool hat) {
      const auto selbst = ich.lock();
      if (!selbst) return;
      if (hat) return selbst->betreten(nr);
      if (!ebeneOffen()) (selbst.get()->*f)(nr);
    });
  };
  beiVerlassen(k.textFokus, &KommentarKarten::textUebernehmen);
  beiVerlassen(k.antwortFokus, &KommentarKarten::antwortUebernehmen);
  return k;
}

bool KommentarKarten::inArbeit(int nr) const {
  const auto it = _karten.find(nr);
  if (it == _karten.end()) return false;
  const Karte& k = it->second.karte;
  return k.antwortOffen || k.getippt() || k.textFokus.hat();
}

void KommentarKarten::angleichen(const std::vector<KommentarEintrag>& eintraege) {
  std::map<int, Platz> da;
  for (const KommentarEintrag& e : eintraege) {
    // Taking the map node out and putting it back leaves the card at its address. Cards whose
    // number is not in the list stay behind in _karten and go with it.
    auto alt = _karten.extract(e.nr);
    if (!alt) continue;
    Karte& k = alt.mapped().karte;
    alt.mapped().kommentar = e;
    if (k.gezeigt != e.text) {
      // getippt() compares with the old stored text, so gezeigt may change only after it.
      if (!k.getippt()) k.text.setzen(e.text);
      k.gezeigt = e.text;
    }
    da.insert(std::move(alt));
  }
  _karten = std::move(da);
}

void KommentarKarten::betreten(int nr) {
  const auto it = _karten.find(nr);
  if (std::exchange(_betreten, nr) != nr && it != _karten.end() && beiBetreten) beiBetreten(it->second.kommentar);
}

void KommentarKarten::textUebernehmen(int nr) {
  const auto it = _karten.find(nr);
  if (it == _karten.end()) return;
  Karte& k = it->second.karte;
  const std::string text = ohneLeerraumAmEnde(k.text.text());
  // Trailing space alone is no change: "neu " against a stored "neu" is not sent.
  if (!k.getippt() || text == ohneLeerraumAmEnde(k.gezeigt)) return;
  const Kommentar kommentar = it->second.kommentar;
  if (kommentar.eigene && !textAusEingabe(*kommentar.eigene, gemeint(*kommentar.eigene, text))) {
    k.text.setzen(std::string(k.gezeigt));
    beiText(kommentar, text);  // tells why
    return;
  }
  const std::string vorher = std::exchange(k.gezeigt, k.text.text());  // or the change would look like another's
  if (beiText(kommentar, text)) return;
  // Refused: the old stored text comes back, so getippt() is true again and a later call tries
  // once more.
  if (const auto noch = _karten.find(nr); noch != _karten.end()) noch->second.karte.gezeigt = vorher;
}

void KommentarKarten::antwortOeffnen(int nr) {
  const auto it = _karten.find(nr);
  if (it == _karten.end()) return;
  it->second.karte.antwortOffen = true;
  neu();
  it->second.karte.antwortFokus.nehmen();
}

void KommentarKarten::antwortUebernehmen(int nr) {
  const auto it = _karten.find(nr);
  if (it == _karten.end() || !it->second.karte.antwortOffen) return;
  Karte& k = it->second.karte;
  const std::string text = getrimmt(k.antwort.text());
  const Kommentar kommentar = it->second.kommentar;
  // An empty answer just closes its field, without asking beiAntwort.
  if (!text.empty() && !beiAntwort(kommentar, text)) return;
  if (const auto noch = _karten.find(nr); noch != _karten.end()) {
    noch->second.karte.antwortOffen = false;
    noch->second.karte.antwort.setzen("");
  }
  neu();
}

void KommentarKarten::uebernehmen() {
  std::vector<int> nummern;
  for (const auto& k : _karten) nummern.push_back(k.first);
  for (const int nr : nummern) {
    textUebernehmen(nr);
    antwortUebernehmen(nr);
  }
}

void KommentarKarten::festhalten() {
  const auto tippt = std::ranges::find_if(_karten, [](const auto& k) { return k.second.karte.antwortFokus.hat(); });
  // Noted before uebernehmen(), which closes the answer field.
  const int nr = tippt == _karten.end() ? -1 : tippt->first;
  uebernehmen();
  if (nr >= 0) antwortOeffnen(nr);
}

}  // namespace ostrel
