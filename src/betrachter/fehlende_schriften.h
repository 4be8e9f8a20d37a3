// Says which script has no font on this computer: its text is invisible, and nobody would know.
#pragma once

namespace ostrel {

void fehlendeSchriftenZeigen();  // from now on, each script once

}  // namespace ostrel
