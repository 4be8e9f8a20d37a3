// What the members of an enumeration are called: in stored forms, in PDF files and in the window.
// An enumeration gets these functions by a constexpr table `texte(E)` beside it, in the order of its members.
#pragma once
#include <array>
#include <optional>
#include <string_view>
#include <vector>

namespace ostrel {

struct MitgliedTexte {
  std::string_view name;         // the member's own name
  std::string_view pdf;          // PDF's word for it; empty when it has none
  std::string_view bezeichnung;  // German label, for `tr`
};

template <class E>
std::string_view nameVon(E wert) {
  return texte(E())[size_t(wert)].name;
}
template <class E>
std::string_view pdfVon(E wert) {
  return texte(E())[size_t(wert)].pdf;
}
template <class E>
std::string_view bezeichnungVon(E wert) {
  return texte(E())[size_t(wert)].bezeichnung;
}

template <class E>
std::vector<E> alle() {
  std::vector<E> aus;
  for (size_t i = 0; i < texte(E()).size(); ++i) aus.push_back(static_cast<E>(i));
  return aus;
}

template <class E>
std::optional<E> ausName(std::string_view name) {
  const auto& tafel = texte(E());
  for (size_t i = 0; i < tafel.size(); ++i)
    if (tafel[i].name == name) return static_cast<E>(i);
  return {};
}
template <class E>
std::optional<E> ausPdf(std::string_view pdf) {
  const auto& tafel = texte(E());
  for (size_t i = 0; i < tafel.size(); ++i)
    if (tafel[i].pdf == pdf) return static_cast<E>(i);
  return {};
}

}  // namespace ostrel
