/*
 * Builds and takes apart the text keys that stand for stamps, and works out how lists of such keys
 * change when a stamp is used, marked, renamed or deleted. The key is the stamp's whole identity:
 * another text or colour is another stamp, and its sizes and fonts hang on the same key. The list
 * helpers hand back new lists, while stempelOrdnen and stempelSchluesselErsetzen change the
 * settings they are given. stempelOrdnen wraps such a change and puts back the user's own text
 * stamps that it pushed out.
 */
#include "data/plattform/stempel_listen.h"

#include <algorithm>
#include <charconv>

#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr size_t MEISTE_FAVORITEN = 25, MEISTE_ZULETZT = 15;

// The search in `aus` keeps the first of equal keys, as `neu` may be in the list already: {"alt",
// "neu", "x"} becomes {"neu", "x"}. Without `neu`, `wert` is null for `alt` and the key is
// dropped.
StempelListe ersetztIn(const StempelListe& liste, const std::string& alt, const std::optional<std::string>& neu) {
  StempelListe aus;
  for (const std::string& k : liste) {
    const std::string* wert = k != alt ? &k : neu ? &*neu : nullptr;
    if (wert && std::ranges::find(aus, *wert) == aus.end()) aus.push_back(*wert);
  }
  return aus;
}

template <class Map>
void umbenannt(Map& werte, const std::string& alt, const std::optional<std::string>& neu) {
  // Taking the entry out comes first, so that a deleted stamp leaves nothing behind even though
  // there is no new key. An entry already stored under `neu` is overwritten.
  auto eintrag = werte.extract(alt);
  if (eintrag.empty() || !neu) return;
  werte.insert_or_assign(*neu, std::move(eintrag.mapped()));
}

}  // namespace

const std::vector<TextStempel>& standardStempel() {
  constexpr uint32_t gruen = 0xFF2E7D32, blau = 0xFF1565C0, grau = 0xFF616161, rot = 0xFFC62828;
  const auto s = [](std::string_view text, uint32_t farbe) { return TextStempel{std::string(text), farbe}; };
  // Text and colour both go into the key. Changing either here turns keys stored earlier into
  // stamps of the user's own, which are no longer translated.
  static const std::vector<TextStempel> alle{s(trSpaeter("GEPRÜFT"), gruen),
                                             s(trSpaeter("FREIGEGEBEN"), gruen),
                                             s(trSpaeter("ERLEDIGT"), gruen),
                                             s(trSpaeter("FINAL"), gruen),
                                             s(trSpaeter("ZUR VERÖFFENTLICHUNG"), gruen),
                                             s(trSpaeter("ENTWURF"), blau),
                                             s(trSpaeter("ZUR KENNTNIS"), blau),
                                             s(trSpaeter("ZUR KOMMENTIERUNG"), blau),
                                             s(trSpaeter("ABTEILUNGSINTERN"), blau),
                                             s(trSpaeter("KOPIE"), grau),
                                             s(trSpaeter("OHNE GEWÄHR"), grau),
                                             s(trSpaeter("ABGELEHNT"), rot),
                                             s(trSpaeter("NICHT FREIGEGEBEN"), rot),
                                             s(trSpaeter("VERTRAULICH"), rot),
                                             s(trSpaeter("STRENG GEHEIM"), rot),
                                             s(trSpaeter("ABGELAUFEN"), rot),
                                             s(trSpaeter("NICHT ZUR VERÖFFENTLICHUNG"), rot)};
  return alle;
}

std::string textStempelSchluessel(std::string_view text, uint32_t farbe) {
  // 32 bits take at most eight hex digits. to_chars writes no terminating zero, hence the length
  // from `ende`, and its lower-case digits are raised so that equal stamps get equal keys.
  char hex[9];
  const auto ende = std::to_chars(hex, hex + sizeof(hex), farbe, 16).ptr;
  return "T|" + std::string(text) + "|" + gross(std::string_view(hex, size_t(ende - hex)));
}

std::string bildStempelSchluessel(std::string_view name) { return "B|" + std::string(name); }

std::optional<TextStempel> textStempelAus(std::string_view schluessel) {
  const std::vector<std::string> teile = geteilt(schluessel, "|");
  // A "|" inside the text would give more than three parts and make the key unreadable;
  // ohneTrenner takes it out beforehand.
  if (teile.size() != 3 || teile[0] != "T" || teile[1].empty()) return std::nullopt;
  TextStempel aus{.text = teile[1]};
  const char* ende = teile[2].data() + teile[2].size();
  const auto gelesen = std::from_chars(teile[2].data(), ende, aus.farbe, 16);
  // The number must reach to the end of the part: "XYZ", an empty colour or more than 32 bits give
  // nothing.
  return gelesen.ec == std::errc() && gelesen.ptr == ende ? std::optional(aus) : std::nullopt;
}

bool istStandardStempel(std::string_view schluessel) {
  return std::ranges::any_of(
      standardStempel(), [&](const TextStempel& s) { return textStempelSchluessel(s.text, s.farbe) == schluessel; });
}

std::string stempelWorte(std::string_view schluessel) {
  const auto s = textStempelAus(schluessel);
  if (!s) return {};
  return istStandardStempel(schluessel) ? tr(s->text) : s->text;
}

// Trimming comes last, because a "|" at either end has just become a space: "|Logo|" gives "Logo".
std::string ohneTrenner(std::string_view name) { return getrimmt(ersetzt(name, "|", " ")); }

std::string stempelZusatz(Zeitpunkt zeit, std::string_view autor) {
  const std::string name = getrimmt(autor);
  return datumText(zeit) + (name.empty() ? "" : " · " + name);
}

std::string textStempelText(const std::string& text, std::string_view autor, bool mitDatum) {
  if (!mitDatum) return text;
  // The placeholders stay in the text to be filled later. A blank author leaves out the dot as
  // well.
  return text + "\n{datum}" + (getrimmt(autor).empty() ? "" : " · {autor}");
}

StempelListe verlaufMit(const StempelListe& liste, const std::string& schluessel) {
  // The key moves to the front wherever it stood, so the list runs from newest to oldest and the
  // limit cuts off the oldest.
  StempelListe aus{schluessel};
  std::ranges::copy_if(liste, std::back_inserter(aus), [&](const std::string& k) { return k != schluessel; });
  if (aus.size() > MEISTE_ZULETZT) aus.resize(MEISTE_ZULETZT);
  return aus;
}

StempelListe favoritUmgeschaltet(StempelListe liste, const std::string& schluessel) {
  if (std::erase(liste, schluessel) > 0) return liste;
  liste.push_back(schluessel);
  // New favourites go to the end, so the first one is the oldest and makes room for the 26th.
  if (liste.size() > MEISTE_FAVORITEN) liste.erase(liste.begin());
  return liste;
}

// `aendern` must change this same `e`. Own text stamps found before but not after are appended to
// stempelZuletzt, which may then exceed its limit: with 15 keys and an own one last, verlaufMit
// drops that one and it returns as the 16th. A deletion or renaming must therefore not run inside
// `aendern`, or the old key would come back.
void stempelOrdnen(Einstellungen& e, const std::function<void()>& aendern) {
  const auto eigene = [&] {
    StempelListe aus;
    const auto dazu = [&](const StempelListe& liste) {
      for (const std::string& k : liste)
        if (textStempelAus(k) && !istStandardStempel(k) && std::ranges::find(aus, k) == aus.end()) aus.push_back(k);
    };
    dazu(e.stempelZuletzt);
    dazu(e.stempelFavoriten);
    for (const auto& [name, liste] : e.stempelSammlungen) dazu(liste);
    return aus;
  };
  const StempelListe vorher = eigene();
  aendern();
  const StempelListe da = eigene();
  for (const std::string& k : vorher)
    if (std::ranges::find(da, k) == da.end()) e.stempelZuletzt.push_back(k);
}

StempelSammlungen sammlungUmschalten(const StempelSammlungen& sammlungen, const std::string& name,
                                     const std::string& schluessel) {
  StempelSammlungen aus;
  StempelListe liste;
  for (const auto& s : sammlungen) {
    if (s.first == name) {
      liste = s.second;
    } else {
      aus.push_back(s);
    }
  }
  // A name not found starts with an empty list, so this creates the collection. Taking out the
  // last key makes it vanish, and a changed collection moves behind the others.
  if (std::erase(liste, schluessel) == 0) liste.push_back(schluessel);
  if (!liste.empty()) aus.emplace_back(name, std::move(liste));
  return aus;
}

void stempelSchluesselErsetzen(Einstellungen& e, const std::string& alt, const std::optional<std::string>& neu) {
  if (neu == alt) return;
  e.stempelFavoriten = ersetztIn(e.stempelFavoriten, alt, neu);
  e.stempelZuletzt = ersetztIn(e.stempelZuletzt, alt, neu);
  for (auto& [name, liste] : e.stempelSammlungen) liste = ersetztIn(liste, alt, neu);
  // Removing a stamp may leave a collection empty, and as in sammlungUmschalten empty ones are not
  // kept.
  std::erase_if(e.stempelSammlungen, [](const auto& s) { return s.second.empty(); });
  umbenannt(e.stempelGroessen, alt, neu);
  umbenannt(e.stempelSchriften, alt, neu);
}

}  // namespace ostrel
