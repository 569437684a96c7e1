// Tests of the row streams, and of the exported functions that save and load rows.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>

#include "hostapi/formats/datetime.h"
#include "include/kqvne80.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/storage/testing/storagetools.h"
#include "vantile/host/storagehandle.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/storage/savedrows.h"
#include "vantile/storage/values.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using platform::scratchFile;

constexpr const char* letterTable =
    "release 8; vantile() table(column=(type=char(20) update=yes key=yes name=name dbname='name') "
    "column=(type=long update=yes name=qty dbname='qty') update='t' arguments=(('who', string), ('ids', numberlist), ('day', date))) "
    "detail(height=20) column(band=detail id=1 name=name x='0' y='0' width='90' height='18' tabsequence=10) ";
const std::string fourLetters = letterTable + std::string("data('a', 1, 'b', null, 'c', 3, 'd', 4)");

std::string hexOf(std::string_view bytes) {
  std::string hex;
  for (const unsigned char byte : bytes) hex += {"0123456789ABCDEF"[byte / 16], "0123456789ABCDEF"[byte % 16]};
  return hex;
}

// Lists the three buffers of a letterTable, for example "1:a 2:x<b | 3:c |". The original of a changed name follows the "<".
std::string listBuffers(VnInstance& vantile) {
  const Rows& rows = *viewOf(vantile).rows;
  std::string list;
  for (const Rows::Buffer buffer : {Rows::primary, Rows::deleted, Rows::filtered}) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      list += std::to_string(row.id()) + ":" + std::string(row.cells()[1].text());
      list += rows.isChanged(row, 1) ? "<" + std::string(rows.original(row, 1).text()) + " " : " ";
    }
    if (buffer != Rows::filtered) list += "| ";
  }
  return list;
}

// Leaves a changed row in each buffer: "2:B<b | 1:A<a | 4:D<d 3:c ".
void changeLetters(VnInstance& vantile) {
  storeItem(vantile, 0, 1, std::string("A"));
  storeItem(vantile, 1, 1, std::string("B"));
  storeItem(vantile, 1, 2, 2.0);
  storeItem(vantile, 3, 1, std::string("D"));
  removeRow(vantile, 0);
  setFilter(vantile, "qty < 3");
  arrangeRows(vantile);
  viewOf(vantile).arguments = {std::string("Ann"), DbValue(), *vm::makeDateTime(2024, 2, 5)};
}

std::shared_ptr<Storage> savedRowsOf(VnInstance& vantile, RowState state) {
  auto storage = std::make_shared<Storage>();
  EXPECT_TRUE(putRows(*storage, vantile, state));
  return storage;
}

TEST(RowStream, HasTheDocumentedBytes) {
  const auto vantile = makeVantile(
      "release 8; vantile() table(column=(type=date name=due dbname='due') column=(type=decimal(2) name=price dbname='price')) "
      "data(2024-02-05, 12.5)");
  const auto storage = savedRowsOf(*vantile, RowState::dropped);
  EXPECT_EQ(outlineOf(*storage), "data neststg() original_data");

  const std::string& data = *storage->stream("data");
  ASSERT_EQ(data.size(), 197u);
  EXPECT_EQ(hexOf(data.substr(0, 12)), hexOf("DAT080") + "000003000000");
  EXPECT_EQ(hexOf(data.substr(53, 10)),
            "1A000000"
            "1000" +
                hexOf("due") + "00");
  EXPECT_EQ(hexOf(data.substr(147)),
            "100000000A02"
            "01000000"
            "FFFFFFFF"
            "0C000000"
            "000000007C000105FF000000"
            "10000000"
            "00000200E20400000000000000000000");
}

// In older files, the first cell of a row can have a value, and an argument more digits than a double.
TEST(RowStream, OfAnOlderFileIsRead) {
  const auto vantile = makeVantile(
      "release 8; vantile() table(column=(type=long name=qty dbname='qty') arguments=(('least', number))) detail(height=20) data(3)");
  viewOf(*vantile).arguments = {5.0};
  const auto storage = savedRowsOf(*vantile, RowState::dropped);
  std::string data = *storage->stream("data");

  constexpr std::size_t argumentSize = 1 + 2 + 4 + 8;  // its type, the mark of a single value, the length, the value
  constexpr std::size_t rowSize = 4 + 4 + 4;
  data.replace(data.size() - argumentSize, argumentSize, std::string("\x0A\xFF\xFF\x10\0\0\0", 7) + std::string(16, '\1'));
  data.replace(data.find(std::string("\xFF\xFF\xFF\xFF\4\0\0\0\3\0\0\0", rowSize)), 4, std::string("\1\0\0\0\5", 5));
  storage->createStream("data") = data;

  ASSERT_TRUE(takeRows(storage, *vantile, RowState::dropped));
  EXPECT_EQ(viewOf(*vantile).cells(0)[1].number(), 3);
  EXPECT_TRUE(std::holds_alternative<std::monostate>(viewOf(*vantile).arguments[0]));
}

TEST(RowStream, EveryValueSurvivesInBothByteOrders) {
  using enum VnValueType;
  const struct {
    VnValueType type;
    Cell value;
    std::size_t size;
  } cases[] = {
      {character, Cell::text(""), 1},
      {character, Cell::text("longer than a cell"), 19},
      {timestamp, Cell::text("0x00000000000007D1"), 32},
      {number, 0.1, 8},
      {number, Cell::ofNumber(std::numeric_limits<double>::max()), 8},
      {real, 0.1, 4},
      {long_, -2147483648.0, 4},
      {ulong, 4294967295.0, 4},
      {long_, 2.5, 8},
      {ulong, -1.0, 8},
      {decimal, Decimal{INT64_MIN, 4}, 16},
      {decimal, 1e30, 8},
      {dateTime, *vm::makeDateTime(1899, 12, 31, 23, 59, 58, 123456), 12},
  };
  for (const ByteOrder order : {ByteOrder::little, ByteOrder::big}) {
    for (const auto& [type, value, size] : cases) {
      std::string bytes;
      ByteWriter out(bytes, order);
      putValue(out, value, type);
      SCOPED_TRACE(hexOf(bytes));
      EXPECT_EQ(bytes.size(), size);
      const auto read = takeValue(bytes, type, order);
      EXPECT_TRUE(read && cellsEqual(*read, value, type) && read->number() == value.number());
      EXPECT_FALSE(takeValue(bytes.substr(0, size - 1), type, order));
    }
  }
  EXPECT_FALSE(takeValue(std::string("\0\0\0\0\x7C\0\1\x1E\xFF\0\0\0", 12), date, ByteOrder::little)) << "30 February";
}

TEST(RowStream, IsReadInTheOtherByteOrder) {
  const auto storage = std::make_shared<Storage>();
  ByteWriter out(storage->createStream("data"), ByteOrder::big);
  out.putBytes({"DAT080\1\0", 8});
  out.put<std::uint32_t>(2);
  out.putZeros(47 + 41);
  out.put<std::uint32_t>(4);
  out.putBytes({"\x0C\0", 2});
  for (const std::int32_t number : {1, -1, 4, 258}) out.put(number);

  const auto vantile = makeVantile("release 8; vantile() table(column=(type=long name=n dbname='n'))");
  EXPECT_TRUE(takeRows(storage, *vantile, RowState::dropped));
  EXPECT_EQ(evaluate(*vantile, "n"), "258");
}

TEST(RowStream, SurvivesDamage) {
  const std::string table =
      "release 8; vantile() table(column=(type=char(20) name=s dbname='s' update=yes) column=(type=datetime name=d dbname='d') "
      "column=(type=decimal(2) name=m dbname='m') "
      "column=(type=real name=r dbname='r') column=(type=timestamp name=t dbname='t') column=(type=blob name=b dbname='b') update='t' "
      "sort='d A, m D, r A, s A' "
      "arguments=(('who', string), ('day', date))) ";
  const auto saved = makeVantile(table);
  const DbValue values[] = {std::string("a text of some length"), *vm::makeDateTime(2024, 2, 5), Decimal{125, 2}, 0.5, std::string("0x01")};
  for (int row = 0; row < 4; row++) appendValues(*viewOf(*saved).rows, values);
  storeItem(*saved, 1, 3, Decimal{1, 2});
  removeRow(*saved, 0);
  viewOf(*saved).arguments = {values[0], values[1]};

  const auto storage = savedRowsOf(*saved, RowState::kept);
  const auto loaded = makeVantile(table);
  for (const char* name : {"data", "original_data", "RSM"}) {
    std::string& stream = *storage->stream(name);
    const std::string intact = stream;
    for (std::size_t size = 0; size < intact.size(); size++) {
      stream = intact.substr(0, size);
      EXPECT_FALSE(takeRows(storage, *loaded, RowState::kept)) << name << " " << size;
    }
    platform::forEachChangedByte(intact, [&](const std::string& damaged) {
      stream = damaged;
      const bool isLoaded = takeRows(storage, *loaded, RowState::kept);
      EXPECT_TRUE(isLoaded ? viewOf(*loaded).rowCount() == 3 : viewOf(*loaded).rowCount() <= 3);
    });
    stream = intact;
  }
}

TEST(RowStream, RefusesInvalidIdsAndOtherColumns) {
  const auto vantile = makeVantile(fourLetters);
  const auto storage = savedRowsOf(*vantile, RowState::kept);
  for (const char* columns :
       {"column=(type=char(21) name=a dbname='a') column=(type=long name=b dbname='b')", "column=(type=char(20) name=a dbname='a')",
        "column=(type=char(20) name=a dbname='a') column=(type=ulong name=b dbname='b')"})
    EXPECT_FALSE(takeRows(storage, *makeVantile("release 8; vantile() table(" + std::string(columns) + ")"), RowState::kept)) << columns;

  // The first row has 18 bytes of state and three cells.
  constexpr std::size_t secondId = 12 + 3 * 47 + 4 + (18 + 4 + 6 + 8) + 2;
  for (const RowId id : {0u, 1u, (1u << 28) + 1}) {
    ByteWriter(*storage->stream("data")).putAt(secondId, id);
    EXPECT_FALSE(takeRows(storage, *vantile, RowState::kept)) << id;
    EXPECT_EQ(listBuffers(*vantile), "1:a | | ");
  }
}

TEST(RowState, NamesTheSavedVantileAsTheSource) {
  const auto sender = makeVantile(fourLetters);
  changeLetters(*sender);
  const auto receiver = makeVantile(letterTable);
  ASSERT_TRUE(takeRows(savedRowsOf(*sender, RowState::kept), *receiver, RowState::kept));
  EXPECT_EQ(listBuffers(*receiver), "2:B<b | 1:A<a | 4:D<d 3:c ");

  Rows& rows = *viewOf(*receiver).rows;
  ASSERT_EQ(rows.sources().size(), 2u);
  EXPECT_EQ(rows.sources()[partnerSource].id, viewOf(*sender).rows->sourceId());
  EXPECT_EQ(rows.row(0).changeCount(), 4u) << "two columns, two changes";
  EXPECT_EQ(rows.row(0, Rows::filtered).changeCount(), 4u) << "two columns, one change, one move by the filter";

  storeItem(*receiver, 0, 2, 7.0);
  insertRow(*receiver, 1);
  EXPECT_EQ(rows.sources()[partnerSource].changes, 1u);
  EXPECT_EQ(rows.sources()[ownSource].changes, 2u);

  // The rows keep their origins when their own Vantile loads them again.
  ASSERT_TRUE(takeRows(savedRowsOf(*receiver, RowState::kept), *receiver, RowState::kept));
  EXPECT_EQ(rows.origin(rows.row(0)).source, partnerSource);
  EXPECT_EQ(rows.origin(rows.row(1)).source, ownSource);
  EXPECT_EQ(rows.origin(rows.row(1)).id, 5u);
}

using SavedEmployees = EmployeeFixture;

TEST_F(SavedEmployees, WithStateSendTheSameStatements) {
  retrieveAll();
  storeItem(*vantile, 1, nameColumn, std::string("Bob"));
  storeItem(*vantile, 2, salaryColumn, 5.0);
  storeItem(*vantile, 3, idColumn, 40.0);
  storeItem(*vantile, 4, nameColumn, DbValue());
  storeItem(*vantile, insertRow(*vantile, atEnd), idColumn, 7.0);
  insertRow(*vantile, atEnd);
  removeRow(*vantile, 0);
  setFilter(*vantile, "isnull(id) or id <> 5");
  arrangeRows(*vantile);

  const auto copy = makeConnectedVantile(definition);
  ASSERT_TRUE(takeRows(savedRowsOf(*vantile, RowState::kept), *copy, RowState::kept));
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  const std::string statements = takeLog();
  EXPECT_EQ(std::ranges::count(statements, '\n'), 6) << statements;

  ASSERT_TRUE(database.rollback());
  EXPECT_EQ(updateDatabase(*copy), VN_OK);
  EXPECT_EQ(takeLog(), statements);
}

TEST_F(SavedEmployees, CannotReplaceTheRowsOfARunningUpdate) {
  retrieveAll();
  const auto storage = savedRowsOf(*vantile, RowState::dropped);
  removeRow(*vantile, 0);
  reply = [&](int code, NotificationArgs arguments) {
    EXPECT_FALSE(isUpdatePreview(code, arguments) && takeRows(storage, *vantile, RowState::dropped));
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(viewOf(*vantile).rowCount(), 5);
}

TEST(SavedRows, AreNotFilteredOnceMoreByTheSameFilter) {
  const std::string table = "release 8; vantile() detail(height=20) table(column=(type=long name=price dbname='price') filter='price > ";
  const std::string aboveAverage = table + "avg(price for all)') ";
  WindowFixture saved(aboveAverage + "data(1, 2, 3, 10, 20, 40)");
  WindowFixture again(aboveAverage);
  WindowFixture other(table + "30') ");
  const auto visibleAndHidden = [](const WindowFixture& fixture) {
    const Rows& rows = *viewOf(fixture.vantile()).rows;
    return std::to_string(rows.count()) + "+" + std::to_string(rows.count(Rows::filtered));
  };

  for (const RowState state : {RowState::dropped, RowState::kept}) {
    const auto storage = std::make_shared<Storage>();
    ASSERT_TRUE(putRows(*storage, saved.vantile(), state));
    ASSERT_TRUE(takeRows(storage, again.vantile(), state));
    ASSERT_TRUE(putRows(*storage, again.vantile(), state));
    ASSERT_TRUE(takeRows(storage, again.vantile(), state));
    EXPECT_EQ(visibleAndHidden(again), "2+4");

    ASSERT_TRUE(takeRows(storage, other.vantile(), state));
    EXPECT_EQ(visibleAndHidden(other), "1+5");
  }

  // A filter that has been set, but not applied, still has to test the rows that are loaded.
  ASSERT_TRUE(setFilter(saved.vantile(), "price > 30"));
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, saved.vantile(), RowState::dropped));
  ASSERT_TRUE(takeRows(storage, other.vantile(), RowState::dropped));
  EXPECT_EQ(visibleAndHidden(other), "1+5");
}

// The application may keep a stream of its own beside the rows, whatever its name.
TEST(SavedRows, AreNotFilteredOnceMoreAfterAnyWayThroughAStorage) {
  const std::string aboveAverage =
      "release 8; vantile() detail(height=20) table(column=(type=long name=price dbname='price') filter='price > avg(price for all)') ";
  WindowFixture saved(aboveAverage + "data(1, 2, 3, 10, 20, 40)");
  WindowFixture loaded(aboveAverage);

  VnStorage storage{std::make_shared<Storage>()};
  VnStorage copy{std::make_shared<Storage>()};
  for (const VnStorage& target : {storage, copy}) target.storage->createStream("filter") = "own";
  ASSERT_EQ(vnSaveDataStorage(&storage, saved.window.id()), VN_OK);
  ASSERT_EQ(vnSaveDataCopyStorage(&copy, &storage, 0, 0), VN_OK);
  for (VnStorage* const source : {&storage, &copy}) {
    ASSERT_EQ(vnLoadDataStorage(source, loaded.window.id(), /*withState=*/0), VN_OK);
    EXPECT_EQ(loaded.send(VNM_ROWCOUNT), 2);
    ASSERT_TRUE(source->storage->stream("filter"));
    EXPECT_EQ(*source->storage->stream("filter"), "own");
  }
}

struct RowFile : testing::TestWithParam<StoredFile::Form> {
  WindowFixture saved{fourLetters};
  WindowFixture loaded{letterTable + std::string("data('z', 9)")};
  const std::string file = createFile("rows");

  RowFile() { changeLetters(saved.vantile()); }

  static std::string createFile(const char* name) {
    EXPECT_TRUE(StoredFile::create(scratchFile(name), GetParam()).value().commit());
    return scratchFile(name);
  }

  int save() { return vnSaveData(file.c_str(), saved.window.id()); }
  int load(const std::string& name) { return vnLoadData(name.c_str(), loaded.window.id()); }
};
INSTANTIATE_TEST_SUITE_P(BothForms, RowFile, testing::Values(StoredFile::compound, StoredFile::single));

TEST_P(RowFile, KeepsBuffersOriginalsAndArguments) {
  ASSERT_EQ(save(), VN_OK);
  ASSERT_EQ(load(file), VN_OK);
  EXPECT_EQ(listBuffers(loaded.vantile()), "1:B<b | 2:A<a | 3:D<d 4:c ");
  EXPECT_EQ(evaluate(loaded.vantile(), "who + string(day, ' yyyy-mm-dd')"), "Ann 2024-02-05");
  EXPECT_EQ(loaded.send(VNM_MODIFIEDCOUNT), 0);
  EXPECT_EQ(loaded.editText(), "B");
  EXPECT_TRUE(loaded.matchesFreshPainting());

  double quantity = 0;
  EXPECT_EQ(vnGetItemDouble(loaded.window.id(), 1, 2, &quantity, VNB_PRIMARY, /*original=*/1), VNE_NULLITEM);

  // An item that is first changed after the load has its loaded value as the original.
  viewOf(loaded.vantile()).rows->set(0, 2, 8.0, Rows::filtered);
  vnGetItemDouble(loaded.window.id(), 1, 2, &quantity, VNB_FILTERED, /*original=*/1);
  EXPECT_EQ(quantity, 4);
}

TEST_P(RowFile, ForgetsTheDeletedRowsOfAnEarlierSave) {
  ASSERT_EQ(save(), VN_OK);
  vnClearOriginalValues(saved.window.id());
  ASSERT_EQ(save(), VN_OK);
  ASSERT_EQ(load(file), VN_OK);
  EXPECT_EQ(listBuffers(loaded.vantile()), "1:B | | 2:D 3:c ");

  VnStorage* storage = nullptr;
  ASSERT_EQ(KQStgOpenStorage(file.c_str(), 0, 0, 0, 0, &storage), KQSTG_OK);
  EXPECT_EQ(vnSaveDataStorage(storage, saved.window.id()), VN_OK);
  EXPECT_EQ(outlineOf(*storage->storage), "data neststg()");
  EXPECT_EQ(vnLoadDataStorage(storage, loaded.window.id(), /*withState=*/0), VN_OK);
  EXPECT_EQ(listBuffers(loaded.vantile()), "1:B | | ");
  KQStgRelease(storage);
}

TEST_P(RowFile, ReportsFailures) {
  EXPECT_EQ(vnSaveData(scratchFile("missing").c_str(), saved.window.id()), VNE_STORAGE);
  EXPECT_EQ(vnSaveData(nullptr, saved.window.id()), VNE_BADARGUMENT);
  EXPECT_EQ(vnLoadData(file.c_str(), 0), VNE_BADWINDOW);
  EXPECT_EQ(load(scratchFile("missing")), VN_OK);
  EXPECT_EQ(load("README.md"), VNE_STORAGE);
  EXPECT_EQ(load(file), VNE_STORAGE);
  EXPECT_EQ(listBuffers(loaded.vantile()), "1:z | | ");

  const auto before = platform::readFile(file);
  {
    const platform::ScopedFullDisk fullDisk(200);
    EXPECT_EQ(save(), VNE_STORAGE);
  }
  EXPECT_TRUE(platform::readFile(file) == before);

  EXPECT_EQ(vnSaveData(file.c_str(), 0), VN_OK);
  EXPECT_EQ(outlineOf(*StoredFile::open(file)->root()), "data neststg() olestg()");
  EXPECT_EQ(load(file), VNE_STORAGE);
  EXPECT_EQ(listBuffers(loaded.vantile()), "| | ");
}

TEST_P(RowFile, ShowsTheRowsInFrontOfTheDamage) {
  auto stored = StoredFile::open(file);
  putRows(*stored->root(), *makeVantile(fourLetters), RowState::dropped);
  stored->root()->stream("data")->pop_back();
  ASSERT_TRUE(stored->commit());

  EXPECT_EQ(load(file), VNE_STORAGE);
  EXPECT_EQ(listBuffers(loaded.vantile()), "1:a 2:b 3:c | | ");
  EXPECT_TRUE(loaded.matchesFreshPainting());
}

TEST_P(RowFile, IsCopiedWithoutAVantile) {
  const std::string copy = createFile("copy");
  ASSERT_EQ(save(), VN_OK);
  ASSERT_EQ(vnSaveData(copy.c_str(), saved.window.id()), VN_OK);
  EXPECT_EQ(vnSaveDataCopy(copy.c_str(), file.c_str(), 0, 0), VN_OK);
  EXPECT_EQ(load(copy), VN_OK);
  EXPECT_EQ(listBuffers(loaded.vantile()), "1:B | | ");

  EXPECT_EQ(vnSaveDataCopy(copy.c_str(), "README.md", 0, 0), VNE_STORAGE);
  EXPECT_EQ(StoredFile::open(copy)->root()->stream("data")->size(), 4u);

  VnStorage source{StoredFile::open(file)->root()};
  VnStorage target{std::make_shared<Storage>()};
  for (const char* name : {"neststg", "vnstg", "olestg"}) source.storage->createStorage(name).createStream("x");
  EXPECT_EQ(vnSaveDataCopyStorage(&target, &source, 0, 0), VN_OK);
  EXPECT_EQ(outlineOf(*target.storage), "data neststg(x) vnstg(x) olestg(x)");

  source.storage->remove("data");
  EXPECT_EQ(vnSaveDataCopyStorage(&target, &source, 0, 0), VNE_STORAGE);
  EXPECT_EQ(target.storage->stream("data")->size(), 4u);
}

}  // namespace
}  // namespace vn
