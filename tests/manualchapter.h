#pragma once
// Reads a chapter of the manual into the parts that manual_test.cpp checks.

#include <algorithm>
#include <cctype>
#include <cstddef>
#include <fstream>
#include <optional>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

// A fenced block. It begins with "```language" or "```language file".
struct ManualBlock {
  int line;
  std::string language{};
  std::string file{};
  std::string text{};

  // The text block that follows directly, which is what the example prints.
  std::optional<std::string> output{};
};

struct ManualTable {
  using Row = std::vector<std::string>;

  // Returns the cell under a heading, or the empty text if the table has no such column.
  std::string cell(const Row& row, std::string_view heading) const {
    const auto column = std::size_t(std::ranges::find(header, heading) - header.begin());
    return column < header.size() ? row.at(column) : "";
  }

  Row header;
  std::vector<Row> rows;
};

struct ManualSection {
  std::string heading;
  std::string text;
  std::vector<ManualTable> tables;
};

// Returns the texts between backticks.
inline std::vector<std::string> codeIn(std::string_view text) {
  std::vector<std::string> codes;
  std::istringstream parts{std::string(text)};
  bool isCode = false;
  for (std::string part; std::getline(parts, part, '`'); isCode = !isCode)
    if (isCode) codes.push_back(part);
  return codes;
}

// Returns what a link to the heading has after its "#".
inline std::string anchorOf(std::string_view heading) {
  std::string anchor;
  for (const char c : heading) {
    const auto byte = static_cast<unsigned char>(c);
    if (std::isalnum(byte) || byte > 127 || c == '-' || c == '_') anchor += char(std::tolower(byte));
    if (c == ' ') anchor += '-';
  }
  return anchor;
}

class ManualChapter {
 public:
  explicit ManualChapter(const std::string& file) {
    std::ifstream page(file);
    for (std::string line; std::getline(page, line);) readLine(line);
  }

  std::vector<ManualBlock> blocks;
  std::vector<ManualSection> sections{1};

 private:
  void readLine(const std::string& line) {
    constexpr std::string_view fence = "```";
    const std::size_t indentation = std::min(line.find_first_not_of(' '), line.size());
    lineNumber_++;
    if (line.substr(indentation).starts_with(fence)) {
      isInBlock_ = !isInBlock_;
      indentation_ = indentation;
      if (isInBlock_) beginBlock(line.substr(indentation + fence.size()));
      lastFence_ = lineNumber_;
    } else if (isInBlock_) {
      // A block in a list is indented with its item.
      (isOutput_ ? *blocks.back().output : blocks.back().text) += line.substr(std::min(indentation, indentation_)) + '\n';
    } else if (line.starts_with('#')) {
      sections.push_back({line.substr(line.find(' ') + 1), {}, {}});
    } else if (line.starts_with('|')) {
      readTableRow(line);
    } else {
      sections.back().text += line + '\n';
    }
    isInTable_ = !isInBlock_ && line.starts_with('|');
  }

  void beginBlock(const std::string& info) {
    ManualBlock block{.line = lineNumber_};
    std::istringstream(info) >> block.language >> block.file;

    constexpr int linesBetween = 2;
    isOutput_ = block.language == "text" && lastFence_ > 0 && lineNumber_ == lastFence_ + linesBetween && blocks.back().language != "text";
    if (isOutput_)
      blocks.back().output.emplace();
    else
      blocks.push_back(block);
  }

  void readTableRow(const std::string& line) {
    ManualTable::Row cells;
    std::string cell;
    for (std::size_t i = 1; i < line.size(); i++) {
      const bool isEscapedBar = line.compare(i, 2, "\\|") == 0;
      if (isEscapedBar) i++;
      if (line[i] == '|' && !isEscapedBar) {
        const std::size_t begin = cell.find_first_not_of(' ');
        cells.push_back(begin == cell.npos ? "" : cell.substr(begin, cell.find_last_not_of(' ') + 1 - begin));
        cell.clear();
      } else {
        cell += line[i];
      }
    }

    std::vector<ManualTable>& tables = sections.back().tables;
    if (!isInTable_)
      tables.push_back({cells, {}});
    else if (!line.starts_with("|-"))
      tables.back().rows.push_back(cells);
  }

  int lineNumber_ = 0;
  int lastFence_ = 0;
  std::size_t indentation_ = 0;
  bool isInBlock_ = false;
  bool isOutput_ = false;
  bool isInTable_ = false;
};
