// XML files of other programs: read without entities of their own, bounded; written without characters that XML
// forbids.
#pragma once
#include <pugixml.hpp>
#include <string>
#include <string_view>

#include "grund/bytes.h"

namespace ostrel {

// UTF-8 or as the file says. White space between elements counts as text when `leerraum` is set.
// Throws FormatFehler when it is no well-formed XML, larger than 256 MB or nested deeper than 256 elements.
void xmlLesen(const Bytes& datei, pugi::xml_document& aus, bool leerraum = false);

std::string_view xmlName(const pugi::xml_node& knoten);  // without the namespace prefix
std::string xmlInhalt(const pugi::xml_node& knoten);     // all text below it
std::string xmlReinerText(pugi::xml_node reich);         // of formatted text: paragraphs and breaks are line ends
std::string xmlReinerText(const std::string& reich);     // the same of its XML; empty when that cannot be read
pugi::xml_node xmlKind(const pugi::xml_node& knoten, std::string_view name);  // the first one, or none

std::string xmlSauber(std::string_view text);    // without the characters that XML forbids; all line ends are "\n"
std::string xmlMaskiert(std::string_view text);  // cleaned, for text and attributes in double quotes

}  // namespace ostrel
