// Changes a content stream: replaces single operators, takes objects out, and puts pieces between them.
#pragma once
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "data/pdf_roh/inhalt/inhalt_strom.h"

namespace ostrel {

class PdfRoh;

struct InhaltErsatz {
  InhaltOrt ort{};
  std::string neu{};
};
// Everything else stays byte for byte. Of overlapping replacements the first one counts.
std::string ersetzt(const std::string& inhalt, std::vector<InhaltErsatz> ersatz);

// Replacement operators: they leave the state as the old one did.
std::string ohneMalen(const Malobjekt& o);                                         // and paint nothing
void entfernen(const Malobjekt& o, std::vector<InhaltErsatz>& ersatz);             // with what constructs it
std::string nurGlyphen(const Malobjekt& text, const std::vector<bool>& behalten);  // neighbours keep their places
// Shows these glyphs in its place; of each, code and gap count.
std::string mitGlyphen(const Malobjekt& text, const std::vector<Glyphe>& glyphen, double schlussluecke);

// The mark (one of Inhaltsstrom::textmarken) without the text that it gives for copying and for screen readers.
InhaltErsatz ohneEigenenText(const PdfObjekte& roh, const Inhaltsstrom& strom, const PdfBefehl& marke);

// What is to change in one content.
struct InhaltUmbau {
  std::vector<InhaltErsatz> ersatz{};
  std::set<int> weg{};  // objects that vanish from their place
  // Pieces that are painted before that object, in this order and in its marks; behind the last object they come on top
  // of all, before the first one (a negative number) below.
  std::map<int, std::vector<std::string>> stuecke{};

  bool leer() const { return ersatz.empty() && weg.empty() && stuecke.empty(); }
};
std::string umgebaut(const Inhaltsstrom& strom, const InhaltUmbau& umbau);

// One object as a piece that paints the same at any other place of its page; it takes its clip and layers along. Not
// for objects with `textclip` or text that clips.
struct StueckWunsch {
  std::string davor{};       // before all else, in page space: "1 0 0 1 20 0 cm"
  std::string eigen{};       // directly before its own operators: "1 0 0 rg"
  std::string befehl{};      // in place of its own painting operator
  bool ohneSchnitt = false;  // what was clipped to its old place shows in the new one
};
std::string stueck(const Inhaltsstrom& strom, const Malobjekt& o, const StueckWunsch& wunsch = {});

// The marks of the layers that an object belongs to, and a piece that joins them.
std::vector<std::string> ebenenUm(const Inhaltsstrom& strom, const Malobjekt& o);
std::string inEbenen(const std::vector<std::string>& marken, std::string stueck);

// A piece that belongs to the marks of `quelle` (its place in the document's structure) and is put before `dort`, or
// outside of the old content.
std::string inMarkenVon(const Inhaltsstrom& strom, const Malobjekt& quelle, const Malobjekt* dort, std::string stueck);

// The operators that choose this colour again: an index into Inhaltsstrom::farben, or -1 for the black at the start.
std::string farbbefehle(const Inhaltsstrom& strom, int farbe);

// Adds an entry to a category ("/ExtGState") of a resource dictionary and answers its new name ("/Neu1"). The
// dictionary must belong to its page alone: a copy, in which categories that are objects of their own are written out.
std::string ressourceDazu(const PdfObjekte& roh, PdfWert& ressourcen, std::string_view art, PdfWert wert);
// The whole content of another stream as a piece; the resources that it names join `ressourcen` as `kopie` gives them.
std::string uebernommen(const PdfObjekte& vonRoh, const Inhaltsstrom& von, const PdfObjekte& roh, PdfWert& ressourcen,
                        const std::function<PdfWert(const PdfWert&)>& kopie);

// Writes a page's new content as one stream of its own, so that streams shared with other pages stay untouched.
void seiteninhaltSetzen(PdfRoh& roh, int seite, std::string inhalt, PdfWert ressourcen);

std::string inhaltZahl(double wert);                // as contents need it
std::string inhaltMatrix(const PdfMatrix& matrix);  // "1 0 0 1 20 0 cm"

}  // namespace ostrel
