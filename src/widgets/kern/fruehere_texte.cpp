/*
 * Collects pairs of old and new wording, in geaendert from pages whose content was exchanged, in
 * gespeichert by comparing fields and typed texts with those kept at the last call.
 */
#include "widgets/kern/fruehere_texte.h"

namespace ostrel {

void FruehereTexte::geaendert(const SeitenStand& vorher) {
  for (const SeitenEintragPtr& s : *vorher) {
    if (s->texte.empty()) continue;
    const auto hier = e->seiteMit(s->kennung);
    // While the entry still has the same page, its own list of changes tells them.
    if (!hier || e->eintrag(*hier)->seite == s->seite) continue;
    for (const TextAenderung& t : s->texte) _wechsel.emplace(t.alt, t.neuText());
  }
}

void FruehereTexte::gespeichert() {
  std::map<std::string, std::string> felder;
  std::map<int64_t, std::vector<AnmerkungPtr>> getippt;
  for (const SeitenEintragPtr& s : e->bearbeitung->eintraege()) {
    for (const FormFeldPtr& f : s->felder)
      if (!f->istAuswahl() && f->optionen.empty()) felder[f->name] = f->wert;
    for (const AnmerkungPtr& a : s->anmerkungen)
      if (a->art == AnmerkungsArt::text || a->art == AnmerkungsArt::textkasten) getippt[s->kennung].push_back(a);
  }
  for (const auto& [name, alt] : _felder)
    if (const auto f = felder.find(name); f != felder.end() && f->second != alt) _wechsel.emplace(alt, f->second);
  // Typed texts have no name to match, so within a page two count as one rewritten when their
  // first points lie closer than the font size.
  for (const auto& [seite, alte] : _getippt)
    for (const AnmerkungPtr& a : alte)
      for (const AnmerkungPtr& b : getippt[seite])
        if (a->text != b->text && abstand(a->punkte.front(), b->punkte.front()) < a->schriftgroesse)
          _wechsel.emplace(a->text, b->text);
  _felder = std::move(felder);
  _getippt = std::move(getippt);
}

}  // namespace ostrel
