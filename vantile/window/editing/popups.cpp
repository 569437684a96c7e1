#include "vantile/window/editing/popups.h"

#include <string>

#include "mbcs/mbcs.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/editorstate.h"

namespace vn {

std::shared_ptr<Popup> makePopup(VnInstance& vantile) {
  return currentCell(vantile).style<VnDropDownList>() ? makeListBoxPopup(vantile) : makeVantilePopup(vantile);
}

std::shared_ptr<Popup> openPopupOf(VnInstance& vantile) {
  const std::shared_ptr<Popup>& popup = editorOf(vantile).list.popup;
  return popup && popup->window().isWindow() ? popup : nullptr;
}

void highlightEntry(VnInstance& vantile, std::optional<long> entry) {
  editorOf(vantile).list.isHighlightedByPointer = false;
  if (const std::shared_ptr<Popup> popup = openPopupOf(vantile)) popup->highlight(entry);
}

std::optional<long> findShownEntry(VnInstance& vantile, const Popup& popup) {
  const CellEditor& editor = editorOf(vantile);
  const std::optional<long> found = editor.text.isEdited ? popup.findText(editor.control.window.getWindowText()) : popup.findCurrentItem();
  const std::optional<long> chosen = editor.list.chosenEntry;
  if (!found || !chosen || *chosen >= popup.count()) return found;

  const std::string shownValue = editor.text.chosenValue ? *editor.text.chosenValue : popup.value(*found);
  return popup.value(*chosen) == shownValue ? chosen : found;
}

std::optional<long> findEntryByPrefix(const Popup& popup, std::string_view prefix, long start) {
  for (long distance = 0; distance < popup.count(); distance++) {
    const long entry = (start + distance) % popup.count();
    if (mbcs::compareNoCase(popup.text(entry).substr(0, prefix.size()), prefix) == 0) return entry;
  }
  return std::nullopt;
}

}  // namespace vn
