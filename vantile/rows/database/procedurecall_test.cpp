#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "hostapi/testing/userlocale.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/employeefixture.h"

namespace vn {
namespace {

struct ProcedureUpdates : EmployeeFixture {
  ProcedureUpdates() {
    runAndCommit("create table trail (what varchar(60) null)");
    runAndCommit(
        "create procedure add_emp @id int output, @name varchar(40) output, @sal float output, @spare int as "
        "select @id = max(id) + 10 from emp "
        "select @name = @name + ' of the long family name', @sal = null "
        "insert emp (id, name, lvl) values (@id, substring(@name, 1, 20), @spare)");
    runAndCommit("create procedure pay_emp @id int, @old float, @new float as update emp set sal = @new where id = @id and sal = @old");
    runAndCommit(
        "create procedure drop_emp @id int, @pay varchar(30), @note varchar(30) as "
        "insert trail values (@pay + ' ' + @note) delete emp where id = @id");
    open("pay");
  }

  void open(const std::string& computedField, const std::string& expression = "upper(name)") {
    vantile = makeConnectedVantile(
        "release 8; vantile() table(column=(type=long key=yes name=id dbname=\"emp.id\") column=(type=char(20) name=name "
        "dbname=\"emp.name\") "
        "column=(type=number name=sal dbname=\"emp.sal\") retrieve=\"SELECT id, name, sal FROM emp WHERE id > :least ORDER BY id\" "
        "arguments=((\"least\", number)) "
        "insert.method.type=SP insert.method=\"add_emp\" insert.method.arguments=((\"id\", COLUMN=(\"id\", NEW, OUT)), "
        "(\"name\", COLUMN=(\"name\", NEW, INOUT)), (\"sal\", COLUMN=(\"sal\", NEW, INOUT)), (\"spare\", UNUSED)) "
        "update.method.type=SP update.method=\"pay_emp\" update.method.arguments=((\"id\", COLUMN=(\"id\", ORIG, IN)), "
        "(\"old\", COLUMN=(\"sal\", ORIG, IN)), (\"new\", COLUMN=(\"sal\", NEW, IN))) "
        "delete.method.type=SP delete.method=\"drop_emp\" delete.method.arguments=((\"id\", COLUMN=(\"id\", ORIG, IN)), "
        "(\"pay\", COMPUTE=(\"" +
        computedField + "\")), (\"note\", EXPRESSION=(\"" + expression +
        "\")))) detail(height=10) "
        "compute(band=detail name=pay expression=\"sal * 12\" format=\"#,##0.00\" x=\"0\" y=\"0\" width=\"9\" height=\"9\")");
    retrieveAll();
  }

  const Rows& rows() { return *viewOf(*vantile).rows; }

  long insertGus() {
    const long row = insertRow(*vantile, atEnd);
    storeItem(*vantile, row, nameColumn, "Gus");
    storeItem(*vantile, row, salaryColumn, 70.0);
    return row;
  }
};

TEST_F(ProcedureUpdates, NothingIsSavedIfAProcedureEndsTheTransaction) {
  runAndCommit("drop procedure pay_emp");
  runAndCommit(
      "create procedure pay_emp @id int, @old float, @new float as begin tran update emp set sal = @new where id = @id "
      "if @new > 1000 begin rollback tran return 1 end commit tran");
  storeItem(*vantile, 0, salaryColumn, 111.0);
  storeItem(*vantile, 1, salaryColumn, 2000.0);
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_NE(log.find("A COMMIT or ROLLBACK is missing"), std::string::npos) << log;
  EXPECT_NE(log.find("No changes made"), std::string::npos) << log;
  EXPECT_FALSE(database.commit());
  EXPECT_EQ(query("select sal from emp where id < 3 order by id"), "100 250 ");

  storeItem(*vantile, 1, salaryColumn, 222.0);
  EXPECT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(query("select sal from emp where id < 3 order by id"), "111 222 ");
}

TEST_F(ProcedureUpdates, FailureDoesNotDenyWhatAProcedureHasCommitted) {
  runAndCommit("drop procedure pay_emp");
  runAndCommit("create procedure pay_emp @id int, @old float, @new float as update emp set sal = @new where id = @id commit tran");
  storeItem(*vantile, 0, salaryColumn, 111.0);
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_NE(log.find("A COMMIT or ROLLBACK is missing"), std::string::npos) << log;
  EXPECT_EQ(log.find("No changes made"), std::string::npos) << log;
  EXPECT_EQ(query("select sal from emp where id = 1"), "111 ");
}

TEST_F(ProcedureUpdates, EachRowGoesToItsProcedureAndGetsTheOutputs) {
  removeRow(*vantile, 4);
  storeItem(*vantile, 1, salaryColumn, 260.0);
  const long gus = insertGus();

  // A reply that would skip a statement does not skip a call.
  reply = [](int code, NotificationArgs arguments) { return isUpdatePreview(code, arguments) ? 2 : 0; };
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(takeLog(), "execute drop_emp \nexecute pay_emp \nexecute add_emp \n");
  EXPECT_EQ(query("select what from trail"), "3,600.00 EVE ");
  EXPECT_EQ(query("select id, sal, lvl from emp where id in (2, 5, 16) order by id"), "2 260 null 16 null null ");

  const Cell* const cells = rows().row(gus).cells();
  EXPECT_EQ(cells[idColumn].number(), 16);
  EXPECT_EQ(cells[nameColumn].text(), "Gus of the long fami");
  EXPECT_TRUE(cells[salaryColumn].isNull());
  EXPECT_EQ(rows().status(rows().row(gus)), VNST_NOTMODIFIED);
  EXPECT_EQ(vantile->table->updateTable, "Procedure");
}

// The server would take 05.03.2025 for a day in May.
TEST_F(ProcedureUpdates, ExpressionsReachTheServerInItsNotation) {
  const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\nsShortDate=dd.MM.yyyy\n");
  for (const auto& [expression, expected] : {std::pair{"sal / 8", "3.600,00 37.5 "}, {"date(2025, 3, 5)", "3.600,00 2025-03-05 "}}) {
    runAndCommit("delete trail delete emp where id = 1 insert emp values (1, 'Ann', 'A', 300, 3)");
    open("pay", expression);
    removeRow(*vantile, 0);
    ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
    EXPECT_EQ(query("select what from trail"), expected);
  }
}

TEST_F(ProcedureUpdates, LostUpdateFailsAndLeavesNoOutputInTheRows) {
  insertRow(*vantile, 0);
  storeItem(*vantile, 0, nameColumn, "Gus");
  storeItem(*vantile, 2, salaryColumn, 260.0);
  runAndCommit("update emp set sal = 1 where id = 2");

  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_NE(log.find(message(Message::rowChanged)), std::string::npos) << log;
  EXPECT_TRUE(rows().row(0).cells()[idColumn].isNull());
  EXPECT_EQ(rows().row(0).cells()[nameColumn].text(), "Gus");
}

TEST_F(ProcedureUpdates, ReturnedKeyDoesNotMakeARepeatedUpdateDeleteTheRow) {
  runAndCommit("create procedure touch_emp @id int output as update emp set lvl = 9 where id = @id");
  vantile->table->updateKeyInPlace = false;
  VnUpdateMethod& method = vantile->table->updateMethod;
  method.name = "touch_emp";
  method.arguments.resize(1);
  method.arguments[0].direction = VnUpdateArgument::Direction::out;
  storeItem(*vantile, 1, salaryColumn, 260.0);

  ASSERT_EQ(updateDatabase(*vantile, {.resetsFlags = false}), VN_OK) << log;
  ASSERT_TRUE(database.rollback());
  ASSERT_EQ(updateDatabase(*vantile), VN_OK) << log;
  EXPECT_EQ(takeLog(), "execute touch_emp \nexecute touch_emp \n");
}

TEST_F(ProcedureUpdates, NothingIsCalledAfterAStopOrWithAnUnknownField) {
  insertGus();
  reply = [](int code, NotificationArgs arguments) { return isUpdatePreview(code, arguments) ? int{VNR_SQL_STOP} : 0; };
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);

  open("nowhere");
  removeRow(*vantile, 0);
  EXPECT_EQ(updateDatabase(*vantile), VNE_FAILED);
  EXPECT_NE(log.find("argument pay of the procedure drop_emp"), std::string::npos) << log;
  EXPECT_EQ(query("select count(*) from emp"), "6 ");
}

}  // namespace
}  // namespace vn
