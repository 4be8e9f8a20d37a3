// Judged by other programs: openssl and pdfsig.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "data/netz/test_server.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/datei/verschluesselung.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/test_hilfen.h"
#include "data/signatur/signatur_dienst.h"
#include "data/signatur/signatur_vorbereiten.h"
#include "data/signatur/signaturen.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// The folder name holds the process number, so test programs running side by side do not meet.
// Within one process it is the same path for each object: two alive at once would share it, and
// the first to go would delete the files of the other.
struct Ordner {  // a private place for files of other programs
  std::string pfad = testing::TempDir() + "signatur_" + std::to_string(getpid());
  Ordner() { std::filesystem::create_directories(pfad); }
  ~Ordner() { std::filesystem::remove_all(pfad); }

  // The stream is a temporary, closed at the end of the statement, so the whole content is on disk
  // before a command reads it.
  void legen(const std::string& name, const Bytes& inhalt) const {
    std::ofstream(pfad + "/" + name, std::ios::binary) << inhalt.text();
  }
  Bytes lesen(const std::string& name) const { return dateiLesen(pfad + "/" + name); }
  // What the command prints; it runs in this folder.
  std::string tun(const std::string& befehl, int* code = nullptr) const {
    // The brackets make 2>&1 count for a whole chain of commands, so the messages of an earlier
    // step also reach the text that a failing test prints.
    FILE* rohr = popen(("cd '" + pfad + "' && (" + befehl + ") 2>&1").c_str(), "r");
    std::string aus;
    char puffer[4096];
    // Reads to the end before pclose, so a command that prints more than the pipe holds is not
    // left hanging on it.
    for (size_t n; (n = fread(puffer, 1, sizeof puffer, rohr)) > 0;) aus.append(puffer, n);
    const int ende = pclose(rohr);
    if (code) *code = WEXITSTATUS(ende);
    return aus;
  }
  // A failed command is reported with its output but does not stop the test, so later errors may
  // merely follow from the first one.
  void gelingt(const std::string& befehl) const {
    int code = 0;
    const std::string aus = tun(befehl, &code);
    EXPECT_EQ(code, 0) << befehl << "\n" << aus;
  }
  // An ID that openssl made.
  Pfx id(const std::string& schluessel, const std::string& mehr = "") const {
    // The key kind comes last because it can bring options of its own, as in "ec -pkeyopt ...".
    // What stays in the folder is used later by the tests: k.pem with the key, z.pem with the
    // self-signed certificate, id.p12 with both. Another call overwrites them.
    gelingt("openssl req -x509 -nodes -days 30 -keyout k.pem -out z.pem -subj '/O=Werk/CN=Ada Lovelace' -newkey " +
            schluessel + " && openssl pkcs12 -export -inkey k.pem -in z.pem -passout pass:geheim -out id.p12 " + mehr);
    return Pfx::lesen(lesen("id.p12"), Kennwort("geheim"));
  }
};

// The whole way of a signature: prepare, sign the bytes around the gap, put the result into it.
// The name is taken from the certificate whatever the caller gave. a.pades goes to both steps,
// since the kind named in the dictionary and the signed attributes have to agree.
Bytes signiert(const Bytes& datei, const Pfx& id, SignaturAngaben a = {}) {
  a.name = id.zertifikat.name();
  const SignaturVorbereitung v(datei, a);
  return v.einsetzen(cmsSignieren(v.zuSignieren(), id, a.pades));
}

// The index counts in the order of signaturenFinden. With too few signatures at() throws, which
// ends the test instead of passing it.
SignaturPruefung geprueft(const Bytes& datei, size_t welche = 0) {
  return signaturPruefen(signaturenFinden(datei).at(welche), datei);
}

// Turned, and only part of it can be seen.
Bytes gedrehteSeite() {
  // Object 3 is the turned page and has no /Annots, object 4 is upright and refers to an empty
  // list in object 5, so both ways of adding an annotation are used. The boxes are inherited from
  // object 2. The visible part begins at 50, 60 and measures 450 by 640.
  return PdfBau()
      .abschnitt({"<< /Type /Catalog /Pages 2 0 R >>",
                  "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 600 800] /CropBox [50 60 500 700] >>",
                  "<< /Type /Page /Parent 2 0 R /Rotate 90 >>", "<< /Type /Page /Parent 2 0 R /Annots 5 0 R >>", "[]"})
      .bytes();
}

TEST(Signatur, AndereProgrammeNehmenSieAn) {
  const Ordner o;
  struct Fall {
    const char* schluessel;
    bool pades, pdfsig;
  };
  // RSA and elliptic curves, with both signature kinds among them. The last curve is judged by
  // openssl alone; pdfsig is not asked about it.
  for (const Fall& f : {Fall{"rsa:2048", true, true}, Fall{"rsa:3072", false, true},
                        Fall{"ec -pkeyopt ec_paramgen_curve:P-256", true, true},
                        Fall{"ec -pkeyopt ec_paramgen_curve:P-384", false, true},
                        Fall{"ec -pkeyopt ec_paramgen_curve:brainpoolP256r1", true, false}}) {
    SCOPED_TRACE(f.schluessel);
    const Bytes seite =  // also where changes go into object streams
        f.pades ? gedrehteSeite() : PdfRoh(gedrehteSeite()).schreiben({.schutz = nullptr, .objektstroeme = true});
    const Bytes pdf = signiert(seite, o.id(f.schluessel),
                               {.grund = "Freigabe", .pades = f.pades, .rechteck = PdfRechteck{10, 20, 210, 80}});
    sauber(pdf);
    const auto gefunden = signaturenFinden(pdf);
    ASSERT_EQ(gefunden.size(), 1U);
    // The signature has to reach the end of the file, and the gap in its range has to be exactly
    // its /Contents.
    EXPECT_TRUE(gefunden[0].bisZumEnde && gefunden[0].luckeIstContents);
    EXPECT_EQ(gefunden[0].grund, "Freigabe");
    const SignaturPruefung p = geprueft(pdf);
    EXPECT_TRUE(p.gueltig) << p.fehler;
    EXPECT_EQ(p.name, "Ada Lovelace");
    EXPECT_EQ(p.pades, f.pades);

    std::string inhalt;
    // The signed pieces are joined without the gap, because openssl wants the content of a
    // detached signature as one file.
    for (const Bytes& b : gefunden[0].signierteBytes(pdf)) inhalt += b.text();
    o.legen("inhalt", Bytes(inhalt));
    o.legen("sig.der", gefunden[0].inhalt);
    // The certificate is self-signed, so z.pem serves as its own root. -binary keeps openssl from
    // converting line ends, which would change the sum, and -cades also demands the attribute that
    // ties the signature to its certificate.
    o.gelingt(std::string("openssl cms -verify -binary -inform DER -in sig.der -content inhalt -CAfile z.pem "
                          "-purpose any -out /dev/null") +
              (f.pades ? " -cades" : ""));
    if (!f.pdfsig) continue;
    o.legen("s.pdf", pdf);
    // -nocert leaves out the judgement of the certificate, which no authority vouches for. What
    // remains is the sum and whether the range covers the whole file.
    const std::string urteil = o.tun("pdfsig -nocert s.pdf");
    EXPECT_NE(urteil.find("Signature is Valid"), std::string::npos) << urteil;
    EXPECT_NE(urteil.find("Total document signed"), std::string::npos) << urteil;
  }
}

TEST(Signatur, ZweiteLaesstDieErsteGelten) {
  const Ordner o;
  const Pfx id = o.id("rsa:2048");
  // Signed without a rectangle, so the first page gets a field of size zero. That is the one
  // annotation counted there further down.
  const Bytes eine = signiert(gedrehteSeite(), id, {.zertifizieren = true});
  // The certified document may be signed, but no other page may change.
  const Bytes zwei = signiert(eine, id, {.seite = 1, .rechteck = PdfRechteck{0, 0, 100, 40}, .weitereSeiten = {0}});
  // The second signature may just append. If a byte of the first version moved or changed, the
  // first signature would break.
  EXPECT_TRUE(zwei.text().starts_with(eine.text()));
  const PdfDatei datei(zwei);
  const auto bilder = [&](int seite) { return datei.array(datei.seiten()[size_t(seite)].dict["/Annots"]).size(); };
  // One on the first page is the invisible field of the first signature: the picture asked for
  // with weitereSeiten was left out because of the certification. The one on the second page is
  // the new field.
  EXPECT_EQ(bilder(0), 1U);
  EXPECT_EQ(bilder(1), 1U);
  const auto gefunden = signaturenFinden(zwei);
  ASSERT_EQ(gefunden.size(), 2U);
  // The first signature ends where the second was appended, so only the later one reaches the end
  // of the file.
  EXPECT_FALSE(gefunden[0].bisZumEnde);
  EXPECT_TRUE(gefunden[1].bisZumEnde);
  EXPECT_TRUE(geprueft(zwei, 0).gueltig && geprueft(zwei, 1).gueltig);
  sauber(zwei);
  // Certifying is possible as the first signature and not afterwards.
  EXPECT_THROW(signiert(zwei, id, {.zertifizieren = true}), ZustandFehler);

  // Who signs later changes no page. Who adds another price does.
  EXPECT_FALSE(gefunden[0].inhaltAnders);
  EXPECT_TRUE(gefunden[0].nurSigniert);
  PdfRoh gerade(gedrehteSeite());
  gerade.setzen(gerade.seitenNummern()[0], "/Rotate", 0);
  // Without a certification the picture on the first page is drawn as well, as a stamp. It belongs
  // to the signing, so the earlier signature still counts as followed by signatures alone. With
  // the page set upright, both pages share one appearance.
  const SignaturAngaben ueberall{.seite = 1, .rechteck = PdfRechteck{0, 0, 100, 40}, .weitereSeiten = {0}};
  EXPECT_TRUE(signaturenFinden(signiert(signiert(gerade.nachtragen(), id), id, ueberall))[0].nurSigniert);
  PdfRoh kommentiert(zwei);
  const PdfWert gelb = PdfWert::aus("<< /Type /Annot /Subtype /Square /Rect [0 0 9 9] >>");
  // An annotation that belongs to no signature. The last signature is asked, so the signing before
  // it cannot be the cause.
  kommentiert.setzen(kommentiert.seitenNummern()[0], "/Annots",
                     PdfWert::liste({PdfWert::verweis(kommentiert.neu(gelb))}));
  EXPECT_FALSE(signaturenFinden(kommentiert.nachtragen())[1].nurSigniert);
  PdfRoh roh(zwei);
  // A filled square as page content. Both signatures have to report it, since it was appended
  // after both.
  const int preis = roh.neu(PdfWert::strom(PdfWert::dict({}), Bytes(std::string("0 0 9 9 re f"))));
  roh.setzen(roh.seitenNummern()[0], "/Contents", PdfWert::verweis(preis));
  const auto danach = signaturenFinden(roh.nachtragen());
  EXPECT_TRUE(danach[0].inhaltAnders && danach[1].inhaltAnders);
  PdfRoh mitNotiz(eine);  // which the certified document does not allow
  const PdfWert notiz = PdfWert::aus("<< /Type /Annot /Subtype /Text /Rect [0 0 9 9] /Contents (Nein) >>");
  mitNotiz.setzen(mitNotiz.seitenNummern()[0], "/Annots", PdfWert::liste({PdfWert::verweis(mitNotiz.neu(notiz))}));
  EXPECT_TRUE(signaturenFinden(mitNotiz.nachtragen())[0].inhaltAnders);

  // A form may be filled in later, but nobody has signed what was: that is told.
  PdfRoh formular(gedrehteSeite());
  // One field has a value when it is signed, the other has none. They hang on the page's /Annots
  // and are not in the form's /Fields, so changes have to be noticed there too.
  const PdfWert feldPreis =
      PdfWert::aus("<< /Type /Annot /Subtype /Widget /FT /Tx /T (Preis) /V (100) /Rect [0 0 9 9] >>");
  const PdfWert ort = PdfWert::aus("<< /Type /Annot /Subtype /Widget /FT /Tx /T (Ort) /Rect [0 0 9 9] >>");
  const int p = formular.neu(feldPreis), q = formular.neu(ort);
  formular.setzen(formular.seitenNummern()[0], "/Annots", PdfWert::liste({PdfWert::verweis(p), PdfWert::verweis(q)}));
  PdfRoh ausgefuellt(signiert(formular.nachtragen(), id, {}));
  // The field was empty when signed, so a first value counts as new just as a changed one does.
  ausgefuellt.setzen(q, "/V", PdfWert::text("Ulm"));
  EXPECT_EQ(signaturenFinden(ausgefuellt.nachtragen()).at(0).neueWerte, std::vector<std::string>{"Ort"});
  ausgefuellt.setzen(p, "/V", PdfWert::text("900"));
  // The same PdfRoh is written out again with the earlier change still in it, so both names are
  // expected: Ort from before, and Preis, which went from 100 to 900.
  EXPECT_EQ(signaturenFinden(ausgefuellt.nachtragen()).at(0).neueWerte, (std::vector<std::string>{"Ort", "Preis"}));
  EXPECT_FALSE(signaturenFinden(ausgefuellt.nachtragen()).at(0).inhaltAnders);
  // The value stays, but the field moves from height 0 to 50. Unlike filling in, that changes what
  // the page says.
  ausgefuellt.setzen(p, "/Rect", PdfWert::liste({0, 50, 9, 59}));
  EXPECT_TRUE(signaturenFinden(ausgefuellt.nachtragen()).at(0).inhaltAnders) << "beside another label";

  std::string falsch(zwei.text());
  // Eight characters lead past "/Rotate " to the 9, so 90 becomes 80. The length stays the same
  // and all offsets still fit; the sum alone can give the change away.
  falsch[falsch.find("/Rotate 90") + 8] = '8';
  EXPECT_EQ(geprueft(Bytes(falsch), 0).fehler, tr("Dokument nach dem Signieren verändert"));
  // A range that leaves out more than the signature hides changes.
  falsch = std::string(zwei.text());
  // Fourteen characters lead past "/ByteRange [0 " to the second number, which has ten digits.
  // Index 9 is its last digit: changing it moves the start of the gap away from the bracket of
  // /Contents. The first match belongs to the first signature.
  const size_t bereich = falsch.find("/ByteRange [0 ") + 14;
  falsch[bereich + 9] = falsch[bereich + 9] == '0' ? '1' : '0';
  EXPECT_FALSE(signaturenFinden(Bytes(falsch))[0].luckeIstContents);
}

// The field that a form has for it, also on a turned page and below another field.
TEST(Signatur, SigniertDasLeereFeldAnDerStelle) {
  const Ordner o;
  const Pfx id = o.id("rsa:2048");
  const Bytes formular =
      PdfBau()
          .abschnitt(
              {"<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] >> >>",
               "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 600 800] /CropBox [50 60 500 700] >>",
               "<< /Type /Page /Parent 2 0 R /Rotate 90 /Annots [4 0 R 6 0 R] >>",
               "<< /Type /Annot /Subtype /Widget /Parent 5 0 R /FT /Sig /T (Mieter) /Rect [100 100 140 300] >>",
               "<< /T (Vertrag) /Kids [4 0 R 6 0 R] >>",
               "<< /Type /Annot /Subtype /Widget /Parent 5 0 R /FT /Sig /T (Vermieter) /Rect [200 100 240 300] >>"})
          .bytes();
  // The point counts from the visible corner at 50, 60, so it lies at 110, 120 on the sheet,
  // inside the Mieter field [100 100 140 300]. The rectangle is used when no empty field is there,
  // as in the second signing.
  const SignaturAngaben dort{.rechteck = PdfRechteck{70, 0, 110, 180}, .punkt = PdfPunkt{60, 60}};  // 110, 120
  const Bytes eine = signiert(formular, id, dort), zwei = signiert(eine, id, dort);
  const auto felder = [](const Bytes& pdf) {
    const PdfDatei datei(pdf);
    std::vector<std::string> aus;
    // The full name with those of its parents, and "!" where the widget itself holds a value.
    for (const PdfWert& a : datei.array(datei.seiten()[0].dict["/Annots"]).liste())
      aus.push_back(datei.feldname(a) + (datei.dict(a).hat("/V") ? "!" : ""));
    return aus;
  };
  EXPECT_EQ(felder(eine), (std::vector<std::string>{"Vertrag.Mieter!", "Vertrag.Vermieter"}));
  // Mieter has a value by now and is not found at the point any more, so a third field appears.
  // Vermieter is elsewhere and stays empty.
  EXPECT_EQ(felder(zwei).size(), 3U);  // what is signed is not signed again
  EXPECT_TRUE(geprueft(zwei, 0).gueltig && geprueft(zwei, 1).gueltig);
  sauber(zwei);
  o.legen("s.pdf", eine);
  const std::string urteil = o.tun("pdfsig -nocert s.pdf");
  EXPECT_NE(urteil.find("Signature Field Name: Vertrag.Mieter"), std::string::npos) << urteil;
}

// Poppler and MuPDF took such a form for unsigned.
TEST(Signatur, GiltAuchWoDasFeldSeinenPlatzGetrenntHat) {
  const Ordner o;
  const Bytes formular = PdfBau()
                             .abschnitt({"<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] >> >>",
                                         "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 600 800] >>",
                                         "<< /Type /Page /Parent 2 0 R /Annots [4 0 R] >>",
                                         "<< /Type /Annot /Subtype /Widget /Parent 5 0 R /Rect [100 100 300 140] >>",
                                         "<< /FT /Sig /T (Unterschrift) /Kids [4 0 R] >>"})
                             .bytes();
  // Object 4 has just the place, object 5 the kind and the name. The value has to stand in both,
  // and still count as one signature with one name, which the next lines check. Without a /CropBox
  // the point is that of the sheet.
  const Bytes pdf =
      signiert(formular, o.id("rsa:2048"), {.rechteck = PdfRechteck{100, 100, 300, 140}, .punkt = PdfPunkt{150, 120}});
  EXPECT_TRUE(geprueft(pdf).gueltig);
  EXPECT_EQ(signaturenFinden(pdf).size(), 1U);
  EXPECT_EQ(signaturNamen(PdfDatei(pdf)), std::vector<std::string>{"Ada Lovelace"});
  o.legen("s.pdf", pdf);
  const std::string urteil = o.tun("pdfsig -nocert s.pdf");
  EXPECT_NE(urteil.find("Signature is Valid"), std::string::npos) << urteil;
}

TEST(Signatur, SichtbarInJederSchrift) {
  // The words looked for below are German, so the language must not depend on the tests that ran
  // before.
  Sprache::einstellen("de");
  const Ordner o;
  Pfx id = o.id("rsa:2048");
  // The reason fits the standard encoding but has brackets, which need escaping in a PDF string.
  // The Greek place and the Cyrillic name do not fit it and take the way with fonts of their own,
  // so one picture mixes both ways.
  SignaturAngaben a{
      .grund = "Größe (€)", .ort = "Αθήνα", .rechteck = PdfRechteck{20, 20, 320, 110}, .weitereSeiten = {1}};
  a.stil.grafik = SignaturGrafik::unterschrift;
  // One stroke from corner to corner and one of a single point, which has to be drawn as a dot.
  a.stil.unterschrift = Unterschrift{{{{0, 0}, {1, 1}}, {{0.5, 0.5}}}, 2, {}};
  a.stil.nameText = "Юлия Ада";
  const Bytes pdf = signiert(gedrehteSeite(), id, a);
  sauber(pdf);
  o.legen("s.pdf", pdf);
  // Page 1 carries the field and is turned, page 2 carries the stamp. The text must be readable in
  // both, in reading order and as Unicode.
  for (const char* seite : {"1", "2"}) {
    const std::string text = o.tun(std::string("pdftotext -layout -f ") + seite + " -l " + seite + " s.pdf -");
    for (const char* wort : {"Digital signiert von", "Юлия Ада", "Grund: Größe (€)", "Ort: Αθήνα"})
      EXPECT_NE(text.find(wort), std::string::npos) << wort << "\n" << text;
  }
}

TEST(Signatur, InEinemArchivMitIhrenSchriften) {
  const Ordner o;
  const std::string xmp = "<x pdfaid:part='2'/>";
  // The metadata object is in the file either way. Only a reference to it in the catalog makes the
  // document an archive, and that is all the two cases below differ in.
  const auto datei = [&](const std::string& angaben) {
    return PdfBau()
        .abschnitt({"<< /Type /Catalog /Pages 2 0 R " + angaben + " >>",
                    "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 600 800] >>",
                    "<< /Type /Page /Parent 2 0 R >>",
                    "<< /Type /Metadata /Subtype /XML /Length " + std::to_string(xmp.size()) + " >> stream\n" + xmp +
                        "\nendstream"})
        .bytes();
  };
  const Pfx id = o.id("rsa:2048");
  const auto ohneSchrift = [&](const std::string& angaben) {
    const Bytes pdf = signiert(datei(angaben), id, {.rechteck = PdfRechteck{20, 20, 320, 110}});
    // Helvetica named as a base font shows that the standard fonts were used, which are not
    // embedded. An archive must not do so.
    return pdf.text().find("/BaseFont /Helvetica") != std::string_view::npos;
  };
  EXPECT_TRUE(ohneSchrift(""));
  EXPECT_FALSE(ohneSchrift("/Metadata 4 0 R"));
}

// A time-stamp service around `openssl ts`.
std::string zeitdienst(const Ordner& o) {
  // The paths are relative because the commands run in this folder. The serial number lives in the
  // file nr, which openssl reads and raises with each stamp.
  o.legen("ts.cnf", Bytes(std::string("[tsa]\ndefault_tsa=t\n[t]\nserial=./nr\nsigner_cert=./tz.pem\n"
                                      "signer_key=./tk.pem\nsigner_digest=sha256\ndefault_policy=1.2.3\n"
                                      "digests=sha256\n")));
  // openssl refuses to stamp with a certificate that does not have this usage, marked as critical.
  o.gelingt(
      "echo 01 > nr && openssl req -x509 -nodes -newkey rsa:2048 -keyout tk.pem -out tz.pem -subj /CN=Uhr "
      "-addext extendedKeyUsage=critical,timeStamping");
  // Unfinished on purpose: it reads the query from q, and the caller adds where and in what form
  // the answer goes.
  return "openssl ts -reply -config ts.cnf -queryfile q ";
}

TEST(Signatur, Zeitstempel) {
  const Ordner o;
  (void)o.id("rsa:2048");
  const Bytes id = o.lesen("id.p12");
  const std::string stempeln = zeitdienst(o);
  TestAntwort antwort;
  TestServer server([&](const TestAnfrage& a) {
    EXPECT_EQ(a.kopf.at("content-type"), "application/timestamp-query");
    // As long as the test has set nothing, openssl makes a real stamp for the query. As soon as a
    // status or a body is set, that is sent as it is.
    if (antwort.status != 200 || !antwort.koerper.empty()) return antwort;
    o.legen("q", Bytes(a.koerper));
    o.gelingt(stempeln + "-out antwort");
    return TestAntwort{.koerper = std::string(o.lesen("antwort").text())};
  });
  // Prepared once and signed again for each case below, which works because signing and einsetzen
  // leave it unchanged.
  const SignaturVorbereitung v(gedrehteSeite(), {});
  const auto signieren = [&](const std::string& kennwort, const std::string& adresse) {
    const Pfx pfx = abwarten(SignaturDienst::id(id, Kennwort(kennwort)));
    return abwarten(SignaturDienst::signieren(v.zuSignieren(), pfx, true, adresse));
  };
  // Blanks around the address, as they come with pasted text, have to be tolerated.
  const SignaturPruefung p = geprueft(v.einsetzen(signieren("geheim", " " + server.adresse() + " ")));
  EXPECT_TRUE(p.gueltig) << p.fehler;
  ASSERT_TRUE(p.zeitstempel);
  EXPECT_LT(std::chrono::abs(*p.zeitstempel - jetzt()), std::chrono::minutes(1));

  // The text of the error, or nothing when signing went well. Other kinds of exception are not
  // caught and fail the test.
  const auto fehler = [&](const std::string& kennwort, const std::string& adresse) -> std::string {
    try {
      signieren(kennwort, adresse);
    } catch (const ZustandFehler& f) {
      return f.what();
    }
    return "";
  };
  EXPECT_EQ(fehler("falsch", ""), tr("Zertifikatsdatei: {0}", {tr("Kennwort falsch")}));
  const auto nichtErhalten = [](const std::string& warum) { return tr("Zeitstempel nicht erhalten: {0}", {warum}); };
  // The file still holds the answer to the first query, so the service now repeats a genuine stamp
  // that was made for something else.
  antwort.koerper = std::string(o.lesen("antwort").text());  // once more: it belongs to another signature
  EXPECT_EQ(fehler("geheim", server.adresse()), nichtErhalten(tr("Der Zeitstempel gehört nicht zu dieser Signatur")));
  for (const char status : {2, 0}) {  // refused; granted, but nothing there
    // The status is appended as a char, because a zero inside a literal would end the string. The
    // same number is expected in the message.
    antwort.koerper = std::string("\x30\x05\x30\x03\x02\x01") + status;
    EXPECT_EQ(fehler("geheim", server.adresse()),
              nichtErhalten(tr("Zeitstempeldienst lehnt ab (Status {0})", {std::to_string(status)})));
  }
  // The assignment also empties the body; the status alone keeps the server from making a stamp.
  antwort = {.status = 503};
  EXPECT_EQ(fehler("geheim", server.adresse()), tr("Zeitstempeldienst antwortet mit HTTP {0}", {"503"}));
  // Nothing is expected to listen on this port, so the connection itself fails.
  EXPECT_EQ(fehler("geheim", "http://127.0.0.1:1/"),
            tr("Zeitstempeldienst {0} nicht erreichbar (keine Verbindung?)", {"http://127.0.0.1:1/"}));
}

// As from states with methods of their own: nobody can say here that such a signature is false.
TEST(Signatur, UnbekannteVerfahrenSindNichtUngueltig) {
  const Ordner o;
  (void)o.id("rsa:2048");
  const auto signiert = [&](const std::string& summe, const std::string& statt) {
    const SignaturVorbereitung v(gedrehteSeite(), {});
    std::string inhalt;
    for (const Bytes& b : v.zuSignieren()) inhalt += b.text();
    o.legen("inhalt", Bytes(inhalt));
    // Signed by openssl so that sums can be used that this program does not know. The result is
    // detached, as the gap needs it.
    o.gelingt("openssl cms -sign -binary -in inhalt -signer z.pem -inkey k.pem -outform DER -out sig -md " + summe);
    // The replacement is as long as the original, so the lengths written around it in the
    // signature stay right and just the method becomes unknown.
    const std::string rsa = "\x2a\x86\x48\x86\xf7\x0d\x01\x01\x01";
    return geprueft(v.einsetzen(Bytes(ersetzt(o.lesen("sig").text(), rsa, statt.empty() ? rsa : statt))));
  };
  // The same way with known methods is valid, so the failures below come from the method and not
  // from the setup.
  EXPECT_TRUE(signiert("sha256", "").gueltig);
  for (const SignaturPruefung& p :
       {signiert("sha3-256", ""), signiert("sha256", "\x2a\x86\x48\x86\xf7\x0d\x01\x01\x7e")}) {
    // Two separate answers: not valid, but also not checkable. A reader must be able to tell this
    // from a document that was changed.
    EXPECT_FALSE(p.gueltig || p.pruefbar) << p.fehler;
    EXPECT_NE(p.fehler.find("unbekannt"), std::string::npos) << p.fehler;
  }
}

// Files as other programs write them: the field's value is put together here.
TEST(Signatur, AndereArtenUndNutzungsrechte) {
  const Ordner o;
  (void)o.id("rsa:2048");
  const std::string stempeln = zeitdienst(o);
  struct Fall {
    const char* was;
    std::string befehl;
  };
  for (const Fall& f : {
           Fall{"a document time stamp",
                "openssl ts -query -data inhalt -sha256 -cert -out q && " + stempeln + "-token_out -out sig"},
           Fall{"an embedded SHA-1 sum",
                "openssl sha1 -binary inhalt > summe && openssl cms -sign -binary -nodetach "
                "-in summe -signer z.pem -inkey k.pem -outform DER -out sig"},
           Fall{"without attributes",
                "openssl cms -sign -binary -noattr -in inhalt -signer z.pem -inkey k.pem -outform "
                "DER -out sig"},
           Fall{"a key identifier and RSA-PSS",
                "openssl cms -sign -binary -keyid -in inhalt -signer z.pem -inkey k.pem "
                "-keyopt rsa_padding_mode:pss -md sha512 -outform DER -out sig"},
       }) {
    SCOPED_TRACE(f.was);
    // The dictionary is the same for each case, so the check has to tell the kinds apart by what
    // is put into the gap and not by the /SubFilter.
    const SignaturVorbereitung v(gedrehteSeite(), {});
    std::string inhalt;
    for (const Bytes& b : v.zuSignieren()) inhalt += b.text();
    o.legen("inhalt", Bytes(inhalt));
    o.gelingt(f.befehl);
    const Bytes pdf = v.einsetzen(o.lesen("sig"));
    const SignaturPruefung p = geprueft(pdf);
    EXPECT_TRUE(p.gueltig) << p.fehler;
    std::string falsch(pdf.text());
    // As above, 90 becomes 80. Each kind must also notice a change, not merely accept the good
    // file.
    falsch[falsch.find("/Rotate 90") + 8] = '8';
    EXPECT_FALSE(geprueft(Bytes(falsch)).gueltig);
  }

  // The oldest kind: a bare RSA signature, the certificate beside it.
  std::string pdf =
      "%PDF-1.4\n1 0 obj << /Type /Catalog /AcroForm << /Fields [<< /FT /Sig /T (a) /V 2 0 R >>] >> >> "
      "endobj\n2 0 obj << /SubFilter /adbe.x509.rsa_sha1 /ByteRange [0 ";
  // This kind has the certificate in the dictionary, not in the signature, so it is needed by
  // itself.
  o.gelingt("openssl x509 -in z.pem -outform DER -out z.der");
  // The gap holds 4 header bytes and 256 bytes of an RSA signature with 2048 bits: 260 bytes, two
  // digits each, and two brackets, 522 characters. It begins 40 characters on, which leaves room
  // for the range and the key before it.
  const size_t platz = 2 * 260 + 2, ende = pdf.size() + 40;
  const std::string danach = " /Cert <" + hexText(o.lesen("z.der").text()) + "> >> endobj\ntrailer << /Root 1 0 R >>\n";
  pdf += std::to_string(ende) + " " + std::to_string(ende + platz) + " " + std::to_string(danach.size()) + "]";
  // Blanks fill up so that the 9 characters of /Contents end exactly where the range says the gap
  // begins.
  pdf += std::string(ende - 9 - pdf.size(), ' ') + "/Contents";
  o.legen("inhalt", Bytes(pdf + danach));
  o.gelingt("openssl dgst -sha1 -sign k.pem -out sig inhalt");
  // The zero of the header is added apart, since a literal would end there. The bracketed digits
  // take up exactly the room counted above.
  const Bytes alt(pdf + "<" + hexText("\x04\x82\x01" + std::string(1, 0) + std::string(o.lesen("sig").text())) + ">" +
                  danach);
  EXPECT_TRUE(geprueft(alt).gueltig) << geprueft(alt).fehler;
  // The field name has the same length, so the ranges still fit and the sum must fail.
  EXPECT_FALSE(geprueft(Bytes(ersetzt(alt.text(), "/T (a)", "/T (b)"))).gueltig);

  // Ranges meant to break a reader.
  for (const char* bereich : {"0 9223372036854775807 9223372036854775807 9", "-1 5 8 9", "0 1 2 3", "0 0 0 0", "0 5"}) {
    // Replaces what stands between the brackets: sums that overflow, a negative start, ranges that
    // overlap or are empty, and an odd end. The signature must still be found, or geprueft would
    // throw, and must be called invalid.
    const size_t von = alt.text().find("[0 ") + 1, bis = alt.text().find(']', von);
    std::string b(alt.text());
    b.replace(von, bis - von, bereich);
    EXPECT_FALSE(geprueft(Bytes(b)).gueltig) << bereich;
  }

  // Usage rights have the form of a signature but hang on the catalog and not on a field, so they
  // are not listed as somebody's signature.
  const Bytes rechte = eineSeite("/Perms << /UR3 << /Type /Sig /ByteRange [0 10 20 30] /Contents <00> >> >>").bytes();
  EXPECT_TRUE(signaturenFinden(rechte).empty());
}

TEST(Signatur, NichtMitKennwort) {
  const Bytes geschuetzt = verschluesseln(eineSeite().bytes(), std::nullopt, "auf", {});
  // Whether the file cannot be opened at all or opens and proves protected, the constructor
  // answers with ZustandFehler.
  EXPECT_THROW(SignaturVorbereitung(geschuetzt, {}), ZustandFehler);
}

// The text of a FormatFehler, or nothing when f went through. Comparing with "" thus checks that a
// file was refused; another kind of exception fails the test.
std::string grund(const std::function<void()>& f) {
  try {
    f();
  } catch (const FormatFehler& fehler) {
    return fehler.what();
  }
  return "";
}

TEST(Pfx, LiestWasAndereSchreiben) {
  const Ordner o;
  (void)o.id("rsa:2048");
  for (const char* art :
       {"-legacy", "-descert -legacy", "-nomac", "-certpbe NONE", "-keypbe AES-128-CBC -macalg sha512"}) {
    SCOPED_TRACE(art);
    // The umlaut matters: the older PKCS #12 methods take the password as UTF-16, PBES2 takes its
    // bytes in UTF-8. A reader that mixes them up would pass with plain letters.
    o.gelingt(std::string("openssl pkcs12 -export -inkey k.pem -in z.pem -passout pass:gehäim -out a.p12 ") + art);
    EXPECT_EQ(Pfx::lesen(o.lesen("a.p12"), Kennwort("gehäim")).zertifikat.name(), "Ada Lovelace");
    // Without a MAC a wrong password shows up only when decrypting, so the wording may differ.
    // What counts is that it is refused.
    EXPECT_NE(grund([&] { Pfx::lesen(o.lesen("a.p12"), Kennwort("anders")); }), "");
  }
  // An empty password is still a password here: the file opens without one, and any other is
  // wrong.
  o.gelingt("openssl pkcs12 -export -inkey k.pem -in z.pem -passout pass: -out a.p12");
  EXPECT_EQ(Pfx::lesen(o.lesen("a.p12"), Kennwort()).zertifikat.name(), "Ada Lovelace");
  EXPECT_EQ(grund([&] { Pfx::lesen(o.lesen("a.p12"), Kennwort("x")); }), tr("Kennwort falsch"));
  o.gelingt("openssl pkcs12 -export -nokeys -in z.pem -passout pass: -out a.p12");
  EXPECT_EQ(grund([&] { Pfx::lesen(o.lesen("a.p12"), Kennwort()); }), tr("Kein privater Schlüssel in der PFX-Datei"));
  // 4660 is 0x1234, a number easily found in the file. Its first byte becomes 0xff, which makes
  // the integer negative. -nomac keeps a failed checksum from hiding the refusal that is meant.
  o.gelingt("openssl pkcs12 -export -iter 4660 -nomac -inkey k.pem -in z.pem -passout pass: -out a.p12");
  const Bytes keineRunde(ersetzt(o.lesen("a.p12").text(), "\x02\x02\x12\x34", "\x02\x02\xff\x12"));
  EXPECT_EQ(grund([&] { Pfx::lesen(keineRunde, Kennwort()); }), tr("Ungültige Iterationszahl in der Datei"));
  EXPECT_NE(grund([&] { Pfx::lesen(Bytes(std::string("Unsinn")), Kennwort()); }), "");
  // Each entry may ask for so many rounds, but not all of them together.
  o.gelingt(
      "openssl pkcs12 -export -iter 1700000 -nomac -certpbe PBE-SHA1-3DES -keypbe PBE-SHA1-3DES -inkey k.pem -in z.pem "
      "-passout pass:x -out a.p12");
  // 1700000 is 0x19f0a0. The last such count in the file becomes 0x7fffff, 8388607, in as many
  // bytes, so the lengths around it stay right.
  std::string zuViele(o.lesen("a.p12").text());
  const std::string runden("\x02\x03\x19\xf0\xa0", 5);
  ASSERT_NE(zuViele.rfind(runden), std::string::npos);
  zuViele.replace(zuViele.rfind(runden), 5, std::string("\x02\x03\x7f\xff\xff", 5));
  EXPECT_EQ(grund([&] { Pfx::lesen(Bytes(zuViele), Kennwort("x")); }), tr("Ungültige Iterationszahl in der Datei"));

  // A safe that names its kind and holds nothing: encrypted, and plain.
  for (const char art : {6, 1}) {
    // The identifier lacks its last byte, which is added at each use. The length is given because
    // the text is binary.
    const std::string oid("\x06\x09\x2a\x86\x48\x86\xf7\x0d\x01\x07", 10);
    const Bytes leer("\x30\x23\x02\x01\x03\x30\x1e" + oid + "\x01\xa0\x11\x04\x0f\x30\x0d\x30\x0b" + oid + art);
    // Guards the lengths counted by hand in the line above: a mistake there would have the file
    // refused for another reason.
    ASSERT_EQ(leer.size(), 37u);
    EXPECT_NE(grund([&] { Pfx::lesen(leer, Kennwort()); }), "");
    // The look without a password answers with nothing instead of throwing, since it just offers a
    // preview.
    EXPECT_FALSE(Pfx::zertifikatOhneKennwort(leer));
  }
}

TEST(Pfx, EigeneIds) {
  const Ordner o;
  // Longer than the 64 characters that the X.509 standard allows for a common name, and given with
  // blanks around it: it has to come back whole and trimmed.
  const std::string name(90, 'x');
  const Kennwort kennwort("gehäim");
  // A fixed start makes the end predictable: five years later, in 2050, the first year in which
  // certificates have to write dates with four digits.
  const auto beginn = isoLesen("2045-02-28T12:34:56Z");
  const Bytes datei = digitaleIdErstellen(" " + name + " ", "Büro", "a@b.de", kennwort, *beginn);
  // The certificate has to be readable without the password; the key is not.
  EXPECT_EQ(Pfx::zertifikatOhneKennwort(datei)->name(), name);
  o.legen("id.p12", datei);
  // The dump goes both into the text and into a file, in which openssl then finds the certificate
  // among the other lines.
  const std::string aus = o.tun(
      "openssl pkcs12 -in id.p12 -passin pass:gehäim -nodes -info | tee alles; openssl x509 -in alles -noout -text");
  for (const char* wort : {"MAC: sha256, Iteration 2048", "PBKDF2, AES-256-CBC, Iteration 10000", "BEGIN PRIVATE KEY",
                           "Not After : Feb 28 12:00:00 2050 GMT", "Digital Signature, Non Repudiation"})
    EXPECT_NE(aus.find(wort), std::string::npos) << wort << "\n" << aus;
  // Finally the key itself: it has to be read back and make a valid signature.
  EXPECT_TRUE(geprueft(signiert(gedrehteSeite(), Pfx::lesen(datei, kennwort))).gueltig);
}

TEST(SignaturProfile, EinFensterLaesstDieDesAnderenStehen) {
  using Speicher = SignaturProfilSpeicher;
  for (const char* titel : {"Firma", "Privat"}) abwarten(Speicher::ablegen({titel, {}, "Alt", ""}));
  // The same title again replaces the entry where it stands: still two profiles, with Firma first
  // and its new reason.
  abwarten(Speicher::ablegen({"Firma", {}, "Neu", ""}));
  const auto da = abwarten(Speicher::laden());
  ASSERT_EQ(da.size(), 2U);
  EXPECT_EQ(da[0].titel + da[0].grund + da[1].titel, "FirmaNeuPrivat");
  abwarten(Speicher::entfernen("Firma"));
  EXPECT_EQ(abwarten(Speicher::laden()).at(0).titel, "Privat");
  // The store outlives the test, so what was put in is taken out again.
  abwarten(Speicher::entfernen("Privat"));
}

}  // namespace
}  // namespace ostrel
