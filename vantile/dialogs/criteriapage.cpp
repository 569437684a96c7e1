// The grid of the criteria dialog as a page of the application's property sheet. The functions are declared in kqvne80.h.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

#include "hostapi/pages/environmenthelp.h"
#include "include/kqvne80.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/propertysheet.h"
#include "platform/window/messages.h"
#include "vantile/dialogs/criteria.h"
#include "vantile/rows/query/query.h"
#include "vantile/window/entervantile.h"

namespace vn {

using namespace platform;

namespace {

constexpr std::string_view criteriaPageProperty = "CriteriaPage";
constexpr int criteriaPageHelpId = 200;

class CriteriaPage {
 public:
  CriteriaPage(Dialog dialog, VnCriteriaPage& settings) : dialog_(dialog), settings_(settings) {}

  void start() {
    replaceButtonsByGrid();
    enterVantile(Window(settings_.window), [&](VnInstance& vantile) {
      hasGrid_ = takesCriteria(vantile);
      if (!hasGrid_) return;

      const std::string criteria = settings_.names && settings_.criteria ? settings_.criteria : rememberedCriteria(vantile);
      grid_.create(vantile, dialog_, toArgumentNames(settings_.names), criteria);
    });
  }

  void onGridNotification(int code) const {
    if (code == VNN_EDITCHANGED || code == VNN_ITEMCHANGED) dialog_.getParent().sendMessage(PSM_CHANGED, dialog_.id());

    // The page lies inside the sheet's tabs, and the buttons beside them.
    grid_.handleNotification(code, dialog_.getParent().getParent());
  }

  // Returns whether the sheet may go on.
  bool onSheetNotification(int code) const {
    if (code == PSN_HELP) vm::showEnvironmentHelp(settings_.helpContext, criteriaPageHelpId);
    if (!hasGrid_ || (code != PSN_KILLACTIVE && code != PSN_APPLY)) return true;
    if (!grid_.validate()) return false;

    if (code == PSN_APPLY) {
      enterVantile(Window(settings_.window), [&](VnInstance& vantile) { rememberedCriteria(vantile) = grid_.criteriaText(); });
      vnInvokeCriteriaUpdate(&settings_);
    }
    return true;
  }

 private:
  // The template may be that of the dialog, whose buttons the sheet replaces. The grid gets their space.
  void replaceButtonsByGrid() const {
    const Window frame = dialog_.getDlgItem(CriteriaGrid::frameId);
    Rect rect = frame.getWindowRect();
    for (const Window control : dialog_.children()) {
      if (control.getClass().name != "button") continue;
      control.showWindow(SW_HIDE);
      rect.right = std::max(rect.right, control.getWindowRect().right);
    }

    const Point origin = dialog_.screenToClient({rect.left, rect.top});
    frame.moveWindow(origin.x, origin.y, rect.width(), rect.height());
  }

  const Dialog dialog_;
  VnCriteriaPage& settings_;
  CriteriaGrid grid_;
  bool hasGrid_ = false;
};

// The window holds one reference and each running call another, because a message box lets the application destroy the sheet.
using CriteriaPageHolder = std::shared_ptr<CriteriaPage>;

Param criteriaPageProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  if (message == WM_INITDIALOG && lParam) {
    const auto page = std::make_shared<CriteriaPage>(dialog, object<VnCriteriaPage>(lParam));
    dialog.setProp(criteriaPageProperty, param(new CriteriaPageHolder(page)));
    page->start();
    return 0;
  }

  auto* const holder = reinterpret_cast<CriteriaPageHolder*>(dialog.getProp(criteriaPageProperty));
  if (!holder) return 0;
  const CriteriaPageHolder page = *holder;

  if (message == WM_DESTROY) {
    dialog.setProp(criteriaPageProperty, 0);
    delete holder;
  } else if (message == WM_COMMAND && loWord(wParam) == CriteriaGrid::controlId) {
    page->onGridNotification(hiWord(wParam));
    return 1;
  } else if (message == WM_NOTIFY) {
    dialog.setResult(!page->onSheetNotification(object<const Notify>(lParam).code));
    return 1;
  }
  return 0;
}

}  // namespace

}  // namespace vn

VnParam VN_CriteriaDlgProc(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::criteriaPageProc(vn::Window(page), message, wParam, lParam);
}

int vnInvokeCriteriaUpdate(VnCriteriaPage* page) {
  if (!page) return 0;

  vn::enterVantile(vn::Window(page->window), [&](vn::VnInstance& vantile) {
    const std::string& criteria = vn::rememberedCriteria(vantile);
    std::free(page->criteria);
    page->criteria = criteria.empty() ? nullptr : strdup(criteria.c_str());
    page->flags |= VN_CRITERIA_UPDATED;
  });
  return page->flags;
}
