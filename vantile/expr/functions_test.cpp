// Finds what is missing for a new function. "Working on the code" in ARCHITECTURE.md says how to add one.
#include <gtest/gtest.h>

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"
#include "vantile/expr/templates.h"

namespace vn {
namespace {

// The former name of cumulativesum.
constexpr std::string_view secondName = "cumsum";

TEST(Functions, HaveATemplateEach) {
  std::set<std::string, std::less<>> offered = {std::string(secondName)};
  for (const std::string_view text : functionTemplates()) offered.insert(mbcs::lower(text.substr(0, text.find_first_of(" ("))));
  for (const OperationTable& table : {numberFunctions, textFunctions, dateFunctions, rowFunctions, aggregateFunctions, crosstabFunctions})
    for (const OperationRow& row : table)
      EXPECT_TRUE(offered.contains(row.name)) << row.name << "() has no template in vantile/expr/templates.cpp, so no dialog offers it.";
}

TEST(Functions, HaveCodesOfTheirOwn) {
  std::map<OpCode, std::string_view> names;
  for (const OperationTable& table : {operatorOperations, syntaxOperations, numberFunctions, textFunctions, dateFunctions, rowFunctions,
                                      aggregateFunctions, crosstabFunctions}) {
    for (const OperationRow& row : table) {
      const std::string_view owner = names.try_emplace(row.code, row.name).first->second;
      EXPECT_TRUE(owner == row.name || owner == secondName)
          << row.name << " and " << owner << " have the same number in vantile/expr/opcode.h. Give the new one a number that is free.";
    }
  }
}

}  // namespace
}  // namespace vn
