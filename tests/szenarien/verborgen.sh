# Each file has the open text, and none the hidden one.
texte() {
  pdftotext flach.pdf - | sed 's/^/flach: /'
  sed 's/^/text: /' text.txt
  unzip -p word.docx word/document.xml | sed 's/^/word: /'
}
texte >alles
! grep Einkaufspreis alles || exit 1
for datei in flach text word; do
  grep -q "^$datei: .*Endpreis" alles || { echo "$datei has no text"; exit 1; }
done
