#!/usr/bin/env python3
"""formularprobe.py BUILD [SEED [STEPS]]: a reception desk by chance. Fills in a patient's form in the real window, corrects
it, builds on it, moves its pages about, undoes, redoes and saves in between; then asks the saved files whether each total
is what its formula says, each choice shows the button that is on, each value is read on the page, and nothing else is
left of what was typed. Ends with 0 when all is as it should be. Needs qpdf, pdftk, poppler, mutool, PIL and xvfb."""
import collections
import json
import math
import os
import random
import re
import subprocess
import sys
import tempfile

from PIL import Image

ZEILEN = 3
ZAHL = 'AFNumber_Format(2, 3, 0, 0, "", true);'
WORT = re.compile(r'\b(?:w\d+w|\d+(?:,\d+)?)\b')  # what is typed, and nothing of the printed labels


class Formular:
    """The form as a file of another program."""

    def __init__(self):
        self.objekte = ['<< /Type /Catalog /Pages 2 0 R /AcroForm 3 0 R >>', '', '', '<< /Type /Font /Subtype /Type1 '
                        '/BaseFont /Helvetica /Encoding /WinAnsiEncoding >>']
        self.seiten, self.felder, self.folge, self.orte, self.gruppen = [[], [], []], [], [], {}, {}

    def neu(self, objekt):
        self.objekte.append(objekt)
        return len(self.objekte)

    def platz(self, seite, x, y, breite, hoehe, rest):
        stelle = self.neu(f'<< /Type /Annot /Subtype /Widget /F 4 /Rect [{x} {y} {x + breite} {y + hoehe}] {rest} >>')
        self.seiten[seite].append(stelle)
        return stelle

    def text(self, name, orte, rechnung=None, zahl=False):
        aktionen = f'/F << /S /JavaScript /JS ({klammern(ZAHL)}) >>' if zahl else ''
        if rechnung:
            art, quellen = rechnung
            skript = f'AFSimple_Calculate("{art}", new Array({", ".join(f"{chr(34)}{q}{chr(34)}" for q in quellen)}));'
            aktionen += f' /C << /S /JavaScript /JS ({klammern(skript)}) >>'
        feld = self.neu('')
        kinder = [self.platz(s, x, y, b, 18, f'/Parent {feld} 0 R /MK << /BC [0.5] >>') for s, x, y, b in orte]
        *oben, eigener = name.split('.')
        if oben:
            self.gruppen.setdefault(oben[0], (self.neu(''), []))[1].append(feld)
        eltern = f'/Parent {self.gruppen[oben[0]][0]} 0 R' if oben else ''
        self.objekte[feld - 1] = (f'<< /FT /Tx /T ({eigener}) {eltern} /DA (/Helv 10 Tf 0 g) /AA << {aktionen} >> '
                                  f'/Kids [{verweise(kinder)}] >>')
        if not oben:
            self.felder.append(feld)
        self.orte[name] = [(*ort, None) for ort in orte]
        if rechnung:
            self.folge.append(feld)

    def knoepfe(self, name, orte, radio, opt=''):
        feld = self.neu('')
        kinder = []
        for seite, x, y, zustand in orte:
            bilder = []
            for inhalt in ('0.5 0.5 13 13 re S 3 3 8 8 re f', '0.5 0.5 13 13 re S'):
                bilder.append(self.neu(f'<< /Type /XObject /Subtype /Form /BBox [0 0 14 14] /Length {len(inhalt)} >>\n'
                                       f'stream\n{inhalt}\nendstream'))
            kinder.append(self.platz(seite, x, y, 14, 14, f'/Parent {feld} 0 R /AS /Off /AP << /N << /{zustand} '
                                     f'{bilder[0]} 0 R /Off {bilder[1]} 0 R >> >>'))
        self.objekte[feld - 1] = (f'<< /FT /Btn /T ({name}) /V /Off /Ff {49152 if radio else 0} {opt} '
                                  f'/Kids [{verweise(kinder)}] >>')
        self.felder.append(feld)
        self.orte[name] = [(s, x, y, 14, zustand) for s, x, y, zustand in orte]

    def pdf(self):
        seiten = []
        for nummer, plaetze in enumerate(self.seiten):
            inhalt = f'BT /Helv 12 Tf 40 810 Td (Praxis, Blatt {"ABC"[nummer]}) Tj ET'
            strom = self.neu(f'<< /Length {len(inhalt)} >>\nstream\n{inhalt}\nendstream')
            seiten.append(self.neu(f'<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents {strom} 0 R /Resources '
                                   f'<< /Font << /Helv 4 0 R >> >> /Annots [{verweise(plaetze)}] >>'))
        for name, (nummer, kinder) in self.gruppen.items():
            self.objekte[nummer - 1] = f'<< /T ({name}) /Kids [{verweise(kinder)}] >>'
            self.felder.append(nummer)
        self.objekte[1] = f'<< /Type /Pages /Count {len(seiten)} /Kids [{verweise(seiten)}] >>'
        self.objekte[2] = (f'<< /Fields [{verweise(self.felder)}] /CO [{verweise(self.folge)}] /DA (/Helv 0 Tf 0 g) '
                           '/DR << /Font << /Helv 4 0 R >> >> >>')
        pdf, orte = b'%PDF-1.7\n', []
        for nummer, objekt in enumerate(self.objekte, 1):
            orte.append(len(pdf))
            pdf += f'{nummer} 0 obj\n{objekt}\nendobj\n'.encode()
        tafel = ''.join(f'{ort:010} 00000 n \n' for ort in orte)
        n = len(self.objekte) + 1
        return pdf + (f'xref\n0 {n}\n0000000000 65535 f \n{tafel}trailer\n<< /Size {n} /Root 1 0 R >>\n'
                      f'startxref\n{len(pdf)}\n%%EOF\n').encode()


def klammern(text):
    return text.replace('(', '\\(').replace(')', '\\)')


def verweise(nummern):
    return ' '.join(f'{n} 0 R' for n in nummern)


def patientenbogen():
    f = Formular()
    f.text('Name', [(0, 40, 770, 200), (1, 40, 770, 200), (2, 310, 400, 120)])
    f.text('Bemerkung', [(0, 300, 770, 200)])
    f.knoepfe('Kasse', [(0, 40, 730, '0'), (0, 80, 730, '1'), (0, 120, 730, '2')], True, '/Opt [(0) (0) (2)]')
    f.knoepfe('Allergie', [(0, 200, 730, 'Ja')], False)
    f.knoepfe('Einwilligung', [(0, 240, 730, 'On'), (2, 40, 700, 'On')], False)
    for i in range(1, ZEILEN + 1):
        y = 700 - 30 * i
        f.text(f'Menge{i}', [(0, 40, y, 80)], zahl=True)
        f.text(f'Preis{i}', [(0, 160, y, 80)], zahl=True)
        f.text(f'Gesamt{i}', [(0, 310, y, 80)], ('PRD', [f'Menge{i}', f'Preis{i}']), True)
    f.text('Labor', [(1, 40, 600, 80)], zahl=True)
    f.text('Endbetrag', [(1, 310, 500, 80), (2, 40, 600, 80)], ('SUM', ['Summe', 'Labor']), True)
    f.text('Summe', [(0, 310, 560, 80)], ('SUM', [f'Gesamt{i}' for i in range(1, ZEILEN + 1)]), True)
    f.text('Kosten.Fahrt', [(2, 160, 600, 80)], zahl=True)
    f.text('Kosten.Material', [(2, 160, 570, 80)], zahl=True)
    f.text('Auslagen', [(2, 310, 600, 80)], ('SUM', ['Kosten']), True)
    f.knoepfe('Befund', [(1, 40, 700, 'gut'), (1, 80, 700, 'schlecht')], True)
    return f


# What is done to pages, by lines of the script: {i} is a page, the others are places on the first one.
AM_BLATT = {
    # Pages stay selected: a second tap lets go of them.
    'drehen': ['tippe modus_wechseln', 'tippe seite_{i}', 'tippe rechts_drehen', 'tippe seite_{i}',
               'tippe modus_wechseln'],
    'verdoppeln': ['tippe modus_wechseln', 'tippe seite_{i}', 'tippe seiten_mehr', 'tippe duplizieren',
                   'tippe modus_wechseln'],
    'loeschen': ['tippe modus_wechseln', 'tippe seite_{i}', 'taste Entf', 'tippe modus_wechseln'],
    'ausschneiden': ['tippe modus_wechseln', 'tippe seite_{i}', 'taste Strg+X', 'tippe seite_0', 'taste Strg+V',
                     'zeit 1000', 'tippe modus_wechseln'],
    'kopieren': ['tippe modus_wechseln', 'tippe seite_{i}', 'taste Strg+C', 'taste Strg+V', 'zeit 1000',
                 'tippe modus_wechseln'],
    'einfuegen': ['datei zweiter.pdf', 'befehl einfuegen', 'zeit 1500', '?taste Enter', 'zeit 1500'],
    'einheitlich': ['befehl normalisieren', 'zeit 500', 'taste Enter', 'zeit 1500'],
    'groesse': ['befehl groesse', 'zeit 500', 'taste Enter', 'zeit 1500'],
    'teilen': ['befehl aufteilen', 'zeit 500', 'taste Enter', 'zeit 1500'],
    'ersetzen': ['datei zweiter.pdf', 'befehl ersetzen', 'zeit 1500', 'taste Enter', 'zeit 1500', 'taste Enter',
                 'zeit 1500'],
    'schwaerzen': ['tippe gruppe_entfernen', 'tippe ~Schwärzen', 'seite_ziehe 1 {x} {y} {x2} {y2}', 'befehl schwaerzen',
                   'zeit 500', 'taste Enter', 'zeit 2000', 'taste Enter', 'zeit 2000', 'tippe werkzeug_hand'],
    'zuruecksetzen': ['befehl formular_zuruecksetzen', 'zeit 300', 'taste Enter', 'zeit 300'],
    'austausch': ['datei werte.xfdf', 'befehl formular_exportieren', 'zeit 800', 'befehl formular_zuruecksetzen',
                  'zeit 300', 'taste Enter', 'zeit 300', 'datei werte.xfdf', 'befehl formular_importieren', 'zeit 800'],
}
AM_FELD = ['feld_text', 'feld_optionsfeld', 'feld_kontrollkaestchen', 'umbenennen', 'kontext_duplizieren',
           'kontext_ausschneiden', 'kontext_kopieren', 'kontext_loeschen', 'kontext_zuruecksetzen', 'ziehen', 'groesser',
           'dorthin']


class Empfang:
    """Writes the script. With every second seed nothing but entries changes: then it knows what the form should hold."""

    def __init__(self, saat, formular):
        self.zufall, self.formular, self.nur_eintraege = random.Random(saat), formular, saat % 2 == 1
        self.skript, self.nummer, self.neue, self.dateien = [], 0, 0, {}
        self.staende, self.jetzt = [{}], 0

    def sagen(self, *zeilen):
        self.skript += zeilen

    def ort(self, name):
        seite, x, y, breite, zustand = self.zufall.choice(self.formular.orte[name])
        return f'{seite + 1} {x + breite / 2} {y + 7}', zustand

    def getan(self, name=None, wert=''):
        """An undo step. Without a name, the entries stay."""
        jetzt = self.staende[self.jetzt]
        if name is None or jetzt.get(name, '') != wert:
            self.staende[self.jetzt + 1:] = [{**jetzt, name: wert} if name else jetzt]
            self.jetzt += 1

    def schritt(self):
        wahl = self.zufall.random() * (0.82 if self.nur_eintraege else 1.4)
        if wahl < 0.42:
            self.schreiben(self.zufall.choice([n for n in self.formular.orte if re.match('Name|Bem|Menge|Preis|Labor|Kosten', n)]))
        elif wahl < 0.6:
            self.ankreuzen(self.zufall.choice([n for n in self.formular.orte if re.match('Kasse|Alle|Einw|Befund', n)]))
        elif wahl < 0.7:
            self.sagen('taste Strg+Z')
            self.jetzt = max(0, self.jetzt - 1)
        elif wahl < 0.75:
            self.sagen('taste Strg+Y')
            self.jetzt = min(len(self.staende) - 1, self.jetzt + 1)
        elif wahl < 0.79:
            self.sichern()
        elif wahl < 0.82:
            self.blatt('drehen')
            self.getan()
        elif wahl < 0.85:
            self.auszug()
        elif wahl < 1.1:
            self.bauen(self.zufall.choice(list(self.formular.orte)), self.zufall.choice(AM_FELD))
        else:
            self.blatt(self.zufall.choice(sorted(AM_BLATT)))

    def schreiben(self, name):
        self.nummer += 1
        wert = f'w{100 + self.nummer}w' if name in ('Name', 'Bemerkung') else str(10 + self.nummer)
        if self.zufall.random() < 0.2:
            wert = ''
        self.sagen(f'?seite_tippe {self.ort(name)[0]}', 'taste Strg+A', f'schreibe "{wert}"' if wert else 'taste Entf',
                   'taste Enter', 'taste Escape')
        self.getan(name, wert)

    def ankreuzen(self, name):
        ort, zustand = self.ort(name)
        self.sagen(f'?seite_tippe {ort}')
        ist_an = self.staende[self.jetzt].get(name) == zustand
        self.getan(name, '' if ist_an and name in ('Allergie', 'Einwilligung') else zustand)

    def bauen(self, name, was):
        self.sagen('?tippe bereich_formular')
        if was in ('feld_text', 'feld_optionsfeld', 'feld_kontrollkaestchen'):
            self.neues_feld(was)
        elif was == 'umbenennen':
            self.nummer += 1
            self.sagen('?tippe feld_text', f'?seite_tippe {self.ort(name)[0]}', '?tippe feld_name', 'taste Strg+A',
                       f'schreibe "Neu{self.nummer}"', '?tippe feld_ok')
        elif was in ('ziehen', 'groesser'):
            seite, x, y, breite, _ = self.zufall.choice(self.formular.orte[name])
            von, nach = ((x + breite / 2, y + 7), (x + breite / 2 + 4, y + 5)) if was == 'ziehen' else (
                (x + breite - 1, y + 1), (x + breite + 12, y - 6))
            self.sagen('?tippe feld_text', f'?seite_ziehe {seite + 1} {von[0]} {von[1]} {nach[0]} {nach[1]}', 'taste Escape')
        elif was == 'dorthin':
            self.neue += 1
            self.sagen('?tippe feld_text', f'?seite_tippe {self.ort(name)[0]} 3', '?tippe kontext_kopieren',
                       f'?seite_tippe 2 {40 + 130 * (self.neue % 4)} {360 - 25 * (self.neue // 4 % 12)} 3',
                       '?tippe kontext_einfuegen_hier')
        else:
            self.sagen('?tippe feld_text', f'?seite_tippe {self.ort(name)[0]} 3', f'?tippe {was}')
            if was in ('kontext_ausschneiden', 'kontext_kopieren'):
                self.sagen('taste Strg+V')
        self.sagen('taste Escape', '?tippe formular_ausfuellen', '?tippe bereich_kommentieren')

    def neues_feld(self, werkzeug):
        """Often one more place of a field that is there."""
        self.neue += 1
        namen = {'feld_text': ['Name', 'Bemerkung', 'Zimmer'], 'feld_optionsfeld': ['Befund', 'Kasse', 'Frage'],
                 'feld_kontrollkaestchen': ['Allergie', 'Zusage']}
        x, y = 40 + 130 * (self.neue % 4), 360 - 25 * (self.neue // 4 % 12)
        ende = f'{x + 100} {y + 18}' if werkzeug == 'feld_text' else f'{x + 14} {y + 14}'
        self.sagen(f'?tippe {werkzeug}', f'?seite_ziehe 3 {x} {y} {ende}', '?tippe feld_name', 'taste Strg+A',
                   f'schreibe "{self.zufall.choice(namen[werkzeug])}"', '?tippe feld_ok')

    def blatt(self, was):
        x, y = self.zufall.randrange(30, 300), self.zufall.randrange(560, 780)
        orte = {'{i}': self.zufall.randrange(3), '{x}': x, '{y}': y, '{x2}': x + 60, '{y2}': y - 25}
        self.sagen(f'# {was}')
        for zeile in AM_BLATT[was]:
            for name, wert in orte.items():
                zeile = zeile.replace(name, str(wert))
            self.sagen('?' + zeile.lstrip('?'))
        self.sagen('taste Escape')

    def auszug(self):
        if '# schwaerzen' in self.skript:  # pages with marked areas ask first
            return
        name = f'auszug{len(self.dateien)}.pdf'
        self.dateien[name] = {}
        self.sagen('taste Escape', f'datei {name}', 'taste Strg+Umschalt+E', 'zeit 2500', 'taste Escape')

    def sichern(self):
        name = f'stand{len(self.dateien)}.pdf'
        self.dateien[name] = self.staende[self.jetzt] if self.nur_eintraege else {}
        self.sagen('taste Escape', f'datei {name}', 'taste Strg+Umschalt+S', 'zeit 500',
                   '?tippe "=Ohne Schwärzen speichern"', 'zeit 2500')


class Gespeichert:
    """What the file says: fields by their full names, with the places where they show."""

    def __init__(self, datei):
        self.datei = datei
        aus = subprocess.run(['qpdf', '--json=2', '--json-key=qpdf', '--json-key=pages', datei], capture_output=True).stdout
        inhalt = json.loads(aus)
        self.objekte = {k[4:]: v.get('value', v.get('stream', {}).get('dict')) for k, v in inhalt['qpdf'][1].items()}
        self.seiten = [self.wert(s['object']) for s in inhalt['pages']]
        self.felder = collections.OrderedDict()
        self.doppelte = []
        for i, seite in enumerate(self.seiten):
            for verweis in self.wert(seite.get('/Annots')) or []:
                platz = self.wert(verweis)
                if platz.get('/Subtype') == '/Widget':
                    self.dazu(i, platz)

    def wert(self, x):
        return self.wert(self.objekte.get(x)) if isinstance(x, str) and re.fullmatch(r'\d+ \d+ R', x) else x

    def dazu(self, seite, platz):
        namen, geerbt, knoten, oberstes = [], {}, platz, None
        while knoten:
            if '/T' in knoten:
                namen.insert(0, text(knoten['/T']))
                oberstes = oberstes or knoten
            for k, v in knoten.items():
                geerbt.setdefault(k, self.wert(v))
            knoten = self.wert(knoten.get('/Parent'))
        name = '.'.join(namen)
        feld = self.felder.setdefault(name, {'von': oberstes, 'art': geerbt.get('/FT'), 'plaetze': [], 'rest': geerbt,
                                             'wert': self.wert((oberstes or platz).get('/V'))})
        if feld['von'] is not oberstes:
            self.doppelte.append(name)
        feld['plaetze'].append((seite, platz))

    def rechnung(self, feld):
        skript = self.wert((self.wert((feld['rest'].get('/AA') or {}).get('/C')) or {}).get('/JS')) or ''
        treffer = re.search(r'AFSimple_Calculate\s*\(\s*"(\w+)",\s*(?:new Array\s*\()?\[?([^)\]]*)', text(skript))
        return (treffer[1], re.findall(r'"([^"]*)"', treffer[2])) if treffer else None


def text(x):
    return re.sub(r'^[ub]:', '', x) if isinstance(x, str) else ''


def zahl(x):
    x = text(x).lstrip('/').replace(',', '.')  # what a ticked option costs
    return float(x) if re.fullmatch(r'-?\d+(\.\d+)?', x) else None


def summen(g):
    for name, feld in g.felder.items():
        rechnung = g.rechnung(feld)
        if not rechnung:
            continue
        quellen = [n for q in rechnung[1] for n in ([q] if q in g.felder else
                                                    [n for n in g.felder if n.startswith(q + '.')] or [q])]
        fehlt = [q for q in quellen if q not in g.felder]
        if fehlt:
            yield f'{name} counts {fehlt}, which are not there'
        werte = [zahl(g.felder[q]['wert']) for q in quellen if q in g.felder]
        da = [w for w in werte if w is not None]
        art = {'AVG': lambda w: sum(w) / len(w), 'MIN': min, 'MAX': max}.get(rechnung[0], sum)
        soll = None if not da else art(da)
        if rechnung[0] == 'PRD':
            soll = None if None in werte or not da else math.prod(werte)
        ist = zahl(feld['wert'])
        if (soll is None) != (ist is None) or (soll is not None and abs(soll - ist) > 0.006):
            yield f'{name} is {ist} in place of {soll} = {rechnung[0]} {list(zip(quellen, werte))}'


def ausschnitt(bild, seite, r):
    """The inner part of a box on the picture of its page."""
    links, unten, rechts, oben = seite.get('/CropBox') or seite['/MediaBox']
    x1, y1, x2, y2 = r[0] - links, r[1] - unten, r[2] - links, r[3] - unten
    breite, hoehe = rechts - links, oben - unten
    for _ in range((seite.get('/Rotate') or 0) // 90 % 4):
        x1, y1, x2, y2, breite, hoehe = y1, breite - x2, y2, breite - x1, hoehe, breite
    f = 2  # 144 dpi
    mx, my, d = (x1 + x2) / 2, hoehe - (y1 + y2) / 2, min(x2 - x1, y2 - y1) / 4
    return bild.crop([int((mx - d) * f), int((my - d) * f), int((mx + d) * f) + 1, int((my + d) * f) + 1])


def knoepfe(g, ordner):
    bilder = {}
    for programm, befehl in (('poppler', ['pdftoppm', '-r', '144', '-cropbox', '-png', g.datei, ordner + '/p']),
                             ('mutool', ['mutool', 'draw', '-q', '-r', '144', '-o', ordner + '/m-%d.png', g.datei])):
        subprocess.run(befehl, capture_output=True)
        namen = sorted((n for n in os.listdir(ordner) if n.startswith(programm[0] + '-')),
                       key=lambda n: int(re.search(r'\d+', n)[0]))
        bilder[programm] = [Image.open(os.path.join(ordner, n)).convert('L') for n in namen]
    auszug = subprocess.run(['pdftk', g.datei, 'dump_data_fields_utf8'], capture_output=True, text=True).stdout
    pdftk = {}
    for stueck in auszug.split('---'):
        angaben = dict(z.split(': ', 1) for z in stueck.splitlines() if ': ' in z)
        pdftk[angaben.get('FieldName')] = angaben.get('FieldValue', '')
    for name, feld in g.felder.items():
        if feld['art'] != '/Btn':
            continue
        an = {p.get('/AS') for _, p in feld['plaetze']} - {'/Off', None}
        wert = feld['wert'] or '/Off'
        if len(an) > 1 or (an or {'/Off'}) != {wert}:
            yield f'{name} says {wert} and shows {an}'
        worte = [text(o) for o in feld['rest'].get('/Opt') or []]
        soll = worte[int(wert[1:])] if wert[1:].isdigit() and int(wert[1:]) < len(worte) else wert[1:]
        if len(set(worte)) == len(worte) and pdftk.get(name) not in (soll, '' if wert == '/Off' else soll):
            yield f'{name} is {wert}, and {pdftk.get(name)} for pdftk'
        for seite, platz in feld['plaetze']:
            ein = platz.get('/AS') not in ('/Off', None)
            for programm, liste in bilder.items():
                farben = ausschnitt(liste[seite], g.seiten[seite], g.wert(platz['/Rect'])).getextrema()
                if ein != (farben[0] < 160):
                    yield f'{name} on page {seite + 1} is {platz.get("/AS")}, and {programm} shows otherwise'


def auf_seite(g, seite, platz):
    kasten, ort = g.seiten[seite].get('/CropBox') or g.seiten[seite]['/MediaBox'], g.wert(platz['/Rect'])
    return kasten[0] <= ort[0] and kasten[1] <= ort[1] and ort[2] <= kasten[2] and ort[3] <= kasten[3]


def texte(g):
    alle = collections.Counter()
    for i in range(len(g.seiten)):
        soll, zerteilt = collections.Counter(), collections.Counter()  # programs read some of what a page's edge cuts
        for feld in g.felder.values():
            if feld['art'] == '/Tx':
                wert = text(feld['wert']).replace('.', ',')
                for s, platz in feld['plaetze']:
                    if s == i:
                        (soll if auf_seite(g, i, platz) else zerteilt)[wert] += 1
        del soll['']
        alle += soll + zerteilt
        for programm, befehl in (('poppler', ['pdftotext', '-cropbox', '-f', str(i + 1), '-l', str(i + 1), g.datei, '-']),
                                 ('mutool', ['mutool', 'draw', '-q', '-F', 'txt', g.datei, str(i + 1)])):
            ist = collections.Counter(WORT.findall(subprocess.run(befehl, capture_output=True, text=True).stdout))
            if soll - ist or ist - soll - zerteilt:
                yield f'page {i + 1}: {programm} reads {dict(ist - soll - zerteilt)} and misses {dict(soll - ist)}'
    ganz = subprocess.run(['qpdf', '--qdf', '--object-streams=disable', g.datei, '-'], capture_output=True).stdout
    for wort in set(re.findall(rb'w\d+w', ganz + ganz.replace(b'\0', b''))):
        if wort.decode() not in alle:
            yield f'{wort.decode()} is still in the file'


def fehler_in(datei, soll):
    g = Gespeichert(datei)
    for name, wert in soll.items():
        ist = text(g.felder[name]['wert']).strip('/').replace('.', ',').replace(',00', '').replace('Off', '')
        if ist != wert:
            yield f'{name} has "{ist}" in place of "{wert}"'
    yield from (f'two fields are called {n}' for n in sorted(set(g.doppelte)))
    yield from summen(g)
    with tempfile.TemporaryDirectory() as ordner:
        yield from knoepfe(g, ordner)
    yield from texte(g)


def main():
    bau = os.path.realpath(sys.argv[1])
    saat = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)
    formular = patientenbogen()
    empfang = Empfang(saat, formular)
    for _ in range(int(sys.argv[3]) if len(sys.argv) > 3 else 40):
        empfang.schritt()
    empfang.sichern()
    ordner = tempfile.mkdtemp(prefix=f'formularprobe_{saat}_')
    os.makedirs(ordner + '/heim/ostrel')
    with open(ordner + '/heim/ostrel/einstellungen.json', 'w', encoding='utf-8') as f:
        json.dump({'sprache': 'de'}, f)
    for name in ('bogen.pdf', 'zweiter.pdf'):
        with open(f'{ordner}/{name}', 'wb') as f:
            f.write(formular.pdf())
    with open(ordner + '/skript.txt', 'w', encoding='utf-8') as f:
        f.write('\n'.join(['starte bogen.pdf', 'groesse 1500 950', 'warte seitenanzeige', *empfang.skript, 'bild ende', '']))
    lauf = subprocess.run(['xvfb-run', '-a', '-s', '-screen 0 1600x1000x24', bau + '/pruefung/szenario', 'skript.txt',
                           '--bilder', ordner], cwd=ordner, env=dict(os.environ, XDG_DATA_HOME=ordner + '/heim'),
                          capture_output=True, text=True, timeout=900)
    with open(ordner + '/verlauf.txt', 'w', encoding='utf-8') as f:
        f.write(lauf.stdout + lauf.stderr)
    fehler = [f'ended with {lauf.returncode}'] if lauf.returncode else []
    for name, soll in empfang.dateien.items():
        if os.path.exists(f'{ordner}/{name}'):
            fehler += [f'{name}: {f}' for f in fehler_in(f'{ordner}/{name}', soll)]
        else:
            fehler.append(f'{name} was not saved')
    for zeile in fehler:
        print(zeile)
    print(f'seed {saat}: {"wrong" if fehler else "all right"}, {ordner}')
    return bool(fehler)


if __name__ == '__main__':
    sys.exit(main())
