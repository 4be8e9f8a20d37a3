// The shortcuts of the document window. The workspace's own come first, all others go to the editor in front.
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"
#include "screens/arbeitsbereich_seite.h"
#include "screens/oeffnen.h"

namespace ostrel {
namespace {

// Places on the keyboard, for shortcuts that stay there under every layout.
constexpr unsigned ORT_8 = 17, ORT_UE = 34, ORT_OE = 47, ORT_AE = 48, ORT_RAUTE = 51;
constexpr unsigned OE = 0xf6, UE = 0xfc;

bool strg(const Taste& t) { return t.mods & (mod::strg | mod::super); }

// The name of a view shortcut, or empty. Ctrl is held.
const char* ansichtName(const Taste& t) {
  const bool u = t.umschalt();
  if (t.wert == '8' || t.code == ORT_8) return u ? "kommentare_verbergen" : "kommentare_zeigen";
  if (t.wert == 'm' && !u) return "kommentarliste";
  if (t.wert == 'e' && !u) return "exklusiv";
  if (t.wert == 'r' && !u) return "lineale";
  if (t.wert == 'c' && u) return "kalibrieren";
  if (t.wert == ';' || t.wert == OE || t.code == ORT_OE || (t.wert == ',' && u)) return "hilfslinien";
  if (t.wert == '"' || t.wert == '#' || t.wert == '\'' || t.code == ORT_AE || t.code == ORT_RAUTE)
    return "eigenschaften";
  return "";
}

template <class F, class... A>
bool rufen(const F& f, A... argumente) {
  if (!f) return false;
  f(argumente...);
  return true;
}
bool beginnen(const std::function<Aufgabe<>()>& f) {
  if (!f) return false;
  starten(f());
  return true;
}
template <class F, class... A>
bool entscheidet(const F& f, A... argumente) {
  return f && f(argumente...);
}

bool ohneStrg(const Taste& t, const EditorAktionen& a) {
  const double s = t.umschalt() ? 10 : 1;
  const int richtung = t.wert == taste::links ? -1 : t.wert == taste::rechts ? 1 : 0;
  if (richtung && t.alt()) return rufen(a.ansichtVerlaufGehen, richtung);
  if (richtung) return entscheidet(a.schieben, richtung * s, 0.0);
  switch (t.wert) {
    case taste::oben:
      return entscheidet(a.schieben, 0.0, s);
    case taste::unten:
      return entscheidet(a.schieben, 0.0, -s);
    case taste::f2:
      return rufen(a.seiteUmbenennen);
    case taste::entf:
      return rufen(a.loeschen);
    case taste::escape:
      return rufen(a.abbrechen);
    default:
      return false;
  }
}

// These work in text fields, too.
bool ueberallMitStrg(const Taste& t, const EditorAktionen& a) {
  switch (t.wert) {
    case 's':
      return beginnen(t.umschalt() ? a.speichernUnter : a.speichern);
    case 'p':
      return rufen(a.drucken);
    case 'f':
      return rufen(a.sucheZeigen);
    case 'k':
      return rufen(a.befehlSuchen);
    default:
      return false;
  }
}

bool mitStrg(const Taste& t, const EditorAktionen& a) {
  const bool u = t.umschalt();
  if (u && t.wert == 'd') return entscheidet(a.seitenKuerzel, "loeschen");
  if (u && t.wert == 'e') return entscheidet(a.seitenKuerzel, "extrahieren");
  if (u && (t.wert == UE || t.code == ORT_UE)) return rufen(a.fangUmschalten);
  switch (t.wert) {
    case 'h':
      return rufen(a.textErsetzen);
    case 'c':
      return entscheidet(a.kopieren);
    case 'x':
      return entscheidet(a.ausschneiden);
    case 'v':
      return entscheidet(a.einfuegen);
    case 'z':
      return rufen(u ? a.wiederholen : a.rueckgaengig);
    case 'y':
      return rufen(a.wiederholen);
    case '=':
    case '+':
      return rufen(a.zoom, 1);
    case '-':
      return rufen(a.zoom, -1);
    case '0':
      return rufen(a.zoom, 0);
    case '1':
      return rufen(a.zoomAuf, "echt");
    case '2':
      return rufen(a.zoomAuf, "breite");
    default:
      return false;
  }
}

}  // namespace

bool editorTaste(const Taste& t, const EditorAktionen& a, bool imTextfeld) {
  if (!strg(t)) return !imTextfeld && ohneStrg(t, a);
  if (!imTextfeld)
    if (const char* name = ansichtName(t); *name) return entscheidet(a.ansichtKuerzel, name);
  return ueberallMitStrg(t, a) || (!imTextfeld && mitStrg(t, a));
}

bool ArbeitsbereichSeite::eigeneTaste(const Taste& t) {
  const int anzahl = static_cast<int>(_a.dokumente.size());
  switch (t.wert) {
    case 'o':
      starten(pdfOeffnen(shared_from_this()));
      return true;
    case 'w':
    case taste::f4:
      if (_a.startSichtbar || !anzahl) return false;
      starten(schliessen({_a.aktiverTab()}));
      return true;
    case 't':
      if (!t.umschalt() || _a.geschlossenePfade.empty()) return false;
      starten(wiederOeffnen());
      return true;
    case taste::tab:
      if (anzahl < 2) return false;
      _a.waehlen((_a.indexVon(_a.aktiverTab()) + (t.umschalt() ? anzahl - 1 : 1)) % anzahl);
      return true;
    default:
      return false;
  }
}

bool ArbeitsbereichSeite::tastatur(const Taste& t) {
  const EditorAktionen* a = _a.aktiveAktionen();
  if (t.wert == taste::leer && !t.unten && _leertasteHaelt) {  // also while a dialog is open
    _leertasteHaelt = false;
    if (a && a->handHalten) a->handHalten(false);
    return true;
  }
  if (!t.unten || !gezeigt() || ebeneOffen() || offeneSeiten() != _seitenUnten) return false;
  const bool imTextfeld = Tastatur::instanz().textfeldAktiv();
  if (t.wert == taste::leer) {
    if (_leertasteHaelt) return true;
    if (t.wiederholt || imTextfeld || strg(t) || t.alt() || !a) return false;
    return _leertasteHaelt = entscheidet(a->handHalten, true);
  }
  if (strg(t) && eigeneTaste(t)) return true;
  return a && editorTaste(t, *a, imTextfeld);
}

}  // namespace ostrel
