# The number is gone from the file, its neighbours are all there.
text=$(pdftotext -layout brief.pdf -)
echo "$text"
for wort in "Das Konto" "bei der Bank" "Hier klicken zum Lesen" "Name:" "weitere Zeile braucht." "Fusszeile"; do
  grep -q "$wort" <<<"$text" || { echo "\"$wort\" is missing" && exit 1; }
done
! grep -q 4711 <<<"$text" || exit 1
! qpdf --qdf --object-streams=disable brief.pdf - | grep -aq "(4711\|4711)"
