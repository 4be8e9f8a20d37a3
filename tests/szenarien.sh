#!/usr/bin/env bash
# szenarien.sh BUILD [NAME...]: runs the scripts of tests/szenarien/, each in a folder of its own with these files:
# a.pdf (one page), b.pdf (two), c.pdf (three), text.pdf (three pages, two columns), gesperrt.pdf (password "geheim")
# nurlesen.pdf (text.pdf, from which nothing may be copied)
# brief.pdf (a paragraph, a line with a number, a link, a field behind its label)
# quer.pdf (a turned page whose text lies on its side, so that it is upright when shown: "Menge 12 Menge 30" …)
# formular.pdf (text fields "name", "ort" and "text" on the first page, "ende" on the second) kaputt.pdf and
# liste.txt (Markdown).
# akte.pdf (the name "Quastenberg" on the page, in a hidden field, a comment and a bookmark; "Loesung" on a hidden layer)
# With BILDER=folder they leave their pictures there. NAME.sh beside a script looks at the files that it has left.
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
brief_pdf() {  # a paragraph of three lines, and close below it what must go along when it grows
  local strom="BT /F 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T*"
  strom+=" (mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden.) Tj ET"
  strom+=" BT /F 12 Tf 60 446 Td (Das Konto 4711 bei der Bank) Tj ET BT /F 12 Tf 60 431 Td (Hier klicken zum Lesen) Tj ET"
  strom+=" BT /F 12 Tf 60 413 Td (Name:) Tj ET BT /F 12 Tf 60 120 Td (Fusszeile) Tj ET"
  cat <<ENDE
%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R]/DA(/Helv 0 Tf 0 g)/DR<</Font<</Helv 3 0 R>>>>>>>> endobj
2 0 obj <</Type/Pages/Count 1/Kids[5 0 R]>> endobj
3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>> endobj
4 0 obj <</Length ${#strom}>> stream
$strom
endstream endobj
5 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 450 610]/Contents 4 0 R/Resources<</Font<</F 3 0 R>>>>
/Annots[6 0 R 7 0 R 8 0 R]>> endobj
6 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/F 4/T(name)/Rect[110 409 260 425]/MK<</BC[0]>>>> endobj
7 0 obj <</Type/Annot/Subtype/Link/Rect[60 428 122 441]/Border[0 0 1]/A<</S/URI/URI(https://ostrel.example)>>>> endobj
8 0 obj <</Type/Annot/Subtype/Highlight/F 4/Rect[149 428 180 441]/QuadPoints[149 441 180 441 149 428 180 428]/C[1 1 0]>> endobj
trailer <</Root 1 0 R>>
ENDE
}
quer_pdf() {
  local strom="BT /F 20 Tf 0 1 -1 0 100 50 Tm (Menge 12 Menge 30) Tj 0 -30 Td (Menge 20,5 Menge 1) Tj ET"
  echo "%PDF-1.4"
  echo "1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj"
  echo "2 0 obj <</Type/Pages/Count 1/Kids[5 0 R]>> endobj"
  echo "3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj"
  echo "4 0 obj <</Length ${#strom}>> stream"
  printf '%s\nendstream endobj\n' "$strom"
  echo "5 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Rotate 90/Contents 4 0 R"
  echo "/Resources<</Font<</F 3 0 R>>>>>> endobj"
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
akte_pdf() {
  local strom="BT /F 14 Tf 30 250 Td (Frau Quastenberg wohnt hier) Tj ET /OC /L BDC BT /F 14 Tf 30 220 Td (Loesung) Tj ET EMC"
  strom+=" BT /F 14 Tf 30 190 Td (Nachbar Fritz) Tj ET"
  cat <<ENDE
%PDF-1.5
1 0 obj <</Type/Catalog/Pages 2 0 R/Outlines 9 0 R/AcroForm<</Fields[7 0 R]/DA(/Helv 0 Tf 0 g)/DR<</Font<</Helv 3 0 R>>>>>>
/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]/Order[6 0 R]>>>>>> endobj
2 0 obj <</Type/Pages/Count 1/Kids[4 0 R]>> endobj
3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
4 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 5 0 R/Annots[7 0 R 8 0 R 11 0 R]
/Resources<</Font<</F 3 0 R>>/Properties<</L 6 0 R>>>>>> endobj
5 0 obj <</Length ${#strom}>> stream
$strom
endstream endobj
6 0 obj <</Type/OCG/Name(Loesungen)>> endobj
7 0 obj <</Type/Annot/Subtype/Widget/FT/Tx/F 2/T(kopie)/V(Quastenberg)/Rect[30 60 200 80]>> endobj
8 0 obj <</Type/Annot/Subtype/Text/F 4/Contents(Frau Quastenberg anrufen)/Rect[250 100 270 120]>> endobj
9 0 obj <</Type/Outlines/First 10 0 R/Last 10 0 R/Count 1>> endobj
10 0 obj <</Title(Akte Quastenberg)/Parent 9 0 R/Dest[4 0 R/Fit]>> endobj
11 0 obj <</Type/Annot/Subtype/Text/F 4/Contents(Frist notieren)/Rect[250 40 270 60]>> endobj
trailer <</Root 1 0 R>>
ENDE
}
marken_pdf() {  # another program has marked a name for redaction, with a black bar
  local strom="BT /F 14 Tf 30 250 Td (Frau Quastenberg wohnt hier) Tj ET"
  cat <<ENDE
%PDF-1.5
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Count 1/Kids[4 0 R]>> endobj
3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
4 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 5 0 R/Annots[6 0 R]/Resources<</Font<</F 3 0 R>>>>>> endobj
5 0 obj <</Length ${#strom}>> stream
$strom
endstream endobj
6 0 obj <</Type/Annot/Subtype/Redact/F 4/Rect[67 246 150 263]/AP<</N 7 0 R>>>> endobj
7 0 obj <</Type/XObject/Subtype/Form/BBox[0 0 83 17]/Length 14>> stream
0 0 83 17 re f
endstream endobj
trailer <</Root 1 0 R>>
ENDE
}
schwarz_pdf() {  # a name on black ground
  local strom="61 246 90 17 re f BT /F 14 Tf 30 250 Td (Frau Quastenberg wohnt hier) Tj ET"
  cat <<ENDE
%PDF-1.5
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Count 1/Kids[4 0 R]>> endobj
3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
4 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 5 0 R/Resources<</Font<</F 3 0 R>>>>>> endobj
5 0 obj <</Length ${#strom}>> stream
$strom
endstream endobj
trailer <</Root 1 0 R>>
ENDE
}
mkdir "$ablage/dateien"
(
  cd "$ablage/dateien" || exit 1
  leeres_pdf 1 >a.pdf
  leeres_pdf 2 >b.pdf
  leeres_pdf 3 >c.pdf
  text_pdf >text.pdf
  quer_pdf >quer.pdf
  formular_pdf >formular.pdf
  brief_pdf >brief.pdf
  akte_pdf >akte.pdf
  marken_pdf >marken.pdf
  schwarz_pdf >schwarz.pdf
  echo "kein PDF" >kaputt.pdf
  printf "# Einkauf\n\n- Äpfel\n- **viel** Brot\n" >liste.txt
  qpdf --warning-exit-0 --encrypt geheim eigner 256 -- a.pdf gesperrt.pdf 2>/dev/null
  qpdf --warning-exit-0 --encrypt "" eigner 256 --extract=n -- text.pdf nurlesen.pdf 2>/dev/null
)

gut=0 schlecht=0
for szenario in "$wurzel"/tests/szenarien/*.txt; do
  name=$(basename "$szenario" .txt)
  if [ $# -gt 0 ] && [[ " $* " != *" $name "* ]]; then continue; fi
  cp -r "$ablage/dateien" "$ablage/$name"
  mkdir -p "$ablage/$name/heim/ostrel"
  echo '{"sprache":"de"}' >"$ablage/$name/heim/ostrel/einstellungen.json"
  if (cd "$ablage/$name" && XDG_DATA_HOME=$PWD/heim timeout 300 "$programm" "$szenario" ${BILDER:+--bilder "$BILDER/$name"} >ausgabe 2>&1 &&
    { [ ! -f "$wurzel/tests/szenarien/$name.sh" ] || bash "$wurzel/tests/szenarien/$name.sh" >>ausgabe 2>&1; }); then
    gut=$((gut + 1))
  else
    schlecht=$((schlecht + 1))
    tail -n 40 "$ablage/$name/ausgabe"
  fi
done
echo "$gut passed, $schlecht failed"
[ $schlecht = 0 ]
