#include "vantile/dialogs/files.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <string_view>
#include <vector>

#include "include/kqvne80.h"
#include "platform/controls/filedialog.h"
#include "platform/window/messages.h"
#include "vantile/dialogs/help.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/transfer/saveas.h"
#include "vantile/window/entervantile.h"

namespace vn {

using namespace platform;

namespace {

// The entries of the save dialog.
struct SaveEntries {
  // Each entry has its name and its file pattern, with a bar after both.
  std::string filter{};

  // Like SaveChoice::type.
  std::vector<int> types{};

  void add(std::string_view name, std::string_view pattern, int type) {
    filter.append(name).append("|").append(pattern).append("|");
    types.push_back(type);
  }
};

SaveEntries listSaveEntries() {
  SaveEntries entries;
  for (const SaveFormat& format : saveFormats()) {
    if (format.name.empty()) continue;
    entries.add(format.name, format.pattern, format.type);
    if (format.offersHeadings) entries.add(std::string(format.name) + " with headers", format.pattern, -format.type);
  }
  return entries;
}

// Returns the number of the entry, from 1. A format that has no entry with headings is shown without them.
int saveEntryOf(const std::vector<int>& types, int type) {
  const auto entryOf = [&](long wanted) { return std::ranges::find(types, wanted); };
  auto entry = entryOf(type);
  if (entry == types.end()) entry = entryOf(std::labs(type));
  if (entry == types.end()) entry = entryOf(-VNSAVE_TEXT);
  return int(entry - types.begin()) + 1;
}

struct FileHelp {
  Window vantileWindow;
  HelpTopic topic;
};

Param fileHelpHook(Dialog dialog, unsigned message, Param wParam, Param) {
  if (message != WM_COMMAND || loWord(wParam) != fileHelpButtonId) return 0;

  const FileHelp& help = dialog.parameter<FileHelp>();
  if (const VnInstance* const vantile = instanceOf(help.vantileWindow)) showHelp(*vantile, dialog, help.topic, "external data sources");
  return 0;
}

bool runFileDialog(VnInstance& vantile, bool (*fileDialog)(Window, OpenFileName&), OpenFileName& request, HelpTopic topic) {
  const FileHelp help{windowOf(vantile), topic};
  request.help = hasHelpFile(vantile);
  request.hook = fileHelpHook;
  request.custData = param(&help);
  return callForeign(vantile, [&] { return fileDialog(help.vantileWindow, request); });
}

}  // namespace

std::optional<std::string> askForFileToImport(VnInstance& vantile) {
  OpenFileName request{
      .filter = message(Message::importFileTypes), .title = message(Message::selectImportFile), .defExt = "*.txt", .mustExist = true};
  if (!runFileDialog(vantile, getOpenFileName, request, &HelpSettings::importTopic)) return std::nullopt;
  return request.file;
}

std::optional<SaveChoice> askForFileToSave(VnInstance& vantile, int type) {
  const SaveEntries entries = listSaveEntries();
  OpenFileName request{.filter = entries.filter, .filterIndex = saveEntryOf(entries.types, type), .defExt = "*.*", .askOverwrite = true};
  if (!runFileDialog(vantile, getSaveFileName, request, &HelpSettings::saveAsTopic)) return std::nullopt;
  return SaveChoice{request.file, entries.types[std::size_t(request.filterIndex - 1)]};
}

}  // namespace vn
