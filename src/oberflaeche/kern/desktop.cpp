// What the desktop offers: file dialogs, the clipboard, programs for addresses. Nothing here waits inside GTK.
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <string_view>

#include "grund/datei.h"
#include "grund/text.h"
#include "grund/ungeduld.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/pruefen/treiber_kern.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

// Answers laid ready for dialogs while pruefung is set. Each dialog takes the front one; with none
// left it returns no paths, just as if the user had cancelled.
std::deque<std::vector<std::string>> antworten;
bool pruefung = false;

// When a drag out of a file list fails, GTK keeps that list for ever, and reads the closed dialog with each change in
// its folder: saving a document there would end the program. So nothing can be dragged out.
void ohneZiehen(GtkWidget* w, gpointer = nullptr) {
  if (GTK_IS_TREE_VIEW(w)) gtk_tree_view_unset_rows_drag_source(GTK_TREE_VIEW(w));
  // forall also reaches the internal children of a container, which foreach would leave out. The
  // unused second parameter gives this function the signature GTK expects of the callback.
  if (GTK_IS_CONTAINER(w)) gtk_container_forall(GTK_CONTAINER(w), ohneZiehen, nullptr);
}

void dateilistenOhneZiehen() {
  GList* fenster = gtk_window_list_toplevels();
  for (GList* l = fenster; l; l = l->next)
    if (GTK_IS_FILE_CHOOSER_DIALOG(l->data)) ohneZiehen(GTK_WIDGET(l->data));
  // The list belongs to us, the windows in it do not, so just its links are freed.
  g_list_free(fenster);
}

bool nichtsZuletzt() {  // on a new desktop
  GList* alle = gtk_recent_manager_get_items(gtk_recent_manager_get_default());
  const bool leer = !alle;
  // Each entry comes with a reference of its own, so the entries are released together with the
  // list.
  g_list_free_full(alle, [](gpointer i) { gtk_recent_info_unref(static_cast<GtkRecentInfo*>(i)); });
  return leer;
}

// Builds the dialog without showing it. The caller owns the returned reference and has to destroy
// the dialog as well as release it.
GtkFileChooserNative* dialogNeu(const DateiDialogArt& art, GtkFileChooserAction aktion) {
  Thema::vomDesktop();
  // In our language, which may be another than the desktop's.
  const std::string ja = !art.knopf.empty()                       ? art.knopf
                         : aktion == GTK_FILE_CHOOSER_ACTION_SAVE ? tr("Speichern")
                         : aktion == GTK_FILE_CHOOSER_ACTION_OPEN ? tr("Öffnen")
                                                                  : tr("Auswählen");
  GtkFileChooserNative* d =
      gtk_file_chooser_native_new(art.titel.empty() ? nullptr : art.titel.c_str(), GTK_WINDOW(gtkFenster()), aktion,
                                  ja.c_str(), tr("Abbrechen").c_str());
  auto* wahl = GTK_FILE_CHOOSER(d);
  std::error_code fehler;
  // With the error code an empty, missing or unreadable folder is simply no directory and leads to
  // the next branch instead of throwing.
  if (std::filesystem::is_directory(art.ordner, fehler)) {
    gtk_file_chooser_set_current_folder(wahl, art.ordner.c_str());
  } else if (aktion == GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER || nichtsZuletzt()) {
    gtk_file_chooser_set_current_folder(wahl, g_get_home_dir());  // else it begins with an empty list of recent files
  }
  if (!art.name.empty()) gtk_file_chooser_set_current_name(wahl, art.name.c_str());
  for (const auto& f : art.filter) {
    GtkFileFilter* filter = gtk_file_filter_new();
    gtk_file_filter_set_name(filter, f.name.c_str());
    // A filter without endings lets every file through; one without any pattern would match
    // nothing.
    if (f.endungen.empty()) gtk_file_filter_add_pattern(filter, "*");
    for (const auto& endung : f.endungen) {
      std::string muster = "*.";  // in either case: the toolkit compares letters exactly
      for (const char c : endung) {
        const char k = char(g_ascii_tolower(c)), g = char(g_ascii_toupper(c));
        // Letters become a pair in brackets, other characters stay as they are: "mp3" gives
        // "*.[mM][pP]3". Endings are therefore given here without their dot.
        muster += k == g ? std::string(1, c) : std::string{'[', k, g, ']'};
      }
      gtk_file_filter_add_pattern(filter, muster.c_str());
    }
    // The chooser takes over the new filter's floating reference, so it is not released here.
    gtk_file_chooser_add_filter(wahl, filter);
  }
  return d;
}

// In a folder whose drive hangs a dialog would stand still, and GLib's own thread with it: no signal would end the program.
Aufgabe<bool> antwortet(std::string ordner) {
  // No answer within this time counts as no. The work holds its own copy of the folder name, since
  // it may still be running when the wait has ended.
  constexpr int geduldMs = 1000;
  co_return (co_await hoechstens(geduldMs, amLaufwerk([ordner] { return dateistand(ordner).has_value(); })))
      .value_or(false);
}

// The way every file dialog takes: answer from the queue while pruefung is set, otherwise check
// the folder, build the dialog, show it and suspend until it responds. An empty result means that
// nothing was chosen. The description is taken by value because the coroutine still needs it after
// its first suspension.
Aufgabe<std::vector<std::string>> waehlen(DateiDialogArt art, GtkFileChooserAction aktion, bool mehrere) {
  if (pruefung) {
    std::vector<std::string> a;
    if (!antworten.empty()) {
      a = std::move(antworten.front());
      antworten.pop_front();
    }
    co_return a;
  }
  // Has to come before dialogNeu, which touches the folder itself and would block on a drive that
  // hangs.
  if (!art.ordner.empty() && !co_await antwortet(art.ordner)) art.ordner = g_get_home_dir();
  GtkFileChooserNative* d = dialogNeu(art, aktion);
  gtk_file_chooser_set_select_multiple(GTK_FILE_CHOOSER(d), mehrere);
  gtk_native_dialog_set_modal(GTK_NATIVE_DIALOG(d), TRUE);
  // The handler below gets the address of this signal, which lives in the coroutine's frame. It is
  // disconnected after the answer, before the dialog is destroyed, so nothing can write to the
  // signal later.
  Signal<int> antwort;
  const gulong nr = g_signal_connect(
      d, "response", G_CALLBACK(+[](GtkNativeDialog*, gint r, Signal<int>* s) { s->setzen(r); }), &antwort);
  dateilistenOhneZiehen();
  gtk_native_dialog_show(GTK_NATIVE_DIALOG(d));
  const int r = co_await antwort;
  g_signal_handler_disconnect(d, nr);
  std::vector<std::string> pfade;
  // Cancelling and closing the window arrive as other responses and leave the list empty.
  if (r == GTK_RESPONSE_ACCEPT) {
    // Both the list and the strings in it belong to the caller: each string is freed once copied,
    // the links at the end.
    GSList* liste = gtk_file_chooser_get_filenames(GTK_FILE_CHOOSER(d));
    for (GSList* l = liste; l; l = l->next) {
      pfade.emplace_back(static_cast<char*>(l->data));
      g_free(l->data);
    }
    g_slist_free(liste);
  }
  // Destroying takes the dialog down but does not drop our reference; that needs the unref after
  // it.
  gtk_native_dialog_destroy(GTK_NATIVE_DIALOG(d));
  g_object_unref(d);
  co_return pfade;
}

std::optional<std::string> erster(std::vector<std::string> pfade) {
  return pfade.empty() ? std::nullopt : std::optional(std::move(pfade[0]));
}

GtkClipboard* brett() { return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD); }

// Asks the clipboard for one type; the answer comes through the loop.
Aufgabe<std::optional<Bytes>> lesen(std::string typ) {
  // The callback gets a copy on the heap, while this one is awaited, so copies of a signal have to
  // share their state. The callback owns its copy and deletes it after setting the answer.
  Signal<std::optional<Bytes>> da;
  gtk_clipboard_request_contents(
      brett(), gdk_atom_intern(typ.c_str(), FALSE),
      [](GtkClipboard*, GtkSelectionData* d, gpointer p) {
        std::unique_ptr<Signal<std::optional<Bytes>>> s(static_cast<Signal<std::optional<Bytes>>*>(p));
        // The length is negative when the clipboard has nothing of this type. Empty content is
        // treated the same way and gives no value.
        gint n = 0;
        const guchar* daten = gtk_selection_data_get_data_with_length(d, &n);
        s->setzen(n > 0 ? std::optional(Bytes(std::string(reinterpret_cast<const char*>(daten), size_t(n))))
                        : std::nullopt);
      },
      new Signal<std::optional<Bytes>>(da));
  co_return co_await da;
}

using Arten = std::vector<std::pair<std::string, Bytes>>;

// What the clipboard gives to other programs as long as this one runs. `text`: for those that want no more.
void anbieten(Arten arten, std::string text) {
  // Lives on the heap from the call until GTK runs the second callback, when other content takes
  // its place. Until then each paste reads from it.
  struct Inhalt {
    Arten arten;
    std::string text;
  };
  // Each target carries the index of its entry as its number, and all text targets share the
  // number after the last. With two types these are 0 and 1, and a request with 2 is answered with
  // the text.
  GtkTargetList* ziele = gtk_target_list_new(nullptr, 0);
  for (size_t i = 0; i < arten.size(); ++i)
    gtk_target_list_add(ziele, gdk_atom_intern(arten[i].first.c_str(), FALSE), 0, guint(i));
  if (!text.empty()) gtk_target_list_add_text_targets(ziele, guint(arten.size()));
  gint n = 0;
  GtkTargetEntry* tabelle = gtk_target_table_new_from_list(ziele, &n);
  gtk_clipboard_set_with_data(
      brett(), tabelle, guint(n),
      [](GtkClipboard*, GtkSelectionData* d, guint art, gpointer p) {
        const auto& i = *static_cast<Inhalt*>(p);
        if (art >= i.arten.size()) {
          gtk_selection_data_set_text(d, i.text.c_str(), int(i.text.size()));
        } else {
          const Bytes& daten = i.arten[art].second;
          gtk_selection_data_set(d, gtk_selection_data_get_target(d), 8, daten.data(), int(daten.size()));
        }
      },
      [](GtkClipboard*, gpointer p) { delete static_cast<Inhalt*>(p); }, new Inhalt{std::move(arten), std::move(text)});
  gtk_target_table_free(tabelle, n);
  gtk_target_list_unref(ziele);
}

// The dialogs of the desktop itself ask before a file is replaced.
bool ersetzenErfragt() {
  // While pruefung is set the answer is no, so dateiSpeichern puts its own question there.
  const char* portal = std::getenv("GTK_USE_PORTAL");
  return !pruefung && portal && std::string_view(portal) == "1";
}

}  // namespace

// One call prepares the answer for one dialog. An empty list stands for a cancelled one.
void dateiAntworten(std::vector<std::string> pfade) { antworten.push_back(std::move(pfade)); }
void pruefungSetzen(bool an) {
  // Switching in either direction drops answers left over, so they cannot reach a later dialog.
  pruefung = an;
  antworten.clear();
}

bool pruefungLaeuft() { return pruefung; }

Aufgabe<std::vector<std::string>> dateienOeffnen(DateiDialogArt art, bool mehrere) {
  return waehlen(std::move(art), GTK_FILE_CHOOSER_ACTION_OPEN, mehrere);
}
Aufgabe<std::optional<std::string>> dateiOeffnen(DateiDialogArt art) {
  co_return erster(co_await waehlen(std::move(art), GTK_FILE_CHOOSER_ACTION_OPEN, false));
}
Aufgabe<std::optional<std::string>> dateiSpeichern(DateiDialogArt art) {
  // Each round shows the dialog once. It ends with a path that is free or may be replaced, or with
  // nothing when the dialog is cancelled; declining to replace opens the dialog again.
  for (;;) {
    auto pfad = erster(co_await waehlen(art, GTK_FILE_CHOOSER_ACTION_SAVE, false));
    if (!pfad) co_return std::nullopt;
    // The desktop asked about the name as it was chosen. If "brief" becomes "brief.pdf" below, its
    // question was about another file, and an existing "brief.pdf" still needs ours.
    const std::string gewaehlt = *pfad;
    // Just the path is lowered for the comparison, so "A.PDF" is kept as it is. The ending has to
    // be in lower case and, unlike those of the filters, bring its dot; an empty one adds nothing.
    if (!klein(*pfad).ends_with(art.endung)) *pfad += art.endung;
    const bool neu = !co_await amLaufwerk([p = *pfad] { return dateiDa(p); });
    if (neu || (ersetzenErfragt() && *pfad == gewaehlt)) co_return pfad;
    const std::filesystem::path da(*pfad);
    // The next round starts in the same folder with the completed name, which the question below
    // shows too.
    art.ordner = da.parent_path().string();
    art.name = da.filename().string();
    if (co_await fragen({.titel = tr("Datei ersetzen?"),
                         .text = tr("{0} gibt es schon.", {art.name}),
                         .ja = tr("Ersetzen"),
                         .nein = tr("Abbrechen"),
                         .gefaehrlich = true}))
      co_return pfad;
  }
}
Aufgabe<std::optional<std::string>> ordnerWaehlen(DateiDialogArt art) {
  co_return erster(co_await waehlen(std::move(art), GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, false));
}

// ---------------------------------------------------------------- clipboard

void Ablagebrett::textSetzen(std::string text) { gtk_clipboard_set_text(brett(), text.c_str(), int(text.size())); }

void Ablagebrett::auswahlSetzen(std::string text) {
  // The primary selection is separate from the clipboard: it holds marked text that the middle
  // mouse button pastes.
  gtk_clipboard_set_text(gtk_clipboard_get(GDK_SELECTION_PRIMARY), text.c_str(), int(text.size()));
}

Aufgabe<std::optional<std::string>> Ablagebrett::text() {
  Signal<std::optional<std::string>> da;
  gtk_clipboard_request_text(
      brett(),
      [](GtkClipboard*, const gchar* t, gpointer p) {
        std::unique_ptr<Signal<std::optional<std::string>>> s(static_cast<Signal<std::optional<std::string>>*>(p));
        // GTK passes null when the clipboard has no text, which gives no value rather than an
        // empty string.
        s->setzen(t ? std::optional<std::string>(t) : std::nullopt);
      },
      new Signal<std::optional<std::string>>(da));
  co_return co_await da;
}

void Ablagebrett::bildSetzen(Bytes png) { eigenesSetzen("image/png", std::move(png), {}); }

Aufgabe<std::optional<Bytes>> Ablagebrett::bild() {
  // PNG data is handed on byte for byte. Otherwise GTK decodes whatever image format it can, and
  // the picture is encoded as PNG below.
  if (auto png = co_await lesen("image/png")) co_return png;
  Signal<std::optional<Bytes>> da;
  gtk_clipboard_request_image(
      brett(),
      [](GtkClipboard*, GdkPixbuf* bild, gpointer p) {
        std::unique_ptr<Signal<std::optional<Bytes>>> s(static_cast<Signal<std::optional<Bytes>>*>(p));
        gchar* daten = nullptr;
        gsize n = 0;
        const bool ja = bild && gdk_pixbuf_save_to_buffer(bild, &daten, &n, "png", nullptr, nullptr);
        s->setzen(ja ? std::optional(Bytes(std::string(daten, n))) : std::nullopt);
        // If there is no picture or encoding fails, the pointer is still null, which g_free
        // accepts.
        g_free(daten);
      },
      new Signal<std::optional<Bytes>>(da));
  co_return co_await da;
}

Aufgabe<std::vector<std::string>> Ablagebrett::dateien() {
  const auto liste = co_await lesen("text/uri-list");
  std::vector<std::string> pfade;
  if (!liste) co_return pfade;
  for (const auto& zeile : geteilt(liste->text(), "\n")) {
    // Lines of this type end in CR LF, so trimming removes the CR left by the split. Comment
    // lines, other schemes and addresses that cannot be turned into a path are skipped.
    const std::string uri = getrimmt(zeile);
    gchar* pfad = uri.starts_with("file:") ? g_filename_from_uri(uri.c_str(), nullptr, nullptr) : nullptr;
    if (pfad) pfade.emplace_back(pfad);
    g_free(pfad);
  }
  co_return pfade;
}

void Ablagebrett::eigenesSetzen(std::string typ, Bytes daten, std::string text) {
  anbieten({{std::move(typ), std::move(daten)}}, std::move(text));
}

void Ablagebrett::dateiSetzen(const std::string& pfad) {
  // The path is made absolute first, because GLib refuses to turn a relative one into an address.
  gchar* uri = g_filename_to_uri(std::filesystem::absolute(pfad).c_str(), nullptr, nullptr);
  if (!uri) return;
  const std::string adresse = uri;
  g_free(uri);
  // GNOME's file manager reads only its own type.
  anbieten({{"text/uri-list", Bytes(adresse + "\r\n")}, {"x-special/gnome-copied-files", Bytes("copy\n" + adresse)}},
           {});
}

Aufgabe<std::optional<Bytes>> Ablagebrett::eigenes(std::string typ) { return lesen(std::move(typ)); }

// ---------------------------------------------------------------- addresses

Aufgabe<bool> adresseOeffnen(std::string uri) {
  // A leading slash marks a path, which becomes a file address. This comes before the check of
  // pruefung, so a path that cannot be converted gives false there too.
  if (uri.starts_with('/')) {
    gchar* datei = g_filename_to_uri(uri.c_str(), nullptr, nullptr);
    if (!datei) co_return false;
    uri = datei;
    g_free(datei);
  }
  // Reports success without starting a program.
  if (pruefung) co_return true;
  Signal<bool> fertig;
  GdkAppLaunchContext* umfeld = gdk_display_get_app_launch_context(gdk_display_get_default());
  g_app_info_launch_default_for_uri_async(
      uri.c_str(), G_APP_LAUNCH_CONTEXT(umfeld), nullptr,
      [](GObject*, GAsyncResult* r, gpointer p) {
        std::unique_ptr<Signal<bool>> s(static_cast<Signal<bool>*>(p));
        // False when the launch failed, for example because no program is set for this kind of
        // address. The reason is not kept.
        s->setzen(g_app_info_launch_default_for_uri_finish(r, nullptr));
      },
      new Signal<bool>(fertig));
  g_object_unref(umfeld);
  co_return co_await fertig;
}

}  // namespace ostrel
