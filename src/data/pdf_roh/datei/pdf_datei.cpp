/*
 * Gives access to the objects of a PDF by number. Opening follows the cross-reference sections
 * from startxref into one sorted table; if that fails, or no catalog or page can be reached
 * through it, the whole file is searched for objects instead. Later each object is parsed on
 * demand, at its offset or out of an inflated object stream, and kept in a bounded store. After
 * opening, the table no longer changes. What const calls still alter, such as the stores, the late
 * search and the counters of damage, has locks or atomics.
 */
#include "data/pdf_roh/datei/pdf_datei.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_vorrat.h"
#include "data/pdf_roh/datei/verschluesselung.h"

namespace ostrel {

namespace {

constexpr int groessteNummer = 8388607;            // the standard's own limit
constexpr size_t vieleEintraege = 10'000'000;      // of all cross-reference sections together
constexpr size_t groessterObjektstrom = 64 << 20;  // inflated
constexpr size_t objektstromVorrat = 256 << 20;    // of all that are kept
constexpr size_t alleObjektstroeme = 1 << 30;      // of one file; large files may have more
constexpr size_t vieleGelesene = 1 << 14;          // parsed objects kept

// The values are the entry types of a cross-reference stream, which stromTabelleLesen casts to
// this type: the order must stay.
enum class Art : uint32_t { frei, direkt, gepackt };

// `art` and `zusatz` share 32 bits, so whoever fills `zusatz` has to keep it below 2^30.
struct Eintrag {
  uint32_t nummer = 0;
  Art art : 2 = Art::frei;
  uint32_t zusatz : 30 = 0;  // generation; of a packed object its index
  uint64_t ort = 0;          // offset; of a packed object the number of its stream
};

// The places count from the start of `daten`. The order is that of the stream's header, to which
// the index of a packed entry refers.
struct Objektstrom {
  Bytes daten;
  std::vector<std::pair<int, size_t>> objekte;  // number and place
};

size_t finden(std::string_view text, std::string_view wort, size_t ab) {
  // Without this the subtraction below would wrap around for a place behind the end.
  if (ab >= text.size()) return std::string_view::npos;
  const void* ort = memmem(text.data() + ab, text.size() - ab, wort.data(), wort.size());
  return ort ? size_t(static_cast<const char*>(ort) - text.data()) : std::string_view::npos;
}

bool istZiffer(char z) { return z >= '0' && z <= '9'; }

// The digits at the parser's place; nothing when there are none or the number is absurd.
std::optional<uint64_t> ziffernLesen(PdfParser& p) {
  // Blanks in front are skipped, so two calls in a row read "12 0".
  p.leer();
  uint64_t wert = 0;
  size_t ziffern = 0;
  for (; p.pos < p.text.size() && istZiffer(p.text[p.pos]); ++p.pos, ++ziffern) {
    // Up to this limit, ten times the value plus a digit still fits into 64 bits.
    if (wert > UINT64_MAX / 100) return {};
    wert = wert * 10 + uint64_t(p.text[p.pos] - '0');
  }
  return ziffern > 0 ? std::optional(wert) : std::nullopt;
}

// "12 0 obj" before `obj`: number, generation and where it starts.
struct Kopf {
  int nummer;
  uint32_t generation;
  size_t ort;
};
// Reads backwards, so the number next to "obj" comes first: "12 0 obj" gives 0 and then 12. The
// limits for blanks and digits keep each try short, as "obj" may occur anywhere in binary data.
std::optional<Kopf> kopfVor(std::string_view text, size_t obj) {
  size_t ort = obj;
  uint64_t zahlen[2];
  for (uint64_t& zahl : zahlen) {
    const size_t ende = ort;
    while (ort > 0 && ende - ort < 8 && pdfIstLeer(static_cast<unsigned char>(text[ort - 1]))) --ort;
    const size_t letzte = ort;
    while (ort > 0 && letzte - ort < 10 && istZiffer(text[ort - 1])) --ort;
    // Both numbers need a digit and a blank behind them. "endobj" fails here, since a letter
    // stands right before its "obj".
    if (letzte == ende || letzte == ort) return {};
    zahl = 0;
    for (size_t i = ort; i < letzte; ++i) zahl = zahl * 10 + uint64_t(text[i] - '0');
  }
  if (zahlen[1] == 0 || zahlen[1] > groessteNummer || zahlen[0] > 65535) return {};
  if (ort > 0 && text[ort - 1] == '/') return {};  // a name
  return Kopf{int(zahlen[1]), uint32_t(zahlen[0]), ort};
}

// Sorts by number. Of several entries with the same number the first one counts; answers whether another one names an
// object that stands in the file, too.
bool ordnen(std::vector<Eintrag>& tabelle) {
  const auto steigtNicht = [](const Eintrag& a, const Eintrag& b) { return a.nummer >= b.nummer; };
  // A table that rises strictly has neither disorder nor repeated numbers and stays as it is.
  if (std::adjacent_find(tabelle.begin(), tabelle.end(), steigtNicht) == tabelle.end()) return false;
  std::vector<uint64_t> folge(tabelle.size());
  // The number stands in the upper half and the place in the lower: number 7 at place 2 becomes 7
  // << 32 | 2. Sorting these keeps entries with the same number in their old order, which decides
  // who counts.
  for (size_t i = 0; i < folge.size(); ++i) folge[i] = uint64_t{tabelle[i].nummer} << 32 | i;
  std::sort(folge.begin(), folge.end());
  std::vector<Eintrag> geordnet;
  geordnet.reserve(tabelle.size());
  bool mehrere = false;
  for (const uint64_t f : folge) {
    const Eintrag& e = tabelle[f & UINT32_MAX];
    // The callers put the newest entries first, so later ones with this number are older. Free
    // entries, or ones that name the same place again, are no sign of another state.
    if (geordnet.empty() || geordnet.back().nummer != f >> 32)
      geordnet.push_back(e);
    else
      mehrere = mehrere || (e.art != Art::frei && (e.art != geordnet.back().art || e.ort != geordnet.back().ort));
  }
  tabelle = std::move(geordnet);
  return mehrere;
}

const Eintrag* eintragVon(const std::vector<Eintrag>& tabelle, int n) {
  const uint32_t nummer = uint32_t(n);
  // Zero is turned away here too, so callers may pass the result of verweis() without asking
  // whether it was a reference.
  if (tabelle.empty() || n <= 0 || nummer > tabelle.back().nummer) return nullptr;
  // In a table that starts at 1 and has no gaps, number 5 stands at index 4. A number below the
  // first wraps around to a huge value and fails the comparison with the size.
  const size_t dicht = nummer - tabelle.front().nummer;  // most tables have no gaps
  if (dicht < tabelle.size() && tabelle[dicht].nummer == nummer) return &tabelle[dicht];
  const auto e = std::lower_bound(tabelle.begin(), tabelle.end(), nummer,
                                  [](const Eintrag& a, uint32_t b) { return a.nummer < b; });
  return e != tabelle.end() && e->nummer == nummer ? &*e : nullptr;
}

}  // namespace

struct PdfDatei::Kern {
  Bytes bytes;
  std::string_view text;  // from "%PDF-" on: all offsets count from there
  size_t anfang = 0, startxref = 0;
  bool stromTabelle = false, beschaedigt = false;
  std::atomic<bool> mehrereStaende = false;  // a late search may find out
  std::vector<Eintrag> tabelle;
  PdfWert trailer;
  // One more than the highest number, or the trailer's /Size if that is a little larger.
  int groesse = 1;
  std::shared_ptr<const PdfSchutz> schutz;
  std::string kennwort;
  int encryptNummer = 0;
  std::shared_ptr<PdfVorrat> vorrat = std::make_shared<PdfVorrat>();
  // The owner, through whose functions references are resolved. They come back to this object,
  // even while it is still opening.
  const PdfObjekte* selbst = nullptr;

  // Damage must not cost more than a few readings of the file, however often it is met.
  std::atomic<size_t> vergeblich = 0;
  // From these places on the word is known not to occur any more. SIZE_MAX means that nothing is
  // known yet.
  std::atomic<size_t> keinEndstreamAb = SIZE_MAX, keinEndobjAb = SIZE_MAX;

  std::recursive_mutex suchSperre;  // the search itself reads objects
  bool gesucht = false;
  std::vector<Eintrag> gefunden;  // by searching the whole file
  PdfWert gefundenerTrailer;

  std::once_flag geordnet;
  std::vector<std::pair<uint64_t, int>> nachOrt;  // the objects as they stand in the file

  // Guards the stores below. It is not recursive and must be free while an object is read, because
  // reading uses the stores itself.
  std::mutex sperre;
  std::unordered_map<int, PdfWert> gelesen;
  std::unordered_map<int, std::shared_ptr<const Objektstrom>> stroeme;
  size_t stroemeBytes = 0;
  std::unordered_set<int> ausgepackt;  // a small file could hold thousands of large ones
  size_t ausgepacktBytes = 0;

  // Counts bytes that were parsed in vain. With a file of 1 MiB the end comes after 24 MiB; from
  // then on direct objects read as null.
  bool erschoepft() const { return vergeblich > text.size() * 8 + (16 << 20); }

  void oeffnen();
  bool ersterAmOrt() const;
  bool ketteLesen();
  bool abschnittLesen(size_t ort, PdfWert& trailerHier);
  bool tabelleLesen(PdfParser& p, PdfWert& trailerHier);
  bool stromTabelleLesen(PdfParser& p, PdfWert& trailerHier);
  void schutzOeffnen();
  void vergessen();
  const std::vector<Eintrag>& gesuchte(bool beimOeffnen = false);
  void suchen(bool beimOeffnen);

  std::optional<PdfWert> direktLesen(const Eintrag& e, bool nurDirekteLaengen);
  PdfWert direktOderGesucht(int n, bool nurDirekteLaengen);
  PdfWert stromLesen(PdfParser& p, PdfWert dict, bool nurDirekteLaengen);
  std::optional<size_t> laengeVon(const PdfWert& laenge, bool nurDirekt);
  size_t stromEnde(size_t von);
  std::shared_ptr<const Objektstrom> objektstrom(int n);
  Bytes gepackterText(const Eintrag& e);
  PdfWert gepacktLesen(const Eintrag& e);
  PdfWert lesen(int n);
};

// ---------------------------------------------------------------- opening

void PdfDatei::Kern::oeffnen() {
  // Some files have other bytes in front of the header. Without a header, offsets count from the
  // first byte.
  const size_t kopf = finden(bytes.text().substr(0, 1024), "%PDF-", 0);
  anfang = kopf == std::string_view::npos ? 0 : kopf;
  text = bytes.text().substr(anfang);
  beschaedigt = !ketteLesen() || !ersterAmOrt();
  if (!beschaedigt) {
    // The key has to be there before the catalog is read, which may be packed in an encrypted
    // object stream.
    schutzOeffnen();
    const PdfWert katalog = selbst->katalog(), seiten = selbst->dict(katalog["/Pages"]);
    const std::vector<PdfWert> kinder = selbst->array(seiten["/Kids"]).liste();
    // One page or node that can be read is enough. An empty /Kids is no damage, and a file with
    // /FDF needs no pages.
    const auto da = [this](const PdfWert& kind) { return !selbst->dict(kind).istNull(); };
    beschaedigt = katalog.istNull() || (!katalog.hat("/FDF") && seiten.istNull()) ||
                  (!kinder.empty() && std::ranges::none_of(kinder, da));
  }
  if (beschaedigt) {
    // The wrong table must be gone before the search, which looks up stream lengths in it. The
    // stores are emptied twice: of what the old table gave, and of what was read while the search
    // was still going on.
    tabelle.clear();
    vergessen();
    tabelle = gesuchte(true);
    trailer = gefundenerTrailer;
    vergessen();
    // The first attempt or the search itself may have opened the protection already.
    if (!schutz) schutzOeffnen();
  }
  groesse = tabelle.empty() ? 1 : int(tabelle.back().nummer) + 1;
  const int64_t genannt = trailer["/Size"].ganz(0);
  // A slightly larger /Size is believed, an absurd one is not: with 40 as the highest number, 50
  // gives 50, but two billion gives 41.
  if (genannt > groesse && genannt < groesse + 100'000) groesse = int(genannt);
}

// Where a table misplaces its first object, PDFium believes none of it: we must not see other objects.
bool PdfDatei::Kern::ersterAmOrt() const {
  // The table is sorted by now, so this is the direct object with the lowest number.
  const auto e = std::ranges::find_if(tabelle, [](const Eintrag& t) { return t.art == Art::direkt; });
  if (stromTabelle || e == tabelle.end()) return true;
  if (e->ort >= text.size()) return false;
  PdfParser p(text, e->ort);
  return ziffernLesen(p) == e->nummer;
}

bool PdfDatei::Kern::ketteLesen() {
  // Only the end of the file is looked at, and the last "startxref" there counts, as each update
  // appends another.
  constexpr size_t schluss = 64 << 10;
  const size_t ab = text.size() > schluss ? text.size() - schluss : 0;
  const size_t wort = text.substr(ab).rfind("startxref");
  if (wort == std::string_view::npos) return false;
  PdfParser p(text, ab + wort + 9);
  const std::optional<uint64_t> ziel = ziffernLesen(p);
  if (!ziel) return false;
  startxref = *ziel;

  // Remembers the sections that were read, so a /Prev that leads back ends the loop.
  std::unordered_set<size_t> gesehen;
  for (size_t ort = startxref; gesehen.insert(ort).second;) {
    PdfWert trailerHier;
    if (!abschnittLesen(ort, trailerHier)) return false;
    // The first section read is the newest, and its trailer stays. Older ones can only add a
    // missing /Root.
    if (trailer.istNull()) {
      trailer = trailerHier;
    } else if (!trailer.hat("/Root")) {  // linearized files may leave it to the older section
      trailer.setzen("/Root", trailerHier["/Root"]);
    }
    const int64_t davor = trailerHier["/Prev"].ganz(0);
    if (davor <= 0) break;
    ort = size_t(davor);
  }
  // The entries were appended from the newest section to the oldest; ordnen relies on this to keep
  // the newest of each object.
  mehrereStaende = ordnen(tabelle);
  return trailer.hat("/Root");
}

bool PdfDatei::Kern::abschnittLesen(size_t ort, PdfWert& trailerHier) {
  if (ort >= text.size()) return false;
  PdfParser p(text, ort);
  try {
    const bool klassisch = p.wort("xref");
    // Only the newest section decides, whatever kind the older ones are.
    if (ort == startxref) stromTabelle = !klassisch;
    return klassisch ? tabelleLesen(p, trailerHier) : stromTabelleLesen(p, trailerHier);
  } catch (const PdfFormatFehler&) {
    return false;
  }
}

bool PdfDatei::Kern::tabelleLesen(PdfParser& p, PdfWert& trailerHier) {
  // Free entries wait until the stream of a hybrid file has added its own. Placed before them,
  // they would hide the packed objects.
  std::vector<Eintrag> freie;
  uint64_t nummer = 0;
  while (!p.wort("trailer")) {
    // Entries and heads of subsections both begin with two numbers, and the letter behind them
    // makes the difference. After "3 2" the next entries are 3 and 4; the count itself isn't
    // needed.
    const std::optional<uint64_t> a = ziffernLesen(p), b = ziffernLesen(p);
    if (!a || !b) return false;
    p.leer();
    const char art = p.pos < text.size() ? text[p.pos] : '\0';
    if (art != 'n' && art != 'f') {  // the head of a subsection: first number and count
      nummer = *a;
      continue;
    }
    ++p.pos;
    if (nummer > 0 && nummer <= groessteNummer) {
      // An entry in use at offset 0 can't be right, since the header stands there; it counts as
      // free.
      const bool da = art == 'n' && *a > 0;
      const Eintrag e{uint32_t(nummer), da ? Art::direkt : Art::frei, uint32_t(std::min<uint64_t>(*b, 65535)), *a};
      (da ? tabelle : freie).push_back(e);
      if (tabelle.size() + freie.size() > vieleEintraege) return false;
    }
    ++nummer;
  }
  trailerHier = p.wert();
  // A hybrid file lists its packed objects as free and names a stream that knows better.
  if (const std::optional<int64_t> mehr = trailerHier["/XRefStm"].ganz(); mehr && *mehr > 0) {
    PdfParser strom(text, size_t(*mehr));
    PdfWert ungenutzt;
    // An offset behind the end of the file is passed over, but a stream that is there and
    // unreadable makes the whole table fail.
    if (size_t(*mehr) < text.size() && !stromTabelleLesen(strom, ungenutzt)) return false;
  }
  tabelle.insert(tabelle.end(), freie.begin(), freie.end());
  return trailerHier.istDict();
}

bool PdfDatei::Kern::stromTabelleLesen(PdfParser& p, PdfWert& trailerHier) {
  p.leer();
  const size_t ort = p.pos;
  const std::optional<uint64_t> nummer = ziffernLesen(p);
  if (!nummer || *nummer == 0 || *nummer > groessteNummer) return false;
  // The table is still being built, so a /Length packed in another stream can't be looked up: only
  // direct ones are allowed.
  const std::optional<PdfWert> strom = direktLesen({uint32_t(*nummer), Art::direkt, 0, ort}, true);
  if (!strom || !strom->istStrom() || !(*strom)["/W"].istListe()) return false;
  const std::optional<Bytes> daten = selbst->stromDaten(*strom, groessterObjektstrom);
  if (!daten) return false;

  size_t breiten[3];
  for (size_t i = 0; i < 3; ++i) {
    const int64_t w = (*strom)["/W"][i].ganz(0);
    // Each field is gathered in 64 bits, so it can't be wider than 8 bytes.
    if (w < 0 || w > 8) return false;
    breiten[i] = size_t(w);
  }
  const size_t zeile = breiten[0] + breiten[1] + breiten[2];
  // Rows without bytes would never use up the data, and the loop below would run as long as /Index
  // claims.
  if (zeile == 0) return false;

  PdfWert bereiche = (*strom)["/Index"];
  // Without /Index there is one range, from object 0 up to /Size.
  if (!bereiche.istListe()) bereiche = PdfWert::liste({0, (*strom)["/Size"]});
  size_t ab = 0;
  for (size_t i = 0; i + 1 < bereiche.size(); i += 2) {
    int64_t n = bereiche[i].ganz(-1);
    if (n < 0) return false;
    // Ends with the data, even if the range promises more rows. A rest that is shorter than a row
    // is ignored.
    for (int64_t rest = bereiche[i + 1].ganz(0); rest > 0 && ab + zeile <= daten->size(); --rest, ++n) {
      // Without a type field every row is of type 1. With widths 1, 2, 1 the bytes 01 01 0A 00
      // mean type 1, offset 266 and generation 0.
      uint64_t werte[3] = {breiten[0] == 0 ? 1u : 0u, 0, 0};
      for (size_t k = 0; k < 3; ++k) {
        for (size_t b = 0; b < breiten[k]; ++b) werte[k] = werte[k] << 8 | (*daten)[ab++];
      }
      if (n == 0 || n > groessteNummer || werte[0] > 2) continue;
      const bool da = werte[0] == 2 || (werte[0] == 1 && werte[1] > 0);
      // With type 2 the second field is the number of the object stream and the third the index in
      // it, just as Eintrag holds them.
      tabelle.push_back({uint32_t(n), da ? static_cast<Art>(werte[0]) : Art::frei,
                         uint32_t(std::min<uint64_t>(werte[2], (1 << 30) - 1)), werte[1]});
      if (tabelle.size() > vieleEintraege) return false;
    }
  }
  // The stream's dictionary is the trailer as well, but these entries describe only the stream
  // itself.
  trailerHier = strom->stromDict();
  for (const char* eigen : {"/Type", "/W", "/Index", "/Length", "/Filter", "/DecodeParms"})
    trailerHier.entfernen(eigen);
  return true;
}

// Some files keep parts of the encryption dictionary in objects of their own.
static PdfWert ohneVerweise(const PdfObjekte& roh, const PdfWert& wert, int tiefe = 0) {
  // Deeper values stay references, so a ring of dictionaries comes to an end.
  constexpr int tiefste = 4;
  const PdfWert w = roh.aufloesen(wert);
  if (!w.istDict() || tiefe > tiefste) return w;
  PdfWert aus = PdfWert::dict();
  for (const auto& [schluessel, eintrag] : w.eintraege()) aus.setzen(schluessel, ohneVerweise(roh, eintrag, tiefe + 1));
  return aus;
}

void PdfDatei::Kern::schutzOeffnen() {
  const PdfWert eintrag = trailer["/Encrypt"];
  if (eintrag.istNull()) return;
  // Remembered because this object's own strings aren't encrypted: direktLesen leaves it alone.
  encryptNummer = eintrag.verweis();
  const PdfWert encrypt = ohneVerweise(*selbst, eintrag);
  if (!encrypt.istDict()) return;
  schutz = PdfSchutz::oeffnen(encrypt, selbst->aufloesen(trailer["/ID"])[0].bytes(), kennwort);
  // A wrong password leaves the constructor as an exception; no half-open file remains.
  if (!schutz) throw PdfKennwortFehler("Kennwort falsch");
  // Objects read before the key was known still hold encrypted strings and must not be handed out
  // again.
  vergessen();
}

void PdfDatei::Kern::vergessen() {
  const std::lock_guard wache(sperre);
  // `ausgepackt` is kept, so a stream that is inflated again isn't charged to the file's limit
  // twice.
  gelesen.clear();
  stroeme.clear();
  stroemeBytes = 0;
}

// ---------------------------------------------------------------- searching a damaged file

const std::vector<Eintrag>& PdfDatei::Kern::gesuchte(bool beimOeffnen) {
  const std::lock_guard wache(suchSperre);
  if (!gesucht) {
    // Set before the search, because reading objects during it can lead back here on the same
    // thread. Such a call then gets what has been found so far instead of starting over.
    gesucht = true;
    suchen(beimOeffnen);
  }
  return gefunden;
}

// The newest that names the document. A file may hold any number of words that only look like one.
static PdfWert letzterTrailer(std::string_view text, std::span<const size_t> orte) {
  constexpr size_t versuche = 200;
  // Goes from the last place backwards and gives up after 200. Each try sees 64 KiB at most, so a
  // stray "trailer" costs little.
  for (size_t i = orte.size(); i-- > 0 && orte.size() - i <= versuche;) {
    try {
      if (const PdfWert d = PdfParser(text.substr(orte[i] + 7, 1 << 16)).wert(); d.hat("/Root")) return d;
    } catch (const PdfFormatFehler&) {
    }
  }
  return {};
}

// Walks from object to object, jumping over strings and stream data, so that nothing in them counts as an object. Of
// several objects with the same number the last in the file wins, also when it is packed in a stream.
void PdfDatei::Kern::suchen(bool beimOeffnen) {
  std::vector<Eintrag> funde;
  std::unordered_set<size_t> objektstroeme;  // indices of `funde`
  std::vector<size_t> trailerOrte;
  PdfWert ausStrom;
  int katalogNummer = 0;

  size_t ort = 0, naechsterTrailer = finden(text, "trailer", 0);
  while (funde.size() < vieleEintraege) {
    const size_t obj = finden(text, "obj", ort);
    while (naechsterTrailer < std::min(obj, text.size())) {
      // A place before `ort` lies inside an object that was jumped over, in a string or in stream
      // data.
      if (naechsterTrailer >= ort) trailerOrte.push_back(naechsterTrailer);
      naechsterTrailer = finden(text, "trailer", naechsterTrailer + 7);
    }
    if (obj == std::string_view::npos) break;
    ort = obj + 3;
    const std::optional<Kopf> kopf = kopfVor(text, obj);
    if (!kopf) continue;
    const Eintrag e{uint32_t(kopf->nummer), Art::direkt, kopf->generation, kopf->ort};
    funde.push_back(e);
    // Once too much was read in vain, heads are still collected, but what follows them is no
    // longer parsed.
    if (erschoepft()) continue;

    PdfParser p(text, ort);
    try {
      const PdfWert w = p.wert();
      if (w["/Type"].istName("/Catalog")) katalogNummer = kopf->nummer;
      if (w.istDict() && p.wort("stream")) {
        // Reads the stream only to get behind its data. Lengths may come from direct objects
        // alone, as the packed ones aren't known yet.
        const PdfWert strom = stromLesen(p, w, true);
        if (w["/Type"].istName("/ObjStm")) objektstroeme.insert(funde.size() - 1);
        if (w["/Type"].istName("/XRef") && w.hat("/Root")) ausStrom = w;
        ort = p.pos;
      } else if (p.wort("endobj")) {
        ort = p.pos;
      } else {
        // `ort` stays right behind "obj", so objects inside the damaged part are still found.
        vergeblich += p.pos - ort;  // damaged: whatever the parser took for its content may be other objects
      }
    } catch (const PdfFormatFehler&) {
      vergeblich += p.pos - ort;
    }
  }

  gefundenerTrailer = letzterTrailer(text, trailerOrte);
  // A file with cross-reference streams may have no "trailer" at all. If there is no such stream
  // with a /Root either, the last catalog found has to do.
  if (gefundenerTrailer.istNull()) gefundenerTrailer = ausStrom;
  if (gefundenerTrailer.istNull() && katalogNummer != 0) {
    gefundenerTrailer = PdfWert::dict({{"/Root", PdfWert::verweis(katalogNummer)}});
  }

  // Reversed, because ordnen keeps the first entry of a number and the last one in the file has to
  // win.
  gefunden.assign(funde.rbegin(), funde.rend());
  mehrereStaende = ordnen(gefunden) || mehrereStaende;
  if (objektstroeme.empty()) return;

  if (beimOeffnen && !schutz) {  // object streams may be encrypted: the key is needed first
    // schutzOeffnen resolves /Encrypt through the table, so the direct objects go in for now. A
    // late search leaves the table alone, since others read it without a lock.
    tabelle = gefunden;
    trailer = gefundenerTrailer;
    schutzOeffnen();
  }
  std::vector<Eintrag> alle;
  for (size_t i = 0; i < funde.size() && alle.size() < vieleEintraege; ++i) {
    // Packed objects are lined up right behind their stream and so take part in the order of the
    // file: object 7 in a later stream replaces a direct 7 that stands before it.
    alle.push_back(funde[i]);
    if (!objektstroeme.contains(i)) continue;
    const std::shared_ptr<const Objektstrom> strom = objektstrom(int(funde[i].nummer));
    for (size_t k = 0; k < strom->objekte.size(); ++k) {
      const uint32_t nummer = uint32_t(strom->objekte[k].first);
      alle.push_back({nummer, Art::gepackt, uint32_t(k), funde[i].nummer});
    }
  }
  gefunden.assign(alle.rbegin(), alle.rend());
  mehrereStaende = ordnen(gefunden) || mehrereStaende;
}

// ---------------------------------------------------------------- reading objects

std::optional<size_t> PdfDatei::Kern::laengeVon(const PdfWert& laenge, bool nurDirekt) {
  // Holds a length that is given directly; for a reference the entry below supplies it.
  std::optional<int64_t> wert = laenge.ganz();
  if (const Eintrag* e = eintragVon(tabelle, laenge.verweis())) {
    if (e->art == Art::direkt) {
      // The digits behind "12 0 obj" are read on the spot. That works while the file is still
      // opening, and doesn't go through the store of objects.
      PdfParser p(text, e->ort);
      if (ziffernLesen(p) == e->nummer && ziffernLesen(p) && p.wort("obj")) {
        if (const std::optional<uint64_t> zahl = ziffernLesen(p)) wert = int64_t(*zahl);
      }
    } else if (e->art == Art::gepackt && !nurDirekt) {
      wert = gepacktLesen(*e).ganz();
    }
  }
  return wert && *wert >= 0 ? std::optional(size_t(*wert)) : std::nullopt;
}

// Where "endstream" stands from `von` on; where there is none, the object or the file ends.
size_t PdfDatei::Kern::stromEnde(size_t von) {
  const auto naechstes = [&](std::string_view wort, std::atomic<size_t>& keinesAb) {
    // If there was no "endstream" from 5000 on, a search from 6000 needs no reading. Otherwise
    // many damaged streams would each cost a pass to the end of the file.
    const size_t ort = von >= keinesAb ? std::string_view::npos : finden(text, wort, von);
    if (ort == std::string_view::npos) keinesAb = std::min(keinesAb.load(), von);
    return ort;
  };
  if (const size_t ort = naechstes("endstream", keinEndstreamAb); ort != std::string_view::npos) return ort;
  return std::min(naechstes("endobj", keinEndobjAb), text.size());
}

// The parser stands behind "stream"; afterwards behind "endstream".
PdfWert PdfDatei::Kern::stromLesen(PdfParser& p, PdfWert dict, bool nurDirekteLaengen) {
  size_t von = p.pos;
  while (von < text.size() && (text[von] == ' ' || text[von] == '\t')) ++von;
  // Blanks behind "stream" are skipped only if the line ends after them; otherwise they belong to
  // the data.
  if (von >= text.size() || (text[von] != '\r' && text[von] != '\n')) von = p.pos;
  if (text.substr(von, 2) == "\r\n") {
    von += 2;
  } else if (von < text.size() && (text[von] == '\r' || text[von] == '\n')) {
    ++von;
  }
  size_t ende = 0;
  const std::optional<size_t> laenge = laengeVon(dict["/Length"], nurDirekteLaengen);
  // Subtracting keeps a huge /Length from overflowing, as a sum could.
  if (laenge && von <= text.size() && *laenge <= text.size() - von) {
    // The given length is believed only if the stream really ends there, after blanks at most.
    // Otherwise p.pos stays before the data, which the fallback below takes as its sign.
    PdfParser danach(text, von + *laenge);
    while (danach.pos < text.size() && pdfIstLeer(static_cast<unsigned char>(text[danach.pos]))) ++danach.pos;
    const std::string_view schluss = text.substr(danach.pos, 18);
    const bool amEnde = schluss.starts_with("endstream");
    // At most one word stands before "endobj": the other one, damaged.
    const size_t objekt = schluss.find("endobj");
    const auto istWort = [](char c) { return std::isalpha(uint8_t(c)) || pdfIstLeer(uint8_t(c)); };
    if (amEnde || (objekt != std::string_view::npos && std::ranges::all_of(schluss.substr(0, objekt), istWort))) {
      ende = von + *laenge;
      p.pos = danach.pos + (amEnde ? 9 : 0);
    }
  }
  if (p.pos <= von) {  // no length, or a wrong one
    ende = stromEnde(von);
    p.pos = std::min(ende + 9, text.size());
    // One line break before "endstream" isn't data: "x\r\nendstream" leaves "x". A given length is
    // exact and isn't shortened.
    if (ende > von && text[ende - 1] == '\n') --ende;
    if (ende > von && text[ende - 1] == '\r') --ende;
  }
  // `text` begins at the header but `bytes` at the start of the file, hence the addition.
  return PdfWert::strom(std::move(dict), bytes.teil(anfang + von, ende - von));
}

// Nothing when the object does not stand there.
std::optional<PdfWert> PdfDatei::Kern::direktLesen(const Eintrag& e, bool nurDirekteLaengen) {
  if (e.ort >= text.size()) return {};
  PdfParser p(text, e.ort);
  const std::optional<uint64_t> nummer = ziffernLesen(p), generation = ziffernLesen(p);
  if (nummer != e.nummer || !generation || *generation > 65535 || !p.wort("obj")) return {};
  // From here on the object is known to stand in its place. Damage now gives a null value rather
  // than nothing, or direktOderGesucht would search the file for it.
  if (erschoepft()) return PdfWert();
  const size_t von = p.pos;
  PdfWert w;
  try {
    w = p.wert();
    // "12 0 obj endobj" has no content; the parser takes the closing word for a name.
    if (w.istName("endobj")) return PdfWert();
    if (w.istDict() && p.wort("stream")) {
      w = stromLesen(p, std::move(w), nurDirekteLaengen);
    } else if (!p.wort("endobj")) {
      // Without "endobj" the value is still used, but what was read counts as damage.
      vergeblich += p.pos - von;
    }
  } catch (const PdfFormatFehler&) {
    vergeblich += p.pos - von;
    return PdfWert();
  }
  const int n = int(e.nummer), g = int(*generation);
  // The dictionary with the encryption settings and cross-reference streams are never encrypted
  // themselves.
  if (!schutz || n == encryptNummer || w["/Type"].istName("/XRef")) return w;
  const PdfStrom* strom = w.stromAnsicht();
  if (!strom) return schutz->entschluesselt(std::move(w), n, g);
  // The stream is shared and const, so a copy gets the decrypted dictionary. Its data stay
  // encrypted, with the key and both numbers beside them, from which the key of an object is
  // derived.
  auto eigener = std::make_shared<PdfStrom>(*strom);
  eigener->dict = schutz->entschluesselt(std::move(eigener->dict), n, g);
  eigener->schutz = schutz;
  eigener->nummer = n;
  eigener->generation = g;
  w._wert = std::shared_ptr<const PdfStrom>(std::move(eigener));
  return w;
}

std::shared_ptr<const Objektstrom> PdfDatei::Kern::objektstrom(int n) {
  {
    const std::lock_guard wache(sperre);
    if (const auto da = stroeme.find(n); da != stroeme.end()) return da->second;
  }
  size_t grenze = groessterObjektstrom;
  {
    const std::lock_guard wache(sperre);
    const size_t gesamt = std::max(alleObjektstroeme, 20 * text.size());
    // A new stream gets only what is left of the file's limit, possibly nothing, and then counts
    // as empty. One that was charged before may be inflated again. A file of 100 MiB may have 2000
    // MiB in all.
    if (!ausgepackt.contains(n)) grenze = std::min(grenze, gesamt - std::min(gesamt, ausgepacktBytes));
  }
  auto neu = std::make_shared<Objektstrom>();
  const PdfWert strom = grenze > 0 ? direktOderGesucht(n, true) : PdfWert();
  if (strom.istStrom()) {
    // Whatever could be inflated counts: the objects at the start are sound.
    neu->daten = selbst->dekodiert(strom, grenze).bytes;
    const size_t anzahl = size_t(std::clamp<int64_t>(strom["/N"].ganz(0), 0, groessteNummer));
    const size_t erstes = size_t(std::max<int64_t>(strom["/First"].ganz(0), 0));
    // The header holds pairs of number and offset, and the offsets count from /First. With /First
    // 10, the header "7 0 8 15" puts object 7 at 10 and object 8 at 25.
    PdfParser p(neu->daten.text().substr(0, erstes));
    while (neu->objekte.size() < anzahl) {
      const std::optional<uint64_t> nummer = ziffernLesen(p), ort = ziffernLesen(p);
      // A bad pair ends the list, and the objects before it remain usable.
      if (!nummer || !ort || *nummer > groessteNummer || *ort > neu->daten.size()) break;
      neu->objekte.emplace_back(int(*nummer), erstes + *ort);
    }
  }
  const std::lock_guard wache(sperre);
  // Two threads may have inflated the same stream, since the lock was open meanwhile; it is
  // charged once.
  if (ausgepackt.insert(n).second) ausgepacktBytes += neu->daten.size();
  const size_t groesseHier = neu->daten.size() + neu->objekte.size() * sizeof(neu->objekte[0]);
  // Everything is dropped at once. Whoever still works with a stream keeps it alive through the
  // shared pointer.
  if (stroemeBytes + groesseHier > objektstromVorrat) {
    stroeme.clear();
    stroemeBytes = 0;
  }
  stroemeBytes += groesseHier;
  // Empty results are stored as well, so a broken stream isn't tried again for each of its
  // objects.
  return stroeme[n] = std::move(neu);
}

Bytes PdfDatei::Kern::gepackterText(const Eintrag& e) {
  const std::shared_ptr<const Objektstrom> strom = objektstrom(int(std::min<uint64_t>(e.ort, groessteNummer)));
  const auto& objekte = strom->objekte;
  size_t i = e.zusatz;
  // The index from the table is only a hint. If another number stands there, the object is looked
  // for in the stream's whole list.
  if (i >= objekte.size() || objekte[i].first != int(e.nummer)) {
    const auto da =
        std::find_if(objekte.begin(), objekte.end(), [&](const auto& o) { return o.first == int(e.nummer); });
    if (da == objekte.end()) return {};
    i = size_t(da - objekte.begin());
  }
  const size_t von = objekte[i].second, ende = strom->daten.size();
  // Ends where the next object begins. If the offsets don't rise, it goes up to the end of the
  // data; gepacktLesen takes only the first value from it.
  const size_t bis =
      i + 1 < objekte.size() && objekte[i + 1].second > von ? std::min(objekte[i + 1].second, ende) : ende;
  return von < bis ? strom->daten.teil(von, bis - von) : Bytes();
}

PdfWert PdfDatei::Kern::gepacktLesen(const Eintrag& e) {
  const Bytes daten = gepackterText(e);
  try {
    return daten.empty() ? PdfWert() : PdfParser(daten.text()).wert();
  } catch (const PdfFormatFehler&) {
    return {};
  }
}

// When the table is wrong about the object, it is looked for.
PdfWert PdfDatei::Kern::direktOderGesucht(int n, bool nurDirekteLaengen) {
  const Eintrag* e = eintragVon(tabelle, n);
  if (e && e->art == Art::direkt) {
    if (std::optional<PdfWert> w = direktLesen(*e, nurDirekteLaengen)) return std::move(*w);
  }
  // Reached when the table has no direct entry or the object doesn't stand at its offset. The
  // first such case pays for reading the whole file, later ones use the result.
  const Eintrag* f = eintragVon(gesuchte(), n);
  return f && f->art == Art::direkt ? direktLesen(*f, nurDirekteLaengen).value_or(PdfWert()) : PdfWert();
}

PdfWert PdfDatei::Kern::lesen(int n) {
  const Eintrag* e = eintragVon(tabelle, n);
  // Free and unknown numbers are null without a search, or a deleted object would come back from
  // an older state.
  if (!e || e->art == Art::frei) return {};
  return e->art == Art::gepackt ? gepacktLesen(*e) : direktOderGesucht(n, false);
}

// ---------------------------------------------------------------- the file as others see it

PdfDatei::PdfDatei(Bytes bytes, std::string_view kennwort) : _kern(std::make_unique<Kern>()) {
  _kern->bytes = std::move(bytes);
  _kern->kennwort = kennwort;
  // Has to be set before opening, which already resolves references through it.
  _kern->selbst = this;
  _kern->oeffnen();
}

PdfDatei::~PdfDatei() = default;

PdfWert PdfDatei::objekt(int n) const {
  {
    const std::lock_guard wache(_kern->sperre);
    if (const auto da = _kern->gelesen.find(n); da != _kern->gelesen.end()) return da->second;
  }
  // Runs without the lock, because packed objects take it again in objektstrom. Two threads may
  // thus read the same object; emplace then keeps the first value.
  PdfWert w = _kern->lesen(n);
  const std::lock_guard wache(_kern->sperre);
  // The store is emptied as a whole when full. Callers hold values of their own, so nothing they
  // use goes away.
  if (_kern->gelesen.size() >= vieleGelesene) _kern->gelesen.clear();
  _kern->gelesen.emplace(n, w);
  return w;
}

const PdfWert& PdfDatei::trailer() const { return _kern->trailer; }
int PdfDatei::groesse() const { return _kern->groesse; }
const Bytes& PdfDatei::bytes() const { return _kern->bytes; }
size_t PdfDatei::anfang() const { return _kern->anfang; }
size_t PdfDatei::startxref() const { return _kern->startxref; }
bool PdfDatei::mitStromTabelle() const { return _kern->stromTabelle; }
bool PdfDatei::beschaedigt() const { return _kern->beschaedigt; }
bool PdfDatei::mehrereStaende() const { return _kern->mehrereStaende; }
const std::shared_ptr<const PdfSchutz>& PdfDatei::schutz() const { return _kern->schutz; }
std::shared_ptr<PdfVorrat> PdfDatei::vorrat() const { return _kern->vorrat; }

std::vector<int> PdfDatei::nummern() const {
  std::vector<int> nummern;
  for (const Eintrag& e : _kern->tabelle) {
    if (e.art != Art::frei) nummern.push_back(int(e.nummer));
  }
  return nummern;
}

int PdfDatei::generation(int n) const {
  const Eintrag* e = eintragVon(_kern->tabelle, n);
  // Packed objects have generation 0 by definition; their `zusatz` is an index and must not get
  // out here.
  return e && e->art == Art::direkt ? int(e->zusatz) : 0;
}

Bytes PdfDatei::text(int n) const {
  const Eintrag* e = eintragVon(_kern->tabelle, n);
  if (!e || e->art == Art::frei) return {};
  if (e->art == Art::gepackt) return _kern->gepackterText(*e);  // only whole object streams are encrypted
  // In an encrypted file the bytes of a direct object differ from what objekt() gives, so there is
  // no text.
  if (_kern->schutz || e->ort >= _kern->text.size()) return {};
  PdfParser p(_kern->text, e->ort);
  if (ziffernLesen(p) != e->nummer || !ziffernLesen(p) || !p.wort("obj")) return {};
  p.leer();
  // Only the beginning is determined. The end of the object isn't looked for, so a caller has to
  // stop by itself.
  return _kern->bytes.teil(_kern->anfang + p.pos);
}

std::optional<size_t> PdfDatei::ort(int n) const {
  const Eintrag* e = eintragVon(_kern->tabelle, n);
  // Counts from the first byte of the file: with 10 bytes before the header, offset 200 in the
  // table becomes 210.
  return e && e->art == Art::direkt ? std::optional(_kern->anfang + e->ort) : std::nullopt;
}

// The range lies between "obj" and "endobj" and includes stream data. There is no answer unless
// "endobj" follows, so a range never rests on a guessed end.
std::optional<std::pair<size_t, size_t>> PdfDatei::spanne(int n) const {
  const Eintrag* e = eintragVon(_kern->tabelle, n);
  if (!e || e->art != Art::direkt || e->ort >= _kern->text.size()) return {};
  PdfParser p(_kern->text, e->ort);
  if (ziffernLesen(p) != e->nummer || !ziffernLesen(p) || !p.wort("obj")) return {};
  const size_t von = p.pos;
  try {
    PdfWert w = p.wert();
    if (w.istDict() && p.wort("stream")) _kern->stromLesen(p, std::move(w), false);
  } catch (const PdfFormatFehler&) {
    return {};
  }
  const size_t bis = p.pos;
  if (!p.wort("endobj")) return {};
  return std::pair(_kern->anfang + von, _kern->anfang + bis);
}

std::pair<int, int> PdfDatei::gepackt(int n) const {
  const Eintrag* e = eintragVon(_kern->tabelle, n);
  // Stream number 0 says that the object isn't packed, as no object has that number.
  if (!e || e->art != Art::gepackt) return {};
  return {int(std::min<uint64_t>(e->ort, groessteNummer)), int(e->zusatz)};
}

// Searches the bytes first: only objects near a hit are parsed.
std::vector<int> PdfDatei::mitSchluessel(std::string_view schluessel) const {
  const std::string wort = pdfNameText(schluessel);
  // Sorted by place once, at the first question; the table doesn't change any more, so the list
  // stays right.
  std::call_once(_kern->geordnet, [this] {
    for (const Eintrag& e : _kern->tabelle) {
      if (e.art == Art::direkt) _kern->nachOrt.emplace_back(e.ort, int(e.nummer));
    }
    std::sort(_kern->nachOrt.begin(), _kern->nachOrt.end());
  });
  const auto& orte = _kern->nachOrt;
  std::vector<int> nummern, stroeme;
  for (const Eintrag& e : _kern->tabelle) {
    if (e.art == Art::gepackt) stroeme.push_back(int(std::min<uint64_t>(e.ort, groessteNummer)));
  }
  const auto pruefen = [&](int n) {
    // The letters may also stand in a string or in stream data. Only the parsed object decides.
    if (objekt(n).enthaelt(schluessel)) nummern.push_back(n);
  };
  for (size_t ort = 0; (ort = finden(_kern->text, wort, ort)) != std::string_view::npos;) {
    // The object that starts last before the hit contains it; INT_MAX lets one that starts exactly
    // there count too. With objects at 100, 300 and 500, a hit at 320 checks the one at 300, and
    // the search goes on at 500, since one hit per object is enough.
    const auto danach = std::upper_bound(orte.begin(), orte.end(), std::pair(uint64_t{ort}, INT_MAX));
    if (danach != orte.begin()) pruefen(std::prev(danach)->second);
    if (danach == orte.end()) break;
    ort = danach->first;
  }
  std::sort(stroeme.begin(), stroeme.end());
  // Many objects share a stream, which has to be searched only once.
  stroeme.erase(std::unique(stroeme.begin(), stroeme.end()), stroeme.end());
  for (const int s : stroeme) {
    const std::shared_ptr<const Objektstrom> strom = _kern->objektstrom(s);
    if (finden(strom->daten.text(), wort, 0) == std::string_view::npos) continue;
    for (const auto& [n, ort] : strom->objekte) {
      const Eintrag* e = eintragVon(_kern->tabelle, n);
      // A stream may still hold an old copy of an object that the table has elsewhere by now. Only
      // objects that the table assigns to this stream are checked.
      if (e && e->art == Art::gepackt && e->ort == uint64_t(s)) pruefen(n);
    }
  }
  // The hits came in the order of the file, then stream by stream; callers get them by number and
  // without repeats.
  std::sort(nummern.begin(), nummern.end());
  nummern.erase(std::unique(nummern.begin(), nummern.end()), nummern.end());
  return nummern;
}

}  // namespace ostrel
