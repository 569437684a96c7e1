#include "platform/sqlserver/network/largevalue.h"

#include <cstdint>
#include <optional>
#include <string>
#include <variant>

#include "platform/sqlserver/network/literals.h"
#include "platform/sqlserver/network/remotecall.h"
#include "platform/sqlserver/network/results.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

constexpr const char* parameterName = "@value";

struct Target {
  bool isText = false;
  int rowCount = 0;
};

// Finds out what the statement would write to. Returns nullopt if the server refuses the query.
std::optional<Target> findTarget(const NetworkSession& session, DbProcess* owner, const LargeValuePlace& place) {
  NetworkResults results(session.wire(), owner);
  const std::string describe = "select " + place.column + " from " + place.table + " where 1 = 0";
  const std::string count = " select count(*) from " + place.table + " " + place.where;
  if (!results.start(describe + count, {.onlyReads = true}) || results.next() != Results::resultFound) return std::nullopt;

  Target target{.isText = results.columns()[0].token == textToken};
  if (results.next() != Results::resultFound || results.nextRow() != Row::rowRead) return std::nullopt;
  target.rowCount = int(std::get<std::int64_t>(results.value(1)));
  return results.finish() ? std::optional(target) : std::nullopt;
}

}  // namespace

// A text is written as a constant, in which every character arrives but 0. An image would be four times as long in that form.
Row writeLargeValue(NetworkSession& session, DbProcess* owner, const LargeValuePlace& original, std::string_view bytes) {
  const bool knowsUnicode = session.knowsUnicode();
  const LargeValuePlace place{original.table, original.column, session.prepareBatch(original.where)};
  const std::optional<Target> target = findTarget(session, owner, place);
  if (!target) return Row::rowFailed;
  if (target->rowCount == 0) return Row::noMoreRows;

  // Of several rows only the first is written. Another user can delete the row before that.
  const std::string_view begin = target->rowCount > 1 ? "set rowcount 1 " : "";
  const std::string_view end = target->rowCount > 1 ? "\nset rowcount 0" : "";
  const auto statementFor = [&](std::string_view value) {
    return std::string(begin)
        .append("update " + place.table + " set " + place.column + " = ")
        .append(value)
        .append(" " + place.where)
        .append(std::string("\nselect @@rowcount as ") + hiddenColumnName)
        .append(end);
  };

  NetworkResults results(session.wire(), owner);
  bool isStarted = false;
  const bool isLiteral = bytes.empty() || (target->isText && bytes.find('\0') == bytes.npos);
  if (isLiteral) {
    const std::string literal = target->isText ? textLiteral(CodePage::active().toUtf8(bytes), knowsUnicode) : binaryLiteral(bytes);
    isStarted = results.start(statementFor(literal));
  } else {
    session.wire()->take(results);
    RemoteCall call(*session.wire(), "sp_executesql");
    call.addText(statementFor(parameterName));
    call.addText(std::string(parameterName) + (target->isText ? " ntext" : " image"));
    call.addLargeValue(parameterName, target->isText ? RemoteCall::LargeType::text : RemoteCall::LargeType::image,
                       target->isText ? CodePage::active().toUtf8(bytes) : std::string(bytes));
    isStarted = results.start(call);
  }
  if (results.finish() && isStarted) return results.hiddenValue(1) == "0" ? Row::noMoreRows : Row::rowRead;

  // A failure can end the batch before its last statement. All later queries would then end after one row.
  if (target->rowCount > 1) session.run("set rowcount 0");
  return Row::rowFailed;
}

}  // namespace platform::sqlserver
