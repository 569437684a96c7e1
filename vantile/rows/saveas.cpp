#include "vantile/rows/saveas.h"

#include <cstdlib>
#include <map>

#include "include/kqvne80.h"
#include "platform/window/cursor.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

std::map<long, SaveFormat::Save>& saveFormats() {
  static std::map<long, SaveFormat::Save> byType;
  return byType;
}

}  // namespace

SaveFormat::SaveFormat(int type, Save save) { saveFormats()[type] = save; }

long saveAs(VnInstance& vantile, std::string_view file, int type) {
  if (file.empty() || type == 0) return VNE_NOFILE;
  const auto format = saveFormats().find(std::labs(type));
  if (format == saveFormats().end()) return VNE_FAILED;

  const platform::WaitCursor waitCursor;
  return format->second(vantile, file) ? viewOf(vantile).rows->count() : long(VNE_FAILED);
}

}  // namespace vn
