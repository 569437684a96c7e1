#include "hostapi/scripting/cvalue.h"

#include <charconv>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <string_view>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/scripting/conversion.h"

namespace vm {

namespace {

DbValue decimalFromText(std::string_view text) {
  if (const auto decimal = Decimal::parse(text)) return *decimal;

  // A whole number of 64 bits can have one digit more than Decimal::parse accepts.
  std::int64_t whole = 0;
  const char* const end = text.data() + text.size();
  const auto parsed = std::from_chars(text.data(), end, whole);
  if (parsed.ec == std::errc() && parsed.ptr == end) return Decimal{whole};
  return std::numeric_limits<double>::quiet_NaN();
}

DbValue momentOfType(VnDateTime moment, HostType type) {
  if (type == HostType::date) moment.hour = VN_NO_HOUR;
  if (type == HostType::time) moment.year = VN_NO_YEAR;
  return hasDate(moment) || hasTime(moment) ? DbValue(moment) : DbValue();
}

DbValue integerIfWhole(double number) {
  // Converting a larger number to an integer would be undefined.
  constexpr double maxMagnitude = 9e18;
  const bool isWhole = std::abs(number) < maxMagnitude && double(std::int64_t(number)) == number;
  return isWhole ? DbValue(std::int64_t(number)) : DbValue(number);
}

DbValue contentOf(const VmValue& value, HostType type) {
  switch (type) {
    case HostType::real:
    case HostType::number:
      return value.number;
    case HostType::boolean:
      return std::int64_t(value.number != 0);
    case HostType::decimal:
      return value.bytes ? decimalFromText(value.bytes) : DbValue();
    case HostType::text:
    case HostType::character:
      return value.bytes ? DbValue(std::string(value.bytes)) : DbValue();
    case HostType::blob:
      return value.bytes ? std::string(value.bytes, value.size) : std::string();
    case HostType::date:
    case HostType::time:
    case HostType::dateTime:
      return momentOfType(value.moment, type);
    default:
      return isNumberType(type) ? integerIfWhole(value.number) : DbValue();
  }
}

}  // namespace

HostValue fromCValue(const VmValue& value) {
  const auto type = HostType(value.type);
  if (value.isNull) return {type};
  if (value.object) return {.type = type, .object = reinterpret_cast<HostObject*>(value.object)};
  if (!value.list) return {type, contentOf(value, type)};

  HostValue list{.type = type, .isList = true};
  for (std::size_t i = 0; i < value.size; i++) list.list.push_back(fromCValue(value.list[i]));
  return list;
}

const VmValue& CValueView::show(const HostValue& value) {
  shown_ = {};
  shown_.type = int(value.type);
  shown_.isNull = value.isNull();
  shown_.object = reinterpret_cast<VmObject*>(value.object);

  if (value.isList) showList(value.list);
  if (const auto* integer = std::get_if<std::int64_t>(&value.value)) shown_.number = double(*integer);
  if (const auto* number = std::get_if<double>(&value.value)) shown_.number = *number;
  if (const auto* moment = std::get_if<VnDateTime>(&value.value)) shown_.moment = *moment;
  if (const auto* bytes = std::get_if<std::string>(&value.value)) showBytes(*bytes);
  if (const auto* decimal = std::get_if<Decimal>(&value.value)) {
    if (const std::string text = decimal->toString(); text != decimalText_) decimalText_ = text;
    showBytes(decimalText_);
    shown_.number = decimal->toDouble();
  }
  return shown_;
}

void CValueView::showBytes(const std::string& bytes) {
  shown_.bytes = bytes.c_str();
  shown_.size = bytes.size();
}

void CValueView::showList(const std::vector<HostValue>& list) {
  // The spare element gives an empty list an address too.
  elements_.resize(list.size() + 1);
  elementViews_.resize(list.size());
  for (std::size_t i = 0; i < list.size(); i++) elements_[i] = elementViews_[i].show(list[i]);

  shown_.list = elements_.data();
  shown_.size = list.size();
}

}  // namespace vm
