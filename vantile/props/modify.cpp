#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "vantile/children/lists.h"
#include "vantile/crosstab/expand.h"
#include "vantile/expr/dependents.h"
#include "vantile/expr/expression.h"
#include "vantile/props/modification.h"
#include "vantile/props/props.h"
#include "vantile/props/tables/crosstab.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/labelsettings.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/livedocument.h"
#include "vantile/record/messages.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/input/previewmode.h"
#include "vantile/window/painting/timer.h"
#include "vantile/window/scrolling/invalidate.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

// Takes everything up to the parenthesis that matches the next token.
std::optional<AssignedValue> takeParenthesizedValue(Tokenizer& tokens) {
  const std::size_t begin = tokens.position();
  std::size_t end = begin;
  int depth = 0;
  do {
    const Token token = tokens.next();
    if (token.kind == TokenKind::end) return std::nullopt;
    if (token.kind == TokenKind::openParen) ++depth;
    if (token.kind == TokenKind::closeParen) --depth;
    end = token.end;
  } while (depth > 0);

  if (const auto integer = parseWholeInteger(tokens.slice(begin + 1, end - 1))) return AssignedValue{std::to_string(*integer)};
  return AssignedValue{.text = std::string(tokens.slice(begin, end)), .isList = true};
}

// A plain value, such as -52 or #,##0, need not be a single token.
std::optional<AssignedValue> takePlainValue(Tokenizer& tokens) {
  const std::string_view rest = tokens.rest();
  const std::string_view text = rest.substr(0, rest.find_first_of(" \t\r\n\"'()"));
  if (text.empty()) return std::nullopt;

  Token afterValue = tokens.peek();
  afterValue.begin += text.size();
  tokens.rewindTo(afterValue);
  return AssignedValue{std::string(text)};
}

std::optional<AssignedValue> takeAssignedValue(Tokenizer& tokens) {
  if (const auto quoted = tokens.take(TokenKind::string)) return AssignedValue{std::string(quoted->text)};
  return tokens.peek().kind == TokenKind::openParen ? takeParenthesizedValue(tokens) : takePlainValue(tokens);
}

// Runs the next statement. If it fails, `errorOffset` is where the offending part starts.
bool runStatement(Modification& modification, Tokenizer& tokens, std::size_t& errorOffset) {
  errorOffset = tokens.position();
  const bool isCreate = tokens.take(TokenKind::word, "create");
  const bool isDestroy = !isCreate && tokens.take(TokenKind::word, "destroy");
  if (isCreate || isDestroy) {
    modification.invalidateResults();
    return isCreate ? runCreateStatement(modification, tokens) : runDestroyStatement(modification, tokens);
  }

  const auto property = takeProperty(tokens, modification.vantile);
  if (!property) return false;

  errorOffset = tokens.position();
  if (!tokens.take(TokenKind::symbol, "=")) return false;

  errorOffset = tokens.position();
  if (property->runtime && hasAny(property->runtime->effects, Effects::crosstab)) modification.lastCrosstabStatement = errorOffset;
  const auto value = takeAssignedValue(tokens);
  return value && setProperty(modification, *property, *value);
}

std::string syntaxErrorMessage(std::string_view statements, std::size_t offset) {
  const std::string_view before = statements.substr(0, offset);
  const std::size_t lastLineBreak = before.rfind('\n');
  const std::size_t lineStart = lastLineBreak == before.npos ? 0 : lastLineBreak + 1;
  const long line = 1 + std::ranges::count(before, '\n');
  return message(Message::incorrectSyntax, {line, long(offset - lineStart + 1)});
}

// What decides whether, and how often, the window's timer repaints the objects that display the time.
struct TimerSettings {
  explicit TimerSettings(VnInstance& vantile) : isNeeded(!dependentsOf(vantile).ofClock().empty()), interval(vantile.timerInterval) {}
  bool operator==(const TimerSettings&) const = default;

  bool isNeeded;
  int interval;
};

// The heights of the bands always follow the label settings, and a change of those settings is shown in the preview.
Effects rearrangeLabels(VnInstance& vantile, Effects effects) {
  const bool entersPreview = hasAny(effects, Effects::labels) && !isInPreview(vantile);
  if (entersPreview) switchPreview(vantile, /*on=*/true);
  applyLabelSettings(vantile);
  markDefinitionChanged(vantile);
  return Effects::layout | Effects::bands | (entersPreview ? Effects::device : Effects::none);
}

void applyEffects(const Modification& modification, const TimerSettings& timerBefore) {
  VnInstance& vantile = modification.vantile;
  if (LiveDocument* const document = liveDocumentOf(vantile)) {
    if (hasAny(modification.effects, Effects::editWindows)) prepareLookups(vantile);
    return document->definitionChanged();
  }

  Effects effects = modification.effects;
  if (updateGridTable(vantile)) {
    markDefinitionChanged(vantile);
    effects |= Effects::layout | Effects::names;
  }
  if (vantile.processing == crosstabStyle) {
    crosstab::fitHeadingsToColumns(vantile);
    markDefinitionChanged(vantile);
  }
  if (vantile.processing == labelStyle && effects != Effects::none) effects |= rearrangeLabels(vantile, effects);
  if (hasAny(effects, Effects::editWindows)) {
    prepareLookups(vantile);
    if (layoutDependsOnItems(vantile)) effects |= Effects::layout;
  }

  updateEditorForDefinition(vantile);
  if (TimerSettings(vantile) != timerBefore) startClockTimer(vantile);
  refresh(vantile, effects);
}

}  // namespace

void Modification::noteChange(Effects changeEffects) {
  effects |= changeEffects | Effects::paint;
  vantile.isSyntaxModified = true;

  // The caches are invalidated at once, because they may point to a destroyed object and a later statement of the list may use them.
  mayHaveChangedResults = changeEffects == Effects::paint;
  if (mayHaveChangedResults)
    markAppearanceChanged(vantile);
  else
    markDefinitionChanged(vantile);
}

void Modification::invalidateResults() {
  if (std::exchange(mayHaveChangedResults, false)) markDefinitionChanged(vantile);
}

ModifyResult modify(VnInstance& vantile, std::string_view statements) {
  if (isDefinitionInUse(vantile)) return {.ok = false, .message = message(Message::definitionInUse)};

  Modification modification{.vantile = vantile};
  const TimerSettings timerBefore(vantile);

  Tokenizer tokens(statements);
  bool ok = true;
  std::size_t errorOffset = 0;
  while (ok && tokens.peek().kind != TokenKind::end) ok = runStatement(modification, tokens, errorOffset);

  if (modification.mayHaveChangedResults && dependentsOf(vantile).canReadProperties()) modification.invalidateResults();
  if (hasAny(modification.effects, Effects::crosstab) && !applyCrosstabTexts(vantile, /*isListComplete=*/ok) && ok) {
    ok = false;
    errorOffset = modification.lastCrosstabStatement;
  }
  if (modification.effects != Effects::none) applyEffects(modification, timerBefore);
  if (ok) return {};
  return {.ok = false, .errorOffset = errorOffset, .message = syntaxErrorMessage(statements, errorOffset)};
}

}  // namespace vn
