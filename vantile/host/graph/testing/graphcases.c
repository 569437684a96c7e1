#include "vantile/host/graph/testing/graphcases.h"

#include <string.h>

#define CASE(condition) check(#condition, __LINE__, (condition))
#define NAMED(function) function, #function
#define COUNT(array) (sizeof(array) / sizeof *(array))
#define NUMBER(value) {.type = VMT_NUMBER, .number = (value)}
#define TEXT(value) {.type = VMT_TEXT, .bytes = (value)}

static GraphCaseCheck check;

static int is(const char* text, const char* expected) { return text && strcmp(text, expected) == 0; }

static VnDateTime dayOfMay(int day) {
  const VnDateTime date = {.year = 125, .month = 4, .day = (uint8_t)day, .hour = VN_NO_HOUR};
  return date;
}

/* Returns a graph with the series A (30, 60) and B (45, 90). */
static BgrGraph* filledGraph(VnWindow window) {
  const BgrImport rows = {"A\tx\t30\r\nA\ty\t60\r\nB\tx\t45\r\nB\ty\t90\r\n", VNIMPORT_STRING, 1, 0, 0};
  BgrGraph* graph = BGR_CreateGraph(0, 0, window, 600, 400);
  CASE(BGR_Import(graph, &rows) == 4);
  return graph;
}

/* Each setting gets a value of its own, and all are read afterwards, so two functions that share a setting by mistake are found. */
static void graphSettingCases(BgrGraph* graph) {
  const struct {
    int (*get)(BgrGraph*);
    const char* getName;
    int (*set)(BgrGraph*, int);
    const char* setName;
    int initial;
    int given;
    int result;
    int stored;
  } settings[] = {
    {NAMED(BGR_GetOverlap), NAMED(BGR_SetOverlap), 0, 101, BGR_CLAMPED, 100},
    {NAMED(BGR_GetGraphType), NAMED(BGR_SetGraphType), BGR_COLUMN, BGR_COLUMN_3D, BGR_DONE, BGR_COLUMN_3D},
    {NAMED(BGR_Get3D), NAMED(BGR_Set3D), 0, 11, BGR_DONE, 11},
    {NAMED(BGR_Get3DObjects), NAMED(BGR_Set3DObjects), 0, 12, BGR_DONE, 12},
    {NAMED(BGR_GetStacked), NAMED(BGR_SetStacked), 0, 13, BGR_DONE, 13},
    {NAMED(BGR_GetBorder), NAMED(BGR_SetBorder), 1, 0, BGR_DONE, 0},
    {NAMED(BGR_GetLegend), NAMED(BGR_SetLegend), BGR_LEGEND_BOTTOM, BGR_LEGEND_TOP, BGR_DONE, BGR_LEGEND_TOP},
    {NAMED(BGR_GetGap), NAMED(BGR_SetGap), 100, 1000, BGR_CLAMPED, 999},
    {NAMED(BGR_GetDepth), NAMED(BGR_SetDepth), 100, 5, BGR_CLAMPED, 10},
    {NAMED(BGR_GetElevation), NAMED(BGR_SetElevation), 20, 120, BGR_CLAMPED, 90},
    {NAMED(BGR_GetRotation), NAMED(BGR_SetRotation), -20, -45, BGR_DONE, -45},
    {NAMED(BGR_GetPerspective), NAMED(BGR_SetPerspective), 2, 0, BGR_CLAMPED, 1},
    {NAMED(BGR_GetXisString), NAMED(BGR_SetXisString), 0, 14, BGR_DONE, 14},
  };
  for (size_t i = 0; i < COUNT(settings); i++) check(settings[i].getName, __LINE__, settings[i].get(graph) == settings[i].initial);
  for (size_t i = 0; i < COUNT(settings); i++)
    check(settings[i].setName, __LINE__, settings[i].set(graph, settings[i].given) == settings[i].result && settings[i].set(0, 1) == BGR_FAILED);
  for (size_t i = 0; i < COUNT(settings); i++) check(settings[i].getName, __LINE__, settings[i].get(graph) == settings[i].stored);

  int value = 0;
  CASE(BGR_SetOverlap(graph, 10) == BGR_FAILED && BGR_SetGraphType(graph, BGR_COLUMN_3D) == BGR_UNCHANGED);
  CASE(BGR_SetGraphType(graph, 17) == BGR_FAILED && BGR_SetGraphType(graph, BGR_BAR) == BGR_DONE && BGR_Set3D(graph, 1) == BGR_FAILED);
  CASE(BGR_SetSeriesSort(graph, BGR_DESCENDING) == 0 && BGR_GetSeriesSort(graph, &value) == 0 && value == BGR_DESCENDING);
  CASE(BGR_GetCategorySort(graph, &value) == 0 && value == BGR_ASCENDING && BGR_SetCategorySort(graph, BGR_DESCENDING) == 0);
  CASE(BGR_GetItemNumber(graph, 1, 1, BGR_Y) == 90);

  CASE(BGR_SetValueDataType(graph, BGR_DATA_DATE) == BGR_FAILED && BGR_SetAllowDataTypeChange(graph, 1) == 0);
  CASE(BGR_SetValueDataType(graph, BGR_DATA_DATE) == 0 && BGR_GetValueDataType(graph, &value) == 0 && value == BGR_DATA_DATE);
  CASE(BGR_GetItemCount(graph, 1) == 0 && BGR_GetCategoryCount(graph) == 2);
  CASE(BGR_SetCategoryDataType(graph, BGR_DATA_TIME) == 0 && BGR_GetCategoryDataType(graph, &value) == 0 && value == BGR_DATA_TIME);
  CASE(BGR_SetSeriesDataType(graph, BGR_DATA_NUMBER) == BGR_FAILED && BGR_GetSeriesDataType(graph, &value) == 0 && value == BGR_DATA_TEXT);
  CASE(BGR_ValidItemDataType(graph, BGR_VALUE_AXIS, BGR_DATA_TEXT) == 0 && BGR_ValidItemDataType(graph, BGR_VALUE_AXIS, BGR_DATA_NUMBER) == 1);
  CASE(BGR_GetSeriesDataType(graph, 0) == BGR_FAILED && BGR_ValidItemDataType(0, 0, 1) == BGR_FAILED);
}

static void textAndColorCases(BgrGraph* graph) {
  BgrDisplayAttributes text;
  CASE(is(BGR_GetTitle(graph), "(None)") && BGR_SetTitle(graph, "Sales") == 0 && is(BGR_GetTitle(graph), "Sales"));
  CASE(BGR_GetFontHeight(graph, BGR_TEXT_TITLE) == 30 && BGR_GetFontHeight(graph, 10) == BGR_FAILED);
  CASE(BGR_GetDisplayAttributes(graph, BGR_TEXT_LEGEND, &text) == 0 && text.font.height == 0 && is(text.expression, "series"));
  text.alignment = 7;
  text.autoSize = 0;
  text.textColor = 255;
  text.expression = "";
  text.format = "@@";
  memset(text.font.faceName, 'x', BGR_FACE_SIZE);
  CASE(BGR_SetDisplayAttributes(graph, BGR_TEXT_GRAPH, &text) == 0 && BGR_SetFontHeight(graph, BGR_TEXT_LEGEND, -12) == 0);
  CASE(BGR_GetDisplayAttributes(graph, BGR_TEXT_LEGEND, &text) == 0 && text.font.height == -12 && text.alignment == BGR_ALIGN_LEFT);
  CASE(text.textColor == 255 && is(text.format, "@@") && is(text.expression, "series") && strlen(text.font.faceName) == BGR_FACE_SIZE - 1);
  text.format = "[RED";
  text.textColor = 1;
  CASE(BGR_SetDisplayAttributes(graph, BGR_TEXT_LEGEND, &text) == 0 && BGR_GetDisplayAttributes(graph, BGR_TEXT_LEGEND, &text) == 0);
  CASE(text.textColor == 1 && is(text.format, "@@"));

  CASE(BGR_SetColor(graph, 1) == 0 && BGR_SetAllColors(graph, 1) == BGR_UNCHANGED && BGR_GetColor(graph) == 1);
  CASE(BGR_SetAllBkColors(graph, 2) == 0 && BGR_SetBkColor(graph, 2) == BGR_UNCHANGED && BGR_GetBkColor(graph) == 2);
  CASE(BGR_SetShadeColor(graph, 3) == 0 && BGR_GetShadeColor(graph) == 3);
  CASE(BGR_SetFill(graph, 4) == 0 && BGR_SetFill(graph, 4) == BGR_UNCHANGED && BGR_GetFill(graph) == 4);

  void* series = BGR_GetSeriesBySequence(graph, 2);
  uint32_t color = 0;
  CASE(BGR_SetColor(series, 5) == 0 && BGR_GetSeriesColor(graph, 2, &color) == 0 && color == 5 && BGR_GetColor(graph) == 1);
  CASE(BGR_DumpStorage(series, 0) == 0 && BGR_DestroySeries(graph, 2) == 0 && BGR_DumpStorage(series, 0) == BGR_FAILED);
  CASE(BGR_SetColor(series, 6) == BGR_FAILED && !BGR_GetSeriesBySequence(graph, 2) && BGR_ForceNoCoprocessor(1) == 0);
}

static void axisSettingCases(BgrGraph* graph) {
  BgrAxisValues values;
  const struct {
    int (*get)(BgrGraph*, int);
    const char* getName;
    int (*set)(BgrGraph*, int, int);
    const char* setName;
    const int* inRecord;
  } settings[] = {
    {NAMED(BGR_GetAxisAutoScale), NAMED(BGR_SetAxisAutoScale), &values.autoScale},
    {NAMED(BGR_GetAxisScaleType), NAMED(BGR_SetAxisScaleType), &values.scaleType},
    {NAMED(BGR_GetAxisValueType), NAMED(BGR_SetAxisValueType), &values.valueType},
    {NAMED(BGR_GetAxisMajorDivs), NAMED(BGR_SetAxisMajorDivs), &values.majorDivisions},
    {NAMED(BGR_GetAxisMinorDivs), NAMED(BGR_SetAxisMinorDivs), &values.minorDivisions},
    {NAMED(BGR_GetAxisMajorTic), NAMED(BGR_SetAxisMajorTic), &values.majorTic},
    {NAMED(BGR_GetAxisMinorTic), NAMED(BGR_SetAxisMinorTic), &values.minorTic},
    {NAMED(BGR_GetAxisPrimaryLine), NAMED(BGR_SetAxisPrimaryLine), &values.primaryLine},
    {NAMED(BGR_GetAxisSecondaryLine), NAMED(BGR_SetAxisSecondaryLine), &values.secondaryLine},
    {NAMED(BGR_GetAxisFrame), NAMED(BGR_SetAxisFrame), &values.frame},
    {NAMED(BGR_GetAxisMajorGridLine), NAMED(BGR_SetAxisMajorGridLine), &values.majorGridLine},
    {NAMED(BGR_GetAxisMinorGridLine), NAMED(BGR_SetAxisMinorGridLine), &values.minorGridLine},
    {NAMED(BGR_GetAxisDropLines), NAMED(BGR_SetAxisDropLines), &values.dropLines},
    {NAMED(BGR_GetAxisOriginLine), NAMED(BGR_SetAxisOriginLine), &values.originLine},
    {NAMED(BGR_GetAxisShadeBackEdge), NAMED(BGR_SetAxisShadeBackEdge), &values.shadeBackEdge},
  };
  const int count = (int)COUNT(settings);
  for (int i = 0; i < count; i++)
    check(settings[i].setName, __LINE__, settings[i].set(graph, BGR_VALUE_AXIS, 20 + i) == 0 && settings[i].set(graph, 3, 0) == BGR_FAILED);

  /* The record carries the settings to another axis. */
  CASE(BGR_SetAxisLabel(graph, BGR_VALUE_AXIS, "Euros") == 0 && BGR_SetAxisLabelEveryN(graph, BGR_VALUE_AXIS, 3) == 0);
  CASE(BGR_SetAxisRoundTo(graph, BGR_VALUE_AXIS, 2.5) == 0 && BGR_SetAxisRoundToUnit(graph, BGR_VALUE_AXIS, BGR_UNIT_DAYS) == BGR_FAILED);
  CASE(BGR_SetAxisRoundToUnit(graph, BGR_VALUE_AXIS, BGR_UNIT_NUMBERS) == 0);
  CASE(BGR_GetAxisValues(graph, BGR_VALUE_AXIS, &values) == 0 && BGR_SetAxisValues(graph, BGR_CATEGORY_AXIS, &values) == 0);
  for (int i = 0; i < count; i++)
    check(settings[i].getName, __LINE__, settings[i].get(graph, BGR_CATEGORY_AXIS) == 20 + i && *settings[i].inRecord == 20 + i);

  int value = 0;
  CASE(is(BGR_GetAxisLabel(graph, BGR_CATEGORY_AXIS), "Euros") && !BGR_GetAxisLabel(graph, -1));
  CASE(BGR_GetAxisLabelEveryN(graph, BGR_CATEGORY_AXIS, &value) == 0 && value == 3 && BGR_GetAxisRoundTo(graph, BGR_CATEGORY_AXIS) == 2.5);
  CASE(BGR_GetAxisRoundToUnit(graph, BGR_CATEGORY_AXIS, &value) == 0 && value == BGR_UNIT_NUMBERS);
}

static void boundsCases(BgrGraph* graph) {
  const int axis = BGR_VALUE_AXIS;
  const double low = -5;
  const double high = 12.5;
  char text[12];
  CASE(BGR_SetAxisMinVal(graph, BGR_CATEGORY_AXIS, &low) == BGR_UNCHANGED && !BGR_GetAxisMinValString(graph, BGR_CATEGORY_AXIS, text, 12));
  CASE(BGR_SetAxisMaxVal(graph, axis, &low) == BGR_FAILED && BGR_SetAxisMinMaxVal(graph, axis, &high, &high) == BGR_FAILED);
  CASE(BGR_SetAxisMinVal(graph, axis, &low) == 0 && BGR_SetAxisMaxVal(graph, axis, &high) == 0);
  CASE(is(BGR_GetAxisMinValString(graph, axis, text, 12), "-5") && is(BGR_GetAxisMaxValString(graph, axis, text, 3), "12"));
  CASE(BGR_SetAxisMinMaxValString(graph, axis, "1", "x") == -2 && BGR_SetAxisMinMaxValString(graph, axis, "2", "1") == -3);
  CASE(BGR_SetAxisMinMaxValString(graph, axis, "1", "2") == 0 && BGR_GetAxisMinVal(graph, axis) == 1 && BGR_GetAxisMaxVal(graph, axis) == 2);

  const VnDateTime first = dayOfMay(1);
  const VnDateTime second = dayOfMay(2);
  const VnDateTime invalid = dayOfMay(40);
  VnDateTime date;
  CASE(BGR_GetAxisMinValDateTime(graph, axis, &date) == BGR_FAILED && BGR_SetAxisMaxValDateTime(graph, axis, &second) == -1);
  CASE(BGR_SetAxisMinValDateTime(graph, axis, &invalid) == -2 && BGR_SetAxisMinValDateTime(graph, axis, &first) == 0);
  CASE(BGR_SetAxisMaxValDateTime(graph, axis, &invalid) == -3 && BGR_SetAxisMaxValDateTime(graph, axis, &first) == -4);
  CASE(BGR_SetAxisMinMaxValDateTime(graph, axis, &second, &first) == -3 && BGR_SetAxisMinMaxValDateTime(graph, axis, &first, &second) == 0);
  CASE(BGR_GetAxisMaxValDateTime(graph, axis, &date) == 0 && date.day == 2 && BGR_SetAxisMinValDateTime(graph, axis, &second) == -3);
}

static void categoryAndSeriesCases(BgrGraph* graph) {
  const VmValue seven = NUMBER(7);
  const VmValue truth = {.type = VMT_BOOLEAN, .number = 1};
  CASE(BGR_InsertCategory(graph, 0, "w") == 1 && BGR_FindCategory(graph, "y") == 3 && BGR_ItemIsNull(graph, 1, 1) == 1);
  CASE(BGR_DeleteCategory(graph, "x") == 0 && BGR_DeleteCategory(graph, "x") == BGR_FAILED && BGR_GetItemNumber(graph, 2, 2, BGR_Y) == 90);
  CASE(BGR_SetCategoryLabel(graph, 9, "z") == 3 && is(BGR_GetCategoryLabel(graph, 3), "z") && !BGR_GetCategoryLabel(graph, 4));
  CASE(BGR_InsertCategoryObData(graph, 0, &truth) == BGR_BAD_VALUE && BGR_InsertCategoryObData(graph, 0, &seven) == 4);
  CASE(BGR_FindCategoryObData(graph, &seven) == 4 && is(BGR_GetCategoryLabel(graph, 4), "7"));
  CASE(BGR_DeleteCategoryObData(graph, &seven) == 0 && BGR_GetCategoryCount(graph) == 3);

  CASE(BGR_CreateSeries(graph, "B", 0) == 2 && BGR_CreateSeries(graph, "C", 1) == 3 && BGR_GetSeriesCount(graph) == 3);
  CASE(BGR_SetSeriesName(graph, 3, "D") == 0 && is(BGR_GetSeriesName(graph, 3), "D") && BGR_GetSeriesByName(graph, "C") == BGR_FAILED);
  CASE(BGR_CreateSeries(graph, 0, 0) == 1 && BGR_CreateSeries(graph, 0, 0) == 2);
  CASE(BGR_DestroySeries(graph, 2) == 0 && BGR_DestroySeries(graph, 1) == 0);
  CASE(BGR_SetSeriesName(graph, 3, 0) == BGR_FAILED && BGR_SetSeriesLabel(graph, 3, "E") == 0 && BGR_GetSeriesByName(graph, "D") == 3);
  CASE(BGR_Reset(graph, 4) == BGR_FAILED && BGR_Reset(graph, BGR_RESET_SERIES) == 0 && BGR_GetSeriesCount(graph) == 0);
  CASE(BGR_CreateTestData(graph) == 0 && BGR_GetSeriesByName(graph, "Unix") == 2);
  CASE(BGR_CreateSampleData(graph, 0) == 0 && BGR_GetSeriesCount(graph) == 1 && BGR_GetItemNumber(graph, 1, 1, BGR_Y) == 250);
}

static void itemCases(BgrGraph* graph) {
  const VmValue labelled[] = {TEXT("z"), NUMBER(8)};
  const VmValue reversed[] = {NUMBER(8), TEXT("z")};
  const VmValue null = {.isNull = 1};
  CASE(BGR_InsertItem(graph, 1, 1, 5, 0) == 1 && BGR_GetItemCount(graph, 1) == 3 && BGR_GetItemNumber(graph, 1, 2, BGR_Y) == 30);
  CASE(BGR_DeleteItem(graph, 1, 1) == 0 && BGR_DeleteItem(graph, 1, 3) == BGR_FAILED);
  CASE(BGR_SetItem(graph, 1, 0, 6, "y") == 0 && BGR_GetItemNumber(graph, 1, 2, BGR_Y) == 6 && BGR_GetItemNumber(graph, 2, 1, BGR_Z) == 2);
  CASE(BGR_SetItemNull(graph, 1, 2) == 0 && BGR_ItemIsNull(graph, 1, 2) == 1 && BGR_ItemIsNull(graph, 1, 1) == 0);
  CASE(BGR_InsertItemObData(graph, 2, 0, labelled, 2) == 3 && is(BGR_GetItemString(graph, 1, 3, BGR_X), "z"));
  CASE(is(BGR_GetItemString(graph, 2, 1, BGR_Z), "B") && !BGR_GetItemString(graph, 2, 1, BGR_Y));
  CASE(BGR_SetItemObData(graph, 2, 1, &null, 1) == 0 && BGR_ItemIsNull(graph, 2, 1) == 1);

  /* A refused value must not remove the categories for the sake of its own. */
  CASE(BGR_SetItemObData(graph, 2, 1, reversed, 2) == -5 && BGR_SetItemObData(graph, 2, 1, labelled, 3) == -2);
  CASE(BGR_GetCategoryCount(graph) == 3);

  const double point[] = {1.5, 2.5, 3.5};
  CASE(BGR_SetGraphType(graph, BGR_SCATTER) == 0 && BGR_SetItem(graph, 1, 1, 1, 0) == BGR_FAILED);
  CASE(BGR_InsertItemDouble(graph, 1, 1, point, 3) == -3 && BGR_InsertItemDouble(graph, 1, 1, point, 2) == 1);
  CASE(BGR_SetItemDouble(graph, 1, 2, point + 1, 2) == 0 && BGR_SetItemDouble(graph, 1, 2, point, 1) == -2);
  CASE(BGR_GetItemNumber(graph, 1, 1, BGR_X) == 1.5 && BGR_GetItemNumber(graph, 1, 2, BGR_Y) == 3.5);

  const VmValue dated[] = {{.type = VMT_DATE, .moment = dayOfMay(9)}, NUMBER(4)};
  VnDateTime date;
  CASE(BGR_InsertItemObData(graph, 1, 0, dated, 2) == 1 && BGR_GetItemDateTime(graph, 1, 1, BGR_X, &date) == 0 && date.day == 9);
  CASE(BGR_GetItemDateTime(graph, 1, 1, BGR_Y, &date) == BGR_FAILED);
}

static void seriesStyleCases(BgrGraph* graph) {
  uint32_t color = 0;
  int value = 0;
  int width = 0;
  CASE(BGR_SetSeriesColor(graph, 1, 1) == 0 && BGR_SetSeriesBkColor(graph, 1, 2) == 0 && BGR_SetSeriesShadeColor(graph, 1, 3) == 0);
  CASE(BGR_GetSeriesLineColor(graph, 1, &color) == 0 && color == 1 && BGR_SetSeriesLineColor(graph, 1, 4) == 0);
  CASE(BGR_GetSeriesBkColor(graph, 1, &color) == 0 && color == 2 && BGR_GetSeriesShadeColor(graph, 1, &color) == 0 && color == 3);
  CASE(BGR_GetSeriesLineColor(graph, 1, &color) == 0 && color == 4 && BGR_GetSeriesLineColor(graph, 3, &color) == BGR_NO_SERIES);
  CASE(BGR_SetSeriesFill(graph, 1, 5) == 0 && BGR_GetSeriesFill(graph, 1, &value) == 0 && value == 5);
  CASE(BGR_SetSeriesOverlay(graph, 2, 1) == 0 && BGR_GetSeriesOverlay(graph, 2, &value) == 0 && value == 1);
  CASE(BGR_SetSeriesBitmapEnum(graph, 1, 77) == BGR_FAILED && BGR_SetSeriesBitmapEnum(graph, 1, BGR_MARKER_STAR) == 0);
  CASE(BGR_GetSeriesBitmapEnum(graph, 1, &value) == 0 && value == BGR_MARKER_STAR);
  CASE(BGR_SetSeriesBitmapEnum(graph, 2, BGR_MARKER_PLUS + 1) == BGR_BAD_VALUE && BGR_SetSeriesBitmapEnum(graph, 3, 1) == BGR_FAILED);
  CASE(BGR_SetSeriesLineTypeEx(graph, 1, BGR_LINE_NONE, 3) == 0 && BGR_GetSeriesLineTypeEx(graph, 1, &value, &width) == 0 && width == 0);
  CASE(BGR_SetSeriesLineType(graph, 1, BGR_LINE_DOT + 3 * 256) == 0 && BGR_GetSeriesLineType(graph, 1, &value) == 0 && value == BGR_LINE_DOT);
}

static void itemStyleCases(BgrGraph* graph) {
  uint32_t color = 0;
  int value = 0;
  int width = 0;
  seriesStyleCases(graph);
  CASE(BGR_GetItemLineTypeEx(graph, 1, 1, &value, &width) == 0 && value == BGR_LINE_DOT && width == 3);
  CASE(BGR_SetItemLineTypeEx(graph, 1, 1, BGR_LINE_DASH, 2) == 0 && BGR_GetItemLineType(graph, 1, 1, &value) == 0 && value == BGR_LINE_DASH);
  CASE(BGR_SetItemLineType(graph, 1, 1, BGR_AS_SERIES) == 0 && BGR_GetItemLineType(graph, 1, 1, &value) == 0 && value == BGR_LINE_DOT);
  CASE(BGR_SetItemBitmapEnum(graph, 1, 1, BGR_MARKER_X) == 0 && BGR_GetItemBitmapEnum(graph, 1, 1, &value) == 0 && value == BGR_MARKER_X);
  CASE(BGR_GetItemBitmapEnum(graph, 1, 9, &value) == 0 && value == BGR_NOTHING);
  CASE(BGR_SetItemBitmapEnum(graph, 1, 1, BGR_NOTHING) == BGR_BAD_VALUE && BGR_SetItemBitmapEnum(graph, 1, 1, BGR_AS_SERIES) == 0);
  CASE(BGR_SetItemColor(graph, 1, 1, 1) == BGR_UNCHANGED && BGR_SetItemColor(graph, 1, 1, 11) == 0 && BGR_SetItemBkColor(graph, 1, 1, 12) == 0);
  CASE(BGR_SetItemShadeColor(graph, 1, 1, 13) == 0 && BGR_SetItemLineColor(graph, 1, 1, 14) == 0 && BGR_SetItemFill(graph, 1, 1, 6) == 0);
  CASE(BGR_GetItemColor(graph, 1, 1, &color) == 0 && color == 11 && BGR_GetItemBkColor(graph, 1, 1, &color) == 0 && color == 12);
  CASE(BGR_GetItemShadeColor(graph, 1, 1, &color) == 0 && color == 13 && BGR_GetItemLineColor(graph, 1, 1, &color) == 0 && color == 14);
  CASE(BGR_GetItemFill(graph, 1, 1, &value) == 0 && value == 6 && BGR_GetItemColor(graph, 1, 2, &color) == 0 && color == 1);
  CASE(BGR_ResetItemColors(graph, 1, 1) == 0 && BGR_GetItemLineColor(graph, 1, 1, &color) == 0 && color == 4);
  CASE(BGR_SetItemPieExplodePercent(graph, 1, 1, 501) == BGR_FAILED && BGR_SetItemPieExplodePercent(graph, 1, 1, 500) == 0);
  CASE(BGR_GetItemPieExplodePercent(graph, 1, 1, &value) == 0 && value == 500);
  CASE(BGR_GetItemPieExplodePercent(graph, 3, 1, &value) == BGR_NO_SERIES);
}

static void lifetimeCases(BgrGraph* graph) {
  BgrGraph* copy = BGR_CopyGraph(graph);
  CASE(BGR_GetLastGraph() == copy && BGR_SetItem(copy, 1, 1, 7, 0) == 0 && BGR_GetItemNumber(graph, 1, 1, BGR_Y) == 30);
  CASE(BGR_DestroyGraph(copy) == 0 && BGR_DestroyGraph(copy) == BGR_FAILED && BGR_DestroyGraph(0) == BGR_FAILED);
  CASE(BGR_GetSeriesCount(copy) == BGR_FAILED && !BGR_GetTitle(copy) && !BGR_CopyGraph(copy) && !BGR_GetLastGraph());
  CASE((copy = BGR_CopyGraphAcrossStorage(graph, 0, 0)) && BGR_GetSeriesCount(copy) == 2 && BGR_DestroyGraph(copy) == 0);
  CASE((copy = BGR_CreateGraph(0, 0, 0, 1, 1)) && BGR_GetSeriesCount(copy) == 0 && BGR_DestroyGraph(copy) == 0);

  BgrGraphDefinition definition = {.type = BGR_PIE, .width = 90, .height = 60, .backColor = 0x20, .shadeColor = 7, .gap = 40, .legend = 2};
  definition.axes[BGR_VALUE_AXIS].maximum = 8;
  CASE((copy = BGR_ReCreateGraph(0, 0, &definition)) && BGR_GetGraphType(copy) == BGR_PIE && BGR_GetGap(copy) == 40);
  CASE(is(BGR_GetTitle(copy), "") && BGR_GetShadeColor(copy) == 7 && BGR_GetLegend(copy) == 2 && BGR_GetAxisMaxVal(copy, BGR_VALUE_AXIS) == 8);
  BGR_DestroyGraph(copy);
  definition.useDefaults = 1;
  CASE((copy = BGR_ReCreateGraph(0, 0, &definition)) && BGR_GetGraphType(copy) == BGR_COLUMN && BGR_GetShadeColor(copy) == 0x10);
  BGR_DestroyGraph(copy);
}

static void pictureCases(BgrGraph* graph, VnWindow window, void* dc) {
  CASE(BGR_ShowGraph(graph, dc, 0, 0, 600, 400) == 0 && BGR_InvertPainterObject(graph, window, 0, 0, BGR_OBJECT_TITLE) == 0);
  CASE(BGR_InvertPainterObject(graph, window, 0, 0, 12) == 0 && BGR_InvertPainterObject(graph, window, 0, 0, BGR_OBJECT_ITEM) == BGR_FAILED);

  BGR_SetTitle(graph, "");
  BGR_SetLegend(graph, BGR_LEGEND_NONE);
  for (int axis = 0; axis < BGR_AXIS_COUNT; axis++) {
    BGR_SetAxisLabel(graph, axis, "");
    BGR_SetAxisPrimaryLine(graph, axis, BGR_LINE_NONE);
  }

  const BgrPoint onColumn = {470, 100};
  const BgrPoint onNothing = {400, 100};
  const BgrPoint onAxis = {26, 200};
  int type = -1;
  int series = -1;
  int item = -1;
  CASE(BGR_UpdateGraph(graph, 0) == 0 && BGR_GetAxisMaxVal(graph, BGR_VALUE_AXIS) == 90);
  CASE(BGR_GetClickedObject(graph, &onColumn, &type, &series, &item) == 0 && type == BGR_OBJECT_ITEM && series == 2 && item == 2);
  CASE(BGR_GetClickedObject(graph, &onNothing, &type, &series, &item) == 0 && type == 0 && series == 0 && item == 0);
  CASE(BGR_GetPainterObject(graph, &onAxis, &type) == 0 && is(BGR_GetClickedObjectTypeName(type), "Value Axis"));
  CASE(is(BGR_GetClickedObjectTypeName(BGR_OBJECT_TEXT_FORMAT), "Display Definition") && is(BGR_GetClickedObjectTypeName(-4), "Invalid"));
  CASE(BGR_ShowGraphDirect(graph, dc, dc, 0, 0, 60, 40) == 0 && BGR_GetFontHeight(graph, BGR_TEXT_LEGEND) <= 2);

  const BgrImport clipboard = {0, VNIMPORT_CLIPBOARD, 1, 0, 0};
  CASE(BGR_SaveAs(graph, 0, VNSAVE_CLIPBOARD, 0) == 0 && BGR_Import(graph, &clipboard) == 4);
  CASE(BGR_Clipboard(graph) == 0 && BGR_Import(graph, &clipboard) == VNIE_EMPTY);
}

static int isVantile(VnWindow window) { return vnSendMessage(window, VNM_ROWCOUNT, 0, 0) == 1; }

static void anchorCases(BgrGraph* graph, VnWindow parent) {
  VnWindow anchor = 0;
  VnWindow other = 0;
  char text[40] = "";
  CASE(BGR_GetExpressionAnchor(graph, &anchor) == 0 && BGR_GetExpressionAnchor(graph, &other) == 0 && other == anchor);
  BGR_SetAxisLabel(graph, BGR_VALUE_AXIS, "Euros");
  const int field = BGR_GetExpressionComputeColumnNumber(graph, BGR_TEXT_VALUE_TITLE);
  CASE(vnGetItemString(anchor, 1, field, text, sizeof text, VNB_PRIMARY, 0) == 0 && is(text, "Euros"));
  CASE(BGR_SetGraphType(graph, BGR_LINE) == 0 && !isVantile(anchor) && BGR_GetExpressionComputeColumnNumber(graph, -1) == BGR_FAILED);

  CASE(BGR_SetExpressionAnchorEx(graph, parent, &anchor, BGR_TEXT_CATEGORY_LABELS) == 0 && vnGetColumnNumber(anchor, "category") == 5);
  CASE(BGR_DestroyExpressionAnchor(graph) == BGR_UNCHANGED && isVantile(anchor));
  CASE(BGR_ReleaseExpressionAnchor(graph) == 0 && BGR_DestroyExpressionAnchor(graph) == 0 && !isVantile(anchor));

  CASE(BGR_SetExpressionAnchor(graph, parent, &anchor) == 0 && BGR_GetExpressionAnchor(graph, &other) == 0 && other != anchor);
  CASE(BGR_DestroyGraph(graph) == 0 && isVantile(anchor) && !isVantile(other));
}

void runGraphCases(VnWindow window, void* dc, GraphCaseCheck checkCase) {
  void (*const groups[])(BgrGraph*) = {graphSettingCases,      textAndColorCases, axisSettingCases, boundsCases,
                                       categoryAndSeriesCases, itemCases,         itemStyleCases,   lifetimeCases};
  check = checkCase;
  for (size_t i = 0; i < COUNT(groups); i++) {
    BgrGraph* graph = filledGraph(window);
    groups[i](graph);
    BGR_DestroyGraph(graph);
  }

  BgrGraph* graph = filledGraph(window);
  pictureCases(graph, window, dc);
  anchorCases(graph, window);
}
