#!/usr/bin/env python3
"""irrfahrt.py BUILD FOLDER [N [FIRST]]: N random errands through the program, each in a window of its own with a PDF
file of the folder. Commands, tools, drags, words and keys come in any order; then all of it is undone and saved. Tells
when the program ended by itself, and when the saved text is not that of the file before. The scripts stay in the folder
that is named at the end: `szenario` runs them again."""
import os
import random
import re
import shutil
import subprocess
import sys
import tempfile
from concurrent.futures import ThreadPoolExecutor

WURZEL = os.path.dirname(os.path.dirname(os.path.abspath(__file__)))
BEFEHL = re.compile(r'(?:\.id = |\{)"([a-z_]+)",\s*(?:\.symbol = )?"[a-z_]+",\s*(?:\.titel = )?trS')
OHNE = {'drucken', 'netzdrucken', 'mail', 'mail_alle', 'formular_mail', 'vorlesen', 'ton', 'ton_aufnehmen', 'kennwort',
        'signieren', 'einstellungen', 'speichern', 'speichern_unter', 'vergleichen', 'praesentation', 'neues_dokument'}
GRUPPEN = ['markieren', 'zeichnen', 'text', 'messen', 'einfuegen', 'entfernen']
WERKZEUGE = ['=Hervorheben', '=Marker', '=Rechteck', '=Linie', '=Pfeil', '=Freihand', '=Wolke', '~Strecke', '~Fläche',
             '=Zählen', '~Schwärzen', 'werkzeug_text', 'werkzeug_notiz', 'werkzeug_text_bearbeiten', 'werkzeug_auswahl']
TEXTE = ['Łódź', '12,50', '3', '1-2', 'Straße {seite}', 'www.beispiel.de']
TASTEN = ['Strg+Z', 'Strg+Y', 'Strg+C', 'Strg+V', 'Strg+X', 'Strg+D', 'Strg+A', 'Entf', 'Enter', 'Escape', 'Tab']
SCHRITTE = 14  # as many as can surely be undone


def alle_befehle():
    aus = set()
    for ordner, _, dateien in os.walk(os.path.join(WURZEL, 'src', 'widgets')):
        for name in dateien:
            if name.endswith('.cpp') and not name.endswith('_test.cpp'):
                with open(os.path.join(ordner, name), encoding='utf-8') as f:
                    aus |= set(BEFEHL.findall(f.read()))
    return sorted(aus - OHNE)


def skript(zufall, befehle, schritte):
    def ort():
        return f'{zufall.randint(20, 560)} {zufall.randint(20, 800)}'

    zeilen = ['starte datei.pdf', 'groesse 1400 950', 'warte seitenanzeige', 'taste Strg+0']
    for _ in range(schritte):
        art = zufall.random()
        if art < 0.45:
            zeilen += [f'?befehl {zufall.choice(befehle)}', 'zeit 400']
            if zufall.random() < 0.3:
                zeilen.append(f'?schreibe "{zufall.choice(TEXTE)}"')
            zeilen += [f'taste {zufall.choice(["Enter", "Enter", "Escape"])}', 'zeit 700']
        elif art < 0.75:
            zeilen += ['taste Escape', f'?tippe gruppe_{zufall.choice(GRUPPEN)}', f'?tippe "{zufall.choice(WERKZEUGE)}"']
            zeilen.append(f'?seite_ziehe 1 {ort()} {ort()}' if zufall.random() < 0.6 else f'?seite_tippe 1 {ort()}')
            if zufall.random() < 0.5:
                zeilen.append(f'?schreibe "{zufall.choice(TEXTE)}"')
        else:
            zeilen.append(f'taste {zufall.choice(TASTEN)}')
    zeilen += ['taste Escape'] * 6 + ['taste Strg+Z'] * 48 + ['taste Escape', 'datei ende.pdf', 'taste Strg+Umschalt+S']
    return '\n'.join(zeilen + ['zeit 1500']) + '\n'


def gesichert(programm, ordner, pdf, text):
    """Runs the script on a copy; answers how the program ended and the saved file's text."""
    os.makedirs(os.path.join(ordner, 'heim'))
    shutil.copyfile(pdf, os.path.join(ordner, 'datei.pdf'))
    with open(os.path.join(ordner, 'skript.txt'), 'w', encoding='utf-8') as f:
        f.write(text)
    umgebung = dict(os.environ, XDG_DATA_HOME=os.path.join(ordner, 'heim'))
    try:
        ende = subprocess.run(['xvfb-run', '-a', '-s', '-screen 0 1600x1000x24', programm, 'skript.txt'], cwd=ordner,
                              env=umgebung, capture_output=True, timeout=240).returncode
    except subprocess.TimeoutExpired:
        return 'hangs', b''
    datei = os.path.join(ordner, 'ende.pdf')
    if not os.path.exists(datei):  # a question was in the way
        return ende, None
    return ende, subprocess.run(['pdftotext', '-q', datei, '-'], capture_output=True).stdout


def main():
    programm = os.path.join(os.path.abspath(sys.argv[1]), 'pruefung', 'szenario')
    pdfs = [os.path.join(sys.argv[2], n) for n in sorted(os.listdir(sys.argv[2])) if n.endswith('.pdf')]
    anzahl, erste = (int(a) for a in (sys.argv[3:] + ['40', '1'][len(sys.argv) - 3:])[:2])
    befehle, ablage = alle_befehle(), tempfile.mkdtemp(prefix='irrfahrt_')

    def fahrt(nr):
        zufall = random.Random(nr)
        pdf = zufall.choice(pdfs)
        ordner = os.path.join(ablage, str(nr))
        geht, vorher = gesichert(programm, ordner + '_ohne', pdf, skript(zufall, befehle, 0))
        if geht == 1:  # it cannot be opened
            return None
        ende, nachher = gesichert(programm, ordner, pdf, skript(zufall, befehle, SCHRITTE))
        if ende != 0:
            return f'{nr}: {os.path.basename(pdf)}: ended with {ende}'
        if nachher is not None and nachher != vorher:
            return f'{nr}: {os.path.basename(pdf)}: undone, and yet another text'
        return None

    with ThreadPoolExecutor(3) as arbeiter:
        schlecht = [f for f in arbeiter.map(fahrt, range(erste, erste + anzahl)) if f]
    print('\n'.join(schlecht + [f'{anzahl - len(schlecht)} of {anzahl} well, scripts in {ablage}']))
    sys.exit(1 if schlecht else 0)


if __name__ == '__main__':
    main()
