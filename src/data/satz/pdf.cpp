// Pages out of pieces, and the file out of pages.
#include <cairo-pdf.h>

#include <algorithm>
#include <cmath>

#include "data/satz/setzer.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel::satz {
namespace {

constexpr double spiel = 0.01;  // rounding must not cost a line

// Shrinks both directions by one factor: 400 × 5000 points in a height of 700 become 56 × 700. The
// origin moves to (x, y) before scaling, which keeps the top left corner in place.
Stueck verkleinert(Stueck s, double hoehe) {
  const double faktor = std::max(hoehe, 1.0) / s.hoehe;
  return {.hoehe = std::max(hoehe, 1.0), .malen = [=](Stift& stift, double x, double y) {
            if (!s.malen) return;
            cairo_save(stift.cr);
            cairo_translate(stift.cr, x, y);
            cairo_scale(stift.cr, faktor, faktor);
            s.malen(stift, 0, 0);
            cairo_restore(stift.cr);
          }};
}

struct Seite {
  Blatt blatt;
  std::vector<Stueck> stuecke;
};

class Seitenbauer {
 public:
  explicit Seitenbauer(const Dokument& dokument) : _dokument(dokument), _setzer(dokument.schrift) {}

  // Collects the blocks up to each break and lays them out as one section. Breaks at the start, at
  // the end or in a row add no empty page, because umbrechen skips an empty section.
  Bytes bauen() {
    Blatt blatt = _dokument.blatt;
    std::vector<Block> abschnitt;
    for (const Block& block : _dokument.inhalt) {
      const auto* umbruch = std::get_if<Umbruch>(&block);
      if (!umbruch) {
        abschnitt.push_back(block);
        continue;
      }
      umbrechen(abschnitt, blatt);
      abschnitt.clear();
      // Changed only after the section before the break has its pages; without a format the
      // current one stays.
      if (umbruch->blatt) blatt = *umbruch->blatt;
    }
    umbrechen(abschnitt, blatt);
    if (_seiten.empty()) _seiten.push_back({blatt, {}});
    return schreiben();
  }

 private:
  static double innen(const Blatt& b) { return std::max(b.breite - b.links - b.rechts, 1.0); }

  // Both are measured with large page numbers.
  double randhoehe(const std::function<std::vector<Block>(int, int)>& teil, const Blatt& b) {
    // The number of pages is known only when all are broken, so three digits stand in for it.
    // seiteMalen asks again to start the body where umbrechen reckoned with it.
    return teil ? hoeheVon(_setzer.setzen(teil(999, 999), innen(b), b.hoehe)) : 0;
  }

  void umbrechen(const std::vector<Block>& bloecke, const Blatt& b) {
    if (bloecke.empty()) return;
    const double hoehe =
        std::max(b.hoehe - b.oben - b.unten - randhoehe(_dokument.kopf, b) - randhoehe(_dokument.fuss, b), 1.0);
    Fluss rest = _setzer.setzen(bloecke, innen(b), hoehe);
    while (!rest.empty()) {
      // With muss set something is taken each time, so the loop comes to its end. Gaps that would
      // open the next page are then dropped; one at the start of a section stays.
      std::vector<Stueck> stuecke = abteilen(rest, hoehe, hoehe, true);
      _seiten.push_back({b, std::move(stuecke)});
      while (!rest.empty() && rest.front().abstand) rest.pop_front();
    }
  }

  void angaben(cairo_surface_t* pdf) const {
    const auto setzen = [&](cairo_pdf_metadata_t was, const std::string& text) {
      cairo_pdf_surface_set_metadata(pdf, was, zuUtf8(zuUtf16(text)).c_str());
    };
    setzen(CAIRO_PDF_METADATA_CREATOR, "Ostrel PDF");
    if (!_dokument.titel.empty()) setzen(CAIRO_PDF_METADATA_TITLE, _dokument.titel);
    if (!_dokument.thema.empty()) setzen(CAIRO_PDF_METADATA_SUBJECT, _dokument.thema);
    if (_dokument.stichwoerter) setzen(CAIRO_PDF_METADATA_KEYWORDS, *_dokument.stichwoerter);
  }

  void stapeln(Stift& stift, const auto& stuecke, double x, double y) {
    for (const Stueck& s : stuecke) {
      cairo_save(stift.cr);
      if (s.malen) s.malen(stift, x, y);
      cairo_restore(stift.cr);
      y += s.hoehe;
    }
  }

  // Header and footer are set again, now with the real page number and the total from the finished
  // _seiten. The footer stands on the bottom margin by its real height, while the body starts
  // below the measured header, not the painted one.
  void seiteMalen(Stift& stift, const Seite& seite) {
    const Blatt& b = seite.blatt;
    const auto gesetzt = [&](const auto& teil) {
      return teil ? _setzer.setzen(teil(_setzer.seite, int(_seiten.size())), innen(b), b.hoehe) : Fluss{};
    };
    const Fluss kopf = gesetzt(_dokument.kopf), fuss = gesetzt(_dokument.fuss);
    stapeln(stift, kopf, b.links, b.oben);
    stapeln(stift, seite.stuecke, b.links, b.oben + randhoehe(_dokument.kopf, b));
    stapeln(stift, fuss, b.links, b.hoehe - b.unten - hoeheVon(fuss));
  }

  // Keeps the open headings as a stack. With depths 1, 3, 2 the 3 hangs under the 1, then the 2
  // removes the 3 and hangs under the 1 as well. A heading with no shallower one before it goes to
  // the root.
  void lesezeichen(cairo_surface_t* pdf) const {
    std::vector<std::pair<int, int>> offen;  // level and number of the headings above
    for (const Setzer::Ueberschrift& u : _setzer.ueberschriften) {
      while (!offen.empty() && offen.back().first >= u.tiefe) offen.pop_back();
      const std::string ziel = "page=" + std::to_string(u.seite) + " pos=[0 " + zahlText(u.y, 2) + "]";
      const int nummer =
          cairo_pdf_surface_add_outline(pdf, offen.empty() ? CAIRO_PDF_OUTLINE_ROOT : offen.back().second,
                                        u.text.c_str(), ziel.c_str(), CAIRO_PDF_OUTLINE_FLAG_OPEN);
      offen.emplace_back(u.tiefe, nummer);
    }
  }

  Bytes schreiben() {
    std::string datei;
    const auto anhaengen = [](void* ziel, const unsigned char* daten, unsigned laenge) {
      static_cast<std::string*>(ziel)->append(reinterpret_cast<const char*>(daten), laenge);
      return CAIRO_STATUS_SUCCESS;
    };
    const Blatt& erstes = _seiten.front().blatt;
    const std::shared_ptr<cairo_surface_t> pdf(
        cairo_pdf_surface_create_for_stream(anhaengen, &datei, erstes.breite, erstes.hoehe), cairo_surface_destroy);
    cairo_pdf_surface_restrict_to_version(pdf.get(), CAIRO_PDF_VERSION_1_4);  // a plain table of objects
    angaben(pdf.get());
    const std::shared_ptr<cairo_t> cr(cairo_create(pdf.get()), cairo_destroy);
    Stift stift(cr.get(), _setzer);
    for (const Seite& seite : _seiten) {
      ++_setzer.seite;
      cairo_pdf_surface_set_size(pdf.get(), seite.blatt.breite, seite.blatt.hoehe);
      seiteMalen(stift, seite);
      cairo_show_page(cr.get());
    }
    // Headings are recorded while pages are painted, so this has to come after the loop.
    lesezeichen(pdf.get());
    // Writes the end of the file; errors are asked for and bytes changed only after it.
    cairo_surface_finish(pdf.get());
    for (const cairo_status_t status : {cairo_status(cr.get()), cairo_surface_status(pdf.get())}) {
      if (status != CAIRO_STATUS_SUCCESS) throw std::runtime_error(cairo_status_to_string(status));
    }
    nachbessern(datei);
    return datei;
  }

  // Cairo names itself as the producer and offers no way to change that, and it lists objects in the table that it
  // never wrote. Lengths stay, so all offsets do.
  static void nachbessern(std::string& datei) {
    constexpr std::string_view marke = "/Producer (", neu = "Ostrel PDF)";
    // When the mark is missing, rfind gives the largest size_t, and adding the 11 characters of
    // the mark wraps round to 10. The next line recognises that as smaller than marke.size().
    const size_t von = datei.rfind(marke) + marke.size(), bis = datei.find('\n', von);
    if (von < marke.size() || bis == std::string::npos || bis - von < neu.size()) return;
    datei.replace(von, bis - von, std::string(neu).append(bis - von - neu.size(), ' '));

    constexpr std::string_view bilder = "\n   /XObject <<";
    for (size_t i = datei.find(bilder); i != std::string::npos; i = datei.find(bilder, i)) {
      std::set<std::string> gesehen;
      // Walks the entries of one dictionary, such as " /x7 7 0 R". A repeated one turns into 10
      // spaces; in another dictionary it stays, since gesehen starts empty for each.
      for (i += bilder.size(); datei.compare(i, 3, " /x") == 0;) {
        const size_t ende = datei.find(" R", i) + 2;
        if (!gesehen.insert(datei.substr(i, ende - i)).second) datei.replace(i, ende - i, ende - i, ' ');
        i = ende;
      }
    }

    size_t eintrag = datei.rfind("\nxref\n0 ");
    if (eintrag == std::string::npos) return;
    // Skips the line with the first number and the count. From here each entry has 20 bytes, the
    // first 10 of them the offset of its object.
    eintrag = datei.find('\n', eintrag + 6) + 1;
    for (int nummer = 0; datei.compare(eintrag, 7, "trailer") != 0 && eintrag + 20 <= datei.size(); ++nummer) {
      const size_t ort = size_t(ganzLesen(datei.substr(eintrag, 10)).value_or(0));
      const std::string kopf = std::to_string(nummer) + " 0 obj";
      // An entry whose offset does not lead to its own "N 0 obj" is marked as free. Number 0 heads
      // the list of free entries and is left alone. Only 18 bytes change, the line end stays.
      if (nummer > 0 && (ort > datei.size() || datei.compare(ort, kopf.size(), kopf) != 0)) {
        datei.replace(eintrag, 18, "0000000000 65535 f");
      }
      eintrag += 20;
    }
  }

  const Dokument& _dokument;
  Setzer _setzer;
  std::vector<Seite> _seiten;
};

}  // namespace

double hoeheVon(const Fluss& fluss) {
  double hoehe = 0;
  for (const Stueck& s : fluss) hoehe += s.hoehe;
  return hoehe;
}

// Moves pieces from the front of rest, for pages as well as for the cells of a cut row. Header
// rows are repeated first, but only with muss and when they take less than half of the height.
std::vector<Stueck> abteilen(Fluss& rest, double hoehe, double ganz, bool muss) {
  std::vector<Stueck> aus;
  double frei = hoehe;
  if (muss && !rest.empty() && rest.front().kopf && hoeheVon(*rest.front().kopf) < hoehe / 2) {
    aus.assign(rest.front().kopf->begin(), rest.front().kopf->end());
    frei -= hoeheVon(*rest.front().kopf);
  }
  const size_t kopf = aus.size();

  while (!rest.empty() && rest.front().hoehe <= frei + spiel) {
    frei -= rest.front().hoehe;
    aus.push_back(std::move(rest.front()));
    rest.pop_front();
  }
  // Nothing follows, so headings and gaps at the end may stay.
  if (rest.empty()) return aus;

  Stueck& naechstes = rest.front();
  const bool leer = aus.size() == kopf;
  // On a page of 700 that already holds something, a piece of 300 goes over whole, while one of
  // 400 may be cut. On an empty page both may be.
  if (naechstes.teilen && (leer || naechstes.hoehe > ganz / 2)) {
    if (auto teile = naechstes.teilen(frei, muss && leer)) {
      // The rest needs the header rows again when it opens the next page.
      teile->second.kopf = naechstes.kopf;
      aus.push_back(std::move(teile->first));
      naechstes = std::move(teile->second);
      return aus;
    }
  }
  if (leer) {
    if (!muss) return {};
    aus.push_back(verkleinert(std::move(naechstes), frei));
    rest.pop_front();
    return aus;
  }
  // Headings go over to the page of what they head, unless nothing else is here.
  size_t bleibt = aus.size();
  while (bleibt > kopf && (aus[bleibt - 1].haftet || aus[bleibt - 1].abstand)) --bleibt;
  // Only headings and gaps are here. Sending them back would take nothing, and umbrechen would
  // never end.
  if (bleibt == kopf) return aus;
  // From the back, so that rest gets them in their old order.
  while (aus.size() > bleibt) {
    rest.push_front(std::move(aus.back()));
    aus.pop_back();
  }
  return aus;
}

// A break matches none of these cases and is passed over, as in cells and headers.
Fluss Setzer::setzen(const std::vector<Block>& bloecke, double breite, double ganz) {
  Fluss aus;
  for (const Block& block : bloecke) {
    if (const auto* a = std::get_if<Absatz>(&block)) absatz(*a, breite, aus);
    if (const auto* a = std::get_if<Abstand>(&block)) aus.push_back({.hoehe = a->hoehe, .abstand = true});
    if (const auto* t = std::get_if<Tabelle>(&block)) tabelle(*t, breite, ganz, aus);
    if (const auto* z = std::get_if<Zeichnung>(&block)) {
      aus.push_back({.hoehe = z->hoehe, .malen = [malen = z->malen](Stift& stift, double x, double y) {
                       cairo_save(stift.cr);
                       cairo_translate(stift.cr, x, y);
                       malen(stift);
                       cairo_restore(stift.cr);
                     }});
    }
  }
  return aus;
}

double hoehe(const std::vector<Block>& bloecke, double breite, const std::string& schrift) {
  // Nothing is cut here, so the page height of 1e6 has no effect on the sum.
  return hoeheVon(Setzer(schrift).setzen(bloecke, breite, 1e6));
}

Bytes pdf(const Dokument& dokument) { return Seitenbauer(dokument).bauen(); }

}  // namespace ostrel::satz
