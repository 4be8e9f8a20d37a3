/*
 * Creates the parts that make up an editor, all bound to one shared context. PdfEditorZustand
 * calls this when it starts and hands the result to beginnen(). From then on the screen finds
 * single parts by type, or walks through them for layers, movements and pending input. A new
 * feature joins the editor by an entry in this list; the screen itself needs a change only if it
 * has to address that part directly.
 */
#include "screens/editor_teile.h"

#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/auswahl_leiste.h"
#include "widgets/anmerkungen/hilfslinien_befehle.h"
#include "widgets/anmerkungen/massstab_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/lineal_griffe.h"
#include "widgets/ansicht/ansicht_befehle.h"
#include "widgets/ansicht/praesentation.h"
#include "widgets/ansicht/vorlese_leiste.h"
#include "widgets/ausgabe/druck_befehle.h"
#include "widgets/ausgabe/export_befehle.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/eigenschaften/eigenschaften_teil.h"
#include "widgets/einfuegen/einfuege_befehle.h"
#include "widgets/formular/feld_entwurf.h"
#include "widgets/formular/formular_austausch.h"
#include "widgets/formular/formular_befehle.h"
#include "widgets/formular/formular_erkennung.h"
#include "widgets/kern/fruehere_texte.h"
#include "widgets/kommentare/anmerkungs_menue.h"
#include "widgets/kommentare/kommentar_befehle.h"
#include "widgets/kommentare/kommentar_dateien.h"
#include "widgets/kommentare/verweis_befehle.h"
#include "widgets/leisten/hauptmenue.h"
#include "widgets/leisten/seiten_kontextmenue.h"
#include "widgets/leisten/seitenleiste.h"
#include "widgets/leisten/werkzeugleiste.h"
#include "widgets/lesezeichen/ebenen_befehle.h"
#include "widgets/lesezeichen/lesezeichen_befehle.h"
#include "widgets/lesezeichen/lesezeichen_listen.h"
#include "widgets/schutz/pruef_befehle.h"
#include "widgets/schutz/schwaerz_befehle.h"
#include "widgets/schutz/signatur_befehle.h"
#include "widgets/seiten/dokument_befehle.h"
#include "widgets/seiten/seiten_befehle.h"
#include "widgets/seiten/seiten_raster.h"
#include "widgets/seiten/seiten_suche.h"
#include "widgets/seiten/seiten_umbau.h"
#include "widgets/text/editor_suche.h"
#include "widgets/text/ersetzen_befehle.h"
#include "widgets/text/objekte_bearbeiten.h"
#include "widgets/text/rechner.h"
#include "widgets/text/schriften_befehle.h"
#include "widgets/text/text_auswahl.h"
#include "widgets/text/text_bearbeiten.h"

namespace ostrel {

// The entries are constructed from top to bottom, and the context receives the list only when all
// are made. A constructor therefore cannot count on finding its neighbours through e; such lookups
// belong in later calls. The position can matter afterwards too: schieben stops at the first part
// that returns true, and haupt() adds layers in the order in which it meets the parts.
// SpeicherBefehle, EditorSuche and AnmerkungsTeil are used by the screen without a check for null,
// so they have to stay in the list.
std::vector<std::shared_ptr<EditorTeil>> editorTeile(const EditorPtr& e) {
  // clang-format off
  return {
      std::make_shared<SeitenBefehle>(e),
      std::make_shared<SeitenSuche>(e),
      std::make_shared<SeitenUmbau>(e),
      std::make_shared<DokumentBefehle>(e),
      std::make_shared<SeitenRasterTeil>(e),
      std::make_shared<EditorSuche>(e),
      std::make_shared<AnmerkungsTeil>(e),
      std::make_shared<FeldEntwurf>(e),
      std::make_shared<AnmerkungsBefehle>(e),
      std::make_shared<AuswahlLeiste>(e),
      std::make_shared<MassstabBefehle>(e),
      std::make_shared<HilfslinienBefehle>(e),
      std::make_shared<EigenschaftenTeil>(e),
      std::make_shared<EinfuegeBefehle>(e),
      std::make_shared<AnsichtBefehle>(e),
      std::make_shared<FruehereTexte>(e),
      std::make_shared<SpeicherBefehle>(e),
      std::make_shared<ExportBefehle>(e),
      std::make_shared<DruckBefehle>(e),
      std::make_shared<WerkzeugleistenTeil>(e),
      std::make_shared<LinealTeil>(e),
      std::make_shared<KommentarBefehle>(e),
      std::make_shared<KommentarDateien>(e),
      std::make_shared<AnmerkungsMenue>(e),
      std::make_shared<LesezeichenBefehle>(e),
      std::make_shared<LesezeichenListen>(e),
      std::make_shared<EbenenBefehle>(e),
      std::make_shared<SeitenleistenTeil>(e),
      std::make_shared<VerweisBefehle>(e),
      std::make_shared<FormularBefehle>(e),
      std::make_shared<FormularErkennung>(e),
      std::make_shared<FormularAustausch>(e),
      std::make_shared<SignaturBefehle>(e),
      std::make_shared<SchwaerzBefehle>(e),
      std::make_shared<PruefBefehle>(e),
      std::make_shared<TextBearbeiter>(e),
      std::make_shared<ErsetzenBefehle>(e),
      std::make_shared<TextAuswahlBefehle>(e),
      std::make_shared<ObjektBefehle>(e),
      std::make_shared<SchriftenBefehle>(e),
      std::make_shared<Rechner>(e),
      std::make_shared<HauptmenueTeil>(e),
      std::make_shared<SeitenKontextmenue>(e),
      std::make_shared<VorleseTeil>(e),
      std::make_shared<PraesentationsTeil>(e),
  };
  // clang-format on
}

}  // namespace ostrel
