#include "vantile/ole/transfer.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <string_view>
#include <utility>

#include "mbcs/mbcs.h"
#include "platform/window/clipboard.h"
#include "platform/window/cursor.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/arranging/partition.h"

namespace vn {

using platform::OleServer;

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

// Runs a server for the duration of a transfer if it does not run anyway.
class RunningServer {
 public:
  explicit RunningServer(OleServer& server) : server_(server), isStartedHere_(!server.isRunning()) {
    if (!isStartedHere_) return;
    const platform::WaitCursor waitCursor;
    server_.run();
  }
  ~RunningServer() {
    if (isStartedHere_) server_.close();
  }
  RunningServer(const RunningServer&) = delete;

 private:
  OleServer& server_;
  const bool isStartedHere_;
};

struct Transfer {
  const VnOle& object;
  const View& view;
  RowSpan rows;
  OleServer& server;

  TransferTable table(TransferGrouping grouping) const { return transferTableOf(object, view, rows, grouping); }
};

bool sendTabText(const Transfer& transfer, FirstLine firstLine) {
  std::string text = tabTextOf(transfer.table(TransferGrouping::byKeys), firstLine);
  return transfer.server.setData(platform::CF_TEXT, std::move(text));
}

bool sendRtf(const Transfer& transfer) {
  std::string rtf = rtfOf(transfer.table(TransferGrouping::byKeys));
  return transfer.server.setData(platform::registerClipboardFormat("Rich Text Format"), std::move(rtf));
}

// A worksheet finds the range that is in use by a number in its last cell. The marked range is limited, the rows are not.
bool markLastCell(OleServer& server, RowSpan rows, std::size_t columnCount, double mark) {
  constexpr long maxMarkedRow = 1000;
  constexpr std::size_t maxMarkedColumn = 256;
  return server.putCell(int(std::min(rows.end - rows.first, maxMarkedRow)), int(std::min(columnCount, maxMarkedColumn)), mark);
}

// Null values leave their cells as they are.
bool fillCells(OleServer& server, const TransferTable& table) {
  for (std::size_t line = 0; line < table.lines.size(); line++) {
    for (std::size_t column = 0; column < table.lines[line].size(); column++) {
      const std::optional<std::string>& text = table.lines[line][column].text;
      if (text && !server.putCell(int(line) + 1, int(column) + 1, *text)) return false;
    }
  }
  return true;
}

bool sendWorksheet(const Transfer& transfer) {
  constexpr std::string_view classFilledByCell = "{00020820-0000-0000-C000-000000000046}";
  constexpr double markOfCells = 137;
  constexpr double markOfText = 99;

  if (mbcs::compareNoCase(transfer.server.classId, classFilledByCell) == 0) {
    const TransferTable table = transfer.table(TransferGrouping::eachRow);
    return markLastCell(transfer.server, transfer.rows, table.headings.size(), markOfCells) && fillCells(transfer.server, table);
  }

  std::string text = tabTextOf(transfer.table(TransferGrouping::byKeys), FirstLine::none);
  return markLastCell(transfer.server, transfer.rows, listItemsOf(transfer.object.target).size(), markOfText) &&
         transfer.server.setData(platform::CF_TEXT, std::move(text));
}

bool startsWithNoCase(std::string_view text, std::string_view prefix) {
  return mbcs::compareNoCase(text.substr(0, prefix.size()), prefix) == 0;
}

bool isOneOf(std::string_view name, std::span<const std::string_view> names) {
  return std::ranges::any_of(names, [&](std::string_view each) { return mbcs::compareNoCase(name, each) == 0; });
}

constexpr std::string_view worksheetTypes[] = {"Microsoft Excel 5.0 Worksheet", "Microsoft Excel Worksheet", "Microsoft Excel Macrosheet",
                                               "Microsoft Excel 5.0 Macrosheet"};
constexpr std::string_view documentTypes[] = {"Microsoft Word 6.0 Document", "Microsoft Word Document"};

struct TransferForm {
  bool (*suits)(const OleServer& server);
  bool (*send)(const Transfer& transfer);
};

// The first form that suits the server is used.
constexpr TransferForm transferForms[] = {
    {[](const OleServer& server) { return server.wantsHeadings.has_value(); },
     [](const Transfer& transfer) {
       return sendTabText(transfer, *transfer.server.wantsHeadings ? FirstLine::headings : FirstLine::none);
     }},
    {[](const OleServer& server) { return startsWithNoCase(server.userType, "Microsoft Graph"); },
     [](const Transfer& transfer) { return sendTabText(transfer, FirstLine::empty); }},
    {[](const OleServer& server) { return startsWithNoCase(server.progId, "Excel.Sheet") || isOneOf(server.userType, worksheetTypes); },
     sendWorksheet},
    {[](const OleServer& server) { return startsWithNoCase(server.progId, "Word.Document") || isOneOf(server.userType, documentTypes); },
     sendRtf},
    {[](const OleServer&) { return true; }, [](const Transfer& transfer) { return sendTabText(transfer, FirstLine::none); }},
};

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

bool sendRows(const VnOle& object, const View& view, RowSpan rows, OleServer& server) {
  const auto suitsServer = [&](const TransferForm& form) { return form.suits(server); };
  return callForeign(view.vantile(), [&] {
    std::optional<RunningServer> running;
    callForeign(view.vantile(), [&] { running.emplace(server); });
    return std::ranges::find_if(transferForms, suitsServer)->send({object, view, rows, server});
  });
}

}  // namespace vn
