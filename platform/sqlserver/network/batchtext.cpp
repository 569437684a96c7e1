#include "platform/sqlserver/network/batchtext.h"

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <span>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/network/tokens.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

bool isPlanOption(const Token& token) { return isOneOf(token, {"showplan_text", "showplan_all", "showplan_xml"}); }

bool isTransactionWord(const Token& token) { return isOneOf(token, {"tran", "transaction"}); }

// A name can follow, which may also stand in a variable.
std::string nameAt(const Token& token) {
  const bool isName = token.kind == Token::Kind::bracketedName || (token.kind == Token::Kind::word && !isReserved(token.value));
  return isName || token.kind == Token::Kind::variable ? token.value : std::string();
}

// The definition of a module contains statements that do not run now, and nothing can follow it in its batch.
bool definesModule(std::span<const Token> tokens) {
  for (std::size_t i = 0; i + 1 < tokens.size(); i++) {
    if (isOneOf(tokens[i], {"create", "alter"}) &&
        isOneOf(tokens[i + 1], {"proc", "procedure", "trigger", "view", "function", "rule", "default"}))
      return true;
  }
  return false;
}

// A batch can begin with the name of a procedure, without EXECUTE.
bool beginsWithName(const Token& first) {
  return first.kind == Token::Kind::bracketedName || (first.kind == Token::Kind::word && !isReserved(first.value));
}

void readSteps(std::span<const Token> tokens, BatchText& batch) {
  using Kind = TransactionStep::Kind;
  for (std::size_t i = 0; i + 1 < tokens.size(); i++) {
    const Token& word = tokens[i];
    std::size_t next = i + 1;
    if (word.is("begin") && tokens[next].is("distributed")) next++;

    const bool hasTransactionWord = isTransactionWord(tokens[next]);
    const std::string name = hasTransactionWord && next + 1 < tokens.size() ? nameAt(tokens[next + 1]) : std::string();
    if (word.is("begin") && hasTransactionWord) batch.steps.push_back({Kind::begin, name});
    if (isOneOf(word, {"save"}) && hasTransactionWord) batch.steps.push_back({Kind::save, name});
    if (word.is("commit")) batch.steps.push_back({Kind::commit});
    if (word.is("rollback")) batch.steps.push_back({Kind::rollback, name});

    if (word.is("dateformat")) batch.dateOrder = lowerCase(tokens[next].value);
    if (isPlanOption(word)) batch.showPlan = lowerCase(tokens[next].value);
    if (word.is("textsize")) batch.textSize = tokens[next].value;

    // The value of a variable is not known here.
    if (name.starts_with('@') || isOneOf(word, {"if", "while", "goto", "return", "try"})) batch.runsInOrder = false;
  }
}

}  // namespace

BatchText readBatchText(std::string_view sql) {
  BatchText batch;
  std::vector<Token> tokens;
  try {
    tokens = tokenize(sql);
  } catch (const ServerError&) {
    batch.runsInOrder = false;
    batch.callsProcedures = true;
    batch.catchesErrors = true;
    batch.changesNoExecute = true;
    batch.changesDatabase = true;
    return batch;
  }

  const auto contains = [&](std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(tokens, [&](const Token& token) { return isOneOf(token, words); });
  };
  batch.changesNoExecute = contains({"noexec"});
  batch.changesDatabase = contains({"use"});
  batch.changesLanguage = contains({"language"});
  if (definesModule(tokens)) return batch;

  batch.callsProcedures = contains({"exec", "execute"}) || beginsWithName(tokens[0]);
  batch.catchesErrors = batch.callsProcedures || contains({"try"});
  batch.onlyReads =
      tokens[0].is("select") && !batch.callsProcedures && !contains({"insert", "update", "delete", "into", "truncate", "create", "drop"});
  for (const Token& token : tokens) {
    if (isOneOf(token, {"insert", "update", "delete", "exec", "execute"})) batch.endsWithInsert = token.is("insert");
  }
  readSteps(tokens, batch);

  // "commit tran name" is the longest such statement, and the last token marks the end.
  constexpr std::size_t longestStep = 3;
  batch.isSingleStep = batch.steps.size() == 1 && tokens.size() <= longestStep + 1;
  return batch;
}

}  // namespace platform::sqlserver
