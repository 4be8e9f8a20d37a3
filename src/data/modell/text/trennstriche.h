// Whether the hyphen at the end of a line divided a word or belongs to it ("re-sign", "217-555-0142"): one answer for
// texts that are changed, copied and exported.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

// "und", "or": the hyphen before it stands for a word left out.
bool beginntMitBindewort(std::string_view text);

// Joins a line to running text. No blank follows a hyphen, but for "Vor- und Nachteile". Where a word may have been
// divided the question stays open until `stricheAufloesen`.
void zeileAnhaengen(std::string& text, std::string_view zeile);

// Hyphens stay in words that the texts have elsewhere with one. Else German hyphens divide; others do when the texts
// have the whole word elsewhere, or when they divide most words and have not both parts as words.
// `adressen`: where links of the page lead, which is how the addresses in its texts are spelled.
void stricheAufloesen(const std::vector<std::string*>& texte, bool deutsch, std::vector<std::string> adressen = {});

// Both for a text in which TRENNMARKE stands for such a hyphen and the line's end; `umgebung`: the text of its page.
std::string stricheAufgeloest(std::u16string_view text, std::u16string_view umgebung = {});

}  // namespace ostrel
