/*
 * Tests the encryption against other programs as well as against its own reader. Files protected
 * here are opened by qpdf and pdftotext, and files protected by qpdf in several methods are read,
 * extended and rewritten here. Further tests cover the permission bits, empty and overlong
 * passwords, and a folder of existing files if one is set.
 */
#include "data/pdf_roh/datei/verschluesselung.h"

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/test_hilfen.h"

namespace ostrel {
namespace {

// Each row is checked both ways. Printing with form filling gives -1084, which is -3392 + 4 + 2048
// + 256, and reading it back must set `ausfuellen`. With commenting, at -3104, the same bit must
// not set it.
TEST(Verschluesselung, Rechte) {
  const struct {
    PdfRechte rechte;
    int p;
  } faelle[] = {{{true, true, true, true}, -4},       {{false, false, false, false}, -3392},
                {{true, false, false, false}, -1340}, {{false, true, false, false}, -2360},
                {{false, false, true, false}, -3376}, {{false, false, false, true}, -3104},
                {{true, true, false, false}, -308},   {{true, false, false, false, true}, -1084}};
  for (const auto& f : faelle) {
    EXPECT_EQ(f.rechte.pWert(), f.p);
    EXPECT_EQ(rechteAus(uint32_t(f.p)), f.rechte);
  }
  EXPECT_EQ(rechteAus({}), PdfRechte());
}

TEST(Verschluesselung, AndereProgrammeOeffnenSie) {
  // The title has escaped brackets, and a hexadecimal string and a comment follow: the strings
  // must be understood before they are encrypted, not copied as they stand.
  const PdfBau bau = eineSeite("/Titel (a\\)\\(b\\)) /Hex <4142> % (kein Text\n");
  const Bytes zu = verschluesseln(bau.bytes(), "Chéf", "auf",
                                  {.drucken = true, .aendern = false, .kopieren = true, .kommentieren = false});
  sauber(zu, "auf");
  EXPECT_EQ(zu.text().find("Hallo"), std::string::npos);
  EXPECT_EQ(werkzeug("pdftotext -upw auf FILE -", zu).substr(0, 5), "Hallo");
  // Printing and copying are allowed, so /P is -3392 + 4 + 2048 + 16 = -1324.
  const std::string angaben = werkzeug("qpdf --show-encryption --password='Chéf' FILE", zu);
  for (const char* teil : {"R = 6", "P = -1324", "Supplied password is owner password", "AESv3",
                           "print high resolution: allowed", "modify other: not allowed"}) {
    EXPECT_NE(angaben.find(teil), std::string::npos) << teil << "\n" << angaben;
  }
  const PdfDatei datei(zu, "auf");
  EXPECT_EQ(datei.katalog()["/Titel"].text(), "a)(b)");
  EXPECT_THROW(PdfDatei(zu, "falsch"), PdfKennwortFehler);
}

TEST(Verschluesselung, KennwoerterAmRand) {
  // An empty open password opens for everybody; an empty owner password must not give everybody the owner's rights.
  const Bytes offen = verschluesseln(eineSeite().bytes(), "", "", {false, false, false, false});
  sauber(offen);
  // oeffnen() tries the owner first, so this would be true if /O had been made from the empty
  // password.
  EXPECT_FALSE(PdfDatei(offen).schutz()->alsEigner);
  // 127 bytes count
  const std::string lang(127, 'x');
  // The passwords differ only in their 128th byte, which kennwortBytes() cuts off on both sides.
  EXPECT_NO_THROW(PdfDatei(verschluesseln(eineSeite().bytes(), {}, lang + "y", {}), lang + "z"));
}

// Files by another program, in all its methods: read, added to, and written anew with the protection they had.
TEST(Verschluesselung, FremderSchutzBleibt) {
  // The older methods mix the first element of /ID into the key, so a rewritten file that lost it
  // could not be opened any more.
  const Bytes klar =
      eineSeite("/Titel (Gruss)").abschnitt({"<< /Title (Info) >>"}, 6, " /Info 6 0 R /ID [<AA> <BB>]").bytes();
  // The kinds up to 128 take the way through Alt, with RC4 or AES. Readable metadata adds four
  // bytes to the key's digest there. Those with 256 use the salted hashes, R5 a single SHA-256 and
  // the last one the many rounds.
  for (const char* art :
       {"40", "128 --use-aes=n", "128 --use-aes=y", "128 --use-aes=y --cleartext-metadata", "256 --force-R5", "256"}) {
    SCOPED_TRACE(art);
    const Bytes zu(
        werkzeug("qpdf --allow-weak-crypto --encrypt auf chef " + std::string(art) + " -- FILE - 2>/dev/null", klar));
    const PdfDatei fremd(zu, "chef");
    EXPECT_TRUE(fremd.schutz()->alsEigner);
    EXPECT_EQ(fremd.katalog()["/Titel"].text(), "Gruss");
    EXPECT_NE(fremd.stromDaten(fremd.seiten().at(0).dict["/Contents"])->text().find("Hallo"), std::string::npos);

    // The replacement is as long as the word itself, so nothing moves. The reader has to do
    // without the pointer to the table and must still find /Encrypt and the right object numbers.
    std::string kaputt(zu.text());
    kaputt.replace(kaputt.rfind("startxref"), 9, "startxxxx");
    EXPECT_EQ(PdfDatei(Bytes(kaputt), "auf").katalog()["/Titel"].text(), "Gruss");

    PdfRoh roh(zu, "auf");
    EXPECT_FALSE(roh.datei().schutz()->alsEigner);
    // The new string must be encrypted with the file's key, although the file was opened with the
    // user password only.
    roh.katalogSetzen("/Neu", PdfWert::verweis(roh.neu(PdfWert::text("später"))));
    for (const Bytes& neu : {roh.nachtragen(), roh.schreiben({roh.datei().schutz(), false, false}),
                             roh.schreiben({roh.datei().schutz(), true, true})}) {
      // /O and /U are taken over with the protection, so the owner password still works in files
      // written by somebody who did not know it.
      for (const char* kennwort : {"auf", "chef"}) {
        sauber(neu, kennwort);
        const PdfDatei wieder(neu, kennwort);
        EXPECT_EQ(wieder.katalog()["/Titel"].text() + wieder.wert(wieder.katalog(), "/Neu").text(), "Grussspäter");
      }
      EXPECT_EQ(werkzeug("pdftotext -upw auf FILE -", neu).substr(0, 5), "Hallo");
    }
    sauber(roh.schreiben());  // and without
  }
}

TEST(Verschluesselung, KennwoerterEchterDateien) {
  const char* ordner = std::getenv("OSTREL_PDFS");
  // The files are not needed for a build: without the folder the test is skipped, not failed.
  if (!ordner) GTEST_SKIP() << "OSTREL_PDFS is not set";
  // The last password contains ª and a soft hyphen, which SASLprep turns into a plain a and
  // nothing. For revisions 5 and 6 oeffnen() tries both the password as given and its unified
  // form.
  for (const auto& [name, kennwort] : {std::pair{"issue6010_1", "abc"},
                                       {"bug1782186", "Hello"},
                                       {"issue21579", "pässwört"},
                                       {"saslprep-r6", "SªSL\u00ADprep"}}) {
    std::ifstream strom(std::string(ordner) + "/" + name + ".pdf", std::ios::binary);
    const Bytes datei(std::string(std::istreambuf_iterator<char>(strom), {}));
    EXPECT_EQ(PdfDatei(datei, kennwort).seiten().size(), 1u) << name;
    EXPECT_THROW(PdfDatei(datei, "falsch"), PdfKennwortFehler) << name;
  }
}

}  // namespace
}  // namespace ostrel
