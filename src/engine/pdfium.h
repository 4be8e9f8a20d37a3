// PDFium's C interface: own declarations, resolved from lib/libpdfium.so beside the program. Call its functions on the
// engine's worker only (arbeiter.h), and own its handles through pdfium_griffe.h.
#pragma once
#include <cstddef>
#include <cstdint>

namespace ostrel {

using FPDF_DOCUMENT = struct pdfium_document*;
using FPDF_PAGE = struct pdfium_page*;
using FPDF_TEXTPAGE = struct pdfium_textpage*;
using FPDF_PAGEOBJECT = struct pdfium_pageobject*;
using FPDF_ANNOTATION = struct pdfium_annotation*;
using FPDF_BITMAP = struct pdfium_bitmap*;
using FPDF_FONT = struct pdfium_font*;
using FPDF_FORMHANDLE = struct pdfium_form*;
using FPDF_XOBJECT = struct pdfium_xobject*;
using FPDF_SCHHANDLE = struct pdfium_search*;
using FPDF_PAGELINK = struct pdfium_weblinks*;
using FPDF_CLIPPATH = struct pdfium_clippath*;
using FPDF_PATHSEGMENT = struct pdfium_segment*;
using FPDF_GLYPHPATH = struct pdfium_glyphpath*;
using FPDF_ATTACHMENT = struct pdfium_attachment*;
using FPDF_BOOKMARK = struct pdfium_bookmark*;
using FPDF_DEST = struct pdfium_dest*;
using FPDF_ACTION = struct pdfium_action*;
using FPDF_LINK = struct pdfium_link*;
using FPDF_SIGNATURE = struct pdfium_signature*;
using FPDF_STRUCTTREE = struct pdfium_structtree*;
using FPDF_STRUCTELEMENT = struct pdfium_structelement*;
using FPDF_PAGEOBJECTMARK = struct pdfium_mark*;
using FPDF_JAVASCRIPT_ACTION = struct pdfium_javascript*;

struct FS_MATRIX {
  float a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;  // x' = a·x + c·y + e, y' = b·x + d·y + f
};
struct FS_RECTF {
  float left = 0, top = 0, right = 0, bottom = 0;
};
struct FS_SIZEF {
  float width = 0, height = 0;
};
struct FS_POINTF {
  float x = 0, y = 0;
};
struct FS_QUADPOINTSF {  // top left, top right, bottom left, bottom right
  float x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0, x4 = 0, y4 = 0;
};

struct FPDF_FILEACCESS {
  unsigned long length = 0;
  int (*get)(void* param, unsigned long position, unsigned char* out, unsigned long size) = nullptr;
  void* param = nullptr;
};
struct FPDF_FILEWRITE {
  int version = 1;
  int (*write)(FPDF_FILEWRITE* self, const void* data, unsigned long size) = nullptr;
};
struct FPDF_IMAGEOBJ_METADATA {
  unsigned width = 0, height = 0;
  float dpiX = 0, dpiY = 0;
  unsigned bitsPerPixel = 0;
  int colorSpace = 0;
  int markedContentId = -1;
};
struct IFSDK_PAUSE {
  int version = 1;
  int (*needPause)(IFSDK_PAUSE* self) = nullptr;
  void* user = nullptr;
};
struct FPDF_LIBRARY_CONFIG {
  int version = 2;
  const char** fontPaths = nullptr;
  void* isolate = nullptr;
  unsigned slot = 0;
};
struct FPDF_SYSFONTINFO {
  int version = 2;
  void (*release)(FPDF_SYSFONTINFO*) = nullptr;
  void (*enumFonts)(FPDF_SYSFONTINFO*, void* mapper) = nullptr;
  void* (*mapFont)(FPDF_SYSFONTINFO*, int weight, int italic, int charset, int pitchFamily, const char* face,
                   int* exact) = nullptr;
  void* (*getFont)(FPDF_SYSFONTINFO*, const char* face) = nullptr;
  unsigned long (*getFontData)(FPDF_SYSFONTINFO*, void* font, unsigned table, unsigned char* out,
                               unsigned long size) = nullptr;
  unsigned long (*getFaceName)(FPDF_SYSFONTINFO*, void* font, char* out, unsigned long size) = nullptr;
  int (*getCharset)(FPDF_SYSFONTINFO*, void* font) = nullptr;
  void (*deleteFont)(FPDF_SYSFONTINFO*, void* font) = nullptr;
};
// Form filling works without any of the 34 callbacks behind the version.
struct FPDF_FORMFILLINFO {
  int version = 1;
  void* callbacks[34] = {};
};
static_assert(sizeof(FPDF_SYSFONTINFO) == 72 && sizeof(FPDF_FORMFILLINFO) == 280 && sizeof(FPDF_FILEWRITE) == 16);

enum : unsigned long {
  FPDF_ERR_SUCCESS,
  FPDF_ERR_UNKNOWN,
  FPDF_ERR_FILE,
  FPDF_ERR_FORMAT,
  FPDF_ERR_PASSWORD,
  FPDF_ERR_SECURITY,
  FPDF_ERR_PAGE,
  FPDF_ERR_XFALOAD,
  FPDF_ERR_XFALAYOUT
};

enum : int {  // annotation subtypes
  FPDF_ANNOT_TEXT = 1,
  FPDF_ANNOT_LINK,
  FPDF_ANNOT_FREETEXT,
  FPDF_ANNOT_LINE,
  FPDF_ANNOT_SQUARE,
  FPDF_ANNOT_CIRCLE,
  FPDF_ANNOT_POLYGON,
  FPDF_ANNOT_POLYLINE,
  FPDF_ANNOT_HIGHLIGHT,
  FPDF_ANNOT_UNDERLINE,
  FPDF_ANNOT_SQUIGGLY,
  FPDF_ANNOT_STRIKEOUT,
  FPDF_ANNOT_STAMP,
  FPDF_ANNOT_CARET,
  FPDF_ANNOT_INK,
  FPDF_ANNOT_POPUP,
  FPDF_ANNOT_FILEATTACHMENT,
  FPDF_ANNOT_SOUND,
  FPDF_ANNOT_MOVIE,
  FPDF_ANNOT_WIDGET,
  FPDF_ANNOT_SCREEN,
  FPDF_ANNOT_PRINTERMARK,
  FPDF_ANNOT_TRAPNET,
  FPDF_ANNOT_WATERMARK,
  FPDF_ANNOT_THREED,
  FPDF_ANNOT_RICHMEDIA,
  FPDF_ANNOT_XFAWIDGET,
  FPDF_ANNOT_REDACT
};
enum : int {  // annotation flags
  FPDF_ANNOT_FLAG_INVISIBLE = 1,
  FPDF_ANNOT_FLAG_HIDDEN = 2,
  FPDF_ANNOT_FLAG_PRINT = 4,
  FPDF_ANNOT_FLAG_NOZOOM = 8,
  FPDF_ANNOT_FLAG_NOROTATE = 16,
  FPDF_ANNOT_FLAG_NOVIEW = 32,
  FPDF_ANNOT_FLAG_READONLY = 64,
  FPDF_ANNOT_FLAG_LOCKED = 128,
  FPDF_ANNOT_FLAG_TOGGLENOVIEW = 256
};
enum : int { FPDF_ANNOT_APPEARANCEMODE_NORMAL, FPDF_ANNOT_APPEARANCEMODE_ROLLOVER, FPDF_ANNOT_APPEARANCEMODE_DOWN };
enum : int { FPDFANNOT_COLORTYPE_COLOR, FPDFANNOT_COLORTYPE_INTERIORCOLOR };

enum : int {  // form field types
  FPDF_FORMFIELD_UNKNOWN,
  FPDF_FORMFIELD_PUSHBUTTON,
  FPDF_FORMFIELD_CHECKBOX,
  FPDF_FORMFIELD_RADIOBUTTON,
  FPDF_FORMFIELD_COMBOBOX,
  FPDF_FORMFIELD_LISTBOX,
  FPDF_FORMFIELD_TEXTFIELD,
  FPDF_FORMFIELD_SIGNATURE
};
enum : int {  // script events of a form field
  FPDF_ANNOT_AACTION_KEY_STROKE = 12,
  FPDF_ANNOT_AACTION_FORMAT,
  FPDF_ANNOT_AACTION_VALIDATE,
  FPDF_ANNOT_AACTION_CALCULATE
};

enum : int {
  FPDF_PAGEOBJ_UNKNOWN,
  FPDF_PAGEOBJ_TEXT,
  FPDF_PAGEOBJ_PATH,
  FPDF_PAGEOBJ_IMAGE,
  FPDF_PAGEOBJ_SHADING,
  FPDF_PAGEOBJ_FORM
};
enum : int { FPDF_SEGMENT_UNKNOWN = -1, FPDF_SEGMENT_LINETO, FPDF_SEGMENT_BEZIERTO, FPDF_SEGMENT_MOVETO };
enum : int { FPDF_FILLMODE_NONE, FPDF_FILLMODE_ALTERNATE, FPDF_FILLMODE_WINDING };
enum : int { FPDF_LINECAP_BUTT, FPDF_LINECAP_ROUND, FPDF_LINECAP_PROJECTING_SQUARE };
enum : int { FPDF_LINEJOIN_MITER, FPDF_LINEJOIN_ROUND, FPDF_LINEJOIN_BEVEL };
enum : int {
  FPDF_TEXTRENDERMODE_UNKNOWN = -1,
  FPDF_TEXTRENDERMODE_FILL,
  FPDF_TEXTRENDERMODE_STROKE,
  FPDF_TEXTRENDERMODE_FILL_STROKE,
  FPDF_TEXTRENDERMODE_INVISIBLE,
  FPDF_TEXTRENDERMODE_FILL_CLIP,
  FPDF_TEXTRENDERMODE_STROKE_CLIP,
  FPDF_TEXTRENDERMODE_FILL_STROKE_CLIP,
  FPDF_TEXTRENDERMODE_CLIP
};
enum : int { FPDF_FONT_TYPE1 = 1, FPDF_FONT_TRUETYPE };

enum : int { FPDF_RENDER_READY, FPDF_RENDER_TOBECONTINUED, FPDF_RENDER_DONE, FPDF_RENDER_FAILED };
enum : int { FPDFBitmap_Unknown, FPDFBitmap_Gray, FPDFBitmap_BGR, FPDFBitmap_BGRx, FPDFBitmap_BGRA };
enum : int {  // render flags
  FPDF_ANNOT = 0x01,
  FPDF_LCD_TEXT = 0x02,
  FPDF_NO_NATIVETEXT = 0x04,
  FPDF_GRAYSCALE = 0x08,
  FPDF_REVERSE_BYTE_ORDER = 0x10,
  FPDF_CONVERT_FILL_TO_STROKE = 0x20,
  FPDF_RENDER_LIMITEDIMAGECACHE = 0x200,
  FPDF_RENDER_FORCEHALFTONE = 0x400,
  FPDF_PRINTING = 0x800,
  FPDF_RENDER_NO_SMOOTHTEXT = 0x1000,
  FPDF_RENDER_NO_SMOOTHIMAGE = 0x2000,
  FPDF_RENDER_NO_SMOOTHPATH = 0x4000
};
enum : unsigned long {  // save flags
  FPDF_INCREMENTAL = 1,
  FPDF_NO_INCREMENTAL = 2,
  FPDF_REMOVE_SECURITY = 3,  // the value that old and new builds of PDFium understand; stands alone
  FPDF_SUBSET_NEW_FONTS = 8  // only the used glyphs of newly loaded fonts
};
enum : unsigned long {
  PDFACTION_UNSUPPORTED,
  PDFACTION_GOTO,
  PDFACTION_REMOTEGOTO,
  PDFACTION_URI,
  PDFACTION_LAUNCH,
  PDFACTION_EMBEDDEDGOTO
};
enum : int { FLAT_NORMALDISPLAY, FLAT_PRINT };
enum : int { FLATTEN_FAIL, FLATTEN_SUCCESS, FLATTEN_NOTHINGTODO };
enum : unsigned long { FPDF_MATCHCASE = 1, FPDF_MATCHWHOLEWORD = 2, FPDF_CONSECUTIVE = 4 };
enum : int {  // value types in dictionaries
  FPDF_OBJECT_UNKNOWN,
  FPDF_OBJECT_BOOLEAN,
  FPDF_OBJECT_NUMBER,
  FPDF_OBJECT_STRING,
  FPDF_OBJECT_NAME,
  FPDF_OBJECT_ARRAY,
  FPDF_OBJECT_DICTIONARY,
  FPDF_OBJECT_STREAM,
  FPDF_OBJECT_NULLOBJ,
  FPDF_OBJECT_REFERENCE
};

#define FUNKTION(ergebnis, name, ...) extern ergebnis (*name)(__VA_ARGS__);
#include "engine/pdfium_funktionen.inc"
#undef FUNKTION

// Loads the library and resolves every function; throws a std::runtime_error that names the first one missing.
// The worker does this, and FPDF_InitLibrary, before its first job.
void pdfiumLaden();

}  // namespace ostrel
