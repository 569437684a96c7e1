#include "richtext/model/units.h"

#include <array>

namespace richtext {

std::string timeStamp(std::time_t time) {
  std::tm local{};
  localtime_r(&time, &local);

  std::array<char, 32> text{};
  return {text.data(), std::strftime(text.data(), text.size(), "%Y-%m-%d-%H.%M.%S", &local)};
}

}  // namespace richtext
