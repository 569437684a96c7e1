// Tests the generator. The texts in expected/ are compared byte for byte; VANTILE_WRITE_EXPECTED=1 writes them anew, to be read before they
// are committed.
#include "vantile/generate/generate.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <regex>
#include <sstream>

#include "hostapi/database/driver.h"
#include "hostapi/database/sqlname.h"
#include "include/kqvne80.h"
#include "platform/sqlserver/testing/testlistener.h"
#include "platform/testing/seededruns.h"
#include "vantile/rows/database/unsavedcolumns.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/testing/employeefixture.h"

namespace vn::generator {
namespace {

bool contains(const std::string& text, std::string_view part) { return text.find(part) != text.npos; }

testing::AssertionResult compiles(const Generated& generated) {
  const CompileResult compiled = compileSyntax(generated.syntax);
  if (compiled.vantile) return testing::AssertionSuccess();
  return testing::AssertionFailure() << generated.error << compiled.error << "\n" << generated.syntax;
}

void expectText(const std::string& name, const Generated& generated) {
  EXPECT_TRUE(compiles(generated));
  const std::string file = "vantile/generate/expected/" + name + ".txt";
  std::string text = generated.syntax + "\n";
  std::erase(text, '\r');
  if (std::getenv("VANTILE_WRITE_EXPECTED")) std::ofstream(file) << text;

  std::ostringstream expected;
  expected << std::ifstream(file).rdbuf();
  EXPECT_EQ(text, expected.str()) << name;
}

Description salesColumns() {
  return {.givenColumns = {{.name = "region", .length = 10},
                           {.name = "sold_in", .heading = "Year\r\nof sale", .type = {VnValueType::long_}, .length = 4},
                           {.name = "amount", .type = {VnValueType::decimal, 2}, .width = 400}}};
}

class Generator : public EmployeeFixture {
 public:
  Generated generate(const std::string& style, const std::string& select = "select id, name, sal from emp") {
    return fromSelect(database, {.statement = select, .style = style});
  }

  // Makes the tables of extended attributes and fills them.
  void storeAttributes(const std::string& sql) {
    Transaction designer(
        {.dbms = "MSS", .serverName = "(local)", .database = "shop", .dbParm = "secure=1", .autoCommit = true, .asks = true});
    ASSERT_TRUE(designer.connect() && designer.run(sql)) << designer.message();
    database.disconnect();
    ASSERT_TRUE(database.connect());
  }
};

TEST_F(Generator, EachLayoutGivesItsText) {
  expectText("tabular", generate("style(type=tabular)"));
  expectText("grid", generate("style(type=grid) vantile(rows_per_detail=2)", "select id, name from emp"));
  expectText("form", generate("style(type=form vertical_size=200)"));
  expectText("columnlist", generate("style(type=label)"));
  expectText("group", generate("style(type=group) group(1 newpage) title(\"Pay\")", "select dept, name, sal from emp"));
  expectText("graph", generate("style(type=graph)"));
  expectText("ole", generate("style(type=ole)"));

  for (const std::string type : {"grid", "form", "label", "nested", "group"}) {
    expectText("given" + type, fromDescription(salesColumns(), {.style = "style(type=" + type + ") group(1)"}));
  }
}

TEST_F(Generator, CrosstabHasTotalsAndCopiesLooks) {
  const auto former = makeVantile(
      "release 8; table(column=(type=number name=n dbname=\"n\")) header(height=80) header[2](height=90) detail(height=70) "
      "column(band=detail id=1 name=n x=\"0\" y=\"6\" height=\"60\" width=\"500\" color=\"255\" alignment=\"1\" format=\"0.0\" "
      "font.face=\"Arial\" font.height=\"-9\" font.italic=\"1\" editmask.mask=\"##.0\")");
  Description description = salesColumns();
  description.source = former.get();
  description.keepsHeaderHeights = true;
  description.texts = {.font = FontTexts{.face = "Arial", .height = "-10", .weight = "400"}, .color = "128"};
  description.givenColumns[2].look = cast<VnColumnObject>(former->findObject("n"));
  description.givenColumns.push_back(
      {.name = "total", .heading = "All", .expression = "amount + len(\"~~\")", .type = {VnValueType::number}});
  expectText("crosstab",
             fromDescription(description,
                             {.style = "style(type=crosstab headers=2) crosstab(numrows=2 numvalues=2 computations=\"avg\" \"count\")"}));
}

TEST_F(Generator, CrosstabTotalsFollowTheComputations) {
  Description description = salesColumns();
  description.givenColumns.push_back({.name = "units", .type = {VnValueType::number}});
  const auto totalsFor = [&](const std::string& settings) {
    const std::string syntax = fromDescription(description, {.style = "style(type=crosstab) crosstab(" + settings + ")"}).syntax;
    const std::regex total(R"re(band=(summary|trailer\.\d) .*expression="(.*?)" ?font)re");
    std::string totals;
    for (std::sregex_iterator match(syntax.begin(), syntax.end(), total), end; match != end; ++match) totals += match->str(2) + ";";
    return totals;
  };
  EXPECT_EQ(totalsFor("numrows=1 numvalues=2 computations='max' 'avg'"),
            "~\"Grand Total~\";max(sold_in for all );avg(amount for all );max(units for all );");
  EXPECT_EQ(totalsFor("numrows=3 numvalues=1 computations='Sum'"), "region + ~\" Total~\";~\"Grand Total~\";sold_in + ~\" Total~\";");
  EXPECT_EQ(totalsFor("numrows=2 numvalues=1 computations=''"), "");

  description.givenColumns.front().type = {VnValueType::dateTime};
  EXPECT_EQ(totalsFor("numrows=2 numvalues=1 computations='Sum'"), "string(region) + ~\" Total~\";~\"Grand Total~\";");
}

TEST_F(Generator, CopiedColumnHasRoomForTheGrandTotalAndShowsItsOwnRow) {
  const auto former = makeVantile(
      "release 8; table(column=(type=number name=n dbname='n')) column(band=detail id=1 name=n x='0' y='0' height='9' width='9')");
  const auto* const look = cast<VnColumnObject>(former->findObject("n"));
  Description description{.givenColumns = {{.name = "a", .look = look}, {.name = "b", .look = look}}};
  description.texts.font = FontTexts{.face = "Arial", .height = "-10"};

  const auto table = makeVantile(fromDescription(description, {.style = "vantile(units=1 rows_per_detail=2)"}).syntax);
  const auto* const first = cast<VnColumnObject>(table->findObject("a_1"));
  const auto* const last = cast<VnColumnObject>(table->findObject("b_2"));
  ASSERT_TRUE(first && last);
  EXPECT_EQ(first->width.integer(), platform::Font({.height = -13, .faceName = "Arial"}).getTextExtent("GrandWWWTotal").cx);
  EXPECT_EQ(last->width.integer(), 9);
  EXPECT_EQ(last->rowInDetail, 2);
}

TEST_F(Generator, EveryTypeCompilesInAllUnitsAndWithSeveralRows) {
  for (const std::string type :
       {"tabular", "grid", "spreadsheet", "query", "form", "label", "graph", "crosstab", "group", "nested", "ole"}) {
    for (const std::string settings : {"units=0", "units=1", "units=2", "units=3", "rows_per_detail=3"}) {
      const std::string style = "style(type=" + type + ") vantile(" + settings + ") group(2)";
      EXPECT_TRUE(compiles(generate(style)));
      EXPECT_TRUE(compiles(fromDescription(salesColumns(), {.style = style})));
    }
  }
}

TEST_F(Generator, KeywordsActInTheirOrder) {
  struct Case {
    const char* style;
    const char* expected;
  };
  const Case cases[] = {
      {"", "print.margin.bottom=0 "},
      {"style(type=grid left_margin=100)", "id=1 x=\"100\""},
      {"style(left_margin=100 type=grid)", "id=1 x=\"14\""},
      {"style(type=form horizontal_spread=50 type=form)", "id=1 x=\"208\""},
      {"column(border=2)", "id=1 x=\"18\" y=\"16\""},
      {"style(type=label) vantile(timer_interval=(-5))", "units=0 timer_interval=-5 "},
      {"style(header_top_margin=10 header_bottom_margin=20 detail_top_margin=1 detail_bottom_margin=2)",
       "header(height=82)\r\ndetail(height=67)"},
      {"style(type=form vertical_spread=6)", "id=2 x=\"201\" y=\"74\""},
      {"style(type=form) vantile(units=1)", "id=2 x=\"44\" y=\"32\""},
      {"style(report=Yes)", "edit.autohscroll=no"},
      {"style(table_qualify_names=yes) ", "name=emp_name_t "},
      {"Column(Font.Face='Arial' font.height=-12 font.italic=1 font.pitch=1 font.family=3 color=9 edit.autovscroll=true)",
       "font.face=\"Arial\" font.height=\"-12\" font.weight=\"0\" font.charset=\"0\" font.pitch=\"1\" font.family=\"3\" "
       "font.underline=\"0\" font.italic=\"1\""},
      {"text(font.weight=700 font.strikethrough=1 alignment=0 border=4 background.mode=2 background.color=7)",
       "font.strikethrough=\"1\" border=\"4\" color=\"0\" background.mode=\"2\" background.color=\"7\" alignment=\"0\""},
      {"vantile(message.title='a\"b' row.resize=1 print.margin.left=7 print.preview.buttons=yes)",
       "left=7 print.margin.right=110 print.margin.top=96 print.preview.buttons=yes  message.title=\"a~\"b\" row.resize=1 )"},
      {"style(type=label) vantile(label.shape=ellipse label.shape=diamond label.columns=3 label.sheet=yes label.name='L')",
       "label.rows=1 label.rows.spacing=0 label.shape=oval label.sheet=yes label.topdown=no label.width=0 label.name=\"L\")"},
      {"style(type=crosstab) vantile(crosstab.dynamic=yes)", " crosstab.dynamic= yes)"},
      {"vantile(processing=7 richtext.toolbar=yes)", "richtext.tabbar=no richtext.toolbar=yes"},
      {"htmltable(border=1 cellpadding=2 cellspacing=3 generatecss=yes nowrap=yes)",
       "\"1\" cellpadding=\"2\" cellspacing=\"3\" generatecss=\"yes\" nowrap=\"yes\")"},
      {"style(type=group)", "header(height=60)"},
      {"style(type=group) group(2 resetpagecount 9)", "newpage=no resetpagecount=yes by=( \"name\" \"\"))"},
  };
  for (const auto& [style, expected] : cases) EXPECT_PRED2(contains, generate(style).syntax, expected) << style;

  for (const std::string style :
       {"vantile(units=4)", "group(newpage=yes)", "style(report=maybe)", "style(type=none)", "other()", "text(color 1)", "title()"}) {
    EXPECT_EQ(generate(style).error, "Style string '" + style + "' is not valid.");
  }
}

TEST_F(Generator, OnlyPlainColumnsOfOneTableWithItsKeyUpdate) {
  runAndCommit("create table dept (code char(1) primary key)");
  runAndCommit("create procedure everybody as select * from emp");
  for (const char* select : {"select * from emp -- all\nwhere id > 0", "KQSELECT(TABLE(NAME='emp') COLUMN(NAME='emp.id'))"}) {
    EXPECT_PRED2(contains, generate("", select).syntax, "update=\"emp\" updatewhere=1");
  }
  for (const char* select : {"select e.id from dbo.emp e", "KQSELECT(TABLE(NAME='dbo.emp') COLUMN(NAME='dbo.emp.id'))"}) {
    EXPECT_PRED2(contains, generate("", select).syntax, "update=\"dbo.emp\" updatewhere=1");
  }
  for (const char* select : {"select id from emp, dept", "select a.id from emp a, emp b", "select name from emp",
                             "select id, sal * 2 from emp", "select id, name as called from emp", "execute everybody"}) {
    const Generated generated = generate("", select);
    EXPECT_TRUE(compiles(generated));
    EXPECT_FALSE(contains(generated.syntax, "update=") || contains(generated.syntax, "tabsequence")) << select;
  }
  EXPECT_FALSE(contains(generate("style(report=yes)").syntax, "update="));
  EXPECT_PRED2(contains, generate("", "1 exec everybody").syntax, "procedure=\"1 exec everybody\"");
}

TEST_F(Generator, AnotherUserChangesTheTableThatTheSelectNames) {
  runAndCommit(
      "exec sp_addlogin lena, 'pw' exec sp_adduser lena create table prices (id int primary key, price int) "
      "insert prices values (1, 10) grant all on prices to lena grant create table to lena");
  const Generated generated = generate("style(type=grid)", "select id, price from dbo.prices");

  Transaction lena({.dbms = "MSS", .logId = "lena", .logPass = "pw", .database = "shop"});
  ASSERT_TRUE(lena.connect()) << lena.message();
  ASSERT_TRUE(lena.run("create table prices (id int primary key, price int) insert prices values (1, 10)") && lena.commit())
      << lena.message();
  const auto prices = makeConnectedVantile(generated.syntax);
  connectionOf(*prices).ownerTransaction = &lena;
  ASSERT_EQ(retrievalOf(*prices).start({}, /*yields=*/false), 1) << log;
  storeItem(*prices, 0, 2, 99.0);
  ASSERT_EQ(updateDatabase(*prices), VN_OK) << log;
  ASSERT_TRUE(lena.commit());
  EXPECT_EQ(query("select price from dbo.prices") + query("select price from lena.prices"), "99 10 ");
}

// Makes the driver say that the server computes the salaries.
int driverOfComputedSalaries(DbTransaction* block) {
  static const DbRoutine driver = vm::dbInterface("MSS").value();
  const int result = driver(block);
  if (block->operation == DbOperation::describeColumns && block->description)
    for (DbColumnInfo& column : *block->description)
      if (column.name == "sal") column.updateCode = DbUpdateCode::readOnly;
  return result;
}

TEST_F(Generator, ComputedColumnsAreNotWritten) {
  vm::dbInterfaceRegister("COMPUTING", "Computing", driverOfComputedSalaries);
  Transaction computing({.dbms = "COMPUTING", .database = "shop", .dbParm = "secure=1"});
  ASSERT_TRUE(computing.connect()) << computing.message();
  const auto generated = fromSelect(computing, {.statement = "select id, name, sal from emp", .style = "style(type=grid)"});
  const CompileResult compiled = compileSyntax(generated.syntax);
  ASSERT_TRUE(compiled.vantile) << generated.error << compiled.error;
  EXPECT_TRUE(compiled.vantile->table->columns[nameColumn - 1].update);
  EXPECT_FALSE(compiled.vantile->table->columns[salaryColumn - 1].update);

  // A row that was exported and is imported again has them, too, and gets them anew. A change of a saved row would be lost.
  const auto employees = makeConnectedVantile(generated.syntax);
  connectionOf(*employees).ownerTransaction = &computing;
  ASSERT_EQ(retrievalOf(*employees).start({}, /*yields=*/false), 6) << log;
  const long imported = insertRow(*employees, atEnd);
  storeItem(*employees, imported, idColumn, 9.0);
  storeItem(*employees, imported, salaryColumn, 5.0);
  EXPECT_EQ(unsavedColumns(*employees), std::vector<std::string>());
  storeItem(*employees, 0, salaryColumn, 5.0);
  EXPECT_EQ(unsavedColumns(*employees), std::vector<std::string>{"sal"});
  vm::dbInterfaceUnregister("COMPUTING");
}

class GeneratorOnNetwork : public Generator {};

// Such a server describes a computed column of a result like any other.
TEST_F(GeneratorOnNetwork, ComputedColumnsOfATableCannotBeChanged) {
  const platform::sqlserver::TestListener listener("(local)", {"--version", "16.0.1000.6", "--computed", "sal"});
  const auto login = listener.administrator();
  Transaction remote({.dbms = "MSS", .serverName = listener.address(), .logId = login.user, .logPass = login.password, .database = "shop"});
  ASSERT_TRUE(remote.connect()) << remote.message();
  for (const std::string type : {"grid", "form", "tabular"}) {
    for (const std::string select : {"select id, name, sal from emp", "select distinct id, name, sal from emp", "select * from emp"}) {
      const auto generated = makeVantile(fromSelect(remote, {.statement = select, .style = "style(type=" + type + ")"}).syntax);
      for (const VnColumn& column : generated->table->columns) {
        const bool isComputed = column.name == "sal";
        EXPECT_EQ(column.update, !isComputed) << type << ": " << select << ": " << column.name;
        EXPECT_EQ(cast<VnColumnObject>(generated->findObject(column.name))->tabSequence == 0, isComputed) << type << ": " << select;
      }
    }
  }
}

TEST_F(Generator, ProcedureRunsInsideTheTransaction) {
  runAndCommit("create procedure purge as delete emp select * from emp");
  for (const char* call : {"exec purge", "\n  EXECUTE purge", "exec\tpurge"}) {
    EXPECT_PRED2(contains, generate("", call).syntax, "procedure=");
    ASSERT_TRUE(database.rollback());
    ASSERT_EQ(query("select count(*) from emp"), "6 ") << call;
  }
}

TEST_F(Generator, NamesOfJoinedColumnsBeginWithTheirTableExceptInACrosstab) {
  runAndCommit("create table dept (code char(1) primary key, name varchar(9) null)");
  const std::string select = "select sal, emp.name, dept.name from emp, dept";
  const auto namesIn = [&](const std::string& style) {
    const auto generated = makeVantile(generate(style, select).syntax);
    std::string names;
    for (const VnColumn& column : generated->table->columns) names += column.name + " ";
    return names;
  };
  EXPECT_EQ(namesIn("style(type=grid)"), "emp_sal emp_name dept_name ");
  EXPECT_EQ(namesIn("style(type=crosstab)"), "sal name name_1 ");
}

TEST_F(Generator, UpdateDoesNotMistakeAColumnForAnother) {
  runAndCommit("create table odd (id int primary key, z int null, [[z]]] int null) insert odd values (1, 5, 5)");
  const auto form = makeConnectedVantile(generate("style(type=form)", "select * from odd").syntax);
  EXPECT_EQ(vm::sqlName(form->table->columns[2].dbName, database), "odd.[[z]]]");

  // Other servers allow a period in a name. Without a statement, the pending result set is used.
  ASSERT_TRUE(database.prepare("select z from odd") && database.describe());
  database.columns()[0].name = "no.z";
  EXPECT_PRED2(contains, fromSelect(database, {}).syntax, "dbname=\"[no.z]\"");
}

TEST_F(Generator, OddNamesAndStatementsComeThrough) {
  runAndCommit(
      "create table [a\"b] ([2nd ~half] int primary key, [column] decimal(9,2) null) insert [a\"b] values (1, 0.1) insert [a\"b] values "
      "(2, 0.2)");
  const std::string select = "select [2nd ~half], [column], [column]\r\nfrom [a\"b] where '~\"' <> ''";
  const auto report = makeConnectedVantile(generate("style(type=group) group(2)", select).syntax);
  EXPECT_EQ(report->table->retrieve, select);
  EXPECT_EQ(report->table->columns[0].dbName, "a\"b.2nd ~half");
  EXPECT_EQ(report->table->sort.source, "column_c a");
  ASSERT_EQ(retrievalOf(*report).start({}, false), 2);
  EXPECT_EQ(evaluate(*report, "sum(column_c_1 for all) = 0.3 and sum(cnd__half for all) = 3"), "true");
}

TEST_F(Generator, TitlesAndNamesKeepAmpersandsAndTheWordNot) {
  runAndCommit(
      "create table costs ([R&D] int primary key, [not] decimal(9,2) null) insert costs values (1, 0.1) insert costs values (2, 0.2)");
  const auto report = makeConnectedVantile(generate("style(type=group) group(1) title(\"R&D costs\")", "select * from costs").syntax);
  ASSERT_EQ(retrievalOf(*report).start({}, false), 2);
  EXPECT_EQ(evaluate(*report, "sum(not_c for all)"), "0.3");

  const std::string syntax = generate("style(type=group) group(1) title(\"R&D costs\")", "select * from costs").syntax;
  EXPECT_PRED2(contains, syntax, "text=\"R&&D costs\"");
  EXPECT_PRED2(contains, syntax, "text=\"R&&d\"");
}

TEST_F(Generator, StoredAttributesAndEditStyles) {
  struct Case {
    // The rows of the style, as "text, flags, settings".
    std::vector<std::string> rows;
    const char* expected;
    const char* inQuery;
  };
  const Case cases[] = {
      {{"'0.0', -2146959359, 'limit=5;key=n;focus=no'"},
       "accelerator=\"n\" edit.limit=5 edit.case=upper edit.format=\"0.0\" edit.focusrectangle=no edit.autoselect=no edit.required=yes "
       "alignment",
       "edit.limit=0 edit.case=upper edit.format=\"0.0\" edit.focusrectangle=no edit.autoselect=no edit.autohscroll=yes alignment"},
      {{"'', 1082130433, null", "'A/B', 0, null", "'a', 0, null"},
       "values=\"A//B\ta\"",
       "ddlb.limit=0 ddlb.allowedit=yes ddlb.case=lower ddlb.autohscroll=yes"},
      {{"'', 71303170, 'limit=3'"},
       "ddlb.limit=3 ddlb.allowedit=no ddlb.case=any ddlb.required=yes ddlb.useasborder=yes alignment",
       "ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes alignment"},
      {{"'Done', 536870916, null", "'Y/N', 0, null", "'N', 0, null"},
       "checkbox.text=\"Done\" checkbox.on=\"Y/N\" checkbox.off=\"N\" checkbox.scale=no checkbox.3d=yes ",
       "values=\"Y//N/N/\""},
      {{"'', 1073741832, 'limit=2'", "'A', 0, null", "'a', 0, null"},
       "radiobuttons.columns=2 radiobuttons.3d=yes radiobuttons.scale=no ",
       "ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes ddlb.useasborder=no "},
      {{"'d_dept', 2097168, 'width=150;lines=6'", "'title', 0, null", "'code', 0, null"},
       "ddvn.name=d_dept ddvn.displaycolumn=title ddvn.datacolumn=code ddvn.percentwidth=150 ddvn.lines=6 ddvn.limit=0 ddvn.allowedit=no "
       "ddvn.case=any ddvn.useasborder=yes ",
       "ddvn.allowedit=yes ddvn.case=any ddvn.useasborder=no "},
      {{"'##', 536870944, 'limit=5;range=1~9'"},
       "editmask.mask=\"##\" editmask.spin=yes editmask.spinrange=\"1~~9\" editmask.spinincr=5 ",
       "edit.limit=0 edit.case=any edit.autoselect=no edit.autohscroll=yes "},
  };
  storeAttributes(
      "insert kqcattbl (kqt_tnam, kqt_ownr, kqh_fhgt, kqh_fwgt, kqh_ffce) values ('emp', 'dbo', -12, 700, 'Arial') "
      "insert kqcatvld values ('paid', '@pay > 0 and \"@no\" <> ''~''''', 81, 1, '@pay + \"?\"') "
      "insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_edit) values ('emp', 'dbo', 'name', 'mine') "
      "insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_hdr, kqc_hpos, kqc_jtfy, kqc_mask, kqc_hght, kqc_wdth, kqc_ptrn, kqc_init, "
      "kqc_cmnt) values ('emp', 'dbo', 'sal', 'Pay', 24, 25, '0.00', 128, 320, 'paid', '10', 'for a year,' + char(9) + '\"gross\"')");
  const Generated attributed = generate("style(type=tabular)");
  EXPECT_TRUE(compiles(attributed));
  for (const char* expected :
       {" validation=\" real(gettext())  > 0 and ~\"@no~\" <> ~'~~~'~'\" validationmsg=\" gettext()  + ~\"?~\"\"", " initial=\"10\" ",
        "detail(height=136)", "height=\"128\" width=\"640\" tabsequence=30 format=\"0.00\" alignment=\"2\"",
        "tag=\"for a year, ~\"gross~\"\"", "text=\"Pay\"", "font.face=\"Arial\" font.height=\"-12\" font.weight=\"700\"",
        "alignment=\"1\"  name=sal_t "}) {
    EXPECT_PRED2(contains, attributed.syntax, expected);
  }

  // A query ignores the stored alignment of a heading.
  EXPECT_PRED2(contains, generate("style(type=query)").syntax, "alignment=\"2\"  name=sal_t ");

  for (const auto& [rows, expected, inQuery] : cases) {
    std::string sql = "delete kqcatedt";
    for (std::size_t row = 0; row < rows.size(); row++) {
      sql += " insert kqcatedt (kqe_name, kqe_type, kqe_seqn, kqe_edit, kqe_flag, kqe_work) values ('mine', 0, " + std::to_string(row) +
             ", " + rows[row] + ")";
    }
    storeAttributes(sql);
    const Generated form = generate("style(type=form)");
    const Generated query = generate("style(type=query)");
    EXPECT_TRUE(compiles(form));
    EXPECT_TRUE(compiles(query));
    EXPECT_PRED2(contains, form.syntax, expected);
    EXPECT_PRED2(contains, query.syntax, inQuery);
  }
}

TEST_F(Generator, CopiedEditStylesKeepTheirSettings) {
  for (const std::string settings :
       {"edit.limit=4 edit.case=upper", "ddlb.limit=0 ddlb.sorted=yes ddlb.allowedit=yes",
        "radiobuttons.columns=2 radiobuttons.lefttext=yes", "ddvn.name=d ddvn.displaycolumn=a ddvn.datacolumn=b ddvn.percentwidth=120",
        "editmask.spin=yes editmask.mask=\"#\""}) {
    const auto former = makeVantile(
        "release 8; table(column=(type=number name=n dbname=\"n\")) column(band=detail id=1 name=n x=\"0\" y=\"0\" height=\"9\" "
        "width=\"9\" " +
        settings + ")");
    const Generated generated =
        fromDescription({.givenColumns = {{.name = "n", .look = cast<VnColumnObject>(former->findObject("n"))}}}, {});
    EXPECT_TRUE(compiles(generated));
    EXPECT_PRED2(contains, generated.syntax, settings);
  }
}

// Each style appears with its default settings and with others.
TEST_F(Generator, CopiedColumnsGiveTheirText) {
  const char* const styles[] = {
      "",
      "edit.limit=4 edit.case=upper edit.format=\"0.0\" edit.password=yes edit.required=yes edit.nilisnull=yes edit.autohscroll=yes "
      "edit.autovscroll=yes edit.hscrollbar=yes edit.vscrollbar=yes edit.displayonly=yes edit.codetable=yes edit.validatecode=yes "
      "edit.imemode=3",
      "ddlb.limit=0",
      "ddlb.limit=5 ddlb.sorted=yes ddlb.allowedit=yes ddlb.case=lower ddlb.required=yes ddlb.nilisnull=yes ddlb.autohscroll=yes "
      "ddlb.vscrollbar=yes ddlb.showlist=yes ddlb.useasborder=yes ddlb.imemode=3",
      "checkbox.text=\"a\" checkbox.on=\"1\" checkbox.off=\"0\" checkbox.lefttext=yes",
      "radiobuttons.columns=1",
      "radiobuttons.columns=2 radiobuttons.lefttext=yes radiobuttons.scale=no radiobuttons.3d=yes",
      "ddvn.name=d ddvn.displaycolumn=a ddvn.datacolumn=b",
      "ddvn.name=d ddvn.displaycolumn=a ddvn.datacolumn=b ddvn.percentwidth=120 ddvn.lines=4 ddvn.limit=5 ddvn.allowedit=yes "
      "ddvn.useasborder=no ddvn.case=upper ddvn.required=yes ddvn.nilisnull=yes ddvn.autohscroll=yes ddvn.autoretrieve=no "
      "ddvn.hsplitscroll=yes ddvn.hscrollbar=yes ddvn.vscrollbar=yes ddvn.showlist=yes ddvn.imemode=3",
      "editmask.spin=no",
      "editmask.mask=\"#~\"\" editmask.required=yes editmask.autoskip=yes editmask.readonly=yes editmask.codetable=yes editmask.spin=yes "
      "editmask.useformat=yes editmask.spinincr=2 editmask.spinrange=\"1~~9\" editmask.imemode=3",
  };
  std::string statements = "release 8; table(column=(type=number name=n dbname=\"n\"))";
  Description description;
  for (const std::string style : styles) {
    const std::string name = "c" + std::to_string(description.givenColumns.size());
    statements += " column(band=detail id=1 x=\"0\" y=\"0\" height=\"9\" width=\"9\" name=" + name + " " + style + ")";
    description.givenColumns.push_back({.name = name});
  }

  // These belong to the object that is copied.
  statements +=
      " column(band=detail id=1 x=\"0\" y=\"0\" height=\"9\" width=\"9\" name=own visible=\"0\" pointer=\"Cross!\" tag=\"t\" moveable=1 "
      "resizeable=1 righttoleft=1 slideleft=yes height.autosize=yes hidesnaked=1 slideup=allabove width.autosize=yes protect=\"1\" "
      "font.strikethrough=\"1\" font.width=\"5\" font.escapement=\"1\" font.orientation=\"1\" bitmapname=yes accelerator=\"x\" "
      "html.link=\"a\" html.linkargs=\"a=1\" html.linktarget=\"b\" html.valueishtml=\"1\" html.appendedhtml=\"c\" edit.name=\"e\" "
      "criteria.required=yes criteria.override_edit=yes crosstab.repeat=yes tabsequence=10 lineremove=yes multiline=yes)";
  description.givenColumns.push_back({.name = "own"});
  description.givenColumns.push_back({.name = "sum", .expression = "1", .type = {VnValueType::number}});

  const auto former = makeVantile(statements);
  ASSERT_TRUE(former);
  for (GivenColumn& column : description.givenColumns)
    column.look = cast<VnColumnObject>(former->findObject(column.expression.empty() ? column.name : "own"));
  expectText("copied", fromDescription(description, {.style = "style(type=crosstab) crosstab(numrows=1 numvalues=12 computations='sum')"}));
}

TEST_F(Generator, RowVersionMayHaveAnyName) {
  runAndCommit("create table notes (id int primary key, version timestamp)");
  const Generated generated = generate("", "select * from notes");
  EXPECT_PRED2(contains, generated.syntax, "column=(type=timestamp ") << generated.error;
  EXPECT_PRED2(contains, generated.syntax, "dbname=\"notes.version\"");
}

TEST_F(Generator, FailuresGiveTheirMessageAndNoText) {
  runAndCommit("create table photos (picture image null)");
  std::string manyColumns = "select id";
  for (std::size_t count = 0; count < VnTable::maxColumns; count++) manyColumns += ", id";
  const struct {
    std::string select;
    const char* message;
  } cases[] = {
      {"", "Empty string is not a valid SQL Select."},
      {"select * from nosuch", "Invalid object name 'nosuch'."},
      {"select * from emp where id = :id", "Arguments for select are invalid or incomplete."},
      {"select * from photos", "(picture) requires the use of an embedded SQL statement."},
      {manyColumns + " from emp", "Cannot generate Vantile with more than 1000 columns."},
      {"delete from emp", "The statement returns no columns."},
  };
  for (const auto& [select, message] : cases) {
    const Generated generated = generate("", select);
    EXPECT_EQ(generated.syntax, "");
    EXPECT_PRED2(contains, generated.error, message);
  }
  EXPECT_EQ(retrievalOf(*vantile).start({numberArgument(0.0)}, false), 6);

  // The caller can still ask the transaction for the server's error.
  constexpr int invalidObjectName = 208;
  generate("", "select * from nosuch");
  EXPECT_EQ(database.returnCode(), invalidObjectName);
}

TEST_F(Generator, ExportsDeclareArgumentsAndMakeNames) {
  auto* const transaction = reinterpret_cast<VmTransaction*>(&database);
  const auto take = [](char* text) {
    const std::string copy = text ? text : "null";
    vnSyntaxFree(0, text);
    return copy;
  };
  const VnSynArg arguments[] = {{"since", VNSA_DATE}, {"unused", VNSA_NUMBER}, {"kinds", VNSA_STRING + VNSA_LIST}};
  const VnSynArgList list{3, arguments};
  const std::string someDay = database.dateTimeLiteral({0, 90, 6, 14, VN_NO_HOUR, 0, 0, 0});
  int firstUnused = 0;
  EXPECT_EQ(take(vnDefaultArgs(0, "d > :since and k in (:Kinds, ':x')", transaction, &list, &firstUnused)),
            "d > " + someDay + " and k in ('0', ':x')");
  EXPECT_EQ(firstUnused, 1);
  EXPECT_EQ(take(vnDefaultArgs(0, ":since", transaction, nullptr, &firstUnused)), "null");
  EXPECT_EQ(firstUnused, -2);

  char error[VN_ERROR_SIZE];
  EXPECT_PRED2(contains, take(vnSyntaxFromSQL(0, 0, transaction, "select id from emp where dept in (:kinds)", &list, nullptr, error)),
               "arguments=((\"since\", date), (\"unused\", number), (\"kinds\", stringlist))");
  EXPECT_EQ(take(vnSyntaxFromSQL(0, 0, nullptr, "select 1", nullptr, nullptr, error)), "null");
  EXPECT_STREQ(error, "Transaction not connected");

  VnSynFont font{};
  font.height = "-9";
  font.face = "Arial";
  VnSynHeader header{};
  header.texts.font = &font;
  header.columns.border = "2";
  const VnSynColumn column{"n", VNT_CHAR, 10, 0, 0, nullptr, nullptr, nullptr};
  const VnSynDesc description{&header, 1, &column};
  const std::string described = take(vnSyntaxFromDesc(0, 0, &description, "exec p", nullptr, nullptr, error));
  for (const char* part : {"type=char(10) name=n", "procedure=\"exec p\"", "border =\"2\"", "font.face=\"Arial\" font.height=\"-9\""})
    EXPECT_PRED2(contains, described, part);

  EXPECT_EQ(take(vnGenTableName(0, 0, 0, -1, 1, "2nd half", "t", 0, 1, 0, 1)), "cnd_half");
  EXPECT_EQ(take(vnGenTableName(0, 0, 1, 1, 3, "emp.Emp_id", "emp", 0, 2, 0, 1)), "emp_emp_id_t_2");
  EXPECT_EQ(take(vnGenTableName(0, 0, 0, 0, 1, "x", "", 1, 1, 0, 7)), "compute_0007");
}

TEST(RandomStyles, DamagedTextsAreRefusedOrGenerate) {
  const std::string sound =
      "style(type=crosstab headers=2 left_margin=(-5) vertical_size=99) vantile(units=2 rows_per_detail=2 label.shape=oval) group(1 2 "
      "newpage) title('a') "
      "text(font.height=-10 font.width=4 font.face='x') column(font.height=50 border=1) crosstab(numrows=2 numvalues=1 computations='sum')";
  const char* const pieces[] = {"(", ")", "=", "'", " ", "-", "0", "99999999999", "2147483647", "type=form ", "type=group ", "type=label "};
  platform::forEachSeed(100, [&](platform::RandomSource& random) {
    for (int count = 0; count < 100; count++) {
      std::string style = sound;
      for (int damage = random.between(1, 3); damage > 0; damage--) {
        const std::size_t place = random.below(style.size());
        const std::size_t length = random.below(3);
        style.replace(place, length, random.pick(pieces));
      }
      const Generated generated = fromDescription(salesColumns(), {.style = style});
      ASSERT_NE(generated.syntax.empty(), generated.error.empty()) << style;
    }
  });
}

}  // namespace
}  // namespace vn::generator
