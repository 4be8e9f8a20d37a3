#!/usr/bin/env python3
"""rueckprobe.py PROGRAM TARGET [SEEDS [KIND | WRITER…]]: whether a page looks as at first once its old words are back.
Changes five texts on each page of aufbauprobe.py, one after the other, then brings their old words back in another
order. The document is saved and opened again after each change. Prints what stands elsewhere then ("drifted"), and
texts that no longer open as one ("stuck")."""
import collections
import itertools
import json
import os
import random
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor

from aufbauprobe import ARTEN, SCHREIBER, Blatt, Seite, Text, Worte, aenderungen


def runde(programm, pdf, ziel, texte, zufall):
    erstes = blatt = Blatt(pdf)
    da = [t for t in texte if erstes.eigene(t)]
    hin = []
    for t in zufall.sample(da, min(len(da), 5)):
        _, alt, neu = zufall.choice([a for a in aenderungen(t, erstes.eigene(t)) if a[1] != a[2]])
        hin.append((t.text, neu.join(t.text.rsplit(alt, 1))))
    davor = ''
    with subprocess.Popen([programm, pdf, '', ziel, '-'], stdin=subprocess.PIPE, stdout=subprocess.PIPE) as lauf:
        for alt, neu in hin + [(neu, alt) for alt, neu in zufall.sample(hin, len(hin))]:
            orte = blatt.eigene(Text(alt, [], None))
            if not orte:
                return 'stuck', alt, blatt.pdf
            w = zufall.choice(orte)
            ort = f'{davor}1 {(w.links + w.rechts) / 2:.1f} {blatt.hoehe - (w.oben + w.unten) / 2:.1f}'
            lauf.stdin.write(f'{ort}\t{alt}\t{neu}\n'.encode())
            lauf.stdin.flush()
            probe = json.loads(lauf.stdout.readline().decode('utf-8', 'replace') or '{}')
            if 'kopie' not in probe:
                return 'stuck', f'{alt}: {probe.get("text", "")}', blatt.pdf
            davor, blatt = '+', Blatt(probe['kopie'])
        lauf.stdin.close()
    weg = [f'{w.text} {n.links - w.links:.0f} {n.oben - w.oben:.0f}' for w in erstes.orte.values()
           for n in [blatt.orte.get(w.text)] if n and (abs(n.links - w.links) > 1 or abs(n.oben - w.oben) > .7)]
    return ('drifted', f'{len(weg)} words: {weg[0]}', blatt.pdf) if weg else ('back', '', '')


def main():
    programm, ziel, *rest = sys.argv[1:]
    saaten = [int(s) for s in rest.pop(0).split('-')] if rest and rest[0][0].isdigit() else [1]
    os.makedirs(ziel, exist_ok=True)
    blaetter = []
    for saat, art, schreiber in itertools.product(range(saaten[0], saaten[-1] + 1), ARTEN, SCHREIBER):
        if schreiber == 'Office' or (rest and art not in rest and schreiber not in rest):
            continue
        zufall = random.Random(f'{saat} {art} {schreiber}')
        Seite.boden = zufall.choice([90, 60])
        pdf = f'{ziel}/{art}_{schreiber}_{saat}.pdf'.replace(',', '').replace(' ', '_')
        blaetter.append((art, schreiber, pdf, SCHREIBER[schreiber](ARTEN[art](Worte(zufall)), pdf), zufall))
    with ThreadPoolExecutor(6) as helfer:
        ergebnisse = list(helfer.map(lambda b: runde(programm, b[2], ziel, b[3], b[4]), blaetter))
    raten = collections.defaultdict(collections.Counter)
    for (art, schreiber, *_), (was, wer, pdf) in zip(blaetter, ergebnisse):
        raten[art][was] += 1
        raten['all'][was] += 1
        if was != 'back':
            print(art, schreiber, was, wer, pdf, sep='\t')
    for art, z in raten.items():
        print(f'{art:22}', *(f'{was} {z[was]:3}' for was in ('back', 'drifted', 'stuck')))


if __name__ == '__main__':
    main()
