// Documents that begin here: blank ones, and PDF files out of pictures and text.
#pragma once
#include "screens/oeffnen.h"

namespace ostrel {

Aufgabe<> leeresOeffnen(Aufrufer wer);
Aufgabe<> bilderOeffnen(Aufrufer wer);
Aufgabe<> textAlsPdfOeffnen(Aufrufer wer);  // from a file, the clipboard or a web page

}  // namespace ostrel
