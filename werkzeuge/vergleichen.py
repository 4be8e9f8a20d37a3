#!/usr/bin/env python3
"""vergleichen.py ORIGINALS COPIES [umkehren | ersteLoeschen | rechteck]: prints every difference between PDF files and
their saved copies, as other programs see them: faults, pages, text, pictures, outline, links, form values, layers,
labels, attachments, tags, and what else the catalogue holds. Exit code 1 when there is one."""
import json, os, re, subprocess, sys, tempfile
from concurrent.futures import ThreadPoolExecutor


def lauf(*befehl, zeit=60):
    try:
        r = subprocess.run(befehl, capture_output=True, timeout=zeit)
        return r.returncode, r.stdout
    except subprocess.TimeoutExpired:
        return -1, b''


def kennwoerter(ordner):
    try:
        with open(os.path.join(ordner, 'kennwoerter.txt'), encoding='utf-8') as f:
            return dict(zeile.rstrip('\n').split('\t', 1) for zeile in f if '\t' in zeile)
    except FileNotFoundError:
        return {}


def texte(pfad, kennwort):
    rc, aus = lauf('pdftotext', '-upw', kennwort, '-enc', 'UTF-8', '-layout', pfad, '-')
    seiten = aus.decode('utf-8', 'replace').split('\f')[:-1]
    return None if rc else [re.sub(r'\s+', ' ', s).strip() for s in seiten]


def bilder(pfad, kennwort, ablage):
    os.makedirs(ablage)
    lauf('pdftoppm', '-upw', kennwort, '-r', '50', pfad, ablage + '/s')
    aus = []
    for name in sorted(os.listdir(ablage)):
        with open(os.path.join(ablage, name), 'rb') as f:
            aus.append(f.read())
    return aus


def anhaenge(pfad, kennwort):
    return sorted(lauf('pdfdetach', '-upw', kennwort, '-list', pfad)[1].decode('utf-8', 'replace').splitlines()[1:])


def angaben(pfad, kennwort):
    """What documents say of themselves and how they open."""
    gefragt = ('Title', 'Subject', 'Keywords', 'Author', 'Creator', 'CreationDate')
    aus = []
    for zeile in lauf('pdfinfo', '-upw', kennwort, '-isodates', pfad)[1].decode('utf-8', 'replace').splitlines():
        name, punkt, wert = zeile.partition(':')
        if not punkt or (name in gefragt and wert.strip()):  # without a colon: a title of several lines goes on
            aus.append(zeile)
    return aus


def anders(a, b):
    """Share of bytes that clearly differ; pictures of another size are wholly different."""
    if a == b:
        return 0.0
    if len(a) != len(b) or a[:15] != b[:15]:
        return 1.0
    return sum(abs(x - y) > 48 for x, y in zip(a, b)) / len(a)


class Datei:
    """What a file holds beside its content, read with qpdf."""

    def __init__(self, pfad, kennwort, ordnen=lambda s: s):
        rc, aus = lauf('qpdf', '--password=' + kennwort, '--json=2', '--json-key=qpdf', '--json-stream-data=none', pfad)
        self.objekte = json.loads(aus)['qpdf'][1] if aus else {}
        self.seiten = []
        wurzel = self.dict(self.dict(self.objekte.get('trailer')).get('/Root'))
        self.katalog = wurzel
        self.blaetter(wurzel.get('/Pages'), set())
        alle = list(range(len(self.seiten)))
        self.folge = ordnen(alle)  # the pages that the copy has, as it has them
        self.ort = {i: self.folge.index(i) if i in self.folge else 'nowhere' for i in alle}

    def wert(self, w):
        for _ in range(20):
            if not (isinstance(w, str) and re.fullmatch(r'\d+ \d+ R', w)):
                return w
            o = self.objekte.get('obj:' + w, {})
            w = o.get('value') if 'value' in o else o.get('stream', {}).get('dict')
        return None

    def dict(self, w):
        if isinstance(w, dict) and 'value' in w and len(w) == 1:
            w = w['value']
        w = self.wert(w)
        return w if isinstance(w, dict) else {}

    def blaetter(self, knoten, gesehen):
        offen = [knoten]
        while offen:
            k = offen.pop()
            if not isinstance(k, str) or k in gesehen:
                continue
            gesehen.add(k)
            d = self.dict(k)
            if isinstance(self.wert(d.get('/Kids')), list):
                offen += reversed(self.wert(d['/Kids']))
            else:
                self.seiten.append(k)

    def text(self, w):
        w = str(self.wert(w) or '')
        return bytes.fromhex(w[2:]).decode('cp1252', 'replace') if w.startswith('b:') else w.removeprefix('u:')

    def name(self, feld):
        teile = []
        for _ in range(50):
            if '/T' in feld:
                teile.insert(0, str(self.wert(feld['/T'])))
            if '/Parent' not in feld:
                break
            feld = self.dict(feld['/Parent'])
        return '.'.join(teile)

    def geerbt(self, feld, schluessel):
        for _ in range(50):
            if schluessel in feld:
                return self.wert(feld[schluessel])
            if '/Parent' not in feld:
                return None
            feld = self.dict(feld['/Parent'])

    def ziel(self, d):
        ziel = self.wert(d.get('/Dest'))
        aktion = self.dict(d.get('/A'))
        if ziel is None and self.wert(aktion.get('/S')) == '/GoTo':
            ziel = self.wert(aktion.get('/D'))
        if ziel is None:
            return str(self.wert(aktion.get('/URI') or aktion.get('/S')))
        if isinstance(ziel, str):
            ziel = self.benannte().get(ziel.removeprefix('u:').removeprefix('b:').removeprefix('/'))
        if isinstance(ziel, dict):
            ziel = self.wert(ziel.get('/D'))
        if isinstance(ziel, list) and ziel and ziel[0] in self.seiten:
            ort = self.ort[self.seiten.index(ziel[0])]
            return ort if ort == 'nowhere' else (ort, [self.zahl(w) for w in ziel[1:]])
        return 'nowhere'

    def zahl(self, w):
        w = self.wert(w)
        return round(float(w), 1) if isinstance(w, (int, float)) else w

    def benannte(self):
        """Named destinations, from the old dictionary and the name tree."""
        aus = {k.removeprefix('/'): self.wert(v) for k, v in self.dict(self.katalog.get('/Dests')).items()}
        offen, gesehen = [self.dict(self.katalog.get('/Names')).get('/Dests')], 0
        while offen and (gesehen := gesehen + 1) < 10000:
            d = self.dict(offen.pop())
            offen += self.wert(d.get('/Kids')) or []
            namen = self.wert(d.get('/Names')) or []
            aus.update((str(self.wert(k)).removeprefix('u:').removeprefix('b:'), self.wert(v)) for k, v in zip(namen[::2], namen[1::2]))
        return aus

    def beschriftung(self):
        """Style, prefix and number of each page's label; plain page numbers count as none."""
        bereiche, offen, gesehen = {}, [self.katalog.get('/PageLabels')], 0
        while offen and (gesehen := gesehen + 1) < 10000:
            d = self.dict(offen.pop())
            offen += self.wert(d.get('/Kids')) or []
            nums = self.wert(d.get('/Nums')) or []
            bereiche.update(zip(nums[::2], map(self.dict, nums[1::2])))
        aus, ab, d = [], 0, {'/S': '/D'}
        for i in range(len(self.seiten)):
            if i in bereiche:
                ab, d = i, bereiche[i]
            art, vorsatz = self.wert(d.get('/S')), str(self.wert(d.get('/P')) or '').removeprefix('u:')
            nummer = (self.wert(d.get('/St')) or 1) + i - ab if art else ''
            aus.append(vorsatz + str(nummer) if art in ('/D', None) else (art, vorsatz, nummer))
        aus = [aus[i] for i in self.folge]
        return [] if aus == [str(i + 1) for i in range(len(aus))] or '/PageLabels' not in self.katalog else aus

    def ebenen(self):
        alle = self.dict(self.katalog.get('/OCProperties'))
        vorgabe = self.dict(alle.get('/D'))
        aus, an = (self.wert(vorgabe.get(k)) or [] for k in ('/OFF', '/ON'))
        sonst = self.wert(vorgabe.get('/BaseState')) != '/OFF'
        gruppen = self.wert(alle.get('/OCGs')) or []
        return [(self.text(self.dict(g).get('/Name')), g in an or (sonst and g not in aus)) for g in gruppen]

    def tagSeiten(self):
        """The pages that the tags' content is on; None stands for content without a page."""
        aus, gesehen, offen = set(), set(), [(self.katalog.get('/StructTreeRoot'), None)]
        while offen:
            k, seite = offen.pop()
            if isinstance(k, str):
                if k in gesehen:
                    continue
                gesehen.add(k)
            w = self.wert(k)
            if isinstance(w, dict):
                seite = w.get('/Pg', seite)
                kinder = self.wert(w.get('/K'))
                if kinder not in (None, []):
                    offen += [(x, seite) for x in (kinder if isinstance(kinder, list) else [w['/K']])]
                    continue
            if w is not None:
                aus.add(seite)
        return aus

    def uebriges(self):
        """The other keys of the catalogue; those that say how the file opens with their values."""
        eigene = ('/Pages', '/Type', '/Outlines', '/PageLabels', '/Dests')
        aus = {k: '' for k, w in self.katalog.items() if k not in eigene and self.wert(w) not in (None, {}, [])}
        entfernt = {s for i, s in enumerate(self.seiten) if i not in self.folge}
        if entfernt and '/StructTreeRoot' in aus and (seiten := self.tagSeiten()) and seiten <= entfernt:
            del aus['/StructTreeRoot']  # goes with its pages
            aus.pop('/MarkInfo', None)
        for k in ('/PageLayout', '/PageMode', '/ViewerPreferences'):
            if k in aus:
                aus[k] = str(self.wert(self.katalog[k]))
        if '/OpenAction' in aus:
            ziel = self.wert(self.katalog['/OpenAction'])
            aus['/OpenAction'] = str(self.ziel({'/Dest': ziel} if isinstance(ziel, list) else {'/A': ziel}))
        return sorted(aus.items())

    def uebersicht(self):
        links, felder, kommentare = [], [], []
        for i, alt in enumerate(self.folge):
            for a in self.wert(self.dict(self.seiten[alt]).get('/Annots')) or []:
                d = self.dict(a)
                art = self.wert(d.get('/Subtype'))
                if art == '/Link':
                    links.append((i, self.ziel(d)))
                elif art == '/Widget':
                    felder.append((i, self.name(d), str(self.geerbt(d, '/V')), str(self.geerbt(d, '/FT'))))
                elif art != '/Popup':
                    kommentare.append((i, art, str(self.wert(d.get('/Contents')))))
        lesezeichen, offen, gesehen = [], [(self.dict(self.katalog.get('/Outlines')).get('/First'), 0)], set()
        while offen:
            k, ebene = offen.pop()
            if not isinstance(k, str) or k in gesehen:
                continue
            gesehen.add(k)
            d = self.dict(k)
            ziel = self.ziel(d)
            if titel := self.text(d.get('/Title')).strip():
                lesezeichen.append((ebene, titel, ziel))
            offen += [(d.get('/Next'), ebene), (d.get('/First'), ebene + 1)]
        return {'links': links, 'fields': felder, 'annotations': kommentare, 'outline': ohneTote(lesezeichen),
                'layers': self.ebenen(), 'labels': self.beschriftung(), 'catalogue': self.uebriges(),
                'language': self.text(self.katalog.get('/Lang'))}


def ohneTote(lesezeichen):
    """A bookmark goes with its page, unless others below it stay: then it leads to the first of them."""
    aus = []
    for ebene, titel, ziel in reversed(lesezeichen):
        if ziel == 'nowhere' and aus and aus[0][0] > ebene:
            ziel = aus[0][2]
        if ziel != 'nowhere':
            aus.insert(0, (ebene, titel, ziel))
    return aus


def verlangtFeldbilder(pfad, kennwort):
    """The form asks each program to draw its fields: the copy shows their values, and no longer what was drawn before."""
    rc, aus = lauf('qpdf', '--password=' + kennwort, '--json', '--json-key=acroform', pfad)
    return rc in (0, 3) and json.loads(aus)['acroform']['needappearances']


def vergleichen(name, original, kopie, kennwort, aenderung, ablage):
    funde = []
    alt, neu = os.path.join(original, name), os.path.join(kopie, name)
    vorher, nachher = lauf('qpdf', '--password=' + kennwort, '--check', alt)[0], lauf('qpdf', '--check', neu)[0]
    if nachher not in (0, vorher):
        funde.append('qpdf --check: %d, was %d' % (nachher, vorher))
    t1, t2 = texte(alt, kennwort), texte(neu, '')
    if t1 is None:
        return funde  # nothing to compare with
    ordnen = {'umkehren': lambda s: s[::-1], 'ersteLoeschen': lambda s: s[1:] if len(s) > 1 else s,
              'einfuegen': lambda s: s + s, 'verdoppeln': lambda s: s[:1] + s}.get(aenderung, lambda s: s)
    t1 = ordnen(t1)
    if t2 is None or len(t1) != len(t2):
        return funde + ['pages: %s, were %d' % (t2 and len(t2), len(t1))]
    gemalt = verlangtFeldbilder(alt, kennwort)
    funde += ['text of page %d' % (i + 1) for i in range(len(t1)) if t1[i] != t2[i] and not gemalt]
    b1, b2 = ordnen(bilder(alt, kennwort, ablage + '/a')), bilder(neu, '', ablage + '/b')
    grenze = 0.02 if aenderung == 'rechteck' or gemalt else 0.005 if vorher else 0.0005  # faults are not repaired alike by all
    unterschiede = [anders(x, y) for x, y in zip(b1, b2)]
    if any(d > grenze for d in unterschiede):  # some broken files look different each time
        nochmal = ordnen(bilder(alt, kennwort, ablage + '/c'))
        unterschiede = [d if x == y else 0 for d, x, y in zip(unterschiede, b1, nochmal)]
    funde += ['picture of page %d: %.2f %%' % (i + 1, 100 * d) for i, d in enumerate(unterschiede) if d > grenze]
    if aenderung in ('einfuegen', 'verdoppeln'):  # the rest is there twice
        return funde
    try:
        d1 = Datei(alt, kennwort, ordnen)
        u1, u2 = d1.uebersicht(), Datei(neu, '').uebersicht()
        if aenderung == 'ersteLoeschen':  # bookmarks below those of the page move up
            for u in u1, u2:
                u['outline'] = [l[1:] for l in u['outline']]
        if aenderung == 'rechteck':  # one more on each page
            for u in u1, u2:
                u['annotations'] = [a for a in u['annotations'] if a[1:] != ('/Square', 'None')]
        if vorher == 2 and not d1.objekte:  # too damaged for qpdf: nothing to compare with
            u1, u2 = {}, {}
    except (ValueError, KeyError, RecursionError) as fehler:
        return funde + ['unreadable: %r' % fehler]
    u1['attachments'], u2['attachments'] = anhaenge(alt, kennwort), anhaenge(neu, '')
    u1['information'], u2['information'] = angaben(alt, kennwort), angaben(neu, '')
    for was in u1:
        if u1[was] != u2[was]:
            a, b = u1[was], u2[was]
            if isinstance(a, list):
                a, b = [x for x in u1[was] if x not in u2[was]], [x for x in u2[was] if x not in u1[was]]
                a, b = (a or 'order/count %d' % len(u1[was])), (b or len(u2[was]))
            funde.append('%s: %s, was %s' % (was, str(b)[:200], str(a)[:200]))
    return funde


def main():
    original, kopie = sys.argv[1:3]
    aenderung = sys.argv[3] if len(sys.argv) > 3 else ''
    kennwort = kennwoerter(original)
    namen = sorted(n for n in os.listdir(kopie) if n.endswith('.pdf'))
    with tempfile.TemporaryDirectory() as ablage, ThreadPoolExecutor(4) as viele:
        ergebnisse = viele.map(lambda n: vergleichen(n, original, kopie, kennwort.get(n, ''), aenderung, ablage + '/' + n), namen)
        alle = 0
        for name, funde in zip(namen, ergebnisse):
            alle += len(funde)
            for fund in funde:
                print(name + ': ' + fund)
    print('%d files, %d differences' % (len(namen), alle))
    return 1 if alle else 0


sys.exit(main())
