#!/usr/bin/env python3
"""tippprobe.py BUILD [SEED [STEPS]]: a typist by chance. Types words in the real window as typed lines, into form fields,
lines of the page, notes, the search bar and dialogs, in two documents, and does other things in the middle of them; then
tells which words of the saved files are not where they were typed. Ends with 0 when all are. With BILDER=folder it leaves
a picture there for each step. Needs qpdf, poppler and xvfb."""
import json
import os
import random
import re
import shutil
import subprocess
import sys
import tempfile

DATEIEN, SEITEN = ['eins.pdf', 'zwei.pdf'], 3
ZEILEN, FELDER, NOTIZEN = 5, 4, 2  # on each page, from above; below them is room for typed lines
FREI = [(x, y) for y in range(330, 40, -36) for x in (75, 320)]


def zeilenhoehe(nr):
    return 780 - 36 * nr


def feldrahmen(nr):
    return 60, 560 - 40 * nr, 480, 584 - 40 * nr


def markiertes(nr):
    return 60 + 260 * nr, 388


def blatt():
    """Pages with the lines "Zeile 1 steht", text fields, and words to mark."""
    objekte = {1: None, 2: None, 3: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>'}
    kinder, felder = [], []

    def neu(inhalt):
        objekte[len(objekte) + 1] = inhalt
        return f'{len(objekte)} 0 R'
    for seite in range(SEITEN):
        strom = ''.join(f'BT /F 12 Tf 60 {zeilenhoehe(z)} Td (Zeile {z} steht) Tj ET ' for z in range(ZEILEN))
        strom += ''.join(f'BT /F 12 Tf {markiertes(n)[0]} 384 Td (Markiertes {n}) Tj ET ' for n in range(NOTIZEN))
        auf = []
        for nr in range(FELDER):
            rahmen = ' '.join(map(str, feldrahmen(nr)))
            mehr = '/Ff 4096' if nr == FELDER - 1 else ''
            felder.append(neu(f'<</Type/Annot/Subtype/Widget/FT/Tx/F 4/T(f{seite}_{nr})/Rect[{rahmen}]/MK<</BC[0]>>{mehr}>>'))
            auf.append(felder[-1])
        inhalt = neu(f'<</Length {len(strom)}>> stream\n{strom}\nendstream')
        kinder.append(neu(f'<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents {inhalt}'
                          f'/Resources<</Font<</F 3 0 R>>>>/Annots[{" ".join(auf)}]>>'))
    objekte[1] = (f'<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[{" ".join(felder)}]/DA(/Helv 0 Tf 0 g)'
                  '/DR<</Font<</Helv 3 0 R>>>>>>>>')
    objekte[2] = f'<</Type/Pages/Count {SEITEN}/Kids[{" ".join(kinder)}]>>'
    return '%PDF-1.4\n' + ''.join(f'{n} 0 obj {o} endobj\n' for n, o in objekte.items()) + 'trailer <</Root 1 0 R>>\n'


class Tipperin:
    """Writes the script, and knows where each word should be after it: places by words."""

    def __init__(self, saat):
        self.zufall = random.Random(saat)
        self.skript, self.soll, self.nirgends = [], {}, set()
        self.datei, self.frei, self.werkzeug, self.dabei = 0, {}, {}, {}

    def markieren(self):
        """What gets notes later."""
        for datei in range(len(DATEIEN)):
            self.sagen(f'tippe tab_{datei}', 'tippe gruppe_markieren_start')
            for seite in range(SEITEN):
                for x, y in map(markiertes, range(NOTIZEN)):
                    self.sagen(f'seite_ziehe {seite + 1} {x + 1} {y} {x + 60} {y}')
            self.sagen('tippe werkzeug_hand', 'zeit 1000')
        self.sagen('tippe tab_0')

    def sagen(self, *zeilen):
        self.skript += zeilen

    def wort(self):
        """New ones have seven letters, so none is a part of another."""
        while True:
            silben = [self.zufall.choice('bdfgklmnprst') + self.zufall.choice('aeiouäöü') for _ in range(3)]
            wort = ''.join(silben) + self.zufall.choice('nrsxß')
            if wort not in self.soll and wort not in self.nirgends:
                return wort

    def waehlen(self, werkzeug):
        if self.werkzeug.get(self.datei) == werkzeug and self.zufall.random() < 0.7:
            return
        if werkzeug.startswith('werkzeug_text'):
            self.sagen('tippe gruppe_text')
        self.sagen('tippe ' + werkzeug)
        self.werkzeug[self.datei] = werkzeug

    def klicken(self, seite, x, y, wie='tippe'):
        """Not at the edges of the view, below messages and scroll bars."""
        self.sagen(f'seite_zeiger weiter {seite + 1} {x + 25} {max(5, y - 60)}',
                   f'seite_zeiger weiter {seite + 1} {x - 10} {y}', f'seite_{wie} {seite + 1} {x} {y}')

    def anfangen(self):
        """A click into some place; answers its name."""
        seite, art = self.zufall.randrange(SEITEN), self.zufall.choice(['frei', 'feld', 'zeile', 'notiz'])
        self.sagen('zeit 300')  # the hand goes to the mouse
        if art == 'frei':
            nr = self.frei[self.datei, seite] = self.frei.get((self.datei, seite), -1) + 1
            if nr >= len(FREI):
                return self.anfangen()
            self.waehlen('werkzeug_text')
            self.klicken(seite, *FREI[nr])
        elif art == 'feld':
            nr = self.zufall.randrange(FELDER)
            self.waehlen('werkzeug_hand')
            self.klicken(seite, 300, feldrahmen(nr)[1] + 10)
            self.sagen('taste Strg+Ende')
        elif art == 'zeile':
            nr = self.zufall.randrange(ZEILEN)
            self.waehlen('werkzeug_text_bearbeiten')
            self.klicken(seite, 100, zeilenhoehe(nr) + 4)
            self.sagen('taste Ende')
        else:
            nr = self.zufall.randrange(NOTIZEN)
            self.waehlen('werkzeug_auswahl')
            self.klicken(seite, markiertes(nr)[0] + 30, 388, 'doppeltippe')
            self.sagen('taste Strg+Ende')
        return self.datei, seite, art, nr

    def dazwischen(self):
        """What one does in the middle of a word without leaving it."""
        anderswo = self.wort()
        hin, her = self.zufall.choice([('naechste_seite', 'vorherige_seite'), ('vorherige_seite', 'naechste_seite')])
        wahl = self.zufall.choice([
            ['taste Strg+S', 'zeit 1500'], ['tippe speichern'], ['taste Strg++'], ['taste Strg+-'], ['taste Strg+Z Strg+Y'],
            ['rad betrachter 0 300'], ['rad betrachter 0 -3000'], ['rad betrachter 0 3000'], ['rad betrachter 0 -120 Strg'],
            [f'?tippe {hin}'], [f'?tippe {hin}', f'?tippe {her}'], ['zeit 70000'], ['tippe menue', 'taste Escape'],
            [f'tippe tab_{1 - self.datei}', f'tippe tab_{self.datei}'], ['taste Strg+Tab', 'taste Strg+Tab'],
            ['taste Strg+F', f'schreibe {anderswo}', 'taste Enter', 'taste Escape'],
            ['taste Strg+K', f'schreibe {anderswo}', 'taste Escape'], ['taste Strg+O'], ['taste Strg+P', 'taste Escape'],
            [f'?tippe leiste_seite_{self.zufall.randrange(SEITEN)}/bild'], ['tippe leiste_inhalt', 'tippe leiste_seiten'],
            ['?tippe vergroessern'], ['?tippe verkleinern']])
        self.nirgends.add(anderswo)
        self.sagen(*wahl)
        return wahl

    def schreiben(self, ort):
        wort = self.wort()
        self.soll[wort] = ort
        mitte = self.zufall.randint(1, 6)
        if self.zufall.random() < 0.4:
            self.sagen(f'schreibe " {wort[:mitte]}"')
            self.dabei[wort] = self.dazwischen()
            self.sagen(f'schreibe "{wort[mitte:]}"')
        else:
            self.sagen(f'schreibe " {wort}"')

    def schritt(self):
        if self.zufall.random() < 0.15:
            self.datei = 1 - self.datei
            self.sagen(f'tippe tab_{self.datei}')
        self.sagen('# ' + str(len(self.soll)))
        ort = self.anfangen()
        for _ in range(self.zufall.randint(1, 3)):
            self.schreiben(ort)
        if ort[2] in ('frei', 'notiz') and self.zufall.random() < 0.4:  # a second line, after a look at something
            self.dazwischen()
            self.sagen('taste Enter')
            self.schreiben(ort)
        if ort[2] == 'notiz':
            self.sagen('?befehl popups_schliessen')  # they would lie on the next mark, and may be out of sight
        elif self.zufall.random() < 0.2:
            self.sagen('taste Escape')
            self.werkzeug.pop(self.datei, None)  # a second one takes the tool away


def geschriebenes(datei):
    """The texts of a saved file by their places."""
    seiten = subprocess.run(['qpdf', '--json=2', '--json-key=qpdf', '--json-key=pages', datei], capture_output=True).stdout
    inhalt = json.loads(seiten)
    objekte = {k[4:]: v.get('value') for k, v in inhalt['qpdf'][1].items()}

    def wert(x):
        return wert(objekte[x]) if isinstance(x, str) and re.fullmatch(r'\d+ \d+ R', x) else x

    def text(x):
        art, _, inhalt = (wert(x) or '').partition(':')
        return bytes.fromhex(inhalt).decode('latin-1') if art == 'b' else inhalt
    aus = {}
    for nr, seite in enumerate(inhalt['pages']):
        for a in map(wert, wert(wert(seite['object']).get('/Annots')) or []):
            if a['/Subtype'] == '/Widget':
                aus[nr, 'feld', int(text(a['/T'])[-1])] = text(a.get('/V'))
            elif a['/Subtype'] == '/Stamp':
                l, _, _, o = wert(a['/Rect'])
                nah = min(range(len(FREI)), key=lambda i: abs(FREI[i][0] - l) + abs(FREI[i][1] - o))
                aus[nr, 'frei', nah] = aus.get((nr, 'frei', nah), '') + ' ' + text(a.get('/Contents'))
            elif a['/Subtype'] == '/Highlight':
                aus[nr, 'notiz', int(wert(a['/Rect'])[0] > 200)] = text(a.get('/Contents'))
    ohne = datei + '.ohne'
    subprocess.run(['qpdf', '--qdf', '--object-streams=disable', datei, ohne], capture_output=True)
    with open(ohne, 'rb') as f:
        roh = f.read().replace(b'/Annots', b'/Andere')
    with open(ohne, 'wb') as f:
        f.write(roh)
    for nr in range(SEITEN):
        seite = subprocess.run(['pdftotext', '-q', '-f', str(nr + 1), '-l', str(nr + 1), ohne, '-'], capture_output=True)
        for stueck in re.split(r'(?=Zeile \d|Markiertes \d)', seite.stdout.decode()):
            aus[nr, 'zeile', int(stueck[6]) if re.match(r'Zeile \d', stueck) else -1] = stueck
    return aus


def fehler(ordner, wer):
    alles = {(d, *ort): text for d, datei in enumerate(DATEIEN)
             for ort, text in geschriebenes(os.path.join(ordner, datei)).items()}
    for wort, ort in wer.soll.items():
        da = [o for o, text in alles.items() if wort in text]
        if da != [ort]:
            yield (f'"{wort}" was typed at {ort} with {wer.dabei.get(wort, "nothing")} in the middle, and is '
                   f'{"at " + str(da) if da else "nowhere"}: "{alles.get(ort)}"')
    for ort, text in alles.items():
        for wort in wer.nirgends:
            if wort in text:
                yield f'"{wort}" was typed elsewhere and is at {ort}'


def main():
    bau = os.path.realpath(sys.argv[1])
    saat = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)
    wer = Tipperin(saat)
    wer.markieren()
    for _ in range(int(sys.argv[3]) if len(sys.argv) > 3 else 40):
        wer.schritt()
    ordner = tempfile.mkdtemp(prefix='tippprobe_')
    os.makedirs(ordner + '/heim/ostrel')
    with open(ordner + '/heim/ostrel/einstellungen.json', 'w', encoding='utf-8') as f:
        json.dump({'sprache': 'de'}, f)
    for datei in DATEIEN:
        with open(os.path.join(ordner, datei), 'w', encoding='latin-1') as f:
            f.write(blatt())
    zeilen = [f'starte {DATEIEN[0]}', 'groesse 1500 950', 'warte seitenanzeige', f'datei {DATEIEN[1]}', 'taste Strg+O',
              'warte tab_1', 'tippe tab_0',
              *wer.skript, *[z for d in (0, 1) for z in (f'tippe tab_{d}', 'taste Strg+S', 'zeit 2500')], '']
    bilder = os.environ.get('BILDER')
    if bilder:
        zeilen = [z.replace('# ', 'bild ') for z in zeilen]
    with open(ordner + '/skript.txt', 'w', encoding='utf-8') as f:
        f.write('\n'.join(zeilen))
    lauf = subprocess.run(['xvfb-run', '-a', '-s', '-screen 0 1600x1000x24', bau + '/pruefung/szenario', 'skript.txt',
                           *(['--bilder', os.path.abspath(bilder)] if bilder else [])], cwd=ordner,
                          env=dict(os.environ, XDG_DATA_HOME=ordner + '/heim'), capture_output=True, text=True, timeout=900)
    schlecht = [lauf.stderr[-700:]] if lauf.returncode else list(fehler(ordner, wer))
    print('\n'.join(schlecht + [f'{len(wer.soll)} words, seed {saat}: ' +
                                (f'wrong, see {ordner}' if schlecht else 'all there')]))
    if not schlecht:
        shutil.rmtree(ordner)
    return bool(schlecht)


if __name__ == '__main__':
    sys.exit(main())
