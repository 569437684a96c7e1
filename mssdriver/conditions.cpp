#include "mssdriver/conditions.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/database/dbcatalog.h"
#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

constexpr std::string_view clauseSpaces = " \t\r\n";
constexpr std::string_view clauseKeywords[] = {"where", "group", "having", "union", "for", "compute", "order"};

// The first entry that fits is taken, so each stands before those that are its beginning.
constexpr std::string_view comparisonSigns[] = {"=", "<=", ">=", "<>", "<", ">"};
constexpr std::string_view comparisonWords[] = {"not between", "not exists", "not in", "not like", "is not",
                                                "between",     "exists",     "in",     "like",     "is"};

// Each function that reads a part returns false if the clause cannot be shown as a grid.
class ClauseReader {
 public:
  explicit ClauseReader(std::string_view clause) : text_(clause) {}

  std::optional<std::vector<DbCondition>> readAll() {
    std::vector<DbCondition> conditions;
    for (skipSpaces(); !isAtClauseEnd(); skipSpaces()) {
      DbCondition& condition = conditions.emplace_back();
      if (!readLeftOperand(condition) || !readComparison(condition) || !readValue(condition)) return std::nullopt;
      readConnector(condition);
    }
    if (openParentheses_ != 0) return std::nullopt;
    return conditions;
  }

 private:
  bool isAtEnd() const { return position_ >= text_.size(); }
  bool isAt(std::string_view sign) const { return text_.substr(position_).starts_with(sign); }
  bool isAtOneOf(std::string_view characters) const { return !isAtEnd() && characters.find(text_[position_]) != characters.npos; }
  bool isAtKeyword(std::string_view keyword) const { return vm::isKeywordAt(text_, position_, keyword); }

  bool isAtClauseEnd() const {
    return isAtEnd() || std::ranges::any_of(clauseKeywords, [this](std::string_view keyword) { return isAtKeyword(keyword); });
  }

  void skipSpaces() { position_ = std::min(text_.find_first_not_of(clauseSpaces, position_), text_.size()); }

  bool takeSign(std::string_view sign) {
    if (!isAt(sign)) return false;
    position_ += sign.size();
    return true;
  }

  // The keyword may consist of two words.
  bool takeKeyword(std::string_view keyword) {
    if (!isAtKeyword(keyword)) return false;
    for (const char character : keyword) {
      if (character == ' ') {
        skipSpaces();
      } else {
        position_++;
      }
    }
    return true;
  }

  // Steps over one character, or over a whole quoted text. Returns false at a comment or a quote that is never closed.
  bool advance() {
    if (isAt("/*") || isAt("--")) return false;
    const std::size_t last = isAtOneOf("'\"[") ? vm::findClosingQuote(text_, position_) : position_ + mbcs::charSize(text_, position_) - 1;
    if (last >= text_.size()) return false;
    position_ = last + 1;
    return true;
  }

  std::string textSince(std::size_t start) const { return std::string(text_.substr(start, position_ - start)); }

  bool readLeftOperand(DbCondition& condition) {
    const std::size_t start = position_;
    for (; takeSign("("); skipSpaces()) openParentheses_++;
    if (isAtKeyword("not")) return false;

    const std::size_t operandStart = position_;
    while (!isAtEnd() && !isAtOneOf(clauseSpaces) && !isAtOneOf("=<>!()") && !isAt("*=")) {
      if (!advance()) return false;
    }
    if (position_ == operandStart) return false;

    condition.left = textSince(start);
    skipSpaces();
    return true;
  }

  bool readComparison(DbCondition& condition) {
    if (isAt("*=") || isAt("=*")) {
      condition.outerJoin = isAt("*=") ? DbCondition::leftOuterJoin : DbCondition::rightOuterJoin;
      condition.comparison = "=";
      return takeSign("*=") || takeSign("=*");
    }

    const std::size_t start = position_;
    if (std::ranges::any_of(comparisonSigns, [this](std::string_view sign) { return takeSign(sign); })) {
      const std::size_t afterSign = position_;
      skipSpaces();
      if (!takeKeyword("all") && !takeKeyword("any")) position_ = afterSign;
    } else if (std::ranges::none_of(comparisonWords, [this](std::string_view word) { return takeKeyword(word); })) {
      return false;
    }
    condition.comparison = textSince(start);
    return true;
  }

  bool readValue(DbCondition& condition) {
    skipSpaces();
    const std::size_t start = position_;
    int depth = 0;
    while (!isAtEnd() && (depth > 0 || !(isAtOneOf(clauseSpaces) || isAt(")")))) {
      if (isAt("(")) depth++;
      if (isAt(")")) depth--;
      if (!advance()) return false;
    }
    condition.value = textSince(start);
    return depth == 0 && !condition.value.empty();
  }

  void readConnector(DbCondition& condition) {
    for (skipSpaces(); openParentheses_ > 0 && takeSign(")"); skipSpaces()) openParentheses_--;
    if (takeKeyword("and")) {
      condition.connector = "and";
    } else if (takeKeyword("or")) {
      condition.connector = "or";
    }
  }

  const std::string_view text_;
  std::size_t position_ = 0;
  int openParentheses_ = 0;
};

// Returns the conditions of the clause that begins with `keyword`, or nullopt if the statement has no such clause or the clause is more
// than simple comparisons joined by AND and OR. Opening parentheses stay in the left operand; closing ones are dropped.
std::optional<std::vector<DbCondition>> conditionsOf(std::string_view statement, std::string_view keyword) {
  const std::size_t offset = vm::findKeyword(statement, keyword);
  if (offset == std::string_view::npos) return std::nullopt;
  return ClauseReader(statement.substr(offset + keyword.size())).readAll();
}

}  // namespace

void parseConditions(DbTransaction& block) {
  const DbClause clause = argumentOf(block, dbrequest::parseConditions);
  block.arg1 = 0;
  block.arg2 = 0;
  if (clause != dbWhereClause && clause != dbHavingClause) return;

  auto conditions = conditionsOf(block.argText, clause == dbWhereClause ? "where" : "having");
  if (conditions) returnObject(block, std::move(*conditions));
}

}  // namespace mss
