// Text with a tab or a comma between the items. Numbers have the user's decimal separator, so that an import reads them back.
#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <variant>

#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "hostapi/writers/tableformat.h"

namespace vm {

namespace {

class SeparatedTextFormat : public TableFormat {
 public:
  using TableFormat::TableFormat;

  bool add(ItemPosition position, const DbValue& item) override {
    if (position.column > 0) output_ += isCsv_ ? ',' : '\t';

    if (const auto* const text = std::get_if<std::string>(&item)) {
      addText(*text);
    } else if (const auto* const dateTime = std::get_if<VnDateTime>(&item)) {
      appendIsoDateTime(output_, *dateTime);
    } else if (!std::holds_alternative<std::monostate>(item)) {
      addNumber(item);
    }

    if (endsRow(position)) output_ += tableLineEnd;
    return true;
  }

  bool finish(long) override { return true; }

 private:
  // Readers of CSV expect a text to be quoted wherever it has a quote.
  void addText(std::string_view text) {
    const auto needsCsvQuotes = [](char c) { return c == ',' || c == '"' || c == '\t' || c == '\r' || c == '\n'; };
    if (!isCsv_) {
      appendTabSeparatedItem(output_, text);
    } else if (std::ranges::any_of(text, needsCsvQuotes)) {
      appendInDoubleQuotes(output_, text);
    } else {
      output_ += text;
    }
  }

  void addNumber(const DbValue& item) {
    const auto* const number = std::get_if<double>(&item);
    std::string text = number ? formatGeneralNumber(*number) : *numberLiteralOfItem(item);
    if (decimalSeparator_ == '.') {
      output_ += text;
      return;
    }
    std::ranges::replace(text, '.', decimalSeparator_);
    addText(text);
  }

  const bool isCsv_ = table_.type == SaveType::csv;
  const char decimalSeparator_ = localeSettings().decimalSeparator;
};

}  // namespace

std::unique_ptr<TableFormat> makeSeparatedTextFormat(const SavedTable& table, std::string& output) {
  return std::make_unique<SeparatedTextFormat>(table, output);
}

}  // namespace vm
