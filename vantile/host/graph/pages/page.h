#pragma once
// What the property pages of a graph have in common. All pages of a sheet share one working copy of the graph and store each change in it
// at once, an edit's text when the edit loses the focus. Because one page changes what others show, a page fills its controls anew whenever
// it is shown. Apply copies the page's part of the working copy into the graph.

#include <array>
#include <memory>
#include <optional>
#include <string>

#include "include/kqvne80_graphpages.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "vantile/graph/live.h"
#include "vantile/record/messages.h"

namespace vn::graph {

struct EditSession {
  // Null once the application has freed the pages.
  BgrPageRequest* request = nullptr;

  // The application may destroy the graph while the sheet is open.
  Param graphId = 0;
  Size graphSize{};
  std::shared_ptr<LiveGraph> workingCopy{};

  // The axes whose data type the user has chosen, indexed by BgrAxisCode.
  std::array<bool, BGR_AXIS_COUNT> hasChosenDataType{};
};

// The record that lParam of a page's WM_INITDIALOG points to.
struct PageParameter {
  std::shared_ptr<EditSession> session{};

  // The BgrAxisCode of an axis page, or the BgrTextObject with which the Text page starts.
  int subject = 0;
};

class Page {
 public:
  using Factory = std::shared_ptr<Page> (*)(platform::Dialog dialog, const PageParameter& parameter);

  Page(const Page&) = delete;
  virtual ~Page() = default;

  // The dialog procedure of every page; `create` makes the object at WM_INITDIALOG.
  static Param dialogProc(Factory create, platform::Dialog dialog, unsigned message, Param wParam, Param lParam);

  // The window procedure of the control that was passed to usePreview.
  static Param previewProc(Window window, unsigned message, Param wParam, Param lParam);

 protected:
  Page(platform::Dialog dialog, const PageParameter& parameter, int helpId);

  // Prepares the controls once.
  virtual void start() = 0;

  // Fills the controls from the working copy, and enables those that apply.
  virtual void refresh() = 0;

  // Handles a notification of a control. An edit's EN_CHANGE arrives only if the user has changed the text.
  virtual void onCommand(int id, int code) = 0;

  // Handles any other message, and returns true if it has.
  virtual bool onMessage(unsigned message, Param wParam, Param lParam) = 0;

  // Stores the text of an edit that the user has changed and left. Returns false if the text is refused.
  virtual bool storeEdit(int id) = 0;

  // Stores all texts before the page is left or applied. Returns the id of the first control whose text is refused.
  virtual std::optional<int> storeAll() = 0;

  // Returns the text that follows the general message for a refused entry, if the control has one.
  virtual std::optional<Message> explainRefusal(int /*id*/) const { return std::nullopt; }

  // This is called after the user has seen that message.
  virtual void afterRefusal(int /*id*/) {}

  virtual void applyTo(Graph& target) const = 0;
  virtual void paintPreview(Dc& /*dc*/, const Rect& /*area*/) {}

  // Lets paintPreview draw a static control.
  void usePreview(int id);
  void repaintPreview() const { preview_.invalidateRect({}, /*erase=*/false); }

  const Graph& graph() const { return session->workingCopy->graph(); }

  // Returns the working copy for one change, which it reports to the sheet and the preview.
  Graph& change() const;

  // Copies the settings of an axis from the working copy.
  void applyAxisTo(Graph& target, int axisCode) const;

  // Posts the command that shows the message for a refused entry, unless such a message is pending.
  void refuse(int id);

  Window control(int id) const { return dialog.getDlgItem(id); }
  void* applicationContext() const { return session->request ? session->request->context : nullptr; }
  void showMessage(const std::string& text, Message caption = entryMessageCaption) const;

  static constexpr Message entryMessageCaption{3607};
  static constexpr Message libraryMessageCaption{1015};

  const platform::Dialog dialog;
  const std::shared_ptr<EditSession> session;

 private:
  static std::shared_ptr<Page> find(Window dialog);

  bool handleMessage(unsigned message, Param wParam, Param lParam);
  void handleCommand(int id, int code);
  bool handleSheetNotification(int code);
  void onEditLeft(int id);
  void showRefusal(int id);
  bool mayLeave();
  void apply() const;
  void showHelp() const;

  const int helpId_;
  bool isRefusalPending_ = false;
  Window preview_;
  platform::WindowProc previousPreviewProc_ = nullptr;
};

// Enables or disables a control unless it is a static one.
void enableUnlessStatic(Window control, bool enable);

std::shared_ptr<Page> createGraphPage(platform::Dialog dialog, const PageParameter& parameter);
std::shared_ptr<Page> createAxisPage(platform::Dialog dialog, const PageParameter& parameter);
std::shared_ptr<Page> createTextPage(platform::Dialog dialog, const PageParameter& parameter);

}  // namespace vn::graph
