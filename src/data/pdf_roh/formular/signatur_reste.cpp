// What is left of signatures that were removed.
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"

namespace ostrel {

namespace {

// Tells whether `alt` occurred anywhere in the value. Lists and entries are searched first, then
// the value's own key is renamed and keeps its content.
bool umbenannt(PdfWert& wert, std::string_view alt, const std::string& neu) {
  if (!wert.enthaelt(alt)) return false;
  if (wert.istListe()) {
    for (PdfWert& w : wert.listeAendern()) umbenannt(w, alt, neu);
    return true;
  }
  // A copy, since `setzen` changes the entries during the loop. Each `w` is a copy too and has to
  // be put back.
  const std::vector<PdfWert::Eintrag> eintraege = wert.eintraege();
  for (auto [schluessel, w] : eintraege) {
    umbenannt(w, alt, neu);
    wert.setzen(schluessel, w);
  }
  if (wert.hat(alt)) {
    wert.setzen(neu, wert[alt]);
    wert.entfernen(alt);
  }
  return true;
}

}  // namespace

// Returns positions in /Annots, not object numbers. They hold just until that list changes.
std::set<int> signaturbilder(const PdfObjekte& roh, int seite, bool felder) {
  const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  std::set<int> aus;
  for (size_t i = 0; i < liste.size(); ++i) {
    const PdfWert a = roh.dict(liste[i]);
    if (a.hat("/OstrelSignaturbild") ||
        (felder && a["/Subtype"].istName("/Widget") && roh.geerbt(a, "/FT").istName("/Sig")))
      aus.insert(int(i));
  }
  return aus;
}

void signaturResteTilgen(PdfRoh& roh) {
  // With `false`, signature fields stay and only the marked pictures go.
  for (const int seite : roh.seitenNummern()) annotationenEntfernen(roh, seite, signaturbilder(roh, seite, false));
  for (const int n : roh.mitSchluessel("/ByteRange")) {
    PdfWert w = roh.objekt(n);
    if (umbenannt(w, "/ByteRange", "/OstrelAlt")) roh.setzen(n, std::move(w));
  }
  formularvorgabenKuerzen(roh);
}

}  // namespace ostrel
