#pragma once
// Statements that place an object.

#include <memory>
#include <optional>
#include <string_view>

#include "vantile/record/objects.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

std::optional<VnObjectType> takeObjectKeyword(vm::Tokenizer& in);
std::unique_ptr<VnObject> parseObject(SyntaxContext& from, VnObjectType type);  // what stands between the parentheses; null: wrong
void normalizeEditStyle(VnInstance& vantile, VnColumnObject& column);           // after a change of its edit style
VnObject& placeObject(VnInstance& vantile, std::unique_ptr<VnObject> object);
VnValueType computedValueType(const VnInstance& vantile, const AnyAttr& shown);  // of what an expression gives; none: it has not compiled
void addDefaultFormats(AttributePool& values, const VnInstance& vantile, VnObject& object);  // once the type of what it shows is known

}  // namespace vn
