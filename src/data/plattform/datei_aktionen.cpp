/*
 * Moves, renames and trashes files and hands files to desktop programs, with the blocking work in
 * tasks. verschieben and umbenennen both end in bewegen, which tries a rename that refuses an
 * existing target and copies instead when the target lies on another file system. An attachment's
 * name is cleaned, judged by its extension, and its content written read-only into a folder of
 * this process before a program gets it. The process number in the folder's name lets
 * anhaengeAufraeumen tell later which folders are left over.
 */
#include "data/plattform/datei_aktionen.h"

#include <fcntl.h>
#include <gio/gio.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <string_view>
#include <system_error>

#include "grund/datei.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// The system might run files of these kinds instead of showing them.
constexpr std::string_view VERWEIGERT[] = {
    "app", "appref-ms", "application", "bat", "cmd", "com",  "command", "cpl",      "dll",  "exe", "gadget", "hta",
    "img", "inf",       "ins",         "isp", "iso", "jar",  "js",      "jse",      "lnk",  "msc", "msi",    "msp",
    "mst", "php",       "pif",         "pl",  "ps1", "psm1", "py",      "pyw",      "rb",   "reg", "scf",    "scr",
    "sct", "sh",        "sys",         "url", "vb",  "vbe",  "vbs",     "vhd",      "vhdx", "ws",  "wsc",    "wsf",
    "wsh", "desktop",   "appimage",    "deb", "rpm", "pkg",  "dmg",     "workflow", "scpt", "ps2", "xll"};

// Without the cast, bytes of UTF-8 letters would be negative where char is signed, and count as
// control characters.
bool verboten(char c) { return static_cast<unsigned char>(c) < 0x20 || std::strchr("\\/:*?\"<>|", c); }

// What basisname leaves over, with its dot: "a.tar.gz" gives ".gz", and ".profile" gives an empty
// text.
std::string endung(const std::string& name) { return name.substr(DateiAktionen::basisname(name).size()); }

// Runs a desktop program without a shell; the exit status, or nothing when it cannot be started.
Aufgabe<std::optional<int>> programm(std::vector<std::string> befehl) {
  return imHintergrund([befehl = std::move(befehl)]() -> std::optional<int> {
    std::vector<const char*> argumente;
    for (const auto& teil : befehl) argumente.push_back(teil.c_str());
    // g_subprocess_newv finds the end of the arguments by this null pointer.
    argumente.push_back(nullptr);
    const auto flags =
        static_cast<GSubprocessFlags>(G_SUBPROCESS_FLAGS_STDOUT_SILENCE | G_SUBPROCESS_FLAGS_STDERR_SILENCE);
    GSubprocess* prozess = g_subprocess_newv(argumente.data(), flags, nullptr);
    if (!prozess) return {};
    std::optional<int> status;
    // A program that was ended by a signal has no exit status; the answer is then empty too.
    if (g_subprocess_wait(prozess, nullptr, nullptr) && g_subprocess_get_if_exited(prozess))
      status = g_subprocess_get_exit_status(prozess);
    g_object_unref(prozess);
    return status;
  });
}

std::string adresse(const std::string& pfad) {
  // g_filename_to_uri takes only absolute paths, so a relative one is resolved against the current
  // folder first.
  char* absolut = g_canonicalize_filename(pfad.c_str(), nullptr);
  char* uri = g_filename_to_uri(absolut, nullptr, nullptr);
  const std::string text = uri ? uri : "";
  g_free(uri);
  g_free(absolut);
  return text;
}

[[noreturn]] void besetzt(const std::string& nach) { throw DateiFehler("Ziel existiert bereits", nach, EEXIST); }

// To another file system: the copy must be whole on disk before the original goes.
void hinueberkopieren(const std::string& von, const std::string& nach) {
  const Bytes inhalt = dateiLesen(von);
  struct stat st;
  const unsigned rechte = stat(von.c_str(), &st) == 0 ? st.st_mode & 0777 : 0600;
  const std::string name = DateiAktionen::dateiname(nach),
                    neu = neueDatei(DateiAktionen::ordnerVon(nach), name, inhalt);
  // Another name than the wanted one means that the target was taken: the copy goes again, and the
  // source stays where it is.
  if (DateiAktionen::dateiname(neu) != name) {
    unlink(neu.c_str());
    besetzt(nach);
  }
  chmod(neu.c_str(), rechte);
  if (unlink(von.c_str()) != 0) throw DateiFehler(std::strerror(errno), von, errno);
}

std::string bewegen(const std::string& von, const std::string& nach) {
  if (von == nach) return von;
  // The kernel checks and renames in one step, so a target that appears in the meantime is not
  // replaced.
  if (renameat2(AT_FDCWD, von.c_str(), AT_FDCWD, nach.c_str(), RENAME_NOREPLACE) == 0) return nach;
  // Kept at once, because the calls below may change errno.
  const int nummer = errno;
  // Only capitals change, on a file system that does not tell them apart.
  const bool nurSchreibweise = selbeDatei(von, nach) && klein(von) == klein(nach);
  if (nummer == EEXIST && !nurSchreibweise) besetzt(nach);
  if (nummer == EXDEV) {
    hinueberkopieren(von, nach);
    return nach;
  }
  // EEXIST gets here only when "Bericht.pdf" becomes "bericht.pdf" and both names lead to the same
  // file. For EINVAL the target has to be looked up first, since the plain rename would replace
  // it.
  if (nummer == EINVAL || nummer == EEXIST) {  // EINVAL: the file system knows only the plain rename
    struct stat st;
    if (!nurSchreibweise && lstat(nach.c_str(), &st) == 0) besetzt(nach);
    if (std::rename(von.c_str(), nach.c_str()) == 0) return nach;
  }
  throw DateiFehler(std::strerror(nummer), nach, nummer);
}

constexpr std::string_view ANHAENGE = "ostrel_anhaenge_";  // then the process, then something that nobody else has

// Others may own a folder of a fixed name in the shared temporary folder: this one is private to the process, and goes
// with it.
struct PrivaterOrdner {
  std::string pfad;
  PrivaterOrdner() {
    const std::string muster = std::string(ANHAENGE) + std::to_string(getpid()) + "_XXXXXX";
    char* neu = g_dir_make_tmp(muster.c_str(), nullptr);
    if (neu) pfad = neu;
    g_free(neu);
  }
  ~PrivaterOrdner() {
    std::error_code egal;
    if (!pfad.empty()) std::filesystem::remove_all(pfad, egal);
  }
};

std::string vorgabeOrdner() {
  // Made at the first attachment, shared by all later ones, and deleted by the destructor when the
  // program ends normally.
  static const PrivaterOrdner ordner;
  return ordner.pfad;
}

Aufgabe<bool> standardProgramm(std::string pfad) {
  return imHintergrund(
      [uri = adresse(pfad)] { return g_app_info_launch_default_for_uri(uri.c_str(), nullptr, nullptr) != 0; });
}

}  // namespace

// Without a separator the search gives npos, and npos + 1 is 0: the whole text is the name.
std::string DateiAktionen::dateiname(const std::string& pfad) { return pfad.substr(pfad.find_last_of("/\\") + 1); }

std::string DateiAktionen::ordnerVon(const std::string& pfad) {
  char* ordner = g_path_get_dirname(pfad.c_str());
  const std::string text = ordner;
  g_free(ordner);
  return text;
}

std::string DateiAktionen::basisname(const std::string& name) {
  // A dot at the very front starts a hidden name and no extension.
  const size_t punkt = name.rfind('.');
  return punkt == std::string::npos || punkt == 0 ? name : name.substr(0, punkt);
}

NamensFehler DateiAktionen::namePruefen(const std::string& name) {
  const std::string text = getrimmt(name);
  if (text.empty() || text == "." || text == "..") return NamensFehler::leer;
  return std::any_of(text.begin(), text.end(), verboten) ? NamensFehler::zeichen : NamensFehler::keiner;
}

Aufgabe<bool> DateiAktionen::inPapierkorb(std::string pfad) {
  return amLaufwerk([pfad = std::move(pfad)] {
    GFile* datei = g_file_new_for_path(pfad.c_str());
    g_file_trash(datei, nullptr, nullptr);
    g_object_unref(datei);
    // What counts is that the path is gone, not what g_file_trash answers. lstat also sees a link
    // whose target is missing; errors other than ENOENT do not count as gone.
    struct stat st;
    return lstat(pfad.c_str(), &st) != 0 && errno == ENOENT;
  });
}

Aufgabe<bool> DateiAktionen::imOrdnerZeigen(std::string pfad) {
  const auto status = co_await programm({"xdg-open", ordnerVon(pfad)});
  co_return status == 0;
}

Aufgabe<std::string> DateiAktionen::verschieben(std::string pfad, std::string zielordner) {
  return amLaufwerk([=] {
    // The same folder may be spelled differently, for instance through a link. bewegen would then
    // find the file itself at the target and refuse.
    if (selbeDatei(ordnerVon(pfad), zielordner)) return pfad;
    return bewegen(pfad, zielordner + "/" + dateiname(pfad));
  });
}

Aufgabe<std::string> DateiAktionen::umbenennen(std::string pfad, std::string neuerName) {
  return amLaufwerk([=] {
    std::string name = getrimmt(neuerName);
    const std::string alte = endung(dateiname(pfad));
    // The extension stays, whatever was typed: for "alt.pdf" the name "Bericht" becomes
    // "Bericht.pdf" and "Bericht.txt" becomes "Bericht.txt.pdf", while "Bericht.PDF" is kept as it
    // is.
    if (klein(endung(name)) != klein(alte)) name += alte;
    return bewegen(pfad, ordnerVon(pfad) + "/" + name);
  });
}

std::string sichererDateiname(const std::string& name) {
  const auto wendetSchrift = [](char32_t c) { return (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069); };
  std::u32string text;
  for (const char32_t c : zuUtf32(name)) {
    // Spaces of several kinds become a plain one; those at the front and repeated ones are
    // dropped.
    const bool leer = c == ' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) || c == 0x3000;
    if ((leer && (text.empty() || text.back() == ' ')) || wendetSchrift(c)) continue;
    text += leer ? U' ' : c == 0x7F || (c < 0x80 && verboten(char(c))) ? U'_' : c;
  }
  const auto ohneEnde = [](std::u32string t) { return t.substr(0, t.find_last_not_of(U". ") + 1); };
  while (text.ends_with(U' ')) text.pop_back();
  const size_t punkt = text.rfind('.');
  // An extension has at most eight characters with its dot. In "a.description" the dot belongs to
  // the name, which is then cut as a whole.
  const bool mitEndung = punkt != std::u32string::npos && punkt > 0 && text.size() - punkt <= 8;
  const std::string art = zuUtf8(ohneEnde(mitEndung ? text.substr(punkt) : U""));
  // Cut as UTF-32, so that no character is split, and trimmed after that, because the cut may
  // leave a dot or a space at the end. Of "..." nothing remains, and it becomes "Teil".
  std::string rest = zuUtf8(ohneEnde((mitEndung ? text.substr(0, punkt) : text).substr(0, 80)));
  if (rest.empty()) rest = "Teil";
  // Names of devices on other systems.
  const std::string k = kleinAscii(rest);
  // Compared without the extension, because Windows takes "con.txt" for the device as well; it
  // becomes "_con.txt".
  const bool geraet = k == "con" || k == "prn" || k == "aux" || k == "nul" ||
                      (k.size() == 4 && (k.starts_with("com") || k.starts_with("lpt")) && k[3] >= '0' && k[3] <= '9');
  return (geraet ? "_" : "") + rest + art;
}

bool anhangOeffenbar(const std::string& name) {
  const size_t punkt = name.rfind('.');
  // Without an extension nothing tells the kind of the file, so "name", ".pdf" and "name." are
  // refused.
  if (punkt == std::string::npos || punkt == 0 || punkt + 1 == name.size()) return false;
  const std::string art = getrimmt(klein(name.substr(punkt + 1)));
  return !art.empty() && std::find(std::begin(VERWEIGERT), std::end(VERWEIGERT), art) == std::end(VERWEIGERT);
}

void anhaengeAufraeumen() {
  std::error_code fehler;
  for (const auto& da : std::filesystem::directory_iterator(g_get_tmp_dir(), fehler)) {
    const std::string name = da.path().filename().string();
    // lstat does not follow links: only real folders that belong to this user are deleted.
    struct stat status {};
    if (!name.starts_with(ANHAENGE) || lstat(da.path().c_str(), &status) != 0 || !S_ISDIR(status.st_mode) ||
        status.st_uid != getuid())
      continue;
    // atoi stops at the underscore: "ostrel_anhaenge_4711_ab12cd" gives 4711.
    const pid_t prozess = std::atoi(name.c_str() + ANHAENGE.size());
    // Signal 0 only asks whether the process exists. An error other than ESRCH, such as EPERM,
    // means that it does. Zero and negative numbers would address groups of processes and are not
    // asked for.
    const bool laeuft = prozess > 0 && (kill(prozess, 0) == 0 || errno != ESRCH);
    if (!laeuft) std::filesystem::remove_all(da.path(), fehler);
  }
}

Aufgabe<bool> dateiMitProgrammOeffnen(std::string pfad) {
  return mitStandardProgramm ? mitStandardProgramm(pfad) : standardProgramm(pfad);
}

Aufgabe<bool> anhangMitProgrammOeffnen(std::string name, Bytes inhalt) {
  name = DateiAktionen::dateiname(name);
  std::replace_if(name.begin(), name.end(), verboten, '_');
  name = getrimmt(name);
  // A name such as ".pdf" would be hidden and without an extension; as "Anhang.pdf" it can be
  // judged and opened.
  if (name.empty() || name[0] == '.') name = "Anhang" + name;
  if (!anhangOeffenbar(name)) co_return false;  // judged by the name that the other program sees
  try {
    const std::string ordner = anhangOrdner ? anhangOrdner() : vorgabeOrdner();
    const std::string pfad = co_await imHintergrund([=] {
      ordnerAnlegen(ordner);
      // The answered path is used further on, because neueDatei may have chosen another name than
      // the wanted one.
      return neueDatei(ordner, name, inhalt, 0400);  // it goes with the program: changes belong elsewhere
    });
    co_return co_await dateiMitProgrammOeffnen(pfad);
  } catch (const std::exception&) {
    co_return false;
  }
}

}  // namespace ostrel
