#!/usr/bin/env python3
"""tabellenprobe.py PROGRAM [NUMBER…]: makes reports of shops as chance has it (German, English and Swiss amounts, empty
cells, totals, debit and credit), has LibreOffice print them, and leseprobe copy them and turn them into workbooks. Names
each value that is missing, has another sign or stands in another column than its neighbours. Without numbers: 1 to 40."""
import collections
import datetime
import os
import random
import re
import subprocess
import sys
import tempfile
import xml.etree.ElementTree as ET
import zipfile
from xml.sax.saxutils import escape

TEXTE = 'Butter 250 g|Tee|Milch 3,5 %|Kaffee geröstet|Miete Laden|Eier (10 St.)|Strom und Gas|Porto|Wasser 6 x 1,5 l'.split('|')
SPALTEN = {'Filiale': False, 'Datum': False, 'Ware': False, 'Menge': True, 'Soll': True, 'Haben': True, 'Notiz': False,
           'Vorjahr': True}  # whether they are amounts
GROESSE = 9


class Schrift:
    """How a report writes its amounts."""

    def __init__(self, r):
        self.gruppe, self.dezimal = r.choice(['.,', ',.', '’.', ' ,'])
        self.minus = r.choice(['-{}', '{}-', '−{}'])

    def betrag(self, wert):
        text = f'{abs(wert):,.2f}'.translate({44: self.gruppe, 46: self.dezimal})
        return self.minus.format(text) if wert < 0 else text

    def lesen(self, text):
        """The value; nothing for texts."""
        text = re.sub(r'[−–]', '-', text.strip())
        ziffern = re.fullmatch(r"(-?)([\d.,’' ]+)(-?)", text)
        if not ziffern:
            return None
        zahl = re.sub(f"[{re.escape(self.gruppe)}’' ]", '', ziffern[2]).replace(self.dezimal, '.')
        try:
            return float(zahl) * (-1 if ziffern[1] or ziffern[3] else 1)
        except ValueError:
            return None


def bericht(r, schrift):
    """The rows: texts and numbers, None for an empty cell."""
    namen = [n for n in SPALTEN if n == 'Ware' or r.random() < 0.7]
    tag = datetime.date(2026, 1, 2)
    reihen, summen = [], collections.Counter()
    for _ in range(r.randrange(5, 30)):
        soll = r.random() < 0.5
        werte = {'Filiale': f'{r.randrange(1, 9999):04d}', 'Datum': tag.strftime('%d.%m.%Y'), 'Ware': r.choice(TEXTE),
                 'Menge': r.randrange(1, 999), 'Soll': round(r.random() * r.choice([9, 90000]), 2) if soll else None,
                 'Haben': None if soll else -round(r.random() * 9000, 2), 'Notiz': r.choice(TEXTE + [None] * 9),
                 'Vorjahr': r.choice([None, round(r.uniform(-999, 99999), 2)])}
        tag += datetime.timedelta(r.randrange(3))
        reihen.append([werte[n] for n in namen])
        for n in namen:
            summen[n] += (werte[n] or 0) if SPALTEN[n] else 0
    reihen.append(['Summe' if i == 0 else round(summen[n], 2) if SPALTEN[n] else None for i, n in enumerate(namen)])
    schreiben = lambda w: schrift.betrag(w) if isinstance(w, float) else w if w is None else str(w)
    return namen, [[schreiben(w) for w in reihe] for reihe in reihen]


def breite(text):
    return GROESSE * sum(0.34 if c in "iljtfrI.,:;()'’-" else 0.92 if c in 'mwMW%' else 0.62 for c in text)


def blatt(namen, reihen, luft):
    """A spreadsheet whose columns are hardly wider than their texts."""
    spalten = ''.join(f'<style:style style:name="c{i}" style:family="table-column"><style:table-column-properties '
                      f'style:column-width="{max(breite(z[i] or "") for z in [namen] + reihen) + luft:.1f}pt"/></style:style>'
                      for i in range(len(namen)))
    arten = ''.join(f'<style:style style:name="{a}" style:family="table-cell"><style:table-cell-properties '
                    f'style:text-align-source="fix"/><style:paragraph-properties fo:text-align="{a}"/><style:text-properties '
                    f'fo:font-size="{GROESSE}pt"/></style:style>' for a in ('start', 'end'))
    zelle = lambda n, t: (f'<table:table-cell table:style-name="{"end" if SPALTEN[n] else "start"}" office:value-type="string">'
                          f'<text:p>{escape(t)}</text:p></table:table-cell>') if t else '<table:table-cell/>'
    zeilen = ''.join('<table:table-row>' + ''.join(map(zelle, namen, z)) + '</table:table-row>' for z in [namen] + reihen)
    oasis = 'urn:oasis:names:tc:opendocument:xmlns:'
    raeume = ' '.join(f'xmlns:{k}="{oasis}{v}:1.0"' for k, v in {
        'office': 'office', 'style': 'style', 'text': 'text', 'table': 'table', 'fo': 'xsl-fo-compatible'}.items())
    return ('<?xml version="1.0" encoding="UTF-8"?>'
            f'<office:document {raeume} office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.spreadsheet">'
            f'<office:automatic-styles>{spalten}{arten}<style:style style:name="t" style:family="table" '
            'style:master-page-name="m"/><style:page-layout style:name="s"><style:page-layout-properties '
            'fo:page-width="21cm" fo:page-height="29.7cm" fo:margin="1cm" style:scale-to-X="1" style:scale-to-Y="0"/>'
            '</style:page-layout></office:automatic-styles><office:master-styles><style:master-page style:name="m" '
            'style:page-layout-name="s"/></office:master-styles><office:body><office:spreadsheet><table:table table:name="B" table:style-name="t">'
            + ''.join(f'<table:table-column table:style-name="c{i}"/>' for i in range(len(namen))) + zeilen
            + '</table:table></office:spreadsheet></office:body></office:document>')


def mappe(pfad):
    """The rows of a workbook: what stands in which column."""
    raum = '{http://schemas.openxmlformats.org/spreadsheetml/2006/main}'
    zelle = lambda c: ''.join(t.text for t in c.iter(raum + 't')) if c.get('t') else float(c.find(raum + 'v').text)
    with zipfile.ZipFile(pfad) as z:
        for name in sorted(n for n in z.namelist() if 'worksheets/sheet' in n):
            for reihe in ET.fromstring(z.read(name)).iter(raum + 'row'):
                yield {re.match('[A-Z]+', c.get('r'))[0]: zelle(c) for c in reihe}


def fehler(namen, soll, ist, schrift):
    """Each amount belongs into the row and the column that it had."""
    orte = {}
    gelesen = lambda w: w if isinstance(w, float) else schrift.lesen(w)
    mehrere = lambda werte: len([w for w in werte if w not in ('', None)]) > 1
    ist = [reihe for reihe in ist if mehrere(reihe.values())][1:]  # without the headings
    soll = [reihe for reihe in soll if mehrere(reihe)]
    if len(ist) != len(soll):
        return [f'{len(ist)} rows for {len(soll)}']
    aus = []
    for reihe, hier in zip(soll, ist):
        for name, text in zip(namen, reihe):
            if not text or not SPALTEN[name]:
                continue
            da = [o for o, w in hier.items() if gelesen(w) == schrift.lesen(text)]
            if not da or orte.setdefault(name, da[0]) not in da:
                aus.append(f'{name} {text} in {hier}')
    if len(set(orte.values())) < len(orte):
        aus.append(f'two columns in one: {orte}')
    return aus


def main():
    programm = os.path.abspath(sys.argv[1])
    nummern = [int(a) for a in sys.argv[2:]] or range(1, 41)
    falsch = 0
    with tempfile.TemporaryDirectory() as ordner:
        berichte = {}
        for n in nummern:
            r = random.Random(n)
            schrift = Schrift(r)
            berichte[n] = (*bericht(r, schrift), schrift)
            with open(f'{ordner}/{n}.fods', 'w', encoding='utf-8') as f:
                f.write(blatt(*berichte[n][:2], r.choice([3, 5, 12])))
        subprocess.run(['soffice', f'-env:UserInstallation=file://{ordner}/lo', '--headless', '--convert-to', 'pdf',
                        *(f'{n}.fods' for n in nummern)], cwd=ordner, capture_output=True, check=True)
        for n, (namen, soll, schrift) in berichte.items():
            subprocess.run([programm, f'{ordner}/{n}.pdf', '--tabellen', f'{ordner}/{n}'], check=True)
            with open(f'{ordner}/{n}.txt', encoding='utf-8') as f:
                kopie = [dict(enumerate(z.split('\t'))) for z in re.split('[\n\f]', f.read())]
            for weg, ist in (('copied', kopie), ('Excel', list(mappe(f'{ordner}/{n}.xlsx')))):
                for meldung in fehler(namen, soll, ist, schrift)[:3]:
                    print(f'{n}, {weg}: {meldung}')
                    falsch += 1
    print(f'{len(berichte)} reports, {falsch} faults')
    return falsch > 0


sys.exit(main())
