// Tests calls of procedures, and the requests for sources, plans and outer joins, through vm::Transaction.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/database/kqselect.h"
#include "hostapi/database/transaction.h"
#include "mssdriver/connection.h"
#include "mssdriver/procedures/callrewrite.h"
#include "platform/sqlserver/errorcode.h"
#include "platform/testing/seededruns.h"

namespace {

using platform::sqlserver::ErrorCode;
using ValueType = DbValueType;

// The second version makes the driver write its statements as newer servers need them.
constexpr int bothVersions[] = {mss::serverVersion6, mss::serverVersion7};

constexpr const char* createRestock =
    "create procedure restock @id int, @more int, @now int output as update products set stock = @more where id = @id "
    "if @@rowcount = 0 return 1 select @now = stock from products where id = @id";

std::string printed(const DbValue& value) {
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return std::to_string(*integer);
  if (const auto* real = std::get_if<double>(&value)) return std::to_string(*real);
  if (const auto* decimal = std::get_if<vm::Decimal>(&value)) return decimal->toString();
  if (const auto* text = std::get_if<std::string>(&value)) return "'" + *text + "'";

  const auto* time = std::get_if<VnDateTime>(&value);
  if (!time) return "null";
  const std::string day = std::to_string(time->year) + "/" + std::to_string(time->month) + "/" + std::to_string(time->day);
  const std::string clock = std::to_string(time->hour) + ":" + std::to_string(time->second) + "." + std::to_string(time->microseconds);
  return (time->year == VN_NO_YEAR ? "" : day) + "T" + (time->hour == VN_NO_HOUR ? "" : clock);
}

// 5 March 1998, 10:20:30.500
VnDateTime marchFifth() {
  return {.microseconds = 500000, .year = 98, .month = 2, .day = 5, .hour = 10, .minute = 20, .second = 30, .pad = 0};
}

class Procedures : public testing::Test {
 protected:
  vm::Transaction database{{.dbms = "MSS", .dbParm = "secure=1,Async=1,DbGetTime=1", .autoCommit = true}};

  Procedures() {
    EXPECT_TRUE(database.connect());
    run("create database shop use shop");
    run("create table products (id int not null constraint product_key primary key, stock int not null) insert products values (3, 85)");
    run(createRestock);
  }

  void run(const std::string& sql) { EXPECT_TRUE(database.run(sql)) << sql << "\n" << database.message(); }

  // Returns the values of the first result set, each followed by a blank, or the return code of a failure.
  std::string fetchAll() {
    std::string text;
    for (bool isOpen = database.execute(); isOpen && database.fetch();) {
      for (const DbColumnInfo& column : database.columns()) text += printed(column.value) + " ";
    }
    return database.returnCode() == dbNoMoreRows ? text : text + "!" + std::to_string(database.returnCode());
  }

  std::string select(const std::string& sql) {
    database.prepare(sql);
    return fetchAll();
  }

  // Returns the text result of a request, or the return code of a failure.
  std::string requestText(DbOperation operation, const std::string& text, const void* arg2 = nullptr) {
    database.block().argText = text;
    database.block().arg2 = toDbArgument(arg2);
    const auto* result = reinterpret_cast<const char*>(database.request(operation));
    return result ? result : "!" + std::to_string(database.returnCode());
  }
};

TEST(CallRewrite, WritesABatchOnlyForOutputsAndStatus) {
  const auto typeOf = [](std::string_view, std::string_view parameter, int position) -> std::string {
    return parameter == "@price" ? "money" : position == 1 ? "char(1)" : "";
  };
  const char* const asTyped = "(as typed)";
  const struct {
    const char* call;
    const char* batch;
  } cases[] = {
      {"exec @rc = upd_price @id = 7, @price = 0 output",
       "DECLARE @rc int,@P003 money SELECT @P003 =0 exec @rc = upd_price @id = 7 , @price = @P003 output SELECT @rc,@P003 "},
      {"\n EXECUTE [my p] 'a'', b' OUT,@x out -- why",
       "DECLARE @P001 char(1),@x int SELECT @P001 ='a'', b' EXECUTE [my p] @P001 output , @x output SELECT @P001,@x "},
      {"exec\t@rc=p", "DECLARE @rc int exec @rc = p SELECT @rc "},
      {"exec outlets 1, 'output'", asTyped},
      {"exec @rc = p 'open", asTyped},
      {"exec p @a = @x, 1 output", asTyped},
      {"exec @rc = p 1 select 2", asTyped},
      {"exec @rc = p 1,", asTyped},
      {"exec @rc =", asTyped},
  };
  for (const auto& [call, batch] : cases) EXPECT_EQ(mss::rewriteCall(call, typeOf).value_or(asTyped), batch) << call;
}

TEST_F(Procedures, OutputsOfATextCallHaveTheTypesOfTheirParameters) {
  run("create proc [half it] @d decimal(9,3) output, @t varchar(9) output as select @d = @d / 2, @t = @t + '!'");
  EXPECT_EQ(select("exec [half it] 0.25 output, 'a, b' output"), "0.125 'a, b!' ");

  run("use master");
  EXPECT_EQ(select("exec @rc = shop..[half it];1 @t = 'x' out, @d = 3 out"), "0 'x!' 1.500 ");

  EXPECT_EQ(requestText(DbOperation::checkStatement, "exec @rc = shop..restock 3, 1, 0 output"), "!0");
  EXPECT_EQ(requestText(DbOperation::checkStatement, "exec @rc = shop..restock 3, 1"), "!201");
  EXPECT_EQ(select("select stock from shop..products"), "85 ");
}

TEST_F(Procedures, CallProcReturnsOutputStatusAndCount) {
  for (const std::int64_t id : {3, 999}) {
    std::vector<DbProcArg> arguments = {
        {id}, {std::int64_t(40)}, {.value = std::int64_t(0), .valueType = ValueType::int32, .output = true}};
    DbProcArg status{.valueType = id == 3 ? ValueType::longInteger : ValueType::varchar};
    ASSERT_TRUE(database.callProc("dbo.restock", arguments, &status)) << database.message();
    EXPECT_EQ(printed(status.value) + " " + printed(arguments[2].value), id == 3 ? "0 40" : "'1' 0");
    EXPECT_EQ(database.rowsAffected(), id == 3 ? 1 : 0);
  }
}

TEST_F(Procedures, QueryDoesNotHideThatAProcedureHasHitNoRow) {
  std::vector<DbProcArg> none;
  run("create proc miss as delete products where id = 0 select * from products");
  EXPECT_TRUE(database.callProc("miss", none));
  EXPECT_EQ(database.rowsAffected(), 0);

  EXPECT_FALSE(database.callProc("miss delete products", none));
  EXPECT_EQ(select("select count(*) from products"), "1 ");
}

TEST_F(Procedures, EveryValueTypeGoesInAndComesOut) {
  const std::string bytes("\0'\xff", 3);
  const struct {
    const char* parameterType;
    DbProcArg argument;
    std::string expected;
  } cases[] = {
      {"varchar(20)", {"O'Br\xe4n", ValueType::varchar}, "'O'Br\xe4n'"},
      {"varchar(20)", {"", ValueType::character}, "''"},
      {"text", {std::string(300, 'x'), ValueType::longText}, "'" + std::string(300, 'x') + "'"},
      {"decimal(9,3)", {.value = "1.25", .valueType = ValueType::varchar, .decimalText = true}, "'1.250'"},
      {"money", {.value = "1.2555", .valueType = ValueType::varchar, .scale = 2, .decimalText = true}, "'1.2600'"},
      {"numeric(18,4)", {vm::Decimal{-123456789012345678, 4}, ValueType::decimal}, "-12345678901234.5678"},
      {"money", {vm::Decimal{1, 4}, ValueType::money}, "0.0001"},
      {"float", {0.125, ValueType::float64}, "0.125000"},
      {"real", {-2.5, ValueType::float32}, "-2.500000"},
      {"int", {std::int64_t(INT32_MIN), ValueType::longInteger}, "-2147483648"},
      {"decimal(10)", {std::int64_t(UINT32_MAX), ValueType::uint32}, "4294967295"},
      {"smallint", {std::int64_t(-7), ValueType::int16}, "-7"},
      {"int", {std::int64_t(UINT16_MAX), ValueType::uint16}, "65535"},
      {"tinyint", {std::int64_t(255), ValueType::uint8}, "255"},
      {"bit", {std::int64_t(1), ValueType::bit}, "1"},
      {"datetime", {marchFifth(), ValueType::dateTime}, "98/2/5T10:30.500000"},
      {"datetime", {marchFifth(), ValueType::date}, "98/2/5T"},
      {"datetime", {marchFifth(), ValueType::time}, "T10:30.500000"},
      {"image", {bytes, ValueType::binary}, "'" + bytes + "'"},
      {"varbinary(8)", {"0x0aFf", ValueType::timestamp}, "'0x0aff'"},
  };

  run("set dateformat dmy");
  for (const auto& [type, argument, expected] : cases) {
    run(std::string("create proc swap @a ") + type + " output, @b " + type + " output as select @a = @b, @b = @a");
    std::vector<DbProcArg> arguments = {argument, argument};
    arguments[0].output = true;
    arguments[1].output = true;
    arguments[1].value = {};

    EXPECT_TRUE(database.callProc("swap", arguments)) << type << ": " << database.message();
    EXPECT_EQ(printed(arguments[0].value), "null") << type;
    EXPECT_EQ(printed(arguments[1].value), expected) << type;
    run("drop proc swap");
  }

  for (const DbProcArg& invalid : {DbProcArg{NAN}, DbProcArg{"0x1", ValueType::timestamp}, DbProcArg{std::int64_t(1) << 40}}) {
    std::vector<DbProcArg> arguments = {{std::int64_t(3)}, invalid, {}};
    EXPECT_FALSE(database.callProc("restock", arguments));
  }
}

TEST_F(Procedures, ALateFailureIsReportedAfterTheProcedureHasCleanedUp) {
  run("create proc fails @how int as begin tran update products set stock = 0 select 1 "
      "if @how = 1 insert products values (3, 1) if @how = 2 raiserror ('No stock.', 16, 1) if @how = 3 print 'No stock.' "
      "if @how = 4 select 1 / (2 - n) from two rollback tran");
  run("create view two as select 1 n union select 2");

  const int codes[] = {int(ErrorCode::duplicateKeyInConstraint), int(ErrorCode::raisedByUser), dbFailed, int(ErrorCode::divisionByZero)};
  for (std::int64_t how = 1; how <= 4; how++) {
    std::vector<DbProcArg> arguments = {{how}};
    EXPECT_FALSE(database.callProc("fails", arguments));
    EXPECT_EQ(database.returnCode(), codes[how - 1]);

    database.prepareProc("exec fails " + std::to_string(how), 1);
    EXPECT_EQ(fetchAll(), "1 !" + std::to_string(codes[how - 1]));
    EXPECT_EQ(select("select stock, @@trancount from products"), "85 0 ") << how;
  }
}

TEST_F(Procedures, ResultSetsAreChosenByNumber) {
  run("create proc both as select 1 select 2 update products set stock = stock + 1");
  database.prepareProc("exec both", 2);
  EXPECT_EQ(fetchAll(), "2 ");
  EXPECT_EQ(select("select stock from products"), "86 ") << "the procedure runs to its end";

  database.prepareProc("exec both", 3);
  EXPECT_FALSE(database.execute());
  EXPECT_EQ(database.message(), "Requested result set number 3 not found");

  ASSERT_TRUE(database.prepare("exec both") && database.execute());
  EXPECT_EQ(requestText(DbOperation::nextProcedureResult, ""), "!0");
  EXPECT_EQ(requestText(DbOperation::nextProcedureResult, ""), "!3");

  run("create proc counts as select * from products select @@rowcount");
  ASSERT_TRUE(database.prepare("exec both") && database.execute());
  database.prepareProc("exec counts", 2);
  EXPECT_EQ(fetchAll(), "1 ") << "pending results are discarded, and the rows of a skipped result set are counted";
}

TEST_F(Procedures, AProcedureNeverLeavesItsTransactionOpen) {
  run("create proc sell @how int as begin tran update products set stock = stock - 1 select 1 "
      "if @how = 1 select * from nosuch while @how = 2 set @how = 2 commit tran");
  const std::string state = "select stock, @@trancount from products";

  for (const char* cutOff : {"exec sell 1", "exec sell 2"}) {
    EXPECT_FALSE(database.run(cutOff));
    EXPECT_EQ(select(state), "85 0 ") << cutOff;
  }

  ASSERT_TRUE(database.prepare("exec sell 0") && database.execute() && database.cancel());
  EXPECT_EQ(select(state), "84 0 ") << "a host that wants no more rows lets the procedure commit";

  ASSERT_TRUE(database.begin());
  EXPECT_FALSE(database.run("exec sell 1"));
  EXPECT_EQ(select(state), "83 1 ") << "the host's own transaction is for the host to end";
}

TEST_F(Procedures, EndlessLoopsAreCancelled) {
  run("create proc forever as while 1 = 1 select 1");
  std::vector<DbProcArg> none;
  EXPECT_FALSE(database.callProc("forever", none));
  EXPECT_EQ(database.message(), "Request has been cancelled.");

  EXPECT_FALSE(database.run("select 1 declare @i int while 1 = 1 set @i = 1"));
  EXPECT_EQ(database.message(), "Request has been cancelled.");

  run("create view two as select 1 n union select 2");
  run("create proc stumbles as select 1 / (2 - n) from two while 1 = 1 print 'again'");
  EXPECT_EQ(select("exec stumbles"), "1 !" + std::to_string(int(ErrorCode::divisionByZero))) << "the loop follows a failed fetch";
  EXPECT_EQ(select("select stock from products"), "85 ");
}

TEST_F(Procedures, DescribesParameters) {
  run("use master");
  run("create proc p @price_old money output, @price money = 0 /* out */, @note varchar(9) = 'a, as b' OUT,\n"
      "@timestamp binary(8), @d decimal(7, 2)out as declare @x int exec p @price = @x output");
  run("use shop");

  DbProcInfo procedure{.name = "p", .owner = "dbo", .fromMaster = true};
  database.block().procedureFlag = true;
  setArguments(database.block(), dbrequest::describeProcedure, &procedure);
  database.request(DbOperation::describeProcedure);
  std::string text;
  for (const DbColumnInfo& parameter : database.columns()) {
    text += std::to_string(parameter.number) + parameter.name + (parameter.output ? "! " : " ") + std::to_string(int(parameter.valueType)) +
            "/" + std::to_string(parameter.length) + "/" + std::to_string(parameter.scale) + " ";
  }
  EXPECT_EQ(text, "1price_old! 4/19/4 2price 4/19/4 3note! 1/9/0 4timestamp 18/8/0 5d! 4/19/2 ");
  EXPECT_TRUE(procedure.sourceRead);
  EXPECT_EQ(select("select db_name()"), "'shop' ");
}

TEST_F(Procedures, ReturnsSourceTexts) {
  const std::string longLine = "select 1" + std::string(600, ' ');
  run("create proc [it's] as\n" + longLine + "\r\r\nreturn");
  const DbProcInfo procedure{.name = "it's"};
  EXPECT_EQ(requestText(DbOperation::procedureSource, "", &procedure), "create proc [it's] as\r\n" + longLine + "\r\n\r\nreturn\r\n");

  run("create view preselect as\nSELECT id\nfrom products");
  const DbProcInfo view{.name = "preselect"};
  EXPECT_EQ(requestText(DbOperation::procedureSource, "", &view), "create view preselect as\r\nSELECT id\r\nfrom products\r\n");
  EXPECT_EQ(requestText(DbOperation::viewSource, "preselect"), "SELECT id\r\nfrom products\r\n");
  EXPECT_EQ(requestText(DbOperation::viewSource, "nosuch"), "!999");
}

TEST_F(Procedures, PlanNamesTablesAndKeysAndRunsNothing) {
  for (const int version : bothVersions) {
    database.block().connection->serverVersion = version;
    EXPECT_EQ(requestText(DbOperation::listPlan, "delete products where id = 3"),
              "COMMAND: delete products where id = 3\r\n\r\nSEARCH products USING INDEX product_key (id=?)\r\n");
    EXPECT_EQ(requestText(DbOperation::listPlan, "select * from nosuch"), "!208");
    EXPECT_EQ(requestText(DbOperation::listPlan, "use master select * from products"), "!208");
    EXPECT_EQ(requestText(DbOperation::checkStatement, "use master"), "!0");

    for (const DbOperation operation : {DbOperation::listPlan, DbOperation::checkStatement}) {
      for (const std::string option : {"noexec", "showplan_text"}) requestText(operation, "set " + option + " off delete products");
      EXPECT_EQ(select("select stock from products"), "85 ");
    }

    const std::string byStock = "select * from products where stock = 1";
    EXPECT_TRUE(requestText(DbOperation::listPlan, byStock).ends_with("SCAN products\r\n"));
    run("create index by_stock on products (stock)");
    EXPECT_TRUE(requestText(DbOperation::listPlan, byStock).ends_with("by_stock (stock=?)\r\n"));
    EXPECT_EQ(select("select stock from products"), "85 ");
    run("drop index products.by_stock");
  }
}

TEST_F(Procedures, StructuredSelectPreservesATable) {
  run("create table a (k int) create table b (k int, z int) insert a values (1) insert a values (2) insert b values (1, 5) "
      "insert b values (2, 50)");
  const auto sqlFor = [&](const std::string& join) {
    return vm::kqselectToSql(R"(KQSELECT(TABLE(NAME="a") TABLE(NAME="b") COLUMN(NAME="a.k") COLUMN(NAME="b.z") JOIN()" + join +
                                 R"~() WHERE(EXP1="b.z" OP=">" EXP2="9")) ORDER(NAME="a.k" ASC=yes))~",
                             database);
  };
  for (const int version : bothVersions) {
    database.block().connection->serverVersion = version;
    EXPECT_EQ(select(sqlFor(R"(LEFT="a.k" OP="=" RIGHT="b.k" PRESERVE="a.k")").value()), "1 null 2 50 ");
    EXPECT_EQ(select(sqlFor(R"(LEFT="b.k" OP="=" RIGHT="a.k" PRESERVE="a.k")").value()), "1 null 2 50 ");
  }
  EXPECT_EQ(sqlFor(R"(LEFT="a.k" OP="=" RIGHT="b.k" PRESERVE="a.k")"),
            "SELECT a.k, b.z FROM a LEFT OUTER JOIN b ON b.z > 9 and a.k = b.k ORDER BY a.k ASC");
  EXPECT_FALSE(sqlFor(R"(LEFT="a.k" OP="=" RIGHT="b.k" PRESERVE="b.z")"));
}

// ---- Damaged texts ----

constexpr const char* tokenFragments[] = {"'",     "[",        "(",      ")",  ",",  "=",    "@",    "@id",
                                          ";",     ".",        "/*",     "--", "\n", "\xe4", " *= ", " as ",
                                          " out ", " default", " null ", "-",  "9e", "0x",   "$",    "99999999999"};
constexpr const char* statementFragments[] = {" if ", " else ", " end ", " exec", " return "};

// The statements of a damaged text either run or fail as one, unless `statementFragments` split them.
enum class Damage { withinStatement, anywhere };

std::string damaged(platform::RandomSource& random, std::string text, Damage damage = Damage::withinStatement) {
  constexpr std::size_t maxPieceLength = 8;
  for (int count = random.between(1, 2); count > 0; count--) {
    const std::size_t position = random.below(text.size() + 1);
    const std::size_t length = random.below(maxPieceLength);
    if (random.oneIn(2)) {
      text.erase(position, length);
    } else if (random.oneIn(2)) {
      text.insert(position, text.substr(position, length));
    } else {
      text.insert(position, damage == Damage::anywhere && random.oneIn(5) ? random.pick(statementFragments) : random.pick(tokenFragments));
    }
  }
  return text;
}

// Each of the four tests tries 5,000 texts. No text has a loop, so every call ends.
class DamagedTexts : public Procedures {
 protected:
  DamagedTexts() { run("create view pairs as select a.id, b.stock from products a, products b where a.id *= b.id"); }

  // Calls `attempt` in a transaction that is rolled back. If it returns false, the failure must have a message and have changed nothing.
  void tryTexts(const std::function<bool(platform::RandomSource& random, std::string& text)>& attempt) {
    constexpr long defaultRuns = 50;
    constexpr int textsPerRun = 100;
    const std::string contents =
        "select id, stock, (select count(*) from sysobjects), (select count(*) from syscolumns), (select count(*) from syscomments) "
        "from products";
    const std::string contentsAtFirst = select(contents);

    platform::forEachSeed(defaultRuns, [&](platform::RandomSource& random) {
      for (int i = 0; i < textsPerRun; i++) {
        std::string text;
        run("begin tran");
        if (!attempt(random, text)) {
          EXPECT_NE(database.message(), "") << text;
          EXPECT_EQ(select(contents), contentsAtFirst) << text;
        }
        run("rollback tran");
      }
    });
  }
};

TEST_F(DamagedTexts, DefinitionsAreRefusedOrUsable) {
  constexpr const char* definitions[] = {
      ("create proc p (@id int = 3, @t varchar(5) = 'a''b' output) as declare @m money if @id > 0 begin set @m = @id / 2.0 "
       "exec p 0, @t out end else return @id select @t = @t + 'x', @m = max(stock) from products"),
      "create procedure p;1 @id int, @t text out as if exists (select * from products where id = @id) raiserror (@t, 16, 1) else print @t",
      "create view p (id, n) as select a.id, count(b.id) from products a, products b where a.id *= b.stock and b.id > 1 group by a.id",
  };
  tryTexts([&](platform::RandomSource& random, std::string& text) {
    text = damaged(random, random.pick(definitions), Damage::anywhere);
    if (!database.run(text)) return false;

    database.run("exec @rc = p 3, 'a' output");
    database.run("select * from p");
    DbProcInfo procedure{.name = "p"};
    database.block().procedureFlag = true;
    setArguments(database.block(), dbrequest::describeProcedure, &procedure);
    database.request(DbOperation::describeProcedure);
    return true;
  });
}

TEST_F(DamagedTexts, CallsFailOrRun) {
  constexpr const char* calls[] = {"exec @rc = shop.dbo.restock;1 @id = 3, @more = '40', @now = 0 output",
                                   "execute [restock] 3, -1, @t out", "restock 3, 2.5, null"};
  tryTexts([&](platform::RandomSource& random, std::string& text) {
    text = damaged(random, random.pick(calls));
    return database.run(text);
  });
}

TEST_F(DamagedTexts, RemoteCallsFailOrRun) {
  tryTexts([&](platform::RandomSource& random, std::string& text) {
    const bool damagesName = random.oneIn(2);
    text = damaged(random, damagesName ? "shop.dbo.[restock];1" : "-40000");
    std::vector<DbProcArg> arguments = {
        {std::int64_t(3)}, {.value = damagesName ? "40" : text, .valueType = ValueType::varchar}, {.output = true}};
    arguments[1].decimalText = random.oneIn(2);
    return database.callProc(damagesName ? text : "restock", arguments);
  });
}

TEST_F(DamagedTexts, ClausesFailOrRun) {
  constexpr const char* statements[] = {
      "select p.id, count(*) from pairs p, products q where q.stock =* p.stock and (q.id > 1 or p.id is null) group by p.id",
      "update products set stock = 1 / (select count(*) from pairs) where id in (select a.id from pairs a, pairs b where a.id *= b.stock)",
      "insert products select a.id + 1, isnull(b.stock, 0) from products a, pairs b where a.stock *= b.stock and b.id like '%'",
  };
  tryTexts([&](platform::RandomSource& random, std::string& text) {
    text = damaged(random, random.pick(statements));
    return database.run(text);
  });
}

}  // namespace
