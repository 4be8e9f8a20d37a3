#!/usr/bin/env python3
"""formularreise.py BUILD [SEED [ROUNDS]]: one form goes from hand to hand. Citizens and scripts fill it in, correct and
empty it with pdftk, qpdf, Poppler and MuPDF, each in its own way: values without their pictures, pictures asked of the next
program, values in one place of several. After each of them the form is opened in the real window. What that exports, puts
on a flattened copy and saves must be what the last hand wrote, in every place, for Poppler and MuPDF, too; totals are right
once "Neu berechnen" was pressed. Ends with 0 when all is as it should be. Needs formularprobe.py's programs, and for
Poppler's forms gir1.2-poppler-0.18 with /usr/bin/python3."""
import dataclasses
import html
import json
import math
import os
import random
import re
import subprocess
import sys
import tempfile
import unicodedata
import xml.etree.ElementTree as ET

from PIL import Image

from formularprobe import Formular, Gespeichert, ausschnitt, klammern, text, verweise

ZAHL = 'AFNumber_Format(2, 2, 0, 0, "", true);'
PROZENT = 'AFPercent_Format(0, 2);'
DATUM = 'AFDate_FormatEx("dd.mm.yyyy");'
# As other programs write them: a font that is not there, a size to be found, colours first.
SCHRIFTEN = ['/Helv 10 Tf 0 g', '0.1 0.2 0.6 rg /Helv 9 Tf', '/Helv 0 Tf 0 g', '/Fehlt 10 Tf 0 g', '0 g /Helv 10. Tf']
SATZ = {'text': ['Anna Meier', 'Łukasz Ünal', 'Müller-Lüdenscheidt', 'O\'Brien (Ltd.)', 'Иван Петров', 'Ayşe Öztürk',
                 '007', '12', '120', 'Weg 5', 'Weg 55', 'ja', 'A.B. 1.000', 'Köln – Süd'],
        'absatz': ['Hund seit Mai', 'Hund seit Mai\nzweite Zeile', 'Sehr lieb, 5 € Futter\n\nam Tag', 'nein', 'kein Hund'],
        'kamm': ['DE02100500000054540402', 'DE88', 'AT61190430023457320', '12345'],
        'zahl': [5, 50, 500, 1234.5, 12345.67, 0.5, 99.99, -20, 1000, 60000],
        'prozent': [0.07, 0.19, 0.5, 1],
        'datum': ['01.02.2027', '02.01.2027', '31.12.2026', '13.03.2027']}


@dataclasses.dataclass(eq=False)
class Feld:
    name: str
    art: str
    orte: list
    optionen: list = dataclasses.field(default_factory=list)  # of choices (code, text), of buttons their states
    rechnung: tuple = None


class Antrag(Formular):
    """Registers a dog. What other programs leave open or do oddly is as chance has it."""

    def __init__(self, zufall):
        super().__init__()
        self.zufall, self.alle, self.aeste, self.hoch = zufall, {}, {}, [790, 790, 790]

    def ort(self, seite, breite=200, hoehe=18):
        self.hoch[seite] -= hoehe + 8
        return seite, 40, self.hoch[seite], breite, hoehe

    def ast(self, teile, eintraege=''):
        if not teile:
            return ''
        name = '.'.join(teile)
        if name not in self.aeste:
            oben = self.ast(teile[:-1])
            n = self.neu('')
            self.aeste[name] = [n, f'/T ({teile[-1]}) {oben} {eintraege}', []]
            if oben:
                self.aeste['.'.join(teile[:-1])][2].append(n)
            else:
                self.felder.append(n)
        return f'/Parent {self.aeste[name][0]} 0 R'

    def feld(self, name, art, seiten, eintraege, optionen=(), rechnung=None, breite=200, hoehe=18, skript='', erbe=''):
        orte = [self.ort(s, breite, hoehe) for s in seiten]
        *oben, eigener = name.split('.')
        eigen = f'/T ({eigener}) {self.ast(oben, erbe)} {eintraege} {self.aktionen(skript, rechnung)}'
        if not erbe:
            eigen += ' /DA (' + self.zufall.choice(SCHRIFTEN) + ')'
        n = self.schalter(orte, eigen, optionen) if art in ('haken', 'wahl') else self.textfeld(orte, eigen)
        (self.aeste['.'.join(oben)][2] if oben else self.felder).append(n)
        if rechnung:
            self.folge.append(n)
        self.alle[name] = Feld(name, art, orte, list(optionen), rechnung)

    @staticmethod
    def aktionen(skript, rechnung):
        aus = f'/F << /S /JavaScript /JS ({klammern(skript)}) >> ' if skript else ''
        if rechnung:
            summe = f'AFSimple_Calculate("{rechnung[0]}", new Array({json.dumps(rechnung[1])[1:-1]}));'
            aus += f'/C << /S /JavaScript /JS ({klammern(summe)}) >>'
        return f'/AA << {aus} >>' if aus else ''

    def textfeld(self, orte, eigen):
        """Fields with one place may be one object with it."""
        def platz(ort, rest):
            s, x, y, b, h = ort
            return self.platz(s, x, y, b, h, '/MK << /BC [0.5] >> ' + rest)
        if len(orte) == 1 and self.zufall.random() < 0.6:
            return platz(orte[0], eigen)
        n = self.neu('')
        kinder = [platz(o, f'/Parent {n} 0 R') for o in orte]
        self.objekte[n - 1] = f'<< {eigen} /Kids [{verweise(kinder)}] >>'
        return n

    def schalter(self, orte, eigen, optionen):
        n = self.neu('')
        kinder = []
        for (s, x, y, _, _), zustand in zip(orte, optionen * len(orte)):
            ein, aus = (self.neu(f'<< /Type /XObject /Subtype /Form /BBox [0 0 14 14] /Length {len(i)} >>\n'
                                 f'stream\n{i}\nendstream')
                        for i in ('0.5 0.5 13 13 re S 3 3 8 8 re f', '0.5 0.5 13 13 re S'))
            kinder.append(self.platz(s, x, y, 14, 14, f'/Parent {n} 0 R /AS /Off /AP << /N << /{zustand} {ein} 0 R '
                                     f'/Off {aus} 0 R >> >>'))
        self.objekte[n - 1] = f'<< {eigen} /V /Off /Kids [{verweise(kinder)}] >>'
        return n

    def pdf(self):
        for n, eintraege, kinder in self.aeste.values():
            self.objekte[n - 1] = f'<< {eintraege} /Kids [{verweise(kinder)}] >>'
        return super().pdf()


def hundesteuer(zufall):
    a = Antrag(zufall)
    a.feld('Halter', 'text', [0, 0, 1], '/FT /Tx')
    a.feld('Anschrift', 'absatz', [0], '/FT /Tx /Ff 4096', hoehe=60)
    a.feld('Konto.IBAN', 'kamm', [0], '/FT /Tx /Ff 16777216 /MaxLen 22', breite=330)
    a.feld('Konto.Inhaber', 'text', [0, 1], '/FT /Tx')
    a.feld('Hund.1.Name', 'text', [0], '', erbe='/FT /Tx /DA (/Helv 10 Tf 0 g) /Q 1')
    a.feld('Hund.1.Chip', 'text', [0], '', erbe='/FT /Tx')
    a.feld('Geburt', 'datum', [0, 1], '/FT /Tx', skript=DATUM)
    for name in ('Steuer1', 'Steuer2'):
        a.feld(name, 'zahl', [0], '/FT /Tx /Q 2', skript=ZAHL, breite=90)
    a.feld('Satz', 'prozent', [0], '/FT /Tx', skript=PROZENT, breite=60)
    a.feld('Abzug', 'zahl', [1], '/FT /Tx', skript=ZAHL, breite=90, rechnung=('PRD', ['Summe', 'Satz']))
    a.feld('Summe', 'zahl', [0, 1], '/FT /Tx', skript=ZAHL, breite=90, rechnung=('SUM', ['Steuer1', 'Steuer2']))
    a.feld('Ortsteil', 'menue', [1, 1],
           '/FT /Ch /Ff 131072 /Opt [[(01) (Nord)] [(02) (Neustadt)] [(03) (S\\374d)] [(04) (Altstadt)]]',
           [('01', 'Nord'), ('02', 'Neustadt'), ('03', 'Süd'), ('04', 'Altstadt')])
    a.feld('Rasse', 'menue', [1], '/FT /Ch /Ff 393216 /Opt [(Dackel) (Pudel) (Boxer)]',
           [(x, x) for x in ('Dackel', 'Pudel', 'Boxer')])
    a.feld('Gruende', 'liste', [1], '/FT /Ch /Ff 2097152 /Opt [(Blind) (Jagd) (Heim) (Rettung)]',
           [(x, x) for x in ('Blind', 'Jagd', 'Heim', 'Rettung')], hoehe=64)
    a.feld('Einzug', 'haken', [1, 2], '/FT /Btn', ['Ja'])
    a.feld('Zahlweise', 'wahl', [1, 1, 1], '/FT /Btn /Ff 49152', ['jährlich', 'halb', 'Quartal'])
    a.feld('Anrede', 'wahl', [1, 1], '/FT /Btn /Ff 49152 /Opt [(Frau) (Herr)]', ['0', '1'])
    return a


# ---------------------------------------------------------------- what a value is for others

def komma(x, stellen=2):
    return f'{x:.{stellen}f}'.replace('.', ',')


def getippt(feld, wert, zufall=None):
    """As somebody types it who does not know the field's format."""
    if wert is None:
        return ''
    if feld.art == 'zahl':
        return komma(wert) if not zufall or zufall.random() < 0.5 else f'{wert:.2f}'
    if feld.art == 'prozent':  # programs without scripts keep what scripts would
        return f'{wert:g}' if zufall else f'{wert * 100:.0f}%'
    return wert


def dicht(t):
    t = unicodedata.normalize('NFKC', t or '')
    return ''.join('-' if c in '–−‐' else c for c in t if not c.isspace())


def gezeigt(feld, wert):
    """Every text that says this."""
    if wert is None:
        return {''}
    if feld.art == 'zahl':
        g = f'{wert:,.2f}'
        return {komma(wert), f'{wert:.2f}', f'{wert:g}', g.replace(',', ' ').replace('.', ',').replace(' ', '.')}
    if feld.art == 'prozent':
        return {f'{wert * 100:.0f}%', f'{wert * 100:.0f}', f'{wert:g}', komma(wert)}
    if feld.art == 'menue':
        return {dicht(dict(feld.optionen).get(wert, wert))}
    return {dicht(wert)}


# ---------------------------------------------------------------- the hands

def fdf(aenderungen):
    def zeichen(t):
        return '<FEFF' + t.encode('utf-16-be').hex() + '>'
    felder = []
    for f, wert, roh in aenderungen:
        v = f'/{roh}' if f.art in ('haken', 'wahl') else zeichen(roh)
        felder.append(f'<< /T {zeichen(f.name)} /V {v} >>')
    return ('%FDF-1.2\n1 0 obj << /FDF << /Fields [' + '\n'.join(felder) + '] >> >> endobj\n'
            'trailer << /Root 1 0 R >>\n%%EOF\n').encode()


def mit_pdftk(von, nach, aenderungen, zufall):
    daten = nach + '.fdf'
    with open(daten, 'wb') as f:
        f.write(fdf(aenderungen))
    rest = ['need_appearances'] if zufall.random() < 0.4 else []
    laufen(['pdftk', von, 'fill_form', daten, 'output', nach, *rest])
    return ' '.join(rest)


POPPLER = r'''
import gi, json, sys
gi.require_version('Poppler', '0.18')
from gi.repository import Poppler
von, nach, liste = sys.argv[1], sys.argv[2], json.load(open(sys.argv[3]))
d = Poppler.Document.new_from_file('file://' + von, None)
for i in range(d.get_n_pages()):
    for m in d.get_page(i).get_form_field_mapping():
        f = m.field
        wert = liste.get(f.get_name())
        art = f.get_field_type().value_nick
        if wert is None: continue
        if art == 'text':
            if f.text_get_text() != wert: f.text_set_text(wert)
        elif art == 'choice':
            if f.choice_get_n_items() and wert['texte'] and wert['ort'] is not None:
                f.choice_unselect_all()
                for o in wert['ort']: f.choice_select_item(o)
            elif wert['texte']: f.choice_set_text(wert['texte'])
            else: f.choice_unselect_all()
        elif art == 'button':
            an = wert['orte'][f'{i} {round(m.area.x1)} {round(m.area.y1)}']
            kasten = f.button_get_button_type().value_nick == 'check'
            if f.button_get_state() != an and (an or kasten): f.button_set_state(an)
d.save('file://' + nach)
'''


def mit_poppler(von, nach, aenderungen, _):
    liste = {}
    for f, wert, roh in aenderungen:
        if f.art in ('menue', 'liste'):
            orte = [i for i, (code, _) in enumerate(f.optionen) if code in (wert or [] if f.art == 'liste' else [wert])]
            liste[f.name] = {'texte': roh if isinstance(roh, str) else 'x', 'ort': orte or None}
        elif f.art in ('haken', 'wahl'):
            liste[f.name] = {'orte': {f'{s} {x} {y}': z == wert for (s, x, y, _, _), z in zip(f.orte, zustaende(f))}}
        else:
            liste[f.name] = roh
    with open(nach + '.json', 'w', encoding='utf-8') as d:
        json.dump(liste, d)
    laufen(['/usr/bin/python3', '-c', POPPLER, von, nach, nach + '.json'])
    return ''


MUPDF = r'''
var d = new Document(scriptArgs[0]);
if (scriptArgs[3] == "js") d.enableJS();
var liste = JSON.parse(read(scriptArgs[2]));
for (var i = 0; i < d.countPages(); ++i) {
  var p = d.loadPage(i), w = p.getWidgets();
  for (var k = 0; k < w.length; ++k) {
    var n = "w" + i + "_" + Math.round(w[k].getRect()[0]) + "_" + Math.round(w[k].getRect()[1]);
    if (!(n in liste)) continue;
    var art = w[k].getFieldType(), wert = liste[n];
    if (art == "text") w[k].setTextValue(wert);
    else if (art == "combobox" || art == "listbox") w[k].setChoiceValue(wert);
    else if ((w[k].getValue() || "Off") != wert) w[k].toggle();
  }
  p.update();
}
d.save(scriptArgs[1], "incremental");
'''


def mit_mupdf(von, nach, aenderungen, zufall):
    liste = {}
    for f, wert, roh in aenderungen:
        for (s, x, y, _, h), an in zip(f.orte, zustaende(f) or f.orte):
            if f.art in ('haken', 'wahl'):
                if an == wert or (wert is None and f.art == 'haken'):
                    liste[f'w{s}_{x}_{842 - y - 14}'] = roh
                    break
            else:
                liste[f'w{s}_{x}_{842 - y - h}'] = roh
                break  # a person types into one place
    with open(nach + '.json', 'w', encoding='utf-8') as d:
        json.dump(liste, d)
    with open(nach + '.js', 'w', encoding='utf-8') as d:
        d.write(MUPDF)
    art = 'js' if zufall.random() < 0.5 else 'ohne'
    laufen(['cp', von, nach])
    laufen(['mutool', 'run', nach + '.js', von, nach, nach + '.json', art])
    return art


def mit_skript(von, nach, aenderungen, zufall):
    """Writes values into the file, and thinks of the pictures or not."""
    art = zufall.choice(['nur /V', 'nur /V', 'fragt', 'ohne Bild', 'qpdf malt'])
    aus = subprocess.run(['qpdf', '--json-output', '--json-stream-data=inline', von], capture_output=True, check=False).stdout
    daten = json.loads(aus)
    objekte = daten['qpdf'][1]

    def wert(x):
        return objekte.get('obj:' + x, {}).get('value') if isinstance(x, str) and re.fullmatch(r'\d+ \d+ R', x) else x
    namen = {}
    for k, o in objekte.items():
        d = o.get('value')
        if isinstance(d, dict) and '/T' in d:
            teile, oben = [text(d['/T'])], wert(d.get('/Parent'))
            while oben:
                teile.insert(0, text(oben['/T'])) if '/T' in oben else None
                oben = wert(oben.get('/Parent'))
            namen['.'.join(teile)] = d
    for f, neu, roh in aenderungen:
        d = namen[f.name]
        kinder = [wert(k) for k in wert(d.get('/Kids')) or []] or [d]
        if f.art in ('haken', 'wahl'):
            d['/V'] = '/' + roh
            for k, z in zip(kinder, zustaende(f)):
                if k is not d:
                    k.pop('/V', None)
                k['/AS'] = '/' + (z if z == neu and art != 'fragt' else 'Off')
            continue
        if f.art == 'liste':
            d['/V'] = ['u:' + r for r in neu] if neu else 'u:'
        else:
            d['/V'] = 'u:' + roh
        for k in kinder:
            if k is not d:
                k.pop('/V', None)  # nobody could tell which of two values is the newer one
            if art == 'ohne Bild':
                k.pop('/AP', None)
    wurzel = wert(objekte['trailer']['value']['/Root'])
    if art in ('fragt', 'qpdf malt'):
        wert(wurzel['/AcroForm'])['/NeedAppearances'] = True
    with open(nach + '.json', 'w', encoding='utf-8') as d:
        json.dump(daten, d)
    laufen(['qpdf', '--json-input', nach + '.json', nach] if art != 'qpdf malt' else
           ['qpdf', '--json-input', '--generate-appearances', nach + '.json', nach])
    return art


def mit_anderem(von, nach, _, zufall):
    art = zufall.choice(['linear', 'sauber', 'gepackt'])
    laufen({'linear': ['qpdf', '--linearize', von, nach], 'sauber': ['mutool', 'clean', '-ggg', von, nach],
            'gepackt': ['qpdf', '--object-streams=generate', von, nach]}[art])
    return art


HAENDE = {'pdftk': mit_pdftk, 'poppler': mit_poppler, 'mupdf': mit_mupdf, 'skript': mit_skript, 'anderes': mit_anderem}


def laufen(befehl):
    aus = subprocess.run(befehl, capture_output=True, text=True, check=False)
    if aus.returncode not in (0, 3):
        raise RuntimeError(' '.join(befehl[:3])[:100] + ': ' + (aus.stderr + aus.stdout)[-600:])


def zustaende(f):
    return (f.optionen * len(f.orte))[:len(f.orte)] if f.art in ('haken', 'wahl') else None


def neuer_wert(f, hand, zufall):
    """The value, and how this hand writes it."""
    if f.art in ('haken', 'wahl'):
        wert = zufall.choice([None, *f.optionen] if f.art == 'haken' else f.optionen)
        return wert, wert or 'Off'
    if f.art == 'menue':
        wert = zufall.choice([o[0] for o in f.optionen])
        return wert, wert
    if f.art == 'liste':
        wert = zufall.sample([o[0] for o in f.optionen], zufall.choice([1, 1, 2]) if hand in ('skript', 'poppler') else 1)
        wert = [o[0] for o in f.optionen if o[0] in wert]
        return wert, wert[0]
    wert = zufall.choice([None, *SATZ[f.art], *SATZ[f.art]])
    return wert, getippt(f, wert, zufall if hand != 'ostrel' else None)


# ---------------------------------------------------------------- the judges

def woerter(programm, datei, seiten):
    """What stands where: (page, x, y from below, text)."""
    if programm == 'poppler':
        aus = subprocess.run(['pdftotext', '-bbox', datei, '-'], capture_output=True, text=True, check=False).stdout
        seite = -1
        for z in aus.splitlines():
            seite += '<page ' in z
            if m := re.search(r'<word xMin="([\d.-]+)" yMin="([\d.-]+)" xMax="([\d.-]+)" yMax="([\d.-]+)">(.*)</word>', z):
                wort = html.unescape(m[5])
                yield seite, (float(m[1]) + float(m[3])) / 2, seiten - (float(m[2]) + float(m[4])) / 2, wort
        return
    aus = subprocess.run(['mutool', 'draw', '-q', '-F', 'stext', datei], capture_output=True, check=False).stdout
    for seite, s in enumerate(ET.fromstring(aus.decode('utf-8', 'replace')).iter('page')):
        for c in s.iter('char'):
            q = [float(x) for x in c.get('quad').split()]
            yield seite, (q[0] + q[2]) / 2, seiten - (q[1] + q[5]) / 2, c.get('c') or ''


def texte_bei(programm, datei, felder):
    alle = list(woerter(programm, datei, 842))
    for f in felder:
        for s, x, y, b, h in f.orte:
            hier = [(round(-wy / 6), wx, w) for ws, wx, wy, w in alle
                    if ws == s and x <= wx <= x + b and y - 2 <= wy <= y + h + 2]
            yield f, (s, x, y), dicht(''.join(w for _, _, w in sorted(hier)))


def sichtbar(datei, soll, ordner, was):
    felder = [f for f in soll if f.art not in ('haken', 'wahl', 'liste')]
    for programm in ('poppler', 'mutool'):
        for f, ort, ist in texte_bei(programm, datei, felder):
            fremd = programm == 'mutool' and '\uFFFD' in ist  # Poppler's own fonts do not say what their letters are
            if not fremd and ist not in {dicht(t) for t in gezeigt(f, soll[f])}:
                yield f'{was}: {programm} reads "{ist}" in {f.name} {ort} in place of {soll[f]!r}'
    for n in os.listdir(ordner):
        if n.startswith('blick-'):
            os.unlink(os.path.join(ordner, n))
    laufen(['pdftoppm', '-r', '144', '-png', datei, ordner + '/blick'])
    bilder = [Image.open(os.path.join(ordner, n)).convert('L') for n in sorted(os.listdir(ordner)) if n.startswith('blick-')]
    for f in soll:
        for (s, x, y, _, _), z in zip(f.orte, zustaende(f) or []):
            ist = ausschnitt(bilder[s], {'/MediaBox': [0, 0, 595, 842]}, [x, y, x + 14, y + 14]).getextrema()[0] < 160
            if ist != (soll[f] == z):
                yield f'{was}: {f.name} {(s, x, y)} is {"on" if ist else "off"}, and {soll[f]} was chosen'


def gleich(f, ist, soll):
    if f.art in ('haken', 'wahl'):
        worte = {'0': 'Frau', '1': 'Herr'} if f.name == 'Anrede' else {}
        return ist.strip('/') in ((soll, worte.get(soll, soll)) if soll else ('Off', ''))
    if f.art == 'liste':
        return ist.split('\n') == (soll or [''])
    if f.art in ('zahl', 'prozent') and soll is not None:
        zahl = ist.replace(',', '.')
        return bool(re.fullmatch(r'-?\d+(\.\d+)?', zahl)) and abs(float(zahl) - soll) < 0.006
    return dicht(ist) == dicht(soll or '')


def exportiert(datei, soll):
    werte = {}

    def gehen(knoten, vor):
        for k in knoten:
            if k.tag.endswith('}field'):
                name = vor + k.get('name')
                v = [x.text or '' for x in k if x.tag.endswith('}value')]
                if v:
                    werte[name] = '\n'.join(v)
                gehen(k, name + '.')
    for k in ET.parse(datei).getroot():
        if k.tag.endswith('}fields'):
            gehen(k, '')
    for f, wert in soll.items():
        if not gleich(f, werte.get(f.name, '(fehlt)'), wert):
            yield f'exported: {f.name} is "{werte.get(f.name, "(fehlt)")}" in place of {wert!r}'


def wort(x):
    if not isinstance(x, str) or not x.startswith('b:'):
        return text(x)
    zeichen = bytes.fromhex(x[2:])
    return zeichen[2:].decode('utf-16-be') if zeichen[:2] == b'\xfe\xff' else zeichen.decode('latin-1').replace('\x85', '–')


def gespeichert(datei, soll):
    g = Gespeichert(datei)
    for f, wert in soll.items():
        feld = g.felder.get(f.name)
        v = feld and feld['wert']
        ist = '\n'.join(wort(x) for x in v) if isinstance(v, list) else wort(v)
        if not feld or not gleich(f, ist, wert):
            yield f'saved: {f.name} is "{ist}" in place of {wert!r}'


def mit_summen(soll):
    nach = {f.name: f for f in soll}
    for name in ('Summe', 'Abzug'):
        f = nach[name]
        art, quellen = f.rechnung
        werte = [soll[nach[q]] for q in quellen]
        da = [w for w in werte if w is not None]
        if art == 'SUM':
            soll[f] = round(sum(da), 2) if da else None
        else:
            mal = werte[0] * werte[1] if None not in werte else None
            soll[f] = None if mal is None else round(mal + math.copysign(1e-9, mal), 2)
    return soll


def im_fenster(bau, ordner, datei, runde, aenderungen, zuruecksetzen):
    skript = [f'starte {datei}', 'groesse 1500 950', 'warte seitenanzeige', 'zeit 300', '?tippe "=Neu berechnen"',
              'zeit 300',
              f'bild {runde}_offen', f'datei {runde}.xfdf', 'befehl formular_exportieren', 'zeit 800',
              f'datei {runde}_flach.pdf', 'befehl abflachen', 'zeit 500', 'tippe abflachen_ok', 'zeit 2500', 'taste Escape']
    if zuruecksetzen:
        skript += ['befehl formular_zuruecksetzen', 'zeit 300', 'taste Enter', 'zeit 300']
    for f, wert, roh in aenderungen:
        s, x, y, b, h = f.orte[0]
        if f.art in ('haken', 'wahl'):
            s, x, y, b, h = f.orte[zustaende(f).index(wert)] if wert else f.orte[0]
            skript += [f'seite_tippe {s + 1} {x + 7} {y + 7}']
        else:
            skript += [f'seite_tippe {s + 1} {x + 12} {y + h - 9}', 'taste Strg+A']
            for i, zeile in enumerate(roh.split('\n')):
                skript += ['taste Enter'] if i else []
                skript += ['schreibe ' + json.dumps(zeile, ensure_ascii=False)] if zeile else []
            skript += [] if roh else ['taste Entf']
            skript += ['taste Tab', 'taste Escape']
    skript += [f'bild {runde}_getan', f'datei {runde}_neu.pdf', 'taste Strg+Umschalt+S', 'zeit 2500',
               f'erwarte_datei {runde}_neu.pdf', '']
    pfad = f'{ordner}/{runde}.txt'
    with open(pfad, 'w', encoding='utf-8') as f:
        f.write('\n'.join(skript))
    lauf = subprocess.run(['xvfb-run', '-a', '-s', '-screen 0 1600x1000x24', bau + '/pruefung/szenario', pfad, '--bilder', ordner],
                          cwd=ordner, env=dict(os.environ, XDG_DATA_HOME=ordner + '/heim'), capture_output=True, text=True,
                          timeout=300, check=False)
    if lauf.returncode:
        yield f'window: {(lauf.stdout + lauf.stderr)[-500:]}'


class Reise:
    """Remembers what each field is to say."""

    def __init__(self, bau, saat):
        self.bau, self.saat, self.zufall = bau, saat, random.Random(saat)
        antrag = hundesteuer(self.zufall)
        self.ordner = tempfile.mkdtemp(prefix=f'formularreise_{saat}_')
        os.makedirs(self.ordner + '/heim/ostrel')
        with open(self.ordner + '/heim/ostrel/einstellungen.json', 'w', encoding='utf-8') as f:
            json.dump({'sprache': 'de'}, f)
        self.jetzt = f'{self.ordner}/0_neu.pdf'
        with open(self.jetzt, 'wb') as f:
            f.write(antrag.pdf())
        self.soll = {f: None for f in antrag.alle.values()}
        self.frei = [f for f in self.soll if not f.rechnung]

    def setzen(self, aenderungen):
        for f, wert, _ in aenderungen:
            self.soll[f] = wert
        mit_summen(self.soll)

    def unterwegs(self, runde):
        """One to three others have it, one after the other."""
        getan, verteilt = [], set()
        for i in range(self.zufall.choice([1, 1, 2, 3])):
            hand = self.zufall.choice(['pdftk', 'poppler', 'mupdf', 'skript', 'skript', 'anderes'])
            aenderungen = []
            for f in self.zufall.sample(self.frei, self.zufall.randrange(3, 9)) if hand != 'anderes' else []:
                if f.art == 'liste' and hand == 'pdftk':  # that cannot choose in lists
                    continue
                # Poppler writes into the places. What others write into the field then, nobody can tell from what was there.
                if hand == 'poppler':
                    verteilt.add(f)
                elif f in verteilt:
                    continue
                aenderungen.append((f, *neuer_wert(f, hand, self.zufall)))
            datei = f'{self.ordner}/{runde}_fremd{i}.pdf'
            art = HAENDE[hand](self.jetzt, datei, aenderungen, self.zufall)
            self.jetzt = datei
            self.setzen(aenderungen)
            getan.append(f'{hand} {art}: {gesagt(aenderungen)}')
        return getan

    def eigene(self):
        """What is typed here: whether all is emptied before, and the entries."""
        felder = [f for f in self.frei if f.art not in ('menue', 'liste')]
        aenderungen = [(f, *neuer_wert(f, 'ostrel', self.zufall))
                       for f in self.zufall.sample(felder, self.zufall.randrange(0, 4))]
        aenderungen = [(f, w, r) for f, w, r in aenderungen if w != self.soll[f]]
        leeren = self.zufall.random() < 0.1
        if leeren:
            self.soll = {f: None for f in self.soll}
            aenderungen = [a for a in aenderungen if a[0].art not in ('haken', 'wahl') or a[1]]
        return leeren, aenderungen

    def runde(self, nummer):
        getan = self.unterwegs(nummer)
        da = Gespeichert(self.jetzt).felder  # an empty total says nothing false
        davor = {f: w for f, w in self.soll.items() if not f.rechnung or text(da[f.name]['wert']) not in ('', '0')}
        leeren, eigene = self.eigene()
        self.setzen(eigene)
        danach = self.soll if leeren or eigene else davor
        print(f'{self.saat}/{nummer} ' + '\n    '.join(getan) + f'{"; reset" if leeren else ""}; here {gesagt(eigene)}')
        stamm = f'{self.ordner}/{nummer}'
        fehler = list(im_fenster(self.bau, self.ordner, self.jetzt, nummer, eigene, leeren))
        if not fehler:
            self.jetzt = stamm + '_neu.pdf'
            fehler += exportiert(stamm + '.xfdf', davor)
            fehler += sichtbar(stamm + '_flach.pdf', davor, self.ordner, 'shown')
            fehler += gespeichert(self.jetzt, danach)
            fehler += sichtbar(self.jetzt, danach, self.ordner, 'saved')
        return fehler


def gesagt(aenderungen):
    return ', '.join(f'{f.name}={wert!r}' for f, wert, _ in aenderungen)


def main():
    saat = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)
    reise = Reise(os.path.realpath(sys.argv[1]), saat)
    fehler = []
    for runde in range(1, 1 + (int(sys.argv[3]) if len(sys.argv) > 3 else 5)):
        fehler = reise.runde(runde)
        for zeile in fehler:
            print('   ' + zeile)
        if fehler:
            break
    print(f'seed {saat}: {"wrong" if fehler else "all right"}, {reise.ordner}')
    return bool(fehler)


if __name__ == '__main__':
    sys.exit(main())
