#pragma once
// The optional library in which a design tool keeps named display formats. It can list them in a combo box, and has a dialog for editing
// them. `dataType` is the BgrDataType of the values to be formatted.

#include <optional>
#include <string>

#include "platform/files/library.h"
#include "vantile/record/basetypes.h"

namespace vn::graph {

class FormatLibrary {
 public:
  static constexpr const char* fileName = "kqvnp80.dll";

  // `context` is the application's value from BgrPageRequest.
  explicit FormatLibrary(void* context) : context_(context), library_(platform::Library::loadLibrary(fileName)) {}

  bool isInstalled() const { return library_ != nullptr; }

  // These do nothing if the library or its function is missing.
  void addFormats(Window page, Window combo, int dataType) const;
  std::optional<std::string> editFormat(Window owner, const std::string& format, int dataType) const;

 private:
  void* const context_;
  const platform::Library* const library_;
};

}  // namespace vn::graph
