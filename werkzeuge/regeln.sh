#!/usr/bin/env bash
# regeln.sh BUILD: the checks of .clang-tidy over all sources but the tests. It costs as much processor time as building
# them, so it is run by hand (package clang-tidy-19).
cd "$(dirname "$0")/.." || exit 1
python3 - "$1" <<'ENDE' | xargs -0 -P "$(nproc)" -n 4 clang-tidy-19 -p "$1" --quiet 2>/dev/null
import json, re, sys
dateien = {b["file"] for b in json.load(open(sys.argv[1] + "/compile_commands.json"))}
print(*sorted(d for d in dateien if "/src/" in d and not re.search(r"_(test|tempo|fuzz|tafel)\.cpp$", d)), sep="\0", end="")
ENDE
