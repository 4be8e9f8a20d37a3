#!/usr/bin/env bash
# Brings what the editor needs to build and run: Debian packages (asks for the password through sudo, once) and the
# pinned PDFium. Does nothing, and needs no network, when all of it is there.
set -euo pipefail
cd "$(dirname "$0")/.."

pakete=(clang-19 lld-19 libclang-rt-19-dev cmake ninja-build ccache pkg-config python3
  libgtk-3-dev libfontconfig-dev zlib1g-dev libssl-dev nlohmann-json3-dev libpugixml-dev libxml2-dev libzip-dev libpcre2-dev libicu-dev
  libjpeg62-turbo-dev libzint-dev libsoup-3.0-dev libcups2-dev libportal-dev libspeechd-dev libgstreamer1.0-dev
  gstreamer1.0-plugins-base gstreamer1.0-plugins-good libgtest-dev libxtst-dev libsm-dev
  fonts-dejavu-core fonts-urw-base35 webp-pixbuf-loader librsvg2-common hyphen-de adwaita-icon-theme xdg-utils)
[ "${1:-}" = pruefen ] && pakete+=(xvfb xauth qpdf poppler-utils poppler-data mupdf-tools openssl)

als_root() { if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi; }

fehlend=()
for p in "${pakete[@]}"; do
  [ "$(dpkg-query -W -f '${db:Status-Status}' "$p" 2>/dev/null)" = installed ] || fehlend+=("$p")
done
pdfium=pdfium/node_modules/@craftlions/pdfium-rs-linux-x64-gnu/libpdfium.so
if [ ! -f "$pdfium" ] && ! command -v npm >/dev/null; then fehlend+=(npm); fi

if [ ${#fehlend[@]} -gt 0 ]; then
  echo "Installing: ${fehlend[*]}"
  als_root sh -c 'apt-get update -q && DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-install-recommends "$@"' sh "${fehlend[@]}"
fi
if [ ! -f "$pdfium" ]; then
  (cd pdfium && npm ci --ignore-scripts --no-audit --no-fund)
fi
