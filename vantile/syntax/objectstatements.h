#pragma once
// The statements that create an object, such as "text(" and "column(". The property tables do most of the parsing; this file adds the rules
// that involve several properties at once.

#include <memory>
#include <optional>

#include "vantile/record/objects.h"
#include "vantile/syntax/context.h"

namespace vn {

// If the next token is the keyword of an object statement, consumes it and returns the object's type.
std::optional<VnObjectType> takeObjectKeyword(Tokenizer& tokens);

// Parses the contents of the statement's parentheses. The result knows its band but is not in it yet; it is null on a syntax error.
std::unique_ptr<VnObject> parseObject(SyntaxContext& context, VnObjectType type);

// Adds a parsed object to its band, or to the document of a rich text Vantile.
VnObject& placeObject(VnInstance& vantile, std::unique_ptr<VnObject> object);

// Returns whether a tableblob object may display this column.
bool isBlobColumn(const VnColumn& column);

// Updates the settings that follow from a column's edit style, such as the code table of a check box. Call it after changing the style.
void normalizeEditStyle(VnInstance& vantile, VnColumnObject& column);

// Expressions have one type for dates with and without a time. Returns whether an expression of that type yields dates without one.
bool yieldsDateOnly(const VnInstance& vantile, const Expression& expression);

// Returns the type of the values of a computed field's expression, or VnValueType::none if the expression did not compile.
VnValueType computedValueType(const VnInstance& vantile, const VnAttr& expression);

// Gives a column or a computed field that has no format the default for its type. The object's expression must already be compiled.
void addDefaultFormat(AttributePool& attributes, const VnInstance& vantile, VnObject& object);

}  // namespace vn
