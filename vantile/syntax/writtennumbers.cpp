#include "vantile/syntax/writtennumbers.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <span>
#include <utility>

#include "hostapi/formats/number.h"
#include "hostapi/quoting.h"
#include "hostapi/tokenizer.h"
#include "vantile/record/columns.h"

namespace vn {

WrittenNumbers::WrittenNumbers(const VnInstance& vantile)
    : numberOf_([&vantile](int runningNumber) {
        const VnColumn* const column = columnAt(vantile, runningNumber);
        if (!column) return runningNumber;
        if (column->dropped) return 0;
        return int(std::ranges::count(std::span(vantile.table->columns).first(runningNumber), false, &VnColumn::dropped));
      }) {}

std::string WrittenNumbers::renumbered(std::string_view expression) const {
  if (expression.find('#') == expression.npos) return std::string(expression);

  std::string result;
  std::size_t copied = 0;
  Tokenizer tokens(expression);
  for (Token token = tokens.next(); token.kind != TokenKind::end; token = tokens.next()) {
    if (token.kind != TokenKind::columnNumber) continue;
    result.append(expression, copied, token.begin - copied) += "#" + std::to_string(numberOf_(vm::parseLeadingInteger(token.text)));
    copied = token.end;
  }
  return result.append(expression, copied);
}

void WrittenNumbers::renumber(VnAttr& attr, bool isExpressionOnly) const {
  if (!attr || attr->source.find('#') == std::string::npos) return;

  AttrValue value = *attr.operator->();
  const std::size_t constantSize = isExpressionOnly ? 0 : std::min(value.source.find('\t'), value.source.size());
  value.source.replace(constantSize, value.source.npos, renumbered(std::string_view(value.source).substr(constantSize)));
  if (value.source != attr->source) attr = VnAttr(std::make_shared<const AttrValue>(std::move(value)));
}

void WrittenNumbers::operator()(VnSortList& sort) const {
  sort.source = renumbered(sort.source);
  for (VnSortKey& key : sort.keys) (*this)(key.expression);
}

void WrittenNumbers::operator()(VnGroupBy& by) const {
  for (AnyAttr& key : by.keys) (*this)(key);
}

void WrittenNumbers::operator()(VnNestArguments& arguments) const {
  for (AnyAttr& value : arguments.values) (*this)(value);
}

// The source is put together anew from the parsed arguments, because an expression between quotes would look like a text there.
void WrittenNumbers::operator()(VnLinkArguments& arguments) const {
  std::string source;
  bool isChanged = false;
  for (VnLinkArgument& argument : arguments.values) {
    const AnyAttr before = argument.value;
    (*this)(argument.value);
    isChanged |= argument.value != before;
    if (!source.empty()) source += "|";
    source += argument.name + "=" + vm::quoteWithTildes(argument.value->source, vm::quoteAndTilde);
  }
  if (isChanged) arguments.source = std::move(source);
}

void WrittenNumbers::operator()(std::vector<VnUpdateArgument>& arguments) const {
  for (VnUpdateArgument& argument : arguments) (*this)(argument.expression);
}

}  // namespace vn
