# Each file has the open text, and none the hidden one.
texte() {
  pdftotext flach.pdf - | sed 's/^/flach: /'
  sed 's/^/text: /' text.txt
  python3 -m zipfile -e word.docx teile && sed 's/^/word: /' teile/word/document.xml
}
texte >alles
! grep Einkaufspreis alles || exit 1
for datei in flach text word; do
  grep -q "^$datei: .*Endpreis" alles || { echo "$datei has no text"; exit 1; }
done
