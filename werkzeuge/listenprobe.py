#!/usr/bin/env python3
"""listenprobe.py PROGRAM [COUNT [WORTPROBE]]: makes tight lists as Calc writes them without rules and tags: names,
accounts, mail addresses and remarks that their cells break, at the top of their rows, in the middle or at the foot.
leseprobe copies them and turns them into workbooks and Word files; with wortprobe also after some words were
changed, each in a copy. It also tells which texts open to be edited, here and in the same lists as Writer sets them.
Names each row that has words of two, and each cell that has those of another one, which is
grave, and counts the cells that came in pieces, which is trouble. What a row without room hides counts as a piece."""
import datetime
import json
import os
import random
import re
import subprocess
import sys
import tempfile
import xml.etree.ElementTree as ET
import zipfile

ODF = 'urn:oasis:names:tc:opendocument:xmlns:'
VORNAMEN = 'Anna Karl Eva Otto Ida Paul Rosa Emil Lena Hugo Maximilian'.split()
NAMEN = 'Schulz Weber Breitenbacher Witte Hoffmann Lindemann Neubauer Sommerfeld Vogt Zimmermann'.split()
WORTE = 'Riesling Flaschen Olivenöl frisch vom Hof geliefert bitte vorher anrufen vegetarisch Rechnung an Firma'.split()


def spalten(r):
    """For each column how many letters fit, its side, and what makes its cells."""
    ziffern = lambda n: str(r.randrange(10 ** (n - 1), 10 ** n))
    return {
        'Name': (r.choice([6, 9, 14]), 'start', lambda: f'{r.choice(VORNAMEN)} {r.choice(NAMEN)}-{r.choice(NAMEN)}'),
        'IBAN': (r.choice([7, 9, 15]), 'start', lambda: 'DE' + ' '.join([ziffern(2)] + [ziffern(4) for _ in range(4)])),
        'E-Mail': (r.choice([9, 13, 22]), 'start',
                   lambda: f'{r.choice(NAMEN).lower()}{ziffern(3)}@{r.choice(["post.example", "weingut-hofmann.example"])}'),
        'Datum': (6, 'start', lambda: f'{r.randrange(10, 29)}.{r.randrange(10, 13)}.{r.randrange(1900, 2100)}'),
        'Betrag in Euro': (7, 'end', lambda: f'{r.randrange(1, 10)}.{ziffern(3)},{ziffern(2)}'),
        'Notiz': (r.choice([8, 12, 18]), 'start',
                  lambda: ' '.join(r.choice(WORTE) for _ in range(r.randint(1, 6))) + ' ' + ziffern(4))}


def datei(art, stile, breite, zeilen):
    """A flat office file with one table."""
    raeume = ' '.join(f'xmlns:{n}="{ODF}{"xsl-fo-compatible" if n == "fo" else n}:1.0"'
                      for n in ('office', 'style', 'text', 'table', 'fo'))
    return (f'<?xml version="1.0" encoding="UTF-8"?><office:document {raeume} office:version="1.3" '
            f'office:mimetype="application/vnd.oasis.opendocument.{art}"><office:automatic-styles>{stile}'
            f'</office:automatic-styles><office:body><office:{art}><table:table table:name="L">'
            + ''.join(f'<table:table-column table:style-name="c{i}"/>' for i in range(breite))
            + f'{zeilen}</table:table></office:{art}></office:body></office:document>')


def blatt(r, arten, reihen, lage):
    """The list as a spreadsheet."""
    groesse, hoehe = r.choice([8, 9, 10, 11, 12]), r.choice(['', '', '3cm'])
    stile = ''.join(f'<style:style style:name="c{i}" style:family="table-column"><style:table-column-properties '
                    f'style:column-width="{breit * groesse * .62 + 6:.1f}pt"/></style:style>'
                    for i, (breit, _, _) in enumerate(arten.values()))
    stile += ''.join(f'<style:style style:name="{seite}" style:family="table-cell"><style:table-cell-properties '
                     f'style:vertical-align="{lage}" fo:wrap-option="wrap" style:text-align-source="fix"/>'
                     f'<style:paragraph-properties fo:text-align="{seite}"/><style:text-properties '
                     f'fo:font-size="{groesse}pt"/></style:style>' for seite in ('start', 'end'))
    hoch = f'style:row-height="{hoehe}" style:use-optimal-row-height="false"' if hoehe else 'style:use-optimal-row-height="true"'
    stile += f'<style:style style:name="r" style:family="table-row"><style:table-row-properties {hoch}/></style:style>'
    zelle = lambda text, art: (f'<table:table-cell table:style-name="{art[1]}" office:value-type="string"><text:p>{text}'
                               '</text:p></table:table-cell>') if text else '<table:table-cell/>'
    zeilen = ''.join(f'<table:table-row table:style-name="r">{"".join(map(zelle, reihe, arten.values()))}</table:table-row>'
                     for reihe in reihen)
    return datei('spreadsheet', stile, len(arten), zeilen)


def dokument(r, arten, reihen):
    """The same as a table in a text."""
    groesse = r.choice([9, 10, 11])
    stile = ''.join(f'<style:style style:name="c{i}" style:family="table-column"><style:table-column-properties '
                    f'style:column-width="{breit * groesse * .62 + 6:.1f}pt"/></style:style>'
                    for i, (breit, _, _) in enumerate(arten.values()))
    stile += (f'<style:style style:name="z" style:family="table-cell"><style:table-cell-properties fo:border="none" '
              f'fo:padding="{r.choice([1, 2, 3])}pt"/></style:style>')
    stile += ''.join(f'<style:style style:name="{seite}" style:family="paragraph"><style:paragraph-properties '
                     f'fo:text-align="{seite}"/><style:text-properties fo:font-size="{groesse}pt"/></style:style>'
                     for seite in ('start', 'end'))
    zelle = lambda text, art: (f'<table:table-cell table:style-name="z"><text:p text:style-name="{art[1]}">{text}</text:p>'
                               '</table:table-cell>')
    zeilen = ''.join(f'<table:table-row>{"".join(map(zelle, reihe, arten.values()))}</table:table-row>' for reihe in reihen)
    return datei('text', stile, len(arten), zeilen)


def tabellen(pfad, teil, reihe, zelle):
    """The rows of an office file, as lists of texts."""
    with zipfile.ZipFile(pfad) as z:
        for name in sorted(n for n in z.namelist() if teil in n):
            for r in ET.fromstring(z.read(name)).iterfind('.//{*}' + reihe):
                yield [''.join(c.itertext()) for c in r.iterfind('.//{*}' + zelle)]


def wert(text):
    """What a workbook keeps of a date or an amount."""
    if datum := re.fullmatch(r'(\d+)\.(\d+)\.(\d{4})', text):
        tag, monat, jahr = map(int, datum.groups())
        return (datetime.date(jahr, monat, tag) - datetime.date(1899, 12, 30)).days
    return float(text.replace('.', '').replace(',', '.')) if re.fullmatch(r'[\d.]+,\d\d', text) else None


def richten(reihen, ist):
    """Rows with words of two, and cells in pieces. Hyphens at the ends of lines come and go."""
    eng = lambda text: re.sub(r'[\s\x02-]', '', text)
    alle = [eng('|'.join(reihe)) for reihe in reihen]
    werte = [{wert(text) for text in reihe} for reihe in reihen]
    ganze = {eng(text) for reihe in reihen for text in reihe}
    gemischte, verbundene, stuecke = [], [], 0
    for zellen in ist:
        orte = []
        for wort in ' '.join(zellen).replace('\x02', ' ').split():
            zahl = float(wort) if re.fullmatch(r'\d+(\.\d+)?', wort) else None
            orte.append({i for i, reihe in enumerate(alle) if eng(wort) in reihe or (zahl is not None and zahl in werte[i])})
        texte = [eng(z) for z in zellen if not re.fullmatch(r'[\d.]+|Page \d+|L', z)]
        stuecke += sum(z not in ganze for z in texte)
        verbundene += [z for z in texte if not any(z in ganz for ganz in ganze)]
        if any(orte) and not set.intersection(*filter(None, orte)):
            gemischte.append(zellen)
    return gemischte, verbundene, stuecke


def geaendert(wortprobe, pfad, reihen, ordner):
    """Copies with a changed word each, and what they should say."""
    eng = lambda text: re.sub(r'\s', '', text)
    aus = []
    for zeile in subprocess.run([wortprobe, pfad, '', ordner, '4'], capture_output=True, text=True).stdout.splitlines():
        probe = json.loads(zeile)
        text, alt = eng(probe['text']), eng(probe['alt'])
        orte = [(r, s) for r, reihe in enumerate(reihen) for s, zelle in enumerate(reihe) if text and text in eng(zelle)]
        if 'kopie' not in probe or probe['ohnePlatz'] or len(orte) != 1 or text.count(alt) != 1:
            continue
        (r, s), = orte
        soll = [list(reihe) for reihe in reihen]
        soll[r][s] = eng(soll[r][s]).replace(text, text.replace(alt, eng(probe['neu'])))
        aus.append((probe['kopie'], soll))
    return aus


def texte_richten(reihen, texte):
    """Texts that are no part of any cell, and those that are only a part."""
    eng = lambda text: re.sub(r'[\s-]', '', text)
    ganze = {eng(text) for reihe in reihen for text in reihe}
    offene = [t for t in texte if eng(t) and eng(t) not in ganze and not re.fullmatch(r'L|Page ?\d+', t.strip())]
    stuecke = [t for t in offene if any(eng(t) in ganz for ganz in ganze)]
    return [t for t in offene if t not in stuecke], len(stuecke)


def main():
    programm, anzahl = os.path.abspath(sys.argv[1]), int(sys.argv[2]) if len(sys.argv) > 2 else 40
    falsch = stuecke = zellen = 0
    with tempfile.TemporaryDirectory() as ordner:
        listen = {}
        for n in range(anzahl):
            r = random.Random(n)
            alle = spalten(r)
            gewaehlte = r.sample(list(alle), r.randint(3, 6))
            arten = {name: alle[name] for name in alle if name in gewaehlte}
            listen[n] = [list(arten)] + [[art[2]() if r.random() > .1 else '' for art in arten.values()]
                                         for _ in range(r.randint(5, 40))]
            with open(f'{ordner}/{n}.fods', 'w', encoding='utf-8') as f:
                f.write(blatt(r, arten, listen[n], ('top', 'middle', 'bottom')[n % 3]))
            with open(f'{ordner}/{n}w.fodt', 'w', encoding='utf-8') as f:
                f.write(dokument(r, arten, listen[n]))
        for art, endung in ('calc', '.fods'), ('writer', 'w.fodt'):
            subprocess.run(['soffice', f'-env:UserInstallation=file://{ordner}/lo', '--headless', '--convert-to',
                            f'pdf:{art}_pdf_Export:{{"UseTaggedPDF":{{"type":"boolean","value":"false"}}}}',
                            *(f'{n}{endung}' for n in listen)], cwd=ordner, capture_output=True, check=True)
        for n, reihen in listen.items():
            faelle = [(f'{ordner}/{n}.pdf', reihen)]
            if len(sys.argv) > 3:
                faelle += geaendert(os.path.abspath(sys.argv[3]), f'{ordner}/{n}.pdf', reihen, ordner)
            for pfad, soll in faelle:
                subprocess.run([programm, pfad, '--tabellen', pfad], check=True)
                with open(pfad + '.txt', encoding='utf-8') as f:
                    kopie = [zeile.split('\t') for zeile in re.split('[\n\f]', f.read())]
                for ziel, ist in (('copied', kopie), ('Excel', tabellen(pfad + '.xlsx', 'worksheets/sheet', 'row', 'c')),
                                  ('Word', tabellen(pfad + '.docx', 'word/document', 'tr', 'tc'))):
                    gemischte, verbundene, teile = richten(soll, ist)
                    for was in (gemischte + verbundene)[:3]:
                        print(f'{os.path.basename(pfad)}, {ziel}: {was}')
                    falsch, stuecke = falsch + len(gemischte) + len(verbundene), stuecke + teile
                zellen += sum(map(bool, sum(soll, [])))
            for ziel, datei in ('edited', f'{ordner}/{n}.pdf'), ('edited in Writer', f'{ordner}/{n}w.pdf'):
                offen = subprocess.run([programm, datei, '--texte'], capture_output=True, text=True, check=True).stdout
                gemischte, teile = texte_richten(reihen, offen.split('\n'))
                for text in gemischte[:3]:
                    print(f'{n}, {ziel}: {text}')
                falsch, stuecke = falsch + len(gemischte), stuecke + teile
    print(f'{anzahl} lists, {zellen} cells: {falsch} rows or cells mixed, {stuecke} cells in pieces')
    return falsch > 0


sys.exit(main())
