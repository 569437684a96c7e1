#pragma once
// Values that are more than one token, each as it stands behind "=".

#include <optional>
#include <string>
#include <vector>

#include "vantile/syntax/propertyvalues.h"

namespace vn {

using Entry = PropertyTable::Entry;

std::optional<int> parseIntegerValue(vm::Tokenizer& in);                             // -5, (5), 5
void bindToColumns(std::vector<VnUpdateArgument>& arguments, const VnTable& table);  // finds the numbers of the columns that they name

bool read(SyntaxContext& from, const Entry& property, VnBand*& band);
bool read(SyntaxContext& from, const Entry& property, VnColumnNumber& column);
bool read(SyntaxContext& from, const Entry& property, VnColumnType& type);
bool read(SyntaxContext& from, const Entry& property, VnGroupBy& by);
bool read(SyntaxContext& from, const Entry& property, VnGroupSort& sort);
bool read(SyntaxContext& from, const Entry& property, VnSortList& sort);
bool read(SyntaxContext& from, const Entry& property, VnNestArguments& arguments);
bool read(SyntaxContext& from, const Entry& property, VnLinkArguments& arguments);
bool read(SyntaxContext& from, const Entry& property, std::vector<VnColumn>& columns);
bool read(SyntaxContext& from, const Entry& property, std::vector<std::string>& texts);
bool read(SyntaxContext& from, const Entry& property, std::vector<VnRetrieveArgument>& arguments);
bool read(SyntaxContext& from, const Entry& property, std::vector<VnUpdateArgument>& arguments);

std::string show(const VnInstance& vantile, const Entry& property, VnBand* band);
std::string show(const VnInstance& vantile, const Entry& property, const VnColumnNumber& column);
std::string show(const VnInstance& vantile, const Entry& property, const VnColumnType& type);
std::string show(const VnInstance& vantile, const Entry& property, const VnGroupBy& by);
std::string show(const VnInstance& vantile, const Entry& property, const VnGroupSort& sort);
std::string show(const VnInstance& vantile, const Entry& property, const VnSortList& sort);
std::string show(const VnInstance& vantile, const Entry& property, const VnNestArguments& arguments);
std::string show(const VnInstance& vantile, const Entry& property, const VnLinkArguments& arguments);
std::string show(const VnInstance& vantile, const Entry& property, const std::vector<VnColumn>& columns);
std::string show(const VnInstance& vantile, const Entry& property, const std::vector<std::string>& texts);
std::string show(const VnInstance& vantile, const Entry& property, const std::vector<VnRetrieveArgument>& arguments);
std::string show(const VnInstance& vantile, const Entry& property, const std::vector<VnUpdateArgument>& arguments);

}  // namespace vn
