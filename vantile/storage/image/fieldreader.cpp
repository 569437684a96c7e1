#include "vantile/storage/image/fieldreader.h"

#include <cstdint>
#include <memory>

#include "hostapi/quoting.h"
#include "vantile/expr/opcode.h"
#include "vantile/storage/image/offsets.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/writtennumbers.h"

namespace vn::image {

namespace {

std::vector<std::string> textsOf(const Block& list) {
  std::vector<std::string> texts(list.count(referenceList));
  for (std::size_t i = 0; i < texts.size(); ++i) texts[i] = list.text(referenceList.entry(i));
  return texts;
}

// Returns an attribute that has only its source text, which is all that formatting needs.
template <class AttrType>
AttrType storedAttribute(const Block& node) {
  return AttrType(std::make_shared<const AttrValue>(AttrValue{.source = std::string(node.text(value_node::source))}));
}

}  // namespace

void FieldReader::read(std::string& out, const Block& block, const RecordLayout& layout, Defaults defaults,
                       std::string_view keywordPrefix) {
  if (block.bytes().size() < layout.size) return blocks_.fail();

  for (const Field& field : layout.fields) {
    // The image is older than this field.
    if (field.offset >= block.bytes().size()) continue;

    if (!field.target)
      readProperty(field.isSetting ? settings_ : out, block, field, defaults, keywordPrefix);
    else if (block.reference(field.offset) != 0)
      read(out, block.follow(field.offset), *field.target, defaults, keywordPrefix);
  }
}

void FieldReader::readProperty(std::string& out, const Block& block, const Field& field, Defaults defaults,
                               std::string_view keywordPrefix) {
  const PropertyEntry& property = *field.property;
  const auto append = [&](std::string_view value) { out.append(keywordPrefix).append(property.name).append("=").append(value) += ' '; };

  if (field.form == FieldForm::reference) {
    if (block.reference(field.offset) == 0) return;

    // The texts of this list are formatted together with their keywords.
    if (property.hasType<std::vector<std::string>>())
      out += formatValue(anyVantile_, property, textsOf(block.follow(field.offset)));
    else if (const std::string value = referencedValue(block, field); !value.empty())
      append(value);
    return;
  }

  const std::optional<int> value = readScalar(block, field);
  if (!value) return;
  if (!property.isScalar) return append(std::to_string(columnNumber(*value)));

  const bool isDefaultWritten = defaults == Defaults::written && property.options.has(PropertyFlag::alwaysWritten);
  if (*value == property.defaultValue && !isDefaultWritten) return;

  const std::string text = formatScalar(anyVantile_, property, *value);
  append(isQuoted(property) ? vm::quoteWithTildes(text) : text);
}

// Returns nullopt for a clear bit of an enumeration, which says nothing about the value.
std::optional<int> FieldReader::readScalar(const Block& block, const Field& field) {
  switch (field.form) {
    case FieldForm::uint8:
      return block.get<std::uint8_t>(field.offset);
    case FieldForm::int16:
      return block.get<std::int16_t>(field.offset);
    case FieldForm::uint16:
    case FieldForm::tabSequence:
      return block.get<std::uint16_t>(field.offset);
    case FieldForm::int32:
      return block.get<std::int32_t>(field.offset);
    case FieldForm::difference32:
      return int(block.get<std::uint32_t>(field.offset) + std::uint32_t(field.property->defaultValue));
    case FieldForm::index32:
      return int(block.get<std::uint32_t>(field.offset) + 1);
    default:
      break;
  }

  const std::uint32_t word =
      field.form == FieldForm::bits16 ? block.get<std::uint16_t>(field.offset) : block.get<std::uint32_t>(field.offset);
  if (word & field.mask) return field.valueIfSet;
  if (field.property->hasType<bool>()) return !field.valueIfSet;
  return std::nullopt;
}

// Returns the value as a definition gives it, or an empty text for a list without entries.
std::string FieldReader::referencedValue(const Block& block, const Field& field) {
  const PropertyEntry& property = *field.property;
  if (property.hasType<std::string>() || property.hasType<VnLinkArguments>()) {
    const bool isLink = property.hasType<VnLinkArguments>();
    const std::string text = isLink ? linkArguments(block, field.offset).source : std::string(block.text(field.offset));
    return isQuoted(property) ? vm::quoteWithTildes(text) : text;
  }

  const Block target = block.follow(field.offset);
  if (property.hasType<VnSortList>() || property.hasType<VnGroupSort>()) return vm::quoteWithTildes(sortText(target));
  if (property.hasType<VnNestArguments>()) return formatValue(anyVantile_, property, nestArguments(target));
  if (property.hasType<std::vector<VnRetrieveArgument>>()) return formatValue(anyVantile_, property, retrieveArguments(target));
  if (property.hasType<std::vector<VnUpdateArgument>>()) return formatValue(anyVantile_, property, updateArguments(target));
  return property.visitMember([&]<class T>(T Record::*) -> std::string {
    if constexpr (std::is_base_of_v<VnAttr, T>) return vm::quoteWithTildes(uncompiled<T>(target)->source);
    blocks_.fail();
    return {};
  });
}

std::string FieldReader::keyText(const Block& node) {
  if (node.reference(value_node::source) != 0) return uncompiled(node)->source;

  const Block expression = node.follow(value_node::expression);
  const auto code = OpCode(expression.get<std::uint16_t>(0));
  if (code < OpCode::columnNumber || code > OpCode::columnDate) blocks_.fail();
  return "#" + std::to_string(columnNumber(expression.get<std::uint16_t>(value_node::referencedColumn)));
}

std::string FieldReader::sortText(const Block& list) {
  std::string text;
  const std::size_t count = list.count(pairList);
  for (std::size_t i = 0; i < count; ++i) {
    const Block key = list.follow(pairList.entry(i));

    // A sort order that could not be parsed is stored as one key with the whole text.
    const bool isDeferred = key.get<std::uint8_t>(value_node::flags) & value_node::deferred;
    if (count == 1 && isDeferred && key.get<std::uint16_t>(value_node::code) == value_node::textCode) return keyText(key);

    if (i > 0) text += ", ";
    text += keyText(key) + (list.get<std::uint8_t>(pairList.entry(i) + pair_entry::isDescending) ? " D" : " A");
  }
  return text;
}

template <class T>
void FieldReader::renumber(T& value) const {
  const auto numberInText = [this](int entry) { return entry > 0 && entry < std::ssize(columnNumbers_) ? columnNumbers_[entry] : entry; };
  WrittenNumbers{numberInText}(value);
}

template <class AttrType>
AttrType FieldReader::uncompiled(const Block& node) {
  auto attribute = storedAttribute<AttrType>(node);
  renumber(attribute);
  return attribute;
}

VnLinkArguments FieldReader::linkArguments(const Block& link, std::size_t sourceOffset) {
  VnLinkArguments arguments{std::string(link.text(sourceOffset)), {}};
  for (std::size_t i = 0; i < link.count(linkArgumentList); ++i) {
    const std::size_t entry = linkArgumentList.entry(i);
    arguments.values.push_back({std::string(link.text(entry)), storedAttribute<AnyAttr>(link.follow(entry + pair_entry::linkValue))});
  }
  renumber(arguments);
  return arguments;
}

VnNestArguments FieldReader::nestArguments(const Block& list) {
  VnNestArguments arguments{std::vector<AnyAttr>(list.count(referenceList))};
  for (std::size_t i = 0; i < arguments.values.size(); ++i) arguments.values[i] = uncompiled(list.follow(referenceList.entry(i)));
  return arguments;
}

std::vector<VnRetrieveArgument> FieldReader::retrieveArguments(const Block& list) {
  std::vector<VnRetrieveArgument> arguments(list.count(pairList));
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::size_t entry = pairList.entry(i);
    const int type = list.get<std::uint16_t>(entry + pair_entry::type);
    if (type < VNT_CHAR || type > VNT_TIME) {
      blocks_.fail();
      return {};
    }
    arguments[i] = {std::string(list.text(entry)), VnType(type), list.get<std::uint16_t>(entry + pair_entry::isList) != 0};
  }
  return arguments;
}

std::vector<VnUpdateArgument> FieldReader::updateArguments(const Block& list) {
  std::vector<VnUpdateArgument> arguments(list.count(method_argument::list));
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    VnUpdateArgument& argument = arguments[i];
    const std::size_t entry = method_argument::list.entry(i);
    argument.name = list.text(entry + method_argument::name);
    argument.kind = VnUpdateArgument::Kind(list.get<std::uint8_t>(entry + method_argument::kind));
    argument.source = list.text(entry + method_argument::source);
    argument.direction = VnUpdateArgument::Direction(list.get<std::uint8_t>(entry + method_argument::direction));
    argument.version = VnUpdateArgument::Version(list.get<std::uint16_t>(entry + method_argument::version));
    if (argument.kind == VnUpdateArgument::Kind::expression)
      argument.expression = uncompiled(list.follow(entry + method_argument::expression));
  }
  return arguments;
}

int FieldReader::columnNumber(std::size_t entry) {
  if (entry > 0 && entry < columnNumbers_.size()) return columnNumbers_[entry];

  blocks_.fail();
  return 0;
}

bool FieldReader::displaysOmittedColumn(const Block& object, const RecordLayout& layout) {
  for (const Field& field : layout.fields)
    if (field.property && field.property->hasType<VnColumnNumber>()) return columnNumber(*readScalar(object, field)) == 0;
  return false;
}

}  // namespace vn::image
