// The style sheet of all surfaces and controls, without the colours: thema.cpp puts their definitions in front.
#pragma once

namespace ostrel {
extern const char* const themaStil;
}
