// The same for the rooms of the editor: all of them include its context.
#pragma once
#include "vorab/grund.h"

#include "widgets/kern/editor_kontext.h"
