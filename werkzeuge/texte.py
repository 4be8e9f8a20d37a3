#!/usr/bin/env python3
"""The translations in src/l10n/po/, one gettext file for each language, with the German text as the key.

texte.py pruefen            lists what a language lacks, and translations with other places than their German text
texte.py ergaenzen          adds the missing texts to the files, untranslated: fill in their msgstr. Drops unused ones
texte.py tafel ZIEL.cpp     writes the table that the program is built with

A text counts as in use when the code says tr("…"), or trSpaeter("…") for one that is translated where it is shown.

Where a translation depends on a number, it has plural forms (msgid_plural repeats the German text): the value of {0}
chooses among them by the rule in the head of the file. A text with two numbers is put together out of two.
"""
import pathlib
import re
import sys

WURZEL = pathlib.Path(__file__).resolve().parent.parent
PO = WURZEL / "src/l10n/po"
SPRACHEN = ["en", "es", "fr", "it", "pt", "tr"]
LITERAL = r'"(?:[^"\\\n]|\\.)*"'
AUFRUF = re.compile(r"\b(?:tr|trSpaeter)\(\s*((?:%s\s*)+)" % LITERAL)
KOMMENTAR = re.compile(r'%s|//[^\n]*' % LITERAL)
ZEICHEN = {"n": "\n", "t": "\t", "r": "\r", '"': '"', "\\": "\\", "'": "'"}


def entziffert(literale):
    """The text of adjacent string literals."""
    text = "".join(teil[1:-1] for teil in re.findall(LITERAL, literale))
    return re.sub(r"\\(.)", lambda m: ZEICHEN[m.group(1)], text)


def geschrieben(text):
    return '"%s"' % text.replace("\\", "\\\\").replace('"', '\\"').replace("\n", "\\n").replace("\t", "\\t").replace("\r", "\\r")


def benutzte():
    """The German texts in the code with the file that first uses each, in the order of the files."""
    texte = {}
    for datei in sorted((WURZEL / "src").rglob("*")):
        if datei.suffix not in (".cpp", ".h") or datei.name.endswith(("_test.cpp", "_fuzz.cpp")):
            continue
        inhalt = datei.read_text(encoding="utf-8")
        if "tr(" not in inhalt and "trSpaeter(" not in inhalt:
            continue
        inhalt = KOMMENTAR.sub(lambda m: m.group(0) if m.group(0)[0] == '"' else "", inhalt)
        for treffer in AUFRUF.finditer(inhalt):
            texte.setdefault(entziffert(treffer.group(1)), str(datei.relative_to(WURZEL)))
    return texte


def gelesen(sprache):
    """The forms of each entry of a language, in the order of its file; the head is the entry "". Untranslated: [""]."""
    datei = PO / (sprache + ".po")
    if not datei.exists():
        return {}
    eintraege = {}
    text = r"(?:%s\s*)+" % LITERAL
    muster = re.compile(r"^msgid (%s)(?:msgid_plural %s)?((?:msgstr(?:\[\d\])? %s)+)" % (text, text, text), re.M)
    for treffer in muster.finditer(datei.read_text(encoding="utf-8")):
        formen = re.findall(r"^msgstr(?:\[\d\])? (%s)" % text, treffer.group(2), re.M)
        eintraege[entziffert(treffer.group(1))] = [entziffert(form) for form in formen]
    return eintraege


def mehrzahl(eintraege):
    """How many plural forms a language has, and the C expression that chooses among them by the number n."""
    regel = re.search(r"^Plural-Forms: nplurals=(\d); plural=([n\d ()!=<>&|?:%]+);$", eintraege[""][0], re.M)
    return int(regel.group(1)), regel.group(2)


def ergaenzen():
    texte = benutzte()
    for sprache in SPRACHEN:
        da = gelesen(sprache)
        fehlend = [t for t in texte if t not in da]
        datei = PO / (sprache + ".po")
        if not datei.exists():
            datei.write_text('msgid ""\nmsgstr ""\n"Language: %s\\n"\n"Content-Type: text/plain; charset=UTF-8\\n"\n'
                             '"Plural-Forms: nplurals=2; plural=(n != 1);\\n"\n' % sprache, encoding="utf-8")
        stuecke = datei.read_text(encoding="utf-8").rstrip("\n").split("\n\n")
        kopf, alte = stuecke[0], [s for s in stuecke[1:] if schluessel(s) in texte]
        neue = ['#: %s\nmsgid %s\nmsgstr ""' % (texte[t], geschrieben(t)) for t in fehlend]
        datei.write_text("\n\n".join([kopf, *alte, *neue]) + "\n", encoding="utf-8")
        offen = len(fehlend) + sum(not all(da[t]) for t in da if t in texte)
        print("%s: %d texts added, %d dropped, %d to translate" % (sprache, len(fehlend), len(stuecke) - 1 - len(alte), offen))


def schluessel(eintrag):
    return entziffert(re.search(r"^msgid ((?:%s\s*)+)" % LITERAL, eintrag, re.M).group(1))


def stellen(text):
    return set(re.findall(r"\{\w+\}", text))


def pruefen():
    texte = benutzte()
    schlecht = 0
    for sprache in SPRACHEN:
        da = gelesen(sprache)
        maengel = ["lacks %s" % geschrieben(t) for t in texte if not all(da.get(t, [""]))]
        for text, formen in da.items():
            if any(form and stellen(form) != stellen(text) for form in formen):
                maengel.append("has other places in %s" % geschrieben(text))
            if len(formen) > 1 and (len(formen) != mehrzahl(da)[0] or "{0}" not in text):
                maengel.append("has no such plural forms: %s" % geschrieben(text))
        for mangel in maengel:
            print("%s %s" % (sprache, mangel))
        schlecht += bool(maengel)
    print("%d passed, %d failed" % (len(SPRACHEN) - schlecht, schlecht))
    return schlecht == 0


def tafel(ziel):
    sprachen = [gelesen(s) for s in SPRACHEN]
    schluessel = sorted({t for s in sprachen for t, formen in s.items() if t and all(formen)}, key=lambda t: t.encode())
    zeilen = ['#include "l10n/tafel.h"\n', "using namespace std::literals;", "namespace ostrel {",
              "constinit const TafelZeile textTafel[] = {"]
    # "…"sv knows its length: counting it for each text takes more steps than a compiler allows for a constant.
    for text in schluessel:
        werte = ('"%s"sv' % "\\000".join(geschrieben(f)[1:-1] for f in s[text]) if all(s.get(text, [""])) else "{}"
                 for s in sprachen)
        zeilen.append("    {%ssv, {%s}}," % (geschrieben(text), ", ".join(werte)))
    zeilen += ["    {}};", "const size_t textAnzahl = %d;" % len(schluessel), "const MehrzahlRegel mehrzahlRegeln[] = {"]
    zeilen += ["    []([[maybe_unused]] unsigned long n) -> size_t { return %s; }," % mehrzahl(s)[1] for s in sprachen]
    zeilen += ["};", "}  // namespace ostrel", ""]
    pathlib.Path(ziel).write_text("\n".join(zeilen), encoding="utf-8")


def main():
    befehl = sys.argv[1:2]
    if befehl == ["pruefen"]:
        sys.exit(0 if pruefen() else 1)
    elif befehl == ["ergaenzen"]:
        ergaenzen()
    elif befehl == ["tafel"] and len(sys.argv) == 3:
        tafel(sys.argv[2])
    else:
        sys.exit(__doc__)


if __name__ == "__main__":
    main()
