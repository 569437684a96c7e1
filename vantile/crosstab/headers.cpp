#include "vantile/crosstab/headers.h"

#include <algorithm>
#include <charconv>
#include <set>
#include <string_view>
#include <unordered_map>
#include <variant>

#include "hostapi/formats/isodate.h"
#include "hostapi/formats/localesettings.h"
#include "vantile/record/columns.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/valuekey.h"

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

// Returns the header in both notations and, if it differs, the same value as people write it in a definition: a number with a decimal
// point, and midnight as its day.
std::vector<std::string> spellingsOf(const std::string& header, const std::string& userHeader, const std::optional<DbValue>& value,
                                     VnValueType type) {
  std::vector<std::string> spellings{header, userHeader};
  if (!value) return spellings;

  if (isNumericType(type)) {
    std::ranges::replace(spellings.emplace_back(header), ',', '.');
  } else if (const auto* const moment = std::get_if<VnDateTime>(&*value); moment && hasDate(*moment)) {
    const std::string day = vm::isoDateText(*moment);
    if (valueKey(vm::ProgramText(day), type) == valueKey(cellOf(*value), type)) spellings.push_back(day);
  }
  return spellings;
}

// A date with the separator of the user's dates is one of them, such as "11/01/2026" for the 11th of January.
std::optional<std::string> valueKeyOfArgument(std::string_view text, VnValueType type) {
  const bool isUsersDate = isDateTimeType(type) && text.find(vm::localeSettings().dateSeparator) != text.npos;
  return isUsersDate ? valueKey(vm::UserText(text), type) : valueKey(vm::ProgramText(text), type);
}

}  // namespace

std::vector<std::optional<DbValue>> valuesOfHeaders(std::vector<std::string> headersOfLevel, VnColumnType type) {
  // Nothing separates the thousands of a header, so a comma is the decimal separator of the user who has made the definition.
  if (isNumericType(type.type))
    for (std::string& number : headersOfLevel) std::ranges::replace(number, ',', '.');
  return parseWrittenValues(headersOfLevel, type);
}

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
  const std::size_t key = keyOfColumn(column);
  return key < headersOfKeys.size() ? &headersOfKeys[key] : nullptr;
}

bool TableShape::standUnderOneHeader(int column, int otherColumn, std::size_t level) const {
  const Headers* const headers = headersOf(column);
  const Headers* const others = headersOf(otherColumn);
  if (!headers || !others) return false;
  return std::equal(headers->begin(), headers->begin() + std::ptrdiff_t(std::min(level + 1, headers->size())), others->begin());
}

bool TableShape::isAmbiguous(const CrosstabValue& value) const {
  const KeysUnderHeader* const keys = keysUnderHeaderOf(value);
  return keys && keys->headerCount > 1;
}

bool TableShape::columnHolds(const CrosstabValue& value, int column) const {
  if (!headersOf(column) || (column - rowColumnCount - 1) % valueCount + 1 != value.number) return false;
  if (value.level == 0) return true;

  const KeysUnderHeader* const keys = keysUnderHeaderOf(value);
  return keys && keys->areUnder[keyOfColumn(column)];
}

// The functions count levels from 1 and from the inside.
const TableShape::KeysUnderHeader* TableShape::keysUnderHeaderOf(const CrosstabValue& value) const {
  if (value.level <= 0 || value.level > std::ssize(levelTypes)) return nullptr;

  const std::size_t level = levelTypes.size() - std::size_t(value.level);
  const auto [found, isNew] = keysUnderHeaders_.try_emplace({level, std::string(value.header)});
  if (isNew) found->second = findKeysUnder(level, value.header);
  return &found->second;
}

// Headers as they are stored or converted to texts come before those that are only written in another way.
TableShape::KeysUnderHeader TableShape::findKeysUnder(std::size_t level, std::string_view header) const {
  const Joining joining = header.find('\t') == header.npos ? Joining::runTogether : Joining::withTabs;
  for (const std::vector<Headers>* const headers : {&headersOfKeys, &userHeadersOfKeys}) {
    KeysUnderHeader equal = findKeys(level, [&](std::size_t key) { return subtotalHeader((*headers)[key], level, joining) == header; });
    if (equal.headerCount > 0) return equal;
  }

  const bool areJoined = levelTypes.size() >= levelsWithJoinedHeaders && level > 0;
  if (areJoined && joining == Joining::runTogether)
    return findKeys(level, [&](std::size_t key) { return areRunTogether(header, key, 0, level); });

  const std::vector<std::string_view> written = fieldsOfLine(header);
  return findKeys(level, [&](std::size_t key) { return hasValuesOf(key, level, written); });
}

TableShape::KeysUnderHeader TableShape::findKeys(std::size_t level, const auto& isUnder) const {
  KeysUnderHeader keys;
  std::set<std::string> foundHeaders;
  for (std::size_t key = 0; key < headersOfKeys.size(); key++) {
    keys.areUnder.push_back(isUnder(key));
    if (keys.areUnder.back()) foundHeaders.insert(subtotalHeader(headersOfKeys[key], level, Joining::withTabs));
  }
  keys.headerCount = foundHeaders.size();
  return keys;
}

bool TableShape::hasValuesOf(std::size_t key, std::size_t level, std::span<const std::string_view> written) const {
  const std::size_t outermost = levelTypes.size() < levelsWithJoinedHeaders ? level : 0;
  if (written.size() != level - outermost + 1) return false;
  for (std::size_t index = 0; index < written.size(); index++) {
    const VnValueType type = levelTypes[outermost + index];
    const std::optional<DbValue>& value = valuesOfLevels[outermost + index][key];

    // The empty header of null is no value.
    const bool isEqual = value ? valueKeyOfArgument(written[index], type) == valueKey(cellOf(*value), type)
                               : written[index] == headersOfKeys[key][outermost + index];
    if (!isEqual) return false;
  }
  return true;
}

bool TableShape::areRunTogether(std::string_view text, std::size_t key, std::size_t firstLevel, std::size_t lastLevel) const {
  if (firstLevel > lastLevel) return text.empty();

  const std::string& header = headersOfKeys[key][firstLevel];
  const std::vector<std::string> spellings =
      spellingsOf(header, userHeadersOfKeys[key][firstLevel], valuesOfLevels[firstLevel][key], levelTypes[firstLevel]);
  return std::ranges::any_of(spellings, [&](const std::string& spelling) {
    return text.starts_with(spelling) && areRunTogether(text.substr(spelling.size()), key, firstLevel + 1, lastLevel);
  });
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

std::vector<Headers> readLinesOfDesign(std::span<const std::string> lines, int valueCount) {
  const int keyCount = int(fieldsOfLine(lines.front()).size()) / valueCount;
  std::vector<Headers> keys = readDataLines(lines, keyCount, valueCount).value_or(std::vector<Headers>());
  if (!keys.empty()) keys.erase(keys.begin());
  return keys;
}

std::vector<ColumnKey> keysWithHeaders(std::span<const Headers> headersOfKeys) {
  std::vector<ColumnKey> keys;
  for (std::size_t index = 0; index < headersOfKeys.size(); index++) {
    const Headers& headers = headersOfKeys[index];
    const int outerLevels = int(headers.size()) - 1;
    int sharedLevels = 0;
    if (index + 1 < headersOfKeys.size())
      while (sharedLevels < outerLevels && headers[std::size_t(sharedLevels)] == headersOfKeys[index + 1][std::size_t(sharedLevels)])
        sharedLevels++;
    keys.push_back({.headers = headers,
                    .userHeaders = headers,
                    .captions = headers,
                    .captionExpressions = Headers(headers.size()),
                    .closedLevels = outerLevels - sharedLevels});
  }
  return keys;
}

}  // namespace vn::crosstab
