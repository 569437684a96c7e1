#include "vantile/rows/codetable.h"

#include <memory>
#include <optional>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"

namespace vn {

namespace {

// "null!" may be written in any case.
std::string canonicalValue(const std::string& value) {
  constexpr std::string_view nullValue = "null!";
  return mbcs::compareNoCase(value, nullValue) == 0 ? std::string(nullValue) : value;
}

std::string formatWithMask(const VnDateTime& value, std::string_view mask) {
  return vm::DisplayFormat::compile(vm::DisplayFormat::Kind::dateTime, mask)->formatDateTime(value).text;
}

// A datetime at midnight can be written with or without its time. Returns the spelling that `text` does not use, or nullopt if `text` is
// not such a datetime.
std::optional<std::string> otherMidnightSpelling(std::string_view text) {
  const auto value = vm::parseDateTime(vm::UserText(text), vm::DateKind::dateTime);
  if (!value || value->hour || value->minute || value->second || value->microseconds) return std::nullopt;
  const std::string dateOnly = formatWithMask(*value, "[SHORTDATE]");
  return dateOnly == text ? formatWithMask(*value, "[SHORTDATE] [TIME]") : dateOnly;
}

// Lists, radio buttons and check boxes have a code table even while it is empty, so that an application can fill it.
bool needsCodeTable(const VnObject* object) {
  const auto* column = cast<VnColumnObject>(object);
  return column && !std::holds_alternative<VnEdit>(column->style) && !std::holds_alternative<VnEditMask>(column->style);
}

const std::string* lookUp(const std::unordered_map<std::string, std::string>& index, std::string_view key) {
  const auto found = index.find(std::string(key));
  return found == index.end() ? nullptr : &found->second;
}

}  // namespace

CodeTable::CodeTable(const VnColumn& column) : source_(column.values) {
  for (const Entry& entry : parseCodeTable(source_)) {
    entries_.push_back(entry);
    if (column.type.type != VnValueType::dateTime || !entry.value) continue;
    if (const auto spelling = otherMidnightSpelling(*entry.value)) entries_.push_back({entry.display, spelling});
  }
  rebuildIndexes();
}

void CodeTable::rebuildIndexes() {
  displayByValue_.clear();
  valueByDisplay_.clear();
  for (const Entry& entry : entries_) {
    const std::string display = entry.displayText();
    const std::string value = canonicalValue(entry.valueText());
    displayByValue_.try_emplace(value, display);
    valueByDisplay_.try_emplace(display, value);
  }
}

const std::string* CodeTable::displayFor(std::string_view value) const { return lookUp(displayByValue_, value); }

const std::string* CodeTable::valueFor(std::string_view display) const { return lookUp(valueByDisplay_, display); }

void CodeTable::setEntry(int index, std::string_view text, bool isValue) {
  if (index < 0) return;
  if (index >= count()) entries_.resize(std::size_t(index) + 1);
  Entry& entry = entries_[std::size_t(index)];
  (isValue ? entry.value : entry.display) = text;
  rebuildIndexes();
}

void CodeTable::storeIn(VnColumn& column) {
  source_ = formatCodeTable(entries_);
  column.values = source_;
}

CodeTable* codeTableOf(const VnInstance& vantile, int column) {
  VnColumn* const definition = columnAt(vantile, column);
  if (!definition) return nullptr;

  CodeTable* const cached = definition->state.find<CodeTable>();
  if (cached && cached->source() == definition->values) return cached;
  if (definition->values.empty() && !needsCodeTable(definition->object)) return nullptr;

  definition->state.set(std::make_shared<CodeTable>(*definition));
  return definition->state.find<CodeTable>();
}

}  // namespace vn
