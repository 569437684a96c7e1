// Tests the tables of extended attributes and the requests that read and write their rows.

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "mssdriver/catalog/attributetables.h"
#include "mssdriver/testing/catalogfixture.h"
#include "platform/sqlserver/errorcode.h"

namespace mss {
namespace {

using Entries = std::vector<DbCatalogEntry>;
using platform::sqlserver::ErrorCode;

class ExtendedAttributes : public CatalogFixture {
 protected:
  ExtendedAttributes() {
    ensureAttributeTables(block);
    run("create table [o'clock](a int, b int)");
  }

  std::string storedStyle() { return rows("select kqe_seqn, kqe_edit, kqe_cntr from kqcatedt where kqe_type = 87 order by kqe_seqn"); }

  // Saves an edit style with a row for each text over the rows that are stored now.
  Texts saveStyle(const Texts& texts) {
    const Entries stored = resultOf<Entries>(Op::listEditStyles);
    Entries style;
    for (const std::string& text : texts) {
      style.push_back({.name = "it's", .text = text, .type = 87, .flag = -2, .sequence = int(style.size()) + 1, .extra = "'"});
    }
    block.editStyleRows = &stored;
    const Texts statements = keep(Op::saveEditStyle, &style);
    block.editStyleRows = nullptr;
    runKept();
    return statements;
  }
};

TEST_F(ExtendedAttributes, MissingTablesAreCreatedAndFilled) {
  EXPECT_FALSE(block.noCatalog);
  EXPECT_EQ(rows("select count(*) from syscolumns c, sysobjects o where c.id = o.id and o.name like 'kqcat%'"), "61");
  EXPECT_EQ(rows("select kqf_type, count(*) from kqcatfmt group by kqf_type order by kqf_type"), "81|12, 84|8");
  EXPECT_EQ(rows("select rtrim(kqe_work), count(*) from kqcatedt group by kqe_work order by kqe_work"), "00|1, 10|2, 20|7, 30|3, 40|8");
  EXPECT_EQ(rows("select count(*) from sysprotects where uid = 0"), "20");
  EXPECT_TRUE(resultOf<Entries>(Op::listValidationRules).empty());
  EXPECT_NE(block.result, 0);

  run("insert kqcattbl(kqt_tnam) values ('t') drop table kqcatcol delete kqcatfmt where kqf_type = 84");
  block.catalogOptions = true;
  ensureAttributeTables(block);
  EXPECT_TRUE(block.noCatalog);
  EXPECT_EQ(rows("select count(*) from kqcattbl"), "1");

  DbTableInfo table{.name = "o'clock", .owner = "dbo"};
  block.noCatalog = false;
  block.arg1 = 1;
  EXPECT_EQ(request(Op::listColumns, &table), dbFailed);
  EXPECT_TRUE(block.messageText.starts_with("Necessary catalog information is missing."));

  block.catalogOptions = false;
  ensureAttributeTables(block);
  EXPECT_EQ(rows("select count(*) from kqcattbl select count(*) from kqcatcol select count(*) from kqcatfmt"), "0, 0, 12");
}

TEST_F(ExtendedAttributes, RecognizesItsOwnTablesAndColumns) {
  const auto resultFor = [&](Op operation, const char* name, const char* table = "") {
    block.argText = table;
    request(operation, name);
    return block.result;
  };
  EXPECT_EQ(resultFor(Op::isAttributeTable, "kqcattbl"), 1);
  EXPECT_EQ(resultFor(Op::isAttributeTable, "KQCATTBL"), 0);
  EXPECT_EQ(resultFor(Op::isAttributeColumn, "kqc_tag", "kqcatcol"), 1);
  EXPECT_EQ(resultFor(Op::isAttributeColumn, "kqc_tag", "kqcattbl"), 0);
}

TEST_F(ExtendedAttributes, ComeBackUnchangedAfterInsertAndUpdate) {
  DbTableInfo table = describe("o'clock");
  table.fonts[DbTableInfo::labelFont] = {
      .height = -12, .weight = 700, .italic = 1, .charSet = 204, .pitchAndFamily = 34, .faceName = "A'l"};

  for (const std::string mark : {"'", "\" --\n"}) {
    const int n = int(mark.size());
    table.comment = "comment" + mark;
    table.columns[1].attributes = {"label" + mark,
                                   "heading" + mark,
                                   "mask" + mark + ".",
                                   "rule" + mark + ".",
                                   "initial" + mark,
                                   "note" + mark,
                                   "style" + mark + ".",
                                   23 + n,
                                   24 + n,
                                   25 + n,
                                   26 + n,
                                   27 + n,
                                   -28 - n,
                                   n == 1};
    ASSERT_EQ(request(Op::saveAttributes, &table), dbSuccess) << block.messageText;

    const DbTableInfo read = describe("o'clock");
    EXPECT_EQ(read.comment, table.comment);
    EXPECT_EQ(read.columns.at(0).attributes, DbColumnAttributes());
    EXPECT_EQ(read.columns.at(1).attributes, table.columns[1].attributes);
    const platform::LogFont& font = read.fonts[DbTableInfo::labelFont];
    EXPECT_EQ((std::vector<int>{font.height, font.weight, font.italic, font.underline, font.charSet, font.pitchAndFamily}),
              (std::vector{-12, 700, 1, 0, 204, 34}));
    EXPECT_EQ(font.faceName, "A'l");

    // An update without fonts leaves the stored ones alone.
    table.fonts = DbTableInfo().fonts;
  }
  EXPECT_EQ(rows("select kqc_cid from kqcatcol where kqc_tid = object_id('o''clock') order by kqc_cid"), "1, 2");

  EXPECT_EQ(resultOf<std::vector<DbTableInfo>>(Op::listTablesWithAttributes).at(0).comment, table.comment);
  const DbColumnInfo column{.name = "b"};
  EXPECT_EQ(resultOf<std::vector<DbColumnInfo>>(Op::lookUpColumn, &column).at(0).attributes, table.columns[1].attributes);
}

TEST_F(ExtendedAttributes, KeptStatementsAlwaysInsert) {
  const DbTableInfo table = describe("o'clock");
  request(Op::saveAttributes, &table);

  Texts statements = keep(Op::saveAttributes, &table);
  ASSERT_EQ(statements.size(), 3u);
  for (std::string& statement : statements) std::erase(statement, '\n');
  EXPECT_TRUE(statements[0].ends_with(
      "kql_ffce, kqt_cmnt) VALUES  ( 'o''clock', OBJECT_ID('dbo.o''clock'),  'dbo',  0,  0,  'N',  'N',  0,  0,  '',  "
      "0,  0,  'N',  'N',  0,  0,  '',  0,  0 , 'N',  'N',  0,  0,  '', '')"))
      << statements[0];
  EXPECT_TRUE(
      statements[2].ends_with("kqc_edit, kqc_tag)  VALUES  ( 'o''clock',  OBJECT_ID('dbo.o''clock'),  'dbo',  'b', 2,  '', 0 , '', 0, 0 , "
                              "'', 0 ,0 ,0 , '', 'N',  '',  '',  '', '') "))
      << statements[2];
}

TEST_F(ExtendedAttributes, AreDeletedForOneTableAndForDroppedOnes) {
  run("create table stays(a int) create table goes(a int)");
  for (const char* name : {"o'clock", "stays", "goes"}) {
    const DbTableInfo table = describe(name);
    request(Op::saveAttributes, &table);
  }
  run("drop table goes");

  const DbTableInfo table = describe("o'clock");
  keep(Op::deleteAttributes, &table);
  EXPECT_EQ(keep(Op::deleteOrphanedAttributes),
            (Texts{"DELETE FROM dbo.kqcattbl WHERE \nkqt_tnam = 'o''clock' AND kqt_ownr = 'dbo'",
                   "DELETE FROM dbo.kqcatcol WHERE \nkqc_tnam = 'o''clock' AND kqc_ownr = 'dbo'",
                   "DELETE FROM dbo.kqcattbl\nWHERE NOT EXISTS \n(SELECT * FROM sysobjects \n"
                   "WHERE OBJECT_ID(RTRIM(dbo.kqcattbl.kqt_ownr) + '.' + RTRIM(dbo.kqcattbl.kqt_tnam)) = \n      sysobjects.id) ",
                   "DELETE FROM dbo.kqcatcol\n WHERE NOT EXISTS \n(SELECT * FROM syscolumns \n"
                   "WHERE OBJECT_ID(RTRIM(dbo.kqcatcol.kqc_ownr) + '.' + RTRIM(dbo.kqcatcol.kqc_tnam)) = \n      syscolumns.id) "}));
  runKept();
  EXPECT_EQ(rows("select rtrim(kqt_tnam) from kqcattbl select rtrim(kqc_tnam) from kqcatcol"), "stays, stays");

  // The second statement runs although the first fails, and its success does not hide the failure.
  run("drop table kqcattbl");
  const DbTableInfo stays{.name = "stays", .owner = "dbo"};
  EXPECT_EQ(request(Op::deleteAttributesAlias, &stays), int(ErrorCode::invalidObjectName));
  EXPECT_EQ(rows("select count(*) from kqcatcol"), "0");
}

TEST_F(ExtendedAttributes, EditStyleRowsArePairedWithTheStoredOnes) {
  EXPECT_EQ(saveStyle({"a'"}), Texts{"insert into dbo.kqcatedt values('it''s', 'a''', 87, 0, 1, -2, '''' )"});
  const DbCatalogEntry saved{.name = "it's", .text = "a'", .type = 87, .flag = -2, .sequence = 1, .extra = "'"};
  EXPECT_EQ(std::ranges::count(resultOf<Entries>(Op::listEditStyles), saved), 1);

  saveStyle({"b", "c", "d"});
  EXPECT_EQ(storedStyle(), "1|b|1, 2|c|0, 3|d|0");

  EXPECT_EQ(saveStyle({"e"}),
            (Texts{"update dbo.kqcatedt set kqe_edit = 'e', kqe_type =  87 , kqe_cntr = 2 , kqe_flag = -2 , kqe_work = '''' "
                   "where kqe_name = 'it''s' and  kqe_cntr =  1  and  kqe_seqn =  1 ",
                   "Delete from dbo.kqcatedt where kqe_name = 'it''s' and  kqe_cntr =  0  and  kqe_seqn =  2 ",
                   "Delete from dbo.kqcatedt where kqe_name = 'it''s' and  kqe_cntr =  0  and  kqe_seqn =  3 "}));
  EXPECT_EQ(storedStyle(), "1|e|2");

  block.argText = "it's";
  EXPECT_EQ(request(Op::deleteEditStyle), dbSuccess);
  EXPECT_EQ(rows("select count(*), @@trancount from kqcatedt"), "21|0");

  run("drop table kqcatedt");
  EXPECT_EQ(request(Op::deleteEditStyle), int(ErrorCode::invalidObjectName));
  EXPECT_EQ(block.openTransactions, 0);
}

}  // namespace
}  // namespace mss
