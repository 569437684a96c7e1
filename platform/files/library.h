#pragma once
// Loads shared libraries by their Windows-style names, and gives access to their exported functions and embedded resources.

#include <map>
#include <string>
#include <string_view>

namespace platform {

// A loaded library. It is never unloaded, so the object and everything that it returns stay valid until the process ends.
class Library {
 public:
  // Loads a library such as "kqvne80" or "KQRTC80.DLL", or returns null if it is not found. The name ignores case and may contain only
  // letters and digits, so it cannot name another folder. The search covers the libraries that are already in the process, the folder of
  // the runtime library, and the folder of the program.
  static const Library* loadLibrary(std::string_view name);

  // Returns a text from the library's strings.txt in the active code page, or an empty string if there is none with this id.
  std::string loadString(unsigned id) const;

  // Returns the bytes of an embedded file, or an empty view if there is none. ("bitmap", "61") finds bitmap/61.png.
  std::string_view findResource(std::string_view type, std::string_view name) const;

  // Returns the address of an exported function, or null.
  void* getProcAddress(std::string_view name) const;

 private:
  void parseStringTable();

  std::string name_;
  void* handle_ = nullptr;
  std::map<unsigned, std::string> strings_;
};

}  // namespace platform
