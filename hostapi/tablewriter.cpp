#include "hostapi/tablewriter.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <utility>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/writers/tableformat.h"
#include "platform/files/file.h"
#include "platform/files/paths.h"
#include "platform/window/clipboard.h"

namespace vm {

namespace {

// Whether headings are an ordinary first row of texts, or the format has its own way to name columns.
enum class HeadingsForm { firstRow, own };

struct FormatEntry {
  SaveType type;
  std::unique_ptr<TableFormat> (*make)(const SavedTable& table, std::string& output);
  HeadingsForm headings = HeadingsForm::firstRow;
  TableLimits limits{};
};

constexpr FormatEntry formatEntries[] = {
    {SaveType::excel, makeWorkbookFormat, HeadingsForm::firstRow, {256, 65536}},
    {SaveType::excel5, makeWorkbookFormat, HeadingsForm::firstRow, {256, 65536}},
    {SaveType::text, makeSeparatedTextFormat},
    {SaveType::csv, makeSeparatedTextFormat},
    {SaveType::clipboard, makeSeparatedTextFormat},
    {SaveType::sylk, makeSylkFormat},
    {SaveType::wks, makeWorksheetFormat, HeadingsForm::firstRow, {256, 8192}},
    {SaveType::wk1, makeWorksheetFormat, HeadingsForm::firstRow, {256, 8192}},
    {SaveType::dif, makeDifFormat},
    {SaveType::dbase2, makeDbaseFormat, HeadingsForm::own, {32, 65535}},
    {SaveType::dbase3, makeDbaseFormat, HeadingsForm::own, {.columns = 255}},
    {SaveType::sql, makeSqlFormat, HeadingsForm::own},
};

// Returns null for an unknown type.
const FormatEntry* entryOf(SaveType type) {
  const auto entry = std::ranges::find(formatEntries, type, &FormatEntry::type);
  return entry == std::end(formatEntries) ? nullptr : entry;
}

// Removes the part of a value that its column does not have.
VnDateTime restrictToKind(VnDateTime value, SaveColumn::Kind kind) {
  if (kind == SaveColumn::date) value.hour = noTime;
  if (kind == SaveColumn::time) value.year = noDate;
  return value;
}

// Counts rows and columns for a format, and passes the bytes that it produces on to the file.
class FormatWriter : public TableWriter {
 public:
  FormatWriter(const FormatEntry& entry, SavedTable table, std::string_view file)
      : table_(std::move(table)), maxRows_(entry.limits.rows), format_(entry.make(table_, output_)) {
    if (table_.type != SaveType::clipboard) isWriting_ = bool(file_.emplace(file));
    if (table_.headings == Headings::with && entry.headings == HeadingsForm::firstRow) {
      for (const SaveColumn& column : table_.columns) value(column.name);
    }
  }

  bool isWriting() const { return isWriting_; }

  bool value(const DbValue& item) override {
    isWriting_ = isWriting_ && next_.row < maxRows_ && addItem(item);
    if (++next_.column == table_.columnCount()) endRow();
    return isWriting_;
  }

  bool close() override {
    if (!std::exchange(isWriting_, false) || next_.column != 0 || !format_->finish(next_.row)) return false;
    if (file_) return file_->write(output_) && file_->commit();

    platform::setClipboardRows(output_);
    return true;
  }

 private:
  bool addItem(const DbValue& item) {
    const auto* const dateTime = std::get_if<VnDateTime>(&item);
    if (!dateTime) return format_->add(next_, item);

    const VnDateTime restricted = restrictToKind(*dateTime, table_.columns[std::size_t(next_.column)].kind);
    return format_->add(next_, hasDate(restricted) || hasTime(restricted) ? DbValue(restricted) : DbValue());
  }

  void endRow() {
    constexpr std::size_t flushSize = 64 * 1024;
    next_ = {.row = next_.row + 1};
    if (!isWriting_ || !file_ || output_.size() < flushSize) return;

    isWriting_ = file_->write(output_);
    output_.clear();
  }

  const SavedTable table_;
  const long maxRows_;
  std::string output_;
  const std::unique_ptr<TableFormat> format_;

  // The clipboard has no file.
  std::optional<platform::FileWriter> file_;

  ItemPosition next_;
  bool isWriting_ = true;
};

}  // namespace

TableLimits limitsOf(SaveType type) {
  const FormatEntry* const entry = entryOf(type);
  return entry ? entry->limits : TableLimits{};
}

std::unique_ptr<TableWriter> TableWriter::open(SaveType type, std::string_view file, std::vector<SaveColumn> columns, Headings headings) {
  const FormatEntry* const entry = entryOf(type);
  if (!entry || columns.empty() || std::ssize(columns) > entry->limits.columns) return nullptr;

  SavedTable table{type, platform::fromPath(platform::toPath(file).stem()), std::move(columns), headings};
  auto writer = std::make_unique<FormatWriter>(*entry, std::move(table), file);
  if (!writer->isWriting()) return nullptr;
  return writer;
}

}  // namespace vm
