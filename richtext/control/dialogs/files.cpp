#include "richtext/control/dialogs/files.h"

#include <algorithm>
#include <cstddef>
#include <filesystem>
#include <optional>
#include <system_error>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/controls/dialogkeys.h"
#include "platform/files/file.h"
#include "platform/files/folder.h"
#include "platform/files/paths.h"
#include "richtext/control/dialogs/resources.h"

namespace richtext::control {
namespace {

using namespace platform;
namespace fs = std::filesystem;

struct FileRequest {
  FileDialogKind kind;
  FileChoice choice;
};

class FileNameDialog : public RecordDialog {
 public:
  FileNameDialog(Dialog dialog, FileRequest& request) : RecordDialog(dialog), kind_(request.kind), choice_(request.choice) {}

 private:
  enum ItemId { nameId = 201, fileListId, pathId, folderListId, nativeId, ansiId, oemId, rtfId, previewId = 1207, previewCheckId };
  static constexpr int formatIds[] = {nativeId, ansiId, oemId, rtfId};

  // The extensions of the formats are consecutive texts of the string table.
  enum ExtensionText { firstDocumentExtension = 53, firstPictureExtension = 57, lastPictureExtension = 62 };

  static constexpr std::size_t maxBaseNameLength = 8;

  void start() override;
  void command(int id, int code) override;

  std::string formatExtension() const;
  std::string selectedText(ItemId list) const { return getListText(item(list), int(item(list).sendMessage(LB_GETCURSEL))); }

  // Lists a folder, and shows the pattern of its files in the name field.
  void showFolder(const fs::path& folder, const std::string& pattern);

  void onOk();
  void acceptName(fs::path file);

  void loadPreview();
  static Param previewProc(Window preview, unsigned message, Param wParam, Param lParam);

  const FileDialogKind kind_;
  FileChoice& choice_;
  fs::path folder_;
  std::string pattern_;
  std::optional<Bitmap> picture_;
};

void FileNameDialog::start() {
  checkIndex(formatIds, choice_.format);
  item(previewId).setWindowProc(previewProc);

  std::error_code error;
  const fs::path given = fs::current_path(error) / toPath(choice_.folder);
  const fs::path folder = isExistingFolder(given) ? given : fs::current_path(error);
  if (kind_ != FileDialogKind::save || choice_.name.empty()) return showFolder(folder, "*" + formatExtension());

  fs::path name = toPath(choice_.name);
  if (!endsWithExtension(name)) name += formatExtension();
  showFolder(folder, "*" + fromPath(name.extension()));
  dialog.setDlgItemText(nameId, fromPath(name));
}

void FileNameDialog::command(int id, int code) {
  switch (id) {
    case IDOK:
      return onOk();
    case nameId:
      if (code == EN_CHANGE) item(IDOK).enableWindow(!dialog.getDlgItemText(nameId).empty());
      return;
    case fileListId:
    case folderListId:
      if (code == LBN_DBLCLK) return onOk();
      dialog.setDlgItemText(nameId, id == fileListId ? selectedText(fileListId) : selectedText(folderListId) + "/" + pattern_);
      return loadPreview();
    case previewCheckId:
      return loadPreview();
    case nativeId:
    case ansiId:
    case oemId:
    case rtfId:
      choice_.format = checkedIndex(formatIds);
      return showFolder(folder_, "*" + formatExtension());
  }
}

std::string FileNameDialog::formatExtension() const {
  const bool isPicture = kind_ == FileDialogKind::insertPicture;
  const int first = isPicture ? firstPictureExtension : firstDocumentExtension;
  const int last = isPicture ? int(lastPictureExtension) : firstPictureExtension - 1;
  return resourceText(unsigned(first + std::clamp(choice_.format, 0, last - first)));
}

void FileNameDialog::showFolder(const fs::path& folder, const std::string& pattern) {
  folder_ = (folder / "").lexically_normal();
  pattern_ = pattern;
  for (const int list : {fileListId, folderListId}) item(list).sendMessage(LB_RESETCONTENT);
  const FolderListing listing = readFolder(folder_, {pattern});
  for (const FolderEntry& entry : listing.entries)
    item(entry.isFolder ? folderListId : fileListId).sendMessage(LB_ADDSTRING, 0, param(fromPath(entry.name).c_str()));

  dialog.setDlgItemText(pathId, listing.title);
  dialog.setDlgItemText(nameId, pattern);
  item(nameId).sendMessage(EM_SETSEL, 0, -1);
}

void FileNameDialog::onOk() {
  const fs::path typed = (folder_ / toPath(dialog.getDlgItemText(nameId))).lexically_normal();
  if (isExistingFolder(typed)) return showFolder(typed, "*" + formatExtension());
  if (!isExistingFolder(typed.parent_path())) return focusAndSelectAll(item(nameId));
  if (hasWildcards(typed.filename().native())) return showFolder(typed.parent_path(), fromPath(typed.filename()));
  acceptName(typed);
}

// A long name is shortened only if there is no such file; otherwise the result would name another file than the user chose.
void FileNameDialog::acceptName(fs::path file) {
  const bool isComplete = endsWithExtension(file) || (kind_ != FileDialogKind::save && isExistingFile(file));
  if (!isComplete) file += formatExtension();
  const std::optional<std::string> name = nameOfPath(file);
  if (!name) return focusAndSelectAll(item(nameId));

  file = toPath(*name);
  std::optional<std::string> existing = findFile(*name);
  if (!existing) {
    const std::string base = fromPath(file.stem());
    file.replace_filename(toPath(base.substr(0, mbcs::charsToBytes(base, maxBaseNameLength)) + fromPath(file.extension())));
    existing = findFile(fromPath(file));
  }
  if (!existing && kind_ != FileDialogKind::save) return focusAndSelectAll(item(nameId));

  if (existing) file = toPath(*existing);
  choice_.folder = fromPath(file.parent_path() / "");
  choice_.name = fromPath(file.filename());
  dialog.endDialog(dialogAccepted);
}

void FileNameDialog::loadPreview() {
  picture_.reset();
  item(previewId).invalidateRect();
  if (!isChecked(previewCheckId)) return;

  const WaitCursor waiting;
  const std::optional<std::string> bytes = readFileAtPath(folder_ / toPath(dialog.getDlgItemText(nameId)));
  const std::vector<ImageFrame> frames = Bitmap::decode(bytes.value_or(""));
  if (!frames.empty()) picture_ = frames.front().bitmap;
}

Param FileNameDialog::previewProc(Window preview, unsigned message, Param wParam, Param lParam) {
  const auto owner = findControl<FileNameDialog>(preview.getParent());
  if (message != WM_PAINT || !owner) return getClassInfo("static")->proc(preview, message, wParam, lParam);

  Paint painting = preview.beginPaint();
  const Rect area = preview.getClientRect();
  painting.dc.fillRect(area, getSysColor(COLOR_BTNFACE));
  painting.dc.frameRect(area, fieldFrameColor);
  if (const std::optional<Bitmap>& picture = owner->picture_)
    painting.dc.bitBlt(area.inflateRect(-1, -1), *picture, {0, 0, picture->size().cx, picture->size().cy});
  return 0;
}

}  // namespace

bool fileDialogBox(Window owner, FileDialogKind kind, FileChoice& choice) {
  FileRequest request{kind, choice};
  if (!runDialog(int(kind), owner, recordDialogProc<FileNameDialog, FileRequest>, &request)) return false;
  choice = request.choice;
  return true;
}

}  // namespace richtext::control
