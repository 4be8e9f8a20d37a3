// The text of pages, as other programs get it.
#pragma once
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "data/dokument/sichtwahl.h"
#include "data/modell/text/text_zaehlen.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

class PdfBearbeitung;

// A copy without protection in which everything is part of the pages: what is filled into fields and written into text
// boxes is their text, too. `hinweis` belongs to whoever awaits this: a sentence for the user when that failed
// somewhere.
Aufgabe<Bytes> fuerTextExport(std::shared_ptr<PdfBearbeitung> dokument, std::string* hinweis = nullptr,
                              Sichtwahl sicht = {});

// Which of its pages are scans that nobody has recognised: text files and spreadsheets have nothing of them.
Aufgabe<std::string> gescanntesHinweis(Bytes pdf);

// That what is struck out on these pages reads there as if it held; nothing when there are none.
std::string gestrichenesHinweis(const std::set<int>& seiten);
std::string verbundeneSaetze(const std::string& a, const std::string& b);  // for the user, without saying `b` twice

// Of such a copy, by page. `hinweis` belongs to whoever awaits this: a sentence about pages of which words are missing.
Aufgabe<std::vector<std::string>> seitenTexte(Bytes pdf, std::string* hinweis = nullptr);
Aufgabe<std::string> sichtbarerText(PdfPagePtr seite);        // without hidden layers
Aufgabe<std::vector<TextZaehlung>> seitenZaehlen(Bytes pdf);  // of the same texts
// The engine marks hyphens at the ends of lines: words are joined again, other hyphens stay.
std::string ohneTrennmarken(std::u16string_view text);
std::string ohneSymbolschrift(std::string_view text);  // see grund/symbolschrift.h
std::string textZusammensetzen(const std::vector<std::string>& texte,
                               const std::function<std::string(int nummer)>& ueberschrift);

}  // namespace ostrel
