// Codes on a page that no person can read, but any telephone: QR, Data Matrix, PDF417 and Code 128, which hold names
// and accounts on certificates, prescriptions and invoices.
#pragma once
#include "data/bilder/bildpunkte.h"

namespace ostrel {

// Turned by quarters or not. Their modules must be two pixels wide. For background tasks.
bool zeigtCode(const Bildpunkte& seite);

}  // namespace ostrel
