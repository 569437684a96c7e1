#include "vantile/rows/codetable.h"

#include <cstddef>
#include <memory>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "vantile/record/checkboxvalues.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"

namespace vn {

namespace {

// Lists, radio buttons and check boxes have a code table even while it is empty, so that an application can fill it.
bool needsCodeTable(const VnObject* object) {
  const auto* column = cast<VnColumnObject>(object);
  return column && !std::holds_alternative<VnEdit>(column->style) && !std::holds_alternative<VnEditMask>(column->style);
}

std::optional<int> lookUp(const std::unordered_map<std::string, int>& index, std::string_view key) {
  const auto found = index.find(std::string(key));
  return found == index.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

CodeTable::CodeTable(const VnColumn& column) : source_(column.values), type_(column.type), entries_(parseCodeTable(source_)) {
  rebuildIndexes();
}

void CodeTable::rebuildIndexes() {
  displays_.clear();
  nullEntry_.reset();
  entryByKey_.clear();
  entryByWrittenValue_.clear();
  entryByDisplay_.clear();
  firstWithValue_.clear();

  std::vector<std::string> written;
  for (const Entry& entry : entries_) written.push_back(entry.valueText());
  values_ = parseWrittenValues(written, type_);
  for (int index = 0; index < count(); index++) {
    firstWithValue_.push_back(indexValue(index, written[std::size_t(index)]));
    displays_.push_back(entry(index).displayText());
    entryByDisplay_.try_emplace(vm::withOrdinaryBlanks(displays_.back()), index);
  }
}

int CodeTable::indexValue(int index, const std::string& written) {
  if (isNullValueText(written)) {
    if (!nullEntry_) nullEntry_ = index;
    return *nullEntry_;
  }

  const int firstWritten = entryByWrittenValue_.try_emplace(written, index).first->second;
  const std::optional<DbValue>& value = values_[std::size_t(index)];
  return value ? entryByKey_.try_emplace(valueKey(cellOf(*value), type_.type), index).first->second : firstWritten;
}

std::optional<int> CodeTable::findValue(const Cell& value) const {
  return value.isNull() ? nullEntry_ : lookUp(entryByKey_, valueKey(value, type_.type));
}

std::optional<int> CodeTable::findValue(vm::UserText value) const {
  if (isNullValueText(value.text)) return nullEntry_;
  const std::optional<std::string> key = valueKey(value, type_.type);
  return key ? lookUp(entryByKey_, *key) : std::nullopt;
}

std::optional<int> CodeTable::findWrittenValue(std::string_view text) const { return lookUp(entryByWrittenValue_, text); }

std::string CodeTable::listedText(std::string_view typed) const {
  const std::string plain = vm::withOrdinaryBlanks(typed);
  const std::string text(vm::withoutSurroundingSpace(plain));
  return !text.empty() && !entryByDisplay_.contains(plain) && entryByDisplay_.contains(text) ? text : plain;
}

std::optional<std::string> CodeTable::valueFor(std::string_view display) const {
  const std::optional<int> index = lookUp(entryByDisplay_, listedText(display));
  return index ? std::optional(valueOf(*index)) : std::nullopt;
}

std::string CodeTable::valueOf(int index) const {
  const std::string written = entry(index).valueText();
  if (isNullValueText(written)) return std::string(nullValueText);

  const std::optional<DbValue>& value = values_[std::size_t(index)];
  return value ? typedText(written, *value, type_) : written;
}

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

const CodeTable* displayedCodesOf(const VnInstance& vantile, int column) {
  const VnColumn* const definition = columnAt(vantile, column);
  return definition && hasCodeTableOfCheckBox(*definition) ? nullptr : codeTableOf(vantile, column);
}

}  // namespace vn
