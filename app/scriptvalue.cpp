#include "app/scriptvalue.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <utility>

namespace app {

namespace {

// See VMT_DECIMAL. The word must be a number.
bool fitsIntoDecimal(const std::string& word) {
  if (word.find_first_not_of("-.0123456789") != word.npos) return false;

  constexpr int maxDigits = 18;
  std::int64_t whole = 0;
  const char* const end = word.data() + word.size();
  const auto parsed = std::from_chars(word.data(), end, whole);
  const bool isWhole = parsed.ec == std::errc() && parsed.ptr == end;
  return isWhole || std::ranges::count_if(word, [](char character) { return std::isdigit(character); }) <= maxDigits;
}

}  // namespace

ScriptValue ScriptValue::null(VmType type) {
  ScriptValue result(type);
  result.value_.isNull = 1;
  return result;
}

ScriptValue ScriptValue::number(VmType type, double number) {
  ScriptValue result(type);
  result.value_.number = number;
  return result;
}

ScriptValue ScriptValue::bytes(VmType type, std::string bytes) {
  ScriptValue result(type);
  result.bytes_ = std::move(bytes);
  return result;
}

ScriptValue ScriptValue::moment(VmType type, VnDateTime moment) {
  ScriptValue result(type);
  result.value_.moment = moment;
  return result;
}

ScriptValue ScriptValue::object(VmObject* object) {
  ScriptValue result(VMT_INT32);
  result.value_.object = object;
  return result;
}

ScriptValue ScriptValue::list(std::vector<ScriptValue> elements) {
  ScriptValue result(VMT_INT32);
  result.isList_ = true;
  result.elements_ = std::move(elements);
  return result;
}

std::optional<ScriptValue> ScriptValue::parseNumber(const std::string& word) {
  char* end = nullptr;
  const double value = std::strtod(word.c_str(), &end);
  if (word.empty() || *end || !std::isfinite(value)) return std::nullopt;
  return fitsIntoDecimal(word) ? bytes(VMT_DECIMAL, word) : number(VMT_NUMBER, value);
}

VmValue ScriptValue::get() {
  VmValue value = value_;
  value.bytes = bytes_.c_str();
  value.size = bytes_.size();
  if (!isList_) return value;

  // The spare element gives an empty list an address too.
  elementValues_.clear();
  for (ScriptValue& element : elements_) elementValues_.push_back(element.get());
  elementValues_.emplace_back();
  value.list = elementValues_.data();
  value.size = elements_.size();
  return value;
}

ScriptCall prepareCall(VmObject* object, std::vector<ScriptValue>& arguments) {
  std::vector<VmValue> values;
  for (ScriptValue& argument : arguments) values.push_back(argument.get());
  return {vmCallNew(nullptr, object, values.data(), int(values.size())), vmCallFree};
}

}  // namespace app
