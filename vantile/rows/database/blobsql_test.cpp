#include "vantile/rows/database/blobsql.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/testing/seededruns.h"
#include "vantile/rows/database/reselect.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/testing/employeefixture.h"

namespace vn {
namespace {

struct Documents : EmployeeFixture {
  enum DocumentColumn { id = 1, owner, photo };

  // The key clause names the key once by its name and once by its number.
  static constexpr const char* documents =
      "release 8; table(column=(type=long update=yes key=yes name=id dbname=\"documents.id\") "
      "column=(type=char(20) update=yes name=owner dbname=\"documents.owner\") column=(type=blob name=photo dbname=\"documents.photo\") "
      "retrieve=\"SELECT id, owner FROM documents ORDER BY id\" update=\"documents\" updatewhere=0 updatekeyinplace=no) "
      "detail(height=100) tableblob(band=detail id=3 x=\"0\" y=\"0\" height=\"90\" width=\"90\" table=\"documents\" "
      "keyclause=\"id = :id AND owner = :#2\" template=\"new.png\" clientname=\"'Photo'\")";

  const std::string everyByte = [] {
    std::string bytes(100'000, '\0');
    for (std::size_t i = 0; i < bytes.size(); i++) bytes[i] = char(i * 7 + i / 256);
    return bytes;
  }();

  Documents() {
    runAndCommit(
        "create table documents (id int not null primary key, owner varchar(20) null, photo image null) "
        "insert documents values (7, 'O''Neil', null) insert documents values (8, 'Ann', 0x) insert documents values (9, 'Bob', null)");
    EXPECT_TRUE(database.updateBlob("documents", "photo", "where id = 7", everyByte) && database.commit()) << database.message();
    vantile = makeConnectedVantile(documents);
  }

  Rows& rows() { return *viewOf(*vantile).rows; }
  void retrieveDocuments() { ASSERT_EQ(retrievalOf(*vantile).start({}, /*yields=*/false), 3) << log; }

  std::optional<std::string> saved(int documentId) {
    return database.selectBlob("photo", "from documents where id = " + std::to_string(documentId));
  }
};

TEST_F(Documents, AreReadWithTheirRows) {
  retrieveDocuments();
  EXPECT_EQ(rows().blob(rows().row(0), photo), everyByte);
  EXPECT_EQ(rows().blob(rows().row(1), photo), "");
  EXPECT_EQ(rows().blob(rows().row(2), photo), std::nullopt);
  EXPECT_EQ(rows().status(rows().row(0)), VNST_NOTMODIFIED);

  // The row whose document cannot be read stays, and the retrieve ends with it.
  std::string wrongClause = documents;
  wrongClause.replace(wrongClause.find(":#2"), 3, ":nosuch");
  vantile = makeConnectedVantile(wrongClause);
  std::string failedSql;
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_DATABASEERROR) failedSql = connectionOf(*vantile).sql;
    return 0;
  };
  EXPECT_EQ(retrievalOf(*vantile).start({}, /*yields=*/false), VNE_FAILED);
  EXPECT_EQ(failedSql, "SELECT photo FROM documents WHERE id = 7 AND owner = ");
  EXPECT_EQ(rows().count(), 1);
}

TEST_F(Documents, AreWrittenOnceAfterTheirRow) {
  retrieveDocuments();
  storeItem(*vantile, 2, photo, everyByte);
  ASSERT_TRUE(setFilter(*vantile, "id <> 9"));
  arrangeRows(*vantile);

  const long newRow = insertRow(*vantile, atEnd);
  storeItem(*vantile, newRow, id, 10.0);
  storeItem(*vantile, newRow, owner, "New");
  storeItem(*vantile, newRow, photo, "new document");
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(saved(9), everyByte);
  EXPECT_EQ(saved(10), "new document");

  // Nothing is left to write, not even over a document that somebody else has stored meanwhile.
  runAndCommit("update documents set photo = 0x41");
  EXPECT_EQ(updateDatabase(*vantile), VN_OK);
  EXPECT_EQ(saved(9), "A");

  storeItem(*vantile, 0, photo, "edited");
  EXPECT_EQ(reselectRow(*vantile, 0), VN_DONE) << log;
  EXPECT_EQ(rows().blob(rows().row(0), photo), "A");
  EXPECT_FALSE(rows().isChanged(rows().row(0), photo));

  // If the document cannot be read, the row keeps its changes.
  storeItem(*vantile, 0, photo, "edited");
  static_cast<VnTableBlob*>(vantile->table->columns[photo - 1].object)->keyClause = "nosuch = 1";
  EXPECT_EQ(reselectRow(*vantile, 0), VNE_FAILED);
  EXPECT_EQ(rows().blob(rows().row(0), photo), "edited");
  EXPECT_TRUE(rows().isChanged(rows().row(0), photo));
}

TEST_F(Documents, FollowARowThatIsReplacedBecauseOfItsKey) {
  retrieveDocuments();
  storeItem(*vantile, 0, id, 70.0);
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(saved(70), everyByte);
  EXPECT_EQ(saved(7), std::nullopt);
}

TEST_F(Documents, StayChangedIfTheirRowIsGone) {
  retrieveDocuments();
  storeItem(*vantile, 0, photo, "edited");
  runAndCommit("delete documents where id = 7");
  Param errorCode = 0;
  reply = [&](int code, NotificationArgs arguments) {
    if (code == VNN_DATABASEERROR) errorCode = std::get<Param>(arguments[0]);
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_EQ(errorCode, dbBlobNotWritten);
  EXPECT_NE(log.find("Write of blob failed.  Ensure row is inserted before blob is written."), log.npos) << log;
  EXPECT_NE(log.find("UPDATEBLOB  FROM documents WHERE id = 7 AND owner = 'O''Neil'"), log.npos) << log;
  EXPECT_EQ(rows().blob(rows().row(0), photo), "edited");
  EXPECT_TRUE(rows().isChanged(rows().row(0), photo));
}

TEST_F(Documents, SavedDuringAnUpdateAreWrittenByTheNextOne) {
  const long row = insertRow(*vantile, atEnd);
  storeItem(*vantile, row, id, 10.0);
  storeItem(*vantile, row, photo, "first");
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_UPDATEEND) storeItem(*vantile, row, photo, "last");
    if (code == VNN_SQLPREVIEW) storeItem(*vantile, row, photo, "second");
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(saved(10), "second");
  reply = [](int, NotificationArgs) { return 0; };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(saved(10), "last");
}

TEST_F(Documents, FindTheirRowIfItsKeyChangesDuringTheUpdate) {
  retrieveDocuments();
  storeItem(*vantile, 1, owner, "Anna");
  storeItem(*vantile, 1, photo, "first");
  reply = [&](int code, NotificationArgs) {
    if (code == VNN_SQLPREVIEW) storeItem(*vantile, 1, id, 80.0);
    return 0;
  };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(saved(8), "first");
  reply = [](int, NotificationArgs) { return 0; };
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(saved(80), "first");
  EXPECT_EQ(query("select count(*) from documents"), "3 ");
}

TEST_F(Documents, AreFoundByTheIdentityOfANewRow) {
  runAndCommit("create table pages (id int identity, owner varchar(20) null, photo image null)");
  std::string definition = documents;
  for (std::size_t at; (at = definition.find("documents")) != definition.npos;) definition.replace(at, 9, "pages");
  definition.replace(definition.find("key=yes"), 7, "key=yes identity=yes");
  vantile = makeConnectedVantile(definition);

  const long row = insertRow(*vantile, atEnd);
  storeItem(*vantile, row, owner, "New");
  storeItem(*vantile, row, photo, "document");
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(database.selectBlob("photo", "from pages where id = 1"), "document");
}

// Bob's key really is null, and the server finds him by "id = NULL".
TEST_F(Documents, OfRowsWhoseKeysTheDatabaseHasChosenReplaceNoOthers) {
  runAndCommit("drop table documents create table documents (id int null default 50, owner varchar(20) null, photo image null)");
  runAndCommit("insert documents values (null, 'Bob', 0x41)");
  std::string definition = documents;
  definition.replace(definition.find(" AND owner = :#2"), 16, "");
  vantile = makeConnectedVantile(definition);
  const auto savedOf = [&](const std::string& name) { return database.selectBlob("photo", "from documents where owner = '" + name + "'"); };

  storeItem(*vantile, insertRow(*vantile, atEnd), owner, "New");
  storeItem(*vantile, 0, photo, "document");
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_EQ(savedOf("Bob"), "A");
}

TEST_F(Documents, TheNameOfTheirTableIsOnlyAName) {
  const std::string name = "p where id=8 delete documents";
  runAndCommit("create table [" + name + "] (id int, owner varchar(20) null, photo image null) insert [" + name +
               "] values (7, 'O''Neil', null)");
  std::string definition = documents;
  const std::string table = "table=\"documents\"";
  definition.replace(definition.find(table), table.size(), "table=\"" + name + "\"");
  vantile = makeConnectedVantile(definition);
  retrieveDocuments();

  storeItem(*vantile, 0, photo, "document");
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(database.selectBlob("photo", "from [" + name + "]"), "document");
  EXPECT_EQ(query("select count(*) from documents"), "3 ");
  EXPECT_EQ(saved(8), "");
}

TEST_F(Documents, KeyClauseTakesValuesOfEveryType) {
  const auto keys = makeVantile(
      "release 8; table(column=(type=long name=id dbname=\"id\") column=(type=char(20) name=owner dbname=\"owner\") "
      "column=(type=number name=size dbname=\"size\") column=(type=decimal(2) name=price dbname=\"price\") "
      "column=(type=date name=born dbname=\"born\") column=(type=char(9) name=gone dbname=\"gone\") column=(type=blob name=photo "
      "dbname=\"photo\")) data(7, \"O'Neil\", 1.5, 12.50, 1999-12-31, null)");
  const struct {
    const char* clause;
    const char* expected;
  } cases[] = {
      {"id = :id AND owner = :#2 AND note <> ':id'", "id = 7 AND owner = 'O''Neil' AND note <> ':id'"},
      {"size=:Size AND price=:price", "size=1.5 AND price=12.50"},
      {"born = :born", "born = '12-31-1999'"},
      {"gone = :gone", "gone = NULL"},
      {"'it''s :id' = :id", "'it''s :id' = 7"},
      {"a=:nosuch b=:#0 c=:#8 d=:photo e=:#", "a= b= c= d= e="},
      {"id=-:#1 OR :", "id=-7 OR :"},
      {":id:id", "7 7"},
  };
  const Row& row = viewOf(*keys).rows->row(0);
  for (const auto& [clause, expected] : cases)
    EXPECT_EQ(KeyClause(clause, *keys->table).fill({row.cells() + 1, 7}, database), expected) << clause;
}

TEST_F(Documents, DamagedKeyClausesEndInADatabaseErrorAtWorst) {
  const std::string clause = "id = :id AND owner = :#2 AND ''' :id' <> ':'";
  const std::string bytes = "':#\xFF\x81[]\"-(19a ";
  platform::forEachSeed(200, [&](platform::RandomSource& random) {
    std::string damaged = clause;
    for (int i = random.between(1, 4); i > 0; i--) damaged[random.below(damaged.size())] = random.pick(bytes);
    static_cast<VnTableBlob*>(vantile->table->columns[photo - 1].object)->keyClause = damaged;

    retrievalOf(*vantile).start({}, /*yields=*/false);
    if (rows().count() > 0) storeItem(*vantile, 0, photo, "edited");
    updateDatabase(*vantile);
    database.rollback();
    discardRows(*vantile);
  });
  EXPECT_EQ(saved(7), everyByte);
}

}  // namespace
}  // namespace vn
