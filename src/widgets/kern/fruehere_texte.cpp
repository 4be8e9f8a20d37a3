#include "widgets/kern/fruehere_texte.h"

namespace ostrel {

void FruehereTexte::geaendert(const SeitenStand& vorher) {
  for (const SeitenEintragPtr& s : *vorher) {
    if (s->texte.empty()) continue;
    const auto hier = e->seiteMit(s->kennung);
    if (!hier || e->eintrag(*hier)->seite == s->seite) continue;
    for (const TextAenderung& t : s->texte) _wechsel.emplace(t.alt, t.neuText());
  }
}

}  // namespace ostrel
