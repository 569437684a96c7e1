#include "vantile/syntax/propertylist.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

#include "hostapi/quoting.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

namespace {

constexpr int maxListIndex = 1000;

// Parses the optional "(2)" in "crosstabdata(2)=".
bool parseListIndex(SyntaxContext& context, const PropertyEntry& property) {
  if (!property.hasType<std::vector<std::string>>() || !context.tokens.take(TokenKind::openParen)) return true;

  const auto index = context.tokens.takeSignedInteger();
  if (!index || *index < 0 || *index > maxListIndex) return false;

  context.listIndex = int(*index);
  return context.tokens.take(TokenKind::closeParen).has_value();
}

// Works out which edit style the keywords of a column statement select; PropertyFlag::editStyle explains the rules. A style is identified
// by its group in the property table. Storing a value switches the column to the value's style, so the keywords that may accompany another
// style are put aside until the end of the statement, when the style is known.
class EditStyleParser {
 public:
  EditStyleParser(SyntaxContext& context, const PropertyTable& table, Record& record) : context_(context), table_(table), record_(record) {}

  // Parses the value of a property that belongs to an edit style.
  bool parse(const PropertyEntry& property) {
    const Property* const style = property.editStyle;
    if (property.options.has(PropertyFlag::selectsNoStyle)) return postpone(property);

    if (property.options.has(PropertyFlag::overridesPlainEdit)) {
      overriding_ = style;
      return postpone(property);
    }

    if (property.options.has(PropertyFlag::sharedByStyles)) {
      if (selected_ && !hasKeyword(*selected_, property.definition->name)) return refuseOtherStyle(property);
      fallback_ = style;
      return postpone(property);
    }

    const Property* const previous = selected_ ? selected_ : overriding_;
    if (previous && previous != style) return refuseOtherStyle(property);
    selected_ = style;
    return parseProperty(context_, property, &record_);
  }

  // Stores the postponed values that belong to the final style, and returns that style, or null if no keyword has selected any.
  const Property* finish() {
    const Property* style = selected_ ? selected_ : fallback_;
    if (overriding_ && (!selected_ || selected_ == plainEdit())) style = overriding_;

    for (const PostponedValue& postponed : postponed_) {
      if (postponed.property->editStyle != style) continue;

      Tokenizer tokens(postponed.text);
      SyntaxContext valueContext{tokens, context_.vantile, context_.attributes, context_.mode};
      parseProperty(valueContext, *postponed.property, &record_);
    }
    return style;
  }

 private:
  struct PostponedValue {
    const PropertyEntry* property;
    std::string_view text;
  };

  bool refuseOtherStyle(const PropertyEntry& property) {
    context_.explain(property.name + " belongs to another edit style than the properties before it");
    return false;
  }

  bool postpone(const PropertyEntry& property) {
    const std::size_t begin = context_.tokens.position();
    if (!parseProperty(context_, property, nullptr)) return false;

    postponed_.push_back({&property, context_.tokens.slice(begin, context_.tokens.position())});
    return true;
  }

  bool hasKeyword(const Property& style, std::string_view name) const {
    for (std::size_t i = 0; i < style.groupRows.size(); ++i)
      if (style.groupRows[i].name == name) return true;
    return false;
  }

  // The plain edit is the first style in the table.
  const Property* plainEdit() const { return std::ranges::find_if(table_.entries(), &PropertyEntry::editStyle)->editStyle; }

  SyntaxContext& context_;
  const PropertyTable& table_;
  Record& record_;

  // The styles of the last ordinary keyword, of the last overridesPlainEdit keyword, and of the last sharedByStyles keyword.
  const Property* selected_ = nullptr;
  const Property* overriding_ = nullptr;
  const Property* fallback_ = nullptr;

  std::vector<PostponedValue> postponed_;
};

// Returns the word that begins with the token, such as "-1" or "header[9]".
std::string wordAt(const SyntaxContext& context, const Token& token) {
  const std::string_view rest = context.tokens.slice(token.begin, std::string::npos);
  return std::string(rest.substr(0, rest.find_first_of(" \t\r\n),", token.end - token.begin)));
}

// Explains why a value was refused whose first token is `value`.
std::string mistakeIn(const SyntaxContext& context, const PropertyEntry& property, const Token& value) {
  const std::string& name = property.name;
  if (value.kind == TokenKind::unterminatedString) return "the closing quote is missing";
  if (isQuoted(property)) return name + (value.kind == TokenKind::string ? " cannot have this value" : " needs quotes");

  const auto isValid = [&](const std::string& text) {
    Tokenizer tokens(text);
    SyntaxContext valueContext{tokens, context.vantile, context.attributes, context.mode};
    return parseProperty(valueContext, property, nullptr);
  };
  if (value.kind == TokenKind::openParen) {
    const std::string_view rest = context.tokens.slice(value.begin, std::string::npos);
    const std::string list(rest.substr(0, rest.find(')')));
    if (isValid("(" + list + "))")) return name + " needs another pair of parentheses";
    return name + " cannot contain " + wordAt(context, context.tokens.peek());
  }
  if (value.kind != TokenKind::string) {
    const std::string word = wordAt(context, value);
    return name + (isValid("(" + word + ")") ? " needs parentheses" : " cannot be " + word);
  }
  if (isValid(std::string(value.text))) return name + " must have no quotes";
  return name + (isValid("(" + vm::quoteWithTildes(value.text) + ")") ? " needs parentheses" : " cannot have this value");
}

// Explains why a list of properties cannot continue with this word. A word with a parenthesis may begin the next statement.
std::string mistakeAtUnknownProperty(const SyntaxContext& context, const Token& keyword) {
  const std::string word(keyword.text);
  const bool hasParenthesis = context.tokens.peek().kind == TokenKind::openParen;
  return "there is no property " + word + " here" + (hasParenthesis ? ", or a closing parenthesis is missing before " + word : "");
}

// Explains why a list of properties ends before a token that is no keyword.
std::string mistakeAtEndOfList(const Token& next) {
  if (next.kind == TokenKind::end) return "a closing parenthesis is missing";
  if (next.text == ",") return "properties are separated by blanks, not by commas";
  return "a property or a closing parenthesis must follow";
}

bool isAllowedInStyle(const PropertyEntry& property, int presentationStyle) {
  return !property.options.has(presentationStyle == richTextStyle ? PropertyFlag::notInRichText : PropertyFlag::richTextOnly);
}

}  // namespace

std::optional<GivenProperties> parseProperties(SyntaxContext& context, const PropertyTable& table, Record& record) {
  GivenProperties given(table);
  EditStyleParser editStyleParser(context, table, record);

  // The "vantile(" statement sets the presentation style itself, so it accepts the keywords of all styles.
  const bool isStyleKnown = &table != &vantileProperties();

  while (const auto keyword = context.tokens.take(TokenKind::word)) {
    const PropertyEntry* const property = table.find(keyword->text);
    if (!property || (isStyleKnown && !isAllowedInStyle(*property, context.vantile.processing))) {
      context.explain(mistakeAtUnknownProperty(context, *keyword));
      return std::nullopt;
    }
    if (!parseListIndex(context, *property) || !context.tokens.take(TokenKind::symbol, "=")) {
      context.explain("= must follow " + property->name);
      return std::nullopt;
    }

    if (property->options.has(PropertyFlag::followsId) && !given.contains("id")) {
      context.explain("id must come before " + property->name);
      return std::nullopt;
    }

    const Token value = context.tokens.peek();
    const bool isValid = property->editStyle ? editStyleParser.parse(*property) : parseProperty(context, *property, &record);
    if (!isValid) {
      if (context.mistake.empty()) context.explain(mistakeIn(context, *property, value));
      return std::nullopt;
    }
    given.insert(*property);
  }

  if (const Token& next = context.tokens.peek(); next.kind != TokenKind::closeParen) context.explain(mistakeAtEndOfList(next));

  const Property* const editStyle = editStyleParser.finish();
  for (const PropertyEntry& property : table.entries()) {
    const bool isRequired = property.options.has(PropertyFlag::required) && (!property.editStyle || property.editStyle == editStyle);
    if (isRequired && !given.contains(property)) {
      context.explain(property.name + " is missing");
      return std::nullopt;
    }
  }
  return given;
}

}  // namespace vn
