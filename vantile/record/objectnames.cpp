#include "vantile/record/objectnames.h"

#include <algorithm>
#include <string>

#include "platform/window/queue.h"

namespace vn {

// The numbers start at the clock, so that a name is unlikely to clash with one that the application creates later.
void giveUniqueName(VnInstance& vantile, VnObject& object) {
  for (unsigned number = platform::getTickCount();; number++) {
    const std::string name = "obj_" + std::to_string(number);
    const bool namesColumn = vantile.table && std::ranges::count(vantile.table->columns, name, &VnColumn::name) > 0;
    if (!namesColumn && vantile.renameObject(object, name)) return;
  }
}

}  // namespace vn
