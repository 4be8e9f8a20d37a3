#!/usr/bin/env bash
# Opens the editor, with the files that are named: installs what is missing, builds what has changed, starts.
set -euo pipefail
wurzel=$(cd "$(dirname "$0")" && pwd)
"$wurzel/werkzeuge/einrichten.sh"
(
  cd "$wurzel"
  [ -f build/build.ninja ] || cmake --preset plain >/dev/null
  ninja -C build --quiet ostrel_pdf
)
exec "$wurzel/build/ostrel_pdf" "$@"
