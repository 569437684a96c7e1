#pragma once
// A page of a property sheet as an object. The page is filled when it is first shown, read whenever the user leaves it or presses OK or
// Apply, and updates what it edits when the sheet is applied. The object must outlive the sheet.

#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/propertysheet.h"

namespace vm {

class SheetPage {
 public:
  SheetPage(std::string_view library, int templateId);
  SheetPage(const SheetPage&) = delete;
  virtual ~SheetPage() = default;

  // Returns the page for a sheet. Without a title it has the caption of its template, and without `showHelp` no Help button.
  platform::PropertyPage describe(std::string title = {}, std::function<void()> showHelp = {});

  // The page will show its values with all controls disabled, and apply nothing.
  void makeReadOnly() { isReadOnly_ = true; }

  // Applies what was read last.
  virtual void update() = 0;

  // The parameter of the dialog is the address of the SheetPage.
  static platform::Param dialogProc(platform::Dialog dialog, unsigned message, platform::Param wParam, platform::Param lParam);

 protected:
  virtual void fill() = 0;

  // This is called each time the user turns to the page, for what depends on another page. What it shows is no change by the user.
  virtual void activate() {}

  // Returns false to keep the user on the page.
  virtual bool read() = 0;

  // Handles the notification `code` from the control `id`, except while the page is being filled.
  virtual void command(int /*id*/, int /*code*/) {}

  // Draws an item of an owner-drawn list, which by default is one of colors.
  virtual void drawItem(const platform::DrawItem& entry);

  // Enables the Apply button. This happens by itself when the user changes an edit, a list, a check box or a radio button.
  void markChanged();

  // Returns whether the user has changed the page since it was filled or applied.
  bool isChanged() const { return isChanged_; }

  // Returns whether the user has changed this edit, list or box since then, even if it shows the same again.
  bool isChanged(int id) const { return changedItems_.contains(id); }

  platform::Window item(int id) const { return dialog.getDlgItem(id); }
  bool isChecked(int id) const { return dialog.isDlgButtonChecked(id) == platform::BST_CHECKED; }

  // These concern a combo box. The selection is CB_ERR if there is none.
  void addChoice(int id, const std::string& text) const;
  void select(int id, int index) const;
  int selection(int id) const;

  // Returns the window of the whole sheet.
  platform::Window sheetWindow() const { return dialog.getParent().getParent(); }

  platform::Dialog dialog;

 private:
  void start(platform::Dialog window);
  void handleCommand(int id, int code);

  // Returns whether the page refuses.
  bool handleNotification(int code);

  platform::DialogTemplate template_;
  std::function<void()> showHelp_;
  bool isReadOnly_ = false;
  bool isFilled_ = false;
  bool isChanged_ = false;
  std::set<int> changedItems_;
};

}  // namespace vm
