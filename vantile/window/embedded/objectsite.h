#pragma once
// Connects the servers of OLE objects with the window that displays them.

#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

// Gives the documents that this window displays from now on a site, through which their servers reach the window and its owner.
void installOleSites(VnInstance& vantile);

// Handles an event that is reported by its number, as VN_ole_control_notify describes it.
int handleOleEvent(VnInstance& vantile, const VnOle& object, VnOleEventRecord& event);

}  // namespace vn
