// What a small change costs in a window with a million rows, compared with the same change among ten thousand, and what many changes cost
// compared with a few. A change includes the repaint.
#include <array>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "platform/controls/controls.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

using namespace platform;
using namespace vn;

constexpr long fewRows = 10'000;
constexpr long rowsPerGroup = 100;

enum class RowHeight { fixed, growsWithText };

// A report of rows in groups, or a plain list of rows.
enum class Style { report, list };

std::string definition(Style style, RowHeight height) {
  const std::string autosize = height == RowHeight::growsWithText ? " height.autosize=yes" : "";
  const std::string group =
      "group(level=1 by=('dept') header.height=18 trailer.height=20) "
      "compute(band=trailer.1 name=total expression='sum(amount for group 1)' x='70' y='1' height='16' width='90' font.face='Arial' "
      "font.height='-9')";
  return "release 8; vantile(units=1) detail(height=18" + autosize +
         ") table(column=(type=long name=dept dbname='dept') column=(type=long name=amount dbname='amount') "
         "column=(type=char(200) name=note dbname='note')) "
         "column(band=detail name=dept id=1 x='0' y='1' height='16' width='60' font.face='Arial' font.height='-9') "
         "column(band=detail name=amount id=2 x='70' y='1' height='16' width='60' tabsequence=10 font.face='Arial' font.height='-9') "
         "column(band=detail name=note id=3 x='140' y='1' height='16' width='200' tabsequence=20 font.face='Arial' font.height='-9'" +
         autosize + ") " + (style == Style::report ? group : "");
}

// Every seventh note takes up several lines.
std::string noteOf(long row) { return row % 7 ? "a short note" : std::string(size_t(40 + row % 80), 'x') + " and a word"; }

// The fixture is never destroyed, because the window system's static data may be gone by then. The cursor is on a row in the middle.
template <long rowCount, Style style, RowHeight height>
WindowFixture& sharedFixture() {
  static WindowFixture* const shared = [] {
    auto* const fixture = new WindowFixture(definition(style, height), {700, 600}, WS_VSCROLL);
    Rows& rows = *viewOf(fixture->vantile()).rows;
    for (long row = 0; row < rowCount; row++) {
      const std::string note = noteOf(row);
      rows.append(std::array<Cell, 3>{Cell(double(row / rowsPerGroup)), Cell(double(row % 97)), Cell::text(note)});
    }
    arrangeRows(fixture->vantile());
    fixture->send(VNM_SCROLLTOROW, 0, rowCount / 2);
    fixture->settle();
    fixture->window.showWindow(SW_HIDE);
    return fixture;
  }();
  return *shared;
}

// Hides the window that the previous measurement has used, because only what is visible is painted.
void showOnly(const WindowFixture& fixture) {
  static Window shown;
  if (shown) shown.showWindow(SW_HIDE);
  shown = fixture.window;
  shown.showWindow(SW_SHOW);
  shown.setFocus();
  shown.updateWindow();
}

template <long rowCount, RowHeight height>
void acceptTypedValue(benchmark::State& state) {
  WindowFixture& report = sharedFixture<rowCount, Style::report, height>();
  showOnly(report);
  const auto storedValue = [&] { return int(viewOf(report.vantile()).cells(rowCount / 2 - 1)[2].number()); };
  int value = storedValue();
  for (auto _ : state) {
    value = value % 90 + 1;
    report.editWindow().sendMessage(EM_SETSEL, 0, -1);
    report.person.type(std::to_string(value));
    if (report.send(VNM_ACCEPTTEXT) != VN_DONE) state.SkipWithError("the text was rejected");
    report.window.updateWindow();
  }
  if (storedValue() != value) state.SkipWithError("the value was not stored");
}

template <long rowCount, RowHeight height>
void changeColor(benchmark::State& state) {
  const WindowFixture& report = sharedFixture<rowCount, Style::report, height>();
  showOnly(report);
  static bool isRed = false;
  for (auto _ : state) {
    isRed = !isRed;
    if (!report.modify(isRed ? "amount.color='255'" : "amount.color='0'")) state.SkipWithError("the color was not changed");
    report.window.updateWindow();
  }
}

template <long rowCount>
void resizeWindow(benchmark::State& state) {
  const WindowFixture& list = sharedFixture<rowCount, Style::list, RowHeight::growsWithText>();
  showOnly(list);
  static int step = 0;
  for (auto _ : state) {
    step = (step + 1) % 20;
    list.window.moveWindow(0, 0, 680 + step, 580 + step);
    list.window.updateWindow();
  }
}

template <int objectCount>
const WindowFixture& windowWithTexts() {
  static const WindowFixture* const shared = [] {
    std::string texts;
    for (int i = 0; i < objectCount; i++) {
      texts += "text(band=header name=t" + std::to_string(i) + " text='x' x='" + std::to_string(i * 10) + "' y='0' width='9' height='9') ";
    }
    return new WindowFixture("release 8; vantile(units=1) header(height=10) detail(height=10) " + texts);
  }();
  return *shared;
}

// All colors are set by one list of statements. The time must grow with the number of objects, and not with its square.
template <int objectCount>
void colorAllObjects(benchmark::State& state) {
  const WindowFixture& texts = windowWithTexts<objectCount>();
  showOnly(texts);

  static bool isRed = false;
  for (auto _ : state) {
    isRed = !isRed;
    std::string statements;
    for (int i = 0; i < objectCount; i++) statements += "t" + std::to_string(i) + (isRed ? ".color=255 " : ".color=0 ");
    if (!texts.modify(statements)) state.SkipWithError("the colors were not changed");
    texts.window.updateWindow();
  }
}

// The same with a list of its own for each object, as a program may do it.
template <int objectCount>
void colorObjectsOneByOne(benchmark::State& state) {
  const WindowFixture& texts = windowWithTexts<objectCount>();
  showOnly(texts);

  static bool isRed = false;
  for (auto _ : state) {
    isRed = !isRed;
    for (int i = 0; i < objectCount; i++) {
      if (!texts.modify("t" + std::to_string(i) + (isRed ? ".color=255" : ".color=0"))) state.SkipWithError("a color was not changed");
    }
    texts.window.updateWindow();
  }
}

const Compare changeComparisons[] = {
    Compare({"change: a typed value among a million rows", "among ten thousand", 3, acceptTypedValue<oneMillion, RowHeight::fixed>,
             acceptTypedValue<fewRows, RowHeight::fixed>}),
    Compare({"change: a typed value among a million growing rows", "among ten thousand", 3,
             acceptTypedValue<oneMillion, RowHeight::growsWithText>, acceptTypedValue<fewRows, RowHeight::growsWithText>}),
    Compare({"change: a color of a million rows", "of ten thousand", 2, changeColor<oneMillion, RowHeight::fixed>,
             changeColor<fewRows, RowHeight::fixed>}),
    Compare({"change: a color of a million growing rows", "of ten thousand", 2, changeColor<oneMillion, RowHeight::growsWithText>,
             changeColor<fewRows, RowHeight::growsWithText>}),
    Compare({"change: the colors of 20,000 objects", "of 2,000", 40, colorAllObjects<20'000>, colorAllObjects<2'000>}),
    Compare(
        {"change: the colors of 20,000 objects, one by one", "of 2,000", 40, colorObjectsOneByOne<20'000>, colorObjectsOneByOne<2'000>}),
    Compare(
        {"change: the window's size over a million growing rows", "over ten thousand", 3, resizeWindow<oneMillion>, resizeWindow<fewRows>}),
};

}  // namespace
