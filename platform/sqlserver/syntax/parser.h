#pragma once
// The recursive-descent parser behind parse.h; only this folder includes it. Each parse function consumes one construct, and fails by
// throwing a ServerError. A function for a statement is called after the statement's first keyword. The functions are spread over
// several sources by subject, as the comments below show.

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/syntax/lexer.h"

namespace platform::sqlserver {

class Parser {
 public:
  // `source` must outlive the parser.
  explicit Parser(std::string_view source) : source_(source), tokens_(tokenize(source)) {}

  Program parseWholeBatch();
  std::vector<ProcedureParameter> parseWholeParameterList();
  ObjectName parseWholeProcedureName();
  Expression parseWholeExpression();

 private:
  // Every function that can lead back to itself holds one of these, so that hostile input cannot overflow the stack, neither here nor in
  // the code that walks the tree.
  class NestingGuard {
   public:
    explicit NestingGuard(Parser& parser);
    ~NestingGuard() { depth_--; }

   private:
    int& depth_;
  };

  // Tokens and names (parser.cpp)

  // Both functions stay on the end token once they reach it.
  const Token& peek(std::size_t ahead = 0) const;
  const Token& take();
  bool atEnd() const { return peek().kind == Token::Kind::end; }

  // `accept` consumes the token if it is there, and `expect` fails if it is not.
  bool accept(std::string_view wordOrSymbol);
  void expect(std::string_view wordOrSymbol);

  // Throws a syntax error near the next token.
  [[noreturn]] void fail() const;

  // The source text from the token with this index to the last token consumed.
  std::string sourceSince(std::size_t tokenIndex) const;

  bool atName() const;

  // Refuses operators such as EXCEPT, which are no reserved words and would be taken for an alias.
  void refuseSetOperator() const;
  std::string parseName();
  std::vector<std::string> parseNamesInParentheses();
  std::int64_t parseInteger();

  // Parses a name like a.b.c or a..c. The result has `maxParts` elements; those missing at the front are empty.
  std::vector<std::string> parseDottedName(std::size_t maxParts);
  ObjectName parseObjectName();

  // Calls the member function `parseElement` for each element of a comma-separated list.
  template <typename Element>
  std::vector<Element> parseList(Element (Parser::*parseElement)()) {
    std::vector<Element> elements;
    do {
      elements.push_back((this->*parseElement)());
    } while (accept(","));
    return elements;
  }

  // Control flow, variables, calls, procedures and views (parseprograms.cpp)

  // These append to `program_` as many statements as the construct needs.
  void addStatement();

  // A semicolon may end a statement, but need not.
  void skipSemicolons();
  void addIf();
  void addWhile();
  void addDeclarations();

  // Appends a jump whose targets are still to be set, and returns its index.
  std::size_t addJump(std::optional<Expression> unless);
  Jump& jumpAt(std::size_t index);

  Statement parseProgramStatement();
  Return parseReturn();
  RaiseError parseRaiseError();

  // Parses a variable's name and type, and adds the variable to the program.
  ProcedureParameter parseDeclaration();
  Expression parseVariable();

  // Parses `@name =` and returns the name.
  std::string parseAssignedVariable();
  AssignVariables parseSetVariable();
  AssignVariables parseSelectIntoVariables();

  Exec parseExec();
  ObjectName parseProcedureName();
  Argument parseArgument();
  Expression parseConstant();
  bool acceptOutput();
  void acceptWithRecompile();

  bool atStoredDefinition() const;
  Statement parseStoredDefinition();
  CreateProcedure parseCreateProcedure();
  ProcedureParameter parseParameter();
  CreateView parseCreateView();

  // Statements (parsestatements.cpp)

  Statement parseStatement();
  TransactionControl parseTransactionControl(TransactionControl::Action action);
  SetOption parseSet();
  SetOption parseIsolationLevel();
  Insert parseInsert();

  // Parses the further rows of VALUES, and turns `insert` into one that takes all its rows from a query.
  void parseFurtherRows(Insert& insert);
  Update parseUpdate();
  Assignment parseAssignment();
  Expression parseValueOrDefault();
  Delete parseDelete();

  // CREATE, ALTER, DROP and data types (parseddl.cpp)

  Statement parseCreate();
  CreateIndex parseCreateIndex();
  Statement parseAlter();
  Statement parseDrop();
  IndexName parseIndexName();
  void parseTableElements(CreateTable& table);
  void parseColumnDefinition(CreateTable& table);
  void parseIdentity(ColumnDefinition& column);
  bool atConstraint() const;

  // `column` is the column whose definition contains the constraint, or null for a table constraint.
  void parseConstraint(CreateTable& table, ColumnDefinition* column);

  // Returns the text in which the default is stored.
  std::string parseDefault();
  void parseUniqueKey(ConstraintDefinition& constraint);
  void parseForeignKey(ConstraintDefinition& constraint);

  // `defaultLength` applies to a type like varchar that is written without a length.
  Type parseType(int defaultLength);
  Type parseTypeSize(TypeKind kind);

  // GRANT, REVOKE and SETUSER (parsegrants.cpp)

  ChangePrivileges parseGrant();
  ChangePrivileges parseRevoke();
  ChangePrivileges parsePrivilegeChange(ChangePrivileges::Kind kind);
  Action parseAction();
  SetUser parseSetUser();

  // Queries (parsequeries.cpp)

  Query parseQuery();
  std::shared_ptr<const Query> parseSubquery();
  Select parseSelect();
  void parseSelectClauses(Select& select);
  SelectItem parseSelectItem();
  SortKey parseSortKey();
  std::optional<Expression> parseWhere();
  TableSource parseJoinedTables();
  TableSource::Join parseJoinKeywords();
  TableSource parseTable();

  // Returns true if the hint holds a lock.
  bool parseTableHint();

  // Expressions, from the loosest binding to the tightest (parseexpressions.cpp)

  // Parentheses may hold a condition or a value, so the functions below these two return either, and their callers check.
  Expression parseCondition();
  Expression parseValue();
  Expression requireCondition(Expression expression) const;
  Expression requireValue(Expression expression) const;

  using OperandParser = Expression (Parser::*)();
  Expression parseOr();
  Expression parseAnd();
  Expression parseLogicalChain(Expression::Kind kind, std::string_view keyword, OperandParser parseOperand);
  Expression parseNot();
  Expression parsePredicate();
  Expression parseComparison(Expression left, std::string_view comparisonOperator);
  Expression parseOuterJoin(Expression left);

  // Parses what follows `tested` if it is IS, BETWEEN, LIKE or IN.
  Expression parseKeywordPredicate(Expression tested);

  Expression parseSum();
  Expression parseProduct();
  Expression parseArithmeticChain(std::string_view operators, OperandParser parseOperand);
  Expression parseUnary();
  Expression parsePrimary();
  Expression parseColumnReference();
  Expression parseCase();
  Expression parseCall();
  Expression parseCastArguments();
  Expression parseConvertArguments();

  std::string_view source_;
  std::vector<Token> tokens_;
  std::size_t position_ = 0;
  int nestingDepth_ = 0;

  Program program_;
  bool isInProcedure_ = false;
};

}  // namespace platform::sqlserver
