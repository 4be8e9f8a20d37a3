/*
 * Loads XML within fixed limits, takes names and text out of its tree, and prepares text for
 * writing. The readers walk the tree with small collectors that pugixml calls for each node below
 * the start. Formatted text passes through `xmlSauber` at the end, and `xmlMaskiert` cleans its
 * input in the same way before it escapes it.
 */
#include "grund/xml.h"

#include "grund/fehler.h"
#include "grund/text.h"

namespace ostrel {

void xmlLesen(const Bytes& datei, pugi::xml_document& aus, bool leerraum) {
  constexpr size_t groesste = 256 << 20;
  const unsigned art = pugi::parse_default | (leerraum ? pugi::parse_ws_pcdata : 0);
  struct : pugi::xml_tree_walker {
    bool for_each(pugi::xml_node&) override { return depth() < 256; }
  } tiefe;
  // The size is checked before parsing, and the depth only on a tree that has loaded. The
  // document's children have depth 0, so 256 levels pass; at the next one `for_each` answers false
  // and `traverse` fails.
  if (datei.size() > groesste || !aus.load_buffer(datei.data(), datei.size(), art) || !aus.traverse(tiefe))
    throw FormatFehler("Die XML-Datei ist beschädigt oder zu groß");
}

std::string_view xmlName(const pugi::xml_node& knoten) {
  const std::string_view ganz = knoten.name();
  return ganz.substr(ganz.find(':') + 1);  // npos + 1 is 0
}

std::string xmlInhalt(const pugi::xml_node& knoten) {
  struct : pugi::xml_tree_walker {
    std::string text;
    bool for_each(pugi::xml_node& n) override {
      if (n.type() == pugi::node_pcdata || n.type() == pugi::node_cdata) text += n.value();
      return true;
    }
  } sammler;
  pugi::xml_node wurzel = knoten;
  wurzel.traverse(sammler);
  return istUtf8(sammler.text) ? std::move(sammler.text) : zuUtf8(zuUtf16(sammler.text));
}

std::string xmlReinerText(pugi::xml_node reich) {
  struct : pugi::xml_tree_walker {
    std::string text;
    bool luecke = false;  // between two pieces; white space between paragraphs is none
    bool for_each(pugi::xml_node& n) override {
      const std::string_view name = xmlName(n);
      // The first paragraph gets no line end before it, a break always does. Clearing the gap
      // keeps white space before the tag from turning into a blank.
      if ((name == "p" && !text.empty()) || name == "br") text += '\n', luecke = false;
      if (n.type() != pugi::node_pcdata && n.type() != pugi::node_cdata) return true;
      const bool leer = getrimmt(n.value()).empty();
      // A piece of mere white space is held back until text follows: "<b>a</b> <i>b</i>" becomes
      // "a b", but after a line end the blank is dropped.
      if (!leer) text += std::string(luecke && !text.ends_with('\n') ? " " : "") + n.value();
      luecke = leer;
      return true;
    }
  } sammler;
  reich.traverse(sammler);
  return xmlSauber(getrimmt(sammler.text));
}

std::string xmlReinerText(const std::string& reich) {
  pugi::xml_document dokument;
  // Without parse_ws_pcdata the blank between two inline elements would not reach the collector,
  // and their words would run together.
  const bool gut = !reich.empty() && dokument.load_string(reich.c_str(), pugi::parse_default | pugi::parse_ws_pcdata);
  return gut ? xmlReinerText(dokument) : "";
}

pugi::xml_node xmlKind(const pugi::xml_node& knoten, std::string_view name) {
  return knoten.find_child([&](const pugi::xml_node& n) { return xmlName(n) == name; });
}

std::string xmlSauber(std::string_view text) {
  std::string aus;
  aus.reserve(text.size());
  char32_t vorher = 0;
  for (const char32_t c : zuUtf32(text)) {
    // "\r\n" gives one line end: "\r" writes it, and the "\n" behind it matches neither branch.
    if (c == '\r' || (c == '\n' && vorher != '\r')) {
      aus += '\n';
    } else if (c == '\t' || (c >= 0x20 && c != 0xFFFE && c != 0xFFFF)) {
      aus += zeichenUtf8(c);
    }
    vorher = c;
  }
  return aus;
}

std::string xmlMaskiert(std::string_view text) {
  std::string aus;
  for (const char c : xmlSauber(text)) {
    switch (c) {
      case '&':
        aus += "&amp;";
        break;
      case '<':
        aus += "&lt;";
        break;
      case '>':
        aus += "&gt;";
        break;
      case '"':
        aus += "&quot;";
        break;
      default:
        aus += c;
    }
  }
  return aus;
}

}  // namespace ostrel
