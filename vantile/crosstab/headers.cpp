#include "vantile/crosstab/headers.h"

#include <algorithm>
#include <charconv>
#include <string_view>
#include <unordered_map>

namespace vn::crosstab {

namespace {

// From this number of levels on, a header alone is not enough to identify a subtotal.
constexpr std::size_t levelsWithJoinedHeaders = 3;

std::vector<std::string_view> fieldsOfLine(std::string_view line) {
  std::vector<std::string_view> fields;
  for (std::size_t begin = 0; begin <= line.size();) {
    const std::size_t end = std::min(line.find('\t', begin), line.size());
    fields.push_back(line.substr(begin, end - begin));
    begin = end + 1;
  }
  return fields;
}

// Returns the header of each value column, or nullopt unless the fields cover exactly `columnCount` columns.
std::optional<std::vector<std::string_view>> readOuterLine(std::string_view line, std::size_t columnCount) {
  std::vector<std::string_view> headers;
  for (const std::string_view field : fieldsOfLine(line)) {
    const std::size_t blank = field.rfind(' ');
    if (blank == field.npos) continue;

    std::size_t span = 0;
    const char* const end = field.data() + field.size();
    const auto parsed = std::from_chars(field.data() + blank + 1, end, span);
    if (parsed.ec != std::errc() || parsed.ptr != end || span > columnCount - headers.size()) return std::nullopt;
    headers.insert(headers.end(), span, field.substr(0, blank));
  }
  return headers.size() == columnCount ? std::optional(headers) : std::nullopt;
}

}  // namespace

std::string subtotalHeader(const Headers& headers, std::size_t level, Joining joining) {
  if (headers.size() < levelsWithJoinedHeaders) return headers[level];

  std::string text = headers.front();
  for (std::size_t inner = 1; inner <= level; inner++) text += (joining == Joining::withTabs ? "\t" : "") + headers[inner];
  return text;
}

Joining joiningFor(std::span<const ColumnKey> keys) {
  const std::size_t levelCount = keys.empty() ? 0 : keys.front().headers.size();
  for (std::size_t level = 1; level + 1 < levelCount; level++) {
    std::unordered_map<std::string, std::string> meanings;
    for (const ColumnKey& key : keys) {
      const std::string meaning = subtotalHeader(key.headers, level, Joining::withTabs);
      const auto known = meanings.try_emplace(subtotalHeader(key.headers, level, Joining::runTogether), meaning).first;
      if (known->second != meaning) return Joining::withTabs;
    }
  }
  return Joining::runTogether;
}

const Headers* TableShape::headersOf(int column) const {
  if (column <= rowColumnCount) return nullptr;
  const auto key = std::size_t((column - rowColumnCount - 1) / valueCount);
  return key < headersOfKeys.size() ? &headersOfKeys[key] : nullptr;
}

bool TableShape::standUnderOneHeader(int column, int otherColumn, std::size_t level) const {
  const Headers* const headers = headersOf(column);
  const Headers* const others = headersOf(otherColumn);
  if (!headers || !others) return false;
  return std::equal(headers->begin(), headers->begin() + std::ptrdiff_t(std::min(level + 1, headers->size())), others->begin());
}

// The functions count levels from 1 and from the inside.
bool TableShape::columnHolds(const CrosstabValue& value, int column) const {
  const Headers* const headers = headersOf(column);
  if (!headers || (column - rowColumnCount - 1) % valueCount + 1 != value.number) return false;
  if (value.level == 0) return true;
  if (value.level < 0 || value.level > std::ssize(*headers)) return false;

  const Joining joining = value.header.find('\t') == std::string::npos ? Joining::runTogether : Joining::withTabs;
  return subtotalHeader(*headers, headers->size() - std::size_t(value.level), joining) == value.header;
}

std::vector<std::string> writeDataLines(std::span<const ColumnKey> keys, int valueCount) {
  const std::size_t levelCount = keys.front().headers.size();
  std::vector<std::string> lines(levelCount);
  for (const ColumnKey& key : keys)
    for (int value = 0; value < valueCount; value++) lines[0] += key.headers.back() + "\t";

  for (std::size_t line = 1; line < levelCount; line++) {
    int span = 0;
    for (const ColumnKey& key : keys) {
      span += valueCount;

      // Stored definitions end a field one level early, so that an outer header may take several fields.
      if (key.closedLevels < std::max(int(line) - 1, 1)) continue;
      lines[line] += key.headers[levelCount - 1 - line] + " " + std::to_string(span) + "\t";
      span = 0;
    }
  }

  for (std::string& line : lines) line.pop_back();
  return lines;
}

std::optional<std::vector<Headers>> readDataLines(std::span<const std::string> lines, int keyCount, int valueCount) {
  if (lines.empty()) return std::nullopt;

  const auto columnCount = std::size_t(keyCount * valueCount);
  std::vector<Headers> keys(std::size_t(keyCount), Headers(lines.size()));
  for (std::size_t line = 0; line < lines.size(); line++) {
    const auto headers = line == 0 ? fieldsOfLine(lines[0]) : readOuterLine(lines[line], columnCount);
    if (!headers || headers->size() < columnCount) return std::nullopt;
    for (std::size_t key = 0; key < keys.size(); key++) keys[key][lines.size() - 1 - line] = (*headers)[key * std::size_t(valueCount)];
  }
  return keys;
}

}  // namespace vn::crosstab
