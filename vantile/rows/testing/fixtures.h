#pragma once
// Helpers for tests and benchmarks that work on a Vantile without a window.

#include <functional>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "vantile/expr/attributes.h"
#include "vantile/expr/parser.h"
#include "vantile/record/instance.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/compiler.h"

namespace vn {

// Compiles a definition and loads the rows of its data statement. Throws std::invalid_argument if it does not compile.
inline std::unique_ptr<VnInstance> makeVantile(std::string_view definition) {
  CompileResult compiled = compileSyntax(definition);
  if (!compiled.vantile) throw std::invalid_argument(compiled.error);
  loadDataStatement(*compiled.vantile);
  return std::move(compiled.vantile);
}

// Returns the value of an expression in a row as text, or "error" and the number of the message if it does not compile.
inline std::string evaluate(VnInstance& vantile, std::string_view text, long row = 0) {
  const ParseResult parsed = parseExpression(text, *makeNameResolver(vantile));
  if (!parsed.expression()) return "error " + std::to_string(int(parsed.error()));
  Evaluation evaluation(vantile, viewOf(vantile), row);
  return evaluateToText(*parsed.expression(), evaluation);
}

// Concatenates the texts in the first column. If each is one letter, the result shows the order of the rows.
inline std::string joinFirstColumn(VnInstance& vantile) {
  std::string joined;
  for (long row = 0; row < viewOf(vantile).rowCount(); row++) joined += viewOf(vantile).cells(row)[1].text();
  return joined;
}

using NotificationArgs = std::span<const NotificationArg>;

// An owner that passes every notification to a function, which returns the reply.
struct FunctionOwner : Owner {
  std::function<int(int code, NotificationArgs arguments)> handler;

  int onNotification(VnInstance&, int code, NotificationArgs arguments) override { return handler(code, arguments); }
};

// Stands in for a window and logs the changes of its rows, for example "replaced changed 1,2 removed 0 ".
struct LoggingRowsListener : RowsListener {
  std::string log;
  long visibleRowCount = 0;

  std::string takeLog() { return std::exchange(log, {}); }

  void rowsReplaced() override { log += "replaced "; }
  void rowsAppended() override { log += "appended "; }
  void rowsMoved(const RowMapping&) override { log += "moved "; }
  void rowInserted(long row) override { log += "inserted " + std::to_string(row) + " "; }
  void rowRemoved(long row) override { log += "removed " + std::to_string(row) + " "; }
  void cellChanged(long row, int column) override { log += "changed " + std::to_string(row) + "," + std::to_string(column) + " "; }
  void changesAccepted() override { log += "accepted "; }
  bool acceptText() override { return true; }
  long rowsThatFit() const override { return visibleRowCount; }
};

}  // namespace vn
