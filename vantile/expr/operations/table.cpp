#include "vantile/expr/operations/table.h"

#include <algorithm>
#include <initializer_list>
#include <unordered_map>
#include <vector>

namespace vn {

namespace {

class OverloadIndex {
 public:
  OverloadIndex(std::initializer_list<OperationTable> tables) {
    for (const OperationTable& table : tables) {
      for (const OperationRow& row : table) overloadsByName_[row.name].push_back(&row);
    }
  }

  std::span<const Operation* const> find(std::string_view name) const {
    const auto found = overloadsByName_.find(name);
    if (found == overloadsByName_.end()) return {};
    return found->second;
  }

 private:
  std::unordered_map<std::string_view, std::vector<const Operation*>> overloadsByName_;
};

std::unordered_map<OpCode, const Operation*> indexByCode() {
  std::unordered_map<OpCode, const Operation*> index;
  for (const OperationTable& table : {operatorOperations, syntaxOperations, numberFunctions, textFunctions, dateFunctions, rowFunctions,
                                      aggregateFunctions, crosstabFunctions}) {
    for (const OperationRow& row : table) index.try_emplace(row.code, &row);
  }
  return index;
}

}  // namespace

std::span<const Operation* const> functionsNamed(std::string_view lowerName) {
  static const OverloadIndex index{numberFunctions, textFunctions, dateFunctions, rowFunctions, aggregateFunctions, crosstabFunctions};
  return index.find(lowerName);
}

std::span<const Operation* const> operatorsNamed(std::string_view lowerName) {
  static const OverloadIndex index{operatorOperations};
  return index.find(lowerName);
}

const Operation& operationWithCode(OpCode code) {
  static const auto index = indexByCode();
  return *index.at(code);
}

const Operation& operationOfKind(NodeKind kind, ResultType type) {
  return *std::ranges::find_if(syntaxOperations, [&](const Operation& row) { return row.kind == kind && row.resultType == type; });
}

ResultType testedType(const Expression& test) { return test.kind() == NodeKind::whenTest ? test.operands[0]->type() : test.type(); }

}  // namespace vn
