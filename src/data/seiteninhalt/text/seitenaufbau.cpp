#include "data/seiteninhalt/text/seitenaufbau.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <deque>
#include <numeric>

#include "data/modell/text/absatz.h"
#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/text/absatzglyphen.h"
#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/reihenweiss.h"
#include "data/seiteninhalt/text/schreibfolge.h"
#include "data/seiteninhalt/text/seitenspalten.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "data/seiteninhalt/text/verdeckt.h"
#include "data/seiteninhalt/text/zeilensystem.h"
#include "engine/blattzellen.h"
#include "engine/dateitabellen.h"
#include "engine/tabellenreihen.h"
#include "grund/betrag.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {

namespace {

using namespace mass;

double ueberdeckung(double a, double b, double c, double d) { return std::min(b, d) - std::max(a, c); }
double nebeneinander(const PdfRechteck& a, const PdfRechteck& b) {  // how much of their heights they share
  return ueberdeckung(a.unten, a.oben, b.unten, b.oben);
}
double untereinander(const PdfRechteck& a, const PdfRechteck& b) {
  return ueberdeckung(a.links, a.rechts, b.links, b.rechts);
}

bool beginntMitten(char32_t erstes) {
  if (erstes < 0x80) return erstes >= 'a' && erstes <= 'z';
  const std::string c = zeichenUtf8(erstes);
  return klein(c) == c && (gross(c) != c || erstes > 0x590);
}

// The last letter of a justified line can reach over the edge, or leave some white before it.
double randspiel(const Seitenaufbau::Zeile& z) { return std::max(BUENDIG, KANTE * z.groesse); }
bool reichtBis(const Seitenaufbau::Zeile& z, double rand) { return std::fabs(z.box.rechts - rand) < randspiel(z); }
// Boxes end at the ink: beside large letters the white counts.
double kantenspiel(const Seitenaufbau::Zeile& z) { return std::max(BUENDIG, LETTERRAND * z.groesse); }

// Whether a line begins below the words behind the sign of a list. A "J." that reaches over the edge is a name.
bool haengtEin(double einzug, double em) { return einzug < -KANTE * em && einzug > -EINZUG * em; }

// "Seite 3", "Page 3 of 12", "– 3 –"; a number alone only where nothing stands beside it.
bool istSeitenzahl(const std::string& text, bool allein) {
  static const Muster mitWort(
      "(?:^|\\s)(?:Seite|S\\.|Blatt|Bl\\.|Page|p\\.|Página|Pág\\.|Pagina|Pag\\.|Sayfa)\\s?\\d{1,4}"
      "(?:\\s*(?:/|\\p{L}+)\\s*\\d{1,4})?$"),
      zahl("^(?:[-–]\\s*\\d{1,4}\\s*[-–]|\\d{1,4}(?:\\s*/\\s*\\d{1,4})?)$");
  const std::string t = getrimmt(text);
  return !mitWort.teile(t).empty() || (allein && !zahl.teile(t).empty());
}

// An amount, but no year or number of a house.
bool istPreis(std::string_view text) {
  const std::string t = getrimmt(text);
  return t.find_first_not_of("0123456789") != t.npos && betragLesen(t).has_value();
}

// Alone it begins an entry of a list, or says that a cell is empty.
bool istStrich(std::string_view text) {
  const std::string t = getrimmt(text);
  return t == "–" || t == "-" || t == "—";
}

// What people write where a cell has nothing to say, or the same as the one above.
bool sagtNichts(std::string_view text) {
  constexpr std::array NICHTS{"dto.", "dito", "k. A.", "k.A.", "n. a.", "n/a", "./.", "/", "″", "\"", "〃"};
  return istStrich(text) || std::ranges::find(NICHTS, getrimmt(text)) != NICHTS.end();
}

// What belongs to the words beside it: a price, an article's number. Not those that count the lines.
bool istNummer(std::string_view text) {
  const std::string t = getrimmt(text);
  return istPreis(t) || (t.find(' ') == t.npos && t.find_first_of("0123456789") != t.npos &&
                         t.find_first_not_of("0123456789") != t.npos);
}

// The shape of a number: "0.0" of 9.30 and 10.00, "0000" of an account. Words have none.
std::string zahlform(std::string_view wort) {
  const auto ziffer = [](char c) { return c >= '0' && c <= '9'; };
  if (!ziffer(wort[0])) return "";
  if (std::ranges::all_of(wort, ziffer)) return std::string(wort.size(), '0');
  std::string aus;
  for (const char c : wort)
    if (!ziffer(c) || !aus.ends_with('0')) aus += ziffer(c) ? '0' : c;
  return aus;
}

// "- - - -" is a line to cut along, and divides no word.
bool istSchnittlinie(std::string_view text) { return text.ends_with(" -") || text.ends_with("--"); }

std::optional<uint32_t> eineFarbe(const Textstuecke& stuecke) {
  std::optional<uint32_t> aus;
  for (const Textstueck& s : stuecke) {
    unsigned r = 0, g = 0, b = 0, a = 0;
    if (s.leer()) continue;
    if (!FPDFPageObj_GetFillColor(s.objekt, &r, &g, &b, &a)) return {};
    const uint32_t hier = r << 16 | g << 8 | b;
    if (aus.value_or(hier) != hier) return {};
    aus = hier;
  }
  return aus;
}

// What the words of a line tell about it. Its neighbours ask again and again.
struct Wortlaut {
  explicit Wortlaut(const Seitenaufbau::Zeile& z)
      : verzeichnis(istVerzeichniszeile(z.text)), laenge(utf16Laenge(z.text)) {
    const std::u32string alles = zuUtf32(z.text), zeichen = zuUtf32(getrimmt(z.text));
    vonRechts = linkslaeufig(alles);
    farbe = eineFarbe(z.stuecke);
    // "0,50" and "€." can stand on two lines. A sign alone is the cell of a table.
    const bool einheit = zeichen.size() > 1 && std::u32string_view(U"€$£%‰").find(zeichen[0]) != std::u32string::npos;
    buchstaben = einheit || std::ranges::any_of(alles, [](char32_t c) { return istLetter({c}); });
    constexpr size_t ANGABE = 11;     // characters: a name, a date
    constexpr int OSTASIATISCHE = 5;  // the same, where each is a word
    constexpr size_t KURZWORT = 6;    // "und", "mit", "unter"; what describes a thing is longer
    constexpr size_t SATZ = 4;        // words
    text = (alles.size() > ANGABE && woerter(z.text).size() > 1) ||
           std::ranges::count_if(alles, istOstasiatisch) > OSTASIATISCHE;
    if (zeichen.empty()) return;
    const std::vector<std::string> alle = woerter(z.text);
    const std::string& letztes = alle.back();
    const std::string davor = alle.size() > 1 ? alle[alle.size() - 2] : ",";
    const bool hausnummer = letztes.size() == 1 && davor.back() >= '0' && davor.back() <= '9';  // "Gartenweg 3 b"
    const bool kleines = !davor.ends_with(',') && !hausnummer &&
                         std::ranges::all_of(letztes, [](char c) { return c >= 'a' && c <= 'z'; });
    komma = letztes.ends_with(',');
    getrennt = alle.back().size() > 1 && !istSchnittlinie(z.text) &&
               std::ranges::any_of(std::array{"-", "\x02", "\u00AD", "\u2010"},
                                   [&](const char* strich) { return letztes.ends_with(strich); });
    anfang = zahlform(alle[0]);
    frage = letztes.ends_with(':');
    satzende = letztes.size() > 1 && std::string_view(".!?").find(letztes.back()) != std::string_view::npos &&
               std::isdigit(static_cast<unsigned char>(letztes[letztes.size() - 2])) == 0;
    einWort = alle.size() == 1 && !istOstasiatisch(zeichen[0]);
    satz = alle.size() > 2;
    constexpr size_t BEMERKUNG = 30;  // characters: "gekündigt zum 31. Dezember"
    kurz = laenge < BEMERKUNG;
    constexpr size_t NAME = 3;  // words: "Verfügbar ab: 1. Juni"
    angabe = std::any_of(alle.begin(), alle.begin() + long(std::min(alle.size() - 1, NAME)),
                         [](const std::string& wort) { return wort.ends_with(':'); });
    constexpr size_t ANSCHRIFT = 5;  // words: "Straße des 18. Oktober 112"
    const auto ziffern = [](std::string_view wort) {
      return std::min(wort.find_first_not_of("0123456789"), wort.size());
    };
    std::string_view postleitzahl = alle[0];
    if (const size_t land = alle[0].find('-', 1);  // "-1500 Euro" is no town
        land != alle[0].npos && alle[0].find_first_of("0123456789") == land + 1)
      postleitzahl.remove_prefix(land + 1);  // "D-80331"
    const size_t nummer = ziffern(letztes), vorn = ziffern(alle[0]), plz = ziffern(postleitzahl);
    const bool kurz = alle.size() > 1 && alle.size() <= ANSCHRIFT;
    strasse = kurz && vorn == 0 && (hausnummer || (nummer > 0 && nummer + 1 >= letztes.size()));
    ort = kurz && plz == postleitzahl.size() && (plz == 4 || plz == 5) && !beginntMitten(zuUtf32(alle[1])[0]);
    offen = komma || (kleines && letztes.size() < KURZWORT);
    weiter = kleines && alle.size() >= SATZ;
    const std::u32string_view erstes = std::u32string_view(zeichen).substr(0, zeichen.find(U' '));
    const auto abkuerzung = [](const std::string& wort) { return wort.size() == 2 && wort.back() == '.'; };
    const bool abgekuerzt = alle.size() > 1 && abkuerzung(alle[0]) && abkuerzung(alle[1]);  // "k. A.", "J. S. Bach"
    listenzeichen = istListenzeichen(erstes) && !abgekuerzt;
    punkt = listenzeichen && erstes.size() == 1 && erstes != U"-" && erstes != U"–" && erstes != U"—";
    constexpr std::array VOR_NAMEN{
        "z. Hd.", "z.Hd.", "z. H. ", "c/o ", "i. A. ", "i. V. ", "ppa. ", "gez. ",
        "ul. ",   "al. ",  "os. ",   "pl. ", "rue ",   "via ",   "calle "};  // and of streets
    const auto istNetzadresse = [](const std::string& wort) {
      return wort.find('@') != wort.npos || wort.starts_with("www.");
    };
    const bool adresse = istNetzadresse(alle[0]) || std::ranges::any_of(VOR_NAMEN, [&](const char* davor) {
                           return getrimmt(z.text).starts_with(davor);
                         });
    const auto istRufnummer = [](const std::string& wort) {  // or what parts it from the address
      return wort.find_first_not_of("0123456789+-/()|·") == wort.npos;
    };
    netzadresse = !letztes.ends_with('.') && !komma && std::ranges::any_of(alle, istNetzadresse) &&
                  std::ranges::all_of(alle, [&](const std::string& w) { return istNetzadresse(w) || istRufnummer(w); });
    teilwort = alle.size() == 1 && std::string_view(".-_@").find(letztes.back()) != std::string_view::npos;
    gezaehlt = listenzeichen && erstes.ends_with(U')');  // "b)"; but "z. B." can stand anywhere
    const bool benannt = erstes.ends_with(U':');         // "oder: Forelle" is an entry of its own
    const bool preis = alle.size() > 1 && istPreis(std::string_view(getrimmt(z.text)).substr(alle[0].size()));
    mitten = !adresse && !gezaehlt && !benannt && !preis && beginntMitten(zeichen[0]);  // nor is "statt 12,50 €"
    kleinerAnfang = mitten && gross(zeichenUtf8(zeichen[0])) != zeichenUtf8(zeichen[0]);
    const auto einheiten = [](std::u32string_view s) {  // of UTF-16
      return double(s.size()) + double(std::ranges::count_if(s, [](char32_t c) { return c > 0xFFFF; }));
    };
    constexpr double LEERZEICHEN = 0.25;  // font sizes
    wort = einWort ? z.box.breite() + LEERZEICHEN * z.groesse
                   : (istOstasiatisch(zeichen[0]) ? 1 : einheiten(erstes) + 1) * z.box.breite() / einheiten(zeichen);
  }

  bool text = false;           // not a number, a date, a word alone
  bool kleinerAnfang = false;  // with a letter that has a capital
  bool mitten = false;         // sentences go on like this from line to line; entries, names and numbers seldom do
  bool netzadresse = false;    // of mail or a web site, and nothing else but numbers …
  bool teilwort = false;       // … or its beginning
  bool gezaehlt = false;       // begins with "b)"
  bool strasse = false;        // "Gartenweg 3 b", above …
  bool ort = false;            // … "04277 Leipzig"
  bool listenzeichen = false, punkt = false;  // begins with the sign of a list; with one that is no dash or number
  bool verzeichnis, vonRechts = false, buchstaben = false;
  bool offen = false;     // nobody ends an entry like this: "Schrauben, Winkel," or "Regal mit"
  bool weiter = false;    // the same of sentences: they go on below
  bool komma = false;     // at its end
  bool getrennt = false;  // ends in the middle of a word
  bool frage = false;     // ends with a colon
  bool satzende = false;  // no date
  bool einWort = false;   // it cannot be stretched
  bool satz = false;      // has more words than a name
  bool kurz = false;      // … or no more letters than names and remarks
  bool angabe = false;    // says what it tells: "Name: Weber"
  size_t laenge;
  std::string anfang{};             // the shape of the number that it begins with
  double wort = 0;                  // the width of its first word with a blank
  std::optional<uint32_t> farbe{};  // of all its words
};

// What is drawn on a page beside these texts, with the turned page as it is there. In forms, too, for those who only
// read them.
struct Malteile {
  struct Teil {
    FPDF_PAGEOBJECT objekt;
    int index;  // among the page's objects
    const Zeilensystem& system;
  };
  std::vector<Teil> alle{};

  Malteile(FPDF_PAGE seite, const Textstuecke& texte, const Zeilensystem& system, bool mitFormen)
      : _mitFormen(mitFormen) {
    auto text = texte.begin();  // they stand in the page's order
    for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
      while (text != texte.end() && text->index < i) ++text;
      const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
      if (text == texte.end() || text->objekt != o) dazu(o, i, system, 0);
    }
  }

 private:
  void dazu(FPDF_PAGEOBJECT o, int index, const Zeilensystem& system, int tiefe) {
    constexpr int TIEFSTE = 20;
    if (!_mitFormen || tiefe == TIEFSTE || FPDFPageObj_GetType(o) != FPDF_PAGEOBJ_FORM) {
      alle.push_back({o, index, system});
      return;
    }
    Zeilensystem& innen = _systeme.emplace_back(system);
    innen.hin = matrixVon(o).dann(system.hin);
    for (int k = 0, n = FPDFFormObj_CountObjects(o); k < n; ++k)
      dazu(FPDFFormObj_GetObject(o, static_cast<unsigned long>(k)), index, innen, tiefe + 1);
  }

  const bool _mitFormen;
  std::deque<Zeilensystem> _systeme{};
};

using Spannen = std::vector<std::pair<double, double>>;  // from left to right of each

// The gaps between the letters of a line that are wider than that.
Spannen weisse(const Spannen& buchstaben, double breite) {
  Spannen aus;
  for (size_t i = 1; i < buchstaben.size(); ++i)
    if (buchstaben[i].first - buchstaben[i - 1].second > breite)
      aus.emplace_back(buchstaben[i - 1].second, buchstaben[i].first);
  return aus;
}

}  // namespace

bool eineZahl(std::u32string_view davor, std::u32string_view danach) {
  const auto istZiffer = [](char32_t c) { return c >= U'0' && c <= U'9'; };
  return !davor.empty() && std::ranges::all_of(davor, istZiffer) && !danach.empty() && istZiffer(danach.front());
}

bool istVerzeichniszeile(std::string_view text) {
  constexpr std::string_view PUNKTE = "....";  // three are an ellipsis
  return std::ranges::count(text, '.') >= std::ssize(PUNKTE) &&
         verbunden(woerter(text), "").find(PUNKTE) != std::string::npos;
}

class Seitenaufbau::Leser {
 public:
  Leser(Seitenaufbau& a, FPDF_PAGE seite, const Textstuecke& alle, const Objekttexte& texte, int richtung,
        const Seitenstruktur& struktur)
      : _a(a), _texte(texte) {
    _eigene.reserve(alle.size());
    for (const Textstueck& s : alle) {
      if (s.richtung != richtung) continue;
      _eigene.push_back(s);
      anschneiden(_eigene.back());
      if (hatMarke(s.objekt, ZELLMARKE.substr(1))) _zellanfaenge.insert(s.objekt);
      if (FPDFPage_GetObject(seite, s.index) != s.objekt) continue;  // it stands in a form
      if (const std::optional<Lesemarke> m = lesemarke(s.objekt)) {
        if (m->absatz > 0)
          _orte[s.index] = {{.absatz = m->absatz, .tabelle = m->reihe > 0 ? 0 : -1, .reihe = m->reihe, .benannt = true},
                            m};
      } else if (const Seitenstruktur::Ort* tag = struktur.von(s.objekt); tag && tag->benannt) {
        _orte[s.index] = {*tag};
      }
    }
    const auto kenntReihen = [](const auto& o) { return o.second.gemerkt || o.second.tabelle >= 0; };
    if (std::ranges::none_of(_orte, kenntReihen)) blattLesen(seite);
    _begleiter = texte.begleiter(_eigene);
    if (_begleiter.empty()) return;
    std::erase_if(_eigene, [&](const Textstueck& s) {
      return std::ranges::binary_search(_begleiter, s.index, {}, &Textstueck::index);
    });
  }

  void zeilen();
  void grafiken(FPDF_PAGE seite, const Textstuecke& alle, const Zeilensystem& system,
                const std::unordered_set<FPDF_PAGEOBJECT>& versteckt);
  bool pfad(FPDF_PAGEOBJECT o, Grafik& g, const Zeilensystem& system);
  void kaesten();
  void unterBild(int bild, const std::vector<int>& bilder);
  void waren();
  std::vector<std::vector<int>> namensreihen() const;
  void warenreihe(const std::vector<int>& namen, const std::vector<int>* naechste);
  void raum(const std::vector<std::pair<PdfRechteck, double>>& fremde);
  std::optional<double> spaltenlinie(const Zeile& z) const;
  void spalten();
  std::set<size_t> zeilennummern() const;
  void seitenspaltenFinden();
  void tabellen();
  void gleicheNummern();
  void absaetze();
  void spaltenVergleichen();
  void reihen();

 private:
  struct Hoehe {  // the texts on one baseline
    double y = 0;
    Spannen spannen{};
  };
  struct Fach {  // in which lines are broken: the cells of a column, or what begins below each other
    double links = 1e9, rechts = -1e9;
    std::vector<double> enden{};  // of its lines, outside of tables
  };
  using Fachort = std::array<int, 4>;
  std::optional<bool> einText(const Textstueck& a, const Textstueck& b) const;
  bool teilt(const Textstuecke& zeile, size_t von, size_t bis, bool gestreckt) const;
  bool hinterPunkten(const Textstuecke& zeile, size_t von, size_t bis) const;
  bool rechteSpalte(const Textstueck& davor, const Textstueck& s) const;
  struct Reihe {
    double y = 0;
    std::vector<std::pair<double, double>> gruppen{};  // from left to right of each
  };
  const std::vector<Reihe>& wortgruppen() const;
  bool anSpaltenende(const Textstueck& s) const;
  void angabenLesen();
  void blattLesen(FPDF_PAGE seite);
  bool glaubhaft(const std::vector<int>& nummern) const;
  bool zerteilteSaetze() const;
  std::vector<std::vector<int>> ketten(const std::vector<int>& nummern) const;
  void faecherMessen();
  Fachort fachort(int zeile) const;
  double ersteswort(const Zeile& z) const;
  std::optional<double> nachZeichen(int nummer) const;
  std::optional<double> nachEinzug(int nummer, const Spalte& spalte) const;
  std::optional<double> unterNummer(int nummer, const Spalte& spalte) const;
  bool eigeneNetzadresse(const Zeile& a, const Zeile& b) const;
  bool anschrift(const std::vector<int>& nummern, size_t k) const;
  bool vonHand(const std::vector<int>& kette, size_t i, std::optional<double> rand) const;
  void bekannteAbsaetze();
  void schreibfolgeLesen();
  void geschriebeneAbsaetze();
  bool korridor(const Textstuecke& zeile, size_t von, size_t bis) const;
  bool anSpaltenkante(const Textstueck& s, size_t zeugen = 3) const;
  bool wieDieAnderen(const Textstuecke& zeile, size_t bis) const;
  bool wieAlleDavor(const Textstuecke& zeile, size_t von, size_t bis) const;
  bool zellgrenze(const Textstueck& davor, const Textstueck& s) const;
  std::pair<double, double> sichtbares(const Textstueck& s) const;
  const Reihenweiss& weiss() const;
  bool zweiTexte(const Textstueck& davor, const Textstueck& s) const;
  const std::vector<PdfRechteck>& nebenFotos() const;
  bool nebenUnterschrift(const Textstueck& davor, const Textstueck& s) const;
  bool beruehren(const Textstueck& davor, const Textstueck& s) const;
  bool teiltWoerter() const;
  bool hatBuchstaben(const Textstueck& s) const;
  bool ohneLeerzeichen(const Textstueck& davor, const Textstueck& s, double breite) const;
  bool ohneLeerzeichen(const Textstuecke& zeile, size_t bis, double breite) const;
  bool wortfremd(const Textstuecke& zeile, size_t bis, double breite) const;
  bool eigeneZelle(const Textstuecke& zeile, size_t bis) const;
  bool schreibtLeerzeichen() const;
  bool engeZelle(const Textstuecke& zeile, size_t bis) const;
  bool inEinemWort(const Textstueck& davor, const Textstueck& s) const;
  bool gleicheLuecken(const Textstuecke& zeile) const;
  bool wieLauftext(const Textstueck& davor, const Textstueck& s) const;
  bool inEinerZahl(const Textstueck& davor, const Textstueck& s) const;
  void anschneiden(Textstueck& s) const;
  bool angeschnitten(const Textstueck& davor, const Textstueck& s) const;
  void wieInDerSpalte(Absatz& a, const PdfRechteck& box, int nummer, const Spalte& spalte) const;
  bool schreibtWeiter(const Textstueck& a, const Textstueck& b) const;
  bool beruehrteZelle(const Textstueck& davor, const Textstueck& s) const;
  bool weisserStreifen(const Textstuecke& zeile, size_t bis) const;
  bool kurzeZelle(const Textstuecke& zeile, size_t bis) const;
  bool ueberZellen(const Textstuecke& zeile, size_t bis) const;
  std::optional<int> ganzeZahl(const Textstueck& s) const;
  bool zaehltZeilen(const Textstuecke& zeile, size_t bis) const;
  bool istZahl(const Textstueck& s) const;
  bool zahlenspalten(const Textstuecke& zeile, size_t bis) const;
  bool vorZahlenspalte(const Textstuecke& zeile, size_t bis) const;
  bool hinterZahlenspalte(const Textstuecke& zeile, size_t bis) const;
  bool mitEinheit(const Textstueck& davor, const Textstueck& s) const;
  bool wieVorWorten(const Textstuecke& zeile, size_t bis) const;
  bool verdeckteWoerter(const Textstueck& s, double von, double bis) const;
  void ueberVerdecktes(std::vector<Textstuecke>& zeilen) const;
  bool spalteBeginnt(const Textstueck& s, double davor) const;
  void volleZeilenMerken(const std::vector<Textstuecke>& zeilen);
  bool gestreckt(const Textstuecke& zeile) const;
  Spannen buchstaben(const Textstuecke& texte, const PdfRechteck& k) const;
  std::vector<Spannen> daneben(const Textstuecke& zeile) const;
  bool zwischenSaetzen(const Textstuecke& zeile) const;
  bool lueckeImLauftext(const Textstuecke& zeile) const;
  bool geschriebenAlsEine(const Textstuecke& zeile) const;
  void gestreckteVerbinden(std::vector<Textstuecke>& zeilen) const;
  void gedehnteVerbinden(std::vector<Textstuecke>& zeilen) const;
  void ueberZeichen();
  void obenBuendige();
  void traeger();
  bool leereZelle(size_t strich, size_t danach) const;
  bool andereZelle(const Zeile& a, const Zeile& b) const;
  bool angekreuzt(size_t zeichen) const;
  void listenzeichen();
  void gemalteListenzeichen();
  void beischriften();
  std::vector<int> naechste(int zeile) const;
  const Wortlaut& wortlaut(const Zeile& z) const { return _wortlaute[size_t(&z - _a._zeilen.data())]; }
  void haengendeFinden();
  void raender(Spalte& spalte);
  bool randSetzen(Spalte& spalte, const std::vector<int>& gleiche);
  void nebenBildern(const std::vector<int>& nummern);
  std::vector<int> schmalere(const std::vector<int>& nummern) const;
  std::optional<double> laufrand(const std::vector<int>& zeilen) const;
  bool gedehnt(const std::vector<int>& nummern, double rand) const;
  bool weiter(const Zeile& z, const Zeile& andere) const;
  bool ungedehnt(const std::vector<int>& nummern) const;
  bool fortgesetzt(int zeile) const;
  bool nebenNummer(int zeile) const;
  bool postenliste(const std::vector<int>& nummern) const;
  std::set<int> reihe(int zeile) const;
  bool ausserhalb(int zeile) const;
  double grenze(int zeile) const;
  bool inMittigen(int zeile) const;
  bool andereReihe(int oben, int unten) const;
  bool satzGehtWeiter(int oben, int unten) const;
  bool beginntReihe(int oben, int unten) const;
  bool inDreien(int oben, int unten) const;
  bool untenBuendig(const Spalte& spalte) const;
  std::vector<std::vector<int>> zellen(const std::vector<int>& nummern) const;
  bool eigeneReihe(int oben, int unten) const;
  bool durchweg(const Zeile& z, bool SchriftStil::*stil) const;
  std::vector<int> zellenSpalten(int zeile) const;
  struct Zellzeilen {
    double abstand = 0;               // from line to line in a cell
    std::set<int> volle{};            // lines beside which each column has one
    double breiteste = 0;             // of the lines that have neighbours …
    double oben = -1e9, unten = 1e9;  // … and between which baselines these stand
  };
  std::optional<Zellzeilen> zellzeilen(const Spalte& spalte) const;
  bool vorLinie(const Zeile& z) const;
  std::map<std::pair<int, int>, int> mittige() const;
  void keinLauftext(Spalte& spalte);
  bool trennlinie(const Zeile& a, const Zeile& b) const;
  bool anschluss(const Zeile& a, const Zeile& b) const;
  bool imSatz(int oben, int unten, const Spalte& spalte) const;
  bool weiterAlsSaetze(int oben, int unten) const;
  double absatzabstand(const std::vector<int>& zeilen) const;
  bool zerrissen(const Zeile& z) const;
  bool laeuftNachLinks(const std::vector<int>& nummern) const;
  bool blockVonRechts(const std::vector<int>& nummern, const Spalte& spalte) const;
  int gewollteUmbrueche(const std::vector<int>& nummern) const;
  void anfaengeLesen();
  bool beginntKlein(int zeile) const;
  bool beginntWieAndere(int zeile) const;
  const PdfRechteck* bildDarueber(const Zeile& z) const;
  std::vector<std::vector<int>> lauf(const std::vector<int>& zeilen, const Spalte& spalte);
  std::vector<std::vector<int>> eintraege(std::vector<std::vector<int>> texte, const Spalte& spalte) const;
  void absatz(std::vector<int> zeilen, const Spalte& spalte);
  bool wieGemerkt(Absatz& a, const std::vector<int>& zeilen, const PdfRechteck& box) const;
  void absatzDazu(Absatz a, std::vector<int> zeilen, const PdfRechteck& box);
  const PdfRechteck& rahmenUm(const Zeile& z) const;
  bool inDerMitte(const Zeile& z) const;
  bool inRaum(const Zeile& z) const;
  bool mitAnderenMittig(const Zeile& z) const;
  bool unterMittigen(const Zeile& z) const;
  bool ueberLinkem(int zeile) const;
  TextAusrichtung einzelne(int zeile, const Spalte& spalte) const;

  Seitenaufbau& _a;
  const Objekttexte& _texte;

  struct Angabe : Seitenstruktur::Ort {
    std::optional<Lesemarke> gemerkt{};  // as it was read before the page changed
    bool geschlossen = false;            // the order of the file alone tells it
  };
  std::unordered_set<FPDF_PAGEOBJECT> _zellanfaenge{};  // that begin a cell for certain; those of a form share an index
  std::unordered_map<int, Angabe> _orte{};              // what the file says, by object
  std::vector<Angabe> _zeilenorte{};                    // … and by line
  std::map<Fachort, Fach> _faecher{};
  Schreibfolge _folge{};

  Textstuecke _eigene{}, _begleiter{};  // accents of capitals and shadows stand apart
  std::vector<Hoehe> _hoehen{};
  struct Satzbreite {  // of a line of several words
    double y = 0, links = 0, rechts = 0;
  };
  std::vector<Satzbreite> _satzbreiten{};                  // from top to bottom
  std::vector<double> _kleineAnfaenge{};                   // where entries begin with small letters, as remarks do
  std::vector<std::pair<double, double>> _satzschritte{};  // sizes, and how far below a sentence goes on there
  bool _gebrochen = false;                                 // some line of the page goes on below for want of room
  std::set<int> _haengende{};             // second lines of entries whose first one reaches out to the left
  std::map<int, double> _ausgerueckte{};  // the first ones of all entries among them, and where the next ones begin
  std::vector<std::pair<double, double>> _seitenspalten{};        // from left to right of each
  std::vector<Wortlaut> _wortlaute{};                             // of the lines
  std::vector<bool> _mitZeichen{};                                // lines that the sign of a list belongs to
  std::set<std::pair<int, int>> _mittige{};                       // columns with cells in the middle of their rows
  mutable std::map<int, std::vector<double>> _reihenabstaende{};  // by column: from row to row of its table
  std::map<const Spalte*, std::optional<Zellzeilen>> _zellzeilen{};
  mutable std::optional<std::vector<Reihe>> _wortgruppen{};
  mutable std::optional<Reihenweiss> _weiss{};
  mutable std::map<int, std::vector<Textstuecke>> _geschriebene{};  // the lines of tagged paragraphs
  mutable std::optional<bool> _teiltWoerter{};
  mutable std::vector<const Textstueck*> _nachHoehe{};  // all texts, from bottom to top
  mutable std::optional<std::vector<PdfRechteck>> _nebenFotos{};
  mutable std::vector<double> _enden{};                               // of all texts
  mutable std::optional<bool> _mitLeerzeichen{};                      // whether the file writes them in its texts …
  mutable std::optional<bool> _schreibtLeerzeichen{};                 // … and between nearly all words
  mutable std::map<FPDF_FONT, SchriftStil> _stile{};                  // of fonts that were asked for
  std::set<int> _ohneReihe{};                                         // lines in a table's column, but not in its rows
  double _links = 1e9, _rechts = -1e9;                                // of the page's texts
  std::array<double, 2> _linkeste{1e9, 1e9}, _rechteste{-1e9, -1e9};  // the two outermost edges of lines
};

// ---------------------------------------------------------------- what the file says

// Whether two texts of a line are one; nothing: the file does not tell.
std::optional<bool> Seitenaufbau::Leser::einText(const Textstueck& a, const Textstueck& b) const {
  if (_zellanfaenge.contains(b.objekt)) return false;
  const auto hier = _orte.find(a.index), dort = _orte.find(b.index);
  if (hier == _orte.end() || dort == _orte.end()) return {};
  return hier->second.absatz == dort->second.absatz &&
         hier->second.gemerkt.has_value() == dort->second.gemerkt.has_value();
}

// Whether the file goes on with the same text there: the next line of that can stand in the next column.
bool Seitenaufbau::Leser::schreibtWeiter(const Textstueck& a, const Textstueck& b) const {
  constexpr int MIT_LEERZEICHEN = 2;
  return b.index - a.index <= MIT_LEERZEICHEN && einText(a, b) == true;
}

// Whether another line begins before the text `bis`, behind those from `von` on.
bool Seitenaufbau::Leser::teilt(const Textstuecke& zeile, size_t von, size_t bis, bool gestreckt) const {
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  if (angeschnitten(davor, s)) return false;
  if (_zellanfaenge.contains(s.objekt)) return true;
  const auto bekannt = [&](const Textstueck& t) { return _orte.contains(t.index); };
  const auto hier = zeile.begin() + long(bis), naechster = std::find_if(hier, zeile.end(), bekannt);
  const auto letzter =
      std::find_if(std::reverse_iterator(hier), std::reverse_iterator(zeile.begin() + long(von)), bekannt);
  if (!_orte.empty() && letzter.base() != zeile.begin() + long(von)) {
    const bool selbst = naechster == hier;
    if (!selbst && s.leer()) return false;
    const bool eins = naechster != zeile.end() && *einText(*letzter, *naechster);
    if (selbst && !eins) return true;
    if (eins && _orte.at(naechster->index).gemerkt) return false;
    // A paragraph can hold columns, behind tabs, and the sign of its entry.
    if (selbst && s.kasten.links - davor.kasten.rechts < WORTLUECKE * s.groesse && !rechteSpalte(davor, s) &&
        !istListenzeichen(zuUtf32(getrimmt(_texte.zeile({zeile.begin() + long(von), hier})))))
      return false;
  }
  if (hinterPunkten(zeile, von, bis)) return false;
  if (inEinemWort(davor, s)) return zellgrenze(davor, s);
  // In narrow columns the last word of each stretched line ends where those of others do.
  if (schreibtWeiter(davor, s) && gleicheLuecken(zeile)) return zellgrenze(davor, s);
  if (zweiTexte(davor, s)) return true;
  if (!wieDieAnderen(zeile, bis) && rechteSpalte(davor, s) && !wieAlleDavor(zeile, von, bis)) return true;
  if (gestreckt && !anSpaltenkante(s)) return zellgrenze(davor, s);
  return zellgrenze(davor, s) || vorZahlenspalte(zeile, bis) || hinterZahlenspalte(zeile, bis) ||
         korridor(zeile, von, bis) || zahlenspalten(zeile, bis) || eigeneZelle(zeile, bis) || engeZelle(zeile, bis) ||
         weisserStreifen(zeile, bis) || kurzeZelle(zeile, bis) || ueberZellen(zeile, bis) || zaehltZeilen(zeile, bis);
}

// Some programs write the letter that the edge of a cell cuts by itself: "1|46,0", "Karl Webe|r". What the next cell
// writes there can begin before it; one sees where each of them ends.
void Seitenaufbau::Leser::anschneiden(Textstueck& s) const {
  if (s.richtung != 0 || _texte.mitFormen() || _texte.zeichenVon(s.objekt).size() != 1) return;
  const auto [links, rechts] = sichtbares(s);
  if (links >= rechts) return;
  s.kasten.links = links;
  s.kasten.rechts = rechts;
}

// Whether one text goes on from the first piece to the second one, which the edge of its cell has parted.
bool Seitenaufbau::Leser::angeschnitten(const Textstueck& davor, const Textstueck& s) const {
  constexpr double GENAU = 0.01;  // font sizes
  const std::u32string_view vorn = _texte.zeichenVon(davor.objekt), hinten = _texte.zeichenVon(s.objekt);
  const bool gerade = s.richtung == 0;  // the two boxes of a turned text have other axes
  const bool gekuerzt = gerade && davor.kasten.links > davor.grenzen.links;
  const bool anfang = vorn.size() == 1 && (gekuerzt || eineZahl(vorn, hinten)),
             ende = gerade && hinten.size() == 1 && s.kasten.rechts < s.grenzen.rechts;
  return (anfang || ende) && s.kasten.links > davor.kasten.links &&
         FPDFTextObj_GetFont(davor.objekt) == FPDFTextObj_GetFont(s.objekt) &&
         _texte.abstand(davor, s).value_or(1e9) < GENAU * s.groesse;
}

// Whether it is the last thing in its row, such as a name behind what that person does: above and below others end
// there, too, far behind what stands before them. Some files write each letter by itself: what touches is one thing.
bool Seitenaufbau::Leser::rechteSpalte(const Textstueck& davor, const Textstueck& s) const {
  constexpr double GENAU = 0.1, UMKREIS = 10, FREI = 2;  // font sizes
  constexpr size_t ZEUGEN = 2;
  const double em = s.groesse;
  if (s.leer() || s.kasten.links - davor.kasten.rechts < LEERE * em || _texte.schliesstAn(davor, s)) return false;
  const std::vector<Reihe>& reihen = wortgruppen();
  double rechts = s.kasten.rechts;
  for (const Reihe& r : reihen)
    for (const auto& [von, bis] : r.gruppen)
      if (std::fabs(r.y - s.lage.f) < REIHE * em && von < s.kasten.rechts && bis > s.kasten.rechts) rechts = bis;
  for (const Reihe& r : reihen)
    if (std::fabs(r.y - s.lage.f) < REIHE * em && !r.gruppen.empty() && r.gruppen.back().first > rechts) return false;
  std::set<long> hoehen;
  for (const Reihe& r : reihen) {
    const double weg = std::fabs(r.y - s.lage.f);
    if (weg > UMKREIS * em || weg < NAECHSTE * em) continue;
    for (size_t i = 1; i < r.gruppen.size(); ++i) {
      const auto& [von, bis] = r.gruppen[i];
      if (std::fabs(bis - rechts) < GENAU * em && von - r.gruppen[i - 1].second > std::max(FREI * em, bis - von))
        hoehen.insert(std::lround(r.y));
    }
  }
  return hoehen.size() >= ZEUGEN;
}

// What stands on each baseline, word by word, or as long as its texts are.
const std::vector<Seitenaufbau::Leser::Reihe>& Seitenaufbau::Leser::wortgruppen() const {
  if (_wortgruppen) return *_wortgruppen;
  std::vector<const Textstueck*> alle;
  for (const Textstueck& s : _eigene)
    if (!s.leer()) alle.push_back(&s);
  std::ranges::sort(alle, std::greater(), [](const Textstueck* s) { return s->lage.f; });
  std::vector<Reihe>& aus = _wortgruppen.emplace();
  for (size_t von = 0, bis = 0; von < alle.size(); von = bis) {
    Reihe r{.y = alle[von]->lage.f};
    while (bis < alle.size() && r.y - alle[bis]->lage.f < REIHE * alle[von]->groesse) ++bis;
    bis = std::max(bis, von + 1);
    std::sort(alle.begin() + long(von), alle.begin() + long(bis),
              [](const Textstueck* a, const Textstueck* b) { return a->kasten.links < b->kasten.links; });
    for (size_t i = von; i < bis; ++i) {
      const PdfRechteck& k = alle[i]->kasten;
      if (r.gruppen.empty() || k.links - r.gruppen.back().second > KANTE * alle[i]->groesse)
        r.gruppen.emplace_back(k.links, k.rechts);
      else
        r.gruppen.back().second = std::max(r.gruppen.back().second, k.rechts);
    }
    aus.push_back(std::move(r));
  }
  return aus;
}

// Whether others above and below end exactly there, but begin elsewhere: the cells of a column that is set to the
// right.
bool Seitenaufbau::Leser::anSpaltenende(const Textstueck& s) const {
  constexpr double GENAU = 0.04, UMKREIS = 15;  // font sizes
  constexpr size_t ZEUGEN = 3;
  if (s.richtung != 0) return false;
  if (_enden.empty())
    for (const Textstueck& t : _eigene) {
      double ende = -1e9;  // of the last letter's room: a "1" is narrow
      for (const auto& [von, bis] : _texte.spannen(t)) ende = std::max(ende, bis);
      _enden.push_back(ende);
    }
  double hier = -1e9;
  for (size_t i = 0; i < _eigene.size(); ++i)
    if (_eigene[i].objekt == s.objekt) hier = _enden[i];
  std::set<long> hoehen;
  bool anders = false;
  for (size_t i = 0; i < _eigene.size(); ++i) {
    const Textstueck& t = _eigene[i];
    const double weg = std::fabs(t.lage.f - s.lage.f);
    if (std::fabs(_enden[i] - hier) > GENAU * s.groesse || weg < NAECHSTE * s.groesse || weg > UMKREIS * s.groesse)
      continue;
    hoehen.insert(std::lround(t.lage.f));
    anders = anders || std::fabs(t.kasten.links - s.kasten.links) > KANTE * s.groesse;
  }
  return anders && hoehen.size() >= ZEUGEN;
}

// Whether dots lead to this number: the price of an entry, the page of a chapter.
bool Seitenaufbau::Leser::hinterPunkten(const Textstuecke& zeile, size_t von, size_t bis) const {
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const std::u32string_view letztes = _texte.zeichenVon(davor.objekt);
  const size_t ende = letztes.find_last_not_of(U' ');
  if (ende == letztes.npos || letztes[ende] != U'.' || s.kasten.links - davor.kasten.rechts > FERN * s.groesse)
    return false;
  const std::string hier = getrimmt(_texte.von(s.objekt));
  if (hier.find_first_of("0123456789") == hier.npos || !(istPreis(hier) || istZahl(s))) return false;
  const std::string text = getrimmt(_texte.zeile({zeile.begin() + long(von), zeile.begin() + long(bis)}));
  return istVerzeichniszeile(std::string_view(text).substr(text.find_last_not_of(". ") + 1));
}

// Where the file says nothing, spreadsheets tell it by the order in which they are written.
void Seitenaufbau::Leser::blattLesen(FPDF_PAGE seite) {
  std::vector<Blatttext> blatt;
  std::vector<const Textstueck*> stuecke;
  for (const Textstueck& s : _eigene) {
    if (FPDFPage_GetObject(seite, s.index) != s.objekt) return;  // no spreadsheet has forms
    const std::u32string_view zeichen = _texte.zeichenVon(s.objekt);
    const Textstueck* davor = stuecke.empty() ? nullptr : stuecke.back();
    const bool daneben = davor && std::fabs(davor->lage.f - s.lage.f) < REIHE * s.groesse;
    const size_t von = zeichen.find_first_not_of(U' '), bis = zeichen.find_last_not_of(U' ');
    if (s.leer() || von == zeichen.npos) {
      if (daneben) blatt.back().endetLeer = true;
      continue;
    }
    blatt.push_back({.kasten = s.kasten,
                     .grundlinie = s.lage.f,
                     .groesse = s.groesse,
                     .schliesstAn = daneben && _texte.schliesstAn(*davor, s),
                     .text = zuUtf16(zuUtf8(zeichen.substr(von, bis - von + 1))),
                     .endetLeer = _texte.endetLeer(s),
                     .rahmen = Zeilensystem::von(s).hin.rahmen(rahmenVon(s.objekt))});
    std::ranges::replace(blatt.back().text, u'\x02', u'-');  // as PDFium tells one at the end of a line
    stuecke.push_back(&s);
  }
  int letzter = 0;  // that a tag names
  for (const auto& [_, o] : _orte) letzter = std::max(letzter, o.absatz);
  std::map<std::pair<int, bool>, int> absaetze;  // a heading in a cell is a text of its own
  const std::vector<Blattzelle> zellen = blattzellen(blatt);
  std::vector<bool> fette;  // lines: a bold name or amount in a sentence is none
  for (size_t von = 0, bis = 0; von < zellen.size(); von = bis) {
    bool fett = true;
    for (; bis < zellen.size() && zellen[bis].absatz == zellen[von].absatz &&
           std::fabs(blatt[bis].grundlinie - blatt[von].grundlinie) <= REIHE * blatt[von].groesse;  // also of size 0
         ++bis)
      fett = fett && schriftStil(FPDFTextObj_GetFont(stuecke[bis]->objekt)).fett;
    fette.resize(bis, fett);
  }
  for (size_t i = 0; i < zellen.size(); ++i) {
    if (zellen[i].tabelle == 0) continue;
    Angabe& o = _orte[stuecke[i]->index];
    o.absatz = absaetze.try_emplace({zellen[i].absatz, fette[i]}, letzter + int(absaetze.size()) + 1).first->second;
    o.tabelle = zellen[i].tabelle;
    o.reihe = zellen[i].reihe;
    o.spalte = zellen[i].spalte;
    o.benannt = o.geschlossen = true;
  }
}

void Seitenaufbau::Leser::angabenLesen() {
  if (_orte.empty()) return;
  std::vector<Zeile>& zeilen = _a._zeilen;
  _zeilenorte.assign(zeilen.size(), {});
  std::map<int, std::vector<int>> getaggte;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    if (zeilen[i].traeger >= 0) continue;
    for (const Textstueck& s : zeilen[i].stuecke) {
      const auto ort = _orte.find(s.index);
      if (s.leer() || ort == _orte.end()) continue;
      const Angabe& o = _zeilenorte[i] = ort->second;
      zeilen[i].verbund = o.gemerkt ? -o.absatz : o.absatz;
      zeilen[i].unter = o.gemerkt ? -o.gemerkt->unter : 0;
      if (o.tabelle >= 0) zeilen[i].reihe = o.gemerkt ? o.reihe : o.reihe + 1;
      if (!o.gemerkt) getaggte[o.absatz].push_back(int(i));
      break;
    }
  }
  const bool keine = zerteilteSaetze();
  for (const auto& [absatz, nummern] : getaggte)
    if (keine || !glaubhaft(nummern))
      for (const int i : nummern) zeilen[size_t(i)].verbund = 0;
}

// Some programs mark a whole page as one paragraph. But the lines of one look alike and stand equally far apart.
bool Seitenaufbau::Leser::glaubhaft(const std::vector<int>& nummern) const {
  double engste = 1e9, weiteste = 0;
  for (const std::vector<int>& kette : ketten(nummern))
    for (size_t i = 1; i < kette.size(); ++i) {
      const Zeile &oben = _a._zeilen[size_t(kette[i - 1])], &unten = _a._zeilen[size_t(kette[i])];
      if (std::fabs(oben.groesse - unten.groesse) > GLEICH * oben.groesse) return false;
      engste = std::min(engste, oben.grundlinie - unten.grundlinie);
      weiteste = std::max(weiteste, oben.grundlinie - unten.grundlinie);
    }
  return weiteste < ABSATZ * engste;
}

// … and others each line as one, though sentences go on from line to line.
bool Seitenaufbau::Leser::zerteilteSaetze() const {
  constexpr int MEHRERE = 3;
  const std::vector<Zeile>& zeilen = _a._zeilen;
  int ganze = 0, geteilte = 0;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const Zeile& oben = zeilen[i];
    if (oben.verbund <= 0 || oben.reihe > 0 || !_wortlaute[i].text) continue;
    for (size_t k = i + 1; k < zeilen.size() && oben.grundlinie - zeilen[k].grundlinie < FERNSTE * oben.groesse; ++k) {
      const Zeile& unten = zeilen[k];
      if (oben.grundlinie - unten.grundlinie < NAECHSTE * oben.groesse || untereinander(oben.box, unten.box) <= 0)
        continue;
      if (unten.verbund > 0 && _wortlaute[k].kleinerAnfang && !_mitZeichen[k] &&
          std::fabs(oben.box.links - unten.box.links) < BUENDIG)
        ++(oben.verbund == unten.verbund ? ganze : geteilte);
      break;
    }
  }
  return geteilte >= MEHRERE && geteilte > ganze;
}

// Lines that follow each other, side by side where a paragraph has columns.
std::vector<std::vector<int>> Seitenaufbau::Leser::ketten(const std::vector<int>& nummern) const {
  std::vector<std::vector<int>> aus;
  for (const int i : nummern) {
    const Zeile& z = _a._zeilen[size_t(i)];
    std::vector<int>* darueber = nullptr;
    for (std::vector<int>& kette : aus) {
      const Zeile& oben = _a._zeilen[size_t(kette.back())];
      const double weg = oben.grundlinie - z.grundlinie;
      if (weg > NAECHSTE * oben.groesse && weg < FERNSTE * oben.groesse && untereinander(oben.box, z.box) > 0 &&
          (!darueber || oben.grundlinie < _a._zeilen[size_t(darueber->back())].grundlinie))
        darueber = &kette;
    }
    (darueber ? *darueber : aus.emplace_back()).push_back(i);
  }
  return aus;
}

// How wide the columns are in which these paragraphs were broken: at least as wide as their longest line. Cells that
// reach over several columns have fewer neighbours.
void Seitenaufbau::Leser::faecherMessen() {
  for (size_t i = 0; i < _zeilenorte.size(); ++i) {
    const Zeile& z = _a._zeilen[i];
    if (z.verbund <= 0) continue;
    Fach& fach = _faecher[fachort(int(i))];
    fach.links = std::min(fach.links, z.box.links);
    fach.rechts = std::max(fach.rechts, z.box.rechts);
    if (!z.reihe) fach.enden.push_back(z.box.rechts);
  }
}

Seitenaufbau::Leser::Fachort Seitenaufbau::Leser::fachort(int zeile) const {
  const Zeile& z = _a._zeilen[size_t(zeile)];
  const Angabe& o = _zeilenorte[size_t(zeile)];
  if (!z.reihe) return {z.seitenspalte, -1, int(std::lround(z.box.links / DUENN)), 0};
  int letzte = 0;
  for (const int i : _a._reihen.at(z.reihe)) letzte = std::max(letzte, _zeilenorte[size_t(i)].spalte);
  return {z.seitenspalte, o.tabelle, o.spalte, letzte};
}

// How wide it is, with a blank.
double Seitenaufbau::Leser::ersteswort(const Zeile& z) const {
  constexpr double LEERZEICHEN = 0.25;  // font sizes, where nothing tells it
  const PdfMatrix hin = Zeilensystem::von(z.stuecke[0]).hin;
  double wort = 0;
  for (const Objekttexte::Zeichen& c : _texte.zeichen(z.stuecke)) {
    const double weit = hin.punkt(c.ursprung).x - z.box.links;
    if (wort > 0) return std::clamp(weit, wort + LEERZEICHEN * z.groesse, wort + LEERE * z.groesse);
    if (c.zeichen == ' ' && weit > 0) wort = weit;
  }
  return wort > 0 ? wort + LEERZEICHEN * z.groesse : wortlaut(z).wort;
}

// Whether this line is the street of an address, and the next one its town.
bool Seitenaufbau::Leser::anschrift(const std::vector<int>& nummern, size_t k) const {
  return k + 1 < nummern.size() && wortlaut(_a._zeilen[size_t(nummern[k])]).strasse &&
         wortlaut(_a._zeilen[size_t(nummern[k + 1])]).ort;
}

// Whether a mail address has a line of its own, as among a person's data, and did not come there in a sentence.
bool Seitenaufbau::Leser::eigeneNetzadresse(const Zeile& a, const Zeile& b) const {
  const Wortlaut &oben = wortlaut(a), &unten = wortlaut(b);
  if (oben.netzadresse) return oben.satz || !unten.mitten;
  const bool laeuft = oben.offen || oben.weiter || oben.teilwort || a.gestreckt || (!oben.satz && oben.mitten);
  return unten.netzadresse && !laeuft;
}

constexpr size_t LANGE_ANGABE = 45;  // characters: beyond that its width can have ended a line with a label

// Whether the writer ended this line of a paragraph, as in an address, and not its width: the next word had room.
bool Seitenaufbau::Leser::vonHand(const std::vector<int>& kette, size_t i, std::optional<double> rand) const {
  constexpr double KNAPP = 1.05;  // of a word that just fits
  const Zeile &a = _a._zeilen[size_t(kette[i])], &b = _a._zeilen[size_t(kette[i + 1])];
  const Wortlaut &oben = wortlaut(a), &unten = wortlaut(b);
  if (a.verbund < 0) return false;  // so it was read before
  if (!unten.buchstaben || unten.punkt || oben.verzeichnis || unten.verzeichnis || zerrissen(a) || zerrissen(b))
    return true;
  const auto inSpalten = [&](const Zeile& z) {  // how many others stand beside it, behind tabs
    const size_t hier = size_t(&z - _a._zeilen.data());
    const auto daneben = [&](size_t k) {
      return k < _a._zeilen.size() && _a._zeilen[k].verbund == z.verbund &&
             std::fabs(_a._zeilen[k].grundlinie - z.grundlinie) < REIHE * z.groesse;
    };
    size_t von = hier, bis = hier;
    while (daneben(von - 1)) --von;
    while (daneben(bis + 1)) ++bis;
    return bis - von;
  };
  const size_t untere = inSpalten(b);
  if (untere > 0 && inSpalten(a) > 0) return true;
  if (untere > 1 && !unten.mitten && !oben.offen) return true;  // "Beginn: 9.15   Ende: 10.00   Datum: 3.1."
  if (oben.vonRechts || oben.getrennt) return false;
  if (eigeneNetzadresse(a, b)) return true;
  if (!oben.offen && !unten.mitten && durchweg(a, &SchriftStil::fett) &&
      !schriftStil(FPDFTextObj_GetFont(b.stuecke[0].objekt)).fett)
    return true;  // a heading in a cell
  const bool angaben = oben.angabe && unten.angabe && oben.laenge <= LANGE_ANGABE;
  const bool inAnschrift = anschrift(kette, i) || anschrift(kette, i + 1) || (i > 0 && anschrift(kette, i - 1));
  if (!rand && (inAnschrift || angaben)) return true;

  double grenze = a.rechts;  // no line reaches into the next cell
  if (a.reihe)
    for (const int k : _a._reihen.at(a.reihe))
      if (const PdfRechteck& r = _a._zeilen[size_t(k)].box;
          _zeilenorte[size_t(k)].spalte > _zeilenorte[size_t(kette[i])].spalte && r.links > a.box.links)
        grenze = std::min(grenze, r.links);
  std::vector<PdfRechteck> boxen;
  double laengste = -1e9;
  int linkeste = kette[0];  // the first line can be indented
  for (const int k : kette) {
    boxen.push_back(_a._zeilen[size_t(k)].box);
    laengste = std::max(laengste, boxen.back().rechts);
    if (boxen.back().links < _a._zeilen[size_t(linkeste)].box.links) linkeste = k;
  }
  const TextAusrichtung ausrichtung = ausrichtungErkennen(boxen);
  const bool vonLinks = ausrichtung == TextAusrichtung::links || ausrichtung == TextAusrichtung::block;
  const Fach& fach = _faecher.at(fachort(linkeste));
  const bool enger = !a.reihe && a.rechts < fach.rechts;  // other lines reach over the text that stands beside this one
  double fachende = enger ? laengste : fach.rechts;
  if (enger)
    for (const double ende : fach.enden)
      if (ende <= a.rechts) fachende = std::max(fachende, ende);
  const double wort = KNAPP * ersteswort(b);
  const auto frei = [&](double links, double rechts) {
    return vonLinks ? rechts - a.box.rechts : rechts - links - a.box.breite();
  };
  if (frei(fach.links, std::min(grenze, rand.value_or(fachende))) > wort) return true;
  // The longest line of all tells nothing of its own end. Sentences go on behind it, names do not.
  return !rand && (enger || laengste > fach.rechts - BUENDIG) && frei(std::max(a.links, fach.links), grenze) > wort &&
         !(oben.komma || unten.mitten || (unten.satzende && !oben.satzende) ||
           beginntMitten(zuUtf32(woerter(a.text).back())[0]));
}

void Seitenaufbau::Leser::bekannteAbsaetze() {
  std::map<int, std::vector<int>> verbuende;
  for (size_t i = 0; i < _a._zeilen.size(); ++i)
    if (_a._zeilen[i].verbund != 0) verbuende[_a._zeilen[i].verbund].push_back(int(i));
  if (verbuende.empty()) return;
  faecherMessen();
  for (const auto& [verbund, nummern] : verbuende)
    for (const std::vector<int>& kette : ketten(nummern)) {
      const std::optional<double> rand = verbund < 0 ? std::nullopt : laufrand(kette);
      std::vector<int> teil;
      for (size_t i = 0; i < kette.size(); ++i) {
        teil.push_back(kette[i]);
        if (i + 1 == kette.size() || vonHand(kette, i, rand))
          absatz(std::exchange(teil, {}), _a._spalten[size_t(_a._zeilen[size_t(kette[i])].spalte)]);
      }
    }
}

void Seitenaufbau::Leser::schreibfolgeLesen() {
  const auto endetLeer = [&](const Zeile& z) { return z.stuecke.back().leer() || _texte.endetLeer(z.stuecke.back()); };
  const bool mitLeeren = std::ranges::any_of(_a._zeilen, endetLeer);
  std::vector<Schreibzeile> folge;
  for (size_t i = 0; i < _a._zeilen.size(); ++i) {
    const Zeile& z = _a._zeilen[i];
    const std::string text = getrimmt(z.text);
    const std::u32string zeichen = zuUtf32(text);
    const auto [von, bis] = std::ranges::minmax(z.stuecke, {}, &Textstueck::index);
    constexpr std::u32string_view HINTER = U"-/\x02\xAD\x2010";
    folge.push_back(
        {.von = von.index,
         .bis = bis.index,
         .kasten = z.box,
         .grundlinie = z.grundlinie,
         .groesse = z.groesse,
         .wort = _wortlaute[i].wort,
         .luecke = mitLeeren ? mittlereLuecke(_texte.wortluecken(z.stuecke)).value_or(0) / z.groesse : 0,
         .beginntKlein = _wortlaute[i].kleinerAnfang,
         .komma = _wortlaute[i].komma,
         .trennstrich = HINTER.find(zeichen.back()) != HINTER.npos && zeichen.size() > 1,
         .satz = _wortlaute[i].satz,
         .frage = _wortlaute[i].frage,
         .endetLeer = mitLeeren && endetLeer(z),
         .andereSchrift = _wortlaute[i].vonRechts || istOstasiatisch(zeichen.back()),
         .zeichen = z.traeger >= 0 || (z.eintrag >= 0 && text.find_first_not_of("0123456789") == text.npos)});
    if (istSchnittlinie(text)) folge.back().trennstrich = false;
  }
  _folge = Schreibfolge(std::move(folge));
}

// Of which the file tells where they begin and end.
void Seitenaufbau::Leser::geschriebeneAbsaetze() {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  std::vector<int> danach(zeilen.size(), -1);
  std::vector<bool> weitere(zeilen.size()), unklar(zeilen.size());
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const std::optional<size_t> k = _folge.danach(i);
    if (!k || zeilen[i].verbund != 0 || !anschluss(zeilen[i], zeilen[*k]) || trennlinie(zeilen[i], zeilen[*k]) ||
        _ausgerueckte.contains(int(*k)))
      continue;
    if (_folge.einText(i, *k).has_value()) {
      danach[i] = int(*k);
      weitere[*k] = true;
    } else {
      unklar[i] = unklar[*k] = true;
    }
  }
  for (size_t i = 0; i < zeilen.size(); ++i) {
    if (danach[i] < 0 || weitere[i]) continue;
    std::vector<int> alle{int(i)};
    while (danach[size_t(alle.back())] >= 0) alle.push_back(danach[size_t(alle.back())]);
    if (std::ranges::none_of(alle, [&](int k) { return unklar[size_t(k)]; }))
      absatz(std::move(alle), _a._spalten[size_t(zeilen[i].spalte)]);
  }
}

// What was moved away from its row is none of it any more: there is white between them.
void Seitenaufbau::Leser::reihen() {
  constexpr double WEISS = 4;  // font sizes
  std::map<int, std::vector<int>> alle;
  int letzte = 0;
  for (size_t i = 0; i < _a._zeilen.size(); ++i)
    if (const int reihe = _a._zeilen[i].reihe) {
      alle[reihe].push_back(int(i));
      letzte = std::max(letzte, reihe);
    }
  for (const auto& [reihe, nummern] : alle) {
    double unten = -1e9;
    int hier = reihe;
    for (const int i : nummern) {
      Zeile& z = _a._zeilen[size_t(i)];
      if (unten > -1e8 && unten - z.box.oben > WEISS * z.groesse) hier = ++letzte;
      unten = unten < -1e8 ? z.box.unten : std::min(unten, z.box.unten);
      z.reihe = hier;
      _a._reihen[hier].push_back(i);
    }
  }
}

// ---------------------------------------------------------------- lines

// Whether the gap before the text `bis`, behind those from `von` on, goes on above and below: then it separates
// columns. Behind the sign of a list one more line that begins as its entry says so.
bool Seitenaufbau::Leser::korridor(const Textstuecke& zeile, size_t von, size_t bis) const {
  constexpr int MEISTE = 4;   // witnesses, up and down
  constexpr double FERN = 8;  // font sizes: texts that end further away say nothing of this gap
  const Textstueck& s = zeile[bis];
  const double em = s.groesse, l0 = zeile[bis - 1].kasten.rechts, r0 = s.kasten.links;
  if (r0 - l0 < ZEICHENLUECKE * em) return false;
  const bool liste =
      bis - von < 3 &&
      istListenzeichen(zuUtf32(getrimmt(_texte.zeile({zeile.begin() + long(von), zeile.begin() + long(bis)}))));
  if (r0 - l0 < SPALTENLUECKE * em && !liste) return false;
  // Of a paragraph, as the file says: where each letter is a text, some stand below the words of a stretched line.
  if (!liste && schreibtWeiter(zeile[bis - 1], s) && wieDieAnderen(zeile, bis)) return false;
  const auto nachLinks = [&](const Textstueck& t) { return linkslaeufig(_texte.zeichenVon(t.objekt)); };
  if (!liste && anSpaltenkante(s) && std::ranges::none_of(zeile, nachLinks)) return true;
  if (r0 - l0 < em && !liste && wieDieAnderen(zeile, bis)) return false;
  const auto hier = std::ranges::lower_bound(_hoehen, -s.lage.f - MITTE * em, {}, [](const Hoehe& h) { return -h.y; });
  int zeugen = 0;
  for (const int schritt : {-1, 1}) {
    double l = l0, r = r0, y = s.lage.f;
    struct {  // the baselines of two columns seldom agree: a witness may stand on two of them
      double y = 1e9, links = -1e9, rechts = 1e9;
    } vorige;
    for (auto h = hier;;) {
      if (schritt < 0 ? h == _hoehen.begin() : h == _hoehen.end()) break;
      if (schritt < 0) --h;
      const double weg = std::fabs(h->y - y);
      if (weg > FERNSTE * em || zeugen > MEISTE) break;
      if (std::fabs(h->y - s.lage.f) > NAECHSTE * em) {
        double links = -1e9, rechts = 1e9;
        bool darin = false;
        for (const auto& [anfang, ende] : h->spannen) {
          darin = anfang < l + SPIEL * em && ende > r - SPIEL * em;
          if (darin) break;
          if ((anfang + ende) / 2 < (l + r) / 2)
            links = std::max(links, ende);
          else
            rechts = std::min(rechts, anfang);
        }
        l = std::max(l, links);
        r = std::min(r, rechts);
        if (darin || r - l < SPALTENLUECKE * em) break;
        const bool zuZweit = std::fabs(h->y - vorige.y) < NAECHSTE * em;
        const double eigenesLinks = links, eigenesRechts = rechts;
        if (zuZweit) {
          links = std::max(links, vorige.links);
          rechts = std::min(rechts, vorige.rechts);
        }
        vorige = {h->y, eigenesLinks, eigenesRechts};
        if ((liste || links > l0 - FERN * em) && rechts < r0 + FERN * em &&
            (std::fabs(rechts - r0) < KANTE * em || std::fabs(links - l0) < KANTE * em))
          ++zeugen;
        y = h->y;
      }
      if (schritt > 0) ++h;
    }
  }
  // Words of a line seldom differ in size.
  const bool fremd = std::fabs(s.groesse - zeile[bis - 1].groesse) > GLEICH * em && !_texte.nachLeerzeichen(s.objekt);
  return zeugen > (liste || fremd ? 0 : 1);
}

// Whether texts above and below begin exactly there: words do so by chance at most now and then.
bool Seitenaufbau::Leser::anSpaltenkante(const Textstueck& s, size_t zeugen) const {
  constexpr double GENAU = 0.02, UMKREIS = 10;  // font sizes
  std::set<long> hoehen;
  for (const Textstueck& t : _eigene)
    if (std::fabs(t.lage.e - s.lage.e) < GENAU * s.groesse && std::fabs(t.lage.f - s.lage.f) < UMKREIS * s.groesse &&
        std::fabs(t.lage.f - s.lage.f) > NAECHSTE * s.groesse && !t.leer())
      hoehen.insert(std::lround(t.lage.f));
  return hoehen.size() >= zeugen;
}

// Justified lines have wide gaps, and some of them stand below each other by chance. Among words a gap that is no wider
// than the others parts nothing.
bool Seitenaufbau::Leser::wieDieAnderen(const Textstuecke& zeile, size_t bis) const {
  constexpr size_t GENUG = 5;      // gaps
  constexpr double GLEICHE = 0.8;  // of this gap
  const auto luecke = [&](size_t i) { return zeile[i].kasten.links - zeile[i - 1].kasten.rechts; };
  std::vector<double> andere;
  for (size_t i = 1; i < zeile.size(); ++i)
    if (i != bis && luecke(i) > SPIEL * zeile[i].groesse && !_texte.schliesstAn(zeile[i - 1], zeile[i]))
      andere.push_back(luecke(i));
  const auto worte = std::ranges::count_if(zeile, [&](const Textstueck& s) { return hatBuchstaben(s); });
  const auto zahlen = std::ranges::count_if(zeile, [&](const Textstueck& s) { return istZahl(s); });
  return andere.size() >= GENUG && worte > zahlen &&
         mittlereLuecke(std::move(andere)).value_or(0) > GLEICHE * luecke(bis);
}

// Whether the gap before this text is exactly as wide as each one from `von` on, as in a justified line.
bool Seitenaufbau::Leser::wieAlleDavor(const Textstuecke& zeile, size_t von, size_t bis) const {
  constexpr size_t GENUG = 3;     // gaps
  constexpr double GENAU = 0.03;  // font sizes
  const std::vector<double> luecken = _texte.wortluecken({zeile.begin() + long(von), zeile.begin() + long(bis) + 1});
  if (luecken.size() < GENUG) return false;
  const auto [engste, weiteste] = std::ranges::minmax(luecken);
  return weiteste - engste < GENAU * zeile[bis].groesse;
}

// Whether a line of a grid stands between them, however close they are.
bool Seitenaufbau::Leser::zellgrenze(const Textstueck& davor, const Textstueck& s) const {
  return _a.linieZwischen(davor.kasten.rechts, s.kasten.links, s);
}

bool Seitenaufbau::Leser::hatBuchstaben(const Textstueck& s) const {
  return std::ranges::any_of(_texte.zeichenVon(s.objekt), [](char32_t c) { return istLetter({c}) && c > '9'; });
}

// Whether a text begins so far behind the one before it, with no blank between them.
bool Seitenaufbau::Leser::ohneLeerzeichen(const Textstueck& davor, const Textstueck& s, double breite) const {
  const double em = s.groesse, l = davor.kasten.rechts, r = s.kasten.links;
  return !davor.leer() && !s.leer() && r - l >= breite * em && !_texte.nachLeerzeichen(s.objekt) &&
         !_texte.schliesstAn(davor, s) && !verdeckteWoerter(s, l - KANTE * em, r + KANTE * em);
}

bool Seitenaufbau::Leser::ohneLeerzeichen(const Textstuecke& zeile, size_t bis, double breite) const {
  return ohneLeerzeichen(zeile[bis - 1], zeile[bis], breite) && !wieDieAnderen(zeile, bis);
}

// From left to right. Spreadsheets hide what is too long for its cell behind the edges of that.
std::pair<double, double> Seitenaufbau::Leser::sichtbares(const Textstueck& s) const {
  if (_texte.mitFormen()) return {s.kasten.links, s.kasten.rechts};
  const PdfRechteck r = Zeilensystem::von(s).hin.rahmen(rahmenVon(s.objekt));
  return {std::max(s.kasten.links, r.links), std::min(s.kasten.rechts, r.rechts)};
}

// The white between columns of these texts.
const Reihenweiss& Seitenaufbau::Leser::weiss() const {
  if (_weiss) return *_weiss;
  _weiss.emplace();
  for (const Textstueck& t : _eigene)
    if (const auto [von, bis] = sichtbares(t); !t.leer() && von <= bis) _weiss->dazu(t.lage.f, t.groesse, von, bis);
  return *_weiss;
}

// Where texts stand beside photos, or boxes that hold none: the white between them.
const std::vector<PdfRechteck>& Seitenaufbau::Leser::nebenFotos() const {
  constexpr double KLEINSTES = 25;  // points
  constexpr size_t ZEILEN = 2, MEISTE = 100;
  if (_nebenFotos) return *_nebenFotos;
  std::vector<PdfRechteck>& aus = _nebenFotos.emplace();
  std::vector<const Grafik*> fotos;
  for (const Grafik& g : _a._grafiken)
    if ((g.imWeg || (g.gerade && !g.gitter)) && std::min(g.box.breite(), g.box.hoehe()) > KLEINSTES)
      fotos.push_back(&g);
  if (fotos.size() > MEISTE) return aus;  // a plan
  for (const Grafik* g : fotos) {
    const PdfRechteck& foto = g->box;
    PdfRechteck links{-1e9, foto.unten, foto.links, foto.oben}, rechts{foto.rechts, foto.unten, 1e9, foto.oben};
    std::set<long> davor, danach;  // baselines
    bool beschrieben = false;
    for (const Textstueck& t : _eigene) {
      const double y = t.lage.f + MITTE * t.groesse;
      if (t.leer() || y < foto.unten || y > foto.oben) continue;
      if (t.kasten.rechts <= foto.links) {
        links.links = std::max(links.links, t.kasten.rechts);
        davor.insert(std::lround(t.lage.f));
      } else if (t.kasten.links >= foto.rechts) {
        rechts.rechts = std::min(rechts.rechts, t.kasten.links);
        danach.insert(std::lround(t.lage.f));
      } else {
        beschrieben = true;
      }
    }
    if (beschrieben && !g->imWeg) continue;
    if (davor.size() >= ZEILEN) aus.push_back(links);
    if (danach.size() >= ZEILEN) aus.push_back(rechts);
  }
  return aus;
}

// Whether one of them is the caption of a photo, and the other one stands beside that: below the photo the white goes
// on between them.
bool Seitenaufbau::Leser::nebenUnterschrift(const Textstueck& davor, const Textstueck& s) const {
  constexpr double TIEFSTE = 5;  // font sizes: the last line of a caption
  const double em = s.groesse, spiel = SPIEL * em;
  return std::ranges::any_of(nebenFotos(), [&](const PdfRechteck& r) {
    return s.lage.f < r.unten + spiel && s.lage.f > r.unten - TIEFSTE * em && r.breite() > LEERE * em &&
           davor.kasten.rechts < r.links + spiel && s.kasten.links > r.rechts - spiel;
  });
}

// Whether the file itself parts them, however close they stand: between two columns it has no blank where it writes
// those of its texts, or one of them ends at the edge of its cell.
bool Seitenaufbau::Leser::zweiTexte(const Textstueck& davor, const Textstueck& s) const {
  constexpr double GENAU = 0.3, VERDECKT = 0.05, HOCH = 1.15, ANSCHLUSS = 0.01;  // points; font sizes
  const double em = s.groesse, links = davor.kasten.rechts, rechts = s.kasten.links;
  if (davor.leer() || s.leer() || rechts - davor.kasten.links < GENAU) return false;
  if (nebenUnterschrift(davor, s)) return true;
  const auto durchgehend = [&](double von, double bis, double breite) {
    return weiss().durchgehend(s.lage.f, em, von, bis, breite) == true;
  };
  bool gerahmt = false;
  if (!_texte.mitFormen()) {
    const PdfMatrix hin = Zeilensystem::von(s).hin;
    const PdfRechteck a = hin.rahmen(rahmenVon(davor.objekt)), b = hin.rahmen(rahmenVon(s.objekt));
    gerahmt = std::fabs(a.links - b.links) > GENAU || std::fabs(a.rechts - b.rechts) > GENAU;
    const auto ganz = [](const Textstueck& t) { return t.richtung == 0 ? t.grenzen : t.kasten; };
    const auto kante = [&](double x, const PdfRechteck& rahmen,
                           bool verdeckt) {  // printed once more, letters have some
      return x > std::min(links, a.rechts) - GENAU && x < std::max(rechts, b.links) + GENAU &&
             (verdeckt || rahmen.hoehe() > HOCH * em) && durchgehend(x, x, 0);
    };
    if (gerahmt && (kante(a.rechts, a, ganz(davor).rechts > a.rechts + VERDECKT) ||
                    kante(b.links, b, ganz(s).links < b.links - VERDECKT)))
      return true;
  }
  if (mitEinheit(davor, s) || !schreibtLeerzeichen()) return false;
  if (_texte.endetLeer(davor) || _texte.zeichenVon(s.objekt).starts_with(U' ')) return false;
  if (ohneLeerzeichen(davor, s, SPIEL))
    return _texte.istLuecke(davor, s) && weiss().zwischenSpalten(s.lage.f, em, links, rechts);
  // A text can fill its cell up to the next one, if the white of the others tells where that begins. But what begins
  // exactly where it ends is the rest of its word, which a program wrote by itself when it printed once more.
  const double weg = _texte.abstand(davor, s).value_or(0);
  return !gerahmt && beruehren(davor, s) && !eineZahl(_texte.zeichenVon(davor.objekt), _texte.zeichenVon(s.objekt)) &&
         durchgehend((links + rechts) / 2, (links + rechts) / 2, KANTE * em) && !inEinemWort(davor, s) &&
         (weg > LETTERRAND * em || (weg > ANSCHLUSS * em && !teiltWoerter()));
}

// Whether no white and no blank stands between them, though nothing else than their place differs.
bool Seitenaufbau::Leser::beruehren(const Textstueck& davor, const Textstueck& s) const {
  return !davor.leer() && !s.leer() && !_texte.endetLeer(davor) && !_texte.nachLeerzeichen(s.objekt) &&
         !_texte.zeichenVon(s.objekt).starts_with(U' ') && s.kasten.links - davor.kasten.rechts < LEERE * s.groesse &&
         FPDFTextObj_GetFont(davor.objekt) == FPDFTextObj_GetFont(s.objekt) && _texte.schliesstAn(davor, s);
}

// Some files write parts of words, also where other rows have no white.
bool Seitenaufbau::Leser::teiltWoerter() const {
  if (_teiltWoerter) return *_teiltWoerter;
  _teiltWoerter = std::ranges::any_of(alleZeilen(_eigene, &_texte), [&](const Textstuecke& z) {
    for (size_t i = 1; i < z.size(); ++i)
      if (const double x = (z[i - 1].kasten.rechts + z[i].kasten.links) / 2;
          beruehren(z[i - 1], z[i]) &&
          weiss().durchgehend(z[i].lage.f, z[i].groesse, x, x, KANTE * z[i].groesse) != true)
        return true;
    return false;
  });
  return *_teiltWoerter;
}

// Whether the gap before a text is none between words: as wide as this, with no blank in it, and wider than those
// around it, which justified lines stretch. Behind a sentence TeX does so more than elsewhere.
bool Seitenaufbau::Leser::wortfremd(const Textstuecke& zeile, size_t bis, double breite) const {
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const bool satz = hatBuchstaben(davor) && hatBuchstaben(s) && getrimmt(_texte.von(davor.objekt)).ends_with('.');
  return ohneLeerzeichen(zeile, bis, breite) && std::ranges::none_of(std::array{davor, s}, [&](const Textstueck& t) {
           return std::ranges::any_of(_texte.wortluecken({t}), [&](double luecke) {
             return (satz ? 2 : 1) * luecke > s.kasten.links - davor.kasten.rechts - SPIEL * s.groesse;
           });
         });
}

// Headings of a table with nothing below them that tells where its columns end, a caption beside another one: the file
// marks each as a text of its own, or nothing close above or below reaches into the gap, as running text would.
bool Seitenaufbau::Leser::eigeneZelle(const Textstuecke& zeile, size_t bis) const {
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const double em = s.groesse, l = davor.kasten.rechts, r = s.kasten.links;
  if (!wortfremd(zeile, bis, SPALTENLUECKE)) return false;
  const int marke = FPDFPageObj_GetMarkedContentID(davor.objekt), andere = FPDFPageObj_GetMarkedContentID(s.objekt);
  if (marke >= 0 && andere >= 0) return marke != andere;
  if (r - l < WORTLUECKE * em) return false;
  // An amount, however far away the next row is and whatever has grown into the white above and below.
  const std::string links = _texte.von(davor.objekt), rechts = _texte.von(s.objekt);
  if ((istPreis(rechts) && (hatBuchstaben(davor) || istZahl(davor))) || (istPreis(links) && istNummer(rechts)))
    return true;
  if (!hatBuchstaben(davor) || !hatBuchstaben(s)) return false;  // the number of a heading, dots
  auto h = std::ranges::lower_bound(_hoehen, -s.lage.f - FERNSTE * em, {}, [](const Hoehe& k) { return -k.y; });
  for (; h != _hoehen.end() && s.lage.f - h->y < FERNSTE * em; ++h)
    if (std::fabs(h->y - s.lage.f) > NAECHSTE * em && std::ranges::any_of(h->spannen, [&](const auto& spanne) {
          return spanne.first < r - SPIEL * em && spanne.second > l + SPIEL * em;
        }))
      return false;
  return true;
}

// Whether the file has a blank between nearly all words. Where some read from the right it stands elsewhere.
bool Seitenaufbau::Leser::schreibtLeerzeichen() const {
  constexpr size_t SELTEN = 10;  // one gap in so many
  if (_schreibtLeerzeichen) return *_schreibtLeerzeichen;
  size_t leere = 0, luecken = 0;
  for (const Textstueck& s : _eigene) leere += _texte.leerzeichen(s);
  const std::vector<Textstuecke> zeilen = alleZeilen(_eigene, &_texte);
  for (const Textstuecke& z : zeilen)
    for (size_t i = 1; i < z.size() && SELTEN * luecken <= leere; ++i) {
      const Textstueck &davor = z[i - 1], &t = z[i];
      luecken += !_texte.endetLeer(davor) && ohneLeerzeichen(davor, t, KANTE) &&
                 weiss().durchgehend(t.lage.f, t.groesse, davor.kasten.rechts, t.kasten.links) == false &&
                 !anSpaltenkante(t, 2) && !anSpaltenende(davor);
    }
  _schreibtLeerzeichen =
      leere > 0 && SELTEN * luecken <= leere && std::ranges::none_of(_eigene, [&](const Textstueck& s) {
        return std::ranges::any_of(_texte.zeichenVon(s.objekt), buchstabeVonRechts);
      });
  return *_schreibtLeerzeichen;
}

// Cells without rules can stand as close as words. Where a file writes the blanks in its texts, it has none between two
// of them, and others begin exactly below each other there, or end.
bool Seitenaufbau::Leser::engeZelle(const Textstuecke& zeile, size_t bis) const {
  constexpr size_t VIELE = 3;  // one text in so many
  const auto mitLeerzeichen = [&](const Textstueck& t) {
    return getrimmt(_texte.von(t.objekt)).find(' ') != std::string::npos || _texte.endetLeer(t);
  };
  if (!_mitLeerzeichen)
    _mitLeerzeichen = VIELE * size_t(std::ranges::count_if(_eigene, mitLeerzeichen)) > _eigene.size();
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  if (*_mitLeerzeichen && beruehrteZelle(davor, s)) return true;
  return (*_mitLeerzeichen || mitLeerzeichen(davor) || mitLeerzeichen(s) || schreibtLeerzeichen()) &&
         ohneLeerzeichen(zeile, bis, SPIEL) && !mitEinheit(davor, s) &&
         (anSpaltenkante(s, 2) || (!wieVorWorten(zeile, bis) && anSpaltenende(davor)));
}

// Whether the gaps between its words are as wide as each other, as in a stretched line.
bool Seitenaufbau::Leser::gleicheLuecken(const Textstuecke& zeile) const {
  constexpr double GENAU = 0.1;  // font sizes
  const std::vector<double> luecken = _texte.wortluecken(zeile);
  if (luecken.size() < 2) return false;
  const auto [engste, weiteste] = std::ranges::minmax(luecken);
  return weiteste - engste < GENAU * zeile[0].groesse;
}

// Programs that print once more end a text anywhere. Of a sentence, the rest of a word can begin exactly where the
// lines of a column below do. Browsers write a capital by itself when the next letter moves below it.
bool Seitenaufbau::Leser::inEinemWort(const Textstueck& davor, const Textstueck& s) const {
  constexpr double GENAU = 0.01, UNTERSCHNITTEN = 0.15;  // font sizes
  constexpr ptrdiff_t MEHRERE = 4;                       // blanks: cells say less
  const std::u32string_view vorn = _texte.zeichenVon(davor.objekt), hinten = _texte.zeichenVon(s.objekt);
  if (vorn.empty() || hinten.empty() || !istLetter({vorn.back()}) || vorn.back() <= '9' || !beginntMitten(hinten[0]))
    return false;
  const double weg = std::fabs(_texte.abstand(davor, s).value_or(1e9));
  if (!beginntMitten(vorn.back()) && (vorn.size() == 1 || vorn[vorn.size() - 2] == ' '))
    return weg < UNTERSCHNITTEN * s.groesse && s.kasten.links - davor.kasten.rechts < GENAU * s.groesse;
  return wieLauftext(davor, s) ||
         (std::ranges::count(vorn, U' ') + std::ranges::count(hinten, U' ') >= MEHRERE && weg < GENAU * s.groesse);
}

// Programs that print once more end a text anywhere, also behind the sign of a number. Its digits begin exactly below
// those of others.
bool Seitenaufbau::Leser::inEinerZahl(const Textstueck& davor, const Textstueck& s) const {
  constexpr double GENAU = 0.02;  // font sizes
  constexpr std::u32string_view ZAHL = U"0123456789.,-+−–±";
  const std::u32string_view vorn = _texte.zeichenVon(davor.objekt), hinten = _texte.zeichenVon(s.objekt);
  return !vorn.empty() && !hinten.empty() && ZAHL.find(vorn.back()) != ZAHL.npos && ZAHL.find(hinten[0]) != ZAHL.npos &&
         _texte.abstand(davor, s).value_or(1e9) < GENAU * s.groesse;
}

// … and within a word, exactly where its next letter belongs: the line above or below goes on there, too, as in running
// text, though it may be cut close by.
bool Seitenaufbau::Leser::wieLauftext(const Textstueck& davor, const Textstueck& s) const {
  constexpr double GENAU = 0.02, NAECHSTE_ZEILE = 1.8, DARUEBER = 1;  // font sizes
  const std::u32string_view vorn = _texte.zeichenVon(davor.objekt), hinten = _texte.zeichenVon(s.objekt);
  const double em = s.groesse, x = s.kasten.links;
  if (vorn.empty() || hinten.empty() || !beginntMitten(vorn.back()) || !beginntMitten(hinten[0]) ||
      std::fabs(_texte.abstand(davor, s).value_or(1e9)) > GENAU * em)
    return false;
  const auto hoehe = [](const Textstueck* t) { return t->lage.f; };
  if (_nachHoehe.empty()) {  // some files write each letter by itself, and ask for each
    for (const Textstueck& t : _eigene) _nachHoehe.push_back(&t);
    std::ranges::sort(_nachHoehe, {}, hoehe);
  }
  std::vector<const Textstueck*> nahe;
  auto t = std::ranges::lower_bound(_nachHoehe, s.lage.f - NAECHSTE_ZEILE * em, {}, hoehe);
  for (; t != _nachHoehe.end() && hoehe(*t) < s.lage.f + NAECHSTE_ZEILE * em; ++t)
    if (std::fabs(hoehe(*t) - s.lage.f) > NAECHSTE * em && std::fabs((*t)->groesse - em) < GENAU * em &&
        !(*t)->leer() && (*t)->kasten.rechts > x - DARUEBER * em)
      nahe.push_back(*t);
  return std::ranges::any_of(nahe, [&](const Textstueck* a) {
    return a->kasten.links < x - DARUEBER * em && std::ranges::any_of(nahe, [&](const Textstueck* b) {
             return std::fabs(a->lage.f - b->lage.f) < GENAU * em && b->kasten.rechts > x + DARUEBER * em &&
                    b->kasten.links < a->kasten.rechts + LEERE * em;
           });
  });
}

// A text can fill its cell up to the next one. Then others begin exactly there, too, with white before them: parts of a
// word do so only behind the same letters.
bool Seitenaufbau::Leser::beruehrteZelle(const Textstueck& davor, const Textstueck& s) const {
  constexpr double GENAU = 0.02, UMKREIS = 20;  // font sizes
  constexpr int ZEUGEN = 3;
  const auto endetLeer = [&](const Textstueck& t) { return t.leer() || _texte.endetLeer(t); };
  if (endetLeer(davor) || s.leer() || _texte.nachLeerzeichen(s.objekt) ||
      _texte.zeichenVon(s.objekt).starts_with(U' ') ||
      FPDFTextObj_GetFont(davor.objekt) != FPDFTextObj_GetFont(s.objekt) || inEinerZahl(davor, s))
    return false;
  int zeugen = 0;
  for (const Textstueck& t : _eigene) {
    if (std::fabs(t.lage.e - s.lage.e) > GENAU * s.groesse || std::fabs(t.lage.f - s.lage.f) > UMKREIS * s.groesse ||
        std::fabs(t.lage.f - s.lage.f) < NAECHSTE * s.groesse || t.leer())
      continue;
    zeugen += std::ranges::none_of(_eigene, [&](const Textstueck& u) {
      return std::fabs(u.lage.f - t.lage.f) < REIHE * t.groesse && u.index != t.index &&
             u.kasten.links < t.kasten.links && u.kasten.rechts > t.kasten.links - SPALTENLUECKE * t.groesse;
    });
    if (zeugen == ZEUGEN) return true;
  }
  return false;
}

// Centred headings agree with nothing at their ends. But between columns it is white, row by row, and what stands below
// a heading has its middle there.
bool Seitenaufbau::Leser::weisserStreifen(const Textstuecke& zeile, size_t bis) const {
  constexpr int ZEUGEN = 3;
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const double em = s.groesse, l = davor.kasten.rechts, r = s.kasten.links;
  if (!wortfremd(zeile, bis, ZEICHENLUECKE) || _texte.abstand(davor, s).value_or(1e9) < ZEICHENLUECKE * em ||
      std::ranges::any_of(_texte.zeichenVon(s.objekt), istOstasiatisch))
    return false;
  const auto mittig = [&](const Textstueck& t, const Hoehe& h) {
    return std::ranges::any_of(h.spannen, [&](const auto& spanne) {
      return std::fabs((spanne.first + spanne.second) / 2 - t.kasten.mitte().x) < KANTE * em;
    });
  };
  const auto hier = std::ranges::lower_bound(_hoehen, -s.lage.f - MITTE * em, {}, [](const Hoehe& h) { return -h.y; });
  int zeugen = 0;
  for (const int schritt : {-1, 1}) {
    double y = s.lage.f;
    for (auto h = hier; schritt > 0 ? h != _hoehen.end() : h != _hoehen.begin(); h += schritt > 0) {
      if (schritt < 0) --h;
      if (std::fabs(h->y - s.lage.f) < NAECHSTE * em) continue;
      bool links = false, rechts = false, darin = false;
      for (const auto& [anfang, ende] : h->spannen) {
        links = links || ende < l + SPIEL * em;
        rechts = rechts || anfang > r - SPIEL * em;
        darin = darin || (anfang < r - SPIEL * em && ende > l + SPIEL * em);
      }
      if (std::fabs(h->y - y) > FERNSTE * em || darin || !links || !rechts || zeugen >= ZEUGEN) break;
      zeugen += mittig(davor, *h) && mittig(s, *h) ? ZEUGEN : 1;
      y = h->y;
    }
  }
  return zeugen >= ZEUGEN;
}

// The shifts of a roster, the points of a list: hardly longer than a letter, with white between them that goes on above
// and below.
bool Seitenaufbau::Leser::kurzeZelle(const Textstuecke& zeile, size_t bis) const {
  constexpr size_t KURZ = 3, ZEUGEN = 3;  // letters; rows
  constexpr double HOECHSTE = 5;          // font sizes, of a row
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const auto kurz = [&](const Textstueck& t) {
    const std::string text = getrimmt(_texte.von(t.objekt));
    return !text.empty() && utf16Laenge(text) <= KURZ;
  };
  const double em = s.groesse;
  if (!kurz(davor) || !kurz(s) || _texte.endetLeer(davor) || _texte.nachLeerzeichen(s.objekt) ||
      _texte.abstand(davor, s).value_or(0) < KANTE * em || mitEinheit(davor, s))
    return false;
  std::set<char32_t> kleine;  // some files write each letter of a word by itself
  bool worte = false;
  for (const Textstueck& t : zeile) {
    const std::u32string text = zuUtf32(getrimmt(_texte.von(t.objekt)));
    if (text.empty() || !beginntMitten(text[0])) continue;
    kleine.insert(text[0]);
    worte = worte || text.size() > 1;
  }
  if (worte || kleine.size() > KURZ || 4 * std::ranges::count_if(zeile, kurz) < 3 * std::ssize(zeile)) return false;
  const auto hier = std::ranges::lower_bound(_hoehen, -s.lage.f - MITTE * em, {}, [](const Hoehe& h) { return -h.y; });
  size_t zeugen = 0;
  double links = davor.kasten.rechts, rechts = s.kasten.links;
  for (const int schritt : {-1, 1}) {
    double y = s.lage.f;
    for (auto h = hier; schritt > 0 ? h != _hoehen.end() : h != _hoehen.begin(); h += schritt > 0) {
      if (schritt < 0) --h;
      if (std::fabs(h->y - s.lage.f) < NAECHSTE * em) continue;
      double l = links, r = rechts;
      size_t enge = 0;  // things as narrow as these
      for (const auto& [anfang, ende] : h->spannen) {
        enge += ende - anfang < KURZ * em;
        if (anfang + ende < links + rechts)
          l = std::max(l, ende);
        else
          r = std::min(r, anfang);
      }
      if (std::fabs(h->y - y) > HOECHSTE * em || r - l < SPIEL * em || enge < ZEUGEN) break;
      links = l;
      rechts = r;
      y = h->y;
      if (++zeugen == ZEUGEN) return true;
    }
  }
  return false;
}

// Headings that begin where their columns do, while the numbers below end where these do: what is no gap between words
// parts them when each stands above cells of its own, row by row.
bool Seitenaufbau::Leser::ueberZellen(const Textstuecke& zeile, size_t bis) const {
  constexpr int ZEUGEN = 3;
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const double em = s.groesse, l = davor.kasten.rechts, r = s.kasten.links, mitte = (l + r) / 2;
  if (!wortfremd(zeile, bis, WORTLUECKE)) return false;
  double y = s.lage.f;
  int zeugen = 0;
  for (auto h = std::ranges::lower_bound(_hoehen, -s.lage.f + NAECHSTE * em, {}, [](const Hoehe& k) { return -k.y; });
       h != _hoehen.end() && zeugen < ZEUGEN && y - h->y < FERNSTE * em; ++h, ++zeugen) {
    bool links = false, rechts = false;
    for (const auto& [anfang, ende] : h->spannen) {
      if (anfang < l && ende > r) return false;
      const double hier = (anfang + ende) / 2;
      links = links || (hier < mitte && ende > davor.kasten.links);
      rechts = rechts || (hier > mitte && anfang < s.kasten.rechts);
    }
    if (!links || !rechts) return false;
    y = h->y;
  }
  return zeugen == ZEUGEN;
}

std::optional<int> Seitenaufbau::Leser::ganzeZahl(const Textstueck& s) const {
  constexpr size_t ZIFFERN = 5;
  const std::string t = getrimmt(_texte.von(s.objekt));
  if (t.empty() || t.size() > ZIFFERN || t.find_first_not_of("0123456789") != t.npos) return std::nullopt;
  return std::stoi(t);
}

// Whether the last text of a line is the number that it has in the margin, as plays, contracts and records have: only
// its like stand above and below, and they go on counting. Long lines reach close to it.
bool Seitenaufbau::Leser::zaehltZeilen(const Textstuecke& zeile, size_t bis) const {
  const Textstueck& s = zeile[bis];
  if (bis + 1 != zeile.size() || s.kasten.links - zeile[bis - 1].kasten.rechts < WORTLUECKE * s.groesse ||
      !ganzeZahl(s))
    return false;
  std::vector<std::pair<double, std::optional<int>>> streifen;  // from top to bottom
  for (const Textstueck& t : _eigene)
    if (!t.leer() && untereinander(t.kasten, s.kasten) > 0) streifen.emplace_back(-t.lage.f, ganzeZahl(t));
  std::ranges::sort(streifen);
  const auto hier = std::ranges::find(streifen, std::pair(-s.lage.f, ganzeZahl(s)));
  if (hier == streifen.end()) return false;
  const auto wort = [](const auto& t) { return !t.second; };  // a header reaches there, too
  const auto ende = std::find_if(hier, streifen.end(), wort);
  const auto anfang = std::find_if(std::reverse_iterator(hier), streifen.rend(), wort).base();
  if (ende - anfang == 1) return streifen.size() == 1;
  int schritt = INT_MAX;
  for (auto t = anfang + 1; t != ende; ++t) schritt = std::min(schritt, *t->second - *(t - 1)->second);
  return schritt > 0 && std::all_of(anfang, ende, [&](const auto& t) { return *t.second % schritt == 0; });
}

bool Seitenaufbau::Leser::istZahl(const Textstueck& s) const {
  const std::u32string_view text = _texte.zeichenVon(s.objekt);
  return text.find_first_of(U"0123456789") != text.npos && text.find_first_not_of(U"0123456789.,-+% ") == text.npos;
}

// Numbers that end below each other, close before the texts of the next column: "5760|x". Their units stay with them.
bool Seitenaufbau::Leser::hinterZahlenspalte(const Textstuecke& zeile, size_t bis) const {
  constexpr double GENAU = 0.06;  // font sizes
  constexpr std::ptrdiff_t ZEUGEN = 3;
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const double em = s.groesse;
  const bool marke = istKreuz(zuUtf16(getrimmt(_texte.von(s.objekt))));  // often the only one far and wide
  if (!istZahl(davor) || istZahl(s) || !ohneLeerzeichen(zeile, bis, SPIEL) || !(marke || anSpaltenkante(s, 2)) ||
      istPreis(_texte.von(davor.objekt) + " " + _texte.von(s.objekt)))
    return false;
  const auto andere = std::ranges::count_if(_eigene, [&](const Textstueck& t) {
    return std::fabs(t.kasten.rechts - davor.kasten.rechts) < GENAU * em &&
           std::fabs(t.lage.f - s.lage.f) > NAECHSTE * em && istZahl(t);
  });
  const auto kuerzer = std::ranges::any_of(_eigene, [&](const Textstueck& t) {
    return std::fabs(t.kasten.rechts - davor.kasten.rechts) < GENAU * em &&
           std::fabs(t.kasten.links - davor.kasten.links) > SPIEL * em && istZahl(t);
  });
  return andere >= ZEUGEN && kuerzer;
}

// Whether a number ends where those of other rows do, which stand far from what is on their left: a remark only
// happens to reach close to it.
bool Seitenaufbau::Leser::vorZahlenspalte(const Textstuecke& zeile, size_t bis) const {
  constexpr double GENAU = 0.06, UMKREIS = 12;  // font sizes
  constexpr size_t ZEUGEN = 3;
  const Textstueck& s = zeile[bis];
  const double em = s.groesse;
  if (!istZahl(s) || istZahl(zeile[bis - 1]) || !ohneLeerzeichen(zeile, bis, SPIEL)) return false;
  std::set<long> hoehen;
  for (const Textstueck& t : _eigene) {
    const double weg = std::fabs(t.lage.f - s.lage.f);
    if (std::fabs(t.kasten.rechts - s.kasten.rechts) > GENAU * em || weg < NAECHSTE * em || weg > UMKREIS * em ||
        !istZahl(t))
      continue;
    const bool allein = std::ranges::none_of(_eigene, [&](const Textstueck& u) {
      return std::fabs(u.lage.f - t.lage.f) < REIHE * em && u.kasten.links < t.kasten.links && u.index != t.index &&
             !u.leer() && t.kasten.links - u.kasten.rechts < FERN * em;
    });
    if (allein) hoehen.insert(std::lround(t.lage.f));
  }
  return hoehen.size() >= ZEUGEN;
}

// "12,50 €", "2,400.00 CR"
bool Seitenaufbau::Leser::mitEinheit(const Textstueck& davor, const Textstueck& s) const {
  return istZahl(davor) != istZahl(s) && s.kasten.links - davor.kasten.rechts < WORTLUECKE * s.groesse &&
         istPreis(_texte.von(davor.objekt) + " " + _texte.von(s.objekt));
}

// Some programs write each word by itself: the number in "Kugelhahn DN 15" and the sign of "12,50 €" are no cells.
bool Seitenaufbau::Leser::wieVorWorten(const Textstuecke& zeile, size_t bis) const {
  constexpr double GENAU = 0.02;  // font sizes
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  const std::optional<double> hier = _texte.abstand(davor, s);
  if (!hier || *hier > LEERE * s.groesse) return false;
  if (mitEinheit(davor, s)) return true;
  const auto worte = [&](size_t i) {
    return i > 0 && i < zeile.size() && hatBuchstaben(zeile[i - 1]) && hatBuchstaben(zeile[i]) &&
           std::fabs(_texte.abstand(zeile[i - 1], zeile[i]).value_or(1e9) - *hier) < GENAU * s.groesse;
  };
  return worte(bis - 1) || worte(bis + 1);
}

// Cells of a spreadsheet can stand as close as words. Numbers that end or begin below each other, row by row, are
// columns.
bool Seitenaufbau::Leser::zahlenspalten(const Textstuecke& zeile, size_t bis) const {
  constexpr int ZEUGEN = 3;
  const Textstueck &davor = zeile[bis - 1], &s = zeile[bis];
  if (davor.leer() || s.leer()) return false;  // a blank: letters that stand alone are everywhere
  const double em = s.groesse, l = davor.kasten.rechts, r = s.kasten.links, nah = KANTE * em;
  if (r - l < SPIEL * em || r - l > WORTLUECKE * em || (!istZahl(davor) && !istZahl(s)) ||
      _texte.nachLeerzeichen(s.objekt) || _texte.schliesstAn(davor, s) || wieVorWorten(zeile, bis))
    return false;
  const auto spalten = [&](const Hoehe& h) {
    bool links = false, rechts = false;
    for (const auto& [anfang, ende] : h.spannen) {
      links = links || std::fabs(ende - l) < nah;
      rechts = rechts || std::fabs(anfang - r) < nah || (anfang > l && std::fabs(ende - s.kasten.rechts) < nah);
    }
    return links && rechts;
  };
  const auto zweiteZeile = [&](const Hoehe& h) {  // of a cell in the column on the right
    return std::ranges::all_of(h.spannen, [&](const auto& spanne) { return spanne.first > r - nah; }) &&
           std::ranges::any_of(h.spannen, [&](const auto& spanne) { return spanne.first < r + nah; });
  };
  const auto hier = std::ranges::lower_bound(_hoehen, -s.lage.f - MITTE * em, {}, [](const Hoehe& h) { return -h.y; });
  int zeugen = 0;
  double y = s.lage.f;
  for (auto h = hier; h != _hoehen.end() && zeugen < ZEUGEN; ++h) {
    if (s.lage.f - h->y < NAECHSTE * em) continue;
    const bool zeuge = spalten(*h);
    if (y - h->y > FERNSTE * em || !(zeuge || zweiteZeile(*h))) break;
    y = h->y;
    zeugen += zeuge;
  }
  y = s.lage.f;
  for (auto h = hier; h != _hoehen.begin() && zeugen < ZEUGEN;) {
    --h;
    if (h->y - s.lage.f < NAECHSTE * em) continue;
    const bool zeuge = spalten(*h);
    if (h->y - y > FERNSTE * em || !(zeuge || zweiteZeile(*h))) break;
    y = h->y;
    zeugen += zeuge;
  }
  return zeugen == ZEUGEN;
}

void Seitenaufbau::Leser::zeilen() {
  std::vector<std::tuple<double, int, const Textstueck*>> nachHoehe;
  nachHoehe.reserve(_eigene.size());
  for (const Textstueck& s : _eigene) nachHoehe.emplace_back(-s.lage.f, s.index, &s);
  std::ranges::sort(nachHoehe);
  for (const auto& [hoehe, index, s] : nachHoehe) {
    if (_hoehen.empty() || _hoehen.back().y - s->lage.f > KANTE * s->groesse) _hoehen.push_back({s->lage.f, {}});
    _hoehen.back().spannen.emplace_back(s->kasten.links, s->kasten.rechts);
  }
  const auto dazu = [&](Textstuecke stuecke) {
    _texte.begleiterDazu(stuecke, _begleiter);
    Zeile z{.text = _texte.zeile(stuecke),
            .box = kasten(stuecke),
            .grundlinie = stuecke[0].lage.f,
            .luecken = _texte.hatSpalten(stuecke)};
    // TeX's large brackets hang from a line above their own, and the code of some is 0 or a blank.
    if (std::ranges::all_of(stuecke, [&](const Textstueck& s) { return _texte.stumm(s); })) z.text = "\x01";
    for (const Textstueck& s : stuecke) z.groesse = std::max(z.groesse, s.groesse);
    z.stuecke = std::move(stuecke);
    const double kante = KANTE * z.stuecke[0].groesse;
    z.gestreckt = gestreckt(z.stuecke);
    z.luecken = z.luecken && !z.gestreckt && !verdeckteWoerter(z.stuecke[0], z.box.links + kante, z.box.rechts - kante);
    if (!getrimmt(z.text).empty()) _a._zeilen.push_back(std::move(z));
  };
  std::vector<Textstuecke> alle = alleZeilen(_eigene, &_texte);
  volleZeilenMerken(alle);
  gestreckteVerbinden(alle);
  gedehnteVerbinden(alle);
  ueberVerdecktes(alle);
  std::vector<Textstuecke> geteilte;
  for (const Textstuecke& ganze : alle) {
    const bool gedehnt = ganze.size() > 1 && gestreckt(ganze);
    size_t von = 0;
    for (size_t i = 1; i < ganze.size(); ++i)
      if (teilt(ganze, von, i, gedehnt)) {
        geteilte.emplace_back(ganze.begin() + long(von), ganze.begin() + long(i));
        von = i;
      }
    geteilte.emplace_back(ganze.begin() + long(von), ganze.end());
  }
  volleZeilenMerken(geteilte);  // only now columns that stand close have lines of their own
  gestreckteVerbinden(geteilte);
  for (Textstuecke& z : geteilte) dazu(std::move(z));
  const auto sortieren = [&] {
    std::ranges::stable_sort(_a._zeilen, {},
                             [](const Zeile& z) { return std::pair(std::round(-10 * z.grundlinie), z.box.links); });
  };
  sortieren();
  ueberZeichen();
  obenBuendige();
  sortieren();
  traeger();
  listenzeichen();
  beischriften();
  int letztes = -1;
  for (const Textstuecke* stuecke : {&_eigene, &_begleiter})
    for (const Textstueck& s : *stuecke) letztes = std::max(letztes, s.index);
  _a._zeileVon.assign(size_t(letztes + 1), -1);
  for (size_t i = 0; i < _a._zeilen.size(); ++i) {
    for (const Textstueck& s : _a._zeilen[i].stuecke) _a._zeileVon[size_t(s.index)] = int(i);
    _wortlaute.emplace_back(_a._zeilen[i]);
    _a._zeilen[i].strasse = _wortlaute.back().strasse;
    _a._zeilen[i].ort = _wortlaute.back().ort;
    const PdfRechteck& r = _a._zeilen[i].box;
    _rechteste[1] = std::max(_rechteste[1], std::min(_rechteste[0], r.rechts));
    _rechteste[0] = std::max(_rechteste[0], r.rechts);
    _linkeste[1] = std::min(_linkeste[1], std::max(_linkeste[0], r.links));
    _linkeste[0] = std::min(_linkeste[0], r.links);
    if (r.links < _a._seite.links || r.rechts > _a._seite.rechts) continue;
    _links = std::min(_links, r.links);
    _rechts = std::max(_rechts, r.rechts);
  }
  angabenLesen();
  schreibfolgeLesen();
  reihen();
}

// Whether others right above or below begin where this text does, with the same white before them.
bool Seitenaufbau::Leser::spalteBeginnt(const Textstueck& s, double davor) const {
  const double em = s.groesse;
  auto h = std::ranges::lower_bound(_hoehen, -s.lage.f - FERNSTE * em, {}, [](const Hoehe& k) { return -k.y; });
  for (; h != _hoehen.end() && s.lage.f - h->y < FERNSTE * em; ++h) {
    if (std::fabs(h->y - s.lage.f) < NAECHSTE * em) continue;
    const auto beginnt = [&](const auto& spanne) { return std::fabs(spanne.first - s.kasten.links) < KANTE * em; };
    const auto darueber = [&](const auto& spanne) {
      return spanne.first < s.kasten.links - em && spanne.second > davor + em;
    };
    if (std::ranges::any_of(h->spannen, beginnt) && std::ranges::none_of(h->spannen, darueber)) return true;
  }
  return false;
}

void Seitenaufbau::Leser::volleZeilenMerken(const std::vector<Textstuecke>& zeilen) {
  constexpr std::ptrdiff_t WENIGSTE = 3;  // blanks and gaps
  _satzbreiten.clear();
  for (const Textstuecke& z : zeilen) {
    std::ptrdiff_t leere = std::ssize(z) - 1;
    for (const Textstueck& s : z) leere += std::ranges::count(_texte.zeichenVon(s.objekt), U' ');
    const PdfRechteck k = kasten(z);
    if (leere < WENIGSTE) continue;
    _satzbreiten.push_back({z.front().lage.f, k.links, k.rechts});
    // Browsers write the number of an entry into its first line: the others begin where its words do.
    if (z.size() > 1 && istListenzeichen(zuUtf32(getrimmt(_texte.von(z[0].objekt)))))
      _satzbreiten.push_back({z.front().lage.f, kasten({z.begin() + 1, z.end()}).links, k.rechts});
  }
  std::ranges::sort(_satzbreiten, std::greater(), &Satzbreite::y);
}

// Whether this line was stretched to the width of its paragraph: all of its gaps are as wide, and it begins and ends
// where a line next to it does. Those between cells differ.
bool Seitenaufbau::Leser::gestreckt(const Textstuecke& zeile) const {
  constexpr double GLEICHE = 0.15;  // font sizes: some programs round them to pixels
  const auto istZeichen = [&](size_t i) { return istListenzeichen(zuUtf32(getrimmt(_texte.von(zeile[i].objekt)))); };
  // The number of an entry stands before that. But sentences go on with "12. Mai" or a dash, too.
  if (zeile.size() > 2 && istZeichen(0) && !istZeichen(1) && gestreckt({zeile.begin() + 1, zeile.end()})) return true;
  const Textstueck& s = zeile.front();
  const double em = s.groesse;
  const PdfRechteck k = kasten(zeile);
  if (s.richtung != 0) return false;
  if (geschriebenAlsEine(zeile)) return true;
  auto b = std::ranges::lower_bound(_satzbreiten, s.lage.f + UEBERNAECHSTE * em, std::greater(), &Satzbreite::y);
  const auto gleichBreit = [&] {
    return std::fabs(b->y - s.lage.f) > NAECHSTE * em && std::fabs(b->links - k.links) < BUENDIG &&
           std::fabs(b->rechts - k.rechts) < std::max(BUENDIG, KANTE * em);
  };
  while (b != _satzbreiten.end() && b->y > s.lage.f - UEBERNAECHSTE * em && !gleichBreit()) ++b;
  if (b == _satzbreiten.end() || b->y <= s.lage.f - UEBERNAECHSTE * em) return false;
  const std::vector<double> luecken = _texte.wortluecken(zeile);
  if (luecken.empty()) return false;
  const auto [engste, weiteste] = std::ranges::minmax(luecken);
  const bool gleiche = luecken.size() > 1 && engste > ZEICHENLUECKE * em && weiteste - engste < GLEICHE * em;
  const auto getrennt = [&](const Textstueck& a, const Textstueck& b) { return !schreibtWeiter(a, b); };
  const bool einAbsatz = luecken.size() == 1 && einText(s, zeile.back()) == true &&  // as the file tells
                         std::ranges::adjacent_find(zeile, getrennt) == zeile.end();
  if (!gleiche && !einAbsatz && !lueckeImLauftext(zeile)) return false;
  const std::vector<std::string> worte = woerter(_texte.zeile(zeile));
  const auto zahlen = std::ranges::count_if(worte, [](const std::string& wort) {
    return std::ranges::none_of(zuUtf32(wort), [](char32_t c) { return istLetter({c}) && c > '9'; });
  });
  return 3 * zahlen <= std::ssize(worte) || zwischenSaetzen(zeile);
}

// The letters of these texts that stand above, in or below a box.
Spannen Seitenaufbau::Leser::buchstaben(const Textstuecke& texte, const PdfRechteck& k) const {
  Spannen aus;
  for (const Textstueck& t : texte)
    for (const auto& [von, bis] : _texte.spannen(t))
      if (bis > k.links && von < k.rechts) aus.emplace_back(von, bis);
  std::ranges::sort(aus);
  return aus;
}

// Those right above and below a line, by baseline.
std::vector<Spannen> Seitenaufbau::Leser::daneben(const Textstuecke& zeile) const {
  const Textstueck& s = zeile.front();
  std::map<long, Textstuecke> texte;
  for (const Textstueck& t : _eigene)
    if (const double weg = std::fabs(t.lage.f - s.lage.f);
        weg > NAECHSTE * s.groesse && weg < UEBERNAECHSTE * s.groesse)
      texte[std::lround(t.lage.f)].push_back(t);
  std::vector<Spannen> aus;
  for (const auto& [_, t] : texte)
    if (Spannen b = buchstaben(t, kasten(zeile)); !b.empty()) aus.push_back(std::move(b));
  return aus;
}

// Telephone numbers and dates make a line of numbers, too. But rows of a table have their white below each other, and
// next to this line one goes on across most of its gaps.
bool Seitenaufbau::Leser::zwischenSaetzen(const Textstuecke& zeile) const {
  constexpr double BEDECKT = 0.5;  // of a gap
  const double breite = ZEICHENLUECKE * zeile.front().groesse;
  const Spannen luecken = weisse(buchstaben(zeile, kasten(zeile)), breite);
  return !luecken.empty() && std::ranges::any_of(daneben(zeile), [&](const Spannen& nachbar) {
    const Spannen weiss = weisse(nachbar, breite);
    const auto bedeckt = std::ranges::count_if(luecken, [&](const auto& l) {
      double frei = std::max(0., nachbar.front().first - l.first) + std::max(0., l.second - nachbar.back().second);
      for (const auto& [von, bis] : weiss) frei += std::max(0., std::min(bis, l.second) - std::max(von, l.first));
      return frei < BEDECKT * (l.second - l.first);
    });
    return 2 * bedeckt > std::ssize(luecken);
  });
}

// In very narrow columns hardly a line has several gaps. But where a file tells its paragraphs, and writes this line
// with one blank in each gap, another line of the same text is as wide and has letters there.
bool Seitenaufbau::Leser::geschriebenAlsEine(const Textstuecke& zeile) const {
  const auto ort = _orte.find(zeile.front().index);
  if (ort == _orte.end() || ort->second.gemerkt || ort->second.geschlossen) return false;
  std::vector<std::pair<double, double>> luecken;
  double ende = zeile.front().kasten.rechts;
  int leere = 0;
  for (size_t i = 1; i < zeile.size(); ++i) {
    const Textstueck& s = zeile[i];
    if (!schreibtWeiter(zeile[i - 1], s)) return false;
    leere += s.leer();
    if (s.leer()) continue;
    if (s.kasten.links - ende > LEERE * s.groesse) {
      if (leere != 1) return false;  // people align columns with several
      luecken.emplace_back(ende, s.kasten.links);
    }
    ende = s.kasten.rechts;
    leere = 0;
  }
  if (luecken.empty()) return false;
  if (_geschriebene.empty()) {
    const Textstueck* davor = nullptr;
    for (const Textstueck& s : _eigene) {
      const auto hier = _orte.find(s.index);
      if (hier == _orte.end()) continue;
      std::vector<Textstuecke>& zeilen = _geschriebene[hier->second.absatz];
      if (zeilen.empty() || !davor || !schreibtWeiter(*davor, s) || std::fabs(davor->lage.f - s.lage.f) > DUENN)
        zeilen.emplace_back();
      zeilen.back().push_back(s);
      davor = &s;
    }
  }
  const PdfRechteck k = kasten(zeile);
  return std::ranges::any_of(_geschriebene[ort->second.absatz], [&](const Textstuecke& andere) {
    const PdfRechteck r = kasten(andere);
    const double weg = r.links - k.links;  // it can stand in the next column
    return andere.front().index != zeile.front().index && std::fabs(r.breite() - k.breite()) < BUENDIG &&
           std::ranges::any_of(luecken, [&](const auto& luecke) {
             return std::ranges::any_of(andere, [&](const Textstueck& t) {
               return !t.leer() && t.kasten.links - weg < luecke.second && t.kasten.rechts - weg > luecke.first;
             });
           });
  });
}

// A single wide gap has no other to be compared with. Running text next to it has words there; rows of a table have
// their white.
bool Seitenaufbau::Leser::lueckeImLauftext(const Textstuecke& zeile) const {
  const double em = zeile.front().groesse;
  const Spannen luecken = weisse(buchstaben(zeile, kasten(zeile)), WORTLUECKE * em);
  if (luecken.size() != 1) return false;
  const auto [von, bis] = luecken[0];
  for (const Objekttexte::Zeichen& c : _texte.zeichen(zeile))  // an amount, a date
    if (c.zeichen >= '0' && c.zeichen <= '9' && std::fabs(c.ursprung.x - bis) < KANTE * em) return false;
  bool laeuft = false;
  for (const Spannen& zeichen : daneben(zeile)) {
    const Spannen weiss = weisse(zeichen, WORTLUECKE * em);
    Spannen darin;  // in this gap
    std::ranges::copy_if(weiss, std::back_inserter(darin),
                         [&](const auto& w) { return w.first < bis && w.second > von; });
    const auto gedehnt = [&](const Spannen& alle) {
      const auto breite = [](const auto& w) { return w.second - w.first; };
      const auto [engste, weiteste] = std::ranges::minmax(alle, {}, breite);
      return alle.size() > 1 && breite(weiteste) - breite(engste) < KANTE * em;
    };
    if (!darin.empty() && !gedehnt(darin) && !gedehnt(weiss)) return false;
    laeuft = laeuft || (zeichen.front().first < von && zeichen.back().second > bis);
  }
  return laeuft;
}

// Their gaps can be so wide that each word stands alone.
void Seitenaufbau::Leser::gestreckteVerbinden(std::vector<Textstuecke>& zeilen) const {
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const Textstueck s = zeilen[i].front();
    Textstuecke ganze = zeilen[i];
    size_t bis = i;
    for (size_t k = i + 1;
         k < zeilen.size() && std::fabs(zeilen[k].front().lage.f - s.lage.f) < GLEICH * s.groesse &&
         einText(ganze.back(), zeilen[k].front()) != false && !zweiTexte(ganze.back(), zeilen[k].front());
         ++k) {
      if (bis > i && !schreibtWeiter(ganze.back(), zeilen[k].front())) break;
      ganze.insert(ganze.end(), zeilen[k].begin(), zeilen[k].end());
      if (!gestreckt(ganze)) continue;
      zeilen[i] = ganze;  // a part of it can end below another line by chance
      bis = k;
    }
    zeilen.erase(zeilen.begin() + long(i) + 1, zeilen.begin() + long(bis) + 1);
  }
}

// Justified lines of few words have wide gaps: those inside of their parts are as wide.
void Seitenaufbau::Leser::gedehnteVerbinden(std::vector<Textstuecke>& zeilen) const {
  constexpr double WEITESTE = 8;  // font sizes
  const auto text = [&](const Textstuecke& z) { return _texte.zeile(z); };
  const auto mitZiffern = [](const std::string& t) { return t.find_first_of("0123456789") != t.npos; };
  // Two words alone have no gap to compare. Above or below them a full line of the same column tells.
  const auto imBlocksatz = [&](size_t i) {
    constexpr size_t NAH = 40;  // pieces of lines
    const Textstueck& s = zeilen[i].front();
    const double em = s.groesse;
    if (mitZiffern(text(zeilen[i - 1])) || mitZiffern(text(zeilen[i]))) return false;
    const auto von = zeilen.begin() + long(i - std::min(i, NAH)),
               bis = zeilen.begin() + long(std::min(zeilen.size(), i + NAH));
    return std::any_of(von, bis, [&](const Textstuecke& voll) {
      const Textstueck& v = voll.front();
      const double weg = std::fabs(v.lage.f - s.lage.f);
      if (weg < NAECHSTE * em || weg > FERNSTE * em || std::fabs(v.groesse - em) > GLEICH * em) return false;
      const PdfRechteck k = kasten(voll);
      double links = 1e9, rechts = -1e9;
      for (auto z = von; z != bis; ++z)
        if (const PdfRechteck r = kasten(*z);
            std::fabs(z->front().lage.f - s.lage.f) < GLEICH * em && r.mitte().x > k.links && r.mitte().x < k.rechts) {
          links = std::min(links, r.links);
          rechts = std::max(rechts, r.rechts);
        }
      const std::string worte = getrimmt(text(voll));
      return std::fabs(links - k.links) < BUENDIG && std::fabs(rechts - k.rechts) < BUENDIG && !mitZiffern(worte) &&
             std::ranges::count(worte, ' ') > 1;
    });
  };
  const auto zusammen = [&](size_t i) {
    const Textstuecke &a = zeilen[i - 1], &b = zeilen[i];
    const Textstueck &s = a.front(), &t = b.front();
    const double em = s.groesse, luecke = t.kasten.links - kasten(a).rechts;
    if (const std::optional<bool> eins = einText(a.back(), t); eins && (!*eins || _orte.at(t.index).gemerkt))
      return *eins && std::fabs(s.lage.f - t.lage.f) < MITTE * em;
    if (s.richtung != 0 || t.richtung != 0 || luecke <= 0 || luecke > WEITESTE * em ||
        std::fabs(s.lage.f - t.lage.f) > GLEICH * em || std::fabs(t.groesse - em) > GLEICH * em)
      return false;
    if (spalteBeginnt(t, kasten(a).rechts) || zweiTexte(a.back(), t)) return false;
    std::vector<double> innen = _texte.wortluecken(a);
    std::ranges::copy(_texte.wortluecken(b), std::back_inserter(innen));
    return innen.empty() ? imBlocksatz(i)
                         : std::ranges::all_of(innen, [&](double l) { return std::fabs(l - luecke) < KANTE * em; });
  };
  for (size_t i = 1; i < zeilen.size();) {
    if (!zusammen(i)) {
      ++i;
      continue;
    }
    zeilen[i - 1].insert(zeilen[i - 1].end(), zeilen[i].begin(), zeilen[i].end());
    zeilen.erase(zeilen.begin() + long(i));
    i = std::max<size_t>(i, 2) - 1;
  }
}

// Whether the cover of a redacted word stands there, in the line of this text.
bool Seitenaufbau::Leser::verdeckteWoerter(const Textstueck& s, double von, double bis) const {
  constexpr double NIEDRIG = 0.5, HOCH = 2;  // font sizes: rules and backgrounds cover no words
  const double em = s.groesse, y = s.lage.f + MITTE * em;
  return std::ranges::any_of(_a._grafiken, [&](const Grafik& g) {
    const PdfRechteck& r = g.box;
    return g.dunkel && r.unten < y && r.oben > y && r.hoehe() > NIEDRIG * em && r.hoehe() < HOCH * em &&
           r.links > von && r.rechts < bis;
  });
}

// Texts on both sides of such a cover are one line.
void Seitenaufbau::Leser::ueberVerdecktes(std::vector<Textstuecke>& zeilen) const {
  constexpr double HOCH = 1.6;  // font sizes: what covers one line is no higher
  for (const Grafik& g : _a._grafiken) {
    if (!g.dunkel || g.box.hoehe() < KURZ || g.box.breite() < KURZ) continue;
    Textstuecke *links = nullptr, *rechts = nullptr;
    for (Textstuecke& z : zeilen) {
      if (z.empty()) continue;
      const double em = z[0].groesse, y = z[0].lage.f + MITTE * em;
      if (g.box.unten > y || g.box.oben < y || g.box.hoehe() > HOCH * em) continue;
      if (const double luecke = g.box.links - z.back().kasten.rechts; luecke > -SPIEL * em && luecke < em) links = &z;
      if (const double luecke = z[0].kasten.links - g.box.rechts; luecke > -SPIEL * em && luecke < em) rechts = &z;
    }
    if (!links || !rechts || links == rechts) continue;
    if (std::fabs((*links)[0].lage.f - (*rechts)[0].lage.f) > SPIEL * (*links)[0].groesse) continue;
    links->insert(links->end(), rechts->begin(), rechts->end());
    rechts->clear();
  }
  std::erase_if(zeilen, [](const Textstuecke& z) { return z.empty(); });
}

// Raised signs can fill the gap between two parts of a line.
void Seitenaufbau::Leser::ueberZeichen() {
  constexpr double HOECHSTES = 0.8, TIEFSTES = 0.5;  // font sizes from the line to its raised and lowered signs
  std::vector<Zeile>& z = _a._zeilen;
  for (size_t i = 0; i < z.size(); ++i) {
    const double em = z[i].groesse;
    double ende = z[i].box.rechts;
    for (size_t k = 0, nah = i; k < z.size(); ++k) {
      while (nah > 0 && z[nah - 1].grundlinie - z[i].grundlinie < HOECHSTES * em) --nah;
      bool weiter = false;
      for (size_t j = nah; j < z.size() && z[i].grundlinie - z[j].grundlinie < TIEFSTES * em && !weiter; ++j) {
        const double luecke = z[j].box.links - ende;
        if (z[j].groesse < KLEINER * em && z[j].groesse > WINZIG * em && std::fabs(luecke) < SPALTENLUECKE * em &&
            z[j].box.rechts > ende) {
          ende = z[j].box.rechts;
          weiter = true;
        } else if (j > i && ende > z[i].box.rechts && einText(z[i].stuecke.back(), z[j].stuecke.front()) != false &&
                   std::fabs(z[i].grundlinie - z[j].grundlinie) < SPIEL * em &&
                   std::fabs(z[j].groesse - em) < SPIEL * em && luecke > -KANTE * em &&
                   luecke < (istPreis(z[j].text) ? LEERE : WORTLUECKE) * em) {
          z[i].stuecke.insert(z[i].stuecke.end(), z[j].stuecke.begin(), z[j].stuecke.end());
          z[i].text = _texte.zeile(z[i].stuecke);
          if (getrimmt(z[i].text).empty()) z[i].text = "\x01";  // large brackets alone, as in zeilen()
          z[i].box = kasten(z[i].stuecke);
          ende = z[i].box.rechts;
          z.erase(z.begin() + long(j));
          weiter = true;
        }
      }
      if (!weiter) break;
    }
  }
}

// The names in a play, and cells in small letters, begin as high as the large ones beside them. So their baselines are
// higher, yet they are in one row: then they count as if they stood on one.
void Seitenaufbau::Leser::obenBuendige() {
  constexpr double WENIGER = 0.6, MEHR = 1.2;  // of the difference in size: by so much fonts differ in height
  constexpr int MEHRERE = 3;                   // rows: one alone is chance
  constexpr double GENAU = 0.3;                // points
  std::vector<Zeile>& zeilen = _a._zeilen;
  std::vector<std::pair<size_t, double>> kleine;  // with the way down to the baseline of their row
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const Zeile& z = zeilen[i];
    double luecke = 1e9, weg = 0;
    for (size_t k = i + 1; k < zeilen.size() && z.grundlinie - zeilen[k].grundlinie < NAECHSTE * z.groesse; ++k) {
      const Zeile& grosse = zeilen[k];
      const double hier = z.grundlinie - grosse.grundlinie, groesser = grosse.groesse - z.groesse;
      const double daneben = std::max(grosse.box.links - z.box.rechts, z.box.links - grosse.box.rechts);
      if (groesser < GLEICH * z.groesse || hier < WENIGER * groesser || hier > MEHR * groesser ||
          daneben < WORTLUECKE * z.groesse || daneben > luecke)
        continue;
      luecke = daneben;
      weg = hier;
    }
    if (weg > REIHE * z.groesse) kleine.emplace_back(i, weg);
  }
  // What goes on below another line of its text stands there for that.
  std::set<size_t> eigene;
  std::erase_if(kleine, [&](const auto& k) {
    constexpr double ZEILE = 1.35;  // font sizes from line to line
    const Zeile& z = zeilen[k.first];
    for (size_t i = k.first; i-- > 0 && zeilen[i].grundlinie - z.grundlinie < ZEILE * z.groesse;)
      if (zeilen[i].grundlinie - z.grundlinie > NAECHSTE * z.groesse && !eigene.contains(i) &&
          std::fabs(zeilen[i].groesse - z.groesse) < GLEICH * z.groesse &&
          std::fabs(zeilen[i].box.links - z.box.links) < KANTE * z.groesse)
        return true;
    eigene.insert(k.first);
    return false;
  });
  for (const auto& [i, weg] : kleine)
    if (std::ranges::count_if(kleine, [&](const auto& k) { return std::fabs(k.second - weg) < GENAU; }) >= MEHRERE)
      zeilen[i].grundlinie -= weg;
}

// A dash says that a cell is empty where its row has other cells, too, and what is above or below ends before the next
// one begins. Before and behind an entry of a list there is nothing, and words around it reach over both.
bool Seitenaufbau::Leser::leereZelle(size_t strich, size_t danach) const {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  const Zeile& z = zeilen[strich];
  const auto weitere = [&](const Zeile& dort) {
    return &dort != &z && &dort != &zeilen[danach] && std::fabs(dort.grundlinie - z.grundlinie) < REIHE * z.groesse;
  };
  if (!istStrich(z.text) || std::ranges::none_of(zeilen, weitere)) return false;
  for (const int schritt : {-1, 1})
    for (size_t k = strich + size_t(schritt); k < zeilen.size(); k += size_t(schritt)) {
      if (untereinander(zeilen[k].box, z.box) <= 0 || istStrich(zeilen[k].text)) continue;
      if (zeilen[k].box.rechts < zeilen[danach].box.links) return true;
      break;
    }
  return false;
}

static bool istHaken(const std::string& zeile) { return istAnkreuzzeichen(zuUtf32(getrimmt(zeile))); }

// Whether a drawn line or the file itself parts them. Text processors write a list as spreadsheets do two columns:
// there only ticks say something of their own.
bool Seitenaufbau::Leser::andereZelle(const Zeile& a, const Zeile& b) const {
  if (zellgrenze(a.stuecke.back(), b.stuecke[0])) return true;
  const auto ort = _orte.find(a.stuecke[0].index), nachbar = _orte.find(b.stuecke[0].index);
  if (ort == _orte.end() || nachbar == _orte.end()) return false;
  const Angabe &hier = ort->second, &dort = nachbar->second;
  if (hier.tabelle < 0 || hier.tabelle != dort.tabelle || hier.spalte == dort.spalte) return false;
  return !hier.geschlossen || istHaken(a.text) || std::ranges::any_of(_orte, [&](const auto& o) {
    const Angabe& k = o.second;
    return k.tabelle == hier.tabelle && k.reihe == hier.reihe && k.spalte != hier.spalte && k.spalte != dort.spalte;
  });
}

// Whether a tick or its empty box stands behind words that have no sign themselves: it is what a table says of them.
bool Seitenaufbau::Leser::angekreuzt(size_t zeichen) const {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  const Zeile& z = zeilen[zeichen];
  if (!istHaken(z.text)) return false;
  for (size_t k = zeichen; k-- > 0 && zeilen[k].grundlinie - z.grundlinie < REIHE * z.groesse;)
    if (zeilen[k].box.rechts < z.box.links) return !_mitZeichen[k];
  return false;
}

// They go where their entries go.
void Seitenaufbau::Leser::listenzeichen() {
  constexpr double HOEHER = 0.3;  // font sizes: small signs stand in the middle of their line
  std::vector<Zeile>& z = _a._zeilen;
  _mitZeichen.assign(z.size(), false);
  for (size_t i = 0; i + 1 < z.size(); ++i) {
    if (!istListenzeichen(zuUtf32(getrimmt(z[i].text)))) continue;
    for (size_t k = i + 1; k < z.size() && z[i].grundlinie - z[k].grundlinie < HOEHER * z[k].groesse; ++k) {
      const double weg = z[k].box.links - z[i].box.rechts;
      if (weg <= 0 || weg > EINZUG * z[k].groesse) continue;
      if (leereZelle(i, k)) break;
      z[i].eintrag = int(k);
      z[i].zelle = z[i].zelle || andereZelle(z[i], z[k]) || angekreuzt(i);
      const std::u32string zweites = zuUtf32(getrimmt(z[k].text));
      z[k].zelle = zweites.size() == 1 && istListenzeichen(zweites);  // two boxes before a text: one of them is ticked
      _mitZeichen[k] = true;
      break;
    }
  }
  gemalteListenzeichen();
}

// Browsers draw the dots before the entries of a list.
void Seitenaufbau::Leser::gemalteListenzeichen() {
  constexpr double KLEINSTES = 0.1, GROESSTES = 0.6, HOCH = 0.8;  // font sizes
  constexpr double RUND = 1.5;                                    // times wider than high, or higher
  constexpr size_t MEISTE = 1000;                                 // things on a page: a drawing has more
  if (_a._grafiken.size() > MEISTE) return;
  for (Grafik& g : _a._grafiken) {
    const double breit = g.box.breite(), hoch = g.box.hoehe();
    if (breit > RUND * hoch || hoch > RUND * breit) continue;
    const auto neben = [&](const Zeile& z) {
      const double em = z.groesse, weg = z.box.links - g.box.rechts, y = g.box.mitte().y - z.grundlinie;
      return hoch > KLEINSTES * em && hoch < GROESSTES * em && weg > 0 && weg < EINZUG * em && y > 0 && y < HOCH * em;
    };
    const auto naeher = [&](const Zeile& a, const Zeile& b) {
      return std::pair(!neben(a), a.box.links) < std::pair(!neben(b), b.box.links);
    };
    const auto eintrag = std::ranges::min_element(_a._zeilen, naeher);
    if (eintrag == _a._zeilen.end() || !neben(*eintrag)) continue;
    g.eintrag = int(eintrag - _a._zeilen.begin());
    _mitZeichen[size_t(g.eintrag)] = true;
  }
}

// Words in the margin stand alone above and below, but beside a line of the text.
void Seitenaufbau::Leser::beischriften() {
  constexpr double UMKREIS = 5, NAH = 4;  // font sizes
  std::vector<Zeile>& zeilen = _a._zeilen;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    Zeile& z = zeilen[i];
    if (z.traeger >= 0 || z.eintrag >= 0) continue;
    int beste = -1;
    double weg = NAH * z.groesse;
    bool allein = true;
    for (const int schritt : {-1, 1})
      for (size_t k = i + size_t(schritt); k < zeilen.size() && allein; k += size_t(schritt)) {
        const Zeile& andere = zeilen[k];
        const double hoehe = std::fabs(andere.grundlinie - z.grundlinie);
        if (hoehe > UMKREIS * z.groesse) break;
        if (andere.traeger == int(i)) continue;
        if (untereinander(andere.box, z.box) > 0) allein = false;
        const double luecke = std::max(andere.box.links - z.box.rechts, z.box.links - andere.box.rechts);
        if (andere.traeger >= 0 || hoehe > REIHE * z.groesse || luecke >= weg) continue;
        beste = int(k);
        weg = luecke;
      }
    if (allein) z.eintrag = beste;
  }
}

void Seitenaufbau::Leser::traeger() {
  constexpr double FERN = 1.2, HOECHSTES = 0.6;  // font sizes between the baselines, and between the middles
  std::vector<Zeile>& z = _a._zeilen;
  std::vector<size_t> folge(z.size());
  std::iota(folge.begin(), folge.end(), 0);
  std::ranges::sort(folge, {}, [&](size_t i) { return z[i].box.links; });
  std::vector<PdfRechteck> mitZeichen;
  for (const Zeile& zeile : z) mitZeichen.push_back(zeile.box);
  // "Signature" stands below its line in small letters.
  const auto zumBeschreiben = [](const Zeile& zeile) {
    return zeile.text.find_first_not_of("_ ") == std::string::npos;
  };
  for (const size_t i : folge)
    for (const int schritt : {-1, 1})
      for (size_t k = i + size_t(schritt); k < z.size() && z[i].traeger < 0; k += size_t(schritt)) {
        const double em = z[k].groesse;
        if (std::fabs(z[k].grundlinie - z[i].grundlinie) > FERN * std::max(z[i].groesse, em)) break;
        if (zumBeschreiben(z[k])) continue;
        const bool hochTief = z[i].groesse < KLEINER * em && z[i].groesse > WINZIG * em &&
                              mitZeichen[k].erweitert(WINZIG * em + z[i].box.breite() / 2).enthaelt(z[i].box.mitte());
        const bool akzent = z[i].box.breite() < em && z[k].box.erweitert(SPIEL * em).enthaelt(z[i].box.mitte());
        if (!(hochTief || akzent) || einText(z[i].stuecke[0], z[k].stuecke[0]) == false ||
            z[i].box.breite() > z[k].box.breite() ||
            std::fabs(z[i].box.mitte().y - z[k].box.mitte().y) > HOECHSTES * em)
          continue;
        z[i].traeger = int(k);
        mitZeichen[k].rechts = std::max(mitZeichen[k].rechts, z[i].box.rechts);
      }
  for (size_t i = 0; i < z.size(); ++i) z[i].box.rechts = mitZeichen[i].rechts;
}

// ---------------------------------------------------------------- rules and pictures

void Seitenaufbau::Leser::grafiken(FPDF_PAGE seite, const Textstuecke& alle, const Zeilensystem& system,
                                   const std::unordered_set<FPDF_PAGEOBJECT>& versteckt) {
  const Malteile teile(seite, alle, system, _texte.mitFormen());
  for (const auto& [o, i, system] : teile.alle) {
    const int art = FPDFPageObj_GetType(o);
    float l = 0, u = 0, r = 0, h = 0;
    if (art == FPDF_PAGEOBJ_TEXT || versteckt.contains(o) || !FPDFPageObj_GetBounds(o, &l, &u, &r, &h)) continue;
    PdfRechteck sichtbar{l, u, r, h};
    if (art == FPDF_PAGEOBJ_IMAGE)  // newsletters cut photos to size: what is cut off lies behind the words around them
      if (const PdfRechteck rest = gemeinsam(sichtbar, rahmenVon(o)); !rest.leer()) sichtbar = rest;
    const PdfRechteck box = system.hin.rahmen(sichtbar);
    if (!std::isfinite(box.links + box.unten + box.rechts + box.oben)) continue;
    constexpr int RAHMEN = 6;            // segments
    constexpr unsigned DUNKEL = 3 * 80;  // red, green and blue
    Grafik& g = _a._grafiken.emplace_back(Grafik{.index = i, .box = box, .imWeg = art != FPDF_PAGEOBJ_PATH});
    g.bild = art == FPDF_PAGEOBJ_IMAGE;
    g.formular = art == FPDF_PAGEOBJ_FORM;
    g.gerade = art == FPDF_PAGEOBJ_PATH && !_texte.schattenbilder().contains(i) && pfad(o, g, system);
    g.gitter = g.gerade && g.rundung <= 0 && FPDFPath_CountSegments(o) > RAHMEN;
    int fuellung = 0, strich = 0;
    std::array<unsigned, 4> farbe{};
    g.dunkel = g.gerade && FPDFPath_GetDrawMode(o, &fuellung, &strich) && fuellung &&
               FPDFPageObj_GetFillColor(o, &farbe[0], &farbe[1], &farbe[2], &farbe[3]) && farbe[3] == 255 &&
               farbe[0] + farbe[1] + farbe[2] < DUNKEL;
  }
  std::ranges::sort(_a._striche, {}, &Kante::ort);
  std::ranges::sort(_a._waagrechte, {}, &Kante::ort);
}

// Notes its straight edges; answers whether it has no others, but for round corners.
bool Seitenaufbau::Leser::pfad(FPDF_PAGEOBJECT o, Grafik& g, const Zeilensystem& system) {
  constexpr double RUNDUNG = 20;  // points: no corner of a frame is larger
  const PdfRechteck& box = g.box;
  int fuellung = 0, strich = 0;
  FPDFPath_GetDrawMode(o, &fuellung, &strich);
  if (!fuellung && !strich) return false;
  const auto kante = [&](PdfPunkt a, PdfPunkt b) {
    const bool senkrecht = std::fabs(a.x - b.x) < 1, waagrecht = std::fabs(a.y - b.y) < 1;
    if (senkrecht && std::fabs(a.y - b.y) > KURZ) {
      _a._senkrechte.push_back({(a.x + b.x) / 2, std::min(a.y, b.y), std::max(a.y, b.y)});
      if (strich || box.breite() < DUENN) _a._striche.push_back(_a._senkrechte.back());
    }
    if (waagrecht && std::fabs(a.x - b.x) > KURZ)
      _a._waagrechte.push_back({(a.y + b.y) / 2, std::min(a.x, b.x), std::max(a.x, b.x)});
    return senkrecht || waagrecht;
  };
  if (box.breite() < DUENN || box.hoehe() < DUENN) {
    const PdfPunkt m = box.mitte();
    return box.breite() < box.hoehe() ? kante({m.x, box.unten}, {m.x, box.oben})
                                      : kante({box.links, m.y}, {box.rechts, m.y});
  }
  const double ecke = std::min({RUNDUNG, box.hoehe() / 2, box.breite() / 4}) + 1;
  const auto gerundet = [&](PdfPunkt p) {
    const double hoch = p.y - box.unten;
    if (hoch < ecke) g.rundung = std::max(g.rundung, hoch);
    return std::min(p.x - box.links, box.rechts - p.x) < ecke && std::min(hoch, box.oben - p.y) < ecke;
  };
  const PdfMatrix matrix = matrixVon(o).dann(system.hin);
  bool gerade = true;
  double tiefster = box.oben;
  PdfPunkt anfang, davor;
  for (int k = 0, teile = std::min(2000, FPDFPath_CountSegments(o)); k < teile; ++k) {
    const FPDF_PATHSEGMENT s = FPDFPath_GetPathSegment(o, k);
    float x = 0, y = 0;
    FPDFPathSegment_GetPoint(s, &x, &y);
    const PdfPunkt hier = matrix.punkt(x, y);
    tiefster = std::min(tiefster, hier.y);
    const int art = FPDFPathSegment_GetType(s);
    if (art == FPDF_SEGMENT_MOVETO) anfang = hier;
    if (art == FPDF_SEGMENT_LINETO) gerade = kante(davor, hier) && gerade;
    if (art == FPDF_SEGMENT_BEZIERTO) gerade = gerundet(hier) && gerade;
    if (FPDFPathSegment_GetClose(s)) gerade = kante(hier, anfang) && gerade;
    davor = hier;
  }
  g.strich = std::max(0.0, tiefster - box.unten);
  return gerade;
}

void Seitenaufbau::Leser::kaesten() {
  constexpr double HOCH = 4, BREIT = 0.8;  // font sizes; of the page: a frame around all of it parts nothing
  constexpr double BILDHOEHE = 40;         // points
  constexpr int WENIGSTE = 3;              // lines
  constexpr size_t MEISTE = 1000;
  std::vector<int> rahmen;
  for (size_t i = 0; i < _a._grafiken.size(); ++i)
    if (const Grafik& g = _a._grafiken[i]; g.gerade && !g.gitter && g.box.breite() < BREIT * _a._seite.breite() &&
                                           std::min(g.box.breite(), g.box.hoehe()) > DUENN)
      rahmen.push_back(int(i));
  if (rahmen.size() > MEISTE) return;  // a drawing
  std::map<int, int> zeilen;
  for (Zeile& z : _a._zeilen) {
    for (const int i : rahmen) {
      const PdfRechteck& r = _a._grafiken[size_t(i)].box;
      if (r.hoehe() > HOCH * z.groesse && r.enthaelt(z.box.mitte()) && r.breite() > z.box.breite() - z.groesse &&
          (z.kasten < 0 || r.flaeche() < _a._grafiken[size_t(z.kasten)].box.flaeche()))
        z.kasten = i;
    }
    ++zeilen[z.kasten];
  }
  for (Zeile& z : _a._zeilen)
    if (zeilen[z.kasten] < WENIGSTE) z.kasten = -1;
  std::vector<int> bilder;
  for (size_t i = 0; i < _a._grafiken.size(); ++i)
    if (const Grafik& g = _a._grafiken[i]; (g.imWeg || (g.gerade && !g.gitter)) && g.box.hoehe() > BILDHOEHE &&
                                           g.box.breite() > DUENN && g.box.breite() < BREIT * _a._seite.breite())
      bilder.push_back(int(i));
  if (bilder.size() > MEISTE) return;
  for (const int i : bilder) unterBild(i, bilder);
}

// What stands below the picture of a product is as good as framed with it: a name, a few lines, a price.
void Seitenaufbau::Leser::unterBild(int bild, const std::vector<int>& bilder) {
  constexpr double ABSTAND = 3;  // font sizes, from the picture and from line to line
  constexpr size_t WENIGSTE = 2, MEISTE = 8;
  const PdfRechteck& b = _a._grafiken[size_t(bild)].box;
  double steg = 1e9;  // half of the white between it and the pictures in its row, over which its texts may reach
  std::vector<PdfRechteck> daneben;
  for (const int i : bilder)
    if (const PdfRechteck& r = _a._grafiken[size_t(i)].box;
        std::fabs(r.oben - b.oben) < DUENN && std::fabs(r.unten - b.unten) < DUENN && untereinander(r, b) < 0) {
      steg = std::min(steg, -untereinander(r, b) / 2);
      daneben.push_back(r);
    }
  const bool inReihe = steg < b.breite();
  if (!inReihe) steg = 0;
  const PdfRechteck platz{b.links - steg, b.unten, b.rechts + steg, b.oben};
  std::vector<Zeile*> gruppe;
  double unten = b.unten;
  for (Zeile& z : _a._zeilen) {
    const double em = z.groesse;
    if (z.box.mitte().y > b.unten || untereinander(z.box, platz) <= 0) continue;
    if (unten - z.box.oben > ABSTAND * em) break;
    if (z.kasten >= 0 || z.box.links < platz.links - em || z.box.rechts > platz.rechts + em) {
      const bool unterAnderem =
          std::ranges::any_of(daneben, [&](const PdfRechteck& r) { return untereinander(r, z.box) > 0; });
      if (unterAnderem && untereinander(b, z.box) <= 0) continue;
      if (inReihe && (z.kasten >= 0 || unterAnderem)) break;  // what follows the row
      return;
    }
    gruppe.push_back(&z);
    unten = std::min(unten, z.box.unten);
  }
  if (gruppe.size() < WENIGSTE || gruppe.size() > MEISTE) return;
  const bool tabelle = std::ranges::any_of(_a._waagrechte, [&](const Kante& k) {
    return k.ort < b.unten - DUENN && k.ort > unten - DUENN && (k.von < b.links - DUENN || k.bis > b.rechts + DUENN) &&
           k.von < b.rechts && k.bis > b.links;
  });
  for (Zeile* z : gruppe)
    if (!tabelle) z->kasten = bild;
}

// The names of products, those on one baseline together: what stands right below such a line, and begins where it does,
// is smaller or not as bold.
std::vector<std::vector<int>> Seitenaufbau::Leser::namensreihen() const {
  constexpr double ENG = 2;        // font sizes
  constexpr size_t MEISTE = 1000;  // lines: a plan
  const std::vector<Zeile>& zeilen = _a._zeilen;
  if (zeilen.size() > MEISTE) return {};
  const auto darunter = [&](const Zeile& oben, const Zeile& z) {
    return z.traeger < 0 && oben.grundlinie - z.grundlinie > NAECHSTE * z.groesse &&
           std::fabs(z.box.links - oben.box.links) < std::max(BUENDIG, KANTE * oben.groesse);
  };
  const auto fett = [&](const Zeile& z) { return durchweg(z, &SchriftStil::fett); };
  const auto wie = [&](const Zeile& a, const Zeile& b) {
    return std::fabs(a.groesse - b.groesse) <= GLEICH * a.groesse && fett(a) == fett(b);
  };
  const auto istName = [&](size_t i) {
    const Zeile& z = zeilen[i];
    for (size_t k = i; k-- > 0 && zeilen[k].grundlinie - z.grundlinie < ENG * z.groesse;)
      if (darunter(zeilen[k], z) && wie(zeilen[k], z)) return false;  // it goes on here
    double y = z.grundlinie;
    for (size_t k = i + 1; k < zeilen.size() && y - zeilen[k].grundlinie < ENG * z.groesse; ++k) {
      const Zeile& u = zeilen[k];
      if (!darunter(z, u)) continue;
      if (!wie(z, u)) return z.groesse > (1 + GLEICH) * u.groesse || (fett(z) && !fett(u));
      y = u.grundlinie;
    }
    return false;
  };
  std::vector<std::vector<int>> aus;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const Zeile& z = zeilen[i];
    const bool imRahmen = z.kasten >= 0 && _a._grafiken[size_t(z.kasten)].box.enthaelt(z.box.mitte());
    if (z.traeger >= 0 || imRahmen || !istName(i)) continue;
    if (aus.empty() || zeilen[size_t(aus.back()[0])].grundlinie - z.grundlinie > REIHE * z.groesse) aus.emplace_back();
    aus.back().push_back(int(i));
  }
  std::erase_if(aus, [](const auto& reihe) { return reihe.size() < 2; });
  return aus;
}

// Products stand side by side, each below its name, with a text and a price. From one row of names to the next all is
// one row, but their lines form none: each product has its own.
void Seitenaufbau::Leser::waren() {
  if (!_a._reihen.empty()) return;
  const std::vector<std::vector<int>> namen = namensreihen();
  const auto gleicheKanten = [&](const std::vector<int>& a, const std::vector<int>& b) {
    return std::ranges::count_if(a, [&](int i) {
      return std::ranges::any_of(b, [&](int k) {
        const Zeile &oben = _a._zeilen[size_t(i)], &unten = _a._zeilen[size_t(k)];
        return std::fabs(oben.box.links - unten.box.links) < std::max(BUENDIG, KANTE * oben.groesse);
      });
    });
  };
  for (size_t r = 0; r < namen.size(); ++r)
    if (std::ranges::count_if(namen, [&](const auto& n) { return gleicheKanten(n, namen[r]) > 1; }) > 1)
      warenreihe(namen[r], r + 1 < namen.size() ? &namen[r + 1] : nullptr);
  for (Zeile& z : _a._zeilen)  // the last word of one product can stand close to the next one
    if (z.eintrag >= 0 && _a._zeilen[size_t(z.eintrag)].ware != z.ware) z.eintrag = -1;
}

// In tables a column holds one kind of thing: there no texts and prices stand below each other.
void Seitenaufbau::Leser::warenreihe(const std::vector<int>& namen, const std::vector<int>* naechste) {
  constexpr double WEISS = 1.2;  // font sizes between the lines of a product
  constexpr size_t MEISTE = 10;  // lines of its text
  std::vector<Zeile>& zeilen = _a._zeilen;
  struct Ware {
    double links = 0, unten = 0;
    size_t texte = 0, preise = 0;
    std::vector<int> zeilen{};
  };
  std::vector<Ware> waren;
  for (const int i : namen)
    waren.push_back({.links = zeilen[size_t(i)].box.links, .unten = zeilen[size_t(i)].box.unten, .zeilen = {i}});
  std::ranges::sort(waren, {}, &Ware::links);
  const int ende = naechste ? naechste->front() : int(zeilen.size());
  for (int k = namen.back() + 1; k < ende; ++k) {
    const Zeile& z = zeilen[size_t(k)];
    if (z.traeger >= 0) continue;
    const auto danach = std::ranges::upper_bound(waren, z.box.links + z.groesse, {}, &Ware::links);
    const bool darueber = danach != waren.end() && z.box.rechts > danach->links + z.groesse;
    if (danach == waren.begin() || darueber || std::prev(danach)->unten - z.box.oben > WEISS * z.groesse) {
      if (!naechste) break;  // what follows the catalogue
      return;
    }
    Ware& ware = *std::prev(danach);
    ware.unten = z.box.unten;
    ++(std::get<Wortart>(sorte(z)) == Wortart::betrag ? ware.preise : ware.texte);
    ware.zeilen.push_back(k);
  }
  const auto vollstaendig = [](const Ware& w) { return w.preise == 1 && w.texte > 0 && w.texte < MEISTE; };
  if (2 * std::ranges::count_if(waren, vollstaendig) <= std::ssize(waren)) return;
  for (const Ware& w : waren)
    for (const int i : w.zeilen) {
      zeilen[size_t(i)].ware = waren[0].zeilen[0] + int(&w - waren.data());
      zeilen[size_t(i)].warenreihe = namen[0];
    }
}

// ---------------------------------------------------------------- the room beside lines

// Small ads have rules between them that are as long as their column is wide. The next column has its own.
std::optional<double> Seitenaufbau::Leser::spaltenlinie(const Zeile& z) const {
  constexpr double NAH = 2, KUERZESTE = 8, STEG = 3;  // font sizes
  const double em = z.groesse;
  auto k = std::ranges::lower_bound(_a._waagrechte, z.grundlinie - NAH * em, {}, &Kante::ort);
  for (; k != _a._waagrechte.end() && k->ort <= z.grundlinie + NAH * em; ++k) {
    const double lang = k->bis - k->von;
    if (std::fabs(k->von - z.box.links) > BUENDIG || k->bis < z.box.rechts - BUENDIG || lang < KUERZESTE * em) continue;
    const auto daneben = [&](const Kante& a) {
      return a.von > k->bis && a.von < k->bis + STEG * em && std::fabs(a.bis - a.von - lang) < BUENDIG;
    };
    if (std::ranges::any_of(_a._waagrechte, daneben)) return k->bis;
  }
  return {};
}

void Seitenaufbau::Leser::raum(const std::vector<std::pair<PdfRechteck, double>>& fremde) {
  const PdfRechteck& seite = _a._seite;
  // The margin on the right is as wide as that on the left, unless texts reach into it.
  constexpr double HOECHSTER = 3, WASSERZEICHEN = 2;  // font sizes from a line to one beside it, and of no neighbour
  constexpr double RAHMEN = 0.8;                      // of the page: what is wider holds all of it
  const double steg = std::clamp(_links - seite.links, 0.0, SEITENRAND * seite.breite());
  const double rechterRand = std::clamp(_rechts, seite.rechts - steg, seite.rechts);
  std::vector<PdfRechteck> bilder, flaechen;  // among the thousands of strokes of a plan
  for (const Grafik& g : _a._grafiken) {
    if (g.imWeg) bilder.push_back(g.box);
    if (g.gerade && std::min(g.box.breite(), g.box.hoehe()) >= DUENN) flaechen.push_back(g.box);
  }
  std::vector<Zeile>& zeilen = _a._zeilen;
  // Web pages and mails stand in the cells of one large table, with further tables in these.
  const auto gleicheZelle = [&](size_t a, size_t b) {
    if (_zeilenorte.empty() || _zeilenorte[a].gemerkt || _zeilenorte[b].gemerkt) return false;
    return _zeilenorte[a].tabelle == _zeilenorte[b].tabelle && _zeilenorte[a].spalte == _zeilenorte[b].spalte;
  };
  // The colour behind some words of a line is no frame around it: it is no wider, or words stand before or behind it.
  const auto hinterWoertern = [&](const Zeile& z, const Kante& k) {
    constexpr double HOCH = 1.6, WORT = 0.5, UEBERSTAND = 0.3, GENAU = 0.1;  // font sizes
    const double em = z.groesse;
    if (k.bis - k.von > HOCH * em + 2) return false;  // most edges are longer
    return std::ranges::any_of(flaechen, [&](const PdfRechteck& r) {
      if (r.hoehe() > HOCH * em || std::fabs(r.unten - k.von) > 1 || std::fabs(r.oben - k.bis) > 1 ||
          std::min(std::fabs(r.links - k.ort), std::fabs(r.rechts - k.ort)) > 1)
        return false;
      const double links = (r.links - z.box.links) / em, rechts = (z.box.rechts - r.rechts) / em;
      return std::min(links, rechts) > (std::max(links, rechts) > WORT ? -UEBERSTAND : -GENAU);
    });
  };
  for (size_t i = 0; i < zeilen.size(); ++i) {
    Zeile& z = zeilen[i];
    const double em = z.groesse;
    const double y = z.grundlinie + MITTE * em;
    double davor = -1e9, danach = 1e9;  // the upright edges around it
    for (const Kante& k : _a._senkrechte) {
      if (k.von >= y || k.bis <= y) continue;
      const bool rechts = k.ort > z.box.rechts - KANTE * em && k.ort < danach;
      const bool links = k.ort < z.box.links + KANTE * em && k.ort > davor;
      if ((!rechts && !links) || hinterWoertern(z, k)) continue;
      if (rechts) danach = k.ort;
      if (links) davor = k.ort;
    }
    // A cell keeps as much white on one side as on the other. What is wider is left over beside the large letters of a
    // poster.
    const auto frei = [em](double gegenueber) {
      return TINTE * em + (gegenueber > std::max(em, POLSTER)
                               ? VOR_BILD * em
                               : std::max(VOR_LINIE * em, std::min(gegenueber, POLSTER)));
    };
    // In a frame the margin of the page does not count.
    const bool gerahmt =
        davor > seite.links - 1 && danach < seite.rechts + 1 && danach - davor < RAHMEN * seite.breite();
    z.links = gerahmt ? davor : std::min({_links, seite.links + SEITENRAND * seite.breite(), z.box.links});
    z.rechts = std::max(rechterRand, z.box.rechts);
    const auto hindernis = [&](const PdfRechteck& r, double abstand) {
      if (r.links > z.box.rechts - KANTE * em) z.rechts = std::min(z.rechts, r.links - abstand);
      if (r.rechts < z.box.links + KANTE * em) z.links = std::max(z.links, r.rechts + abstand);
    };
    const auto neben = [&](const PdfRechteck& r) { return nebeneinander(r, z.box) > REIHE * std::min(em, r.hoehe()); };
    for (const int schritt : {-1, 1})
      for (size_t k = i + size_t(schritt); k < zeilen.size(); k += size_t(schritt)) {
        if (std::fabs(zeilen[k].grundlinie - z.grundlinie) > HOECHSTER * em) break;
        const bool andereZeile = std::fabs(zeilen[k].grundlinie - z.grundlinie) > NAECHSTE * em;
        if (zeilen[k].traeger != int(i) && neben(zeilen[k].box) &&
            (!andereZeile || nebeneinander(zeilen[k].box, z.box) > UEBERLAPPT * em))
          hindernis(zeilen[k].box, VOR_TEXT * em);
      }
    if (z.reihe)  // the next cell begins there, however high its text stands
      for (const int k : _a._reihen.at(z.reihe))
        if (zeilen[size_t(k)].verbund != z.verbund && !gleicheZelle(i, size_t(k)))
          hindernis(zeilen[size_t(k)].box, VOR_TEXT * em);
    for (const auto& [r, groesse] : fremde)
      if (groesse < WASSERZEICHEN * em && neben(r)) hindernis(r, VOR_TEXT * em);
    constexpr double VERSALHOEHE = 0.72;  // font sizes: above its letters a line is free
    const PdfRechteck letter{z.box.links, z.box.unten, z.box.rechts,
                             std::min(z.box.oben, z.grundlinie + VERSALHOEHE * em)};
    for (const PdfRechteck& b : bilder)
      if (nebeneinander(b, letter) > REIHE * std::min(em, b.hoehe())) hindernis(b, VOR_BILD * em);
    if (const auto ende = spaltenlinie(z)) z.rechts = std::min(z.rechts, *ende);
    z.rechts = std::min(z.rechts, danach - frei(z.box.links - davor));
    z.links = std::max(z.links, davor + frei(danach - z.box.rechts));
    if (z.seitenspalte >= 0) {
      const auto& [links, rechts] = _seitenspalten[size_t(z.seitenspalte)];
      z.links = std::max(z.links, links);
      z.rechts = std::min(z.rechts, rechts + TINTE * em);
    }
    z.links = std::min(z.links, z.box.links);
    z.rechts = std::max(z.rechts, z.box.rechts);
  }
}

// ---------------------------------------------------------------- columns

// The lines that stand directly below this one.
std::vector<int> Seitenaufbau::Leser::naechste(int zeile) const {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  const Zeile& z = zeilen[size_t(zeile)];
  constexpr double LUECKE = 6, GLEICHE_REIHE = 0.6, DARUNTER = 0.25;  // font sizes, the last of their common width
  std::vector<int> aus;
  double grenze = 0;
  for (size_t k = size_t(zeile) + 1; k < zeilen.size(); ++k) {
    const Zeile& u = zeilen[k];
    if (z.grundlinie - u.grundlinie > LUECKE * z.groesse || (!aus.empty() && u.grundlinie < grenze)) break;
    const double em = std::min(z.groesse, u.groesse);
    if (u.traeger >= 0 || z.grundlinie - u.grundlinie < NAECHSTE * em || untereinander(z.box, u.box) < DARUNTER * em)
      continue;
    if (aus.empty()) grenze = u.grundlinie - GLEICHE_REIHE * u.groesse;
    aus.push_back(int(k));
  }
  return aus;
}

// In lists of books the first line of an entry reaches out to the left, and no sign tells. But that line is full, entry
// by entry. Those above the indented first line of a paragraph are short.
void Seitenaufbau::Leser::haengendeFinden() {
  constexpr double ENG = 1.6;  // font sizes from line to line
  constexpr size_t WENIGSTE = 2;
  struct Einzug {
    double links = 0, weite = 0;
    int erste = 0;  // the uppermost line that reaches out
    std::vector<int> zeilen{};
    size_t kurze = 0;  // lines above that had room for the next word
  };
  const std::vector<Zeile>& zeilen = _a._zeilen;
  std::vector<Einzug> alle;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const Zeile& a = zeilen[i];
    if (a.traeger >= 0 || a.verbund != 0 || wortlaut(a).vonRechts || !wortlaut(a).text) continue;
    const std::vector<int> unten = naechste(int(i));
    if (unten.empty() || _mitZeichen[size_t(unten[0])]) continue;
    const Zeile& b = zeilen[size_t(unten[0])];
    const double em = a.groesse, weite = b.box.links - a.box.links;
    const auto gleichGross = [&](const Zeile& z) { return std::fabs(z.groesse - em) < GLEICH * em; };
    if (weite < OHNE_EINZUG * em || weite > EINZUG * em || a.grundlinie - b.grundlinie > ENG * em || !gleichGross(b))
      continue;
    double rand = a.box.rechts;
    for (const Zeile& z : zeilen)
      if (gleichGross(z) &&
          std::min(std::fabs(z.box.links - a.box.links), std::fabs(z.box.links - b.box.links)) < BUENDIG)
        rand = std::max(rand, z.box.rechts);
    auto ort = std::ranges::find_if(alle, [&](const Einzug& e) {
      return std::fabs(e.links - a.box.links) < BUENDIG && std::fabs(e.weite - weite) < BUENDIG;
    });
    if (ort == alle.end()) ort = alle.insert(ort, {a.box.links, weite, int(i)});
    if (wortlaut(a).getrennt || a.box.rechts + wortlaut(b).wort > rand)
      ort->zeilen.push_back(unten[0]);
    else
      ++ort->kurze;
  }
  for (const Einzug& e : alle) {
    if (e.zeilen.size() < WENIGSTE || e.zeilen.size() <= 2 * e.kurze) continue;
    _haengende.insert(e.zeilen.begin(), e.zeilen.end());
    // Between two such entries each line out there begins one, as in an index. Sentences go on there in small letters.
    std::map<int, double> erste;
    for (int i = e.erste; i < e.zeilen.back(); ++i)
      if (std::fabs(zeilen[size_t(i)].box.links - e.links) < BUENDIG) erste[i] = e.links + e.weite;
    if (std::ranges::none_of(erste, [&](const auto& z) { return _wortlaute[size_t(z.first)].kleinerAnfang; }))
      _ausgerueckte.merge(erste);
  }
}

// A column goes on where one line alone follows one line.
void Seitenaufbau::Leser::spalten() {
  haengendeFinden();
  std::vector<Zeile>& zeilen = _a._zeilen;
  std::vector<std::vector<int>> unten(zeilen.size());
  std::vector<int> oben(zeilen.size());
  std::vector<const Zeile*> direkt(zeilen.size());  // the closest above that looks like it
  for (size_t i = 0; i < zeilen.size(); ++i) {
    if (zeilen[i].traeger >= 0) continue;
    unten[i] = naechste(int(i));
    for (const int k : unten[i])
      if (anschluss(zeilen[i], zeilen[size_t(k)])) direkt[size_t(k)] = &zeilen[i];
  }
  // Past the end of a short first line, what stands further up looks down on the second one.
  constexpr double VORBEI = 1.5;  // times as far
  for (size_t i = 0; i < zeilen.size(); ++i) {
    std::erase_if(unten[i], [&](int k) {
      const Zeile *d = direkt[size_t(k)], &z = zeilen[size_t(k)];
      return d && zeilen[i].grundlinie - z.grundlinie > VORBEI * (d->grundlinie - z.grundlinie);
    });
    for (const int k : unten[i]) ++oben[size_t(k)];
  }
  // The last line of an entry can have its price beside it.
  const auto vorPreis = [&](const Zeile& z, const std::vector<int>& u) {
    if (u.size() != 2) return false;
    const Zeile &a = zeilen[size_t(u[0])], &b = zeilen[size_t(u[1])];
    const bool eintrag =
        _haengende.contains(u[0]) || (istPreis(b.text) && std::fabs(a.box.links - z.box.links) < BUENDIG);
    return a.grundlinie - b.grundlinie < REIHE * a.groesse && a.box.rechts < b.box.links && eintrag && anschluss(z, a);
  };
  for (size_t i = 0; i < zeilen.size(); ++i) {
    if (zeilen[i].spalte >= 0 || zeilen[i].traeger >= 0) continue;
    Spalte s;
    for (int k = int(i);; k = unten[size_t(k)][0]) {
      zeilen[size_t(k)].spalte = int(_a._spalten.size());
      s.zeilen.push_back(k);
      const std::vector<int>& u = unten[size_t(k)];
      if ((u.size() != 1 && !vorPreis(zeilen[size_t(k)], u)) || oben[size_t(u[0])] != 1 ||
          zeilen[size_t(u[0])].spalte >= 0)
        break;
    }
    raender(s);
    _a._spalten.push_back(std::move(s));
  }
}

// Headings and captions in a column are broken elsewhere: each size has its own edge.
void Seitenaufbau::Leser::raender(Spalte& spalte) {
  std::vector<int> offen = spalte.zeilen;
  while (!offen.empty()) {
    const double groesse = _a._zeilen[size_t(offen[0])].groesse;
    std::vector<int> gleiche;
    std::erase_if(offen, [&](int k) {
      const bool gleich = std::fabs(_a._zeilen[size_t(k)].groesse - groesse) <= GLEICH * groesse;
      if (gleich) gleiche.push_back(k);
      return gleich;
    });
    if (randSetzen(spalte, gleiche)) continue;
    const std::vector<int> schmale = schmalere(gleiche);
    gleiche.resize(gleiche.size() - schmale.size());
    if (randSetzen(spalte, schmale)) randSetzen(spalte, gleiche);
  }
}

// An abstract across the page stands right above the first of two columns: the lines below the last wide one.
std::vector<int> Seitenaufbau::Leser::schmalere(const std::vector<int>& nummern) const {
  constexpr size_t WENIGSTE = 4;
  constexpr double BREITER = 5;  // font sizes
  double rechts = -1e9;
  for (size_t i = nummern.size(); i-- > 0;) {
    const Zeile& z = _a._zeilen[size_t(nummern[i])];
    if (nummern.size() - i > WENIGSTE && z.box.rechts > rechts + BREITER * z.groesse)
      return {nummern.begin() + long(i) + 1, nummern.end()};
    rechts = std::max(rechts, z.box.rechts);
  }
  return {};
}

bool Seitenaufbau::Leser::randSetzen(Spalte& spalte, const std::vector<int>& gleiche) {
  const std::optional<double> rand = laufrand(gleiche);
  if (!rand) return false;
  spalte.laufend = true;
  spalte.rand = std::max(spalte.rand, *rand);
  for (const int k : gleiche) _a._zeilen[size_t(k)].rand = rand;
  nebenBildern(gleiche);
  // Only lines that had no room for the next word tell how the text is set: addresses and greetings do not. Four of
  // five have to end at the edge, and few of them do so by chance, unless their gaps tell that they were stretched.
  constexpr int WENIGE = 3;
  int gebrochene = 0, volle = 0;
  for (size_t i = 0; i + 1 < gleiche.size(); ++i) {
    const Zeile &z = _a._zeilen[size_t(gleiche[i])], &danach = _a._zeilen[size_t(gleiche[i + 1])];
    if (wortlaut(z).einWort || !anschluss(z, danach) || z.box.rechts + wortlaut(danach).wort <= *z.rand) continue;
    ++gebrochene;
    volle += reichtBis(z, *z.rand);
  }
  const bool block = gebrochene > 1 && 5 * volle > 4 * gebrochene && (gebrochene > WENIGE || gedehnt(gleiche, *rand));
  for (const int k : gleiche) _a._zeilen[size_t(k)].block = block;
  return true;
}

// There running text is broken earlier: several lines one below the other, before the same thing. The white around it
// can reach as far as the lines above and below.
void Seitenaufbau::Leser::nebenBildern(const std::vector<int>& nummern) {
  const auto z = [&](size_t i) -> Zeile& { return _a._zeilen[size_t(nummern[i])]; };
  for (size_t von = 0, bis = 0; von < nummern.size(); von = bis) {
    double rand = z(von).box.rechts;
    for (bis = von + 1; bis < nummern.size() && std::fabs(z(bis).rechts - z(von).rechts) < KANTE * z(von).groesse;
         ++bis)
      rand = std::max(rand, z(bis).box.rechts);
    if (bis - von < 2 || z(von).rechts > *z(von).rand - z(von).groesse) continue;
    const auto text = [&](int i) {
      const Zeile& zeile = _a._zeilen[size_t(i)];
      return wortlaut(zeile).text && !nebenNummer(i) && !getrimmt(zeile.text).ends_with("__");
    };
    // An address beside the details of a letter: most of its lines had room for the next word.
    size_t gebrochene = 0;
    for (size_t i = von; i + 1 < bis; ++i) gebrochene += z(i).box.rechts + wortlaut(z(i + 1)).wort > rand;
    // Dates before a next column, things before their prices, places before the line for the day.
    if (2 * gebrochene < bis - von || std::none_of(nummern.begin() + long(von), nummern.begin() + long(bis), text)) {
      for (size_t i = von; i < bis; ++i) z(i).rand = z(i).rechts;
      continue;
    }
    while (von > 0 && reichtBis(z(von - 1), rand)) --von;
    while (bis < nummern.size() && reichtBis(z(bis), rand)) ++bis;
    for (size_t i = von; i < bis; ++i) z(i).rand = rand;
  }
  // A drawing is none to the file. But lines that were stretched to an edge of their own tell of it.
  constexpr size_t MEHRERE = 3;
  for (size_t von = 0, bis = 0; von < nummern.size(); von = bis) {
    const double rand = z(von).box.rechts;
    for (bis = von + 1; bis < nummern.size() && std::fabs(z(bis).box.rechts - rand) < BUENDIG;) ++bis;
    const std::vector<int> volle(nummern.begin() + long(von), nummern.begin() + long(bis));
    if (volle.size() < MEHRERE || rand > *z(von).rand - z(von).groesse || !gedehnt(volle, rand)) continue;
    for (const int i : volle) _a._zeilen[size_t(i)].rand = rand;
  }
}

bool Seitenaufbau::Leser::nebenNummer(int zeile) const {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  const Zeile& z = zeilen[size_t(zeile)];
  for (const int schritt : {-1, 1})
    for (size_t k = size_t(zeile) + size_t(schritt); k < zeilen.size(); k += size_t(schritt)) {
      if (std::fabs(zeilen[k].grundlinie - z.grundlinie) > REIHE * z.groesse) break;
      if (zeilen[k].traeger < 0 && !_a.ohneReihe(z, zeilen[k]) && istNummer(zeilen[k].text)) return true;
    }
  return false;
}

// The entries of a price list can look like running text. But many of their lines stand beside a number.
bool Seitenaufbau::Leser::postenliste(const std::vector<int>& nummern) const {
  if (nummern.size() < 2 || _a._zeilen[size_t(nummern[0])].block) return false;
  return 3 * std::ranges::count_if(nummern, [&](int i) { return nebenNummer(i); }) >= std::ssize(nummern);
}

// Whether a line of running text stands there because the one above had no room for its first word.
bool Seitenaufbau::Leser::fortgesetzt(int zeile) const {
  const Zeile& z = _a._zeilen[size_t(zeile)];
  const Spalte& s = _a._spalten[size_t(z.spalte)];
  const auto hier = std::ranges::find(s.zeilen, zeile);
  if (!s.laufend || hier == s.zeilen.begin()) return false;
  const Zeile& davor = _a._zeilen[size_t(*std::prev(hier))];
  return davor.rand && davor.box.rechts + wortlaut(z).wort > *davor.rand && anschluss(davor, z) &&
         !trennlinie(davor, z);
}

// Manuscripts count their lines in the margin, in smaller numbers. Those are no column.
std::set<size_t> Seitenaufbau::Leser::zeilennummern() const {
  constexpr size_t MEHRERE = 5, STELLEN = 4;
  const std::vector<Zeile>& zeilen = _a._zeilen;
  std::vector<double> groessen;
  for (const Zeile& z : zeilen) groessen.push_back(z.groesse);
  const double em = mittlereLuecke(std::move(groessen)).value_or(0);
  struct Reihe {
    std::vector<size_t> zeilen{};
    double rechts = 0;
    int letzte = 0;
  };
  std::vector<Reihe> reihen;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const std::string text = getrimmt(zeilen[i].text);
    if (zeilen[i].groesse > KLEINER * em || text.empty() || text.size() > STELLEN ||
        text.find_first_not_of("0123456789") != text.npos)
      continue;
    const int zahl = std::stoi(text);
    const auto reihe = std::ranges::find_if(reihen, [&](const Reihe& r) {
      return r.letzte + 1 == zahl && std::fabs(r.rechts - zeilen[i].box.rechts) < BUENDIG;
    });
    Reihe& r = reihe == reihen.end() ? reihen.emplace_back() : *reihe;
    r.zeilen.push_back(i);
    r.rechts = zeilen[i].box.rechts;
    r.letzte = zahl;
  }
  std::set<size_t> aus;
  for (const Reihe& r : reihen)
    if (r.zeilen.size() >= MEHRERE) aus.insert(r.zeilen.begin(), r.zeilen.end());
  return aus;
}

void Seitenaufbau::Leser::seitenspaltenFinden() {
  const std::set<size_t> nummern = zeilennummern();
  std::vector<Satzzeile> zeilen;
  std::vector<size_t> stellen;  // of these lines among all
  const auto hatWorte = [&](const Zeile& z) {
    return std::ranges::any_of(z.stuecke, [&](const Textstueck& s) { return hatBuchstaben(s); });
  };
  for (size_t i = 0; i < _a._zeilen.size(); ++i) {
    const Zeile& z = _a._zeilen[i];
    if (nummern.contains(i)) continue;
    stellen.push_back(i);
    zeilen.push_back({z.box, z.grundlinie, z.groesse, wortlaut(z).kleinerAnfang, hatWorte(z), z.stuecke[0].index});
    if (z.eintrag >= 0)  // the numbers of clauses are no column beside them
      zeilen.back().box.rechts = std::max(z.box.rechts, _a._zeilen[size_t(z.eintrag)].box.links);
  }
  std::vector<PdfRechteck> linien;
  for (const Kante& k : _a._waagrechte) linien.push_back({k.von, k.ort, k.bis, k.ort});
  const std::vector<int> spalten = seitenspalten(zeilen, linien);
  for (size_t i = 0; i < spalten.size(); ++i) {
    _a._zeilen[stellen[i]].seitenspalte = spalten[i];
    if (spalten[i] < 0) continue;
    const PdfRechteck& r = zeilen[i].box;
    _seitenspalten.resize(std::max(_seitenspalten.size(), size_t(spalten[i]) + 1), {1e9, -1e9});
    auto& [links, rechts] = _seitenspalten[size_t(spalten[i])];
    links = std::min(links, r.links);
    rechts = std::max(rechts, r.rechts);
  }
  for (const size_t i : nummern) {  // they go with the line that they count
    Zeile& z = _a._zeilen[i];
    double weg = 1e9;
    for (const size_t k : stellen) {
      const Zeile& text = _a._zeilen[k];
      const double luecke = std::max(text.box.links - z.box.rechts, z.box.links - text.box.rechts);
      if (std::fabs(text.grundlinie - z.grundlinie) > REIHE * text.groesse || luecke > weg) continue;
      weg = luecke;
      z.seitenspalte = text.seitenspalte;
    }
  }
}

// Clauses stand beside their translation: both begin with the same number, on one baseline.
void Seitenaufbau::Leser::gleicheNummern() {
  constexpr size_t VORN = 2;  // words: "§ 5", "Art. 5"
  const auto nummer = [&](size_t i) -> std::string {
    const std::vector<std::string> worte = woerter(_a._zeilen[i].text);
    for (size_t k = 0; k < std::min(VORN, worte.size()) && worte.size() > 1; ++k) {
      if (worte[k].find_first_of("0123456789") == std::string::npos) continue;
      const std::string& zahl = worte[k];
      return zahl.find_first_not_of("0123456789.)(") == std::string::npos && !istPreis(zahl) ? zahl : "";
    }
    return "";
  };
  const std::vector<Zeile>& zeilen = _a._zeilen;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const std::string hier = zeilen[i].traeger >= 0 ? "" : nummer(i);
    for (size_t k = i + 1; !hier.empty() && k < zeilen.size(); ++k) {
      if (zeilen[i].grundlinie - zeilen[k].grundlinie > REIHE * zeilen[i].groesse) break;
      if (zeilen[k].traeger < 0 && zeilen[k].spalte != zeilen[i].spalte && nummer(k) == hier)
        _a._gleiche.emplace(int(i), int(k));
    }
  }
}

void Seitenaufbau::Leser::keinLauftext(Spalte& spalte) {
  spalte.laufend = false;
  for (const int k : spalte.zeilen) {
    _a._zeilen[size_t(k)].rand.reset();
    _a._zeilen[size_t(k)].block = false;
  }
}

void Seitenaufbau::Leser::tabellen() {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  std::map<std::pair<int, int>, int> gemeinsame, imSatz;  // of the second, where running text is in a sentence
  std::map<std::pair<int, int>, int> fortgesetzte;        // … and where a line goes on with the one above it
  constexpr double HALB = 0.85;                           // font sizes: lines further apart stand below each other
  const auto laeuft = [&](size_t i) { return _a._spalten[size_t(zeilen[i].spalte)].laufend && _wortlaute[i].mitten; };
  const auto weg = [&](size_t i, size_t k) {
    return (zeilen[i].grundlinie - zeilen[k].grundlinie) / zeilen[i].groesse;
  };
  const auto fremderPunkt = [&](size_t i, size_t k) {  // before an entry of a list that stands elsewhere
    return zeilen[i].eintrag >= 0 && zeilen[i].eintrag != int(k) && _wortlaute[i].punkt;
  };
  for (size_t i = 0; i < zeilen.size(); ++i)
    for (size_t k = i + 1; k < zeilen.size() && weg(i, k) < HALB; ++k)
      if (zeilen[i].traeger < 0 && zeilen[k].traeger < 0 && !_a.ohneReihe(zeilen[i], zeilen[k]) &&
          !fremderPunkt(i, k) && !fremderPunkt(k, i)) {
        const std::pair<int, int> paar = std::minmax(zeilen[i].spalte, zeilen[k].spalte);
        if (weg(i, k) >= REIHE) {
          _a._versetzte.insert(paar);
          continue;
        }
        ++gemeinsame[paar];
        imSatz[paar] += laeuft(i) || laeuft(k);
        fortgesetzte[paar] += fortgesetzt(int(i)) || fortgesetzt(int(k));
      }
  constexpr double MEISTE = 0.8;  // of the lines that stand beside the other column
  constexpr int MEHRERE = 4;
  constexpr int SATZANTEIL = 5;  // one line in so many begins in the middle of a sentence, names do not
  std::set<int> mitZellen;
  const std::map<std::pair<int, int>, int> mitten = mittige();
  const auto mittig = [&](int a, int b) {
    const auto ort = mitten.find({a, b});
    return ort == mitten.end() ? 0 : ort->second;
  };
  // Prices beside descriptions of many lines: a table beside running text has a row for each of its lines.
  const auto nurNummern = [&](const Spalte& s, const Spalte& text) {
    const double oben = zeilen[size_t(s.zeilen.front())].box.oben, unten = zeilen[size_t(s.zeilen.back())].box.unten;
    const auto daneben = std::ranges::count_if(text.zeilen, [&](int i) {
      const double y = zeilen[size_t(i)].box.mitte().y;
      return y < oben && y > unten;
    });
    return s.zeilen.size() >= size_t(MEHRERE) && 2 * daneben >= 3 * std::ssize(s.zeilen) &&
           std::ranges::all_of(s.zeilen, [&](int i) { return istNummer(zeilen[size_t(i)].text); });
  };
  // The columns of an index: entries begin where those beside them go on. In a table they begin side by side.
  const auto eintraegeVersetzt = [&](const Spalte& a, const Spalte& b) {
    return std::ranges::any_of(a.zeilen, [&](int i) {
      return _haengende.contains(i) && std::ranges::any_of(b.zeilen, [&](int k) {
               return _ausgerueckte.contains(k) && std::fabs(weg(size_t(i), size_t(k))) < REIHE;
             });
    });
  };
  for (const auto& [paar, anzahl] : mitten) gemeinsame.try_emplace(std::minmax(paar.first, paar.second), 0);
  for (const auto& [paar, anzahl] : gemeinsame) {
    const Spalte &a = _a._spalten[size_t(paar.first)], &b = _a._spalten[size_t(paar.second)];
    const auto verzeichnis = [&](const Spalte& s) {
      return 2 * std::ranges::count_if(s.zeilen, [&](int i) { return _wortlaute[size_t(i)].verzeichnis; }) >
             std::ssize(s.zeilen);
    };
    if (verzeichnis(a) && verzeichnis(b)) continue;  // an index in columns
    if (eintraegeVersetzt(a, b) || eintraegeVersetzt(b, a)) {
      _a._nebenText.insert(paar);
      continue;
    }
    const bool posten = (a.laufend && postenliste(a.zeilen)) || (b.laufend && postenliste(b.zeilen)) ||
                        nurNummern(a, b) || nurNummern(b, a);
    if (!posten && anzahl >= MEHRERE && 2 * fortgesetzte[paar] >= anzahl && SATZANTEIL * imSatz[paar] >= anzahl) {
      _a._nebenText.insert(paar);
      continue;
    }
    if (!posten && 2 * imSatz[paar] > anzahl) continue;  // its lines are no cells
    const bool laufend = a.laufend || b.laufend;
    const int um = mittig(paar.first, paar.second), darum = mittig(paar.second, paar.first);
    const int reihen = anzahl + um + darum, daneben = _a.zeilenDaneben(a, b, um, darum);
    if (um + darum > 0) _mittige.insert(paar);
    // Cells of several lines leave many without a neighbour, but none stands half beside one.
    const bool gerade = anzahl >= MEHRERE && !_a._versetzte.contains(paar);
    // Cells of several lines can look like running text on both sides, but hardly a line has none beside it.
    const bool zellen = a.laufend && b.laufend;
    const auto block = [&](const Spalte& s) {
      return std::ranges::any_of(s.zeilen, [&](int i) { return zeilen[size_t(i)].block; });
    };
    if (zellen && block(a) && block(b)) continue;  // as in a folded leaflet
    if (zellen && !(gerade && anzahl >= MEISTE * double(daneben))) continue;
    if (reihen <= int(laufend) || !(gerade || reihen >= MEISTE * double(daneben))) continue;
    _a._tabellen.insert(paar);
    if (zellen) mitZellen.insert({paar.first, paar.second});
  }
  for (const int i : mitZellen) {
    keinLauftext(_a._spalten[size_t(i)]);
    _a._spalten[size_t(i)].zellen = true;
  }
  for (const auto& [paar, anzahl] : mitten) gemeinsame[std::minmax(paar.first, paar.second)] += anzahl;
  _a._gemeinsame = std::move(gemeinsame);
}

// How often two lines of the first column stand around one of the second: some programs set cells in the middle of
// their rows.
std::map<std::pair<int, int>, int> Seitenaufbau::Leser::mittige() const {
  constexpr double ENG = 1.6, GENAU = 0.06;  // font sizes from line to line in a cell, and off its middle
  const std::vector<Zeile>& zeilen = _a._zeilen;
  std::map<std::pair<int, int>, int> aus;
  for (size_t s = 0; s < _a._spalten.size(); ++s) {
    const std::vector<int>& spalte = _a._spalten[s].zeilen;
    for (size_t i = 1; i < spalte.size(); ++i) {
      const Zeile &oben = zeilen[size_t(spalte[i - 1])], &unten = zeilen[size_t(spalte[i])];
      if (oben.grundlinie - unten.grundlinie > ENG * oben.groesse) continue;
      const double mitte = (oben.grundlinie + unten.grundlinie) / 2;
      for (int k = spalte[i - 1] + 1; k < spalte[i]; ++k)
        if (const Zeile& z = zeilen[size_t(k)]; z.traeger < 0 && z.spalte != int(s) && !_a.ohneReihe(oben, z) &&
                                                std::fabs(z.grundlinie - mitte) < GENAU * z.groesse)
          ++aus[{int(s), z.spalte}];
    }
  }
  return aus;
}

Seitenaufbau::Sorte Seitenaufbau::sorte(const Zeile& z) {
  const std::string text = getrimmt(z.text);
  const auto ziffer = [](char c) { return c >= '0' && c <= '9'; };
  return {std::round(z.groesse),
          FPDFTextObj_GetFont(z.stuecke[0].objekt),
          std::ranges::none_of(zuUtf32(text), [](char32_t c) { return istLetter({c}); }) ? Wortart::zeichen
          : istPreis(text) ? Wortart::betrag  // "-45,00 €" begins and ends as words do
                           : Wortart::text,
          ziffer(text.front()),
          ziffer(text.back()),
          text.back() == ':'};
}

// A short column is judged with those that begin where it does, above and below. Names, streets and towns differ from
// line to line. What stands in a table ends before the next column in each row, whatever its own one leaves free there.
void Seitenaufbau::Leser::spaltenVergleichen() {
  constexpr size_t MEISTE = 500;  // columns
  constexpr size_t WENIGSTE = 5;  // lines
  constexpr double VIELE = 0.65;  // of the lines that are like the one above, and more of them in a table
  constexpr size_t AUSREISSER = 8;
  constexpr double ENG =
      1.6;  // font sizes from line to line in a cell: further down a letter goes on behind its greeting
  std::vector<Spalte>& spalten = _a._spalten;
  if (spalten.size() > MEISTE) return;
  std::vector<double> links, gleiche;
  for (const Spalte& s : spalten) {
    links.push_back(1e9);
    gleiche.push_back(0);
    for (size_t i = 0; i < s.zeilen.size(); ++i) {
      const Zeile& z = _a._zeilen[size_t(s.zeilen[i])];
      links.back() = std::min(links.back(), z.box.links);
      if (i == 0) continue;
      const Zeile& davor = _a._zeilen[size_t(s.zeilen[i - 1])];
      gleiche.back() += sorte(z) == sorte(davor);
    }
  }
  std::set<int> inTabellen;
  for (const auto& [a, b] : _a._tabellen) inTabellen.insert({a, b});
  // Behind the sign "a)" its own entry stands, no other column.
  const auto zeichen = [&](int n) { return istListenzeichen(zuUtf32(getrimmt(_a._zeilen[size_t(n)].text))); };
  for (size_t i = 0; i < spalten.size(); ++i) {
    Spalte& s = spalten[i];
    const bool nurZeichen = std::ranges::all_of(s.zeilen, zeichen);
    const bool allein = s.zeilen.size() >= WENIGSTE;
    double gleich = 0, alle = 0;  // pairs of lines
    std::vector<double> grenzen;
    for (size_t k = 0; k < spalten.size(); ++k) {
      if (std::fabs(links[k] - links[i]) > 2 * BUENDIG) continue;  // large letters begin further in
      if (!allein || k == i) {
        gleich += gleiche[k];
        alle += double(spalten[k].zeilen.size() - 1);
      }
      if (inTabellen.contains(int(k)))
        for (const int n : spalten[k].zeilen)
          if (nurZeichen || !zeichen(n)) grenzen.push_back(_a._zeilen[size_t(n)].rechts);
    }
    const bool einerlei = s.zeilen.size() > 1 && gleiche[i] + 1 == double(s.zeilen.size());
    s.wechselnd = !einerlei && alle + 1 >= double(WENIGSTE) && gleich <= VIELE * alle;
    if (s.laufend || !inTabellen.contains(int(i))) continue;
    const auto engste = grenzen.begin() + long(grenzen.size() / AUSREISSER);
    std::ranges::nth_element(grenzen, engste);
    s.naechste = s.grenze = *engste;
    double breiteste = -1e9, rand = 0;
    bool gebrochen = false;  // cells that surely go on below show how wide all are
    for (size_t k = 0; k < s.zeilen.size(); ++k) {
      const Zeile& z = _a._zeilen[size_t(s.zeilen[k])];
      breiteste = std::max(breiteste, z.box.rechts);
      rand = z.groesse;
      if (k + 1 == s.zeilen.size()) continue;
      const Zeile& danach = _a._zeilen[size_t(s.zeilen[k + 1])];
      gebrochen = gebrochen || (z.grundlinie - danach.grundlinie < ENG * z.groesse && anschluss(z, danach) &&
                                (wortlaut(z).komma || (wortlaut(z).offen && wortlaut(z).satz)));
    }
    s.grenze = std::max(gebrochen ? std::min(s.grenze, breiteste + rand) : s.grenze, breiteste);
    s.ende = breiteste;
    // An address or a title above the table is none of it, nor are headings in larger letters between its rows.
    std::map<long, int> groessen;
    for (const int k : s.zeilen) ++groessen[std::lround(_a._zeilen[size_t(k)].groesse)];
    const long uebliche = std::ranges::max_element(groessen, {}, [](const auto& g) { return g.second; })->first;
    for (size_t von = 0, bis = 0; von < s.zeilen.size(); von = bis) {
      const auto dicht = [&](size_t k) {
        const Zeile &oben = _a._zeilen[size_t(s.zeilen[k - 1])], &unten = _a._zeilen[size_t(s.zeilen[k])];
        return oben.grundlinie - unten.grundlinie < ENG * std::max(oben.groesse, unten.groesse) &&
               std::fabs(oben.groesse - unten.groesse) < GLEICH * oben.groesse;
      };
      for (bis = von + 1; bis < s.zeilen.size() && dicht(bis);) ++bis;
      const auto anfang = s.zeilen.begin() + long(von), ende = s.zeilen.begin() + long(bis);
      const auto ohneZellen = [&](int k) {  // the words beside the number of the page are a footer
        return std::ranges::all_of(
            reihe(k), [&](int n) { return bis - von == 1 && istSeitenzahl(_a._zeilen[size_t(n)].text, false); });
      };
      if (_a._zeilen[size_t(*anfang)].groesse > (1 + GLEICH) * double(uebliche) ||
          std::all_of(anfang, ende, ohneZellen))
        _ohneReihe.insert(anfang, ende);
    }
  }
}

// Where running text is broken: the right edge up to which the next line's first word did not fit, time and again.
std::optional<double> Seitenaufbau::Leser::laufrand(const std::vector<int>& nummern) const {
  const auto z = [&](size_t i) -> const Zeile& { return _a._zeilen[size_t(nummern[i])]; };
  // "mit Kind", "zahlt bar": sentences have longer lines.
  const auto bemerkung = [&](int i) { return _wortlaute[size_t(i)].kleinerAnfang && !_wortlaute[size_t(i)].satz; };
  if (2 * std::ranges::count_if(nummern, bemerkung) > std::ssize(nummern)) return {};
  double rand = -1e9;
  size_t laengste = 0;
  for (size_t i = 0; i < nummern.size(); ++i) {
    const bool dabei = (i > 0 && anschluss(z(i - 1), z(i))) || (i + 1 < nummern.size() && anschluss(z(i), z(i + 1)));
    if (!dabei || !wortlaut(z(i)).text) continue;
    if (z(i).box.rechts > rand) laengste = i;
    rand = std::max(rand, z(i).box.rechts);
  }
  double schritt = 1e9;  // from line to line; this much more ends a paragraph, whatever would have fitted
  for (size_t i = 0; i + 1 < nummern.size(); ++i)
    if (anschluss(z(i), z(i + 1))) schritt = std::min(schritt, z(i).grundlinie - z(i + 1).grundlinie);
  int passend = 0, offen = 0, mitten = 0, fortgesetzt = 0;
  size_t kuerzeste = 1000;  // of those that others follow, in characters
  for (size_t i = 0; i + 1 < nummern.size(); ++i) {
    if (!wortlaut(z(i)).text || !anschluss(z(i), z(i + 1))) continue;
    if (z(i).grundlinie - z(i + 1).grundlinie > ABSATZ * schritt) continue;
    fortgesetzt += wortlaut(z(i + 1)).mitten + wortlaut(z(i)).offen;
    kuerzeste = std::min(kuerzeste, wortlaut(z(i)).laenge);
    if (i == laengste) continue;
    const bool voll = z(i).box.rechts + wortlaut(z(i + 1)).wort > rand;
    ++(voll ? passend : offen);
    mitten += voll && (wortlaut(z(i + 1)).mitten || wortlaut(z(i)).weiter);
  }
  // Most lines were full, and one in five or more goes on in the middle of a sentence.
  if (passend >= 3 && passend >= 2 * offen && 5 * mitten >= passend) return rand;
  // Few lines have to look more like sentences.
  constexpr size_t LANG = 35;  // characters
  const bool bemerkungen = kuerzeste < LANG && wortlaut(z(0)).kleinerAnfang;
  if (passend > 0 && offen == 0 && !bemerkungen && fortgesetzt >= (kuerzeste < LANG ? 2 : 1)) return rand;
  if (gedehnt(nummern, rand)) return rand;
  return {};
}

// Lines that were justified tell it by their gaps, whatever words they begin with: side by side they differ.
bool Seitenaufbau::Leser::gedehnt(const std::vector<int>& nummern, double rand) const {
  const auto volle = [&](const Zeile& z) { return wortlaut(z).text && std::fabs(z.box.rechts - rand) < BUENDIG; };
  for (size_t i = 0; i + 1 < nummern.size(); ++i) {
    const Zeile &a = _a._zeilen[size_t(nummern[i])], &b = _a._zeilen[size_t(nummern[i + 1])];
    if (!volle(a) || !volle(b) || !anschluss(a, b) || std::fabs(a.box.links - b.box.links) > BUENDIG) continue;
    if (weiter(a, b) || weiter(b, a)) return true;
  }
  return false;
}

// Whether the gaps between its words are wider than those of the other line.
bool Seitenaufbau::Leser::weiter(const Zeile& z, const Zeile& andere) const {
  constexpr double ANDERS = 0.05, UNTERSCHNITTEN = 0.08;  // font sizes; a single gap can be drawn closer before an "A"
  constexpr size_t MEHRERE = 3;
  std::vector<double> luecken = _texte.wortluecken(andere.stuecke);
  const double anders = luecken.size() < MEHRERE ? UNTERSCHNITTEN : ANDERS;
  const auto hier = mittlereLuecke(_texte.wortluecken(z.stuecke)), dort = mittlereLuecke(std::move(luecken));
  return hier && dort && *hier - *dort > anders * z.groesse;
}

// Whether all lines have the same gaps between their words: nobody has stretched them, though they can end at one edge.
bool Seitenaufbau::Leser::ungedehnt(const std::vector<int>& nummern) const {
  constexpr double GLEICHE = 0.01;  // font sizes
  constexpr size_t MEHRERE = 3;
  double engste = 1e9, weiteste = -1e9;
  int zeilen = 0;
  for (const int i : nummern) {
    std::vector<double> luecken = _texte.wortluecken(_a._zeilen[size_t(i)].stuecke);
    if (luecken.size() < MEHRERE) continue;
    const double mitte = *mittlereLuecke(std::move(luecken)) / _a._zeilen[size_t(i)].groesse;
    engste = std::min(engste, mitte);
    weiteste = std::max(weiteste, mitte);
    ++zeilen;
  }
  return zeilen > 1 && weiteste - engste < GLEICHE;
}

// ---------------------------------------------------------------- paragraphs

// The lines beside this one in a table, which can stand in the middle of its cell.
std::set<int> Seitenaufbau::Leser::reihe(int zeile) const {
  constexpr double HOCH = 0.85;  // font sizes
  const std::vector<Zeile>& zeilen = _a._zeilen;
  const Zeile& z = zeilen[size_t(zeile)];
  std::set<int> aus;
  for (const int schritt : {-1, 1})
    for (int k = zeile + schritt; k >= 0 && k < std::ssize(zeilen); k += schritt) {
      if (std::fabs(zeilen[size_t(k)].grundlinie - z.grundlinie) > HOCH * z.groesse) break;
      if (zeilen[size_t(k)].traeger < 0 && _a.reihenweise(z.spalte, zeilen[size_t(k)].spalte)) aus.insert(k);
    }
  return aus;
}

// Whether the line next to it in its column has a rule behind its cell, and it has none: the footer of the page stands
// below its table.
bool Seitenaufbau::Leser::ausserhalb(int zeile) const {
  const Spalte& s = _a._spalten[size_t(_a._zeilen[size_t(zeile)].spalte)];
  const auto mitLinie = [&](int i) {
    const Zeile& z = _a._zeilen[size_t(i)];
    return std::ranges::any_of(_a._senkrechte, [&](const Kante& k) {
      return k.ort > z.box.rechts && k.ort < s.naechste + z.groesse && k.von < z.grundlinie && k.bis > z.grundlinie;
    });
  };
  const auto hier = std::ranges::find(s.zeilen, zeile);
  if (hier == s.zeilen.end() || mitLinie(zeile)) return false;
  return (hier != s.zeilen.begin() && mitLinie(*std::prev(hier))) ||
         (std::next(hier) != s.zeilen.end() && mitLinie(*std::next(hier)));
}

// Where the cells of its column end.
double Seitenaufbau::Leser::grenze(int zeile) const {
  const Zeile& z = _a._zeilen[size_t(zeile)];
  const Spalte& s = _a._spalten[size_t(z.spalte)];
  const bool darueber = z.box.rechts > s.naechste + z.groesse;  // a label with its value
  if (s.grenze >= 1e9) return s.grenze;                         // a plan has a hundred thousand strokes to ask
  return _ohneReihe.contains(zeile) || darueber || ausserhalb(zeile) ? 1e9 : s.grenze;
}

bool Seitenaufbau::Leser::inMittigen(int zeile) const {
  const int spalte = _a._zeilen[size_t(zeile)].spalte;
  return std::ranges::any_of(_mittige, [&](const auto& paar) { return paar.first == spalte || paar.second == spalte; });
}

// Whether two lines of a column belong to two rows: both have neighbours, and none in common. Behind a comma a cell
// goes on all the same, and what describes the products of a catalogue stands side by side by chance.
bool Seitenaufbau::Leser::andereReihe(int oben, int unten) const {
  const std::set<int> a = reihe(oben), b = reihe(unten);
  const auto wechselnd = [&](int i) { return _a._spalten[size_t(_a._zeilen[size_t(i)].spalte)].wechselnd; };
  const Wortlaut& text = wortlaut(_a._zeilen[size_t(oben)]);
  if (text.komma || (inMittigen(unten) && text.satz && wortlaut(_a._zeilen[size_t(unten)]).mitten)) return false;
  if ((text.satz || text.offen) && wechselnd(oben) && std::ranges::all_of(a, wechselnd) &&
      std::ranges::all_of(b, wechselnd) && sorte(_a._zeilen[size_t(oben)]) == sorte(_a._zeilen[size_t(unten)]))
    return false;
  return !a.empty() && !b.empty() && std::ranges::none_of(a, [&](int i) { return b.contains(i); });
}

// Rows end in all of their cells: where a sentence goes on in one of them, none has ended. So clauses stand beside
// their translation.
bool Seitenaufbau::Leser::satzGehtWeiter(int oben, int unten) const {
  const auto weiter = [&](int a, int b) {
    const Wortlaut& davor = _wortlaute[size_t(a)];
    return davor.satz && (davor.komma || davor.weiter || _wortlaute[size_t(b)].kleinerAnfang) &&
           anschluss(_a._zeilen[size_t(a)], _a._zeilen[size_t(b)]);
  };
  const std::set<int> daneben = reihe(unten);
  return weiter(oben, unten) || std::ranges::any_of(reihe(oben), [&](int a) {
           return std::ranges::any_of(daneben, [&](int b) {
             return _a._zeilen[size_t(a)].spalte == _a._zeilen[size_t(b)].spalte && weiter(a, b);
           });
         });
}

// Of three lines in the middle of a row the second one alone has neighbours.
bool Seitenaufbau::Leser::inDreien(int oben, int unten) const {
  const std::vector<int>& zeilen = _a._spalten[size_t(_a._zeilen[size_t(unten)].spalte)].zeilen;
  const auto hier = std::ranges::find(zeilen, unten);
  const double weg = _a._zeilen[size_t(oben)].grundlinie - _a._zeilen[size_t(unten)].grundlinie;
  const auto folgt = std::next(hier);
  return folgt != zeilen.end() && reihe(*folgt).empty() &&
         anschluss(_a._zeilen[size_t(unten)], _a._zeilen[size_t(*folgt)]) &&
         std::fabs(_a._zeilen[size_t(unten)].grundlinie - _a._zeilen[size_t(*folgt)].grundlinie - weg) < GLEICH * weg;
}

// Spreadsheets set cells at the bottom of their rows. There each line of a column that has no neighbours goes on in the
// one below it, but not always the one above in it.
bool Seitenaufbau::Leser::untenBuendig(const Spalte& spalte) const {
  const std::vector<int>& nummern = spalte.zeilen;
  const auto zeile = [&](size_t i) -> const Zeile& { return _a._zeilen[size_t(nummern[i])]; };
  double breiteste = 0;
  for (const int z : nummern) breiteste = std::max(breiteste, _a._zeilen[size_t(z)].box.breite());
  const auto passt = [&](size_t i) { return i + 1 < nummern.size() && anschluss(zeile(i), zeile(i + 1)); };
  const auto gehtWeiter = [&](size_t i) {  // the next word had no room
    return passt(i) && zeile(i).box.breite() + wortlaut(zeile(i + 1)).wort > breiteste;
  };
  bool unten = false;
  for (size_t i = 0; i < nummern.size(); ++i) {
    if (!reihe(nummern[i]).empty() || !(passt(i) || (i > 0 && passt(i - 1)))) continue;
    if (!gehtWeiter(i)) return false;
    unten |= i == 0 || !gehtWeiter(i - 1);
  }
  return unten;
}

// Each ends with the line that has neighbours.
std::vector<std::vector<int>> Seitenaufbau::Leser::zellen(const std::vector<int>& nummern) const {
  std::vector<std::vector<int>> aus(1);
  for (const int z : nummern) {
    if (!aus.back().empty() && !reihe(aus.back().back()).empty()) aus.emplace_back();
    aus.back().push_back(z);
  }
  return aus;
}

// Whether an entry on the left begins beside the lower line: then that begins one, too. But numbers count lines.
bool Seitenaufbau::Leser::beginntReihe(int oben, int unten) const {
  const std::set<int> davor = reihe(oben);
  const int spalte = _a._zeilen[size_t(unten)].spalte;
  return std::ranges::any_of(reihe(unten), [&](int i) {
    const Zeile& p = _a._zeilen[size_t(i)];
    if (davor.empty() && _mittige.contains(std::minmax(spalte, p.spalte)) && inDreien(oben, unten)) return false;
    const bool zahl = getrimmt(p.text).find_first_not_of("0123456789") == std::string::npos;
    return !davor.contains(i) && !zahl && p.box.rechts < _a._zeilen[size_t(unten)].box.links && p.absatz >= 0 &&
           !_a._spalten[size_t(p.spalte)].laufend && !_a._spalten[size_t(p.spalte)].wechselnd &&
           _a._absaetze[size_t(p.absatz)].zeilen[0] == i;
  });
}

// Whether two lines stand as far apart as rows of their table, of which one has nothing beside it: an entry with an
// empty cell, or the title above. Only where lines of one cell can stand so, too, the first of them begins a row.
bool Seitenaufbau::Leser::eigeneReihe(int oben, int unten) const {
  constexpr double GENAU = 0.03, ZEILE = 1.4;  // of the pitch; font sizes from line to line in a cell
  const bool begonnen = !reihe(oben).empty();
  if (begonnen == !reihe(unten).empty() || inDreien(oben, unten)) return false;
  const auto abstand = [&](int a, int b) {
    return _a._zeilen[size_t(a)].grundlinie - _a._zeilen[size_t(b)].grundlinie;
  };
  const auto gleichGross = [&](int a, int b) {  // a title and what is said below it are one row
    const double em = _a._zeilen[size_t(a)].groesse;
    return std::fabs(em - _a._zeilen[size_t(b)].groesse) < GLEICH * em;
  };
  const int spalte = _a._zeilen[size_t(unten)].spalte;
  const auto [ort, neu] = _reihenabstaende.try_emplace(spalte);
  const auto links = [&](const Spalte& s) { return _a._zeilen[size_t(s.zeilen[0])].box.links; };
  for (const Spalte& s : _a._spalten) {  // a long name can part its column
    if (!neu || std::fabs(links(s) - links(_a._spalten[size_t(spalte)])) > BUENDIG) continue;
    for (size_t i = 1; i < s.zeilen.size(); ++i)
      if (!reihe(s.zeilen[i - 1]).empty() && !reihe(s.zeilen[i]).empty() && gleichGross(s.zeilen[i - 1], s.zeilen[i]))
        ort->second.push_back(abstand(s.zeilen[i - 1], s.zeilen[i]));
  }
  const double hier = abstand(oben, unten);
  return (!begonnen || hier > ZEILE * _a._zeilen[size_t(oben)].groesse ||
          (wortlaut(_a._zeilen[size_t(unten)]).mitten && !wortlaut(_a._zeilen[size_t(oben)]).offen &&
           !_folge.eineZelle(size_t(oben), size_t(unten)))) &&
         std::ranges::any_of(ort->second, [&](double d) { return std::fabs(d - hier) < GENAU * hier; });
}

// Whether all of it is bold, or italic.
bool Seitenaufbau::Leser::durchweg(const Zeile& z, bool SchriftStil::*stil) const {
  return std::ranges::all_of(z.stuecke, [&](const Textstueck& s) {
    const FPDF_FONT schrift = FPDFTextObj_GetFont(s.objekt);
    auto ort = _stile.find(schrift);
    if (ort == _stile.end()) ort = _stile.emplace(schrift, schriftStil(schrift)).first;
    return ort->second.*stil;
  });
}

// The columns of the cells that its row in a table has, from left to right.
std::vector<int> Seitenaufbau::Leser::zellenSpalten(int zeile) const {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  const Zeile& z = zeilen[size_t(zeile)];
  std::vector<std::pair<double, int>> zellen{{z.box.links, z.spalte}};
  for (const int schritt : {-1, 1})
    for (size_t k = size_t(zeile) + size_t(schritt); k < zeilen.size(); k += size_t(schritt)) {
      if (std::fabs(zeilen[k].grundlinie - z.grundlinie) > REIHE * z.groesse) break;
      if (zeilen[k].traeger < 0 && _a.reihenweise(z.spalte, zeilen[k].spalte))
        zellen.emplace_back(zeilen[k].box.links, zeilen[k].spalte);
    }
  std::ranges::sort(zellen);
  std::vector<int> aus;
  for (const auto& [links, spalte] : zellen) aus.push_back(spalte);
  return aus;
}

// Spreadsheets set cells at the foot of their rows, or in the middle, with hardly more white between rows than between
// the lines of a cell. But that is always the same. Nothing: rows stand as close, or no cell has several lines.
std::optional<Seitenaufbau::Leser::Zellzeilen> Seitenaufbau::Leser::zellzeilen(const Spalte& spalte) const {
  constexpr double ENG = 1.6;     // font sizes from line to line in a cell
  constexpr size_t SPALTEN = 3;   // at least: text beside text has rows of its own
  constexpr size_t MEISTE = 200;  // lines
  if (spalte.zeilen.size() > MEISTE) return {};
  std::map<int, size_t> zellen;
  size_t meiste = 0;
  for (const int i : spalte.zeilen) meiste = std::max(meiste, zellen[i] = zellenSpalten(i).size());
  if (meiste < SPALTEN) return {};
  Zellzeilen aus{.abstand = 1e9};
  for (const auto& [i, anzahl] : zellen) {
    if (anzahl == meiste) aus.volle.insert(i);
    if (anzahl < 2) continue;
    const Zeile& z = _a._zeilen[size_t(i)];
    aus.breiteste = std::max(aus.breiteste, z.box.breite());
    aus.oben = std::max(aus.oben, z.grundlinie);
    aus.unten = std::min(aus.unten, z.grundlinie);
  }
  double reihe = 1e9;
  for (size_t i = 1; i < spalte.zeilen.size(); ++i) {
    const int oben = spalte.zeilen[i - 1], unten = spalte.zeilen[i];
    const Zeile &a = _a._zeilen[size_t(oben)], &b = _a._zeilen[size_t(unten)];
    const double d = a.grundlinie - b.grundlinie;
    if (std::fabs(a.groesse - b.groesse) > GLEICH * a.groesse || d < ENGSTE * a.groesse || d > ENG * a.groesse)
      continue;
    double& kleinster = aus.volle.contains(oben) && aus.volle.contains(unten) ? reihe : aus.abstand;
    kleinster = std::min(kleinster, d);
  }
  return reihe < 1e8 && reihe > aus.abstand + MEHR_WEISS ? std::optional(std::move(aus)) : std::nullopt;
}

// Whether a rule ends its cell: then the room beside it is no guess.
bool Seitenaufbau::Leser::vorLinie(const Zeile& z) const {
  return std::ranges::any_of(_a._senkrechte, [&](const Kante& k) {
    return k.von < z.grundlinie && k.bis > z.grundlinie && k.ort > z.box.rechts && k.ort < z.rechts + z.groesse;
  });
}

// Wider than both lines, or the short one above the first footnote: "1See page 4".
bool Seitenaufbau::Leser::trennlinie(const Zeile& a, const Zeile& b) const {
  const bool fussnote = b.text.size() > 1 && b.text[0] == '1' && istLetter({char32_t(b.text[1])});
  return std::ranges::any_of(_a._waagrechte, [&](const Kante& k) {
    return k.ort < a.grundlinie - REIHE * a.groesse && k.ort > b.grundlinie + NAECHSTE * b.groesse &&
           k.von < std::min(a.box.links, b.box.links) + 1 &&
           (fussnote || k.bis > std::max(a.box.rechts, b.box.rechts) + SPALTENLUECKE * a.groesse);
  });
}

// Whether the look of two lines lets them be of one paragraph.
bool Seitenaufbau::Leser::anschluss(const Zeile& a, const Zeile& b) const {
  constexpr double MITTIG = 1.7;  // font sizes from line to line, where only their right ends or middles agree
  const double em = a.groesse, d = a.grundlinie - b.grundlinie;
  if (a.verbund != b.verbund) return false;
  if (a.verbund != 0) return d > NAECHSTE * em && d < FERNSTE * em;
  if (_folge.einText(size_t(&a - _a._zeilen.data()), size_t(&b - _a._zeilen.data())) == false) return false;
  if (eigeneNetzadresse(a, b)) return false;
  const double leer = std::max(BUENDIG, LEERE * em);  // people leave a blank behind the last word
  if (std::fabs(b.stuecke[0].groesse - a.stuecke[0].groesse) > GLEICH * em || d < ENGSTE * em || d > FERNSTE * em)
    return false;
  const Wortlaut &oben = wortlaut(a), &unten = wortlaut(b);
  if (!unten.buchstaben || unten.punkt || oben.verzeichnis || unten.verzeichnis) return false;  // drawn lines, entries
  if ((istNummer(a.text) && istNummer(b.text)) || sagtNichts(b.text)) return false;  // dates, prices; empty cells
  if (_mitZeichen[size_t(&b - _a._zeilen.data())] || oben.vonRechts != unten.vonRechts) return false;
  const auto schriftVon = [](const Textstueck& s) { return FPDFTextObj_GetFont(s.objekt); };
  const FPDF_FONT schrift = schriftVon(b.stuecke[0]);  // a line can end in that of the words that stand out
  if (schrift != schriftVon(a.stuecke[0]) && schrift != schriftVon(a.stuecke.back())) {
    const auto anders = [&](bool SchriftStil::*stil) { return durchweg(a, stil) != durchweg(b, stil); };
    if (anders(&SchriftStil::fett)) return false;                     // one is a heading
    if (oben.satzende && anders(&SchriftStil::kursiv)) return false;  // a note, a place below what happens there
  }
  // A date, and what happens then; a question and its answer. Sentences can change their colour.
  if ((!unten.mitten || oben.satzende || oben.frage) && !oben.offen && !oben.weiter && oben.farbe && unten.farbe &&
      oben.farbe != unten.farbe)
    return false;
  const double einzug = oben.vonRechts ? b.box.rechts - a.box.rechts : a.box.links - b.box.links;
  const bool haengend =
      haengtEin(einzug, em) && (oben.listenzeichen || _haengende.contains(int(&b - _a._zeilen.data())));
  const double versatz = std::fabs(a.box.mitte().x - b.box.mitte().x);
  const bool mittig = versatz < 1 && std::fabs(einzug) > kantenspiel(a);  // on posters their left ends are close, too
  return (!mittig && (std::fabs(einzug) < OHNE_EINZUG * em || (einzug > 0 && einzug < EINZUG * em) || haengend)) ||
         (d < MITTIG * em && (std::fabs(a.box.rechts - b.box.rechts) < leer || versatz < leer));
}

// Whether a sentence goes on below for want of room. Cells can look like that, but others stand beside them.
bool Seitenaufbau::Leser::imSatz(int oben, int unten, const Spalte& spalte) const {
  const Wortlaut &a = _wortlaute[size_t(oben)], &b = _wortlaute[size_t(unten)];
  if (!a.satz || ((a.satzende || a.frage) && !b.mitten)) return false;
  const auto rechts = [&](int i) { return _a._zeilen[size_t(i)].box.rechts; };
  return rechts(oben) + b.wort > rechts(*std::ranges::max_element(spalte.zeilen, {}, rechts)) && reihe(oben).empty() &&
         reihe(unten).empty();
}

// How far apart the paragraphs of a column stand where they have a little room between them, as the entries of a slide:
// that is always the same, and nothing goes on behind it, as it does behind lines that stand closer. 1e9: unknown.
double Seitenaufbau::Leser::absatzabstand(const std::vector<int>& zeilen) const {
  constexpr double GENAU = 0.02;
  std::vector<std::pair<double, bool>> schritte;  // and whether a sentence goes on there
  for (size_t i = 1; i < zeilen.size(); ++i) {
    const Zeile &a = _a._zeilen[size_t(zeilen[i - 1])], &b = _a._zeilen[size_t(zeilen[i])];
    const double d = a.grundlinie - b.grundlinie;
    if (std::fabs(a.groesse - b.groesse) < GLEICH * a.groesse && d > ENGSTE * a.groesse && d < FERNSTE * a.groesse &&
        !wortlaut(b).verzeichnis)
      schritte.emplace_back(d, wortlaut(b).mitten);
  }
  std::ranges::sort(schritte);
  double laufend = 1e9;  // the closest lines of one sentence
  double aus = 1e9;
  for (size_t von = 0, bis = 0; von < schritte.size(); von = bis) {
    const double d = schritte[von].first;
    bool mitten = false;
    for (; bis < schritte.size() && schritte[bis].first < (1 + GENAU) * d; ++bis) mitten |= schritte[bis].second;
    const bool mehrere = bis - von > 1;
    if (mitten && mehrere) aus = 1e9;  // other text has its lines further apart: that was the one below its headings
    if (mitten)
      laufend = std::min(laufend, d);
    else if (mehrere && aus > d && d > (1 + GLEICH) * laufend)
      aus = d;
  }
  return aus;
}

// A row of a table that one text holds. Justified lines of few words have wide gaps, too.
bool Seitenaufbau::Leser::zerrissen(const Zeile& z) const { return z.luecken && !(z.block && reichtBis(z, *z.rand)); }

// Where entries begin with small letters: there is nothing above that could go on in them. And whether any line of the
// page surely goes on below: else short ones do not either.
void Seitenaufbau::Leser::anfaengeLesen() {
  const std::vector<Zeile>& zeilen = _a._zeilen;
  const auto darueber = [&](size_t i) -> std::optional<size_t> {  // the line that could go on in this one
    const Zeile& z = zeilen[i];
    for (size_t k = i; k-- > 0 && zeilen[k].grundlinie - z.grundlinie < FERNSTE * z.groesse;)
      if (zeilen[k].traeger < 0 && untereinander(zeilen[k].box, z.box) > 0 && anschluss(zeilen[k], z)) return k;
    return {};
  };
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const Zeile& z = zeilen[i];
    if (z.traeger >= 0) continue;
    if (const std::optional<size_t> k = darueber(i)) {
      const Wortlaut& oben = _wortlaute[*k];
      _gebrochen = _gebrochen || oben.komma || oben.getrennt || oben.offen || z.rand;
      if (_wortlaute[i].mitten && !oben.komma)  // "Dear Sir," has its text below some white
        _satzschritte.emplace_back(z.groesse, zeilen[*k].grundlinie - z.grundlinie);
    } else if (_wortlaute[i].kleinerAnfang && !z.rand) {
      _kleineAnfaenge.push_back(z.box.links);
    }
  }
}

// Whether small letters tell nothing in the column of this text, which begins with this line.
bool Seitenaufbau::Leser::beginntKlein(int zeile) const {
  return wortlaut(_a._zeilen[size_t(zeile)]).kleinerAnfang || std::ranges::any_of(_kleineAnfaenge, [&](double links) {
           return std::fabs(links - _a._zeilen[size_t(zeile)].box.links) < BUENDIG;
         });
}

// Whether a line that begins something new stands further below than all those of its size in which a sentence goes on:
// a greeting below the last sentence of a letter, which a table parts from the others.
bool Seitenaufbau::Leser::weiterAlsSaetze(int oben, int unten) const {
  const Zeile &a = _a._zeilen[size_t(oben)], &b = _a._zeilen[size_t(unten)];
  if (wortlaut(b).mitten || wortlaut(a).offen || wortlaut(a).komma) return false;
  double weiteste = 0;
  for (const auto& [groesse, schritt] : _satzschritte)
    if (std::fabs(groesse - a.groesse) < GLEICH * a.groesse) weiteste = std::max(weiteste, schritt);
  return weiteste > 0 && a.grundlinie - b.grundlinie > ABSATZ * weiteste;
}

// Whether a line begins with a time, a date or an account as others of its column do: then it is an entry.
bool Seitenaufbau::Leser::beginntWieAndere(int zeile) const {
  constexpr std::ptrdiff_t MEHRERE = 3;
  constexpr std::ptrdiff_t ANTEIL = 5;  // one line in so many: in running text numbers come there by chance
  const Zeile& z = _a._zeilen[size_t(zeile)];
  if (wortlaut(z).anfang.empty()) return false;
  const std::vector<int>& alle = _a._spalten[size_t(z.spalte)].zeilen;
  const auto gleiche = std::ranges::count_if(alle, [&](int i) {
    return wortlaut(_a._zeilen[size_t(i)]).anfang == wortlaut(z).anfang &&
           std::fabs(_a._zeilen[size_t(i)].box.links - z.box.links) < z.groesse;
  });
  return gleiche >= MEHRERE && ANTEIL * gleiche >= std::ssize(alle);
}

void Seitenaufbau::Leser::absaetze() {
  anfaengeLesen();
  bekannteAbsaetze();
  geschriebeneAbsaetze();
  struct Lauf {
    std::vector<int> zeilen{};
    double abstand = 0;  // in font sizes
  };
  std::vector<const Spalte*> folge;  // from the left, running text last: cells ask what begins on their left
  for (const Spalte& s : _a._spalten) folge.push_back(&s);
  std::ranges::stable_sort(
      folge, {}, [&](const Spalte* s) { return std::pair(s->laufend, _a._zeilen[size_t(s->zeilen[0])].box.links); });
  for (const Spalte* spalte : folge) {
    const Spalte& s = *spalte;
    const bool unten = untenBuendig(s);
    std::vector<int> offene;  // of which the file says nothing
    std::ranges::copy_if(s.zeilen, std::back_inserter(offene),
                         [&](int i) { return _a._zeilen[size_t(i)].verbund == 0 && _a._zeilen[size_t(i)].absatz < 0; });
    const double absatzweit = absatzabstand(offene) - BUENDIG / 2;
    std::vector<Lauf> laeufe;
    std::vector<int> zeilen;
    double abstand = 0;
    for (size_t i = 0; i < offene.size(); ++i) {
      const auto schritt = [&](size_t k) {  // down to the next line, if it can go on there
        if (k + 1 >= offene.size()) return 1e9;
        const Zeile &a = _a._zeilen[size_t(offene[k])], &b = _a._zeilen[size_t(offene[k + 1])];
        const double d = a.grundlinie - b.grundlinie;
        if (d > absatzweit && !wortlaut(b).mitten) return 1e9;
        return anschluss(a, b) && !trennlinie(a, b) && !zerrissen(a) && !zerrissen(b) ? d : 1e9;
      };
      // A word in italics or in another script can move its line down, or the next one, in the middle of a sentence.
      const double gleich = i + 1 < offene.size() && imSatz(offene[i], offene[i + 1], s) ? ABSATZ : 1 + GLEICH;
      zeilen.push_back(offene[i]);
      // Behind lines that stand further apart, the first one of a paragraph goes with it.
      const bool beginntEnger = zeilen.size() > 1 && schritt(i + 1) < schritt(i) / gleich;
      const double d = beginntEnger ? 1e9 : schritt(i);
      // With room between paragraphs, closer neighbours belong together.
      const bool naeher = zeilen.size() == 1 && schritt(i + 1) < d / gleich;
      if (d < 1e9 && !naeher && (zeilen.size() == 1 || std::fabs(d - abstand) < (gleich - 1) * abstand)) {
        abstand = d;
        continue;
      }
      laeufe.push_back({std::exchange(zeilen, {}), abstand / _a._zeilen[size_t(offene[i])].groesse});
    }
    // Two lines far apart are two paragraphs where others of their size stand closer, and no third line follows at such
    // a pitch.
    const auto zwei = [&](const Lauf& l) {
      const double groesse = _a._zeilen[size_t(l.zeilen[0])].groesse;
      return l.zeilen.size() == 2 &&
             (weiterAlsSaetze(l.zeilen[0], l.zeilen[1]) ||
              std::ranges::any_of(laeufe,
                                  [&](const Lauf& k) {
                                    return k.zeilen.size() > 1 && l.abstand > ABSATZ * k.abstand &&
                                           std::fabs(_a._zeilen[size_t(k.zeilen[0])].groesse - groesse) <
                                               GLEICH * groesse;
                                  })) &&
             std::ranges::none_of(laeufe, [&](const Lauf& k) {
               return k.zeilen.size() > 2 && std::fabs(l.abstand - k.abstand) < GLEICH * l.abstand;
             });
    };
    // Where verses end, the writer says: each line of a hymn is a text of its own. Stanzas have as many lines.
    std::set<size_t> strophen;
    std::vector<int> umbrueche;
    double versende = -1e9;
    for (const Lauf& l : laeufe) {
      umbrueche.push_back(gewollteUmbrueche(l.zeilen));
      if (umbrueche.back() <= 1) continue;
      strophen.insert(l.zeilen.size());
      for (const int z : l.zeilen) versende = std::max(versende, _a._zeilen[size_t(z)].box.rechts);
    }
    // Two lines tell little. But in a play they are verses, too, when the next word had room beside the longest verse.
    const auto zweiVerse = [&](const Lauf& l) {
      constexpr double KNAPP = 1.05;  // of a word that just fits
      return l.zeilen.size() == 2 &&
             versende - _a._zeilen[size_t(l.zeilen[0])].box.rechts > KNAPP * _wortlaute[size_t(l.zeilen[1])].wort;
    };
    const auto vers = [&](const Lauf& l) {
      return umbrueche[size_t(&l - laeufe.data())] > 0 && strophen.contains(l.zeilen.size());
    };
    std::vector<std::vector<int>> texte;
    for (const Lauf& l : laeufe)
      if (zwei(l) || vers(l) || zweiVerse(l))
        for (const int z : l.zeilen) texte.push_back({z});
      else
        for (const std::vector<int>& zelle : unten ? zellen(l.zeilen) : std::vector<std::vector<int>>{l.zeilen})
          std::ranges::move(lauf(zelle, s), std::back_inserter(texte));
    for (std::vector<int>& text : eintraege(std::move(texte), s)) absatz(std::move(text), s);
  }
}

// Where nearly each line of a column is an entry of its own, a name that fills its line is one, too, and no first line
// of a longer text: rows stand as far apart there.
std::vector<std::vector<int>> Seitenaufbau::Leser::eintraege(std::vector<std::vector<int>> texte,
                                                             const Spalte& spalte) const {
  constexpr int MEHRERE = 2;      // entries, and so many times more than lines that seem to go on
  constexpr double GENAU = 0.03;  // of the pitch
  if (spalte.laufend) return texte;
  const auto abstand = [&](int oben, int unten) {
    return _a._zeilen[size_t(oben)].grundlinie - _a._zeilen[size_t(unten)].grundlinie;
  };
  const auto einzeln = [&](int oben, int unten) {
    const Wortlaut &a = _wortlaute[size_t(oben)], &b = _wortlaute[size_t(unten)];
    if (!a.kurz || a.komma || a.offen || b.mitten) return false;
    const std::vector<std::string> worte = woerter(_a._zeilen[size_t(oben)].text);
    if (!a.kleinerAnfang && beginntMitten(zuUtf32(worte.back())[0])) return false;      // "Neue Lampen, alte"
    static const Muster VORWAHL("^0[1-9][0-9]{1,4}$"), RUFNUMMER("^[0-9]{2,4}[.,]?$");  // "Praxis, 034297" and "555 40"
    if (worte.size() > 1 && !VORWAHL.teile(worte.back()).empty() &&
        !RUFNUMMER.teile(woerter(_a._zeilen[size_t(unten)].text)[0]).empty())
      return false;
    int getrennte = 0, verbundene = 0;
    const auto zaehlen = [&](int i, int k, int& anzahl) {
      anzahl += std::fabs(abstand(i, k) - abstand(oben, unten)) < GENAU * abstand(oben, unten);
    };
    for (size_t t = 0; t < texte.size(); ++t) {
      for (size_t i = 1; i < texte[t].size(); ++i) zaehlen(texte[t][i - 1], texte[t][i], verbundene);
      if (t > 0) zaehlen(texte[t - 1].back(), texte[t][0], getrennte);
    }
    return _gebrochen ? getrennte >= MEHRERE && getrennte > MEHRERE * verbundene : getrennte > 0;
  };
  std::vector<std::vector<int>> aus;
  for (const std::vector<int>& text : texte)
    for (size_t i = 0; i < text.size(); ++i) {
      if (i == 0 || einzeln(text[i - 1], text[i])) aus.emplace_back();
      aus.back().push_back(text[i]);
    }
  return aus;
}

// How many signs there are that the writer ended these lines, and not their width: a sentence that goes on below,
// although the next word had room beside the longest line; pauses that stand at the ends of short lines, not within.
int Seitenaufbau::Leser::gewollteUmbrueche(const std::vector<int>& nummern) const {
  constexpr size_t WENIGSTE = 3;  // lines
  constexpr double KNAPP = 1.05;  // of a word that just fits
  if (nummern.size() < WENIGSTE || wortlaut(_a._zeilen[size_t(nummern[0])]).vonRechts) return 0;
  std::vector<PdfRechteck> boxen;
  double rechteste = -1e9, breiteste = 0;
  for (const int i : nummern) {
    const Zeile& z = _a._zeilen[size_t(i)];
    if (z.block) return 0;
    boxen.push_back(z.box);
    rechteste = std::max(rechteste, z.box.rechts);
    breiteste = std::max(breiteste, z.box.breite());
  }
  const TextAusrichtung ausrichtung = ausrichtungErkennen(boxen);
  if (ausrichtung == TextAusrichtung::block) return 0;
  const auto pause = [](const std::string& wort) {
    return std::string_view(",;.:!?").find(wort.back()) != std::string::npos;
  };
  size_t zeichen = 0, kurze = 0, pausen = 0, innen = 0, luecken = 0;
  for (size_t i = 0; i + 1 < nummern.size(); ++i) {
    const Zeile& z = _a._zeilen[size_t(nummern[i])];
    const Wortlaut& danach = _wortlaute[size_t(nummern[i + 1])];
    const double frei = ausrichtung == TextAusrichtung::links ? rechteste - z.box.rechts : breiteste - z.box.breite();
    const bool kurz = z.rechts - z.box.rechts > KNAPP * danach.wort;  // not beside a picture
    zeichen += kurz && danach.kleinerAnfang && frei > KNAPP * danach.wort;
    kurze += kurz;
    const std::vector<std::string> worte = woerter(z.text);
    pausen += pause(worte.back());
    innen += size_t(std::count_if(worte.begin(), worte.end() - 1, pause));
    luecken += worte.size() - 1;
  }
  const size_t umbrueche = nummern.size() - 1;
  if (2 * kurze > umbrueche && 5 * pausen >= 3 * umbrueche && pausen * luecken > 2 * innen * umbrueche) zeichen += 2;
  return int(zeichen);
}

// Whether most of these lines, which read from the right, ended for want of room. Their words have no capitals to tell
// the lines of an address from those of a sentence, but those are short.
bool Seitenaufbau::Leser::laeuftNachLinks(const std::vector<int>& nummern) const {
  const auto z = [&](size_t i) -> const Zeile& { return _a._zeilen[size_t(nummern[i])]; };
  size_t laengste = 0;
  for (size_t i = 1; i < nummern.size(); ++i)
    if (z(i).box.links < z(laengste).box.links) laengste = i;
  constexpr size_t LANG = 35;  // characters
  int volle = 0, offene = 0;
  for (size_t i = 0; i + 1 < nummern.size(); ++i) {
    if (i == laengste) continue;
    const bool voll = z(i).box.links - wortlaut(z(i + 1)).wort < z(laengste).box.links;
    ++(voll && wortlaut(z(i)).laenge >= LANG ? volle : offene);
  }
  return volle > offene;
}

// The picture below which this line stands, in the middle; null: none.
const PdfRechteck* Seitenaufbau::Leser::bildDarueber(const Zeile& z) const {
  if (z.kasten < 0) return nullptr;
  const PdfRechteck& bild = _a._grafiken[size_t(z.kasten)].box;
  const bool mittig = std::fabs(bild.mitte().x - z.box.mitte().x) < BUENDIG && z.box.breite() < bild.breite() + BUENDIG;
  return mittig && z.box.mitte().y < bild.unten ? &bild : nullptr;
}

// Lines that look alike: those after which there was room for the next word end a paragraph.
std::vector<std::vector<int>> Seitenaufbau::Leser::lauf(const std::vector<int>& nummern, const Spalte& spalte) {
  constexpr double KNAPP = 1.05, KUERZER = 0.25;  // of a word that just fits; font sizes of a line that is not full
  constexpr double ZELLENRAND = 3;                // … of the white that a cell can have before the next one
  std::optional<double> rand = laufrand(nummern);
  if (!rand) rand = _a._zeilen[size_t(nummern[0])].rand;
  // The street of an address and its town are lines of their own, however narrow a label is.
  bool adresse = false;
  for (size_t k = 0; k < nummern.size(); ++k) adresse = adresse || anschrift(nummern, k);
  for (const int i : nummern) adresse = adresse && !wortlaut(_a._zeilen[size_t(i)]).mitten;
  if (spalte.zellen || adresse) rand.reset();
  const bool posten = rand && postenliste(nummern), nachLinks = laeuftNachLinks(nummern);
  const auto [bekannte, neu] = _zellzeilen.try_emplace(&spalte);
  if (neu) bekannte->second = zellzeilen(spalte);
  const std::optional<Zellzeilen>& zellen = bekannte->second;
  std::vector<std::vector<int>> aus;
  std::vector<int> teil;
  double breiteste = 0;
  for (size_t i = 0; i < nummern.size(); ++i) {
    const Zeile& a = _a._zeilen[size_t(nummern[i])];
    if (teil.empty()) breiteste = a.box.breite();
    teil.push_back(nummern[i]);
    if (i + 1 == nummern.size()) break;
    const Zeile& b = _a._zeilen[size_t(nummern[i + 1])];
    breiteste = std::max(breiteste, b.box.breite());
    const bool vonRechts = wortlaut(a).vonRechts;
    const double einzug = vonRechts ? b.box.rechts - a.box.rechts : a.box.links - b.box.links;
    const bool fort = wortlaut(b).mitten;
    const bool ausgerueckt = _haengende.contains(teil.size() == 1 ? nummern[i + 1] : teil[1]);  // its first line
    const bool haengend =
        teil.size() == 1 && haengtEin(einzug, a.groesse) && (wortlaut(a).listenzeichen || ausgerueckt);
    const bool rechtsBuendig =
        std::fabs(a.box.rechts - b.box.rechts) < std::max(BUENDIG, LEERE * a.groesse) && !rand && !fort;
    const bool linksBuendig =
        (haengend || einzug > -OHNE_EINZUG * a.groesse) && einzug < (rechtsBuendig ? OHNE_EINZUG : EINZUG) * a.groesse;
    const double naechstes = KNAPP * wortlaut(b).wort;
    // One long word cannot be stretched: it ends no paragraph, even if the next word seems to fit by a hair.
    const bool einWort = a.block && wortlaut(a).einWort && !wortlaut(a).satzende;
    const double knapp = naechstes + (einWort && fort ? NAECHSTE * a.groesse : 0);
    bool ende = breiteste - a.box.breite() - (linksBuendig ? std::max(einzug, 0.0) : 0) > knapp;
    const double grenze = this->grenze(nummern[i]);
    // In a column of running text smaller notes end where that does.
    const bool imLauftext = !rand && !adresse && spalte.laufend && a.box.rechts < spalte.rand + BUENDIG;
    const double r = std::min({a.rechts, rand.value_or(1e9), adresse ? 1e9 : a.rand.value_or(1e9), grenze,
                               imLauftext ? spalte.rand + BUENDIG : 1e9});
    double frei = vonRechts ? a.box.links - a.links : r - a.box.rechts;
    if (!vonRechts && !rand && wortlaut(a).offen) frei -= ZELLENRAND * a.groesse;
    if (!linksBuendig) {
      double links = a.box.links - a.links, rechts = r - a.box.rechts;
      if (const PdfRechteck* bild = a.kasten == b.kasten ? bildDarueber(a) : nullptr) {  // a caption is no wider
        links = std::min(links, a.box.links - bild->links);
        rechts = std::min(rechts, bild->rechts - a.box.rechts);
      }
      frei = rechtsBuendig ? links : 2 * std::min(links, rechts);
    }
    const bool imSatz =
        spalte.zellen && frei < naechstes + NAECHSTE * a.groesse && satzGehtWeiter(nummern[i], nummern[i + 1]);
    const bool reihen = !imSatz && andereReihe(nummern[i], nummern[i + 1]);
    // Cells go on in lines that others of their row do not have, and so does text beside text.
    const std::vector<int> hier = zellenSpalten(nummern[i]), dort = zellenSpalten(nummern[i + 1]);
    const bool ganzeReihen = reihen && hier.front() == dort.front() && hier.back() == dort.back();
    if (rand ? ganzeReihen && (hier.size() > 2 || !wortlaut(a).text) : reihen) ende = true;
    if (!imSatz && (beginntReihe(nummern[i], nummern[i + 1]) || eigeneReihe(nummern[i], nummern[i + 1]))) ende = true;
    // "… am Wettbewerb. Versäumte Tage:" is no label: a long line had no room for the number.
    const bool voll = wortlaut(a).laenge > LANGE_ANGABE && frei <= naechstes;
    // Cells have no indents, and behind a colon their answer stands.
    if (grenze < 1e9 && !vonRechts && (einzug > OHNE_EINZUG * a.groesse || (wortlaut(a).frage && !voll))) ende = true;
    const bool langesWort = einWort && frei <= knapp;
    if (!langesWort && frei > naechstes &&
        (vonRechts
             ? !nachLinks
             : !fort || rand ||
                   (wortlaut(a).kurz && wortlaut(b).kleinerAnfang && beginntKlein(teil[0]) && !wortlaut(a).getrennt)))
      ende = true;
    if (beginntWieAndere(nummern[i + 1]) && !wortlaut(a).offen && !wortlaut(a).getrennt) ende = true;
    // The longest cell tells how wide all are: somebody ended a line that had room.
    if (!rand && grenze < 1e9 && !vonRechts && linksBuendig && !wortlaut(a).offen && !imSatz &&
        spalte.ende - a.box.rechts > naechstes)
      ende = true;
    if (-einzug > OHNE_EINZUG * a.groesse && linksBuendig && !haengend) ende = true;
    // Among justified lines only the last one of a paragraph is shorter.
    if (a.block && !vonRechts && !langesWort && a.box.rechts < *a.rand - KUERZER * a.groesse) ende = true;
    // Beside a picture the lines are shorter: they are set for themselves.
    if (a.rand && b.rand && std::fabs(*a.rand - *b.rand) > a.groesse &&
        std::min(a.rechts, b.rechts) < std::max(*a.rand, *b.rand) - a.groesse)
      ende = true;
    // In a list only a sign begins an entry: what stands below the words of one belongs to it, however short that was.
    const bool eintrag = (_mitZeichen[size_t(teil[0])] || ausgerueckt) && std::fabs(einzug) < OHNE_EINZUG * a.groesse;
    const bool offen = wortlaut(a).gezaehlt && !reihen && std::fabs(einzug) < OHNE_EINZUG * a.groesse &&
                       std::string_view(".;").find(getrimmt(a.text).back()) == std::string_view::npos;
    const bool tabelle = wortlaut(a).frage && !fort && !reihe(nummern[i + 1]).empty();  // "… wie folgt:"
    if ((eintrag || haengend || offen) && !tabelle && !vonRechts && !wortlaut(b).listenzeichen) ende = false;
    // In a column of the page text that runs on has nothing beside it.
    const bool eigenerPosten = posten || (a.seitenspalte >= 0 && !fort) || (ganzeReihen && nebenNummer(nummern[i]));
    if (eigenerPosten && !ausgerueckt && nebenNummer(nummern[i + 1])) ende = true;
    if (!rand && (anschrift(nummern, i) || anschrift(nummern, i + 1) || (wortlaut(a).angabe && wortlaut(b).angabe)))
      ende = ende || !voll;
    // What stands above a table or below it has lines as far apart as it likes.
    const bool inTabelle = zellen && a.grundlinie >= zellen->unten && b.grundlinie <= zellen->oben;
    if (zellen && a.grundlinie - b.grundlinie > zellen->abstand + MEHR_WEISS)
      ende = ende || inTabelle;
    else if (zellen && !(zellen->volle.contains(nummern[i]) && zellen->volle.contains(nummern[i + 1])) &&
             !(vorLinie(a) && a.rechts - a.links > a.box.breite() + ersteswort(b)) &&
             a.box.breite() + ersteswort(b) > zellen->breiteste)  // else its writer ended the line
      ende = false;
    if (_ausgerueckte.contains(nummern[i + 1])) ende = true;
    if (!fort && !wortlaut(a).offen && getrimmt(a.text).ends_with("__")) ende = true;  // a blank to fill in, a next one
    if (ende) aus.push_back(std::exchange(teil, {}));
  }
  aus.push_back(std::move(teil));
  return aus;
}

// The smallest frame around it, or the page.
const PdfRechteck& Seitenaufbau::Leser::rahmenUm(const Zeile& z) const {
  const PdfRechteck* rahmen = &_a._seite;
  for (const Grafik& g : _a._grafiken)
    if (g.box.links < z.box.links && g.box.rechts > z.box.rechts && g.box.unten < z.grundlinie &&
        g.box.oben > z.box.mitte().y && g.box.hoehe() > z.groesse && g.box.breite() < rahmen->breite())
      rahmen = &g.box;
  return *rahmen;
}

// The white that a frame keeps around a line that fills it. A long sentence ends as far from its edge as it begins by
// chance, when its next word had no room.
static double polster(const PdfRechteck& rahmen, double groesse) {
  constexpr double VOLL = 0.04;  // of the frame
  return std::max(std::min(groesse, POLSTER), VOLL * rahmen.breite());
}

bool Seitenaufbau::Leser::inDerMitte(const Zeile& z) const {
  const PdfRechteck& rahmen = rahmenUm(z);
  const double weiss = &rahmen == &_a._seite ? z.groesse : polster(rahmen, z.groesse);
  return std::fabs(rahmen.mitte().x - z.box.mitte().x) < kantenspiel(z) && z.box.links - rahmen.links > weiss;
}

// Whether lines above and below, some longer than others, have their middle where this one has. The letters of a large
// script reach over their own edges.
bool Seitenaufbau::Leser::unterMittigen(const Zeile& z) const {
  constexpr double SCHWUNG = 0.15;  // font sizes
  const auto weg = [](const Zeile& a, const Zeile& b, double PdfRechteck::*kante) {
    return std::fabs(a.box.*kante - b.box.*kante);
  };
  std::vector<const Zeile*> mittige;
  for (const Zeile& k : _a._zeilen)
    if (&k != &z && k.traeger < 0 && k.seitenspalte == z.seitenspalte && untereinander(k.box, z.box) > 0 &&
        std::fabs(k.box.mitte().x - z.box.mitte().x) < std::max(BUENDIG, SCHWUNG * z.groesse))
      mittige.push_back(&k);
  return std::ranges::any_of(mittige, [&](const Zeile* a) {
    return std::ranges::count_if(mittige, [&](const Zeile* b) {
             return std::fabs(a->box.mitte().x - b->box.mitte().x) < BUENDIG &&
                    weg(*a, *b, &PdfRechteck::links) > 2 * BUENDIG;
           }) > 1;
  });
}

// Whether it stands in the middle of its frame, and a longer or shorter line there does, too: the price on a poster.
bool Seitenaufbau::Leser::mitAnderenMittig(const Zeile& z) const {
  const PdfRechteck& rahmen = rahmenUm(z);
  const auto mittig = [&](const Zeile& k) { return std::fabs(k.box.mitte().x - rahmen.mitte().x) < kantenspiel(k); };
  return &rahmen != &_a._seite && mittig(z) && std::ranges::any_of(_a._zeilen, [&](const Zeile& k) {
    return rahmen.enthaelt(k.box.mitte()) && mittig(k) && std::fabs(k.box.links - z.box.links) > 2 * BUENDIG;
  });
}

// "4.13" within the walls of its room is no price: it has white on all sides.
bool Seitenaufbau::Leser::inRaum(const Zeile& z) const {
  constexpr double WEIT = 2, HOCH = 4;  // font sizes
  const PdfRechteck& r = rahmenUm(z);
  return &r != &_a._seite && r.hoehe() > HOCH * z.groesse && z.box.links - r.links > WEIT * z.groesse &&
         r.rechts - z.box.rechts > WEIT * z.groesse;
}

// Whether the lines right below it begin where it does and end elsewhere: so does text that stands on the left, and a
// heading above it can be in the middle of the page by chance.
bool Seitenaufbau::Leser::ueberLinkem(int nummer) const {
  constexpr double GENAU = 0.75, NAH = 3;  // points, font sizes
  const Zeile* davor = &_a._zeilen[size_t(nummer)];
  std::vector<double> enden;
  for (size_t i = size_t(nummer) + 1; i < _a._zeilen.size() && enden.size() < 2; ++i) {
    const Zeile& z = _a._zeilen[i];
    if (z.traeger >= 0 || untereinander(z.box, davor->box) <= 0) continue;
    if (std::fabs(z.stuecke[0].lage.e - davor->stuecke[0].lage.e) > GENAU ||
        davor->grundlinie - z.grundlinie > NAH * davor->groesse)
      return false;
    enden.push_back(z.box.rechts);
    davor = &z;
  }
  return enden.size() == 2 && std::fabs(enden[0] - enden[1]) > 2 * BUENDIG &&
         std::ranges::min(enden) > _a._zeilen[size_t(nummer)].box.rechts + BUENDIG;
}

// How a line of its own stands: as its neighbours do, or between the edges of its column.
TextAusrichtung Seitenaufbau::Leser::einzelne(int nummer, const Spalte& spalte) const {
  const Zeile& z = _a._zeilen[size_t(nummer)];
  if (wortlaut(z).verzeichnis) return TextAusrichtung::links;  // its dots give way

  const auto inListe = [&](int i) { return _wortlaute[size_t(i)].listenzeichen || _mitZeichen[size_t(i)]; };
  const auto andererEintrag = [&](int i) {  // of the same list
    const Zeile& k = _a._zeilen[size_t(i)];
    return i != nummer && inListe(i) && std::fabs(k.box.links - z.box.links) < BUENDIG &&
           std::fabs(k.box.rechts - z.box.rechts) > 2 * BUENDIG;
  };
  if (inListe(nummer) && std::ranges::any_of(spalte.zeilen, andererEintrag)) return TextAusrichtung::links;
  int links = 0, rechts = 0, mitte = 0;
  const double spiel = kantenspiel(z);
  // Numbers of as many digits agree everywhere, but for the little ink of a "1": only others tell how they stand.
  const auto stellen = [](const Zeile& k) {
    const std::string text = getrimmt(k.text);
    return text.find_first_not_of("0123456789") == std::string::npos ? text.size() : 0;
  };
  const size_t eigene = stellen(z);
  const auto vergleichen = [&](const Zeile& k) {
    if (eigene > 0 && &k != &z && stellen(k) == eigene) return;
    links += std::fabs(k.box.links - z.box.links) < spiel;
    rechts += std::fabs(k.box.rechts - z.box.rechts) < spiel;
    mitte += std::fabs(k.box.mitte().x - z.box.mitte().x) < spiel;
  };
  // Prices in a list of products stand far from each other, and below other things.
  const auto preise = std::ranges::count_if(spalte.zeilen, [&](int i) { return istPreis(_a._zeilen[size_t(i)].text); });
  if (istPreis(z.text) && (spalte.zeilen.size() == 1 || 2 * preise <= std::ssize(spalte.zeilen)))
    std::ranges::for_each(_a._zeilen, vergleichen);
  else
    for (const int i : spalte.zeilen) vergleichen(_a._zeilen[size_t(i)]);
  if (eigene > 0 && links == rechts) {  // longer ones further up or down, and the heading
    links = rechts = mitte = 0;
    std::ranges::for_each(_a._zeilen, vergleichen);
  }
  if (mitte > 0 && std::get<Wortart>(sorte(z)) == Wortart::text && reihe(nummer).empty() && ueberLinkem(nummer))
    return TextAusrichtung::links;
  // One that is as long as its rules is in the middle of them however it stands.
  if (const auto ende = spaltenlinie(z); ende && *ende - z.box.rechts < BUENDIG && !z.block)
    return TextAusrichtung::links;
  // Between the edges that other lines have. What begins there is in the middle by chance.
  const double rand = _rechteste[z.box.rechts == _rechteste[0]], anfang = _linkeste[z.box.links == _linkeste[0]];
  const bool amAnfang = std::fabs(z.box.links - anfang) < BUENDIG;
  // Two titles of the same length agree everywhere.
  if (mitte > 1 && mitte >= std::max(links, rechts) && !amAnfang && std::get<Wortart>(sorte(z)) == Wortart::text &&
      reihe(nummer).empty() && inDerMitte(z))
    return TextAusrichtung::zentriert;
  if (mitte >= std::max(links, rechts) && inRaum(z) && inDerMitte(z)) return TextAusrichtung::zentriert;
  if (mitAnderenMittig(z)) return TextAusrichtung::zentriert;
  // What fills its frame begins on the left, whatever stands below it.
  if (z.kasten >= 0) {
    const PdfRechteck& k = _a._grafiken[size_t(z.kasten)].box;
    if (std::max(z.box.links - k.links, k.rechts - z.box.rechts) < polster(k, z.groesse)) return TextAusrichtung::links;
  }
  // Prices of as many digits agree at both ends, and with the middle of their heading by chance.
  const bool preis =
      !amAnfang && rechts > 1 && rechts >= links && rechts + 1 >= mitte && istPreis(z.text) && !inRaum(z);
  // Two centred titles can end at one place by chance.
  const bool titel = rechts == 2 && std::get<Wortart>(sorte(z)) == Wortart::text && unterMittigen(z);
  // So do scores and other figures: those on the right have no room but before them.
  constexpr double DAVOR = 2;  // font sizes
  const auto kuerzer = [&](int i) {
    const Zeile& k = _a._zeilen[size_t(i)];
    return std::fabs(k.box.links - z.box.links) < spiel && getrimmt(k.text).size() != getrimmt(z.text).size();
  };
  const bool zahl = z.text.find_first_not_of("0123456789:.,-+ ") == std::string::npos && links > 1 &&
                    z.rechts - z.box.rechts < BUENDIG && z.box.links - z.links > DAVOR * z.groesse &&
                    std::ranges::none_of(spalte.zeilen, kuerzer);
  if (preis || zahl || (rechts > std::max(links, 1) && rechts >= mitte && !titel)) return TextAusrichtung::rechts;
  const auto beginntDort = [&](const Zeile& k) { return std::fabs(k.box.links - z.box.links) < BUENDIG; };
  // The date below the name of a newspaper: their first letters stand below each other, whatever ink these have.
  const bool unterTitel = std::ranges::any_of(_a._zeilen, [&](const Zeile& k) {
    constexpr double GENAU = 0.3, NAH = 2;  // points, font sizes
    const double weg = k.grundlinie - z.grundlinie;
    return k.traeger < 0 && weg > NAECHSTE * z.groesse && weg < NAH * k.groesse &&
           std::fabs(k.stuecke[0].lage.e - z.stuecke[0].lage.e) < GENAU &&
           std::fabs(k.box.rechts - z.box.rechts) > z.groesse;
  });
  if (mitte > std::max(links, 1) && !unterTitel &&
      !(amAnfang && std::ranges::count_if(_a._zeilen, beginntDort) >= mitte))
    return TextAusrichtung::zentriert;
  if (links > 1) return z.block && !nebenNummer(nummer) ? TextAusrichtung::block : TextAusrichtung::links;
  // Alone in its column.
  if (!amAnfang && (inDerMitte(z) || unterMittigen(z))) return TextAusrichtung::zentriert;
  constexpr double AM_RAND = 2, WEIT = 10;  // font sizes
  // A name below the text that it signs ends where the lines of that do.
  const auto unterschrieben = [&](const Zeile& k) {
    return k.rand && k.grundlinie > z.grundlinie && std::fabs(*k.rand - z.box.rechts) < BUENDIG &&
           reichtBis(k, *k.rand) && k.box.links < z.box.links - AM_RAND * z.groesse;
  };
  if (std::ranges::any_of(_a._zeilen, unterschrieben)) return TextAusrichtung::rechts;
  if (z.kasten >= 0) {
    const PdfRechteck& k = _a._grafiken[size_t(z.kasten)].box;
    if (std::fabs(k.rechts - z.box.rechts) < 2 * BUENDIG && z.box.links - k.links > AM_RAND * z.groesse)
      return TextAusrichtung::rechts;
  }
  if (z.box.links - anfang < AM_RAND * z.groesse) return TextAusrichtung::links;
  if (std::fabs(z.box.rechts - rand) < BUENDIG) return TextAusrichtung::rechts;
  if (std::fabs(z.box.mitte().x - (anfang + rand) / 2) < BUENDIG) return TextAusrichtung::zentriert;
  // Such as a page number at the outer margin: it can only grow inwards.
  const bool aussen = z.rechts - z.box.rechts < AM_RAND * z.groesse && z.box.links - z.links > WEIT * z.groesse;
  return aussen ? TextAusrichtung::rechts : TextAusrichtung::links;
}

// Justified lines that read from the right end below each other on the left. One line alone does as others of its
// column.
bool Seitenaufbau::Leser::blockVonRechts(const std::vector<int>& nummern, const Spalte& spalte) const {
  const Zeile& erste = _a._zeilen[size_t(nummern[0])];
  const auto gleich = [&](int i, double PdfRechteck::*kante, int k) {
    return std::fabs(_a._zeilen[size_t(i)].box.*kante - _a._zeilen[size_t(k)].box.*kante) < randspiel(erste);
  };
  const std::vector<int>& andere = nummern.size() > 2 ? nummern : spalte.zeilen;
  if (nummern.size() == 2 && !gleich(nummern[1], &PdfRechteck::rechts, nummern[0])) return false;  // centred
  return nummern.size() > 1 &&
         std::all_of(nummern.begin(), nummern.end() - 1,
                     [&](int i) { return gleich(i, &PdfRechteck::links, nummern[0]); }) &&
         std::all_of(nummern.begin() + 1, nummern.end(),
                     [&](int i) { return gleich(i, &PdfRechteck::rechts, nummern[1]); }) &&
         std::ranges::count_if(andere, [&](int i) { return gleich(i, &PdfRechteck::links, nummern[0]); }) > 1;
}

// A text keeps the room and the side at which it was set, whatever the lines around it say by now, as far as nothing
// else has grown there.
bool Seitenaufbau::Leser::wieGemerkt(Absatz& a, const std::vector<int>& nummern, const PdfRechteck& box) const {
  double breite = 1e9, links = -1e9, rechts = 1e9;
  for (const int i : nummern) {
    const Zeile& z = _a._zeilen[size_t(i)];
    links = std::max(links, z.links);
    rechts = std::min(rechts, z.rechts + (VOR_TEXT - VOR_SPALTE) * z.groesse);
    const std::optional<Lesemarke> m = _zeilenorte.empty() ? std::nullopt : _zeilenorte[size_t(i)].gemerkt;
    if (!m || m->breite <= 0) continue;
    breite = std::min(breite, m->breite);
    a.ausrichtung = TextAusrichtung(m->ausrichtung);
  }
  if (breite > 1e8 || wortlaut(_a._zeilen[size_t(nummern[0])]).vonRechts) return false;
  // Boxes end at the ink: the word that stood there at first fits again.
  const bool allein = nummern.size() == 1 && a.ausrichtung == TextAusrichtung::links;
  const double tinte = allein ? SPIEL * _a._zeilen[size_t(nummern[0])].groesse : 0;
  const double mitte = box.mitte().x, mehr = std::max(0.0, breite + tinte - box.breite());
  a.links = box.links;
  a.rechts = box.rechts;
  if (a.ausrichtung == TextAusrichtung::rechts) {
    a.links = std::min(box.links, std::max(links, box.links - mehr));
  } else if (a.ausrichtung == TextAusrichtung::zentriert) {
    const double halb = std::max(box.breite() / 2, std::min({mitte - links, rechts - mitte, breite / 2}));
    a.links = mitte - halb;
    a.rechts = mitte + halb;
  } else {
    a.rechts = std::max(box.rechts, std::min(rechts, box.rechts + mehr));
    // A long word can reach out of a narrow column.
    if (a.ausrichtung == TextAusrichtung::block && nummern.size() > 1) a.rechts = std::min(a.rechts, a.links + breite);
  }
  return true;
}

// A price or a mark beside its last line alone has to stay readable, though the lines above reach over it. A rule that
// these cross is no edge of theirs, nor is that of the colour behind the last line.
void Seitenaufbau::Leser::absatzDazu(Absatz a, std::vector<int> nummern, const PdfRechteck& box) {
  constexpr double ZEILENHOEHE = 1.5;  // font sizes
  const Zeile& letzte = _a._zeilen[size_t(nummern.back())];
  const auto keinRand = [&](const Kante& k) {
    return k.ort > letzte.rechts && k.ort < letzte.rechts + letzte.groesse &&
           ((k.von < letzte.grundlinie && k.bis > letzte.grundlinie && k.bis - k.von < ZEILENHOEHE * letzte.groesse) ||
            std::ranges::any_of(nummern, [&](int i) {
              const Zeile& z = _a._zeilen[size_t(i)];
              return k.von < z.grundlinie && k.bis > z.grundlinie && k.ort < z.box.rechts - letzte.groesse;
            }));
  };
  const bool gekreuzt = vorLinie(letzte) && std::ranges::any_of(_a._senkrechte, keinRand);
  if (nummern.size() > 1 && a.ausrichtung == TextAusrichtung::links && !wortlaut(letzte).vonRechts && !gekreuzt &&
      letzte.rechts < box.rechts - SPIEL * letzte.groesse)
    a.rechts = letzte.rechts;
  a.zeilen = std::move(nummern);
  _a._absaetze.push_back(std::move(a));
}

void Seitenaufbau::Leser::absatz(std::vector<int> nummern, const Spalte& spalte) {
  Absatz a;
  std::vector<PdfRechteck> boxen;
  double frei = -1e9, ende = 1e9;
  for (const int i : nummern) {
    Zeile& z = _a._zeilen[size_t(i)];
    z.absatz = int(_a._absaetze.size());
    boxen.push_back(z.box);
    frei = std::max(frei, z.links);
    ende = std::min(ende, z.rechts);
  }
  PdfRechteck box = boxen[0];
  for (const PdfRechteck& r : boxen) box = box.vereint(r);
  const std::optional<double> rand = _a._zeilen[size_t(nummern[0])].rand;
  if (nummern.size() == 1) a.folge = nachZeichen(nummern[0]);
  std::optional<double> eintrag;
  if (const auto ort = _ausgerueckte.find(nummern[0]); nummern.size() == 1)
    eintrag = ort != _ausgerueckte.end() ? ort->second : a.folge ? std::nullopt : unterNummer(nummern[0], spalte);
  if (nummern.size() == 1 && !a.folge && rand) a.folge = nachEinzug(nummern[0], spalte);
  if (wieGemerkt(a, nummern, box)) {
    if (a.folge) a.rechts = std::max(box.rechts, a.rechts - box.links + std::min(*a.folge, box.links));
    if (eintrag) a.folge = eintrag;
    return absatzDazu(std::move(a), std::move(nummern), box);
  }
  const double spiel = randspiel(_a._zeilen[size_t(nummern[0])]);
  std::vector<PdfRechteck> volleBoxen = boxen;  // a long word alone cannot be stretched
  for (size_t i = 0; i + 1 < nummern.size(); ++i)
    if (const Zeile& z = _a._zeilen[size_t(nummern[i])]; z.block && wortlaut(z).einWort) volleBoxen[i].rechts = *z.rand;
  const auto buendig = [&](size_t von, size_t bis, double PdfRechteck::*kante) {
    return std::all_of(volleBoxen.begin() + long(von), volleBoxen.begin() + long(bis),
                       [&](const PdfRechteck& r) { return std::fabs(r.*kante - volleBoxen[von].*kante) < spiel; });
  };
  const bool volle = buendig(0, boxen.size() - 1, &PdfRechteck::rechts);
  // In a justified column the last line can be full, too: the paragraph goes on elsewhere.
  const bool alleVoll = boxen.size() > 2 && buendig(0, boxen.size(), &PdfRechteck::rechts);
  const bool imBlock =
      _a._zeilen[size_t(nummern[0])].block && boxen.size() > 1 && reichtBis(_a._zeilen[size_t(nummern[0])], *rand);
  // Of two lines, the first one was stretched.
  const bool zwei = boxen.size() == 2 && weiter(_a._zeilen[size_t(nummern[0])], _a._zeilen[size_t(nummern[1])]) &&
                    boxen[0].rechts > boxen[1].rechts - spiel;
  const bool vonRechts = wortlaut(_a._zeilen[size_t(nummern[0])]).vonRechts;
  if (vonRechts ? blockVonRechts(nummern, spalte)
                : volle && (alleVoll || imBlock || zwei) && buendig(1, boxen.size(), &PdfRechteck::links))
    a.ausrichtung = TextAusrichtung::block;
  else
    a.ausrichtung = nummern.size() > 1 ? ausrichtungErkennen(boxen) : einzelne(nummern[0], spalte);
  if (a.ausrichtung == TextAusrichtung::block && nummern.size() > 1 && !imBlock && !vonRechts && ungedehnt(nummern))
    a.ausrichtung = TextAusrichtung::links;
  // The title of a page is as wide as that, however narrow the running text far below it is set beside a picture.
  const bool titel = !rand && _a._zeilen[size_t(nummern[0])].seitenspalte < 0 &&
                     std::none_of(spalte.zeilen.begin(), std::ranges::find(spalte.zeilen, nummern[0]),
                                  [&](int i) { return _a._zeilen[size_t(i)].rand.has_value(); }) &&
                     std::ranges::any_of(spalte.zeilen, [&](int i) {
                       const Zeile& z = _a._zeilen[size_t(i)];
                       return i > nummern[0] && z.box.rechts > spalte.rand + z.groesse;
                     });
  if (const double grenze = rand.value_or(spalte.rand); grenze > box.rechts - 1 && !titel)
    ende = std::min(ende, grenze);
  a.links = box.links;
  a.rechts = box.rechts;
  // No wider than to leave the words in the lines in which they stand. Three lines tell how wide the text is set,
  // unless others of the column are longer.
  constexpr double WORT = 0.8;  // the next word is measured by the mean width of its line's letters
  double zugabe = nummern.size() > 2 ? 0 : 1e9;
  const double groesse = _a._zeilen[size_t(nummern[0])].groesse;
  for (const int i : spalte.zeilen)
    if (const Zeile& z = _a._zeilen[size_t(i)];
        std::fabs(z.groesse - groesse) < GLEICH * groesse && std::fabs(z.box.links - box.links) < BUENDIG)
      zugabe = std::max(zugabe, z.box.rechts - box.rechts);
  for (size_t i = 0; i + 1 < nummern.size(); ++i)
    zugabe = std::min(zugabe, boxen[i].breite() + WORT * _wortlaute[size_t(nummern[i + 1])].wort - box.breite());
  zugabe = std::max(0.0, zugabe);
  if (rand && *rand > box.rechts) zugabe = std::max(zugabe, *rand - box.rechts);
  if (vonRechts) a.links = std::min(box.links, frei);
  if (a.ausrichtung == TextAusrichtung::links || (a.ausrichtung == TextAusrichtung::block && nummern.size() == 1))
    a.rechts = std::max(box.rechts, std::min(ende, box.rechts + zugabe));
  if (a.ausrichtung == TextAusrichtung::rechts) a.links = std::min(box.links, std::max(frei, box.links - zugabe));
  if (a.ausrichtung == TextAusrichtung::zentriert) {
    const double mitte = box.mitte().x,
                 halb = std::max(0.0, std::min({mitte - frei, ende - mitte, (box.breite() + zugabe) / 2}));
    a.links = std::min(box.links, mitte - halb);
    a.rechts = std::max(box.rechts, mitte + halb);
  }
  // Boxes end at the ink: a little play keeps small changes from breaking the lines anew.
  const bool fest = a.ausrichtung == TextAusrichtung::block && (nummern.size() > 1 || rand);
  const double tinte = fest ? 0 : TINTE * groesse;
  if (a.ausrichtung != TextAusrichtung::rechts)  // but no new word comes closer to the text beside it
    a.rechts = std::min(a.rechts + tinte, std::max(box.rechts + tinte, ende + SPIEL * groesse));
  if (a.ausrichtung != TextAusrichtung::links) a.links -= tinte;
  // Its column ends where the next one begins, whatever that leaves free in this row.
  if (!_a._zeilen[size_t(nummern[0])].luecken) a.rechts = std::min(a.rechts, std::max(box.rechts, grenze(nummern[0])));
  if (nummern.size() == 1 && !rand) wieInDerSpalte(a, box, nummern[0], spalte);
  if (eintrag) a.folge = eintrag;
  if (a.ausrichtung == TextAusrichtung::block && imBlock && a.rechts > *rand + spiel) a.rechts = *rand;  // a long word
  absatzDazu(std::move(a), std::move(nummern), box);
}

// Browsers write the sign of a list as a text of its own, no further from its entry than a blank. The entry goes on
// below its words where others do, or where the list stands further right than the text around it.
std::optional<double> Seitenaufbau::Leser::nachZeichen(int nummer) const {
  const Zeile& z = _a._zeilen[size_t(nummer)];
  const auto inListe = [&](const Zeile& k) { return wortlaut(k).listenzeichen; };
  const auto anfang = [](const Zeile& k) { return k.stuecke[0].lage.e; };
  if (!inListe(z) || wortlaut(z).vonRechts) return {};
  const size_t zeichen = getrimmt(z.text).find(' ');
  size_t gelesen = 0;
  std::optional<double> wort;
  for (auto s = z.stuecke.begin(); s != z.stuecke.end() && !wort; ++s) {
    const std::string text = getrimmt(_texte.von(s->objekt));
    if (gelesen >= zeichen && !text.empty()) wort = s->lage.e;
    gelesen += text.size();
    if (!wort && gelesen > zeichen) return {};
  }
  if (!wort) return {};
  bool eingerueckt = false, mehrere = false;
  for (const Zeile& k : _a._zeilen) {
    if (&k == &z || k.traeger >= 0 || std::fabs(k.groesse - z.groesse) > GLEICH * z.groesse) continue;
    mehrere = mehrere || (inListe(k) && std::fabs(anfang(k) - anfang(z)) < z.groesse);
    if (inListe(k) || untereinander(k.box, z.box) <= 0) continue;
    if (std::fabs(anfang(k) - *wort) < 1) return wort;
    eingerueckt = eingerueckt || anfang(k) < anfang(z) - OHNE_EINZUG * z.groesse;
  }
  return eingerueckt && mehrere ? wort : std::nullopt;
}

// In tight rosters texts fill their cells up to the next one: this one can become as wide as they are.
void Seitenaufbau::Leser::wieInDerSpalte(Absatz& a, const PdfRechteck& box, int nummer, const Spalte& spalte) const {
  const Zeile& hier = _a._zeilen[size_t(nummer)];
  const double em = hier.groesse, frei = VOR_TEXT * em;
  double breiteste = 0;
  for (const int i : spalte.zeilen) {
    const Zeile& z = _a._zeilen[size_t(i)];
    // Only the side to which they grow tells it: at the margin of the page none has room on the other one.
    const bool voll = (a.ausrichtung != TextAusrichtung::rechts && z.rechts <= z.box.rechts) ||
                      (a.ausrichtung != TextAusrichtung::links && z.links >= z.box.links);
    if (voll && !z.luecken && std::fabs(z.groesse - em) < GLEICH * em) breiteste = std::max(breiteste, z.box.breite());
  }
  if (breiteste > 0) breiteste += TINTE * em;
  if (breiteste <= a.rechts - a.links) return;
  const double links = hier.links - frei, rechts = hier.rechts + frei;  // up to the texts beside it
  if (a.ausrichtung == TextAusrichtung::links) a.rechts = std::max(a.rechts, std::min(rechts, box.links + breiteste));
  if (a.ausrichtung == TextAusrichtung::rechts) a.links = std::min(a.links, std::max(links, box.rechts - breiteste));
  if (a.ausrichtung != TextAusrichtung::zentriert) return;
  const double mitte = box.mitte().x, halb = std::min({mitte - links, rechts - mitte, breiteste / 2});
  a.links = std::min(a.links, mitte - halb);
  a.rechts = std::max(a.rechts, mitte + halb);
}

static bool beginntMitZeichen(const Seitenaufbau::Zeile& z) {
  const std::u32string text = zuUtf32(getrimmt(z.text));
  return istListenzeichen(text.substr(0, text.find(U' ')));
}

// In books each paragraph is indented, also one that has a single line: the others tell where its next one would begin.
// Not so the total of a table and the paragraph below it: the number of a row stands before its texts.
std::optional<double> Seitenaufbau::Leser::nachEinzug(int nummer, const Spalte& spalte) const {
  const Zeile& z = _a._zeilen[size_t(nummer)];
  const auto anfang = [](const Zeile& k) { return k.stuecke[0].lage.e; };
  // In novels a dash begins what somebody says: it goes on where the other paragraphs do.
  const bool rede = istStrich(woerter(z.text)[0]);
  if (_mitZeichen[size_t(nummer)] || (beginntMitZeichen(z) && !rede)) return {};
  for (size_t i = 1; i < spalte.zeilen.size(); ++i) {
    const Zeile &erste = _a._zeilen[size_t(spalte.zeilen[i - 1])], &zweite = _a._zeilen[size_t(spalte.zeilen[i])];
    const double einzug = anfang(erste) - anfang(zweite);
    if (&erste != &z && erste.rand && zweite.rand && std::fabs(anfang(erste) - anfang(z)) < 1 &&
        einzug > OHNE_EINZUG * z.groesse && einzug < EINZUG * z.groesse && !_mitZeichen[size_t(spalte.zeilen[i - 1])] &&
        !(rede && beginntMitZeichen(erste)) && anfang(zweite) > z.links - SPIEL * z.groesse)
      return anfang(zweite);
  }
  return {};
}

// Where the next line of "3. Costs" would begin, as the other entries of its list tell.
std::optional<double> Seitenaufbau::Leser::unterNummer(int nummer, const Spalte& spalte) const {
  const Zeile& z = _a._zeilen[size_t(nummer)];
  if (!beginntMitZeichen(z) || wortlaut(z).vonRechts) return {};
  for (size_t i = 1; i < spalte.zeilen.size(); ++i) {
    const Zeile &erste = _a._zeilen[size_t(spalte.zeilen[i - 1])], &zweite = _a._zeilen[size_t(spalte.zeilen[i])];
    const double einzug = zweite.box.links - erste.box.links;
    if (std::fabs(erste.box.links - z.box.links) < z.groesse && einzug > OHNE_EINZUG * z.groesse &&
        einzug < EINZUG * z.groesse && beginntMitZeichen(erste) && !beginntMitZeichen(zweite) &&
        anschluss(erste, zweite))
      return zweite.box.links;
  }
  return {};
}

// ---------------------------------------------------------------- the page

Seitenaufbau::Seitenaufbau(FPDF_PAGE seite, const Textstuecke& alle, const Objekttexte& texte, int richtung,
                           const std::unordered_set<FPDF_PAGEOBJECT>& versteckt, const Seitenstruktur& struktur) {
  Textstueck muster;
  muster.richtung = richtung;
  const Zeilensystem system = Zeilensystem::von(muster);
  FS_RECTF box{};
  FPDF_GetPageBoundingBox(seite, &box);
  _seite = system.hin.rahmen(pdfRechteck(box));
  std::vector<std::pair<PdfRechteck, double>> fremde;  // with their sizes
  for (const Textstueck& s : alle)
    if (s.richtung != richtung) fremde.emplace_back(system.hin.rahmen(s.grenzen), s.groesse);
  Leser leser(*this, seite, alle, texte, richtung, struktur);
  leser.grafiken(seite, alle, system, versteckt);
  leser.zeilen();
  leser.kaesten();
  leser.waren();
  leser.seitenspaltenFinden();
  leser.raum(fremde);
  leser.spalten();
  leser.tabellen();
  leser.gleicheNummern();
  leser.spaltenVergleichen();
  leser.absaetze();
  queresDazu(alle, richtung, system);
}

// Headings on their side, the words on a badge: they go where the things around them go. A watermark, with other texts
// on it, stays.
void Seitenaufbau::queresDazu(const Textstuecke& alle, int richtung, const Zeilensystem& system) {
  constexpr size_t MEISTE = 500;  // a plan has more
  std::map<int, double> laengen;  // by direction
  std::vector<Grafik> quere;
  Textstuecke stuecke;
  for (const Textstueck& s : alle) {
    if (s.groesse <= 0) continue;
    laengen[s.richtung] += s.leer() ? 0 : s.kasten.breite() / s.groesse;
    if (s.richtung == richtung) continue;
    PdfRechteck box = s.grenzen;
    if (s.leer()) box = PdfRechteck::ausPunkten({{s.matrix.e, s.matrix.f}}).erweitert(SPIEL * s.groesse);
    box = system.hin.rahmen(box);
    quere.push_back({.index = s.index, .box = box, .imWeg = true, .schrift = s.groesse, .ganz = box});
    stuecke.push_back(s);
  }
  _nebenbei = std::ranges::any_of(laengen, [&](const auto& l) { return l.second > laengen[richtung]; });
  if (quere.size() > MEISTE) return;
  const auto zusammen = [](const Grafik& a, const Grafik& b) {
    return a.ganz.erweitert(NAECHSTE * a.schrift).schneidet(b.ganz) ||
           std::fabs(a.ganz.unten - b.ganz.unten) < BUENDIG || std::fabs(a.ganz.oben - b.ganz.oben) < BUENDIG;
  };
  for (bool mehr = true; std::exchange(mehr, false);)
    for (Grafik& a : quere)
      for (Grafik& b : quere)
        if (a.ganz != b.ganz && zusammen(a, b)) {
          a.ganz = b.ganz = a.ganz.vereint(b.ganz);
          mehr = true;
        }
  const auto unterText = [&](const Textstueck& s, const PdfRechteck& box) {
    const PdfMatrix hin = system.zurueck.dann(Zeilensystem::von(s).hin);
    return std::ranges::any_of(_zeilen, [&](const Zeile& z) {
      if (!z.box.schneidet(box)) return false;
      for (double x = z.box.links; x < z.box.rechts; x += std::max(s.groesse, 1.0) / 2)
        if (s.kasten.enthaelt(hin.punkt(x, z.box.mitte().y))) return true;
      return false;
    });
  };
  std::vector<PdfRechteck> wasserzeichen;
  for (size_t i = 0; i < quere.size(); ++i)
    if (unterText(stuecke[i], quere[i].box)) wasserzeichen.push_back(quere[i].ganz);
  std::ranges::copy_if(quere, std::back_inserter(_grafiken), [&](const Grafik& g) {
    return std::ranges::find(wasserzeichen, g.ganz) == wasserzeichen.end();
  });
}

static std::vector<Seitenaufbau> gelesen(FPDF_PAGE seite, Textstuecke alle, const Objekttexte& texte,
                                         const std::unordered_set<FPDF_PAGEOBJECT>& versteckt,
                                         const Seitenstruktur& struktur) {
  std::erase_if(alle, [&](const Textstueck& s) { return versteckt.contains(s.objekt); });
  std::set<std::pair<int, int>> richtungen;
  for (const Textstueck& s : alle) richtungen.emplace(std::abs(s.richtung), s.richtung);
  std::vector<Seitenaufbau> aus;
  for (const auto& [schraeg, richtung] : richtungen)
    aus.emplace_back(seite, alle, texte, richtung, versteckt, struktur);
  return aus;
}

std::vector<Seitenaufbau> seitenaufbau(FPDF_PAGE seite, const Objekttexte& texte,
                                       const std::unordered_set<FPDF_PAGEOBJECT>& versteckt) {
  return seitenaufbau(seite, texte, versteckt, Seitenstruktur(seite));
}

std::vector<Seitenaufbau> seitenaufbau(FPDF_PAGE seite, const Objekttexte& texte,
                                       const std::unordered_set<FPDF_PAGEOBJECT>& versteckt,
                                       const Seitenstruktur& struktur) {
  return gelesen(seite, texte.stuecke(), texte, versteckt, struktur);
}

std::vector<Seitenaufbau> seitenaufbau(FPDF_PAGE seite, Textstuecke alle, const Objekttexte& texte,
                                       const std::unordered_set<FPDF_PAGEOBJECT>& versteckt) {
  return gelesen(seite, std::move(alle), texte, versteckt, Seitenstruktur(seite));
}

// The page number and what stands beside it: in the lowest part of the page, away from the text. On full pages it can
// stand right below that, and only its words tell.
Seitenaufbau::Fusszeilen Seitenaufbau::fusszeilen() const {
  constexpr double ANTEIL = 0.11;  // of the page's height
  constexpr double ENG = 0.3;      // font sizes
  const Fusszeilen keine{.oben = _seite.unten};
  double oben = _seite.unten;
  std::optional<Fusszeilen> nummer;
  for (size_t i = _zeilen.size(); i-- > 0;) {
    const Zeile& z = _zeilen[i];
    if (z.box.unten < _seite.unten) continue;
    const double luecke = z.box.unten - oben;
    // The next change has to find them so, too.
    const double abstand = (z.rand ? FUSSABSTAND_LAUFEND : FUSSABSTAND) * z.groesse;
    if (oben > _seite.unten && luecke > abstand) return {oben, abstand + 1};
    if (z.box.oben > _seite.unten + ANTEIL * _seite.hoehe()) break;  // the text itself goes down to here
    if (oben == _seite.unten) nummer = seitenzahl(i, ENG);
    oben = std::max(oben, z.box.oben);
  }
  return nummer.value_or(keine);
}

Seitenaufbau::Fusszeilen Seitenaufbau::fusszeilen(Fuss was) const {
  const Fusszeilen aus = fusszeilen();
  const auto zahl = [&](const Zeile& z) {
    return z.box.unten > _seite.unten && z.box.oben < aus.oben + 1 && istSeitenzahl(z.text, true);
  };
  return was == Fuss::bleibt || std::ranges::any_of(_zeilen, zahl) ? aus : Fusszeilen{.oben = _seite.unten};
}

// The row with this line, when it holds the number of the page.
std::optional<Seitenaufbau::Fusszeilen> Seitenaufbau::seitenzahl(size_t zeile, double abstand) const {
  const double y = _zeilen[zeile].grundlinie, em = _zeilen[zeile].groesse;
  size_t von = zeile;
  while (von > 0 && _zeilen[von - 1].grundlinie - y < REIHE * em) --von;
  bool da = false;
  Fusszeilen aus{.oben = _seite.unten, .abstand = abstand * em};
  for (size_t i = von; i <= zeile; ++i) {
    da = da || istSeitenzahl(_zeilen[i].text, von == zeile);
    aus.oben = std::max(aus.oben, _zeilen[i].box.oben);
  }
  return da ? std::optional(aus) : std::nullopt;
}

double Seitenaufbau::fuss(const Zeile* text, Fuss was) const {
  const bool letzte = text && std::ranges::none_of(_zeilen, [&](const Zeile& z) {
                        return z.box.unten > _seite.unten && z.grundlinie < text->grundlinie - REIHE * text->groesse;
                      });
  if (const Fusszeilen f = fusszeilen(was); f.oben > _seite.unten && !letzte) return f.oben + f.abstand;
  constexpr double UNTEN = 14;  // points: no text reaches into the last ones, where few printers print
  double tiefste = _seite.oben;
  for (const Zeile& z : _zeilen)
    if (z.box.unten > _seite.unten) tiefste = std::min(tiefste, z.box.unten);
  return std::min(_seite.unten + UNTEN, tiefste);
}

// How many lines of each, or of the one that has fewer, stand within the height of the other. Of each so many are the
// second ones of their cells.
int Seitenaufbau::zeilenDaneben(const Spalte& a, const Spalte& b, int zweiteA, int zweiteB) const {
  const auto darin = [&](const Spalte& s, const Spalte& andere) {
    const double oben = _zeilen[size_t(andere.zeilen.front())].box.oben,
                 unten = _zeilen[size_t(andere.zeilen.back())].box.unten;
    return int(std::ranges::count_if(s.zeilen, [&](int i) {
      const double y = _zeilen[size_t(i)].box.mitte().y;
      return y < oben && y > unten;
    }));
  };
  return std::min(darin(a, b) - zweiteA, darin(b, a) - zweiteB);
}

// Whether the lines of both, where they stand beside each other, are as far apart as rows, or so many times further: in
// a list most cells can be empty.
bool Seitenaufbau::inGleichenReihen(const Spalte& a, const Spalte& b) const {
  constexpr double GENAU = 0.05;  // of the pitch
  const auto hoehe = [&](int i) { return _zeilen[size_t(i)].grundlinie; };
  const double oben = std::min(hoehe(a.zeilen.front()), hoehe(b.zeilen.front())) + 1,
               unten = std::max(hoehe(a.zeilen.back()), hoehe(b.zeilen.back())) - 1;
  std::vector<double> hoehen;
  for (const Spalte* s : {&a, &b})
    for (const int i : s->zeilen)
      if (hoehe(i) < oben && hoehe(i) > unten) hoehen.push_back(hoehe(i));
  std::ranges::sort(hoehen, std::greater());
  double schritt = 1e9;
  for (size_t i = 1; i < hoehen.size(); ++i)
    if (const double weg = hoehen[i - 1] - hoehen[i]; weg > 1) schritt = std::min(schritt, weg);
  return std::ranges::all_of(hoehen, [&](double y) {
    const double reihen = (hoehen[0] - y) / schritt;
    return std::fabs(reihen - std::round(reihen)) < GENAU;
  });
}

// Running text stands in columns of its own, and so does what has few lines in common with its neighbour: a list in
// the margin.
bool Seitenaufbau::unabhaengig(int a, int b) const {
  constexpr int WENIGE = 3;  // lines that tell nothing yet
  if (reihenweise(a, b)) return false;
  const Spalte &eine = _spalten[size_t(a)], &andere = _spalten[size_t(b)];
  if ((eine.laufend && andere.laufend) || _nebenText.contains(std::minmax(a, b))) return true;
  const int daneben = zeilenDaneben(eine, andere), gemeinsame = gemeinsameZeilen(a, b);
  if (gemeinsame > 0 && !eine.laufend && !andere.laufend && inGleichenReihen(eine, andere)) return false;
  // By chance some always agree, but then others stand half beside each other. In a table a cell of several lines has
  // its first one beside those of its row.
  return daneben >= WENIGE && 3 * gemeinsame < 2 * daneben &&
         (gemeinsame < WENIGE || _versetzte.contains(std::minmax(a, b)));
}

const Seitenaufbau::Zeile* Seitenaufbau::listenzeichen(const Zeile& eintrag) const {
  const int zeile = int(&eintrag - _zeilen.data());
  const auto zeichen = std::ranges::find_if(_zeilen, [&](const Zeile& z) {
    return z.eintrag == zeile && !z.zelle && istListenzeichen(zuUtf32(getrimmt(z.text)));
  });
  return zeichen == _zeilen.end() ? nullptr : &*zeichen;
}

int Seitenaufbau::listenpunkt(const Zeile& eintrag) const {
  const int zeile = int(&eintrag - _zeilen.data());
  const auto punkt = std::ranges::find(_grafiken, zeile, &Grafik::eintrag);
  // Several are no sign of a list: the dots of a rating, drawn letters.
  return std::ranges::count(_grafiken, zeile, &Grafik::eintrag) == 1 ? punkt->index : -1;
}

bool Seitenaufbau::ohneReihe(const Zeile& a, const Zeile& b) const {
  if (a.seitenspalte >= 0 && b.seitenspalte >= 0 && a.seitenspalte != b.seitenspalte) return true;
  if (a.ware >= 0 && b.ware >= 0 && a.ware != b.ware) return true;
  if (a.kasten < 0 || b.kasten < 0 || a.kasten == b.kasten) return false;
  const PdfRechteck &r = _grafiken[size_t(a.kasten)].box, &s = _grafiken[size_t(b.kasten)].box;
  return std::max(s.links - r.rechts, r.links - s.rechts) > DUENN;
}

int Seitenaufbau::gemeinsameZeilen(int a, int b) const {
  const auto ort = _gemeinsame.find(std::minmax(a, b));
  return ort == _gemeinsame.end() ? 0 : ort->second;
}

bool Seitenaufbau::durchgestrichen(const Textstueck& s) const {
  constexpr double TIEFSTE = 0.12;  // font sizes: lower rules underline
  const double em = s.groesse;
  const auto ab = std::ranges::lower_bound(_waagrechte, s.lage.f + TIEFSTE * em, {}, &Kante::ort);
  const auto bis = std::ranges::lower_bound(ab, _waagrechte.end(), s.lage.f + NAECHSTE * em, {}, &Kante::ort);
  return std::any_of(ab, bis, [&](const Kante& k) {
    return k.von < s.kasten.links + KANTE * em && k.bis > s.kasten.rechts - KANTE * em;
  });
}

// Bars in formulas are no such lines.
bool Seitenaufbau::linieZwischen(double links, double rechts, const Textstueck& s) const {
  constexpr double HOCH = 2.5, NAH = 2;  // font sizes; points
  const double y = s.lage.f + MITTE * s.groesse, spiel = SPIEL * s.groesse;
  const auto endet = [&](double x, double hoehe) {
    return std::ranges::any_of(_waagrechte, [&](const Kante& w) {
      return std::fabs(w.ort - hoehe) < NAH && w.von < x + NAH && w.bis > x - NAH;
    });
  };
  for (auto k = std::ranges::lower_bound(_striche, links - spiel, {}, &Kante::ort);
       k != _striche.end() && k->ort < rechts + spiel; ++k)
    if (k->von < y && k->bis > y &&
        (k->bis - k->von > HOCH * s.groesse || (endet(k->ort, k->von) && endet(k->ort, k->bis))))
      return true;
  return false;
}

bool Seitenaufbau::frei(const PdfRechteck& flaeche) const {
  const auto letter = [&](const Zeile& z) {
    PdfRechteck r = z.box;
    r.oben = std::max(r.unten, r.oben - UEBERLAPPT * z.groesse);
    return r.schneidet(flaeche);
  };
  const auto bild = [&](const Grafik& g) {  // none that the text stands on
    return g.imWeg && g.box.schneidet(flaeche) && gemeinsam(g.box, flaeche) != flaeche;
  };
  const auto quer = [&](const Kante& k) {
    return k.ort > flaeche.unten && k.ort < flaeche.oben && k.von < flaeche.rechts && k.bis > flaeche.links;
  };
  const auto hoch = [&](const Kante& k) {
    return k.ort > flaeche.links && k.ort < flaeche.rechts && k.von < flaeche.oben && k.bis > flaeche.unten;
  };
  return std::ranges::none_of(_zeilen, letter) && std::ranges::none_of(_grafiken, bild) &&
         std::ranges::none_of(_waagrechte, quer) && std::ranges::none_of(_senkrechte, hoch);
}

std::vector<PdfRechteck> Seitenaufbau::bilderDarauf(const Absatz& absatz) const {
  PdfRechteck text;
  for (const int i : absatz.zeilen) text = text.leer() ? _zeilen[size_t(i)].box : text.vereint(_zeilen[size_t(i)].box);
  std::vector<PdfRechteck> aus;
  for (const Grafik& g : _grafiken)
    if (g.bild && g.box.links > text.mitte().x && g.box.rechts > text.rechts &&
        std::ranges::any_of(absatz.zeilen, [&](int i) {
          const Zeile& z = _zeilen[size_t(i)];
          return g.index > z.stuecke.back().index && g.box.links < z.box.rechts - z.groesse &&
                 g.box.unten < z.box.mitte().y && g.box.oben > z.box.mitte().y;
        }))
      aus.push_back(g.box);
  return aus;
}

const Seitenaufbau::Zeile* Seitenaufbau::zeileVon(int objekt) const {
  const int zeile = objekt >= 0 && objekt < std::ssize(_zeileVon) ? _zeileVon[size_t(objekt)] : -1;
  return zeile < 0 ? nullptr : &_zeilen[size_t(zeile)];
}

const Seitenaufbau::Absatz* Seitenaufbau::absatzVon(int objekt) const {
  const Zeile* z = zeileVon(objekt);
  if (!z) return nullptr;
  const int absatz = z->traeger >= 0 ? _zeilen[size_t(z->traeger)].absatz : z->absatz;
  return absatz < 0 ? nullptr : &_absaetze[size_t(absatz)];
}

double Seitenaufbau::zeilenabstand(const Zeile& zeile) const {
  double naechster = HUGE_VAL, aus = 0;
  for (const Absatz& a : _absaetze) {
    if (a.zeilen.size() < 2) continue;
    const Zeile &erste = _zeilen[size_t(a.zeilen[0])], &zweite = _zeilen[size_t(a.zeilen[1])];
    const double weg = std::fabs(erste.grundlinie - zeile.grundlinie), hoch = erste.grundlinie - zweite.grundlinie;
    if (erste.spalte != zeile.spalte || std::fabs(erste.groesse - zeile.groesse) > GLEICH * zeile.groesse ||
        weg >= naechster || hoch < ENGSTE * zeile.groesse)
      continue;
    naechster = weg, aus = hoch;
  }
  return aus;
}

}  // namespace ostrel
