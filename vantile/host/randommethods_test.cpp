// Calls random methods with random values, also from inside notifications and lent functions. The sanitizers find what this breaks.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <ostream>
#include <string>
#include <vector>

#include "platform/files/testing/workingfolder.h"
#include "platform/testing/seededruns.h"
#include "vantile/window/testing/randomoperations.h"
#include "vantile/window/testing/scriptcalls.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

// What is added to the definition of the windows. lent(x) returns x, and sometimes calls methods or destroys a window first.
struct ScriptScenario {
  const char* name;
  const char* table = "";
  const char* statements = "";
};

void PrintTo(const ScriptScenario& scenario, std::ostream* stream) { *stream << scenario.name; }

const ScriptScenario scriptScenarios[] = {
    {"Plain"},
    {"LentInField", "", "compute(band=detail expression='lent(amount)' x='0' y='0' width='9' height='9~tlent(9)')"},
    {"LentInSum", "", "footer(height=9) compute(band=footer expression='sum(lent(amount) for all)' x='0' y='0' width='9' height='9')"},
    {"LentInOrder", "sort='lent(id) D' filter='lent(amount) <> 30'"},
    {"LentInGraph", "",
     "graph(band=foreground name=gr x='0' y='0' width='60' height='40' series='int(lent(id) / 9)' category='int(id / 4)' "
     "values='sum(lent(amount) for graph)' title.dispattr.displayexpression='lent(1)')"},
    {"Children", "",
     "report(band=detail name=nested dataobject='damaged' x='60' y='0' width='40' height='9') "
     "column(band=detail name=list id=2 x='100' y='0' width='30' height='9' tabsequence=30 ddvn.name=damaged ddvn.datacolumn=id "
     "ddvn.displaycolumn=amount)"},
    {"LentInGroup", "", "group(level=1 header.height=9 trailer.height=0 by=('int(lent(id) / 4)') sort='lent(amount) D')"},
};

class RandomScript {
 public:
  RandomScript(platform::RandomSource& random, const ScriptScenario& scenario, platform::Person& person, VmTransaction* connection)
      : random_(random),
        scenario_(scenario),
        isRestricted_(random.oneIn(4)),
        host_(vmHostNew(VMH_NOPROMPTS | VMH_NOMESSAGES | (isRestricted_ ? VMH_RESTRICTED : 0)), vmHostFree),
        transaction_(makeScriptObject(VMO_TRANSACTION, 0, connection)),
        person_(person),
        connection_(connection) {
    vmHostLend(host_.get(), "lent", VMT_NUMBER, lentFunction);
    while (vnGetMethod(methodCount_)) methodCount_++;
    running_ = this;
  }

  ~RandomScript() {
    running_ = nullptr;
    for (const VnWindow window : windows_) vmDestroyWindow(window);
    vmRollback(connection_);
  }

  void callRandomMethod() {
    VnWindow& window = windows_[random_.below(std::size(windows_))];
    if (depth_ == 0 && !Window(window).isWindow()) window = openWindow();

    const VmMethod& method = *vnGetMethod(int(random_.below(std::size_t(methodCount_))));
    std::vector<VmValue> arguments;
    for (int i = 0; i < method.parameterCount; i++) {
      if ((method.parameters[i].flags & VMP_OPTIONAL) && random_.oneIn(2)) break;
      arguments.push_back(random_.oneIn(6) ? wildValue() : valueOfKind(method.parameters[i].kind));
    }
    if (random_.oneIn(30)) arguments.push_back(wildValue());

    const VnWindow target = window;
    const bool wasOpen = Window(target).isWindow();
    const MethodCall call(method.function, target, arguments, host_.get());
    const bool isRefused = isRestricted_ && vmCallError(call.call.get(), nullptr) == VM_ERROR_RESTRICTED;
    EXPECT_EQ(call.status == VM_CALL_FAILED, isRefused || (wasOpen && !Window(target).isWindow())) << method.name;
    for (int place = 0; place <= int(arguments.size()); place++) valueText(call.value(place));
  }

 private:
  VnWindow openWindow() {
    TestTable table = NumbersDatabase::asNeededTable();
    table.columns[1].object = "edit.codetable=yes";
    table.table += std::string(" ") + scenario_.table;
    table.statements = scenario_.statements;
    VnVantile* const vantile = vnCompile(table.definition().c_str(), nullptr, host_.get(), 0);
    EXPECT_TRUE(vantile);
    const std::vector<std::string>& libraries = librariesOfRandomTests();
    const char* const names[] = {libraries[0].c_str(), libraries[1].c_str()};
    vnSetLibrary(vantile, names, int(std::size(names)));

    // Methods that are called meanwhile must not open further windows.
    depth_++;
    const VnWindow window = vnCreateWindow(0, "", platform::WS_POPUP | VNS_VISIBLE, 0, 0, 130, 60, 0, 0, 0, vantile);
    vnSetTrans(window, connection_);
    vnRetrieve(window, 0, nullptr);
    if (random_.oneIn(2))
      enterRandomState({.person = person_, .database = connection_, .window = Window(window), .otherWindow = anyWindow(window)}, random_);
    vnSendMessage(window, VNM_CALLBACK, 0, reinterpret_cast<VnParam>(&onNotification));
    depth_--;
    return window;
  }

  // Returns one of the open windows, or else `fallback`.
  Window anyWindow(VnWindow fallback) const {
    const auto found = std::ranges::find_if(windows_, [](VnWindow window) { return Window(window).isWindow(); });
    return Window(found == std::end(windows_) ? fallback : *found);
  }

  static int lentFunction(VmCall* call, int) {
    if (running_ && running_->random_.oneIn(8)) onNotification(running_->random_.pick(running_->windows_), 0);
    vmCallSetResult(call, vmCallValue(call, 1));
    return VM_CALL_DONE;
  }

  static void onNotification(VnWindow window, int) {
    constexpr int maxDepth = 3;
    if (!running_ || running_->depth_ >= maxDepth) return;

    running_->depth_++;
    while (running_->random_.oneIn(3)) running_->callRandomMethod();
    if (running_->random_.oneIn(60)) vmDestroyWindow(window);
    running_->depth_--;
  }

  VmValue valueOfKind(int kind) {
    static const char* const texts[] = {"",
                                        "id D",
                                        "amount > 30",
                                        "id.x",
                                        "id.x=9",
                                        "select 1",
                                        "vantile.data",
                                        "destroy id",
                                        "id > 'x",
                                        "select id, amount from numbers",
                                        "lent(id) > 5",
                                        "AppendRow",
                                        "Sort",
                                        "(x 0)(1 (InsertRow 0 ((1 0 '5'))))((row 0)(sortString 'id D'))"};
    if (kind == VMP_TEXT) return textValue(random_.pick(texts));
    if (kind == VMP_TRANSACTION) return objectValue(transaction_.get());
    if (kind == VMP_WINDOW) return numberValue(double(random_.pick(windows_)), VMT_UINT32);
    return numberValue(random_.between(0, 3));
  }

  VmValue wildValue() {
    using Limits = std::numeric_limits<int>;
    static const std::vector<VmValue> elements{numberValue(1), nullValue(), numberValue(1e300, VMT_NUMBER), textValue("x")};
    const VmValue values[] = {nullValue(),
                              numberValue(-1),
                              numberValue(Limits::max()),
                              numberValue(Limits::min()),
                              numberValue(1e300),
                              numberValue(std::numeric_limits<double>::quiet_NaN(), VMT_NUMBER),
                              numberValue(1, random_.between(-1, VMT_CHARACTER + 1)),
                              textValue("2.5", VMT_DECIMAL),
                              textValue("~", VMT_DECIMAL),
                              textValue("x"),
                              momentValue({0, 124, 77, 99, 0, 0, 0, 0}, VMT_DATETIME),
                              objectValue(transaction_.get()),
                              listValue(elements)};
    return random_.pick(values);
  }

  static inline RandomScript* running_ = nullptr;

  platform::RandomSource& random_;
  const ScriptScenario& scenario_;
  const bool isRestricted_;
  const ScriptHost host_;
  const ScriptObject transaction_;
  platform::Person& person_;
  VmTransaction* const connection_;
  VnWindow windows_[2]{};
  int methodCount_ = 0;
  int depth_ = 0;
};

class RandomMethods : public testing::TestWithParam<ScriptScenario> {};

TEST_P(RandomMethods, NeitherCrashNorLeak) {
  constexpr long runs = 4;
  constexpr int callsPerRun = 500;
  const NumbersDatabase database(12);
  vmCommit(database.connection());
  platform::Person person;
  librariesOfRandomTests();  // Their paths are found before the working folder changes.
  const platform::ScopedWorkingFolder folderForSavedFiles(std::getenv("HOME"));
  platform::forEachSeed(runs, [&](platform::RandomSource& random) {
    RandomScript script(random, GetParam(), person, database.connection());
    for (int i = 0; i < callsPerRun; i++) script.callRandomMethod();
  });
}

INSTANTIATE_TEST_SUITE_P(Scripts, RandomMethods, testing::ValuesIn(scriptScenarios));

}  // namespace
}  // namespace vn
