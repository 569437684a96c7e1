#include "vantile/expr/operations/table.h"

#include <unordered_map>

namespace vn {

namespace {

using Index = std::unordered_map<std::string_view, std::vector<const Operation*>>;

Index indexOf(std::initializer_list<OperationTable> tables) {
  Index index;
  for (const OperationTable& table : tables)
    for (const OperationRow& row : table) index[row.name].push_back(&row);
  return index;
}
std::span<const Operation* const> find(const Index& index, std::string_view name) {
  const auto found = index.find(name);
  return found == index.end() ? std::span<const Operation* const>() : found->second;
}

}  // namespace

std::span<const Operation* const> functionsNamed(std::string_view lowerName) {
  static const Index index = indexOf({numberFunctions, textFunctions, dateFunctions, rowFunctions, aggregateFunctions, crosstabFunctions});
  return find(index, lowerName);
}
std::span<const Operation* const> operatorsNamed(std::string_view lowerName) {
  static const Index index = indexOf({operatorOperations});
  return find(index, lowerName);
}
const Operation& nodeOf(std::string_view name, ResultType result) {
  static const Index index = indexOf({syntaxOperations});
  const auto rows = find(index, name);
  const auto found = std::find_if(rows.begin(), rows.end(), [&](const Operation* row) { return row->resultType == result; });
  return found == rows.end() ? *rows.front() : **found;
}

}  // namespace vn
