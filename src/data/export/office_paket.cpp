/*
 * Builds Office packages in memory and reads single members out of ZIP archives. An `OfficePaket`
 * collects names and contents in the order of the calls; `xml` and the methods built on it end in
 * `dazu`, and `packen` writes the collected entries into one archive without changing them.
 * Content types and relationships are not derived from the entries, so the caller has to list them
 * to match. `zipLesen` stands apart and serves any archive.
 */
#include "data/export/office_paket.h"

#include <zip.h>

#include <memory>
#include <stdexcept>

#include "grund/fehler.h"
#include "grund/xml.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr std::string_view PAKET = "http://schemas.openxmlformats.org/package/2006/",
                           OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";

FormatFehler beschaedigt() { return FormatFehler(tr("Das Archiv ist beschädigt oder zu groß")); }

}  // namespace

void OfficePaket::xml(std::string name, const std::string& wurzel) {
  // `wurzel` goes in as it is: texts in it must be escaped before.
  dazu(std::move(name), "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>" + wurzel);
}

void OfficePaket::kern(const std::string& titel) {
  xml("docProps/core.xml", "<cp:coreProperties xmlns:cp=\"" + std::string(PAKET) +
                               "metadata/core-properties\" xmlns:dc=\"http://purl.org/dc/elements/1.1/\"><dc:title>" +
                               xmlMaskiert(titel) +
                               "</dc:title><dc:creator>Ostrel PDF</dc:creator></cp:coreProperties>");
}

void OfficePaket::inhaltsarten(const Paare& endungen, const Paare& teile) {
  std::string text = "<Types xmlns=\"" + std::string(PAKET) + "content-types\">";
  for (const auto& [endung, art] : endungen) {
    // Extensions, part names and types are put into attributes unescaped, so they must hold no
    // quotes, "&" or "<".
    text += "<Default Extension=\"" + endung + "\" ContentType=\"" + art + "\"/>";
  }
  for (const auto& [teil, art] : teile) text += "<Override PartName=\"" + teil + "\" ContentType=\"" + art + "\"/>";
  xml("[Content_Types].xml", text + "</Types>");
}

void OfficePaket::beziehungen(std::string name, const std::vector<Beziehung>& liste) {
  std::string text = "<Relationships xmlns=\"" + std::string(PAKET) + "relationships\">";
  for (const Beziehung& b : liste) {
    // The type of the core properties lies in the package namespace, the others in that of office
    // documents.
    const std::string art = b.art == "core-properties" ? std::string(PAKET) + "relationships/metadata/core-properties"
                                                       : std::string(OFFICE) + b.art;
    text += "<Relationship Id=\"" + b.id + "\" Type=\"" + art + "\" Target=\"" + b.ziel + "\"/>";
  }
  xml(std::move(name), text + "</Relationships>");
}

Bytes OfficePaket::packen() const {
  zip_error_t fehler;
  zip_error_init(&fehler);
  zip_source_t* ziel = zip_source_buffer_create(nullptr, 0, 0, &fehler);
  zip_source_keep(ziel);  // its data outlive the archive
  // The archive uses up one reference to the source. The one kept above is given back here, also
  // when an exception leaves the method.
  const std::shared_ptr<zip_source_t> halter(ziel, zip_source_free);
  zip_t* archiv = zip_open_from_source(ziel, ZIP_TRUNCATE, &fehler);
  bool gut = archiv != nullptr;
  for (const auto& [name, inhalt] : _eintraege) {
    if (!gut) break;
    // The last argument 0 leaves the bytes with `_eintraege`. They are read only when the archive
    // is closed.
    zip_source_t* quelle = zip_source_buffer(archiv, inhalt.data(), inhalt.size(), 0);
    const zip_int64_t nummer = zip_file_add(archiv, name.c_str(), quelle, ZIP_FL_ENC_UTF_8);
    gut = nummer >= 0;
    // Adding takes over the source only when it succeeds.
    if (!gut) zip_source_free(quelle);
    // Pictures are packed already.
    if (gut && name.ends_with(".jpg")) zip_set_file_compression(archiv, zip_uint64_t(nummer), ZIP_CM_STORE, 0);
  }
  if (archiv && (!gut || zip_close(archiv) != 0)) {
    // A failed close leaves the archive open, so it still has to be discarded.
    zip_discard(archiv);
    gut = false;
  }
  zip_stat_t angaben;
  if (!gut || zip_source_open(ziel) != 0 || zip_source_stat(ziel, &angaben) != 0) {
    throw std::runtime_error(tr("Die Datei ließ sich nicht packen"));
  }
  std::string aus(angaben.size, '\0');
  const zip_int64_t gelesen = zip_source_read(ziel, aus.data(), aus.size());
  zip_source_close(ziel);
  if (gelesen != zip_int64_t(aus.size())) throw std::runtime_error(tr("Die Datei ließ sich nicht packen"));
  return aus;
}

Bytes zipLesen(const Bytes& archiv, const std::string& name, size_t hoechstens, bool muss) {
  zip_error_t fehler;
  zip_error_init(&fehler);
  zip_source_t* quelle = zip_source_buffer_create(archiv.data(), archiv.size(), 0, &fehler);
  zip_t* offen = quelle ? zip_open_from_source(quelle, ZIP_RDONLY, &fehler) : nullptr;
  if (!offen) {
    if (quelle) zip_source_free(quelle);
    throw beschaedigt();
  }
  // Nothing was changed, so discarding is enough. `datei` is declared later and therefore closed
  // before its archive.
  const std::shared_ptr<zip_t> zip(offen, zip_discard);
  const std::shared_ptr<zip_file_t> datei(zip_fopen(offen, name.c_str(), 0), [](zip_file_t* f) {
    if (f) zip_fclose(f);
  });
  if (!datei) {
    if (muss) throw beschaedigt();
    return {};
  }
  // The size that the archive names may be wrong: what comes out counts.
  std::string aus;
  char puffer[65536];
  for (zip_int64_t n; (n = zip_fread(datei.get(), puffer, sizeof puffer)) != 0;) {
    // Tested before appending, so the text never grows beyond the limit. Exactly `hoechstens`
    // bytes still pass.
    if (n < 0 || aus.size() + size_t(n) > hoechstens) throw beschaedigt();
    aus.append(puffer, size_t(n));
  }
  return aus;
}

}  // namespace ostrel
