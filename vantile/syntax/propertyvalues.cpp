#include "vantile/syntax/propertyvalues.h"

#include "mbcs/mbcs.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/member.h"
#include "vantile/syntax/wordchoices.h"

namespace vn {

namespace {

constexpr WordChoice<bool> switches[] = {{"yes", true}, {"no", false}, {"true", true}, {"false", false}};

template <class Choice>
constexpr int choices = 0;
template <>
constexpr WordChoice<SlideUp> choices<SlideUp>[] = {{"no", SlideUp::no},
                                                    {"allabove", SlideUp::allAbove},
                                                    {"directlyabove", SlideUp::directlyAbove},
                                                    {"false", SlideUp::no},
                                                    {"off", SlideUp::no},
                                                    {"0", SlideUp::no}};
template <>
constexpr WordChoice<TextCase> choices<TextCase>[] = {{"any", TextCase::any}, {"upper", TextCase::upper}, {"lower", TextCase::lower}};
template <>
constexpr WordChoice<LabelShape> choices<LabelShape>[] = {{"oval", LabelShape::oval},
                                                          {"ellipse", LabelShape::oval},
                                                          {"rectangle", LabelShape::rectangle},
                                                          {"roundrectangle", LabelShape::roundRectangle}};
template <>
constexpr WordChoice<MethodType> choices<MethodType>[] = {{"SQL", MethodType::sql}, {"SP", MethodType::procedure}};
template <>
constexpr WordChoice<DataStorage> choices<DataStorage>[] = {{"memory", DataStorage::memory}, {"disk", DataStorage::disk}};

template <class T>
concept Choice = std::is_enum_v<T>;

bool read(SyntaxContext& from, const Entry& property, bool& value) {
  if (property.options.is(options::digit)) {
    const auto number = parseIntegerValue(from.in);
    value = number.value_or(0) != 0;
    return number.has_value();
  }
  if (!parseChoice(from.in, switches, value)) return false;
  if (property.options.is(options::inverse)) value = !value;
  return true;
}
bool read(SyntaxContext& from, const Entry& property, int& value) {
  const auto number = parseIntegerValue(from.in);
  value = number.value_or(0);
  return number && *number >= property.options.low && *number <= property.options.high;
}
bool read(SyntaxContext& from, const Entry&, char& value) {
  const auto text = from.in.take(TokenKind::string);
  if (!text || text->text.size() != 1) return false;
  value = text->text[0];
  return true;
}
bool read(SyntaxContext& from, const Entry& property, std::string& value) {
  const bool isWord = property.options.is(options::word);
  const auto text = from.in.take(isWord ? TokenKind::word : TokenKind::string);
  if (text) value = isWord ? mbcs::lower(text->text) : std::string(text->text);
  return text.has_value();
}
template <Choice T>
bool read(SyntaxContext& from, const Entry&, T& value) {
  return parseChoice(from.in, choices<T>, value);
}
template <AttrKind Kind>
bool read(SyntaxContext& from, const Entry&, Attr<Kind>& value) {
  const auto text = from.in.take(TokenKind::string);
  if (text) value = Attr<Kind>(from.values.intern(Kind, std::string(text->text)));
  return text.has_value();
}

std::string show(const VnInstance&, const Entry& property, bool value) {
  if (property.options.is(options::digit)) return value ? "1" : "0";
  return value != property.options.is(options::inverse) ? "yes" : "no";
}
std::string show(const VnInstance&, const Entry&, int value) { return std::to_string(value); }
std::string show(const VnInstance&, const Entry&, char value) { return value ? std::string(1, value) : std::string(); }
std::string show(const VnInstance&, const Entry&, const std::string& value) { return value; }
template <Choice T>
std::string show(const VnInstance&, const Entry&, T value) {
  return std::string(wordFor(choices<T>, value));
}
std::string show(const VnInstance&, const Entry&, const VnAttr& value) { return value ? value->source : std::string(); }

// Most values replace the one before; columns and crosstab texts join those that are there.
template <class T>
void store(SyntaxContext&, T& member, T&& value) {
  member = std::move(value);
}
void store(SyntaxContext&, std::vector<VnColumn>& columns, std::vector<VnColumn>&& more) {
  std::move(more.begin(), more.end(), std::back_inserter(columns));
}
void store(SyntaxContext& from, std::vector<std::string>& texts, std::vector<std::string>&& text) {
  if (texts.size() <= std::size_t(from.index)) texts.resize(from.index + 1);
  texts[from.index] = std::move(text.front());
}

}  // namespace

bool parseProperty(SyntaxContext& from, const Entry& property, Record* record) {
  return withMember(property, [&]<class T>(T Record::*member) {
    T value{};
    if (!read(from, property, value) || (from.accept && !from.accept())) return false;
    if (!record || property.options.is(options::ignored)) return true;
    if (Record* holder = property.holderIn(*record, true)) store(from, holder->*member, std::move(value));
    return true;
  });
}

std::optional<std::string> formatProperty(const VnInstance& vantile, const Entry& property, const Record& record) {
  const Record* holder = property.holderIn(record);
  if (!holder) return std::nullopt;
  return withMember(property, [&]<class T>(T Record::*member) -> std::optional<std::string> {
    std::string text = show(vantile, property, holder->*member);
    if constexpr (std::is_base_of_v<VnAttr, T>)
      if (holder->*member) return text;
    if (text.empty()) return std::nullopt;
    return text;
  });
}

bool hasDefaultValue(const Entry& property, const Record& record) {
  const Record* holder = property.holderIn(record);
  return holder && withMember(property, [&]<class T>(T Record::*member) {
           if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) return int(holder->*member) == property.defaultValue;
           return false;
         });
}

bool isQuoted(const Entry& property) {
  return withMember(property, [&]<class T>(T Record::*) {
    if (std::is_same_v<T, std::string>) return !property.options.is(options::word);
    return std::is_base_of_v<VnAttr, T> || std::is_same_v<T, char> || std::is_same_v<T, VnSortList> || std::is_same_v<T, VnGroupSort> ||
           std::is_same_v<T, VnLinkArguments>;
  });
}

std::string escapeWithTildes(std::string_view text, std::string_view marks) {
  if (text.find_first_of(marks) == std::string_view::npos) return std::string(text);
  std::string escaped;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t size = mbcs::charSize(text, at);
    if (size == 1 && marks.find(text[at]) != std::string_view::npos) escaped += '~';
    escaped += text.substr(at, size);
    at += size;
  }
  return escaped;
}

}  // namespace vn
