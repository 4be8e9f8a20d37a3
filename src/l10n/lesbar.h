// What people read of files and pages: sizes, lengths on paper, names without ".pdf".
#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

// "512 Bytes", "2 KB", "1,5 MB". `einzelne` is the word for less than a kilobyte; without one that counts as "1 KB".
std::string groesseText(int64_t bytes, std::string_view einzelne = "Bytes");
std::string megabytes(int64_t bytes);  // "1,5"

std::string prozentText(double anteil);  // 0.25: "25 %"

std::string mmText(double punkte, int nachkommastellen = 0);

std::string seitenNummern(const std::set<int>& indizes);  // 0, 1, 2 and 6: "1–3, 7"

std::string ohnePdf(std::string_view name);

std::string aufgezaehlt(std::vector<std::string> namen);  // in a message: no more than people read

}  // namespace ostrel
