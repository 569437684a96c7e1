#include "vantile/expr/dependents.h"
#include "vantile/props/modification.h"
#include "vantile/props/props.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/painting/timer.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

namespace {

std::optional<std::string> takeList(Tokenizer& in) {  // "(… (…) …)" as it stands
  const std::size_t begin = in.position();
  std::size_t end = begin;
  int depth = 0;
  do {
    const Token token = in.next();
    if (token.kind == TokenKind::end) return {};
    depth += (token.kind == TokenKind::openParen) - (token.kind == TokenKind::closeParen);
    end = token.end;
  } while (depth > 0);
  return std::string(in.slice(begin, end));
}

std::optional<std::string> takeValue(Tokenizer& in) {
  if (const auto text = in.take(TokenKind::string)) return std::string(text->text);
  if (in.peek().kind == TokenKind::openParen) return takeList(in);
  const std::string_view rest = in.rest(), word = rest.substr(0, rest.find_first_of(" \t\r\n\"'()"));
  if (word.empty()) return {};
  Token behind = in.peek();
  behind.begin += word.size();
  in.rewindTo(behind);
  return std::string(word);
}

std::optional<std::size_t> failureOf(Modification& changes, Tokenizer& in) {  // of the next statement: where it fails
  const std::size_t begin = in.position();
  if (in.take(TokenKind::word, "create")) return create(changes, in) ? std::nullopt : std::optional(begin);
  if (in.take(TokenKind::word, "destroy")) return destroy(changes, in) ? std::nullopt : std::optional(begin);
  const auto named = takeProperty(in, changes.vantile);
  if (!named) return begin;
  if (!in.take(TokenKind::symbol, "=")) return in.position();
  const std::size_t place = in.position();
  const auto value = takeValue(in);
  return value && setProperty(changes, *named, *value) ? std::nullopt : std::optional(place);
}

std::string complaint(std::string_view statements, std::size_t place) {
  const std::string_view before = statements.substr(0, place);
  const long line = 1 + std::count(before.begin(), before.end(), '\n');
  return message(Message::incorrectSyntax, {line, long(place - (before.rfind('\n') + 1) + 1)});
}

struct Clock {  // what decides when the window looks at it
  bool isShown;
  int interval;
  explicit Clock(VnInstance& vantile) : isShown(!dependentsOf(vantile).ofClock().empty()), interval(vantile.timerInterval) {}
  bool operator==(const Clock&) const = default;
};

void follow(const Modification& changes, const Clock& before) {
  VnInstance& vantile = changes.vantile;
  markDefinitionChanged(vantile);
  updateEditorForDefinition(vantile);
  if (Clock(vantile) != before) startClockTimer(vantile);
  refresh(vantile, changes.touched);
  if (changes.firstRow >= 0L) onVerticalScroll(vantile, scrollToPixelCode, int(screenLayout(vantile)->blockTop(*changes.firstRow)));
}

}  // namespace

ModifyResult modify(VnInstance& vantile, std::string_view statements) {
  if (isDefinitionInUse(vantile)) return {false, 0, message(Message::definitionInUse)};
  Modification changes{.vantile = vantile};
  const Clock clock(vantile);
  Tokenizer in(statements);
  std::optional<std::size_t> failure;
  while (!failure && in.peek().kind != TokenKind::end) failure = failureOf(changes, in);
  if (changes.any) follow(changes, clock);
  if (!failure) return {};
  return {false, *failure, complaint(statements, *failure)};
}

std::string quoteForStatement(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : escapeWithTildes(text, "\"~")) {
    const char* const name = c == '\n' ? "~n" : c == '\r' ? "~r" : c == '\t' ? "~t" : nullptr;
    if (name)
      quoted += name;
    else
      quoted += c;
  }
  return quoted + '"';
}

}  // namespace vn
