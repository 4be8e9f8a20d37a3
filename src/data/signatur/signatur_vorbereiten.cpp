/*
 * Adds a signature to a PDF by appending, so that the bytes already there, and earlier signatures
 * over them, stay as they are. The constructor has eintragen put field, signature and pictures
 * into a PdfRoh, keeps the appended part alone, finds the gap for the signature there and fills in
 * the /ByteRange. From then on no byte may move: zuSignieren hands out what lies around the gap,
 * and einsetzen puts the finished signature into it. Aussehen makes the picture, one form for each
 * way a page is turned.
 */
#include "data/signatur/signatur_vorbereiten.h"

#include <algorithm>
#include <cstdio>
#include <map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/signatur/signatur_aufbau.h"
#include "data/signatur/signatur_malen.h"
#include "data/signatur/signaturen.h"
#include "grund/abbild.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Room for 32768 bytes of signature, with certificates and time stamp. It has to be fixed before
// signing, because the ranges around it are signed too.
constexpr size_t PLATZ = 65536;  // hexadecimal digits
constexpr const char* FARBE = "0.07 0.19 0.29";
// Fonts that readers bring along themselves. The names /Helv and /HeBo are those that text()
// writes.
constexpr const char* STANDARDSCHRIFTEN =
    "/Font << /Helv << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>"
    " /HeBo << /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >> >>";

// ---------------------------------------------------------------- appearance

class Aussehen {
 public:
  // Keeps references to roh and a, so both must outlive it, and a.rechteck must be final by now.
  Aussehen(PdfRoh& roh, const SignaturAngaben& a, SichtRahmen groesse, Zeitpunkt zeit)
      : _roh(roh),
        _a(a),
        _groesse(groesse),
        _texte{a.grund, a.name, a.ort, a.aussteller, zeit},
        _schriftenDabei(istArchiv(roh)) {  // there all fonts have to come along
    if (a.rechteck) _bild = signaturBild(a.stil);
  }

  // The form for pages turned this way (quarter turns clockwise).
  PdfWert fuer(int drehung) {
    // 0 means not made yet. Pages turned the same way share one form, however many there are.
    int& nummer = _formen[drehung];
    if (nummer == 0) nummer = neu(drehung);
    return PdfWert::verweis(nummer);
  }

 private:
  int neu(int drehung) {
    // Indexed by quarter turns, 0 to 3. The page is turned clockwise, the matrix turns the form
    // back: with one quarter, the point 1, 0 goes to 0, 1. No shift is needed, since a reader fits
    // the turned box into /Rect.
    static constexpr const char* matrizen[] = {"", " /Matrix [0 1 -1 0 0 0]", " /Matrix [-1 0 0 -1 0 0]",
                                               " /Matrix [0 -1 1 0 0 0]"};
    const int nummer = _roh.neu();
    const double b = _groesse.breite, h = _groesse.hoehe;
    PdfWert dict =
        PdfWert::aus("<< /Type /XObject /Subtype /Form /BBox [" + pdfZahlen({0, 0, b, h}) + "]" + matrizen[drehung] +
                     " /Resources << " + (_schriftenDabei ? "" : STANDARDSCHRIFTEN) + " >> >>");
    PdfWert objekte;
    std::string inhalt;
    // Without a rectangle the form stays empty, but it exists, so an invisible field has an
    // appearance too.
    if (_a.rechteck) {
      const SignaturAufbau aufbau = signaturAufbau(_a.stil, grafikVerhaeltnis(_a.stil, _bild), _texte, b, h);
      if (aufbau.grafik) inhalt = grafik(*aufbau.grafik, objekte);
      inhalt += text(aufbau.zeilen, b, h, objekte);
    }
    // objekte stays null until a picture or a text form is entered. The resources are a copy and
    // have to be put back.
    if (!objekte.istNull()) {
      PdfWert ressourcen = dict["/Resources"];
      ressourcen.setzen("/XObject", objekte);
      dict.setzen("/Resources", ressourcen);
    }
    _roh.setzen(nummer, PdfWert::strom(std::move(dict), Bytes(std::move(inhalt))));
    return nummer;
  }

  std::string grafik(const PdfRechteck& r, PdfWert& objekte) {
    // A picture goes before drawn strokes. It is written into the file once, even if several forms
    // show it.
    if (_bild) {
      if (_bildNummer == 0) bildSchreiben();
      objekte.setzen("/Bild", PdfWert::verweis(_bildNummer));
      return "q " + zahlText(r.breite(), 2) + " 0 0 " + pdfZahlen({r.hoehe(), r.links, r.unten}) + "cm /Bild Do Q\n";
    }
    if (!_a.stil.unterschrift || _a.stil.unterschrift->striche.empty()) return {};
    // The pen grows with the height: 1 unit for 40. Round ends and joins are also what makes a dot
    // of a very short line.
    std::string aus = "q " + std::string(FARBE) + " RG " + pdfZahlen({r.hoehe() / 40}) + "w 1 J 1 j\n";
    for (const Linienzug& strich : _a.stil.unterschrift->striche) {
      const char* befehl = "m\n";
      for (const PdfPunkt p : strich) {
        // Points run from 0 to 1 and count down from the top, PDF counts up from below. With the
        // lower edge at 20 and a height of 80, 0.25 becomes 20 + 0.75 * 80 = 80.
        const double x = r.links + p.x * r.breite(), y = r.unten + (1 - p.y) * r.hoehe();
        aus += pdfZahlen({x, y}) + befehl;
        // The first point sets the pen down, the later ones draw. For a single point the line
        // command is thus already in place.
        befehl = "l\n";
        if (strich.size() == 1) aus += pdfZahlen({x + 0.1, y}) + befehl;  // a dot
      }
      aus += "S\n";
    }
    return aus + "Q\n";
  }

  std::string text(const std::vector<SignaturAufbau::Zeile>& zeilen, double b, double h, PdfWert& objekte) {
    std::string aus = "BT " + std::string(FARBE) + " rg\n";
    std::vector<SignaturAufbau::Zeile> andere;
    for (const SignaturAufbau::Zeile& z : zeilen) {
      // Lines the standard fonts cannot show, and in an archive all lines, are collected for a
      // form with embedded fonts.
      if (_schriftenDabei || !standardSchriftReicht(z.text)) {
        andere.push_back(z);
        continue;
      }
      // Tm sets the position outright instead of adding to the last one, so skipped lines do not
      // shift the others.
      aus += (z.fett ? "/HeBo " : "/Helv ") + pdfZahlen({z.groesse}) + "Tf 1 0 0 1 " + pdfZahlen({z.x, z.y}) + "Tm " +
             winAnsiText(z.text) + " Tj\n";
    }
    aus += "ET";
    if (andere.empty()) return aus;
    // The form has the same size, so the positions hold in it unchanged. It is drawn after ET
    // because Do is not allowed inside a text object.
    objekte.setzen("/Text", PdfWert::verweis(_roh.neu(textFormular(_roh, andere, b, h))));
    return aus + "\n/Text Do";
  }

  void bildSchreiben() {
    std::string farben, deckung;
    // Four bytes for each pixel: three colours, then the opacity. A PDF image has no opacity of
    // its own, so that goes into a second, grey image, which the first names as its /SMask.
    for (size_t i = 0; i < _bild->pixel.size(); i += 4) {
      farben.append(reinterpret_cast<const char*>(&_bild->pixel[i]), 3);
      deckung += char(_bild->pixel[i + 3]);
    }
    const auto strom = [&](const char* farbraum, const std::string& daten, const PdfWert& maske) {
      PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Image /BitsPerComponent 8 /Filter /FlateDecode >>");
      dict.setzen("/Width", _bild->breite);
      dict.setzen("/Height", _bild->hoehe);
      dict.setzen("/ColorSpace", PdfWert::name(farbraum));
      if (!maske.istNull()) dict.setzen("/SMask", maske);
      return PdfWert::strom(std::move(dict), flateSchreiben(daten));
    };
    _bildNummer = _roh.neu();
    const int maske = _roh.neu(strom("/DeviceGray", deckung, {}));
    _roh.setzen(_bildNummer, strom("/DeviceRGB", farben, PdfWert::verweis(maske)));
  }

  PdfRoh& _roh;
  const SignaturAngaben& _a;
  const SichtRahmen _groesse;  // as one sees it on every page
  const SignaturTexte _texte;
  const bool _schriftenDabei;
  std::optional<Bildpunkte> _bild{};
  int _bildNummer = 0;
  std::map<int, int> _formen{};
};

// ---------------------------------------------------------------- objects

std::string signaturText(const SignaturAngaben& a, std::time_t zeit) {
  // Written as text so that its layout is known to the character: the constructor overwrites the
  // 34 characters of the range and measures the gap from /Contents. Both come before name, reason
  // and place, so words typed there cannot be mistaken for them.
  std::string aus = std::string("<< /Type /Sig /Filter /Adobe.PPKLite /SubFilter /") +
                    (a.pades ? "ETSI.CAdES.detached" : "adbe.pkcs7.detached") +
                    " /ByteRange [0 0000000000 0000000000 0000000000] /Contents <" + std::string(PLATZ, '0') + "> /M " +
                    pdfText(pdfDatum(zeit)) + " /Name " + pdfText(a.name);
  if (const std::string grund = getrimmt(a.grund); !grund.empty()) aus += " /Reason " + pdfText(grund);
  if (const std::string ort = getrimmt(a.ort); !ort.empty()) aus += " /Location " + pdfText(ort);
  // Level 2 allows later signatures and filling in forms, but no other changes.
  if (a.zertifizieren)
    aus +=
        " /Reference [<< /Type /SigRef /TransformMethod /DocMDP /TransformParams << /Type /TransformParams /P 2 /V "
        "/1.2 >> >>]";
  return aus + " >>";
}

std::string freierName(const PdfObjekte& roh) {
  std::set<std::string> namen;
  for (const PdfWert& feld : roh.array(roh.wert(roh.katalog()["/AcroForm"], "/Fields")).liste())
    namen.insert(roh.wert(feld, "/T").text());
  // Takes the first gap: beside Signatur1 and Signatur3 it answers Signatur2. Just the topmost
  // fields are compared, because the new one is put among them.
  for (int k = 1;; ++k) {
    if (const std::string name = "Signatur" + std::to_string(k); !namen.contains(name)) return name;
  }
}

PdfRechteck rechteckAus(const PdfObjekte& roh, const PdfWert& wert) {
  const PdfWert liste = roh.array(wert);
  // What is missing or not a number counts as 0, so an absent box has no area. sichtbar() relies
  // on that.
  const auto zahl = [&](int i) { return roh.zahl(liste[i]).value_or(0); };
  return PdfRechteck::ausPunkten(PdfPunkt{zahl(0), zahl(1)}, PdfPunkt{zahl(2), zahl(3)});
}

// What can be seen of a page: places are counted from its lower left corner.
PdfRechteck sichtbar(const PdfObjekte& roh, const PdfWert& seite) {
  // A sheet of 600 by 800 cut to [50 60 500 700] leaves 450 by 640, with its corner at 50, 60. If
  // one box is missing, the other counts alone.
  const PdfRechteck blatt = rechteckAus(roh, seite["/MediaBox"]), schnitt = rechteckAus(roh, seite["/CropBox"]);
  if (schnitt.flaeche() <= 0) return blatt;
  if (blatt.flaeche() <= 0) return schnitt;
  return gemeinsam(blatt, schnitt);
}

SeitenSicht sichtVon(const PdfObjekte& roh, const PdfWert& seite) {
  const PdfRechteck r = sichtbar(roh, seite);
  return {viertel(roh.aufloesen(seite["/Rotate"])), r.breite(), r.hoehe()};
}

PdfWert rechteckWert(const PdfObjekte& roh, const PdfWert& seite, const SignaturAngaben& a, const SeitenSicht& von) {
  if (!a.rechteck) return PdfWert::aus("[0 0 0 0]");
  // The place is first carried over to how this page is turned and sized, then moved from the
  // visible corner to the sheet. With the corner at 50, 60, a place at 10, 20 ends up at 60, 80.
  const PdfRechteck blatt = sichtbar(roh, seite), platz = gleicherPlatz(*a.rechteck, von, sichtVon(roh, seite));
  const PdfRechteck r = platz.verschoben(blatt.links, blatt.unten);
  return PdfWert::aus("[" + pdfZahlen({r.links, r.unten, r.rechts, r.oben}) + "]");
}

// From the widget of a field up to the form: the objects that have its name, its value and its place there.
std::vector<int> feldKette(const PdfObjekte& roh, int widget) {
  std::vector<int> aus;
  // Ends at the object without a parent, or at one seen before, so a circle of parents does not
  // loop for ever. Widget 4 below field 5 gives 4, 5: the last is the topmost field.
  for (int n = widget; n != 0 && std::ranges::count(aus, n) == 0; n = roh.objekt(n)["/Parent"].verweis())
    aus.push_back(n);
  return aus;
}

// The widget of an empty signature field at this point, counted from the page's visible corner; 0: none is there.
int leeresFeld(const PdfObjekte& roh, const PdfWert& seite, PdfPunkt punkt) {
  constexpr int64_t unsichtbar = 2 | 32;  // /F: hidden, not on screen
  const PdfRechteck blatt = sichtbar(roh, seite);
  int aus = 0;
  for (const PdfWert& verweis : roh.array(seite["/Annots"]).liste()) {
    const PdfWert a = roh.dict(verweis);
    // Kind, value and flags may stand in a parent field, hence geerbt. Fields that are read-only
    // are passed over. The search goes on after a hit, because later annotations lie on top.
    if (a["/Subtype"].istName("/Widget") && roh.geerbt(a, "/FT").istName("/Sig") && roh.geerbt(a, "/V").istNull() &&
        !(roh.wert(a, "/F").ganz(0) & unsichtbar) && !(roh.geerbt(a, "/Ff").ganz(0) & 1) &&
        rechteckAus(roh, a["/Rect"]).enthaelt(punkt + PdfPunkt{blatt.links, blatt.unten}))
      aus = verweis.verweis();
  }
  return aus;
}

void pruefen(const PdfRoh& roh, const SignaturAngaben& a, std::optional<int> zertifiziert) {
  // For files that open without a password and are protected all the same; the constructor handles
  // those that do not open.
  if (roh.datei().schutz())
    throw ZustandFehler(tr("Kennwortgeschützte PDFs lassen sich nicht signieren. Erst den Kennwortschutz entfernen."));
  if (a.zertifizieren && (zertifiziert || !signaturenFinden(roh.datei()).empty()))
    throw ZustandFehler(tr("Das Dokument ist schon signiert, zertifizieren geht nur als erste Signatur"));
  // Level 1 allows no change at all, so another signature would break the certification.
  if (zertifiziert == 1) throw ZustandFehler(tr("Das Dokument ist zertifiziert und erlaubt keine weiteren Signaturen"));
}

// Field, signature and appearances. Answers the signature's object number.
int eintragen(PdfRoh& roh, SignaturAngaben a) {
  const std::optional<int> zertifiziert = zertifizierung(roh);
  pruefen(roh, a, zertifiziert);
  // A set, so a page that is named twice gets one picture.
  std::set<int> orte{a.seite};
  // Where only forms may change, a picture on another page would break the certification.
  if (a.rechteck && zertifiziert != 2) orte.insert(a.weitereSeiten.begin(), a.weitereSeiten.end());

  const Zeitpunkt zeit = jetzt();
  const std::vector<PdfSeite> seiten = roh.seiten();
  // Kept within the pages just for reading the view. With three pages and seite 7 this reads the
  // last one, and the loop below then refuses page 8.
  const size_t erste = std::min(size_t(std::max(a.seite, 0)), seiten.size() - 1);
  const int leer = a.rechteck && a.punkt ? leeresFeld(roh, seiten.at(erste).dict, *a.punkt) : 0;
  if (leer != 0) {
    // The field's own place replaces the one asked for, counted from the visible corner again:
    // with the corner at 50, 60, [100 100 140 300] becomes [50 40 90 240]. Pictures on other pages
    // follow it.
    const PdfRechteck blatt = sichtbar(roh, seiten[erste].dict);
    a.rechteck = rechteckAus(roh, roh.objekt(leer)["/Rect"]).verschoben(-blatt.links, -blatt.unten);
  }
  const std::string feldname = leer != 0 ? roh.feldname(roh.objekt(leer)) : freierName(roh);
  // Numbers are handed out before the objects exist, so the field can refer to the signature,
  // which is written later.
  const int feld = leer != 0 ? leer : roh.neu(), signatur = roh.neu();
  const SeitenSicht von = a.sicht ? *a.sicht : sichtVon(roh, seiten.at(erste).dict);
  Aussehen aussehen(roh, a, a.rechteck ? von.rahmen(*a.rechteck) : SichtRahmen(), zeit);
  for (const int index : orte) {
    if (index < 0 || size_t(index) >= seiten.size() || seiten[size_t(index)].nummer == 0)
      throw ZustandFehler(tr("Seite {0} gibt es nicht", {std::to_string(index + 1)}));
    const PdfSeite& seite = seiten[size_t(index)];
    const int drehung = viertel(roh.aufloesen(seite.dict["/Rotate"]));
    // A field from the form keeps its name, parent and place and is already in /Annots. Its value
    // is set after the loop.
    if (index == a.seite && leer != 0) {
      PdfWert widget = roh.objekt(leer);
      widget.setzen("/F", 132);
      widget.setzen("/AP", PdfWert::dict({{"/N", aussehen.fuer(drehung)}}));
      roh.setzen(leer, std::move(widget));
      continue;
    }
    // A signature has one field, on the page a.seite. The other pages get stamps that merely look
    // the same. The flags are sums: 132 is print and locked, 708 adds read-only and locked
    // contents.
    PdfWert bild = index == a.seite
                       ? PdfWert::aus("<< /Type /Annot /Subtype /Widget /FT /Sig /F 132 >>")
                       : PdfWert::aus("<< /Type /Annot /Subtype /Stamp /Name /Signatur /F 708 /Border [0 0 0] >>");
    if (index == a.seite) {
      bild.setzen("/T", PdfWert::text(feldname));
      bild.setzen("/V", PdfWert::verweis(signatur));
    } else {
      bild.setzen("/Contents", PdfWert::text("Digital signiert von " + a.name + " (" + feldname + ")"));
      // Ties the stamp to its signature by the field's name; the signature itself does not refer
      // to it.
      bild.setzen("/OstrelSignaturbild", PdfWert::text(feldname));
    }
    bild.setzen("/Rect", rechteckWert(roh, seite.dict, a, von));
    bild.setzen("/P", PdfWert::verweis(seite.nummer));
    bild.setzen("/AP", PdfWert::dict({{"/N", aussehen.fuer(drehung)}}));
    const int nummer = index == a.seite ? feld : roh.neu();
    roh.setzen(nummer, std::move(bild));
    PdfWert dict = roh.objekt(seite.nummer);
    eintragAendern(roh, dict, "/Annots", [&](PdfWert& liste) { liste.anfuegen(PdfWert::verweis(nummer)); });
    roh.setzen(seite.nummer, std::move(dict));
  }
  // Only now, since a new field has to be written before its parents can be followed.
  const std::vector<int> kette = feldKette(roh, feld);
  if (leer != 0) {
    // The nearest object upwards with a /T is the field proper. With widget 4 and the name in
    // field 5, both get the value; where they are one object, it is set twice to the same.
    const auto benannt = std::ranges::find_if(kette, [&](int n) { return roh.objekt(n).hat("/T"); });
    const int oben = benannt == kette.end() ? leer : *benannt;
    // Where the field has its place apart, some programs look for the signature there alone, and call it unsigned.
    for (const int n : {oben, leer}) roh.setzen(n, "/V", PdfWert::verweis(signatur));
  }
  roh.textSetzen(signatur, Bytes(signaturText(a, std::chrono::system_clock::to_time_t(zeit))));

  PdfWert katalog = roh.katalog();
  eintragAendern(roh, katalog, "/AcroForm", [&](PdfWert& formular) {
    eintragAendern(roh, formular, "/Fields", [&](PdfWert& felder) {
      std::vector<PdfWert>& liste = felder.listeAendern();
      // The form lists topmost fields, so the end of the chain is entered, and only if it is not
      // there yet.
      if (std::ranges::none_of(liste, [&](const PdfWert& f) { return f.verweis() == kette.back(); }))
        liste.insert(liste.begin(), PdfWert::verweis(kette.back()));
    });
    formular.setzen("/SigFlags", 3);  // there are signatures: only append to the file
  });
  // This entry in the catalog is what makes the signature a certification, together with the
  // /Reference in its dictionary.
  if (a.zertifizieren) {
    eintragAendern(roh, katalog, "/Perms",
                   [&](PdfWert& rechte) { rechte.setzen("/DocMDP", PdfWert::verweis(signatur)); });
  }
  roh.setzen(roh.wurzel().verweis(), std::move(katalog));
  return signatur;
}

// Looks for what signaturText itself has written, so a miss is an error in the program and not in
// the document.
size_t stelle(std::string_view text, std::string_view wort, size_t ab) {
  const size_t n = text.find(wort, ab);
  if (n == std::string_view::npos) throw std::logic_error("Der Platz der Signatur fehlt");
  return n;
}

}  // namespace

SignaturVorbereitung::SignaturVorbereitung(Bytes datei, const SignaturAngaben& angaben) : _datei(std::move(datei)) {
  std::unique_ptr<PdfRoh> roh;
  try {
    roh = std::make_unique<PdfRoh>(_datei);
  } catch (const PdfKennwortFehler&) {
    throw ZustandFehler(tr("Kennwortgeschützte PDFs lassen sich nicht signieren. Erst den Kennwortschutz entfernen."));
  }
  const int signatur = eintragen(*roh, angaben);
  // The new file begins with the old one byte for byte, so cutting off its length leaves the
  // appended part.
  _nachtrag = std::string(roh->nachtragen().text().substr(_datei.size()));

  const std::string kopf = std::to_string(signatur) + " 0 obj\n";
  // The line break before the number keeps 12 0 obj from being found inside 112 0 obj. Older
  // signatures are not in this part and cannot be hit.
  const size_t objekt = _nachtrag.starts_with(kopf) ? 0 : stelle(_nachtrag, "\n" + kopf, 0);
  const size_t bereich = stelle(_nachtrag, "/ByteRange [", objekt) + 12;
  // _von stands on the opening bracket, _bis behind the closing one: the gap includes both, as the
  // PDF format demands.
  _von = stelle(_nachtrag, "/Contents <", objekt) + 10;
  _bis = _von + PLATZ + 2;
  char text[64];
  // Offsets count from the start of the whole file. With 1000 old bytes and _von at 200, the first
  // part ends at 1200 and the second begins at 1200 + 65538 = 66738.
  const int laenge = std::snprintf(text, sizeof text, "0 %010zu %010zu %010zu", _datei.size() + _von,
                                   _datei.size() + _bis, _nachtrag.size() - _bis);
  // Ten digits each make 34 characters. A larger number would need more and move everything behind
  // it, so it is refused.
  if (laenge != 34) throw ZustandFehler(tr("Das Dokument ist zu groß zum Signieren"));
  _nachtrag.replace(bereich, 34, text);
}

SignierteBytes SignaturVorbereitung::zuSignieren() const {
  // In the order of the file: joined, these are exactly the bytes that /ByteRange names.
  return {_datei, Bytes(_nachtrag.substr(0, _von)), Bytes(_nachtrag.substr(_bis))};
}

Bytes SignaturVorbereitung::einsetzen(const Bytes& cms) const {
  std::string ziffern = hexText(cms.text());
  std::ranges::transform(ziffern, ziffern.begin(), [](char c) { return c >= 'a' ? char(c - 32) : c; });
  // Must be checked before replacing, since more digits would run over the closing bracket into
  // signed bytes.
  if (ziffern.size() > PLATZ) throw ZustandFehler(tr("Signatur zu groß für den Platzhalter"));
  std::string nachtrag = _nachtrag;
  // Behind the bracket, on a copy, so the same preparation can be used again. Zeros left over at
  // the end do no harm: the signature states its own length.
  nachtrag.replace(_von + 1, ziffern.size(), ziffern);
  AbbildSchreiber aus;
  aus.anfuegen(_datei.text());
  aus.anfuegen(nachtrag);
  return aus.fertig();
}

}  // namespace ostrel
