#pragma once
// Finds an entry of a list by the beginning of its text, which a person types in quick succession.

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The texts of a list whose entries count from 0.
struct ListTexts {
  long count = 0;
  std::function<std::string(long entry)> textOf;
};

// Returns the next entry that begins with the prefix in any case. The search begins at `start` and wraps around.
std::optional<long> findEntryByPrefix(const ListTexts& list, std::string_view prefix, long start);

class PrefixSearch {
 public:
  // Returns the entry for the character and those typed before it. A character that does not continue them, or comes after a pause, goes on
  // to the next entry with that initial. Returns nullopt if there is none.
  std::optional<long> typeCharacter(std::string_view character, const ListTexts& list, std::optional<long> current);

 private:
  std::string prefix_;

  // The current entry when the prefix was begun.
  std::optional<long> start_;
  unsigned lastTime_ = 0;
};

}  // namespace platform
