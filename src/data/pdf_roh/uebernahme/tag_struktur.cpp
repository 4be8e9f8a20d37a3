// The tag structure of the opened documents, rebuilt for the pages of a new file: elements without content there are
// left out, all others point to the new pages and annotations.
#include <algorithm>
#include <charconv>
#include <deque>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/uebernahme/seiten_karte.h"
#include "data/pdf_roh/uebernahme/tag_ordnung.h"

namespace ostrel {

namespace {

// Counts the children that `lesen` visits, also those it then skips. Indexes into `knoten` thus
// stay well within an int.
constexpr size_t hoechstensKnoten = 4'000'000;

// The new tree, to which every source adds its part.
struct Baum {
  // The root has its number before any element exists, because topmost elements name it as their
  // /P. Its text is written last.
  explicit Baum(PdfRoh& roh) : roh(roh), wurzel(roh.neu()) {}

  // Made at the first request and kept for the whole build, as several object references may ask
  // for the same page.
  Anmerkungsorte& anmerkungen(int seite) { return _anmerkungen.try_emplace(seite, roh, seite).first->second; }

  // An entry of the parent tree: `schluessel` of the object becomes its number.
  void eltern(int objekt, std::string_view schluessel, PdfWert wert) {
    // Keys count upwards and are appended at once, so the flat list of keys and values is sorted
    // as a number tree requires.
    roh.setzen(objekt, schluessel, naechster);
    eingetragen.insert(objekt);
    elternbaum.push_back(naechster++);
    elternbaum.push_back(std::move(wert));
  }

  PdfRoh& roh;
  int wurzel;
  std::string kinder;  // as they stand in the root's /K
  int anzahlKinder = 0;
  std::vector<PdfWert> elternbaum, namensraeume;
  PdfWert rollen = PdfWert::dict(), klassen = PdfWert::dict();
  // Sorted by key, as a name tree has to be; an ID that occurs again stays with its first element.
  std::map<std::string, int> kennungen;
  std::vector<std::pair<int, int>> anmerkungseltern;  // annotation, its element
  // Objects with a key in the new tree. Old keys on other objects have to go, and a form is not
  // entered twice.
  std::unordered_set<int> eingetragen;
  int naechster = 0;

 private:
  std::unordered_map<int, Anmerkungsorte> _anmerkungen;
};

// Documents have tens of thousands of elements: their entries are copied as text wherever they allow it.
class Quelle {
 public:
  Quelle(Baum& baum, const PdfDatei& datei, const SeitenKarte& karte)
      : baum(baum), quelle(datei), karte(karte), kopien(baum.roh, datei) {
    wurzel = quelle.dict(quelle.katalog()["/StructTreeRoot"]);
    // Indexed by old object number; 0 means that no new element belongs to it.
    elemente.resize(size_t(quelle.groesse()));
  }

  // The order of steps matters. Pages and forms are paired first, because `lesen` drops content
  // without a counterpart. `kinderOrdnen` then settles what stays, and all elements get numbers
  // before the first is written, since their texts name parents and children. The parent tree
  // comes last, as it looks up new numbers by old ones.
  void uebernehmen() {
    if (wurzel.istNull() || karte.hier.empty()) return;
    for (const auto& [dort, hier] : karte.hier) kopien.zuordnen(dort, hier);
    formulareZuordnen();
    lesen();
    kinderOrdnen();
    for (Knoten& k : knoten) {
      if (!k.element || !k.bleibt) continue;
      // An element that stood directly in its parent's /K becomes an object of its own too; it
      // just has no old number to be found by.
      k.nummer = baum.roh.neu();
      if (k.dort != 0) elemente[size_t(k.dort)] = k.nummer;
    }
    schreiben();
    mischen(baum.rollen, "/RoleMap");
    mischen(baum.klassen, "/ClassMap");
    const PdfWert raeume = kopie(quelle.array(wurzel["/Namespaces"]));
    baum.namensraeume.insert(baum.namensraeume.end(), raeume.liste().begin(), raeume.liste().end());
    elternEintragen();
  }

 private:
  // One item of the old tree, parents before their children.
  struct Knoten {
    int eltern;     // index; -1: the root
    int dort = 0;   // the element's old object number
    int seite = 0;  // the old page that its content is on
    bool element = false;
    bool bleibt = false;
    int nummer = 0;            // the element's new one
    int anmerkung = 0;         // which an object reference names
    // 0 can mean none because item 0 always hangs on the root, and the root's children are not
    // chained here.
    int kind = 0, danach = 0;  // its first child that stays, and the next one of its parent, by index; 0: none
    uint32_t von = 0,
             bis = 0;  // an element's entries in `stuecke`, of other items what stands in the parent's /K in `inhalte`
  };
  // Children that wait for their turn.
  struct Offen {
    PdfWert kinder;  // an array, or the only one
    int eltern, seite;
    size_t naechstes = 0;
  };

  int neueSeite(int dort) const {
    const auto s = karte.hier.find(dort);
    return s == karte.hier.end() ? 0 : s->second;
  }
  // Also 0 for numbers outside the file, which an old parent tree may name.
  int neuesElement(int dort) const { return dort > 0 && dort < int(elemente.size()) ? elemente[size_t(dort)] : 0; }

  PdfWert kopie(const PdfWert& wert) {
    if (wert.istNull()) return {};
    // The elements are registered once, before the first copy, so that references among them lead
    // to the new ones instead of dragging in the old tree. This must not run before `uebernehmen`
    // has given out the numbers: later ones would not be noticed.
    if (!std::exchange(elementeBekannt, true)) {
      for (const Knoten& k : knoten) {
        if (k.dort != 0) kopien.zuordnen(k.dort, k.nummer);
      }
    }
    return kopien.kopie(wert);
  }

  // Form XObjects have tagged content of their own. They are found again under the same resource names.
  void formulareZuordnen() {
    // Works through pairs of old and new resources, starting with the pages and going on into the
    // forms found there.
    std::vector<std::pair<PdfWert, PdfWert>> offen;
    for (const int dort : karte.dort) {
      const int hier = neueSeite(dort);
      if (hier == 0) continue;
      offen.emplace_back(quelle.geerbt(quelle.objekt(dort), "/Resources"),
                         baum.roh.geerbt(baum.roh.objekt(hier), "/Resources"));
    }
    while (!offen.empty()) {
      const auto [alte, neue] = std::move(offen.back());
      offen.pop_back();
      const PdfWert alteFormen = quelle.dict(alte["/XObject"]), neueFormen = baum.roh.dict(neue["/XObject"]);
      for (const auto& [name, form] : alteFormen.eintraege()) {
        const int dort = form.verweis(), hier = neueFormen[name].verweis();
        // A form that is already paired is skipped, which also ends the search where forms contain
        // each other.
        if (hier == 0 || kopien.hier(dort) != 0) continue;
        const PdfWert alt = quelle.objekt(dort), neu = baum.roh.objekt(hier);
        if (!alt["/Subtype"].istName("/Form") || !neu["/Subtype"].istName("/Form")) continue;
        kopien.zuordnen(dort, hier);
        formulare.emplace_back(dort, hier);
        offen.emplace_back(quelle.dict(alt["/Resources"]), baum.roh.dict(neu["/Resources"]));
      }
    }
  }

  // ---------------------------------------------------------------- reading

  // Remembers the children of an element. False when it has none.
  bool kinderVormerken(PdfWert k, int eltern, int seite) {
    // An indirect /K may be an array or a single element. A look at the first token tells them
    // apart: a dictionary stays a reference, so that `elementLesen` still learns its object
    // number.
    if (k.istVerweis() && !PdfParser(quelle.text(k.verweis()).text()).wort("<<")) {
      if (const PdfWert liste = quelle.array(k); liste.istListe()) k = liste;
    }
    if (k.istNull() || (k.istListe() && k.size() == 0)) return false;
    offen.push_back({std::move(k), eltern, seite});
    return true;
  }

  // Goes through the tree depth first with a stack of its own, so deep nesting does not use up the
  // call stack. Items land in `knoten` with parents before children and siblings in reading order,
  // on which `kinderOrdnen` relies.
  void lesen() {
    std::vector<bool> gesehen(elemente.size());
    kinderVormerken(wurzel["/K"], -1, 0);
    for (size_t besuche = 0; !offen.empty(); ++besuche) {
      Offen& o = offen.back();
      // Copied out, because `o` is gone after the `pop_back` below and `elementLesen` may add to
      // `offen`.
      const int eltern = o.eltern, seite = o.seite;
      const bool letztes = !o.kinder.istListe() || o.naechstes + 1 == o.kinder.size();
      const PdfWert kind = o.kinder.istListe() ? o.kinder[o.naechstes++] : o.kinder;
      if (letztes) offen.pop_back();
      if (besuche >= hoechstensKnoten) throw PdfFormatFehler("Strukturbaum zu groß");
      if (kind.istGanz()) {
        // A bare number marks content on the page that holds for the parent element; if that page
        // did not come along, it is dropped.
        if (neueSeite(seite) != 0) inhaltMerken(eltern, std::to_string(*kind.ganz()));
        continue;
      }
      const int dort = kind.verweis();
      if (dort != 0) {
        if (dort >= quelle.groesse() || gesehen[size_t(dort)]) continue;
        gesehen[size_t(dort)] = true;  // it stands where it was met first
      }
      elementLesen(kind, eltern, seite);
    }
  }

  // Sorts one dictionary into pieces. /Type, /Pg, /K and /P are held back because they are written
  // anew; the rest goes to `stuecke` unchanged. An entry /S makes it an element, whether or not it
  // has a /Type.
  void elementLesen(const PdfWert& element, int eltern, int elternSeite) {
    std::string_view art;
    PdfWert kinder, blatt;
    bool struktur = false;
    const size_t von = stuecke.size();
    quelle.stuecke(element, gelesen);
    for (const PdfStueck& s : gelesen.liste) {
      if (s.schluessel == "/Type") {
        art = s.wert;
      } else if (s.schluessel == "/Pg") {
        blatt = PdfWert::aus(s.wert);
      } else if (s.schluessel == "/K") {
        kinder = PdfWert::aus(s.wert);
      } else if (s.schluessel != "/P") {
        struktur = struktur || s.schluessel == "/S";
        stuecke.push_back(s);
      }
    }
    const int seite = blatt.istVerweis() ? blatt.verweis() : elternSeite;
    // Not an element: the pieces just added are taken back, so that the ranges of the elements in
    // `stuecke` stay right.
    if (art == "/MCR" || art == "/OBJR" || !struktur) {
      stuecke.resize(von);
      if (art == "/MCR") stelleLesen(quelle.dict(element), eltern, seite);
      if (art == "/OBJR") objektLesen(quelle.dict(element), eltern, seite);
      return;
    }
    // The pieces only point into this text, and the next call fills `gelesen` anew. Elements that
    // follow each other in the same buffer need only one entry.
    if (gehalten.empty() || gehalten.back().halter() != gelesen.text.halter()) gehalten.push_back(gelesen.text);
    const int index = int(knoten.size());
    const bool gefuellt = kinderVormerken(std::move(kinder), index, seite);
    // An element without children stays if its page came along or if it has none. One with
    // children starts as dropped, and `kinderOrdnen` keeps it if something below it stays.
    knoten.push_back({.eltern = eltern,
                      .dort = element.verweis(),
                      .seite = seite,
                      .element = true,
                      .bleibt = !gefuellt && (seite == 0 || neueSeite(seite) != 0),
                      .von = uint32_t(von),
                      .bis = uint32_t(stuecke.size())});
  }

  // Keeps a piece of content as the finished text for its parent's /K. It always stays, and with
  // it all elements above.
  void inhaltMerken(int eltern, std::string_view text, int anmerkung = 0) {
    const size_t von = inhalte.size();
    inhalte += text;
    knoten.push_back({.eltern = eltern,
                      .bleibt = true,
                      .anmerkung = anmerkung,
                      .von = uint32_t(von),
                      .bis = uint32_t(inhalte.size())});
  }

  void stelleLesen(const PdfWert& mcr, int eltern, int seite) {
    const int neu = neueSeite(seite), strom = kopien.hier(mcr["/Stm"].verweis());
    // A mark inside a form needs the form's counterpart as well: its number means nothing in
    // another stream.
    if (neu == 0 || (mcr.hat("/Stm") && strom == 0)) return;
    std::string text = "<< /Type /MCR /Pg " + verweis(neu);
    if (strom != 0) text += " /Stm " + verweis(strom);
    inhaltMerken(eltern, text + " /MCID " + pdfWertText(quelle.aufloesen(mcr["/MCID"])) + " >>");
  }

  void objektLesen(const PdfWert& objr, int eltern, int seite) {
    const int neu = neueSeite(seite);
    const PdfWert alt = quelle.dict(objr["/Obj"]);
    const std::optional<Ort> ort = ortVon(quelle, quelle.wert(alt, "/Rect"));
    if (neu == 0 || !ort) return;
    // The annotation is found again on the new page by its kind and rectangle, not by its old
    // number. Without a match the reference is dropped.
    const int hier = baum.anmerkungen(neu).nehmen(quelle.aufloesen(alt["/Subtype"]).name(), *ort);
    if (hier != 0) inhaltMerken(eltern, "<< /Type /OBJR /Obj " + verweis(hier) + " /Pg " + verweis(neu) + " >>", hier);
  }

  // ---------------------------------------------------------------- writing

  std::string verweis(int n) const {
    // At most 12 + 1 + 12 + 2 = 27 of the 32 characters are used.
    char text[32];
    char* ende = std::to_chars(text, text + 12, n).ptr;
    *ende++ = ' ';
    ende = std::to_chars(ende, ende + 12, baum.roh.datei().generation(n)).ptr;
    *ende++ = ' ';
    *ende++ = 'R';
    return {text, ende};
  }

  // What has children that stay stays too.
  void kinderOrdnen() {
    // Backwards, so that a parent comes after all its descendants and one pass carries `bleibt` up
    // to the top. Each child is put in front of the chain: if 0 has the children 1 and 3, first 3
    // is hung in, then 1 before it, which gives 1, 3 again.
    for (size_t i = knoten.size(); i-- > 0;) {
      Knoten& k = knoten[i];
      if (!k.bleibt || k.eltern < 0) continue;
      Knoten& eltern = knoten[size_t(k.eltern)];
      eltern.bleibt = true;
      k.danach = eltern.kind;
      eltern.kind = int(i);
    }
  }

  std::string alsKind(const Knoten& k) const {
    return k.element ? verweis(k.nummer) : inhalte.substr(k.von, k.bis - k.von);
  }

  // All elements are written into one long text, and each object then gets its part of it. Only
  // the ends are noted, as the text may still move while it grows.
  void schreiben() {
    constexpr size_t jeKnoten = 64;
    std::string text;
    text.reserve(knoten.size() * jeKnoten);
    std::vector<std::pair<int, size_t>> enden;  // of the elements' texts, by their numbers
    for (const Knoten& k : knoten) {
      if (!k.bleibt) continue;
      const int eltern = k.eltern < 0 ? baum.wurzel : knoten[size_t(k.eltern)].nummer;
      if (k.eltern < 0) (baum.kinder += baum.anzahlKinder++ > 0 ? " " : "") += alsKind(k);
      if (k.anmerkung != 0) baum.anmerkungseltern.emplace_back(k.anmerkung, eltern);
      if (!k.element) continue;
      text += "<< /Type /StructElem /P " + verweis(eltern);
      for (uint32_t i = k.von; i < k.bis; ++i) eintragSchreiben(stuecke[i], k.nummer, text);
      // The page is written even if the old element only inherited it: bare numbers in its /K
      // refer to it.
      if (const int seite = neueSeite(k.seite)) text += " /Pg " + verweis(seite);
      if (k.kind != 0) kinderSchreiben(k, text);
      text += " >>";
      enden.emplace_back(k.nummer, text.size());
    }
    const Bytes alle(std::move(text));
    size_t von = 0;
    for (const auto& [nummer, ende] : enden) {
      baum.roh.textSetzen(nummer, alle.teil(von, ende - von));
      von = ende;
    }
  }

  // Values without references are taken over as text. Those with references are parsed and copied,
  // so that the numbers fit the new file.
  void eintragSchreiben(const PdfStueck& s, int element, std::string& text) {
    const PdfWert neu = s.verweise ? kopie(PdfWert::aus(s.wert)) : PdfWert();
    // An entry whose copy comes out as null is left out altogether, key included.
    if (neu.istNull() && (s.verweise || s.wert == "null")) return;
    (text += ' ') += s.schluessel;
    text += ' ';
    if (s.verweise) {
      pdfWertText(neu, text);
    } else {
      text += s.wert;
    }
    if (s.schluessel != "/ID" || s.verweise) return;
    if (const PdfWert kennung = PdfWert::aus(s.wert); kennung.istZeichenkette())
      baum.kennungen.try_emplace(kennung.bytes(), element);
  }

  void kinderSchreiben(const Knoten& k, std::string& text) const {
    const Knoten* kind = &knoten[size_t(k.kind)];
    text += " /K ";
    // A single child stands without an array.
    if (kind->danach == 0) {
      text += alsKind(*kind);
      return;
    }
    text += '[' + alsKind(*kind);
    while (kind->danach != 0) {
      kind = &knoten[size_t(kind->danach)];
      text += ' ' + alsKind(*kind);
    }
    text += ']';
  }

  // The first source to bring a name decides what it means; later ones do not overwrite it. Names
  // with differing meanings therefore have to be separated beforehand, as `tagsTrennen` does.
  void mischen(PdfWert& ziel, const char* schluessel) {
    const PdfWert dazu = quelle.dict(wurzel[schluessel]);
    for (const auto& [name, wert] : dazu.eintraege()) {
      if (!ziel.hat(name)) ziel.setzen(name, kopie(wert));
    }
  }

  // The elements of each piece of content, by the numbers that content streams use.
  void elternEintragen() {
    const std::unordered_map<int64_t, PdfWert> alte = elternbaum();
    const auto eintragen = [&](int dort, int hier) {
      const std::optional<int64_t> schluessel = quelle.aufloesen(quelle.objekt(dort)["/StructParents"]).ganz();
      const auto eintrag = schluessel ? alte.find(*schluessel) : alte.end();
      const PdfWert liste = eintrag == alte.end() ? PdfWert() : quelle.array(eintrag->second);
      // Without an old entry nothing is entered, and `tagStrukturUebernehmen` takes the old key
      // off the page.
      if (liste.istNull()) return;
      std::string neue = "[";
      for (const PdfWert& element : liste.liste()) {
        const int n = neuesElement(element.verweis());
        if (neue.size() > 1) neue += ' ';
        // The place in the array is the number of the mark in the content stream, so a dropped
        // element must leave a null. If the second of two is dropped, [12 0 R 15 0 R] may become
        // [40 0 R null].
        neue += n == 0 ? "null" : verweis(n);
      }
      const int nummer = baum.roh.neu();
      baum.roh.textSetzen(nummer, neue + ']');
      baum.eltern(hier, "/StructParents", PdfWert::verweis(nummer));
    };
    for (const int dort : karte.dort) {
      if (const int hier = neueSeite(dort)) eintragen(dort, hier);
    }
    for (const auto& [dort, hier] : formulare)
      if (!baum.eingetragen.contains(hier)) eintragen(dort, hier);  // several pages may show one form
  }

  std::unordered_map<int64_t, PdfWert> elternbaum() const {
    std::unordered_map<int64_t, PdfWert> eintraege;
    for (const auto& [zahl, wert] : baumEintraege(quelle, wurzel["/ParentTree"], "/Nums"))
      if (const auto schluessel = quelle.aufloesen(zahl).ganz()) eintraege[*schluessel] = wert;
    return eintraege;
  }

  Baum& baum;
  const PdfDatei& quelle;
  const SeitenKarte& karte;
  PdfUebertrag kopien;
  bool elementeBekannt = false;  // to `kopien`
  PdfWert wurzel;
  std::deque<Knoten> knoten;
  std::vector<int> elemente;  // their new numbers by the old ones
  std::deque<PdfStueck> stuecke;
  PdfStuecke gelesen;
  std::string inhalte;
  std::vector<Bytes> gehalten;  // what `stuecke` are parts of
  std::vector<Offen> offen;
  std::vector<std::pair<int, int>> formulare;  // form XObjects, there and here
};

// Objects with numbers that mean entries of the old parent trees.
std::vector<std::pair<int, const char*>> alteNummern(const PdfRoh& roh) {
  // Has to be collected before the new tree is built, when the keys still have their old meaning.
  std::vector<std::pair<int, const char*>> alte;
  for (const char* schluessel : {"/StructParents", "/StructParent"}) {
    for (const int n : roh.mitSchluessel(schluessel)) {
      if (roh.objekt(n).hat(schluessel)) alte.emplace_back(n, schluessel);
    }
  }
  return alte;
}

// Pages that show the same old one have tags of their own: each round has every old page once.
std::vector<SeitenHerkuenfte> runden(const SeitenHerkuenfte& seiten) {
  constexpr size_t MEISTE = 100;  // each goes through the whole tree
  std::vector<SeitenHerkuenfte> aus(1, SeitenHerkuenfte(seiten.size()));
  std::map<std::pair<int, int>, size_t> gezeigt;
  for (size_t i = 0; i < seiten.size(); ++i) {
    if (!seiten[i]) continue;
    // If pages show A, A, B, the first round has A, none, B and the second none, A, none. Places
    // are kept, so that each round still matches the page list.
    const size_t runde = gezeigt[{seiten[i]->quelle, seiten[i]->seite}]++;
    if (runde == MEISTE) continue;
    if (runde >= aus.size()) aus.resize(runde + 1, SeitenHerkuenfte(seiten.size()));
    aus[runde][i] = seiten[i];
  }
  return aus;
}

}  // namespace

void tagStrukturUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen) {
  const std::map<int, SeitenKarte> karten = seitenKarten(roh.seitenNummern(), seiten, quellen);
  const auto getaggt = [&](const auto& k) { return quellen.at(k.first)->katalog().hat("/StructTreeRoot"); };
  if (std::ranges::none_of(karten, getaggt) || roh.katalog().hat("/StructTreeRoot")) return;

  // Everything from here on, even the root's reserved number, is undone if no tag stays.
  const size_t marke = roh.marke();
  const std::vector<std::pair<int, const char*>> alte = alteNummern(roh);
  Baum baum(roh);
  // All rounds add to the same `baum`, but each has its own `Quelle`: a page shown twice thus gets
  // two sets of elements, each pointing to its own new page.
  for (const SeitenHerkuenfte& runde : runden(seiten))
    for (const auto& [nummer, karte] : seitenKarten(roh.seitenNummern(), runde, quellen))
      Quelle(baum, *quellen.at(nummer), karte).uebernehmen();
  if (baum.anzahlKinder == 0) return roh.zurueck(marke);
  for (const auto& [anmerkung, element] : baum.anmerkungseltern) {
    baum.eltern(anmerkung, "/StructParent", PdfWert::verweis(element));
  }
  // Old keys that were not replaced would now hit entries of the new tree that belong to other
  // content.
  for (const auto& [n, schluessel] : alte) {
    if (!baum.eingetragen.contains(n)) roh.setzen(n, schluessel, {});
  }

  PdfWert wurzel = PdfWert::dict();
  const int eltern = roh.neu(PdfWert::dict({{"/Nums", PdfWert::liste(std::move(baum.elternbaum))}}));
  wurzel.setzen("/ParentTree", PdfWert::verweis(eltern));
  // The first number still free, for programs that add entries later.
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
  const std::string kinder = baum.anzahlKinder > 1 ? '[' + baum.kinder + ']' : baum.kinder;
  // The children are already text and are not parsed again. The other entries follow without their
  // opening brackets, so both make one dictionary.
  roh.textSetzen(baum.wurzel, "<< /Type /StructTreeRoot /K " + kinder + pdfWertText(wurzel).substr(2));
  unterEinDokument(roh, baum.wurzel);
  // Must come before `tagsOrdnen`, which finds the root through the catalogue; `unterEinDokument`
  // gets its number directly.
  roh.katalogSetzen("/StructTreeRoot", PdfWert::verweis(baum.wurzel));
  // The source with the lowest number. Tags on pages from other sources have no earlier place, so
  // `tagsOrdnen` treats them as newly come.
  const SeitenKarte& erste = karten.begin()->second;
  std::vector<int> vorher;  // all others take their places among its pages
  for (const int dort : erste.dort)
    if (const auto hier = erste.hier.find(dort); hier != erste.hier.end()) vorher.push_back(hier->second);
  tagsOrdnen(roh, vorher);
  if (!std::ranges::all_of(karten, getaggt)) return;  // programs would pass over all pages that have no tags
  // Starts from the existing entries, so that others in /MarkInfo are kept.
  PdfWert angaben = roh.dict(roh.katalog()["/MarkInfo"]);
  angaben.setzen("/Marked", true);
  roh.katalogSetzen("/MarkInfo", std::move(angaben));
}

}  // namespace ostrel
