/*
 * Reads the annotations of a page from the raw PDF and sorts them into form fields, annotations of
 * our own, foreign ones and notes. Entries of /Annots are collected first, then linked into
 * threads by what they answer, and at last the root of each thread is decided on together with all
 * that hangs on it. Our own carry private data, which is compared with what the PDF says now; if
 * they cannot be kept as such, they are treated like foreign ones. `seiteLesen` runs all this with
 * a reader used once.
 */
#include "data/pdfium/seite_lesen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/datei/pdf_ziele.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdf_roh/inhalt/gemalter_text.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/fremdbild.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/stand.h"
#include "engine/pdfium.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// 1 GiB, the limit given for unpacking an attached file.
constexpr size_t groessteDatei = size_t{1} << 30;

// Two kinds of numbers are in use: `stelle` counts in /Annots, while `ziel` and `wurzel` count in
// `_eintraege`. They drift apart when something is skipped: if the second of three is no
// annotation, the third has `stelle` 2 but index 1.
struct Eintrag {
  int stelle = 0;  // in /Annots
  int typ = 0;
  PdfWert dict;
  AnmerkungPtr eigene;      // of an annotation with valid private data
  std::string gruppe;       // ties a replacement's caret to its strike-out
  bool teil = false;        // the caret of a replacement
  bool notiz = false;       // a reply or state written here
  int ziel = -1;            // the entry that this one answers
  int wurzel = -1;          // of its thread: itself when it answers nothing
  bool untersteht = false;  // it answers a note written here, and goes where that goes
};

// NaN fails both comparisons and so counts as out of range.
bool endlichBis(double wert, double von, double bis) { return wert >= von && wert <= bis; }

bool inGrenzen(const std::vector<PdfPunkt>& punkte) {
  return std::ranges::all_of(
      punkte, [](PdfPunkt p) { return endlichBis(p.x, -100'000, 100'000) && endlichBis(p.y, -100'000, 100'000); });
}

// Bounds for private data, which anyone can have changed in the file. The limit on points holds
// for the strokes and `punkte` together, and at least one point is required.
bool sinnvoll(const Anmerkung& a) {
  size_t punkte = a.punkte.size();
  for (const Linienzug& strich : a.striche) {
    punkte += strich.size();
    if (!inGrenzen(strich)) return false;
  }
  return !a.punkte.empty() && punkte <= 200'000 && inGrenzen(a.punkte) && endlichBis(a.breite, 0, 1000) &&
         endlichBis(a.schriftgroesse, 0, 2000) && endlichBis(a.deckkraft, 0, 1) && a.massstab > 0 &&
         std::isfinite(a.massstab) && a.strichmuster.size() <= 100 &&
         std::ranges::all_of(a.strichmuster, [](double laenge) { return endlichBis(laenge, 0, 10'000); });
}

std::string kommentar(const PdfObjekte& roh, const PdfWert& dict, std::string_view schluessel = "/Contents") {
  return mitZeilenenden(textLesen(roh, dict, schluessel));
}

// Good for one page and one call of `lesen`, which moves the result out.
class Seitenleser {
 public:
  Seitenleser(const PdfObjekte& roh, const PdfWert& seite) : _roh(roh), _ursprung(seitenUrsprung(roh, seite)) {}

  Seitenlesung lesen(const PdfWert& annotationen, Feldleser& felder) {
    _aus.anzahl = int(annotationen.size());
    for (int i = 0; i < _aus.anzahl; ++i) eintragen(i, annotationen[i], felder);
    // All entries must be in first, as an answer can stand before its comment. Threads need the
    // roots that are found here, and deciding needs the finished threads.
    verknuepfen();
    faedenSammeln();
    for (size_t i = 0; i < _eintraege.size(); ++i) {
      // Answers are no roots; they reach the result through the thread of theirs.
      if (_eintraege[i].wurzel == int(i)) entscheiden(i);
    }
    std::ranges::sort(_aus.notizen);
    // Only possible now that deciding has filled `waisen`: a note reported there is not listed for
    // its loose reference as well.
    std::erase_if(_aus.lose, [&](const LoserVerweis& l) { return std::ranges::count(_aus.waisen, l.stelle) > 0; });
    return std::move(_aus);
  }

 private:
  // The default stands for a comment without any state, and `verlaufLesen` relies on that.
  struct Zustand {
    KommentarStatus status = KommentarStatus::keiner;
    Zeitpunkt zeit;
    std::string autor;
    bool eigener = false;
  };
  struct Beitrag {
    Antwort antwort;
    bool notiz, untersteht;
    // An index into `_eintraege`, not a place in /Annots.
    int eintrag;
  };
  struct Faden {
    std::vector<Beitrag> antworten;
    std::vector<Zustand> zustaende;                   // by time: the last one counts
    std::optional<std::pair<Zeitpunkt, bool>> marke;  // when it was set or taken off
    // A popup or caret alone does not count, although its place is in `stellen`.
    bool hatNotizen() const { return !antworten.empty() || !zustaende.empty() || marke; }
    std::vector<int> stellen;        // of all that hangs on the annotation
    std::vector<int> eigeneStellen;  // of what was written here, and what hangs on that
  };

  // ---------------------------------------------------------------- the entries

  void eintragen(int stelle, const PdfWert& verweis, Feldleser& felder) {
    const PdfWert dict = _roh.dict(verweis);
    if (!_roh.wert(dict, "/Subtype").istName()) return;  // no annotation: damaged files list fields here, too
    Eintrag e{.stelle = stelle, .typ = subtypVon(_roh.wert(dict, "/Subtype")), .dict = dict};
    if (e.typ == FPDF_ANNOT_WIDGET) {
      // The field is handed out at once. The widget still becomes an entry, so that what refers to
      // it finds it, and `entscheiden` passes over it later.
      if (FormFeldPtr feld = felder.lesen(dict, verweis.verweis(), _ursprung)) {
        _aus.bilderFehlen = _aus.bilderFehlen || wertOhneBild(_roh, dict, *feld);
        _aus.felder.push_back(std::move(feld));
      }
    }
    // Such a picture gets no entry and is thus reported neither as our own nor as foreign.
    if (dict.hat("/OstrelSignaturbild")) return;
    if (dict.hat("/IRT")) _aus.bilderFehlen = _aus.bilderFehlen || fremdbildFehlt(_roh, dict);  // answers to be hidden
    e.teil = dict.hat("/OstrelTeil");
    e.notiz = dict.hat("/OstrelAntwort");
    // Caret and strike-out keep the same text under different keys, and `verknuepfen` matches them
    // by it.
    e.gruppe = textLesen(_roh, dict, e.teil ? "/OstrelTeil" : "/OstrelErsetzen");
    if (dict.hat("/OstrelDaten")) e.eigene = eigeneLesen(dict);
    // The index is that of the entry pushed below. Entries written directly into the array have
    // number 0 and cannot be referred to; of several with one number or name, the first counts.
    if (const int nummer = verweis.verweis()) _nachNummer.try_emplace(nummer, int(_eintraege.size()));
    if (const std::string name = textLesen(_roh, dict, "/NM"); !name.empty())
      _nachName.try_emplace(name, int(_eintraege.size()));
    _eintraege.push_back(std::move(e));
  }

  // Without its file or picture, an annotation could not be written again: it stays where it is.
  AnmerkungPtr eigeneLesen(const PdfWert& dict) const {
    // Null here or below means that the entry is treated as foreign.
    AnmerkungPtr a = eigeneDatenLesen(_roh.wert(dict, "/OstrelDaten").text());
    if (!a) return nullptr;
    // The private data lacks the file itself, which is taken from the PDF's own attachment.
    if (a->art == AnmerkungsArt::anhang) {
      std::optional<Bytes> datei = eingebetteteDatei(_roh, dict["/FS"]);
      if (!datei) return nullptr;
      return a->kopie([&](AnmerkungsDaten& d) { d.datei = std::move(datei); });
    }
    // A single point stands for a stroke whose points are taken from the drawn line. If there is
    // not exactly one line, the point is all that remains.
    if (istFreihand(a->art) && a->punkte.size() == 1) {  // see `privateDaten`
      const std::vector<Linienzug> striche = gezeichneteLinien(_roh, dict, _ursprung);
      return striche.size() == 1 ? a->mitPunkten(striche[0]) : a;
    }
    return a->art == AnmerkungsArt::bild && !hatBild(dict) ? nullptr : a;
  }

  // Looks only at the resources of the normal appearance itself, not into forms nested in it.
  bool hatBild(const PdfWert& dict) const {
    const PdfWert erscheinung = _roh.wert(_roh.wert(dict, "/AP"), "/N");
    const PdfWert objekte = _roh.wert(_roh.wert(erscheinung, "/Resources"), "/XObject");
    return std::ranges::any_of(objekte.eintraege(), [&](const auto& eintrag) {
      return _roh.wert(_roh.dict(eintrag.second), "/Subtype").istName("/Image");
    });
  }

  // ---------------------------------------------------------------- threads

  void verknuepfen() {
    std::map<std::string, int> ersetzungen;
    for (size_t i = 0; i < _eintraege.size(); ++i) {
      Eintrag& e = _eintraege[i];
      if (e.eigene && !e.gruppe.empty()) ersetzungen.try_emplace(e.gruppe, int(i));
      const int hier = ziel(e, e.typ == FPDF_ANNOT_POPUP ? "/Parent" : "/IRT");
      // The result is not needed: the call is made for its side effect of recording a loose
      // reference.
      if (e.typ != FPDF_ANNOT_POPUP) ziel(e, "/Popup");
      // Our own annotations, members of a group and those that answer themselves stay roots.
      // Carets get their target in the next loop.
      if (!e.eigene && !e.teil && textLesen(_roh, e.dict, "/RT") != "Group" && hier != int(i)) e.ziel = hier;
    }
    // Other programs answer a replacement's caret. It belongs to the strike-out, which has the data.
    for (Eintrag& e : _eintraege) {
      // An answer to the caret thus reaches the strike-out by way of it. A caret whose strike-out
      // is missing keeps no target and stays a root.
      if (!e.teil) continue;
      const auto besitzer = ersetzungen.find(e.gruppe);
      if (besitzer != ersetzungen.end()) e.ziel = besitzer->second;
    }
    for (size_t i = 0; i < _eintraege.size(); ++i) wurzelSuchen(int(i));
  }

  // The entry to which another leads; -1: none. A copy of a page can have notes that still lead to the old one's
  // comments: their names tell which are meant.
  int ziel(const Eintrag& e, const char* schluessel) {
    const int nummer = e.dict[schluessel].verweis();
    if (nummer == 0) return -1;
    if (const auto da = _nachNummer.find(nummer); da != _nachNummer.end()) return da->second;
    // Without a name nothing is found, as `_nachName` holds no empty ones.
    const auto gemeint = _nachName.find(textLesen(_roh, _roh.objekt(nummer), "/NM"));
    const int hier = gemeint == _nachName.end() ? -1 : gemeint->second;
    // Recorded even when nothing is found, then with -1. If /IRT leads to object 40, which is not
    // on this page but has the name of entry 2 at place 3, then 3 is noted here and 2 returned.
    _aus.lose.push_back({e.stelle, schluessel, nummer, hier < 0 ? -1 : _eintraege[hier].stelle});
    return hier;
  }

  // Walks up to an entry that has a root or answers nothing, then back down, handing the root on.
  // If 0 answers 1 and 1 answers 2, the way is 0, 1 and the walk ends at 2; then 1 gets root 2,
  // and 0 takes it from 1. Going back in this order matters, as each reads the root of its target.
  void wurzelSuchen(int anfang) {
    std::vector<int> weg;
    int i = anfang;
    while (_eintraege[i].wurzel < 0 && _eintraege[i].ziel >= 0 && weg.size() <= _eintraege.size()) {
      weg.push_back(i);
      i = _eintraege[i].ziel;
    }
    // A way longer than the number of entries must have passed one twice. With two entries that
    // answer each other, it stops at 0, 1, 0, and each becomes its own root.
    const bool kreis = weg.size() > _eintraege.size();  // answers that answer each other are comments of their own
    if (_eintraege[i].wurzel < 0) _eintraege[i].wurzel = i;
    for (; !weg.empty(); weg.pop_back()) {
      Eintrag& e = _eintraege[weg.back()];
      const Eintrag& ziel = _eintraege[e.ziel];
      e.wurzel = kreis ? weg.back() : ziel.wurzel;
      // Handed down the thread: whatever hangs below a note written here, at any depth, goes with
      // it.
      e.untersteht = !kreis && (ziel.untersteht || ziel.notiz);
    }
  }

  std::optional<Zeitpunkt> datum(const Eintrag& e, const char* schluessel) const {
    const auto sekunden = pdfDatumLesen(textLesen(_roh, e.dict, schluessel));
    return sekunden ? zeitpunktAus(*sekunden) : std::nullopt;
  }
  // Cuts off fractions for comparison with PDF dates; no time counts as 0.
  static std::time_t sekunden(const std::optional<Zeitpunkt>& zeit) {  // files keep no less
    return zeit ? std::chrono::system_clock::to_time_t(*zeit) : 0;
  }
  Zeitpunkt zeitVon(const Eintrag& e) const {
    // Stands in for a missing date. Being fixed, it gives the same order at every reading, and
    // puts undated notes before those of later years.
    static const Zeitpunkt ohne = isoLesen("2000-01-01T00:00").value();
    return datum(e, "/M").value_or(ohne);
  }

  Antwort antwortAus(const Eintrag& e) const {
    return {.autor = textLesen(_roh, e.dict, "/T"),
            .text = kommentartext(_roh, e.dict),
            .zeit = zeitVon(e),
            .formatiert = formatierterText(_roh, e.dict)};
  }

  void faedenSammeln() {
    // Kept aside until the loop is done, as a state can stand in /Annots before the reply it is
    // about.
    std::unordered_map<int, std::vector<Vermerk>> vermerke;  // by the reply that got them
    for (size_t i = 0; i < _eintraege.size(); ++i) {
      const Eintrag& e = _eintraege[i];
      if (e.wurzel == int(i)) continue;
      Faden& faden = _faeden[e.wurzel];
      faden.stellen.push_back(e.stelle);
      if (e.notiz || e.untersteht) faden.eigeneStellen.push_back(e.stelle);
      // Carets and popups only leave their places, so that these can be found with the thread;
      // they say nothing themselves.
      if (e.teil || e.typ == FPDF_ANNOT_POPUP) continue;
      const std::string zustand = textLesen(_roh, e.dict, "/State");
      if (zustand.empty()) {
        faden.antworten.push_back({antwortAus(e), e.notiz, e.untersteht, int(i)});
      } else if (const int gemeint = beurteilt(e); gemeint != e.wurzel && !_eintraege[gemeint].teil) {
        // A state about a reply is kept with that reply and leaves the comment's own status alone.
        // One about the caret of a replacement counts for the comment.
        vermerke[gemeint].push_back({textLesen(_roh, e.dict, "/T"), kommentar(_roh, e.dict), zeitVon(e), zustand,
                                     textLesen(_roh, e.dict, "/StateModel")});
      } else if (zustand != "Marked" && zustand != "Unmarked") {
        const Zeitpunkt zeit = zeitVon(e);
        // With equal times the one later in /Annots goes behind, and so is the one that counts.
        faden.zustaende.insert(
            std::ranges::upper_bound(faden.zustaende, zeit, {}, &Zustand::zeit),
            {kommentarStatusAusPdf(zustand), zeit, textLesen(_roh, e.dict, "/T"), e.notiz || e.untersteht});
      } else if (const Zeitpunkt zeit = zeitVon(e); !faden.marke || zeit >= faden.marke->first) {
        // The latest mark wins, and with equal times the one that comes later in /Annots.
        faden.marke.emplace(zeit, zustand == "Marked");
      }
    }
    for (auto& [wurzel, faden] : _faeden)
      for (Beitrag& b : faden.antworten)
        if (const auto da = vermerke.find(b.eintrag); da != vermerke.end()) b.antwort.vermerke = std::move(da->second);
  }

  // What a state is about: each may answer the one before it.
  int beurteilt(const Eintrag& e) const {
    // If state 3 answers state 2 and that answers reply 1, the walk from 3 passes 2 and ends at 1.
    // It stops at the root in any case, and the counter bounds it should targets run in a circle.
    int i = e.ziel;
    for (size_t n = 0; n < _eintraege.size() && i != e.wurzel && _eintraege[i].dict.hat("/State"); ++n)
      i = _eintraege[i].ziel;
    return i;
  }

  static std::vector<Urteil> frueher(const Faden& faden) {
    std::vector<Urteil> aus;
    // All but the last, which is the present state. Adding on the left keeps an empty list from
    // wrapping below zero.
    for (size_t i = 0; i + 1 < faden.zustaende.size(); ++i) {
      const Zustand& z = faden.zustaende[i];
      aus.push_back({z.status, z.autor, z.zeit, z.eigener});
    }
    return aus;
  }

  // ---------------------------------------------------------------- what becomes of them

  void entscheiden(size_t i) {
    const Eintrag& e = _eintraege[i];
    const Faden& faden = _faeden[int(i)];
    // When `eigeneFertig` returns no annotation, the entry goes on below as a foreign one.
    if (Seitenlesung::Eigene eigene = e.eigene ? eigeneFertig(e, faden) : Seitenlesung::Eigene(); eigene.anmerkung) {
      // Its own place comes first, then those of all that hangs on it.
      eigene.stellen = {e.stelle};
      eigene.stellen.insert(eigene.stellen.end(), faden.stellen.begin(), faden.stellen.end());
      _aus.eigene.push_back(std::move(eigene));
      return;
    }
    // Left before any notes are gathered, so those that hang on such an entry are not reported
    // either.
    if (e.typ == FPDF_ANNOT_LINK || e.typ == FPDF_ANNOT_POPUP || e.typ == FPDF_ANNOT_WIDGET ||
        e.typ == FPDF_ANNOT_XFAWIDGET)
      return;
    // What was written here below a foreign comment is listed by place, apart from the comment.
    _aus.notizen.insert(_aus.notizen.end(), faden.eigeneStellen.begin(), faden.eigeneStellen.end());
    if (e.notiz && e.dict.hat("/State")) {  // its comment is gone
      _aus.notizen.push_back(e.stelle);
      _aus.waisen.push_back(e.stelle);
      return;
    }
    if (e.typ == FPDF_ANNOT_FILEATTACHMENT) _aus.fremdeAnhaenge = true;
    _aus.bilderFehlen = _aus.bilderFehlen || fremdbildFehlt(_roh, e.dict);
    _aus.fremde.push_back(fremdeAus(e, faden));
  }

  // The text of a link to where this one leads; nothing when it does something else.
  std::optional<std::string> linkZiel(const PdfWert& link) {
    // Three outcomes: the address or page, an empty text when the destination cannot be found, and
    // no value when the action is of another kind.
    const PdfWert aktion = _roh.dict(link["/A"]);
    if (_roh.wert(aktion, "/S").istName("/URI")) return getrimmt(_roh.wert(aktion, "/URI").bytes());
    if (!aktion.istNull() && !_roh.wert(aktion, "/S").istName("/GoTo")) return std::nullopt;
    const PdfWert ort = _ziele.ausgeschrieben(pdfZielVon(_roh, link));
    // The page numbers of the whole file are fetched only when a link first needs them.
    if (_seiten.empty()) _seiten = _roh.seitenNummern();
    const auto seite = std::ranges::find(_seiten, ort.size() > 0 ? ort[0].verweis() : 0);
    // Number 0 means no reference, so a match on it does not count. With page objects 4, 9 and 12,
    // a destination at 9 is found at index 1 and gives "seite:2".
    return ort.size() == 0 || seite == _seiten.end() || *seite == 0
               ? ""
               : "seite:" + std::to_string(seite - _seiten.begin() + 1);
  }

  // Without an annotation when other programs made something else of it.
  Seitenlesung::Eigene eigeneFertig(const Eintrag& e, const Faden& faden) {
    Stand jetzt = standVon(_roh, e.dict, _ursprung);
    if (e.eigene->art == AnmerkungsArt::link) jetzt.ziel = linkZiel(e.dict);
    if (!e.gruppe.empty()) {
      // The new text of a replacement stands on its caret, so changes to it have to be looked for
      // there.
      const auto caret =
          std::ranges::find_if(_eintraege, [&](const Eintrag& t) { return t.teil && t.gruppe == e.gruppe; });
      if (caret != _eintraege.end()) jetzt.text = kommentar(_roh, caret->dict);
    }
    const auto geschrieben = standLesen(kommentar(_roh, e.dict, "/OstrelStand"));
    // Compares the state noted at writing with the present one, to tell what others have changed
    // since.
    const AnmerkungPtr a = mitAenderungen(e.eigene, geschrieben, jetzt, antwortAus(e));
    Seitenlesung::Eigene aus;
    if (!a) return aus;
    aus.anmerkung = a->kopie([&](AnmerkungsDaten& neu) {
      neu.name = textLesen(_roh, e.dict, "/NM");
      // Private data may know fractions of a second that /M lacks. 12:00:05.4 is kept against
      // 12:00:05, and only another second replaces it.
      if (const auto zuletzt = datum(e, "/M"); zuletzt && sekunden(zuletzt) != sekunden(neu.geaendert))
        neu.geaendert = zuletzt;
      // What was said below a comment stands in notes, which others can change. Only older files, whose comments have
      // no names, may have lost them.
      if (faden.hatNotizen() || !neu.name.empty()) verlaufLesen(neu, e, faden, aus.antworten);
    });
    // Replies that come from no note have no place. Filling up with defaults keeps both lists the
    // same length, so that an index means the same reply in each.
    aus.antworten.resize(aus.anmerkung->antworten.size());
    return aus;
  }

  void verlaufLesen(AnmerkungsDaten& neu, const Eintrag& e, const Faden& faden, std::vector<Notizstelle>& stellen) {
    using namespace std::chrono_literals;
    std::vector<Antwort> private_ = e.eigene->antworten;  // these know the time more exactly
    // Relies on `neu.antworten` beginning with the private replies: what follows them was added by
    // `mitAenderungen`.
    const std::vector<Antwort> abgeleitet(neu.antworten.begin() + ptrdiff_t(private_.size()), neu.antworten.end());
    neu.antworten.clear();
    for (const Beitrag& b : faden.antworten) {
      Antwort& a = neu.antworten.emplace_back(b.antwort);
      stellen.push_back({_eintraege[b.eintrag].stelle, b.notiz});
      // The same author and text less than a second apart are one reply, which takes the exact
      // time from the private data. Each match is used up, so that two equal replies find one
      // each. Private ones without a note are left out, as their notes are gone.
      const auto selbst = std::ranges::find_if(private_, [&](const Antwort& p) {
        return p.autor == a.autor && p.text == a.text && p.zeit - a.zeit < 1s && a.zeit - p.zeit < 1s;
      });
      if (selbst == private_.end()) continue;
      a.zeit = selbst->zeit;
      private_.erase(selbst);
    }
    for (const Antwort& a : abgeleitet) {  // unless a save has made a note of it
      const auto schon = [&](const Antwort& b) { return b.text == a.text && b.autor == a.autor; };
      if (std::ranges::none_of(neu.antworten, schon)) neu.antworten.push_back(a);
    }
    neu.markiert = faden.marke && faden.marke->second;
    neu.fruehereUrteile = frueher(faden);
    const Zustand z = faden.zustaende.empty() ? Zustand() : faden.zustaende.back();
    // An unchanged state of our own keeps the author and time of the private data. Without any
    // state the default is not `eigener`, so the status is cleared below.
    if (z.eigener && z.status == neu.status) return;
    neu.status = z.status;
    neu.statusAutor = z.autor;
    neu.statusZeit = faden.zustaende.empty() ? std::nullopt : std::optional(z.zeit);
  }

  // What a watermark says stands only in its picture.
  std::string textVon(const Eintrag& e) const {
    std::string text = kommentartext(_roh, e.dict);
    const PdfWert bild = _roh.dict(e.dict["/AP"])["/N"];
    if (!text.empty() || e.typ != FPDF_ANNOT_WATERMARK || !_roh.aufloesen(bild).istStrom()) return text;
    InhaltSchriften schriften;
    // Only for a watermark without a comment whose appearance is a stream.
    return getrimmt(gemalterText(_roh, *strominhaltLesen(_roh, bild, {}, schriften)));
  }

  FremdeAnmerkungPtr fremdeAus(const Eintrag& e, const Faden& faden) const {
    // Bits of /F. A value of 68, read-only and print, gives `gesperrt` but not `versteckt`.
    constexpr int verborgen = 2, nichtZeigen = 32, nurLesen = 64, gesperrt = 128;
    const int64_t merkmale = _roh.wert(e.dict, "/F").ganz(0);
    const Stand jetzt = standVon(_roh, e.dict, _ursprung);
    const auto enden = jetzt.enden.value_or(std::pair(Linienende::keine, Linienende::keine));
    FremdeDaten f{.name = textLesen(_roh, e.dict, "/NM"),
                  .betreff = textLesen(_roh, e.dict, "/Subj"),
                  .typ = e.typ,
                  .stelle = e.stelle,
                  .rechteck = rechteckLesen(_roh, e.dict, _ursprung),
                  .text = textVon(e),
                  .formatiert = formatierterText(_roh, e.dict),
                  .autor = textLesen(_roh, e.dict, "/T"),
                  .farbe = farbeLesen(_roh, _roh.array(e.dict["/C"]).liste()),
                  .bereiche = markierteZeilen(_roh, e.dict, _ursprung),
                  .linien = gezeichneteLinien(_roh, e.dict, _ursprung),
                  .zeiger = punkteLesen(_roh, e.dict["/CL"], _ursprung),
                  .kasten = kastenLesen(_roh, e.dict, _ursprung),
                  .fuellung = jetzt.fuellung,
                  .wolkig = wolkenrand(_roh, e.dict),
                  .strichmuster = strichmusterLesen(_roh, e.dict),
                  .aussehen = textLesen(_roh, e.dict, "/DA"),
                  .erstellt = datum(e, "/CreationDate"),
                  .geaendert = datum(e, "/M"),
                  .breite = jetzt.breite,
                  .anfang = enden.first,
                  .ende = enden.second,
                  .gesperrt = (merkmale & (verborgen | nichtZeigen | nurLesen | gesperrt)) != 0,
                  .versteckt = (merkmale & (verborgen | nichtZeigen)) != 0};
    // Group members were given no target in `verknuepfen`; the name of the leading annotation is
    // what ties them together.
    if (textLesen(_roh, e.dict, "/RT") == "Group") f.gruppe = textLesen(_roh, _roh.dict(e.dict["/IRT"]), "/NM");
    for (const Beitrag& b : faden.antworten) {
      const bool eigene = b.notiz || b.untersteht;
      (eigene ? f.eigeneAntworten : f.antworten).push_back(b.antwort);
      // Grows together with `eigeneAntworten`, so the same index gives a reply and its place.
      if (eigene) f.antwortStellen.push_back(_eintraege[b.eintrag].stelle);
    }
    if (!faden.zustaende.empty()) {
      const Zustand& z = faden.zustaende.back();
      f.status = z.status;
      f.statusAutor = z.autor;
      f.statusZeit = z.zeit;
      f.fruehereUrteile = frueher(faden);
      // Its note is taken off the page: who writes the page anew writes it again.
      f.statusGeaendert = z.eigener;
    }
    return std::make_shared<const FremdeAnmerkung>(std::move(f));
  }

  const PdfObjekte& _roh;
  const PdfPunkt _ursprung;
  std::vector<Eintrag> _eintraege;
  std::unordered_map<int, int> _nachNummer;  // entries by object number
  std::map<std::string, int> _nachName;
  // Built from `_roh`, which therefore has to be declared before it.
  PdfZiele _ziele{_roh};
  std::vector<int> _seiten;                // of the file, when a link is asked for them
  std::unordered_map<int, Faden> _faeden;  // by the entry on which they hang
  Seitenlesung _aus;
};

}  // namespace

Seitenlesung seiteLesen(const PdfObjekte& roh, const PdfWert& seite, Feldleser& felder) {
  const PdfWert annotationen = roh.array(seite["/Annots"]);
  if (annotationen.size() == 0) return {};
  return Seitenleser(roh, seite).lesen(annotationen, felder);
}

AnmerkungPtr eigeneDatenLesen(const std::string& json) {
  constexpr size_t laengste = 16'777'216;  // UTF-16 units
  // UTF-8 never has fewer bytes than UTF-16 has units, so the slower count runs only when the
  // bytes exceed the limit. A text of é alone may have twice as many bytes as the limit says.
  if (json.empty() || (json.size() > laengste && utf16Laenge(json) > laengste)) return nullptr;
  const std::optional<Json> form = jsonLesen(json);
  if (!form || !form->is_object()) return nullptr;
  try {
    AnmerkungPtr a = Anmerkung::fromJson(*form);
    // Well-formed data with absurd values is refused like broken data.
    return sinnvoll(*a) ? a : nullptr;
  } catch (const FormatFehler&) {
    return nullptr;
  }
}

std::optional<Bytes> eingebetteteDatei(const PdfObjekte& roh, const PdfWert& angabe) {
  const PdfWert dateien = roh.wert(angabe, "/EF");
  // The first key that leads to a stream wins, so /UF goes before the older names. Without any
  // stream there is no value, and `eigeneLesen` gives up the annotation.
  for (const char* schluessel : {"/UF", "/F", "/Unix", "/Mac", "/DOS"}) {
    const PdfWert strom = roh.wert(dateien, schluessel);
    if (strom.istStrom()) return roh.stromDaten(strom, groessteDatei);
  }
  return {};
}

}  // namespace ostrel
