// Connects the questions of the rows module to the dialogs that ask them.
#include "vantile/rows/prompts.h"

#include <optional>
#include <string>
#include <vector>

#include "vantile/dialogs/arguments.h"
#include "vantile/dialogs/criteria.h"
#include "vantile/dialogs/expression.h"
#include "vantile/dialogs/files.h"
#include "vantile/dialogs/printdialog.h"
#include "vantile/dialogs/sort.h"

namespace vn {

namespace {

class DialogPrompts : public Prompts {
 public:
  DialogPrompts() { installPrompts(*this); }

  std::optional<RetrieveArguments> arguments(VnInstance& vantile, const std::vector<VnRetrieveArgument>& declared) override {
    return askForArguments(vantile, declared);
  }
  std::optional<std::string> criteria(VnInstance& vantile, const std::string& sql) override {
    return askForCriteria(vantile, {.sql = sql});
  }
  std::optional<std::string> filter(VnInstance& vantile) override { return editFilter(vantile); }
  std::optional<std::string> sort(VnInstance& vantile) override { return editSortOrder(vantile); }
  std::optional<std::string> fileToImport(VnInstance& vantile) override { return askForFileToImport(vantile); }
  std::optional<SaveChoice> fileToSave(VnInstance& vantile, int type) override { return askForFileToSave(vantile, type); }
  bool printSettings(VnInstance& vantile) override { return askForPrintSettings(vantile); }
};

DialogPrompts dialogPrompts;

}  // namespace

}  // namespace vn
