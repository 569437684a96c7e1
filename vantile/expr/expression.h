#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvm80.h"
#include "vantile/record/value.h"

namespace vn {

enum class ResultType { text = 0, number = 1, boolean = 3, time = 5, date = 6, bitmap = 7, unknown = 8 };
struct Expression;
class Evaluation;
struct Operation;
using ExpressionPtr = std::shared_ptr<const Expression>;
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
  double value{};
  VnDateTime moment{};
  std::string name{};  // of a literal; the name of a computed field or external function
  int index{}, rowOffset{};
  bool original{};  // of a column, from 1, or a retrieval argument, from 0
  std::shared_ptr<Aggregate> aggregate{};
  ResultType type() const;
  double number(Evaluation&) const;  // each answers its null for an expression of another type
  bool truth(Evaluation&) const;
  VnDateTime dateTime(Evaluation&) const;
  std::string_view text(Evaluation&) const;  // valid until the evaluation moves on
};

}  // namespace vn
