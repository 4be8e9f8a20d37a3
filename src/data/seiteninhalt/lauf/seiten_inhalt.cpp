#include "data/seiteninhalt/lauf/seiten_inhalt.h"

#include <utility>

#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "engine/arbeiter.h"

namespace ostrel {

bool InhaltAuftrag::leer() const {
  return objekte.empty() && seitenTexte.empty() && texte.empty() && zusaetze.empty() && ocr.empty() && !ueberlagerung &&
         !graustufen && !einfaerben && schriften.empty() && !optimieren && !alsBildDpi && schwaerzung.empty();
}

namespace {

InhaltErgebnis schreiben(Bytes pdf, const InhaltAuftrag& a) {
  InhaltErgebnis e;
  InhaltLauf lauf(std::move(pdf), e.hinweise, a.nummern);
  const auto durchgang = [&](bool noetig, auto&& pass) {
    if (!noetig) return;
    pass();
    lauf.abschliessen();
  };
  durchgang(!a.objekte.empty(), [&] { objekteAendern(lauf, a.objekte); });
  durchgang(!a.seitenTexte.empty(), [&] { seitenTexteSetzen(lauf, a.seitenTexte); });
  durchgang(!a.texte.empty(), [&] { texteAendern(lauf, a.texte); });
  durchgang(!a.zusaetze.empty(), [&] { zusaetzeSetzen(lauf, a.zusaetze, a.schrift); });
  durchgang(!a.ocr.empty(), [&] { textebeneSetzen(lauf, a.ocr); });
  durchgang(a.ueberlagerung.has_value(), [&] { ueberlagern(lauf, *a.ueberlagerung); });
  durchgang(a.graustufen, [&] { e.farben = graustufen(lauf); });
  durchgang(a.einfaerben.has_value(), [&] { e.farben = einfaerben(lauf, *a.einfaerben); });
  durchgang(!a.schriften.empty(), [&] { e.schriften = schriftenErsetzen(lauf, a.schriften); });
  durchgang(a.optimieren.has_value(), [&] { e.optimiert = bilderOptimieren(lauf, *a.optimieren); });
  durchgang(a.alsBildDpi.has_value(), [&] { e.alsBild = seitenAlsBild(lauf, *a.alsBildDpi); });
  durchgang(!a.schwaerzung.empty(), [&] { schwaerzen(lauf, a.schwaerzung, a.schwaerzStil); });
  e.pdf = lauf.fertig();
  return e;
}

}  // namespace

Aufgabe<InhaltErgebnis> seitenInhaltSchreiben(Bytes pdf, InhaltAuftrag auftrag) {
  co_return co_await BackgroundWorker::compute(
      [pdf = std::move(pdf), auftrag = std::move(auftrag)]() mutable { return schreiben(std::move(pdf), auftrag); });
}

}  // namespace ostrel
