#include "hostapi/pages/pointerpage.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "hostapi/text.h"

namespace vm {

using namespace platform;

namespace {

constexpr int pointerTemplateId = 166;
enum PointerItemId { pointerNameId = 101, stockListId };

constexpr const char* stockPointers[] = {"AppStarting!", "Arrow!", "Cross!",    "Help!",   "HourGlass!", "HyperLink!", "IBeam!",
                                         "No!",          "Size!",  "SizeNESW!", "SizeNS!", "SizeNWSE!",  "SizeWE!",    "UpArrow!"};

}  // namespace

std::string nameToLabel(std::string_view name) { return name.ends_with('!') ? textToHeading(name) : std::string(name); }

PointerPage::PointerPage(std::string name, Apply apply)
    : SheetPage("kqvm80", pointerTemplateId), name_(std::move(name)), apply_(std::move(apply)) {}

void PointerPage::fill() {
  for (const char* const name : stockPointers) item(stockListId).sendMessage(LB_ADDSTRING, 0, param(name));
  dialog.setDlgItemText(pointerNameId, name_);
  selectTypedName();
}

bool PointerPage::read() {
  name_ = dialog.getDlgItemText(pointerNameId);
  return true;
}

void PointerPage::update() {
  if (isChanged()) apply_(name_);
}

void PointerPage::command(int id, int code) {
  if (id == pointerNameId && code == EN_CHANGE) selectTypedName();
  if (id != stockListId || code != LBN_SELCHANGE) return;

  const Window list = item(stockListId);
  dialog.setDlgItemText(pointerNameId, getListText(list, int(list.sendMessage(LB_GETCURSEL))));
}

void PointerPage::selectTypedName() const {
  const std::string typed = dialog.getDlgItemText(pointerNameId);
  const auto* const found = std::ranges::find_if(stockPointers, [&](const char* name) { return equalsIgnoringAsciiCase(name, typed); });
  item(stockListId).sendMessage(LB_SETCURSEL, found == std::end(stockPointers) ? LB_ERR : found - stockPointers);
}

}  // namespace vm
