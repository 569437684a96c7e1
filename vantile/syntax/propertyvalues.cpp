#include "vantile/syntax/propertyvalues.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <type_traits>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "vantile/expr/parser.h"
#include "vantile/record/codetabletext.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/wordchoices.h"
#include "vantile/syntax/writtennumbers.h"

namespace vn {

namespace {

template <class T>
concept Enumeration = std::is_enum_v<T>;

// Each enumeration that is the type of a property specializes this with an array of its words.
template <Enumeration T>
constexpr std::nullptr_t wordsOf = nullptr;

template <>
constexpr WordChoice<SlideUp> wordsOf<SlideUp>[] = {
    {"no", SlideUp::no},
    {"allabove", SlideUp::allAbove},
    {"directlyabove", SlideUp::directlyAbove},
    {"false", SlideUp::no},
    {"off", SlideUp::no},
    {"0", SlideUp::no},
};

template <>
constexpr WordChoice<TextCase> wordsOf<TextCase>[] = {{"any", TextCase::any}, {"upper", TextCase::upper}, {"lower", TextCase::lower}};

template <>
constexpr WordChoice<LabelShape> wordsOf<LabelShape>[] = {
    {"oval", LabelShape::oval},
    {"ellipse", LabelShape::oval},
    {"rectangle", LabelShape::rectangle},
    {"roundrectangle", LabelShape::roundRectangle},
};

template <>
constexpr WordChoice<MethodType> wordsOf<MethodType>[] = {{"SQL", MethodType::sql}, {"SP", MethodType::procedure}};

template <>
constexpr WordChoice<DataStorage> wordsOf<DataStorage>[] = {{"memory", DataStorage::memory}, {"disk", DataStorage::disk}};

// The overloads of parseValue and formatValue for values of one token follow. The others are in compoundvalues.h.

bool parseValue(SyntaxContext& context, const PropertyEntry& property, bool& value) {
  if (property.options.has(PropertyFlag::asDigit)) {
    const auto number = parseIntegerValue(context.tokens);
    value = number.value_or(0) != 0;
    return number.has_value();
  }

  if (!parseChoice(context.tokens, booleanWords, value)) return false;
  if (property.options.has(PropertyFlag::inverted)) value = !value;
  return true;
}

bool parseValue(SyntaxContext& context, const PropertyEntry& property, int& value) {
  const PropertyOptions& options = property.options;
  const auto number = parseIntegerValue(context.tokens);
  if (!number || *number < options.minimum || *number > options.maximum) return false;

  value = options.normalizer ? options.normalizer(*number) : *number;
  return true;
}

bool parseValue(SyntaxContext& context, const PropertyEntry&, char& value) {
  const auto token = context.tokens.take(TokenKind::string);
  if (!token || token->text.size() != 1) return false;

  value = token->text.front();
  return true;
}

bool parseValue(SyntaxContext& context, const PropertyEntry& property, std::string& value) {
  const auto token = context.tokens.take(property.options.has(PropertyFlag::asWord) ? TokenKind::word : TokenKind::string);
  if (!token) return false;

  value = property.options.has(PropertyFlag::lowerCase) ? mbcs::lower(token->text) : std::string(token->text);
  return true;
}

template <Enumeration T>
bool parseValue(SyntaxContext& context, const PropertyEntry&, T& value) {
  return parseChoice(context.tokens, wordsOf<T>, value);
}

template <AttrKind Kind>
bool parseValue(SyntaxContext& context, const PropertyEntry&, Attr<Kind>& value) {
  const auto token = context.tokens.take(TokenKind::string);
  if (!token) return false;

  value = Attr<Kind>(context.attributes.intern(Kind, std::string(token->text)));
  return true;
}

std::string formatValue(const VnInstance&, const PropertyEntry& property, bool value) {
  if (property.options.has(PropertyFlag::asDigit)) return value ? "1" : "0";
  return std::string(wordFor(booleanWords, property.options.has(PropertyFlag::inverted) ? !value : value));
}

std::string formatValue(const VnInstance&, const PropertyEntry&, int value) { return std::to_string(value); }

std::string formatValue(const VnInstance&, const PropertyEntry&, char value) { return value ? std::string(1, value) : std::string(); }

std::string formatValue(const VnInstance&, const PropertyEntry& property, const std::string& value) {
  return property.options.has(PropertyFlag::codeTable) ? formatCodeTable(parseCodeTable(value)) : value;
}

template <Enumeration T>
std::string formatValue(const VnInstance&, const PropertyEntry&, T value) {
  return std::string(wordFor(wordsOf<T>, value));
}

std::string formatValue(const VnInstance&, const PropertyEntry&, const VnAttr& value) { return value ? value->source : std::string(); }

// A value normally replaces the previous one.
template <class T>
void storeValue(const SyntaxContext&, T& member, T&& value) {
  member = std::move(value);
}

// Each "column=" adds a column to the table.
void storeValue(const SyntaxContext&, std::vector<VnColumn>& columns, std::vector<VnColumn>&& newColumns) {
  std::ranges::move(newColumns, std::back_inserter(columns));
}

// Each "crosstabdata=" sets one element of the list.
void storeValue(const SyntaxContext& context, std::vector<std::string>& texts, std::vector<std::string>&& newText) {
  const auto index = std::size_t(context.listIndex);
  if (texts.size() <= index) texts.resize(index + 1);
  texts[index] = std::move(newText.front());
}

}  // namespace

bool parseProperty(SyntaxContext& context, const PropertyEntry& property, Record* record) {
  return property.visitMember([&]<class T>(T Record::*member) {
    T value{};
    if (!parseValue(context, property, value)) return false;
    if (context.acceptValue && !context.acceptValue()) return false;

    if (record && !property.options.has(PropertyFlag::ignored))
      storeValue(context, property.holderIn(*record, IfAbsent::create)->*member, std::move(value));
    return true;
  });
}

bool assignProperty(VnInstance& vantile, const PropertyEntry& property, Record& record, std::string_view valueSyntax) {
  Tokenizer tokens(valueSyntax);
  AttributePool attributes;
  SyntaxContext context{tokens, vantile, attributes, SyntaxContext::Mode::modification};
  context.acceptValue = [&] {
    return tokens.peek().kind == TokenKind::end && attributes.compilePending(*makeNameResolver(vantile)) == ParseOutcome::compiled;
  };
  if (!parseProperty(context, property, &record)) return false;

  context.commitNewBands();
  return true;
}

std::optional<std::string> formatProperty(const VnInstance& vantile, const PropertyEntry& property, const Record& record,
                                          ColumnNumbers numbers) {
  const Record* const holder = property.holderIn(record);
  if (!holder) return std::nullopt;

  return property.visitMember([&]<class T>(T Record::*member) -> std::optional<std::string> {
    std::string text;
    if constexpr (std::is_invocable_v<WrittenNumbers, T&>) {
      T value = holder->*member;
      if (numbers == ColumnNumbers::written) WrittenNumbers{vantile}(value);
      text = formatValue(vantile, property, value);
    } else {
      text = formatValue(vantile, property, holder->*member);
    }

    // Only an attribute can be given as an empty text; for all other types an empty text means that there is no value.
    bool hasValue = !text.empty();
    if constexpr (std::is_base_of_v<VnAttr, T>) hasValue = bool(holder->*member);
    if (!hasValue) return std::nullopt;
    return text;
  });
}

std::string formatScalar(const VnInstance& vantile, const PropertyEntry& property, int value) {
  return property.visitMember([&]<class T>(T Record::*) {
    if constexpr (ScalarValue<T>) return formatValue(vantile, property, T(value));
    return std::string();
  });
}

bool isQuoted(const PropertyEntry& property) {
  return property.visitMember([&]<class T>(T Record::*) {
    if (std::is_same_v<T, std::string>) return !property.options.has(PropertyFlag::asWord);
    return std::is_base_of_v<VnAttr, T> || std::is_same_v<T, char> || std::is_same_v<T, VnSortList> || std::is_same_v<T, VnGroupSort> ||
           std::is_same_v<T, VnLinkArguments>;
  });
}

bool hasDefaultValue(const PropertyEntry& property, const Record& record) {
  const Record* const holder = property.holderIn(record);
  if (!holder) return false;

  return property.visitMember([&]<class T>(T Record::*member) {
    if constexpr (ScalarValue<T>) return int(holder->*member) == property.defaultValue;
    return false;
  });
}

}  // namespace vn
