#!/usr/bin/env bash
# tests_laufen.sh FOLDER...: runs every test program of these build folders, each on a display and with a home of its
# own. Says first which tests failed and why, and closes with "N passed, N failed".
set -uo pipefail
cd "$(dirname "$0")/.."
ablage=$(mktemp -d)
trap 'rm -rf "$ablage"' EXIT

# GTK, fontconfig and their friends keep memory until the end of the process: no leaks of ours.
export ASAN_OPTIONS=detect_leaks=0:abort_on_error=0:print_legend=0 UBSAN_OPTIONS=print_stacktrace=1
ASAN_SYMBOLIZER_PATH=$(command -v llvm-symbolizer-19 llvm-symbolizer addr2line | head -n 1)  # it finds none by itself
export ASAN_SYMBOLIZER_PATH
export GTK_THEME=Adwaita NO_AT_BRIDGE=1 GDK_BACKEND=x11 LC_ALL=C.UTF-8 GSETTINGS_BACKEND=memory
unset DBUS_SESSION_BUS_ADDRESS

# The same fonts on every machine: texts are measured and compared.
cat >"$ablage/schriften.conf" <<'ENDE'
<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig><dir>/usr/share/fonts/truetype/dejavu</dir><cachedir prefix="xdg">fontconfig</cachedir>
<include ignore_missing="yes">/etc/fonts/conf.d</include></fontconfig>
ENDE
export FONTCONFIG_FILE=$ablage/schriften.conf

# NAME COMMAND...: runs it and leaves NAME.log, NAME.rc and NAME.dauer. Each process has its own file for what the
# sanitizers say: of many it is expected, as harmful pages end those that draw them. NAME.nr tells which one counts.
eines() {
  local name=$1 heim spur=log_path=$ablage/$1.spur anfang=$EPOCHSECONDS; shift
  heim=$(mktemp -d "$ablage/heim.XXXX")
  HOME=$heim TEST_TMPDIR=$heim XDG_DATA_HOME=$heim/data XDG_CONFIG_HOME=$heim/config XDG_CACHE_HOME=$heim/cache \
    XDG_RUNTIME_DIR=$heim ASAN_OPTIONS=$ASAN_OPTIONS:$spur UBSAN_OPTIONS=$UBSAN_OPTIONS:$spur \
    timeout 1500 xvfb-run -a -s "-screen 0 1280x1024x24" sh -c 'echo $$ >"$0"; exec "$@"' "$ablage/$name.nr" "$@" \
    >"$ablage/$name.log" 2>&1 </dev/null
  echo $? >"$ablage/$name.rc"
  echo $((EPOCHSECONDS - anfang)) >"$ablage/$name.dauer"
}

# LOG: what each failed test of a program said; a test without an end is the one that ended the program.
gescheitert() {
  awk '
    /^\[ RUN      \] / { test = $4; n = 0; next }
    /^\[       OK \] / || /^\[  SKIPPED \] / { test = ""; next }
    /^\[  FAILED  \] / && test != "" { zeigen("failed"); test = ""; next }
    test != "" { zeilen[++n] = $0 }
    function zeigen(was, i) {
      print "--- " test " " was
      for (i = 1; i <= n; ++i)
        if (i <= 40 || i > n - 20) print substr(zeilen[i], 1, 1000)
        else if (i == 41) print "[...]"
    }
    END { if (test != "") zeigen("did not end") }' "$1"
}

gut=0 schlecht=0
auswerten() {  # NAME: adds up what the program said of itself; one that crashed counts as a failure
  local log=$ablage/$1.log rc g s spur
  rc=$(cat "$ablage/$1.rc")
  g=$(sed -nE 's/^\[  PASSED  \] ([0-9]+) tests?\.$/\1/p; s/^([0-9]+) passed, [0-9]+ failed$/\1/p' "$log" | tail -n 1)
  s=$(sed -nE 's/^\[  FAILED  \] ([0-9]+) tests?, listed below:$/\1/p; s/^[0-9]+ passed, ([0-9]+) failed$/\1/p' "$log" | tail -n 1)
  g=${g:-0} s=${s:-0}
  if [ "$rc" != 0 ] && [ "$s" = 0 ]; then
    g=$(grep -c '\[       OK \]' "$log")
    s=$(gescheitert "$log" | grep -c '^--- ')
    [ "$s" = 0 ] && s=1
  fi
  if [ "$rc" = 0 ] && [ "$g" = 0 ] && [ "$s" = 0 ]; then g=1; fi
  gut=$((gut + g)) schlecht=$((schlecht + s))
  echo "$1: $g passed, $s failed (exit $rc, $(cat "$ablage/$1.dauer") s)" >>"$ablage/uebersicht"
  [ "$s" = 0 ] && return
  echo "=== $1: $s failed (exit $rc)"
  if grep -q '^\[ RUN ' "$log"; then gescheitert "$log"; else tail -n 60 "$log"; fi
  spur=$ablage/$1.spur.$(cat "$ablage/$1.nr")
  [ -f "$spur" ] && head -n 80 "$spur"
  echo
}

namen=()
for ordner in "$@"; do
  for programm in "$ordner"/pruefung/*_test; do
    [ -x "$programm" ] || continue
    name=$(basename "$ordner")-$(basename "$programm")
    namen+=("$name")
    while [ "$(jobs -rp | wc -l)" -ge 3 ]; do wait -n; done
    eines "$name" "$programm" &
  done
done
wait
if [ -d "$1/pruefung" ] && [ -d tests ]; then
  for pruefung in tests/*.sh; do
    [ -x "$pruefung" ] || continue
    name=$(basename "$pruefung" .sh)
    namen+=("$name")
    eines "$name" "$pruefung" "$1"
  done
fi
for name in "${namen[@]}"; do auswerten "$name"; done

cat "$ablage/uebersicht"
echo
echo "$gut passed, $schlecht failed"
[ $schlecht = 0 ]
