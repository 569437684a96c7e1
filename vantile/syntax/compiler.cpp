#include "vantile/syntax/compiler.h"

#include "vantile/expr/parser.h"
#include "vantile/record/messages.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/finish.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/statements.h"

namespace vn {

namespace {

constexpr int oldestRelease = 2, newestRelease = 8;
constexpr std::string_view exportMark = "$KQExport";
constexpr int maxIndex = 1000;  // of a text in a list

int readRelease(vm::Tokenizer& in) {
  if (!in.take(TokenKind::word, "release")) return 0;
  const auto release = parseIntegerValue(in);
  return release && in.take(TokenKind::symbol, ";") ? *release : 0;
}

// Lines that a program puts before a definition it exports. False: the last of them never ends.
bool skipExportLines(std::string_view& text) {
  while (text.starts_with(exportMark)) {
    const std::size_t end = text.find('\n');
    if (end == std::string_view::npos) return false;
    text.remove_prefix(end + 1);
  }
  return true;
}

bool readIndex(SyntaxContext& from, const Entry& property) {
  const bool isList = std::holds_alternative<std::vector<std::string> Record::*>(property.definition->member);
  if (!isList || !from.in.take(TokenKind::openParen)) return true;
  const auto index = from.in.takeSignedNumber(true);
  if (!index || *index < 0 || *index > maxIndex) return false;
  from.index = int(*index);
  return from.in.take(TokenKind::closeParen).has_value();
}

// Some properties come in families, of which a record has one: the first keyword chooses it.
class Family {
 public:
  enum Answer { refused, dropped, kept };
  Answer ask(const PropertyTable& table, const Entry& property) {
    if (!property.family || property.family == chosen_) return kept;
    const bool isBeside = property.options.is(options::beside);
    if (!chosen_) {
      if (!isBeside) chosen_ = property.family;
      return kept;
    }
    return isBeside && isShared(table, property) ? dropped : refused;
  }
  bool isRival(const Entry& property) const { return property.family && property.family != chosen_; }

 private:
  // A keyword that several families have is refused beside one that has it not.
  bool isShared(const PropertyTable& table, const Entry& property) const {
    bool isCommon = false;
    for (const Entry& other : table.entries())
      if (other.family && other.family != property.family && other.definition->name == property.definition->name) {
        if (other.family == chosen_) return true;
        isCommon = true;
      }
    return !isCommon;
  }

  const Property* chosen_ = nullptr;
};

}  // namespace

std::optional<std::vector<bool>> parseProperties(SyntaxContext& from, const PropertyTable& table, Record& record) {
  const auto entries = table.entries();
  std::vector<bool> given(entries.size());
  const bool isRichText = from.vantile.processing == richTextStyle;
  const bool isStyleKnown = &table != &vantileProperties();  // which says itself what style it is
  Family family;
  while (const auto word = from.in.take(TokenKind::word)) {
    const Entry* property = table.find(word->text);
    if (!property || (isStyleKnown && property->options.is(isRichText ? options::inBands : options::inDocuments))) return std::nullopt;
    if (!readIndex(from, *property) || !from.in.take(TokenKind::symbol, "=")) return std::nullopt;
    const auto answer = family.ask(table, *property);
    if (answer == Family::refused || !parseProperty(from, *property, answer == Family::kept ? &record : nullptr)) return std::nullopt;
    given[property - entries.data()] = true;
  }
  for (std::size_t i = 0; i < entries.size(); ++i)
    if (!given[i] && entries[i].options.is(options::required) && !family.isRival(entries[i])) return std::nullopt;
  return given;
}

bool wasGiven(const PropertyTable& table, const std::vector<bool>& given, std::string_view keyword) {
  const Entry* property = table.find(keyword);
  return property && given[property - table.entries().data()];
}

CompileResult compileSyntax(std::string_view text, vm::HostContext* host) {
  if (text.empty()) return {};
  CompileResult compiled{std::make_unique<VnInstance>()};
  VnInstance& vantile = *compiled.vantile;
  vantile.host = host;
  vantile.noUserPrompt = host && host->noPrompts;

  const bool isWhole = skipExportLines(text);
  vm::Tokenizer in(text);
  const int release = isWhole ? readRelease(in) : 0;
  if (release < oldestRelease || release > newestRelease) return {nullptr, message(Message::wrongRelease)};

  AttributePool values;
  SyntaxContext from{in, vantile, values};
  while (!in.take(TokenKind::end))
    if (!parseStatement(from)) return {nullptr, message(Message::incorrectSyntax, {long(in.line()), long(in.column())})};
  finishDefinition(vantile, values);
  return compiled;
}

VnObject* createObject(VnInstance& vantile, vm::Tokenizer& in) {
  AttributePool values;
  SyntaxContext from{in, vantile, values, false};
  const auto type = takeObjectKeyword(in);
  if (!type || !in.take(TokenKind::openParen)) return nullptr;
  auto object = parseObject(from, *type);
  if (!object || !in.take(TokenKind::closeParen) || (!object->name.empty() && vantile.findObject(object->name))) return nullptr;
  values.compilePending(*makeNameResolver(vantile));
  values.useDefaultsForErrors();
  addDefaultFormats(values, vantile, *object);
  return &placeObject(vantile, std::move(object));
}

}  // namespace vn
