#!/usr/bin/env bash
# speichern.sh BUILD: saves PDF files unedited and edited, and compares the copies as other programs see them. Takes the
# files of this folder, and those of the folder that OSTREL_PDFS names.
set -uo pipefail
cd "$(dirname "$0")"
bau=$(cd .. && realpath "$1")
ablage=$(mktemp -d)
trap 'rm -rf "$ablage"' EXIT
gut=0 schlecht=0
for ordner in dateien/speichern ${OSTREL_PDFS:+"$OSTREL_PDFS"}; do
  for art in "" umkehren ersteLoeschen rechteck; do
    if "$bau/pruefung/sammlung" "$ordner" --speichern "$ablage/kopien" $art >"$ablage/log" &&
       ../werkzeuge/vergleichen.py "$ordner" "$ablage/kopien" $art; then gut=$((gut + 1))
    else schlecht=$((schlecht + 1)); fi
    rm -rf "$ablage/kopien"
  done
done
echo "$gut passed, $schlecht failed"
[ $schlecht = 0 ]
