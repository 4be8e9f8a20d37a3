// GTK's CSS for our surfaces (`flaeche`) and their classes. Sizes follow one rule: controls are 34 pixels high (28 when
// "klein"), corners are round by 8, and states lay a little of the text colour over the background.
#include "oberflaeche/thema_stil.h"

namespace ostrel {

// Colours after @ must be among the names `stilSetzen` writes, apart from GTK's own
// `theme_fg_color`. GTK adds padding and border to `min-height`: a button is 32 + 2 = 34 high, a
// segment 30 in a group with 2 + 2 padding also 34. Hover and press use `background-image`, so the
// `background-color` of filled or checked controls shows through. Marked previews trade padding
// for border, 1 + 1 against 2 + 0, and page pictures 1 + 2 against 3 + 0, so marking moves
// nothing. Between equally specific rules the later one wins, so order counts.
const char* const themaStil = R"css(
window.ostrel { background: @flaeche; color: @auf_flaeche; }
window.ostrel headerbar { color: @theme_fg_color; }
flaeche { transition: none; outline: 2px solid @sekundaer; outline-offset: -2px; -gtk-outline-radius: 8px; }
flaeche.flaeche { background-color: @flaeche; color: @auf_flaeche; }
flaeche.tief { background-color: @flaeche_tief; color: @auf_flaeche; }
flaeche.erhoben { background-color: @flaeche_erhoben; color: @auf_flaeche; }
flaeche.arbeitsflaeche { background-color: @arbeitsflaeche; }
flaeche.rahmen { border: 1px solid @umriss_blass; border-radius: 8px; }
flaeche.karte { background-color: @flaeche_erhoben; border: 1px solid @umriss_blass; border-radius: 12px; padding: 14px 16px; }
flaeche.notizhinweis { background-color: #fffde7; color: rgba(0,0,0,.87); border-radius: 4px; padding: 4px 8px; box-shadow: 0 1px 4px rgba(0,0,0,.4); }
flaeche.schatten { box-shadow: 0 1px 3px rgba(0,0,0,.16), 0 6px 18px rgba(0,0,0,.18); }
flaeche.auswahl { background-color: @primaer_behaelter; color: @auf_primaer_behaelter; }
flaeche.linie_unten { border-bottom: 1px solid @umriss_blass; }
flaeche.linie_oben { border-top: 1px solid @umriss_blass; }
flaeche.linie_rechts { border-right: 1px solid @umriss_blass; }
flaeche.linie_links { border-left: 1px solid @umriss_blass; }
flaeche.trenner { background-color: @umriss_blass; min-width: 1px; min-height: 1px; }

/* texts */
flaeche.gross { font-size: 1.75em; font-weight: 600; }
flaeche.titel { font-size: 1.25em; font-weight: 600; }
flaeche.untertitel { font-size: 1.08em; font-weight: 600; }
flaeche.klein { font-size: .88em; }
flaeche.winzig { font-size: .78em; }
flaeche.fett { font-weight: 600; }
flaeche.blass { color: @auf_flaeche_blass; }
flaeche.fehler { color: @fehler; }
flaeche.erfolg { color: mix(#2e9e4f, @auf_flaeche, .15); }
flaeche.warnung { color: mix(#d97706, @auf_flaeche, .15); }
flaeche.akzent { color: @primaer; }
flaeche.fest { font-family: monospace; }

/* buttons */
flaeche.knopf { min-height: 32px; min-width: 20px; padding: 0 13px; border: 1px solid transparent; border-radius: 8px; font-weight: 500; color: @auf_flaeche; }
flaeche.knopf.klein { min-height: 26px; padding: 0 9px; border-radius: 7px; }
flaeche.knopf.mit_symbol { padding-left: 10px; }
flaeche.knopf.schlicht { color: mix(@primaer, @sekundaer, .18); }
flaeche.knopf.umrandet { border-color: mix(@umriss_blass, @umriss, .45); background-color: @flaeche_erhoben; }
flaeche.knopf.gefuellt { background-color: @primaer; color: @auf_primaer; }
flaeche.knopf.getoent { background-color: @primaer_behaelter; color: @auf_primaer_behaelter; }
flaeche.knopf.gefahr { background-color: @fehler; color: @auf_fehler; }
flaeche.knopf:checked, flaeche.symbolknopf:checked { background-color: @primaer_behaelter; color: @auf_primaer_behaelter; }
flaeche.symbolknopf { min-height: 32px; min-width: 32px; border: 1px solid transparent; border-radius: 8px; color: mix(@auf_flaeche, @auf_flaeche_blass, .4); }
flaeche.symbolknopf.klein { min-height: 24px; min-width: 24px; border-radius: 6px; }
flaeche.knopf:hover, flaeche.symbolknopf:hover, flaeche.chip:hover, flaeche.kachel.druck:hover, flaeche.segment:hover, flaeche.reiter:hover {
  background-image: linear-gradient(alpha(currentColor, .08), alpha(currentColor, .08)); }
flaeche.knopf:active, flaeche.symbolknopf:active, flaeche.chip:active, flaeche.kachel.druck:active, flaeche.segment:active, flaeche.reiter:active {
  background-image: linear-gradient(alpha(currentColor, .16), alpha(currentColor, .16)); }
flaeche.chip, flaeche.farbpunkt { -gtk-outline-radius: 14px; }
flaeche.knopf:disabled, flaeche.symbolknopf:disabled, flaeche.chip:disabled, flaeche.haken:disabled, flaeche.kachel:disabled, flaeche.segmente:disabled, flaeche.schieber:disabled, flaeche.feldrahmen:disabled, flaeche.farbpunkt:disabled, flaeche.reiter:disabled {
  opacity: .42; }
flaeche.werkzeugleiste .symbolknopf { min-width: 28px; }
flaeche.werkzeuggruppe { border-radius: 8px; }
flaeche.werkzeuggruppe.aktiv { background-color: @primaer_behaelter; }
flaeche.werkzeuggruppe.aktiv .symbolknopf { color: @auf_primaer_behaelter; }
flaeche.werkzeugleiste .symbolknopf.gruppentitel { min-width: 14px; padding: 0 3px 0 0; }

/* check boxes, radio buttons, switches */
flaeche.haken { padding: 5px 6px; border-radius: 8px; min-height: 20px; }
flaeche.haken:hover { background-image: linear-gradient(alpha(currentColor, .05), alpha(currentColor, .05)); }
flaeche.kaestchen { border: 1.5px solid @umriss; border-radius: 5px; background-color: @flaeche_erhoben; color: @auf_primaer; }
flaeche.kaestchen.rund { border-radius: 9px; }
flaeche.kaestchen.an { border-color: @primaer; background-color: @primaer; }

/* fields */
flaeche.feldrahmen { min-height: 32px; border: 1px solid mix(@umriss_blass, @umriss, .45); border-radius: 8px; background-color: @flaeche_erhoben; color: @auf_flaeche; padding: 0 9px; }
flaeche.feldrahmen.klein { min-height: 26px; border-radius: 7px; padding: 0 7px; }
flaeche.feldrahmen.mehrzeilig { padding-top: 6px; padding-bottom: 6px; min-height: 20px; }
flaeche.feldrahmen:hover { border-color: @umriss; }
flaeche.feldrahmen:focus, flaeche.feldrahmen.im_feld { border-color: @sekundaer; box-shadow: inset 0 0 0 1px @sekundaer; }
flaeche.feldrahmen.falsch { border-color: @fehler; }
flaeche.feldrahmen.falsch.im_feld { box-shadow: inset 0 0 0 1px @fehler; }
flaeche.beschriftung { font-size: .88em; font-weight: 500; color: @auf_flaeche_blass; }

/* segments, chips, tabs */
flaeche.segmente { background-color: mix(@flaeche_tief, @umriss_blass, .4); border-radius: 8px; padding: 2px; }
flaeche.segment { min-height: 30px; padding: 0 12px; border-radius: 6px; font-weight: 500; color: @auf_flaeche_blass; }
flaeche.segment:checked { background-color: @segment; color: @auf_flaeche; box-shadow: 0 1px 2px rgba(0,0,0,.14); }
flaeche.chip { min-height: 26px; padding: 0 11px; border: 1px solid mix(@umriss_blass, @umriss, .35); border-radius: 14px; font-size: .94em; }
flaeche.chip:checked { background-color: @primaer_behaelter; color: @auf_primaer_behaelter; border-color: @primaer_behaelter; }
flaeche.reiterleiste { border-bottom: 1px solid @umriss_blass; }
flaeche.reiter { min-height: 34px; padding: 0 12px 0 12px; border-radius: 8px 8px 0 0; font-weight: 500; color: @auf_flaeche_blass; border-bottom: 2px solid transparent; }
flaeche.reiter.eng { padding: 0 2px; }
flaeche.reiter:checked { color: @auf_flaeche; border-bottom-color: @sekundaer; }
flaeche.zaehler { background-color: @primaer; color: @auf_primaer; border-radius: 8px; min-width: 8px; min-height: 16px; padding: 0 4px; font-size: .74em; font-weight: 600; }

/* rows, groups */
flaeche.kachel { min-height: 40px; padding: 4px 10px; border-radius: 8px; }
flaeche.kachel.dicht { min-height: 30px; padding: 1px 8px; }
flaeche.kachel:checked { background-color: @primaer_behaelter; color: @auf_primaer_behaelter; }
flaeche.kachel:checked .blass { color: mix(@auf_primaer_behaelter, @auf_flaeche_blass, .3); }

/* small parts */
flaeche.zahlpfeil { min-width: 18px; min-height: 12px; border-radius: 4px; color: @auf_flaeche_blass; }
flaeche.zahlpfeil:hover, flaeche.chip_weg:hover { background-color: alpha(currentColor, .14); }
flaeche.chip_weg { min-width: 16px; min-height: 16px; border-radius: 8px; }
flaeche.farbpunkt.keine_gewaehlt { color: @primaer; }
flaeche.papier { background-color: #ffffff; color: #000000; border-radius: 4px; }
flaeche.papier.dunkel { background-color: #3c4043; color: #ffffff; }
flaeche.auf_hell, flaeche.symbolknopf.auf_hell { color: #1b1b1b; }
flaeche.auf_dunkel, flaeche.symbolknopf.auf_dunkel { color: #f5f5f5; }
flaeche.gehoben { background-color: @flaeche_erhoben; border-radius: 8px; box-shadow: 0 2px 8px rgba(0,0,0,.28); }

/* side bar */
flaeche.vorschau { border: 1px solid @umriss_blass; padding: 1px; }
flaeche.vorschau.aktuell { border: 2px solid @sekundaer; padding: 0; }
flaeche.vorschau.markiert { border: 2px solid @primaer; padding: 0; }
flaeche.vorschaukachel { border-radius: 8px; }
flaeche.vorschaukachel:hover { background-color: alpha(@auf_flaeche, .05); }
flaeche.vorschaukachel:checked { background-color: @sekundaer_behaelter; }
flaeche.vorschaukachel.markiert { background-color: @primaer_behaelter; }
flaeche.seitenbild { border: 1px solid @umriss_blass; border-radius: 6px; padding: 2px; }
flaeche.seitenbild.markiert { border: 3px solid @sekundaer; padding: 0; }
flaeche.ablageziel { background-color: alpha(@sekundaer, .15); border-radius: 8px; }
flaeche.einfuegestrich { background-color: @sekundaer; border-radius: 2px; }
flaeche.durchscheinend { opacity: .3; }
flaeche.auf_schwarz { background-color: rgba(0,0,0,.55); color: white; border-radius: 8px; padding: 6px 10px; }
flaeche.gezogene_seite { opacity: .8; box-shadow: 0 2px 8px rgba(0,0,0,.28); }
flaeche.kommentarkarte { background-color: @flaeche; border: 1px solid @umriss_blass; border-radius: 6px; padding: 1px; }
flaeche.kommentarkarte.gewaehlt { border: 2px solid @primaer; padding: 0; }

/* layers above the page */
flaeche.schleier { background-color: @schleier; }
flaeche.dialog { background-color: @flaeche; color: @auf_flaeche; border-radius: 14px; border: 1px solid alpha(@umriss_blass, .6); }
flaeche.blatt { background-color: @flaeche; color: @auf_flaeche; border-radius: 14px 14px 0 0; }
flaeche.blatt_rechts { background-color: @flaeche; color: @auf_flaeche; border-left: 1px solid @umriss_blass; }
flaeche.menue { background-color: @flaeche_erhoben; color: @auf_flaeche; border-radius: 10px; border: 1px solid @umriss_blass; padding: 5px; }
flaeche.menuezeile { min-height: 30px; padding: 0 10px; border-radius: 6px; -gtk-outline-radius: 6px; }
flaeche.menuezeile:hover, flaeche.menuezeile.vorn { background-color: alpha(@auf_flaeche, .08); }
flaeche.menuezeile:disabled { opacity: .42; }
flaeche.meldung { background-color: @umgekehrt; color: @auf_umgekehrt; border-radius: 10px; padding: 6px 8px 6px 16px; min-height: 34px; }
flaeche.meldung .knopf.schlicht { color: mix(@auf_umgekehrt, @sekundaer, .55); }
flaeche.meldung .symbolknopf { color: @auf_umgekehrt; }
flaeche.meldung_fehler { background-color: @fehler_behaelter; color: @auf_fehler_behaelter; }
flaeche.meldung_fehler .symbolknopf { color: @auf_fehler_behaelter; }
flaeche.meldung_fehler .knopf.schlicht { color: @auf_fehler_behaelter; font-weight: bold; }
flaeche.hinweis { background-color: @umgekehrt; color: @auf_umgekehrt; border-radius: 6px; padding: 4px 9px; font-size: .88em; }
)css";

}  // namespace ostrel
