#include "vantile/window/mouse/handle.h"

#include <string>

#include "platform/files/library.h"

namespace vn {

using namespace platform;

Cursor loadDragPointer(DragPointer pointer) { return Cursor::loadCursor(*Library::loadLibrary("kqvne80"), std::to_string(int(pointer))); }

}  // namespace vn
