#include "data/pdf_roh/datei/pdf_roh.h"

#include <algorithm>
#include <charconv>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/verschluesselung.h"
#include "grund/abbild.h"

namespace ostrel {

namespace {

// What a cross-reference section says about an object.
struct Ort {
  uint64_t ort = 0;
  int generation = 0;  // of a packed object its index
  int strom = 0;       // the object stream that holds it
  bool frei = false;
};

// By number. Most writers go through them in order: sorting is for the others.
class Orte {
 public:
  void setzen(int nummer, const Ort& ort) {
    _geordnet = _geordnet && (_liste.empty() || _liste.back().first < nummer);
    _liste.emplace_back(nummer, ort);
  }
  const std::vector<std::pair<int, Ort>>& geordnet() {
    if (std::exchange(_geordnet, true)) return _liste;
    std::ranges::stable_sort(_liste, {}, &std::pair<int, Ort>::first);
    size_t bis = 0;
    for (size_t i = 0; i < _liste.size(); ++i) {  // the last one of a number counts
      if (i + 1 == _liste.size() || _liste[i].first != _liste[i + 1].first) _liste[bis++] = _liste[i];
    }
    _liste.resize(bis);
    return _liste;
  }

 private:
  std::vector<std::pair<int, Ort>> _liste;
  bool _geordnet = true;
};

// The /Crypt filter names a method of the file that the stream came from.
void ohneCryptFilter(PdfWert& dict) {
  PdfWert filter = dict["/Filter"], parameter = dict["/DecodeParms"];
  if (filter.istListe() && filter[0].istName("/Crypt")) {
    filter.listeAendern().erase(filter.listeAendern().begin());
    if (parameter.size() > 0) parameter.listeAendern().erase(parameter.listeAendern().begin());
  } else if (filter.istName("/Crypt")) {
    filter = parameter = {};
  } else {
    return;
  }
  dict.setzen("/Filter", filter);
  dict.setzen("/DecodeParms", parameter);
}

// For data that stay plain in a file whose streams of this kind are encrypted.
void mitCryptFilter(PdfWert& dict) {
  std::vector<PdfWert> filter{PdfWert::name("/Crypt")}, parameter{PdfWert::aus("<< /Name /Identity >>")};
  const PdfWert alte = dict["/Filter"], alteParameter = dict["/DecodeParms"];
  if (alte.istName()) filter.push_back(alte), parameter.push_back(alteParameter);
  for (size_t i = 0; i < alte.liste().size(); ++i) filter.push_back(alte[i]), parameter.push_back(alteParameter[i]);
  dict.setzen("/Filter", PdfWert::liste(std::move(filter)));
  dict.setzen("/DecodeParms", PdfWert::liste(std::move(parameter)));
}

void packen(PdfWert& dict, Bytes& daten) {
  if (dict.hat("/Filter") || daten.size() < 64) return;
  std::string klein = flateSchreiben(daten.text());
  if (klein.size() + 20 >= daten.size()) return;
  dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
  daten = Bytes(std::move(klein));
}

// Collects the text of a file or of what is appended to one.
struct Schreiber {
  std::string aus;         // the end of it
  AbbildSchreiber vorher;  // all before
  Bytes abbild;            // what is appended to: its whole pages stand before that
  size_t vorn = 0;         // how far they reach
  size_t anfang = 0;       // offsets count from here
  std::shared_ptr<const PdfSchutz> schutz;
  PdfGenerationen generation;
  bool packend = false;
  Orte orte;
  std::vector<DateiAbbild::Flicken> flicken;  // in what is appended to

  size_t hier() const { return vorn + vorher.size() + aus.size() - anfang; }

  void weglegen() {
    vorher.anfuegen(aus);
    aus.clear();
  }

  void kopf(int n, int g) {
    orte.setzen(n, {hier(), g, 0, false});
    aus += std::to_string(n) + ' ' + std::to_string(g) + " obj\n";
  }

  void objekt(int n, std::string_view text) {
    kopf(n, generation(n));
    aus += text;
    abschliessen();
  }

  void objekt(int n, const PdfWert& wert) {
    const int g = generation ? std::max(generation(n), 0) : 0;
    kopf(n, g);
    if (const PdfStrom* s = wert.stromAnsicht()) {
      strom(n, g, *s);
    } else {
      pdfWertText(schutz ? schutz->verschluesselt(wert, n, g) : wert, aus, generation);
    }
    abschliessen();
  }

  void abschliessen() {
    aus += "\nendobj\n";
    if (aus.size() > 1 << 16) weglegen();
  }

  void strom(int n, int g, const PdfStrom& s) {
    // The same key, number and generation: the encrypted bytes are already right.
    const bool unveraendert = s.schutz && s.schutz == schutz && s.nummer == n && s.generation == g;
    PdfWert dict = s.dict;
    Bytes daten = unveraendert ? s.daten : s.klar();
    if (s.schutz && s.schutz != schutz) ohneCryptFilter(dict);
    if (packend && !unveraendert) packen(dict, daten);
    if (schutz && !unveraendert && !schutz->lesbar(dict)) mitCryptFilter(dict);
    if (schutz) {
      const PdfSchutz::Verfahren v = schutz->fuerStrom(dict);
      if (!unveraendert && v != PdfSchutz::Verfahren::keins) daten = schutz->verschluesseln(v, n, g, daten.text());
      dict = schutz->verschluesselt(dict, n, g);
    }
    dict.setzen("/Length", int64_t(daten.size()));
    pdfWertText(dict, aus, generation);
    aus += "\nstream\n";
    aus += daten.text();
    aus += "\nendstream";
  }

  void eintrag(uint64_t ort, int g, char art) {
    char text[21] = "0000000000 00000 n\r\n";
    char ziffern[20];
    const auto ende = std::to_chars(ziffern, ziffern + 20, ort).ptr;
    std::copy(ziffern, ende, text + 10 - (ende - ziffern));
    const auto gEnde = std::to_chars(ziffern, ziffern + 20, g).ptr;
    std::copy(ziffern, gEnde, text + 16 - (gEnde - ziffern));
    text[17] = art;
    aus.append(text, 20);
  }

  // The head stands alone in an update; a whole file has one section without gaps.
  void tabelle(bool luecken) {
    const auto& liste = orte.geordnet();
    aus += "xref\n0 " + std::to_string(luecken && !liste.empty() ? liste.back().first + 1 : 1) + '\n';
    eintrag(0, 65535, 'f');
    int naechste = 1;
    for (auto e = liste.begin(); e != liste.end(); ++e) {
      if (luecken) {
        for (; naechste < e->first; ++naechste) eintrag(0, 65535, 'f');
        ++naechste;
      } else if (e == liste.begin() || std::prev(e)->first + 1 != e->first) {
        auto bis = e;
        int anzahl = 1;
        while (std::next(bis) != liste.end() && std::next(bis)->first == bis->first + 1) ++bis, ++anzahl;
        aus += std::to_string(e->first) + ' ' + std::to_string(anzahl) + '\n';
      }
      e->second.frei ? eintrag(0, 65535, 'f') : eintrag(e->second.ort, e->second.generation, 'n');
    }
  }

  // The cross-reference stream is the object `n` and lists itself.
  void stromTabelle(int n, PdfWert trailer) {
    orte.setzen(n, {hier(), 0, 0, false});
    std::string daten;
    const auto zahl = [&](uint64_t wert, int bytes) {
      for (int i = bytes - 1; i >= 0; --i) daten += char(wert >> 8 * i);
    };
    std::vector<PdfWert> bereiche;
    int bereichVon = -2, bereichBis = -2;
    const auto schliessen = [&] {
      if (bereichVon >= 0) bereiche.insert(bereiche.end(), {bereichVon, bereichBis - bereichVon + 1});
    };
    const auto zeile = [&](int nummer, const Ort& o) {
      if (nummer != bereichBis + 1) {
        schliessen();
        bereichVon = nummer;
      }
      bereichBis = nummer;
      zahl(o.frei ? 0 : o.strom ? 2 : 1, 1);
      zahl(o.frei ? 0 : o.strom ? uint64_t(o.strom) : o.ort, 5);
      zahl(uint64_t(o.frei ? 65535 : o.generation), 3);
    };
    zeile(0, {0, 0, 0, true});
    for (const auto& [nummer, o] : orte.geordnet()) zeile(nummer, o);
    schliessen();
    trailer.setzen("/Type", PdfWert::name("/XRef"));
    trailer.setzen("/W", PdfWert::liste({1, 5, 3}));
    trailer.setzen("/Index", PdfWert::liste(std::move(bereiche)));
    trailer.setzen("/Filter", PdfWert::name("/FlateDecode"));
    daten = flateSchreiben(daten);
    trailer.setzen("/Length", int64_t(daten.size()));
    aus += std::to_string(n) + " 0 obj\n";
    pdfWertText(trailer, aus, generation);
    aus += "\nstream\n" + daten + "\nendstream\nendobj\n";
  }

  // Cross-reference section, trailer and end. `strom`: the number for the section as a stream, 0 for a table.
  void schluss(PdfWert trailer, int strom, bool luecken) {
    const size_t xref = hier();
    if (strom != 0) {
      stromTabelle(strom, std::move(trailer));
    } else {
      tabelle(luecken);
      aus += "trailer\n";
      pdfWertText(trailer, aus, generation);
      aus += '\n';
    }
    aus += "startxref\n" + std::to_string(xref) + "\n%%EOF\n";
  }

  void nach(const Bytes& datei) {
    abbild = datei;
    vorn = DateiAbbild::ganzeSeiten(datei);
    vorher.anfuegen(datei.text().substr(vorn));
  }

  Bytes fertig() {
    if (vorn == 0 && vorher.size() == 0) return Bytes(std::move(aus));
    weglegen();
    if (vorn > 0) return DateiAbbild::verlaengert(abbild, vorher.fertig(), std::move(flicken));
    if (flicken.empty()) return vorher.fertig();
    return vorher.fertig([&](std::span<char> alles) {
      for (const auto& f : flicken) f.text.copy(alles.data() + f.ort, f.text.size());
    });
  }

  // An object of the old bytes: it is null from now on, or where that has no room, a number.
  void leeren(const PdfRoh::Spanne& spanne) {
    constexpr std::string_view nichts = " null", kurz = " 0";
    const size_t laenge = spanne.second - spanne.first;
    const std::string_view leer = laenge < nichts.size() ? kurz : nichts;
    if (laenge < leer.size()) return;
    flicken.push_back({spanne.first, std::string(leer) + std::string(laenge - leer.size(), ' ')});
  }
};

// Puts objects together into streams, which get the next numbers.
struct Packer {
  Schreiber& s;
  int& naechste;
  std::vector<int> gruppe{};
  std::string kopfzeile{}, inhalt{};

  void dazu(int n, const PdfWert& wert) {
    std::string text;
    pdfWertText(wert, text, s.generation);
    dazu(n, text);
  }

  void dazu(int n, std::string_view text) {
    constexpr size_t jeStrom = 100;
    kopfzeile += std::to_string(n) + ' ' + std::to_string(inhalt.size()) + ' ';
    inhalt.append(text) += '\n';
    gruppe.push_back(n);
    if (gruppe.size() == jeStrom) schreiben();
  }

  void schreiben() {
    if (gruppe.empty()) return;
    const int strom = naechste++;
    for (size_t i = 0; i < gruppe.size(); ++i) s.orte.setzen(gruppe[i], {0, int(i), strom, false});
    PdfWert dict = PdfWert::aus("<< /Type /ObjStm /Filter /FlateDecode >>");
    dict.setzen("/N", int64_t(gruppe.size()));
    dict.setzen("/First", int64_t(kopfzeile.size()));
    s.objekt(strom, PdfWert::strom(std::move(dict), flateSchreiben(kopfzeile + inhalt)));
    gruppe.clear();
    kopfzeile.clear();
    inhalt.clear();
  }
};

// The entries that go from one trailer to the next.
PdfWert trailerAus(const PdfWert& alt, int groesse) {
  if (!alt.hat("/Root")) throw std::runtime_error("Der PDF-Datei fehlt der Katalog");
  PdfWert neu = PdfWert::dict({{"/Size", groesse}});
  for (const char* schluessel : {"/Root", "/Info", "/ID"}) neu.setzen(schluessel, alt[schluessel]);
  return neu;
}

// May not be packed: a signature's place must be found in the file.
bool packbar(const PdfWert& wert) { return !wert.istStrom() && !wert.enthaelt("/ByteRange"); }

}  // namespace

PdfRoh::PdfRoh(Bytes bytes, std::string_view kennwort)
    : PdfRoh(std::make_shared<const PdfDatei>(std::move(bytes), kennwort)) {}

PdfRoh::PdfRoh(std::shared_ptr<const PdfDatei> datei)
    : _datei(std::move(datei)), _trailer(_datei->trailer()), _groesse(_datei->groesse()), _gemerkt(_groesse) {
  // Damaged files can have the catalogue in the trailer itself, where nothing could be added to it.
  const PdfWert wurzel = _trailer["/Root"];
  if (!wurzel.istDict()) return;
  _trailer.setzen("/Root", PdfWert::verweis(neu(wurzel)));
  _gemerkt = _groesse;
}

const PdfRoh::Neues* PdfRoh::aenderung(int n) const {
  if (n >= _groesse) return nullptr;
  if (n >= _datei->groesse()) return &_neue[size_t(n - _datei->groesse())];
  const auto da = _aenderungen.find(n);
  return da == _aenderungen.end() ? nullptr : &da->second;
}

PdfWert PdfRoh::objekt(int n) const {
  const Neues* neu = aenderung(n);
  return neu ? neu->lesen() : _datei->objekt(n);
}

Bytes PdfRoh::text(int n) const {
  const Neues* neu = aenderung(n);
  if (!neu) return _datei->text(n);
  if (!neu->text.empty() || neu->wert.istNull()) return neu->text;
  std::string text;
  pdfWertText(neu->wert, text, generationen());
  return text;
}

PdfGenerationen PdfRoh::generationen() const {
  return [this](int n) { return n < _datei->groesse() ? _datei->generation(n) : 0; };
}

std::vector<int> PdfRoh::nummern() const {
  std::vector<int> nummern = _datei->nummern();
  std::erase_if(nummern, [this](int n) { return _aenderungen.contains(n); });
  for (const auto& [n, neu] : _aenderungen) {
    if (!neu.leer()) nummern.push_back(n);
  }
  std::sort(nummern.begin(), nummern.end());
  for (size_t i = 0; i < _neue.size(); ++i) {
    if (!_neue[i].leer()) nummern.push_back(_datei->groesse() + int(i));
  }
  return nummern;
}

bool PdfRoh::Neues::enthaelt(std::string_view schluessel) const {
  return (text.empty() || text.text().find(schluessel) != std::string_view::npos) && lesen().enthaelt(schluessel);
}

std::vector<int> PdfRoh::mitSchluessel(std::string_view schluessel) const {
  std::vector<int> nummern = nurNeues ? std::vector<int>() : _datei->mitSchluessel(schluessel);
  std::erase_if(nummern, [this](int n) { return _aenderungen.contains(n); });
  for (const auto& [n, neu] : _aenderungen) {
    if (neu.enthaelt(schluessel)) nummern.push_back(n);
  }
  std::sort(nummern.begin(), nummern.end());
  for (size_t i = 0; i < _neue.size(); ++i) {
    if (_neue[i].enthaelt(schluessel)) nummern.push_back(_datei->groesse() + int(i));
  }
  return nummern;
}

std::vector<int> PdfRoh::neueMit(std::string_view schluessel) const {
  std::vector<int> nummern;
  const auto hat = [&](const Neues& neu) {
    return neu.text.empty() ? neu.wert.hat(schluessel) : neu.lesen().hat(schluessel);
  };
  for (const auto& [n, neu] : _aenderungen)
    if (hat(neu)) nummern.push_back(n);
  for (size_t i = 0; i < _neue.size(); ++i)
    if (hat(_neue[i])) nummern.push_back(_datei->groesse() + int(i));
  return nummern;
}

// ---------------------------------------------------------------- changes

bool PdfRoh::geaendert() const {
  return _infoNeu || !_aenderungen.empty() || !std::ranges::all_of(_neue, &Neues::leer);
}

size_t PdfRoh::marke() {
  const size_t marke = _protokoll.size();
  _protokoll.push_back({-1, {}, _groesse, _infoNeu});
  _gemerkt = _groesse;
  return marke;
}

// What is younger than the last mark goes with its numbers.
void PdfRoh::merken(int n) {
  if (n >= _gemerkt) return;
  Schritt schritt{n, {}, _groesse, _infoNeu};
  if (n == 0) {
    schritt.vorher = Neues{_trailer["/Info"], {}};
  } else if (const Neues* davor = aenderung(n)) {
    schritt.vorher = *davor;
  }
  _protokoll.push_back(std::move(schritt));
}

int PdfRoh::neu(PdfWert wert) {
  _neue.push_back({std::move(wert), {}});
  return _groesse++;
}

void PdfRoh::aendern(int n, Neues neu) {
  merken(n);
  if (n < _datei->groesse()) {
    _aenderungen[n] = std::move(neu);
  } else {
    _neue[size_t(n - _datei->groesse())] = std::move(neu);
  }
}

void PdfRoh::setzen(int n, PdfWert wert) {
  if (n <= 0 || n >= _groesse) throw PdfFormatFehler("Objekt " + std::to_string(n) + " gibt es nicht");
  if (objekt(n) != wert) aendern(n, {std::move(wert), {}});
}

void PdfRoh::textSetzen(int n, Bytes text) {
  if (n <= 0 || n >= _groesse) throw PdfFormatFehler("Objekt " + std::to_string(n) + " gibt es nicht");
  aendern(n, {{}, std::move(text)});
}

void PdfRoh::loeschen(int n) {
  if (n <= 0 || n >= _groesse) throw PdfFormatFehler("Objekt " + std::to_string(n) + " gibt es nicht");
  if (const Neues* neu = aenderung(n); !neu || !neu->leer()) aendern(n, {});
}

void PdfRoh::setzen(int n, std::string_view schluessel, PdfWert wert) {
  PdfWert d = objekt(n);
  d.setzen(schluessel, std::move(wert));
  setzen(n, std::move(d));
}

void PdfRoh::katalogSetzen(std::string_view schluessel, PdfWert wert) {
  if (katalog().istNull()) throw std::runtime_error("Der PDF-Datei fehlt der Katalog");
  setzen(wurzel().verweis(), schluessel, std::move(wert));
}

void PdfRoh::infoSetzen(PdfWert verweis) {
  merken(0);
  _trailer.setzen("/Info", std::move(verweis));
  _infoNeu = true;
}

void PdfRoh::zurueck(size_t marke) {
  while (_protokoll.size() > marke) {
    Schritt& s = _protokoll.back();
    if (s.nummer == 0) {
      _trailer.setzen("/Info", std::move(s.vorher->wert));
    } else if (s.nummer >= _datei->groesse()) {
      _neue[size_t(s.nummer - _datei->groesse())] = std::move(*s.vorher);
    } else if (s.vorher) {
      _aenderungen[s.nummer] = std::move(*s.vorher);
    } else {
      _aenderungen.erase(s.nummer);
    }
    _groesse = s.groesse;
    _infoNeu = s.infoNeu;
    _protokoll.pop_back();
  }
  _neue.resize(size_t(_groesse - _datei->groesse()));
  _gemerkt = _groesse;
}

// ---------------------------------------------------------------- writing

Bytes PdfRoh::nachtragen(bool ohneAltes) const {
  if (!geaendert()) return _datei->bytes();
  Schreiber s;
  s.anfang = _datei->anfang();
  s.schutz = _datei->schutz();
  s.generation = generationen();
  s.nach(_datei->bytes());
  if (!_datei->bytes().text().ends_with('\n')) s.aus += '\n';

  bool gepackte = false;
  if (_datei->beschaedigt()) {  // the old section is of no use: the new one lists all objects
    for (const int n : _datei->nummern()) {
      const std::optional<size_t> ort = _datei->ort(n);
      if (ort) {
        s.orte.setzen(n, {*ort - s.anfang, _datei->generation(n), 0, false});
      } else {
        const auto [strom, index] = _datei->gepackt(n);
        s.orte.setzen(n, {0, index, strom, false});
        gepackte = true;
      }
    }
  }
  int groesse = _groesse;
  while (groesse > _datei->groesse() && aenderung(groesse - 1)->leer()) --groesse;
  const bool alsStrom = gepackte || (_datei->mitStromTabelle() && !_datei->beschaedigt());
  Packer packer{s, groesse};
  const auto gehtHinein = [](const Neues& neu) {  // only what can be no stream's length
    if (neu.text.empty()) return neu.wert.istDict() && packbar(neu.wert);
    const std::string_view t = neu.text.text();
    return t.starts_with("<<") && t.find("stream") == t.npos && t.find("/ByteRange") == t.npos;
  };
  const auto schreiben = [&](int n, const Neues& neu) {
    if (alsStrom && s.generation(n) == 0 && gehtHinein(neu)) return packer.dazu(n, text(n).text());
    neu.text.empty() || s.schutz ? s.objekt(n, neu.lesen()) : s.objekt(n, neu.text.text());
  };
  for (const auto& [n, neu] : _aenderungen) {
    neu.leer() ? s.orte.setzen(n, {0, 65535, 0, true}) : schreiben(n, neu);
  }
  for (size_t i = 0; i < _neue.size(); ++i) {
    if (!_neue[i].leer()) schreiben(_datei->groesse() + int(i), _neue[i]);
  }
  const Ueberholtes altes = ohneAltes || _datei->beschaedigt() ? ueberholtes() : Ueberholtes();
  for (const Spanne& spanne : altes.spannen) s.leeren(spanne);
  for (const int n : altes.nachbarn) alsStrom ? packer.dazu(n, objekt(n)) : s.objekt(n, objekt(n));
  packer.schreiben();
  for (const int n : altes.frei) s.orte.setzen(n, {0, 65535, 0, true});
  PdfWert trailer = trailerAus(_trailer, groesse + alsStrom);
  if (s.schutz) trailer.setzen("/Encrypt", _datei->trailer()["/Encrypt"]);
  if (!_datei->beschaedigt()) trailer.setzen("/Prev", int64_t(_datei->startxref()));
  s.schluss(std::move(trailer), alsStrom ? groesse : 0, false);
  return s.fertig();
}

std::vector<bool> PdfRoh::erreichbare(bool mitLaengen) const {
  std::vector<bool> gesehen(static_cast<size_t>(_groesse));
  std::vector<PdfWert> offen{_trailer["/Root"], _trailer["/Info"]};
  while (!offen.empty()) {
    PdfWert w = std::move(offen.back());
    offen.pop_back();
    if (w.istVerweis()) {
      const int n = w.verweis();
      if (n <= 0 || n >= _groesse || gesehen[size_t(n)]) continue;
      w = objekt(n);
      gesehen[size_t(n)] = !w.istNull();
    }
    const auto vormerken = [&](const PdfWert& kind) {
      if (kind.istVerweis() || kind.istListe() || kind.istDict()) offen.push_back(kind);
    };
    for (const PdfWert& kind : w.liste()) vormerken(kind);
    for (const auto& [schluessel, kind] : w.eintraege()) {
      if (mitLaengen || !w.istStrom() || schluessel != "/Length") vormerken(kind);
    }
  }
  return gesehen;
}

Bytes PdfRoh::schreiben(const PdfSchreibart& art) const {
  PdfWert trailer = trailerAus(_trailer, _groesse);
  Schreiber s;
  s.schutz = art.schutz;
  s.packend = art.packen;
  const std::string_view kopf = _datei->bytes().text().substr(_datei->anfang(), 8);
  s.aus = (kopf > "%PDF-1.7" && kopf < "%PDF-3" ? std::string(kopf) : "%PDF-1.7") + "\n%\xE2\xE3\xCF\xD3\n";

  // References to nothing are written as null: they must not come to mean one of the objects added here.
  const std::vector<bool> da = erreichbare(false);
  s.generation = [&](int n) { return n < _groesse && da[size_t(n)] ? 0 : -1; };
  int naechste = _groesse;
  Packer packer{s, naechste};
  for (int n = 1; n < _groesse; ++n) {
    if (!da[size_t(n)]) continue;
    PdfWert wert = objekt(n);
    if (art.objektstroeme && packbar(wert)) {
      packer.dazu(n, wert);
    } else {
      s.objekt(n, wert);
    }
  }
  packer.schreiben();
  s.generation = {};

  if (art.schutz) {
    const int encrypt = naechste++;
    s.schutz = nullptr;  // this dictionary stands in plain text
    s.objekt(encrypt, art.schutz->encrypt);
    trailer.setzen("/Encrypt", PdfVerweis{encrypt});
  }
  PdfWert id = aufloesen(trailer["/ID"]);
  if (!id.istListe() || id.size() < 2) {
    const std::string neu = PdfSchutz::neueKennung();
    id = PdfWert::liste({PdfWert::bytes(neu), PdfWert::bytes(neu)});
  }
  if (art.schutz && !art.schutz->kennung.empty()) id.listeAendern()[0] = PdfWert::bytes(art.schutz->kennung);
  trailer.setzen("/ID", std::move(id));
  const int hoechste = s.orte.geordnet().empty() ? 0 : s.orte.geordnet().back().first;
  trailer.setzen("/Size", art.objektstroeme ? naechste + 1 : hoechste + 1);
  s.schluss(std::move(trailer), art.objektstroeme ? naechste : 0, true);
  return s.fertig();
}

}  // namespace ostrel
