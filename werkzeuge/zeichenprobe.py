#!/usr/bin/env python3
"""zeichenprobe.py BUILD [SEED [STEPS]]: a draughtsman by chance. Draws things on a grid in the real window, moves them one
by one, in rows and to the next page, turns and mirrors rows, turns the view, changes sizes and texts, copies to other
pages, deletes, undoes, redoes, saves and looks elsewhere in between, opens the file again, deletes, copies and moves
pages, at any zoom, on turned and cropped pages; then tells what the saved file has otherwise than was done. Ends with 0
when all is as it should be. Needs qpdf and xvfb."""
import json
import os
import random
import re
import subprocess
import sys
import tempfile

SEITEN, SPALTEN, REIHEN, ZELLE, RAND = 4, 5, 7, 90, 40  # points
ARTEN = ['linie', 'rechteck', 'ellipse', 'vieleck', 'messung', 'freihand', 'textkasten']
UNTERWEGS = {'': ''}  # behind the pages of a state that is none of its own: between two steps that belong together
ZOOM = {'whole page': ['Strg+0'], '50 %': ['Strg+1'] + ['Strg+-'] * 4, '100 %': ['Strg+1'],
        '190 %': ['Strg+1'] + ['Strg++'] * 4, '375 %': ['Strg+1'] + ['Strg++'] * 7}


def leeres_pdf(drehung, rand):
    objekte = ['<< /Type /Catalog /Pages 2 0 R >>',
               f"<< /Type /Pages /Count {SEITEN} /Kids [{' '.join(f'{3 + i} 0 R' for i in range(SEITEN))}] >>"]
    objekte += [f'<< /Type /Page /Parent 2 0 R /MediaBox [0 0 {595 + 2 * rand} {842 + 2 * rand}] /Rotate {drehung} '
                f'/CropBox [{rand} {rand} {595 + rand} {842 + rand}] >>'] * SEITEN
    pdf, orte = b'%PDF-1.7\n', []
    for nummer, objekt in enumerate(objekte, 1):
        orte.append(len(pdf))
        pdf += f'{nummer} 0 obj\n{objekt}\nendobj\n'.encode()
    tafel = ''.join(f'{ort:010} 00000 n \n' for ort in orte)
    n = len(objekte) + 1
    return pdf + (f'xref\n0 {n}\n0000000000 65535 f \n{tafel}trailer\n<< /Size {n} /Root 1 0 R >>\n'
                  f'startxref\n{len(pdf)}\n%%EOF\n').encode()


def ecken(zelle):
    x, y = RAND + zelle[0] * ZELLE, RAND + zelle[1] * ZELLE
    return x + 15, y + 15, x + 75, y + 75


def griff(art, zelle):
    """A place on what is painted there, and on no handle."""
    links, unten, rechts, oben = ecken(zelle)
    mitte = (links + rechts) / 2, (unten + oben) / 2
    return {'linie': mitte, 'vieleck': mitte, 'freihand': mitte, 'messung': (links + 8, unten + 8)}.get(art, (links, mitte[1]))


class Zeichner:
    """Writes the script, and knows what the pages should hold after it: kinds by cells."""

    def __init__(self, saat):
        self.zufall = random.Random(saat)
        self.drehung, self.rand = self.zufall.choice([0, 0, 90, 180, 270]), self.zufall.choice([0, 0, 50])
        self.zoom = self.zufall.choice(list(ZOOM))
        self.skript, self.texte = [], 0
        self.oeffnen([{} for _ in range(SEITEN)])

    def oeffnen(self, seiten):
        self.sagen('starte blatt.pdf', 'groesse 1500 950', 'warte seitenanzeige', 'taste ' + ' '.join(ZOOM[self.zoom]))
        self.staende, self.jetzt = [seiten], 0
        self.werkzeug, self.seite, self.quer = None, 0, self.drehung % 180 > 0

    def stand(self):
        return self.staende[self.jetzt]

    def sagen(self, *zeilen):
        self.skript += zeilen

    def gehen(self, seite):
        knopf = 'naechste_seite' if seite > self.seite else 'vorherige_seite'
        self.sagen(*[f'tippe {knopf}'] * abs(seite - self.seite))
        if self.zoom == 'whole page':
            self.sagen('taste Strg+0')
        self.seite = seite
        if self.werkzeug == 'auswahl':
            self.abwaehlen()

    def abwaehlen(self):
        """The bar over the selection would lie on other things."""
        self.sagen('zeit 700', 'tippe werkzeug_hand', 'tippe werkzeug_auswahl')

    def waehlen(self, werkzeug):
        if werkzeug == self.werkzeug:
            return
        if werkzeug != 'auswahl':
            self.sagen('tippe gruppe_' + {'messung': 'messen', 'textkasten': 'text'}.get(werkzeug, 'zeichnen'))
        self.sagen('tippe werkzeug_' + werkzeug)
        self.werkzeug = werkzeug
        if werkzeug == 'auswahl':
            self.abwaehlen()

    def getan(self, aendern):
        neu = [dict(seite) for seite in self.stand()]
        aendern(neu)
        self.staende[self.jetzt + 1:] = [neu]
        self.jetzt += 1

    def zeigen(self, x, y):
        """Well in view: people press on no scroll bar."""
        for weg in (-25, 25, 0):
            self.sagen(f'seite_zeiger weiter {self.seite + 1} {x + weg} {y + weg}')

    def tippen(self, x, y):
        self.zeigen(x, y)
        self.sagen('zeit 700', f'seite_tippe {self.seite + 1} {x} {y}')

    def ziehen(self, x, y, dx, dy):
        """Pages roll under the pointer where both ends are not in view together."""
        self.zeigen(x, y)
        for was, teil, daneben in (('ab', 0, 0), ('weiter', 0, 12), ('weiter', 1, 0), ('auf', 1, 0)):
            self.sagen(f'seite_zeiger {was} {self.seite + 1} {x + teil * dx + daneben} {y + teil * dy + daneben}')

    def zeichnen(self, zelle):
        art = self.zufall.choice(ARTEN)
        links, unten, rechts, oben = ecken(zelle)
        self.waehlen(art)
        if art == 'vieleck':
            stelle = self.zufall.randrange(6)
            for nummer, ecke in enumerate(((links, unten), (rechts, unten), (rechts, oben))):
                self.tippen(*ecke)
                if nummer == stelle:
                    self.unterbrechen(nummer)
            self.sagen('taste Enter')
        else:
            self.zeigen(links, unten)
            self.sagen(f'seite_ziehe {self.seite + 1} {links} {unten} {rechts} {oben}')
        if art == 'textkasten':
            art += self.schreiben()
        self.getan(lambda neu: neu[self.seite].update({zelle: art}))

    def schreiben(self):
        """Another text each time: none may come to stand in another one's place."""
        self.texte += 1
        self.sagen(f'schreibe "Tür {self.texte}"', 'tippe werkzeug_hand')
        self.werkzeug = None
        return f' Tür {self.texte}'

    def umschreiben(self, zelle):
        self.waehlen('auswahl')
        x, y = griff('textkasten', zelle)
        self.zeigen(x, y)
        self.sagen('zeit 700', f'seite_doppeltippe {self.seite + 1} {x} {y}', 'taste Strg+A')
        art = 'textkasten' + self.schreiben()
        self.getan(lambda neu: neu[self.seite].update({zelle: art}))

    def unterbrechen(self, ecken_davor):
        """What people do before the next corner; the drawing goes on."""
        weg = ['tippe naechste_seite', 'tippe vorherige_seite']
        if self.seite + 1 == len(self.stand()):
            weg.reverse()
        if self.zoom == 'whole page':
            weg.append('taste Strg+0')
        wahl = [['taste Strg+S', 'zeit 1500']]
        if len(self.stand()) > 1:
            wahl.append(weg)
        if ecken_davor:
            wahl.append(['taste Strg+Z', 'taste Strg+Y'])
        self.sagen(*self.zufall.choice(wahl))

    def verschieben(self, von, nach):
        """One thing, or all of a row with it, when it is part of a selection."""
        reihe = [z for z in self.stand()[self.seite] if z[1] == von[1]] if von[0] == nach[0] else [von]
        self.waehlen('auswahl')
        if len(reihe) > 1:
            self.reihe_waehlen(von[1])
        dx, dy = (nach[0] - von[0]) * ZELLE, (nach[1] - von[1]) * ZELLE
        self.ziehen(*griff(self.stand()[self.seite][von], von), dx, dy)

        def aendern(neu):
            arten = {z: neu[self.seite].pop(z) for z in reihe}
            neu[self.seite].update({(z[0] + nach[0] - von[0], z[1] + nach[1] - von[1]): a for z, a in arten.items()})
        self.getan(aendern)

    def hinueber(self, zelle, ziel):
        """By the mouse from the lower part of a page to the upper one of the next, where both are in view."""
        self.waehlen('auswahl')
        art = self.stand()[self.seite][zelle]
        x, y = griff(art, zelle)
        self.zeigen(x, y)
        self.sagen(f'seite_zeiger ab {self.seite + 1} {x} {y}', f'seite_zeiger weiter {self.seite + 1} {x + 12} {y - 12}')
        x, y = griff(art, ziel)
        self.sagen(*[f'seite_zeiger {was} {self.seite + 2} {x} {y}' for was in ('weiter', 'auf')])

        def aendern(neu):
            neu[self.seite + 1][ziel] = neu[self.seite].pop(zelle)
        self.getan(aendern)
        self.zum_anfang()

    def reihe_waehlen(self, reihe):
        self.waehlen('auswahl')
        self.ziehen(RAND + 1, RAND + reihe * ZELLE + 2, SPALTEN * ZELLE - 2, ZELLE - 4)
        return sorted(z for z in self.stand()[self.seite] if z[1] == reihe)

    def reihe_kopieren(self, reihe, seite):
        arten = {z: self.stand()[self.seite][z] for z in self.reihe_waehlen(reihe)}
        self.sagen('taste Strg+C')
        self.gehen(seite)
        self.sagen('taste Strg+V')
        self.getan(lambda neu: neu[seite].update(arten))

    def drehen(self, reihe):
        """All of a row, half about or mirrored: what was first is last. By a quarter only there and back again."""
        zellen = self.reihe_waehlen(reihe)
        breite, mitte = (zellen[-1][0] - zellen[0][0] + 1) * ZELLE, RAND + (reihe + 0.5) * ZELLE
        if breite / 2 < min(mitte, 842 - mitte) and self.zufall.random() < 0.4:
            wege = ['links', 'rechts']
            self.zufall.shuffle(wege)
            self.sagen(*[z for weg in wege for z in ('tippe leiste_anordnen', f'tippe anordnen_drehen_{weg}')])
            self.getan(lambda neu: neu.append(UNTERWEGS))
            return self.getan(lambda neu: neu.pop())
        arten = [self.stand()[self.seite][z] for z in zellen]
        if all(art.startswith('textkasten') for art in arten):
            return  # texts alone are not mirrored, and one of them does not turn half about
        wie = ['drehen_180']
        if 'messung' not in arten:  # on the other diagonal of its cell it would be grabbed elsewhere
            wie.append('spiegeln_senkrecht' if self.quer else 'spiegeln_waagrecht')
        self.sagen('tippe leiste_anordnen', f'tippe anordnen_{self.zufall.choice(wie)}')

        def aendern(neu):
            arten = {z: neu[self.seite].pop(z) for z in zellen}
            neu[self.seite].update({(zellen[0][0] + zellen[-1][0] - z[0], reihe): a for z, a in arten.items()})
        self.getan(aendern)

    def dehnen(self, zelle):
        """By its corner or end, which is there and back again."""
        self.waehlen('auswahl')
        self.tippen(*griff(self.stand()[self.seite][zelle], zelle))
        x, y = ecken(zelle)[2:]
        self.ziehen(x, y, -25, -20)
        self.getan(lambda neu: neu.append(UNTERWEGS))
        self.ziehen(x - 25, y - 20, 25, 20)
        self.getan(lambda neu: neu.pop())

    def loeschen(self, zelle):
        self.waehlen('auswahl')
        self.tippen(*griff(self.stand()[self.seite][zelle], zelle))
        self.sagen('taste Entf')
        self.getan(lambda neu: neu[self.seite].pop(zelle))

    def kopieren(self, zelle, seite):
        art = self.stand()[self.seite][zelle]
        self.waehlen('auswahl')
        self.tippen(*griff(art, zelle))
        self.sagen('taste Strg+C')
        self.gehen(seite)
        self.sagen('taste Strg+V')
        self.getan(lambda neu: neu[seite].update({zelle: art}))

    def zum_anfang(self):
        """Messages with a button stay, and nobody draws through them."""
        self.sagen('zeit 700', '? tippe meldung_schliessen', 'taste Strg+Pos1')
        self.seite = 0
        self.gehen(0)

    def seiten_aendern(self):
        """Deletes, copies or moves one."""
        alle = self.stand()
        seite, wahl = self.zufall.randrange(len(alle)), self.zufall.random()
        if wahl < 0.6 and len(alle) < 3:
            return
        self.gehen(seite)
        self.sagen(f'tippe leiste_seite_{seite}')
        if wahl < 0.3:
            self.sagen('befehl seiten_loeschen')
            self.getan(lambda neu: neu.pop(seite))
        elif wahl < 0.6:
            self.sagen('befehl seiten_ausschneiden')
            self.getan(lambda neu: neu.pop(seite))
            self.zum_anfang()
            self.sagen('tippe leiste_seite_0', 'befehl seiten_einfuegen_ablage')
            self.getan(lambda neu: neu.insert(1, dict(alle[seite])))
        else:
            self.sagen('befehl seiten_kopieren', 'befehl seiten_einfuegen_ablage')
            self.getan(lambda neu: neu.insert(seite + 1, dict(alle[seite])))
        self.zum_anfang()

    def gehen_im_verlauf(self, taste, weg):
        while True:
            self.sagen('taste ' + taste)
            self.jetzt += weg
            if self.stand()[-1] != UNTERWEGS:
                return self.zum_anfang()

    def schritt(self):
        wahl = self.zufall.random()
        if wahl < 0.12 and self.jetzt > 0:
            self.gehen_im_verlauf('Strg+Z', -1)
        elif wahl < 0.2 and self.jetzt + 1 < len(self.staende):
            self.gehen_im_verlauf('Strg+Y', 1)
        elif wahl < 0.23:
            self.sagen('taste Strg+S', 'zeit 1500')
        elif wahl < 0.245:
            self.sagen('taste Strg+S', 'zeit 2500', 'schliesse', '? tippe "=Trotzdem beenden"', 'erwarte_ende')
            self.oeffnen(self.stand())
            self.zum_anfang()
        elif wahl < 0.29:
            self.seiten_aendern()
        else:
            self.handgriff(wahl)

    def handgriff(self, wahl):
        if self.zufall.random() < 0.2:
            self.gehen(self.zufall.randrange(len(self.stand())))
        else:
            self.gehen(self.seite)
        hier = self.stand()[self.seite]
        frei = [(c, r) for c in range(SPALTEN) for r in range(REIHEN) if (c, r) not in hier]
        leer = [r for r in range(REIHEN) if all(z[1] != r for z in hier)]
        if wahl < 0.6 or not hier:
            return self.zeichnen(self.zufall.choice(frei)) if frei else None
        zelle, seite = self.zufall.choice(sorted(hier)), (self.seite + 1) % len(self.stand())
        if wahl < 0.72 and leer:
            self.verschieben(zelle, (zelle[0], self.zufall.choice(leer)))
        elif wahl < 0.74 and self.zoom == '50 %' and not self.drehung and not self.quer and seite:
            drueben = [(c, r) for c in range(SPALTEN) for r in (4, 5, 6) if (c, r) not in self.stand()[seite]]
            unten = [z for z in hier if z[1] < 2]
            if drueben and unten:
                self.hinueber(self.zufall.choice(sorted(unten)), self.zufall.choice(drueben))
        elif wahl < 0.82 and any(z[0] != zelle[0] for z in frei):
            self.verschieben(zelle, self.zufall.choice([z for z in frei if z[0] != zelle[0]]))
        elif wahl < 0.86:
            self.drehen(zelle[1])
        elif wahl < 0.88 and hier[zelle].startswith('textkasten'):
            self.umschreiben(zelle)
        elif wahl < 0.88 and hier[zelle] != 'freihand':
            self.dehnen(zelle)
        elif wahl < 0.91:
            self.loeschen(zelle)
        elif wahl < 0.95 and all(z[1] != zelle[1] for z in self.stand()[seite]):
            self.reihe_kopieren(zelle[1], seite)
        elif wahl < 0.97:
            self.sagen('befehl ansicht_rechts')
            self.quer = not self.quer
        elif zelle not in self.stand()[seite]:
            self.kopieren(zelle, seite)


def gezeichnetes(datei):
    """The frames and texts of all annotations, page by page."""
    aus = subprocess.run(['qpdf', '--json=2', '--json-key=qpdf', '--json-key=pages', datei], capture_output=True).stdout
    inhalt = json.loads(aus)
    objekte = {k[4:]: v.get('value') for k, v in inhalt['qpdf'][1].items()}

    def wert(x):
        return wert(objekte[x]) if isinstance(x, str) and re.fullmatch(r'\d+ \d+ R', x) else x
    seiten = [wert(wert(seite['object']).get('/Annots')) or [] for seite in inhalt['pages']]
    return [[(wert(a['/Rect']), wert(a.get('/Contents', ''))[2:]) for a in map(wert, liste) if a['/Subtype'] != '/Popup']
            for liste in seiten]


def unterschiede(datei, soll, rand):
    spiel = 9  # lines are thick, and measured ones have ends
    seiten = gezeichnetes(datei)
    if len(seiten) != len(soll):
        yield f'{len(seiten)} pages in place of {len(soll)}'
    for nummer, (da, hier) in enumerate(zip(seiten, soll), 1):
        if len(da) != len(hier):
            yield f'page {nummer}: {len(da)} things in place of {len(hier)}'
        for zelle, art in hier.items():
            text = art.partition(' ')[2]
            if not any(max(abs(a + rand - b) for a, b in zip(ecken(zelle), rahmen)) < spiel and text in inhalt
                       for rahmen, inhalt in da):
                yield f'page {nummer}: no {art} in cell {zelle}'


def main():
    bau = os.path.realpath(sys.argv[1])
    saat = int(sys.argv[2]) if len(sys.argv) > 2 else random.randrange(10**6)
    zeichner = Zeichner(saat)
    for _ in range(int(sys.argv[3]) if len(sys.argv) > 3 else 80):
        zeichner.schritt()
    with tempfile.TemporaryDirectory() as ordner:
        os.makedirs(ordner + '/heim/ostrel')
        with open(ordner + '/heim/ostrel/einstellungen.json', 'w', encoding='utf-8') as f:
            json.dump({'sprache': 'de'}, f)
        with open(ordner + '/blatt.pdf', 'wb') as f:
            f.write(leeres_pdf(zeichner.drehung, zeichner.rand))
        with open(ordner + '/skript.txt', 'w', encoding='utf-8') as f:
            f.write('\n'.join([*zeichner.skript, 'taste Strg+S', 'zeit 2500', '']))
        lauf = subprocess.run(['xvfb-run', '-a', '-s', '-screen 0 1600x1000x24', bau + '/pruefung/szenario', 'skript.txt'],
                              cwd=ordner, env=dict(os.environ, XDG_DATA_HOME=ordner + '/heim'), capture_output=True,
                              text=True, timeout=600)
        fehler = [lauf.stderr[-300:]] if lauf.returncode else list(
            unterschiede(ordner + '/blatt.pdf', zeichner.stand(), zeichner.rand))
    for zeile in fehler:
        print(zeile)
    print(f'{sum(map(len, zeichner.stand()))} things at {zeichner.zoom}, turned {zeichner.drehung}, cropped {zeichner.rand}, '
          f'seed {saat}: {"wrong" if fehler else "all there"}')
    return bool(fehler)


if __name__ == '__main__':
    sys.exit(main())
