// Documents in blob columns, which must stay with their rows wherever these go.
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vantile/rows/database/update.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/rows/transfer/changes.h"
#include "vantile/storage/savedrows.h"

namespace vn {
namespace {

struct MovingDocuments : EmployeeFixture {
  enum PhotoColumn { id = 1, photo };
  static constexpr const char* photos =
      "release 8; table(column=(type=long update=yes key=yes name=id dbname='id') column=(type=blob name=photo dbname='photo') "
      "retrieve='SELECT id FROM photos ORDER BY id' update='photos' updatewhere=0) detail(height=50) tableblob(band=detail id=2 x='0' "
      "y='0' "
      "width='60' height='40' table='photos' keyclause='id = :id' template='t' clientname='id')";

  MovingDocuments() {
    runAndCommit(
        "create table photos (id int not null primary key, photo image null) insert photos values (1, 0x31) insert photos values (2, 0x32) "
        "insert photos values (3, 0x33) insert photos values (4, null)");
    vantile = makeConnectedVantile(photos);
    EXPECT_EQ(retrievalOf(*vantile).start({}, /*yields=*/false), 4) << log;
  }

  // Writes the id and the document of each row, with "|" between the buffers.
  static std::string documentsOf(VnInstance& vantile) {
    const Rows& rows = *viewOf(vantile).rows;
    std::string text;
    for (const Rows::Buffer buffer : Rows::allBuffers) {
      for (long index = 0; index < rows.count(buffer); index++) {
        const Row& row = rows.row(index, buffer);
        text += std::to_string(int(row.cells()[id].number())) + ":" + std::string(rows.blob(row, photo).value_or("null")) + " ";
      }
      if (buffer != Rows::filtered) text += "| ";
    }
    return text;
  }
};

TEST_F(MovingDocuments, StayWithTheirRows) {
  ASSERT_TRUE(setSort(*vantile, "id D") && setFilter(*vantile, "id <> 2"));
  arrangeRows(*vantile);
  removeRow(*vantile, 2);
  storeItem(*vantile, 1, photo, "edited");
  const std::string expected = "4:null 3:edited | 1:1 | 2:2 ";
  EXPECT_EQ(documentsOf(*vantile), expected);

  const auto storage = std::make_shared<Storage>();
  const auto partner = makeConnectedVantile(photos);
  ASSERT_TRUE(putRows(*storage, *vantile, RowState::kept));
  ASSERT_TRUE(takeRows(storage, *partner, RowState::kept));
  EXPECT_EQ(documentsOf(*partner), expected);

  // The rows that were loaded can be saved like the original ones.
  EXPECT_EQ(updateDatabase(*partner), VN_OK) << log;
  EXPECT_EQ(database.selectBlob("photo", "from photos where id = 3"), "edited");
}

TEST_F(MovingDocuments, TravelWithTheChangesOfAPartner) {
  const auto partner = makeConnectedVantile(photos);
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, *vantile, RowState::kept) && takeRows(storage, *partner, RowState::kept));

  storeItem(*partner, 0, photo, std::string("\0edited", 7));
  std::string blob;
  ASSERT_GT(getChanges(*partner, blob), 0);
  ASSERT_EQ(setChanges(*vantile, blob), VN_OK);
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(database.selectBlob("photo", "from photos where id = 1"), std::string("\0edited", 7));
  EXPECT_EQ(database.selectBlob("photo", "from photos where id = 2"), "2");
}

}  // namespace
}  // namespace vn
