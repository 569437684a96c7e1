#include "vantile/host/graph/pages/formatlibrary.h"

#include <cstdlib>

#include "include/kqvne80.h"
#include "platform/window/window.h"

namespace vn::graph {

namespace {

// The library's numbers for the types of values, indexed by BgrDataType.
constexpr int formatClasses[] = {80, 80, 81, 84, 82, 83};

constexpr const char* formatClientName = "Graph";

// The two unnamed arguments are unused. The text that the dialog returns comes from malloc.
using LoadFormatsEntry = void (*)(VnWindow page, void* context, VnParam, VnParam, const char* client, VnWindow combo, int formatClass);
using FormatDialogEntry = char* (*)(VnWindow owner, void* context, VnParam, VnParam, const char* client, const char* format,
                                    int formatClass);

}  // namespace

void FormatLibrary::addFormats(Window page, Window combo, int dataType) const {
  const auto entry = library_ ? reinterpret_cast<LoadFormatsEntry>(library_->getProcAddress("shFormatLoad")) : nullptr;
  if (entry) entry(page.id(), context_, 0, 0, formatClientName, combo.id(), formatClasses[dataType]);
}

std::optional<std::string> FormatLibrary::editFormat(Window owner, const std::string& format, int dataType) const {
  const auto entry = library_ ? reinterpret_cast<FormatDialogEntry>(library_->getProcAddress("shFormatDlg")) : nullptr;
  char* const edited = entry ? entry(owner.id(), context_, 0, 0, formatClientName, format.c_str(), formatClasses[dataType]) : nullptr;
  if (!edited) return std::nullopt;

  std::string result = edited;
  std::free(edited);
  return result;
}

}  // namespace vn::graph
