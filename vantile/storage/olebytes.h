#pragma once
// The contents of an OLE object. They are part of neither the text nor the image of a definition, and are stored beside it as they are.

#include <optional>
#include <string>

namespace vn {

// This lives in VnObject::state.
struct OleBytes {
  // The contents as they were loaded, or as they have been edited since.
  std::optional<std::string> contents{};

  // The object displays these contents (see ole/objectdocuments.h). Loading others sets this to false.
  bool isDisplayed = false;
};

}  // namespace vn
