// The tag structure of the opened documents, rebuilt for the pages of a new file: elements without content there are
// left out, all others point to the new pages and annotations.
#include <algorithm>
#include <unordered_set>

#include "data/pdf_roh/pdf_uebertrag.h"
#include "data/pdf_roh/seiten_karte.h"

namespace ostrel {

namespace {

// Bounds the memory that a damaged or huge tree can take: `lesen` throws once this many nodes are
// stored.
constexpr size_t hoechstensKnoten = 4'000'000;

// /K holds one item or an array of them. A single item is returned unresolved, so that its object
// number can still be read.
std::vector<PdfWert> kinderVon(const PdfObjekte& quelle, const PdfWert& k) {
  if (k.istNull()) return {};
  const PdfWert liste = quelle.array(k);
  return liste.istNull() ? std::vector<PdfWert>{k} : liste.liste();
}

// The reverse of `kinderVon`: a single child stands without an array. Callers leave /K out when
// there are no children.
PdfWert kinderWert(std::vector<PdfWert> kinder) {
  return kinder.size() == 1 ? std::move(kinder.front()) : PdfWert::liste(std::move(kinder));
}

// The new tree, to which every source adds its part.
struct Baum {
  // An annotation on a page of the new file. `vergeben` keeps two alike at the same place apart:
  // each is given to one object reference at most.
  struct Anmerkung {
    int nummer;
    std::string art;
    Ort ort;
    bool vergeben = false;
  };

  explicit Baum(PdfRoh& roh) : roh(roh), wurzel(roh.neu()) {}

  // Collected when a page is first asked for; later calls, also those of other sources, get the
  // same list with its `vergeben` marks. Annotations that are not objects of their own are left
  // out, as an object reference needs a number.
  std::vector<Anmerkung>& anmerkungen(int seite) {
    const auto [stelle, neu] = _anmerkungen.try_emplace(seite);
    if (!neu) return stelle->second;
    const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
    for (const PdfWert& a : liste.liste()) {
      const PdfWert dict = roh.dict(a);
      const std::optional<Ort> ort = ortVon(roh, dict);
      if (a.istVerweis() && ort) stelle->second.push_back({a.verweis(), dict["/Subtype"].name(), *ort});
    }
    return stelle->second;
  }

  // An entry of the parent tree: `schluessel` of the object becomes its number.
  void eltern(int objekt, std::string_view schluessel, PdfWert wert) {
    // The key on the object and the key in `elternbaum` must be the same number. As `naechster`
    // only rises, the keys come out sorted, which a number tree requires.
    roh.setzen(objekt, schluessel, naechster);
    eingetragen.insert(objekt);
    elternbaum.push_back(naechster++);
    elternbaum.push_back(std::move(wert));
  }

  PdfRoh& roh;
  int wurzel;
  // `elternbaum` alternates key and value, ready to become /Nums.
  std::vector<PdfWert> kinder, elternbaum, namensraeume;
  PdfWert rollen = PdfWert::dict(), klassen = PdfWert::dict();
  // Element identifiers and their new elements, sorted by bytes as the name tree needs them.
  std::map<std::string, int> kennungen;
  std::vector<std::pair<int, int>> anmerkungseltern;  // annotation, its element
  // Objects that already have a number of the new tree; clearing the old numbers passes over them.
  std::unordered_set<int> eingetragen;
  int naechster = 0;

 private:
  std::unordered_map<int, std::vector<Anmerkung>> _anmerkungen;
};

// The part of one source. The old tree is flattened into `knoten`, what stays is marked there, and
// then elements are written under new numbers. `kopien` holds the pairs of old and new objects, so
// copied values and parent tree entries lead to the new ones.
class Quelle {
 public:
  Quelle(Baum& baum, const PdfDatei& datei, const SeitenKarte& karte)
      : baum(baum), quelle(datei), karte(karte), kopien(baum.roh, datei) {
    wurzel = quelle.dict(quelle.katalog()["/StructTreeRoot"]);
  }

  // The order matters: pages and forms must be paired before `lesen` asks for them, and elements
  // need their numbers before anything that refers to them is copied.
  void uebernehmen() {
    if (wurzel.istNull() || karte.hier.empty()) return;
    for (const auto& [dort, hier] : karte.hier) kopien.zuordnen(dort, hier);
    formulareZuordnen();
    lesen();
    // Parents stand before their children, so going backwards a node's mark is final before it is
    // passed on. With 0 a section, 1 a paragraph and 2 its content on a page that was taken, 2
    // marks 1 and then 1 marks 0.
    for (size_t i = knoten.size(); i-- > 0;) {
      if (knoten[i].bleibt && knoten[i].eltern >= 0) knoten[knoten[i].eltern].bleibt = true;
    }
    // All numbers are given out before `schreiben`, since an element may refer to one further
    // down. Elements that are left out are paired with 0, which counts as none.
    for (Knoten& k : knoten) {
      if (k.element && k.bleibt) k.nummer = baum.roh.neu();
      if (k.element && k.dort != 0) kopien.zuordnen(k.dort, k.nummer);
    }
    schreiben();
    mischen(baum.rollen, "/RoleMap");
    mischen(baum.klassen, "/ClassMap");
    const PdfWert raeume = kopien.kopie(quelle.array(wurzel["/Namespaces"]));
    baum.namensraeume.insert(baum.namensraeume.end(), raeume.liste().begin(), raeume.liste().end());
    elternEintragen();
  }

 private:
  // One item of the old tree, parents before their children.
  struct Knoten {
    int eltern;     // index; -1: the root
    PdfWert wert;   // an element's dictionary, or the finished item for the parent's /K
    int dort = 0;   // the element's old object number
    int seite = 0;  // the old page that its content is on
    bool element = false;
    // Set by `lesen` for the item itself, then by `uebernehmen` for whatever has a descendant that
    // stays.
    bool bleibt = false;
    int nummer = 0;     // the element's new one
    int anmerkung = 0;  // which an object reference names
  };

  // 0 means that the page was not taken, or that there was none.
  int neueSeite(int dort) const {
    const auto s = karte.hier.find(dort);
    return s == karte.hier.end() ? 0 : s->second;
  }

  // Form XObjects have tagged content of their own. They are found again under the same resource names.
  void formulareZuordnen() {
    std::vector<std::pair<PdfWert, PdfWert>> offen;
    for (const int dort : karte.dort) {
      const int hier = neueSeite(dort);
      if (hier == 0) continue;
      offen.emplace_back(quelle.geerbt(quelle.objekt(dort), "/Resources"),
                         baum.roh.geerbt(baum.roh.objekt(hier), "/Resources"));
    }
    while (!offen.empty()) {
      // The pair is moved out before `pop_back` destroys its place.
      const auto [alte, neue] = std::move(offen.back());
      offen.pop_back();
      const PdfWert alteFormen = quelle.dict(alte["/XObject"]), neueFormen = baum.roh.dict(neue["/XObject"]);
      for (const auto& [name, form] : alteFormen.eintraege()) {
        const int dort = form.verweis(), hier = neueFormen[name].verweis();
        // A form that is already paired is passed over. This ends cycles of forms that contain
        // each other, and a form used on several pages keeps its first partner.
        if (hier == 0 || kopien.hier(dort) != 0) continue;
        const PdfWert alt = quelle.objekt(dort), neu = baum.roh.objekt(hier);
        if (!alt["/Subtype"].istName("/Form") || !neu["/Subtype"].istName("/Form")) continue;
        kopien.zuordnen(dort, hier);
        formulare.emplace_back(dort, hier);
        // Forms may use further forms, so their own resources are compared in the same way.
        offen.emplace_back(quelle.dict(alt["/Resources"]), baum.roh.dict(neu["/Resources"]));
      }
    }
  }

  // Goes through the tree with a stack of its own instead of recursion, so deep nesting cannot
  // exhaust the call stack.
  void lesen() {
    struct Offen {
      PdfWert wert;
      int eltern, seite;
    };
    std::unordered_set<int> gesehen;
    std::vector<Offen> offen;
    // Pushes the children backwards, so that the first is taken first: of [A, B], A comes off the
    // stack, then all below A, then B. `knoten` is thus in reading order. The result tells whether
    // there were any children.
    const auto vormerken = [&](const PdfWert& k, int eltern, int seite) {
      const std::vector<PdfWert> kinder = kinderVon(quelle, k);
      for (size_t i = kinder.size(); i-- > 0;) offen.push_back({kinder[i], eltern, seite});
      return !kinder.empty();
    };
    vormerken(wurzel["/K"], -1, 0);
    while (!offen.empty()) {
      const Offen o = std::move(offen.back());
      offen.pop_back();
      if (knoten.size() >= hoechstensKnoten) throw PdfFormatFehler("Strukturbaum zu groß");
      // A bare number is a piece of marked content on the page inherited from the element above.
      // It is kept as it is, because the content of the page uses the same number.
      if (o.wert.istGanz()) {
        knoten.push_back({.eltern = o.eltern, .wert = o.wert, .bleibt = neueSeite(o.seite) != 0});
        continue;
      }
      const PdfWert dict = quelle.dict(o.wert);
      if (dict.istNull()) continue;
      // An element without a page of its own passes on the one from above.
      const int seite = dict["/Pg"].istVerweis() ? dict["/Pg"].verweis() : o.seite;
      if (dict["/Type"].istName("/MCR")) {
        inhaltLesen(dict, o.eltern, seite);
      } else if (dict["/Type"].istName("/OBJR")) {
        objektLesen(dict, o.eltern, seite);
      } else if (dict.hat("/S")) {
        // Passing over known elements also ends cycles in a damaged tree. Direct dictionaries have
        // the number 0 and are not checked.
        const int dort = o.wert.verweis();
        if (dort != 0 && !gesehen.insert(dort).second) continue;  // it stands where it was met first
        const int index = static_cast<int>(knoten.size());
        knoten.push_back({.eltern = o.eltern, .wert = dict, .dort = dort, .seite = seite, .element = true});
        const bool gefuellt = vormerken(dict["/K"], index, seite);
        // An element with children depends on them, which the backward pass settles. An empty one,
        // such as a blank table cell, stays if its page was taken or if it names no page at all.
        knoten[index].bleibt = !gefuellt && (seite == 0 || neueSeite(seite) != 0);
      }
    }
  }

  // With /Stm the number counts within a form's stream, not within the page. If that form has no
  // partner here, the number would mean other content, so the item is dropped.
  void inhaltLesen(const PdfWert& mcr, int eltern, int seite) {
    const int neu = neueSeite(seite), strom = kopien.hier(mcr["/Stm"].verweis());
    if (neu == 0 || (mcr.hat("/Stm") && strom == 0)) return;
    PdfWert wert = PdfWert::dict({{"/Type", PdfWert::name("/MCR")}, {"/Pg", PdfWert::verweis(neu)}});
    if (strom != 0) wert.setzen("/Stm", PdfWert::verweis(strom));
    wert.setzen("/MCID", quelle.aufloesen(mcr["/MCID"]));
    knoten.push_back({.eltern = eltern, .wert = std::move(wert), .bleibt = true});
  }

  // Annotations are not paired by number, so the new one is looked for on the new page by kind and
  // place. Without a match no node is added, and an element that held nothing else goes too.
  void objektLesen(const PdfWert& objr, int eltern, int seite) {
    const int neu = neueSeite(seite);
    const PdfWert alt = quelle.dict(objr["/Obj"]);
    const std::optional<Ort> ort = ortVon(quelle, alt);
    if (neu == 0 || !ort) return;
    const std::string art = quelle.aufloesen(alt["/Subtype"]).name();
    for (Baum::Anmerkung& a : baum.anmerkungen(neu)) {
      if (a.vergeben || a.art != art || !gleicherOrt(a.ort, *ort)) continue;
      // `a` refers into the list kept by `baum`, so the mark also holds for later searches.
      a.vergeben = true;
      PdfWert wert = PdfWert::dict(
          {{"/Type", PdfWert::name("/OBJR")}, {"/Obj", PdfWert::verweis(a.nummer)}, {"/Pg", PdfWert::verweis(neu)}});
      knoten.push_back({.eltern = eltern, .wert = std::move(wert), .bleibt = true, .anmerkung = a.nummer});
      return;
    }
  }

  void schreiben() {
    // Children are gathered first, because an element's /K must be complete when it is written.
    // Following `knoten`, siblings keep their order.
    std::vector<std::vector<PdfWert>> kinder(knoten.size());
    for (const Knoten& k : knoten) {
      if (!k.bleibt) continue;
      // A node that stays has a parent that stays, so the parent's number is set here.
      const int eltern = k.eltern < 0 ? baum.wurzel : knoten[k.eltern].nummer;
      (k.eltern < 0 ? baum.kinder : kinder[k.eltern]).push_back(k.element ? PdfWert::verweis(k.nummer) : k.wert);
      if (k.anmerkung != 0) baum.anmerkungseltern.emplace_back(k.anmerkung, eltern);
    }
    for (size_t i = 0; i < knoten.size(); ++i) {
      const Knoten& k = knoten[i];
      if (!k.element || !k.bleibt) continue;
      const int eltern = k.eltern < 0 ? baum.wurzel : knoten[k.eltern].nummer;
      std::vector<PdfWert::Eintrag> eintraege{{"/Type", PdfWert::name("/StructElem")},
                                              {"/P", PdfWert::verweis(eltern)}};
      eintraege.reserve(k.wert.size() + 4);
      // These four are set anew; copied, /P and /K would lead back into the old tree.
      for (const auto& [schluessel, wert] : k.wert.eintraege()) {
        if (schluessel == "/Type" || schluessel == "/K" || schluessel == "/P" || schluessel == "/Pg") continue;
        PdfWert kopie = kopien.kopie(wert);
        if (!kopie.istNull()) eintraege.emplace_back(schluessel, std::move(kopie));
      }
      PdfWert neu = PdfWert::dict(std::move(eintraege));
      // `k.seite` may be inherited. It is the page that bare numbers among the children were read
      // with, so writing it here keeps their meaning.
      if (const int seite = neueSeite(k.seite)) neu.setzen("/Pg", PdfWert::verweis(seite));
      if (!kinder[i].empty()) neu.setzen("/K", kinderWert(std::move(kinder[i])));
      // If two elements share an identifier, the tree of identifiers leads to the first.
      if (neu["/ID"].istZeichenkette()) baum.kennungen.try_emplace(neu["/ID"].bytes(), k.nummer);
      baum.roh.setzen(k.nummer, std::move(neu));
    }
  }

  // Names that are already there keep their value, so the source that comes first decides.
  void mischen(PdfWert& ziel, const char* schluessel) {
    const PdfWert dazu = quelle.dict(wurzel[schluessel]);
    for (const auto& [name, wert] : dazu.eintraege()) {
      if (!ziel.hat(name)) ziel.setzen(name, kopien.kopie(wert));
    }
  }

  // The elements of each piece of content, by the numbers that content streams use.
  void elternEintragen() {
    // Keys of the old parent tree may repeat between sources. Each list is therefore found by its
    // old key and entered under a new one.
    std::unordered_map<int64_t, PdfWert> alte = elternbaum();
    const auto eintragen = [&](int dort, int hier) {
      const std::optional<int64_t> schluessel = quelle.aufloesen(quelle.objekt(dort)["/StructParents"]).ganz();
      const auto eintrag = schluessel ? alte.find(*schluessel) : alte.end();
      const PdfWert liste = eintrag == alte.end() ? PdfWert() : quelle.array(eintrag->second);
      // Without a list nothing is entered, and `tagStrukturUebernehmen` later clears the old
      // number of the object.
      if (liste.istNull()) return;
      std::vector<PdfWert> neue;
      // The position in the list is the content's number, so gaps must stay: if the second of
      // three elements is left out, the new list is first, null, third.
      for (const PdfWert& element : liste.liste()) {
        const int n = element.istVerweis() ? kopien.hier(element.verweis()) : 0;
        neue.push_back(n == 0 ? PdfWert() : PdfWert::verweis(n));
      }
      baum.eltern(hier, "/StructParents", PdfWert::verweis(baum.roh.neu(PdfWert::liste(std::move(neue)))));
    };
    for (const int dort : karte.dort) {
      if (const int hier = neueSeite(dort)) eintragen(dort, hier);
    }
    for (const auto& [dort, hier] : formulare) eintragen(dort, hier);
  }

  // Flattens the number tree into a map. Nodes already seen are passed over, so a cycle among
  // /Kids ends.
  std::unordered_map<int64_t, PdfWert> elternbaum() const {
    std::unordered_map<int64_t, PdfWert> eintraege;
    std::unordered_set<int> gesehen;
    std::vector<PdfWert> offen{wurzel["/ParentTree"]};
    while (!offen.empty()) {
      const PdfWert w = std::move(offen.back());
      offen.pop_back();
      if (w.istVerweis() && !gesehen.insert(w.verweis()).second) continue;
      const PdfWert d = quelle.dict(w), zahlen = quelle.array(d["/Nums"]), kinder = quelle.array(d["/Kids"]);
      // Keys and values alternate; a last key without a value is ignored.
      for (size_t i = 0; i + 1 < zahlen.size(); i += 2) {
        if (const auto schluessel = quelle.aufloesen(zahlen[i]).ganz()) eintraege[*schluessel] = zahlen[i + 1];
      }
      offen.insert(offen.end(), kinder.liste().rbegin(), kinder.liste().rend());
    }
    return eintraege;
  }

  Baum& baum;
  const PdfDatei& quelle;
  const SeitenKarte& karte;
  PdfUebertrag kopien;
  PdfWert wurzel;
  std::vector<Knoten> knoten;
  std::vector<std::pair<int, int>> formulare;  // form XObjects, there and here
};

// Objects with numbers that mean entries of the old parent trees.
std::vector<std::pair<int, const char*>> alteNummern(const PdfRoh& roh) {
  std::vector<std::pair<int, const char*>> alte;
  for (const char* schluessel : {"/StructParents", "/StructParent"}) {
    for (const int n : roh.mitSchluessel(schluessel)) {
      if (roh.objekt(n).hat(schluessel)) alte.emplace_back(n, schluessel);
    }
  }
  return alte;
}

}  // namespace

// Does nothing if no source has tags or the new file already has a structure tree.
void tagStrukturUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen) {
  const std::map<int, SeitenKarte> karten = seitenKarten(roh.seitenNummern(), seiten, quellen);
  const auto getaggt = [&](const auto& k) { return quellen.at(k.first)->katalog().hat("/StructTreeRoot"); };
  if (std::ranges::none_of(karten, getaggt) || roh.katalog().hat("/StructTreeRoot")) return;

  // Taken before `Baum` reserves the root's number, so that `zurueck` can undo all of it if no
  // element stays.
  const size_t marke = roh.marke();
  // Gathered before new numbers are set, so these are the ones that came along with the copied
  // objects.
  const std::vector<std::pair<int, const char*>> alte = alteNummern(roh);
  Baum baum(roh);
  for (const auto& [nummer, karte] : karten) Quelle(baum, *quellen.at(nummer), karte).uebernehmen();
  if (baum.kinder.empty()) return roh.zurueck(marke);
  // An annotation's entry is the element itself, whereas pages and forms have a list.
  for (const auto& [anmerkung, element] : baum.anmerkungseltern) {
    baum.eltern(anmerkung, "/StructParent", PdfWert::verweis(element));
  }
  // Old numbers that were not replaced would now point to entries of the new tree that belong to
  // something else.
  for (const auto& [n, schluessel] : alte) {
    if (!baum.eingetragen.contains(n)) roh.setzen(n, schluessel, {});
  }

  PdfWert wurzel = PdfWert::dict({{"/Type", PdfWert::name("/StructTreeRoot")}});
  wurzel.setzen("/K", kinderWert(std::move(baum.kinder)));
  const int eltern = roh.neu(PdfWert::dict({{"/Nums", PdfWert::liste(std::move(baum.elternbaum))}}));
  wurzel.setzen("/ParentTree", PdfWert::verweis(eltern));
  // `naechster` is already one past the last key used: after the keys 0 to 4 it is 5.
  wurzel.setzen("/ParentTreeNextKey", baum.naechster);
  if (baum.rollen.size() > 0) wurzel.setzen("/RoleMap", std::move(baum.rollen));
  if (baum.klassen.size() > 0) wurzel.setzen("/ClassMap", std::move(baum.klassen));
  if (!baum.namensraeume.empty()) wurzel.setzen("/Namespaces", PdfWert::liste(std::move(baum.namensraeume)));
  if (!baum.kennungen.empty()) {
    std::vector<PdfWert> namen;
    for (const auto& [kennung, element] : baum.kennungen) {
      namen.push_back(PdfWert::bytes(kennung));
      namen.push_back(PdfWert::verweis(element));
    }
    wurzel.setzen("/IDTree", PdfWert::dict({{"/Names", PdfWert::liste(std::move(namen))}}));
  }
  // The elements already name this number as their /P; the root is written last, when its entries
  // are complete.
  roh.setzen(baum.wurzel, std::move(wurzel));
  roh.katalogSetzen("/StructTreeRoot", PdfWert::verweis(baum.wurzel));
  // Starts from the entries already there, so others in /MarkInfo are kept.
  PdfWert angaben = roh.dict(roh.katalog()["/MarkInfo"]);
  angaben.setzen("/Marked", true);
  roh.katalogSetzen("/MarkInfo", std::move(angaben));
}

}  // namespace ostrel
