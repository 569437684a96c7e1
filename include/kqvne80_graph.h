/* The graphs of the Vantile engine. A graph shows the items of one or more series over a list of categories, as columns, bars, lines,
   areas, slices of a pie or points. kqvne80.h includes this header. Series, categories and items count from 1. */

#ifndef KQVNE80_GRAPH_H
#define KQVNE80_GRAPH_H

/* The results that most functions share. */
enum BgrResult {
  BGR_DONE = 0,
  BGR_UNCHANGED = 1, /* The setting had that value already, or does not apply. */
  BGR_CLAMPED = 1,   /* The value was out of range, and the nearest limit was stored. */
  BGR_FAILED = -1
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

#endif
