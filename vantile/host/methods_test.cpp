// The methods for scripts, called through their exports, and the functions that a host lends to expressions.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <regex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "platform/files/file.h"
#include "vantile/host/testing/methodcases.h"
#include "vantile/window/testing/scriptcalls.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

std::vector<const VmMethod*> allMethods() {
  std::vector<const VmMethod*> methods;
  while (const VmMethod* const method = vnGetMethod(int(methods.size()))) methods.push_back(method);
  return methods;
}

std::string nameOfMethod(VmFunction function) {
  for (const VmMethod* const method : allMethods()) {
    if (method->function == function) return method->name;
  }
  return "an unknown method";
}

class HostMethods : public testing::Test {
 protected:
  static std::string definition(const std::string& retrieve = "retrieve='select id, amount from numbers'") {
    return TestTable{.columns = {{.name = "id", .column = "key=yes update=yes"},
                                 {.name = "amount", .object = "edit.codetable=yes", .column = "update=yes values='One\t1/'"}},
                     .table = retrieve + " update='numbers' updatewhere=0"}
        .definition();
  }

  std::string call(VmFunction method, const std::vector<VmValue>& arguments = {}) const {
    return MethodCall(method, fixture.window.id(), arguments).outcome();
  }

  void retrieve() const {
    vnSetTrans(fixture.window.id(), database.connection());
    ASSERT_EQ(call(VN_Retrieve), "20");
  }

  const NumbersDatabase database{20};
  const ScriptObject transaction = makeScriptObject(VMO_TRANSACTION, 0, database.connection());
  WindowFixture fixture{definition(), {400, 101}};
};

VnWindow openPopup(const std::string& definition, VmHost* host = nullptr) {
  return vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 200, 100, 0, 0, 0, vnCompile(definition.c_str(), nullptr, host, 0));
}

TEST_F(HostMethods, EachIsCalledFromC) {
  static std::set<VmFunction> called;
  const ScriptObject vantile = makeScriptObject(VMO_VANTILE, fixture.window.id());
  runMethodCases(vantile.get(), transaction.get(), openPopup(definition()), [](const MethodCase* each, int status, VmCall* call) {
    called.insert(each->method);
    EXPECT_EQ(status, VM_CALL_DONE) << nameOfMethod(each->method);
    const VmValue& result = *vmCallValue(call, VM_RESULT);
    const bool isAnyPositive = each->result == std::string_view("positive") && result.number > 0;
    EXPECT_EQ(isAnyPositive ? "positive" : valueText(result), each->result) << nameOfMethod(each->method);
  });

  // The graph functions have a table of their own.
  for (const VmMethod* const method : allMethods())
    EXPECT_TRUE(called.contains(method->function) || std::string_view(method->name).starts_with("fngr")) << method->name;
}

TEST_F(HostMethods, UnusableArgumentGivesNullAndCallsNothing) {
  retrieve();
  fixture.send(VNM_DELETEROW, 0, 1);
  fixture.owner->takeLog();

  const VmValue one = numberValue(1);
  const ScriptObject graph = makeScriptObject(VMO_GRAPH, 0, database.connection());
  const struct {
    VmFunction method;
    std::vector<VmValue> arguments;
  } cases[] = {
      {VN_Update, {nullValue()}},
      {VN_Update, {one, textValue("true")}},
      {VN_DeleteRow, {}},
      {VN_DeleteRow, {one, one}},
      {VN_DeleteRow, {textValue("1")}},
      {VN_DeleteRow, {numberValue(1, VMT_BOOLEAN)}},
      {VN_DeleteRow, {numberValue(4294967297, VMT_NUMBER)}},
      {VN_DeleteRow, {numberValue(2147483648, VMT_UINT32)}},
      {VN_DeleteRow, {textValue("one", VMT_DECIMAL)}},
      {VN_SetSort, {one}},
      {VN_Modify, {nullValue(VMT_TEXT)}},
      {VN_Modify, {textValue("", VMT_BLOB)}},
      {VN_SetTrans, {one}},
      {VN_SetTrans, {objectValue(graph.get())}},
      {VN_GetUpdateStatus, {one, textValue("")}},
  };
  for (const auto& [method, arguments] : cases) EXPECT_EQ(call(method, arguments), "null") << nameOfMethod(method);
  EXPECT_EQ(fixture.owner->takeLog(), "");
  EXPECT_EQ(call(VN_RowCount), "19");

  const MethodCall withoutWindow(VN_GetColumnName, 0);
  EXPECT_EQ(withoutWindow.outcome(), "null");
  EXPECT_EQ(withoutWindow.value(VM_RESULT).type, VMT_TEXT);

  EXPECT_EQ(call(VN_SetSort, {nullValue()}), "-1");
  EXPECT_EQ(call(VN_SetFilter, {nullValue()}), "-1");
  EXPECT_EQ(call(VN_InsertRow, {textValue("2.9", VMT_DECIMAL)}), "2");
}

TEST_F(HostMethods, PrintFollowsTheChoicesOfItsDialog) {
  retrieve();
  fixture.modify("vantile.detail.height=600");
  const auto printTwoCopies = [&] {
    fixture.person.onNextModal([&](Window) {
      fixture.person.type("2\t\t2,5");
      fixture.person.press(platform::VK_RETURN);
    });
    return call(VN_Print, {numberValue(1, VMT_BOOLEAN), numberValue(1, VMT_BOOLEAN)});
  };
  EXPECT_EQ(printTwoCopies(), "1");
  const std::string expected = "PRINTPAGE (2, 1) PRINTPAGE (5, 1) PRINTPAGE (2, 2) PRINTPAGE (5, 2) PRINTEND (4)";
  EXPECT_NE(fixture.owner->log.find(expected), std::string::npos) << fixture.owner->log;

  fixture.owner->once(VNN_PRINTPAGE, [&] { call(VN_PrintCancel); });
  EXPECT_EQ(printTwoCopies(), "-1");
}

TEST_F(HostMethods, WindowWithoutVantileIsNoSuccess) {
  const VnWindow other = platform::createWindow({.className = "static", .style = platform::WS_POPUP}).id();
  for (const VmFunction method : {VN_Update, VN_Print, VN_PrintCancel, VN_AcceptText, VN_GroupCalc})
    EXPECT_EQ(MethodCall(method, other).outcome(), "-1") << nameOfMethod(method);
  for (const VmFunction method : {VN_Retrieve, VN_RowCount, VN_Sort, VN_GetRow, VN_DBErrorCode})
    EXPECT_EQ(MethodCall(method, other).outcome(), "-5") << nameOfMethod(method);
  EXPECT_EQ(MethodCall(VN_Modify, other, {textValue("id.x=5")}).outcome(), "The window does not hold a Vantile.");
}

TEST_F(HostMethods, RestrictedHostCannotReachDatabaseOrPrinter) {
  const ScriptHost host(vmHostNew(VMH_RESTRICTED), vmHostFree);
  std::string refused;
  for (const VmMethod* const method : allMethods()) {
    const MethodCall called(method->function, fixture.window.id(), {}, host.get());
    if (called.status == VM_CALL_FAILED) refused += called.outcome() + ", ";
  }
  EXPECT_EQ(refused,
            "error 20569 Retrieve, error 20569 Update, error 20569 ReselectRow, error 20569 SetSQLSelect, "
            "error 20569 SyntaxFromSQL, error 20569 ImportFile, error 20569 ImportClipboard, error 20569 SaveAs, error 20569 Print, "
            "error 20569 ImportFile, error 20569 SaveAs, ");
  EXPECT_EQ(MethodCall(VN_RowCount, fixture.window.id(), {}, host.get()).outcome(), "0");
  EXPECT_EQ(MethodCall(VN_SetHTMLAction, fixture.window.id(), {textValue("update"), textValue("")}, host.get()).outcome(), "-4");
}

TEST_F(HostMethods, RetrievePassesArgumentsExactly) {
  const std::vector<VmValue> numbers{numberValue(3), numberValue(0.1, VMT_NUMBER), nullValue(), textValue("9007199254740993", VMT_DECIMAL)};
  const std::vector<VmValue> farApart{numberValue(3), numberValue(1e30, VMT_NUMBER)};
  const std::vector<VmValue> mixed{numberValue(3), textValue("x")};
  const char* const refused = "";
  const struct {
    const char* declaredType;
    VmValue value;
    const char* literal;
  } cases[] = {
      {"number", numberValue(4000000000, VMT_UINT32), "4000000000"},
      {"number", textValue("-1234567890123456.78", VMT_DECIMAL), "-1234567890123456.78"},
      {"number", textValue("9223372036854775807", VMT_DECIMAL), "9223372036854775807"},
      {"numberlist", listValue(numbers), "3,0.1,NULL,9007199254740993"},
      {"numberlist", listValue(farApart), "3,1.0e+30"},
      {"string", textValue("O'Neil"), "'O''Neil'"},
      {"date", momentValue({0, 124, 1, 29, 0, 0, 0, 0}, VMT_DATE), "'2-29-2024'"},
      {"string", nullValue(), "NULL"},
      {"stringlist", nullValue(), "NULL"},
      {"number", textValue("1.2.3", VMT_DECIMAL), refused},
      {"string", textValue("", VMT_BLOB), refused},
      {"numberlist", listValue(mixed), refused},
  };
  static std::string previewed;
  const VnCallback onNotice = [](VnWindow window, int notice) {
    if (notice != VNN_SQLPREVIEW) return;
    previewed = MethodCall(VN_GetSQLPreview, window).outcome();
    MethodCall(VN_SetSQLPreview, window, {textValue("select 1, 2")});
  };

  const ScriptHost host(vmHostNew(VMH_NOMESSAGES), vmHostFree);
  for (const auto& [declaredType, value, literal] : cases) {
    const VnWindow window = openPopup(definition("retrieve='select :a' arguments=(('a', " + std::string(declaredType) + "))"), host.get());
    vnSendMessage(window, VNM_CALLBACK, 0, reinterpret_cast<VnParam>(onNotice));
    vnSetTrans(window, database.connection());
    previewed = "select ";
    EXPECT_EQ(MethodCall(VN_Retrieve, window, {value}).outcome(), *literal ? "1" : "-1") << declaredType << " " << literal;
    EXPECT_EQ(previewed, "select " + std::string(literal));
    vmDestroyWindow(window);
  }
}

TEST_F(HostMethods, RetrieveYieldsOnlyIfOwnerWantsEachRow) {
  for (const unsigned mask : {VNF1_RETRIEVEROW, 0u}) {
    vnSetEventFlags(fixture.window.id(), mask, 0);
    fixture.window.postMessage(VNM_SETBORDERSTYLE, mask ? VNBS_BOX : VNBS_RAISED, 1);
    retrieve();
    EXPECT_EQ(fixture.send(VNM_GETBORDERSTYLE, 1), VNBS_BOX);
  }
}

TEST_F(HostMethods, NotificationsOfAnUpdateSeeItsRowAndError) {
  retrieve();
  vnSetItemText(fixture.window.id(), 3, 1, "4");
  fixture.owner->on(VNN_DATABASEERROR, [&] {
    const MethodCall status(VN_GetUpdateStatus, fixture.window.id(), {nullValue(VMT_DECIMAL), numberValue(9, VMT_INT16)});
    EXPECT_EQ(status.outcome(), "1");
    EXPECT_EQ(status.value(1).type, VMT_DECIMAL);
    EXPECT_EQ(status.value(2).type, VMT_INT16);
    EXPECT_EQ(valueText(status.value(1)) + " " + valueText(status.value(2)), "3 0");
    EXPECT_EQ(call(VN_DBErrorCode), "2627");
    EXPECT_NE(call(VN_DBErrorMessage).find("Duplicate key"), std::string::npos);
    return 1;
  });
  EXPECT_EQ(call(VN_Update), "-1");
  EXPECT_NE(fixture.owner->takeLog().find("DATABASEERROR"), std::string::npos);
}

TEST_F(HostMethods, FailIfOwnerClosesTheWindow) {
  fixture.owner->once(VNN_RETRIEVESTART, [&] { vmDestroyWindow(fixture.window.id()); });
  EXPECT_EQ(call(VN_SetTrans, {objectValue(transaction.get())}), "1");
  EXPECT_EQ(call(VN_Retrieve), "failed");
}

TEST(LentFunctions, ReceiveArgumentsAndGiveResults) {
  const ScriptHost host(vmHostNew(0), vmHostFree);
  const platform::Person person;
  vmHostLend(host.get(), "ShowAll", VMT_TEXT, [](VmCall* call, int count) -> int {
    std::string text;
    for (int place = 1; place <= count; place++) text += valueText(*vmCallValue(call, place)) + ";";
    const VmValue result = textValue(text.c_str());
    vmCallSetResult(call, &result);
    return count > 0 ? VM_CALL_DONE : VM_CALL_FAILED;
  });
  vmHostLend(host.get(), "noSuchDay", VMT_DATE, [](VmCall* call, int) -> int {
    const VmValue result = momentValue({0, 124, 77, 1, 0, 0, 0, 0}, VMT_DATE);
    vmCallSetResult(call, &result);
    return VM_CALL_DONE;
  });
  vmHostSetTitle(host.get(), "Payroll");

  const VnWindow window = openPopup(TestTable{.columns = {{"id"}}, .data = "null"}.definition(), host.get());
  const VmValue requests = textValue(
      "evaluate('SHOWALL(1.5, \"a\", 1 < 2, id)', 1) evaluate('isnull(showall())', 1) evaluate('isnull(nosuchday())', 1) "
      "vantile.message.title");
  EXPECT_EQ(MethodCall(VN_Describe, window, {requests}).outcome(), "1.5;a;true;null;\ntrue\ntrue\nPayroll");
}

TEST(LentFunctions, ThatChangeTheRowsMakeSortingFailWithoutLosingAny) {
  static VnWindow window;
  static VmFunction change;
  const ScriptHost host(vmHostNew(0), vmHostFree);
  const platform::Person person;
  vmHostLend(host.get(), "meddle", VMT_NUMBER, [](VmCall* call, int) -> int {
    if (change) MethodCall(std::exchange(change, nullptr), window, {numberValue(1)});
    vmCallSetResult(call, vmCallValue(call, 1));
    return VM_CALL_DONE;
  });

  const struct {
    VmFunction method;
    const char* table;
    const char* statements;
  } cases[] = {
      {VN_Sort, "sort='id A, meddle(id) D'", ""},
      {VN_Filter, "filter='meddle(id) < 9'", ""},
      {VN_Filter, "", "group(level=1 header.height=0 trailer.height=0 by=('id') sort='meddle(id) A')"},
  };
  for (const auto& [method, table, statements] : cases) {
    window =
        openPopup(TestTable{.columns = {{"id"}}, .data = "1, 2, 3", .table = table, .statements = statements}.definition(), host.get());
    for (const VmFunction each : {VN_DeleteRow, VN_InsertRow}) {
      change = each;
      EXPECT_EQ(MethodCall(method, window).outcome(), "-1") << table << statements;
      EXPECT_EQ(MethodCall(VN_RowCount, window).outcome(), each == VN_DeleteRow ? "2" : "3") << table << statements;
    }
    vmDestroyWindow(window);
  }
}

TEST(LentFunctions, MayEmptyTheRowsWhileAWebPageIsWritten) {
  static VnWindow window;
  static int callsLeft;
  const ScriptHost host(vmHostNew(0), vmHostFree);
  const platform::Person person;
  vmHostLend(host.get(), "empty", VMT_NUMBER, [](VmCall* call, int) -> int {
    if (--callsLeft == 0) MethodCall(VN_Reset, window);
    vmCallSetResult(call, vmCallValue(call, 1));
    return VM_CALL_DONE;
  });

  const std::string name = "A name that is too long for a cell";
  const std::string definition = TestTable{.columns = {{"name", "char(80)", "visible='1~tempty(1)' tag='x~tempty(1)'"}},
                                           .data = "'" + name + "', '" + name + "', '" + name + "'"}
                                     .definition();
  bool wasEmptied = true;
  for (int call = 1; wasEmptied; call++) {
    callsLeft = 0;
    window = openPopup(definition, host.get());
    callsLeft = call;
    const std::string page = MethodCall(VN_Describe, window, {textValue("vantile.data.htmltable")}).outcome();
    wasEmptied = callsLeft <= 0;

    // Each cell is there as a whole or not at all.
    std::size_t cells = 0;
    for (std::size_t place = 0; (place = page.find("A name", place)) != page.npos; place++, cells++)
      EXPECT_EQ(page.substr(place, name.size()), name) << call;
    EXPECT_TRUE(wasEmptied || cells == 3) << call;
    vmDestroyWindow(window);
  }
}

TEST_F(HostMethods, WindowProcedureIsExported) {
  retrieve();
  EXPECT_EQ(vnWinProc(fixture.window.id(), VNM_ROWCOUNT, 0, 0), 20);
  EXPECT_EQ(vnWinProc(0, VNM_ROWCOUNT, 0, 0), 0);
}

std::set<std::string> firstGroupsOf(const std::string& text, const std::regex& pattern) {
  std::set<std::string> groups;
  for (std::sregex_iterator match(text.begin(), text.end(), pattern); match != std::sregex_iterator(); ++match) groups.insert((*match)[1]);
  return groups;
}

TEST(Exports, AreThoseThatTheHeadersDeclare) {
  Dl_info library{};
  ASSERT_TRUE(dladdr(vnGetMethod(0), &library));
  setenv("LIBRARY", library.dli_fname, /*overwrite=*/1);
  FILE* const output = popen("nm -D --defined-only \"$LIBRARY\" | grep ' T [^_]'", "r");
  std::string symbols;
  for (int character = std::fgetc(output); character != EOF; character = std::fgetc(output)) symbols += char(character);
  ASSERT_EQ(pclose(output), 0);

  std::string header;
  for (const char* file : {"include/kqvne80.h", "include/kqvne80info.h", "include/kqvne80_graph.h", "include/kqvne80_graphpages.h"})
    header += platform::readFile(file).value();
  const std::string controlHeader = platform::readFile("include/kqrtc80.h").value();
  header += controlHeader.substr(controlHeader.find("What kqvne80 exports for the control"));
  EXPECT_EQ(firstGroupsOf(symbols, std::regex(" T (\\w+)")), firstGroupsOf(header, std::regex("\n(?:const )?\\w+\\** (\\w+)\\(")));
}

}  // namespace
}  // namespace vn
