#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "platform/controls/filedialog.h"
#include "platform/controls/messagebox.h"
#include "vantile/host/graph/scriptcall.h"
#include "vantile/host/graph/testing/graphfixture.h"
#include "vantile/window/testing/scriptcalls.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

struct ScriptCase {
  VmFunction function;
  std::vector<VmValue> arguments;

  // The result, followed by the values that null arguments have afterwards.
  const char* outcome;
};

std::string callOnObject(VmObject* object, VmFunction function, const std::vector<VmValue>& arguments, VmHost* host = nullptr) {
  const int count = int(arguments.size());
  const std::unique_ptr<VmCall, decltype(&vmCallFree)> call(vmCallNew(host, object, arguments.data(), count), vmCallFree);
  const char* name = "";
  if (function(call.get(), count) != VM_CALL_DONE) return vmCallError(call.get(), &name) ? std::string("error in ") + name : "failed";

  std::string outcome = valueText(*vmCallValue(call.get(), VM_RESULT));
  for (int place = 1; place <= count; place++)
    if (arguments[place - 1].isNull) outcome += " " + valueText(*vmCallValue(call.get(), place));
  return outcome;
}

const VmValue one = numberValue(1);
const VmValue two = numberValue(2);
const VmValue north = textValue("North");
const VmValue variable = nullValue();

VmValue colorKind(BgrColorKind kind) { return numberValue(kind, BGR_ENUM_COLOR_KIND); }

// These run in order on the averages of salesWithGraph().
std::vector<ScriptCase> casesForBothForms() {
  return {
      {fngrCategoryCount, {}, "3"},
      {fngrCategoryName, {two}, "2"},
      {fngrCategoryName, {numberValue(9)}, ""},
      {fngrFindCategory, {numberValue(3)}, "3"},
      {fngrSeriesCount, {}, "2"},
      {fngrSeriesName, {two}, "South"},
      {fngrFindSeries, {textValue("north")}, "-1"},
      {fngrFindSeries, {nullValue(VMT_TEXT)}, "null null"},
      {fngrDataCount, {north}, "2"},
      {fngrGetData, {one, one}, "7.5"},
      {fngrGetData, {one, variable}, "-1 null"},
      {fngrGetDataValue, {one, one, nullValue(VMT_NUMBER)}, "1 7.5"},
      {fngrGetDataValue, {two, one, nullValue(VMT_TEXT), numberValue(BGR_Z)}, "1 South"},
      {fngrGetDataValue, {one, one, nullValue(VMT_DATE)}, "-1 null"},
      {fngrSetDataPieExplode, {one, one, numberValue(40)}, "1"},
      {fngrGetDataPieExplode, {one, one, variable}, "1 40"},
      {fngrSetSeriesStyle, {north, colorKind(BGR_SHADE_COLOR), numberValue(77)}, "1"},
      {fngrSeriesStyleColor, {north, colorKind(BGR_SHADE_COLOR), variable}, "1 77"},
      {fngrSetSeriesStyle, {north, numberValue(3, BGR_ENUM_PATTERN)}, "1"},
      {fngrSetSeriesStyle, {north, numberValue(1, VMT_BOOLEAN)}, "1"},
      {fngrSeriesStyleBool, {north, nullValue(VMT_BOOLEAN)}, "1 true"},
      {fngrSeriesStyleFillPat, {north, nullValue(BGR_ENUM_PATTERN)}, "1 3"},
      {fngrSetSeriesStyle, {north, numberValue(4, BGR_ENUM_MARKER)}, "1"},
      {fngrSeriesStyleSymType, {north, variable}, "1 4"},
      {fngrSetSeriesStyle, {north, numberValue(2, BGR_ENUM_LINE_STYLE), numberValue(3)}, "1"},
      {fngrSeriesStyleLine, {north, variable, variable}, "1 2 3"},
      {fngrSetSeriesStyle, {textValue("East"), one}, "-1"},
      {fngrSetDataStyle, {two, one, colorKind(BGR_LINE_COLOR), numberValue(88)}, "1"},
      {fngrDataStyleColor, {two, one, colorKind(BGR_LINE_COLOR), variable}, "1 88"},
      {fngrSetDataStyle, {two, one, numberValue(5, BGR_ENUM_PATTERN)}, "1"},
      {fngrDataStyleFillPat, {two, one, variable}, "1 5"},
      {fngrSetDataStyle, {two, one, numberValue(6, BGR_ENUM_MARKER)}, "1"},
      {fngrDataStyleSymType, {two, one, variable}, "1 6"},
      {fngrSetDataStyle, {two, one, numberValue(1, BGR_ENUM_LINE_STYLE)}, "1"},
      {fngrDataStyleLine, {two, one, variable}, "1 1"},
      {fngrResetDataColors, {two, one}, "1"},
      {fngrDataStyleFillPat, {two, one, variable}, "1 0"},
      {fngrClipboard, {}, "1"},
      {fngrSaveAs, {textValue(""), numberValue(VNSAVE_CLIPBOARD - 1), numberValue(0, VMT_BOOLEAN)}, "1"},
  };
}

struct GraphScripts : testing::Test {
  void run(VmObject* object, const std::vector<ScriptCase>& cases, const std::vector<VmValue>& firstArguments = {}) {
    int index = 0;
    for (ScriptCase each : cases) {
      each.arguments.insert(each.arguments.begin(), firstArguments.begin(), firstArguments.end());
      EXPECT_EQ(callOnObject(object, each.function, each.arguments), each.outcome) << "case " << index++;
      called.insert(each.function);
    }
  }

  WindowFixture fixture{salesWithGraph(averagesByRegion).definition(), {500, 200}};
  const VnWindow window = fixture.window.id();
  const OwnedGraph graph{BGR_CopyGraph(graphNamed(window)), BGR_DestroyGraph};
  const ScriptObject vantile = makeScriptObject(VMO_VANTILE, window);
  const ScriptObject control = makeScriptObject(VMO_GRAPH, window, graph.get());
  std::set<VmFunction> called;
};

TEST_F(GraphScripts, AllWorkOnAGraphControl) {
  run(control.get(), casesForBothForms());
  run(control.get(), {{fngrReset, {numberValue(BGR_RESET_ALL)}, "1"}, {fngrImportClipboard, {two}, "2"}});
  EXPECT_EQ(graphDataText(graph.get()), "South: 1=4 3=6");

  fixture.person.moveTo(fixture.window, {400, 100});
  BGR_SetSeriesSort(graph.get(), BGR_UNSORTED);
  BGR_SetCategorySort(graph.get(), BGR_UNSORTED);
  run(control.get(), {{fngrAddSeries, {textValue("East")}, "2"},
                      {fngrInsertSeries, {north, one}, "1"},
                      {fngrDeleteSeries, {textValue("East")}, "1"},
                      {fngrAddCategory, {numberValue(9)}, "3"},
                      {fngrInsertCategory, {numberValue(8), one}, "1"},
                      {fngrDeleteCategory, {numberValue(3)}, "1"},
                      {fngrAddData, {one, numberValue(50), numberValue(9)}, "3"},
                      {fngrInsertData, {two, one, numberValue(60)}, "1"},
                      {fngrDeleteData, {two, two}, "1"},
                      {fngrModifyData, {one, one, numberValue(70)}, "1"},
                      {fngrModifyData, {one, one, north}, "-1"},
                      {fngrImportString, {textValue("x\tWest\t8\t5"), one, one, two}, "1"},
                      {fngrImportFile, {textValue("missing.txt")}, "-5"},
                      {fngrObjectAtPointer, {variable, variable}, "0 0 0"}});
  EXPECT_EQ(graphDataText(graph.get()), "North: 8=70 1=null 9=50; South: 8=60 1=4; West: 8=5");

  int count = 0;
  for (; const VmMethod* const method = graph::graphFunctionAt(count); count++)
    EXPECT_TRUE(called.contains(method->function)) << method->name;
  EXPECT_EQ(count, 40);

  // This kind of object takes x first.
  run(makeScriptObject(VMO_GRAPHDATA, 0, graph.get()).get(), {{fngrAddData, {numberValue(3), one, numberValue(33)}, "2"}});
  EXPECT_EQ(BGR_GetItemNumber(graph.get(), 3, 2, BGR_Y), 33);
}

TEST_F(GraphScripts, ThoseThatChangeNoDataWorkOnAVantile) {
  const platform::Bitmap before = fixture.window.picture();
  run(vantile.get(), casesForBothForms(), {textValue("GR")});
  EXPECT_FALSE(haveSamePixels(before, fixture.window.picture()));
  EXPECT_TRUE(fixture.matchesFreshPainting());

  run(vantile.get(), {{fngrAddSeries, {north}, "-1"},
                      {fngrSeriesCount, {textValue("amount")}, "-1"},
                      {fngrGetData, {textValue("nosuch"), one, one}, "-1"},
                      {fngrSeriesCount, {}, "null"}});
}

TEST_F(GraphScripts, FindTheItemUnderThePointer) {
  BgrPoint point{0, 100};
  for (int type = 0, series = 0, item = 0; series != 2 || item != 3;) {
    ASSERT_LT(++point.x, 300);
    BGR_GetClickedObject(graphNamed(window), &point, &type, &series, &item);
  }

  fixture.person.moveTo(fixture.window, {200 + point.x, point.y});
  run(vantile.get(), {{fngrObjectAtPointer, {textValue("gr"), variable, variable}, "2 2 3"}});
  fixture.person.moveTo(fixture.window, {190, point.y});
  run(vantile.get(), {{fngrObjectAtPointer, {textValue("gr"), variable, variable}, "0 null null"}});
}

TEST(GraphInRepeatedBand, IsFoundUnderThePointerInEachRow) {
  const TestTable table = salesWithGraph(std::string(averagesByRegion) + "band=detail height='150'");
  WindowFixture fixture(table.definition(), {500, 302});
  fixture.modify("vantile.detail.height=150");
  for (const int top : {0, 150}) {
    fixture.person.moveTo(fixture.window, {260, top + 60});
    EXPECT_EQ(MethodCall(fngrObjectAtPointer, fixture.window.id(), {textValue("gr"), variable, variable}).outcome(), "2") << top;
  }
}

TEST_F(GraphScripts, AskForFilesUnlessTheHostIsRestricted) {
  const ScriptHost restricted(vmHostNew(VMH_RESTRICTED), vmHostFree);
  EXPECT_EQ(callOnObject(control.get(), fngrImportFile, {north}, restricted.get()), "error in ImportFile");
  EXPECT_EQ(callOnObject(control.get(), fngrSaveAs, {}, restricted.get()), "error in SaveAs");

  fixture.person.answer(platform::IDCANCEL);
  run(control.get(), {{fngrImportFile, {textValue("")}, "-3"}});

  const std::string file = testing::TempDir() + "graphscripts" + std::to_string(getpid()) + ".txt";
  const auto chooseFile = [&](platform::Dialog dialog) {
    dialog.setDlgItemText(platform::fileNameEditId, file);
    fixture.person.press(platform::VK_RETURN);
  };
  fixture.person.onNextModal(chooseFile);
  run(control.get(), {{fngrSaveAs, {}, "1"}});

  // The file has headings, which are no numbers. A file from the dialog is always imported from its first row.
  fixture.person.onNextModal(chooseFile);
  run(control.get(), {{fngrImportFile, {textValue(""), two}, "-1"}, {fngrImportFile, {textValue(file.c_str()), two}, "3"}});
  std::remove(file.c_str());
}

}  // namespace
}  // namespace vn
