/* The rich text control: a word processor to put into a window. This header can be included from C and C++.

   Create the control, make a script object for it, and call the functions on that object as kqvm80.h describes:

     RtcCreateParams params = {0};
     params.wordWrap = params.vScrollBar = params.toolBar = 1;
     params.backColor = 0xFFFFFF;
     VmObject* editor = vmObjectNew(VMO_RICHTEXT, 0, NULL);
     VnWindow window = rtcCreateWindow(&params, editor, VNS_CHILD | VNS_VISIBLE, 0, 0, 600, 400, parent, 1);

   The same control is the window of a Vantile of the rich text style, which shows one document for each row. The last section declares
   the services that kqvne80 offers the control for that.

   Strings are encoded in the active code page. A color is 0xBBGGRR. Lengths are in the control's unit, a thousandth of an inch or of a
   centimeter. The "owner" is the application code that receives the control's events; it may destroy the control in any of them. */
#ifndef KQRTC80_H
#define KQRTC80_H

#include "kqvne80.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Creating a control ---- */

/* The name of the control's window class. */
#define RTC_WINDOW_CLASS "KQRTC80"

/* The units, as their number in an inch. */
enum RtcUnit { RTC_UNIT_INCH = 1000, RTC_UNIT_CENTIMETER = 2540 };

/* Makes a control part of a design environment; see kqrtc80_design.h. */
typedef struct RtcDesign {
  VnParam context;     /* Is passed to every entry point of the design library. */
  const char* title;   /* The caption of message boxes */
  VnParam helpContext; /* Is passed to the help function; with 0 there is no help. */
  int omitsValidation; /* The sheet of an input field has no Validation page. */
} RtcDesign;

/* The settings of a new control. Switches are 0 or 1, and any string may be null. Most members are explained with the attributes. */
typedef struct RtcCreateParams {
  /* These may also be system colors, as in a Vantile's definition. */
  uint32_t inputFieldBackColor;
  uint32_t backColor;

  int hScrollBar;
  int vScrollBar;
  int modified;
  int wordWrap;
  int pictureFrame;
  int returnsVisible;
  int spacesVisible;
  int tabsVisible;
  int inputFieldsVisible;
  int inputFieldNamesVisible;
  int rulerBar;
  int tabBar;
  int toolBar;
  int headerFooter;
  int popMenu;
  int displayOnly;
  int keepWrapWidth; /* The width of the text does not follow the width of the window. */
  int inVantile;     /* Only kqvne80 sets this, for the window of a rich text Vantile. */
  int undoDepth;
  int unitsPerInch; /* An RtcUnit. Any other value stands for the user's setting iMeasure in the section [intl]. */
  int marginLeft;
  int marginRight;
  int marginTop;
  int marginBottom;

  /* RTF texts. Header and footer are ignored without `headerFooter`. */
  const char* body;
  const char* header;
  const char* footer;

  const char* file; /* An RTF file, which is opened before the texts are inserted. */
  const char* pointer;
  const char* documentName;
  RtcDesign* design; /* Null outside a design environment. It must outlive the control. */

  /* Only kqvne80 sets this: the names of the input fields that show its rows, with a null behind the last. */
  const char* const* rowFields;
} RtcCreateParams;

/* Creates a control with a VnWindowStyle, and returns 0 on failure. `params` may be null for all zeros. `object` is null or a VmObject of
   the kind VMO_RICHTEXT: the attributes that a script has set on it take precedence over `params`, and it receives the new window. */
VnWindow rtcCreateWindow(const RtcCreateParams* params, void* object, uint32_t style, int x, int y, int width, int height, VnWindow parent,
                         int id);

/* The window procedure of the control. The creation parameter of its window is the address of an RtcCreateParams. */
VnParam RTC_WndProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam);

/* ---- Events ---- */

/* A control reports its events to its RtcEventHandler if it has one. Otherwise it sends WM_COMMAND to its parent, with the event in the
   high word of wParam, its id in the low word, and its window in lParam; RTCM_EVENTARGUMENTS then gives the arguments. The window of a
   Vantile sends VnNotice codes instead. */
enum RtcEventCode {
  RTCE_PICTURESELECTED = 1,    /* A picture was double-clicked or activated with Enter. */
  RTCE_INPUTFIELDSELECTED = 2, /* The same for an input field. Argument 0 is its name in lower case, or 0. */
  RTCE_DOUBLECLICKED = 3,      /* Text was double-clicked, and the word there has been selected. */
  RTCE_FILEEXISTS = 4,         /* Saving would replace the file named by argument 0. A nonzero result cancels that. */

  /* The header or the footer of a page is about to be printed or previewed. The arguments are the page, the number of pages and the
     current row. A nonzero result leaves that part out. */
  RTCE_PRINTHEADER = 5,
  RTCE_PRINTFOOTER = 6,

  RTCE_MODIFIED = 7,        /* The attribute Modified has become true. */
  RTCE_RIGHTBUTTONDOWN = 8, /* Is sent only while the attribute PopMenu is false. */
  RTCE_HSCROLL = 9,
  RTCE_VSCROLL = 10,   /* Is not sent while the control shows the rows of a Vantile. */
  RTCE_MOUSEDOWN = 11, /* The left or the middle button */
  RTCE_MOUSEUP = 12,
  RTCE_MOUSEMOVE = 13,
  RTCE_RIGHTBUTTONUP = 14,

  /* The arguments are the virtual key and RtcShiftState flags. A nonzero result makes the control ignore the key. */
  RTCE_KEY = 15,

  RTCE_GETFOCUS = 16,
  RTCE_LOSEFOCUS = 17,
  RTCE_ERROR = 18 /* Argument 0 is an RtcError. */
};

/* Receives an RtcEventCode with its RTC_EVENT_ARGUMENTS arguments, and returns the result of the event. */
typedef VnParam (*RtcEventHandler)(VnWindow control, int event, const VnParam* arguments, void* context);

/* Sets the function that receives the events, with a `context` of its own; null undoes this. Returns 0 if the window is no control. */
int rtcSetEventHandler(VnWindow control, RtcEventHandler handler, void* context);

enum { RTC_EVENT_ARGUMENTS = 6 };

enum RtcShiftState { RTC_SHIFT = 1, RTC_CONTROL = 2 };

enum RtcError {
  RTC_ERROR_LOWMEMORY = 1,
  RTC_ERROR_LOWRESOURCES = 2,
  RTC_ERROR_NOTHINGSELECTED = 3,
  RTC_ERROR_TOOMANYFONTS = 4,
  RTC_ERROR_READ = 5,
  RTC_ERROR_OUTOFMEMORY = 6,
  RTC_ERROR_NOPRINTER = 7,
  RTC_ERROR_BADRTF = 8,
  RTC_ERROR_WRITE = 9,
  RTC_ERROR_NONEWDOCUMENT = 10,
  RTC_ERROR_STORENOTCLOSED = 11,
  RTC_ERROR_STORENOTMADE = 12,
  RTC_ERROR_STOREFULL = 13,
  RTC_ERROR_FILELOCKED = 14
};

/* ---- Messages ---- */

/* The parts of a document, as functions and most messages number them. */
enum RtcBand { RTC_BODY = 0, RTC_HEADER = 1, RTC_FOOTER = 2 };

/* The same parts, as RTCM_PASTERTF and RTCM_GETBANDNUMBER number them. */
enum RtcBandNumber { RTC_BODYNUMBER = 1, RTC_HEADERNUMBER = 2, RTC_FOOTERNUMBER = 3 };

enum RtcFileMode { RTC_FILE_TEXT = 1, RTC_FILE_RTF = 3 };

enum RtcFieldFlag {
  RTC_FIELD_ALIGNRIGHT = 0x1,
  RTC_FIELD_EDITABLE = 0x4,
  RTC_FIELD_VISIBLE = 0x20,
  RTC_FIELD_LINEREMOVE = 0x40, /* Hiding the field hides its whole line. */
  RTC_FIELD_FIXEDWIDTH = 0x80,
  RTC_FIELD_MULTILINE = 0x100
};

enum RtcStyleFlag {
  RTC_BOLD = 1,
  RTC_UNDERLINE = 2,
  RTC_ITALIC = 4,
  RTC_STRIKEOUT = 8,
  RTC_SUBSCRIPT = 16,
  RTC_SUPERSCRIPT = 32,
  RTC_SAMESTYLE = 255
};

/* The attributes that RTCM_SETATTRIBUTE and RTCM_GETATTRIBUTE reach. */
enum RtcAttributeId {
  RTCA_WORDWRAP = 3072,
  RTCA_RETURNSVISIBLE = 3073,
  RTCA_SPACESVISIBLE = 3074,
  RTCA_TABSVISIBLE = 3075,
  RTCA_HEADERFOOTER = 3076,
  RTCA_INPUTFIELDSVISIBLE = 3077,
  RTCA_PICTUREFRAME = 3078,
  RTCA_INPUTFIELDNAMESVISIBLE = 3079,
  RTCA_POPMENU = 3080,
  RTCA_UNIT = 3081,
  RTCA_BACKCOLOR = 3082, /* Both colors may be set to system colors. */
  RTCA_INPUTFIELDBACKCOLOR = 3083,
  RTCA_TABBAR = 3084,
  RTCA_RULERBAR = 3085,
  RTCA_TOOLBAR = 3086,
  RTCA_DISPLAYONLY = 3087
};

/* Where RTCM_POSITION stores what rtcPosition gives. With a `count` of 2, only the first two are used. */
typedef struct RtcPositionRequest {
  int* fromLine;
  int* fromColumn;
  int* toLine;
  int* toColumn;
  int count;
} RtcPositionRequest;

typedef struct RtcBuffer {
  char* bytes;
  int size;
} RtcBuffer;

enum { RTC_CHARFORMAT_MINSIZE = 54 };

typedef struct RtcCharFormat {
  uint32_t size; /* The caller sets this to the size of the record. */
  uint32_t reserved;
  uint32_t style; /* RtcStyleFlag bits */
  int32_t height; /* As in a platform::LogFont */
  uint32_t color;
  uint8_t charSet;
  uint8_t pitchAndFamily;
  char faceName[32];
} RtcCharFormat;

enum RtcParity { RTC_ALLPAGES = 0, RTC_EVENPAGES = 1, RTC_ODDPAGES = 2 };

/* The settings of a print job. Any string may be null. */
typedef struct RtcPrintInfo {
  const char* pageRange; /* Such as "1,3-5"; empty for all pages */
  const char* documentName;
  const char* device;
  const char* port;
  int marginLeft;
  int marginRight;
  int marginTop;
  int marginBottom;
  int copies;
  int parity; /* An RtcParity */
  int paperSize;
  int paperSource;
  int orientation;
  int collate;
  int intoOpenJob; /* The pages go into a job that the application has opened. */
  int quiet;       /* No cancel dialog is shown. */
  int prompt;
  int vantileIsQuiet; /* The Vantile's own setting for `quiet` */
} RtcPrintInfo;

/* A column or a computed field of a rich text definition. It is valid until the definition is modified. */
typedef struct VnEntry VnEntry;

typedef struct RtcEntryInfo {
  const char* name;
  const char* expression; /* Null for a column */
  const char* format;     /* The display format, or null */
  int flags;              /* RtcFieldFlag bits */
  int width;
  VnEntry* entry;
} RtcEntryInfo;

/* The messages of the control, for vnSendMessage. Lines and columns count from 0 here, unless a comment says otherwise. Pass 0 for a
   parameter that is not mentioned; a result that is not mentioned is 0. A returned string belongs to the control, and is valid until the
   same message is sent again. The control also understands the standard messages of an edit control, but WM_GETTEXT returns the
   selected text, and WM_GETTEXTLENGTH the length of the whole text. */
enum RtcVantileMessage {
  /* -- Editing -- */
  RTCM_INSERTFILE = 3000,    /* Inserts the file named by lParam, of the RtcFileMode wParam. Returns 1 or -1. */
  RTCM_DELETE = 3001,        /* Deletes the input field at the caret, or else the selection. */
  RTCM_COPY = 3002,          /* Copies the selection to the clipboard. */
  RTCM_CUT = 3003,           /* Moves the selection to the clipboard. */
  RTCM_PASTE = 3011,         /* Replaces the selection with what the clipboard holds. */
  RTCM_INSERTPICTURE = 3009, /* Inserts the BMP file named by lParam. Returns 0 or -1. */
  RTCM_PASTERTF = 3050,      /* Does what rtcPasteRTF does with the text lParam. wParam is an RtcBandNumber, or 0 for the body. */
  RTCM_CANCOPY = 3053,       /* Returns whether there is something to cut or copy. */
  RTCM_CANPASTE = 3054,      /* Returns whether the clipboard holds something to paste. */
  RTCM_CANUNDO = 3038,       /* Returns whether there is a step to undo. */
  RTCM_UNDOKIND = 3040,      /* Returns the kind of that step, counted from 1, or 0. */
  RTCM_UNDO = 3041,          /* Undoes that step, and returns whether there was one. */
  RTCM_GOTO = 3056,          /* Moves the caret to column wParam of line lParam, and returns whether that place exists. */
  RTCM_SETSTYLE = 3090,      /* Applies the RtcStyleFlag bits wParam and the color lParam; -1 leaves the color. */
  RTCM_NEWDOCUMENT = 3091,   /* Replaces the document with an empty one. */
  RTCM_SETFONT = 3092,       /* Applies the face of the platform::LogFont lParam, and its height as a size in points. */
  RTCM_SETALIGNMENT = 3093,  /* wParam is 0 for left, 1 for right, 2 for centered or 3 for justified. */
  RTCM_SETWRAPWIDTH = 3104,  /* Makes the text wParam wide, or with 0 as wide as the window. */
  RTCM_SETFIELDFLAGS = 3105, /* Gives the input field at the caret the RtcFieldFlag bits wParam. */
  RTCM_SAVERTF = 3016,       /* Saves the document in the file named by lParam. Returns 1 or -1. */

  /* -- Selecting -- */

  /* Selects from the caret: wParam characters, or up to column wParam of the line that is lParam lines further. Returns the length. */
  RTCM_SELECTRANGE = 3022,

  RTCM_SELECTALL = 3023,
  RTCM_SELECTLINE = 3024,
  RTCM_SELECTWORD = 3025,
  RTCM_SELECTFROMSTART = 3107,     /* From the start of the text to column wParam of line lParam */
  RTCM_SELECTTOEND = 3108,         /* From that place to the end of the text */
  RTCM_SELECTTOLINEEND = 3109,     /* From the caret, which is in column wParam, to the end of its line */
  RTCM_SELECTFROMLINESTART = 3110, /* The first wParam characters of line lParam */
  RTCM_DESELECT = 3121,

  /* -- Reading the text -- */
  RTCM_LINECOUNT = 3007,
  RTCM_LINELENGTH = 3008,      /* Returns the length of line lParam, which counts from 1. */
  RTCM_POSITION = 3012,        /* Fills in the RtcPositionRequest lParam. Returns 1 or -1. */
  RTCM_GETLINE = 3028,         /* Copies the caret's line to the buffer lParam of wParam bytes. Returns its length plus 1, or 0. */
  RTCM_RTFSIZE = 3049,         /* Returns the size of the whole text as RTF, with its terminator, or 0 if the text is empty. If wParam is 1,
                                  fields that show a row have "??" in the place of its values. */
  RTCM_GETRTF = 3048,          /* Copies that RTF to the buffer lParam, which must have that size. wParam means the same as there. */
  RTCM_SELECTEDRTFSIZE = 3112, /* Returns the size of the selection as RTF, with its terminator, or 0. */
  RTCM_GETSELECTEDRTF = 3111,  /* Copies as much of that RTF as fits to the RtcBuffer lParam. */
  RTCM_GETSTYLE = 3116,        /* Returns the RtcStyleFlag bits at the caret. */
  RTCM_GETCHARFORMAT = 3119,   /* Fills in the RtcCharFormat lParam for the caret. Returns 1, or -1 if its size is too small. */

  /* -- Input fields -- */
  RTCM_SETFIELDTEXT = 3004,    /* Gives the field at the caret the text lParam. Returns 1 or -1. */
  RTCM_INSERTFIELD = 3006,     /* Inserts a field with the name lParam and the RtcFieldFlag bits wParam. Returns 1 or -1. */
  RTCM_OBJECTNAME = 3098,      /* Returns the name of the field at the caret in lower case, or "bitmap", or "rte text". */
  RTCM_GETFIELDTEXT = 3100,    /* Returns the text of the field at the caret, or an empty string. */
  RTCM_FIELDTEXTLENGTH = 3101, /* Returns the length of that text, or -1 without a current row. */
  RTCM_DELETEFIELDS = 3115,    /* Deletes all fields with the name lParam. Returns 1, or -1 if the name is unknown. */

  /* -- Rows, which count from 1 -- */
  RTCM_BINDROWS = 3051,   /* Binds the fields to the Vantile's columns and shows the first row. Returns 1 or -1. */
  RTCM_ADDCOMPUTE = 3095, /* Makes the computed field that the RtcEntryInfo lParam describes known. */
  RTCM_UNKNOWNFIELDS =
      3128,           /* Returns the names of the fields that no column or computed field of the Vantile fills, with tabs between them. */
  RTCM_GETROW = 3096, /* Returns the current row, or 0. */
  RTCM_ROWCHANGED = 3102,     /* Shows row lParam again if it is the current row. Unless wParam is 0, it was row wParam until now. */
  RTCM_STOREFIELD = 3103,     /* Stores the text lParam in the column that the field with the id wParam shows. */
  RTCM_ENTRIESCHANGED = 3106, /* Applies the definition's columns and computed fields anew, and shows the current row again. */
  RTCM_ROWSTHATFIT = 3114,    /* Returns by how much the current row lies beyond the rows that were retrieved, and at least 1. */

  /* Makes row lParam and column wParam current; -n stands for the first editable one of the columns 1 to n. Returns 1 or -1. */
  RTCM_SETROWCOLUMN = 3122,

  /* These do what rtcScrollNextPage and its siblings do. */
  RTCM_SCROLLNEXTPAGE = 3043,
  RTCM_SCROLLPRIORPAGE = 3044,
  RTCM_SCROLLNEXTROW = 3045,
  RTCM_SCROLLPRIORROW = 3046,
  RTCM_SCROLLTOROW = 3047, /* lParam is the row. */

  /* -- Header, footer and pages -- */
  RTCM_SHOWHEADFOOT = 3027,    /* Shows header and footer in place of the body if wParam is nonzero, and otherwise the body. Returns 1. */
  RTCM_ISHEADFOOTSHOWN = 3052, /* Returns whether they are shown. */

  /* These direct the messages for text and formats to one part, and return the RtcBand that had them before. */
  RTCM_EDITHEADER = 3057,
  RTCM_EDITFOOTER = 3058,
  RTCM_EDITBODY = 3059,

  RTCM_GETBAND = 3117,       /* Returns the RtcBand that has the caret. */
  RTCM_GETBANDNUMBER = 3113, /* Returns its RtcBandNumber. */
  RTCM_PAGECOUNT = 3010,     /* Returns the number of pages of all rows. */
  RTCM_PAGENUMBER = 3055,    /* Returns the caret's page, or the page that is being printed, counted from 1 over all rows. */
  RTCM_PREVIEW = 3013,       /* Opens the print preview if wParam is nonzero, and otherwise closes it. Returns 1. */

  /* Prints the document. Unless lParam is 0, `pageRange`, `copies`, `collate` and `quiet` are taken from that RtcPrintInfo. Returns 1,
     or -1 if the job could not start, failed or was cancelled, or if there are no such pages and it was not quiet. */
  RTCM_PRINT = 3014,

  RTCM_WASPRINTCUTOFF = 3127, /* Returns whether the last print left out what lies beyond the edge of the paper. */

  /* Returns a text for the user that names the document with which the control should have begun, if that could not be read and the text
     has not been changed since, or else an empty text. Until then a Vantile prints nothing. */
  RTCM_UNREADDOCUMENT = 3129,

  /* -- Attributes and events -- */
  RTCM_SETATTRIBUTE = 3070,   /* Sets the attribute with the RtcAttributeId wParam to lParam. */
  RTCM_GETATTRIBUTE = 3071,   /* Returns that attribute, or 0 for an unknown id. */
  RTCM_SETPOINTER = 3094,     /* Sets the attribute Pointer to the string lParam. Returns 1. */
  RTCM_EVENTARGUMENTS = 3097, /* Returns the address of the RTC_EVENT_ARGUMENTS VnParam values of the event that is being sent. */

  /* -- Dialogs; a property sheet returns 1 if it was applied -- */
  RTCM_NEWCOMPUTESHEET = 3060, /* The property sheet of a new computed field */
  RTCM_OBJECTSHEET = 3064,     /* The property sheet of the field, the selection or the picture at the caret, or else that of the control */
  RTCM_CONTROLSHEET = 3065,    /* The property sheet of the control */
  RTCM_FIND = 3123,
  RTCM_FINDNEXT = 3124,
  RTCM_FINDPREVIOUS = 3125,
  RTCM_REPLACE = 3126
};

/* ---- Functions for scripts ----

   Each is a VmFunction for an object of the kind VMO_RICHTEXT. Its comment begins with its arguments; those in brackets may be omitted.
   Lines, columns, pages and rows count from 1. A format applies to the selection, or else to what is typed next.

   While the object has no window, a function returns -1, false, an empty RTF or line, or null for other texts. Without an object, or with
   an argument that is null or of the wrong kind, it does nothing and returns null. A function that is marked "Restricted" fails with
   VM_ERROR_RESTRICTED in a host with VMH_RESTRICTED. */

/* The types of the enumerations that functions return. */
enum RtcEnumerationType { RTCT_ALIGNMENT = 0x4000, RTCT_BAND = 0x4003, RTCT_SPACING = 0x404D };

enum RtcAlignment { RTC_ALIGN_LEFT, RTC_ALIGN_CENTER, RTC_ALIGN_RIGHT, RTC_ALIGN_JUSTIFY };
enum RtcSpacing { RTC_SPACING_SINGLE, RTC_SPACING_ONEANDAHALF, RTC_SPACING_DOUBLE };
enum RtcParagraphSetting { RTC_PARAGRAPH_INDENT, RTC_PARAGRAPH_LEFTMARGIN, RTC_PARAGRAPH_RIGHTMARGIN };
enum RtcTextStyle { RTC_IS_BOLD, RTC_IS_ITALIC, RTC_IS_STRIKEOUT, RTC_IS_SUBSCRIPT, RTC_IS_SUPERSCRIPT, RTC_IS_UNDERLINE };
enum RtcLocation { RTC_FIRST, RTC_LAST, RTC_NEXT, RTC_PRIOR };
enum RtcFileType { RTC_TYPE_TEXT, RTC_TYPE_RTF };

/* -- Editing -- */

/* (text) Replaces the selection, and returns the length of the text or -1. */
int rtcReplaceText(VmCall* call, int count);

/* () These delete, copy or cut the selection, and return its length. */
int rtcClear(VmCall* call, int count);
int rtcCopy(VmCall* call, int count);
int rtcCut(VmCall* call, int count);

/* () Pastes, and returns the length of the text on the clipboard, or -1 if there is none. */
int rtcPaste(VmCall* call, int count);

/* ([selected = true], [band]) Returns the selection or the whole text as RTF. An RtcBand first directs all functions to that part. */
int rtcCopyRTF(VmCall* call, int count);

/* (rtf, [band = RTC_BODY]) Inserts RTF at the caret of an RtcBand, and returns the number of characters added or -1. Afterwards all
   functions are directed to the body. */
int rtcPasteRTF(VmCall* call, int count);

/* () Returns whether there is a step to undo. */
int rtcCanUndo(VmCall* call, int count);

/* () Undoes that step. Returns 1, or 0 if there is none. */
int rtcUndo(VmCall* call, int count);

/* -- Selecting and searching --

   The functions that select text give the control the focus, so that the user goes on with that text after a click on a button. */

/* (fromLine, fromColumn, toLine, toColumn, [band]) Selects these characters, both ends included, and returns their number or -1. If the
   last two are 0, it only moves the caret and returns 1. */
int rtcSelectText(VmCall* call, int count);

/* ([band]) Selects the whole text, and returns its length or -1. */
int rtcSelectTextAll(VmCall* call, int count);

/* () These select the line or the word at the caret, and return its length; -1 if there is no word. */
int rtcSelectTextLine(VmCall* call, int count);
int rtcSelectTextWord(VmCall* call, int count);

/* () These return the selected text and its length. */
int rtcSelectedText(VmCall* call, int count);
int rtcSelectedLength(VmCall* call, int count);

/* () These return the column, the line and the page of the caret. */
int rtcSelectedColumn(VmCall* call, int count);
int rtcSelectedLine(VmCall* call, int count);
int rtcSelectedPage(VmCall* call, int count);

/* () Returns the column of the selection's fixed end, or without a selection that of the caret. */
int rtcSelectedStart(VmCall* call, int count);

/* (ref line, ref column, [ref toLine], [ref toColumn]) Stores the place of the caret, or with four arguments the places of the characters
   at the selection's fixed end and at the caret; without a selection the last two are 0. Returns the RtcBand that has the caret. */
int rtcPosition(VmCall* call, int count);

/* (text, forward, ignoreCase, wholeWord, fromCaret) Selects the first match and returns its length, 0 if there is none, or -1. In the text,
   ? stands for a character and * for several; doubled, they stand for themselves. */
int rtcFind(VmCall* call, int count);

/* () Goes on with that search. Returns -1 if there was none. */
int rtcFindNext(VmCall* call, int count);

/* () These return the number of lines, the caret's line, and its length. */
int rtcLineCount(VmCall* call, int count);
int rtcTextLine(VmCall* call, int count);
int rtcLineLength(VmCall* call, int count);

/* -- Formats. The setters return 1, or -1 for an unknown alignment or spacing. -- */

/* () and (alignment) An RtcAlignment */
int rtcGetAlignment(VmCall* call, int count);
int rtcSetAlignment(VmCall* call, int count);

/* () and (spacing) An RtcSpacing */
int rtcGetSpacing(VmCall* call, int count);
int rtcSetSpacing(VmCall* call, int count);

/* (which) and (which, length) An RtcParagraphSetting. The indent is that of the first line, measured from the left margin. */
int rtcGetParagraphSetting(VmCall* call, int count);
int rtcSetParagraphSetting(VmCall* call, int count);

/* () and (color) A document has sixteen colors: 0xC0C0C0, and those whose channels are all either 0 or 0xFF, or all either 0 or 0x7F. Any
   other color gives the nearest of them. */
int rtcGetTextColor(VmCall* call, int count);
int rtcSetTextColor(VmCall* call, int count);

/* (style) Returns whether the text at the caret has this RtcTextStyle. */
int rtcGetText(VmCall* call, int count);

/* (bold, underline, subscript, superscript, italic, strikeout) Subscript wins over superscript. */
int rtcSetTextStyle(VmCall* call, int count);

/* -- Input fields. Their names ignore case, and are returned in lower case. -- */

/* (name) Inserts a visible and editable field. Returns 1 or -1. */
int rtcInputFieldInsert(VmCall* call, int count);

/* (name, value) Sets the value of all fields with this name, which must be shorter than 16000 bytes. Returns 1 or -1. */
int rtcInputFieldChangeData(VmCall* call, int count);

/* (name) Returns that value. */
int rtcInputFieldGetData(VmCall* call, int count);

/* () Returns the name of the field at the caret, or an empty text. */
int rtcInputFieldCurrentName(VmCall* call, int count);

/* (where, [name]) Moves the caret to the field at an RtcLocation, and returns what rtcInputFieldCurrentName then does. */
int rtcInputFieldLocate(VmCall* call, int count);

/* () Deletes the field at the caret. Returns 1 or -1. */
int rtcInputFieldDeleteCurrent(VmCall* call, int count);

/* -- Files. Without an RtcFileType, a name that ends in .txt means plain text, and any other name RTF. -- */

/* (file, clear, [type]) Inserts a file at the caret, or with `clear` replaces the document, which is empty after a failure. Returns 1 or
   -1. While the caret is on an input field, a message box says that this is impossible. Restricted. */
int rtcInsertDocument(VmCall* call, int count);

/* (file, [type]) Saves the document. Returns 1 or -1. Restricted. */
int rtcSaveDocument(VmCall* call, int count);

/* (file) Inserts a BMP file. Returns 0 or -1. Restricted. */
int rtcInsertPicture(VmCall* call, int count);

/* -- The view, pages and rows -- */

/* (lines) Scrolls down, or with a negative number up. Returns 1. */
int rtcScroll(VmCall* call, int count);

/* () These scroll by the height of the view, and beyond the document's end to another row. They return the row, or 1 without rows. */
int rtcScrollNextPage(VmCall* call, int count);
int rtcScrollPriorPage(VmCall* call, int count);

/* (vantile) Shows the rows of a Vantile in the input fields that are named after its columns. Returns 1 or -1. When these rows are changed,
   sorted, filtered or deleted later, the fields keep their texts until you call rtcScrollToRow. */
int rtcvnShareData(VmCall* call, int count);

/* () These show another row and return its number, or -1 without rows. */
int rtcScrollNextRow(VmCall* call, int count);
int rtcScrollPriorRow(VmCall* call, int count);

/* (row) Shows that row as it is now, or the last one if there are fewer. Returns 1, or -1 without rows. */
int rtcScrollToRow(VmCall* call, int count);

/* (on) Shows header and footer in place of the body, or the body again. Returns 1. */
int rtcShowHeadFoot(VmCall* call, int count);

/* (on) Opens or closes the print preview. Returns 1. */
int rtcPreview(VmCall* call, int count);

/* () Returns whether the preview is open. */
int rtcIsPreview(VmCall* call, int count);

/* () Returns the number of pages of all rows. */
int rtcPageCount(VmCall* call, int count);

/* (copies, range, collate, cancelDialog) Does what RTCM_PRINT does. The last three may be null, for all pages, true and true. */
int rtcPrint(VmCall* call, int count);

/* ---- Attributes for scripts ----

   Each attribute has two VmFunctions, such as rtc_attrWordWrapGet and rtc_attrWordWrapSet. The setter takes the value and returns 0.
   While the object has no window, the getter returns 0, false or null, and the setter stores the value for rtcCreateWindow and returns
   null; Unit cannot be stored, so its setter returns -1 then. */
#define RTC_ATTRIBUTES(X)                                                                                       \
  X(BackColor)              /* The color behind the text */                                                     \
  X(DocumentName)           /* The name of a print job; at most 255 bytes of it are returned */                 \
  X(HeaderFooter)           /* Whether there are a header and a footer; this is fixed once the window exists */ \
  X(HScrollBar)             /* Whether there is a horizontal scroll bar */                                      \
  X(InputFieldBackColor)    /* The color behind input fields; setting it sets InputFieldsVisible */             \
  X(InputFieldsVisible)     /* Whether input fields are shaded in that color */                                 \
  X(InputFieldNamesVisible) /* Whether they show their names in place of their values */                        \
  X(MarginBottom)           /* The four margins of a new text, and of every text on paper if they are set */    \
  X(MarginLeft)                                                                                                 \
  X(MarginRight)                                                                                                \
  X(MarginTop)                                                                                                  \
  X(Modified)       /* Whether the document has changed */                                                      \
  X(PictureFrame)   /* Whether pictures are shown as empty frames */                                            \
  X(Pointer)        /* The shape of the mouse pointer, such as "ARROW!", "IBEAM!" or "HYPERLINK!" */            \
  X(PopMenu)        /* Whether the right mouse button opens a menu */                                           \
  X(DisplayOnly)    /* Whether the user is kept from editing */                                                 \
  X(ReturnsVisible) /* Whether the ends of paragraphs are marked */                                             \
  X(RulerBar)       /* Whether the ruler is shown */                                                            \
  X(SpacesVisible)  /* Whether blanks are marked */                                                             \
  X(TabBar)         /* Whether the bar with tab stops and indents is shown */                                   \
  X(TabsVisible)    /* Whether tabs are marked */                                                               \
  X(ToolBar)        /* Whether the bar with the format buttons is shown */                                      \
  X(UndoDepth)      /* The number of steps that can be undone, at least 1 */                                    \
  X(Unit)           /* An RtcUnit; any other number is refused with -1 */                                       \
  X(VScrollBar)     /* Whether there is a vertical scroll bar */                                                \
  X(WordWrap)       /* Whether lines are broken at the right margin */

#define RTC_DECLARE_ATTRIBUTE(name)                 \
  int rtc_attr##name##Get(VmCall* call, int count); \
  int rtc_attr##name##Set(VmCall* call, int count);
RTC_ATTRIBUTES(RTC_DECLARE_ATTRIBUTE)
#undef RTC_DECLARE_ATTRIBUTE

/* ---- What kqvne80 exports for the control ----

   An application has no need for these. For a window without a Vantile they do nothing and return 0. Columns count from 1. A returned
   string belongs to the Vantile, and is valid until the same function is called again. */

/* The window procedure of a rich text Vantile. It loads the control's library and passes the messages on to RTC_WndProc. */
VnParam vnrte_WndProc(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam);

/* These bracket the handling of a message. The first returns nonzero if the window has lost its Vantile. `saveArea` may be null. */
int vnrte_terminate_check(VnWindow window, void* saveArea);
void vnrte_terminate_save(VnWindow window, void* saveArea);

/* These set argument `slot`, from 0 to 5, of the next notification: to a value, or to the object of a column. They return 1. */
int vnrte_set_notifyarg(VnWindow window, int slot, VnParam value);
int vnrte_set_notifyarg_vno(VnWindow window, int slot, VnEntry* firstColumn, int column);

/* Sends a VnNotice to the owner and returns its result. */
VnParam vnrte_notify(VnWindow window, int code);

/* These walk through the columns and the computed fields of the definition, and return null after the last. */
VnEntry* vnrte_first_column(VnWindow window);
VnEntry* vnrte_next_column(VnEntry* column);
VnEntry* vnrte_first_compute(VnWindow window);
VnEntry* vnrte_next_compute(VnEntry* compute);

/* These describe a column or a computed field, and return 1. */
int vnrte_column(VnWindow window, VnEntry* column, RtcEntryInfo* info);
int vnrte_compute(VnWindow window, VnEntry* compute, RtcEntryInfo* info);

/* Returns the name of the entry for a column of the table, or null if there is none. */
const char* vnrte_column_name(VnEntry* firstColumn, int column);

/* These return whether the user may edit a column. */
int vnrte_column_updateable(VnEntry* firstColumn, int column);
int vnrte_check_gobcol_update(VnEntry* column);

/* Returns whether a column of the table is computed. */
int vnrte_check_tblcol_compute(VnWindow window, int column);

/* Returns the initial value of a column, or null. */
const char* vnrte_get_initial_value(VnWindow window, int column);

/* Makes the RtcUnit `unitsPerInch` the unit of the definition. */
void vnrte_set_units(VnWindow window, int unitsPerInch);

/* Returns the formatted value of a computed field. `row` counts from 0, and a row beyond the end stands for the last. */
const char* vnrte_expr_compute(VnWindow window, VnEntry* compute, int row);

/* Returns the text of an item, or null for a blob: that of a list if the entry of the column has one, and else the item in this display
   format. `row` counts from 0. `color` receives the color that the format names, or 0. */
const char* vnrte_format_column(VnWindow window, const char* format, int column, int row, uint32_t* color);

/* Returns whether the text that one of these two functions has returned last is a number or a date, and not that of a list. */
int vnrte_returned_number(VnWindow window);

/* Converts a text by the format of its field and stores it in an item. With `notifies` it is checked like a text that is typed into a cell:
   the user is told if it is invalid, and the owner may refuse it in VNN_ITEMCHANGED. With `emptyIsNull` an empty text is null. For numbers,
   dates and times it always is. Returns nonzero if the text is refused. */
int vnrte_update_inputfield(VnWindow window, int row, int column, const char* text, VnEntry* firstColumn, int notifies, int emptyIsNull);

/* Inserts a row before `row`, or at the end for 0, and returns its number or a negative VnResult. */
int vnrte_insert_row(VnWindow window, int row);

/* Deletes a row and returns 1. */
int vnrte_delete_row(VnWindow window, int row);

/* Returns whether the Vantile retrieves rows only as they are needed. */
int vnrte_retrieve_as_required(VnWindow window);

/* Fetches more of these rows. Returns 1, or 0 if there are none. */
int vnrte_retrieve_pending(VnWindow window);

/* Fills in the Vantile's print settings, except for `quiet`. Margins are in the unit of the control's text, and 0 means that the definition
   leaves them to the document. */
void vnrte_print_info(VnWindow window, RtcPrintInfo* info);

/* Sets the orientation, the paper's source and size, `prompt` and the document name. */
void vnrte_print_info_set(VnWindow window, const RtcPrintInfo* info);

/* These set the Vantile's margins, in the unit of the control's text, and whether it is in preview. */
void vnrte_print_info_set_margins(VnWindow window, int left, int right, int top, int bottom);
void vnrte_print_preview_set(VnWindow window, int isPreview);

/* Records that the next print is a job of its own. */
void vnrte_printingmore_off(VnWindow window);

/* Releases what VNM_PRINT has prepared for a job. */
void vnrte_print_cleanup(VnWindow window);

#ifdef __cplusplus
}
#endif
#endif
