#!/usr/bin/env bash
# szenarien.sh BUILD [NAME...]: runs the scripts of tests/szenarien/, each in a folder of its own with these files:
# a.pdf (one page), b.pdf (two), c.pdf (three), text.pdf (three pages, two columns), gesperrt.pdf (password "geheim")
# formular.pdf (text fields "name", "ort" and "text" on the first page, "ende" on the second) kaputt.pdf and
# liste.txt (Markdown).
# With BILDER=folder they leave their pictures there.
set -uo pipefail
wurzel=$(cd "$(dirname "$0")/.." && pwd)
programm=$(realpath "${1:-$wurzel/build}")/pruefung/szenario
shift
ablage=$(mktemp -d)
trap 'rm -rf "$ablage"' EXIT

leeres_pdf() {  # PAGES
  local i kinder=
  echo "%PDF-1.4"
  echo "1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj"
  for ((i = 3; i < 3 + $1; i++)); do
    echo "$i 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]>> endobj"
    kinder+="$i 0 R "
  done
  echo "2 0 obj <</Type/Pages/Count $1/Kids[$kinder]>> endobj"
  echo "trailer <</Root 1 0 R>>"
}
text_pdf() {  # three pages with a title and two columns of lines such as "Seite 2 links 5"
  local i z strom kinder=
  echo "%PDF-1.4"
  echo "1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj"
  echo "3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj"
  for i in 1 2 3; do
    strom="BT /F 18 Tf 40 360 Td (Abschnitt $i) Tj ET BT /F 10 Tf 14 TL 40 330 Td"
    for z in {1..20}; do strom+=" (Seite $i links $z) Tj T*"; done
    strom+=" ET BT /F 10 Tf 14 TL 170 330 Td"
    for z in {1..20}; do strom+=" (Seite $i rechts $z) Tj T*"; done
    strom+=" ET"
    echo "$((2 + 2 * i)) 0 obj <</Length ${#strom}>> stream"
    printf '%s\nendstream endobj\n' "$strom"
    echo "$((3 + 2 * i)) 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Contents $((2 + 2 * i)) 0 R"
    echo "/Resources<</Font<</F 3 0 R>>>>>> endobj"
    kinder+="$((3 + 2 * i)) 0 R "
  done
  echo "2 0 obj <</Type/Pages/Count 3/Kids[$kinder]>> endobj"
  echo "trailer <</Root 1 0 R>>"
}
formular_pdf() {
  local name rechteck zusatz nr=6
  echo "%PDF-1.4"
  echo "1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R 7 0 R 8 0 R 9 0 R]/DA(/Helv 0 Tf 0 g)"
  echo "/DR<</Font<</Helv 3 0 R>>>>>>>> endobj"
  echo "2 0 obj <</Type/Pages/Count 2/Kids[4 0 R 5 0 R]>> endobj"
  echo "3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj"
  echo "4 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Annots[6 0 R 7 0 R 8 0 R]>> endobj"
  echo "5 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Annots[9 0 R]>> endobj"
  while read -r name rechteck zusatz; do
    echo "$nr 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/F 4/T($name)/Rect[${rechteck//,/ }]/MK<</BC[0]>>$zusatz>> endobj"
    nr=$((nr + 1))
  done <<ENDE
name 40,340,200,360
ort 40,300,200,320
text 40,200,200,280 /Ff 4096
ende 40,340,200,360
ENDE
  echo "trailer <</Root 1 0 R>>"
}
mkdir "$ablage/dateien"
(
  cd "$ablage/dateien" || exit 1
  leeres_pdf 1 >a.pdf
  leeres_pdf 2 >b.pdf
  leeres_pdf 3 >c.pdf
  text_pdf >text.pdf
  formular_pdf >formular.pdf
  echo "kein PDF" >kaputt.pdf
  printf "# Einkauf\n\n- Äpfel\n- **viel** Brot\n" >liste.txt
  qpdf --warning-exit-0 --encrypt geheim eigner 256 -- a.pdf gesperrt.pdf 2>/dev/null
)

gut=0 schlecht=0
for szenario in "$wurzel"/tests/szenarien/*.txt; do
  name=$(basename "$szenario" .txt)
  if [ $# -gt 0 ] && [[ " $* " != *" $name "* ]]; then continue; fi
  cp -r "$ablage/dateien" "$ablage/$name"
  mkdir -p "$ablage/$name/heim/ostrel"
  echo '{"sprache":"de"}' >"$ablage/$name/heim/ostrel/einstellungen.json"
  if (cd "$ablage/$name" && XDG_DATA_HOME=$PWD/heim timeout 300 "$programm" "$szenario" ${BILDER:+--bilder "$BILDER/$name"} >ausgabe 2>&1); then
    gut=$((gut + 1))
  else
    schlecht=$((schlecht + 1))
    tail -n 40 "$ablage/$name/ausgabe"
  fi
done
echo "$gut passed, $schlecht failed"
[ $schlecht = 0 ]
