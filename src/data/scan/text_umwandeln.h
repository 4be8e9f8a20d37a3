// Web pages, HTML and RTF as plain text for a new PDF: headings, lists and bold words stay, as Markdown.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "grund/aufgabe.h"

namespace ostrel {

struct WebAdresse {
  std::string adresse, host;
};
std::optional<WebAdresse> webAdresse(std::string_view eingabe);  // https when no scheme was typed

// At most 5 MiB, only over http and https. Throws with a text for the user.
Aufgabe<std::string> webseiteLaden(std::string adresse);

struct MarkdownText {
  std::string text, titel;
};
MarkdownText htmlZuMarkdown(std::string_view html);  // in linear time

// Around what is struck out in it; these are no characters of any text.
constexpr std::string_view STREICHUNG = "\uFDD0", STREICHUNG_ENDE = "\uFDD1";
std::string rtfZuText(std::string_view rtf);  // throws FormatFehler for what is no RTF

}  // namespace ostrel
