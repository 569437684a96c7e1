#include "vantile/host/graph/pages/page.h"

#include <utility>

#include "hostapi/pages/environmenthelp.h"
#include "platform/controls/control.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/propertysheet.h"
#include "platform/window/input.h"
#include "vantile/graph/model/axis.h"
#include "vantile/host/graph/anchor.h"

namespace vn::graph {

using namespace platform;

namespace {

// The high word of this command is the id of the control whose entry was refused.
constexpr int showRefusalCommand = 1550;

constexpr Message invalidEntryMessage{3606};
constexpr Param pageNotCreated = -1;

}  // namespace

Page::Page(Dialog dialog, const PageParameter& parameter, int helpId) : dialog(dialog), session(parameter.session), helpId_(helpId) {}

std::shared_ptr<Page> Page::find(Window dialog) { return findControl<Page>(dialog); }

// Each running call holds the page, because a message box lets the application destroy the sheet.
Param Page::dialogProc(Factory create, Dialog dialog, unsigned message, Param wParam, Param lParam) {
  if (message == WM_INITDIALOG) {
    if (!lParam) {
      dialog.endDialog(pageNotCreated);
      return 0;
    }
    controlsOfType<Page>()[dialog.id()] = create(dialog, object<const PageParameter>(lParam));
  }

  const std::shared_ptr<Page> page = find(dialog);
  return page && page->handleMessage(message, wParam, lParam);
}

bool Page::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_INITDIALOG:
      start();
      refresh();
      return false;
    case WM_DESTROY:
      preview_.setWindowProc(previousPreviewProc_);
      controlsOfType<Page>().erase(dialog.id());
      return false;
    case WM_COMMAND:
      handleCommand(loWord(wParam), hiWord(wParam));
      return true;
    case WM_NOTIFY:
      dialog.setResult(!handleSheetNotification(object<const Notify>(lParam).code));
      return true;
  }
  return onMessage(message, wParam, lParam);
}

void Page::handleCommand(int id, int code) {
  if (id == showRefusalCommand) {
    showRefusal(code);
  } else if (control(id).getClass().name != "edit") {
    onCommand(id, code);
  } else if (control(id).sendMessage(EM_GETMODIFY)) {
    if (code == EN_KILLFOCUS) onEditLeft(id);
    if (code != EN_CHANGE) return;

    dialog.getParent().sendMessage(PSM_CHANGED, dialog.id());
    onCommand(id, code);
  }
}

// A user who is on the way to the Cancel button is not stopped by a message.
void Page::onEditLeft(int id) {
  control(id).sendMessage(EM_SETMODIFY, 0);
  if (!storeEdit(id) && getFocus().getWindowLong(GWL_ID) != IDCANCEL) refuse(id);
}

// A message box cannot be shown while the focus is moving, hence the detour through the queue.
void Page::refuse(int id) {
  if (!std::exchange(isRefusalPending_, true)) dialog.postMessage(WM_COMMAND, makeParam(showRefusalCommand, id));
}

void Page::showRefusal(int id) {
  std::string text = message(invalidEntryMessage, {dialog.getDlgItemText(id)});
  if (const std::optional<Message> explanation = explainRefusal(id)) text += "\n\n" + message(*explanation);
  showMessage(text);

  afterRefusal(id);
  control(id).setFocus();
  control(id).sendMessage(EM_SETSEL, 0, -1);
  isRefusalPending_ = false;
}

void Page::showMessage(const std::string& text, Message caption) const { messageBox(topLevelOf(dialog), text, message(caption), MB_OK); }

// Returns false to refuse what the user has asked for.
bool Page::handleSheetNotification(int code) {
  if (code == PSN_SETACTIVE) refresh();
  if (code == PSN_HELP) showHelp();
  if (code == PSN_KILLACTIVE) return mayLeave();
  if (code != PSN_APPLY) return true;

  // A hidden page stored its texts when it was left, and another page may have made them out of date since.
  if (dialog.isWindowVisible() && !mayLeave()) return false;
  apply();
  return true;
}

bool Page::mayLeave() {
  const std::optional<int> refused = storeAll();
  if (refused) refuse(*refused);
  return !refused;
}

void Page::apply() const {
  const std::shared_ptr<LiveGraph> target = LiveGraph::find(session->graphId);
  if (!target || !session->request) return;

  applyTo(target->change());
  setAutomaticFontHeights(target->change(), target->size());
  target->window().invalidateRect();
  session->request->applied = 1;
  const BgrPageRequest request = *session->request;

  // The anchor contains the expressions and the data types, so it has to be made anew.
  destroyAnchor(*target);
  if (request.onApply) request.onApply(request.onApplyArgument);
  dialog.getParent().sendMessage(PSM_UNCHANGED, dialog.id());
}

// Changing a data type removes data. Trying out types of graph resets the data types of the working copy, which must not have that effect.
void Page::applyAxisTo(Graph& target, int axisCode) const {
  Axis settings = graph().axes[axisCode];
  if (session->hasChosenDataType[axisCode]) setDataType(target, axisCode, settings.dataType);

  Axis& axis = target.axes[axisCode];
  settings.dataType = axis.dataType;
  if (!isUnitOfDataType(settings.roundToUnit, axis.dataType)) settings.roundToUnit = axis.roundToUnit;
  axis = std::move(settings);
}

void Page::showHelp() const {
  if (!vm::showEnvironmentHelp(param(applicationContext()), helpId_)) showMessage("Error loading KQSYS.DLL", libraryMessageCaption);
}

Graph& Page::change() const {
  dialog.getParent().sendMessage(PSM_CHANGED, dialog.id());
  repaintPreview();
  return session->workingCopy->change();
}

void Page::usePreview(int id) {
  preview_ = control(id);
  previousPreviewProc_ = preview_.setWindowProc(previewProc);
}

Param Page::previewProc(Window window, unsigned message, Param wParam, Param lParam) {
  const std::shared_ptr<Page> page = find(window.getParent());
  if (!page || window != page->preview_) return 0;
  if (message != WM_PAINT) return page->previousPreviewProc_(window, message, wParam, lParam);

  platform::Paint painting = window.beginPaint();
  page->paintPreview(painting.dc, window.getClientRect());
  return 0;
}

void enableUnlessStatic(Window control, bool enable) {
  if (control.getClass().name != "static") control.enableWindow(enable);
}

}  // namespace vn::graph
