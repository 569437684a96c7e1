#include "richtext/control/letters/sourcerows.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/draw/textlines.h"
#include "platform/support/cstring.h"
#include "richtext/control/audience.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/fields.h"
#include "richtext/control/messagetable.h"
#include "richtext/formats/rtf/fieldinstruction.h"

namespace richtext::control {
namespace {

using platform::textOrEmpty;

// What a field shows while it has no value.
const std::string noValueText = "??";

std::string describeSource(Window source, const std::string& request) {
  char* const description = vnDescribe(source.id(), request.c_str());
  const std::string text(textOrEmpty(description));
  vnStgFree(source.id(), description);
  return text;
}

std::string plainItemText(Window source, long row, int column) {
  std::vector<char> text(std::size_t(std::max(vnGetItemLength(source.id(), int(row), column, VNB_PRIMARY, 0), 0)) + 1);
  vnGetItemString(source.id(), int(row), column, text.data(), int(text.size()), VNB_PRIMARY, 0);
  return text.data();
}

// An entry is valid only until foreign code runs, so the list is entered anew for each. `visit` must read the entry before anything else,
// except for its name, which stays valid and is in capitals.
template <auto first, auto next, auto describe>
void forEachEntry(Window source, const std::function<void(const RtcEntryInfo&)>& visit) {
  for (int index = 0;; index++) {
    VnEntry* entry = first(source.id());
    for (int skipped = 0; skipped < index; skipped++) entry = next(entry);

    RtcEntryInfo info{};
    if (!describe(source.id(), entry, &info)) return;
    const std::string name = mbcs::upper(info.name);
    info.name = name.c_str();
    visit(info);
  }
}

void invalidateWithChildren(Window window) {
  window.invalidateRect();
  for (const Window child : window.children()) invalidateWithChildren(child);
}

// Calls VN_GetRowId or VN_GetRowFromId.
long callRowMethod(Window source, VmFunction method, long argument) {
  const std::unique_ptr<VmObject, decltype(&vmObjectFree)> vantile(vmObjectNew(VMO_VANTILE, source.id(), nullptr), vmObjectFree);
  VmValue value{};
  value.type = VMT_INT32;
  value.number = double(argument);
  const std::unique_ptr<VmCall, decltype(&vmCallFree)> call(vmCallNew(nullptr, vantile.get(), &value, 1), vmCallFree);
  return method(call.get(), 1) == VM_CALL_DONE ? long(vmCallValue(call.get(), VM_RESULT)->number) : failed;
}

struct OwnRows {
  std::shared_ptr<SourceRows> rows{};
};

const ListenerTable documentListeners{
    {Notification::documentSetUp,
     [](Control& control) {
       if (const std::shared_ptr<BoundRows> rows = control.rows) rows->documentReplaced();
     }},

    // A field that is pasted, or that undo brings back, still looks as another row has required.
    {Notification::fieldInserted,
     [](Control& control) {
       if (const std::shared_ptr<BoundRows> rows = control.rows) rows->documentChanged();
     }},
};

}  // namespace

long SourceRows::count() { return std::max<long>(source_.sendMessage(VNM_ROWCOUNT), 0); }

bool SourceRows::hasRow(long row) {
  if (row > count() && vnrte_retrieve_as_required(source_.id())) {
    while (row > count() && vnrte_retrieve_pending(source_.id())) continue;
  }
  return row >= 1 && row <= count();
}

long SourceRows::idOf(long row) { return callRowMethod(source_, VN_GetRowId, row); }
long SourceRows::rowWithId(long id) { return callRowMethod(source_, VN_GetRowFromId, id); }

int SourceRows::columnOf(std::string_view fieldName) {
  const auto found = columns_.find(mbcs::upper(fieldName));
  return found == columns_.end() ? 0 : found->second;
}

int SourceRows::columnOfField(int id) {
  const auto found = shown_.find(id);
  return found == shown_.end() ? 0 : found->second.column;
}

bool SourceRows::showsText(int id, std::string_view text) {
  const auto found = shown_.find(id);
  if (found == shown_.end()) return false;

  // The text of a field that was edited has CR LF, whatever the source has.
  return platform::withLineBreaks(found->second.text, "\n") == platform::withLineBreaks(text, "\n");
}

void SourceRows::bind() {
  columns_.clear();
  looks_.clear();
  const int columnCount = std::atoi(describeSource(source_, "vantile.column.count").c_str());
  for (int column = 1; column <= columnCount; column++) {
    columns_[mbcs::upper(describeSource(source_, "#" + std::to_string(column) + ".name"))] = column;
    const char* const entryName = isOwnVantile() ? vnrte_column_name(vnrte_first_column(source_.id()), column) : nullptr;
    if (entryName) columns_[mbcs::upper(entryName)] = column;
  }

  nameRowFields();
  if (isOwnVantile()) return;
  for (const auto& [name, column] : ByName<int>(columns_)) Fields(control_.engine).idOf(name);
}

void SourceRows::nameRowFields() {
  FieldNames names;
  for (const auto& [name, column] : columns_) names.push_back(name);
  if (isOwnVantile()) {
    forEachEntry<vnrte_first_compute, vnrte_next_compute, vnrte_compute>(source_,
                                                                         [&](const RtcEntryInfo& entry) { names.push_back(entry.name); });
  }
  Fields(control_.engine).setRowFields(names);
}

void SourceRows::documentChanged() {
  bind();
  showCurrentRow();
  clearUnboundFields();
}

// Without its column or computed field, a field would show the value of the current row on all others.
void SourceRows::clearUnboundFields() {
  whileFilling([this] {
    for (const auto& [id, field] : std::map(shown_)) {
      const std::string name = mbcs::upper(Fields(control_.engine).nameOf(id));
      if (columns_.contains(name) || looks_.contains(name)) continue;

      shown_.erase(id);
      send(control_.engine, msg::setFieldValue, id, noValueText.c_str());
    }
  });
}

std::vector<std::string> SourceRows::unknownFields() const {
  const Fields fields(control_.engine);
  std::vector<std::string> names;
  for (const int id : fields.ids()) {
    const std::string name = fields.nameOf(id);
    const std::string capitals = mbcs::upper(name);
    const std::string value = fields.valueOf(id);
    const bool hasOwnValue = rtf::pageFieldName(capitals) || (!value.empty() && value != noValueText);
    if (!columns_.contains(capitals) && !looks_.contains(capitals) && !hasOwnValue) names.push_back(name);
  }
  return names;
}

void SourceRows::bringRowIntoRange() {
  if (!hasRow(control_.row)) control_.row = count() > 0 ? std::clamp(control_.row, 1L, count()) : 0;
}

// Filling a field can scroll the text, which asks for the computed fields again. During an edit the names of the fields cannot be read.
void SourceRows::whileFilling(const std::function<void()>& work) {
  if (isFilling_ || paneInFieldEdit(control_)) return;

  isFilling_ = true;
  readFieldIds();
  work();
  isFilling_ = false;
}

void SourceRows::showCurrentRow() {
  bringRowIntoRange();
  const Fields fields(control_.engine);
  const bool heldField = fields.idAtCaret().has_value();

  // The owner may move to another row while the fields are being filled.
  long filledRow = -1;
  whileFilling([&] {
    while (std::exchange(filledRow, control_.row) != control_.row) {
      fillColumns();
      fillComputes();
    }
  });
  if (heldField && !fields.idAtCaret()) control_.typingPlace.functionRemovesPlace();

  if (!send(control_.engine, msg::isPreviewing)) return;
  send(control_.engine, msg::paginate, nullptr);
  invalidateWithChildren(control_.engine);
}

void SourceRows::recompute() {
  if (control_.row > 0 && vnrte_first_compute(source_.id())) whileFilling([this] { fillComputes(); });
}

void SourceRows::showNewRow() {
  showCurrentRow();
  whileFilling([this] {
    for (const auto& [name, id] : ByName<int>(ids_)) {
      if (!vnrte_get_initial_value(source_.id(), columnOf(name))) fill(name, {noValueText});
    }
  });
}

void SourceRows::readFieldIds() {
  const Fields fields(control_.engine);
  ids_.clear();
  for (const int id : fields.ids()) ids_[mbcs::upper(fields.nameOf(id))] = id;
}

// The look may depend on the row. Setting it costs a pass through the text, so that is done only when it changes.
void SourceRows::applyLook(const RtcEntryInfo& entry) {
  const std::string name = entry.name;
  Look look{entry.flags, entry.width};
  if (look.width <= 0) look.flags &= ~fixedWidth;

  const auto applied = looks_.find(name);
  if (applied != looks_.end() && applied->second == look && ids_.contains(name)) return;

  looks_[name] = look;
  const Fields fields(control_.engine);
  if (!ids_.contains(name)) ids_[name] = fields.idOf(name);
  if (const int id = ids_[name]) fields.setLook(id, look.flags, look.width);
}

// Returns the display formats.
SourceRows::ByName<std::string> SourceRows::applyColumnEntries() {
  ByName<std::string> formats;
  forEachEntry<vnrte_first_column, vnrte_next_column, vnrte_column>(source_, [&](const RtcEntryInfo& entry) {
    formats[entry.name] = textOrEmpty(entry.format);
    applyLook(entry);
  });
  return formats;
}

void SourceRows::fillColumns() {
  ByName<std::string> formats = isOwnVantile() ? applyColumnEntries() : ByName<std::string>();
  for (const auto& [name, column] : ByName<int>(columns_)) {
    if (!ids_.contains(name)) continue;

    fill(name, control_.row > 0 ? textOfItem(formats[name], column) : ShownText{noValueText});
  }
}

SourceRows::ShownText SourceRows::textOfItem(const std::string& format, int column) const {
  // The string of a number has more digits than people read.
  const bool isFormatted = isOwnVantile() || vnGetItemDouble(source_.id(), int(control_.row), column, nullptr, VNB_PRIMARY, 0) == VN_OK;
  if (!isFormatted) return {plainItemText(source_, control_.row, column)};

  std::uint32_t color = 0;
  const char* const text =
      vnrte_format_column(source_.id(), isOwnVantile() ? format.c_str() : "[general]", column, int(control_.row - 1), &color);
  return {std::string(textOrEmpty(text)), color, vnrte_returned_number(source_.id()) != 0};
}

void SourceRows::fillComputes() {
  if (!isOwnVantile()) return;

  forEachEntry<vnrte_first_compute, vnrte_next_compute, vnrte_compute>(source_, [&](const RtcEntryInfo& entry) {
    ShownText shown{noValueText};
    if (control_.row > 0) {
      shown.text = textOrEmpty(vnrte_expr_compute(source_.id(), entry.entry, int(control_.row - 1)));
      shown.isNumberOrDate = vnrte_returned_number(source_.id());
    }
    applyLook(entry);
    fill(entry.name, shown);
  });
}

void SourceRows::fill(const std::string& name, const ShownText& shown) {
  const auto found = ids_.find(name);
  if (found == ids_.end()) return;

  const int id = found->second;
  shown_[id] = {columnOf(name), shown.text};
  const RowValue value{shown.text.c_str(), shown.color, shown.isNumberOrDate};
  send(control_.engine, msg::showRowValue, id, &value);
}

void refuseKeysForFormerRow(Control& control) {
  if (Fields(control.engine).idAtCaret()) control.typingPlace.functionRemovesPlace();
}

int bindRows(Control& control, Window source) {
  // Text that is being typed belongs to the row that is shown now. Rows may have been shown since a retrieve began.
  closeFieldEdit(control);
  if (vnrte_terminate_check(source.id(), nullptr)) return failed;

  const std::shared_ptr<SourceRows> rows = source == control.window ? ownRowsOf(control) : std::make_shared<SourceRows>(control, source);
  control.rows = rows;
  control.row = 1;
  rows->documentChanged();
  refuseKeysForFormerRow(control);
  control.audience->rowChanged(control.row);
  return succeeded;
}

std::shared_ptr<SourceRows> ownRowsOf(Control& control) {
  std::shared_ptr<SourceRows>& rows = control.state<OwnRows>().rows;
  if (!rows && control.inVantile) {
    control.rows = rows = std::make_shared<SourceRows>(control, control.window);
    rows->bind();
  }
  return rows;
}

}  // namespace richtext::control
