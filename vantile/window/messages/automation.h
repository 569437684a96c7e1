#pragma once
// Lets a test tool question a Vantile without the help of its application. The tool writes a request into the settings file hvqavni.ini
// and sends VNM_AUTOMATION; the answer goes to the file that the settings name. kqvne80.h lists the keys and the results.

#include "vantile/record/instance.h"

namespace vn {

// `kind` is a VnAutomationRequest. May throw VantileGone.
long runAutomationRequest(VnInstance& vantile, int kind);

}  // namespace vn
