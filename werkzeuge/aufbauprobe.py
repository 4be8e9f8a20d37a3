#!/usr/bin/env python3
"""aufbauprobe.py PROGRAM TARGET [SEEDS [KIND | WRITER…]]: whether page texts open and change as their author meant them.
Makes tables, labels, catalogues, forms, letters and columns of which it knows all paragraphs, cells and rows, as several
programs write them, and lets wortprobe (see wortprobe.cpp) make texts longer, shorter and a line higher, each in a copy,
and then ten times the same document, which is saved and opened again in between. Everything else must still be there,
look the same and stand in its row, and what need not move must not have moved; and what opened as it was meant has to do
so after all these changes ("lost": it does not). Chains of changes, each saved and opened again, end with the first
words: what does not stand then where it stood at first has "drifted". They change texts that opened as they were meant.
Prints each harm with its copy, then the rates of each kind and writer. "moved" spoils the look of a page, "refused" and
"no room" are told, all else falsifies it. SEEDS is a number or a range ("1-5"). Needs poppler-utils; with libcairo and soffice these write, too."""
import collections
import ctypes
import itertools
import json
import os
import random
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor

from wortprobe import bild, ueberlappungen, worte, zeichen

BREIT, HOCH, RAND = 595, 842, 56
WEITEN = [278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278] + [556] * 10 + [
    278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667,
    778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556, 333, 556, 556, 500, 556, 556, 278, 556,
    556, 222, 222, 500, 222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500]  # of Helvetica


def weite(text, groesse, fett=False):
    if fett and text[:1].isalpha():
        groesse *= 1.07
    return sum(WEITEN[ord(c) - 32] if 32 <= ord(c) < 123 else 556 for c in text) * groesse / 1000


# ---------------------------------------------------------------- what stands on a page

class Text:
    """One that its author wrote as one. `pfad` leads to it through sequences, rows and columns; `reihe` names its row.
    `amFuss`: that ends at one height, so the other cells go where its last line goes."""

    def __init__(self, text, pfad, reihe, zeilen=(), amFuss=False):
        self.text, self.pfad, self.reihe, self.zeilen, self.amFuss = text, pfad, reihe, zeilen, amFuss

    def schiebt(self, anderer):
        """Whether the other one may go down when this one grows."""
        for (art, a), (andere, b) in zip(self.pfad, anderer.pfad):
            if (art, a) != (andere, b):
                return art == andere and (art in ('folge', 'reihe') and b > a or art == 'zelle' and self.amFuss)
        return False


class Seite:
    """Takes what is laid out: words with their places, and rules. Nothing begins below `boden`: some pages are full."""
    boden = 90

    def __init__(self):
        self.texte, self.zeilen, self.striche, self.flaechen = [], [], [], []


class Absatz:
    def __init__(self, text, groesse=10, lage='links', fett=False, danach=0, abstand=1.2):
        self.text, self.groesse, self.lage, self.fett, self.danach = text, groesse, lage, fett, danach
        self.abstand = abstand

    def setzen(self, seite, x, y, breite, pfad, reihe=None):
        """Answers where it ends."""
        anfang = len(seite.zeilen)
        leer = weite(' ', self.groesse)
        zeilen = [[]]
        for wort in self.text.split():
            if zeilen[-1] and weite(' '.join(zeilen[-1] + [wort]), self.groesse, self.fett) > breite:
                zeilen.append([])
            zeilen[-1].append(wort)
        for nr, zeile in enumerate(zeilen):
            frei = breite - weite(' '.join(zeile), self.groesse, self.fett)
            dehnung = frei / (len(zeile) - 1) if self.lage == 'block' and nr + 1 < len(zeilen) and len(zeile) > 1 else 0
            ort = x + {'rechts': frei, 'mitte': frei / 2}.get(self.lage, 0)
            orte = []
            for wort in zeile:
                orte.append((ort, wort))
                ort += weite(wort, self.groesse, self.fett) + leer + dehnung
            seite.zeilen.append((y - .95 * self.groesse, self.groesse, self.fett, dehnung, orte))
            y -= self.abstand * self.groesse
        seite.texte.append(Text(self.text, pfad, reihe, range(anfang, len(seite.zeilen))))
        return y - self.danach

    def html(self):
        lage = {'rechts': 'right', 'mitte': 'center', 'block': 'justify'}.get(self.lage, 'left')
        dick = 'bold' if self.fett else 'normal'
        return (f'<p style="margin:0 0 {self.danach}pt 0;text-align:{lage};font:{dick} {self.groesse}pt Liberation Sans">'
                f'{self.text}</p>')


class Folge:
    def __init__(self, teile):
        self.teile = teile

    def setzen(self, seite, x, y, breite, pfad, reihe=None):
        self.teile = list(self.teile)
        for i, teil in enumerate(self.teile):
            offen = all(art in ('folge', 'spalte') for art, _ in pfad) and not isinstance(teil, Fuss)
            if offen and (y < seite.boden or (isinstance(teil, Absatz) and
                                              teil.setzen(Seite(), x, y, breite, pfad) < seite.boden / 2)):
                self.teile[i] = Folge([])
            y = self.teile[i].setzen(seite, x, y, breite, pfad + [('folge', i)], reihe if i == 0 else None)
        return y

    def html(self):
        return ''.join(t.html() for t in self.teile)


class Tabelle:
    """`zeilen` of cells: a part, nothing, or (part, columns that it takes). With a height of their own rows have room."""

    def __init__(self, breiten, zeilen, linien='', luft=(4, 2), hoehe=None, danach=10, mittig=False):
        self.breiten, self.zeilen, self.linien, self.luft = breiten, zeilen, linien, luft
        self.hoehe, self.danach, self.mittig = hoehe, danach, mittig

    @staticmethod
    def zellen(zeile):
        spalte = 0
        for zelle in zeile:
            teil, anzahl = zelle if isinstance(zelle, tuple) else (zelle, 1)
            yield spalte, anzahl, teil
            spalte += anzahl

    def setzen(self, seite, x, y, breite, pfad, reihe=None):
        dx, dy = self.luft
        kanten = [x + sum(self.breiten[:i]) for i in range(len(self.breiten) + 1)]
        oben = y
        for nr, zeile in enumerate(self.zeilen):
            if y < seite.boden and not self.hoehe:
                self.zeilen = self.zeilen[:nr]
                break
            hier = pfad + [('fest' if self.hoehe else 'reihe', nr)]
            zellen = [(teil, kanten[s] + dx, kanten[s + anzahl] - kanten[s] - 2 * dx, hier + [('zelle', s)])
                      for s, anzahl, teil in self.zellen(zeile) if teil]
            hoehen = [-teil.setzen(Seite(), 0, 0, weit, ort) for teil, _, weit, ort in zellen]
            for hoch, (teil, von, weit, ort) in zip(hoehen, zellen):
                tiefer = (max(hoehen) - hoch) / 2 if self.mittig else 0
                teil.setzen(seite, von, y - dy - tiefer, weit, ort, tuple(hier))
            unten = y - (self.hoehe or max(hoehen, default=0) + 2 * dy)
            if self.linien == 'zebra' and nr % 2 == 0:
                seite.flaechen.append((x, unten, kanten[-1] - x, y - unten))
            if self.linien in ('quer', 'gitter'):
                seite.striche.append((x, unten, kanten[-1], unten))
            y = unten
        if self.linien == 'gitter':
            seite.striche += [(k, y, k, oben) for k in kanten] + [(x, oben, kanten[-1], oben)]
        return y - self.danach

    def html(self):
        aus = []
        for nr, zeile in enumerate(self.zeilen):
            grau = ' bgcolor="#e0e0e0"' if self.linien == 'zebra' and nr % 2 == 0 else ''
            hoch = f' height="{self.hoehe * 4 / 3:.0f}"' if self.hoehe else ''
            quer = ' style="border-bottom:1px solid black"' if self.linien == 'quer' else ''
            aus.append(f'<tr{grau}>' + ''.join(
                f'<td valign="{"middle" if self.mittig else "top"}" colspan="{anzahl}"{hoch} width="{sum(self.breiten[s:s + anzahl]) * 4 / 3:.0f}"'
                f'{quer}>{teil.html() if teil else ""}</td>'
                for s, anzahl, teil in self.zellen(zeile)) + '</tr>')
        rand = 1 if self.linien == 'gitter' else 0
        return (f'<table border="{rand}" cellspacing="0" cellpadding="{self.luft[0] * 4 // 3}" width="{sum(self.breiten) * 4 / 3:.0f}">{"".join(aus)}</table>'
                f'<p style="margin:0;font-size:{max(2, self.danach)}pt"><br></p>')


class Spalten:
    """Side by side without rows. `versatz`: how much lower each next one begins, so that baselines differ."""

    def __init__(self, spalten, steg=18, versatz=0):
        self.spalten, self.steg, self.versatz = spalten, steg, versatz

    def setzen(self, seite, x, y, breite, pfad, reihe=None):
        weit = (breite - self.steg * (len(self.spalten) - 1)) / len(self.spalten)
        return min(s.setzen(seite, x + i * (weit + self.steg), y - i * self.versatz, weit, pfad + [('spalte', i)])
                   for i, s in enumerate(self.spalten))

    def html(self):
        weit = (640 - self.steg * 4 // 3 * (len(self.spalten) - 1)) // len(self.spalten)
        return '<table border="0" cellspacing="0" width="640"><tr>' + f'<td width="{self.steg * 4 // 3}">&nbsp;</td>'.join(
            f'<td valign="top" width="{weit}" style="padding:{i * self.versatz}pt 0 0 0">{s.html()}</td>'
            for i, s in enumerate(self.spalten)) + '</tr></table>'


class Fuss:
    """Stays at the foot of the page."""

    def __init__(self, teil, hoehe=40):
        self.teil, self.hoehe = teil, hoehe

    def setzen(self, seite, x, y, breite, pfad, reihe=None):
        self.teil.setzen(seite, x, self.hoehe, breite, [('fuss', 0)])
        return y

    def html(self):
        return f'<div title="footer">{self.teil.html()}</div>'


# ---------------------------------------------------------------- the kinds of documents

class Worte:
    """Nouns, names and amounts of which each comes once on a page."""
    ANFANG = ('Lampen Kisten Garten Wand Rohr Kabel Motor Wasser Stein Holz Papier Farb Glas Metall Licht Luft Boden Dach '
              'Fenster Schrank Regal Tisch Stuhl Bett Spiegel Ofen Brunnen Zaun Keller Balkon').split()
    ENDE = ('halter deckel griff platte schiene dose pumpe filter ring kasten leiste stange haken folie klappe kappe bogen '
            'schraube feder scheibe walze klammer matte rolle wanne leiter zange').split()
    KLEIN = 'aus mit für ohne samt nach bei gegen über unter neben und oder wie'.split()
    ART = 'helle dunkle feine grobe warme kalte harte weiche flache tiefe hohe breite schmale leichte alte neue'.split()
    VORNAMEN = 'Anna Karl Eva Otto Ida Paul Rosa Emil Lena Hugo Mia Fritz Klara Max'.split()

    def __init__(self, zufall):
        self.z = zufall
        self.dinge = [a + e for a in self.ANFANG for e in self.ENDE]
        self.zahlen = list(range(100, 999))
        zufall.shuffle(self.dinge)
        zufall.shuffle(self.zahlen)

    def ding(self):
        return self.dinge.pop()

    def posten(self, dinge):
        """What a table holds: "Lampenhalter mit Rohrgriff, helle Dachplatte"."""
        aus = self.ding()
        for _ in range(dinge - 1):
            aus += self.z.choice([' ' + self.z.choice(self.KLEIN), ', ' + self.z.choice(self.ART), ',']) + ' ' + self.ding()
        return aus

    def satz(self, dinge):
        aus = 'Die ' + self.ding()
        for _ in range(dinge - 1):
            aus += f' {self.z.choice(self.KLEIN)} {self.z.choice(["der", "dem", "den"])} {self.z.choice(self.ART)}n {self.ding()}'
        return aus + ' ' + self.z.choice(['steht.', 'liegt bereit.', 'wurde geliefert.', 'gehört dazu.'])

    def absatz(self, saetze):
        return ' '.join(self.satz(self.z.randint(1, 4)) for _ in range(saetze))

    def betrag(self, gross=False):
        return f'{self.z.randint(1, 9)}.{self.zahlen.pop()},{self.z.choice(["00", "50", "90"])}' if gross else (
            f'{self.zahlen.pop()},{self.z.choice(["00", "50", "90"])}')

    def name(self):
        return f'{self.z.choice(self.VORNAMEN)} {self.ding()}'


def preise(w, linien, luft):
    z = w.z
    zeilen = [[Absatz('Nr.', fett=True), Absatz('Bezeichnung', fett=True), Absatz('Menge', lage='rechts', fett=True),
               Absatz('Einzelpreis', lage='rechts', fett=True), Absatz('Betrag', lage='rechts', fett=True)]]
    for nr in range(z.choice([8, 11, 45])):
        zeilen.append([Absatz(str(nr + 1)), Absatz(w.posten(z.choice([1, 2, 2, 3, 5]))),
                       Absatz(str(w.zahlen.pop()), lage='rechts'), Absatz(w.betrag(), lage='rechts'),
                       Absatz(w.betrag(True), lage='rechts')])
    zeilen.append([(None, 2), (Absatz('Gesamtsumme', fett=True), 2), Absatz(w.betrag(True), lage='rechts', fett=True)])
    return Folge([Absatz(w.posten(2), 14, fett=True, danach=8), Absatz(w.absatz(2), danach=10),
                  Tabelle([28, 215, 60, 80, 90], zeilen, linien, luft, mittig=z.random() < .2),
                  Absatz(w.absatz(1), danach=8)])


def listen(w, linien, luft):
    z = w.z
    zeilen = [[Absatz(t, fett=True) for t in ('Name', 'Anschrift', 'Aufgabe', 'Bemerkung')]]
    for _ in range(z.choice([7, 11, 45])):
        zeilen.append([Absatz(w.name()), Absatz(f'{w.ding()}weg {w.zahlen.pop()}'),
                       Absatz(w.posten(z.choice([1, 1, 2]))), z.choice([None, Absatz(w.posten(z.choice([1, 2, 3])))])])
        if z.random() < .12:
            zeilen.append([(Absatz(w.posten(2), fett=True), 4)])
    return Folge([Absatz(w.posten(2), 14, fett=True, danach=8),
                  Tabelle([110, 125, 115, 130], zeilen, linien, luft, mittig=z.random() < .2), Absatz(w.absatz(2))])


def dienstplan(w):
    """Short cells, most of them empty: nothing stands beside many lines, and none is broken."""
    machen = (w.name, lambda: f'{w.z.choice(w.KLEIN)} {w.ding()}', w.ding, lambda: f'{w.zahlen.pop()}')
    zeilen = []
    for _ in range(w.z.randint(8, 30)):
        gefuellte = w.z.sample(range(4), w.z.choice([1, 1, 2]))
        zeilen.append([Absatz(was()) if i in gefuellte else None for i, was in enumerate(machen)])
    return Folge([Absatz(w.ding(), 14, fett=True, danach=8), Tabelle([140, 140, 130, 70], zeilen, luft=(2, w.z.choice([0, .5, 1, 3])))])


def etiketten(w):
    def etikett():
        zeilen = [w.name(), f'{w.ding()}weg {w.z.randint(1, 99)}', f'{w.z.randint(10000, 99999)} {w.ding()}']
        if w.z.random() < .3:
            zeilen.insert(0, 'Firma')
        if w.z.random() < .2:
            zeilen.insert(1, w.ding() + ' GmbH')
        return Folge([Absatz(t, 11) for t in zeilen])
    return Tabelle([165] * 3, [[etikett() for _ in range(3)] for _ in range(7)], luft=(8, 10), hoehe=100)


def katalog(w):
    def ware():
        return Folge([Absatz(w.ding(), 12, fett=True), Absatz(w.posten(w.z.randint(2, 5)), 9, danach=3),
                      Absatz(w.betrag() + ' €', 12, 'rechts')])
    return Folge([Absatz(w.posten(2), 16, fett=True, danach=12),
                  Tabelle([160] * 3, [[ware() for _ in range(3)] for _ in range(4)], luft=(8, 8))])


def preisliste(w):
    def gruppe():
        return Folge([Absatz(w.ding(), 12, fett=True, danach=4),
                      Tabelle([165, 60], [[Absatz(w.posten(w.z.choice([1, 1, 2, 3]))), Absatz(w.betrag(), lage='rechts')]
                                          for _ in range(w.z.randint(4, 7))], luft=(0, 1.5), danach=12)])
    return Folge([Absatz(w.posten(1), 18, 'mitte', danach=14),
                  Spalten([Folge([gruppe() for _ in range(3)]) for _ in range(2)])])


def formular(w):
    zeilen = []
    for _ in range(w.z.randint(8, 12)):
        eins = Absatz(w.ding() + ':')
        zeilen.append(w.z.choice([[eins, None, Absatz(w.ding() + ':'), None], [eins, (None, 3)],
                                  [eins, Absatz(w.name()), Absatz(w.ding() + ':'), Absatz(w.ding())]]))
    return Folge([Absatz(w.posten(2), 14, fett=True, danach=6), Absatz(w.absatz(2), 9, danach=10),
                  Tabelle([120, 120, 120, 120], zeilen, w.z.choice(['quer', 'gitter']), (4, 5)), Absatz(w.absatz(2), 8)])


def programm(w):
    zeilen = []
    for stunde in range(w.z.randint(6, 9)):
        was = [Absatz(w.posten(1), fett=True)]
        if w.z.random() < .7:
            was.append(Absatz(w.satz(w.z.randint(1, 4))))
        zeilen.append([Absatz(f'{9 + stunde}.{w.z.choice(["00", "15", "30"])} Uhr'), Folge(was), Absatz(w.ding())])
    return Folge([Absatz(w.posten(2), 16, fett=True, danach=10), Tabelle([70, 290, 110], zeilen, luft=(0, 3)),
                  Absatz(w.absatz(1))])


def spalten(w, anzahl):
    z = w.z
    lage = z.choice(['block', 'links'])

    def spalte():
        aus = []
        for _ in range(z.choice([4, 20])):
            if z.random() < .5:
                aus.append(Absatz(w.ding(), 11, fett=True, danach=2))
            aus.append(Absatz(w.absatz(z.randint(1, 3)), 9, lage, danach=z.choice([0, 5])))
        return Folge(aus)
    return Folge([Absatz(w.posten(2), 18, danach=12),
                  Spalten([spalte() for _ in range(anzahl)], versatz=z.choice([0, 0, 1.5, 4]))])


def brief(w):
    anschrift = Folge([Absatz(t) for t in ('Firma', w.ding() + ' GmbH', w.name(), f'{w.ding()}weg {w.zahlen.pop()}',
                                           f'{w.z.randint(10000, 99999)} {w.ding()}')])
    angaben = Tabelle([70, 100], [[Absatz(t, 9), Absatz(v, 9)] for t, v in (
        ('Zeichen:', w.ding()), ('Telefon:', f'0{w.zahlen.pop()} {w.zahlen.pop()}'), ('Zimmer:', str(w.zahlen.pop())),
        ('Datum:', '3. Mai 2026'))], luft=(0, 1))
    fuss = Spalten([Folge([Absatz(w.ding(), 7), Absatz(w.posten(2), 7)]) for _ in range(3)])
    return Folge([Spalten([anschrift, angaben], 100), Absatz('Ihr ' + w.posten(2), fett=True, danach=14),
                  Absatz('Sehr geehrte Frau ' + w.ding() + ',', danach=10)] +
                 [Absatz(w.absatz(w.z.randint(2, 4)), danach=8) for _ in range(w.z.choice([2, 3, 12]))] +
                 [Absatz('Mit freundlichen Grüßen', danach=30), Absatz(w.name()), Fuss(fuss, 50)])


def lebenslauf(w):
    zeilen = []
    for jahr in range(2024, 2024 - 2 * w.z.randint(5, 8), -2):
        was = [Absatz(w.posten(1), fett=True)] + [Absatz(w.posten(w.z.randint(1, 5))) for _ in range(w.z.randint(0, 2))]
        zeilen.append([Absatz(f'0{w.z.randint(1, 9)}/{jahr - 2} – 0{w.z.randint(1, 9)}/{jahr}'), Folge(was)])
    return Folge([Absatz(w.name(), 18, danach=10), Tabelle([120, 350], zeilen, luft=(0, 4)),
                  Absatz(w.ding(), 12, fett=True, danach=4),
                  Tabelle([120, 350], [[Absatz(w.ding()), Absatz(w.posten(2))] for _ in range(4)], luft=(0, 1))])


def vertrag(w):
    """Clauses in two languages side by side: neither column has as many lines as the other."""
    def klausel(nr):
        return Folge([Absatz(f'§ {nr} {w.ding()}', fett=True, danach=2)] +
                     [Absatz(w.absatz(w.z.randint(1, 2)), danach=2) for _ in range(w.z.choice([1, 1, 2]))])
    return Folge([Absatz(w.posten(2), 15, 'mitte', True, 10),
                  Tabelle([238, 238], [[klausel(nr), klausel(nr)] for nr in range(1, 8)], w.z.choice(['', '', 'quer']),
                          (6, w.z.choice([1, 3, 5])))])


def schluss(w):
    """A full page whose last line stands low, with or without a number below."""
    eintraege = [Absatz(w.posten(w.z.choice([1, 2, 3])), danach=w.z.choice([2, 6])) for _ in range(60)]
    hoehe = w.z.choice([70, 85, 95])
    mit_zahl = [Fuss(Absatz('Seite 1', 9, 'mitte'), 34)] if w.z.random() < .4 else []
    return Unten(Folge(eintraege), hoehe, Folge([Absatz(w.satz(1))] + mit_zahl))


class Unten:
    """As many parts as there is room for above the last ones, which stand at this height."""

    def __init__(self, folge, hoehe, letztes):
        self.folge, self.hoehe, self.letztes = folge, hoehe, letztes

    def setzen(self, seite, x, y, breite, pfad, reihe=None):
        teile = self.folge.teile
        for i, teil in enumerate(teile):
            if y < self.hoehe + 30:
                teile = teile[:i]
                break
            y = teil.setzen(seite, x, y, breite, pfad + [('folge', i)])
        self.folge.teile = teile
        return self.letztes.setzen(seite, x, min(y - 4, self.hoehe), breite, pfad + [('folge', len(teile))])

    def html(self):
        return self.folge.html() + self.letztes.html()


ARTEN = {
    'Tabelle ohne Linien': lambda w: preise(w, '', (4, w.z.choice([0, 1, 3, 5]))),
    'Tabelle mit Linien': lambda w: preise(w, w.z.choice(['quer', 'gitter', 'zebra']), (4, 3)),
    'Tabelle, eng': lambda w: preise(w, w.z.choice(['', 'gitter']), (1.5, .5)),
    'Liste, eng': lambda w: listen(w, '', (1.5, .5)),
    'Liste ohne Linien': lambda w: listen(w, '', (3, w.z.choice([0, 1, 3]))),
    'Liste mit Linien': lambda w: listen(w, w.z.choice(['quer', 'gitter', 'zebra']), (3, 2)),
    'Dienstplan': dienstplan, 'Etiketten': etiketten, 'Katalog': katalog, 'Preisliste': preisliste, 'Formular': formular, 'Programm': programm,
    'Zwei Spalten': lambda w: spalten(w, 2), 'Drei Spalten': lambda w: spalten(w, 3), 'Brief': brief,
    'Lebenslauf': lebenslauf, 'Vertrag': vertrag, 'Schlusszeile': schluss}


# ---------------------------------------------------------------- the programs that write them

def klammern(text):
    for c in '\\()':
        text = text.replace(c, '\\' + c)
    return text


def reihen(seite):
    """Lines of one look that stand on one baseline, from the left."""
    aus = collections.defaultdict(list)
    for y, groesse, fett, dehnung, orte in seite.zeilen:
        aus[-round(y, 1), groesse, fett].append((orte, dehnung))
    return [(-y, groesse, fett, sorted(teile)) for (y, groesse, fett), teile in sorted(aus.items())]


def wortweise(seite):
    for y, groesse, fett, _, orte in seite.zeilen:
        for x, wort in orte:
            yield f'BT /F{int(fett)} {groesse} Tf 1 0 0 1 {x:.2f} {y:.2f} Tm ({klammern(wort)}) Tj ET'


def zeilenweise(seite):
    for y, groesse, fett, dehnung, orte in seite.zeilen:
        text = klammern(' '.join(w for _, w in orte))
        yield f'BT /F{int(fett)} {groesse} Tf {dehnung:.3f} Tw {orte[0][0]:.2f} {y:.2f} Td ({text}) Tj ET'


def reihenweise(seite):
    """As report generators and Cairo do: a whole row is one text."""
    for y, groesse, fett, teile in reihen(seite):
        aus, ende = '', teile[0][0][0][0]
        for orte, _ in teile:
            for i, (x, wort) in enumerate(orte):
                if i:
                    aus += '( )'
                    ende += weite(' ', groesse)
                aus += f' {(ende - x) * 1000 / groesse:.0f} ({klammern(wort)})'
                ende = x + weite(wort, groesse, fett)
        yield f'BT /F{int(fett)} {groesse} Tf {teile[0][0][0][0]:.2f} {y:.2f} Td [{aus}] TJ ET'


def getaggt(seite):
    """Line by line with marks to which `tagbaum` leads, as Word does."""
    for nr, zeile in enumerate(zeilenweise(seite)):
        yield f'/P <</MCID {nr}>> BDC {zeile} EMC'


def tagbaum(seite):
    """The objects of a structure tree from number 5 on: what it says of paragraphs, rows and cells."""
    knoten, marken = [('Document', 0, [])], {}
    orte = {(): 0}

    def kind(ort, art, eltern):
        if ort not in orte:
            orte[ort] = len(knoten)
            knoten[eltern][2].append(f'{7 + len(knoten)} 0 R')
            knoten.append((art, eltern, []))
        return orte[ort]

    for text in seite.texte:
        hier = 0
        for tiefe, (art, _) in enumerate(text.pfad):
            ort = tuple(text.pfad[:tiefe + 1])
            if art in ('reihe', 'fest'):
                hier = kind(ort, 'TR', kind(ort[:-1] + ('Table',), 'Table', hier))
            elif art == 'zelle':
                hier = kind(ort, 'TD', hier)
        p = kind((id(text),), 'P', hier)
        knoten[p][2].extend(map(str, text.zeilen))
        marken.update({z: p for z in text.zeilen})
    eltern = ' '.join(f'{7 + marken[z]} 0 R' for z in range(len(seite.zeilen)))
    return ['<</Type/StructTreeRoot/K 7 0 R/ParentTree 6 0 R>>', f'<</Nums[0 [{eltern}]]>>'] + [
        f'<</Type/StructElem/S/{art}/P {7 + oben if i else 5} 0 R/Pg 3 0 R/K[{" ".join(kinder)}]>>'
        for i, (art, oben, kinder) in enumerate(knoten)]


def schlicht(befehle, baum, pfad):
    seite = Seite()
    baum.setzen(seite, RAND, HOCH - RAND, BREIT - 2 * RAND, [])
    strom = [f'{x:.1f} {y:.1f} {b:.1f} {h:.1f} re f' for x, y, b, h in seite.flaechen]
    strom = ['.88 g'] + strom + ['0 g .5 w'] + [f'{a:.1f} {b:.1f} m {c:.1f} {d:.1f} l S' for a, b, c, d in seite.striche]
    strom = '\n'.join(strom + list(befehle(seite))).encode('cp1252')
    schriften = ''.join(f'/F{i}<</Type/Font/Subtype/Type1/BaseFont/Helvetica{name}/Encoding/WinAnsiEncoding>>'
                        for i, name in enumerate(['', '-Bold']))
    baum = tagbaum(seite) if befehle is getaggt else []
    weitere = ''.join(f'{i} 0 obj {objekt} endobj\n' for i, objekt in enumerate(baum, 5))
    katalog = '/StructTreeRoot 5 0 R/MarkInfo<</Marked true>>' if baum else ''
    with open(pfad, 'wb') as f:
        f.write(b'%%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R%s>> endobj\n2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n'
                b'3 0 obj <</Type/Page/Parent 2 0 R/StructParents 0/MediaBox[0 0 %d %d]/Contents 4 0 R/Resources<</Font<<%s>>>>>> endobj\n'
                b'4 0 obj <</Length %d>> stream\n%s\nendstream endobj\n%strailer <</Root 1 0 R>>\n'
                % (katalog.encode(), BREIT, HOCH, schriften.encode(), len(strom), strom, weitere.encode()))
    return seite.texte


def cairo(baum, pfad):
    seite = Seite()
    baum.setzen(seite, RAND, HOCH - RAND, BREIT - 2 * RAND, [])
    c, d = ctypes.CDLL('libcairo.so.2'), ctypes.c_double
    for name in ('cairo_pdf_surface_create', 'cairo_create'):
        getattr(c, name).restype = ctypes.c_void_p
    flaeche = ctypes.c_void_p(c.cairo_pdf_surface_create(pfad.encode(), d(BREIT), d(HOCH)))
    cr = ctypes.c_void_p(c.cairo_create(flaeche))
    c.cairo_set_source_rgb(cr, d(.88), d(.88), d(.88))
    for x, y, breite, hoehe in seite.flaechen:
        c.cairo_rectangle(cr, d(x), d(HOCH - y - hoehe), d(breite), d(hoehe))
    c.cairo_fill(cr)
    c.cairo_set_source_rgb(cr, d(0), d(0), d(0))
    c.cairo_set_line_width(cr, d(.5))
    for x, y, x1, y1 in seite.striche:
        c.cairo_move_to(cr, d(x), d(HOCH - y))
        c.cairo_line_to(cr, d(x1), d(HOCH - y1))
        c.cairo_stroke(cr)
    for y, groesse, fett, teile in reihen(seite):
        c.cairo_select_font_face(cr, b'Nimbus Sans', 0, int(fett))
        c.cairo_set_font_size(cr, d(groesse))
        for orte, dehnung in teile:
            for x, text in orte if dehnung else [(orte[0][0], ' '.join(w for _, w in orte))]:
                c.cairo_move_to(cr, d(x), d(HOCH - y))
                c.cairo_show_text(cr, text.encode())
    c.cairo_destroy(cr)
    c.cairo_surface_destroy(flaeche)
    return seite.texte


def soffice(baum, pfad):
    seite = Seite()
    baum.setzen(seite, RAND, HOCH - RAND, BREIT - 2 * RAND, [])
    text = ('<html><head><meta charset="utf-8"><style>@page {size: 595pt 842pt; margin: 50pt}</style></head><body>'
            f'{baum.html()}</body></html>')
    html = pfad[:-3] + 'html'
    if not os.path.exists(html) or open(html, encoding='utf-8').read() != text:
        with open(html, 'w', encoding='utf-8') as f:
            f.write(text)
        if os.path.exists(pfad):
            os.remove(pfad)
    return seite.texte


ODF = 'urn:oasis:names:tc:opendocument:xmlns:'


def calc(baum, pfad):
    """Of what is one table with texts above and below: its cells stand at the foot of their rows, or elsewhere in them."""
    teile = baum.teile if isinstance(baum, Folge) else []
    tabellen = [t for t in teile if isinstance(t, Tabelle)]
    if len(tabellen) != 1 or any(not isinstance(t, (Absatz, Tabelle)) for t in teile):
        return []
    spalten_, zeilen = tabellen[0].breiten, tabellen[0].zeilen
    lage = 'middle' if tabellen[0].mittig else ('bottom', 'middle', 'top')[len(zeilen) % 3]
    texte, stile = [], {}

    def zelle(teil, anzahl, ort, reihe):
        absaetze = teil.teile if isinstance(teil, Folge) else [teil]
        beginnt = lage == 'top' or len(absaetze) == 1  # beside the others
        texte.extend(Text(a.text, ort + [('folge', i)], reihe if beginnt and not i else None, (), lage == 'bottom')
                     for i, a in enumerate(absaetze))
        stil, *arten = [stile.setdefault(art, f'{art[0]}{len(stile)}') for art in [('c', absaetze[0].lage)] + [
            ('t', a.groesse, a.fett) for a in absaetze]]
        inhalt = ''.join(f'<text:p><text:span text:style-name="{t}">{a.text}</text:span></text:p>'
                         for a, t in zip(absaetze, arten))
        return (f'<table:table-cell table:style-name="{stil}" table:number-columns-spanned="{anzahl}">{inhalt}'
                '</table:table-cell>' + '<table:covered-table-cell/>' * (anzahl - 1))
    reihen_ = []
    for i, teil in enumerate(teile):
        if isinstance(teil, Absatz):
            if teil.text.count(' ') < 6:  # the height of merged cells is that of one line
                reihen_.append(zelle(teil, len(spalten_), [('folge', i)], None))
            continue
        for nr, zeile in enumerate(zeilen):
            hier = [('folge', i), ('reihe', nr)]
            reihen_.append(''.join(zelle(t, anzahl, hier + [('zelle', s)], tuple(hier)) if t else '<table:table-cell/>' * anzahl
                                   for s, anzahl, t in Tabelle.zellen(zeile)))
    rand = 'fo:border="0.5pt solid #000000" ' if tabellen[0].linien == 'gitter' else ''
    seiten = {'links': 'start', 'rechts': 'end', 'mitte': 'center', 'block': 'justify'}
    aus = ''.join(f'<style:style style:name="s{i}" style:family="table-column"><style:table-column-properties '
                  f'style:column-width="{b}pt"/></style:style>' for i, b in enumerate(spalten_))
    aus += ('<style:style style:name="r" style:family="table-row"><style:table-row-properties '
            'style:use-optimal-row-height="true"/></style:style>')
    for art, name in stile.items():
        if art[0] == 'c':
            aus += (f'<style:style style:name="{name}" style:family="table-cell"><style:table-cell-properties {rand}'
                    f'fo:wrap-option="wrap" style:vertical-align="{lage}" style:text-align-source="fix"/>'
                    f'<style:paragraph-properties fo:text-align="{seiten[art[1]]}"/></style:style>')
        else:
            aus += (f'<style:style style:name="{name}" style:family="text"><style:text-properties '
                    f'fo:font-family="Liberation Sans" fo:font-size="{art[1]}pt" '
                    f'fo:font-weight="{"bold" if art[2] else "normal"}"/></style:style>')
    namen = ' '.join(f'xmlns:{n}="{ODF}{n if n != "fo" else "xsl-fo-compatible"}:1.0"'
                     for n in ('office', 'style', 'text', 'table', 'fo'))
    aus = (f'<?xml version="1.0" encoding="UTF-8"?><office:document {namen} office:version="1.3" '
           f'office:mimetype="application/vnd.oasis.opendocument.spreadsheet"><office:automatic-styles>{aus}'
           '</office:automatic-styles><office:body><office:spreadsheet><table:table table:name="T">'
           + ''.join(f'<table:table-column table:style-name="s{i}"/>' for i in range(len(spalten_)))
           + ''.join(f'<table:table-row table:style-name="r">{r}</table:table-row>' for r in reihen_)
           + '</table:table></office:spreadsheet></office:body></office:document>')
    with open(pfad[:-3] + 'fods', 'w', encoding='utf-8') as f:
        f.write(aus)
    return texte


SCHREIBER = {'Wort': lambda *a: schlicht(wortweise, *a), 'Zeile': lambda *a: schlicht(zeilenweise, *a),
             'Reihe': lambda *a: schlicht(reihenweise, *a), 'Cairo': cairo, 'Office': soffice,
             'Tags': lambda *a: schlicht(getaggt, *a), 'OfficeTags': soffice, 'Calc': calc}


# ---------------------------------------------------------------- changes and their harm

DAZU = 'samt neuer Zusatzware und weiterer Beigaben sowie Nachträgen ohne jede Ausnahme gegen Aufpreis'.split()


def aenderungen(text, orte):
    """A word of the text and what takes its place: longer, shorter, a line more."""
    breite = max(w.rechts for w in orte) - min(w.links for w in orte)
    teile = text.text.split()
    letztes = teile[-1]
    if any(c.isdigit() for c in letztes):
        yield 'länger', letztes, '21.' + letztes if ',' in letztes else '21' + letztes
        if len(letztes) > 4:
            yield 'kürzer', letztes, letztes[2:]
        return
    yield 'länger', letztes, f'{letztes} {" ".join(DAZU[:2])}'
    yield 'kürzer', letztes, letztes[:3]
    mehr = 3
    while mehr < len(DAZU) and weite(' '.join(DAZU[:mehr]), 10) < breite:
        mehr += 1
    yield 'Zeile mehr', letztes, f'{letztes} {" ".join(DAZU[:mehr])}'


class Blatt:
    """The words of a page that come once, with their boxes."""

    def __init__(self, pdf):
        (_, self.hoehe), self.alle = worte(pdf, 1)
        self.anzahl = collections.Counter(w.text for w in self.alle)
        self.orte = {w.text: w for w in self.alle if self.anzahl[w.text] == 1}
        self.pdf, self._bild = pdf, None

    def hat(self, text):  # all of it: the rest of some stands on the next page
        return all(w in self.anzahl for w in text.text.split())

    def eigene(self, text):
        return [self.orte[w] for w in text.text.split() if w in self.orte]

    def schwaerze(self, w):
        """How dark the middle of its letters is."""
        self._bild = self._bild or bild(self.pdf, 1)
        breite, daten = self._bild
        h = w.unten - w.oben
        von, bis = round((w.links + 1) * 2), round((w.rechts - 1) * 2)
        zeilen = range(round((w.oben + .3 * h) * 2), round((w.oben + .75 * h) * 2))
        flaeche = b''.join(daten[y * breite + von:y * breite + bis] for y in zeilen)
        return 1 - sum(flaeche) / len(flaeche) / 255 if flaeche else 0


def schaeden(vor, nach, texte, t, probe):
    aus = set()
    if probe['hinweise'] and not probe['ohnePlatz']:
        return {'refused'}
    soll = zeichen(w.text for w in vor.alle) - zeichen([probe['alt']]) + zeichen([probe['neu']])
    if soll - zeichen(w.text for w in nach.alle):
        aus.add('gone')
    eigene = set(t.text.split())
    wege = {}
    for u in texte:
        if u is t:
            continue
        for w in vor.eigene(u):
            if w.text in eigene:
                continue
            neu = nach.orte.get(w.text)
            if not neu:
                continue
            dx, dy = neu.links - w.links, neu.oben - w.oben
            wege.setdefault(id(u), dy)
            if abs(dx) > 1 or (abs(dy) > .7 and (not t.schiebt(u) or abs(dy - wege[id(u)]) > .7)):
                aus.add('moved')
                probe.setdefault('wer', f'{w.text} {dx:.0f} {dy:.0f}')
            if neu.unten > max(nach.hoehe - 8, w.unten):
                aus.add('outside')
            if abs(nach.schwaerze(neu) - vor.schwaerze(w)) > .09:
                aus.add('looks')
                probe['wer'] = w.text
    if not t.amFuss:
        wege[id(t)] = 0  # its first line
    paare = collections.defaultdict(list)
    for u in texte:
        if u.reihe and id(u) in wege:
            paare[u.reihe].append(wege[id(u)])
    if any(max(r) - min(r) > .7 for r in paare.values()):
        aus.add('torn')
    if ueberlappungen(nach.alle) > ueberlappungen(vor.alle, .2):
        aus.add('text over text')
    return aus


def hin_und_zurueck(auftrag, vor, texte, zufall):
    """Changes some texts one after the other, then brings the old words back in another order. Answers what does not
    stand then where it stood at first."""
    da = [t for t in texte if vor.eigene(t)]
    blatt, davor, offen = vor, '', []
    for t in zufall.sample(da, min(len(da), 5)):
        _, alt, neu = zufall.choice([a for a in aenderungen(t, vor.eigene(t)) if a[1] != a[2]])
        offen.append((t.text, neu.join(t.text.rsplit(alt, 1))))
    schritte = offen + [(neu, alt) for alt, neu in zufall.sample(offen, len(offen))]
    for alt, neu in schritte:
        hier = Text(alt, [], None)
        probe = auftrag(blatt, hier, alt, neu, davor) if blatt.eigene(hier) else {}
        if 'kopie' not in probe:
            return 'stuck', {'kopie': blatt.pdf, 'neu': alt, 'wer': probe.get('text', '')}
        davor, blatt = '+', Blatt(probe['kopie'])
    weg = [(n.links - w.links, n.oben - w.oben, w.text) for w in vor.orte.values()
           for n in [blatt.orte.get(w.text)] if n and (abs(n.links - w.links) > 1 or abs(n.oben - w.oben) > 4)]  # fonts differ
    probe['wer'] = f'{len(weg)} words, {weg[0][2]} {weg[0][0]:.0f} {weg[0][1]:.0f}' if weg else ''
    return 'drifted' if weg else 'back', probe


def pruefen(programm, pdf, ziel, texte, zufall):
    """Answers for each text what of it opens, and for each change its harm. The last changes follow each other."""
    vor = Blatt(pdf)
    anfang = texte = [t for t in texte if vor.hat(t)]
    da = [t for t in texte if vor.eigene(t)]
    with subprocess.Popen([programm, pdf, '', ziel, '-'], stdin=subprocess.PIPE, stdout=subprocess.PIPE) as lauf:
        def auftrag(blatt, t, alt, neu, davor=''):
            w = zufall.choice(blatt.eigene(t))
            ort = f'{davor}1 {(w.links + w.rechts) / 2:.1f} {blatt.hoehe - (w.oben + w.unten) / 2:.1f}'
            lauf.stdin.write(f'{ort}\t{alt}\t{neu}\n'.encode())
            lauf.stdin.flush()
            return json.loads(lauf.stdout.readline().decode('utf-8', 'replace') or '{"text": "", "neu": ""}')
        def oeffnen(blatt, t, davor=''):
            probe = auftrag(blatt, t, t.text.split()[0], t.text.split()[0], davor)
            gemeint, offen = t.text.split(), probe['text'].split()
            return 'exact' if gemeint == offen else 'more' if len(offen) > len(gemeint) else 'less', probe
        ganze = set()
        for t in zufall.sample(da, min(len(da), 25)):
            wie, probe = oeffnen(vor, t)
            if wie == 'exact':
                ganze.add(t)
            yield t, wie, probe
        anfang = [t for t in anfang if t in ganze]
        for t in zufall.sample(da, min(len(da), 5)):
            for _, alt, neu in aenderungen(t, vor.eigene(t)):
                probe = auftrag(vor, t, alt, neu)
                if 'kopie' in probe:
                    yield t, schaeden(vor, Blatt(probe['kopie']), texte, t, probe), probe
        davor, letzte = '', None
        for nr in range(10):
            da = [t for t in texte if vor.eigene(t)]
            if not da:
                break
            if letzte and nr % 3 == 2 and vor.eigene(letzte[0]):  # back to the wording that it had
                t, neu, alt = letzte
            else:
                t = zufall.choice(da)
                _, alt, neu = zufall.choice(list(aenderungen(t, vor.eigene(t))))
            probe = auftrag(vor, t, alt, neu, davor and ('=' if nr % 2 else '+'))
            if 'kopie' not in probe:
                continue
            davor, nach = '+', Blatt(probe['kopie'])
            yield t, schaeden(vor, nach, texte, t, probe), probe
            vor = nach
            neuer = Text(t.text.replace(alt, neu, 1), t.pfad, t.reihe, (), t.amFuss)
            texte = [neuer if u is t else u for u in texte]
            ganze = {neuer if u is t else u for u in ganze}
            letzte = neuer, alt, neu
        for t in sorted((t for t in ganze if vor.eigene(t)), key=lambda t: t.text):
            wie, probe = oeffnen(vor, t, davor)
            yield t, 'kept' if wie == 'exact' else 'lost', probe
        vor = Blatt(pdf)
        for _ in range(2 if anfang else 0):
            yield anfang[0], *hin_und_zurueck(auftrag, vor, anfang, zufall)
        lauf.stdin.close()


def main():
    programm, ziel, *rest = sys.argv[1:]
    saaten = [int(s) for s in rest.pop(0).split('-')] if rest and rest[0][0].isdigit() else [1]
    os.makedirs(ziel, exist_ok=True)
    blaetter = []
    for saat, art, schreiber in itertools.product(range(saaten[0], saaten[-1] + 1), ARTEN, SCHREIBER):
        if rest and art not in rest and schreiber not in rest:
            continue
        zufall = random.Random(f'{saat} {art} {schreiber}')
        Seite.boden = zufall.choice([90, 60])
        pdf = f'{ziel}/{art}_{schreiber}_{saat}.pdf'.replace(',', '').replace(' ', '_')
        try:
            blaetter.append((art, schreiber, pdf, SCHREIBER[schreiber](ARTEN[art](Worte(zufall)), pdf), zufall))
        except OSError as fehler:
            print(schreiber, fehler, file=sys.stderr)
    seiten = [b[2][:-3] + 'html' for b in blaetter if b[1].startswith('Office') and not os.path.exists(b[2])]
    if seiten:
        for tags in 'false', 'true':
            passende = [s for s in seiten if ('OfficeTags' in s) == (tags == 'true')]
            subprocess.run(['soffice', f'-env:UserInstallation=file://{os.path.abspath(ziel)}/profil', '--headless',
                            '--infilter=HTML (StarWriter)', '--convert-to',
                            'pdf:writer_pdf_Export:{"UseTaggedPDF":{"type":"boolean","value":"%s"}}' % tags,
                            '--outdir', ziel, *passende], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    tabellen = [b[2][:-3] + 'fods' for b in blaetter if b[1] == 'Calc' and b[3]]
    if tabellen:
        subprocess.run(['soffice', f'-env:UserInstallation=file://{os.path.abspath(ziel)}/profil', '--headless',
                        '--convert-to', 'pdf:calc_pdf_Export:{"UseTaggedPDF":{"type":"boolean","value":"false"}}',
                        '--outdir', ziel, *tabellen], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    blaetter = [b for b in blaetter if os.path.exists(b[2])]
    with ThreadPoolExecutor(6) as helfer:
        ergebnisse = list(helfer.map(lambda b: list(pruefen(programm, b[2], ziel, b[3], b[4])), blaetter))
    raten = collections.defaultdict(collections.Counter)
    for (art, schreiber, *_), liste in zip(blaetter, ergebnisse):
        for t, was, probe in liste:
            for zaehler in (raten[art], raten[schreiber], raten['']):
                if was in ('back', 'drifted', 'stuck'):
                    zaehler.update(['rounds', was])
                    continue
                if isinstance(was, str):
                    zaehler.update(['again' if was in ('kept', 'lost') else 'texts', was])
                    continue
                schlimm = was - {'moved', 'refused'} and not probe['ohnePlatz']
                zaehler.update(['changes', 'false' if schlimm else 'sound', *was] + ['no room'] * probe['ohnePlatz'])
            if was in ('exact', 'kept', 'back') or not was:
                continue
            print(art, schreiber, t.text[:50], was if isinstance(was, str) else ', '.join(sorted(was)),
                  probe.get('kopie', '') or probe.get('text', '')[:90], probe['neu'][-40:], probe.get('wer', ''), sep='\t')
    von = {'exact': 'texts', 'more': 'texts', 'less': 'texts', 'lost': 'again', 'drifted': 'rounds', 'stuck': 'rounds'}
    spalten_ = [*von, 'false', 'gone', 'text over text', 'torn', 'looks', 'outside', 'moved', 'refused', 'no room']
    print(f'{"percent":22}', *(f'{s:>{max(6, len(s))}}' for s in spalten_))
    for art, z in raten.items():
        print(f'{art or "all":22}', *(
            f'{100 * z[s] / max(1, z[von.get(s, "changes")]):{max(6, len(s))}.1f}'
            for s in spalten_))
    print(raten['']['texts'], 'texts opened,', raten['']['changes'], 'changes,', raten['']['false'], 'of them false')


main()
