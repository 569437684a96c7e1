#include "platform/controls/filedialog.h"

#include <algorithm>
#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/controls/dialogdefinition.h"
#include "platform/controls/dialogkeys.h"
#include "platform/controls/dialogobject.h"
#include "platform/controls/messagebox.h"
#include "platform/files/folder.h"
#include "platform/files/paths.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view fileDialogTemplate = R"(dialog
  edit 1088 "Folder:" readonly w=60
  list 1120 h=12
  edit 1152 "File &name:"
  combo 1136 "File &type:"
  row
    button 1 default
    button 2 "Cancel"
    button 1038 "&Help")";

struct FileType {
  std::string name{};
  std::vector<std::string> patterns{};
};

std::vector<std::string> splitFields(std::string_view text, char separator) {
  std::vector<std::string> fields;
  while (!text.empty()) {
    const std::size_t length = std::min(text.find(separator), text.size());
    fields.emplace_back(text.substr(0, length));
    text.remove_prefix(std::min(length + 1, text.size()));
  }
  return fields;
}

// Returns at least one type.
std::vector<FileType> parseFileTypes(std::string_view filter) {
  const std::vector<std::string> fields = splitFields(filter, filter.empty() ? '\0' : filter.back());
  std::vector<FileType> types;
  for (std::size_t i = 0; i + 1 < fields.size(); i += 2) types.push_back({fields[i], splitFields(fields[i + 1], ';')});
  if (types.empty()) types.push_back({"All files", {"*.*"}});
  return types;
}

// Returns "txt" for "*.txt" and for "txt", and an empty string for "*.*".
std::string extensionOfPattern(const std::string& pattern) {
  const std::size_t period = pattern.rfind('.');
  const std::string extension = period == std::string::npos ? pattern : pattern.substr(period + 1);
  return hasWildcards(extension) ? "" : extension;
}

class FileDialog : DialogObject {
 public:
  explicit FileDialog(OpenFileName& request) : request_(request), types_(parseFileTypes(request.filter)) {}

  // `action` is the text of the default button, and the caption unless the request has a title.
  bool choose(Window owner, const std::string& action);

 private:
  void start() override;
  void command(int id, int code) override;
  bool filterMessage(unsigned message, Param wParam, Param lParam) override;

  void showFolder(const fs::path& folder);
  void onTypeChosen();
  void onEntrySelected();
  void onOk(bool isFromList);
  void acceptFile(const fs::path& file);
  std::optional<FolderEntry> selectedEntry() const;
  bool hasExtension(const fs::path& file) const;
  std::string defaultExtension() const;
  void refuse(const std::string& reason) const;

  OpenFileName& request_;
  const std::vector<FileType> types_;
  std::size_t typeIndex_ = 0;

  // These are the patterns of the type, unless the user has typed some.
  std::vector<std::string> patterns_;

  fs::path folder_;
  std::vector<FolderEntry> entries_;
};

bool FileDialog::choose(Window owner, const std::string& action) {
  DialogDefinition definition = DialogTemplate(fileDialogTemplate).definition();
  definition.caption = request_.title.empty() ? action : request_.title;

  std::vector<DialogItem>& buttons = definition.items.back().children;
  buttons.front().text = action;
  if (!request_.help) buttons.pop_back();

  if (request_.extra) {
    const std::vector<DialogItem>& extraItems = request_.extra->definition().items;
    definition.items.insert(definition.items.end() - 1, extraItems.begin(), extraItems.end());
  }
  return run(definition, owner);
}

void FileDialog::start() {
  const Window typeCombo = dialog.getDlgItem(fileTypeComboId);
  for (const FileType& type : types_) typeCombo.sendMessage(CB_ADDSTRING, 0, param(type.name.c_str()));
  typeIndex_ = std::size_t(std::clamp(request_.filterIndex, 1, int(types_.size())) - 1);
  typeCombo.sendMessage(CB_SETCURSEL, Param(typeIndex_));
  patterns_ = types_[typeIndex_].patterns;

  std::error_code error;
  fs::path folder = fs::current_path(error);
  const fs::path proposal = toPath(request_.file);
  for (const fs::path& step : {toPath(request_.initialDir), proposal.parent_path()}) {
    if (isExistingFolder(folder / step)) folder /= step;
  }
  showFolder(folder);
  dialog.setDlgItemText(fileNameEditId, fromPath(proposal.filename()));
  focusAndSelectAll(dialog.getDlgItem(fileNameEditId));

  dialog.setWindowLong(GWL_USERDATA, request_.custData);
  if (request_.hook) request_.hook(dialog, WM_INITDIALOG, 0, request_.custData);
}

bool FileDialog::filterMessage(unsigned message, Param wParam, Param lParam) {
  constexpr int ownIds[] = {IDOK, IDCANCEL, fileFolderId, fileListId, fileTypeComboId, fileNameEditId};
  const bool isForHook = message == WM_DESTROY || (message == WM_COMMAND && std::ranges::count(ownIds, loWord(wParam)) == 0);
  if (isForHook && request_.hook) request_.hook(dialog, message, wParam, lParam);
  return false;
}

void FileDialog::command(int id, int code) {
  if (id == IDOK) onOk(/*isFromList=*/getFocus() == dialog.getDlgItem(fileListId));
  if (id == fileListId && code == LBN_DBLCLK) onOk(/*isFromList=*/true);
  if (id == fileListId && code == LBN_SELCHANGE) onEntrySelected();
  if (id == fileTypeComboId && code == CBN_SELCHANGE) onTypeChosen();
}

void FileDialog::showFolder(const fs::path& folder) {
  std::error_code error;
  const fs::path canonical = fs::canonical(folder, error);
  folder_ = error ? folder : canonical;
  FolderListing listing = readFolder(folder_, patterns_);
  entries_ = std::move(listing.entries);

  dialog.setDlgItemText(fileFolderId, listing.title);
  const Window list = dialog.getDlgItem(fileListId);
  list.sendMessage(LB_RESETCONTENT);
  for (const FolderEntry& entry : entries_) {
    const std::string text = fromPath(entry.name) + (entry.isFolder ? "/" : "");
    list.sendMessage(LB_ADDSTRING, 0, param(text.c_str()));
  }
}

// A name that has an extension of the previous type, and none of the new one, gets the latter's.
void FileDialog::onTypeChosen() {
  fs::path name = toPath(dialog.getDlgItemText(fileNameEditId));
  const bool followsType = !request_.mustExist && name.has_extension() && matchesAnyPattern(name, types_[typeIndex_].patterns);

  typeIndex_ = std::size_t(std::max<Param>(dialog.getDlgItem(fileTypeComboId).sendMessage(CB_GETCURSEL), 0));
  patterns_ = types_[typeIndex_].patterns;
  showFolder(folder_);

  const std::string extension = defaultExtension();
  if (followsType && !extension.empty() && !matchesAnyPattern(name, patterns_))
    dialog.setDlgItemText(fileNameEditId, fromPath(name.replace_extension(extension)));
}

void FileDialog::onEntrySelected() {
  const std::optional<FolderEntry> entry = selectedEntry();
  if (entry && !entry->isFolder) dialog.setDlgItemText(fileNameEditId, fromPath(entry->name));
}

void FileDialog::onOk(bool isFromList) {
  const std::string name = dialog.getDlgItemText(fileNameEditId);
  const std::optional<FolderEntry> entry = selectedEntry();
  if (entry && (isFromList || name.empty())) return entry->isFolder ? showFolder(folder_ / entry->name) : acceptFile(folder_ / entry->name);
  if (name.empty()) return messageBeep();

  fs::path path = folder_ / toPath(name);
  if (isExistingFolder(path)) {
    dialog.setDlgItemText(fileNameEditId, "");
    return showFolder(path);
  }
  if (!isExistingFolder(path.parent_path())) return refuse("There is no folder " + fromPath(path.parent_path()) + ".");
  if (hasWildcards(path.filename().native())) {
    patterns_ = splitFields(fromPath(path.filename()), ';');
    return showFolder(path.parent_path());
  }

  const bool isComplete = hasExtension(path) || (request_.mustExist && isExistingFile(path));
  const std::string extension = isComplete ? "" : defaultExtension();
  if (!extension.empty()) path += "." + extension;
  acceptFile(path);
}

void FileDialog::acceptFile(const fs::path& file) {
  const std::string name = fromPath(file);
  const std::optional<std::string> usableName = nameOfPath(file);
  if (!usableName) return refuse("The name " + name + " has characters that this program cannot use.");
  if (request_.mustExist && !isExistingFile(file)) return refuse("There is no file " + name + ".");

  if (request_.askOverwrite && isExistingFile(file)) {
    const std::string question = name + " already exists. Do you want to replace it?";
    if (messageBox(dialog, question, dialog.getWindowText(), MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) != IDYES) return;
  }
  if (!dialog.isWindow()) return;

  request_.file = *usableName;
  request_.filterIndex = int(typeIndex_) + 1;
  accept();
}

std::optional<FolderEntry> FileDialog::selectedEntry() const {
  const Param index = dialog.getDlgItem(fileListId).sendMessage(LB_GETCURSEL);
  if (index < 0 || index >= std::ssize(entries_)) return std::nullopt;
  return entries_[std::size_t(index)];
}

// The extensions of the types may have digits.
bool FileDialog::hasExtension(const fs::path& file) const {
  const auto hasExtensionOf = [&](const std::string& pattern) {
    return !extensionOfPattern(pattern).empty() && matchesAnyPattern(file.filename(), {pattern});
  };
  return endsWithExtension(file) ||
         std::ranges::any_of(types_, [&](const FileType& type) { return std::ranges::any_of(type.patterns, hasExtensionOf); });
}

std::string FileDialog::defaultExtension() const {
  if (request_.defExt.empty()) return "";

  const std::vector<std::string>& patterns = types_[typeIndex_].patterns;
  const std::string extension = patterns.empty() ? "" : extensionOfPattern(patterns.front());
  return extension.empty() ? extensionOfPattern(request_.defExt) : extension;
}

void FileDialog::refuse(const std::string& reason) const {
  messageBox(dialog, reason, dialog.getWindowText(), MB_ICONEXCLAMATION);
  focusAndSelectAll(dialog.getDlgItem(fileNameEditId));
}

}  // namespace

bool getOpenFileName(Window owner, OpenFileName& request) { return FileDialog(request).choose(owner, "Open"); }

bool getSaveFileName(Window owner, OpenFileName& request) { return FileDialog(request).choose(owner, "Save"); }

}  // namespace platform
