// The settings of the program: language, appearance, and how new comments look. Stored only by "Speichern".
#pragma once
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<> einstellungenZeigen();

}  // namespace ostrel
