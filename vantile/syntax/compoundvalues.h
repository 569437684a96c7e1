#pragma once
// The property values that have a syntax of their own. For each type, parseValue parses what follows the "=" into a default-constructed
// value, and formatValue returns that text again, without quotes. Other modules reach both through propertyvalues.h.

#include <optional>
#include <string>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/syntax/context.h"

namespace vn {

// Parses an integer with an optional sign, which may be in parentheses. A number beyond the range of int gives the nearest int.
std::optional<int> parseIntegerValue(Tokenizer& tokens);

// Returns the name by which definitions and requests refer to a band, such as "detail", "header[2]" or "trailer.1".
std::string bandName(const VnInstance& vantile, const VnBand& band);

// Returns a type as a definition gives it, such as "long" or "char(10)".
std::string columnTypeName(const VnColumnType& type);

// Sets VnUpdateArgument::column of the arguments that name a table column.
void bindToColumns(std::vector<VnUpdateArgument>& arguments, const VnTable& table);

// band=header[2], band=trailer.1
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnBand*& band);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnBand* band);

// id=3
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnColumnNumber& column);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnColumnNumber& column);

// type=decimal(2)
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnColumnType& type);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnColumnType& type);

// by=("city", 2)
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnGroupBy& by);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnGroupBy& by);

// sort="sum(amount for group 1) D"
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnGroupSort& sort);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnGroupSort& sort);

// sort="city A, amount D"
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnSortList& sort);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnSortList& sort);

// nest_arguments=(("id"), ("amount * 2"))
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnNestArguments& arguments);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnNestArguments& arguments);

// html.linkargs="id=emp_id|mode=1"
bool parseValue(SyntaxContext& context, const PropertyEntry& property, VnLinkArguments& arguments);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const VnLinkArguments& arguments);

// column=(type=long name=id dbname="emp.id"). One column is parsed at a time; all are formatted together, each with the keyword.
bool parseValue(SyntaxContext& context, const PropertyEntry& property, std::vector<VnColumn>& columns);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const std::vector<VnColumn>& columns);

// crosstabdata(1)="1999". One text is parsed at a time; all are formatted together, each with the keyword.
bool parseValue(SyntaxContext& context, const PropertyEntry& property, std::vector<std::string>& texts);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const std::vector<std::string>& texts);

// arguments=(("city", string), ("ids", numberlist))
bool parseValue(SyntaxContext& context, const PropertyEntry& property, std::vector<VnRetrieveArgument>& arguments);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const std::vector<VnRetrieveArgument>& arguments);

// insert.method.arguments=(("id", COLUMN=("emp.id", NEW, IN)), ("spare", UNUSED))
bool parseValue(SyntaxContext& context, const PropertyEntry& property, std::vector<VnUpdateArgument>& arguments);
std::string formatValue(const VnInstance& vantile, const PropertyEntry& property, const std::vector<VnUpdateArgument>& arguments);

}  // namespace vn
