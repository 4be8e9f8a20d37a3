/*
 * Finds what form fields keep in the file without showing it, lists it and erases it. Two tests
 * judge a single field: one looks for a preset that differs from the value, the other for the
 * value of a field that is visible in no place. Listing and erasing share these tests and gather
 * the names of visible fields first, so a finding is known again by its kind and text. The hint
 * narrows the list to typed presets that may say something of a person.
 */
#include "data/dokument/verborgene_feldtexte.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <string_view>
#include <utility>

#include "data/modell/formular/formular_rechnen.h"
#include "grund/betrag.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Fund = std::pair<Feldtextart, std::string>;

// True for "0,00", "-" and an empty text, false for "0,50".
bool sagtNichts(const std::string& wert) { return wert.find_first_not_of("0., -") == wert.npos; }

// Whoever designs a form knows the presets that were typed just now.
bool hierVorgegeben(const FormFeld& f) {
  // An existing field without a source does not count as preset here, so its preset is reported.
  return f.neu ? f.vorlage.empty() : f.quelle && f.standardwert != f.quelle->standardwert;
}

std::optional<Fund> vorgabe(const FormFeld& f) {
  using enum FeldTyp;
  if (f.standardwert == f.wert || sagtNichts(f.standardwert) || hierVorgegeben(f)) return {};
  if (f.istAuswahl()) return Fund{Feldtextart::auswahl, f.exportwert};
  if (f.typ != text && f.typ != datum && f.typ != menue && f.typ != liste) return {};
  // The copy carries the preset as its value, so that it is worded as the field would show it; the
  // field itself stays as it is.
  const FormFeldPtr danach = f.kopie([&](FeldDaten& d) { d.wert = f.standardwert; });
  return Fund{f.typ == text || f.typ == datum ? Feldtextart::vorgabe : Feldtextart::auswahl, gezeigterWert(*danach)};
}

constexpr int NIRGENDS = 1;

// A field may stand in several places: what one of them shows is not hidden.
std::set<std::string> gezeigteFelder(const SeitenListe& seiten) {
  std::set<std::string> aus;
  for (const SeitenEintragPtr& e : seiten)
    for (const FormFeldPtr& f : e->felder)
      if (f->sichtbarkeit != NIRGENDS) aus.insert(f->name);
  return aus;
}

std::optional<Fund> versteckt(const FormFeld& f, const std::set<std::string>& gezeigte) {
  using enum FeldTyp;
  if (f.sichtbarkeit != NIRGENDS || gezeigte.contains(f.name) || f.berechnung || sagtNichts(f.wert)) return {};
  if (f.typ != text && f.typ != datum && f.typ != menue && f.typ != liste) return {};
  return Fund{Feldtextart::versteckt, gezeigterWert(f)};
}

// "TT.MM.JJJJ", "hh:mm": at least two groups of one letter each, as dates and times are asked for in all languages.
bool istDatumsmuster(const std::string& text) {
  int gruppen = 0;
  for (size_t i = 0, ende = 0; i < text.size(); i = ende) {
    if (std::string_view(" .:/-").find(text[i]) != std::string::npos) {
      ende = i + 1;
      continue;
    }
    // A group is a run of one letter: "TT.MM.JJJJ" has three. A run of length one, as at the start
    // of "Herr", rules the text out. At the end of the text find_first_not_of gives npos, which
    // min brings down to the size.
    ende = std::min(text.find_first_not_of(text[i], i), text.size());
    if (ende - i < 2 || std::string_view("TtMmJjDdYyAaGgRrHhSs").find(text[i]) == std::string::npos) return false;
    ++gruppen;
  }
  return gruppen > 1;
}

// A rate, a share or a pattern is the form's own. Longer numbers may be somebody's income or telephone.
bool nenntNiemanden(const std::string& vorgabe) {
  constexpr double KLEIN = 1000;
  const auto betrag = betragLesen(vorgabe);
  // `gruppiert` goes before `wert` where it is set. The sign does not matter: 19 and -19 are below
  // the limit, 1000 is not.
  return betrag ? std::abs(betrag->gruppiert.value_or(betrag->wert)) < KLEIN : istDatumsmuster(vorgabe);
}

}  // namespace

std::string VerborgenerFeldtext::kurz() const {
  constexpr size_t LAENGSTER = 40;
  // From 41 units on, 39 are kept and the ellipsis makes 40; the quotation marks come on top.
  const std::string aus = verbunden(woerter(text), " ");
  return "„" + (utf16Laenge(aus) > LAENGSTER ? utf16Teil(aus, 0, LAENGSTER - 1) + "…" : aus) + "“";
}

std::vector<VerborgenerFeldtext> verborgeneFeldtexte(const SeitenListe& seiten) {
  const std::set<std::string> gezeigte = gezeigteFelder(seiten);
  std::vector<VerborgenerFeldtext> aus;
  const auto dazu = [&](const std::optional<Fund>& fund, const std::string& feld) {
    if (!fund) return;
    const auto dieser = [&](const VerborgenerFeldtext& t) { return t.art == fund->first && t.text == fund->second; };
    auto da = std::ranges::find_if(aus, dieser);
    // insert may move the list to new memory, so `da` is taken from its result.
    if (da == aus.end()) da = aus.insert(da, {fund->first, fund->second});
    if (!std::ranges::count(da->felder, feld)) da->felder.push_back(feld);
  };
  for (const SeitenEintragPtr& e : seiten)
    for (const FormFeldPtr& f : e->felder) {
      dazu(vorgabe(*f), f->name);
      dazu(versteckt(*f, gezeigte), f->name);
    }
  std::ranges::stable_sort(aus, {}, &VerborgenerFeldtext::art);
  return aus;
}

int feldtexteStreichen(PdfBearbeitung& b, const std::vector<VerborgenerFeldtext>& texte) {
  const auto gemeint = [&](const std::optional<Fund>& fund) {
    return fund && std::ranges::any_of(texte, [&](const VerborgenerFeldtext& t) {
             return t.art == fund->first && t.text == fund->second;
           });
  };
  const std::set<std::string> gezeigte = gezeigteFelder(b.eintraege());
  std::set<std::string> geleert;
  b.schrittSofort([&] {
    for (int i = 0; i < b.seitenzahl(); ++i) {
      std::vector<FormFeldPtr> felder = b.eintraege()[size_t(i)]->felder;
      for (FormFeldPtr& f : felder) {
        const bool ohneVorgabe = gemeint(vorgabe(*f)), ohneWert = gemeint(versteckt(*f, gezeigte));
        if (!ohneVorgabe && !ohneWert) continue;
        geleert.insert(f->name);
        f = f->kopie([&](FeldDaten& d) {
          if (ohneWert) d.wert.clear();
          // The preset goes in both cases. Where value and preset are both "Kiel", emptying the
          // value alone would leave "Kiel" in the file as a preset.
          d.standardwert.clear();
          d.umgebaut = d.umgebaut || !d.neu;
        });
      }
      // This compares pointers: a page where no field was replaced by a copy is left alone.
      if (felder != b.eintraege()[size_t(i)]->felder) b.felderAendern(i, std::move(felder));
    }
  });
  // Counts names, not places: a field that stands on three pages counts once.
  return int(geleert.size());
}

std::vector<std::string> getippteVorgaben(const SeitenListe& seiten) {
  std::vector<std::string> aus;
  for (const VerborgenerFeldtext& t : verborgeneFeldtexte(seiten))
    if (t.art == Feldtextart::vorgabe && !nenntNiemanden(t.text)) aus.push_back(t.kurz());
  return aus;
}

std::string vorgabenHinweis(const SeitenListe& seiten) {
  std::vector<std::string> texte = getippteVorgaben(seiten);
  if (texte.empty()) return {};
  return tr(
      "Nicht mehr zu sehen, aber als Vorgabe des Formulars noch in der Datei: {0}. \"Dokument bereinigen\" "
      "entfernt das",
      {aufgezaehlt(std::move(texte))});
}

}  // namespace ostrel
