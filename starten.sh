#!/usr/bin/env bash
# Opens the editor, with the file that is named: installs what is missing, builds what has changed, starts.
set -euo pipefail
wurzel=$(cd "$(dirname "$0")" && pwd)
"$wurzel/werkzeuge/einrichten.sh"
(
  cd "$wurzel"
  [ -f build/build.ninja ] || cmake --preset plain >/dev/null
  if ! ninja -C build -n ostrel_pdf | grep -q "no work to do"; then
    echo "Building the editor. The first time this takes some minutes."
  fi
  # A terminal shows how far it is, in one line.
  NINJA_STATUS="%p (%f of %t) " ninja -C build $([ -t 1 ] || echo --quiet) ostrel_pdf
)
exec "$wurzel/build/ostrel_pdf" "$@"
