// What must be settled before the document's pages leave it in any other way than to the screen.
#pragma once
#include <functional>

#include "data/dokument/stumme_kommentare.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

// What is being typed anywhere becomes part of the document. Buttons leave the focus in a text field.
Aufgabe<> eingabenUebernehmen(EditorPtr e);
// The same for what only reads the document, as a save: the field stays open, with its cursor.
Aufgabe<> eingabenFesthalten(EditorPtr e);

// What a question calls the output that it holds up.
enum class Ausgabeart { speichern, exportieren, senden, drucken };

// Every output but saving begins with this one: what is being typed is taken over, areas marked for redaction are
// settled. False: it was given up.
Aufgabe<bool> darfAusgeben(EditorPtr e, Ausgabeart art);
// For content that leaves the PDF format: the document's permissions come first. `fragtNachSchutz`: before what was
// protected goes out without a password.
Aufgabe<bool> darfExportieren(EditorPtr e, bool mitBildern, bool fragtNachSchutz = true);
// Before something that was protected becomes part of this document, which anybody may open. `datei`: where it is from.
Aufgabe<bool> darfHerein(EditorPtr e, std::string datei);
// The clean-up, set by its commands: true when it was done.
inline std::function<Aufgabe<bool>(EditorPtr)> bereinigenLassen;
// Where pages that go elsewhere still tell what was redacted, set by the same: a sentence, empty for nowhere.
inline std::function<Aufgabe<std::string>(EditorPtr, SeitenWahl)> geschwaerztesGehtMit;
// Marked areas are never written to a file: what lies below them would still be there.
Aufgabe<bool> schwaerzungenKlaeren(EditorPtr e, Ausgabeart art);
// What has to vanish from a signed file takes the signatures with it.
Aufgabe<bool> signaturenKlaeren(EditorPtr e, Ausgabeart art);
int vorgemerkteSchwaerzungen(const EditorKontext& e);
// Copying asks nothing, but says when words go along that are marked for redaction.
void vorgemerktesKopiert(EditorKontext& e, const std::vector<PdfPageTextRange>& kopiert);

// Drafts have notes for colleagues. Whoever sends one to be reviewed, or takes pages out of it, wants them in it: they
// are told, and no warning. Goes on in a message; `anzahl` as `stummeZahl` says.
std::string mitKommentaren(int anzahl);

// Says where a copy is whose comments are fixed on its pages (none: on all), and what it has lost by that.
Aufgabe<> flacheKopieMelden(EditorPtr e, std::string pfad, Sichtwahl sicht, std::optional<std::set<int>> seiten,
                            std::vector<std::string> hinweise);

}  // namespace ostrel
