#include "richtext/control/dialogs/find.h"

#include "richtext/control/dialogs/resources.h"

namespace richtext::control {
namespace {

using namespace platform;

class FindDialog : public RecordDialog {
 public:
  static constexpr int templateId = 2000;
  FindDialog(Dialog dialog, FindSettings& settings) : RecordDialog(dialog), settings_(settings) {}

 protected:
  enum ItemId { textId = 2001, directionId, matchCaseId, replacementId = 2005, wholeWordsId };

  void readSettings() const {
    settings_ = {.text = dialog.getDlgItemText(textId),
                 .direction = FindDirection(item(directionId).sendMessage(CB_GETCURSEL)),
                 .matchesCase = isChecked(matchCaseId),
                 .wholeWords = isChecked(wholeWordsId)};
  }

 private:
  // The names of the directions, in the order of FindDirection.
  static constexpr unsigned directionTextIds[] = {71, 72, 73};

  void start() override {
    dialog.setDlgItemText(textId, settings_.text.value_or(""));
    dialog.checkDlgButton(matchCaseId, settings_.matchesCase);
    dialog.checkDlgButton(wholeWordsId, settings_.wholeWords);
    for (const unsigned id : directionTextIds) item(directionId).sendMessage(CB_ADDSTRING, 0, param(resourceText(id).c_str()));
    item(directionId).sendMessage(CB_SETCURSEL, Param(FindDirection::all));
  }

  void command(int id, int /*code*/) override {
    if (id != IDOK) return;
    readSettings();
    dialog.endDialog(dialogAccepted);
  }

  FindSettings& settings_;
};

class ReplaceDialog : public FindDialog {
 public:
  static constexpr int templateId = 2100;
  ReplaceDialog(Dialog dialog, ReplaceDialogRecord& record) : FindDialog(dialog, record.settings), record_(record) {}

 private:
  void command(int id, int /*code*/) override {
    if (id < int(ReplaceAction::findNext) || id > int(ReplaceAction::replaceAll)) return;
    readSettings();
    record_.perform(ReplaceAction(id), dialog.getDlgItemText(replacementId));
  }

  ReplaceDialogRecord& record_;
};

}  // namespace

bool findDialogBox(Window owner, FindSettings& settings) { return runDialog(FindDialog::templateId, owner, findDialogProc, &settings); }

Param findDialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return recordDialogProc<FindDialog, FindSettings>(dialog, message, wParam, lParam);
}

void replaceDialogBox(Window owner, ReplaceDialogRecord& record) {
  runDialog(ReplaceDialog::templateId, owner, replaceDialogProc, &record);
}

Param replaceDialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return recordDialogProc<ReplaceDialog, ReplaceDialogRecord>(dialog, message, wParam, lParam);
}

}  // namespace richtext::control
