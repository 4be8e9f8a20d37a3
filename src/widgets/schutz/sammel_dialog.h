// Transfers annotations to other PDF files: which files, which pages, and what became of it.
#pragma once
#include "data/dokument/sammel_unterschrift.h"

namespace ostrel {
Aufgabe<> sammelUnterschriftStarten(SammelVorlage vorlage);
}
