/*
 * Judges from the words around a number whether it is a telephone number or some other kind, and
 * picks a short name out of a heading. The word lists are joined into larger patterns, so a list
 * has to be defined before the one that uses it. Two of the functions read the text in front of a
 * number, with patterns tied to its end; the third searches a whole heading. Each pattern is built
 * once, at the first call that needs it.
 */
#include "data/dokument/nummernname.h"

#include <algorithm>
#include <string>

#include "grund/muster.h"

namespace ostrel {
namespace {

// Longer words end in them: "Großkundennummer", "Rücksendeauftrag". Short ones stand alone.
const std::string
    NUMMER = "[ \\-.]{0,2}(?:nummern?|nr\\.?|no\\.?|id|kennung|kennziffer|schlüssel|code)(?!\\p{L})",
    MIT_NUMMER =
        "(?:kunden|rechnungs?|steuer|proben?|labor|identifikations|ident|vertrags|konto|depot|auftrags?|"
        "bestell|liefer|schein|artikel|material|beleg|mitglieds?|matrikel|personal|patienten|fall|"
        "schadens?|policen|versicherungs|versicherten|mieter|nutzer|wohnungs|objekt|liegenschafts|"
        "referenz|serien|ger(?:ä|ae)te?|z(?:ä|ae)hler|ausweis|register|angebots|sendungs|paket|ticket|vorgangs|"
        "buchungs|transaktions|akten|inventar|gläubiger|mandats|mandanten|betriebs|unternehmens|buch|"
        "blatt|karton|kisten?|box|anlagen|abnehmer|teile|modell|chargen|gestell|fahrzeug|motor|pass|"
        "bescheid|beitrags|antrags|projekt|lager|regal|fach|kassen|terminal|spenden|schüler|studenten|"
        "grundstücks|flurstücks|zimmer|raum|haus|seiten|formular|leitweg|dokument(?:en)?|fabrik|typ|"
        "partner|stellen|punkt|lokations?|urkunden|umsatz|kenn|prüf|kontroll|lizenz|positions|zahlungs|"
        "auszugs?|karten|scheck|strich|liefer|spender|bau|laufende|"
        "(?<!\\p{L})(?:kd|reg|st|kto|ust|lfd|pos|los|ta|id|re|rg|kfz|sv))\\.?",
    SACHE =
        "(?:vertrag|auftrag|beleg|vorgang|police|schaden|z(?:ä|ae)hler|gerät|(?<!\\p{L})anlage|objekt|postfach|"
        "karton|kiste|charge|paket|sendung|terminal|formular|vordruck|artikel|mandat|referenz|"
        "z(?:ä|ae)hlpunkt|lokation|geschäftspartner|zeichen|rechnung|bestellung|verfahren|forderung|verwendungszweck|"
        "lieferschein|heizkostenverteiler|netzanschluss|fahrkarte|schlüssel|ticket|aktivierung|z(?:ä|ae)hlerstand|km-"
        "stand|"
        "kilometerstand|spielerpass|signatur|(?<!\\p{L})sign|haushaltsstelle|hhst|(?:verbrauchs|abnahme|mess|liefer)"
        "stelle|"
        "konto|kundenkarte|reisepass|(?<!\\p{L})(?:personal)?ausweis|seefahrtsbuch|"
        "(?<!\\p{L})(?:miete|az|gz|pf|fn|rg|kd|gp|malo|melo|pzn|ean|gtin|isbn|issn|din|iec|iso|hrb|hra|"
        "gnr|vk|blz|ik|bsnr|lanr|zsr|gln|svnr|[emk]ref|cred|sku|lot|wkn|box|fach|regal|stnr|idnr))\\.?",
    ENGLISCH =
        "(?:(?<!\\p{L})(?:customer|client|invoice|order|account|contract|policy|member|membership|"
        "reference|serial|tax|case|claim|ticket|item|part|employee|patient|tracking|registration|company|"
        "meter|supply|booking|confirmation|vat|passport|licen[cs]e|charity|student|job|batch|model|"
        "che(?:que|ck)|docket|file|insurance|asset|card|delivery|shipment|parcel|site|unit|lot|bill|"
        "payment|transaction|staff|payroll|permit|product) ?(?:numbers?|no\\.?|nr\\.?|id|#|"
        "ref(?:erence)?\\.?)|"
        "(?<!\\p{L})(?:(?:identity|identification|id|travel) (?:documents?|cards?|papers?)|passport|seaman['’]?s book|"
        "invoice|reference|ref\\.?|tracking|serial|cheque|p\\.? ?o\\.? ?box|zip|utr|mpan|"
        "mprn|ssn|acct\\.?|routing))(?!\\p{L})",
    ROMANISCH =
        "(?:(?:n[º°o]|n\\.|numéro|número|numero|codice|réf(?:érence|\\.)?|identifiant|compte)[. ]{0,2}"
        "(?:d['’aeiou]{1,2} ?)?(?:client|cliente|facture|factura|fattura|fatura|commande|pedido|ordine|"
        "encomenda|contrat|contrato|contratto|compte|cuenta|conto|conta|police|póliza|polizza|apólice|"
        "dossier|expediente|pratica|processo|série|serie|fiscal|chèque|colis|adhérent|abonné|allocataire|"
        "sécurité sociale|siret|siren|tva|licence|tessera)|"
        "(?<!\\p{L})(?:client|facture|commande|contrat|compte|police|dossier|chèque|colis|lot|mandat)"
        " ?n[º°o]\\.?|(?<!\\p{L})(?:réf\\.?|matricule|compteur|siret|siren|licence|(?:tessera|matricola)(?: "
        "n\\.)?|pdl|prm|pce|bp|naf|ape|p\\. ?iva|partita "
        "iva|"
        "nif))(?!\\p{L})",
    WEITERE =
        "(?:(?:müşteri|fatura|sipariş|sözleşme|hesap|üye|poliçe|dosya|seri) (?:no\\.?|numarası)|"
        "(?<!\\p{L})(?:nip|regon|pesel))(?!\\p{L})",
    TELEFON =
        "(?:telefon|fernruf|fernsprecher|fax|mobil|handy|natel|rufnummer|durchwahl|hotline|phone|téléphone|portable|"
        "teléfono|"
        "móvil|cellulare|telefone|telemóvel|celular|faks|whatsapp|(?<!\\p{L})(?:tel|fon|tél|cell|gsm|cep|"
        "kom|тел|телефон))(?:[ \\-.]{0,2}(?:nummern?|nr\\.?))?(?!\\p{L})\\.?",
    KONTO =
        "(?:iban|konto|kontonummer|bankverbindung|bankleitzahl|account(?: number| no\\.?)?|sort code|"
        "(?<!\\p{L})(?:kto|blz))(?!\\p{L})\\.?",
    ANDERE = "(?:" + MIT_NUMMER + NUMMER + "|" + SACHE + "(?:e?[ns])?(?:[ \\n]nr\\.?|[ \\n]no\\.?)?(?!\\p{L})|" +
             ENGLISCH + "|" + ROMANISCH + "|" + WEITERE + ")";

// "Kunden-Nr. lautet 0345 …", "Rechnungen 0100234567 und 0100234568", "Zählerstand alt: 0123456"
const std::string DANACH =
    "(?: (?:alt|neu|bisher|aktuell|vorher|nachher|old|new))?(?:[ :)\\]=\\t\\n]{1,4}(?:lautet|ist|is|est)?|)[ "
    ":\\t\\n]{0,3}"
    "(?:\\d[\\d ./\\-]*(?:,|;| und| oder| and| or| et) ?){0,3}$";

}  // namespace

// Says yes if a known word, or for numbers unlike a telephone's any word ending in "nummer" or
// "nr", leads up to the number and nothing speaks against it. "Kunden-Nr. lautet " is a yes:
// "Kunden", "-Nr." and the rest fits `DANACH`. "Debitorennr. " is one only if `wieTelefon` is
// false.
bool nenntAndereNummer(std::u16string_view davor, bool wieTelefon) {
  constexpr size_t WEIT = 60;
  // `IRGENDEINE` minds upper and lower case, unlike the other two, since a capital is part of what
  // it looks for in "Urkundenrolle Nr.".
  static const Muster ANDERS(ANDERE + DANACH, {.ohneGrossKlein = true}),
      // "Debitorennr.", "Urkundenrolle Nr."
      IRGENDEINE("(?:\\p{L}{3,}-?(?:[Nn]ummer|[Nn]r\\.?)|\\p{Lu}\\p{L}{2,}[ \\n]Nr\\.|\\p{L}{3,} n[°º]|[Dd]epot)" +
                 DANACH),
      // "Telefonrechnung", "Fragen zu Ihrem Vertrag:"
      DOCH(
          "(?:telefon|mobil|handy|fax)[^\\d:]{0,14}rechnung[ :\\t\\n]{0,3}$|"
          "(?<!\\p{L})(?:zu|zur|zum|für|wegen|about|regarding|concernant)(?: \\p{L}+){1,3}[?:][ \\t\\n]{0,3}$|"
          "(?:telefon|tel|fon|fax|phone|mobil|funk|handy|ruf|line|service|störungs|netz|kontakt|dienst|notfall|privat|"
          "büro|zentral|wahl|schafts|beratungs|anschluss|app)-?(?:nummer|nr\\.?)" +
              DANACH,
          {.ohneGrossKlein = true});
  // Cuts off the front, because the words that count stand right before the number.
  if (davor.size() > WEIT) davor.remove_prefix(davor.size() - WEIT);
  // `DOCH` has the last word: "Telefonrechnung " fits `ANDERS` through "rechnung", and
  // "Servicenummer: " fits `IRGENDEINE`, yet both are a no.
  return (ANDERS.suchen(davor) || (!wieTelefon && IRGENDEINE.suchen(davor))) && !DOCH.suchen(davor);
}

// Stricter than its counterpart: after the telephone word only three dots, colons, blanks or tabs
// may follow. "Tel.: " is a yes, "Tel. am Abend " a no, and "Hotel: " too, since short words must
// stand alone.
bool nenntTelefon(std::u16string_view davor) {
  constexpr size_t WEIT = 30;
  static const Muster NAME(TELEFON + "[.: \\t]{0,3}$", {.ohneGrossKlein = true});
  // The smaller of both lengths keeps the start from going below zero when the text is shorter
  // than 30.
  return NAME.suchen(davor.substr(davor.size() - std::min(davor.size(), WEIT))).has_value();
}

// Returns a fixed name or a piece of `ueberschrift` itself, so the heading's text must outlive the
// result. Empty if nothing is recognised.
std::u16string_view nummernname(std::u16string_view ueberschrift) {
  // The second half of `TELEFONE` takes headings that break off, such as "Telefonnum", which
  // `TELEFON` refuses because a letter follows the word.
  static const Muster TELEFONE(TELEFON + "|telefonn?u?m?m?e?$", {.ohneGrossKlein = true}),
      NAME(KONTO + "|" + ANDERE + "|\\p{L}{3,}-?(?:nummer|nr\\.?)(?!\\p{L})", {.ohneGrossKlein = true});
  static const Muster GEKUERZT(
      "(?:kundenn?|z(?:ä|ae)hlern|ger(?:ä|ae)ten|vertrags|rechnungs|auftrags|mitglieds)[ume]{0,4}$",
      {.ohneGrossKlein = true});
  // Every letter after "bankve" may be missing, so "Bankverb" is enough.
  static const Muster BANK("bankve?r?b?i?n?d?u?n?$", {.ohneGrossKlein = true});
  // Must come before `NAME`, which would take "Zählern" for a whole word and return it. Cut-off
  // headings of all these kinds get the same name, "Vertrags" as well as "Kundennum".
  if (GEKUERZT.suchen(ueberschrift)) return u"Kundennummer";
  if (BANK.suchen(ueberschrift)) return u"Bankverbindung";
  const auto t = NAME.suchen(ueberschrift);
  // The earlier word wins, and the telephone on a tie: in "Telefonnummer" both patterns start at
  // 0. "Telefon / Kundennummer" is a telephone, the reverse order a customer number.
  if (const auto telefon = TELEFONE.suchen(ueberschrift); telefon && (!t || telefon->von <= t->von)) return u"Telefon";
  if (!t) return {};
  // In "Ihr Vertragskonto" the match starts at "konto", 12, and moves back to 4.
  size_t von = t->von;  // all of the word: a "Vertragskonto" is none at a bank
  while (von > 0 && ueberschrift[von - 1] > u' ') --von;
  // The length counts from the moved start, here 17 - 4 = 13; whatever follows the match is left
  // off.
  return ueberschrift.substr(von, t->bis - von);
}

}  // namespace ostrel
