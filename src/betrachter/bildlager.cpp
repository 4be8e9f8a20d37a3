/*
 * Holds drawn pages as pixel parts, grouped by page and size, and paints them through cairo. A
 * wish is split on a fixed grid, what the store lacks is queued in _offen, and a few coroutines
 * work the queue off, store their result and start the next. Until a size is complete, stale or
 * scaled pictures fill in beneath it. _bytes has to follow each part stored or dropped, _bild
 * counts wishes and serves as the age of parts, and a changed _artNr makes results still under way
 * worthless.
 */
#include "betrachter/bildlager.h"

#include <cairo.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <tuple>

#include "engine/dokument.h"
#include "grund/speicher.h"

namespace ostrel {
namespace {

// Pages up to this size are drawn in one piece. Larger ones in parts, so that little is drawn that nobody sees.
constexpr double GANZ_HOECHSTENS = 6e6;
constexpr int TEIL_BREITE = 2048, TEIL_HOEHE = 1200;
constexpr size_t GROESSEN_HOECHSTENS = 3;  // for each page
constexpr size_t LAUFEND_HOECHSTENS = 4;   // as many as there are drawing processes
constexpr size_t GROSS = 50'000'000;       // bytes that other programs would miss

// The deleter holds a reference to the pixels, because cairo merely borrows the buffer. With
// deckend the alpha byte is ignored, which spares blending.
std::shared_ptr<cairo_surface_t> oberflaeche(const PdfImage& b, bool deckend) {
  cairo_surface_t* s = cairo_image_surface_create_for_data(
      b.pixels.get(), deckend ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32, b.width, b.height, int(b.stride()));
  return {s, [pixel = b.pixels](cairo_surface_t* weg) mutable {
            cairo_surface_finish(weg);  // whatever still refers to it, the pixels go now
            cairo_surface_destroy(weg);
            inArbeiter([pixel = std::move(pixel)] {});  // giving megabytes back takes as long as painting a frame
          }};
}

Pixelrechteck gestreckt(const Pixelrechteck& r, double fx, double fy) {
  const int x = int(std::floor(r.x * fx)), y = int(std::floor(r.y * fy));
  return {x, y, int(std::ceil((r.x + r.b) * fx)) - x, int(std::ceil((r.y + r.h) * fy)) - y};
}

}  // namespace

void speicherZurueckgeben() {
  inArbeiter([] { malloc_trim(0); });
}

// Turns premultiplied pixels into inverted grey, in place. The weights add up to 110, so light
// greys reach black too: opaque white gives -25, clamped to 0, and opaque black gives 255. The
// result can't exceed alpha, so the pixels stay validly premultiplied. size() must be a multiple
// of 4, as the loop ends on equality.
void verdunkeln(const PdfImage& b) {
  uint8_t* p = b.pixels.get();
  for (const uint8_t* ende = p + b.size(); p != ende; p += 4) {
    const int wert = (100 * p[3] - 11 * p[0] - 66 * p[1] - 33 * p[2] + 50) / 100;
    p[0] = p[1] = p[2] = uint8_t(std::max(0, wert));
  }
}

bool gleichGeformt(double fx, double fy) { return std::fabs(fx - fy) < 0.05 * fx; }

// The grid depends on the page size alone, not on worin, so the same part has the same rectangle
// in each call and can be found by comparison. A page of 3000 by 4000 exceeds the limit and gets 2
// columns and 4 rows of 1500 by 1000.
std::vector<Pixelrechteck> Bildlager::teilen(int breite, int hoehe, const Pixelrechteck& worin) {
  std::vector<Pixelrechteck> aus;
  const bool ganz = double(breite) * hoehe <= GANZ_HOECHSTENS && std::max(breite, hoehe) <= 8192;
  const int64_t spalten = ganz ? 1 : (breite + TEIL_BREITE - 1) / TEIL_BREITE,
                zeilen = ganz ? 1 : (hoehe + TEIL_HOEHE - 1) / TEIL_HOEHE;
  // Neighbours share an edge, so rounding leaves no gap: length 7 in 3 parts has edges 0, 2, 4, 7.
  const auto kante = [](int64_t i, int64_t anzahl, int laenge) { return int(i * laenge / anzahl); };
  // Rounding down may name the part before the right one, but none after it, so nothing needed is
  // skipped.
  const auto nummer = [](int ort, int64_t anzahl, int laenge) {
    return std::clamp<int64_t>(int64_t{ort} * anzahl / std::max(1, laenge), 0, anzahl - 1);
  };
  for (int64_t z = nummer(worin.y, zeilen, hoehe); z < zeilen && kante(z, zeilen, hoehe) < worin.y + worin.h; ++z)
    for (int64_t s = nummer(worin.x, spalten, breite); s < spalten && kante(s, spalten, breite) < worin.x + worin.b;
         ++s) {
      const int x = kante(s, spalten, breite), y = kante(z, zeilen, hoehe);
      aus.push_back({x, y, kante(s + 1, spalten, breite) - x, kante(z + 1, zeilen, hoehe) - y});
    }
  return aus;
}

void Bildlager::seitenSetzen(std::vector<PdfPagePtr> seiten, const std::vector<int>& herkunft) {
  std::vector<Seite> alt = std::exchange(_seiten, {});
  _seiten.resize(seiten.size());
  for (size_t i = 0; i < seiten.size(); ++i) {
    const int h = i < herkunft.size() ? herkunft[i] : -1;
    if (h >= 0 && h < int(alt.size())) _seiten[i].saetze = std::exchange(alt[h].saetze, {});
  }
  for (size_t i = 0; i < seiten.size(); ++i) {
    _seiten[i].seite = std::move(seiten[i]);
    if (i >= alt.size() || (i < herkunft.size() && herkunft[i] != -1)) continue;
    // Its old picture stands in until the new one is there.
    _seiten[i].saetze = std::exchange(alt[i].saetze, {});
    for (Satz& s : _seiten[i].saetze) s.veraltet = true;
  }
  const size_t vorher = _bytes;
  for (Seite& s : alt) leeren(s);
  if (vorher - _bytes > GROSS) speicherZurueckgeben();
  // Waiting orders carry old indices; the next wuenschen fills the queue again.
  _offen.clear();
  for (Auftrag& a : _laufend)
    if (std::ranges::find(_seiten, a.seite, &Seite::seite) == _seiten.end()) a.abbruch.cancel();
}

void Bildlager::artSetzen(Bildart art) {
  if (art == _art) return;
  if (art.papier != _art.papier)  // the old ones would show through
    for (Seite& s : _seiten) leeren(s);
  _art = art;
  ++_artNr;
  for (Seite& s : _seiten)
    for (Satz& satz : s.saetze) satz.veraltet = true;
}

void Bildlager::leeren(Seite& s) {
  for (const Satz& satz : s.saetze)
    for (const Teil& t : satz.teile) _bytes -= t.bytes;
  s.saetze.clear();
}

void Bildlager::verwerfen() {
  ++_artNr;  // what is being drawn comes too late
  for (Seite& s : _seiten) leeren(s);
  speicherZurueckgeben();
}

// Stale sets don't count and the size must match exactly. The pointer leads into the vector and is
// invalid once sets are added or removed.
Bildlager::Satz* Bildlager::aktueller(const Bildwunsch& w) {
  for (Satz& s : _seiten[w.index].saetze)
    if (!s.veraltet && s.breite == w.breite && s.hoehe == w.hoehe) return &s;
  return nullptr;
}

// A part without bild records a drawing that failed without being cancelled.
bool Bildlager::unmalbar(int seite) const {
  for (const Satz& s : _seiten[seite].saetze)
    if (!s.veraltet && std::any_of(s.teile.begin(), s.teile.end(), [](const Teil& t) { return !t.bild; })) return true;
  return false;
}

// Emptying the page also forgets its failed parts, so they are asked for again, now with the mark
// set.
void Bildlager::ohneGrenze(int seite) {
  leeren(_seiten[seite]);
  _seiten[seite].ohneGrenze = true;
}

// Failed parts count as present, which keeps them from being tried again at each wish.
std::vector<Pixelrechteck> Bildlager::fehlende(const Bildwunsch& w) {
  auto soll = teilen(w.breite, w.hoehe, w.teil);
  if (const Satz* satz = aktueller(w))
    std::erase_if(soll, [&](const Pixelrechteck& r) {
      return std::any_of(satz->teile.begin(), satz->teile.end(), [&](const Teil& t) { return t.ort == r; });
    });
  return soll;
}

// Replaces the whole queue, so each call must name everything still wanted. Visible parts come
// first, and weiter takes from the front.
void Bildlager::wuenschen(std::vector<Bildwunsch> sichtbar, std::vector<Bildwunsch> voraus) {
  ++_bild;
  std::vector<Auftrag> alle;
  for (const auto* liste : {&sichtbar, &voraus})
    for (const Bildwunsch& w : *liste)
      for (const Pixelrechteck& r : fehlende(w))
        alle.push_back(
            {_seiten[w.index].seite, w.index, w.breite, w.hoehe, r, liste == &voraus, _seiten[w.index].ohneGrenze});
  // A running order that is still wanted leaves the new list, so it isn't drawn twice; the others
  // are cancelled.
  for (Auftrag& a : _laufend)
    if (std::erase_if(alle, [&](const Auftrag& b) { return b.gleich(a); }) == 0) a.abbruch.cancel();
  _offen = std::move(alle);
  weiter();
}

void Bildlager::weiter() {
  // More would only delay what becomes important meanwhile.
  while (!_offen.empty() && _laufend.size() < LAUFEND_HOECHSTENS && !(_offen.front().voraus && !_laufend.empty())) {
    Auftrag a = std::move(_offen.front());
    _offen.erase(_offen.begin());
    // Must be listed before the start, since zeichnen removes its own entry when done.
    _laufend.push_back(a);
    starten(zeichnen(std::move(a)));
  }
}

Aufgabe<> Bildlager::zeichnen(Auftrag a) {
  // Copied before the first co_await, because both may change while the page is drawn.
  const int artNr = _artNr;
  const Bildart art = _art;
  const auto grund = [&] {
    const auto dokument = a.seite->document();
    return dokument ? dokument->hintergrundFarbe : std::nullopt;
  }();
  const uint32_t papier = art.papier ? 0xFFFFFFFF : 0;
  auto bild = co_await a.seite->render({
      .fullWidth = double(a.breite),
      .fullHeight = double(a.hoehe),
      .x = a.ort.x,
      .y = a.ort.y,
      .width = a.ort.b,
      .height = a.ort.h,
      .backgroundColor = papier,
      .annotationRenderingMode = art.anmerkungen,
      .premultiplied = true,
      .duenneLinien = art.duenneLinien,
      .cancellationToken = a.abbruch,
      .priority = a.voraus ? PdfPageRenderPriority::low : PdfPageRenderPriority::high,
      .ohneGrenze = a.ohneGrenze,
  });
  if (bild && art.dunkel) {
    bild = co_await imHintergrund([b = *bild] {
      verdunkeln(b);
      return b;
    });
  }
  // Frees the place before weiter looks for one.
  std::erase_if(_laufend, [&](const Auftrag& b) { return b.gleich(a); });
  // No picture without a cancellation is a real failure and is stored as such. The top byte is the
  // alpha of the background: 0xFFFFFFFF gives 0xFF, thus opaque.
  if (artNr == _artNr && (bild || !a.abbruch.cancelled()))
    ablegen(a, std::move(bild), grund.value_or(papier) >> 24 == 0xFF);
  weiter();
  if (neu) neu();
}

void Bildlager::ablegen(const Auftrag& a, std::optional<PdfImage> bild, bool deckend) {
  // The page list may have changed during drawing, so index and page must still belong together.
  if (a.index >= int(_seiten.size()) || _seiten[a.index].seite != a.seite) return;
  const Bildwunsch w{a.index, a.breite, a.hoehe, a.ort};
  auto& saetze = _seiten[a.index].saetze;
  Satz* satz = aktueller(w);
  if (!satz) {
    // Sets stand in order of creation, so the front one is the oldest size.
    if (saetze.size() >= GROESSEN_HOECHSTENS) {
      for (const Teil& t : saetze.front().teile) _bytes -= t.bytes;
      saetze.erase(saetze.begin());
    }
    satz = &saetze.emplace_back();
    satz->breite = a.breite, satz->hoehe = a.hoehe;
  } else if (std::any_of(satz->teile.begin(), satz->teile.end(), [&](const Teil& t) { return t.ort == a.ort; })) {
    return;
  }
  // Counts as used in the current frame, so the cleanup below can't drop it at once.
  Teil t{.ort = a.ort, .benutzt = _bild};
  if (bild) {
    t.bild = oberflaeche(*bild, deckend);
    t.bytes = bild->size();
  }
  _bytes += t.bytes;
  satz->teile.push_back(std::move(t));
  aufraeumen();
}

// Gives up what was not painted for the longest time. Parts of the latest frame stay.
void Bildlager::aufraeumen() {
  const size_t grenze = speicherKnapp() ? std::min(speicher, GROSS) : speicher;
  if (_bytes <= grenze) return;
  std::vector<std::pair<long, size_t>> alter;  // last use and bytes
  for (const Seite& s : _seiten)
    for (const Satz& satz : s.saetze)
      for (const Teil& t : satz.teile)
        if (t.benutzt < _bild) alter.emplace_back(t.benutzt, t.bytes);
  std::sort(alter.begin(), alter.end());
  // Goes down to nine tenths, so that the next part doesn't trigger another round: a limit of
  // 50,000,000 leads to 45,000,000.
  const size_t soll = grenze / 10 * 9;
  size_t danach = _bytes;
  long zuletzt = -1;
  // Finds the age up to which parts must go. Parts of equal age go together, so more may be freed
  // than needed; if none is old enough, zuletzt stays -1 and nothing goes.
  for (const auto& [benutzt, bytes] : alter) {
    if (danach <= soll) break;
    danach -= bytes;
    zuletzt = benutzt;
  }
  for (Seite& s : _seiten) {
    for (Satz& satz : s.saetze) {
      std::erase_if(satz.teile, [&](const Teil& t) {
        if (t.benutzt > zuletzt || t.benutzt >= _bild) return false;
        _bytes -= t.bytes;
        return true;
      });
    }
    std::erase_if(s.saetze, [](const Satz& satz) { return satz.teile.empty(); });
  }
}

// Once everything wanted is there, stale sets are dropped and the current one is painted alone.
// Before that, the other sets are painted first and the current one over them.
void Bildlager::malen(cairo_t* c, const Bildwunsch& w) {
  auto& saetze = _seiten[w.index].saetze;
  const bool vollstaendig = scharf(w);
  if (vollstaendig) {
    std::erase_if(saetze, [&](const Satz& s) {
      if (s.veraltet)
        for (const Teil& t : s.teile) _bytes -= t.bytes;
      return s.veraltet;
    });
  }
  // Looked up after the erasing, which moves the sets.
  const Satz* jetzt = aktueller(w);
  cairo_save(c);
  cairo_set_antialias(c, CAIRO_ANTIALIAS_NONE);  // parts meet without a seam
  const auto zeigen = [&](Satz& satz) {
    const double fx = double(w.breite) / satz.breite, fy = double(w.hoehe) / satz.hoehe;
    // A set with other proportions would appear distorted.
    if (!gleichGeformt(fx, fy)) return;
    for (Teil& t : satz.teile) {
      const Pixelrechteck ort = &satz == jetzt ? t.ort : gestreckt(t.ort, fx, fy);
      if (!ort.schneidet(w.teil)) continue;
      // Marked before the check for a picture, so that records of failure don't age away while in
      // view.
      t.benutzt = _bild;
      if (!t.bild) continue;
      cairo_save(c);
      cairo_rectangle(c, ort.x, ort.y, ort.b, ort.h);
      if (&satz == jetzt) {
        cairo_set_source_surface(c, t.bild.get(), t.ort.x, t.ort.y);
        cairo_pattern_set_filter(cairo_get_source(c), CAIRO_FILTER_NEAREST);
      } else {
        // The clip is set in page pixels, hence before scaling. Padding repeats the edge pixels,
        // so the filter doesn't blend the rim with transparency.
        cairo_clip(c);
        cairo_scale(c, fx, fy);
        cairo_set_source_surface(c, t.bild.get(), t.ort.x, t.ort.y);
        cairo_pattern_set_filter(cairo_get_source(c), CAIRO_FILTER_BILINEAR);
        cairo_pattern_set_extend(cairo_get_source(c), CAIRO_EXTEND_PAD);
        cairo_paint(c);
      }
      if (&satz == jetzt) cairo_fill(c);
      cairo_restore(c);
    }
  };
  if (!vollstaendig)
    for (Satz& satz : saetze)
      if (&satz != jetzt) zeigen(satz);
  for (Satz& satz : saetze)
    if (&satz == jetzt) zeigen(satz);
  cairo_restore(c);
}

}  // namespace ostrel
