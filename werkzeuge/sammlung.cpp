// sammlung DIR: opens every PDF of a folder as the editor does, draws its first page and prints a line for each: the
// result, pages, milliseconds, peak memory. Passwords come from DIR/kennwoerter.txt (file name, tab, password).
// sammlung DIR --bilder TARGET: also writes that page, as the window draws it, to TARGET/FILE.png.
// sammlung DIR --speichern TARGET [umkehren | ersteLoeschen | rechteck | …]: opens, edits and saves each into TARGET.
// zufall1, zufall2 …: edits at random, and tells where the saved file shows something else than the open document, with
// the steps that led there; "folge STEPS" takes these or some of them, to find out which it needs.
// sammlung DIR --pruefen TARGET: checks accessibility (+ ? -), cleans each file and compares it with what it was: pages
// that look different are named, and TARGET/FILE.pdf shows them.
// sammlung DIR --stapel TARGET ACTION: one action of the batch for each, such as graustufen or word.
// Each file has a process of its own, so that no file can end the run; the exit code is 1 when one crashed or hung.
#include <cairo.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <numeric>
#include <random>
#include <sstream>

#include "data/dokument/barrierefreiheit.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/export/pdf_vergleich.h"
#include "data/export/stapel.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "engine/dokument.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/text.h"

namespace fs = std::filesystem;
using namespace ostrel;

namespace {

constexpr unsigned SEKUNDEN_JE_DATEI = 60;

PdfDocument::PasswordProvider einmal(std::string kennwort) {
  auto rest = std::make_shared<std::optional<std::string>>();
  if (!kennwort.empty()) *rest = kennwort;
  return [rest]() -> Aufgabe<std::optional<std::string>> { co_return std::exchange(*rest, std::nullopt); };
}

void bildSchreiben(const PdfImage& bild, const std::string& ziel) {
  cairo_surface_t* s = cairo_image_surface_create_for_data(bild.pixels.get(), CAIRO_FORMAT_RGB24, bild.width,
                                                           bild.height, int(bild.stride()));
  const cairo_status_t stand = cairo_surface_write_to_png(s, ziel.c_str());
  cairo_surface_destroy(s);
  if (stand != CAIRO_STATUS_SUCCESS) throw std::runtime_error(ziel + ": " + cairo_status_to_string(stand));
}

Aufgabe<std::string> ersteSeite(std::string pfad, std::string kennwort, std::string ziel) {
  const auto dokument = co_await PdfDocument::openData(co_await DateiAbbild::lesen(pfad), einmal(kennwort), true);
  if (dokument->pages().empty()) co_return "no pages";
  const PdfPagePtr seite = dokument->pages()[0];
  const double massstab = 1000 / std::max(seite->width(), seite->height());
  const auto bild = co_await seite->render(
      {.fullWidth = std::max(1.0, seite->width() * massstab), .fullHeight = std::max(1.0, seite->height() * massstab)});
  if (bild && !ziel.empty()) bildSchreiben(*bild, ziel + "/" + fs::path(pfad).filename().string() + ".png");
  co_return (bild ? "ok" : "no picture") + std::string("\t") + std::to_string(dokument->pages().size());
}

std::string ohneLeerraum(std::u16string_view text) {
  std::string aus = zuUtf8(text);
  std::erase_if(aus, [](unsigned char c) { return c <= ' '; });
  return aus;
}

// What a reader sees of each page.
Aufgabe<std::vector<std::string>> seitenbild(std::shared_ptr<PdfBearbeitung> b, bool ganz = true) {
  std::vector<std::string> aus;
  const auto anzeige = co_await PdfDocument::openData(co_await b->fuerAnzeige(b->stand()));
  for (int i = 0; i < b->seitenzahl(); ++i) {
    const PdfPagePtr& seite = anzeige->pages().at(size_t(i));
    const auto text = co_await seite->loadText();
    const SeitenEintrag& e = *b->eintraege()[size_t(i)];
    std::string felder;
    int andere = int(std::ranges::count_if(e.fremde, [](const auto& f) { return !f->entfernt; }));
    for (const FormFeldPtr& f : e.felder)
      if (f->typ == FeldTyp::unterschrift)  // on a copied page, only its picture is left
        ++andere;
      else
        felder += f->name + "=" + f->wert + ";";
    for (const AnmerkungPtr& a : e.anmerkungen)
      if (ganz && a->art == AnmerkungsArt::link) felder += a->text + ";";
    if (ganz) felder += b->beschriftungVon(i).value_or(std::to_string(i + 1));
    aus.push_back(std::to_string(std::lround(seite->width())) + "x" + std::to_string(std::lround(seite->height())) +
                  " " +
                  std::to_string(std::ranges::count_if(
                      e.anmerkungen, [](const auto& a) { return a->art != AnmerkungsArt::schwaerzung; })) +
                  "/" + std::to_string(andere) + " " + felder + " " + (text ? ohneLeerraum(text->fullText) : "?"));
  }
  co_await anzeige->dispose();
  for (const InhaltsEintrag& e : (co_await b->inhalt()).eintraege)
    if (ganz && e.seite >= 0 && e.lesezeichenIndex) aus[size_t(e.seite)] += " #" + e.titel;
  co_return aus;
}

std::string abweichungen(const std::vector<std::string>& ist, const std::vector<std::string>& soll) {
  std::string aus;
  if (ist.size() != soll.size())
    aus += "\tpages: " + std::to_string(ist.size()) + ", not " + std::to_string(soll.size());
  for (size_t i = 0; i < std::min(ist.size(), soll.size()); ++i)
    if (ist[i] != soll[i]) {
      size_t k = 0;
      while (k < ist[i].size() && k < soll[i].size() && ist[i][k] == soll[i][k]) ++k;
      const size_t ab = k > 20 ? k - 20 : 0;
      aus += "\tpage " + std::to_string(i + 1) + ": \"" + ist[i].substr(ab, 60) + "\", not \"" +
             soll[i].substr(ab, 60) + "\"";
    }
  return aus;
}

// Once before each save: what is read here is the page without its changes.
Aufgabe<> ersteZeileAendern(std::shared_ptr<PdfBearbeitung> b, int seite) {
  if (!b->eintraege()[size_t(seite)]->texte.empty()) co_return;
  for (const TextZeile& z : co_await textZeilenLesen(b->seiten()[size_t(seite)])) {
    const auto info = co_await textObjektBei(b->seiten()[size_t(seite)], z.rechteck.mitte());
    if (!info) continue;
    const std::string alt = info->bearbeitungsText();
    co_await b->textAendern(seite,
                            {.zeilen = info->absatz, .rechteck = info->rahmen, .alt = alt, .neu = "Mehr " + alt});
    co_return;
  }
}

// People go on while a file is saved: it must show what was there when they asked for it.
Aufgabe<std::string> beimSpeichernAendern(std::shared_ptr<PdfBearbeitung> b, int seite, std::string kennwort) {
  const std::vector<std::string> soll = co_await seitenbild(b);
  const Signal<int> fertig;
  const auto pdf = std::make_shared<Bytes>();
  starten([](std::shared_ptr<PdfBearbeitung> b, std::shared_ptr<Bytes> pdf, Signal<int> fertig) -> Aufgabe<> {
    *pdf = co_await b->speichern();
    fertig.setzen(0);
  }(b, pdf, fertig));
  b->drehen({seite});
  b->anmerkungHinzufuegen(seite, neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{20, 40}}, .text = "Spät"}));
  for (const auto& [nummer, f] : b->alleFelder())
    if (f->typ == FeldTyp::text && !f->nurLesen) b->feldWerteSetzen({{f->name, "spät"}});
  b->seitenTextHinzufuegen(seite, {.position = {50, 70}, .text = "Spät"});
  if (b->seitenzahl() > 1) b->loeschen({seite});
  b->metadaten["Title"] = "Spät";
  co_await fertig;
  const std::string anders =
      abweichungen(co_await seitenbild(co_await PdfBearbeitung::oeffnen(*pdf, "neu.pdf", {}, einmal(kennwort))), soll);
  co_return anders.empty() ? anders : "\tchanged while saving:" + anders;
}

// "3:0 12:1": edits, each with its page.
std::vector<std::pair<int, int>> schritteAus(const std::string& folge) {
  std::vector<std::pair<int, int>> aus;
  std::istringstream worte(folge);
  int was, i;
  for (char punkt; worte >> was >> punkt >> i;) aus.emplace_back(was, i);
  return aus;
}

// Edits at random, saves (every other time with a password), and tells what the saved file and extracted pages do not
// show as the open document does.
Aufgabe<std::string> zufaellig(std::shared_ptr<PdfBearbeitung> b, Bytes original, std::string altesKennwort,
                               unsigned saat, std::vector<std::pair<int, int>> vorgabe, std::string ziel) {
  std::mt19937 zufall(saat), nebenbei;
  const auto seite = [&] { return int(nebenbei() % unsigned(std::max(b->seitenzahl(), 1))); };
  if (vorgabe.empty())
    for (int k = 0; k < 14; ++k) vorgabe.emplace_back(zufall() % 32, -1);
  std::string folge, aus;
  for (int schritt = 0; schritt < int(vorgabe.size()); ++schritt) {
    const int was = vorgabe[size_t(schritt)].first, dort = vorgabe[size_t(schritt)].second;
    const int i = int((dort < 0 ? unsigned(zufall()) : unsigned(dort)) % unsigned(std::max(b->seitenzahl(), 1)));
    nebenbei.seed(unsigned(was * 100 + i));
    folge += " " + std::to_string(was) + ":" + std::to_string(i);
    try {
      if (was == 0) b->drehen({i});
      if (was == 1 && b->seitenzahl() > 1) b->loeschen({i});
      if (was == 2 && b->seitenzahl() < 40) b->duplizieren({i});
      if (was == 3) b->verschieben(i, seite());
      if (was == 4 && b->seitenzahl() < 20) co_await b->einfuegen(original, "noch einmal", i);
      if (was == 5)
        b->anmerkungHinzufuegen(
            i, neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{20, 40}, {40, 20}}, .breite = 2}));
      if (was == 6) b->seitenTextHinzufuegen(i, {.position = {50, 50}, .text = "Neu" + std::to_string(schritt)});
      if (was == 7) co_await b->zuschneiden({i}, {}, Raender{5, 5, 5, 5});
      if (was == 8) co_await b->leereSeitenEinfuegen(i);
      if (was == 9) b->kommentareLoeschen(true, SeitenWahl{i});
      if (was == 10) b->rueckgaengig();
      if (was == 11) b->zusatzSetzen({.text = "Entwurf", .lage = ZusatzLage::untenMitte}, SeitenWahl{i});
      if (was == 12) co_await b->seitenNormalisieren(500, 700);
      if (was == 13) b->umkehren();
      if (was == 14)
        for (const FormFeldPtr& f : b->eintraege()[size_t(i)]->felder)
          if (!f->istAuswahl()) {
            b->felderEntfernen({f});
            break;
          }
      if (was == 15)
        for (const FormFeldPtr& f : b->eintraege()[size_t(i)]->felder)
          if (f->typ == FeldTyp::text && !f->nurLesen) {
            b->feldWerteSetzen({{f->name, "Wert" + std::to_string(schritt)}});
            break;
          }
      if (was == 16) co_await b->inGraustufen(SeitenWahl{i});
      if (was == 17) co_await b->seitenAufteilen({i});
      if (was == 18) co_await b->groesseAendern({i}, 0.5, 0.5, true, 300, 400);
      if (was == 19) {
        b->anmerkungHinzufuegen(i, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{50, 50}, {200, 90}}}));
        co_await b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, "");
      }
      if (was == 20) co_await b->ausschnittEinfuegen(b->ausschnitt({i}), co_await b->extrahieren({i}), seite());
      if (was == 21) b->wiederholen();
      if (was == 22) co_await b->seitenErsetzen(i, 1, original, "ersetzt", 0, 1);
      if (was == 23) b->umkehren(SeitenWahl{0, i});
      if (was == 25)
        b->anmerkungHinzufuegen(i, neueAnmerkung({.art = AnmerkungsArt::link,
                                                  .punkte = {{60, 80}, {90, 60}},
                                                  .text = "seite:" + std::to_string(seite() + 1)}));
      if (was == 26) {
        std::vector<Lesezeichen> liste = co_await b->lesezeichen();
        liste.push_back({.titel = "Neu" + std::to_string(schritt),
                         .ziel = {b->seiten()[size_t(i)]->document(), b->seiten()[size_t(i)]->pageNumber()}});
        b->lesezeichenSetzen(std::move(liste));
      }
      if (was == 27) b->beschriftungenSetzen(i, b->seitenzahl() - 1, NummernStil::roemischKlein, "", 3);
      if (was == 24) co_await b->geradeRichten({i}, {}, "grau");
      if (was == 28) co_await ersteZeileAendern(b, i);
      if (was == 29) b = co_await PdfBearbeitung::oeffnen(co_await b->speichern(), b->name, {}, einmal(altesKennwort));
      if (was == 30) co_await b->speichern();
      if (was == 31) aus += co_await beimSpeichernAendern(b, i, altesKennwort);
    } catch (const std::exception& e) {
      folge += std::string("(") + e.what() + ")";
    }
  }
  const std::vector<std::string> soll = co_await seitenbild(b), einzeln = co_await seitenbild(b, false);
  const std::string kennwort = saat % 2 ? "geheim" : "";
  b->schutzSetzen(kennwort.empty() ? std::nullopt : std::optional(SchutzAngaben{.oeffnen = kennwort}));
  const Bytes pdf = co_await b->speichern([&](const std::string& h) { aus += "\thint: " + h; });
  dateiSicherErsetzen(ziel, pdf);
  const auto neu = co_await PdfBearbeitung::oeffnen(pdf, "neu.pdf", {}, einmal(kennwort));
  aus += abweichungen(co_await seitenbild(neu), soll);
  std::vector<int> auswahl;
  std::vector<std::string> gewaehlt;
  for (int i = b->seitenzahl() - 1; i >= 0; i -= 2) {
    auswahl.push_back(i);
    gewaehlt.push_back(einzeln[size_t(i)]);
  }
  const auto auszug = co_await PdfBearbeitung::oeffnen(co_await b->auszug(auswahl), "auszug.pdf");
  aus += abweichungen(co_await seitenbild(auszug, false), gewaehlt);
  co_return "ok\t" + std::to_string(b->seitenzahl()) + (aus.empty() ? "" : aus + "\t" + folge);
}

Aufgabe<std::string> gespeichert(std::string pfad, std::string kennwort, std::string ziel, std::string aenderung) {
  const std::string name = fs::path(pfad).filename();
  const auto b = co_await PdfBearbeitung::oeffnen(co_await DateiAbbild::lesen(pfad), name, pfad, einmal(kennwort));
  if (aenderung.starts_with("zufall"))
    co_return co_await zufaellig(b, co_await DateiAbbild::lesen(pfad), kennwort,
                                 unsigned(std::atoi(aenderung.c_str() + 6)), {}, ziel + "/" + name);
  if (aenderung.starts_with("folge "))
    co_return co_await zufaellig(b, co_await DateiAbbild::lesen(pfad), kennwort, 0, schritteAus(aenderung.substr(6)),
                                 ziel + "/" + name);
  if (aenderung == "umkehren") b->umkehren();
  if (aenderung == "ersteLoeschen" && b->seitenzahl() > 1) b->loeschen({0});
  if (aenderung == "rechteck")
    for (int i = 0; i < b->seitenzahl(); ++i)
      b->anmerkungHinzufuegen(
          i, neueAnmerkung(
                 {.art = AnmerkungsArt::rechteck, .punkte = {{20, 40}, {40, 20}}, .farbe = 0xFFFF0000, .breite = 2}));
  if (aenderung == "drehen") b->drehen({0});
  if (aenderung == "titel") b->metadaten["Title"] = "Neu";
  if (aenderung == "text") b->seitenTextHinzufuegen(0, {.position = {100, 100}, .text = "Neu"});
  if (aenderung == "umschreiben") co_await b->seitenNormalisieren(500, 700);
  if (aenderung == "bereinigen") co_await b->bereinigen({.kommentare = true});
  if (aenderung == "schwaerzen") {  // the lower half of the first page
    const Seitenmasse blatt = ungedrehteGroesse(*b->seiten()[0]);
    b->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{0, 0}, {blatt.breite, blatt.hoehe / 2}}}));
    co_await b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, "");
  }
  if (aenderung == "einfuegen") co_await b->einfuegen(co_await DateiAbbild::lesen(pfad), name);
  if (aenderung == "verdoppeln") b->duplizieren({0});
  if (aenderung == "lesezeichen") {
    std::vector<Lesezeichen> liste = co_await b->lesezeichen();
    liste.push_back({.titel = "Neu", .ziel = {b->seiten()[0]->document(), b->seiten()[0]->pageNumber()}});
    b->lesezeichenSetzen(std::move(liste));
  }
  if (aenderung == "feld")
    for (const auto& [i, feld] : b->alleFelder())
      if (feld->typ == FeldTyp::text && !feld->nurLesen) {
        b->feldWerteSetzen({{feld->name, "Neu"}});
        break;
      }
  std::optional<Bytes> fertig;
  if (aenderung == "auszug") {  // the same pages as a file of their own
    std::vector<int> alle(size_t(b->seitenzahl()));
    std::iota(alle.begin(), alle.end(), 0);
    fertig = co_await b->auszug(alle);
  }
  if (aenderung == "flach") fertig = co_await b->speichernAbgeflacht();
  if (aenderung == "pdfa") fertig = (co_await b->speichernAlsPdfA()).pdf;
  if (fertig) {
    dateiSicherErsetzen(ziel + "/" + name, *fertig);
    co_return "ok\t" + std::to_string(b->seitenzahl());
  }
  std::string hinweise;
  // Without protection, so that every tool can compare the copy.
  const Bytes pdf = co_await b->unverschluesselt([&](const std::string& h) { hinweise += "\t" + h; });
  dateiSicherErsetzen(ziel + "/" + name, pdf);
  co_return "ok\t" + std::to_string(b->seitenzahl()) + hinweise;
}

Aufgabe<std::string> geprueft(std::string pfad, std::string kennwort, std::string ziel) {
  const std::string name = fs::path(pfad).filename();
  const auto b = co_await PdfBearbeitung::oeffnen(co_await DateiAbbild::lesen(pfad), name, pfad, einmal(kennwort));
  const Bytes vorher = co_await b->unverschluesselt();
  std::string aus = "ok\t" + std::to_string(b->seitenzahl()) + "\t";
  for (const PruefBefund& f : barrierefreiheitPruefen(PdfDatei(vorher), {.anzahl = b->seitenzahl()}, ""))
    aus += f.id + "+?-"[int(f.stand)] + ' ';
  co_await b->bereinigen({});
  const PdfVergleich v =
      co_await pdfsVergleichen({.pdf = vorher, .name = name}, {.pdf = co_await b->unverschluesselt(), .name = name});
  dateiSicherErsetzen(ziel + "/" + name, v.pdf);
  for (const SeitenUnterschied& u : v.unterschiede)
    if (u.sichtbar()) aus += "\tpage " + std::to_string(u.seite) + " differs";
  co_return aus;
}

const StapelAktion* stapelAktion(const std::string& schluessel) {
  const auto a = std::ranges::find(stapelAktionen(), schluessel, stapelSchluessel);
  return a == stapelAktionen().end() ? nullptr : &*a;
}

Aufgabe<std::string> imStapel(std::string pfad, std::string ziel, StapelAktion aktion) {
  const StapelDatei datei{fs::path(pfad).filename(), [=] { return DateiAbbild::lesen(pfad); }};
  const auto ergebnis = co_await stapelAusfuehren(
      {datei}, {.aktion = aktion, .text = "ENTWURF", .abgeben = [=](Bytes daten, std::string name) -> Aufgabe<> {
                  dateiSicherErsetzen(ziel + "/" + name, daten);
                  co_return;
                }});
  co_return (ergebnis[0].fehler.empty() ? "ok\t" : "") + ergebnis[0].fehler + ergebnis[0].hinweis;
}

int eineDatei(char** a) {
  alarm(SEKUNDEN_JE_DATEI);
  try {
    const std::string was = a[3];
    const StapelAktion* stapel = was.starts_with("stapel ") ? stapelAktion(was.substr(7)) : nullptr;
    std::puts(abwarten(was.empty()        ? ersteSeite(a[0], a[1], a[2])
                       : stapel           ? imStapel(a[0], a[2], *stapel)
                       : was == "pruefen" ? geprueft(a[0], a[1], a[2])
                                          : gespeichert(a[0], a[1], a[2], was))
                  .c_str());
  } catch (const PdfPasswordException&) {
    std::puts("locked");
  } catch (const std::exception& e) {
    std::puts(e.what());
  }
  return 0;
}

struct Lauf {
  std::string ergebnis;
  double ms = 0;
  long mb = 0;
  bool abgestuerzt = false;
};

Lauf inEigenemProzess(const fs::path& pfad, const std::string& kennwort, const char* ziel, const char* aenderung) {
  Lauf lauf;
  int leitung[2];
  if (pipe(leitung) != 0) throw std::runtime_error(std::strerror(errno));
  const auto anfang = std::chrono::steady_clock::now();
  const pid_t kind = fork();
  if (kind == 0) {
    dup2(leitung[1], STDOUT_FILENO);
    execl("/proc/self/exe", "sammlung", "--datei", pfad.c_str(), kennwort.c_str(), ziel, aenderung, nullptr);
    _exit(127);
  }
  close(leitung[1]);
  char puffer[4000];
  for (ssize_t n; (n = read(leitung[0], puffer, sizeof puffer)) > 0;) lauf.ergebnis.append(puffer, size_t(n));
  close(leitung[0]);
  int stand = 0;
  rusage verbrauch{};
  wait4(kind, &stand, 0, &verbrauch);
  lauf.ms = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - anfang).count();
  lauf.mb = verbrauch.ru_maxrss / 1024;
  lauf.abgestuerzt = !WIFEXITED(stand) || WEXITSTATUS(stand) != 0;
  if (WIFSIGNALED(stand)) lauf.ergebnis = WTERMSIG(stand) == SIGALRM ? "HANGS" : "CRASHED";
  if (lauf.abgestuerzt && lauf.ergebnis.empty()) lauf.ergebnis = "CRASHED";
  while (!lauf.ergebnis.empty() && lauf.ergebnis.back() == '\n') lauf.ergebnis.pop_back();
  return lauf;
}

std::map<std::string, std::string> kennwoerter(const fs::path& ordner) {
  std::map<std::string, std::string> aus;
  std::ifstream datei(ordner / "kennwoerter.txt");
  for (std::string zeile; std::getline(datei, zeile);)
    if (const size_t tab = zeile.find('\t'); tab != std::string::npos)
      aus[zeile.substr(0, tab)] = zeile.substr(tab + 1);
  return aus;
}

}  // namespace

int main(int anzahl, char** argumente) {
  if (anzahl == 6 && !std::strcmp(argumente[1], "--datei")) return eineDatei(argumente + 2);
  const bool speichern = anzahl >= 4 && anzahl <= 5 && !std::strcmp(argumente[2], "--speichern");
  const bool bilder = anzahl == 4 && !std::strcmp(argumente[2], "--bilder");
  const bool pruefen = anzahl == 4 && !std::strcmp(argumente[2], "--pruefen");
  const bool stapel = anzahl == 5 && !std::strcmp(argumente[2], "--stapel") && stapelAktion(argumente[4]);
  if (!(anzahl == 2 || speichern || bilder || pruefen || stapel) || !fs::is_directory(argumente[1])) {
    std::fprintf(stderr,
                 "sammlung DIR [--bilder TARGET | --pruefen TARGET | --stapel TARGET ACTION |\n"
                 "              --speichern TARGET [umkehren | ersteLoeschen | …]]\n");
    return 2;
  }
  const char* ziel = anzahl > 3 ? argumente[3] : "";
  const std::string aenderung = stapel        ? std::string("stapel ") + argumente[4]
                                : anzahl == 5 ? argumente[4]
                                : speichern   ? "unveraendert"
                                : pruefen     ? "pruefen"
                                              : "";
  if (*ziel) fs::create_directories(ziel);
  std::vector<fs::path> dateien;
  for (const auto& eintrag : fs::directory_iterator(argumente[1]))
    if (eintrag.path().extension() == ".pdf") dateien.push_back(eintrag.path());
  std::sort(dateien.begin(), dateien.end());

  auto kennwort = kennwoerter(argumente[1]);
  int gut = 0, abgestuerzt = 0;
  for (const fs::path& datei : dateien) {
    const Lauf lauf = inEigenemProzess(datei, kennwort[datei.filename()], ziel, aenderung.c_str());
    gut += lauf.ergebnis.starts_with("ok");
    abgestuerzt += lauf.abgestuerzt;
    std::printf("%s\t%s\t%.0f ms\t%ld MB\n", datei.filename().c_str(), lauf.ergebnis.c_str(), lauf.ms, lauf.mb);
    std::fflush(stdout);
  }
  std::printf("%zu files: %d ok, %zu refused, %d crashed\n", dateien.size(), gut,
              dateien.size() - size_t(gut) - size_t(abgestuerzt), abgestuerzt);
  return abgestuerzt ? 1 : 0;
}
