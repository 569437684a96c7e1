#pragma once
// Reads one batch. What is known and cannot be carried out is refused by its name.

#include <functional>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/syntax/lexer.h"

namespace platform::sqlserver {

class Parser {
 public:
  explicit Parser(std::string_view text) : source_(text), tokens_(tokenize(text)) {}

  std::vector<Statement> batch();
  Expression wholeExpression();

 private:
  // Tokens
  const Token& peek(std::size_t ahead = 0) const { return tokens_[std::min(at_ + ahead, tokens_.size() - 1)]; }
  const Token& take() { return tokens_[at_ + 1 < tokens_.size() ? at_++ : at_]; }
  [[noreturn]] void fail() const;
  [[noreturn]] static void unsupported(std::string_view what) { throw ServerError(40000, {what}); }
  bool accept(std::string_view wordOrSign);
  void expect(std::string_view wordOrSign);
  bool isName(const Token& token) const;
  std::string name();
  template <typename Read>
  auto list(Read read) {  // divided by commas
    std::vector<decltype(read())> all;
    do all.push_back(read());
    while (accept(","));
    return all;
  }
  std::vector<std::string> names();
  std::int64_t wholeNumber();
  std::vector<std::string> path(std::size_t most);  // a.b.c, from the right; parts between two periods may be missing
  ObjectName objectName();

  // Statements
  Statement statement();
  Statement transaction(TransactionControl::Kind kind);
  Statement set();
  Statement insert();
  Statement update();
  Statement remove();
  std::optional<Expression> where();

  // Tables and databases
  Statement create();
  Statement alter();
  Statement drop();
  bool atConstraint() const;
  void tableElements(CreateTable& table);
  void column(CreateTable& table);
  void constraint(CreateTable& table, ColumnDefinition* column);  // column: it stands in its definition
  void key(ConstraintDefinition& constraint);
  std::string sourceOf(const std::function<void()>& read);
  Type type();
  Type sized(TypeKind kind);

  // Queries
  Query query();
  Select select();
  SelectItem item();
  TableSource source();
  TableSource singleSource();

  // Expressions
  struct Deeper;
  Expression condition();
  Expression value();
  Expression anyExpression();
  Expression chain(Expression::Kind kind, std::string_view word, const std::function<Expression()>& next);
  Expression inverted();
  Expression predicate();
  Expression of(Expression test, Expression left);
  std::shared_ptr<const Query> nested();
  Expression sum();
  Expression calculation(std::initializer_list<std::string_view> signs, const std::function<Expression()>& next);
  Expression unary();
  Expression primary();
  static Expression constant(const Token& token);
  static void exactConstant(Expression& expression);
  Expression choice();
  Expression call();
  Expression conversion(bool cast);

  std::string_view source_;
  std::vector<Token> tokens_;
  std::size_t at_ = 0;
  int depth_ = 0;
};

}  // namespace platform::sqlserver
