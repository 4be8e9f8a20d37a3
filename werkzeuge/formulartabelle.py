#!/usr/bin/env python3
"""formulartabelle.py BUILD [SEED [ROUNDS]]: a form maker builds a table of people and days in the real window as chance has
it: whole rows and columns are copied, cells and totals alone, drawn, deleted, undone. Each total at the table's ends must
count the cells of its own row or column, and the grand total the columns. Ends with 0 when all is as it should be. Needs
formularprobe.py's programs."""
import json
import os
import random
import subprocess
import sys
import tempfile

from formularprobe import Formular, Gespeichert

SUMMEN, ENDE = 9, 7  # the row of the columns' totals, the column of the rows' ones


def ecke(spalte, reihe):
    return 40 + 60 * spalte, 760 - 24 * reihe


def mitte(ort):
    x, y = ecke(*ort)
    return f'{x + 25} {y - 8}'


class Planer:
    def __init__(self, saat):
        self.zufall, self.skript, self.nummer = random.Random(saat), [], 0
        self.zellen = {(s, r) for s in (0, 1) for r in (0, 1)}
        self.spalten, self.reihen = {0, 1}, {0, 1}
        for s, r in sorted(self.zellen):
            self.zeichnen((s, r), f'Z{s}{r}x')
        for i in (0, 1):
            self.zeichnen((i, SUMMEN), f'S{i}x', [f'Z{i}0x', f'Z{i}1x'])
            self.zeichnen((ENDE, i), f'R{i}x', [f'Z0{i}x', f'Z1{i}x'])
        self.zeichnen((ENDE, SUMMEN), 'Alle', ['S0x', 'S1x'])

    def zeichnen(self, ort, name, quellen=()):
        x, y = ecke(*ort)
        self.skript += ['tippe formular_ausfuellen', 'tippe feld_text', f'seite_ziehe 1 {x} {y} {x + 50} {y - 16}',
                        'warte feld_name', 'taste Strg+A', f'schreibe "{name}"']
        if quellen:
            self.skript += ['tippe feld_rechnen', 'tippe =Summe', *(f'tippe rechnen_quelle_{q}' for q in quellen)]
        self.skript += ['tippe feld_ok', 'warte_weg feld_ok']

    def waehlen(self, orte):
        self.skript += ['tippe formular_ausfuellen', 'tippe feld_text']
        for ort in orte:
            self.skript += [f'seite_tippe 1 {mitte(ort)} 3', 'tippe kontext_auswahl']

    def kopieren(self, orte, ziel):
        self.waehlen(orte)
        x, y = ecke(*ziel)
        x, y = x + self.zufall.choice([0, 0, 1, -1]), y + self.zufall.choice([0, 0, 1, -1])
        self.skript += ['taste Strg+C', f'seite_tippe 1 {x} {y} 3', 'tippe kontext_einfuegen_hier']
        if self.zufall.random() < 0.2:
            self.skript += ['taste Strg+Z', 'taste Strg+Y']

    def schritt(self):
        breite, hoehe = max(self.spalten) + 1, max(self.reihen) + 1
        wahl = self.zufall.choice(['spalte', 'reihe', 'summe', 'zelle', 'zelle', 'gezeichnet', 'weg'])
        frei = sorted((s, r) for s in range(breite) for r in range(hoehe) if (s, r) not in self.zellen)
        if wahl == 'spalte' and breite < 6:
            von = self.zufall.choice(sorted(self.spalten))
            orte = sorted(z for z in self.zellen if z[0] == von)
            self.kopieren([*orte, (von, SUMMEN)], (breite, orte[0][1]))
            self.zellen |= {(breite, r) for _, r in orte}
            self.spalten.add(breite)
        elif wahl == 'reihe' and hoehe < 7:
            von = self.zufall.choice(sorted(self.reihen))
            orte = sorted(z for z in self.zellen if z[1] == von)
            self.kopieren([*orte, (ENDE, von)], (orte[0][0], hoehe))
            self.zellen |= {(s, hoehe) for s, _ in orte}
            self.reihen.add(hoehe)
        elif wahl == 'summe' and breite < 6:  # its first cell comes at once
            self.kopieren([(self.zufall.choice(sorted(self.spalten)), SUMMEN)], (breite, SUMMEN))
            self.kopieren([self.zufall.choice(sorted(self.zellen))], (breite, 0))
            self.zellen.add((breite, 0))
            self.spalten.add(breite)
        elif wahl in ('zelle', 'gezeichnet') and frei:
            ort = next((f for f in frei if f[1] == 0 or (f[0], f[1] - 1) in self.zellen), None)
            if not ort or (ort[0] and (ort[0] - 1, ort[1]) not in self.zellen):
                return
            self.nummer += 1
            if wahl == 'zelle':
                self.kopieren([self.zufall.choice(sorted(self.zellen))], ort)
            else:
                self.zeichnen(ort, f'Neu{self.nummer}x')
            self.zellen.add(ort)
        elif wahl == 'weg':
            s, r = max(self.zellen)
            if r > 0 and s > 0:
                self.waehlen([(s, r)])
                self.skript.append('taste Entf')
                self.zellen.discard((s, r))

    def fehler_in(self, datei):
        g, orte = Gespeichert(datei), {}
        for name, feld in g.felder.items():
            x, _, _, y = g.wert(feld['plaetze'][0][1]['/Rect'])
            orte[name] = round((x - 40) / 60), round((760 - y) / 24)
        soll = {(s, SUMMEN): {z for z in self.zellen if z[0] == s} for s in self.spalten}
        soll |= {(ENDE, r): {z for z in self.zellen if z[1] == r} for r in self.reihen}
        soll[ENDE, SUMMEN] = {(s, SUMMEN) for s in self.spalten}
        if set(orte.values()) != self.zellen | set(soll):
            yield f'there are {sorted(set(orte.values()) ^ (self.zellen | set(soll)))} too many or missing'
        for name, ort in orte.items():
            rechnung = g.rechnung(g.felder[name])
            ist = sorted(orte.get(q, (q,)) for q in rechnung[1]) if rechnung else []
            if ist != sorted(soll.get(ort, ())):
                yield f'{name} at {ort} counts {ist} in place of {sorted(soll.get(ort, ()))}'


def main():
    bau = os.path.realpath(sys.argv[1])
    saat = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)
    planer = Planer(saat)
    for _ in range(int(sys.argv[3]) if len(sys.argv) > 3 else 10):
        planer.schritt()
    ordner = tempfile.mkdtemp(prefix=f'formulartabelle_{saat}_')
    os.makedirs(ordner + '/heim/ostrel')
    with open(ordner + '/heim/ostrel/einstellungen.json', 'w', encoding='utf-8') as f:
        json.dump({'sprache': 'de'}, f)
    with open(ordner + '/leer.pdf', 'wb') as f:
        f.write(Formular().pdf())
    with open(ordner + '/skript.txt', 'w', encoding='utf-8') as f:
        f.write('\n'.join(['starte leer.pdf', 'groesse 1280 1000', 'warte seitenanzeige', 'tippe bereich_formular',
                           *planer.skript, 'bild ende', 'taste Escape', 'datei tabelle.pdf', 'taste Strg+Umschalt+S',
                           'zeit 2500', '']))
    lauf = subprocess.run(['xvfb-run', '-a', '-s', '-screen 0 1600x1000x24', bau + '/pruefung/szenario', 'skript.txt',
                           '--bilder', ordner], cwd=ordner, env=dict(os.environ, XDG_DATA_HOME=ordner + '/heim'),
                          capture_output=True, text=True, timeout=900, check=False)
    fehler = [f'ended with {lauf.returncode}: {lauf.stderr[:300]}'] if lauf.returncode else []
    if os.path.exists(ordner + '/tabelle.pdf'):
        fehler += planer.fehler_in(ordner + '/tabelle.pdf')
    for zeile in fehler:
        print(zeile)
    print(f'seed {saat}: {"wrong" if fehler else "all right"}, {ordner}')
    return bool(fehler)


if __name__ == '__main__':
    sys.exit(main())
