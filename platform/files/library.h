#pragma once
// Libraries loaded by name, and what the build has put into them.

#include <map>
#include <string>
#include <string_view>

namespace platform {

class Library {  // one of our libraries, or one that the host brings; it stays loaded
 public:
  // "kqvne80" or "kqrtc80.dll", in any letter case; null when absent.
  // Looks in the process, in the folder of this very library, and beside the program.
  static const Library* loadLibrary(std::string_view name);
  std::string loadString(unsigned id) const;                                          // empty when there is none
  std::string_view findResource(std::string_view type, std::string_view name) const;  // ("bitmap", "61"); empty when there is none
  void* getProcAddress(std::string_view name) const;

 private:
  std::string name_;
  void* handle_ = nullptr;
  std::map<unsigned, std::string> strings_;

  void readStrings();
};

}  // namespace platform
