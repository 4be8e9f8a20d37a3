// Pages have their letters one by one, but some fonts make a single sign of "Nr.": what shows a page's text does
// without.
#pragma once
#include <pango/pango.h>

namespace ostrel {

inline PangoAttribute* ohneLigaturen() { return pango_attr_font_features_new("liga=0, clig=0, dlig=0"); }

inline void ohneLigaturen(PangoLayout* layout) {
  PangoAttrList* liste = pango_attr_list_new();
  pango_attr_list_insert(liste, ohneLigaturen());
  pango_layout_set_attributes(layout, liste);
  pango_attr_list_unref(liste);
}

}  // namespace ostrel
