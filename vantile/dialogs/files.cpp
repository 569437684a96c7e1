#include "vantile/dialogs/files.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "include/kqvne80.h"
#include "platform/controls/filedialog.h"
#include "platform/window/messages.h"
#include "vantile/dialogs/help.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/window/entervantile.h"

namespace vn {

using namespace platform;

namespace {

// The type of each entry of the save dialog. The names of the entries are in the four messages from Message::saveFileTypes on.
// clang-format off
constexpr int saveEntryTypes[] = {
    VNSAVE_CSV, -VNSAVE_CSV, VNSAVE_DBASE2, VNSAVE_DBASE3, VNSAVE_DIF,
    VNSAVE_EXCEL, -VNSAVE_EXCEL, VNSAVE_EXCEL5, -VNSAVE_EXCEL5, VNSAVE_HTMLTABLE, VNSAVE_REPORT, VNSAVE_SQL,
    VNSAVE_SYLK, -VNSAVE_SYLK, VNSAVE_TEXT, -VNSAVE_TEXT,
    VNSAVE_WKS, -VNSAVE_WKS, VNSAVE_WK1, -VNSAVE_WK1, VNSAVE_METAFILE};
// clang-format on
constexpr int saveFileTypeMessageCount = 4;

// Returns the number of the entry, from 1. A format that has no entry with headings is shown without them.
int saveEntryOf(int type) {
  const auto entryOf = [](long wanted) { return std::ranges::find(saveEntryTypes, wanted); };
  const int* entry = entryOf(type);
  if (entry == std::end(saveEntryTypes)) entry = entryOf(std::labs(type));
  if (entry == std::end(saveEntryTypes)) entry = entryOf(-VNSAVE_TEXT);
  return int(entry - saveEntryTypes) + 1;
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
  OpenFileName request{.filterIndex = saveEntryOf(type), .defExt = "*.*", .askOverwrite = true};
  for (int part = 0; part < saveFileTypeMessageCount; part++) request.filter += message(Message(int(Message::saveFileTypes) + part));

  if (!runFileDialog(vantile, getSaveFileName, request, &HelpSettings::saveAsTopic)) return std::nullopt;
  return SaveChoice{request.file, saveEntryTypes[request.filterIndex - 1]};
}

}  // namespace vn
