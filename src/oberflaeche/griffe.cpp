/*
 * Puts the handles into effect as thin shells around shared cores: copies of a handle point to the
 * same core, and the core points to the living element, if there is one. Calls go to that element;
 * without it they answer with nothing, or the core keeps the value, such as the text, the
 * selection or the place where scrolling starts. The text core also holds the undo history, in two
 * stacks of states that `vomFeld` fills and `schritt` moves between. What needs a finished layout
 * waits in `nachBild`.
 */
#include "oberflaeche/griffe.h"

#include <algorithm>

#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"

namespace ostrel {

// ---------------------------------------------------------------- Anker

Anker::Anker() : _kern(std::make_shared<AnkerKern>()) {}

// The carrier can be a state without a widget of its own, so `koerper` looks for the one below it.
// A widget on a page that is not shown is not mapped and counts as not there.
bool Anker::gezeigt() const {
  if (!_kern || !_kern->traeger) return false;
  GtkWidget* w = _kern->traeger->koerper().w;
  return w && gtk_widget_get_mapped(w);
}

std::optional<Rechteck> Anker::imFenster() const {
  if (!gezeigt()) return {};
  return imFensterGanz(_kern->traeger->koerper().w);
}

void Anker::zeigen() const {
  if (gezeigt()) inSicht(*_kern->traeger);
}

// ---------------------------------------------------------------- TextSteuerung

namespace {
constexpr size_t hoechstSchritte = 200;
}

// `_gemerkt` joins the changes of one turn into a single call. It is cleared before the listeners
// run, so that a change made by one of them is reported in the next turn. A text that is back at
// what was last reported calls nobody.
void TextKern::melden() {
  if (std::exchange(_gemerkt, true)) return;
  Schleife::instanz().spaeter([ich = weak_from_this()] {
    const auto k = ich.lock();
    if (!k) return;
    k->_gemerkt = false;
    if (k->text == k->_gemeldet) return;
    k->_gemeldet = k->text;
    k->hoerer.rufen();
  });
}

// A step is a word, as long as the cursor stays. Changes at the same moment are one step, too: some input methods take
// a word back and write it anew.
void TextKern::vomFeld(std::string neu, size_t v, size_t b) {
  // Only the cursor moved, so no step is made. Typing at the new place then fails the comparison
  // with `_getipptBis` and begins a step of its own.
  if (neu == text) {
    von = v, bis = b;
    return;
  }
  const double jetzt = Schleife::instanz().jetzt();
  // Bytes gained, and 0 for a shorter text, where the unsigned difference would wrap. "ab" to
  // "abc" with the cursor at 3 gives 1, a single character; an "ü" gives 2, which its first byte
  // announces too. A pasted "xy" also gives 2, but "x" announces 1.
  const size_t mehr = neu.size() - std::min(neu.size(), text.size());
  const bool einZeichen = mehr > 0 && v == b && v >= mehr && neu[v - 1] != ' ' && neu[v - 1] != '\n' &&
                          size_t(g_utf8_skip[static_cast<guchar>(neu[v - mehr])]) == mehr;  // pasted words are steps
  const bool weiter = einZeichen && _getipptBis == v - mehr && jetzt - _zuletzt < 1000;
  // Without a step to go back to, nothing can be continued. A continued step pushes nothing, so
  // undoing returns to the text before its first letter.
  const bool fortsetzung = !_vorher.empty() && (weiter || jetzt - _zuletzt < 1);
  if (!fortsetzung) {
    _vorher.push_back({text, von, bis});
    if (_vorher.size() > hoechstSchritte) _vorher.erase(_vorher.begin());
  }
  _getipptBis = einZeichen ? std::optional(v) : std::nullopt;
  _zuletzt = jetzt;
  _nachher.clear();
  text = std::move(neu);
  von = v, bis = b;
  melden();
}

void TextKern::setzen(std::string neu) {
  if (neu != text) beginnen(std::move(neu));
}

// Raises `fassung` even where the text stays the same. The cursor goes to the end: "abc" gives 3
// and 3.
void TextKern::beginnen(std::string neu) {
  ++fassung;
  _vorher.clear();
  _nachher.clear();
  const size_t n = neu.size();
  zeigen({std::move(neu), n, n});
}

void TextKern::zeigen(Stand s) {
  const std::string vorher = std::exchange(text, std::move(s.text));
  von = s.von, bis = s.bis;
  if (ziel) {
    ziel->textZeigen(vorher);
    ziel->auswahlZeigen(s.von, s.bis);
  }
  melden();
}

// The state shown now goes onto the opposite stack before the other one is taken, which makes each
// step reversible. The far past in `_zuletzt` keeps the next typed letter from joining an older
// step.
bool TextKern::schritt(bool zurueck) {
  auto& aus = zurueck ? _vorher : _nachher;
  auto& ein = zurueck ? _nachher : _vorher;
  if (aus.empty()) return false;
  ein.push_back({text, von, bis});
  auto s = std::move(aus.back());
  aus.pop_back();
  _zuletzt = -1e9;
  zeigen(std::move(s));
  return true;
}

TextSteuerung::TextSteuerung(std::string text) : _kern(std::make_shared<TextKern>()) {
  _kern->von = _kern->bis = text.size();
  _kern->text = std::move(text);
}
const std::string& TextSteuerung::text() const { return _kern->text; }
void TextSteuerung::setzen(std::string text) const { _kern->setzen(std::move(text)); }
void TextSteuerung::beginnen(std::string text) const { _kern->beginnen(std::move(text)); }
// Goes through `vomFeld` to follow the same rules for steps as typing: "XY!" over bytes 1 to 3 of
// "hello" gives "hXY!lo" with the cursor at 4. `vomFeld` does not write to the field, hence the
// two calls at the end.
void TextSteuerung::einfuegen(const std::string& text) const {
  const auto [von, bis] = auswahl();
  const std::string vorher = _kern->text;
  std::string neu = vorher;
  neu.replace(von, bis - von, text);
  _kern->vomFeld(std::move(neu), von + text.size(), von + text.size());
  if (!_kern->ziel) return;
  _kern->ziel->textZeigen(vorher);
  _kern->ziel->auswahlZeigen(_kern->von, _kern->bis);
}
// The core may hold the ends in reverse or beyond a text that became shorter: 7 and 2 in 5 bytes
// give 2 and 5.
std::pair<size_t, size_t> TextSteuerung::auswahl() const {
  const size_t n = _kern->text.size();
  return std::minmax(std::min(_kern->von, n), std::min(_kern->bis, n));
}
void TextSteuerung::auswaehlen(size_t von, size_t bis) const {
  const size_t n = _kern->text.size();
  _kern->von = std::min(von, n);
  _kern->bis = std::min(bis, n);
  if (_kern->ziel) _kern->ziel->auswahlZeigen(_kern->von, _kern->bis);
}
void TextSteuerung::allesAuswaehlen() const { auswaehlen(0, _kern->text.size()); }
std::optional<size_t> TextSteuerung::stelleBei(Punkt fenster) const {
  return _kern->ziel ? std::optional(_kern->ziel->stelleImFenster(fenster)) : std::nullopt;
}
bool TextSteuerung::rueckgaengig() const { return _kern->schritt(true); }
bool TextSteuerung::wiederholen() const { return _kern->schritt(false); }
int TextSteuerung::hoeren(std::function<void()> f) const { return _kern->hoerer.dazu(std::move(f)); }
void TextSteuerung::abmelden(int nr) const { _kern->hoerer.weg(nr); }

// ---------------------------------------------------------------- RollSteuerung

void RollKern::gleiten(double nach, int ms) {
  if (!ziel) {
    start = nach;
    return;
  }
  // From 100 to 300, t = 0.5 gives 200. The area may go while this runs, so each step looks for it
  // again.
  lauf.starten(ms, [this, von = ziel->versatz(), nach](double t) {
    if (ziel) ziel->rollen(von + (nach - von) * t);
  });
}

RollSteuerung::RollSteuerung() : _kern(std::make_shared<RollKern>()) {}
bool RollSteuerung::da() const { return _kern && _kern->ziel; }
double RollSteuerung::versatz() const { return da() ? _kern->ziel->versatz() : _kern->start; }
double RollSteuerung::sichtbar() const { return da() ? _kern->ziel->sichtbar() : 0; }
double RollSteuerung::groesste() const { return da() ? _kern->ziel->groesste() : 0; }
void RollSteuerung::springen(double versatz) const {
  // Otherwise the next step of a running glide would overwrite the jump.
  _kern->lauf.anhalten();
  if (da()) {
    _kern->ziel->rollen(versatz);
  } else {
    _kern->start = versatz;
  }
}
void RollSteuerung::gleiten(double versatz, int ms) const { _kern->gleiten(versatz, ms); }
void RollSteuerung::zeileZeigen(int zeile, bool gleitend) const {
  nachBild([kern = _kern, zeile, gleitend] {
    if (kern->ziel) kern->ziel->zeileZeigen(zeile, gleitend);
  });
}
void RollSteuerung::amRand(std::optional<Punkt> fenster) const {
  if (da()) _kern->ziel->amRand(fenster);
}

// ---------------------------------------------------------------- FokusGriff

void FokusKern::eintragen(Element& e) { element = &e; }
// A successor may have entered itself before the old element leaves; its entry has to stay.
void FokusKern::austragen(Element& e) {
  if (element == &e) element = nullptr;
}

FokusGriff::FokusGriff() : _kern(std::make_shared<FokusKern>()) {}
void FokusGriff::nehmen() const {
  _kern->wunsch = true;
  // `abgeben` before that frame takes the wish back, and of several calls only the first finds it
  // still set.
  nachBild([k = _kern] {
    if (std::exchange(k->wunsch, false) && k->element) fokusSetzen(*k->element);
  });
}
void FokusGriff::abgeben() const {
  _kern->wunsch = false;
  if (hat()) gtk_window_set_focus(GTK_WINDOW(gtkFenster()), nullptr);
}
bool FokusGriff::hat() const { return _kern->element && fokusElement() == _kern->element; }
int FokusGriff::hoeren(std::function<void(bool)> f) const { return _kern->hoerer.dazu(std::move(f)); }
void FokusGriff::abmelden(int nr) const { _kern->hoerer.weg(nr); }

}  // namespace ostrel
