/* Inspection of a compiled definition, for design tools. This header can be included from C and C++.

   A tool opens a context, walks the regions (bands) and their objects, and asks for the record that fits each object's type:

     VnInfoContext context;
     VnInfoRegion region;
     VnInfoText text;
     vnInfoBegin(vantile, &context);
     for (int found = vnInfoRegionFirst(&context, &region); found; found = vnInfoRegionNext(&context, &region))
       for (const void* object = vnInfoGetFirstObject(&context); object; object = vnInfoGetNextObject(&context))
         if (vnInfoText(&context, object, &text)) puts(text.text);
     vnInfoEnd(&context);

   - A member is named after its keyword in the definition: `font.face` is "font.face", and `heightAutosize` is "height.autosize".
   - A string member holds the property as it was given, not evaluated, without quotes and escapes: a constant, or a constant, a tab and an
     expression. It is null if the property has no value. A yes or no is 1 or 0. Lengths are in the units of the definition.
   - The context owns all strings and arrays in the records. They are copies, and remain valid until vnInfoEnd.
   - The Vantile must exist as long as the context is used, and an object as long as its pointer is used. Contexts and records must not be
     null.

   The functions at the end need no context: they check expressions, and list functions and resources. */
#ifndef KQVNE80INFO_H
#define KQVNE80INFO_H

#include "kqvne80.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Contexts and lists ---- */

/* The caller provides this struct; its contents are private. */
typedef struct VnInfoContext {
  void* walk;
} VnInfoContext;

/* Each vnInfoBegin needs a vnInfoEnd. Several contexts may be open on one Vantile, and none of them changes it. */
void vnInfoBegin(VnVantile* vantile, VnInfoContext* context);
void vnInfoEnd(VnInfoContext* context);

/* In this and all other lists, the array is null if the count is 0. */
typedef struct VnInfoList {
  int count;
  const char* const* texts;
} VnInfoList;

typedef struct VnInfoSortKey {
  const char* text;
  char direction; /* 'a' for ascending, 'd' for descending */
} VnInfoSortKey;

typedef struct VnInfoSort {
  int count;
  const VnInfoSortKey* keys;
} VnInfoSort;

/* The type of a value that an expression yields. Booleans and bitmaps count as text. */
enum VnInfoResultType { VNIR_NONE = 0, VNIR_TEXT = 1, VNIR_NUMBER = 2, VNIR_DATETIME = 3, VNIR_TIME = 5 };

/* ---- Regions and their objects ---- */

enum VnInfoRegionKind {
  VNIK_HEADER = 1,
  VNIK_DETAIL = 2,
  VNIK_SUMMARY = 3,
  VNIK_FOOTER = 4,
  VNIK_GROUPHEADER = 5,
  VNIK_GROUPTRAILER = 6,
  VNIK_BACKGROUND = 7,
  VNIK_FOREGROUND = 8
};

typedef struct VnInfoRegion {
  int kind; /* a VnInfoRegionKind */

  /* "header[n]" has the number n - 1. Group headers and group trailers are each numbered from 1 in the order of the walk, so trailer 1
     belongs to the innermost group. Other regions have 0. */
  int number;

  int height, heightAutosize;
  const char *pointer, *color;

  /* Only a group header has these, which describe its group. */
  VnInfoList by;
  VnInfoSort sort;
  int newPage, resetPageCount;
} VnInfoRegion;

/* These walk the regions from the top down: background, headers, group headers, detail, group trailers, summary, footer and foreground.
   Background and foreground appear only if they have had objects. The result is 1, or 0 after the last region. */
int vnInfoRegionFirst(VnInfoContext* context, VnInfoRegion* region);
int vnInfoRegionNext(VnInfoContext* context, VnInfoRegion* region);

/* These walk the objects of the region that was returned last, and return null at the end. They skip the copies that the label and crosstab
   styles generate. */
const void* vnInfoGetFirstObject(VnInfoContext* context);
const void* vnInfoGetNextObject(VnInfoContext* context);

enum VnInfoObjectType {
  VNIO_BITMAP = 0,
  VNIO_COLUMN = 1,
  VNIO_COMPUTE = 2,
  VNIO_OVAL = 3,
  VNIO_LINE = 4,
  VNIO_RECT = 5,
  VNIO_ROUNDRECT = 6,
  VNIO_TEXT = 7,
  VNIO_BLOB = 8,
  VNIO_GRAPH = 9,
  VNIO_CROSSTAB = 10,
  VNIO_REPORT = 11,
  VNIO_OLE = 12,
  VNIO_BUTTON = 13,
  VNIO_GROUPBOX = 14
};

/* Returns a VnInfoObjectType, or -1 for null. */
int vnInfoGetObjectType(VnInfoContext* context, const void* object);

/* ---- The parts that the records of objects share ---- */

typedef struct VnInfoFont {
  const char *height, *width, *weight, *italic, *underline, *strikethrough, *charset, *pitch, *family, *face, *orientation, *escapement;
} VnInfoFont;

typedef struct VnInfoBackground {
  const char *mode, *color;
} VnInfoBackground;

typedef struct VnInfoPen {
  const char *style, *width, *color;
} VnInfoPen;

typedef struct VnInfoBrush {
  const char *color, *hatch;
} VnInfoBrush;

/* How the object appears in a web page. A bitmap has no `valueIsHtml`. */
typedef struct VnInfoHtml {
  const char *link, *linkTarget, *linkArgs, *valueIsHtml, *appendedHtml;
} VnInfoHtml;

/* A switch that a type of object does not have is 0. */
typedef struct VnInfoSwitches {
  int resizeable, moveable, heightAutosize, sizeToDisplay, rightToLeft, hideSnaked;
  int slideLeft, slideUpAllAbove, slideUpDirectlyAbove;
} VnInfoSwitches;

/* ---- The records of objects ---- */

typedef struct VnInfoBitmap {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border;
  const char *fileName, *invert;
  VnInfoHtml html;
  VnInfoSwitches switches;
} VnInfoBitmap;

/* A "tableblob(" statement. */
typedef struct VnInfoBlob {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border;
  const char *table, *keyClause, *oleClass, *clientName;
  const char* templateFile; /* "template" */
  const char* dbName;       /* of the column that the object displays */
  VnInfoSwitches switches;
} VnInfoBlob;

typedef struct VnInfoButton {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *color;
  const char *text, *fileName, *action, *vTextAlign, *hTextAlign;
  int defaultPicture, suppressEventProcessing;
  VnInfoFont font;
  VnInfoBackground background;
  VnInfoSwitches switches;
} VnInfoButton;

/* VnInfoColumn.editStyle has one of these bits. Its bits from 31 downwards are the switches of that style, in the order listed here. */
enum VnInfoEditStyle {
  /* case=upper, case=lower, autoselect, password, autohscroll, autovscroll, hscrollbar, vscrollbar, codetable, validatecode, displayonly,
     nilisnull, required */
  VNIE_EDIT = 0x01,

  /* sorted, allowedit, autohscroll, vscrollbar, showlist, useasborder, case=upper, case=lower, nilisnull, required */
  VNIE_DDLB = 0x02,

  /* lefttext, whether there is an "other" state, threed, scale */
  VNIE_CHECKBOX = 0x04,

  /* lefttext, threed, scale */
  VNIE_RADIOBUTTONS = 0x08,

  /* allowedit, autohscroll, vscrollbar, showlist, case=upper, case=lower, hscrollbar, hsplitscroll, nilisnull, required, useasborder,
     autoretrieve */
  VNIE_DDVN = 0x10,

  /* required, autoskip, spin, readonly, codetable, useformat */
  VNIE_EDITMASK = 0x20
};

/* A column object. The column of the table that it displays is a VnInfoColumnEntry. */
typedef struct VnInfoColumn {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border, *color;
  const char *format, *alignment, *protect;
  int id;          /* the number of the table column */
  int rowInDetail; /* from 1 */
  int tabSequence; /* ten times `id` if the column has no tab stop */
  int accelerator; /* a character, or 0 */
  int bitmapName, criteriaRequired, criteriaOverrideEdit, crosstabRepeat;

  /* See VnInfoEditStyle. The members below it are 0 or null unless they belong to the column's style. */
  uint32_t editStyle;
  const char* editName;
  const char* editFormat; /* "edit.format" or "editmask.mask" */
  const char *spinRange, *ddvnName, *ddvnDisplayColumn, *ddvnDataColumn;
  int limit, focusRectangle, spinIncrement, radioButtonColumns, ddvnPercentWidth, ddvnLines;
  int imeMode; /* of an edit, an edit mask or a drop-down Vantile */

  VnInfoFont font;
  VnInfoBackground background;
  VnInfoHtml html;
  VnInfoSwitches switches;
} VnInfoColumn;

typedef struct VnInfoCompute {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border, *color;
  const char *expression, *format, *alignment;
  int resultType; /* a VnInfoResultType; VNIR_NONE if the expression has an error */
  int crosstabRepeat;
  VnInfoFont font;
  VnInfoBackground background;
  VnInfoHtml html;
  VnInfoSwitches switches;
} VnInfoCompute;

typedef struct VnInfoCrosstab {
  const char *columns, *rows, *values;
  VnInfoList sourceNames;
  int crosstabOnly;
  int dynamic; /* "crosstab.dynamic" of the Vantile */
} VnInfoCrosstab;

/* The appearance of one kind of text in a graph. */
typedef struct VnInfoDispAttr {
  VnInfoFont font;
  const char *backColor, *textColor, *alignment, *format, *autoSize, *displayExpression;
} VnInfoDispAttr;

typedef struct VnInfoAxis {
  const char *autoScale, *displayEveryNLabels, *dropLines, *frame, *label, *majorDivisions, *majorGridLine, *majorTic;
  const char *maximumValue, *minimumValue, *maxValDateTime, *minValDateTime, *minorDivisions, *minorGridLine, *minorTic;
  const char *originLine, *primaryLine, *roundTo, *roundToUnit, *scaleType, *scaleValue, *secondaryLine, *shadeBackEdge;
  VnInfoDispAttr dispAttr, labelDispAttr;
} VnInfoAxis;

typedef struct VnInfoGraph {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border, *color;
  const char *graphType, *title, *legend, *backColor, *shadeColor, *perspective, *rotation, *elevation, *depth, *spacing, *overlapPercent;
  const char *series, *seriesSort, *category, *categorySort, *values;
  int seriesType, categoryType, valuesType; /* the VnInfoResultType of the first expression of each list */
  int range;
  VnInfoDispAttr titleDispAttr, pieDispAttr, legendDispAttr;
  VnInfoAxis seriesAxis, categoryAxis, valuesAxis;
  VnInfoSwitches switches;
} VnInfoGraph;

typedef struct VnInfoGroupBox {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border, *color;
  const char* text;
  VnInfoFont font;
  VnInfoBackground background;
  VnInfoSwitches switches;
} VnInfoGroupBox;

typedef struct VnInfoLine {
  const char *name, *visible, *tag, *pointer, *x1, *y1, *x2, *y2;
  VnInfoPen pen;
  VnInfoBackground background;
  VnInfoSwitches switches;
} VnInfoLine;

typedef struct VnInfoOle {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border;
  const char *target, *groupBy, *clientName;
  int type, activation, displayType, contentsAllowed, linkUpdateOptions, range, binaryIndex;
  VnInfoSwitches switches;
} VnInfoOle;

typedef struct VnInfoReport {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border;
  const char *dataObject, *criteria;
  VnInfoList nestArguments;
  int newPage, trailFooter;
  VnInfoSwitches switches;
} VnInfoReport;

/* An ellipse, a rectangle or a round rectangle. */
typedef struct VnInfoShape {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height;
  const char *ellipseWidth, *ellipseHeight; /* only of a round rectangle */
  VnInfoPen pen;
  VnInfoBrush brush;
  VnInfoBackground background;
  VnInfoSwitches switches;
} VnInfoShape;

typedef struct VnInfoText {
  const char *name, *visible, *tag, *pointer, *x, *y, *width, *height, *border, *color;
  const char *text, *alignment;
  VnInfoFont font;
  VnInfoBackground background;
  VnInfoHtml html;
  VnInfoSwitches switches;
} VnInfoText;

/* These fill the record and return 1. If the object is null or of another type, they clear the record and return 0. */
int vnInfoBitmap(VnInfoContext* context, const void* object, VnInfoBitmap* record);
int vnInfoBlob(VnInfoContext* context, const void* object, VnInfoBlob* record);
int vnInfoButton(VnInfoContext* context, const void* object, VnInfoButton* record);
int vnInfoColumn(VnInfoContext* context, const void* object, VnInfoColumn* record);
int vnInfoCompute(VnInfoContext* context, const void* object, VnInfoCompute* record);
int vnInfoCrosstab(VnInfoContext* context, const void* object, VnInfoCrosstab* record);
int vnInfoGraph(VnInfoContext* context, const void* object, VnInfoGraph* record);
int vnInfoGroupBox(VnInfoContext* context, const void* object, VnInfoGroupBox* record);
int vnInfoLine(VnInfoContext* context, const void* object, VnInfoLine* record);
int vnInfoOle(VnInfoContext* context, const void* object, VnInfoOle* record);
int vnInfoOval(VnInfoContext* context, const void* object, VnInfoShape* record);
int vnInfoRect(VnInfoContext* context, const void* object, VnInfoShape* record);
int vnInfoReport(VnInfoContext* context, const void* object, VnInfoReport* record);
int vnInfoRoundRect(VnInfoContext* context, const void* object, VnInfoShape* record);
int vnInfoText(VnInfoContext* context, const void* object, VnInfoText* record);

/* ---- The table ---- */

typedef struct VnInfoColumnEntry {
  const char *name, *dbName, *validation, *validationMsg, *values, *compute, *initial;
  int number; /* from 1 */
  int type;   /* a VnType */
  int length; /* the declared length of a text, or else the size of a value in bytes */
  int scale;  /* the places of a decimal */
  int key, update, criteriaDialog, identity, updateWhereClause;
} VnInfoColumnEntry;

/* These walk the columns of the table. The result is 1, or 0 at the end or at the first blob column. */
int vnInfoGetFirstColumn(VnInfoContext* context, VnInfoColumnEntry* column);
int vnInfoGetNextColumn(VnInfoContext* context, VnInfoColumnEntry* column);

enum VnInfoDirection { VNID_IN = 1, VNID_OUT = 2, VNID_INOUT = 3 };

typedef struct VnInfoMethodArgument {
  const char* name;

  /* The value comes from the column or computed field named `source`, or from `expression`. An unused argument has neither. */
  const char *source, *expression;

  /* These are 0 unless the source is a column. `direction` is a VnInfoDirection, and `original` asks for the value as retrieved. */
  int column, direction, original;
} VnInfoMethodArgument;

/* The stored procedure that inserts, deletes or updates a row. The name is null if the table has no such method. */
typedef struct VnInfoMethod {
  const char* name;
  int count;
  const VnInfoMethodArgument* arguments;
} VnInfoMethod;

enum VnInfoSource { VNIS_NONE = 1, VNIS_SELECT = 2, VNIS_PROCEDURE = 3, VNIS_UNBOUND = 4 };

typedef struct VnInfoTable {
  int columnCount;
  int source;      /* a VnInfoSource */
  const char* sql; /* "retrieve" or "procedure" */
  const char *language, *filter;
  VnSynArgList arguments;
  VnInfoSort sort;

  /* The whole "data(" statement. It is null once a window has taken these rows. */
  const char* data;

  VnInfoList crosstabData;
  int retrieveAsNeeded;
  int dataInMemory; /* "data.storage" is not "disk" */

  const char* update; /* the database table that receives changes */
  int updatable;      /* there is such a table, and a key column */
  int updateWhere, updateKeyInPlace;
  VnInfoMethod insertMethod, deleteMethod, updateMethod;
} VnInfoTable;

/* Fills the record and restarts the walk of the columns. Returns 1, or 0 with a cleared record if the definition has no table. */
int vnInfoTable(VnInfoContext* context, VnInfoTable* record);

/* Returns an address that identifies the Vantile's table and must not be read, or null if there is no table. */
const void* vnInfoTableExtract(VnVantile* vantile);

/* ---- The Vantile as a whole ---- */

typedef struct VnInfoPrint {
  char documentName[32]; /* cut to fit */
  int orientation, marginLeft, marginRight, marginTop, marginBottom, columns, columnsWidth, paperSize, paperSource;
  int prompt, buttons, previewButtons;
} VnInfoPrint;

enum VnInfoLabelShape { VNIL_OVAL = 3, VNIL_RECTANGLE = 5, VNIL_ROUNDRECTANGLE = 6 };

/* Outside the label style only the name and the size of the ellipse are filled in. */
typedef struct VnInfoLabel {
  const char* name;
  int ellipseHeight, ellipseWidth;
  int width, height, rows, rowsSpacing, columns, columnsSpacing, topDown, sheet;
  int shape; /* a VnInfoLabelShape */
} VnInfoLabel;

typedef struct VnInfoHtmlTable {
  const char *generateCss, *noWrap, *border, *cellSpacing, *cellPadding, *styleSheet, *width;
} VnInfoHtmlTable;

typedef struct VnInfoHtmlGen {
  const char *generateJavaScript, *clientEvents, *clientValidation, *clientComputedFields, *clientFormatting, *clientScriptable;
  const char *firstOnPage, *pageSize, *selfLink, *selfLinkArgs, *objectName, *browser, *htmlVersion, *resourceBase;
  const char *commonJsFile, *dateJsFile, *numberJsFile, *stringJsFile, *userJsFile, *netscapeLayers, *tabIndexBase;
} VnInfoHtmlGen;

/* A field in a rich text document. A computed field has `expression`, and a column has `id` and `tabSequence`. */
typedef struct VnInfoField {
  const char *name, *visible, *width, *alignment, *format, *expression;
  int id, tabSequence, lineRemove, multiLine, widthAutosize;
} VnInfoField;

/* The fields are not in the order of the document. */
typedef struct VnInfoFieldList {
  int count;
  const VnInfoField* fields;
} VnInfoFieldList;

/* This is filled in only for the rich text style. */
typedef struct VnInfoRichText {
  const char *detailText, *headerText, *footerText, *initialFile;
  VnInfoFieldList computes, columns;
  int unitsPerInch, backColor, inputFieldBackColor;
  int headerFooter, wordWrap, popMenu, pictureFrame, inputFieldNamesVisible, inputFieldsVisible;
  int tabsVisible, spacesVisible, returnsVisible, tabBar, rulerBar, toolBar, displayOnly;
} VnInfoRichText;

typedef struct VnInfoVantile {
  int units, processing, timerInterval, color;
  int rowsPerDetail; /* always 1 in the label style */
  int gridLines, gridColumnMove, rowResize, selectedMouse, htmlVn;
  const char *pointer, *oleClientClass, *oleClientName;
  VnInfoPrint print;
  VnInfoLabel label;
  VnInfoHtmlTable htmlTable;
  VnInfoHtmlGen htmlGen;
  VnInfoRichText richText;
} VnInfoVantile;

void vnInfoVantile(VnInfoContext* context, VnInfoVantile* record);

/* Returns the names of the "sparse(" statement, separated by tabs, or null. */
const char* vnInfoSparse(VnInfoContext* context);

/* Returns the presentation style, "processing"; 0 if `vantile` is null. */
int vnInfoProcessType(VnVantile* vantile);

/* Returns the width in pixels up to the right edge of the rightmost object and its border, visible or not. With two or more newspaper
   columns it is their total width instead. */
int vnInfoGetVNWidth(VnWindow window);

/* Names the saved report from which the Vantile loads its nested definitions, as if vnLoadFile had loaded it from there. The call has no
   effect if a file has been named before, or if the Vantile was loaded together with nested definitions. */
void vnInfoSetHVRFileName(VnVantile* vantile, const char* file, VnParam);

/* ---- Checking expressions ---- */

typedef struct VnInfoCheckColumn {
  const char* name; /* may be null; every column can be referred to by its number, as in "#1" */
  int type;         /* a VnType */
  int length;       /* of a text column */
  int referenced;   /* a successful check sets this to 1 if the expression reads the column */
} VnInfoCheckColumn;

typedef struct VnInfoCheckField {
  const char* name;
  int resultType; /* a VnInfoResultType */
} VnInfoCheckField;

/* An expression, and the names that it may use. Clear the struct and fill in what you have. */
typedef struct VnInfoCheck {
  const char* text;
  void* host; /* as for vnCompile */
  int columnCount;
  VnInfoCheckColumn* columns;
  int computeCount;
  const VnInfoCheckField* computes;
  VnSynArgList arguments;
  int groupCount;

  /* A successful check sets the VnInfoResultType (a list counts as text), and an estimate of the characters needed to display the value. */
  int resultType, maxLength;

  /* Why the check has failed; empty after a success. */
  char message[256];
} VnInfoCheck;

/* Lists the values of the definition that are ignored, because an expression in them does not compile, or a constant is no number. Each is
   a line such as `compute total: expression="sum(totl)": Expecting NUMBER expression. Unknown name: totl`. After vnSetLibrary, the lists of
   columns and the pictures that are in none of the libraries are there too, and what nested reports ignore. Returns null if there are none;
   free the result with vnInfoFreeList. */
VnInfoList* vnInfoIgnoredValues(VnVantile* vantile);

/* Copies to `name`, a buffer of VN_ERROR_SIZE bytes, the first word of the expression that names no column, computed field or retrieval
   argument of the Vantile in the window. The text is empty if there is no such word. */
void vnInfoUnknownName(VnWindow window, const char* expression, char* name);

/* Copies to `mistake`, a buffer of VN_ERROR_SIZE bytes, what is wrong at the place that vnCompile names, as in "x needs quotes". The text
   is empty if the definition is valid or the place has to speak for itself. */
void vnInfoSyntaxMistake(const char* definition, char* mistake);

/* These return 1 if the text is valid, otherwise 0. A computed field may have any type. A filter must be true or false, and cannot contain
   an aggregate function. */
int vnInfoVerifyCompute(VnInfoCheck* check);
int vnInfoVerifyFilter(VnInfoCheck* check);

/* Checks a list of expressions separated by commas, and returns the text of each, or null. Free the result with vnInfoFreeList. */
VnInfoList* vnInfoVerifyStmt(VnInfoCheck* check);

/* A compiled list of expressions. Both arrays have `count` elements. */
typedef struct VnInfoStmt {
  int count;
  const char* const* texts;
  const int* resultTypes; /* VnInfoResultType */
} VnInfoStmt;

/* Like vnInfoVerifyStmt, but also gives the type of each expression. Free the result with vnInfoFreeStmt. */
VnInfoStmt* vnInfoParseStmt(VnInfoCheck* check);

/* These accept null. Lists inside records belong to their context and must not be freed. */
void vnInfoFreeList(VnInfoList* list);
void vnInfoFreeStmt(VnInfoStmt* statement);

/* ---- Functions and resources ---- */

/* The rows that an aggregate function covers. A number from 1 stands for the group of that level. */
enum VnInfoRange { VNIF_ALL = 0, VNIF_PAGE = -2, VNIF_CROSSTAB = -3 };

/* Lists the built-in functions as templates for a user to fill in, such as "left( s, n )" and "sum( #x for all )". They are added to
   `listBox` with the given VnInfoRange. If `listBox` is 0, `*list` receives them with "%s" in place of the range; free it with
   vnInfoFreeList. `*count` receives their number. Both pointers may be null. */
void vnInfoFunctions(VnParam, VnWindow listBox, int range, int16_t* count, VnInfoList** list);

/* Lists what an application must ship with the definition in a library entry: picture files, nested and drop-down definitions ("name.vno"),
   and functions of the host ("name.fun") that computed fields, groups, validation rules, the filter or the sort order call. A name appears
   once for each use. Returns null if the entry cannot be loaded; free the result with vnInfoFreeList. */
VnInfoList* vnInfoResourceNames(VnParam, VnParam, const char* library, const char* entry);

#ifdef __cplusplus
}
#endif
#endif
