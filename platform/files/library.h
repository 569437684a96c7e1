#pragma once

#include <string>
#include <string_view>

namespace platform {

class Library {  // one of our libraries, or one that the host brings
 public:
  static const Library* loadLibrary(std::string_view name);                           // "kqvne80" or "kqrtc80.dll"; null when absent
  std::string loadString(unsigned id) const;                                          // empty when there is none
  std::string_view findResource(std::string_view type, std::string_view name) const;  // ("bitmap", "61"); empty when there is none
  void* getProcAddress(std::string_view name) const;
};

}  // namespace platform
