#!/usr/bin/env bash
# sammlung.sh BUILD: opens every PDF of the folder that OSTREL_PDFS names; none may crash or hang. Passes without one.
[ -d "${OSTREL_PDFS:-}" ] || exit 0
exec "$1/pruefung/sammlung" "$OSTREL_PDFS"
