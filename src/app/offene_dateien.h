// The files of open documents. Whoever needs one asks its tab, not the disk: the window may show more than was saved,
// and another program may have put something else there. Nobody but the tab replaces, moves or deletes its file.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "app/arbeitsbereich.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

using Dokument = std::shared_ptr<PdfBearbeitung>;

Aufgabe<Tab> offenerTab(std::string pfad,
                        int geduldMs = 5000);  // the one that shows this file, by whatever name; none: nobody does

Aufgabe<Bytes> gespeicherteDatei(Dokument d);  // as it was last saved; with what is unsaved when that is on no disk
Aufgabe<Bytes> jetzigeDatei(Dokument d);       // as the window shows it

// Renames or moves the file: `bewegen` answers its new path. What another program had changed still counts as changed.
Aufgabe<> dateiBewegen(Tab tab, std::function<Aufgabe<std::string>()> bewegen);

// Whether a new file may take this place; the user is told when not. `eigenes`: the document that may replace its own.
Aufgabe<bool> darfErsetztWerden(std::string pfad, Dokument eigenes = {});

}  // namespace ostrel
