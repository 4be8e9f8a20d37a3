// Designing a form with a field tool: fields are drawn, copied, aligned, deleted, and asked what they are like.
#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/modell/formular/feld_ablage.h"
#include "oberflaeche/kontextmenue.h"
#include "widgets/kern/editor_kontext.h"
#include "widgets/werkzeuge/anmerkungs_steuerung.h"

namespace ostrel {

class FeldEntwurf : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  bool geste(Geste geste) override;
  void geaendert(const SeitenStand& vorher) override;
  Aufgabe<bool> vorDemSpeichern() override;

  Aufgabe<> bearbeiten(FormFeldPtr feld);  // its properties, or its end
  // The context menu of the field there; nothing outside the field tools, and where no field lies.
  std::optional<std::vector<KontextEintrag>> menue(const std::optional<SeitenStelle>& ort);
  bool kannEinfuegen() const;  // "Einfügen" means copied fields now
  void einfuegen(int seite, std::optional<PdfPunkt> bei = {});
  // Fields of pages that are gone, by the pages that have taken their place: they lie there as they did.
  void behalten(const std::map<int, std::vector<FormFeldPtr>>& felder);

 private:
  using Felder = std::vector<FormFeldPtr>;

  AnmerkungsSteuerung& st() const;
  bool darf() const;  // tells the user when the document must not be changed
  Feldnamen namen() const;
  Felder alleFelder() const;
  std::vector<std::string> namenListe() const;
  std::optional<int> seiteVon(const FormFeldPtr& feld) const;
  Felder gruppe(const FormFeldPtr& feld) const;  // what goes with it: a field of the file goes with all its widgets
  Felder mitGruppen(const Felder& felder) const;
  FormFeldPtr jetzt(const FormFeldPtr& feld) const;

  Aufgabe<> anlegen(int seite, FeldTyp typ, PdfRechteck rechteck);
  FormFeldPtr entwurf(int seite, FeldTyp typ, PdfRechteck rechteck) const;
  std::string umbenennenFehler(const FormFeld& feld, const std::string& name) const;  // why not; empty: it may be
  void uebernehmen(const FormFeldPtr& feld, const FormFeld& antwort);
  void gruppeUnterscheiden(const std::string& name);
  void neueUnterscheiden(const std::vector<std::pair<int, FormFeldPtr>>& knoepfe);
  void knopfHatGruppeVerlassen(const std::string& alt, const std::string& neu);
  void knoepfeZaehlbarMachen(const std::string& name);
  FormFeldPtr mitFreiemWert(const FormFeldPtr& knopf) const;
  void summandenFormatieren(const FormFeld& summe);
  void ersetzen(const std::map<FormFeldPtr, FormFeldPtr>& ersatz, const std::function<void()>& danach = {});
  bool imBlick(const Felder& felder);
  void kopieren(const Felder& felder);
  void ausschneiden(const Felder& felder);
  void loeschen(const Felder& felder, bool kommenWieder = false);
  std::function<bool(const std::string&)> fehlendeQuelle(const Feldnamen& weg) const;
  FeldWerte quellenStreichen(const Feldnamen& weg);  // answers what to empty then
  void ausrichten(const Felder& felder, const FormFeldPtr& bezug, std::string_view modus);
  void pflichtUmschalten(const FormFeldPtr& feld);
  // The ways of its copies.
  Aufgabe<Felder> gedruckte(int seite) const;
  std::vector<PdfPunkt> darunter(int seite, const FormFeld& feld, int anzahl, const Felder& gedruckte,
                                 bool darueber = false) const;
  bool aufDerSeite(int seite, const PdfRechteck& r) const;
  using Summen = std::map<FormFeldPtr, FormFeldPtr>;  // as they are, and as they are to be
  Felder aufrecht(int seite, Felder felder) const;    // as one sees them there
  Felder aufrechte(int seite) const;                  // those of the page
  Felder felderAnderswo(int seite) const;
  // `amPlatz`: not just beside their models, over lines that they do not belong to.
  void kopienHinzufuegen(int seite, const Felder& kopierte, Felder& neue, bool amPlatz = true);
  void hiesigeQuellenNennen(const Felder& neue);
  void kopienVerlegt(int seite, const Felder& verlegte, const Felder& alte);       // `alte`: as they were on this page
  std::pair<Felder, Felder> mitVorbildern(int seite, const Felder& felder) const;  // models and their copies
  void eigeneQuellen(int seite, const std::pair<Felder, Felder>& paare, bool nurFehlende = false);
  bool wartet(const FormFeld& vorbild, const FormFeld& kopie) const;  // for the fields of its line
  void zeilenErgaenzen(int seite, const Felder& neue);
  void spaltenErgaenzen(int seite, const Felder& neue);
  void saldenFortfuehren(int seite, const Felder& vorher, const Feldnamen& weg = {}, const Felder& neue = {});
  void unfertigeZeilenNennen();
  Felder ungezaehlte(const FormFeld& summe, const Felder& felder) const;
  void nachruecken(Summen& summen, const Felder& hier, const Felder& neue, const Felder& vorher = {}) const;
  void uebergangene(Summen& weitere, int seite, const Felder& neue) const;
  void aufgenommen(const Summen& summen);  // their new fields that are copies
  void summenVerlassen(int seite, const FormFeld& kopie);
  void tabellenwechselAnbieten(int seite, const Felder& vorher, bool vonAnderswo);
  void alteTabelleVerlassen(int seite, const Felder& felder, const Felder& vorher, bool vonAnderswo);
  void vorbilderUmbenennen(const std::string& alt, const std::string& neu);
  void felderVermissen(const SeitenListe& vorher);
  void neueBlaetterMitzaehlen(const SeitenListe& vorher);
  Summen ohneAndereTabellen(int seite, Summen weitere, const Summen& summen) const;
  void mitzaehlenAnbieten(Summen weitere);
  bool angeboteZurueckziehen(const Felder& verlegte);
  void rechnungenSetzen(const Summen& summen);
  void quellenErgaenzen(const Summen& summen);
  Aufgabe<> duplizieren(int seite, FormFeldPtr feld);
  Aufgabe<> mehrereKopien(int seite, FormFeldPtr feld);
  std::vector<KontextEintrag> ausrichtungen(const Felder& felder, const FormFeldPtr& bezug);

  struct Vorbild {
    std::string name;
    std::set<std::vector<std::string>> quellen{};  // of the copy, as its places told them
    std::set<std::string> summen{};                // that have taken it in by themselves
    std::set<std::string> ohne{};                  // that somebody has told not to count it
    std::set<std::string> eigene{};                // what it counts that was copied with it
  };

  Feldnamen _verschwundene;                       // that totals may still name
  std::map<std::string, int64_t> _schnittseiten;  // where fields were cut, by their names
  Feldnamen _geholte;                             // that came from another page
  Feldnamen _genannte;                            // what was told when the form was saved
  std::map<int, Feldnamen> _angebote;             // to count these, by the numbers of their messages
  std::map<std::string, Vorbild> _vorbilder;      // by the names of their copies
};

}  // namespace ostrel
