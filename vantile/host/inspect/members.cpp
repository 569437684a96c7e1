#include "vantile/host/inspect/members.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <stdexcept>
#include <type_traits>
#include <variant>

#include "vantile/syntax/propertyvalues.h"

namespace vn::inspect {

namespace {

// Returns the first of the properties that exists in the record, or null.
const PropertyEntry* findProperty(const PropertySource& source, std::string_view keywords) {
  const bool isOptional = keywords.ends_with('?');
  if (isOptional) keywords.remove_suffix(1);

  for (std::size_t begin = 0; begin < keywords.size();) {
    const std::size_t end = std::min(keywords.find(' ', begin), keywords.size());
    const std::string keyword = source.prefix + std::string(keywords.substr(begin, end - begin));
    const PropertyEntry* const property = source.table.find(keyword);
    if (!property && !isOptional) throw std::logic_error("The statement has no keyword " + keyword);
    if (property && property->holderIn(source.record)) return property;
    begin = end + 1;
  }
  return nullptr;
}

std::optional<std::string> findText(const PropertySource& source, std::string_view keyword) {
  const PropertyEntry* const property = findProperty(source, keyword);
  return property ? formatProperty(source.inspection.vantile, *property, source.record) : std::nullopt;
}

// Returns null if the property's member is not a T.
template <class T>
const T* findValue(const PropertySource& source, std::string_view keyword) {
  const PropertyEntry* const property = findProperty(source, keyword);
  if (!property || !property->hasType<T>()) return nullptr;
  return &(property->holderIn(source.record)->*std::get<T Record::*>(property->definition->member));
}

VnSynArgType synArgTypeOf(VnType type) {
  if (type == VNT_CHAR) return VNSA_STRING;
  if (type == VNT_DATETIME) return VNSA_DATETIME;
  if (type == VNT_DATE) return VNSA_DATE;
  return type == VNT_TIME ? VNSA_TIME : VNSA_NUMBER;
}

}  // namespace

int numberOf(const PropertyEntry& property, const Record& record) {
  const Record* const holder = property.holderIn(record);
  if (!holder) return 0;

  return property.visitMember([&]<class T>(T Record::*member) {
    if constexpr (std::is_same_v<T, char>)
      return int(static_cast<unsigned char>(holder->*member));
    else if constexpr (std::is_same_v<T, VnColumnNumber>)
      return (holder->*member).value;
    else if constexpr (ScalarValue<T>)
      return int(holder->*member);
    else
      return 0;
  });
}

void PropertySource::read(std::string_view keyword, const char*& out) const {
  if (const auto text = findText(*this, keyword)) out = inspection.memory.copyText(*text);
}

void PropertySource::read(std::string_view keyword, int& out) const {
  const std::size_t equals = keyword.find('=');
  if (equals != keyword.npos)
    out = findText(*this, keyword.substr(0, equals)) == keyword.substr(equals + 1);
  else if (const PropertyEntry* property = findProperty(*this, keyword))
    out = numberOf(*property, record);
}

void PropertySource::read(std::string_view keyword, VnInfoList& out) const {
  RecordMemory& memory = inspection.memory;
  const auto copySource = [&](const AnyAttr& attribute) { return attribute ? memory.copyText(attribute->source) : nullptr; };

  if (const auto* texts = findValue<std::vector<std::string>>(*this, keyword)) out = memory.copyTexts(*texts);
  if (const auto* by = findValue<VnGroupBy>(*this, keyword)) out = memory.makeList<VnInfoList>(by->keys, copySource);
  if (const auto* arguments = findValue<VnNestArguments>(*this, keyword)) out = memory.makeList<VnInfoList>(arguments->values, copySource);
}

void PropertySource::read(std::string_view keyword, VnInfoSort& out) const {
  const auto* const groupSort = findValue<VnGroupSort>(*this, keyword);
  const VnSortList* const sort = groupSort ? &groupSort->list : findValue<VnSortList>(*this, keyword);
  if (!sort) return;

  out = inspection.memory.makeList<VnInfoSort>(sort->keys, [&](const VnSortKey& key) {
    return VnInfoSortKey{inspection.memory.copyText(key.expression->source), key.descending ? 'd' : 'a'};
  });
}

void PropertySource::read(std::string_view keyword, VnSynArgList& out) const {
  const auto* const arguments = findValue<std::vector<VnRetrieveArgument>>(*this, keyword);
  if (!arguments) return;

  out = inspection.memory.makeList<VnSynArgList>(*arguments, [&](const VnRetrieveArgument& argument) {
    return VnSynArg{inspection.memory.copyText(argument.name), synArgTypeOf(argument.type) + int(VNSA_LIST) * argument.isList};
  });
}

}  // namespace vn::inspect
