#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvm80.h"
#include "vantile/record/messages.h"
#include "vantile/record/value.h"

namespace vn {

enum class ResultType { text = 0, number = 1, boolean = 3, time = 5, date = 6, bitmap = 7, unknown = 8 };
struct Expression;
class Evaluation;
using ExpressionPtr = std::shared_ptr<const Expression>;

struct Parameter {          // what an operation takes as an argument
  unsigned types;           // a bit for each result type that fits; 0: that of the argument before it
  Message error;            // the message when it does not fit
  std::string_view node{};  // only a node of this name: "column", "literal"
  bool fits(const Expression* argument, const Expression* before) const;
};
struct Operation {  // what a node does: a row of one of the tables behind operation.h
  std::string_view name;
  int code;  // of the node in images
  ResultType result = ResultType::unknown;
  const Parameter* parameters = nullptr;
  int least = 0, most = 0;  // how many arguments
  bool isAggregate = false;
  double (*number)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> double { return nullNumber; };
  bool (*truth)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> bool { return false; };
  VnDateTime (*dateTime)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> VnDateTime { return nullDateTime; };
  std::string_view (*text)(const Expression&, Evaluation&) = [](const Expression&, Evaluation&) -> std::string_view { return {}; };
};
struct Aggregate {                                  // sum(qty for group 1)
  enum Range { all = -1, page = -2, object = -3 };  // 0 and up: a group, the outermost is 0
  int code{}, range = all;
  ExpressionPtr argument{}, order{}, position{};
  bool isDistinct{};
  std::vector<ExpressionPtr> distinct{};
  int slot = -1;  // where `rows` keeps its values; the one thing in an expression that changes
};
struct Expression {
  const Operation* operation;
  std::vector<ExpressionPtr> parts{};
  double value{};  // of a literal, as the next two
  VnDateTime moment{};
  std::string name{};        // also of a computed field or an external function, and the source of an item of a list
  int index{}, rowOffset{};  // of a column, from 1, or of a retrieval argument, from 0
  bool original{};           // the value as retrieved
  std::shared_ptr<Aggregate> aggregate{};
  int height = 1;  // levels of nodes; bounded, since every walk goes down by calls

  ResultType type() const { return operation->result; }
  double number(Evaluation& at) const { return operation->number(*this, at); }  // each answers its null for an expression of another type
  bool truth(Evaluation& at) const { return operation->truth(*this, at); }
  VnDateTime dateTime(Evaluation& at) const { return operation->dateTime(*this, at); }
  std::string_view text(Evaluation& at) const { return operation->text(*this, at); }  // valid until the evaluation moves on
};

template <class F>
void forEachChild(const Aggregate& aggregate, F f) {
  for (const ExpressionPtr* part : {&aggregate.argument, &aggregate.order, &aggregate.position})
    if (*part) f(**part);
  for (const ExpressionPtr& part : aggregate.distinct) f(*part);
}
template <class F>
void forEachChild(const Expression& expression, F f) {  // those inside an aggregate too
  for (const ExpressionPtr& part : expression.parts) f(*part);
  if (expression.aggregate) forEachChild(*expression.aggregate, f);
}

bool hasAggregate(const Expression& expression);

constexpr int toInt(double number) {  // towards zero, inside the range; 0 for what is no number
  return number >= 2147483647.0 ? 2147483647 : number <= -2147483648.0 ? -2147483647 - 1 : number == number ? int(number) : 0;
}

}  // namespace vn
