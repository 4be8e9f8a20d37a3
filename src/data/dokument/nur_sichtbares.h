// For pages that become part of others: nothing would hide there what was cut off them, and every reader finds its
// text.
#pragma once
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

Aufgabe<Bytes> nurSichtbares(Bytes pdf);

}  // namespace ostrel
