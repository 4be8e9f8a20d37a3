// What attached Word, Excel, PowerPoint and OpenDocument files say, for who looks for a name in them.
#pragma once
#include "data/export/anhangstext.h"

namespace ostrel {

// `ganz`: nothing else can stand there. Pictures, embedded files and how Excel shows its cells stay unread.
// Throws FormatFehler when it is no such file.
Anhangstext officetext(const Bytes& datei);

}  // namespace ostrel
