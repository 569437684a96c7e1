#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "include/kqvne80_graphpages.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/propertysheet.h"
#include "platform/testing/seededruns.h"
#include "platform/window/input.h"
#include "platform/window/testing/person.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/placeholder.h"
#include "vantile/graph/model/settings.h"
#include "vantile/host/graph/access.h"
#include "vantile/host/graph/pages/names.h"

namespace vn::graph {
namespace {

using namespace platform;

// The controls of the Graph page, of the axis pages and of the Text page.
enum { legendId = 1517, overlapId = 1527, gapId, titleId, previewId = 1547, categorySortId = 1555, galleryId = 1557, gapSpinId = 1559 };
enum { elevationId = 1614, rotationId, perspectiveId, depthId = 1619 };
enum { axisTitleId = 1710, autoScaleId = 1712, maximumId = 1715, minimumId, roundToId, majorCountId = 1721, dropLinesId = 1723, gridId };
enum { frameId = 1743, unitId = 1795, dataTypeId };
enum { formatsId = 1902, textColorId = 1910, alignmentId = 1912, textRotationId, autoSizeId, formatId, sampleId, expressionId = 1919 };
enum { moreId = 1920, textObjectId, faceId = 1923, fontStyleId, heightId };

std::shared_ptr<LiveGraph> graphWithData() {
  constexpr Size size{600, 400};
  Graph graph = newGraph(size);
  makePlaceholders(graph, DataMode::threeSampleSeries);
  graph.dataMode = DataMode::real;
  graph.title = "Sales";
  return LiveGraph::create(graph, size);
}

struct GraphPages : testing::Test {
  using Steps = std::function<void()>;

  const Graph& graph() const { return live->graph(); }

  // These run the sheet and perform the steps in it.
  int run(int (*show)(VnWindow, const BgrDialogRequest*), int subject, const Steps& steps) {
    person.onNextModal([&](Window modal) {
      sheet = modal;
      person.wait(0);
      steps();
    });
    const BgrDialogRequest request{handleOf(*live), subject, subject};
    return show(0, &request);
  }
  int onGraphPage(const Steps& steps) { return run(BGR_GraphDefDlg, 0, steps); }
  int onAxisPage(int axisCode, const Steps& steps) { return run(BGR_GraphAXDlg, axisCode, steps); }
  int onTextPage(int textObject, const Steps& steps) { return run(BGR_GraphTextDlg, textObject, steps); }

  Window page() const {
    for (const Window child : sheet.children().front().children()) {
      if (child.isWindowVisible()) return child;
    }
    return {};
  }

  Window control(int id) const { return page().getDlgItem(id); }
  std::string textOf(int id) const { return control(id).getWindowText(); }
  bool isEnabled(int id) const { return control(id).isWindowEnabled(); }
  std::string pictureOf(int id) const { return control(id).picture().toDib(); }
  void click(int id) { person.click(control(id), {5, 5}); }
  void pressButton(int id) { person.click(sheet.getDlgItem(id), {5, 5}); }
  void turnPages(int count) {
    for (int turn = 0; turn < count; turn++) person.press(VK_TAB, MK_CONTROL);
  }

  void type(int id, std::string_view text) {
    click(id);
    person.press(VK_HOME);
    person.press(VK_END, MK_SHIFT);
    person.type(text);
  }

  void choose(int id, const char* name) {
    Window list = control(id);
    if (list.getClass().name == "combobox") {
      person.click(list, {list.getClientRect().right - 10, 10});
      list = list.children().back();
    }
    const Param index = list.sendMessage(LB_FINDSTRINGEXACT, LB_ERR, param(name));
    ASSERT_NE(index, LB_ERR) << name;
    list.sendMessage(LB_SETTOPINDEX, index);
    person.click(list, {10, int((index - list.sendMessage(LB_GETTOPINDEX)) * list.sendMessage(LB_GETITEMHEIGHT)) + 5});
  }

  std::string itemsOf(int id) const {
    std::string items;
    for (int index = 0; !getListText(control(id), index).empty(); index++) items += getListText(control(id), index) + "|";
    return items;
  }

  // Returns the texts of the message boxes that the steps bring up, each followed by "|".
  std::string messagesOf(const Steps& steps) {
    person.modals.clear();
    steps();
    std::string texts;
    for (const ModalRecord& modal : person.modals) texts += modal.text + "|";
    return texts;
  }
  std::string enter(int id, std::string_view text) {
    return messagesOf([&] {
      type(id, text);
      person.press(VK_TAB);
    });
  }

  Person person;
  std::shared_ptr<LiveGraph> live = graphWithData();
  Window sheet;
};

TEST(GraphNames, EveryAngleHasTheNameOfItsRange) {
  const struct {
    int angle;
    const char* name;
  } cases[] = {{-450, "45 Degrees Right"}, {-4050, "45 Degrees Right"}, {3600, "(None)"},           {1, "45 Degrees Left"},
               {451, "90 Degrees Left"},   {1800, "90 Degrees Left"},   {1801, "90 Degrees Right"}, {3149, "90 Degrees Right"}};
  for (const auto& [angle, name] : cases) EXPECT_EQ(nameOf(NameTable::rotations, rotationOfAngle(angle)), name) << angle;
}

TEST_F(GraphPages, ThePreviewFollowsEachChangeAndOnlyOkChangesTheGraph) {
  const Steps changes[] = {
      [&] {
        type(gapId, "300");
        click(gapSpinId);
      },
      [&] { choose(galleryId, "3D Column"); },
      [&] { enter(titleId, "Profit"); },
      [&] { choose(legendId, "Right"); },
      [&] { choose(categorySortId, "Descending"); },
      [&] { click(elevationId); },
      [&] {
        person.drag(control(rotationId), {90, 8}, {400, 8});
      },
      [&] {
        person.click(control(perspectiveId), {8, 60});
      },
  };
  const auto changeAllAndPress = [&](int button) {
    EXPECT_FALSE(sheet.getDlgItem(IDAPPLY).isWindowEnabled());
    for (const Steps& change : changes) {
      const std::string before = pictureOf(previewId);
      change();
      EXPECT_TRUE(pictureOf(previewId) != before) << "change " << &change - changes;
    }
    EXPECT_TRUE(sheet.getDlgItem(IDAPPLY).isWindowEnabled());

    // Enter stores a text that is still being typed.
    type(depthId, "250");
    person.press(button == IDOK ? VK_RETURN : VK_ESCAPE);
  };

  EXPECT_EQ(onGraphPage([&] { changeAllAndPress(IDCANCEL); }), 0);
  EXPECT_EQ(graph().type, BGR_COLUMN);
  EXPECT_EQ(graph().title, "Sales");

  EXPECT_EQ(onGraphPage([&] { changeAllAndPress(IDOK); }), 1);
  EXPECT_EQ(graph().type, BGR_COLUMN_3D);
  EXPECT_EQ(graph().title, "Profit");
  EXPECT_EQ(graph().legendPosition, BGR_LEGEND_RIGHT);
  EXPECT_EQ(findCategory(graph(), "E"), 1);
  EXPECT_EQ((std::vector{graph().gapPercent, graph().elevation, graph().rotation, graph().perspective, graph().depthPercent}),
            (std::vector{305, 15, 90, 12, 250}));
}

TEST_F(GraphPages, WrongPercentagesAreExplainedOneAfterTheOther) {
  onGraphPage([&] {
    EXPECT_EQ(enter(overlapId, "150"), "");
    EXPECT_EQ(enter(gapId, "1200"), "Entry '1200' not valid!\n\nGap must be a whole percentage.|");
    EXPECT_EQ(getFocus(), control(gapId));
    EXPECT_EQ(enter(overlapId, "-5"), "Entry '-5' not valid!\n\nOverlap must be a whole percentage.|");
    EXPECT_EQ(messagesOf([&] { turnPages(1); }), "Entry '-5' not valid!\n\nOverlap must be a whole percentage.|");

    choose(galleryId, "3D Pie");
    EXPECT_FALSE(isEnabled(overlapId));
    EXPECT_EQ(enter(depthId, "5"), "Entry '5' not valid!\n\nDepth must be a whole number between 10 and 500.|");
    EXPECT_EQ(messagesOf([&] { pressButton(IDHELP); }), "Error loading KQSYS.DLL|");
    pressButton(IDAPPLY);

    type(depthId, "x");
    pressButton(IDCANCEL);
    EXPECT_EQ(person.modals.size(), 1u);
  });
  EXPECT_EQ((std::vector{graph().overlapPercent, graph().gapPercent, graph().depthPercent}), (std::vector{100, 999, 10}));
}

TEST_F(GraphPages, AnAxisPageEnablesWhatSuitsTheType) {
  const struct {
    int type;
    int axisCode;
    std::vector<int> enabled;
  } cases[] = {
      {BGR_PIE_3D, BGR_VALUE_AXIS, {}},
      {BGR_COLUMN, BGR_SERIES_AXIS, {}},
      {BGR_LINE_3D, BGR_SERIES_AXIS, {axisTitleId, frameId}},
      {BGR_LINE, BGR_CATEGORY_AXIS, {axisTitleId, dropLinesId, dataTypeId}},
      {BGR_SCATTER, BGR_CATEGORY_AXIS, {axisTitleId, autoScaleId, roundToId, dropLinesId, dataTypeId}},
      {BGR_BAR_STACKED, BGR_VALUE_AXIS, {axisTitleId, autoScaleId, roundToId}},
  };
  live->change().allowsDataTypeChange = 1;
  for (const auto& test : cases) {
    setType(live->change(), test.type);
    std::vector<int> enabled;
    onAxisPage(test.axisCode, [&] {
      for (const int id : std::vector<int>{axisTitleId, autoScaleId, minimumId, roundToId, dropLinesId, frameId, unitId, dataTypeId}) {
        if (isEnabled(id)) enabled.push_back(id);
      }
    });
    EXPECT_EQ(enabled, test.enabled) << test.type;
  }
}

TEST_F(GraphPages, TypedBoundsAreCheckedAndSurviveAutomaticScaling) {
  constexpr int threePixelsWide = 3 * 256;
  live->change().axes[BGR_VALUE_AXIS].majorGridLine = threePixelsWide + BGR_LINE_SOLID;
  onAxisPage(BGR_VALUE_AXIS, [&] {
    EXPECT_EQ(sheet.getWindowText(), "Value Axis");
    EXPECT_EQ(itemsOf(dataTypeId), "Number|Date|Time|DateTime|");
    EXPECT_EQ(enter(roundToId, "5x"), "Entry '5x' not valid!|");
    EXPECT_EQ(enter(roundToId, "2.5"), "");
    EXPECT_EQ(enter(majorCountId, "65536"), "Entry '65536' not valid!|");
    EXPECT_EQ(enter(majorCountId, "4"), "");
    choose(gridId, "Dot");

    click(autoScaleId);
    EXPECT_EQ(enter(minimumId, "100"), "Entry '100' not valid!\n\nMinimum Value must be a valid value less than Maximum Value.|");
    EXPECT_EQ(enter(minimumId, "20"), "");
    EXPECT_EQ(enter(maximumId, "10"), "Entry '10' not valid!\n\nMaximum Value must be a valid value greater than Minimum Value.|");
    EXPECT_EQ(enter(maximumId, "2000"), "");

    // The way round leads past the preview, which scales the axis.
    click(autoScaleId);
    EXPECT_EQ(textOf(minimumId), "");
    turnPages(5);
    click(autoScaleId);
    EXPECT_EQ(textOf(minimumId), "20");
    pressButton(IDOK);
  });
  const Axis& axis = graph().axes[BGR_VALUE_AXIS];
  EXPECT_EQ((std::vector{axis.minimum, axis.maximum, axis.roundTo}), (std::vector{20.0, 2000.0, 2.5}));
  EXPECT_EQ((std::vector{axis.autoScale, axis.majorDivisions, axis.majorGridLine}), (std::vector{0, 4, threePixelsWide + BGR_LINE_DOT}));
}

TEST_F(GraphPages, OnlyAChosenDataTypeRemovesData) {
  live->change().allowsDataTypeChange = 1;
  onAxisPage(BGR_VALUE_AXIS, [&] {
    choose(dataTypeId, "Date");
    EXPECT_EQ(itemsOf(unitId), "Years|Months|Days|Default|");
    choose(dataTypeId, "DateTime");
    choose(unitId, "Hours");
    click(autoScaleId);
    EXPECT_EQ(enter(minimumId, "2025-03-04 10:30:00"), "");
    EXPECT_EQ(enter(maximumId, "2025-03-04 17:00:00"), "");
    turnPages(5);
    EXPECT_EQ(textOf(minimumId), "2025-03-04 10:30:00");
    pressButton(IDOK);
  });
  EXPECT_EQ(graph().axes[BGR_VALUE_AXIS].roundToUnit, BGR_UNIT_HOURS);
  EXPECT_EQ(graph().axes[BGR_VALUE_AXIS].latest.value().hour, 17);
  EXPECT_TRUE(graph().series.front().items.empty());

  makePlaceholders(live->change(), DataMode::threeSampleSeries);
  live->change().dataMode = DataMode::real;
  onGraphPage([&] {
    choose(galleryId, "Line");
    choose(galleryId, "Column");
    pressButton(IDOK);
  });
  EXPECT_EQ(graph().axes[BGR_VALUE_AXIS].dataType, BGR_DATA_DATETIME);
  EXPECT_EQ(graph().series.front().items.size(), 5u);
}

TEST_F(GraphPages, TheSampleFollowsEachChangeOfAText) {
  live->change().texts[BGR_TEXT_LEGEND].displayFormat = "(@@@@@@@@)";
  live->change().texts[BGR_TEXT_LEGEND].font.escapement = 300;
  const Steps changes[] = {
      [&] { choose(faceId, "Courier New"); }, [&] { choose(fontStyleId, "Bold Italic"); },         [&] { type(heightId, "10"); },
      [&] { choose(textColorId, "Navy"); },   [&] { choose(textRotationId, "45 Degrees Right"); }, [&] { type(expressionId, "value * 2"); },
      [&] { type(formatId, "0.00"); },
  };
  onTextPage(BGR_TEXT_LEGEND, [&] {
    EXPECT_EQ(textOf(alignmentId), "Auto");
    EXPECT_FALSE(isEnabled(alignmentId) || isEnabled(textRotationId) || isEnabled(heightId));
    choose(textObjectId, "Value Axis Text");
    EXPECT_EQ(textOf(heightId), "15");
    click(autoSizeId);
    for (const Steps& change : changes) {
      const std::string before = pictureOf(sampleId);
      change();
      EXPECT_TRUE(pictureOf(sampleId) != before) << "change " << &change - changes;
    }
    turnPages(5);
    EXPECT_EQ(textOf(heightId), "10");
    pressButton(IDOK);
  });

  const TextFormat& text = graph().texts[BGR_TEXT_VALUE_LABELS];
  EXPECT_EQ(text.font.faceName + " " + text.expression + " " + text.displayFormat, "Courier New value * 2 0.00");
  EXPECT_EQ((std::vector<int>{text.font.height, text.font.weight, text.font.italic, text.font.escapement, text.autoSize}),
            (std::vector{-13, FW_BOLD, 1, 3150, 0}));
  EXPECT_EQ(text.ink.color, 0x800000u);

  // Looking at a text changes nothing, even where the lists have no item for its settings.
  EXPECT_EQ(graph().texts[BGR_TEXT_LEGEND].displayFormat, "(@@@@@@@@)");
  EXPECT_EQ(graph().texts[BGR_TEXT_LEGEND].font.escapement, 300);
}

TEST_F(GraphPages, AnExpressionIsAcceptedQuotedOrRefused) {
  setType(live->change(), BGR_PIE);
  live->change().texts[BGR_TEXT_PIE_LABELS].expression = "value";
  onTextPage(BGR_TEXT_VALUE_LABELS, [&] {
    EXPECT_EQ(itemsOf(textObjectId), "Title|Legend|Pie Graph Labels|");
    type(expressionId, "5\" nails");
    EXPECT_EQ(messagesOf([&] { choose(textObjectId, "Legend"); }), "Expression is not valid:\n\n5\" nails|Entry '5\" nails' not valid!|");
    EXPECT_EQ(chosenCode(control(textObjectId)), BGR_TEXT_TITLE);

    // A title is not about a series, so this word is no expression there.
    type(expressionId, "series");
    choose(textObjectId, "Pie Graph Labels");
    type(formatId, "0.0");
    person.onNextModal([&](Window) { person.type("category\r"); });
    click(moreId);
    EXPECT_EQ(textOf(formatId), "[General]");
    EXPECT_EQ(messagesOf([&] { click(formatsId); }), "Error loading library: kqvnp80.dll|");
    pressButton(IDOK);
  });
  EXPECT_EQ(graph().texts[BGR_TEXT_TITLE].expression, "\"series\"");
  EXPECT_EQ(graph().texts[BGR_TEXT_PIE_LABELS].expression, "category");
}

TEST_F(GraphPages, InvalidRequestsAndDestroyedGraphsFail) {
  const BgrDialogRequest request{handleOf(*live), BGR_AXIS_COUNT, BGR_TEXT_OBJECT_COUNT};
  EXPECT_EQ(BGR_GraphAXDlg(0, &request), BGR_FAILED);
  EXPECT_EQ(BGR_GraphTextDlg(0, &request), BGR_FAILED);
  EXPECT_EQ(BGR_Graph3DDlg(0, nullptr), BGR_FAILED);
  EXPECT_EQ(BGR_GetPropertyPages(nullptr), BGR_NO_PAGE_REQUEST);
  EXPECT_TRUE(person.modals.empty());

  const Steps destroyAndApply = [&] {
    live.reset();
    pressButton(IDOK);
  };
  EXPECT_EQ(run(BGR_GraphGalleryDlg, 0, destroyAndApply), BGR_FAILED);
  BgrPageRequest pages{};
  pages.graph = request.graph;
  EXPECT_EQ(BGR_GetPropertyPages(&pages), BGR_NO_PAGE_GRAPH);
}

TEST_F(GraphPages, RandomInputNeverLosesData) {
  constexpr int stepsInRun = 60;
  const int keys[] = {VK_DOWN, VK_DOWN, VK_UP, VK_END, VK_NEXT, VK_TAB};
  const char* const texts[] = {"", "0", "7", "999", "-1", "1e308", "99999999999", "value", "\"", "~", "0.0%"};
  forEachSeed(3, [&](RandomSource& random) {
    live = graphWithData();
    onGraphPage([&] {
      for (int step = 0; step < stepsInRun; step++) {
        const Window target = random.pick(page().children());
        target.setFocus();
        const bool takesText = getFocus().getClass().name == "edit";
        if (takesText) getFocus().sendMessage(EM_SETSEL, 0, -1);
        takesText ? person.type(random.pick(texts)) : person.press(random.pick(keys));
        if (target.getClass().name == "button") person.press(VK_SPACE);
        if (random.oneIn(4)) turnPages(1);
        if (random.oneIn(8)) pressButton(IDAPPLY);
      }
    });
    EXPECT_TRUE(live->render());
    EXPECT_EQ(sumOf(graph().series.at(0)) + sumOf(graph().series.at(1)) + sumOf(graph().series.at(2)), 830 + 1625 + 4075);
  });
}

std::vector<Param> sheetMessages;

Param recordingSheetProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == BGR_SHEET_ENABLE_PAGE) sheetMessages.push_back(wParam);
  if (message == BGR_SHEET_DISABLE_PAGE) sheetMessages.push_back(-wParam);
  return defWindowProc(window, message, wParam, lParam);
}

TEST_F(GraphPages, AnApplicationShowsThePagesInASheetOfItsOwn) {
  resetData(live->change(), BGR_RESET_ALL);
  int applyCount = 0;
  BgrPageRequest request{};
  request.graph = handleOf(*live);
  request.selector = BGR_PAGE_AXIS;
  request.subSelector = BGR_CATEGORY_AXIS;
  request.onApply = [](void* count) { ++*static_cast<int*>(count); };
  request.onApplyArgument = &applyCount;
  ASSERT_EQ(BGR_GetPropertyPages(&request), BGR_DONE);
  EXPECT_STREQ(request.pages[request.startPage].title, "Category Axis");
  EXPECT_EQ(request.pages[0].proc, KQBGraphDefDlgProc);
  EXPECT_EQ(BGR_GetSeriesCount(request.workingCopy), 3);

  registerClass({.name = "recordingsheet", .proc = recordingSheetProc});
  const Window parent = createWindow({.className = "recordingsheet", .style = WS_POPUP | WS_VISIBLE, .width = 800, .height = 600});
  const DialogProc proc = [](Dialog page, unsigned message, Param w, Param l) { return KQBGraphDefDlgProc(page.id(), message, w, l); };
  const DialogTemplate content(*Library::loadLibrary("kqvne80"), request.pages[0].templateId);
  sheetMessages.clear();
  const Dialog page = createDialog(content, parent, proc, request.pages[0].parameter);
  EXPECT_EQ(sheetMessages, (std::vector<Param>{-4, 5, 6}));

  const Notify apply{parent, PSN_APPLY};
  page.setDlgItemText(titleId, "Empty");
  EXPECT_EQ(page.sendMessage(WM_NOTIFY, 0, param(&apply)), 0);
  EXPECT_EQ(request.applied, 1);
  EXPECT_EQ(graph().title, "Empty");
  EXPECT_TRUE(graph().series.empty());

  // A page that outlives its request does no harm.
  BGR_FreePropertyPages(&request);
  EXPECT_EQ(request.workingCopy, nullptr);
  page.sendMessage(WM_NOTIFY, 0, param(&apply));
  EXPECT_EQ(applyCount, 1);
}

}  // namespace
}  // namespace vn::graph
