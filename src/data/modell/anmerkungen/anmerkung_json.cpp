// The stored form of annotations. Files keep it for ever: keys, order, defaults and roundings stay as they are.
#include <algorithm>
#include <chrono>
#include <climits>
#include <ctime>

#include "data/modell/anmerkungen/anmerkung.h"
#include "grund/fehler.h"
#include "grund/json.h"

namespace ostrel {
namespace {

double endlich(double wert) { return std::isfinite(wert) ? wert : 0; }  // JSON has no other numbers
// `schritte` is the number of steps in one unit: with 100, 0.456 becomes 0.46. A product that
// overflows ends as 0 too.
double auf(double schritte, double wert) { return endlich(std::round(wert * schritte) / schritte); }
double runden(double wert) { return auf(100, wert); }

// Whatever a file says, geometry stays within what can be drawn and written.
double begrenzt(double wert) { return std::clamp(wert, -1e6, 1e6); }
PdfPunkt punktAus(const Json& form) {
  const PdfPunkt p = PdfPunkt::fromJson(form);
  return {begrenzt(p.x), begrenzt(p.y)};
}

template <class T, class F>
Json liste(const std::vector<T>& werte, F&& form) {
  // Starts as an array, so that an empty list is written as [] and not as null.
  Json aus = Json::array();
  for (const T& wert : werte) aus.push_back(form(wert));
  return aus;
}

// The text of a time in UTC, with milliseconds, or with microseconds when there are any.
std::string zeitForm(Zeitpunkt zeit) {
  using namespace std::chrono;
  const auto mikros = duration_cast<microseconds>(zeit.time_since_epoch()).count();
  // The remainder of a negative number is negative in C++, so it is lifted into 0 to 999999. One
  // microsecond before 1970 gives 999999 here and second -1 below, which reads 23:59:59.999999.
  const int bruch = int((mikros % 1'000'000 + 1'000'000) % 1'000'000);
  // With the fraction taken off first the division is exact, also before 1970.
  const time_t sekunden = static_cast<time_t>((mikros - bruch) / 1'000'000);
  tm t{};
  gmtime_r(&sekunden, &t);
  char puffer[96];
  // A fraction of 250000 is written as .250, one of 250001 as .250001.
  const bool genau = bruch % 1000 != 0;
  std::snprintf(puffer, sizeof puffer, "%04d-%02d-%02dT%02d:%02d:%02d.%0*dZ", t.tm_year + 1900, t.tm_mon + 1, t.tm_mday,
                t.tm_hour, t.tm_min, t.tm_sec, genau ? 6 : 3, genau ? bruch : bruch / 1000);
  return puffer;
}

// A time that cannot be read becomes an empty one; the annotation itself is still loaded.
std::optional<Zeitpunkt> zeitAus(const Json& form, const char* name) { return isoLesen(textFeld(form, name)); }

std::vector<PdfPunkt> punkteAus(const Json& form, std::string_view name) {
  // A wrong type is an error and not an empty list, or a damaged file would silently lose its
  // shape.
  if (!form.is_array()) throw FormatFehler("\"" + std::string(name) + "\" ist keine Punktliste");
  std::vector<PdfPunkt> punkte;
  punkte.reserve(form.size());
  for (const Json& punkt : form) punkte.push_back(punktAus(punkt));
  return punkte;
}

std::optional<PdfPunkt> punktFeld(const Json& form, const char* name) {
  const Json* wert = jsonFeld(form, name);
  return wert ? std::optional(punktAus(*wert)) : std::nullopt;
}

std::optional<Farbe> farbFeld(const Json& form, const char* name) {
  const Json* wert = jsonFeld(form, name);
  return wert ? std::optional(Farbe(alsGanz(*wert, name))) : std::nullopt;
}

std::optional<Linienende> endeFeld(const Json& form, const char* name) {
  const Json* wert = jsonFeld(form, name);
  return wert ? std::optional(linienendeAusPdf(alsText(*wert, name))) : std::nullopt;
}

int kleineZahl(const Json& form, const char* name, int vorgabe, int von, int bis) {
  // Limited while still a wide number, so that a huge value in the file does not wrap when it
  // becomes an int. With the range -1 to 4, a 9 becomes 4.
  return int(std::clamp<long long>(ganzFeld(form, name, vorgabe), von, bis));
}

// Zero means not set, and toJson writes only values above it. Set ones are kept between 0.1 and
// 20.
double skala(const Json& form, const char* name) {
  const double wert = zahlFeld(form, name);
  return wert > 0 ? std::clamp(wert, 0.1, 20.0) : 0;
}

// The reference points into `form`, which has to outlive it.
const Json& pflichtFeld(const Json& form, const char* name) {
  const Json* wert = jsonFeld(form, name);
  if (!wert) throw FormatFehler("\"" + std::string(name) + "\" fehlt");
  return *wert;
}

}  // namespace

Json Antwort::toJson() const {
  Json f{{"autor", autor}, {"text", text}, {"zeit", zeitForm(zeit)}};
  // Without notes the key is left out, and fromJson then finds an empty list.
  if (vermerke.empty()) return f;
  f["vermerke"] = liste(vermerke, [](const Vermerk& v) {
    return Json{
        {"autor", v.autor}, {"text", v.text}, {"zeit", zeitForm(v.zeit)}, {"zustand", v.zustand}, {"modell", v.modell}};
  });
  return f;
}

Antwort Antwort::fromJson(const Json& form) {
  // A reply without a readable time is one from the year 2000.
  const auto zeit = [](const Json& f) { return zeitAus(f, "zeit").value_or(isoLesen("2000-01-01T00:00").value()); };
  // Replies and the notes on them fall back to the same time.
  Antwort a{textFeld(form, "autor"), textFeld(form, "text"), zeit(form)};
  for (const Json& v : listenFeld(form, "vermerke"))
    a.vermerke.push_back(
        {textFeld(v, "autor"), textFeld(v, "text"), zeit(v), textFeld(v, "zustand"), textFeld(v, "modell")});
  return a;
}

// The version, kind, points, colour and width are always written, the other keys only where they
// apply or differ from their default. Each default left out here must be the one that fromJson
// fills in, or an annotation would change by being saved and loaded.
Json Anmerkung::toJson() const {
  Json f = Json::object();
  const auto text_ = [&](const char* name, const std::string& wert) {
    if (!wert.empty()) f[name] = wert;
  };
  const auto wahr = [&](const char* name, bool wert) {
    if (wert) f[name] = true;
  };
  // Writes an optional value only when there is one, passed through `form`.
  const auto vorhanden = [&](const char* name, const auto& wert, auto&& form) {
    if (wert) f[name] = form(*wert);
  };
  const auto farbForm = [](Farbe wert) { return wert; };
  const auto punktForm = [](PdfPunkt p) { return p.toJson(); };
  const auto pdfForm = [](auto wert) { return pdfVon(wert); };
  // Only these kinds store a font size; all others read back as 12.
  const bool textArt = art == AnmerkungsArt::text || art == AnmerkungsArt::textkasten || art == AnmerkungsArt::legende;

  f["v"] = 1;
  f["art"] = nameVon(art);
  f["punkte"] = liste(punkte, punktForm);
  f["farbe"] = farbe;
  f["breite"] = endlich(breite);
  text_("text", text);
  if (textArt) f["groesse"] = endlich(schriftgroesse);
  // The scale is kept for measurements alone, and otherwise reads back as 100.
  if (istMessung(art)) f["massstab"] = endlich(massstab);
  wahr("gefuellt", gefuellt);
  if (deckkraft < 1) f["deckkraft"] = runden(deckkraft);
  if (!striche.empty())
    f["striche"] = liste(striche, [](const Linienzug& strich) {
      // Strokes have many points, so they are plain pairs with four decimals.
      return liste(strich, [](PdfPunkt p) { return Json::array({auf(10000, p.x), auf(10000, p.y)}); });
    });
  if (drehung != 0) f["drehung"] = drehung;
  text_("autor", autor);
  if (!antworten.empty()) f["antworten"] = liste(antworten, [](const Antwort& a) { return a.toJson(); });
  // States, line ends and symbols are stored under their PDF names, which the readers ending in
  // AusPdf take back.
  if (status != KommentarStatus::keiner) f["status"] = pdfVon(status);
  text_("statusAutor", statusAutor);
  vorhanden("statusZeit", statusZeit, zeitForm);
  text_("ebene", ebene);
  wahr("gesperrt", gesperrt);
  // The one flag that is true by default, so only false is written.
  if (!druckbar) f["druckbar"] = false;
  wahr("markiert", markiert);
  vorhanden("fuellfarbe", fuellfarbe, farbForm);
  vorhanden("textfarbe", textfarbe, farbForm);
  if (!strichmuster.empty()) f["muster"] = liste(strichmuster, runden);
  if (wolkig > 0) f["wolkig"] = wolkig;
  if (leitlinie != 0) f["leitlinie"] = endlich(leitlinie);
  vorhanden("versatz", beschriftungVersatz, punktForm);
  vorhanden("anfang", anfang, pdfForm);
  vorhanden("ende", ende, pdfForm);
  if (symbol != NotizSymbol::kommentar) f["symbol"] = pdfVon(symbol);
  if (!format.istStandard()) f["format"] = format.toJson();
  vorhanden("erstellt", erstellt, zeitForm);
  vorhanden("geaendert", geaendert, zeitForm);
  // The two blend modes have different defaults, multiply here and normal for the next; swapping
  // them would change what old files show.
  if (mischmodus != Mischmodus::multiplizieren) f["mischen"] = nameVon(mischmodus);
  if (objektMischmodus != Mischmodus::normal) f["bm"] = nameVon(objektMischmodus);
  wahr("gewellt", gewellt);
  if (linienFaktor != 1) f["faktor"] = runden(linienFaktor);
  vorhanden("randfarbe", randfarbe, farbForm);
  if (eckenradius > 0) f["radius"] = runden(eckenradius);
  wahr("bereich", bereich);
  if (anfangSkala > 0) f["skalaA"] = runden(anfangSkala);
  if (endeSkala > 0) f["skalaE"] = runden(endeSkala);
  text_("betreff", betreff);
  vorhanden("popup", popupLage, punktForm);
  if (anhangSymbol != AnhangSymbol::bueroklammer) f["anhangSymbol"] = pdfVon(anhangSymbol);
  // Zero decimal places is a real choice and gets written; only the negative value means not set.
  if (messStellen >= 0) f["stellen"] = messStellen;
  text_("einheit", messEinheit);
  text_("bezeichnung", messBezeichnung);
  text_("notiz", messKommentar);
  text_("stempel", stempelText);
  return f;
}

// Throws when one of the four required fields is missing or the kind is unknown. Optional fields
// that are missing get their default, and several numbers are limited to a range.
AnmerkungPtr Anmerkung::fromJson(const Json& f) {
  AnmerkungsDaten a;
  const auto art = ausName<AnmerkungsArt>(alsText(pflichtFeld(f, "art"), "art"));
  // An unknown kind cannot be replaced by a default, unlike an unknown blend mode further down.
  if (!art) throw FormatFehler("Unbekannte Art von Anmerkung");
  a.art = *art;
  a.punkte = punkteAus(pflichtFeld(f, "punkte"), "punkte");
  a.farbe = Farbe(alsGanz(pflichtFeld(f, "farbe"), "farbe"));
  a.breite = begrenzt(alsZahl(pflichtFeld(f, "breite"), "breite"));
  a.text = textFeld(f, "text");
  // Must match the size that toJson leaves out for kinds without text.
  a.schriftgroesse = begrenzt(zahlFeld(f, "groesse", 12));
  a.massstab = zahlFeld(f, "massstab", 100);
  a.gefuellt = wahrFeld(f, "gefuellt");
  a.deckkraft = zahlFeld(f, "deckkraft", 1);
  // Each stroke runs through the same check and limits as the main points.
  for (const Json& strich : listenFeld(f, "striche")) a.striche.push_back(punkteAus(strich, "striche"));
  a.drehung = int(ganzFeld(f, "drehung"));
  a.autor = textFeld(f, "autor");
  for (const Json& antwort : listenFeld(f, "antworten")) a.antworten.push_back(Antwort::fromJson(antwort));
  a.status = kommentarStatusAusPdf(textFeld(f, "status"));
  a.statusAutor = textFeld(f, "statusAutor");
  a.statusZeit = zeitAus(f, "statusZeit");
  a.ebene = textFeld(f, "ebene");
  a.gesperrt = wahrFeld(f, "gesperrt");
  a.druckbar = wahrFeld(f, "druckbar", true);
  a.markiert = wahrFeld(f, "markiert");
  a.fuellfarbe = farbFeld(f, "fuellfarbe");
  a.textfarbe = farbFeld(f, "textfarbe");
  for (const Json& laenge : listenFeld(f, "muster")) a.strichmuster.push_back(alsZahl(laenge, "muster"));
  // The bounds are those of int itself, so here the call only prevents wrapping.
  a.wolkig = kleineZahl(f, "wolkig", 0, INT_MIN, INT_MAX);
  a.leitlinie = begrenzt(zahlFeld(f, "leitlinie"));
  a.beschriftungVersatz = punktFeld(f, "versatz");
  a.anfang = endeFeld(f, "anfang");
  a.ende = endeFeld(f, "ende");
  a.symbol = notizSymbolAusPdf(textFeld(f, "symbol"));
  if (const Json* format = jsonFeld(f, "format")) a.format = TextFormat::fromJson(*format);
  a.erstellt = zeitAus(f, "erstellt");
  a.geaendert = zeitAus(f, "geaendert");
  a.mischmodus = ausName<Mischmodus>(textFeld(f, "mischen")).value_or(Mischmodus::multiplizieren);
  a.objektMischmodus = ausName<Mischmodus>(textFeld(f, "bm")).value_or(Mischmodus::normal);
  a.gewellt = wahrFeld(f, "gewellt");
  // A factor of 0 would make lines vanish, so the smallest is 0.1 and the largest 10.
  a.linienFaktor = std::clamp(zahlFeld(f, "faktor", 1), 0.1, 10.0);
  a.randfarbe = farbFeld(f, "randfarbe");
  a.eckenradius = std::clamp(zahlFeld(f, "radius"), 0.0, 1000.0);
  a.bereich = wahrFeld(f, "bereich");
  a.anfangSkala = skala(f, "skalaA");
  a.endeSkala = skala(f, "skalaE");
  a.betreff = textFeld(f, "betreff");
  a.popupLage = punktFeld(f, "popup");
  a.anhangSymbol = anhangSymbolAusPdf(textFeld(f, "anhangSymbol"));
  // -1 stands for not set, and more than four places are cut to four.
  a.messStellen = kleineZahl(f, "stellen", -1, -1, 4);
  a.messEinheit = textFeld(f, "einheit");
  a.messBezeichnung = textFeld(f, "bezeichnung");
  a.messKommentar = textFeld(f, "notiz");
  a.stempelText = textFeld(f, "stempel");
  return neueAnmerkung(std::move(a));
}

}  // namespace ostrel
