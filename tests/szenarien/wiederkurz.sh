# Below the paragraph all stands where it stood, with what lies on it.
woerter=$(pdftotext -bbox brief.pdf -)
lage=$(qpdf --json --json-key=qpdf brief.pdf | python3 -c '
import json, sys
for o in json.load(sys.stdin)["qpdf"][1].values():
    w = o.get("value")
    if isinstance(w, dict) and w.get("/Subtype") in ("/Widget", "/Link", "/Highlight"):
        print(w["/Subtype"], *(round(x) for x in w["/Rect"]))')
echo "$woerter$lage"
for ort in 'yMin="155.*Konto' 'yMin="170.*klicken' 'yMin="188.*Name:'; do grep -q "$ort" <<<"$woerter" || exit 1; done
for ort in "/Widget 110 409 260 425" "/Link 60 428 122 441" "/Highlight 149 428 180 441"; do
  grep -q "$ort" <<<"$lage" || exit 1
done
