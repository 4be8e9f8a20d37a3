#!/usr/bin/env python3
"""wortprobe.py PROGRAM FOLDER TARGET N: changes N words in each PDF file of the folder (see wortprobe.cpp), each in a
copy of its own, and judges by what Poppler sees whether a change harmed its page. Passwords come from
FOLDER/kennwoerter.txt (file name, tab, password). The names of harmed copies are printed: look at them, too."""
import collections
import html
import json
import os
import re
import subprocess
import sys
import unicodedata
from concurrent.futures import ThreadPoolExecutor

Wort = collections.namedtuple('Wort', 'text links oben rechts unten')


def nur_seite(pdf, ziel, kennwort=''):
    """A copy without fields and comments: what they show is drawn anew when the file is saved, and is no text of the page."""
    befehl = ['qpdf', '--qdf', '--object-streams=disable', '--decrypt', f'--password={kennwort}', pdf, '-']
    inhalt = subprocess.run(befehl, capture_output=True, timeout=60).stdout
    if not inhalt:
        return pdf
    with open(ziel, 'wb') as datei:
        datei.write(inhalt.replace(b'/Annots ', b'/Ohne__ '))
    return ziel


def zusammen(alle):
    """Words without white between them are one: a font for some of their letters makes Poppler divide them."""
    aus = []
    for w in alle:
        v = aus[-1] if aus else None
        if v and abs(v.unten - w.unten) < 1 and abs(w.links - v.rechts) < .05 * (w.unten - w.oben):
            aus[-1] = Wort(v.text + w.text, v.links, min(v.oben, w.oben), w.rechts, max(v.unten, w.unten))
        else:
            aus.append(w)
    return aus


def worte(pdf, seite, kennwort=''):
    """The size of the page and its words."""
    befehl = ['pdftotext', '-q', '-bbox', '-f', str(seite), '-l', str(seite)]
    if kennwort:
        befehl += ['-upw', kennwort]
    aus = subprocess.run(befehl + [pdf, '-'], capture_output=True, timeout=60).stdout.decode('utf-8', 'replace')
    masse = re.search(r'<page width="([\d.]+)" height="([\d.]+)"', aus)
    muster = r'<word xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)">(.*?)</word>'
    gefunden = [Wort(html.unescape(m[4]), *map(float, m[:4])) for m in re.findall(muster, aus, re.S)]
    return (float(masse[1]), float(masse[2])) if masse else (0, 0), gefunden


def bild(pdf, seite, kennwort=''):
    """The page in grey, two pixels a point: width and bytes."""
    befehl = ['pdftoppm', '-q', '-gray', '-r', '144', '-f', str(seite), '-l', str(seite)]
    if kennwort:
        befehl += ['-upw', kennwort]
    aus = subprocess.run(befehl + [pdf], capture_output=True, timeout=60).stdout
    kopf = re.match(rb'P5\s+(\d+)\s+(\d+)\s+255\s', aus)
    return (int(kopf[1]), aus[kopf.end():]) if kopf else (0, b'')


def einfarbig(pixel, w):
    """Whether nothing is seen at this place of the page."""
    breite, daten = pixel
    von, bis = max(0, int(w.links * 2)), min(breite, int(w.rechts * 2) + 1)
    zeilen = [daten[y * breite + von:y * breite + bis] for y in range(max(0, int(w.oben * 2)), int(w.unten * 2) + 1)]
    inhalt = b''.join(zeilen)
    return bool(inhalt) and max(inhalt) - min(inhalt) < 40


def unsichtbar(alle, pixel):
    """How many words something was painted over."""
    return sum(einfarbig(pixel, w) for w in alle)


def zeichen(texte):
    """Hyphens come and go where lines end, and dots before page numbers; joined letters are told in two ways."""
    texte = (re.sub(r'\.{4,}', '', t) for t in texte)
    return collections.Counter(c for t in texte for c in unicodedata.normalize('NFKC', t) if c not in '-\x02\xad\u2010 \n\u00a0')


def ueberlappungen(alle, anteil=.25):
    def eng(w):
        h = (w.unten - w.oben) * .3
        return w.links + .5, w.oben + h, w.rechts - .5, w.unten - h
    anzahl, kaesten = 0, sorted((eng(w) for w in alle), key=lambda r: r[0])
    for i, a in enumerate(kaesten):
        for b in kaesten[i + 1:]:
            if b[0] >= a[2]:
                break
            x, y = min(a[2], b[2]) - max(a[0], b[0]), min(a[3], b[3]) - max(a[1], b[1])
            kleinere = min((a[2] - a[0]) * (a[3] - a[1]), (b[2] - b[0]) * (b[3] - b[1]))
            anzahl += x > 0 and y > 0 and x * y > anteil * kleinere
    return anzahl


def stueck(alle, w):
    """The words beside this one on its baseline without a wide gap, and the next one further right."""
    h = w.unten - w.oben
    reihe = sorted((v for v in alle if abs(v.unten - w.unten) < .35 * h), key=lambda v: v.links)
    von = bis = reihe.index(w)
    while von > 0 and reihe[von].links - reihe[von - 1].rechts < .7 * h:
        von -= 1
    while bis + 1 < len(reihe) and reihe[bis + 1].links - reihe[bis].rechts < .7 * h:
        bis += 1
    return reihe[von:bis + 1], reihe[bis + 1] if bis + 1 < len(reihe) else None


def harter_umbruch(alle, w, pixel):
    """The first word below, if the writer broke the line although it had room there."""
    h = w.unten - w.oben
    zeile, daneben = stueck(alle, w)
    links, rechts = zeile[0].links, zeile[-1].rechts
    unten = [v for v in alle if .6 * h < v.unten - w.unten < 2.2 * h and v.rechts > links - 2 and v.links < rechts]
    if not unten:
        return None
    y = min(v.unten for v in unten)
    naechste, _ = stueck(alle, min((v for v in unten if v.unten < y + .35 * h), key=lambda v: v.links))
    erstes = naechste[0]
    if abs(erstes.links - links) > 3:
        return None
    enden = [stueck(alle, v)[0][-1].rechts for v in alle if abs(v.links - links) < 1.5][:400]
    # An end that stands alone has run into its neighbour.
    rand = max([rechts, naechste[-1].rechts] + [e for e in enden if sum(abs(e - f) < 3 for f in enden) > 1])
    if daneben:
        rand = min(rand, daneben.links - h)
    breite = erstes.rechts - erstes.links
    verdeckt = not einfarbig(pixel, Wort('', rechts + 2, w.oben + .3 * h, rechts + breite, w.unten - .3 * h))
    return erstes if rand - rechts > breite + .5 * h + 4 and not verdeckt else None


def zusammengezogen(vor, nach, ziele, pixel):
    """Whether the line below, which began anew, now goes on in the changed one."""
    neu = next((w for w in nach if 'nachtrag' in w.text), None)
    if not neu:
        return False
    erstes = harter_umbruch(vor, min(ziele, key=lambda w: abs(w.oben - neu.oben) + .2 * abs(w.links - neu.links)), pixel)
    gleiche = [v for v in nach if erstes and v.text == erstes.text]
    if not gleiche:
        return False
    da = min(gleiche, key=lambda v: abs(v.links - erstes.links) + abs(v.oben - erstes.oben))
    return stueck(nach, da)[0][0] is not da and abs(da.links - erstes.links) > 3


def verschoben(vor, nach, alt):
    orte = collections.defaultdict(list)
    for w in nach:
        orte[w.text].append(w)
    def da(w, v):  # the height of a word is that of its font, which can lose letters
        hoch = w.unten - w.oben
        return (abs(v.links - w.links) < max(3, .4 * hoch) and
                abs(v.oben + v.unten - w.oben - w.unten) / 2 < max(1.5, .1 * hoch))
    return any(alt not in w.text and not any(da(w, v) for v in orte[w.text]) for w in vor)


def schaeden(probe, masse, vor, nach, bilder):
    breite, hoehe = masse
    vor, nach = zusammen(vor), zusammen(nach)
    ziele = [w for w in vor if probe['alt'] in w.text]
    if not ziele:
        return None
    aus = []
    soll, ist = zeichen(w.text for w in vor), zeichen(w.text for w in nach)
    if soll == ist and sorted(probe['alt']) != sorted(probe['neu']):
        return ['not written']
    soll.subtract(probe['alt'])
    soll.update(probe['neu'].replace(' ', ''))
    if (soll - ist) or (ist - soll):
        aus.append('text')
    if ueberlappungen(nach) > ueberlappungen(vor, .2) and not probe['ohnePlatz']:  # else people are told
        aus.append('text over text')
    if unsichtbar(nach, bilder[1]) > unsichtbar(vor, bilder[0]):
        aus.append('hidden')

    def draussen(alle):
        return sum(w.rechts > breite + 2 or w.links < -2 or w.unten - .3 * (w.unten - w.oben) > hoehe for w in alle)
    if draussen(nach) > draussen(vor):
        aus.append('outside')
    if ' ' in probe['neu']:
        if zusammengezogen(vor, nach, ziele, bilder[0]):
            aus.append('drawn together')
    elif sorted(probe['alt']) == sorted(probe['neu']) and verschoben(vor, nach, probe['alt']):
        aus.append('moved')
    return aus


def main():
    programm, ordner, ziel, anzahl = sys.argv[1:]
    os.makedirs(ziel, exist_ok=True)
    kennwoerter = {}
    if os.path.exists(f'{ordner}/kennwoerter.txt'):
        with open(f'{ordner}/kennwoerter.txt', encoding='utf-8') as datei:
            kennwoerter = dict(z.rstrip('\n').split('\t', 1) for z in datei if '\t' in z)

    def datei_proben(name):
        kennwort = kennwoerter.get(name, '')
        aus = subprocess.run([programm, f'{ordner}/{name}', kennwort, ziel, anzahl], stdout=subprocess.PIPE).stdout
        ergebnisse = []
        for zeile in aus.decode('utf-8', 'replace').splitlines():
            probe = json.loads(zeile)
            if 'kopie' not in probe:
                continue
            seite = probe['seite']
            alte, neue = (nur_seite(f'{ordner}/{name}', f'{ziel}/{name}.alt', kennwort),
                          nur_seite(probe['kopie'], f'{ziel}/{name}.neu'))
            masse, vor = worte(alte, seite, kennwort)
            was = schaeden(probe, masse, vor, worte(neue, seite)[1], (bild(alte, seite, kennwort), bild(neue, seite)))
            if was is not None:
                ergebnisse.append((probe, was))
        return ergebnisse
    namen = sorted(n for n in os.listdir(ordner) if n.endswith('.pdf'))
    with ThreadPoolExecutor(4) as helfer:
        alle = [e for liste in helfer.map(datei_proben, namen) for e in liste]
    arten = collections.Counter()
    for probe, was in alle:
        arten.update(was)
        if was:
            print(probe['kopie'], f"page {probe['seite']}", f"{probe['alt']} -> {probe['neu']}", ', '.join(was), *probe['hinweise'],
                  sep='\t')
    for art, n in arten.most_common():
        print(f'{n}\t{art}')
    print(sum(bool(was) for _, was in alle), 'of', len(alle), 'changes harm their page')


if __name__ == '__main__':
    main()
