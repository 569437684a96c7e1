// The one routine that the host calls: finds what answers an operation.
#include "hostapi/database/driver.h"
#include "hostapi/text.h"
#include "include/kqmss80.h"
#include "mssdriver/connection.h"
#include "mssdriver/execute.h"
#include "mssdriver/fetch.h"
#include "mssdriver/types.h"

namespace mss {
namespace {

using Handler = void (*)(DbTransaction&);
struct NotYet {
  const char* subject = "";
};
struct Connected {  // needs a connection
  Handler handler;
};
using Answer = std::variant<int, Handler, Connected, NotYet>;  // a number is the result itself

enum Operation { disconnectOperation = 4, fetchOperation = 23, fetchDescribed = 56, cancelOperation = 71, operationCount = 316 };

// Lists of texts end with an empty one.
constexpr const char* aggregates[] = {"avg( )", "max( )", "min( )", "sum( )", "count(*)", "count( )", ""};
constexpr const char* functions[] = {"ascii( )",
                                     "char( )",
                                     "charindex( )",
                                     "difference",
                                     "lower( )",
                                     "ltrim( )",
                                     "replicate( )",
                                     "right",
                                     "rtrim( )",
                                     "soundex( )",
                                     "space( )",
                                     "str",
                                     "stuff( )",
                                     "substring( )",
                                     "upper( )",
                                     "dateadd( )",
                                     "datediff( )",
                                     "datename( )",
                                     "datepart()",
                                     "getdate()",
                                     "patindex( )",
                                     "textptr( )",
                                     "textvalid( )",
                                     "abs( )",
                                     "acos( )",
                                     "asin( )",
                                     "atan( )",
                                     "atn2( )",
                                     "ceiling( )",
                                     "cos( )",
                                     "cot( )",
                                     "degrees( )",
                                     "exp( )",
                                     "floor( )",
                                     "log( )",
                                     "log10( )",
                                     "pi()",
                                     "power( )",
                                     "radians( )",
                                     "rand( )",
                                     "round( )",
                                     "sign( )",
                                     "sin( )",
                                     "sqrt( )",
                                     "tan( )",
                                     "convert( )",
                                     ""};
constexpr const char* computeWords[] = {"compute", ""};
constexpr const char* lockWords[] = {"holdlock", ""};

template <const auto& list>
void answerList(DbTransaction& block) {
  block.result = reinterpret_cast<DbArgument>(&list[0]);
}

template <const auto& command>
void runFixed(DbTransaction& block) {
  runCommand(block, command);
}
constexpr char commitCommand[] = "commit tran", rollbackCommand[] = "rollback tran", beginCommand[] = "begin tran";

void catalogOwner(DbTransaction& block) {
  block.resultText = block.connection ? block.connection->catalogOwner : "dbo";
  block.result = reinterpret_cast<DbArgument>(block.resultText.c_str());
}
void textLimit(DbTransaction& block) {
  const bool isSet = block.connection && !block.connection->textLimit.empty();
  block.result = isSet ? std::atol(block.connection->textLimit.c_str()) : 3999;
}
void isVersion7(DbTransaction& block) { block.result = block.connection && block.connection->serverVersion >= 70; }
void isBeforeVersion6(DbTransaction& block) { block.result = block.connection && block.connection->serverVersion < 60; }
void leavesOutDateTimes(DbTransaction& block) { block.result = !block.connection || !block.connection->dateTimeAllowed; }
void bindsStatically(DbTransaction& block) { block.result = block.connection && block.connection->staticBind; }
void isOwner(DbTransaction& block) { block.result = vm::equalsIgnoringAsciiCase(block.userName, "dbo"); }
void isIgnorableMessage(DbTransaction& block) { block.result = isIgnorable(int(block.arg5)); }
void echo(DbTransaction& block) { block.result = block.arg2; }

void fillCapabilities(DbTransaction& block) {
  block.result = 1;
  auto* const words = reinterpret_cast<std::int16_t*>(block.arg2);
  if (!words) return;
  constexpr std::pair<int, std::int16_t> values[] = {{0, 0}, {1, 0}, {2, 0}, {3, 1}, {4, 1}, {5, 1}, {8, 32767}, {9, 0}, {10, 4}, {11, 4}};
  for (const auto& [word, value] : values) words[word] = value;
}

struct Service {
  std::vector<int> operations;
  Answer answer;
};

const std::vector<Service>& services() {
  static const std::vector<Service> all = {
      {{35}, connect},
      {{disconnectOperation}, disconnect},
      {{3}, Connected{prepareSession}},
      {{170}, Connected{applyDbParm}},
      {{171, 268}, Connected{findUserName}},
      {{1}, Connected{runFixed<commitCommand>}},
      {{6}, Connected{runFixed<rollbackCommand>}},
      {{58}, Connected{runFixed<beginCommand>}},
      {{5, 88}, Connected{execute}},
      {{21}, Connected{executeOrDescribe}},
      {{75}, Connected{executeResultSet}},
      {{76}, Connected{checkStatement}},
      {{cancelOperation}, cancel},
      {{38}, Connected{countRows}},
      {{59}, Connected{findObjectId}},
      {{49}, writeDateTime},
      {{22}, Connected{describeColumns}},
      {{25}, Connected{bindColumns}},
      {{fetchOperation}, Connected{fetch}},
      {{117}, Connected{fetchNext}},
      {{99}, Connected{readTimestamp}},
      {{276}, Connected{readIdentity}},

      {{14}, writeType},
      {{15}, typeOfToken},
      {{17}, maximumLength},
      {{19}, checkName},
      {{37}, valueTypeOf},
      {{39}, defaultLength},
      {{252}, listTypes},

      {{28}, answerList<aggregates>},
      {{29}, answerList<functions>},
      {{184}, answerList<computeWords>},
      {{185}, answerList<lockWords>},
      {{94}, catalogOwner},
      {{106}, echo},
      {{169}, textLimit},
      {{183, 207}, isVersion7},
      {{194}, leavesOutDateTimes},
      {{249}, fillCapabilities},
      {{269}, isBeforeVersion6},
      {{275}, bindsStatically},
      {{294}, isIgnorableMessage},
      {{299, 303, 307, 313}, isOwner},
      {{122, 123, 124}, 30},
      {{125}, 38},
      {{126}, 16},
      {{225}, 4},
      {{77,  79,  80,  81,  82,  83,  86,  87,  95,  100, 101, 103, 112, 115, 127, 128, 135, 136, 137, 156, 157,
        158, 159, 163, 173, 192, 193, 195, 196, 197, 198, 203, 212, 240, 277, 278, 279, 280, 281, 282, 311},
       1},

      {{7, 8, 9, 10, 61, 64, 70}, NotYet{"lists of tables, columns and indexes"}},
      {{12, 13, 16}, NotYet{"choosing a data type in a dialog"}},
      {{20, 73, 182, 199, 200, 210, 283}, NotYet{"lists of keys, databases and procedures"}},
      {{30, 74, 97}, NotYet{"the source of procedures and views"}},
      {{42, 45, 47, 60, 89, 90, 150, 153, 215, 217, 218}, NotYet{"extended attributes of columns"}},
      {{53, 54, 55, 56, 116, 164, 165, 166, 167, 168}, NotYet{"cursors"}},
      {{67, 72, 298, 300, 301, 302, 304, 305, 306, 308, 309, 310, 314, 315}, NotYet{"administration"}},
      {{84}, NotYet{"conditions of outer joins"}},
      {{96, 248}, NotYet{"remote procedure calls"}},
      {{98}, NotYet{"listings of plans"}},
      {{120, 121}, NotYet{"large values"}},
      {{139, 140, 141, 142, 143, 145, 147, 148, 205, 206, 208, 209}, NotYet{"designing tables"}},
      {{238}, NotYet{"conditions taken apart"}},
  };
  return all;
}

const Answer& answerTo(int operation) {
  static const std::vector<Answer> table = [] {
    std::vector<Answer> answers(operationCount, 0);  // what nobody answers does nothing
    for (const Service& service : services()) {
      for (const int each : service.operations) answers[each] = service.answer;
    }
    return answers;
  }();
  return table[operation > 0 && operation < operationCount ? operation : 0];
}

void dispatch(DbTransaction& block) {
  const Answer& answer = answerTo(block.operation);
  if (const auto* connected = std::get_if<Connected>(&answer)) {
    if (!block.connection) return fail(block, "There is no connection to a database.");
    if (*block.connection->sessionBusy) return fail(block, driverMessage(110));
    connected->handler(block);
  } else if (const auto* handler = std::get_if<Handler>(&answer)) {
    (*handler)(block);
  } else if (const auto* notYet = std::get_if<NotYet>(&answer)) {
    fail(block, std::string("The driver does not offer this yet: ") + notYet->subject + ".");
  } else {
    block.result = std::get<int>(answer);
  }
}

// While the server is awaited or rows are pending, few requests are free. Answers why this one is not: the number of a text, or 0.
unsigned refusal(const DbTransaction& block) {
  const bool isFetch = block.operation == fetchOperation || block.operation == fetchDescribed;
  if (block.operation == cancelOperation) return 0;
  if (block.state == DbTransaction::waiting) return 110;
  return block.state == DbTransaction::rowsPending && !isFetch ? 112 : 0;
}

int sqlCodeOf(int returnCode) {
  if (returnCode == 0) return 0;
  return returnCode == noRow || returnCode == noResult ? 100 : -1;
}

}  // namespace
}  // namespace mss

int KQ_DB_Rout(DbTransaction* block) {
  if (!block) return 0;
  const int operation = block->operation;
  if (operation != 241 && operation != 246 && operation != 247) {
    block->returnCode = 0;
    block->result = 0;
    block->messageText.clear();
  }
  if (block->state == DbTransaction::cancelled) return 0;
  if (const unsigned refusal = mss::refusal(*block)) {
    mss::fail(*block, mss::driverMessage(refusal));
    return 0;
  }
  mss::dispatch(*block);
  if (operation == mss::cancelOperation) {
    const bool isAwaited = block->state == DbTransaction::waiting && block->returnCode == 0;
    block->state = isAwaited ? DbTransaction::cancelled : DbTransaction::idle;
  }
  if (block->connection) block->openTransactions = block->connection->process->transactionCount();
  block->sqlCode = mss::sqlCodeOf(block->returnCode);
  return 0;
}

int DllRegisterServer() { return vm::dbInterfaceRegister("MSS", "MS SQL Server 6.X", KQ_DB_Rout); }
int DllUnregisterServer() { return vm::dbInterfaceUnregister("MSS"); }
void WEP(int) {}
