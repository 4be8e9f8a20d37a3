/*
 * Counts and removes what a PDF holds beyond its visible pages: metadata, notes inside pictures,
 * values of hidden fields, associated files and scripts in actions. spurenFinden reads and counts,
 * while the functions ending in Tilgen write. Both sides use the same helpers, which work on
 * copies and tell by a flag, a counter or an empty optional whether something changed. Callers
 * store an object only in that case, so untouched objects are not written again.
 */
#include "data/pdf_roh/dokument/pdf_spuren.h"

#include <optional>
#include <set>
#include <span>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdf_zielnamen.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "grund/jpeg_notizen.h"

namespace ostrel {

namespace {

using Schluessel = std::span<const char* const>;
constexpr const char* SPUREN[] = {"/Metadata", "/PieceInfo", "/Thumb", "/LastModified", "/SpiderInfo"};
constexpr const char* ZUORDNUNG[] = {"/AF"};
// Limits the recursion through nested values, which a file can make as deep as it likes.
constexpr int TIEFSTE = 30;
constexpr int MEISTE_AKTIONEN = 1000;  // that follow one another
// 512 MiB of decoded data; larger pictures are left as they are.
constexpr size_t GROESSTES_BILD = 512 << 20;

// Also out of dictionaries that stand inside. Answers whether there was anything.
bool herausnehmen(PdfWert& wert, Schluessel spuren, int tiefe = 0) {
  if (tiefe > TIEFSTE) return false;
  bool da = false;
  if (wert.istListe()) {
    for (size_t i = 0; i < wert.size(); ++i) {
      // Works on a copy of the element and writes it back only after a change.
      PdfWert teil = wert[i];
      if (!herausnehmen(teil, spuren, tiefe + 1)) continue;
      wert.listeAendern()[i] = std::move(teil);
      da = true;
    }
    return da;
  }
  if (!wert.istDict() && !wert.istStrom()) return false;
  for (const char* s : spuren) {
    if (!wert.hat(s)) continue;
    wert.entfernen(s);
    da = true;
  }
  // Goes through a copy of the entries, because setzen changes the dictionary during the loop.
  for (auto& [schluessel, teil] : std::vector(wert.eintraege())) {
    PdfWert neu = teil;
    if (!herausnehmen(neu, spuren, tiefe + 1)) continue;
    wert.setzen(schluessel, std::move(neu));
    da = true;
  }
  return da;
}

// The picture file that a stream holds, as cameras and programs write it. Some pack it once more.
std::optional<PdfInhalt> bilddatei(const PdfObjekte& roh, const PdfWert& strom) {
  if (!strom.istStrom()) return {};
  PdfWert filter = roh.wert(strom, "/Filter");
  // In a list of filters the last one names the picture format: [/FlateDecode /DCTDecode] is a
  // JPEG packed once more.
  if (filter.size() > 0) filter = roh.aufloesen(filter[filter.size() - 1]);
  if (!filter.istName("/DCTDecode") && !filter.istName("/JPXDecode")) return {};
  PdfInhalt datei = roh.dekodiert(strom, GROESSTES_BILD);
  // Data that could not be decoded completely counts as no picture, so that a damaged one is not
  // replaced by a part of itself.
  return datei.ganz && datei.bytes.size() <= GROESSTES_BILD ? std::optional(std::move(datei)) : std::nullopt;
}

// As a set, an object that holds several of the keys comes up once.
std::set<int> mitSpuren(const PdfObjekte& roh, Schluessel spuren) {
  std::set<int> aus;
  for (const char* s : spuren)
    for (const int n : roh.mitSchluessel(s)) aus.insert(n);
  return aus;
}

void tilgen(PdfRoh& roh, Schluessel spuren) {
  // The numbers are collected before the first change, so writing does not disturb the search.
  for (const int n : mitSpuren(roh, spuren)) {
    PdfWert objekt = roh.objekt(n);
    if (herausnehmen(objekt, spuren)) roh.setzen(n, std::move(objekt));
  }
}

// The contents of the files that an /AF in this value names.
void zugeordnete(const PdfObjekte& roh, const PdfWert& wert, std::set<int>& inhalte, int tiefe = 0) {
  if (tiefe > TIEFSTE) return;
  for (const PdfWert& teil : wert.liste()) zugeordnete(roh, teil, inhalte, tiefe + 1);
  if (!wert.istDict() && !wert.istStrom()) return;
  for (const PdfWert& angabe : roh.array(wert["/AF"]).liste()) inhalte.insert(inhaltVon(roh, angabe));
  for (const auto& [schluessel, teil] : wert.eintraege()) zugeordnete(roh, teil, inhalte, tiefe + 1);
}

// Counts files by the number of their content, so one that several /AF entries name counts once,
// and one that is also listed as an attachment does not count.
int nurZugeordnete(const PdfObjekte& roh) {
  std::set<int> inhalte;
  for (const int n : roh.mitSchluessel("/AF")) zugeordnete(roh, roh.objekt(n), inhalte);
  for (const auto& [name, angabe] : eingebetteteDateien(roh)) inhalte.erase(inhaltVon(roh, angabe));
  inhalte.erase(0);
  return static_cast<int>(inhalte.size());
}

// The packets of an XFA form without the one that names its author and program; nothing when there is none.
std::optional<PdfWert> xfaOhneAngaben(const PdfObjekte& roh) {
  const PdfWert xfa = roh.array(roh.dict(roh.katalog()["/AcroForm"])["/XFA"]);
  std::vector<PdfWert> rest = xfa.liste();
  // The list alternates between names and packets. Going backwards keeps the places of pairs still
  // to be checked when one is erased, and an odd last entry is left alone: with 5 entries the
  // pairs at 2 and 0 are checked.
  for (size_t i = rest.size() / 2 * 2; i > 0; i -= 2)
    if (roh.aufloesen(rest[i - 2]).text() == "xmpmeta") rest.erase(rest.begin() + long(i) - 2, rest.begin() + long(i));
  return rest.size() < xfa.size() ? std::optional(PdfWert::liste(std::move(rest))) : std::nullopt;
}

// The field without what it keeps of texts that no page shows: answers on pages that another program took out, and
// formatted values where the plain ones count. Nothing when it has none.
std::optional<PdfWert> ohneUngezeigtes(const PdfObjekte& roh, int n, const std::unordered_set<int>& gezeigte) {
  // Bit 26 of /Ff, by which a text field says that its formatted value counts.
  constexpr int64_t formatiert = 1 << 25;
  PdfWert feld = roh.objekt(n);
  // The type may stand in a parent field, as may the flags below.
  const PdfWert art = roh.geerbt(feld, "/FT");
  if (!art.istName("/Tx") && !art.istName("/Ch")) return {};
  const size_t vorher = feld.size();
  // A field on no page loses its values altogether. One that is shown loses only /RV, and that
  // only when the flag is not set.
  const bool lose = !gezeigte.contains(n);
  for (const char* wert : {"/V", "/DV", "/I"})
    if (lose) feld.entfernen(wert);
  if (lose || (roh.geerbt(feld, "/Ff").ganz(0) & formatiert) == 0) feld.entfernen("/RV");
  return feld.size() < vorher ? std::optional(std::move(feld)) : std::nullopt;
}

std::vector<std::pair<int, PdfWert>> felderOhneUngezeigtes(const PdfObjekte& roh) {
  constexpr const char* WERTE[] = {"/V", "/DV", "/RV"};
  const std::unordered_set<int> gezeigte = felderAufSeiten(roh);
  std::vector<std::pair<int, PdfWert>> aus;
  for (const int n : mitSpuren(roh, WERTE))
    if (std::optional<PdfWert> feld = ohneUngezeigtes(roh, n, gezeigte)) aus.emplace_back(n, std::move(*feld));
  return aus;
}

// ---------------------------------------------------------------- scripts

bool istSkript(const PdfObjekte& roh, const PdfWert& aktion) {
  const PdfWert art = roh.wert(aktion, "/S");
  // A rendition action may carry a script beside its media, so it counts when it has /JS.
  return art.istName("/JavaScript") || (art.istName("/Rendition") && roh.dict(aktion).hat("/JS"));
}

// The action without the scripts in its chain; null when nothing else is left. A chain that leads back to itself is
// cut.
PdfWert ohneSkripte(const PdfObjekte& roh, const PdfWert& aktion, int& anzahl, int& schritte, int tiefe = 0) {
  // Whatever lies beyond the limits is cut off and counted like a script, so the caller sees a
  // change. The steps are shared by all branches, because lists that fork at each level would grow
  // far too large within the depth limit alone.
  if (tiefe > TIEFSTE || ++schritte > MEISTE_AKTIONEN) return ++anzahl, PdfWert();
  const PdfWert ziel = roh.aufloesen(aktion);
  // At depth 0 a list is a destination, such as [3 0 R /Fit], and falls through to be returned
  // unchanged.
  if (ziel.istListe() && tiefe > 0) {  // several that follow
    std::vector<PdfWert> bleiben;
    for (const PdfWert& a : ziel.liste())
      if (PdfWert rest = ohneSkripte(roh, a, anzahl, schritte, tiefe + 1); !rest.istNull())
        bleiben.push_back(std::move(rest));
    return bleiben.empty() ? PdfWert() : PdfWert::liste(std::move(bleiben));
  }
  if (!ziel.istDict()) return aktion;  // a destination
  const int vorher = anzahl;
  // What follows is filtered first, so that the counter tells below whether the rest of the chain
  // changed.
  const PdfWert danach = ziel.hat("/Next") ? ohneSkripte(roh, ziel["/Next"], anzahl, schritte, tiefe + 1) : PdfWert();
  // The script's place is taken by what follows it: link, script, jump becomes link, jump.
  if (istSkript(roh, ziel)) return ++anzahl, danach;
  // Gives back the value as it came in, so a reference stays a reference.
  if (anzahl == vorher) return aktion;
  PdfWert neu = ziel;
  danach.istNull() ? neu.entfernen("/Next") : neu.setzen("/Next", danach);
  return neu;
}

// The document, a page, a link or a page's list of them without scripts in its actions.
PdfWert aktionenGefiltert(const PdfObjekte& roh, PdfWert wert, int& anzahl) {
  if (wert.istListe()) {
    for (size_t i = 0; i < wert.size(); ++i) {
      // Dictionaries that stand in the list itself are filtered here; annotations named by
      // reference come from mitAktionen as objects of their own. Form fields are left out in both
      // places.
      if (!wert[i].istDict() || wert[i]["/Subtype"].istName("/Widget")) continue;
      const int vorher = anzahl;
      PdfWert neu = aktionenGefiltert(roh, wert[i], anzahl);
      if (anzahl > vorher) wert.listeAendern()[i] = std::move(neu);
    }
    return wert;
  }
  const auto filtern = [&](PdfWert& dict, const std::string& aktion) {
    if (!dict.hat(aktion)) return;
    const int vorher = anzahl;
    // The step limit starts anew for each action, while the script counter runs on.
    int schritte = 0;
    PdfWert neu = ohneSkripte(roh, dict[aktion], anzahl, schritte);
    // Null means that nothing but scripts was there, so the key goes too.
    if (anzahl > vorher) neu.istNull() ? dict.entfernen(aktion) : dict.setzen(aktion, std::move(neu));
  };
  for (const char* aktion : {"/OpenAction", "/A"}) filtern(wert, aktion);
  const int vorher = anzahl;
  if (PdfWert ereignisse = roh.dict(wert["/AA"]); ereignisse.istDict()) {
    for (const auto& [ereignis, aktion] : std::vector(ereignisse.eintraege())) filtern(ereignisse, ereignis);
    // The filtered events are stored directly in the dictionary; an empty set of events is removed
    // with its key.
    if (anzahl > vorher) ereignisse.size() ? wert.setzen("/AA", std::move(ereignisse)) : wert.entfernen("/AA");
  }
  if (!wert["/Annots"].istListe()) return wert;
  const int davor = anzahl;
  PdfWert liste = aktionenGefiltert(roh, wert["/Annots"], anzahl);
  if (anzahl > davor) wert.setzen("/Annots", std::move(liste));
  return wert;
}

// Collects the catalog, the pages, their annotation lists and the annotations, each by its own
// number. The set lets a list or link shared by several pages be counted once.
std::set<int> mitAktionen(const PdfObjekte& roh) {
  std::set<int> aus;
  if (const int n = roh.wurzel().verweis()) aus.insert(n);
  for (const int seite : roh.seitenNummern()) {
    aus.insert(seite);
    const PdfWert anmerkungen = roh.objekt(seite)["/Annots"];
    if (anmerkungen.istVerweis()) aus.insert(anmerkungen.verweis());
    for (const PdfWert& a : roh.array(anmerkungen).liste())
      if (a.istVerweis() && !roh.wert(a, "/Subtype").istName("/Widget")) aus.insert(a.verweis());
  }
  return aus;
}

// ---------------------------------------------------------------- pictures

size_t zahlBei(std::string_view bytes, size_t ort, size_t laenge) {
  // Most significant byte first: 00 1C is 28.
  size_t zahl = 0;
  for (const char c : bytes.substr(ort, laenge)) zahl = zahl << 8 | static_cast<unsigned char>(c);
  return zahl;
}

// JPEG 2000 is a row of boxes, each with its length and kind. That of the pixels begins with segments like those of
// JPEG; comments there are blanked, so that no length changes.
void kommentareLeeren(std::string& strom) {
  // Starts behind the two bytes that open the stream and stops at the marker of the first tile.
  for (size_t i = 2; i + 6 <= strom.size() && strom[i] == '\xFF' && strom[i + 1] != '\x90';) {  // the first tile
    // The length counts its own two bytes but not the marker. At i = 2 a length of 10 ends at 14,
    // and ende is at least i + 2, so the loop moves forward.
    const size_t ende = i + 2 + zahlBei(strom, i + 2, 2);
    if (ende > strom.size()) return;
    // 'd' is 0x64, the marker of a comment. Its text begins after marker, length and kind, two
    // bytes each.
    if (strom[i + 1] == 'd' && ende > i + 6) strom.replace(i + 6, ende - i - 6, ende - i - 6, ' ');
    i = ende;
  }
}

Bytes jpxOhneNotizen(const Bytes& jpx) {
  const std::string_view alt = jpx.text();
  std::string neu;
  for (size_t i = 0; i < alt.size();) {
    if (i + 8 > alt.size()) return jpx;
    const std::string_view art = alt.substr(i + 4, 4);
    size_t laenge = zahlBei(alt, i, 4);
    // A length of 1 means that the real one follows in 8 bytes, which makes the header 16 bytes
    // long; 0 means that the box reaches to the end of the file.
    const size_t kopf = laenge == 1 ? 16 : 8;
    if (laenge == 1) laenge = zahlBei(alt, i + 8, 8);
    if (laenge == 0) laenge = alt.size() - i;
    // On a length that does not fit, the original is returned whole instead of a half-copied file.
    if (laenge < kopf || laenge > alt.size() - i || art == "ftbl") return jpx;  // or it refers to places in the file
    if (art == "jp2c") {
      std::string strom(alt.substr(i + kopf, laenge - kopf));
      kommentareLeeren(strom);
      neu.append(alt.substr(i, kopf)).append(strom);
    } else if (art != "xml " && art != "uuid" && art != "uinf" && art != "jp2i") {
      neu += alt.substr(i, laenge);
    }
    i += laenge;
  }
  return Bytes(std::move(neu));
}

// A JPEG or JPEG 2000 file without the notes of cameras and programs; the same bytes when it has none. Its pixels,
// colour profile and resolution stay.
Bytes bildOhneNotizen(const Bytes& bild) {
  // The first bytes decide: FF D8 begins a JPEG, "jP  " at offset 4 a JPEG 2000 file with boxes,
  // FF 4F a bare JPEG 2000 stream. Other data comes back unchanged.
  const std::string_view anfang = bild.text().substr(0, 12);
  if (anfang.starts_with("\xFF\xD8")) return jpegOhneNotizen(bild);
  if (anfang.size() == 12 && anfang.substr(4, 4) == "jP  ") return jpxOhneNotizen(bild);
  if (!anfang.starts_with("\xFF\x4F")) return bild;
  std::string strom(bild.text());
  kommentareLeeren(strom);
  return Bytes(std::move(strom));
}

}  // namespace

PdfSpuren spurenFinden(const PdfObjekte& roh) {
  PdfSpuren aus;
  std::set<int> stellen = mitSpuren(roh, SPUREN);
  for (const int n : roh.mitSchluessel("/Width")) {
    const auto datei = bilddatei(roh, roh.objekt(n));
    // Goes into the same set as the metadata, so a picture with both counts once.
    if (datei && bildOhneNotizen(datei->bytes) != datei->bytes) stellen.insert(n);
  }
  aus.angaben = int(stellen.size()) + xfaOhneAngaben(roh).has_value() + zielnamenSagenEtwas(roh) +
                (weitereAngaben(roh).size() > 0) + int(felderOhneUngezeigtes(roh).size());
  // The filtered copies are dropped; only the counter is of use here.
  for (const int n : mitAktionen(roh)) aktionenGefiltert(roh, roh.objekt(n), aus.skripte);
  aus.dateien = nurZugeordnete(roh);
  return aus;
}

void begleitdatenTilgen(PdfRoh& roh, int seite) {
  PdfWert dict = roh.objekt(seite);
  const size_t vorher = dict.size();
  // Looks at the page's own dictionary, not at values inside it or at objects it refers to.
  for (const char* k : {"/Thumb", "/PieceInfo", "/Metadata"}) dict.entfernen(k);
  if (dict.size() < vorher) roh.setzen(seite, std::move(dict));
}

void ungezeigtesTilgen(PdfRoh& roh) {
  for (auto& [n, feld] : felderOhneUngezeigtes(roh)) roh.setzen(n, std::move(feld));
}

void angabenTilgen(PdfRoh& roh) {
  if (const auto xfa = xfaOhneAngaben(roh)) {
    PdfWert formular = roh.katalog()["/AcroForm"];
    dortAendern(roh, formular, [&](PdfWert& f) { f.setzen("/XFA", *xfa); });
    roh.katalogSetzen("/AcroForm", std::move(formular));
  }
  tilgen(roh, SPUREN);
  ungezeigtesTilgen(roh);
  zielnamenErsetzen(roh);
  for (const int n : roh.mitSchluessel("/Width")) {
    const PdfWert bild = roh.objekt(n);
    const auto alt = bilddatei(roh, bild);
    if (!alt) continue;
    Bytes neu = bildOhneNotizen(alt->bytes);
    if (neu == alt->bytes) continue;
    // Keeps size, colour space and the other entries. The bytes are now the bare picture file, so
    // /Filter and /DecodeParms must describe that one layer and no outer packing.
    PdfWert dict = bild.stromDict();
    dict.setzen("/Filter", PdfWert::name(alt->bildfilter));
    alt->bildparameter.istNull() ? dict.entfernen("/DecodeParms") : dict.setzen("/DecodeParms", alt->bildparameter);
    roh.setzen(n, PdfWert::strom(std::move(dict), std::move(neu)));
  }
}

void zuordnungenTilgen(PdfRoh& roh) { tilgen(roh, ZUORDNUNG); }

void aktionsSkripteTilgen(PdfRoh& roh) {
  for (const int n : mitAktionen(roh)) {
    int anzahl = 0;
    PdfWert neu = aktionenGefiltert(roh, roh.objekt(n), anzahl);
    // An object without scripts is not written.
    if (anzahl) roh.setzen(n, std::move(neu));
  }
}

}  // namespace ostrel
