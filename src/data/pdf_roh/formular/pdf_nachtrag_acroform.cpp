// Which fields the file has, their names, and the form that lists them.
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"

#include <map>

#include "data/pdf_roh/formular/acroform.h"
#include "data/pdf_roh/formular/pdf_feldnamen.h"

namespace ostrel::acroform {

namespace {

// Bounds the climb over /Parent in feldVon: in a file whose fields name each other as parents it
// would otherwise go on forever.
constexpr int laengsteKette = 256;

// /Kids alone makes a field only where there is no /Type, since the nodes of the page tree hold
// /Kids as well. baumSchreiben ends its climb at a parent that is no field.
bool istFeld(const PdfWert& w) {
  return w.istDict() && (w.hat("/FT") || w.hat("/T") || (w.hat("/Kids") && !w.hat("/Type")));
}

// What belongs to the field where it is one object with its widget.
constexpr const char* feldSchluessel[] = {"/T",      "/FT", "/V",  "/DV", "/Ff",   "/Opt", "/I",
                                          "/MaxLen", "/TU", "/TM", "/AA", "/Lock", "/SV"};

// The part of a full name that belongs to the fields above. A dot at the end separates nothing.
std::string davor(const std::string& name) {
  // "Adresse.Ort" gives "Adresse". "Ort" gives nothing, and neither does "Adresse.", where no part
  // follows the dot.
  const size_t punkt = name.rfind('.');
  return punkt == std::string::npos || getrimmt(name.substr(punkt + 1)).empty() ? "" : name.substr(0, punkt);
}

}  // namespace

using namespace feldbits;

// Values change under the old names first, then the fields are renamed, and at the end the lists
// of children are written out of the /Parent entries. So a step in between moves a field by
// setting its /Parent.
void AcroForm::schreiben() {
  annotationenIndirekt(roh);
  if (!auftrag.bestand && !auftrag.seiten.empty()) formulareUebernehmen(roh, auftrag.seiten, auftrag.quellen);
  sammeln();
  // Joins by the names as they were. The groups come after it, since only the fields that are left
  // need the right parent.
  gleicheVerbinden(&Feld::name);
  gruppenVerbinden();
  if (widgets.empty() && platzhalter.empty()) return;
  schriftenAnlegen();
  for (const Feld& f : felder) {
    widgetsAendern(f);
    if (const auto wert = auftrag.schalterWerte.find(f.name); wert != auftrag.schalterWerte.end()) {
      schalten(f, wert->second);
    }
    if (const auto wert = auftrag.bildWerte.find(f.name); wert != auftrag.bildWerte.end()) bebildern(f, wert->second);
    if (auftrag.ohneSignaturen) signaturEntfernen(f);
  }
  // The list has one FormFeld for each widget. The one marked `umgebaut` speaks for the whole
  // field, or the first where none is marked. It must not be empty: at(0) would throw.
  const auto umgebaut = [&](const Feld& f) -> FormFeldPtr {
    const auto neu = auftrag.umgebauteFelder.find(f.name);
    if (neu == auftrag.umgebauteFelder.end()) return nullptr;
    const auto ort = std::ranges::find_if(neu->second, &FormFeld::umgebaut);
    return ort == neu->second.end() ? neu->second.at(0) : *ort;
  };
  std::map<std::string, std::string> namen;
  for (const Feld& f : felder)
    if (const FormFeldPtr neu = umgebaut(f); neu && neu->name != f.name && !getrimmt(neu->name).empty())
      namen[f.name] = neu->name;
  if (!namen.empty()) {
    // Fields that keep their name go in as well, because skripteUmbenennen expects the names of
    // all. try_emplace leaves the renamed ones as they are.
    for (const Feld& f : felder) namen.try_emplace(f.name, f.name);
    skripteUmbenennen(roh, namen);
  }
  // Names last: everything else finds fields by their old ones. New fields meet what is called like them then.
  for (Feld& f : felder)
    if (const FormFeldPtr neu = umgebaut(f)) umbauen(f, *neu);
  // A new name may be that of another field: now the two become one. This also keys nachName by
  // the new names.
  gleicheVerbinden(&Feld::jetzt);
  for (const Platzhalter& p : platzhalter) neuesFeldSchreiben(p);
  unterDieKommentare();
  formSchreiben();
}

// Goes through the pages in order. One that lies beyond auftrag.seiten, or has no entry there,
// gets the source -1, so the fields of all such pages count as coming from one place.
void AcroForm::sammeln() {
  std::unordered_set<int> gesehen;
  std::unordered_map<int, size_t> nachNummer;
  PdfStuecke annotation;
  size_t i = 0;
  for (const int seite : roh.seitenNummern()) {
    const bool bekannt = i < auftrag.seiten.size() && auftrag.seiten[i];
    const int quelle = bekannt ? auftrag.seiten[i]->quelle : -1;
    ++i;
    const std::vector<PdfWert> annotationen = roh.array(roh.objekt(seite)["/Annots"]).liste();
    for (const PdfWert& verweis : annotationen) {
      const int n = verweis.verweis();
      roh.stuecke(verweis, annotation);
      // `gesehen` serves both kinds: what carries the mark is taken as a placeholder only, even if
      // it is a widget, and an annotation that two pages list counts once, for the first.
      if (!annotation["/OstrelFeld"].empty() && gesehen.insert(n).second) platzhalter.push_back({n, seite});
      if (!roh.istName(annotation, "/Subtype", "/Widget") || !gesehen.insert(n).second) continue;
      widgets.push_back(n);
      Feld feld = feldVon(n);
      feld.quelle = quelle;
      // felder.size() is taken before the push, so it is the index of the new field. A known field
      // gives its old index and keeps the source of the page where it was first met.
      const auto [stelle, neu] = nachNummer.try_emplace(feld.nummer, felder.size());
      if (neu) felder.push_back(std::move(feld));
      felder[stelle->second].widgets.push_back(n);
    }
  }
}

// Pages that were written anew bring their fields along a second time, some by an older name, but one name is one
// field.
void AcroForm::gleicheVerbinden(std::string Feld::*name) {
  // The first field of a name takes the widgets of the later ones. Fields without a name stay
  // apart.
  std::unordered_map<std::string, size_t> erste;
  for (size_t i = 0; i < felder.size(); ++i) {
    Feld& f = felder[i];
    if ((f.*name).empty()) continue;
    const auto [ort, neu] = erste.try_emplace(f.*name, i);
    Feld& ziel = felder[ort->second];
    // The same source and the same old name mean that the document itself has several objects of
    // that name, and these stay separate: three buttons 10, 11 and 12 that each have /T (Wahl)
    // remain three fields.
    if (neu || (ziel.quelle == f.quelle && ziel.name == f.name)) continue;
    widgetsAbgeben(f, ziel);
  }
  std::erase_if(felder, [](const Feld& f) { return f.widgets.empty(); });
  // nachName points into `felder`, so it has to be built again after fields were erased. Of equal
  // names the first counts.
  nachName.clear();
  for (const Feld& f : felder) nachName.try_emplace(f.*name, &f);
  if (auftrag.bestand) felderOhneWidgets(roh, aufgeloest);
}

// `gruppen` has the first object met for each full name. If "Adresse" is there as 20 and once more
// as 25, a field under 25 moves to 20. A field whose direct parent has no /T stays where it is.
void AcroForm::gruppenVerbinden() {
  for (const Feld& f : felder) {
    const auto gruppe = gruppen.find(f.darueber);
    const PdfWert oben = roh.objekt(f.nummer)["/Parent"];
    if (gruppe == gruppen.end() || !roh.objekt(oben.verweis()).hat("/T") || oben.verweis() == gruppe->second) continue;
    roh.setzen(f.nummer, "/Parent", PdfWert::verweis(gruppe->second));
    ausGruppeNehmen(oben.verweis(), f.nummer);
  }
  if (auftrag.bestand) felderOhneWidgets(roh, aufgeloest);
}

void AcroForm::ausGruppeNehmen(int gruppe, int feld) {
  std::vector<PdfWert> kinder = roh.array(roh.objekt(gruppe)["/Kids"]).liste();
  std::erase(kinder, PdfWert::verweis(feld));
  if (kinder.empty()) aufgeloest.insert(gruppe);
  roh.setzen(gruppe, "/Kids", PdfWert::liste(std::move(kinder)));
}

// Both option lists are read before the loop, which takes /Opt from a widget that is one object
// with its field.
void AcroForm::widgetsAbgeben(Feld& von, Feld& an) {
  const auto optionen = [&](const Feld& f) { return roh.array(roh.objekt(f.nummer)["/Opt"]).liste(); };
  const bool knoepfe = roh.geerbt(roh.objekt(an.nummer), "/FT").istName("/Btn");
  std::vector<PdfWert> alle = optionen(an), weitere = optionen(von);
  // Export values belong to buttons by their place, so the lists are joined only if each has one
  // entry per widget: [(A) (B)] for two buttons and [(C)] for one become [(A) (B) (C)]. After a
  // short list the values would move to the wrong buttons.
  const bool jeKnopf = knoepfe && alle.size() == an.widgets.size() && weitere.size() == von.widgets.size();
  const int feld = getrenntesFeld(an);
  for (const int w : von.widgets) {
    PdfWert widget = roh.objekt(w);
    // An entry of its own would hide what the widget is to inherit from its new parent.
    for (const char* schluessel : feldSchluessel) widget.entfernen(schluessel);
    widget.setzen("/Parent", PdfWert::verweis(feld));
    roh.setzen(w, std::move(widget));
  }
  if (jeKnopf) {
    alle.insert(alle.end(), weitere.begin(), weitere.end());
    roh.setzen(feld, "/Opt", PdfWert::liste(std::move(alle)));
  }
  // Where field and widget are one object, it lives on as the widget. Only a field object of its
  // own is left over.
  if (std::ranges::find(von.widgets, von.nummer) == von.widgets.end()) aufgeloest.insert(von.nummer);
  an.widgets.insert(an.widgets.end(), von.widgets.begin(), von.widgets.end());
  von.widgets.clear();
}

// A field with one widget may be one object with it: then they part.
int AcroForm::getrenntesFeld(Feld& f) {
  // The old number stays with the widget, since the /Annots of the page refer to it. The field
  // gets a new one, which also goes into f.nummer, so a number read earlier now means the widget.
  // /DA is in both afterwards.
  PdfWert widget = roh.objekt(f.nummer);
  if (!roh.aufloesen(widget["/Subtype"]).istName("/Widget")) return f.nummer;
  PdfWert feld = PdfWert::dict();
  for (const char* schluessel : feldSchluessel) {
    feld.setzen(schluessel, widget[schluessel]);
    widget.entfernen(schluessel);
  }
  feld.setzen("/DA", widget["/DA"]);
  feld.setzen("/Parent", widget["/Parent"]);
  const int neu = roh.neu(std::move(feld));
  widget.setzen("/Parent", PdfWert::verweis(neu));
  roh.setzen(f.nummer, std::move(widget));
  return f.nummer = neu;
}

// One more place of a field.
void AcroForm::anFeldHaengen(int widget, Feld& f) {
  // Parting can change the number of the field, so it comes before /Parent is set.
  const int feld = getrenntesFeld(f);
  PdfWert w = roh.objekt(widget);
  for (const char* schluessel : feldSchluessel) w.entfernen(schluessel);
  w.setzen("/Parent", PdfWert::verweis(feld));
  roh.setzen(widget, std::move(w));
  f.widgets.push_back(widget);
}

// The nearest object with a /T is the field, those above it are groups. Widget 10 without /T,
// under 20 (Ort), under 30 (Adresse), gives the number 20, the name "Adresse.Ort", "Adresse" in
// `darueber` and 30 as the group "Adresse". Where nothing has a name, the widget stands for the
// field.
AcroForm::Feld AcroForm::feldVon(int widget) {
  std::vector<std::pair<int, std::string>> namen;  // from the widget upwards
  int n = widget;
  for (int schritte = 0; n != 0 && schritte < laengsteKette; ++schritte) {
    const PdfWert w = roh.objekt(n);
    const std::string teil = roh.aufloesen(w["/T"]).text();
    if (!teil.empty()) namen.emplace_back(n, teil);
    n = w["/Parent"].verweis();
  }
  Feld feld;
  feld.nummer = namen.empty() ? widget : namen.front().first;
  for (size_t i = namen.size(); i-- > 0;) {
    feld.darueber = feld.name;
    feld.name += (feld.name.empty() ? "" : ".") + namen[i].second;
    if (i > 0) gruppen.try_emplace(feld.name, namen[i].first);
  }
  feld.jetzt = feld.name;
  return feld;
}

void AcroForm::umbenennen(Feld& f, const std::string& name) {
  // From "Adresse.Ort" to "Adresse.Stadt" the parent stays, and with it what is inherited. To
  // "Stadt" it is lost.
  if (davor(name) != f.darueber) {
    // It leaves the fields above it, and takes along what it had from them.
    PdfWert feld = roh.objekt(f.nummer);
    for (const char* erbe : {"/FT", "/Ff", "/V", "/DV", "/DA", "/Q", "/MaxLen", "/Opt"}) {
      // Entries of its own win. geerbt needs the old /Parent, so this has to happen before
      // benennen replaces it.
      if (!feld.hat(erbe)) feld.setzen(erbe, roh.geerbt(feld, erbe));
    }
    roh.setzen(f.nummer, std::move(feld));
  }
  benennen(f.nummer, name);
  f.jetzt = name;
}

// Puts a field where its full name says.
void AcroForm::benennen(int nummer, const std::string& name) {
  const std::string oben = davor(name);
  const std::optional<int> eltern = gruppe(oben);
  PdfWert feld = roh.objekt(nummer);
  // Under a group, "Adresse.Ort" loses 7 + 1 characters and "Ort" remains. Where no group can be
  // had, the name goes into /T in one piece, dots included.
  feld.setzen("/T", PdfWert::text(eltern && !oben.empty() ? name.substr(oben.size() + 1) : name));
  feld.setzen("/Parent", eltern.value_or(0) != 0 ? PdfWert::verweis(*eltern) : PdfWert());
  roh.setzen(nummer, std::move(feld));
}

// The field with this full name that only holds others; made when there is none. 0: the top level. Nothing when the
// name cannot be that of a group.
std::optional<int> AcroForm::gruppe(const std::string& name) {
  if (name.empty()) return 0;
  const std::vector<std::string> teile = geteilt(name, ".");
  const auto leer = [](const std::string& teil) { return getrimmt(teil).empty(); };
  if (std::ranges::any_of(teile, leer)) return {};
  std::string pfad;
  int eltern = 0;
  for (const std::string& teil : teile) {
    pfad += (pfad.empty() ? "" : ".") + teil;
    // This path is the name of a field, as nachName had it after the last gleicheVerbinden.
    if (nachName.contains(pfad)) return {};
    // An unknown path comes in with 0, which means that its object is still to be made.
    int& nummer = gruppen[pfad];
    if (nummer == 0) {
      nummer = roh.neu(PdfWert::dict({{"/T", PdfWert::text(teil)}}));
      if (eltern != 0) roh.setzen(nummer, "/Parent", PdfWert::verweis(eltern));
    }
    eltern = nummer;
  }
  return eltern;
}

// Lists of children and of the topmost fields, out of the /Parent entries. What has no widget left drops out.
std::vector<PdfWert> AcroForm::baumSchreiben() {
  std::vector<PdfWert> wurzeln;
  std::unordered_map<int, std::vector<int>> kinder;
  std::unordered_set<int> gesehen;
  for (const int w : widgets) {
    std::vector<int> weg;
    // Climbs until it meets an object that an earlier widget came through, as the way up from
    // there is already noted. `weg` catches parents that form a circle: where it closes, the field
    // counts as a topmost one.
    for (int n = w; gesehen.insert(n).second;) {
      weg.push_back(n);
      const int eltern = roh.objekt(n)["/Parent"].verweis();
      if (!istFeld(roh.objekt(eltern)) || std::ranges::find(weg, eltern) != weg.end()) {
        wurzeln.push_back(PdfWert::verweis(n));
        break;
      }
      kinder[eltern].push_back(n);
      n = eltern;
    }
  }
  for (const auto& [eltern, neue] : kinder) {
    std::unordered_set<int> fehlende(neue.begin(), neue.end());
    std::vector<PdfWert> liste = roh.array(roh.objekt(eltern)["/Kids"]).liste();
    // Old entries keep their place. Out go those that no widget led to, except with `bestand`,
    // where a child stays that still names this parent. What remains in `fehlende` is not listed
    // yet and follows in page order: [14] with the children 14 and 10 becomes [14 10].
    std::erase_if(liste, [&](const PdfWert& kind) {
      return fehlende.erase(kind.verweis()) == 0 && !(auftrag.bestand && gehoertZu(kind, eltern));
    });
    for (const int n : neue) {
      if (fehlende.contains(n)) liste.push_back(PdfWert::verweis(n));
    }
    roh.setzen(eltern, "/Kids", PdfWert::liste(std::move(liste)));
  }
  return wurzeln;
}

// A field without a widget on any page, like some signatures.
bool AcroForm::gehoertZu(const PdfWert& feld, int eltern) const {
  // Asked with 0, this tells whether the field exists and has no parent.
  const PdfWert dict = roh.dict(feld);
  return !dict.istNull() && dict["/Parent"].verweis() == eltern;
}

std::vector<PdfWert> AcroForm::wurzelnSchreiben(std::vector<PdfWert> alte) {
  std::vector<PdfWert> neue = baumSchreiben();
  if (!auftrag.bestand) return neue;
  // Keeps the old order: a field that is in both lists stays and is taken out of `neue`, or it
  // would be listed twice below. One that is only in the old list stays if it still stands at the
  // top.
  std::erase_if(alte, [&](const PdfWert& f) {
    const auto da = std::ranges::find(neue, f);
    if (da == neue.end()) return !gehoertZu(f, 0);
    neue.erase(da);
    return false;
  });
  alte.insert(alte.end(), neue.begin(), neue.end());
  return alte;
}

void AcroForm::formSchreiben() {
  const PdfWert alt = roh.dict(roh.katalog()["/AcroForm"]);
  // Without `bestand` the form starts empty, and of the old one only the entries named below come
  // along.
  PdfWert form = auftrag.bestand && !alt.istNull() ? alt : PdfWert::dict();
  form.setzen("/Fields", PdfWert::liste(wurzelnSchreiben(roh.array(alt["/Fields"]).liste())));
  form.setzen("/DA", alt.hat("/DA") ? alt["/DA"] : PdfWert::bytes("/Helv 0 Tf 0 g"));
  form.setzen("/Q", alt["/Q"]);
  form.setzen("/NeedAppearances", alt["/NeedAppearances"]);  // else programs would show the stale pictures of fields
  PdfWert vorgaben = roh.dict(alt["/DR"]);
  if (vorgaben.istNull()) vorgaben = PdfWert::dict();
  PdfWert schriften = roh.dict(vorgaben["/Font"]);
  if (schriften.istNull()) schriften = PdfWert::dict();
  // A font that the form already has under this name stays, since the /DA of existing fields
  // refers to it by that name.
  for (const auto& [name, schrift] : ressourcen["/Font"].eintraege()) {
    if (!schriften.hat(name)) schriften.setzen(name, schrift);
  }
  vorgaben.setzen("/Font", std::move(schriften));
  form.setzen("/DR", std::move(vorgaben));
  roh.katalogSetzen("/AcroForm", std::move(form));
  // /Perms refers to signatures, which are empty now.
  if (auftrag.ohneSignaturen) roh.katalogSetzen("/Perms", {});
}

}  // namespace ostrel::acroform

void ostrel::acroFormSchreiben(PdfRoh& roh, const AcroFormAuftrag& auftrag) {
  acroform::AcroForm(roh, auftrag).schreiben();
}
