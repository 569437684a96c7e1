#pragma once
// Definition texts become Vantiles.

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

struct CompileResult {
  std::unique_ptr<VnInstance> vantile{};  // null: the text is wrong, or empty
  std::string error{};                    // what is wrong first, with its line and column
};
CompileResult compileSyntax(std::string_view text, vm::HostContext* host = nullptr);
VnObject* createObject(VnInstance& vantile, vm::Tokenizer& in);  // null: wrong, and nothing has changed
// Reads "keyword=value" up to a token that is no word. Answers which of the table's entries were given; nothing: wrong.
std::optional<std::vector<bool>> parseProperties(SyntaxContext& from, const PropertyTable& table, Record& record);
bool wasGiven(const PropertyTable& table, const std::vector<bool>& given, std::string_view keyword);

}  // namespace vn
