#pragma once
// Collects what servers print with PRINT, or with RAISERROR as mere information. Such a text otherwise makes the request fail during which
// it arrives, because the system procedures of old servers report their failures in no other way. Scripts also print their progress.

#include <string>
#include <utility>
#include <vector>

namespace vm {

class PrintedTexts {
 public:
  // From now on the texts of all connections are collected here, until this object is destroyed.
  PrintedTexts();
  ~PrintedTexts();
  PrintedTexts(const PrintedTexts&) = delete;

  // Returns the texts that have arrived since the last call.
  std::vector<std::string> take() { return std::exchange(texts_, {}); }

  // Drivers call this for each text. Returns false if nobody collects them.
  static bool add(const std::string& text);

 private:
  PrintedTexts* const outer_;
  std::vector<std::string> texts_;
};

}  // namespace vm
