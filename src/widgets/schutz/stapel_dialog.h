// Batch processing, from the choice of the files to the report.
#pragma once
#include "grund/aufgabe.h"

namespace ostrel {
Aufgabe<> stapelStarten();
}
