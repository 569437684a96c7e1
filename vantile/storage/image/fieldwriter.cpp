#include "vantile/storage/image/fieldwriter.h"

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "vantile/storage/image/offsets.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn::image {

namespace {

template <AttrKind Kind>
constexpr AttrKind kindOf(const Attr<Kind>&) {
  return Kind;
}

// Returns the values of the attributes that the layout names, with null for those that are empty.
std::vector<const AttrValue*> attributeValues(const RecordLayout& layout, const Record& record) {
  std::vector<const AttrValue*> values;
  for (const Field& field : layout.fields) {
    field.property->visitMember([&]<class T>(T Record::*member) {
      if constexpr (std::is_base_of_v<VnAttr, T>) values.push_back((field.property->holderIn(record)->*member).operator->());
    });
  }
  return values;
}

}  // namespace

void FieldWriter::put(Place place, const RecordLayout& layout, const Record& record, VnValueType formattedType) {
  for (const Field& field : layout.fields) {
    const Place fieldPlace{place.block, place.offset + field.offset};
    if (field.target)
      blocks_.put(place.block, fieldPlace.offset, addTarget(field, record, formattedType));
    else
      putProperty(fieldPlace, field, field.isSetting ? vantile_ : record, formattedType);
  }
}

Reference FieldWriter::add(const RecordLayout& layout, const Record& record, VnValueType formattedType) {
  const Reference block = blocks_.add(layout.size);
  put({block}, layout, record, formattedType);
  return block;
}

Reference FieldWriter::addTarget(const Field& field, const Record& record, VnValueType formattedType) {
  if (field.form == FieldForm::optionalRecord && !hasValues(*field.target, record)) return 0;
  if (field.form != FieldForm::sharedRecord) return add(*field.target, record, formattedType);

  Reference& block = sharedRecords_[attributeValues(*field.target, record)];
  if (block == 0) block = add(*field.target, record);
  return block;
}

bool FieldWriter::hasValues(const RecordLayout& layout, const Record& record) const {
  return std::ranges::any_of(layout.fields, [&](const Field& field) {
    if (field.target) return hasValues(*field.target, record);
    return !field.property->isScalar && formatProperty(vantile_, *field.property, record).has_value();
  });
}

void FieldWriter::putProperty(Place place, const Field& field, const Record& record, VnValueType formattedType) {
  const PropertyEntry& property = *field.property;
  const Record& holder = *property.holderIn(record);
  const auto putReference = [&](Reference reference) {
    if (reference != 0) blocks_.put(place.block, place.offset, reference);
  };

  property.visitMember([&]<class T>(T Record::*member) {
    const T& value = holder.*member;
    if constexpr (std::is_same_v<T, char>)
      putScalar(place, field, static_cast<unsigned char>(value));
    else if constexpr (ScalarValue<T>)
      putScalar(place, field, int(value));
    else if constexpr (std::is_same_v<T, VnColumnNumber>)
      putScalar(place, field, value.value);
    else if constexpr (std::is_base_of_v<VnAttr, T>)
      putReference(nodes_.addAttribute(value, kindOf(value), formattedType));
    else if constexpr (std::is_same_v<T, std::string>)
      putReference(addText(property, holder, value));
    else if constexpr (std::is_same_v<T, VnLinkArguments>)
      putReference(addLinkArguments(place.block, value));
    else if constexpr (requires { addList(value); })
      putReference(addList(value));
  });
}

void FieldWriter::putScalar(Place place, const Field& field, int value) {
  const auto [block, offset] = place;
  const std::uint32_t bits = value == field.valueIfSet ? field.mask : 0;
  switch (field.form) {
    case FieldForm::bits16:
      return blocks_.setBits(block, offset, std::uint16_t(bits));
    case FieldForm::bits32:
      return blocks_.setBits(block, offset, bits);
    case FieldForm::uint8:
      return blocks_.putNumber<std::uint8_t>(block, offset, value);
    case FieldForm::uint16:
      return blocks_.putNumber<std::uint16_t>(block, offset, value);
    case FieldForm::int16:
      return blocks_.putNumber<std::int16_t>(block, offset, value);
    case FieldForm::tabSequence:
      return blocks_.putNumber<std::uint16_t>(block, offset, value == 0 ? noTabStop : value);
    case FieldForm::difference32:
      if (const std::uint32_t difference = std::uint32_t(value) - std::uint32_t(field.property->defaultValue); difference != 0)
        blocks_.put(block, offset, difference);
      return;
    case FieldForm::index32:
      return blocks_.putNumber<std::int32_t>(block, offset, std::int64_t(value) - 1);
    default:
      return blocks_.putNumber<std::int32_t>(block, offset, value);
  }
}

// An empty text has a block only if the statement needs the keyword, as a check box needs its "checkbox.off".
Reference FieldWriter::addText(const PropertyEntry& property, const Record& holder, const std::string& text) {
  const PropertyOptions& options = property.options;
  const bool isMandatory = options.has(PropertyFlag::required) || options.has(PropertyFlag::alwaysWritten);
  const bool isNeeded = isMandatory && (!options.writeCondition || options.writeCondition(vantile_, holder));
  return isNeeded || !text.empty() ? blocks_.addText(text) : 0;
}

// Appends the parsed arguments to the hyperlink record, and returns their source text.
Reference FieldWriter::addLinkArguments(Reference link, const VnLinkArguments& arguments) {
  blocks_.sizeList(link, linkArgumentList, arguments.values.size());
  for (std::size_t i = 0; i < arguments.values.size(); ++i) {
    blocks_.put(link, linkArgumentList.entry(i), blocks_.addText(arguments.values[i].name));
    blocks_.put(link, linkArgumentList.entry(i) + pair_entry::linkValue, addExpression(arguments.values[i].value));
  }
  return arguments.source.empty() ? 0 : blocks_.addText(arguments.source);
}

// A sort order that could not be parsed is stored as a single key with the whole text.
Reference FieldWriter::addList(const VnSortList& sort) {
  if (sort.keys.empty() && sort.source.empty()) return 0;

  const Reference list = blocks_.addList(pairList, std::max<std::size_t>(sort.keys.size(), 1));
  if (sort.keys.empty()) blocks_.put(list, pairList.entry(0), nodes_.addDeferred(sort.source));
  for (std::size_t i = 0; i < sort.keys.size(); ++i) {
    blocks_.put(list, pairList.entry(i), addExpression(sort.keys[i].expression));
    blocks_.put<std::uint8_t>(list, pairList.entry(i) + pair_entry::isDescending, sort.keys[i].descending);
  }
  return list;
}

Reference FieldWriter::addList(const VnNestArguments& arguments) {
  if (arguments.values.empty()) return 0;

  const Reference list = blocks_.addList(referenceList, arguments.values.size());
  for (std::size_t i = 0; i < arguments.values.size(); ++i) blocks_.put(list, referenceList.entry(i), addExpression(arguments.values[i]));
  return list;
}

Reference FieldWriter::addList(const std::vector<std::string>& texts) {
  if (texts.empty()) return 0;

  const Reference list = blocks_.addList(referenceList, texts.size());
  for (std::size_t i = 0; i < texts.size(); ++i) blocks_.put(list, referenceList.entry(i), blocks_.addText(texts[i]));
  return list;
}

Reference FieldWriter::addList(const std::vector<VnRetrieveArgument>& arguments) {
  if (arguments.empty()) return 0;

  const Reference list = blocks_.addList(pairList, arguments.size());
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::size_t entry = pairList.entry(i);
    blocks_.put(list, entry, blocks_.addText(arguments[i].name));
    blocks_.put(list, entry + pair_entry::type, std::uint16_t(arguments[i].type));
    blocks_.put<std::uint16_t>(list, entry + pair_entry::isList, arguments[i].isList);
  }
  return list;
}

Reference FieldWriter::addList(const std::vector<VnUpdateArgument>& arguments) {
  if (arguments.empty()) return 0;

  const Reference list = blocks_.addList(method_argument::list, arguments.size());
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const VnUpdateArgument& argument = arguments[i];
    const std::size_t entry = method_argument::list.entry(i);
    blocks_.put(list, entry + method_argument::kind, std::uint8_t(argument.kind));
    blocks_.put(list, entry + method_argument::name, blocks_.addText(argument.name));
    blocks_.put(list, entry + method_argument::expression, addExpression(argument.expression));
    if (!argument.source.empty()) blocks_.put(list, entry + method_argument::source, blocks_.addText(argument.source));
    if (argument.kind != VnUpdateArgument::Kind::column) continue;

    blocks_.put(list, entry + method_argument::direction, std::uint8_t(argument.direction));
    blocks_.put(list, entry + method_argument::column, std::uint16_t(argument.column));
    blocks_.put(list, entry + method_argument::version, std::uint16_t(argument.version));
  }
  return list;
}

}  // namespace vn::image
