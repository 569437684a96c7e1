#include "mssdriver/capabilities.h"

#include <cstdint>
#include <string>

#include "hostapi/database/dbrequests.h"
#include "hostapi/text.h"
#include "mssdriver/connection.h"

namespace mss {
namespace {

// A design tool offers these texts for insertion into a statement. Each list ends with an empty string.
constexpr const char* aggregateFunctions[] = {"avg( )", "max( )", "min( )", "sum( )", "count(*)", "count( )", ""};
// clang-format off
constexpr const char* scalarFunctions[] = {
    "ascii( )", "char( )", "charindex( )", "difference", "lower( )", "ltrim( )", "replicate( )", "right",
    "rtrim( )", "soundex( )", "space( )", "str", "stuff( )", "substring( )", "upper( )", "dateadd( )",
    "datediff( )", "datename( )", "datepart()", "getdate()", "patindex( )", "textptr( )", "textvalid( )", "abs( )",
    "acos( )", "asin( )", "atan( )", "atn2( )", "ceiling( )", "cos( )", "cot( )", "degrees( )",
    "exp( )", "floor( )", "log( )", "log10( )", "pi()", "power( )", "radians( )", "rand( )",
    "round( )", "sign( )", "sin( )", "sqrt( )", "tan( )", "convert( )", "",
};
// clang-format on
constexpr const char* computeKeywords[] = {"compute", ""};
constexpr const char* lockKeywords[] = {"holdlock", ""};

constexpr long defaultTextLimit = 3999;

// The protocol fixes these values of the capability record. The words that are not listed belong to the host.
struct CapabilityWord {
  int index;
  std::int16_t value;
};
constexpr CapabilityWord capabilityWords[] = {{0, 0}, {1, 0}, {2, 0}, {3, 1}, {4, 1}, {5, 1}, {8, 32767}, {9, 0}, {10, 4}, {11, 4}};

}  // namespace

void listAggregates(DbTransaction& block) { block.result = toDbArgument(aggregateFunctions); }
void listFunctions(DbTransaction& block) { block.result = toDbArgument(scalarFunctions); }
void listComputeKeywords(DbTransaction& block) { block.result = toDbArgument(computeKeywords); }
void listLockKeywords(DbTransaction& block) { block.result = toDbArgument(lockKeywords); }

void catalogOwner(DbTransaction& block) {
  returnText(block, block.connection ? block.connection->catalogOwner : std::string(databaseOwner));
}

void textLimit(DbTransaction& block) {
  block.result = block.connection ? block.connection->textLimit.value_or(defaultTextLimit) : defaultTextLimit;
}

void isVersion7OrLater(DbTransaction& block) { block.result = block.connection && block.connection->serverVersion >= serverVersion7; }
void isBeforeVersion6(DbTransaction& block) { block.result = block.connection && block.connection->serverVersion < serverVersion6; }
void excludesDateTimesFromWhere(DbTransaction& block) { block.result = !block.connection || !block.connection->dateTimeAllowed; }
void bindsStatically(DbTransaction& block) { block.result = block.connection && block.connection->staticBind; }

void fillCapabilityRecord(DbTransaction& block) {
  block.result = 1;
  std::int16_t* const record = argumentOf(block, dbrequest::fillCapabilityRecord);
  if (!record) return;

  for (const auto& [index, value] : capabilityWords) record[index] = value;
}

void isIgnorableMessage(DbTransaction& block) { block.result = isIgnorable(argumentOf(block, dbrequest::isIgnorableMessage)); }

void isDatabaseOwner(DbTransaction& block) { block.result = vm::equalsIgnoringAsciiCase(block.userName, databaseOwner); }

}  // namespace mss
