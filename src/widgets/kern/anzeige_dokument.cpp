#include "widgets/kern/anzeige_dokument.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <unordered_set>

#include "data/dokument/seiten_links.h"
#include "data/modell/anmerkungen/mitgehen.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"
#include "engine/seite_pdfium.h"
#include "engine/seiteneinheit.h"

namespace ostrel {
namespace {

constexpr size_t VORRAT = 64 << 20;         // bytes of written pages that only undo could need again
constexpr size_t ERSTE = 6, WEITERE = 200;  // pages written at a time: those in view are there quickly

}  // namespace

// Where the pages of the files stand now: links in a file name its own pages, also such as were written anew since.
struct AnzeigeDokument::Wegweiser {
  std::weak_ptr<const PdfBearbeitung> bearbeitung;
  std::unordered_map<int64_t, int> ziele{};  // by PdfBearbeitung::seitenKennung
  Seitenteile teile{};

  // Takes the page's own Verlegung back out of the target, asks which part now holds that point,
  // then applies the Verlegung of that part. The page number is replaced last because both lookups
  // need the original one; ziele counts from 0, pageNumber from 1. Yields nothing when the
  // document is gone or the page is no longer in it.
  std::optional<PdfDest> jetzt(const std::shared_ptr<PdfDocument>& dokument, PdfDest ziel) const {
    const auto b = bearbeitung.lock();
    if (!b) return std::nullopt;
    verlegen(ziel, b->verlegungVon(dokument, ziel.pageNumber).zurueck());
    const Seitenteil teil = teile.bei(b->seitenKennung(dokument, ziel.pageNumber), ortVon(ziel));
    const auto seite = ziele.find(teil.kennung);
    if (seite == ziele.end()) return std::nullopt;
    verlegen(ziel, teil.verlegung);
    ziel.pageNumber = seite->second + 1;
    return ziel;
  }

 private:
  static std::string_view achsen(const PdfDest& ziel) {  // of its numbers
    using enum PdfDestCommand;
    // One letter per leading parameter: fitR has two corners, hence xyxy. The zoom of xyz is its
    // third number and has no letter, so it is never moved. Commands without coordinates give an
    // empty string.
    const PdfDestCommand c = ziel.command;
    return c == xyz ? "xy" : c == fitR ? "xyxy" : c == fitH || c == fitBH ? "y" : c == fitV || c == fitBV ? "x" : "";
  }
  // What the file leaves open is 0 here.
  template <class F>
  static void jeZahl(PdfDest& ziel, F&& f) {
    const std::string_view a = achsen(ziel);
    for (size_t i = 0; i < std::min(a.size(), ziel.params.size()); ++i)
      if (ziel.params[i] != 0) f(a[i], i, ziel.params[i]);
  }
  static void verlegen(PdfDest& ziel, const Verlegung& v) {
    jeZahl(ziel, [&](char achse, size_t, double& zahl) { zahl = achse == 'x' ? v.x(zahl) : v.y(zahl); });
  }
  static Zielort ortVon(PdfDest ziel) {
    Zielort aus;
    // For fitR with 10, 20, 300, 700 the upper edge is first 20, then overwritten by 700, while
    // the left edge stays 10 because only index 0 counts for x.
    jeZahl(ziel, [&](char achse, size_t i, double zahl) {
      if (achse == 'y') aus.oben = zahl;  // the last one is the upper one
      if (achse == 'x' && i == 0) aus.links = zahl;
    });
    return aus;
  }
};

struct AnzeigeDokument::Feldort {  // of a field that has left its place
  std::string name;
  PdfRechteck da;
  std::optional<PdfRechteck> jetzt;  // nothing: it is gone, or painted by the viewer
  bool operator==(const Feldort&) const = default;
};

// Serves as the key under which a look is found again, by plain comparison of the members.
// Whatever changes the written page has to be in here, or bildFuer would hand out an outdated one.
// A default-constructed Inhalt means that the file's page can be shown as it is.
struct AnzeigeDokument::Inhalt {
  std::vector<TextAenderung> texte;
  std::vector<Textumzug> umzuege;
  std::vector<SeitenText> seitenTexte;
  std::vector<SeitenZusatz> zusaetze;  // their texts are those of this very page
  std::vector<OcrZeile> ocr;
  std::vector<FremdeAnmerkungPtr> fremde;  // removed or edited where it shows
  std::vector<Feldort> felder;
  std::vector<std::string> ebenen;  // shown otherwise than in the file
  int drehung = 0;                  // additions stand upright in the view
  bool ohneSignatur = false;        // which the file shows there
  bool operator==(const Inhalt&) const = default;
};

// Waits with eintrag set and seite null; writing fills seite, dokument and bytes and clears
// eintrag. For an untouched page seite is grund from the start and bytes stays 0.
struct AnzeigeDokument::Bild {
  PdfPagePtr grund;  // the page of the file, not turned
  Inhalt inhalt;
  SeitenEintragPtr eintrag;               // to be written; none once it is
  std::shared_ptr<PdfDocument> dokument;  // holds the written page
  PdfPagePtr seite;                       // null until it is written
  size_t bytes = 0;
  struct Gezeigt {  // for each turn: the same objects as long as it looks the same
    PdfPagePtr seite;
    std::shared_ptr<const void> aussehen;
  };
  std::array<Gezeigt, 4> gezeigt{};
  bool fertig() const { return seite != nullptr; }
};

// A page in the viewer: the written or original content, with the links of the original.
class AnzeigeDokument::Seite final : public PdfPageProxy {
 public:
  Seite(PdfPagePtr inhalt, PdfPagePtr grund, std::vector<Textumzug> umzuege, std::shared_ptr<const Wegweiser> wege)
      : PdfPageProxy(std::move(inhalt)),
        _grund(std::move(grund)),
        _umzuege(std::move(umzuege)),
        _wege(std::move(wege)) {}

  // Reads the links from the file's page, not from the shown one. The text moves are applied one
  // after the other, each on the rectangles the previous one left. Targets are looked up by the
  // source document, and one whose page is gone loses its dest.
  Aufgabe<std::vector<PdfLink>> loadLinks(bool web) const override {
    auto links = co_await _grund->loadLinks(web);
    const auto dokument = _grund->document();
    for (const Textumzug& u : _umzuege) umziehen(links, u);
    for (PdfLink& l : links)
      if (l.dest) l.dest = _wege->jetzt(dokument, *l.dest);
    co_return links;
  }

 private:
  static void umziehen(std::vector<PdfLink>& links, const Textumzug& umzug) {
    for (PdfLink& l : links) {
      // The url is worked out before the rectangles change, since zielNach needs the old ones. A
      // link whose url becomes empty here is dropped; one that had none from the start, such as a
      // jump within the file, just moves along.
      const std::string alt = l.url.value_or("");
      if (l.url) l.url = zielNach(alt, l.rects, umzug);
      const bool weg = !alt.empty() && l.url->empty();
      l.rects = weg ? std::vector<PdfRechteck>() : linkNach(l.rects, umzug);
    }
    std::erase_if(links, [](const PdfLink& l) { return l.rects.empty(); });
  }

  const PdfPagePtr _grund;
  const std::vector<Textumzug> _umzuege;
  const std::shared_ptr<const Wegweiser> _wege;
};

// _b is declared first, so the later initialisers may read it. Wegweiser holds it weakly: pages
// that the viewer still keeps do not keep the document alive through it.
AnzeigeDokument::AnzeigeDokument(std::shared_ptr<PdfBearbeitung> bearbeitung)
    : _b(std::move(bearbeitung)), _ebenenDerDatei(_b->ebenen()), _wege(std::make_shared<Wegweiser>(_b)) {}
AnzeigeDokument::~AnzeigeDokument() = default;

// ---------------------------------------------------------------- which look a page has

std::vector<std::string> AnzeigeDokument::umgeschalteteEbenen() {
  // A layer that turns up later enters the list with its visibility at that moment, and this entry
  // is not updated afterwards: it is what the present state is compared with. Layers match by
  // name, and those that are gone are passed over.
  for (const Ebene& e : _b->ebenen())  // as the pages show them that brought them along
    if (std::ranges::find(_ebenenDerDatei, e.name, &Ebene::name) == _ebenenDerDatei.end()) _ebenenDerDatei.push_back(e);
  std::vector<std::string> namen;
  for (const Ebene& e : _ebenenDerDatei) {
    const auto jetzt =
        std::find_if(_b->ebenen().begin(), _b->ebenen().end(), [&](const Ebene& n) { return n.name == e.name; });
    if (jetzt != _b->ebenen().end() && jetzt->sichtbar != e.sichtbar) namen.push_back(e.name);
  }
  return namen;
}

// Collects all that the page's look depends on and returns the known Bild with equal content, or
// makes a new one. Reads _ebenen and _ohneSignatur, so angleichen has to bring these up to date
// first.
AnzeigeDokument::BildPtr AnzeigeDokument::bildFuer(const SeitenEintragPtr& e, int index) {
  const PdfPagePtr grund = unwrap<PdfPagePdfium>(e->seite);
  Bekannte& hier = _bekannte[grund.get()];
  Inhalt inhalt{.texte = e->texte,
                .umzuege = e->umzuege,
                .seitenTexte = e->seitenTexte,
                .zusaetze = e->zusaetze,
                .ebenen = _ebenen};
  // Texts are filled in before the comparison: if a page moves from place 3 to 4 and its footer
  // shows the number, that is another look.
  for (SeitenZusatz& z : inhalt.zusaetze) z.text = _b->zusatzText(*e, z, index + 1, _b->seitenzahl());
  // The turn counts only where there are additions, so turning a page without them needs no
  // writing.
  if (!inhalt.zusaetze.empty()) inhalt.drehung = int(e->seite->rotation());
  if (e->ocr) inhalt.ocr = *e->ocr;
  inhalt.ohneSignatur = _ohneSignatur && _ohneSignatur->contains(_b->seitenKennung(*grund));
  std::copy_if(e->fremde.begin(), e->fremde.end(), std::back_inserter(inhalt.fremde),
               [](const auto& f) { return f->entfernt || (f->textGeaendert && f->typ == FPDF_ANNOT_FREETEXT); });

  for (const FormFeldPtr& f : e->entfernteFelder) inhalt.felder.push_back({f->quellName, f->gezeigtBei(), {}});
  for (const FormFeldPtr& f : e->felder)
    if (f->verlegt())
      inhalt.felder.push_back(
          {f->quellName, f->gezeigtBei(), f->andersGross() ? std::nullopt : std::optional(f->rechteck)});

  for (const BildPtr& b : hier.bilder)
    if (b->inhalt == inhalt) return b;
  auto bild = std::make_shared<Bild>();
  bild->grund = grund;
  // Nothing is pending, so the look is finished at once and never reaches the writer.
  if (inhalt == Inhalt{}) {
    bild->seite = grund;
    bild->dokument = grund->document();
    if (bild->dokument) bild->dokument->seitenHalten = true;
  } else {
    // The entry to be written carries the texts filled in above, fixed for this place and page
    // count.
    bild->eintrag = e->mit([&](SeitenDaten& d) { d.zusaetze = inhalt.zusaetze; });
  }
  bild->inhalt = std::move(inhalt);
  hier.bilder.push_back(bild);
  return bild;
}

void AnzeigeDokument::angleichen() {
  const SeitenStand neu = _b->stand();
  const auto ebenen = umgeschalteteEbenen();
  // True once at most: afterwards _ohneSignatur is set and stays so.
  const bool signaturenWeg = _b->signaturenEntfernen() && !_ohneSignatur;
  const bool gleich = ebenen == _ebenen && !signaturenWeg && _name == _b->name;
  _name = _b->name;
  _ebenen = ebenen;
  if (signaturenWeg) _ohneSignatur = _b->signaturSeiten();
  const bool gleichViele = _stand && _stand->size() == neu->size();
  std::vector<BildPtr> bilder;
  bilder.reserve(neu->size());
  for (size_t i = 0; i < neu->size(); ++i) {
    // The old look is taken over without a comparison only if the entry is the same object at the
    // same index and the page count, layers and name are unchanged, as additions may show number,
    // count or name. After deleting one of ten pages, all nine go through bildFuer, which mostly
    // finds them again.
    const bool wieVorher = gleichViele && gleich && (*_stand)[i] == (*neu)[i];
    bilder.push_back(wieVorher ? _bilder[i] : bildFuer((*neu)[i], int(i)));
  }
  // Both are replaced together before zeigen, which reads them with the same index.
  _stand = neu;
  _bilder = std::move(bilder);
  zeigen();
  aufraeumen();
  // A writer already at work needs no second one: it asks offene again before each batch and so
  // finds the new looks.
  if (!_schreibt && !_haelt && !_endet && !offene().empty()) starten(schreiben(), shared_from_this());
}

void AnzeigeDokument::zeigen() {
  std::vector<PdfPagePtr> seiten;
  std::vector<std::shared_ptr<const void>> aussehen;
  std::vector<int64_t> blaetter;
  for (size_t i = 0; i < _bilder.size(); ++i) {
    const PdfPagePtr& wie = (*_stand)[i]->seite;
    Bekannte& bekannte = _bekannte[_bilder[i]->grund.get()];
    // While a look waits, the one shown last for this page of the file stands in. If there is none
    // yet, the file's page is shown without its changes.
    const BildPtr b = !_bilder[i]->fertig() && bekannte.zuletzt ? bekannte.zuletzt : _bilder[i];
    if (b->fertig()) bekannte.zuletzt = b;
    Bild::Gezeigt& g = b->gezeigt[size_t(wie->rotation())];
    if (!g.seite) {
      const PdfPagePtr inhalt = b->fertig() ? b->seite : b->grund;
      g.seite =
          std::make_shared<Seite>(inhalt->rotation() == wie->rotation() ? inhalt : inhalt->rotatedTo(wie->rotation()),
                                  b->grund, b->inhalt.umzuege, _wege);
      // Only the address matters: a new object tells the viewer that the look is another one.
      g.aussehen = std::make_shared<char>();
    }
    seiten.push_back(g.seite);
    aussehen.push_back(g.aussehen);
    blaetter.push_back((*_stand)[i]->blatt);
  }
  // The signposts are renewed before the early return below: page objects that stay the same share
  // them and must still find pages that have moved.
  _wege->ziele = linkOrte(*_b, *_stand);
  _wege->teile = _b->seitenteile(*_stand);
  // Wrappers are reused per look and turn, so equal pointers mean that nothing visible has changed
  // and nobody is told.
  if (seiten == _seiten) return;
  _seiten = std::move(seiten);
  _aussehen = std::move(aussehen);
  _blaetter = std::move(blaetter);
  if (beiNeu) beiNeu();
}

// Looks that no page has now stay for undo, the latest ones, within limits.
void AnzeigeDokument::aufraeumen() {
  // When the sources change, looks of closed documents go, and so do entries that have no look
  // left.
  if (_quellen != _b->quellen()) {
    _quellen = _b->quellen();
    std::erase_if(_bekannte, [](const auto& b) {
      const auto dokument = b.second.bilder.empty() ? nullptr : b.second.bilder.front()->grund->document();
      return !dokument || dokument->isDisposed();
    });
  }
  if (_geschrieben.empty()) return;
  std::unordered_set<const Bild*> gebraucht;
  for (const BildPtr& b : _bilder) gebraucht.insert(b.get());
  size_t vorrat = 0;
  std::erase_if(_geschrieben, [&](const BildPtr& b) {
    if (gebraucht.contains(b.get()) || (vorrat += b->bytes) <= VORRAT) return false;
    Bekannte& bekannte = _bekannte[b->grund.get()];
    if (bekannte.zuletzt == b) return false;
    // Has to leave this list too, which would otherwise hold on to the page.
    std::erase(bekannte.bilder, b);
    return true;
  });
}

// ---------------------------------------------------------------- writing

std::vector<AnzeigeDokument::BildPtr> AnzeigeDokument::offene() const {
  // Sorts by distance from the wanted page, then by index: around 5 the order is 5, 4, 6, 3, 7.
  // Pages that share a look yield it once.
  std::vector<std::pair<int, size_t>> nachNaehe;
  const int mitte = wichtigste ? wichtigste() : 0;
  for (size_t i = 0; i < _bilder.size(); ++i)
    if (!_bilder[i]->fertig()) nachNaehe.emplace_back(std::abs(int(i) - mitte), i);
  std::sort(nachNaehe.begin(), nachNaehe.end());
  std::vector<BildPtr> aus;
  std::unordered_set<const Bild*> schon;
  for (const auto& [weite, i] : nachNaehe)
    if (schon.insert(_bilder[i].get()).second) aus.push_back(_bilder[i]);
  return aus;
}

// A batch under way is finished and shown; the writer stops after it. Letting go calls angleichen,
// which starts it again if something is open.
void AnzeigeDokument::anhalten(bool ja) {
  _haelt = ja;
  if (!ja) angleichen();
}

// A suspended writer may still wake up after this, so the callbacks are cleared as well as the
// flag set.
void AnzeigeDokument::enden() {
  _endet = true;
  beiNeu = nullptr;
  beiFehler = nullptr;
}

// Asks again after each signal, as a new run may have begun by then. It waits on a copy because
// each run replaces _ruhe with a fresh signal.
Aufgabe<> AnzeigeDokument::abwarten() {
  while (_schreibt) co_await Signal<int>(_ruhe);
}

// Waiting also ends when writing fails or is held back; the pages can then still have their older
// look.
Aufgabe<std::vector<PdfPagePtr>> AnzeigeDokument::fertigeSeiten() {
  co_await abwarten();
  co_return _seiten;
}

Aufgabe<> AnzeigeDokument::schreiben() {
  _schreibt = true;
  _ruhe = {};
  if (beiNeu) beiNeu();
  try {
    // The first batch has up to 6 pages, later ones up to 200. The open looks are collected anew
    // each time, so changes made during the wait are included.
    for (size_t menge = ERSTE; !_endet && !_haelt; menge = WEITERE) {
      auto bilder = offene();
      if (bilder.empty()) break;
      bilder.resize(std::min(bilder.size(), menge));
      co_await schreiben(std::move(bilder));
      if (_endet) break;
      zeigen();
      aufraeumen();
    }
  } catch (const std::exception&) {
    if (beiFehler) beiFehler(std::current_exception());
  }
  // Reached after a failure too, so nobody waits for ever. The flag has to fall before the signal,
  // because abwarten checks it on waking.
  _schreibt = false;
  _ruhe.setzen(0);
  if (beiNeu) beiNeu();
}

// Writes the given looks into one PDF, opens it and hands each look its page. The list is taken by
// value so that it outlives the suspensions.
Aufgabe<> AnzeigeDokument::schreiben(std::vector<BildPtr> bilder) {
  for (const BildPtr& b : bilder) {
    if (co_await b->grund->harmlos()) continue;
    b->seite = b->grund;  // it cannot be shown, whatever changes on it
    b->dokument = b->grund->document();
    b->eintrag = nullptr;
  }
  // Layers are written as they are now: another look would keep theirs for good.
  std::erase_if(bilder, [this](const BildPtr& b) { return b->fertig() || b->inhalt.ebenen != _ebenen; });
  if (bilder.empty()) co_return;
  SeitenListe liste;
  for (const BildPtr& b : bilder) liste.push_back(b->eintrag);
  const Bytes pdf = co_await _b->fuerAnzeige(std::make_shared<const SeitenListe>(std::move(liste)));
  // The batch shares one document, so each look is charged the average: 3 MB for 6 pages count as
  // 500 kB each.
  const size_t bytes = pdf.size() / bilder.size();
  const auto dokument = co_await PdfDocument::openOwn(pdf);
  // Page i belongs to look i, so a missing page would shift all that follow. This throws before
  // any of the written pages is assigned.
  if (dokument->pages().size() != bilder.size()) throw PdfException("Eine Seite ging beim Schreiben verloren");
  dokument->seitenHalten = true;
  for (size_t i = 0; i < bilder.size(); ++i) {
    Bild& b = *bilder[i];
    b.seite = dokument->pages()[i];
    punkteJeEinheitMerken(b.seite, punkteJeEinheit(b.grund));
    b.dokument = dokument;
    b.bytes = bytes;
    b.eintrag = nullptr;
    // The wrappers made so far show the file's page; without this zeigen would go on using them.
    b.gezeigt = {};
    // At the front, as aufraeumen relies on the latest coming first.
    _geschrieben.push_front(bilder[i]);
  }
}

}  // namespace ostrel
