// The exported functions that show the expression dialog.
#include <cstring>
#include <optional>
#include <string>

#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "vantile/dialogs/expression.h"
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

}  // namespace

}  // namespace vn

int vnExprDialog(VnWindow window, VnWindow owner, VnParam, char** text, int mayBeEmpty) {
  return vn::runExpressionDialog(window, owner, text, {.mayBeEmpty = mayBeEmpty != 0});
}

int vnValidationExprDialog(VnWindow window, VnWindow owner, VnParam, char** text, int mayBeEmpty) {
  return vn::runExpressionDialog(window, owner, text, {.mayBeEmpty = mayBeEmpty != 0, .isCondition = true});
}
