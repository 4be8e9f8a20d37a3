text=$(pdftotext text.pdf -)
echo "$text"
grep -q Titelwort <<<"$text" && grep -q Fusswort <<<"$text"
