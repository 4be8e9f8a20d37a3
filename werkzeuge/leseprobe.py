#!/usr/bin/env python3
"""leseprobe.py PROGRAM FOLDER… [--pdfium | --ziehen | --schwaerzen]: words that both Poppler and MuPDF read on a page of a PDF file and that
the search misses. Annotations do not count. --pdfium: the same for the engine's own reading. --ziehen: three words in a
row are selected with the mouse, from the first letter to the last; what else comes along or is missing is told.
--schwaerzen: a word of each file is redacted; it must be gone, and all others still there.
Needs poppler-utils, poppler-data and mupdf-tools."""
import collections
import html
import os
import re
import subprocess
import sys
import tempfile
import unicodedata
from concurrent.futures import ThreadPoolExecutor

OHNE_ANMERKUNGEN = r"""
var d = new Document(scriptArgs[0]);
for (var i = 0; i < d.countPages(); ++i) d.findPage(i).delete('Annots');
d.save(scriptArgs[1], '');
d = new Document(scriptArgs[1]);
for (var i = 0; i < d.countPages(); ++i) {
  var t = '';
  d.loadPage(i).toDisplayList(false).toStructuredText("preserve-whitespace").walk({
    onChar: function (c) { t += c; }, endLine: function () { t += '\n'; }, endTextBlock: function () { t += '\n'; }});
  print(t + '\f');
}
"""


def lauf(*befehl, eingabe=None):
    try:
        aus = subprocess.run(befehl, capture_output=True, timeout=100, input=eingabe)
    except subprocess.TimeoutExpired:
        return ''
    return aus.stdout.decode('utf-8', 'replace')


def gleich(text):
    """Marks and signs that stand for one another are the same."""
    text = unicodedata.normalize('NFKC', text).casefold()
    return re.sub('[\x02\xad\u2010\u2011-]', '-', text.replace('\u0131', 'i'))


def worte(text):
    return {w for w in re.findall(r'[^\W\d_]{3,}', gleich(text))}


def suchen(programm, datei, schalter):
    with tempfile.NamedTemporaryFile(suffix='.pdf') as ohne:
        return vergleichen(programm, datei, schalter, ohne.name)


def vergleichen(programm, datei, schalter, ohne):
    mit = lauf('mutool', 'run', SKRIPT, datei, ohne).split('\f')
    unser = lauf(programm, datei, *schalter).split('\f')
    gesamt, fehlend = 0, []
    for nummer, seite in enumerate(unser[:-1]):
        andere = lauf('pdftotext', '-q', '-f', str(nummer + 1), '-l', str(nummer + 1), ohne, '-')
        beide = worte(andere) & worte(mit[nummer] if nummer < len(mit) else '')
        gesamt += len(beide)
        hier = gleich(seite)
        fehlend += [(nummer + 1, w) for w in sorted(beide) if w not in hier]
    return gesamt, fehlend


def ziehen(programm, datei, _):
    with tempfile.NamedTemporaryFile(suffix='.pdf') as ohne:
        lauf('mutool', 'run', SKRIPT, datei, ohne.name)
        return ziehenAuf(programm, ohne.name)


def ziehenAuf(programm, datei):
    seiten = lauf('pdftotext', '-q', '-cropbox', '-bbox-layout', datei, '-').split('<page ')[1:]
    auftraege, soll = [], []
    for nummer, seite in enumerate(seiten):
        for zeile in re.findall(r'<line .*?</line>', seite, re.S):
            w = [(html.unescape(m[4]), *map(float, m[:4])) for m in re.findall(
                r'<word xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)">(.*?)</word>', zeile)]
            hoch = len(w) > 2 and abs(w[2][2] - w[0][2]) > abs(w[2][1] - w[0][1])
            for i in range(0, len(w) - 2, 3):
                a, c = w[i], w[i + 2]
                if a[3] - a[1] > 3 * (a[4] - a[2]) * max(1, len(a[0])) or len(a[0]) < 2 or len(c[0]) < 2:
                    continue
                if hoch:  # runs up or down the page: the next word tells which
                    hinauf = c[2] < a[2]
                    x = (a[1] + a[3]) / 2
                    punkte = (x, a[4] - .4, x, c[2] + .4) if hinauf else (x, a[2] + .4, x, c[4] - .4)
                else:
                    rueck = c[1] < a[1]
                    punkte = (a[3] - .4 if rueck else a[1] + .4, (a[2] + a[4]) / 2,
                              c[1] + .4 if rueck else c[3] - .4, (c[2] + c[4]) / 2)
                auftraege.append(f'{nummer + 1} ' + ' '.join(map(str, punkte)))
                soll.append((nummer + 1, ' '.join(x[0] for x in w[i:i + 3])))
    ist = lauf(programm, datei, '--ziehen', eingabe='\n'.join(auftraege).encode()).split('\n')[:-1]
    def eng(t):  # Poppler tells letters that read from the right as they stand from the left
        t = re.sub(r'[\s|]', '', gleich(t))
        return sorted(t) if re.search('[\u0590-\u08ff]', t) else t
    return len(soll), [(s, f'{w} -> {i}') for (s, w), i in zip(soll, ist) if eng(w) != eng(i)]


def schwaerzen(programm, datei, _):
    def zaehlen(pdf):
        return collections.Counter(re.findall(r'\w+', gleich(lauf('pdftotext', '-q', pdf, '-'))))
    with tempfile.TemporaryDirectory() as ordner:
        ohne, danach = os.path.join(ordner, 'ohne.pdf'), os.path.join(ordner, 'danach.pdf')
        lauf('mutool', 'run', SKRIPT, datei, ohne)
        if not os.path.exists(ohne):
            return 0, []
        vorher = zaehlen(ohne)
        lange = sorted(w for w in vorher if len(w) > 4 and w.isalpha())
        if not lange:
            return 0, []
        wort = lange[len(lange) // 2]
        lauf(programm, ohne, '--schwaerzen', wort, danach)
        if not os.path.exists(danach):
            return 1, [(0, f'{wort}: not saved')]
        nachher = zaehlen(danach)
        uebrig = [w for w in nachher if wort in w]
        fehlt = [w for w, n in (vorher - nachher).items() if wort not in w]
        return 1, [(0, f'{wort}: left {uebrig} lost {fehlt}')] if uebrig or fehlt else []


def alle(ordner):
    for o in ordner:
        if os.path.isfile(o):
            yield o
        for wurzel, _, namen in os.walk(o):
            yield from (os.path.join(wurzel, n) for n in sorted(namen) if n.endswith('.pdf'))


programm, *rest = sys.argv[1:]
ordner = [r for r in rest if not r.startswith('--')]
schalter = [r for r in rest if r == '--pdfium']
was = ziehen if '--ziehen' in rest else schwaerzen if '--schwaerzen' in rest else suchen
with tempfile.NamedTemporaryFile('w', suffix='.js') as skript:
    skript.write(OHNE_ANMERKUNGEN)
    skript.flush()
    SKRIPT = skript.name
    dateien = list(alle(ordner))
    with ThreadPoolExecutor(6) as pool:
        ergebnisse = list(pool.map(lambda d: was(programm, d, schalter), dateien))
for datei, (_, fehlend) in zip(dateien, ergebnisse):
    if fehlend:
        print(datei, *(f'{s}:{w}' for s, w in fehlend[:40]), sep='\t')
print(sum(len(f) for _, f in ergebnisse), 'of', sum(n for n, _ in ergebnisse), 'in', len(dateien), 'files')
