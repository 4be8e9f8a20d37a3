/*
 * Turns the bytes of an attachment into text, with a flag that says whether all of it was read. A
 * cache is asked first; otherwise a reader chooses by content for PDF files and by the ending of
 * the name for plain text and XML. PDF files are opened as documents of their own, and their page
 * text is joined with what fields, annotations, bookmarks and metadata say. A format that is not
 * known, or a file whose reading throws a std::exception, gives an empty text with the flag false.
 */
#include "data/export/anhangstext.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <map>
#include <memory>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/export/seiten_texte.h"
#include "grund/text.h"
#include "grund/xml.h"
#include "grund/zeichensatz.h"

namespace ostrel {
namespace {

// Takes values, not the names of elements and attributes; the line break after each value keeps
// neighbours from running together into one word.
struct XmlWorte : pugi::xml_tree_walker {
  std::string text{};
  bool for_each(pugi::xml_node& k) override {
    text.append(k.value()) += '\n';
    for (const pugi::xml_attribute& a : k.attributes()) text.append(a.value()) += '\n';
    return true;
  }
};

Aufgabe<Anhangstext> ausPdf(std::string name, Bytes daten) {
  const std::shared_ptr<PdfBearbeitung> b = co_await PdfBearbeitung::oeffnen(std::move(daten), std::move(name));
  std::vector<std::string> texte;
  for (const PdfPagePtr& s : b->seiten())  // also what they hide
    if (const auto text = co_await s->loadText()) texte.push_back(zuUtf8(text->fullText));
  const auto dazu = [&](const Gesagtes& g) { std::ranges::copy(g.alles(), std::back_inserter(texte)); };
  for (const SeitenEintragPtr& s : b->eintraege()) {
    for (const FormFeldPtr& f : s->felder) dazu(gesagtesVon(*f));
    for (const AnmerkungPtr& a : s->anmerkungen) dazu(gesagtesVon(*a));
    for (const FremdeAnmerkungPtr& f : s->fremde) dazu(gesagtesVon(*f));
  }
  for (const Lesezeichen& l : co_await b->lesezeichen()) texte.push_back(l.titel);
  for (const auto& [art, wert] : b->metadaten)
    if (!art.ends_with("Date")) texte.push_back(wert);
  // Attachments inside this one are not opened, so a single one already makes the result
  // incomplete, as does a notice from gescanntesHinweis.
  const bool ganz = b->anhaenge().empty() && (co_await gescanntesHinweis(co_await b->unverschluesselt())).empty();
  co_return Anhangstext{verbunden(texte, "\n"), ganz};
}

// Other formats have their own ways to write letters: a name that is not found there may be there all the same.
bool istReinerText(const std::string& name) {
  static constexpr std::array<std::string_view, 5> endungen{".txt", ".csv", ".tsv", ".md", ".log"};
  return std::ranges::any_of(endungen, [klein = kleinAscii(name)](auto e) { return klein.ends_with(e); });
}

Aufgabe<Anhangstext> lesen(std::string name, Bytes daten) {
  constexpr size_t KOPF = 1024;  // bytes, in which a PDF file says that it is one
  try {
    // Content goes before the name: a PDF file called "a.txt" is still read as PDF.
    if (daten.text().substr(0, KOPF).find("%PDF-") != std::string_view::npos)
      co_return co_await ausPdf(std::move(name), std::move(daten));
    co_return co_await imHintergrund([name, daten] {
      if (istReinerText(name)) return Anhangstext{textAusBytes(daten.text()), true};
      if (!kleinAscii(name).ends_with(".xml")) return Anhangstext();
      pugi::xml_document xml;
      xmlLesen(daten, xml);
      XmlWorte worte;
      xml.traverse(worte);
      return Anhangstext{std::move(worte.text), true};
    });
  } catch (const std::exception&) {  // locked or damaged: nobody has read it
  }
  co_return Anhangstext();
}

}  // namespace

Aufgabe<Anhangstext> anhangstext(std::string name, Bytes daten) {
  struct Gelesenes {
    std::weak_ptr<const void> halter;
    Anhangstext text;
  };
  static std::map<const uint8_t*, Gelesenes> gelesene;
  // This must come before the search: once bytes are freed, new ones can get the same address and
  // would be given the old text.
  std::erase_if(gelesene, [](const auto& g) { return g.second.halter.expired(); });
  if (const auto da = gelesene.find(daten.data()); da != gelesene.end()) co_return da->second.text;
  Anhangstext aus = co_await lesen(std::move(name), daten);
  gelesene[daten.data()] = {daten.halter(), aus};
  co_return aus;
}

}  // namespace ostrel
