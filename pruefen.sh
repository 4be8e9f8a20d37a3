#!/usr/bin/env bash
# Builds everything twice, plain and with sanitizers, runs every test and closes with "N passed, N failed".
set -uo pipefail
cd "$(dirname "$0")"
werkzeuge/einrichten.sh pruefen || exit 1

for art in plain san; do
  ordner=build; [ $art = san ] && ordner=build-san
  [ -f $ordner/build.ninja ] || cmake --preset $art || exit 1
  ninja -C $ordner || exit 1
done
exec werkzeuge/tests_laufen.sh build build-san
