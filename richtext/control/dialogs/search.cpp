#include "richtext/control/dialogs/search.h"

namespace richtext::control {
namespace {

using namespace platform;

class SearchDialog : public RecordDialog {
 public:
  static constexpr int searchTemplateId = 700;
  static constexpr int replaceTemplateId = 800;
  SearchDialog(Dialog dialog, SearchRecord& record) : RecordDialog(dialog), record_(record) {}

 private:
  enum ItemId { textId = 701, wholeWordId, ignoreCaseId, fromCaretId, forwardId, backwardId, replacementId = 801, replaceAllId };

  struct OptionButton {
    ItemId id;
    SearchOption flag;
  };

  static constexpr OptionButton optionButtons[] = {
      {wholeWordId, wholeWord}, {ignoreCaseId, ignoreCase}, {fromCaretId, fromCaret}, {backwardId, backward}};

  void start() override {
    dialog.setDlgItemText(textId, record_.text);
    dialog.setDlgItemText(replacementId, record_.replacement);
    for (const OptionButton& button : optionButtons) dialog.checkDlgButton(button.id, (record_.options & button.flag) != 0);
    dialog.checkDlgButton(forwardId, !(record_.options & backward));
    enableButtons();
  }

  void command(int id, int code) override {
    if (id == textId && code == EN_CHANGE) enableButtons();
    if (id != IDOK && id != replaceAllId) return;

    readRecord();
    if (id == IDOK) record_.options |= newSearch;
    dialog.endDialog(Param(id == IDOK ? SearchChoice::once : SearchChoice::replaceAll));
  }

  void enableButtons() const {
    for (const int id : {IDOK, int(replaceAllId)}) item(id).enableWindow(!dialog.getDlgItemText(textId).empty());
  }

  void readRecord() const {
    record_.text = dialog.getDlgItemText(textId);
    if (item(replacementId)) record_.replacement = dialog.getDlgItemText(replacementId);
    for (const OptionButton& button : optionButtons) {
      record_.options = isChecked(button.id) ? record_.options | button.flag : record_.options & ~button.flag;
    }
  }

  SearchRecord& record_;
};

bool findsMatch(Window engine, const std::string& pattern, int options) {
  return send(engine, msg::find, options, pattern.c_str()) == SearchResult::found;
}

class ReplaceConfirmDialog : public RecordDialog {
 public:
  static constexpr int templateId = 900;
  ReplaceConfirmDialog(Dialog dialog, const SearchRecord& record) : RecordDialog(dialog), record_(record) {}

 private:
  enum ItemId { replaceAllId = 901, skipId };

  void start() override { item(IDOK).setFocus(); }

  void command(int id, int /*code*/) override {
    const auto& [text, replacement, options, engine] = record_;
    bool hasMatch = false;
    if (id == IDOK) hasMatch = replaceMatch(engine, replacement, options) && findsMatch(engine, text, options | fromCaret | newSearch);
    if (id == skipId) hasMatch = findsMatch(engine, text, options & ~newSearch);
    if (id == replaceAllId) replaceAllMatches(engine, text, replacement, options);
    if (!hasMatch) dialog.endDialog(0);
  }

  const SearchRecord& record_;
};

// Moves the caret back over a text that was just inserted. The line and column where it began may have changed with the line breaks.
void goBackOver(Window engine, const std::string& inserted) {
  const LinePosition* const caret = send(engine, msg::caret);
  if (!caret) return;

  int line = caret->line;
  int column = caret->column - int(inserted.size());
  while (column < 0 && line > 0) column += send(engine, msg::lineLength, --line);
  send(engine, msg::goTo, column, line);
}

}  // namespace

SearchChoice searchDialogBox(Window owner, SearchRecord& record) {
  return SearchChoice(runDialog(SearchDialog::searchTemplateId, owner, recordDialogProc<SearchDialog, SearchRecord>, &record));
}

SearchChoice searchReplaceDialogBox(Window owner, SearchRecord& record) {
  return SearchChoice(runDialog(SearchDialog::replaceTemplateId, owner, recordDialogProc<SearchDialog, SearchRecord>, &record));
}

void replaceConfirmDialogBox(Window owner, SearchRecord& record) {
  runDialog(ReplaceConfirmDialog::templateId, owner, recordDialogProc<ReplaceConfirmDialog, SearchRecord>, &record);
  record.options |= newSearch;
}

bool replaceMatch(Window engine, const std::string& replacement, int options) {
  const LinePosition* const anchor = send(engine, msg::anchor);
  if (!anchor) return false;

  const LinePosition matchEnd = *anchor;
  if (send(engine, msg::readOnly.isOn)) return false;

  // The engine would keep a match in a protected line or in a heading, and insert the new text before it.
  if (!send(engine, msg::canDelete)) return options & backward || send(engine, msg::goTo, matchEnd.column, matchEnd.line);
  if (!send(engine, msg::insertTypedText, replacement.c_str())) return false;

  if (options & backward) goBackOver(engine, replacement);
  return true;
}

void replaceAllMatches(Window engine, const std::string& pattern, const std::string& replacement, int options) {
  engine.sendMessage(WM_SETREDRAW, 0);
  send(engine, msg::editsAsOneStep, true);

  // A text has no more matches than characters. The limit ends the run if a pattern of wildcards matches an empty text again and again.
  for (Param remaining = engine.sendMessage(WM_GETTEXTLENGTH); remaining > 0; remaining--) {
    if (!replaceMatch(engine, replacement, options) || !findsMatch(engine, pattern, options | fromCaret | newSearch)) break;
  }
  send(engine, msg::editsAsOneStep, false);
  engine.sendMessage(WM_SETREDRAW, 1);
  engine.invalidateRect();
}

}  // namespace richtext::control
