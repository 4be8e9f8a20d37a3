python3 -m zipfile -e balken.docx teile || exit 1
for datei in balken.txt teile/word/document.xml; do
  grep -q "Hier klicken" $datei || { echo "$datei has no text"; exit 1; }
  ! grep 4711 $datei || exit 1
done
