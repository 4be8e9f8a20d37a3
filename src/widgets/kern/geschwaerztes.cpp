#include "widgets/kern/geschwaerztes.h"

#include <algorithm>

#include "data/dokument/seiten_zeichen.h"
#include "data/modell/text/geschwaerzter_text.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

std::vector<std::string> kommentarTexte(const SeitenEintrag& seite) {
  std::vector<std::string> aus;
  const auto antworten = [&](const std::vector<Antwort>& liste) {
    for (const Antwort& a : liste) aus.push_back(a.text);
  };
  for (const AnmerkungPtr& a : seite.anmerkungen) {
    if (a->art == AnmerkungsArt::link) continue;
    aus.push_back(ohneMarken(a->text));
    antworten(a->antworten);
  }
  for (const FremdeAnmerkungPtr& f : seite.fremde) {
    if (f->entfernt) continue;
    aus.push_back(f->text);
    antworten(f->alleAntworten());
  }
  return aus;
}

}  // namespace

Aufgabe<std::vector<std::string>> vorgemerkteTexte(EditorPtr e) {
  co_await e->anzeige->abwarten();
  const SeitenStand stand = e->bearbeitung->stand();
  const std::vector<PdfPagePtr> seiten = e->anzeige->seiten();
  std::vector<std::string> aus;
  for (size_t i = 0; i < std::min(stand->size(), seiten.size()); ++i) {
    std::vector<PdfRechteck> hier;
    for (const AnmerkungPtr& a : (*stand)[i]->anmerkungen)
      if (a->art == AnmerkungsArt::schwaerzung) hier.push_back(a->rahmen());
    if (hier.empty()) continue;
    const auto zeichen = co_await seitenZeichenLaden(seiten[i]);
    if (!zeichen) continue;
    for (const PdfRechteck& r : hier) aus.push_back(textInRechtecken(*zeichen, {r}, 1000));
  }
  co_return aus;
}

Aufgabe<Wiederholungen> wiederholungen(EditorPtr e, std::vector<std::string> texte) {
  const GeschwaerzterText gesucht(texte);
  const PdfBearbeitung& b = *e->bearbeitung;
  Wiederholungen ergebnis;
  std::vector<std::string>& aus = ergebnis.orte;
  const auto verraet = [&](const std::string& text) { return gesucht.stehtIn(text); };
  const auto pruefen = [&](std::string wo, const std::string& text) {
    if (verraet(text) && std::ranges::find(aus, wo) == aus.end()) aus.push_back(std::move(wo));
  };
  if (gesucht.leer()) co_return ergebnis;
  co_await e->anzeige->abwarten();
  const std::vector<PdfPagePtr> seiten = e->anzeige->seiten();  // with the links that are not ours
  std::vector<std::string> kommentare, links;
  for (int i = 0; i < b.seitenzahl(); ++i) {
    const SeitenEintragPtr seite = e->eintrag(i);
    if (std::ranges::any_of(kommentarTexte(*seite), verraet)) kommentare.push_back(std::to_string(i + 1));
    bool link = std::ranges::any_of(seite->anmerkungen,
                                    [&](const auto& a) { return a->art == AnmerkungsArt::link && verraet(a->text); });
    if (!link && size_t(i) < seiten.size())
      link = std::ranges::any_of(co_await seiten[size_t(i)]->loadLinks(false),
                                 [&](const PdfLink& l) { return l.url && verraet(*l.url); });
    if (link) links.push_back(std::to_string(i + 1));
  }
  if (!kommentare.empty()) aus.push_back(tr("Kommentare (Seite {0})", {verbunden(kommentare, ", ")}));
  ergebnis.kommentare = !kommentare.empty();
  if (!links.empty()) aus.push_back(tr("Linkadressen (Seite {0})", {verbunden(links, ", ")}));
  for (const Lesezeichen& l : co_await e->bearbeitung->lesezeichen()) {
    pruefen(tr("Lesezeichen „{0}“", {l.titel}), l.titel);
    ergebnis.lesezeichen = ergebnis.lesezeichen || verraet(l.titel);
  }
  for (const auto& [name, wert] : b.metadaten) pruefen(tr("Dokumenteigenschaften"), wert);
  for (const AnhangPtr& a : b.anhaenge())
    if (!a->seite) pruefen(tr("Anhang „{0}“", {a->name}), a->name + " " + a->beschreibung);
  for (const auto& [name, skript] : b.skripte()) pruefen(tr("Skript „{0}“", {name}), name + " " + skript);
  for (const SeitenEintragPtr& seite : b.eintraege())
    pruefen(tr("Seitenbeschriftungen"), seite->beschriftung.value_or(""));
  for (const Ebene& ebene : b.ebenen()) pruefen(tr("Ebenen"), ebene.name);
  co_return ergebnis;
}

}  // namespace ostrel
