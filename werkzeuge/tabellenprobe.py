#!/usr/bin/env python3
"""tabellenprobe.py PROGRAM [NUMBER…]: makes reports of shops as chance has it (German, English, Swiss and French amounts,
empty cells, totals, debit and credit, cells that break their amounts) and has them written in several ways: by a
spreadsheet, by a text processor with and without tags, and word by word as report programs and browsers do, with and
without tags, and column by column. Plans of the week come with rules around their cells, which are centred, empty,
broken into lines or span others. leseprobe copies them and turns them into workbooks and Word files. Names each value
that is missing, has another sign or stands in another column than its neighbours; of tagged and ruled tables, each cell
that is not as the file says. Without numbers: 1 to 40."""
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
WEGE = ['Calc', 'Writer', 'Writer, tagged', 'words', 'columns', 'words, tagged', 'browser']
LINIEN = ['Calc, ruled', 'Writer, ruled', 'strokes', 'frames']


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


# ---------------------------------------------------------------- written by office programs

OASIS = 'urn:oasis:names:tc:opendocument:xmlns:'
RAEUME = ' '.join(f'xmlns:{k}="{OASIS}{v}:1.0"' for k, v in {
    'office': 'office', 'style': 'style', 'text': 'text', 'table': 'table', 'fo': 'xsl-fo-compatible'}.items())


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
    return ('<?xml version="1.0" encoding="UTF-8"?>'
            f'<office:document {RAEUME} office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.spreadsheet">'
            f'<office:automatic-styles>{spalten}{arten}<style:style style:name="t" style:family="table" '
            'style:master-page-name="m"/><style:page-layout style:name="s"><style:page-layout-properties '
            'fo:page-width="21cm" fo:page-height="29.7cm" fo:margin="1cm" style:scale-to-X="1" style:scale-to-Y="0"/>'
            '</style:page-layout></office:automatic-styles><office:master-styles><style:master-page style:name="m" '
            'style:page-layout-name="s"/></office:master-styles><office:body><office:spreadsheet><table:table table:name="B" table:style-name="t">'
            + ''.join(f'<table:table-column table:style-name="c{i}"/>' for i in range(len(namen))) + zeilen
            + '</table:table></office:spreadsheet></office:body></office:document>')


def brief(namen, reihen, breiten, lage):
    """The same in a text processor, which breaks what is too wide for its column."""
    spalten = ''.join(f'<style:style style:name="c{i}" style:family="table-column"><style:table-column-properties '
                      f'style:column-width="{b + 6:.1f}pt"/></style:style>' for i, b in enumerate(breiten))
    arten = ''.join(f'<style:style style:name="{a}" style:family="paragraph"><style:paragraph-properties '
                    f'fo:text-align="{a}"/><style:text-properties fo:font-size="{GROESSE}pt" style:font-name="F"/></style:style>'
                    for a in ('start', 'end'))
    zelle = lambda n, t: ('<table:table-cell table:style-name="z" office:value-type="string">'
                          f'<text:p text:style-name="{"end" if SPALTEN[n] else "start"}">{escape(t or "")}</text:p></table:table-cell>')
    zeilen = ''.join('<table:table-row>' + ''.join(map(zelle, namen, z)) + '</table:table-row>' for z in [namen] + reihen)
    return ('<?xml version="1.0" encoding="UTF-8"?>'
            f'<office:document {RAEUME} xmlns:svg="{OASIS}svg-compatible:1.0" office:version="1.2" '
            'office:mimetype="application/vnd.oasis.opendocument.text"><office:font-face-decls><style:font-face '
            'style:name="F" svg:font-family="Liberation Sans"/></office:font-face-decls>'
            f'<office:automatic-styles>{spalten}{arten}<style:style style:name="t" style:family="table">'
            f'<style:table-properties style:width="{sum(breiten) + 6 * len(breiten):.1f}pt" table:align="left"/></style:style>'
            f'<style:style style:name="z" style:family="table-cell"><style:table-cell-properties fo:padding="3pt" '
            f'style:vertical-align="{lage}"/></style:style><style:page-layout style:name="s">'
            '<style:page-layout-properties fo:page-width="25cm" fo:page-height="60cm" fo:margin="1cm"/></style:page-layout>'
            '</office:automatic-styles><office:master-styles><style:master-page style:name="Standard" '
            'style:page-layout-name="s"/></office:master-styles><office:body><office:text>'
            '<text:p text:style-name="start">Bericht der Filialen</text:p><table:table table:name="B" table:style-name="t">'
            + ''.join(f'<table:table-column table:style-name="c{i}"/>' for i in range(len(namen))) + zeilen
            + '</table:table><text:p text:style-name="start">Ende des Berichts</text:p></office:text></office:body></office:document>')


# ---------------------------------------------------------------- written word by word

HELVETICA = [278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278] + 10 * [556] + [
    278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778,
    722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556, 333, 556, 556, 500, 556, 556, 278, 556, 556, 222,
    222, 500, 222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584]


def weit(text):
    return GROESSE / 1000 * sum(HELVETICA[ord(c) - 32] if c < '\x7f' else 222 if c == '’' else 556 for c in text)


def gesetzt(wort, x, y):
    """What writes it there."""
    roh = wort.replace('−', '–').replace('(', r'\(').replace(')', r'\)')
    return f'BT /F1 {GROESSE} Tf {x:.2f} {y:.2f} Td ({roh}) Tj ET'


def umbrochen(text, breit):
    """Its lines: between words, and within those that are too wide."""
    zeilen = ['']
    for wort in text.split(' '):
        neu = f'{zeilen[-1]} {wort}'.strip()
        if weit(neu) > breit and zeilen[-1]:
            zeilen.append('')
            neu = wort
        while weit(neu) > breit + 0.01:
            n = max(i for i in range(1, len(neu)) if i == 1 or weit(neu[:i]) <= breit)
            zeilen[-1], neu = neu[:n], neu[n:]
            zeilen.append('')
        zeilen[-1] = neu
    return zeilen


def woerter(namen, reihen, breiten, lage, tags, spaltenweise=False):
    """A file that has each word for itself. `tags`: None, 'all' cells, or 'full' ones only, as browsers write them."""
    spalten = {name: [] for name in namen}
    inhalt, baum, eltern, x0 = [], [], [], 30
    hoehe = lambda zeile: 12 * max(len(umbrochen(t or '', b)) for t, b in zip(zeile, breiten)) + 3
    oben = blatthoehe = 60 + sum(map(hoehe, [namen] + reihen))
    oben -= 30
    for zeile in [namen] + reihen:
        baum.append([])
        x = x0
        for name, text, b in zip(namen, zeile, breiten):
            zeilen = umbrochen(text, b) if text else []
            frei = hoehe(zeile) - 3 - 12 * len(zeilen)
            y = oben - {'top': 0, 'middle': frei / 2, 'bottom': frei}[lage]
            if tags:
                inhalt.append(f'/TD <</MCID {len(eltern)}>> BDC')
            for z in zeilen:
                y -= 12
                ort = x + (b - weit(z) if SPALTEN[name] else 0)
                for wort in z.split(' '):
                    (spalten[name] if spaltenweise else inhalt).append(gesetzt(wort, ort, y + 3))
                    ort += weit(wort + ' ')
            if tags:
                inhalt.append('EMC')
                if text or tags == 'all':
                    baum[-1].append((len(eltern), text))
                eltern.append(len(baum) - 1)
            x += b + 6
        oben -= hoehe(zeile)
    strom = '\n'.join(sum(spalten.values(), inhalt)).encode('cp1252')
    objekte = [b'<</Type/Catalog/Pages 2 0 R' + (b'/MarkInfo<</Marked true>>/StructTreeRoot 6 0 R' if tags else b'') + b'>>',
               b'<</Type/Pages/Count 1/Kids[3 0 R]>>',
               f'<</Type/Page/Parent 2 0 R/MediaBox[0 0 {x + 30:.0f} {blatthoehe}]/Contents 4 0 R/StructParents 0'
               '/Resources<</Font<</F1 5 0 R>>>>>>'.encode(),
               b'<</Length %d>>stream\n%s\nendstream' % (len(strom), strom),
               b'<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>']
    if tags:
        zellen = {}  # by marked content
        nummer = 8 + len(baum)
        reihenobjekte = []
        for i, reihe in enumerate(baum):
            kinder = []
            for mcid, text in reihe:
                zellen[mcid] = (nummer, f'<</S/TD/P {8 + i} 0 R/Pg 3 0 R/K{f" {mcid}" if text else "[]"}>>')
                kinder.append(f'{nummer} 0 R')
                nummer += 1
            reihenobjekte.append(f'<</S/TR/P 7 0 R/K[{" ".join(kinder)}]>>')
        verweise = ' '.join(f'{zellen[m][0]} 0 R' if m in zellen else 'null' for m in range(len(eltern)))
        objekte += [t.encode() for t in [
            f'<</Type/StructTreeRoot/K 7 0 R/ParentTree<</Nums[0[{verweise}]]>>>>',
            f'<</S/Table/P 6 0 R/K[{" ".join(f"{8 + i} 0 R" for i in range(len(baum)))}]>>', *reihenobjekte,
            *(z[1] for z in sorted(zellen.values()))]]
    return datei(objekte)


def datei(objekte):
    """A PDF file of these objects."""
    aus, orte = b'%PDF-1.7\n', []
    for i, o in enumerate(objekte, 1):
        orte.append(len(aus))
        aus += b'%d 0 obj\n%s\nendobj\n' % (i, o)
    tafel = ''.join(f'{o:010d} 00000 n \n' for o in orte)
    return aus + (f'xref\n0 {len(objekte) + 1}\n0000000000 65535 f \n{tafel}trailer<</Size {len(objekte) + 1}/Root 1 0 R>>\n'
                    f'startxref\n{len(aus)}\n%%EOF\n').encode()


def spaltenbreiten(r, namen, reihen):
    """Narrow columns break their widest amounts."""
    eng = r.random() < 0.5
    aus = []
    for i, name in enumerate(namen):
        alle = sorted(weit(z[i] or '') for z in reihen)
        aus.append(max(weit(name), alle[-2 if eng and SPALTEN[name] else -1]) + 1)
    return aus


# ---------------------------------------------------------------- with rules around the cells

Zelle = collections.namedtuple('Zelle', 'text spalten reihen', defaults=[1, 1])
PLAN = {'Tag': 70, 'Gruppe': 50, 'Dienst': 95, 'Hinweis': 90, 'Std.': 40, 'Kosten': 55}
DIENSTE = ['fällt aus, Ersatz: Salome Mbeki oder Renate Fuß', 'Jonas Weidenfeller', 'Ott', 'Frau Dr. Lindqvist-Mayer',
           'A. Kowalczyk und Eltern', 'offen', None]
HINWEISE = ['Schlüssel beim Hausmeister in der Nordstraße holen', 'Turnhalle gesperrt', None, None, 'ab 14 Uhr']


def plan(r, schrift):
    """A plan of the week: rows of cells, None where another one covers them."""
    reihen, tag = [], 0
    for name in ['Montag', 'Dienstag, Feiertag', 'Mittwoch', 'Donnerstag', 'Freitag (kurz)'][:r.randrange(2, 6)]:
        hoch = r.choice([1, 1, 2, 3])
        for i in range(hoch):
            hinweis, breit = r.choice(HINWEISE), r.choice([1, 1, 1, 2])
            stunden = None if breit > 1 else Zelle(schrift.betrag(r.choice([7.5, 4.25, 38.0])))
            reihen.append([None if i else Zelle(name, 1, hoch), Zelle(r.choice(['Igel', 'Krippe 2', 'Wald und Wiese'])),
                           Zelle(r.choice(DIENSTE)), Zelle(hinweis or 'frei' if breit > 1 else hinweis, breit), stunden,
                           Zelle(r.choice([None, schrift.betrag(r.choice([12.5, -3.2, 1240.0]))]))])
    return [[Zelle(name) for name in PLAN]] + reihen


def plan_odf(reihen, lage, blatt):
    """By an office program."""
    zelle = lambda c: '<table:covered-table-cell/>' if c is None else (
        f'<table:table-cell table:style-name="z" office:value-type="string" table:number-columns-spanned="{c.spalten}" '
        f'table:number-rows-spanned="{c.reihen}"><text:p text:style-name="p">{escape(c.text or "")}</text:p></table:table-cell>')
    arten = ''.join(f'<style:style style:name="c{i}" style:family="table-column"><style:table-column-properties '
                    f'style:column-width="{b + 8}pt"/></style:style>' for i, b in enumerate(PLAN.values()))
    arten += (f'<style:style style:name="z" style:family="table-cell"><style:table-cell-properties fo:padding="3pt" '
              f'fo:wrap-option="wrap" fo:border="0.5pt solid #000000" style:vertical-align="{lage}"/>'
              f'<style:text-properties fo:font-size="{GROESSE}pt"/></style:style><style:style style:name="p" '
              f'style:family="paragraph"><style:text-properties fo:font-size="{GROESSE}pt"/></style:style>')
    tabelle = ('<table:table table:name="B">' + ''.join(f'<table:table-column table:style-name="c{i}"/>' for i in range(len(PLAN)))
               + ''.join(f'<table:table-row>{"".join(map(zelle, reihe))}</table:table-row>' for reihe in reihen) + '</table:table>')
    art = 'spreadsheet' if blatt else 'text'
    inhalt = tabelle if blatt else f'<text:p>Plan der Woche</text:p>{tabelle}<text:p>Änderungen vorbehalten</text:p>'
    return ('<?xml version="1.0" encoding="UTF-8"?>'
            f'<office:document {RAEUME} office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.{art}">'
            f'<office:automatic-styles>{arten}</office:automatic-styles><office:body><office:{art}>{inhalt}</office:{art}>'
            '</office:body></office:document>')


def plan_gezeichnet(reihen, lage, striche):
    """Line by line with strokes around the cells, or word by word with a thin rectangle for each of their sides."""
    breiten = [b + 8 for b in PLAN.values()]
    xe = [40 + sum(breiten[:i]) for i in range(len(breiten) + 1)]
    zeilen = lambda i, c: umbrochen(c.text, sum(breiten[i:i + c.spalten]) - 8) if c.text else []
    hoehen = [max(12 * len(zeilen(i, c)) + 8 for i, c in enumerate(reihe) if c and c.reihen == 1) for reihe in reihen]
    for k, reihe in enumerate(reihen):
        for i, c in enumerate(reihe):
            if c and c.reihen > 1:
                hoehen[k + c.reihen - 1] += max(0, 12 * len(zeilen(i, c)) + 8 - sum(hoehen[k:k + c.reihen]))
    ye = [60 + sum(hoehen) - sum(hoehen[:k]) for k in range(len(hoehen) + 1)]
    strom = ['0.5 w']
    for k, reihe in enumerate(reihen):
        for i, c in enumerate(reihe):
            if not c:
                continue
            x, rechts, oben, unten = xe[i], xe[i + c.spalten], ye[k], ye[k + c.reihen]
            if striche:
                strom.append(f'{x} {unten} {rechts - x} {oben - unten} re S')
            else:
                strom += [f'{a} {b} {e} {h} re f' for a, b, e, h in (
                    (x, unten, rechts - x, .75), (x, oben, rechts - x, .75), (x, unten, .75, oben - unten),
                    (rechts, unten, .75, oben - unten))]
            texte = zeilen(i, c)
            frei = oben - unten - 8 - 12 * len(texte)
            y = oben - 4 - {'top': 0, 'middle': frei / 2, 'bottom': frei}[lage]
            for text in texte:
                y -= 12
                ort = x + 4
                for wort in [text] if striche else text.split(' '):
                    strom.append(gesetzt(wort, ort, y + 3))
                    ort += weit(wort + ' ')
    inhalt = '\n'.join(strom).encode('cp1252')
    return datei([b'<</Type/Catalog/Pages 2 0 R>>', b'<</Type/Pages/Count 1/Kids[3 0 R]>>',
                  f'<</Type/Page/Parent 2 0 R/MediaBox[0 0 {xe[-1] + 40} {ye[0] + 40}]/Contents 4 0 R'
                  '/Resources<</Font<</F1 5 0 R>>>>>>'.encode(),
                  b'<</Length %d>>stream\n%s\nendstream' % (len(inhalt), inhalt),
                  b'<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>'])


# ---------------------------------------------------------------- judged

def mappe(pfad):
    """The rows of a workbook: what stands in which column."""
    raum = '{http://schemas.openxmlformats.org/spreadsheetml/2006/main}'
    zelle = lambda c: ''.join(t.text for t in c.iter(raum + 't')) if c.get('t') else float(c.find(raum + 'v').text)
    with zipfile.ZipFile(pfad) as z:
        for name in sorted(n for n in z.namelist() if 'worksheets/sheet' in n):
            for reihe in ET.fromstring(z.read(name)).iter(raum + 'row'):
                yield {re.match('[A-Z]+', c.get('r'))[0]: zelle(c) for c in reihe}


def brieftabellen(pfad):
    """The rows of the tables in a text processor's file."""
    w = '{http://schemas.openxmlformats.org/wordprocessingml/2006/main}'
    with zipfile.ZipFile(pfad) as z:
        for reihe in ET.fromstring(z.read('word/document.xml')).iter(w + 'tr'):
            yield dict(enumerate(' '.join(''.join(t.text for t in p.iter(w + 't')) for p in c.iter(w + 'p'))
                                 for c in reihe.iter(w + 'tc')))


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


def abweichungen(namen, soll, ist, schrift):
    """Where a file says what its cells are, they are just that."""
    def gleich(text, wert):
        if isinstance(wert, float):
            return schrift.lesen(text or '') == wert or bool(re.fullmatch(r'\d\d\.\d\d\.\d{4}', text or ''))
        if schrift.lesen(text or '') is not None:
            return schrift.lesen(text) == schrift.lesen(wert or '')
        return re.sub(r'\s', '', text or '') == re.sub(r'\s', '', wert or '')
    ist = [list(reihe.items()) for reihe in ist]
    anfang = next((i for i, reihe in enumerate(ist) if [w for _, w in reihe if w] == namen), None)
    if anfang is None:
        return [f'no headings {namen} in {ist[:3]}']
    orte, aus = [o for o, _ in ist[anfang]], []
    for text, hier in zip(soll, ist[anfang + 1:] + [[]] * len(soll)):  # rows that are missing are empty
        hier = dict(hier)
        falsch = [(n, t, hier.get(o)) for n, t, o in zip(namen, text, orte) if not gleich(t, hier.get(o, ''))]
        if falsch or set(hier) - set(orte):
            aus.append(f'{falsch} in {hier}')
    return aus


def main():
    programm = os.path.abspath(sys.argv[1])
    wege = [w for w in sys.argv[2:] if w in WEGE + LINIEN] or WEGE + LINIEN
    nummern = [int(a) for a in sys.argv[2:] if a.isdigit()] or range(1, 41)
    falsch = collections.Counter()
    with tempfile.TemporaryDirectory() as ordner:
        berichte, plaene = {}, {}
        for n in nummern:
            r = random.Random(n)
            schrift = Schrift(r)
            namen, reihen = bericht(r, schrift)
            berichte[n] = namen, reihen, schrift
            luft = r.choice([3, 5, 12])
            breiten, lage = spaltenbreiten(r, namen, reihen), r.choice(['top', 'middle', 'bottom'])
            text = brief(namen, reihen, breiten, lage)
            for weg, inhalt in (('Calc.fods', blatt(namen, reihen, luft)), ('Writer.fodt', text), ('Writer, tagged.fodt', text)):
                with open(f'{ordner}/{n} {weg}', 'w', encoding='utf-8') as f:
                    f.write(inhalt)
            for weg, tags in (('words', None), ('columns', None), ('words, tagged', 'all'), ('browser', 'full')):
                with open(f'{ordner}/{n} {weg}.pdf', 'wb') as f:
                    f.write(woerter(namen, reihen, breiten, lage, tags, weg == 'columns'))
            reihen = plan(r, schrift)
            plaene[n] = list(PLAN), [[c and c.text for c in reihe] for reihe in reihen[1:]], schrift
            for weg, inhalt in (('Calc, ruled.fods', plan_odf(reihen, lage, True)),
                                ('Writer, ruled.fodt', plan_odf(reihen, lage, False))):
                with open(f'{ordner}/{n} {weg}', 'w', encoding='utf-8') as f:
                    f.write(inhalt)
            for weg in ('strokes', 'frames'):
                with open(f'{ordner}/{n} {weg}.pdf', 'wb') as f:
                    f.write(plan_gezeichnet(reihen, lage, weg == 'strokes'))
        for weg, art in (('Calc.fods', 'pdf'), ('Writer.fodt', 'pdf'), ('Calc, ruled.fods', 'pdf'), ('Writer, ruled.fodt', 'pdf'),
                         ('Writer, tagged.fodt', 'pdf:writer_pdf_Export:{"UseTaggedPDF":{"type":"boolean","value":"true"}}')):
            subprocess.run(['soffice', f'-env:UserInstallation=file://{ordner}/lo', '--headless', '--convert-to', art,
                            *(f'{n} {weg}' for n in nummern)], cwd=ordner, capture_output=True, check=True)
        for weg in wege:
            for n, (namen, soll, schrift) in (plaene if weg in LINIEN else berichte).items():
                pfad = f'{ordner}/{n} {weg}'
                subprocess.run([programm, pfad + '.pdf', '--tabellen', pfad], check=True)
                with open(pfad + '.txt', encoding='utf-8') as f:
                    kopie = [dict(enumerate(z.split('\t'))) for z in re.split('[\n\f]', f.read())]
                pruefen = fehler if weg in ('Calc', 'Writer', 'words', 'columns') else abweichungen
                for ziel, ist in (('copied', kopie), ('Excel', list(mappe(pfad + '.xlsx'))),
                                  ('Word', list(brieftabellen(pfad + '.docx')))):
                    for meldung in pruefen(namen, soll, ist, schrift)[:3]:
                        print(f'{n}, {weg}, {ziel}: {meldung}')
                        falsch[weg] += 1
        if os.environ.get('BEHALTEN'):
            subprocess.run(['cp', '-r', ordner, os.environ['BEHALTEN']])
    print(f'{len(berichte)} reports, faults: ' + ', '.join(f'{w} {falsch[w]}' for w in wege))
    return sum(falsch.values()) > 0


sys.exit(main())
