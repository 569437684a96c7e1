#pragma once
// The state behind a VnInfoContext: the positions of its walks, and the strings and arrays that it has handed out.

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "include/kqvne80info.h"
#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"

namespace vn::inspect {

// Owns what the pointers in exported records point to.
class RecordMemory {
 public:
  // Equal texts share one copy, so asking for a record again does not copy its texts again.
  const char* copyText(std::string_view text) { return texts_.emplace(text).first->c_str(); }
  const char* copyTextOrNull(std::string_view text) { return text.empty() ? nullptr : copyText(text); }

  // Returns null for an empty array.
  template <class T>
  const T* keepArray(std::vector<T> items) {
    if (items.empty()) return nullptr;

    const auto array = std::make_shared<const std::vector<T>>(std::move(items));
    arrays_.push_back(array);
    return array->data();
  }

  // Converts each item with `convert`, and returns an exported list, which is a count followed by an array.
  template <class List, class Items, class Convert>
  List makeList(const Items& items, Convert convert) {
    std::vector<decltype(convert(*items.begin()))> converted;
    for (const auto& item : items) converted.push_back(convert(item));
    return {int(items.size()), keepArray(std::move(converted))};
  }

  VnInfoList copyTexts(const std::vector<std::string>& texts) {
    return makeList<VnInfoList>(texts, [this](const std::string& text) { return copyText(text); });
  }

 private:
  std::unordered_set<std::string> texts_;
  std::vector<std::shared_ptr<const void>> arrays_;
};

// An exported struct that is handed out without a context, and therefore owns its memory.
template <class Exported>
struct SelfContained : Exported {
  RecordMemory memory;
};

// Returns a list that vnInfoFreeList frees.
VnInfoList* newTextList(const std::vector<std::string>& texts);

// Returns VNIR_NONE for null.
VnInfoResultType exportedTypeOf(const Expression* expression);

struct Inspection {
  const VnInstance& vantile;
  RecordMemory memory{};

  // The band whose objects are walked; null before the first region and after the last.
  const VnBand* band = nullptr;

  // The walks hold indexes, so that creating or destroying objects cannot leave them with a dangling pointer.
  std::size_t nextRegion = 0;
  std::size_t nextObject = 0;
  int nextColumn = 1;
};

inline Inspection& inspectionOf(VnInfoContext* context) { return *static_cast<Inspection*>(context->walk); }

}  // namespace vn::inspect
