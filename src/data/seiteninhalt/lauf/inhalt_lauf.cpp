/*
 * Collects changes to pages and carries them out together. What goes or changes is noted in an
 * InhaltUmbau for each page; new objects are drawn by PDFium on sheets, which are extra pages of
 * the open document or of a small one beside it, while an empty piece holds their place.
 * `abschliessen` lets PDFium write those documents, brings the sheets' operators and resources
 * over into the file, rebuilds the pages' content and closes everything, so that the next question
 * opens the new bytes.
 */
#include "data/seiteninhalt/lauf/inhalt_lauf.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

FPDF_PAGEOBJECT Inhaltsseite::objekt(int i) const { return FPDFPage_GetObject(griff.get(), i); }

InhaltLauf::InhaltLauf(Bytes pdf, std::vector<std::string>& hinweise, std::vector<int> nummern)
    : _hinweise(hinweise), _nummern(std::move(nummern)), _pdf(std::move(pdf)) {}

// Members are destroyed in reverse order, so a sheet still open is closed before the document it
// belongs to.
InhaltLauf::~InhaltLauf() = default;

void InhaltLauf::oeffnen() {
  if (_roh) return;
  _roh = std::make_unique<PdfRoh>(_pdf);
  _dokument = dokumentOeffnen(_pdf);
  _seiten = _roh->seiten();
  // One index addresses a page in both readers, so they must agree on the number of pages.
  if (int(_seiten.size()) != FPDF_GetPageCount(_dokument.get()))
    throw ZustandFehler(tr("Die Seiten sind nicht lesbar"));
  _schriften = InhaltSchriften(standardbreiten);
}

PdfRoh& InhaltLauf::roh() {
  oeffnen();
  return *_roh;
}

FPDF_DOCUMENT InhaltLauf::dokument() {
  oeffnen();
  return _dokument.get();
}

int InhaltLauf::seitenzahl() {
  oeffnen();
  return int(_seiten.size());
}

std::shared_ptr<const Inhaltsstrom> InhaltLauf::strom(int index) {
  constexpr size_t GEMERKTE = 16;  // passes work page by page; many large pages would fill the memory
  const auto ort = _stroeme.find(index);
  if (ort != _stroeme.end()) return ort->second;
  auto gelesen = seiteninhaltLesen(*_roh, _seiten[size_t(index)].dict, _schriften);
  // Streams already handed out outlive this, because their users share ownership.
  if (_stroeme.size() >= GEMERKTE) _stroeme.clear();
  return _stroeme[index] = std::move(gelesen);
}

Inhaltsseite InhaltLauf::inhalt(int index) {
  // `seitenzahl` also opens the file, so `_seiten` is filled before it is used below.
  if (index < 0 || index >= seitenzahl()) throw ZustandFehler(tr("Seite {0} fehlt", {std::to_string(index + 1)}));
  const PdfSeite& s = _seiten[size_t(index)];
  return {index, s.nummer, s.dict, {}, strom(index), {}, {}};
}

Inhaltsseite InhaltLauf::seite(int index) {
  Inhaltsseite aus = inhalt(index);
  aus.griff.reset(FPDF_LoadPage(_dokument.get(), index));
  if (!aus.griff) {
    aus.unpassend = "nicht ladbar";
    return aus;
  }
  aus.ursprung = seitenUrsprung(aus.griff.get());
  // The comparison comes last: a stream read only in part would differ from PDFium's objects
  // anyway.
  aus.unpassend = aus.nummer == 0           ? "ohne Objekt"
                  : !aus.strom->befund.ganz ? "nicht ganz lesbar"
                                            : unterschied(*aus.strom, aus.griff.get());
  return aus;
}

std::shared_ptr<const Inhaltsstrom> InhaltLauf::markieren(int seite, std::vector<InhaltErsatz> marken) {
  std::string inhalt = ersetzt(strom(seite)->inhalt, std::move(marken));
  // Changes only the dictionary held here, not the file's object. The marks reach the file when
  // `abschliessen` rebuilds this page from the marked stream.
  _seiten[size_t(seite)].dict.setzen("/Contents", PdfWert::strom(PdfWert::dict(), Bytes(std::move(inhalt))));
  // The stream in memory still describes the content without marks, so it is read anew.
  _stroeme.erase(seite);
  return strom(seite);
}

bool InhaltLauf::zuVielText(const Inhaltsstrom& strom) {
  return std::ranges::any_of(strom.objekte, [&](const Malobjekt& o) {
    const int karte = o.schrift ? o.schrift->dict["/ToUnicode"].verweis() : 0;
    // Each character map is judged once. Number 0 stands for objects without a map of their own
    // number and stays false.
    const auto [ort, neu] = _ueberlang.try_emplace(karte);
    if (neu && karte != 0) {
      const std::optional<Bytes> daten = roh().stromDaten(karte);
      ort->second = daten && cmapUeberlang(daten->text());
    }
    return ort->second || (o.kinder && zuVielText(*o.kinder));
  });
}

PdfWert& InhaltLauf::ressourcen(int seite) {
  oeffnen();
  const auto [ort, neu] = _ressourcen.try_emplace(seite);
  if (neu) {
    // A resolved copy, as pages may share or inherit their resources. `abschliessen` writes it
    // into the page itself, so new entries do not show up in other pages.
    ort->second = _roh->dict(_seiten.at(size_t(seite)).dict["/Resources"]);
    if (ort->second.istNull()) ort->second = PdfWert::dict();
  }
  return ort->second;
}

size_t InhaltLauf::platzhalten(int seite, int stelle) {
  std::vector<std::string>& stuecke = umbau(seite).stuecke[stelle];
  // The answer is an index, because references into the vector break when it grows. Two pieces at
  // the same place get 0 and 1, and `blaetterUebernehmen` fills them later.
  stuecke.emplace_back();
  return stuecke.size() - 1;
}

void InhaltLauf::einfuegen(int seite, int stelle, const std::function<void(FPDF_DOCUMENT, FPDF_PAGE)>& zeichnen,
                           std::string fuellfarbe, std::vector<std::string> ebenen) {
  const auto huelle = [ebenen = std::move(ebenen)](std::string s) { return inEbenen(ebenen, std::move(s)); };
  einfuegen(seite, {{stelle, platzhalten(seite, stelle), 0, std::move(fuellfarbe), huelle}}, zeichnen);
}

void InhaltLauf::einfuegen(int seite, std::vector<Blattteil> teile,
                           const std::function<void(FPDF_DOCUMENT, FPDF_PAGE)>& zeichnen) {
  // A part with 0 objects means the whole sheet, so it cannot share one. The open sheet is
  // continued only for the same document and page, and when old and new parts all tell their
  // number.
  const auto gezaehlt = [](const std::vector<Blattteil>& t) { return std::ranges::all_of(t, &Blattteil::objekte); };
  const bool mehr = _offenesBlatt && _blaetter.back().dokument == dokument() && _blaetter.back().seite == seite &&
                    gezaehlt(_blaetter.back().teile) && gezaehlt(teile);
  if (!mehr) return blattDazu(dokument(), seite, std::move(teile), zeichnen);
  zeichnen(dokument(), _offenesBlatt.get());
  std::ranges::move(teile, std::back_inserter(_blaetter.back().teile));
}

FPDF_DOCUMENT InhaltLauf::blaetter() {
  oeffnen();
  if (!_blaetterDokument) _blaetterDokument.reset(FPDF_CreateNewDocument());
  return _blaetterDokument.get();
}

void InhaltLauf::auflegen(int seite, int stelle, const std::function<void(FPDF_PAGE)>& zeichnen, std::string fuellfarbe,
                          std::vector<std::string> ebenen) {
  constexpr int MEISTE = 100;
  // After 100 sheets their pieces are brought over and the pages deleted, from the last to the
  // first so that the indices hold. The document itself stays, and with it the fonts made in it.
  // Once it has grown big, this stops, because each time all of it would be written.
  if (FPDF_GetPageCount(blaetter()) >= MEISTE && !_blaetterGross) {
    blaetterUebernehmen(blaetter());
    for (int i = FPDF_GetPageCount(blaetter()); i-- > 0;) FPDFPage_Delete(blaetter(), i);
  }
  const auto huelle = [ebenen = std::move(ebenen)](std::string s) { return inEbenen(ebenen, std::move(s)); };
  blattDazu(blaetter(), seite, {{stelle, platzhalten(seite, stelle), 0, std::move(fuellfarbe), huelle}},
            [&](FPDF_DOCUMENT, FPDF_PAGE blatt) { zeichnen(blatt); });
}

void InhaltLauf::blattDazu(FPDF_DOCUMENT dokument, int seite, std::vector<Blattteil> teile,
                           const std::function<void(FPDF_DOCUMENT, FPDF_PAGE)>& zeichnen) {
  // The previous sheet must have its content written before another takes its place in
  // `_offenesBlatt`.
  blattSchliessen();
  const int index = FPDF_GetPageCount(dokument);
  // The size of the sheet does not matter: only its operators and resources are taken over.
  _offenesBlatt.reset(FPDFPage_New(dokument, index, 1000, 1000));
  if (!_offenesBlatt) throw ZustandFehler(tr("Neuer Inhalt ließ sich nicht anlegen"));
  zeichnen(dokument, _offenesBlatt.get());
  _blaetter.push_back({dokument, seite, index, std::move(teile)});  // its operators come when it has been written
}

// For this PDFium goes through the whole document: once for each page is enough.
void InhaltLauf::blattSchliessen() {
  // Moved out first, so that the member is empty even when this throws; the page closes at the end
  // of the function.
  const SeitenGriff blatt = std::move(_offenesBlatt);
  if (blatt && FPDFPage_CountObjects(blatt.get()) > 0 && !FPDFPage_GenerateContent(blatt.get()))
    throw ZustandFehler(tr("Neuer Inhalt ließ sich nicht schreiben"));
}

namespace {
std::string umgefaerbt(const std::string& inhalt, const std::string& fuellfarbe) {
  std::vector<InhaltErsatz> ersatz;
  PdfParser parser(inhalt);
  // Parsed rather than searched, so that the letters rg within a text or a name stay as they are.
  // The operands are replaced along with the operator.
  for (PdfBefehl b; parser.befehl(b);)
    if (b.name == "rg") ersatz.push_back({{b.von, b.bis}, fuellfarbe});
  return ersetzt(inhalt, std::move(ersatz));
}
}  // namespace

namespace {
// The sheet with these objects alone.
Inhaltsstrom ausschnitt(const Inhaltsstrom& blatt, int von, int bis) {
  InhaltUmbau umbau;
  for (int i = 0; i < int(blatt.objekte.size()); ++i)
    if (i < von || i >= bis) umbau.weg.insert(i);
  Inhaltsstrom aus;
  aus.inhalt = umgebaut(blatt, umbau);
  aus.befund = blatt.befund;
  aus.befund.ueberzaehligeQ.clear();
  aus.ressourcen = blatt.ressourcen;
  aus.seitenressourcen = blatt.seitenressourcen;
  return aus;
}
}  // namespace

// Each sheet brings its own copy of a background along. The file gets one.
void InhaltLauf::bilderTeilen(const PdfDatei& geschrieben, PdfUebertrag& uebertrag) {
  for (const int n : geschrieben.mitSchluessel("/Width")) {
    const PdfWert bild = geschrieben.objekt(n);
    if (!bild.istStrom()) continue;
    // Equal dictionary and data mean the same picture. The first one is copied unless the file has
    // it already; the others are mapped to it. This must happen before resources are copied,
    // because the copies follow the mapping.
    const auto [ort, neu] =
        _bilder.try_emplace(pdfWertText(bild) + std::string(bild.stromAnsicht()->daten.text()), uebertrag.hier(n));
    if (neu && ort->second == 0) ort->second = uebertrag.kopie(PdfWert::verweis(n)).verweis();
    uebertrag.zuordnen(n, ort->second);
  }
}

// PDFium writes the whole document, and the sheets' operators and resources are taken from there.
void InhaltLauf::blaetterUebernehmen(FPDF_DOCUMENT dokument) {
  // An open sheet has no operators yet and would be missing from the written document.
  blattSchliessen();
  // Without sheets nothing is written. This also covers a document beside the file that was never
  // created.
  if (std::ranges::find(_blaetter, dokument, &Blatt::dokument) == _blaetter.end()) return;
  const PdfDatei geschrieben(dokumentBytes(dokument));
  const std::vector<PdfSeite> seiten = geschrieben.seiten();
  PdfUebertrag uebertrag(*_roh, geschrieben);
  const bool eigenes = dokument == _blaetterDokument.get();  // PDFium keeps the numbers of what was there
  // What came over in an earlier round keeps its object in the file, so a font used again is not
  // copied again.
  for (const auto& [dort, hier] : _uebernommen)
    if (eigenes) uebertrag.zuordnen(dort, hier);
  if (eigenes)
    bilderTeilen(geschrieben, uebertrag);
  else
    for (const int n : _roh->datei().nummern()) uebertrag.zuordnen(n, n);
  InhaltSchriften schriften;
  for (const Blatt& b : _blaetter) {
    if (b.dokument != dokument) continue;
    const auto inhalt = seiteninhaltLesen(geschrieben, seiten.at(size_t(b.index)).dict, schriften);
    int davor = 0;
    for (const Blattteil& t : b.teile) {
      // Parts of 2 and 3 objects take 0 to 1 and 2 to 4. A single part takes the whole sheet,
      // whatever number it tells.
      const int bis = b.teile.size() > 1 ? davor + t.objekte : int(inhalt->objekte.size());
      std::string stueck =
          uebernommen(geschrieben, b.teile.size() > 1 ? ausschnitt(*inhalt, davor, bis) : *inhalt, *_roh,
                      ressourcen(b.seite), [&](const PdfWert& wert) { return uebertrag.kopie(wert); });
      davor = bis;
      if (!t.fuellfarbe.empty()) stueck = umgefaerbt(stueck, t.fuellfarbe);
      // Recoloured first and wrapped afterwards, so the layers and marks around the piece are not
      // searched for colours.
      _umbauten[b.seite].stuecke[t.stelle][t.platz] = t.huelle ? t.huelle(std::move(stueck)) : std::move(stueck);
    }
  }
  std::erase_if(_blaetter, [&](const Blatt& b) { return b.dokument == dokument; });
  if (!eigenes) return;
  constexpr size_t GROSS = 16 << 20;  // with pictures: writing it again and again would take longer
  _blaetterGross = geschrieben.bytes().size() > GROSS;
  for (const int n : geschrieben.nummern())
    if (const int hier = uebertrag.hier(n)) _uebernommen[n] = hier;
}

std::string InhaltLauf::mitgehendeMuster(const Inhaltsseite& seite, const Malobjekt& o, const PdfMatrix& weg) {
  std::string aus;
  for (const int farbe : {o.farbeFuellung, o.farbeStrich}) {
    // A negative index means that no colour operator is known for the object; without a move the
    // old pattern still fits.
    if (farbe < 0 || weg == PdfMatrix()) continue;
    const Farbbefehl& f = seite.strom->farben[size_t(farbe)];
    // Only these two operators can name a pattern, and the name is their last operand.
    if ((f.befehl.name != "scn" && f.befehl.name != "SCN") || f.befehl.werte.empty()) continue;
    const std::string& name = f.befehl.werte.back().name();
    const PdfWert verweis = ressource(roh(), *seite.strom, "/Pattern", name), muster = roh().aufloesen(verweis);
    if (name.empty() || (!muster.istDict() && !muster.istStrom())) continue;
    // Objects that move the same way share one copy of a pattern. One that has no object number is
    // copied each time.
    PdfWert& neues = _muster[pdfWertText(verweis) + inhaltMatrix(weg)];
    if (neues.istNull() || verweis.verweis() == 0) {
      const PdfWert alt = roh().array(muster["/Matrix"]);
      // Without a usable /Matrix the identity applies: positions 0 and 3 give 1, the others 0.
      const auto z = [&](int i) { return alt.size() == 6 ? roh().zahl(alt[i]).value_or(0) : i % 3 == 0 ? 1.0 : 0.0; };
      // The pattern's own matrix comes first, then the move: an identity moved by 10 to the right
      // becomes 1 0 0 1 10 0.
      const PdfMatrix m = PdfMatrix{z(0), z(1), z(2), z(3), z(4), z(5)}.dann(weg);
      PdfWert kopie = muster;
      kopie.setzen("/Matrix", PdfWert::liste({m.a, m.b, m.c, m.d, m.e, m.f}));
      neues = PdfWert::verweis(roh().neu(std::move(kopie)));
    }
    // The colour space must be set before the colour. Operands before the name, such as the tint
    // of an uncoloured pattern, are kept.
    if (f.raumBefehl >= 0) aus += farbbefehle(*seite.strom, f.raumBefehl) + " ";
    for (size_t i = 0; i + 1 < f.befehl.werte.size(); ++i) aus += pdfWertText(f.befehl.werte[i]) + " ";
    aus += ressourceDazu(roh(), ressourcen(seite.index), "/Pattern", neues) + " " + f.befehl.name + " ";
  }
  return aus;
}

// PDFium writes every font that is no TrueType one as if it were of the oldest kind.
void InhaltLauf::opentypeKennzeichnen() {
  for (const int n : _roh->neueMit("/FontFile")) {
    PdfWert angaben = _roh->objekt(n);
    const PdfWert datei = angaben["/FontFile"];
    const std::optional<Bytes> daten = _roh->stromDaten(datei);
    // OTTO begins an OpenType file with CFF outlines. PDF wants it under /FontFile3 with the
    // subtype /OpenType, while /FontFile is meant for Type 1 programs.
    if (datei.verweis() == 0 || !daten || !daten->text().starts_with("OTTO")) continue;
    _roh->setzen(datei.verweis(), "/Subtype", PdfWert::name("/OpenType"));
    angaben.entfernen("/FontFile");
    angaben.setzen("/FontFile3", datei);
    _roh->setzen(n, std::move(angaben));
  }
}

void InhaltLauf::abschliessen() {
  if (!_roh) return;
  // Sheets come first, since they fill the pieces and add to the resources that are written below.
  blaetterUebernehmen(_dokument.get());
  blaetterUebernehmen(_blaetterDokument.get());
  opentypeKennzeichnen();
  _uebernommen.clear();
  _bilder.clear();
  _blaetterDokument.reset();
  _blaetterGross = false;
  for (const auto& [index, umbau] : _umbauten) {
    if (umbau.leer()) continue;
    const int nummer = _seiten.at(size_t(index)).nummer;
    // A page without an object number cannot be addressed in the file, so its changes fail here
    // rather than get lost.
    if (nummer == 0) throw ZustandFehler(tr("Seite {0} lässt sich nicht ändern", {std::to_string(index + 1)}));
    seiteninhaltSetzen(*_roh, nummer, umgebaut(*strom(index), umbau), {});
  }
  for (auto& [index, ressourcen] : _ressourcen)
    _roh->setzen(_seiten[size_t(index)].nummer, "/Resources", std::move(ressourcen));
  _umbauten.clear();
  _ressourcen.clear();
  _muster.clear();
  // Nothing changed in the file: both views still fit the bytes and stay open.
  if (!_roh->geaendert()) return;
  _pdf = _roh->schreiben();
  // Streams, PDFium's document and the objects all describe the old bytes. An empty `_roh` makes
  // `oeffnen` read everything again, the list of pages included.
  _stroeme.clear();
  _dokument.reset();
  _roh.reset();  // opened again when something asks for it
}

Bytes InhaltLauf::fertig() {
  abschliessen();
  return _pdf;
}

void InhaltLauf::hinweis(std::string text) {
  if (std::ranges::find(_hinweise, text) == _hinweise.end()) _hinweise.push_back(std::move(text));
}

}  // namespace ostrel
