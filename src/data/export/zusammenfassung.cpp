// What a summary consists of: its options, its rows, their order and groups.
#include "data/export/zusammenfassung.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "data/dokument/seiten_werkzeuge.h"
#include "data/export/kommentar_tabelle.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "grund/json.h"
#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// toJson uses the value of the enum as an index and fromJson turns the index back into the enum,
// so the order here must follow it.
constexpr std::array<std::string_view, 3> TEILMENGEN{"alle", "gerade", "ungerade"};  // as in SeitenFilter

// Digits of the local time, "20260307140509".
std::string zeitSchluessel(Zeitpunkt zeit) {
  // Cut before the digits are picked out: what follows the seconds would otherwise lengthen the
  // key.
  std::string aus = isoText(zeit).substr(0, 19);
  std::erase_if(aus, [](char c) { return c < '0' || c > '9'; });
  return aus;
}

std::string aufgefuellt(std::string text, size_t laenge) {
  // The larger of both lengths is taken first, since the difference is unsigned and would wrap for
  // a text that is longer than `laenge`. Such a text stays as it is.
  return std::string(std::max(laenge, text.size()) - text.size(), '0') + text;
}

// The newest first.
std::string rueckwaerts(std::string ziffern) {
  // Each digit becomes its complement to 9, so a later time gives a smaller text: "20260307"
  // becomes "79739692" and the day after it "79739691". The text must consist of digits.
  for (char& c : ziffern) c = char('9' - (c - '0'));
  return ziffern;
}

std::string farbText(Farbe f) {
  std::string aus;
  // Six hexadecimal digits from the lower 24 bits, the highest first; bits above them are left
  // out.
  for (int schub = 20; schub >= 0; schub -= 4) aus += "0123456789abcdef"[f >> schub & 15];
  return aus;
}

// Rows are compared by these texts, so each key must sort as text in the order that is wanted. An
// empty author, subject or status comes first.
std::string schluessel(const ZusammenfassungsZeile& z, ZfOrdnung ordnung) {
  switch (ordnung) {
    case ZfOrdnung::seite:
      // Filled up with zeros, since "10" would otherwise sort before "9".
      return aufgefuellt(std::to_string(z.seite), 6);
    case ZfOrdnung::art:
      return klein(z.art);
    case ZfOrdnung::autor:
      return klein(z.autor);
    case ZfOrdnung::datum:
      // "~" is greater than digits and letters in ASCII, so rows without a date come last; those
      // without a colour do likewise.
      return z.datum ? rueckwaerts(zeitSchluessel(*z.datum)) : "~";
    case ZfOrdnung::betreff:
      return klein(z.betreff);
    case ZfOrdnung::farbe:
      return z.farbe ? farbText(*z.farbe) : "~";
    default:
      return z.status;
  }
}

// Days make a group, whatever the hour.
std::string gruppenSchluessel(const ZusammenfassungsZeile& z, ZfOrdnung ordnung) {
  const std::string ganz = schluessel(z, ordnung);
  // The first eight digits are year, month and day, still reversed, so the newest day is the first
  // group. "~" is shorter and stays whole.
  return ordnung == ZfOrdnung::datum ? ganz.substr(0, 8) : ganz;
}

// What the reader sees for a group, while the key above only orders and separates. Pages are
// counted from 0 inside and from 1 here.
std::string gruppenTitel(const ZusammenfassungsZeile& z, ZfOrdnung ordnung) {
  switch (ordnung) {
    case ZfOrdnung::seite:
      return tr("Seite {0}", {std::to_string(z.seite + 1)});
    case ZfOrdnung::art:
      return z.art;
    case ZfOrdnung::autor:
      return z.autor.empty() ? tr("ohne Autor") : z.autor;
    case ZfOrdnung::datum:
      return z.datum ? datumText(*z.datum) : tr("ohne Datum");
    case ZfOrdnung::betreff:
      return z.betreff.empty() ? tr("ohne Betreff") : z.betreff;
    case ZfOrdnung::farbe:
      return z.farbe ? "#" + gross(farbText(*z.farbe)) : tr("ohne Farbe");
    default:
      return z.status.empty() ? tr("ohne Status") : tr(z.status);
  }
}

bool nachLage(const ZusammenfassungsZeile& a, const ZusammenfassungsZeile& b) {
  // Page first, then y, then x: rows at the same height are ordered by x.
  return std::tuple(a.seite, a.stelle.y, a.stelle.x) < std::tuple(b.seite, b.stelle.y, b.stelle.x);
}

}  // namespace

// The argument is not looked at; its type alone chooses the table among the overloads.
const std::array<MitgliedTexte, 3>& texte(ZfLayout) {
  static constexpr std::array<MitgliedTexte, 3> tafel{{
      {"nurAnmerkungen", "", trSpaeter("Nur Anmerkungen")},
      {"verbindungslinien", "", trSpaeter("Dokument und Anmerkungen mit Verbindungslinien auf einer Seite")},
      {"durchnummeriert", "", trSpaeter("Dokument und Anmerkungen durchnummeriert auf einer Seite")},
  }};
  return tafel;
}

const std::array<MitgliedTexte, 7>& texte(ZfOrdnung) {
  static constexpr std::array<MitgliedTexte, 7> tafel{{
      {"seite", "", trSpaeter("Seite")},
      {"art", "", trSpaeter("Art")},
      {"autor", "", trSpaeter("Autor")},
      {"datum", "", trSpaeter("Datum")},
      {"betreff", "", trSpaeter("Betreff")},
      {"farbe", "", trSpaeter("Farbe")},
      {"status", "", trSpaeter("Status")},
  }};
  return tafel;
}

const std::array<MitgliedTexte, 3>& texte(ZfPapier) {
  static constexpr std::array<MitgliedTexte, 3> tafel{{{"a4", "", "A4"}, {"a3", "", "A3"}, {"letter", "", "Letter"}}};
  return tafel;
}

// `gruppe` is written only if there is one, so a missing field means no groups. The choice of
// pages, `bereich` and `bereichText`, is not written and has its default again after reading.
Json ZusammenfassungsOptionen::toJson() const {
  Json aus{{"titel", titel}};
  if (gruppe) aus["gruppe"] = nameVon(*gruppe);
  aus["sortierung"] = nameVon(sortierung);
  aus["antworten"] = antworten;
  aus["unsichtbare"] = unsichtbare;
  aus["typ"] = typ;
  aus["seite"] = seite;
  aus["autor"] = autor;
  aus["betreff"] = betreff;
  aus["datum"] = datum;
  aus["status"] = status;
  aus["ebene"] = ebene;
  aus["leereIgnorieren"] = leereIgnorieren;
  aus["teilmenge"] = TEILMENGEN.at(size_t(teilmenge));
  aus["papier"] = nameVon(papier);
  aus["quer"] = quer;
  aus["layout"] = nameVon(layout);
  aus["neueSeiteJeGruppe"] = neueSeiteJeGruppe;
  return aus;
}

// Starts from the defaults and replaces what the form states in the right type. A missing field, a
// wrong type or an unknown name changes nothing, and a form that is no object gives the defaults
// throughout.
ZusammenfassungsOptionen ZusammenfassungsOptionen::fromJson(const Json& form) {
  ZusammenfassungsOptionen o;
  const auto text = [&](const char* name, const std::string& sonst) {
    const Json* wert = form.is_object() ? jsonFeld(form, name) : nullptr;
    return wert && wert->is_string() ? wert->get<std::string>() : sonst;
  };
  const auto wahr = [&](const char* name, bool& ziel) {
    const Json* wert = form.is_object() ? jsonFeld(form, name) : nullptr;
    if (wert && wert->is_boolean()) ziel = wert->get<bool>();
  };
  o.titel = text("titel", o.titel);
  // Has no fallback, unlike the other names: an unknown one means no groups.
  o.gruppe = ausName<ZfOrdnung>(text("gruppe", ""));
  o.sortierung = ausName<ZfOrdnung>(text("sortierung", "")).value_or(o.sortierung);
  wahr("antworten", o.antworten);
  wahr("unsichtbare", o.unsichtbare);
  wahr("typ", o.typ);
  wahr("seite", o.seite);
  wahr("autor", o.autor);
  wahr("betreff", o.betreff);
  wahr("datum", o.datum);
  wahr("status", o.status);
  wahr("ebene", o.ebene);
  wahr("leereIgnorieren", o.leereIgnorieren);
  const auto teil = std::ranges::find(TEILMENGEN, text("teilmenge", ""));
  // The place in the table is the value of the enum. An unknown name, or the empty text of a
  // missing field, is not found there and keeps the default.
  if (teil != TEILMENGEN.end()) o.teilmenge = SeitenFilter(teil - TEILMENGEN.begin());
  o.papier = ausName<ZfPapier>(text("papier", "")).value_or(o.papier);
  wahr("quer", o.quer);
  o.layout = ausName<ZfLayout>(text("layout", "")).value_or(o.layout);
  wahr("neueSeiteJeGruppe", o.neueSeiteJeGruppe);
  return o;
}

satz::Blatt ZusammenfassungsOptionen::seitenFormat() const {
  // The size is looked up by the label of the enum and used without a test, so each label has to
  // be one that papierformat knows.
  auto [breite, hoehe] = papierformat(bezeichnungVon(papier))->punkte();
  if (quer) std::swap(breite, hoehe);
  // 28 points on each side are a little less than a centimetre.
  return {breite, hoehe, 28, 28, 28, 28};
}

std::string ZusammenfassungsOptionen::titelFuer(const std::string& dateiname) const {
  // A title of nothing but spaces counts as none and becomes the name of the file. "Notizen zu
  // {datei}" with "a.pdf" gives "Notizen zu a.pdf".
  return ersetzt(getrimmt(titel).empty() ? "{datei}" : titel, "{datei}", dateiname);
}

// Page numbers start at 0. The subset of even or odd pages applies to a range and to the whole
// document, but not to the current page.
SeitenWahl ZusammenfassungsOptionen::seitenAus(int seitenzahl, int aktuelle) const {
  // Both calls below ask for a pair of numbers per page. It is the same for all, so it cannot tell
  // one page from another.
  const auto quadrat = [](int) { return std::pair(1.0, 1.0); };
  if (bereich == ZfBereich::bereich) return bereichLesen(bereichText, seitenzahl, teilmenge, quadrat);
  // The inner maximum keeps the upper bound from falling to -1 in a document without pages;
  // std::clamp must not be given bounds in the wrong order.
  if (bereich == ZfBereich::aktuelle) return {std::clamp(aktuelle, 0, std::max(seitenzahl - 1, 0))};
  SeitenWahl alle;
  for (int i = 0; i < seitenzahl; ++i) alle.insert(i);
  return seitenFiltern(alle, teilmenge, quadrat);
}

std::vector<ZusammenfassungsZeile> seitenKommentare(const SeitenEintrag& seite, int index, const Sichtbar& sichtbar) {
  std::vector<ZusammenfassungsZeile> aus;
  const auto status = [](KommentarStatus s) {
    // No status becomes an empty text, which the groups show as "ohne Status".
    return s == KommentarStatus::keiner ? "" : std::string(bezeichnungVon(s));
  };
  // The view is worked out once for the page. Corners are taken from the page as it is seen, so
  // nachLage orders rows by what the reader sees and not by PDF coordinates.
  const auto stelle = [sicht = sichtVon(*seite.seite)](const PdfRechteck& r) {
    const SichtRahmen rahmen = sicht.rahmen(r);
    return PdfPunkt{rahmen.x, rahmen.y};
  };
  for (const AnmerkungPtr& a : seite.anmerkungen) {
    // Redactions are left out in any case. An empty `sichtbar` lets all others pass.
    if (a->art == AnmerkungsArt::schwaerzung || (sichtbar && !sichtbar(*a))) continue;
    const std::string inhalt = anmerkungsInhalt(*a, seite.seite);
    // The date is that of the last change, or of the creation if there was none. The plain text
    // steps in where anmerkungsInhalt gives nothing.
    aus.push_back({.antworten = a->antworten,
                   .art = artName(a->art),
                   .autor = a->autor,
                   .betreff = a->betreffWirksam(),
                   .datum = a->geaendert ? a->geaendert : a->erstellt,
                   .ebene = a->ebene,
                   .farbe = a->farbe,
                   .inhalt = inhalt.empty() ? a->text : inhalt,
                   .seite = index,
                   .status = status(a->status),
                   .stelle = stelle(a->umriss())});
  }
  for (const FremdeAnmerkungPtr& f : seite.fremde) {
    if (f->entfernt) continue;
    // Date and layer are not set here and keep their defaults.
    aus.push_back({.antworten = f->alleAntworten(),
                   .art = tr(f->typName()),
                   .autor = f->autor,
                   .betreff = f->betreff,
                   .farbe = f->farbe,
                   .inhalt = f->text,
                   .seite = index,
                   .status = status(f->status),
                   .stelle = stelle(f->rechteck)});
  }
  // Both lists were appended one after the other; this mixes them by their place on the page.
  std::ranges::stable_sort(aus, nachLage);
  return aus;
}

std::vector<std::pair<std::string, std::vector<ZusammenfassungsZeile>>> zusammenfassungsGruppen(
    std::vector<ZusammenfassungsZeile> zeilen, const ZusammenfassungsOptionen& o) {
  // Sorted by place first and by the chosen key afterwards. The second sort is stable, so rows
  // with equal keys keep their order on the page.
  std::ranges::stable_sort(zeilen, nachLage);
  if (o.sortierung != ZfOrdnung::seite) {
    std::ranges::stable_sort(zeilen, {}, [&](const ZusammenfassungsZeile& z) { return schluessel(z, o.sortierung); });
  }
  // Without groups there is a single one with an empty title, even if it has no rows.
  if (!o.gruppe) return {{"", std::move(zeilen)}};
  // The map orders the groups by key, independently of `sortierung`, which holds only inside each
  // group.
  std::map<std::string, std::pair<std::string, std::vector<ZusammenfassungsZeile>>> gruppen;
  for (ZusammenfassungsZeile& z : zeilen) {
    auto& [titel, liste] = gruppen[gruppenSchluessel(z, *o.gruppe)];
    // The first row names the group: "Anna" and "anna" share a key, and the one that comes first
    // gives the title. It has to be read before the row is moved away below.
    if (liste.empty()) titel = gruppenTitel(z, *o.gruppe);
    liste.push_back(std::move(z));
  }
  std::vector<std::pair<std::string, std::vector<ZusammenfassungsZeile>>> aus;
  // The keys have done their work and are dropped; title and rows are moved out in the order of
  // the map.
  for (auto& [_, gruppe] : gruppen) aus.push_back(std::move(gruppe));
  return aus;
}

}  // namespace ostrel
