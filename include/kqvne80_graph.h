/* The graphs of the Vantile engine. A graph shows the items of one or more series over a list of categories, as columns, bars, lines,
   areas, slices of a pie or points. kqvne80.h includes this header.

     BgrGraph* graph = BGR_CreateGraph(0, 0, window, 600, 400);
     const int north = BGR_CreateSeries(graph, "North", 0);
     BGR_InsertItem(graph, north, 0, 30, "January");
     BGR_ShowGraph(graph, dc, 0, 0, 600, 400);
     BGR_DestroyGraph(graph);

   Unless a function says otherwise:
   - Series, categories and items count from 1. Item i of each series belongs to category i. To insert at position 0 is to append.
   - A function that changes something returns a BgrResult. The change appears the next time the graph is shown.
   - If the graph is null or destroyed, or if there is no such axis, text, series or item, or if a pointer is null, the result is
     BGR_FAILED. Functions that return a pointer, a double or a color then return null or 0.
   - A returned text, also one in a record, is valid until the next call.
   - A `dc` is a platform::Dc, and a `host` is a VmHost or null. A parameter without a name is ignored; pass 0. */

#ifndef KQVNE80_GRAPH_H
#define KQVNE80_GRAPH_H

#include "kqvm80.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The results that most functions share. */
enum BgrResult {
  BGR_DONE = 0,
  BGR_UNCHANGED = 1, /* The type, color or pattern was the same already, or the setting does not apply. Other setters return BGR_DONE. */
  BGR_CLAMPED = 1,   /* The value was out of range, and the nearest limit was stored. */
  BGR_FAILED = -1,
  BGR_NO_SERIES = -2, /* Only from the functions that say so. */
  BGR_BAD_VALUE = -2  /* The value is null or of a type that no graph can show, or there is no such marker. */
};

/* "Solid" bars and columns look like blocks but stand in a flat graph; a 3-D graph is seen in perspective. */
enum BgrGraphType {
  BGR_AREA,
  BGR_BAR,
  BGR_BAR_3D,
  BGR_BAR_SOLID,
  BGR_BAR_STACKED,
  BGR_BAR_STACKED_SOLID,
  BGR_COLUMN,
  BGR_COLUMN_3D,
  BGR_COLUMN_SOLID,
  BGR_COLUMN_STACKED,
  BGR_COLUMN_STACKED_SOLID,
  BGR_LINE,
  BGR_PIE,
  BGR_SCATTER,
  BGR_PIE_3D,
  BGR_AREA_3D,
  BGR_LINE_3D,
  BGR_GRAPH_TYPE_COUNT
};

/* Only 3-D graphs show the series axis, which leads into the depth. */
enum BgrAxisCode { BGR_SERIES_AXIS, BGR_CATEGORY_AXIS, BGR_VALUE_AXIS, BGR_AXIS_COUNT };

/* The types of the values along an axis. When a type is set, BGR_DATA_DEFAULT stands for the one that the axis has in a new graph. */
enum BgrDataType { BGR_DATA_DEFAULT, BGR_DATA_TEXT, BGR_DATA_NUMBER, BGR_DATA_DATETIME, BGR_DATA_DATE, BGR_DATA_TIME };

/* The texts of a graph, each of which has its own font, display format and expression. */
enum BgrTextObject {
  BGR_TEXT_GRAPH, /* Another name for the legend's settings. */
  BGR_TEXT_TITLE,
  BGR_TEXT_SERIES_TITLE,
  BGR_TEXT_CATEGORY_TITLE,
  BGR_TEXT_VALUE_TITLE,
  BGR_TEXT_SERIES_LABELS,
  BGR_TEXT_CATEGORY_LABELS,
  BGR_TEXT_VALUE_LABELS,
  BGR_TEXT_LEGEND,
  BGR_TEXT_PIE_LABELS,
  BGR_TEXT_OBJECT_COUNT
};

enum BgrAlignment { BGR_ALIGN_LEFT, BGR_ALIGN_CENTER, BGR_ALIGN_RIGHT };
enum BgrLegendPosition { BGR_LEGEND_NONE, BGR_LEGEND_LEFT, BGR_LEGEND_RIGHT, BGR_LEGEND_TOP, BGR_LEGEND_BOTTOM };
enum BgrSortOrder { BGR_UNSORTED, BGR_ASCENDING, BGR_DESCENDING };
enum BgrScaleType { BGR_SCALE_LINEAR, BGR_SCALE_LOG10, BGR_SCALE_LOGE };
enum BgrTickStyle { BGR_TICK_NONE, BGR_TICK_INSIDE, BGR_TICK_OUTSIDE, BGR_TICK_STRADDLE };
enum BgrValueType { BGR_VALUE_ACTUAL, BGR_VALUE_CUMULATIVE, BGR_VALUE_PERCENTAGE, BGR_VALUE_CUMULATIVE_PERCENTAGE };

/* A line type is one of these styles, plus 256 times the width of the line in pixels. */
enum BgrLineStyle { BGR_LINE_SOLID, BGR_LINE_DASH, BGR_LINE_DOT, BGR_LINE_DASHDOT, BGR_LINE_DASHDOTDOT, BGR_LINE_NONE };

/* The symbols that mark the items of lines and scatter graphs. */
enum BgrMarker {
  BGR_MARKER_NONE,
  BGR_MARKER_HOLLOW_BOX,
  BGR_MARKER_X,
  BGR_MARKER_STAR,
  BGR_MARKER_HOLLOW_UP_ARROW,
  BGR_MARKER_HOLLOW_DOWN_ARROW,
  BGR_MARKER_HOLLOW_CIRCLE,
  BGR_MARKER_HOLLOW_DIAMOND,
  BGR_MARKER_SOLID_BOX,
  BGR_MARKER_SOLID_DOWN_ARROW,
  BGR_MARKER_SOLID_UP_ARROW,
  BGR_MARKER_SOLID_DIAMOND,
  BGR_MARKER_SOLID_CIRCLE,
  BGR_MARKER_PLUS
};

/* Two special values of markers and line types: an item looks like its series, and there is no such item or no line. */
enum { BGR_AS_SERIES = 88, BGR_NOTHING = 99 };

/* The units of the value to which the bounds of an axis are rounded. BGR_UNIT_DEFAULT suits every axis. */
enum BgrRoundToUnit {
  BGR_UNIT_DEFAULT,
  BGR_UNIT_YEARS,
  BGR_UNIT_MONTHS,
  BGR_UNIT_DAYS,
  BGR_UNIT_HOURS,
  BGR_UNIT_MINUTES,
  BGR_UNIT_SECONDS,
  BGR_UNIT_MICROSECONDS,
  BGR_UNIT_NUMBERS,
  BGR_UNIT_TEXTS
};

/* What a reset removes. */
enum BgrResetMode {
  BGR_RESET_ALL,        /* The series and the categories. */
  BGR_RESET_SERIES,     /* The series with their items. */
  BGR_RESET_CATEGORIES, /* The categories and all items. */
  BGR_RESET_ITEMS
};

/* What lies at a point of a graph. */
enum BgrObjectType {
  BGR_OBJECT_GRAPH,
  BGR_OBJECT_SERIES,
  BGR_OBJECT_ITEM,
  BGR_OBJECT_CATEGORY,
  BGR_OBJECT_TITLE,
  BGR_OBJECT_SERIES_TITLE,
  BGR_OBJECT_CATEGORY_TITLE,
  BGR_OBJECT_VALUE_TITLE,
  BGR_OBJECT_LEGEND,
  BGR_OBJECT_SERIES_AXIS,
  BGR_OBJECT_CATEGORY_AXIS,
  BGR_OBJECT_VALUE_AXIS,
  BGR_OBJECT_TEXT_FORMAT = 50,
  BGR_OBJECT_OWNER,
  BGR_OBJECT_NONE,
  BGR_OBJECT_INVALID
};

/* The handle of a graph. It is an id and not an address, so it is safe to use after the graph has been destroyed. */
typedef struct BgrGraph BgrGraph;

/* ---- Records ---- */

/* A color is 0x00BBGGRR. With this bit, a background is not painted. Other high bits select system colors, as in a definition. */
enum { BGR_TRANSPARENT = 0x20000000 };

enum BgrPattern {
  BGR_PATTERN_SOLID,
  BGR_PATTERN_HORIZONTAL,
  BGR_PATTERN_VERTICAL,
  BGR_PATTERN_FDIAGONAL,
  BGR_PATTERN_BDIAGONAL,
  BGR_PATTERN_CROSS,
  BGR_PATTERN_DIAGCROSS
};

typedef struct BgrPoint {
  int x;
  int y;
} BgrPoint;

enum { BGR_FACE_SIZE = 32 };

typedef struct BgrFont {
  int height; /* In pixels. A positive value is the height of a line, and a negative one that of the characters. */
  int width;
  int escapement; /* The counterclockwise rotation in tenths of a degree */
  int orientation;
  int weight; /* 400 is normal and 700 is bold. */
  uint8_t italic;
  uint8_t underline;
  uint8_t strikeOut;
  uint8_t charSet;
  uint8_t outPrecision;
  uint8_t clipPrecision;
  uint8_t quality;
  uint8_t pitchAndFamily;
  char faceName[BGR_FACE_SIZE];
} BgrFont;

/* The settings of one BgrTextObject. */
typedef struct BgrDisplayAttributes {
  uint32_t textColor;
  uint32_t backColor;
  int pattern;
  int autoSize;  /* Unless this is 0, the height of the font follows the size of the graph, and reads as 0. */
  int alignment; /* A BgrAlignment */
  BgrFont font;

  /* The display format, and the expression whose value is shown. Null leaves either as it is; an empty expression is the default one. */
  const char* format;
  const char* expression;
} BgrDisplayAttributes;

/* All settings of an axis. The functions for the single settings explain them. The bounds count only while `autoScale` is 0. */
typedef struct BgrAxisValues {
  const char* title;
  int autoScale;
  double minimum;
  double maximum;
  double roundTo;
  int majorDivisions;
  int minorDivisions;
  int valueType;
  int scaleType;
  int frame;
  int primaryLine;
  int secondaryLine;
  int majorGridLine;
  int minorGridLine;
  int dropLines;
  int originLine;
  int majorTic;
  int minorTic;
  int shadeBackEdge;
  BgrDisplayAttributes labelAttributes;
  BgrDisplayAttributes titleAttributes;
  int dataType; /* BGR_DATA_DEFAULT keeps the type. */
  int roundToUnit;
  int labelEveryN;
  VnDateTime earliest;
  VnDateTime latest;
} BgrAxisValues;

/* All settings of a graph, for BGR_ReCreateGraph. */
typedef struct BgrGraphDefinition {
  int useDefaults; /* Unless this is 0, only the window, the size, `color` and `backColor` are read. */
  intptr_t window;
  int type;
  int width;
  int height;
  const char* title;
  uint32_t color;
  uint32_t shadeColor;
  uint32_t backColor;
  int border;
  int overlap;
  int gap;
  int elevation;
  int rotation;
  int perspective;
  int depth;
  BgrAxisValues axes[BGR_AXIS_COUNT];
  BgrDisplayAttributes titleAttributes;
  int legend;
  BgrDisplayAttributes legendAttributes;
  int seriesSort;
  int categorySort;
  BgrDisplayAttributes pieAttributes;
} BgrGraphDefinition;

/* Each row of the source has three fields: the name of a series, a category and a value. Texts are read as by VNM_IMPORT. */
typedef struct BgrImport {
  const char* source; /* The text or the name of the file */
  int kind;           /* A VnImportKind */
  int firstRow;
  int lastRow;     /* 0 or less means 32767. */
  int firstColumn; /* The field that holds the name of the series; 0 or less means 1. */
} BgrImport;

/* ---- Creating and showing graphs ---- */

/* Creates a column graph without data. `window` is the window that shows it, which owns its dialogs, or 0. */
BgrGraph* BGR_CreateGraph(void* host, intptr_t, intptr_t window, int width, int height);

/* Creates a graph without data from a record. */
BgrGraph* BGR_ReCreateGraph(void* host, intptr_t, const BgrGraphDefinition* definition);

/* These copy a graph with its data. The second gives the copy another host, unless `host` is null. */
BgrGraph* BGR_CopyGraph(BgrGraph* graph);
BgrGraph* BGR_CopyGraphAcrossStorage(BgrGraph* graph, void* host, intptr_t);

/* Returns the result of the last call of one of the four functions above. */
BgrGraph* BGR_GetLastGraph(void);

/* Fails for the graph of a Vantile, which belongs to that Vantile. */
int BGR_DestroyGraph(BgrGraph* graph);

/* Gives the graph this size and shows it there. The picture is cached in a bitmap, so showing it again is fast. */
int BGR_ShowGraph(BgrGraph* graph, void* dc, int x, int y, int width, int height);

/* Does the same without a bitmap, as paper and metafiles need. */
int BGR_ShowGraphDirect(BgrGraph* graph, void*, void* dc, int x, int y, int width, int height);

/* Lays the graph out and paints its cached bitmap, so that it can be asked about points and automatic bounds. `dc` may be null. */
int BGR_UpdateGraph(BgrGraph* graph, void* dc);

/* Puts the picture of the graph on the clipboard. */
int BGR_Clipboard(BgrGraph* graph);

/* Finds what the last picture for a screen has at a point, which is relative to the graph's corner. Stores its BgrObjectType, its series
   and its item; each is 0 if there is none. On a line that belongs to no item, and on the walls of a 3-D graph, the item is -1. */
int BGR_GetClickedObject(BgrGraph* graph, const BgrPoint* point, int* type, int* series, int* item);

/* Stores the BgrObjectType of the part at a point that an editor of graphs would select. It leaves `type` alone if there is none. */
int BGR_GetPainterObject(BgrGraph* graph, const BgrPoint* point, int* type);

/* Inverts the area of a title, the legend or the labels of an axis in a window where the graph's corner is at (x, y). A second call
   restores the area. `type` is a BgrObjectType. */
int BGR_InvertPainterObject(BgrGraph* graph, intptr_t window, int x, int y, int type);

/* Returns the name of a BgrObjectType, such as "Value Axis". */
const char* BGR_GetClickedObjectTypeName(int type);

/* A graph has no memory pool that could be listed, and one way to compute. So the first only checks that `object` is a graph or a
   series, and the second has no effect. */
int BGR_DumpStorage(void* object, intptr_t);
int BGR_ForceNoCoprocessor(int);

/* ---- Settings of the whole graph ---- */

/* The BgrGraphType. Changing it resets the view, the place of the legend, the data types of the axes, and all lines and markers. */
int BGR_GetGraphType(BgrGraph* graph);
int BGR_SetGraphType(BgrGraph* graph, int type);

/* Three flags that follow from the type. Only a 3-D type can have the first; the second draws bars and columns as blocks. */
int BGR_Get3D(BgrGraph* graph);
int BGR_Set3D(BgrGraph* graph, int flag);
int BGR_Get3DObjects(BgrGraph* graph);
int BGR_Set3DObjects(BgrGraph* graph, int flag);
int BGR_GetStacked(BgrGraph* graph);
int BGR_SetStacked(BgrGraph* graph, int flag);

/* Whether a line surrounds the graph. */
int BGR_GetBorder(BgrGraph* graph);
int BGR_SetBorder(BgrGraph* graph, int flag);

/* The BgrLegendPosition. */
int BGR_GetLegend(BgrGraph* graph);
int BGR_SetLegend(BgrGraph* graph, int position);

/* How far the bars of a category overlap, from 0 to 100 percent of their width. It can be set only for BGR_BAR and BGR_COLUMN. */
int BGR_GetOverlap(BgrGraph* graph);
int BGR_SetOverlap(BgrGraph* graph, int percent);

/* The space between categories, from 0 to 999 percent of the width of a bar. */
int BGR_GetGap(BgrGraph* graph);
int BGR_SetGap(BgrGraph* graph, int percent);

/* The view of a 3-D graph: its depth from 10 to 500 percent of its width, two angles from -90 to 90, and a perspective from 1 to 100. */
int BGR_GetDepth(BgrGraph* graph);
int BGR_SetDepth(BgrGraph* graph, int percent);
int BGR_GetElevation(BgrGraph* graph);
int BGR_SetElevation(BgrGraph* graph, int degrees);
int BGR_GetRotation(BgrGraph* graph);
int BGR_SetRotation(BgrGraph* graph, int degrees);
int BGR_GetPerspective(BgrGraph* graph);
int BGR_SetPerspective(BgrGraph* graph, int perspective);

/* A flag that is stored for the application and has no effect. */
int BGR_GetXisString(BgrGraph* graph);
int BGR_SetXisString(BgrGraph* graph, int flag);

/* The BgrDataType of each axis. Setting one removes the data along that axis, and fails until BGR_SetAllowDataTypeChange allows it. */
int BGR_SetAllowDataTypeChange(BgrGraph* graph, int flag);
int BGR_GetSeriesDataType(BgrGraph* graph, int* type);
int BGR_SetSeriesDataType(BgrGraph* graph, int type);
int BGR_GetCategoryDataType(BgrGraph* graph, int* type);
int BGR_SetCategoryDataType(BgrGraph* graph, int type);
int BGR_GetValueDataType(BgrGraph* graph, int* type);
int BGR_SetValueDataType(BgrGraph* graph, int type);

/* Prepares an axis for values of a BgrDataType, which removes its values of other types. Returns 1, or 0 if it cannot show the type. */
int BGR_ValidItemDataType(BgrGraph* graph, int axis, int type);

/* The BgrSortOrder of the series and that of the categories. Both are ascending in a new graph. */
int BGR_GetSeriesSort(BgrGraph* graph, int* order);
int BGR_SetSeriesSort(BgrGraph* graph, int order);
int BGR_GetCategorySort(BgrGraph* graph, int* order);
int BGR_SetCategorySort(BgrGraph* graph, int order);

/* The title, which is "(None)" in a new graph. An empty or null title takes up no space. */
const char* BGR_GetTitle(BgrGraph* graph);
int BGR_SetTitle(BgrGraph* graph, const char* title);

/* The height of the font of a BgrTextObject. Painting replaces it while the size is automatic. */
int BGR_GetFontHeight(BgrGraph* graph, int textObject);
int BGR_SetFontHeight(BgrGraph* graph, int textObject, int height);

/* All settings of a BgrTextObject. */
int BGR_GetDisplayAttributes(BgrGraph* graph, int textObject, BgrDisplayAttributes* attributes);
int BGR_SetDisplayAttributes(BgrGraph* graph, int textObject, const BgrDisplayAttributes* attributes);

/* ---- Colors. `object` is a graph, or a series from BGR_GetSeriesBySequence. ---- */

/* The color of a graph draws its border and axes. The two setters are the same. */
uint32_t BGR_GetColor(void* object);
int BGR_SetColor(void* object, uint32_t color);
int BGR_SetAllColors(void* object, uint32_t color);

/* The background. The two setters are the same. */
uint32_t BGR_GetBkColor(void* object);
int BGR_SetBkColor(void* object, uint32_t color);
int BGR_SetAllBkColors(void* object, uint32_t color);

/* The color of shaded walls and sides. */
uint32_t BGR_GetShadeColor(void* object);
int BGR_SetShadeColor(void* object, uint32_t color);

/* The BgrPattern. */
int BGR_GetFill(void* object);
int BGR_SetFill(void* object, int pattern);

/* ---- Axes. `axis` is a BgrAxisCode. ---- */

/* The title of the axis. */
const char* BGR_GetAxisLabel(BgrGraph* graph, int axis);
int BGR_SetAxisLabel(BgrGraph* graph, int axis, const char* title);

/* While this flag is set, painting computes the bounds from the data. */
int BGR_GetAxisAutoScale(BgrGraph* graph, int axis);
int BGR_SetAxisAutoScale(BgrGraph* graph, int axis, int flag);

/* The bounds of an axis of numbers. Setting them returns BGR_UNCHANGED for other axes, and fails unless the minimum stays the lower. */
double BGR_GetAxisMinVal(BgrGraph* graph, int axis);
double BGR_GetAxisMaxVal(BgrGraph* graph, int axis);
int BGR_SetAxisMinVal(BgrGraph* graph, int axis, const double* minimum);
int BGR_SetAxisMaxVal(BgrGraph* graph, int axis, const double* maximum);
int BGR_SetAxisMinMaxVal(BgrGraph* graph, int axis, const double* minimum, const double* maximum);

/* The bounds of an axis of dates or times. Reading one fails if it was never set. */
int BGR_GetAxisMinValDateTime(BgrGraph* graph, int axis, VnDateTime* minimum);
int BGR_GetAxisMaxValDateTime(BgrGraph* graph, int axis, VnDateTime* maximum);

/* Returns -2 for an invalid value, and -3 for one that is not before the maximum. */
int BGR_SetAxisMinValDateTime(BgrGraph* graph, int axis, const VnDateTime* minimum);

/* Returns -1 if there is no minimum yet, -3 for an invalid value, and -4 for one that is not after the minimum. */
int BGR_SetAxisMaxValDateTime(BgrGraph* graph, int axis, const VnDateTime* maximum);

/* These return -1 for an invalid minimum, -2 for an invalid maximum, and -3 for the wrong order. The texts are of the axis's type. */
int BGR_SetAxisMinMaxValDateTime(BgrGraph* graph, int axis, const VnDateTime* minimum, const VnDateTime* maximum);
int BGR_SetAxisMinMaxValString(BgrGraph* graph, int axis, const char* minimum, const char* maximum);

/* These write a bound into a buffer of `size` bytes and return the buffer. For an axis of texts they empty it and return null. */
char* BGR_GetAxisMinValString(BgrGraph* graph, int axis, char* buffer, int size);
char* BGR_GetAxisMaxValString(BgrGraph* graph, int axis, char* buffer, int size);

/* Automatic bounds are multiples of this many units, unless it is 0. The BgrRoundToUnit must suit the axis's data type. */
double BGR_GetAxisRoundTo(BgrGraph* graph, int axis);
int BGR_SetAxisRoundTo(BgrGraph* graph, int axis, double count);
int BGR_GetAxisRoundToUnit(BgrGraph* graph, int axis, int* unit);
int BGR_SetAxisRoundToUnit(BgrGraph* graph, int axis, int unit);

/* The BgrScaleType. */
int BGR_GetAxisScaleType(BgrGraph* graph, int axis);
int BGR_SetAxisScaleType(BgrGraph* graph, int axis, int type);

/* A BgrValueType, which is stored for the application and has no effect. */
int BGR_GetAxisValueType(BgrGraph* graph, int axis);
int BGR_SetAxisValueType(BgrGraph* graph, int axis, int type);

/* The number of major divisions, where 0 is automatic, and the number of minor divisions in each of them. */
int BGR_GetAxisMajorDivs(BgrGraph* graph, int axis);
int BGR_SetAxisMajorDivs(BgrGraph* graph, int axis, int count);
int BGR_GetAxisMinorDivs(BgrGraph* graph, int axis);
int BGR_SetAxisMinorDivs(BgrGraph* graph, int axis, int count);

/* The BgrTickStyle of the major and of the minor divisions. */
int BGR_GetAxisMajorTic(BgrGraph* graph, int axis);
int BGR_SetAxisMajorTic(BgrGraph* graph, int axis, int style);
int BGR_GetAxisMinorTic(BgrGraph* graph, int axis);
int BGR_SetAxisMinorTic(BgrGraph* graph, int axis, int style);

/* Above 1, only every n-th label is drawn. */
int BGR_GetAxisLabelEveryN(BgrGraph* graph, int axis, int* n);
int BGR_SetAxisLabelEveryN(BgrGraph* graph, int axis, int n);

/* The line types of the axis itself, of the line opposite it, and of the edges of its wall in a 3-D graph. An axis whose primary line is
   BGR_LINE_NONE has no labels. */
int BGR_GetAxisPrimaryLine(BgrGraph* graph, int axis);
int BGR_SetAxisPrimaryLine(BgrGraph* graph, int axis, int lineType);
int BGR_GetAxisSecondaryLine(BgrGraph* graph, int axis);
int BGR_SetAxisSecondaryLine(BgrGraph* graph, int axis, int lineType);
int BGR_GetAxisFrame(BgrGraph* graph, int axis);
int BGR_SetAxisFrame(BgrGraph* graph, int axis, int lineType);

/* The line types of the grid, of the lines from each item to the axis, and of the line at 0. */
int BGR_GetAxisMajorGridLine(BgrGraph* graph, int axis);
int BGR_SetAxisMajorGridLine(BgrGraph* graph, int axis, int lineType);
int BGR_GetAxisMinorGridLine(BgrGraph* graph, int axis);
int BGR_SetAxisMinorGridLine(BgrGraph* graph, int axis, int lineType);
int BGR_GetAxisDropLines(BgrGraph* graph, int axis);
int BGR_SetAxisDropLines(BgrGraph* graph, int axis, int lineType);
int BGR_GetAxisOriginLine(BgrGraph* graph, int axis);
int BGR_SetAxisOriginLine(BgrGraph* graph, int axis, int lineType);

/* Whether the axis's wall in a 3-D graph is filled with the shade color. */
int BGR_GetAxisShadeBackEdge(BgrGraph* graph, int axis);
int BGR_SetAxisShadeBackEdge(BgrGraph* graph, int axis, int flag);

/* All settings at once. Values that the axis refuses are left out. */
int BGR_GetAxisValues(BgrGraph* graph, int axis, BgrAxisValues* values);
int BGR_SetAxisValues(BgrGraph* graph, int axis, const BgrAxisValues* values);

/* ---- Categories. The functions whose names end in ObData take a text, number, date or time, and may return BGR_BAD_VALUE. ---- */

int BGR_GetCategoryCount(BgrGraph* graph);

/* Returns a category as a text. Numbers, dates and times have the display format of the axis. The others read such texts. */
const char* BGR_GetCategoryLabel(BgrGraph* graph, int position);

/* Replaces a category, or appends it if the position is beyond the last. Returns its position, or 0 for a position below 1. */
int BGR_SetCategoryLabel(BgrGraph* graph, int position, const char* category);

/* These return the position of the category, which is inserted unless it exists. In a sorted list its value decides the position. */
int BGR_InsertCategory(BgrGraph* graph, int position, const char* category);
int BGR_InsertCategoryObData(BgrGraph* graph, int position, const VmValue* category);

/* These return the position of a category. */
int BGR_FindCategory(BgrGraph* graph, const char* category);
int BGR_FindCategoryObData(BgrGraph* graph, const VmValue* category);

/* These delete a category with its items. */
int BGR_DeleteCategory(BgrGraph* graph, const char* category);
int BGR_DeleteCategoryObData(BgrGraph* graph, const VmValue* category);

/* ---- Series ---- */

/* Returns the position of the series with this name, which is created unless it exists. In a sorted list its name decides the position.
   A name that begins with "@overlay" and a tab makes an overlay. With null, each call creates a series without a name. Unless the series
   becomes the last, all series get their default colors again, as they do when one is destroyed. */
int BGR_CreateSeries(BgrGraph* graph, const char* name, int position);
int BGR_DestroySeries(BgrGraph* graph, int series);

int BGR_GetSeriesCount(BgrGraph* graph);

/* Returns the position of a series. Names are compared exactly. */
int BGR_GetSeriesByName(BgrGraph* graph, const char* name);

/* Returns an id for the functions that take an `object`. It stands for whichever series is at that position. */
void* BGR_GetSeriesBySequence(BgrGraph* graph, int series);

/* The name finds and sorts a series, and the label stands for it in saved data. Both are the same at first. */
const char* BGR_GetSeriesName(BgrGraph* graph, int series);
int BGR_SetSeriesName(BgrGraph* graph, int series, const char* name);
int BGR_SetSeriesLabel(BgrGraph* graph, int series, const char* label);

/* The colors of the fill, of outlines and hatch lines, and of shaded sides; and the BgrPattern. */
int BGR_GetSeriesColor(BgrGraph* graph, int series, uint32_t* color);
int BGR_SetSeriesColor(BgrGraph* graph, int series, uint32_t color);
int BGR_GetSeriesBkColor(BgrGraph* graph, int series, uint32_t* color);
int BGR_SetSeriesBkColor(BgrGraph* graph, int series, uint32_t color);
int BGR_GetSeriesShadeColor(BgrGraph* graph, int series, uint32_t* color);
int BGR_SetSeriesShadeColor(BgrGraph* graph, int series, uint32_t color);
int BGR_GetSeriesFill(BgrGraph* graph, int series, int* pattern);
int BGR_SetSeriesFill(BgrGraph* graph, int series, int pattern);

/* The remaining getters of series return BGR_NO_SERIES if there is no such series. */

/* An overlay is a line in front of the other series. For lines, pies and scatter graphs the setter returns BGR_UNCHANGED. */
int BGR_GetSeriesOverlay(BgrGraph* graph, int series, int* flag);
int BGR_SetSeriesOverlay(BgrGraph* graph, int series, int flag);

/* The BgrMarker. The setter returns BGR_BAD_VALUE for any other number, which draws nothing. */
int BGR_GetSeriesBitmapEnum(BgrGraph* graph, int series, int* marker);
int BGR_SetSeriesBitmapEnum(BgrGraph* graph, int series, int marker);

/* The BgrLineStyle and the width of the line. The setter without a width takes a whole line type. */
int BGR_GetSeriesLineType(BgrGraph* graph, int series, int* style);
int BGR_GetSeriesLineTypeEx(BgrGraph* graph, int series, int* style, int* width);
int BGR_SetSeriesLineType(BgrGraph* graph, int series, int lineType);
int BGR_SetSeriesLineTypeEx(BgrGraph* graph, int series, int style, int width);

/* The color of the line, which is that of the fill until it is set. */
int BGR_GetSeriesLineColor(BgrGraph* graph, int series, uint32_t* color);
int BGR_SetSeriesLineColor(BgrGraph* graph, int series, uint32_t color);

/* ---- Items ---- */

/* The three things that can be asked about an item. */
enum BgrCoordinate { BGR_X, BGR_Y, BGR_Z };

int BGR_GetItemCount(BgrGraph* graph, int series);

/* Inserts a number and returns its position. With a category that is not null or empty it becomes the item of that category, which is
   inserted at `item` if it is new. */
int BGR_InsertItem(BgrGraph* graph, int series, int item, double value, const char* category);

/* Does the same, but replaces the item at that position, and the category there if the given one is new. It fails in a scatter graph. */
int BGR_SetItem(BgrGraph* graph, int series, int item, double value, const char* category);

/* These insert or replace a point of a scatter graph: `values` holds x and y, and `count` is 2. The second also takes 3 and ignores the
   third number, for which the first returns -3. Any other count gives -2. The first returns the position. */
int BGR_InsertItemDouble(BgrGraph* graph, int series, int item, const double* values, int count);
int BGR_SetItemDouble(BgrGraph* graph, int series, int item, const double* values, int count);

/* These insert or replace an item of any type. `values` holds its value, or its category or x value and then its value; a null makes a
   null item. The axes take on the types of the values, as with BGR_ValidItemDataType. The first returns the position. The second returns
   -2 for another count, -3 or -4 if the first or second value is of no use to a graph, and -5 if an axis cannot show its type. */
int BGR_InsertItemObData(BgrGraph* graph, int series, int item, const VmValue* values, int count);
int BGR_SetItemObData(BgrGraph* graph, int series, int item, const VmValue* values, int count);

/* The later items of the series move up by one category. */
int BGR_DeleteItem(BgrGraph* graph, int series, int item);

/* A null item is not drawn. An item that does not exist counts as null. */
int BGR_SetItemNull(BgrGraph* graph, int series, int item);
int BGR_ItemIsNull(BgrGraph* graph, int series, int item);

/* Returns the x value, the value or the series for a BgrCoordinate. A null gives 0, and a date or time gives `item`. */
double BGR_GetItemNumber(BgrGraph* graph, int series, int item, int coordinate);

/* Stores the x value or the value, and fails unless it is a date or time. For BGR_Z it only returns the series. */
int BGR_GetItemDateTime(BgrGraph* graph, int series, int item, int coordinate, VnDateTime* value);

/* Returns the label of the category for BGR_X, and the name of the series for BGR_Z. A value is never a text, so BGR_Y gives null. */
const char* BGR_GetItemString(BgrGraph* graph, int series, int item, int coordinate);

/* An item has the colors and the BgrPattern of its series until one of them is set. The slices of a pie have colors by their positions. */
int BGR_GetItemColor(BgrGraph* graph, int series, int item, uint32_t* color);
int BGR_SetItemColor(BgrGraph* graph, int series, int item, uint32_t color);
int BGR_GetItemBkColor(BgrGraph* graph, int series, int item, uint32_t* color);
int BGR_SetItemBkColor(BgrGraph* graph, int series, int item, uint32_t color);
int BGR_GetItemShadeColor(BgrGraph* graph, int series, int item, uint32_t* color);
int BGR_SetItemShadeColor(BgrGraph* graph, int series, int item, uint32_t color);
int BGR_GetItemFill(BgrGraph* graph, int series, int item, int* pattern);
int BGR_SetItemFill(BgrGraph* graph, int series, int item, int pattern);

/* Gives the item the colors and the pattern of its series again. */
int BGR_ResetItemColors(BgrGraph* graph, int series, int item);

/* The remaining getters of items return BGR_NO_SERIES if there is no such series. The marker and the line style of a missing item are
   BGR_NOTHING, and setting either to BGR_AS_SERIES makes the item follow its series again. */

/* The BgrMarker. The setter returns BGR_BAD_VALUE for any other number, which draws nothing. */
int BGR_GetItemBitmapEnum(BgrGraph* graph, int series, int item, int* marker);
int BGR_SetItemBitmapEnum(BgrGraph* graph, int series, int item, int marker);

/* The BgrLineStyle and the width of the line. The setter without a width takes a whole line type. */
int BGR_GetItemLineType(BgrGraph* graph, int series, int item, int* style);
int BGR_GetItemLineTypeEx(BgrGraph* graph, int series, int item, int* style, int* width);
int BGR_SetItemLineType(BgrGraph* graph, int series, int item, int lineType);
int BGR_SetItemLineTypeEx(BgrGraph* graph, int series, int item, int style, int width);

/* The color of the line, which is that of the fill until it is set. */
int BGR_GetItemLineColor(BgrGraph* graph, int series, int item, uint32_t* color);
int BGR_SetItemLineColor(BgrGraph* graph, int series, int item, uint32_t color);

/* How far a slice is pulled out of its pie, from 0 to 500 percent. */
int BGR_GetItemPieExplodePercent(BgrGraph* graph, int series, int item, int* percent);
int BGR_SetItemPieExplodePercent(BgrGraph* graph, int series, int item, int percent);

/* ---- All data at once ---- */

/* Removes what a BgrResetMode names. */
int BGR_Reset(BgrGraph* graph, int mode);

/* These replace the data by made-up values, which from then on follow the type of the graph. Sample data has one or three series. */
int BGR_CreateTestData(BgrGraph* graph);
int BGR_CreateSampleData(BgrGraph* graph, int hasThreeSeries);

/* Adds an item for each row, reading its fields as values of the axes' data types. Returns the number of rows or a VnImportError, where -1
   also stands for a value that was refused, -2 for a row with too few fields and -3 for a first row after the last. The rows before an
   error stay in the graph. */
int BGR_Import(BgrGraph* graph, const BgrImport* request);

/* Writes a row of series, category and value for each item that is not null. `type` is a VnSaveType up to VNSAVE_CLIPBOARD, and a negative
   `headers` asks for the titles of the axes as headings. Without a file the user is asked for one; the result is 1 if the user cancels.
   After a failure an existing file is as it was. */
int BGR_SaveAs(BgrGraph* graph, const char* file, int type, int headers);

/* ---- The expression anchor ---- */

/* The anchor is a hidden Vantile in which an application can try or edit the expressions of a graph's texts. Its columns are the facts
   that they may use, and it has a computed field for each text. */

/* Stores the anchor's window, which is created if necessary. It belongs to the graph, and a change of the type destroys it. */
int BGR_GetExpressionAnchor(BgrGraph* graph, intptr_t* anchor);

/* These create an anchor as a child of `parent`, which then owns it. The second has only the facts that suit one BgrTextObject. */
int BGR_SetExpressionAnchor(BgrGraph* graph, intptr_t parent, intptr_t* anchor);
int BGR_SetExpressionAnchorEx(BgrGraph* graph, intptr_t parent, intptr_t* anchor, int textObject);

/* Makes the graph the owner of its latest anchor again. */
int BGR_ReleaseExpressionAnchor(BgrGraph* graph);

/* Destroys the anchor. Returns BGR_UNCHANGED if the graph does not own it. */
int BGR_DestroyExpressionAnchor(BgrGraph* graph);

/* Returns the column number that the computed field of a BgrTextObject has in the latest anchor, or 0 if there never was one. */
int BGR_GetExpressionComputeColumnNumber(BgrGraph* graph, int textObject);

/* ---- Functions for scripts ---- */

/* These are called like the methods of kqvne80.h, on an object of the kind VMO_GRAPH or VMO_GRAPHDATA that holds a graph. A change repaints
   the object's window. Unless noted, the result is 1, or -1 on failure. Brackets mark optional arguments, and & a variable. */

/* The types of the enumerations that they take and return. */
enum BgrEnumeration {
  BGR_ENUM_PATTERN = 0x4015,
  BGR_ENUM_COLOR_KIND = 0x401b,
  BGR_ENUM_OBJECT_TYPE = 0x401f,
  BGR_ENUM_MARKER = 0x4025,
  BGR_ENUM_LINE_STYLE = 0x4030
};

enum BgrColorKind { BGR_FOREGROUND_COLOR, BGR_BACKGROUND_COLOR, BGR_SHADE_COLOR, BGR_LINE_COLOR };

/* These work only on graph controls. On a VMO_GRAPHDATA, two values are given the other way round: x first, then the value. */
int fngrAddCategory(VmCall* call, int count);    /* (category) returns its position. */
int fngrInsertCategory(VmCall* call, int count); /* (category, position) returns its position. */
int fngrDeleteCategory(VmCall* call, int count); /* (category) */
int fngrAddSeries(VmCall* call, int count);      /* (name) returns its position. */
int fngrInsertSeries(VmCall* call, int count);   /* (name, position) returns its position. */
int fngrDeleteSeries(VmCall* call, int count);   /* (name) */
int fngrAddData(VmCall* call, int count);        /* (series, value, [category]) returns its position. */
int fngrInsertData(VmCall* call, int count);     /* (series, item, value, [category]) returns its position. */
int fngrModifyData(VmCall* call, int count);     /* (series, item, value, [category]) */
int fngrDeleteData(VmCall* call, int count);     /* (series, item) */
int fngrReset(VmCall* call, int count);          /* (BgrResetMode) */

/* These too. They return the result of BGR_Import. Without a file the user is asked for one, and -3 means that none was chosen. */
int fngrImportString(VmCall* call, int count);    /* (text, [firstRow, lastRow, firstColumn, toColumn]) */
int fngrImportClipboard(VmCall* call, int count); /* ([firstRow, lastRow, firstColumn, toColumn]) */
int fngrImportFile(VmCall* call, int count);      /* (file, [firstRow, lastRow, firstColumn, toColumn]); not for restricted hosts */

/* The others also work on a Vantile. They then take the name of a graph object first, and fail unless that object has been painted since
   the rows last changed. vnGetMethod describes this form. */
int fngrCategoryCount(VmCall* call, int count);      /* () returns the count. */
int fngrCategoryName(VmCall* call, int count);       /* (position) returns the text. */
int fngrFindCategory(VmCall* call, int count);       /* (category) returns its position. */
int fngrSeriesCount(VmCall* call, int count);        /* () returns the count. */
int fngrSeriesName(VmCall* call, int count);         /* (series) returns the text. */
int fngrFindSeries(VmCall* call, int count);         /* (name) returns its position. */
int fngrDataCount(VmCall* call, int count);          /* (name) returns the number of items. */
int fngrGetData(VmCall* call, int count);            /* (series, item, [BgrCoordinate]) returns the number. */
int fngrGetDataValue(VmCall* call, int count);       /* (series, item, &value, [BgrCoordinate]), by the type of the variable */
int fngrGetDataPieExplode(VmCall* call, int count);  /* (series, item, &percent) */
int fngrSetDataPieExplode(VmCall* call, int count);  /* (series, item, percent) */
int fngrResetDataColors(VmCall* call, int count);    /* (series, item) */
int fngrDataStyleColor(VmCall* call, int count);     /* (series, item, BgrColorKind, &color) */
int fngrDataStyleFillPat(VmCall* call, int count);   /* (series, item, &pattern) */
int fngrDataStyleLine(VmCall* call, int count);      /* (series, item, &style, [&width]) */
int fngrDataStyleSymType(VmCall* call, int count);   /* (series, item, &marker) */
int fngrSeriesStyleBool(VmCall* call, int count);    /* (name, &isOverlay) */
int fngrSeriesStyleColor(VmCall* call, int count);   /* (name, BgrColorKind, &color) */
int fngrSeriesStyleFillPat(VmCall* call, int count); /* (name, &pattern) */
int fngrSeriesStyleLine(VmCall* call, int count);    /* (name, &style, [&width]) */
int fngrSeriesStyleSymType(VmCall* call, int count); /* (name, &marker) */
int fngrObjectAtPointer(VmCall* call, int count);    /* (&series, &item) returns the BgrObjectType under the mouse. */
int fngrClipboard(VmCall* call, int count);          /* () copies the picture. */
int fngrSaveAs(VmCall* call, int count);             /* ([file, VnSaveType - 1, headings]); not for restricted hosts */

/* The type of `style` says what is set: a pattern, a kind of color followed by the color, a marker, or a line style optionally followed by
   the width. A boolean makes a series an overlay. */
int fngrSetDataStyle(VmCall* call, int count);   /* (series, item, style, [colorOrWidth]) */
int fngrSetSeriesStyle(VmCall* call, int count); /* (name, style, [colorOrWidth]) */

#ifdef __cplusplus
}
#endif
#endif
