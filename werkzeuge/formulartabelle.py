#!/usr/bin/env python3
"""formulartabelle.py BUILD [SEED [ROUNDS]]: a form maker builds a table of people and days in the real window as chance has
it: whole rows and columns are copied and deleted, cells and totals alone copied, cut, dragged, drawn, deleted, undone, and
the form is saved and opened again in between. Each total at the table's ends must count the cells of its own row or column,
and the grand total the columns. With odd seeds the maker accepts what the window offers. Says what the window named when it
saved, if that was too much or too little. Ends with 0 when all is as it should be. Needs formularprobe.py's programs."""
import json
import os
import random
import subprocess
import sys
import tempfile

from formularprobe import Formular, Gespeichert

SUMMEN, ENDE = 9, 7  # the row of the columns' totals, the column of the rows' ones
NEU = '# opened again'
MELDUNGEN = ['Zählt die neuen Felder nicht', 'Rechnet nicht, in der Zeile fehlen Felder dafür',
             'Rechnet mit einem Feld einer anderen Zeile oder Spalte']


def ecke(spalte, reihe):
    return 40 + 60 * spalte, 760 - 24 * reihe


def mitte(ort):
    x, y = ecke(*ort)
    return f'{x + 25} {y - 8}'


class Planer:
    def __init__(self, saat):
        self.zufall, self.skript, self.nummer = random.Random(saat), [], 0
        self.nimmt_an = saat % 2 == 1  # what the window offers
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

    def kopieren(self, orte, ziel, taste='Strg+C'):
        self.waehlen(orte)
        x, y = ecke(*ziel)
        x, y = x + self.zufall.choice([0, 0, 1, -1]), y + self.zufall.choice([0, 0, 1, -1])
        if taste == 'Strg+C' and self.zufall.random() < 0.4:  # it lies over the next line first
            von, nach = mitte(orte[0]).split(), mitte(ziel).split()
            self.skript += ['taste Strg+C', 'taste Strg+V',
                            f'seite_ziehe 1 {int(von[0]) + 12} {int(von[1]) - 12} {nach[0]} {nach[1]}']
            return
        self.skript += ['taste ' + taste, f'seite_tippe 1 {x} {y} 3', 'tippe kontext_einfuegen_hier']
        if self.zufall.random() < 0.2:
            self.skript += ['taste Strg+Z', 'taste Strg+Y']

    def weg(self, orte):
        self.waehlen(sorted(orte))
        self.skript.append('taste Entf')
        if self.zufall.random() < 0.2:
            self.skript += ['taste Strg+Z', 'taste Strg+Y']

    def schritt(self):
        breite = next(i for i in range(9) if i not in self.spalten)  # a gap is filled first
        hoehe = next(i for i in range(9) if i not in self.reihen)
        wahl = self.zufall.choice(['spalte', 'reihe', 'summe', 'zelle', 'zelle', 'gezeichnet', 'weg', 'umzug', 'umzug',
                                   'ohne spalte', 'ohne reihe', 'neu'])
        frei = sorted((s, r) for s in self.spalten for r in self.reihen if (s, r) not in self.zellen)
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
            oben = min(self.reihen)
            self.kopieren([(self.zufall.choice(sorted(self.spalten)), SUMMEN)], (breite, SUMMEN))
            self.kopieren([self.zufall.choice(sorted(self.zellen))], (breite, oben))
            self.zellen.add((breite, oben))
            self.spalten.add(breite)
        elif wahl in ('zelle', 'gezeichnet', 'umzug') and frei:
            ort = self.zufall.choice(frei)
            if wahl == 'gezeichnet':
                self.nummer += 1
                self.zeichnen(ort, f'Neu{self.nummer}x')
            elif wahl == 'zelle':
                self.kopieren([self.zufall.choice(sorted(self.zellen))], ort)
            else:
                von = self.zufall.choice(sorted(self.entbehrliche()) or [None])
                if not von:
                    return
                if self.zufall.random() < 0.5:
                    self.kopieren([von], ort, 'Strg+X')
                else:
                    self.waehlen([von])
                    self.skript.append(f'seite_ziehe 1 {mitte(von)} {mitte(ort)}')
                self.zellen.discard(von)
            self.zellen.add(ort)
        elif wahl == 'weg' and self.entbehrliche():
            ort = self.zufall.choice(sorted(self.entbehrliche()))
            self.weg([ort])
            self.zellen.discard(ort)
        elif wahl == 'ohne spalte' and len(self.spalten) > 2:
            s = self.zufall.choice(sorted(self.spalten))
            if all(any(z[0] != s and z[1] == r for z in self.zellen) for r in self.reihen):
                self.weg([z for z in self.zellen if z[0] == s] + [(s, SUMMEN)])
                self.zellen = {z for z in self.zellen if z[0] != s}
                self.spalten.discard(s)
        elif wahl == 'ohne reihe' and len(self.reihen) > 2:
            r = self.zufall.choice(sorted(self.reihen))
            if all(any(z[1] != r and z[0] == s for z in self.zellen) for s in self.spalten):
                self.weg([z for z in self.zellen if z[1] == r] + [(ENDE, r)])
                self.zellen = {z for z in self.zellen if z[1] != r}
                self.reihen.discard(r)
        elif wahl == 'neu':
            self.skript.append(NEU)
        self.skript += ['?tippe =Mitzählen'] * (3 if self.nimmt_an else 0)

    def entbehrliche(self):
        """Cells that are neither the last one of their column nor of their row."""
        return {z for z in self.zellen if all(sum(a[i] == z[i] for a in self.zellen) > 1 for i in (0, 1))}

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


def sitzung(bau, ordner, nummer, skript):
    """What the window has named when it saved."""
    zeilen = [f'starte {nummer}.pdf', 'groesse 1280 1000', 'warte seitenanzeige', 'tippe bereich_formular', skript, 'bild ende',
              'taste Escape', 'zeit 9000', f'datei {nummer + 1}.pdf', 'taste Strg+Umschalt+S', 'zeit 1000',
              f'bild gespeichert{nummer}',
              *(f'?erwarte_nicht "~{m}"' for m in MELDUNGEN), 'zeit 1500', '']
    with open(f'{ordner}/{nummer}.txt', 'w', encoding='utf-8') as f:
        f.write('\n'.join(zeilen))
    lauf = subprocess.run(['xvfb-run', '-a', '-s', '-screen 0 1600x1000x24', bau + '/pruefung/szenario', f'{nummer}.txt',
                           '--bilder', ordner], cwd=ordner, env=dict(os.environ, XDG_DATA_HOME=ordner + '/heim'),
                          capture_output=True, text=True, timeout=900, check=False)
    if lauf.returncode:
        print(f'sitting {nummer + 1} ended with {lauf.returncode}: {lauf.stdout[-300:]} {lauf.stderr[-300:]}')
    return {m for m in MELDUNGEN if m in lauf.stdout + lauf.stderr}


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
    with open(ordner + '/0.pdf', 'wb') as f:
        f.write(Formular().pdf())
    fehler, genannte = [], set()
    for i, skript in enumerate('\n'.join(planer.skript).split(NEU)):
        genannte = sitzung(bau, ordner, i, skript)
        if not os.path.exists(f'{ordner}/{i + 1}.pdf'):
            fehler.append(f'nothing was saved in sitting {i + 1}')
            break
    else:
        fehler += planer.fehler_in(f'{ordner}/{i + 1}.pdf')
    for zeile in fehler:
        print(zeile)
    if bool(genannte) != bool(fehler):
        print('named:', ', '.join(sorted(genannte)) or 'nothing')
    print(f'seed {saat}: {"wrong" if fehler else "all right"}, {ordner}')
    return bool(fehler)


if __name__ == '__main__':
    sys.exit(main())
