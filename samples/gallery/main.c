/* Prints all 17 types of graphs on one sheet, gallery.pdf, and saves a picture of it as gallery.png. The graphs are objects of one Vantile
   and get their colors when it notifies its owner that they have been created. Build it with: cc main.c $(pkg-config --cflags --libs kqvne80) */
#include <kqvne80.h>
#include <stdio.h>

#define RGB(red, green, blue) ((uint32_t)((red) | (green) << 8 | (blue) << 16))

/* Lengths on the sheet are thousandths of an inch, and those of the window are pixels. */
enum { COLUMNS = 3, CELL_WIDTH = 2580, CELL_HEIGHT = 1720, WINDOW_WIDTH = 744, WINDOW_HEIGHT = 992, OBJECT_SIZE = 1024 };

static const uint32_t palette[] = {RGB(78, 121, 167), RGB(230, 159, 87), RGB(118, 170, 148), RGB(176, 143, 180)};

static const char sheet[] =
    "release 8; vantile(units=2 color=16777215 print.filename='gallery.pdf' print.margin.left=250 print.margin.right=250"
    "  print.margin.top=250 print.margin.bottom=250) detail(height=0) summary(height=10320)"
    "table(column=(type=char(8) name=region dbname='region') column=(type=char(2) name=quarter dbname='quarter')"
    "  column=(type=number name=orders dbname='orders') column=(type=number name=sales dbname='sales'))"
    "text(band=summary x='5400' y='9150' width='2200' height='600' color='5263440' font.face='Arial' font.height='-9' background.mode='1'"
    "  text='Sales of three regions in four quarters, shown by each of the 17 types of graphs')"
    "data('East', 'Q1', 12, 22, 'East', 'Q2', 19, 28, 'East', 'Q3', 14, 18, 'East', 'Q4', 27, 31,"
    "  'North', 'Q1', 24, 41, 'North', 'Q2', 35, 52, 'North', 'Q3', 29, 38, 'North', 'Q4', 38, 55,"
    "  'West', 'Q1', 41, 58, 'West', 'Q2', 47, 74, 'West', 'Q3', 52, 66, 'West', 'Q4', 57, 86)";

static const char byQuarter[] = "series='region' category='quarter' values='sum(sales for graph)'";
static const char inTotal[] = "category='quarter' values='sum(sales for graph)'";
static const char byOrders[] = "series='region' category='orders' values='sales'";

/* In the order in which definitions number the types, from 1. */
static const struct {
  const char* title;
  const char* data;
} types[BGR_GRAPH_TYPE_COUNT] = {
    {"Area", byQuarter},
    {"Bar", byQuarter},
    {"3-D bar", byQuarter},
    {"Solid bar", byQuarter},
    {"Stacked bar", byQuarter},
    {"Solid stacked bar", byQuarter},
    {"Column", byQuarter},
    {"3-D column", byQuarter},
    {"Solid column", byQuarter},
    {"Stacked column", byQuarter},
    {"Solid stacked column", byQuarter},
    {"Line", byQuarter},
    {"Pie", inTotal},
    {"Scatter", byOrders},
    {"3-D area", byQuarter},
    {"3-D line", byQuarter},
    {"3-D pie", inTotal},
};

static void addGraph(VnWindow window, int index) {
  char object[OBJECT_SIZE];
  snprintf(object, sizeof object,
           "create graph(band=summary name=gr_%d graphtype='%d' title='%s' %s x='%d' y='%d' width='%d' height='%d' border='0' legend='%d'"
           " color='5263440' backcolor='16777215' shadecolor='15658734' series.label='' category.label='' values.label='')",
           index, index + 1, types[index].title, types[index].data, index % COLUMNS * CELL_WIDTH, index / COLUMNS * CELL_HEIGHT, CELL_WIDTH,
           CELL_HEIGHT, types[index].data == inTotal ? BGR_LEGEND_RIGHT : BGR_LEGEND_BOTTOM);
  vnModify(window, object);
}

/* Returns a color with three quarters of the intensity. */
static uint32_t darker(uint32_t color) { return color - (color >> 2 & RGB(0x3F, 0x3F, 0x3F)); }

static void colorGraph(BgrGraph* graph) {
  const int type = BGR_GetGraphType(graph);
  if (type == BGR_PIE || type == BGR_PIE_3D) {
    for (int item = 1; item <= BGR_GetItemCount(graph, 1); item++) {
      BGR_SetItemColor(graph, 1, item, palette[item - 1]);
      BGR_SetItemShadeColor(graph, 1, item, darker(palette[item - 1]));
    }
    return;
  }
  for (int series = 1; series <= BGR_GetSeriesCount(graph); series++) {
    BGR_SetSeriesColor(graph, series, palette[series - 1]);
    BGR_SetSeriesShadeColor(graph, series, darker(palette[series - 1]));
    BGR_SetSeriesBkColor(graph, series, darker(darker(palette[series - 1])));
    if (type == BGR_LINE || type == BGR_SCATTER) BGR_SetSeriesBitmapEnum(graph, series, BGR_MARKER_SOLID_CIRCLE);
  }
}

/* The notification does not say which graph is new, so all that exist are colored. */
static void onNotification(VnWindow window, int notification) {
  if (notification != VNN_GRAPHCREATED) return;

  for (int index = 0; index < BGR_GRAPH_TYPE_COUNT; index++) {
    char name[OBJECT_SIZE];
    snprintf(name, sizeof name, "gr_%d", index);
    BgrGraph* const graph = (BgrGraph*)vnSendMessage(window, VNM_GRAPH, 0, (VnParam)name);
    if (graph) colorGraph(graph);
  }
}

int main(void) {
  const int hasScreen = vmStart();
  char error[VN_ERROR_SIZE];
  VnVantile* const vantile = vnCompile(sheet, error, NULL, 0);
  if (!vantile) {
    fprintf(stderr, "%s\n", error);
    return 1;
  }

  const VnWindow frame = vmFrame("Gallery", WINDOW_WIDTH, WINDOW_HEIGHT);
  const VnWindow window = vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE, 0, 0, WINDOW_WIDTH, WINDOW_HEIGHT, frame, 1, 0, vantile);
  vnSendMessage(window, VNM_CALLBACK, 0, (VnParam)onNotification);
  for (int index = 0; index < BGR_GRAPH_TYPE_COUNT; index++) addGraph(window, index);

  if (vnSendMessage(window, VNM_PRINT, /* without dialogs */ 1, 0) != VN_OK || !vmSavePicture(window, "gallery.png")) {
    fputs("The gallery cannot be written to the current folder.\n", stderr);
    return 1;
  }
  return hasScreen ? vmRun() : 0;
}
