#pragma once
// What stands in an edit mask while somebody types there.

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/masks/editmask.h"

namespace vm {

struct MaskSelection {  // bytes of the shown text; the caret stands at the end
  std::size_t begin = 0, end = 0;
};

class MaskEntry {
 public:
  static std::unique_ptr<MaskEntry> forMask(std::string_view mask, MaskKind kind);  // null: nothing can be typed into this mask
  using Choices = std::vector<std::pair<std::string, std::string>>;                 // what is shown for which value
  static std::unique_ptr<MaskEntry> forChoices(Choices list);                       // instead of a mask
  virtual ~MaskEntry() = default;
  virtual void setValue(const DbValue& value) = 0;
  virtual std::string displayText() const = 0;
  virtual std::string valueText() const = 0;  // as it is handed on, without what only stands there; of the null empty
  virtual bool typeCharacter(std::string_view character, MaskSelection& at) = 0;  // false: it does not fit, and nothing has changed
  virtual void erase(MaskSelection& at, bool back) = 0;       // what is selected, else the place before or behind the caret
  virtual void spin(double by, const MaskSelection& at) = 0;  // the number, or the part of a date under the caret
};

}  // namespace vm
