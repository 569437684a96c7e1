#pragma once
// The questions that the engine asks the user when the application has left something out, such as the arguments of a retrieve or the
// name of a file. The dialogs are in a higher module, which installs itself here.
//
//   Prompts* const prompts = promptsFor(vantile);
//   const std::optional<std::string> filter = prompts ? prompts->filter(vantile) : std::nullopt;

#include <optional>
#include <string>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/rows/retrievearguments.h"

namespace vn {

struct SaveChoice {
  std::string file{};

  // A VnSaveType, which is negative if the user wants column headings.
  int type = 0;
};

// Each function shows a modal dialog and returns nullopt if the user cancels it. Only printSettings changes the Vantile. They count as
// foreign code, and throw VantileGone themselves if the Vantile is destroyed while the dialog is open.
class Prompts {
 public:
  virtual ~Prompts() = default;

  // Asks for a value for each declared retrieval argument. A nested report has no window, so the outermost Vantile asks for it.
  virtual std::optional<RetrieveArguments> arguments(VnInstance& vantile, const std::vector<VnRetrieveArgument>& declared) = 0;

  // Returns the SQL statement with the criteria that the user has entered for the columns with "criteria.dialog".
  virtual std::optional<std::string> criteria(VnInstance& vantile, const std::string& sql) = 0;

  // These start from the present filter or sort order, and return a text for setFilter or setSort.
  virtual std::optional<std::string> filter(VnInstance& vantile) = 0;
  virtual std::optional<std::string> sort(VnInstance& vantile) = 0;

  // Returns the full name of an existing file.
  virtual std::optional<std::string> fileToImport(VnInstance& vantile) = 0;

  // `type` is the type to propose, like SaveChoice::type. For 0, and any other type that is not offered, that is text with headings.
  virtual std::optional<SaveChoice> fileToSave(VnInstance& vantile, int type) = 0;

  // Shows the Print dialog and stores its choices in the print settings. Returns false if the user cancels.
  virtual bool printSettings(VnInstance& vantile) = 0;
};

// The object must live as long as the library is loaded.
void installPrompts(Prompts& prompts);

// Returns null if the Vantile may not show message boxes.
Prompts* promptsFor(const VnInstance& vantile);

}  // namespace vn
