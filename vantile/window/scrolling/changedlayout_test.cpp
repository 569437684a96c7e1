// The layout, the groups and their sums are brought up to date after a change instead of being computed again. After any sequence of
// changes they must be those of a Vantile that is given the same rows afresh.
#include <gtest/gtest.h>

#include <memory>
#include <span>
#include <sstream>
#include <string>

#include "platform/testing/seededruns.h"
#include "vantile/render/layout/layoutbuilder.h"
#include "vantile/syntax/writer.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {
namespace {

constexpr int stepsPerRun = 30;
constexpr int maxAmount = 20;

const std::string growingDetail = "detail(height=20 height.autosize=yes) ";
const std::string summary =
    "summary(height=25) compute(band=summary name=total expression='sum(amount for all)' x='0' y='0' width='80' height='18') ";
const std::string group =
    "group(level=1 by=('int(amount / 5)') header.height=15 trailer.height=18) "
    "compute(band=trailer.1 name=subtotal expression='sum(amount for group 1)' x='0' y='0' width='80' height='16') ";
const std::string pageGroups =
    "group(level=1 by=('int(amount / 10)') header.height=8 newpage=yes resetpagecount=yes) "
    "group(level=2 by=('amount') trailer.height=12) "
    "compute(band=trailer.2 name=subtotal expression='avg(amount for group 2)' x='0' y='0' width='80' height='10') ";

const std::string textGroups =
    "group(level=1 by=('left(note, 9)') trailer.height=9) group(level=2 by=('note', 'mod(amount, 3)') header.height=11 newpage=yes) "
    "compute(band=trailer.2 name=subtotal expression='cumulativesum(amount / 3 for group 2)' x='0' y='0' width='80' height='8') ";

// A row without a note has no height, and the copy of the note moves up where the note is short.
const std::string vanishingDetail =
    "detail(height=0 height.autosize=yes) "
    "compute(band=detail name=copied expression='note' x='60' y='18' width='90' height='0' height.autosize=yes slideup=allabove) ";

const std::string statements[] = {
    growingDetail + summary,
    growingDetail + group,
    growingDetail + pageGroups + summary,
    group + summary,
    pageGroups,
    summary,
    vanishingDetail + group,
    vanishingDetail + pageGroups,
    vanishingDetail + textGroups + summary,
    vanishingDetail + summary,
    textGroups,
};

std::string makeDefinition(const std::string& furtherStatements) {
  return TestTable{.columns = {{"amount", "long", "", "update=yes"}, {"note", "char(100)", "height.autosize=yes"}},
                   .table = "update='notes'",
                   .statements = furtherStatements}
      .definition();
}

std::string randomNote(platform::RandomSource& random) {
  std::string note;
  for (int words = random.oneIn(2) ? 1 : random.between(0, 12); words > 0; words--) note += "word ";
  return note;
}

void appendRandomRow(VnInstance& vantile, platform::RandomSource& random) {
  const std::string note = randomNote(random);
  const Cell cells[] = {Cell(double(random.between(0, maxAmount))), Cell::text(note)};
  viewOf(vantile).rows->append(cells);
}

struct ChangeStep {
  const WindowFixture& fixture;
  platform::RandomSource& random;

  // This is -1 if there are no rows.
  long row;
};

constexpr const char* sortOrders[] = {"amount A", "amount D, note A", "note D"};
constexpr const char* filters[] = {"", "amount > 4", "amount < 15"};
constexpr const char* modifications[] = {
    "amount.color='255'",
    "amount.color='0'",
    "amount.visible='0'",
    "amount.visible='1~tif(amount > 7, 1, 0)'",
    "vantile.detail.height=0",
    "amount.color='0~tif(sum(amount for all) > 99, 255, 0)'",
    "note.background.color='0~tif(amount > 5, 255, 65535)'",
    "note.width='120'",
    "note.width='58'",
    "note.height.autosize=no",
    "note.height.autosize=yes",
    "note.font.height='-14'",
    "note.visible='1~tif(amount > 7, 1, 0)'",
    "vantile.detail.height=24",
    "vantile.header.height=30",
};

void setItem(const ChangeStep& step) {
  if (step.row < 0) return;
  if (step.random.oneIn(2))
    storeItem(step.fixture.vantile(), step.row, 1, double(step.random.between(0, maxAmount)));
  else
    storeItem(step.fixture.vantile(), step.row, 2, randomNote(step.random));
}

// The row goes to any place, which is the end if there is no such row.
template <VnBuffer from>
void moveRow(const ChangeStep& step) {
  const int row = from == VNB_PRIMARY ? int(step.row) + 1 : 1;
  const int before = step.random.between(0, 20);
  vnRowsMove(step.fixture.window.id(), row, row, from, step.fixture.window.id(), before, VNB_PRIMARY, VN_ROWS_MOVE);
}

struct Change {
  const char* name;
  void (*apply)(const ChangeStep& step);
};

constexpr Change changes[] = {
    {"set an item", setItem},
    {"set another item", setItem},
    {"insert a row", [](const ChangeStep& step) { insertRow(step.fixture.vantile(), step.row); }},
    {"append a row", [](const ChangeStep& step) { insertRow(step.fixture.vantile(), -1); }},
    {"remove a row",
     [](const ChangeStep& step) {
       if (step.row >= 0) removeRow(step.fixture.vantile(), step.row);
     }},
    {"move a row", moveRow<VNB_PRIMARY>},
    {"restore a deleted row", moveRow<VNB_DELETED>},
    {"sort",
     [](const ChangeStep& step) {
       setSort(step.fixture.vantile(), step.random.pick(sortOrders));
       arrangeRows(step.fixture.vantile());
     }},
    {"filter",
     [](const ChangeStep& step) {
       setFilter(step.fixture.vantile(), step.random.pick(filters));
       arrangeRows(step.fixture.vantile());
     }},
    {"modify", [](const ChangeStep& step) { step.fixture.modify(step.random.pick(modifications)); }},
    {"resize the window", [](const ChangeStep& step) { step.fixture.window.moveWindow(0, 0, 300, step.random.between(10, 250)); }},
    {"select a row", [](const ChangeStep& step) { step.fixture.send(VNM_SELECTROW, 1, step.row + 1); }},
    {"give a row its own height",
     [](const ChangeStep& step) {
       if (step.row >= 0) vnSetDetailHeight(step.fixture.window.id(), int(step.row) + 1, int(step.row) + 1, step.random.oneIn(2) ? 0 : 50);
     }},
};

// Returns a Vantile with the same definition and the same rows, which have the same heights.
std::unique_ptr<VnInstance> copyOf(VnInstance& vantile) {
  auto copy = makeVantile(writeSyntax(vantile));
  const View& view = viewOf(vantile);
  for (long row = 0; row < view.rowCount(); row++) {
    viewOf(*copy).rows->append(std::span(view.cells(row) + 1, std::size_t(view.rows->columnCount())));

    // Once any row has had a height of its own, a page need no longer hold whole rows only.
    if (view.heightsVersion() > 0) viewOf(*copy).setCustomHeight(row, view.customHeight(row));
  }
  return copy;
}

std::string describeLayout(VnInstance& vantile, const Layout& layout) {
  std::ostringstream text;
  text << "height " << layout.height();
  for (long row = 0; row < layout.rowCount(); row++) {
    text << "\nrow " << row << " at " << layout.detailTop(row) << " height " << layout.rowHeight(row) << " headers "
         << layout.firstHeaderLevel(row) << " sums";
    for (const char* const sum : {"total", "subtotal"})
      if (vantile.findObject(sum)) text << ' ' << evaluate(vantile, sum, row);
  }
  for (const Page& page : layout.pages())
    text << "\npage " << page.number << '/' << page.numberInSection << (page.startsSection ? "s" : "") << " row " << page.firstRow << " at "
         << page.top;
  return text.str();
}

TEST(ChangedLayout, EqualsOneMadeAfresh) {
  platform::forEachSeed(60, [](platform::RandomSource& random) {
    const std::string definition = makeDefinition(random.pick(statements));
    const WindowFixture fixture(definition, {300, 150}, platform::WS_VSCROLL);
    VnInstance& vantile = fixture.vantile();
    for (int row = random.between(0, 60); row > 0; row--) appendRandomRow(vantile, random);
    arrangeRows(vantile);

    std::string log = definition;
    for (int step = 0; step < stepsPerRun && !testing::Test::HasFailure(); step++) {
      const long rowCount = viewOf(vantile).rowCount();
      const long row = rowCount > 0 ? long(random.below(std::size_t(rowCount))) : -1;
      const Change& change = random.pick(changes);
      log += "\n" + std::string(change.name) + " " + std::to_string(row);
      change.apply({fixture, random, row});

      // Several changes can come together.
      if (random.oneIn(3)) continue;
      const auto fresh = copyOf(vantile);
      const Target target = screenTargetOf(vantile);
      ASSERT_EQ(describeLayout(vantile, *screenLayout(vantile)), describeLayout(*fresh, buildLayout(*fresh, viewOf(*fresh), target)))
          << log;
    }
  });
}

// A color, a code table, the selection and the current row are no part of the rows either.
TEST(ChangedLayout, NoticesChangesOutsideTheRows) {
  const TestTable table{
      .columns = {{"amount"}, {"kind", "char(100)", "height.autosize=yes edit.codetable=yes", "values='short~tA'"}},
      .data = "1, 'A', 2, 'A', 3, 'A'",
      .statements =
          "detail(height=20 height.autosize=yes) footer(height=40) "
          "compute(band=footer name=red x='0' y='0' width='9' height='9' expression='sum(if(describe(~\"amount.color~\") = ~\"255~\", "
          "amount, 0) for all)') "
          "compute(band=footer name=selected x='0' y='0' width='9' height='9' expression='sum(if(isselected(), amount, 0) for page)') "
          "compute(band=footer name=current x='0' y='0' width='9' height='9' expression='sum(if(getrow() = currentrow(), amount, 0) for "
          "all)')"};
  const WindowFixture fixture(table.definition());
  VnInstance& vantile = fixture.vantile();
  const auto sums = [&] { return evaluate(vantile, "red") + " " + evaluate(vantile, "selected") + " " + evaluate(vantile, "current"); };
  EXPECT_EQ(sums(), "0 0 1");

  fixture.modify("amount.color='255'");
  fixture.send(VNM_SELECTROW, 1, 2);
  vnSetCurrentRowCol(fixture.window.id(), 3, 1);
  EXPECT_EQ(sums(), "6 2 3");

  const long height = screenLayout(vantile)->height();
  vnSetColumnValue(fixture.window.id(), 2, 0, "a text that takes up more than a single line", /*isValue=*/0);
  storeItem(vantile, 0, 1, 5.0);
  EXPECT_GE(screenLayout(vantile)->height(), height + 3 * 15);
}

}  // namespace
}  // namespace vn
