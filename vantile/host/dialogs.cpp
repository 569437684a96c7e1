// The exported functions that show the expression dialog and the criteria dialog.
#include <optional>
#include <string>

#include "hostapi/database/kqselect.h"
#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "vantile/dialogs/criteria.h"
#include "vantile/dialogs/expression.h"
#include "vantile/rows/database/connection.h"
#include "vantile/window/entervantile.h"

namespace vn {

namespace {

int runExpressionDialog(VnWindow window, VnWindow owner, char** text, ExpressionRules rules) {
  if (!text || !instanceOf(Window(window))) return VNE_BADARGUMENT;

  std::optional<std::string> result;
  enterVantile(Window(window), [&](VnInstance& vantile) {
    result = editExpression(vantile, Window(owner), std::string(platform::textOrEmpty(*text)), rules);
  });
  if (!result) return VNE_CANCELLED;

  *text = result->empty() ? nullptr : strdup(result->c_str());
  return VN_OK;
}

std::optional<std::string> runCriteriaDialog(VnInstance& vantile, const char* statement, const char* const* names, const char* criteria) {
  if (!vantile.table) return std::nullopt;

  // A connection only decides how the names of a structured SELECT are quoted.
  const Transaction unconnected({});
  const Transaction* const database = connectionOf(vantile).ownerTransaction;
  const auto sql = vm::selectToSql(statement ? statement : vantile.table->retrieve, database ? *database : unconnected);
  if (!sql) return std::nullopt;

  CriteriaRequest request{.sql = *sql, .argumentNames = toArgumentNames(names)};
  if (names && criteria) request.criteria = criteria;
  const std::optional<std::string> restricted = askForCriteria(vantile, request);
  return restricted && names ? rememberedCriteria(vantile) : restricted;
}

}  // namespace

}  // namespace vn

int vnExprDialog(VnWindow window, VnWindow owner, VnParam, char** text, int mayBeEmpty) {
  return vn::runExpressionDialog(window, owner, text, {.mayBeEmpty = mayBeEmpty != 0});
}

int vnValidationExprDialog(VnWindow window, VnWindow owner, VnParam, char** text, int mayBeEmpty) {
  return vn::runExpressionDialog(window, owner, text, {.mayBeEmpty = mayBeEmpty != 0, .isCondition = true});
}

char* vnQryDialog(VnWindow window, const char* statement, const char* const* names, const char* criteria, VnParam) {
  std::optional<std::string> result;
  vn::enterVantile(vn::Window(window),
                   [&](vn::VnInstance& vantile) { result = vn::runCriteriaDialog(vantile, statement, names, criteria); });
  return result ? strdup(result->c_str()) : nullptr;
}
