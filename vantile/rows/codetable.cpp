#include "vantile/rows/codetable.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "mbcs/mbcs.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

constexpr std::string_view nullValue = "null!";

std::string keyOf(std::string_view value) {  // every way to write the null is the same
  return std::string(mbcs::compareNoCase(value, nullValue) == 0 ? nullValue : value);
}

std::string formatted(const VnDateTime& moment, std::string_view mask) {
  return DisplayFormat::compile(DisplayFormat::Kind::dateTime, mask)->formatDateTime(moment).text;
}

// A day is written with or without its time: the way that `value` is not.
std::optional<std::string> otherForm(std::string_view value) {
  const auto moment = parseDateTime(value, DateKind::dateTime);
  if (!moment || moment->hour || moment->minute || moment->second || moment->microseconds) return {};
  const std::string day = formatted(*moment, "[SHORTDATE]");
  return day == value ? formatted(*moment, "[SHORTDATE] [TIME]") : day;
}

bool isTyped(const VnObject* object) {  // in an edit, where values are texts of their own unless a table says otherwise
  const auto* column = cast<VnColumnObject>(object);
  return !column || std::holds_alternative<VnEdit>(column->style) || std::holds_alternative<VnEditMask>(column->style);
}

}  // namespace

CodeTable::CodeTable(const VnColumn& column) : source_(column.values) {
  for (const Entry& entry : parseCodeTable(source_)) {
    entries_.push_back(entry);
    const auto other = entry.value && column.type.type == VnValueType::dateTime ? otherForm(*entry.value) : std::nullopt;
    if (other) entries_.push_back({entry.display, other});
  }
  index();
}

void CodeTable::storeIn(VnColumn& column) {
  source_ = formatCodeTable(entries_);
  column.values = source_;
}

void CodeTable::index() {
  displays_.clear();
  values_.clear();
  for (const Entry& entry : entries_) {  // the first of equal ones counts
    const std::string display = entry.displayText();
    const std::string value = entry.valueText();
    displays_.try_emplace(keyOf(value), display);
    values_.try_emplace(display, keyOf(value));
  }
}

const std::string* CodeTable::displayFor(std::string_view value) const {
  const auto found = displays_.find(std::string(value));
  return found == displays_.end() ? nullptr : &found->second;
}

const std::string* CodeTable::valueFor(std::string_view display) const {
  const auto found = values_.find(std::string(display));
  return found == values_.end() ? nullptr : &found->second;
}

void CodeTable::setEntry(int entry, std::string_view text, bool isValue) {
  if (entry < 0) return;
  if (entry >= count()) entries_.resize(std::size_t(entry) + 1);
  Entry& changed = entries_[std::size_t(entry)];
  (isValue ? changed.value : changed.display) = text;
  index();
}

CodeTable* codeTableOf(const VnInstance& vantile, int column) {
  if (!vantile.table || column < 1 || column > int(vantile.table->columns.size())) return nullptr;
  VnColumn& definition = vantile.table->columns[std::size_t(column) - 1];
  CodeTable* table = definition.state.find<CodeTable>();
  if (table && table->source_ == definition.values) return table;
  if (definition.values.empty() && isTyped(definition.object)) return nullptr;
  definition.state.set(std::make_shared<CodeTable>(definition));
  return definition.state.find<CodeTable>();
}

}  // namespace vn
