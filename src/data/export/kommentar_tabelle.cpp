/*
 * Gathers comments and measured values from the pages of a document as flat rows, and writes such
 * rows as CSV or PDF. The two halves meet only in the row types: the list functions walk the
 * pages, choose, sort and word the texts, and the writers then see nothing but rows. Page numbers
 * are positions in the given list, counted from 1. Nothing is kept between calls.
 */
#include "data/export/kommentar_tabelle.h"

#include <algorithm>
#include <map>

#include "data/dokument/seiten_werkzeuge.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/modell/anmerkungen/ton.h"
#include "data/satz/satz.h"
#include "engine/seiteneinheit.h"
#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// A duration appears only when there is sound data whose length can be read; with neither duration
// nor text the result is empty.
std::string tonInhalt(const Anmerkung& a) {
  std::vector<std::string> teile;
  if (const auto dauer = a.datei ? wavDauer(*a.datei) : std::nullopt) teile.push_back(dauerText(*dauer));
  if (!a.text.empty()) teile.push_back(a.text);
  return verbunden(teile, " · ");
}

std::string statusText(KommentarStatus status) {
  return status == KommentarStatus::keiner ? "" : std::string(bezeichnungVon(status));
}

std::string antwortText(const Antwort& a) {
  return (a.autor.empty() ? "" : a.autor + " ") + "(" + anmerkungsZeit(a.zeit) + "): " + a.text;
}

std::string antwortTexte(const std::vector<Antwort>& antworten) {
  std::vector<std::string> zeilen;
  for (const Antwort& a : antworten) zeilen.push_back(antwortText(a));
  return verbunden(zeilen, "\n");
}

// Value and unit of one measurement; nothing when it lacks points.
std::optional<std::pair<double, std::string>> gemessen(const Anmerkung& a) {
  const size_t punkte = a.punkte.size();
  switch (a.art) {
    case AnmerkungsArt::messung:
      // Paper millimetres times the scale, then to metres: 50 mm at a `massstab` of 100 are 50 *
      // 100 / 1000 = 5 m.
      return std::pair(a.papierLaengeMm() * a.massstab / 1000, std::string("m"));
    case AnmerkungsArt::polylinie:
      if (punkte < 2) return {};
      return std::pair(a.polylinieMeter(), std::string("m"));
    case AnmerkungsArt::umfang:
      if (punkte < 2) return {};
      return std::pair(a.umfangMeter(), std::string("m"));
    case AnmerkungsArt::flaeche:
      if (punkte < 3) return {};
      return std::pair(a.flaecheQm(), std::string("m²"));
    case AnmerkungsArt::winkel:
      if (punkte < 3) return {};
      return std::pair(a.winkelGrad(), std::string("°"));
    case AnmerkungsArt::zaehlen:
      // Each point is one counted piece, so a count without points is a value of 0 and not a
      // missing one. The unit is translated, so `mitStellen` cannot know its spelling and lists
      // the others.
      return std::pair(double(punkte), tr("Stk"));
    default:
      return {};
  }
}

// What reached over the cut of a divided page stands on all its parts: the same shape on pages that lie side by side
// when it is laid upon itself.
bool geteilt(const SeitenEintrag& eine, const Anmerkung& a, const SeitenEintrag& andere, const Anmerkung& b) {
  constexpr double gerundet = 0.5;
  if (&eine == &andere || a.art != b.art || a.punkte.empty() || a.punkte.size() != b.punkte.size()) return false;
  // `weg` lays the first point of `a` on that of `b`; the other points, in the same order, must
  // then fit within the tolerance.
  const PdfPunkt weg = b.punkte.front() - a.punkte.front();
  for (size_t i = 0; i < a.punkte.size(); ++i)
    if (abstand(b.punkte[i], a.punkte[i] + weg) > gerundet) return false;
  const Seitenmasse hier = ungedrehteGroesse(*eine.seite), dort = ungedrehteGroesse(*andere.seite);
  // The other page, brought into the coordinates of this one, must not overlap it. With pages 400
  // wide, a point at x = 390 here and at -10 there gives `weg.x` = -400, so the other page covers
  // 400 to 800 and lies beside this one. A plain copy at the same place gives 0: the pages cover
  // each other, and both shapes count. Shrinking by the tolerance lets edges touch.
  const PdfRechteck daneben = PdfRechteck{0, 0, dort.breite, dort.hoehe}.verschoben(-weg.x, -weg.y);
  return !PdfRechteck{0, 0, hier.breite, hier.hoehe}.schneidet(daneben.erweitert(-gerundet));
}

bool mitStellen(const std::string& einheit) { return einheit == "m" || einheit == "m²" || einheit == "°"; }

satz::Absatz zellentext(const std::string& text, double groesse = 8.5) {
  return {.teile = {{.text = text}}, .groesse = groesse};
}

std::string linkZielText(const std::string& ziel) {
  return ziel.starts_with("seite:") ? tr("Seite {0}", {ziel.substr(6)}) : ziel;
}

// A cell in quotes. Text that a spreadsheet would run as a formula gets an apostrophe, so that it stays text.
std::string csvZelle(std::string_view text) {
  // Only the first character decides: "-5 cm" gets the apostrophe, "5 - 3" does not. The quotes
  // around the cell keep semicolons and line breaks of a text inside it.
  const bool formel = !text.empty() && std::string_view("=+-@\t\r").find(text[0]) != std::string_view::npos;
  return "\"" + std::string(formel ? "'" : "") + ersetzt(text, "\"", "\"\"") + "\"";
}

// What tells one length from another: its label, and what was said about it.
std::string messName(const Anmerkung& a) {
  // A text replaces `messBezeichnung`. The comma needs something on both sides: "Wand" and "innen"
  // give "Wand, innen".
  const std::string& davor = a.text.empty() ? a.messBezeichnung : a.text;
  return davor + (davor.empty() || a.messKommentar.empty() ? "" : ", ") + a.messKommentar;
}

}  // namespace

std::string artName(AnmerkungsArt art) {
  switch (art) {  // lists tell some kinds apart by other words than the default subjects
    case AnmerkungsArt::text:
      return tr("Text");
    case AnmerkungsArt::notiz:
      return tr("Notiz");
    case AnmerkungsArt::messung:
      return tr("Strecke");
    case AnmerkungsArt::zaehlen:
      return tr("Zählung");
    case AnmerkungsArt::textkasten:
      return tr("Textkasten");
    case AnmerkungsArt::vieleck:
      return tr("Vieleck");
    case AnmerkungsArt::streckenzug:
      return tr("Streckenzug");
    case AnmerkungsArt::schwaerzung:
      return tr("Schwärzung (vorgemerkt)");
    default:
      return tr(bezeichnungVon(art));
  }
}

std::string anmerkungsInhalt(const Anmerkung& a, const PdfPagePtr& seite) {
  switch (a.art) {
    case AnmerkungsArt::stempel:
      return ersetzt(a.text, "\n", " · ");
    case AnmerkungsArt::einfuegen:
      return tr("Einfügen: {0}", {a.text});
    case AnmerkungsArt::ersetzen:
      return tr("Ersetzen durch: {0}", {a.text});
    case AnmerkungsArt::link:
      return linkZielText(a.text);
    case AnmerkungsArt::ton:
      return tonInhalt(a);
    case AnmerkungsArt::winkel:
    case AnmerkungsArt::zaehlen:
      return a.messInhalt();
    case AnmerkungsArt::messung:
    case AnmerkungsArt::flaeche:
    case AnmerkungsArt::umfang:
    case AnmerkungsArt::polylinie:
      // The division takes the page's own unit out of the scale: a `massstab` of 200 with 2 from
      // `punkteJeEinheit` reads as 100. `messwerteListe` divides in the same way, so both lists
      // name the same scale.
      return a.messText() + " (" + massstabText(a.massstab / punkteJeEinheit(seite)) + ")" +
             (a.messKommentar.empty() ? "" : "\n" + a.messKommentar);
    default:
      return a.text;
  }
}

std::vector<KommentarZeile> kommentarListe(const SeitenListe& seiten) {
  std::vector<KommentarZeile> aus;
  int nummer = 0;
  for (const SeitenEintragPtr& seite : seiten) {
    ++nummer;
    // Made anew for each page, so sorting never crosses pages. Two comments at the same place
    // share a key; a multimap keeps both, in the order in which they were added.
    std::multimap<std::pair<double, double>, KommentarZeile> hier;  // as one reads them
    const auto dazu = [&](const PdfRechteck& wo, KommentarZeile z) { hier.emplace(leseort(*seite, wo), std::move(z)); };
    for (const AnmerkungPtr& a : seite->anmerkungen) {
      if (a->art == AnmerkungsArt::schwaerzung) continue;
      dazu(a->rahmen(), {nummer, artName(a->art), a->autor, anmerkungsInhalt(*a, seite->seite), statusText(a->status),
                         a->antworten});
    }
    for (const FremdeAnmerkungPtr& f : seite->fremde) {
      if (f->entfernt) continue;
      dazu(f->rechteck, {nummer, tr(f->typName()), f->autor, f->text, statusText(f->status), f->alleAntworten()});
    }
    for (auto& [ort, zeile] : hier) aus.push_back(std::move(zeile));
  }
  return aus;
}

std::string kommentareAlsCsv(const std::vector<KommentarZeile>& zeilen) {
  // The mark in front tells spreadsheets that UTF-8 follows. The heading is translated as one
  // string, so a translation must keep its five semicolons, or headings and columns no longer
  // match.
  std::string aus = "\uFEFF" + tr("Seite;Art;Autor;Inhalt;Status;Antworten") + "\r\n";
  for (const KommentarZeile& z : zeilen) {
    aus += std::to_string(z.seite);
    for (const std::string& zelle : {z.art, z.autor, z.inhalt, z.status, antwortTexte(z.antworten)}) {
      aus += ";" + csvZelle(zelle);
    }
    aus += "\r\n";
  }
  return aus;
}

Bytes kommentareAlsPdf(const std::vector<KommentarZeile>& zeilen, const std::string& name) {
  using namespace satz;
  Dokument d{.titel = tr("Kommentare {0}", {name}),
             .blatt = {A4.hoehe * PUNKTE_JE_MM, A4.breite * PUNKTE_JE_MM, 28, 28, 28, 28}};
  d.kopf = [titel = tr("Kommentare: {0} ({1})", {name, std::to_string(zeilen.size())})](int, int) {
    return std::vector<Block>{Absatz{.teile = {{.text = titel}}, .groesse = 14, .fett = true, .nach = 8}};
  };
  d.fuss = [](int seite, int seiten) {
    const std::string text = tr("Seite {0} von {1}", {std::to_string(seite), std::to_string(seiten)});
    return std::vector<Block>{Absatz{.teile = {{.text = text}}, .groesse = 8, .buendig = Buendig::rechts}};
  };
  if (zeilen.empty()) {
    d.inhalt = {Absatz{.teile = {{.text = tr("Keine Kommentare.")}}}};
    return pdf(d);
  }
  Tabelle tabelle{.spalten = {{40}, {86}, {80}, {0, 3}, {64}, {0, 3}}, .kopfzeilen = 1, .linie = 1, .rand = 5};
  // This reference ends with the next `emplace_back` into `tabelle.zeilen`, so the heading must be
  // complete before the first comment is added. It has to stay the first row, which `kopfzeilen` =
  // 1 makes the heading.
  std::vector<Zelle>& kopf = tabelle.zeilen.emplace_back();
  for (const auto wort : {trSpaeter("Seite"), trSpaeter("Art"), trSpaeter("Autor"), trSpaeter("Inhalt"),
                          trSpaeter("Status"), trSpaeter("Antworten")}) {
    kopf.push_back({Absatz{.teile = {{.text = tr(wort)}}, .groesse = 9, .fett = true, .buendig = Buendig::mitte}});
  }
  for (const KommentarZeile& z : zeilen) {
    std::vector<Zelle>& zeile = tabelle.zeilen.emplace_back();
    for (const std::string& text :
         {std::to_string(z.seite), z.art, z.autor, z.inhalt, z.status, antwortTexte(z.antworten)}) {
      zeile.push_back({zellentext(text)});
    }
  }
  d.inhalt = {std::move(tabelle)};
  return pdf(d);
}

std::vector<Messwert> messwerteListe(const SeitenListe& seiten) {
  std::vector<Messwert> aus;
  std::vector<std::pair<const SeitenEintrag*, const Anmerkung*>> gezaehlt;
  int nummer = 0;
  for (const SeitenEintragPtr& seite : seiten) {
    ++nummer;
    for (const AnmerkungPtr& a : seite->anmerkungen) {
      const auto wert = gemessen(*a);
      const auto schon = [&](const auto& g) { return geteilt(*g.first, *g.second, *seite, *a); };
      // Of a shape on several parts of a divided page only the first is listed, under the number
      // of its page; otherwise the sums would hold it twice.
      if (!wert || std::ranges::any_of(gezaehlt, schon)) continue;
      gezaehlt.emplace_back(seite.get(), a.get());
      const bool ohneMassstab = a->art == AnmerkungsArt::zaehlen || a->art == AnmerkungsArt::winkel;
      // Filled by position: the first four are strings, so a swap would compile and put texts into
      // wrong columns. The last takes the larger of two numbers of decimals, so that neither cuts
      // the other.
      aus.push_back({artName(a->art), a->autor, messName(*a), wert->second,
                     ohneMassstab ? std::nullopt : std::optional(a->massstab / punkteJeEinheit(seite->seite)), nummer,
                     wert->first, std::max(sichtbareStellen(wert->first), a->messStellenWirksam())});
    }
  }
  return aus;
}

std::string messwerteAlsCsv(const std::vector<Messwert>& werte) {
  std::string aus = "\uFEFF" + tr("Seite;Art;Wert;Einheit;Maßstab;Bezeichnung;Autor") + "\r\n";
  std::vector<Messwert> summen;  // by kind and unit
  for (const Messwert& m : werte) {
    const std::string massstab = m.massstab ? massstabText(*m.massstab) : "";
    aus += std::to_string(m.seite) + ";" + csvZelle(m.art) + ";" +
           zahlText(mitStellen(m.einheit) ? m.stellen : 0, m.wert) + ";" + csvZelle(m.einheit) + ";" + massstab + ";" +
           csvZelle(m.bezeichnung) + ";" + csvZelle(m.autor) + "\r\n";
    // Adding up angles would tell nothing, so they have rows but no sum.
    if (m.einheit == "°") continue;
    // Kinds are compared by their translated names, so lengths in metres under different names get
    // sums of their own.
    const auto summe =
        std::ranges::find_if(summen, [&](const Messwert& s) { return s.art == m.art && s.einheit == m.einheit; });
    if (summe == summen.end()) {
      summen.push_back(m);
    } else {
      summe->wert += m.wert;
      // 1.5 with one decimal and 2.25 with two sum to 3.75 with two.
      summe->stellen = std::max(summe->stellen, m.stellen);
    }
  }
  if (!summen.empty()) aus += "\r\n";
  for (const Messwert& s : summen) {
    // The empty first column puts the sum under the kind, and three empty ones at the end fill up
    // the seven columns of the heading.
    aus += ";" + csvZelle(tr("Summe {0}", {s.art})) + ";" + zahlText(mitStellen(s.einheit) ? s.stellen : 0, s.wert) +
           ";" + csvZelle(s.einheit) + ";;;\r\n";
  }
  return aus;
}

}  // namespace ostrel
