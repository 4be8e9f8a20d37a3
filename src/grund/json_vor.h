// The name of the JSON type alone: for headers that only mention it, since the whole of it is slow to compile.
#pragma once
#include <nlohmann/json_fwd.hpp>

namespace ostrel {

using Json = nlohmann::ordered_json;

}  // namespace ostrel
