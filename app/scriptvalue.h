#pragma once
// An argument of a method as kqrun builds it from the command line. Unlike a VmValue it owns its bytes and elements.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "include/kqvm80.h"

namespace app {

class ScriptValue {
 public:
  // A null value, which also serves as a variable of this type.
  static ScriptValue null(VmType type = VMT_INT32);

  static ScriptValue number(VmType type, double number);
  static ScriptValue bytes(VmType type, std::string bytes);
  static ScriptValue moment(VmType type, VnDateTime moment);
  static ScriptValue object(VmObject* object);
  static ScriptValue list(std::vector<ScriptValue> elements);

  // Returns nullopt if the word is not a finite number. Plain digits become a decimal, so that none of them is lost.
  static std::optional<ScriptValue> parseNumber(const std::string& word);

  // The result is valid until this object is moved, destroyed or asked again.
  VmValue get();

 private:
  explicit ScriptValue(VmType type) { value_.type = type; }

  VmValue value_{};
  std::string bytes_;
  bool isList_ = false;
  std::vector<ScriptValue> elements_;
  std::vector<VmValue> elementValues_;
};

using ScriptObject = std::unique_ptr<VmObject, decltype(&vmObjectFree)>;
using ScriptCall = std::unique_ptr<VmCall, decltype(&vmCallFree)>;

// Returns a call on `object` that holds copies of the arguments.
ScriptCall prepareCall(VmObject* object, std::vector<ScriptValue>& arguments);

}  // namespace app
