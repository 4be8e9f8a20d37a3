// The same for tests.
#pragma once
#include "vorab/grund.h"

#include <gtest/gtest.h>
