/*
 * Collects the words of an Office file by walking through its XML parts. OpenDocument lists its
 * parts in a manifest; otherwise the walk starts at the root list of relationships and follows it
 * from part to part. `lesen` and `beziehungen` call each other for this, while `worte` descends
 * through the elements of one part. Texts, attributes and `_ganz`, which once false stays false,
 * are shared by all parts.
 */
#include "widgets/kern/officetext.h"

#include <algorithm>
#include <filesystem>
#include <initializer_list>
#include <set>
#include <string_view>

#include "data/export/office_paket.h"
#include "grund/xml.h"

namespace ostrel {
namespace {

bool ist(std::string_view name, std::initializer_list<std::string_view> namen) {
  return std::ranges::find(namen, name) != namen.end();
}

class Leser {
 public:
  explicit Leser(const Bytes& datei) : _datei(datei) {}

  Anhangstext alles() {
    if (const Bytes liste = teil("META-INF/manifest.xml"); liste.size()) {  // OpenDocument
      pugi::xml_document xml;
      xmlLesen(liste, xml);
      for (const pugi::xml_node e : xml.document_element().children())
        if (const std::string_view pfad = e.attribute("manifest:full-path").value(); !pfad.ends_with('/'))
          lesen(std::string(pfad));
    } else {
      beziehungen("", true);
    }
    // Attributes are gathered apart, as one inside a paragraph would otherwise land in the middle
    // of a word that is split into runs.
    return {_texte + "\n" + _attribute, _ganz};
  }

 private:
  Bytes teil(const std::string& name, bool muss = false) const {
    constexpr size_t GROESSTER = 64 << 20;
    return zipLesen(_datei, name, GROESSTER, muss);
  }

  // All parts of an Office file are named by others, from the first list on.
  void beziehungen(const std::filesystem::path& von, bool muss = false) {
    const std::filesystem::path ordner = von.parent_path();
    const Bytes liste = teil((ordner / "_rels" / (von.filename().string() + ".rels")).string(), muss);
    if (!liste.size()) return;
    pugi::xml_document xml;
    xmlLesen(liste, xml);
    for (const pugi::xml_node b : xml.document_element().children()) {
      const std::string ziel = b.attribute("Target").value();
      if (std::string_view(b.attribute("TargetMode").value()) == "External")
        (_attribute += ziel) += '\n';
      else
        lesen(("/" / ordner / ziel).lexically_normal().string().substr(1));
    }
  }

  void lesen(const std::string& name) {
    // Parts may name each other in circles; reading each name once ends the recursion.
    if (!_gelesen.insert(name).second) return;
    if (!name.ends_with(".xml")) {
      _ganz = false;
      return;
    }
    pugi::xml_document xml;
    xmlLesen(teil(name, true), xml, true);
    worte(xml.document_element());
    beziehungen(name);
  }

  // Programs cut a word into runs wherever its format changes: only paragraphs and cells end a text. Measures, colours
  // and marks of versions would pass for telephones.
  void worte(const pugi::xml_node& k) {
    const std::string_view name = xmlName(k);
    const bool lauf = ist(name, {"t", "delText", "span", "a", "p", "h"});
    for (const pugi::xml_attribute& a : k.attributes())
      if (sagtEtwas(name, a.name())) (_attribute += a.value()) += '\n';
    // Cells of a workbook share their texts in any order, dates are numbers, and telephones may lack their zero.
    if (name == "c" && xmlKind(k, "v")) _ganz = false;
    for (const pugi::xml_node kind : k.children()) {
      if (kind.type() == pugi::node_element)
        worte(kind);
      else if (lauf)
        _texte += kind.value();
      else if (hatBuchstaben(kind.value()) && !ist(name, {"created", "modified", "lastPrinted", "date", "creation-date",
                                                          "print-date", "editing-duration"}))
        (_texte += kind.value()) += '\n';
    }
    if (ist(name, {"tab", "s"}) && !k.first_child()) _texte += ' ';
    if (name == "noBreakHyphen") _texte += '-';
    if (ist(name, {"p", "h", "si", "is", "br", "cr", "line-break"})) _texte += '\n';
  }
  static bool hatBuchstaben(std::string_view text) {
    // Bytes from 0x80 on belong to letters such as umlauts in UTF-8 and count as well. Setting
    // 0x20 folds capitals: 'M' gives 12, below 26, while a digit turns negative and so, unsigned,
    // huge.
    return std::ranges::any_of(text, [](char z) { return (z & 0x80) || unsigned((z | 0x20) - 'a') < 26; });
  }
  static bool sagtEtwas(std::string_view element, std::string_view attribut) {
    // Without a colon `find` gives `npos`, and adding 1 wraps to 0, so nothing is cut off.
    attribut.remove_prefix(attribut.find(':') + 1);
    return ist(attribut, {"author", "initials", "name", "title", "descr", "href", "instr", "display", "tooltip",
                          "string-value"}) ||
           (attribut == "val" && ist(element, {"alias", "tag", "docVar", "default"}));
  }

  const Bytes& _datei;
  std::set<std::string> _gelesen;
  std::string _texte, _attribute;
  bool _ganz = true;
};

}  // namespace

Anhangstext officetext(const Bytes& datei) { return Leser(datei).alles(); }

}  // namespace ostrel
