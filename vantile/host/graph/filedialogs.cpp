#include "vantile/host/graph/filedialogs.h"

#include "platform/controls/controls.h"
#include "platform/controls/filedialog.h"
#include "platform/files/library.h"
#include "platform/window/messages.h"
#include "vantile/record/messages.h"

namespace vn::graph {

namespace {

constexpr Message saveGraphTitle{1500};
constexpr Message saveGraphFileTypes{1501};
constexpr Message importGraphFileTypes{4550};
constexpr Message importGraphTitle{4551};

constexpr int saveGraphDialogId = 2000;
constexpr int headingsCheckBoxId = 2002;

platform::Param headingsHook(platform::Dialog dialog, unsigned message, platform::Param wParam, platform::Param) {
  using namespace platform;
  vm::Headings& headings = dialog.parameter<vm::Headings>();
  if (message == WM_INITDIALOG) dialog.checkDlgButton(headingsCheckBoxId, headings == vm::Headings::with ? BST_CHECKED : BST_UNCHECKED);
  if (message == WM_COMMAND && loWord(wParam) == headingsCheckBoxId)
    headings = dialog.isDlgButtonChecked(headingsCheckBoxId) ? vm::Headings::with : vm::Headings::without;
  return 0;
}

}  // namespace

std::optional<std::string> askForImportFile(platform::Window owner) {
  platform::OpenFileName request{
      .filter = message(importGraphFileTypes), .title = message(importGraphTitle), .defExt = "*.txt", .mustExist = true};
  if (!platform::getOpenFileName(owner, request)) return std::nullopt;
  return request.file;
}

std::optional<SaveTarget> askForSaveTarget(platform::Window owner, vm::Headings headings) {
  // The entries of the list are in the order of SaveType.
  platform::OpenFileName request{.filter = message(saveGraphFileTypes),
                                 .filterIndex = int(vm::SaveType::text),
                                 .title = message(saveGraphTitle),
                                 .defExt = "*.txt",
                                 .askOverwrite = true,
                                 .extra = platform::DialogTemplate(*platform::Library::loadLibrary("kqvne80"), saveGraphDialogId),
                                 .hook = headingsHook,
                                 .custData = platform::param(&headings)};
  if (!platform::getSaveFileName(owner, request)) return std::nullopt;
  return SaveTarget{request.file, vm::SaveType(request.filterIndex), headings};
}

}  // namespace vn::graph
