#!/usr/bin/env python3
"""musterprobe.py PROGRAM [NUMBER…]: makes letters to an energy supplier, and lists of its customers with columns of any
width, as chance has it, has LibreOffice print them, and leseprobe look for telephones, accounts and mail addresses in
them. Names each that is missed, and what else would be redacted. Without numbers: 1 to 20."""
import os
import random
import re
import subprocess
import sys
import tempfile
from xml.sax.saxutils import escape

VORNAMEN = 'Katharina Jürgen Ayşe Łukasz Zoë François Søren Anna-Lena Karl-Heinz İbrahim José Ute'.split()
NAMEN = 'Breitenbacher|Öztürk-Wolf|Żółkiewski|Ott|Strauß|von der Heide|O’Neil|Müller-Lüdenscheidt|Çetin|Wolf'.split('|')
MONATE = 'Januar Februar März April Mai Juni Juli August September Oktober November Dezember'.split()


class Zufall(random.Random):
    def ziffern(self, anzahl, erste='123456789'):
        return self.choice(erste) + ''.join(self.choice('0123456789') for _ in range(anzahl - 1))

    def name(self):
        return f'{self.choice(VORNAMEN)} {self.choice(NAMEN)}'

    def iban(self):
        bank, konto = self.choice(['37040044', '12030000', '86055592', '10050000']), self.ziffern(10, '0123456789')
        aus = f'DE{98 - int(bank + konto + "131400") % 97:02d}{bank}{konto}'
        return self.choice([aus, ' '.join(aus[i:i + 4] for i in range(0, 22, 4))])

    def telefon(self):
        vorwahl = self.choice(['0341', '030', '0221', '034298', '0176', '0151', '04103', '0800'])
        nummer = self.ziffern({3: 8, 4: 7, 5: 7, 6: 5}[len(vorwahl)])
        return self.choice(['{0} {2}', '{0}/{2}', '({0}) {2}', '{0}-{2}', '+49 {1} {2}', '+49 (0){1} {2}', '{0}{2}',
                            '0049 {1} {2}']).format(vorwahl, vorwahl[1:], nummer)

    def datum(self):
        t, m, j = self.randrange(1, 29), self.randrange(1, 13), self.randrange(2019, 2025)
        return self.choice([f'{t:02d}.{m:02d}.{j}', f'{t}.{m}.{j}', f'{t}. {MONATE[m - 1]} {j}'])


def brief(r, geheim):
    """What is secret goes into the list."""
    def g(text):
        geheim.append(text)
        return text
    saetze = [
        lambda: f'Sie erreichen mich abends unter {g(r.telefon())}.',
        lambda: f'Meine Kundennummer lautet {r.ziffern(10, "01234")}, der Zähler 1ISK00{r.ziffern(8)} stand am {r.datum()} '
                f'bei {r.ziffern(6, "0")} kWh.',
        lambda: f'Bitte überweisen Sie {r.randrange(900)},{r.ziffern(2)} € auf mein Konto {g(r.iban())} bei der Sparkasse.',
        lambda: f'Mein Nachbar, {r.name()} ({g(r.telefon())}), hat den Stand {r.ziffern(5)} gesehen.',
        lambda: f'Schreiben Sie an {g("ott" + r.ziffern(2) + "@mail.example")} oder rufen Sie {g(r.telefon())} an.',
        lambda: f'Vertragskonto 2 {r.ziffern(3)} {r.ziffern(3)} {r.ziffern(3)}, Vorgang SR-2024-{r.ziffern(7, "0")}, '
                f'Steuernummer {r.ziffern(3)}/{r.ziffern(3)}/{r.ziffern(5, "0")}.',
        lambda: f'Der Wasserzähler Nr. {r.ziffern(8, "012")} ist seit {r.datum()} geeicht.',
        lambda: f'Das Aktenzeichen ist {r.ziffern(4, "0")}/{r.randrange(20, 25)}; Telefon des Anwalts: {g(r.telefon())}.']
    absaetze = [f'{escape(r.name())}<br>Am Anger {r.randrange(1, 99)}<br>04{r.ziffern(3)} Leipzig' if i % 4 == 0 else
                ' '.join(r.choice(saetze)() for _ in range(4)) for i in range(40)]
    return '.html', '<html><head><meta charset="utf-8"></head><body style="text-align:justify">' + ''.join(
        f'<p>{a}</p>' for a in absaetze) + '</body></html>'


SPALTEN = {'Name': (Zufall.name, 4.2), 'Kundennr.': (lambda r: r.ziffern(8, '01234'), 2.4),
           'Zählernummer': (lambda r: '00' + r.ziffern(8), 3.2), 'PLZ': (lambda r: '04' + r.ziffern(3), 1.5),
           'Stand': (lambda r: r.ziffern(6, '0'), 2), 'Ablesung': (Zufall.datum, 2.3),
           'IBAN': (Zufall.iban, 5.2), 'Telefon': (Zufall.telefon, 3.6)}  # how they are made; centimetres


def liste(r, geheim):
    """Columns that are too narrow cut off what stands in them."""
    namen = r.sample(list(SPALTEN)[:6], r.randrange(2, 6)) + ['IBAN', 'Telefon']
    r.shuffle(namen)
    eng = min(r.choice([1, 0.8, 0.65]), 16.5 / sum(SPALTEN[n][1] for n in namen))
    reihen = [[SPALTEN[n][0](r) for n in namen] for _ in range(30)]
    geheim += [z[namen.index(n)] for z in reihen for n in ('IBAN', 'Telefon')]
    oasis = 'urn:oasis:names:tc:opendocument:xmlns:'
    raeume = ' '.join(f'xmlns:{k}="{oasis}{k}:1.0"' for k in ('office', 'style', 'text', 'table'))
    breiten = ''.join(f'<style:style style:name="c{i}" style:family="table-column"><style:table-column-properties '
                      f'style:column-width="{SPALTEN[n][1] * eng:.2f}cm"/></style:style>' for i, n in enumerate(namen))
    zelle = '<table:table-cell office:value-type="string"><text:p>{}</text:p></table:table-cell>'
    zeilen = ''.join('<table:table-row>' + ''.join(zelle.format(escape(t)) for t in z) + '</table:table-row>'
                     for z in [namen] + reihen)
    return '.fods', (f'<?xml version="1.0" encoding="UTF-8"?><office:document {raeume} office:version="1.2" office:mimetype='
                     f'"application/vnd.oasis.opendocument.spreadsheet"><office:automatic-styles>{breiten}'
                     '</office:automatic-styles><office:body><office:spreadsheet><table:table table:name="Kunden">'
                     + ''.join(f'<table:table-column table:style-name="c{i}"/>' for i in range(len(namen))) + zeilen +
                     '</table:table></office:spreadsheet></office:body></office:document>')


def glatt(text):
    return re.sub(r'[^\w@]', '', text).lower()


def pruefen(programm, nummer, ordner):
    r, geheim = Zufall(nummer), []
    endung, inhalt = (brief if nummer % 2 else liste)(r, geheim)
    stamm = os.path.join(ordner, str(nummer))
    with open(stamm + endung, 'w', encoding='utf-8') as datei:
        datei.write(inhalt)
    art = 'pdf:writer_web_pdf_Export' if endung == '.html' else 'pdf'
    subprocess.run(['soffice', f'-env:UserInstallation=file://{ordner}/profil', '--headless', '--convert-to', art, '--outdir',
                    ordner, stamm + endung], capture_output=True, timeout=200, check=True)
    zeilen = subprocess.run([programm, stamm + '.pdf', '--muster'], capture_output=True, text=True, timeout=200,
                            check=True).stdout.splitlines()
    funde = [glatt(t[2]) for t in (z.split('\t') for z in zeilen) if t[0] in ('mail', 'phone', 'iban')]
    alles, ganze = ''.join(funde), [glatt(g) for g in geheim]
    if endung == '.html':
        verfehlt = [g for g in geheim if glatt(g) not in alles]
    else:  # what the cells show of them
        verfehlt = [g for g in geheim if not any(len(f) > 4 and glatt(g).startswith(f) for f in funde)]
    return verfehlt, [f for f in funde if not any(f in g for g in ganze)], len(geheim)


def main():
    programm, nummern = sys.argv[1], [int(n) for n in sys.argv[2:]] or range(1, 21)
    alle = fehler = 0
    with tempfile.TemporaryDirectory() as ordner:
        for n in nummern:
            verfehlt, zuviel, anzahl = pruefen(programm, n, ordner)
            alle += anzahl
            fehler += len(verfehlt) + len(zuviel)
            if verfehlt or zuviel:
                print(f'{n}: missed {verfehlt[:9]}, wrongly {zuviel[:9]}')
    print(f'{alle} secrets, {fehler} faults')
    return fehler > 0


if __name__ == '__main__':
    sys.exit(main())
