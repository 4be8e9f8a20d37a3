#!/usr/bin/env bash
# All six translations are complete.
exec "$(dirname "$0")/../werkzeuge/texte.py" pruefen
