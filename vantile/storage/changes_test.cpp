// These tests of rows/transfer stand here because a Vantile gets its partner by loading saved rows.

#include "vantile/rows/transfer/changes.h"

#include <gtest/gtest.h>

#include <limits>
#include <memory>
#include <random>
#include <string>

#include "hostapi/formats/datetime.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/storage/savedrows.h"

namespace vn {
namespace {

using namespace std::string_literals;

// Writes each row's name and its status, with "|" between the primary, delete and filter buffers.
std::string buffersOf(VnInstance& vantile) {
  constexpr const char* statusMarks[] = {"", "*", "+", "+*"};
  const Rows& rows = *viewOf(vantile).rows;
  std::string text;
  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      text += std::string(row.cells()[2].text()) + statusMarks[row.hasFlag(Row::modified) + 2 * row.hasFlag(Row::isNew)] + " ";
    }
    if (buffer != Rows::filtered) text += "| ";
  }
  return text;
}

std::string changesOf(VnInstance& vantile) {
  std::string blob;
  EXPECT_GT(getChanges(vantile, blob), 0);
  return blob;
}

std::string replaced(std::string text, std::string_view from, std::string_view to) {
  return text.replace(text.find(from), from.size(), to);
}

struct ChangeBlobs : EmployeeFixture {
  // Returns a Vantile without a connection that has all the rows of `vantile`, with their state.
  std::unique_ptr<VnInstance> makePartner() {
    auto partner = makeVantile(definition);
    const auto storage = std::make_shared<Storage>();
    EXPECT_TRUE(putRows(*storage, *vantile, RowState::kept) && takeRows(storage, *partner, RowState::kept));
    return partner;
  }

  static void insertEmployee(VnInstance& into, double id, const char* name) {
    const long row = insertRow(into, atEnd);
    storeItem(into, row, idColumn, id);
    storeItem(into, row, nameColumn, name);
  }
};

TEST_F(ChangeBlobs, OneChangedItemHasTheseBytes) {
  retrieveAll();
  std::string blob;
  EXPECT_EQ(getChanges(*vantile, blob), VNC_NOTCHANGES);

  storeItem(*vantile, 1, salaryColumn, 260.0);
  ASSERT_EQ(getChanges(*vantile, blob), 178);
  EXPECT_TRUE(blob.starts_with("\0\0\0\x14Korquill ChangeBlob\0\0\0\0\x0CVersion 8.0\0\0\0\0\x04\0\0\0\x10\0\0\0\x04\0\0\0\x0C"s));
  EXPECT_EQ(blob.substr(89, 14), "\0\0\0\x01\x40\0\0\0\0\x02\0\0\0\x02"s);
  EXPECT_EQ(blob.substr(130, 18), "\0\x40\x70\x40\0\0\0\0\0\x02\x40\x6F\x40\0\0\0\0\0"s);
  EXPECT_EQ(getStateStatus(*vantile).substr(24, 28), "\0\0\0\x0CMorvick 7.0\0\0\0\0\x04RSM\0\0\0\0\x01"s);
}

TEST_F(ChangeBlobs, PartnerEditsAndLearnsThatItsChangesWereSaved) {
  retrieveAll();
  const auto client = makePartner();
  insertEmployee(*client, 7, "Gus");
  storeItem(*client, 0, nameColumn, "Amy");
  storeItem(*client, 2, salaryColumn, 1.0);
  storeItem(*client, 4, salaryColumn, 2.0);
  storeItem(*client, 5, nameColumn, "Flo");
  removeRow(*client, 4);
  removeRow(*client, 2);
  ASSERT_TRUE(setFilter(*client, "id <> 6"));
  arrangeRows(*client);

  ASSERT_EQ(setChanges(*vantile, changesOf(*client)), VN_OK);
  EXPECT_EQ(buffersOf(*vantile), "Amy* O'Neil Dee Gus+* | Cid* Eve* | Flo* ");
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select name from emp order by id"), "Amy O'Neil Dee Flo Gus ");

  // A second update neither deletes the rows again nor makes the Vantile forget what the first has saved.
  takeLog();
  ASSERT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(takeLog(), "");
  storeItem(*vantile, 1, nameColumn, "Oz");
  ASSERT_EQ(setChanges(*client, changesOf(*vantile)), VN_OK);
  EXPECT_EQ(buffersOf(*client), "Amy Oz* Dee Gus | | Flo ");

  // The row that the client has inserted is recognized from now on.
  storeItem(*client, 3, nameColumn, "Guy");
  ASSERT_EQ(setChanges(*vantile, changesOf(*client)), VN_OK);
  EXPECT_EQ(buffersOf(*vantile), "Amy Oz* Dee Guy* | | Flo ");
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
}

TEST_F(ChangeBlobs, RefusedBlobChangesNothing) {
  retrieveAll();
  const auto client = makePartner();
  const auto stranger = makePartner();
  storeItem(*client, 0, nameColumn, "Amy");
  storeItem(*stranger, 0, nameColumn, "Ada");
  const std::string blob = changesOf(*client);

  EXPECT_EQ(setChanges(*vantile, ""), VNC_NOTCHANGES);
  EXPECT_EQ(setChanges(*vantile, replaced(blob, "Version 8.0", "Version 9.0")), VNC_NOTCHANGES);
  EXPECT_EQ(setChanges(*vantile, replaced(blob, "FILTER", "FALTER")), VNC_NOTCHANGES);
  EXPECT_EQ(setChanges(*makeVantile(replaced(definition, "type=number", "type=long")), blob), VNC_COLUMNSDIFFER);
  storeItem(*vantile, 5, nameColumn, "Flo");
  EXPECT_EQ(setChanges(*vantile, blob), VNC_OUTOFSTEP);
  EXPECT_EQ(buffersOf(*vantile), "Ann O'Neil Cid Dee Eve Flo* | | ");

  getStateStatus(*vantile);
  EXPECT_EQ(setChanges(*vantile, replaced(blob, "Version 8.0", "VERSION 7.5")), VN_OK);
  getStateStatus(*vantile);
  EXPECT_EQ(setChanges(*vantile, changesOf(*stranger)), VNC_OUTOFSTEP);
  EXPECT_EQ(buffersOf(*vantile), "Amy* O'Neil Cid Dee Eve Flo* | | ");
}

TEST_F(ChangeBlobs, WhatTheUserTypesWhileThePartnerSavesIsNotTakenForSaved) {
  retrieveAll();
  const auto client = makePartner();
  storeItem(*vantile, 1, nameColumn, "Oz");
  ASSERT_EQ(setChanges(*client, changesOf(*vantile)), VN_OK);
  getStateStatus(*client);
  storeItem(*client, 0, nameColumn, "Amy");
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(setChanges(*client, changesOf(*vantile)), VNC_OUTOFSTEP);
  EXPECT_EQ(buffersOf(*client), "Amy* Oz* Cid Dee Eve Fin | | ");
}

TEST_F(ChangeBlobs, AViewerTakesOneChangeAfterTheOther) {
  retrieveAll();
  const auto viewer = makePartner();
  for (const char* name : {"Oz", "Ole"}) {
    storeItem(*vantile, 1, nameColumn, name);
    EXPECT_EQ(setChanges(*viewer, changesOf(*vantile)), VN_OK) << name;
  }
}

TEST_F(ChangeBlobs, OldestVersionAnnouncesAnOriginalWithTagZero) {
  retrieveAll();
  const auto client = makePartner();
  storeItem(*client, 1, salaryColumn, 260.0);
  const std::string blob = replaced(replaced(changesOf(*client), "Version 8.0", "Morvick 7.0"), "\x02\x40\x6F\x40", "\0\x40\x6F\x40"s);

  ASSERT_EQ(setChanges(*vantile, blob), VN_OK);
  const Rows& rows = *viewOf(*vantile).rows;
  EXPECT_EQ(rows.row(1).cells()[salaryColumn].number(), 260);
  EXPECT_EQ(rows.original(rows.row(1), salaryColumn).number(), 250);
}

struct ChangeBlobValues : testing::Test {
  static constexpr const char* definition =
      "release 8; table(column=(type=decimal(2) dbname='a') column=(type=char(40) dbname='b') column=(type=timestamp dbname='c') "
      "column=(type=real dbname='d') "
      "column=(type=ulong dbname='e') column=(type=datetime dbname='f') column=(type=time dbname='g') column=(type=long dbname='h') "
      "column=(type=number dbname='i') update=\"t\")";

  ChangeBlobValues() {
    const VnDateTime moment = *vm::makeDateTime(2025, 3, 4, 5, 6, 7, 8);
    appendValues(*viewOf(*sender).rows,
                 std::vector<DbValue>{Decimal{-123456789012345678, 2}, "a text that is not short", "0x01", 0.1, 4e9, moment});
    storeItem(*sender, 0, 7, *vm::parseDateTime(vm::ProgramText("9:30"), vm::DateKind::time));
    storeItem(*sender, 0, 8, -5.0);
    storeItem(*sender, 0, 9, std::numeric_limits<double>::max());
    storeItem(*sender, 0, 4, {});
  }

  const std::unique_ptr<VnInstance> sender = makeVantile(definition);
};

TEST_F(ChangeBlobValues, AllTypesButTimestampsArrive) {
  const auto receiver = makeVantile(definition);
  ASSERT_EQ(setChanges(*receiver, changesOf(*sender)), VN_OK);

  const Rows& sent = *viewOf(*sender).rows;
  const Rows& received = *viewOf(*receiver).rows;
  EXPECT_TRUE(received.row(0).cells()[3].isNull());
  for (const int column : {1, 2, 4, 5, 6, 7, 8, 9}) {
    const VnValueType type = columnAt(*sender, column)->type.type;
    EXPECT_TRUE(cellsEqual(received.row(0).cells()[column], sent.row(0).cells()[column], type)) << column;
    EXPECT_TRUE(cellsEqual(received.original(received.row(0), column), sent.original(sent.row(0), column), type)) << column;
    EXPECT_EQ(received.isChanged(received.row(0), column), sent.isChanged(sent.row(0), column)) << column;
  }

  storeItem(*sender, 0, 8, 2.5);
  std::string blob;
  EXPECT_EQ(getChanges(*sender, blob), VNE_STORAGE) << "a fraction in a long column must not arrive as another number";
}

TEST_F(ChangeBlobValues, DamagedBlobIsTakenWholeOrNotAtAll) {
  const std::string blob = changesOf(*sender);
  const auto receiver = makeVantile(definition);
  Rows& rows = *viewOf(*receiver).rows;
  for (std::size_t size = 0; size < blob.size(); size++) ASSERT_LT(setChanges(*receiver, blob.substr(0, size)), 0) << size;

  std::mt19937 random(1);
  for (int run = 0; run < 10000; run++) {
    std::string damaged = blob;
    damaged[random() % blob.size()] = char(random());
    rows.clear();
    if (setChanges(*receiver, damaged) != VN_OK) {
      ASSERT_TRUE(rows.lastId() == 0 && rows.sources().empty()) << run;
    }
  }
}

}  // namespace
}  // namespace vn
