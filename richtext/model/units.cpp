#include "richtext/model/units.h"

#include <array>
#include <ctime>

namespace richtext {

std::string timeStamp() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);

  std::array<char, 32> text{};
  return {text.data(), std::strftime(text.data(), text.size(), "%Y-%m-%d-%I.%M.%S", &local)};
}

}  // namespace richtext
