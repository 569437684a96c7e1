#include "vantile/window/editing/listchoice.h"

#include <memory>
#include <optional>
#include <string>

#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/window/queue.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/popups.h"

namespace vn {

using namespace platform;

namespace {

// After a pause of this many milliseconds a typed character begins a new prefix.
constexpr unsigned searchPause = 1000;

void chooseEntry(VnInstance& vantile, const Popup& popup, long entry) {
  constexpr Param endOfText = -1;
  const std::string value = popup.value(entry);
  const Window edit = editWindowOf(vantile);
  edit.setWindowText(popup.text(entry));
  edit.sendMessage(EM_SETSEL, 0, endOfText);

  CellEditor& editor = editorOf(vantile);
  editor.text.isEdited = true;
  editor.text.chosenValue = value;
  editor.list.chosenEntry = entry;
  highlightEntry(vantile, entry);
  placeEditWindow(vantile);
  acceptText(vantile);
}

}  // namespace

void stepDropDownValue(VnInstance& vantile, ListStep step) {
  const std::shared_ptr<Popup> popup = makePopup(vantile);
  if (!popup || popup->count() == 0) return;

  const std::optional<long> current = findShownEntry(vantile, *popup);
  if (!current) return chooseEntry(vantile, *popup, findEntryByPrefix(*popup, editWindowOf(vantile).getWindowText(), 0).value_or(0));

  const long entry = *current + (step == ListStep::next ? 1 : -1);
  if (entry >= 0 && entry < popup->count()) chooseEntry(vantile, *popup, entry);
}

void selectEntryByInitial(VnInstance& vantile, char character) {
  const std::shared_ptr<Popup> popup = makePopup(vantile);
  if (!popup) return;

  CellList& list = editorOf(vantile).list;
  if (getMessageTime() - list.searchTime >= searchPause) list.searchText.clear();
  list.searchTime = getMessageTime();

  // A new prefix moves on to the next entry with that initial. A longer one is searched from where the search began, so that whoever types
  // the text of the cell comes back to its entry, and not to another one with the same text.
  std::optional<long> found;
  if (!list.searchText.empty()) {
    list.searchText += character;
    found = findEntryByPrefix(*popup, list.searchText, list.searchStart.value_or(0));
  }
  if (!found) {
    const std::optional<long> current = findShownEntry(vantile, *popup);
    list.searchText = character;
    list.searchStart = current;
    const bool isWholeText = current && mbcs::compareNoCase(popup->text(*current), list.searchText) == 0;
    found = findEntryByPrefix(*popup, list.searchText, !current ? 0 : isWholeText ? *current : *current + 1);
  }

  if (found) {
    chooseEntry(vantile, *popup, *found);
  } else {
    list.searchText.clear();
  }
}

void chooseHighlightedEntry(VnInstance& vantile) {
  const std::shared_ptr<Popup> popup = openPopupOf(vantile);
  const std::optional<long> entry = popup && !popup->isOutdated() ? popup->highlighted() : std::nullopt;
  if (!entry) return;

  closeOrdinaryDropDown(vantile);
  chooseEntry(vantile, *popup, *entry);
}

}  // namespace vn
