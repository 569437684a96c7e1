#include "vantile/ole/transfer.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <string_view>
#include <utility>

#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/partition.h"

namespace vn {

namespace {

TransferValue evaluateTarget(const Expression& target, Evaluation& evaluation) {
  if (target.type() == ResultType::text) {
    const std::string_view text = target.text(evaluation);
    return {isNull(text) ? std::nullopt : std::optional(std::string(text))};
  }

  // Only a text can be empty without being null.
  std::string text = evaluateToText(target, evaluation);
  return {text.empty() ? std::nullopt : std::optional(std::move(text)), target.type() == ResultType::number};
}

class TableBuilder {
 public:
  TableBuilder(std::span<const ExpressionPtr> targets, const View& view, RowSpan rows) : targets_(targets), evaluator_(view, rows) {
    for (const ExpressionPtr& target : targets) table_.headings.push_back(target->name);
  }

  void addLine(std::span<const unsigned> rows) {
    Evaluation& evaluation = evaluator_.on(rows);
    std::vector<TransferValue> line;
    for (const ExpressionPtr& target : targets_) line.push_back(evaluateTarget(*target, evaluation));
    table_.lines.push_back(std::move(line));
  }

  TransferTable takeTable() { return std::move(table_); }

 private:
  const std::span<const ExpressionPtr> targets_;
  PartEvaluator evaluator_;
  TransferTable table_;
};

std::vector<SortKey> groupKeysOf(const VnOle& object) {
  std::vector<SortKey> keys;
  for (const ExpressionPtr& item : listItemsOf(object.groupBy)) keys.push_back({item->operands.front()});
  return keys;
}

std::string inQuotes(const std::string& text) { return '"' + text + '"'; }

std::string tabField(const TransferValue& value) {
  const std::string text = value.text.value_or("");
  return value.isNumber ? text : inQuotes(text);
}

// Appends the fields that `textOf` makes of the values.
template <class Values, class TextOf>
void appendTabLine(std::string& text, const Values& values, TextOf textOf) {
  for (std::size_t index = 0; index < values.size(); index++) {
    if (index > 0) text += '\t';
    text += textOf(values[index]);
  }
  text += "\r\n";
}

void appendRtfByte(std::string& rtf, char byte) {
  constexpr char hexDigits[] = "0123456789abcdef";
  const auto code = static_cast<unsigned char>(byte);
  rtf += {'\\', '\'', hexDigits[code >> 4], hexDigits[code & 15]};
}

void appendRtfText(std::string& rtf, std::string_view text) {
  for (std::size_t offset = 0, size = 0; offset < text.size(); offset += size) {
    size = mbcs::charSize(text, offset);
    const char first = text[offset];
    const bool isAscii = size == 1 && static_cast<unsigned char>(first) < 128;
    const bool endsLine = first == '\n' || first == '\r';
    if (!isAscii) {
      // The second byte of a character may look like a backslash or a brace, so it is written as a number too.
      for (const char byte : text.substr(offset, size)) appendRtfByte(rtf, byte);
    } else if (endsLine) {
      if (text.substr(offset).starts_with("\r\n")) size = 2;
      rtf += "\\line ";
    } else {
      if (first == '\\' || first == '{' || first == '}') rtf += '\\';
      rtf += first;
    }
  }
}

constexpr std::string_view rtfPrologue =
    "{\\rtf1\\ansi \\deff4\\deflang1033{\\fonttbl{\\f4\\froman\\fcharset0\\fprq2 Times New Roman;}}"
    "{\\colortbl;\\red0\\green0\\blue0;\\red0\\green0\\blue255;\\red0\\green255\\blue255;\\red0\\green255\\blue0;\\red255\\green0\\blue255;"
    "\\red255\\green0\\blue0;\\red255\\green255\\blue0;\\red255\\green255\\blue255;\\red0\\green0\\blue128;\\red0\\green128\\blue128;"
    "\\red0\\green128\\blue0;\\red128\\green0\\blue128;\\red128\\green0\\blue0;\\red128\\green128\\blue0;\\red128\\green128\\blue128;"
    "\\red192\\green192\\blue192;}"
    "{\\stylesheet{\\f4\\fs20 \\snext0 Normal;}{\\*\\cs10 \\additive Default Paragraph Font;}}"
    "{\\info{\\version1}{\\edmins1}{\\nofpages0}{\\nofwords0}{\\nofchars0}{\\vern49203}}"
    "\\widowctrl\\ftnbj\\aenddoc\\formshade \\fet0\\sectd \\linex0\\endnhere "
    "{\\*\\pnseclvl1\\pnucrm\\pnstart1\\pnindent720\\pnhang{\\pntxta .}}{\\*\\pnseclvl2\\pnucltr\\pnstart1\\pnindent720\\pnhang{\\pntxta "
    ".}}"
    "{\\*\\pnseclvl3\\pndec\\pnstart1\\pnindent720\\pnhang{\\pntxta .}}{\\*\\pnseclvl4\\pnlcltr\\pnstart1\\pnindent720\\pnhang{\\pntxta )}}"
    "{\\*\\pnseclvl5\\pndec\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl6\\pnlcltr\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl7\\pnlcrm\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl8\\pnlcltr\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl9\\pnlcrm\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}";

// In twips.
constexpr int firstColumnEnd = 1157;
constexpr int columnWidth = 1500;

std::string rtfRowStart(std::size_t columnCount) {
  std::string rtf = "\\trowd \\trgaph108\\trleft-108 ";
  for (int column = 0; column < int(columnCount); column++) rtf += " \\cellx" + std::to_string(firstColumnEnd + columnWidth * column);
  return rtf;
}

}  // namespace

TransferTable transferTableOf(const VnOle& object, const View& view, RowSpan rows, TransferGrouping grouping) {
  const std::span<const ExpressionPtr> targets = listItemsOf(object.target);
  TableBuilder builder(targets, view, rows);

  const bool isGrouped =
      grouping == TransferGrouping::byKeys && std::ranges::any_of(targets, [](auto& item) { return hasAggregate(*item); });
  if (!isGrouped) {
    for (auto row = unsigned(rows.first); row < rows.end; row++) builder.addLine({&row, 1});
    return builder.takeTable();
  }

  const Partition groups(view, rows, groupKeysOf(object));
  for (std::size_t group = 0; group < groups.size(); group++) builder.addLine(groups.rows(group));
  return builder.takeTable();
}

std::string tabTextOf(const TransferTable& table, FirstLine firstLine) {
  std::string text;
  if (firstLine == FirstLine::empty) text = "\r\n";
  if (firstLine == FirstLine::headings) appendTabLine(text, table.headings, inQuotes);
  for (const auto& line : table.lines) appendTabLine(text, line, tabField);
  return text;
}

std::string rtfOf(const TransferTable& table) {
  const std::string rowStart = rtfRowStart(table.headings.size());
  std::string rtf(rtfPrologue);
  for (const auto& line : table.lines) {
    const bool isFirst = &line == &table.lines.front();
    if (!isFirst) rtf += ' ';
    rtf += rowStart;
    rtf += isFirst ? " \\pard\\plain \\intbl \\f4\\fs20 " : " \\pard \\intbl ";
    for (const TransferValue& value : line) {
      appendRtfText(rtf, value.text.value_or(""));
      rtf += "\\cell ";
    }
    rtf += "\\pard \\intbl \\row";
  }
  return rtf + " \\pard \\par }";
}

}  // namespace vn
