#pragma once
// How a rich text Vantile speaks to the control that is its window: by the messages of kqrtc80.h.

#include <memory>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// Sends a message whose side effects are of no concern to the owner, who is therefore not notified of them. For all others, see
// sendToWindow.
Param askControl(VnInstance& vantile, unsigned message, Param wParam = 0, Param lParam = 0);

// Returns whether askControl is running.
bool isAskingControl(VnInstance& vantile);

// Makes the control follow all later changes to the rows, including those made through other windows that share them.
void makeControlFollowRows(VnInstance& vantile);

// Marks the time in which the rows change at the control's own request. The control then updates its fields itself, so it is not told.
// The guard may outlive the Vantile.
class ChangeByControl {
 public:
  explicit ChangeByControl(VnInstance& vantile);

 private:
  std::shared_ptr<const void> token_;
};

}  // namespace vn
