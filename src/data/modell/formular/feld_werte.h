// Values of form fields by their full names, in the order in which they were first set: what a form is filled with.
#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace ostrel {

class FeldWerte {
 public:
  FeldWerte() = default;
  FeldWerte(std::initializer_list<std::pair<std::string, std::string>> werte) {
    for (const auto& [name, wert] : werte) setzen(name, wert);
  }

  const std::string* finden(std::string_view name) const {
    const auto ort = _orte.find(std::string(name));
    return ort == _orte.end() ? nullptr : &_werte[ort->second].second;
  }
  void setzen(std::string_view name, std::string wert) {  // a name keeps its first place
    const auto [ort, neu] = _orte.try_emplace(std::string(name), _werte.size());
    if (neu)
      _werte.emplace_back(name, std::move(wert));
    else
      _werte[ort->second].second = std::move(wert);
  }

  auto begin() const { return _werte.begin(); }
  auto end() const { return _werte.end(); }
  size_t size() const { return _werte.size(); }
  bool empty() const { return _werte.empty(); }
  bool operator==(const FeldWerte& andere) const { return _werte == andere._werte; }

 private:
  std::vector<std::pair<std::string, std::string>> _werte;
  std::unordered_map<std::string, size_t> _orte;
};

}  // namespace ostrel
